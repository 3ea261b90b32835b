/*
 * Checks how lines of mixed direction go from typed to shown order and back, how brackets get
 * their seen direction, and how Arabic letters are joined and spelt out again. Input and expected
 * value of a Hebrew case go through the same helper, so the tables can stay in ASCII and a
 * mismatch is one of order, not of letters.
 */
#include "report/text/layout/visual_order.h"

#include <gtest/gtest.h>

namespace {

// A, B and C stand for Hebrew letters.
std::u16string hebrew(std::u16string text) {
  for (char16_t& character : text) {
    // The letters keep their distance from the first one, so B (0x42) becomes 0x05D1. Lower case,
    // digits and brackets stay as they are.
    if (character >= u'A' && character <= u'C') character += 0x05D0 - u'A';
  }
  return text;
}

TEST(VisualOrder, TurnsWhatIsReadFromTheRightButNotItsNumbers) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"plain (1, 2)", u"plain (1, 2)"},   {u"ABC AB!", u"!BA CBA"},
      {u"AB 12.5 (C)", u"(C) 12.5 BA"},     {u"AB one two 3 C", u"C one two 3 BA"},
      {u"AB 12.5% $3 C", u"C $3 12.5% BA"}, {u"to AB 12 C, ok", u"to C 12 BA, ok"},
      {u"to AB (12)", u"to (12) BA"},       {u"AB (to) 5", u"5 (to) BA"},
      {u"to (AB) 5", u"to (BA) 5"},         {u"AB [to C] -", u"- [C to] BA"}};
  for (const auto& [typed, shown] : cases)
    EXPECT_EQ(qvInVisualOrder(hebrew(typed)), hebrew(shown));
}

TEST(VisualOrder, ShownLinesAreReadFromWhereMostOfTheirLettersBegin) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"one CBA, two", u"one ABC, two"},
      {u"BA Type one.", u"AB Type one."},
      {u".pdf CBA BA", u"AB ABC pdf."},
      {u"12 (CBA)", u"(ABC) 12"},
      {u"me@home.org :CBA", u"ABC: me@home.org"}};
  for (const auto& [shown, read] : cases)
    EXPECT_EQ(qvInReadingOrder(hebrew(shown)), hebrew(read));
}

TEST(VisualOrder, BracketsMakePairsWhicheverTheFileNames) {
  int typed_pairs = 0;
  const std::pair<const char16_t*, const char16_t*> lines[] = {
      {u"C) BA", u"C) BA"},       {u"12 (CBA) (A", u"12 (CBA) (A"},
      {u"12 )CBA(", u"12 (CBA)"}, {u")C( )BA(", u"(C) (BA)"},
      {u"C( BA", u"C) BA"},       {u"see )1( A", u"see )1( A"},
      {u"(A) CB", u"(A) CB"}};
  for (const auto& [named, seen] : lines)
    EXPECT_EQ(qvWithSeenBrackets(hebrew(named), typed_pairs), hebrew(seen));
}

TEST(VisualOrder, ArabicLettersJoinTheirNeighbours) {
  // Lam and alef become the one form FEFC, so four letters give three. The vowel mark 064E stays
  // in place and does not stop its neighbours from joining.
  EXPECT_EQ(qvJoinArabic(u"\u0633\u0644\u0627\u0645 \u0628\u064E\u064A\u062A"),
            u"\uFEB3\uFEFC\uFEE1 \uFE91\u064E\uFEF4\uFE96");
  // Urdu
  EXPECT_EQ(qvJoinArabic(u"ٹھیک ہے"), u"\uFB68\uFBAD\uFBFF\uFB8F \uFBA8\uFBAF");
  EXPECT_EQ(qvJoinArabic(u"لڑکیاں"), u"\uFEDF\uFB8D\uFB90\uFBFF\uFE8E\uFB9E");
  // Contains lam before an alef, which has to come apart into two characters again.
  const std::u16string all =
      u"\u0622\u0624\u0626\u0628\u0644\u0625 \u06AF\u06CC\u067E x \u0679\u0688\u06D3\u06C1";
  EXPECT_EQ(qvSpellArabic(qvJoinArabic(all)), all);
}

}  // namespace
