// AFDate_..., AFTime_... and AFParseDateEx.
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/form_functions/af_event.h"
#include "javascript/bindings/form_functions/date_formats.h"
#include "javascript/bindings/form_functions/form_functions.h"
#include "javascript/bindings/form_functions/patterns.h"

namespace {

// Both lengths count bytes. A value of one character is never handed to the date or time readers
// by the format functions below.
constexpr std::size_t shortest_date = 2;
constexpr std::size_t shortest_format = 3;

using Rewrite = std::optional<std::string> (*)(std::string_view value, std::string_view format);

// An empty result has the field show its value as it is.
JSValue FormatByNumber(JSValue number, std::span<const std::string_view> formats, Rewrite rewrite,
                       JSLocalRoots& roots) {
  // An index at or past the end of the table stands for a number without a format, so it must be
  // compared with the size before the table is read.
  const std::size_t index = AFTableIndex(number.ToNumber(roots), formats.size());
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  const bool is_possible = value.size() >= shortest_date && index < formats.size();
  // Three outcomes: a value under two bytes or an unknown number gives the empty text, a value
  // that can't be read is written back as it was, and any other appears in the numbered format.
  event.SetValue(is_possible ? rewrite(value, formats[index]).value_or(std::string(value)) : "");
  return true;
}

// ---- Dates ----

JSValue AFDate_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return FormatByNumber(arguments[0], AFDatePsfNames, AFDateReformat, roots);
}

// Differs from AFDate_Format in what it does with an unreadable value: here the event gets an
// empty text, not the old value. A format or value that is too short leaves the event untouched.
JSValue AFDate_FormatEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::string_view format = JSToText(arguments[0], roots);
  if (format.size() < shortest_format) return true;
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  if (value.size() < shortest_date) return false;
  event.SetValue(AFDateReformat(value, format).value_or(""));
  return true;
}

// The date comes from the first argument, not from the event, but the result goes into the value
// of the event. The text is checked before the format, so a short text returns false even if the
// format is short as well.
JSValue AFParseDateEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 2, roots);
  const std::string_view text = JSToText(arguments[0], roots);
  if (text.size() < shortest_date) return false;
  const std::string_view format = JSToText(arguments[1], roots);
  if (format.size() < shortest_format) return true;
  AFEvent(roots).SetValue(AFDateReformat(text, format).value_or(std::string(text)));
  return true;
}

bool IsDateSeparator(char32_t character) {
  // The range check must come before the cast. Cut down to a char, U+012F would become 0x2F and
  // pass for a slash.
  return character < 0x80 &&
         af_date_separators.find(static_cast<char>(character)) != std::string_view::npos;
}

bool IsPlainDate(std::u32string_view text) {
  return std::ranges::all_of(text,
                             [](char32_t c) { return IsDateSeparator(c) || qvIsAsciiDigit(c); });
}

// The change with the separators that the user left out; nothing when it doesn't fit.
std::optional<std::u32string> FitToDateFormat(const AFKeystroke& stroke,
                                              std::u32string_view format) {
  // Month names needn't be thought of here, as the caller lets in only formats of fixed places. A
  // letter anywhere in the change refuses all of it.
  if (stroke.Overflows(format.size()) || !IsPlainDate(stroke.change)) return std::nullopt;
  // Any separator fits the place of any other, so "01-05" goes with "mm/dd". All other places go
  // by the pattern rules.
  const auto fits = [](char32_t typed, char32_t place) {
    return IsDateSeparator(place) ? IsDateSeparator(typed) : AFCharFitsPattern(typed, place);
  };
  // Who writes 1/5/2020 for 01/05/2020 sets the separators.
  const std::u32string_view before = std::u32string_view(stroke.value).substr(0, stroke.start);
  // With "1/5/" before the cursor and the format "mm/dd/yyyy", the slash meets the second m. The
  // places no longer line up, so the change is accepted as typed and the commit judges the whole.
  if (!std::ranges::equal(before, format.substr(0, before.size()), fits)) return stroke.change;
  // Separators in the change don't rule out filling the gap in front of it: "05/2020" typed after
  // "01" in "mm/dd/yyyy" becomes "/05/2020". Only gaps further on are left alone then.
  const bool has_separators = std::ranges::any_of(stroke.change, IsDateSeparator);
  std::u32string change;
  // The place is counted from what has been built, not from what was typed, as inserted separators
  // move the rest along. In "mm/dd/yyyy", "01052020" gets a slash before its third and its fifth
  // digit and becomes "01/05/2020".
  for (const char32_t typed : stroke.change) {
    std::size_t place = stroke.start + change.size();
    while (place < format.size() && IsDateSeparator(format[place]) && !IsDateSeparator(typed)) {
      // "05/2024" is no 20th of May.
      if (has_separators && !change.empty()) return stroke.change;
      change += format[place++];
    }
    // The check for overflow saw the change without the inserted separators. "01023" has five
    // characters like "mm/dd", but the slash pushes the 3 past the end.
    if (place >= format.size()) return std::nullopt;
    if (!fits(typed, format[place])) return stroke.change;
    change += typed;
  }
  return change;
}

bool AcceptsDateKeystroke(const AFEvent& event, std::string_view format) {
  const std::string_view value = event.GetValue();
  if (!AFKnowsDateFormat(format)) return true;
  // An empty value passes, so that a field can be cleared. The reformatted date serves only as a
  // test here; the value stays as typed.
  if (event.WillCommit()) return value.empty() || AFDateReformat(value, format);
  // What is half typed in other formats can't be judged.
  if (!AFHasFixedPlaces(format)) return true;
  const AFKeystroke stroke = event.GetKeystroke();
  // An empty change only deletes, and must pass even if what remains fits no format.
  if (stroke.change.empty()) return true;
  const std::optional<std::u32string> change = FitToDateFormat(stroke, JSToCharacters(format));
  if (change) event.SetChange(*change);
  // Only a missing change is a refusal. One that came back as typed, because its places didn't
  // line up, is accepted until the commit.
  return change.has_value();
}

// The script gets true even for a refused keystroke; the refusal shows only in the result of the
// event.
JSValue CheckDateKeystroke(std::string_view format, JSLocalRoots& roots) {
  if (format.size() < 3) return true;
  const AFEvent event(roots);
  if (!AcceptsDateKeystroke(event, format)) event.SetResult(false);
  return true;
}

JSValue AFDate_Keystroke(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  constexpr std::size_t numbered_formats = std::size(AFDatePsfNames);
  AFNeedArguments(arguments, 1, roots);
  const std::size_t index = AFTableIndex(arguments[0].ToNumber(roots), numbered_formats);
  // A number outside the table falls back to the first format, "m/d", while AFDate_Format empties
  // the value for it.
  return CheckDateKeystroke(AFDatePsfNames[index < numbered_formats ? index : 0], roots);
}

JSValue AFDate_KeystrokeEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  AFNeedArguments(arguments, 1, roots);
  return CheckDateKeystroke(JSToText(arguments[0], roots), roots);
}

// ---- Times ----

JSValue AFTime_Format(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return FormatByNumber(arguments[0], AFTimeFormats, AFTimeReformat, roots);
}

// An unreadable time leaves the event as it is and still returns true, unlike AFDate_FormatEx,
// which empties the value.
JSValue AFTime_FormatEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::string_view format = JSToText(arguments[0], roots);
  if (format.size() < shortest_format) return true;
  const AFEvent event(roots);
  const std::string_view value = event.GetValue();
  if (value.size() < shortest_date) return false;
  if (const auto time = AFTimeReformat(value, format)) event.SetValue(*time);
  return true;
}

// What is half typed can't be judged.
bool AcceptsTimeKeystroke(const AFEvent& event, std::string_view format) {
  const std::string_view value = event.GetValue();
  if (value.empty() || !AFKnowsDateFormat(format)) return true;
  const std::optional<std::string> time = AFTimeReformat(value, format);
  // This isn't kept for the commit: whenever the value reads as a time, it is rewritten in the
  // format. An unreadable one is refused only at the commit.
  if (time) event.SetValue(*time);
  return time || !event.WillCommit();
}

// Unlike CheckDateKeystroke, this tells the script of a refusal by its return value too.
JSValue CheckTimeKeystroke(std::string_view format, JSLocalRoots& roots) {
  const AFEvent event(roots);
  const bool is_accepted = AcceptsTimeKeystroke(event, format);
  if (!is_accepted) event.SetResult(false);
  return is_accepted;
}

JSValue AFTime_Keystroke(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::size_t index = AFTableIndex(arguments[0].ToNumber(roots), std::size(AFTimeFormats));
  return CheckTimeKeystroke(index < std::size(AFTimeFormats) ? AFTimeFormats[index] : "", roots);
}

JSValue AFTime_KeystrokeEx(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return CheckTimeKeystroke(JSToText(arguments[0], roots), roots);
}

constexpr JSMethod date_functions[] = {
    {"AFDate_Format", 2, AFDate_Format},       {"AFDate_FormatEx", 2, AFDate_FormatEx},
    {"AFDate_Keystroke", 2, AFDate_Keystroke}, {"AFDate_KeystrokeEx", 2, AFDate_KeystrokeEx},
    {"AFTime_Format", 2, AFTime_Format},       {"AFTime_FormatEx", 2, AFTime_FormatEx},
    {"AFTime_Keystroke", 2, AFTime_Keystroke}, {"AFTime_KeystrokeEx", 2, AFTime_KeystrokeEx},
    {"AFParseDateEx", 2, AFParseDateEx},
};

}  // namespace

// The table has static storage, so the span stays valid after the call.
std::span<const JSMethod> AFDateFunctions() {
  return date_functions;
}
