// PDF text on a byte stream, both ways: the lexer that reads it, and the writing of numbers,
// names, strings and whole values in the one form that this engine writes. Every object writes
// itself into a StreamWrapper.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "core/streams/stream.h"
#include "core/values/variant.h"
#include "pdf/syntax/reading/lexer.h"
#include "platform/units.h"

class qvPDFCoreObject;
class qvPDFSource;
class qvPDFTarget;

struct qvPDFStreamMark;

class StreamWrapper : public qvPDFLexer {
 public:
  // A new block of memory that grows.
  StreamWrapper();
  explicit StreamWrapper(std::shared_ptr<qvIOBasic> stream);

  // The stream itself, standing where this wrapper stands. Tokens read before are gone.
  qvIOBasic& GetStream();
  const std::shared_ptr<qvIOBasic>& ShareStream();
  // To the start, for reading or writing.
  void Rewind(StreamAccess access);
  bool Failed() const { return stream_->Failed(); }
  std::uint32_t CountLostReads() const { return stream_->CountLostReads(); }

  // ---- Bytes ----
  bool Read(void* buffer, std::size_t count) { return GetStream().Read(buffer, count); }
  std::size_t Write(std::string_view bytes);
  std::size_t WriteHex(std::span<const std::uint8_t> bytes) { return GetStream().WriteHex(bytes); }

  // ---- Words of PDF text ----
  std::size_t WriteString(std::string_view text) { return Write(text); }
  std::size_t WriteInt(std::int64_t value);
  std::size_t WriteReal(double value);
  // Twentieths of a point as points.
  std::size_t WriteTwips(double value) { return WriteReal(qvTwipsToPoints(value)); }
  // With its slash and all escapes.
  std::size_t WriteName(std::string_view name);
  // A string that belongs to the object being written: in brackets, and encrypted when the file
  // is. Literal, or hexadecimal where that is shorter.
  std::size_t WriteEncryptedString(std::string_view bytes);
  // As a PDF text string: UTF-16 when the text needs it.
  std::size_t WriteText(const qvString& text);

  // ---- Values ----
  // References mean objects of the source; they get their numbers in this file, and the objects
  // are written later.
  void WriteValue(const qvVariant& value, qvPDFSource* source = nullptr);
  // "/Name value" and a line end; nothing for a value that is empty.
  void WriteKey(std::string_view name, const qvVariant& value, qvPDFSource* source = nullptr);
  // All keys of a dictionary, without the brackets around them.
  void WriteKeys(const qvDictionary& dictionary, qvPDFSource* source = nullptr);
  // "12 0 R", or "null" when the object can't be written. Outside a file that is saved, the
  // number that the object has.
  void WriteReference(qvPDFObjBase& object);
  // The value of a key that leads to an object: the object itself where it stands in place, else
  // a reference. False when it couldn't be written.
  bool WriteObjectValue(const qvVariant& value, qvPDFSource* source, bool in_place);

  // The file that is being saved through this wrapper; null for everything else.
  qvPDFTarget* GetTarget() const { return target_; }
  // The object that is being written, by which texts are encrypted; 0 in an object stream.
  std::uint32_t GetObjectNumber() const { return object_number_; }
  // While an object is written only to be compared: what takes the place of its stream's bytes.
  qvPDFStreamMark* GetStreamMark() const { return stream_mark_; }

 private:
  friend class qvPDFTarget;

  void AppendValue(std::string& out, const qvVariant& value, qvPDFSource* source);
  void AppendKeys(std::string& out, const qvDictionary& dictionary, qvPDFSource* source,
                  std::string_view behind);
  void AppendEncrypted(std::string& out, std::string_view bytes);
  static void AppendReference(std::string& out, std::uint32_t number);

  std::shared_ptr<qvIOBasic> stream_;
  qvPDFTarget* target_ = nullptr;
  qvPDFStreamMark* stream_mark_ = nullptr;
  std::uint32_t object_number_ = 0;
  std::uint32_t strings_written_ = 0;  // of that object
  int nesting_ = 0;                    // objects in place inside each other
};
