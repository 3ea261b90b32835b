// How the standard security handler makes keys from passwords. Up to revision 4 the key comes
// out of the user's password, which the owner's one decrypts; from revision 5 on it is random, and
// stands in the dictionary encrypted for each of the two.
#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "core/ciphers/cipher.h"
#include "core/ciphers/md5.h"
#include "core/ciphers/sha256.h"
#include "core/ciphers/sha512.h"
#include "pdf/document/encryption/encryption.h"
#include "platform/text.h"

namespace {

constexpr std::size_t short_password = 32;  // bytes that count, up to revision 4
constexpr std::size_t long_password = 127;

constexpr std::array<std::uint8_t, short_password> padding = {
    0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E, 0x56, 0xFF, 0xFA, 0x01, 0x08,
    0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68, 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};

ByteView View(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string Text(ByteView bytes) {
  return {bytes.begin(), bytes.end()};
}

// Takes the same time wherever the first difference is.
bool IsSame(ByteView a, ByteView b) {
  if (a.size() != b.size()) return false;
  std::uint8_t difference = 0;
  for (std::size_t i = 0; i < a.size(); ++i)
    difference |= a[i] ^ b[i];
  return difference == 0;
}

std::u16string Decode(std::string_view password) {
  const std::u16string wide = UTF8ToWide(password);
  return wide.find(u'\uFFFD') == wide.npos ? wide : Windows1252ToWide(password);
}

// In PDFDocEncoding; nothing when that lacks a character.
std::optional<std::string> EncodeForPDF(std::u16string_view password) {
  static const std::u16string characters = [] {
    std::string codes(255, ' ');
    std::iota(codes.begin(), codes.end(), '\1');
    return qvString::FromPDFText(codes).ToWide();
  }();
  std::string bytes;
  for (const char16_t character : password) {
    const std::size_t index = characters.find(character);
    if (index == characters.npos) return std::nullopt;
    bytes += static_cast<char>(index + 1);
  }
  return bytes;
}

// As the revision writes them, whatever the caller's encoding.
std::string Encode(std::string_view password, int revision) {
  const std::u16string wide = Decode(password);
  if (revision >= 5) return WideToUTF8(wide).substr(0, long_password);
  return EncodeForPDF(wide).value_or(std::string(password));
}

// ---- Up to revision 4 ------------------------------------------------------------------

std::string Pad(std::string_view password) {
  std::string padded(password.substr(0, short_password));
  padded.append(padding.begin(), padding.end() - static_cast<std::ptrdiff_t>(padded.size()));
  return padded;
}

// The password that was padded.
std::string Unpad(ByteView padded) {
  std::size_t length = 0;
  while (!std::equal(padded.begin() + static_cast<std::ptrdiff_t>(length), padded.end(),
                     padding.begin()))
    ++length;
  return Text(padded.first(length));
}

// RC4, from revision 3 on twenty times with changed keys; done again it gives back the data.
void Crypt(Bytes& data, const Bytes& key, int revision) {
  for (int round = 0; round < (revision >= 3 ? 20 : 1); ++round) {
    Bytes changed = key;
    for (std::uint8_t& byte : changed)
      byte ^= static_cast<std::uint8_t>(round);
    qvRC4Context(changed).Crypt(data);
  }
}

// What the user's password is encrypted with.
Bytes OwnerKey(std::string_view owner_password, int revision, std::size_t length) {
  qvMD5Context::Digest digest = qvMD5(View(Pad(owner_password)));
  for (int i = 0; revision >= 3 && i < 50; ++i)
    digest = qvMD5(digest);
  return {digest.begin(), digest.begin() + static_cast<std::ptrdiff_t>(length)};
}

Bytes FileKey(const qvPDFEncryptInfo& info, std::string_view user_password,
              std::string_view identifier, std::size_t length) {
  const auto permissions = static_cast<std::uint32_t>(info.P);
  const std::uint8_t bits[] = {
      static_cast<std::uint8_t>(permissions), static_cast<std::uint8_t>(permissions >> 8),
      static_cast<std::uint8_t>(permissions >> 16), static_cast<std::uint8_t>(permissions >> 24)};
  qvMD5Context md5;
  md5.Update(View(Pad(user_password)));
  md5.Update(View(info.O).first(short_password));
  md5.Update(bits);
  md5.Update(View(identifier));
  if (info.R >= 4 && !info.EncryptMetadata) md5.Update(View("\xFF\xFF\xFF\xFF"));
  qvMD5Context::Digest digest = md5.Final();
  for (int i = 0; info.R >= 3 && i < 50; ++i)
    digest = qvMD5(ByteView(digest).first(length));
  return {digest.begin(), digest.begin() + static_cast<std::ptrdiff_t>(length)};
}

// What U has to begin with.
Bytes UserCheck(const Bytes& key, std::string_view identifier, int revision) {
  Bytes check(padding.begin(), padding.end());
  if (revision >= 3) {
    qvMD5Context md5;
    md5.Update(padding);
    md5.Update(View(identifier));
    const qvMD5Context::Digest digest = md5.Final();
    check.assign(digest.begin(), digest.end());
  }
  Crypt(check, key, revision);
  return check;
}

// ---- From revision 5 on ------------------------------------------------------------------

// O and U: a hash of the password, then two salts: the hash's own, and that of the key which
// encrypts the file's key.
constexpr std::size_t hash_length = 32;
constexpr std::size_t salt_length = 8;
constexpr std::size_t entry_length = hash_length + 2 * salt_length;

Bytes SHA256(ByteView message) {
  const qvSHA256Context::Digest digest = qvSHA256(message);
  return {digest.begin(), digest.end()};
}

Bytes Joined(std::initializer_list<ByteView> parts) {
  Bytes all;
  for (const ByteView part : parts)
    all.insert(all.end(), part.begin(), part.end());
  return all;
}

// Revision 6 makes guessing slow: the hash goes through 64 rounds or more (ISO 32000-2, 2.B).
Bytes Hash(int revision, std::string_view password, ByteView salt, ByteView user_entry) {
  Bytes hash = SHA256(Joined({View(password), salt, user_entry}));
  constexpr int least_rounds = 64;
  constexpr std::size_t block = 16;
  for (int rounds = 1; revision >= 6; ++rounds) {
    const Bytes piece = Joined({View(password), hash, user_entry});
    Bytes data;
    for (int i = 0; i < 64; ++i)
      data.insert(data.end(), piece.begin(), piece.end());
    // The hash's second block is the vector of the chain.
    for (std::size_t i = 0; i < block; ++i)
      data[i] ^= hash[block + i];
    qvCipherContext::AES(ByteView(hash).first(block)).Encrypt(data, CipherMode::ZeroVector);
    constexpr Bytes (*digests[])(ByteView) = {SHA256, qvSHA384, qvSHA512};
    hash = digests[std::accumulate(data.begin(), data.begin() + block, 0) % 3](data);
    if (rounds >= least_rounds && data.back() <= rounds - 32) break;
  }
  hash.resize(hash_length);
  return hash;
}

void MakeEntry(int revision, std::string_view password, ByteView user_entry, const Bytes& key,
               std::string& entry, std::string& encrypted_key) {
  std::array<std::uint8_t, 2 * salt_length> salts;
  qvRandomBytes(salts);
  const auto [hash_salt, key_salt] =
      std::pair(ByteView(salts).first(salt_length), ByteView(salts).subspan(salt_length));
  entry = Text(Hash(revision, password, hash_salt, user_entry)) + Text(salts);
  Bytes encrypted = key;
  qvCipherContext::AES(Hash(revision, password, key_salt, user_entry))
      .Encrypt(encrypted, CipherMode::ZeroVector);
  encrypted_key = Text(encrypted);
}

// Nothing when the entry belongs to another password.
Bytes OpenEntry(int revision, std::string_view password, ByteView user_entry,
                std::string_view entry, std::string_view encrypted_key) {
  const ByteView bytes = View(entry);
  if (!IsSame(Hash(revision, password, bytes.subspan(hash_length, salt_length), user_entry),
              bytes.first(hash_length)))
    return {};
  Bytes key(encrypted_key.begin(), encrypted_key.begin() + hash_length);
  qvCipherContext::AES(
      Hash(revision, password, bytes.subspan(hash_length + salt_length, salt_length), user_entry))
      .Decrypt(key, CipherMode::ZeroVector);
  return key;
}

}  // namespace

// ---- Opening ---------------------------------------------------------------------------

bool qvPDFEncryptInfo::Authenticate(std::string_view password, std::string_view identifier) {
  // Programs differ in how they encode passwords, and this one took Windows-1252 for a while.
  const std::string as_written = Encode(password, R);
  const std::string as_given(password);
  if (R >= 5) return OpenKey(as_written) || OpenKey(as_given.substr(0, long_password));
  const std::u16string wide = Decode(password);
  std::vector<std::string> forms = {as_written, as_given};
  if (FitsWindows1252(wide)) forms.push_back(WideToWindows1252(wide));
  std::ranges::sort(forms);
  forms.erase(std::unique(forms.begin(), forms.end()), forms.end());
  // The length that is said isn't always the true one.
  const std::size_t said = V == 1 ? 5 : V == 4 ? 16 : std::clamp(Length / 8, 5, 16);
  for (const std::size_t length : {said, std::size_t{16}, std::size_t{5}}) {
    for (const std::string& form : forms) {
      if (FindKey(form, identifier, length)) return true;
    }
  }
  return false;
}

bool qvPDFEncryptInfo::FindKey(std::string_view password, std::string_view identifier,
                               std::size_t length) {
  Bytes decrypted(O.begin(), O.begin() + short_password);
  Crypt(decrypted, OwnerKey(password, R, length), R);
  for (const bool is_owner : {true, false}) {
    user_password_ = is_owner ? Unpad(decrypted) : std::string(password);
    key_ = FileKey(*this, *user_password_, identifier, length);
    const Bytes check = UserCheck(key_, identifier, R);
    if (!IsSame(check, View(U).first(check.size()))) continue;
    if (V == 2) Length = static_cast<std::int32_t>(8 * length);
    identifier_ = identifier;
    has_owner_access_ = is_owner;
    if (is_owner) owner_password_ = password;
    return true;
  }
  key_.clear();
  return false;
}

bool qvPDFEncryptInfo::OpenKey(std::string_view password) {
  const ByteView user_entry = View(U).first(entry_length);
  key_ = OpenEntry(R, password, user_entry, O, OE);
  has_owner_access_ = !key_.empty();
  if (has_owner_access_) owner_password_ = password;
  // Many files open without any, and some have the same for both.
  for (const std::string_view users : {password, std::string_view()}) {
    if (user_password_ || (key_.empty() && users != password)) break;
    Bytes key = OpenEntry(R, users, {}, U, UE);
    if (key.empty()) continue;
    key_ = std::move(key);
    user_password_ = users;
  }
  if (key_.empty()) return false;
  // The permissions stand here once more, where nobody can change them.
  Bytes block = ToBytes(Perms);
  qvCipherContext::AES(key_).Decrypt(block, CipherMode::SingleBlocks);
  constexpr std::string_view mark = "adb";
  if (block.size() >= 16 && std::equal(mark.begin(), mark.end(), block.begin() + 9)) {
    P = static_cast<std::int32_t>(std::uint32_t{block[3]} << 24 | block[2] << 16 | block[1] << 8 |
                                  block[0]);
  }
  return true;
}

// ---- Setting up ------------------------------------------------------------------------

void qvPDFEncryptInfo::SetPasswords(std::string_view owner, std::string_view user,
                                    std::uint32_t permissions, int key_length,
                                    std::string_view identifier) {
  Clear();
  Filter = "Standard";
  Length = key_length;
  V = key_length == 256 ? 5 : key_length == 128 ? 4 : 1;
  R = key_length == 256 ? 6 : key_length == 128 ? 4 : 2;
  // Bits without a meaning are set, but for the first two; the first revision knows only four.
  permissions |= R == 2 ? 0xFFFFFFC0 : 0xFFFFF0C0;
  P = static_cast<std::int32_t>(permissions & ~3u);
  if (V >= 4) {
    const char* const method = V == 5 ? "AESV3" : "AESV2";
    CF = {{"StdCF", qvVariant::Dictionary({{"CFM", qvVariant::Name(method)},
                                           {"AuthEvent", qvVariant::Name("DocOpen")},
                                           {"Length", qvVariant::Integer(key_length / 8)}})}};
    StmF = StrF = "StdCF";
  }
  has_owner_access_ = true;
  owner_password_ = Encode(owner, R);
  user_password_ = Encode(user, R);
  key_.resize(static_cast<std::size_t>(key_length / 8));
  identifier_ = identifier;
  MakeEntries();
}

bool qvPDFEncryptInfo::ChangePasswords(std::optional<std::string_view> owner,
                                       std::optional<std::string_view> user) {
  const std::string owner_password = owner ? Encode(*owner, R) : owner_password_;
  if (!has_owner_access_ || (owner_password.empty() && !user && !user_password_)) return false;
  owner_password_ = owner_password;
  if (user) user_password_ = Encode(*user, R);
  MakeEntries();
  return true;
}

void qvPDFEncryptInfo::MakeEntries() {
  if (V == 5) return MakeLongKey();
  Bytes encrypted = ToBytes(Pad(*user_password_));
  const std::string& owner = owner_password_.empty() ? *user_password_ : owner_password_;
  Crypt(encrypted, OwnerKey(owner, R, key_.size()), R);
  O = Text(encrypted);
  U.clear();
  SetIdentifier(identifier_);
}

void qvPDFEncryptInfo::SetIdentifier(std::string_view identifier) {
  if (R >= 5 || (identifier == identifier_ && !U.empty())) return;
  identifier_ = identifier;
  key_ = FileKey(*this, user_password_.value_or(""), identifier, key_.size());
  U = Text(UserCheck(key_, identifier, R));
  U.resize(short_password);
}

// A password that isn't known goes on opening the key that there is.
void qvPDFEncryptInfo::MakeLongKey() {
  if (user_password_) {
    key_.resize(32);
    qvRandomBytes(key_);
    MakeEntry(R, *user_password_, {}, key_, U, UE);
  }
  MakeEntry(R, owner_password_.empty() ? *user_password_ : owner_password_,
            View(U).first(entry_length), key_, O, OE);

  const auto permissions = static_cast<std::uint32_t>(P);
  Bytes block(16);
  qvRandomBytes(block);
  for (std::size_t i = 0; i < 8; ++i)
    block[i] = i < 4 ? static_cast<std::uint8_t>(permissions >> (8 * i)) : 0xFF;
  std::copy_n(EncryptMetadata ? "Tadb" : "Fadb", 4, block.begin() + 8);
  qvCipherContext::AES(key_).Encrypt(block, CipherMode::SingleBlocks);
  Perms = Text(block);
}
