// The two that do the work of a signature: one finds the signer and makes the message, the other
// compares a message with a file. Both read the signed bytes piece by piece, and add to a log.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "ades/cades/cades.h"

class qvIOBasic;

// Numbers as hosts know them.
enum class SignatureMode {
  Pkcs7 = 0,         // over a SHA-1 digest, which the message holds
  CAdES = 1,         // with a time stamp
  CAdESComplete = 2  // and with what is needed to check it later
};

enum class SignatureResult : std::int32_t {
  None = 0,
  Valid = 1,  // unchanged; whom to trust is not judged
  CannotVerify = 2,
  Modified = 4,
  NotSupported = 8,
};

// Pairs of an offset and a length.
using SignedRanges = std::span<const std::int64_t>;

class SignatureSignExecutive {
 public:
  struct Signer {
    std::string name;              // part of a certificate's subject, or of one of its extensions
    std::string store;             // "MY", or with a location: "HKLM\\Company"
    qvCertificateRef certificate;  // in place of those two
  };

  // Finds the certificate.
  bool Init(SignatureMode mode, const Signer& signer, std::string& log);
  const qvCertificate& GetCertificate() const { return *certificate_; }
  // By signing a sample, time stamps included; 0 when that fails.
  std::size_t GetSignatureLength(std::string& log) const;
  // Empty when it fails.
  DerBytes Sign(qvIOBasic& file, SignedRanges ranges, std::string& log) const;

 private:
  bool LoadCertificate(const Signer& signer, std::string& log);
  bool ReadSignerInfo(std::string& log) const;
  DerBytes Sign(const CAdESData& data, std::string& log) const;

  SignatureMode mode_ = SignatureMode::Pkcs7;
  qvCertificateRef certificate_;
};

class SignatureVerifyExecutive {
 public:
  SignatureResult Verify(qvIOBasic& file, SignedRanges ranges, DerView message, std::string& log);

 private:
  // A hostile file has thousands of signatures that each cover all of it.
  int readings_left_ = 200;
};
