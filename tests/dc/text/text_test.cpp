// Lines of text: how long they are, and where they land on a screen.
#include <gtest/gtest.h>

#include <cmath>

#include "dc/drawing_owner.h"
#include "dc/screen/windows_dc.h"
#include "dc/text/text_line.h"

namespace {

// Latin text in a face of the machine.
class PlainFont : public qvPDFFont {
 public:
  explicit PlainFont(float size, bool underlined = false) : size_(size), underlined_(underlined) {}

  // Gives one code per character: the glyph number, its advance in ems and whether it is a space,
  // for word spacing.
  std::vector<Code> ReadCodes(const qvString& text) const override {
    std::vector<Code> codes;
    for (int i = 0; i < text.GetLength(); ++i) {
      const std::uint32_t glyph = face_->GlyphOfCharacter(text.GetAt(i));
      codes.push_back({glyph, static_cast<float>(face_->Advance(glyph) / face_->UnitsPerEm()),
                       text.GetAt(i) == ' '});
    }
    return codes;
  }
  void LayoutGlyphRun(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                      std::span<const Code> codes,
                      std::span<const qvPointF> places) const override {
    std::vector<qvPlacedGlyph> glyphs;
    // codes and places go in pairs, so places must be at least as long.
    for (std::size_t i = 0; i < codes.size(); ++i) {
      glyphs.push_back({codes[i].code, places[i].x, places[i].y});
    }
    target.DrawGlyphs(face_, em_to_page, glyphs);
  }
  float GetSize() const override { return size_; }
  float GetAscent() const override { return 0.9f; }
  float GetDescent() const override { return 0.3f; }
  bool IsUnderlined() const override { return underlined_; }

 private:
  std::shared_ptr<const qvFontFace> face_ =
      qvFontFace::FromFile("/usr/share/fonts/truetype/liberation/LiberationMono-Regular.ttf");
  float size_;
  bool underlined_;
};

// The box around all ink, in pixels.
qvRect Ink(const qvCanvas& canvas) {
  qvRect box;
  for (int y = 0; y < canvas.Height(); ++y) {
    for (int x = 0; x < canvas.Width(); ++x) {
      // Only alpha over 100 of 255 counts, which leaves out faint edges. So the canvas must start
      // clear: on a white one the box would be everything.
      if (canvas.Row(y)[x] >> 24 > 100) box = box.United({x, y, x + 1, y + 1});
    }
  }
  return box;
}

}  // namespace

TEST(TextLine, SpacingsAddUpAsDocumentsMeanThem) {
  // Every character is 0.6 em wide: 120 twips at 10 points.
  const PlainFont font(10);
  const qvString text = qvString::FromBytes("ab cd");
  const float pairs[] = {0, 0.5f, 0, -0.25f};
  struct Case {
    const char* name;
    qvTextRun run;
    float width;
  };
  // Spacing of 100 adds 10 twips here. It follows each of the 5 characters, the last too: 600 + 5
  // * 10 = 650; the only space gives 600 + 10 = 610. Adjustments are in ems: (0.5 - 0.25) * 200 =
  // 50. The stretch takes in the spacing as well: 650 / 2 = 325.
  const Case cases[] = {
      {"plain", {.text = &text}, 600},
      {"characters", {.text = &text, .character_spacing = 100}, 650},
      {"words", {.text = &text, .word_spacing = 100}, 610},
      {"adjusted", {.text = &text, .adjustments = pairs}, 650},
      {"stretched", {.text = &text, .horizontal_scale = 50, .character_spacing = 100}, 325},
  };
  for (const Case& c : cases) {
    EXPECT_NEAR(qvTextLine(font, c.run).Width(), c.width, 0.5) << c.name;
  }
}

TEST(TextLine, LandsWhereItIsPlaced) {
  const auto font = qvMakeRef<PlainFont>(50.0f);
  const qvString text = qvString::FromBytes("H");  // 30 wide, a cap 33 high, baseline 45 below y
  struct Case {
    const char* name;
    qvTextRun run;
    qvRect ink;
  };
  // The turn and the mirroring go about the start of the baseline, pixel (100, 95), as y is the
  // top of the line and the ascent is 0.9 * 50 = 45. Turned, the 33 of the cap lie left of it, 67
  // to 100; mirrored, 102 to 128 becomes 72 to 98.
  const Case cases[] = {
      {"plain", {.x = 2000, .y = 1000, .text = &text}, {102, 62, 128, 95}},
      {"a quarter up", {.x = 2000, .y = 1000, .text = &text, .angle = 900}, {67, 67, 100, 93}},
      {"mirrored",
       {.x = 2000, .y = 1000, .text = &text, .shape = {-1, 0, 0, 1, 0, 0}},
       {72, 62, 98, 95}},
      {"narrow", {.x = 2000, .y = 1000, .text = &text, .horizontal_scale = 50}, {101, 62, 114, 95}},
  };
  for (const Case& c : cases) {
    qvCanvas canvas(200, 200);
    canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
    qvGdiplusDC dc(canvas);
    dc.SelectFont(font.get());
    // The result is x plus the length along the line, even if the text is turned or mirrored.
    EXPECT_NEAR(dc.DrawText(c.run), 2000 + 600 * c.run.horizontal_scale / 100, 1);
    const qvRect ink = Ink(canvas);
    SCOPED_TRACE(c.name);
    EXPECT_NEAR(ink.left, c.ink.left, 2);
    EXPECT_NEAR(ink.top, c.ink.top, 2);
    EXPECT_NEAR(ink.right, c.ink.right, 2);
    EXPECT_NEAR(ink.bottom, c.ink.bottom, 2);
  }
}

TEST(TextLine, ModesReverseOrderAndRules) {
  qvCanvas canvas(200, 100);
  canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
  qvGdiplusDC dc(canvas);
  const auto font = qvMakeRef<PlainFont>(50.0f, true);
  // Three blanks make the line lopsided: four characters of 30 pixels from 10 to 130, with the i
  // in the first place or, reversed, in the last, 100 to 130.
  const qvString text = qvString::FromBytes("i   ");
  dc.SelectFont(font.get());
  dc.SetTextRenderMode(TextRenderMode::Invisible);
  // Invisible text still moves the position on by 4 * 600 twips.
  EXPECT_NEAR(dc.DrawText({.x = 200, .y = 0, .text = &text}), 200 + 2400, 1);
  EXPECT_TRUE(Ink(canvas).IsEmpty());

  dc.SetTextRenderMode(TextRenderMode::Fill);
  dc.reverse_text = true;
  dc.DrawText({.x = 200, .y = 0, .text = &text});
  const qvRect ink = Ink(canvas);
  EXPECT_EQ(canvas.Row(35)[25] >> 24, 0u);     // where the i would stand
  EXPECT_EQ(canvas.Row(35)[116] >> 24, 255u);  // where it stands now
  EXPECT_NEAR(ink.left, 10, 1);                // the line below the text goes all along
  EXPECT_NEAR(ink.right, 130, 1);
  EXPECT_NEAR(ink.bottom, 55, 2);

  // Without a font nothing is measured, and x comes back unchanged.
  dc.SelectFont(nullptr);
  EXPECT_EQ(dc.DrawText({.x = 200, .y = 0, .text = &text}), 200);
}

TEST(TextLine, GlyphProceduresDrawThroughTheOwner) {
  struct Owner : IqvDrawingOwner {
    qvPDFDocument* GetPdfDocument() const override { return nullptr; }
    int GetPageHeight() const override { return 0; }
    bool InterpretContent(qvDC& dc, qvPDFCoreObject&, qvPDFCoreObject*,
                          const qvMatrix& matrix) override {
      // The unit square becomes 10 by 10 pixels: x from 5 to 15, and y from 30 up to 20 because of
      // the negative height.
      const qvRectF box = matrix.BoundsOf({0, 0, 1, 1});
      // Only the pen is set here; the text colour has to be the brush already when the owner is
      // called.
      dc.SelectPen(qvPen::None());
      dc.DrawRectangle(box);
      return true;
    }
  } owner;
  qvCanvas canvas(40, 40);
  qvGdiplusDC dc(canvas);
  dc.SetOwner(&owner);
  dc.SetTextColor(qvRGB(255, 0, 0));
  const auto content = qvMakeRef<qvPDFCoreObject>();
  dc.DrawGlyphProcedure(*content, nullptr, {10, 0, 0, -10, 5, 30});
  EXPECT_EQ(canvas.Row(25)[10], 0xFFFF0000);
  EXPECT_EQ(Ink(canvas), (qvRect{5, 20, 15, 30}));
}
