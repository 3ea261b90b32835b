// The base of every editable thing: the document, its pages, what lies on them, fields, actions,
// brushes. An object has named, typed attributes, by which hosts read and change it, records
// store it and undo restores it; a class says in one table which they are.
//
// Objects are counted (qvRef). The engine itself uses the members of a class directly; setting an
// attribute also records an undo, marks the document modified and tells the host.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/text/string.h"
#include "pdf/syntax/objects/attribute_container.h"
#include "platform/base.h"
#include "report/model/attributes/attribute.h"
#include "report/model/object_type.h"

class qvRecordReader;
class qvRecordWriter;
class qvReportDoc;
class qvSharedObjectsManager;
struct DynamicAttribute;
struct VARIANT;

// Another object that several use at a time (a script, a brush), with the name under which the
// document knows it. The name alone stands for one that isn't there yet.
struct qvSharedReference;

// How an object knows its document: the document clears it when it goes, so objects may outlive
// it. One for all objects of a document.
struct qvDocumentLink {
  explicit qvDocumentLink(qvReportDoc* linked) : document(linked) {}
  void AddRef() { ++references; }
  void Release() {
    if (--references == 0) delete this;
  }
  qvReportDoc* document;
  std::int32_t references = 1;
};

class qvObject : public IqvAttributeContainer, public qvWeakTarget {
 public:
  explicit qvObject(ObjectTypeConstants type, qvReportDoc* document = nullptr);
  qvObject(const qvObject&) = delete;
  qvObject& operator=(const qvObject&) = delete;

  void AddRef() { ++references_; }
  int Release() {
    const int left = --references_;
    if (left == 0) delete this;
    return left;
  }

  ObjectTypeConstants GetType() const { return static_cast<ObjectTypeConstants>(type_); }
  // Null for objects on their own, and once the document is gone.
  qvReportDoc* GetDocument() const { return link_ ? link_->document : nullptr; }
  virtual void SetDocument(qvReportDoc* document);

  // ---- Attributes ----
  virtual const AttributeTable& GetAttributeTable() const;
  // By id, by name (in any case), or as the row itself. Null when there is none.
  const Attribute* FindAttribute(const AttributeKey& key) const;
  std::uint32_t CountKeys() const override;
  std::uint32_t GetDynAttribCount() const override;
  HRESULT GetAttribute(std::uint32_t index, IDispatch** attribute) override;
  // First those of the class, then the object's own.
  const Attribute* GetAttributePtr(std::uint32_t index) const;

  // E_FAIL for an attribute that the object doesn't have. A value that makes no sense for the
  // attribute's type changes nothing, nor does the value that is there: nothing is recorded, nobody
  // is told, and the document stays unmodified.
  HRESULT GetAttribute(const AttributeKey& key, AttributeValue& value);
  HRESULT GetAttribute(const AttributeKey& key, VARIANT& value);
  HRESULT SetAttribute(const AttributeKey& key, AttributeValue value);
  HRESULT SetAttribute(const AttributeKey& key, const VARIANT& value);
  // As the user types it: numbers, "True", the number of an enumeration, hexadecimal colours.
  HRESULT SetAttributeText(const AttributeKey& key, std::u16string_view text);
  // Whether setting it would do nothing.
  bool HasAttributeValue(const AttributeKey& key, const VARIANT& value);

  // An attribute that only this object has. The row stays where it is until the object goes.
  // Null for types that hosts can't add, and when all ids are taken.
  static bool CanAddType(AttributeType type);
  const Attribute* AddAttribute(std::u16string_view name, AttributeType type);
  const Attribute* AddToDynamicAttributeList(DynamicAttribute attribute);
  // Those that the other object has and this one hasn't, with their values.
  void CopyAddedAttributes(const qvObject& from);
  // The object's own one with that id, which may be changed; null for all others.
  DynamicAttribute* FindDynamicAttribute(std::uint16_t id) const;

  // All attributes as a new object has them.
  virtual void Init();

  // ---- Records (record.h) ----
  // Classes with data that is no attribute write it behind the record, and read it there.
  virtual void Save(qvRecordWriter& writer);
  // False, and nothing changed, for a record of another type or of a newer engine. What the
  // record doesn't say stays as it is.
  virtual bool Load(qvRecordReader& reader);
  // Becomes a copy of another object of the same type.
  virtual bool CopyFrom(qvObject& source);

  // ---- Name ----
  const qvString& GetName() const;
  void SetName(const qvString& name);
  // What lies on a page gets a name now, if it has none.
  virtual const qvString& NeedName() { return GetName(); }

  // ---- State ----
  virtual bool IsModified() const { return flags_.modified; }
  virtual void SetModified(bool modified) { flags_.modified = modified; }
  // Has an attribute ever got another value, whether or not that counts as a change?
  bool WasSet() const { return flags_.was_set; }
  bool GetUndoEnabled() const { return flags_.undo_enabled; }
  void SetUndoEnabled(bool enabled) { flags_.undo_enabled = enabled; }
  // Of the record from which the object comes.
  int GetVersion() const { return version_; }
  static constexpr int current_version = 10;

  // ---- Sharing (shared_objects.h) ----
  qvSharedObjectsManager* GetSharedRegistry() const;
  const std::string& GetSharedName() const;
  bool isShared() const { return GetSharedRegistry() != nullptr; }
  // Joins a registry, or changes its name there; an empty name gets a generated one. Null leaves
  // the registry.
  void SetSharedObjects(qvSharedObjectsManager* registry, std::string_view name = {});
  // With which generated names begin.
  virtual std::string_view GetTypeName() const { return {}; }
  // Objects that are known by name only are looked up.
  void ResolveSharedReferences();
  void ClearSharedReferences();

 protected:
  virtual ~qvObject();

  // Before all else that a change does.
  virtual void OnValueGiven(const Attribute&) {}
  // Whether the attribute has that value, which fits its type, so that setting it does nothing.
  // Classes with attributes that do something each time answer false for these.
  virtual bool KeepsValue(const Attribute& row, const AttributeValue& value);
  // Is all that happens then.
  virtual void OnValueKept(const Attribute&) {}

  // ---- Hooks around a change, in this order ----
  virtual void RecordUndo() {}
  // May change the value; anything but S_OK refuses it.
  virtual HRESULT OnBeforeSetAttribute(const Attribute&, AttributeValue&) { return S_OK; }
  // Its answer is that of the whole change.
  virtual HRESULT OnAttributeChanged(const Attribute&) { return S_OK; }
  // Tells the host, when the document wants that.
  virtual void NotifyAttributeChanged(const Attribute& attribute);

  // Before a value is read. A negative answer refuses it.
  virtual HRESULT OnGetAttribute(const Attribute&) { return S_OK; }
  // After each attribute that Load has read, and after all of them.
  virtual void OnAttributeLoaded(const Attribute&) {}
  virtual void postLoad() {}

 private:
  friend class qvRecordReader;
  friend class qvSharedObjectsManager;
  // What most objects don't have.
  struct Extras;
  Extras& NeedExtras();
  AttributeValue ReadValue(const Attribute& row);
  void StoreValue(const Attribute& row, AttributeValue&& value);
  HRESULT Change(const Attribute& row, AttributeValue&& value);
  void Unregister();

  qvRef<qvDocumentLink> link_;
  std::unique_ptr<Extras> extras_;
  std::int32_t references_ = 1;
  std::int16_t type_;
  std::int8_t version_ = current_version;
  struct {
    bool modified : 1 = false;
    bool undo_enabled : 1 = false;
    bool was_set : 1 = false;  // an attribute has got another value
  } flags_;
};
