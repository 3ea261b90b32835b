/*
 * Finds out which variable each identifier means, which variables must live on the heap, and
 * whether break, continue and return stand where they may. One walk over the tree collects the
 * uses of names in the innermost open scope. When a catch or function scope ends, it binds the
 * uses it can and Close hands the rest outward; what reaches the program stays without a variable.
 * On the way each visit also reports effects, which the compiler can read from the nodes. A failed
 * check is thrown and becomes a syntax error in JSResolve.
 */
#include "javascript/engine/compiler/resolver.h"

#include <algorithm>
#include <map>
#include <utility>

// Meaningful only once the scope is closed, since captured is settled then. A catch scope with
// eval gets here through its captured variable, as has_eval is set for functions only.
bool JSStaticScope::NeedsHeap() const {
  return kind == With || has_eval ||
         std::any_of(variables.begin(), variables.end(),
                     [](const JSVariable* variable) { return variable->captured; });
}

namespace {

using Labels = std::vector<std::string_view>;

// The message is only a view, so it has to be text that outlives the throw, such as a literal.
struct CheckFailed {
  std::string_view message;
  const ASTNode* node;
};

bool Contains(const Labels& labels, std::string_view label) {
  return std::find(labels.begin(), labels.end(), label) != labels.end();
}

// A name as it was met, until it is known what it means.
struct Use {
  ASTIdentifier* node;
  bool assigns;
  // Set when the use leaves a function unbound. Whichever variable it is bound to later is then
  // captured.
  bool in_inner_function = false;
  // The name has to be looked up at run time, since a with object or eval may supply it.
  bool by_name = false;
};

// A scope while its source is visited.
struct OpenScope {
  JSStaticScope* scope = nullptr;  // null for the program
  OpenScope* outer = nullptr;
  std::vector<Use> uses;
  // Also true when the eval stands in a scope inside this one, because Close passes it outward.
  bool has_eval = false;
};

// Each function starts with a fresh one, so a break inside it cannot see the loops and labels
// around the function.
struct OpenFunction {
  JSFunctionScope* scope = nullptr;  // null for the program
  std::map<std::string_view, JSVariable*> names;
  bool arguments_escape = false;  // the arguments object is used otherwise than to read from it
  // Where break and continue may go.
  bool in_loop = false;
  bool in_switch = false;
  Labels labels;
  Labels loop_labels;
};

class Resolver {
 public:
  Resolver(JSProgramScope& program, JSLocalRoots& roots) : program_(program), roots_(roots) {}

  void ResolveProgram(ASTNodeList& statements, bool inside_function) {
    OpenFunction top;
    OpenScope scope;
    function_ = &top;
    scope_ = &scope;
    VisitAll(statements);
    // No function or catch declares these names. For eval inside a function they may still be
    // variables of that function, which are not known here, so they are looked up by name.
    for (const Use& use : scope.uses)
      use.node->by_name = use.by_name || inside_function;
  }

 private:
  // ---- Nodes: each visit answers the node's effects ----

  std::uint8_t Visit(ASTNode* node) {
    constexpr std::size_t cost_of_node = 32;
    // Optional parts, such as a missing else, may be passed as null.
    if (node == nullptr) return ASTNode::None;
    // Each level of nesting in the source is a level of recursion here, so the stack is checked at
    // every node.
    roots_.Heap().CheckStack(roots_);
    roots_.Heap().CountWork(cost_of_node);
    return node->effects = VisitParts(node);
  }

  template <class List>
  std::uint8_t VisitAll(const List& nodes) {
    std::uint8_t effects = ASTNode::None;
    for (ASTNode* node : nodes)
      effects |= Visit(node);
    return effects;
  }

  std::uint8_t VisitParts(ASTNode* node) {
    switch (node->kind) {
      case ASTKind::This:
      case ASTKind::NumberLit:
      case ASTKind::StringLit:
      case ASTKind::BoolLit:
      case ASTKind::NullLit:
      case ASTKind::RegexLit:
      case ASTKind::EmptyStatement:
        return ASTNode::None;
      case ASTKind::Identifier:
        AddUse(static_cast<ASTIdentifier*>(node), false);
        return ASTNode::None;
      case ASTKind::ArrayLit:
        return VisitAll(*static_cast<ASTArrayLit*>(node)->elements);
      case ASTKind::ObjectLit: {
        std::uint8_t effects = ASTNode::None;
        for (const JSPropertyInit& property : *static_cast<ASTObjectLit*>(node)->properties) {
          effects |= Visit(property.value);
        }
        return effects;
      }
      case ASTKind::MemberAccess:
        return VisitMember(static_cast<ASTMemberAccess*>(node), true);
      case ASTKind::Call: {
        auto* call = static_cast<ASTCall*>(node);
        // `arguments[0]()` hands the arguments object to the called function, so it counts as an
        // escape, while a plain `arguments[0]` does not.
        const bool is_method = call->callee->kind == ASTKind::MemberAccess;
        // A method gets its object as `this`.
        const std::uint8_t effects =
            is_method ? VisitMember(static_cast<ASTMemberAccess*>(call->callee), false)
                      : Visit(call->callee);
        return effects | VisitAll(*call->arguments) | ASTNode::Calls;
      }
      case ASTKind::New: {
        auto* creation = static_cast<ASTNew*>(node);
        const std::uint8_t effects = Visit(creation->constructor) | ASTNode::Calls;
        return creation->arguments ? effects | VisitAll(*creation->arguments) : effects;
      }
      case ASTKind::Conditional: {
        auto* choice = static_cast<ASTConditional*>(node);
        return Visit(choice->condition) | Visit(choice->then_part) | Visit(choice->else_part);
      }
      case ASTKind::UnaryOperator:
        return Visit(static_cast<ASTUnaryOperator*>(node)->operand);
      case ASTKind::IncrementDecrement:
        return VisitTarget(static_cast<ASTIncrementDecrement*>(node)->operand);
      case ASTKind::BinaryOperator:
        return VisitBinary(static_cast<ASTBinaryOperator*>(node));
      case ASTKind::Assign: {
        auto* assignment = static_cast<ASTAssign*>(node);
        return VisitTarget(assignment->target) | Visit(assignment->value);
      }
      case ASTKind::FunctionExpression:
        // Creating a function runs nothing of its body, so the effects found inside are dropped.
        VisitFunction(static_cast<ASTFunction*>(node));
        return ASTNode::None;
      default:
        VisitStatement(node);
        return ASTNode::Assigns | ASTNode::Calls;
    }
  }

  // A sum of many parts is a tree that leans to the left: it is walked without recursion.
  std::uint8_t VisitBinary(ASTBinaryOperator* node) {
    // The stack is shared with nested calls, and each one only pops down to where it began. For a
    // + b + c the outer sum is pushed, then a + b; after a is visited, b and c follow in source
    // order.
    const std::size_t start = spine_.size();
    ASTNode* leftmost = node;
    while (leftmost->kind == ASTKind::BinaryOperator) {
      spine_.push_back(static_cast<ASTBinaryOperator*>(leftmost));
      leftmost = spine_.back()->left;
    }
    std::uint8_t effects = Visit(leftmost);
    while (spine_.size() > start) {
      ASTBinaryOperator* parent = spine_.back();
      // Popped before the right side is visited, because that visit may push onto the same stack.
      spine_.pop_back();
      effects |= Visit(parent->right);
      // The inner sums do not pass through Visit, so their effects are stored here.
      parent->effects = effects;
    }
    return effects;
  }

  std::uint8_t VisitMember(ASTMemberAccess* member, bool only_reads) {
    // Visiting the name `arguments` sets the flag. For a mere read the earlier value is put back
    // rather than false, so that an escape seen before is kept.
    const bool escaped = function_->arguments_escape;
    const std::uint8_t effects = Visit(member->object);
    // Reading one of the arguments leaves them as they are.
    if (only_reads && IsArguments(member->object)) function_->arguments_escape = escaped;
    // Any member of this name may be the real eval, whatever its object is.
    if (member->name == "eval") NoteEval();
    // The property is visited after the flag was put back, so `a[arguments]` still counts as an
    // escape. The effects are stored here because some callers do not come through Visit.
    return member->effects = effects | Visit(member->property);
  }

  static bool IsArguments(const ASTNode* node) {
    return node->kind == ASTKind::Identifier &&
           static_cast<const ASTIdentifier*>(node)->name == "arguments";
  }

  // What is assigned to.
  std::uint8_t VisitTarget(ASTNode* target) {
    if (target->kind == ASTKind::Identifier) {
      AddUse(static_cast<ASTIdentifier*>(target), true);
    } else if (target->kind == ASTKind::MemberAccess) {
      // Writing to `arguments[0]` must change the parameter too, so this is not a mere read.
      VisitMember(static_cast<ASTMemberAccess*>(target), false);
    } else {
      Visit(target);
    }
    return target->effects | ASTNode::Assigns;
  }

  void VisitStatement(ASTNode* node) {
    switch (node->kind) {
      case ASTKind::FunctionDeclaration: {
        auto* function = static_cast<ASTFunction*>(node);
        Declare(function);
        VisitFunction(function);
        break;
      }
      case ASTKind::Block:
        VisitAll(*static_cast<ASTBlock*>(node)->statements);
        break;
      case ASTKind::VariableStatement:
        VisitDeclarations(*static_cast<ASTVariableStatement*>(node)->declarations);
        break;
      case ASTKind::IfStatement:
        VisitIf(static_cast<ASTIfStatement*>(node));
        break;
      case ASTKind::WithStatement:
        VisitWith(static_cast<ASTWithStatement*>(node));
        break;
      case ASTKind::Switch:
        VisitSwitch(static_cast<ASTSwitch*>(node));
        break;
      case ASTKind::LabeledStatement:
        VisitLabeled(static_cast<ASTLabeledStatement*>(node));
        break;
      case ASTKind::DoWhileStatement:
      case ASTKind::WhileStatement:
      case ASTKind::ForStatement:
      case ASTKind::ForInStatement:
        VisitLoop(node);
        break;
      case ASTKind::Continue:
      case ASTKind::Break:
        CheckJump(static_cast<ASTJump*>(node));
        break;
      case ASTKind::Return:
        // Only the program has no function scope.
        if (function_->scope == nullptr) throw CheckFailed{"return not in function", node};
        Visit(static_cast<ASTReturn*>(node)->expression);
        break;
      case ASTKind::Throw:
        Visit(static_cast<ASTThrow*>(node)->expression);
        break;
      case ASTKind::Try:
        VisitTry(static_cast<ASTTry*>(node));
        break;
      default:
        break;
    }
  }

  void VisitDeclarations(const ASTDeclarationList& declarations) {
    for (const ASTVariableDeclaration& declaration : declarations) {
      // The declaration belongs to the function, but the initializer is an ordinary use in the
      // innermost scope. In `catch (e) { var e = 1; }` the function gets a variable e, while the 1
      // goes to the caught one. Without an initializer there is no use, since the value stays as
      // it is.
      Declare(declaration.name);
      if (declaration.initializer) {
        AddUse(declaration.name, true);
        Visit(declaration.initializer);
      }
    }
  }

  // Without recursion for a chain of else-ifs.
  void VisitIf(ASTIfStatement* statement) {
    for (;;) {
      Visit(statement->condition);
      Visit(statement->then_statement);
      ASTNode* next = statement->else_statement;
      if (next == nullptr || next->kind != ASTKind::IfStatement) {
        Visit(next);
        return;
      }
      statement = static_cast<ASTIfStatement*>(next);
    }
  }

  void VisitSwitch(ASTSwitch* statement) {
    const bool in_switch = std::exchange(function_->in_switch, true);
    Visit(statement->discriminant);
    for (const ASTCase& clause : *statement->clauses) {
      Visit(clause.test);
      VisitAll(*clause.statements);
    }
    function_->in_switch = in_switch;
  }

  void VisitLabeled(ASTLabeledStatement* labeled) {
    Labels& labels = function_->labels;
    // The search goes through all labels around the statement, so deep nesting is paid for.
    roots_.Heap().CountWork(labels.size());
    if (Contains(labels, labeled->label)) {
      throw CheckFailed{"nested labeled statement with an already defined label", labeled};
    }
    labels.push_back(labeled->label);
    own_labels_.push_back(labeled->label);
    // Only labels directly before a loop belong to it: in `a: b: for (;;)` both do, but in `a: {
    // for (;;) ... }` the loop must not take a.
    if (!IsLoopOrLabeled(labeled->statement)) own_labels_.clear();
    Visit(labeled->statement);
    labels.pop_back();
  }

  static bool IsLoopOrLabeled(const ASTNode* node) {
    return node->kind == ASTKind::LabeledStatement || node->kind == ASTKind::DoWhileStatement ||
           node->kind == ASTKind::WhileStatement || node->kind == ASTKind::ForStatement ||
           node->kind == ASTKind::ForInStatement;
  }

  void VisitLoop(ASTNode* node) {
    Labels& loop_labels = function_->loop_labels;
    const std::size_t outer_labels = loop_labels.size();
    // The loop takes over the labels collected before it. They are cleared at once, so that a loop
    // in its body does not get them as well.
    loop_labels.insert(loop_labels.end(), own_labels_.begin(), own_labels_.end());
    own_labels_.clear();
    const bool in_loop = std::exchange(function_->in_loop, true);
    if (node->kind == ASTKind::DoWhileStatement) {
      auto* loop = static_cast<ASTDoWhileStatement*>(node);
      Visit(loop->body);
      Visit(loop->condition);
    } else if (node->kind == ASTKind::WhileStatement) {
      auto* loop = static_cast<ASTWhileStatement*>(node);
      Visit(loop->condition);
      Visit(loop->body);
    } else if (node->kind == ASTKind::ForStatement) {
      auto* loop = static_cast<ASTForStatement*>(node);
      Visit(loop->init);
      Visit(loop->condition);
      Visit(loop->update);
      Visit(loop->body);
    } else {
      auto* loop = static_cast<ASTForInStatement*>(node);
      Visit(loop->declaration);
      VisitTarget(loop->target);
      Visit(loop->object);
      Visit(loop->body);
    }
    function_->in_loop = in_loop;
    // Drops the labels this loop added and keeps those of the loops around it.
    loop_labels.resize(outer_labels);
  }

  void CheckJump(ASTJump* jump) {
    if (jump->kind == ASTKind::Continue) {
      if (!function_->in_loop) throw CheckFailed{"continue not in a loop", jump};
      // A label on something other than a loop is not enough: `for (;;) a: switch (x) { case 1:
      // continue a; }` is refused.
      if (!jump->label.empty() && !Contains(function_->loop_labels, jump->label)) {
        throw CheckFailed{"continue with label not corresponding to a loop", jump};
      }
      return;
    }
    if (!function_->in_loop && !function_->in_switch) {
      throw CheckFailed{"break not in a loop or switch", jump};
    }
    if (!jump->label.empty() && !Contains(function_->labels, jump->label)) {
      throw CheckFailed{"break with undefined label", jump};
    }
  }

  // ---- Scopes ----

  void VisitWith(ASTWithStatement* statement) {
    // The object is evaluated outside the new scope, so its names are visited before the scope
    // opens.
    Visit(statement->object);
    statement->scope = &program_.all_blocks.emplace_back();
    statement->scope->kind = JSStaticScope::With;
    OpenScope scope;
    Open(scope, statement->scope);
    Visit(statement->statement);
    // The object may have any name.
    for (Use& use : scope.uses)
      use.by_name = true;
    // Close copies the uses, so they must be marked before it. A local variable used in here is
    // later captured by Bind, which lets it be found by name.
    Close(scope);
  }

  void VisitTry(ASTTry* statement) {
    // The try block is visited before the catch scope opens and the finally block after it closes,
    // so neither sees the caught variable.
    Visit(statement->try_block);
    if (statement->catch_block) {
      statement->scope = &program_.all_blocks.emplace_back();
      statement->scope->kind = JSStaticScope::Catch;
      OpenScope scope;
      Open(scope, statement->scope);
      JSVariable* variable = AddVariable(statement->scope, statement->catch_name->name);
      statement->catch_name->variable = variable;
      Visit(statement->catch_block);
      // The text given to eval may mention the variable, though no use of it shows here.
      if (scope.has_eval) variable->captured = true;
      // The test binds as it goes: uses of the caught name get their variable and vanish from the
      // list, and the others go on outward.
      std::erase_if(scope.uses, [variable](const Use& use) {
        if (use.node->name != variable->name) return false;
        Bind(use, variable);
        return true;
      });
      Close(scope);
    }
    Visit(statement->finally_block);
  }

  void VisitFunction(ASTFunction* function) {
    // The tree, variables and open scopes keep pointers to these elements while inner functions
    // add more, so the container must not move them.
    auto* static_scope = &program_.all_functions.emplace_back();
    function->scope = static_scope;
    OpenFunction opened;
    opened.scope = static_scope;
    OpenFunction* outer = std::exchange(function_, &opened);
    Labels outer_labels = std::exchange(own_labels_, {});
    OpenScope scope;
    Open(scope, static_scope);
    for (ASTNode* parameter : *function->parameters) {
      const std::string_view name = static_cast<ASTIdentifier*>(parameter)->name;
      // A name given twice yields the same variable twice, which keeps the count and positions of
      // the parameters.
      static_scope->parameters.push_back(DeclareName(name));
    }
    VisitAll(*function->body);
    // Needs function_ to be this function still, so the outer one is restored afterwards.
    CloseFunction(function, scope);
    function_ = outer;
    own_labels_ = std::move(outer_labels);
  }

  // The order matters. `arguments` and the function's own name must be declared before uses are
  // bound, binding settles which parameters are assigned, and MapArguments relies on that. The
  // uses left over are marked before Close copies them.
  void CloseFunction(ASTFunction* function, OpenScope& scope) {
    JSFunctionScope& static_scope = *function_->scope;
    AddArguments(scope);
    const bool shadowed = function_->names.contains(function->name);
    if (function->kind == ASTKind::FunctionExpression && !function->name.empty() && !shadowed) {
      AddOwnName(function->name, scope);
    }
    std::erase_if(scope.uses, [this](const Use& use) {
      const auto found = function_->names.find(use.node->name);
      if (found == function_->names.end()) return false;
      Bind(use, found->second);
      return true;
    });
    static_scope.has_eval = scope.has_eval;
    // Text run by eval may name any of the variables, so none can stay in a register.
    if (scope.has_eval) {
      for (JSVariable* variable : static_scope.variables)
        variable->captured = true;
    }
    MapArguments(static_scope);
    for (Use& use : scope.uses) {
      // For `function f() { var x; return function() { return x; }; }` the inner function leaves x
      // unbound. It is marked here, and when f closes, x is bound and captured.
      use.in_inner_function = true;
      // eval may declare more variables.
      if (scope.has_eval) use.by_name = true;
    }
    Close(scope);
  }

  // Unlike the test in AddArguments, this counts uses from inner functions, because a function's
  // own name is visible there.
  static bool UsesName(const OpenScope& scope, std::string_view name) {
    return scope.has_eval || std::any_of(scope.uses.begin(), scope.uses.end(),
                                         [name](const Use& use) { return use.node->name == name; });
  }

  // Every function has its own `arguments`, unless a parameter or function is called so.
  void AddArguments(OpenScope& scope) {
    constexpr std::string_view name = "arguments";
    const bool used =
        scope.has_eval || std::any_of(scope.uses.begin(), scope.uses.end(), [name](const Use& use) {
          return use.node->name == name && !use.in_inner_function;
        });
    JSFunctionScope& function = *function_->scope;
    const auto known = function_->names.find(name);
    // A plain `var arguments` does not count as taken: DeclareName then returns that same
    // variable, and it starts out holding the arguments object.
    const bool taken =
        (known != function_->names.end() &&
         std::find(function.parameters.begin(), function.parameters.end(), known->second) !=
             function.parameters.end()) ||
        std::any_of(function.functions.begin(), function.functions.end(),
                    [name](const ASTFunction* inner) { return inner->name == name; });
    if (used && !taken) function.arguments = DeclareName(name);
  }

  // Declared only when something may use it, and read-only.
  void AddOwnName(std::string_view name, const OpenScope& scope) {
    if (!UsesName(scope, name)) return;
    JSVariable* variable = DeclareName(name);
    variable->read_only = true;
    function_->scope->own_name = variable;
  }

  void MapArguments(JSFunctionScope& function) {
    if (function.arguments == nullptr || function.parameters.empty()) return;
    const bool assigned =
        std::any_of(function.parameters.begin(), function.parameters.end(),
                    [](const JSVariable* parameter) { return parameter->assigned; });
    // Parameters and the arguments object must see each other's changes only if there may be any.
    // `function f(a) { return arguments[0]; }` needs no mapping, but with `a = 2` before the
    // return it does. Mapped parameters share their slots with the object, so all of them are
    // captured.
    function.maps_arguments = assigned || function_->arguments_escape || function.has_eval;
    if (!function.maps_arguments) return;
    for (JSVariable* parameter : function.parameters)
      parameter->captured = true;
  }

  // Scopes close in the reverse order of opening. After a failed check none is closed, as the
  // whole Resolver is given up.
  void Open(OpenScope& scope, JSStaticScope* static_scope) {
    static_scope->outer = scope_->scope;
    scope.scope = static_scope;
    scope.outer = std::exchange(scope_, &scope);
  }
  void Close(const OpenScope& scope) {
    constexpr std::size_t cost_of_use = 8;
    // A use is copied once for each scope it leaves, so deeply nested code costs more than its
    // length suggests.
    roots_.Heap().CountWork(cost_of_use * scope.uses.size());
    scope_ = scope.outer;
    scope_->uses.insert(scope_->uses.end(), scope.uses.begin(), scope.uses.end());
    scope_->has_eval |= scope.has_eval;
  }

  // ---- Names ----

  void AddUse(ASTIdentifier* node, bool assigns) {
    // Stays null unless a scope claims the name on the way out.
    node->variable = nullptr;
    node->by_name = false;
    scope_->uses.push_back({node, assigns});
    // The mere mention counts, even without a call, because the value may be stored and called
    // under another name.
    if (node->name == "eval" || node->name == "Function") NoteEval();
    // VisitMember takes this back for a plain read of an element.
    if (node->name == "arguments") function_->arguments_escape = true;
  }

  void NoteEval() { scope_->has_eval = true; }

  static void Bind(const Use& use, JSVariable* variable) {
    use.node->variable = variable;
    use.node->by_name = use.by_name;
    if (use.assigns) variable->assigned = true;
    // A register belongs to one running function and has no name, so uses from inner functions or
    // by name need a slot.
    if (use.in_inner_function || use.by_name) variable->captured = true;
  }

  JSVariable* AddVariable(JSStaticScope* scope, std::string_view name) {
    JSVariable* variable = &program_.all_variables.emplace_back();
    variable->name = name;
    variable->scope = scope;
    scope->variables.push_back(variable);
    return variable;
  }

  // A variable of the function that is visited.
  JSVariable* DeclareName(std::string_view name) {
    // Declaring a name again gives the variable it already has. The name goes to the function even
    // from within a with or catch block.
    JSVariable*& variable = function_->names[name];
    if (variable == nullptr) variable = AddVariable(function_->scope, name);
    return variable;
  }

  void Declare(ASTIdentifier* name) {
    if (function_->scope) {
      DeclareName(name->name);
    } else {
      // Program variables get no JSVariable; the compiler declares them by name at run time.
      program_.variables.push_back(name);
    }
  }

  void Declare(ASTFunction* function) {
    if (function_->scope) {
      function->variable = DeclareName(function->name);
      // The declaration replaces the value, which matters when a parameter has the same name:
      // `arguments[0]` must then show the function.
      function->variable->assigned = true;
      function_->scope->functions.push_back(function);
    } else {
      program_.functions.push_back(function);
    }
  }

  JSProgramScope& program_;
  JSLocalRoots& roots_;
  // Both this and scope_ point to objects on the stack of the visiting methods, so each method
  // restores them before it returns.
  OpenFunction* function_ = nullptr;
  OpenScope* scope_ = nullptr;
  Labels own_labels_;  // those right before the statement that is visited
  std::vector<ASTBinaryOperator*> spine_;
};

}  // namespace

bool JSResolve(JSCodeChunk& chunk, bool inside_function, JSProgramScope& program,
               JSSyntaxError& error, JSLocalRoots& roots) {
  try {
    Resolver(program, roots).ResolveProgram(*chunk.Program(), inside_function);
    return true;
  } catch (const CheckFailed& failure) {
    // After a failure the tree and the program scope are only partly filled, so they must not be
    // compiled. Other exceptions pass through to the caller.
    error = {std::string(failure.message), failure.node->line, failure.node->column};
    return false;
  }
}
