// Where the characters of a line stand. Devices, the text formatter and exporters measure with
// this, so that a line is as long everywhere as it is drawn.
#pragma once

#include <span>
#include <vector>

#include "dc/text/text_run.h"
#include "fonts/line_font.h"
#include "platform/geometry.h"

// Heights in twips, at the font's size.
float qvLineAscent(const IqvLineFont& font);
float qvLineDescent(const IqvLineFont& font);

class qvTextLine {
 public:
  // Reversed lines begin with their last character.
  qvTextLine(const IqvLineFont& font, const qvTextRun& run, bool reversed = false);

  std::span<const IqvLineFont::Code> Codes() const { return codes_; }
  // Of each code, with all spacing; twips along the line.
  std::span<const float> Advances() const { return advances_; }
  float Width() const { return width_; }

  // From the line's own space (twips from the start of the baseline, y downwards) to the page. What
  // is raised has a baseline of its own.
  const qvMatrix& ToPage() const { return to_page_; }
  qvPointF Start() const { return to_page_.Apply({0, 0}); }
  // Of each code on the baseline, and from the em square to twips, as fonts take them.
  std::vector<qvPointF> Places() const;
  qvMatrix EmToPage() const;
  void Draw(IqvGlyphTarget& target) const;

  // Lines through and below the text.
  struct Rule {
    qvPointF from;
    qvPointF to;
    float width = 0;
  };
  std::vector<Rule> Rules() const;

 private:
  const IqvLineFont& font_;
  std::vector<IqvLineFont::Code> codes_;
  std::vector<float> advances_;
  float width_ = 0;
  float horizontal_scale_ = 1;
  float rise_ = 0;
  qvMatrix to_page_;
};
