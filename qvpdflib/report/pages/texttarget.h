// Collects the text of a page in the order in which it is drawn: a blank where there is a gap, a
// new line where the baseline changes. Objects draw themselves on it like on any device.
#pragma once

#include <string>

#include "dc/qvdc.h"

class qvTextTarget : public qvDC {
 public:
  bool TakeText(const qvContentText& text) override;
  float DrawText(const qvTextRun& run) override;

  // UTF-8; every line ends with a line end.
  std::string Finish();

 protected:
  const std::u16string& GetText() const { return text_; }
  // After each code that has added so many characters to the text.
  virtual void OnCode(const qvContentText& /*text*/, std::size_t /*code*/, std::size_t /*count*/) {}

 private:
  void BeginAt(qvPointF place, qvPointF direction, double size);

  std::u16string text_;
  bool has_line_ = false;
  qvPointF end_;        // of the last character
  qvPointF direction_;  // of its line, one twip long
};
