/*
 * Compiles expressions into register code. ValueTo picks the routine for a kind of node and has
 * the result written into a given register; Value lets a variable's own register stand for the
 * result where it can, Effect drops the result, and Condition turns a test straight into jumps.
 * Members are evaluated into a Member first, then read or written by GetMember and PutMember;
 * variables go through GetVariable and PutVariable. The routines share the registers, the
 * constants and the current source position, so the order in which registers are taken and At is
 * called matters.
 */
#include <cmath>

#include "javascript/engine/compiler/function_compiler.h"

namespace {

// Does ValueTo write its target once, after everything else that could fail or look at it?
bool WritesOnce(const ASTNode* node) {
  switch (node->kind) {
    // With these, an assignment must not use the variable's own register as the target. a = [a]
    // would put the new array into a before its element is read, and a = b && a would lose the old
    // a to b. A conditional or a comma may end in such a literal.
    case ASTKind::Conditional:
    case ASTKind::ArrayLit:
    case ASTKind::ObjectLit:
      return false;
    case ASTKind::BinaryOperator: {
      const JSOperator op = static_cast<const ASTBinaryOperator*>(node)->op;
      return op != JSOperator::And && op != JSOperator::Or && op != JSOperator::Comma;
    }
    default:
      return true;
  }
}

// Relies on the order of JSOperator: whatever stands from Product to BitwiseXor must be arithmetic
// and have its place in ArithmeticOpcode.
bool IsArithmetic(JSOperator op) {
  return op >= JSOperator::Product && op <= JSOperator::BitwiseXor;
}

// These may skip their right side or drop their left, so they can't be one instruction on two
// finished values.
bool IsLogical(JSOperator op) {
  return op == JSOperator::And || op == JSOperator::Or || op == JSOperator::Comma;
}

JSOpcode ArithmeticOpcode(JSOperator op) {
  // In the order of JSOperator from Product on: Product gives index 0 and so Multiply, the
  // operator three places later Add. A new operator in that range needs its opcode at the same
  // place here.
  constexpr JSOpcode opcodes[] = {
      JSOpcode::Multiply, JSOpcode::Divide, JSOpcode::Modulo, JSOpcode::Add,
      JSOpcode::Subtract, JSOpcode::LShift, JSOpcode::RShift, JSOpcode::ZeroFillRShift,
      JSOpcode::BitAnd,   JSOpcode::BitOr,  JSOpcode::BitXor,
  };
  return opcodes[static_cast<int>(op) - static_cast<int>(JSOperator::Product)];
}

// The same operation with a number at its right.
JSOpcode WithNumber(JSOpcode op) {
  // The opcodes that take a number must stand in the same order as the plain ones, so that the
  // distance from Add to AddNumber fits them all.
  constexpr int distance = static_cast<int>(JSOpcode::AddNumber) - static_cast<int>(JSOpcode::Add);
  return static_cast<JSOpcode>(static_cast<int>(op) + distance);
}

// Points into the node, so the result lives no longer than the tree. A minus sign before the
// literal makes the node a unary operator, which gives null too.
const double* AsNumber(const ASTNode* node) {
  return node->kind == ASTKind::NumberLit ? &static_cast<const ASTNumberLit*>(node)->value
                                          : nullptr;
}

}  // namespace

// The result may be a variable's own register: callers must not write to it, and code that runs
// before it is used may change it, which is what ValueBefore is for. Otherwise it is a new
// register that stays taken until the caller's Temporaries end.
JSFunctionCompiler::Register JSFunctionCompiler::Value(const ASTNode* node) {
  if (node->kind == ASTKind::Identifier) {
    const Register variable = RegisterOf(static_cast<const ASTIdentifier*>(node));
    if (variable != none) return variable;
  }
  const Register target = Take();
  ValueTo(node, target);
  return target;
}

JSFunctionCompiler::Register JSFunctionCompiler::ValueBefore(const ASTNode* node,
                                                             std::uint8_t later_effects) {
  // In a + (a = 2) with a = 1, the left side must stay 1 while the right side runs, so a is copied
  // into a register of its own. When nothing assigns later, the copy is spared.
  const Register value = Value(node);
  if (node->kind != ASTKind::Identifier || !(later_effects & ASTNode::Assigns)) return value;
  const Register copy = Take();
  Move(copy, value);
  return copy;
}

// The target must be taken before the call, since registers taken in here are given back at the
// end.
void JSFunctionCompiler::ValueTo(const ASTNode* node, Register target) {
  // Nested expressions recurse through here, so this is where too deep a nesting is stopped before
  // it uses up the native stack.
  heap_.CheckStack(roots_);
  Temporaries temporaries(*this);
  switch (node->kind) {
    case ASTKind::This:
      Emit(JSOpcode::LoadThis, target);
      break;
    case ASTKind::Identifier:
      GetVariable(static_cast<const ASTIdentifier*>(node), target);
      break;
    case ASTKind::NumberLit:
      ConstantTo(static_cast<const ASTNumberLit*>(node)->value, target);
      break;
    case ASTKind::StringLit:
      StringTo(static_cast<const ASTStringLit*>(node)->value, target);
      break;
    case ASTKind::BoolLit:
      ConstantTo(static_cast<const ASTBoolLit*>(node)->value, target);
      break;
    case ASTKind::NullLit:
      ConstantTo(JSValue::Null(), target);
      break;
    case ASTKind::RegexLit:
      RegExpTo(static_cast<const ASTRegexLit*>(node), target);
      break;
    case ASTKind::ArrayLit:
      ArrayTo(static_cast<const ASTArrayLit*>(node), target);
      break;
    case ASTKind::ObjectLit:
      ObjectTo(static_cast<const ASTObjectLit*>(node), target);
      break;
    case ASTKind::MemberAccess:
      MemberTo(static_cast<const ASTMemberAccess*>(node), target);
      break;
    case ASTKind::Call:
      CallTo(static_cast<const ASTCall*>(node), target);
      break;
    case ASTKind::New:
      NewTo(static_cast<const ASTNew*>(node), target);
      break;
    case ASTKind::Conditional: {
      const auto* choice = static_cast<const ASTConditional*>(node);
      Label no;
      Label end;
      // Jumps to the other part when the condition is false. Both parts write the same target, so
      // the value is there whichever way was taken.
      Condition(choice->condition, no, false);
      ValueTo(choice->then_part, target);
      JumpTo(end);
      PlaceLabel(no);
      ValueTo(choice->else_part, target);
      PlaceLabel(end);
      break;
    }
    case ASTKind::UnaryOperator:
      UnaryTo(static_cast<const ASTUnaryOperator*>(node), target);
      break;
    case ASTKind::IncrementDecrement:
      StepTo(static_cast<const ASTIncrementDecrement*>(node), target);
      break;
    case ASTKind::BinaryOperator:
      BinaryTo(static_cast<const ASTBinaryOperator*>(node), target);
      break;
    case ASTKind::Assign:
      AssignTo(static_cast<const ASTAssign*>(node), target);
      break;
    case ASTKind::FunctionExpression:
      FunctionTo(static_cast<const ASTFunction*>(node), target);
      break;
    default:
      break;
  }
}

// Evaluates an expression whose value nobody needs.
void JSFunctionCompiler::Effect(const ASTNode* node) {
  Temporaries temporaries(*this);
  if (node->kind == ASTKind::IncrementDecrement) {
    // Without its old value, i++ is ++i.
    ASTIncrementDecrement step = *static_cast<const ASTIncrementDecrement*>(node);
    step.prefix = true;
    StepTo(&step, none);
  } else if (node->kind == ASTKind::Assign) {
    AssignTo(static_cast<const ASTAssign*>(node), none);
  } else {
    // Still evaluated, as a call or the reading of an undeclared name can do something or fail. A
    // variable in a register gives no code.
    Value(node);
  }
}

// ---- Literals ----

void JSFunctionCompiler::ConstantTo(JSValue value, Register target) {
  // The long form leaves more room for the index than an ordinary operand, which must not go
  // beyond most_operands.
  EmitLong(JSOpcode::LoadConstant, target, Constant(value));
}

void JSFunctionCompiler::Move(Register target, Register source) {
  // a = a asks for a move onto the same register, which needs no code.
  if (target != source) Emit(JSOpcode::Move, target, source);
}

void JSFunctionCompiler::StringTo(std::string_view text, Register target) {
  ConstantTo(heap_.Name(text).String(), target);
}

void JSFunctionCompiler::ArrayTo(const ASTArrayLit* literal, Register target) {
  // The array stands in the target from the start and grows there, so no element may need the
  // target's old value.
  Emit(JSOpcode::NewArray, target);
  for (const ASTNode* element : *literal->elements) {
    // Opened anew for each element, so a long literal needs no more registers than its most
    // demanding element.
    Temporaries temporaries(*this);
    Register value = none;
    if (element) {
      value = Value(element);
    } else {
      // A gap still appends something: in [1,,3] the hole keeps 3 at index 2.
      ConstantTo(JSValue::Hole(), value = Take());
    }
    Emit(JSOpcode::AppendElement, target, value);
  }
}

void JSFunctionCompiler::ObjectTo(const ASTObjectLit* literal, Register target) {
  Emit(JSOpcode::NewObject, target);
  for (const JSPropertyInit& property : *literal->properties) {
    Temporaries temporaries(*this);
    const Register value = Value(property.value);
    // Written in the order of the source, so of two values for the same name the later one stays.
    PutMember({target, none, property.name}, value);
  }
}

void JSFunctionCompiler::RegExpTo(const ASTRegexLit* literal, Register target) {
  const JSRegExpFlags flags = {(literal->flags & ASTRegexLit::Global) != 0,
                               (literal->flags & ASTRegexLit::IgnoreCase) != 0,
                               (literal->flags & ASTRegexLit::Multiline) != 0};
  // Each literal gets an entry of its own, even for a pattern seen before. The instruction names
  // the entry by its index, which is the new size less one.
  code_.regexps.push_back({heap_.MakeString(literal->pattern), flags});
  At(literal);
  EmitLong(JSOpcode::NewRegExp, target, static_cast<std::int64_t>(code_.regexps.size()) - 1);
}

void JSFunctionCompiler::FunctionTo(const ASTFunction* function, Register target) {
  // A compiler of its own gives the inner function its own registers and code. Only the finished
  // code is kept here, and the instruction refers to it by its index.
  JSFunctionCompiler inner(chunk_, roots_);
  code_.functions.push_back(inner.CompileFunction(*function));
  EmitLong(JSOpcode::NewFunction, target, static_cast<std::int64_t>(code_.functions.size()) - 1);
}

// ---- Members and calls ----

JSFunctionCompiler::Member JSFunctionCompiler::EvaluateMember(const ASTMemberAccess* member,
                                                              std::uint8_t later_effects) {
  // later_effects are those of what the caller evaluates between this and its last use of the
  // member; object and key are copied if that could assign to them. With a fixed name there is no
  // key to evaluate, and key stays none.
  if (member->property == nullptr) {
    return {ValueBefore(member->object, later_effects), none, member->name};
  }
  const std::uint8_t key_effects = member->property->effects;
  // The key is evaluated after the object, so its effects count as well: o[o = k] must look in the
  // old o.
  const Register object = ValueBefore(member->object, later_effects | key_effects);
  if (key_effects) {
    // The object is checked before the key runs, so that a failure comes ahead of anything the key
    // does. A key without effects can't show the order, and the instruction is spared.
    At(member);
    Emit(JSOpcode::RequireObject, object);
  }
  return {object, ValueBefore(member->property, later_effects), {}};
}

void JSFunctionCompiler::GetMember(const Member& member, Register target) {
  if (member.key != none) {
    Emit(JSOpcode::GetElement, target, member.object, member.key);
    return;
  }
  // Negative when the name has no index that the short instruction can take. The name is then
  // loaded as a string and used like a computed key.
  const int property = Property(member.name);
  if (property >= 0) {
    const JSOpcode op = member.name == "length" ? JSOpcode::GetLength : JSOpcode::GetField;
    Emit(op, target, member.object, property);
    return;
  }
  const Register key = Take();
  StringTo(member.name, key);
  Emit(JSOpcode::GetElement, target, member.object, key);
}

void JSFunctionCompiler::PutMember(const Member& member, Register value) {
  if (member.key != none) {
    Emit(JSOpcode::PutElement, member.object, member.key, value);
    return;
  }
  const int property = Property(member.name);
  if (property >= 0) {
    // Mind the order of the operands: here the value comes before the index, in PutElement it
    // comes last.
    Emit(JSOpcode::PutField, member.object, value, property);
    return;
  }
  const Register key = Take();
  StringTo(member.name, key);
  Emit(JSOpcode::PutElement, member.object, key, value);
}

void JSFunctionCompiler::MemberTo(const ASTMemberAccess* access, Register target) {
  const Member member = EvaluateMember(access, ASTNode::None);
  // Set only now, because evaluating the object and the key moves the position; an error in the
  // access itself belongs here.
  At(access);
  GetMember(member, target);
}

int JSFunctionCompiler::Arguments(const ASTNodeList* arguments) {
  if (arguments == nullptr) return 0;
  // Each argument takes the next register and gives back its own temporaries, so the arguments end
  // up side by side, right above what the caller took.
  for (const ASTNode* argument : *arguments)
    ValueTo(argument, Take());
  return static_cast<int>(arguments->size());
}

void JSFunctionCompiler::CallTo(const ASTCall* call, Register target) {
  // A call needs its registers in a row: the function, the object it is called on, then the
  // arguments. For f(a, b) with the function in 5, 6 is for the object, 7 and 8 hold a and b, and
  // the count is 2.
  const Register function = Take(2);
  JSOpcode op = JSOpcode::CallMethod;
  const ASTNode* callee = call->callee;
  if (callee->kind == ASTKind::MemberAccess) {
    // Given back before the arguments are compiled. A register still taken here would push them
    // away from the function and its object.
    Temporaries temporaries(*this);
    const auto* access = static_cast<const ASTMemberAccess*>(callee);
    const Member member = EvaluateMember(access, ASTNode::None);
    const int property = member.key == none ? Property(member.name) : -1;
    At(access);
    if (property >= 0) {
      // The method is fetched before the arguments run, so o.f(o = null) still calls the f of the
      // old o.
      Emit(JSOpcode::GetMethod, function, member.object, property);
    } else {
      Register key = member.key;
      if (key == none) StringTo(member.name, key = Take());
      Emit(JSOpcode::GetMethodElement, function, member.object, key);
    }
  } else if (callee->kind == ASTKind::Identifier &&
             static_cast<const ASTIdentifier*>(callee)->by_name) {
    At(callee);
    // The lookup also settles what the function is called on, so op stays CallMethod.
    EmitLong(JSOpcode::GetCalleeByName, function,
             NameConstant(static_cast<const ASTIdentifier*>(callee)->name));
  } else {
    ValueTo(callee, function);
    op = JSOpcode::Call;
  }
  const int count = Arguments(call->arguments);
  // The arguments have moved the position, so it is set again for errors of the call itself.
  At(call);
  Emit(op, function, count, target);
}

void JSFunctionCompiler::NewTo(const ASTNew* creation, Register target) {
  // Nothing is put into the second register, but with it the arguments stand where they do for a
  // call.
  const Register function = Take(2);
  ValueTo(creation->constructor, function);
  const int count = Arguments(creation->arguments);
  At(creation);
  Emit(JSOpcode::New, function, count, target);
}

// ---- Operators ----

void JSFunctionCompiler::UnaryTo(const ASTUnaryOperator* node, Register target) {
  JSOpcode op = JSOpcode::Not;
  switch (node->op) {
    // delete and typeof get the operand's node instead of its value, as they treat names and
    // members in their own ways.
    case JSOperator::Delete:
      DeleteTo(node->operand, target);
      return;
    case JSOperator::TypeOf:
      TypeOfTo(node->operand, target);
      return;
    case JSOperator::Void:
      Effect(node->operand);
      ConstantTo(JSValue(), target);
      return;
    case JSOperator::UnaryMinus:
      // A negated literal becomes a constant at once: -5 needs no instruction at run time.
      if (const double* number = AsNumber(node->operand)) {
        ConstantTo(-*number, target);
        return;
      }
      op = JSOpcode::Negate;
      break;
    case JSOperator::UnaryPlus:
      op = JSOpcode::ToNumber;
      break;
    case JSOperator::BitwiseNot:
      op = JSOpcode::BitNot;
      break;
    default:
      break;
  }
  const Register operand = Value(node->operand);
  At(node);
  Emit(op, target, operand);
}

void JSFunctionCompiler::DeleteTo(const ASTNode* operand, Register target) {
  if (operand->kind == ASTKind::MemberAccess) {
    const auto* access = static_cast<const ASTMemberAccess*>(operand);
    Member member = EvaluateMember(access, ASTNode::None);
    // DeleteElement takes its key from a register, so a fixed name is loaded as a string.
    if (member.key == none) StringTo(member.name, member.key = Take());
    At(access);
    Emit(JSOpcode::DeleteElement, target, member.object, member.key);
    return;
  }
  if (operand->kind == ASTKind::Identifier) {
    const auto* name = static_cast<const ASTIdentifier*>(operand);
    // Only a name that is looked up at run time can be deleted. For a variable the compiler has
    // found, the answer is false without a look.
    if (name->variable == nullptr || name->by_name) {
      At(name);
      EmitLong(JSOpcode::DeleteByName, target, NameConstant(name->name));
    } else {
      ConstantTo(false, target);
    }
    return;
  }
  // delete f() calls f and then answers true.
  Effect(operand);
  ConstantTo(true, target);
}

void JSFunctionCompiler::TypeOfTo(const ASTNode* operand, Register target) {
  Register value = none;
  if (operand->kind == ASTKind::Identifier) {
    const auto* name = static_cast<const ASTIdentifier*>(operand);
    value = RegisterOf(name);
    // typeof may ask for a name that doesn't exist and gets "undefined", where a plain read would
    // throw; hence a reading of its own.
    if (value == none) GetVariable(name, value = Take(), Reading::Type);
  } else {
    value = Value(operand);
  }
  Emit(JSOpcode::TypeOf, target, value);
}

// A chain like a + b + c leans to the left: it is compiled from its leftmost part on, so its
// length doesn't matter.
void JSFunctionCompiler::BinaryTo(const ASTBinaryOperator* node, Register target) {
  if (IsLogical(node->op)) {
    LogicalTo(node, target);
    return;
  }
  // For a + b - c the chain holds the minus first and the plus last, and is worked off from the
  // back: a + b goes into so_far, then so_far - c into target.
  std::vector<const ASTBinaryOperator*> chain = {node};
  for (const ASTNode* left = node->left; left->kind == ASTKind::BinaryOperator;) {
    const auto* next = static_cast<const ASTBinaryOperator*>(left);
    // A logical part isn't taken apart here; it becomes the leftmost operand and is compiled by
    // ValueBefore.
    if (IsLogical(next->op)) break;
    chain.push_back(next);
    left = next->left;
  }
  // Only this operand may be a variable's register that its right side could change. Later left
  // sides stand in so_far, which scripts can't reach.
  Register left = ValueBefore(chain.back()->left, chain.back()->right->effects);
  const Register so_far = chain.size() > 1 ? Take() : none;
  while (!chain.empty()) {
    const ASTBinaryOperator* part = chain.back();
    chain.pop_back();
    Temporaries temporaries(*this);
    // Only the last part writes the target, so x = a + b + x still reads the old x.
    OperatorTo(part, left, chain.empty() ? target : so_far);
    left = so_far;
  }
}

void JSFunctionCompiler::OperatorTo(const ASTBinaryOperator* node, Register left, Register target) {
  if (IsArithmetic(node->op)) {
    Arithmetic(node, node->op, left, node->right, target);
    return;
  }
  const Register right = Value(node->right);
  At(node);
  switch (node->op) {
    case JSOperator::LessThan:
      Emit(JSOpcode::Less, target, left, right);
      break;
    case JSOperator::GreaterThan:
      Emit(JSOpcode::Greater, target, left, right);
      break;
    case JSOperator::LessThanOrEqual:
      Emit(JSOpcode::LessEqual, target, left, right);
      break;
    case JSOperator::GreaterThanOrEqual:
      Emit(JSOpcode::GreaterEqual, target, left, right);
      break;
    case JSOperator::Equals:
      Emit(JSOpcode::Equal, target, left, right);
      break;
    case JSOperator::StrictEquals:
      Emit(JSOpcode::StrictEqual, target, left, right);
      break;
    case JSOperator::DoesNotEqual:
      Emit(JSOpcode::Equal, target, left, right);
      // Unequal is equal, turned round in place. Left and right have been read by then, so target
      // may be one of them.
      Emit(JSOpcode::Not, target, target);
      break;
    case JSOperator::StrictDoesNotEqual:
      Emit(JSOpcode::StrictEqual, target, left, right);
      Emit(JSOpcode::Not, target, target);
      break;
    case JSOperator::In:
      Emit(JSOpcode::In, target, left, right);
      break;
    default:
      Emit(JSOpcode::InstanceOf, target, left, right);
      break;
  }
}

void JSFunctionCompiler::Arithmetic(const ASTNode* place, JSOperator op, Register left,
                                    const ASTNode* right, Register target) {
  const JSOpcode opcode = ArithmeticOpcode(op);
  const double* number = AsNumber(right);
  const int constant = number ? Constant(*number) : 0;
  // The instruction holds the index of the constant, which has to fit an operand. Beyond
  // most_operands, the literal is loaded into a register like any other value.
  if (number && constant <= most_operands) {
    At(place);
    Emit(WithNumber(opcode), target, left, constant);
    return;
  }
  const Register operand = Value(right);
  At(place);
  Emit(opcode, target, left, operand);
}

void JSFunctionCompiler::LogicalTo(const ASTBinaryOperator* node, Register target) {
  if (node->op == JSOperator::Comma) {
    Effect(node->left);
    ValueTo(node->right, target);
    return;
  }
  Label end;
  // The left value itself is the result when it decides: 0 && f() leaves 0 in target and jumps
  // over the call. Otherwise the right side overwrites it.
  ValueTo(node->left, target);
  JumpTo(end, node->op == JSOperator::And ? JSOpcode::JumpIfFalse : JSOpcode::JumpIfTrue, target);
  ValueTo(node->right, target);
  PlaceLabel(end);
}

// ---- Conditions ----

void JSFunctionCompiler::Condition(const ASTNode* node, Label& label, bool when) {
  heap_.CheckStack(roots_);
  Temporaries temporaries(*this);
  if (node->kind == ASTKind::UnaryOperator) {
    const auto* unary = static_cast<const ASTUnaryOperator*>(node);
    if (unary->op == JSOperator::Not) {
      Condition(unary->operand, label, !when);
      return;
    }
  }
  if (node->kind == ASTKind::BoolLit) {
    // Decided now: true with when = false gives no code, and with when = true a plain jump.
    if (static_cast<const ASTBoolLit*>(node)->value == when) JumpTo(label);
    return;
  }
  if (node->kind == ASTKind::BinaryOperator) {
    const auto* binary = static_cast<const ASTBinaryOperator*>(node);
    if (binary->op == JSOperator::And || binary->op == JSOperator::Or) {
      // When one part can decide for both, it does so.
      const bool deciding = binary->op == JSOperator::Or;
      // For a || b with when = true, each part may jump to the label by itself. With when = false,
      // a true left part settles the matter the other way, so it skips the right part by way of
      // other, and only the right part can still jump to the label.
      if (deciding == when) {
        Condition(binary->left, label, when);
        Condition(binary->right, label, when);
      } else {
        Label other;
        Condition(binary->left, other, deciding);
        Condition(binary->right, label, when);
        PlaceLabel(other);
      }
      return;
    }
    // Relies on the order of JSOperator: what lies in this range without a case of its own in
    // Comparison is taken for !==.
    if (binary->op >= JSOperator::LessThan && binary->op <= JSOperator::StrictDoesNotEqual) {
      Comparison(binary, label, when);
      return;
    }
  }
  const Register value = Value(node);
  JumpTo(label, when ? JSOpcode::JumpIfTrue : JSOpcode::JumpIfFalse, value);
}

// Emits a test and right behind it the jump it governs, so nothing may come between the two. The
// test is told when instead of being reversed, because with NaN !(a < b) is true but a >= b is
// false.
void JSFunctionCompiler::Comparison(const ASTBinaryOperator* node, Label& label, bool when) {
  const Register left = ValueBefore(node->left, node->right->effects);
  if (const double* number = AsNumber(node->right)) {
    const int constant = Constant(*number);
    // Jump stands for "no test with a number": == and != keep it and go on to the general tests
    // below.
    JSOpcode op = JSOpcode::Jump;
    switch (node->op) {
      case JSOperator::LessThan:
        op = JSOpcode::TestLessNumber;
        break;
      case JSOperator::LessThanOrEqual:
        op = JSOpcode::TestLessEqualNumber;
        break;
      case JSOperator::GreaterThan:
        op = JSOpcode::TestGreaterNumber;
        break;
      case JSOperator::GreaterThanOrEqual:
        op = JSOpcode::TestGreaterEqualNumber;
        break;
      case JSOperator::StrictDoesNotEqual:
        // To jump when x !== 5 is true is to jump when x === 5 is false.
        when = !when;
        [[fallthrough]];
      case JSOperator::StrictEquals:
        op = JSOpcode::TestStrictEqualNumber;
        break;
      default:
        break;
    }
    if (op != JSOpcode::Jump && constant <= most_operands) {
      At(node);
      Emit(op, left, constant, when);
      JumpTo(label);
      return;
    }
    // The short form wasn't used after all, so the flip is undone; the switch below makes its own.
    if (node->op == JSOperator::StrictDoesNotEqual) when = !when;
  }
  const Register right = Value(node->right);
  At(node);
  switch (node->op) {
    case JSOperator::LessThan:
      Emit(JSOpcode::TestLess, left, right, when);
      break;
    case JSOperator::GreaterThan:
      Emit(JSOpcode::TestGreater, left, right, when);
      break;
    case JSOperator::LessThanOrEqual:
      Emit(JSOpcode::TestLessEqual, left, right, when);
      break;
    case JSOperator::GreaterThanOrEqual:
      Emit(JSOpcode::TestGreaterEqual, left, right, when);
      break;
    case JSOperator::Equals:
      Emit(JSOpcode::TestEqual, left, right, when);
      break;
    case JSOperator::DoesNotEqual:
      Emit(JSOpcode::TestEqual, left, right, !when);
      break;
    case JSOperator::StrictEquals:
      Emit(JSOpcode::TestStrictEqual, left, right, when);
      break;
    default:
      Emit(JSOpcode::TestStrictEqual, left, right, !when);
      break;
  }
  JumpTo(label);
}

// ---- Assignments: a target of `none` drops the value ----

void JSFunctionCompiler::AssignTo(const ASTAssign* node, Register target) {
  if (node->target->kind == ASTKind::Identifier) {
    const auto* name = static_cast<const ASTIdentifier*>(node->target);
    Register value = RegisterOf(name);
    if (node->op == JSOperator::None) {
      if (value != none) {
        Initialize(name, node->value);
      } else {
        // Read-only variables come here too: PutVariable drops the value, but the assignment still
        // yields it.
        value = Value(node->value);
        At(node);
        PutVariable(name, value);
      }
    } else {
      const Register variable = value;
      Register old = variable;
      if (variable == none) {
        At(node);
        value = TakeToChange(name);
        GetVariable(name, old = Take(), Reading::ToChange);
      } else if (node->value->effects & ASTNode::Assigns) {
        // In a += (a = 3) with a = 1, the old 1 must be kept from the right side: the result is 1
        // + 3 = 4.
        Move(old = Take(), variable);
      }
      Arithmetic(node, node->op, old, node->value, value);
      if (variable == none) PutChanged(name, value);
    }
    if (target != none) Move(target, value);
    return;
  }
  if (node->target->kind != ASTKind::MemberAccess) {
    Value(node->value);
    At(node);
    // An error at run time only: the script runs up to here, and the right side has been
    // evaluated.
    Emit(JSOpcode::ThrowNoReference);
    return;
  }
  const auto* access = static_cast<const ASTMemberAccess*>(node->target);
  if (node->op == JSOperator::None) {
    // What is assigned comes first, as for variables.
    const Register value = ValueBefore(node->value, access->effects);
    const Member member = EvaluateMember(access, ASTNode::None);
    At(node);
    PutMember(member, value);
    if (target != none) Move(target, value);
    return;
  }
  // Object and key are evaluated once, for the read and the write alike. They are kept from the
  // right side, so o.n += (o = p).n reads and writes n of the old o.
  const Member member = EvaluateMember(access, node->value->effects);
  const Register value = Take();
  At(access);
  GetMember(member, value);
  Arithmetic(node, node->op, value, node->value, value);
  At(node);
  PutMember(member, value);
  if (target != none) Move(target, value);
}

void JSFunctionCompiler::StepTo(const ASTIncrementDecrement* node, Register target) {
  const JSOpcode op = node->step > 0 ? JSOpcode::Increment : JSOpcode::Decrement;
  // The old number needs a register to go to, so a target of none is allowed only with prefix set;
  // Effect sees to that.
  const bool keeps_old = !node->prefix;
  // Puts the old number where it is wanted and the new one into a register.
  const auto step = [&](Register old, Register value) {
    At(node);
    if (keeps_old) {
      // i++ on the text "5" yields the number 5, so the old value is converted first and the step
      // starts from the number.
      Emit(JSOpcode::ToNumber, target, old);
      old = target;
    }
    Emit(op, value, old);
  };
  if (node->operand->kind == ASTKind::Identifier) {
    const auto* name = static_cast<const ASTIdentifier*>(node->operand);
    Register value = RegisterOf(name);
    if (value != none) {
      // i = i++ leaves i as it was.
      if (keeps_old && target == value) {
        // The conversion remains: a text "5" still becomes the number 5.
        Emit(JSOpcode::ToNumber, target, value);
        return;
      }
      step(value, value);
    } else {
      At(node);
      value = TakeToChange(name);
      GetVariable(name, value, Reading::ToChange);
      step(value, value);
      PutChanged(name, value);
    }
    if (node->prefix && target != none) Move(target, value);
    return;
  }
  if (node->operand->kind != ASTKind::MemberAccess) {
    At(node);
    Emit(JSOpcode::ThrowNoReference);
    return;
  }
  const auto* access = static_cast<const ASTMemberAccess*>(node->operand);
  const Member member = EvaluateMember(access, ASTNode::None);
  const Register value = Take();
  At(access);
  GetMember(member, value);
  step(value, value);
  PutMember(member, value);
  if (node->prefix && target != none) Move(target, value);
}

// ---- Variables ----

JSFunctionCompiler::Register JSFunctionCompiler::RegisterOf(const ASTIdentifier* name) {
  // Callers may read and write the register directly. A read-only variable is therefore left out
  // although it has one: writes to it then go through PutVariable, which drops them.
  const JSVariable* variable = name->variable;
  const bool in_register = variable && !variable->captured && !name->by_name;
  return in_register && !variable->read_only ? variable->place : none;
}

// How many scopes to step out at run time.
int JSFunctionCompiler::Depth(const JSStaticScope* wanted) const {
  // The wanted scope must be scope_ itself or one around it, or the walk runs off the end. Scopes
  // that aren't on the heap are passed without counting: from a heap scope through a plain one to
  // the wanted scope is one step.
  int depth = 0;
  for (const JSStaticScope* scope = scope_; scope != wanted; scope = scope->outer) {
    if (scope->on_heap) ++depth;
  }
  return depth;
}

void JSFunctionCompiler::GetVariable(const ASTIdentifier* name, Register target, Reading reading) {
  const JSVariable* variable = name->variable;
  if (variable && !name->by_name) {
    if (variable->captured) {
      Emit(JSOpcode::GetScoped, target, Depth(variable->scope), variable->place);
    } else {
      Move(target, variable->place);
    }
    return;
  }
  // For a change, the caller has already set the position of the whole assignment or step.
  if (reading != Reading::ToChange) At(name);
  const auto choose = [reading](JSOpcode value, JSOpcode type, JSOpcode to_change) {
    return reading == Reading::Value ? value : reading == Reading::Type ? type : to_change;
  };
  // by_name rules out direct access to a global, even for a name that has an index.
  const int property = name->by_name ? -1 : Property(name->name);
  if (property >= 0) {
    EmitLong(choose(JSOpcode::GetGlobal, JSOpcode::GetGlobalType, JSOpcode::GetGlobalToChange),
             target, property);
  } else {
    EmitLong(choose(JSOpcode::GetByName, JSOpcode::GetByNameType, JSOpcode::GetByNameToChange),
             target, NameConstant(name->name));
  }
}

void JSFunctionCompiler::PutSlot(const JSVariable* variable, Register value) {
  Emit(JSOpcode::PutScoped, value, Depth(variable->scope), variable->place);
}

void JSFunctionCompiler::PutVariable(const ASTIdentifier* name, Register value) {
  const JSVariable* variable = name->variable;
  if (variable && !name->by_name) {
    // Assigning to a read-only variable does nothing and throws no error.
    if (variable->read_only) return;
    if (variable->captured) {
      PutSlot(variable, value);
    } else {
      Move(variable->place, value);
    }
    return;
  }
  const int property = name->by_name ? -1 : Property(name->name);
  if (property >= 0) {
    EmitLong(JSOpcode::PutGlobal, value, property);
  } else {
    EmitLong(JSOpcode::PutByName, value, NameConstant(name->name));
  }
}

// A register for the new value of a variable that doesn't stand in one. Where it has to be looked
// for by its name, the place is found now and kept in the register above: it counts even if a
// script that runs in between changes where the name leads.
JSFunctionCompiler::Register JSFunctionCompiler::TakeToChange(const ASTIdentifier* name) {
  if (!name->by_name) return Take();
  const Register value = Take(2);
  EmitLong(JSOpcode::FindByName, value + 1, NameConstant(name->name));
  return value;
}

void JSFunctionCompiler::PutChanged(const ASTIdentifier* name, Register value) {
  if (!name->by_name) return PutVariable(name, value);
  // The value must be in the register that TakeToChange gave, as the place found then is kept
  // right above it.
  EmitLong(JSOpcode::PutFound, value, NameConstant(name->name));
}

void JSFunctionCompiler::Initialize(const ASTIdentifier* name, const ASTNode* value) {
  Temporaries temporaries(*this);
  const Register variable = RegisterOf(name);
  if (variable != none && WritesOnce(value)) {
    ValueTo(value, variable);
  } else {
    // The value is finished elsewhere and then moved in, so the variable keeps its old value until
    // then, even if something throws halfway.
    const Register result = Value(value);
    At(name);
    PutVariable(name, result);
  }
}
