// The base of every PDF dictionary and stream that the engine knows, and itself the class for
// all others: an object of this plain class keeps each key as it was read and writes it back.
// Classes with a key table (key_table.h) hold the keys that they know in members, and keep the
// rest in the same way.
//
// An object belongs to the file that it was read from (its source) as long as it is not written
// anywhere else; references in its values mean objects of that file.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "core/values/object_base.h"
#include "core/values/variant.h"
#include "pdf/syntax/objects/attribute_container.h"
#include "pdf/syntax/objects/key_table.h"
#include "pdf/syntax/streams/stream_body.h"

class qvPDFSource;
class StreamWrapper;

// An object as it stands in a file.
struct qvPDFContent {
  qvVariant value;                        // mostly a dictionary
  std::unique_ptr<qvPDFStreamBody> body;  // null when it is no stream
};

class qvPDFCoreObject : public qvPDFObjBase, public IqvAttributeContainer {
 public:
  qvPDFCoreObject();
  ~qvPDFCoreObject() override;

  // Members of most key tables. Objects of the plain class keep these keys with the others.
  qvName Type;
  qvName Subtype;

  int GetObjectType() const final { return 2; }

  // ---- Reading ----
  // The object of that number, read from the file at once. What it refers to is read later.
  bool Read(qvPDFSource& source, std::uint32_t number);
  bool Read(qvPDFContent content, qvPDFSource& source, std::uint32_t number);
  // A value that stands inside another object of that file.
  bool ReadValue(qvVariant value, qvPDFSource* source = nullptr);
  // From a text like "<< /Type /Font >>".
  bool ReadText(std::string_view text);
  // Becomes a copy of the other object, as that would be written; what it refers to is shared.
  virtual bool CopyFrom(qvPDFCoreObject& other);

  // ---- The keys that no row knows; all keys of the plain class ----
  // An empty value when the key is missing. References are not followed (see qvPDFSource).
  const qvVariant& Get(std::string_view name) const;
  void Set(std::string_view name, qvVariant value);
  bool Remove(std::string_view name);
  // The object's keys as a dictionary; or what it is instead of one: an array, a name.
  const qvVariant& GetContent() const { return content_; }
  void SetBareValue(qvVariant value) { content_ = std::move(value); }
  // All keys, those of the table too, and a copy of the stream.
  qvPDFContent CopyContent();

  // The text of a String row or of an unlisted key; false when there is none.
  bool GetTextValue(std::string_view name, qvString& text) const;
  // Sets an unlisted text; false when the table knows the key. One that is not writable is kept
  // for the program and never written.
  bool AddTextKey(std::string_view name, const qvString& text, bool writable = true);

  // ---- The stream ----
  bool hasStreamData() const { return body_ && !body_->IsEmpty(); }
  bool IsStream() const { return body_ != nullptr; }
  // Made when the object has none yet.
  qvPDFStreamBody& GetBody();
  const qvPDFStreamBody* FindBody() const { return body_.get(); }
  void RemoveBody() { body_.reset(); }

  // ---- The key table ----
  virtual std::span<const DictionaryEntries> GetKeyTable() const { return {}; }
  std::uint32_t CountKeys() const override;
  // The index of the first row at or after `first` with that name, or -1.
  int FindKey(std::string_view name, int first = 0) const;
  const DictionaryEntries* GetKeyRow(int index) const;
  // Was the key in the file, or marked since?
  bool GetKeyState(std::string_view name) const;
  void SetKeyModified(std::string_view name, bool modified = true);
  // All members get the defaults of their rows; every constructor of a class with a key table
  // calls it last.
  virtual void SetDefaults();
  // Empties the object: members, unlisted keys, stream.
  virtual void Clear();

  // ---- Writing ----
  // Writes what stands between "n 0 obj" and "endobj", or in place inside another object. False
  // when something failed; the save fails then.
  virtual bool WriteContent(StreamWrapper& stream);
  // Must it stand in the file itself, never in an object stream?
  virtual bool saveOnlyToMainStream() const { return IsStream(); }

  // ---- Standing in the document ----
  // Another object that is written, and referred to, in place of this one.
  void SetAlternate(qvRef<qvPDFCoreObject> alternate);
  // Nothing happens when another one has taken its place since.
  void RemoveAlternate(const qvPDFCoreObject& alternate);
  // The end of the chain of alternates: this object when it has none.
  qvPDFCoreObject& GetAlternate();
  bool HasAlternate() const { return alternate_ != nullptr; }
  // A text that names the object: "Document", the name of a resource.
  virtual std::string_view GetId() const { return {}; }
  // The name under which the class table made it.
  virtual std::string_view GetTypeName() const { return type_name_; }
  void SetTypeName(std::string_view static_name) { type_name_ = static_name; }

  // The file that it was read from, and its number there; null and 0 for a new object.
  qvPDFSource* GetSource() const { return source_.get(); }
  std::uint32_t GetSourceNumber() const { return source_number_; }
  // Was it read inside another object? It is written there again.
  bool StandsInPlace() const { return stands_in_place_; }

 protected:
  // Every way of reading ends here, with GetSource and GetSourceNumber set. A class that has to
  // do more than its key table says overrides this and calls the base first. False when it can't
  // be such an object.
  virtual bool SetContent(qvPDFContent content);
  // A SpecialKey row: the value as it was read, references not followed. False keeps the value
  // with the unlisted keys.
  virtual bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value);
  // Writes "/Name value" or nothing; false fails the save.
  virtual bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream);
  // The keys without the brackets around them: rows in their order, then the unlisted ones.
  bool WriteKeys(StreamWrapper& stream);

 private:
  friend constexpr DictionaryEntries ObjectIdKey();

  struct Details;

  Details& GetDetails();
  bool TakeKey(const qvName& name, qvVariant& value);
  bool SetMember(const DictionaryEntries& key, const qvVariant& value);
  qvVariant MakeValue(const DictionaryEntries& key);
  qvVariant MakeSpecialValue(const DictionaryEntries& key);
  static bool IsStandard(const DictionaryEntries& key, const qvVariant& value);
  qvVariant GetRowValue(int row);
  bool WriteRow(int row, StreamWrapper& stream);
  bool WriteObjects(const DictionaryEntries& key, StreamWrapper& stream);

  qvVariant content_;  // a dictionary of the unlisted keys, or the bare value
  std::unique_ptr<qvPDFStreamBody> body_;
  std::unique_ptr<Details> details_;
  qvWeak<qvPDFSource> source_;
  std::uint32_t source_number_ = 0;
  bool stands_in_place_ = false;
  qvRef<qvPDFCoreObject> alternate_;
  std::string_view type_name_;
};

// The row that shows hosts the object's number; first in most tables, and never a key of a file.
constexpr DictionaryEntries ObjectIdKey() {
  return {DictionaryEntries::object_id,
          "ObjectId",
          KeyType::Integer,
          [](qvPDFCoreObject& object, bool) -> void* { return &object.object_number_; },
          {.read_only = true, .help = u"PDF Object ID"}};
}
