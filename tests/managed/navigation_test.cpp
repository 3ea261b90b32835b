// Bookmarks and links, as other programs follow them.
#include <sstream>

#include "tests/managed/links.h"
#include "tests/managed/reopen.h"
#include "tests/managed/sample_page.h"
#include "tests/support/matches.h"

namespace {

using testing::AllOf;
using testing::StartsWith;

// For each bookmark: a ">" for each one above it, its title, its page and the points from the top.
std::vector<std::string> OutlineOf(const SavedFile& file) {
  std::vector<std::string> items;
  // The tabs after the first one give the depth, and only whole points of the last number are
  // taken. The groups count from 0 here: tabs, title, page, top.
  constexpr std::string_view item =
      "^[-+|]\t(\t*)\"(.*)\"\t#page=([0-9]+)&zoom=[^,]*,[^,]*,(-?[0-9]+)";
  std::istringstream lines(file.Ask("mutool show {} outline"));
  for (std::string line; std::getline(lines, line);) {
    // A bookmark one level down, on page 1 and 300 points from the top, becomes ">Résumé 1 300". A
    // line that doesn't fit the pattern is kept as it is, so that it makes the comparison fail
    // instead of vanishing.
    for (const auto& part : FindMatches(line, item))
      line = std::string(part[0].size(), '>') + part[1] + " " + part[2] + " " + part[3];
    items.push_back(line);
  }
  return items;
}

// The addresses to which links lead, with the numbers of their pages.
std::vector<std::string> AddressesOf(const SavedFile& file) {
  std::vector<std::string> addresses;
  // `tail` drops the heading of the table. The rest is split at white space into page, type and
  // address, so an address with a blank in it would put the following rows out of step.
  std::istringstream lines(file.Ask("pdfinfo -url {} | tail -n +2"));
  for (std::string page, type, address; lines >> page >> type >> address;)
    addresses.push_back(page + " " + address);
  return addresses;
}

TEST(Bookmarks, FollowTheirObjectsAndPages) {
  IqvDocument document = MakePages(3);
  const IqvObject heading = AddText(document.GetPage(2), "Résumé", {1000, 4000, 5000, 4400});
  const IqvBookmark root = document.RootBookmark();
  // The index 99 lies past the end and appends. No target is given, and the bookmark then leads to
  // page 1.
  const IqvBookmark first = root.InsertChild(99, "Start");
  // With an empty title the bookmark takes the text of its object, which is why "Résumé" is
  // expected below.
  const IqvBookmark below = first.InsertChild(0, "", heading.Name());
  root.InsertChild(0, "End", "Pages[3]");
  EXPECT_EQ(first.BookmarkObject(), "Pages[1]");

  // The heading moves after its bookmark was made. Coordinates count 20 to the point, so the new
  // top of 6000 must come out as 300.
  heading.SetCoordinates({1000, 6000, 5000, 6400});
  // One page, the first, goes to place 3. The old pages 2, 3 and 1 are now 1, 2 and 3, which
  // shifts all three bookmarks.
  document.MovePages(1, 1, 3);
  EXPECT_EQ(first.BookmarkObject(), "Pages[3]");
  EXPECT_THAT(OutlineOf(SavedFile(document)), ElementsAre("End 2 0", "Start 3 0", ">Résumé 1 300"));
  EXPECT_TRUE(document.ReachBookmark("End"));
  EXPECT_EQ(document.CurrentPageNumber(), 2);
  EXPECT_TRUE(below.ReachBookmark());
  EXPECT_EQ(document.CurrentPageNumber(), 1);
  // A bookmark made for an object has nowhere to lead once that object is gone, and reports this
  // by returning false.
  heading.Delete();
  EXPECT_FALSE(below.ReachBookmark() || document.ReachBookmark("Nowhere"));
}

// A page of contents is often written before its chapters.
TEST(Bookmarks, AndLinksWaitForPagesThatAreStillToCome) {
  IqvDocument document = MakePages(1);
  // The document has one page so far, so both targets name pages that don't exist yet.
  for (const auto& [name, target] : {std::pair("first", "Pages[2]"), {"second", "Pages[3]"}}) {
    const IqvObject line = AddText(document.GetPage(1), name, {1000, 3000, 3000, 3400});
    line.SetName(name);
    line.Attribute("HyperLink").SetValue(target);
    document.RootBookmark().InsertChild(99, name, target);
  }
  // Each title is also the name of a text object, so one bookmark finds its partner. The result
  // lists the target of the bookmark and then that of the link, for both pairs.
  const auto targets = [&] {
    std::string all;
    for (const int item : {0, 1}) {
      const IqvBookmark bookmark = document.RootBookmark().GetChild(item);
      all += bookmark.BookmarkObject() + " " +
             document.ObjectByName(bookmark.Title()).Attribute("HyperLink").Value().ToString() +
             " ";
    }
    return all;
  };
  const std::string as_said = "Pages[2] Pages[2] Pages[3] Pages[3] ";
  // Saved only for its effect: the log must mention the two objects whose links lead nowhere yet,
  // and their targets must outlast the save.
  SavedFile{document};
  EXPECT_THAT(document.Attribute("Log").Value().ToString(), HasSubstr("links of 2 objects"));
  // The new page becomes page 2, the one that was waited for. It must not push the target on to
  // page 3 as an insertion before an existing page would.
  document.AddPage(1);
  EXPECT_EQ(targets(), as_said);
  ASSERT_TRUE(document.Undo() && document.Redo());
  document.AddPage(2);
  EXPECT_EQ(targets(), as_said);
  // Both pages exist by now, so the links are tied to them and a page put in front shifts each by
  // one.
  document.AddPage(0);
  EXPECT_EQ(targets(), "Pages[3] Pages[3] Pages[4] Pages[4] ");
  EXPECT_THAT(OutlineOf(SavedFile(document)), ElementsAre("first 3 0", "second 4 0"));
}

// "Two" holds "Three" and "Four", and "Three" holds "Two again". Deleting page 2 thus hits both a
// parent and a bookmark at the lowest level.
TEST(Bookmarks, ThoseOfADeletedPageGoOrLeadToTheFirstBelow) {
  for (const bool parents_go : {false, true}) {
    IqvDocument document = MakePages(4);
    const IqvBookmark above = document.RootBookmark().InsertChild(0, "Two", "Pages[2]");
    above.InsertChild(0, "Three", "Pages[3]").InsertChild(0, "Two again", "Pages[2]");
    above.InsertChild(1, "Four", "Pages[4]");
    const std::vector<std::string> before = OutlineOf(SavedFile(document));
    document.Attribute("DeleteBookmarksOfDeletedPages").SetValue(parents_go);
    ASSERT_TRUE(document.DeletePage(2));
    // If the bookmark stays, it leads to the page of "Three", the first one below it, which is
    // page 2 after the deletion. If it goes, it can't be reached.
    EXPECT_EQ(document.ReachBookmark("Two") && document.CurrentPageNumber() == 2, !parents_go);
    const SavedFile file(document);
    // Error output is included because mutool reports a damaged outline there rather than in the
    // listing.
    EXPECT_THAT(file.Ask("mutool show {} outline 2>&1"), Not(HasSubstr("invalid")));
    const std::vector<std::string> after = OutlineOf(file);
    // When "Two" goes, its children move up a level instead of going with it. Only "Three" and
    // "Four" are then left, at the top.
    const std::string level = parents_go ? "" : ">";
    EXPECT_THAT(after, testing::IsSupersetOf({level + "Three 2 0", level + "Four 3 0"}));
    EXPECT_EQ(after.size() == 2, parents_go);
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(OutlineOf(SavedFile(document)), before);
  }
}

TEST(Bookmarks, TheTreeStaysATree) {
  IqvDocument document = MakePages(1);
  const IqvBookmark root = document.RootBookmark();
  // The root has neither children nor a title of its own at this point, so both calls must throw.
  EXPECT_THAT([&] { root.GetChild(0); }, Throws<IqvException>("Value out of range"));
  EXPECT_THAT([&] { root.Title(); }, Throws<IqvException>("Invalid object"));
  const IqvBookmark a = root.InsertChild(-1, "a"), b = a.InsertChild(-1, "b"),
                    c = root.InsertChild(-1, "c");
  IqvDocument other = MakePages(1);
  // A bookmark can't go below itself, below its own child or into another document. The first two
  // would close a circle.
  for (const IqvBookmark& parent : {a, b, other.RootBookmark()})
    EXPECT_THROW(a.SetParent(parent), ArgumentException);
  a.SetParent(c);
  // The parent of `c` is the root, so `b` leaves `a` and lands behind `c`.
  b.SetParent(c.Parent());
  b.SetTitleBold(true);
  b.SetTitleColor(IqvColor(10, 128, 255));
  const SavedFile file(document);
  EXPECT_THAT(OutlineOf(file), ElementsAre("c 1 0", ">a 1 0", "b 1 0"));

  // Only direct children can be removed: `a` is below `c` by now, so the root refuses it. Removing
  // `c` takes `a` along, and its handle turns invalid.
  EXPECT_FALSE(root.RemoveChildEx(a));
  EXPECT_TRUE(root.RemoveChildEx(c));
  EXPECT_THAT([&] { a.Title(); }, Throws<IqvException>("Invalid object"));
  ASSERT_TRUE(document.Open(file.Path()));
  // The file was saved before the removal, so it still holds `c` at 0 and `b` at 1. `root` stays
  // usable after another file is opened.
  const IqvBookmark read = root.GetChild(1);
  EXPECT_TRUE(read.TitleBold() && !read.TitleItalic() && read.ReachBookmark());
  EXPECT_EQ(read.TitleColor(), IqvColor(10, 128, 255));
  document.DeleteAllBookmarks();
  EXPECT_THAT(OutlineOf(SavedFile(document)), ElementsAre());
}

TEST(Bookmarks, AreMadeOfHeadings) {
  IqvDocument document = MakePages(3);
  const std::string large = "Helvetica,20,700,0,0,0,0", medium = "Helvetica,15,400,0,0,0,0";
  AddText(document.GetPage(1), "Cover", {1000, 3000, 9000, 3600}, large);
  // The line break within the heading must become a blank in the title.
  AddText(document.GetPage(2), "Birds of\rthe hills", {1000, 3000, 9000, 4200}, large);
  AddText(document.GetPage(2), "Owls", {1000, 5000, 9000, 5600}, medium);
  AddText(document.GetPage(2), "Owls sleep by day and hunt by night.", {1000, 6000, 9000, 6600});
  AddText(document.GetPage(3), "Fish", {1000, 3000, 9000, 3600}, large);
  // Old bookmarks are cleared first, or each call would add to the results of the one before. The
  // search starts at page 2, which keeps "Cover" out.
  const auto outline = [&](int levels, const std::string& fonts) {
    document.DeleteAllBookmarks();
    EXPECT_TRUE(document.AutoBookmarks(levels, fonts, 2));
    return OutlineOf(SavedFile(document));
  };
  // Larger type gives the higher level, and the long sentence in the default font gives no
  // bookmark. A top of 3000 is 150 points and one of 5000 is 250; the last digit is left open.
  EXPECT_THAT(outline(2, ""), ElementsAre(StartsWith("Birds of the hills 2 15"),
                                          StartsWith(">Owls 2 25"), StartsWith("Fish 3 15")));
  EXPECT_EQ(outline(1, "").size(), 2u);
  // Nothing is set in Courier, so only the 15 point heading is found, and it stands at the top
  // level without a parent.
  EXPECT_THAT(outline(2, "Courier,20;Helvetica,15"), ElementsAre(StartsWith("Owls")));
  // Zero levels are refused, and so is a start at page 4 of 3.
  EXPECT_FALSE(document.AutoBookmarks(0, "", 1) || document.AutoBookmarks(1, "", 4));
}

TEST(Links, ObjectsLeadToAddressesAndPlaces) {
  IqvDocument document = MakePages(3);
  const IqvPage page = document.GetPage(1);
  document.RootBookmark().InsertChild(0, "Appendix", "Pages[3]");
  int top = 3000;
  // In turn an address, the title of a bookmark, a page and a name that nothing bears.
  for (const char* target : {"https://example.org/a", "Appendix", "Pages[2]", "#nothing"}) {
    const IqvObject frame = page.CreateObject(qvObjectTypeFrame);
    frame.SetCoordinates({1000, top, 3000, top + 400});
    frame.Attribute("HyperLink").SetValue(target);
    top += 1000;
  }
  // This save comes before the changes, so the next one must not reuse the old place of the first
  // link.
  const SavedFile earlier(document);
  // The point lies in the first frame, which spans 3000 to 3400 from the top.
  page.ObjectByXY(2000, 3200).SetCoordinates({2000, 8000, 4000, 8400});
  // The copy becomes page 2, so the former pages 2 and 3 are now 3 and 4. The address is found on
  // both the original and the copy.
  document.DuplicatePage(1);
  const SavedFile file(document);
  EXPECT_EQ(page.ObjectCount(), 5);
  EXPECT_THAT(AddressesOf(file), ElementsAre("1 https://example.org/a", "2 https://example.org/a"));

  // At 20 units to the point, the moved frame at 2000, 8000, 4000, 8400 gives 100, 400, 200, 420.
  // "Appendix" is resolved to the page of its bookmark.
  EXPECT_THAT(LinksOf(file), StartsWith("1 100,400,200,420 https://example.org/a\n"
                                        "1 50,200,150,220 #page=4\n"
                                        "1 50,250,150,270 #page=3\n"));  // was the second page
  EXPECT_TRUE(document.DeleteAllHyperlinks());
  const SavedFile without(document);
  EXPECT_THAT(AddressesOf(without), ElementsAre());
  // Only links to addresses are deleted; one that leads within the document stays.
  EXPECT_THAT(LinksOf(without), HasSubstr("#page=4"));
}

TEST(Links, AreTheSameHoweverTheDocumentIsSaved) {
  IqvDocument written = MakePages(3);
  const SavedFile plain(written);
  IqvDocument document;
  ASSERT_TRUE(document.Open(plain.Path()));
  // Nobody reads the page to which it leads.
  AddText(document.GetPage(1), "there", {1000, 3000, 3000, 3400})
      .Attribute("HyperLink")
      .SetValue("Pages[3]");
  // Turning the page turns the rectangles of its links too, so both ways of saving have to work
  // out the same new places.
  ASSERT_TRUE(document.RotatePage(1, IqvRotatePageOption::qvRotatePageRight));
  const std::string links = LinksOf(SavedFile(document));
  EXPECT_THAT(links, HasSubstr("#page=3"));
  const auto stream = std::make_shared<IqvMemoryStream>();
  // Here the pages are written one by one between StartSave and EndSave. The stream is complete
  // only after EndSave, so it is read after that.
  ASSERT_TRUE(document.StartSave(stream));
  for (int number = 1; number <= 3; ++number)
    ASSERT_TRUE(document.SavePageNumber(number));
  ASSERT_TRUE(document.EndSave());
  EXPECT_EQ(LinksOf(SavedFile(*stream)), links);
}

TEST(Links, GoAlongToXps) {
  IqvDocument made = MakePages(3);
  int top = 3000;
  for (const char* const target : {"www.example.org", "Pages[3]", "Pages[2]"}) {
    AddText(made.GetPage(1), "here", {1000, top, 3000, top + 400})
        .Attribute("HyperLink")
        .SetValue(target);
    top += 1000;
  }
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "links.xps";
  // A failed ASSERT returns only from this lambda, which therefore has to return void; the test
  // itself goes on.
  const auto expect_links = [&](IqvDocument& document) {
    ASSERT_TRUE(document.ExportToXPS(file));
    EXPECT_THAT(LinksOf(file), AllOf(HasSubstr("http://www.example.org\n"), HasSubstr("#Page3\n"),
                                     HasSubstr("#Page2\n")));
  };
  expect_links(made);
  IqvDocument opened;
  ASSERT_TRUE(opened.Open(SavedFile(made).Path()));
  // The same links must come out when they are read from a PDF instead of being set in memory.
  expect_links(opened);
  // Page 3 becomes page 2, so its link is renumbered and nothing may name a third page any more.
  ASSERT_TRUE(opened.DeletePage(2));
  ASSERT_TRUE(opened.ExportToXPS(file));
  EXPECT_THAT(LinksOf(file), AllOf(HasSubstr("#Page2\n"), Not(HasSubstr("#Page3"))));
}

TEST(Links, ANewOneOverThatOfTheFileIsOneStepOfUndo) {
  IqvDocument made = MakePages(1);
  AddText(made.GetPage(1), "here", {1000, 3000, 3000, 3400})
      .Attribute("HyperLink")
      .SetValue("https://example.org/old");
  const SavedFile first(made);
  IqvDocument document;
  ASSERT_TRUE(document.Open(first.Path()));
  // Kept in a variable because `text` is an iterator into it and would dangle if the vector were a
  // temporary.
  const std::vector<IqvObject> objects = document.GetPage(1).Objects();
  const auto text = std::ranges::find_if(objects, [](const IqvObject& object) {
    return object.Type() == qvObjectTypeText &&
           object.Attribute("Text").Value().ToString() == "here";
  });
  ASSERT_NE(text, objects.end());
  const IqvAttribute link = text->Attribute("HyperLink");
  EXPECT_TRUE(link.SetValue("https://example.org/new"));
  // The new address replaces the one from the file; both together would show here as two entries.
  EXPECT_THAT(AddressesOf(SavedFile(document)), ElementsAre("1 https://example.org/new"));
  EXPECT_TRUE(document.Undo());
  EXPECT_THAT(AddressesOf(SavedFile(document)), ElementsAre("1 https://example.org/old"));
}

TEST(Links, ToPagesFollowThese) {
  IqvDocument document = MakePages(4);
  const IqvAttribute link =
      AddText(document.GetPage(1), "to the third", {1000, 3000, 5000, 3400}).Attribute("HyperLink");
  link.SetValue("Pages[3]");
  const auto target = [&] { return link.Value().ToString(); };
  // Inserted behind page 1, the new page moves the target from 3 to 4.
  document.AddPage(1);
  EXPECT_EQ(target(), "Pages[4]");
  document.MovePages(4, 1, 1);
  EXPECT_EQ(target(), "Pages[1]");
  // Two pages, 2 and 3, go before the first, so the target on page 1 becomes page 3.
  document.MovePages(2, 2, 1);
  EXPECT_EQ(target(), "Pages[3]");
  ASSERT_TRUE(document.DeletePage(3));
  EXPECT_EQ(target(), "");
  // The four changes to the pages are undone from last to first, and the link takes back its
  // earlier target at each step. The last one is the target first set.
  for (const char* const before : {"Pages[3]", "Pages[1]", "Pages[4]", "Pages[3]"}) {
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(target(), before);
  }
}

TEST(Links, OfCellsAndCharactersToPagesFollowThemToo) {
  IqvDocument document = MakePages(3);
  const IqvObject table = document.GetPage(1).CreateObject(qvObjectTypeTable, "t");
  table.SetCoordinates({1000, 2000, 7000, 2600});
  const IqvObject cell = document.ObjectByName("t.Cells[1,1]");
  cell.Attribute("Text").SetValue("cell");
  cell.Attribute("HyperLink").SetValue("Pages[3]");
  const IqvAttribute text =
      AddText(document.GetPage(1), "", {1000, 4000, 7000, 4400}).Attribute("FormattedText");
  // This link belongs to some characters only and is kept within the text itself, so the page
  // number in the markup has to be rewritten.
  text.SetValue("some <h:Pages[3]>words</h>");
  document.AddPage(1);
  const auto links = [&] {
    return cell.Attribute("HyperLink").Value().ToString() + ' ' + text.Value().ToString();
  };
  EXPECT_THAT(links(), AllOf(StartsWith("Pages[4] "), HasSubstr("<h:Pages[4]>words")));
  ASSERT_TRUE(document.DeletePage(4));
  // Neither the cell nor the markup may go on naming the deleted page. One step of undo brings
  // back both.
  EXPECT_THAT(links(), Not(HasSubstr("Pages")));
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(links(), AllOf(StartsWith("Pages[4] "), HasSubstr("<h:Pages[4]>words")));
}

TEST(Links, OfAnObjectStayOneThroughItsDesign) {
  IqvDocument document = MakePages(1);
  const IqvObject text = AddText(document.GetPage(1), "here", {1000, 3000, 3000, 3400});
  text.SetName("link");
  text.Attribute("HyperLink").SetValue("https://example.org/old");
  // The design has to be saved along, since the object is found by its name after the file is
  // opened again.
  document.Attribute("FileSaveOption").SetValue(IqvFileSaveOption::qvFileSaveAll);
  const SavedFile file(document);

  EXPECT_TRUE(OpenWithDesign(document, file.Path()));
  document.ObjectByName("link").Attribute("HyperLink").SetValue("https://example.org/new");
  // The page in the file already has a link for this object. Changing the design must replace it
  // rather than add a second one.
  EXPECT_THAT(AddressesOf(SavedFile(document)), ElementsAre("1 https://example.org/new"));
}

TEST(Links, AreMadeOfAddressesInTheText) {
  IqvDocument written = MakePages(2);
  AddText(written.GetPage(2), "See (WWW.example.org), http://a.org/x_(y). Not www. or /S/Launch",
          {1000, 3000, 11000, 3600});
  const SavedFile plain(written);
  IqvDocument document;
  ASSERT_TRUE(document.Open(plain.Path()));
  // A separator alone gives no beginning to look for, so the call is refused.
  EXPECT_FALSE(document.AutoHyperlinks(";"));
  // The second call finds an address that already has a link and must not add another.
  ASSERT_TRUE(document.AutoHyperlinks("http://; www.; /") && document.AutoHyperlinks("www."));
  EXPECT_THAT(AddressesOf(SavedFile(document)),
              ElementsAre("2 http://WWW.example.org", "2 http://a.org/x_(y)"));
  const IqvObject link = document.GetPage(2).Objects().back();
  // The last object is the newest link. The text between its left and right edges must be exactly
  // the address, neither more nor less.
  EXPECT_EQ(FindText(document.GetPage(2), "See")
                .DelimitedText(link.Coordinates().left, 0, link.Coordinates().right, 9000),
            "http://a.org/x_(y)");
  ASSERT_TRUE(document.AutoHyperlinksEx("www.", true));
  EXPECT_THAT(AddressesOf(SavedFile(document)), ElementsAre("2 http://WWW.example.org"));
  const IqvObject text = FindText(document.GetPage(2), "See");
  const std::string before = LinksOf(SavedFile(document));
  // A link made from text belongs to it: it moves with the text and is deleted with it.
  text.SetCoordinates({1000, 5000, 11000, 5600});
  EXPECT_THAT(LinksOf(SavedFile(document)), AllOf(HasSubstr("WWW.example"), Not(before)));
  text.Delete();
  EXPECT_EQ(LinksOf(SavedFile(document)), "");
}

// ---- Places ----

// Page 1 leads to the second one in every way, the second to the first.
IqvDocument MakeWithPlaces() {
  const auto link = [](const char* keys) {
    return "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]" + std::string(keys) + ">>";
  };
  return SamplePage{
      .page_keys = "/AA<</O<</S/GoTo/D[7 0 R/FitV 24]>>>>/Annots[10 0 R 11 0 R 12 0 R 13 0 R]",
      .catalog_keys =
          "/OpenAction[7 0 R/FitR 10 20 30 40]/Names<</Dests<</Names[(a)[7 0 R/XYZ 12 "
          "14 2](b)15 0 R]>>>>/Dests<</c<</D[7 0 R/XYZ 16 18 0]>>>>/Outlines 14 0 R",
      .objects = {link("/Dest 15 0 R"), link("/A<</S/GoTo/D[7 0 R/FitH 22]>>"), link("/Dest(b)"),
                  link("/Dest[3 0 R/XYZ 50 60 0]"), "<</First 16 0 R/Last 16 0 R/Count 1>>",
                  "[7 0 R/XYZ 26 28 null]",
                  "<</Title(there)/Parent 14 0 R/Dest[7 0 R/XYZ null 30 0]>>"},
      .second_content = SampleText(10, 50, "(second) Tj")}
      .Open();
}

std::vector<std::string> PlacesOf(IqvDocument& document) {
  // Everything is unpacked and white space squeezed to single blanks, so a destination spread over
  // several lines still fits the pattern. The order is that of the file, hence the unordered
  // comparisons below.
  const std::string text = SavedFile(document).Ask(
      "qpdf --qdf --object-streams=disable {} - | strings -n 1 | tr -s ' \\n' ' '");
  std::vector<std::string> places;
  for (const auto& place : FindMatches(text, "/((XYZ|Fit[HVR]+)( [0-9.]+| null)+)"))
    places.push_back(place[0]);
  return places;
}

TEST(Places, GoWithThePageContentThatIsScaled) {
  IqvDocument document = MakeWithPlaces();
  const std::vector<std::string> before = PlacesOf(document);
  EXPECT_EQ(before.size(), 8);
  ASSERT_TRUE(document.ScalePageContents(2, 50, IqvScalePageOption::qvScalePageNone));
  // The page is 100 points high and its top edge stays put, so x becomes x / 2 and y becomes 50 +
  // y / 2: "XYZ 12 14 2" turns into "XYZ 6 57 2". Zoom and null stay, as does "XYZ 50 60 0", which
  // leads to the other page.
  const auto scaled =
      testing::UnorderedElementsAre("FitR 5 60 15 70", "XYZ 6 57 2", "XYZ 8 59 0", "XYZ 13 64 null",
                                    "FitH 61", "FitV 12", "XYZ null 65 0", "XYZ 50 60 0");
  EXPECT_THAT(PlacesOf(document), scaled);
  ASSERT_TRUE(document.Undo());
  EXPECT_THAT(PlacesOf(document), testing::UnorderedElementsAreArray(before));
  ASSERT_TRUE(document.Redo());
  EXPECT_THAT(PlacesOf(document), scaled);
}

TEST(Places, GoWithAPageThatIsDrawnElsewhere) {
  IqvDocument document = MakeWithPlaces();
  IqvMemoryStream higher;
  ASSERT_TRUE(MakePages(2).Save(higher));
  // Merge has to read the file from its beginning, not from where Save stopped.
  higher.SetPosition(0);
  ASSERT_TRUE(document.Merge(higher, qvMergeAtTop));
  // The content, 100 points high, goes to the top of a higher page. Its places rise by the
  // difference, while x and zoom stay.
  const double by = document.GetPageSize(2).height - 100;
  EXPECT_THAT(PlacesOf(document),
              testing::Contains("XYZ 12 " + std::to_string(int(by) + 14) + " 2"));
}

TEST(Places, ActionsOfAPageStandInThePageWhereOtherReadersLookForThem) {
  IqvDocument document = MakeWithPlaces();
  document.SetCurrentPageNumber(2);
  ASSERT_TRUE(document.ScalePageContents(2, 50, IqvScalePageOption::qvScalePageNone));
  // In this JSON a reference would be a string. The single "object" shows that just one object has
  // actions and that they are written directly into it.
  EXPECT_EQ(SavedFile(document).Ask("qpdf --json {} | jq -c '.qpdf[1][].value | objects | "
                                    "select(.\"/AA\") | .\"/AA\" | type'"),
            "\"object\"\n");
}

}  // namespace
