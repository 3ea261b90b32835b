// The cipher of a document with one key, and the forms in which strings and streams are
// encrypted. Whoever owns the document makes the key; the filter chain gets a copy.
#pragma once

#include <variant>

#include "core/ciphers/aes.h"
#include "core/ciphers/rc4.h"

// How AES chains its blocks; RC4 has one way only.
enum class CipherMode {
  Padded = 0,      // a random vector in front, filled up to whole blocks: strings and streams
  ZeroVector = 1,  // chained from zeros, whole blocks
  SingleBlocks = 2,
};

// A random vector for AES. Throws qvResultException when the system has no random source.
qvAESContext::Block qvCryptRandomIV();

class qvCipherContext {
 public:
  // AES keys have 16 or 32 bytes, RC4 keys one at least; throws qvResultException for others.
  static qvCipherContext AES(ByteView key);
  static qvCipherContext RC4(ByteView key);

  // Whole pieces of data. What doesn't fill a block stays plain, except when padded.
  void Encrypt(Bytes& data, CipherMode mode = CipherMode::Padded);
  // False, and nothing changed, when padded data is too short to be any.
  bool Decrypt(Bytes& data, CipherMode mode = CipherMode::Padded);

  // Null for RC4.
  const qvAESContext* GetAES() const { return std::get_if<qvAESContext>(&cipher_); }
  qvRC4Context* GetRC4() { return std::get_if<qvRC4Context>(&cipher_); }

 private:
  explicit qvCipherContext(std::variant<qvAESContext, qvRC4Context> cipher) : cipher_(cipher) {}

  std::variant<qvAESContext, qvRC4Context> cipher_;
};

// The same for data that comes in pieces.
class EncryptionEncoder : public Encoder {
 public:
  explicit EncryptionEncoder(const qvCipherContext& key) : key_(key), cipher_(key) {}
  bool Encode(ByteView data, ByteSink& next) override;
  bool Finish(ByteSink& next) override;

 private:
  qvCipherContext key_;  // as it was given: every stream begins with it
  qvCipherContext cipher_;
  qvAESContext::Block chain_{};
  Bytes held_;  // less than a block
  bool begun_ = false;
};

class DecryptionDecoder : public Decoder {
 public:
  explicit DecryptionDecoder(const qvCipherContext& key) : key_(key), cipher_(key) {}
  std::size_t Decode(ByteView data, Bytes& out, std::size_t room) override;
  void Finish(Bytes& out) override;
  bool Ended() const override { return ended_; }
  void Restart() override { *this = DecryptionDecoder(qvCipherContext(key_)); }

 private:
  qvCipherContext key_;
  qvCipherContext cipher_;
  qvAESContext::Block chain_{};
  Bytes held_;  // encrypted bytes: less than a block, or the block that may hold the padding
  bool begun_ = false;
  bool ended_ = false;
};
