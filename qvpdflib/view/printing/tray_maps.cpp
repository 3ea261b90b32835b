/*
 * Reads both maps with the PDF lexer and writes the tray map back. The constructor cuts this
 * printer's entry out of the text, so that Write can append it anew from trays and leave other
 * printers' entries alone.
 */
#include "view/printing/tray_maps.h"

#include <algorithm>

#include "pdf/syntax/reading/lexer.h"
#include "platform/text.h"

qvTrayAssignment::qvTrayAssignment(std::string_view text, std::string printer)
    : printer_(std::move(printer)), others_(text) {
  qvPDFLexer lexer(text);
  // If the printer isn't named, trays stays empty and the whole text is kept.
  while (lexer.NextToken() != PDFToken::String || !IsEqualIgnoringCase(lexer.GetText(), printer_)) {
    if (lexer.GetToken() == PDFToken::End) return;
  }
  const auto begin = static_cast<std::size_t>(lexer.GetTokenPos());
  const auto number = [&] {
    return static_cast<int>(std::clamp<std::int64_t>(lexer.GetInteger(), -1, 0xFFFF));
  };
  while (lexer.NextToken() == PDFToken::Integer) {
    const int paper = number();
    if (lexer.NextToken() != PDFToken::Integer) break;
    // The first entry for a paper wins, whereas in ParseMediaMap the last one for a name does.
    trays.emplace(paper, number());
  }
  const bool is_last = lexer.GetToken() == PDFToken::End;
  // The cut ends where the token that stopped the reading begins, such as the next printer's name.
  others_.erase(begin,
                is_last ? text.size() : static_cast<std::size_t>(lexer.GetTokenPos()) - begin);
}

int qvTrayAssignment::FindTray(int paper) const {
  // With 0 7 9 4, paper 9 gets tray 4 and paper 5 gets 7. A tray of 0 counts as no entry.
  for (const int key : {paper, any_paper}) {
    const auto found = trays.find(key);
    if (found != trays.end() && found->second != 0) return found->second;
  }
  return 0;
}

std::string qvTrayAssignment::Write() const {
  constexpr int last_paper = 255;
  std::string text = others_ + qvInParentheses(printer_) + " ";
  for (const auto& [paper, tray] : trays) {
    if (paper >= 0 && paper <= last_paper)
      text += std::to_string(paper) + " " + std::to_string(tray) + " ";
  }
  return text;
}

qvMediaMap ParseMediaMap(std::string_view text) {
  qvMediaMap map;
  for (qvPDFLexer lexer(text); lexer.NextToken() == PDFToken::String;) {
    const std::string of_printer(lexer.GetText());
    if (lexer.NextToken() != PDFToken::String) break;
    map[of_printer] = lexer.GetText();
  }
  return map;
}

std::string qvInParentheses(std::string_view text) {
  std::string literal = "(";
  for (const char letter : text) {
    if (letter == '(' || letter == ')' || letter == '\\') literal += '\\';
    literal += letter;
  }
  return literal + ')';
}
