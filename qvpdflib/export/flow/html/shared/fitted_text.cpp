#include "export/flow/html/shared/fitted_text.h"

#include <algorithm>
#include <cmath>

#include "export/flow/html/shared/markup.h"
#include "platform/text.h"

namespace html {
namespace {

// Of the letters or of the blanks of some text.
struct Lengths {
  float on_page = 0;
  float in_face = 0;  // unstretched
  float count = 0;
  float ems = 0;  // one for each character

  float RoomOfEach(float stretch) const {
    return count > 0 ? (on_page / stretch - in_face) / count : 0;
  }
};

void MeasureRun(const qvDrawnRun& run, Lengths& letters, Lengths& blanks) {
  // Letters that join their neighbours have no widths of their own.
  if (run.has_right_to_left) {
    const auto count = static_cast<float>(run.text.size());
    letters.on_page += run.GetWidth();
    letters.in_face += run.MeasureNaturally() / run.style.stretch;
    letters.count += count;
    letters.ems += count * run.style.size;
    return;
  }
  for (std::size_t at = 0; at < run.text.size();) {
    const std::size_t start = at;
    const bool is_blank = NextCharacter(run.text, at) == ' ';
    const float natural = run.MeasureNaturally(start, at) / run.style.stretch;
    Lengths& lengths = is_blank ? blanks : letters;
    lengths.on_page += run.places[at] - run.places[start];
    lengths.in_face += natural;
    // A mark has no spacing of its own.
    if (natural > 0) ++lengths.count, lengths.ems += run.style.size;
  }
}

}  // namespace

std::string RunSpacing::ToStyle(bool overrides) const {
  Markup style;
  if (overrides || ToPoints(words) != 0) style << "word-spacing:" << ToPoints(words) << "pt; ";
  if (overrides || ToPoints(letters) != 0)
    style << "letter-spacing:" << ToPoints(letters) << "pt; ";
  return style.Take();
}

float ChooseStretch(const qvDrawnLine& line) {
  // In em. Closer letters touch, and those further apart are taken for words.
  constexpr float closest = -0.04f, furthest = 0.07f;
  Lengths letters, blanks;
  for (const qvDrawnRun& run : line.runs) {
    if (!run.has_right_to_left) MeasureRun(run, letters, blanks);
  }
  const float own = line.GetMainRun().style.stretch;
  if (!(letters.in_face + closest * letters.ems > 0 && letters.on_page > 0)) return own;
  const auto with_spacing = [&](float em) {
    return letters.on_page / (letters.in_face + em * letters.ems);
  };
  const float fitting = std::clamp(own, with_spacing(furthest), with_spacing(closest));
  return std::clamp(fitting, own * 0.5f, own * 1.2f);
}

RunSpacing FitRun(const qvDrawnRun& run, float stretch) {
  Lengths letters, blanks;
  MeasureRun(run, letters, blanks);
  const float of_letters = letters.RoomOfEach(stretch);
  return {of_letters, blanks.count > 0 ? blanks.RoomOfEach(stretch) - of_letters : 0};
}

qvMatrix ShapeOfLine(const qvDrawnLine& line, float stretch) {
  const qvMatrix stretched = qvMatrix::Scale(stretch, 1);
  return line.angle == 0 ? stretched : stretched.Then(qvMatrix::Rotation(-line.angle));
}

std::string FontFamilies(const qvDrawnFont& font) {
  const char* const kind = font.family == qvFontFamily::Roman    ? ",serif"
                           : font.family == qvFontFamily::Modern ? ",monospace"
                                                                 : ",sans-serif";
  return QuoteForStyle(font.name.empty() ? "Arial" : WideToUTF8(font.name)) + kind;
}

std::string TextOfPlacedRun(const qvDrawnRun& run, float stretch) {
  if (!run.has_right_to_left) return EscapeText(run.text);
  const double length = ToPoints(run.GetWidth() / stretch);
  const qvDrawnStyle& look = run.style;
  Markup text;
  // A browser draws no picture without a height; its lower edge stands on the baseline.
  text << "<svg style=\"display:inline-block; overflow:visible; width:" << length
       << "pt; height:1px; letter-spacing:0; word-spacing:0; \"><text x=\""
       << (run.is_from_right ? "100%" : "0") << "\" y=\"1\" textLength=\"" << length
       << "pt\" lengthAdjust=\"spacingAndGlyphs\" style=\"white-space:pre; "
       << (qvFillsText(look.mode) ? "fill:currentColor; "
                                  : "fill:none; stroke:currentColor; stroke-width:0.03em; ");
  // Rules of the surrounding text end at a picture.
  if (look.underline || look.strike_out) {
    text << "text-decoration:" << (look.underline ? " underline" : "")
         << (look.strike_out ? " line-through" : "") << "; ";
  }
  text << "\">" << EscapeText(run.text) << "</text></svg>";
  return text.Take();
}

std::string ExtraStyleOf(const qvDrawnRun& run) {
  Markup style;
  if (run.style.opacity < 1) style << "opacity:" << run.style.opacity << "; ";
  if (!qvFillsText(run.style.mode))
    style << "-webkit-text-stroke-width:0.03em; -webkit-text-fill-color:transparent; ";
  // The runs of a line stand from the left, however each of them is read.
  if (run.has_right_to_left)
    style << "direction:" << (run.is_from_right ? "rtl" : "ltr") << "; unicode-bidi:isolate; ";
  if (run.rise != 0) style << "position:relative; top:" << ToPoints(-run.rise) << "pt; ";
  return style.Take();
}

}  // namespace html
