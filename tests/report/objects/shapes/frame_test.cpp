/*
 * Tests frames by drawing them into a Recorder, which paints nothing and keeps the fill, pen and
 * text colours that were current at each call. Further tests send frames through records, copies
 * and PDF annotations and compare what comes back. Frames measure in twentieths of a point with y
 * going down, annotations in points with y going up, so the expected rectangles differ between the
 * two.
 */
#include <gmock/gmock.h>

#include "colorspace/images/image.h"
#include "pdf/document/annotations/annot_ex.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/shapes/frame.h"
#include "tests/report/objects/colors.h"
#include "tests/report/test_document.h"

namespace {

using Shape = qvFrame::Shape;

// What is drawn, and with what.
struct Recorder : qvDC {
  struct Drawn {
    qvRectF box;
    qvFill fill;
    qvPen pen;
  };
  void DrawPath(const qvPathRef& path, FillRule) override {
    // Fill and pen are copied at the moment of the call, since the state may change before the
    // next path.
    drawn.push_back({path->Bounds(), State().fill, State().pen});
  }
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>&, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override {
    glyphs_drawn += glyphs.size();
    text_matrix = em_to_page;
  }
  float DrawText(const qvTextRun& run) override {
    text_colors.push_back(State().text_color);
    return run.x;
  }
  std::vector<Drawn> drawn;
  std::vector<COLORREF> text_colors;
  std::size_t glyphs_drawn = 0;
  qvMatrix text_matrix;
};

// Draws into a new Recorder, so the count of one path holds for this drawing alone. A failed
// EXPECT does not return, hence the check for an empty list before the first entry is taken.
Recorder::Drawn DrawFigure(qvPDFObject& object) {
  Recorder dc;
  object.Draw(dc);
  EXPECT_EQ(dc.drawn.size(), 1u);
  return dc.drawn.empty() ? Recorder::Drawn() : dc.drawn[0];
}

TEST(Frames, AreFilledAsTheirAttributesSay) {
  const auto document = MakeTestDocument();
  const auto frame = qvMakeRef<qvFrame>(document.get(), Shape::Rectangle);
  // Only 4 units wide: the box drawn keeps its left edge at 100 and is widened to 10, so its right
  // edge is 110 and not 104.
  frame->SetBoundRect(qvRect{100, 100, 104, 500});
  EXPECT_EQ(DrawFigure(*frame).box, (qvRectF{100, 100, 110, 500}));  // thin, but to be seen
  EXPECT_FALSE(DrawFigure(*frame).fill.IsVisible());

  frame->SetAttribute(u"BackColor", static_cast<std::int32_t>(pure_red));
  frame->SetAttribute(u"FillStyle", 1);
  EXPECT_EQ(DrawFigure(*frame).fill, qvFill::Solid(pure_red));
  frame->SetAttribute(u"Opacity", 50);
  // Half of 255 is 127.5, cut to 127, and goes into the byte above the three colour bytes.
  EXPECT_EQ(DrawFigure(*frame).fill, qvFill::Solid(pure_red | 127u << 24));
  frame->SetAttribute(u"Opacity", 0);
  EXPECT_FALSE(DrawFigure(*frame).fill.IsVisible());

  const auto brush = qvMakeRef<qvGradientBrush>(document.get());
  qvGradient gradient;
  gradient.end = {100, 0};
  gradient.stops = {{0, pure_red}, {1, 0}};
  brush->SetGradient(gradient);
  frame->SetFill(qvFill::Brush(brush.get()));
  frame->SetAttribute(u"FillStyle", 5);
  // Compared by pointer: until the frame is moved, it draws with the very brush it was given.
  EXPECT_EQ(DrawFigure(*frame).fill.brush.get(), brush.get());
  // Asked for its name, the brush gets one, by which copies find it.
  AttributeValue name;
  frame->GetAttribute(u"FillBrushRefID", name);
  EXPECT_EQ(name.ToString().ToUTF8(), "gradbrush0");
  qvRecordWriter writer;
  frame->Save(writer);
  // The reader is given the same document, where the brush lives. The frame read back must hold
  // that brush itself; an equal one would fail the comparison of pointers.
  const auto loaded = qvRecordReader(writer.Bytes(), document.get()).ReadObject();
  auto* const copy = dynamic_cast<qvFrame*>(loaded.get());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetFill().brush.get(), brush.get());

  // Moved with the frame; whoever else has the brush keeps it where it is.
  static_cast<qvPDFObject&>(*frame).Move(50, 70);
  // The figure returned is a temporary, so this reference is what keeps its brush alive for the
  // checks below.
  const qvRef<IqvFill> moved = DrawFigure(*frame).fill.brush;
  ASSERT_TRUE(moved && moved->GetGradient());
  EXPECT_EQ(moved->GetGradient()->matrix, qvMatrix::Translation(50, 70));
  EXPECT_EQ(brush->GetGradient()->matrix, qvMatrix());

  // The mark for conditional printing shows only in design: the pen stays black while the document
  // runs and turns green after the change of state.
  frame->SetAttribute(u"PrintWhen", 1);
  EXPECT_EQ(DrawFigure(*frame).pen.GetColor(), 0u);
  document->SetReportState(qvReportDoc::ReportState::qvReportStateDesign);
  EXPECT_EQ(DrawFigure(*frame).pen.GetColor(), qvRGB(0, 255, 0));
}

TEST(Frames, ShowTheirTextUnlessItIsAComment) {
  const auto document = MakeTestDocument();
  const auto frame = qvMakeRef<qvFrame>(document.get(), Shape::Rectangle);
  frame->SetBoundRect(qvRect{1000, 1000, 5000, 3000});
  frame->SetAttribute(u"TextFont", u"Arial,20,700,0,0,0,0");
  frame->SetAttribute(u"Text", u"Müller");
  frame->SetAttribute(u"TextColor", static_cast<std::int32_t>(pure_red));
  // In the font text, 700 is the weight, which gives bold, and 20 is the size, kept as 200000, ten
  // thousand to the point.
  const TextFormat format = frame->GetRichText().GetFormatAt(0);
  EXPECT_TRUE(format.Has(TextAttribute::Bold));
  EXPECT_EQ(format.Get(TextAttribute::Size), 200000);
  Recorder dc;
  frame->Draw(dc);
  EXPECT_THAT(dc.text_colors, testing::ElementsAre(pure_red));
  frame->SetAnnotation(true);
  // A second Recorder, because the first still holds the colour from the drawing before.
  Recorder comment;
  frame->Draw(comment);
  EXPECT_TRUE(comment.text_colors.empty());
}

TEST(Frames, TakeTextWithTags) {
  const auto frame = qvMakeRef<qvFrame>();
  AttributeValue value;
  // The compiler leaves one backslash, which makes the following < a plain character and not the
  // start of a tag. The plain text is then "1 < 2 yes", where yes takes positions 6 to 8, so
  // position 7 below is its e.
  frame->SetAttribute(u"FormattedText", u"1 \\< 2 <b>yes</b>");
  frame->GetAttribute(u"Text", value);
  EXPECT_EQ(value.ToString().ToUTF8(), "1 < 2 yes");
  EXPECT_TRUE(frame->GetRichText().GetFormatAt(7).Has(TextAttribute::Bold));
  frame->GetAttribute(u"FormattedText", value);
  // Looks for a part only, so other markup may stand around the text.
  EXPECT_THAT(value.ToString().ToUTF8(), testing::HasSubstr("1 \\< 2 <b>yes</b>"));
}

TEST(Frames, AreCopiedWithAllThatTheyHave) {
  const auto document = MakeTestDocument();
  const auto frame = qvMakeRef<qvFrame>(document.get(), Shape::None);
  frame->SetAttribute(u"Text", u"one two");
  // Italic begins at 4, the t of "two"; the space at 3 must stay as it was, which shows that the
  // copy keeps the borders of a format.
  frame->GetFormattedText()->SetAttribute(4, 6, TextAttribute::Italic, 1);
  // The type asked for is an ellipse, but the source frame has no shape, and the copy must follow
  // the source.
  const auto copy = document->CreateObject(qvObjectTypeEllipse, frame.get());
  auto* const other = dynamic_cast<qvFrame*>(copy.get());
  ASSERT_TRUE(other);
  EXPECT_EQ(other->GetShape(), Shape::None);
  EXPECT_EQ(other->GetRichText().GetPlainText().ToUTF8(), "one two");
  EXPECT_FALSE(other->GetRichText().GetFormatAt(3).Has(TextAttribute::Italic));
  EXPECT_TRUE(other->GetRichText().GetFormatAt(4).Has(TextAttribute::Italic));
}

TEST(Frames, OfOtherProgramsComeBackWithTheirColours) {
  const auto document = MakeTestDocument();
  struct Case {
    const char* text;
    qvFill fill;
    COLORREF line;
    int opacity;
  };
  // White, but of style None. Colour and style are compared separately below, so a solid white
  // fill would not pass for no fill.
  const qvFill none{FillStyle::None, HatchStyle::None, qvRGB(255, 255, 255), {}};
  // C colours the line and IC the fill; without IC there is no fill. CA becomes a percentage, 0.5
  // giving 50, and the line keeps its full colour even at 0.
  for (const Case& c : {Case{"/C [1 0 0] /CA 0.5", none, pure_red, 50},
                        {"/C [0 0 0] /IC [1 0 0]", qvFill::Solid(pure_red), 0, 100},
                        {"/C [1 0 0] /CA 0", none, pure_red, 0}}) {
    const auto annotation = qvMakeRef<qvPDFAnnotEx>("Square");
    ASSERT_TRUE(annotation->ReadText(std::string("<< /Subtype /Square /Rect [100 100 200 150] ") +
                                     "/Contents (text) " + c.text + " >>"));
    const auto frame = qvMakeRef<qvFrame>(document.get());
    frame->SetPage(0);
    ASSERT_EQ(frame->ReadFromPDFAnnotation(*annotation), S_OK);
    EXPECT_EQ(frame->GetFill().color, c.fill.color) << c.text;
    EXPECT_EQ(frame->GetFill().style, c.fill.style) << c.text;
    EXPECT_EQ(frame->GetOpacity(), c.opacity) << c.text;
    EXPECT_EQ(frame->GetPen().GetColor(), c.line) << c.text;
    // The annotation names no width, so it is PDF's default of one point, 20 units.
    EXPECT_EQ(frame->GetPen().GetWidth(), 20) << c.text;
    // Nothing was changed since reading, so writing answers the same annotation and gives it no
    // appearance.
    EXPECT_EQ(frame->WriteToPDFAnnotation().get(), annotation.get());
    EXPECT_TRUE(annotation->AP.IsEmpty());
  }
}

TEST(Frames, BecomeAnnotationsThatShowThem) {
  const auto document = MakeTestDocument();
  const auto frame = qvMakeRef<qvFrame>(document.get(), Shape::Oval);
  frame->SetPage(0);
  // In points this is 50 to 150 across and, on a page 500 high, 400 to 450 up. The pen of 40 is 2
  // points wide; its outer half adds 1 on every side, which makes 49, 399, 151, 451.
  frame->SetBoundRect(qvRect{1000, 1000, 3000, 2000});
  frame->SetPen(qvPen(40, pure_red));
  frame->SetAttribute(u"BackColor", 0xFFFFFF);
  frame->SetAttribute(u"FillStyle", 1);
  frame->SetAttribute(u"Text", u"Łódź");
  const auto annotation = frame->WriteToPDFAnnotation();
  ASSERT_TRUE(annotation);
  EXPECT_EQ(annotation->Subtype, "Circle");
  EXPECT_EQ(annotation->Contents.ToUTF8(), "Łódź");
  EXPECT_EQ(frame->GetRichText().GetPlainText().ToUTF8(), "Łódź");
  // The line lies half outside.
  EXPECT_EQ(annotation->GetRect(), (qvRectF{49, 399, 151, 451}));
  const auto form = annotation->FindAppearanceByState();
  ASSERT_TRUE(form);
  const auto content = form->GetBody().GetData();
  ASSERT_TRUE(content);
  // RG sets the colour of lines, rg that of fills, so this finds the red outline and not the white
  // inside.
  EXPECT_THAT(std::string(content->begin(), content->end()), testing::HasSubstr("1 0 0 RG"));

  // Read again, a white frame with a red line is that.
  const auto read = qvMakeRef<qvFrame>(document.get());
  read->SetPage(0);
  ASSERT_EQ(read->ReadFromPDFAnnotation(*annotation), S_OK);
  EXPECT_EQ(read->GetShape(), Shape::Oval);
  // The half line is taken off again. Taken as it is, the annotation's rectangle would give 980,
  // 980, 3020, 2020.
  EXPECT_EQ(read->GetIntegerRect(), frame->GetIntegerRect());
  EXPECT_EQ(read->GetFill(), qvFill::Solid(qvRGB(255, 255, 255)));
  EXPECT_EQ(read->GetPen().GetColor(), pure_red);
  EXPECT_EQ(read->GetPen().GetWidth(), 40);
}

}  // namespace
