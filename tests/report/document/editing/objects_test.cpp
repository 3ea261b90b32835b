// Objects in a document: made, found, selected, deleted, and all of that undone.
#include "report/document/editing/object_parcel.h"
#include "report/document/editing/object_request.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/gradient_brush.h"
#include "tests/report/document/editing.h"

namespace {

using testing::ElementsAre;
using enum Varkel::Folvane::IqvCommandTool;
using enum Varkel::Folvane::IqvCommandToolStatus;
using enum Varkel::Folvane::IqvGetRectObjectsConstants;

// The names on the first page from the lowest object to the topmost, without anything between
// them, so that one short text shows both what is there and how it is stacked.
std::string Names(qvReportDoc& document) {
  std::string names;
  for (const qvRef<qvPDFObject>& object : document.GetPage(0)->GetObjects())
    names += object->GetName().ToUTF8();
  return names;
}

// Three frames, a to c, each further right and down.
struct Three : Editing {
  Three() {
    document->InitBlank();
    a = Create(qvObjectTypeFrame, {1000, 1000, 2000, 2000}, 1, "a");
    b = Create(qvObjectTypeFrame, {1500, 1500, 2700, 2500}, 1, "b");
    c = Create(qvObjectTypeFrame, {4000, 4000, 4500, 4500}, 1, "c");
    // Making the frames must not count as undo levels, since the tests expect to start with none.
    undo.Clear();
  }
  qvRef<qvPDFObject> a, b, c;
};

TEST(Objects, AreFoundByNamesAndPaths) {
  Editing editing(3);
  // Three objects of the page come before the line: the square, the text and the annotation. Paths
  // count from 1, so it is Objects[4].
  const auto line = editing.Create(qvObjectTypeLine, {0, 0, 9, 9}, 2, "rule.top");
  const auto find = [&](const char* path) { return editing->FindObject(Text(path)); };
  EXPECT_EQ(find("document"), editing.document.get());
  EXPECT_EQ(find("Document.Pages[3]"), editing->GetPage(2));
  for (const char* path : {"rule.top", "Pages[2].rule.top", "DOCUMENT.PAGES[2].Objects[4]"})
    EXPECT_EQ(find(path), line.get()) << path;
  // An index of 0, one past the end, one too large for an integer, unfinished or empty brackets, a
  // name on the wrong page and a name that merely begins like a known one all find nothing.
  for (const char* path : {"", "Pages[0]", "Pages[4]", "Pages[", "Pages[]", "Pages[1].rule.top",
                           "Pages[99999999999999999999]", "Pages[1].Objects[9]", "Documents"})
    EXPECT_FALSE(find(path)) << path;

  // Content gets its names when somebody asks.
  ASSERT_TRUE(find("qvText1"));
  // The text was found on an earlier page, so the search had no reason to read the third.
  EXPECT_FALSE(editing->GetPage(2)->IsInterpreted());
  qvObject& later = *find("Pages[3].Objects[2]");
  EXPECT_EQ(editing->FindObject(Get(later, u"Name").ToString()), &later);
}

TEST(Objects, NamesAreUniqueAmongThoseInTheDocument) {
  Three three;
  EXPECT_EQ(three.Create(qvObjectTypeLine, {}, 1, "a")->GetName().ToUTF8(), "a1");
  // Undo could still bring the frame back, yet its name is free as soon as it has left the
  // document.
  three->DeleteObject(*three.b, qvReportDoc::Undoable::Yes);
  EXPECT_EQ(three.Create(qvObjectTypeLine, {}, 1, "b")->GetName().ToUTF8(), "b");
  EXPECT_EQ(three.Create(qvObjectTypeLine, {})->GetName().ToUTF8(), "qvLine1");
}

TEST(Objects, NewOnesGetDefaultsAndCopiesTheirSource) {
  Three three;
  three->FindObject(Text("DefaultAttributesObject"))->SetAttribute(u"StrokeColor", 0xFF);
  EXPECT_EQ(Get(*three.Create(qvObjectTypeLine, {}), u"StrokeColor"), 0xFF);

  qvRef<qvObject> made;
  three->AddPage(1);
  // The request counts pages from 1, while the attribute Page counts from 0, hence the 1 below for
  // page 2.
  ASSERT_EQ(three->CreateObject({.page_number = 2, .source = three.c.get()}, made), S_OK);
  EXPECT_EQ(Get(*made, u"Left"), 4000);
  EXPECT_EQ(Get(*made, u"Page"), 1);
  // A copy takes the color of its source and not the new default, which was set after the frame
  // was made.
  EXPECT_EQ(Get(*made, u"StrokeColor"), 0);
  EXPECT_EQ(three->CreateObject({.type = qvObjectTypeRow}, made), E_INVALIDARG);
  EXPECT_EQ(three->CreateObject({.type = qvObjectTypeLine, .page_number = 3}, made), E_INVALIDARG);
  // Refused requests leave nothing behind, and the copy isn't listed because it stands on the
  // second page.
  EXPECT_EQ(Names(*three.document), "abcqvLine1");
}

TEST(Objects, AreFoundWhereTheyStand) {
  Three three;
  // The point lies in both a and b; b is higher in the stack and wins until it is locked, when a
  // is found beneath it.
  EXPECT_EQ(three->ObjectFromPoint(0, {1700, 1700}), three.b.get());
  three.b->SetLocked(true);
  EXPECT_EQ(three->ObjectFromPoint(0, {1700, 1700}), three.a.get());
  // The search by index still gives b, locked or not.
  EXPECT_EQ(three->GetObjectXY(0, {1700, 1700}), 1u);
  EXPECT_EQ(three->GetObjectXY(0, {3500, 3500}), qvReportDoc::no_object);
  // The area encloses a, but cuts through b, which reaches to 2700. Only the intersecting search
  // gives both.
  const qvRect area{900, 900, 2100, 2100};
  EXPECT_THAT(three->GetObjectsInRect(area, qvGetRectObjectsInMainDocument, 0),
              ElementsAre(three.a.get()));
  EXPECT_THAT(three->GetObjectsInRect(area, qvGetRectObjectsIntersecting, 0),
              ElementsAre(three.a.get(), three.b.get()));
  three->SetReportState(qvReportDoc::ReportState::qvReportStateAnnotate);
  EXPECT_FALSE(three->ObjectFromPoint(0, {1700, 1700}));
}

TEST(Objects, TextsAreSortedAsTheyAreRead) {
  Three three;
  three.Create(qvObjectTypeText, {0, 500, 400, 700}, 1, "3");
  three.Create(qvObjectTypeText, {500, 0, 900, 200}, 1, "2");
  three.Create(qvObjectTypeText, {0, 30, 400, 230}, 1, "1");
  // The text 1 starts 30 lower than 2, but overlaps it in height, so both form one row and the
  // left one comes first. By columns, 3 follows 1, as both start at the left edge. The frames keep
  // their places ahead of the texts.
  three->SortObjects(0, qvReportDoc::SortOrder::Rows);
  EXPECT_EQ(Names(*three.document), "abc123");
  three->SortObjects(0, qvReportDoc::SortOrder::Columns);
  // An index given twice deletes one object, and one past the end is ignored: only a and c go.
  three->DeleteObjectsAt(0, std::vector<std::size_t>{0, 2, 2, 99});
  EXPECT_EQ(Names(*three.document), "b132");
}

TEST(Objects, ARecordTakesItsBrushIntoAnotherDocument) {
  Three three, other;
  const auto brush = qvCreateBrush<qvGradientBrush>(*three.document);
  qvGradient gradient;
  gradient.stops = {{0, 0xFF}, {1, 0xFF00}};
  brush->SetGradient(gradient);
  qvFill fill = qvFill::Solid(0);
  fill.brush = qvRef<IqvFill>(brush.get());
  three.a->SetFill(fill);
  const std::string record = three->WriteObject(*three.a);
  // Half a record must be refused rather than give half an object.
  EXPECT_FALSE(other->AddObjectFromStream(record.substr(0, record.size() / 2)));
  const qvRef<qvPDFObject> pasted = other->AddObjectFromStream(record);
  ASSERT_TRUE(pasted && pasted->GetFill().brush);
  EXPECT_EQ(pasted->GetFill().brush->GetGradient()->stops.size(), 2u);
  // The pasted frame was called a, which the other document already has, so it becomes a1.
  EXPECT_EQ(Names(*other.document), "abca1");
}

TEST(Commands, EachIsOneLevelOfUndo) {
  // The object selected last, b, serves as the model. Its right edge at 2700 moves a to 1700, its
  // center at 2000 moves a to 1500 to 2500, and its width of 1200 makes a end at 2200.
  const struct {
    Varkel::Folvane::IqvCommandTool command;
    const char* order;
    qvRect a;
  } cases[] = {
      {qvCommandToolDelete, "c", {1000, 1000, 2000, 2000}},
      {qvCommandToolBringForward, "cab", {1000, 1000, 2000, 2000}},
      {qvCommandToolAlignRightEdges, "abc", {1700, 1000, 2700, 2000}},
      {qvCommandToolAlignVerticalCenters, "abc", {1000, 1500, 2000, 2500}},
      {qvCommandToolMakeSameWidths, "abc", {1000, 1000, 2200, 2000}},
  };
  for (const auto& [command, order, a] : cases) {
    Three three;
    EXPECT_EQ(three->GetCommandStatus(command), qvCommandToolStatusDisabled);
    EXPECT_EQ(three->DoCommandTool(command), E_FAIL);
    three->SelectObject(*three.a, false);
    three->SelectObject(*three.b, true);
    EXPECT_EQ(three->DoCommandTool(command), S_OK);
    EXPECT_EQ(three->DoCommandTool(qvCommandToolUndo), S_OK);
    // One undo leaves nothing more to undo, although the command changed several objects or their
    // order.
    EXPECT_EQ(three->GetCommandStatus(qvCommandToolUndo), qvCommandToolStatusDisabled);
    EXPECT_EQ(Names(*three.document), "abc");
    EXPECT_EQ(three.a->GetIntegerRect(), (qvRect{1000, 1000, 2000, 2000}));
    EXPECT_EQ(three->DoCommandTool(qvCommandToolRedo), S_OK);
    EXPECT_EQ(Names(*three.document), order);
    EXPECT_EQ(three.a->GetIntegerRect(), a);
  }
  EXPECT_EQ(Three()->DoCommandTool(qvCommandToolZoomIn), E_NOTIMPL);
}

TEST(Undo, StacksMovesAndTheSwitch) {
  Three three;
  three.a->Move(100, -50);
  // The object has been moved already, and this only adds the level for it. A move by nothing is
  // not recorded.
  EXPECT_TRUE(three.undo.RecordMove({three.a.get()}, {100, -50}));
  EXPECT_FALSE(three.undo.RecordMove({three.a.get()}, {0, 0}));
  three->SelectAllObjects(true);
  three->SetAttributeForMultipleSelection(u"StrokeColor", VARIANT(std::int32_t{0xFF}),
                                          qvReportDoc::Undoable::Yes);
  EXPECT_EQ(Get(*three.c, u"StrokeColor"), 0xFF);
  // Two levels in all: the move, and the color of all three frames together. A third undo has
  // nothing left.
  EXPECT_TRUE(three.undo.Undo() && three.undo.Undo());
  EXPECT_FALSE(three.undo.Undo());
  EXPECT_EQ(Get(*three.c, u"StrokeColor"), 0);
  EXPECT_EQ(Get(*three.a, u"Left"), 1000);

  three.b->SetAttribute(u"Left", 1);
  // A new change throws away what could have been redone.
  EXPECT_FALSE(three.undo.Redo());
  three->SetAttribute(u"UndoRedoEnabled", false);
  three.b->SetAttribute(u"Left", 2);
  EXPECT_TRUE(three.undo.Undo());
  // While the switch is off, setting Left leaves no level. The undo succeeds, but doesn't touch
  // this value, and one level remains.
  EXPECT_EQ(Get(*three.b, u"Left"), 2);
  EXPECT_EQ(three.undo.GetUndoLevels(), 1u);
}

TEST(Undo, ContentThatWasChangedAndDeletedGoesBackByteForByte) {
  Editing editing(1);
  const Bytes before = editing->Pdf().GetPagePtr(0)->GetContent();
  // Loops over a copy of the list, because each deletion takes an object out of the page's own.
  for (const qvRef<qvPDFObject>& object :
       qvReportPage::Objects(editing->GetPage(0)->GetObjects())) {
    object->SetAttribute(u"Left", 1);
    // Saving between the change and the deletion makes the undo cross states that have already
    // been written to a file.
    editing.Save();
    editing->DeleteObject(*object, qvReportDoc::Undoable::Yes);
  }
  EXPECT_EQ(editing.SavedPages(), "-");
  while (editing.undo.Undo()) {
  }
  Editing saved;
  saved->OpenFile(editing.Save());
  EXPECT_EQ(saved->Pdf().GetPagePtr(0)->GetContent(), before);
  EXPECT_EQ(Difference(Draw(*saved.document, 0), Draw(*Editing(1).document, 0)), 0);
}

// Large fonts would soon fill the memory of a document that is put together from many others.
TEST(Objects, BringTheirFontOnceAndTakeItAlong) {
  Editing source(2), editing(1);
  const auto bring = [&](std::size_t page) {
    qvPDFObject* const text = source->GetPage(page)->GetObjects()[1].get();
    // The second object of each page is its text, which needs the font.
    return qvUnpackObjects(qvPackObjects({&text, 1}), *editing->GetPage(0))[0];
  };
  const qvKeptDocuments& kept = editing->Pdf().GetKeptDocuments();
  qvRef<qvPDFObject> first = bring(0), second = bring(1);
  EXPECT_EQ(kept.GetCount(), 1u);
  // Both texts are let go before the font is brought once more, so a count that only ever grew
  // would show here.
  first = second = nullptr;
  const qvRef<qvPDFObject> third = bring(0);
  EXPECT_EQ(kept.GetCount(), 1u);
}

}  // namespace
