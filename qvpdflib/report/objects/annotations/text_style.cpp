/*
 * Lays a style string of "name: value" parts over the font and colour that a text already has.
 * qvReadTextStyle cuts the string at semicolons and colons with TakePart, which shortens the view
 * it is given, and hands each value to the reader for its name; unknown names are passed over. The
 * font is unpacked from its key before the loop and packed again after it, so what the style
 * leaves out stays.
 */
#include "report/objects/annotations/text_style.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "core/text/font_names.h"
#include "platform/text.h"
#include "report/objects/pdf_object.h"

namespace {

constexpr std::string_view blanks = " \t\r\n";

std::string_view Trimmed(std::string_view text) {
  const std::size_t first = text.find_first_not_of(blanks);
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// Takes what stands before one of the characters, but for those in quotation marks.
std::string_view TakePart(std::string_view& rest, std::string_view ends) {
  // quote holds the mark that is open, and the other kind of mark inside it is plain text. Without
  // a closing mark, the part runs to the end.
  std::size_t end = 0;
  char quote = 0;
  for (; end < rest.size() && (quote || ends.find(rest[end]) == ends.npos); ++end) {
    if (rest[end] != '\'' && rest[end] != '"') continue;
    quote = quote == rest[end] ? '\0' : quote ? quote : rest[end];
  }
  const std::string_view part = Trimmed(rest.substr(0, end));
  // The separator goes too; at the end of the text there is none, hence the min.
  rest.remove_prefix(std::min(end + 1, rest.size()));
  return part;
}

void SetFamily(std::string_view family, qvFontRecord& font) {
  // 'Times New Roman' in quotation marks becomes the bare name.
  while (!family.empty() && (family.front() == '\'' || family.front() == '"'))
    family.remove_prefix(1);
  font.face_name = qvString::FromUTF8(family.substr(0, family.find_first_of("'\""))).ToWide();
}

// The words of "font" come in any order; of several families, the first counts.
void ReadFont(std::string_view value, qvFontRecord& font) {
  constexpr double most_points = 10000;
  bool has_family = false;
  std::string_view before;  // a comma, more families follow
  while (!value.empty()) {
    const std::string_view word = TakePart(value, blanks);
    // In "Arial, Helvetica" the word before Helvetica ends with a comma, so Helvetica is a further
    // choice and is skipped.
    const std::string_view former = std::exchange(before, word);
    std::size_t used = 0;
    const double size = ReadNumber(word, &used);
    if (word.empty() || word == "normal") {
      continue;
    } else if (used > 0 && size > 0) {
      // Sizes are kept in ten-thousandths of a point: 12pt gives 120000. The limit keeps the
      // product within 32 bits. A number with another unit is passed over, not taken for a family.
      if (word.substr(used).starts_with("pt"))
        font.size = static_cast<std::int32_t>(std::lround(std::min(size, most_points) * 10000));
    } else if (word == "bold") {
      font.weight = 700;
    } else if (word == "italic" || word == "oblique") {
      font.italic = true;
    } else if (!former.ends_with(',') && !std::exchange(has_family, true)) {
      SetFamily(word.substr(0, word.find(',')), font);
    }
  }
}

void ReadColor(std::string_view value, COLORREF& color) {
  std::uint32_t rgb = 0;
  if (value.size() != 7 || value.front() != '#') return;
  const auto [end, error] = std::from_chars(value.data() + 1, value.data() + 7, rgb, 16);
  // from_chars stops at the first character that is no hex digit, so "#12G456" ends early and
  // leaves the colour alone. "#FF0000" gives 255, 0, 0.
  if (error == std::errc() && end == value.data() + 7)
    color = qvRGB(rgb >> 16, rgb >> 8 & 255, rgb & 255);
}

}  // namespace

void qvReadTextStyle(std::string_view style, qvTextStyle& text) {
  // A key that can't be parsed starts from a default font.
  qvFontRecord font = qvParseFontKey(text.font.ToWide()).value_or(qvFontRecord());
  while (!style.empty()) {
    std::string_view value = TakePart(style, ";");
    const std::string_view name = TakePart(value, ":");
    value = Trimmed(value);
    if (name == "color") {
      ReadColor(value, text.color);
    } else if (name == "font-family") {
      SetFamily(TakePart(value, ","), font);
    } else if (name == "font" || name == "font-size" || name == "font-weight" ||
               name == "font-style") {
      ReadFont(value, font);
    }
  }
  text.font = qvString::FromWide(qvMakeFontKey(font));
}
