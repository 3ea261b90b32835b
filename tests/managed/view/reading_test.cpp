// What a reader does: widgets, links, the search.
#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

// Annotation n stands at 2000 * n twips from the left, 2000 from the top, and is 1000 wide.
IqvDocument OpenAnnotations(const std::vector<std::string>& annotations) {
  const std::string form = "/Subtype/Form/BBox[0 0 1 1]";
  // MakePDF numbers objects by their place, so the two empty strings keep 1 and 3 free for the
  // catalog and the first page. Forms 5, 6 and 7 paint red, green and blue, and the first
  // annotation becomes object 8.
  std::vector<std::string> objects{
      "",
      "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 700 500]>>",
      "",
      "<</Type/Page/Parent 2 0 R>>",
      MakeStream("1 0 0 rg 0 0 1 1 re f", form),
      MakeStream("0 1 0 rg 0 0 1 1 re f", form),
      MakeStream("0 0 1 rg 0 0 1 1 re f", form)};
  std::string list, fields;
  // Each rectangle is 50 points wide and starts 100 points after the one before it. The first
  // covers 100 to 150, which is 2000 to 3000 twips. Its top at 400 on a page 500 points high is
  // 100 points, or 2000 twips, down.
  for (int left = 100; const std::string& keys : annotations) {
    objects.push_back("<</Rect[" + std::to_string(left) + " 350 " + std::to_string(left + 50) +
                      " 400]" + keys + ">>");
    list += std::to_string(objects.size()) + " 0 R ";
    // Only keys with a field type go into the form's field list. Links and stamps stand in the
    // page's list alone.
    if (keys.find("/FT") != keys.npos) fields += std::to_string(objects.size()) + " 0 R ";
    left += 100;
  }
  // The catalog and the first page can be written only now, when the numbers of all annotations
  // are known.
  objects[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + fields + "]>>>>";
  objects[2] = "<</Type/Page/Parent 2 0 R/Annots[" + list + "]>>";
  return OpenObjects(objects);
}

// The middle of annotation n: number 1 gives 2500, 2500, halfway between 2000 and 3000 both ways.
Spot Annotation(int number) {
  return {2000 * number + 500, 2500};
}

std::string ValueOf(ShownDocument& shown, const char* name) {
  return shown.document.ObjectByName(name).Attribute("Value").Value().ToString();
}

// A check box that begins as Off. Form 5 draws On and form 6 draws Off, so a red pixel means
// ticked and a green one not.
const std::string box = "/Subtype/Widget/FT/Btn/AS/Off/AP<</N<</On 5 0 R/Off 6 0 R>>>>";

// Most steps here begin with the state that the step before left, so their order matters. By their
// flags the fields are a plain check box, a radio button (32768), a read-only box (1) and a combo
// box (131072).
TEST(Widgets, AreWorkedByMouseAndKeys) {
  ShownDocument shown(OpenAnnotations(
      {box + "/T(box)/TU(Agreed?)", box + "/T(radio)/Ff 32768", box + "/T(fixed)/Ff 1",
       "/Subtype/Widget/FT/Ch/T(list)/Ff 131072/V(B)/Opt[(A&)(B)]"}));
  shown.Click(Annotation(1));
  EXPECT_EQ(shown.ColorAt(shown.At(Annotation(1))), IqvColor(255, 0, 0));
  EXPECT_EQ(shown.tool_tip, "Agreed?");
  EXPECT_EQ(shown.cursor, IqvCursor::Finger);
  // The click has also given the box the keys: Space turns it from On to Off, and the undo takes
  // back just that one change.
  shown.Press(IqvKey::Space);
  EXPECT_EQ(ValueOf(shown, "box"), "Off");
  shown.document.Undo();
  EXPECT_EQ(ValueOf(shown, "box"), "On");
  // The button comes up elsewhere.
  shown.Drag(Annotation(1), Annotation(2));
  EXPECT_EQ(ValueOf(shown, "box") + ValueOf(shown, "radio"), "OnOff");

  // The second press of a double click must not turn the button off again.
  shown.DoubleClick(Annotation(2));
  EXPECT_EQ(ValueOf(shown, "radio"), "On");
  // Tab passes over the read-only third field and lands on the list, whose menu Space then opens.
  shown.Press(IqvKey::Tab);
  // A menu takes a single ampersand as a mark, so the item "A&" is offered as "A&&". The choice
  // has to be given in the menu's spelling, while the saved file holds the plain one.
  shown.choice = "A&&";
  shown.Press(IqvKey::Space);
  EXPECT_THAT(shown.menu, ElementsAre("A&&", "*B"));
  EXPECT_THAT(SavedFile(shown.document).Texts()[0], HasSubstr("A&"));
  shown.Click(Annotation(3));
  EXPECT_EQ(ValueOf(shown, "fixed"), "Off");
  EXPECT_EQ(shown.CountStalePixels(), 0);

  // The host's text shows only where no field has a tool tip of its own, so it has to give way
  // over the box and come back over the bare page.
  shown.view->SetToolTipText("Of the host");
  shown.Mouse(MouseKind::Move, shown.At(Annotation(1)));
  EXPECT_EQ(shown.tool_tip, "Agreed?");
  shown.Mouse(MouseKind::Move, shown.At({100, 100}));
  EXPECT_EQ(shown.tool_tip, "Of the host");
  shown.view->SetToolTipText("");

  // The box has been On since the undo above. Were the click still to work, it would turn it Off,
  // and "Agreed?" would show if tool tips were still wanted.
  shown.document.Attribute("ToolTips").SetValue(false);
  shown.document.Attribute("ReadOnly").SetValue(true);
  shown.Click(Annotation(1));
  EXPECT_EQ(ValueOf(shown, "box"), "On");
  EXPECT_EQ(shown.tool_tip, "");
}

// Tab has no other field to go to here. It still has to store the entry, and the field must go on
// taking letters.
TEST(Widgets, TabEndsTheEntryOfAnOnlyField) {
  ShownDocument shown(OpenAnnotations({"/Subtype/Widget/FT/Tx/T(name)"}));
  shown.Click(Annotation(1));
  shown.SendText("Zoe");
  shown.Press(IqvKey::Tab);
  EXPECT_EQ(ValueOf(shown, "name"), "Zoe");
  shown.SendText("!");
  shown.Press(IqvKey::Escape);
  // Whether "!" follows "Zoe" or replaces it is left open, only that it arrives.
  EXPECT_THAT(ValueOf(shown, "name"), HasSubstr("!"));
}

// Each save falls into the middle of something: a selection, a half-typed entry, a focused check
// box. The keys after it must go on as if nothing had been saved.
TEST(Widgets, GoOnAfterASaveWhereTheUserWas) {
  ShownDocument shown(OpenAnnotations({"/Subtype/Widget/FT/Tx/T(a)", "/Subtype/Widget/FT/Tx/T(b)",
                                       box + "/T(box)", "/Subtype/Widget/FT/Tx/T(c)"}));
  // The save must also take in what is still being typed, and leave nothing that counts as a
  // change.
  const auto save = [&] {
    IqvMemoryStream file;
    EXPECT_TRUE(shown.document.Save(file));
    EXPECT_FALSE(shown.document.Modified());
  };
  shown.Click(Annotation(1));
  shown.SendText("50000");
  // From behind "50000" two steps left put the caret behind the third digit, and the shifted step
  // selects that digit. The 7 typed after the save replaces it, which gives "50700". A lost
  // selection would give "500700" instead.
  shown.Press(IqvKey::Left, {}, 2);
  shown.Press(IqvKey::Left, {.shift = true});
  save();
  EXPECT_EQ(ValueOf(shown, "a"), "50000");
  shown.SendText("7");
  shown.Press(IqvKey::Tab);
  EXPECT_EQ(ValueOf(shown, "a"), "50700");
  shown.SendText("700");
  save();
  shown.Press(IqvKey::Tab);
  EXPECT_EQ(ValueOf(shown, "b"), "700");
  save();
  // The save came while the check box had the focus, so Space works only if the focus outlived it.
  shown.Press(IqvKey::Space);
  EXPECT_EQ(ValueOf(shown, "box"), "On");
  shown.Press(IqvKey::Tab);
  shown.SendText("900");
  shown.Press(IqvKey('A'), {.control = true});
  shown.SendText("800");
  // Stores the entry without leaving the field, with the caret still behind it: the "!" typed next
  // makes "800!".
  shown.document.TakeTypedText();
  EXPECT_EQ(ValueOf(shown, "c"), "800");
  shown.SendText("!");
  shown.Press(IqvKey::Escape);
  EXPECT_EQ(ValueOf(shown, "c"), "800!");
}

// An undo in the middle of an entry must leave the field open and its caret where typing can go
// on.
TEST(Widgets, GoOnAfterAnUndo) {
  ShownDocument shown(
      OpenAnnotations({"/Subtype/Widget/FT/Tx/T(a)", "/Subtype/Widget/FT/Tx/T(b)"}));
  shown.Click(Annotation(1));
  shown.SendText("EUR");
  // This splits the typing into two steps, so that the undo below takes back "50 " and not "EUR"
  // as well.
  shown.document.TakeTypedText();
  shown.Press(IqvKey::Home);
  shown.SendText("50 ");
  EXPECT_TRUE(shown.Do(qvCommandToolUndo));
  EXPECT_EQ(ValueOf(shown, "a"), "EUR");
  // The caret is at the front again after the undo, so the new amount comes before "EUR".
  shown.SendText("70 ");
  shown.Press(IqvKey::Tab);
  EXPECT_EQ(ValueOf(shown, "a"), "70 EUR");
  shown.SendText("900");
  shown.Press(IqvKey::Escape);
  EXPECT_EQ(ValueOf(shown, "b"), "900");
}

// The flags 393216 are 131072 for a combo box plus 262144 for its edit box. The first click opens
// the menu with nothing chosen, and the field must then accept typed text that is not among its
// items.
TEST(Widgets, AComboBoxWithAnEditBoxTakesATextOrAnItem) {
  ShownDocument shown(OpenAnnotations({"/Subtype/Widget/FT/Ch/T(size)/Ff 393216/Opt[(S)(M)]"}));
  shown.Click(Annotation(1));
  EXPECT_THAT(shown.menu, ElementsAre("S", "M"));
  shown.SendText("XL");
  shown.Press(IqvKey::Escape);
  EXPECT_EQ(ValueOf(shown, "size"), "XL");
  shown.choice = "M";
  shown.Click(Annotation(1));
  EXPECT_EQ(ValueOf(shown, "size"), "M");
  // One step for the typed text and one for the chosen item. Opening the menu without a choice
  // adds none.
  EXPECT_EQ(shown.document.UndoLevels(), 2);
  EXPECT_EQ(shown.CountStalePixels(), 0);
}

// Form 5 is the normal look, 6 the one under the mouse and 7 the one while pressed, hence red,
// green and blue. The stamp has no look for being pressed.
TEST(Widgets, ShowTheMouseAndRunTheirActions) {
  ShownDocument shown(
      OpenAnnotations({"/Subtype/Widget/FT/Btn/Ff 65536/T(go)/AP<</N 5 0 R/R 6 0 R/D 7 0 "
                       "R>>/A<</S/Named/N/NextPage>>",
                       "/Subtype/Stamp/AP<</N 5 0 R/R 6 0 R>>"}));
  std::vector<int> actions;
  shown.document.Events().PDFAction.Add([&](IqvEventSender*, IqvEventArgsPDFAction& action) {
    // Types above 4 are dropped, so that the list holds only what the mouse itself sets off.
    if (action.actionType <= 4) actions.push_back(action.actionType);
    return 1;
  });
  const Pixel button = shown.At(Annotation(1)), stamp = shown.At(Annotation(2));
  shown.Mouse(MouseKind::Move, stamp);
  EXPECT_EQ(shown.ColorAt(stamp), IqvColor(0, 255, 0));
  shown.Mouse(MouseKind::Move, button);
  EXPECT_EQ(shown.ColorAt(stamp), IqvColor(255, 0, 0));
  EXPECT_EQ(shown.ColorAt(button), IqvColor(0, 255, 0));
  // Only the window shows that.
  std::vector<std::uint32_t> picture(200 * 200);
  shown.document.DrawCurrentPage({picture, 200});
  // The middle of the button lies 2500 twips from the left and the top, which is pixel 125 at 20
  // twips each. It is red there although the window shows it green.
  EXPECT_EQ(picture[125 * 200 + 125], 0xFFFF0000);
  shown.Mouse(MouseKind::LeftDown, button);
  EXPECT_EQ(shown.ColorAt(button), IqvColor(0, 0, 255));
  shown.Mouse(MouseKind::LeftUp, button);
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  // In order: onto the stamp (1), off it (2), onto the button (1), pressed (3) and released (4).
  EXPECT_THAT(actions, ElementsAre(1, 2, 1, 3, 4));
  EXPECT_FALSE(shown.document.Modified());
}

// Three ways out of a link: an address goes to the host as it stands, a relative file name goes
// there as a full path, and a place in the document is reached without asking the host.
TEST(Links, GoToTheHostOrThroughTheDocument) {
  const std::string link = "/Subtype/Link/A<</S/URI/URI(https://example.org/)>>";
  // The file has to exist on disk and be opened by its path, because relative links are resolved
  // against its folder.
  const SavedFile file = [&] {
    IqvDocument made =
        OpenAnnotations({link, link + "/F 2", "/Subtype/Link/A<</S/URI/URI(b%20c.pdf)>>"});
    return SavedFile(made);
  }();
  IqvDocument opened;
  opened.Open(file.Path());
  ShownDocument shown(std::move(opened));
  std::vector<std::string> links;
  shown.document.Events().ClickHyperlink.Add([&](IqvEventSender*, IqvEventArgs& click) {
    links.push_back(click.hyperlink);
    EXPECT_NE(click.name, "");
    return 1;
  });
  // A double click follows the link once, not twice.
  shown.DoubleClick(Annotation(1));
  shown.Click(Annotation(2));
  shown.Click(Annotation(3));
  const IqvObject text = AddText(shown.document.GetPage(1), "Here", {1000, 5000, 3000, 5400});
  AddBox(shown.document.GetPage(2), {0, 0, 100, 100}, 0).SetName("target");
  // The target on page 2 comes last, since the text to be clicked stands on page 1 and would be
  // out of reach after the jump.
  for (const char* const target : {"a%20b.pdf", "#nothing", "#target"}) {
    text.Attribute("HyperLink").SetValue(target);
    shown.Click({1150, 5150});
  }
  EXPECT_THAT(links, ElementsAre("https://example.org/", file.Path().parent_path() / "b c.pdf",
                                 file.Path().parent_path() / "a b.pdf"));
  // The beep is for "#nothing", which names no object. It reaches neither a page nor the host.
  EXPECT_EQ(shown.beeps, 1);
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  shown.document.SetCurrentPageNumber(1);
  // The name of a page object works as a target too, and again without an event: the list still
  // has three entries.
  text.Attribute("HyperLink").SetValue("Pages[2]");
  shown.Click({1150, 5150});
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  EXPECT_EQ(links.size(), 3u);
}

// PI runs when the page goes out of view and PV when it comes into view. Home is pressed while
// page 1 already shows, so it must not run PV a second time.
TEST(Annotations, HearWhenTheirPageComesIntoView) {
  ShownDocument shown(
      OpenAnnotations({"/Subtype/Link/AA<</PI<</S/URI/URI(a:gone)>>/PV<</S/URI/URI(a:back)>>>>"}));
  std::vector<std::string> links;
  shown.document.Events().ClickHyperlink.Add([&](IqvEventSender*, IqvEventArgs& click) {
    links.push_back(click.hyperlink);
    return 1;
  });
  for (const IqvKey key : {IqvKey::PageDown, IqvKey::PageUp, IqvKey::Home})
    shown.Press(key);
  EXPECT_THAT(links, ElementsAre("a:gone", "a:back"));
}

TEST(FindDialog, MarksItsMatchInTheColourThatTheHostChose) {
  ShownDocument shown(MakePages(1));
  const IqvAttribute color = shown.document.Attribute("EditBackColor2");
  color.SetValue(IqvColor(255, 0, 0));
  shown.SendFind({IqvFindRequest::Kind::FindNext, "page"});
  const auto box = shown.document.LastMatch().rectangles.at(0);
  // The mark lies over white paper and lets two thirds of it through: green and blue fall from 255
  // to 170 and red stays 255. The pixel is near the corner of the match, away from its letters.
  EXPECT_EQ(shown.ColorAt(shown.At({box.right - 30, box.top + 20})), IqvColor(255, 170, 170));
  color.SetValue(0);
}

// The search ignores case unless the last value of the request is true, which is why "page 3"
// finds "Page 3" but "leaf" at the end finds nothing.
TEST(FindDialog, FindsAndReplaces) {
  using enum IqvFindRequest::Kind;
  ShownDocument shown(MakePages(3));
  shown.SendFind({FindNext, "page 3"});
  EXPECT_EQ(shown.document.CurrentPageNumber(), 3);
  EXPECT_EQ(shown.message, "");
  // Page 2 lies before the match on page 3, so it is found only by going round, and the message
  // has to say so.
  shown.SendFind({FindNext, "page 2"});
  EXPECT_EQ(shown.document.CurrentPageNumber(), 2);
  EXPECT_EQ(shown.message, "The search went on from the top.");
  shown.SendFind({ReplaceAll, "Page", "Leaf"});
  EXPECT_THAT(SavedFile(shown.document).Texts(), ElementsAre("Leaf 1", "Leaf 2", "Leaf 3"));
  shown.SendFind({FindNext, "leaf", {}, true});
  EXPECT_EQ(shown.message, "The search item was not found.");
}

// Each line of the file has blanks as wide as it needs them, and one ends a little early.
TEST(FindDialog, WhatItReplacesInAJustifiedParagraphLeavesThatJustified) {
  const auto lines = [](const std::string& first, const std::string& second,
                        const std::string& last) {
    return SamplePage{SampleText(6, 88, first) + SampleText(6, 77, second) +
                      SampleText(6, 66, last)}
        .Open();
  };
  ShownDocument shown(
      lines("3.5 Tw (aa bb cc dd ee) Tj", "1.8 Tw (fff ggg hh ii j) Tj", "0 Tw (kk) Tj"));
  const Picture before = SavedFile(shown.document).Show(Reader::Poppler);
  shown.Design();
  // Joins the three lines into one paragraph. Without that the replacement would have nothing to
  // wrap, so the test stops if more than one object is left.
  ASSERT_TRUE(shown.document.OptimizeDocument(2));
  ASSERT_EQ(shown.document.GetPage(1).ObjectCount(), 1);
  EXPECT_EQ(SavedFile(shown.document).Show(Reader::Poppler).Difference(before), IqvRectangle());

  shown.SendFind({IqvFindRequest::Kind::ReplaceAll, "aa bb", "a"});
  // With "a" for "aa bb" there is room for "fff" in the first line. It again has 10 letters and 4
  // blanks, so its blanks are again 3.5 wider. The second line is now the last and is not
  // stretched, and the third is empty.
  IqvDocument expected = lines("3.5 Tw (a cc dd ee fff) Tj", "0 Tw (ggg hh ii j kk) Tj", "() Tj");
  const Picture justified = SavedFile(expected).Show(Reader::Poppler);
  EXPECT_EQ(SavedFile(shown.document).Show(Reader::Poppler).Difference(justified), IqvRectangle());
}

TEST(Preview, IsLeafedThroughAsItWillBePrinted) {
  ShownDocument shown(MakePages(4));
  IqvDocument& document = shown.document;
  document.Attribute("PrintSequence").SetValue(IqvValue::Integers{3, -1, 1, 3});
  // Outside the preview a number means a page, so 2 is page 2. In the preview it means a place in
  // this sequence: 1, 3 and 4 give pages 3, 1 and 3. Place 2 holds no page and place 5 is past the
  // end, and at both the current page is 3.
  document.SetCurrentPageNumber(2);
  EXPECT_EQ(document.CurrentPageNumber(), 2);
  document.SetReportState(IqvReportState::qvReportStatePrintPreview);
  std::vector<int> reached;
  for (int number = 1; number <= 5; ++number) {
    document.SetCurrentPageNumber(number);
    reached.push_back(document.CurrentPageNumber());
  }
  EXPECT_THAT(reached, ElementsAre(3, 3, 1, 3, 3));
  shown.view->Navigate(IqvNavigateOption::PAGE_DOWN);
  EXPECT_EQ(document.CurrentPageNumber(), 1);
  shown.view->Navigate(IqvNavigateOption::PAGE_DOWN);
  EXPECT_EQ(document.CurrentPageNumber(), 1);
}

}  // namespace
