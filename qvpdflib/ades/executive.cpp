/*
 * Makes the message that signs given ranges of a file, and checks such a message against a file.
 * For signing, Init must succeed first, because the other methods use the certificate it settles
 * on. GetSignatureLength then signs a sample to learn how long a message gets, and Sign makes the
 * real one through CAdESSign. Verify looks at the layout of the ranges, then at the message, and
 * hashes the file last. Both sides read the file through GatherSignedData.
 */
#include "ades/executive.h"

#include <algorithm>

#include "core/filters/filters.h"
#include "core/streams/stream.h"
#include "pdf/document/saving/copy_bytes.h"
#include "platform/text.h"

namespace {

// The function returned refers to the file and to the caller's numbers, so both must outlive it.
// It seeks at the start of each range and can thus be called again. Ranges of {0, 100, 300, 50}
// hand over bytes 0 to 99 and 300 to 349.
CAdESData GatherSignedData(qvIOBasic& file, SignedRanges ranges) {
  return [&file, ranges](const std::function<void(DerView)>& take) {
    for (std::size_t i = 0; i + 1 < ranges.size(); i += 2) {
      if (!file.SetPos(ranges[i])) return false;
      for (auto left = static_cast<std::size_t>(ranges[i + 1]); left > 0;) {
        const DerView window = file.Window();
        // The file ended inside a range: fail, rather than sign or compare less than was asked
        // for.
        if (window.empty()) return false;
        const std::size_t count = std::min(left, window.size());
        take(window.first(count));
        file.Advance(count);
        left -= count;
      }
    }
    return true;
  };
}

// Empty when the data can't be read.
DerBytes Sha1Of(const CAdESData& data) {
  qvHash hash(qvSha1Id);
  return data([&](DerView piece) { hash.Add(piece); }) ? hash.Finish() : DerBytes();
}

std::optional<qvCertificateStore> OpenStore(std::string_view name, std::string& problem) {
  constexpr std::string_view locations[] = {"HKCU", "HKLM", "HKCS", "HKSS",
                                            "HKUS", "HKUG", "HKMG", "HKME"};
  // A location is four letters and two backslashes, with at least one letter of the store's name
  // behind them, hence 7. HKLM, two backslashes and Company open Company in HKLM; "MY" has no
  // location and opens in HKCU. The size is tested first because substr throws beyond the end.
  const bool has_location = name.size() >= 7 && name.substr(4, 2) == "\\\\" &&
                            std::ranges::count(locations, name.substr(0, 4)) != 0;
  return qvCertificateStore::Open(has_location ? name.substr(0, 4) : locations[0],
                                  name.substr(has_location ? 6 : 0), problem);
}

std::vector<DerBytes> LoadCRLsFromCAStore() {
  std::string ignored;
  // A store that can't be opened counts as one without lists, so signing goes on.
  return OpenStore("CA", ignored).value_or(qvCertificateStore()).revocation_lists;
}

// Tries the subjects of all certificates before any extension, so a match in a subject wins even
// when it comes later in the store. An empty name would match the first certificate;
// LoadCertificate doesn't pass one.
qvCertificateRef FindSigner(const qvCertificateStore& store, const std::string& name) {
  for (const qvCertificateRef& certificate : store.certificates) {
    if (FindIgnoringCase(certificate->subject, name) != std::string::npos) return certificate;
  }
  for (const qvCertificateRef& certificate : store.certificates) {
    for (const std::string& value : certificate->extensions) {
      // Unlike the subject, this has to match in case. Going through c_str() ends the value at its
      // first zero byte.
      if (std::string_view(value.c_str()).find(name) != std::string::npos) return certificate;
    }
  }
  return nullptr;
}

// Two ranges from the start of the file, and between them nothing but the message as a text of PDF.
bool LeavesOutOnly(qvIOBasic& file, SignedRanges ranges, DerView message) {
  const auto lies_in_file = [&](std::int64_t place) {
    return place >= 0 && place <= file.GetLength();
  };
  // A message of 100 bytes takes 200 hex digits and two brackets, so {0, 500, 702, 300} fits: 702
  // - 500 = 202. Each number is held to the file's length before two of them are added.
  if (ranges.size() != 4 || ranges[0] != 0 || !std::ranges::all_of(ranges, lies_in_file) ||
      !lies_in_file(ranges[2] + ranges[3]) ||
      ranges[2] - ranges[1] != 2 * std::ssize(message) + 2) {
    return false;
  }
  qvBasicStream gap;
  if (!qvCopyBytes(file, ranges[1], ranges[2] - ranges[1], gap)) return false;
  const DerView text = gap.Data();
  // The gap has at least two bytes by the test above, so front and back exist. The closing bracket
  // stays in, as it is the end mark of ASCIIHex data.
  return text.front() == '<' && text.back() == '>' &&
         std::ranges::equal(qvASCIIHexDecodeBuffer(text.subspan(1)).value_or(DerBytes()), message);
}

}  // namespace

// ---- Signing ----

bool SignatureSignExecutive::Init(SignatureMode mode, const Signer& signer, std::string& log) {
  mode_ = mode;
  certificate_ = signer.certificate;
  // A certificate given by the caller is used as it is, without opening a store.
  return (certificate_ || LoadCertificate(signer, log)) && ReadSignerInfo(log);
}

bool SignatureSignExecutive::LoadCertificate(const Signer& signer, std::string& log) {
  const std::string name = signer.store.empty() ? "MY" : signer.store;
  log += "Opening certificate store '" + name + "'\n";
  std::string problem = "No signer is named";
  const std::optional<qvCertificateStore> store = OpenStore(name, problem);
  if (store && !signer.name.empty()) {
    log += "Loading certificate for '" + signer.name + "'\n";
    certificate_ = FindSigner(*store, signer.name);
    problem = "The store has no such certificate";
    // The certificate looked for may lie in one of these files, so they belong to the reason.
    for (const std::string& file : store->unread_files)
      problem += "; " + file + " cannot be read, or not with this pass phrase";
  }
  if (!certificate_) log += problem + "\n";
  return certificate_ != nullptr;
}

// A certificate without a display name is refused; a missing e-mail address is merely logged.
bool SignatureSignExecutive::ReadSignerInfo(std::string& log) const {
  log += "Reading SignerName from Certificate\n";
  if (certificate_->display_name.empty()) {
    log += "The certificate names nobody\n";
    return false;
  }
  log +=
      "\tSignerName = " + certificate_->display_name + "\nReading SignerEmail from Certificate\n";
  if (certificate_->email.empty()) log += "The certificate has no e-mail address\n";
  log += "\tSignerEmail = " + certificate_->email + "\n";
  return true;
}

std::size_t SignatureSignExecutive::GetSignatureLength(std::string& log) const {
  log += "Loading certificate provider\n";
  if (!certificate_->key) {
    log += certificate_->key_problem + "\n";
    return 0;
  }
  log += "Getting signature length\n";
  const auto sample = [](const std::function<void(DerView)>& take) {
    take(ToBytes("ABCD"));
    return true;
  };
  // Runs the same steps as a real signature, so in the CAdES modes it asks the time stamp server
  // too.
  std::size_t length = Sign(sample, log).size();
  if (length == 0) return 0;
  constexpr std::size_t content_of_32_bytes = 12;  // is so much longer than the digest
  // In this mode the sample's message holds a SHA-1 digest of 20 bytes; 12 more make room for a
  // content of 32.
  if (mode_ == SignatureMode::Pkcs7) length += content_of_32_bytes;
  log += "\tSignature length is " + std::to_string(length) + " bytes\n";
  return length;
}

DerBytes SignatureSignExecutive::Sign(qvIOBasic& file, SignedRanges ranges,
                                      std::string& log) const {
  return Sign(GatherSignedData(file, ranges), log);
}

DerBytes SignatureSignExecutive::Sign(const CAdESData& data, std::string& log) const {
  CAdESOptions options;
  options.SetDefaults();
  // Stays empty when CAdESSign fails, which is why its result isn't looked at below.
  DerBytes message;
  if (mode_ != SignatureMode::Pkcs7) {
    const CAdESLevel level =
        mode_ == SignatureMode::CAdES ? CAdESLevel::TimeStamp : CAdESLevel::Values;
    CAdESSign(level, data, {{{certificate_, LoadCRLsFromCAStore()}}}, options, message, log);
    return message;
  }
  options.hash_algorithm = qvSha1Id;
  options.is_attached = true;
  // The digest itself is the content to be signed. If the data can't be read it is empty, which
  // CAdESSign turns down as missing data.
  const auto digest = [&](const std::function<void(DerView)>& take) {
    take(Sha1Of(data));
    return true;
  };
  CAdESSign(CAdESLevel::Plain, digest, {{{certificate_}}}, options, message, log);
  return message;
}

// ---- Verifying ----

SignatureResult SignatureVerifyExecutive::Verify(qvIOBasic& file, SignedRanges ranges,
                                                 DerView message, std::string& log) {
  // Without this test, bytes outside the ranges could change and the digest would still agree.
  if (!LeavesOutOnly(file, ranges, message)) return SignatureResult::CannotVerify;
  const std::optional<DerBytes> signed_digest = qvVerifyMessage(message);
  // The count belongs to the object, so the limit holds across signatures when one object verifies
  // them all. It goes down just before the file is hashed; signatures turned down earlier use up
  // nothing.
  if (!signed_digest || readings_left_ == 0) return SignatureResult::CannotVerify;
  --readings_left_;
  const DerBytes digest = Sha1Of(GatherSignedData(file, ranges));
  if (digest.empty()) return SignatureResult::CannotVerify;
  if (digest != *signed_digest) return SignatureResult::Modified;
  // With the second range at 702 and 300 long, the file has to end at 1002. A longer one counts as
  // modified although the digest agrees, and the log tells this case from a changed digest.
  if (ranges[2] + ranges[3] == file.GetLength()) return SignatureResult::Valid;
  log += "The signed part of the file is intact, but more was added behind it\n";
  return SignatureResult::Modified;
}
