/*
 * Hands the look of rules and low boxes to the runs they lie on. The runs that a shape touches are
 * judged one by one, by its height on the line for a rule, by colour and size for a box. If those
 * that fit cover enough of its width, they are cut at its edges and decorated, and the shape is
 * dropped. Otherwise it stays, but goes behind the text or is moved off it. A run takes each
 * decoration once, so the order of the shapes counts.
 */
#include "export/docx/structure/decorations.h"

#include <algorithm>
#include <cmath>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

enum class Decoration { None, Underline, Strike, Highlight };

constexpr int kHighestHighlight = 500;
// Coverage has to exceed this in whole percent: of a width of 1000, 809 gives 80 and is too
// little, 810 is enough.
constexpr int kLeastCoverage = 80;  // percent of the shape's width

// Both of them, which the cells of a map have anywhere.
bool EndsBetweenWords(const zwDocxShapeWriter& rule, const zwDocxTextWriter& run) {
  // Digits, signs and scripts without case are no letters here, so an edge beside them passes.
  const auto is_letter = [](char16_t c) { return ToUpper(c) != ToLower(c); };
  const auto is_between = [&](int x) {
    // With 3 characters of "one two" before the edge, it stands between "e" and a blank and
    // passes; with 2 it would cut the word.
    const std::size_t next = run.CountCharactersBefore(x);
    return next == 0 || next >= run.text.size() || !is_letter(run.text[next - 1]) ||
           !is_letter(run.text[next]);
  };
  return is_between(rule.bounds.left) && is_between(rule.bounds.right);
}

// As do the lines of a grid in which signs stand.
bool MeetsUprightRule(const zwDocxShapeWriter& rule, const zwDocxTextWriter& run) {
  return run.layout->shapes.Any(rule.bounds.Inflated(20), [&](const zwDocxShapeWriter& other) {
    return other.IsVerticalRule(run.Height());
  });
}

// A line has no height, only its pen's width.
int GetThickness(const zwDocxShapeWriter& rule) {
  const float pen = rule.line_color == qvNoColor ? 0 : rule.pen.GetWidth();
  return std::max(rule.Height(), zwDocxRoundToTwips(pen));
}

Decoration DecorationByRule(const zwDocxShapeWriter& rule, const zwDocxTextWriter& run) {
  constexpr float thickest = 0.2f, lowest_strike = 0.15f, highest_strike = 0.45f;  // em
  const zwDocxOptions& options = run.GetSettings();
  const float em = qvPointsToTwips(run.fontSize);
  const int from_middle = std::abs(rule.bounds.CenterY() - run.bounds.CenterY());
  // At 12 points an em is 240 twips, so a rule may be up to 48 thick.
  if (static_cast<float>(GetThickness(rule)) > thickest * em) return Decoration::None;
  // For a run from 1000 to 1240, a rule at 1200 is 40 from the bottom and 80 from the middle, so
  // it underlines. One at 1170 is nearer the middle and can only strike.
  if (std::abs(rule.bounds.CenterY() - run.bounds.bottom) < from_middle)
    return options.GenerateUnderlinedText && !run.underline ? Decoration::Underline
                                                            : Decoration::None;
  // Positive above the baseline, as y grows downwards. At 12 points a strike lies more than 36 and
  // less than 108 twips above it.
  const float rise = static_cast<float>(run.baseline - rule.bounds.CenterY()) / em;
  const bool strikes = options.GenerateStrikeThroughText && !run.strike && rise > lowest_strike &&
                       rise < highest_strike && EndsBetweenWords(rule, run) &&
                       !MeetsUprightRule(rule, run);
  return strikes ? Decoration::Strike : Decoration::None;
}

// On white paper nobody could read it.
bool NeedsItsGround(COLORREF text) {
  constexpr COLORREF light = 0xC0;
  return text != qvNoColor && (text & 0xFF) >= light && (text >> 8 & 0xFF) >= light &&
         (text >> 16 & 0xFF) >= light;
}

Decoration DecorationByBox(const zwDocxShapeWriter& box, const zwDocxTextWriter& run) {
  const int middle = run.bounds.CenterY();
  const bool is_plain = box.fill_style == FillStyle::Solid &&
                        (box.line_color == qvNoColor || box.line_color == box.fill_color);
  // The box may be half as high again as the run, 360 for 240. Its colour needs a highlight name,
  // unless the text is too light to be read without it.
  const bool highlights = run.GetSettings().GenerateHighLightedText && !run.highlight && is_plain &&
                          box.Height() <= run.Height() * 3 / 2 && middle > box.bounds.top &&
                          middle < box.bounds.bottom &&
                          (!zwDocxHighlightName(box.fill_color).empty() ||
                           (NeedsItsGround(run.textColor) && box.fill_color != qvNoColor)) &&
                          !zwDocxIsNearColor(box.fill_color, run.textColor);
  return highlights ? Decoration::Highlight : Decoration::None;
}

// Must not be given None, which would end up as a highlight.
void Decorate(zwDocxTextWriter& run, Decoration decoration, const zwDocxShapeWriter& shape) {
  if (decoration == Decoration::Underline) {
    run.underline = GetThickness(shape);
    run.underlineColor = shape.PaintColor() & 0xFFFFFF;
  } else if (decoration == Decoration::Strike) {
    run.strike = true;
  } else {
    run.highlight = true;
    run.highlightColor = shape.fill_color & 0xFFFFFF;
  }
  run.RegisterRunStyle();
}

// By a white box between them, so that a title stands within the rule.
bool IsHiddenBehind(const zwDocxTextWriter& run, const zwDocxShapeWriter& rule) {
  const DocxBox crossing{run.bounds.left, rule.bounds.top, run.bounds.right, rule.bounds.bottom};
  return run.layout->shapes.Any(crossing, [&](const zwDocxShapeWriter& box) {
    return box.drawOrder > rule.drawOrder && box.drawOrder < run.drawOrder && box.IsPlainBox() &&
           box.bounds.Inflated(20).Contains(crossing);
  });
}

// To whichever side is nearer.
void zwDocxMoveShapeOffRun(zwDocxShapeWriter& shape, const zwDocxTextWriter& run) {
  if (!shape.bounds.MeetsVertically(run.bounds) || IsHiddenBehind(run, shape)) return;
  // A run from 1000 to 1240 and a rule from 1200 to 1210 give 211 up and 41 down, so the rule
  // moves down to 1241. When both are equal it goes down too.
  const int up = shape.bounds.bottom - run.bounds.top + 1;
  const int down = run.bounds.bottom - shape.bounds.top + 1;
  shape.bounds = shape.bounds.Moved(0, up < down ? -up : down);
}

// True when the shape has become a property of the runs.
bool TurnIntoDecoration(zwDocxShapeWriter& shape, bool is_rule, zwDocxPageLayout& page) {
  std::vector<std::pair<zwDocxTextWriter*, Decoration>> found;
  std::int64_t covered = 0;
  for (zwDocxTextWriter* const run : page.runs.Collect(shape.bounds)) {
    const int shared = run->bounds.HorizontalOverlap(shape.bounds);
    if (run->rotation != 0 || shared <= 0) continue;
    const Decoration decoration =
        is_rule ? DecorationByRule(shape, *run) : DecorationByBox(shape, *run);
    if (decoration == Decoration::None) continue;
    found.emplace_back(run, decoration);
    covered += shared;
  }

  if (100 * covered / shape.Width() <= kLeastCoverage) {
    for (const auto& [run, decoration] : found) {
      if (decoration == Decoration::Highlight)
        shape.behind_text = true;
      else
        zwDocxMoveShapeOffRun(shape, *run);
    }
    return false;
  }
  bool is_used = false;
  for (const auto& [run, decoration] : found) {
    // A marker is taken whole, other runs only within the shape's edges. If no run can be used,
    // the shape stays.
    if (!run->marker && !page.CutRun(*run, shape.bounds.left, shape.bounds.right)) continue;
    Decorate(*run, decoration, shape);
    is_used = true;
  }
  return is_used;
}

}  // namespace

void zwDocxGenerateTextDecorations(zwDocxPageLayout& page) {
  for (zwDocxShapeWriter* const shape : page.shapes) {
    const bool is_rule = shape->IsHorizontalRule(10);
    if (is_rule || shape->IsSmallRectangle(0, kHighestHighlight))
      shape->detached = TurnIntoDecoration(*shape, is_rule, page);
  }
  // Waits until the loop has ended, as that walks the same list.
  page.shapes.RemoveDetached();
}
