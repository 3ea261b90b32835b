// The engine's own string: either 8-bit characters or UTF-16 units, never both, with a
// small encoding mark beside the text. Copies share one buffer that is copied when one of
// them changes, so a string is passed and kept by value at the cost of a pointer.
//
// There is no constructor from char*: whoever makes a string says what the bytes are.
// 8-bit text without an encoding is Windows-1252 on every machine; it is read so wherever it
// meets wide text.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

#include "core/values/array.h"
#include "platform/base.h"
#include "platform/format.h"

class qvString {
 public:
  // The encoding mark. The string class gives the first two; 2 and 3 are marks that
  // callers set and that survive reformatting.
  enum Encoding : std::int16_t { Narrow8 = -1, Wide16 = 1, MarkedNarrow = 2, MarkedWide = 3 };

  // ---- Making strings ----
  qvString() = default;  // empty and wide
  qvString(const qvString& other)
      : buffer_(other.buffer_), character_size_(other.character_size_), encoding_(other.encoding_) {
    if (buffer_) buffer_->references.fetch_add(1, std::memory_order_relaxed);
  }
  qvString(qvString&& other) noexcept
      : buffer_(std::exchange(other.buffer_, nullptr)),
        character_size_(other.character_size_),
        encoding_(other.encoding_) {}
  qvString& operator=(qvString other) noexcept {
    std::swap(buffer_, other.buffer_);
    character_size_ = other.character_size_;
    encoding_ = other.encoding_;
    return *this;
  }
  ~qvString() { Release(); }

  // 8-bit characters as they are (zero bytes included).
  static qvString FromBytes(std::string_view bytes, int encoding = Narrow8);
  static qvString FromWide(std::u16string_view text, int encoding = Wide16);
  static qvString FromUTF8(std::string_view text);
  // The bytes of a PDF text string: UTF-16 or UTF-8 with their marks, else PDFDocEncoding.
  // The last stays 8-bit text where it reads the same as Windows-1252.
  static qvString FromPDFText(std::string_view bytes);

  // ---- Reading ----
  int GetLength() const { return buffer_ ? buffer_->length : 0; }
  bool IsEmpty() const { return GetLength() == 0; }
  bool IsUnicode() const { return character_size_ == 2; }
  int GetByteLength() const { return GetLength() * character_size_; }
  int getEncoding() const { return encoding_; }
  void setEncoding(int encoding) { encoding_ = static_cast<std::int16_t>(encoding); }

  // The characters without conversion; empty when the string has the other width. The view
  // ends with the string's next change; a zero unit follows the last character.
  std::string_view Bytes() const {
    return buffer_ && character_size_ == 1 ? View<char>() : std::string_view("");
  }
  std::u16string_view Wide() const {
    return buffer_ && character_size_ == 2 ? View<char16_t>() : std::u16string_view(u"");
  }
  // The text converted, whatever the width.
  std::u16string ToWide() const;
  std::string ToUTF8() const;

  // The code of one character; 0 outside the string.
  char16_t GetAt(int index) const {
    if (static_cast<std::uint32_t>(index) >= static_cast<std::uint32_t>(GetLength())) return 0;
    const auto at = static_cast<std::size_t>(index);
    return character_size_ == 2 ? buffer_->Characters<char16_t>()[at]
                                : buffer_->Characters<unsigned char>()[at];
  }
  bool IsLatin1() const;
  bool IsPrintableAt(int index) const { return GetAt(index) >= 32; }

  // ---- Comparing ----
  // Same width and same characters: what map keys are compared by.
  bool IsSame(const qvString& other) const {
    if (character_size_ != other.character_size_) return false;
    if (buffer_ == other.buffer_) return true;
    return character_size_ == 2 ? Wide() == other.Wide() : Bytes() == other.Bytes();
  }
  // Same text, across widths.
  bool IsEqual(const qvString& other, bool case_sensitive = true) const;
  bool IsEqualA(std::string_view text, bool case_sensitive = true) const;
  bool IsEqualW(std::u16string_view text, bool case_sensitive = true) const;
  friend bool operator==(const qvString& a, const qvString& b) { return a.IsSame(b); }
  // For hash tables: the same for the same characters in either width.
  std::uint64_t Hash() const;

  // ---- Searching: an index, or -1 ----
  // Without regard to case, the first place in any case counts.
  int Find(const qvString& text, int start = 0, bool case_sensitive = true) const;
  int FindA(std::string_view text, int start = 0, bool case_sensitive = true) const;
  int FindW(std::u16string_view text, int start = 0, bool case_sensitive = true) const;
  int FindCharA(char character, int start = 0, bool case_sensitive = true) const;
  int FindCharW(char16_t character, int start = 0, bool case_sensitive = true) const;
  // The last place before an index, -1 for the whole string.
  int ReverseFind(char character, int before = -1) const;
  int ReverseFindW(char16_t character, int before = -1) const;

  // ---- Changing ----
  // Insertions answer the new length, replacements their number.
  int Insert(int position, const qvString& text);
  int InsertA(int position, std::string_view text);
  int InsertW(int position, std::u16string_view text);
  int InsertCharW(int position, char16_t character) {
    return InsertW(position, std::u16string_view(&character, 1));
  }
  int Append(const qvString& text) { return Insert(GetLength(), text); }
  int AppendA(std::string_view text) { return InsertA(GetLength(), text); }
  int AppendW(std::u16string_view text) { return InsertW(GetLength(), text); }
  int AppendCharW(char16_t character) { return InsertCharW(GetLength(), character); }
  // Answers the old length.
  int Delete(int position, int count);
  void SetAtA(int index, char character);
  void SetAtW(int index, char16_t character);
  // -1 when the string is 8-bit and can't hold the old text (or, for a character, is 8-bit).
  int ReplaceA(std::string_view old_text, std::string_view new_text);
  int ReplaceW(std::u16string_view old_text, std::u16string_view new_text);
  int ReplaceCharA(char old_character, char new_character);
  int ReplaceCharW(char16_t old_character, char16_t new_character);
  int BlankControlChars();
  void Empty() { Release(); }

  // ---- Parts of the text, as far as they lie inside ----
  qvString Mid(int start) const { return Mid(start, GetLength()); }
  qvString Mid(int start, int count) const;
  qvString Left(int count) const { return Mid(0, count); }
  qvString Right(int count) const { return Mid(GetLength() - count, count); }
  // The characters from start up to the next delimiter.
  qvString GetToken(int start, std::u16string_view delimiters) const;
  // Append the pieces; E_FAIL for an empty separator and (Split only) an empty string.
  HRESULT Split(std::u16string_view separator, qvArray<qvString>& pieces) const;
  HRESULT SplitChar(char16_t separator, qvArray<qvString>& pieces) const;

  // ---- Formatting ----
  // As platform/format.h says. Strings are arguments like any other, under %s, %S or %z.
  template <class... Arguments>
  void Format(std::string_view format, const Arguments&... arguments) {
    const std::array<FormatArgument, sizeof...(arguments)> list{Argument(arguments)...};
    SetFormatted(FormatList(format, list, WideTextAs::Windows1252));
  }
  template <class... Arguments>
  void FormatW(std::u16string_view format, const Arguments&... arguments) {
    const std::array<FormatArgument, sizeof...(arguments)> list{Argument(arguments)...};
    SetFormatted(FormatList(format, list));
  }
  operator FormatArgument() const {
    return character_size_ == 2 ? FormatArgument(Wide()) : FormatArgument(Bytes());
  }

  // ---- Width and encoding ----
  // 1 or 2 bytes a character; units are widened as they are and cut to their low byte.
  void Resize(int character_size);
  bool NarrowIfPossible();
  // To 8-bit text in Windows-1252, a blank for what it doesn't have.
  void ToMultiByte();
  void SetFromPDFText(std::string_view bytes);
  // The bytes of a PDF text string: 8-bit text as it is where PDF reads it the same, all else
  // as UTF-16 with its mark.
  std::string GetBytes() const;

 private:
  // Shared by all copies; the characters follow the record in the same block, and after
  // them a zero unit.
  struct Buffer {
    std::atomic<std::int32_t> references;
    std::int32_t length;    // characters
    std::int32_t capacity;  // characters, without the closing zero

    template <class C>
    C* Characters() {
      return reinterpret_cast<C*>(this + 1);
    }
  };

  template <class C>
  std::basic_string_view<C> View() const {
    return {buffer_->Characters<C>(), static_cast<std::size_t>(buffer_->length)};
  }
  template <class C>
  static constexpr std::int16_t SizeOf = sizeof(C);

  void Release() {
    Buffer* const buffer = std::exchange(buffer_, nullptr);
    // A lone owner needs no atomic subtraction: nobody else can share from it now.
    if (buffer && (buffer->references.load(std::memory_order_acquire) == 1 ||
                   buffer->references.fetch_sub(1, std::memory_order_acq_rel) == 1)) {
      std::free(buffer);
    }
  }

  template <class T>
  static FormatArgument Argument(const T& value) {
    if constexpr (std::is_convertible_v<T, const qvString*>) {
      return *value;
    } else {
      return FormatArgument(value);
    }
  }

  template <class C>
  static qvString Make(std::basic_string_view<C> text, int encoding);
  template <class C>
  void SetFormatted(std::basic_string<C> text);
  template <class C>
  C* MakeRoom(std::int64_t length);
  template <class C>
  C* Writable();
  template <class C>
  int Splice(int position, int removed, std::basic_string_view<C> inserted);
  template <class C>
  int ReplaceAll(std::basic_string_view<C> old_text, std::basic_string_view<C> new_text);
  template <class C>
  int FindSame(std::basic_string_view<C> text, int start, bool case_sensitive) const;
  void Widen();

  Buffer* buffer_ = nullptr;
  std::int16_t character_size_ = 2;
  std::int16_t encoding_ = Wide16;
};

// For the standard library's hash containers; keys are compared by IsSame.
template <>
struct std::hash<qvString> {
  std::size_t operator()(const qvString& text) const noexcept {
    return static_cast<std::size_t>(text.Hash());
  }
};
