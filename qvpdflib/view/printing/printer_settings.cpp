/*
 * Turns the printer settings into a line of text and back: the mark, four integers and two strings
 * in parentheses, read with the PDF lexer. Read and Write must keep the same order of values.
 */
#include "view/printing/printer_settings.h"

#include <algorithm>

#include "pdf/syntax/reading/lexer.h"
#include "view/printing/tray_maps.h"

namespace {

// The mark, with the version of what follows.
constexpr std::string_view settings_mark = "FolvanePrinter 1 ";

}  // namespace

qvPrinterSettings qvPrinterSettings::Read(std::string_view block) {
  // Passes over the count before the record; a shorter block just becomes empty.
  block.remove_prefix(std::min(block.size(), sizeof(std::uint32_t)));
  if (!block.starts_with(settings_mark)) return {};
  qvPDFLexer lexer(block.substr(settings_mark.size()));
  const auto number = [&] {
    constexpr std::int64_t largest = 1 << 24;
    if (lexer.NextToken() != PDFToken::Integer) return 0;
    return static_cast<int>(std::clamp<std::int64_t>(lexer.GetInteger(), 0, largest));
  };
  const auto text = [&] {
    return lexer.NextToken() == PDFToken::String ? std::string(lexer.GetText()) : std::string();
  };
  // Braces evaluate from left to right, which the order of the record relies on; parentheses would
  // not promise it.
  return {number(), number(), number() != 0, qvToPrintSides(number()), text(), text()};
}

std::string qvPrinterSettings::Write() const {
  std::string record(settings_mark);
  for (const int number : {paper_width, paper_length, int{landscape}, static_cast<int>(sides)})
    record += std::to_string(number) + " ";
  return record + qvInParentheses(tray) + qvInParentheses(media_type);
}

qvPrintSides qvToPrintSides(int number) {
  const auto sides = static_cast<qvPrintSides>(number);
  return number > 0 && sides <= qvPrintSides::ShortEdge ? sides : qvPrintSides::AsPrinterLikes;
}
