// A PDF file that objects are read from: its bytes, the table of its objects, its cipher, and
// the objects that were read so far. Nothing is read before somebody asks for it.
//
// The document that opened the file owns the source. A document that takes over objects of
// another one takes over its source too (they share it), because values and streams of those
// objects may still be waiting in the file.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "core/variant.h"
#include "pdf/syntax/cipher.h"
#include "pdf/syntax/coreobject.h"
#include "pdf/syntax/owner.h"
#include "pdf/syntax/streamwrapper.h"
#include "pdf/syntax/valuereader.h"
#include "pdf/syntax/xref.h"

class qvPDFContainerObject;

class qvPDFSource : public qvWeakTarget {
 public:
  qvPDFSource(std::shared_ptr<qvIOBasic> stream, IqvPDFOwner& owner);
  ~qvPDFSource();
  qvPDFSource(const qvPDFSource&) = delete;
  qvPDFSource& operator=(const qvPDFSource&) = delete;

  // The file's own text, for who reads header, tables and trailer.
  StreamWrapper& GetMainStream() { return main_; }
  XrefManager& GetXref() { return xref_; }
  IqvPDFOwner& GetOwner() const { return *owner_; }
  void SetOwner(IqvPDFOwner& owner) { owner_ = &owner; }
  // From here on, strings and streams arrive decrypted. The object with the cipher's own
  // dictionary is never encrypted.
  void SetCipher(std::shared_ptr<IqvPDFCipher> cipher, std::uint32_t encrypt_number);
  IqvPDFCipher* GetCipher() const { return cipher_.get(); }

  // ---- Values as they stand in the file ----
  // Reads an object without keeping it. False when it isn't there or can't be read; that was
  // reported then.
  bool ReadContent(std::uint32_t number, qvPDFContent& content);
  // The value that a reference leads to, through further references; other values as they are.
  // An object that was read before answers with what it holds now. `room` holds the value when
  // it had to be read.
  const qvVariant& Resolve(const qvVariant& value, qvVariant& room);
  qvVariant Resolve(const qvVariant& value);

  // ---- Objects ----
  // The object that was read or registered under the number; null when there is none yet.
  qvPDFObjBase* GetObject(std::uint32_t number) const;
  // Registers an object under its number in this file. The one that stood there before stays
  // alive, and is written as the new one.
  void AddObject(std::uint32_t number, qvRef<qvPDFObjBase> object);
  void RemoveObject(std::uint32_t number);
  // The object as one of that class, read when it was not yet. One that was read as a plain
  // object before becomes one of the class. Null when it can't be read.
  qvRef<qvPDFObjBase> LoadObject(std::uint32_t number,
                                 std::string_view type_name = "PDFCoreObject");
  template <class T>
  qvRef<T> Load(std::uint32_t number, std::string_view type_name) {
    return qvRef<T>(dynamic_cast<T*>(LoadObject(number, type_name).get()));
  }

  // ---- Streams ----
  // How long the stream really is that begins at the position and says it has the given length.
  // -1 when its end can't be found.
  std::int64_t MeasureStream(std::int64_t position, std::int64_t length);

  void ReportError(std::uint32_t number, std::string_view type_name, std::string_view key_name,
                   int code, std::string_view message);

 private:
  bool SeekObject(std::uint32_t number);
  bool ReadFromFile(std::uint32_t number, qvPDFContent& content);
  bool ReadFromContainer(std::uint32_t number, qvPDFContent& content);
  qvPDFContainerObject* GetContainer(std::uint32_t number);
  void Decrypt(qvVariant& value, qvPDFCipherPlace& place);

  StreamWrapper main_;
  IqvPDFOwner* owner_;
  XrefManager xref_;
  std::shared_ptr<IqvPDFCipher> cipher_;
  std::uint32_t encrypt_number_ = 0;
  qvPDFValueReader reader_;
  std::vector<qvRef<qvPDFObjBase>> objects_;             // by number
  std::vector<qvRef<qvPDFContainerObject>> containers_;  // object streams, by number
  std::vector<std::uint32_t> being_read_;                // against objects that need themselves
};
