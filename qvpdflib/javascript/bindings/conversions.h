// The crossing between the values of scripts and those of the document. All that takes a JSValue
// may run script code, and throws what that throws.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>

#include "javascript/engine/values/array.h"
#include "javascript/engine/values/function.h"
#include "report/model/attributes/attribute_value.h"

// ---- Texts ----
// Good for as long as the roots. Throws a RangeError for a text that is longer than any that these
// functions are meant for: they make copies of it, and look at no clock meanwhile.
std::string_view JSToText(JSValue value, JSLocalRoots& roots);
// Nothing where the value is undefined or its conversion throws.
std::optional<JSString*> JSTryToString(JSValue value, JSLocalRoots& roots);
// Up to its first zero.
qvString JSStringToQvString(JSValue value, JSLocalRoots& roots);
// For a text that outlives the script. Throws a RangeError beyond the memory of the call.
qvString JSKeptText(JSValue value, JSLocalRoots& roots);
JSString* JSStringFromQvString(const qvString& text, JSLocalRoots& roots);
// For bytes of a file or the machine, which needn't be UTF-8.
JSString* JSStringFromBytes(std::string_view bytes, JSLocalRoots& roots);
// Of the first 16 bytes, with zeros for those that are missing.
JSString* JSHexStringFromBytes(std::string_view bytes, JSLocalRoots& roots);

std::string_view JSTrimCharacters(std::string_view text, std::string_view set);
void JSEraseCharacters(std::string& text, std::string_view set);
// For masks, each of whose places takes one character.
std::u32string JSToCharacters(std::string_view text);
JSString* JSStringFromCharacters(std::u32string_view characters, JSLocalRoots& roots);

// ---- Numbers ----
// Towards zero and within the limits of the type; NaN gives 0.
std::int32_t JSToInt(JSValue value, JSLocalRoots& roots);
// The whole number that the text begins with; nothing without one, and for one that is too large.
std::optional<std::int32_t> JSReadLeadingInt(std::string_view text);

// ---- Arrays and objects ----
// Visits each element, holes too, with roots of its own.
void JSForEach(JSArray& array, JSLocalRoots& roots,
               const std::function<void(JSValue, JSLocalRoots&)>& visit);
JSArray* JSArrayOfTexts(std::span<const qvString> texts, JSLocalRoots& roots);

struct JSProperty {
  std::string_view name;
  JSValue value;
};
void JSPutProperties(JSObject& object, std::initializer_list<JSProperty> properties,
                     JSLocalRoots& roots, unsigned flags = 0);
JSObject* JSNewObject(std::initializer_list<JSProperty> properties, JSLocalRoots& roots);
// Each property holds its own name.
JSObject* JSNewNameObject(std::initializer_list<std::string_view> names, JSLocalRoots& roots);

// Methods that are only there to be called.
JSValue JSAnswerUndefined(JSEnvironment&, JSArguments, JSLocalRoots&);
JSValue JSAnswerNull(JSEnvironment&, JSArguments, JSLocalRoots&);

// ---- Attributes ----
// Empty when the object has none of that name.
AttributeValue JSReadAttribute(qvObject& object, std::u16string_view name);
// Does nothing when that is its value already. False when it is refused.
bool JSWriteAttribute(qvObject& object, std::u16string_view name, AttributeValue value);
