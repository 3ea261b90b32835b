/*
 * Exercises a string that holds either bytes in Windows-1252 or UTF-16 units and shares its buffer
 * between copies. Most operations take arguments of either width, and the tests pin down when a
 * string changes width, when a comparison looks through it and what the return values mean.
 * Pointers to the text are compared to see sharing and moves, which the content alone would not
 * show.
 */
#include "core/text/string.h"

#include <gtest/gtest.h>

#include <unordered_set>

namespace {

qvString Narrow(std::string_view text) {
  return qvString::FromBytes(text);
}
qvString Wide(std::u16string_view text) {
  return qvString::FromWide(text);
}

// UTF-8 makes pieces of either width comparable with plain literals.
std::vector<std::string> Texts(const qvArray<qvString>& strings) {
  std::vector<std::string> texts;
  for (const qvString& string : strings)
    texts.push_back(string.ToUTF8());
  return texts;
}

TEST(String, CopiesShareUntilOneChanges) {
  const qvString first = Narrow("abc");
  qvString second = first;
  // Equal addresses prove that the copy shares the buffer. The first change to it must therefore
  // part the two, or the original would change as well.
  EXPECT_EQ(first.Bytes().data(), second.Bytes().data());
  second.AppendA("d");
  second.SetAtA(0, 'X');
  EXPECT_EQ(first.Bytes(), "abc");
  EXPECT_EQ(second.Bytes(), "Xbcd");
  // Index 4 lies just behind the view; the buffer must carry a closing zero there.
  EXPECT_EQ(second.Bytes().data()[4], '\0');
  second = first;
  EXPECT_EQ(second.Bytes().data(), first.Bytes().data());
}

TEST(String, AppendingMovesTheTextRarely) {
  qvString text = Narrow("x");
  int moves = 0;
  for (const char* last = text.Bytes().data(); text.GetLength() < 100'000;
       last = text.Bytes().data()) {
    text.AppendA("x");
    moves += text.Bytes().data() != last;
  }
  // Tells growth by a factor from growth in fixed steps. Doubling reaches 100000 in about 17
  // moves, while steps of 256 would need some 390.
  EXPECT_LT(moves, 30);
}

TEST(String, ViewsOfItselfMayBeInserted) {
  qvString text = Narrow("abcdef");
  // The inserted view, "bcd", points into the string being changed. It must be taken before the
  // buffer moves or its tail is shifted.
  text.InsertA(2, text.Bytes().substr(1, 3));
  EXPECT_EQ(text.Bytes(), "abbcdcdef");
  for (int i = 0; i < 4; ++i)
    text.Append(text);
  // Appending the string to itself doubles it four times: 9 * 16 = 144.
  EXPECT_EQ(text.GetLength(), 9 * 16);
}

TEST(String, EncodingMarksFollowTheText) {
  qvString text;
  EXPECT_TRUE(text.IsUnicode());
  EXPECT_EQ(text.getEncoding(), qvString::Wide16);
  text = Narrow("abc");
  text.setEncoding(qvString::MarkedNarrow);
  text.Format("%d", 5);
  EXPECT_EQ(text.getEncoding(), qvString::MarkedNarrow);
  EXPECT_EQ(text.Mid(0, 1).getEncoding(), qvString::MarkedNarrow);
  // Here %z takes a whole string object. Formatting with a wide pattern also replaces the mark
  // that the narrow Format kept.
  text.FormatW(u"%d: %z", 5, Wide(u"x"));
  EXPECT_EQ(text.Wide(), u"5: x");
  EXPECT_EQ(text.getEncoding(), qvString::Wide16);
}

TEST(String, TextIsComparedAcrossWidths) {
  // The operator tells the widths apart, while IsEqual compares the letters.
  EXPECT_FALSE(Narrow("abc") == Wide(u"abc"));
  EXPECT_TRUE(Narrow("abc").IsEqual(Wide(u"abc")));
  EXPECT_TRUE(Narrow("it\x92s \x80").IsEqualW(u"it’s €"));
  EXPECT_TRUE(Wide(u"it’s €").IsEqualA("IT\x92S \x80", false));
  EXPECT_FALSE(Wide(u"Ł").IsEqualA("L"));
  // Equal letters hash alike in both widths. The set still keeps the narrow and the wide "a" as
  // two entries, because it decides by the operator.
  EXPECT_EQ(Narrow("Type\xE9").Hash(), Wide(u"Typeé").Hash());
  const std::unordered_set<qvString> set{Narrow("a"), Wide(u"a"), Narrow("a")};
  EXPECT_EQ(set.size(), 2u);
}

TEST(String, SearchesFindPlacesInEitherWidth) {
  for (const qvString& text : {Narrow("aXbxa"), Wide(u"aXbxa")}) {
    EXPECT_EQ(text.FindA("x"), 3);
    EXPECT_EQ(text.FindA("x", 0, false), 1);
    EXPECT_EQ(text.FindW(u"A", 1, false), 4);
    EXPECT_EQ(text.FindCharW(u'b', 3), -1);
    EXPECT_EQ(text.FindCharA('a', 5), -1);
    EXPECT_EQ(text.FindW(u"Ł"), -1);
    // An empty pattern is not found by FindA, while FindW returns the start it was given.
    EXPECT_EQ(text.FindA(""), -1);
    EXPECT_EQ(text.FindW(u"", 2), 2);
    // The given end is exclusive: the letter at 4 itself is passed over.
    EXPECT_EQ(text.ReverseFind('a', 4), 0);
    EXPECT_EQ(text.ReverseFindW(u'a'), 4);
  }
}

TEST(String, EditingWidensOnlyWhereItMust) {
  qvString text = Narrow("aaa");
  // Text that was put in is not searched again, or replacing a by xa would not end.
  EXPECT_EQ(text.ReplaceA("a", "xa"), 3);
  EXPECT_EQ(text.Bytes(), "xaxaxa");
  EXPECT_EQ(text.ReplaceA("", "y"), 0);
  EXPECT_EQ(text.ReplaceW(u"Ł", u"y"), -1);
  EXPECT_EQ(text.ReplaceCharW(u'x', u'y'), -1);
  // The curly quote has a place in Windows-1252, so the string stays narrow. The Ł inserted next
  // has none and forces it to widen; its position 99 is cut to the end.
  EXPECT_EQ(text.ReplaceW(u"xa", u"’"), 3);
  EXPECT_EQ(text.Bytes(), "\x92\x92\x92");
  EXPECT_EQ(text.InsertCharW(99, u'Ł'), 4);
  EXPECT_EQ(text.Wide(), u"’’’Ł");
  // The return value is the length before the deletion, 4, with two letters left. AppendA returns
  // the new length, 2 + 2.
  EXPECT_EQ(text.Delete(1, 2), 4);
  EXPECT_EQ(text.AppendA("\t\x80"), 4);
  EXPECT_EQ(text.BlankControlChars(), 1);
  EXPECT_EQ(text.Wide(), u"’Ł €");
}

TEST(String, PiecesOfAText) {
  const qvString text = Narrow("a,,b,");
  qvArray<qvString> pieces;
  EXPECT_EQ(text.Split(u",", pieces), S_OK);
  EXPECT_EQ(Texts(pieces), (std::vector<std::string>{"a", "", "b", ""}));
  EXPECT_EQ(qvString().Split(u",", pieces), E_FAIL);
  EXPECT_EQ(qvString().SplitChar(u',', pieces), S_OK);
  // The array is not emptied first: one empty piece joins the four from before.
  EXPECT_EQ(pieces.GetCount(), 5u);
  // The number is a character position, not the index of a token. Position 2 is the separator
  // itself, so the token there is empty.
  EXPECT_EQ(Wide(u"ab cd").GetToken(2, u" ").GetLength(), 0);
  EXPECT_EQ(Wide(u"ab cd").GetToken(3, u" ").Wide(), u"cd");
  EXPECT_EQ(text.Right(99).Bytes(), "a,,b,");
  EXPECT_EQ(text.Mid(3, 99).Bytes(), "b,");
}

TEST(String, TextStringsOfPDFs) {
  using namespace std::string_view_literals;
  const struct {
    std::string_view bytes;
    const char* text;
    bool wide;
    std::string_view back;
  } rows[] = {
      {"\xFE\xFF\0A\0B"sv, "AB", true, "\xFE\xFF\0A\0B"sv},
      {"\xFF\xFE\x41\0"sv, "A", true, "\xFE\xFF\0A"sv},
      {"\xEF\xBB\xBF\xC5\x81"sv, "Ł", true, "\xFE\xFF\x01\x41"sv},
      {"\xFE\xFF\0\x1B\0d\0e\0\x1B\0A\0\x1B\0B"sv,
       "A\x1B"
       "B",
       true, "\xFE\xFF\0A\0\x1B\0B"sv},
      {"\xEF\xBB\xBF\x1B"
       "en-US\x1BI"sv,
       "I", true, "\xFE\xFF\0I"sv},
      {"A\0B"sv, "A", false, "A"sv},
      {"caf\xE9"sv, "café", false, "caf\xE9"sv},
      {"it\x90s"sv, "it’s", true, "\xFE\xFF\0i\0t\x20\x19\0s"sv},
      {""sv, "", true, ""sv},
  };
  for (const auto& row : rows) {
    // Byte order marks choose the encoding, and language codes between two escape characters are
    // dropped, while an escape without a partner stays. A zero ends narrow text. Wide text goes
    // back as big-endian UTF-16 with its mark, except that empty text gives no bytes.
    const qvString text = qvString::FromPDFText(row.bytes);
    EXPECT_EQ(text.ToUTF8(), row.text);
    EXPECT_EQ(text.IsUnicode(), row.wide) << row.text;
    EXPECT_EQ(text.GetBytes(), row.back) << row.text;
  }
  // Windows-1252 that a PDF would read as something else.
  EXPECT_EQ(qvString::FromPDFText(Narrow("it\x92s").GetBytes()).ToUTF8(), "it’s");
}

TEST(String, ResizingKeepsUnitsNotLetters) {
  qvString text = Wide(u"Łé");
  EXPECT_FALSE(text.NarrowIfPossible());
  // Resize changes the unit size without converting. Ł is 0x0141 and keeps just 0x41, an A, and
  // widening again does not bring it back.
  text.Resize(1);
  EXPECT_EQ(text.Bytes(), "A\xE9");
  text.Resize(2);
  EXPECT_EQ(text.Wide(), u"Aé");
  text = Wide(u"Ł€");
  // This one converts letters: the euro sign gets its byte, and Ł, which has none, becomes a
  // space.
  text.ToMultiByte();
  EXPECT_EQ(text.Bytes(), " \x80");
}

}  // namespace
