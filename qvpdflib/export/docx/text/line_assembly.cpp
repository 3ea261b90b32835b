/*
 * Holds the newest run back until the next one shows whether the two belong together. AttachToLine
 * asks in turn whether the new run replaces it, prints it again or continues it; failing that, a
 * level run is fitted to it, the older one goes to the layout and the new one is held. Runs are
 * compared in the space where their text is level, and turned ones get their place on the page
 * only as they leave. Finish must follow the last run, or that one stays behind.
 */
#include "export/docx/text/line_assembly.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "fonts/glyph_gaps.h"
#include "fonts/spaced_letters.h"
#include "platform/geometry.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// A comma or bracket from another font is not worth a run of its own.
bool IsStrayPunctuation(const zwDocxTextWriter& run, const zwDocxTextWriter& before) {
  // Callers must pass a run that has text, as this reads its first character before the size is
  // checked.
  const char16_t sign = run.text.front();
  const bool looks_the_same_bold = sign == u'.' || sign == u',';
  return run.text.size() == 1 && sign < 0x80 && !qvIsAsciiDigit(sign) &&
         !zwDocxIsUpper(ToUpper(sign)) && std::fabs(run.fontSize - before.fontSize) < 0.5f &&
         (run.bold == before.bold || looks_the_same_bold) && run.italic == before.italic &&
         zwDocxIsNearColor(run.textColor, before.textColor);
}

// Into a gap that was left for it. To which words it belongs is seen when the page is complete.
bool IsDrawnInto(const zwDocxTextWriter& run, const zwDocxTextWriter& before) {
  // With a right edge at 300 and a wide of 60, a run that starts left of 240 counts. The second
  // test catches what starts before a run that is itself narrower than that.
  return run.bounds.left < before.bounds.right - before.metrics.wide ||
         run.bounds.left < before.bounds.left;
}

// From the space in which it is level to the page. Only quarter turns are written as such.
void TurnToPage(zwDocxTextWriter& run) {
  const qvMatrix to_page = qvMatrix::Rotation(-run.rotation);
  const auto real = [](int twips) { return static_cast<float>(twips); };
  const DocxBox level = run.bounds;
  const DocxBox turned = DocxBox::Around(
      to_page.BoundsOf({real(level.left), real(level.top), real(level.right), real(level.bottom)}));
  // A quarter turn makes a box of 200 by 40 one of 40 by 200. At other angles the box keeps its
  // level size and only its centre moves to where the turned one has it.
  run.bounds = run.IsQuarterTurn() ? turned
                                   : level.Moved(turned.CenterX() - level.CenterX(),
                                                 turned.CenterY() - level.CenterY());
  run.firstBounds = run.bounds;
  run.baseline = run.bounds.top + run.ascent;
}

}  // namespace

void zwDocxLineAssembly::AttachToLine(std::unique_ptr<zwDocxTextWriter> run) {
  // Runs of different rotation are measured in differently turned spaces, so their edges and
  // baselines can't be compared.
  if (newest_ && newest_->rotation == run->rotation) {
    if (IsNamedBefore(*run)) {
      newest_ = std::move(run);
      return;
    }
    // Has to come before merging: a glyph narrower than a blank, drawn twice, would pass the gap
    // test there and double its letter. Closing the run keeps later pieces from becoming bold with
    // it.
    if (IsOverprint(*run)) {
      newest_->bold = newest_->closed = true;
      return;
    }
    if (TryMerge(*run)) return;
    if (run->rotation == 0) {
      AlignToPreviousLine(*run);
      DetectScript(*run);
      SnapToPreviousBaseline(*run);
    }
  }
  CompleteNewest();
  newest_ = std::move(run);
}

void zwDocxLineAssembly::Finish() {
  CompleteNewest();
}

bool zwDocxLineAssembly::IsNamedBefore(const zwDocxTextWriter& run) const {
  return newest_->names_sign && newest_->text == run.text && run.IsSameBaseline(*newest_) &&
         run.bounds.HorizontalGap(newest_->bounds) < run.metrics.blank;
}

// The same string again, or the piece that was merged last.
bool zwDocxLineAssembly::IsOverprint(const zwDocxTextWriter& run) const {
  // A third of the width at most, so that the second "l" of "ll", a whole letter further on, is
  // not taken for the first one again.
  const int tolerance = std::min(run.Width() / 3, run.metrics.blank / 2);
  return run.IsDuplicateOf(*newest_) ||
         (newest_->text.ends_with(run.text) && run.IsSameBaseline(*newest_) &&
          zwDocxIsNear(run.bounds.right, newest_->bounds.right, tolerance));
}

bool zwDocxLineAssembly::TryMerge(const zwDocxTextWriter& run) {
  zwDocxTextWriter& before = *newest_;
  const int blank = run.metrics.blank;
  const int gap = run.bounds.left - before.bounds.right;
  if (before.closed || before.script != 0 || run.hyperlink != before.hyperlink) return false;
  // For a blank of 50, gaps from -49 to 249 are left to the tests below.
  if (gap <= -blank || gap >= 5 * blank || run.tabStopX != 0 || before.IsCellBefore(run))
    return false;
  if (!run.IsSameBaseline(before) && !run.IsBaselineInside(before)) return false;
  if (!run.IsSameFormat(before) && !IsStrayPunctuation(run, before)) return false;
  if (run.rotation == 0 && gap > blank && !run.HasNoObstacleTo(before)) return false;
  if (run.HasPictureWordAfter(before)) return false;
  const bool holds_blank = before.trailingBlankWidth != 0 || run.leadingBlankWidth != 0;
  const float em = qvPointsToTwips(run.fontSize) * static_cast<float>(run.scale) / 100;
  // Spacing that is added after each letter is no gap, and tightening hides some of it: a gap of
  // 30 with spacing 10 and tightening 5 leaves 25.
  const int room =
      gap - std::max(run.characterSpacing, 0) + std::max(before.tightening, run.tightening);
  const bool with_blank = qvIsBlankGap(static_cast<float>(room), em, holds_blank);
  // Taken before the text grows, so it is the place that the blank is about to get. The places
  // ascend, which the binary search in CloseSpacedLetters relies on.
  if (with_blank && !holds_blank) blanks_for_gaps_.push_back(before.text.size());
  before.Append(run, with_blank);
  return true;
}

// Letters that are drawn one by one, with room between them, are still words. That shows only when
// all of them are there.
void zwDocxLineAssembly::CloseSpacedLetters() {
  // Emptied even if nothing is closed, since the places mean nothing in the next run's text.
  const std::vector<std::size_t> for_gaps = std::exchange(blanks_for_gaps_, {});
  constexpr std::size_t least_blanks = 2;
  if (for_gaps.size() < least_blanks) return;
  zwDocxTextWriter& run = *newest_;
  const float em = qvPointsToTwips(run.fontSize) * static_cast<float>(run.scale) / 100;
  // The first entry stands for the start of the text, so that gap i is the one before the letter
  // at ends[i].
  std::vector<qvLetterGap> gaps{{.holds_blank = true}};
  std::vector<std::size_t> ends;  // of the gaps: the letters behind them
  ends.push_back(0);
  for (std::size_t i = 1; i < run.text.size(); ++i) {
    if (run.text[i] == u' ') continue;
    const std::size_t before = ends.back();
    // From the end of the last letter's natural width to the next letter. With advances of 120 and
    // 50 for a letter and its blank, and a natural width of 100, the room is 70.
    const int room = std::accumulate(run.advances.begin() + static_cast<std::ptrdiff_t>(before),
                                     run.advances.begin() + static_cast<std::ptrdiff_t>(i),
                                     -run.naturalAdvances[before]);
    // A single blank that TryMerge put in for a gap doesn't count as one; a blank from the page or
    // several in a row do.
    const bool holds_blank =
        i - before > 1 && !(i - before == 2 && std::ranges::binary_search(for_gaps, i - 1));
    gaps.push_back({static_cast<float>(room) / em, holds_blank, run.text[before], run.text[i]});
    ends.push_back(i);
  }
  const std::vector<bool> is_spaced = qvFindSpacedLetters(gaps);
  std::vector<float> closed;
  // Backwards, so that removing a blank leaves the places of the earlier letters valid.
  for (std::size_t i = gaps.size(); i-- > 1;) {
    if (!is_spaced[i]) continue;
    closed.push_back(gaps[i].room * em);
    if (ends[i] - ends[i - 1] > 1) run.RemoveBlank(ends[i] - 1);
  }
  run.characterSpacing += zwDocxRoundToTwips(qvLetterSpacingOf(std::move(closed), em));
}

void zwDocxLineAssembly::AlignToPreviousLine(zwDocxTextWriter& run) const {
  const zwDocxTextWriter& before = *newest_;
  if (run.IsSameBaseline(before)) run.baseline = before.baseline;
  const int tolerance = zwDocxPercentOf(before.Height(), 2);
  const int to_top = before.bounds.top - run.bounds.top;
  const int to_bottom = before.bounds.bottom - run.bounds.bottom;
  if (to_top != 0 && std::abs(to_top) <= tolerance) {
    run.Offset(0, to_top);
  } else if (std::abs(to_bottom) <= tolerance) {
    run.Offset(0, to_bottom);
  }
  const int to_left = before.bounds.left - run.bounds.left;
  // Baselines grow downwards, so this is a run on a lower line; it takes over a left edge less
  // than 1.5 points away.
  if (run.baseline > before.baseline + before.textHeight / 2 && std::abs(to_left) < 30)
    run.Offset(to_left, 0);
}

void zwDocxLineAssembly::DetectScript(zwDocxTextWriter& run) const {
  zwDocxTextWriter& before = *newest_;
  const int gap = run.bounds.left - before.bounds.right;
  if (!run.bounds.MeetsVertically(before.bounds) || IsDrawnInto(run, before)) return;
  if (zwDocxIsNear(run.baseline, before.baseline, 5)) return;
  // A further piece of the same script is compared with the baseline from before the shift, as the
  // held run's own has been moved already.
  if (before.script != 0 && zwDocxIsNear(run.baseline, before.baselineBeforeShift, 40) &&
      run.textHeight < before.textHeight * 5 / 4 && gap <= 2 * before.metrics.wide) {
    run.script = before.script;
    run.baselineBeforeShift = before.baselineBeforeShift;
    run.baseline = before.baseline;
    run.fontSize = before.fontSize;
    return;
  }
  // The held run may be the script, as with a raised sign before its word, so it can still change
  // here.
  zwDocxTextWriter& smaller = run.textHeight < before.textHeight ? run : before;
  const zwDocxTextWriter& bigger = &smaller == &run ? before : run;
  if (gap <= 2 * bigger.metrics.mean) smaller.BecomeScriptOf(bigger);
}

void zwDocxLineAssembly::SnapToPreviousBaseline(zwDocxTextWriter& run) const {
  const zwDocxTextWriter& before = *newest_;
  const int gap = run.bounds.left - before.bounds.right;
  if (run.script != 0 || before.script != 0 || gap >= 2 * run.metrics.blank ||
      IsDrawnInto(run, before))
    return;
  // The letters of some logos go up and down.
  const bool is_in_word = std::abs(gap) < run.metrics.blank && before.trailingBlankWidth == 0 &&
                          std::fabs(run.fontSize - before.fontSize) < 0.5f;
  // Two points of tolerance, but within a word a third of the text height: 80 twips for a height
  // of 240. Scripts were found before this, so they are not flattened.
  if (zwDocxIsNear(run.baseline, before.baseline, is_in_word ? run.textHeight / 3 : 40))
    run.baseline = before.baseline;
}

// Labels are looked for only now: "1." may be the beginning of "1.5".
void zwDocxLineAssembly::CompleteNewest() {
  if (!newest_) return;
  // Comes first because it changes text and spacing, which have to be settled before the style is
  // registered and a label is looked for.
  CloseSpacedLetters();
  newest_->RegisterRunStyle();
  if (newest_->rotation != 0) {
    TurnToPage(*newest_);
  } else if (newest_->script == 0) {
    if (auto label = layout_.package.Lists().DetectListLabel(*newest_, completed_))
      layout_.AddRun(std::move(label));
  }
  // The layout owns the run from here on; the pointer it answers is kept for the next label
  // search.
  completed_ = layout_.AddRun(std::move(newest_));
}
