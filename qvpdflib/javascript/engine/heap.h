// The heap that owns every string and object of one document's scripts, and the local roots
// through which native code makes values and keeps them.
//
// The collector runs only while script code runs: at the turns of its loops and at its calls.
// Native code is interrupted by it only where it calls a script itself (JSObject::Call, and
// Get, Put or a conversion that ends in one). Everything made or handed back through a
// JSLocalRoots stays until that set closes, so a native function needs no further care; one
// that makes many values in a loop opens a set for each turn.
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

#include "javascript/engine/value.h"
#include "platform/base.h"

class JSCodeChunk;
class JSFunction;
class JSInterpreter;
class JSMarker;
class JSName;
struct JSLibraryState;
struct JSNames;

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
  friend class JSHeap;
  friend class JSMarker;
  enum class State : std::uint8_t { Free, White, Marked };
  mutable State state_ = State::White;
};

// Collects what is still in use. It keeps a list of work, so the length of a chain of objects
// doesn't matter.
class JSMarker {
 public:
  void Mark(const JSCell* cell) {
    if (cell == nullptr || cell->state_ != JSCell::State::White) return;
    cell->state_ = JSCell::State::Marked;
    work_.push_back(cell);
  }
  void Mark(JSValue value) {
    if (value.IsCell()) Mark(value.AsCell());
  }
  void Mark(JSName name);

 private:
  friend class JSHeap;
  std::vector<const JSCell*> work_;
};

// Where parsed code is kept, found by its exact source text; eval and the Function constructor
// use it, so the same text is parsed once. The document implements it.
class JSParsedCodeStorage {
 public:
  virtual ~JSParsedCodeStorage() = default;
  virtual JSCodeChunk* FindParsedCode(std::string_view source) = 0;
  virtual JSCodeChunk* StoreParsedCode(std::unique_ptr<JSCodeChunk> chunk) = 0;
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
  // The limits (memory, time) may be null; they must outlive the heap.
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

  // Memory outside of cells (buffers of arrays and texts). Throws a RangeError beyond the
  // limit.
  void CountMemory(std::size_t bytes);
  void UncountMemory(std::size_t bytes) { memory_ -= bytes; }

 private:
  friend class JSLocalRoots;
  friend class JSInterpreter;
  enum Prototype {
    ObjectPrototype,
    NumberPrototype,
    BooleanPrototype,
    StringPrototype,
    ArrayPrototype,
    RegExpPrototype,
    DatePrototype,
    FunctionPrototype,
    ErrorPrototype,
    NativeErrorPrototypes,
    PrototypeCount = NativeErrorPrototypes + 5
  };

  void* Allocate(std::size_t size);
  void Release(void* place);

  std::size_t memory_ = 0;
  JSLocalRoots* roots_ = nullptr;  // the innermost open set
  JSObject* global_ = nullptr;
  JSObject* prototypes_[PrototypeCount] = {};
  std::unique_ptr<JSNames> names_;
  std::unique_ptr<JSLocalRoots> permanent_;
  std::unique_ptr<JSParsedCodeStorage> own_storage_;
  JSParsedCodeStorage* storage_;
  std::shared_ptr<JSLibraryState> library_;
  std::unique_ptr<JSInterpreter> interpreter_;
};

// A set of values that the collector leaves alone. Opened on the stack; a native function gets
// one that closes when it returns.
class JSLocalRoots {
 public:
  explicit JSLocalRoots(JSHeap& heap) : heap_(heap), outer_(heap.roots_) { heap.roots_ = this; }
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

 private:
  friend class JSHeap;
  static constexpr std::uint32_t few = 8;

  JSHeap& heap_;
  JSLocalRoots* outer_;
  std::uint32_t count_ = 0;
  const JSCell* first_[few];
  std::vector<const JSCell*> more_;
};
