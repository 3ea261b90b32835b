// Collects the text of a page in the order in which it is drawn: a blank where there is a gap, a
// new line where the baseline changes.
#pragma once

#include <string>

#include "report/pages/contenttarget.h"

class qvTextTarget : public IqvContentTarget {
 public:
  void DrawText(const qvContentState& state, const qvContentText& text) override;
  // UTF-8; every line ends with a line end.
  std::string TakeText();

 private:
  void BeginAt(qvPointF place, qvPointF direction, double size);

  std::u16string text_;
  bool has_line_ = false;
  qvPointF end_;        // of the last character
  qvPointF direction_;  // of its line, one twip long
};
