/*
 * Feeds short pieces of page content to qvCleanOperators and compares what is left, with blanks
 * evened out, to show what it drops, respells or regroups.
 */
#include "pdf/document/conformance/archive_operators.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Blanks count as one; empty when the content may stay.
std::string Clean(const std::string& content, std::size_t left_out_kinds = 0) {
  const auto* const bytes = reinterpret_cast<const std::uint8_t*>(content.data());
  std::set<std::string> left_out;
  const std::optional<Bytes> cleaned = qvCleanOperators({bytes, content.size()}, left_out);
  // The set does not hold one entry per operator: in one test below xyz, QQ, xx and yy are all
  // dropped and count as one.
  EXPECT_EQ(left_out.size(), left_out_kinds);
  std::string text;
  for (const std::uint8_t byte : cleaned.value_or(Bytes())) {
    if (byte != ' ' || (!text.empty() && text.back() != ' ')) text += static_cast<char>(byte);
  }
  return text;
}

TEST(ContentOfAnArchive, HasKnownOperatorsOnly) {
  // QQ is image data here, between ID and EI, and not an unknown operator.
  EXPECT_EQ(Clean("1 0 0 rg [(a) 5 true] TJ BI /W 1 ID QQ EI S"), "");
  EXPECT_EQ(Clean("1 0 0 rg 5 (a) xyz 2 w QQ xx yy S", 1), "1 0 0 rg 2 w S");
  // Nobody shows what comes out of damaged data.
  EXPECT_EQ(Clean("S x1 7 x2 (c) x3 0 0 9 9 re f", 2), "S ");
  // Of other readers, some end a page where an operand is missing.
  EXPECT_EQ(Clean("TJ 0 nan 0 rg 5 m [1 2] d /P BDC [3 4] 0 d 1 w", 2), "TJ /P BDC [3 4] 0 d 1 w");
}

TEST(ContentOfAnArchive, HasNumbersThatAllReadersKnow) {
  EXPECT_EQ(Clean("1 1.25E-3 0,5 rg /F 14Tf 5 w"), "1 0.00125 0 rg /F 14 Tf 5 w");
  EXPECT_EQ(Clean("1E2 what 1E2 w", 1), "100 w");
}

TEST(ContentOfAnArchive, SavesFewStatesWithinEachOther) {
  const auto repeat = [](const std::string& text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i)
      all += text;
    return all;
  };
  EXPECT_EQ(Clean(repeat("q 1 w ", 28) + repeat("Q ", 28)), "");
  // 28 levels pass untouched, 29 do not. Nothing is painted between the closing Q's, so one q and
  // one Q are enough.
  EXPECT_EQ(Clean(repeat("q 1 w ", 29) + "S " + repeat("Q ", 29)),
            "q " + repeat("1 w ", 29) + "S Q ");
  // Here something is painted at each level, so all 29 pairs stay but follow each other, and the
  // depth falls from 29 to 1.
  EXPECT_EQ(Clean(repeat("q ", 29) + repeat("2 w S Q ", 29)), repeat("q 2 w S Q ", 29));
}

}  // namespace
