// Fonts whose letters are bars for machines to read.
#include "fonts/writers/cff_writer.h"
#include "tests/export/docx/docx_file.h"

namespace {

// Edges are in the glyph's own units, of which an advance has 500. A case that names no bottom and
// top gets bars of one height.
struct Bar {
  float left;
  float width;
  float bottom = 0;
  float top = 800;
};

// With the glyphs A, B, ... that have these bars.
std::string MakeFontOfBars(const std::vector<std::vector<Bar>>& glyphs) {
  // Glyph 0 of a CFF font has to be .notdef. It also makes the size 1 before the first letter is
  // added.
  std::vector<qvCFFGlyph> drawn{{.name = ".notdef", .width = 500}};
  for (const std::vector<Bar>& bars : glyphs) {
    qvPathBuilder path;
    for (const Bar& bar : bars)
      path.AddRectangle({bar.left, bar.bottom, bar.left + bar.width, bar.top});
    // The size is read before the glyph goes in, so the first one gets 'A' + 1 - 1 = A and the
    // fourth one D.
    drawn.push_back({.name = std::string(1, static_cast<char>('A' + drawn.size() - 1)),
                     .outline = path.Finish(),
                     .width = 500});
  }
  const Bytes program = qvWriteCFF({.name = "Bars", .keys = qvCFFFont::Keys::Names}, drawn);
  return MakeStream({reinterpret_cast<const char*>(program.data()), program.size()},
                    "/Subtype/Type1C");
}

}  // namespace

TEST(DocxBarCodes, AreDrawnWhereNoOtherFaceHasThem) {
  const struct {
    const char* what;
    std::vector<std::vector<Bar>> glyphs;
    // If true, the letters must be gone from the text and one shape must stand for all of them; if
    // false, the text stays and there is no shape.
    bool is_code;
  } cases[] = {
      {"several bars", {{{0, 50}, {100, 100}, {300, 50}}, {{0, 100}, {200, 50}, {350, 50}}}, true},
      {"a bar each", {{{0, 60}}, {{0, 120}}, {{0, 180}}}, true},
      {"a first glyph without bars",
       {{{0, 400}}, {{0, 50}, {300, 100}}, {{0, 100}, {300, 50}}, {{0, 150}, {300, 50}}},
       true},
      {"those of the post",
       {{{0, 60}}, {{0, 60, 300}}, {{0, 60, 0, 500}}, {{0, 60, 300, 500}}},
       true},
      {"I and l", {{{50, 90}}, {{50, 80}}}, false},
      {"I, l and an upright rule", {{{50, 90}}, {{50, 80}}, {{50, 60, -200, 850}}}, false},
  };
  for (const auto& row : cases) {
    // The two strings at the end become objects 10 and 11, which the resources and FontFile3 refer
    // to by number, so their order matters. ABBA draws just A and B; the other glyphs are there as
    // part of the font.
    const auto document = MakeSamplePdf(
        {{ShowText(72, 100, "ABBA", "/X 30") + ShowProse(200),
          "/Resources<</Font<</F 3 0 R/X 10 0 R>>>>"}},
        "",
        {"<</Type/Font/Subtype/Type1/BaseFont/AAAAAA+Bars/FirstChar 65/LastChar 67"
         "/Widths[500 500 500]/FontDescriptor<</Type/FontDescriptor/FontName/AAAAAA+Bars/Flags 4"
         "/FontFile3 11 0 R>>>>",
         MakeFontOfBars(row.glyphs)});
    const std::string body = DocxFile(*document).Body();
    EXPECT_EQ(body.find("ABBA") == body.npos, row.is_code) << row.what;
    EXPECT_EQ(CountOf(body, "<v:shape "), row.is_code ? 1 : 0) << row.what;
  }
}

// Type 3 fonts draw their glyphs, in whatever way.
TEST(DocxBarCodes, AreDrawnByProceduresAsWell) {
  // The second glyph has the bars of the first as strokes: width 100 around x = 50 covers 0 to
  // 100, width 50 around 225 covers 200 to 250. The masks have one byte for each row, so two equal
  // rows make bars and two different ones don't.
  const struct {
    std::string_view glyph;
    bool is_code;
  } cases[] = {
      {"0 0 100 700 re 200 0 50 700 re 300 0 100 700 re f", true},
      {"100 w 50 0 m 50 700 l S 50 w 225 0 m 225 700 l S 100 w 350 0 m 350 700 l S", true},
      {"400 0 0 700 0 0 cm BI/W 8/H 2/IM true/BPC 1/D[1 0] ID \xCB\xCB EI", true},
      {"400 0 0 700 0 0 cm BI/W 8/H 2/IM true/BPC 1/D[1 0] ID \xCB\xFF EI", false},
      {"0 0 100 700 re 300 0 100 700 re f 0 300 m 400 300 l 400 400 l 200 450 l 0 400 l f", false},
  };
  for (const auto& [glyph, is_code] : cases) {
    const auto document = MakeSamplePdf(
        {{ShowText(72, 100, "AAAA", "/X 30") + ShowProse(200),
          "/Resources<</Font<</F 3 0 R/X 10 0 R>>>>"}},
        "",
        {"<</Type/Font/Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[0 0 500 700]"
         "/FirstChar 65/LastChar 65/Widths[500]/Encoding<</Differences[65/A]>>"
         "/CharProcs<</A 11 0 R>>>>",
         MakeStream("500 0 0 0 400 700 d1 " + std::string(glyph))});
    const std::string body = DocxFile(*document).Body();
    EXPECT_EQ(body.find("AAAA") == body.npos, is_code) << glyph;
  }
}
