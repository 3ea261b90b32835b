// Pictures that stand in the content itself.
#include <algorithm>

#include "pdf/syntax/reading/inline_picture.h"
#include "report/content/reading/content_interpreter.h"

// The lexer moves past the picture even when that is hidden, or its bytes would be read as
// operators. With start at 40 and the lexer at 120 after EI, the data is bytes 40 to 117; without
// EI it is the rest of the content.
void qvContentInterpreter::ReadInlineImage(qvPDFLexer& lexer, ByteView content) {
  const qvDictionary keys = qvReadPictureKeys(lexer);
  if (lexer.GetToken() != PDFToken::ImageData) return Report(Unbalanced, "BI");
  const auto start = static_cast<std::size_t>(lexer.GetPos());
  auto end = content.size();
  if (lexer.NextToken() == PDFToken::EndOfImage) {
    constexpr std::size_t length_of_word = 2;
    end = std::max(static_cast<std::size_t>(lexer.GetPos()) - length_of_word, start);
  }
  if (IsHidden()) return;
  const qvPDFPage* const page = context_->GetPage();
  DrawImage(*qvPDFImage::MakeInline(keys, Bytes(content.begin() + start, content.begin() + end),
                                    page ? page->GetSource() : nullptr));
}
