/*
 * Keys are resolved to rows, first in the class's table and then in the object's own list, and
 * values are read and stored through the access functions of the row. The setters convert what
 * they get and end in Change, which drops values that are there already and otherwise checks,
 * records, stores and notifies in a fixed order. Init stores defaults past Change, so it records
 * nothing and tells nobody. Name, added attributes and sharing data lie in Extras, made at first
 * need; the document's names and the shared registry are told when these change.
 */
#include "report/model/object.h"

#include <algorithm>
#include <list>
#include <optional>

#include "core/text/font_names.h"
#include "platform/text.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/names/followers.h"
#include "report/document/report_doc.h"
#include "report/model/attributes/automation.h"
#include "report/model/attributes/dynamic_attribute.h"
#include "report/model/factory.h"
#include "report/model/object_rows.h"
#include "report/model/records/record.h"
#include "report/objects/outline_change.h"

struct qvObject::Extras {
  qvString name;
  std::list<DynamicAttribute> attributes;  // rows stay where they are; none cost nothing
  qvSharedObjectsManager* registry = nullptr;
  // Stays after the object has left its registry; only the registry pointer says whether it is
  // shared.
  std::string shared_name;
};

qvObject::qvObject(ObjectTypeConstants type, qvReportDoc* document)
    : link_(document ? document->GetLink() : nullptr), type_(static_cast<std::int16_t>(type)) {}

// Leaving the registry and the document's names both need extras_, which lives until this body is
// done. The empty new name takes the object out of the names.
qvObject::~qvObject() {
  ForgetMe();
  Unregister();
  if (qvReportDoc* const document = GetDocument())
    document->GetNames().NameChanged(*this, GetName(), {});
}

// The old document hears of it while the link still leads there, the new one once the link is set.
// Setting the same document again does nothing, so the name isn't taken out and put back.
void qvObject::SetDocument(qvReportDoc* document) {
  qvReportDoc* const before = GetDocument();
  if (before == document) return;
  if (before) before->GetNames().NameChanged(*this, GetName(), {});
  link_ = document ? document->GetLink() : nullptr;
  if (document) document->GetNames().NameChanged(*this, {}, GetName());
}

qvObject::Extras& qvObject::NeedExtras() {
  if (!extras_) extras_ = std::make_unique<Extras>();
  return *extras_;
}

const qvString& qvObject::GetName() const {
  // Gives callers a reference that stays good even for objects without extras.
  static const qvString none;
  return extras_ ? extras_->name : none;
}

void qvObject::SetName(const qvString& name) {
  // An unnamed object that stays unnamed needs no extras.
  if (name.IsEmpty() && !extras_) return;
  qvString& own = NeedExtras().name;
  // Told before the assignment, because own still holds the old name here and the document needs
  // both.
  if (qvReportDoc* const document = GetDocument())
    document->GetNames().NameChanged(*this, own, name);
  own = name;
}

// ---- Attributes ----

const AttributeTable& qvObject::GetAttributeTable() const {
  static constexpr Attribute rows[] = {qvObjectRows::Name, qvObjectRows::ObjectType};
  static const AttributeTable table(rows);
  return table;
}

// Counts the class's rows only. Together with GetDynAttribCount it gives the end of the indices
// that GetAttributePtr takes.
std::uint32_t qvObject::CountKeys() const {
  return static_cast<std::uint32_t>(GetAttributeTable().Rows().size());
}

std::uint32_t qvObject::GetDynAttribCount() const {
  return extras_ ? static_cast<std::uint32_t>(extras_->attributes.size()) : 0;
}

const Attribute* qvObject::GetAttributePtr(std::uint32_t index) const {
  const auto rows = GetAttributeTable().Rows();
  if (index < rows.size()) return &rows[index];
  // With two class rows and one of its own, index 2 becomes 0, the first own row; index 3 becomes
  // 1, which is past the end and gives null. The test above keeps the subtraction from wrapping.
  index -= static_cast<std::uint32_t>(rows.size());
  return index < GetDynAttribCount() ? &*std::next(extras_->attributes.begin(), index) : nullptr;
}

DynamicAttribute* qvObject::FindDynamicAttribute(std::uint16_t id) const {
  if (!extras_) return nullptr;
  for (DynamicAttribute& row : extras_->attributes) {
    if (row.Id == id) return &row;
  }
  return nullptr;
}

HRESULT qvObject::GetAttribute(std::uint32_t index, IDispatch** attribute) {
  const Attribute* const row = GetAttributePtr(index);
  // A null out pointer answers E_POINTER, even if the index is wrong too. The caller takes over
  // the reference that Detach lets go.
  if (!attribute || !row) return attribute ? E_FAIL : E_POINTER;
  *attribute = qvMakeRef<qvAttribute>(*this, *row).Detach();
  return S_OK;
}

// A key that holds a row is answered with it unchecked, so the row must be one of this object. An
// id of 0 means a search by name. Class rows win over the object's own.
const Attribute* qvObject::FindAttribute(const AttributeKey& key) const {
  if (key.row_) return key.row_;
  const bool by_name = key.id_ == 0;
  const AttributeTable& table = GetAttributeTable();
  if (const Attribute* const row = by_name ? table.Find(key.name_) : table.Find(key.id_))
    return row;
  if (!extras_) return nullptr;
  const auto& own = extras_->attributes;
  const auto found = std::find_if(own.begin(), own.end(), [&](const DynamicAttribute& row) {
    return by_name ? IsEqualIgnoringCase(row.Name, key.name_) : row.Id == key.id_;
  });
  return found == own.end() ? nullptr : &*found;
}

AttributeValue qvObject::ReadValue(const Attribute& row) {
  if (!row.IsReference()) return row.Access.get(*this, row);
  // Asks for the reference without having one made; if there is none, the answer is a null object.
  // Otherwise an object known by name only is looked up now, so reading can fill in the reference.
  qvSharedReference* const reference = row.Access.reference(*this, false);
  if (!reference) return qvRef<qvObject>();
  qvResolve(*this, *reference);
  return reference->object;
}

void qvObject::StoreValue(const Attribute& row, AttributeValue&& value) {
  // An object that held itself would never go.
  const auto* const object = value.As<qvRef<qvObject>>();
  if (object && *object == this) value = qvRef<qvObject>();
  if (!row.IsReference()) return row.Access.set(*this, row, std::move(value));

  auto now = value.Take<qvRef<qvObject>>();
  // A reference is made only if there is an object to put into it. Clearing one that was never
  // made has nothing to do.
  qvSharedReference* const reference = row.Access.reference(*this, now.get() != nullptr);
  if (!reference) return;
  // Has to come before the move below, which empties now.
  reference->name = now ? now->GetSharedName() : std::string();
  reference->object = std::move(now);
}

HRESULT qvObject::GetAttribute(const AttributeKey& key, AttributeValue& value) {
  const Attribute* const row = FindAttribute(key);
  if (!row) return E_FAIL;
  // Reading the name is what gives one to objects whose class overrides NeedName.
  if (row->Id == AttributeId::Name && GetName().IsEmpty()) NeedName();
  // Any success code lets the value be read, and is passed on as it is.
  const HRESULT allowed = OnGetAttribute(*row);
  if (SUCCEEDED(allowed)) value = ReadValue(*row);
  return allowed;
}

HRESULT qvObject::GetAttribute(const AttributeKey& key, VARIANT& value) {
  const Attribute* const row = FindAttribute(key);
  if (!row) return E_FAIL;
  AttributeValue own;
  // Goes on with the row itself, which saves a second search.
  const HRESULT result = GetAttribute(row, own);
  if (SUCCEEDED(result)) value = own.ToVariant(row->Type);
  return result;
}

// Texts are the same in either width.
static bool IsSameValue(const AttributeValue& a, const AttributeValue& b) {
  // Lists of texts are compared text by text; everything else by the values' own comparison.
  const auto* const texts = a.As<AttributeValue::Strings>();
  const auto* const others = b.As<AttributeValue::Strings>();
  const auto is_equal = [](const qvString& one, const qvString& other) {
    return one.IsEqual(other);
  };
  return texts && others ? std::ranges::equal(*texts, *others, is_equal) : a == b;
}

bool qvObject::KeepsValue(const Attribute& row, const AttributeValue& value) {
  const bool is_name = row.Id == AttributeId::Name;  // one that is read would get a name
  // A value that may not be read counts as different, so the change goes ahead.
  if (!is_name && FAILED(OnGetAttribute(row))) return false;
  AttributeValue present = is_name ? GetName() : ReadValue(row);
  // The present value is brought to the row's type first, as the given one was, so that both are
  // compared in the same form.
  if (!present.FitTo(row.Type) || !IsSameValue(present, value)) return false;
  // Who held an object before hears only now of what was done to it meanwhile.
  const auto is_untouched = [](const qvRef<qvObject>& object) {
    // The same object given again is still a change if it was altered: was_set stays after
    // SetModified(false), so either flag is enough. Null counts as untouched.
    return !object || (!object->flags_.was_set && !object->IsModified());
  };
  if (const auto* const object = value.As<qvRef<qvObject>>()) return is_untouched(*object);
  const auto* const objects = value.As<AttributeValue::Objects>();
  return !objects || std::ranges::all_of(*objects, is_untouched);
}

// All setters end here. S_OK may also mean that the value was there already. Refusals before the
// undo attempt is made leave nothing to take back.
HRESULT qvObject::Change(const Attribute& row, AttributeValue&& value) {
  if (row.Is(AttributeIsReadOnly)) return E_ACCESSDENIED;
  // A page that an object on it held as its action would never go.
  const auto* const given = row.IsReference() ? value.As<qvRef<qvObject>>() : nullptr;
  if (given && dynamic_cast<const qvPDFObject*>(given->get())) return E_INVALIDARG;
  // Hooks may run scripts, which may let go of the object.
  const qvRef<qvObject> alive(this);
  OnValueGiven(row);
  // A value that doesn't fit goes on, since the hook may still replace it; it is fitted again
  // before it is stored.
  if (value.FitTo(row.Type) && KeepsValue(row, value)) {
    OnValueKept(row);
    return S_OK;
  }
  if (row.Type == AttributeType::Font && !qvIsFontKey(value.ToString().ToWide()))
    return E_INVALIDARG;
  // Anything but S_OK ends the change, even another success code.
  if (const HRESULT checked = row.Check ? row.Check(*this, value) : S_OK; checked != S_OK)
    return checked;
  // With the value goes what the object itself does about it.
  qvReportDoc* const recording = GetDocument();
  // Made before anything is recorded, so that a refused or failed change can be taken back. It
  // works on the object's own document, the two below on the topmost one. For a table cell these
  // differ.
  qvUndoManager::Attempt attempt(recording ? recording->GetUndoManager() : nullptr);
  // The cells of a table have a document of their own, and record themselves.
  qvUndoManager* const of_all = recording ? recording->topDocument().GetUndoManager() : nullptr;
  // Optional, so that it can be closed before the function ends.
  std::optional<qvUndoManager::Step> together(std::in_place, of_all);
  // This and the outline are set up while the old value is still there, and act in Follow once the
  // new one is stored.
  const qvFollowers followers(*this, row);
  std::optional<qvUndoManager::RecordedChange> as_a_whole(std::in_place, of_all);
  // Has to come before the hook and the store, as undo needs the old state.
  if (flags_.undo_enabled) RecordUndo();
  const qvOutlineChange outline(*this);
  // Fields record themselves in the hook, and what their scripts did stays.
  const bool is_recorded = attempt.HasLevels();
  // The hook gets the value by reference and may replace it. If it refuses, both steps are closed
  // first, then only what was recorded before the hook is taken back.
  if (const HRESULT refused = OnBeforeSetAttribute(row, value); refused != S_OK) {
    together.reset();
    as_a_whole.reset();
    if (is_recorded) attempt.TakeBack();
    return refused;
  }
  // Fitted again, because the hook may have put in something else.
  if (value.FitTo(row.Type)) StoreValue(row, std::move(value));
  // Others record themselves, or not at all.
  qvUndoManager* const undo = recording ? recording->GetUndoManager() : nullptr;
  if (flags_.undo_enabled && undo && undo->IsRecording()) as_a_whole->NeedLevel();
  flags_.was_set = true;
  // Asked again, since a hook can have moved the object to another document or to none.
  qvReportDoc* const document = GetDocument();
  if (document && !row.Is(AttributeIsGlobal | AttributeKeepsUnmodified)) {
    document->ObjectChanged(*this);
  }
  const HRESULT result = OnAttributeChanged(row);
  // Both follow while the steps are still open, so what they do belongs to the same change.
  outline.Follow();
  followers.Follow();
  together.reset();
  as_a_whole.reset();
  // A failure that could be taken back ends here and the host hears nothing. If it can't be taken
  // back, the new value stands, so the host is told although the answer is a failure.
  if (FAILED(result) && attempt.TakeBack()) return result;
  NotifyAttributeChanged(row);
  return result;
}

HRESULT qvObject::SetAttribute(const AttributeKey& key, AttributeValue value) {
  const Attribute* const row = FindAttribute(key);
  return row ? Change(*row, std::move(value)) : E_FAIL;
}

HRESULT qvObject::SetAttribute(const AttributeKey& key, const VARIANT& value) {
  const Attribute* const row = FindAttribute(key);
  if (!row) return E_FAIL;
  // Tested here as well as in Change, so that a read-only attribute answers E_ACCESSDENIED even
  // for a value of the wrong type.
  if (row->Is(AttributeIsReadOnly)) return E_ACCESSDENIED;
  auto own = AttributeValue::FromVariant(value, *row);
  if (own) return Change(*row, std::move(*own));
  // Hosts may offer names that the enumeration doesn't have.
  return row->Type == AttributeType::Enum && value.Type() == VT_BSTR ? S_OK : DISP_E_TYPEMISMATCH;
}

HRESULT qvObject::SetAttributeText(const AttributeKey& key, std::u16string_view text) {
  const Attribute* const row = FindAttribute(key);
  if (!row) return E_FAIL;
  if (row->Is(AttributeIsReadOnly)) return E_ACCESSDENIED;
  auto own = AttributeValue::FromText(text, *row);
  // Text that can't be converted changes nothing and still answers S_OK, where the variant form
  // mostly answers DISP_E_TYPEMISMATCH.
  return own ? Change(*row, std::move(*own)) : S_OK;
}

bool qvObject::HasAttributeValue(const AttributeKey& key, const VARIANT& value) {
  const Attribute* const row = FindAttribute(key);
  if (!row || row->Is(AttributeIsReadOnly)) return false;
  const auto own = AttributeValue::FromVariant(value, *row);
  // The same question that Change asks, but without OnValueGiven or OnValueKept. Values that don't
  // convert answer false.
  return own && KeepsValue(*row, *own);
}

void qvObject::NotifyAttributeChanged(const Attribute& attribute) {
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  // Events go out through the topmost document, so a change in a table cell reaches the same host
  // as one on the page.
  qvReportDoc& top = document->topDocument();
  if (top.RaisesAttributeEvents()) {
    top.GetContainer()->Fire_ObjectAttributeChanged(this, attribute);
  }
}

// Limits AddAttribute only: AddToDynamicAttributeList also takes other types, such as objects.
bool qvObject::CanAddType(AttributeType type) {
  switch (type) {
    case AttributeType::Int16:
    case AttributeType::Int32:
    case AttributeType::Single:
    case AttributeType::Boolean:
    case AttributeType::String:
    case AttributeType::Format:
    case AttributeType::Enum:
    case AttributeType::Color:
    case AttributeType::Font:
    case AttributeType::File:
      return true;
    default:
      return false;
  }
}

const Attribute* qvObject::AddAttribute(std::u16string_view name, AttributeType type) {
  // The search covers class and own rows in any case, so "width" can't be added beside "Width".
  if (!CanAddType(type) || FindAttribute(name)) return nullptr;
  DynamicAttribute row;
  row.Id = AttributeId::FirstDynamic;
  // Takes the lowest free id: if the first two are in use, the third. The end is tested before the
  // increment, so the id never leaves its range.
  while (FindAttribute(row.Id)) {
    if (row.Id == AttributeId::LastDynamic) return nullptr;
    ++row.Id;
  }
  row.Category = 'I';
  row.Type = type;
  row.SetTexts(std::u16string(name), {}, {});
  // Needs the type set above, because the default is fitted to it.
  row.value = qvDefaultValue(row);
  return AddToDynamicAttributeList(std::move(row));
}

// Doesn't look for duplicates; callers do that. The list never moves its rows, so the pointer
// stays good while the row is in it.
const Attribute* qvObject::AddToDynamicAttributeList(DynamicAttribute attribute) {
  return &NeedExtras().attributes.emplace_back(std::move(attribute));
}

void qvObject::CopyAddedAttributes(const qvObject& from) {
  if (!from.extras_ || &from == this) return;
  for (const DynamicAttribute& row : from.extras_->attributes) {
    // Matched by id, not by name: a row that is here already keeps its value.
    if (FindAttribute(row.Id)) continue;
    DynamicAttribute copy;
    // This brings the id, type, category and access, but also texts that refer to the other
    // object's strings. SetTexts then gives the copy its own.
    static_cast<Attribute&>(copy) = row;
    copy.SetTexts(std::u16string(row.Name), std::u16string(row.HelpString),
                  std::u16string(row.Values));
    copy.value = row.value;
    AddToDynamicAttributeList(std::move(copy));
  }
}

// A default text goes before the number. For objects the number is the type of a new one, made
// afresh at each call so that no two share it, and 0 means none. A number that the type can't take
// leaves an empty value.
AttributeValue qvDefaultValue(const Attribute& row, qvReportDoc* document) {
  AttributeValue value;
  if (!row.Default.text.empty()) {
    value = qvString::FromWide(row.Default.text);
  } else if (row.Type == AttributeType::Object) {
    if (row.Default.number != 0) {
      value = qvCreateByType(ObjectTypeConstants{row.Default.number}, document);
    }
  } else if (row.Type == AttributeType::CLSID) {
    value = GUID();
  } else {
    value = row.Default.number;
    if (!value.FitTo(row.Type)) value = {};
  }
  value.FitTo(row.Type);
  return value;
}

void qvObject::Init() {
  // Added attributes are removed, not reset, and pointers to their rows end here.
  if (extras_) extras_->attributes.clear();
  for (const Attribute& row : GetAttributeTable().Rows()) {
    if (row.Is(AttributeHasNoDefault | AttributeIsGlobal | AttributeIsReadOnly)) continue;
    // Stored directly: no checks, hooks, undo or events, and was_set stays as it is.
    StoreValue(row, qvDefaultValue(row, GetDocument()));
  }
  flags_.modified = false;
}

// Copies by way of a record in memory, so whatever a class adds in Save and Load comes along.
// Another type answers false, the object itself true.
bool qvObject::CopyFrom(qvObject& source) {
  if (source.type_ != type_) return false;
  if (&source == this) return true;
  qvRecordWriter writer(qvRecordWriter::What::Everything);
  source.Save(writer);
  qvRecordReader reader(writer.Bytes(), GetDocument());
  // The bytes aren't enough on their own; the reader needs the names that the writer gathered.
  reader.text_names = writer.text_names;
  if (!Load(reader)) return false;
  // Objects are passed on only within one document.
  if (!source.extras_ || source.GetDocument() != GetDocument()) return true;
  // The copy leads to the same objects by a host's own attributes.
  for (const DynamicAttribute& row : source.extras_->attributes) {
    if (row.Type != AttributeType::Object && row.Type != AttributeType::ObjArray) continue;
    // Changes only rows that loading has made here; none is added.
    if (DynamicAttribute* const own = FindDynamicAttribute(row.Id)) own->value = row.value;
  }
  return true;
}

// ---- Sharing ----

qvSharedObjectsManager* qvObject::GetSharedRegistry() const {
  return extras_ ? extras_->registry : nullptr;
}

const std::string& qvObject::GetSharedName() const {
  static const std::string none;
  return extras_ ? extras_->shared_name : none;
}

void qvObject::Unregister() {
  if (!extras_ || !extras_->registry) return;
  // The pointer is cleared first, while the reference still leads to the registry's map, which the
  // object doesn't own.
  auto& objects = std::exchange(extras_->registry, nullptr)->objects_;
  // Somebody else may have taken the name since.
  const auto entry = objects.find(extras_->shared_name);
  if (entry != objects.end() && entry->second == this) objects.erase(entry);
}

void qvObject::SetSharedObjects(qvSharedObjectsManager* registry, std::string_view name) {
  // Copied at once, since the caller may pass a view of the shared name that is overwritten below.
  std::string new_name(name);
  // Leaving first removes the old entry, so a renamed object isn't listed twice.
  Unregister();
  if (!registry) return;
  if (new_name.empty()) new_name = registry->MakeName(GetTypeName());
  Extras& extras = NeedExtras();
  extras.registry = registry;
  extras.shared_name = new_name;
  qvObject*& entry = registry->objects_[new_name];
  // The name goes to the newcomer. If A is "x" and B joins as "x", A loses its registry but not
  // its entry's text, and when A goes later it leaves B's entry alone.
  if (entry) entry->extras_->registry = nullptr;
  entry = this;
}

void qvResolve(qvObject& user, qvSharedReference& reference) {
  if (reference.object) {
    // Renamed since, or another document's: the user's document has to know it as well.
    if (reference.object->isShared()) reference.name = reference.object->GetSharedName();
    return;
  }
  // Without a document there is nowhere to look, and the name is kept for a later try.
  if (reference.name.empty() || !user.GetDocument()) return;
  qvObject* const found = user.GetDocument()->GetSharedObjects().FindSharedObject(reference.name);
  // An object that found itself would hold itself for good, as in StoreValue.
  if (!found || found == &user) return;
  reference.object = qvRef<qvObject>(found);
  reference.name = found->GetSharedName();
}

// Goes through the class's rows only. Classes can count on postLoad coming after all lookups.
void qvObject::ResolveSharedReferences() {
  for (const Attribute& row : GetAttributeTable().Rows()) {
    if (!row.IsReference() || row.Is(AttributeIsOutsideRecords)) continue;
    if (qvSharedReference* const reference = row.Access.reference(*this, false)) {
      qvResolve(*this, *reference);
    }
  }
  postLoad();
}

void qvObject::ClearSharedReferences() {
  for (const Attribute& row : GetAttributeTable().Rows()) {
    if (!row.IsReference() || row.Is(AttributeIsOutsideRecords)) continue;
    // Drops name and object together, so a later lookup finds nothing to look for.
    if (qvSharedReference* const reference = row.Access.reference(*this, false)) *reference = {};
  }
}

// ---- Records ----

void qvObject::Save(qvRecordWriter& writer) {
  writer.WriteAttributes(*this);
}

bool qvObject::Load(qvRecordReader& reader) {
  return reader.ReadAttributes(*this);
}
