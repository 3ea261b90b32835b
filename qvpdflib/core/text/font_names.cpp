/*
 * Turns font records into comma-separated keys and back, and trims font names. Parsing is the base
 * of the rest: checking a key, reading one for a field and comparing two go through qvParseFontKey
 * and add their own rules to its result. Nothing here keeps state between calls.
 */
#include "core/text/font_names.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/format.h"
#include "platform/text.h"

std::u16string qvMakeFontKey(const qvFontRecord& font) {
  std::u16string name = font.face_name;
  std::replace(name.begin(), name.end(), u',', u';');
  // An italic of 255 goes out as -1, which the parser's cast to eight bits turns back into 255. A
  // size of 105000 becomes "10.5000".
  return FormatText(u"%S,%.4f,%d,%d,%d,%d,%d", name, font.size / 10000.0, font.weight,
                    font.italic == 255 ? -1 : font.italic, font.underline != 0, font.character_set,
                    font.strike_out);
}

std::optional<qvFontRecord> qvParseFontKey(std::u16string_view key) {
  qvFontRecord font;
  const std::size_t name_end = std::min(key.find(u','), key.size());
  font.face_name = key.substr(0, name_end);
  std::replace(font.face_name.begin(), font.face_name.end(), u';', u',');

  double values[6] = {};  // size to strike-out
  std::size_t count = 0;
  // Here at stands on the comma before the next field, so a key without commas skips the loop, and
  // a seventh field gives nothing.
  for (std::size_t at = name_end; at < key.size(); ++count) {
    if (count == std::size(values)) return std::nullopt;
    const std::size_t end = std::min(key.find(u',', at + 1), key.size());
    values[count] = ReadNumber(key.substr(at + 1, end - at - 1));
    at = end;
  }
  // Casting a double that is out of the integer's range is undefined, so values are clamped first.
  constexpr double most = std::numeric_limits<std::int32_t>::max();
  const auto whole = [most](double value) {
    return static_cast<std::int32_t>(std::clamp(value, -most, most));
  };
  font.size = whole(std::round(values[0] * 10000));
  if (font.size == 0) font.size = 80000;
  font.weight = whole(values[1]);
  font.italic = static_cast<std::uint8_t>(whole(values[2]));
  font.underline = static_cast<std::uint8_t>(whole(values[3]));
  font.character_set = static_cast<std::uint8_t>(whole(values[4]));
  font.strike_out = static_cast<std::uint8_t>(whole(values[5]));
  return font;
}

bool qvIsFontKey(std::u16string_view key) {
  const auto is_number = [](std::u16string_view text) {
    std::size_t used = 0;
    ReadNumber(text, &used);
    return used > 0;
  };
  const std::optional<qvFontRecord> font = qvParseFontKey(key);
  if (!font || font->size < 0) return false;
  const std::size_t name_end = std::min(key.find(u','), key.size());
  if (name_end == key.size()) {
    const std::size_t blank = key.rfind(u' ');
    return blank == key.npos || !is_number(key.substr(blank));
  }
  for (std::size_t at = name_end; at < key.size();) {
    const std::size_t end = std::min(key.find(u',', at + 1), key.size());
    const std::u16string_view field = key.substr(at + 1, end - at - 1);
    if (!std::ranges::all_of(field, IsSpace) && !is_number(field)) return false;
    at = end;
  }
  return true;
}

std::optional<qvFontRecord> qvParseFieldFontKey(std::u16string_view key) {
  std::optional<qvFontRecord> font = qvParseFontKey(key);
  // Without a comma, begin is the end of the key. For an empty key size() - 1 wraps round, and the
  // + 1 brings it back to 0.
  const std::size_t begin = std::min(key.find(u','), key.size() - 1) + 1;
  const std::u16string_view size = key.substr(begin, key.find(u',', begin) - begin);
  // The parser has already made 8 points of a zero, so the text is read again to tell a written 0
  // from a missing size.
  if (font && !size.empty() && ReadNumber(size) == 0) font->size = 0;
  return font;
}

bool qvSameFontKey(std::u16string_view a, std::u16string_view b) {
  std::optional<qvFontRecord> first = qvParseFontKey(a);
  const std::optional<qvFontRecord> second = qvParseFontKey(b);
  if (!first || !second) return false;
  // With the sizes made equal, the comparison of whole records depends on the other fields alone.
  first->size = second->size;
  return first == second;
}

std::u16string qvMakePSFontName(std::u16string_view face_name) {
  if (face_name == u"Modern No. 20") return u"Modern-Regular";
  if (face_name == u"Lucida Handwriting") return u"LucidaHandwriting-Italic";
  std::u16string name(face_name);
  std::erase_if(name, [](char16_t character) {
    return character < 33 ||
           std::u16string_view(u"()./<>[]").find(character) != std::u16string_view::npos;
  });
  return name;
}

std::u16string_view qvSkipSubsetPrefix(std::u16string_view name) {
  // Two rounds take "ABCDEF+GHIJKL+Arial" to "Arial". Only the place of the plus is checked, not
  // the six characters before it.
  for (int i = 0; i < 2 && name.size() > 6 && name[6] == u'+'; ++i)
    name.remove_prefix(7);
  return name;
}
