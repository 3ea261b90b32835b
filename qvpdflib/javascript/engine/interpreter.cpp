/*
 * Runs compiled script code: a loop jumps from one instruction to the next through a table of
 * labels and works on registers that lie in one large value stack. Native callers come in through
 * Start, which lays callee, receiver and arguments on the stack, pushes a frame marked outermost
 * and runs Execute until that frame is left. Calls from script to script only push another frame
 * within the same loop. The loop deals with quick cases itself and leaves the others to member
 * functions, which rely on frame->at being stored first. Exceptions become a value in exception_,
 * for which Unwind seeks a handler frame by frame.
 */
#include "javascript/engine/interpreter.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>

#include "javascript/engine/array.h"
#include "javascript/engine/error.h"
#include "javascript/engine/names.h"
#include "javascript/engine/utf8.h"

namespace {

// How far the mark of written registers moves at a time.
constexpr std::size_t some_values = 4096;

double Remainder(double left, double right) {
  // Whole numbers are what it is mostly used for, and much quicker.
  constexpr double limit = 9007199254740992.0;
  // The limit is 2^53, so both casts to 64 bits are in range, and a divisor of at least 1 rules
  // out division by zero. NaN, infinities and negative numbers fail these tests and go to fmod,
  // which gives the result the sign of the dividend: -7 and 3 make -1.
  if (left >= 0 && right >= 1 && left < limit && right < limit) {
    const auto dividend = static_cast<std::int64_t>(left);
    const auto divisor = static_cast<std::int64_t>(right);
    // Converting back shows whether a fraction was cut off: 7.5 becomes 7, which differs, so 7.5
    // and 2 go on to fmod and make 1.5.
    if (static_cast<double>(dividend) == left && static_cast<double>(divisor) == right) {
      return static_cast<double>(dividend % divisor);
    }
  }
  return std::fmod(left, right);
}

// Takes operands that are already numbers. The bit operators first bring them to 32 bits with
// JSValue::Int32, and the result goes back to a double, which holds each 32-bit integer exactly.
double Compute(JSOpcode op, double left, double right) {
  // Only the low five bits of the count matter, so 33 shifts by 1 and -1 by 31. This also keeps
  // the C++ shifts below the width of the type, beyond which they would be undefined.
  const auto shift = [right] { return static_cast<std::uint32_t>(JSValue::Int32(right)) & 31; };
  switch (op) {
    case JSOpcode::Subtract:
      return left - right;
    case JSOpcode::Multiply:
      return left * right;
    case JSOpcode::Divide:
      return left / right;
    case JSOpcode::Modulo:
      return Remainder(left, right);
    case JSOpcode::LShift:
      // Shifted as unsigned and then read as signed, so that bits can move into the sign: 1
      // shifted by 31 gives -2147483648.
      return static_cast<std::int32_t>(static_cast<std::uint32_t>(JSValue::Int32(left)) << shift());
    case JSOpcode::RShift:
      return JSValue::Int32(left) >> shift();
    case JSOpcode::ZeroFillRShift:
      // The result stays unsigned, unlike that of the other bit operators: -1 shifted by 0 gives
      // 4294967295.
      return static_cast<std::uint32_t>(JSValue::Int32(left)) >> shift();
    case JSOpcode::BitAnd:
      return JSValue::Int32(left) & JSValue::Int32(right);
    case JSOpcode::BitOr:
      return JSValue::Int32(left) | JSValue::Int32(right);
    case JSOpcode::BitXor:
      return JSValue::Int32(left) ^ JSValue::Int32(right);
    default:
      return left + right;
  }
}

}  // namespace

// What for-in goes through.
class JSInterpreter::NameList final : public JSCell {
 public:
  // The names are collected once, at the start of the loop over them, so a property that is added
  // later does not turn up in this list.
  NameList(JSHeap&, JSObject* object) : object_(object), names_(object->GetPropertyNames()) {}

  // The next name that still exists; null after the last.
  JSString* Next() {
    // A name is checked again only when its turn comes, so one whose property was deleted in an
    // earlier round is passed over.
    while (next_ < names_.size()) {
      const JSName name = names_[next_++];
      if (object_->HasProperty(name)) return name.String();
    }
    return nullptr;
  }

 protected:
  void Mark(JSMarker& marker) const override {
    marker.Mark(object_);
    for (const JSName name : names_)
      marker.Mark(name);
    // Capacity rather than size is counted, since that is what the vector has allocated.
    marker.CountMemory(names_.capacity() * sizeof(JSName));
  }

 private:
  JSObject* object_;
  std::vector<JSName> names_;
  std::size_t next_ = 0;
};

// The stack begins as zeros, which are numbers; its pages take no memory until they are used.
JSInterpreter::JSInterpreter(JSHeap& heap)
    : heap_(heap),
      stack_(static_cast<JSValue*>(std::calloc(stack_values, sizeof(JSValue)))),
      used_(stack_),
      frames_(new Frame[most_frames]),
      frame_(frames_.get()) {
  // calloc reports failure with null and does not throw, so it is turned into the exception that
  // new would give.
  if (stack_ == nullptr) throw std::bad_alloc();
}

JSInterpreter::~JSInterpreter() {
  std::free(stack_);
}

// Marks the stack up to Top() and then the frames from the newest down. The entry at frames_[0] is
// left out, because Enter steps frame_ before it writes and so never fills it.
void JSInterpreter::Mark(JSMarker& marker) {
  JSValue* top = Top();
  for (const JSValue* value = stack_; value < top; ++value)
    marker.Mark(*value);
  for (const Frame* frame = frame_; frame != frames_.get(); --frame) {
    marker.Mark(frame->code);
    marker.Mark(frame->scope);
  }
  // Between a throw and GetException this may be the only place that still refers to the thrown
  // value.
  marker.Mark(exception_);
  // What is left up there may be about to die.
  if (used_ > top) std::memset(static_cast<void*>(top), 0, (used_ - top) * sizeof(JSValue));
  // Values above the top were not marked, and Enter does not clear each register of a new frame,
  // so a later Mark could come upon references to dead cells if they stayed. With that part
  // zeroed, the mark can come down to the top: everything between them is plain numbers again.
  used_ = top;
}

// ---- Entering and leaving ----

JSValue JSInterpreter::Call(JSStandardFunction* function, JSValue receiver, JSArguments arguments,
                            JSLocalRoots& roots) {
  return Start(function->code_, function->scope_, function, receiver, arguments, false, roots);
}

JSValue JSInterpreter::Construct(JSStandardFunction* function, JSArguments arguments,
                                 JSLocalRoots& roots) {
  // Until Start has written the instance to the stack only this function refers to it, so it needs
  // a root of its own.
  JSObject* instance = roots.Protect(MakeInstance(function));
  return Start(function->code_, function->scope_, function, instance, arguments, true, roots);
}

// There is no function here, so the callee slot stays undefined. Code that wants an arguments
// object cannot be run this way, since MakeArguments takes the callee from that slot and needs a
// function there.
JSValue JSInterpreter::Run(JSCode* code, JSScope* scope, JSValue receiver, JSLocalRoots& roots) {
  return Start(code, scope, JSValue(), receiver, JSArguments(), false, roots);
}

// Builds the layout that the loop expects around base: the callee at base[-2], the receiver at
// base[-1] and the arguments from base[0] on. With two arguments, four values are written,
// starting at Top().
JSValue JSInterpreter::Start(JSCode* code, JSScope* scope, JSValue callee, JSValue receiver,
                             JSArguments arguments, bool constructs, JSLocalRoots& roots) {
  // Each Start nests another Execute and Interpret on the C++ stack, which calls from script to
  // script do not, so this depth is checked apart from the room for values and frames.
  heap_.CheckStack(roots);
  JSValue* base = Top() + 2;
  // Has to come before the writes below: it makes sure that they stay within the stack and below
  // used_, up to which Mark clears what is left over. Enter checks again for the registers.
  CheckRoom(base + arguments.Count());
  base[-2] = callee;
  base[-1] = receiver;
  std::copy(arguments.begin(), arguments.end(), base);
  // No place for the result is given, because an outermost frame hands its value back as the
  // return value of Interpret.
  Enter(code, scope, base, static_cast<std::uint32_t>(arguments.Count()), nullptr);
  // Enter writes a whole frame with both flags false, so they can only be set afterwards. If Enter
  // throws, no frame has been pushed and there is nothing to undo.
  frame_->outermost = true;
  frame_->constructs = constructs;
  // The frame that kept the result alive is gone by now, so the result is protected by the roots
  // of the caller.
  return roots.Protect(Execute());
}

// Sees to it that values up to end fit and that one more frame can be pushed. Has to be called
// before either is done.
void JSInterpreter::CheckRoom(JSValue* end) {
  // The usual case. The end of the stack need not be looked at here, because used_ is never moved
  // beyond it.
  if (end <= used_ && frame_ != &frames_[most_frames - 1]) return;
  // The step by which the mark moves must fit as well, so the last 4096 values of the stack are
  // never handed out as the end of a frame. Enter steps frame_ before writing, so standing on the
  // last entry already means that there is no room for another.
  if (end + some_values > stack_ + stack_values || frame_ == &frames_[most_frames - 1]) {
    JSLocalRoots roots(heap_);
    JSThrowError(JSErrorKind::RangeError, "too much recursion", roots);
  }
  // Moving further than needed lets the following small frames pass by the first test alone.
  used_ = end + some_values;
}

// Expects callee, receiver and count arguments to be in place around base already. The frame is
// pushed as the very last step, so whatever throws before that still finds the frame of the caller
// as the current one.
void JSInterpreter::Enter(JSCode* code, JSScope* scope, JSValue* base, std::uint32_t count,
                          JSValue* result) {
  // A call may bring more arguments than the code has registers: ten arguments for code with four
  // registers need room for ten.
  CheckRoom(base + std::max(code->registers, count));
  if (code->arguments >= 0) {
    MakeArguments(code, base, count);
  } else {
    for (std::uint32_t i = count; i < code->variables; ++i)
      base[i] = JSValue();
  }
  *++frame_ = {code->instructions.data(), code, scope, base, result, false, false};
}

void JSInterpreter::MakeArguments(JSCode* code, JSValue* base, std::uint32_t count) {
  const auto callee = static_cast<JSFunction*>(base[-2].AsObject());
  // Has to be made before the loop below, which overwrites the arguments beyond the parameters.
  // With one parameter, three arguments and four variables, the object is given all three, and
  // then registers 1 to 3 become undefined.
  auto* arguments = heap_.Make<JSArgumentsObject>(callee, std::span<const JSValue>(base, count));
  for (std::uint32_t i = std::min(count, code->parameters); i < code->variables; ++i) {
    base[i] = JSValue();
  }
  // Comes after the loop, which would otherwise clear this register again if it is among the
  // variables.
  base[code->arguments] = arguments;
}

// Reads the prototype property anew for each instance, so replacing it affects only objects made
// afterwards. If it holds something other than an object, the instance gets the standard object
// prototype.
JSObject* JSInterpreter::MakeInstance(JSFunction* function) {
  JSLocalRoots roots(heap_);
  const JSValue prototype = function->Get(heap_.Names().prototype, roots);
  return heap_.Make<JSObject>(prototype.IsObject() ? prototype.AsObject()
                                                   : heap_.GetObjectPrototype());
}

// Runs Interpret again after each exception for which Unwind found a handler; it then goes on from
// frame_, whose position has been set to that handler. When there is none, the value leaves as a
// JSThrow for the native caller.
JSValue JSInterpreter::Execute() {
  for (;;) {
    try {
      return Interpret();
    } catch (const Unhandled&) {
      // The Throw instruction has already called Unwind, which left the frames, so doing it again
      // here would take away frames of an outer Start.
      throw JSThrow{exception_};
    } catch (const JSInterrupted&) {
      // Scripts get no chance to catch this one: the frames of this Start are dropped without a
      // look at their handlers.
      LeaveFrames();
      throw;
    } catch (...) {
      ConvertException();
    }
    // Stands behind the handlers, so the C++ exception is finished with before scripts go on.
    if (!Unwind()) throw JSThrow{exception_};
  }
}

// Whatever native code threw becomes a value that scripts can catch.
void JSInterpreter::ConvertException() {
  JSLocalRoots roots(heap_);
  try {
    // Throws the exception in hand once more to sort it by type, so this function may only be
    // called from within a catch block.
    throw;
  } catch (const JSThrow& thrown) {
    exception_ = thrown.value;
  } catch (const JSEngineException& failure) {
    // Tested before std::exception, so that the message of the failure is kept instead of the
    // general one about memory.
    exception_ = JSCreateError(failure.what(), roots);
  } catch (const std::exception&) {
    exception_ = JSCreateNativeError(JSErrorKind::RangeError, "out of memory", roots);
  }
}

// Goes back to the frame that was current before Start. If frame 3 is the outermost and frame 5
// the current one, frame 2 remains.
void JSInterpreter::LeaveFrames() {
  while (!frame_->outermost)
    --frame_;
  --frame_;
}

// Leaves frames until one has a handler for exception_ and sets its position there; the caller
// must then reload its copies of the frame. If the outermost frame has none either, it is left too
// and the result is false.
bool JSInterpreter::Unwind() {
  if (auto* error = JSCast<JSError>(exception_); error && error->Position().line < 0) {
    // A negative line means that no position is known yet. It is filled in before any frame is
    // left, so it tells of the innermost place, and an error that is thrown again keeps its first
    // position.
    error->SetPositionIfUnset(frame_->code->Position(frame_->at));
  }
  for (;; --frame_) {
    // In a frame that made a call, at still stands on the call instruction, so this finds the
    // handlers around that call.
    if (const JSInstruction* handler = frame_->code->FindHandler(frame_->at)) {
      frame_->at = handler;
      // It may be lack of memory that brought us here.
      if (heap_.NeedsAttention()) heap_.Attend();
      return true;
    }
    if (frame_->outermost) {
      --frame_;
      return false;
    }
  }
}

// ---- The loop over the instructions ----

#define REGISTER(operand) base[at->operand]

// Everything that may call other code, or fail, first says where it stands.
#define STAND() frame->at = at

// There is no test for the end of the instructions, so code has to end with one that goes
// elsewhere. The table is made from JS_OPCODES, and its order must be that of the JSOpcode values
// that index it.
#define NEXT()                                      \
  do {                                              \
    ++at;                                           \
    goto* labels[static_cast<std::size_t>(at->op)]; \
  } while (false)

// The distance is read first, since it is usually at->d and at is about to change. NEXT adds one
// more step: from instruction 10, a distance of 2 leads to 13 and one of -4 to 7. Only backward
// jumps count a step and look after the heap, which is enough for loops, as none can go round
// without one.
#define JUMP(distance)                     \
  do {                                     \
    const std::int32_t steps = (distance); \
    at += steps;                           \
    if (steps < 0) {                       \
      heap_.CountStep();                   \
      if (heap_.NeedsAttention()) {        \
        STAND();                           \
        heap_.Attend();                    \
      }                                    \
    }                                      \
    NEXT();                                \
  } while (false)

// After a comparison comes the jump that depends on it.
#define JUMP_WHEN(result)                        \
  do {                                           \
    const bool taken = (result) == (at->c != 0); \
    ++at;                                        \
    if (taken) JUMP(at->d);                      \
    NEXT();                                      \
  } while (false)

// Copies the current frame into the locals of Interpret. Needed whenever frame_ has changed or
// Unwind has set a new position; without it the loop would go on with registers and constants of
// another frame.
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

// What is read into x counts only if left is a number; otherwise it is replaced before the
// comparison. Since the other side is a number, two strings cannot meet here and ToNumber is
// enough.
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

// Returns only when an outermost frame returns; C++ exceptions leave it for Execute, which may
// call it again. The position lives in the local at, and frame->at lags behind until STAND stores
// it, so a new instruction that can throw or call needs STAND first.
JSValue JSInterpreter::Interpret() {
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
  // Jumps without NEXT, because at already is the instruction to run: the first of the code or
  // that of a handler.
  goto* labels[static_cast<std::size_t>(at->op)];

LoadConstant:
  REGISTER(a) = constants[at->d];
  NEXT();
Move:
  REGISTER(a) = REGISTER(b);
  NEXT();
LoadThis:
  STAND();
  // This stores the converted receiver in base[-1] through its reference, so the next LoadThis
  // finds an object there.
  REGISTER(a) = base[-1].IsObject() ? base[-1] : This(base[-1]);
  NEXT();
LoadCallee:
  REGISTER(a) = base[-2];
  NEXT();

GetGlobal:
GetGlobalType:
GetGlobalToChange : {
  JSPropertyCache& property = properties[at->d];
  // Null means only that the cache has no answer. Whether the variable exists is found out by the
  // GetGlobal function, which is told by the opcode what to do if it does not.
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
  // b tells how many scopes to go outward, 0 being the current one, and c the slot there. Nothing
  // is checked on the way, so the numbers must fit the scopes that the code has entered.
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
  // The receiver goes to the register after the callee, where CallMethod expects it.
  REGISTER(a) = GetByName(constants[at->d], at->op, &base[at->a + 1]);
  NEXT();
PutByName:
  STAND();
  PutByName(constants[at->d], REGISTER(a));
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
  // The scope is kept in a register as a cell, so marking the stack keeps it alive; undefined
  // stands for no scope.
  REGISTER(a) = frame->scope ? Cell(frame->scope) : JSValue();
  NEXT();
RestoreScope:
  // Unwind does not touch frame->scope, so a handler that runs after a throw from an inner scope
  // gets the outer one back in this way.
  frame->scope = REGISTER(a).IsObject() ? static_cast<JSScope*>(REGISTER(a).AsCell()) : nullptr;
  NEXT();
EnterScope:
  STAND();
  frame->scope = JSScope::Make(heap_, frame->code, frame->code->layouts[at->d], frame->scope);
  NEXT();
EnterWith:
  STAND();
  frame->scope = JSScope::Make(heap_, frame->code, frame->code->layouts[at->d], frame->scope,
                               ToObject(REGISTER(a)));
  NEXT();
MapArguments:
  // Ties the object to the scope that is current now, so the scope that holds the parameters must
  // have been entered before.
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
  // The class is tested before the cast to JSArray. Arrays and strings know their length, so no
  // property is looked up for them.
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
  // Leaves callee and receiver side by side for CallMethod. The object was copied before
  // REGISTER(a) was written, so it is right even if a and b are the same register.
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
    // The range is tested before the cast, which would be undefined for a number that does not
    // fit. NaN fails here too.
    if (number >= 0 && number < array->count_) {
      const auto index = static_cast<std::uint32_t>(number);
      const JSValue element = array->elements_[index];
      // An index of 1.5 is cut to 1 and differs, so it is treated as a property name. A hole goes
      // the long way too, since a prototype may have that element.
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
    if (number >= 0 && number < array->count_) {
      const auto index = static_cast<std::uint32_t>(number);
      // Only an element that exists is replaced here, which leaves count_ and length_ as they are.
      // Holes and new elements are left to the PutElement function.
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
  // The result is dropped: the call is made only for the exception it raises.
  if (REGISTER(a).IsNullOrUndefined()) ToObject(REGISTER(a));
  NEXT();

  // Each of these lines makes two instructions, such as Add and AddNumber. The second takes its
  // right operand from the constants and tests only the left one, so that constant has to be a
  // number.
  ARITHMETIC(Add, x + y)
  ARITHMETIC(Subtract, x - y)
  ARITHMETIC(Multiply, x * y)
  ARITHMETIC(Divide, x / y)
  ARITHMETIC(Modulo, Remainder(x, y))
  ARITHMETIC(LShift, Compute(JSOpcode::LShift, x, y))
  ARITHMETIC(RShift, Compute(JSOpcode::RShift, x, y))
  ARITHMETIC(ZeroFillRShift, Compute(JSOpcode::ZeroFillRShift, x, y))
  ARITHMETIC(BitAnd, Compute(JSOpcode::BitAnd, x, y))
  ARITHMETIC(BitOr, Compute(JSOpcode::BitOr, x, y))
  ARITHMETIC(BitXor, Compute(JSOpcode::BitXor, x, y))

  COMPARISON(Less, x < y)
  COMPARISON(LessEqual, x <= y)
  COMPARISON(Greater, x > y)
  COMPARISON(GreaterEqual, x >= y)
Equal:
  STAND();
  REGISTER(a) = Equal(REGISTER(b), REGISTER(c));
  NEXT();
StrictEqual:
  REGISTER(a) = JSValue::StrictlyEqual(REGISTER(b), REGISTER(c));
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
  if (!value.IsNumber()) {
    STAND();
    value = ToNumber(value);
  }
  // The conversion comes before the addition, so the string "1" becomes 2 and not "11".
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
  if (REGISTER(a).ToBoolean()) JUMP(at->d);
  NEXT();
JumpIfFalse:
  if (!REGISTER(a).ToBoolean()) JUMP(at->d);
  NEXT();
// As with the other tests, the next instruction is the jump that belongs to it: its d is the
// distance, and c of the test tells which outcome jumps. This choice is needed because with NaN
// both x < y and x >= y are false, so "jump unless less" cannot be written as a test for the
// opposite.
TestEqual : {
  const JSValue left = REGISTER(a);
  const JSValue right = REGISTER(b);
  if (left.IsNumber() && right.IsNumber()) JUMP_WHEN(left.AsNumber() == right.AsNumber());
  STAND();
  const bool equal = Equal(left, right);
  JUMP_WHEN(equal);
}
TestStrictEqual : {
  const bool equal = JSValue::StrictlyEqual(REGISTER(a), REGISTER(b));
  JUMP_WHEN(equal);
}
  TEST_NUMBER(TestLessNumber, x < y)
  TEST_NUMBER(TestLessEqualNumber, x <= y)
  TEST_NUMBER(TestGreaterNumber, x > y)
  TEST_NUMBER(TestGreaterEqualNumber, x >= y)
TestStrictEqualNumber : {
  const JSValue left = REGISTER(a);
  // Nothing is converted: the string "5" is not strictly equal to 5.
  JUMP_WHEN(left.IsNumber() && left.AsNumber() == constants[at->b].AsNumber());
}

Call:
  // A plain call has no receiver; LoadThis later makes the global object of it. From here it runs
  // on into CallMethod.
  base[at->a + 1] = JSValue();
CallMethod : {
  STAND();
  const JSValue callee = REGISTER(a);
  // The callee is in register a, its receiver in a + 1 and b arguments follow. This is the layout
  // around base that Enter expects, so the new frame lies over these registers and nothing is
  // copied.
  JSValue* arguments = &base[at->a + 2];
  if (callee.IsObject() && callee.AsObject()->class_ == JSClass::Function) {
    // Only functions with code of their own run in this loop, and only for them is the cast to
    // JSStandardFunction right. Others go through CallObject.
    if (static_cast<JSFunction*>(callee.AsObject())->code_) {
      auto* function = static_cast<JSStandardFunction*>(callee.AsObject());
      // Return writes the result straight into this register of the caller.
      Enter(function->code_, function->scope_, arguments, at->b, &REGISTER(c));
      LOAD_FRAME();
      // Together with the check at backward jumps this covers recursion without loops. The new
      // frame is complete by now, so its registers are marked, and its position is already the
      // first instruction.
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
      // The instance goes into the receiver slot, which the new frame sees as base[-1], so the
      // stack keeps it alive and the return can find it there.
      base[at->a + 1] = MakeInstance(function);
      Enter(function->code_, function->scope_, arguments, at->b, &REGISTER(c));
      // Set after Enter, which pushes the frame with this flag false.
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
  // A constructor that returns something other than an object gives its instance instead.
  if (frame->constructs && !result.IsObject()) result = base[-1];
  // From here on frame still points to the entry just left. Its fields stay readable, as nothing
  // is pushed before they are used.
  --frame_;
  if (frame->outermost) return result;
  *frame->result = result;
  // The caller stands on its call instruction, so NEXT goes on with the one behind it.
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
  // A throw that is caught in these frames needs no C++ exception at all. Unhandled tells Execute
  // that the frames have been left already.
  if (!Unwind()) throw Unhandled();
  LOAD_FRAME();
  goto* labels[static_cast<std::size_t>(at->op)];
ThrowNoReference:
  STAND();
  NoReference();
GetException:
  REGISTER(a) = exception_;
  // Cleared so that the value is not kept alive longer than the script needs it.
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
  // The function takes the current scope with it and so still reaches these variables after the
  // frame is gone.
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
  JSString* name = static_cast<NameList*>(REGISTER(b).AsCell())->Next();
  // Written before at moves on, since REGISTER reads its operand from at. After the last name the
  // register keeps its old value.
  if (name) REGISTER(a) = name;
  // Now at the jump behind this instruction, which is taken when the names are used up and stepped
  // over otherwise.
  ++at;
  if (name == nullptr) JUMP(at->d);
  NEXT();
}
}

// ---- Calls of native code ----

void JSInterpreter::SetCaller(JSEnvironment& environment) {
  // A native callee pushes no frame, so frame_ is still that of the calling script. Its scope and
  // receiver are passed on only by code that has eval in it.
  if (frame_->code->has_eval) environment.SetCaller(frame_->scope, frame_->base[-1]);
}

// Expects arguments to point into the registers with the receiver just before them. They are
// handed on as a view of the stack, not as a copy.
JSValue JSInterpreter::CallObject(JSValue callee, JSValue* arguments, std::uint32_t count) {
  JSLocalRoots roots(heap_);
  if (!callee.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "call attempt over non-object value", roots);
  }
  JSEnvironment environment(heap_, arguments[-1]);
  SetCaller(environment);
  return callee.AsObject()->Call(environment, std::span<const JSValue>(arguments, count), roots);
}

JSValue JSInterpreter::ConstructObject(JSValue callee, JSValue* arguments, std::uint32_t count) {
  JSLocalRoots roots(heap_);
  if (!callee.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "call attempt over non-object value", roots);
  }
  JSEnvironment environment(heap_);
  SetCaller(environment);
  return callee.AsObject()->Construct(environment, std::span<const JSValue>(arguments, count),
                                      roots);
}

// The receiver of the running call as an object; the same one each time.
JSValue JSInterpreter::This(JSValue& receiver) {
  JSLocalRoots roots(heap_);
  receiver = receiver.IsNullOrUndefined() ? JSValue(heap_.GetGlobalScopeObject())
                                          : JSValue(receiver.ToObject(roots));
  return receiver;
}

// ---- Properties ----

// Where the methods of a plain value are found, without an object being made for it.
JSObject* JSInterpreter::Primitive(JSValue value, JSLocalRoots& roots) {
  if (value.IsString()) return heap_.GetStringPrototype();
  if (value.IsNumber()) return heap_.GetNumberPrototype();
  if (value.IsBoolean()) return heap_.GetBooleanPrototype();
  return value.ToObject(roots);
}

JSObject* JSInterpreter::ToObject(JSValue value) {
  JSLocalRoots roots(heap_);
  return value.ToObject(roots);
}

JSValue JSInterpreter::GetField(JSValue object, JSPropertyCache& property) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.IsObject() ? object.AsObject() : Primitive(object, roots);
  // The loop asked the cache only for objects. For a plain value this is the first try, now with
  // the prototype in its place.
  if (const JSValue* known = property.Find(place, heap_)) return *known;
  JSValue value;
  // A property that is not there is no error: value simply stays undefined.
  property.Get(place, value, roots);
  return value;
}

void JSInterpreter::PutField(JSValue object, JSPropertyCache& property, JSValue value) {
  JSLocalRoots roots(heap_);
  property.Put(object.ToObject(roots), value, roots);
}

JSName JSInterpreter::Name(JSValue key, JSLocalRoots& roots) {
  if (key.IsNumber()) {
    const double number = key.AsNumber();
    // Whole numbers in range get their name without a string being made. 3 takes this way, while
    // 1.5 and -1 are turned into text first.
    if (number >= 0 && number < JSName::not_an_index) {
      const auto index = static_cast<std::uint32_t>(number);
      if (index == number) return heap_.IndexName(index);
    }
  }
  return heap_.Name(key.ToString(roots));
}

JSValue JSInterpreter::GetElement(JSValue object, JSValue key) {
  JSLocalRoots roots(heap_);
  // Has to be answered here, as Primitive would lead to the prototype that strings share, which
  // does not know this string.
  if (object.IsString() && key.IsString() && key.AsString()->Text() == "length") {
    return object.AsString()->Length();
  }
  if (object.IsObject() && key.IsNumber() && object.AsObject()->class_ == JSClass::Arguments) {
    const double number = key.AsNumber();
    // Going through Int32 avoids a direct cast of a number out of range, which would be undefined.
    // The comparison below then drops what was changed: -1 becomes 4294967295 and 2.5 becomes 2.
    const auto index = static_cast<std::uint32_t>(JSValue::Int32(number));
    auto* arguments = static_cast<JSArgumentsObject*>(object.AsObject());
    const JSValue* value = index == number ? arguments->Find(index) : nullptr;
    if (value) return *value;
  }
  JSObject* place = object.IsObject() ? object.AsObject() : Primitive(object, roots);
  return place->Get(Name(key, roots), roots);
}

void JSInterpreter::PutElement(JSValue object, JSValue key, JSValue value) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.ToObject(roots);
  if (place->class_ == JSClass::Array && key.IsNumber()) {
    // A new element at the end, unless a prototype or another property stands in its way.
    auto* array = static_cast<JSArray*>(place);
    // Holds only for an array filled up to its length: with three elements and length 3, key 3 is
    // appended. Key 5, or a length of 10, takes the general way.
    if (key.AsNumber() == array->count_ && array->count_ == array->length_) {
      array->Push(value);
      return;
    }
  }
  place->Put(Name(key, roots), value, roots);
}

JSValue JSInterpreter::DeleteElement(JSValue object, JSValue key) {
  JSLocalRoots roots(heap_);
  JSObject* place = object.ToObject(roots);
  return place->Delete(Name(key, roots));
}

// ---- Variables outside of the function ----

void JSInterpreter::Undeclared(JSName name, bool to_change) {
  JSLocalRoots roots(heap_);
  std::string message = "undeclared identifier";
  if (!to_change) message.append(": ").append(name.Text());
  JSThrowError(JSErrorKind::ReferenceError, message, roots);
}

void JSInterpreter::NoReference() {
  JSLocalRoots roots(heap_);
  JSThrowError(JSErrorKind::ReferenceError, "invalid left hand side of assignment", roots);
}

JSValue JSInterpreter::GetGlobal(JSPropertyCache& property, JSOpcode reading) {
  JSLocalRoots roots(heap_);
  JSValue value;
  const bool found = property.Get(heap_.GetGlobalScopeObject(), value, roots);
  // typeof of an undeclared variable gives undefined instead of an error.
  if (!found && reading != JSOpcode::GetGlobalType) {
    Undeclared(property.name, reading == JSOpcode::GetGlobalToChange);
  }
  return value;
}

void JSInterpreter::PutGlobal(JSPropertyCache& property, JSValue value) {
  JSLocalRoots roots(heap_);
  property.Put(heap_.GetGlobalScopeObject(), value, roots);
}

JSValue JSInterpreter::GetByName(JSValue text, JSOpcode reading, JSValue* receiver) {
  const JSName name = heap_.Name(text.AsString());
  const JSScope::Place place = JSScope::Find(frame_->scope, name, heap_);
  // Set before the returns and the error below. An object that supplied the name may be the
  // receiver of the call; for a variable in a slot it is undefined.
  if (receiver) *receiver = place.is_receiver ? JSValue(place.object) : JSValue();
  if (place.value) return *place.value;
  if (place.object) {
    JSLocalRoots roots(heap_);
    return place.object->Get(name, roots);
  }
  if (reading != JSOpcode::GetByNameType) {
    Undeclared(name, reading == JSOpcode::GetByNameToChange);
  }
  return JSValue();
}

void JSInterpreter::PutByName(JSValue text, JSValue value) {
  const JSName name = heap_.Name(text.AsString());
  const JSScope::Place place = JSScope::Find(frame_->scope, name, heap_);
  if (place.value) {
    // Writing to a read-only variable is ignored without an error.
    if (!place.read_only) *place.value = value;
    return;
  }
  JSLocalRoots roots(heap_);
  // A name that is found nowhere becomes a property of the global object.
  JSObject* object = place.object ? place.object : heap_.GetGlobalScopeObject();
  object->Put(name, value, roots);
}

JSValue JSInterpreter::DeleteByName(JSValue text) {
  const JSName name = heap_.Name(text.AsString());
  const JSScope::Place place = JSScope::Find(frame_->scope, name, heap_);
  // A variable in a slot of a scope cannot be deleted, and the script gets false.
  if (place.value) return false;
  // Undeclared always throws, so the object below is never null.
  if (place.object == nullptr) Undeclared(name, true);
  return place.object->Delete(name);
}

// A declaration outside of all functions: of a variable, unless there is one, or a function.
void JSInterpreter::Declare(JSValue text, const JSValue* function) {
  JSLocalRoots roots(heap_);
  const JSName name = heap_.Name(text.AsString());
  JSObject* global = heap_.GetGlobalScopeObject();
  // Declarations in eval code go to the scope it runs in and not straight to the global object.
  // The place found there is either a slot or an object, and only a function brings a value with
  // it.
  if (frame_->code->is_eval) {
    const JSScope::Place place = JSScope::Declare(frame_->scope, name, roots);
    if (function && place.value) *place.value = *function;
    if (function && place.object) place.object->Put(name, *function, roots);
    return;
  }
  if (function) {
    // A function replaces what had this name before, whereas a variable below leaves it alone.
    global->Put(name, *function, roots, JSDontDelete);
    return;
  }
  // The standard names may stand in a prototype of the global object: `var Date` changes nothing.
  for (JSObject* object = global; object && object != heap_.GetObjectPrototype();
       object = object->Prototype()) {
    // The search stops before the object prototype, so `var toString` does make a new variable.
    if (object->HasOwnProperty(name)) return;
  }
  global->Put(name, JSValue(), roots, JSDontDelete);
}

// ---- Operators on other things than numbers ----

JSValue JSInterpreter::Add(JSValue left, JSValue right) {
  if (left.IsString() && right.IsString()) {
    return heap_.Concatenate(left.AsString(), right.AsString());
  }
  JSLocalRoots roots(heap_);
  // Both sides become primitive before it is decided whether to join or to add, the left one
  // first, as this may run script code. Then 1 and "2" make "12", while true and 1 make 2.
  left = left.ToPrimitive(roots);
  right = right.ToPrimitive(roots);
  if (left.IsString() || right.IsString()) {
    JSString* first = left.ToString(roots);
    return heap_.Concatenate(first, right.ToString(roots));
  }
  const double number = left.ToNumber(roots);
  return number + right.ToNumber(roots);
}

JSValue JSInterpreter::Arithmetic(JSOpcode op, JSValue left, JSValue right) {
  if (op == JSOpcode::Add) return Add(left, right);
  JSLocalRoots roots(heap_);
  // Kept in a variable to convert the left side first: C++ leaves the order of arguments open, and
  // scripts can notice it through valueOf.
  const double number = left.ToNumber(roots);
  return Compute(op, number, right.ToNumber(roots));
}

JSValue JSInterpreter::ToNumber(JSValue value) {
  if (value.IsNumber()) return value;
  JSLocalRoots roots(heap_);
  return value.ToNumber(roots);
}

bool JSInterpreter::Compare(JSOpcode op, JSValue left, JSValue right) {
  // Works for numbers as well as for text. With NaN each of the four comparisons is false.
  const auto compare = [op](const auto& x, const auto& y) {
    switch (op) {
      case JSOpcode::Less:
        return x < y;
      case JSOpcode::LessEqual:
        return x <= y;
      case JSOpcode::Greater:
        return x > y;
      default:
        return x >= y;
    }
  };
  if (left.IsNumber() && right.IsNumber()) return compare(left.AsNumber(), right.AsNumber());
  JSLocalRoots roots(heap_);
  left = left.ToPrimitive(roots, JSHint::Number);
  right = right.ToPrimitive(roots, JSHint::Number);
  if (left.IsString() && right.IsString()) {
    // Two strings are compared as text, so "10" is less than "9"; if only one is a string, both
    // are compared as numbers.
    return compare(left.AsString()->Text(), right.AsString()->Text());
  }
  const double number = left.ToNumber(roots);
  return compare(number, right.ToNumber(roots));
}

bool JSInterpreter::Equal(JSValue left, JSValue right) {
  JSLocalRoots roots(heap_);
  return JSValue::Equal(left, right, roots);
}

bool JSInterpreter::In(JSValue name, JSValue object) {
  JSLocalRoots roots(heap_);
  if (!object.IsObject()) {
    JSThrowError(JSErrorKind::TypeError, "Non-object used as right operand of an 'in' operator",
                 roots);
  }
  // The left operand goes through Name, so `1 in list` and `"1" in list` ask for the same
  // property.
  return object.AsObject()->HasProperty(Name(name, roots));
}

bool JSInterpreter::InstanceOf(JSValue value, JSValue function) {
  JSLocalRoots roots(heap_);
  if (auto* constructor = JSCast<JSFunction>(function)) {
    return constructor->HasInstance(value, roots);
  }
  JSThrowError(JSErrorKind::TypeError,
               "Non-function object used as right operand of an 'instanceof' operator", roots);
}

JSValue JSInterpreter::TypeOf(JSValue value) {
  const JSNames& names = heap_.Names();
  // The strings come ready-made from the names of the heap, so nothing is allocated and the
  // instruction needs no STAND.
  switch (value.Type()) {
    case JSType::Number:
      return names.number.String();
    case JSType::String:
      return names.string.String();
    case JSType::Boolean:
      return names.boolean.String();
    case JSType::Null:
      return names.null.String();
    case JSType::Object:
      return (value.AsObject()->IsFunction() ? names.function : names.object).String();
    default:
      return names.undefined.String();
  }
}

JSValue JSInterpreter::ListNames(JSValue object) {
  JSLocalRoots roots(heap_);
  // The list is a cell but no object for scripts. It stays alive through the register that holds
  // it, and NextName casts it back without a test, so nothing else may be put there during the
  // loop.
  return Cell(heap_.Make<NameList>(object.ToObject(roots)));
}

JSObject* JSInterpreter::MakeRegExp(const JSCode::RegExp& literal) {
  JSLocalRoots roots(heap_);
  return JSCreateRegExp(literal.pattern, literal.flags, roots);
}
