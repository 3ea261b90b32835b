// What happens to the objects of a page goes into its content, and nothing else does.
#include <gmock/gmock.h>

#include <functional>

#include "core/streams/stream.h"
#include "pdf/syntax/reading/lexer.h"
#include "report/content/writing/editable_content.h"
#include "report/document/editing/object_request.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/polygon.h"
#include "report/pages/report_page.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/spent_page.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// In content this reads "1 0.502 0 rg", as 128 / 255 is 0.50196; tests look for that string to
// find a new square.
constexpr COLORREF orange = qvRGB(255, 128, 0);

// The square reaches from 10 to 70 points both ways, as 20 twips make a point. It is on no page
// until a caller adds it.
qvRef<qvPDFObject> MakeSquare(qvReportDoc& document) {
  auto frame = qvMakeRef<qvFrame>(&document, qvFrame::Shape::Rectangle);
  frame->SetBoundRect(qvRect{200, 200, 1400, 1400});
  frame->SetFill(qvFill::Solid(orange));
  return frame;
}

TEST(PageWriter, AppendsWithoutMakingObjectsOfTheContent) {
  // Apart from the empty one, each content leaves something behind that could spoil what is
  // appended: a scale, a clip with open q's, surplus Q's, an open layer, text object and string,
  // or a path that was never painted.
  for (const char* const content :
       {"", "2 0 0 2 0 0 cm 1 0 0 rg 0 0 20 20 re f", "0.5 0 0 0.5 0 0 cm q q 0 0 9 9 re W n",
        "1 0 0 rg Q Q 0 0 50 50 re f", "/OC /Off BDC BT /Text 9 Tf (open",
        "/Half gs 0 0 m 9 9 l"}) {
    TestPage page(content);
    page.document->AddObject(MakeSquare(*page.document), 0);
    const std::string first = SavedContent(*page.document);
    EXPECT_THAT(first, HasSubstr("1 0.502 0 rg"));
    // A second save must not append the square once more.
    EXPECT_EQ(SavedContent(*page.document), first);
    // Asked before the comparison below, which draws the page and may well need its objects.
    EXPECT_FALSE(page.document->GetPage(0)->IsInterpreted());
    EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0) << content;
  }
}

TEST(PageWriter, FailsWhenTimeEndsBeforeAllIsWritten) {
  TestPage page("0 0 9 9 re f");
  page.document->AddObject(MakeSquare(*page.document), 0);
  {
    // Time counts as used up while this lives. The save must then fail with one error instead of
    // writing a page without the square; after the block, the same document saves completely.
    const SpentPage work;
    EXPECT_FALSE(page.document->SaveToStream(std::make_shared<qvBasicStream>()));
    EXPECT_EQ(page.document->GetErrors().size(), 1u);
  }
  EXPECT_THAT(SavedContent(*page.document), HasSubstr("1 0.502 0 rg"));
}

TEST(PageWriter, FailsWhenThePictureOfAnAnnotationCannotBeMade) {
  // With this table the objects can still be made, and only the save finds that it can't draw
  // them. It must fail then, as a file without their pictures would look complete.
  qvPDFClassTable without_forms;
  qvAddFontClasses(without_forms);
  qvAddDocumentClasses(without_forms);
  for (const ObjectTypeConstants type : {qvObjectTypeStickyNote, qvObjectTypeField}) {
    for (const bool has_forms : {true, false}) {
      const auto document = qvMakeRef<qvReportDoc>(has_forms ? PageClasses() : without_forms);
      document->AddPage(0);
      qvRef<qvObject> made;
      ASSERT_EQ(document->CreateObject({.type = type, .name = qvString::FromUTF8("A")}, made),
                S_OK);
      dynamic_cast<qvPDFObject&>(*made).SetBoundRect(qvRect{200, 200, 1400, 600});
      // The expected result is `has_forms` itself, so the same steps cover both success and
      // failure for each type.
      EXPECT_EQ(bool(document->SaveToStream(std::make_shared<qvBasicStream>())), has_forms)
          << int(type);
    }
  }
}

// Each element leans on state that was set before it, or leaves some for those behind it.
const char* const contents[] = {
    "q 2 0 0 2 4 4 cm 1 0 0 rg 0 0 20 20 re f 3 w [4 2] 1 d 0 0 1 RG 5 30 m 40 30 l S "
    "25 5 m 40 5 l 30 20 l b Q 0 1 0 0 k [5 3] 0 d 60 70 30 20 re B",
    "10 10 60 60 re W n 0 1 0 rg q 1 0 0 1 5 5 cm 0 0 m 90 0 l 0 90 l W n 0 0 30 30 re f "
    "/Half gs 20 20 90 90 re f Q 50 50 40 40 re f",
    "1 0 0 rg 20 20 40 40 re W f 0 0 1 rg 0 0 50 50 re 0 1 0 rg f 45 45 50 50 re f",
    "BT /Text 12 Tf 2 Tc 80 Tz 3 Ts 10 80 TD (One) Tj [(tw) -300 (o)] TJ 14 TL (three) ' 4 1 (a b) "
    "\" "
    "(c d) Tj T* (last) Tj ET",
    "BT /Box 10 Tf 0.8 0.6 -0.6 0.8 20 20 Tm /P <</MCID 0>> BDC (A) Tj (AA) Tj EMC (A) Tj ET",
    "BT /Box 10 Tf 5 70 Td (A) Tj /Down 12 Tf <034B034C> Tj /Box 8 Tf (A) Tj (A) Tj 30 -9 Td (A) "
    "Tj "
    "ET",
    "q BT /Text 60 Tf 4 Tr 5 30 Td (H) Tj 7 Tr (E) Tj ET 1 0 0 rg 0 0 100 50 re f 0 60 100 9 re f "
    "Q "
    "0 0 9 9 re f",
    "/Pattern cs /Stripes scn 0 0 40 40 re f /Inked cs 0 0 1 /Ink scn 50 0 40 40 re f "
    "q 0 50 60 20 re W n /Across sh Q /Pattern CS /Fade SCN 0 g 6 w 20 80 50 10 re B",
    "/Pattern cs /Fade scn /Pattern CS /Fade SCN 3 w BT /Box 20 Tf 10 10 Td (AA) Tj /Text 50 Tf "
    "0 30 Td 1 Tr (H) Tj 0 Tr 0 g (E) Tj ET",
    "/Negative gs 1 0 0 rg 0 0 40 40 re f /Red Do 0 1 0 rg 50 50 40 40 re f",
    "q 0.5 0 0 1 20 0 cm /Masked gs 0 0 100 40 re f 6 w 20 50 60 20 re S Q /Red Do /Half gs /Group "
    "Do",
    "0 0 20 20 re f /OC /Off BDC 10 10 40 40 re f 30 30 40 40 re f EMC 60 60 20 20 re f",
    "q 40 0 0 40 10 10 cm BI /W 2 /H 1 /BPC 8 /CS /G /F /AHx ID 20 C0> EI Q Q 0 0 1 rg q "
    "30 30 50 50 re f 2 0 0 2 0 0 cm 0 0 10 10 re f",
};

using Change = std::function<void(qvReportPage&, qvPDFObject&)>;
// Each change gets an object that lies on the page, and its name appears in the message of a
// failure.
const std::pair<const char*, Change> changes[] = {
    {"drawn again", [](qvReportPage&, qvPDFObject& object) { object.SetModified(true); }},
    {"coloured",
     [](qvReportPage&, qvPDFObject& object) {
       // What SetAttribute returns is ignored, so an object that refuses one of the colours still
       // goes through the comparison.
       for (const char16_t* const name : {u"BackColor", u"StrokeColor"})
         object.SetAttribute(name, orange);
     }},
    {"moved", [](qvReportPage&, qvPDFObject& object) { object.Move(300, -140); }},
    {"deleted", [](qvReportPage& page, qvPDFObject& object) { page.RemoveObject(object); }},
    {"sent back",
     [](qvReportPage& page, qvPDFObject& object) { page.AddObject(page.RemoveObject(object), 0); }},
    {"brought forward",
     [](qvReportPage& page, qvPDFObject& object) { page.AddObject(page.RemoveObject(object)); }},
    {"laid over a new one",
     [](qvReportPage& page, qvPDFObject& object) {
       // The new square takes the object's index and pushes it up by one: an object at 2 moves to
       // 3, right above the square. The index has to be found before the page's list changes.
       const auto place = std::find(page.GetObjects().begin(), page.GetObjects().end(), &object) -
                          page.GetObjects().begin();
       page.AddObject(MakeSquare(*page.GetDocument()), static_cast<std::size_t>(place));
     }},
};

// The margins differ, 2 at the sides and 4 above and below, which leaves 96 by 92 points; a mix-up
// of the axes on the turned page thus shows.
void TurnAndCrop(TestPage& page) {
  page.Page().GetPageFormat().Rotation = 90;
  page.Page().GetPageFormat().SetCropBox(2, 4, 98, 96);
}

TEST(PageWriter, ShowsWhatTheObjectsShowAfterAnyChange) {
  for (const char* const content : contents) {
    // Only counts the objects. The page is a temporary, as each case below starts from a fresh one
    // that no earlier change has touched.
    const std::size_t count = TestPage(content).document->GetPage(0)->GetObjects().size();
    for (std::size_t i = 0; i < count; ++i) {
      for (const auto& [name, change] : changes) {
        TestPage page(content);
        // Objects with odd numbers are tested on a turned and cropped page, the others on a plain
        // one, so a content with a single object is never turned here.
        if (i % 2 == 1) TurnAndCrop(page);
        qvReportPage& report = *page.document->GetPage(0);
        // The reference keeps the object alive when the change removes it from the page.
        const qvRef<qvPDFObject> object = report.GetObjects()[i];
        if (object->IsAnnotation()) continue;
        change(report, *object);
        // Kept in a variable, unlike in CountDifferencesAfterSave, so that a failure can print the
        // content that was written.
        const qvRef<qvReportDoc> saved = SaveAndOpen(*page.document);
        const Bytes written = saved->Pdf().GetPagePtr(0)->GetContent();
        EXPECT_EQ(CountDifferences(*page.document, *saved), 0)
            << "object " << i << " " << name << " in\n"
            << content << "\nbecame\n"
            << std::string(written.begin(), written.end());
      }
    }
  }
}

TEST(PageWriter, RoundsOfEditingDoNotAddUp) {
  for (const char* const content : contents) {
    TestPage page(content);
    qvRef<qvReportDoc> document = page.document;
    // The length after round 2 is the measure, when the moves by 20 and -20 have cancelled out for
    // the first time; they have done so again after round 8. With 500 bytes then, 550 may be left
    // at the end. Anything that a save wraps around the content again each time would exceed that
    // after six more rounds.
    std::size_t length = 0;
    for (int round = 1; round <= 8; ++round) {
      for (const qvRef<qvPDFObject>& object : document->GetPage(0)->GetObjects())
        object->Move(round % 2 == 0 ? -20.0f : 20.0f, 0);
      // The 0 is the number of the page here, whereas in qvReportPage::AddObject it is a place
      // among the objects. The square lands on top, so the next line deletes just that one.
      document->AddObject(MakeSquare(*document), 0);
      document->DeleteObject(*document->GetPage(0)->GetObjects().back());
      document = SaveAndOpen(*document);
      if (round == 2) length = document->Pdf().GetPagePtr(0)->GetContent().size();
    }
    const Bytes last = document->Pdf().GetPagePtr(0)->GetContent();
    EXPECT_LE(last.size(), length + length / 10) << content << "\nbecame\n"
                                                 << std::string(last.begin(), last.end());
  }
}

TEST(PageWriter, ObjectsTurnWithTheirPageAsItsContentDoes) {
  for (const char* const content : contents) {
    TestPage page(content);
    // Makes the objects before the page turns. Otherwise they would be read from the turned page
    // afterwards, and nothing would have to turn with it.
    page.document->GetPage(0)->GetObjects();
    page.document->RotatePage(0, 90);
    // Turning the objects must not mark them as changed, or they would be written anew.
    EXPECT_EQ(SavedContent(*page.document), content);
    EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0) << content;
  }
}

TEST(PageWriter, LeavesAllElseByteForByte) {
  // Holds what a writer would tend to tidy up: a comment, two blanks in a row, a number with a
  // needless zero and an unknown operator.
  const std::string before = "% note\n/P <</MCID 7>> BDC 0 0 0 1 k  1.50 2 odd ";
  const std::string after = " EMC 5 5 m 9 9 l S";
  const std::string content = before + "10 10 20 20 re f" + after;
  TestPage page(content);
  qvReportPage& report = *page.document->GetPage(0);
  const qvRef<qvPDFObject> square = report.GetObjects()[0];
  EXPECT_EQ(report.GetMarkedContent(*square)->mcid, 7);
  EXPECT_EQ(SavedContent(*page.document), content);

  // 20 twips are one point, so the left edge goes from 10 to 11. The rectangle comes back written
  // from its upper edge, 10 + 20 = 30, with a height of -20.
  square->Move(20, 0);
  const std::string moved = SavedContent(*page.document);
  EXPECT_THAT(moved, HasSubstr(before.substr(0, before.size() - 1)));
  // The object ends with its own Q, and what followed it in the old content comes right behind,
  // unchanged.
  EXPECT_THAT(moved, testing::ContainsRegex("0 0 0 1 k\n11 30 20 -20 re\nf\nQ\n" + after));
  EXPECT_THAT(moved, Not(HasSubstr("10 10 20 20 re")));

  // Nothing is moved back by hand: with the mark gone, the save takes the bytes of the old content
  // again.
  square->SetModified(false);  // as an undo does
  EXPECT_EQ(SavedContent(*page.document), content);
}

TEST(PageWriter, WritesNewObjectsAsTheyLook) {
  TestPage page("");
  const auto hatched = MakeSquare(*page.document);
  // The shift binds before the `|`, so 64 goes into the top byte, above the three bytes of the
  // colour.
  hatched->SetFill(qvFill::Hatched(HatchStyle::Cross, orange | 64u << 24));
  page.document->AddObject(hatched, 0);
  // Its tips reach far beyond its corners.
  const auto flat = qvMakeRef<qvPolygon>(page.document.get(), qvPolygon::Kind::PointByPoint);
  flat->SetBoundRect(qvRect{900, 1500, 1500, 1600});
  flat->SetAttribute(u"Points", 3);
  flat->SetAttribute(u"StrokeWidth", 6);
  // As an annotation the triangle is drawn from a picture with a box of its own, and a box that
  // ended at the corners would cut off the tips.
  flat->SetAttribute(u"Annotation", true);
  page.document->AddObject(flat, 0);
  EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0);
}

TEST(PageWriter, DrawsTheBorderOfAFormAsItWasShown) {
  for (const char* const content : {"/Faint Do", "/Unseen Do"}) {
    TestPage page("1 0 0 1 20 20 cm " + std::string(content));
    const qvRef<qvPDFObject> form = page.document->GetPage(0)->GetObjects()[0];
    form->SetAttribute(u"BorderColor", orange);
    form->SetAttribute(u"BorderWidth", 4);
    // The border belongs to the form as an object and is no part of the form's own content, so the
    // save has to draw it in addition.
    EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0) << content;
  }
}

TEST(PageWriter, TakesWholeGlyphsIntoThePictureOfAnAnnotation) {
  TestPage page("BT /Flat 40 Tf 10 40 Td (Hg) Tj ET");
  const qvRef<qvPDFObject> text = page.document->GetPage(0)->GetObjects()[0];
  // Saved while the text is still content, as the measure for the annotation. Two saved files are
  // compared, so a glyph cut off by the box of the annotation's picture, such as the lower part of
  // the g, shows as a difference.
  const auto as_content = SaveAndOpen(*page.document);
  ASSERT_EQ(text->SetAttribute(u"Annotation", true), S_OK);
  EXPECT_EQ(CountDifferences(*as_content, *SaveAndOpen(*page.document)), 0);
}

TEST(PageWriter, KeepsMarksAndTextObjectsNested) {
  TestPage page("BT /Text 9 Tf /P <</MCID 0>> BDC (a) Tj (b) Tj EMC (c) Tj ET");
  page.document->GetPage(0)->GetObjects()[0]->Move(0, -200);
  const std::string content = SavedContent(*page.document);
  std::string nesting;
  // A lexer and not a search, so that only real operators count and no letters within strings.
  qvPDFLexer lexer(content);
  while (lexer.NextToken() != PDFToken::End) {
    for (const auto& [word, sign] :
         {std::pair{"BT", '('}, {"ET", ')'}, {"BDC", '['}, {"EMC", ']'}}) {
      if (lexer.IsKeyword(word)) nesting += sign;
    }
  }
  // The source alone would give "([])". The moved (a) needs a text object of its own, so (b) gets
  // another one within the same mark, and (c) one behind it. No pair may cross another.
  EXPECT_EQ(nesting, "[()()]()");
}

TEST(PageWriter, TakesTheTagOfAnObjectToItsNewPlace) {
  TestPage page(
      "/Figure <</MCID 3>> BDC /Red Do EMC /P <</MCID 4>> BDC 0 0 9 9 re f 5 5 9 9 re f EMC");
  qvReportPage& report = *page.document->GetPage(0);
  // Without an index the object goes to the end, above both rectangles, which makes it object 2.
  report.AddObject(report.RemoveObject(*report.GetObjects()[0]));
  // A number may mark only one piece of content on a page, so the old place must not keep an empty
  // mark with it.
  EXPECT_THAT(SavedContent(*page.document), Not(testing::ContainsRegex("MCID 3.*MCID 3")));
  const qvRef<qvReportDoc> saved = SaveAndOpen(*page.document);
  const qvContentMark* const mark =
      saved->GetPage(0)->GetMarkedContent(*saved->GetPage(0)->GetObjects()[2]);
  // No outer mark means that the figure did not end up inside the paragraph with number 4, next to
  // whose content it now lies.
  ASSERT_TRUE(mark && !mark->outer);
  EXPECT_EQ(mark->tag, "Figure");
  EXPECT_EQ(mark->mcid, 3);
}

TEST(PageWriter, DropsTheActualTextOfWhatNoLongerSaysIt) {
  TestPage page(
      "BT /Text 9 Tf /Span <</ActualText (one) /Lang (en)>> BDC (1) Tj EMC "
      "/Span <</ActualText (two)>> BDC (2) Tj EMC /Span <</ActualText (three)>> BDC (3) Tj EMC ET");
  // Each span has one text, and each text gets another change. New letters make "one" untrue, but
  // the language of that span still holds. A move changes nothing that is said, so "two" stays,
  // and "three" goes with its text.
  const qvReportPage::Objects objects = page.document->GetPage(0)->GetObjects();
  objects[0]->SetAttribute(u"Text", qvString::FromBytes("4"));
  objects[1]->Move(0, -200);
  page.document->DeleteObject(*objects[2]);
  EXPECT_THAT(SavedContent(*page.document),
              testing::AllOf(Not(HasSubstr("one")), HasSubstr("/Lang"), HasSubstr("two"),
                             Not(HasSubstr("three"))));
}

TEST(PageWriter, PutsObjectsIntoTheirLayers) {
  TestPage page("/OC /Off BDC 0 0 50 50 re f 50 50 9 9 re f EMC");
  const qvReportPage::Objects objects = page.document->GetPage(0)->GetObjects();
  const qvString hidden = objects[0]->GetLayer();
  ASSERT_FALSE(hidden.IsEmpty());
  // The first object leaves the layer that it shared with the second, so the mark has to begin
  // behind it. The new square joins the layer by the name read above.
  objects[0]->SetAttribute(u"LayerID", qvString());
  const qvRef<qvPDFObject> added = MakeSquare(*page.document);
  added->SetLayer(hidden);
  page.document->AddObject(added, 0);

  const qvRef<qvReportDoc> saved = SaveAndOpen(*page.document);
  const qvReportPage::Objects& read = saved->GetPage(0)->GetObjects();
  EXPECT_TRUE(read[0]->GetLayer().IsEmpty());
  EXPECT_FALSE(read[1]->GetLayer().IsEmpty());
  // Compared with each other and not with `hidden`, as the document was opened anew and may name
  // its layers differently.
  EXPECT_EQ(read[2]->GetLayer(), read[1]->GetLayer());
}

TEST(PageWriter, ScalesAPageWithItsPatternsAndGoesOnFromThere) {
  using enum Varkel::Folvane::IqvScalePageOption;
  // A pattern is placed relative to the page and does not follow a cm in the content, so scaling
  // has to adjust the pattern as well.
  const std::string content = "/Pattern cs /Fade scn 0 0 100 40 re f 0 g 8 w 0 60 m 100 60 l S";
  TestPage unread(content), read(content);
  // Asking for the objects makes them before the scaling. The page in `unread` is scaled with its
  // content alone, and both ways must look the same.
  const qvRef<qvPDFObject> line = read.document->GetPage(0)->GetObjects()[1];
  for (TestPage* const page : {&unread, &read})
    ASSERT_EQ(page->document->ScalePageContents(0, 50, qvScalePageCenter), S_OK);
  // Halved around the middle of a page of 100 points: x from 0 and 100 to 25 and 75 points, or 500
  // and 1500 twips. The height of 60 is 40 from the top, which becomes 45 points, or 900 twips.
  EXPECT_EQ(line->GetBoundRect(), (qvRectF{500, 900, 1500, 900}));
  EXPECT_EQ(CountDifferences(*read.document, *SaveAndOpen(*unread.document)), 0);
  // The objects must still fit the scaled content, so that a later change is written at the right
  // place and size.
  line->Move(0, -400);
  EXPECT_EQ(CountDifferencesAfterSave(*read.document), 0);
  // Pages count from 0, so 1 lies behind the only page.
  EXPECT_EQ(read.document->ScalePageContents(1, 50, qvScalePageNone), E_INVALIDARG);
}

}  // namespace
