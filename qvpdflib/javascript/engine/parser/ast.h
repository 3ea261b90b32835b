// The syntax tree that the parser builds for one script. Nodes are plain records in memory that
// belongs to their JSCodeChunk: a tree is never taken apart, it goes with its chunk, so no
// script is too deeply nested for that.
//
// A tree isn't run as it is: the resolver (resolver.h) finds out what each name means, the
// compiler (compiler.h) turns the tree into code.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string_view>
#include <vector>

// Where a piece of a script stands. Lines and columns (in bytes) count from 1.
struct JSSourceLocation {
  std::int32_t first_line = 1;
  std::int32_t first_column = 1;
  std::int32_t last_line = 1;
  std::int32_t last_column = 1;
};

enum class ASTKind : std::uint8_t {
  // Expressions
  This,
  Identifier,
  NumberLit,
  StringLit,
  BoolLit,
  NullLit,
  RegexLit,
  ArrayLit,
  ObjectLit,
  MemberAccess,
  Call,
  New,
  Conditional,
  UnaryOperator,
  IncrementDecrement,
  BinaryOperator,
  Assign,
  FunctionExpression,
  // Statements; an expression is a statement of its own
  FunctionDeclaration,
  EmptyStatement,
  Block,
  VariableStatement,
  IfStatement,
  WithStatement,
  Switch,
  LabeledStatement,
  DoWhileStatement,
  WhileStatement,
  ForStatement,
  ForInStatement,
  Continue,
  Break,
  Return,
  Throw,
  Try,
};

enum class JSOperator : std::uint8_t {
  None,
  // Two operands; all up to BitwiseXor can be combined with an assignment
  Product,
  Division,
  Modulus,
  Plus,
  Minus,
  LShift,
  RShift,
  ZeroFillRShift,
  BitwiseAnd,
  BitwiseOr,
  BitwiseXor,
  LessThan,
  GreaterThan,
  LessThanOrEqual,
  GreaterThanOrEqual,
  Equals,
  DoesNotEqual,
  StrictEquals,
  StrictDoesNotEqual,
  InstanceOf,
  In,
  And,
  Or,
  Comma,
  // One operand
  Delete,
  Void,
  TypeOf,
  UnaryPlus,
  UnaryMinus,
  BitwiseNot,
  Not,
};

struct ASTNode {
  // What evaluating it may do beside giving a value.
  enum Effects : std::uint8_t { None = 0, Assigns = 1, Calls = 2 };

  ASTKind kind;
  std::uint8_t effects = None;  // of the node with all its parts; filled in by the resolver
  std::int32_t line;
  std::int32_t column;

 protected:
  ASTNode(ASTKind node_kind, const JSSourceLocation& location)
      : kind(node_kind), line(location.first_line), column(location.first_column) {}
};

struct ASTNodeList : std::pmr::vector<ASTNode*> {
  using vector::vector;
  bool ends_with_element = false;  // while an array literal is parsed
};

struct JSFunctionScope;
struct JSStaticScope;
struct JSVariable;

struct ASTThis : ASTNode {
  explicit ASTThis(const JSSourceLocation& at) : ASTNode(ASTKind::This, at) {}
};

struct ASTIdentifier : ASTNode {
  ASTIdentifier(const JSSourceLocation& at, std::string_view text)
      : ASTNode(ASTKind::Identifier, at), name(text) {}
  std::string_view name;
  // Filled in by the resolver:
  JSVariable* variable = nullptr;  // null: a property of the global scope object
  bool by_name = false;            // inside `with` or near `eval`: only a look at run time can tell
};

struct ASTNumberLit : ASTNode {
  ASTNumberLit(const JSSourceLocation& at, double number)
      : ASTNode(ASTKind::NumberLit, at), value(number) {}
  double value;
};

struct ASTStringLit : ASTNode {
  ASTStringLit(const JSSourceLocation& at, std::string_view text)
      : ASTNode(ASTKind::StringLit, at), value(text) {}
  std::string_view value;
};

struct ASTBoolLit : ASTNode {
  ASTBoolLit(const JSSourceLocation& at, bool truth)
      : ASTNode(ASTKind::BoolLit, at), value(truth) {}
  bool value;
};

struct ASTNullLit : ASTNode {
  explicit ASTNullLit(const JSSourceLocation& at) : ASTNode(ASTKind::NullLit, at) {}
};

struct ASTRegexLit : ASTNode {
  enum Flags { Global = 1, IgnoreCase = 2, Multiline = 4 };
  ASTRegexLit(const JSSourceLocation& at, std::string_view text, int flag_bits)
      : ASTNode(ASTKind::RegexLit, at), pattern(text), flags(flag_bits) {}
  std::string_view pattern;
  int flags;
};

struct ASTArrayLit : ASTNode {
  ASTArrayLit(const JSSourceLocation& at, ASTNodeList* items)
      : ASTNode(ASTKind::ArrayLit, at), elements(items) {}
  ASTNodeList* elements;  // null entries are holes
};

struct JSPropertyInit {
  std::string_view name;
  ASTNode* value;
};
using JSPropertyList = std::pmr::vector<JSPropertyInit>;

struct ASTObjectLit : ASTNode {
  ASTObjectLit(const JSSourceLocation& at, JSPropertyList* list)
      : ASTNode(ASTKind::ObjectLit, at), properties(list) {}
  JSPropertyList* properties;
};

struct ASTMemberAccess : ASTNode {
  ASTMemberAccess(const JSSourceLocation& at, ASTNode* of, ASTNode* computed)
      : ASTNode(ASTKind::MemberAccess, at), object(of), property(computed) {}
  ASTMemberAccess(const JSSourceLocation& at, ASTNode* of, std::string_view text)
      : ASTNode(ASTKind::MemberAccess, at), object(of), name(text) {}
  ASTNode* object;
  ASTNode* property = nullptr;  // null for access by name
  std::string_view name;
};

struct ASTCall : ASTNode {
  ASTCall(const JSSourceLocation& at, ASTNode* function, ASTNodeList* values)
      : ASTNode(ASTKind::Call, at), callee(function), arguments(values) {}
  ASTNode* callee;
  ASTNodeList* arguments;
};

struct ASTNew : ASTNode {
  ASTNew(const JSSourceLocation& at, ASTNode* function, ASTNodeList* values)
      : ASTNode(ASTKind::New, at), constructor(function), arguments(values) {}
  ASTNode* constructor;
  ASTNodeList* arguments;  // null without parentheses
};

struct ASTConditional : ASTNode {
  ASTConditional(const JSSourceLocation& at, ASTNode* test, ASTNode* yes, ASTNode* no)
      : ASTNode(ASTKind::Conditional, at), condition(test), then_part(yes), else_part(no) {}
  ASTNode* condition;
  ASTNode* then_part;
  ASTNode* else_part;
};

struct ASTUnaryOperator : ASTNode {
  ASTUnaryOperator(const JSSourceLocation& at, JSOperator which, ASTNode* value)
      : ASTNode(ASTKind::UnaryOperator, at), op(which), operand(value) {}
  JSOperator op;
  ASTNode* operand;
};

struct ASTIncrementDecrement : ASTNode {
  ASTIncrementDecrement(const JSSourceLocation& at, int difference, bool before, ASTNode* target)
      : ASTNode(ASTKind::IncrementDecrement, at),
        step(difference),
        prefix(before),
        operand(target) {}
  int step;  // 1 or -1
  bool prefix;
  ASTNode* operand;
};

struct ASTBinaryOperator : ASTNode {
  ASTBinaryOperator(const JSSourceLocation& at, JSOperator which, ASTNode* first, ASTNode* second)
      : ASTNode(ASTKind::BinaryOperator, at), op(which), left(first), right(second) {}
  JSOperator op;
  ASTNode* left;
  ASTNode* right;
};

struct ASTAssign : ASTNode {
  ASTAssign(const JSSourceLocation& at, JSOperator which, ASTNode* to, ASTNode* what)
      : ASTNode(ASTKind::Assign, at), op(which), target(to), value(what) {}
  JSOperator op;  // None for a plain "="
  ASTNode* target;
  ASTNode* value;
};

// A declaration or an expression.
struct ASTFunction : ASTNode {
  ASTFunction(const JSSourceLocation& at, ASTKind function_kind, std::string_view text,
              ASTNodeList* names, ASTNodeList* statements)
      : ASTNode(function_kind, at), name(text), parameters(names), body(statements) {}
  std::string_view name;    // empty for an expression without one
  ASTNodeList* parameters;  // of ASTIdentifier
  ASTNodeList* body;
  JSFunctionScope* scope = nullptr;  // filled in by the resolver
  JSVariable* variable = nullptr;    // that a declaration sets, in a function
};

struct ASTEmptyStatement : ASTNode {
  explicit ASTEmptyStatement(const JSSourceLocation& at) : ASTNode(ASTKind::EmptyStatement, at) {}
};

struct ASTBlock : ASTNode {
  ASTBlock(const JSSourceLocation& at, ASTNodeList* list)
      : ASTNode(ASTKind::Block, at), statements(list) {}
  ASTNodeList* statements;
};

struct ASTVariableDeclaration {
  ASTIdentifier* name;
  ASTNode* initializer;  // may be null
};
using ASTDeclarationList = std::pmr::vector<ASTVariableDeclaration>;

struct ASTVariableStatement : ASTNode {
  ASTVariableStatement(const JSSourceLocation& at, ASTDeclarationList* list)
      : ASTNode(ASTKind::VariableStatement, at), declarations(list) {}
  ASTDeclarationList* declarations;
};

struct ASTIfStatement : ASTNode {
  ASTIfStatement(const JSSourceLocation& at, ASTNode* test, ASTNode* yes, ASTNode* no)
      : ASTNode(ASTKind::IfStatement, at),
        condition(test),
        then_statement(yes),
        else_statement(no) {}
  ASTNode* condition;
  ASTNode* then_statement;
  ASTNode* else_statement;  // may be null
};

struct ASTWithStatement : ASTNode {
  ASTWithStatement(const JSSourceLocation& at, ASTNode* scope, ASTNode* body)
      : ASTNode(ASTKind::WithStatement, at), object(scope), statement(body) {}
  ASTNode* object;
  ASTNode* statement;
  JSStaticScope* scope = nullptr;  // filled in by the resolver
};

struct ASTCase {
  ASTNode* test;  // null for the default clause
  ASTNodeList* statements;
};
using ASTCaseList = std::pmr::vector<ASTCase>;

struct ASTSwitch : ASTNode {
  ASTSwitch(const JSSourceLocation& at, ASTNode* value, ASTCaseList* cases)
      : ASTNode(ASTKind::Switch, at), discriminant(value), clauses(cases) {}
  ASTNode* discriminant;
  ASTCaseList* clauses;  // as they stand in the source
};

struct ASTLabeledStatement : ASTNode {
  ASTLabeledStatement(const JSSourceLocation& at, std::string_view text, ASTNode* body)
      : ASTNode(ASTKind::LabeledStatement, at), label(text), statement(body) {}
  std::string_view label;
  ASTNode* statement;
};

struct ASTDoWhileStatement : ASTNode {
  ASTDoWhileStatement(const JSSourceLocation& at, ASTNode* statement, ASTNode* test)
      : ASTNode(ASTKind::DoWhileStatement, at), body(statement), condition(test) {}
  ASTNode* body;
  ASTNode* condition;
};

struct ASTWhileStatement : ASTNode {
  ASTWhileStatement(const JSSourceLocation& at, ASTNode* test, ASTNode* statement)
      : ASTNode(ASTKind::WhileStatement, at), condition(test), body(statement) {}
  ASTNode* condition;
  ASTNode* body;
};

struct ASTForStatement : ASTNode {
  ASTForStatement(const JSSourceLocation& at, ASTNode* first, ASTNode* test, ASTNode* step,
                  ASTNode* statement)
      : ASTNode(ASTKind::ForStatement, at),
        init(first),
        condition(test),
        update(step),
        body(statement) {}
  ASTNode* init;  // an expression or an ASTVariableStatement; each of the three may be null
  ASTNode* condition;
  ASTNode* update;
  ASTNode* body;
};

struct ASTForInStatement : ASTNode {
  ASTForInStatement(const JSSourceLocation& at, ASTNode* variable, ASTNode* initializer,
                    ASTNode* of, ASTNode* statement)
      : ASTNode(ASTKind::ForInStatement, at),
        target(variable),
        declaration(initializer),
        object(of),
        body(statement) {}
  ASTNode* target;       // what each name is assigned to
  ASTNode* declaration;  // an ASTVariableStatement when the head declares the target, or null
  ASTNode* object;
  ASTNode* body;
};

// Break and continue; the label is empty when there is none.
struct ASTJump : ASTNode {
  ASTJump(const JSSourceLocation& at, ASTKind which, std::string_view text)
      : ASTNode(which, at), label(text) {}
  std::string_view label;
};

struct ASTReturn : ASTNode {
  ASTReturn(const JSSourceLocation& at, ASTNode* value)
      : ASTNode(ASTKind::Return, at), expression(value) {}
  ASTNode* expression;  // may be null
};

struct ASTThrow : ASTNode {
  ASTThrow(const JSSourceLocation& at, ASTNode* value)
      : ASTNode(ASTKind::Throw, at), expression(value) {}
  ASTNode* expression;
};

struct ASTTry : ASTNode {
  ASTTry(const JSSourceLocation& at, ASTNode* block, ASTIdentifier* name, ASTNode* handler,
         ASTNode* last)
      : ASTNode(ASTKind::Try, at),
        try_block(block),
        catch_name(name),
        catch_block(handler),
        finally_block(last) {}
  ASTNode* try_block;
  ASTIdentifier* catch_name;  // null without a catch block
  ASTNode* catch_block;
  ASTNode* finally_block;          // may be null
  JSStaticScope* scope = nullptr;  // of the catch block; filled in by the resolver
};
