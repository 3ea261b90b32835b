#include "fonts/similar_family.h"

#include "core/text/font_names.h"
#include "fonts/font.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

namespace {

// How much of a level line at that height (em) runs through the figure, in hundredths of an em.
int InkAtHeight(const qvPath& figure, float em, float height) {
  int ink = 0;
  for (int step = -20; step < 100; ++step)
    ink += figure.Contains({static_cast<float>(step) * em / 100, height * em}, FillRule::Winding);
  return ink;
}

bool StandsOnFeet(const qvPath& figure, float em) {
  return 2 * InkAtHeight(figure, em, 0.01f) > 3 * InkAtHeight(figure, em, 0.18f);
}

// Many producers leave the flags of a font unset, but its stems tell: they stand on feet.
bool ShowsSerifs(const qvPDFFont& font) {
  const auto& face = font.GetFace();
  for (const char16_t letter : std::u16string_view(face ? u"nhrmfTHPFil" : u"")) {
    const std::optional<char16_t> code = font.FindShownCode(letter);
    if (!code) continue;
    const qvPathRef figure = face->Outline(font.GetGlyphIndex(*code));
    return StandsOnFeet(*figure, static_cast<float>(face->UnitsPerEm()));
  }
  return false;
}

bool ShowsFixedPitch(const qvPDFFont& font) {
  const auto advance_of_any = [&](std::u16string_view letters) {
    for (const char16_t letter : letters) {
      if (const auto code = font.FindShownCode(letter)) return font.GetAdvance(*code);
    }
    return 0.0f;
  };
  const float narrow = advance_of_any(u"iltr.");
  return narrow > 0 && narrow == advance_of_any(u"mwneao");
}

}  // namespace

bool qvShowsSerifs(const qvFontFace& face) {
  const std::uint32_t letter = face.GlyphOfCharacter('H');
  return letter && StandsOnFeet(*face.Outline(letter), static_cast<float>(face.UnitsPerEm()));
}

std::u16string qvFindSimilarFamily(const qvPDFFont& font, std::u16string wanted) {
  qvFontRequest request{.family = WideToUTF8(qvSkipSubsetPrefix(wanted))};
  if (qvFindFont(request).exact) return wanted;
  const qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const auto has = [&](qvPDFFontDescriptor::Flag flag) {
    return descriptor && descriptor->Has(flag);
  };
  request.fixed_pitch = has(qvPDFFontDescriptor::FixedPitch) || ShowsFixedPitch(font);
  request.serif = has(qvPDFFontDescriptor::Serif) || ShowsSerifs(font);
  const std::string family = qvFindFont(request).family;
  return family.empty() ? wanted : UTF8ToWide(family);
}
