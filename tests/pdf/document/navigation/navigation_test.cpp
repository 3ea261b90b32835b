/*
 * Checks bookmarks, links, the action on opening and embedded files by calling an open document
 * and comparing what it then reports or writes to disk. The tests share no state: each opens
 * documents of its own, either blank ones or ones parsed from the text MakePDF builds. Show turns
 * a bookmark tree into one line, so that its whole shape is compared at once.
 */
#include <gmock/gmock.h>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/conformance/conformance.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

namespace {

qvString Text(std::string_view text) {
  return qvString::FromUTF8(text);
}

// "a(b c)": the titles with those below them in brackets.
std::string Show(qvPDFBookmark& parent) {
  std::string text;
  for (const auto& child : parent.GetChildren()) {
    const std::string below = Show(*child);
    text += (text.empty() ? "" : " ") + child->Title.ToUTF8();
    if (!below.empty()) text += '(' + below + ')';
  }
  return text;
}

TEST(Navigation, AddsBookmarksByTheirLevel) {
  const struct {
    // Levels count from the bookmark added before: 1 goes below it, 0 beside it, -1 one level up.
    // In the second case -2 brings 3 back from the third level to the top. In the third, 0 has
    // nothing to go below and 2 would skip a level, so just 1 is left.
    std::vector<int> levels;
    const char* tree;
  } cases[] = {{{0, 1, 0, -1}, "0(1 2) 3"}, {{0, 1, 1, -2, 0}, "0(1(2)) 3 4"}, {{1, 0, 2}, "1"}};
  for (const auto& one : cases) {
    OpenedPDF document;
    document.SetPageCount(1);
    for (std::size_t i = 0; i < one.levels.size(); ++i)
      document.AddBookmark(1, Text(std::to_string(i)), one.levels[i], 0, 0);
    EXPECT_EQ(Show(*document.GetCatalog().Outlines.Get()), one.tree);
    EXPECT_EQ(document.GetCatalog().PageMode, "UseOutlines");
    document.ClearBookmarks();
    EXPECT_FALSE(document.AddBookmark(1, Text("x"), 1, 0, 0));
  }
}

TEST(Navigation, AddsLinksWhereTheyAreSeen) {
  OpenedPDF document;
  document.SetPageCount(2);
  // The rectangle's edges lie 1440 and 2880 below the top of the page: 15840 - 2880 = 12960 and
  // 15840 - 1440 = 14400 from the bottom. The annotation holds points, hence the factor 20 in the
  // checks.
  document.GetPagePtr(0)->GetPageFormat().Length = 15840;
  const qvRect rect{1440, 1440, 2880, 2880};
  ASSERT_TRUE(document.AddURLLink(1, rect, Text("http://a/")));
  ASSERT_TRUE(document.AddDestinationLink(1, rect, 2, 0, 0));
  EXPECT_FALSE(document.AddDestinationLink(1, rect, 3, 0, 0));
  qvPDFPage& page = *document.GetPagePtr(0);
  const qvRectF place = page.GetAnnot(0)->GetRect();
  EXPECT_EQ(place.top * 20, 12960);  // counted upwards
  EXPECT_EQ(place.bottom * 20, 14400);
  // Takes out the URL link and leaves the one that leads to a page.
  document.PurgeAnnotations();
  ASSERT_EQ(page.GetAnnotCount(), 1u);
  EXPECT_EQ(page.GetAnnot(0)->GetKind(), PDFAnnotKind::DestinationLink);
}

TEST(Navigation, OpensAtThePage) {
  const struct {
    const char* action;
    // An old destination or GoTo action gives way to the new one. The Print action stays and the
    // new target comes after it, so back() finds the target in all four cases.
    std::size_t count;  // of actions afterwards
  } cases[] = {{"", 1},
               {"/OpenAction[3 0 R/Fit]", 1},
               {"/OpenAction<</S/GoTo/D[3 0 R/Fit]>>", 1},
               {"/OpenAction<</S/Named/N/Print>>", 2}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.action);
    OpenedPDF document(MakePDF({"<</Type/Catalog/Pages 2 0 R" + std::string(one.action) + ">>",
                                "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>"}));
    document.SetOpenActionPage(document.GetPagePtr(1));
    const auto actions = document.CollectOpenActions();
    ASSERT_EQ(actions.size(), one.count);
    auto* destination = dynamic_cast<qvPDFDestination*>(actions.back().get());
    if (auto* go = dynamic_cast<qvPDFActionGoTo*>(actions.back().get()))
      destination = go->GetDestination();
    ASSERT_TRUE(destination);
    EXPECT_EQ(destination->GetPage(), document.GetPagePtr(1));
    // Without a page the Print action goes too, not just the target.
    document.SetOpenActionPage(nullptr);
    EXPECT_TRUE(document.CollectOpenActions().empty());
  }
}

TEST(Attachments, StayInTheirFolder) {
  const TemporaryFolder folder;
  const auto file = folder / "a.txt";
  const auto out = folder / "out";
  std::filesystem::create_directory(out);
  WriteFileBytes(file, "content");
  OpenedPDF document;
  // The names are stored with their paths, but extraction uses the last part alone, after either
  // kind of slash. Nothing usable is left of "..", so extracting it fails, while its entry stays
  // and can be removed once.
  for (const char* name : {"../../b.txt", "c:\\d\\\xC3\xA4.txt", ".."})
    ASSERT_TRUE(document.AddEmbeddedFile(Text(name), file));
  EXPECT_FALSE(document.AddEmbeddedFile(Text("x"), folder / "missing"));
  EXPECT_TRUE(document.ExtractAttachment(Text("../../b.txt"), out));
  EXPECT_TRUE(document.ExtractAttachment(Text("c:\\d\\\xC3\xA4.txt"), out));
  EXPECT_FALSE(document.ExtractAttachment(Text(".."), out));
  EXPECT_FALSE(document.ExtractAttachment(Text("y"), out));
  EXPECT_EQ(ReadFileBytes(out / "b.txt").size(), 7u);
  EXPECT_EQ(ReadFileBytes(out / "\xC3\xA4.txt").size(), 7u);
  EXPECT_TRUE(document.RemoveNamedObject(Text("..")));
  EXPECT_FALSE(document.RemoveNamedObject(Text("..")));
}

}  // namespace
