/*
 * Decides what a line end means: whether a hyphen there merely splits a word, and whether the next
 * line goes on within the same word. For hyphens the answer depends on texts read before, which
 * add up in one object. The checks therefore depend on their place between the two reads.
 */
#include "core/text/known_words.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace {

TEST(KnownWords, TellWhichHyphensOnlyEndALine) {
  qvKnownWords words;
  // These few words are the evidence for the rows below. "Long-term" is seen with its hyphen and
  // keeps it; "instance" is seen whole, so its hyphen is soft.
  words.Read(
      u"Long-term costs, and the instance of an effective way to tell the read-\n"
      u"er of it. Reading of books; most of TraceMonkey.");
  const struct {
    std::u16string_view line, next;
    bool is_soft;
  } rows[] = {{u"a long-", u"term plan", false},
              {u"in-", u"stance", true},
              {u"Trace-", u"Monkey", true},
              {u"docu-", u"ment", true},
              {u"most-", u"effective one", false},
              {u"effective-", u"ness", true},  // which is no word
              {u"read-", u"er", true},         // nor is this one
              {u"well-", u"made", false},
              {u"back-", u"tell", true},
              {u"way-of-", u"life", false},
              {u"way-", u"of-life", false},
              {u"ten-", u"way lock", false},
              {u"ten-", u"dency", true},
              {u"Anglo-", u"Saxon", false},
              {u"pages 1-", u"3", false},
              {u"X-", u"ray", false},
              {u"3d-", u"model", false},
              {u"-", u"ray", false},
              {u"cost-", u"3", false}};
  // Where the joined word is unknown the parts decide: most and effective are both words, so the
  // hyphen stays, while ness is none, so it goes. Digits behind the hyphen keep it.
  for (const auto& row : rows)
    EXPECT_EQ(words.IsSoftHyphen(row.line, row.next, false), row.is_soft) << WideToUTF8(row.line);
  EXPECT_TRUE(words.IsSoftHyphen(u"in-", u"stance", true));
  // With the last argument true, more evidence is asked for: "document" was not read, so its
  // hyphen now stays, while "instance" passes. The second read, with its words parted at line
  // ends, turns this answer round.
  EXPECT_FALSE(words.IsSoftHyphen(u"docu-", u"ment", true));
  // Once ragged lines have parted others.
  words.Read(u"The reader has costs of in-\nstance; a read-\ner, too.");
  EXPECT_TRUE(words.IsSoftHyphen(u"docu-", u"ment", true));
  EXPECT_FALSE(words.IsSoftHyphen(u"reading-", u"related", true));
}

TEST(KnownWords, TellWhereALineEndsWithinOne) {
  // A dash between digits joins the lines and one after a space does not. After a slash the next
  // line counts too: the same address is continued by "b.html" but not by "or by".
  const struct {
    std::u16string_view line, next;
    bool is_within;
  } rows[] = {{u"pp. 306\u2013", u"309", true},       {u"so \u2013", u"it went", false},
              {u"https://", u"example.com", true},    {u"racial/", u"ethnic", true},
              {u"at http://a.org/", u"b.html", true}, {u"at http://a.org/", u"or by", false},
              {u"http://a.org/b/", u"or", true},      {u"word", u"next", false}};
  for (const auto& row : rows)
    EXPECT_EQ(qvEndsWithinWord(row.line, row.next), row.is_within) << WideToUTF8(row.line);
}

}  // namespace
