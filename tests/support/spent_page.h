// Work on a page whose time is over: whatever may cost much has to let go at once.
#pragma once

#include <optional>

#include "platform/page_work.h"
#include "platform/system/settings.h"

class SpentPage {
 public:
  SpentPage() {
    qvOverrideSetting("Limits", "TimeLimit", "1");
    work_.emplace();
    qvOverrideSetting("Limits", "TimeLimit", "");
    while (!qvPageWork::IsOver()) {
    }
  }

 private:
  std::optional<qvPageWork> work_;
};
