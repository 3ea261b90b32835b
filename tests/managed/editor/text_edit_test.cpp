// The editor, as a user works with it.
#include <random>

#include "tests/managed/sample_page.h"
#include "tests/managed/view/shown_document.h"

namespace {

// Keys stand in braces, with ^ for Ctrl and + for Shift: "ab{+Left}{^X}". All else is typed.
void Type(ShownDocument& shown, std::string_view keys) {
  // Names longer than one letter are looked up here. A single letter becomes a key by its
  // character code, and an unknown name makes at() throw, so a typing error in a test does not
  // pass unnoticed.
  const std::map<std::string_view, IqvKey> names = {
      {"Left", IqvKey::Left},  {"Right", IqvKey::Right},    {"Up", IqvKey::Up},
      {"Down", IqvKey::Down},  {"Home", IqvKey::Home},      {"End", IqvKey::End},
      {"Del", IqvKey::Delete}, {"Back", IqvKey::Backspace}, {"Ins", IqvKey::Insert},
      {"Esc", IqvKey::Escape}, {"Tab", IqvKey::Tab}};
  while (!keys.empty()) {
    const bool is_key = keys.front() == '{';
    // A key reaches up to and including its closing brace, and typed text up to the next opening
    // one. When no further brace follows, find returns npos and min cuts that to what is left. A
    // brace itself can't be typed this way.
    const std::size_t length = std::min(is_key ? keys.find('}') + 1 : keys.find('{'), keys.size());
    std::string_view word = keys.substr(0, length);
    keys.remove_prefix(length);
    if (!is_key) {
      shown.SendText(word);
      continue;
    }
    const IqvModifiers held{word.find('+') != word.npos, word.find('^') != word.npos};
    // For "{^+Left}" this skips the brace and both signs, three characters, and the next line
    // drops the closing brace, which leaves "Left". The signs may stand in either order, as they
    // are searched for and then just counted.
    word = word.substr(1 + held.shift + held.control);
    word.remove_suffix(1);
    shown.Press(word.size() == 1 ? IqvKey(word[0]) : names.at(word), held);
  }
}

std::string ValueOf(const IqvObject& object, const char* name = "Text") {
  return object.Attribute(name).Value().ToString();
}

// One text of a host's, 20 characters of 120 twips wide and four lines high, being edited.
struct EditedText : ShownDocument {
  // The rectangle is 2420 twips wide, which holds 20 characters of 120 with 20 to spare. Tests
  // work out line breaks and mouse positions from these numbers, so another font or size would
  // break them.
  explicit EditedText(const std::string& text) : ShownDocument(SamplePage{}.Open()) {
    object = AddText(document.GetPage(1), text, {200, 200, 2620, 1300}, "Courier New,10");
    Design();
    // Activating the object in design mode starts the edit, with the caret behind the last
    // character. Many key sequences below rely on that.
    document.ActivateObject(object.Name());
  }
  // The first text of a page.
  explicit EditedText(IqvDocument opened) : ShownDocument(std::move(opened)) {
    // The page must have an object, as front() of an empty list is undefined.
    object = document.GetPage(1).Objects().front();
    Design();
    document.ActivateObject(object.Name());
  }
  // Replaces all formats at once, so what an earlier copy left in another format can't be pasted
  // later.
  void WriteClipboard(const IqvClipboardData& data) override { clipboard = data; }
  std::optional<std::string> ReadClipboard(const std::string& format) override {
    // A format that was not written reads as an empty string rather than as no value, because the
    // lookup adds an empty entry for it.
    return clipboard[format];
  }

  IqvObject object;
  IqvClipboardData clipboard;
};

// The keys start at the end of each text. In the first case "ab" becomes "abc", then "1abc", since
// Left at the start does nothing, then "1a2bc", and finally "1a2bc!", since Right at the end does
// nothing either.
TEST(TextEdit, FollowsTheKeys) {
  struct Case {
    const char* text;
    const char* keys;
    const char* result;
  };
  // Up keeps the column: the long line breaks behind "that is", so from the end of "broken",
  // column 6, the caret goes behind "a long". With Ins switched on, "xyzw" replaces "abc" and its
  // last letter is appended. A character outside the basic plane is passed and deleted as a whole,
  // though UTF-16 needs two units for it.
  for (const Case& c : std::initializer_list<Case>{
           {"ab", "c{Home}{Left}1{Right}2{End}{Right}!", "1a2bc!"},
           {"", "{End}{Back}{Del}{Left}x", "x"},
           {"abcd", "{Left}{Back}{Home}{Del}", "bd"},
           {"abc", "{Home}{Ins}xyzw{Ins}{Home}v", "vxyzw"},
           {"one two three", "{^Left}{^Left}[{^Right}]", "one [two ]three"},
           {"one two three", "{^+Left}3{Home}{+Right}{+Right}{Del}", "e two 3"},
           {"one two", "{^Left}{+End}2{Left}{+Home}1", "12"},
           {"ab", "\rcd\ref{Up}{Up}{Up}!{Down}{Down}{Down}?", "ab!\rcd\ref?"},
           {"ab\rcd", "{Left}{Left}{Left}!{Right}?", "ab!\r?cd"},
           {"a long line that is broken", "{Up}!", "a long! line that is broken"},
           {"a\U0001F600\U0001F600b", "{Left}{Left}{Back}!{Del}", "a!b"},
           {"cut me", "{^C}{^+Left}{^X}{Home}{^V}{^V}\x01", "memecut "}}) {
    EditedText shown(c.text);
    shown.clipboard[IqvClipboardText] = "unused";
    Type(shown, c.keys);
    // Counted while the edit is still open, to find places that the editor should have repainted
    // after a key but did not.
    EXPECT_EQ(shown.CountStalePixels(), 0) << c.keys;
    // The object keeps its old text during the edit. Esc writes the new one back, it does not
    // discard it.
    EXPECT_EQ(ValueOf(shown.object), c.text);
    Type(shown, "{Esc}");
    EXPECT_EQ(ValueOf(shown.object), c.result) << c.keys;
  }
}

TEST(TextEdit, FollowsTheMouse) {
  EditedText shown("one two, three");
  // Gives the spot at the left edge of a character, counted from 0, on the first line.
  const auto at = [](int character) { return Spot{200 + character * 120, 300}; };
  // Character 5 is the "w", so the word "two" gets selected without its comma, and the 2 replaces
  // it: "one 2, three".
  shown.DoubleClick(at(5));
  Type(shown, "2");
  // Dragging from right to left selects "ne". The right click inside the selection keeps it, so
  // the menu can cut it, which leaves "o 2, three".
  shown.Drag(at(3), at(1));
  shown.choice = "C&ut";
  shown.Mouse(MouseKind::RightDown, shown.At(at(2)));
  EXPECT_THAT(shown.menu, ElementsAre("&Copy", "C&ut", "Pas&te"));
  EXPECT_EQ(shown.clipboard[IqvClipboardText], "ne");
  EXPECT_EQ(shown.cursor, IqvCursor::Text);
  // A click behind the end of the text drops the selection and puts the caret at the end. The menu
  // then shows Copy and Cut in parentheses, as unavailable, and the right click leaves the caret
  // alone: "ne" is pasted at the end.
  shown.Click(at(19));
  shown.choice = "Pas&te";
  shown.Mouse(MouseKind::RightDown, shown.At(at(2)));
  EXPECT_THAT(shown.menu, ElementsAre("(&Copy)", "(C&ut)", "Pas&te"));
  shown.Click({3500, 1800});
  EXPECT_EQ(ValueOf(shown.object), "o 2, threene");
}

TEST(TextEdit, KeepsStylesThroughTheClipboardAndIsOneUndo) {
  using enum IqvCommandToolStatus;
  EditedText shown("plain bold");
  const int levels = shown.document.UndoLevels();
  // With nothing selected the command reports that it did nothing. Once "bold" is selected below
  // it succeeds and shows as pressed.
  EXPECT_FALSE(shown.Do(qvCommandToolBold));
  Type(shown, "{^+Left}");
  EXPECT_TRUE(shown.Do(qvCommandToolBold));
  EXPECT_EQ(shown.document.UpdateCommandTool(qvCommandToolBold),
            qvCommandToolStatusEnabled | qvCommandToolStatusPressed);
  // Cutting "bold" leaves "plain ", and pasting it at the start with a blank behind it gives "bold
  // plain ". The style has to travel with the word.
  Type(shown, "{^X}{Home}{^V} {End}");
  // Just plain text now, with two kinds of line ends. Both become the single \r that the text uses
  // between its lines.
  shown.clipboard = {{IqvClipboardText, "a\r\nb\nc"}};
  Type(shown, "{^V}");

  const SavedFile saved(shown.document);  // ends the edit
  EXPECT_EQ(ValueOf(shown.object), "bold plain a\rb\rc");
  EXPECT_THAT(ValueOf(shown.object, "FormattedText"), HasSubstr("<b>"));
  EXPECT_THAT(saved.Texts(), ElementsAre("bold plain a b c"));
  EXPECT_THAT(saved.Ask("pdffonts {}"), HasSubstr("Mono-Bold"));
  // Typing, cutting, pasting and the change of style count as one step together, so a single undo
  // brings back "plain bold".
  EXPECT_EQ(shown.document.UndoLevels(), levels + 1);
  shown.document.Undo();
  EXPECT_EQ(ValueOf(shown.object), "plain bold");
}

TEST(TextEdit, TakesBoldFromATextWhoseFontIs) {
  EditedText shown("");
  // The edit has to end before the font is set from outside, because a change by the host ends an
  // edit anyway.
  Type(shown, "{Esc}");
  shown.object.Attribute("TextFont").SetValue("Courier New,10,700");
  shown.object.Activate();
  Type(shown, "bold not{^+Left}");
  // The whole text is bold through its font, so the command takes the weight away from the
  // selected "not". The file then needs both faces. The blank behind "Mono " in the expectation
  // keeps it from matching the bold one.
  shown.Do(qvCommandToolBold);
  EXPECT_THAT(SavedFile(shown.document).Ask("pdffonts {}"),
              AllOf(HasSubstr("Mono-Bold"), HasSubstr("Mono ")));
}

TEST(TextEdit, GrowsOrShrinksItsTextAsTheObjectSays) {
  for (const bool grows : {true, false}) {
    EditedText shown("1");
    Type(shown, "{Esc}");
    shown.object.Attribute("AutoResize").SetValue(grows);
    // Set after the edit was closed and before it starts again. Three lines are typed into room
    // for two, so either the object has to grow or the font has to shrink.
    shown.object.SetCoordinates({200, 200, 2620, 780});  // room for two lines
    shown.document.Attribute("AutoAdjustFontSize").SetValue(true);
    shown.object.Activate();
    Type(shown, "\r2\r3");
    EXPECT_EQ(shown.CountStalePixels(), 0);
    Type(shown, "{Esc}");
    EXPECT_NEAR(shown.object.Coordinates().bottom, grows ? 950 : 780, grows ? 100 : 2);
    // Compares two truths: the font stays as it was exactly when the object was allowed to grow.
    EXPECT_EQ(ValueOf(shown.object, "TextFont") == "Courier New,10", grows);
    EXPECT_THAT(SavedFile(shown.document).Texts(), ElementsAre("1 2 3"));
  }
}

TEST(TextEdit, ChangesALineOfThePageOnlyWhenItsTextChanges) {
  // The number in the array moves the next string 9000 thousandths of an em to the right, so one
  // line holds two pieces with a wide gap, as in a table without any table.
  ShownDocument shown(SamplePage{SampleText(10, 50, "[(Item)-9000(12.50)]TJ")}.Open());
  shown.Design();
  shown.DoubleClick({670, 950});
  // The letter typed is taken back, selecting and copying change nothing, and the line break is
  // refused with a beep, as a line of the page can't hold one. Such an edit must leave no undo
  // step and the page's operators as they were.
  Type(shown, "s{Back}{+Home}{^C}\r{Esc}");
  EXPECT_EQ(shown.beeps, 1);
  EXPECT_EQ(shown.document.UndoLevels(), 0);
  EXPECT_THAT(SavedFile(shown.document).Ask("qpdf --qdf {} -"),
              HasSubstr("[(Item)-9000(12.50)]TJ"));

  shown.DoubleClick({670, 950});
  Type(shown, " two{End}{Back}9{Esc}");
  EXPECT_EQ(shown.CountStalePixels(), 0);
  // The amount must keep its place at 124 points although " two" was put in front of the gap, so
  // the added text uses up part of the gap instead of pushing the column along.
  EXPECT_THAT(SavedFile(shown.document).Ask("pdftotext -bbox {} -"),
              testing::ContainsRegex("xMin=\"(123.99|124.00)[^>]*>12.59<"));
  EXPECT_EQ(shown.document.GetPageText(1), "Item two 12.59\n");
}

// From the content of a page.
IqvDocument OpenLine(const std::string& line, bool is_from_right) {
  IqvDocument document = SamplePage{}.Open();
  const IqvObject text =
      AddText(document.GetPage(1), line, {200, 400, 3800, 700}, "DejaVu Sans,10,400,0,0,0,0");
  text.Attribute("RightToLeft").SetValue(is_from_right);
  text.Attribute("HorzAlign").SetValue(is_from_right ? 3 : 1);
  // Saved and opened again, so the line comes from the page's content like one of a foreign file,
  // and not from an object with the attributes set above. The bytes are read while the temporary
  // file object still exists.
  return OpenBytes(ReadFileText(SavedFile(document).Path()));
}

// Without the signs that say from which side they are read.
std::string WordsOf(IqvDocument document) {
  std::string text = document.GetPageText(1);
  for (const std::string_view sign : {"\u202A", "\u202B", "\u202C", "\n"}) {
    // The search goes on at the place of the last removal, so signs that stand side by side are
    // found too.
    for (std::size_t at = text.find(sign); at != text.npos; at = text.find(sign, at))
      text.erase(at, sign.size());
  }
  return text;
}

// A page has such lines as they are seen; "{Left}" goes where it points.
TEST(TextEdit, WritesHebrewAndArabicIntoALineAsTheyAreRead) {
  struct Case {
    const char* line;
    const char* keys;
    const char* result;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"שלום עולם", "{End} טוב.{Home}אה, ", "אה, שלום עולם טוב."},
           {"שלום עולם", "{End}{Back}{Back}{Home}{Del}{Del}ק", "קום עו"},
           {"שלום עולם", "{Home}{Left}{Left}בג{Back}ד 7", "שלבד 7ום עולם"},
           {"שלום עולם", "{End} Anna{Back}e (12) כהן", "שלום עולם Anne (12) כהן"},
           {"מחיר 12", "{End}3 שקל", "מחיר 123 שקל"},
           {"מחיר 12", "{End}{Back}{Back}{^V}", "מחיר 5 לי (טוב)"},
           {"דוד כהן", "{Home}{+End}Dana לוי", "Dana לוי"},
           {"דוד כהן", "{Home}{Ins}אב", "אבד כהן"},
           {"السلام عليكم", "{End} محمد{Back}ود", "السلام عليكم محمود"},
           {"Price for him", "{End}: אב גד EUR", "Price for him: אב גד EUR"}}) {
    SCOPED_TRACE(std::string(c.line) + c.keys);
    // The one line that starts with a Latin letter is read from the left. The others start with
    // Hebrew or Arabic, whose first byte in UTF-8 is never a P.
    EditedText shown(OpenLine(c.line, c.line[0] != 'P'));
    shown.clipboard[IqvClipboardText] = "5 לי (טוב)";
    // In a line read from the right, Left goes forward: Home and two times Left stand behind the
    // second letter. A number keeps its own direction, so a 3 typed at the end of a line that ends
    // in 12 makes 123.
    Type(shown, c.keys);
    EXPECT_EQ(shown.CountStalePixels(), 0);
    Type(shown, "{Esc}");
    // Read from a saved and reopened file, so the order has to survive being written the way it is
    // seen and being put back into reading order.
    EXPECT_EQ(WordsOf(OpenBytes(ReadFileText(SavedFile(shown.document).Path()))), c.result);
  }
}

TEST(TextEdit, LeavesTheSignsBesideAWordThatIsReadFromTheRight) {
  EditedText shown(OpenLine("(שלום).", true));
  const IqvRectangle word = shown.object.Coordinates();
  // The middle of the line lies within the word, so the double click selects the word alone. The
  // brackets and the full stop around it must keep their places when it is replaced.
  shown.DoubleClick({(word.left + word.right) / 2, (word.top + word.bottom) / 2});
  Type(shown, "תודה{Esc}");
  EXPECT_EQ(WordsOf(std::move(shown.document)), "(תודה).");
}

TEST(TextEdit, ANewTextIsReadFromTheRightWhenItsWordsAre) {
  struct Case {
    const char* typed;
    const char* text;
    bool is_from_right;
  };
  // A text that starts with Hebrew turns to the right as a whole and keeps its order. In one that
  // starts with Latin letters the Hebrew part is kept in the object as it is seen, so its letters
  // are reversed there, while the page still gives the words as they were typed.
  for (const Case& c : std::initializer_list<Case>{{"שלום 12 Anna", "שלום 12 Anna", true},
                                                   {"Dear Ann אב גד", "Dear Ann דג בא", false},
                                                   {"Dear Ann", "Dear Ann", false}}) {
    EditedText shown("");
    Type(shown, c.typed);
    Type(shown, "{Esc}");
    EXPECT_EQ(ValueOf(shown.object), c.text);
    EXPECT_EQ(shown.object.Attribute("RightToLeft").Value().ToBool(), c.is_from_right);
    // Comes last, as it moves the document out of the fixture.
    EXPECT_EQ(WordsOf(std::move(shown.document)), c.typed);
  }
}

TEST(TextEdit, LeavesALineWhereItIsWhenAWordTurnsBold) {
  // The font has no embedded file, and its ascent of 600 is unusually low. A bold face put in for
  // part of the line has other measures, and an editor that placed the line by them would shift
  // it.
  const std::string low_font =
      "<</Type/Font/Subtype/Type1/BaseFont/Low"
      "/FontDescriptor<</Flags 33/MissingWidth 600/Ascent 600/Descent -100>>>>";
  // The references count on the objects being numbered by their place in the list: the page is 3,
  // its content 4 and the font 5.
  ShownDocument shown(
      OpenObjects({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R"
                   "/Resources<</Font<</F 5 0 R>>>>>>",
                   MakeStream(SampleText(10, 50, "(low face) Tj")), low_font}));
  shown.Design();
  shown.DoubleClick({300, 950});
  Type(shown, "{End}{^+Left}");
  // Samples a column 260 twips from the left, 13 points, which runs through the first letter, as
  // the text starts at 10. That letter is not selected, so any change in these 20 colours means
  // that the line has moved.
  const auto through_first_letter = [&] {
    std::vector<int> colors;
    for (int y = 800; y < 1200; y += 20)
      colors.push_back(shown.ColorAt(shown.At({260, y})));
    return colors;
  };
  const std::vector<int> before = through_first_letter();
  ASSERT_TRUE(shown.Do(qvCommandToolBold));
  EXPECT_EQ(through_first_letter(), before);
  Type(shown, "{Esc}");
  // The saved file has to agree with the editor: the first letter still stands on the baseline at
  // 50 points, give or take rounding.
  EXPECT_THAT(SavedFile(shown.document).Ask("mutool draw -F stext {}"),
              AllOf(HasSubstr("Bold"), testing::ContainsRegex(" y=\"(49.99|50)[^>]*c=\"l")));
}

// Some files make words bold by showing them several times, cut at other places.
TEST(TextEdit, WritesIntoAllTextsThatShowAWord) {
  const auto show = [](double x, const char* text) {
    return "BT /F 10 Tf " + std::to_string(x) + " 80 Td (" + text + ") Tj ET ";
  };
  // The third text shows the same words as the first two together, a little to their left. The
  // fourth stands at the same place but says something else.
  ShownDocument shown(
      SamplePage{show(10.3, "12") + show(28.3, "EUR") + show(10, "12 EUR") + show(10, "a")}.Open());
  shown.Design();
  const std::vector<IqvObject> texts = shown.document.GetPage(1).Objects();
  // Stops here if the page was divided in another way, as the indices below count on four texts.
  ASSERT_EQ(texts.size(), 4u);
  const Picture before = SavedFile(shown.document).Show(Reader::Poppler);
  shown.document.ActivateObject(texts[2].Name());
  Type(shown, "{Home}{Del}{Del}750");
  // Activating no object ends the edit and writes it back.
  shown.document.ActivateObject("");
  EXPECT_EQ(ValueOf(texts[2]), "750 EUR");
  EXPECT_EQ(ValueOf(texts[0]), "750");
  EXPECT_EQ(ValueOf(texts[1]), "EUR");
  // "750" has one character more than "12", 6 points wide, so "EUR" moves from 28.3 to 34.3
  // points, given here in twips.
  EXPECT_NEAR(texts[1].Coordinates().left, 34.3 * 20, 5);
  EXPECT_EQ(ValueOf(texts[3]), "a");
  // One undo has to take back the changes of all three texts, although just one of them was
  // edited.
  ASSERT_TRUE(shown.document.Undo());
  EXPECT_EQ(SavedFile(shown.document).Show(Reader::Poppler).Difference(before), IqvRectangle());
}

TEST(TextEdit, GoesOnOnTheLineBehindARaisedNumber) {
  // Three letters of 6 points take "end" from 10 to 28, where the number starts, 4 points higher.
  // At half the size its two digits are 6 points wide and end at 34. With a blank of 6, "so" has
  // to start at 40 on the old baseline of 50, as in the expected page below.
  const std::string line = SampleText(10, 50, "(end) Tj") + SampleText(28, 54, "/F 5 Tf (12) Tj");
  ShownDocument shown(SamplePage{line}.Open());
  ASSERT_TRUE(shown.document.OptimizeDocument(1));
  shown.Design();
  shown.DoubleClick({300, 950});
  Type(shown, "{End} so{Esc}");
  IqvDocument expected = SamplePage{line + SampleText(40, 50, "(so) Tj")}.Open();
  EXPECT_EQ(SavedFile(shown.document)
                .Show(Reader::Poppler)
                .Difference(SavedFile(expected).Show(Reader::Poppler)),
            IqvRectangle());
}

TEST(TextEdit, WritesIntoTheCellOfATable) {
  ShownDocument shown(SamplePage{}.Open());
  const IqvObject table = shown.document.GetPage(1).CreateObject(qvObjectTypeTable, "t");
  // The cell can be found by its name once the table has that many rows and columns, so these are
  // set before the lookup. Rows and columns count from 1, so [2,2] is the last cell.
  ASSERT_TRUE(table.Attribute("Rows").SetValue(2) && table.Attribute("Columns").SetValue(2));
  table.SetCoordinates({200, 200, 3200, 1200});
  const IqvObject cell = shown.document.ObjectByName("t.Cells[2,2]");
  shown.Design();
  // Taken after the table was made, so that the steps for making it don't count.
  const int levels = shown.document.UndoLevels();
  cell.Activate();
  Type(shown, "sum");
  EXPECT_EQ(shown.CountStalePixels(), 0);
  // A click outside the table ends the edit, which writes the text back as one undo step.
  shown.Click({3800, 1800});
  EXPECT_EQ(ValueOf(cell), "sum");
  ASSERT_EQ(shown.document.UndoLevels(), levels + 1);
  shown.document.Undo();
  // Looked up again by name, since the undo may have put the old table back.
  EXPECT_EQ(ValueOf(shown.document.ObjectByName("t.Cells[2,2]")), "");
}

IqvDocument OpenFieldsToFill() {
  const auto field = [](const std::string& keys) {
    return "<</Subtype/Widget/FT/Tx/DA(/Helv 10 Tf)/F 4" + keys + ">>";
  };
  // The objects are numbered from 10 in the order of the list. The last one, 14, is a note: it is
  // an annotation of the page but not a field of the form.
  return SamplePage{.content = SampleText(10, 5, "(text) Tj"),
                    .page_keys = "/Annots[10 0 R 11 0 R 12 0 R 13 0 R 14 0 R]",
                    .catalog_keys = "/AcroForm<</Fields[10 0 R 11 0 R 12 0 R 13 0 R]>>",
                    .objects = {field("/T(short)/MaxLen 5/Rect[10 80 90 95]"),
                                field("/T(word)/Ff 8192/Rect[10 60 90 75]"),
                                field("/T(lines)/Ff 4096/Rect[10 20 90 55]"),
                                field("/T(fixed)/Ff 1/V(as it is)/Rect[100 80 190 95]"),
                                "<</Subtype/Text/Contents(note)/Rect[110 40 126 59]>>"}}
      .Open();
}

TEST(TextEdit, FillsFields) {
  ShownDocument shown(OpenFieldsToFill());
  const auto value = [&](const char* name) {
    return ValueOf(shown.document.ObjectByName(name), "Value");
  };
  // This spot is in "fixed", which is read-only, so the typing goes nowhere. The next click is in
  // "short", whose limit of five refuses the 6 with a beep.
  shown.Click({3000, 250});
  Type(shown, "no");
  shown.Click({1000, 250});
  Type(shown, "123456");
  EXPECT_EQ(shown.beeps, 1);
  Type(shown, "{+Home}{^C}");
  EXPECT_FALSE(shown.Do(qvCommandToolBold));
  shown.Click({1000, 650});
  // A password must not get to the clipboard. Cutting and copying do nothing here, so the field
  // keeps its value, and the clipboard still has the 12345 of the field before, which is pasted
  // into the next one.
  Type(shown, "a secret that is longer than its field{+Home}{^X}{^C}");
  EXPECT_EQ(shown.CountStalePixels(), 0);
  Type(shown, "{Tab}{^V}\rtwo{Esc}");
  EXPECT_EQ(value("fixed"), "as it is");
  EXPECT_EQ(value("short"), "12345");
  EXPECT_EQ(value("word"), "a secret that is longer than its field");
  EXPECT_THAT(SavedFile(shown.document).Texts().at(0), HasSubstr("12345 two"));
  // One step for each field that was filled. The click on the read-only field left none.
  ASSERT_EQ(shown.document.UndoLevels(), 3);
  shown.document.Undo();
  EXPECT_EQ(value("lines"), "");
}

// As it was typed, whatever order its words are seen in.
TEST(TextEdit, WritesHebrewIntoFieldsAndNotes) {
  EditedText shown(OpenFieldsToFill());
  shown.clipboard[IqvClipboardText] = "שלום רב Smith 12";
  shown.document.ActivateObject("lines");
  // Eight characters stand before "Smith" in the pasted text, two Hebrew words and two blanks. So
  // eight times Left from the start of the line reaches the place before the "S".
  Type(shown, "{^V}");
  // Before the "S", which stands at the right of its word.
  Type(shown, "{Home}{Left}{Left}{Left}{Left}{Left}{Left}{Left}{Left}J{Esc}");
  EXPECT_EQ(ValueOf(shown.document.ObjectByName("lines"), "Value"), "שלום רב JSmith 12");
  const IqvObject note = FindText(shown.document.GetPage(1), "note");
  // The note has to be open before its text can be edited on the page.
  note.Attribute("Open").SetValue(true);
  shown.document.ActivateObject(note.Name());
  Type(shown, "{Home}{+End}{^V}{Esc}");
  EXPECT_EQ(ValueOf(note), "שלום רב Smith 12");
}

TEST(TextEdit, LeavesTheBorderOfAFieldInSight) {
  ShownDocument shown(OpenExample("form"));
  const IqvRectangle field = shown.document.ObjectByName("name").Coordinates();
  const Spot middle{(field.left + field.right) / 2, (field.top + field.bottom) / 2};
  // Counts pixels that aren't white along two lines: one down through the whole height of the
  // field, 20 pixels right of its middle, and one from the middle out past its right edge. They
  // cross the upper, the lower and the right border, hence at least 3.
  const auto count_ink = [&] {
    const Pixel from = shown.At({middle.x, field.top - 100});
    const Pixel to = shown.At({field.right + 100, field.bottom + 100});
    int count = 0;
    for (int y = from.y; y < to.y; ++y)
      count += shown.ColorAt({from.x + 20, y}) != 0xFFFFFF;
    for (int x = from.x; x < to.x; ++x)
      count += shown.ColorAt({x, shown.At(middle).y}) != 0xFFFFFF;
    return count;
  };
  // Set before the first count, as another zoom would change the number of pixels.
  shown.document.SetZoomFactor(96);
  const int before = count_ink();
  ASSERT_GE(before, 3);
  shown.Click(middle);
  ASSERT_TRUE(shown.SendText("x"));
  // An equal count means that the editor's own background does not cover the border while the
  // field is being edited.
  EXPECT_EQ(count_ink(), before);
}

TEST(TextEdit, OpensANoteAndWritesIntoIt) {
  ShownDocument shown(OpenFieldsToFill());
  const IqvObject note = FindText(shown.document.GetPage(1), "note");
  shown.DoubleClick({2300, 1000});
  ASSERT_TRUE(note.Attribute("Open").Value().ToBool());
  const IqvRectangle open = note.Coordinates();
  // This spot lies behind the end of the text, so the caret goes there and "note" becomes "noted
  // well".
  shown.Click({open.left + 1000, open.top + 700});
  Type(shown, "d well{Esc}");
  EXPECT_EQ(shown.CountStalePixels(), 0);
  EXPECT_THAT(SavedFile(shown.document).Ask("qpdf --json {}"), HasSubstr("u:noted well"));
}

TEST(TextEdit, MindsThePermissions) {
  using enum IqvPermissions;
  IqvDocument document = OpenFieldsToFill();
  // Grants the user no more than filling in fields and editing annotations. Opening the saved file
  // with the user's password below is what puts the limits into force.
  document.Encrypt256("owner", "user", qvEditAnnotationsAndFeilds);
  IqvMemoryStream file;
  ASSERT_TRUE(document.Save(file));
  file.SetPosition(0);
  ASSERT_TRUE(document.Open(file, "user"));
  ShownDocument shown(std::move(document));
  shown.Click({1000, 250});
  // Filling in the field is allowed. What follows is not: copying the selection, typing into a
  // text of the page and replacing words throughout the document. The page's own text must
  // therefore stay as it is.
  Type(shown, "ab{+Home}");
  EXPECT_FALSE(shown.Do(qvCommandToolCopy));
  FindText(shown.document.GetPage(1), "text").Activate();
  Type(shown, "x{Esc}");
  shown.SendFind({IqvFindRequest::Kind::ReplaceAll, "text", "other"});
  EXPECT_THAT(shown.document.GetPageText(1), testing::StartsWith("text\nab "));
}

TEST(TextEdit, OfAHostWritesBackWhenItIsTold) {
  ShownDocument shown(SamplePage{}.Open());
  const IqvObject text = AddText(shown.document.GetPage(1), "large", {0, 0, 4000, 900}, "Arial,30");
  IqvTextEdit editor;
  // Without a window the editor can't take an object, so Create has to come first.
  EXPECT_FALSE(editor.SetObject(shown.document, text));
  editor.Create(shown, {30, 30, 40, 40});
  // Takes a place and a size, so the editor now reaches from 30 to 230 across. The pixel at 200,
  // 40 was outside the first rectangle and has to be covered now.
  editor.MoveWindow(30, 30, 200, 20);
  EXPECT_EQ(shown.ColorAt({200, 40}), IqvColor(255, 255, 255));
  ASSERT_TRUE(editor.SetObject(shown.document, text));
  Type(shown, "{End}r");
  shown.view->SetFocus();
  // Losing the focus does not write the text back. An editor of the host's own does so when
  // UpdateObjectText is called.
  EXPECT_EQ(ValueOf(text), "large");
  ASSERT_TRUE(editor.UpdateObjectText());
  // The size is written in ten-thousandths of a point, so 30 points are 300000.
  EXPECT_THAT(ValueOf(text, "FormattedText"), HasSubstr("<fs:300000>larger</fs>"));
  text.Delete();
  editor.SetFocus();
  Type(shown, "x");
  // The object was deleted while the editor still held it. Typing on must do no harm, and the
  // update reports that there is nothing to write to.
  EXPECT_FALSE(editor.UpdateObjectText());
}

TEST(TextEdit, OfAHostTellsOfChangesAndKnowsItsSelection) {
  ShownDocument shown(SamplePage{}.Open());
  const IqvObject text = AddText(shown.document.GetPage(1), "word", {0, 0, 4000, 900});
  auto editor = std::make_unique<IqvTextEdit>();
  editor->Create(shown, {30, 30, 230, 50});
  int changes = 0;
  editor->on_change = [&] {
    ++changes;
    // Writing back from within the handler must not count as another change, or the count below
    // would not be 1.
    editor->UpdateObjectText();
  };
  // The handler destroys the editor that is calling it, so the editor must not touch its own
  // members after this call.
  editor->on_focus_lost = [&] { editor.reset(); };
  ASSERT_TRUE(editor->SetObject(shown.document, text));
  // The end is cut to the length of the text, so 1 to 99 in "word" becomes 1 to 4. Sending "ide"
  // then replaces "ord" in one change and leaves the caret behind "wide".
  editor->SetSelection({1, 99});
  EXPECT_EQ(editor->Selection(), (IqvTextEdit::Range{1, 4}));
  shown.SendText("ide");
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(ValueOf(text), "wide");
  EXPECT_EQ(editor->Selection(), (IqvTextEdit::Range{4, 4}));
  shown.view->SetFocus();
  EXPECT_FALSE(editor);
}

// Handlers take away what is being edited, and the clipboard holds nonsense.
TEST(TextEdit, EndsWhenTheHostChangesItsText) {
  EditedText edited("old");
  Type(edited, " typed");
  // The change by the host first closes the edit, which stores "old typed" as a step of its own,
  // and then sets its value. Later keys find no edit, and one undo leads back to the typed text.
  ASSERT_TRUE(edited.object.Attribute("Text").SetValue("of the host"));
  Type(edited, " lost{Esc}");
  EXPECT_EQ(ValueOf(edited.object), "of the host");
  ASSERT_TRUE(edited.document.Undo());
  EXPECT_EQ(ValueOf(edited.object), "old typed");
}

TEST(TextEdit, IsTheStepThatAHostTakesBack) {
  EditedText shown("ab");
  Type(shown, "cd");
  // Called in the middle of the edit. The typing has to become a step first, so that undo takes
  // back just that and redo can bring it again.
  EXPECT_TRUE(shown.document.Undo());
  EXPECT_EQ(ValueOf(shown.object), "ab");
  EXPECT_TRUE(shown.document.Redo());
  EXPECT_EQ(ValueOf(shown.object), "abcd");
}

TEST(TextEdit, OutlastsRandomEvents) {
  // Without a seed the generator gives the same numbers in each run, so a failure can be repeated.
  std::mt19937 random;
  for (int round = 0; round < 12; ++round) {
    EditedText shown("some words");
    shown.document = OpenFieldsToFill();
    // The view was made for the document that has just been replaced, so a new one is made and
    // then given to the new document.
    shown.view.emplace(shown, shown.document).Create({20, 20, 400, 300});
    shown.document.SetView(&*shown.view);
    AddBox(shown.document.GetPage(1), {2000, 1200, 3800, 1900}, 0xFFFFFF);
    shown.document.AddPage(1);
    // Even rounds work in design mode, odd ones outside it.
    if (round % 2 == 0) shown.Design();
    // Three of the twelve outcomes interfere from within an event: the object is deleted, the page
    // is changed or another object is activated. The other nine do nothing, so edits get far
    // enough to be disturbed.
    const auto disturb = [&](IqvEventSender*, IqvEventArgs& event) {
      const unsigned what = random() % 12;
      if (what == 0 && event.qvObject) event.qvObject.Delete();
      if (what == 1) shown.document.SetCurrentPageNumber(2);
      if (what == 2) shown.document.ActivateObject("lines");
      return 1;
    };
    shown.document.Events().ContextSensitiveMenu2.Add(disturb);
    shown.document.Events().ActivateObject.Add(disturb);
    // Wrapped because this handler is to return nothing, while disturb returns a number.
    shown.document.Events().ObjectTextChange.Add(
        [&](auto* sender, auto& event) { disturb(sender, event); });
    const char* const keys[] = {"{Left}", "{+Right}", "{+Up}", "{Down}", "{^+Left}",
                                "{Back}", "{Del}",    "{^X}",  "{^V}",   "{Ins}",
                                "{Tab}",  "{Esc}",    "\r",    "ab ",    "\U0001F600"};
    // Font sizes far too large and below zero, a byte that is not valid UTF-8, tags that break off
    // and a control character, all of which pasting has to survive.
    const char* const junk[] = {"u:<fs:2000000000>x</fs>", "u:<fs:-5><b>\xFF", "<<</",
                                "ans:<h:\x02>\r\n"};
    for (int i = 0; i < 300; ++i) {
      const Spot spot{static_cast<int>(random() % 4000), static_cast<int>(random() % 2000)};
      const unsigned what = random() % 16;
      shown.choice = what % 2 == 0 ? "C&ut" : "Pas&te";
      if (what == 0) shown.clipboard["FORMAT_TEXT"] = junk[random() % std::size(junk)];
      // Brings page 1 back, which a handler may have left, so that the spots and keys find
      // something to edit again.
      if (what == 1) shown.document.SetCurrentPageNumber(1);
      if (what == 2) shown.Do(random() % 4 == 0 ? qvCommandToolUndo : qvCommandToolItalic);
      if (what == 3 || what == 4) shown.DoubleClick(spot);
      if (what == 5) shown.Mouse(MouseKind::RightDown, shown.At(spot));
      // Ten of the sixteen numbers press a key, so typing is the most frequent event, and the
      // others come in between.
      if (what > 5) Type(shown, keys[random() % std::size(keys)]);
    }
    // No result is compared. The document just has to be fit for saving after all this, with an
    // edit perhaps still open.
    SavedFile{shown.document};
  }
}

}  // namespace
