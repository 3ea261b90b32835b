// What leads to a page is left out of files that lack it, and comes back with the page.
#include "tests/managed/sample_page.h"
#include "tests/managed/saving/written_objects.h"

namespace {

// Page 1 leads to page 2 in every way that there is; the structure has a paragraph on each page,
// and one on both, as has an article.
IqvDocument MakeLinked() {
  const auto link = [](const std::string& keys) {
    return "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]" + keys + ">>";
  };
  const auto paragraph = [](const std::string& kids) {
    return "<</Type/StructElem/S/P/P 16 0 R/K[" + kids + "]>>";
  };
  // Puts each bookmark right under the outline root, object 14, so (here), which lies below object
  // 20, has to be spelled out in the list.
  const auto bookmark = [](const std::string& keys) { return "<<" + keys + "/Parent 14 0 R>>"; };
  const auto part = [](const std::string& keys) { return "<</Type/Bead/R[0 0 9 9]" + keys + ">>"; };
  // The reference names its page itself through /Pg, so one paragraph can hold content of both
  // pages, as object 19 does, and lose only the half whose page is gone.
  const auto content = [](const char* page) {
    return "<</Type/MCR/MCID 0/Pg " + std::string(page) + ">>";
  };
  // The keys refer to the objects by number, counted from 10 in the order of the list: links 10 to
  // 13, outline root 14, bookmarks 15, 20 and 21, structure 16 to 19, and threads with their beads
  // 22 to 26. Page 1 is object 3 and page 2 is object 7. An object added anywhere but at the end
  // shifts the numbers after it, and the references have to follow.
  return SamplePage{
      .content = "/P<</MCID 0>>BDC " + SampleText(10, 50, "(first) Tj") + " EMC",
      .page_keys = "/StructParents 0/Annots[10 0 R 11 0 R 12 0 R 13 0 R]",
      .catalog_keys =
          "/OpenAction[7 0 R/Fit]/Names<</Dests<</Names[(far)[7 0 R/Fit](near)[3 0 R/"
          "Fit]]>>/Pages<</Names[(letter)3 0 R(model)7 0 R]>>>>/Dests<</Old[7 0 R/Fit]>>/Outlines "
          "14 0 R/StructTreeRoot 16 0 R/Threads[22 0 R "
          "25 0 R]",
      .objects = {link("/Dest[7 0 R/XYZ 0 9 0]"), link("/A<</S/GoTo/D[7 0 R/Fit]>>"),
                  link("/Dest(far)"), link("/Dest(near)"), "<</First 15 0 R/Last 20 0 R/Count 2>>",
                  bookmark("/Title(there)/Dest[7 0 R/Fit]/Next 20 0 R"),
                  "<</Type/StructTreeRoot/K[17 0 R 18 0 R 19 0 R]/ParentTree<</Nums[0[17 0 R]1[18 "
                  "0 R]]>>>>",
                  paragraph(content("3 0 R")), paragraph(content("7 0 R")),
                  paragraph(content("3 0 R") + content("7 0 R")),
                  bookmark("/Title(both)/A<</S/GoTo/D[7 0 R/Fit]>>/Prev 15 0 R/First 21 0 R"
                           "/Last 21 0 R/Count -1"),
                  "<</Title(here)/Dest[3 0 R/Fit]/Parent 20 0 R>>",
                  "<</F 23 0 R/I<</Title(long)>>>>", part("/T 22 0 R/N 24 0 R/V 24 0 R/P 7 0 R"),
                  part("/N 23 0 R/V 23 0 R/P 3 0 R"), "<</F 26 0 R/I<</Title(short)>>>>",
                  part("/T 25 0 R/N 26 0 R/V 26 0 R/P 7 0 R")},
      .second_content = SampleText(10, 50, "(second) Tj")}
      .Open();
}

// Matches plain text, so a longer name with the same beginning counts too: "/Fit" would also be
// found in "/FitH". The search goes on one character after each match.
int Count(const std::string& text, const std::string& word) {
  int count = 0;
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1))
    ++count;
  return count;
}

// The eight /Fit are those of the opening action, (far), (near), the old-style /Old, the second
// link, and the bookmarks (there), (both) and (here). The first link is the only place with /XYZ,
// so it is looked for by that. Of the four content references two belong to object 19, which
// stands on both pages.
void ExpectWhole(IqvDocument& document) {
  const std::string whole = ReadWrittenObjects(document);
  EXPECT_EQ(Count(whole, "/Fit"), 8);
  EXPECT_EQ(Count(whole, "/Bead"), 3);
  EXPECT_EQ(Count(whole, "/MCR"), 4);
  EXPECT_THAT(whole, testing::AllOf(HasSubstr("(far)"), HasSubstr("/OpenAction"), HasSubstr("/XYZ"),
                                    HasSubstr("(model)"), Not(HasSubstr("null"))));
}

// Holds when page 1 alone is written, whether page 2 was deleted or just not chosen. The bookmark
// (both) led to page 2 but stays for the sake of (here) below it, and takes a destination on page
// 1 in place of its action, which is why no /GoTo is left. The bookmark (there) has nothing below
// it and goes. The thread (long) keeps its one bead on page 1, while (short) had its only bead on
// page 2. Callers pass the number of structure elements, as joining documents adds one.
void ExpectOnlyTheFirstPage(IqvDocument& document, int elements = 2) {
  const std::string rest = ReadWrittenObjects(document);
  EXPECT_EQ(Count(rest, "/Fit"), 3);  // of (near) and (here), and (both) leads there now
  EXPECT_EQ(Count(rest, "/Bead"), 1);
  EXPECT_EQ(Count(rest, "/MCR"), 2);
  EXPECT_EQ(Count(rest, "/StructElem"), elements);
  EXPECT_THAT(
      rest,
      testing::AllOf(HasSubstr("(near)"), Not(HasSubstr("(far)")), HasSubstr("(letter)"),
                     Not(HasSubstr("(model)")), HasSubstr("(both)"), Not(HasSubstr("(there)")),
                     HasSubstr("(long)"), Not(HasSubstr("(short)")), Not(HasSubstr("/OpenAction")),
                     Not(HasSubstr("/XYZ")), Not(HasSubstr("/GoTo"))));
}

TEST(LostPlaces, ADeletedPageLeavesNothingThatLeadsThere) {
  IqvDocument document = MakeLinked();
  ExpectWhole(document);
  ASSERT_TRUE(document.DeletePage(2));
  ExpectOnlyTheFirstPage(document);
  // Undo has to bring back the places together with the page, so the counts are those of the start
  // again.
  ASSERT_TRUE(document.Undo());
  ExpectWhole(document);
}

TEST(LostPlaces, SoDoesAPageThatIsNotChosen) {
  IqvDocument document = MakeLinked();
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{1});
  ExpectOnlyTheFirstPage(document);
  // The appended pages are not in the sequence, which still names page 1 alone, so their links,
  // bookmarks and beads must stay out and the other counts do not move.
  ASSERT_TRUE(document.Append(MakeLinked()));
  ExpectOnlyTheFirstPage(document, 3);  // with the one that holds all
}

// Some makers count the pages in place of naming them.
TEST(LostPlaces, ACountedPageIsTheSameOneWhereverItStands) {
  // A destination here starts with a page index from 0 and not with a reference: [0/Fit] is the
  // first page and [1/Fit] the second. Such a number goes wrong as soon as a page is put before
  // it, unless it is tied to its page.
  IqvDocument document =
      SamplePage{
          .page_keys = "/Annots[14 0 R]",
          .catalog_keys = "/Outlines 10 0 R",
          .objects = {"<</First 11 0 R/Last 12 0 R/Count 3>>",
                      "<</Title(one)/A<</S/GoTo/D[0/Fit]>>/Parent 10 0 R/Next 12 0 R>>",
                      "<</Title(others)/Parent 10 0 R/Prev 11 0 R/First 13 0 R/Last 13 0 R>>",
                      "<</Title(two)/Dest[1/Fit]/Parent 12 0 R>>",
                      "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/Dest[1/Fit]>>"},
          .second_content = SampleText(10, 50, "(second) Tj")}
          .Open();
  // The new page comes first, so the page with index 1, until now page 2, becomes page 3. The
  // bookmark (two) must follow it there, in the open document as in the saved file.
  ASSERT_TRUE(document.AddPage(0));
  IqvDocument saved;
  ASSERT_TRUE(saved.Open(SavedFile(document).Path()));
  for (IqvDocument* const each : {&document, &saved}) {
    EXPECT_TRUE(each->ReachBookmark("two"));
    EXPECT_EQ(each->CurrentPageNumber(), 3);
  }
  // Page 2 is now the one that was first. The bookmark (one) leads to it and stays; (two) leads to
  // a page left out, and (others), with no place of its own, goes with its only child. The link on
  // the chosen page also led to the lost page, so no /Dest may remain.
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{2});
  EXPECT_THAT(ReadWrittenObjects(document),
              AllOf(HasSubstr("(one)"), Not(HasSubstr("(two)")), Not(HasSubstr("(others)")),
                    Not(HasSubstr("/Dest"))));
}

// Each page shows a layer of its own, beside one that both have.
TEST(LostPlaces, APartHasTheLayersOfItsPages) {
  // In /Order, Ann is nested below Bob under the heading (clients), and Cy stands alone under
  // (others). So a layer can be kept while the one above it goes, and a heading must go once
  // nothing is left under it.
  IqvDocument document =
      SamplePage{.content = "/OC/Both BDC EMC/OC/Ann BDC EMC",
                 .resources = "/Properties<</Both 10 0 R/Ann 11 0 R>>",
                 .catalog_keys =
                     "/OCProperties<</OCGs[10 0 R 11 0 R 12 0 R 13 0 R]/D<</ON[12 0 R]"
                     "/Order[10 0 R(clients)[12 0 R[11 0 R]][(others)13 0 R]]>>>>",
                 .objects = {"<</Type/OCG/Name(both)>>", "<</Type/OCG/Name(Ann)>>",
                             "<</Type/OCG/Name(Bob)>>", "<</Type/OCG/Name(Cy)>>",
                             "<</Type/Annot/Subtype/Square/Rect[0 0 9 9]/OC 12 0 R>>"}}
          .Open();
  IqvDocument other =
      SamplePage{.page_keys = "/Annots[11 0 R]",
                 .catalog_keys = "/OCProperties<</OCGs[10 0 R]/D<<>>>>",
                 .objects = {"<</Type/OCG/Name(Dora)>>",
                             "<</Type/Annot/Subtype/Square/Rect[0 0 9 9]/OC 10 0 R>>"}}
          .Open();
  // Both documents number their layers from 10, so Dora and (both) have the same object number
  // until they are joined.
  ASSERT_TRUE(document.Append(other));
  EXPECT_THAT(ReadWrittenObjects(document),
              AllOf(HasSubstr("(Ann)"), HasSubstr("(Bob)"), HasSubstr("(Dora)")));
  // Page 1 uses (both) and Ann through its resources. Bob goes although Ann was nested below him,
  // and (clients) stays because of her; Cy takes (others) along. Dora belongs to the appended
  // page.
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{1});
  EXPECT_THAT(ReadWrittenObjects(document),
              AllOf(HasSubstr("(both)"), HasSubstr("(Ann)"), HasSubstr("(clients)"),
                    Not(HasSubstr("(Bob)")), Not(HasSubstr("(Cy)")), Not(HasSubstr("(others)")),
                    Not(HasSubstr("(Dora)"))));
  // An empty sequence lifts the choice, so that what is missing next is due to the deletion alone.
  document.Attribute("PageSequence").SetValue(IqvValue::Integers{});
  ASSERT_TRUE(document.DeletePage(1));
  EXPECT_THAT(ReadWrittenObjects(document), AllOf(HasSubstr("(Dora)"), Not(HasSubstr("(Ann)"))));
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(ReadWrittenObjects(document), AllOf(HasSubstr("(Ann)"), HasSubstr("(Dora)")));
}

// /UseOC asks the viewer to show the list of layers on opening, which makes sense only if the
// written pages have layers.
TEST(LostPlaces, AFileWithoutLayersOpensWithoutTheirList) {
  IqvDocument document =
      SamplePage{.content = "/OC/Ann BDC EMC",
                 .resources = "/Properties<</Ann 10 0 R>>",
                 .catalog_keys = "/PageMode/UseOC/OCProperties<</OCGs[10 0 R]/D<<>>>>",
                 .objects = {"<</Type/OCG/Name(Ann)>>"}}
          .Open();
  ASSERT_TRUE(document.Append(MakePages(1)));
  // The first pair is spelled out because it gives the list its type; the bare braces after it
  // cannot. Page 1 has the layer, the appended page 2 has none, and the empty sequence stands for
  // both pages.
  for (const auto& [pages, has_layers] :
       {std::pair{IqvValue::Integers{1}, true}, {{2}, false}, {{}, true}}) {
    document.Attribute("PageSequence").SetValue(pages);
    EXPECT_EQ(ReadWrittenObjects(document).find("/UseOC") != std::string::npos, has_layers);
  }
  document.DeleteAllLayers();
  EXPECT_THAT(ReadWrittenObjects(document), Not(HasSubstr("/UseOC")));
}

}  // namespace
