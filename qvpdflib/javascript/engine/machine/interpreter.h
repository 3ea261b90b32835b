// Runs compiled scripts. Calls between functions of scripts don't call anything here: each has a
// frame in a list and a window of registers on one stack of values, where the arguments that the
// caller put down become the first registers of the function called.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>

#include "javascript/engine/machine/code.h"
#include "javascript/engine/machine/script_function.h"
#include "javascript/engine/values/function.h"

class JSInterpreter {
 public:
  explicit JSInterpreter(JSHeap& heap);
  ~JSInterpreter();
  JSInterpreter(const JSInterpreter&) = delete;
  JSInterpreter& operator=(const JSInterpreter&) = delete;

  JSValue Call(JSStandardFunction* function, JSValue receiver, JSArguments arguments,
               JSLocalRoots& roots);
  JSValue Construct(JSStandardFunction* function, JSArguments arguments, JSLocalRoots& roots);
  // The code of a script, in a scope (null: the global one alone).
  JSValue Run(JSCode* code, JSScope* scope, JSValue receiver, JSLocalRoots& roots);

  // Where the last exception was thrown.
  JSPosition ThrownAt() const {
    return thrown_by_ ? thrown_by_->Position(thrown_at_) : JSPosition();
  }

  // More than that can't be handed over in one call.
  static constexpr std::uint32_t most_arguments = 100000;

  // All registers and frames; also forgets what stands above them.
  void Mark(JSMarker& marker);

 private:
  struct Frame {
    const JSInstruction* at;  // the instruction that runs, while something else does too
    JSCode* code;
    JSScope* scope;
    JSValue* base;    // the first register; below it `this` and the function
    JSValue* result;  // where the caller wants it
    bool outermost;   // called from C++
    bool constructs;
  };
  struct Unhandled {};  // thrown when the frames are gone already

  static constexpr std::size_t stack_values = std::size_t{1} << 20;
  static constexpr std::size_t most_frames = 50000;

  static JSValue Number(double number) {
    return JSValue(JSValue::Bits{std::bit_cast<std::uint64_t>(number)});
  }
  static JSValue Cell(const JSCell* cell) {
    return JSValue(JSValue::Bits{JSValue::tag_object | JSValue::Address(cell)});
  }

  // ---- Running ----
  JSValue Start(JSCode* code, JSScope* scope, JSValue callee, JSValue receiver,
                JSArguments arguments, bool constructs, JSLocalRoots& roots);
  JSValue Execute();
  std::optional<JSValue> InterpretAndCatch();
  JSValue Interpret();
  // Goes to the nearest handler for the exception. False when the outermost frame has none: then
  // it is gone.
  bool Unwind();
  void ConvertException();
  void LeaveFrames();

  JSValue* Top() {
    return frame_ == frames_.get() ? stack_ : frame_->base + frame_->code->registers;
  }
  // Makes a frame for the function whose arguments stand at `base`.
  void Enter(JSCode* code, JSScope* scope, JSValue* base, std::uint32_t count, JSValue* result);
  void MakeArguments(JSCode* code, JSValue* base, std::uint32_t count);
  void CheckRoom(JSValue* end) {
    if (end > used_ || frame_ == &frames_[most_frames - 1]) MakeRoom(end);
  }
  void MakeRoom(JSValue* end);
  JSObject* MakeInstance(JSFunction* function);

  // ---- What an instruction does when it isn't simple ----
  void SetCaller(JSEnvironment& environment);
  JSValue CallObject(JSValue callee, JSValue* arguments, std::uint32_t count);
  JSValue ConstructObject(JSValue callee, JSValue* arguments, std::uint32_t count);
  JSValue This(JSValue& receiver);
  JSObject* ToObject(JSValue value);
  JSObject* MakeRegExp(const JSCode::RegExp& literal);
  JSValue GetField(JSValue object, JSPropertyCache& property);
  void PutField(JSValue object, JSPropertyCache& property, JSValue value);
  JSValue GetElement(JSValue object, JSValue key);
  void PutElement(JSValue object, JSValue key, JSValue value);
  JSValue DeleteElement(JSValue object, JSValue key);
  JSValue GetGlobal(JSPropertyCache& property, JSOpcode reading);
  void PutGlobal(JSPropertyCache& property, JSValue value);
  JSValue GetByName(JSValue name, JSOpcode reading, JSValue* receiver);
  void PutByName(JSValue name, JSValue value);
  JSValue FindByName(JSValue name);
  void PutFound(JSValue scope, JSValue name, JSValue value);
  JSValue DeleteByName(JSValue name);
  void Declare(JSValue name, const JSValue* function);
  JSValue Add(JSValue left, JSValue right);
  JSValue Arithmetic(JSOpcode op, JSValue left, JSValue right);
  JSValue ToNumber(JSValue value);
  bool Compare(JSOpcode op, JSValue left, JSValue right);
  bool Equal(JSValue left, JSValue right);
  bool In(JSValue name, JSValue object);
  bool InstanceOf(JSValue value, JSValue function);
  JSValue TypeOf(JSValue value);
  JSValue ListNames(JSValue object);
  JSObject* Primitive(JSValue value, JSLocalRoots& roots);
  JSName Name(JSValue key, JSLocalRoots& roots);
  [[noreturn]] void Undeclared(JSName name, bool to_change);
  [[noreturn]] void NoReference();

  JSHeap& heap_;
  JSValue* stack_;  // never moves
  JSValue* used_;   // nothing was written from here on since the last collection
  std::unique_ptr<Frame[]> frames_;
  Frame* frame_;  // the innermost; the first one of all stands for nothing
  JSValue exception_;
  const JSCode* thrown_by_ = nullptr;
  const JSInstruction* thrown_at_ = nullptr;
  bool passes_on_ = false;  // it has left an inner run of a script
};

inline void JSInterpreter::Enter(JSCode* code, JSScope* scope, JSValue* base, std::uint32_t count,
                                 JSValue* result) {
  CheckRoom(base + std::max(code->registers, count));
  heap_.CountSteps(code->length);
  if (code->arguments >= 0) {
    MakeArguments(code, base, count);
  } else {
    for (std::uint32_t i = count; i < code->variables; ++i)
      base[i] = JSValue();
  }
  *++frame_ = {code->instructions.data(), code, scope, base, result, false, false};
}
