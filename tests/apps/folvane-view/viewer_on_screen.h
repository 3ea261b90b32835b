// The viewer on a screen of its own, which has no window manager. Other programs work its mouse and
// keys; the screen's pixels lie in a file.
#pragma once

#include <sys/types.h>

#include "tests/support/background.h"
#include "tests/support/files.h"

struct Screenshot {
  struct Box {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Box&) const = default;
  };
  int width = 0;
  std::vector<std::uint32_t> pixels;  // 0xRRGGBB

  std::uint32_t At(int x, int y) const { return pixels.at(y * width + x); }
  // The white paper inside of its frame on the grey backdrop; empty until all of it is there.
  Box FindPage() const;
};

class ViewerOnScreen {
 public:
  explicit ViewerOnScreen(const std::filesystem::path& file);
  ~ViewerOnScreen();

  Screenshot Look() const;
  // A command of the shell, on this screen.
  std::string Run(const std::string& command) const;
  void Do(const std::string& words) const { Run("xdotool " + words); }
  // It then has the keys. False when none with that in its title comes.
  bool WaitForWindow(const std::string& title) const;
  // The exit status, once the viewer has ended.
  int WaitForEnd();

 private:
  TemporaryFolder folder_;
  std::string display_;
  pid_t screen_ = 0;
  pid_t viewer_ = 0;
};
