/*
 * Decides whether a run on the baseline of a paragraph's last run joins that paragraph or should
 * try another. CheckLine asks its questions in a fixed order, and the first that applies gives the
 * ruling together with its reason. Gaps, labels and sizes are judged before the shapes between the
 * two are collected; CheckShapesInLine and CheckWideGap settle what is left. A run that joins may
 * also leave something in the inherited state: the gap for a tab stop, or the shapes that stand in
 * the line.
 */
#include "export/docx/text/continuation_rules.h"

#include <cmath>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/characters.h"
#include "platform/units.h"

namespace {

// Whether a run on the baseline of the last one goes on with that line.
class DocxSameLineRules final : public DocxContinuationRules {
 public:
  DocxSameLineRules(const zwDocxTextWriter& run, const zwDocxParagraph& paragraph)
      : DocxContinuationRules(run, paragraph) {}

 private:
  Ruling CheckLine() override {
    constexpr int close_gap = 3, least_tab = 4;  // blanks
    const int blank = last_.metrics.blank;
    if (IsAcrossSeparator()) return {TryAnother, "a gutter parts them on their line"};
    if (gap_left_ > spacing_limit_) return {TryAnother, "it stands left of the paragraph"};
    if (IsInNextCell()) return {TryAnother, "a rule parts them as cells"};
    // Runs that overlap have a negative gap and join here too, so whatever must part them has to
    // be asked before.
    if (line_gap_ < word_gap * blank) return {Joins, "it follows on the line like a word"};
    if (run_.HasPictureWordAfter(last_))
      return JoinAtTabStop("a word between them stays in the picture");
    if (last_.HasMarker() && !paragraph_.marker && paragraph_.runs.size() == 1 &&
        IsFreeAfterLabel())
      return {Joins, "it follows a label on its line"};
    if (!HasFittingSize()) return {TryAnother, "on the line, it has quite another size"};
    if (StandsBesideProse()) return {TryAnother, "both are lines of prose"};
    // This has to be filled before CheckShapesInLine and IsMarginLabel, which read it.
    between_ = zwDocxShapesGroupWriter::FindShapesBetween(run_, paragraph_);
    if (AreAllRules(between_)) return {TryAnother, "rules part them on their line"};
    // With blanks of 60, a gap of 170 is less than 180 and joins as close. Behind a colon it goes
    // on to the later questions instead, and from 241 on it may become a tab stop.
    const bool follows_colon = last_.text.ends_with(u':');
    if (line_gap_ < close_gap * blank && !follows_colon)
      return {Joins, "it follows close on the line"};
    if (run_.splitDone && (paragraph_.HasMarker() || IsContentsEntry()))
      return {Joins, "it was drawn with the item or entry before it"};
    const bool is_free = run_.HasNoObstacleTo(last_) && !last_.HasMarker();
    if (follows_colon && line_gap_ > least_tab * blank && is_free)
      return JoinAtTabStop("it stands behind a colon, at a tab stop");
    if (IsSentenceBreak() && gap_right_ < 2 * spacing_limit_)
      return {Joins, "it is the next sentence on the line"};
    // An empty verdict means that the shapes leave it open, and the width of the gap decides.
    if (const Verdict ruling = CheckShapesInLine()) return *ruling;
    return CheckWideGap(is_free);
  }

  // A note in the margin, or the next column. The cells of a table are shorter.
  bool StandsBesideProse() const {
    // In 10 point type, 18 font sizes are 3600 twips. If both lines are wrapped, it is enough that
    // the wider one exceeds that; if only one is, the narrower must exceed it too.
    constexpr int least_width = 18;  // font sizes
    const zwDocxProseLine &line = *run_.line, &before = *last_.line;
    const auto [narrow, wide] = std::minmax({line.box.Width(), before.box.Width()});
    const float least = qvPointsToTwips(least_width) * run_.fontSize;
    // The first line of a paragraph is indented, and the last one ends it.
    return &line != &before && ((line.is_wrapped && before.is_wrapped && wide > least) ||
                                ((line.is_wrapped || before.is_wrapped) && narrow > least));
  }

  Ruling CheckWideGap(bool is_free) {
    constexpr int widest_in_sentence = 4, widest_after_it = 5;  // blanks
    // With blanks of 60, that is 240 within a sentence and 300 after one.
    const int widest =
        (IsSentenceBreak() ? widest_after_it : widest_in_sentence) * run_.metrics.blank;
    if (line_gap_ > widest && is_free)
      return JoinAtTabStop("it stands behind a wide gap, at a tab stop");
    if (IsMarginLabel()) return {Joins, "it is the number of the line, at its end"};
    if (!is_free) return {TryAnother, "something stands between them on their line"};
    return gap_right_ < widest ? Ruling{Joins, "it follows on the line"}
                               : Ruling{TryAnother, "it stands too far behind the paragraph"};
  }

  // Close behind a rule, where only a blank would part it from the last run; numbers get a tab
  // stop. What stands between words is no higher than they are.
  bool IsInNextCell() const {
    constexpr int widest_gap = 3;  // blanks
    const int middle = box_.CenterY();
    const auto parts_cells = [&](const zwDocxShapeWriter& shape) {
      return shape.IsVerticalRule(run_.textHeight * 5 / 4) && shape.bounds.CenterX() < box_.left &&
             shape.bounds.CenterX() > last_.bounds.right;
    };
    // The searched box is a level line at half the height of the run, and spans just the gap.
    return line_gap_ > 0 && line_gap_ < widest_gap * last_.metrics.blank &&
           !last_.IsCellBefore(run_) &&
           page_.shapes.Any({last_.bounds.right, middle, box_.left, middle}, parts_cells);
  }

  bool HasFittingSize() const {
    const auto is_initial = [](const zwDocxTextWriter& letter, const zwDocxTextWriter& other) {
      return letter.text.size() == 1 && zwDocxIsUpper(letter.text[0]) &&
             letter.fontSize > other.fontSize;
    };
    // Sizes of 12 and 20 fit, as 8 is less than half of 20; 10 and 20 don't, unless the larger one
    // is a single capital.
    const float tolerance = std::max(run_.fontSize, paragraph_.fontSize) / 2;
    return std::fabs(run_.fontSize - paragraph_.fontSize) < tolerance || is_initial(last_, run_) ||
           is_initial(run_, last_);
  }

  Ruling JoinAtTabStop(const char* reason) {
    found_.tab_gap = line_gap_;
    return {Joins, reason};
  }

  Verdict CheckShapesInLine() {
    constexpr int wide_gap = 6;  // blanks
    if (between_.empty()) return std::nullopt;
    const zwDocxShapeWriter& shape = *between_.back();
    // Both gaps are measured from the box around all the shapes, the first of them from the right
    // edge of the paragraph, which may lie beyond its last run.
    const DocxBox all = BoxAround(between_);
    const int before = all.left - paragraph_.bounds.right, after = box_.left - all.right;
    if (before > wide_gap * blank_ && after > wide_gap * blank_)
      return Ruling{TryAnother, "a shape stands between them, far from both"};
    if (shape.IsRule()) return Ruling{TryAnother, "a rule parts them on their line"};
    if (IsPlacedOnly()) return Ruling{TryAnother, "a shape parts what is placed"};
    const bool is_close = IsCloseGap(before) || IsCloseGap(after);
    if (is_close && zwDocxIsNear(shape.bounds.bottom, run_.baseline, same_place)) {
      // Shapes are recorded here because the last one sits on the baseline; those that merely
      // stand close let the run join without it.
      recorded_ = between_;
      return Ruling{Joins, "a shape stands between them like a word"};
    }
    // The comparison of wrap types relies on the order in which DocxWrapType lists its values.
    if (gap_right_ > 2 * spacing_limit_ && shape.wrap &&
        shape.GetWrapType() < DocxWrapType::BetweenRuns)
      return Ruling{TryAnother, "a shape and a wide gap part them"};
    if (before < word_gap * blank_ || after < word_gap * blank_)
      return Ruling{TryAnother, "a shape touches one of them"};
    return is_close ? Verdict(Ruling{Joins, "a shape stands close between them"}) : std::nullopt;
  }

  // The number of a line or a page, at the right of the text.
  bool IsMarginLabel() const {
    constexpr std::size_t longest = 4;
    return !run_.IsInColumns() && run_.text.size() <= longest && zwDocxIsNumberLabel(run_.text) &&
           between_.empty() && gap_right_ > run_.metrics.mean && !run_.IsInTopMargin() &&
           !run_.IsInBottomMargin() && !IsContentsEntry();
  }

  // Negative where the runs overlap. It is initialised after the base class, from whose box_ and
  // last_ it is computed.
  const int line_gap_ = box_.left - last_.bounds.right;
};

}  // namespace

DocxContinuation zwDocxContinueOnLine(const zwDocxTextWriter& run,
                                      const zwDocxParagraph& paragraph) {
  return DocxSameLineRules(run, paragraph).Decide();
}
