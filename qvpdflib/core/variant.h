// The values of PDF arrays and dictionaries. (Attribute values travel to hosts in the
// automation VARIANT of platform/com.h, whose tags mean other things.) Each value owns what
// it holds: its text, its nested array, one reference to its object.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <variant>

#include "core/array.h"
#include "core/objbase.h"
#include "core/string.h"

class CVariantArray;

class qvVariant {
 public:
  // These numbers also stand in stored streams.
  enum class Tag : std::uint16_t {
    Empty = 0,
    Integer = 3,
    Float = 4,
    Double = 5,
    WideText = 8,  // a text string with 16-bit characters
    Boolean = 11,
    ByteString = 14,  // a string's exact bytes
    Name = 30,        // a PDF name without its slash
    WideName = 31,    // wide text that other code adds
    Array = 0x4011,
    Object = 0x4012,
  };

  qvVariant();
  qvVariant(const qvVariant& other);  // a nested array is copied, an object is shared
  qvVariant(qvVariant&& other) noexcept;
  qvVariant& operator=(qvVariant other) noexcept;
  ~qvVariant();

  static qvVariant Integer(std::int32_t value);
  static qvVariant Real(float value);
  static qvVariant Double(double value);
  static qvVariant Boolean(bool value);
  static qvVariant ByteString(std::string_view bytes);
  static qvVariant Name(std::string_view name);
  static qvVariant WideText(std::u16string_view text);
  // Any of the four text kinds.
  static qvVariant FromText(Tag tag, qvString text);
  static qvVariant Array(CVariantArray array);
  static qvVariant Object(qvRef<qvPDFObjBase> object);

  Tag GetTag() const { return tag_; }
  bool IsEmpty() const { return tag_ == Tag::Empty; }
  bool IsNumber() const {
    return tag_ == Tag::Integer || tag_ == Tag::Float || tag_ == Tag::Double;
  }

  // The value, converted where that is plain (numbers among each other, numeric text);
  // else the default.
  std::int32_t ToInteger(std::int32_t otherwise = 0) const;
  double ToDouble(double otherwise = 0) const;
  bool ToBoolean(bool otherwise = false) const;
  // The text of any of the four text kinds; empty for the rest.
  const qvString& Text() const;
  CVariantArray* GetArray();  // null when this is none
  const CVariantArray* GetArray() const;
  qvPDFObjBase* GetObject() const;  // null when this is none

 private:
  template <class T>
  qvVariant(Tag tag, T value);

  Tag tag_ = Tag::Empty;
  std::variant<std::monostate, std::int32_t, float, double, bool, qvString,
               std::unique_ptr<CVariantArray>, qvRef<qvPDFObjBase>>
      value_;
};

class CVariantArray : public qvArray<qvVariant> {
 public:
  using qvArray<qvVariant>::qvArray;

  void AddFloat(float value) { Add(qvVariant::Real(value)); }
  // The number at the index (numeric text counts); the default where there is none.
  float GetFloat(std::size_t index, float otherwise = 0) const;
  std::int32_t GetInteger(std::size_t index, std::int32_t otherwise = 0) const;
};

inline qvVariant::qvVariant() = default;
inline qvVariant::qvVariant(qvVariant&& other) noexcept
    : tag_(std::exchange(other.tag_, Tag::Empty)), value_(std::move(other.value_)) {}
inline qvVariant::~qvVariant() = default;
