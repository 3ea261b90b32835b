// Objects know the number of their page. To number all pages behind one that comes or goes would
// cost as much as there are pages, so a document only notes from which number on they may be wrong;
// whoever asks an object for its page has them numbered first (qvPDFObject::GetPage).
#pragma once

#include <atomic>
#include <cstdint>

class qvPageNumbering {
 public:
  qvPageNumbering() = default;
  ~qvPageNumbering() { TakeFirstStale(); }
  qvPageNumbering(const qvPageNumbering&) = delete;
  qvPageNumbering& operator=(const qvPageNumbering&) = delete;

  // Are the numbers of all documents right?
  static bool AreAllRight() { return stale_documents_.load(std::memory_order_relaxed) == 0; }
  // Every number below that one is right.
  bool MayBeStale(std::int32_t number) const { return number >= first_stale_; }
  void SetStale(std::int32_t first) {
    if (first_stale_ == none) ++stale_documents_;
    if (first < first_stale_) first_stale_ = first;
  }
  // From here on all count as right; the caller sees to it.
  std::int32_t TakeFirstStale() {
    const std::int32_t first = first_stale_;
    if (first != none) --stale_documents_;
    first_stale_ = none;
    return first;
  }

 private:
  static constexpr std::int32_t none = INT32_MAX;
  static inline std::atomic<int> stale_documents_ = 0;

  std::int32_t first_stale_ = none;
};
