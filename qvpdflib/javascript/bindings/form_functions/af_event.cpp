/*
 * Connects the AF functions with the script's global "event" object. The constructor looks it up
 * once and keeps it; the getters read their properties from it on request, and the setters write
 * back what a function decides. Reads that go through ReadOrComplain replace a script's exception
 * with a TypeError of their own message, while the other reads let it pass unchanged.
 */
#include "javascript/bindings/form_functions/af_event.h"

#include <algorithm>
#include <cmath>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/form_functions/field_amounts.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/engine/values/numbers.h"
#include "platform/text.h"

namespace {

template <class Read>
auto ReadOrComplain(std::string_view message, JSLocalRoots& roots, Read read) {
  try {
    return read();
  } catch (const JSThrow&) {
    JSThrowTypeError(message, roots);
  }
}

}  // namespace

AFEvent::AFEvent(JSLocalRoots& roots)
    : roots_(roots), event_(ReadOrComplain("Cannot Get event Object ", roots, [&] {
        // ToObject stands within the guarded read, so a failed conversion gets the same message as
        // a failed lookup.
        return roots.Heap().GetGlobalScopeObject()->Get("event", roots).ToObject(roots);
      })) {}

// Events of the mouse and the focus have none.
std::string_view AFEvent::GetValue() const {
  return ReadOrComplain("Cannot Get field value ", roots_, [&] {
    const JSValue value = event_->Get("value", roots_);
    // Tested before the conversion, which would turn undefined into the word "undefined".
    return value.IsUndefined() ? std::string_view() : JSToText(value, roots_);
  });
}

bool AFEvent::WillCommit() const {
  return event_->Get("willCommit", roots_).ToBoolean();
}

bool AFEvent::IsCalculation() const {
  const JSValue name = event_->Get("name", roots_);
  return name.IsString() && JSToText(name, roots_) == "Calculate";
}

JSValue AFEvent::GetTarget() const {
  return event_->Get("target", roots_);
}

char AFEvent::GetDecimalMark() const {
  const JSValue target = GetTarget();
  // A target that is no object, or an object that is no field, becomes null here and so gives the
  // comma, not an error.
  auto* const field = target.IsObject() ? dynamic_cast<JSPdfField*>(target.AsObject()) : nullptr;
  return field ? AFFindDecimalMark(*field->Need(roots_), roots_).value_or(',') : ',';
}

AFKeystroke AFEvent::GetKeystroke() const {
  std::u32string value = JSToCharacters(GetValue());
  const auto read_place = [&](std::string_view name, std::string_view message) {
    const int place =
        ReadOrComplain(message, roots_, [&] { return JSToInt(event_->Get(name, roots_), roots_); });
    // The cast makes a negative place huge, and min then brings it to the length: in "1234", both
    // -1 and 9 become 4.
    return std::min(static_cast<std::size_t>(place), value.size());  // -1 is the end
  };
  const JSString* const change = AFReadText(event_, "change", "Cannot Get change value ", roots_);
  const std::size_t start = read_place("selStart", "Cannot GetselStart  ");
  const std::size_t end = read_place("selEnd", "Cannot Get selEnd ");
  // An end before the start becomes an empty selection at the start: 3 and 1 give 3 and 3, so end
  // - start can't wrap around. The places were cut to the value's length above, before the value
  // is moved away.
  return {std::move(value), JSToCharacters(JSToText(change, roots_)), start, std::max(start, end)};
}

void AFEvent::SetChange(std::u32string_view text) const {
  event_->Put("change", JSStringFromCharacters(text, roots_), roots_);
}

JSString* AFReadText(JSValue object, std::string_view name, std::string_view message,
                     JSLocalRoots& roots) {
  return ReadOrComplain(message, roots,
                        [&] { return object.ToObject(roots)->Get(name, roots).ToString(roots); });
}

void AFNeedArguments(JSArguments arguments, std::size_t count, JSLocalRoots& roots) {
  if (arguments.Count() != count)
    JSThrowTypeError(FormatText("Function takes %d arguments  ", count), roots);
}

void AFNeedAtLeast(JSArguments arguments, std::size_t count, JSLocalRoots& roots) {
  if (arguments.Count() < count)
    JSThrowTypeError(FormatText("Function takes at least %d arguments  ", count), roots);
}

// Truncates towards zero: 2.9 gives 2 and -0.5 gives 0. NaN fails both comparisons and so gives
// the size, as do -1 and numbers from the size upwards.
std::size_t AFTableIndex(double number, std::size_t size) {
  return number > -1 && number < static_cast<double>(size)
             ? static_cast<std::size_t>(std::abs(number))
             : size;
}

std::string AFWriteNumber(double number) {
  if (!std::isfinite(number)) return std::string(JSNumberToText(number));
  std::string text;
  WriteNumber(text, number, NumberFormat::Fixed(6));
  return text;
}
