/*
 * Owns the storage behind strings, arrays and dictionaries, and charges what it holds against a
 * limit. Making or growing something takes bytes from a shared account first, and failing there is
 * a VMerror. Save notes how long the log of changes is, and Restore undoes the log back to that
 * length. Collect marks what can be reached, the logged values included, then frees the rest and
 * gives its bytes back. The bytes noted in each storage must match those taken from the account
 * for it, or the balance drifts.
 */
#include "psinterpreter/objects/memory.h"

#include <algorithm>

#include "psinterpreter/objects/dictionary.h"

namespace {

// What the allocator and the lists of the memory spend on each piece.
constexpr std::uint64_t storage_overhead = 56;
constexpr std::uint64_t name_overhead = 112;
constexpr std::uint64_t least_between_collections = 2 << 20;
constexpr std::size_t max_save_levels = 10'000;

// Turns away a bad length before anything is made: a negative one as a rangecheck, one that is too
// large as a limitcheck.
std::size_t CheckedLength(std::int64_t length) {
  if (length < 0) psThrow(psErrorCode::RangeCheck);
  if (length > psObject::max_length) psThrow(psErrorCode::LimitCheck);
  return static_cast<std::size_t>(length);
}

}  // namespace

// ---- Charges -------------------------------------------------------------------

void psCharge::Account::Take(std::uint64_t bytes) {
  // Throws before `held` is touched, so a refused request leaves it as it was.
  if (!limits.Take(bytes)) psThrow(psErrorCode::VMError);
  held += bytes;
}

void psCharge::Account::GiveBack(std::uint64_t bytes) {
  limits.GiveBack(bytes);
  held -= bytes;
}

psCharge::psCharge(psMemory& memory, std::uint64_t bytes) : account_(memory.account_) {
  Set(bytes);
}

// A copy is charged anew for the same amount, so copying can throw a VMerror.
psCharge::psCharge(const psCharge& other) : account_(other.account_) {
  Set(other.bytes_);
}

// The source keeps its account but no bytes, so its destructor gives back nothing.
psCharge::psCharge(psCharge&& other) noexcept
    : account_(other.account_), bytes_(std::exchange(other.bytes_, 0)) {}

// The argument is copied or moved before the body starts, so a VMerror leaves this charge as it
// was. The old bytes are given back when `other` is destroyed.
psCharge& psCharge::operator=(psCharge other) noexcept {
  std::swap(account_, other.account_);
  std::swap(bytes_, other.bytes_);
  return *this;
}

psCharge::~psCharge() {
  if (account_) account_->GiveBack(bytes_);
}

// Moves only the difference: from 100 to 250 takes 150, and from 250 to 40 gives back 210. The new
// size is noted last, after Take can no longer throw. Without an account nothing is counted.
void psCharge::Set(std::uint64_t bytes) {
  if (!account_) return;
  if (bytes > bytes_) {
    account_->Take(bytes - bytes_);
  } else {
    account_->GiveBack(bytes_ - bytes);
  }
  bytes_ = bytes;
}

// ---- Making objects ------------------------------------------------------------

psMemory::psMemory(const Limits::Settings& settings)
    : account_(std::make_shared<psCharge::Account>(psCharge::Account{Limits(settings)})),
      next_collection_(std::min(least_between_collections, settings.memory / 2)) {}

psMemory::~psMemory() = default;

psObject psMemory::Name(std::string_view text) {
  // Equal texts share one psName, charged once when it is made. Its address goes into the objects
  // and the map, so `names_` must not move its elements.
  if (const psName* known = FindName(text)) return psObject::Name(known);
  account_->Take(name_overhead + text.size());
  const psName& name = names_.emplace_back(psName{std::string(text)});
  names_by_text_.emplace(name.text, &name);
  return psObject::Name(&name);
}

const psName* psMemory::FindName(std::string_view text) const {
  const auto found = names_by_text_.find(text);
  return found == names_by_text_.end() ? nullptr : found->second;
}

psObject psMemory::NewString(std::int64_t length) {
  const std::size_t size = CheckedLength(length);
  auto& string = New<psStringStorage>();
  // Charged before the resize, so that a length beyond the limit fails before the bytes are asked
  // for.
  Grow(string, size);
  string.bytes.resize(size);
  return psObject::String(&string);
}

psObject psMemory::NewString(std::string_view text) {
  return NewString(std::span(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()));
}

psObject psMemory::NewString(std::span<const std::uint8_t> bytes) {
  const psObject string = NewString(std::ssize(bytes));
  std::ranges::copy(bytes, string.AsBytes().begin());
  return string;
}

psObject psMemory::NewArray(std::int64_t length) {
  const std::size_t size = CheckedLength(length);
  auto& array = New<psArrayStorage>();
  Grow(array, size * sizeof(psObject));
  array.elements.resize(size);
  return psObject::Array(&array);
}

psObject psMemory::NewArray(std::span<const psObject> elements) {
  const std::size_t size = CheckedLength(std::ssize(elements));
  auto& array = New<psArrayStorage>();
  Grow(array, size * sizeof(psObject));
  array.elements.assign(elements.begin(), elements.end());
  return psObject::Array(&array);
}

// The capacity is merely noted. Room for entries is charged as the dictionary grows.
psDict& psMemory::NewDict(std::int64_t capacity) {
  return New<psDict>(static_cast<std::uint32_t>(CheckedLength(capacity)));
}

void psMemory::Adopt(std::unique_ptr<psStorage> storage, std::uint64_t bytes) {
  storage->memory_ = this;
  // Save never hands out the number that stands for global storage. Other storage takes the number
  // of the latest save, even if that one has been restored since.
  storage->born_ = global_ ? psStorage::global : last_save_;
  // Before the storage joins the list: if this throws, the pointer still owns it and frees it.
  Grow(*storage, bytes + storage_overhead);
  storage_.push_back(std::move(storage));
}

// Counted twice, in the account and in the storage, so that Collect knows what to give back.
void psMemory::Grow(psStorage& storage, std::uint64_t bytes) {
  account_->Take(bytes);
  storage.bytes_ += bytes;
}

// ---- Save and restore ----------------------------------------------------------

std::uint32_t psMemory::Save() {
  if (levels_.size() == max_save_levels || last_save_ + 1 == psStorage::global) {
    psThrow(psErrorCode::LimitCheck);
  }
  // Numbers go up and are not used again after a restore, so the marks that older saves left on
  // entries and elements cannot be taken for those of a new one.
  innermost_save_ = ++last_save_;
  levels_.push_back({innermost_save_, changes_.size(), global_});
  return innermost_save_;
}

void psMemory::Restore(std::uint32_t number) {
  // The levels are in ascending order, which the binary search needs. With levels 3, 5 and 8,
  // restoring 5 drops 5 and 8 and makes 3 the innermost again; restoring 8 after that is an
  // invalidrestore.
  const auto level = std::ranges::lower_bound(levels_, number, {}, &Level::number);
  if (level == levels_.end() || level->number != number) psThrow(psErrorCode::InvalidRestore);
  // Newest first, so that the oldest value of a place is written last and stays. Storage made
  // since the save is not freed here but by Collect, once nothing reaches it.
  while (changes_.size() > level->changes) {
    Undo(changes_.back());
    changes_.pop_back();
    account_->GiveBack(sizeof(Change));
  }
  global_ = level->global;
  levels_.erase(level, levels_.end());
  innermost_save_ = levels_.empty() ? 0 : levels_.back().number;
}

void psMemory::Log(const Change& change) {
  account_->Take(sizeof(Change));
  changes_.push_back(change);
}

// To be called before the element is overwritten, as it logs what the array holds now. The marks
// are made at the first logged change, so arrays that never need them do not pay for them.
void psMemory::LogElement(psArrayStorage& array, std::uint32_t index) {
  if (array.logged.empty()) {
    Grow(array, array.elements.size() * sizeof(std::uint32_t));
    array.logged.resize(array.elements.size());
  }
  if (array.logged[index] == innermost_save_) return;
  Log({Change::Kind::Element, array.logged[index], &array,
       psObject::Integer(static_cast<std::int32_t>(index)), array.elements[index]});
  array.logged[index] = innermost_save_;
}

// Writes past Put and its like, which would log the undoing itself. The earlier mark comes back
// with the value, so that an outer save still knows what it has logged.
void psMemory::Undo(const Change& change) {
  if (change.kind == Change::Kind::Element) {
    auto& array = static_cast<psArrayStorage&>(*change.storage);
    const auto index = static_cast<std::size_t>(change.key.AsInteger());
    array.elements[index] = change.value;
    array.logged[index] = change.logged;
    return;
  }
  auto& dictionary = static_cast<psDict&>(*change.storage);
  if (change.kind == Change::Kind::Access) {
    dictionary.access_ = static_cast<psAccess>(change.value.AsInteger());
    return;
  }
  const std::uint32_t place = dictionary.PlaceOf(change.key);
  const psDict::Entry old{change.key, change.value, change.logged};
  if (change.kind == Change::Kind::NewKey) {
    // The key is missing if its insertion failed after it was logged.
    if (place != psDict::nowhere) dictionary.Erase(place);
  } else if (place == psDict::nowhere) {
    // A removed entry comes back at the end of the order, not in its former place.
    dictionary.Insert(old);
  } else {
    dictionary.entries_[place] = old;
  }
}

// ---- Collecting ----------------------------------------------------------------

void psMemory::Collect(psTracer& tracer, std::size_t spared) {
  // The first `spared` pieces are kept whether reached or not, along with all that they refer to.
  // Erasing below keeps the order, so they remain the first.
  for (std::size_t i = 0; i < spared; ++i)
    tracer.Mark(storage_[i].get());
  // A logged value may be held by the log alone, and Restore would otherwise bring back something
  // freed.
  for (const Change& change : changes_) {
    tracer.Mark(change.storage);
    tracer.Mark(change.key);
    tracer.Mark(change.value);
  }
  // A list of work in place of recursion, so deeply nested objects do not use up the native stack.
  while (!tracer.waiting_.empty()) {
    const psStorage* storage = tracer.waiting_.back();
    tracer.waiting_.pop_back();
    storage->Trace(tracer);
  }
  std::erase_if(storage_, [this](const std::unique_ptr<psStorage>& storage) {
    // Clears the mark of a survivor in the same pass, ready for the next collection.
    if (std::exchange(storage->marked_, false)) return false;
    account_->GiveBack(storage->bytes_);
    return true;
  });

  // Waiting until as much again is held keeps the work in proportion to what is allocated.
  const std::uint64_t held = account_->held;
  const std::uint64_t limit = account_->limits.Get().memory;
  // With a limit of 64 MiB and 10 held, the next collection is due at 20. With 60 held, half of
  // the remaining 4 is less, so it is due at 62. Near the limit that half shrinks to nothing, and
  // a 1024th of the limit keeps collections from following each other at once.
  const std::uint64_t step =
      std::min(std::max(held, least_between_collections), (limit - held) / 2);
  next_collection_ = held + std::max(step, limit / 1024);
}
