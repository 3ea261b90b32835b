// The grammar of regular expressions in scripts: a pattern becomes a small tree, which the
// matcher's own pattern is then written from. Follows the language's grammar, and takes what
// scripts in documents commonly hold beside it: a lone "{", "}" or "]", a backslash before
// any letter, and "[\w-.]".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "javascript/engine/regexp/character_set.h"

// Can a piece of a pattern match without taking a character? In order of how easily.
enum class JSEmptiness : std::uint8_t { Never, Sometimes, Always };

struct JSRegExpNode {
  enum class Kind : std::uint8_t {
    Empty,
    Set,  // one character out of a set
    TextBegin,
    TextEnd,
    WordBoundary,
    BackReference,
    Group,      // parts[0], captured
    Lookahead,  // parts[0]
    Repeat,     // parts[0]
    Sequence,
    Choice
  };
  static constexpr std::uint32_t endless = 0xFFFFFFFF;

  Kind kind = Kind::Empty;
  bool negated = false;  // Set, WordBoundary, Lookahead
  bool lazy = false;     // Repeat
  int group = 0;         // Group and BackReference, from 1
  std::uint32_t minimum = 0;
  std::uint32_t maximum = 0;
  JSCharacterSet set;
  std::vector<JSRegExpNode> parts;

  // ---- What writing loops needs; worked out when the whole tree is there ----
  JSEmptiness emptiness = JSEmptiness::Always;
  bool prefers_text = true;   // matches no text only when nothing else is left to try
  bool checks_turns = false;  // Repeat: an empty turn must be undone, which takes a group
  int group_count = 0;        // groups in it, itself and those for checks included
};

// Nothing when the pattern breaks the grammar or nests too deeply.
std::optional<JSRegExpNode> JSParseRegExp(std::string_view pattern);
