/*
 * Keeps one string for each different text in use as a name, so that equal names are the same
 * pointer. Texts are hashed with a random seed and found by linear probing in a table that is at
 * most half full. Strings remember their name, and small indexes have a list of their own. The
 * table keeps nothing alive: a collection calls DropUnmarked before it sweeps.
 */
#include "javascript/engine/names/name_table.h"

#include <algorithm>
#include <cstring>

#include "javascript/engine/values/numbers.h"
#include "platform/base.h"

namespace {

// Eight bytes at a time. Nobody who doesn't know the seed can tell which texts get the same number.
std::uint64_t HashWithSeed(std::string_view text, std::uint64_t seed) {
  __extension__ using Product = unsigned __int128;
  const auto mix = [seed](std::uint64_t hash, std::uint64_t next) {
    constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
    // The seed's lowest bit is cleared, so the odd factor stays odd and can't become zero, which
    // would give all texts the same number.
    const Product product = Product{hash ^ next} * (factor ^ (seed & ~std::uint64_t{1}));
    return static_cast<std::uint64_t>(product) ^ static_cast<std::uint64_t>(product >> 64);
  };
  // The length tells apart texts that the zeros behind the rest make equal, such as "a" and "a"
  // followed by a zero byte.
  std::uint64_t hash = seed ^ text.size();
  std::uint64_t next = 0;
  for (; text.size() >= sizeof next; text.remove_prefix(sizeof next)) {
    std::memcpy(&next, text.data(), sizeof next);
    hash = mix(hash, next);
  }
  char rest[sizeof next] = {};
  text.copy(rest, text.size());
  std::memcpy(&next, rest, sizeof next);
  return mix(hash, next);
}

std::uint32_t ArrayIndex(std::string_view text) {
  // Ten digits can't overflow the 64-bit sum. "0" is an index, but "07" isn't.
  if (text.empty() || text.size() > 10 || (text[0] == '0' && text.size() > 1)) {
    return JSName::not_an_index;
  }
  std::uint64_t value = 0;
  for (const char digit : text) {
    if (digit < '0' || digit > '9') return JSName::not_an_index;
    value = value * 10 + static_cast<std::uint64_t>(digit - '0');
  }
  return value < JSName::not_an_index ? static_cast<std::uint32_t>(value) : JSName::not_an_index;
}

}  // namespace

JSNameTable::JSNameTable(JSHeap& heap) : heap_(heap) {
  qvRandomBytes({reinterpret_cast<std::uint8_t*>(&seed_), sizeof seed_});
}

std::uint32_t JSNameTable::Hash(std::string_view text) const {
  heap_.CountRead(text.size());
  return static_cast<std::uint32_t>(HashWithSeed(text, seed_));
}

JSName JSNameTable::Find(std::string_view text) {
  // Must come before Place, whose answer points into the table and whose search needs a null place
  // to stop at.
  if (2 * count_ >= places_.size()) Grow();
  const std::uint32_t hash = Hash(text);
  JSString*& place = Place(text, hash);
  if (place == nullptr) Enter(place, heap_.MakeString(text), hash);
  return JSName(place);
}

JSName JSNameTable::Find(JSString* string) {
  if (string->name_ == nullptr) {
    if (2 * count_ >= places_.size()) Grow();
    const std::uint32_t hash = Hash(string->Text());
    JSString*& place = Place(string->Text(), hash);
    if (place == nullptr) Enter(place, string, hash);
    string->name_ = place;
  }
  return JSName(string->name_);
}

JSName JSNameTable::Find(std::uint32_t index) {
  if (index >= first_indexes) return Find(JSNumberToText(index));
  if (index >= indexes_.size()) indexes_.resize(first_indexes);
  JSString*& name = indexes_[index];
  if (name == nullptr) name = Find(JSNumberToText(index)).String();
  return JSName(name);
}

JSString*& JSNameTable::Place(std::string_view text, std::uint32_t hash) {
  const std::size_t mask = places_.size() - 1;
  std::size_t place = hash & mask;
  while (places_[place] != nullptr &&
         (places_[place]->hash_ != hash || places_[place]->Text() != text)) {
    place = (place + 1) & mask;
  }
  return places_[place];
}

void JSNameTable::Enter(JSString*& place, JSString* string, std::uint32_t hash) {
  string->hash_ = hash;
  string->index_ = ArrayIndex(string->Text());
  string->name_ = string;
  place = string;
  ++count_;
}

void JSNameTable::Grow() {
  std::vector<JSString*> old = std::move(places_);
  // Reached with count_ at half the size, so 512 names in 1024 places give 2048: the size stays a
  // power of two, which the mask in Place needs.
  places_.assign(std::max<std::size_t>(1024, 4 * count_), nullptr);
  for (JSString* name : old) {
    if (name != nullptr) Place(name->Text(), name->hash_) = name;
  }
}

void JSNameTable::DropUnmarked() {
  // These pointers don't keep their strings; Find fills them again when asked.
  std::fill(indexes_.begin(), indexes_.end(), nullptr);
  std::vector<JSString*> old = std::move(places_);
  places_.assign(old.size(), nullptr);
  count_ = 0;
  for (JSString* name : old) {
    if (name == nullptr || !JSMarker::IsMarked(name)) continue;
    // Entered anew, not just cleared where dead: a gap would end the search in Place before a name
    // that stands behind it.
    Place(name->Text(), name->hash_) = name;
    ++count_;
  }
}
