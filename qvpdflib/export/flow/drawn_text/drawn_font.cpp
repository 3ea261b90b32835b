/*
 * Gives a font of a page a face name that other machines are likely to know, and takes measures
 * from that face. The constructor first settles style and name, then looks up a face by that name;
 * the heights, the final family and GetAdvance rest on it. When none is found, the heights keep
 * their defaults and each advance is 0.
 */
#include "export/flow/drawn_text/drawn_font.h"

#include "core/text/font_names.h"
#include "fonts/font_export.h"
#include "fonts/similar_family.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"
#include "report/content/writing/glyph_cutting.h"

namespace {

// Compares the whole name, case included, and gives back unchanged what isn't in the table.
std::u16string WithoutStandIn(const std::u16string& face) {
  constexpr std::pair<std::string_view, std::u16string_view> stand_ins[] = {
      {"Liberation Sans", u"Arial"},        {"Liberation Serif", u"Times New Roman"},
      {"Liberation Mono", u"Courier New"},  {"Nimbus Sans", u"Arial"},
      {"Nimbus Roman", u"Times New Roman"}, {"Nimbus Mono PS", u"Courier New"}};
  for (const auto& [stand_in, common] : stand_ins) {
    if (WideToUTF8(face) == stand_in) return std::u16string(common);
  }
  return face;
}

}  // namespace

qvFontFamily qvFamilyOfFont(const qvPDFFont* font) {
  using enum qvFontFamily;
  const qvPDFFontDescriptor* const about =
      font ? font->GetRoot().GetDescendant().FontDescriptor.Get() : nullptr;
  if (!about) return Unknown;
  // Fixed pitch is asked first, so a typewriter face with serifs is Modern and not Roman. With
  // none of the three flags the answer is Swiss.
  if (about->Has(qvPDFFontDescriptor::FixedPitch)) return Modern;
  if (about->Has(qvPDFFontDescriptor::Script)) return Script;
  return about->Has(qvPDFFontDescriptor::Serif) ? Roman : Swiss;
}

std::u16string qvCommonFaceName(std::u16string_view name, const qvPDFFont* font) {
  name = qvSkipSubsetPrefix(name);
  const qvFontFamily family = qvFamilyOfFont(font);
  qvFontMatch match = qvFindFont({.family = WideToUTF8(name),
                                  .fixed_pitch = family == qvFontFamily::Modern,
                                  .serif = family == qvFontFamily::Roman});
  if (!match.exact && font && !font->TakesText())
    match.family = WideToUTF8(qvFindSimilarFamily(*font, std::u16string(name)));
  const std::u16string installed = UTF8ToWide(match.family);
  // Cuts off the style: "Garamond-Bold" leaves "Garamond". A name that begins with one of these
  // signs leaves nothing and can't be returned below.
  const std::u16string_view plain = name.substr(0, name.find_first_of(u"-;"));
  // What a host has asked for may be there; what a document brought along hardly is.
  if (!match.exact && !plain.empty() && font && font->TakesText()) return std::u16string(plain);
  if (qvMakePSFontName(plain) == qvMakePSFontName(installed)) return installed;
  return WithoutStandIn(installed);
}

qvDrawnFont::qvDrawnFont(const qvPDFFont& font) : family(qvFamilyOfFont(&font)) {
  const zwFontSubstitutionData data(font);
  const std::string style = font.GetFace() ? font.GetFace()->StyleName() : std::string();
  bold = data.bold || style.find("Bold") != style.npos;
  italic = data.italic || style.find("Italic") != style.npos;
  blank_width = qvGetBlankWidth(font) / font.GetApparentEm();

  // Readers take the characters in a face of signs for its codes.
  const std::u16string own_name = UTF8ToWide(font.GetRoot().GetDescendant().GetBaseName());
  signs = qvSignsOfFace(qvSkipSubsetPrefix(own_name));
  name = data.symbol
             ? u"Times New Roman"
             : WithoutStandIn(qvCommonFaceName(own_name.substr(0, own_name.find(u',')), &font));
  face_ =
      qvFindFont({.family = WideToUTF8(name), .weight = bold ? 700 : 400, .italic = italic}).Face();
  if (!face_) return;
  // The names are tested after the pitch and overrule both it and the descriptor.
  if (face_->IsFixedPitch()) family = qvFontFamily::Modern;
  if (name == u"Times New Roman") family = qvFontFamily::Roman;
  if (name == u"Arial") family = qvFontFamily::Swiss;
  ascent = static_cast<float>(face_->Ascent()) / static_cast<float>(face_->UnitsPerEm());
  descent = static_cast<float>(-face_->Descent()) / static_cast<float>(face_->UnitsPerEm());
}

float qvDrawnFont::GetAdvance(char32_t character) const {
  // Glyph 0 is the one for missing characters, so its width must not pass for a real one.
  // MeasureNaturally takes 0 as the signal to look elsewhere.
  const std::uint32_t glyph = face_ ? face_->GlyphOfCharacter(character) : 0;
  if (glyph == 0) return 0;
  return static_cast<float>(face_->Advance(glyph)) / static_cast<float>(face_->UnitsPerEm());
}
