// Labels of a form that somebody makes longer: what stands in a row moves with it, or nothing does.
#include "tests/managed/sample_page.h"

namespace {

// The text goes into a PDF string as it is. A caller has to escape parentheses, as "7\\)" does
// below.
std::string Word(int x, int y, const std::string& text) {
  return SampleText(x, y, '(' + text + ") Tj");
}

// A page with one field after the other, whose names are their numbers.
struct Form {
  std::string content;
  std::vector<std::string> fields = {};  // where they stand
  std::string over = "";                 // drawn by a form over the page
  std::string kind = "/FT/Tx";           // of the fields

  // Object 10 is the form that the page draws last, over its own content, and object 11 is the
  // appearance that all fields share. The fields follow from 12 on.
  IqvDocument Open() const {
    SamplePage page{.content = content + " /X Do",
                    .resources = "/XObject<</X 10 0 R>>",
                    .objects = {SampleForm(over, "/Resources<</Font<</F 6 0 R>>>>"),
                                MakeStream("0 0 9 9 re f", "/Subtype/Form/BBox[0 0 60 16]")}};
    std::string all;
    for (const std::string& place : fields) {
      // Two objects are there before the first field, so the name is "f1" for size 2, "f2" for
      // size 3 and so on.
      page.objects.push_back("<</Subtype/Widget" + kind + "/F 4/AP<</N 11 0 R>>/T(f" +
                             std::to_string(page.objects.size() - 1) +
                             ")/V(was)/DA(/F 8 Tf)/Rect[" + place + "]>>");
      // Runs after the field was added: with three objects the reference is to 9 + 3 = 12, the
      // first field. The same list then serves as the page's annotations and as the fields of the
      // form.
      all += MakeReference(9 + page.objects.size());
    }
    page.page_keys = "/Annots[" + all + "]";
    page.catalog_keys = "/AcroForm<</Fields[" + all + "]/DR<</Font<</F 6 0 R>>>>>>";
    return page.Open();
  }
};

// By its words, or by the name of its field.
IqvObject Find(const IqvDocument& document, const std::string& what) {
  // Words come first, so a text that reads like the name of a field hides that field. After a
  // change a text has to be looked for by its new words.
  for (const IqvObject& object : document.GetPage(1).Objects()) {
    if (object.Type() == qvObjectTypeText && object.Attribute("Text").Value().ToString() == what)
      return object;
  }
  return document.ObjectByName(what);
}

}  // namespace

TEST(LongLabels, MoveWholeRowsOrNothing) {
  const std::string labels = Word(10, 80, "born") + Word(10, 62, "sex") + Word(10, 44, "city");
  const std::vector<std::string> fields = {"60 76 120 92", "60 58 120 74", "60 42 120 54"};
  const struct {
    const char* name;
    Form form;
    // What is in "moved" has to go down by one and the same distance, and what is in "kept" has to
    // stay. An empty "moved" means that nothing may give way, as in the last case, where the
    // values are in a form of their own and couldn't follow their labels.
    std::vector<std::string> moved, kept;
  } cases[] = {
      {"fields higher than their labels", {labels, fields}, {"sex", "f2", "city", "f3"}, {"f1"}},
      {"fields in frames",
       {"60 76 60 16 re 60 58 60 16 re S " + labels, fields},
       {"sex", "f2", "city", "f3"},
       {"f1"}},
      {"a field on its rule, a border below all",
       {"60 75 m 120 75 l S 5 56 m 150 56 l S " + labels, fields},
       {"sex", "f2", "city", "f3"},
       {"f1"}},
      // Its number stands a little lower than the label.
      {"another column",
       {labels + Word(140, 74, "7\\)") + Word(160, 74, "paid") + Word(160, 44, "when"), fields},
       {"sex", "f2", "city", "f3"},
       {"f1", "7)", "paid", "when"}},
      {"another column down to the foot",
       {labels + Word(70, 80, "Ann Smith") + Word(70, 62, "Park Lane") + Word(70, 44, "New York") +
        Word(70, 26, "America") + Word(70, 12, "telephone")},
       {"sex", "city"},
       {"Ann Smith", "Park Lane", "New York", "telephone"}},
      {"numbers on lines that touch",
       {Word(10, 80, "born") + Word(10, 72, "sex") + Word(10, 64, "city") + Word(60, 80, "1") +
        Word(60, 72, "2") + Word(60, 64, "3")},
       {"sex", "2", "city", "3"},
       {"1"}},
      {"tinted numbers",
       {".9 g 60 42 40 50 re f 0 g " + labels + Word(70, 80, "1") + Word(70, 62, "2") +
        Word(70, 44, "3")},
       {"sex", "2", "city", "3"},
       {"1"}},
      {"values of a form over the page",
       {"54 38 1 54 re f " + labels,
        {},
        Word(60, 80, "1990") + Word(60, 62, "male") + Word(60, 44, "York")},
       {},
       {"sex", "city"}},
  };
  for (const auto& [name, form, moved, kept] : cases) {
    SCOPED_TRACE(name);
    IqvDocument document = form.Open();
    const Picture before = SavedFile(document).Show(Reader::Poppler);
    const auto top_of = [&](const std::string& what) {
      return Find(document, what).Coordinates().top;
    };
    std::map<std::string, int> tops;
    // The places are noted before the change, for both lists, as they are needed again after the
    // undo.
    for (const auto* const all : {&moved, &kept}) {
      for (const std::string& what : *all)
        tops[what] = top_of(what);
    }
    // At 6 points a letter the new label is 66 points wide and would reach from 10 to 76, while
    // the fields and values begin at 60 or 70. So it has to wrap.
    ASSERT_TRUE(Find(document, "born").Attribute("Text").SetValue("born on the"));
    // The first entry sets the distance for all others. It has to be more than 100 units, 5
    // points, so a slight shift doesn't count as making room.
    const int by = moved.empty() ? 0 : top_of(moved[0]) - tops[moved[0]];
    EXPECT_EQ(by > 100, !moved.empty());
    for (const std::string& what : moved)
      EXPECT_EQ(top_of(what) - tops[what], by) << what;
    for (const std::string& what : kept)
      EXPECT_EQ(top_of(what), tops[what]) << what;
    while (document.UndoLevels() > 0)
      ASSERT_TRUE(document.Undo());
    for (const auto& [what, top] : tops)
      EXPECT_EQ(top_of(what), top) << what;
    // An empty rectangle means that no pixel differs, which also covers the frames, rules and
    // tints that the lists don't name.
    EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).Difference(before), IqvRectangle());
  }
}

TEST(LongLabels, LeaveCheckBoxesAndBadgesSquare) {
  for (const std::string box : {"59 77 11 11 re S ", "56 76 16 16 re f "}) {
    SCOPED_TRACE(box);
    const IqvDocument document =
        SamplePage{box + Word(74, 80, "new") + Word(74, 60, "old") + Word(130, 80, "or")}.Open();
    // The square is drawn before the words, so it is the first object. The loop tries it as an
    // outlined box and as a filled badge.
    const IqvObject square = document.GetPage(1).Objects()[0];
    const IqvRectangle place = square.Coordinates();
    const int next = Find(document, "old").Coordinates().top;
    // Twelve letters from 74 on would end at 146, beyond the "or" at 130. The label wraps and the
    // row below gives way, but the square must not be stretched like the frame of a cell.
    ASSERT_TRUE(Find(document, "new").Attribute("Text").SetValue("new one here"));
    EXPECT_GT(Find(document, "old").Coordinates().top, next + 20);
    EXPECT_EQ(square.Coordinates(), place);
  }
}

TEST(LongLabels, LeaveOtherColumnsWithTheirFields) {
  // The labels of the other column stand a little higher than theirs.
  const Form form{Word(10, 82, "all") + Word(10, 46, "city") + Word(110, 80, "born"),
                  {"40 76 80 92", "40 42 80 54", "140 76 190 92"}};
  const IqvDocument document = form.Open();
  const int label = Find(document, "city").Coordinates().top;
  const int field = Find(document, "f2").Coordinates().top;
  // The label would reach from 110 to 212, across its own field and off the paper, which is 200
  // points wide. It becomes several lines, over 20 points high.
  ASSERT_TRUE(Find(document, "born").Attribute("Text").SetValue("born on the tenth"));
  EXPECT_GT(Find(document, "born on the tenth").Coordinates().Height(), 400);
  // Both may move or both may stay. What counts is that "city" and its field do the same.
  EXPECT_EQ(Find(document, "city").Coordinates().top - label,
            Find(document, "f2").Coordinates().top - field);
}

TEST(LongLabels, WrapBeforeLists) {
  const Form form{Word(10, 80, "one"), {"60 76 120 92"}, "", "/FT/Ch/Ff 131072/Opt[(was)(is)]"};
  const IqvDocument document = form.Open();
  // The label would end at 76, but the list begins at 60. It has to end before that, in units at
  // 60 * 20 = 1200.
  ASSERT_TRUE(Find(document, "one").Attribute("Text").SetValue("one or more"));
  EXPECT_LE(Find(document, "one or more").Coordinates().right, 60 * 20);
}

TEST(LongLabels, PushCheckBoxesWithTheirTexts) {
  const std::string behind_boxes =
      "20 18 9 9 re S 70 18 9 9 re S " + Word(32, 20, "man") + Word(82, 20, "wife");
  const std::string before_boxes =
      "33 18 9 9 re S 90 18 9 9 re S " + Word(10, 20, "man") + Word(60, 20, "wife");
  for (const std::string& content : {behind_boxes, before_boxes}) {
    SCOPED_TRACE(content);
    const IqvDocument document = SamplePage{content}.Open();
    const auto left_of = [&](const std::string& text) {
      return Find(document, text).Coordinates().left;
    };
    // Both boxes are drawn before the words in either content, so index 1 is the box of "wife".
    const IqvObject box = document.GetPage(1).Objects()[1];
    const int man = left_of("man"), wife = left_of("wife");
    // The distance has a sign: it is positive where the box stands before its text and negative
    // where it stands behind. The same check therefore serves both contents.
    const int from_box = wife - box.Coordinates().left;
    ASSERT_TRUE(Find(document, "man").Attribute("Text").SetValue("man of her"));
    EXPECT_EQ(left_of("man of her"), man);
    EXPECT_GT(left_of("wife"), wife + 200);
    EXPECT_EQ(left_of("wife") - box.Coordinates().left, from_box);
  }
}

TEST(LongLabels, LeaveTheirCheckBoxesInTheirRow) {
  const IqvDocument document =
      SamplePage{"34 78 10 10 re S 84 78 10 10 re S " + Word(10, 80, "yes") + Word(65, 80, "no") +
                 Word(10, 60, "name")}
          .Open();
  const IqvObject box = document.GetPage(1).Objects()[0];
  const IqvRectangle place = box.Coordinates();
  const int next = Find(document, "name").Coordinates().top;
  // Eight letters from 10 on would end at 58, across the box at 34. The label wraps and pushes the
  // line below by more than 5 points, while the box stays in the row.
  ASSERT_TRUE(Find(document, "yes").Attribute("Text").SetValue("yes I do"));
  EXPECT_GT(Find(document, "name").Coordinates().top, next + 100);
  EXPECT_EQ(box.Coordinates(), place);
}

TEST(LongLabels, LookAtABoundedNumberOfForms) {
  // Each form shows the next one twice.
  constexpr std::size_t deepest = 40;
  SamplePage page{.content = Word(10, 80, "born") + Word(10, 60, "sex") + "/X Do",
                  .resources = "/XObject<</X 10 0 R>>"};
  // Form 10 shows form 11 twice, that one shows form 12 twice, and so on, so the last one would be
  // drawn 2 to the power of 40 times. Looking for values by following each use would practically
  // never end.
  while (page.objects.size() < deepest) {
    const std::string next = MakeReference(page.objects.size() + 11);
    page.objects.push_back(
        SampleForm(Word(60, 80, "1990") + "/X Do /X Do",
                   "/Resources<</Font<</F 6 0 R>>/XObject<</X " + next + ">>>>"));
  }
  // The last form in the loop refers to object 50. This empty one takes that number and ends the
  // chain.
  page.objects.push_back(SampleForm(""));
  const IqvDocument document = page.Open();
  EXPECT_TRUE(Find(document, "born").Attribute("Text").SetValue("born on the tenth"));
}
