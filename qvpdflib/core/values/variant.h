// The values of PDF arrays and dictionaries, as they stand in a file and as classes hold them.
// (Attribute values travel to hosts in the automation VARIANT of platform/com.h, whose tags
// mean other things.) Each value owns what it holds: its text, its nested array or dictionary,
// one reference to its object.
//
// A document has millions of them, so a value takes 16 bytes, and short names and texts stand
// in it without a block of their own. What came from a file goes back as it was: numbers keep
// their digits, strings their bytes, references stay references until somebody follows them.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "core/text/string.h"
#include "core/values/array.h"
#include "core/values/object_base.h"

class CVariantArray;
class qvDictionary;

class qvVariant {
 public:
  // These numbers also stand in stored streams.
  enum class Tag : std::uint16_t {
    Empty = 0,  // null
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
    Reference = 0x4013,   // to an object of the file that the value was read from
    Dictionary = 0x4014,  // one that stands in place
  };

  qvVariant() = default;
  // Arrays and dictionaries are copied, an object is shared.
  qvVariant(const qvVariant& other);
  qvVariant(qvVariant&& other) noexcept : data_(std::exchange(other.data_, Data())) {}
  qvVariant& operator=(qvVariant other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  ~qvVariant() {
    if (data_.owns) Free();
  }

  static qvVariant Integer(std::int64_t value);
  static qvVariant Real(float value);
  static qvVariant Double(double value);
  // A number with the decimals that it has in its file: (250, 2) is 2.50. A Float by its tag.
  static qvVariant Decimal(std::int64_t digits, int decimals);
  static qvVariant Boolean(bool value);
  static qvVariant ByteString(std::string_view bytes);
  static qvVariant Name(std::string_view name);
  static qvVariant WideText(std::u16string_view text);
  // Wide when the text is, else its bytes.
  static qvVariant Text(const qvString& text);
  static qvVariant Array(CVariantArray array);
  static qvVariant ArrayOfDoubles(std::span<const double> numbers);
  static qvVariant Dictionary(qvDictionary dictionary);
  static qvVariant Object(qvRef<qvPDFObjBase> object);
  static qvVariant Reference(std::uint32_t number, std::uint16_t generation = 0);
  // "0 0 R": null in all respects, but for who tells what is wrong with a file.
  static qvVariant ImpossibleReference() { return {Tag::Empty, std::int64_t{1}}; }

  Tag GetTag() const { return data_.tag; }
  bool IsEmpty() const { return data_.tag == Tag::Empty; }
  bool IsNumber() const {
    return data_.tag == Tag::Integer || data_.tag == Tag::Float || data_.tag == Tag::Double;
  }
  bool IsName() const { return data_.tag == Tag::Name; }
  bool IsName(std::string_view name) const { return IsName() && Bytes() == name; }
  bool IsString() const { return data_.tag == Tag::ByteString || data_.tag == Tag::WideText; }
  bool IsReference() const { return data_.tag == Tag::Reference; }
  bool IsImpossibleReference() const { return IsEmpty() && data_.integer == 1; }

  // The value, converted where that is plain (numbers among each other, numeric text) and held
  // within the type's limits; else the default.
  std::int32_t ToInteger(std::int32_t otherwise = 0) const;
  std::int64_t ToInteger64(std::int64_t otherwise = 0) const;
  double ToDouble(double otherwise = 0) const;
  bool ToBoolean(bool otherwise = false) const;
  // The bytes of a name or byte string, valid as long as the value; empty for the rest.
  std::string_view Bytes() const;
  // The characters of wide text.
  std::u16string_view Wide() const;
  // The characters of any of the text kinds, bytes as they are; empty for the rest.
  qvString Text() const;
  // The characters, with the bytes of a string taken as a PDF text string.
  qvString PDFText() const;

  CVariantArray* GetArray();  // null when this is none
  const CVariantArray* GetArray() const;
  qvDictionary* GetDictionary();
  const qvDictionary* GetDictionary() const;
  qvPDFObjBase* GetObject() const;
  // The object's number in a reference; 0 for the rest.
  std::uint32_t GetNumber() const { return IsReference() ? data_.length : 0; }
  std::uint16_t GetGeneration() const {
    return IsReference() ? static_cast<std::uint16_t>(data_.integer) : 0;
  }
  // Digits and decimals of a Decimal; false for other numbers.
  bool GetDecimal(std::int64_t& digits, int& decimals) const;

  // Same content; numbers of different kinds may be the same, objects are when they are one.
  friend bool operator==(const qvVariant& a, const qvVariant& b);

 private:
  // A text of up to 12 bytes stands in the first bytes of the record itself.
  static constexpr std::size_t short_text = 12;
  static constexpr std::uint8_t is_long = 255;
  static constexpr std::uint8_t no_decimals = 255;

  struct Data {
    union {
      std::int64_t integer = 0;
      double number;
      char* characters;
      CVariantArray* array;
      qvDictionary* dictionary;
      qvPDFObjBase* object;
    };
    std::uint32_t length = 0;  // of a long text in bytes; the number of a reference
    std::uint8_t detail = 0;   // length of a short text, or is_long; decimals of a number
    bool owns = false;         // the pointer leads to something that goes with the value
    Tag tag = Tag::Empty;
  };
  static_assert(sizeof(Data) == 16);

  qvVariant(Tag tag, std::int64_t integer) {
    data_.tag = tag;
    data_.integer = integer;
  }
  qvVariant(Tag tag, std::string_view bytes);
  void Free();

  Data data_;
};

class CVariantArray : public qvArray<qvVariant> {
 public:
  using qvArray<qvVariant>::qvArray;

  void AddFloat(float value) { Add(qvVariant::Real(value)); }
  // The number at the index (numeric text counts); the default where there is none.
  float GetFloat(std::size_t index, float otherwise = 0) const;
  std::int32_t GetInteger(std::size_t index, std::int32_t otherwise = 0) const;

  friend bool operator==(const CVariantArray& a, const CVariantArray& b);
};

// A PDF name, held like a value: most take no block of their own.
class qvName {
 public:
  qvName() = default;
  qvName(std::string_view name) : value_(qvVariant::Name(name)) {}
  qvName(const char* name) : qvName(std::string_view(name)) {}
  // Takes over a value that is a name.
  explicit qvName(qvVariant name) : value_(std::move(name)) {}

  std::string_view View() const { return value_.Bytes(); }
  operator std::string_view() const { return View(); }
  bool IsEmpty() const { return View().empty(); }

  friend bool operator==(const qvName& a, const qvName& b) { return a.View() == b.View(); }
  friend bool operator==(const qvName& a, std::string_view b) { return a.View() == b; }
  friend bool operator==(const qvName& a, const char* b) { return a.View() == b; }

 private:
  qvVariant value_;
};

// The keys of a dictionary with their values, in the order in which they were read or set.
class qvDictionary {
 public:
  struct Entry {
    qvName name;
    qvVariant value;
    friend bool operator==(const Entry&, const Entry&) = default;
  };

  qvDictionary() = default;
  qvDictionary(std::initializer_list<Entry> entries) : entries_(entries) {}

  bool IsEmpty() const { return entries_.empty(); }
  std::size_t GetCount() const { return entries_.size(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }
  void Reserve(std::size_t count) { entries_.reserve(count); }

  // Null when the key is missing.
  const qvVariant* Find(std::string_view name) const;
  qvVariant* Find(std::string_view name);
  // An empty value when the key is missing.
  const qvVariant& operator[](std::string_view name) const;
  // Replaces the value, or adds the key at the end.
  void Set(std::string_view name, qvVariant value);
  // Adds a key that is known to be new.
  void Append(qvName name, qvVariant value) {
    entries_.push_back({std::move(name), std::move(value)});
  }
  // Gives the value away and removes the key; an empty value when it is missing.
  qvVariant Take(std::string_view name);
  bool Remove(std::string_view name);
  void RemoveAll() { entries_.clear(); }

  friend bool operator==(const qvDictionary& a, const qvDictionary& b) {
    return a.entries_ == b.entries_;
  }

 private:
  std::vector<Entry> entries_;
};
