/*
 * Finds a face on the machine for a font name and gives access to its glyphs by their PostScript
 * names. psFindInstalledFont cleans the name, asks the platform for a match and wraps the face in
 * a font program. psTakeInstalledGlyph then resolves names through psFindInstalledGlyph and adds
 * the results to that program, so a repeated request gets the same entry.
 */
#include "psinterpreter/fonts/installed_font.h"

#include "core/text/font_names.h"
#include "fonts/codes/glyph_names.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

std::string psNormalizeFontName(std::string_view name) {
  // The search starts at the second character, so a leading star doesn't empty the name. "Arial*1"
  // is cut to "Arial", and without a star at most 100 bytes are kept.
  const std::u16string wide =
      UTF8ToWide(name.substr(0, std::min<std::size_t>(name.find('*', 1), 100)));
  return WideToUTF8(qvMakePSFontName(qvSkipSubsetPrefix(wide)));
}

psFontProgramRef psFindInstalledFont(std::string_view name, bool may_replace,
                                     std::string_view language) {
  std::string plain = psNormalizeFontName(name);
  if (plain.empty()) plain = "Helvetica";
  const qvFontMatch match = qvFindFont({.family = plain, .language = std::string(language)});
  std::shared_ptr<const qvFontFace> face = match.exact || may_replace ? match.Face() : nullptr;
  if (!face) return {};
  // The initializers run in the order written, so `face` may be moved only after the fields above
  // have read it. A match that needs slanting or emboldening counts as italic or bold, even if the
  // face itself isn't.
  psFontProgram::Description description{
      .name = std::move(plain),
      .family = face->FamilyName(),
      .units_per_em = face->UnitsPerEm(),
      .italic_angle = face->IsItalic() || match.slant ? -12.0 : 0.0,
      .is_bold = face->IsBold() || match.embolden,
      .is_fixed_pitch = face->IsFixedPitch(),
      .face = std::move(face),
      .is_replacement = !match.exact};
  return std::make_shared<psFontProgram>(std::move(description));
}

// TrueType faces may name their glyphs as they like.
static bool GoesByCharacters(const qvFontFace& face) {
  return face.GetFormat() == qvFontFace::Format::TrueType;
}

std::vector<std::pair<std::string, std::uint32_t>> psListInstalledGlyphs(const qvFontFace& face) {
  std::vector<std::pair<std::string, std::uint32_t>> glyphs{{".notdef", 0}};
  if (GoesByCharacters(face)) {
    for (const auto& [number, character] : face.CharactersOfGlyphs())
      glyphs.emplace_back(qvNameOfCharacter(character), number);
    return glyphs;
  }
  // Starts at 1 because glyph 0 is already listed as ".notdef".
  for (std::uint32_t number = 1; std::cmp_less(number, face.GlyphCount()); ++number) {
    if (std::string name = face.GlyphName(number); !name.empty())
      glyphs.emplace_back(std::move(name), number);
  }
  return glyphs;
}

std::uint32_t psFindInstalledGlyph(const qvFontFace& face, std::string_view name) {
  const std::u16string text = qvTextOfGlyphName(name);
  // Only a name that stands for a single UTF-16 unit can be looked up by character. TrueType faces
  // prefer that result; for others the face's own glyph name wins, and the character is the
  // fallback.
  const std::uint32_t by_character = text.size() == 1 ? face.GlyphOfCharacter(text[0]) : 0;
  if (by_character && GoesByCharacters(face)) return by_character;
  const std::uint32_t by_name = face.GlyphOfName(name);
  return by_name ? by_name : by_character;
}

const psGlyph& psTakeInstalledGlyph(psFontProgram& program, std::string_view name) {
  if (const psGlyph* const known = program.Find(name, 0)) return *known;
  const qvFontFace& face = *program.Describe().face;
  psGlyph glyph{.name = std::string(name), .number = psFindInstalledGlyph(face, name)};
  glyph.text = psTextOfGlyphName(name);
  // A name that the face lacks has number 0, so it gets the advance of glyph 0, while its side
  // bearing keeps the default.
  glyph.width.x = static_cast<float>(face.Advance(glyph.number));
  if (glyph.number) glyph.side_bearing.x = face.Outline(glyph.number)->Bounds().left;
  return program.Add(std::move(glyph));
}
