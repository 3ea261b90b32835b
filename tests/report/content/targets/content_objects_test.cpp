// The figures, forms and groups that a content becomes, and what can be done with them.
#include <gmock/gmock.h>

#include "colorspace/images/image.h"
#include "core/streams/stream.h"
#include "imaging/files/png.h"
#include "pdf/document/catalog.h"
#include "pdf/document/structure/structure.h"
#include "report/model/records/record.h"
#include "report/objects/brushes/pattern_brush.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/pages/report_page.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/document/editing.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/make_pdf.h"

namespace {

qvPDFObject& ObjectOf(TestPage& page, std::size_t index) {
  return *page.document->GetPage(0)->GetObjects().at(index);
}

// The cast to a reference throws std::bad_cast for an object of another class, so a wrong kind
// fails the test here instead of passing on a null.
qvFormXObject& FormOf(TestPage& page, std::size_t index) {
  return dynamic_cast<qvFormXObject&>(ObjectOf(page, index));
}

// With the brushes that it names, as the clipboard carries it.
void Paste(qvPDFObject& object, qvReportDoc& into) {
  qvRecordWriter record, shared;
  object.Save(record);
  object.GetDocument()->GetSharedObjects().Save(shared);
  qvRecordReader shared_reader(shared.Bytes(), &into), reader(record.Bytes(), &into);
  std::vector<qvRef<qvObject>> brushes;
  // The shared objects are loaded first, since the record of the object names its brushes and they
  // must be known to the target by then. The local vector holds whatever Load puts in it until the
  // object is on the page. A failed ASSERT leaves this function but not the calling test.
  ASSERT_TRUE(into.GetSharedObjects().Load(shared_reader, brushes));
  const qvRef<qvObject> copy = reader.ReadObject();
  ASSERT_TRUE(copy);
  into.AddObject(qvRef<qvPDFObject>(static_cast<qvPDFObject*>(copy.get())), 0);
}

// A stroked path without its closing edge is open and stays a polygon, while f closes the same
// path by itself and makes it a frame. The lone point of the last case leaves no object, so the
// form has index 0.
TEST(ContentObjects, PathsBecomeLinesFramesAndPolygons) {
  const std::pair<const char*, ObjectTypeConstants> cases[] = {
      {"9 1 m 1 9 l S", qvObjectTypeLine},
      {"1 1 8 8 re S", qvObjectTypeFrame},
      {"1 1 m 9 1 l 9 9 l 1 9 l 1 1 l S", qvObjectTypeFrame},
      {"1 1 m 9 1 l 9 9 l 1 9 l f", qvObjectTypeFrame},
      {"1 1 m 9 1 l 9 9 l 1 9 l S", qvObjectTypePolygon},
      {"1 1 m 9 1 9 9 1 9 c f", qvObjectTypePolygon},
      {"1 1 m f /Red Do", qvObjectTypeFormXObject},
  };
  for (const auto& [content, type] : cases) {
    TestPage page(content);
    EXPECT_EQ(ObjectOf(page, 0).GetType(), type) << content;
  }
}

// Positions count in twentieths of a point, so Right 1400 is x = 70. XPointsF counts in
// ten-thousandths of the bounding box: 0, 10000, 10000 in a box from 10 to 30 gives 10, 30, 30.
// StrokeColor has red in its low byte, so 0xFF is 1 0 0 RG.
TEST(ContentObjects, FollowTheirAttributes) {
  using Settings = std::vector<std::pair<const char16_t*, AttributeValue>>;
  // In the third case the clip travels with the shape: the box goes from 200..800 to 1000..1600,
  // which is 40 points, so the clip's right edge goes from 20 to 60 and 10 points of the square
  // still show. In the last case the mark spans 5 to 15 in its form, and 2 * 5 + 40 = 50 and 2 *
  // 15 + 40 = 70 are the edges asked for.
  const std::tuple<const char*, Settings, const char*> cases[] = {
      {"10 10 m 30 10 l 10 30 l f", {{u"Right", 1400}}, "10 10 m 70 10 l 10 30 l f"},
      {"10 10 m 30 10 l 10 30 l f",
       {{u"XPointsF", AttributeValue::Floats{0, 10000, 10000}}},
       "10 10 m 30 10 l 30 30 l f"},
      {"0 0 20 20 re W n 10 10 30 30 re f",
       {{u"Left", 1000}, {u"Right", 1600}},
       "50 10 10 10 re f"},
      {"10 10 30 30 re f", {{u"StrokeWidth", 4}}, "4 w 10 10 30 30 re B"},
      {"0 w 10 10 m 90 50 l S", {{u"StrokeColor", 0xFF}}, "1 0 0 RG 0 w 10 10 m 90 50 l S"},
      {"0 0 0 1 k 10 10 30 30 re f",
       {{u"FillColorArray", AttributeValue::Floats{1, 0, 0, 0}}},
       "1 0 0 0 k 10 10 30 30 re f"},
      {"/Red Do", {{u"Left", 1000}, {u"Right", 1400}}, "2 0 0 1 40 0 cm /Red Do"},
  };
  for (const auto& [content, settings, expected] : cases) {
    TestPage page(content);
    for (const auto& [name, value] : settings)
      EXPECT_EQ(ObjectOf(page, 0).SetAttribute(name, value), S_OK);
    EXPECT_EQ(CountDifferences(*SaveAndOpen(*page.document), *TestPage(expected).document), 0)
        << expected;
  }
}

TEST(ContentObjects, KeepTheirLookInRecordsAndCopies) {
  for (const char* const content :
       {"/Pattern cs /Stripes scn 10 10 60 60 re f", "/Inked cs 0 0 1 /Ink scn 10 10 60 60 re f",
        "/Pattern cs /Fade scn 10 10 m 90 10 90 90 50 70 c f", "0 0 50 50 re W n /Across sh",
        "2 0 0 2 0 0 cm [3 1] 0 d 5 5 m 40 40 l S", "0.5 0 0 0.5 9 9 cm /Group Do"}) {
    TestPage pasted(""), original(content), copied(content);
    {
      // The source page ends with this scope, before the comparison, so a copy that leaned on it
      // would show.
      TestPage gone(content);
      Paste(ObjectOf(gone, 0), *pasted.document);
    }
    EXPECT_EQ(CountDifferences(*pasted.document, *original.document), 0) << content;
    EXPECT_EQ(CountDifferencesAfterSave(*pasted.document), 0) << content;

    const qvRef<qvPDFObject> first = copied.document->DeleteObject(ObjectOf(copied, 0));
    // The object is off its page by now, and first keeps it alive as the source of the copy.
    const qvRef<qvObject> copy = copied.document->CreateObject(first->GetType(), first.get());
    copied.document->AddObject(qvRef<qvPDFObject>(static_cast<qvPDFObject*>(copy.get())), 0);
    EXPECT_EQ(CountDifferences(*SaveAndOpen(*copied.document), *original.document), 0) << content;
  }
}

TEST(ContentObjects, PatternsGiveTheirCellAsAPicture) {
  TestPage page("/Pattern cs /Stripes scn 10 10 60 60 re f");
  const auto& brush = dynamic_cast<qvPatternBrush&>(*ObjectOf(page, 0).GetFill().brush);
  PngImage cell;
  ASSERT_EQ(img_png_decode(brush.GetCellImageStream(), cell, Limits()), IMG_OK);
  ASSERT_EQ(cell.samples.size(), 10u * 10 * 4);
  // Bytes 16 to 23 are the fifth and sixth pixels of the first row: the opaque green ends there
  // and full transparency begins.
  EXPECT_THAT(std::span(cell.samples).subspan(4 * 4, 8),
              testing::ElementsAre(0, 255, 0, 255, 0, 0, 0, 0));
}

TEST(FormXObject, ChangesOnlyWhereItsObjectsWereChanged) {
  TestPage page("/Red Do 1 0 0 1 50 0 cm /Red Do");
  // Both calls draw the same form, so the first has to stay red and in place while the second is
  // edited.
  qvFormXObject& form = FormOf(page, 1);
  const qvRef<qvPDFObject> member = form.GetObjects().at(0);
  EXPECT_FALSE(form.IsModified());
  const qvRef<qvObject> before = page.document->CreateObject(form.GetType(), &form);

  member->SetAttribute(u"BackColor", qvRGB(0, 0, 255));
  form.Move(0, -1000);
  // The second mark was at 55 5, and -1000 units lift it by 50 points, as the document counts
  // downwards.
  TestPage expected("/Red Do 0 0 1 rg 55 55 10 10 re f");
  EXPECT_EQ(CountDifferences(*page.document, *expected.document), 0);
  EXPECT_EQ(CountDifferences(*SaveAndOpen(*page.document), *expected.document), 0);

  ASSERT_TRUE(form.CopyFrom(*before));  // as an undo of the move
  // CopyFrom moves the members back rather than replacing them: this is still the same object, and
  // its bottom goes from 900 back to (100 - 5) * 20 = 1900.
  EXPECT_EQ(form.GetObjects().at(0), member);
  EXPECT_EQ(member->GetBoundRect().bottom, 1900);
}

TEST(FormXObject, ShowsAndSavesTextThatWasAddedToIt) {
  TestPage page("/Group Do");
  const qvRef<qvObject> text = page.document->CreateObject(qvObjectTypeText);
  static_cast<qvPDFObject&>(*text).SetBoundRect(qvRect{0, 0, 2000, 600});
  text->SetAttribute(u"Text", qvString::FromWide(u"Žluť"));
  // The text goes in through the form's own content document, where page 0 is the content of the
  // form and not the page that shows it.
  FormOf(page, 0).GetContentDocument()->AddObject(
      qvRef<qvPDFObject>(static_cast<qvPDFObject*>(text.get())), 0);
  EXPECT_EQ(SaveAndOpen(*page.document)->GetPageText(0), "Žluť\n");
  EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0);
}

TEST(FormXObject, StaysInTheStructureOfTheDocument) {
  const std::string file = MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/StructTreeRoot 6 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R"
       "/Resources<</XObject<</X 5 0 R>>>>>>",
       MakeStream("/X Do"),
       MakeStream("/P <</MCID 0>> BDC 0 0 9 9 re f EMC",
                  "/Subtype/Form/BBox[0 0 99 99]/StructParents 0/Resources<<>>"),
       "<</Type/StructTreeRoot/K 7 0 R/ParentTree<</Nums[0[7 0 R]]>>>>",
       "<</Type/StructElem/S/P/P 6 0 R/K<</Type/MCR/Pg 3 0 R/Stm 5 0 R/MCID 0>>>>"});
  const auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Open(qvBasicStream::Owning({file.begin(), file.end()}));
  auto& form = dynamic_cast<qvFormXObject&>(*document->GetPage(0)->GetObjects().at(0));
  // Accepts both outcomes of a save: page content left as it was, with the form under X, or
  // written anew, with the form under Im1. Either way that form must be the very object that Stm
  // in the structure refers to.
  const auto tagged_form = [&] {
    const qvRef<qvReportDoc> saved = SaveAndOpen(*document);
    const Bytes page = saved->Pdf().GetPagePtr(0)->GetContent();
    const bool is_old = std::string(page.begin(), page.end()) == "/X Do";
    const qvRef<qvPDFCoreObject> shown(saved->Pdf().GetPagePtr(0)->GetResourceMap().Lookup(
        is_old ? "X" : "Im1", ResourceType::XObject));
    return shown &&
           shown == saved->Pdf().GetCatalog().StructTreeRoot->GetKid(0)->GetKid(0)->Stm.Get();
  };
  form.GetObjects().at(0)->Move(200, 0);
  EXPECT_TRUE(tagged_form());
  form.GetObjects().at(0)->SetModified(false);
  EXPECT_TRUE(tagged_form());
}

TEST(FormXObject, IsAsItWasWhenAllIsUndone) {
  Editing editing;
  TestPage original("/Group Do");
  const auto file = std::make_shared<qvBasicStream>();
  ASSERT_TRUE(original.document->SaveToStream(file));
  ASSERT_EQ(editing->Open(qvBasicStream::Over(file->Data())), PDFOpenResult::Opened);
  auto& form = dynamic_cast<qvFormXObject&>(*editing->GetPage(0)->GetObjects().at(0));
  form.GetObjects().at(0)->SetAttribute(u"BackColor", 0);
  editing->ScalePageContents(0, 50, Varkel::Folvane::IqvScalePageOption::qvScalePageCenter);
  form.GetContentDocument()->DeleteObject(*form.GetObjects().at(1), qvReportDoc::Undoable::Yes);
  // Shows that the edits are visible at all, without which the zero at the end would prove
  // nothing.
  EXPECT_GT(CountDifferences(*SaveAndOpen(*editing.document), *original.document), 0);

  // One level for each edit: the colour, the scaling and the deletion.
  EXPECT_EQ(editing.undo.GetUndoLevels(), 3u);
  while (editing.undo.Undo()) {
  }
  EXPECT_FALSE(form.IsModified());
  EXPECT_EQ(CountDifferences(*SaveAndOpen(*editing.document), *original.document), 0);
}

TEST(FormXObject, EndsWhereItCallsItself) {
  TestPage page("/Loop Do");
  const qvMembers& members = FormOf(page, 0).GetObjects();
  ASSERT_EQ(members.size(), 2u);
  // The outer form is read, and its call to itself becomes a form without objects, which ends the
  // recursion.
  EXPECT_TRUE(dynamic_cast<qvFormXObject&>(*members[1]).GetObjects().empty());
}

TEST(FormXObject, IsFittedIntoARectangleOrFilledByAHost) {
  TestPage page("");
  const auto placed = qvMakeRef<qvFormXObject>(page.document.get());
  auto* const red = page.Page().GetResourceMap().Lookup("Red", ResourceType::XObject);
  EXPECT_EQ(placed->ReadFromPDFForm(nullptr), E_FAIL);
  ASSERT_EQ(placed->LoadFromPDFForm(dynamic_cast<qvPDFImage*>(red), {20, 30, 60, 50}, 0), S_OK);
  page.document->AddObject(placed, 0);

  const auto filled = qvMakeRef<qvFormXObject>(page.document.get());
  // This box is 20 points square, from x = 10 and from y = 70 to 90 as content counts. The bar
  // expected in it fills its left half.
  filled->SetBoundRect(qvRect{200, 200, 600, 600});
  TestPage other("0 0 20 100 re f");
  Paste(ObjectOf(other, 0), *filled->GetContentDocument());
  page.document->AddObject(filled, 0);
  TestPage expected("10 70 10 20 re f 1 0 0 rg 20 30 40 20 re f");
  EXPECT_EQ(CountDifferences(*SaveAndOpen(*page.document), *expected.document), 0);
}

TEST(Group, TakesItsMembersAlong) {
  TestPage page("10 10 10 10 re f 1 0 0 rg 30 10 m 50 10 l 30 30 l f"), pasted("");
  // The index is 0 both times, as the triangle moves up once the square is gone. A braced list is
  // evaluated from left to right, so members[0] is the square.
  const qvMembers members{page.document->DeleteObject(ObjectOf(page, 0)),
                          page.document->DeleteObject(ObjectOf(page, 0))};
  const auto group = qvMakeRef<qvGroup>(page.document.get());
  group->SetMembers(members);
  page.document->AddObject(group, 0);
  const qvRef<qvObject> before = page.document->CreateObject(group->GetType(), group.get());
  group->Move(400, 0);
  Paste(*group, *pasted.document);
  TestPage expected("30 10 10 10 re f 1 0 0 rg 50 10 m 70 10 l 50 30 l f");
  EXPECT_EQ(CountDifferences(*SaveAndOpen(*pasted.document), *expected.document), 0);

  ASSERT_TRUE(group->CopyFrom(*before));
  // Breaks up the group on page 0 although no_page is given. The members return to the page as the
  // same objects, and the group is then on no page.
  page.document->RemoveGroupObjects(qvPDFObject::no_page);
  EXPECT_THAT(page.document->GetPage(0)->GetObjects(), testing::IsSupersetOf(members));
  EXPECT_EQ(group->GetPage(), qvPDFObject::no_page);
  EXPECT_EQ(members[0]->GetBoundRect().left, 200);
}

}  // namespace
