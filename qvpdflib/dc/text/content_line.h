// A line of the engine's own text as if a content had shown it, so that a device needs only one
// way to take characters. The font must outlive it.
#pragma once

#include <vector>

#include "dc/text/text_line.h"
#include "fonts/font.h"

class qvContentLine : public qvTextLine {
 public:
  qvContentLine(const qvPDFFont& font, const qvTextRun& run, bool reversed = false)
      : qvTextLine(font, run, reversed), font_(font), places_(Places()) {}

  // Good as long as the line.
  qvContentText AsContentText() const {
    return {font_, Codes(), places_, ToPage().Apply({Width(), 0}), EmToPage()};
  }

 private:
  const qvPDFFont& font_;
  std::vector<qvPointF> places_;
};
