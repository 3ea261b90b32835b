/*
 * Turns objects of the interpreter into plain C++ values and back: lists of numbers, matrices,
 * boxes and texts. A list comes from an array or, if its caller allows it, from a string that
 * packs the numbers in binary. Matrices and boxes pass through one length check before an element
 * is used. The functions hold no state of their own, and bad input leaves them as a thrown
 * psError, not as a return value.
 */
#include "psinterpreter/objects/conversions.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "platform/text.h"
#include "psinterpreter/objects/dictionary.h"
#include "psinterpreter/objects/memory.h"

namespace {

// A header of four bytes (149, representation, count), then numbers of 16 or 32 bits.
std::vector<double> DecodeNumberString(std::span<const std::uint8_t> bytes) {
  // The second byte tells the layout. Its top bit sets the byte order, of the count as well as of
  // the numbers, and the rest the kind: below 32 fixed-point of 32 bits, 32 to 47 fixed-point of
  // 16 bits, 48 and 49 reals.
  constexpr std::uint8_t token = 149;
  constexpr int first_short = 32, ieee_real = 48, native_real = 49, low_byte_first = 128;
  if (bytes.size() < 4 || bytes[0] != token) psThrow(psErrorCode::TypeCheck);
  const int representation = bytes[1] % low_byte_first;
  if (representation > native_real) psThrow(psErrorCode::TypeCheck);

  const auto read = [&](std::size_t at, std::size_t size) {
    std::uint32_t value = 0;
    // Takes the high byte first in either order: for low byte first the index runs backwards from
    // the end of the number.
    for (std::size_t i = 0; i < size; ++i)
      value = value << 8 | bytes[at + (bytes[1] >= low_byte_first ? size - 1 - i : i)];
    return value;
  };
  const std::size_t size = representation >= first_short && representation < ieee_real ? 2 : 4;
  const std::size_t count = read(2, 2);
  // Checked before the vector is made, so a count that promises more than the string holds
  // allocates nothing. Bytes beyond the last number are ignored.
  if (bytes.size() < 4 + count * size) psThrow(psErrorCode::RangeCheck);

  std::vector<double> numbers(count);
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint32_t bits = read(4 + i * size, size);
    if (representation >= ieee_real) {
      numbers[i] = psObject::Real(std::bit_cast<float>(bits)).AsNumber();
    } else if (size == 2) {
      // The representation less 32 is the number of fraction bits. The bytes 149 33 0 1 0 3 hold
      // one number with one such bit: 3 / 2 = 1.5. The cast to a signed type comes first, or
      // 0xFFFF would read as 65535 instead of -1.
      numbers[i] = std::ldexp(static_cast<std::int16_t>(bits), first_short - representation);
    } else {
      numbers[i] = std::ldexp(static_cast<std::int32_t>(bits), -representation);
    }
  }
  return numbers;
}

// The span points into the array's own storage, so it shows later changes of the elements.
std::span<const psObject> ElementsOfLength(const psObject& array, std::size_t length) {
  const std::span<const psObject> elements = array.AsArray();
  if (elements.size() != length) psThrow(psErrorCode::RangeCheck);
  return elements;
}

}  // namespace

std::vector<double> psNumbers(const psObject& array) {
  std::vector<double> numbers;
  numbers.reserve(array.AsArray().size());
  for (const psObject& element : array.AsArray())
    numbers.push_back(element.AsNumber());
  return numbers;
}

std::vector<double> psNumbersOrEncoded(const psObject& object) {
  return object.Is(psType::String) ? DecodeNumberString(object.AsBytes()) : psNumbers(object);
}

std::vector<double> psNumbers(const psDict& dictionary, std::string_view key) {
  const psObject* array = dictionary.Find(key);
  // A key whose value is null counts as missing.
  return array && !array->IsNull() ? psNumbers(*array) : std::vector<double>();
}

psObject psNewRealArray(psMemory& memory, std::span<const double> numbers) {
  const psObject array = memory.NewArray(std::ssize(numbers));
  for (std::uint32_t i = 0; i < array.Length(); ++i)
    array.Set(i, psObject::Real(numbers[i]));
  return array;
}

qvMatrix psToMatrix(const psObject& array) {
  const std::span<const psObject> m = ElementsOfLength(array, 6);
  return {m[0].AsNumber(), m[1].AsNumber(), m[2].AsNumber(),
          m[3].AsNumber(), m[4].AsNumber(), m[5].AsNumber()};
}

void psStoreMatrix(const psObject& array, const qvMatrix& m) {
  // Called for its check alone: an array of the wrong length throws before an element is changed.
  ElementsOfLength(array, 6);
  const psObject reals[] = {psObject::Real(m.a), psObject::Real(m.b), psObject::Real(m.c),
                            psObject::Real(m.d), psObject::Real(m.e), psObject::Real(m.f)};
  for (int i = 0; i < 6; ++i)
    array.Set(i, reals[i]);
}

psObject psNewMatrix(psMemory& memory, const qvMatrix& matrix) {
  const psObject array = memory.NewArray(6);
  psStoreMatrix(array, matrix);
  return array;
}

qvMatrix psInverse(const qvMatrix& matrix) {
  const std::optional<qvMatrix> inverse = matrix.Inverse();
  if (!inverse) psThrow(psErrorCode::UndefinedResult);
  return *inverse;
}

qvRectF psToBox(const psObject& array) {
  const std::span<const psObject> edges = ElementsOfLength(array, 4);
  const auto edge = [&](std::size_t i) { return static_cast<float>(edges[i].AsNumber()); };
  return qvRectF{edge(0), edge(1), edge(2), edge(3)}.Normalized();
}

std::string psFormatReal(double value) {
  std::string text;
  WriteNumber(text, value, NumberFormat::Fixed(4));
  // Cuts zeros at the end but keeps one digit after the point: 2.5000 becomes 2.5, and 2.0000
  // stops at 2.0. The loop needs a point in the text to stop at.
  while (text.back() == '0' && text[text.size() - 2] != '.')
    text.pop_back();
  // A tiny negative value rounds to -0.0000 and is cut to -0.0, so the sign is dropped here, after
  // the cutting.
  return text == "-0.0" ? "0.0" : text;
}

std::string psObjectToText(const psObject& object) {
  switch (object.Type()) {
    case psType::Boolean:
      return object.AsBoolean() ? "true" : "false";
    case psType::Integer:
      return std::to_string(object.AsInteger());
    case psType::Real:
      return psFormatReal(object.AsNumber());
    case psType::Name:
    case psType::String:
      return std::string(object.AsText());
    case psType::Operator:
      return std::string(object.AsOperator().name);
    default:
      return "--nostringval--";
  }
}

std::size_t psFindText(std::string_view text, std::string_view wanted) {
  // An empty text is found at the start, as `find` has it, even in an empty one.
  if (wanted.empty()) return 0;
  if (wanted.size() > text.size()) return text.npos;
  const void* found = memmem(text.data(), text.size(), wanted.data(), wanted.size());
  return found ? static_cast<std::size_t>(static_cast<const char*>(found) - text.data())
               : text.npos;
}

psMatrixParts psDecompose(const qvMatrix& matrix) {
  // Flipping both arguments when `along` is negative keeps the angle within a quarter turn and
  // moves the flip into the scale. A half turn thus gives a scale of -1 and no angle on both axes.
  const auto axis = [](double along, double across) {
    const double length = std::hypot(along, across), sign = along < 0 ? -1 : 1;
    return psAxis{sign * length, std::atan2(sign * across, sign * along) * 180 / std::numbers::pi};
  };
  // The y axis is measured from the vertical, hence d before -c. The quarter turn [0 1 -1 0 0 0]
  // then gives 90 degrees for both axes, and differing angles mean a skew.
  return {axis(matrix.a, matrix.b), axis(matrix.d, -matrix.c)};
}

void psArraySort(const psObject& array) {
  // Sorted in a copy and checked before the first Set, so a typecheck leaves the array as it was.
  std::vector<psObject> sorted(array.AsArray().begin(), array.AsArray().end());
  for (const psObject& element : sorted) {
    if (!element.IsNumber() && !element.IsText()) psThrow(psErrorCode::TypeCheck);
  }
  // Equal elements keep their order, such as 1 and 1.0. For example [(b) 3 /a 1] becomes [1 3 /a
  // (b)], since names and strings compare alike.
  std::ranges::stable_sort(sorted, [](const psObject& a, const psObject& b) {
    if (a.IsNumber() != b.IsNumber()) return a.IsNumber();
    return a.IsNumber() ? a.AsNumber() < b.AsNumber() : a.AsText() < b.AsText();
  });
  for (std::uint32_t i = 0; const psObject& element : sorted)
    array.Set(i++, element);
}
