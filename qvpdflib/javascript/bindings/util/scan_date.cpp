// util.scand: a date from a text, after a pattern of y, m and d, and a time after H, h, M, s and t.
#include <algorithm>

#include "javascript/bindings/conversions.h"
#include "javascript/bindings/form_functions/patterns.h"
#include "javascript/bindings/pdf_errors.h"
#include "javascript/bindings/util/util_object.h"
#include "javascript/engine/library/date.h"

namespace {

// English, French and Spanish. Their first three letters are the short names, but for two.
// clang-format off
constexpr std::u16string_view month_names[] = {
    u"JANUARY", u"FEBRUARY", u"MARCH", u"APRIL", u"MAY", u"JUNE",
    u"JULY", u"AUGUST", u"SEPTEMBER", u"OCTOBER", u"NOVEMBER", u"DECEMBER",
    u"JANVIER", u"FÉVRIER", u"MARS", u"AVRIL", u"MAI", u"JUIN",
    u"JUILLET", u"AOÛT", u"SEPTEMBRE", u"OCTOBRE", u"NOVEMBRE", u"DÉCEMBRE",
    u"ENERO", u"FEBRERO", u"MARZO", u"ABRIL", u"MAYO", u"JUNIO",
    u"JULIO", u"AGOSTO", u"SEPTIEMBRE", u"OCTUBRE", u"NOVIEMBRE", u"DICIEMBRE"};
constexpr std::u16string_view weekday_names[] = {
    u"SUNDAY", u"MONDAY", u"TUESDAY", u"WEDNESDAY", u"THURSDAY", u"FRIDAY", u"SATURDAY",
    u"DIMANCHE", u"LUNDI", u"MARDI", u"MERCREDI", u"JEUDI", u"VENDREDI", u"SAMEDI",
    u"DOMINGO", u"LUNES", u"MARTES", u"MIÉRCOLES", u"JUEVES", u"VIERNES", u"SÁBADO"};
// clang-format on
constexpr std::u16string_view june_or_july = u"JUI";

// From 0 on; -1 when no language has it.
int UtilFindDateName(std::u16string_view name, std::span<const std::u16string_view> names) {
  constexpr std::size_t languages = 3;
  if (IsEqualIgnoringCase(name, june_or_july)) return -1;
  for (std::size_t i = 0; i < names.size(); ++i) {
    if (IsEqualIgnoringCase(name, name.size() < 4 ? names[i].substr(0, 3) : names[i]))
      return static_cast<int>(i % (names.size() / languages));
  }
  return -1;
}

class DateScanner {
 public:
  DateScanner(std::u16string_view text, JSLocalRoots& roots) : rest_(text), roots_(roots) {}

  // Without a letter right behind it, a run may find more digits than it has letters.
  void ReadRun(char letter, std::size_t count, bool stands_alone) {
    const bool is_name = count == 3 || count == 4;
    if (letter == 'y' && (count == 2 || count == 4)) year = ReadYear(count, stands_alone);
    if (letter == 'm' && count <= 2) month = ReadNumber(count) - 1;
    if (letter == 'd' && count <= 2) day = ReadNumber(count);
    if (letter == 'm' && is_name)
      month = ReadName(month_names, "Error in JS: month name  \"%s\"  not found");
    if (letter == 'd' && is_name) ReadName(weekday_names, "Error in JS: day name= %snot found");
    if (count > 2) return;
    if (letter == 'H' || letter == 'h') {
      hours = ReadTimePart(count);
      has_time = true;
    }
    if (letter == 'M') minutes = ReadTimePart(count);
    if (letter == 's') seconds = ReadTimePart(count);
    if (letter == 't') ReadHalfOfDay();
  }

  int year = 0;
  int month = 0;
  int day = 1;
  bool has_time = false;
  int hours = 0;
  int minutes = 0;
  int seconds = 0;

 private:
  void SkipTo(bool (*is_wanted)(char32_t)) {
    rest_ = {std::ranges::find_if(rest_, is_wanted), rest_.end()};
  }

  std::u16string_view Take(std::size_t count) {
    const std::u16string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  // For one letter, one digit or two.
  int ReadNumber(std::size_t letters) {
    SkipTo(qvIsAsciiDigit);
    has_number_ = true;
    if (letters == 1 && rest_.size() > 1 && qvIsAsciiDigit(rest_[1])) letters = 2;
    return UtilReadInteger(WideToUTF8(Take(letters)), roots_);
  }

  // Fields for dates take 26 for 2026, and the other way round, and keep it as it was typed.
  int ReadYear(std::size_t letters, bool stands_alone) {
    SkipTo(qvIsAsciiDigit);
    const std::size_t digits = std::min(rest_.find_first_not_of(u"0123456789"), rest_.size());
    if (digits == 2 || (digits == 4 && stands_alone)) letters = digits;
    const int number = ReadNumber(letters);
    return letters > 2 ? number : number + (number < 50 ? 2000 : 1900);
  }

  // People leave out the seconds, or the whole time behind a date.
  int ReadTimePart(std::size_t letters) {
    return has_number_ && std::ranges::none_of(rest_, qvIsAsciiDigit) ? 0 : ReadNumber(letters);
  }

  // "a" or "pm": half past twelve at night is 0:30.
  void ReadHalfOfDay() {
    SkipTo(AFIsLetter);
    const std::u16string_view letter = Take(1);
    const bool is_afternoon = IsEqualIgnoringCase(letter, u"p");
    if (hours <= 12 && (is_afternoon || IsEqualIgnoringCase(letter, u"a")))
      hours = hours % 12 + (is_afternoon ? 12 : 0);
  }

  int ReadName(std::span<const std::u16string_view> names, std::string_view complaint) {
    SkipTo(AFIsLetter);
    const auto belongs = [](char16_t one) {
      return AFIsLetter(one) ||
             std::u16string_view(u"áéûÁÉÛ").find(one) != std::u16string_view::npos;
    };
    const std::u16string_view name =
        Take(static_cast<std::size_t>(std::ranges::find_if_not(rest_, belongs) - rest_.begin()));
    const int index = UtilFindDateName(name, names);
    if (index < 0) JSThrowTypeError(FormatText(complaint, name), roots_);
    return index;
  }

  std::u16string_view rest_;
  bool has_number_ = false;
  JSLocalRoots& roots_;
};

}  // namespace

JSValue UtilScand(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  std::string_view pattern = JSToText(arguments[0], roots);
  const std::u16string text = UTF8ToWide(JSToText(arguments[1], roots));
  // Scripts ask whether there is a date, to empty their result with the field.
  if (text.find_first_not_of(u" \t\r\n") == text.npos) return JSValue::Null();
  DateScanner date(text, roots);
  while (!pattern.empty()) {
    const std::size_t count = std::min(pattern.find_first_not_of(pattern[0]), pattern.size());
    const char letter = pattern[0];
    pattern.remove_prefix(count);
    date.ReadRun(letter, count, pattern.empty() || !qvIsAsciiLetter(pattern[0]));
  }
  if (date.has_time) {
    return roots.Make<JSDate>(date.year, date.month, date.day, date.hours, date.minutes,
                              date.seconds);
  }
  const JSDate* const now = roots.Make<JSDate>();
  return roots.Make<JSDate>(date.year, date.month, date.day, now->GetHours(), now->GetMinutes(),
                            now->GetSeconds());
}
