/*
 * Pins down the text helpers: conversion between encodings, letter case, numbers read and written,
 * and printf-like formatting. Most tests walk a table of inputs and expected results; the rounding
 * test instead compares with snprintf on pseudo-random values. Malformed input is expected to give
 * a defined result, such as U+FFFD, zero or the nearest limit, and not an error.
 */
#include "platform/text.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <limits>
#include <random>

#include "platform/format.h"

namespace {

std::string Written(double value, NumberFormat format) {
  std::string text;
  WriteNumber(text, value, format);
  return text;
}

TEST(Text, UTF8KeepsGoodTextAndMarksBadText) {
  const std::u16string wide = u"Aé€\U0001F600z";
  EXPECT_EQ(WideToUTF8(wide), "Aé€😀z");
  EXPECT_EQ(UTF8ToWide("Aé€😀z"), wide);
  const struct {
    std::string_view bytes;
    std::u16string_view text;
  } bad[] = {
      {"a\x80z", u"a\uFFFDz"},                            // no lead byte
      {"a\xC3", u"a\uFFFD"},                              // cut off
      {"\xC0\xAF", u"\uFFFD\uFFFD"},                      // too long a form
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},            // a surrogate
      {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
  };
  for (const auto& row : bad)
    EXPECT_EQ(UTF8ToWide(row.bytes), row.text);
  // A lead surrogate without its trail and a trail without its lead become one U+FFFD each, and
  // the x between them survives.
  EXPECT_EQ(WideToUTF8(std::u16string{0xD83D, u'x', 0xDE00}), "\uFFFDx\uFFFD");
  using namespace std::string_view_literals;
  // The sv suffix keeps the zero bytes, at which a plain literal would end. AC 20 gives U+20AC, 7A
  // 00 gives z, and the odd byte left at the end is dropped.
  EXPECT_EQ(DecodeText("\xAC\x20z\0x"sv, TextEncoding::UTF16LittleEndian), u"€z");
  EXPECT_EQ(DecodeText("\0\1\xF6\0\0\0\0z\1\0\0\0"sv, TextEncoding::UTF32BigEndian),
            u"\U0001F600z\uFFFD");
}

TEST(Text, Windows1252GoesBothWays) {
  // The codes that Windows-1252 leaves unassigned are among the 256 and must come back unchanged
  // too.
  for (int code = 0; code < 256; ++code) {
    EXPECT_EQ(WideToWindows1252(Windows1252ToWide(static_cast<char>(code))), code);
  }
  EXPECT_EQ(Windows1252ToWide("\x80\x92\xE9"), u"€’é");
  EXPECT_EQ(WideToWindows1252(u"“Ł”"), "\x93 \x94");
}

TEST(Text, LettersOfAllAlphabetsChangeCase) {
  // The division sign lies 0x20 behind the multiplication sign, just as a Latin-1 small letter
  // lies behind its capital, so a bare offset rule would change it. The capital of ÿ lies outside
  // Latin-1.
  const struct {
    char16_t lower;
    char16_t upper;
  } letters[] = {{'a', 'A'},   {u'é', u'É'}, {u'ÿ', u'Ÿ'}, {u'ł', u'Ł'},   {u'ω', u'Ω'},
                 {u'я', u'Я'}, {u'ſ', u'S'}, {u'÷', u'÷'}, {u'中', u'中'}, {u'ａ', u'Ａ'}};
  for (const auto& letter : letters)
    EXPECT_EQ(ToUpper(letter.lower), letter.upper);
  EXPECT_EQ(ToLower(u'Я'), u'я');
  // The last letter is a final sigma, which has to match the same capital as the ordinary one.
  EXPECT_TRUE(IsEqualIgnoringCase(u"ΟΔΟΣ", u"οδος"));
  EXPECT_TRUE(IsEqualIgnoringCase("\xC9T\xC9\x9F", "\xE9t\xE9\xFF"));
  EXPECT_FALSE(IsEqualIgnoringCase("a\xD7", "a\xF7"));
  EXPECT_LT(CompareIgnoringCase("abc", "ABD"), 0);
  EXPECT_EQ(FindIgnoringCase("say Yes, yes", "YES"), 4u);
  EXPECT_EQ(FindIgnoringCase(u"abc", u"x"), std::u16string_view::npos);
}

TEST(Text, NumbersAreReadExactlyAndOnlyAsFarAsTheyGo) {
  // The count in the third column includes leading blanks. An exponent without digits is left
  // unread, so "1e" uses one character. 9007199254740993 is 2^53 + 1, halfway between two doubles,
  // and goes to the even one.
  const struct {
    std::string_view text;
    double value;
    std::size_t used;
  } rows[] = {
      {"12.5 0 R", 12.5, 4},
      {"  -.25]", -0.25, 6},
      {"+7.", 7, 3},
      {"1e3x", 1000, 3},
      {"1e", 1, 1},
      {"1.2.3", 1.2, 3},
      {"-", 0, 0},
      {".", 0, 0},
      {"inf", 0, 0},
      {"0.1", 0.1, 3},
      {"9007199254740993", 9007199254740992.0, 16},
      {"123456789012345678901234567890", 1.2345678901234568e29, 30},
      {"4.9e-324", 4.9e-324, 8},
      {"1e-999", 0, 6},
      {"-1e999", -std::numeric_limits<double>::max(), 6},
  };
  for (const auto& row : rows) {
    // A start value that no row expects shows up a call that leaves the count unset.
    std::size_t used = 99;
    EXPECT_EQ(ReadNumber(row.text, &used), row.value) << row.text;
    EXPECT_EQ(used, row.used) << row.text;
    EXPECT_EQ(ReadNumber(UTF8ToWide(row.text)), row.value) << row.text;
  }
  EXPECT_EQ(ReadInteger(" -12.9"), -12);
  EXPECT_EQ(ReadInteger("99999999999999999999999"), std::numeric_limits<std::int32_t>::max());
}

TEST(Text, NumbersAreWrittenForFilesWithoutExponents) {
  // Six significant digits are written where %g would need no exponent, and four decimals
  // otherwise: 99999.96 rounds to 100000, but 999999.5 would become 1e+06 and so is written as
  // 999999.5000. A zero loses its minus sign, also one that comes from rounding.
  const struct {
    double value;
    const char* text;
  } rows[] = {{0, "0"},
              {-0.0, "0"},
              {0.5, "0.5"},
              {-595.276, "-595.276"},
              {123456, "123456"},
              {1234567, "1234567.0000"},
              {0.00001, "0.0000"},
              {-1e-9, "0.0000"},
              {999999.5, "999999.5000"},
              {99999.96, "100000"},
              {0.0001, "0.0001"},
              {1. / 3, "0.333333"},
              {std::numeric_limits<double>::infinity(), "0"},
              {std::numeric_limits<double>::quiet_NaN(), "0"}};
  for (const auto& row : rows)
    EXPECT_EQ(Written(row.value, NumberFormat::Plain()), row.text);
  EXPECT_EQ(Written(0.1, NumberFormat::Shortest()), "0.1");
}

// The quick roads must never round otherwise than the exact one.
TEST(Text, NumbersAreRoundedAsTheStandardLibraryDoes) {
  std::mt19937_64 random(7);
  const auto check = [](double value) {
    // The largest double has 309 digits before the point; with the point, six decimals and the
    // final zero that makes 317 characters.
    char expected[400];
    for (const int digits : {0, 2, 4, 6}) {
      std::snprintf(expected, sizeof expected, "%.*f", digits, value);
      ASSERT_EQ(Written(value, NumberFormat::Fixed(digits)), expected) << value;
    }
    std::snprintf(expected, sizeof expected, "%g", value);
    ASSERT_EQ(Written(value, NumberFormat::Significant()), expected) << value;
    // Seventeen significant digits identify a double, so reading them must return the very same
    // value.
    std::snprintf(expected, sizeof expected, "%.17g", value);
    ASSERT_EQ(ReadNumber(expected), value);
  };
  for (int i = 0; i < 20000; ++i) {
    check(static_cast<double>(random() % 10'000'000) / 8);        // many exact halves
    check(static_cast<double>(random() % 1'000'000'000) / 1000);  // what people type
    // Clearing the top bit leaves values without a sign. The comparison below then drops infinity,
    // and NaN as well, since it compares false with everything.
    std::uint64_t bits = random() & 0x7FFFFFFFFFFFFFFF;
    double any;
    std::memcpy(&any, &bits, sizeof any);
    if (any <= std::numeric_limits<double>::max()) check(any);
  }
}

TEST(Text, FormatsMixTextsOfBothWidths) {
  EXPECT_EQ(FormatText("%d of %u: %s%%", -1, 7u, "x"), "-1 of 7: x%");
  EXPECT_EQ(FormatText("[%5d|%-5d|%05d|%+d|%.3d]", 42, 42, -42, 42, 7),
            "[   42|42   |-0042|+42|007]");
  EXPECT_EQ(FormatText("%02X%02X %x %lld", 10, 255, -1, std::int64_t{1} << 40),
            "0AFF ffffffff 1099511627776");
  EXPECT_EQ(FormatText("%.2f %g %08.3f %5.1f|", 0.125, 1e-7, -2.5, 3),
            "0.12 1e-07 -002.500   3.0|");
  EXPECT_EQ(FormatText("%S, %-4s|%.2s", u"Łódź", "a", "abc"), "Łódź, a   |ab");
  EXPECT_EQ(FormatText(u"%s %S %c%C", "\x80", u"Ł", 'x', u'Ł'), u"€ Ł xŁ");
  // Mistakes cost the text, not the process.
  EXPECT_EQ(FormatText("%d %s %y %", "12", 5), "12 5 %y %");
  EXPECT_EQ(FormatText("%s-%d", static_cast<const char*>(nullptr)), "-");
}

}  // namespace
