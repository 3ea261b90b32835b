/*
 * Checks how the lexer for page content understands numbers that programs print in odd ways, and
 * where it takes words for noise. Read turns a whole content into one line of tokens with blanks
 * between them, so that a case is a pair of strings. The second test counts tokens until the lexer
 * calls one noise.
 */
#include "pdf/syntax/reading/content_lexer.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace {

// Numbers as they are understood, and other tokens as they are written.
std::string Read(std::string_view content) {
  qvContentLexer lexer(content);
  std::string all;
  while (lexer.NextToken() != PDFToken::End) {
    const PDFToken token = lexer.GetToken();
    if (!all.empty()) all += ' ';
    if (token == PDFToken::Integer || token == PDFToken::Real)
      WriteNumber(all, lexer.GetRealValue(), NumberFormat::Shortest());
    else
      all += lexer.GetText();
  }
  return all;
}

TEST(ContentLexer, ReadsNumbersAsProgramsPrintThem) {
  const struct {
    std::string_view content;
    std::string_view meaning;
  } cases[] = {
      {"6.25E-2 1e3 -2.5E+00 1.5D1 7E-99 cm", "0.0625 1000 -2.5 15 0 cm"},
      {"0,5 6,1E-17 1.234,5 100-20 60.-3 --7 1.5.2 rg", "0 6e-17 1.234 100 60 -7 1.5 rg"},
      {"/F 14Tf 1 0 0rg 5 5 9 9re", "F 14 Tf 1 0 0 rg 5 5 9 9 re"},
      {"12pt 30pt Td [(a) 5x (b)] TJ 1.#IND00 0 0 rg", "12 30 Td [ a 5 b ] TJ 1 0 0 rg"},
      // What damaged data looks like.
      {"9x 9y 0 0 20 20 re 862.l60 1 l", "9x 9y 0 0 20 20 re 862.l60 1 l"},
      {"9E99 1E-400 w", "9e+17 0 w"},
  };
  for (const auto& [content, meaning] : cases)
    EXPECT_EQ(Read(content), meaning);
}

TEST(ContentLexer, TellsNoiseFromWords) {
  const auto count_before_noise = [](std::string_view words) {
    qvContentLexer lexer(words);
    int count = 0;
    // BeginsNoise is asked only where the token is not S, so an S counts even amid unknown words.
    while (lexer.NextToken() != PDFToken::End && (lexer.IsKeyword("S") || !lexer.BeginsNoise()))
      ++count;
    return count;
  };
  EXPECT_EQ(count_before_noise("foo bar-baz what? qux )"), 5);
  // Counted are a1, b2, S, c3, d4 and foo; the loop stops at e5.
  EXPECT_EQ(count_before_noise("a1 b2 S c3 d4 foo e5 f6"), 6);
  EXPECT_EQ(count_before_noise("\x9C\x01 \xE0 x\x7F"), 2);
}

}  // namespace
