// Files that have so many of one thing that looking at each with each other would take minutes.
#include "tests/managed/host.h"
#include "tests/support/make_pdf.h"

namespace {

// Comparing each with each would mean 225 million pairs at this count. No assertion measures time,
// so a slow pass shows only in how long the test runs.
constexpr int many = 15'000;

std::string Repeated(const auto& make) {
  std::string all;
  for (int i = 0; i < many; ++i)
    all += make(i);
  return all;
}

// Objects from 10 on are there many times; `References` names them all.
struct ManyThings {
  std::string catalog = {};
  std::string page = {};
  std::string content = {};
  // Open overwrites the numbers 1 to 4 and those from 10 on, so a test can put objects of its own
  // only at 5 to 9.
  NumberedObjects objects = {};

  static std::string References() {
    return '[' + Repeated([](int i) { return MakeReference(10 + i); }) + ']';
  }
  // `make` gets the index as text, not the object number: object 10 is made from "0" and object
  // 15009 from "14999".
  IqvDocument Open(const auto& make) {
    for (int i = 0; i < many; ++i)
      objects[10 + i] = make(std::to_string(i));
    objects[1] = "<</Type/Catalog/Pages 2 0 R" + catalog + ">>";
    objects[2] = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
    objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 600]/Contents 4 0 R/Resources<</Font<</F "
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>" +
        page + ">>";
    objects[4] = MakeStream(content);
    return OpenBytes(MakeNumberedPDF(objects));
  }
};

TEST(ManyOfAKind, LinksAsLargeAsThePageLieOnAllItsWords) {
  ManyThings things{.page = "/Annots" + ManyThings::References(),
                    .content = Repeated([](int i) {
                      // The x position repeats after 500 words, which keeps them all within the
                      // 600 points of the page and so under each link.
                      return "BT /F 6 Tf " + std::to_string(i % 500) + " 99 Td (ab) Tj ET\n";
                    })};
  IqvDocument document = things.Open([](const std::string& number) {
    return "<</Type/Annot/Subtype/Link/Rect[0 0 600 600]/A<</S/URI/URI(a:" + number + ")>>>>";
  });
  // Each piece of text and each link counts as one object. Links cut up by the words they cover
  // would give more.
  EXPECT_EQ(document.GetPage(1).ObjectCount(), 2 * many);
}

TEST(ManyOfAKind, OfLayersThatExcludeEachOtherTheLastOneStaysOn) {
  const std::string all = ManyThings::References();
  // `all` already ends in a bracket, so only its opening one is cut off to make room for /ON. The
  // layers are switched on in order, and each one switches off the others of its group; the group
  // is listed twice to double that work.
  ManyThings things{.catalog = "/OpenAction<</S/SetOCGState/State[/ON " + all.substr(1) +
                               ">>/OCProperties<</OCGs 5 0 R/D<</RBGroups[5 0 R 5 0 R]/AS[" +
                               Repeated([](int) { return MakeReference(6); }) + "]>>>>",
                    .objects = {{5, all}, {6, "<</Event/View/Category[/View]/OCGs 5 0 R>>"}}};
  IqvDocument document = things.Open([](const std::string& number) {
    return "<</Type/OCG/Name(" + number + ")/Usage<</View<</ViewState/ON>>>>>>";
  });
  std::string shown;
  for (const IqvObject& layer : document.Attribute("Layers").Value().ToObjects()) {
    if (layer.Attribute("CurrentViewState").Value().ToString() == "ON")
      shown += layer.Attribute("DisplayName").Value().ToString() + ' ';
  }
  // Names are indexes, so the one layer left is "14999 ".
  EXPECT_EQ(shown, std::to_string(many - 1) + ' ');
}

TEST(ManyOfAKind, ButtonsShareTheirPictures) {
  ManyThings things{
      .catalog = "/AcroForm<</Fields" + ManyThings::References() + ">>",
      .page = "/Annots" + ManyThings::References(),
      .objects = {{5, MakeStream("0 0 9 9 re f", "/Type/XObject/Subtype/Form/BBox[0 0 9 9]")},
                  {6, "<</N<<" + Repeated([](int i) {
                        // All 15,000 states lead to the one picture in object 5, and all buttons
                        // share this dictionary. Copying or searching it through for each button
                        // would again be 225 million steps.
                        return "/s" + std::to_string(i) + " 5 0 R";
                      }) + ">>>>"}}};
  IqvDocument document = things.Open([](const std::string& number) {
    return "<</Type/Annot/Subtype/Widget/Rect[9 9 18 18]/F 4/FT/Btn/T(b" + number + ")/AS/s" +
           number + "/AP 6 0 R>>";
  });
  std::ostringstream png;
  EXPECT_TRUE(document.DrawPage(1, png));
  EXPECT_TRUE(document.Attribute("Errors").Value().ToObjects().empty());
}

}  // namespace
