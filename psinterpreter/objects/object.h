// A value of the language, in 16 bytes that are copied freely. Strings, arrays and dictionaries
// point to storage that a psMemory owns and collects. The `As` functions throw typecheck for
// another type; none of the members looks at access rights, which bind programs only.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "psinterpreter/objects/error.h"

class psDict;
class psFile;
class psInterpreter;
class psMemory;
class psObject;
class psTracer;

enum class psType : std::uint8_t {
  Null,
  Boolean,
  Integer,
  Real,
  Mark,
  Name,
  Operator,
  Save,
  // Those with storage:
  String,
  Array,  // procedures and packed arrays too
  Dict,
  File,
  GState,
  FontId,
};

enum class psAccess : std::uint8_t { Unlimited, ReadOnly, ExecuteOnly, None };

// One for each text, as long as its memory lives: names compare by their addresses.
struct psName {
  std::string text;
  // What the dictionary stack gave when it was last asked; good while `epoch` is the stack's.
  mutable const psObject* value = nullptr;
  mutable std::uint64_t epoch = 0;
};

// A row of a constant table; operator objects point to their rows.
struct psOperatorEntry {
  enum Flags : std::uint8_t {
    Calculator = 1,  // known to an interpreter in calculator mode
    // Not of the standard language, so programs use the name for their own variables (`a1`, `c2`,
    // `debug`): `bind` leaves it alone, and `store` doesn't take it for a definition.
    Weak = 2,
  };
  std::string_view name;
  void (*function)(psInterpreter&);
  std::uint8_t flags = 0;
};

// Whatever psMemory collects.
class psStorage {
 public:
  psStorage() = default;
  psStorage(const psStorage&) = delete;
  psStorage& operator=(const psStorage&) = delete;
  // Must not touch other storage: that may be gone already.
  virtual ~psStorage() = default;
  // Names all objects that this one holds.
  virtual void Trace(psTracer&) const {}

  bool IsGlobal() const { return born_ == global; }
  psMemory& Memory() const { return *memory_; }

 private:
  friend class psMemory;
  friend class psTracer;
  static constexpr std::uint32_t global = UINT32_MAX;

  psMemory* memory_ = nullptr;
  std::uint64_t bytes_ = 0;  // counted against the limit
  std::uint32_t born_ = 0;   // the number of the last `save` before it was made
  mutable bool marked_ = false;
};

struct psStringStorage final : psStorage {
  std::vector<std::uint8_t> bytes;
};

struct psArrayStorage;

class psObject {
 public:
  static constexpr std::uint32_t max_length = (1 << 24) - 1;  // of strings and arrays

  constexpr psObject() = default;  // null
  static psObject Boolean(bool value) { return psObject(psType::Boolean, value); }
  static psObject Integer(std::int32_t value) {
    return psObject(psType::Integer, static_cast<std::uint32_t>(value));
  }
  // Throws undefinedresult for what a float can't hold.
  static psObject Real(double value);
  static psObject Mark() { return psObject(psType::Mark, 0); }
  static psObject Name(const psName* name) { return Pointing(psType::Name, name); }
  static psObject Operator(const psOperatorEntry& row) {
    return Pointing(psType::Operator, &row).Executable();
  }
  static psObject Save(std::uint32_t number) { return psObject(psType::Save, number); }
  // For Dict, File, GState and FontId.
  static psObject Holding(psType type, psStorage* storage) { return Pointing(type, storage); }
  static psObject Dict(psDict* dictionary);
  static psObject File(psFile* file);
  static psObject String(psStringStorage* storage);
  static psObject Array(psArrayStorage* storage);

  psType Type() const { return static_cast<psType>(head_ & 0xFF); }
  bool Is(psType type) const { return Type() == type; }
  bool IsNull() const { return Is(psType::Null); }
  bool IsNumber() const { return Is(psType::Integer) || Is(psType::Real); }
  bool IsText() const { return Is(psType::String) || Is(psType::Name); }
  bool IsProcedure() const { return Is(psType::Array) && IsExecutable(); }
  // Whether it is a name or string with this text.
  bool Spells(std::string_view text) const { return IsText() && AsText() == text; }

  bool IsExecutable() const { return head_ & executable_bit; }
  bool IsPacked() const { return head_ & packed_bit; }
  psAccess Access() const;
  bool IsReadable() const { return Access() <= psAccess::ReadOnly; }
  bool IsWritable() const { return Access() == psAccess::Unlimited; }
  // Simple objects count as global.
  bool IsGlobal() const { return !Storage() || Storage()->IsGlobal(); }
  // Copies with other attributes. (The access of a dictionary is in the psDict.)
  psObject Executable() const { return With(executable_bit, executable_bit); }
  psObject Literal() const { return With(executable_bit, 0); }
  psObject Packed() const { return With(packed_bit, packed_bit).WithAccess(psAccess::ReadOnly); }
  psObject WithAccess(psAccess access) const {
    return With(access_bits, std::uint64_t{static_cast<std::uint8_t>(access)} << access_shift);
  }

  // An integer counts too: true unless it is 0.
  bool AsBoolean() const {
    if (!Is(psType::Boolean)) Require(psType::Integer);
    return body_ != 0;
  }
  // A real is cut towards 0.
  std::int32_t AsInteger() const {
    return Is(psType::Integer) ? static_cast<std::int32_t>(body_) : CutReal();
  }
  double AsNumber() const {
    if (Is(psType::Integer)) return static_cast<std::int32_t>(body_);
    Require(psType::Real);
    return std::bit_cast<float>(static_cast<std::uint32_t>(body_));
  }
  const psName* AsName() const { return Pointer<const psName>(psType::Name); }
  const psOperatorEntry& AsOperator() const {
    return *Pointer<const psOperatorEntry>(psType::Operator);
  }
  std::uint32_t AsSave() const {
    Require(psType::Save);
    return static_cast<std::uint32_t>(body_);
  }
  psDict& AsDict() const;
  psFile& AsFile() const;
  // Of a name or a string.
  std::string_view AsText() const;
  // The bytes of a string; `restore` doesn't bring old ones back, so they are written directly.
  std::span<std::uint8_t> AsBytes() const {
    auto* storage = static_cast<psStringStorage*>(Pointer<psStorage>(psType::String));
    return {storage->bytes.data() + Offset(), Length()};
  }
  // The elements of an array never move; they are changed through Set.
  std::span<const psObject> AsArray() const;
  // Null for simple objects.
  psStorage* Storage() const {
    return Type() >= psType::String ? reinterpret_cast<psStorage*>(body_) : nullptr;
  }

  // For strings and arrays. Both throw rangecheck for what lies outside.
  std::uint32_t Length() const { return static_cast<std::uint32_t>(head_ >> length_shift); }
  psObject Interval(std::int64_t index, std::int64_t count) const;
  void Set(std::int64_t index, const psObject& element) const;

  // The same value or storage, whatever the attributes.
  bool IsIdentical(const psObject& other) const {
    return body_ == other.body_ && ((head_ ^ other.head_) & ~attribute_bits) == 0;
  }
  std::uint32_t Hash() const {
    return static_cast<std::uint32_t>(((body_ + (head_ >> 16)) * 0x9E3779B97F4A7C15u) >> 32);
  }

 private:
  // The head holds, from its low end: type (8 bits), attributes (8), offset (24), length (24).
  static constexpr std::uint64_t executable_bit = 0x100, packed_bit = 0x200;
  static constexpr std::uint64_t access_bits = 0xC00, attribute_bits = 0xFF00;
  static constexpr int access_shift = 10, offset_shift = 16, length_shift = 40;

  constexpr psObject(psType type, std::uint64_t body)
      : head_(static_cast<std::uint8_t>(type)), body_(body) {}
  static psObject Pointing(psType type, const void* pointer) {
    return psObject(type, reinterpret_cast<std::uintptr_t>(pointer));
  }
  psObject With(std::uint64_t mask, std::uint64_t bits) const {
    psObject copy = *this;
    copy.head_ = (head_ & ~mask) | bits;
    return copy;
  }
  void Require(psType type) const {
    if (!Is(type)) [[unlikely]]
      psThrow(psErrorCode::TypeCheck);
  }
  template <class T>
  T* Pointer(psType type) const {
    Require(type);
    return reinterpret_cast<T*>(body_);
  }
  std::uint32_t Offset() const { return (head_ >> offset_shift) & max_length; }
  std::int32_t CutReal() const;

  std::uint64_t head_ = 0;
  std::uint64_t body_ = 0;
};
static_assert(sizeof(psObject) == 16);

struct psArrayStorage final : psStorage {
  void Trace(psTracer& tracer) const override;

  std::vector<psObject> elements;
  // For each element the `save` for which its old value was logged; empty until one was.
  std::vector<std::uint32_t> logged;
};

inline psObject psObject::Real(double value) {
  if (!(std::fabs(value) <= std::numeric_limits<float>::max())) [[unlikely]]
    psThrow(psErrorCode::UndefinedResult);
  return psObject(psType::Real, std::bit_cast<std::uint32_t>(static_cast<float>(value)));
}

inline std::span<const psObject> psObject::AsArray() const {
  auto* storage = static_cast<psArrayStorage*>(Pointer<psStorage>(psType::Array));
  return {storage->elements.data() + Offset(), Length()};
}

// Reals that differ by less count as equal.
inline constexpr double psTolerance = 0.0001;

// As `eq` compares.
bool psEqual(const psObject& a, const psObject& b);
// "integertype" and so on.
std::string_view psTypeName(const psObject& object);
