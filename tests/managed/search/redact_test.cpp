// Redaction, as independent readers see its files.
#include <algorithm>
#include <sstream>

#include "tests/managed/sample_page.h"

namespace {

using enum IqvRedactOptions;

// Every string and every decoded stream, the latter also without their hexadecimal form.
std::string AllThatIsIn(const SavedFile& file) {
  // The qdf form writes each object apart and its streams decoded, so a word inside a compressed
  // stream or an object stream can be found by a plain search.
  std::string all = file.Ask("qpdf --qdf --object-streams=disable --decode-level=all {} -");
  // The digits are the bytes of "secret" (73 65 63 72 65 74), which is how a string written in
  // hexadecimal would hide it. The search goes on from the replaced place, and since the letters
  // put there hold no such digits, the loop ends. "Secret" with a capital has other digits and
  // isn't turned back.
  for (std::size_t at = 0; (at = all.find("736563726574", at)) != all.npos;)
    all.replace(at, 12, "secret");
  // The JSON shows strings decoded from their PDF encoding, and the drawn text joins letters that
  // the content shows in pieces, such as (sec) and (ret), which the raw streams wouldn't give as
  // one word.
  return all + file.Ask("qpdf --json {}") + file.Ask("mutool draw -q -F txt {}");
}

// Redacts the first match until none is left. Each search starts over because the redaction before
// it changed the page. ASSERT_TRUE leaves just this helper, so a caller runs on after a failure
// here and its own checks still count.
void RedactEach(IqvDocument& document, const std::string& text) {
  // Nine rounds are the limit, so a redaction that reports success but leaves its word ends in a
  // failed check and not in an endless loop.
  for (int i = 0;
       i < 9 && document.ReachText(IqvReachTextOption::qvReachTextOptionStart, text) != ""; ++i)
    ASSERT_TRUE(document.Redact(document.LastMatch().rectangles));
}

// Where each word begins, as another reader finds it.
std::string PlaceOfWord(const SavedFile& file, const std::string& word) {
  // Six characters are cut off, not rounded: 34.0 becomes "34.000" and 134.0 becomes "134.00".
  // Differences smaller than that don't count as a move.
  const auto digits = [](double number) { return std::to_string(number).substr(0, 6); };
  for (const PageOfWords& page : ReadPlacedWords(file.Path())) {
    // The first page with the word, and the first such word on it, decides. A sample should
    // therefore hold the word once.
    const auto found = std::ranges::find(page.words, word, &PlacedWord::text);
    if (found != page.words.end()) return digits(found->left) + ',' + digits(found->top);
  }
  // A text and not an empty result, so a failed comparison says what is missing. Two files that
  // both lack the word compare equal, which is why the test also checks the text itself.
  return "no " + word;
}

TEST(Redact, TakesAWordOutAndLeavesTheOthersWhereTheyAre) {
  // The ways a word can be shown: whole, with spacing and scaling, split within one array or over
  // several operators, by the operators that also start a line or set spacing, with an operator
  // inside an array, turned by the matrix, and in the clipping mode 7. In each, what follows takes
  // its place from the letters before it, so their width has to be made up for once they are gone.
  for (const char* const shown :
       {"(keep secret stay) Tj", "1 Tc 5 Tw 80 Tz [(keep sec) 30 (ret) -900 (stay)] TJ",
        "(keep sec) Tj (ret) Tj ( stay) Tj", "12 TL (keep) Tj (secret) ' ( stay) Tj",
        "12 TL (keep) Tj 3 1 (secret ) \" (stay) Tj", "[(keep ) 0 Tc (secret) -700 (stay)] TJ",
        "0 1 -1 0 90 2 Tm (keep secret stay) Tj", "(keep) Tj 7 Tr ( secret) Tj 0 Tr ( stay) Tj"}) {
    // With a rotation and a crop box that doesn't start at 0 0, the rectangles of a match are no
    // longer in the directions and from the origin of the content, so the way back into content
    // coordinates is tested too.
    for (const char* const turn : {"", "/Rotate 90/CropBox[5 1 200 100]"}) {
      SCOPED_TRACE(shown);
      IqvDocument document = SamplePage{SampleText(10, 50, shown), "", turn}.Open();
      // Saved first, since the redaction changes the document in place and the old position is
      // needed for comparison.
      const SavedFile before(document);
      RedactEach(document, "secret");
      const SavedFile after(document);
      EXPECT_THAT(after.Texts(), ElementsAre("keep stay"));
      EXPECT_THAT(AllThatIsIn(after), Not(HasSubstr("secret")));
      EXPECT_EQ(PlaceOfWord(after, "stay"), PlaceOfWord(before, "stay"));
    }
  }
}

TEST(Redact, LeavesNoCopyOfTheWord) {
  const std::string word = SampleText(10, 50, "(keep secret) Tj");
  // The mark with MCID 0 is what the entries of the structure tree below refer to by /K 0 or /MCID
  // 0.
  const std::string tagged = "/P<</MCID 0>>BDC" + word + "EMC";
  // Left open on purpose: a sample adds the children and closes it all with "]>>>>". The section
  // itself says the word in its title and its alternative text, so these must be cleared as well
  // as those of the paragraph.
  const std::string root = "/StructTreeRoot<</K<</S/Sect/T(secret)/Alt(a secret)/K[";
  // Extra objects are numbered from 10, so 11 0 R is the second one in a sample's list and has to
  // be the form that shows the word.
  const std::string shows_word = "/F 4/Rect[0 0 200 100]/AP<</N 11 0 R>>";
  // The values are content, resources, page keys, catalog keys, extra objects and the content of a
  // second page, in this order. Each sample shows the word and keeps another copy of it or another
  // way to it: replacement text, nested and shared forms, a thumbnail, the structure tree, a soft
  // mask, a pattern, a link, a popup and a reply, a private entry, or a field with its XFA data.
  const SamplePage samples[] = {
      {"/Span<</ActualText(keep secret)/Alt(secret)/E<736563726574>>>BDC" + word + "EMC"},
      {"/Span/Said BDC /Fm Do EMC",
       "/Properties<</Said<</ActualText(keep secret)/E(secret)>>>>/XObject<</Fm 10 0 R>>",
       "",
       "",
       {SampleForm(word)}},
      // Lists of resources that others share.
      {"/Outer Do",
       "/XObject<</Outer 10 0 R/Inner 11 0 R/Other 12 0 R>>",
       "",
       "",
       {SampleForm("/Inner Do /Outer Do", "/Resources 5 0 R"), SampleForm(word, "/Resources 5 0 R"),
        SampleForm("0 0 9 9 re f", "/Resources 5 0 R")},
       "/Other Do"},
      {word, "", "/Thumb 10 0 R", "", {MakeStream("secret", "/Width 6/Height 1")}},
      {tagged, "", "", root + "<</S/P/Pg 3 0 R/ActualText(secret)/E(secret)/K 0>>]>>>>"},
      {"/Fm Do",
       "/XObject<</Fm 10 0 R>>",
       "",
       root + "<</S/P/Alt(secret)/K<</Type/MCR/Pg 3 0 R/MCID 0/Stm 10 0 R>>>>]>>>>",
       {SampleForm(tagged, "/StructParents 0")}},
      {word + "/Masked gs 0 0 200 100 re f",
       "/ExtGState<</Masked<</SMask<</S/Luminosity/G 10 0 R>>>>>>",
       "",
       "",
       {SampleForm("1 g" + word, "/Group<</S/Transparency/CS/DeviceGray>>")}},
      {word + "/Pattern cs /Words scn 45 50 9 3 re f",
       "/Pattern<</Words 10 0 R>>",
       "",
       "",
       {MakeStream(word,
                   "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 200 100]/XStep 200"
                   "/YStep 100/Resources 5 0 R")}},
      {word, "", "/Annots[<</Subtype/Link/Rect[39 46 78 60]/A<</S/URI/URI(mailto:secret)>>>>]"},
      // Much wider than its word.
      {word, "", "/Annots[<</Subtype/Link/Rect[39 46 190 60]/A<</S/URI/URI(mailto:secret)>>>>]"},
      {SampleText(10, 80, "(keep) Tj"),
       "",
       "/Annots[10 0 R 12 0 R 13 0 R]",
       root + "<</Type/OBJR/Pg 3 0 R/Obj 10 0 R>>]>>>>",
       {"<</Subtype/FreeText/Contents(secret)/Popup 12 0 R" + shows_word + ">>", SampleForm(word),
        "<</Subtype/Popup/Parent 10 0 R/Rect[0 0 9 9]>>",
        "<</Subtype/Text/IRT 10 0 R/Rect[0 0 9 9]/Contents(what secret?)>>"}},
      {SampleText(10, 80, "(keep) Tj"),
       "",
       "/Annots[10 0 R]",
       "/Private<</Copy 11 0 R>>",
       {"<</Subtype/Stamp" + shows_word + ">>", SampleForm(word)}},
      {SampleText(10, 80, "(keep) Tj"),
       "",
       "/Annots[10 0 R 13 0 R]/AA<</C<</S/ResetForm/Fields[12 0 R]>>>>",
       "/AcroForm<</Fields[12 0 R]/XFA 14 0 R>>",
       {"<</Subtype/Widget/Parent 12 0 R" + shows_word + ">>", SampleForm(word),
        "<</FT/Tx/T(name)/V(keep secret)/DV(secret)/Kids[10 0 R 13 0 R]>>",
        "<</Subtype/Widget/Parent 12 0 R/F 2/Rect[0 0 9 9]/AP<</N 11 0 R>>>>",
        MakeStream("<name>secret</name>")}}};
  for (const SamplePage& sample : samples) {
    SCOPED_TRACE(sample.content + sample.page_keys);
    IqvDocument document = sample.Open();
    RedactEach(document, "secret");
    const SavedFile saved(document);
    EXPECT_THAT(AllThatIsIn(saved), Not(HasSubstr("secret")));
    // Without this, a redaction that empties the whole page would pass.
    EXPECT_THAT(saved.Texts().at(0), HasSubstr("keep"));
  }
}

// One form is drawn twice on the first page and once on the second. Just the placement that was
// hit may change, so it needs content of its own, while the other two go on using the old form.
TEST(Redact, LeavesAFormToOtherPlaces) {
  IqvDocument document = SamplePage{.content = "/Fm Do 1 0 0 1 0 -30 cm /Fm Do",
                                    .resources = "/XObject<</Fm 10 0 R>>",
                                    .objects = {SampleForm(SampleText(10, 50, "(a word) Tj"))},
                                    .second_content = "/Fm Do"}
                             .Open();
  // There are 20 units to a point, counted from the top left. The letters are 6 points wide, so
  // "word" runs from 22 to 46 points, or 440 to 920, with its baseline at 1000. The second
  // placement has its baseline at 1600, below the rectangle.
  ASSERT_TRUE(document.Redact(420, 800, 1000, 1100));
  EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("a a word", "a word"));
}

TEST(Redact, LeavesAnAppearanceToOtherPages) {
  // The second page uses the stamp's appearance either by drawing the same form in its content or
  // through a copy of the stamp, made by the library itself. Both must outlive the redaction of
  // the first page.
  for (const bool is_copied : {false, true}) {
    IqvDocument document =
        SamplePage{.content = "",
                   .resources = "/XObject<</Fm 10 0 R>>",
                   .page_keys = "/Annots[<</Subtype/Stamp/F 4/Rect[0 0 200 100]/AP<</N 10 0 R>>>>]",
                   .objects = {SampleForm(SampleText(10, 50, "(word) Tj"))},
                   .second_content = is_copied ? "q Q" : "/Fm Do"}
            .Open();
    if (is_copied) {
      ASSERT_TRUE(document.GetPage(2).CreateObjectCopy(document.GetPage(1).Objects().at(0)));
    }
    // The page is 200 by 100 points, at 20 units each, so this is all of it.
    ASSERT_TRUE(document.Redact(0, 0, 4000, 2000));
    EXPECT_THAT(SavedFile(document).Texts(), ElementsAre("", "word")) << is_copied;
  }
}

// A saved file can carry more than its pages, such as data for later editing. Whatever the option
// keeps, opening the file again must not bring the word back.
TEST(Redact, IsForGoodWithEverySaveOption) {
  using enum IqvFileSaveOption;
  for (const auto option : {qvFileSaveAll, qvFileSaveDesign, qvFileSaveView, qvFileSavePDF14}) {
    IqvDocument made;
    made.InitBlank();
    AddText(made.GetPage(1), "keep secret", {1000, 1000, 5000, 1500});
    AddBox(made.GetPage(1), {1000, 2000, 5000, 2500}, IqvColor(255, 255, 0))
        .Attribute("Text")
        .SetValue("secret too");
    // Saving and opening again gives objects that come from a file. The text added afterwards was
    // never saved, so the redaction meets both kinds in one document.
    std::stringstream designed;
    ASSERT_TRUE(made.Save(designed, qvFileSaveAll));
    IqvDocument document;
    ASSERT_TRUE(document.Open(designed));
    AddText(document.GetPage(1), "new secret", {1000, 3000, 5000, 3500});
    RedactEach(document, "secret");
    // Steps to undo or redo would hold the page as it was with the word, so none may remain after
    // a redaction.
    EXPECT_EQ(document.UndoLevels() + document.RedoLevels(), 0);

    std::stringstream saved;
    ASSERT_TRUE(document.Save(saved, option));
    IqvDocument again;
    ASSERT_TRUE(again.Open(saved));
    EXPECT_EQ(again.GetPageText(1), "keep\ntoo\nnew\n");
    EXPECT_FALSE(FindText(again.GetPage(1), "secret"));
  }
}

TEST(Redact, OverwritesThePixelsOfOnePlacement) {
  // Each is 8 by 2 pixels, and dark.
  const std::string size = "/Subtype/Image/Width 8/Height 2/Filter/ASCIIHexDecode";
  const std::string gray = size + "/ColorSpace/DeviceGray/BitsPerComponent 8";
  // 32 hexadecimal digits are 16 bytes of 0x22, one for each of the 8 by 2 pixels.
  const std::string dark(32, '2');
  // White has another value in each case. With /Decode[1 0] the stored 0xDD stands for 0x22, and
  // white is 0. In the stencil a 0 bit paints, so clearing means setting bits. The palette has
  // white at index 1. In CMYK white is no ink at all. The inline image has no object, so "null"
  // merely fills number 10, which the resources name.
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"/Im Do", {MakeStream(dark, gray)}},
      {"/Im Do", {MakeStream(std::string(32, 'D'), gray + "/Decode[1 0]")}},
      {"/Im Do", {MakeStream("0000", size + "/ImageMask true")}},
      {"/Im Do",
       {MakeStream("00000000", size + "/ColorSpace[/Indexed/DeviceRGB 2<102030FFFFFF000000>]"
                                      "/BitsPerComponent 2")}},
      {"/Im Do",
       {MakeStream(std::string(64, 'C'), size + "/ColorSpace/DeviceCMYK/BitsPerComponent 4")}},
      {"/Im Do",
       {MakeStream(dark, gray + "/SMask 11 0 R"), MakeStream(std::string(32, 'E'), gray)}},
      {"BI /W 8 /H 2 /CS /G /BPC 8 /F /AHx ID " + dark + "> EI", {"null"}}};
  for (const auto& [shown, objects] : cases) {
    SCOPED_TRACE(objects[0]);
    // The same image is drawn in the top 40 points and again in the bottom 40. Overwriting the
    // shared pixels would show up in the lower one too.
    IqvDocument document =
        SamplePage{"q 160 0 0 40 0 60 cm " + shown + " Q 160 0 0 40 0 0 cm " + shown,
                   "/XObject<</Im 10 0 R>>", "", "", objects}
            .Open();
    const Picture before = SavedFile(document).Show(Reader::Mu);
    // Each pixel is 20 points or 400 units wide and high, so 800 to 1600 by 0 to 400 covers pixels
    // 2 and 3 of the upper row exactly. No colour is given, so that a painted rectangle can't hide
    // pixels left as they were.
    ASSERT_TRUE(document.Redact(800, 0, 1600, 400, qvRedactOptionAllObjects, IqvNoColor));
    const SavedFile saved(document);
    const Picture after = saved.Show(Reader::Mu);
    // Exact equality tells both that the whole rectangle changed and that nothing outside it did,
    // the second placement included.
    EXPECT_EQ(after.Difference(before), (IqvRectangle{800, 0, 1600, 400}));
    EXPECT_EQ(after.ColorAt(1200, 200), IqvColor(255, 255, 255));
    // Only the case with a soft mask has two objects. Its row begins EE EE, then FF FF for the two
    // pixels overwritten, then EE again: the mask is made opaque there, so it doesn't keep the
    // outline of what was removed.
    if (objects.size() > 1) {
      EXPECT_THAT(AllThatIsIn(saved), HasSubstr("\xEE\xEE\xFF\xFF\xEE"));
    }
  }
}

TEST(Redact, TakesWhatItsOptionsSay) {
  // The rectangle used below spans 10 to 95 points across. The red square ends at 29 and lies
  // inside, the green bar runs from 40 to 190 and crosses the edge, and "outside" begins at 98,
  // just past it, though it shares a string with "half".
  const SamplePage sample{
      .content = "1 0 0 rg 20 70 9 9 re f 0 1 0 rg 40 70 150 9 re f 0 g" +
                 SampleText(20, 50, "(inside) Tj 48 0 Td (half outside) Tj"),
      .page_keys = "/Annots[10 0 R]",
      .catalog_keys = "/AcroForm<</Fields[10 0 R]>>",
      .objects = {"<</Subtype/Widget/FT/Tx/T(name)/V(value)/DA(/F 10 Tf)/F 4/Rect[20 20 80 35]>>"}};
  // What is left after a redaction with these options: the text of the page, with the value of the
  // field as a line of its own, and whether the red and the green path are still drawn.
  struct Case {
    IqvRedactOptions options;
    const char* text;
    bool keeps_inner_path, keeps_crossing_path;
  };
  // Intersecting takes an object whole as soon as it is touched, which is why "outside" goes as
  // well. Combined with JustText it does so for text alone, and paths and the field stay.
  for (const Case& c : std::initializer_list<Case>{
           {qvRedactOptionAllObjects, "outside\n", false, true},
           {qvRedactOptionIntersecting, "", false, false},
           {qvRedactOptionDefault, "outside\n", true, true},
           {qvRedactOptionJustText, "outside\nvalue\n", true, true},
           {qvRedactOptionJustText | qvRedactOptionIntersecting, "value\n", true, true},
           {qvRedactOptionJustFields, "inside half outside\n", true, true}}) {
    SCOPED_TRACE(static_cast<int>(c.options));
    IqvDocument document = sample.Open();
    // No colour again, as paint would cover the paths whose colours are checked next.
    ASSERT_TRUE(document.Redact(200, 200, 1900, 1800, c.options, IqvNoColor));
    EXPECT_EQ(document.GetPageText(1), c.text);
    const Picture picture = SavedFile(document).Show(Reader::Poppler);
    EXPECT_EQ(picture.ColorAt(500, 500) == IqvColor(255, 0, 0), c.keeps_inner_path);
    // This point lies inside the rectangle: a path that merely crosses the edge is kept whole and
    // not cut at it.
    EXPECT_EQ(picture.ColorAt(1500, 500) == IqvColor(0, 255, 0), c.keeps_crossing_path);
  }
}

// The paint lies on top whatever the content leaves open, and a clip of text goes on clipping.
TEST(Redact, PaintsItsRectangleAndNothingElse) {
  // The first content ends with an open state, a doubled scale, a clip of one unit, open marked
  // content, an open text object and two operands without an operator. Paint simply added after it
  // would be scaled, clipped or misread. In the second, the fill shows only through the letter x;
  // if the clip went away with the letter, it would cover the page.
  for (const std::string& content : {std::string("Q q 2 0 0 2 0 0 cm 0 0 1 1 re W n /P BMC BT 1 2"),
                                     SampleText(20, 50, "7 Tr (x) Tj") + "0 0 200 100 re f"}) {
    IqvDocument document = SamplePage{content}.Open();
    // The corners are given in the wrong order, right before left and bottom before top. The
    // expected rectangle below has them sorted.
    ASSERT_TRUE(
        document.Redact(1000, 1100, 300, 800, qvRedactOptionAllObjects, IqvColor(0, 0, 255)));
    IqvDocument blank = SamplePage{}.Open();
    const Picture picture = SavedFile(document).Show(Reader::Mu);
    EXPECT_EQ(picture.Difference(SavedFile(blank).Show(Reader::Mu)),
              (IqvRectangle{300, 800, 1000, 1100}));
    EXPECT_EQ(picture.ColorAt(600, 900), IqvColor(0, 0, 255));
  }
}

// A page that can't be read in full might hold the word in the unread part, so the redaction is
// refused as a whole rather than done in part.
TEST(Redact, ChangesNothingWhereItCannotBeDone) {
  const std::string word = SampleText(10, 50, "(secret) Tj");
  const std::string unknown = "/Filter/Unheard";
  // What can't be read is, in turn, a second content stream, a form with an unknown filter, a
  // damaged form, and an image whose data is no JPEG. The word itself is readable in each, so a
  // partial redaction would be noticed.
  const SamplePage samples[] = {
      {word, "", "/Contents[4 0 R 10 0 R]", "", {MakeStream("x", unknown)}},
      {word + "/Fm Do", "/XObject<</Fm 10 0 R>>", "", "", {SampleForm("x", unknown)}},
      {word + "/Fm Do", "/XObject<</Fm 10 0 R>>", "", "", {DamagedForm(word)}},
      {word + "200 0 0 100 0 0 cm /Im Do",
       "/XObject<</Im 10 0 R>>",
       "",
       "",
       {MakeStream("x", "/Subtype/Image/Width 99/Height 99/Filter/DCTDecode")}}};
  for (const SamplePage& sample : samples) {
    IqvDocument document = sample.Open();
    // An edit before the attempt gives a step to undo. Success clears these steps, as the test of
    // the save options shows, so finding one afterwards proves that the failure left the history
    // alone.
    AddText(document.GetPage(1), "more", {0, 0, 2000, 400});
    const std::string before = document.GetPageText(1);
    EXPECT_FALSE(document.Redact(100, 700, 1500, 1200));
    EXPECT_EQ(document.GetPageText(1), before);
    EXPECT_GT(document.UndoLevels(), 0);
  }

  IqvDocument document = SamplePage{word}.Open();
  document.Encrypt256("owner", "user", IqvPermissions::qvPermissionsAll);
  std::stringstream locked;
  // The document is opened with the user password, not the owner's. The redaction is refused even
  // though all permissions were granted.
  ASSERT_TRUE(document.Save(locked) && document.Open(locked, "user"));
  EXPECT_FALSE(document.Redact(100, 700, 1500, 1200));
}

// The counterpart of the refusal above: RedactDamagedPage succeeds on such pages by dropping what
// can't be read along with what the rectangle covers.
TEST(Redact, LeavesOutWhatNobodyCanRead) {
  const std::string word = SampleText(10, 50, "(secret) Tj");
  const std::string unknown = "/Filter/Unheard";
  const SamplePage samples[] = {
      {word, "", "/Contents[4 0 R 10 0 R]", "", {MakeStream("unread", unknown)}},
      {word + "/Fm Do", "/XObject<</Fm 10 0 R>>", "", "", {SampleForm("unread", unknown)}},
      {word + "/Fm Do", "/XObject<</Fm 10 0 R>>", "", "", {DamagedForm(word)}},
      {word,
       "",
       "/Annots[<</Subtype/Stamp/F 4/Rect[0 0 200 100]/AP<</N 10 0 R>>>>]",
       "",
       {DamagedForm(word)}},
      {word + "200 0 0 100 0 0 cm /Im Do",
       "/XObject<</Im 10 0 R>>",
       "",
       "",
       {MakeStream("unread", "/Subtype/Image/Width 99/Height 99/Filter/DCTDecode")}}};
  for (const SamplePage& sample : samples) {
    SCOPED_TRACE(sample.objects[0]);
    IqvDocument document = sample.Open();
    // It lies at the top, from 0 to 400, while the rectangle starts at 700. It has to stay
    // although content of the same page is thrown away.
    AddText(document.GetPage(1), "more", {0, 0, 2000, 400});
    const IqvRectangle rectangles[] = {{100, 700, 1500, 1200}};
    ASSERT_TRUE(document.RedactDamagedPage(rectangles));
    const SavedFile saved(document);
    EXPECT_THAT(saved.Texts(), ElementsAre("more"));
    // "unread" marks the undecodable streams themselves, which must not be left in the file as
    // objects that nothing uses.
    EXPECT_THAT(AllThatIsIn(saved), Not(testing::AnyOf(HasSubstr("secret"), HasSubstr("unread"))));
  }
}

TEST(Redact, TakesWhatNobodySeesWithoutATrace) {
  const std::string shown = SampleText(10, 50, "(shown text) Tj");
  const std::string layer = "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>";
  // Hidden by a font size of 0, a matrix of zeros, a horizontal scale of 0 or a layer that is off.
  // In the fourth, the spacing of 2 still moves the text on at size 0: 8 letters make 16 points,
  // so "more" would shift if that advance were lost with the word.
  for (const char* const hidden :
       {"/F 0 Tf [(keep sec) 30 (ret)] TJ", "/F 0 Tf (keep sec) Tj (ret) Tj",
        "0 0 0 0 10 50 Tm (keep secret) Tj", "/F 0 Tf 2 Tc (a secret) Tj 0 Tc /F 10 Tf (more) Tj",
        "0 Tz (keep secret) Tj", "/OC/Off BDC (secret) Tj EMC"}) {
    SCOPED_TRACE(hidden);
    // The hidden text starts at the same point as the shown one, so a rectangle alone can't tell
    // them apart. Taking all that lies in it would also take shown letters.
    IqvDocument document = SamplePage{shown + SampleText(10, 50, hidden),
                                      "/Properties<</Off 10 0 R>>",
                                      "",
                                      layer,
                                      {"<</Type/OCG/Name(layer)>>"}}
                               .Open();
    const Picture before = SavedFile(document).Show(Reader::Poppler);
    const auto found = document.FindAll("secret", true);
    ASSERT_EQ(found.size(), 1);
    EXPECT_TRUE(found[0].is_hidden);
    ASSERT_TRUE(document.RedactHiddenText(found[0].rectangles));
    const SavedFile saved(document);
    EXPECT_THAT(saved.Texts(), ElementsAre(HasSubstr("shown text")));
    EXPECT_THAT(AllThatIsIn(saved), Not(HasSubstr("secret")));
    // An empty rectangle means no visible change at all: neither paint where the word was nor a
    // shift in the text after it.
    EXPECT_EQ(saved.Show(Reader::Poppler).Difference(before), IqvRectangle());
  }
  // A shown word isn't hidden by one in a layer above it.
  const auto both = SamplePage{shown + "/OC/Off BDC" + shown + "EMC",
                               "/Properties<</Off 10 0 R>>",
                               "",
                               layer,
                               {"<</Type/OCG/Name(layer)>>"}}
                        .Open()
                        .FindAll("shown", true);
  // The shown and the hidden copy lie at the same place and count as one match, and the shown one
  // decides.
  ASSERT_EQ(both.size(), 1);
  EXPECT_FALSE(both[0].is_hidden);
}

TEST(Redact, LeavesTheLinesBesideAWord) {
  // One upright box around the word would also hit its neighbours. On the slanted lines, 36 points
  // of "secret" rise by 36 times .6, or 21.6 points, while lines are 12 apart. In the last, the
  // large "s" has its baseline 12 points below "ecret" and level with "last line", which starts
  // right after it.
  for (const char* const shown :
       {"12 TL .8 .6 -.6 .8 30 40 Tm (first line) ' (the secret) ' (last line) '",
        "12 TL -1 0 0 1 150 40 Tm (first line) ' (the secret) ' (last line) '",
        "(first line) Tj 0 -40 Td (the) Tj 24 -9 Td /F 30 Tf (s) Tj /F 10 Tf 18 12 Td (ecret) Tj "
        "0 -12 Td (last line) Tj"}) {
    IqvDocument document = SamplePage{SampleText(0, 80, shown)}.Open();
    const auto found = document.FindAll("secret", true);
    ASSERT_EQ(found.size(), 1);
    // A match gives several rectangles, and they have to be passed on together, not joined into
    // one.
    ASSERT_TRUE(document.Redact(found[0].rectangles));
    EXPECT_EQ(document.GetPageText(1), "first line\nthe\nlast line\n");
  }
}

TEST(Redact, WhatItLeavesCanBeFound) {
  const std::string inner = SamplePage{SampleText(10, 50, "(Ada Lane within) Tj")}.Bytes();
  // Each place says the name in another way: parted by a hyphen and a line end, running from the
  // last words of one page over a footer and a header to the next, in other capitals, with two
  // spaces, in a file name, and inside an attached PDF that has to be opened in turn.
  const SamplePage sample{
      .content = SampleText(10, 90, "(dear Ada La-) Tj 0 -12 Td (ne) Tj") +
                 SampleText(10, 30, "(signed by Ada) Tj") + SampleText(90, 5, "(page 1) Tj"),
      .resources = "/Properties<</Off 10 0 R>>",
      .page_keys = "/Annots[11 0 R 12 0 R]",
      .catalog_keys =
          "/Outlines<</First 13 0 R/Last 13 0 R>>/AcroForm<</Fields[12 0 R]>>"
          "/Names<</EmbeddedFiles<</Names[(a)14 0 R(b)15 0 R]>>>>/Metadata 18 0 R"
          "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>",
      .objects = {"<</Type/OCG/Name(layer)>>",
                  "<</Type/Annot/Subtype/Text/Rect[9 9 20 20]/Contents(ask ADA LANE)>>",
                  "<</Type/Annot/Subtype/Widget/FT/Tx/T(ada lane)/F 2/Rect[50 9 60 20]>>",
                  "<</Title(About Ada  Lane)/Dest[3 0 R/Fit]>>",
                  "<</Type/Filespec/F(Ada Lane.txt)/EF<</F 16 0 R>>>>",
                  "<</Type/Filespec/F(b.pdf)/EF<</F 17 0 R>>>>",
                  MakeStream("of ada lane", "/Type/EmbeddedFile"),
                  MakeStream(inner, "/Type/EmbeddedFile"),
                  MakeStream("<x>Ada Lane</x>", "/Type/Metadata/Subtype/XML")},
      .second_content = SampleText(10, 90, "(head) Tj 0 -12 Td (Lane, of London) Tj") +
                        "/OC/Off BDC" + SampleText(500, 9, "(hidden ada lane) Tj") + "EMC"};
  IqvDocument document = sample.Open();
  document.Attribute("Title").SetValue("To Ada Lane");
  std::vector<std::string> found;
  // Page 0 stands for places that belong to the document and not to a page, and an empty place
  // means the text of the page itself.
  for (const auto& [page, place, text, has_same_capitals] : document.FindEverywhere("Ada Lane"))
    found.push_back(std::to_string(page) + "|" + place + "|" + text);
  // The order of the results is left open. Page text comes with a few words around it, and runs of
  // spaces come out as one, as in the bookmark.
  EXPECT_THAT(
      found, testing::UnorderedElementsAre(
                 "1||dear Ada La- ne signed by Ada page", "1|perhaps across its end|Ada Lane",
                 "2||of London hidden ada lane", "0|title|To Ada Lane", "0|bookmark|About Ada Lane",
                 "0|form field|ada lane", "0|attachment|Ada Lane.txt", "0|attachment|of ada lane",
                 "0|attachment|Ada Lane within", "0|metadata|Ada Lane", "1|note|ask ADA LANE"));
  EXPECT_TRUE(document.FindEverywhere("Ada Lance").empty());
  // A search for nothing but a space finds nothing, rather than every gap between words.
  EXPECT_TRUE(document.FindEverywhere(" ").empty());
}

TEST(Redact, WhatNoPageShowsCanBeFoundToo) {
  // The file is called "a", so a result can come only from its content.
  const std::string attached =
      "/Names<</EmbeddedFiles<</Names[(a)<</Type/Filespec/F(a)/EF<</F 10 0 R>>>>]>>>>";
  // One pixel stretched over the whole page, as a scan would be. It can't be searched, so it is
  // reported as a place that may say the word.
  const std::string picture = "q 200 0 0 100 0 0 cm BI /W 1 /H 1 /CS /G /BPC 8 ID x EI Q";
  const std::string button = "<</Subtype/Widget/FT/Btn/T(one)/Rect[0 0 9 9]/AS/Off/AP<</N<<";
  // Some say the word in disguise: S%65cret in a link, letters parted by markup or by an array,
  // UTF-16 in hexadecimal, or a character map that turns one code into all of it. Others lie where
  // no page leads, such as unused forms, templates and appearances for another state. The pictures
  // and the last attachment don't say it at all, but can't be read and so count as found.
  const SamplePage samples[] = {
      {"", "", "", "/Dests<</Secret[3 0 R/Fit]>>"},
      {picture},
      {picture + SampleText(100, 3, "(page 1) Tj")},
      {"", "", "/Annots[<</Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(http://x/S%65cret)>>>>]"},
      {"", "", "/Annots[<</Subtype/Text/Rect[0 0 9 9]/RC(<p>Sec<b>ret</b></p>)>>]"},
      {"", "", "/Annots[10 0 R]", "", {button + "/Off 11 0 R/Secret 11 0 R>>>>>>", SampleForm("")}},
      {"",
       "",
       "/Annots[10 0 R]",
       "",
       {button + "/Off 11 0 R/On 12 0 R>>>>>>", SampleForm(""),
        SampleForm(SampleText(0, 0, "(Secret) Tj"))}},
      {"", "/XObject<</Fm 10 0 R>>", "", "", {SampleForm(SampleText(0, 0, "[(Sec) 9 (ret)] TJ"))}},
      {"/Pattern cs /P scn 0 0 9 9 re f",
       "/Pattern<</P 10 0 R>>",
       "",
       "",
       {MakeStream(SampleText(0, 0, "(Secret) Tj"),
                   "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9")}},
      {"0 g % Secret\n"},
      {"/Secret BMC EMC"},
      {"/Figure<</Alt<FEFF005300650063007200650074>>>BDC EMC"},
      {"",
       "",
       "",
       "/Names<</Templates<</Names[(a)10 0 R]>>>>",
       {"<</Type/Template/MediaBox[0 0 99 99]/Resources 5 0 R/Contents 11 0 R>>",
        MakeStream(SampleText(0, 0, "[(Sec) 9 (ret)] TJ"))}},
      // Another page, which only a field leads to.
      {"",
       "",
       "/Annots[10 0 R]",
       "",
       {"<</Subtype/Widget/Parent 11 0 R/Rect[0 0 9 9]>>", "<</FT/Tx/T(a)/Kids[10 0 R 12 0 R]>>",
        "<</Subtype/Widget/Parent 11 0 R/Rect[0 0 9 9]/P 13 0 R>>",
        "<</Type/Page/MediaBox[0 0 99 99]/Resources 5 0 R/Contents 14 0 R>>",
        MakeStream(SampleText(0, 0, "[(Sec) 9 (ret)] TJ"))}},
      {"", "/ColorSpace<</CS[/Separation/Secret/DeviceGray 10 0 R]>>", "", "", {"<<>>"}},
      {"",
       "",
       "",
       "",
       {"<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>",
        MakeStream("1 beginbfchar <41> <005300650063007200650074> endbfchar")},
       "",
       "/A 10 0 R"},
      {"",
       "",
       "",
       "",
       {"<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[1 0 0 1 0 0]/CharProcs<</a 11 0 R"
        ">>/Resources 5 0 R>>",
        MakeStream("9 0 d0 " + SampleText(0, 0, "(Secret) Tj"))},
       "",
       "/A 10 0 R"},
      {"", "", "", attached, {MakeStream("M\xFCller's Secret", "/Type/EmbeddedFile")}},
      {"", "", "", attached, {MakeStream("{\\rtf1 Sec{\\b ret}}", "/Type/EmbeddedFile")}},
      {"", "", "", attached, {MakeStream(std::string("\0\1", 2), "/Type/EmbeddedFile")}}};
  for (const SamplePage& sample : samples) {
    const auto found = sample.Open().FindEverywhere("Secret");
    ASSERT_FALSE(found.empty()) << sample.content + sample.resources + sample.page_keys +
                                       sample.catalog_keys;
    // This holds as well for places that are reported just because they can't be read, so a caller
    // who looks for exact capitals doesn't pass over them.
    EXPECT_TRUE(found[0].has_same_capitals);
  }
  const std::string marked_up = "<p>M&uuml;<![CDATA[l]]><!-- > -->l&#x0065;r</p>";
  const SamplePage page{.catalog_keys = attached,
                        .objects = {MakeStream(marked_up, "/Type/EmbeddedFile")}};
  EXPECT_FALSE(page.Open().FindEverywhere("M\u00FCller").empty());
  // Forms in forms are not read to the end, which may say it.
  SamplePage nested{.resources = "/XObject<</Fm 10 0 R>>"};
  // Objects 10 to 58 each draw the next one through resources of their own, and 59 is empty, which
  // makes a chain of 50 forms.
  for (int next = 11; next < 60; ++next)
    nested.objects.push_back(
        SampleForm("/Fm Do", "/Resources<</XObject<</Fm " + MakeReference(next) + ">>>>"));
  nested.objects.push_back(SampleForm(""));
  EXPECT_FALSE(nested.Open().FindEverywhere("Secret").empty());
  // The same picture with real text in the middle of the page isn't taken for a scan, unlike the
  // one above with just a page number at its foot.
  const SamplePage slide{picture + SampleText(50, 50, "(on a picture) Tj")};
  EXPECT_TRUE(slide.Open().FindEverywhere("Secret").empty());
  const SamplePage form{
      .page_keys =
          "/Annots[<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]/AA<</F<</S/JavaScript/JS("
          "AFNumber_Format\\(2, 0\\))>>>>>>]"};
  // The name of the standard formatting function in a field's script isn't something the document
  // says, so a part of it doesn't count as a match.
  EXPECT_TRUE(form.Open().FindEverywhere("Number").empty());
}

TEST(Redact, TakesTheNotesOfPhotosThatSayIt) {
  // The length counts its own two bytes but not the marker, so "A harbour" with 9 bytes gets 11.
  // The high byte is fixed at 0, so the content may have at most 253 bytes.
  const auto segment = [](char marker, const std::string& content) {
    return std::string("\xFF") + marker + '\0' + static_cast<char>(content.size() + 2) + content;
  };
  std::string wide;
  // A zero after each letter makes this UTF-16 with the low byte first, in which the word never
  // stands as plain bytes.
  for (const char letter : std::string("by Secret"))
    wide += {letter, '\0'};
  const std::string pixels = segment('\xDA', "scan") + "pixels\xFF\xD9";
  const std::string title = segment('\xFE', "A harbour");
  // The word in UTF-16, in a binary record with a length before it, in XML with &#101; for its e,
  // and after bytes that aren't valid UTF-8. The second needs its size of 11 spelled out because
  // it holds a zero, and it has a small s, so the search must ignore capitals.
  for (const std::string& note :
       {"Exif" + std::string(2, '\0') + wide, std::string("\x1C\2P\0\6secret", 11),
        std::string("<x xmlns='a' by='Secr&#101;t'/>"), std::string("\xFC\x80 Secret")}) {
    const std::string photo = "\xFF\xD8" + segment('\xE1', note) + title + pixels;
    const std::string keys = "/Subtype/Image/Width 9/Height 9/Filter/DCTDecode";
    IqvDocument document = SamplePage{
        .resources = "/XObject<</Im 10 0 R>>",
        .objects = {MakeStream(
            photo, keys)}}.Open();
    const auto found = document.FindEverywhere("Secret");
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].place, "notes in a picture");
    EXPECT_EQ(document.RedactPictureNotes("Secret"), 1);
    EXPECT_TRUE(document.FindEverywhere("Secret").empty());
    std::stringstream saved;
    ASSERT_TRUE(document.Save(saved));
    // The note goes as a whole segment, and the title and the pixels follow the start marker byte
    // for byte, so the picture wasn't encoded again.
    EXPECT_THAT(saved.str(), HasSubstr("\xFF\xD8" + title + pixels));
  }
  // In the content itself they are only named.
  const std::string photo = "\xFF\xD8" + segment('\xFE', "Secret") + pixels;
  EXPECT_FALSE(SamplePage{"BI /W 9 /H 9 /F /DCT ID " + photo + " EI"}
                   .Open()
                   .FindEverywhere("Secret")
                   .empty());
}

TEST(Redact, IsACommandLikeFind) {
  const TemporaryFolder folder;
  const auto run = [&](const std::string& words) {
    return RunCommand("cd " + ShellQuote(folder.Path()) + " && " + ShellQuote(FOLVANE_PROGRAM) +
                      " " + words);
  };
  SamplePage sample{.content = SampleText(10, 50, "(a secret) Tj"),
                    .second_content = SampleText(10, 50, "(secret Secret) Tj")};
  WriteFileBytes(folder / "in.pdf", sample.Bytes());
  // Page, left, top, right and bottom. "secret" starts two letters after 10 points, at 22 or 440
  // units, and ends at 58 or 1160, each widened by one unit. The "Secret" on page 2 isn't listed,
  // as this command minds capitals.
  EXPECT_EQ(run("find in.pdf secret").output, "1 439 829 1161 1051\n2 199 829 921 1051\n");
  const CommandResult done = run("redact in.pdf out.pdf secret");
  EXPECT_EQ(done.status, 0);  // other capitals are another word
  // The word in other capitals is left in place but reported, so that the user can decide to run
  // the command for it too.
  EXPECT_EQ(done.output,
            "2 places blacked out\nfolvane: out.pdf: still says it: page 2: \"Secret\"\n");
  EXPECT_EQ(run("text out.pdf").output, "a\n\fSecret\n\f");
  for (const char* text : {"secrets", "''", "' '"}) {
    EXPECT_EQ(run(std::string("redact in.pdf none.pdf ") + text).status, 1) << text;
    // When there is nothing to redact, no file may be written that could be taken for a redacted
    // one.
    EXPECT_FALSE(std::filesystem::exists(folder / "none.pdf"));
  }

  // What the end of a page parts, and what a layer hides.
  const SamplePage parted{.content = SampleText(10, 50, "(signed by our Ada) Tj"),
                          .resources = "/Properties<</Off 10 0 R>>",
                          .catalog_keys = "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>",
                          .objects = {"<</Type/OCG/Name(layer)>>"},
                          .second_content = SampleText(10, 90, "(Lane in May) Tj") + "/OC/Off BDC" +
                                            SampleText(10, 20, "(Ada Lane) Tj") + "EMC"};
  WriteFileBytes(folder / "parted.pdf", parted.Bytes());
  const CommandResult both = run("redact parted.pdf none_left.pdf 'Ada Lane'");
  EXPECT_EQ(both.output, "2 places blacked out, 1 removed that nobody sees\n");
  EXPECT_EQ(both.status, 0);
  EXPECT_EQ(run("text none_left.pdf").output, "signed by our\n\fin May\n\f");

  // What it can't take out.
  const SamplePage titled{.content = SampleText(10, 50, "(a secret) Tj"),
                          .catalog_keys = "/Outlines<</First 10 0 R/Last 10 0 R>>",
                          .objects = {"<</Title(the secret)/Dest[3 0 R/Fit]>>"}};
  WriteFileBytes(folder / "titled.pdf", titled.Bytes());
  const CommandResult named = run("redact titled.pdf named.pdf secret");
  // The same words, left in a bookmark, make the command fail, unlike the word in other capitals
  // above.
  EXPECT_EQ(named.status, 1);
  EXPECT_THAT(named.output, HasSubstr("still says it: bookmark: \"the secret\""));

  // The page now has a second content stream, object 10, which the loop fills with something
  // unreadable: first an unknown filter, then a string that breaks off before its closing
  // parenthesis.
  sample.page_keys = "/Contents[4 0 R 10 0 R]";
  for (const std::string& damaged :
       {MakeStream("x", "/Filter/Unheard"), MakeStream("BT /F 9 Tf (a secret that was cut off")}) {
    sample.objects = {damaged};
    WriteFileBytes(folder / "in.pdf", sample.Bytes());
    const CommandResult partly = run("redact in.pdf partly.pdf secret");
    EXPECT_EQ(partly.status, 1);
    EXPECT_THAT(partly.output, HasSubstr("page 1: some content can't be read"));
    // The file is written in spite of the failed status: the first page has lost the word and its
    // unreadable part, and the second is treated as before.
    EXPECT_EQ(run("text partly.pdf").output, "a\n\fSecret\n\f");
  }
}

}  // namespace
