// An EPS as a picture on a page.
#include "tests/managed/postscript/jobs.h"
#include "tests/managed/reopen.h"

namespace {

// Twice as wide as high: a red left half, a right one of a blue pattern, and a word.
const std::string logo =
    "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 100 200 300 300\n"
    "1 0 0 setrgbcolor 0 0 200 999 rectfill << /PatternType 1 /PaintType 1 /TilingType 1 "
    "/BBox [200 200 300 250] /XStep 999 /YStep 999 /PaintProc {pop 0 0 1 setrgbcolor 0 0 999 999 "
    "rectfill} >> "
    "matrix makepattern setpattern 200 200 100 100 rectfill "
    "0 setgray /Times-Roman 12 selectfont 210 280 moveto (Logo) show showpage 1 (a) add";

// The bytes go into the picture as they are. The answer is false when the job is refused, which
// the first test relies on.
bool LoadJob(const IqvObject& picture, const std::string& job) {
  return picture.Attribute("ImageFileData")
      .SetValue(std::vector<std::uint8_t>(job.begin(), job.end()));
}

// The rectangle is set before the job is loaded, because loading keeps its width and derives its
// height. It is 4000 wide and the box is 200 by 100, so the bottom moves from 1100 to 1000 + 4000
// * 100 / 200 = 3000.
IqvObject AddLogo(IqvDocument& document) {
  document.InitBlank();
  const IqvObject picture = document.GetPage(1).CreateObject(qvObjectTypePicture, "Logo");
  EXPECT_TRUE(picture.SetCoordinates({1000, 1000, 5000, 1100}));
  EXPECT_TRUE(LoadJob(picture, logo));
  return picture;
}

// Two probes lie 40 units inside opposite corners. The white ones lie left of the picture, below
// it, and in the right half just above the middle, which the pattern's cell doesn't reach: it ends
// at 250 of 200 to 300.
void ExpectLogo(IqvDocument& document) {
  const SavedFile saved(document);
  const Picture page = saved.Show(Reader::Poppler);
  EXPECT_EQ(page.ColorAt(1040, 1040), IqvColor(255, 0, 0));
  EXPECT_EQ(page.ColorAt(4960, 2960), IqvColor(0, 0, 255));
  for (const auto& [x, y] : {std::pair(960, 2000), {2000, 3040}, {4900, 1900}})
    EXPECT_EQ(page.ColorAt(x, y), IqvColor(255, 255, 255));
  // The word must stay text and the pattern must not become an image.
  EXPECT_THAT(saved.Texts(), ElementsAre("Logo"));
  EXPECT_THAT(saved.Ask("pdfimages -list {}"), Not(HasSubstr(" image ")));
}

TEST(PostScriptPicture, FillsItsRectangleWithVectorsAndText) {
  IqvDocument document;
  const IqvObject picture = AddLogo(document);
  EXPECT_EQ(picture.Coordinates(), (IqvRectangle{1000, 1000, 5000, 3000}));
  ExpectLogo(document);

  // This job fails before any showpage, so it is refused and the picture keeps what it had. The
  // logo fails as well, but after its showpage, and is accepted.
  EXPECT_FALSE(LoadJob(picture, "%!PS\n0 0 9 9 rectfill 1 (a) add"));
  ExpectLogo(document);

  // Half a turn about the middle (3000, 2000) brings the blue corner at (4960, 2960) to (1040,
  // 1040).
  ASSERT_TRUE(picture.Attribute("Rotation").SetValue(3.14159265f));
  EXPECT_EQ(SavedFile(document).Show(Reader::Poppler).ColorAt(1040, 1040), IqvColor(0, 0, 255));
}

TEST(PostScriptPicture, SurvivesUndoCopyAndDesignData) {
  IqvDocument other;
  other.InitBlank();
  IqvMemoryStream file;
  {
    // The document and the folder end with this block, so what is checked after it can't lean on
    // either.
    IqvDocument document;
    const IqvObject picture = AddLogo(document);
    const TemporaryFolder folder;
    WriteFileBytes(folder / "next.eps",
                   "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n0 0 9 9 rectfill");
    ASSERT_TRUE(picture.Attribute("FileName").SetValue((folder / "next.eps").string()));
    // The new box is square, so a width of 4000 gives a height of 4000 from the top at 1000.
    EXPECT_EQ(picture.Coordinates().bottom, 5000);
    // One step back must restore both the old job and the old height.
    ASSERT_TRUE(document.Undo());
    ExpectLogo(document);

    ASSERT_TRUE(other.GetPage(1).CreateObjectCopy(picture));
    ASSERT_TRUE(document.GetPage(1).CreateObjectCopy(picture, "Copy"));
    // With the original gone, only the copies can supply the logo from here on.
    ASSERT_TRUE(picture.Delete());
    ASSERT_TRUE(document.Save(file, IqvFileSaveOption::qvFileSaveAll));
  }
  ExpectLogo(other);

  file.SetPosition(0);
  IqvDocument reopened;
  ASSERT_TRUE(OpenWithDesign(reopened, file));
  const IqvObject copy = reopened.ObjectByName("Copy");
  ASSERT_EQ(copy.Type(), qvObjectTypePicture);
  // Twice, so that it is drawn anew from its record.
  ASSERT_TRUE(copy.SetCoordinates({0, 0, 400, 400}));
  ASSERT_TRUE(copy.SetCoordinates({1000, 1000, 5000, 3000}));
  ExpectLogo(reopened);
}

}  // namespace
