/*
 * Builds the DER values of CAdES attributes. For the signing certificate, commitment, policy and
 * references, a function fills an asn1c structure on its stack, whose pointers lead into memory
 * that an AttributeBuilder owns, and encodes it while that builder still lives. The two functions
 * for certificate and revocation values need no such structure, as they join pieces that are
 * already encoded.
 */
#include "ades/cades/attribute_values.h"

#include <CommitmentTypeIndication.h>
#include <CompleteCertificateRefs.h>
#include <CompleteRevocationRefs.h>
#include <SignaturePolicyIdentifier.h>
#include <SigningCertificateV2.h>

#include <deque>

namespace {

// Owns all that the structures of one value point to.
class AttributeBuilder {
 public:
  // The structure merely borrows the bytes: asn1c must not free it, and it must not be used after
  // the builder is gone. The deque leaves its elements in place as it grows, so earlier pointers
  // stay good.
  template <class Octets>
  void Fill(Octets& octets, DerBytes bytes) {
    DerBytes& kept = bytes_.emplace_back(std::move(bytes));
    octets.buf = kept.data();
    octets.size = static_cast<int>(kept.size());
  }
  void FillWithSha1(OtherHash_t& hash, DerView of) {
    hash.present = OtherHash_PR_sha1Hash;
    Fill(hash.choice.sha1Hash, qvHash::Of(qvSha1Id, of));
  }
  // So many empty members.
  template <class List>
  void Grow(List& list, std::size_t count) {
    using Member = std::remove_reference_t<decltype(**list.array)>;
    // One more than needed, so a count of 0 gets real arrays too. make_shared zeroes the members,
    // which leaves their optional fields absent.
    const auto members = std::make_shared<Member[]>(count + 1);
    const auto pointers = std::make_shared<Member*[]>(count + 1);
    for (std::size_t i = 0; i < count; ++i)
      pointers[i] = &members[i];
    list.array = pointers.get();
    list.count = list.size = static_cast<int>(count);
    // As shared_ptr<void> the arrays still remember how to delete their own type, so one vector
    // can hold lists of different members.
    arrays_.insert(arrays_.end(), {members, pointers});
  }

  // asn1c reports a failure as -1; whatever was appended up to then is dropped, and the caller
  // gets empty bytes.
  static DerBytes Encode(asn_TYPE_descriptor_t& type, void* value) {
    DerBytes bytes;
    return der_encode(&type, value, DerAppendBytes, &bytes).encoded > 0 ? bytes : DerBytes();
  }

 private:
  static int DerAppendBytes(const void* data, std::size_t count, void* sink) noexcept {
    const auto* const first = static_cast<const std::uint8_t*>(data);
    DerBytes& bytes = *static_cast<DerBytes*>(sink);
    bytes.insert(bytes.end(), first, first + count);
    // Any negative answer would make asn1c stop encoding.
    return 0;
  }

  std::deque<DerBytes> bytes_;
  std::vector<std::shared_ptr<void>> arrays_;
};

}  // namespace

DerBytes CAdESEncodeSigningCertificate(const qvCertificate& certificate) {
  AttributeBuilder builder;
  SigningCertificateV2_t value{};
  builder.Grow(value.certs.list, 1);
  // The hash algorithm is left unset because SHA-256 is the default of this structure.
  builder.Fill(value.certs.list.array[0]->certHash, qvHash::Of(qvSha256Id, certificate.encoded));
  return builder.Encode(asn_DEF_SigningCertificateV2, &value);
}

DerBytes CAdESEncodeCommitmentType(std::string_view id) {
  AttributeBuilder builder;
  CommitmentTypeIndication_t value{};
  builder.Fill(value.commitmentTypeId, DerEncodeObjectId(id));
  return builder.Encode(asn_DEF_CommitmentTypeIndication, &value);
}

DerBytes CAdESEncodePolicy(std::string_view id, DerBytes sha1_digest) {
  AttributeBuilder builder;
  SignaturePolicyIdentifier_t value{};
  value.present = SignaturePolicyIdentifier_PR_signaturePolicyId;
  SignaturePolicyId_t& policy = value.choice.signaturePolicyId;
  builder.Fill(policy.sigPolicyId, DerEncodeObjectId(id));
  builder.Fill(policy.sigPolicyHash.hashAlgorithm.algorithm, DerEncodeObjectId(qvSha1Id));
  builder.Fill(policy.sigPolicyHash.hashValue, std::move(sha1_digest));
  return builder.Encode(asn_DEF_SignaturePolicyIdentifier, &value);
}

DerBytes CAdESEncodeCertificateRefs(const CAdESSigner& signer) {
  AttributeBuilder builder;
  CompleteCertificateRefs_t value{};
  // The signer must not be empty, or the size would wrap round; CAdESSign refuses such signers.
  // The signer's own certificate, at index 0, is left out, so three certificates give two
  // references.
  builder.Grow(value.list, signer.size() - 1);
  for (std::size_t i = 1; i < signer.size(); ++i)
    builder.FillWithSha1(value.list.array[i - 1]->otherCertHash, signer[i].certificate->encoded);
  return builder.Encode(asn_DEF_CompleteCertificateRefs, &value);
}

DerBytes CAdESEncodeRevocationRefs(const CAdESSigner& signer) {
  AttributeBuilder builder;
  CompleteRevocationRefs_t value{};
  // One entry for each certificate, the signer's own included and in the same order, even for one
  // without lists. Certificates with 2 and 0 lists give two entries, holding 2 hashes and none.
  builder.Grow(value.list, signer.size());
  for (std::size_t i = 0; i < signer.size(); ++i) {
    const std::vector<DerBytes>& lists = signer[i].revocation_lists;
    auto& references = value.list.array[i]->crlids.crls.list;
    builder.Grow(references, lists.size());
    for (std::size_t k = 0; k < lists.size(); ++k)
      builder.FillWithSha1(references.array[k]->crlHash, lists[k]);
  }
  return builder.Encode(asn_DEF_CompleteRevocationRefs, &value);
}

DerBytes CAdESEncodeCertificateValues(const CAdESSigner& signer) {
  std::vector<DerBytes> certificates;
  for (const CAdESCertificate& one : signer)
    certificates.push_back(one.certificate->encoded);
  return DerEncodeSequence(certificates);
}

DerBytes CAdESEncodeRevocationValues(const CAdESSigner& signer) {
  std::vector<DerBytes> lists;
  // Flattens the lists of all certificates into one sequence; a list that two of them share goes
  // in twice.
  for (const CAdESCertificate& one : signer)
    lists.insert(lists.end(), one.revocation_lists.begin(), one.revocation_lists.end());
  return DerEncodeSequence({DerEncode(DerContext0, {DerEncodeSequence(lists)})});
}
