/*
 * Builds a table of fonts from the words and names of a file, then serves the text that refers to
 * them by number. A word "f" opens an entry, and what follows fills it until the next one. Later,
 * bytes are decoded by the font's code page, or turned into ordinary characters if its name is
 * that of a font of signs, and a font joins the shared list of faces when it is first asked for.
 */
#include "export/flow/rtf_import/reading/font_table.h"

#include "fonts/sign_fonts.h"
#include "platform/text.h"

namespace rtf_import {

namespace {

constexpr std::size_t kLongestFontName = 128;

constexpr std::pair<int, int> code_pages_of_character_sets[] = {
    {0, 1252},   {77, 10000}, {78, 10001}, {79, 10003}, {80, 10008}, {81, 10002},
    {88, 10029}, {89, 10007}, {128, 932},  {129, 949},  {130, 1361}, {134, 936},
    {136, 950},  {161, 1253}, {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256},
    {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {254, 437},  {255, 850}};

int CodePageOf(std::int32_t character_set) {
  for (const auto& [known, code_page] : code_pages_of_character_sets) {
    if (known == character_set) return code_page;
  }
  // Zero stands for no code page of its own, so GetCodePage takes the one of the file.
  return 0;
}

}  // namespace

void FontTable::TakeWord(std::string_view word, Number number) {
  // A number that comes twice starts afresh. The pointer stays valid while other fonts are added,
  // as a map doesn't move its elements.
  if (word == "f") entry_ = &(fonts_[number.given.value_or(0)] = Font());
  if (!entry_) return;
  if (word == "fcharset") entry_->code_page = CodePageOf(number.Length());
  if (word == "cpg") entry_->code_page = number.Length();
}

void FontTable::TakeName(std::u16string_view part) {
  if (!entry_ || entry_->is_named) return;
  std::u16string& name = entry_->name;
  const std::size_t end = part.find(u';');
  // A name may come in parts. Since each adds no more than the room that is left, the subtraction
  // can't wrap.
  name.append(part.substr(0, std::min(end, kLongestFontName - name.size())));
  // Blanks at the end wait for the semicolon, as they may stand between two words: "Times " and
  // "Roman;" must give "Times Roman". A name of blanks alone is erased whole, because npos means
  // up to the end.
  name.erase(0, name.find_first_not_of(u' '));
  entry_->is_named = end != part.npos;
  if (entry_->is_named) name.erase(name.find_last_not_of(u' ') + 1);
}

std::u16string FontTable::DecodeName(std::string_view bytes) {
  return GetCodePage(entry_).ToWide(bytes);
}

const FontTable::Font* FontTable::Find(std::int32_t font) const {
  const auto found = fonts_.find(font);
  return found != fonts_.end() ? &found->second : nullptr;
}

const qvCodePage& FontTable::GetCodePage(const Font* font) {
  const int number = font && font->code_page != 0 ? font->code_page : code_page_;
  // Each code page is made once, at its first use, and then shared by all fonts that have it.
  return code_pages_.try_emplace(number, number).first->second;
}

std::size_t FontTable::GetFace(std::int32_t number) {
  const auto found = fonts_.find(number);
  if (found == fonts_.end()) return 0;
  Font& font = found->second;
  // Signs have become ordinary characters.
  if (font.name.empty() || qvSignsOfNamedFace(font.name) != qvSigns::None) return 0;
  if (!font.face) {
    font.face = faces_.size();
    // Also one that this machine lacks: others have it.
    faces_.push_back(font.name);
  }
  return *font.face;
}

std::u16string FontTable::Decode(std::int32_t number, std::string_view bytes) {
  const Font* const font = Find(number);
  const qvSigns signs = font ? qvSignsOfNamedFace(font->name) : qvSigns::None;
  if (signs == qvSigns::None) return GetCodePage(font).ToWide(bytes);
  std::u16string text;
  for (const char byte : bytes)
    text += qvTextOfSign(signs, static_cast<unsigned char>(byte));
  return text;
}

std::u16string FontTable::Decode(std::int32_t number, char16_t character) {
  // Other characters can't be signs here, which spares them the search for the font.
  const bool may_be_sign = qvIsPrivateSign(character) || (character > 0xA0 && character <= 0xFF);
  const Font* const font = may_be_sign ? Find(number) : nullptr;
  if (!font || qvSignsOfNamedFace(font->name) == qvSigns::None) return {character};
  // The cast keeps the low byte, so U+F06D is decoded as the byte 0x6D.
  return Decode(number, std::string(1, static_cast<char>(character)));
}

}  // namespace rtf_import
