// Hash maps whose keys are qvStrings, quick from a handful of names to millions. They are
// visited in the order in which the keys came in:
//   for (auto& [key, value] : map) ...
// A key may be removed while the map is visited; adding one ends every pointer and iterator
// into the map.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <string_view>
#include <utility>
#include <vector>

#include "core/text/string.h"
#include "core/values/array.h"
#include "core/values/object_base.h"
#include "platform/text.h"

// Whether 8-bit and wide strings with the same units are one key. Such keys are kept wide.
enum class KeyWidth { Matters, Ignored };

template <class Value>
class qvStringMap {
 public:
  struct Entry {
    qvString key;  // not to be changed
    Value value;
  };

  explicit qvStringMap(KeyWidth width = KeyWidth::Matters) : width_(width) {}

  std::size_t GetCount() const { return nodes_.size() - removed_; }
  bool IsEmpty() const { return GetCount() == 0; }

  // The value of a key, null when it is missing. Text stands for a key of its width.
  template <class Key>
  Value* Lookup(const Key& key) {
    const std::uint32_t node = Find(key);
    return node == none ? nullptr : &nodes_[node].entry.value;
  }
  template <class Key>
  const Value* Lookup(const Key& key) const {
    return const_cast<qvStringMap*>(this)->Lookup(key);
  }

  // The value of a key, which is added when it is missing.
  Value& operator[](const qvString& key) {
    const std::uint32_t found = Find(key);
    return nodes_[found == none ? Add(key) : found].entry.value;
  }
  void SetAt(const qvString& key, Value value) { (*this)[key] = std::move(value); }

  // False when the key is missing.
  template <class Key>
  bool RemoveKey(const Key& key) {
    const std::uint32_t found = Find(key);
    if (found == none) return false;
    // The node stays as a mark for searches and visits until the next one is added.
    nodes_[found].entry = {};
    nodes_[found].removed = true;
    ++removed_;
    return true;
  }
  void RemoveAll() {
    std::vector<Node>().swap(nodes_);
    std::vector<Slot>().swap(slots_);
    removed_ = 0;
  }

  // In ascending order of their UTF-16 units.
  qvArray<qvString> GetSortedKeys() const {
    qvArray<qvString> keys;
    for (const Entry& entry : *this)
      keys.Add(entry.key);
    std::stable_sort(keys.begin(), keys.end(), ComesBefore);
    return keys;
  }

 private:
  struct Node {
    Entry entry;
    std::uint32_t hash;
    bool removed = false;
  };
  struct Slot {
    std::uint32_t hash;
    std::uint32_t node = none;
  };
  static constexpr std::uint32_t none = std::numeric_limits<std::uint32_t>::max();
  // So many nodes are searched one by one, without slots.
  static constexpr std::size_t few = 8;

  template <class NodePointer, class EntryReference>
  class Visitor {
   public:
    Visitor(NodePointer node, NodePointer end) : node_(node), end_(end) { SkipRemoved(); }
    EntryReference operator*() const { return node_->entry; }
    auto* operator->() const { return &node_->entry; }
    Visitor& operator++() {
      ++node_;
      SkipRemoved();
      return *this;
    }
    bool operator==(const Visitor& other) const { return node_ == other.node_; }

   private:
    void SkipRemoved() {
      while (node_ != end_ && node_->removed)
        ++node_;
    }
    NodePointer node_;
    NodePointer end_;
  };

 public:
  auto begin() { return Visitor<Node*, Entry&>(nodes_.data(), End()); }
  auto end() { return Visitor<Node*, Entry&>(End(), End()); }
  auto begin() const { return Visitor<const Node*, const Entry&>(nodes_.data(), End()); }
  auto end() const { return Visitor<const Node*, const Entry&>(End(), End()); }

 private:
  Node* End() { return nodes_.data() + nodes_.size(); }
  const Node* End() const { return nodes_.data() + nodes_.size(); }

  std::uint32_t Find(const qvString& key) const {
    return key.IsUnicode() ? Find(key.Wide()) : Find(key.Bytes());
  }
  std::uint32_t Find(std::string_view text) const { return FindText(text); }
  std::uint32_t Find(std::u16string_view text) const { return FindText(text); }

  template <class C>
  std::uint32_t FindText(std::basic_string_view<C> text) const {
    if (nodes_.empty()) return none;
    const auto hash = static_cast<std::uint32_t>(HashText(text));
    if (slots_.empty()) {
      for (std::size_t i = 0; i < nodes_.size(); ++i) {
        if (nodes_[i].hash == hash && IsKeyOf(nodes_[i], text))
          return static_cast<std::uint32_t>(i);
      }
      return none;
    }
    const std::size_t mask = slots_.size() - 1;
    for (std::size_t at = hash & mask; slots_[at].node != none; at = (at + 1) & mask) {
      if (slots_[at].hash == hash && IsKeyOf(nodes_[slots_[at].node], text)) return slots_[at].node;
    }
    return none;
  }

  template <class C>
  bool IsKeyOf(const Node& node, std::basic_string_view<C> text) const {
    if (node.removed) return false;
    const qvString& key = node.entry.key;
    if constexpr (sizeof(C) == 2) {
      return key.IsUnicode() && key.Wide() == text;
    } else {
      if (!key.IsUnicode()) return key.Bytes() == text;
      const std::u16string_view wide = key.Wide();
      return width_ == KeyWidth::Ignored &&
             std::equal(wide.begin(), wide.end(), text.begin(), text.end(),
                        [](char16_t a, char b) { return a == static_cast<unsigned char>(b); });
    }
  }

  std::uint32_t Add(const qvString& key) {
    if (nodes_.size() >= none - 1) throw qvResultException(E_OUTOFMEMORY);
    if (nodes_.empty()) nodes_.reserve(few);
    // Only when it is worth the way through all nodes.
    if (nodes_.size() == nodes_.capacity() && removed_ > nodes_.size() / 4) DropRemoved();
    Node node{{key, Value()}, static_cast<std::uint32_t>(key.Hash())};
    if (width_ == KeyWidth::Ignored) node.entry.key.Resize(2);
    nodes_.push_back(std::move(node));
    const auto number = static_cast<std::uint32_t>(nodes_.size() - 1);
    if (nodes_.size() > few && nodes_.size() * 3 / 2 > slots_.size()) {
      MakeSlots();
    } else if (!slots_.empty()) {
      SetSlot(number);
    }
    return number;
  }

  void DropRemoved() {
    std::erase_if(nodes_, [](const Node& node) { return node.removed; });
    removed_ = 0;
    if (!slots_.empty()) MakeSlots();
  }

  void MakeSlots() {
    std::size_t count = 4 * few;
    while (count < nodes_.size() * 2)
      count *= 2;
    slots_.assign(count, Slot{});
    for (std::size_t i = 0; i < nodes_.size(); ++i)
      SetSlot(static_cast<std::uint32_t>(i));
  }

  void SetSlot(std::uint32_t node) {
    const std::size_t mask = slots_.size() - 1;
    std::size_t at = nodes_[node].hash & mask;
    while (slots_[at].node != none)
      at = (at + 1) & mask;
    slots_[at] = {nodes_[node].hash, node};
  }

  static bool ComesBefore(const qvString& a, const qvString& b) {
    const int common = std::min(a.GetLength(), b.GetLength());
    for (int i = 0; i < common; ++i) {
      if (a.GetAt(i) != b.GetAt(i)) return a.GetAt(i) < b.GetAt(i);
    }
    return a.GetLength() < b.GetLength();
  }

  std::vector<Node> nodes_;  // in order of arrival
  std::vector<Slot> slots_;  // a power of two of them, the nodes found by their hashes
  std::size_t removed_ = 0;
  KeyWidth width_;
};

// The names under which the engine's other folders know their maps. The first keeps pointers
// that belong to somebody else; the last keeps a reference to each object.
template <class T>
using qvMapQvStringToPtr = qvStringMap<T*>;
using qvMapStringToString = qvStringMap<qvString>;
using qvMapQvStringToQvPDFObj = qvStringMap<qvRef<qvPDFObjBase>>;
