// What is done to pages is what other readers find in the file, and can be undone.
#include <functional>

#include "pdf/document/catalog.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/page_list.h"
#include "report/document/files/rights.h"
#include "tests/report/document/editing.h"

namespace {

using enum qvReportDoc::Undoable;

// The places of the pages that the bookmarks lead to, in the order of the outline. They are
// written without separators, which is clear only up to nine pages.
std::string Bookmarks(qvReportDoc& document) {
  std::string pages;
  for (const auto& bookmark : document.Pdf().GetCatalog().Outlines->GetChildren())
    pages += std::to_string(document.Pdf().GetPageIndex(bookmark->GetDestinationPage()) + 1);
  return pages;
}

TEST(Pages, EachOperationIsSavedUndoneAndRedone) {
  const struct {
    // The number that each page of the saved file shows. A new page is blank and gives "-", and a
    // new page asked for at 99 lands at the end.
    const char* pages;
    // Where the bookmarks lead afterwards. A page inserted second moves the targets of the last
    // three, giving "1345". A duplicate leaves the bookmark on the original, and a deleted page
    // takes its bookmark along.
    const char* bookmarks;
    // MovePages takes the first page, how many, and a place among the pages that stay. Moving 1
    // and 2 to place 1 puts them between 3 and 4. Place 4, with only three pages staying, means
    // the end.
    std::function<void(qvReportDoc&)> change;
  } cases[] = {
      {"1 - 2 3 4", "1345", [](qvReportDoc& d) { EXPECT_EQ(d.AddPage(1), 1u); }},
      {"1 2 3 4 -", "1234", [](qvReportDoc& d) { EXPECT_EQ(d.AddPage(99), 4u); }},
      {"1 2 2 3 4", "1245", [](qvReportDoc& d) { EXPECT_EQ(d.DuplicatePage(1), S_OK); }},
      {"1 2 4", "123", [](qvReportDoc& d) { EXPECT_TRUE(d.DeletePage(2, Yes)); }},
      {"3 1 2 4", "2314", [](qvReportDoc& d) { EXPECT_EQ(d.MovePages(0, 2, 1), S_OK); }},
      {"3 4 1 2", "3412", [](qvReportDoc& d) { EXPECT_EQ(d.MovePages(2, 2, 0), S_OK); }},
      {"2 3 4 1", "4123", [](qvReportDoc& d) { EXPECT_EQ(d.MovePages(0, 1, 4), S_OK); }},
  };
  for (const auto& [pages, bookmarks, change] : cases) {
    SCOPED_TRACE(pages);
    Editing editing(4);
    change(*editing.document);
    EXPECT_TRUE(editing->IsModified());
    EXPECT_EQ(editing.SavedPages(), pages);
    EXPECT_EQ(Bookmarks(*editing.document), bookmarks);
    EXPECT_TRUE(editing.undo.Undo());
    EXPECT_EQ(editing.SavedPages(), "1 2 3 4");
    // The bookmarks after the undo are read from the saved file, so that more than the document in
    // memory is shown to be restored.
    Editing saved;
    saved->OpenFile(editing.Save());
    EXPECT_EQ(Bookmarks(*saved.document), "1234");
    EXPECT_TRUE(editing.undo.Redo());
    EXPECT_EQ(editing.SavedPages(), pages);
  }
}

TEST(Pages, WhatMakesNoSenseChangesNothing) {
  Editing editing(2);
  EXPECT_FALSE(editing->DeletePage(2, Yes));
  // The range includes its last page, so this would delete both, and a document has to keep one.
  EXPECT_FALSE(editing->DeletePages(0, 1, Yes));
  EXPECT_FALSE(editing->DeletePages(1, 0, Yes));
  // Two pages from the second one reach past the end.
  EXPECT_EQ(editing->MovePages(1, 2, 0), E_INVALIDARG);
  EXPECT_EQ(editing->DuplicatePage(2), E_INVALIDARG);
  EXPECT_EQ(editing->RotatePage(0, 45), E_INVALIDARG);
  EXPECT_EQ(editing->SetPageWidth(0), E_INVALIDARG);
  // A full turn is valid but leaves the page as it was, so it succeeds without a level.
  EXPECT_EQ(editing->SetPageRotation(0, 360), S_OK);
  EXPECT_FALSE(editing->IsModified());
  EXPECT_EQ(editing.undo.GetUndoLevels(), 0u);
  EXPECT_TRUE(editing->DeletePages(0, 0, No));
  EXPECT_FALSE(editing->DeletePage(0, No));
}

TEST(Pages, ObjectsAndTheCurrentPageFollowWithoutOthersBeingRead) {
  Editing editing(1000);
  EXPECT_EQ(editing->GetPageText(0), "Page 1\n");
  const qvRef<qvPDFObject> line = editing.Create(qvObjectTypeLine, {0, 0, 9, 9}, 500);
  editing->SetCurrentPage(499);
  editing->AddPage(0);
  editing->MovePages(900, 10, 3);
  // The line started at index 499. The page added in front and the ten moved from behind it shift
  // it to 510.
  EXPECT_EQ(line->GetPage(), 510);
  EXPECT_EQ(editing->GetCurrentPageIndex(), 510u);
  int read = 0;
  for (std::size_t i = 0; i < editing->GetPageCount(); ++i)
    read += editing->Pdf().GetPageList().Peek(i) != nullptr;
  EXPECT_EQ(read, 3);

  editing->DeletePage(510, Yes);
  EXPECT_EQ(line->GetPage(), qvPDFObject::no_page);
  editing.undo.Undo();
  // Undo returns the very same object, not one made anew, so references held by others stay valid.
  EXPECT_EQ(editing->GetPage(510)->GetObjects().back(), line);
  EXPECT_EQ(line->GetPage(), 510);
}

TEST(Pages, AllThatLiesOnAPageTurnsWithIt) {
  for (const bool is_read_before : {false, true}) {
    Editing editing(1);
    const auto frame = editing.Create(qvObjectTypeFrame, {200, 200, 1600, 700});
    frame->SetAttribute(u"Text", u"Framed");
    editing.Create(qvObjectTypeText, {1700, 200, 3300, 700})->SetAttribute(u"Text", u"Written");
    editing.Create(qvObjectTypeArrow, {2000, 1200, 3800, 800});
    editing.Create(qvObjectTypePolygon, {3200, 1300, 3900, 1900})->SetAttribute(u"Points", 3);
    editing.Create(qvObjectTypeBarcode, {200, 800, 1800, 1200})->SetAttribute(u"Text", u"42");
    editing.Create(qvObjectTypeEllipse, {2400, 1400, 3000, 1700})
        ->SetAttribute(u"Annotation", true);
    editing.Create(qvObjectTypeField, {1900, 750, 3100, 1050})->SetAttribute(u"Value", u"Filled");
    // A page whose objects haven't been read and one whose objects have must turn alike.
    if (is_read_before) editing->GetPage(0)->GetObjects();
    const PagePicture upright = Draw(*editing.document, 0);
    PagePicture wanted = upright;
    for (int turn = 1; turn <= 3; ++turn) {
      SCOPED_TRACE(turn);
      ASSERT_EQ(editing->RotatePage(0, 90), S_OK);
      // The expected picture is turned as pixels, so it doesn't depend on how the page turns its
      // objects. The limits leave room for edges that are smoothed differently, with more of it
      // for another program's picture.
      wanted = wanted.TurnedRight();
      EXPECT_LT(Difference(Draw(*editing.document, 0), wanted), 0.002);
      EXPECT_LT(editing.DifferenceWhenSaved(0), 0.004);
      editing->GetPage(0)->GetObjects();
    }
    for (int turn = 1; turn <= 3; ++turn)
      editing.undo.Undo();
    EXPECT_EQ(frame->GetIntegerRect(), (qvRect{200, 200, 1600, 700}));
    EXPECT_LT(Difference(Draw(*editing.document, 0), upright), 0.002);
  }
}

TEST(Pages, PaperGrowsAtTheRightAndAtTheBottom) {
  Editing editing(1);
  EXPECT_EQ(editing->SetPageLength(3000), S_OK);
  EXPECT_EQ(editing->GetPage(0)->SetAttribute(u"Width", 5000), S_OK);
  const PagePicture picture = Draw(*editing.document, 0);
  // There are 20 units to a point and one pixel to a point, so 5000 by 3000 gives 250 by 150. The
  // square and the annotation keep their distance from the top left corner.
  EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(250, 150));
  EXPECT_EQ(picture.At(20, 80), 0xFF0000u);
  EXPECT_EQ(picture.At(175, 25), 0xFFFF00u);
  EXPECT_LT(editing.DifferenceWhenSaved(0), 0.002);
  EXPECT_EQ(editing->GetPage(editing->AddPage(1))->GetDisplayedSize(), (qvPoint{5000, 3000}));
}

TEST(Pages, AreScaledAndLocked) {
  Editing editing(2);
  const qvRef<qvPDFObject> line = editing.Create(qvObjectTypeLine, {200, 400, 800, 600}, 1);
  constexpr auto in_the_corner = Varkel::Folvane::IqvScalePageOption::qvScalePageNone;
  ASSERT_EQ(editing->ScalePageContents(0, 50, in_the_corner), S_OK);
  // Half the size, measured from the corner: the place shrinks along with the object, and 200
  // becomes 100.
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{100, 200, 400, 300}));
  editing.undo.Undo();
  EXPECT_EQ(line->GetIntegerRect(), (qvRect{200, 400, 800, 600}));
  EXPECT_EQ(editing->ScalePageContents(0, 0, in_the_corner), E_INVALIDARG);

  EXPECT_TRUE(qvMayChange(*editing.document, *line));
  ASSERT_EQ(editing->GetPage(0)->SetAttribute(u"Locked", 1), S_OK);
  // The lock is on the page, yet it also forbids changes to the objects that stand on it.
  EXPECT_FALSE(qvMayChange(*editing.document, *line));
  EXPECT_EQ(editing->GetPage(0)->Pdf()->GetInteger("Locked"), 1);
}

TEST(Pages, ADuplicateHasObjectsOfItsOwn) {
  Editing editing(1);
  editing.Create(qvObjectTypeArrow, {2000, 1200, 3800, 800}, 1, "pointer");
  editing.Create(qvObjectTypeStickyNote, {200, 200, 600, 600});
  ASSERT_EQ(editing->DuplicatePage(0), S_OK);
  EXPECT_EQ(Difference(Draw(*editing.document, 1), Draw(*editing.document, 0)), 0);
  EXPECT_EQ(editing->GetPage(1)->GetObjects().size(), editing->GetPage(0)->GetObjects().size());
  // Names are unique in the document, so the copied arrow had to become pointer1.
  const qvObject* const copy = editing->FindObject(Text("Pages[2].pointer1"));
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetType(), qvObjectTypeArrow);

  const PagePicture before = Draw(*editing.document, 1);
  // Emptying the original shows whether the copy shares anything with it.
  editing->GetPage(0)->Clear();
  EXPECT_THAT(Draw(*editing.document, 0).pixels, testing::Each('\xFF'));
  EXPECT_EQ(editing.DifferenceWhenSaved(0), 0);
  Editing saved;
  saved->OpenFile(editing.Save());
  EXPECT_LT(Difference(Draw(*saved.document, 1), before), 0.002);
}

TEST(Pages, TheTemplateLiesBeneath) {
  Editing editing;
  // The mode holds just for this opening: the file becomes the template, under pages of the
  // document that are blank themselves.
  editing->GetTemplate().mode = true;
  ASSERT_EQ(editing->Open(StreamOf(MakeNumberedPages(2))), PDFOpenResult::Opened);
  editing->GetTemplate().mode = false;
  editing->AddPage(2);
  EXPECT_EQ(Draw(*editing.document, 1).At(20, 80), 0xFF0000u);
  EXPECT_EQ(Draw(*editing.document, 2).At(20, 80), 0xFFFFFFu);
  // The template has two pages. With repeats on, the third page of the document starts over with
  // the first of them.
  editing->GetTemplate().repeats = true;
  EXPECT_EQ(editing->GetPageText(2), "Page 1\n");
  // Point 400, 1600 is pixel 20, 80, the red square; the object found belongs to the template's
  // document.
  EXPECT_EQ(editing->ObjectFromPoint(0, {400, 1600})->GetDocument(),
            editing->GetTemplateDocument());
  editing->GetTemplate().visible = false;
  EXPECT_EQ(Draw(*editing.document, 1).At(20, 80), 0xFFFFFFu);
  // With the template hidden, the saved pages carry none of its text.
  EXPECT_EQ(editing.SavedPages(), "- - -");
}

}  // namespace
