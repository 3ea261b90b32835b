/*
 * Numbers texts on two levels: a registry shared by the whole process gives a text its number, and
 * qvStoredTextNames maps such numbers to those of one document's table. Both count from 1, so a
 * number is a position plus one. Save writes the texts themselves in table order, and Load
 * registers them anew and rebuilds both directions. The registry has a lock, the table has none.
 */
#include "fonts/rich_text/rich_text_names.h"

#include <deque>
#include <mutex>
#include <string>

#include "core/streams/stream.h"

namespace {

struct Registry {
  std::mutex lock;
  std::deque<std::u16string> names;  // never moves a text
  // The keys are views into names, so a text there must neither move nor change while this map
  // lives.
  std::unordered_map<std::u16string_view, std::int32_t> numbers;
};

Registry& GetRegistry() {
  static Registry registry;
  return registry;
}

}  // namespace

std::int32_t qvRegisterFontName(std::u16string_view name) {
  if (name.empty()) return 0;
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.lock);
  const auto found = registry.numbers.find(name);
  if (found != registry.numbers.end()) return found->second;
  registry.names.emplace_back(name);
  const auto number = static_cast<std::int32_t>(registry.names.size());
  registry.numbers.emplace(registry.names.back(), number);
  return number;
}

std::u16string_view qvGetRegisteredFontName(std::int32_t number) {
  Registry& registry = GetRegistry();
  const std::lock_guard guard(registry.lock);
  if (number < 1 || static_cast<std::size_t>(number) > registry.names.size()) return {};
  return registry.names[static_cast<std::size_t>(number) - 1];
}

std::int32_t qvStoredTextNames::Store(std::int32_t registered) {
  if (qvGetRegisteredFontName(registered).empty()) return -1;
  const auto next = static_cast<std::int32_t>(registered_.size() + 1);
  // A known text keeps its entry and its number; next counts for a new one alone.
  const auto [place, is_new] = stored_as_.emplace(registered, next);
  if (is_new) registered_.push_back(registered);
  return place->second;
}

std::int32_t qvStoredTextNames::GetRegistered(std::int32_t stored) const {
  if (stored < 1 || static_cast<std::size_t>(stored) > registered_.size()) return -1;
  return registered_[static_cast<std::size_t>(stored) - 1];
}

std::size_t qvStoredTextNames::Save(qvIOBasic& stream) const {
  std::size_t written = stream.WriteUInt32(static_cast<std::uint32_t>(registered_.size()), false);
  for (const std::int32_t registered : registered_) {
    written += stream.WriteCountedStringW(qvGetRegisteredFontName(registered));
  }
  return written;
}

bool qvStoredTextNames::Load(qvIOBasic& stream) {
  registered_.clear();
  stored_as_.clear();
  std::uint32_t count = 0;
  if (!stream.Read(&count, sizeof count) || stream.LastCount() != sizeof count) return false;
  std::u16string name;
  for (std::uint32_t i = 0; i < count; ++i) {
    if (!stream.ReadCountedStringW(name)) return false;
    const std::int32_t registered = qvRegisterFontName(name);
    // An empty text keeps its place as -1, so that later ones don't slip: after "a", "" and "b",
    // the last still has number 3.
    registered_.push_back(registered == 0 ? -1 : registered);
    stored_as_.emplace(registered, static_cast<std::int32_t>(registered_.size()));
  }
  return true;
}
