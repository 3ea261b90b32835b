// Where documents are joined, a name that is taken gets a number.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <unordered_set>

#include "pdf/document/tree.h"
#include "platform/text.h"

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
  std::string Take(const std::string& name) { return TakeParts(name, TextOf(name), {}); }

  // "letter1.pdf" still opens as what it is.
  std::string TakeFile(const std::string& name) {
    const std::string text = TextOf(name);
    const std::size_t point = std::min(text.rfind('.'), text.size());
    const bool has_kind = point > 0 && std::ranges::all_of(text.substr(point), [](char one) {
                            return one == '.' || qvIsAsciiLetter(one) || qvIsAsciiDigit(one);
                          });
    return has_kind ? TakeParts(name, text.substr(0, point), text.substr(point)) : Take(name);
  }

 private:
  static std::string TextOf(const std::string& name) {
    return qvString::FromPDFText(name).ToUTF8();
  }

  // The number stands between both parts of the text.
  std::string TakeParts(const std::string& name, const std::string& before,
                        const std::string& behind) {
    const auto is_taken = [&](const std::string& one) { return texts_.contains(one + behind); };
    const std::string text = before + behind;
    const std::string free = qvMakeNewName(before, is_taken) + behind;
    texts_.insert(free);
    if (free == text) return name;
    qvString made = qvString::FromUTF8(free);
    made.NarrowIfPossible();
    return made.GetBytes();
  }

  std::unordered_set<std::string> texts_;
};
