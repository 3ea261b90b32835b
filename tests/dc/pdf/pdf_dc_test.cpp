// What the PDF device writes, and how independent programs draw it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "colorspace/images/image.h"
#include "dc/drawing_owner.h"
#include "dc/pdf/gradient.h"
#include "dc/pdf/pdf_dc.h"
#include "dc/screen/windows_dc.h"
#include "fonts/face_font.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/stream_wrapper.h"
#include "tests/dc/test_page.h"
#include "tests/support/files.h"
#include "tests/support/pdf_classes.h"
#include "tests/support/picture_rows.h"
#include "tests/support/readers.h"

namespace {

// Both devices of the comparison get this owner, so they work with the same page height.
struct Owner : IqvDrawingOwner {
  qvPDFDocument* GetPdfDocument() const override { return nullptr; }
  int GetPageHeight() const override { return test_page.bottom; }
};

// A document of one page, with a device that writes its content.
struct Paper {
  explicit Paper(const qvRect& page = test_page) {
    // The page has to exist before its format can be set, and the device needs its height to turn
    // y around, as PDF counts upwards from the bottom.
    document.SetPageCount(1);
    document.SetCurrentPageIndex(0);
    document.GetPagePtr(0)->GetPageFormat().Width = page.right;
    document.GetPagePtr(0)->GetPageFormat().Length = page.bottom;
    dc = std::make_unique<qvPdfDC>(stream, page.bottom, document);
  }
  std::string Content() {
    // Rewinding first lets the content be read again, as a test does after saving.
    stream.Rewind(StreamAccess::Read);
    const auto bytes = stream.GetStream().ReadAll(1 << 30);
    return {bytes.begin(), bytes.end()};
  }
  void Save(const std::filesystem::path& file) {
    // Ending the page closes the clips, groups and texts that are still open. It must come before
    // the content is read, or the page would end in the middle of them.
    dc->EndPage();
    const std::string content = Content();
    document.GetPagePtr(0)->SetContent({content.begin(), content.end()});
    EXPECT_TRUE(document.Save(file));
    ExpectSoundPDF(file);
  }

  // The device works on the document and the stream. It is declared last so that it is destroyed
  // first.
  qvPDFDocument document{PageClasses()};
  StreamWrapper stream;
  std::unique_ptr<qvPdfDC> dc;
};

template <class T>
qvFill Brush(T* brush) {
  // Adopt takes over the reference that comes with new. It is given up at the end of this
  // function, after which the fill keeps the brush alive.
  const auto owner = qvRef<IqvFill>::Adopt(brush);
  return qvFill::Brush(owner.get());
}

qvRef<qvPDFFont> StandardFont(const char* name, float size) {
  const auto font = qvMakeRef<qvPDFFont>();
  EXPECT_TRUE(font->ReadText("<</Type/Font/Subtype/Type1/BaseFont/" + std::string(name) +
                             "/Encoding/WinAnsiEncoding>>"));
  return font->AtSize(size);
}

// Text in fonts of the document, which the test page does without.
void DrawTexts(qvDC& dc, float top) {
  const qvRef<qvPDFFont> font = StandardFont("Times-Bold", 20);
  const auto underlined = font->AtSize(14);
  underlined->SetLines(true, true);
  const qvString text = qvString::FromBytes("To be (and so on)");
  // There are fewer adjustments than characters; the text goes on without them.
  const float pairs[] = {0, 0.3f, 0, 0, -0.1f};
  dc.SetTextColor(qvRGB(150, 60, 20));
  dc.SelectFont(font.get());
  dc.DrawText({.x = 500, .y = top, .text = &text, .adjustments = pairs});
  dc.DrawText({.x = 500,
               .y = top + 450,
               .text = &text,
               .horizontal_scale = 110,
               .character_spacing = 200,
               .word_spacing = 400});
  dc.SelectFont(underlined.get());
  dc.DrawText({.x = 500, .y = top + 1000, .text = &text, .angle = 60});
  dc.SelectFont(font->AtSize(50).get());
  dc.SelectPen(qvPen(30, qvRGB(20, 60, 150)));
  const qvString letter = qvString::FromBytes("Q");
  // The letters stand in two rows of four: mode 5 is at 4000 + 900 across and 800 below the top.
  // In PDF, modes 4 to 7 also add their letters to the clip, and these make up the second row.
  for (int mode = 0; mode < 8; ++mode) {
    dc.SetTextRenderMode(static_cast<TextRenderMode>(mode));
    dc.DrawText({.x = 4000 + static_cast<float>(mode % 4) * 900,
                 .y = top + static_cast<float>(mode / 4) * 800,
                 .text = &letter});
  }
  dc.SetTextRenderMode(TextRenderMode::Fill);
  // A clip can be narrowed but not widened, so the state is saved before the letters become the
  // clip and restored once the rectangle is drawn.
  dc.SaveState();
  dc.ApplyTextClip();
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(qvRGB(90, 200, 90)));
  // The rectangle covers the second row, but its green shows just inside the letters collected
  // there.
  dc.DrawRectangle({4000, top + 800, 7900, top + 1200});
  dc.RestoreState();
}

// Gradients that have no pattern of their own in a document.
void DrawGradients(qvDC& dc, float top) {
  dc.SelectPen(qvPen::None());
  qvGradient gradient;
  gradient.start = {3200, top};
  // The gradient is much shorter than the rectangle, so it has to be reflected on both sides. Its
  // first stop is at 0.2, which leaves a stretch of plain colour before it.
  gradient.end = {3500, top + 200};
  gradient.stops = {{0.2f, qvRGB(20, 90, 200)}, {1, qvRGB(250, 230, 90)}};
  gradient.spread = qvGradient::Spread::Reflect;
  dc.SelectBrush(Brush(new TestGradient(gradient)));
  dc.DrawRectangle({3000, top, 4200, top + 900});
  gradient.kind = qvGradient::Kind::Radial;
  gradient.start = gradient.end = {5000, top + 450};
  // The radius of 200 is smaller than the ellipse, 600 by 450 from its centre, so the rings are
  // reflected as well.
  gradient.end_radius = 200;
  dc.SelectBrush(Brush(new TestGradient(gradient)));
  dc.DrawEllipse({4400, top, 5600, top + 900});
  // Starting afresh drops the reflection, the radius and the kind of the gradient before.
  gradient = {};
  gradient.start.x = 5800;
  gradient.end.x = 7000;
  gradient.stops = {{0, qvRGB(200, 20, 20) | 0x20000000}, {1, qvRGB(20, 20, 200)}};
  gradient.linear_light = true;
  dc.SelectBrush(Brush(new TestGradient(gradient)));
  dc.DrawEllipse({5800, top, 7000, top + 900});
}

void DrawAll(qvDC& dc) {
  // Blending asks for what is below, and paper is not part of a page.
  dc.SelectPen(qvPen::None());
  dc.SelectBrush(qvFill::Solid(qvRGB(255, 255, 255)));
  dc.DrawRectangle({0, 0, 8400, 11900});
  // Everything is drawn by the same calls on both devices, so a difference in the pictures comes
  // from the devices or the readers.
  DrawTestPage(dc);
  DrawTexts(dc, 8000);
  DrawGradients(dc, 9700);
}

}  // namespace

TEST(PdfDC, OthersDrawItLikeTheScreen) {
  const TemporaryFolder folder;
  Owner owner;
  Paper paper;
  paper.dc->SetOwner(&owner);
  DrawAll(*paper.dc);
  const auto file = folder / "page.pdf";
  paper.Save(file);

  constexpr int dots = 108;
  // There are 1440 twips to an inch, so a dot is about 13 twips wide.
  constexpr double scale = dots / 1440.0;
  qvCanvas canvas(static_cast<int>(std::lround(test_page.right * scale)),
                  static_cast<int>(std::lround(test_page.bottom * scale)), 0xFFFFFFFF);
  canvas.SetMatrix(qvMatrix::Scale(scale, scale));
  {
    // The device is gone before the canvas is read below, so nothing it does at its end can be
    // missed.
    qvGdiplusDC screen(canvas);
    screen.SetOwner(&owner);
    DrawAll(screen);
  }
  const PagePicture own = PagePicture::Of(canvas);
  std::vector<PagePicture> others;
  for (const Reader reader : all_readers) {
    others.push_back(DrawWith(reader, file, {.dots_per_inch = dots}));
    // The pixels are compared by position, which makes sense for pictures of equal size alone.
    ASSERT_EQ(others.back().width, own.width);
    ASSERT_EQ(others.back().height, own.height);
  }
  // Each of them has its own view of edges and of some blend modes. Where both see something else
  // than the screen shows, and more than the edge of something, the page is wrong.
  constexpr int tolerance = 24;
  std::vector<bool> differs;
  int areas = 0;
  for (int y = 0; y < own.height; ++y) {
    for (int x = 0; x < own.width; ++x) {
      const std::size_t i = differs.size();
      const auto width = static_cast<std::size_t>(own.width);
      // The results are added row by row, so the pixel to the left is at i - 1 and the one above
      // at i - width, both already known. A single reader that agrees with the screen is enough to
      // clear a pixel.
      differs.push_back(std::ranges::all_of(others, [&](const PagePicture& other) {
        return DistanceToRange(own, other, x, y) > tolerance;
      }));
      // A square of two by two differing pixels counts as an area. Thin lines of differences, as
      // edges leave them, never fill such a square. The first row and column have no neighbours on
      // one side and are left out.
      areas += x > 0 && y > 0 && differs[i] && differs[i - 1] && differs[i - width] &&
               differs[i - width - 1];
    }
  }
  EXPECT_EQ(areas, 0);
}

// Of everything that is selected, a drawing writes what it needs and what is new.
TEST(PdfDC, WritesWhatADrawingNeeds) {
  struct Case {
    const char* name;
    std::function<void(qvDC&)> draw;
    const char* content;
  };
  // In points this is 10 by 5. The page is 1000 twips high, which is 50 points, and y is turned
  // around: hence "0 50 10 -5 re".
  const qvRectF box{0, 0, 200, 100};
  const auto square = [](const qvRectF& rect) { return qvClip::Rectangle(nullptr, rect); };
  const Case cases[] = {
      {"defaults", [&](qvDC& dc) { dc.DrawRectangle(box); }, "0 50 10 -5 re\nB\n"},
      {"nothing to draw",
       [&](qvDC& dc) {
         // With neither pen nor fill there is nothing to show, so the clip isn't written either.
         dc.SelectPen(qvPen::None());
         dc.SelectBrush(qvFill::None());
         dc.SetClipPath(square(box));
         dc.DrawRectangle(box);
       },
       ""},
      {"a wider pen, then the same one",
       [&](qvDC& dc) {
         dc.SelectPen(qvPen(40, 0));
         dc.DrawLine(0, 0, 20, 1000);
         dc.SaveState();
         // Nothing is drawn with this pen, so it never reaches the content. The first width is
         // still in force for the second line, which needs no "w" of its own.
         dc.SelectPen(qvPen(60, 0));
         dc.RestoreState();
         dc.DrawLine(0, 0, 20, 1000);
       },
       "2 w\n0 50 m\n1 0 l\nS\n0 50 m\n1 0 l\nS\n"},
      {"dashes of both kinds",
       [&](qvDC& dc) {
         qvPen pen(20, 0, qvPen::Dashed);
         // Three widths of 20 twips, times 2, are 120 twips or 6 points. The zero dashes that
         // follow have to write "[]", or the old pattern would stay in force.
         pen.SetDashScale(2);
         dc.SelectPen(pen);
         dc.DrawLine(0, 0, 20, 0);
         pen.SetDashArray(std::vector<float>{0, 0});
         dc.SelectPen(pen);
         dc.DrawLine(0, 0, 20, 0);
       },
       "[6 2]0 d\n0 50 m\n1 50 l\nS\n[]0 d\n0 50 m\n1 50 l\nS\n"},
      {"clips go back as far as they must",
       [&](qvDC& dc) {
         dc.SelectPen(qvPen::None());
         const qvClipRef outer = square({0, 0, 400, 400});
         // The first inner clip lies within the outer one and is written alone. Going back to the
         // outer one takes a "Q" and a new "q". The second inner clip is then nested in the outer
         // one, which stays open.
         for (const float right : {100.0f, 200.0f}) {
           dc.SetClipPath(qvClip::Rectangle(outer, {0, 0, right, 100}));
           dc.DrawRectangle(box);
           dc.SetClipPath(outer);
           dc.DrawRectangle(box);
         }
         // A new object with the same rectangle is recognised as the clip in force, so nothing is
         // written for it.
         dc.SetClipPath(square({0, 0, 400, 400}));
         dc.DrawRectangle(box);
       },
       "q\n0 50 5 -5 re\nW n\n0 50 10 -5 re\nf\nQ\n"
       "q\n0 50 20 -20 re\nW n\n0 50 10 -5 re\nf\n"
       "q\n0 50 10 -5 re\nW n\n0 50 10 -5 re\nf\nQ\n0 50 10 -5 re\nf\n0 50 10 -5 re\nf\nQ\n"},
      {"colours of the document",
       [&](qvDC& dc) {
         const auto ink = std::make_shared<qvDocumentColor>();
         ink->space =
             qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceCMYK));
         ink->components = {0, 1, 0.5f, 0};
         // While these colours are set, the components go into the content in place of the brush's
         // RGB. Without them the brush counts again: 128 / 255 = 0.502.
         dc.SetColors(ink, nullptr);
         dc.SelectPen(qvPen::None());
         dc.SelectBrush(qvFill::Solid(qvRGB(255, 0, 128)));
         dc.DrawRectangle(box);
         dc.SetColors(nullptr, nullptr);
         dc.DrawRectangle(box);
       },
       "0 1 0.5 0 k\n0 50 10 -5 re\nf\n1 0 0.502 rg\n0 50 10 -5 re\nf\n"},
      {"text objects end before marked content",
       [&](qvDC& dc) {
         const qvString text = qvString::FromBytes("a(b");
         const auto font = StandardFont("Courier", 10.25f);
         dc.SelectFont(font.get());
         dc.BeginMarkedContent("P", "<</MCID 0>>");
         dc.DrawText({.text = &text});
         // The second text is 200 twips lower, which is 10 points and gives "0 -10 Td". The font
         // is the same and isn't selected again.
         dc.DrawText({.y = 200, .text = &text});
         // Text objects and marked content have to be properly nested in PDF, so "ET" must be
         // written before "EMC".
         dc.EndMarkedContent();
       },
       "/P <</MCID 0>> BDC\nBT\n/F1 10.25 Tf\n0 40.437 Td\n(a\\(b)Tj\n0 -10 Td\n(a\\(b)Tj\nET\n"
       "EMC\n"},
  };
  for (const Case& c : cases) {
    // A new page for each case keeps pens, clips and resource names of one from changing what
    // another writes.
    Paper paper({0, 0, 1000, 1000});
    c.draw(*paper.dc);
    paper.dc->EndPage();
    EXPECT_EQ(paper.Content(), c.content) << c.name;
  }
}

// Of 200 gradients that all come twice, and repeat 100 times within what they fill.
TEST(PdfDC, EqualGradientsAreWrittenOnce) {
  // Without a document the device puts its resources into this map, where they can be counted.
  qvResourceMap names;
  StreamWrapper stream;
  qvPdfDC dc(stream, 0, names);
  qvGradient gradient;
  gradient.end = {100, 0};
  gradient.spread = qvGradient::Spread::Repeat;
  for (int i = 0; i < 400; ++i) {
    gradient.stops = {{0, qvRGB(i % 200, 0, 0)}, {1, qvRGB(0, 0, 255)}};
    // Each turn makes a new brush object, so the second 200 can be matched by their content alone.
    dc.SelectBrush(Brush(new TestGradient(gradient)));
    dc.DrawRectangle({0, 0, 10000, 100});
  }
  EXPECT_EQ(names.GetLinks().size(), 200U);
  const auto* const pattern = dynamic_cast<qvPDFPattern*>(names.GetLinks().begin()->second.Get());
  ASSERT_TRUE(pattern);
  // The pattern has one function made of 100 parts, one for each 100 of the 10,000 to be filled.
  // The first and the last being equal shows that the parts are shared.
  const qvPDFFunction& repeats = *pattern->Shading.Get()->Function[0];
  ASSERT_EQ(repeats.Functions.GetCount(), 100U);
  EXPECT_EQ(repeats.Functions[0], repeats.Functions[99]);
}

TEST(PdfDC, CountlessStopsAreThinnedWhereTheyRepeat) {
  qvGradient gradient;
  gradient.end = {100, 0};
  gradient.spread = qvGradient::Spread::Reflect;
  for (int i = 0; i <= 50'000; ++i)
    gradient.stops.push_back({static_cast<float>(i) / 50'000, qvRGB(i / 200, 0, 0)});
  // Reflected 100 times, the 50,001 stops would become five million.
  const qvGradient repeated = qvRepeatGradient(gradient, {0, 0, 10'000, 100});
  EXPECT_LE(repeated.stops.size(), 100'000U);
  EXPECT_EQ(repeated.stops.front().color, 0U);
  // A limit of 100,000 leaves 1,000 stops for each of the 100 stretches, so this is the end of the
  // first one: 50,000 / 200 = 250. An even number of stretches ends where it began, at black.
  EXPECT_EQ(repeated.stops[999].color, qvRGB(250, 0, 0));
  EXPECT_EQ(repeated.stops.back().color, 0U);
}

TEST(PdfDC, PicturesAreStoredAsAsked) {
  using enum qvPictureRows::Format;
  // The values look random, so they don't shrink to almost nothing, yet are the same in every run.
  const auto noise = [](int x, int y) {
    return std::uint32_t(x * 7919 + y * 104729) * 2654435761u;
  };
  // Full alpha keeps the picture free of transparency, which would be a matter of its own.
  const auto opaque = [&](int x, int y) { return noise(x, y) | 0xFF000000; };
  // The top bit is taken because the multiplication mixes the high bits best.
  const auto bit = [&](int x, int y) { return noise(x, y) >> 31; };
  struct Case {
    TestRows rows;
    int compression;
    const char* filter;  // null: stands in the content
  };
  // The 10 by 10 picture is small enough to stand in the content; the larger ones become objects,
  // whose filter follows from the compression asked for.
  Case cases[] = {
      {{BGRA, 10, 10, opaque}, 0, nullptr},        {{BGRA, 100, 100, opaque}, 0, "FlateDecode"},
      {{BGRA, 100, 100, opaque}, 75, "DCTDecode"}, {{Bits, 200, 200, bit}, 10, "CCITTFaxDecode"},
      {{Bits, 200, 200, bit}, 13, "JBIG2Decode"},
  };
  Bytes jpeg;
  const auto draw = [](qvDC& dc, qvDrawnImage& image) {
    image.placement = qvMatrix::Scale(1000, 1000);
    dc.DrawImage(image);
  };
  for (Case& c : cases) {
    // On a new page the first picture object is called "Im1" each time. A picture within the
    // content leaves that name unused, and the search gives null.
    Paper paper;
    qvDrawnImage drawn;
    drawn.rows = std::make_shared<TestRows>(c.rows);
    drawn.compression = c.compression;
    draw(*paper.dc, drawn);
    auto* const image =
        dynamic_cast<qvPDFImage*>(paper.document.FindResource("Im1", ResourceType::XObject));
    ASSERT_EQ(image != nullptr, c.filter != nullptr) << c.compression;
    if (!image) continue;
    EXPECT_TRUE(image->GetBody().GetFilter().IsName(c.filter)) << c.filter;
    // The data is kept for the second half of the test, which passes it on unchanged.
    if (c.compression == 75) jpeg = *image->GetBody().GetEncodedData();
  }

  // JPEG data goes as it is; its own header says what it holds.
  Paper paper;
  ASSERT_TRUE(paper.dc->CanPassThroughImage(qvEncodedPicture::Code::JpegHigh));
  qvDrawnImage drawn;
  // No rows are given here, so the width of 100 checked below can come from the JPEG data alone.
  drawn.encoded.code = qvEncodedPicture::Code::JpegHigh;
  drawn.encoded.data = std::make_shared<const Bytes>(jpeg);
  draw(*paper.dc, drawn);
  auto* const image =
      dynamic_cast<qvPDFImage*>(paper.document.FindResource("Im1", ResourceType::XObject));
  ASSERT_TRUE(image);
  EXPECT_EQ(image->GetBody().GetEncodedData(), jpeg);
  EXPECT_EQ(image->Width, 100);
}

// What a hostile page asks for must not take the rest of it along.
TEST(PdfDC, GoesOnAfterWhatCantBeDrawn) {
  const TemporaryFolder folder;
  Paper paper;
  qvDC& dc = *paper.dc;
  dc.SelectPen(qvPen::None());
  qvClipRef clip;
  for (int i = 0; i < 100'000; ++i) {
    dc.SaveState();
    // Every thousandth state narrows the clip further, by turns with a rectangle and a hole, which
    // nests 100 clips.
    if (i % 1000 == 0) {
      clip =
          i % 2000 ? qvClip::Hole(clip, {0, 0, 10, 10}) : qvClip::Rectangle(clip, {0, 0, 500, 500});
      dc.SetClipPath(clip);
      dc.DrawRectangle({0, 0, 100, 100});
    }
  }
  // A path without any points encloses nothing, so whatever is drawn under this clip is invisible.
  dc.SetClipPath(qvClip::Path(clip, qvPathBuilder().Finish(), FillRule::Winding));
  dc.DrawRectangle({0, 0, 100, 100});
  TestTiles* pattern = nullptr;
  // The tile is filled with the pattern it belongs to, and drawing it must still come to an end.
  // The variable is captured by reference because it gets its value after the lambda has been
  // made.
  pattern = new TestTiles({{0, 0, 100, 100}, {100, 100}, {}}, [&](qvDC& cell) {
    cell.SelectBrush(qvFill::Brush(pattern));
    cell.DrawRectangle({0, 0, 50, 50});
  });
  dc.SelectBrush(Brush(pattern));
  dc.DrawRectangle({0, 0, 100, 100});
  // The loop ends at the first false, when the 100,000 saved states are used up and the clips are
  // gone with them.
  while (dc.RestoreState()) {
  }
  qvDrawnImage flat;
  // A matrix of zeros has no inverse and gives the picture no area.
  flat.placement = {0, 0, 0, 0, 0, 0};
  dc.DrawImage(flat);
  // The group is left open on purpose, for the end of the page to close.
  dc.BeginGroup({.isolated = true});
  dc.BeginMarkedContent("Span", "");
  dc.DrawRectangle({0, 0, 100, 100});
  dc.EndMarkedContent();
  dc.EndPage();  // with the group
  dc.ResetClip();
  dc.DrawRectangle({0, 0, 8400, 200});
  paper.Save(folder / "page.pdf");
  // The picture is thrown away and a low resolution will do, as the messages are what counts. They
  // are joined to the output because errors go to a stream of their own.
  const CommandResult text =
      RunCommand("mutool draw -r 10 -o /dev/null " + ShellQuote(folder / "page.pdf") + " 2>&1");
  EXPECT_EQ(text.output.find("error"), std::string::npos) << text.output;
  // The last rectangle comes through whole and without a clip: 8400 / 20 = 420 wide and 200 / 20 =
  // 10 high, from the top of the page at 595.
  EXPECT_TRUE(paper.Content().ends_with("0 595 420 -10 re\nf\n"));
}
