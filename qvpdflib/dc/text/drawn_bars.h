// Finds the codes for machines among the texts of a document. Whoever writes characters keeps one
// of these and draws what it names, since other fonts show letters there.
#pragma once

#include <map>

#include "dc/text/text_run.h"
#include "fonts/bar_fonts.h"
#include "fonts/font.h"

class IqvDrawingOwner;

class qvDrawnBars {
 public:
  // Whether the text is a row of bars. The owner runs the glyphs of Type 3 fonts.
  bool Has(const qvContentText& text, IqvDrawingOwner* owner);

 private:
  struct Judgement {
    qvRef<qvPDFFont> font;  // kept, so that its address means no other
    bool has_bars = false;
  };
  std::map<const qvPDFFont*, Judgement> procedures_;
  qvBarFonts programs_;
};
