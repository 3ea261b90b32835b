// The memory and the time of one import. A few bytes of a file can ask for a paragraph, a cell or a
// page, so each of these is counted.
#pragma once

#include <stdexcept>

#include "platform/base.h"

namespace rtf_import {

class Allowance {
 public:
  // The clock begins anew, and what is counted isn't the document's concern afterwards.
  explicit Allowance(const Limits& limits) : limits_(limits) { limits_.Start(); }

  const Limits& GetLimits() const { return limits_; }
  // Throws when either is used up.
  void Take(std::uint64_t bytes) {
    if (!limits_.Take(bytes)) throw std::runtime_error("needs more memory than is allowed");
    if (limits_.TimeIsOver()) throw std::runtime_error("takes longer than is allowed");
  }

 private:
  Limits limits_;
};

}  // namespace rtf_import
