#include "tests/apps/folvane-view/viewer_on_screen.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

Screenshot::Box Screenshot::FindPage() const {
  constexpr std::uint32_t backdrop = 0x636363, paper = 0xFFFFFF;
  for (std::size_t at = 2; at < pixels.size(); ++at) {
    if (pixels[at] != paper || pixels[at - 1] != 0 || pixels[at - 2] != backdrop) continue;
    Box box{static_cast<int>(at) % width, static_cast<int>(at) / width};
    for (box.right = box.left; At(box.right, box.top) == paper;)
      ++box.right;
    for (box.bottom = box.top; At(box.left, box.bottom) == paper;)
      ++box.bottom;
    // A window arrives in strips, and the screen below them is as black as the page's frame.
    constexpr int frame_and_shadow = 4;
    const bool is_whole = At(box.left, box.bottom) == 0 &&
                          At(box.left, box.bottom + frame_and_shadow) == backdrop &&
                          At(box.right + frame_and_shadow, box.bottom) == backdrop;
    return is_whole ? box : Box();
  }
  return {};
}

ViewerOnScreen::ViewerOnScreen(const std::filesystem::path& file) {
  // It tries one display after the other, and complains of each that another test has. Keys don't
  // repeat (-r), or they would on a machine that is slow to release them.
  screen_ = StartInBackground(
      "Xvfb -displayfd 1 -screen 0 1280x1024x24 -nolisten tcp -noreset -nocursor -r -fbdir " +
      ShellQuote(folder_.Path()) + " >" + ShellQuote(folder_ / "display") + " 2>" +
      ShellQuote(folder_ / "complaints"));
  EXPECT_TRUE(WaitFor([&] {
    std::ifstream number(folder_ / "display");
    return std::getline(number, display_) && !number.eof();
  })) << ReadFileText(folder_ / "complaints");
  viewer_ = StartInBackground("env DISPLAY=:" + display_ + " QT_QPA_PLATFORM=xcb " +
                              "XDG_RUNTIME_DIR=" + ShellQuote(folder_.Path()) + " " +
                              ShellQuote(FOLVANE_VIEW) + " " + ShellQuote(file));
  EXPECT_TRUE(WaitForWindow(" - Folvane"));
}

ViewerOnScreen::~ViewerOnScreen() {
  StopInBackground(viewer_);
  StopInBackground(screen_);
}

// A header of big-endian numbers, a table of colours, then the rows.
Screenshot ViewerOnScreen::Look() const {
  const std::vector<std::uint8_t> file = ReadFileBytes(folder_ / "Xvfb_screen0");
  const auto field = [&](int index) {
    const std::uint8_t* const bytes = &file.at(4 * index);
    return bytes[0] << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
  };
  constexpr int header_size = 0, width = 4, height = 5, color_count = 19, color_size = 12;
  Screenshot shot{field(width), std::vector<std::uint32_t>(field(width) * field(height))};
  std::memcpy(shot.pixels.data(), &file.at(field(header_size) + field(color_count) * color_size),
              shot.pixels.size() * 4);
  for (std::uint32_t& pixel : shot.pixels)
    pixel &= 0xFFFFFF;
  return shot;
}

std::string ViewerOnScreen::Run(const std::string& command) const {
  return RunCommand("export DISPLAY=:" + display_ + "; " + command).output;
}

bool ViewerOnScreen::WaitForWindow(const std::string& title) const {
  // A search fails when it meets one of the windows that come and go while a program starts.
  return WaitFor([&] {
    return Run("timeout 10 xdotool search --onlyvisible --name '" + title +
               "' windowfocus --sync && echo done") == "done\n";
  });
}

int ViewerOnScreen::WaitForEnd() {
  int status = -1;
  if (WaitFor([&] { return waitpid(viewer_, &status, WNOHANG) == viewer_; })) viewer_ = 0;
  return status;
}
