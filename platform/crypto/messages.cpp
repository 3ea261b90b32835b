// Messages are put together here, for OpenSSL would add signed attributes of its own, and wants to
// read the content itself. The mathematics, and reading what others wrote, are its work.
#include <algorithm>

#include "platform/crypto/crypto.h"
#include "platform/crypto/private_key.h"
#include "platform/system/http.h"

namespace {

constexpr char data_id[] = "1.2.840.113549.1.7.1", signed_data_id[] = "1.2.840.113549.1.7.2",
               content_type_id[] = "1.2.840.113549.1.9.3",
               message_digest_id[] = "1.2.840.113549.1.9.4", rsa_id[] = "1.2.840.113549.1.1.1";
// By their hashes.
constexpr std::pair<std::string_view, std::string_view> elliptic_signature_ids[] = {
    {qvSha1Id, "1.2.840.10045.4.1"},
    {qvSha256Id, "1.2.840.10045.4.3.2"},
    {"2.16.840.1.101.3.4.2.2", "1.2.840.10045.4.3.3"},
    {"2.16.840.1.101.3.4.2.3", "1.2.840.10045.4.3.4"}};

DerBytes CopyOf(const DerElement& element) {
  return {element.whole.begin(), element.whole.end()};
}

DerBytes EncodeId(std::string_view id) {
  return DerEncode(DerObjectId, {DerEncodeObjectId(id)});
}

// As bytes this is 02 01 01.
DerBytes EncodeVersion1() {
  return DerEncode(DerInteger, {{1}});
}

// DER wants the members of a SET OF in the order of their encoded bytes, which is how vectors of
// bytes compare.
DerBytes EncodeSorted(DerTag tag, std::vector<DerBytes> members) {
  std::ranges::sort(members);
  return DerEncode(tag, members);
}

// Sign hashes the signed attributes under one tag and Encode writes them under another. Both come
// through here, so that the bytes behind the header are the same. Without attributes there is no
// element at all, not an empty one, as the field is optional.
DerBytes EncodeAttributes(DerTag tag, const std::vector<qvMessageAttribute>& attributes) {
  std::vector<DerBytes> members;
  for (const auto& [type, value] : attributes)
    members.push_back(DerEncodeSequence({EncodeId(type), DerEncode(DerSet, {value})}));
  return members.empty() ? DerBytes() : EncodeSorted(tag, std::move(members));
}

DerBytes EncodeIssuerAndSerial(const qvCertificate& certificate) {
  const DerView body = DerChild(certificate.encoded, 0).whole;
  const DerView first = DerChild(body, 0).whole;
  // The body starts with an optional version, then come the serial number, the signature algorithm
  // and the issuer. With a version the serial number is child 1 and the issuer child 3, otherwise
  // they are 0 and 2.
  const std::size_t serial = !first.empty() && first[0] == DerContext0 ? 1 : 0;  // behind a version
  return DerEncodeSequence({CopyOf(DerChild(body, serial + 2)), CopyOf(DerChild(body, serial))});
}

// Empty for a key that can't sign here.
DerBytes EncodeSignatureAlgorithm(const qvCertificate& certificate, std::string_view hash) {
  // The certificate must have a key. That OpenSSL is there follows from it, since keys are read
  // through it.
  const OpenSSL& ssl = *OpenSSL::Find();
  EVP_PKEY* const key = certificate.key->key.get();
  // The RSA identifier doesn't name the hash, so any hash passes here. Those for elliptic curves
  // do name it, which limits them to the hashes in the table.
  if (ssl.EVP_PKEY_is_a(key, "RSA"))
    return DerEncodeSequence({EncodeId(rsa_id), DerEncode(DerNull, {})});
  for (const auto& [with_hash, id] : elliptic_signature_ids) {
    if (with_hash == hash && ssl.EVP_PKEY_is_a(key, "EC")) return DerEncodeSequence({EncodeId(id)});
  }
  return {};
}

// Signs a finished digest and doesn't hash again. The algorithm is still needed, because an RSA
// signature has the name of the hash inside its padding. Every failure gives an empty signature.
DerBytes SignDigest(const qvPrivateKey& key, const std::string& algorithm, const DerBytes& digest) {
  const OpenSSL& ssl = *OpenSSL::Find();
  const auto hash =
      OpenSSL::Hold(ssl.EVP_MD_fetch(nullptr, algorithm.c_str(), nullptr), ssl.EVP_MD_free);
  const auto context =
      OpenSSL::Hold(ssl.EVP_PKEY_CTX_new(key.key.get(), nullptr), ssl.EVP_PKEY_CTX_free);
  std::size_t length = 0;
  DerBytes signature;
  const auto sign = [&] {
    return ssl.EVP_PKEY_sign(context.get(), signature.data(), &length, digest.data(),
                             digest.size()) > 0;
  };
  // Without a place for it, the first call only measures.
  if (hash && context && ssl.EVP_PKEY_sign_init(context.get()) > 0 &&
      ssl.EVP_PKEY_CTX_set_signature_md(context.get(), hash.get()) > 0 && sign()) {
    // The measured length is an upper limit. An RSA signature fills it, but one of an elliptic
    // curve is often a few bytes shorter, so the second call's length cuts off the rest.
    signature.resize(length);
    signature.resize(sign() ? length : 0);
  }
  ssl.ERR_clear_error();
  return signature;
}

}  // namespace

// ---- Hashes ----

struct qvHash::State {
  // A reference is enough, as the library object is a static one. A null state_ means that the
  // algorithm is missing or a step failed.
  const OpenSSL& ssl;
  std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context;
};

qvHash::qvHash(const std::string& algorithm) {
  const OpenSSL* const ssl = OpenSSL::Find();
  if (!ssl) return;
  const auto kind =
      OpenSSL::Hold(ssl->EVP_MD_fetch(nullptr, algorithm.c_str(), nullptr), ssl->EVP_MD_free);
  auto context = OpenSSL::Hold(ssl->EVP_MD_CTX_new(), ssl->EVP_MD_CTX_free);
  // The context keeps its own hold on the algorithm, so kind may be freed at the end of the
  // constructor.
  if (kind && context && ssl->EVP_DigestInit_ex(context.get(), kind.get(), nullptr) == 1)
    state_ = std::make_unique<State>(State{*ssl, std::move(context)});
}

// Defined here because the header doesn't know State, which unique_ptr must be able to delete.
qvHash::~qvHash() = default;

// A failure drops the state, so that Finish gives nothing and not the digest of a part of the
// data.
void qvHash::Add(DerView bytes) {
  if (state_ &&
      state_->ssl.EVP_DigestUpdate(state_->context.get(), bytes.data(), bytes.size()) != 1)
    state_.reset();
}

// The buffer has room for the longest digest and is cut to the real length, which stays 0 without
// a state. The context takes no more data afterwards.
DerBytes qvHash::Finish() {
  DerBytes digest(EVP_MAX_MD_SIZE);
  unsigned length = 0;
  if (state_) state_->ssl.EVP_DigestFinal_ex(state_->context.get(), digest.data(), &length);
  digest.resize(length);
  return digest;
}

DerBytes qvHash::Of(const std::string& algorithm, DerView bytes) {
  qvHash hash(algorithm);
  hash.Add(bytes);
  return hash.Finish();
}

// ---- Messages ----

bool qvSignedMessage::Sign(const DerBytes& digest_of_content) {
  // Call this once for a message and before Encode: it appends to the signers' own attributes, and
  // Encode writes what it leaves there. It stops at the first signer that fails.
  for (Signer& signer : signers) {
    const qvCertificate& certificate = *signer.certificate;
    if (!certificate.key || EncodeSignatureAlgorithm(certificate, hash_algorithm).empty())
      return false;
    DerBytes digest = digest_of_content;
    // With signed attributes the signature covers them and no longer the content directly. The
    // digest of the content is therefore put among them, and CMS demands the content type beside
    // it.
    if (!signer.signed_attributes.empty()) {
      signer.signed_attributes.push_back({content_type_id, EncodeId(data_id)});
      signer.signed_attributes.push_back({message_digest_id, DerEncode(DerOctets, {digest})});
      // CMS has the attributes hashed with the tag of a SET, although the message carries them as
      // context 0.
      digest = qvHash::Of(hash_algorithm, EncodeAttributes(DerSet, signer.signed_attributes));
    }
    signer.signature = SignDigest(*certificate.key, hash_algorithm, digest);
    if (signer.signature.empty()) return false;
  }
  return true;
}

DerBytes qvSignedMessage::Encode() const {
  const DerBytes hash = DerEncodeSequence({EncodeId(hash_algorithm)});
  std::vector<DerBytes> carried, infos;
  // Signers' certificates are not added by themselves. They must be in this list too if
  // qvVerifyMessage is to find them.
  for (const qvCertificateRef& certificate : certificates)
    carried.push_back(certificate->encoded);
  for (const Signer& signer : signers) {
    infos.push_back(
        DerEncodeSequence({EncodeVersion1(), EncodeIssuerAndSerial(*signer.certificate), hash,
                           EncodeAttributes(DerContext0, signer.signed_attributes),
                           EncodeSignatureAlgorithm(*signer.certificate, hash_algorithm),
                           DerEncode(DerOctets, {signer.signature}),
                           EncodeAttributes(DerContext1, signer.unsigned_attributes)}));
  }
  // Empty content is not the same as none: it is written as 04 00 inside context 0, while a
  // detached message has no element here.
  const DerBytes inside =
      content ? DerEncode(DerContext0, {DerEncode(DerOctets, {*content})}) : DerBytes();
  // The order is fixed by CMS: version, hash algorithms, content, certificates, signers.
  const DerBytes signed_data = DerEncodeSequence(
      {EncodeVersion1(), DerEncode(DerSet, {hash}), DerEncodeSequence({EncodeId(data_id), inside}),
       EncodeSorted(DerContext0, carried), EncodeSorted(DerSet, infos)});
  return DerEncodeSequence({EncodeId(signed_data_id), DerEncode(DerContext0, {signed_data})});
}

std::optional<DerBytes> qvVerifyMessage(DerView message) {
  constexpr std::size_t longest = 16 << 20;
  const OpenSSL* const ssl = OpenSSL::Find();
  if (!ssl || message.empty() || message.size() > longest) return std::nullopt;
  const auto read = OpenSSL::Hold(ssl->d2i_CMS_bio(ssl->Reading(message).get(), nullptr),
                                  ssl->CMS_ContentInfo_free);
  const auto content = OpenSSL::Hold(ssl->BIO_new(ssl->BIO_s_mem()), ssl->BIO_free);
  // The signatures are checked with the certificates in the message, but no chain is followed, as
  // the flag and the missing store show. CMS_BINARY keeps line ends as they are. A detached
  // message fails, because no content is passed in.
  const bool is_sound = read && content &&
                        ssl->CMS_verify(read.get(), nullptr, nullptr, nullptr, content.get(),
                                        CMS_NO_SIGNER_CERT_VERIFY | CMS_BINARY) == 1;
  ssl->ERR_clear_error();
  if (!is_sound) return std::nullopt;
  char* bytes = nullptr;
  // This is what the macro BIO_get_mem_data does. The bytes belong to the BIO, so they are copied
  // before it is freed.
  const long length = ssl->BIO_ctrl(content.get(), BIO_CTRL_INFO, 0, &bytes);
  return DerBytes(bytes, bytes + length);
}

// ---- Time stamps ----

DerBytes qvRetrieveTimeStamp(const std::string& url, DerView data,
                             const std::string& hash_algorithm, std::string_view policy,
                             std::string& problem) {
  const auto refuse = [&](const std::string& reason) {
    problem = "The time-stamp server " + reason;
    return DerBytes();
  };
  if (url.empty()) return refuse("is not set (TimeStampServerUrl)");
  const DerBytes digest = qvHash::Of(hash_algorithm, data);
  const DerBytes imprint =
      DerEncodeSequence({DerEncodeSequence({EncodeId(hash_algorithm), DerEncode(DerNull, {})}),
                         DerEncode(DerOctets, {digest})});
  // Asks the server to put its certificate into the token. Without it qvVerifyMessage could not
  // check the signature.
  const DerBytes wants_certificate = DerEncode(DerBoolean, {{0xFF}});
  const DerBytes request =
      DerEncodeSequence({EncodeVersion1(), imprint, policy.empty() ? DerBytes() : EncodeId(policy),
                         wants_certificate});
  qvHttpOptions options;
  options.time = std::chrono::seconds(30);
  // 1 << 20 is 1 MiB.
  options.largest_answer = 1 << 20;
  const qvHttpAnswer answer = qvHttpPost(url, request, "application/timestamp-query", options);
  if (!answer.IsSuccess())
    return refuse("failed: " + (answer.error.empty() ? "status " + std::to_string(answer.status)
                                                     : answer.error));

  constexpr std::uint8_t granted_with_changes = 1;
  // The answer is a sequence of a status and a token, and the status is itself a sequence that
  // starts with a number: 0 for granted, 1 for granted with changes. A damaged answer gives an
  // empty view and counts as refused.
  const DerView status = DerChild(DerChild(answer.body, 0).whole, 0).content;
  if (status.size() != 1 || status[0] > granted_with_changes) return refuse("refused");
  // A missing token is an empty view, which qvVerifyMessage turns down.
  const DerElement token = DerChild(answer.body, 1);
  const std::optional<DerBytes> stamp = qvVerifyMessage(token.whole);
  if (!stamp) return refuse("sent no signed token");
  // In the stamped content, child 2 is the imprint, after a version and a policy, and child 1 of
  // that is the digest. It must equal the one sent, or the token is about something else.
  if (!std::ranges::equal(DerChild(DerChild(*stamp, 2).whole, 1).content, digest))
    return refuse("stamped other data");
  return CopyOf(token);
}
