// While it lives, the page's clock stands still (page_work.h): for what a user has asked for, and
// what takes its time whatever the page says, such as recognising the words of a scan.
#pragma once

#include <chrono>

class qvPageWorkPause {
 public:
  qvPageWorkPause();
  ~qvPageWorkPause();
  qvPageWorkPause(const qvPageWorkPause&) = delete;
  qvPageWorkPause& operator=(const qvPageWorkPause&) = delete;

  // It has taken ten times as long as a page may. No scan that somebody wants to read does that.
  bool IsTooLong() const;

 private:
  std::chrono::nanoseconds begun_;
};
