// Runs of glyphs as texts that keep each glyph at its place.
#include <algorithm>

#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/text/object/text.h"
#include "xps/import/page_conversion.h"
#include "xps/markup/value_parsers.h"

namespace xps {
namespace {

// The glyphs from left to right, whichever way they are read.
struct GlyphLine {
  std::vector<EmbeddedFont::Meaning> meanings;
  std::vector<qvPointF> places;  // units
};

// Places are summed in hundredths of the em along the reading direction and turned into units only
// when stored. The loop goes on until both the entries and the text are used up: entries past the
// text need an index of their own, and text past the entries gets the font's glyph for each
// character.
GlyphLine LayOutGlyphs(const Glyphs& run, const EmbeddedFont& font) {
  const qvFontFace& face = font.GetFace();
  const std::u16string text = UTF8ToWide(run.UnicodeString);
  const std::vector<GlyphSpecification> entries = ParseGlyphIndices(run.Indices);
  const bool runs_backwards = run.BidiLevel % 2 != 0;
  const double unit = run.FontRenderingEmSize / 100.0;
  const double widening = SimulatesBold(run.StyleSimulations) ? 2 : 0;

  static constexpr GlyphSpecification unsaid;
  GlyphLine line;
  double way = 0;  // hundredths of the em
  std::size_t next_unit = 0;
  std::int32_t left_in_cluster = 0;
  for (std::size_t i = 0; i < entries.size() || next_unit < text.size(); ++i) {
    const GlyphSpecification& entry = i < entries.size() ? entries[i] : unsaid;
    std::u16string said;
    char32_t character = 0;
    if (left_in_cluster > 0) {
      // A further glyph of a cluster leaves its text empty, since the first glyph has taken all of
      // it.
      --left_in_cluster;
    } else if (const std::size_t first = next_unit; first < text.size()) {
      character = NextCharacter(text, next_unit);
      // The end never falls inside the character just read, nor past the text. An entry of 1 code
      // unit at a surrogate pair still takes both units.
      next_unit = std::clamp(first + entry.code_units, next_unit, text.size());
      said = text.substr(first, next_unit - first);
      left_in_cluster = entry.glyphs - 1;
    }
    // With neither an index nor text there is nothing to show, and the way does not grow.
    if (!entry.index && said.empty()) continue;
    std::uint32_t glyph = entry.index ? *entry.index : font.GlyphOf(character);
    // An index that the font does not have becomes glyph 0, so that the advance below is asked
    // only for glyphs within the count.
    if (glyph >= static_cast<std::uint32_t>(face.GlyphCount())) glyph = 0;

    // An advance of 1024 in a font of 2048 units per em gives 50.
    const double width = face.Advance(glyph) * 100 / face.UnitsPerEm();
    // A place is the left edge of a glyph. Backwards, the first glyph of width 50 therefore begins
    // at -50 and ends at the origin, and a positive offset moves it to the left.
    const double along = runs_backwards ? -(way + entry.u_offset + width) : way + entry.u_offset;
    line.places.push_back({static_cast<float>(run.OriginX + along * unit),
                           static_cast<float>(run.OriginY - entry.v_offset * unit)});
    line.meanings.push_back({glyph, text.empty() ? std::nullopt : std::optional(std::move(said))});
    // An advance given by the entry replaces the width as it is; only the font's own width gets
    // the widening of simulated bold.
    way += entry.advance.value_or(width + widening);
  }
  // Both lists turn together, because a glyph and its place share an index.
  if (runs_backwards) {
    std::ranges::reverse(line.meanings);
    std::ranges::reverse(line.places);
  }
  return line;
}

// Codes of one font at their places.
struct ShownCodes {
  qvRef<qvPDFFont> font;
  std::vector<IqvLineFont::Code> codes = {};
  std::vector<qvPointF> places = {};
};

// Splits the line wherever Choose ends its count, so one run may need several pieces. Each count
// has to be at least 1, or the outer loop would not move on.
std::vector<ShownCodes> InEmbeddedFont(const GlyphLine& line, EmbeddedFont& embedded) {
  std::vector<ShownCodes> pieces;
  for (std::size_t i = 0; i < line.meanings.size();) {
    const auto [font, count] = embedded.Choose(std::span(line.meanings).subspan(i));
    ShownCodes& piece = pieces.emplace_back(qvRef<qvPDFFont>(&font));
    for (const std::size_t end = i + count; i < end; ++i) {
      const auto& [glyph, text] = line.meanings[i];
      // The last value is true only where the whole text is one space; a glyph without text
      // compares unequal.
      piece.codes.push_back({glyph, font.GetAdvance(glyph), text == u" "});
      piece.places.push_back(line.places[i]);
    }
  }
  return pieces;
}

// The characters of a cluster follow each other from its place.
ShownCodes InSystemFont(const GlyphLine& line, qvRef<qvPDFFont> font, float em) {
  ShownCodes shown{std::move(font)};
  for (std::size_t i = 0; i < line.meanings.size(); ++i) {
    qvPointF place = line.places[i];
    // The text must be there, which is why ConvertGlyphs looks for a system font only when the run
    // has a UnicodeString.
    for (const auto& code : shown.font->ReadCodes(qvString::FromWide(*line.meanings[i].text))) {
      shown.codes.push_back(code);
      shown.places.push_back(place);
      // The advance is a part of the em: 0.5 at an em of 20 moves the next character by 10 units.
      place.x += code.advance * em;
    }
  }
  return shown;
}

// Gives null for a face without a family name, and ConvertGlyphs then stays with the embedded
// font. Simulated styles go into the description as if the face had them itself.
qvRef<qvPDFFont> FindSystemFont(qvReportDoc& document, const qvFontFace& face,
                                ST_StyleSimulations style) {
  const std::string family = face.FamilyName();
  if (family.empty()) return nullptr;
  const std::string weight = face.IsBold() || SimulatesBold(style) ? "700" : "400";
  const std::string italic = face.IsItalic() || SimulatesItalic(style) ? "1" : "0";
  return document.CreateAppearanceFont(
      qvString::FromUTF8(family + ",100," + weight + "," + italic + ",0,0,0"));
}

}  // namespace

void PageConversion::ConvertGlyphs(const Glyphs& glyphs, const Scope& scope) {
  const float em = glyphs.FontRenderingEmSize;
  // The embedded font is needed even where a system font will show the run, as the places come
  // from its advances.
  EmbeddedFont* const embedded = resources_.LoadFont(glyphs.FontUri, glyphs.StyleSimulations);
  if (!embedded || em == 0) return;
  const GlyphLine line = LayOutGlyphs(glyphs, *embedded);
  const qvFontFace& face = embedded->GetFace();
  const qvRef<qvPDFFont> system_font =
      options_.system_fonts && !glyphs.UnicodeString.empty()
          ? FindSystemFont(document_, face, glyphs.StyleSimulations)
          : nullptr;
  // Glyphs are to lean by 20 degrees, of which a slanted font brings 12.
  const bool leans = !system_font && SimulatesItalic(glyphs.StyleSimulations) && !face.IsItalic();
  constexpr double missing_slant = 0.154;
  // The second axis is turned over because glyphs grow upwards while units on the page count
  // downwards. The translation is dropped since the places already contain it. With an em of 10,
  // leaning moves the top of the em 1.54 units to the right.
  qvMatrix em_to_page = qvMatrix{em, 0, leans ? missing_slant * em : 0, -em, 0, 0}
                            .Then(scope.to_page)
                            .WithoutTranslation();
  const qvFill fill = glyphs.Fill ? MakeFill(*glyphs.Fill, scope, scope.opacity) : qvFill::None();

  for (ShownCodes& shown : system_font ? std::vector{InSystemFont(line, system_font, em)}
                                       : InEmbeddedFont(line, *embedded)) {
    if (shown.codes.empty()) continue;
    // Taken before the loop below changes the places, because the advance is measured in units and
    // not in twips.
    const qvPointF end{shown.places.back().x + shown.codes.back().advance * em,
                       shown.places.back().y};
    for (qvPointF& place : shown.places)
      place = scope.to_page.Apply(place);
    auto text = qvMakeRef<qvText>(&scope.document);
    // A run without a visible fill still becomes a text, in the invisible mode, so its characters
    // are not lost.
    text->SetFill(fill.IsVisible() ? fill : qvFill::Solid(0));
    text->SetRun(nullptr,
                 {*shown.font, shown.codes, shown.places, scope.to_page.Apply(end), em_to_page},
                 fill.IsVisible() ? TextRenderMode::Fill : TextRenderMode::Invisible);
    if (glyphs.BidiLevel % 2 != 0) text->MarkRightToLeft();
    Add(std::move(text), scope);
  }
}

}  // namespace xps
