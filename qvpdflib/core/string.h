// The engine's own string: either 8-bit characters or UTF-16 units, never both, with a
// small encoding mark beside the text. Copies share one buffer that is copied when one of
// them changes, so a string is passed and kept by value at the cost of a pointer.
//
// There is no constructor from char*: whoever makes a string says what the bytes are.
// 8-bit text without an encoding is Windows-1252 on every machine.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/array.h"
#include "platform/base.h"

class qvString {
 public:
  // The encoding mark. The string class gives the first two; 2 and 3 are marks that
  // callers set and that survive reformatting.
  enum Encoding : std::int16_t { Narrow8 = -1, Wide16 = 1, MarkedNarrow = 2, MarkedWide = 3 };

  // ---- Making strings ----
  qvString() = default;  // empty and wide
  qvString(const qvString& other);
  qvString(qvString&& other) noexcept;
  qvString& operator=(const qvString& other);
  qvString& operator=(qvString&& other) noexcept;
  ~qvString();

  // 8-bit characters as they are (zero bytes included).
  static qvString FromBytes(std::string_view bytes, int encoding = Narrow8);
  static qvString FromWide(std::u16string_view text, int encoding = Wide16);
  static qvString FromUTF8(std::string_view text);
  // The bytes of a PDF text string: UTF-16 with a byte-order mark, UTF-8 with its mark,
  // else 8-bit.
  static qvString FromPDFText(std::string_view bytes);
  // Room for so many characters of 1 or 2 bytes.
  static qvString WithCapacity(int capacity, int character_size);

  // Assigning text that the string already holds keeps its encoding mark.
  void AssignA(std::string_view text);
  void AssignW(std::u16string_view text);

  // ---- Reading ----
  int GetLength() const { return buffer_ ? buffer_->length : 0; }
  bool IsEmpty() const { return GetLength() == 0; }
  bool IsUnicode() const { return character_size_ == 2; }
  int GetByteLength() const { return GetLength() * character_size_; }
  int getEncoding() const { return encoding_; }
  void setEncoding(int encoding) { encoding_ = static_cast<std::int16_t>(encoding); }

  // The characters without conversion; empty when the string has the other width. The view
  // ends with the string's next change; a zero unit follows the last character.
  std::string_view Bytes() const;
  std::u16string_view Wide() const;
  // The text converted, whatever the width: 8-bit characters are read as Windows-1252.
  std::u16string ToWide() const;
  std::string ToUTF8() const;

  // The code of one character; 0 outside the string.
  char16_t GetAt(int index) const;
  bool IsLatin1() const;
  bool IsPrintableAt(int index) const { return GetAt(index) >= 32; }

  // ---- Comparing ----
  // Same width and same characters: what map keys are compared by.
  bool IsSame(const qvString& other) const;
  // Same text, across widths.
  bool IsEqual(const qvString& other, bool case_sensitive = true) const;
  bool IsEqualA(std::string_view text, bool case_sensitive = true) const;
  bool IsEqualW(std::u16string_view text, bool case_sensitive = true) const;
  friend bool operator==(const qvString& a, const qvString& b) { return a.IsSame(b); }
  // 33 * hash + character over all characters, in 32 bits.
  std::uint32_t Hash() const;

  // ---- Searching: an index, or -1 ----
  int Find(const qvString& text, int start = 0, bool case_sensitive = true) const;
  int FindA(std::string_view text, int start = 0, bool case_sensitive = true) const;
  int FindW(std::u16string_view text, int start = 0, bool case_sensitive = true) const;
  int FindCharA(char character, int start = 0, bool case_sensitive = true) const;
  int FindCharW(char16_t character, int start = 0, bool case_sensitive = true) const;
  int ReverseFind(char character, int before = -1) const;
  int ReverseFindW(char16_t character, int before = -1) const;

  // ---- Changing ----
  // Insertions answer the new length, replacements their number.
  int Insert(int position, const qvString& text);
  int InsertA(int position, std::string_view text);
  int InsertW(int position, std::u16string_view text);
  int InsertCharW(int position, char16_t character);
  int Append(const qvString& text) { return Insert(GetLength(), text); }
  int AppendA(std::string_view text) { return InsertA(GetLength(), text); }
  int AppendW(std::u16string_view text) { return InsertW(GetLength(), text); }
  int Delete(int position, int count);
  void SetAtA(int index, char character);
  void SetAtW(int index, char16_t character);
  int ReplaceA(std::string_view old_text, std::string_view new_text);
  int ReplaceW(std::u16string_view old_text, std::u16string_view new_text);
  int ReplaceCharA(char old_character, char new_character);
  int ReplaceCharW(char16_t old_character, char16_t new_character);
  int BlankControlChars();
  void Empty();

  // ---- Parts of the text ----
  qvString Mid(int start) const;
  qvString Mid(int start, int count) const;
  qvString Left(int count) const { return Mid(0, count); }
  qvString Right(int count) const { return Mid(GetLength() - count, count); }
  // The characters from start up to the next delimiter.
  qvString GetToken(int start, std::u16string_view delimiters) const;
  HRESULT Split(std::u16string_view separator, qvArray<qvString>& pieces) const;
  HRESULT SplitChar(char16_t separator, qvArray<qvString>& pieces) const;

  // ---- Formatting ----
  // %s takes 8-bit text and %S wide text in both; numbers have a decimal point everywhere.
  // FormatW also knows %z: a const qvString*.
  void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
  void FormatW(const char16_t* format, ...);

  // ---- Width and encoding ----
  // 1 or 2 bytes a character; units are widened as they are and cut to their low byte.
  void Resize(int character_size);
  bool NarrowIfPossible();
  // To 8-bit text in Windows-1252, a blank for what it doesn't have.
  void ToMultiByte();
  void SetFromPDFText(std::string_view bytes);
  // The bytes of a PDF text string: 8-bit text as it is, wide text as UTF-16 with its mark.
  std::string GetBytes() const;

 private:
  // Shared by all copies; the characters follow the record in the same block, and after
  // them a zero unit.
  struct Buffer {
    std::atomic<std::int32_t> references;
    std::int32_t length;    // characters
    std::int32_t capacity;  // characters, without the closing zero
  };

  Buffer* buffer_ = nullptr;
  std::int16_t character_size_ = 2;
  std::int16_t encoding_ = Wide16;
};

// For the standard library's hash containers; keys are compared by IsSame.
template <>
struct std::hash<qvString> {
  std::size_t operator()(const qvString& text) const noexcept { return text.Hash(); }
};
