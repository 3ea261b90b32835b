/*
 * Checks DER encoding against exact bytes and a CAdES message from two sides: the library's own
 * verification gives the content back, and the openssl program lists what was encoded. The key and
 * certificate are made on the spot, so openssl must be there when the tests run.
 */
#include "ades/cades/cades.h"

#include <gmock/gmock.h>

#include "ades/cades/attribute_values.h"
#include "tests/support/bytes.h"
#include "tests/support/files.h"

namespace {

using testing::HasSubstr;

TEST(Der, EncodesIdentifiersAndLengths) {
  // The first two numbers share a value: 2.16 gives 2 * 40 + 16 = 96, or 0x60, and 840 = 6 * 128 +
  // 72 becomes 0x86 0x48. A malformed identifier gives no bytes, as does a first number above 2 or
  // a second of 40 under 1.
  const std::pair<const char*, DerBytes> cases[] = {
      {"2.16.840.1.101", {0x60, 0x86, 0x48, 0x01, 0x65}},
      {"relative.5.3", {5, 3}},
      {"ABSOLUTE.2.100.3", {0x81, 0x34, 3}},
      {"3.1", {}},
      {"1.40", {}},
      {"1", {}},
      {"1.2.", {}}};
  for (const auto& [text, bytes] : cases)
    EXPECT_EQ(DerEncodeObjectId(text), bytes) << text;
  DerBytes headers;
  // 127 is the last length to fit in one byte; 128 needs 0x81 before it, and 300 takes two bytes
  // after 0x82.
  for (const std::size_t length : {127, 128, 300})
    DerWriteHeader(DerSequence, length, headers);
  EXPECT_EQ(headers, (DerBytes{0x30, 0x7F, 0x30, 0x81, 0x80, 0x30, 0x82, 0x01, 0x2C}));
}

TEST(CAdES, NamesPolicyAndCommitmentAndNothingMore) {
  const TemporaryFolder folder;
  const std::string pem = RunCommand(
                              "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 "
                              "-nodes -subj /CN=A -keyout -")
                              .output;
  const CAdESSigner signer = {{qvReadCertificates(View(pem), "").at(0), {{1}, {2}}}};
  const auto data = [](const std::function<void(DerView)>& take) {
    take(View("text"));
    return true;
  };
  CAdESOptions options;
  options.is_attached = true;
  options.signature_policy = "1.2.3.4";
  options.commitment_type = "1.2.3.5";
  DerBytes message;
  std::string log;
  EXPECT_EQ(CAdESSign(CAdESLevel::Attributes, data, {signer}, options, message, log), E_INVALIDARG);
  // A policy needs its digest: the same call failed without one.
  options.policy_digest.resize(20);
  ASSERT_EQ(CAdESSign(CAdESLevel::Attributes, data, {signer}, options, message, log), S_OK);
  EXPECT_EQ(Text(qvVerifyMessage(message).value_or(DerBytes())), "text");
  WriteFileBytes(folder / "message", Text(message));
  EXPECT_THAT(
      RunCommand("openssl asn1parse -inform DER -in " + ShellQuote(folder / "message")).output,
      AllOf(HasSubstr(":1.2.3.4"), HasSubstr(":1.2.3.5"), testing::Not(HasSubstr("signingTime"))));

  const DerBytes references = CAdESEncodeRevocationRefs(signer);
  DerView part = references;
  // Goes down to the hash of the signer's second piece of revocation data, the single byte 2.
  for (const std::size_t child : {0, 0, 0, 0, 1})
    part = DerChild(part, child).whole;
  EXPECT_EQ(Text(DerChild(part, 0).content), Text(qvHash::Of(qvSha1Id, DerBytes{2})));
}

}  // namespace
