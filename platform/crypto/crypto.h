// What signatures need of a machine: hashes, certificates with their keys, the stores in which a
// user keeps them, signed messages (CMS) and time stamps. Nothing here judges whom to trust.
// Algorithms are named by their object identifiers.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/crypto/der.h"

inline constexpr char qvSha1Id[] = "1.3.14.3.2.26";
inline constexpr char qvSha256Id[] = "2.16.840.1.101.3.4.2.1";

class qvHash {
 public:
  explicit qvHash(const std::string& algorithm);
  ~qvHash();
  void Add(DerView bytes);
  // Empty for an algorithm that isn't there.
  DerBytes Finish();
  static DerBytes Of(const std::string& algorithm, DerView bytes);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// ---- Certificates ----

struct qvPrivateKey;

// Texts are UTF-8.
struct qvCertificate {
  DerBytes encoded;
  std::string subject;  // its parts, with commas between them
  std::string display_name;
  std::string email;
  std::vector<std::string> extensions;  // their values, encoded
  std::shared_ptr<const qvPrivateKey> key;
  std::string key_problem;  // why there is none
};
using qvCertificateRef = std::shared_ptr<const qvCertificate>;

// Of a PEM or PKCS#12 file; none for what is neither, or can't be opened.
std::vector<qvCertificateRef> qvReadCertificates(DerView file, const std::string& pass_phrase);
// That of the environment variable FOLVANE_KEY_PASSPHRASE.
std::string qvGetKeyPassPhrase();

// The folder certificates/LOCATION/NAME beside the user's settings; the setting "StoreFolder" of
// the section "Signatures" takes the place of "certificates". Its files count in the order of their
// names.
struct qvCertificateStore {
  // Nothing, and a reason, when there is no such store.
  static std::optional<qvCertificateStore> Open(std::string_view location, std::string_view name,
                                                std::string& problem);
  std::vector<qvCertificateRef> certificates;  // of .pem and .p12 files
  std::vector<DerBytes> revocation_lists;      // of .crl files
  std::vector<std::string> unread_files;
};

// Numbers that stand for certificates outside of the engine, until all are forgotten. Never 0.
std::uint64_t qvRegisterCertificate(qvCertificateRef certificate);
qvCertificateRef qvFindCertificate(std::uint64_t handle);
void qvForgetCertificates();

// ---- Signed messages ----

struct qvMessageAttribute {
  std::string type;
  DerBytes value;
};

struct qvSignedMessage {
  struct Signer {
    qvCertificateRef certificate;
    // Where there are any, those for the type and the digest of the content join them.
    std::vector<qvMessageAttribute> signed_attributes = {};
    std::vector<qvMessageAttribute> unsigned_attributes = {};
    DerBytes signature = {};
  };

  // Gives each signer his signature. False when one has no key of RSA or of an elliptic curve.
  bool Sign(const DerBytes& digest_of_content);
  DerBytes Encode() const;

  std::string hash_algorithm;
  std::optional<DerBytes> content = {};  // nothing: it is detached
  std::vector<qvCertificateRef> certificates = {};
  std::vector<Signer> signers = {};
};

// The content, when the message holds it and its signatures are those of the certificates in it.
// What follows the message doesn't count.
std::optional<DerBytes> qvVerifyMessage(DerView message);

// ---- Time stamps (RFC 3161) ----

// The token, found to be signed and to be about that data. Empty, with a reason, when there is
// none.
DerBytes qvRetrieveTimeStamp(const std::string& url, DerView data,
                             const std::string& hash_algorithm, std::string_view policy,
                             std::string& problem);
