// Timers of scripts. Nothing runs by itself: the thread that owns the heap calls JSRunTimers.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <span>
#include <thread>

#include "javascript/engine/library/builtins.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/library/library_state.h"
#include "javascript/engine/run.h"
#include "javascript/engine/values/error.h"

namespace {

// What setTimeout and setInterval answer. It lives as long as scripts refer to it, and its
// timer ends with it.
class Timer final : public JSObject {
 public:
  // Runs a function, or the text of some code.
  Timer(JSHeap& heap, JSValue code, std::int64_t milliseconds, bool repeats)
      : JSObject(heap, heap.GetObjectPrototype(), JSClass::Host),
        code_(code),
        repeats_(repeats),
        library_(JSLibrary(heap)) {
    heap.CountMemory(memory_in_list);
    number_ = library_->timers.Add(milliseconds, repeats, [this] { Run(); });
  }
  ~Timer() override { Stop(); }

  std::string_view ClassName() const override { return repeats_ ? "Interval" : "TimeOut"; }
  bool Repeats() const { return repeats_; }
  void Stop() { library_->timers.Remove(number_); }

 protected:
  void Mark(JSMarker& marker) const override {
    JSObject::Mark(marker);
    marker.Mark(code_);
    marker.CountMemory(memory_in_list);
  }

 private:
  static constexpr std::size_t memory_in_list = 160;

  void Run() {
    JSHeap& heap = Heap();
    JSLocalRoots alive(heap);
    alive.Protect(this);
    const auto failure = JSRunGuarded(heap, [this](JSLocalRoots& roots) {
      try {
        CallCode(roots);
      } catch (const JSInterrupted&) {
        Stop();  // it would take all the time again and again
        throw;
      }
    });
    if (failure && library_->on_timer_failure) library_->on_timer_failure(*failure);
  }

  void CallCode(JSLocalRoots& roots) {
    JSEnvironment environment(Heap());
    environment.SetCaller(nullptr, Heap().GetGlobalScopeObject());
    if (code_.IsObject()) {
      code_.AsObject()->Call(environment, {}, roots);
    } else {
      JSCreateEvalFunction(roots)->Call(environment, std::span<const JSValue>(&code_, 1), roots);
    }
  }

  JSValue code_;
  bool repeats_;
  int number_;
  std::shared_ptr<JSLibraryState> library_;  // outlives the heap's own pointer to it
};

template <bool repeats>
JSValue SetTimer(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (arguments.Count() < 2) return JSValue();
  // 32 bits without a sign: a negative delay is a very long one.
  const std::uint32_t delay = arguments[1].ToUint32(roots);
  const bool is_function = arguments[0].IsObject() && arguments[0].AsObject()->IsFunction();
  const JSValue code = is_function ? arguments[0] : JSValue(arguments[0].ToString(roots));
  return roots.Make<Timer>(code, delay, repeats);
}

template <bool repeats>
JSValue ClearTimer(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const JSValue value = arguments[0];
  auto* timer = value.IsObject() ? dynamic_cast<Timer*>(value.AsObject()) : nullptr;
  if (timer == nullptr || timer->Repeats() != repeats) {
    JSThrowError(JSErrorKind::TypeError,
                 repeats ? "clearInterval expects an Interval object as argument"
                         : "clearTimeOut expects an TimeOut object as argument",
                 roots);
  }
  timer->Stop();
  return JSValue();
}

// Waits in short pieces, so that the time limit of the document holds here too.
JSValue Sleep(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  constexpr double longest_wait = 100;
  if (arguments.Count() == 0) return JSValue();
  const double milliseconds = arguments[0].ToNumber(roots);
  if (!(milliseconds >= 1)) return JSValue();
  const double end = static_cast<double>(qvTicks()) + std::trunc(milliseconds);
  for (double left; (left = end - static_cast<double>(qvTicks())) > 0;) {
    std::this_thread::sleep_for(
        std::chrono::duration<double, std::milli>(std::min(left, longest_wait)));
    roots.Heap().Attend();
  }
  return JSValue();
}

constexpr JSMethod timer_functions[] = {
    {"setInterval", 2, SetTimer<true>},
    {"clearInterval", 1, ClearTimer<true>},
    {"setTimeout", 2, SetTimer<false>},
    {"clearTimeOut", 1, ClearTimer<false>},
    {"sleep", 1, Sleep},
};

}  // namespace

void JSPutTimerFunctions(JSObject* global, JSLocalRoots& roots) {
  JSPutMethods(global, timer_functions, JSDontEnum, roots);
}

std::int64_t JSRunTimers(JSHeap& heap, JSFailureHandler on_failure) {
  const std::shared_ptr<JSLibraryState> library = JSLibrary(heap);
  library->on_timer_failure = std::move(on_failure);
  library->timers.Run();
  library->on_timer_failure = {};
  return library->timers.UntilNext();
}
