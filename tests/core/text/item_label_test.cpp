/*
 * Reads the label at the start of a list item, split into the sign that counts and what stands
 * before and behind it, and then decides whether one label continues another. The text after the
 * label is not part of the result.
 */
#include "core/text/item_label.h"

#include <gtest/gtest.h>

#include "platform/text.h"

TEST(ItemLabel, EndsWithTheFirstWord) {
  const struct {
    std::u16string text;
    qvItemLabel::Kind kind;
    std::u16string before, sign, behind;
  } labels[] = {
      {u"1. One", qvItemLabel::Kind::Counted, u"", u"1", u"."},
      {u"A.\tTab", qvItemLabel::Kind::Counted, u"", u"A", u"."},
      {u"(iv)\u00A0Four", qvItemLabel::Kind::Counted, u"(", u"iv", u")"},
      {u"2.3. Levels", qvItemLabel::Kind::Counted, u"2.", u"3", u"."},
      {u"1.3", qvItemLabel::Kind::Counted, u"1.", u"3", u""},
      {u"\u2022Bullet", qvItemLabel::Kind::Bullet, u"", u"\u2022", u""},
      {u"-\tDash", qvItemLabel::Kind::Bullet, u"", u"-", u""},
      {u"* Star", qvItemLabel::Kind::Sign, u"", u"*", u""},
      {u"9a", qvItemLabel::Kind::Bare, u"", u"9a", u""},
  };
  // With several levels the last one is the sign: 2.3. gives "2." before, 3 as the sign and a dot
  // behind.
  for (const auto& [text, kind, before, sign, behind] : labels) {
    SCOPED_TRACE(WideToUTF8(text));
    const std::optional<qvItemLabel> label = qvReadItemLabel(text);
    ASSERT_TRUE(label);
    EXPECT_EQ(label->kind, kind);
    EXPECT_EQ(label->before, before);
    EXPECT_EQ(label->sign, sign);
    EXPECT_EQ(label->behind, behind);
  }
  // A dash directly in front of a digit is no bullet, and a full date is no numbering.
  for (const std::u16string text :
       {u"", u"Word", u"\u20135 %", u"$ 5", u"12.10.2026", u"e.g. this"})
    EXPECT_FALSE(qvReadItemLabel(text)) << WideToUTF8(text);
}

TEST(ItemLabel, CountsOn) {
  const auto follows = [](std::u16string_view label, std::u16string_view next) {
    // Both labels are dereferenced unchecked, so the texts passed in must be readable as labels.
    return qvReadItemLabel(label)->IsFollowedBy(*qvReadItemLabel(next));
  };
  EXPECT_TRUE(follows(u"9.", u"10."));
  EXPECT_TRUE(follows(u"(b)", u"(c)"));
  EXPECT_TRUE(follows(u"iii)", u"iv)"));
  EXPECT_TRUE(follows(u"1.3", u"1.4"));
  // The count fits, but the dot and the bracket differ.
  EXPECT_FALSE(follows(u"9.", u"10)"));
  EXPECT_FALSE(follows(u"a)", u"c)"));
  // Bare numbers do not continue each other, though 1.3 and 1.4 do.
  EXPECT_FALSE(follows(u"9", u"10"));
}
