// One call of a host into the engine. What the host's own code throws while the engine runs it (a
// handler, a stream) must not unwind the engine, so it waits here until the call ends.
#pragma once

#include <exception>

namespace Varkel::Folvane::Inside {

class Call {
 public:
  Call();
  ~Call();
  Call(const Call&) = delete;
  Call& operator=(const Call&) = delete;

  // For the innermost call of this thread; the first failure counts.
  static void Fail(std::exception_ptr failure);
  // Within a catch block: what was caught counts as an IqvException with its message, unless it is
  // one of the API's own.
  static void FailWithCaught();
  static bool HasFailed();

  void ThrowFailure() const;

 private:
  Call* outer_;
  std::exception_ptr failure_;
};

// Runs code of the host's. When that throws, the answer is the one that means "no".
template <class Work>
auto CallHost(Work work) {
  try {
    return work();
  } catch (...) {
    Call::Fail(std::current_exception());
    return decltype(work())();
  }
}

}  // namespace Varkel::Folvane::Inside
