// Stands between a C library that writes and the C++ function that takes its bytes: an exception
// must not fly through the library, so it waits here until the library has been left.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <span>
#include <utility>

class CodecSink {
 public:
  using Function = std::function<bool(std::span<const std::uint8_t>)>;
  explicit CodecSink(Function function) : function_(std::move(function)) {}

  bool Deliver(std::span<const std::uint8_t> bytes) noexcept {
    try {
      return function_(bytes);
    } catch (...) {
      exception_ = std::current_exception();
      return false;
    }
  }
  // Called outside the library, with what the call into it answered.
  bool Result(bool good) {
    if (exception_) std::rethrow_exception(std::exchange(exception_, nullptr));
    return good;
  }

 private:
  Function function_;
  std::exception_ptr exception_;
};
