// What a CMap says: how a string falls into codes, and which font and glyph each code selects. It
// stands under the key "CodeMap" of the CMap's dictionary.
#pragma once

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "fonts/codes/cmap.h"
#include "psinterpreter/execution/interpreter.h"

class psCodeMap final : public psStorage {
 public:
  // Null when the dictionary has none.
  static psCodeMap* Of(const psDict& cmap);
  // An empty one, in place of any other.
  static psCodeMap& MakeFor(psDict& cmap);

  struct Target {
    int font = 0;
    std::uint32_t value = 0;  // a CID, or a code of a font that has codes
    const psName* name = nullptr;
    friend bool operator==(const Target&, const Target&) = default;
  };
  struct Range {
    int length = 0;  // of its codes, in bytes
    std::uint32_t low = 0;
    std::uint32_t high = 0;
    Target first = {};
    friend bool operator==(const Range&, const Range&) = default;
  };
  enum Part { CodeSpaces, Mappings, Undefined };

  // Later ranges hold over earlier ones.
  void Add(Part part, const Range& range);
  // All that the other one says holds here too, below what this one says.
  void Use(const psCodeMap& other);
  void UsePublished(qvCMap::Ref map) { published_ = std::move(map); }

  bool SaysTheSameAs(const psCodeMap& other) const {
    return published_ == other.published_ && std::ranges::equal(parts_, other.parts_);
  }

  // The first code of bytes that are not empty.
  qvCMap::Code Next(std::string_view bytes) const;
  Target Map(qvCMap::Code code) const;

  // Between the operators that build it:
  int current_font = 0;
  std::size_t block_start = 0;  // on the operand stack

 private:
  Target Search(qvCMap::Code code) const;

  std::vector<Range> parts_[3];
  qvCMap::Ref published_;
  mutable std::unordered_map<std::uint64_t, Target> known_;
};

// One that jobs only name, as a new resource; null when the machine doesn't have it.
psDict* psLoadPublishedCMap(psInterpreter& ps, std::string_view name);
// The dictionary itself, or that of a name; undefinedresource when there is none.
psDict& psFindCMap(psInterpreter& ps, const psObject& cmap);
