// The operators of page contents.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

// How many operands an operator takes, where an array counts as one; nothing for a word that is no
// operator.
std::optional<std::size_t> qvCountOperands(std::string_view name);
constexpr std::size_t qvAnyOperands = static_cast<std::size_t>(-1);
