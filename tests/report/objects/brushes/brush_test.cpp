/*
 * Brushes are judged by what they leave behind: sorted gradient stops, the pattern that a PDF
 * drawing context registers, the pictures that a recording context receives, and the records of a
 * document's shared objects. WritePattern is the common path for PDF output; it fills one
 * rectangle and returns the first pattern found among the resources used. Sizes are in twentieths
 * of a point, so a page height of 10000 means 500 points.
 */
#include <gmock/gmock.h>

#include "dc/pdf/pdf_dc.h"
#include "pdf/syntax/stream_wrapper.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/brushes/image_brush.h"
#include "report/objects/brushes/pattern_brush.h"
#include "tests/report/objects/colors.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"

namespace {

using Stop = qvGradient::Stop;

qvRef<qvPDFShading> MakeShading() {
  auto shading = qvMakeRef<qvPDFShading>();
  // EXPECT is used because ASSERT leaves the function without a value and does not compile where
  // one is returned. The shading runs from red at x = 0 to blue at x = 100 and extends beyond both
  // ends.
  EXPECT_TRUE(
      shading->ReadText("<< /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 100 0]"
                        " /Extend [true true] /Function << /FunctionType 2 /Domain [0 1] /N 1"
                        " /C0 [1 0 0] /C1 [0 0 1] >> >>"));
  return shading;
}

// What a rectangle with that fill needs in the content of a page of that height.
qvRef<qvPDFPattern> WritePattern(const qvBrush& brush, int page_height) {
  StreamWrapper stream;
  qvResourceMap names;
  {
    // The inner block ends the life of the context before its resources are searched. If no
    // pattern is among them, the caller gets null.
    qvPdfDC dc(stream, page_height, names);
    dc.SelectPen(qvPen::None());
    dc.SelectBrush(qvFill::Brush(const_cast<qvBrush*>(&brush)));
    dc.DrawRectangle({100, 100, 2000, 2000});
  }
  for (const auto& [key, link] : names.GetLinks()) {
    if (key.type == ResourceType::Pattern)
      return qvRef<qvPDFPattern>(dynamic_cast<qvPDFPattern*>(link.Get()));
  }
  return nullptr;
}

TEST(Brushes, StopsReachFromEndToEnd) {
  struct Case {
    const char* name;
    std::vector<Stop> given;
    std::vector<Stop> sorted;
  };
  // Missing ends take the nearest colour. A stop before 0 still shapes the colour at the edge:
  // halfway between red and blue, 127.5 is cut to 127. Of several stops at one offset the first
  // and the last stay, which keeps a hard edge. A top byte of zero counts as opaque, so halfway
  // between 0x80 and 0xFF gives 0xBF. An offset that is not a number drops its stop.
  const Case cases[] = {
      {"inside",
       {{0.8f, pure_blue}, {0.2f, pure_red}},
       {{0, pure_red}, {0.2f, pure_red}, {0.8f, pure_blue}, {1, pure_blue}}},
      {"before",
       {{-0.5f, pure_red}, {0.5f, pure_blue}},
       {{0, qvRGB(127, 0, 127)}, {0.5f, pure_blue}, {1, pure_blue}}},
      {"after", {{0, pure_red}, {1, pure_blue}, {1.5f, pure_red}}, {{0, pure_red}, {1, pure_blue}}},
      {"all after", {{1.5f, pure_red}, {2, pure_blue}}, {{0, pure_red}, {1, pure_red}}},
      {"hard edge",
       {{0, pure_red}, {0.5f, pure_red}, {0.5f, 0}, {0.5f, 0}, {0.5f, pure_blue}, {1, pure_blue}},
       {{0, pure_red}, {0.5f, pure_red}, {0.5f, pure_blue}, {1, pure_blue}}},
      {"opacities", {{-1, 0x80000000}, {1, 0}}, {{0, 0xBF000000}, {1, 0}}},
      {"no number", {{NAN, pure_red}}, {}},
  };
  for (const Case& c : cases) {
    const std::vector<Stop> sorted = qvSortStops(c.given);
    ASSERT_EQ(sorted.size(), c.sorted.size()) << c.name;
    for (std::size_t i = 0; i < sorted.size(); ++i) {
      EXPECT_EQ(sorted[i].offset, c.sorted[i].offset) << c.name << " " << i;
      EXPECT_EQ(sorted[i].color, c.sorted[i].color) << c.name << " " << i;
    }
  }
}

TEST(Brushes, PatternsOfDocumentsGoIntoContentAsTheyAre) {
  // Turns points from the bottom into units from the top: y = 500 becomes 10000 - 20 * 500 = 0.
  const qvMatrix of_page{20, 0, 0, -20, 0, 10000};  // 500 points high
  const auto shading = MakeShading();
  const auto pattern = qvMakeRef<qvPDFPattern>();
  pattern->PatternType = 2;
  pattern->Shading.Set(shading);
  pattern->Matrix = {1, 0, 0, 1, 30, 40};

  const auto filled = qvMakeRef<qvGradientBrush>();
  filled->SetPattern(*pattern, of_page);
  EXPECT_EQ(WritePattern(*filled, 10000).get(), pattern.get());
  // On a higher page it keeps its distance from the top, however often it is written.
  for (int i = 0; i < 2; ++i) {
    // 12000 units are 600 points, 100 more than before, so the offset grows from 40 to 140. The
    // second round must give 140 again and not 240, so the shift may not be stored in the source
    // pattern.
    const auto moved = WritePattern(*filled, 12000);
    ASSERT_TRUE(moved);
    EXPECT_NEAR(moved->GetMatrix().f, 140, 1e-4);
    EXPECT_EQ(moved->Shading.Get(), shading.get());
  }
  EXPECT_EQ(pattern->GetMatrix().f, 40);

  const auto painted = qvMakeRef<qvGradientBrush>();
  painted->SetShading(*shading, of_page);
  const auto around = WritePattern(*painted, 10000);
  ASSERT_TRUE(around);
  EXPECT_EQ(around->Shading.Get(), shading.get());
  // By itself a shading has no background, which a pattern would paint.
  shading->Background = {1, 1, 0};
  const auto bare = WritePattern(*painted, 10000);
  ASSERT_TRUE(bare);
  EXPECT_TRUE(bare->Shading->Background.IsEmpty());
  // The background alone goes; the axis with its four numbers has to remain.
  EXPECT_EQ(bare->Shading->Coords.GetCount(), 4u);
}

TEST(Brushes, ACellDocumentIsRepeated) {
  const auto document = MakeTestDocument();
  const auto brush = qvCreateBrush<qvPatternBrush>(*document);
  qvReportDoc& cell = brush->CreateCellDocument(*document, {0, 0, 200, 100}, qvTileMode::Tile, {});
  const auto mark = qvMakeRef<qvPDFObject>(qvObjectTypePolygon);
  qvPathBuilder path;
  path.AddRectangle({0, 0, 100, 100});
  mark->SetPath(path.Finish(), FillRule::Winding);
  mark->SetFill(qvFill::Solid(pure_red));
  mark->SetPen(qvPen::None());
  cell.AddObject(mark, 0);

  // The mark was added after the cell was created, so its content is taken when the pattern is
  // written. The cell's 200 by 100 units become steps of 10 by 5 points.
  const auto pattern = WritePattern(*brush, 10000);
  ASSERT_TRUE(pattern);
  EXPECT_EQ(pattern->XStep, 10);
  EXPECT_EQ(pattern->YStep, 5);
  const auto content = pattern->GetBody().GetData();
  ASSERT_TRUE(content);
  EXPECT_THAT(std::string(content->begin(), content->end()), testing::HasSubstr("1 0 0 rg"));
}

TEST(Brushes, PicturesMirrorEveryOtherTile) {
  struct Recorder : qvDC {
    void DrawImage(const qvDrawnImage& image) override {
      corners.push_back(image.placement.Apply({0, 0}));
    }
    std::vector<qvPointF> corners;
  };
  const auto picture = qvMakeRef<qvPicture>();
  picture->SetBoundRect(qvRect{0, 0, 100, 50});
  ASSERT_EQ(picture->LoadFromStream(ReadFileBytes(TestFile("tests/imaging/data/quad4.bmp"))), S_OK);
  const auto brush = qvMakeRef<qvImageBrush>();
  using Mode = qvTileMode;
  struct Case {
    Mode mode;
    qvPointF step;
    std::vector<qvPointF> corners;
  };
  // A mirrored tile is drawn back from its far edge: with FlipX the second picture has its origin
  // at 200 and runs down to 100. The step then spans two tiles, 2 * 100, and with FlipXY a block
  // of four.
  for (const Case& c : {Case{Mode::None, {0, 0}, {{0, 0}}}, Case{Mode::Tile, {100, 50}, {{0, 0}}},
                        Case{Mode::FlipX, {200, 50}, {{0, 0}, {200, 0}}},
                        Case{Mode::FlipXY, {200, 100}, {{0, 0}, {200, 0}, {0, 100}, {200, 100}}}}) {
    brush->SetPicture(picture, {0, 0, 100, 50}, c.mode, {});
    // As a record has carried it.
    qvRecordWriter writer;
    brush->Save(writer);
    const auto loaded = qvMakeRef<qvImageBrush>();
    qvRecordReader reader(writer.Bytes(), nullptr);
    ASSERT_TRUE(loaded->Load(reader));
    Recorder dc;
    loaded->DrawCell(dc);
    EXPECT_EQ(loaded->GetTiling()->step, c.step);
    EXPECT_EQ(dc.corners, c.corners);
  }
}

TEST(Brushes, LiveInTheRegistryAndItsStreams) {
  const auto document = MakeTestDocument();
  const auto gradient = qvCreateBrush<qvGradientBrush>(*document);
  qvGradient circle;
  circle.kind = qvGradient::Kind::Radial;
  circle.spread = qvGradient::Spread::Reflect;
  circle.end_radius = 50;
  circle.stops = {{0, pure_red}, {1, pure_blue}};
  gradient->SetGradient(circle);
  const auto pattern = qvCreateBrush<qvPatternBrush>(*document);
  EXPECT_EQ(gradient->GetSharedName(), "gradbrush0");
  // Both kinds of brush draw from one counter, so the second one gets 1.
  EXPECT_EQ(pattern->GetSharedName(), "patbrush1");
  // A kind that is refused leaves the style as it was.
  EXPECT_FALSE(pattern->SetKind(FillStyle{9}));
  EXPECT_EQ(pattern->GetStyle(), FillStyle::None);

  qvRecordWriter writer;
  document->GetSharedObjects().Save(writer);
  const auto other = MakeTestDocument();
  qvRecordReader reader(writer.Bytes(), other.get());
  std::vector<qvRef<qvObject>> loaded;
  ASSERT_TRUE(other->GetSharedObjects().Load(reader, loaded));
  // Gives null both for a name that is missing and for a brush of another type, so the result is
  // asserted before use.
  const auto find = [&](const char* name) {
    return dynamic_cast<qvGradientBrush*>(other->GetSharedObjects().FindSharedObject(name));
  };
  const qvGradientBrush* const copy = find("gradbrush0");
  ASSERT_TRUE(copy && copy->GetGradient());
  EXPECT_EQ(copy->GetStyle(), FillStyle::RadialGradient);
  EXPECT_EQ(copy->GetGradient()->end_radius, 50);
  EXPECT_EQ(copy->GetGradient()->spread, qvGradient::Spread::Reflect);
  EXPECT_EQ(copy->GetGradient()->stops.at(1).color, pure_blue);
}

}  // namespace
