// Where documents are joined, a name that is taken gets a number.
#pragma once

#include <cstddef>
#include <string>

// The name itself, or with a number behind it that makes it new: the first one, unless some were
// left out.
template <class IsTaken>
std::string qvMakeNewName(const std::string& name, const IsTaken& is_taken) {
  if (!is_taken(name)) return name;
  const auto numbered = [&](std::size_t number) { return name + std::to_string(number); };
  // Thousands may have one name: each step goes twice as far, and then back to where they end.
  std::size_t taken = 0;
  std::size_t free = 1;
  while (is_taken(numbered(free))) {
    taken = free;
    free *= 2;
  }
  while (taken + 1 < free) {
    const std::size_t middle = taken + (free - taken) / 2;
    (is_taken(numbered(middle)) ? taken : free) = middle;
  }
  return numbered(free);
}
