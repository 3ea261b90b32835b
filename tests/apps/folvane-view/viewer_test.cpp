// The program in a real window.
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>
#include <utility>

#include "tests/apps/folvane-view/viewer_on_screen.h"

namespace {

using Box = Screenshot::Box;

// Until it stands still: a window that has just opened may lay its page out twice.
Box WaitForPage(const ViewerOnScreen& viewer) {
  // Stays empty until a page is found, so two looks without a page don't count as standing still.
  Box page;
  EXPECT_TRUE(WaitFor([&] {
    // Keeps the box of the last look in `before` while the new one takes its place; two looks in a
    // row must agree.
    const Box before = std::exchange(page, viewer.Look().FindPage());
    return page.right > 0 && page == before;
  }));
  return page;
}

// An A4 page as another program draws it at that size, a byte for each pixel; empty when none of
// the zooms gives that size.
std::string DrawElsewhere(const std::filesystem::path& file, int number, const Box& page) {
  const int width = page.right - page.left, height = page.bottom - page.top;
  // An A4 page is 842 points long, so its longer side gives the zoom in percent whichever way it
  // lies. 1010 pixels give 119.95, rounded to 120, and 120 * 0.72 = 86.4 dots per inch.
  const long zoom = std::lround(100.0 * std::max(width, height) / 842);
  std::ostringstream command;
  command << "pdftoppm -q -gray -f " << number << " -l " << number << " -r " << zoom * 0.72 << ' '
          << ShellQuote(file);
  const std::string picture = RunCommand(command.str()).output;
  const std::string header =
      "P5\n" + std::to_string(width) + ' ' + std::to_string(height) + "\n255\n";
  // The header holds width and height, so a picture that is even one pixel off doesn't match and
  // counts as none.
  return picture.starts_with(header) ? picture.substr(header.size()) : std::string();
}

// In patches, as an eye would compare them: edges are smoothed in other ways there.
bool LooksLike(const Screenshot& shot, const Box& page, const std::string& gray) {
  // Differences keep their sign and cancel out within a patch, so a shifted edge does little harm.
  // The sum may reach 16 * 16 * 16 = 4096, a mean of 16 gray levels out of 255. Strips narrower
  // than a patch at the right and bottom are not compared.
  constexpr int patch = 16, tolerance = 16;
  if (gray.empty()) return false;
  for (int top = page.top; top + patch <= page.bottom; top += patch) {
    for (int left = page.left; left + patch <= page.right; left += patch) {
      int difference = 0;
      for (int i = 0; i < patch * patch; ++i) {
        const int x = left + i % patch, y = top + i / patch;
        const int color = static_cast<int>(shot.At(x, y));
        // The screen's colour becomes a gray level by weights that add up to 100. The other
        // picture's byte is made unsigned first, or white could count as -1.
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
  // Takes a new screenshot at each try and has the other program draw for the page size found in
  // it, so it also holds while the window is still changing its layout.
  const auto comes_to_show = [&](int number) {
    return WaitFor([&] {
      const Screenshot shot = viewer.Look();
      const Box page = shot.FindPage();
      return page.right > 0 && LooksLike(shot, page, DrawElsewhere(file, number, page));
    });
  };
  ASSERT_TRUE(comes_to_show(1));
  // Every key leads to the page that isn't showing, so the picture from before can't pass for the
  // answer.
  for (const auto& [key, number] : {std::pair{"Next", 2}, {"Home", 1}, {"End", 2}}) {
    viewer.Do(std::string("key ") + key);
    ASSERT_TRUE(comes_to_show(number)) << key;
  }
  viewer.Do("key ctrl+q");
  // Also fails when the viewer doesn't end in time, since the status then stays -1.
  EXPECT_EQ(viewer.WaitForEnd(), 0);
}

// A part of the page's width and height.
struct Place {
  double across;
  double down;
};
// In points from the left and from the top, over the size of an A4 page.
constexpr Place field_of_example{400.0 / 595, 132.0 / 842};

// Measures the page on the screen first, so the place holds at whatever zoom the window chose: 400
// / 595 of a page 1190 pixels wide is 800 pixels from its left edge.
void ClickAt(const ViewerOnScreen& viewer, const Place& place) {
  const Box page = WaitForPage(viewer);
  const int x = page.left + static_cast<int>((page.right - page.left) * place.across);
  const int y = page.top + static_cast<int>((page.bottom - page.top) * place.down);
  viewer.Do("mousemove " + std::to_string(x) + ' ' + std::to_string(y) + " click 1");
}

std::string TextOf(const std::filesystem::path& file) {
  return RunCommand("pdftotext " + ShellQuote(file) + " -").output;
}

// Works on a copy, since saving writes over the file that is open. Both saves are seen from
// outside, by the text that pdftotext finds in the file.
void FillAndSave(const std::filesystem::path& original, const Place& field) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "form.pdf";
  WriteFileBytes(file, ReadFileText(original));
  ViewerOnScreen viewer(file);
  ClickAt(viewer, field);
  // Selects what the field already holds, so that the typing replaces it.
  viewer.Do("key Home shift+End type 'Zoe Q'");
  viewer.Do("key Home shift+End ctrl+c");
  // The clipboard belongs to the viewer's screen, so the command that reads it has to run there
  // too.
  EXPECT_TRUE(WaitFor([&] { return viewer.Run("xclip -o -selection clipboard") == "Zoe Q"; }));
  viewer.Do("key ctrl+s");
  EXPECT_TRUE(WaitFor([&] { return TextOf(file).find("Zoe Q") != std::string::npos; }));
  // End drops the selection left from copying; otherwise the mark would replace the name. The
  // longer text can't be found before the second save has written the file.
  viewer.Do("key End type '!'");
  viewer.Do("key ctrl+s");
  EXPECT_TRUE(WaitFor([&] { return TextOf(file).find("Zoe Q!") != std::string::npos; }));
}

TEST(Viewer, FillsAFormCopiesAndSaves) {
  FillAndSave(TestFile("examples/form.pdf"), field_of_example);
}

TEST(Viewer, FillsAFormThatOthersMade) {
  const std::filesystem::path file = CorpusFile("010-pdflatex-forms/pdflatex-forms.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  FillAndSave(file, {225.0 / 612, 133.0 / 792});
}

TEST(Viewer, AsksBeforeItLosesAnEntry) {
  // Return takes the button that has the focus, which saves; Tab first moves on to one that quits
  // without saving.
  for (const auto& [keys, is_saved] : {std::pair{"Return", true}, {"Tab Return", false}}) {
    const TemporaryFolder folder;
    const std::filesystem::path file = folder / "form.pdf";
    WriteFileBytes(file, ReadFileText(TestFile("examples/form.pdf")));
    ViewerOnScreen viewer(file);
    ClickAt(viewer, field_of_example);
    viewer.Do("type 'Zoe Q'");
    viewer.Do("key ctrl+q");
    ASSERT_TRUE(viewer.WaitForWindow("Unsaved changes"));
    viewer.Do(std::string("key ") + keys);
    // Waits for the end before reading the file, so that a save on the way out is complete.
    EXPECT_EQ(viewer.WaitForEnd(), 0);
    EXPECT_EQ(TextOf(file).find("Zoe Q") != std::string::npos, is_saved);
  }
}

TEST(Viewer, AsksBeforeItWritesOverTheWorkOfOthers) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "form.pdf", own = folder / "form changed.pdf";
  WriteFileBytes(file, ReadFileText(TestFile("examples/form.pdf")));
  ViewerOnScreen viewer(file);
  ClickAt(viewer, field_of_example);
  viewer.Do("type 'Zoe Q'");
  const std::string others = ReadFileText(TestFile("examples/letter.pdf"));
  // Another program's work replaces the file while the viewer holds an unsaved entry for the old
  // one.
  WriteFileBytes(file, others);
  viewer.Do("key ctrl+s");
  ASSERT_TRUE(viewer.WaitForWindow("Changed file"));
  viewer.Do("key Return");
  ASSERT_TRUE(viewer.WaitForWindow("Save as PDF"));
  // Accepts the name proposed, which must be the "form changed.pdf" looked for below.
  viewer.Do("key Return");
  EXPECT_TRUE(WaitFor([&] { return TextOf(own).find("Zoe Q") != std::string::npos; }));
  EXPECT_EQ(ReadFileText(file), others);
}

TEST(Viewer, AsksForTheFileOfADrawnPicture) {
  const TemporaryFolder folder;
  const std::filesystem::path file = folder / "letter.pdf", picture = folder / "picture.png";
  WriteFileBytes(file, ReadFileText(TestFile("examples/letter.pdf")));
  // With -singlefile the name gets ".png" but no page number, which gives the path in `picture`.
  RunCommand("pdftoppm -r 20 -singlefile -png " + ShellQuote(file) + ' ' +
             ShellQuote(folder / "picture"));
  const auto count_pictures = [&] {
    // The lines of the table's heading are counted as well, which does no harm as only the
    // difference between two counts matters.
    return std::ranges::count(RunCommand("pdfimages -list " + ShellQuote(file)).output, '\n');
  };
  const auto before = count_pictures();
  ViewerOnScreen viewer(file);
  const Box page = WaitForPage(viewer);
  viewer.Do("key F6");
  const std::string from = std::to_string(page.left + 50) + ' ' + std::to_string(page.bottom - 200),
                    to = std::to_string(page.left + 150) + ' ' + std::to_string(page.bottom - 50);
  // Calling the dialog off comes first and must leave the count as it was; choosing a file then
  // adds exactly one picture.
  for (const bool is_chosen : {false, true}) {
    const Screenshot before_menu = viewer.Look();
    // An open menu shows as any change against the screen from before it, a closed one as the same
    // pixels again. The drag has to wait for that, or the menu might still take the mouse.
    const auto wait_for_menu = [&](bool is_open) {
      return WaitFor([&] { return (viewer.Look().pixels != before_menu.pixels) == is_open; });
    };
    viewer.Do("key alt+t");
    ASSERT_TRUE(wait_for_menu(true));
    viewer.Do("key i");
    ASSERT_TRUE(wait_for_menu(false));
    viewer.Do("mousemove " + from + " mousedown 1 mousemove " + to + " mouseup 1");
    ASSERT_TRUE(viewer.WaitForWindow("Insert Picture"));
    if (is_chosen) viewer.Do("type " + ShellQuote(picture));
    viewer.Do(is_chosen ? "key Return" : "key Escape");
    ASSERT_TRUE(WaitFor([&] {
      return viewer.Run("xdotool search --onlyvisible --name 'Insert Picture'").empty();
    }));
    // Without a window manager nobody hands the keys back after the dialog has gone; this search
    // also gives the main window the focus, which ctrl+s needs.
    ASSERT_TRUE(viewer.WaitForWindow("letter.pdf"));
    const std::string saved = ReadFileText(file);
    viewer.Do("key ctrl+s");
    // Only a chosen picture has to change the file, so the other round doesn't wait here.
    EXPECT_TRUE(WaitFor([&] { return !is_chosen || ReadFileText(file) != saved; }));
    EXPECT_EQ(count_pictures(), before + is_chosen);
  }
}

TEST(Viewer, SavesAFileOfAnotherKindAsANewPdf) {
  const TemporaryFolder folder;
  const std::string letter = "{\\rtf1 Dear Zoe}";
  WriteFileBytes(folder / "letter.rtf", letter);
  ViewerOnScreen viewer(folder / "letter.rtf");
  WaitForPage(viewer);
  viewer.Do("key ctrl+s");
  ASSERT_TRUE(viewer.WaitForWindow("Save as PDF"));
  // Takes the proposed name, which must be that of the letter with the ending of a PDF, in the
  // same folder.
  viewer.Do("key Return");
  EXPECT_TRUE(
      WaitFor([&] { return TextOf(folder / "letter.pdf").find("Dear Zoe") != std::string::npos; }));
  EXPECT_EQ(ReadFileText(folder / "letter.rtf"), letter);
}

TEST(Viewer, AsksBeforeItBreaksASignature) {
  const TemporaryFolder folder;
  // Made absolute because the command below changes to another folder first.
  const std::string form = ShellQuote(std::filesystem::absolute(TestFile("examples/form.pdf")));
  // Signs with a throwaway certificate, whose store lies in the temporary folder because
  // XDG_CONFIG_HOME points there. Certificate and key go into one file, and "Ada" picks it by a
  // part of its name.
  const CommandResult signing = RunCommand(
      "cd " + ShellQuote(folder.Path()) +
      " && store=folvane/certificates/HKCU/MY && mkdir -p $store && openssl req -x509 -newkey "
      "rsa:2048 -nodes -subj '/CN=Ada Example' -keyout key -out crt && cat crt key >$store/ada.pem "
      "&& XDG_CONFIG_HOME=$PWD " +
      ShellQuote(FOLVANE_PROGRAM) + " sign " + form + " signed.pdf --certificate Ada");
  ASSERT_EQ(signing.status, 0) << signing.output;
  const std::string before = ReadFileText(folder / "signed.pdf");
  ViewerOnScreen viewer(folder / "signed.pdf");
  ClickAt(viewer, field_of_example);
  viewer.Do("type 'Zoe Q'");
  viewer.Do("key ctrl+s");
  ASSERT_TRUE(viewer.WaitForWindow("Signed document"));
  // The question is still open here, and until it is answered the signed file must keep its bytes.
  EXPECT_EQ(ReadFileText(folder / "signed.pdf"), before);
}

}  // namespace
