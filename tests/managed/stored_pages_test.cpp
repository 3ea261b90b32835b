// One page, stored in every way that a file knows: turned, cropped, with its origin elsewhere, in
// units of its own. What is done to it comes out alike.
#include "tests/managed/reopen.h"
#include "tests/managed/sample_page.h"

namespace {

// The size in points as a reader sees the page. A page stored with a quarter turn has the two
// swapped.
constexpr int width = 200, height = 100;

// One way of storing the same picture. Matrix and Keys have to agree: the first moves the drawing
// to where the boxes and the turn of the second expect it.
struct Way {
  int turn = 0;
  bool is_cropped = false;
  double unit = 1;

  // From the page as it is seen, upwards from its lower left corner, to where the file has it.
  std::string Matrix() const {
    // For 90 degrees, a seen point (x, y) is stored at (100 - y, x): the lower left corner (0, 0)
    // goes to (100, 0), which a clockwise quarter turn brings back to the lower left. The index
    // works only for turns of 0, 90, 180 and 270.
    const char* const turns[] = {"1 0 0 1 0 0", "0 1 -1 0 100 0", "-1 0 0 -1 200 100",
                                 "0 -1 1 0 0 200"};
    const std::string size = std::to_string(1 / unit);
    // A later cm acts first on the coordinates, so a point is turned, then scaled, then shifted.
    // The shift is therefore in stored units and needs no division by the unit.
    return size + " 0 0 " + size + (is_cropped ? " 50 30 cm " : " 0 0 cm ") + turns[turn / 90] +
           " cm ";
  }
  // Turned by 90, cropped and with unit 2, the page is 100 / 2 = 50 across and 200 / 2 = 100 up,
  // which gives a crop box of 50 30 100 130 in a media box of -20 10 140 190.
  std::string Keys() const {
    const double across = (turn % 180 ? height : width) / unit;
    const double up = (turn % 180 ? width : height) / unit;
    const auto box = [](std::string name, double left, double bottom, double right, double top) {
      for (const double edge : {left, bottom, right, top})
        name += std::to_string(edge) + ' ';
      return name + ']';
    };
    // The margins around the crop box are 70, 20, 40 and 60, all different, so that mixing up two
    // sides shows.
    std::string keys = is_cropped ? box("/MediaBox[", -20, 10, 50 + across + 40, 30 + up + 60) +
                                        box("/CropBox[", 50, 30, 50 + across, 30 + up)
                                  : box("/MediaBox[", 0, 0, across, up);
    return keys + "/Rotate " + std::to_string(turn) + "/UserUnit " + std::to_string(unit);
  }
  // The content is written in seen coordinates, with the matrix put in front of it.
  IqvDocument Open(const std::string& content) const {
    return OpenBytes(
        MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                 "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<<>>" + Keys() + ">>",
                 MakeStream(Matrix() + content)}));
  }
};

std::vector<Way> AllWays() {
  std::vector<Way> ways;
  for (const int turn : {0, 90, 180, 270}) {
    for (const bool is_cropped : {false, true})
      ways.push_back({turn, is_cropped});
  }
  // The unit is tried once, together with a turn and a crop, which makes nine ways in all.
  ways.push_back({90, true, 2});
  return ways;
}

// Red at the upper left, blue at the lower right.
const std::string corners = "1 0 0 rg 0 60 60 40 re f 0 0 1 rg 150 0 50 30 re f ";

// As both readers show it, at one size.
void ExpectAlike(IqvDocument& document, IqvDocument& plain, double unit, const std::string& what) {
  const SavedFile file(document), expected(plain);
  for (const Reader reader : all_readers) {
    // Some know no units of their own.
    const double dots = 72 * (reader == Reader::Poppler ? unit : 1);
    // Poppler gets 144 dots per inch for a unit of 2 and the others stay at 72, so that the
    // pictures have one size. The tolerance grows with the unit too.
    EXPECT_LT(MeanDifference(DrawWith(reader, file.Path(), {.dots_per_inch = dots}),
                             DrawWith(reader, expected.Path())),
              5 * unit)  // which the margins of fields count in
        << what << int(reader);
  }
}

// Each change is made once to the plain page and once to each stored way, and the results are
// compared. Undoing must then bring back the first picture exactly.
TEST(StoredPages, AreScaledAndResizedAsTheyAreSeen) {
  using Change = std::function<void(IqvDocument&, double unit)>;
  const std::pair<const char*, Change> changes[] = {
      {"centre",
       [](IqvDocument& document, double) {
         EXPECT_TRUE(document.ScalePageContents(1, 50, IqvScalePageOption::qvScalePageCenter));
       }},
      {"format",
       [](IqvDocument& document, double unit) {
         // Sizes come in twentieths of a point and in the page's own units: 200 points are 4000,
         // or 2000 where the unit is 2. Each change is divided likewise, to be equally large as
         // seen.
         const IqvPageFormat format = document.GetPage(1).GetPageFormat();
         EXPECT_EQ(format.Width(), std::lround(4000 / unit));
         format.SetWidth(format.Width() - std::lround(600 / unit));
         format.SetLength(format.Length() + std::lround(400 / unit));
       }},
      {"size",
       [](IqvDocument& document, double unit) {
         EXPECT_TRUE(document.SetPageWidth(document.PageWidth() + std::lround(600 / unit)));
         EXPECT_TRUE(document.SetPageLength(document.PageLength() - std::lround(400 / unit)));
       }},
      {"landscape", [](IqvDocument& document, double) {
         document.GetPage(1).GetPageFormat().SetLandscape(false);
       }}};
  for (const auto& [name, change] : changes) {
    IqvDocument plain = Way().Open(corners);
    change(plain, 1);
    for (const Way& way : AllWays()) {
      SCOPED_TRACE(name + way.Keys());
      IqvDocument document = way.Open(corners);
      const std::string before = PngOf(document);
      change(document, way.unit);
      ExpectAlike(document, plain, way.unit, "changed");
      // Runs until there is nothing left to undo, as a change may take more than one step.
      while (document.Undo()) {
      }
      EXPECT_TRUE(PngOf(document) == before);
    }
  }
}

// A letter with a field, a stamp and a note, drawn on each of the pages.
TEST(StoredPages, AreMergedCornerToCorner) {
  const std::string letter_content = "0 0.5 0 rg 70 40 60 5 re f";
  // The list of objects starts at number 10, which the references here count on. The stamp is
  // magenta at its lower left and cyan at its upper right, so a turned or mirrored one is noticed.
  const SamplePage letter{
      .content = letter_content,
      .page_keys = "/Annots[10 0 R 11 0 R]",
      .catalog_keys = "/AcroForm<</Fields[10 0 R]/DR 5 0 R>>",
      .objects = {
          "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/Rect[70 60 130 76]/DA(/F 10 Tf)>>",
          "<</Type/Annot/Subtype/Stamp/F 4/Rect[10 10 60 40]/AP<</N 12 0 R>>>>",
          SampleForm("1 0 1 rg 0 0 100 50 re f 0 1 1 rg 100 50 100 50 re f")}};
  // The field is filled after merging, so its text is drawn anew on the page that came of it and
  // has to stand as upright as the rest.
  const auto merge = [&](const Way& way, std::uint32_t options) {
    IqvDocument document = letter.Open();
    EXPECT_TRUE(document.Merge(way.Open(corners), options));
    EXPECT_TRUE(document.ObjectByName("name").Attribute("Value").SetValue("Ada L."));
    return document;
  };
  const auto merge_below = [&](const Way& way) {
    IqvDocument document = way.Open(corners);
    EXPECT_TRUE(document.Merge(letter.Open(), qvMergeTurned));
    return document;
  };
  IqvDocument plain = merge({}, 0), plain_below = merge_below({});
  for (const Way& way : AllWays()) {
    SCOPED_TRACE(way.Keys());
    // Adding 0u turns the enumerators into plain unsigned numbers, as the list needs one type.
    for (const std::uint32_t options : {qvMergeTurned + 0u, (qvMergeTurned | qvMergeAtTop) + 0u}) {
      IqvDocument merged = merge(way, options);
      ExpectAlike(merged, plain, way.unit, "turned");
    }
    IqvDocument below = merge_below(way);
    // The unit follows the page that is passed to Merge: here that is the letter, so it is 1,
    // whatever the way.
    ExpectAlike(below, plain_below, 1, "below");
    // Without qvMergeTurned, a turned page is not expected to match the plain one, so only the
    // unturned ways go on to the options below.
    if (way.turn != 0) continue;
    for (const std::uint32_t options : {0u, std::uint32_t{qvMergeAtTop}}) {
      IqvDocument placed = merge(way, options);
      ExpectAlike(placed, plain, way.unit, "placed");
    }
  }
}

}  // namespace
