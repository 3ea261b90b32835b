/*
 * Builds short texts from the clock, from column counts and from two constant word lists. The
 * position of a word in the category list is also the number of its bit, so lookups by name, by
 * bit and by mask all depend on that order. Font names are rewritten character by character after
 * their last word has been compared with the known styles.
 */
#include "psinterpreter/objects/texts.h"

#include <algorithm>
#include <cstdio>

#include "platform/system/clock.h"
#include "platform/text.h"

namespace {

// By their bits.
constexpr std::string_view operator_categories[] = {"Stack",      "Math",
                                                    "Arrays",     "Save",
                                                    "Dictionary", "String",
                                                    "Bitwise",    "Control",
                                                    "Conversion", "File",
                                                    "Resource",   "VM",
                                                    "Misc",       "GStateDI",
                                                    "GStateDD",   "Matrix",
                                                    "Path",       "Paint",
                                                    "Page",       "Font",
                                                    "Params",     "Error",
                                                    "Generic",    "DPS",
                                                    "Text",       "L1Compatibility",
                                                    "reserved1",  "reserved2",
                                                    "Init",       "Internal",
                                                    "Proc",       "reserved4"};

constexpr std::string_view style_words[] = {
    "None",      "Bold",  "Italic",  "Oblique", "Semilight", "Light",  "SansSerif",
    "Condensed", "Heavy", "Regular", "Solid",   "Narrow",    "Script", "Modern"};

// The result of snprintf serves as the length, so the text must fit: three numbers of up to 11
// characters and three separators make 36. Patterns may use fewer than three numbers, for printf
// ignores the rest.
std::string FormatNumbers(const char* pattern, int first, int second, int third) {
  char text[40];
  return {text, static_cast<std::size_t>(
                    std::snprintf(text, sizeof text, pattern, first, second, third))};
}

qvDateTime LocalTime() {
  const std::int64_t now = qvNow();
  // The offset is added to the seconds before they are split, so a change of day, month or year
  // comes out right.
  return qvDateFromSeconds(now + qvLocalOffset(now));
}

std::string TimeOf(const qvDateTime& time) {
  return FormatNumbers("%02d:%02d:%02d", time.hour, time.minute, time.second);
}

}  // namespace

std::string psDateTimeText() {
  // The clock is read once for both halves; two readings around midnight could join the old date
  // to the new time.
  const qvDateTime now = LocalTime();
  return FormatNumbers("%04d-%02d-%02d.", now.year, now.month, now.day) + TimeOf(now);
}

std::string psTimeText() {
  return TimeOf(LocalTime());
}

std::string psRulerText(int columns) {
  std::string text;
  for (int column = 0; column < columns; ++column)
    text += column % 10 == 0 ? FormatNumbers("%03d", column, 0, 0) : "  .";
  return text;
}

// Case matters, and a part of a name is enough: "GState" finds "GStateDI" at index 13 and gives 1
// << 13, or 8192.
std::uint32_t psCategoryByName(std::string_view text) {
  const auto found = std::ranges::find_if(
      operator_categories, [&](std::string_view name) { return name.find(text) != name.npos; });
  return found == std::end(operator_categories) ? 0 : 1u << (found - operator_categories);
}

std::string_view psCategoryName(std::uint32_t bit) {
  for (std::uint32_t i = 0; i < std::size(operator_categories); ++i) {
    if (bit == 1u << i) return operator_categories[i];
  }
  // A value with several bits matches no single name and gives an empty text.
  return bit == 0 ? "None" : "";
}

std::string psCategoryText(std::uint32_t mask) {
  std::string text;
  for (std::uint32_t i = 0; i < std::size(operator_categories); ++i) {
    // A space follows the last name too: mask 5 gives "Stack Arrays ".
    if (mask & 1u << i) text.append(operator_categories[i]) += ' ';
  }
  return text.empty() ? "     No category info." : text;
}

std::string psFontNameToPSName(std::string_view display_name) {
  // Only the last word can be a style: "Arial Bold Italic" becomes "Arial#20Bold,Italic". A name
  // without spaces stays as it is.
  const std::size_t last = display_name.rfind(' ');
  const bool has_style =
      last != display_name.npos && std::ranges::any_of(style_words, [&](std::string_view style) {
        return IsEqualIgnoringCase(display_name.substr(last + 1), style);
      });
  std::string name;
  for (std::size_t i = 0; i < display_name.size(); ++i) {
    if (display_name[i] != ' ') {
      name += display_name[i];
    } else {
      name += has_style && i == last ? "," : "#20";
    }
  }
  return name;
}
