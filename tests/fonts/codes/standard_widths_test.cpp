/*
 * Compares the widths that qvStandardWidth gives with the advances of the faces that qvFindFont
 * finds for the same names. Glyph names link the two sides, and both widths are taken as parts of
 * an em. Other common names of such fonts are then checked against fixed widths.
 */
#include "fonts/codes/standard_widths.h"

#include <gtest/gtest.h>

#include <cmath>

#include "fonts/codes/glyph_names.h"

// The installed faces with these names have the same measures.
TEST(StandardWidths, AreThoseOfTheFacesThatStandIn) {
  for (const char* const name :
       {"Helvetica", "Helvetica-BoldOblique", "Times-Roman", "Times-Bold", "Times-Italic",
        "Times-BoldItalic", "Courier", "Symbol", "ZapfDingbats"}) {
    const qvFontRequest request{.family = name};
    const auto font = qvNameStandardFont(request);
    const auto face = qvFindFont(request).Face();
    ASSERT_TRUE(font && face) << name;
    const qvEncodingNames* const own = qvFindEncoding(name);
    for (const std::string_view glyph : own ? *own : *qvFindEncoding("WinAnsiEncoding")) {
      const std::u16string text = qvTextOfGlyphName(glyph);
      std::uint32_t number = face->GlyphOfName(glyph);
      // Some faces lack the name but have the character. Longer texts, such as those of ligatures,
      // can't be looked up by one unit.
      if (!number && text.size() == 1) number = face->GlyphOfCharacter(text[0]);
      if (!number) continue;
      constexpr double rounding = 0.002;
      // A missing width becomes -1, which no advance comes near.
      EXPECT_NEAR(qvStandardWidth(*font, glyph).value_or(-1),
                  face->Advance(number) / face->UnitsPerEm(), rounding)
          << name << ' ' << glyph;
    }
  }
  for (const auto& [name, width] : {std::pair{"ArialMT", 0.667f},
                                    {"Arial,Bold", 0.722f},
                                    {"TimesNewRomanPS-BoldItalicMT", 0.667f}})
    EXPECT_EQ(qvStandardWidth(qvNameStandardFont({.family = name}).value(), "uni0041"), width);
  EXPECT_FALSE(qvNameStandardFont({.family = "Verdana"}));
}
