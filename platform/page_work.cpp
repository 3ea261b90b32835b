/*
 * Measures the processor time that a thread spends on a page, in one record per thread that the
 * classes here share. The outermost qvPageWork sets up that record with its limit, those within it
 * only count the depth, and IsOver compares the time since the start mark with the limit. Pauses
 * and work on another page push the mark forward, so that what passed meanwhile is not charged.
 * The objects have to end on the thread where they began, in reverse order.
 */
#include "platform/page_work.h"

#include <chrono>
#include <ctime>
#include <map>
#include <optional>
#include <utility>

#include "platform/lasting_work.h"
#include "platform/other_page_work.h"
#include "platform/page_work_pause.h"
#include "platform/system/settings.h"

using namespace std::chrono;

namespace {

struct WorkOfThread {
  int depth = 0;
  int lasting_depth = 0;
  bool is_extended = false;
  bool has_left_out = false;
  bool is_loss_told = false;
  nanoseconds time{};
  steady_clock::time_point started;
  nanoseconds processor_time_before{};
  nanoseconds* time_of_page = nullptr;  // in a job
};
thread_local WorkOfThread page_work;
thread_local std::optional<std::map<std::size_t, nanoseconds>> times_in_job;

nanoseconds ProcessorTimeOfThread() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

}  // namespace

nanoseconds qvPageWork::GetLimit() {
  constexpr int usual = 30;
  const int set = qvGetSetting("Limits", "TimeLimit", usual);
  return seconds(set > 0 ? set : usual);
}

qvPageWork::qvPageWork() {
  if (page_work.depth++ > 0) return;
  page_work.is_extended = page_work.has_left_out = page_work.is_loss_told = false;
  page_work.time = GetLimit();
  page_work.started = steady_clock::now();
  page_work.processor_time_before = ProcessorTimeOfThread();
  page_work.time_of_page = nullptr;
}

qvPageWork::qvPageWork(std::size_t page) : qvPageWork() {
  if (page_work.depth > 1 || !times_in_job) return;
  // The pointer stays valid while other pages are added, as a map never moves its entries, but the
  // job must outlive this object. With a limit of 30 seconds and 12 spent before, 18 are left.
  page_work.time_of_page = &(*times_in_job)[page];
  page_work.time -= *page_work.time_of_page;
}

qvPageWork::~qvPageWork() {
  if (--page_work.depth == 0 && page_work.time_of_page)
    *page_work.time_of_page += ProcessorTimeOfThread() - page_work.processor_time_before;
}

qvPageJob::qvPageJob() : is_first_(!times_in_job) {
  if (is_first_) times_in_job.emplace();
}

qvPageJob::~qvPageJob() {
  if (is_first_) times_in_job.reset();
}

bool qvPageWork::IsOver() {
  // The processor's clock takes much longer to read, and never runs ahead of the other.
  return page_work.depth > 0 && page_work.lasting_depth == 0 &&
         steady_clock::now() - page_work.started > page_work.time &&
         ProcessorTimeOfThread() - page_work.processor_time_before > page_work.time;
}

void qvPageWork::Extend() {
  if (!IsOver() || std::exchange(page_work.is_extended, true)) return;
  // The limit counts from the start mark, so the time already used goes in: 31 seconds used of 30
  // give 34. A call that comes too early has returned above without using up the one extension.
  page_work.time = ProcessorTimeOfThread() - page_work.processor_time_before + page_work.time / 10;
}

void qvPageWork::LeaveOut() {
  page_work.has_left_out = true;
}

bool qvPageWork::TakeLoss() {
  return (page_work.has_left_out || IsOver()) && !std::exchange(page_work.is_loss_told, true);
}

qvPageWorkPause::qvPageWorkPause() : begun_(ProcessorTimeOfThread()) {}

qvPageWorkPause::~qvPageWorkPause() {
  page_work.processor_time_before += ProcessorTimeOfThread() - begun_;
}

bool qvPageWorkPause::IsTooLong() const {
  return ProcessorTimeOfThread() - begun_ > 10 * qvPageWork::GetLimit();
}

qvLastingWork::qvLastingWork() {
  ++page_work.lasting_depth;
}

qvLastingWork::~qvLastingWork() {
  --page_work.lasting_depth;
}

namespace {

struct OuterWork {
  WorkOfThread work = page_work;
  nanoseconds begun = ProcessorTimeOfThread();
};

}  // namespace

qvOtherPageWork::qvOtherPageWork() : outer_(std::make_shared<const OuterWork>()) {
  // At depth 0, the qvPageWork made next is an outermost one and sets up the record anew.
  page_work.depth = 0;
  work_.emplace();
}

qvOtherPageWork::~qvOtherPageWork() {
  // Has to end while the record is still its own; only then is the outer one put back.
  work_.reset();
  const OuterWork& outer = *static_cast<const OuterWork*>(outer_.get());
  page_work = outer.work;
  page_work.processor_time_before += ProcessorTimeOfThread() - outer.begun;
}
