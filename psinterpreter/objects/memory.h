// The memory of one interpreter: it makes all objects, counts them against the job's limit
// (VMerror), logs old values for `restore`, and collects what nothing reaches any more.
//
// Collections run only between two operators, and inside psInterpreter::Call they spare all that
// existed when the call began. So an operator may keep objects in its variables as long as it
// runs; what it keeps beyond that must be named by a Trace function.
#pragma once

#include <deque>
#include <memory>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/base.h"
#include "psinterpreter/objects/object.h"

class psTracer {
 public:
  void Mark(const psStorage* storage) {
    if (!storage || storage->marked_) return;
    storage->marked_ = true;
    waiting_.push_back(storage);
  }
  void Mark(const psObject& object) { Mark(object.Storage()); }
  void Mark(std::span<const psObject> objects) {
    for (const psObject& object : objects)
      Mark(object);
  }

 private:
  friend class psMemory;
  std::vector<const psStorage*> waiting_;
};

// Bytes outside of the objects (paths, samples, buffers) that count against the job's limit as
// long as this lives, which may be longer than the interpreter.
class psCharge {
 public:
  psCharge() = default;
  explicit psCharge(psMemory& memory, std::uint64_t bytes = 0);
  psCharge(const psCharge& other);
  psCharge(psCharge&& other) noexcept;
  psCharge& operator=(psCharge other) noexcept;
  ~psCharge();

  // Both throw VMerror. A charge that was made without a memory counts nothing.
  void Set(std::uint64_t bytes);
  void Add(std::uint64_t bytes) { Set(bytes_ + bytes); }

 private:
  struct Account;
  friend class psMemory;
  std::shared_ptr<Account> account_;
  std::uint64_t bytes_ = 0;
};

struct psCharge::Account {
  void Take(std::uint64_t bytes);
  void GiveBack(std::uint64_t bytes);

  Limits limits;
  std::uint64_t held = 0;
};

class psMemory {
 public:
  explicit psMemory(const Limits::Settings& settings);
  ~psMemory();
  Limits& GetLimits() { return account_->limits; }

  // ---- Making objects, all literal. Negative lengths are a rangecheck, huge ones a limitcheck.
  psObject Name(std::string_view text);
  // Null when no object has ever had this name.
  const psName* FindName(std::string_view text) const;
  psObject NewString(std::int64_t length);
  psObject NewString(std::string_view text);
  psObject NewString(std::span<const std::uint8_t> bytes);
  psObject NewArray(std::int64_t length);
  psObject NewArray(std::span<const psObject> elements);
  psObject NewArray(std::initializer_list<psObject> elements) {
    return NewArray(std::span(elements.begin(), elements.size()));
  }
  psDict& NewDict(std::int64_t capacity = 0);
  // Any other kind of storage.
  template <class T, class... Arguments>
  T& New(Arguments&&... arguments) {
    auto storage = std::make_unique<T>(std::forward<Arguments>(arguments)...);
    T& made = *storage;
    Adopt(std::move(storage), sizeof(T));
    return made;
  }
  // Counts more bytes for it until it is collected.
  void Grow(psStorage& storage, std::uint64_t bytes);

  // What is made in global memory stays as it is at a `restore`.
  bool IsGlobal() const { return global_; }
  void SetGlobal(bool global) { global_ = global; }
  class Area {
   public:
    Area(psMemory& memory, bool global) : memory_(memory), before_(memory.global_) {
      memory.global_ = global;
    }
    ~Area() { memory_.global_ = before_; }

   private:
    psMemory& memory_;
    bool before_;
  };

  // ---- Save and restore
  // Answers the number of the new level.
  std::uint32_t Save();
  // Throws invalidrestore for a level that is gone.
  void Restore(std::uint32_t number);
  std::size_t SaveLevel() const { return levels_.size(); }

  // ---- Collecting
  bool WantsCollection() const { return account_->held > next_collection_; }
  void AskForCollection() { next_collection_ = 0; }
  // The tracer has marked the roots. The oldest `spared` pieces of storage are roots too.
  void Collect(psTracer& tracer, std::size_t spared);
  std::size_t StorageCount() const { return storage_.size(); }

 private:
  friend class psCharge;
  friend class psDict;
  friend class psObject;

  // What a `restore` has to put back.
  struct Change {
    enum class Kind : std::uint8_t { Element, Value, NewKey, Access };
    Kind kind;
    std::uint32_t logged;  // the place's mark before
    psStorage* storage;
    psObject key;  // or the index
    psObject value;
  };
  struct Level {
    std::uint32_t number;
    std::size_t changes;  // logged before it
    bool global;
  };

  void Adopt(std::unique_ptr<psStorage> storage, std::uint64_t bytes);
  // Whether a `restore` could want the present content of this storage back.
  bool IsOlderThanSave(const psStorage& storage) const { return storage.born_ < innermost_save_; }
  void Log(const Change& change);
  void LogElement(psArrayStorage& array, std::uint32_t index);
  void Undo(const Change& change);

  std::shared_ptr<psCharge::Account> account_;
  std::deque<psName> names_;
  std::unordered_map<std::string_view, const psName*> names_by_text_;
  std::vector<std::unique_ptr<psStorage>> storage_;  // oldest first
  std::uint64_t next_collection_;
  bool global_ = false;

  std::deque<Change> changes_;
  std::vector<Level> levels_;
  std::uint32_t last_save_ = 0;
  std::uint32_t innermost_save_ = 0;  // 0 outside of all
};
