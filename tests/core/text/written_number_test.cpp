#include "core/text/written_number.h"

#include <gtest/gtest.h>

#include "platform/text.h"

using Kind = qvWrittenNumber::Kind;

TEST(WrittenNumber, TellsWhatItIs) {
  const struct {
    std::u16string text;
    Kind kind;
    double value = 0;
    std::size_t decimals = 0;
  } numbers[] = {
      {u"42", Kind::Plain, 42},
      {u"1.399,00", Kind::Plain, 1399, 2},
      {u"1.399", Kind::Plain, 1399},
      {u"13.99", Kind::Plain, 13.99, 2},
      {u"0.125", Kind::Plain, 0.125, 3},
      {u"(1 300.00)", Kind::Plain, 1300, 2},
      {u"14,99\u00A0\u20AC", Kind::Amount, 14.99, 2},
      {u"\uFFE52046.17", Kind::Amount, 2046.17, 2},
      {u"\u20B9 12,34,567.50", Kind::Amount, 1234567.5, 2},
      {u"300 EUR", Kind::Amount, 300},
      {u"5,\u2013", Kind::Amount, 5},
      {u"3%", Kind::Percentage, 3},
      {u"-12,5 %", Kind::Percentage, 12.5, 1},
      {u"24.12.26", Kind::Date},
      {u"2026-12-24", Kind::Date},
      {u"12/24/2026", Kind::Date},
      {u"24. Dezember 2026", Kind::Date},
      {u"Dec 24, 2026", Kind::Date},
  };
  for (const auto& [text, kind, value, decimals] : numbers) {
    SCOPED_TRACE(WideToUTF8(text));
    const std::optional<qvWrittenNumber> number = qvReadWrittenNumber(text);
    ASSERT_TRUE(number);
    EXPECT_EQ(number->kind, kind);
    EXPECT_EQ(number->GetValue(), value);
    EXPECT_EQ(number->decimals.size(), decimals);
  }
  for (const std::u16string text : {u"", u"-", u"EUR", u"1.2.3", u"5 m", u"12 apples",
                                    u"99.99.2026", u"+49 511 123", u"1,5 % EUR"})
    EXPECT_FALSE(qvReadWrittenNumber(text)) << WideToUTF8(text);
}

TEST(WrittenNumber, KnowsWhatStandsInTables) {
  for (const std::u16string text :
       {u"\u2014", u"--", u"14:30", u"2019/20", u"12*", u"<0.05", u"1-3", u"1 234,50 \u20AC"})
    EXPECT_TRUE(qvIsNumberInTable(text)) << WideToUTF8(text);
  for (const std::u16string text : {u"", u"$", u"n/a", u"Q1", u"No. 5"})
    EXPECT_FALSE(qvIsNumberInTable(text)) << WideToUTF8(text);
  EXPECT_TRUE(qvIsPieceOfNumber(u"($ "));
  EXPECT_FALSE(qvIsPieceOfNumber(u"EUR"));
}
