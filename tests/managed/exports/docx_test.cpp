// The DOCX export as hosts and the program reach it; tests/export/docx looks into the files.
#include <sstream>

#include "tests/managed/host.h"

namespace {

// Prints the main part of the package without unpacking it. Targets of links are kept in another
// part, so a test sees only their ids here.
std::string BodyOfDocx(const std::filesystem::path& file) {
  return RunCommand("unzip -p " + ShellQuote(file) + " word/document.xml").output;
}

}  // namespace

TEST(HostDocx, ExportsARangeWithTheLinksOfObjects) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(3);
  int number = 0;
  // The number rises with the names, which puts Rivers on page 1, Hills on page 2 and Towns on
  // page 3.
  for (const char* const name : {"Rivers", "Hills", "Towns"})
    AddText(document.GetPage(++number), name, {1440, 6000, 6000, 6400});
  AddText(document.GetPage(2), "Visit us", {1440, 4000, 6000, 4400})
      .Attribute("HyperLink")
      .SetValue("www.example.com");
  // Both ends of the range count, so page 1 alone is left out and Rivers must not appear.
  ASSERT_TRUE(document.ExportToDOCX(folder / "out.docx", 2, 3));
  EXPECT_THAT(BodyOfDocx(folder / "out.docx"),
              testing::AllOf(Not(HasSubstr("Rivers")), HasSubstr("Hills"), HasSubstr("Towns"),
                             HasSubstr("<w:hyperlink r:id=")));

  std::stringstream bytes;
  // A stringstream is an input and an output stream at once, and the cast settles which of the two
  // is meant.
  IqvStandardStream stream(static_cast<std::ostream&>(bytes));
  ASSERT_TRUE(document.ExportToDOCX(stream, 1, 1));
  WriteFileBytes(folder / "stream.docx", bytes.str());
  EXPECT_THAT(BodyOfDocx(folder / "stream.docx"), HasSubstr("Rivers"));
}

TEST(HostDocx, ALinkOfAHostLeadsToItsPlaceOnThePage) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(2);
  // XYZ measures in points from the bottom of the page, while the boxes of the texts are measured
  // from the top at 20 units to a point.
  AddText(document.GetPage(1), "Jump", {1440, 1440, 6000, 1840})
      .Attribute("HyperLink")
      .SetValue("Pages[2] XYZ 72 400 null");
  AddText(document.GetPage(2), "Rivers", {1440, 1440, 6000, 1840});
  AddText(document.GetPage(2), "Hills", {1440, 8000, 6000, 8400});
  ASSERT_TRUE(document.ExportToDOCX(folder / "out.docx"));
  const std::string body = BodyOfDocx(folder / "out.docx");
  const std::size_t place = body.find("w:bookmarkStart");
  // A bookmark that was not found would be npos, the largest position, and would pass the first
  // comparison below.
  ASSERT_NE(place, body.npos);
  // The bookmark belongs between the text that ends at 1840 and the one that begins at 8000, not
  // merely at the top of the page.
  EXPECT_GT(place, body.find("Rivers"));
  EXPECT_LT(place, body.find("Hills"));
}

TEST(HostDocx, AHatchedFrameNamesItsPattern) {
  const TemporaryFolder folder;
  IqvDocument document = MakePages(1);
  const IqvObject box = AddBox(document.GetPage(1), {1440, 4000, 6000, 6000}, 0xFF);
  ASSERT_TRUE(box.Attribute("FillStyle").SetValue(2));
  ASSERT_TRUE(box.Attribute("HatchStyle").SetValue(2));
  ASSERT_TRUE(document.ExportToDOCX(folder / "out.docx"));
  // The hatch becomes a pattern fill, and its title carries the name that belongs to HatchStyle 2.
  EXPECT_THAT(BodyOfDocx(folder / "out.docx"),
              HasSubstr(R"(type="pattern" o:title="Light Vertical")"));
}

TEST(HostDocx, ACancelLeavesTheTargetAndTheDocument) {
  const TemporaryFolder folder;
  WriteFileBytes(folder / "out.docx", "old");
  IqvDocument document = OpenExample("letter");
  // Answering 0 to the first report already cancels the export.
  document.Events().ProcessingProgress.Add(
      [](IqvEventSender*, IqvEventArgsProcessingProgress&) { return 0; });
  EXPECT_FALSE(document.ExportToDOCX(folder / "out.docx"));
  EXPECT_EQ(document.ExportErrorText(), "cancelled");
  EXPECT_EQ(ReadFileText(folder / "out.docx"), "old");
  // The old file must be the only entry, so no half-written file may stay beside it.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
  EXPECT_FALSE(document.Modified());
}

TEST(HostDocx, TheProgramTakesSettingsByTheirKeys) {
  const TemporaryFolder folder;
  const auto run = [&](const std::string& setting) {
    return Folvane("export examples/letter.pdf " + ShellQuote(folder / "out.docx") + " --set " +
                   setting);
  };
  EXPECT_THAT(run("Special:Unknown=f").output, HasSubstr("there is no setting Special:Unknown"));
  // This has to be checked before the next run, which writes to the same path.
  EXPECT_FALSE(std::filesystem::exists(folder / "out.docx"));
  EXPECT_EQ(run("Special:UseOnlyAbsolutePositioning=t").status, 0);
  // With absolute positioning the text is placed in frames, and framePr is their mark in the body.
  EXPECT_THAT(BodyOfDocx(folder / "out.docx"), HasSubstr("<w:framePr"));
}
