/*
 * Converts between the values of scripts and those of the program: texts, integers, arrays,
 * objects and attributes. A value from a script first goes through ToString or ToInteger of the
 * engine, which may run code of the script and may throw. Because the script decides how large its
 * values are, the functions for long texts, kept texts and arrays check a limit before they go on,
 * and throw a RangeError beyond it. New strings and objects are made through the JSLocalRoots of
 * the caller.
 */
#include "javascript/bindings/conversions.h"

#include <algorithm>
#include <limits>

#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/script_context.h"
#include "javascript/engine/values/utf8.h"
#include "platform/text.h"
#include "report/document/report_doc.h"

// ---- Texts ----

std::string_view JSToText(JSValue value, JSLocalRoots& roots) {
  // The work is counted before the caller starts on the text; at the limit of 262144 bytes that
  // makes 4194304. The view points into the engine's string and is good only as long as that
  // lives.
  constexpr std::size_t longest = 256 * 1024;
  constexpr std::size_t cost_of_byte = 16;
  const std::string_view text = value.ToString(roots)->Text();
  if (text.size() > longest) JSThrowPdfError(JSPdfErrorKind::RangeError, roots);
  roots.Heap().CountWork(cost_of_byte * text.size());
  return text;
}

// An undefined value and a conversion that throws look the same to the caller. A null isn't one of
// them: it gives the text "null".
std::optional<JSString*> JSTryToString(JSValue value, JSLocalRoots& roots) {
  if (value.IsUndefined()) return std::nullopt;
  try {
    return value.ToString(roots);
  } catch (const JSThrow&) {
    return std::nullopt;
  }
}

qvString JSStringToQvString(JSValue value, JSLocalRoots& roots) {
  const std::string_view text = value.ToString(roots)->Text();
  roots.Heap().CountWork(text.size());
  // Ends at the first zero character, so "ab\0cd" becomes "ab". Without one, find answers npos and
  // the whole text is taken.
  return qvString::FromUTF8(text.substr(0, text.find('\0')));
}

qvString JSKeptText(JSValue value, JSLocalRoots& roots) {
  // It is kept in wide characters, for an undo, and in a picture.
  constexpr std::uint64_t bytes_of_character = 16;
  const JSString* const text = value.ToString(roots);
  // The memory is asked for before the copy is made: 1000 characters need 16000 bytes.
  if (!JSScriptContext::Of(roots).GetAllowance().TakeMemory(text->Length() * bytes_of_character))
    JSThrowError(JSErrorKind::RangeError, "out of memory", roots);
  // Passes on the string and not `value`, whose conversion could otherwise run the script's code a
  // second time, with another result than the one measured.
  return JSStringToQvString(text, roots);
}

JSString* JSStringFromQvString(const qvString& text, JSLocalRoots& roots) {
  return roots.NewString(text.ToUTF8());
}

JSString* JSStringFromBytes(std::string_view bytes, JSLocalRoots& roots) {
  return JSStringFromQvString(qvString::FromUTF8(bytes), roots);
}

JSString* JSHexStringFromBytes(std::string_view bytes, JSLocalRoots& roots) {
  std::string text;
  // Takes 16 bytes whatever it is given: a longer text is cut, a shorter one filled with zeros.
  // "AB" gives 4142 and then 28 zeros.
  for (std::size_t i = 0; i < 16; ++i)
    text += FormatText("%02X", i < bytes.size() ? bytes[i] : '\0');
  return roots.NewString(text);
}

std::string_view JSTrimCharacters(std::string_view text, std::string_view set) {
  // If all characters are in the set, the first search answers npos, and the minimum makes that
  // the whole length. The second then finds nothing in the empty rest, and npos + 1 is 0, so the
  // answer is empty.
  text.remove_prefix(std::min(text.find_first_not_of(set), text.size()));
  return text.substr(0, text.find_last_not_of(set) + 1);
}

void JSEraseCharacters(std::string& text, std::string_view set) {
  std::erase_if(text, [&](char character) { return set.find(character) != set.npos; });
}

std::u32string JSToCharacters(std::string_view text) {
  std::u32string characters;
  for (std::size_t at = 0; at < text.size();) {
    const JSCharacter next = JSDecodeUTF8(text, at);
    characters += static_cast<char32_t>(next.code);
    at += next.length;
  }
  return characters;
}

JSString* JSStringFromCharacters(std::u32string_view characters, JSLocalRoots& roots) {
  std::string text;
  for (const char32_t character : characters)
    JSEncodeUTF8(character, text);
  return roots.NewString(text);
}

// ---- Numbers ----

using IntLimits = std::numeric_limits<std::int32_t>;

// The limits come before the cast, which is undefined for a double that doesn't fit: 1e10 becomes
// 2147483647.
std::int32_t JSToInt(JSValue value, JSLocalRoots& roots) {
  return static_cast<std::int32_t>(
      std::clamp<double>(value.ToInteger(roots), IntLimits::min(), IntLimits::max()));
}

std::optional<std::int32_t> JSReadLeadingInt(std::string_view text) {
  std::size_t used = 0;
  const std::int32_t number = ReadInteger(text, &used);
  // The same characters are read again as a number, which shows an overflow. "12pt" gives 12,
  // while "pt" and "99999999999" give nothing.
  const bool fits = used != 0 && ReadNumber(text.substr(0, used)) == number;
  return fits ? std::optional(number) : std::nullopt;
}

// ---- Arrays and objects ----

void JSForEach(JSArray& array, JSLocalRoots& roots,
               const std::function<void(JSValue, JSLocalRoots&)>& visit) {
  // An array may be all holes, and each may become something that is kept.
  constexpr std::uint32_t most_elements = 100000;
  // Read once, so elements that a visit appends aren't visited.
  const std::uint32_t count = array.Length();
  if (count > most_elements) JSThrowPdfError(JSPdfErrorKind::RangeError, roots);
  for (std::uint32_t index = 0; index < count; ++index) {
    // Each turn has its own roots, so what it makes is let go at its end and doesn't pile up over
    // 100000 elements.
    JSLocalRoots turn(roots.Heap());
    // Asked again in each turn, since the code run in the one before may have changed the answer.
    JSNeedDocument(turn);
    visit(array.Get(index, turn), turn);
  }
}

JSArray* JSArrayOfTexts(std::span<const qvString> texts, JSLocalRoots& roots) {
  auto* const array = roots.Make<JSArray>();
  for (const qvString& text : texts)
    array->Push(JSStringFromQvString(text, roots));
  return array;
}

void JSPutProperties(JSObject& object, std::initializer_list<JSProperty> properties,
                     JSLocalRoots& roots, unsigned flags) {
  for (const auto& [name, value] : properties)
    object.Put(name, value, roots, flags);
}

JSObject* JSNewObject(std::initializer_list<JSProperty> properties, JSLocalRoots& roots) {
  JSObject* const object = roots.NewObject();
  JSPutProperties(*object, properties, roots);
  return object;
}

// Each name is its own value: "a" and "b" give {a: "a", b: "b"}.
JSObject* JSNewNameObject(std::initializer_list<std::string_view> names, JSLocalRoots& roots) {
  JSObject* const object = roots.NewObject();
  for (const std::string_view name : names)
    object->Put(name, roots.NewString(name), roots);
  return object;
}

JSValue JSAnswerUndefined(JSEnvironment&, JSArguments, JSLocalRoots&) {
  return JSValue();
}

JSValue JSAnswerNull(JSEnvironment&, JSArguments, JSLocalRoots&) {
  return JSValue::Null();
}

// ---- Attributes ----

AttributeValue JSReadAttribute(qvObject& object, std::u16string_view name) {
  // If the attribute can't be read, this stays as it was made, and the caller can't tell that from
  // an empty attribute.
  AttributeValue value;
  object.GetAttribute(name, value);
  return value;
}

// Writing the value that is already there counts as success and doesn't reach SetAttribute. The
// comparison comes first also because the value is moved away after it.
bool JSWriteAttribute(qvObject& object, std::u16string_view name, AttributeValue value) {
  return JSReadAttribute(object, name) == value ||
         SUCCEEDED(object.SetAttribute(name, std::move(value)));
}
