/* The grammar of formulas. Values stand on a stack of the evaluation's own, in the order in which
   the rules are completed.

   EQUAL and NOT_EQUAL have no precedence, and stored formulas rely on what comes of that: the sign
   is always read, so it binds more tightly than whatever waits to its left, and its right operand
   runs to the end. 1 + 2 = 3 is 1 + (2 = 3). These are the conflicts that are expected. */

%code requires {
#include "evaluator/evaluation.h"
}

%code {
#define YYMAXDEPTH 10000
#define NEED(done) if (!(done)) YYABORT

using Operator = QvfYaccClass::Operator;

namespace {

int qvf_lex(QVF_STYPE* lexeme, QvfYaccClass& evaluation) {
  return evaluation.NextToken(*lexeme);
}

void qvf_error(QvfYaccClass&, const char*) {}

}  // namespace
}

%define api.prefix {qvf_}
%define api.pure full
%define api.token.prefix {QVF_}
%define api.value.type {QvfLexeme}
%param {QvfYaccClass& evaluation}
%expect 60

%token NUMBER IDENT STRING TRUE FALSE EQUAL NOT_EQUAL
%left AND OR
%left '<' LESS_EQUAL '>' GREATER_EQUAL
%left '&' '+' '-'
%precedence SIGN
%left '*' '/'
%precedence NOT
%left '[' '.'

%%

expression
  : NUMBER                               { evaluation.PushNumber($1); }
  | IDENT                                { evaluation.PushText($1); }
  | STRING                               { evaluation.PushText($1); }
  | TRUE                                 { evaluation.PushBoolean(true); }
  | FALSE                                { evaluation.PushBoolean(false); }
  | expression '[' expression ']'        { NEED(evaluation.Apply(Operator::Index)); }
  | expression '.' expression            { NEED(evaluation.Apply(Operator::Member)); }
  | expression '&' expression            { NEED(evaluation.Apply(Operator::Join)); }
  | expression '*' expression            { NEED(evaluation.Apply(Operator::Multiply)); }
  | expression '/' expression            { NEED(evaluation.Apply(Operator::Divide)); }
  | expression '+' expression            { NEED(evaluation.Apply(Operator::Add)); }
  | expression '-' expression            { NEED(evaluation.Apply(Operator::Subtract)); }
  | expression EQUAL expression          { NEED(evaluation.Apply(Operator::Equal)); }
  | expression NOT_EQUAL expression      { NEED(evaluation.Apply(Operator::NotEqual)); }
  | expression '>' expression            { NEED(evaluation.Apply(Operator::Greater)); }
  | expression GREATER_EQUAL expression  { NEED(evaluation.Apply(Operator::GreaterEqual)); }
  | expression '<' expression            { NEED(evaluation.Apply(Operator::Less)); }
  | expression LESS_EQUAL expression     { NEED(evaluation.Apply(Operator::LessEqual)); }
  | expression AND expression            { NEED(evaluation.Apply(Operator::And)); }
  | expression OR expression             { NEED(evaluation.Apply(Operator::Or)); }
  | NOT expression                       { NEED(evaluation.ApplyNot()); }
  | '-' expression %prec SIGN            { NEED(evaluation.ApplySign(-1)); }
  | '+' expression %prec SIGN            { NEED(evaluation.ApplySign(1)); }
  | '(' expression ')'
  | '(' expression '?' expression ':' expression ')'  { NEED(evaluation.Choose()); }
  ;
