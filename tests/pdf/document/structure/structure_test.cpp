/*
 * Checks the structure tree of tagged PDFs: from elements to their content, and back from a page
 * and content number to the element through the parent tree. MakeTagged supplies a small tree,
 * which the tests read, extend and give new drawings. Numbers for those drawings are handed out by
 * BuildParentTree, so it has to run after the content is attached and before the document is
 * saved. The last test reopens the file to see that both directions survived.
 */
#include "pdf/document/structure/structure.h"

#include <gmock/gmock.h>

#include "pdf/document/catalog.h"
#include "pdf/document/structure/user_properties.h"
#include "pdf/syntax/reading/source.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

namespace {

// A heading and a paragraph on the first page, a link on the second.
const char* const page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources<<>>";
// Objects count from 1: pages 3 and 4, root 5, heading 6, paragraph 7, annotation 8, link element
// 9. The parent tree gives page 1, under key 0, the owners of content 0 to 3: heading, paragraph,
// nobody, heading. Page 2 has no key, and neither has the annotation.
std::string MakeTagged() {
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/StructTreeRoot 5 0 R>>",
       "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page + std::string("/StructParents 0>>"),
       page + std::string("/Annots[8 0 R]>>"),
       "<</Type/StructTreeRoot/K[6 0 R]/ParentTree<</Nums[0[6 0 R 7 0 R null 6 0 R]]>>>>",
       "<</Type/StructElem/S/H1/P 5 0 R/Pg 3 0 R/K[3 7 0 R 0 9 0 R]>>",
       "<</Type/StructElem/S/P/P 6 0 R/K<</Type/MCR/MCID 1>>/A<</O/Layout>>>>",
       "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]>>",
       "<</Type/StructElem/S/Link/P 6 0 R/K<</Type/OBJR/Obj 8 0 R>>>>"});
}

qvPDFStructTreeRoot& RootOf(qvPDFDocument& document) {
  // The link is followed without a test, so the document must have a structure tree.
  return *document.GetCatalog().StructTreeRoot.Get();
}

TEST(Structure, LeadsBothWays) {
  OpenedPDF document(MakeTagged());
  qvPDFStructTreeElement* const heading = RootOf(document).GetKid(0);
  ASSERT_TRUE(heading);
  // The four kids are content 3, the paragraph, content 0 and the link element. A bare number is a
  // kid without being an element, which is why GetKid(0) gives null.
  ASSERT_EQ(heading->GetKidCount(), 4u);
  EXPECT_EQ(heading->GetKidMCID(0), 3);
  EXPECT_EQ(heading->GetKid(0), nullptr);
  // The heading hangs on the root, which doesn't count as an element.
  EXPECT_EQ(heading->GetParentElement(), nullptr);
  qvPDFStructTreeElement* const paragraph = heading->GetKid(1);
  EXPECT_EQ(paragraph->GetParentElement(), heading);
  // What says nothing about its page is on that of the element above.
  EXPECT_EQ(paragraph->GetKid(0)->GetPage(), document.GetPagePtr(0));

  const qvPDFPage& first = *document.GetPagePtr(0);
  EXPECT_EQ(RootOf(document).FindMarkedContent(first, 1), paragraph);
  // Number 2 has a place in the parent tree but no owner. It still counts as one of the four
  // places below.
  EXPECT_EQ(RootOf(document).FindMarkedContent(first, 2), nullptr);
  EXPECT_EQ(RootOf(document).GetMarkedContentCount(first), 4u);
  EXPECT_EQ(RootOf(document).GetMarkedContentCount(*document.GetPagePtr(1)), 0u);

  // Only the heading names a page itself. The paragraph's content follows because it takes its
  // page from above.
  RootOf(document).ReplacePage(first, *document.GetPagePtr(1));
  EXPECT_EQ(heading->GetPage(), document.GetPagePtr(1));
  EXPECT_EQ(paragraph->GetKid(0)->GetPage(), document.GetPagePtr(1));
}

TEST(Structure, GrowsWithNewContent) {
  OpenedPDF document(MakeTagged());
  qvPDFStructTreeRoot& root = RootOf(document);
  for (std::size_t i = 0; i < 2; ++i) {
    qvPDFPage& changed = *document.GetPagePtr(i);
    // Page 1 has numbers 0 to 3, so 5 leaves 4 empty and makes six places. Page 2 starts with none
    // and also gets six.
    const auto element = root.AddMarkedContent(changed, 5);
    EXPECT_EQ(root.GetMarkedContentCount(changed), 6u);
    EXPECT_EQ(root.FindMarkedContent(changed, 5), element);
    EXPECT_EQ(element->GetKid(0)->MCID, 5);
  }
  // Key 0 belongs to the first page, so the second gets the next one.
  EXPECT_EQ(document.GetPagePtr(1)->GetInteger("StructParents"), 1);
  // The heading and the two new elements, which were added directly below the root.
  EXPECT_EQ(root.GetKidCount(), 3u);
}

// Something drawn by the program that learns its content number from the structure tree. The -1
// shows whether a number was ever given.
struct Drawing : qvMCIDContainer {
  void SetMCID(std::int32_t number) override { mcid = number; }
  std::string_view GetStructureType() const override { return "Figure"; }
  std::int32_t mcid = -1;
};

TEST(Structure, NumbersWhatTheProgramDraws) {
  const TemporaryFolder folder;
  const auto file = folder / "tagged.pdf";
  OpenedPDF document(MakeTagged());
  document.SetPageCount(3);
  qvPDFStructTreeRoot& root = RootOf(document);
  Drawing drawings[2];
  for (std::size_t i = 0; i < 2; ++i) {
    qvPDFPage* const where = document.GetPagePtr(2 * i);
    auto figure = qvMakeRef<qvPDFStructTreeElement>();
    figure->Type = "StructElem";
    root.AddKid(figure);
    // The -1 stands for a number still to be given. BuildParentTree finds it and reports it
    // through SetMCID.
    const auto content = qvPDFStructTreeElement::MakeContent(where, -1);
    figure->AddKid(content);
    // Passes a plain pointer, so the drawing must live at least until the numbers are given. The
    // element's type comes from GetStructureType.
    content->SetMCIDContainer(&drawings[i]);
    figure->AddUserProperty(qvString::FromBytes("Material"), qvString::FromBytes("steel"));
    EXPECT_EQ(figure->S, "Figure");
  }
  // The first page already uses 0 to 3, so its drawing gets 4; the third page is empty and starts
  // at 0.
  root.BuildParentTree({document.GetPagePtr(0), document.GetPagePtr(1), document.GetPagePtr(2)});
  // Behind the content that stands there with its numbers, and on a new page.
  EXPECT_EQ(drawings[0].mcid, 4);
  EXPECT_EQ(drawings[1].mcid, 0);

  // Cleared, so that marking the user properties has to make the dictionary anew, with Marked in
  // it as well.
  document.GetCatalog().MarkInfo = {};
  qvMarkUserProperties(document.GetCatalog(), true);
  ASSERT_TRUE(document.Save(file));
  OpenedPDF saved(file);
  const qvVariant& info = saved.GetCatalog().MarkInfo;
  EXPECT_TRUE((*info.GetDictionary())["Marked"].ToBoolean());
  EXPECT_TRUE((*info.GetDictionary())["UserProperties"].ToBoolean());
  qvPDFStructTreeRoot& copy = RootOf(saved);
  EXPECT_EQ(copy.FindMarkedContent(*saved.GetPagePtr(0), 1)->S, "P");
  EXPECT_EQ(copy.FindMarkedContent(*saved.GetPagePtr(0), 4)->S, "Figure");
  EXPECT_EQ(copy.FindMarkedContent(*saved.GetPagePtr(2), 0)->GetKid(0)->GetPage(),
            saved.GetPagePtr(2));
  // The annotation has a key of its own, which leads to its element.
  const qvVariant annotation = saved.GetSource()->Resolve(
      saved.GetSource()->Resolve(saved.GetPagePtr(1)->Get("Annots")).GetArray()->begin()[0]);
  // The -1 would show that saving gave the annotation no key, as the source had none.
  const std::int64_t key = (*annotation.GetDictionary())["StructParent"].ToInteger64(-1);
  EXPECT_EQ(key, 4);
  EXPECT_EQ(dynamic_cast<qvPDFStructTreeElement&>(*copy.GetParentTree().Load(key)).S, "Link");
  // The next free key has to lie above the highest one in use, or a later addition would take over
  // an entry.
  EXPECT_EQ(copy.ParentTreeNextKey, 5);
}

}  // namespace
