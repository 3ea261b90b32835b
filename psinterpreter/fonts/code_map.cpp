/*
 * Gathers the ranges of a CMap while it is built, then cuts strings into codes with Next and looks
 * each code up with Map. A CMap can also rest on a published one, which is asked once the code
 * spaces or mappings added here give no match. The last two functions turn a name into a CMap
 * dictionary and define a published one as a resource when it is first needed.
 */
#include "psinterpreter/fonts/code_map.h"

#include <algorithm>
#include <ranges>

#include "psinterpreter/execution/resources.h"

psCodeMap* psCodeMap::Of(const psDict& cmap) {
  const auto map = cmap.Find("CodeMap", psType::FontId);
  // Other kinds of storage can stand behind a font ID too; the cast turns those into null.
  return map ? dynamic_cast<psCodeMap*>(map->Storage()) : nullptr;
}

psCodeMap& psCodeMap::MakeFor(psDict& cmap) {
  // The table goes into the same kind of memory as its dictionary, since a global dictionary may
  // not refer to local values.
  const psMemory::Area area(cmap.Memory(), cmap.IsGlobal());
  psCodeMap& map = cmap.Memory().New<psCodeMap>();
  cmap.Put("CodeMap", psObject::Holding(psType::FontId, &map));
  return map;
}

void psCodeMap::Add(Part part, const Range& range) {
  constexpr std::size_t most_code_spaces = 256;
  if (part == CodeSpaces && parts_[part].size() >= most_code_spaces)
    psThrow(psErrorCode::LimitCheck);
  Memory().Grow(*this, 2 * sizeof range);
  parts_[part].push_back(range);
  // A remembered answer may come from a range that this one now overrides.
  if (!known_.empty()) known_ = {};
}

void psCodeMap::Use(const psCodeMap& other) {
  // Appending to the vector that the loop below reads would invalidate the loop.
  if (&other == this) return;
  for (const Part part : {CodeSpaces, Mappings, Undefined}) {
    std::vector<Range>& ranges = parts_[part];
    const std::ptrdiff_t own = std::ssize(ranges);
    for (const Range& range : other.parts_[part])
      Add(part, range);
    // Own ranges a b and the other's x y stand as a b x y and become x y a b. Search starts at the
    // end and so meets the own ones first.
    std::ranges::rotate(ranges, ranges.begin() + own);
  }
  if (other.published_) published_ = other.published_;
}

// Each byte has its own bounds.
static bool IsInCodeSpace(const psCodeMap::Range& space, std::uint32_t code) {
  // In a space from 8140 to 9FFC (hex), 8230 is outside although it lies between them as a number:
  // its last byte, 30, is below 40.
  for (int shift = 0; shift < 8 * space.length; shift += 8) {
    const auto byte = [&](std::uint32_t value) { return value >> shift & 255; };
    if (byte(code) < byte(space.low) || byte(code) > byte(space.high)) return false;
  }
  return true;
}

qvCMap::Code psCodeMap::Next(std::string_view bytes) const {
  const std::vector<Range>& spaces = parts_[CodeSpaces];
  const int shortest =
      spaces.empty() ? 2 : std::ranges::min(spaces | std::views::transform(&Range::length));
  qvCMap::Code code{0, 0}, outside;
  for (const char byte : bytes.substr(0, 4)) {
    code = {code.value << 8 | static_cast<std::uint8_t>(byte), code.length + 1};
    // When no space matches, this code is the answer: as long as the shortest space, or less where
    // the string ends earlier.
    if (code.length <= shortest) outside = code;
    for (const Range& space : spaces) {
      if (space.length == code.length && IsInCodeSpace(space, code.value)) return code;
    }
  }
  return published_ ? published_->Next(bytes) : outside;
}

psCodeMap::Target psCodeMap::Search(qvCMap::Code code) const {
  const auto find = [&](Part part) -> const Range* {
    for (const Range& range : parts_[part] | std::views::reverse) {
      if (range.length == code.length && code.value >= range.low && code.value <= range.high)
        return &range;
    }
    return nullptr;
  };
  if (const Range* const range = find(Mappings))
    return {range->first.font, range->first.value + (code.value - range->low), range->first.name};
  // CID 0 counts as no answer and leaves the decision to the Undefined ranges, which give one
  // target to all their codes, without an offset.
  if (const std::uint32_t cid = published_ ? published_->GetCID(code.value) : 0) return {0, cid};
  const Range* const range = find(Undefined);
  return range ? range->first : Target();
}

psCodeMap::Target psCodeMap::Map(qvCMap::Code code) const {
  constexpr std::size_t most_known = 4096;
  if (known_.size() >= most_known) known_.clear();
  // The length is in the key because the one-byte code 41 and the two-byte code 0041 are different
  // codes.
  const auto [known, is_new] =
      known_.try_emplace(static_cast<std::uint64_t>(code.length) << 32 | code.value);
  if (is_new) known->second = Search(code);
  return known->second;
}

psDict* psLoadPublishedCMap(psInterpreter& ps, std::string_view name) {
  const qvCMap::Ref published = qvCMap::Find(name);
  if (!published) return nullptr;
  psMemory& memory = ps.Memory();
  const psMemory::Area area(memory, true);
  psDict& collection = memory.NewDict(3);
  const std::string& ordering = published->GetOrdering();
  collection.Put("Registry", memory.NewString(std::string_view("Adobe")));
  collection.Put("Ordering", memory.NewString(ordering.empty() ? "Identity" : ordering));
  collection.Put("Supplement", psObject::Integer(0));
  psDict& cmap = memory.NewDict(5);
  cmap.Put("CMapName", ps.Name(name));
  cmap.Put("CMapType", psObject::Integer(1));
  cmap.Put("WMode", psObject::Integer(published->IsVertical()));
  cmap.Put("CIDSystemInfo", psObject::Dict(&collection));
  psCodeMap::MakeFor(cmap).UsePublished(published);
  psDefineResource(ps, "CMap", ps.Name(name), psObject::Dict(&cmap));
  return &cmap;
}

psDict& psFindCMap(psInterpreter& ps, const psObject& cmap) {
  if (cmap.Is(psType::Dict)) return cmap.AsDict();
  if (const auto defined = psFindResource(ps, "CMap", cmap)) return defined->AsDict();
  psDict* const published = psLoadPublishedCMap(ps, cmap.AsText());
  if (!published) psThrow(psErrorCode::UndefinedResource);
  return *published;
}
