// Hebrew and Arabic are drawn from the left like all text, and typed from the right. What is read
// from the left among them, as numbers and foreign words are, keeps its own way.
#pragma once

#include <vector>

class zwDocxParagraph;
class zwDocxTextLine;
class zwDocxTextWriter;

// A run, and what is typed before it.
struct zwDocxTypedRun {
  zwDocxTextWriter* run = nullptr;
  bool follows_tab = false;
  bool follows_blank = false;
};

bool zwDocxIsTypedFromRight(const zwDocxParagraph& paragraph);
// Cuts the runs in which the way of reading changes, and tells each run its own.
std::vector<zwDocxTypedRun> zwDocxInTypedOrder(const zwDocxTextLine& line, bool is_from_right);
