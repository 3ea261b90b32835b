#include "pdf/document/conformance/agreeing_programs.h"

#include <algorithm>
#include <cmath>

#include "core/text/font_names.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/codes/to_unicode.h"
#include "fonts/glyph_text.h"
#include "fonts/writers/sfnt.h"
#include "pdf/document/document.h"
#include "platform/text.h"

namespace {

// Thousandths of an em. Validators allow one, but some count the errors of their own rounding.
constexpr double allowed_difference = 0.9;
constexpr double hardly_more = 1.1;

double WidthInProgram(const qvPDFFont& font, std::uint32_t code) {
  const qvFontFace& face = *font.GetFace();
  return 1000 * face.Advance(font.GetGlyphIndex(code)) / face.UnitsPerEm();
}

double DifferenceOf(const qvPDFFont& font, std::uint32_t code) {
  return 1000 * double(font.GetAdvance(code)) - WidthInProgram(font, code);
}

// By which other readers find the glyphs of names.
bool HasUnicodeTable(const qvFontFace& face) {
  constexpr std::size_t head = 4, record = 8;
  constexpr std::uint32_t unicode = 3 << 16 | 1;  // platform and encoding
  const Bytes table = qvReadFontTable(face, "cmap");
  const std::size_t count = qvGet16(table, 2);
  for (std::size_t i = 0; i < count; ++i) {
    if (qvGet32(table, head + i * record) == unicode) return true;
  }
  return false;
}

bool IsKnownName(const qvVariant& entry) {
  return !entry.IsName() || !qvTextOfGlyphName(entry.Bytes()).empty();
}

// The codes of symbols lead to glyphs by the program alone, those of letters by one of two
// encodings.
bool HasAllowedEncoding(qvPDFFont& font, int part) {
  const qvPDFFontDescriptor* const descriptor = font.FontDescriptor.Get();
  if (font.GetKind() != FontKind::TrueType || !descriptor) return true;
  if (descriptor->Has(qvPDFFontDescriptor::Symbolic)) return font.Encoding.IsEmpty();
  const auto is_allowed = [](std::string_view name) {
    return name == "MacRomanEncoding" || name == "WinAnsiEncoding";
  };
  const qvPDFFontEncoding* const encoding = font.Encoding.Get();
  if (!encoding) return false;
  if (encoding->GetContent().IsName()) return is_allowed(encoding->GetContent().Bytes());
  return part > 1 && is_allowed(encoding->BaseEncoding.View()) &&
         (encoding->Differences.IsEmpty() ||
          (std::ranges::all_of(encoding->Differences, IsKnownName) &&
           HasUnicodeTable(*font.GetFace())));
}

// Moves the widths of a simple font by what nobody sees.
void ApproachProgram(qvPDFFont& font, const qvPDFFont& former, const qvPDFFont::ShownCodes& shown) {
  for (const std::uint32_t code : shown) {
    const double difference = DifferenceOf(former, code);
    const std::size_t at = code - static_cast<std::uint32_t>(font.FirstChar);
    if (std::fabs(difference) <= allowed_difference || at >= font.Widths.GetCount()) continue;
    font.Widths[at] = qvVariant::Double(WidthInProgram(former, code) +
                                        std::copysign(allowed_difference, difference));
  }
  font.UpdateEncoding();
}

// Who gave a letter the width of the glyph for missing ones meant that one. Codes that a map leads
// nowhere have its width in any case.
bool MeansMissingGlyph(const qvPDFFont& font, const qvCMap* map, std::uint32_t code) {
  const bool has_width =
      font.GetKind() == FontKind::Type0
          ? !map || map->GetCID(code) != 0
          : code - static_cast<std::uint32_t>(font.FirstChar) < font.Widths.GetCount();
  return has_width && font.GetFace() && std::fabs(DifferenceOf(font, code)) <= allowed_difference;
}

// Where we find no glyph for a letter, others may know better, and a map that leads to texts in
// place of glyphs is known to some only. One that is named leaves no doubt: invisible words over
// scans have no glyphs.
bool MayBeMisread(qvPDFFont& font, const qvPDFFont::ShownCodes& shown) {
  qvCMap::Ref map;
  if (font.GetKind() == FontKind::Type0) {
    const qvVariant& name = font.Encoding.GetValue();
    if (name.IsName()) return !qvCMap::Find(name.Bytes());
    qvPDFFontEncoding* const encoding = font.Encoding.Get();
    if (encoding) map = encoding->GetCMap();
    if (qvAsEncoding(map) != map) return true;
  }
  return std::ranges::any_of(shown, [&](std::uint32_t code) {
    std::u16string text;
    font.AppendText(code, text);
    const bool is_blank =
        !text.empty() && (std::ranges::all_of(text, IsSpace) || qvSaysNothing(text));
    return font.GetGlyphIndex(code) == 0 && !is_blank && !MeansMissingGlyph(font, map.get(), code);
  });
}

bool Redraw(qvPDFFont& font, const qvPDFFont::ShownCodes& shown) {
  // It would stay as it is with the tag of a subset.
  const qvName tagged = font.BaseFont;
  font.BaseFont = std::string_view(WideToUTF8(qvSkipSubsetPrefix(UTF8ToWide(tagged.View()))));
  if (font.SetEmbedding(FontEmbedding::Subset, shown)) return true;
  font.BaseFont = tagged;
  return false;
}

}  // namespace

qvAgreement qvMakeProgramAgree(qvPDFDocument& document, qvPDFFont& font,
                               const qvPDFFont::ShownCodes& shown, int part) {
  using enum qvAgreement;
  qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const bool is_of_file = font.GetSource() != nullptr;  // the program's own fonts are sound
  if (!is_of_file || font.GetKind() == FontKind::Type3 || !descriptor || shown.empty())
    return Sound;
  if (MayBeMisread(font, shown)) return Lacking;
  double largest = 0;
  bool is_sound = descriptor->GetFace() && HasAllowedEncoding(font, part);
  for (const std::uint32_t code : shown) {
    if (!is_sound) break;
    is_sound = font.GetGlyphIndex(code) != 0;
    if (!font.IsUpright()) largest = std::max(largest, std::fabs(DifferenceOf(font, code)));
  }
  if (is_sound && largest <= allowed_difference) return Sound;
  qvPDFFont& written = document.GetSaveSettings().alternates.Of(font);
  if (is_sound && largest <= hardly_more && font.GetKind() != FontKind::Type0) {
    ApproachProgram(written, font, shown);
    return Sound;
  }
  return Redraw(written, shown) ? Mended : Lacking;
}
