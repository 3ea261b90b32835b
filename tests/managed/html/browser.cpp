/*
 * Shows several web pages in one run of Chromium and puts a question in script to each.
 * PageOfFrames stacks the files as iframes and, once they are loaded, writes a line of answer for
 * each into a pre element. ShowInBrowser takes the answers from the dumped page and the pictures
 * from the screenshot, matching both to the views by their order. ShareInCommon compares such a
 * picture with a reference.
 */
#include "tests/managed/html/browser.h"

#include <unistd.h>

#include <sstream>

namespace {

// CSS has 96 pixels to the inch and a Picture 72, so 268 * 0.75 = 201.
constexpr int frame_points = 201, frame_pixels = 268;

std::string PageOfFrames(const std::vector<WebView>& views) {
  std::ostringstream page;
  page << "<!DOCTYPE html><meta charset=UTF-8><body style='margin:0'>";
  for (const WebView& view : views) {
    page << "<iframe scrolling=no style='display:block;border:0' width=" << frame_pixels
         << " height=" << frame_pixels << " src='" << view.file << "'></iframe>";
  }
  page << "<pre></pre><script>let page; const all = (selector, say) => "
          "[...page.querySelectorAll(selector)].map(say).join('|'); onload = () => {";
  for (std::size_t i = 0; i < views.size(); ++i) {
    // Whitespace is folded, as a line break within an answer would shift the answers of later
    // views.
    page << "page = frames[" << i << "].document; document.querySelector('pre').append(String("
         << views[i].question << ").replace(/\\s+/g, ' ').trim() + '\\n');";
  }
  page << "}</script>";
  return page.str();
}

}  // namespace

std::vector<SeenPage> ShowInBrowser(const TemporaryFolder& folder,
                                    const std::vector<WebView>& views) {
  WriteFileBytes(folder / "frames.html", PageOfFrames(views));
  const std::string in_folder = "cd " + ShellQuote(folder.Path()) + " && ";
  const CommandResult browser =
      RunCommand(in_folder + "chromium --headless --disable-gpu --disable-quic --no-first-run " +
                 "--disable-background-networking --disable-component-update --disable-sync " +
                 "--allow-file-access-from-files --hide-scrollbars --user-data-dir=profile " +
                 (geteuid() == 0 ? "--no-sandbox " : "") + "--window-size=600," +
                 std::to_string((views.size() + 1) * frame_pixels) +
                 " --screenshot=shot.png --dump-dom frames.html");
  EXPECT_EQ(browser.status, 0) << browser.output;
  std::istringstream answers(browser.output.substr(browser.output.find("<pre>") + 5));
  RunCommand(in_folder + "convert shot.png -crop " + std::to_string(frame_pixels) +
             "x+0+0 +repage -resize 75% -depth 8 rgb:shot.rgb");
  const std::string pixels = ReadFileText(folder / "shot.rgb");
  // The frames lie one below the other in a shot cropped to their width, so frame i is one run of
  // 121203 bytes from i * 121203.
  constexpr std::size_t frame_bytes = 3 * frame_points * frame_points;
  std::vector<SeenPage> pages(views.size());
  for (std::size_t i = 0; i < pages.size(); ++i) {
    std::getline(answers, pages[i].answer);
    pages[i].picture = {{frame_points, frame_points, pixels.substr(i * frame_bytes, frame_bytes)}};
  }
  return pages;
}

double ShareInCommon(const Picture& expected, const Picture& seen) {
  const auto is_near = [](int a, int b) { return ColorDistance(a, b) < 50; };
  int common = 0;
  for (int y = 0; y < expected.height * 20; y += 20) {
    for (int x = 0; x < expected.width * 20; x += 20) {
      const int color = expected.ColorAt(x, y);
      // Allows a shift by one pixel to the right and down. This reads a row past the last one of
      // `expected`, so `seen` must be higher.
      common += is_near(color, seen.ColorAt(x, y)) || is_near(color, seen.ColorAt(x + 20, y + 20));
    }
  }
  return static_cast<double>(common) / (expected.width * expected.height);
}
