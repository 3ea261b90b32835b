/*
 * Starts runs of scripts from C++ and decides where exceptions go. Call(), Construct() and Run()
 * pass through Start(), which puts the function, the receiver and the arguments above the
 * registers in use, enters an outermost frame and runs it by Execute(). InterpretAndCatch() calls
 * Interpret() again after an exception that Unwind() has brought to a handler; otherwise the
 * frames of the run are dropped and the exception goes on to the C++ caller. Runs can nest when
 * native code calls a script, so each must drop only its own frames.
 */
#include "javascript/engine/machine/interpreter.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/utf8.h"

namespace {

// How far the mark of written registers moves at a time.
constexpr std::size_t some_values = 4096;

constexpr std::size_t cost_of_frame = 16;

}  // namespace

// The stack begins as zeros, which are numbers; its pages take no memory until they are used.
JSInterpreter::JSInterpreter(JSHeap& heap)
    : heap_(heap),
      stack_(static_cast<JSValue*>(std::calloc(stack_values, sizeof(JSValue)))),
      used_(stack_),
      frames_(new Frame[most_frames]),
      frame_(frames_.get()) {
  if (stack_ == nullptr) throw std::bad_alloc();
}

JSInterpreter::~JSInterpreter() {
  std::free(stack_);
}

// Registers that a function hasn't written yet are marked too, since Enter() doesn't clear them
// all. What is left above Top() must therefore become zeros, or a later frame would hand dead
// cells to the marker.
void JSInterpreter::Mark(JSMarker& marker) {
  JSValue* top = Top();
  for (const JSValue* value = stack_; value < top; ++value)
    marker.Mark(*value);
  for (const Frame* frame = frame_; frame != frames_.get(); --frame) {
    marker.Mark(frame->code);
    marker.Mark(frame->scope);
  }
  marker.Mark(exception_);
  marker.Mark(thrown_by_);
  // What is left up there may be about to die.
  if (used_ > top) std::memset(static_cast<void*>(top), 0, (used_ - top) * sizeof(JSValue));
  used_ = top;
}

// ---- Entering and leaving ----

JSValue JSInterpreter::Call(JSStandardFunction* function, JSValue receiver, JSArguments arguments,
                            JSLocalRoots& roots) {
  return Start(function->code_, function->scope_, function, receiver, arguments, false, roots);
}

JSValue JSInterpreter::Construct(JSStandardFunction* function, JSArguments arguments,
                                 JSLocalRoots& roots) {
  JSObject* instance = roots.Protect(MakeInstance(function));
  return Start(function->code_, function->scope_, function, instance, arguments, true, roots);
}

JSValue JSInterpreter::Run(JSCode* code, JSScope* scope, JSValue receiver, JSLocalRoots& roots) {
  return Start(code, scope, JSValue(), receiver, JSArguments(), false, roots);
}

JSValue JSInterpreter::Start(JSCode* code, JSScope* scope, JSValue callee, JSValue receiver,
                             JSArguments arguments, bool constructs, JSLocalRoots& roots) {
  heap_.CheckStack(roots);
  // Native code may call a script over and over, and doesn't come by Attend().
  heap_.CountWork(cost_of_frame + arguments.Count());
  JSValue* base = Top() + 2;
  // Needed before the arguments are written; Enter() checks again for all registers of the
  // function. With 40 values in use, the function goes to 40, the receiver to 41 and the first
  // argument to 42.
  CheckRoom(base + arguments.Count());
  base[-2] = callee;
  base[-1] = receiver;
  std::copy(arguments.begin(), arguments.end(), base);
  Enter(code, scope, base, static_cast<std::uint32_t>(arguments.Count()), nullptr);
  // Enter() sets both flags to false, so they have to be set after it.
  frame_->outermost = true;
  frame_->constructs = constructs;
  return roots.Protect(Execute());
}

// Moves used_ 4096 values beyond the end, so that CheckRoom() seldom comes here. An end above
// 1048576 - 4096 = 1044480 values fails, and so does a call from the last frame, which keeps
// ++frame_ inside the array.
void JSInterpreter::MakeRoom(JSValue* end) {
  if (end + some_values > stack_ + stack_values || frame_ == &frames_[most_frames - 1]) {
    JSLocalRoots roots(heap_);
    JSThrowError(JSErrorKind::RangeError, "too much recursion", roots);
  }
  used_ = end + some_values;
}

void JSInterpreter::MakeArguments(JSCode* code, JSValue* base, std::uint32_t count) {
  const auto callee = static_cast<JSFunction*>(base[-2].AsObject());
  auto* arguments = heap_.Make<JSArgumentsObject>(callee, std::span<const JSValue>(base, count));
  // With 2 parameters, 5 variables and 4 arguments, registers 2 to 4 are cleared. The object is
  // made first because two of the arguments stand there.
  for (std::uint32_t i = std::min(count, code->parameters); i < code->variables; ++i) {
    base[i] = JSValue();
  }
  base[code->arguments] = arguments;
}

JSObject* JSInterpreter::MakeInstance(JSFunction* function) {
  JSLocalRoots roots(heap_);
  const JSValue prototype = function->Get(heap_.Names().prototype, roots);
  return heap_.Make<JSObject>(prototype.IsObject() ? prototype.AsObject()
                                                   : heap_.GetObjectPrototype());
}

JSValue JSInterpreter::Execute() {
  const std::optional<JSValue> result = InterpretAndCatch();
  if (result) return *result;
  // If a script is still running below, its own Unwind() must keep the place that was recorded
  // first.
  passes_on_ = frame_ != frames_.get();
  throw JSThrow{exception_};
}

// Nothing when an exception has left the outermost frame.
std::optional<JSValue> JSInterpreter::InterpretAndCatch() {
  try {
    for (;;) {
      try {
        return Interpret();
      } catch (const Unhandled&) {
        return std::nullopt;
      } catch (const JSInterrupted&) {
        // Scripts can't catch an interruption: it skips Unwind() and goes to the outer catch.
        throw;
      } catch (...) {
        ConvertException();
      }
      if (!Unwind()) return std::nullopt;
    }
  } catch (...) {
    // No time is left, or no memory even for an error.
    LeaveFrames();
    throw;
  }
}

// Whatever native code threw becomes a value that scripts can catch.
void JSInterpreter::ConvertException() {
  JSLocalRoots roots(heap_);
  try {
    // Throws the current exception again to sort it by type, which works only while a catch is
    // handling it.
    throw;
  } catch (const JSThrow& thrown) {
    exception_ = thrown.value;
  } catch (const JSEngineException& failure) {
    exception_ = JSCreateError(failure.what(), roots);
  } catch (const std::exception&) {
    exception_ = JSCreateNativeError(JSErrorKind::RangeError, "out of memory", roots);
  }
}

void JSInterpreter::LeaveFrames() {
  while (!frame_->outermost)
    --frame_;
  --frame_;
}

bool JSInterpreter::Unwind() {
  if (!std::exchange(passes_on_, false)) {
    thrown_by_ = frame_->code;
    thrown_at_ = frame_->at;
  }
  if (auto* error = JSCast<JSError>(exception_); error && error->Position().line < 0) {
    error->SetPositionIfUnset(frame_->code->Position(frame_->at));
  }
  // A caller's saved position is its call, so a handler around that call is found.
  for (;; --frame_) {
    heap_.CountWork(cost_of_frame + frame_->code->handlers.size());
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
