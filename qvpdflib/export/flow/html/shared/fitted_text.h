// A browser sets text in another face than the document's. Spacing brings each run to the length
// that it has on the page; a line that would need too much of that is narrowed or widened.
#pragma once

#include <string>

#include "export/flow/drawn_text/drawn_line.h"

namespace html {

// Without these a browser rounds the width of each letter, and moves pairs together.
inline constexpr std::string_view exact_widths_style =
    "text-rendering:geometricPrecision; font-kerning:none; font-variant-ligatures:none;";

// For the box of a line that is read from the right: where the browser's face is wider or narrower,
// the line still begins where it should. Its runs stand from the left within a span.
inline constexpr std::string_view keeps_right_end = "direction:rtl; ";
inline constexpr std::string_view opening_from_left =
    "<span style=\"direction:ltr; unicode-bidi:isolate; \">";

struct RunSpacing {
  float letters = 0;  // twips
  float words = 0;

  // As style rules; nothing for what is 0, unless another spacing may be inherited.
  std::string ToStyle(bool overrides = false) const;
};

// The factor by which the line's glyphs are made wider.
float ChooseStretch(const qvDrawnLine& line);
// For a run that is drawn with that factor.
RunSpacing FitRun(const qvDrawnRun& run, float stretch);
// From the line as it is set, level and unstretched, to the page.
qvMatrix ShapeOfLine(const qvDrawnLine& line, float stretch);

// The face, and what a browser takes that doesn't have it: "'Arial',sans-serif".
std::string FontFamilies(const qvDrawnFont& font);
// What colour and font don't say: opacity, hollow letters, direction, and the rise above the
// baseline.
std::string ExtraStyleOf(const qvDrawnRun& run);

}  // namespace html
