// Annotations of other programs and our own, as we show them and as outside readers find them.
#include <gmock/gmock.h>

#include <functional>

#include "pdf/document/annotations/annot.h"
#include "report/model/records/record.h"
#include "report/objects/annotations/annotation.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/shapes/line.h"
#include "tests/report/objects/annotations/annotated_file.h"
#include "tests/report/objects/colors.h"
#include "tests/support/spent_page.h"

namespace {

using Change = std::function<void(qvPDFObject&)>;

// Turned, with an origin off zero and a crop of 100 by 100 points. The picture keeps the size
// CountDifferences expects, while a forgotten turn or offset would move everything.
const std::string turned = "/Rotate 90/MediaBox[-20 -30 150 140]/CropBox[5 5 105 105]";
// The four corners go upper left, upper right, lower left, lower right.
const std::string marked = "/Rect[10 30 90 70]/QuadPoints[20 66 80 66 20 34 80 34]/C[1 0 0]";
const std::string arrow =
    "/Subtype/Line/Rect[5 5 95 95]/L[25 25 75 70]/LE[/OpenArrow/ClosedArrow]/C[1 0 0]/IC[0 0 1]"
    "/BS<</W 2>>";
// The rectangle is 40 by 20 points, just like the form's BBox, so the picture is shown without
// scaling.
const std::string stamp = "/Subtype/Stamp/Rect[20 40 60 60]/F 4/AP<</N 6 0 R>>";
const std::string image_stamp = "/Subtype/Stamp/Rect[20 40 60 60]/Name/Photo/AP<</N 7 0 R>>";
const std::string free_text =
    "/Subtype/FreeText/Rect[10 30 90 70]/Contents(Free)/DA(/Helv 20 Tf 0 0 1 rg)/C[1 1 0]";

// Kinds that bring no picture.
const std::string bare[] = {
    arrow,
    "/Subtype/FreeText/Rect[10 30 90 70]/Contents(Free)/DA(/Helv 30 Tf 0 0 1 rg)/BS<</W 0>>",
    "/Subtype/Line/Rect[5 5 95 95]/L[20 30 80 30]/LL 30/LLE 5/C[0 0 1]/BS<</W 2>>",
    "/Subtype/Square/Rect[20 30 80 70]/C[1 0 0]/BS<</W 4/S/D/D[8 4]>>",
    "/Subtype/Circle/Rect[20 30 80 70]/C[1 0 0]/IC[0 0 1]/CA 0.5/Border[0 0 3]",
    "/Subtype/Polygon/Rect[10 10 90 90]/Vertices[20 20 80 20 50 80]/C[0 0 0]/IC[1 1 0]",
    "/Subtype/PolyLine/Rect[10 10 90 90]/Vertices[20 20 50 80 80 20]/C[1 0 1]/BS<</W 3>>",
    "/Subtype/Ink/Rect[10 10 90 90]/InkList[[20 20 50 80 80 20][20 50 80 50]]/C[1 0 1]/BS<</W 3>>",
    "/Subtype/Highlight" + marked,
    "/Subtype/Underline" + marked,
    "/Subtype/StrikeOut" + marked,
    "/Subtype/Squiggly" + marked,
    "/Subtype/Link/Rect[20 30 80 70]/Border[0 0 2]/C[0 0 12 0 R]",
    free_text + "/BS<</W 0>>/Rotate 180",
};

// The two readers do not draw annotations without pictures alike. Being close to one of them is
// enough, so the smaller count is taken.
int DifferencesToNearerReader(AnnotatedFile& file, const std::filesystem::path& path) {
  const PagePicture shown = file.Shown();
  return std::min(CountDifferences(shown, DrawWith(Reader::Mu, path)),
                  CountDifferences(shown, DrawWith(Reader::Poppler, path)));
}

// The name is captured as a pointer, so it must outlive the returned function; the string literals
// used here do. SetAttribute records its own undo step.
Change Set(const char16_t* name, AttributeValue value) {
  return [=](qvPDFObject& object) { EXPECT_EQ(object.SetAttribute(name, value), S_OK); };
}

// Distances are in twentieths of a point. The change is recorded before the move, because undo has
// to find the state from before it.
Change MoveBy(float dx, float dy) {
  return [=](qvPDFObject& object) {
    object.GetDocument()->GetUndoManager()->RecordChange({&object});
    object.Move(dx, dy);
  };
}

TEST(Annotations, WithoutPicturesLookAsOthersDrawThem) {
  for (const std::string& page : {std::string(), turned}) {
    const PagePicture empty = AnnotatedFile({{}, page}).Shown();
    for (const std::string& keys : bare) {
      AnnotatedFile file({{keys}, page});
      // The limit depends on how much the annotation paints: 400 changed pixels allow fewer than
      // 100 differences. One that painted nothing would have a limit of 0 and fail, so an empty
      // picture cannot pass.
      EXPECT_LT(DifferencesToNearerReader(file, file.Original()),
                CountDifferences(file.Shown(), empty) / 4)
          << keys << page;
    }
    // Every reader has icons of its own.
    for (const std::string subtype : {"Text", "Caret", "Stamp", "FileAttachment"}) {
      AnnotatedFile file({{"/Subtype/" + subtype + "/Rect[15 40 40 60]"}, page});
      // There is no common look to compare with, so it is enough that the icon paints more than 30
      // pixels.
      EXPECT_GT(CountDifferences(file.Shown(), empty), 30) << subtype;
    }
  }
}

TEST(Annotations, FollowTheirFlagsAndLayers) {
  struct Case {
    std::string keys;
    bool on_screen;
    bool printed;
  };
  const PagePicture empty = AnnotatedFile({}).Shown();
  // In /F, 2 is hidden, 4 is print and 32 is no view. So 6 shows nowhere, 36 shows only in print,
  // and no flag at all shows only on screen. A layer that is off hides the annotation in both.
  for (const Case& c : {Case{"", true, false},
                        {"/F 4", true, true},
                        {"/F 6", false, false},
                        {"/F 36", false, true},
                        {"/F 4/OC 8 0 R", false, false},
                        {"/F 4/OC 9 0 R", true, true}}) {
    AnnotatedFile file({{"/Subtype/Stamp/Rect[20 40 60 60]/AP<</N 6 0 R>>" + c.keys}});
    EXPECT_EQ(file.Shown() != empty, c.on_screen) << c.keys;
    EXPECT_EQ(file.Shown(true) != empty, c.printed) << c.keys;
  }

  // Flag 16 keeps an annotation upright while its page is turned.
  AnnotatedFile upright({{"/Subtype/Stamp/Rect[20 40 60 60]/F 16/AP<</N 6 0 R>>"}, turned});
  EXPECT_EQ(CountDifferences(upright.Shown(), DrawWith(Reader::Mu, upright.Original())), 0);
  AnnotatedFile multiplied({{stamp + "/BM/Multiply"}});
  // This pixel lies where the stamp's red crosses the green bar; multiplied, the two leave no
  // colour at all.
  EXPECT_EQ(multiplied.Shown().At(50, 55), 0u);  // red on green
}

TEST(Annotations, ThatNobodyChangedGoBackWithAllTheirKeys) {
  AnnotatedText text{{std::begin(bare), std::end(bare)}};
  // The 14 kinds above are objects 20 to 33, so these start at 34. The first reply answers the
  // stamp 36 and the second answers that reply, 38. Adding a kind to the list above shifts these
  // numbers.
  text.annotations.insert(
      text.annotations.end(),
      {stamp + "/Own<</A[1 2.50]>>", image_stamp,
       stamp + "/Popup<</Type/Annot/Subtype/Popup/Rect[0 0 9 9]>>", "/Subtype/Popup/Rect[0 0 9 9]",
       "/Subtype/Text/IRT 36 0 R", "/Subtype/Text/IRT 38 0 R"});
  AnnotatedFile file(text);
  file.Shown();
  // Drawing the page and reading every attribute must not count as changes, even where a value has
  // to be worked out first.
  for (const qvRef<qvPDFObject>& object : file.document->GetPage(0)->GetObjects()) {
    AttributeValue value;
    for (std::uint32_t i = 0; i < object->CountKeys(); ++i)
      object->GetAttribute(object->GetAttributePtr(i), value);
  }
  EXPECT_EQ(file.SavedChanges(), "");
}

TEST(Annotations, KeepAllThatAChangeDidNotTouchAndComeBackByUndo) {
  struct Case {
    std::string keys;
    Change change;
    std::string changed;
  };
  const std::string with_picture = "/AP<</N 6 0 R>>/T(Ada)/Subj(kept)";
  const std::string square = "/Subtype/Square/Rect[20 30 80 70]/C[1 0 0]/RD[2 2 2 2]/BS<</W 4>>";
  const std::string note = "/Subtype/Text/Rect[20 40 60 60]/F 28/C[1 0 0]/Contents(a)/RC(<b>a</b>)";
  // Each case names the keys that may differ after the change. Moving an annotation keeps its
  // picture, while a new colour or width, or resizing a line or square, replaces /AP. A stamp's
  // picture just stretches, so only /Rect differs. Text that also exists as /RC changes together
  // with it. A fill colour for a square without /IC changes nothing in the file.
  const Case cases[] = {
      {arrow, Set(u"StrokeColor", pure_blue), "0/AP 0/C 0/Rect"},
      {arrow + with_picture, MoveBy(60, 40), "0/L 0/Rect"},
      {arrow + with_picture, Set(u"Top", 1000), "0/AP 0/L 0/Rect"},
      {square + with_picture, Set(u"StrokeColor", pure_blue), "0/AP 0/C"},
      {square + "/IC[1 1 0]" + with_picture, Set(u"BackColor", pure_blue), "0/AP 0/IC"},
      {square + with_picture, Set(u"BackColor", pure_blue), ""},
      {square + with_picture, Set(u"Right", 1200), "0/AP 0/Rect"},
      {square + with_picture, Set(u"Text", u"Łódź"), "0/Contents"},
      {square + with_picture, Set(u"Hidden", -1), "0/F"},
      {bare[5], Set(u"StrokeWidth", 4), "0/AP 0/BS 0/Rect"},
      {bare[7], MoveBy(-100, 100), "0/InkList 0/Rect"},
      {bare[8] + with_picture, Set(u"BackColor", pure_blue), "0/AP 0/C 0/Rect"},
      {bare[8] + with_picture, Set(u"Author", u"Bob"), "0/T"},
      {bare[9], MoveBy(100, 200), "0/QuadPoints 0/Rect"},
      {note + with_picture, Set(u"Text", u"b"), "0/Contents 0/RC"},
      {note + with_picture, MoveBy(200, 200), "0/Rect"},
      {note + with_picture, Set(u"TitleBackColor", pure_blue), "0/AP 0/C 0/Rect"},
      {free_text, Set(u"TextFont", u"Courier,24,700,0,0,0,0"), "0/AP 0/DA"},
      {stamp, Set(u"Right", 1500), "0/Rect"},
      {stamp + "/OC 9 0 R", Set(u"LayerID", u""), "0/OC"},
      {image_stamp, MoveBy(200, 200), "0/Rect"},
      {image_stamp, Set(u"GrayScale", 1), "0/AP"},
  };
  for (const std::string& page : {std::string(), turned}) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.keys + page + " -> " + c.changed);
      AnnotatedFile file({{c.keys}, page});
      const PagePicture before = file.Shown();
      c.change(file.Annotation(0));
      const PagePicture changed = file.Shown();
      EXPECT_EQ(file.SavedChanges(), c.changed);
      // Saving may write a new picture for others to use, but it must not alter what we show.
      EXPECT_EQ(file.Shown(), changed);
      EXPECT_LT(DifferencesToNearerReader(file, file.Save()), 15);

      // One step has to take back the whole change, with all the keys it touched, both on screen
      // and in the next save.
      ASSERT_TRUE(file.undo.Undo());
      EXPECT_EQ(file.Shown(), before);
      EXPECT_EQ(file.SavedChanges(), "");
    }
  }
}

TEST(Annotations, StayOnTheirSpotWhenThePageIsTurned) {
  AnnotatedFile file({{arrow, bare[3], bare[5], bare[8], image_stamp,
                       "/Subtype/Text/Rect[60 60 80 80]/F 28/AP<</N 6 0 R>>"}});
  // Locking accounts for the /F of all six in the list below. Beyond that only the page's /Rotate
  // may differ: the annotations turn with the page and their rectangles stay as they are.
  for (std::size_t i = 0; i < 6; ++i)
    file.Annotation(i).SetAttribute(u"Locked", 1);
  ASSERT_EQ(file.document->RotatePage(0, 90), S_OK);
  EXPECT_THAT(file.SavedChanges(),
              testing::MatchesRegex("0/F 1/F 2/F 3/F 4/F 5/F page 1/Rotate.*"));
  EXPECT_LT(DifferencesToNearerReader(file, file.Save()), 40);
}

TEST(Annotations, OfOurOwnAreShownByOthersAsHere) {
  struct Case {
    ObjectTypeConstants type;
    std::string subtype;
    Change make;
  };
  const Case cases[] = {
      {qvObjectTypeLine, "/Line", Set(u"StrokeWidth", 3)},
      {qvObjectTypeRoundFrame, "/Square", Set(u"StrokeWidth", 3)},
      {qvObjectTypePolygon, "/PolyLine", Set(u"Points", 5)},
      {qvObjectTypeHighlight, "/Highlight", Set(u"Opacity", 60)},
      {qvObjectTypeStickyNote, "/Text", Set(u"Open", 0)},
      {qvObjectTypeText, "/FreeText", Set(u"Text", u"Łódź and more")},
  };
  for (const std::string& page : {std::string(), turned}) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.subtype + page);
      AnnotatedFile file({{}, page});
      const PagePicture empty = file.Shown();
      const qvRef<qvObject> made = file.document->CreateObject(c.type);
      // CreateObject returns the base type. The cast holds because the kinds in the cases are all
      // objects of a page.
      const qvRef<qvPDFObject> object(static_cast<qvPDFObject*>(made.get()));
      file.document->AddObject(object, 0);
      // In points this is 15 to 85 across and 25 to 65 from the top, well inside both kinds of
      // page.
      object->Move(qvRectF{300, 500, 1700, 1300});
      c.make(*object);
      // Until here the object belongs to the page's content; this attribute moves it into the list
      // of annotations, in the shape it has by then.
      object->SetAttribute(u"Annotation", 1);
      EXPECT_EQ(file.Saved("pages/1/Annots/1/Subtype"), c.subtype);
      EXPECT_GT(CountDifferences(file.Shown(), empty), 50);
      // Here each reader has to agree, not just the nearer one as for files of others.
      for (const Reader reader : all_readers)
        EXPECT_LT(CountDifferences(file.Shown(), DrawWith(reader, file.Save())), 15);
    }
  }
}

TEST(Annotations, GoBetweenContentAndTheListByTheirAttribute) {
  AnnotatedFile file({{arrow, image_stamp}});
  const PagePicture before = file.Shown();
  EXPECT_EQ(file.Annotation(1).GetType(), qvObjectTypePicture);
  // The arrow leaves the list and becomes page content. Only the stamp stays in /Annots, yet the
  // page has to look the same to others.
  file.Annotation(0).SetAttribute(u"Annotation", 0);
  EXPECT_EQ(file.Saved("pages/1/Annots/*/Subtype"), "/Stamp");
  EXPECT_LT(CountDifferences(before, DrawWith(Reader::Mu, file.Save())), 15);
  ASSERT_TRUE(file.undo.Undo());
  EXPECT_EQ(file.SavedChanges(), "");

  // The green bar of the content.
  file.document->GetPage(0)->GetObjects().front()->SetAttribute(u"Annotation", 1);
  // The leading space demands an entry before these two: the bar goes to the front of the list, as
  // content lies below annotations. The arrow is back there through the undo.
  EXPECT_THAT(file.Saved("pages/1/Annots/*/Subtype"), testing::EndsWith(" /Line /Stamp"));
  EXPECT_EQ(
      CountDifferences(DrawWith(Reader::Mu, file.Original()), DrawWith(Reader::Mu, file.Save())),
      0);
}

TEST(Annotations, AreReadLaterWhenAPageHasNoTimeForThemAndNeverLost) {
  AnnotatedFile file({{arrow, stamp}});
  qvReportPage& page = *file.document->GetPage(0);
  {
    // For as long as this lives the page does not read its annotations and knows none of the two.
    // Adding an object and writing must not take the unread list for an empty one, or the save
    // would lose both.
    const SpentPage spent;
    EXPECT_EQ(page.GetKnownObjects().size(), 0u);
    page.AddObject(qvMakeRef<qvLine>());
    EXPECT_TRUE(page.WriteAnnotations());
  }
  EXPECT_EQ(file.Saved("pages/1/Annots/*/Subtype"), "/Line /Stamp");
}

TEST(Annotations, TakeTheirWindowsAndRepliesAlong) {
  AnnotatedFile file({{"/Subtype/Text/Rect[20 60 40 80]/Contents(first)/Popup 21 0 R/P 3 0 R",
                       "/Subtype/Popup/Rect[50 50 90 90]/Parent 20 0 R", stamp,
                       "/Subtype/Text/Rect[20 60 40 80]/Contents(reply)/IRT 20 0 R",
                       "/Subtype/Text/Rect[20 60 40 80]/Contents(again)/IRT 23 0 R"}});
  const std::string subtypes = "pages/1/Annots/*/Subtype";
  // Of five entries only the note, 20, and the stamp, 22, are objects. The window 21 and the
  // replies 23 and 24 belong to the note, the last one through the reply before it.
  ASSERT_EQ(file.document->GetPage(0)->GetKnownObjects().size(), 2u);
  // The reference keeps the note alive after it is deleted below, so that it can be looked at and
  // selected once undo has brought it back.
  const qvRef<qvPDFObject> note(&file.Annotation(0));
  MoveBy(200, 0)(*note);
  // 200 units are 10 points, so even the reply to the reply goes from x 20 to x 30 with the note.
  EXPECT_EQ(file.Saved("pages/1/Annots/5/Rect"), "[30 60 50 80]");
  file.undo.Undo();
  EXPECT_EQ(file.SavedChanges(), "");

  file.document->DeleteObject(*note, qvReportDoc::Undoable::Yes);
  EXPECT_EQ(file.Saved(subtypes), "/Stamp");
  file.undo.Undo();
  // The note returns with its window and replies next to it, before the stamp, and not in the
  // mixed order of the original file.
  EXPECT_EQ(file.Saved(subtypes), "/Text /Popup /Text /Text /Stamp");
  note->SetSelected(true);
  file.document->BringSelectionToFront();
  EXPECT_EQ(file.Saved(subtypes), "/Stamp /Text /Popup /Text /Text");

  // Copies are annotations of their own.
  ASSERT_EQ(file.document->DuplicatePage(0), S_OK);
  // The copy is made after the page, so there are now three notes: the original, the one on the
  // duplicated page and this one, which goes to the third page.
  const qvRef<qvObject> made = file.document->CreateObject(note->GetType(), note.get());
  const qvRef<qvPDFObject> copy(static_cast<qvPDFObject*>(made.get()));
  copy->MakeIndependent();
  file.document->AddObject(copy, 2);
  copy->SetAttributeText(u"Text", u"third");
  file.Annotation(1, 1).SetAttributeText(u"Text", u"second");
  // Each reply and window has to point to the note on its own page. The three texts differ so that
  // a link left pointing to the original would show.
  EXPECT_EQ(file.Saved("pages/1/Annots/4/IRT/Contents"), "(first)");
  EXPECT_EQ(file.Saved("pages/2/Annots/4/IRT/Contents"), "(second)");
  EXPECT_EQ(file.Saved("pages/3/Annots/2/Parent/Contents"), "(third)");
  EXPECT_EQ(file.Saved("pages/3/Annots/3/IRT/Contents"), "(third)");
}

TEST(Annotations, GiveTheirPicturesAsObjectsThatCanBeChanged) {
  for (const std::string& page : {std::string(), turned}) {
    AnnotatedFile file(
        {{"/Subtype/Stamp/Rect[20 40 60 60]/AS/On/AP<</N<</On 6 0 R/Off 7 0 R>>/D 6 0 R>>"}, page});
    qvPDFObject& annotation = file.Annotation(0);
    const PagePicture before = file.Shown();
    AttributeValue value;
    ASSERT_EQ(annotation.GetAttribute(u"NForms", value), S_OK);
    // One form for each state under /N, here On and Off; the picture under /D is not among them.
    const auto forms = value.Take<AttributeValue::Objects>();
    ASSERT_EQ(forms.size(), 2u);
    EXPECT_EQ(forms[0]->GetName().ToUTF8(), "On");

    // A record carries them.
    qvRecordWriter writer;
    annotation.Save(writer);
    qvRecordReader reader(writer.Bytes(), file.document.get());
    // Read before the change below, so that it can show later that a record holds pictures of its
    // own.
    const auto loaded = qvMakeRef<qvAnnotation>(file.document.get());
    ASSERT_TRUE(loaded->Load(reader));
    EXPECT_EQ(file.SavedChanges(), "");

    // The first object of the form is its red area, about 700 of the stamp's 800 pixels; the black
    // corner stays.
    static_cast<qvFormXObject&>(*forms[0]).GetObjects()[0]->SetAttribute(u"BackColor", pure_blue);
    EXPECT_GT(CountDifferences(file.Shown(), before), 300);
    EXPECT_EQ(file.SavedChanges(), "0/AP");
    EXPECT_EQ(CountDifferences(file.Shown(), DrawWith(Reader::Mu, file.Save())), 0);
    // Although only On was changed, writing /AP anew has to keep the Off state and the /D picture
    // too.
    EXPECT_EQ(file.Saved("pages/1/Annots/1/AP/N/*/Subtype"), "/Form /Form");
    EXPECT_EQ(file.Saved("pages/1/Annots/1/AP/D/Subtype"), "/Form");

    file.document->DeleteObject(annotation);
    // The annotation from the record takes the place of the changed one and still looks as it did
    // before the blue.
    file.document->AddObject(loaded, 0);
    EXPECT_EQ(CountDifferences(before, DrawWith(Reader::Mu, file.Save())), 0);
  }
}

TEST(Annotations, FollowWhatHappensInThePagesOwnList) {
  AnnotatedFile file({{stamp}});
  qvReportPage& page = *file.document->GetPage(0);
  const qvRef<qvPDFObject> first(&file.Annotation(0));
  // This works on the PDF below the page object, where pages count from 1. The page's own objects
  // must take in the new link without being told.
  file.document->Pdf().AddURLLink(1, {0, 0, 400, 400}, qvString::FromWide(u"https://a.example"));
  ASSERT_EQ(page.GetKnownObjects().size(), 2u);
  EXPECT_EQ(file.Saved("pages/1/Annots/*/Subtype"), "/Stamp /Link");
  file.document->Pdf().PurgeAnnotations();
  EXPECT_EQ(file.SavedChanges(), "");
  // The stamp must still be the same object, not a new one read from the list, as others may hold
  // references to it.
  EXPECT_THAT(page.GetKnownObjects(), testing::ElementsAre(first));
}

}  // namespace
