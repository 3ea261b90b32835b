/*
 * Covers small scans over text, such as page lists, word counts and XML escapes, along with
 * generated names, whose form is checked because their content differs from call to call.
 */
#include "core/text/text_scan.h"

#include <gtest/gtest.h>

#include "core/text/unique_names.h"

namespace {

TEST(TextScan, PageRanges) {
  using Pages = std::optional<std::vector<int>>;
  const struct {
    std::u16string_view text;
    Pages pages;
  } rows[] = {{u"1-3, 5", Pages({1, 2, 3, 5})},
              {u"3-1,,10", Pages({3, 2, 1, 10})},
              {u"  ", Pages(std::vector<int>())},
              {u"", std::nullopt},
              {u"2-2", std::nullopt},
              {u"0-3", std::nullopt},
              {u"1-99999999999", std::nullopt},
              {u"1,x", std::nullopt}};
  // Pages must lie within 1 to 10. A range may run downwards but not cover a single page, and
  // blank text is an empty list whereas empty text is an error.
  for (const auto& row : rows)
    EXPECT_EQ(qvParsePageRanges(row.text, 1, 10), row.pages);
}

TEST(TextScan, WordsAndParts) {
  const qvString text = qvString::FromBytes("a b 3 ");
  // The second argument decides whether 3 counts as a word.
  EXPECT_EQ(qvCountWords(text, true), 3);
  EXPECT_EQ(qvCountWords(text, false), 2);
  // Matches may overlap: aa starts at 0 and at 1.
  EXPECT_EQ(qvCountSubstring(qvString::FromWide(u"aaa"), "aa"), 2);
  EXPECT_EQ(qvEscapeXmlChars("a<b&'\">"), "a&#60;b&#38;&#39;&#34;&#62;");
}

TEST(UniqueNames, HaveTheirForm) {
  const std::string guid = qvNewGuidString();
  EXPECT_EQ(guid.size(), 36u);
  EXPECT_EQ(guid[8], '-');
  EXPECT_NE(guid, qvNewGuidString());
  EXPECT_EQ(qvMakeUniqueFileName("/a", "x", ".pdf").parent_path(), "/a");
}

}  // namespace
