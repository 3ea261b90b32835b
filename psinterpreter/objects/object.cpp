/*
 * Packs lengths into the heads of values and reads or changes the storage behind them. Strings and
 * arrays start as views of their whole storage, and Interval narrows such a view without copying,
 * so several values may share elements. Writes to arrays go through Set, which logs the old
 * element when a `restore` could want it back.
 */
#include "psinterpreter/objects/object.h"

#include "psinterpreter/objects/dictionary.h"
#include "psinterpreter/objects/memory.h"

psObject psObject::String(psStringStorage* storage) {
  psObject string = Holding(psType::String, storage);
  string.head_ |= std::uint64_t{storage->bytes.size()} << length_shift;
  return string;
}

psObject psObject::Array(psArrayStorage* storage) {
  psObject array = Holding(psType::Array, storage);
  array.head_ |= std::uint64_t{storage->elements.size()} << length_shift;
  return array;
}

psAccess psObject::Access() const {
  if (Is(psType::Dict)) return AsDict().Access();
  return static_cast<psAccess>((head_ & access_bits) >> access_shift);
}

std::int32_t psObject::CutReal() const {
  // The range is checked before the cast, which is undefined for a double that doesn't fit:
  // -2147483648.0 passes, 2147483648.0 is a rangecheck.
  const double value = AsNumber();
  if (value >= 2147483648.0 || value < -2147483648.0) psThrow(psErrorCode::RangeCheck);
  return static_cast<std::int32_t>(value);
}

std::string_view psObject::AsText() const {
  if (Is(psType::Name)) return AsName()->text;
  const std::span<const std::uint8_t> bytes = AsBytes();
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

psObject psObject::Interval(std::int64_t index, std::int64_t count) const {
  if (!Is(psType::String)) Require(psType::Array);
  if (index < 0 || count < 0 || index + count > Length()) psThrow(psErrorCode::RangeCheck);
  // The mask clears offset and length but keeps type and attributes. Offsets add up: Interval(2,
  // 3) of a value at offset 4 starts at 6.
  return With(~std::uint64_t{0} << offset_shift,
              static_cast<std::uint64_t>(Offset() + index) << offset_shift |
                  static_cast<std::uint64_t>(count) << length_shift);
}

void psObject::Set(std::int64_t index, const psObject& element) const {
  auto& array = *static_cast<psArrayStorage*>(Pointer<psStorage>(psType::Array));
  if (index < 0 || index >= Length()) psThrow(psErrorCode::RangeCheck);
  const auto place = static_cast<std::uint32_t>(Offset() + index);
  // This must precede the assignment, or the old element would be lost.
  if (array.Memory().IsOlderThanSave(array)) array.Memory().LogElement(array, place);
  array.elements[place] = element;
}

void psArrayStorage::Trace(psTracer& tracer) const {
  tracer.Mark(elements);
}

bool psEqual(const psObject& a, const psObject& b) {
  if (a.IsIdentical(b)) return true;
  if (a.IsNumber() && b.IsNumber()) return std::fabs(a.AsNumber() - b.AsNumber()) < psTolerance;
  // Equal names share one address and were caught as identical above, so these two differ.
  if (a.Is(psType::Name) && b.Is(psType::Name)) return false;
  return a.IsText() && b.IsText() && a.AsText() == b.AsText();
}

std::string_view psTypeName(const psObject& object) {
  // The order must follow psType, whose value is the index.
  static constexpr std::string_view names[] = {
      "nulltype", "booleantype",  "integertype", "realtype",   "marktype",
      "nametype", "operatortype", "savetype",    "stringtype", "arraytype",
      "dicttype", "filetype",     "gstatetype",  "fonttype"};
  return object.IsPacked() ? "packedarraytype" : names[static_cast<std::size_t>(object.Type())];
}
