// What every file of the engine may lean on: result codes, identifiers, rounding
// arithmetic, the three holders of pointers, and the limits that keep hostile
// input from taking the machine. Includes only the standard library.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

// ---- Results -------------------------------------------------------------------

// Operations that hosts reach answer with these numbers; they are part of the API.
using HRESULT = std::int32_t;

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003);
constexpr HRESULT E_ABORT = static_cast<HRESULT>(0x80004004);
constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
constexpr HRESULT E_ACCESSDENIED = static_cast<HRESULT>(0x80070005);
constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);
constexpr HRESULT E_OVERFLOW = static_cast<HRESULT>(0x80070216);
constexpr HRESULT DISP_E_TYPEMISMATCH = static_cast<HRESULT>(0x80020005);
constexpr HRESULT DISP_E_BADINDEX = static_cast<HRESULT>(0x8002000B);
constexpr HRESULT STG_E_INVALIDFUNCTION = static_cast<HRESULT>(0x80030001);

constexpr bool SUCCEEDED(HRESULT result) {
  return result >= 0;
}
constexpr bool FAILED(HRESULT result) {
  return result < 0;
}

// Thrown by value where a failure has no other way out (a container that cannot
// grow, an index that does not exist).
class qvResultException : public std::exception {
 public:
  explicit qvResultException(HRESULT result) : result_(result) {}
  HRESULT Result() const { return result_; }
  const char* what() const noexcept override;

 private:
  HRESULT result_;
};

// ---- Identifiers and random bytes ----------------------------------------------

struct GUID {
  std::uint32_t Data1 = 0;
  std::uint16_t Data2 = 0;
  std::uint16_t Data3 = 0;
  std::uint8_t Data4[8] = {};

  friend bool operator==(const GUID&, const GUID&) = default;
};

// Fills the span from the system's random source; throws qvResultException when
// there is none, because keys and identifiers must never be guessable.
void qvRandomBytes(std::span<std::uint8_t> bytes);

// A new random identifier (version 4).
GUID qvNewGuid();

// ---- Arithmetic ----------------------------------------------------------------

// value * numerator / denominator through a 64-bit product, rounded to the nearest
// whole number, halves away from zero. -1 when the denominator is 0 or the result
// does not fit.
constexpr std::int32_t MulDiv(std::int32_t value, std::int32_t numerator,
                              std::int32_t denominator) {
  if (denominator == 0) return -1;
  std::int64_t product = std::int64_t{value} * numerator;
  std::int64_t divisor = denominator;
  if (divisor < 0) {
    divisor = -divisor;
    product = -product;
  }
  const std::int64_t half = divisor / 2;
  const std::int64_t result = (product >= 0 ? product + half : product - half) / divisor;
  if (result > std::numeric_limits<std::int32_t>::max() ||
      result < std::numeric_limits<std::int32_t>::min()) {
    return -1;
  }
  return static_cast<std::int32_t>(result);
}

// ---- Debug text ----------------------------------------------------------------

// For the engine's own developers, on the standard error stream.
void qvDebugText(std::string_view text);

// ---- Holders -------------------------------------------------------------------

// A counted pointer to an object that has AddRef() and Release(). Objects are born
// with a count of 1, so a fresh one is taken over with Adopt (or made by qvMakeRef),
// and a pointer that somebody else holds is shared by the constructor.
template <class T>
class qvRef {
 public:
  qvRef() = default;
  qvRef(std::nullptr_t) {}
  explicit qvRef(T* shared) : pointer_(shared) {
    if (pointer_) pointer_->AddRef();
  }
  qvRef(const qvRef& other) : qvRef(other.pointer_) {}
  qvRef(qvRef&& other) noexcept : pointer_(std::exchange(other.pointer_, nullptr)) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> qvRef(const qvRef<U>& other) : qvRef(other.get()) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> qvRef(qvRef<U>&& other)
  noexcept : pointer_(other.Detach()) {}
  ~qvRef() { reset(); }

  qvRef& operator=(qvRef other) noexcept {
    std::swap(pointer_, other.pointer_);
    return *this;
  }

  static qvRef Adopt(T* fresh) {
    qvRef result;
    result.pointer_ = fresh;
    return result;
  }
  // Gives the reference to the caller.
  T* Detach() { return std::exchange(pointer_, nullptr); }

  void reset() {
    if (T* old = std::exchange(pointer_, nullptr)) old->Release();
  }
  T* get() const { return pointer_; }
  T* operator->() const { return pointer_; }
  T& operator*() const { return *pointer_; }
  explicit operator bool() const { return pointer_ != nullptr; }

  friend bool operator==(const qvRef& a, const qvRef& b) { return a.pointer_ == b.pointer_; }
  friend bool operator==(const qvRef& a, const T* b) { return a.pointer_ == b; }

 private:
  T* pointer_ = nullptr;
};

template <class T, class... Args>
qvRef<T> qvMakeRef(Args&&... args) {
  return qvRef<T>::Adopt(new T(std::forward<Args>(args)...));
}

// Base of everything that a qvWeak may point to. Costs one pointer until the first
// qvWeak is made. Copies of an object are objects of their own.
class qvWeakTarget {
 public:
  qvWeakTarget() = default;
  qvWeakTarget(const qvWeakTarget&) {}
  qvWeakTarget& operator=(const qvWeakTarget&) { return *this; }

  // Does a qvWeak point here now?
  bool IsWatched() const { return mark_ && mark_->count.load(std::memory_order_relaxed) > 1; }

 protected:
  ~qvWeakTarget() { ForgetMe(); }
  // All weak pointers answer null from here on; a destructor that calls out to
  // others does this first.
  void ForgetMe() {
    if (Mark* mark = std::exchange(mark_, nullptr)) {
      mark->alive = false;
      mark->Release();
    }
  }

 private:
  template <class T>
  friend class qvWeak;

  struct Mark {
    std::atomic<std::int32_t> count{1};
    std::atomic<bool> alive{true};
    void AddRef() { count.fetch_add(1, std::memory_order_relaxed); }
    void Release() {
      if (count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }
  };
  qvRef<Mark> ShareMark() const {
    if (!mark_) mark_ = new Mark;
    return qvRef<Mark>(mark_);
  }
  mutable Mark* mark_ = nullptr;
};

// A pointer that turns into null when its object (a qvWeakTarget) goes. For whatever
// outlives a call: links to a parent, the active object, proxies of hosts and scripts.
template <class T>
class qvWeak {
 public:
  qvWeak() = default;
  qvWeak(std::nullptr_t) {}
  qvWeak(T* target) : pointer_(target) {
    if (target) mark_ = static_cast<const qvWeakTarget*>(target)->ShareMark();
  }

  T* get() const { return mark_ && mark_->alive ? pointer_ : nullptr; }
  T* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }
  void reset() { *this = qvWeak(); }

  friend bool operator==(const qvWeak& a, const qvWeak& b) { return a.get() == b.get(); }

 private:
  T* pointer_ = nullptr;
  qvRef<qvWeakTarget::Mark> mark_;
};

// ---- Limits --------------------------------------------------------------------

// How much one top document (or one decoder on its own) may take. It goes with every
// reader and decoder; whoever meets a limit answers failure and lets go. Not for two
// threads at once.
class Limits {
 public:
  struct Settings {
    std::uint64_t memory = std::uint64_t{4} << 30;  // bytes held at one time
    std::uint64_t single = std::uint64_t{1} << 30;  // bytes of one block or one decoded stream
    int nesting = 256;                              // arrays in arrays, forms in forms
    std::chrono::milliseconds time{0};              // from the last Start(); 0 = no end
  };

  Limits() : Limits(Settings{}) {}
  explicit Limits(const Settings& settings) : settings_(settings) { Start(); }

  const Settings& Get() const { return settings_; }
  void Set(const Settings& settings) { settings_ = settings; }

  // Starts the clock of the time limit.
  void Start() { started_ = std::chrono::steady_clock::now(); }
  bool TimeIsOver() const {
    return settings_.time.count() != 0 &&
           std::chrono::steady_clock::now() - started_ > settings_.time;
  }

  // May a block of this size be allocated now? For sizes that come from the input.
  bool Allows(std::uint64_t bytes) const {
    return bytes <= settings_.single && bytes <= settings_.memory - held_;
  }
  // Counts memory that stays held; false (and nothing counted) beyond the limit.
  bool Take(std::uint64_t bytes) {
    if (!Allows(bytes)) return false;
    held_ += bytes;
    return true;
  }
  void GiveBack(std::uint64_t bytes) { held_ -= bytes < held_ ? bytes : held_; }

  // One level of recursion that follows data:
  //   Limits::Level level(limits);
  //   if (!level) return false;
  class Level {
   public:
    explicit Level(Limits& limits) : limits_(limits) { ++limits_.depth_; }
    ~Level() { --limits_.depth_; }
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;
    explicit operator bool() const { return limits_.depth_ <= limits_.settings_.nesting; }

   private:
    Limits& limits_;
  };

 private:
  Settings settings_;
  std::uint64_t held_ = 0;
  int depth_ = 0;
  std::chrono::steady_clock::time_point started_;
};
