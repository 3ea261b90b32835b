// Writes the pattern that the matching library (PCRE2) understands from the tree of a regular
// expression, so that it matches as the script language says.
//
// Two things differ between the two in loops. A turn that takes no text is no turn in scripts:
// where that shows, the loop notes where a turn began in an extra group and asks back at its
// end (a callout with the group's number) whether it moved on. And what a group caught in one
// turn is forgotten in the next: whatever skips a group inside a loop sets it to the empty text,
// which scripts can't tell from a group that never matched.
#pragma once

#include <string>
#include <vector>

#include "javascript/engine/regexp/regexp_tree.h"

struct JSLibraryPattern {
  // Longer text is not meant to be compiled: it was given up.
  static constexpr std::size_t longest = std::size_t{1} << 20;

  std::string text;
  // The library's number for each group of the script's pattern, the whole match first.
  std::vector<int> group_numbers;
  // Compares text that a group caught without regard to case.
  bool folds_references = false;
};

JSLibraryPattern JSWriteLibraryPattern(const JSRegExpNode& root, bool ignore_case, bool multiline);
