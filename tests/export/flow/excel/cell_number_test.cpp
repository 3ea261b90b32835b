/*
 * Checks qvReadCellNumber from both sides: a text that it accepts must give the exact value and a
 * format that shows the number as it was written, and a doubtful text must give nothing. Each row
 * of the first test is read with its own separator of decimals, while the second test reads with a
 * point throughout.
 */
#include "export/flow/excel/cell_number.h"

#include <gtest/gtest.h>

TEST(CellNumber, ShowsAsItStood) {
  const struct {
    std::u16string text;
    double value;
    std::u16string format;
    // Rows that leave this out are read with a decimal point. The format keeps Excel's own marks
    // either way, so "1.234,5" read with a comma still expects "#,##0.0".
    char16_t separator = u'.';
  } numbers[] = {
      {u"42", 42, u""},
      {u"-5", -5, u""},
      {u"007", 7, u"000"},
      {u"070000", 70000, u"000000"},
      {u"-0.125", -0.125, u"0.000"},
      {u".5", 0.5, u"#.0"},
      {u"1,234.50", 1234.5, u"#,##0.00"},
      {u"1 234 567", 1234567, u"#,##0"},
      {u"1.234,5", 1234.5, u"#,##0.0", u','},
      {u"6'958.52", 6958.52, u"#,##0.00"},
      {u"123456789012345", 123456789012345, u"0"},
      {u"$1,843.76", 1843.76, u"\"$\"#,##0.00"},
      {u"47,41 \u20AC", 47.41, u"0.00\" \u20AC\"", u','},
      {u"\u2212632.59", -632.59, u"0.00;\"\u2212\"0.00"},
      {u"1.501,58-", -1501.58, u"#,##0.00;#,##0.00\"-\"", u','},
      {u"\uFFE52046.17", 2046.17, u"\"\uFFE5\"0.00"},
      {u"3%", 0.03, u"0%"},
      {u"-3.1 %", -0.031, u"0.0\" \"%;\"-\"0.0\" \"%"},
      {u"+15", 15, u"\"+\"0;-0;0"},
      {u"($7,890)", -7890, u"\"$\"#,##0;\"($\"#,##0\")\""},
      {u"1,23,456.00", 123456,
       u"[>=10000000]##\\,##\\,##\\,##0.00;[>=100000]##\\,##\\,##0.00;#,##0.00"},
      {u"\u20B912,34,567", 1234567,
       u"[>=10000000]\"\u20B9\"##\\,##\\,##\\,##0;[>=100000]\"\u20B9\"##\\,##\\,##0;"
       u"\"\u20B9\"#,##0"},
      {u"-1,23,45,678", -12345678, u"#,##0;\"-\"##\\,##\\,##\\,##0"},
  };
  for (const auto& [text, value, format, separator] : numbers) {
    const auto number = qvReadCellNumber(text, separator);
    ASSERT_TRUE(number) << value;
    // Compared without tolerance, so "-3.1 %" has to come out as the very double that the literal
    // -0.031 gives.
    EXPECT_EQ(number->value, value);
    EXPECT_EQ(number->format, format) << value;
  }
}

TEST(CellNumber, AllElseStaysText) {
  // Several of these are one step from a text that passes: fifteen digits are read above but
  // sixteen are not, and "1,23" ends in a group of two where "1,234.50" has three.
  for (const std::u16string text : {u"",
                                    u"-",
                                    u"1.",
                                    u"1,23",
                                    u"1,234 567",
                                    u",123",
                                    u"0,125",
                                    u"2010 123",
                                    u"1.2.3",
                                    u"1.234,567",
                                    u"1-2",
                                    u"1e5",
                                    u"1234567890123456",
                                    u"6,900 %",
                                    u"5 m",
                                    u"(5",
                                    u"--5",
                                    u"0.25 (0.01)",
                                    u"(0.013)",
                                    u"+1 555 123"}) {
    EXPECT_FALSE(qvReadCellNumber(text, u'.')) << std::string(text.begin(), text.end());
  }
}
