/*
 * Turns font keys into fonts for a document's own texts, and fonts back into keys. A key is parsed
 * into a record, the record is matched to a face of the machine, and that face at the record's
 * size becomes the font. One cache holds fonts by key, angle and scale, the other holds faces by
 * file, index and artificial style, so a new size of a known face loads nothing again. Comparing a
 * key with a font goes both ways: the font is written as a key first.
 */
#include "fonts/appearance_fonts.h"

#include <cmath>

#include "core/text/font_names.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

qvRef<qvFaceFont> qvAppearanceFonts::GetFace(const qvFontRecord& record) {
  qvFontRequest request;
  request.family = WideToUTF8(qvSkipSubsetPrefix(record.face_name));
  // A weight of zero means that the record gives none, so the regular one is asked for.
  request.weight = record.weight ? record.weight : 400;
  request.italic = record.italic != 0;
  const qvFontMatch match = qvFindFont(request);
  // The reference makes an empty entry for a new style. If the face doesn't load, the entry stays
  // null and the next request tries again.
  qvRef<qvFaceFont>& font = faces_[{match.file.native(), match.index, match.embolden, match.slant}];
  if (font) return font;
  std::shared_ptr<const qvFontFace> face = match.Face();
  if (face && match.embolden) face = face->Emboldened();
  if (face) {
    font = qvMakeRef<qvFaceFont>(
        face, qvFaceFont::Options{.slant = match.slant, .thickened = match.embolden});
  }
  return font;
}

qvRef<qvPDFFont> qvAppearanceFonts::Get(std::u16string_view key, int angle, int horizontal_scale) {
  // Angle and scale only keep the objects apart here; nothing applies them to the font.
  qvRef<qvPDFFont>& font = fonts_[{std::u16string(key), angle, horizontal_scale}];
  if (font) return font;
  const std::optional<qvFontRecord> record = qvParseFontKey(key);
  const qvRef<qvFaceFont> face = record ? GetFace(*record) : nullptr;
  if (!face) return nullptr;
  // Records count sizes in ten-thousandths: 120000 gives 12.
  font = face->AtSize(static_cast<float>(record->size) / 10'000);
  font->SetLines(record->underline, record->strike_out);
  return font;
}

std::vector<qvRef<qvPDFFont>> qvAppearanceFonts::GetFontsInUse() const {
  std::vector<qvRef<qvPDFFont>> fonts;
  for (const auto& [style, font] : faces_) {
    if (font) fonts.emplace_back(font);
  }
  return fonts;
}

std::vector<qvRef<qvPDFFont>> qvAppearanceFonts::FindAskedFor(std::u16string_view face_name) const {
  // Duplicates stay: two keys with this name in two sizes add two entries.
  std::vector<qvRef<qvPDFFont>> found;
  for (const auto& [request, font] : fonts_) {
    const std::optional<qvFontRecord> record = qvParseFontKey(std::get<0>(request));
    if (!font || !record) continue;
    if (record->face_name == face_name ||
        font->MatchesName(WideToUTF8(qvMakePSFontName(face_name))) ||
        font->MatchesName(WideToUTF8(face_name)))
      found.emplace_back(&font->GetRoot());
  }
  return found;
}

bool qvDescribesFont(std::u16string_view key, const qvPDFFont& font) {
  const auto given = qvParseFontKey(key);
  const auto own = qvParseFontKey(qvMakeFontKey(font));
  return given && own && given->face_name == own->face_name && qvStyleOf(*given) == qvStyleOf(*own);
}

std::size_t qvStyleOf(const qvFontRecord& font) {
  constexpr std::int32_t bold_from = 600;
  // Weight 700 with italics gives 1 + 2 = 3.
  return (font.weight >= bold_from ? 1 : 0) + (font.italic ? 2 : 0);
}

qvFontRecord qvDescribeFont(const qvPDFFont& font) {
  const qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  qvFontRecord record;
  if (descriptor && !descriptor->FontFamily.IsEmpty()) {
    record.face_name = descriptor->FontFamily.ToWide();
  } else {
    record.face_name = qvSkipSubsetPrefix(UTF8ToWide(font.GetBaseName()));
  }
  record.size = static_cast<std::int32_t>(std::lround(font.GetSize() * 10'000));
  // Of a font such as "CMBX10", only the program tells the weight.
  const bool is_bold = font.IsBold() || (font.GetFace() && font.GetFace()->IsBold());
  // Finer weights are lost: a key made here says 700 or 400.
  record.weight = is_bold ? 700 : 400;
  record.italic = font.IsItalic();
  record.underline = font.IsUnderlined();
  record.strike_out = font.IsStruckOut();
  return record;
}

std::u16string qvMakeFontKey(const qvPDFFont& font) {
  return qvMakeFontKey(qvDescribeFont(font));
}
