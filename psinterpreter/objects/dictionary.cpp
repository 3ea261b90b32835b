/*
 * Keeps entries in a vector and finds them through a table of places, probed from the hash of the
 * key. Keys are first brought to one form, so that equal ones hash alike. A removed entry leaves a
 * gap with a null key, and the gaps go when the table is rebuilt. Put, Remove and SetAccess log
 * the old state before they change a dictionary older than the current save. Insert and Erase do
 * not log, which lets the memory undo changes through them.
 */
#include "psinterpreter/objects/dictionary.h"

#include <algorithm>

#include "psinterpreter/objects/memory.h"

namespace {

// The name may now be found elsewhere, or its value has moved.
void ForgetLookup(const psObject& key) {
  if (key.Is(psType::Name)) key.AsName()->epoch = 0;
}

}  // namespace

void psDict::Trace(psTracer& tracer) const {
  for (const Entry& entry : entries_) {
    tracer.Mark(entry.key);
    tracer.Mark(entry.value);
  }
}

psObject psDict::Normalized(const psObject& key) const {
  switch (key.Type()) {
    case psType::Null:
      psThrow(psErrorCode::TypeCheck);
    case psType::String:
      return Memory().Name(key.AsText());
    case psType::Real: {
      const double value = key.AsNumber();
      const bool is_whole = value == std::trunc(value) && std::fabs(value) < 2147483648.0;
      return is_whole ? psObject::Integer(key.AsInteger()) : key;
    }
    default:
      return key;
  }
}

const psObject* psDict::Find(const psObject& key) const {
  // Goes by the text so that a mere search makes no new name, as Normalized would. Null is simply
  // not found here, where Normalized throws.
  if (key.Is(psType::String)) return Find(key.AsText());
  return key.IsNull() ? nullptr : ValueAt(PlaceOf(Normalized(key)));
}

const psObject* psDict::Find(std::string_view key) const {
  const psName* name = Memory().FindName(key);
  // A text that is no name yet cannot be a key in any dictionary.
  return name ? Find(name) : nullptr;
}

psObject psDict::Get(std::string_view key) const {
  const psObject* value = Find(key);
  if (!value) psThrow(psErrorCode::Undefined);
  return *value;
}

std::optional<psObject> psDict::Find(std::string_view key, psType type) const {
  const psObject* value = Find(key);
  if (!value || !value->Is(type)) return std::nullopt;
  return *value;
}

psDict* psDict::FindDict(std::string_view key) const {
  const auto value = Find(key, psType::Dict);
  // Points to the dictionary found, not to its entry, so it stays good when this one changes.
  return value ? &value->AsDict() : nullptr;
}

std::int32_t psDict::GetInteger(std::string_view key, std::int32_t otherwise) const {
  const psObject* value = Find(key);
  return value && !value->IsNull() ? value->AsInteger() : otherwise;
}

double psDict::GetNumber(std::string_view key, double otherwise) const {
  const psObject* value = Find(key);
  return value && !value->IsNull() ? value->AsNumber() : otherwise;
}

bool psDict::GetBoolean(std::string_view key, bool otherwise) const {
  const psObject* value = Find(key);
  return value && !value->IsNull() ? value->AsBoolean() : otherwise;
}

void psDict::Put(const psObject& given_key, const psObject& value) {
  using Kind = psMemory::Change::Kind;
  const psObject key = given_key.Is(psType::Name) ? given_key : Normalized(given_key);
  psMemory& memory = Memory();
  const bool logs = memory.IsOlderThanSave(*this);
  const std::uint32_t place = PlaceOf(key);
  if (place == nowhere) {
    // Logged before the insertion, which can fail for want of memory. Undoing therefore copes with
    // a key that is not there.
    if (logs) memory.Log({Kind::NewKey, 0, this, key, {}});
    Insert({key, value, logs ? memory.innermost_save_ : 0});
    return;
  }
  Entry& entry = entries_[place];
  // One old value per save is enough. If /a is 1 at save 4, putting 2 logs the 1 and marks the
  // entry with 4, and putting 3 logs nothing. Restoring brings back the 1 with its earlier mark.
  if (logs && entry.logged != memory.innermost_save_) {
    memory.Log({Kind::Value, entry.logged, this, entry.key, entry.value});
    entry.logged = memory.innermost_save_;
  }
  entry.value = value;
}

void psDict::Put(std::string_view key, const psObject& value) {
  Put(Memory().Name(key), value);
}

void psDict::PutAll(const psDict& source) {
  if (&source == this) return;
  for (const Entry& entry : source.entries_) {
    if (!entry.key.IsNull()) Put(entry.key, entry.value);
  }
}

void psDict::Remove(const psObject& key) {
  const std::uint32_t place = PlaceOf(Normalized(key));
  if (place == nowhere) return;
  const Entry& entry = entries_[place];
  if (Memory().IsOlderThanSave(*this)) {
    // Logged whatever the mark says, since the mark vanishes with the entry. A key both added and
    // removed since the save is undone backwards: first inserted, then erased.
    Memory().Log({psMemory::Change::Kind::Value, entry.logged, this, entry.key, entry.value});
  }
  Erase(place);
}

void psDict::Clear() {
  // Erase leaves no gaps at the end, so the last key is never null and each round removes an
  // entry.
  while (!entries_.empty())
    Remove(entries_.back().key);
}

psDict& psDict::Copy() const {
  psDict& copy = Memory().NewDict(capacity_);
  copy.PutAll(*this);
  return copy;
}

void psDict::SetAccess(psAccess access) {
  if (access == access_) return;
  if (Memory().IsOlderThanSave(*this)) {
    // Logged at each change, with the old access held as an integer. Undoing from the newest back
    // ends at the oldest.
    Memory().Log({psMemory::Change::Kind::Access,
                  0,
                  this,
                  {},
                  psObject::Integer(static_cast<std::int32_t>(access_))});
  }
  access_ = access;
}

std::vector<psDict::Entry> psDict::Entries() const {
  std::vector<Entry> entries = entries_;
  std::erase_if(entries, [](const Entry& entry) { return entry.key.IsNull(); });
  return entries;
}

void psDict::Insert(const Entry& entry) {
  // Gaps count here too. The table thus stays at most half full, which lets probing end at a free
  // slot, and the vector never outgrows what was reserved for it.
  if (entries_.size() * 2 == index_.size()) MakeRoom();
  entries_.push_back(entry);
  Index(static_cast<std::uint32_t>(entries_.size() - 1));
  ++length_;
  ForgetLookup(entry.key);
}

void psDict::Erase(std::uint32_t place) {
  const std::size_t mask = index_.size() - 1;
  std::size_t gap = entries_[place].key.Hash() & mask;
  while (index_[gap] != place)
    gap = (gap + 1) & mask;
  // Later members of the run move up where the gap would hide them from their home slot.
  for (std::size_t slot = (gap + 1) & mask; index_[slot] != nowhere; slot = (slot + 1) & mask) {
    const std::size_t home = entries_[index_[slot]].key.Hash() & mask;
    // An entry stays if its home lies after the gap. With homes 2 and 2 in slots 2 and 3, freeing
    // slot 2 moves the second entry there; with home 3 it would stay, as a search for it never
    // passes slot 2.
    if (((slot - home) & mask) < ((slot - gap) & mask)) continue;
    index_[gap] = index_[slot];
    gap = slot;
  }
  index_[gap] = nowhere;

  // Must come before the next line, which wipes the key. The other entries keep their places, as
  // the table refers to them by number.
  ForgetLookup(entries_[place].key);
  entries_[place] = {};
  --length_;
  while (!entries_.empty() && entries_.back().key.IsNull())
    entries_.pop_back();
}

void psDict::MakeRoom() {
  const std::size_t room = index_.size() / 2;
  // Doubles if at least half of the entries are live, and otherwise just squeezes out the gaps. A
  // room of 8 with 4 live entries grows to 16, with 3 it stays 8. Starting from 4 keeps the table
  // a power of two, as the masks need.
  const std::size_t wanted =
      std::size_t{length_} * 2 >= room ? std::max<std::size_t>(room * 2, 4) : room;
  // Charged first, so running out of memory leaves the dictionary unchanged.
  Memory().Grow(*this, (wanted - room) * (sizeof(Entry) + 2 * sizeof(std::uint32_t)));
  std::erase_if(entries_, [](const Entry& entry) { return entry.key.IsNull(); });
  entries_.reserve(wanted);
  index_.assign(wanted * 2, nowhere);
  for (std::uint32_t place = 0; place < entries_.size(); ++place) {
    Index(place);
    ForgetLookup(entries_[place].key);
  }
}

// Does not look for an equal key: callers make sure that there is none.
void psDict::Index(std::uint32_t place) {
  const std::size_t mask = index_.size() - 1;
  std::size_t slot = entries_[place].key.Hash() & mask;
  while (index_[slot] != nowhere)
    slot = (slot + 1) & mask;
  index_[slot] = place;
}
