// Where documents are joined, a name that is taken gets a number.
#pragma once

#include <cstddef>
#include <string>
#include <unordered_set>

#include "pdf/document/tree.h"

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

// The names in a tree, and of those that join them. Some stand there in 16-bit characters; whoever
// reads them goes by what they say.
class qvTakenNames {
 public:
  qvTakenNames() = default;
  explicit qvTakenNames(qvPDFTree& tree) {
    for (const auto& [key, value] : tree.GetEntries())
      texts_.insert(TextOf(key.name));
  }

  // The name itself or a new one, which is taken from then on.
  std::string Take(const std::string& name) {
    const std::string text = TextOf(name);
    const std::string free =
        qvMakeNewName(text, [&](const std::string& one) { return texts_.contains(one); });
    texts_.insert(free);
    if (free == text) return name;
    qvString made = qvString::FromUTF8(free);
    made.NarrowIfPossible();
    return made.GetBytes();
  }

 private:
  static std::string TextOf(const std::string& name) {
    return qvString::FromPDFText(name).ToUTF8();
  }

  std::unordered_set<std::string> texts_;
};
