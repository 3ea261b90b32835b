/*
 * A value that carries its kind in a tag. Numbers and short byte texts lie inside data_ itself;
 * longer or wide text, arrays, dictionaries and objects hang on a pointer there, and owns marks
 * that this variant must give it back. Containers hold further variants, so copying and comparing
 * go down through the whole tree, while objects are shared by their reference count. The
 * converting readers answer the caller's fallback when the kind doesn't fit.
 */
#include "core/values/variant.h"

#include <array>
#include <cmath>
#include <cstring>
#include <limits>

#include "platform/text.h"

namespace {
constexpr int most_decimals = 18;

// A double holds powers of ten exactly up to 10^22, so the repeated multiplication loses nothing
// on the way to 10^18.
constexpr auto powers_of_ten = [] {
  std::array<double, most_decimals + 1> powers{};
  double power = 1;
  for (double& entry : powers) {
    entry = power;
    power *= 10;
  }
  return powers;
}();

template <class T>
T Saturate(double value) {
  constexpr auto low = std::numeric_limits<T>::min();
  constexpr auto high = std::numeric_limits<T>::max();
  // NaN would pass both comparisons below and reach a cast that is undefined for it.
  if (std::isnan(value)) return 0;
  if (value <= static_cast<double>(low)) return low;
  // For 64 bits, high becomes 2^63 as a double, one more than the type holds; hence >= and not >,
  // or 2^63 itself would be cast.
  if (value >= static_cast<double>(high)) return high;
  return static_cast<T>(value);
}
}  // namespace

// ---- Making and freeing ----------------------------------------------------------

qvVariant::qvVariant(Tag tag, std::string_view bytes) {
  data_.tag = tag;
  // Wide text gets a block however short it is, because Wide() reads through the pointer only.
  if (bytes.size() <= short_text && tag != Tag::WideText) {
    // The bytes overwrite the start of data_, whose tag is already set, so short_text must stay
    // small enough not to reach it. The length goes into detail, where no short length may equal
    // is_long.
    if (!bytes.empty()) std::memcpy(static_cast<void*>(&data_), bytes.data(), bytes.size());
    data_.detail = static_cast<std::uint8_t>(bytes.size());
    return;
  }
  if (bytes.size() > std::numeric_limits<std::uint32_t>::max()) {
    throw qvResultException(E_OUTOFMEMORY);
  }
  data_.detail = is_long;
  data_.length = static_cast<std::uint32_t>(bytes.size());
  data_.characters = new char[bytes.size()];
  data_.owns = true;
  if (!bytes.empty()) std::memcpy(data_.characters, bytes.data(), bytes.size());
}

// The bitwise copy is all that numbers, references and short texts need. For the others it still
// holds the other variant's pointer, which the switch replaces or, for an object, counts once
// more.
qvVariant::qvVariant(const qvVariant& other) : data_(other.data_) {
  if (!data_.owns) return;
  data_.owns = false;  // until the copy stands
  switch (data_.tag) {
    case Tag::Array:
      data_.array = new CVariantArray(*other.data_.array);
      break;
    case Tag::Dictionary:
      data_.dictionary = new qvDictionary(*other.data_.dictionary);
      break;
    case Tag::Object:
      data_.object->AddRef();
      break;
    default:
      // Here only a text in a block is left; length counts its bytes, also when it is wide.
      data_.characters = new char[data_.length];
      std::memcpy(data_.characters, other.data_.characters, data_.length);
  }
  data_.owns = true;
}

// Doesn't look at owns, so it may run only when that is set: for a number or a short text the
// default branch would delete something that is no block.
void qvVariant::Free() {
  switch (data_.tag) {
    case Tag::Array:
      delete data_.array;
      break;
    case Tag::Dictionary:
      delete data_.dictionary;
      break;
    case Tag::Object:
      data_.object->Release();
      break;
    default:
      delete[] data_.characters;
  }
}

qvVariant qvVariant::Integer(std::int64_t value) {
  return {Tag::Integer, value};
}

qvVariant qvVariant::Double(double value) {
  qvVariant result(Tag::Double, 0);
  result.data_.number = value;
  // Tells the readers that number is in use and not integer.
  result.data_.detail = no_decimals;
  return result;
}

// Widened to double, then only the tag is changed; 0.1f therefore reads back as the double nearest
// to that float, not as 0.1.
qvVariant qvVariant::Real(float value) {
  qvVariant result = Double(value);
  result.data_.tag = Tag::Float;
  return result;
}

qvVariant qvVariant::Decimal(std::int64_t digits, int decimals) {
  if (decimals < 0 || decimals > most_decimals) throw qvResultException(E_INVALIDARG);
  qvVariant result(Tag::Float, digits);
  result.data_.detail = static_cast<std::uint8_t>(decimals);
  return result;
}

qvVariant qvVariant::Boolean(bool value) {
  return {Tag::Boolean, std::int64_t{value}};
}

qvVariant qvVariant::ByteString(std::string_view bytes) {
  return {Tag::ByteString, bytes};
}

qvVariant qvVariant::Name(std::string_view name) {
  return {Tag::Name, name};
}

qvVariant qvVariant::WideText(std::u16string_view text) {
  return {Tag::WideText,
          std::string_view(reinterpret_cast<const char*>(text.data()), text.size() * 2)};
}

qvVariant qvVariant::Text(const qvString& text) {
  return text.IsUnicode() ? WideText(text.Wide()) : ByteString(text.Bytes());
}

qvVariant qvVariant::Array(CVariantArray array) {
  qvVariant result(Tag::Array, 0);
  result.data_.array = new CVariantArray(std::move(array));
  result.data_.owns = true;
  return result;
}

qvVariant qvVariant::ArrayOfDoubles(std::span<const double> numbers) {
  CVariantArray array;
  for (const double number : numbers)
    array.Add(Double(number));
  return Array(std::move(array));
}

qvVariant qvVariant::Dictionary(qvDictionary dictionary) {
  qvVariant result(Tag::Dictionary, 0);
  result.data_.dictionary = new qvDictionary(std::move(dictionary));
  result.data_.owns = true;
  return result;
}

qvVariant qvVariant::Object(qvRef<qvPDFObjBase> object) {
  if (!object) return {};
  qvVariant result(Tag::Object, 0);
  // No AddRef here: the variant takes over the reference that the qvRef held, and Free releases
  // it.
  result.data_.object = object.Detach();
  result.data_.owns = true;
  return result;
}

// The generation stands in integer and the object number in length, which counts bytes for text.
// Comparing references needs both.
qvVariant qvVariant::Reference(std::uint32_t number, std::uint16_t generation) {
  qvVariant result(Tag::Reference, generation);
  result.data_.length = number;
  return result;
}

// ---- Reading ---------------------------------------------------------------------

bool qvVariant::GetDecimal(std::int64_t& digits, int& decimals) const {
  // Real() uses the same tag, so detail has to tell the two apart. On false the outputs are left
  // untouched.
  if (data_.tag != Tag::Float || data_.detail == no_decimals) return false;
  digits = data_.integer;
  decimals = data_.detail;
  return true;
}

double qvVariant::ToDouble(double otherwise) const {
  switch (data_.tag) {
    case Tag::Integer:
      return static_cast<double>(data_.integer);
    case Tag::Float:
    case Tag::Double:
      if (data_.detail == no_decimals) return data_.number;
      return static_cast<double>(data_.integer) / powers_of_ten[data_.detail];
    case Tag::ByteString:
    case Tag::Name: {
      std::size_t used = 0;
      const double value = ReadNumber(Bytes(), &used);
      // Nothing read means that no number was found, which a value of 0 alone couldn't show.
      return used > 0 ? value : otherwise;
    }
    case Tag::WideText: {
      std::size_t used = 0;
      const double value = ReadNumber(Wide(), &used);
      return used > 0 ? value : otherwise;
    }
    default:
      return otherwise;
  }
}

std::int64_t qvVariant::ToInteger64(std::int64_t otherwise) const {
  // Doesn't go through double, which would round integers beyond 2^53.
  if (data_.tag == Tag::Integer) return data_.integer;
  // NaN stands for "no number" here, so a stored NaN gives the fallback too. Fractions are cut
  // towards zero: -2.9 becomes -2.
  const double value = ToDouble(std::numeric_limits<double>::quiet_NaN());
  return std::isnan(value) ? otherwise : Saturate<std::int64_t>(value);
}

std::int32_t qvVariant::ToInteger(std::int32_t otherwise) const {
  const std::int64_t value = ToInteger64(otherwise);
  // Clamped rather than wrapped: 5000000000 becomes 2147483647.
  return static_cast<std::int32_t>(std::clamp<std::int64_t>(
      value, std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::max()));
}

bool qvVariant::ToBoolean(bool otherwise) const {
  if (data_.tag == Tag::Boolean) return data_.integer != 0;
  return IsNumber() ? ToDouble() != 0 : otherwise;
}

std::string_view qvVariant::Bytes() const {
  if (data_.tag != Tag::ByteString && data_.tag != Tag::Name) return {};
  if (data_.detail == is_long) return {data_.characters, data_.length};
  // A short text is viewed inside this very variant, so the view ends when the variant is moved,
  // changed or destroyed.
  return {reinterpret_cast<const char*>(&data_), data_.detail};
}

std::u16string_view qvVariant::Wide() const {
  if (data_.tag != Tag::WideText || data_.length == 0) return {};
  return {reinterpret_cast<const char16_t*>(data_.characters), data_.length / 2};
}

qvString qvVariant::Text() const {
  switch (data_.tag) {
    case Tag::WideText:
      return qvString::FromWide(Wide());
    case Tag::ByteString:
    case Tag::Name:
      return qvString::FromBytes(Bytes());
    default:
      return {};
  }
}

// Only byte strings are decoded as PDF text; names keep their bytes, and wide text is passed on as
// it is.
qvString qvVariant::PDFText() const {
  return data_.tag == Tag::ByteString ? qvString::FromPDFText(Bytes()) : Text();
}

CVariantArray* qvVariant::GetArray() {
  return data_.tag == Tag::Array ? data_.array : nullptr;
}
const CVariantArray* qvVariant::GetArray() const {
  return data_.tag == Tag::Array ? data_.array : nullptr;
}
qvDictionary* qvVariant::GetDictionary() {
  return data_.tag == Tag::Dictionary ? data_.dictionary : nullptr;
}
const qvDictionary* qvVariant::GetDictionary() const {
  return data_.tag == Tag::Dictionary ? data_.dictionary : nullptr;
}
// Borrowed: no reference is added for the caller.
qvPDFObjBase* qvVariant::GetObject() const {
  return data_.tag == Tag::Object ? data_.object : nullptr;
}

bool operator==(const qvVariant& a, const qvVariant& b) {
  using Tag = qvVariant::Tag;
  // Different tags can be equal only as numbers, as the integer 3 and the real 3.0 are. A name
  // never equals a byte string with the same bytes.
  if (a.data_.tag != b.data_.tag)
    return a.IsNumber() && b.IsNumber() && a.ToDouble() == b.ToDouble();
  switch (a.data_.tag) {
    case Tag::Empty:
      return true;
    case Tag::ByteString:
    case Tag::Name:
      return a.Bytes() == b.Bytes();
    case Tag::WideText:
      return a.Wide() == b.Wide();
    // By value, so 12.5 equals 12.50, and NaN doesn't equal itself.
    case Tag::Float:
    case Tag::Double:
      return a.ToDouble() == b.ToDouble();
    case Tag::Array:
      return *a.data_.array == *b.data_.array;
    case Tag::Dictionary:
      return *a.data_.dictionary == *b.data_.dictionary;
    case Tag::Object:
      // The same object, not one with the same content.
      return a.data_.object == b.data_.object;
    default:
      // Length matters for references, whose object number it holds.
      return a.data_.integer == b.data_.integer && a.data_.length == b.data_.length;
  }
}

// ---- Arrays and dictionaries -------------------------------------------------------

float CVariantArray::GetFloat(std::size_t index, float otherwise) const {
  return index < GetCount() ? static_cast<float>((*this)[index].ToDouble(otherwise)) : otherwise;
}

std::int32_t CVariantArray::GetInteger(std::size_t index, std::int32_t otherwise) const {
  return index < GetCount() ? (*this)[index].ToInteger(otherwise) : otherwise;
}

// Given both ends, std::equal also finds arrays of different lengths unequal.
bool operator==(const CVariantArray& a, const CVariantArray& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end());
}

// Searches from the front, so the first entry of a name counts. The pointer leads into entries_
// and must not be kept while entries are added or removed.
const qvVariant* qvDictionary::Find(std::string_view name) const {
  for (const Entry& entry : entries_) {
    if (entry.name == name) return &entry.value;
  }
  return nullptr;
}

qvVariant* qvDictionary::Find(std::string_view name) {
  return const_cast<qvVariant*>(std::as_const(*this).Find(name));
}

const qvVariant& qvDictionary::operator[](std::string_view name) const {
  // One empty value shared by all misses; reading a missing name adds no entry.
  static const qvVariant missing{};
  const qvVariant* value = Find(name);
  return value ? *value : missing;
}

void qvDictionary::Set(std::string_view name, qvVariant value) {
  // Replacing the value in place leaves the order of the entries alone.
  if (qvVariant* old = Find(name))
    *old = std::move(value);
  else
    Append(name, std::move(value));
}

qvVariant qvDictionary::Take(std::string_view name) {
  for (auto entry = entries_.begin(); entry != entries_.end(); ++entry) {
    if (entry->name != name) continue;
    // Moved out before erase destroys the entry; the loop ends here because erase makes its
    // iterator invalid.
    qvVariant value = std::move(entry->value);
    entries_.erase(entry);
    return value;
  }
  return {};
}

bool qvDictionary::Remove(std::string_view name) {
  // The count decides, since an entry with an empty value would look like a missing one in what
  // Take returns.
  const std::size_t before = entries_.size();
  Take(name);
  return entries_.size() < before;
}
