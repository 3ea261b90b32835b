// A browser's eyes on exported pages. One start shows several of them, each in a frame of its own.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tests/managed/host.h"

struct WebView {
  std::string file;  // in the folder, as an address
  // A script's expression, in which `page` is the frame's document, and `all(selector, function)`
  // joins what the function says of each element.
  std::string question = "''";
};

struct SeenPage {
  std::string answer;
  Picture picture;  // 200 by 200 points from the top left corner
};

std::vector<SeenPage> ShowInBrowser(const TemporaryFolder& folder,
                                    const std::vector<WebView>& views);
// The part of the pixels of the first picture whose colour the second has too, there or next to it.
double ShareInCommon(const Picture& expected, const Picture& seen);
