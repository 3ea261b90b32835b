// A line is one box in the style of its longest run; the other runs are spans within it.
#include "export/flow/html/html5/html5_dc.h"
#include "export/flow/html/html5/svg_shapes.h"
#include "export/flow/html/shared/fitted_text.h"

namespace html {
namespace {

// Kept apart from the font style because CSS draws the rules of an outer element through
// everything inside it, and a span can't switch them off. So even the main run gets its rules on a
// span of its own.
std::string StyleOfRules(const qvDrawnStyle& style) {
  if (!style.underline && !style.strike_out) return {};
  return std::string("text-decoration:") + (style.underline ? " underline" : "") +
         (style.strike_out ? " line-through; " : "; ");
}

}  // namespace

std::string qvHtml5DC::StyleOfFont(const qvDrawnStyle& style) {
  return (Markup() << "font-family:" << FontFamilies(*style.font) << "; font-size:"
                   << ToPoints(style.size) << "pt; font-weight:" << (style.bold ? 700 : 400)
                   << ";font-style:" << (style.italic ? "italic" : "normal") << "; color:#"
                   << ColorToHex(style.color) << "; ")
      .Take();
}

void qvHtml5DC::WriteLine(qvDrawnLine line) {
  // This may change the runs, so it comes before main is taken, which refers into the line and is
  // compared by address below.
  if (!field_) LinkWords(line);
  const qvDrawnRun& main = line.GetMainRun();
  // Text of a form field is collected, not written. A style that is already set marks a further
  // line, which is joined with a blank: "one" and "two" become "one two". The place is that of the
  // first line, the style that of the last.
  if (field_) {
    if (field_->style)
      field_->shown_text += u' ';
    else
      field_->first_line = line.GetBounds();
    field_->shown_text += line.GetText();
    field_->style = main.style;
    return;
  }
  Enter(CoreOf(line), line.clip, AsShown(State().transparency));
  // One stretch serves the whole line, since the transform is on its box. What a run lacks or has
  // too much is made up by its spacing.
  const float stretch = ChooseStretch(line);
  const qvMatrix shape = ShapeOfLine(line, stretch);
  const float ascent = main.style.font->ascent * main.style.size;
  const qvPointF up = shape.ApplyVector({0, -ascent});
  // The box starts one ascent above the baseline, measured along the turned line. The width is
  // divided by the stretch because the transform multiplies it again: 200 at 0.8 is written as
  // 250.
  const qvRectF box = qvRectF{0, 0, line.GetWidth() / stretch, ascent}.Offset(line.origin.x + up.x,
                                                                              line.origin.y + up.y);
  markup_ << "<div style=\"position:absolute; margin:0pt; z-index=6; " << ToPointBox(box) << "\n"
          << StyleOfFont(main.style) << FitRun(main, stretch).ToStyle()
          << "line-height:" << ToPoints(ascent + main.style.font->descent * main.style.size)
          << "pt; ";
  if (!shape.IsIdentity()) markup_ << TransformStyle(shape);
  markup_ << "white-space:nowrap; \" >\n";
  for (const qvDrawnRun& run : line.runs) {
    std::string style = ExtraStyleOf(run) + StyleOfRules(run.style);
    // Spans inherit from the line, so a run writes its spacing even when it is 0. The line height
    // of 0 keeps a span from pushing the line apart.
    if (&run != &main)
      style += StyleOfFont(run.style) + FitRun(run, stretch).ToStyle(true) + "line-height:0;";
    const std::string link = AttributesOfLink(run.style.link);
    if (!link.empty()) markup_ << "<a" << link << " style=\"color:inherit;text-decoration:none;\">";
    if (!style.empty()) markup_ << "<span style=\"" << style << "\">";
    markup_ << TextOfPlacedRun(run, stretch) << (style.empty() ? "" : "</span>")
            << (link.empty() ? "" : "</a>");
  }
  markup_ << "\n</div>\n";
}

}  // namespace html
