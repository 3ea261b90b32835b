// The cipher of one encrypted file: a document that is read has one, and the file that a save
// writes has its own. The syntax layer says which object a text or stream belongs to; keys,
// crypt filters and passwords are the implementer's business.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "core/filters/coder.h"

// What is to be encrypted or decrypted, and where it stands.
struct qvPDFCipherPlace {
  std::uint32_t number = 0;      // of the indirect object around it
  std::uint16_t generation = 0;  // always 0 in files that we write
  // 0 the stream itself, else the how-manieth string of the object it is. Together with the
  // number it names the place, so that each pass of a save can encrypt it in the same way.
  std::uint32_t part = 0;
  // Of a stream: its Type, and the name of its own crypt filter, when it has one.
  std::string_view type = {};
  std::string_view crypt_filter = {};
};

class IqvPDFCipher {
 public:
  virtual ~IqvPDFCipher() = default;

  // What can't be decrypted comes back as it is.
  virtual std::string DecryptString(std::string_view bytes, const qvPDFCipherPlace& place) = 0;
  virtual std::string EncryptString(std::string_view bytes, const qvPDFCipherPlace& place) = 0;

  // Null for streams that stand in the file as they are.
  virtual std::unique_ptr<Decoder> MakeDecoder(const qvPDFCipherPlace& place) = 0;
  virtual std::unique_ptr<Encoder> MakeEncoder(const qvPDFCipherPlace& place) = 0;
  // How long a stream of that length becomes.
  virtual std::uint64_t EncryptedLength(std::uint64_t length) const = 0;
};
