// Compiles one function, or the statements of a script outside of all functions.
//
// Registers are handed out like a stack: variables first, temporary values above them. An
// expression's value is either put where the caller wants it (ValueTo) or left where it is
// (Value), which for a variable is its own register.
#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "javascript/engine/compiler/compiler.h"
#include "javascript/engine/compiler/resolver.h"
#include "javascript/engine/machine/code.h"
#include "javascript/engine/parser/ast.h"

class JSFunctionCompiler {
 public:
  JSFunctionCompiler(const JSCodeChunk& chunk, JSLocalRoots& roots);

  JSCode* CompileProgram(const JSProgramScope& program, const ASTNodeList& statements,
                         JSCodeUse use);
  JSCode* CompileFunction(const ASTFunction& function);

 private:
  using Register = int;
  using Labels = std::vector<std::string_view>;
  static constexpr Register none = -1;
  static constexpr int most_operands = 0xFFFF;

  // A place in the code that jumps lead to, maybe before it is known.
  struct Label {
    std::vector<std::size_t> jumps;
    std::int64_t target = -1;
  };

  // A finally block and the ways that lead into it. When it ends, execution goes on the way it
  // came: a number in `way` says which it was.
  struct FinallyBlock {
    static constexpr int normal = 0;
    static constexpr int thrown = 1;
    static constexpr int returned = 2;
    static constexpr int first_jump = 3;  // and one more for each of the jumps
    struct Jump {
      ASTKind kind;
      std::string_view label;
    };
    Register way;
    Register value;  // what was thrown or returned
    Label start;
    std::vector<Jump> jumps;
    bool returns = false;
  };

  // What a break, continue or return may have to leave behind or lead to.
  struct Context {
    enum Kind { Loop, Switch, Labeled, Scope, Finally };
    Kind kind;
    Labels labels;
    Label* end = nullptr;   // of a loop, switch or labeled statement
    Label* next = nullptr;  // where a loop's continue leads
    Register scope = none;  // Scope: holds the scope around it
    FinallyBlock* block = nullptr;
  };
  // Gives registers back that were taken in a block.
  class Temporaries {
   public:
    explicit Temporaries(JSFunctionCompiler& compiler)
        : compiler_(compiler), next_(compiler.next_register_) {}
    ~Temporaries() { compiler_.next_register_ = next_; }

   private:
    JSFunctionCompiler& compiler_;
    Register next_;
  };

  // ---- Code (function_compiler.cpp) ----
  std::size_t Emit(JSOpcode op, Register a = 0, int b = 0, int c = 0);
  std::size_t EmitLong(JSOpcode op, Register a, std::int64_t d);
  void JumpTo(Label& label, JSOpcode op = JSOpcode::Jump, Register a = 0);
  void PlaceLabel(Label& label);
  void At(const ASTNode* node);
  Register Take(int count = 1);
  int Constant(JSValue value);
  int NameConstant(std::string_view name);
  int Property(std::string_view name);
  int AddLayout(JSStaticScope& scope, JSScopeLayout::Kind kind);
  [[noreturn]] void TooBig();

  void DeclareVariables(JSFunctionScope& scope);
  void BeginFunction(const ASTFunction& function);
  void Finish();

  // ---- Expressions (expression_compiler.cpp) ----
  Register Value(const ASTNode* node);
  // A value that is still needed after something else was evaluated.
  Register ValueBefore(const ASTNode* node, std::uint8_t later_effects);
  void ValueTo(const ASTNode* node, Register target);
  void Effect(const ASTNode* node);
  // Jumps when the value, as a boolean, is `when`.
  void Condition(const ASTNode* node, Label& label, bool when);

  void ConstantTo(JSValue value, Register target);
  void Move(Register target, Register source);
  void StringTo(std::string_view text, Register target);
  void ArrayTo(const ASTArrayLit* literal, Register target);
  void ObjectTo(const ASTObjectLit* literal, Register target);
  void RegExpTo(const ASTRegexLit* literal, Register target);
  void FunctionTo(const ASTFunction* function, Register target);
  void MemberTo(const ASTMemberAccess* member, Register target);
  void CallTo(const ASTCall* call, Register target);
  void NewTo(const ASTNew* creation, Register target);
  int Arguments(const ASTNodeList* arguments);
  void UnaryTo(const ASTUnaryOperator* node, Register target);
  void DeleteTo(const ASTNode* operand, Register target);
  void TypeOfTo(const ASTNode* operand, Register target);
  void BinaryTo(const ASTBinaryOperator* node, Register target);
  void OperatorTo(const ASTBinaryOperator* node, Register left, Register target);
  void Arithmetic(const ASTNode* place, JSOperator op, Register left, const ASTNode* right,
                  Register target);
  void LogicalTo(const ASTBinaryOperator* node, Register target);
  void AssignTo(const ASTAssign* node, Register target);
  void StepTo(const ASTIncrementDecrement* node, Register target);
  void Comparison(const ASTBinaryOperator* node, Label& label, bool when);

  struct Member {
    Register object;
    Register key;  // none for access by name
    std::string_view name;
  };
  Member EvaluateMember(const ASTMemberAccess* member, std::uint8_t later_effects);
  void GetMember(const Member& member, Register target);
  void PutMember(const Member& member, Register value);

  // ---- Variables ----
  // The register that holds the variable, or none when it lives elsewhere.
  static Register RegisterOf(const ASTIdentifier* name);
  enum class Reading { Value, Type, ToChange };
  void GetVariable(const ASTIdentifier* name, Register target, Reading reading = Reading::Value);
  void PutVariable(const ASTIdentifier* name, Register value);
  Register TakeToChange(const ASTIdentifier* name);
  void PutChanged(const ASTIdentifier* name, Register value);
  // Evaluates the expression into the variable.
  void Initialize(const ASTIdentifier* name, const ASTNode* value);
  void PutSlot(const JSVariable* variable, Register value);
  int Depth(const JSStaticScope* scope) const;

  // ---- Statements (statement_compiler.cpp) ----
  void Statements(const ASTNodeList& statements);
  void Statement(const ASTNode* node);
  void Declarations(const ASTDeclarationList& declarations);
  void If(const ASTIfStatement* statement);
  void With(const ASTWithStatement* statement);
  void Switch(const ASTSwitch* statement);
  void Labeled(const ASTLabeledStatement* statement);
  void DoWhile(const ASTDoWhileStatement* loop, Labels labels);
  void While(const ASTWhileStatement* loop, Labels labels);
  void For(const ASTForStatement* loop, Labels labels);
  void ForIn(const ASTForInStatement* loop, Labels labels);
  void AssignName(const ASTNode* target, Register name);
  void Try(const ASTTry* statement);
  void TryAndCatch(const ASTTry* statement, Register scope);
  void Catch(const ASTTry* statement, Register scope);
  void Finally(const ASTNode* statement, FinallyBlock& block, Register scope);
  void GoOn(const FinallyBlock& block);
  // Break, continue and return, through the finally blocks on their way.
  void JumpOut(ASTKind kind, std::string_view label);
  void Return(Register value);
  void EnterFinally(FinallyBlock& block, int way);

  const JSCodeChunk& chunk_;
  JSLocalRoots& roots_;
  JSHeap& heap_;
  JSCode& code_;
  JSStaticScope* scope_ = nullptr;  // around what is compiled now
  Register next_register_ = 0;
  Register result_ = none;  // gets the value of each expression that stands as a statement
  std::vector<Context> contexts_;
  Labels own_labels_;                       // those right before the statement that is compiled
  std::map<std::uint64_t, int> constants_;  // by their bits
  JSWorkingMemory memory_;                  // of the code until it is finished
};
