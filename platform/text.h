// Text and numbers as the engine needs them, the same on every machine: 16-bit characters,
// the code pages in which 8-bit text arrives, letter case, and decimal numbers. Nothing here
// asks a locale. What is malformed turns into U+FFFD or 0, never into an error.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// ---- Code pages ----------------------------------------------------------------

// 8-bit text without an encoding is Windows-1252. Its five unused codes stand for themselves.
char16_t Windows1252ToWide(char character);
std::u16string Windows1252ToWide(std::string_view text);
// The code of a character; -1 when the code page doesn't have it.
int WideToWindows1252(char16_t character);
std::string WideToWindows1252(std::u16string_view text, char otherwise = ' ');
bool FitsWindows1252(std::u16string_view text);

std::u16string UTF8ToWide(std::string_view text);
std::string WideToUTF8(std::u16string_view text);

// Bytes in one of the Unicode encodings, without a mark; an incomplete unit at the end is left.
enum class TextEncoding {
  UTF8 = 0,
  UTF16BigEndian = 1,
  UTF16LittleEndian = 2,
  UTF32BigEndian = 3,
  UTF32LittleEndian = 4
};
std::u16string DecodeText(std::string_view bytes, TextEncoding encoding);

// One character of UTF-16 text, stepping over it; a lone surrogate gives U+FFFD.
char32_t NextCharacter(std::u16string_view text, std::size_t& position);
void AppendUTF8(std::string& text, char32_t character);
void AppendWide(std::u16string& text, char32_t character);
// From the last character to the first.
std::u16string Reversed(std::u16string_view text);

// ---- Letters -------------------------------------------------------------------

// Each letter becomes one letter; those beyond U+FFFF keep their case.
char16_t ToUpper(char16_t character);
char16_t ToLower(char16_t character);
bool IsSpace(char16_t character);
constexpr bool qvIsAsciiDigit(char32_t character) {
  return character >= '0' && character <= '9';
}
constexpr bool qvIsAsciiLetter(char32_t character) {
  return (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z');
}

// 8-bit text counts as Windows-1252.
bool IsEqualIgnoringCase(std::string_view a, std::string_view b);
bool IsEqualIgnoringCase(std::u16string_view a, std::u16string_view b);
// Below 0, 0, or above 0, by the units of the upper-case texts.
int CompareIgnoringCase(std::string_view a, std::string_view b);
int CompareIgnoringCase(std::u16string_view a, std::u16string_view b);
// The first place at or after start; npos when there is none.
std::size_t FindIgnoringCase(std::string_view text, std::string_view part, std::size_t start = 0);
std::size_t FindIgnoringCase(std::u16string_view text, std::u16string_view part,
                             std::size_t start = 0);

// ---- Hash ----------------------------------------------------------------------

// For hash tables: the same number for the same characters in either width.
std::uint64_t HashText(std::string_view text);
std::uint64_t HashText(std::u16string_view text);

// ---- Numbers -------------------------------------------------------------------

// The decimal number at the front of the text, blanks before it skipped: a sign, digits with
// or without a point, and an exponent. 0 when there is none. `used`, when given, gets the
// count of characters read (0 = no number).
double ReadNumber(std::string_view text, std::size_t* used = nullptr);
double ReadNumber(std::u16string_view text, std::size_t* used = nullptr);
// A whole number; stops at a point, and at the limits of the type.
std::int32_t ReadInteger(std::string_view text, std::size_t* used = nullptr);
std::int32_t ReadInteger(std::u16string_view text, std::size_t* used = nullptr);

// Letters of either case are the digits from 10 to 35. -1 for what is none in that radix.
constexpr int DigitValue(char32_t character, int radix) {
  const int value = qvIsAsciiDigit(character)    ? static_cast<int>(character - '0')
                    : qvIsAsciiLetter(character) ? static_cast<int>((character | 0x20) - 'a') + 10
                                                 : -1;
  return value < radix ? value : -1;
}
constexpr int HexDigitValue(char32_t character) {
  return DigitValue(character, 16);
}

// The lowest hex digits of the value, at most 8, behind a text or a vector of bytes.
enum class HexCase { Upper, Lower };
template <class Text>
void AppendHex(Text& text, std::uint32_t value, int digits, HexCase letters = HexCase::Upper) {
  const char* const names = letters == HexCase::Upper ? "0123456789ABCDEF" : "0123456789abcdef";
  for (int shift = 4 * digits - 4; shift >= 0; shift -= 4)
    text.push_back(static_cast<typename Text::value_type>(names[value >> shift & 15]));
}

// How WriteNumber writes. Every form is rounded to the nearest, as printf does it.
class NumberFormat {
 public:
  // As many decimals, always: "%.2f".
  static constexpr NumberFormat Fixed(int decimals) { return {Kind::Fixed, decimals}; }
  // As many digits without closing zeros: "%g", with an exponent for the largest and smallest.
  static constexpr NumberFormat Significant(int digits = 6) { return {Kind::Significant, digits}; }
  // For formats that know no exponents, like PDF: six significant digits, or four decimals
  // where those would need an exponent.
  static constexpr NumberFormat Plain() { return {Kind::Plain, 6}; }
  // The shortest text that reads back as the same number.
  static constexpr NumberFormat Shortest() { return {Kind::Shortest, 0}; }
  // One digit before the point, and an exponent: "%.5e".
  static constexpr NumberFormat Exponent(int decimals) { return {Kind::Exponent, decimals}; }

 private:
  enum class Kind : std::uint8_t { Fixed, Significant, Plain, Shortest, Exponent };
  constexpr NumberFormat(Kind kind, int digits) : kind_(kind), digits_(digits) {}
  friend char* WriteNumber(char* to, double value, NumberFormat format);
  char* Write(char* to, double value) const;  // of 0 or more

  Kind kind_;
  int digits_;
};

// Room that any number takes; more than 60 digits or decimals are not written.
inline constexpr std::size_t kNumberLength = 400;

// Writes a number without a closing zero byte and answers the end. Infinity and what is no
// number are written as 0: no file format here knows them. 0 has no sign.
char* WriteNumber(char* to, double value, NumberFormat format = NumberFormat::Plain());
void WriteNumber(std::string& text, double value, NumberFormat format = NumberFormat::Plain());
