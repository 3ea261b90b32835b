/*
 * Turns statements into instructions by walking the syntax tree once, with Statement as the hub
 * that each nested statement comes back through. While a body is compiled, contexts_ holds what
 * surrounds it: loops, switches, labels, scopes to restore and finally blocks. JumpOut and Return
 * read that stack from the inside out to learn where to go and what to undo on the way, so every
 * push needs its pop as soon as the body ends. A jump that meets a finally block is parked there
 * as a number, and GoOn takes it up again after the block.
 */
#include <algorithm>
#include <utility>

#include "javascript/engine/compiler/function_compiler.h"

void JSFunctionCompiler::Statements(const ASTNodeList& statements) {
  for (const ASTNode* statement : statements)
    Statement(statement);
}

// Labels gather in own_labels_ while labeled statements nest, and the first statement that isn't
// one takes them all. For "a: b: while (...)" the loop gets both a and b, so "continue a" finds
// it. Other statements drop them, which keeps a loop deeper inside from answering to a label that
// isn't its own.
void JSFunctionCompiler::Statement(const ASTNode* node) {
  heap_.CheckStack(roots_);
  Temporaries temporaries(*this);
  Labels labels;
  if (node->kind != ASTKind::LabeledStatement) labels = std::exchange(own_labels_, {});
  switch (node->kind) {
    case ASTKind::EmptyStatement:
    case ASTKind::FunctionDeclaration:
      break;  // made when the function begins
    case ASTKind::Block:
      Statements(*static_cast<const ASTBlock*>(node)->statements);
      break;
    case ASTKind::VariableStatement:
      Declarations(*static_cast<const ASTVariableStatement*>(node)->declarations);
      break;
    case ASTKind::IfStatement:
      If(static_cast<const ASTIfStatement*>(node));
      break;
    case ASTKind::WithStatement:
      With(static_cast<const ASTWithStatement*>(node));
      break;
    case ASTKind::Switch:
      Switch(static_cast<const ASTSwitch*>(node));
      break;
    case ASTKind::LabeledStatement:
      Labeled(static_cast<const ASTLabeledStatement*>(node));
      break;
    case ASTKind::DoWhileStatement:
      DoWhile(static_cast<const ASTDoWhileStatement*>(node), std::move(labels));
      break;
    case ASTKind::WhileStatement:
      While(static_cast<const ASTWhileStatement*>(node), std::move(labels));
      break;
    case ASTKind::ForStatement:
      For(static_cast<const ASTForStatement*>(node), std::move(labels));
      break;
    case ASTKind::ForInStatement:
      ForIn(static_cast<const ASTForInStatement*>(node), std::move(labels));
      break;
    case ASTKind::Continue:
    case ASTKind::Break:
      JumpOut(node->kind, static_cast<const ASTJump*>(node)->label);
      break;
    case ASTKind::Return: {
      const ASTNode* expression = static_cast<const ASTReturn*>(node)->expression;
      Return(expression ? Value(expression) : none);
      break;
    }
    case ASTKind::Throw: {
      const Register value = Value(static_cast<const ASTThrow*>(node)->expression);
      At(node);
      Emit(JSOpcode::Throw, value);
      break;
    }
    case ASTKind::Try:
      Try(static_cast<const ASTTry*>(node));
      break;
    default:
      // Without a result register the value of an expression isn't wanted, only its effect.
      // Otherwise each expression statement overwrites the register, so the last one that ran
      // gives the value of the code.
      if (result_ == none) {
        Effect(node);
      } else {
        Move(result_, Value(node));
      }
  }
}

// A declaration without an initializer emits nothing, so after "x = 5; var x;" x is still 5.
void JSFunctionCompiler::Declarations(const ASTDeclarationList& declarations) {
  for (const ASTVariableDeclaration& declaration : declarations) {
    if (declaration.initializer) Initialize(declaration.name, declaration.initializer);
  }
}

// Walks an else-if chain in a loop instead of recursing, so a long chain doesn't deepen the native
// stack. Each branch that has an else after it jumps to the one shared end.
void JSFunctionCompiler::If(const ASTIfStatement* statement) {
  Label end;
  for (;;) {
    Label no;
    Condition(statement->condition, no, false);
    Statement(statement->then_statement);
    const ASTNode* next = statement->else_statement;
    if (next) JumpTo(end);
    PlaceLabel(no);
    if (next == nullptr) break;
    if (next->kind != ASTKind::IfStatement) {
      Statement(next);
      break;
    }
    statement = static_cast<const ASTIfStatement*>(next);
  }
  PlaceLabel(end);
}

void JSFunctionCompiler::With(const ASTWithStatement* statement) {
  // Keeps the scope from before the statement. The register is also noted in the context, because
  // a break or continue that leaves the body skips the RestoreScope at the end and has to emit its
  // own.
  const Register outer = Take();
  Emit(JSOpcode::SaveScope, outer);
  const Register object = Value(statement->object);
  At(statement);
  EmitLong(JSOpcode::EnterWith, object, AddLayout(*statement->scope, JSScopeLayout::With));
  scope_ = statement->scope;
  scope_->on_heap = true;
  contexts_.push_back({Context::Scope, {}, nullptr, nullptr, outer});
  Statement(statement->statement);
  contexts_.pop_back();
  scope_ = scope_->outer;
  Emit(JSOpcode::RestoreScope, outer);
}

// First all tests in source order, then all bodies in source order, so a body without a break runs
// on into the next. With "case 1, default, case 2", the value 2 fails the first test and jumps to
// the third body; the value 3 fails both, jumps to the default body and falls through into that of
// case 2.
void JSFunctionCompiler::Switch(const ASTSwitch* statement) {
  const Register value = Take();
  ValueTo(statement->discriminant, value);
  const ASTCaseList& clauses = *statement->clauses;
  std::vector<Label> starts(clauses.size());
  Label end;
  // With no default clause, a value that matches nothing goes straight to the end.
  Label* otherwise = &end;
  for (std::size_t i = 0; i < clauses.size(); ++i) {
    if (clauses[i].test == nullptr) {
      otherwise = &starts[i];
      continue;
    }
    Temporaries temporaries(*this);
    // The jump after the test is taken only when the two are equal; otherwise the next test
    // follows.
    Emit(JSOpcode::TestStrictEqual, value, Value(clauses[i].test), true);
    JumpTo(starts[i]);
  }
  JumpTo(*otherwise);
  // There is no label for continue here: a continue inside a switch belongs to a loop further out.
  contexts_.push_back({Context::Switch, {}, &end});
  for (std::size_t i = 0; i < clauses.size(); ++i) {
    PlaceLabel(starts[i]);
    Statements(*clauses[i].statements);
  }
  contexts_.pop_back();
  PlaceLabel(end);
}

void JSFunctionCompiler::Labeled(const ASTLabeledStatement* statement) {
  Label end;
  own_labels_.push_back(statement->label);
  contexts_.push_back({Context::Labeled, {statement->label}, &end});
  Statement(statement->statement);
  contexts_.pop_back();
  PlaceLabel(end);
}

// ---- Loops: the condition stands at the end, so that each turn takes one jump ----

void JSFunctionCompiler::DoWhile(const ASTDoWhileStatement* loop, Labels labels) {
  Label start;
  Label next;
  Label end;
  PlaceLabel(start);
  contexts_.push_back({Context::Loop, std::move(labels), &end, &next});
  Statement(loop->body);
  contexts_.pop_back();
  // A continue lands on the condition, not on the start of the body, so it can still end the loop.
  PlaceLabel(next);
  Condition(loop->condition, start, true);
  PlaceLabel(end);
}

void JSFunctionCompiler::While(const ASTWhileStatement* loop, Labels labels) {
  Label start;
  Label next;
  Label end;
  // Enters at the condition, so the body may run zero times.
  JumpTo(next);
  PlaceLabel(start);
  contexts_.push_back({Context::Loop, std::move(labels), &end, &next});
  Statement(loop->body);
  contexts_.pop_back();
  PlaceLabel(next);
  Condition(loop->condition, start, true);
  PlaceLabel(end);
}

void JSFunctionCompiler::For(const ASTForStatement* loop, Labels labels) {
  if (loop->init && loop->init->kind == ASTKind::VariableStatement) {
    Statement(loop->init);
  } else if (loop->init) {
    Effect(loop->init);
  }
  Label start;
  Label next;
  Label test;
  Label end;
  // The first turn goes to the test and passes over the update, which stands between the body and
  // the test. A continue goes to next instead and does run the update. Without a condition the
  // code simply falls into the body.
  if (loop->condition) JumpTo(test);
  PlaceLabel(start);
  contexts_.push_back({Context::Loop, std::move(labels), &end, &next});
  Statement(loop->body);
  contexts_.pop_back();
  PlaceLabel(next);
  if (loop->update) Effect(loop->update);
  PlaceLabel(test);
  if (loop->condition) {
    Condition(loop->condition, start, true);
  } else {
    JumpTo(start);
  }
  PlaceLabel(end);
}

void JSFunctionCompiler::ForIn(const ASTForInStatement* loop, Labels labels) {
  // An initializer in the declaration runs once, before the object is evaluated.
  if (loop->declaration) Statement(loop->declaration);
  const Register names = Take();
  const Register name = Take();
  ValueTo(loop->object, names);
  At(loop);
  // The list of names replaces the object in the same register, and NextName draws from it on each
  // turn.
  Emit(JSOpcode::ListNames, names, names);
  Label next;
  Label end;
  PlaceLabel(next);
  Emit(JSOpcode::NextName, name, names);
  // Taken when no name is left; when NextName delivers one, this jump is skipped.
  JumpTo(end);
  AssignName(loop->target, name);
  contexts_.push_back({Context::Loop, std::move(labels), &end, &next});
  Statement(loop->body);
  contexts_.pop_back();
  JumpTo(next);
  PlaceLabel(end);
}

// Runs inside the loop, so a member target is evaluated anew for each name: with i at 0, "for
// (a[i++] in o)" over three names fills a[0], a[1] and a[2].
void JSFunctionCompiler::AssignName(const ASTNode* target, Register name) {
  Temporaries temporaries(*this);
  if (target->kind == ASTKind::Identifier) {
    At(target);
    PutVariable(static_cast<const ASTIdentifier*>(target), name);
  } else if (target->kind == ASTKind::MemberAccess) {
    const Member member = EvaluateMember(static_cast<const ASTMemberAccess*>(target), 0);
    At(target);
    PutMember(member, name);
  } else {
    At(target);
    // An impossible target fails only when a name is there to be assigned; a loop over nothing
    // passes without an error.
    Emit(JSOpcode::ThrowNoReference);
  }
}

// ---- try ----

void JSFunctionCompiler::Try(const ASTTry* statement) {
  const Register scope = Take();
  Emit(JSOpcode::SaveScope, scope);
  if (statement->finally_block == nullptr) {
    TryAndCatch(statement, scope);
    return;
  }
  FinallyBlock block;
  // The finally block has one copy of code for all ways into it. This register says which way was
  // interrupted, and the next one holds the value thrown or returned.
  block.way = Take();
  block.value = Take();
  const auto begin = static_cast<std::uint32_t>(code_.instructions.size());
  contexts_.push_back({Context::Finally, {}, nullptr, nullptr, none, &block});
  TryAndCatch(statement, scope);
  // Must go before the finally block is compiled: a jump or return in that block, or one resumed
  // by GoOn, would otherwise find this same block again instead of the next one out.
  contexts_.pop_back();
  EnterFinally(block, FinallyBlock::normal);
  const auto end = static_cast<std::uint32_t>(code_.instructions.size());
  // The range covers the try block and the catch block, but not the finally block, which starts
  // after it; what is thrown there goes further out. The handler sets its way and falls into the
  // block.
  code_.handlers.push_back({begin, end, end});
  Emit(JSOpcode::GetException, block.value);
  ConstantTo(FinallyBlock::thrown, block.way);
  Finally(statement->finally_block, block, scope);
}

void JSFunctionCompiler::TryAndCatch(const ASTTry* statement, Register scope) {
  const auto begin = static_cast<std::uint32_t>(code_.instructions.size());
  Statement(statement->try_block);
  if (statement->catch_block == nullptr) return;
  Label end;
  JumpTo(end);
  const auto handler = static_cast<std::uint32_t>(code_.instructions.size());
  // The range ends where the handler begins, so an exception from the catch block doesn't come
  // back to it.
  code_.handlers.push_back({begin, handler, handler});
  Catch(statement, scope);
  PlaceLabel(end);
}

void JSFunctionCompiler::Catch(const ASTTry* statement, Register scope) {
  Temporaries temporaries(*this);
  // The exception may come from inside a with or an inner catch whose scope is still in force.
  Emit(JSOpcode::RestoreScope, scope);
  const Register thrown = Take();
  Emit(JSOpcode::GetException, thrown);
  JSVariable* variable = statement->catch_name->variable;
  scope_ = statement->scope;
  // Only a captured variable needs a scope object at run time. Otherwise the register that
  // received the exception becomes the variable itself, and there is nothing to restore
  // afterwards.
  scope_->on_heap = variable->captured;
  if (scope_->on_heap) {
    EmitLong(JSOpcode::EnterScope, 0, AddLayout(*scope_, JSScopeLayout::Catch));
    PutSlot(variable, thrown);
    contexts_.push_back({Context::Scope, {}, nullptr, nullptr, scope});
  } else {
    variable->place = thrown;
  }
  Statement(statement->catch_block);
  if (scope_->on_heap) {
    contexts_.pop_back();
    Emit(JSOpcode::RestoreScope, scope);
  }
  scope_ = scope_->outer;
}

void JSFunctionCompiler::Finally(const ASTNode* statement, FinallyBlock& block, Register scope) {
  PlaceLabel(block.start);
  Emit(JSOpcode::RestoreScope, scope);
  // Its statements don't count for the value of the code.
  const Register result = std::exchange(result_, none);
  Statement(statement);
  result_ = result;
  GoOn(block);
}

// After the finally block: the way that was interrupted by it.
void JSFunctionCompiler::GoOn(const FinallyBlock& block) {
  const auto on_way = [&](int way, Label& otherwise) {
    Emit(JSOpcode::TestStrictEqualNumber, block.way, Constant(way), false);
    JumpTo(otherwise);
  };
  Label not_thrown;
  on_way(FinallyBlock::thrown, not_thrown);
  Emit(JSOpcode::Throw, block.value);
  PlaceLabel(not_thrown);
  if (block.returns) {
    Label not_returned;
    on_way(FinallyBlock::returned, not_returned);
    Return(block.value);
    PlaceLabel(not_returned);
  }
  for (std::size_t i = 0; i < block.jumps.size(); ++i) {
    Label other;
    // The numbers follow the order in which JumpOut recorded the jumps: the first has first_jump +
    // 0, the second first_jump + 1. The resumed jump may stop again at a finally block further
    // out.
    on_way(FinallyBlock::first_jump + static_cast<int>(i), other);
    JumpOut(block.jumps[i].kind, block.jumps[i].label);
    PlaceLabel(other);
  }
}

void JSFunctionCompiler::EnterFinally(FinallyBlock& block, int way) {
  ConstantTo(way, block.way);
  JumpTo(block.start);
}

void JSFunctionCompiler::JumpOut(ASTKind kind, std::string_view label) {
  // The search takes time in proportion to the nesting, so it is counted as work.
  heap_.CountWork(contexts_.size());
  Register scope = none;  // the outermost that has to be restored on the way
  for (auto context = contexts_.rbegin(); context != contexts_.rend(); ++context) {
    if (context->kind == Context::Scope) {
      // Overwritten by each scope passed on the way out, so that after leaving two nested with
      // statements a single restore brings back the scope from before the outer one.
      scope = context->scope;
      continue;
    }
    if (context->kind == Context::Finally) {
      FinallyBlock& block = *context->block;
      block.jumps.push_back({kind, label});
      // No scope is restored here, since Finally does that first thing.
      EnterFinally(block, FinallyBlock::first_jump + static_cast<int>(block.jumps.size()) - 1);
      return;
    }
    const bool named =
        std::find(context->labels.begin(), context->labels.end(), label) != context->labels.end();
    const bool is_loop = context->kind == Context::Loop;
    // A continue needs a loop, the nearest or the one with its label. A break without a label
    // takes the nearest loop or switch and ignores labeled statements; with a label it takes
    // whatever carries that label.
    const bool found = kind == ASTKind::Continue
                           ? is_loop && (label.empty() || named)
                           : (label.empty() ? context->kind != Context::Labeled : named);
    if (!found) continue;
    if (scope != none) Emit(JSOpcode::RestoreScope, scope);
    JumpTo(kind == ASTKind::Continue ? *context->next : *context->end);
    return;
  }
}

// Leaves the function at once, unless a finally block stands in between; then the nearest one runs
// first and GoOn calls this again for those further out.
void JSFunctionCompiler::Return(Register value) {
  const auto context =
      std::find_if(contexts_.rbegin(), contexts_.rend(),
                   [](const Context& candidate) { return candidate.kind == Context::Finally; });
  if (context == contexts_.rend()) {
    if (value == none) {
      Emit(JSOpcode::ReturnUndefined);
    } else {
      Emit(JSOpcode::Return, value);
    }
    return;
  }
  FinallyBlock& block = *context->block;
  if (value == none) {
    ConstantTo(JSValue(), block.value);
  } else {
    // Copied before the finally block runs, so with x at 1, "try { return x; } finally { x = 2; }"
    // still returns 1.
    Move(block.value, value);
  }
  block.returns = true;
  EnterFinally(block, FinallyBlock::returned);
}
