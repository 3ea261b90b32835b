/*
 * Sorts faces by name into sets of signs and turns a code of such a set into Unicode text. The set
 * comes from a face's name or from a bullet's private character, and qvTextOfSign takes it
 * together with the code. Symbol and ZapfDingbats go through the glyph names of their encodings,
 * Dingbats through a short table.
 */
#include "fonts/sign_fonts.h"

#include <algorithm>

#include "fonts/codes/glyph_names.h"

namespace {

char16_t DingbatOf(unsigned char code) {
  constexpr std::pair<unsigned char, char16_t> known[] = {
      {0x4A, u'☺'}, {0x4C, u'☹'}, {0x6C, u'●'}, {0x6E, u'■'}, {0x6F, u'□'}, {0x71, u'❑'},
      {0x75, u'◆'}, {0x76, u'❖'}, {0xA7, u'▪'}, {0xA8, u'☐'}, {0xD8, u'➢'}, {0xDF, u'←'},
      {0xE0, u'→'}, {0xFB, u'✗'}, {0xFC, u'✓'}, {0xFD, u'☒'}, {0xFE, u'☑'}};
  const auto found = std::ranges::find(known, code, &std::pair<unsigned char, char16_t>::first);
  return found != std::end(known) ? found->second : u'•';
}

}  // namespace

qvSigns qvSignsOfFace(std::u16string_view name) {
  if (name == u"Symbol" || name.starts_with(u"SymbolMT")) return qvSigns::Symbol;
  // Asked before plain "Wingdings", which begins four of these names and would claim them.
  for (const std::u16string_view other :
       {u"Wingdings2", u"Wingdings 2", u"Wingdings3", u"Wingdings 3", u"Webdings"}) {
    if (name.starts_with(other)) return qvSigns::OtherDingbats;
  }
  return name.starts_with(u"Wingdings") ? qvSigns::Dingbats : qvSigns::None;
}

qvSigns qvSignsOfNamedFace(std::u16string_view name) {
  for (const std::u16string_view sorts : {u"Monotype Sorts", u"MonotypeSorts", u"Dingbats"}) {
    if (name.find(sorts) != name.npos) return qvSigns::ZapfDingbats;
  }
  return qvSignsOfFace(name);
}

bool qvIsFontOfSigns(std::u16string_view name) {
  const qvSigns signs = qvSignsOfNamedFace(name);
  if (signs != qvSigns::None && signs != qvSigns::Symbol) return true;
  // "Universal-MathPi", "QuickType Pi Std"
  for (std::size_t at = name.find(u"Pi"); at != name.npos; at = name.find(u"Pi", at + 1)) {
    // The end of the name counts as a hyphen, so "MathPi" passes. A small letter behind, as in
    // "OldPicture", makes it part of a word.
    const char16_t next = at + 2 < name.size() ? name[at + 2] : u'-';
    if (at > 0 && !(next >= u'a' && next <= u'z')) return true;
  }
  return false;
}

qvSigns qvSignsOfBullet(char16_t character) {
  // The low bytes are codes that DingbatOf knows: U+F0FC ends with 0xFC, the check mark.
  constexpr std::u16string_view dingbats = u"\uF06C\uF06E\uF071\uF076\uF0A7\uF0A8\uF0D8\uF0FC";
  if (character == u'\uF0B7') return qvSigns::Symbol;
  return dingbats.find(character) != dingbats.npos ? qvSigns::Dingbats : qvSigns::None;
}

std::u16string qvTextOfSign(qvSigns signs, unsigned char code) {
  // Blanks, control codes and codes of ordinary faces become the character with the same number.
  if (code <= ' ' || signs == qvSigns::None) return {code};
  if (signs == qvSigns::Symbol || signs == qvSigns::ZapfDingbats) {
    const char* const encoding = signs == qvSigns::Symbol ? "Symbol" : "ZapfDingbats";
    return qvTextOfGlyphName((*qvFindEncoding(encoding))[code]);
  }
  return {signs == qvSigns::Dingbats ? DingbatOf(code) : u'•'};
}
