/*
 * Finds the characters behind codes, replacement texts, ligatures and accents. Codes are looked up
 * through the font first, and a code counts as its own character only if the font gives no hint at
 * all. Ligatures and accents are found by their place in small tables, so the order of the entries
 * matters.
 */
#include "fonts/glyph_text.h"

#include <algorithm>

#include "fonts/face_font.h"
#include "platform/text.h"

namespace {

// Its codes are characters, or else the numbers of glyphs, which say nothing by themselves.
bool IsFromFace(const qvPDFFont& font) {
  return dynamic_cast<const qvFaceFont*>(&font.GetRoot()) != nullptr;
}

}  // namespace

std::u16string qvTextOfCode(const qvPDFFont& font, std::uint32_t code) {
  std::u16string text;
  font.AppendText(code, text);
  // Code 0x41 becomes "A" here. Controls, the blank and everything from the surrogates upwards are
  // kept out. A font with a ToUnicode entry stays silent about codes that the entry doesn't
  // explain.
  if (text.empty() && code > ' ' && code < 0xD800 && !font.GetRoot().GetKeyState("ToUnicode") &&
      !font.LacksMap() && !IsFromFace(font))
    text = static_cast<char16_t>(code);
  return text;
}

bool qvIsSaidBefore(const qvPDFFont& font, std::uint32_t code) {
  std::u16string text;
  font.AppendText(code, text);
  return text.empty() && IsFromFace(font);
}

std::u16string qvReadActualText(const qvVariant& value) {
  const bool has_zero = value.GetTag() == qvVariant::Tag::ByteString &&
                        value.Bytes().find('\0') != std::string_view::npos;
  std::u16string text = value.PDFText().ToWide();
  // A lone character 0 tells the caller that something stood there, unlike an empty text, which
  // hides the glyphs on purpose.
  return text.empty() && has_zero ? std::u16string(1, u'\0') : text;
}

bool qvSaysNothing(std::u16string_view actual_text) {
  constexpr char16_t replacement = 0xFFFD;
  const auto is_control = [](char16_t c) {
    return (c < u' ' || (c >= 0x7F && c < 0xA0)) && !IsSpace(c);
  };
  return !actual_text.empty() && std::ranges::all_of(actual_text, [&](char16_t c) {
    return c == replacement || is_control(c);
  });
}

std::u16string_view qvSpellLigature(std::u16string_view glyph) {
  constexpr std::u16string_view letters[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
  if (glyph.size() != 1 || glyph[0] < 0xFB00 || glyph[0] > 0xFB06) return glyph;
  // U+FB03 has index 3 and gives "ffi".
  return letters[glyph[0] - 0xFB00];
}

namespace {

constexpr char16_t first_ligature_sign = 0xFDD0;  // of the 32 that Unicode leaves to programs
// The place of a pair decides its sign: "fi" at index 2 is U+FDD2. There is room for 32 pairs at
// most.
constexpr std::u16string_view ligatures[] = {u"Th", u"ff", u"fi", u"fl", u"ft", u"fj", u"fb",
                                             u"fh", u"fk", u"tt", u"ti", u"tf", u"ct", u"st",
                                             u"sp", u"ch", u"ck", u"Qu", u"gy", u"ty"};

}  // namespace

char16_t qvSignOfLigature(char16_t first, char16_t second) {
  const char16_t letters[] = {first, second};
  const auto found = std::ranges::find(ligatures, std::u16string_view(letters, 2));
  return found == std::end(ligatures)
             ? u'\0'
             : static_cast<char16_t>(first_ligature_sign + (found - std::begin(ligatures)));
}

bool qvIsSignOfLigature(char16_t unit) {
  return unit >= first_ligature_sign && unit < first_ligature_sign + std::size(ligatures);
}

char16_t qvMarkOfAccent(char16_t character) {
  constexpr std::u16string_view accents =
      u"`\u00B4\u02C6\u02DC\u00AF\u02D8\u02D9\u00A8\u02DA\u02DD\u02C7\u00B8";
  constexpr std::u16string_view marks =
      u"\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030A\u030B\u030C\u0327";
  // Below 0x80 the grave is the one accent in the table, so ordinary letters need no search.
  if (character < 0x80 && character != u'`') return 0;
  // Both tables must keep the same order: the cedilla U+00B8 at index 11 gives U+0327.
  const std::size_t index = accents.find(character);
  return index == accents.npos ? 0 : marks[index];
}
