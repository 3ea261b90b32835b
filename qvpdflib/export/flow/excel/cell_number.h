// Whether the text of a cell is a number, and the format in which a spreadsheet shows it as it
// stood: with its groups, its decimals, its leading zeros, its currency and its sign.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct qvCellNumber {
  double value = 0;
  bool has_decimals = false;
  bool may_be_note = false;  // "(5)" is an amount only among others
  std::u16string format;     // "#,##0.00"; empty = the general one
};

// The separator of decimals is a point or a comma; the other of them, a blank or an apostrophe
// parts groups of three digits. An amount may have its currency beside it, and be negative as in
// books: "(5)" or "5-". Nothing for more digits than a spreadsheet keeps.
std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator);

// "7.10" is a section where it stands before words.
bool qvMayNumberSection(std::u16string_view text);
