/*
 * Renders small pages, usually 100 points square, and checks single pixels against colours that
 * can be worked out by hand. Content reaches the canvas either directly or through the objects
 * made from it, and several tests ask for the objects first to take the second way, since both
 * must show the same. Content counts in points from the lower left, the document in twentieths of
 * a point from the upper left, and at the default resolution a point is a pixel, with row 0 at the
 * top. Resources that a test adds go into the page's map before the first rendering.
 */
#include "report/document/showing/rendering.h"

#include <gtest/gtest.h>

#include "colorspace/ext_gstate.h"
#include "colorspace/shadings/pattern.h"
#include "core/filters/filters.h"
#include "dc/pdf/pdf_dc.h"
#include "dc/screen/windows_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "platform/system/settings.h"
#include "report/content/reading/content_context.h"
#include "report/content/reading/page_content.h"
#include "report/document/engine_state.h"
#include "report/document/errors/report_error.h"
#include "report/document/showing/current_page.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

namespace {

// Pixels hold alpha, red, green and blue from the high byte down, unlike COLORREF, whose low byte
// is red.
constexpr std::uint32_t opaque_white = 0xFFFFFFFF, opaque_red = 0xFFFF0000,
                        opaque_green = 0xFF00FF00, opaque_blue = 0xFF0000FF;

qvRef<qvPDFObject> MakeSquare(const qvRectF& place, COLORREF color) {
  auto square = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  qvPathBuilder path;
  path.AddRectangle(place);
  square->SetPath(path.Finish(), FillRule::Winding);
  square->SetFill(qvFill::Solid(color));
  square->SetPen(qvPen::None());
  return square;
}

TEST(Rendering, LaysAddedObjectsBetweenContentAndAnnotationsWithoutMakingObjects) {
  TestPage page("0 1 0 rg 0 0 100 100 re f");
  // The square covers pixels 50 to 99 both ways, the lower right quarter, and the red annotation
  // lies over it at 96, 96.
  page.document->AddObject(MakeSquare({1000, 1000, 2000, 2000}, qvRGB(0, 0, 255)), 0);
  const auto canvas = page.document->RenderPageToImage(0, {});
  ASSERT_TRUE(canvas);
  EXPECT_EQ(canvas->Row(10)[10], opaque_green);
  EXPECT_EQ(canvas->Row(60)[60], opaque_blue);
  EXPECT_EQ(canvas->Row(96)[96], opaque_red);
  EXPECT_FALSE(page.document->GetPage(0)->IsInterpreted());

  EXPECT_EQ(page.document->RenderPageToImage(0, {.annotations = false})->Row(96)[96], opaque_blue);
  // Of these values, the ones with the lowest bit set, 1 and 255, take the annotation away, and 2
  // leaves it.
  for (const auto& [hidden, color] :
       {std::pair{1, opaque_blue}, {2, opaque_red}, {255, opaque_blue}}) {
    page.document->SetAttribute(u"HideAnnotations", std::int32_t{hidden});
    EXPECT_EQ(page.document->RenderPageToImage(0, {})->Row(96)[96], color) << hidden;
  }
  EXPECT_FALSE(page.document->RenderPageToImage(1, {}));
  EXPECT_FALSE(page.document->RenderPageToImage(0, {.dots_per_inch = 1e6}));
}

TEST(Rendering, LaysTheTemplateBeneath) {
  const TemporaryFolder folder;
  ASSERT_TRUE(TestPage("0 1 0 rg 0 0 100 100 re f").document->SaveFile(folder / "form.pdf"));
  TestPage page("0 0 1 rg 0 0 50 100 re f");
  // The mode is set before OpenFile, which then lays the file beneath instead of replacing the
  // page: the blue half is still there afterwards.
  page.document->GetTemplate() = {.mode = true, .prints = false};
  ASSERT_EQ(page.document->OpenFile(folder / "form.pdf"), PDFOpenResult::Opened);
  const auto canvas = page.document->RenderPageToImage(0, {});
  EXPECT_EQ(canvas->Row(10)[10], opaque_blue);
  EXPECT_EQ(canvas->Row(10)[90], opaque_green);
  EXPECT_EQ(page.document->RenderPageToImage(0, {.printed = true})->Row(10)[90], opaque_white);
}

TEST(Rendering, ShowsAnAreaAtAZoom) {
  TestPage page("0 1 0 rg 0 0 50 50 re f");
  page.document->GetPage(0)->GetObjects();
  // The area is 20 points wide, so 40 pixels at 200 percent, and its centre is the upper right
  // corner of the green square. Row 20, column 19 is therefore green, and the pixels above and to
  // the right of it are paper.
  const qvRectF area{800, 800, 1200, 1200};
  const auto canvas =
      qvRenderAreaToBitmap(*page.document, area, qvPDFObject::no_page, nullptr, 200);
  ASSERT_EQ(canvas->Width(), 40);
  EXPECT_EQ(canvas->Row(20)[19], opaque_green);
  EXPECT_EQ(canvas->Row(19)[19], opaque_white);
  EXPECT_EQ(canvas->Row(20)[20], opaque_white);

  const auto square = MakeSquare({1000, 1000, 2000, 2000}, qvRGB(0, 0, 255));
  // When an object is given, it is drawn alone, and the rest stays transparent instead of white.
  const auto alone = qvRenderAreaToBitmap(*page.document, area, 0, square.get(), 200);
  EXPECT_EQ(alone->Row(20)[19], 0u);
  EXPECT_EQ(alone->Row(20)[20], opaque_blue);

  qvCanvas surface(40, 40, opaque_white);
  page.document->SetAttribute(u"ZoomFactor", std::int32_t{100});
  // Zoom 100 times the factor 2 is 200 percent, and the 40 points before the area are 80 pixels,
  // so this offset brings the same area onto the surface.
  EXPECT_EQ(qvDrawCurrentPageRT(*page.document, surface, 2, {80, 80}), S_OK);
  for (int y = 0; y < 40; ++y)
    EXPECT_TRUE(std::ranges::equal(surface.Row(y), canvas->Row(y))) << y;
}

TEST(Rendering, ShowsAsMuchTransparencyAsTheDocumentAsksFor) {
  struct Case {
    const char16_t* attribute;
    std::int32_t value;
    std::uint32_t masked;
    bool is_pale;
  };
  // Level 3 honours both the mask and the half opacity, level 2 only the opacity, and the last
  // setting neither.
  const Case cases[] = {{u"PageBackDropLevel", 3, opaque_white, true},
                        {u"PageBackDropLevel", 2, opaque_red, true},
                        {u"IgnoreTransparencies", 1, opaque_red, false}};
  for (const Case& c : cases) {
    TestPage page("1 0 0 rg q /Masked gs 0 50 100 50 re f Q /Half gs 0 0 50 50 re f");
    page.document->SetAttribute(c.attribute, c.value);
    const auto canvas = page.document->RenderPageToImage(0, {});
    EXPECT_EQ(canvas->Row(10)[90], c.masked) << c.value;
    EXPECT_EQ(canvas->Row(90)[10] != opaque_red, c.is_pale) << c.value;
    // The engine state outlives the document, so what one case leaves in it must not reach the
    // next.
    qvEngineState() = {};
  }
}

// The difference of yellow 1 1 0 and green 0 1 0 is 1 0 0, red. Where only paper lies below, the
// green stays as it is; blended with white it would come out as 1 0 1, magenta.
TEST(Rendering, BlendsWithWhatThePageShowsButNotWithThePaper) {
  TestPage page("1 1 0 rg 0 0 50 100 re f /Differ gs 0 1 0 rg 0 0 100 50 re f");
  const auto differ = qvMakeRef<qvPDFExtGState>();
  differ->ReadText("<< /BM /Difference >>");
  page.Page().GetResourceMap().SetAt("Differ", differ);
  const auto canvas = page.document->RenderPageToImage(0, {});
  EXPECT_EQ(canvas->Row(75)[25], opaque_red);
  EXPECT_EQ(canvas->Row(75)[75], opaque_green);
}

TEST(Rendering, KeepsASqueezedPenInPdfContent) {
  // The matrix scales unevenly and slants, so the round pen becomes an ellipse, which a plain line
  // width cannot express.
  TestPage page("1 0.5 3 0.2 0 0 cm 6 w [8 4] 0 d 10 5 m 50 5 l 10 25 l S");
  StreamWrapper stream;
  {
    // The inner scope ends the device before the stream is rewound and read.
    qvPdfDC dc(stream, 2000, page.document->Pdf());
    qvDrawContent(page.Page(), dc);
  }
  stream.Rewind(StreamAccess::Read);
  const Bytes written = stream.GetStream().ReadAll(1 << 20);
  const auto before = page.document->RenderPageToImage(0, {});
  const auto after =
      TestPage(std::string(written.begin(), written.end())).document->RenderPageToImage(0, {});
  for (int y = 0; y < 100; ++y) {
    for (std::size_t x = 0; x < 100; ++x)
      ASSERT_NEAR(before->Row(y)[x] & 255, after->Row(y)[x] & 255, 16) << x << ", " << y;
  }
}

TEST(Rendering, TakesTheOpacityOfJpeg2000DataWhereThePictureSaysSo) {
  const auto file = CorpusFile("jpeg2000/openjpeg-lossless-rgba-u8-TLM.jp2");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  // With 0 the opacity in the data is ignored and the black corner shows, near 0; with 1 the
  // corner lets the white paper through, near 255.
  for (const int in_data : {0, 1}) {
    TestPage page("100 0 0 100 0 0 cm /Picture Do");
    const qvDictionary keys{{"W", qvVariant::Integer(119)},
                            {"H", qvVariant::Integer(101)},
                            {"F", qvVariant::Name("JPXDecode")},
                            {"SMaskInData", qvVariant::Integer(in_data)}};
    page.Page().GetResourceMap().SetAt("Picture",
                                       qvPDFImage::MakeInline(keys, ReadFileBytes(file), nullptr));
    // Its corner is black, and next to transparent.
    EXPECT_NEAR(page.document->RenderPageToImage(0, {})->Row(0)[0] & 255, 255 * in_data, 30);
  }
}

TEST(Rendering, MakesAPageAsLargeAsItsUnitSays) {
  TestPage page("0 1 0 rg 0 0 50 100 re f");
  // 100 points times 3 are 300 pixels, and the green half ends at 150.
  page.Page().Set("UserUnit", qvVariant::Integer(3));
  const auto canvas = page.document->RenderPageToImage(0, {});
  ASSERT_EQ(canvas->Width(), 300);
  EXPECT_EQ(canvas->Row(10)[149], opaque_green);
  EXPECT_EQ(canvas->Row(10)[150], opaque_white);

  qvCanvas surface(300, 300, opaque_white);
  EXPECT_EQ(qvDrawCurrentPage(*page.document, surface, true, 100), S_OK);
  EXPECT_TRUE(std::ranges::equal(surface.Row(10), canvas->Row(10)));
}

// Inner mixes in itself first: at column 50, half red over white gives 255 127 127, and half blue
// over that 127 64 191. With Outer's green still below, blue would be 127 there and red 0 at
// column 90. If Inner knocked out its own red, green would be 127 at column 50.
TEST(Rendering, MixesAGroupBeforeItKnocksOutWhatLiesBelow) {
  TestPage page("/Outer Do");
  const auto add = [&](const char* name, std::string_view keys, std::string_view content) {
    const auto form = qvMakeRef<qvPDFImage>();
    form->ReadText("<</Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency" + std::string(keys) +
                   ">>>>");
    form->GetBody().SetData({content.begin(), content.end()});
    page.Page().GetResourceMap().SetAt(name, form);
  };
  add("Outer", "/K true", "0 1 0 rg 0 0 100 100 re f /Inner Do");
  add("Inner", "", "/Half gs 1 0 0 rg 0 0 60 100 re f 0 0 1 rg 40 0 60 100 re f");
  for (const bool by_objects : {false, true}) {
    if (by_objects) page.document->GetPage(0)->GetObjects();
    const auto canvas = page.document->RenderPageToImage(0, {});
    const auto row = canvas->Row(50);
    EXPECT_NEAR(row[90] >> 16 & 255, 127, 1) << by_objects;  // nothing of the green
    EXPECT_NEAR(row[50] >> 8 & 255, 64, 2) << by_objects;
    EXPECT_NEAR(row[50] & 255, 191, 2) << by_objects;
  }
}

TEST(Rendering, ShowsCellsThatReachOverTheirEdges) {
  const struct {
    const char* cell;
    std::uint32_t shown;  // in the lower left corner of a cell
  } cases[] = {
      // Upper cells lie over lower ones.
      {"1 0 0 rg 0 0 20 20 re f 0 1 0 rg 0 0 10 10 re f", opaque_green},
      {"0 0 m 10 0 l S", 0xFF7F7F7F},
  };
  for (const auto& [cell, shown] : cases) {
    TestPage page("/Pattern cs /Wide scn 0 0 100 100 re f");
    const auto pattern = qvMakeRef<qvPDFPattern>();
    pattern->ReadText("<</PatternType 1/PaintType 1/BBox[0 0 20 20]/XStep 10/YStep 10>>");
    pattern->GetBody().SetData(ToBytes(cell));
    page.Page().GetResourceMap().SetAt("Wide", pattern);
    // This pixel lies just right of and above the corner at 50, 50 of a cell. Cells to the left
    // and below reach over it with red, so green shows that they were painted earlier. The line is
    // one point wide and centred on the cell's lower edge; the box cuts off its lower half, and
    // the rest covers half the pixel, hence the gray.
    const std::uint32_t pixel = page.document->RenderPageToImage(0, {})->Row(49)[52];
    for (const int shift : {0, 8, 16})
      EXPECT_NEAR(pixel >> shift & 255, shown >> shift & 255, 30) << cell;
  }
}

TEST(Rendering, ShowsACellOnceWhoseNextOneWouldLieFarBeyondThePage) {
  for (const char* distance : {"1e3", "3e5", "1e7", "1e12"}) {
    TestPage page("/Pattern cs /Once scn 0 0 100 100 re f");
    const auto pattern = qvMakeRef<qvPDFPattern>();
    pattern->ReadText(std::string("<</PatternType 1/PaintType 1/BBox[0 0 20 20]/XStep ") +
                      distance + "/YStep " + distance + ">>");
    pattern->GetBody().SetData(ToBytes("0 1 0 rg 0 0 20 20 re f"));
    page.Page().GetResourceMap().SetAt("Once", pattern);
    const auto canvas = page.document->RenderPageToImage(0, {});
    EXPECT_EQ(canvas->Row(90)[10], opaque_green) << distance;
    EXPECT_EQ(canvas->Row(50)[50], opaque_white) << distance;
  }
}

TEST(Rendering, LeavesOutWhatDamagedDataBecomes) {
  Bytes packed = qvFlateEncodeBuffer(
      ToBytes("0 0 1 rg 0 0 100 100 re f 1 0 0 rg 10 10 l0 0 0 100 re f 9 x 99 l"));
  // Flipping a bit in the last byte spoils the checksum that ends the data, while the packed bytes
  // before it stay whole.
  packed.back() ^= 1;
  const std::string file =
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents[4 0 R 5 0 R]>>",
               MakeStream(std::string(packed.begin(), packed.end()), "/Filter/FlateDecode"),
               MakeStream("0 1 0 rg 80 0 20 100 re f")});
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Open(qvBasicStream::Owning({file.begin(), file.end()}));
  // The first pass shows the damaged file: the blue is painted, the red after the broken operators
  // is not, and the next stream still adds its green strip. Then the strip is deleted, the
  // document is saved and opened again, and blue shows in its place.
  for (const bool again : {false, true}) {
    const auto canvas = document->RenderPageToImage(0, {});
    EXPECT_EQ(canvas->Row(50)[50], opaque_blue) << again;
    EXPECT_EQ(canvas->Row(50)[90], again ? opaque_blue : opaque_green);
    if (again) break;
    // Written anew, the data is sound.
    document->DeleteObject(*document->GetPage(0)->GetObjects().back());
    const auto copy = std::make_shared<qvBasicStream>();
    ASSERT_TRUE(document->SaveToStream(copy));
    document = qvMakeRef<qvReportDoc>(PageClasses());
    document->Open(qvBasicStream::Owning(copy->Detach()));
  }
}

TEST(Rendering, LeavesHiddenObjectsOutOfExports) {
  for (const DrawingPurpose purpose : {DrawingPurpose::Print, DrawingPurpose::Export}) {
    TestPage page("0 1 0 rg 0 0 50 100 re f");
    page.document->GetPage(0)->GetObjects()[0]->SetAttribute(u"Hidden", std::int32_t{255});
    qvCanvas canvas(100, 100, opaque_white);
    canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
    qvGdiplusDC dc(canvas);
    dc.purpose = purpose;
    page.document->DrawPageObjects(dc, 0);
    // Hidden 255 keeps the object out of an export, but a print still shows it.
    EXPECT_EQ(canvas.Row(10)[10], purpose == DrawingPurpose::Export ? opaque_white : opaque_green);
  }
}

// It may cover its surface of 100 x 100 pixels a few dozen times.
class TiringDC : public qvGdiplusDC {
 public:
  using qvGdiplusDC::qvGdiplusDC;
  // The base class runs first, so that the division applies to the allowance it has set.
  void LimitWork() override {
    qvGdiplusDC::LimitWork();
    GetCanvas().SetWorkLeft(GetCanvas().GetWorkLeft() / 100'000);
  }
};

// With the usual allowance all 200 elements and the closing blue are painted. The tiring device
// gives up before the blue, so the first green stays, yet the annotation is drawn and exactly one
// error is added. The second element fills a single point but clips by a large triangle, so
// clipping has to count as work too.
TEST(Rendering, StopsPaintingAPageThatAsksForTooMuchButShowsItsAnnotations) {
  for (const char* const element :
       {"0 0 100 100 re f ", "q 0 0 m 99 0 l 0 99 l W n 0 0 1 1 re f Q ",
        "/Pattern cs /Stripes scn 0 0 99 99 re f "}) {
    for (const bool by_objects : {false, true}) {
      std::string content = "0 1 0 rg 0 0 100 100 re f ";
      for (int i = 0; i < 200; ++i)
        content += element;
      TestPage page(content + "0 0 1 rg 0 0 100 100 re f");
      if (by_objects) page.document->GetPage(0)->GetObjects();
      const std::size_t of_opening = page.document->GetErrors().size();
      EXPECT_EQ(page.document->RenderPageToImage(0, {})->Row(10)[10], opaque_blue);
      EXPECT_EQ(page.document->GetErrors().size(), of_opening);

      qvCanvas canvas(100, 100, opaque_white);
      canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
      TiringDC dc(canvas);
      page.document->DrawPageObjects(dc, 0);
      EXPECT_EQ(canvas.Row(10)[10], opaque_green) << element;
      EXPECT_EQ(canvas.Row(96)[96], opaque_red) << element;
      EXPECT_EQ(page.document->GetErrors().size(), of_opening + 1) << element;
    }
  }
}

TEST(Rendering, LeavesOutATextThatNeedsMoreThanADocumentMayHold) {
  const auto report_of = [](std::size_t letters) {
    TestPage page("BT /F 9 Tf (" + std::string(letters, 'a') + ") Tj ET");
    page.document->RenderPageToImage(0, {});
    const auto last = page.document->GetErrors().back();
    return qvContentProblem(static_cast<const qvReportError&>(*last).GetFacts().ErrorCode);
  };
  qvOverrideSetting("Limits", "MemoryLimit", "1");
  // The short text reports only its unknown font, while ten times the letters go over the limit.
  EXPECT_EQ(report_of(3'000), qvContentProblem::MissingResource);  // the font
  EXPECT_EQ(report_of(30'000), qvContentProblem::TooMuch);
  qvOverrideSetting("Limits", "MemoryLimit", "");
}

TEST(Rendering, RefusesAPageWhoseSizeNeedsMoreThanADocumentMayHold) {
  qvOverrideSetting("Limits", "MemoryLimit", "1");
  TestPage page("");
  EXPECT_TRUE(page.document->RenderPageToImage(0, {.dots_per_inch = 720}));
  page.Page().GetPageFormat().SetMediaBox(0, 0, 1000, 1000);
  EXPECT_FALSE(page.document->RenderPageToImage(0, {}));
  // A tenth of the default resolution needs a hundredth of the pixels, so the same page fits
  // again.
  EXPECT_TRUE(page.document->RenderPageToImage(0, {.dots_per_inch = 7.2}));
  qvOverrideSetting("Limits", "MemoryLimit", "");
}

// Each form calls the one below it ten times.
void AddAvalanche(qvPDFPage& page) {
  // A0 calls nothing, and each level multiplies by ten, so drawing A19 in full would take 10^19
  // calls of A0. The trailing comment adds 2000 bytes to each form that draw nothing.
  for (int level = 0; level < 20; ++level) {
    const auto form = qvMakeRef<qvPDFImage>();
    form->ReadText("<< /Subtype /Form >>");
    std::string content;
    for (int i = 0; level > 0 && i < 10; ++i)
      content += "/A" + std::to_string(level - 1) + " Do ";
    content += '%' + std::string(2000, '-');
    form->GetBody().SetData({content.begin(), content.end()});
    page.GetResourceMap().SetAt("A" + std::to_string(level), form);
  }
}

TEST(Rendering, DrawsWhatItCanAndReportsTheRestOnce) {
  using enum qvContentProblem;
  // BX and EX keep an unknown operator quiet. Three closers without an opener give just two
  // Unbalanced. The inline image with two rows has data for one.
  const std::pair<const char*, std::vector<qvContentProblem>> cases[] = {
      {"BX what EX /Span << /A true >> BDC EMC", {}},
      {"what Q Q EMC", {UnknownOperator, Unbalanced, Unbalanced}},
      {"/None Do /Gone sh", {MissingResource, MissingResource}},
      {"/Loop Do", {CallsItself}},
      {"BI /W 1 /H 1 /F /DCT ID junk EI", {Unreadable}},
      {"q 50 0 0 50 0 0 cm BI /CS /G /BPC 8 /F /AHx /W 1 /H 2 ID 00> EI Q", {Unreadable}},
      {"/A19 Do", {TooMuch}}};
  for (const auto& [content, expected] : cases) {
    TestPage page(std::string(content) + " 0 0 1 rg 80 80 20 20 re f");
    AddAvalanche(page.Page());
    const std::size_t of_opening = page.document->GetErrors().size();
    // Drawing a second time must not add reports, and the blue corner shows that drawing went on
    // past each problem.
    for (int time = 0; time < 2; ++time)
      EXPECT_EQ(page.document->RenderPageToImage(0, {})->Row(5)[95], opaque_blue) << content;
    std::vector<qvContentProblem> found;
    const AttributeValue::Objects errors = page.document->GetErrors();
    for (std::size_t i = of_opening; i < errors.size(); ++i) {
      const qvReportError::Facts& facts = static_cast<qvReportError&>(*errors[i]).GetFacts();
      // Only reports about the content count here, and they number pages from 1, though the index
      // is 0.
      if (!facts.ObjectName.IsEqualA("Contents")) continue;
      EXPECT_EQ(facts.PageNumber, 1);
      found.push_back(qvContentProblem(facts.ErrorCode));
    }
    EXPECT_EQ(found, expected) << content;
  }
}

}  // namespace
