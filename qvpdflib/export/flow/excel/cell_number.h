// Whether the text of a cell is a number, and the format in which a spreadsheet shows it as it
// stood: with its groups, its decimals and its leading zeros.
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct qvCellNumber {
  double value = 0;
  bool has_decimals = false;
  std::u16string format;  // "#,##0.00"; empty = the general one
};

// The separator of decimals is a point or a comma; the other of them, or a blank, parts groups of
// three digits. Nothing for more digits than a spreadsheet keeps.
std::optional<qvCellNumber> qvReadCellNumber(std::u16string_view text, char16_t separator);
