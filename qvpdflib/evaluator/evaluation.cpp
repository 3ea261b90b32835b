/*
 * Evaluates a formula on a stack of values. The grammar pushes operands as it reads them and calls
 * the Apply functions and Choose, which pop their operands, convert them and push the result. A
 * conversion or lookup that fails makes them return false, and Parse then gives nothing. Otherwise
 * Parse returns the value on top of the stack.
 */
#include "evaluator/evaluation.h"

#include "evaluator/container.h"
#include "evaluator/conversions.h"
#include "evaluator/dispatch_driver.h"
#include "formula_grammar.h"
#include "platform/text.h"

namespace {

using Operator = QvfYaccClass::Operator;

// Cells that each take another one twice would double it again and again.
constexpr std::size_t longest_joined_text = 1 << 20;

VARIANT CombineNumbers(Operator op, double left, double right) {
  switch (op) {
    case Operator::Multiply:
      return VARIANT(left * right);
    case Operator::Divide:
      // Dividing by zero gives a text as an ordinary value, so the evaluation goes on. It can
      // still be joined to other text, but arithmetic on it fails.
      return right == 0 ? VARIANT(BSTR(u"error: division by zero")) : VARIANT(left / right);
    case Operator::Add:
      return VARIANT(left + right);
    case Operator::Subtract:
      return VARIANT(left - right);
    case Operator::Equal:
      return VARIANT(left == right);
    case Operator::NotEqual:
      return VARIANT(left != right);
    case Operator::Greater:
      return VARIANT(left > right);
    case Operator::GreaterEqual:
      return VARIANT(left >= right);
    case Operator::Less:
      return VARIANT(left < right);
    case Operator::LessEqual:
      return VARIANT(left <= right);
    case Operator::And:
      return VARIANT(left != 0 && right != 0);
    default:
      return VARIANT(left != 0 || right != 0);
  }
}

}  // namespace

std::optional<VARIANT> QvfYaccClass::Parse() {
  if (rest_.empty()) return VARIANT();
  if (qvf_parse(*this) != 0) return std::nullopt;
  return Pop();
}

VARIANT QvfYaccClass::Pop() {
  // The stack must not be empty: the grammar has to push an operand before it calls what pops it.
  VARIANT top = std::move(values_.back());
  values_.pop_back();
  return top;
}

bool QvfYaccClass::Push(std::optional<VARIANT> value) {
  if (value) values_.push_back(*std::move(value));
  // Moving the content out leaves the optional filled, so this still tells whether there was a
  // value.
  return value.has_value();
}

void QvfYaccClass::PushNumber(QvfLexeme lexeme) {
  values_.emplace_back(ReadNumber(std::u16string_view(lexeme.text, lexeme.length)));
}

std::optional<VARIANT> QvfYaccClass::CombineTexts(Operator op, BSTR left, const BSTR& right) {
  if (op == Operator::Member) {
    qvRef<IDispatch> object;
    if (container_) container_->LookupNamedObject(left, qvContainer::Search::Outer, object);
    return object ? qvDispatchDriver(object).GetProperty(right) : std::nullopt;
  }
  // Tested before joining, so a text that is too long is never built.
  if (left.size() + right.size() > longest_joined_text) return std::nullopt;
  // An index becomes part of the name: "Pages" and 2 give "Pages[2]", which Member then looks up
  // as a whole.
  left += op == Operator::Index ? u'[' + right + u']' : right;
  return VARIANT(std::move(left));
}

bool QvfYaccClass::Apply(Operator op) {
  // The right operand was pushed last and comes off first; swapping these lines would turn 5 - 2
  // into 2 - 5.
  const VARIANT right = Pop();
  const VARIANT left = Pop();
  if (op == Operator::Index || op == Operator::Member || op == Operator::Join) {
    std::optional<BSTR> first = qvVariantToText(left), second = qvVariantToText(right);
    return first && second && Push(CombineTexts(op, *std::move(first), *second));
  }
  // Comparisons, And and Or need numbers as well, so a text such as "abc" on either side ends the
  // evaluation.
  const std::optional<double> first = qvVariantToNumber(left), second = qvVariantToNumber(right);
  return first && second && Push(CombineNumbers(op, *first, *second));
}

bool QvfYaccClass::ApplyNot() {
  const std::optional<bool> value = qvVariantToBoolean(Pop());
  return value && Push(VARIANT(!*value));
}

bool QvfYaccClass::ApplySign(int sign) {
  const std::optional<double> value = qvVariantToNumber(Pop());
  return value && Push(VARIANT(sign * *value));
}

bool QvfYaccClass::Choose() {
  // Pushed as condition, then, otherwise. Both branches have been worked out by now, so a failure
  // in the one not chosen fails the formula too.
  VARIANT otherwise = Pop();
  VARIANT then = Pop();
  const std::optional<bool> condition = qvVariantToBoolean(Pop());
  return condition && Push(std::move(*condition ? then : otherwise));
}
