// One evaluation of one formula: the scanner, and the operations that the grammar
// (formula_grammar.y) calls. It shares nothing with others, so reading a member may evaluate again.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "platform/com.h"

class qvContainer;

// A piece of the formula's text.
struct QvfLexeme {
  const char16_t* text;
  std::size_t length;
};

class QvfYaccClass {
 public:
  // The text outlives it. The container may be null.
  QvfYaccClass(std::u16string_view text, qvContainer* container)
      : rest_(text), container_(container) {}

  // Nothing when it fails.
  std::optional<VARIANT> Parse();

  // ---- For the grammar. False ends the evaluation ----
  enum class Operator {
    Index,
    Member,
    Join,
    Multiply,
    Divide,
    Add,
    Subtract,
    Equal,
    NotEqual,
    Greater,
    GreaterEqual,
    Less,
    LessEqual,
    And,
    Or,
  };
  int NextToken(QvfLexeme& lexeme);
  void PushNumber(QvfLexeme lexeme);
  void PushText(QvfLexeme lexeme) { values_.emplace_back(BSTR(lexeme.text, lexeme.length)); }
  void PushBoolean(bool value) { values_.emplace_back(value); }
  bool Apply(Operator op);
  bool ApplyNot();
  bool ApplySign(int sign);
  bool Choose();

 private:
  VARIANT Pop();
  bool Push(std::optional<VARIANT> value);
  std::optional<VARIANT> CombineTexts(Operator op, BSTR left, const BSTR& right);

  std::u16string_view rest_;
  bool has_open_text_ = false;  // then no quote in the rest ends
  qvContainer* container_;
  std::vector<VARIANT> values_;
};
