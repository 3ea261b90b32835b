// A paragraph of one line: what stands on one baseline without a wide gap, however many operators
// have drawn it. Lengths are twips on paper.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dc/drawing/graphics_state.h"
#include "export/flow/drawn_text/drawn_font.h"

struct qvDrawnStyle {
  std::shared_ptr<const qvDrawnFont> font;
  float size = 0;     // of an em
  float stretch = 1;  // of the glyphs along the line
  COLORREF color = 0;
  float opacity = 1;
  TextRenderMode mode = TextRenderMode::Fill;
  bool bold = false;  // also where the page imitates these two
  bool italic = false;
  bool underline = false;
  bool strike_out = false;
  std::string link = {};  // UTF-8, as the document has it

  bool IsVisible() const { return qvPaintsText(mode); }
  friend bool operator==(const qvDrawnStyle&, const qvDrawnStyle&) = default;
};

// Characters of one style. The runs of a line touch: a blank between two belongs to the first.
struct qvDrawnRun {
  qvDrawnStyle style;
  float rise = 0;  // above the line's baseline
  // As it is typed, with ligatures as their letters and without control characters.
  std::u16string text = {};
  // Along the line, from the left: where each unit begins, and where the last one ends. Where
  // letters are read from the right, only the first and the last of these belong to it.
  std::vector<float> places = {};
  bool has_right_to_left = false;  // some of its letters
  bool is_from_right = false;      // the run as a whole

  float GetWidth() const { return places.back() - places.front(); }
  // How long these units are in the font's named face, stretched, without any spacing.
  float MeasureNaturally(std::size_t first = 0, std::size_t end = std::u16string::npos) const;
};

struct qvDrawnLine {
  qvPointF origin;                    // where its baseline begins
  float angle = 0;                    // degrees, counter-clockwise, from 0 to below 360
  qvClipRef clip;                     // as the device had it
  std::vector<qvDrawnRun> runs = {};  // one at least; all are visible, or none

  float GetWidth() const { return runs.back().places.back(); }
  // The longest one; the line has its baseline.
  const qvDrawnRun& GetMainRun() const;
  // How far its runs reach from the baseline, in their named faces.
  float GetAscent() const;
  float GetDescent() const;
  // Turned as it is.
  qvRectF GetBounds() const;
  // Then its runs are read from the last to the first.
  bool IsRightToLeft() const { return GetMainRun().is_from_right; }
  std::u16string GetText() const;
};

// That of a line which runs this way. What is less than one degree off a quarter turn is that turn.
float qvAngleOfDirection(qvPointF direction);
