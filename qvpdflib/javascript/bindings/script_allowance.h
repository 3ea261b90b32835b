// What the scripts of one call of the host may use up together: time, memory outside of their
// heap, and paper. The document's attributes say how much of the first two.
#pragma once

#include <chrono>
#include <cstdint>

#include "platform/base.h"

class qvReportDoc;

class JSScriptAllowance {
 public:
  explicit JSScriptAllowance(qvReportDoc& document);

  // For the heap, which looks at the clock by itself.
  Limits& GetLimits() { return limits_; }

  // The next call begins; it gets its time with its first script.
  void Renew() { is_begun_ = is_begun_ && is_clock_running_; }
  void Begin(qvReportDoc& document);
  bool IsBegun() const { return is_begun_; }

  void StartClock();
  void StopClock();
  bool IsClockRunning() const { return is_clock_running_; }
  bool IsTimeOver() const {
    return is_clock_running_ ? limits_.TimeIsOver() : time_left_.count() < 0;
  }
  // Waiting for an answer costs nothing, but a script must not be able to ask without end.
  void CountQuestion();

  // False when that is more than is left.
  bool TakeMemory(std::uint64_t bytes);
  // Printing costs no time either, so there is a number of jobs. False when they are used up.
  bool TakePrintJob();

 private:
  using Clock = std::chrono::steady_clock;

  Limits limits_;
  Clock::duration time_left_{};
  Clock::time_point started_;
  std::uint64_t memory_left_ = 0;
  int print_jobs_left_ = 0;
  bool is_begun_ = false;
  bool is_clock_running_ = false;
};
