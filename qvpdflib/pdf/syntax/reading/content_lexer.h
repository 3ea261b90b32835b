// Cuts the content of a page, a form or a glyph into tokens, and makes sense of what some programs
// write there: numbers as their language prints them (6.1E-17 or "0,5"), units behind numbers, and
// operators without a blank before them ("14Tf"). Whoever reads or copies a content asks here, so
// that all agree on what it shows, and on where it has become noise.
#pragma once

#include "core/values/variant.h"
#include "pdf/syntax/reading/lexer.h"

class qvContentLexer : private qvPDFLexer {
 public:
  explicit qvContentLexer(std::span<const std::uint8_t> content) : qvPDFLexer(content) {}
  explicit qvContentLexer(std::string_view content) : qvPDFLexer(content) {}

  PDFToken NextToken();

  // ---- The last token ----
  PDFToken GetToken() const { return token_; }
  using qvPDFLexer::GetText;
  using qvPDFLexer::GetTokenPos;
  using qvPDFLexer::IsKeyword;
  std::int64_t GetInteger() const {
    return is_odd_ ? odd_.ToInteger64() : qvPDFLexer::GetInteger();
  }
  double GetRealValue() const { return is_odd_ ? odd_.ToDouble() : qvPDFLexer::GetRealValue(); }
  qvVariant GetNumber() const { return is_odd_ ? odd_ : qvPDFLexer::GetNumber(); }
  // Is it a number that other readers may take for another, or for none?
  bool IsOddNumber() const { return is_odd_; }
  // To be asked once at each word that is no operator. Plain words are only left out; where others
  // follow each other, they come from damaged data, which would paint anything.
  bool BeginsNoise();

  using qvPDFLexer::GetPos;
  using qvPDFLexer::SetPos;
  // For the keys and the data of a picture.
  qvPDFLexer& AsPlainLexer() { return *this; }

 private:
  void MendWord();
  void TakeNumber(std::size_t length, int power);
  bool IsNeededAsNumber();

  PDFToken token_ = PDFToken::End;
  bool is_odd_ = false;
  qvVariant odd_;
  std::size_t operands_ = 0;  // since the last operator; an array counts as one
  int depth_ = 0;             // of arrays and dictionaries
  std::size_t operators_ = 0;
  std::size_t last_unknown_ = 0;
  int unknown_in_a_row_ = 0;
};
