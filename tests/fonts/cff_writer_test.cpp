/*
 * Writes a small font with names and with CIDs as keys, each time without and with hints and
 * further values. It looks for those values in the bytes and then loads both programs, whose
 * outlines must agree.
 */
#include "fonts/writers/cff_writer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/fonts/font_face.h"

TEST(CFFWriter, KeepsWhatAFontSaysBesideItsOutlines) {
  qvPathBuilder path;
  path.AddRectangle({100, 0, 180, 700});
  path.AddRectangle({300, 0, 380, 700});
  const qvPathRef outline = path.Finish();
  const std::vector<qvCFFHints> hints = {{.level = {{680, 20}, {0, 20}}, .upright = {{100, 80}}},
                                         {.verb = 5, .upright = {{300, 80}}}};
  const qvCFFValues info = {.texts = {{"Notice", "(c) Somebody"}, {"FamilyName", "My Font(1)"}},
                            .numbers = {{"ItalicAngle", {0}}}};
  const qvCFFValues part = {
      .numbers = {{"BlueValues", {-10, 0, 700, 710}}, {"OtherBlues", {9, 1}}, {"StdHW", {20}}}};
  for (const auto keys : {qvCFFFont::Keys::Names, qvCFFFont::Keys::CIDs}) {
    std::vector<qvCFFGlyph> glyphs = {{},
                                      {.cid = 1, .name = "H", .outline = outline, .width = 480}};
    const auto plain =
        qvFontFace::FromMemory(std::make_shared<const Bytes>(qvWriteCFF({.keys = keys}, glyphs)));
    glyphs[1].hints = hints;
    const auto program = std::make_shared<const Bytes>(
        qvWriteCFF({.name = "F", .keys = keys, .info = info, .parts = {part}}, glyphs));
    const auto holds = [&](std::string_view bytes) {
      // A char may be signed, so it is cast before it is compared with the bytes of the program.
      return !std::ranges::search(*program, bytes, {}, {}, [](char c) {
                return static_cast<std::uint8_t>(c);
              }).empty();
    };
    using namespace std::literals;
    EXPECT_TRUE(holds("(c) Somebody") && holds("MyFont1"));
    // Blue values are stored as differences: -10, 0, 700, 710 become -10, 10, 700, 10. 1C leads a
    // number of two bytes, 1D one of four, and 06 is the operator behind them.
    EXPECT_TRUE(holds("\x1C\xFF\xF6\x1D\0\0\0\x0A\x1D\0\0\x02\xBC\x1D\0\0\0\x0A\x06"sv));
    // 0C 02 is the operator of ItalicAngle, which is left out because 0 is its default.
    EXPECT_FALSE(holds("\x0C\x02"sv));
    const auto face = qvFontFace::FromMemory(program);
    ASSERT_TRUE(face);
    EXPECT_EQ(face->Advance(1), 480);
    EXPECT_TRUE(std::ranges::equal(face->Outline(1)->Points(), plain->Outline(1)->Points()));
  }
}
