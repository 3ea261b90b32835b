/*
 * Recognises font families by the beginning of their name and maps a glyph number to a character
 * in the order those families share, first by arithmetic and then by a list.
 */
#include "fonts/writers/standard_glyph_order.h"

#include <algorithm>
#include <string>

#include "core/text/font_names.h"
#include "platform/text.h"

bool qvHasStandardGlyphOrder(std::string_view font_name) {
  constexpr std::u16string_view families[] = {
      u"arial",       u"timesnewroman",   u"couriernew", u"verdana", u"tahoma",
      u"georgia",     u"trebuchet",       u"comicsans",  u"impact",  u"centurygothic",
      u"bookantiqua", u"bookmanoldstyle", u"garamond"};
  std::u16string name(qvSkipSubsetPrefix(UTF8ToWide(font_name)));
  // With spaces and hyphens gone, "Times New Roman" and "TimesNewRoman-Bold" both begin with
  // "timesnewroman"; whatever follows the family is ignored.
  std::erase_if(name, [](char16_t c) { return c == u' ' || c == u'-'; });
  return std::ranges::any_of(families, [&](std::u16string_view family) {
    return IsEqualIgnoringCase(std::u16string_view(name).substr(0, family.size()), family);
  });
}

char16_t qvCharacterOfStandardGlyph(std::uint32_t glyph) {
  constexpr std::uint32_t blank = 3, behind_ascii = 98;
  // These families have no glyphs of their own for the fixed blank and for a maker's sign, and the
  // others close up.
  constexpr std::u16string_view others =
      u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π"
      u"∫ªºΩæø¿¡¬√ƒ≈∆«»…ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄¤‹›ﬁﬂ‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔÒÚÛÙı";
  if (glyph < blank) return 0;
  // Glyph 36 gives 32 + 36 - 3 = 65, an "A"; glyph 97 gives 126, the tilde, and 98 starts the
  // list.
  if (glyph < behind_ascii) return static_cast<char16_t>(u' ' + glyph - blank);
  return glyph - behind_ascii < others.size() ? others[glyph - behind_ascii] : 0;
}
