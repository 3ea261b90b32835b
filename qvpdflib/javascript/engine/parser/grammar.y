/* The grammar of scripts: ECMAScript, third edition.

   A chain of rules ends in VSS where an expression stands as a statement: there it must not
   begin with "{" or "function". A chain ends in NoIn in the head of a for statement, where "in"
   belongs to the loop.

   The rules that end in the token "error" are statements without their semicolon. */

%code requires {
#include "javascript/engine/parser/ast.h"

class JSCodeChunk;
class JSScanner;
struct JSSyntaxError;

// A text that the scanner put into the chunk's memory.
struct JSLexeme {
  const char* text;
  std::size_t length;
  int flags;  // of a regular expression
  operator std::string_view() const { return {text, length}; }
};
}

%code {
#include "javascript/engine/parser/chunk.h"
#include "javascript/engine/values/numbers.h"
#include "javascript/engine/parser/scanner.h"

// The parser's stacks may grow, as far as this. They stand in the chunk's memory, so that the
// parser can be left by an exception.
#define JS_LTYPE_IS_TRIVIAL 1
#define YYMAXDEPTH 100000
#define YYSTACK_ALLOC(size) chunk.Allocate(size)
#define YYSTACK_ALLOC_MAXIMUM YYSIZE_MAXIMUM

namespace {

int js_lex(JS_STYPE* value, JSSourceLocation* location, JSScanner& scanner) {
  return scanner.Next(*value, *location);
}

void js_error(const JSSourceLocation* location, JSScanner&, JSCodeChunk&, JSSyntaxError& error,
              const char* text) {
  error = {text, location->first_line, location->first_column};
}

ASTNode* Binary(JSCodeChunk& chunk, const JSSourceLocation& at, JSOperator op, ASTNode* left,
                ASTNode* right) {
  return chunk.New<ASTBinaryOperator>(at, op, left, right);
}

ASTNode* Unary(JSCodeChunk& chunk, const JSSourceLocation& at, JSOperator op, ASTNode* operand) {
  return chunk.New<ASTUnaryOperator>(at, op, operand);
}

ASTNode* Step(JSCodeChunk& chunk, const JSSourceLocation& at, int step, bool prefix,
              ASTNode* operand) {
  return chunk.New<ASTIncrementDecrement>(at, step, prefix, operand);
}

template <class List, class Item>
List* Append(List* list, Item item) {
  list->push_back(item);
  return list;
}

ASTDeclarationList* Declaration(JSCodeChunk& chunk, const JSSourceLocation& at,
                                std::string_view name, ASTNode* initializer) {
  auto* list = chunk.NewList<ASTDeclarationList>();
  list->push_back({chunk.New<ASTIdentifier>(at, name), initializer});
  return list;
}

JSLexeme NumberName(JSCodeChunk& chunk, double number) {
  const std::string_view text = chunk.Keep(JSNumberToText(number));
  return {text.data(), text.size(), 0};
}

// What stands between two commas of an array literal where there is nothing.
void AppendHole(ASTNodeList* items) {
  if (!items->ends_with_element) items->push_back(nullptr);
}

// A statement may lack its semicolon before "}", at the end and before a line break; but only
// where it is complete, that is when the parser dropped nothing of it: then the error begins
// where the next token does.
bool MayInsertSemicolon(const JSSourceLocation& before, const JSSourceLocation& error,
                        const JSSourceLocation& next, int next_token) {
  if (error.first_line != next.first_line || error.first_column != next.first_column) return false;
  return next_token == 0 || next_token == '}' || next.first_line > before.last_line;
}

}  // namespace

#define NODE(type, ...) chunk.New<type>(__VA_ARGS__)
#define LIST(type) chunk.NewList<type>()

#define INSERT_SEMICOLON(before, error)                       \
  if (!MayInsertSemicolon(before, error, yylloc, yychar)) YYABORT; \
  yyerrok
}

%define api.prefix {js_}
%define api.pure full
%define api.location.type {JSSourceLocation}
%define parse.error verbose
%locations
%param {JSScanner& scanner}
%parse-param {JSCodeChunk& chunk} {JSSyntaxError& error}
%expect 1  /* the "else" that could belong to two "if"s */

%union {
  double number;
  JSLexeme text;
  ASTNode* node;
  ASTNodeList* list;
  JSPropertyList* properties;
  ASTDeclarationList* declarations;
  ASTCaseList* cases;
  ASTCase clause;
}

/* The order of the tokens is the order in which error messages list what was expected. */
%token YYEOF 0 "$end"
%token <number> TK_INT_LIT
%token <text> TK_STR_LIT TK_IDENT
%token <number> TK_FLOAT_LIT
%token <text> TK_REGEX_LIT
%token TK_GTEQ TK_LTEQ TK_EQ TK_NEQ TK_AND TK_OR
%token TK_ASSGN_PLUS TK_ASSGN_MINUS
%token TK_NULL TK_TRUE TK_FALSE
%token TK_UNUSED_KW
%token TK_BREAK TK_ELSE TK_NEW TK_VAR TK_CASE TK_FINALLY TK_RETURN TK_VOID TK_CATCH TK_FOR
%token TK_SWITCH TK_WHILE TK_CONTINUE TK_FUNCTION TK_THIS TK_WITH TK_DEFAULT TK_IF TK_THROW
%token TK_DELETE TK_IN TK_TRY TK_DO TK_INSTANCEOF TK_TYPEOF
%token TK_ASSGN_MULT TK_ASSGN_DIV
%token TK_STRICT_EQ TK_STRICT_NEQ
%token TK_ASSGN_AND TK_ASSGN_OR TK_ASSGN_XOR TK_ASSGN_MOD
%token TK_ASSGN_LSHIFT TK_ASSGN_RSHIFT TK_ASSGN_ZFILL_RSHIFT
%token TK_INCREMENT TK_DECREMENT
%token TK_RSHIFT TK_LSHIFT TK_ZFILL_RSHIFT
%token TK_NLINCREMENT TK_NLDECREMENT  /* the first on their line */
%token TK_BREAKING_LINECHANGE         /* a line break that ends the statement before it */
%token TK_LEX_ERROR
%token '(' ')' '[' ']' ',' '{' '}' ':' '.' '+' '-' '~' '!' '*' '/' '%' '<' '>' '&' '^' '|'
%token '?' '=' ';'

%type <node> sourceElement statement block emptyStatement expressionStatement variableStatement
%type <node> ifStatement iterationStatement expressionOpt continueStatement breakStatement
%type <node> returnStatement withStatement switchStatement labeledStatement throwStatement
%type <node> tryStatement functionDeclaration functionExpression primaryExpression arrayLiteral
%type <node> objectLiteral memberExpression newExpression callExpression leftHandSideExpression
%type <node> postfixExpression unaryExpression multiplicativeExpression additiveExpression
%type <node> shiftExpression relationalExpression equalityExpression bitwiseANDExpression
%type <node> bitwiseXORExpression bitwiseORExpression logicalANDExpression logicalORExpression
%type <node> conditionalExpression assignmentExpression expression relationalExpressionNoIn
%type <node> equalityExpressionNoIn bitwiseANDExpressionNoIn bitwiseXORExpressionNoIn
%type <node> bitwiseORExpressionNoIn logicalANDExpressionNoIn logicalORExpressionNoIn
%type <node> conditionalExpressionNoIn assignmentExpressionNoIn expressionNoIn expressionNoInOpt
%type <node> primaryExpressionVSS memberExpressionVSS newExpressionVSS callExpressionVSS
%type <node> leftHandSideExpressionVSS postfixExpressionVSS unaryExpressionVSS
%type <node> multiplicativeExpressionVSS additiveExpressionVSS shiftExpressionVSS
%type <node> relationalExpressionVSS equalityExpressionVSS bitwiseANDExpressionVSS
%type <node> bitwiseXORExpressionVSS bitwiseORExpressionVSS logicalANDExpressionVSS
%type <node> logicalORExpressionVSS conditionalExpressionVSS assignmentExpressionVSS
%type <node> expressionVSS
%type <list> sourceElements statementList functionFormalArgumentsOpt functionFormalArguments
%type <list> arrayLiteralItemList arguments argumentList
%type <text> propertyName
%type <properties> propertyNameValueList
%type <declarations> variableDeclarationList variableDeclaration variableDeclarationListNoIn
%type <declarations> variableDeclarationNoIn
%type <cases> caseBlock caseClausesOpt caseClauses
%type <clause> caseClause defaultClause

%%

/* ---- Statements ---- */

program:
    sourceElements { chunk.SetProgram($1); }
  ;

sourceElements:
    %empty { $$ = LIST(ASTNodeList); }
  | sourceElements sourceElement { $$ = Append($1, $2); }
  ;

sourceElement:
    statement
  | functionDeclaration
  ;

statement: block | emptyStatement | expressionStatement | variableStatement | ifStatement |
  iterationStatement | continueStatement | breakStatement | returnStatement | withStatement |
  switchStatement | throwStatement | labeledStatement | tryStatement;

block:
    '{' '}' { $$ = NODE(ASTBlock, @1, LIST(ASTNodeList)); }
  | '{' statementList '}' { $$ = NODE(ASTBlock, @1, $2); }
  ;

statementList:
    statement { $$ = Append(LIST(ASTNodeList), $1); }
  | statementList statement { $$ = Append($1, $2); }
  ;

emptyStatement:
    ';' { $$ = NODE(ASTEmptyStatement, @1); }
  ;

expressionStatement:
    expressionVSS ';' { $$ = $1; }
  | expressionVSS error { INSERT_SEMICOLON(@1, @2); $$ = $1; }
  ;

variableStatement:
    TK_VAR variableDeclarationList ';' { $$ = NODE(ASTVariableStatement, @1, $2); }
  | TK_VAR variableDeclarationList error
      { INSERT_SEMICOLON(@2, @3); $$ = NODE(ASTVariableStatement, @1, $2); }
  ;

variableDeclarationList:
    variableDeclaration { $$ = $1; }
  | variableDeclarationList ',' variableDeclaration { $$ = Append($1, $3->front()); }
  ;

variableDeclaration:
    TK_IDENT { $$ = Declaration(chunk, @1, $1, nullptr); }
  | TK_IDENT '=' assignmentExpression { $$ = Declaration(chunk, @1, $1, $3); }
  ;

variableDeclarationListNoIn:
    variableDeclarationNoIn { $$ = $1; }
  | variableDeclarationListNoIn ',' variableDeclarationNoIn { $$ = Append($1, $3->front()); }
  ;

variableDeclarationNoIn:
    TK_IDENT { $$ = Declaration(chunk, @1, $1, nullptr); }
  | TK_IDENT '=' assignmentExpressionNoIn { $$ = Declaration(chunk, @1, $1, $3); }
  ;

ifStatement:
    TK_IF '(' expression ')' statement TK_ELSE statement
      { $$ = NODE(ASTIfStatement, @1, $3, $5, $7); }
  | TK_IF '(' expression ')' statement { $$ = NODE(ASTIfStatement, @1, $3, $5, nullptr); }
  ;

iterationStatement:
    TK_DO statement TK_WHILE '(' expression ')' ';' { $$ = NODE(ASTDoWhileStatement, @1, $2, $5); }
  | TK_DO statement TK_WHILE '(' expression ')' error
      { INSERT_SEMICOLON(@6, @7); $$ = NODE(ASTDoWhileStatement, @1, $2, $5); }
  | TK_WHILE '(' expression ')' statement { $$ = NODE(ASTWhileStatement, @1, $3, $5); }
  | TK_FOR '(' expressionNoInOpt ';' expressionOpt ';' expressionOpt ')' statement
      { $$ = NODE(ASTForStatement, @1, $3, $5, $7, $9); }
  | TK_FOR '(' TK_VAR variableDeclarationListNoIn ';' expressionOpt ';' expressionOpt ')' statement
      { $$ = NODE(ASTForStatement, @1, NODE(ASTVariableStatement, @3, $4), $6, $8, $10); }
  | TK_FOR '(' leftHandSideExpression TK_IN expression ')' statement
      { $$ = NODE(ASTForInStatement, @1, $3, nullptr, $5, $7); }
  | TK_FOR '(' TK_VAR variableDeclarationNoIn TK_IN expression ')' statement
      {
        $$ = NODE(ASTForInStatement, @1, NODE(ASTIdentifier, @4, $4->front().name->name),
            NODE(ASTVariableStatement, @3, $4), $6, $8);
      }
  ;

expressionOpt:
    expression
  | %empty { $$ = nullptr; }
  ;

continueStatement:
    TK_CONTINUE TK_IDENT ';' { $$ = NODE(ASTJump, @1, ASTKind::Continue, $2); }
  | TK_CONTINUE TK_IDENT error
      { INSERT_SEMICOLON(@2, @3); $$ = NODE(ASTJump, @1, ASTKind::Continue, $2); }
  | TK_CONTINUE ';' { $$ = NODE(ASTJump, @1, ASTKind::Continue, ""); }
  | TK_CONTINUE TK_BREAKING_LINECHANGE { $$ = NODE(ASTJump, @1, ASTKind::Continue, ""); }
  | TK_CONTINUE error { INSERT_SEMICOLON(@1, @2); $$ = NODE(ASTJump, @1, ASTKind::Continue, ""); }
  ;

breakStatement:
    TK_BREAK TK_IDENT ';' { $$ = NODE(ASTJump, @1, ASTKind::Break, $2); }
  | TK_BREAK TK_IDENT error
      { INSERT_SEMICOLON(@2, @3); $$ = NODE(ASTJump, @1, ASTKind::Break, $2); }
  | TK_BREAK ';' { $$ = NODE(ASTJump, @1, ASTKind::Break, ""); }
  | TK_BREAK TK_BREAKING_LINECHANGE { $$ = NODE(ASTJump, @1, ASTKind::Break, ""); }
  | TK_BREAK error { INSERT_SEMICOLON(@1, @2); $$ = NODE(ASTJump, @1, ASTKind::Break, ""); }
  ;

returnStatement:
    TK_RETURN expression ';' { $$ = NODE(ASTReturn, @1, $2); }
  | TK_RETURN expression error { INSERT_SEMICOLON(@2, @3); $$ = NODE(ASTReturn, @1, $2); }
  | TK_RETURN ';' { $$ = NODE(ASTReturn, @1, nullptr); }
  | TK_RETURN TK_BREAKING_LINECHANGE { $$ = NODE(ASTReturn, @1, nullptr); }
  | TK_RETURN error { INSERT_SEMICOLON(@1, @2); $$ = NODE(ASTReturn, @1, nullptr); }
  ;

withStatement:
    TK_WITH '(' expression ')' statement { $$ = NODE(ASTWithStatement, @1, $3, $5); }
  ;

switchStatement:
    TK_SWITCH '(' expression ')' caseBlock { $$ = NODE(ASTSwitch, @1, $3, $5); }
  ;

caseBlock:
    '{' caseClausesOpt '}' { $$ = $2; }
  | '{' caseClausesOpt defaultClause caseClausesOpt '}'
      { $$ = Append($2, $3); $$->insert($$->end(), $4->begin(), $4->end()); }
  ;

caseClausesOpt:
    caseClauses
  | %empty { $$ = LIST(ASTCaseList); }
  ;

caseClauses:
    caseClause { $$ = Append(LIST(ASTCaseList), $1); }
  | caseClauses caseClause { $$ = Append($1, $2); }
  ;

caseClause:
    TK_CASE expression ':' statementList { $$ = {$2, $4}; }
  | TK_CASE expression ':' { $$ = {$2, LIST(ASTNodeList)}; }
  ;

defaultClause:
    TK_DEFAULT ':' statementList { $$ = {nullptr, $3}; }
  | TK_DEFAULT ':' { $$ = {nullptr, LIST(ASTNodeList)}; }
  ;

labeledStatement:
    TK_IDENT ':' statement { $$ = NODE(ASTLabeledStatement, @2, $1, $3); }
  ;

throwStatement:
    TK_THROW expression ';' { $$ = NODE(ASTThrow, @1, $2); }
  | TK_THROW expression error { INSERT_SEMICOLON(@2, @3); $$ = NODE(ASTThrow, @1, $2); }
  ;

tryStatement:
    TK_TRY block TK_CATCH '(' TK_IDENT ')' block
      { $$ = NODE(ASTTry, @1, $2, NODE(ASTIdentifier, @5, $5), $7, nullptr); }
  | TK_TRY block TK_CATCH '(' TK_IDENT ')' block TK_FINALLY block
      { $$ = NODE(ASTTry, @1, $2, NODE(ASTIdentifier, @5, $5), $7, $9); }
  | TK_TRY block TK_FINALLY block { $$ = NODE(ASTTry, @1, $2, nullptr, nullptr, $4); }
  ;

functionDeclaration:
    TK_FUNCTION TK_IDENT '(' functionFormalArgumentsOpt ')' '{' sourceElements '}'
      { $$ = NODE(ASTFunction, @1, ASTKind::FunctionDeclaration, $2, $4, $7); }
  ;

functionExpression:
    TK_FUNCTION TK_IDENT '(' functionFormalArgumentsOpt ')' '{' sourceElements '}'
      { $$ = NODE(ASTFunction, @1, ASTKind::FunctionExpression, $2, $4, $7); }
  | TK_FUNCTION '(' functionFormalArgumentsOpt ')' '{' sourceElements '}'
      { $$ = NODE(ASTFunction, @1, ASTKind::FunctionExpression, "", $3, $6); }
  ;

functionFormalArgumentsOpt:
    functionFormalArguments
  | %empty { $$ = LIST(ASTNodeList); }
  ;

functionFormalArguments:
    TK_IDENT { $$ = Append(LIST(ASTNodeList), NODE(ASTIdentifier, @1, $1)); }
  | functionFormalArguments ',' TK_IDENT { $$ = Append($1, NODE(ASTIdentifier, @3, $3)); }
  ;

/* ---- Expressions ---- */

primaryExpression:
    TK_THIS { $$ = NODE(ASTThis, @1); }
  | TK_IDENT { $$ = NODE(ASTIdentifier, @1, $1); }
  | TK_INT_LIT { $$ = NODE(ASTNumberLit, @1, $1); }
  | TK_FLOAT_LIT { $$ = NODE(ASTNumberLit, @1, $1); }
  | TK_STR_LIT { $$ = NODE(ASTStringLit, @1, $1); }
  | TK_TRUE { $$ = NODE(ASTBoolLit, @1, true); }
  | TK_FALSE { $$ = NODE(ASTBoolLit, @1, false); }
  | TK_NULL { $$ = NODE(ASTNullLit, @1); }
  | TK_REGEX_LIT { $$ = NODE(ASTRegexLit, @1, $1, $1.flags); }
  | arrayLiteral
  | objectLiteral
  | '(' expression ')' { $$ = $2; }
  ;

arrayLiteral:
    '[' arrayLiteralItemList ']' { $$ = NODE(ASTArrayLit, @1, $2); }
  ;

arrayLiteralItemList:
    %empty { $$ = LIST(ASTNodeList); }
  | assignmentExpression { $$ = Append(LIST(ASTNodeList), $1); $$->ends_with_element = true; }
  | arrayLiteralItemList ',' assignmentExpression
      { AppendHole($1); $$ = Append($1, $3); $$->ends_with_element = true; }
  | arrayLiteralItemList ',' { AppendHole($1); $$ = $1; $$->ends_with_element = false; }
  ;

objectLiteral:
    '{' '}' { $$ = NODE(ASTObjectLit, @1, LIST(JSPropertyList)); }
  | '{' propertyNameValueList '}' { $$ = NODE(ASTObjectLit, @1, $2); }
  ;

propertyNameValueList:
    propertyName ':' assignmentExpression
      { $$ = Append(LIST(JSPropertyList), JSPropertyInit{$1, $3}); }
  | propertyNameValueList ',' propertyName ':' assignmentExpression
      { $$ = Append($1, JSPropertyInit{$3, $5}); }
  ;

propertyName:
    TK_IDENT
  | TK_STR_LIT
  | TK_INT_LIT { $$ = NumberName(chunk, $1); }
  | TK_FLOAT_LIT { $$ = NumberName(chunk, $1); }
  ;

memberExpression:
    primaryExpression
  | functionExpression
  | memberExpression '[' expression ']' { $$ = NODE(ASTMemberAccess, @2, $1, $3); }
  | memberExpression '.' TK_IDENT { $$ = NODE(ASTMemberAccess, @2, $1, std::string_view($3)); }
  | TK_NEW memberExpression arguments { $$ = NODE(ASTNew, @1, $2, $3); }
  ;

newExpression:
    memberExpression
  | TK_NEW newExpression { $$ = NODE(ASTNew, @1, $2, nullptr); }
  ;

arguments:
    '(' ')' { $$ = LIST(ASTNodeList); }
  | '(' argumentList ')' { $$ = $2; }
  ;

argumentList:
    assignmentExpression { $$ = Append(LIST(ASTNodeList), $1); }
  | argumentList ',' assignmentExpression { $$ = Append($1, $3); }
  ;

callExpression:
    memberExpression arguments { $$ = NODE(ASTCall, @2, $1, $2); }
  | callExpression arguments { $$ = NODE(ASTCall, @2, $1, $2); }
  | callExpression '[' expression ']' { $$ = NODE(ASTMemberAccess, @2, $1, $3); }
  | callExpression '.' TK_IDENT { $$ = NODE(ASTMemberAccess, @2, $1, std::string_view($3)); }
  ;

leftHandSideExpression:
    newExpression
  | callExpression
  ;

postfixExpression:
    leftHandSideExpression
  | leftHandSideExpression TK_INCREMENT { $$ = Step(chunk, @2, 1, false, $1); }
  | leftHandSideExpression TK_DECREMENT { $$ = Step(chunk, @2, -1, false, $1); }
  ;

unaryExpression:
    postfixExpression
  | TK_DELETE unaryExpression { $$ = Unary(chunk, @1, JSOperator::Delete, $2); }
  | TK_VOID unaryExpression { $$ = Unary(chunk, @1, JSOperator::Void, $2); }
  | TK_TYPEOF unaryExpression { $$ = Unary(chunk, @1, JSOperator::TypeOf, $2); }
  | TK_INCREMENT unaryExpression { $$ = Step(chunk, @1, 1, true, $2); }
  | TK_NLINCREMENT unaryExpression { $$ = Step(chunk, @1, 1, true, $2); }
  | TK_DECREMENT unaryExpression { $$ = Step(chunk, @1, -1, true, $2); }
  | TK_NLDECREMENT unaryExpression { $$ = Step(chunk, @1, -1, true, $2); }
  | '+' unaryExpression { $$ = Unary(chunk, @1, JSOperator::UnaryPlus, $2); }
  | '-' unaryExpression { $$ = Unary(chunk, @1, JSOperator::UnaryMinus, $2); }
  | '~' unaryExpression { $$ = Unary(chunk, @1, JSOperator::BitwiseNot, $2); }
  | '!' unaryExpression { $$ = Unary(chunk, @1, JSOperator::Not, $2); }
  ;

multiplicativeExpression:
    unaryExpression
  | multiplicativeExpression '*' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Product, $1, $3); }
  | multiplicativeExpression '/' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Division, $1, $3); }
  | multiplicativeExpression '%' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Modulus, $1, $3); }
  ;

additiveExpression:
    multiplicativeExpression
  | additiveExpression '+' multiplicativeExpression
      { $$ = Binary(chunk, @2, JSOperator::Plus, $1, $3); }
  | additiveExpression '-' multiplicativeExpression
      { $$ = Binary(chunk, @2, JSOperator::Minus, $1, $3); }
  ;

shiftExpression:
    additiveExpression
  | shiftExpression TK_LSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::LShift, $1, $3); }
  | shiftExpression TK_RSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::RShift, $1, $3); }
  | shiftExpression TK_ZFILL_RSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::ZeroFillRShift, $1, $3); }
  ;

relationalExpression:
    shiftExpression
  | relationalExpression '<' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThan, $1, $3); }
  | relationalExpression '>' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThan, $1, $3); }
  | relationalExpression TK_LTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThanOrEqual, $1, $3); }
  | relationalExpression TK_GTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThanOrEqual, $1, $3); }
  | relationalExpression TK_INSTANCEOF shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::InstanceOf, $1, $3); }
  | relationalExpression TK_IN shiftExpression { $$ = Binary(chunk, @2, JSOperator::In, $1, $3); }
  ;

equalityExpression:
    relationalExpression
  | equalityExpression TK_EQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::Equals, $1, $3); }
  | equalityExpression TK_NEQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::DoesNotEqual, $1, $3); }
  | equalityExpression TK_STRICT_EQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::StrictEquals, $1, $3); }
  | equalityExpression TK_STRICT_NEQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::StrictDoesNotEqual, $1, $3); }
  ;

bitwiseANDExpression:
    equalityExpression
  | bitwiseANDExpression '&' equalityExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseAnd, $1, $3); }
  ;

bitwiseXORExpression:
    bitwiseANDExpression
  | bitwiseXORExpression '^' bitwiseANDExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseXor, $1, $3); }
  ;

bitwiseORExpression:
    bitwiseXORExpression
  | bitwiseORExpression '|' bitwiseXORExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseOr, $1, $3); }
  ;

logicalANDExpression:
    bitwiseORExpression
  | logicalANDExpression TK_AND bitwiseORExpression
      { $$ = Binary(chunk, @2, JSOperator::And, $1, $3); }
  ;

logicalORExpression:
    logicalANDExpression
  | logicalORExpression TK_OR logicalANDExpression
      { $$ = Binary(chunk, @2, JSOperator::Or, $1, $3); }
  ;

conditionalExpression:
    logicalORExpression
  | logicalORExpression '?' assignmentExpression ':' assignmentExpression
      { $$ = NODE(ASTConditional, @2, $1, $3, $5); }
  ;

assignmentExpression:
    conditionalExpression
  | leftHandSideExpression '=' assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::None, $1, $3); }
  | leftHandSideExpression TK_ASSGN_PLUS assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Plus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MINUS assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Minus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_AND assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseAnd, $1, $3); }
  | leftHandSideExpression TK_ASSGN_OR assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseOr, $1, $3); }
  | leftHandSideExpression TK_ASSGN_XOR assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseXor, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MOD assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Modulus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_LSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::LShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_RSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::RShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_ZFILL_RSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::ZeroFillRShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MULT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Product, $1, $3); }
  | leftHandSideExpression TK_ASSGN_DIV assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Division, $1, $3); }
  ;

expression:
    assignmentExpression
  | expression ',' assignmentExpression { $$ = Binary(chunk, @2, JSOperator::Comma, $1, $3); }
  ;

/* ---- Expressions without "in" ---- */

relationalExpressionNoIn:
    shiftExpression
  | relationalExpressionNoIn '<' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThan, $1, $3); }
  | relationalExpressionNoIn '>' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThan, $1, $3); }
  | relationalExpressionNoIn TK_LTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThanOrEqual, $1, $3); }
  | relationalExpressionNoIn TK_GTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThanOrEqual, $1, $3); }
  | relationalExpressionNoIn TK_INSTANCEOF shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::InstanceOf, $1, $3); }
  ;

equalityExpressionNoIn:
    relationalExpressionNoIn
  | equalityExpressionNoIn TK_EQ relationalExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::Equals, $1, $3); }
  | equalityExpressionNoIn TK_NEQ relationalExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::DoesNotEqual, $1, $3); }
  | equalityExpressionNoIn TK_STRICT_EQ relationalExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::StrictEquals, $1, $3); }
  | equalityExpressionNoIn TK_STRICT_NEQ relationalExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::StrictDoesNotEqual, $1, $3); }
  ;

bitwiseANDExpressionNoIn:
    equalityExpressionNoIn
  | bitwiseANDExpressionNoIn '&' equalityExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::BitwiseAnd, $1, $3); }
  ;

bitwiseXORExpressionNoIn:
    bitwiseANDExpressionNoIn
  | bitwiseXORExpressionNoIn '^' bitwiseANDExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::BitwiseXor, $1, $3); }
  ;

bitwiseORExpressionNoIn:
    bitwiseXORExpressionNoIn
  | bitwiseORExpressionNoIn '|' bitwiseXORExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::BitwiseOr, $1, $3); }
  ;

logicalANDExpressionNoIn:
    bitwiseORExpressionNoIn
  | logicalANDExpressionNoIn TK_AND bitwiseORExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::And, $1, $3); }
  ;

logicalORExpressionNoIn:
    logicalANDExpressionNoIn
  | logicalORExpressionNoIn TK_OR logicalANDExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::Or, $1, $3); }
  ;

conditionalExpressionNoIn:
    logicalORExpressionNoIn
  | logicalORExpressionNoIn '?' assignmentExpressionNoIn ':' assignmentExpressionNoIn
      { $$ = NODE(ASTConditional, @2, $1, $3, $5); }
  ;

assignmentExpressionNoIn:
    conditionalExpressionNoIn
  | leftHandSideExpression '=' assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::None, $1, $3); }
  | leftHandSideExpression TK_ASSGN_PLUS assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::Plus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MINUS assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::Minus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_AND assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseAnd, $1, $3); }
  | leftHandSideExpression TK_ASSGN_OR assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseOr, $1, $3); }
  | leftHandSideExpression TK_ASSGN_XOR assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseXor, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MOD assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::Modulus, $1, $3); }
  | leftHandSideExpression TK_ASSGN_LSHIFT assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::LShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_RSHIFT assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::RShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_ZFILL_RSHIFT assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::ZeroFillRShift, $1, $3); }
  | leftHandSideExpression TK_ASSGN_MULT assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::Product, $1, $3); }
  | leftHandSideExpression TK_ASSGN_DIV assignmentExpressionNoIn
      { $$ = NODE(ASTAssign, @2, JSOperator::Division, $1, $3); }
  ;

expressionNoIn:
    assignmentExpressionNoIn
  | expressionNoIn ',' assignmentExpressionNoIn
      { $$ = Binary(chunk, @2, JSOperator::Comma, $1, $3); }
  ;

expressionNoInOpt:
    expressionNoIn
  | %empty { $$ = nullptr; }
  ;

/* ---- Expressions that stand as statements ---- */

primaryExpressionVSS:
    TK_THIS { $$ = NODE(ASTThis, @1); }
  | TK_IDENT { $$ = NODE(ASTIdentifier, @1, $1); }
  | TK_INT_LIT { $$ = NODE(ASTNumberLit, @1, $1); }
  | TK_FLOAT_LIT { $$ = NODE(ASTNumberLit, @1, $1); }
  | TK_STR_LIT { $$ = NODE(ASTStringLit, @1, $1); }
  | TK_TRUE { $$ = NODE(ASTBoolLit, @1, true); }
  | TK_FALSE { $$ = NODE(ASTBoolLit, @1, false); }
  | TK_NULL { $$ = NODE(ASTNullLit, @1); }
  | TK_REGEX_LIT { $$ = NODE(ASTRegexLit, @1, $1, $1.flags); }
  | arrayLiteral
  | '(' expression ')' { $$ = $2; }
  ;

memberExpressionVSS:
    primaryExpressionVSS
  | memberExpressionVSS '[' expression ']' { $$ = NODE(ASTMemberAccess, @2, $1, $3); }
  | memberExpressionVSS '.' TK_IDENT { $$ = NODE(ASTMemberAccess, @2, $1, std::string_view($3)); }
  | TK_NEW memberExpression arguments { $$ = NODE(ASTNew, @1, $2, $3); }
  ;

newExpressionVSS:
    memberExpressionVSS
  | TK_NEW newExpression { $$ = NODE(ASTNew, @1, $2, nullptr); }
  ;

callExpressionVSS:
    memberExpressionVSS arguments { $$ = NODE(ASTCall, @2, $1, $2); }
  | callExpressionVSS arguments { $$ = NODE(ASTCall, @2, $1, $2); }
  | callExpressionVSS '[' expression ']' { $$ = NODE(ASTMemberAccess, @2, $1, $3); }
  | callExpressionVSS '.' TK_IDENT { $$ = NODE(ASTMemberAccess, @2, $1, std::string_view($3)); }
  ;

leftHandSideExpressionVSS:
    newExpressionVSS
  | callExpressionVSS
  ;

postfixExpressionVSS:
    leftHandSideExpressionVSS
  | leftHandSideExpressionVSS TK_INCREMENT { $$ = Step(chunk, @2, 1, false, $1); }
  | leftHandSideExpressionVSS TK_DECREMENT { $$ = Step(chunk, @2, -1, false, $1); }
  ;

unaryExpressionVSS:
    postfixExpressionVSS
  | TK_DELETE unaryExpression { $$ = Unary(chunk, @1, JSOperator::Delete, $2); }
  | TK_VOID unaryExpression { $$ = Unary(chunk, @1, JSOperator::Void, $2); }
  | TK_TYPEOF unaryExpression { $$ = Unary(chunk, @1, JSOperator::TypeOf, $2); }
  | TK_INCREMENT unaryExpression { $$ = Step(chunk, @1, 1, true, $2); }
  | TK_NLINCREMENT unaryExpression { $$ = Step(chunk, @1, 1, true, $2); }
  | TK_DECREMENT unaryExpression { $$ = Step(chunk, @1, -1, true, $2); }
  | TK_NLDECREMENT unaryExpression { $$ = Step(chunk, @1, -1, true, $2); }
  | '+' unaryExpression { $$ = Unary(chunk, @1, JSOperator::UnaryPlus, $2); }
  | '-' unaryExpression { $$ = Unary(chunk, @1, JSOperator::UnaryMinus, $2); }
  | '~' unaryExpression { $$ = Unary(chunk, @1, JSOperator::BitwiseNot, $2); }
  | '!' unaryExpression { $$ = Unary(chunk, @1, JSOperator::Not, $2); }
  ;

multiplicativeExpressionVSS:
    unaryExpressionVSS
  | multiplicativeExpressionVSS '*' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Product, $1, $3); }
  | multiplicativeExpressionVSS '/' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Division, $1, $3); }
  | multiplicativeExpressionVSS '%' unaryExpression
      { $$ = Binary(chunk, @2, JSOperator::Modulus, $1, $3); }
  ;

additiveExpressionVSS:
    multiplicativeExpressionVSS
  | additiveExpressionVSS '+' multiplicativeExpression
      { $$ = Binary(chunk, @2, JSOperator::Plus, $1, $3); }
  | additiveExpressionVSS '-' multiplicativeExpression
      { $$ = Binary(chunk, @2, JSOperator::Minus, $1, $3); }
  ;

shiftExpressionVSS:
    additiveExpressionVSS
  | shiftExpressionVSS TK_LSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::LShift, $1, $3); }
  | shiftExpressionVSS TK_RSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::RShift, $1, $3); }
  | shiftExpressionVSS TK_ZFILL_RSHIFT additiveExpression
      { $$ = Binary(chunk, @2, JSOperator::ZeroFillRShift, $1, $3); }
  ;

relationalExpressionVSS:
    shiftExpressionVSS
  | relationalExpressionVSS '<' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThan, $1, $3); }
  | relationalExpressionVSS '>' shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThan, $1, $3); }
  | relationalExpressionVSS TK_LTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::LessThanOrEqual, $1, $3); }
  | relationalExpressionVSS TK_GTEQ shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::GreaterThanOrEqual, $1, $3); }
  | relationalExpressionVSS TK_INSTANCEOF shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::InstanceOf, $1, $3); }
  | relationalExpressionVSS TK_IN shiftExpression
      { $$ = Binary(chunk, @2, JSOperator::In, $1, $3); }
  ;

equalityExpressionVSS:
    relationalExpressionVSS
  | equalityExpressionVSS TK_EQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::Equals, $1, $3); }
  | equalityExpressionVSS TK_NEQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::DoesNotEqual, $1, $3); }
  | equalityExpressionVSS TK_STRICT_EQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::StrictEquals, $1, $3); }
  | equalityExpressionVSS TK_STRICT_NEQ relationalExpression
      { $$ = Binary(chunk, @2, JSOperator::StrictDoesNotEqual, $1, $3); }
  ;

bitwiseANDExpressionVSS:
    equalityExpressionVSS
  | bitwiseANDExpressionVSS '&' equalityExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseAnd, $1, $3); }
  ;

bitwiseXORExpressionVSS:
    bitwiseANDExpressionVSS
  | bitwiseXORExpressionVSS '^' bitwiseANDExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseXor, $1, $3); }
  ;

bitwiseORExpressionVSS:
    bitwiseXORExpressionVSS
  | bitwiseORExpressionVSS '|' bitwiseXORExpression
      { $$ = Binary(chunk, @2, JSOperator::BitwiseOr, $1, $3); }
  ;

logicalANDExpressionVSS:
    bitwiseORExpressionVSS
  | logicalANDExpressionVSS TK_AND bitwiseORExpression
      { $$ = Binary(chunk, @2, JSOperator::And, $1, $3); }
  ;

logicalORExpressionVSS:
    logicalANDExpressionVSS
  | logicalORExpressionVSS TK_OR logicalANDExpression
      { $$ = Binary(chunk, @2, JSOperator::Or, $1, $3); }
  ;

conditionalExpressionVSS:
    logicalORExpressionVSS
  | logicalORExpressionVSS '?' assignmentExpression ':' assignmentExpression
      { $$ = NODE(ASTConditional, @2, $1, $3, $5); }
  ;

assignmentExpressionVSS:
    conditionalExpressionVSS
  | leftHandSideExpressionVSS '=' assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::None, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_PLUS assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Plus, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_MINUS assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Minus, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_AND assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseAnd, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_OR assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseOr, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_XOR assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::BitwiseXor, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_MOD assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Modulus, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_LSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::LShift, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_RSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::RShift, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_ZFILL_RSHIFT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::ZeroFillRShift, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_MULT assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Product, $1, $3); }
  | leftHandSideExpressionVSS TK_ASSGN_DIV assignmentExpression
      { $$ = NODE(ASTAssign, @2, JSOperator::Division, $1, $3); }
  ;

expressionVSS:
    assignmentExpressionVSS
  | expressionVSS ',' assignmentExpression { $$ = Binary(chunk, @2, JSOperator::Comma, $1, $3); }
  ;

%%

bool JSCodeChunk::Parse(JSHeap& heap, JSSyntaxError& error) {
  tree_ = std::make_unique<Tree>(heap);
  JSScanner scanner(*this, heap);
  if (js_parse(scanner, *this, error) == 0) return true;
  tree_.reset();
  if (scanner.LexicalError()) error.text = scanner.LexicalError();
  return false;
}
