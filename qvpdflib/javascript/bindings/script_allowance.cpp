#include "javascript/bindings/script_allowance.h"

#include <algorithm>

#include "report/document/report_doc.h"

using namespace std::chrono_literals;

JSScriptAllowance::JSScriptAllowance(qvReportDoc& document) {
  constexpr int least_megabytes = 4;
  const int megabytes = document.GetSetting(u"ScriptMemoryLimit").ToInteger();
  limits_.Set({.memory = static_cast<std::uint64_t>(std::max(megabytes, least_megabytes)) << 20});
}

void JSScriptAllowance::Begin(qvReportDoc& document) {
  if (std::exchange(is_begun_, true)) return;
  constexpr std::chrono::milliseconds no_end = 24h * 365;
  const std::chrono::milliseconds time(document.GetSetting(u"ScriptTimeLimit").ToInteger());
  time_left_ = time > 0ms ? time : no_end;
  memory_left_ = limits_.Get().memory;
  constexpr int most_print_jobs = 10;
  print_jobs_left_ = most_print_jobs;
}

void JSScriptAllowance::StartClock() {
  Limits::Settings settings = limits_.Get();
  // To the limits, 0 means that there is no end.
  settings.time =
      time_left_ > 0ms ? std::chrono::ceil<std::chrono::milliseconds>(time_left_) : -1ms;
  limits_.Set(settings);
  started_ = Clock::now();
  limits_.Start();
  is_clock_running_ = true;
}

void JSScriptAllowance::StopClock() {
  time_left_ -= Clock::now() - started_;
  is_clock_running_ = false;
}

void JSScriptAllowance::CountQuestion() {
  StopClock();
  time_left_ -= 10ms;
  StartClock();
}

bool JSScriptAllowance::TakeMemory(std::uint64_t bytes) {
  if (bytes > memory_left_) return false;
  memory_left_ -= bytes;
  return true;
}

bool JSScriptAllowance::TakePrintJob() {
  if (print_jobs_left_ == 0) return false;
  --print_jobs_left_;
  return true;
}
