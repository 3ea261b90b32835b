// A PDF file that objects are read from: its bytes, the table of its objects, its cipher, and
// the objects that were read so far. Nothing is read before somebody asks for it.
//
// The document that opened the file owns the source. A document that takes over objects of
// another one shares its source too, because values and streams of those objects may still be
// waiting in the file.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/values/variant.h"
#include "pdf/syntax/objects/core_object.h"
#include "pdf/syntax/objects/owner.h"
#include "pdf/syntax/reading/value_reader.h"
#include "pdf/syntax/stream_wrapper.h"
#include "pdf/syntax/streams/cipher.h"
#include "pdf/syntax/xref/number_table.h"
#include "pdf/syntax/xref/xref.h"

class qvPDFSource : public qvWeakTarget {
 public:
  qvPDFSource(std::shared_ptr<qvIOBasic> stream, IqvPDFOwner& owner);
  ~qvPDFSource();
  qvPDFSource(const qvPDFSource&) = delete;
  qvPDFSource& operator=(const qvPDFSource&) = delete;

  // The file's own text, for who reads header, tables and trailer. Reading an object moves it.
  StreamWrapper& GetMainStream() { return main_; }
  XrefManager& GetXref() { return xref_; }
  IqvPDFOwner& GetOwner() const { return *owner_; }
  void SetOwner(IqvPDFOwner& owner);
  // Counts what an object of this file will hold until the file goes; false beyond the limits.
  bool Hold(std::uint64_t bytes);
  // Asked once, when an object doesn't stand where the table says: makes the table anew from
  // the objects themselves, and answers whether it did.
  void SetRepair(std::function<bool(qvPDFSource&)> repair) { repair_ = std::move(repair); }

  // From here on, strings and streams arrive decrypted. The object with the cipher's own
  // dictionary is never encrypted.
  void SetCipher(std::shared_ptr<IqvPDFCipher> cipher, std::uint32_t encrypt_number);
  // Null when the object stands in the file as it is.
  IqvPDFCipher* GetCipherOf(std::uint32_t number) const {
    return number != encrypt_number_ ? cipher_.get() : nullptr;
  }

  // ---- Values as they stand in the file ----
  // Reads an object without keeping it. False when it isn't there or can't be read; that was
  // reported then. An object that the table calls free, or doesn't name, is null.
  bool ReadContent(std::uint32_t number, qvPDFContent& content);
  // Reads the object that begins where the main stream stands ("12 0 obj"), whatever the table
  // says, and answers its number; 0 when there is none.
  std::uint32_t ReadHere(qvPDFContent& content);
  // The value that a reference leads to, through further references; other values as they are.
  // Of an object that was loaded as a plain one: what it holds now. `room` holds the value when
  // it had to be read.
  const qvVariant& Resolve(const qvVariant& value, qvVariant& room);
  qvVariant Resolve(const qvVariant& value);

  // ---- Objects ----
  // The object that was loaded or registered under the number; null when there is none yet.
  qvPDFObjBase* GetObject(std::uint32_t number) const;
  // Registers an object under its number in this file, in place of the one before.
  void AddObject(std::uint32_t number, qvRef<qvPDFObjBase> object);
  void RemoveObject(std::uint32_t number);
  // The object as one of that class, read if it was not yet. One that was loaded as a plain
  // object becomes one of the class. Null when it can't be read as such.
  qvRef<qvPDFObjBase> LoadObject(std::uint32_t number,
                                 std::string_view type_name = "PDFCoreObject");
  template <class T>
  qvRef<T> Load(std::uint32_t number, std::string_view type_name) {
    return qvRef<T>(dynamic_cast<T*>(LoadObject(number, type_name).get()));
  }

  // How long the stream really is that begins at the position and says it has the given length
  // (-1 when it says nothing).
  std::int64_t MeasureStream(std::uint32_t number, std::int64_t position, std::int64_t length);

  void ReportError(std::uint32_t number, std::string_view type_name, std::string_view key_name,
                   int code, std::string_view message);
  // For values, which many may share and each of them read.
  void ReportOnce(std::uint32_t number, std::string_view type_name, std::string_view key_name,
                  int code, std::string_view message);
  // Is there no object at all, not even a null, behind a reference that Resolve has found empty?
  bool LeadsNowhere(const qvVariant& value) const;

 private:
  struct ObjectStream;

  struct Header {
    std::uint32_t number = 0;
    std::uint16_t generation = 0;
  };

  Header ReadHeader();
  bool SeekObject(std::uint32_t number, Header& header);
  bool ReadBehind(const Header& header, qvPDFContent& content);
  bool ReadFromFile(std::uint32_t number, qvPDFContent& content);
  bool ReadFromObjectStream(std::uint32_t number, qvPDFContent& content);
  bool MayKeepLastValue(std::uint32_t number);
  const qvVariant* FindValue(std::uint32_t number, qvVariant& room);
  ObjectStream* GetObjectStream(std::uint32_t number);
  void ForgetObjectStreams();
  void TakeStream(qvPDFContent& content, const Header& header);
  std::int64_t FindEndOfStream(std::int64_t position);

  StreamWrapper main_;
  IqvPDFOwner* owner_;
  XrefManager xref_;
  std::function<bool(qvPDFSource&)> repair_;
  std::shared_ptr<IqvPDFCipher> cipher_;
  std::uint32_t encrypt_number_ = 0;
  qvPDFValueReader reader_;
  qvNumberTable<qvRef<qvPDFObjBase>> objects_;
  std::vector<std::uint32_t> being_loaded_;
  std::map<std::uint32_t, std::unique_ptr<ObjectStream>> object_streams_;
  std::uint64_t held_ = 0;  // bytes of object streams, counted with the owner's limits
  // On object streams that were too large to be kept: together they may take no longer than a page.
  std::chrono::nanoseconds lost_time_{};
  std::set<std::uint32_t> large_objects_;
  std::uint64_t held_by_objects_ = 0;
  std::set<std::string> reported_;
  std::uint32_t last_unreadable_ = 0;
  // Of the last object that was read: how long its text is.
  std::size_t last_length_ = 0;
  // Those with a long text, by number: the ones that can't be read, and the values of the others
  // once they are asked for again.
  std::set<std::uint32_t> unreadable_;
  std::map<std::uint32_t, std::optional<qvVariant>> long_values_;
  std::vector<std::int64_t> stream_ends_;  // every "endstream", once a length was wrong
};

// Did the file fail to give its bytes since this was made? What was read meanwhile may lack
// something, and must be read anew once the file can be read again.
class qvLostReads {
 public:
  explicit qvLostReads(qvPDFSource& source) : qvLostReads(&source) {}
  // Of what has no source, nothing is ever lost.
  explicit qvLostReads(qvPDFSource* source)
      : file_(source ? &source->GetMainStream() : nullptr), before_(Count()) {}
  explicit operator bool() const { return Count() != before_; }

 private:
  std::uint32_t Count() const { return file_ ? file_->CountLostReads() : 0; }

  const StreamWrapper* file_;
  std::uint32_t before_;
};
