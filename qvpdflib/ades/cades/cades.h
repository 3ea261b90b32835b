// Signed messages with the attributes of CAdES (RFC 5126), which keep a signature checkable for
// years: whose it is, when it existed, and what was known of its certificate then.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/base.h"
#include "platform/crypto/crypto.h"

struct CAdESOptions {
  // Also takes the server from the setting "TimeStampServerUrl" of the section "Signatures".
  void SetDefaults();

  std::string hash_algorithm = qvSha256Id;
  bool is_attached = false;
  std::string time_stamp_server;
  // Object identifiers; empty = none.
  std::string signature_policy;
  DerBytes policy_digest;  // the SHA-1 of that policy's document
  std::string time_stamp_policy;
  std::string commitment_type;
  bool traces = false;  // its steps, as debug text
};

struct CAdESCertificate {
  qvCertificateRef certificate;
  std::vector<DerBytes> revocation_lists = {};
};
// The signer's own, then those above it.
using CAdESSigner = std::vector<CAdESCertificate>;

// Each includes those before it.
enum class CAdESLevel { Plain, Attributes, TimeStamp, References, StampedReferences, Values };

// Hands what is signed to the function, piece by piece. False when it can't be read.
using CAdESData = std::function<bool(const std::function<void(DerView)>&)>;

// E_INVALIDARG without data or signers and for options that make no sense. The log gets the reason
// of a failure.
HRESULT CAdESSign(CAdESLevel level, const CAdESData& data, const std::vector<CAdESSigner>& signers,
                  const CAdESOptions& options, DerBytes& message, std::string& log);
