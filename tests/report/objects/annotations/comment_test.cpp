/*
 * Sticky notes and highlights are followed on their way between PDF annotations and page objects.
 * The usual path fills an annotation by hand, gives the object its page, reads the annotation,
 * acts on the object, and compares rectangles or what is written back. Annotations count in points
 * from the bottom of the page, objects in twentieths of a point from the top: on a page 500 points
 * high, an upper edge at 450 becomes (500 - 450) * 20 = 1000. The mark and its comment window have
 * separate rectangles, and GetIntegerRect gives the one that fits the open or closed state.
 */
#include <gmock/gmock.h>

#include "pdf/document/annotations/annot_ex.h"
#include "report/objects/annotations/highlight.h"
#include "report/objects/annotations/sticky_note.h"
#include "tests/report/pages/test_page.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

namespace {

void SetNumbers(CVariantArray& array, std::initializer_list<float> numbers) {
  array = CVariantArray();
  for (const float number : numbers)
    array.AddFloat(number);
}

std::vector<float> GetNumbers(const CVariantArray& array) {
  std::vector<float> numbers;
  for (std::size_t i = 0; i < array.GetCount(); ++i)
    numbers.push_back(array.GetFloat(i));
  return numbers;
}

TEST(StickyNote, KeepsIconAndNoteTogether) {
  const auto document = MakeTestDocument();
  const auto note = qvMakeRef<qvStickyNote>(document.get());
  note->SetAttribute(u"Open", 0);
  EXPECT_EQ(note->GetIntegerRect(), (qvRect{0, 0, 320, 380}));
  // Both values count from the window's own corner, which lies at the middle of the icon, (160,
  // 190). After the move the right edge is 160 + 3000 + 1000 = 4160 and the bottom is 190 + 2000 +
  // 500 = 2690.
  note->SetAttribute(u"Note Right", 3000);
  note->SetAttribute(u"Note Bottom", 2000);
  note->Move(1000, 500);
  EXPECT_EQ(note->GetNoteRect(), (qvRect{1160, 690, 4160, 2690}));

  note->SetAttribute(u"Open", 1);
  EXPECT_EQ(note->GetIntegerRect(), note->GetNoteRect());
  note->Move(100, 10);
  EXPECT_EQ(note->GetMarkRect(), (qvRect{1100, 510, 1420, 890}));
  // While the note is open, Left means the window. A window at 160 puts the icon 160 further left,
  // at 0.
  note->SetAttribute(u"Left", 160);
  EXPECT_EQ(note->GetMarkRect().left, 0);

  for (const int open : {0, 1}) {
    note->SetAttribute(u"Open", open);
    const auto copy = qvMakeRef<qvStickyNote>();
    ASSERT_TRUE(copy->CopyFrom(*note));
    EXPECT_EQ(copy->GetIntegerRect(), note->GetIntegerRect());
    EXPECT_EQ(copy->GetMarkRect(), note->GetMarkRect());
    EXPECT_EQ(copy->GetNoteRect(), note->GetNoteRect());
  }
}

TEST(StickyNote, ComesFromItsAnnotationAndGoesBack) {
  const auto document = MakeTestDocument();
  const auto source = qvMakeRef<qvPDFAnnotEx>("Text");
  SetNumbers(source->Rect, {50, 430, 70, 450});
  source->Contents = qvString::FromWide(u"Länge prüfen");
  source->comment.Edit().Subj = qvString::FromWide(u"kept");
  source->M = 1000;
  const auto note = qvMakeRef<qvStickyNote>(document.get());
  note->SetPage(0);
  ASSERT_EQ(note->ReadFromPDFAnnotation(*source), S_OK);
  EXPECT_FALSE(note->IsOpen());
  // The icon keeps its size of 320 by 380, although Rect measures 400 by 400 units; its upper left
  // corner is what counts. Without a popup in the file the window measures 400 by 400 until it is
  // opened.
  EXPECT_EQ(note->GetMarkRect(), (qvRect{1000, 1000, 1320, 1380}));
  EXPECT_EQ(note->GetNoteRect(), (qvRect{1160, 1190, 1560, 1590}));
  EXPECT_EQ(note->WriteToPDFAnnotation().get(), source.get());
  EXPECT_FALSE(source->Popup.Get());

  // A changed author goes to T, while what the note did not change, such as Subj, has to survive
  // the write. A closed note still adds no popup.
  note->SetAttributeText(u"Author", u"Ada");
  ASSERT_EQ(note->WriteToPDFAnnotation().get(), source.get());
  EXPECT_EQ(source->T.ToUTF8(), "Ada");
  EXPECT_EQ(source->Contents.ToUTF8(), "Länge prüfen");
  EXPECT_EQ(source->comment->Subj.ToUTF8(), "kept");
  EXPECT_FALSE(source->Popup.Get());

  // Opening is what creates the popup. The window also grows to 3600 by 2000, with its corner left
  // in place.
  note->SetAttribute(u"Open", 1);
  note->WriteToPDFAnnotation();
  ASSERT_TRUE(source->Popup.Get());
  EXPECT_TRUE(source->Popup->Open);
  EXPECT_EQ(note->GetNoteRect(), (qvRect{1160, 1190, 4760, 3190}));
  // Its reader draws it, and can close it.
  EXPECT_TRUE(source->Popup->AP.IsEmpty());
}

// What a file gives no window, or one without room for words, gets one on the page.
TEST(Comments, OpenAWindowThatCanBeRead) {
  struct Case {
    std::initializer_list<float> place, window;
    qvRect note;
  };
  // The usual window is 3600 by 2000 from the middle of the icon. In the second case it would run
  // from 9560 to 13160 on a page 10000 wide, so it is pushed back to end at 9900. In the third it
  // would end at 11390, so it goes above the middle of the icon: 9390 - 2000 = 7390. Popups of no
  // size or of 20 by 20 points are replaced; one of 100 by 40 points keeps its size, but is placed
  // at the icon.
  for (const Case& c : {Case{{50, 430, 74, 454}, {}, {1160, 1110, 4760, 3110}},
                        {{470, 430, 490, 450}, {}, {6300, 1190, 9900, 3190}},
                        {{50, 20, 70, 40}, {}, {1160, 7390, 4760, 9390}},
                        {{50, 430, 70, 450}, {0, 0, 0, 0}, {1160, 1190, 4760, 3190}},
                        {{50, 430, 70, 450}, {50, 430, 70, 450}, {1160, 1190, 4760, 3190}},
                        {{50, 430, 70, 450}, {90, 300, 190, 340}, {1160, 1190, 3160, 1990}}}) {
    SCOPED_TRACE(testing::PrintToString(c.note.left) + " " + testing::PrintToString(c.note.top));
    const auto document = MakeTestDocument();
    const auto source = qvMakeRef<qvPDFAnnotEx>("Text");
    SetNumbers(source->Rect, c.place);
    if (c.window.size() > 0) {
      source->Popup.Set(qvMakeRef<qvPDFAnnotEx>("Popup"));
      SetNumbers(source->Popup->Rect, c.window);
    }
    const auto note = qvMakeRef<qvStickyNote>(document.get());
    note->SetPage(0);
    note->ReadFromPDFAnnotation(*source);
    const qvRect icon = note->GetMarkRect();
    note->ActivateByDoubleClick();
    EXPECT_EQ(note->GetNoteRect(), c.note);
    // Looking at a comment is not an edit, so the double click must leave this flag clear.
    EXPECT_FALSE(note->IsModified());

    note->Move(-200, -100);
    EXPECT_EQ(note->GetMarkRect(), icon.Offset(-200, -100));
    note->SetModified(true);
    const auto again = qvMakeRef<qvStickyNote>(document.get());
    again->SetPage(0);
    again->ReadFromPDFAnnotation(*note->WriteToPDFAnnotation());
    EXPECT_TRUE(again->IsOpen());
    EXPECT_EQ(again->GetNoteRect().Width(), c.note.Width());

    // Too far for the page, so the icon stops in the lower right corner: 10000 - 320 = 9680 and
    // 10000 - 380 = 9620.
    note->Move(9000, 9000);
    EXPECT_EQ(note->GetMarkRect(), (qvRect{9680, 9620, 10000, 10000}));
  }
}

// Other programs have room beside it. What is in sight stays where it is, and so does the window in
// the file.
TEST(Highlight, OpensItsWindowOnThePage) {
  struct Case {
    std::initializer_list<float> window;
    bool is_open;
    qvRect note;
  };
  const qvRect placed{200, 2000, 3800, 4000};
  // The mark lies at {200, 1600, 1200, 2000}, and a window that is moved starts at its lower left
  // corner. The page ends at 500 points: a window from 460 has 40 points in sight and is moved,
  // one from 440 has 60 and stays.
  for (const Case& c : {Case{{500, 380, 680, 480}, false, placed},
                        {{500, 380, 680, 480}, true, placed},
                        {{460, 380, 640, 480}, false, placed},
                        {{440, 380, 620, 480}, false, {8800, 400, 12400, 2400}}}) {
    SCOPED_TRACE(testing::PrintToString(std::vector(c.window)));
    const auto document = MakeTestDocument();
    const auto source = qvMakeRef<qvPDFAnnotEx>("Highlight");
    SetNumbers(source->Rect, {10, 400, 60, 420});
    source->Popup.Set(qvMakeRef<qvPDFAnnotEx>("Popup"));
    source->Popup->Open = c.is_open;
    SetNumbers(source->Popup->Rect, c.window);
    const auto highlight = qvMakeRef<qvHighlight>(document.get());
    highlight->SetPage(0);
    highlight->ReadFromPDFAnnotation(*source);
    // This holds for the second case too: a popup marked as open beside the page is not open after
    // reading.
    EXPECT_EQ(highlight->GetIntegerRect(), highlight->GetMarkRect());
    highlight->ActivateByDoubleClick();
    EXPECT_EQ(highlight->GetIntegerRect(), c.note);
    EXPECT_FALSE(highlight->IsModified());
  }
}

TEST(Highlight, SaysHowMuchShowsThrough) {
  struct Case {
    std::uint32_t color;
    int opacity;
    double written;
  };
  // A top byte other than zero decides the opacity, so 0x7F gives 127 / 255 in spite of an Opacity
  // of 40. With a top byte of zero the percentage counts.
  for (const Case& c : {Case{0x7F00FFFF, 40, 127 / 255.0},
                        {0x0000FFFF, 40, 0.4},
                        {0xFF00FFFF, 100, 1},
                        {0x0000FFFF, 0, 0}}) {
    SCOPED_TRACE(c.color);
    const auto document = MakeTestDocument();
    const auto highlight = qvMakeRef<qvHighlight>(document.get());
    highlight->SetPage(0);
    highlight->SetBoundRect(qvRect{200, 400, 1200, 600});
    highlight->SetAttribute(u"Opacity", c.opacity);
    highlight->SetAttribute(u"BackColor", static_cast<std::int32_t>(c.color));
    const auto written = highlight->WriteToPDFAnnotation();
    auto* const markup = dynamic_cast<qvPDFAnnotEx*>(written.get());
    ASSERT_TRUE(markup);
    EXPECT_NEAR(markup->CA, c.written, 1e-6);
    // The upper corners come first, then the lower ones: 400 units from the top is 500 - 20 = 480
    // points.
    EXPECT_THAT(GetNumbers(markup->figure->QuadPoints),
                testing::ElementsAre(10, 480, 60, 480, 10, 470, 60, 470));

    const auto again = qvMakeRef<qvHighlight>(document.get());
    again->SetPage(0);
    again->ReadFromPDFAnnotation(*written);
    again->SetModified(true);
    again->WriteToPDFAnnotation();
    EXPECT_NEAR(markup->CA, c.written, 1 / 255.0);
  }
}

TEST(Highlight, TakesItsPlaceFromTheMarkedText) {
  const auto document = MakeTestDocument();
  const auto source = qvMakeRef<qvPDFAnnotEx>("Highlight");
  SetNumbers(source->Rect, {5, 400, 105, 500});
  SetNumbers(source->figure.Edit().QuadPoints, {10, 480, 60, 480, 10, 470, 60, 470});
  const auto popup = qvMakeRef<qvPDFAnnotEx>("Popup");
  SetNumbers(popup->Rect, {200, 300, 300, 400});
  popup->Open = true;
  popup->AP = qvVariant::Dictionary({});
  source->Popup.Set(popup);
  const auto highlight = qvMakeRef<qvHighlight>(document.get());
  highlight->SetPage(0);
  highlight->ReadFromPDFAnnotation(*source);
  // The quad wins over the larger Rect, and the open popup keeps its own place, as it is in sight.
  EXPECT_EQ(highlight->GetMarkRect(), (qvRect{200, 400, 1200, 600}));
  EXPECT_EQ(highlight->GetIntegerRect(), (qvRect{4000, 2000, 6000, 4000}));

  // Two lines of text: the rectangle around them.
  SetNumbers(source->figure.Edit().QuadPoints,
             {10, 480, 60, 480, 10, 470, 60, 470, 10, 460, 60, 460, 10, 450, 60, 450});
  highlight->ReadFromPDFAnnotation(*source);
  // With two quads the place is the annotation's Rect, not the tighter box of the quads, which
  // would be {200, 400, 1200, 1000}.
  EXPECT_EQ(highlight->GetMarkRect(), (qvRect{100, 0, 2100, 2000}));

  highlight->SetAttributeText(u"Author", u"Ada");
  highlight->WriteToPDFAnnotation();
  EXPECT_TRUE(popup->AP.IsEmpty());  // a window that is painted can't be closed
}

TEST(Comments, LeaveNoWindowOnAPageWhoseContentTheyBecome) {
  const TestPage page("");
  const auto note = qvMakeRef<qvStickyNote>(page.document.get());
  page.document->GetPage(0)->AddObject(note);
  note->SetAttribute(u"Annotation", true);
  note->SetAttribute(u"Text", u"said");
  note->SetAttribute(u"Open", 1);
  // Becoming page content has to close the open window, or its text would turn up in the page.
  note->SetAttribute(u"Annotation", false);
  EXPECT_EQ(page.document->GetPageText(0), "");
  EXPECT_EQ(note->GetIntegerRect(), note->GetMarkRect());
}

// In another program: what was black stays black, white paper gets the colour.
TEST(Comments, AreShownByOtherReaders) {
  const TestPage page("0 g 20 60 20 20 re f");
  const auto highlight = qvMakeRef<qvHighlight>(page.document.get());
  highlight->SetPage(0);
  highlight->SetBoundRect(qvRect{200, 400, 1200, 800});
  const auto note = qvMakeRef<qvStickyNote>(page.document.get());
  note->SetPage(0);
  note->SetAttribute(u"Open", 0);
  note->SetAttribute(u"TitleBackColor", static_cast<std::int32_t>(qvRGB(255, 0, 0)));
  note->Move(1600, 1600);
  page.document->Pdf().GetPagePtr(0)->AddAnnot(highlight->WriteToPDFAnnotation());
  page.document->Pdf().GetPagePtr(0)->AddAnnot(note->WriteToPDFAnnotation());

  const TemporaryFolder folder;
  ASSERT_TRUE(page.document->Pdf().Save(folder / "page.pdf"));
  ExpectSoundPDF(folder / "page.pdf");
  const PagePicture shown = DrawWith(Reader::Poppler, folder / "page.pdf");
  // The points are pixels from the top left, one to a point. The black square covers 20 to 40 both
  // ways and the highlight 10 to 60 by 20 to 40, so (30, 30) lies in both and (50, 30) in the
  // highlight alone. The icon starts at 1600 / 20 = 80.
  EXPECT_EQ(shown.At(30, 30), 0u);
  EXPECT_EQ(shown.At(50, 30), 0xFFFF00u);
  EXPECT_EQ(shown.At(50, 50), 0xFFFFFFu);
  EXPECT_EQ(shown.At(83, 84), 0xFF0000u);
}

// The text of the open note is drawn as text, with the fonts of the document.
TEST(Comments, ShowAuthorAndTextWhileOpen) {
  struct TextCounter : qvDC {
    void DrawPath(const qvPathRef&, FillRule) override {}
    float DrawText(const qvTextRun& run) override {
      ++lines;
      return run.x;
    }
    int lines = 0;
  };
  const auto document = MakeTestDocument();
  const auto note = qvMakeRef<qvStickyNote>(document.get());
  note->SetBoundRect(qvRect{1000, 1000, 5000, 4000});
  note->SetAttributeText(u"Author", u"Ada");
  note->SetAttributeText(u"Text", u"one\rtwo");
  document->AddObject(note, 0);
  TextCounter open;
  document->DrawPageObjects(open, 0);
  // A new note starts open. One line is the author, two are the text, which the carriage return
  // divides.
  EXPECT_EQ(open.lines, 3);
  note->SetOpen(false);
  TextCounter closed;
  document->DrawPageObjects(closed, 0);
  EXPECT_EQ(closed.lines, 0);
}

}  // namespace
