// In which order the text of a page is read.
#include "tests/managed/sample_page.h"

namespace {

// A font of signs that are an em wide, of vowel signs without a width, and of letters between.
SamplePage PageInOwnFont(const std::string& operators) {
  return {.content = " BT /S 10 Tf 50 80 Td 10 TL " + operators + " ET ",
          .objects = {"<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding"
                      "/ToUnicode 11 0 R/FirstChar 65/LastChar 76/Widths[1000 1000 1000 1000 1000 "
                      "0 600 600 600 900 300 600]>>",
                      MakeStream("1 beginbfrange <41> <44> <4E00> endbfrange 9 beginbfchar "
                                 "<45> <3001> <46> <05B8> <47> <05D1> <48> <05E9> <49> <05D0> "
                                 "<4A> <2612> <4B> <0020> <4C> <0078> <4D> <0079> endbfchar")},
          .fonts = "/S 10 0 R"};
}

struct Case {
  const char* shown;
  const char* text;
};

void ExpectTexts(std::initializer_list<Case> cases) {
  for (const Case& c : cases) {
    IqvDocument document = PageInOwnFont(c.shown).Open();
    EXPECT_EQ(document.GetPageText(1), std::string(c.text) + "\n") << c.shown;
  }
}

TEST(ReadingOrder, SignsThatHangBelowEachOtherAreAColumn) {
  ExpectTexts({
      {"(A) Tj T* (B) Tj T* (C) Tj", "\u4E00\u4E01\u4E02"},
      {"(A) Tj T* (B) Tj T* (C) Tj 20 20 Td (D) Tj T* (C) Tj T* (B) Tj",
       "\u4E00\u4E01\u4E02\n\u4E03\u4E02\u4E01"},
      {"(A) Tj T* (B) Tj T* (C) Tj -15 20 Td (D) Tj", "\u4E00\u4E01\u4E02\n\u4E03"},
      // A comma as high as the sign before it, and a turned word.
      {"(A) Tj 0 1 Td (E) Tj 0 -21 Td (B) Tj T* (C) Tj", "\u4E00\u3001\u4E01\u4E02"},
      {"(A) Tj T* (B) Tj T* (C) Tj 0 -1 1 0 52 58 Tm (LL) Tj 1 0 0 1 50 37 Tm (D) Tj",
       "\u4E00\u4E01\u4E02xx\u4E03"},
      // Rows, and the cells of a table.
      {"(AB) Tj T* (CD) Tj T* (AB) Tj", "\u4E00\u4E01\n\u4E02\u4E03\n\u4E00\u4E01"},
      {"16 TL (A) Tj T* (B) Tj T* (C) Tj", "\u4E00\n\u4E01\n\u4E02"},
      {"(A) Tj T* (B) Tj", "\u4E00\n\u4E01"},
  });
}

TEST(ReadingOrder, SignsThatAreDrawnIntoGapsStandThere) {
  ExpectTexts({
      {"[(LLK) -900 (KLL) -900 (L)] TJ 15 0 Td (J) Tj 24 0 Td (J) Tj", "xx \u2612 xx\u2612x"},
      {"12 0 Td (KLL) Tj -9 0 Td (J) Tj", "\u2612 xx"},
      // Before the line, whose letters their font lacks.
      {"12 0 Td (L) Tj -12 0 Td [(GH) -600 (HG)] TJ", "\u202B\u05D1\u05E9x\u05E9\u05D1\u202C"},
      // Cells of other columns, and other lines.
      {"[(LL) -6000 (LL)] TJ 40 0 Td (LL) Tj", "xx xx\nxx"},
      {"[(LLK) -900 (KLL)] TJ 15 -3 Td (J) Tj", "xx xx\n\u2612"},
      // A line that was drawn from the right has its blanks between the words, too.
      {"24 0 Td (KGG) Tj -15 0 Td (LKL) Tj -15 0 Td (HHK) Tj",
       "\u202B\u05D1\u05D1 x x \u05E9\u05E9\u202C"},
  });
}

TEST(ReadingOrder, VowelSignsPartNoWords) {
  const char word[] = "\u202B\u05E9\u05B8\u05D1\u202C";
  ExpectTexts({
      {"(G) Tj 9 0 Td (F) Tj -3 0 Td (H) Tj", word},
      {"(G) Tj 6 0 Td (H) Tj", "\u202B\u05E9\u05D1\u202C"},
      {"(G) Tj /Span<</ActualText<FEFF05E905B8>>>BDC 9 0 Td (F) Tj -3 0 Td (H) Tj EMC", word},
      {"(G) Tj 12 0 Td (F) Tj -3 0 Td (H) Tj", "\u202B\u05E9\u05B8 \u05D1\u202C"},
  });
}

}  // namespace
