// A dictionary: entries in the order of their definition, found through a hash index. Keys
// compare as `eq` does, so a string stands for its name and 1.0 for 1. It grows as needed, and
// logs its changes for `restore` itself.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "psinterpreter/objects/object.h"

class psDict final : public psStorage {
 public:
  explicit psDict(std::uint32_t capacity) : capacity_(capacity) {}
  void Trace(psTracer& tracer) const override;

  // Null when the key is missing. The pointer is good until the dictionary changes.
  const psObject* Find(const psObject& key) const;
  const psObject* Find(std::string_view key) const;
  const psObject* Find(const psName* key) const { return ValueAt(PlaceOf(psObject::Name(key))); }
  // Throws undefined when the key is missing.
  psObject Get(std::string_view key) const;
  // Nothing when the key is missing or its value of another type.
  std::optional<psObject> Find(std::string_view key, psType type) const;
  psDict* FindDict(std::string_view key) const;
  // `otherwise` when the key is missing or null; typecheck for another type.
  std::int32_t GetInteger(std::string_view key, std::int32_t otherwise) const;
  double GetNumber(std::string_view key, double otherwise) const;
  bool GetBoolean(std::string_view key, bool otherwise) const;

  void Put(const psObject& key, const psObject& value);
  void Put(std::string_view key, const psObject& value);
  void PutAll(const psDict& source);
  void Remove(const psObject& key);
  void Clear();
  // A new one with the same entries and unlimited access.
  psDict& Copy() const;

  std::uint32_t Length() const { return length_; }
  std::uint32_t Capacity() const { return length_ > capacity_ ? length_ : capacity_; }
  psAccess Access() const { return access_; }
  void SetAccess(psAccess access);

  struct Entry {
    psObject key;  // null where an entry was removed
    psObject value;
    std::uint32_t logged = 0;  // the `save` for which the old value was logged
  };
  // With the gaps that removed entries leave; good until the dictionary changes.
  std::span<const Entry> Places() const { return entries_; }
  // A copy without gaps, for who runs the program while walking.
  std::vector<Entry> Entries() const;

 private:
  friend class psMemory;
  static constexpr std::uint32_t nowhere = UINT32_MAX;

  psObject Normalized(const psObject& key) const;
  std::uint32_t PlaceOf(const psObject& key) const {
    if (index_.empty()) return nowhere;
    const std::size_t mask = index_.size() - 1;
    for (std::size_t slot = key.Hash() & mask;; slot = (slot + 1) & mask) {
      const std::uint32_t place = index_[slot];
      if (place == nowhere || entries_[place].key.IsIdentical(key)) return place;
    }
  }
  const psObject* ValueAt(std::uint32_t place) const {
    return place == nowhere ? nullptr : &entries_[place].value;
  }
  void Insert(const Entry& entry);
  void Erase(std::uint32_t place);
  void MakeRoom();
  void Index(std::uint32_t place);

  std::vector<Entry> entries_;
  std::vector<std::uint32_t> index_;  // places, by linear probing; twice the room of `entries_`
  std::uint32_t length_ = 0;
  std::uint32_t capacity_;  // as the program has asked for
  psAccess access_ = psAccess::Unlimited;
};

inline psObject psObject::Dict(psDict* dictionary) {
  return Holding(psType::Dict, dictionary);
}

inline psDict& psObject::AsDict() const {
  return *static_cast<psDict*>(Pointer<psStorage>(psType::Dict));
}
