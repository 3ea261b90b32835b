// The memory of one import. A few bytes of a file can ask for a paragraph, a cell or a page, so each
// of these is counted, and asks the clock of the page that is being set (page_work.h).
#pragma once

#include <stdexcept>

#include "platform/base.h"
#include "platform/page_work.h"

namespace rtf_import {

class Allowance {
 public:
  // What is counted isn't the document's concern afterwards.
  explicit Allowance(const Limits& limits) : limits_(limits) {}

  const Limits& GetLimits() const { return limits_; }
  // Throws when either is used up.
  void Take(std::uint64_t bytes) {
    if (!limits_.Take(bytes)) throw std::runtime_error("needs more memory than is allowed");
    if (qvPageWork::IsOver()) throw std::runtime_error("takes longer than is allowed");
  }

 private:
  Limits limits_;
};

}  // namespace rtf_import
