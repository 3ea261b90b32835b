// The heap that owns every string and object of one document's scripts, and the local roots
// through which native code makes values and keeps them.
//
// The collector runs only while script code runs: at the turns of its loops and at its calls.
// Native code is interrupted by it only where it calls a script itself (JSObject::Call, and
// Get, Put or a conversion that ends in one). Everything made or handed back through a
// JSLocalRoots stays until that set closes, so a native function needs no further care; one
// that makes many values in a loop opens a set for each turn.
//
// Scripts pay for everything in one currency: an instruction, a byte of new memory and sixteen
// bytes that are read cost about the same. Whatever works on as much as a script wants says so
// with CountWork or CountRead, which look at the clock when enough has come together.
//
// A heap and all that lives on it belong to one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "javascript/engine/memory/cell_space.h"
#include "javascript/engine/values/value.h"
#include "platform/base.h"

class JSCodeChunk;
class JSInterpreter;
class JSMarker;
class JSName;
class JSNameTable;
class JSShape;
struct JSCompiledCode;
struct JSLibraryState;
struct JSNames;
struct JSTextBuffer;

// Whatever a heap owns.
class JSCell {
 public:
  virtual ~JSCell() = default;
  JSCell(const JSCell&) = delete;
  JSCell& operator=(const JSCell&) = delete;

 protected:
  JSCell() = default;
  // Hands everything that this cell refers to to the marker. Overriding functions call that of
  // their base class first.
  virtual void Mark(JSMarker&) const {}

 private:
  friend class JSCellSpace;
  friend class JSMarker;
  mutable JSCellState state_ = JSCellState::Unmarked;
};

// Collects what is still in use. It keeps a list of work, so the length of a chain of objects
// doesn't matter.
class JSMarker {
 public:
  void Mark(const JSCell* cell) {
    if (cell == nullptr || cell->state_ != JSCellState::Unmarked) return;
    cell->state_ = JSCellState::Marked;
    work_.push_back(cell);
  }
  void Mark(JSValue value) {
    if (value.IsCell()) Mark(value.AsCell());
  }
  void Mark(JSName name);
  // Memory that a cell holds outside of itself.
  void CountMemory(std::size_t bytes) { memory_ += bytes; }

  static bool IsMarked(const JSCell* cell) { return cell->state_ == JSCellState::Marked; }
  // A number that no other collection of this heap had lately.
  std::uint32_t Cycle() const { return cycle_; }

 private:
  friend class JSHeap;
  explicit JSMarker(std::uint32_t cycle) : cycle_(cycle) {}
  void Finish();

  std::vector<const JSCell*> work_;
  std::size_t memory_ = 0;
  std::uint32_t cycle_;
};

// Where parsed code is kept, found by its exact source text; eval and the Function constructor
// use it, so the same text is parsed once. The document implements it.
class JSParsedCodeStorage {
 public:
  virtual ~JSParsedCodeStorage() = default;
  virtual JSCodeChunk* FindParsedCode(std::string_view source) = 0;
  // Functions don't need their chunk: the storage may drop it whenever it likes.
  virtual void StoreParsedCode(std::unique_ptr<JSCodeChunk> chunk) = 0;
};

enum class JSErrorKind : std::uint8_t {
  TypeError,
  ReferenceError,
  EvalError,
  RangeError,
  SyntaxError,
};

class JSHeap {
 public:
  // The storage and the limits (memory, time) may be null; they must outlive the heap.
  explicit JSHeap(JSParsedCodeStorage* storage = nullptr, Limits* limits = nullptr);
  ~JSHeap();
  JSHeap(const JSHeap&) = delete;
  JSHeap& operator=(const JSHeap&) = delete;

  // Makes a cell that nothing protects yet; JSLocalRoots::Make does both. Constructors get the
  // heap first.
  template <class T, class... Arguments>
  T* Make(Arguments&&... arguments) {
    void* place = Allocate(sizeof(T));
    try {
      return new (place) T(*this, std::forward<Arguments>(arguments)...);
    } catch (...) {
      Release(place);
      throw;
    }
  }

  // Deletes what nobody refers to, unless there are fewer values than that.
  void Collect(std::size_t threshold = 0);
  // The same when it is worth the time. For hosts, between two scripts: one without a loop or a
  // call never comes by the collector.
  void CollectInTime();
  std::size_t ValueCount() const;

  // The name with this text.
  JSName Name(std::string_view text);
  JSName Name(JSString* text);
  JSName IndexName(std::uint32_t index);
  // Names that the engine itself uses often (names.h): heap.Names().length.
  const JSNames& Names() const { return *names_; }

  // The standard prototypes, each made on first use.
  JSObject* GetObjectPrototype();
  JSObject* GetNumberPrototype();
  JSObject* GetBooleanPrototype();
  JSObject* GetStringPrototype();
  JSObject* GetArrayPrototype();
  JSObject* GetRegExpPrototype();
  JSObject* GetDatePrototype();
  JSObject* GetFunctionPrototype();
  JSObject* GetErrorPrototype();
  JSObject* GetNativeErrorPrototype(JSErrorKind kind);

  // The outermost scope object: a document's script object. Set once by the host; lives as
  // long as the heap.
  JSObject* GetGlobalScopeObject() const { return global_; }
  void SetGlobalScopeObject(JSObject* global);

  // What is made with these lives as long as the heap.
  JSLocalRoots& PermanentRoots() { return *permanent_; }

  JSParsedCodeStorage& ParsedCode() { return *storage_; }
  // What the built-in library keeps for each heap (random numbers, compiled patterns, timers);
  // empty until the library fills it.
  std::shared_ptr<JSLibraryState>& Library() { return library_; }

  // Memory that a cell takes outside of itself: a buffer of elements or text. It must be named
  // again when the cell is marked. Throws std::bad_alloc beyond the limit, which reaches scripts
  // as a RangeError.
  void CountMemory(std::size_t bytes);

  // Work that was done, or is about to be: in bytes written, of which one takes about a
  // nanosecond. In a long loop, count each turn. Throws JSInterrupted when the time of the script
  // is over; collects nothing.
  void CountWork(std::size_t amount) {
    budget_ -= static_cast<std::int64_t>(amount);
    if (budget_ < look_at_) LookAtClock();
  }
  // Bytes that were only looked through.
  static constexpr std::size_t read_at_once = 16;
  void CountRead(std::size_t bytes) { CountWork(bytes / read_at_once); }
  // For work that can't be counted.
  void LookAtClock();
  const Limits* GetLimits() const { return limits_; }

  // ---- For the engine itself ----
  // Is it time to collect, or to look at the clock?
  bool NeedsAttention() const { return budget_ < 0; }
  // Called between two steps of a script. Throws JSInterrupted when its time is over.
  void Attend();
  // Brings the next Attend() nearer by so many instructions.
  void CountSteps(std::size_t count) {
    budget_ -= static_cast<std::int64_t>(step_cost * (count + 1));
  }

  // Throws a RangeError when the machine's stack is used up, measured from the outermost call
  // into the engine. Whatever calls itself as deep as a script wants asks this.
  void CheckStack(JSLocalRoots& roots) {
    const char* const here = StackPlace();
    if (static_cast<std::size_t>(stack_start_ - here) > stack_size) StackIsFull(here, roots);
  }

  // What was remembered about names found in prototypes holds for one number only.
  std::uint32_t LookupAge() const { return lookup_age_; }
  void ForgetLookups() { ++lookup_age_; }
  // Counts the shapes that objects share; false when there are too many of them.
  bool MayShareShape() { return shared_shapes_ < most_shared_shapes && ++shared_shapes_; }
  // The shape of objects without prototype.
  JSShape* BareShape() const { return bare_shape_; }
  JSInterpreter& Interpreter() { return *interpreter_; }
  void KeepCode(const std::shared_ptr<JSCompiledCode>& code) { compiled_.push_back(code); }

  // Strings that nothing protects yet.
  JSString* MakeString(std::string_view text);
  JSString* MakeString(std::string_view text, std::uint32_t characters, bool ascii);
  // Takes the buffer over, which nobody else shares.
  JSString* MakeString(JSTextBuffer* buffer);
  JSString* MakeCharacter(char character);
  JSString* MakePart(JSString* whole, std::string_view part, std::uint32_t characters);
  JSString* Concatenate(JSString* left, JSString* right);
  // Room for a cell with something behind it.
  void* Allocate(std::size_t size);

 private:
  friend class JSLocalRoots;
  friend class JSWorkingMemory;
  static constexpr std::size_t default_memory = std::size_t{1} << 30;
  static constexpr std::size_t least_garbage = std::size_t{2} << 20;
  static constexpr std::int64_t between_looks = std::int64_t{2} << 20;
  static constexpr std::size_t step_cost = 4;
  static constexpr std::size_t stack_size = std::size_t{2} << 20;
  static constexpr std::uint32_t most_shared_shapes = 20000;
  static constexpr std::size_t error_kinds = 5;

  std::uint32_t CountCharacters(std::string_view text);
  void Release(void* place) { cells_.Release(place); }
  void OutOfMemory();
  // Where the stack has got to. A variable's address wouldn't do: sanitizers keep some elsewhere.
  static const char* StackPlace() { return static_cast<const char*>(__builtin_frame_address(0)); }
  void StackIsFull(const char* here, JSLocalRoots& roots);
  void PlanCollection();
  void PlanAttention();
  std::size_t Memory() const { return cells_.Size() + outside_; }
  JSString* MakeInlineString(std::string_view first, std::string_view second,
                             std::uint32_t characters, bool ascii);
  JSString* MakeSharingString(std::string_view text, std::uint32_t characters, bool ascii,
                              JSTextBuffer* buffer);
  void MarkRoots(JSMarker& marker);

  JSCellSpace cells_;
  std::size_t outside_ = 0;  // memory that cells hold outside of themselves, and
  std::size_t working_ = 0;  // that of native code that is at work
  std::size_t memory_limit_;
  std::size_t memory_alarm_;    // beyond that much an error is thrown
  std::size_t collect_at_ = 0;  // that much is worth a collection
  std::int64_t budget_ = 0;     // work until the next Attend()
  std::int64_t look_at_ = 0;    // native code goes on below 0, but looks at the clock here
  std::uint32_t cycle_ = 0;
  std::uint32_t lookup_age_ = 1;
  std::uint32_t shared_shapes_ = 0;
  Limits* limits_;

  JSLocalRoots* roots_ = nullptr;      // the innermost open set
  const char* stack_start_ = nullptr;  // where the outermost of them stands
  std::unique_ptr<JSLocalRoots> permanent_;
  std::unique_ptr<JSNameTable> name_table_;
  std::unique_ptr<JSNames> names_;
  JSString* characters_[128] = {};  // the strings of one ASCII character
  JSShape* bare_shape_ = nullptr;
  JSObject* global_ = nullptr;

  JSObject* object_prototype_ = nullptr;
  JSObject* number_prototype_ = nullptr;
  JSObject* boolean_prototype_ = nullptr;
  JSObject* string_prototype_ = nullptr;
  JSObject* array_prototype_ = nullptr;
  JSObject* regexp_prototype_ = nullptr;
  JSObject* date_prototype_ = nullptr;
  JSObject* function_prototype_ = nullptr;
  JSObject* error_prototype_ = nullptr;
  JSObject* native_error_prototypes_[error_kinds] = {};

  std::unique_ptr<JSParsedCodeStorage> own_storage_;
  JSParsedCodeStorage* storage_;
  std::vector<std::weak_ptr<JSCompiledCode>> compiled_;  // as long as their chunks live
  std::shared_ptr<JSLibraryState> library_;
  std::unique_ptr<JSInterpreter> interpreter_;
};

// Memory that native code uses while it works: it counts like that of cells, also when there is a
// collection in between, for as long as this lives.
class JSWorkingMemory {
 public:
  explicit JSWorkingMemory(JSHeap& heap) : heap_(heap) {}
  ~JSWorkingMemory() { Release(); }
  JSWorkingMemory(const JSWorkingMemory&) = delete;
  JSWorkingMemory& operator=(const JSWorkingMemory&) = delete;

  // More of it. Throws as JSHeap::CountMemory does.
  void Take(std::size_t bytes);
  // A cell has it now.
  void HandOver();

 private:
  void Release();

  JSHeap& heap_;
  std::size_t bytes_ = 0;
};

// A set of values that the collector leaves alone. Opened on the stack; a native function gets
// one that closes when it returns.
class JSLocalRoots {
 public:
  explicit JSLocalRoots(JSHeap& heap) : heap_(heap), outer_(heap.roots_) {
    heap.roots_ = this;
    if (outer_ == heap.permanent_.get()) heap.stack_start_ = JSHeap::StackPlace();
  }
  ~JSLocalRoots() { heap_.roots_ = outer_; }
  JSLocalRoots(const JSLocalRoots&) = delete;
  JSLocalRoots& operator=(const JSLocalRoots&) = delete;

  JSHeap& Heap() const { return heap_; }

  // Keeps the value and answers it.
  template <class T>
  T* Protect(T* cell) {
    if (count_ < few) {
      first_[count_++] = cell;
    } else {
      more_.push_back(cell);
    }
    return cell;
  }
  JSValue Protect(JSValue value) {
    if (value.IsCell()) Protect(value.AsCell());
    return value;
  }

  // Makes an object: roots.Make<JSDate>(time).
  template <class T, class... Arguments>
  T* Make(Arguments&&... arguments) {
    return Protect(heap_.Make<T>(std::forward<Arguments>(arguments)...));
  }
  // A plain object with the Object prototype.
  JSObject* NewObject();
  // Throws a RangeError for more than JSString::max_bytes, and JSEngineException for bytes that
  // aren't UTF-8.
  JSString* NewString(std::string_view text);
  // Two texts one after the other; the way to grow a text piece by piece.
  JSString* Concatenate(JSString* left, JSString* right);
  // Part of a text, given in bytes that begin and end between characters.
  JSString* Substring(JSString* text, std::uint32_t begin, std::uint32_t end);
  // Part of a text, given in characters: quicker where their number is known.
  JSString* CharacterRange(JSString* text, std::uint32_t begin, std::uint32_t end);

 private:
  friend class JSHeap;
  static constexpr std::uint32_t few = 8;

  JSHeap& heap_;
  JSLocalRoots* outer_;
  std::uint32_t count_ = 0;
  const JSCell* first_[few];
  std::vector<const JSCell*> more_;
};
