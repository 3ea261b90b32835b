/*
 * Signs data for one or more signers and adds CAdES attributes up to the level asked for.
 * CAdESSign checks its arguments, runs the data through a hash, adds the signed attributes, signs
 * for all signers at once, and then adds the unsigned attributes, which need the finished
 * signature. SignerAttributes does both attribute steps for one signer, writing into his entry in
 * the message. The output is assigned after every step has succeeded, so a failure leaves it as it
 * was.
 */
#include "ades/cades/cades.h"

#include <algorithm>

#include "ades/cades/attribute_values.h"
#include "platform/system/settings.h"

namespace {

// The last numbers of their identifiers.
enum class CAdESAttribute {
  SignatureTimeStamp = 14,
  Policy = 15,
  CommitmentType = 16,
  CertificateRefs = 21,
  RevocationRefs = 22,
  CertificateValues = 23,
  RevocationValues = 24,
  ReferencesTimeStamp = 26,
  SigningCertificateV2 = 47,
};

// The value of the enumerator becomes the end of the identifier: Policy, 15, gives
// "1.2.840.113549.1.9.16.2.15".
qvMessageAttribute MakeAttribute(CAdESAttribute type, DerBytes value) {
  return {"1.2.840.113549.1.9.16.2." + std::to_string(static_cast<int>(type)), std::move(value)};
}

// An empty identifier counts as not given and passes; any other has to be encodable. The digest is
// looked at when a policy is named, and must then have the 20 bytes of a SHA-1.
bool AreSound(const CAdESOptions& options) {
  constexpr std::size_t sha1_size = 20;
  const auto is_id = [](const std::string& id) {
    return id.empty() || !DerEncodeObjectId(id).empty();
  };
  return is_id(options.signature_policy) && is_id(options.time_stamp_policy) &&
         is_id(options.commitment_type) &&
         (options.signature_policy.empty() || options.policy_digest.size() == sha1_size);
}

// What one signer adds to the message, before and after he signs.
class SignerAttributes {
 public:
  SignerAttributes(const CAdESSigner& signer, const CAdESOptions& options,
                   qvSignedMessage::Signer& info)
      : signer_(signer), options_(options), info_(info) {}

  // Has to run before the message is signed, because the signature covers these attributes.
  void AddSigned() {
    using enum CAdESAttribute;
    Trace("Adding certificate...\r\n");
    info_.signed_attributes.push_back(
        MakeAttribute(SigningCertificateV2, CAdESEncodeSigningCertificate(*info_.certificate)));
    if (!options_.commitment_type.empty()) {
      Trace("Adding commitment type...\r\n");
      info_.signed_attributes.push_back(
          MakeAttribute(CommitmentType, CAdESEncodeCommitmentType(options_.commitment_type)));
    }
    if (!options_.signature_policy.empty()) {
      Trace("Adding policy...\r\n");
      info_.signed_attributes.push_back(MakeAttribute(
          Policy, CAdESEncodePolicy(options_.signature_policy, options_.policy_digest)));
    }
  }

  // Each level runs the steps of the lower ones first, and the order matters: the second time
  // stamp covers the references added just before it. Stops at the first time stamp that fails.
  bool AddUnsigned(CAdESLevel level, std::string& log) {
    if (level >= CAdESLevel::TimeStamp && !CAdESAddSignatureTimeStamp(log)) return false;
    if (level >= CAdESLevel::References) CAdESAddCompleteReferences();
    if (level >= CAdESLevel::StampedReferences && !CAdESAddReferencesTimeStamp(log)) return false;
    if (level >= CAdESLevel::Values) CAdESAddValidationValues();
    return true;
  }

 private:
  void Trace(std::string_view text) const {
    if (options_.traces) qvDebugText(text);
  }
  void Add(CAdESAttribute type, DerBytes value) {
    info_.unsigned_attributes.push_back(MakeAttribute(type, std::move(value)));
  }
  bool AddTimeStamp(CAdESAttribute type, DerView over, std::string& log) {
    std::string problem;
    // The attribute is added whatever the server answers. Success depends on the problem text
    // alone, and after a false CAdESSign returns without encoding the message.
    Add(type, qvRetrieveTimeStamp(options_.time_stamp_server, over, options_.hash_algorithm,
                                  options_.time_stamp_policy, problem));
    if (!problem.empty()) log += problem + "\n";
    return problem.empty();
  }

  bool CAdESAddSignatureTimeStamp(std::string& log) {
    Trace("Adding trusted timestamp...\r\n");
    return AddTimeStamp(CAdESAttribute::SignatureTimeStamp, info_.signature, log);
  }
  void CAdESAddCompleteReferences() {
    Trace("Adding C level...\r\n");
    Add(CAdESAttribute::CertificateRefs, CAdESEncodeCertificateRefs(signer_));
    Add(CAdESAttribute::RevocationRefs, CAdESEncodeRevocationRefs(signer_));
  }
  // Those are the last two attributes.
  bool CAdESAddReferencesTimeStamp(std::string& log) {
    Trace("Adding X level...\r\n");
    DerBytes both;
    // Needs CAdESAddCompleteReferences to have run directly before. The stamp covers the contents
    // of both values, certificates first, without their outer tags and lengths.
    for (const qvMessageAttribute& references : std::span(info_.unsigned_attributes).last(2)) {
      DerView value = references.value;
      std::ranges::copy(DerTake(value).content, std::back_inserter(both));
    }
    return AddTimeStamp(CAdESAttribute::ReferencesTimeStamp, both, log);
  }
  void CAdESAddValidationValues() {
    Trace("Adding XL level...\r\n");
    Add(CAdESAttribute::CertificateValues, CAdESEncodeCertificateValues(signer_));
    Add(CAdESAttribute::RevocationValues, CAdESEncodeRevocationValues(signer_));
  }

  const CAdESSigner& signer_;
  const CAdESOptions& options_;
  qvSignedMessage::Signer& info_;
};

}  // namespace

// Resets every option first, so call it before setting any. Without the setting, the server stays
// empty.
void CAdESOptions::SetDefaults() {
  *this = {};
  time_stamp_server = qvGetSetting("Signatures", "TimeStampServerUrl").value_or("");
}

HRESULT CAdESSign(CAdESLevel level, const CAdESData& data, const std::vector<CAdESSigner>& signers,
                  const CAdESOptions& options, DerBytes& encoded, std::string& log) {
  if (!data || signers.empty() || std::ranges::any_of(signers, &CAdESSigner::empty) ||
      !AreSound(options))
    return E_INVALIDARG;
  const auto trace = [&](std::string_view text) {
    if (options.traces) qvDebugText(text);
  };
  qvSignedMessage message{options.hash_algorithm};
  // From here on, whether content exists decides if the pieces are kept: a detached message hashes
  // them and stores nothing.
  if (options.is_attached) message.content.emplace();
  qvHash hash(options.hash_algorithm);
  bool has_data = false;
  const bool is_read = data([&](DerView piece) {
    has_data |= !piece.empty();
    hash.Add(piece);
    if (message.content)
      message.content->insert(message.content->end(), piece.begin(), piece.end());
  });
  // Data that can't be read is a failure, while data that is readable but empty is a wrong
  // argument.
  if (!is_read || !has_data) return is_read ? E_INVALIDARG : E_FAIL;

  for (const CAdESSigner& signer : signers) {
    trace("Using new certificate...\r\n");
    message.signers.push_back({signer.front().certificate});
    // The helper lives for this statement alone, since it refers to an entry that the next
    // push_back may move. A Plain message gets no signed attributes.
    if (level >= CAdESLevel::Attributes)
      SignerAttributes(signer, options, message.signers.back()).AddSigned();
    for (const CAdESCertificate& one : signer)
      message.certificates.push_back(one.certificate);
  }
  trace("Signing...\r\n");
  if (!message.Sign(hash.Finish())) {
    log += "The key cannot sign: it must be one of RSA or of an elliptic curve\n";
    return E_FAIL;
  }
  // A second loop, because the time stamps cover signatures that exist after Sign. The entries
  // were pushed in the order of the signers, so one index fits both.
  for (std::size_t i = 0; i < signers.size(); ++i) {
    if (!SignerAttributes(signers[i], options, message.signers[i]).AddUnsigned(level, log))
      return E_FAIL;
  }
  encoded = message.Encode();
  trace("Completed.\r\n");
  return S_OK;
}
