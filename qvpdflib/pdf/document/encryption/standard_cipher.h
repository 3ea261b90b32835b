// Encrypts and decrypts the strings and streams of a file with the key that a password opened.
// Which cipher an object gets is a matter of its crypt filter; older files have one for all.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "core/ciphers/cipher.h"
#include "pdf/syntax/streams/cipher.h"

class qvPDFStandardCipher : public IqvPDFCipher {
 public:
  enum class Method { None, RC4, AES };

  struct Rules {
    Bytes key;
    bool has_object_keys = true;  // each object has a key of its own, made from that one
    Method strings = Method::RC4;
    Method streams = Method::RC4;
    Method embedded_files = Method::RC4;
    bool encrypts_metadata = true;
    // What streams can choose instead; null in files that know no such choice.
    bool has_filters = false;
    std::map<std::string, Method, std::less<>> filters;
  };
  explicit qvPDFStandardCipher(Rules rules);

  std::string DecryptString(std::string_view bytes, const qvPDFCipherPlace& place) override;
  std::string EncryptString(std::string_view bytes, const qvPDFCipherPlace& place) override;
  std::unique_ptr<Decoder> MakeDecoder(const qvPDFCipherPlace& place) override;
  std::unique_ptr<Encoder> MakeEncoder(const qvPDFCipherPlace& place) override;
  // Of the stream that got the last encoder.
  std::uint64_t EncryptedLength(std::uint64_t length) const override;

 private:
  Method MethodOf(const qvPDFCipherPlace& place) const;
  qvCipherContext MakeContext(Method method, const qvPDFCipherPlace& place) const;
  std::unique_ptr<Encoder> MakeEncoder(Method method, const qvPDFCipherPlace& place) const;

  Rules rules_;
  qvAESContext vectors_;  // makes the initial vectors
  Method last_method_ = Method::None;
};
