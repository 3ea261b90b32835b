// Pictures that stand in the content itself: their keys, and where their data ends.
#include <algorithm>
#include <cmath>

#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/reading/value_reader.h"
#include "report/content/reading/content_interpreter.h"

// Up to the word that begins the data; nothing when the content ends before.
static std::optional<qvDictionary> ReadImageKeys(qvPDFLexer& lexer) {
  const Limits limits;
  qvPDFValueReader reader(limits);
  qvDictionary keys;
  while (lexer.NextToken() != PDFToken::ImageData) {
    if (lexer.GetToken() == PDFToken::End) return std::nullopt;
    if (lexer.GetToken() != PDFToken::Name) continue;
    const std::string name(lexer.GetText());
    const PDFToken token = lexer.NextToken();
    qvVariant value;
    if (token == PDFToken::ImageData) break;
    // By itself, a number could begin a reference for the reader.
    if (token == PDFToken::Integer || token == PDFToken::Real) {
      keys.Set(name, lexer.GetNumber());
    } else if (reader.Read(lexer, value)) {
      keys.Set(name, std::move(value));
    }
  }
  return keys;
}

// Of samples without a filter, which may spell the word that ends them; else 0.
static double PlainLengthOf(const qvDictionary& keys, qvPDFSource* source,
                            const qvResourceMap& resources) {
  if (!keys["F"].IsEmpty() || !keys["Filter"].IsEmpty()) return 0;
  const auto image = qvPDFImage::MakeInline(keys, {}, source);
  const qvRef<qvPDFColorSpace> space = image->GetColorSpace(&resources);
  const double bits =
      double(image->GetWidth()) * image->GetBits() * (space ? space->GetNumComponents() : 1);
  return std::ceil(bits / 8) * image->GetHeight();
}

// Answers the data, and leaves the lexer behind the word that ends it.
static ByteView TakeImageData(qvPDFLexer& lexer, ByteView content, double plain_length) {
  const auto start = static_cast<std::size_t>(lexer.GetPos());
  const ByteView rest = content.subspan(start);
  if (plain_length > 0 && plain_length <= static_cast<double>(rest.size())) {
    const auto length = static_cast<std::size_t>(plain_length);
    qvPDFLexer behind(rest.subspan(length));
    behind.NextToken();
    if (behind.IsKeyword("EI")) {
      lexer.SetPos(static_cast<std::int64_t>(start + length) + behind.GetPos());
      return rest.first(length);
    }
  }
  if (lexer.NextToken() != PDFToken::EndOfImage) return rest;
  constexpr std::size_t length_of_word = 2;
  return rest.first(std::max(static_cast<std::size_t>(lexer.GetPos()) - length_of_word, start) -
                    start);
}

void qvContentInterpreter::ReadInlineImage(qvPDFLexer& lexer, ByteView content) {
  const std::optional<qvDictionary> keys = ReadImageKeys(lexer);
  if (!keys) return Report(Unbalanced, "BI");
  const qvPDFPage* const page = context_->GetPage();
  qvPDFSource* const source = page ? page->GetSource() : nullptr;
  const ByteView data = TakeImageData(lexer, content, PlainLengthOf(*keys, source, resources_));
  if (!IsHidden())
    DrawImage(*qvPDFImage::MakeInline(*keys, Bytes(data.begin(), data.end()), source));
}
