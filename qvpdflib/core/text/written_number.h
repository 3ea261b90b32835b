// What counts as a number in a text that somebody wrote: "1.399,00", "(5)", "300 EUR", "3 %",
// "24.12.2026". Whoever asks "is this an amount?" asks here; what follows from it is up to them.
// (What scripts of forms accept is a question of its own.)
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct qvWrittenNumber {
  enum class Kind : std::uint8_t {
    Plain,
    Amount,  // of money: with its currency, or a dash for the cents
    Percentage,
    Date,  // has no digits here
  };
  enum class Sense : std::uint8_t {
    Positive,
    WithPlus,
    Negative,
    NegativeInBooks,  // "(5)" and "5-"
  };
  enum class Groups : std::uint8_t { None, Thousands, Indian };  // "12,34,567"

  // As a column of prices has it, also where its head names the currency.
  bool HasCents() const { return kind != Kind::Date && decimals.size() == 2; }
  // Without its sense, and as it is written: "3 %" is 3.
  double GetValue() const;
  bool IsNegative() const { return sense == Sense::Negative || sense == Sense::NegativeInBooks; }

  Kind kind = Kind::Plain;
  Sense sense = Sense::Positive;
  Groups groups = Groups::None;
  std::u16string whole = {}, decimals = {};  // digits only; the first is empty in ".5"
  struct Signs {
    std::u16string before, after;
  };
  Signs seen = {};   // beside the digits as they stood, with their blanks
  Signs money = {};  // the same without those of its sense
};

// `separator` is that of the decimals, a point or a comma; without one the text tells. The other of
// them, a blank or an apostrophe parts groups of three digits.
std::optional<qvWrittenNumber> qvReadWrittenNumber(std::u16string_view text,
                                                   char16_t separator = 0);

// "$" and its like, each a single character.
bool qvIsCurrencySign(char16_t character);

// Has only digits and the signs among them, as a piece of a number that is shown in several texts:
// "$", "(", "1 234". So has an empty text.
bool qvIsPieceOfNumber(std::u16string_view text);

// What two numbers are that stand side by side, a blank apart.
enum class qvNumberPair : std::uint8_t {
  MayBeOne,      // "1 234.50", "1269 (19.9%)", "7, 2023"
  WholeNumbers,  // "12 34": two, or a code in two parts
  Two,           // "57 35.19"
};
qvNumberPair qvCompareNumbers(std::u16string_view before, std::u16string_view behind);

// What the cells of a column of numbers hold: also years, times, ranges, numbers with the mark of a
// note, and dashes for what is missing.
bool qvIsNumberInTable(std::u16string_view text);
