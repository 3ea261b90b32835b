#include "platform/page_work.h"

#include <chrono>
#include <ctime>
#include <utility>

#include "platform/page_work_pause.h"
#include "platform/system/settings.h"

using namespace std::chrono;

namespace {

struct WorkOfThread {
  int depth = 0;
  bool is_extended = false;
  bool has_left_out = false;
  nanoseconds time{};
  steady_clock::time_point started;
  nanoseconds processor_time_before{};
};
thread_local WorkOfThread page_work;

nanoseconds ProcessorTimeOfThread() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

nanoseconds TimeForAPage() {
  constexpr int usual = 30;
  const int set = qvGetSetting("Limits", "TimeLimit", usual);
  return seconds(set > 0 ? set : usual);
}

}  // namespace

qvPageWork::qvPageWork() {
  if (page_work.depth++ > 0) return;
  page_work.is_extended = false;
  page_work.has_left_out = false;
  page_work.time = TimeForAPage();
  page_work.started = steady_clock::now();
  page_work.processor_time_before = ProcessorTimeOfThread();
}

qvPageWork::~qvPageWork() {
  --page_work.depth;
}

bool qvPageWork::IsOver() {
  // The processor's clock takes much longer to read, and never runs ahead of the other.
  return page_work.depth > 0 && steady_clock::now() - page_work.started > page_work.time &&
         ProcessorTimeOfThread() - page_work.processor_time_before > page_work.time;
}

void qvPageWork::Extend() {
  if (!IsOver() || std::exchange(page_work.is_extended, true)) return;
  page_work.time = ProcessorTimeOfThread() - page_work.processor_time_before + page_work.time / 10;
}

void qvPageWork::LeaveOut() {
  page_work.has_left_out = true;
}

bool qvPageWork::HasLeftOut() {
  return page_work.has_left_out;
}

qvPageWorkPause::qvPageWorkPause() : begun_(ProcessorTimeOfThread()) {}

qvPageWorkPause::~qvPageWorkPause() {
  page_work.processor_time_before += ProcessorTimeOfThread() - begun_;
}
