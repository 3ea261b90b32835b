/*
 * Finds shown text by running through the tokens of a content and joining its strings until a text
 * block ends. The place is input and result alike: hand the same one in again, with the content
 * unchanged, to get the next match. Fonts and their encodings play no part.
 */
#include "pdf/document/pages/content_search.h"

#include <string>

#include "pdf/document/document.h"
#include "pdf/document/pages/page.h"
#include "pdf/syntax/reading/content_lexer.h"

bool qvFindTextInContent(ByteView content, std::string_view text, qvPDFTextPlace& place) {
  if (place.position >= content.size()) return false;
  qvContentLexer lexer(content);
  lexer.SetPos(static_cast<std::int64_t>(place.position));
  std::string shown;     // by the block so far
  std::string operands;  // strings that no operator took yet
  double numbers[2] = {};
  while (lexer.NextToken() != PDFToken::End) {
    const PDFToken token = lexer.GetToken();
    if (token == PDFToken::String) {
      operands += lexer.GetText();
    } else if (token == PDFToken::Integer || token == PDFToken::Real) {
      // Keeps the last two numbers, which for Tm are the fifth and sixth operands: 1 0 0 1 72 700
      // gives 72 and 700.
      numbers[0] = std::exchange(numbers[1], lexer.GetRealValue());
    } else if (token == PDFToken::Keyword) {
      const std::string_view word = lexer.GetText();
      if (word == "Tj" || word == "TJ" || word == "'" || word == "\"") shown += operands;
      if (word == "BT") shown.clear();
      if (word == "Tm") {
        place.x = numbers[0];
        place.y = numbers[1];
      }
      operands.clear();
      if (word != "ET") continue;
      place.position = static_cast<std::size_t>(lexer.GetPos());
      // The position is already behind ET, so the next call can't find this block again.
      if (shown.find(text) != shown.npos) return true;
      shown.clear();
    }
  }
  place.position = content.size();
  return false;
}

bool qvFindText(qvPDFDocument& document, std::string_view text, qvPDFTextPlace& place) {
  // A match returns before the step to the next page, so a further search goes on in the same
  // page.
  for (; place.page < document.GetPageCount(); ++place.page, place.position = 0) {
    if (qvFindTextInContent(document.GetPagePtr(place.page)->GetContent(), text, place))
      return true;
  }
  return false;
}
