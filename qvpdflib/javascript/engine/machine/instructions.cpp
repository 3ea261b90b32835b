// The loop over the instructions of a script.
#include "javascript/engine/machine/arithmetic.h"
#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/names/name_list.h"
#include "javascript/engine/values/array.h"

// Read afresh from the current instruction each time, so operands must be used before the position
// moves on. It names a place on the stack, which never moves, so its address stays good across
// calls.
#define REGISTER(operand) base[at->operand]

// Everything that may call other code, or fail, first says where it stands.
#define STAND() frame->at = at

// Finds the next handler straight from the opcode, with no test for the end: the instructions must
// finish with one that leaves the frame or jumps.
#define NEXT()                                      \
  do {                                              \
    ++at;                                           \
    goto* labels[static_cast<std::size_t>(at->op)]; \
  } while (false)

// NEXT() adds one more step, so a distance counts from the following instruction: at 10 with -4,
// the position becomes 6 and 7 runs next. Only backward jumps are counted, as a loop needs one;
// without this, a loop that calls nothing could run on without the heap being attended to.
#define JUMP(distance)                                    \
  do {                                                    \
    const std::int32_t steps = (distance);                \
    at += steps;                                          \
    if (steps < 0) {                                      \
      heap_.CountSteps(static_cast<std::size_t>(-steps)); \
      if (heap_.NeedsAttention()) {                       \
        STAND();                                          \
        heap_.Attend();                                   \
      }                                                   \
    }                                                     \
    NEXT();                                               \
  } while (false)

// After a comparison comes the jump that depends on it.
#define JUMP_WHEN(result)                        \
  do {                                           \
    const bool taken = (result) == (at->c != 0); \
    ++at;                                        \
    if (taken) JUMP(at->d);                      \
    NEXT();                                      \
  } while (false)

// Needed whenever frame_ has changed or Unwind() has moved its position, before any register is
// used again.
#define LOAD_FRAME()                             \
  do {                                           \
    frame = frame_;                              \
    at = frame->at;                              \
    base = frame->base;                          \
    constants = frame->code->constants.data();   \
    properties = frame->code->properties.data(); \
  } while (false)

// An operator on two registers, and on a register and a number.
#define ARITHMETIC(name, quick)                                         \
  name : {                                                              \
    const JSValue left = REGISTER(b);                                   \
    const JSValue right = REGISTER(c);                                  \
    if (left.IsNumber() && right.IsNumber()) {                          \
      const double x = left.AsNumber();                                 \
      const double y = right.AsNumber();                                \
      REGISTER(a) = Number(quick);                                      \
    } else {                                                            \
      STAND();                                                          \
      REGISTER(a) = Arithmetic(JSOpcode::name, left, right);            \
    }                                                                   \
    NEXT();                                                             \
  }                                                                     \
  name##Number : {                                                      \
    const JSValue left = REGISTER(b);                                   \
    const double y = constants[at->c].AsNumber();                       \
    if (left.IsNumber()) {                                              \
      const double x = left.AsNumber();                                 \
      REGISTER(a) = Number(quick);                                      \
    } else {                                                            \
      STAND();                                                          \
      REGISTER(a) = Arithmetic(JSOpcode::name, left, constants[at->c]); \
    }                                                                   \
    NEXT();                                                             \
  }

// A comparison for its value, and one that decides about a jump.
#define COMPARISON(name, quick)                               \
  name : {                                                    \
    const JSValue left = REGISTER(b);                         \
    const JSValue right = REGISTER(c);                        \
    STAND();                                                  \
    REGISTER(a) = Compare(JSOpcode::name, left, right);       \
    NEXT();                                                   \
  }                                                           \
  Test##name : {                                              \
    const JSValue left = REGISTER(a);                         \
    const JSValue right = REGISTER(b);                        \
    if (left.IsNumber() && right.IsNumber()) {                \
      const double x = left.AsNumber();                       \
      const double y = right.AsNumber();                      \
      JUMP_WHEN(quick);                                       \
    }                                                         \
    STAND();                                                  \
    const bool result = Compare(JSOpcode::name, left, right); \
    JUMP_WHEN(result);                                        \
  }

// x is valid only once a value that isn't a number has been converted. The result is compared with
// c instead of reversing the operator, because of NaN: x < y and x >= y are then both false, so a
// jump for "not less" has to be TestLessNumber with c = 0.
#define TEST_NUMBER(name, comparison)             \
  name : {                                        \
    const JSValue left = REGISTER(a);             \
    double x = left.AsNumber();                   \
    const double y = constants[at->b].AsNumber(); \
    if (!left.IsNumber()) {                       \
      STAND();                                    \
      x = ToNumber(left).AsNumber();              \
    }                                             \
    JUMP_WHEN(comparison);                        \
  }

// Runs from the position saved in frame_ until an outermost frame returns. Calls from script to
// script only change frames and go on in the same loop, so they use no C++ stack. Failures leave
// as C++ exceptions, and the next call starts again from frame_, so nothing that matters may live
// in the locals alone.
JSValue JSInterpreter::Interpret() {
  // Made from the same list as JSOpcode, so an opcode is the index of its label, and a new opcode
  // needs a label here. Taking the address of a label is an extension of GCC and Clang.
  static const void* const labels[] = {
#define OP(name) &&name,
      JS_OPCODES(OP)
#undef OP
  };
  Frame* frame;
  const JSInstruction* at;
  JSValue* base;
  const JSValue* constants;
  JSPropertyCache* properties;
  LOAD_FRAME();
  // No NEXT() here, because the saved position is already the instruction to run: the first of the
  // code, or a handler that Unwind() chose.
  goto* labels[static_cast<std::size_t>(at->op)];

LoadConstant:
  REGISTER(a) = constants[at->d];
  NEXT();
Move:
  REGISTER(a) = REGISTER(b);
  NEXT();
LoadThis:
  STAND();
  REGISTER(a) = base[-1].IsObject() ? base[-1] : This(base[-1]);
  NEXT();
LoadCallee:
  REGISTER(a) = base[-2];
  NEXT();

GetGlobal:
GetGlobalType:
GetGlobalToChange : {
  JSPropertyCache& property = properties[at->d];
  // Find() gives null when the cache can't answer, and only then is the slower way taken. That one
  // gets the opcode, since three instructions share this code but differ when the property is
  // missing.
  if (const JSValue* value = property.Find(heap_.GetGlobalScopeObject(), heap_)) {
    REGISTER(a) = *value;
  } else {
    STAND();
    REGISTER(a) = GetGlobal(property, at->op);
  }
  NEXT();
}
PutGlobal : {
  JSPropertyCache& property = properties[at->d];
  if (!property.Store(heap_.GetGlobalScopeObject(), REGISTER(a), heap_)) {
    STAND();
    PutGlobal(property, REGISTER(a));
  }
  NEXT();
}
GetScoped : {
  JSScope* scope = frame->scope;
  // With b = 0 the slot is in the current scope, with b = 2 in the one two steps out. The chain
  // isn't tested for its end, so b must never exceed its length.
  for (unsigned steps = at->b; steps > 0; --steps)
    scope = scope->Outer();
  REGISTER(a) = (*scope)[at->c];
  NEXT();
}
PutScoped : {
  JSScope* scope = frame->scope;
  for (unsigned steps = at->b; steps > 0; --steps)
    scope = scope->Outer();
  (*scope)[at->c] = REGISTER(a);
  NEXT();
}
GetByName:
GetByNameType:
GetByNameToChange:
  STAND();
  REGISTER(a) = GetByName(constants[at->d], at->op, nullptr);
  NEXT();
GetCalleeByName:
  STAND();
  REGISTER(a) = GetByName(constants[at->d], at->op, &base[at->a + 1]);
  NEXT();
PutByName:
  STAND();
  PutByName(constants[at->d], REGISTER(a));
  NEXT();
FindByName:
  STAND();
  REGISTER(a) = FindByName(constants[at->d]);
  NEXT();
PutFound:
  STAND();
  // The scope was found earlier and kept in a + 1, so the assignment still goes there if
  // evaluating the value has changed what the name would find.
  PutFound(base[at->a + 1], constants[at->d], REGISTER(a));
  NEXT();
DeleteByName:
  STAND();
  REGISTER(a) = DeleteByName(constants[at->d]);
  NEXT();
DeclareVariable:
  STAND();
  Declare(constants[at->d], nullptr);
  NEXT();
DeclareFunction:
  STAND();
  Declare(constants[at->d], &REGISTER(a));
  NEXT();

SaveScope:
  // Unwind() doesn't touch frame->scope, so code that handles an exception can get its scope back
  // only from a register saved here. A missing scope is saved as undefined, which RestoreScope
  // turns into null again.
  REGISTER(a) = frame->scope ? Cell(frame->scope) : JSValue();
  NEXT();
RestoreScope:
  frame->scope = REGISTER(a).IsObject() ? static_cast<JSScope*>(REGISTER(a).AsCell()) : nullptr;
  NEXT();
EnterScope:
  STAND();
  frame->scope = JSScope::Make(heap_, frame->code, frame->code->layouts[at->d], frame->scope);
  NEXT();
EnterWith:
  STAND();
  // ToObject() throws for null and undefined, and the frame then keeps the scope it had.
  frame->scope = JSScope::Make(heap_, frame->code, frame->code->layouts[at->d], frame->scope,
                               ToObject(REGISTER(a)));
  NEXT();
MapArguments:
  // The cast isn't tested: a must hold an arguments object, and the scope that it shares
  // parameters with must be entered already.
  static_cast<JSArgumentsObject*>(REGISTER(a).AsObject())
      ->Share(frame->scope, frame->code->parameter_slots);
  NEXT();

GetField : {
  const JSValue object = REGISTER(b);
  JSPropertyCache& property = properties[at->c];
  const JSValue* value = object.IsObject() ? property.Find(object.AsObject(), heap_) : nullptr;
  if (value) {
    REGISTER(a) = *value;
  } else {
    STAND();
    REGISTER(a) = GetField(object, property);
  }
  NEXT();
}
GetLength : {
  const JSValue object = REGISTER(b);
  if (object.IsObject() && object.AsObject()->class_ == JSClass::Array) {
    REGISTER(a) = static_cast<JSArray*>(object.AsObject())->length_;
  } else if (object.IsString()) {
    REGISTER(a) = object.AsString()->Length();
  } else {
    STAND();
    REGISTER(a) = GetField(object, properties[at->c]);
  }
  NEXT();
}
GetMethod : {
  const JSValue object = REGISTER(b);
  JSPropertyCache& property = properties[at->c];
  const JSValue* value = object.IsObject() ? property.Find(object.AsObject(), heap_) : nullptr;
  if (value) {
    REGISTER(a) = *value;
  } else {
    STAND();
    REGISTER(a) = GetField(object, property);
  }
  // Written from the copy, because b may be the same register as a, which has just been
  // overwritten.
  base[at->a + 1] = object;
  NEXT();
}
PutField : {
  const JSValue object = REGISTER(a);
  JSPropertyCache& property = properties[at->c];
  if (!object.IsObject() || !property.Store(object.AsObject(), REGISTER(b), heap_)) {
    STAND();
    PutField(object, property, REGISTER(b));
  }
  NEXT();
}
GetElement : {
  const JSValue object = REGISTER(b);
  const JSValue key = REGISTER(c);
  if (object.IsObject() && key.IsNumber() && object.AsObject()->class_ == JSClass::Array) {
    const auto* array = static_cast<const JSArray*>(object.AsObject());
    const double number = key.AsNumber();
    // Tested before the cast, which is undefined for a number out of range; NaN fails here too. A
    // key of 1.5 becomes 1, differs from the key and goes the slow way. So does a hole, since the
    // prototype may have that element.
    if (number >= 0 && number < array->count_) {
      const auto index = static_cast<std::uint32_t>(number);
      const JSValue element = array->elements_[index];
      if (index == number && !element.IsHole()) {
        REGISTER(a) = element;
        NEXT();
      }
    }
  }
  STAND();
  REGISTER(a) = GetElement(object, key);
  NEXT();
}
GetMethodElement : {
  const JSValue object = REGISTER(b);
  STAND();
  REGISTER(a) = GetElement(object, REGISTER(c));
  base[at->a + 1] = object;
  NEXT();
}
PutElement : {
  const JSValue object = REGISTER(a);
  const JSValue key = REGISTER(b);
  if (object.IsObject() && key.IsNumber() && object.AsObject()->class_ == JSClass::Array) {
    auto* array = static_cast<JSArray*>(object.AsObject());
    const double number = key.AsNumber();
    // Only an element that is there already is replaced. With count_ at 3, writing at 3 goes to
    // PutElement(), and so does filling a hole, because the length or a setter on the prototype
    // may be involved.
    if (number >= 0 && number < array->count_) {
      const auto index = static_cast<std::uint32_t>(number);
      if (index == number && !array->elements_[index].IsHole()) {
        array->elements_[index] = REGISTER(c);
        NEXT();
      }
    }
  }
  STAND();
  PutElement(object, key, REGISTER(c));
  NEXT();
}
DeleteElement:
  STAND();
  REGISTER(a) = DeleteElement(REGISTER(b), REGISTER(c));
  NEXT();
RequireObject:
  STAND();
  if (REGISTER(a).IsNullOrUndefined()) ToObject(REGISTER(a));
  NEXT();

  // Each of these lines makes two labels, such as Add and AddNumber. The quick expression serves
  // two numbers only: "1" + 2 goes to Arithmetic().
  ARITHMETIC(Add, x + y)
  ARITHMETIC(Subtract, x - y)
  ARITHMETIC(Multiply, x * y)
  ARITHMETIC(Divide, x / y)
  ARITHMETIC(Modulo, JSRemainder(x, y))
  ARITHMETIC(LShift, JSCompute(JSOpcode::LShift, x, y))
  ARITHMETIC(RShift, JSCompute(JSOpcode::RShift, x, y))
  ARITHMETIC(ZeroFillRShift, JSCompute(JSOpcode::ZeroFillRShift, x, y))
  ARITHMETIC(BitAnd, JSCompute(JSOpcode::BitAnd, x, y))
  ARITHMETIC(BitOr, JSCompute(JSOpcode::BitOr, x, y))
  ARITHMETIC(BitXor, JSCompute(JSOpcode::BitXor, x, y))

  COMPARISON(Less, x < y)
  COMPARISON(LessEqual, x <= y)
  COMPARISON(Greater, x > y)
  COMPARISON(GreaterEqual, x >= y)
Equal:
  STAND();
  REGISTER(a) = Equal(REGISTER(b), REGISTER(c));
  NEXT();
StrictEqual:
  REGISTER(a) = JSValue::StrictlyEqual(REGISTER(b), REGISTER(c), heap_);
  NEXT();
In:
  STAND();
  REGISTER(a) = In(REGISTER(b), REGISTER(c));
  NEXT();
InstanceOf:
  STAND();
  REGISTER(a) = InstanceOf(REGISTER(b), REGISTER(c));
  NEXT();

ToNumber:
  STAND();
  REGISTER(a) = REGISTER(b).IsNumber() ? REGISTER(b) : ToNumber(REGISTER(b));
  NEXT();
Negate:
  STAND();
  REGISTER(a) = Number(-ToNumber(REGISTER(b)).AsNumber());
  NEXT();
BitNot:
  STAND();
  // Worked out on 32 bits with a sign: 5 gives -6.
  REGISTER(a) = ~JSValue::Int32(ToNumber(REGISTER(b)).AsNumber());
  NEXT();
Not:
  REGISTER(a) = !REGISTER(b).ToBoolean();
  NEXT();
TypeOf:
  REGISTER(a) = TypeOf(REGISTER(b));
  NEXT();
Increment : {
  JSValue value = REGISTER(b);
  // The conversion comes before the addition, so "5" becomes 6, where Add would make "51" of "5"
  // and 1.
  if (!value.IsNumber()) {
    STAND();
    value = ToNumber(value);
  }
  REGISTER(a) = Number(value.AsNumber() + 1);
  NEXT();
}
Decrement : {
  JSValue value = REGISTER(b);
  if (!value.IsNumber()) {
    STAND();
    value = ToNumber(value);
  }
  REGISTER(a) = Number(value.AsNumber() - 1);
  NEXT();
}

Jump:
  JUMP(at->d);
JumpIfTrue:
  // JUMP() ends with its own dispatch, so the NEXT() below is reached only when the jump isn't
  // taken.
  if (REGISTER(a).ToBoolean()) JUMP(at->d);
  NEXT();
JumpIfFalse:
  if (!REGISTER(a).ToBoolean()) JUMP(at->d);
  NEXT();
TestEqual : {
  const JSValue left = REGISTER(a);
  const JSValue right = REGISTER(b);
  if (left.IsNumber() && right.IsNumber()) JUMP_WHEN(left.AsNumber() == right.AsNumber());
  STAND();
  const bool equal = Equal(left, right);
  JUMP_WHEN(equal);
}
TestStrictEqual : {
  const bool equal = JSValue::StrictlyEqual(REGISTER(a), REGISTER(b), heap_);
  JUMP_WHEN(equal);
}
  TEST_NUMBER(TestLessNumber, x < y)
  TEST_NUMBER(TestLessEqualNumber, x <= y)
  TEST_NUMBER(TestGreaterNumber, x > y)
  TEST_NUMBER(TestGreaterEqualNumber, x >= y)
TestStrictEqualNumber : {
  const JSValue left = REGISTER(a);
  JUMP_WHEN(left.IsNumber() && left.AsNumber() == constants[at->b].AsNumber());
}

Call:
  // The receiver is undefined; control then runs on into CallMethod.
  base[at->a + 1] = JSValue();
CallMethod : {
  STAND();
  const JSValue callee = REGISTER(a);
  // The caller's registers become the function's: with a = 10 and b = 3, the arguments in 12 to 14
  // are its registers 0 to 2, while 10 and 11 are its base[-2] and base[-1].
  JSValue* arguments = &base[at->a + 2];
  if (callee.IsObject() && callee.AsObject()->class_ == JSClass::Function) {
    // Only a function with code_ may be cast to JSStandardFunction and entered; others are left to
    // CallObject().
    if (static_cast<JSFunction*>(callee.AsObject())->code_) {
      auto* function = static_cast<JSStandardFunction*>(callee.AsObject());
      // The address of c is taken while base is still the caller's. The caller's saved position
      // stays at this instruction, and Return goes on after it.
      Enter(function->code_, function->scope_, arguments, at->b, &REGISTER(c));
      LOAD_FRAME();
      // Comes after Enter(), when the frame is complete and Mark() can see all of its registers.
      if (heap_.NeedsAttention()) heap_.Attend();
      goto* labels[static_cast<std::size_t>(at->op)];
    }
  }
  REGISTER(c) = CallObject(callee, arguments, at->b);
  NEXT();
}
New : {
  STAND();
  const JSValue callee = REGISTER(a);
  JSValue* arguments = &base[at->a + 2];
  if (callee.IsObject() && callee.AsObject()->class_ == JSClass::Function) {
    if (static_cast<JSFunction*>(callee.AsObject())->code_) {
      auto* function = static_cast<JSStandardFunction*>(callee.AsObject());
      // Must stand in its register before Enter(): it becomes the receiver and, unless the
      // constructor returns an object, the result.
      base[at->a + 1] = MakeInstance(function);
      Enter(function->code_, function->scope_, arguments, at->b, &REGISTER(c));
      // Enter() has just set this to false. The local frame is still the caller's here, hence
      // frame_.
      frame_->constructs = true;
      LOAD_FRAME();
      if (heap_.NeedsAttention()) heap_.Attend();
      goto* labels[static_cast<std::size_t>(at->op)];
    }
  }
  REGISTER(c) = ConstructObject(callee, arguments, at->b);
  NEXT();
}
Return : {
  JSValue result = REGISTER(a);
  if (frame->constructs && !result.IsObject()) result = base[-1];
  // The local frame still points to the one just left, whose fields stay readable until another is
  // entered there. An outermost one hands its result to C++; otherwise LOAD_FRAME() brings back
  // the caller at its call, and NEXT() steps past it.
  --frame_;
  if (frame->outermost) return result;
  *frame->result = result;
  LOAD_FRAME();
  NEXT();
}
ReturnUndefined : {
  const JSValue result = frame->constructs ? base[-1] : JSValue();
  --frame_;
  if (frame->outermost) return result;
  *frame->result = result;
  LOAD_FRAME();
  NEXT();
}
Throw:
  STAND();
  exception_ = REGISTER(a);
  // No C++ exception is needed as long as this run has a handler. If it has none, its frames are
  // gone already, and Unhandled tells InterpretAndCatch() not to unwind again.
  if (!Unwind()) throw Unhandled();
  LOAD_FRAME();
  goto* labels[static_cast<std::size_t>(at->op)];
ThrowNoReference:
  STAND();
  NoReference();
GetException:
  REGISTER(a) = exception_;
  // Cleared so that Mark() doesn't keep the value alive.
  exception_ = JSValue();
  NEXT();

NewObject:
  STAND();
  REGISTER(a) = heap_.Make<JSObject>();
  NEXT();
NewArray:
  STAND();
  REGISTER(a) = heap_.Make<JSArray>();
  NEXT();
AppendElement:
  STAND();
  static_cast<JSArray*>(REGISTER(a).AsObject())->Push(REGISTER(b));
  NEXT();
NewFunction:
  STAND();
  REGISTER(a) = heap_.Make<JSStandardFunction>(frame->code->functions[at->d], frame->scope);
  NEXT();
NewRegExp:
  STAND();
  REGISTER(a) = MakeRegExp(frame->code->regexps[at->d]);
  NEXT();

ListNames:
  STAND();
  REGISTER(a) = ListNames(REGISTER(b));
  NEXT();
NextName : {
  STAND();
  JSString* name = static_cast<JSNameList*>(REGISTER(b).AsCell())->Next();
  if (name) REGISTER(a) = name;
  // Steps onto the jump that follows. With a name, NEXT() passes over it; after the last one its
  // distance is used, and a keeps the last name.
  ++at;
  if (name == nullptr) JUMP(at->d);
  NEXT();
}
}
