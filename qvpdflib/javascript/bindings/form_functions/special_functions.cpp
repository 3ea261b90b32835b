// AFSpecial_..., for postal codes, telephone numbers and any mask, and AFRange_Validate.
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/form_functions/af_event.h"
#include "javascript/bindings/form_functions/amounts.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/form_functions/patterns.h"
#include "javascript/bindings/util/util_object.h"

namespace {

// The first mask, with separators, is for display; the second, of digits alone, is for typing and
// for the commit.
struct SpecialKind {
  std::u32string_view shown;
  std::u32string_view typed;
};
// A zip code, one with four more digits, a telephone number, a social security number.
constexpr SpecialKind special_kinds[] = {{U"99999", U"99999"},
                                         {U"99999-9999", U"999999999"},
                                         {U"(999) 999-9999", U"9999999999"},
                                         {U"999-99-9999", U"999999999"}};
// The place of the telephone number in the table above; it must follow when the table is
// reordered.
constexpr std::size_t telephone = 2;
constexpr SpecialKind local_telephone{U"999-9999", U"9999999"};

JSValue AFSpecial_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 1, roots);
  const double number = arguments[0].ToNumber(roots);
  const std::size_t kind = AFTableIndex(number, std::size(special_kinds));
  // For a number outside the table the script gets the number itself back, and the event isn't
  // touched.
  if (kind == std::size(special_kinds)) return number;
  const AFEvent event(roots);
  const std::u32string value = JSToCharacters(event.GetValue());
  if (value.empty()) return false;
  // Only digits are counted, so "555-1234" has seven, fewer than the ten of a full number, and
  // takes the short mask.
  const bool is_local = kind == telephone && std::ranges::count_if(value, qvIsAsciiDigit) <
                                                 std::ssize(special_kinds[telephone].typed);
  const std::u32string_view mask = (is_local ? local_telephone : special_kinds[kind]).shown;
  event.SetValue(JSStringFromCharacters(UtilFillMask(mask, value), roots));
  return true;
}

bool IsMaskSeparator(char32_t character) {
  return character == ' ' || character == '-';
}

// The change with the separators that the user left out; nothing when it doesn't fit.
std::optional<std::u32string> FitToMask(const AFKeystroke& stroke, std::u32string_view mask) {
  if (stroke.Overflows(mask.size())) return std::nullopt;
  std::u32string change;
  // Counted anew at each use, as every character added to the change moves the place on.
  const auto place = [&] { return stroke.start + change.size(); };
  for (const char32_t typed : stroke.change) {
    // Inserted separators can push the change past the end although it passed the check above.
    if (place() >= mask.size()) return std::nullopt;
    const char32_t wanted = mask[place()];
    if (!IsMaskSeparator(wanted)) {
      if (!AFCharFitsPattern(typed, wanted)) return std::nullopt;
      change += AFIsMaskChar(wanted) ? typed : wanted;
    } else if (IsMaskSeparator(typed)) {
      change += typed;
    } else {
      // Fills the whole run of the same separator, then tries the typed character behind it:
      // "12345" for "999-99" becomes "123-45". If the character doesn't fit there, it is dropped,
      // but the separators stay.
      while (place() < mask.size() && mask[place()] == wanted)
        change += wanted;
      if (place() < mask.size() && AFCharFitsPattern(typed, mask[place()])) change += typed;
    }
  }
  return change;
}

void CheckMask(const AFEvent& event, std::u32string_view mask) {
  if (event.WillCommit()) {
    // At the commit the value must have the full length of the mask or be empty, so "123" for
    // "99999" is refused. While typing, such a beginning is fine.
    if (!AFFillsPattern(JSToCharacters(event.GetValue()), mask)) event.SetResult(false);
    return;
  }
  const AFKeystroke stroke = event.GetKeystroke();
  // Deleting is allowed at any place, whatever is left.
  if (stroke.change.empty()) return;
  const std::optional<std::u32string> change = FitToMask(stroke, mask);
  change ? event.SetChange(*change) : event.SetResult(false);
}

JSValue AFSpecial_Keystroke(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 1, roots);
  const double number = arguments[0].ToNumber(roots);
  const std::size_t kind = AFTableIndex(number, std::size(special_kinds));
  if (kind == std::size(special_kinds)) return number;
  const AFEvent event(roots);
  // The seven digits of a local number are accepted only at the commit. While typing, the mask of
  // ten places holds, since more digits may follow.
  const bool is_local = kind == telephone && event.WillCommit() &&
                        event.GetValue().size() == local_telephone.typed.size();
  CheckMask(event, (is_local ? local_telephone : special_kinds[kind]).typed);
  return true;
}

// The text that the keystroke leaves.
JSValue AFMergeChange(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  const AFEvent event(roots);
  if (event.WillCommit()) return roots.NewString(event.GetValue());
  // If "9" replaces the "23" of "12345", "145" stays, and the insertion at 1 gives "1945".
  const AFKeystroke stroke = event.GetKeystroke();
  return JSStringFromCharacters(stroke.Staying().insert(stroke.start, stroke.change), roots);
}

JSValue AFSpecial_KeystrokeEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedAtLeast(arguments, 1, roots);
  const std::u32string mask = JSToCharacters(JSToText(arguments[0], roots));
  // Official forms have masks like "maxl:17", which would keep their fields empty for ever.
  const bool has_places = mask.find_first_of(U"9AOX") != mask.npos;
  if (has_places) CheckMask(AFEvent(roots), mask);
  return true;
}

// Both limits belong to the range: with a greatest value of 10, 10 passes. Each one counts only if
// the flag before it reads "true", but both are converted to numbers in any case.
JSValue AFRange_Validate(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 4, roots);
  const bool has_least = JSToText(arguments[0], roots) == "true";
  const bool has_most = JSToText(arguments[2], roots) == "true";
  const double least = arguments[1].ToNumber(roots);
  const double most = arguments[3].ToNumber(roots);
  const AFEvent event(roots);
  const std::string_view text = event.GetValue();
  // An empty value leaves the result of the event as it was.
  if (text.empty()) return false;
  const auto amount = AFReadAmount(text, event.GetDecimalMark());
  // A text that is no amount is compared as 0.
  const double value = amount.value_or(AFAmount()).ToNumber();
  const bool is_outside = (has_least && value < least) || (has_most && value > most);
  // Set in both cases, so a value inside the range also overwrites an earlier refusal.
  event.SetResult(!is_outside);
  return !is_outside;
}

constexpr JSMethod special_functions[] = {
    {"AFMergeChange", 1, AFMergeChange},
    {"AFSpecial_Format", 2, AFSpecial_Format},
    {"AFSpecial_Keystroke", 2, AFSpecial_Keystroke},
    {"AFSpecial_KeystrokeEx", 2, AFSpecial_KeystrokeEx},
    {"AFRange_Validate", 2, AFRange_Validate},
};

}  // namespace

// The table outlives every caller, so the span may be kept.
std::span<const JSMethod> AFSpecialFunctions() {
  return special_functions;
}
