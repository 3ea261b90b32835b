// Switches that change how letters look.
#include <sstream>

#include "tests/managed/host.h"

namespace {

TEST(TextLooks, FromTheRightArabicIsJoinedAndNumbersKeepTheirOrder) {
  const auto show = [](const std::string& text, bool is_from_right) {
    IqvDocument document = MakePages(1);
    const IqvObject object =
        AddText(document.GetPage(1), text, {1000, 3000, 9000, 4500}, "DejaVu Sans,40,400,0,0,0,0");
    EXPECT_TRUE(object.Attribute("RightToLeft").SetValue(is_from_right));
    EXPECT_TRUE(object.Attribute("HorzAlign").SetValue(3));
    const Picture picture = SavedFile(document).Show(Reader::Mu);
    EXPECT_EQ(object.Attribute("Text").Value().ToString(), text);
    return picture.pixels;
  };
  // "salam 12", and the forms of its letters from the left.
  const std::string typed = "\u0633\u0644\u0627\u0645 12";
  EXPECT_TRUE(show(typed, true) == show("12 \uFEE1\uFEFC\uFEB3", false));
  EXPECT_FALSE(show(typed, true) == show(typed, false));
}

TEST(TextLooks, GreyEdgesCanBeSwitchedOff) {
  IqvDocument document = MakePages(1);
  const TemporaryFolder folder;
  for (const int hint : {0, 1, 2, 4}) {
    ASSERT_TRUE(document.Attribute("TextAntiAliasing").SetValue(hint));
    std::ostringstream png;
    ASSERT_TRUE(document.DrawPage(1, png));
    WriteFileBytes(folder / "page.png", png.str());
    const int colors =
        std::stoi(RunCommand("identify -format %k " + ShellQuote(folder / "page.png")).output);
    EXPECT_EQ(colors == 2, hint == 1 || hint == 2) << hint;
  }
}

}  // namespace
