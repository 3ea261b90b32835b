/*
 * Writes messages and a progress line to standard error without mixing them up. Two variables are
 * shared by the whole process: progress_line, which ShowProgress draws and Tell wipes before its
 * own text, and has_failed_partly, which TellPartialFailure sets for good and main reads at the
 * end.
 */
#include "apps/folvane/messages.h"

#include <unistd.h>

#include <chrono>
#include <iostream>
#include <optional>

namespace {

using Clock = std::chrono::steady_clock;

struct ProgressLine {
  std::optional<Clock::time_point>
      due;  // the next time that it is written; none before work begins
  bool is_shown = false;

  void Erase() {
    if (is_shown) std::cerr << "\r\x1B[K" << std::flush;
    is_shown = false;
  }
} progress_line;

bool has_failed_partly = false;

}  // namespace

void Tell(std::string_view about, std::string_view text) {
  // Brings out what was printed before, so that on a terminal the message stands behind it.
  std::cout.flush();
  progress_line.Erase();
  std::cerr << "folvane: " << about << ": " << text << '\n';
}

std::string NamePages(const std::vector<int>& pages) {
  std::string text = pages.size() == 1 ? "page " : "pages ";
  for (std::size_t i = 0; i < pages.size(); ++i) {
    // Runs are found only in ascending lists: {2, 4, 5, 6} gives "pages 2, 4-6", but {5, 4} stays
    // "5, 4".
    const std::size_t first = i;
    while (i + 1 < pages.size() && pages[i + 1] == pages[i] + 1)
      ++i;
    text += (first == 0 ? "" : ", ") + std::to_string(pages[first]);
    if (i > first) text += "-" + std::to_string(pages[i]);
  }
  return text;
}

int Fail(std::string_view file, std::string_view reason) {
  Tell(file, reason);
  return 1;
}

void TellPartialFailure(std::string_view about, std::string_view text) {
  Tell(about, text);
  has_failed_partly = true;
}

bool HasFailedPartly() {
  return has_failed_partly;
}

void ShowProgress(std::int64_t steps, std::int64_t step) {
  using namespace std::chrono_literals;
  static const bool has_terminal = isatty(STDERR_FILENO) != 0;
  if (!has_terminal) return;
  if (steps < 0) {
    progress_line.Erase();
    progress_line.due.reset();
    return;
  }
  const Clock::time_point now = Clock::now();
  // The first call only starts the clock. After that second the line is rewritten at most ten
  // times a second, however often this is called.
  if (!progress_line.due) progress_line.due = now + 1s;
  if (now < *progress_line.due) return;
  std::cerr << "\rpage " << step << " of " << steps << "\x1B[K" << std::flush;
  progress_line.is_shown = true;
  progress_line.due = now + 100ms;
}
