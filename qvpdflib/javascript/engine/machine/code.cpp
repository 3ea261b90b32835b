/*
 * Looks things up in compiled code and keeps alive what it refers to. Position and FindHandler
 * turn a pointer into an index and search a table of ranges by it, so the pointer must lie in this
 * object's own instructions. During marking, the memory of the lists is counted as well.
 */
#include "javascript/engine/machine/code.h"

#include <algorithm>

std::size_t JSCode::OuterSize() const {
  const auto size = [](const auto& list) { return list.capacity() * sizeof(list[0]); };
  return size(instructions) + size(constants) + size(properties) + size(functions) + size(regexps) +
         size(handlers) + size(locations);
}

JSPosition JSCode::Position(const JSInstruction* instruction) const {
  const auto index = static_cast<std::uint32_t>(instruction - instructions.data());
  // Finds the first entry that begins behind the index; the one before it applies. With entries at
  // 0, 4 and 9, index 6 belongs to 4. The entries have to be sorted.
  const auto next = std::upper_bound(
      locations.begin(), locations.end(), index,
      [](std::uint32_t wanted, const Location& location) { return wanted < location.begin; });
  if (next == locations.begin()) return {};
  return {std::prev(next)->line, std::prev(next)->column, chunk_name};
}

const JSInstruction* JSCode::FindHandler(const JSInstruction* instruction) const {
  const auto index = static_cast<std::uint32_t>(instruction - instructions.data());
  // The first range that fits wins, so the order of handlers matters.
  for (const Handler& handler : handlers) {
    if (index >= handler.begin && index < handler.end) return &instructions[handler.target];
  }
  return nullptr;
}

void JSCode::Mark(JSMarker& marker) const {
  marker.CountMemory(OuterSize());
  for (const JSValue constant : constants)
    marker.Mark(constant);
  for (const JSPropertyCache& property : properties) {
    marker.Mark(property.name);
    // What it remembers may be gone afterwards.
    property.Forget();
  }
  for (const JSCode* function : functions)
    marker.Mark(function);
  for (const RegExp& regexp : regexps)
    marker.Mark(regexp.pattern);
  for (const JSScopeLayout& layout : layouts) {
    for (const JSScopeLayout::Variable& variable : layout.variables)
      marker.Mark(variable.name);
  }
}
