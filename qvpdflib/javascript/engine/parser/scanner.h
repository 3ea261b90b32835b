// Cuts a script into the tokens of its grammar (grammar.y). It decides whether a slash begins a
// regular expression or divides, and hands those line breaks on that end a statement.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "javascript/engine/parser/ast.h"
#include "javascript/engine/parser/chunk.h"

union JS_STYPE;

class JSScanner {
 public:
  JSScanner(JSCodeChunk& chunk, JSHeap& heap)
      : heap_(heap), chunk_(chunk), source_(chunk.Source()) {}

  // The next token's code (0 at the end), its value and place.
  int Next(JS_STYPE& value, JSSourceLocation& location);

  // The last error that the scanner met itself; null when there was none.
  const char* LexicalError() const { return lexical_error_; }

 private:
  int Scan(JS_STYPE& value, JSSourceLocation& location);
  int ScanNumber(JS_STYPE& value);
  int ScanWord(JS_STYPE& value);
  int ScanString(JS_STYPE& value, char quote);
  int ScanRegex(JS_STYPE& value);
  bool FinishLiteral(JS_STYPE& value, int flags);
  int ScanPunctuator(char first);
  // True when the comment held a line break that ends a statement.
  bool SkipBlockComment();
  int Error(const char* text);

  bool AtEnd() const { return position_ >= source_.size(); }
  char Peek(std::size_t ahead = 0) const {
    return position_ + ahead < source_.size() ? source_[position_ + ahead] : '\0';
  }
  bool Take(char expected);
  // Steps over a line break when there is one: LF, CR or both.
  bool TakeLineBreak();
  bool EndsStatement() const;

  JSHeap& heap_;
  JSCodeChunk& chunk_;
  std::string_view source_;
  std::size_t position_ = 0;
  std::size_t line_start_ = 0;
  std::int32_t line_ = 1;
  bool after_operand_ = false;  // a slash that follows divides
  bool same_line_ = true;       // as the token before
  int last_token_ = -1;
  const char* lexical_error_ = nullptr;
  std::string literal_;
};
