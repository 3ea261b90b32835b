/*
 * Decides whether a run goes on with a given paragraph, and carries the decision out.
 * ContinuesParagraph compares baselines to choose between the rules for the same line and those
 * for a line below. Decide asks the rules common to both first and turns to CheckLine if they are
 * silent. Answer, reason and the shapes found travel in a DocxContinuation, from which Apply
 * changes run and paragraph. Apply has to come before the run is added, while LastRun is still the
 * old one.
 */
#include "export/docx/text/continuation_rules.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"

// The run must have a layout and the paragraph at least one run, since first_ and last_ refer to
// its runs. blank_ is declared before spacing_limit_ and so already has its value here. With
// blanks of 50 twips the limit is 150, or 50 on a ruled page.
DocxContinuationRules::DocxContinuationRules(const zwDocxTextWriter& run,
                                             const zwDocxParagraph& paragraph)
    : run_(run),
      paragraph_(paragraph),
      page_(*run.layout),
      // Between the rules of a form or table, less white parts two texts.
      spacing_limit_((page_.is_ruled ? 1 : 3) * blank_) {}

// To be called once, as found_ is moved out. CheckLine can fill the other fields of found_ while
// it searches, so just the answer and the reason are set here.
DocxContinuation DocxContinuationRules::Decide() {
  const Verdict first = CheckSurroundings();
  const Ruling ruling = first ? *first : CheckLine();
  found_.answer = ruling.answer;
  found_.reason = ruling.reason;
  return std::move(found_);
}

// ---- Rules for all lines ---------------------------------------------------------------

DocxContinuationRules::Verdict DocxContinuationRules::CheckSurroundings() const {
  if (run_.follows_picture)
    return Ruling{StartsParagraph, "a picture stands before it like a bullet"};
  if (run_.IsInColumns() != last_.IsInColumns())
    return Ruling{TryAnother, "only one of the two stands in columns"};
  // Once this test and the next are passed, run and paragraph are either both level or both
  // turned.
  if (run_.rotation != 0 && paragraph_.rotation == 0)
    return Ruling{StartsParagraph, "it is turned, and the paragraph is level"};
  if (run_.rotation == 0 && paragraph_.rotation != 0)
    return Ruling{TryAnother, "it is level, and the paragraph is turned"};
  // This comes before the search for paragraphs in the way, so a raised mark joins even where
  // another paragraph reaches in between.
  if (IsBesideScript()) return Ruling{Joins, "one of the two is raised or lowered"};
  if (run_.dropCapital) return Ruling{StartsParagraph, "it is a drop capital"};
  if (paragraph_.IsDropCapLetterParagraph())
    return Ruling{TryAnother, "a drop capital takes in nothing"};
  if (HasParagraphInTheWay())
    return Ruling{TryAnother, "another paragraph stands between or beside them"};
  if (IsTextOfLabel()) return Ruling{Joins, "it is the text behind a label"};
  // Level text is left to CheckLine. Turned text gets its answer here and never comes to the rules
  // for lines.
  if (run_.rotation == 0) return std::nullopt;
  return GoesOnTurned() ? Ruling{Joins, "it goes on upwards"}
                        : Ruling{StartsParagraph, "turned text goes on upwards only"};
}

// Either of the two may be the raised or lowered one: a small digit behind a word, or the text
// that goes on behind the digit. So the baseline test is made both ways round.
bool DocxContinuationRules::IsBesideScript() const {
  return (run_.script > 0 || last_.script > 0) && gap_right_ < last_.metrics.wide &&
         gap_left_ == 0 && (run_.IsBaselineInside(last_) || last_.IsBaselineInside(run_)) &&
         !IsAcrossSeparator();
}

bool DocxContinuationRules::HasParagraphInTheWay() const {
  // With the last line at 1000 and the run at 1240, a stray sign with its baseline from 1021 to
  // 1219 doesn't keep them apart.
  const auto is_sign_between_lines = [&](const zwDocxParagraph& other) {
    return other.IsStraySign() && other.FirstRun().baseline > last_.baseline + same_place &&
           other.FirstRun().baseline < run_.baseline - same_place;
  };
  // The common box is shrunk by touch, so a neighbour that reaches no more than 40 twips into it
  // isn't in the way.
  return page_.paragraphs.Any(box_.United(paragraph_.bounds).Inflated(-touch),
                              [&](const zwDocxParagraph& other) {
                                return &other != &paragraph_ && !other.IsDropCapLetterParagraph() &&
                                       !is_sign_between_lines(other);
                              });
}

// The paragraph must still be the label alone. The gap may be up to twice the usual limit, so it
// stays under 6 blanks, or under 2 on a ruled page. A bullet can sit off the line, so there it is
// enough that the run's baseline passes through it.
bool DocxContinuationRules::IsTextOfLabel() const {
  return first_.HasMarker() && paragraph_.runs.size() == 1 && gap_right_ < 2 * spacing_limit_ &&
         gap_left_ == 0 && IsFreeAfterLabel() &&
         (run_.IsSameBaseline(last_) ||
          (first_.marker->kind == DocxListKind::Bullet && run_.IsBaselineInside(first_)));
}

// With blanks of 50 twips the gap must stay under 250. Text turned by an angle other than 90 is
// refused and so starts a paragraph of its own.
bool DocxContinuationRules::GoesOnTurned() const {
  constexpr int widest_gap = 5;  // blanks
  return run_.rotation == 90 && paragraph_.rotation == 90 &&
         zwDocxIsNear(paragraph_.bounds.left, box_.left, same_place) &&
         box_.VerticalGap(paragraph_.bounds) < widest_gap * blank_;
}

// ---- What several rules ask ------------------------------------------------------------

bool DocxContinuationRules::IsAcrossSeparator() const {
  // Asked in both directions, because the run may stand to the right or to the left of last_.
  return page_.CrossesSeparatorRange(last_.bounds.right, box_.left, run_.baseline) ||
         page_.CrossesSeparatorRange(box_.right, last_.bounds.left, run_.baseline);
}

bool DocxContinuationRules::IsContentsEntry() const {
  return page_.package.Contents().IsEntry(paragraph_);
}

bool DocxContinuationRules::IsCloseGap(int gap) const {
  constexpr int widest = 10;  // blanks
  // gap_left_ and gap_right_ are 0 where the boxes meet or overlap, and that is no gap. With
  // blanks of 50 twips, 1 to 499 is close.
  return gap >= 1 && gap < widest * blank_;
}

bool DocxContinuationRules::IsFreeAfterLabel() const {
  // One twip is left off at either side, so that the label and the run don't count as standing
  // between themselves.
  const DocxBox gap{last_.bounds.right + 1, box_.top, box_.left - 1, box_.bottom};
  // What lies behind both, like the ground of a box, parts nothing.
  const DocxBox line = last_.bounds.United(box_).Inflated(-touch);
  const auto is_between = [&](const zwDocxElementWriter& element) {
    return element.bounds.Overlaps(gap) && !element.bounds.Contains(line) && !element.IsFullPage();
  };
  return !page_.runs.Any(gap, is_between) && !page_.shapes.Any(gap, is_between);
}

bool DocxContinuationRules::IsPlacedOnly() const {
  // If both options are set, the relative one wins.
  return page_.options.UseOnlyAbsolutePositioning && !page_.options.UseOnlyRelativePositioning;
}

DocxBox DocxContinuationRules::BoxAround(const Shapes& shapes) {
  DocxBox box;
  for (const zwDocxShapeWriter* shape : shapes)
    box = box.United(shape->bounds);
  return box;
}

bool DocxContinuationRules::AreAllRules(const Shapes& shapes) {
  return zwDocxAreAllHorizontalRules(shapes) || zwDocxAreAllVerticalRules(shapes);
}

// ---- The answer ------------------------------------------------------------------------

DocxContinuation zwDocxTextWriter::ContinuesParagraph(const zwDocxParagraph& candidate) const {
  return IsSameBaseline(candidate.LastRun()) ? zwDocxContinueOnLine(*this, candidate)
                                             : zwDocxContinueBelow(*this, candidate);
}

void DocxContinuation::Apply(zwDocxTextWriter& run, zwDocxParagraph& paragraph) const {
  // This stands before the return because the rule is marked whatever the answer is.
  if (separating_rule) separating_rule->SetWrapType(DocxWrapType::SeparatingRule);
  if (answer != Answer::Joins) return;
  if (baseline == Baseline::OfLine) run.baseline = paragraph.LastRun().baseline;
  // The last run has to follow its line, for ContinuesParagraph compares the next run with the
  // baseline of the last run.
  if (baseline == Baseline::OfRun)
    paragraph.lines.back().baseline = paragraph.LastRun().baseline = run.baseline;
  if (tab_gap != 0) {
    run.tabStopX = run.bounds.left;
    run.tabGap = tab_gap;
  }
  // A type that is already set stays. BetweenLines is marked first, so a run with shapes of both
  // sorts keeps that type.
  const auto mark = [&](const Shapes& shapes, DocxWrapType type) {
    if (shapes.empty()) return;
    if (run.GetWrapType() == DocxWrapType::None) run.SetWrapType(type);
    for (zwDocxShapeWriter* const shape : shapes) {
      if (shape->GetWrapType() == DocxWrapType::None) shape->SetWrapType(type);
    }
  };
  mark(between_lines, DocxWrapType::BetweenLines);
  mark(between_runs, DocxWrapType::BetweenRuns);
  // Within a line or a sentence, what looks like a label is none.
  run.marker.reset();
}
