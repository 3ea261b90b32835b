#include "managed/inside/call.h"

#include <utility>

#include "managed/exceptions.h"

namespace Varkel::Folvane::Inside {

namespace {
thread_local Call* innermost = nullptr;
}

Call::Call() : outer_(std::exchange(innermost, this)) {}

Call::~Call() {
  innermost = outer_;
}

void Call::Fail(std::exception_ptr failure) {
  if (innermost && !innermost->failure_) innermost->failure_ = std::move(failure);
}

void Call::FailWithCaught() {
  try {
    throw;
  } catch (const IqvException&) {
    Fail(std::current_exception());
  } catch (const ArgumentException&) {
    Fail(std::current_exception());
  } catch (const std::exception& caught) {
    Fail(std::make_exception_ptr(IqvException(caught.what())));
  } catch (...) {
    Fail(std::make_exception_ptr(IqvException("Unknown error")));
  }
}

bool Call::HasFailed() {
  return innermost && innermost->failure_;
}

void Call::ThrowFailure() const {
  if (failure_) std::rethrow_exception(failure_);
}

}  // namespace Varkel::Folvane::Inside
