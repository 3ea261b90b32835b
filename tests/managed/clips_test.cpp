// What is seen of objects that a file draws within a clip, once somebody has changed them.
#include <numbers>

#include "tests/managed/sample_page.h"

namespace {

// Red at the left and blue at the right.
const std::string picture = "BI /W 2 /H 1 /BPC 8 /CS /RGB /F /AHx ID FF00000000FF> EI ";
// The unit square of the picture becomes 40 by 40 points at 20, 40: red from 20 to 40, blue from
// there to 60.
const std::string photo = "q 40 0 0 40 20 40 cm " + picture + "Q ";

// W takes the path as clip and n drops it without painting. The content has to end in a blank or
// the like, as Q follows directly.
std::string Clipped(const std::string& clip, const std::string& content) {
  return "q " + clip + " W n " + content + "Q ";
}

// Keeps the upper left corner, doubles the width and adds half the height. The photo, 400 to 1200
// in both directions, then ends at 2000 and 1600.
bool MakeLarger(const IqvObject& object) {
  const IqvRectangle place = object.Coordinates();
  return object.SetCoordinates(
      {place.left, place.top, place.right + place.Width(), place.bottom + place.Height() / 2});
}

// Sets one edge after the other, and leaves the right one alone if the left one fails.
bool SetEdges(const IqvObject& object, int left, int right) {
  return object.Attribute("Left").SetValue(left) && object.Attribute("Right").SetValue(right);
}

// The angle is a template argument, so that each one makes a plain function that fits the pointer
// in the tables of cases.
template <int Degrees>
bool Turn(const IqvObject& object) {
  return object.Attribute("Rotation").SetValue(Degrees * std::numbers::pi / 180);
}

// Compares the documents as they are drawn here, and again as another reader shows their saved
// files.
void ExpectSame(IqvDocument& document, IqvDocument& expected) {
  EXPECT_EQ(PngOf(document), PngOf(expected));
  EXPECT_EQ(SavedFile(document)
                .Show(Reader::Poppler)
                .Difference(SavedFile(expected).Show(Reader::Poppler)),
            IqvRectangle());
}

}  // namespace

// Each clip is at least as large as what it holds. "Total", for instance, takes 30 points from 20
// on, and its clip is 31 wide. So after a change the result has to equal that of the same content
// without a clip.
TEST(Clips, ThatTookNothingTakeNothingAfterwards) {
  const std::string text = SampleText(20, 60, "(Total) Tj");
  const auto write = [](const IqvObject& object) {
    return object.Attribute("Text").SetValue("Total and more");
  };
  const auto enlarge = [](const IqvObject& object) {
    return object.Attribute("TextFont").SetValue("Courier,24");
  };
  const auto thicken = [](const IqvObject& object) {
    return object.Attribute("StrokeWidth").SetValue(12);
  };
  const auto replace = [](const IqvObject& object) {
    return object.Attribute("FileName").SetValue(TestFile("examples/logo.png").string());
  };
  const struct {
    std::string clip, content;
    bool (*change)(const IqvObject&);
  } cases[] = {
      {"20 40 40 40 re", photo, MakeLarger},
      {"20 40 40 40 re", photo, Turn<35>},
      {"20 60 80 20 re", "q 80 0 0 20 20 60 cm " + picture + "Q ", replace},
      {"0 0 200 100 re 20 40 40 40 re", photo, MakeLarger},
      {"10 30 m 70 30 l 70 90 l 40 95 l 10 90 l h", photo, MakeLarger},
      // The paper ends there, too.
      {"0 0 200 100 re", "q 40 0 0 40 -20 40 cm " + picture + "Q ", MakeLarger},
      {"20 40 40 40 re", "0 .5 0 rg 20 40 40 40 re f ", MakeLarger},
      {"20 35 40 10 re", "4 w 20 40 m 60 40 l S ", thicken},
      {"20 58 31 9 re", text, write},
      {"20 58 31 9 re", text, enlarge},
  };
  for (const auto& [clip, content, change] : cases) {
    SCOPED_TRACE(clip + ' ' + content);
    IqvDocument document = SamplePage{Clipped(clip, content)}.Open();
    IqvDocument unclipped = SamplePage{content}.Open();
    const std::string before = PngOf(document);
    ASSERT_TRUE(change(document.GetPage(1).Objects().front()));
    ASSERT_TRUE(change(unclipped.GetPage(1).Objects().front()));
    ExpectSame(document, unclipped);
    // A change without effect would pass the comparison above, so the picture must differ from the
    // former one.
    EXPECT_NE(PngOf(document), before);
    ASSERT_TRUE(document.Undo());
    EXPECT_EQ(PngOf(document), before);
    ASSERT_TRUE(document.Redo());
    ExpectSame(document, unclipped);
  }
}

// The clip leaves the red half of the photo, but the coordinates are those of the whole. With
// edges at 60 and 140, red therefore has to fill 60 to 100. Turned by 90 degrees about its centre,
// the left half becomes the lower one.
TEST(Clips, ThatCutGoOnShowingTheSamePart) {
  const struct {
    bool (*change)(const IqvObject&);
    std::string expected;  // of the red half
  } cases[] = {
      {MakeLarger, "20 20 40 60 re f"},
      {Turn<90>, "20 40 40 20 re f"},
      {[](const IqvObject& o) { return SetEdges(o, 1200, 2800); }, "60 40 40 40 re f"},
      {[](const IqvObject& o) { return SetEdges(o, 2000, 2800); }, "100 40 20 40 re f"},
      {[](const IqvObject& o) {
         return o.Attribute("XForm").SetValue(IqvValue::Floats{-40, 0, 0, 40});
       },
       "40 40 20 40 re f"},
  };
  for (const auto& [change, expected] : cases) {
    SCOPED_TRACE(expected);
    IqvDocument document = SamplePage{Clipped("20 40 20 40 re", photo)}.Open();
    ASSERT_TRUE(change(document.GetPage(1).Objects().front()));
    const Picture half = SavedFile(document).Show(Reader::Poppler);
    IqvDocument drawn = SamplePage{"1 0 0 rg " + expected}.Open();
    const IqvRectangle difference = half.Difference(SavedFile(drawn).Show(Reader::Poppler));
    // Edges may differ by a strip that is up to a point thin. Blue that came into view would
    // differ widely in both directions.
    EXPECT_LE(std::min(difference.Width(), difference.Height()), 20);
  }
}

// It is that of the cell, and holds for what nobody has touched.
TEST(Clips, OfSeveralObjectsStayWithTheOthers) {
  // The text needs 132 points from 20 on, and the clip ends at 90, so part of it is cut off.
  const std::string long_text = SampleText(20, 40, "(A text beyond its cell) Tj");
  IqvDocument document =
      SamplePage{Clipped("10 30 80 50 re", SampleText(20, 60, "(Total) Tj") + long_text)}.Open();
  // What is expected of the first document: the changed text is free of the clip, while its
  // neighbour is still cut by it.
  IqvDocument expected =
      SamplePage{SampleText(20, 60, "(Total) Tj") + Clipped("10 30 80 50 re", long_text)}.Open();
  for (IqvDocument* const each : {&document, &expected}) {
    ASSERT_TRUE(
        FindText(each->GetPage(1), "Total").Attribute("Text").SetValue("Total of all that is due"));
  }
  ExpectSame(document, expected);
  // Fewer words have the room that there was.
  ASSERT_TRUE(FindText(document.GetPage(1), "beyond").Attribute("Text").SetValue("A text"));
  // Six glyphs end at 56, well within the clip, so a drawing without one serves for comparison.
  IqvDocument short_one = SamplePage{SampleText(20, 40, "(A text) Tj")}.Open();
  const auto below = [](IqvDocument& one) {
    Picture picture = SavedFile(one).Show(Reader::Poppler);
    // Drops the first 50 rows of 3 bytes a pixel, where the first document has its other text and
    // this one has nothing.
    picture.pixels.erase(0, static_cast<std::size_t>(3 * 50 * picture.width));
    return picture.pixels;
  };
  EXPECT_EQ(below(document), below(short_one));
}
