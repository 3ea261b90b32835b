/*
 * Picks a method for a place in the file, makes the matching key context, and wraps it in a
 * decoder or encoder. Strings take the same route as streams, but are run through it at once into
 * a text in memory. With AES, the initial vector comes from the place and a random secret drawn at
 * construction, so one cipher object repeats its output while another one doesn't. Making a
 * stream's encoder also notes its method, which the length calculation reads afterwards, so that
 * the order of these two calls matters.
 */
#include "pdf/document/encryption/standard_cipher.h"

#include <algorithm>

#include "core/ciphers/md5.h"

namespace {

using Block = qvAESContext::Block;

// Like EncryptionEncoder, but with a given vector, so that every pass of a save gives the same.
class AESEncoder final : public Encoder {
 public:
  AESEncoder(const qvAESContext& key, const Block& vector) : key_(key), vector_(vector) {}

  // Whole blocks go out and the rest is held back: with blocks of 16, calls of 20 and 15 bytes
  // write 16 each and leave 4, then 3.
  bool Encode(ByteView data, ByteSink& next) override {
    if (!begun_ && !next.Write(vector_)) return false;
    if (!begun_) chain_ = vector_;
    begun_ = true;
    held_.insert(held_.end(), data.begin(), data.end());
    const std::size_t ready = held_.size() / vector_.size() * vector_.size();
    const auto blocks = std::span(held_).first(ready);
    key_.EncryptChain(blocks, chain_);
    const bool is_written = ready == 0 || next.Write(blocks);
    // The span above points into these bytes, so they can go only after the write.
    held_.erase(held_.begin(), held_.begin() + static_cast<std::ptrdiff_t>(ready));
    return is_written;
  }

  bool Finish(ByteSink& next) override {
    // Less than a block is held, so there is at least one byte of padding: 5 held bytes get eleven
    // bytes of value 11, and none get a full block of 16.
    const std::size_t padding = vector_.size() - held_.size();
    const bool is_good = Encode(Bytes(padding, static_cast<std::uint8_t>(padding)), next);
    // The next pass then starts with the vector again.
    begun_ = false;
    return is_good;
  }

 private:
  qvAESContext key_;
  Block vector_;
  Block chain_{};
  Bytes held_;  // less than a block
  bool begun_ = false;
};

struct TextSink final : ByteSink {
  bool Write(ByteView data) override {
    text.append(data.begin(), data.end());
    return true;
  }
  std::string text;
};

// The lowest byte comes first: 0x0102 with a count of 3 becomes 02 01 00.
template <class Number>
void Append(Bytes& bytes, Number number, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i)
    bytes.push_back(static_cast<std::uint8_t>(number >> (8 * i)));
}

}  // namespace

qvPDFStandardCipher::qvPDFStandardCipher(Rules rules) : rules_(std::move(rules)) {
  std::uint8_t secret[32];
  qvRandomBytes(secret);
  vectors_.SetKey(secret);
}

// The order decides: a cross-reference stream stays plain under whatever rules, and a filter named
// by the stream itself comes before the metadata and embedded file rules. An unknown filter name
// means no encryption.
qvPDFStandardCipher::Method qvPDFStandardCipher::MethodOf(const qvPDFCipherPlace& place) const {
  if (place.type == "XRef") return Method::None;
  if (!rules_.has_filters) return rules_.streams;
  if (!place.crypt_filter.empty()) {
    const auto filter = rules_.filters.find(place.crypt_filter);
    return filter != rules_.filters.end() ? filter->second : Method::None;
  }
  if (place.type == "Metadata" && !rules_.encrypts_metadata) return Method::None;
  return place.type == "EmbeddedFile" ? rules_.embedded_files : rules_.streams;
}

qvCipherContext qvPDFStandardCipher::MakeContext(Method method,
                                                 const qvPDFCipherPlace& place) const {
  if (!rules_.has_object_keys) return qvCipherContext::AES(rules_.key);
  Bytes text = rules_.key;
  Append(text, place.number, 3);
  Append(text, place.generation, 2);
  if (method == Method::AES) Append(text, 0x546C4173u, 4);  // "sAlT"
  const qvMD5Context::Digest digest = qvMD5(text);
  if (method == Method::AES) return qvCipherContext::AES(digest);
  // A key of 5 bytes gives 10 bytes here, one of 16 stops at the 16 of the digest. AES above takes
  // the whole digest.
  return qvCipherContext::RC4(
      ByteView(digest).first(std::min(rules_.key.size() + 5, digest.size())));
}

std::unique_ptr<Encoder> qvPDFStandardCipher::MakeEncoder(Method method,
                                                          const qvPDFCipherPlace& place) const {
  const qvCipherContext context = MakeContext(method, place);
  if (method == Method::RC4) return std::make_unique<EncryptionEncoder>(context);
  // No two places have the same vector, and nobody can foresee it.
  Bytes name;
  Append(name, place.number, 4);
  Append(name, place.part, 4);
  Block vector{};
  std::copy(name.begin(), name.end(), vector.begin());
  vectors_.EncryptBlock(vector.data());
  return std::make_unique<AESEncoder>(*context.GetAES(), vector);
}

std::string qvPDFStandardCipher::DecryptString(std::string_view bytes,
                                               const qvPDFCipherPlace& place) {
  // Decryption works on a copy, so that after a failure the bytes can be returned as they came.
  Bytes data(bytes.begin(), bytes.end());
  if (rules_.strings == Method::None || !MakeContext(rules_.strings, place).Decrypt(data))
    return std::string(bytes);
  return {data.begin(), data.end()};
}

std::string qvPDFStandardCipher::EncryptString(std::string_view bytes,
                                               const qvPDFCipherPlace& place) {
  if (rules_.strings == Method::None) return std::string(bytes);
  const auto encoder = MakeEncoder(rules_.strings, place);
  TextSink sink;
  encoder->Encode({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, sink);
  encoder->Finish(sink);
  return std::move(sink.text);
}

std::unique_ptr<Decoder> qvPDFStandardCipher::MakeDecoder(const qvPDFCipherPlace& place) {
  const Method method = MethodOf(place);
  if (method == Method::None) return nullptr;
  return std::make_unique<DecryptionDecoder>(MakeContext(method, place));
}

std::unique_ptr<Encoder> qvPDFStandardCipher::MakeEncoder(const qvPDFCipherPlace& place) {
  // Strings call the other overload directly and so leave this note alone.
  last_method_ = MethodOf(place);
  return last_method_ != Method::None ? MakeEncoder(last_method_, place) : nullptr;
}

std::uint64_t qvPDFStandardCipher::EncryptedLength(std::uint64_t length) const {
  constexpr std::uint64_t block = qvAESContext::block_size;
  // The vector and the padding add to the length: both 16 and 20 bytes become 16 + 32 = 48. Other
  // methods keep it.
  return last_method_ == Method::AES ? block + (length / block + 1) * block : length;
}
