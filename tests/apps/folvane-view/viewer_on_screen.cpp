#include "tests/apps/folvane-view/viewer_on_screen.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <fstream>
#include <thread>

namespace {

// It ends with this process at the latest.
pid_t Start(const std::string& command) {
  const std::string line = "exec " + command;
  const pid_t child = fork();
  if (child != 0) return child;
  prctl(PR_SET_PDEATHSIG, SIGTERM);
  execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
  _exit(127);
}

void Stop(pid_t process) {
  if (process <= 0) return;
  kill(process, SIGTERM);
  waitpid(process, nullptr, 0);
}

}  // namespace

bool WaitFor(const std::function<bool()>& condition) {
  using namespace std::chrono;
  const auto end = steady_clock::now() + 60s;
  while (!condition()) {
    if (steady_clock::now() > end) return false;
    std::this_thread::sleep_for(30ms);
  }
  return true;
}

Screenshot::Box Screenshot::FindPage() const {
  constexpr std::uint32_t backdrop = 0x636363, paper = 0xFFFFFF;
  for (std::size_t at = 2; at < pixels.size(); ++at) {
    if (pixels[at] != paper || pixels[at - 1] != 0 || pixels[at - 2] != backdrop) continue;
    Box box{static_cast<int>(at) % width, static_cast<int>(at) / width};
    for (box.right = box.left; At(box.right, box.top) == paper;)
      ++box.right;
    for (box.bottom = box.top; At(box.left, box.bottom) == paper;)
      ++box.bottom;
    return At(box.left, box.bottom) == 0 ? box : Box();
  }
  return {};
}

ViewerOnScreen::ViewerOnScreen(const std::filesystem::path& file) {
  screen_ =
      Start("Xvfb -displayfd 1 -screen 0 1280x1024x24 -nolisten tcp -noreset -nocursor -fbdir " +
            ShellQuote(folder_.Path()) + " >" + ShellQuote(folder_ / "display"));
  EXPECT_TRUE(WaitFor([&] {
    std::ifstream number(folder_ / "display");
    return std::getline(number, display_) && !number.eof();
  }));
  viewer_ = Start("env DISPLAY=:" + display_ + " QT_QPA_PLATFORM=xcb " +
                  "XDG_RUNTIME_DIR=" + ShellQuote(folder_.Path()) + " " + ShellQuote(FOLVANE_VIEW) +
                  " " + ShellQuote(file));
  Do("windowfocus --sync $(timeout 60 xdotool search --sync --onlyvisible --pid " +
     std::to_string(viewer_) + " --name Folvane)");
}

ViewerOnScreen::~ViewerOnScreen() {
  Stop(viewer_);
  Stop(screen_);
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

int ViewerOnScreen::WaitForEnd() {
  int status = -1;
  if (WaitFor([&] { return waitpid(viewer_, &status, WNOHANG) == viewer_; })) viewer_ = 0;
  return status;
}
