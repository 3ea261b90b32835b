/*
 * Moves the content of a PDF object between the values of a file and the typed members that a
 * class names in its key table. On reading, the source and the numbers are set first; then
 * SetContent empties the object and hands each key to TakeKey, which tries the rows of that name
 * through SetMember or ReadSpecialKey. Keys that no row takes stay in content_, and a value that
 * its member can't repeat exactly is kept in Details. On writing, GetRowValue chooses between that
 * original, the member and nothing; WriteKeys and CopyContent both build on it and then add the
 * unlisted keys.
 */
#include "pdf/syntax/objects/core_object.h"

#include <algorithm>
#include <bitset>
#include <limits>
#include <vector>

#include "core/text/dates.h"
#include "pdf/syntax/damaged_values.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/reading/value_reader.h"
#include "pdf/syntax/stream_wrapper.h"
#include "pdf/syntax/writing/target.h"

namespace {

// Is the word one of a list like "On,Off,Unchanged"?
bool IsListed(std::string_view list, std::string_view word) {
  while (!list.empty()) {
    // In "On,Off" the first round compares "On" and drops three characters. Then no comma is
    // found, so the minimum gives 3, the whole of "Off" is compared, and the second minimum keeps
    // remove_prefix within the three characters left.
    const std::size_t comma = std::min(list.find(','), list.size());
    if (list.substr(0, comma) == word) return true;
    list.remove_prefix(std::min(comma + 1, list.size()));
  }
  return false;
}

// Takes a number only when it fits the member: for a uint8_t, 255 is stored, while 256 and -1 are
// refused instead of wrapping around. A refused value leaves the member as it was.
template <class T>
bool SetWhole(T& member, const qvVariant& value) {
  if (!value.IsNumber()) return false;
  const std::int64_t number = value.ToInteger64();
  if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max())
    return false;
  member = static_cast<T>(number);
  return true;
}

// An array of elements that all convert; one value without brackets counts as one element.
template <class T, class Convert>
bool SetArray(qvArray<T>& member, const qvVariant& value, int count, const Convert& convert) {
  // The elements are gathered apart and moved into the member at the very end, so one bad element
  // or a wrong count leaves the member untouched.
  qvArray<T> elements;
  const auto add = [&](const qvVariant& item) {
    T element{};
    if (!convert(element, item)) return false;
    elements.Add(std::move(element));
    return true;
  };
  if (const CVariantArray* array = value.GetArray()) {
    for (const qvVariant& item : *array) {
      if (!add(item)) return false;
    }
  } else if (!add(value)) {
    return false;
  }
  // A count of 0 allows any length. With a count of 4, an array of three numbers is refused, and
  // so is a single number without brackets.
  if (count != 0 && elements.GetCount() != static_cast<std::size_t>(count)) return false;
  member = std::move(elements);
  return true;
}

bool SetName(qvName& member, const qvVariant& value) {
  // A string is accepted where a name is expected; its bytes become the name.
  if (!value.IsName() && value.GetTag() != qvVariant::Tag::ByteString) return false;
  member = value.Bytes();
  return true;
}

// Is each element a number by the meaning of the key? Then the file may say it by reference.
bool HoldsNumbers(const DictionaryEntries& key) {
  using enum KeyType;
  return key.type == Integers || key.type == Reals || (key.type == Values && key.options.numbers);
}

// The array with the numbers to which its references lead.
const qvVariant& ResolveItems(const qvVariant& array, qvPDFSource& source, qvVariant& room) {
  const CVariantArray* const items = array.GetArray();
  // Without references the array itself comes back and nothing is copied. Otherwise the result
  // lives in room, so the caller has to keep both array and room alive while using it.
  if (!items || std::ranges::none_of(*items, &qvVariant::IsReference)) return array;
  CVariantArray direct = *items;
  for (qvVariant& item : direct) {
    qvVariant room_of_item;
    const qvVariant& found = source.Resolve(item, room_of_item);
    // A reference that leads to anything but a number stays a reference. SetArray then refuses the
    // whole array, while a Values row keeps the reference as an element.
    if (found.IsNumber()) item = found;
  }
  return room = qvVariant::Array(std::move(direct));
}

bool SetReal(double& member, const qvVariant& value) {
  if (!value.IsNumber()) return false;
  member = value.ToDouble();
  return true;
}

std::uint64_t MemoryOf(const qvVariant& value) {
  // An estimate that goes down through arrays and dictionaries. References are not followed, so
  // what they lead to is not counted here.
  std::uint64_t memory = sizeof(value);
  if (const CVariantArray* const array = value.GetArray()) {
    for (const qvVariant& item : *array)
      memory += MemoryOf(item);
  } else if (const qvDictionary* const keys = value.GetDictionary()) {
    for (const auto& [name, item] : *keys)
      memory += sizeof(name) + MemoryOf(item);
  } else if (value.IsString()) {
    memory += value.Bytes().size();
  }
  return memory;
}

// Of a member and the original beside it. There may be millions of small ones.
std::uint64_t MemoryOfCopies(const qvVariant& value) {
  constexpr std::uint64_t small = 4096;
  // The result is all or nothing: an estimate of 2000 bytes doubles to 4000 and counts as 0, one
  // of 2049 doubles to 4098 and counts in full.
  const std::uint64_t memory = 2 * MemoryOf(value);
  return memory <= small ? 0 : memory;
}

template <class T, class Convert>
qvVariant MakeArray(const qvArray<T>& member, const Convert& convert) {
  CVariantArray array;
  for (const T& element : member)
    array.Add(convert(element));
  return qvVariant::Array(std::move(array));
}

}  // namespace

// What few objects have, and none of the plain class that came from a file.
struct qvPDFCoreObject::Details {
  // What a member can't say as the file said it: dates, odd encodings, references to numbers,
  // keys that have their default value. It is written as it was read until the member changes.
  struct Original {
    // The index in GetKeyTable, the same one that numbers the bits of key_states.
    int row;
    qvVariant read;
    qvVariant made;  // the member's value after reading
  };
  std::vector<Original> originals;
  // std::bitset throws for an index past its end, so rows whose state is set or tested must have
  // an index below 128.
  std::bitset<128> key_states;  // one for each row
  qvDictionary private_keys;    // never written
};

// Both are defined here and not in the header because the unique_ptr to Details can only be
// destroyed where Details is a complete type.
qvPDFCoreObject::qvPDFCoreObject() = default;
qvPDFCoreObject::~qvPDFCoreObject() = default;

qvPDFCoreObject::Details& qvPDFCoreObject::GetDetails() {
  if (!details_) details_ = std::make_unique<Details>();
  return *details_;
}

// ---- Reading -----------------------------------------------------------------------

bool qvPDFCoreObject::Read(qvPDFSource& source, std::uint32_t number) {
  qvPDFContent content;
  // When the source can't deliver the content, the object keeps all that it had: nothing is
  // cleared before the second Read.
  return source.ReadContent(number, content) && Read(std::move(content), source, number);
}

bool qvPDFCoreObject::Read(qvPDFContent content, qvPDFSource& source, std::uint32_t number) {
  // Source and numbers must be set before SetContent, since resolving references, reporting damage
  // and counting memory all depend on them.
  source_ = qvWeak<qvPDFSource>(&source);
  object_number_ = source_number_ = number;
  stands_in_place_ = false;
  return SetContent(std::move(content));
}

bool qvPDFCoreObject::ReadValue(qvVariant value, qvPDFSource* source) {
  // Without a source the object keeps the one that it has, if any. ReadText comes this way.
  if (source) source_ = qvWeak<qvPDFSource>(source);
  // The number 0 has an effect further on: SetMember does not charge memory for such an object.
  // stands_in_place_ makes sure that TakeKey still reports its damage.
  object_number_ = source_number_ = 0;
  stands_in_place_ = true;
  return SetContent({std::move(value), nullptr});
}

bool qvPDFCoreObject::ReadText(std::string_view text) {
  const Limits limits;
  qvPDFLexer lexer(text);
  qvVariant value;
  return qvPDFValueReader(limits).ReadNext(lexer, value) && ReadValue(std::move(value));
}

bool qvPDFCoreObject::SetContent(qvPDFContent content) {
  // Puts the defaults back first, so that a key missing from the new content does not keep its
  // former value. The source and the numbers survive this.
  Clear();
  body_ = std::move(content.body);
  qvDictionary* const keys = content.value.GetDictionary();
  // A class without a table keeps the whole dictionary, and a bare value such as an array is kept
  // whole by every class, its members staying at their defaults.
  if (!keys || GetKeyTable().empty()) {
    content_ = std::move(content.value);
    return true;
  }
  qvDictionary unlisted;
  for (auto& [name, value] : *keys) {
    // TakeKey moves the value away only when it returns true, so a refused one can still go to the
    // unlisted keys.
    if (!TakeKey(name, value)) unlisted.Append(std::move(name), std::move(value));
  }
  if (!unlisted.IsEmpty()) content_ = qvVariant::Dictionary(std::move(unlisted));
  return true;
}

// Several rows may have the same name and different types: the first that fits counts.
bool qvPDFCoreObject::TakeKey(const qvName& name, qvVariant& value) {
  // A copy has no place in the file, and its original has told already.
  const auto check = [&](const DictionaryEntries& key) {
    if (source_ && (source_number_ != 0 || stands_in_place_))
      qvReportDamage(*source_.get(), source_number_, GetTypeName(), key, value);
  };
  // With an Integer row and a Name row of the same name, the value /A is refused by the first and
  // taken by the second, and the refusal is forgotten. Only when no row takes the value is the
  // last refusal reported.
  const DictionaryEntries* refused = nullptr;
  for (int row = FindKey(name); row >= 0; row = FindKey(name, row + 1)) {
    const DictionaryEntries& key = GetKeyTable()[static_cast<std::size_t>(row)];
    // This row's member is the object's own number. A key of that name in a file must not
    // overwrite it and ends up among the unlisted keys.
    if (key.id == DictionaryEntries::object_id) continue;
    if (key.type == KeyType::Special) {
      if (!ReadSpecialKey(key, value)) continue;
    } else if (key.member) {
      if (!SetMember(key, value)) {
        refused = &key;
        continue;
      }
      // Object and Objects rows accept whatever they are given, so success in SetMember says
      // little and their values are checked all the same. This has to come before the value is
      // moved into the originals.
      if (key.options.numbers || key.type == KeyType::Object || key.type == KeyType::Objects)
        check(key);
      if (key.type != KeyType::Object && key.type != KeyType::Objects) {
        qvVariant made = MakeValue(key);
        // An original is needed in two cases. If 12 0 R led to 5, the member alone would be
        // written as 5. If the file says 0 and the default is 0, the member alone would not be
        // written at all.
        if (!(made == value) || IsStandard(key, made))
          GetDetails().originals.push_back({row, std::move(value), std::move(made)});
      }
    }
    GetDetails().key_states.set(static_cast<std::size_t>(row));
    return true;
  }
  if (refused) check(*refused);
  return false;
}

// Works in two steps: types that keep a reference are served first with the value as read, and all
// others get the value that the reference leads to. False lets TakeKey try the next row of that
// name.
bool qvPDFCoreObject::SetMember(const DictionaryEntries& key, const qvVariant& value) {
  using enum KeyType;
  qvPDFSource* const source = source_.get();
  switch (key.type) {  // those that keep references
    case Object: {
      auto& link = key.Member<qvPDFLinkBase>(*this);
      link.SetOrigin(source, key.options.object_type);
      link.SetValue(value);
      return true;
    }
    case ObjectNumber:
      // Only the number is kept, so a value that stands here directly can't be held. 0 in the
      // member means that there is no reference.
      if (!value.IsReference()) return false;
      key.Member<std::uint32_t>(*this) = value.GetNumber();
      return true;
    case Value:
      key.Member<qvVariant>(*this) = value;
      return true;
    default:
      break;
  }
  qvVariant room, room_of_items;
  // Without a source, found is the value itself. The comparison of addresses below relies on this:
  // it tells content fetched through a reference, which is copied and charged to the source, from
  // content that stood in the object, and it implies that source is not null.
  const qvVariant& found = source ? source->Resolve(value, room) : value;
  const qvVariant& direct =
      source && HoldsNumbers(key) ? ResolveItems(found, *source, room_of_items) : found;
  // A form may have the same long list for each of its fields.
  if (&found != &value && source_number_ != 0 && !source->Hold(MemoryOfCopies(direct))) {
    // Refusing the row loses nothing: unless another row takes it, the unresolved reference goes
    // to the unlisted keys and is written from there.
    source->ReportOnce(source_number_, GetTypeName(), key.name, -4,
                       "An object needs more memory than is allowed");
    return false;
  }
  switch (key.type) {
    case Name:
      // An empty list of values allows every name. With "On,Off" the name /Auto is reported and
      // refused, and so remains an unlisted key unless a later row takes it.
      if (direct.IsName() && !key.options.values.empty() &&
          !IsListed(key.options.values, direct.Bytes())) {
        if (source)
          source->ReportError(source_number_, GetTypeName(), key.name, -5, direct.Bytes());
        return false;
      }
      return SetName(key.Member<qvName>(*this), direct);
    case Byte:
      return SetWhole(key.Member<std::uint8_t>(*this), direct);
    case Short:
      return SetWhole(key.Member<std::uint16_t>(*this), direct);
    case Integer:
      return SetWhole(key.Member<std::int32_t>(*this), direct);
    case Integers:
      return SetArray(key.Member<qvArray<std::int32_t>>(*this), direct, key.options.count,
                      SetWhole<std::int32_t>);
    case Names:
      return SetArray(key.Member<qvArray<qvName>>(*this), direct, 0, SetName);
    case Reals:
      return SetArray(key.Member<qvArray<double>>(*this), direct, key.options.count, SetReal);
    case Real:
      return SetReal(key.Member<double>(*this), direct);
    case Objects: {
      auto& objects = key.Member<qvPDFObjArrayBase>(*this);
      objects.SetOrigin(source, key.options.object_type);
      // The array may have come through a reference, but its elements are kept as they stand. A
      // single object is stored from value and not from direct, so that its reference is not lost.
      if (const CVariantArray* array = direct.GetArray())
        objects.SetValues(*array);
      else
        objects.SetValues({value});
      return true;
    }
    case Text:
    case Bytes:
    case Block:
      if (direct.GetTag() != qvVariant::Tag::ByteString) return false;
      key.Member<std::string>(*this) = direct.Bytes();
      return true;
    case Values:
      if (const CVariantArray* array = direct.GetArray())
        key.Member<CVariantArray>(*this) = *array;
      else
        key.Member<CVariantArray>(*this) = {direct};
      return !direct.IsEmpty();
    case NameOrText:
      if (!direct.IsName() && !direct.IsString()) return false;
      key.Member<qvVariant>(*this) = direct;
      return true;
    case Dictionary:
      if (!direct.GetDictionary()) return false;
      key.Member<qvDictionary>(*this) = *direct.GetDictionary();
      return true;
    case Boolean:
      key.Member<bool>(*this) = direct.ToBoolean();
      // Numbers pass as well as true and false.
      return direct.GetTag() == qvVariant::Tag::Boolean || direct.IsNumber();
    case String:
      if (!direct.IsString()) return false;
      key.Member<qvString>(*this) = direct.PDFText();
      return true;
    case Date:
      if (!direct.IsString()) return false;
      key.Member<std::int64_t>(*this) = qvParsePDFDate(direct.PDFText().ToUTF8());
      return true;
    default:
      return false;
  }
}

bool qvPDFCoreObject::ReadSpecialKey(const DictionaryEntries&, qvVariant&) {
  return false;
}

// ---- Unlisted keys -----------------------------------------------------------------

const qvVariant& qvPDFCoreObject::Get(std::string_view name) const {
  // The function returns a reference, so the empty dictionary that stands in for a missing one
  // must outlive the call.
  static const qvDictionary none;
  const qvDictionary* keys = content_.GetDictionary();
  return (keys ? *keys : none)[name];
}

void qvPDFCoreObject::Set(std::string_view name, qvVariant value) {
  // A bare value, such as an array, is given up here for a dictionary with the new key.
  if (!content_.GetDictionary()) content_ = qvVariant::Dictionary({});
  content_.GetDictionary()->Set(name, std::move(value));
}

bool qvPDFCoreObject::Remove(std::string_view name) {
  return content_.GetDictionary() && content_.GetDictionary()->Remove(name);
}

bool qvPDFCoreObject::GetTextValue(std::string_view name, qvString& text) const {
  const DictionaryEntries* key = GetKeyRow(FindKey(name));
  if (key && key->type == KeyType::String && key->member) {
    // A String row always answers with true, with an empty text if its member has no room. Only
    // names without such a row go on to the private and the unlisted keys.
    text = key->HasRoom(*this) ? key->Member<qvString>(*this) : qvString();
    return true;
  }
  // A private text hides an unlisted key of the same name.
  const qvVariant* value = details_ ? details_->private_keys.Find(name) : nullptr;
  if (!value) value = &Get(name);
  if (!value->IsString()) return false;
  text = value->PDFText();
  return true;
}

bool qvPDFCoreObject::AddTextKey(std::string_view name, const qvString& text, bool writable) {
  // Refusing the names of the table keeps a key from having one value in a member and another
  // among the unlisted keys.
  if (FindKey(name) >= 0) return false;
  if (writable)
    Set(name, qvVariant::Text(text));
  else
    GetDetails().private_keys.Set(name, qvVariant::Text(text));
  return true;
}

// ---- The stream --------------------------------------------------------------------

qvPDFStreamBody& qvPDFCoreObject::GetBody() {
  // From here on the object counts as a stream, and WriteContent writes it as one even if the body
  // stays empty.
  if (!body_) body_ = std::make_unique<qvPDFStreamBody>();
  return *body_;
}

// ---- The key table -----------------------------------------------------------------

std::uint32_t qvPDFCoreObject::CountKeys() const {
  return static_cast<std::uint32_t>(GetKeyTable().size());
}

int qvPDFCoreObject::FindKey(std::string_view name, int first) const {
  const auto table = GetKeyTable();
  // To visit all rows of a name, callers pass the last result plus 1 until they get -1.
  for (std::size_t i = static_cast<std::size_t>(first); i < table.size(); ++i) {
    if (table[i].name == name) return static_cast<int>(i);
  }
  return -1;
}

const DictionaryEntries* qvPDFCoreObject::GetKeyRow(int index) const {
  const auto table = GetKeyTable();
  // An index of -1 gives null, so the result of FindKey can be passed on unchecked.
  return index >= 0 && index < static_cast<int>(table.size())
             ? &table[static_cast<std::size_t>(index)]
             : nullptr;
}

bool qvPDFCoreObject::GetKeyState(std::string_view name) const {
  // All rows of the name are asked, because TakeKey marks the one that took the value, which need
  // not be the first.
  for (int row = FindKey(name); details_ && row >= 0; row = FindKey(name, row + 1)) {
    if (details_->key_states.test(static_cast<std::size_t>(row))) return true;
  }
  return false;
}

void qvPDFCoreObject::SetKeyModified(std::string_view name, bool modified) {
  const int row = FindKey(name);
  // The mark only serves GetKeyState. GetRowValue goes by the member's value, so marking a key
  // does not cause it to be written.
  if (row >= 0) GetDetails().key_states.set(static_cast<std::size_t>(row), modified);
}

void qvPDFCoreObject::SetDefaults() {
  using enum KeyType;
  for (const DictionaryEntries& key : GetKeyTable()) {
    // The row of the object number has to be skipped: Read sets the number before SetContent,
    // which comes through here by way of Clear.
    if (!key.member || key.id == DictionaryEntries::object_id || !key.HasRoom(*this)) continue;
    // One double holds the default for whole numbers, reals and booleans. It must lie in the range
    // of the row's type, since the casts below don't check it.
    const double number = key.options.standard.number;
    const std::string_view text = key.options.standard.text;
    switch (key.type) {
      case Name:
        key.Member<qvName>(*this) = text;
        break;
      case Byte:
        key.Member<std::uint8_t>(*this) = static_cast<std::uint8_t>(number);
        break;
      case Short:
        key.Member<std::uint16_t>(*this) = static_cast<std::uint16_t>(number);
        break;
      case Integer:
        key.Member<std::int32_t>(*this) = static_cast<std::int32_t>(number);
        break;
      case Object:
        key.Member<qvPDFLinkBase>(*this).Clear();
        break;
      case Integers:
        key.Member<qvArray<std::int32_t>>(*this).RemoveAll();
        break;
      case Names:
        key.Member<qvArray<qvName>>(*this).RemoveAll();
        break;
      case Objects:
        key.Member<qvPDFObjArrayBase>(*this).RemoveAll();
        break;
      case Text:
      case Bytes:
      case Block:
        key.Member<std::string>(*this) = text;
        break;
      case Values:
        key.Member<CVariantArray>(*this).RemoveAll();
        break;
      case NameOrText:
      case Value:
        // A default text becomes a name here, never a string; without one the member is an empty
        // value.
        key.Member<qvVariant>(*this) = text.empty() ? qvVariant() : qvVariant::Name(text);
        break;
      case Dictionary:
        key.Member<qvDictionary>(*this).RemoveAll();
        break;
      case Boolean:
        key.Member<bool>(*this) = number != 0;
        break;
      case ObjectNumber:
        key.Member<std::uint32_t>(*this) = 0;
        break;
      case Real:
        key.Member<double>(*this) = number;
        break;
      case Reals:
        key.Member<qvArray<double>>(*this).RemoveAll();
        break;
      case String:
        key.Member<qvString>(*this) = qvString::FromBytes(text);
        break;
      case Date:
        key.Member<std::int64_t>(*this) = 0;
        break;
      case Special:
        break;
    }
  }
}

void qvPDFCoreObject::Clear() {
  // The source, the numbers and the alternate are left alone; SetContent relies on this for the
  // first two.
  SetDefaults();
  content_ = {};
  body_.reset();
  details_.reset();
}

// ---- Writing -----------------------------------------------------------------------

// What the class writes for the key by itself, read back.
qvVariant qvPDFCoreObject::MakeSpecialValue(const DictionaryEntries& key) {
  StreamWrapper text;
  qvVariant value;
  if (!WriteSpecialKey(key, text)) return value;
  text.Rewind(StreamAccess::Read);
  const Limits limits;
  // The class writes "/Name value" into a scratch stream. Reading the token of the name first
  // leaves the reader at the value; when nothing was written there is no name, and the value stays
  // empty.
  if (text.NextToken() == PDFToken::Name) qvPDFValueReader(limits).ReadNext(text, value);
  return value;
}

// The member as a value, whatever its default.
qvVariant qvPDFCoreObject::MakeValue(const DictionaryEntries& key) {
  using enum KeyType;
  // The counterpart of SetMember. TakeKey compares its result with what was read, and GetRowValue
  // compares it again later, so the same member must give the same value each time.
  switch (key.type) {
    case Name:
      return qvVariant::Name(key.Member<qvName>(*this));
    case Byte:
      return qvVariant::Integer(key.Member<std::uint8_t>(*this));
    case Short:
      return qvVariant::Integer(key.Member<std::uint16_t>(*this));
    case Integer:
      return qvVariant::Integer(key.Member<std::int32_t>(*this));
    case Object:
      return key.Member<qvPDFLinkBase>(*this).GetValue();
    case Integers:
      return MakeArray(key.Member<qvArray<std::int32_t>>(*this), qvVariant::Integer);
    case Names:
      return MakeArray(key.Member<qvArray<qvName>>(*this), qvVariant::Name);
    case Objects:
      return qvVariant::Array(key.Member<qvPDFObjArrayBase>(*this).GetValues());
    case Text:
    case Bytes:
    case Block:
      return qvVariant::ByteString(key.Member<std::string>(*this));
    case Values:
      return qvVariant::Array(key.Member<CVariantArray>(*this));
    case NameOrText:
    case Value:
      return key.Member<qvVariant>(*this);
    case Dictionary:
      return qvVariant::Dictionary(key.Member<qvDictionary>(*this));
    case Boolean:
      return qvVariant::Boolean(key.Member<bool>(*this));
    case ObjectNumber: {
      const auto number = key.Member<std::uint32_t>(*this);
      return number ? qvVariant::Reference(number) : qvVariant();
    }
    case Real:
      return qvVariant::Double(key.Member<double>(*this));
    case Reals:
      return MakeArray(key.Member<qvArray<double>>(*this), qvVariant::Double);
    case String:
      return qvVariant::Text(key.Member<qvString>(*this));
    case Date:
      return qvVariant::ByteString(qvFormatPDFDate(key.Member<std::int64_t>(*this)));
    case Special:
      return MakeSpecialValue(key);
  }
  return {};
}

// Need a key with this value not be written?
bool qvPDFCoreObject::IsStandard(const DictionaryEntries& key, const qvVariant& value) {
  using Tag = qvVariant::Tag;
  // The tag of the value decides, not the type of the row. Numbers and booleans are compared with
  // the row's default, but names and strings count as standard only when empty: a name equal to a
  // default text is still written.
  switch (value.GetTag()) {
    case Tag::Integer:
    case Tag::Double:
      return value.ToDouble() == key.options.standard.number;
    case Tag::Boolean:
      return value.ToBoolean() == (key.options.standard.number != 0);
    case Tag::Name:
    case Tag::ByteString:
    case Tag::WideText:
      return value.Text().IsEmpty();
    case Tag::Array:
      return value.GetArray()->IsEmpty();
    case Tag::Dictionary:  // an object is there, however little it says
      return key.type != KeyType::Object && value.GetDictionary()->IsEmpty();
    default:
      return value.IsEmpty();
  }
}

bool qvPDFCoreObject::WriteObjects(const DictionaryEntries& key, StreamWrapper& stream) {
  if (key.type == KeyType::Object) {
    const auto& link = key.Member<qvPDFLinkBase>(*this);
    // The link's own source goes along with the value, because a reference has a meaning only in
    // the file that it came from.
    return stream.WriteObjectValue(link.GetValue(), link.GetSource(), key.options.in_place);
  }
  const auto& objects = key.Member<qvPDFObjArrayBase>(*this);
  // With bare_single, one object is written as 5 0 R and two as [5 0 R 6 0 R ].
  const bool is_bare = key.options.bare_single && objects.GetCount() == 1;
  if (!is_bare) stream.WriteString("[");
  for (const qvVariant& value : objects.GetValues()) {
    if (!stream.WriteObjectValue(value, objects.GetSource(), key.options.in_place)) return false;
    if (!is_bare) stream.WriteString(" ");
  }
  if (!is_bare) stream.WriteString("]");
  return true;
}

// The row's value as it will be written; empty when the key is left out.
qvVariant qvPDFCoreObject::GetRowValue(int row) {
  const DictionaryEntries& key = GetKeyTable()[static_cast<std::size_t>(row)];
  // This also keeps the row of the object number out of the file, as it is read_only.
  if (key.options.read_only || (!key.member && key.type != KeyType::Special)) return {};
  if (key.member && !key.HasRoom(*this)) return {};
  qvVariant value = MakeValue(key);
  if (details_) {
    for (const Details::Original& original : details_->originals) {
      // If 12 0 R led to 5 and the member is still 5, the reference is written again. After a
      // change to 6 the comparison fails and 6 is written directly.
      if (original.row == row && original.made == value) return original.read;
    }
  }
  // What a class writes by itself stands for something, even if it is an empty dictionary.
  if (key.type == KeyType::Special || !IsStandard(key, value)) return value;
  // A value that the row could not take is still among the unlisted keys.
  const qvDictionary* unlisted = content_.GetDictionary();
  // An Integer row with the default 0 and the option always is written as 0. If the file had a
  // name there, which the row refused, that name is still unlisted and has precedence.
  const bool is_written = key.options.always && !value.IsEmpty() && !value.IsName() &&
                          !(unlisted && unlisted->Find(key.name));
  return is_written ? value : qvVariant();
}

bool qvPDFCoreObject::WriteRow(int row, StreamWrapper& stream) {
  const DictionaryEntries& key = GetKeyTable()[static_cast<std::size_t>(row)];
  // The class decides by itself whether to write anything, so GetRowValue is not asked.
  if (key.type == KeyType::Special) return WriteSpecialKey(key, stream);
  const qvVariant value = GetRowValue(row);
  if (value.IsEmpty()) return true;
  // Otherwise WriteKeys would write the name a second time with the unlisted keys. Writing can
  // therefore change the object.
  Remove(key.name);  // what the row could not take, before the member got a new value
  if (key.type != KeyType::Object && key.type != KeyType::Objects) {
    stream.WriteKey(key.name, value, source_.get());
    return true;
  }
  const qvPDFTarget* const target = stream.GetTarget();
  // Leaving a key out at the target's wish is no failure, so the save goes on.
  if (target && target->LeavesOut(key.name, value, source_.get())) return true;
  stream.WriteName(key.name);
  stream.WriteString(" ");
  if (!WriteObjects(key, stream)) return false;
  stream.WriteString("\n");
  return true;
}

bool qvPDFCoreObject::WriteSpecialKey(const DictionaryEntries&, StreamWrapper&) {
  return true;
}

bool qvPDFCoreObject::WriteKeys(StreamWrapper& stream) {
  // The rows must come before the unlisted keys, since WriteRow removes those that a member has
  // replaced.
  for (int row = 0; row < static_cast<int>(GetKeyTable().size()); ++row) {
    if (!WriteRow(row, stream)) return false;
  }
  if (const qvDictionary* keys = content_.GetDictionary()) stream.WriteKeys(*keys, source_.get());
  return !stream.Failed();
}

bool qvPDFCoreObject::WriteContent(StreamWrapper& stream) {
  // A bare value is written alone, without brackets, rows or stream.
  if (!content_.IsEmpty() && !content_.GetDictionary()) {
    stream.WriteValue(content_, source_.get());
    return !stream.Failed();
  }
  stream.WriteString("<<\n");
  if (!WriteKeys(stream)) return false;
  if (!body_) {
    stream.WriteString(">>");
    return !stream.Failed();
  }
  // The dictionary is still open when the body takes over. Objects of the plain class have their
  // type among the unlisted keys, as the member Type is not filled for them.
  const std::string_view type = Type.IsEmpty() ? Get("Type").Bytes() : Type.View();
  return body_->Write(stream, type);
}

qvPDFContent qvPDFCoreObject::CopyContent() {
  qvPDFContent content;
  if (body_) content.body = std::make_unique<qvPDFStreamBody>(*body_);
  // With no table or with a bare value, content_ already is the whole content.
  if (GetKeyTable().empty() || (!content_.IsEmpty() && !content_.GetDictionary())) {
    content.value = content_;
    return content;
  }
  qvDictionary keys;
  for (int row = 0; row < static_cast<int>(GetKeyTable().size()); ++row) {
    qvVariant value = GetRowValue(row);
    if (!value.IsEmpty()) keys.Set(GetKeyRow(row)->name, std::move(value));
  }
  if (const qvDictionary* unlisted = content_.GetDictionary()) {
    // The comparison uses the keys of the rows alone, not the dictionary that grows in the loop,
    // so a name that occurs twice among the unlisted keys is copied twice.
    const qvDictionary listed = keys;
    for (const auto& [name, value] : *unlisted) {
      if (!listed.Find(name)) keys.Append(name, value);
    }
  }
  content.value = qvVariant::Dictionary(std::move(keys));
  return content;
}

bool qvPDFCoreObject::CopyFrom(qvPDFCoreObject& other) {
  // The source must be known before SetContent resolves the copied references. The object keeps
  // its own numbers, and the other's alternate is not taken over.
  source_ = other.source_;
  return SetContent(other.CopyContent());
}

// ---- Standing in the document --------------------------------------------------------

void qvPDFCoreObject::SetAlternate(qvRef<qvPDFCoreObject> alternate) {
  // A ring of alternates would have no end, and nobody to release it.
  for (const qvPDFCoreObject* next = alternate.get(); next; next = next->alternate_.get()) {
    // If A has the alternate B, then B.SetAlternate(A) walks from A to B, meets itself and changes
    // nothing. An object can't become its own alternate either.
    if (next == this) return;
  }
  alternate_ = std::move(alternate);
}

void qvPDFCoreObject::RemoveAlternate(const qvPDFCoreObject& alternate) {
  if (alternate_ == &alternate) alternate_.reset();
}

qvPDFCoreObject& qvPDFCoreObject::GetAlternate() {
  qvPDFCoreObject* last = this;
  // The walk ends because SetAlternate never closes a ring.
  while (last->alternate_)
    last = last->alternate_.get();
  return *last;
}
