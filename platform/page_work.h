// The time that may be spent on one page, with all that is nested in it, whichever document,
// decoder or surface that belongs to: each of them asks here now and then, and lets go when it is
// over. Only what the processor does for this thread counts.
#pragma once

#include <chrono>
#include <cstddef>

class qvPageWork {
 public:
  // The first one on a thread starts the clock; those within it are a part of it. The user's
  // settings say how long it runs (section "Limits", "TimeLimit", in seconds).
  qvPageWork();
  // A part of a qvPageJob.
  explicit qvPageWork(std::size_t page);
  ~qvPageWork();
  qvPageWork(const qvPageWork&) = delete;
  qvPageWork& operator=(const qvPageWork&) = delete;

  // What a page has, for work that is none but must end as well.
  static std::chrono::nanoseconds GetLimit();

  // Never while no page is worked on.
  static bool IsOver();
  // A tenth more, once, for what has to follow even so.
  static void Extend();

  // Something can't be shown because it would cost too much, and whoever finds that out knows no
  // page to say it of.
  static void LeaveOut();
  // Whether that has happened, or the time is over, and nobody was told of it yet.
  static bool TakeLoss();
};

// Comes back to the same pages, be it in a copy of their document: while one lives, the time that
// this thread has spent on the page of a number counts in all further work on that one.
class qvPageJob {
 public:
  qvPageJob();
  ~qvPageJob();
  qvPageJob(const qvPageJob&) = delete;
  qvPageJob& operator=(const qvPageJob&) = delete;

 private:
  bool is_first_;  // those within another one are a part of it
};
