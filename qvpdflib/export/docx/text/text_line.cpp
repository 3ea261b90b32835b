/*
 * Gathers the runs of one line and judges what belongs on it. AddRun keeps the baseline, the
 * greatest height and the bounds up to date, and IsOnSameLine measures a new run against them and
 * against the last one added.
 */
#include "export/docx/text/text_line.h"

#include "export/docx/text/text_writer.h"

void zwDocxTextLine::AddRun(zwDocxTextWriter& run) {
  // Small raised or lowered runs don't say where the line is.
  if (runs.empty() || (!run.dropCapital && run.textHeight > tallest_ * 5 / 4)) {
    // After a run of height 200, one of 251 takes over the baseline and one of 250 doesn't.
    baseline = run.baseline;
  } else if (!run.dropCapital &&
             zwDocxIsNear(run.baseline, baseline, zwDocxPercentOf(run.textHeight, 5))) {
    // Places grow downwards, so the lower of two near baselines is kept.
    baseline = std::max(baseline, run.baseline);
  }
  tallest_ = std::max(tallest_, run.textHeight);
  ExtendBounds(run);
  wrap = run.wrap;
  runs.push_back(&run);
}

bool zwDocxTextLine::HasTabs() const {
  return std::ranges::any_of(runs, [](const auto* run) { return run->tabGap != 0; });
}

bool zwDocxTextLine::IsOnSameLine(const zwDocxTextWriter& run) const {
  // A sign between two lines must not make one of them.
  if (!zwDocxIsNear(run.baseline, baseline, std::max(tallest_, run.textHeight) * 3 / 4))
    return false;
  const zwDocxTextWriter& last = *runs.back();
  if (run.IsSameBaseline(last) ||
      zwDocxIsNear(run.baseline, baseline, zwDocxPercentOf(run.textHeight, 5)))
    return true;
  if (!run.IsBaselineInside(*this) && !last.IsBaselineInside(run)) return false;
  return last.HasMarker() || run.fontWriter != last.fontWriter ||
         run.bounds.HorizontalOverlap(last.bounds) <= run.metrics.blank;
}

bool zwDocxTextLine::IsStretched() const {
  int first_gap = 0, gaps = 0;
  bool words_differ = false;
  for (std::size_t i = 1; i < runs.size(); ++i) {
    const zwDocxTextWriter &before = *runs[i - 1], &run = *runs[i];
    const int gap = run.bounds.left - before.bounds.right;
    if (gap < run.metrics.blank / 2) continue;
    if (gaps++ == 0) first_gap = gap;
    // Each gap is compared with the first, so small differences can't add up along the line.
    if (!zwDocxIsNear(gap, first_gap, 10) || gap > 16 * run.metrics.blank) return false;
    words_differ = words_differ || !zwDocxIsNear(before.Width(), run.Width(), run.metrics.blank);
  }
  // Columns of equal width would have gaps just as even, so some of the words must differ in
  // width.
  return gaps >= 2 && words_differ;
}
