// Where documents are joined, a name that is taken gets a number.
#pragma once

#include <string>

// The name itself, or with the first number behind it that makes it new.
template <class IsTaken>
std::string qvMakeNewName(const std::string& name, const IsTaken& is_taken) {
  std::string new_name = name;
  for (int number = 1; is_taken(new_name); ++number)
    new_name = name + std::to_string(number);
  return new_name;
}
