// "Visible" says whether paper shows an object, "Hidden" whether the reader's screen does. Both
// stay with it in every file.
#include "tests/managed/sample_page.h"

namespace {

struct Place {
  const char* word;
  // Any value but 0 keeps the word off the screen. Check wants the same number back from the file,
  // so -1 and 1 must stay distinct.
  int hidden;
  bool visible;
};
constexpr Place places[] = {
    {"everywhere", 0, true}, {"screen", 0, false}, {"paper", -1, true}, {"nowhere", 1, false}};

IqvObject Find(const IqvDocument& document, const Place& place) {
  return FindText(document.GetPage(1), place.word);
}

void Check(IqvDocument& document) {
  const SavedFile file(document);
  EXPECT_EQ(file.Texts()[0], "everywhere screen");
  // Few readers turn on for paper what the screen doesn't show, but some turn off the rest.
  const std::string printed =
      file.Ask("gs -q -dNEWPDF=false -dPrinted -dNOPAUSE -dBATCH -sDEVICE=txtwrite -o - {}");
  EXPECT_THAT(printed, testing::AllOf(HasSubstr("everywhere"), Not(HasSubstr("screen")),
                                      Not(HasSubstr("nowhere"))));

  // The saved file replaces what the document held, so the caller's next change and the next Check
  // build on that file, and objects found earlier have to be looked up again.
  ASSERT_TRUE(document.Open(file.Path()));
  // Whatever the file uses to hide words must not turn up as layers of the document.
  EXPECT_TRUE(document.Attribute("Layers").Value().ToObjects().empty());
  EXPECT_EQ(document.GetPageText(1), "everywhere\nscreen\n");
  for (const Place& place : places) {
    const IqvObject text = Find(document, place);
    EXPECT_EQ(text.Attribute("Hidden").Value().ToInt(), place.hidden) << place.word;
    EXPECT_EQ(text.Attribute("Visible").Value().ToBool(), place.visible) << place.word;
  }
}

TEST(ShownWhere, StaysWithEachObjectThroughAllFiles) {
  IqvDocument document = MakePages(1);
  document.GetPage(1).Objects().at(0).Delete();
  int top = 1000;
  for (const Place& place : places) {
    const IqvObject text = AddText(document.GetPage(1), place.word, {1000, top, 5000, top + 400});
    text.Attribute("Hidden").SetValue(place.hidden);
    text.Attribute("Visible").SetValue(place.visible);
    top += 600;
  }
  Check(document);
  Check(document);  // nothing has changed
  for (const Place& place : places) {
    // Moving a word changes the page but must leave both of its settings alone.
    const IqvRectangle at = Find(document, place).Coordinates();
    Find(document, place).SetCoordinates({at.left + 300, at.top, at.right + 300, at.bottom});
  }
  Check(document);

  for (const Place& place : places) {
    Find(document, place).Attribute("Hidden").SetValue(0);
    Find(document, place).Attribute("Visible").SetValue(true);
  }
  EXPECT_EQ(SavedFile(document).Texts()[0], "everywhere screen paper nowhere");
}

TEST(ShownWhere, StaysWhenTheFirstLayerIsListed) {
  IqvDocument document =
      SamplePage{.content = "/OC /Mark BDC 1 0 0 rg 10 10 30 30 re f EMC 100 10 30 30 re f",
                 .resources = "/Properties<</Mark 10 0 R>>",
                 .objects = {"<</Type/OCMD/OCGs 11 0 R>>", "<</Type/OCG/Name(Watermark)>>"}}
          .Open();
  // The catalog lists no layers until this one is added. The red square hangs on "Watermark"
  // through a membership dictionary and has been visible so far; the new list must not hide it.
  // The second square goes on the new layer.
  document.GetPage(1).Objects().at(1).Attribute("LayerID").SetValue(document.AddLayer("Own"));
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(20 * 20, 75 * 20),
            IqvColor(255, 0, 0));
}

}  // namespace
