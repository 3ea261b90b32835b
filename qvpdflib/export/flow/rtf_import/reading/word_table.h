// What control words do to one subject, as a table.
#pragma once

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "dc/drawing/pen.h"
#include "export/flow/rtf_import/reading/rtf_scanner.h"

namespace rtf_import {

// The number behind a word, in the forms in which it is wanted.
struct Number {
  std::optional<std::int32_t> given;
  COLORREF color = qvNoColor;  // of that index in the file's table; none for the automatic one

  std::int32_t Within(std::int32_t least, std::int32_t most) const {
    return std::clamp(given.value_or(0), least, most);
  }
  bool IsOn() const { return given != 0; }
  std::int32_t Offset() const { return Within(-longest, longest); }
  std::int32_t Length() const { return Within(0, longest); }
  COLORREF ColorOrBlack() const { return color == qvNoColor ? 0 : color; }

  static constexpr std::int32_t longest = 300'000;  // twips; above the largest paper
};

template <class Subject>
using WordTable = std::unordered_map<std::string_view, void (*)(Subject&, Number)>;

// False when the table doesn't have the word.
template <class Subject>
bool Apply(const WordTable<Subject>& table, std::string_view word, Subject& subject,
           Number number) {
  const auto found = table.find(word);
  if (found != table.end()) found->second(subject, number);
  return found != table.end();
}

}  // namespace rtf_import
