/*
 * Reads written numbers with their kind, value and decimals, whichever signs part the thousands.
 * Looser checks follow: what may stand in a number column of a table, and whether two neighbouring
 * texts may be one number that was split. Reading is the strictest of these, so a text can pass
 * for a table cell and still have no value.
 */
#include "core/text/written_number.h"

#include <gtest/gtest.h>

#include "platform/text.h"

TEST(WrittenNumber, TellsWhatItIs) {
  const struct {
    std::u16string text;
    qvWrittenNumber::Kind kind;
    // The defaults serve the rows for dates, which have no value and no decimals.
    double value = 0;
    std::size_t decimals = 0;
  } numbers[] = {
      {u"42", qvWrittenNumber::Kind::Plain, 42},
      {u"1.399,00", qvWrittenNumber::Kind::Plain, 1399, 2},
      {u"1.399", qvWrittenNumber::Kind::Plain, 1399},
      {u"13.99", qvWrittenNumber::Kind::Plain, 13.99, 2},
      {u"0.125", qvWrittenNumber::Kind::Plain, 0.125, 3},
      {u"(1 300.00)", qvWrittenNumber::Kind::Plain, 1300, 2},
      {u"14,99\u00A0\u20AC", qvWrittenNumber::Kind::Amount, 14.99, 2},
      {u"\uFFE52046.17", qvWrittenNumber::Kind::Amount, 2046.17, 2},
      {u"\u20B9 12,34,567.50", qvWrittenNumber::Kind::Amount, 1234567.5, 2},
      {u"300 EUR", qvWrittenNumber::Kind::Amount, 300},
      {u"5,\u2013", qvWrittenNumber::Kind::Amount, 5},
      {u"3%", qvWrittenNumber::Kind::Percentage, 3},
      {u"-12,5 %", qvWrittenNumber::Kind::Percentage, 12.5, 1},
      {u"24.12.26", qvWrittenNumber::Kind::Date},
      {u"2026-12-24", qvWrittenNumber::Kind::Date},
      {u"12/24/2026", qvWrittenNumber::Kind::Date},
      {u"24. Dezember 2026", qvWrittenNumber::Kind::Date},
      {u"Dec 24, 2026", qvWrittenNumber::Kind::Date},
  };
  // A single separator is judged by the digits around it: 1.399 is 1399, but 13.99 and 0.125 have
  // decimals. Minus signs and brackets do not reach the value, so -12,5 % gives 12.5.
  for (const auto& [text, kind, value, decimals] : numbers) {
    SCOPED_TRACE(WideToUTF8(text));
    const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(text);
    ASSERT_TRUE(number);
    EXPECT_EQ(number->kind, kind);
    EXPECT_EQ(number->GetValue(), value);
    // Counts the decimals as written, so 1.399,00 has two although its value is whole.
    EXPECT_EQ(number->decimals.size(), decimals);
  }
  // Two dots with single digits are neither a number nor a date, 99 is no month, and a percent
  // sign excludes a currency.
  for (const std::u16string text : {u"", u"-", u"EUR", u"1.2.3", u"5 m", u"12 apples",
                                    u"99.99.2026", u"+49 511 123", u"1,5 % EUR"})
    EXPECT_FALSE(qvReadWrittenNumber(text)) << WideToUTF8(text);
}

TEST(WrittenNumber, KnowsWhatStandsInTables) {
  // Dashes for empty cells, times, ranges and footnote stars pass here, though they are not single
  // numbers.
  for (const std::u16string text :
       {u"\u2014", u"--", u"14:30", u"2019/20", u"12*", u"<0.05", u"1-3", u"1 234,50 \u20AC"})
    EXPECT_TRUE(qvIsNumberInTable(text)) << WideToUTF8(text);
  for (const std::u16string text : {u"", u"$", u"n/a", u"Q1", u"No. 5"})
    EXPECT_FALSE(qvIsNumberInTable(text)) << WideToUTF8(text);
  // A piece needs no digit: a bracket with a currency sign may belong to the number next to it.
  EXPECT_TRUE(qvIsPieceOfNumber(u"($ "));
  EXPECT_FALSE(qvIsPieceOfNumber(u"EUR"));
}

TEST(WrittenNumber, KnowsWhichNeighboursMayBeOne) {
  const struct {
    std::u16string before, behind;
    qvNumberPair pair;
  } pairs[] = {
      {u"153", u"100.00", qvNumberPair::MayBeOne},   {u"000", u"000,50", qvNumberPair::MayBeOne},
      {u"1269", u"(19.9%)", qvNumberPair::MayBeOne}, {u"7,", u"2023", qvNumberPair::MayBeOne},
      {u"57", u"35.19", qvNumberPair::Two},          {u"4", u"100.00%", qvNumberPair::MayBeOne},
      {u"1,234", u"5,678", qvNumberPair::Two},       {u"12", u"34", qvNumberPair::WholeNumbers},
  };
  // A gap may be a thousands sign if three digits follow: 153 and 100.00 could be 153100.00. 35.19
  // has two digits before its point, so 57 stands apart from it.
  for (const auto& [before, behind, pair] : pairs)
    EXPECT_EQ(qvCompareNumbers(before, behind), pair) << WideToUTF8(before + u' ' + behind);
}
