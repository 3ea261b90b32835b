// Attributes whose effect lies elsewhere than in the object: on the screen, in the saved file, or
// among the other objects of the document.
#include "core/text/dates.h"
#include "platform/canvas/canvas.h"
#include "report/document/showing/current_page.h"
#include "report/document/showing/rendering.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/pattern_brush.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/polygon.h"
#include "tests/report/document/editing.h"
#include "tests/report/objects/annotations/annotated_file.h"
#include "tests/report/objects/colors.h"

namespace {

constexpr std::uint32_t blue_pixel = 0x0000FF, white_pixel = 0xFFFFFF;

// Without a pen the frame is just its filled area, so its edges fall on known pixels.
qvRef<qvPDFObject> AddBlueFrame(Editing& editing, const qvRect& place) {
  const auto frame = editing.Create(qvObjectTypeFrame, place);
  frame->SetFill(qvFill::Solid(pure_blue));
  frame->SetPen(qvPen::None());
  return frame;
}

TEST(Effects, NothingIsDrawnBesideThePageUnlessTheDocumentAllowsIt) {
  Editing editing(1);
  AddBlueFrame(editing, {3000, 800, 5000, 1200})->SetSelected(true);
  // Each call draws the page anew at 20 units to a pixel, on a canvas of 300 pixels where the page
  // ends at 200. The frame runs from 3000 / 20 = 150 to 250 and so reaches beyond it.
  const auto row = [&](int y) {
    qvCanvas canvas(300, 100, 0xFFFFFFFF);
    canvas.SetMatrix(qvMatrix::Scale(0.05, 0.05));
    EXPECT_EQ(qvDrawCurrentPage(*editing.document, canvas, false, 0), S_OK);
    std::vector<std::uint32_t> pixels;
    for (const std::uint32_t pixel : canvas.Row(y))
      pixels.push_back(pixel & 0xFFFFFF);
    return pixels;
  };
  EXPECT_EQ(row(50)[199], blue_pixel);
  EXPECT_EQ(row(50)[200], white_pixel);
  // This handle at the corner (5000, 800) lies beside the page and is drawn although the frame
  // itself is cut off there.
  EXPECT_EQ(row(40)[250], 0u);  // a handle
  editing->SetAttribute(u"ClipToBoundaries", false);
  EXPECT_EQ(row(50)[200], blue_pixel);
}

TEST(Effects, HiddenHasABitForEachStateOfTheDocument) {
  using enum qvReportDoc::ReportState;
  struct Case {
    int hidden;
    bool running, designing, saved;
  };
  // A value of 1 hides the object in the running document, 2 in the designer. With -1 the designer
  // still shows it, just as with 1. The value has to reach the saved file too, where the reopened
  // document shows the same as the running one.
  for (const Case& c :
       {Case{1, false, true, false}, {2, true, false, true}, {-1, false, true, false}}) {
    Editing editing(1);
    AddBlueFrame(editing, {2000, 800, 3000, 1200})->SetAttribute(u"Hidden", c.hidden);
    const auto is_shown = [](Editing& in) {
      return Draw(*in.document, 0).At(125, 50) == blue_pixel;
    };
    EXPECT_EQ(is_shown(editing), c.running) << c.hidden;
    Editing saved;
    saved->OpenFile(editing.Save());
    EXPECT_EQ(is_shown(saved), c.saved) << c.hidden;
    editing->SetReportState(qvReportStateDesign);
    EXPECT_EQ(is_shown(editing), c.designing) << c.hidden;
  }
}

TEST(Effects, APolygonIsDrawnWhereItsPointsAreFarFromItsRectangle) {
  Editing editing(1);
  const auto object = editing.Create(qvObjectTypePolygon, {0, 0, 200, 200});
  object->SetPen(qvPen(100, pure_blue));
  static_cast<qvPolygon&>(*object).AddPoint({0, 1000}, qvPolygon::MoveTo);
  static_cast<qvPolygon&>(*object).AddPoint({4000, 1000}, qvPolygon::LineTo);
  // The part begins at x = 3000, far from the rectangle that ends at 200, so leaving out objects
  // by their rectangle would lose the line. The stroke is 100 wide around y = 1000, so the first
  // row of pixels lies inside it.
  const auto part = editing->RenderPageToImage(0, {.area = {3000, 1000, 3200, 1200}});
  EXPECT_EQ(part->Row(0)[0] & 0xFFFFFF, blue_pixel);
}

TEST(Effects, APointOfAnUnfinishedCurveCanBeMoved) {
  Editing editing(1);
  const auto object = editing.Create(qvObjectTypePolygon, {0, 0, 1000, 1000});
  auto& polygon = static_cast<qvPolygon&>(*object);
  // A Bézier segment needs three points and has one here. Once SizingPoint selects that point,
  // Move shifts it: 500 + 100 = 600.
  polygon.AddPoint({500, 500}, qvPolygon::BezierTo);
  polygon.SetAttribute(u"SizingPoint", 0);
  polygon.Move(100, 0);
  EXPECT_EQ(polygon.GetPoint(0), (qvPointF{600, 500}));
}

TEST(Effects, NoObjectTakesTheNameOfAnother) {
  Editing editing(1);
  const auto first = editing.Create(qvObjectTypeLine, {}, 1, "taken");
  for (const ObjectTypeConstants type :
       {qvObjectTypeArrow, qvObjectTypeFrame, qvObjectTypeText, qvObjectTypePicture,
        qvObjectTypeBarcode, qvObjectTypeGroup, qvObjectTypeStickyNote, qvObjectTypeAnnotation,
        qvObjectTypeFormXObject}) {
    const auto object = editing.Create(type, {});
    object->SetAttribute(u"Name", u"taken");
    // The expression has to match the whole name, so the plain name without a number fails.
    EXPECT_THAT(object->GetName().ToUTF8(), testing::MatchesRegex("taken[0-9]+")) << int(type);
  }
}

TEST(Effects, TheDatesOfTheDocumentComeFromItsFileAndGoThere) {
  Editing editing(1);
  const std::string date = "D:20010203040506Z";
  EXPECT_EQ(editing->SetAttribute(u"CreationDate", Text(date)), S_OK);
  // A refused value must leave the earlier date in place, which the saved file shows below. Dates
  // are compared after parsing, so their spelling may differ.
  EXPECT_EQ(editing->SetAttribute(u"CreationDate", u"yesterday"), E_INVALIDARG);
  Editing saved;
  saved->OpenFile(editing.Save());
  const auto read = [&](const char16_t* name) {
    return qvParsePDFDate(Get(*saved.document, name).ToString().ToUTF8());
  };
  EXPECT_EQ(read(u"CreationDate"), qvParsePDFDate(date));
  EXPECT_GT(read(u"ModDate"), read(u"CreationDate"));
}

TEST(Effects, SizesOfWordsComeBackThroughTheTaggedText) {
  Editing editing(1);
  const qvRef<qvPDFObject> read =
      *std::ranges::find(editing->GetPage(0)->GetObjects(), qvObjectTypeText, &qvObject::GetType);
  for (const auto& object : {read, editing.Create(qvObjectTypeText, {0, 0, 4000, 900}),
                             editing.Create(qvObjectTypeFrame, {0, 900, 4000, 2000})}) {
    object->SetAttribute(u"TextFont", u"Arial,10,400,0,0,0,0");
    object->SetAttribute(u"Text", u"small LARGE small");
    // Characters 6 to 10 are the word in capitals, the last one included. Sizes count
    // ten-thousandths of a point, so 120000 is 12 points against the font's 10.
    object->GetFormattedText()->SetAttribute(6, 10, TextAttribute::Size, 120000);
    const AttributeValue tagged = Get(*object, u"FormattedText");
    // Setting other text in between makes sure that the sizes come from the tagged text and not
    // from what the object still held.
    object->SetAttribute(u"Text", u"other");
    object->SetAttribute(u"FormattedText", tagged);
    EXPECT_EQ(object->GetFormattedText()->GetAttributeValueAt(TextAttribute::Size, 0), 100000);
    const TextFormat& large = object->GetFormattedText()->GetFormatAt(6);
    EXPECT_TRUE(large.Has(TextAttribute::Size) && large.Get(TextAttribute::Size) == 120000);
  }
}

TEST(Effects, TextOfOldRecordsGetsTheColourOfItsObject) {
  // The record is put together by hand: a head, then attribute ids with their values, then a
  // closing zero. The text stands before its colour, so the colour has to reach text that has
  // already been read.
  qvRecordWriter writer;
  writer.Write(std::uint16_t{3});
  writer.Write(static_cast<std::int32_t>(qvObjectTypeFrame));
  const auto frame = qvMakeRef<qvFrame>();
  writer.Write(frame->FindAttribute(u"Text")->Id);
  writer.WriteNarrow("old");
  writer.Write(frame->FindAttribute(u"TextColor")->Id);
  writer.Write(pure_blue);
  writer.Write(std::uint16_t{0});
  qvRecordReader reader(writer.Bytes(), nullptr);
  ASSERT_TRUE(frame->Load(reader));
  EXPECT_EQ(frame->GetRichText().GetAttributeValueAt(TextAttribute::Colour, 1), int(pure_blue));
}

TEST(Effects, PatternsMirrorEveryOtherTile) {
  Editing editing(1);
  const auto brush = qvMakeRef<qvPatternBrush>(editing.document.get());
  qvReportDoc& cell =
      brush->CreateCellDocument(*editing.document, {0, 0, 400, 400}, qvTileMode::FlipXY, {});
  const auto corner = qvMakeRef<qvFrame>(&cell, qvFrame::Shape::Rectangle);
  corner->SetBoundRect(qvRect{0, 0, 160, 160});
  corner->SetFill(qvFill::Solid(pure_blue));
  corner->SetPen(qvPen::None());
  cell.AddObject(corner, 0);
  const auto copy = qvMakeRef<qvPatternBrush>(editing.document.get());
  // The copy has to bring the cell along, since the frame below is filled with the copy.
  ASSERT_TRUE(copy->CopyFrom(*brush));
  AddBlueFrame(editing, {0, 0, 4000, 2000})->SetFill(qvFill::Brush(copy.get()));

  // Tiles of 20 pixels; four marks meet at every other corner.
  const PagePicture shown = Draw(*editing.document, 0);
  // Mirrored marks of 8 pixels meet around (120, 80), so points 4 pixels to either side are blue.
  // Unmirrored tiles would have a mark from (100, 60) to (108, 68), which is why (104, 64) has to
  // be white.
  for (const int x : {116, 124}) {
    for (const int y : {76, 84})
      EXPECT_EQ(shown.At(x, y), blue_pixel) << x << ' ' << y;
  }
  EXPECT_EQ(shown.At(104, 64), white_pixel);
  EXPECT_LT(editing.DifferenceWhenSaved(0), 0.005);
}

TEST(Effects, WhatNoKeyCanSayGoesIntoThePictureOfAnAnnotation) {
  const std::string line = "/Subtype/Line/Rect[5 5 95 95]/L[30 50 70 50]/C[1 0 0]/BS<</W 16>>";
  const std::string square = "/Subtype/Square/Rect[20 20 80 80]/C[1 0 0]/BS<</W 24>>";
  struct Case {
    std::string keys;
    const char16_t* name;
    AttributeValue value;
  };
  for (const Case& c :
       {Case{line, u"LineCap", 2},
        {square, u"LineJoin", 2},
        {square, u"ClipPoints", AttributeValue::Points{{0, 0}, {300, 0}, {300, 900}, {0, 900}}}}) {
    AnnotatedFile file({{c.keys}});
    const PagePicture before = file.Shown();
    ASSERT_EQ(file.Annotation(0).SetAttribute(c.name, c.value), S_OK);
    // The change has to show in more than 100 pixels, and the other reader, drawing from the saved
    // file, may differ in fewer than 10.
    EXPECT_GT(CountDifferences(file.Shown(), before), 100);
    EXPECT_LT(CountDifferences(file.Shown(), DrawWith(Reader::Mu, file.Save())), 10);
  }
}

TEST(Effects, ANoteOfAnotherProgramTakesABorder) {
  AnnotatedFile file({{"/Subtype/Text/Rect[20 41 36 60]/C[1 0 0]"}});
  const PagePicture before = file.Shown();
  file.Annotation(0).SetAttribute(u"BorderColor", pure_blue);
  file.Annotation(0).SetAttribute(u"BorderWidth", 4);
  // Inside of the left edge.
  EXPECT_EQ(file.Shown().At(21, 50), 0x0000FFu);
  EXPECT_EQ(DrawWith(Reader::Mu, file.Save()).At(21, 50), 0x0000FFu);
  // A single step takes back both settings, the colour and the width.
  file.undo.Undo();
  EXPECT_EQ(file.Shown(), before);
}

TEST(Effects, MarkedTextFollowsEdgesThatAreSetAndThenMoved) {
  AnnotatedFile file(
      {{"/Subtype/Highlight/Rect[20 30 60 50]/QuadPoints[20 50 60 50 20 30 60 30]"}});
  qvPDFObject& mark = file.Annotation(0);
  // The quad must follow both edges, so 20 to 60 across becomes 30 to 70. Moving down by 200 units
  // takes 10 points off its height on the page, from 30 and 50 to 20 and 40.
  mark.SetAttribute(u"Right", 70 * 20);
  mark.SetAttribute(u"Left", 30 * 20);
  mark.Move(0, 10 * 20);
  file.Save();
  EXPECT_THAT(file.Saved("pages/1/Annots/1/QuadPoints"),
              testing::HasSubstr("30 40 70 40 30 20 70 20"));
}

}  // namespace
