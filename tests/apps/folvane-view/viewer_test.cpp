// The program in a real window.
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "tests/apps/folvane-view/viewer_on_screen.h"

namespace {

using Box = Screenshot::Box;

Box WaitForPage(const ViewerOnScreen& viewer) {
  Box page;
  EXPECT_TRUE(WaitFor([&] { return (page = viewer.Look().FindPage()).right > 0; }));
  return page;
}

// An A4 page as another program draws it at that size, a byte for each pixel; empty when none of
// the zooms gives that size.
std::string DrawElsewhere(const std::filesystem::path& file, int number, const Box& page) {
  const int width = page.right - page.left, height = page.bottom - page.top;
  const long zoom = std::lround(100.0 * std::max(width, height) / 842);
  std::ostringstream command;
  command << "pdftoppm -q -gray -f " << number << " -l " << number << " -r " << zoom * 0.72 << ' '
          << ShellQuote(file);
  const std::string picture = RunCommand(command.str()).output;
  const std::string header =
      "P5\n" + std::to_string(width) + ' ' + std::to_string(height) + "\n255\n";
  return picture.starts_with(header) ? picture.substr(header.size()) : std::string();
}

// In patches, as an eye would compare them: edges are smoothed in other ways there.
bool LooksLike(const Screenshot& shot, const Box& page, const std::string& gray) {
  constexpr int patch = 16, tolerance = 16;
  if (gray.empty()) return false;
  for (int top = page.top; top + patch <= page.bottom; top += patch) {
    for (int left = page.left; left + patch <= page.right; left += patch) {
      int difference = 0;
      for (int i = 0; i < patch * patch; ++i) {
        const int x = left + i % patch, y = top + i / patch;
        const int color = static_cast<int>(shot.At(x, y));
        difference += (30 * (color >> 16) + 59 * (color >> 8 & 255) + 11 * (color & 255)) / 100 -
                      std::uint8_t(gray[(y - page.top) * (page.right - page.left) + x - page.left]);
      }
      if (std::abs(difference) > tolerance * patch * patch) return false;
    }
  }
  return true;
}

TEST(Viewer, ShowsPagesTurnsThemAndQuits) {
  const std::filesystem::path file = TestFile("examples/letter.pdf");
  ViewerOnScreen viewer(file);
  const Box first = WaitForPage(viewer);
  ASSERT_GT(first.bottom - first.top, 700);
  const auto comes_to_show = [&](int number) {
    return WaitFor([&] {
      const Screenshot shot = viewer.Look();
      const Box page = shot.FindPage();
      return page.right > 0 && LooksLike(shot, page, DrawElsewhere(file, number, page));
    });
  };
  ASSERT_TRUE(comes_to_show(1));
  for (const auto& [key, number] : {std::pair{"Next", 2}, {"Home", 1}, {"End", 2}}) {
    viewer.Do(std::string("key ") + key);
    ASSERT_TRUE(comes_to_show(number)) << key;
  }
  viewer.Do("key ctrl+q");
  EXPECT_EQ(viewer.WaitForEnd(), 0);
}

// The field lies at that part of the page's width and height.
void FillAndSave(const std::filesystem::path& original, double across, double down) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "form.pdf";
  WriteFileBytes(file, ReadFileText(original));
  ViewerOnScreen viewer(file);
  const Box page = WaitForPage(viewer);
  const auto place = [](int from, int to, double part) {
    return ' ' + std::to_string(from + static_cast<int>((to - from) * part));
  };
  viewer.Do("mousemove" + place(page.left, page.right, across) +
            place(page.top, page.bottom, down) + " click 1");
  viewer.Do("key Home shift+End type 'Zoe Q'");
  viewer.Do("key Home shift+End ctrl+c");
  EXPECT_TRUE(WaitFor([&] { return viewer.Run("xclip -o -selection clipboard") == "Zoe Q"; }));
  viewer.Do("key ctrl+s");
  EXPECT_TRUE(WaitFor([&] {
    return RunCommand("pdftotext " + ShellQuote(file) + " -").output.find("Zoe Q") !=
           std::string::npos;
  }));
}

TEST(Viewer, FillsAFormCopiesAndSaves) {
  FillAndSave(TestFile("examples/form.pdf"), 400.0 / 595, 132.0 / 842);
}

TEST(Viewer, FillsAFormThatOthersMade) {
  const std::filesystem::path file = CorpusFile("010-pdflatex-forms/pdflatex-forms.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  FillAndSave(file, 225.0 / 612, 133.0 / 792);
}

}  // namespace
