// Work on a page in the midst of that on another one, like an earlier page that had to wait: it has
// the time of a page for itself, and takes none from the other.
#pragma once

#include <memory>
#include <optional>

#include "platform/page_work.h"

class qvOtherPageWork {
 public:
  qvOtherPageWork();
  ~qvOtherPageWork();
  qvOtherPageWork(const qvOtherPageWork&) = delete;
  qvOtherPageWork& operator=(const qvOtherPageWork&) = delete;

 private:
  std::shared_ptr<const void> outer_;
  std::optional<qvPageWork> work_;
};
