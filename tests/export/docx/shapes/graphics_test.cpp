// Paths and pictures: what becomes a shape, what is rendered, and what is left out.
#include "export/docx/device/graphics.h"
#include "core/settings/docx_settings.h"
#include "dc/export/export_services.h"
#include "export/docx/device/docx_dc.h"
#include "export/docx/package/part_store.h"
#include "export/docx/shapes/gradient_brush.h"
#include "imaging/jpeg/jpeg.h"
#include "platform/formats/zip.h"
#include "report/export/export_driver.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/shapes/frame.h"
#include "report/pages/report_page.h"
#include "tests/export/docx/docx_file.h"

using namespace testing;

namespace {

// Eight rows of 24 bytes are eight RGB pixels each. Two calls give the same bytes, so a stored
// picture can be compared with a fresh one.
std::string MakeJpeg() {
  std::string file;
  JpegEncoder encoder({.width = 8, .height = 8, .quality = 60}, [&](ByteView bytes) {
    file.append(bytes.begin(), bytes.end());
    return true;
  });
  for (std::uint8_t y = 0; y < 8; ++y)
    encoder.AddRow(Bytes(24, static_cast<std::uint8_t>(y * 20)));
  encoder.Finish();
  return file;
}

// The streams in the list become objects 10 to 14 in their order, and the resources name them by
// number: a stream put in between would shift those behind it. Object 13 is the soft mask of 12.
// The lengths follow from the sizes, as 8 * 8 * 3 = 192 and 8 * 8 = 64.
qvRef<qvReportDoc> MakeGraphicsPdf(const std::vector<LetterPage>& pages) {
  const std::string image = "/Subtype/Image/Width 8/Height 8";
  return MakeSamplePdf(
      pages,
      "/XObject<</Photo 10 0 R/Stencil 11 0 R/Masked 12 0 R/Group 14 0 R>>"
      "/ExtGState<</Half<</ca 0.5/CA 0.5>>/Multiply<</BM/Multiply>>>>"
      "/Shading<</Ramp<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 600 0]"
      "/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>",
      {MakeStream(MakeJpeg(), image + "/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter/DCTDecode"),
       MakeStream("abcdefgh", image + "/ImageMask true"),
       MakeStream(std::string(192, 'A'),
                  image + "/BitsPerComponent 8/ColorSpace/DeviceRGB/SMask 13 0 R"),
       MakeStream(std::string(64, 'z'), image + "/BitsPerComponent 8/ColorSpace/DeviceGray"),
       MakeStream("1 0 0 rg 100 500 50 50 re f",
                  "/Subtype/Form/BBox[0 0 612 792]/Group<</S/Transparency>>")});
}

// The picture is 80 points wide and 40 high, with its lower left corner at (x, 500) from the foot
// of the page. A colour set before it still holds inside q and Q.
std::string PlaceImage(const std::string& name, int x = 100) {
  return "q 80 0 0 40 " + std::to_string(x) + " 500 cm /" + name + " Do Q ";
}

}  // namespace

TEST(DocxShapes, PathsKeepTheirOutlineAndPaint) {
  // Outlines are written in thousandths of the shape's box, with y going down. The triangle
  // reaches up to 600 on a page 792 high, so its top margin is 192 and its tip (150, 600) becomes
  // 500,0. The curve's box includes its control points. An open path that is filled and stroked
  // takes two shapes, closed for the fill and open for the pen. An opacity of 0.5 is rounded to
  // 128/255.
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"1 0 0 rg 100 500 m 200 500 l 150 600 l h f",
       {R"(fillcolor="#ff0000" path="m0,1000l1000,1000l500,0)", R"(stroked="f")",
        "margin-left:100.00pt;margin-top:192.00pt;width:100.00pt;height:100.00pt",
        "mso-position-horizontal-relative:page"}},
      {"0 0 1 RG 2 w 1 J [6 2] 0 d 100 500 m 100 600 200 600 200 500 c S",
       {R"(path="m0,1000c0,0,1000,0,1000,1000e" filled="f")",
        R"(dashstyle="shortdash" joinstyle="miter" endcap="round" color="#0000ff" weight="2.00pt")"}},
      {"100 500 m 200 500 l 200 600 l B", {R"(l1000,0xe" stroked="f")", R"(l1000,0e" filled="f")"}},
      {"0 w 100 500 m 200 600 l S", {R"(weight="0.25pt")"}},
      {"/Half gs 100 500 50 50 re f", {R"(<v:fill opacity="0.501961"/>)"}},
      {"/Half gs /Group Do", {R"(fillcolor="#ff0000")", R"(<v:fill opacity="0.501961"/>)"}},
      {"100 500 50 50 re W n 0 0 612 792 re f", {"width:50.00pt;height:50.00pt", "path="}},
      {"90 490 200 200 re W n 100 500 m 200 600 l S", {"path="}},
  };
  for (const auto& [content, pieces] : cases) {
    const DocxFile file(*MakeGraphicsPdf({{content}}));
    for (const std::string& piece : pieces)
      EXPECT_THAT(file.Body(), HasSubstr(piece)) << content;
    EXPECT_THAT(file.PartsBelow("word/media/"), IsEmpty()) << content;
  }
}

TEST(DocxShapes, WhatNoShapeCanShowIsRendered) {
  const std::string round_clip = "100 500 m 200 500 l 150 600 l h W n ";
  // These have a clip that is no rectangle, a shading, a blend mode, two overlapping rectangles in
  // one fill, or a picture that is turned or mirrored. The two fills under one clip have to end in
  // one picture, not in two.
  for (const std::string& content :
       {round_clip + "100 500 40 90 re f 1 0 0 rg 140 500 60 90 re f",
        round_clip + PlaceImage("Masked"), std::string("100 500 90 90 re W n /Ramp sh"),
        std::string("/Multiply gs 100 500 50 50 re f"),
        std::string("100 500 50 50 re 120 520 50 50 re f"),
        std::string("0 40 -80 0 200 500 cm /Photo Do"),
        std::string("-80 0 0 40 200 500 cm /Photo Do")}) {
    const DocxFile file(*MakeGraphicsPdf({{content}}));
    EXPECT_THAT(file.PartsBelow("word/media/"), ElementsAre("word/media/image1.png")) << content;
    EXPECT_EQ(CountOf(file.Body(), "<v:shape "), 1) << content;
  }
  const DocxFile plain(*MakeGraphicsPdf({{round_clip + "100 500 40 90 re f"}}),
                       {{"Standard:RenderAsImageShapesWithClipping", "f"}});
  EXPECT_THAT(plain.PartsBelow("word/media/"), IsEmpty());
}

TEST(DocxShapes, EqualPicturesShareAPartUnlessToldOtherwise) {
  const auto document = MakeGraphicsPdf({{PlaceImage("Photo") + PlaceImage("Photo", 300)}});
  const TemporaryFolder folder;
  for (const bool shares : {true, false}) {
    const auto file = folder / (shares ? "shared.docx" : "apart.docx");
    // The device is built by hand because the switch has to be set before the page is drawn. The
    // archive is read while the device still exists, so the file must be complete when
    // qvDrawExport returns.
    zwDocxDC dc(*document, {}, {0}, std::make_unique<DocxPartStore>(file));
    dc.Graphics().Media().SharePictures(shares);
    qvDrawExport(*document, dc, std::vector<std::size_t>{0});
    EXPECT_EQ(std::ranges::count_if(
                  qvZipArchive(file).Names(),
                  [](const std::string& name) { return name.starts_with("word/media/"); }),
              shares ? 1 : 2);
  }
}

TEST(DocxShapes, AWhiteBoxStaysWhereItCoversAShadowOrARule) {
  // The white box lies 5 points to the left of the black one and 5 above it. Were it left out as
  // white on white, a full black area would stand behind the text.
  const DocxFile file(
      {{"105 495 200 100 re f 1 g 100 500 200 100 re f 0 g " + ShowText(120, 240, "In the box")}});
  EXPECT_THAT(file.Attributes("v:shape", "fillcolor"), ElementsAre("#000000", "#ffffff"));
  const DocxFile title({{"72 600 m 540 600 l 72 597 m 540 597 l S 1 g 250 585 100 30 re f 0 g " +
                         ShowText(260, 197, "FLUIDS")}});
  EXPECT_THAT(title.Attributes("v:shape", "fillcolor"), testing::Contains("#ffffff"));
}

TEST(DocxShapes, AGradientIsToldByItsEndsAndItsMiddle) {
  struct Brush final : IqvFill {
    void AddRef() override {}
    int Release() override { return 1; }
    FillStyle GetStyle() const override { return FillStyle::LinearGradient; }
    COLORREF GetColor() const override { return 0; }
    const qvGradient* GetGradient() const override { return &gradient; }
    qvGradient gradient;
  } brush;
  EXPECT_FALSE(zwDocxGradientBrush::CreateDocxBrush(brush));
  brush.gradient.end = {100, 0};
  brush.gradient.stops = {{0, qvRGB(255, 0, 0)}, {1, qvRGB(0, 0, 255)}};
  // The colours are written from the end to the start: red at 0 and blue at 1 come out with blue
  // first, and the angle of 90 belongs to that order. To change one without the other would mirror
  // the gradient.
  EXPECT_EQ(zwDocxGradientBrush::CreateDocxBrush(brush)->colors, "0.000 #0000ff; 1.000 #ff0000");
  EXPECT_FLOAT_EQ(zwDocxGradientBrush::CreateDocxBrush(brush)->angle, 90);
  brush.gradient.stops = {{0, 0xFFFFFF}, {0.5f, 0}, {1, 0xFFFFFF}};
  // White, black, white is the same from both ends, so it is told from the edge to the middle, and
  // the black at 0.5 is written at 1.000.
  EXPECT_EQ(zwDocxGradientBrush::CreateDocxBrush(brush)->colors, "0.000 #ffffff; 1.000 #000000");
}

TEST(DocxShapes, AGradientKeepsItsOpacityAndMayBeginWithNothing) {
  const auto document = MakeGraphicsPdf({{""}});
  qvGradient gradient;
  gradient.start = {1500, 0};
  gradient.end = {4500, 0};
  gradient.spread = qvGradient::Spread::Pad;
  gradient.stops = {{0, qvNoColor}, {1, qvRGB(0, 0, 255)}};
  const auto brush = qvMakeRef<qvGradientBrush>(document.get());
  brush->SetGradient(gradient);
  brush->SetOpacity(0.5f);
  const auto frame = qvMakeRef<qvFrame>(document.get(), qvFrame::Shape::Rectangle);
  frame->SetBoundRect(qvRect{1500, 3000, 4500, 6000});
  frame->SetPen(qvPen::None());
  frame->SetFill(qvFill::Brush(brush.get()));
  // The brush and the object both have an opacity of 0.5, which multiply to 0.25, written as
  // 64/255 = 0.250980. The stop without a colour comes out as 1/255 = 0.003922, not as 0.
  qvTransparency half;
  half.fill_alpha = 0.5f;
  frame->SetTransparency(std::make_shared<qvTransparency>(half));
  document->GetPage(0)->AddObject(frame);
  // From the left to the right.
  EXPECT_THAT(DocxFile(*document).Body(),
              HasSubstr(R"(angle="90.000000" opacity="0.003922" o:opacity2="0.250980")"));
}

TEST(DocxPictures, APhotographKeepsItsBytesAndIsStoredOnce) {
  const auto document = MakeGraphicsPdf({{PlaceImage("Photo")}, {PlaceImage("Photo", 300)}});
  const DocxFile file(*document);
  EXPECT_THAT(file.PartsBelow("word/media/"), ElementsAre("word/media/image1.jpeg"));
  EXPECT_EQ(file.Part("word/media/image1.jpeg"), MakeJpeg());
  EXPECT_THAT(file.Attributes("v:imagedata", "r:id"), ElementsAre("rIdImage1", "rIdImage1"));

  const DocxFile anchored(*document, {{"Special:UseDrawingMLForImages", "t"}});
  // The extent follows the size on the page, not the 8 pixels: 80 points * 12700 = 1016000.
  EXPECT_THAT(anchored.Attributes("wp:extent", "cx"), ElementsAre("1016000", "1016000"));
}

TEST(DocxPictures, APageWithObjectsGivesTheSameFile) {
  const auto document =
      MakeGraphicsPdf({{ShowProse(100) + PlaceImage("Photo", 300) + "/Half gs /Group Do"}});
  const DocxFile untouched(*document);
  document->GetPage(0)->GetObjects();
  const DocxFile touched(*document);
  EXPECT_EQ(touched.Body(), untouched.Body());
  EXPECT_EQ(touched.Part("word/media/image1.jpeg"), MakeJpeg());
}

TEST(DocxPictures, AMaskKeepsItsPixels) {
  // Letters that stand in the mask of a picture of one colour.
  const std::string image = "/Subtype/Image/BitsPerComponent 8/Width ";
  const auto document = MakeSamplePdf(
      {{PlaceImage("Letters")}}, "/XObject<</Letters 10 0 R>>",
      {MakeStream("AAA", image + "1/Height 1/ColorSpace/DeviceRGB/SMask 11 0 R"),
       MakeStream(std::string(300, 'z'), image + "20/Height 15/ColorSpace/DeviceGray")});
  // In a PNG, 16 bytes come before the width and the height: the signature, then the length and
  // name of the first chunk. The picture is one pixel and its mask 20 by 15, so the mask's size
  // has to win.
  EXPECT_EQ(DocxFile(*document).Part("word/media/image1.png").substr(16, 8),
            std::string("\0\0\0\x14\0\0\0\x0F", 8));
}

TEST(DocxPictures, StencilsAreTheSameOnlyInTheSameColour) {
  // A stencil is painted in the current colour. The first two are black and share a part, the
  // third comes after 1 0 0 rg and needs another.
  const DocxFile file(
      *MakeGraphicsPdf({{PlaceImage("Stencil") + PlaceImage("Stencil", 200) + "1 0 0 rg " +
                         PlaceImage("Stencil", 300) + PlaceImage("Masked", 400)}}));
  EXPECT_THAT(file.Attributes("v:imagedata", "r:id"),
              ElementsAre("rIdImage1", "rIdImage1", "rIdImage2", "rIdImage3"));
  EXPECT_THAT(file.PartsBelow("word/media/"), Each(EndsWith(".png")));
}

TEST(DocxFilter, JudgesTextAgainstTheShadingBehindIt) {
  // Text at 100 from the top stands at 792 - 100 = 692, on the ramp between 680 and 720. That at
  // 600 is white on the bare page.
  const DocxFile file(
      *MakeGraphicsPdf({{"q 60 680 200 40 re W n /Ramp sh Q 1 g " + ShowText(72, 600, "On white") +
                         ShowText(72, 100, "On the ramp")}}));
  EXPECT_THAT(file.Paragraphs(), ElementsAre("On the ramp"));
}

TEST(DocxFilter, WhatChangesNothingIsLeftOut) {
  // Of the four shapes two are to stay: the white triangle does not show on the page, and the
  // second of two equal black boxes adds nothing. The clip in the corner hides the text drawn
  // under it, and 3 Tr paints none.
  const std::string content =
      "1 g 300 300 m 400 300 l 350 400 l f " + ShowText(72, 600, "White on white") +
      "0 g 400 680 50 40 re f 60 680 200 40 re f 60 680 200 40 re f 1 g " +
      ShowText(72, 100, "White on black") + "0 g q 0 0 10 10 re W n " +
      ShowText(72, 300, "Clipped away") + "Q 3 Tr " + ShowText(72, 400, "Not painted");
  const DocxFile file({{content}});
  EXPECT_THAT(file.Paragraphs(), ElementsAre("White on black"));
  EXPECT_EQ(CountOf(file.Body(), "<v:shape "), 2);

  // A scan may lie over the text that was recognised in it.
  const auto covered = [](const std::string& cover) {
    // The text stands at (110, 512), inside the cover of 80 by 40 at (100, 500). What is drawn
    // before the cover is hidden, what comes after it is not.
    return DocxFile(*MakeGraphicsPdf(
                        {{ShowText(110, 280, "Below") + cover + ShowText(110, 280, "Above")}}))
        .Paragraphs();
  };
  EXPECT_THAT(covered(PlaceImage("Photo")), ElementsAre("Above"));
  EXPECT_THAT(covered("0 0 1 rg 100 500 80 40 re f 1 g "), ElementsAre("Above"));

  // This setting brings back white and clipped text, but not the text of mode 3.
  const DocxFile all({{content}}, {{"Special:RemoveInvisibleObjects", "f"}});
  EXPECT_THAT(all.Paragraphs(),
              UnorderedElementsAre("White on white", "White on black", "Clipped away"));
  EXPECT_THAT(DocxFile({{content}}, {{"Special:OCRFromPDFRenderingMode", "2"}}).Paragraphs(),
              UnorderedElementsAre("White on black", "Not painted"));
}
