// A browser sets text in another face than the document's. Spacing brings each run to the length
// that it has on the page; a line that would need too much of that is narrowed or widened.
#pragma once

#include <string>

#include "export/flow/drawn_text/drawn_line.h"

namespace html {

// Without these a browser rounds the width of each letter, and moves pairs together.
inline constexpr std::string_view exact_widths_style =
    "text-rendering:geometricPrecision; font-kerning:none; font-variant-ligatures:none;";

struct RunSpacing {
  float letters = 0;  // twips
  float words = 0;

  // As style rules; nothing for what is 0, unless another spacing may be inherited.
  std::string ToStyle(bool overrides = false) const;
};

// The factor by which the line's glyphs are made wider. What is read from the right has no part in
// it.
float ChooseStretch(const qvDrawnLine& line);
// For a run that is drawn with that factor.
RunSpacing FitRun(const qvDrawnRun& run, float stretch);
// From the line as it is set, level and unstretched, to the page.
qvMatrix ShapeOfLine(const qvDrawnLine& line, float stretch);

// The face, and what a browser takes that doesn't have it: "'Arial',sans-serif".
std::string FontFamilies(const qvDrawnFont& font);
// The run's text as it goes into a line that is drawn with that factor. Nobody knows the face from
// which a browser takes Arabic or Hebrew letters, so these are brought to their length by the
// browser.
std::string TextOfPlacedRun(const qvDrawnRun& run, float stretch);

// What colour and font don't say: opacity, hollow letters, direction, and the rise above the
// baseline.
std::string ExtraStyleOf(const qvDrawnRun& run);

}  // namespace html
