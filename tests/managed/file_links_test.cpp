// Links of an opened file belong to the words that they lay on, whatever happens to these.
#include <algorithm>
#include <functional>
#include <sstream>

#include "tests/managed/links.h"
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

using testing::AllOf;

// On a word, on the middle of a line, on two lines, and on two words.
IqvDocument OpenWithLinks() {
  // The place is left, bottom, right and top in points from the lower left corner of the page,
  // whereas the results below count from the top. On this page of 100 points, 9 77 35 89 becomes
  // 9,11,35,23.
  const auto link = [](const std::string& place, const std::string& action) {
    return "<</Type/Annot/Subtype/Link/Border[0 0 0]/Rect[" + place + "]/A<<" + action + ">>>>";
  };
  // Letters are 6 points wide, so "there", after four characters, runs from 10 + 4 * 6 = 34 to 64,
  // just as its link does. The links are objects 10 to 13, and 7 0 R is the second page.
  return SamplePage{.content = SampleText(10, 80, "(word) Tj") +
                               SampleText(10, 60, "(see there now) Tj") +
                               SampleText(70, 80, "(above) Tj") + SampleText(70, 70, "(below) Tj") +
                               SampleText(10, 30, "(one) Tj") + SampleText(34, 30, "(two) Tj"),
                    .page_keys = "/Annots[10 0 R 11 0 R 12 0 R 13 0 R]",
                    .objects = {link("9 77 35 89", "/S/GoTo/D[7 0 R/Fit]"),
                                link("34 57 64 69", "/S/URI/URI(a:part)"),
                                link("70 67 100 89", "/S/URI/URI(a:lines)"),
                                link("9 27 53 39", "/S/URI/URI(a:words)")},
                    .second_content = SampleText(10, 50, "(second) Tj")}
      .Open();
}

// Coordinates are twentieths of a point and grow downwards, so 200, 400 moves an object 10 points
// to the right and 20 down.
void Shift(const IqvObject& object, int x, int y) {
  const IqvRectangle at = object.Coordinates();
  object.SetCoordinates({at.left + x, at.top + y, at.right + x, at.bottom + y});
}

// Gives the link of the whole text object in which the words are found, not of these words alone.
std::string ReadLink(const IqvPage& page, const char* words) {
  return FindText(page, words).Attribute("HyperLink").Value().ToString();
}

TEST(FileLinks, GoWhereTheirWordsGoAndBack) {
  // Each case holds a change and the links expected in the saved file, one line each: page, left,
  // top, right, bottom and target.
  struct {
    const char* what;
    std::function<void(const IqvPage&)> change;
    const char* links;
  } const cases[] = {
      {"everything is moved one by one",
       [](const IqvPage& page) {
         // The list contains the links as well as the words. Each link still has to end up one
         // shift away, from 9 to 19, and not two because it moved both with its word and by
         // itself.
         for (const IqvObject& object : page.Objects())
           Shift(object, 200, 400);
       },
       "1 19,31,45,43 #page=2\n1 44,51,74,63 a:part\n"
       "1 80,31,110,53 a:lines\n1 19,81,63,93 a:words\n"},
      {"words are moved",
       [](const IqvPage& page) {
         // The link on "one" and "two" has to split, since just one of them moves. The first part
         // keeps to "one" at 10 to 28, and the second goes with "two" by 1000 / 20 = 50 points,
         // from 34 to 84.
         Shift(FindText(page, "word"), 200, 400);
         Shift(FindText(page, "there"), 200, 0);
         Shift(FindText(page, "two"), 1000, 0);
       },
       "1 19,31,45,43 #page=2\n1 44,31,74,43 a:part\n"
       "1 70,11,100,33 a:lines\n1 10,61,28,73 a:words\n1 84,61,102,73 a:words\n"},
      {"words are deleted",
       [](const IqvPage& page) {
         // A link disappears with its last word and shrinks when others remain: the one on two
         // lines ends at 24 instead of 33 without "below", and the one on two words starts at 34
         // without "one".
         for (const char* const words : {"word", "there", "below", "one"})
           FindText(page, words).Delete();
       },
       "1 70,11,100,24 a:lines\n1 34,61,52,73 a:words\n"},
      {"words are typed before the linked one, and after it",
       [](const IqvPage& page) {
         // "there" now comes after seven characters and starts at 10 + 7 * 6 = 52. The link moves
         // there and keeps its width of 30, without taking in the comma.
         FindText(page, "there").Attribute("Text").SetValue("we see there, now");
       },
       "1 9,11,35,23 #page=2\n1 70,11,100,33 a:lines\n1 9,61,53,73 a:words\n"
       "1 52,31,82,43 a:part\n"},
      {"the linked word is deleted",
       [](const IqvPage& page) { FindText(page, "there").Attribute("Text").SetValue("see now"); },
       "1 9,11,35,23 #page=2\n1 70,11,100,33 a:lines\n1 9,61,53,73 a:words\n"},
      {"links are taken away and given",
       [](const IqvPage& page) {
         for (const IqvObject& object : page.Objects()) {
           if (object.Type() != qvObjectTypeText) continue;
           const bool is_above = object.Attribute("Text").Value() == "above";
           // Links that cover a whole text are removed or replaced. The one on "there" stays,
           // because it covers part of its text: that text already reads as having no link, so
           // setting an empty one changes nothing.
           object.Attribute("HyperLink").SetValue(is_above ? "a:new" : "");
         }
       },
       "1 34,31,64,43 a:part\n1 70,11,100,24 a:new\n"},
  };
  for (const auto& [what, change, links] : cases) {
    SCOPED_TRACE(what);
    IqvDocument document = OpenWithLinks();
    // Kept as a saved result, so the comparison after undoing covers what is written to the file
    // and not just what the document reports.
    const std::string before = LinksOf(SavedFile(document));
    change(document.GetPage(1));
    EXPECT_EQ(LinksOf(SavedFile(document)), links);
    // Undo and redo run until nothing is left, because a case may take many steps. Saving in
    // between must not disturb these steps.
    while (document.Undo()) {
    }
    EXPECT_EQ(LinksOf(SavedFile(document)), before);
    while (document.Redo()) {
    }
    EXPECT_EQ(LinksOf(SavedFile(document)), links);
  }
}

// What is written where the first link of the page is.
std::string LinkedWords(IqvDocument& document) {
  // A character counts if the middle of its box lies inside the link, so neighbors that the link
  // only touches at its margin are left out. The page needs at least one link, or the script has
  // nothing to measure.
  return RunOnDocument(SavedFile(document).Path(), R"(
      var page = file.loadPage(0), words = "";
      var link = boundsOf(page.getLinks()[0]);
      page.toStructuredText("preserve-whitespace").walk({onChar: function(c, origin, f, s, quad) {
        var x = (quad[0] + quad[6]) / 2, y = (quad[1] + quad[7]) / 2;
        if (x > link[0] && x < link[2] && y > link[1] && y < link[3]) words += c;
      }});
      print(words);)");
}

IqvDocument OpenWithLinkOn(const std::string& text, const std::string& words,
                           const std::string& page_keys = {}) {
  const std::size_t left = 9 + 6 * text.find(words);
  return SamplePage{.content = SampleText(10, 60, "(" + text + ") Tj"),
                    .page_keys = "/Annots[<</Type/Annot/Subtype/Link/Border[0 0 0]/Rect[" +
                                 std::to_string(left) + " 57 " +
                                 std::to_string(left + 6 * words.size() + 2) +
                                 " 69]/A<</S/URI/URI(a:b)>>>>]" + page_keys}
      .Open();
}

// The cases add text before the link, remove it, change the linked words themselves, change what
// follows, and extend a text that is linked as a whole. In the last one the added word is linked
// too.
TEST(FileLinks, StayAtTheirWordsHoweverMuchOfTheTextTheseAre) {
  struct {
    const char* text;
    const char* words;
    const char* now;
    const char* linked;
  } const cases[] = {{"Mail: jane@a.org", "jane@a.org", "Our mail: jane@a.org", "jane@a.org"},
                     {"Mail: jane@a.org", "jane@a.org", "jane@a.org", "jane@a.org"},
                     {"Mail: jane@a.org", "jane@a.org", "Mail: john@a.com", "john@a.com"},
                     {"www.a.org is it", "www.a.org", "www.a.org is here", "www.a.org"},
                     {"www.a.org", "www.a.org", "on www.a.org", "on www.a.org"}};
  // On a turned page the direction of the text and the sides of the link differ from those on the
  // screen, so each case runs there as well.
  for (const char* const turn : {"", "/Rotate 270"}) {
    for (const auto& [text, words, now, linked] : cases) {
      SCOPED_TRACE(std::string(now) + turn);
      IqvDocument document = OpenWithLinkOn(text, words, turn);
      FindText(document.GetPage(1), text).Attribute("Text").SetValue(now);
      EXPECT_EQ(LinkedWords(document), linked + std::string("\n"));
      // Setting the text is one step, so a single undo has to bring back both the words and their
      // link.
      ASSERT_TRUE(document.Undo());
      EXPECT_EQ(LinkedWords(document), words + std::string("\n"));
    }
  }
}

TEST(FileLinks, StayAtTheirWordsWhileSomebodyTypes) {
  ShownDocument shown(OpenWithLinkOn("Mail: jane@a.org", "jane@a.org"));
  shown.Design();
  // The point is 15 points from the left and 37 from the top, which is on "Mail" and so outside
  // the link. Home then puts the cursor before the first letter.
  shown.DoubleClick({300, 740});
  shown.Press(IqvKey::Home);
  shown.SendText("Our ");
  // Escape ends the editing and keeps what was typed, as the next check shows.
  shown.Press(IqvKey::Escape);
  EXPECT_EQ(FindText(shown.document.GetPage(1), "jane").Attribute("Text").Value(),
            "Our Mail: jane@a.org");
  EXPECT_EQ(LinkedWords(shown.document), "jane@a.org\n");
  while (shown.document.Undo()) {
  }
  EXPECT_EQ(LinkedWords(shown.document), "jane@a.org\n");
  while (shown.document.Redo()) {
  }
  EXPECT_EQ(LinkedWords(shown.document), "jane@a.org\n");
}

TEST(FileLinks, GrowWithTheirWordsAfterAllWasMoved) {
  IqvDocument document = OpenWithLinkOn("phone", "phone");
  // Moves the link too, if it is among the objects, so the later change has to start from its new
  // place and not from the one in the file.
  for (const IqvObject& object : document.GetPage(1).Objects())
    Shift(object, 200, 0);
  FindText(document.GetPage(1), "phone").Attribute("Text").SetValue("new phone");
  // The whole text is linked, so the link grows over the new word. Nine letters take 54 points,
  // from 20 to 74, and the link reaches 2 points further on both sides.
  EXPECT_EQ(LinksOf(SavedFile(document)), "1 18,31,76,43 a:b\n");
  ASSERT_TRUE(document.Undo());
  // One undo takes back just the text. The link returns to where the move had put it, 19 to 51,
  // and not to its place in the file, 9 to 41.
  EXPECT_EQ(LinksOf(SavedFile(document)), "1 19,31,51,43 a:b\n");
}

TEST(FileLinks, StayWhenTheirTextsGetTheValueThatTheyHave) {
  IqvDocument document = OpenWithLinks();
  const std::string before = LinksOf(SavedFile(document));
  for (const IqvObject& object : document.GetPage(1).Objects()) {
    const IqvAttribute link = object.Attribute("HyperLink");
    // Objects without this attribute are passed over. For "there" the value is empty although a
    // link lies on part of the text, and writing that empty value back must not remove it.
    EXPECT_TRUE(!link || link.SetValue(link.Value()));
  }
  // Setting an equal value must not count as a change, so there is nothing to undo.
  EXPECT_EQ(document.UndoLevels(), 0);
  EXPECT_EQ(LinksOf(SavedFile(document)), before);
}

TEST(FileLinks, ComeBackWhenTheyWereMovedAfterTheirWords) {
  IqvDocument document = OpenWithLinks();
  const IqvPage page = document.GetPage(1);
  const std::string before = LinksOf(SavedFile(document));
  Shift(FindText(page, "word"), 200, 400);
  FindText(page, "there").Attribute("Text").SetValue("we see there, now");
  for (const IqvObject& object : page.Objects()) {
    // Moves only the annotations, after one word has been moved and another text retyped. Undoing
    // then has to take back the links' own moves as well as those they made with their words.
    if (object.Annotation()) Shift(object, 100, 0);
  }
  while (document.Undo()) {
  }
  EXPECT_EQ(LinksOf(SavedFile(document)), before);
}

TEST(FileLinks, GoAsFarAsTheirWordsInWhateverOrderAllIsMoved) {
  IqvDocument document = OpenWithLinks();
  std::vector<IqvObject> objects = document.GetPage(1).Objects();
  // The earlier test moves the objects in the order of the page. Here it is the reverse, so a link
  // and its words meet in the other order.
  std::ranges::reverse(objects);
  for (const IqvObject& object : objects) {
    Shift(object, 200, 400);
    std::ostringstream picture;
    // Drawing after each move lets the page be worked out while only some of the objects have
    // moved. The links must still end exactly one shift away from where they began.
    document.DrawPage(1, picture);  // as a window does
  }
  EXPECT_THAT(LinksOf(SavedFile(document)),
              AllOf(HasSubstr("1 19,31,45,43 #page=2"), HasSubstr("1 80,31,110,53 a:lines")));
}

TEST(FileLinks, AreReadFromTheWordsThatTheyCover) {
  IqvDocument document = OpenWithLinks();
  const IqvPage page = document.GetPage(1);
  // Whatever lies above.
  AddText(page, "stamp", {200, 200, 1000, 600});
  // A link to a page reads as the name of that page. "there" reads as empty because the link
  // covers only part of its text, while "above" has the link that it shares with the line below
  // it.
  EXPECT_EQ(ReadLink(page, "word"), "Pages[2]");
  EXPECT_EQ(ReadLink(page, "there"), "");
  EXPECT_EQ(ReadLink(page, "above"), "a:lines");
  EXPECT_EQ(ReadLink(page, "stamp"), "");
  // The copy goes to page 2 and has to take the link along, although the annotation itself lies on
  // page 1.
  const IqvObject copy = document.CreateObjectCopy(FindText(page, "word"), "", 2);
  EXPECT_EQ(copy.Attribute("HyperLink").Value(), "Pages[2]");
}

TEST(FileLinks, OfACopyLeadToTheSamePlaceOnThePage) {
  IqvDocument document =
      SamplePage{.content = SampleText(10, 80, "(word) Tj"),
                 .page_keys = "/Annots[<</Type/Annot/Subtype/Link/Rect[9 77 35 89]/Dest(there)>>]",
                 .catalog_keys = "/Dests<</there[7 0 R/XYZ 10 60 null]>>",
                 .second_content = SampleText(10, 50, "(second) Tj")}
          .Open();
  const IqvObject word = FindText(document.GetPage(1), "word");
  // The copy stays on the page, 30 points lower, and then the original goes away with its own
  // link. What is checked below is therefore the link of the copy.
  Shift(document.CreateObjectCopy(word, "", 1), 0, 600);
  word.Delete();
  document.AddPage(2);
  // The named target has to keep its position on the page, 10 60, and not be reduced to a link to
  // the page as a whole.
  EXPECT_THAT(SavedFile(document).Ask("mutool show {} pages/1/Annots/1/Dest"),
              HasSubstr("/XYZ 10 60 null"));
}

TEST(FileLinks, StayWithWordsThatAreJoinedOrDrawnElsewhere) {
  const std::string all = [] {
    IqvDocument document = OpenWithLinks();
    return LinksOf(SavedFile(document));
  }();
  IqvDocument optimized = OpenWithLinks();
  ASSERT_TRUE(optimized.OptimizeDocument(2, 1));
  EXPECT_EQ(LinksOf(SavedFile(optimized)), all);
  // Optimizing has joined "one" and "two" into one text. The link therefore moves down by 10
  // points in one piece, still from 9 to 53, and does not split as it does when they are separate.
  Shift(FindText(optimized.GetPage(1), "one"), 0, 200);
  EXPECT_THAT(LinksOf(SavedFile(optimized)), HasSubstr("1 9,71,53,83 a:words"));

  IqvDocument copied = OpenWithLinks();
  FindText(copied.GetPage(1), "word").Delete();
  // "now" belongs to the same text as "there", so the new link is given to the whole line.
  FindText(copied.GetPage(1), "now").Attribute("HyperLink").SetValue("a:new");
  ASSERT_TRUE(copied.DuplicatePage(1));
  for (const int number : {1, 2}) {
    EXPECT_EQ(ReadLink(copied.GetPage(number), "now"), "a:new");
    EXPECT_EQ(ReadLink(copied.GetPage(number), "two"), "a:words");
  }
  // Flattening replaces the words of page 2 with a drawing, so the links there have to remain
  // without text objects to belong to.
  ASSERT_TRUE(copied.FlattenPageContents(2, 72));
  const std::string links = LinksOf(SavedFile(copied));
  // The link of the deleted word must not come back on either page, neither through the copying
  // nor through the flattening.
  EXPECT_THAT(links, AllOf(Not(HasSubstr("1 9,11")), Not(HasSubstr("2 9,11")),
                           HasSubstr("2 70,11,100,33 a:lines"), HasSubstr("a:new")));
}

TEST(FileLinks, GoWithThePictureWhoseFootTheyCover) {
  // Draws a picture of a single pixel, 60 points wide and 40 high, with its lower left corner at
  // 120, 40. The link runs from 36 to 49, so it covers just the lowest 9 points and reaches 4
  // below.
  const std::string picture = "q 60 0 0 40 120 40 cm BI/W 1/H 1/BPC 8/CS/G ID x EI Q";
  IqvDocument document = SamplePage{.content = picture,
                                    .page_keys =
                                        "/Annots[<</Type/Annot/Subtype/Link/Border[0 0 0]"
                                        "/Rect[120 36 180 49]/A<</S/URI/URI(a:picture)>>>>]"}
                             .Open();
  for (const IqvObject& object : document.GetPage(1).Objects()) {
    // Only the picture is moved, 10 points to the right and 10 up, so the link can reach its new
    // place only by following it.
    if (!object.Annotation()) Shift(object, 200, -200);
  }
  EXPECT_EQ(LinksOf(SavedFile(document)), "1 130,41,190,54 a:picture\n");
}

TEST(FileLinks, BelongToTheStampThatTheyCoverAndNotToTheTextBeneath) {
  // The picture is drawn after the two texts and lies over both, from 10 to 70 across and 30 to 90
  // up. The link surrounds it with a margin of 2 points.
  IqvDocument document =
      SamplePage{.content = SampleText(20, 70, "(one) Tj") + SampleText(20, 50, "(two) Tj") +
                            "q 60 0 0 60 10 30 cm BI/W 1/H 1/BPC 8/CS/G ID x EI Q",
                 .page_keys =
                     "/Annots[<</Type/Annot/Subtype/Link/Border[0 0 0]"
                     "/Rect[8 28 72 92]/A<</S/URI/URI(a:stamp)>>>>]"}
          .Open();
  const IqvPage page = document.GetPage(1);
  FindText(page, "one").Delete();
  Shift(FindText(page, "two"), 1000, 0);
  // Neither deleting one text nor moving the other may change the link, which stays at 100 - 92 =
  // 8 to 100 - 28 = 72 from the top.
  EXPECT_EQ(LinksOf(SavedFile(document)), "1 8,8,72,72 a:stamp\n");
}

TEST(FileLinks, GoIntoCellsWithTheirWords) {
  IqvDocument document = OpenWithLinks();
  const std::string before = LinksOf(SavedFile(document));
  document.SelectAllObjects(true);
  ASSERT_TRUE(document.DoCommandTool(IqvCommandTool::qvCommandToolConvToTable));
  const std::string table = document.GetPage(1).Objects().back().Name();
  // A height of 1000 is 50 points, so the first row now reaches from 9 to 59 and the next one
  // starts at 59. The links have to follow the cells and take their full size.
  ASSERT_TRUE(document.ObjectByName(table + ".Rows[1]").Attribute("Height").SetValue(1000));
  EXPECT_EQ(document.ObjectByName(table + ".Cells[1,1]").Attribute("HyperLink").Value(),
            "Pages[2]");
  EXPECT_THAT(LinksOf(SavedFile(document)),
              AllOf(HasSubstr("1 8,9,68,59 #page=2\n"), HasSubstr("1 68,59,102,69 a:lines\n"),
                    HasSubstr("1 8,81,68,111 a:words\n")));
  while (document.Undo()) {
  }
  EXPECT_EQ(LinksOf(SavedFile(document)), before);
}

// What screen readers find by the structure: each object with the page that lists it, and whether
// it leads back to its element. Then the links without a tag.
std::string ReadLinkTags(const SavedFile& file) {
  // First notes the page of each annotation, then flattens the parent tree into owners by number,
  // and last walks the elements from the root. A found link is removed from the pages, so what
  // remains is untagged, and one that is tagged twice shows up as undefined. A question mark
  // follows when the parent tree names another element than the one that refers to the link.
  return RunOnDocument(file.Path(), R"(
      var pages = {}, owners = {}, tags = [];
      var root = file.getTrailer().get("Root").get("StructTreeRoot");
      function each(list, visit) {
        for (var i = 0; list && i < list.length; ++i) visit(list.get(i));
      }
      for (var page = 0; page < file.countPages(); ++page)
        each(file.findPage(page).get("Annots"), function(link) {
          pages[link.asIndirect()] = page + 1;
        });
      (function read(node) {
        each(node.get("Kids"), read);
        var entries = node.get("Nums");
        for (var i = 0; entries && i < entries.length; i += 2)
          owners[entries.get(i)] = entries.get(i + 1).asIndirect();
      })(root.get("ParentTree"));
      (function read(element) {
        var kids = element.get("K");
        if (!kids) return;
        if (kids.isArray()) return each(kids, visit);
        visit(kids);
        function visit(kid) {
          if (!kid.isDictionary()) return;
          if (kid.get("Type") != "OBJR") return read(kid);
          var link = kid.get("Obj"), number = link.asIndirect();
          var is_owner = owners[link.get("StructParent")] == element.asIndirect();
          tags.push(pages[number] + (is_owner ? "" : "?"));
          delete pages[number];
        }
      })(root);
      print(tags.join(" ") + " untagged: " + Object.keys(pages).length);)");
}

std::string ReadLinkTags(IqvDocument& document) {
  return ReadLinkTags(SavedFile(document));
}

// One on a word, the other on two.
IqvDocument OpenWithTaggedLinks() {
  // Left open so that each link can add its own place and its number in the parent tree. The
  // objects count from 10: two links, the root, the paragraph and the two link elements. One of
  // these holds its reference directly and the other in an array, as PDF allows both.
  const std::string link = "<</Subtype/Link/Border[0 0 0]/A<</S/URI/URI(a:b)>>";
  return SamplePage{.content = "/P <</MCID 0>> BDC " + SampleText(10, 60, "(see there now) Tj") +
                               SampleText(150, 10, "(up) Tj") + SampleText(172, 10, "(to) Tj") +
                               " EMC",
                    .page_keys = "/StructParents 0/Annots[10 0 R 11 0 R]",
                    .catalog_keys = "/MarkInfo<</Marked true>>/StructTreeRoot 12 0 R",
                    .objects = {link + "/Rect[34 57 64 69]/StructParent 1>>",
                                link + "/Rect[150 9 190 19]/StructParent 2>>",
                                "<</Type/StructTreeRoot/K 13 0 R/ParentTree"
                                "<</Nums[0[13 0 R]1 14 0 R 2 15 0 R]>>>>",
                                "<</S/P/P 12 0 R/Pg 3 0 R/K[0 14 0 R 15 0 R]>>",
                                "<</S/Link/P 13 0 R/Pg 3 0 R/K<</Type/OBJR/Obj 10 0 R>>>>",
                                "<</S/Link/P 13 0 R/Pg 3 0 R/K[<</Type/OBJR/Obj 11 0 R>>]>>"}}
      .Open();
}

// Each tag is written as the number of its page, so a page that is saved twice needs tags for both
// copies. When the linked word is removed, its tag has to go with it and not point to nothing.
TEST(FileLinks, KeepTheirTags) {
  struct {
    const char* text;
    IqvValue::Integers pages;
    const char* tags;
  } const cases[] = {{"we see there, now", {}, "1 1 untagged: 0\n"},
                     {"we see there, now", {1, 1}, "1 1 2 2 untagged: 0\n"},
                     {"see now", {}, "1 untagged: 0\n"}};
  for (const auto& [text, pages, tags] : cases) {
    SCOPED_TRACE(text + std::to_string(pages.size()));
    IqvDocument document = OpenWithTaggedLinks();
    FindText(document.GetPage(1), "there").Attribute("Text").SetValue(text);
    document.Attribute("PageSequence").SetValue(pages);
    EXPECT_EQ(ReadLinkTags(document), tags);
    EXPECT_EQ(ReadLinkTags(document), tags);  // the first save has changed nothing
    // The sequence is emptied so that the page is written once again, as the last check expects.
    document.Attribute("PageSequence").SetValue(IqvValue::Integers{});
    while (document.Undo()) {
    }
    EXPECT_EQ(ReadLinkTags(document), "1 1 untagged: 0\n");
  }
}

TEST(FileLinks, HaveTagsInAllCopiesOfTheirPage) {
  IqvDocument document = OpenWithTaggedLinks();
  const IqvPage page = document.GetPage(1);
  const auto stream = std::make_shared<IqvMemoryStream>();
  // The same page is saved three times into one file with changes in between, so each copy has its
  // own set of links and tags.
  ASSERT_TRUE(document.StartSave(stream) && document.SavePageNumber(1));
  FindText(page, "there").Attribute("Text").SetValue("we see there, now");
  Shift(FindText(page, "to"), 0, -1000);
  ASSERT_TRUE(document.SavePageNumber(1));
  FindText(page, "there").Delete();
  ASSERT_TRUE(document.SavePageNumber(1) && document.EndSave());
  // The first copy has its two links. In the second, "to" has moved away from "up" and split their
  // link, which makes three. In the third, "there" is deleted and the two parts remain.
  EXPECT_EQ(ReadLinkTags(SavedFile(*stream)), "1 1 2 2 2 3 3 untagged: 0\n");

  ASSERT_TRUE(document.DuplicatePage(1));
  EXPECT_EQ(ReadLinkTags(document), "1 1 2 2 untagged: 0\n");
}

TEST(FileLinks, LeaveTheirWordsToWhoEditsAndTheirPlaceToWhoReads) {
  ShownDocument shown(OpenWithLinks());
  const IqvPage page = shown.document.GetPage(1);
  shown.Design();
  // Starts on "word" and moves it by 200, 400. In design mode this has to move the text and its
  // link, although the link lies above the word.
  shown.Drag({400, 340}, {600, 740});
  EXPECT_THAT(LinksOf(SavedFile(shown.document)), HasSubstr("1 19,31,45,43 #page=2"));
  // The point is on "above". Typing has to change that text, which keeps its link.
  shown.DoubleClick({1500, 340});
  shown.SendText("X");
  shown.Press(IqvKey::Escape);
  EXPECT_THAT(FindText(page, "X").Attribute("HyperLink").Value().ToString(), "a:lines");

  Shift(FindText(page, "two"), 1000, 0);
  shown.document.SetReportState(IqvReportState::qvReportStateRun);
  std::vector<std::string> followed;
  shown.document.Events().ClickHyperlink.Add([&](IqvEventSender*, IqvEventArgs& click) {
    // Collects the targets in the order of the clicks, so a click that finds no link leaves no
    // entry.
    followed.push_back(click.hyperlink);
    return 1;
  });
  for (const int x : {300, 800, 1800})  // where "two" was in the middle
    shown.Click({x, 1340});
  // The link was split by the move, so the clicks on "one" at 300 and on "two" at its new place,
  // 1800, lead somewhere. The one at 800, where "two" used to be, must not.
  EXPECT_THAT(followed, ElementsAre(HasSubstr("a:words"), HasSubstr("a:words")));
}

}  // namespace
