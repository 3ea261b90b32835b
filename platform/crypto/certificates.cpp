// Certificates, their keys and their stores, on OpenSSL.
#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>

#include "platform/crypto/crypto.h"
#include "platform/crypto/private_key.h"
#include "platform/system/files.h"
#include "platform/system/settings.h"

namespace {

// The i2d functions return the length when they get no buffer, and a negative number when they
// fail, which here ends as empty bytes.
template <class T>
DerBytes EncodeWith(int (*encode)(const T*, unsigned char**), const T* object) {
  DerBytes bytes(static_cast<std::size_t>(std::max(encode(object, nullptr), 0)));
  // The encoder moves the pointer it is given past what it wrote, so it gets one of its own.
  unsigned char* end = bytes.data();
  if (!bytes.empty()) encode(object, &end);
  return bytes;
}

// An index of -1, which the search by NID gives for a part that isn't there, finds no entry and
// ends as an empty text. A failed conversion has a negative length and ends the same way.
std::string TextOfName(const OpenSSL& ssl, const X509_NAME* name, int index) {
  const X509_NAME_ENTRY* const entry = ssl.X509_NAME_get_entry(name, index);
  unsigned char* text = nullptr;
  const int length =
      entry ? ssl.ASN1_STRING_to_UTF8(&text, ssl.X509_NAME_ENTRY_get_data(entry)) : 0;
  std::string result(text, text + std::max(length, 0));
  // OpenSSL allocated the text, so OpenSSL must free it. OPENSSL_free is a macro over this
  // function and can't be looked up in a library.
  ssl.CRYPTO_free(text, "", 0);
  return result;
}

// Copies what is wanted out of the X509, which stays the caller's. The result has either a key or
// a key_problem, never both.
qvCertificateRef DescribeCertificate(const OpenSSL& ssl, X509* read,
                                     std::shared_ptr<const qvPrivateKey> key,
                                     std::string key_problem) {
  const auto made = std::make_shared<qvCertificate>();
  made->encoded = EncodeWith(ssl.i2d_X509, read);
  const X509_NAME* const subject = ssl.X509_get_subject_name(read);
  for (int i = 0; i < ssl.X509_NAME_entry_count(subject); ++i)
    made->subject += (i ? ", " : "") + TextOfName(ssl, subject, i);
  // The first of these parts with a text wins: a subject with just an organization and an e-mail
  // address is shown by its organization.
  for (const int part :
       {NID_commonName, NID_organizationalUnitName, NID_organizationName, NID_pkcs9_emailAddress}) {
    if (made->display_name.empty())
      made->display_name =
          TextOfName(ssl, subject, ssl.X509_NAME_get_index_by_NID(subject, part, -1));
  }
  // The list is a copy that must be freed, and is null when there are no addresses. OPENSSL_sk_num
  // answers -1 for null, so the test below covers that too.
  const auto addresses = OpenSSL::Hold(ssl.X509_get1_email(read), ssl.X509_email_free);
  const auto* const list = reinterpret_cast<const OPENSSL_STACK*>(addresses.get());
  if (ssl.OPENSSL_sk_num(list) > 0)
    made->email = static_cast<const char*>(ssl.OPENSSL_sk_value(list, 0));
  // The getters lend pointers into the X509, so the bytes are copied. The identifiers of the
  // extensions aren't kept.
  for (int i = 0; i < ssl.X509_get_ext_count(read); ++i) {
    const ASN1_STRING* const value = ssl.X509_EXTENSION_get_data(ssl.X509_get_ext(read, i));
    const unsigned char* const bytes = ssl.ASN1_STRING_get0_data(value);
    made->extensions.emplace_back(bytes, bytes + ssl.ASN1_STRING_length(value));
  }
  // One file may hold a key and a chain of certificates. Comparing the public halves gives the key
  // to the certificate it belongs to, and the others get the reason instead.
  if (key && ssl.X509_check_private_key(read, key->key.get()) == 1)
    made->key = std::move(key);
  else
    made->key_problem = std::move(key_problem);
  return made;
}

// Takes over the key, which is freed with the last certificate that shares it. Null stays null.
std::shared_ptr<const qvPrivateKey> HoldKey(const OpenSSL& ssl, EVP_PKEY* key) {
  return key ? std::make_shared<qvPrivateKey>(qvPrivateKey{OpenSSL::Hold(key, ssl.EVP_PKEY_free)})
             : nullptr;
}

constexpr char has_no_key[] = "The certificate has no private key";

// The key and the certificates are read through separate BIOs, both from the start, so their order
// in the file doesn't matter. The phrase is taken by value because OpenSSL wants a pointer that
// isn't const.
std::vector<qvCertificateRef> ReadPem(const OpenSSL& ssl, DerView file, std::string pass_phrase) {
  // With a phrase, an empty one too, the library asks nobody.
  const auto key = HoldKey(ssl, ssl.PEM_read_bio_PrivateKey(ssl.Reading(file).get(), nullptr,
                                                            nullptr, pass_phrase.data()));
  // These words are common to the headers of plain, encrypted and RSA keys. Finding them although
  // no key was read tells a locked key from a missing one.
  const bool is_locked =
      !key && !std::ranges::search(file, std::string_view("PRIVATE KEY")).empty();
  std::vector<qvCertificateRef> certificates;
  // One BIO serves the whole loop, as each read goes on where the last one stopped. The loop ends
  // at the first read that fails, and the certificates before it are kept.
  const auto text = ssl.Reading(file);
  while (const auto read =
             OpenSSL::Hold(ssl.PEM_read_bio_X509(text.get(), nullptr, nullptr, pass_phrase.data()),
                           ssl.X509_free)) {
    certificates.push_back(DescribeCertificate(
        ssl, read.get(), key,
        is_locked ? "The private key cannot be opened with this pass phrase" : has_no_key));
  }
  return certificates;
}

// Gives at most one certificate, the one that belongs to the key. Further certificates in the bag
// are not asked for, hence the last null for PKCS12_parse.
std::vector<qvCertificateRef> ReadPkcs12(const OpenSSL& ssl, DerView file,
                                         const std::string& pass_phrase) {
  const auto bag =
      OpenSSL::Hold(ssl.d2i_PKCS12_bio(ssl.Reading(file).get(), nullptr), ssl.PKCS12_free);
  EVP_PKEY* key = nullptr;
  X509* certificate = nullptr;
  if (!bag || ssl.PKCS12_parse(bag.get(), pass_phrase.c_str(), &key, &certificate, nullptr) != 1)
    return {};
  // Both objects now belong to us and are held before the test below, so that a key without a
  // certificate is freed as well.
  const auto held_key = HoldKey(ssl, key);
  const auto read = OpenSSL::Hold(certificate, ssl.X509_free);
  if (!read) return {};
  return {DescribeCertificate(ssl, read.get(), held_key, has_no_key)};
}

// Tries PEM, then DER. The second try needs a new BIO, because the first has used up its own.
// Either way the result is DER.
DerBytes ReadRevocationList(const OpenSSL& ssl, DerView file) {
  char no_phrase[] = "";
  X509_CRL* list = ssl.PEM_read_bio_X509_CRL(ssl.Reading(file).get(), nullptr, nullptr, no_phrase);
  if (!list) list = ssl.d2i_X509_CRL_bio(ssl.Reading(file).get(), nullptr);
  ssl.ERR_clear_error();
  return list ? EncodeWith(ssl.i2d_X509_CRL, OpenSSL::Hold(list, ssl.X509_CRL_free).get())
              : DerBytes();
}

// The lock guards both other members. The counter isn't set back when the map is cleared, so an
// old handle can't come to mean a new certificate.
struct KnownCertificates {
  std::mutex lock;
  std::map<std::uint64_t, qvCertificateRef> by_handle;
  std::uint64_t last_handle = 0;
};

// Never destroyed: the library that holds the keys may have ended first.
KnownCertificates& GetKnownCertificates() {
  static auto* const known = new KnownCertificates;
  return *known;
}

}  // namespace

std::vector<qvCertificateRef> qvReadCertificates(DerView file, const std::string& pass_phrase) {
  // 16 << 20 is 16 MiB, or 16777216 bytes, which also fits the int that OpenSSL takes as a length.
  constexpr std::size_t longest = 16 << 20;
  const OpenSSL* const ssl = OpenSSL::Find();
  if (!ssl || file.empty() || file.size() > longest) return {};
  std::vector<qvCertificateRef> certificates = ReadPem(*ssl, file, pass_phrase);
  // A file without a readable PEM certificate, even one with a PEM key, is tried as PKCS#12.
  if (certificates.empty()) certificates = ReadPkcs12(*ssl, file, pass_phrase);
  // Failed tries, and the read that ends the loop in ReadPem, leave errors in the thread's queue,
  // where later calls of OpenSSL would find them.
  ssl->ERR_clear_error();
  return certificates;
}

std::string qvGetKeyPassPhrase() {
  const char* const phrase = std::getenv("FOLVANE_KEY_PASSPHRASE");
  return phrase ? phrase : "";
}

std::optional<qvCertificateStore> qvCertificateStore::Open(std::string_view location,
                                                           std::string_view name,
                                                           std::string& problem) {
  const auto refuse = [&](std::string reason) {
    problem = std::move(reason);
    return std::nullopt;
  };
  const OpenSSL* const ssl = OpenSSL::Find();
  if (!ssl) return refuse("OpenSSL 3 is not installed");
  // The name becomes part of a path, so it has to be a single folder. Even "a..b" is refused.
  if (name.find('/') != name.npos || name.find("..") != name.npos)
    return refuse("That is no name of a store");
  const std::filesystem::path folder =
      qvGetSettingsFolder() / qvGetSetting("Signatures", "StoreFolder").value_or("certificates") /
      location / name;
  std::error_code error;
  std::vector<std::filesystem::path> files(std::filesystem::directory_iterator(folder, error), {});
  if (error) return refuse("The folder " + folder.string() + " cannot be read");
  // A directory is listed in no fixed order. Sorting makes the order of the certificates
  // repeatable.
  std::ranges::sort(files);

  qvCertificateStore store;
  for (const std::filesystem::path& file : files) {
    const bool is_list = file.extension() == ".crl";
    // Other files are passed over without being listed as unread. The comparison minds case, so
    // ".PEM" is passed over too.
    if (!is_list && file.extension() != ".pem" && file.extension() != ".p12") continue;
    const qvMappedFile mapped(file);
    // A file that leaves this sum as it was gave nothing: 3 before and 3 after puts its name among
    // the unread files.
    const std::size_t before = store.certificates.size() + store.revocation_lists.size();
    if (!is_list) {
      std::ranges::copy(qvReadCertificates(mapped.Bytes(), qvGetKeyPassPhrase()),
                        std::back_inserter(store.certificates));
    } else if (DerBytes list =
                   mapped.Bytes().empty() ? DerBytes() : ReadRevocationList(*ssl, mapped.Bytes());
               !list.empty()) {
      store.revocation_lists.push_back(std::move(list));
    }
    if (store.certificates.size() + store.revocation_lists.size() == before)
      store.unread_files.push_back(file.filename());
  }
  return store;
}

// Registering the same certificate twice gives two handles. The first handle is 1.
std::uint64_t qvRegisterCertificate(qvCertificateRef certificate) {
  KnownCertificates& known = GetKnownCertificates();
  const std::lock_guard lock(known.lock);
  known.by_handle[++known.last_handle] = std::move(certificate);
  return known.last_handle;
}

// The caller gets a share in the certificate, so it stays alive even if qvForgetCertificates runs
// right afterwards. An unknown handle gives null.
qvCertificateRef qvFindCertificate(std::uint64_t handle) {
  KnownCertificates& known = GetKnownCertificates();
  const std::lock_guard lock(known.lock);
  const auto found = known.by_handle.find(handle);
  return found != known.by_handle.end() ? found->second : nullptr;
}

void qvForgetCertificates() {
  KnownCertificates& known = GetKnownCertificates();
  const std::lock_guard lock(known.lock);
  known.by_handle.clear();
}
