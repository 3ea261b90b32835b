/*
 * Decides whether a run that stands below a paragraph's last line continues that paragraph, and
 * gives a short reason with the decision. Six checks run in a fixed order from firm evidence to
 * weak: baseline, structure, place, shapes, distance, format. The first check with a ruling ends
 * the search, and the format check has an answer for whatever is left. The distance check sets the
 * spacing and the shape check collects the shapes between the lines, which the later checks read.
 * Most questions lead back to one measure: whether the first word of this line would still have
 * fitted at the end of the line above.
 */
#include "export/docx/text/continuation_rules.h"

#include <cmath>

#include "core/text/written_number.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"
#include "platform/units.h"
#include "report/text/layout/format_text.h"

namespace {

// Whether a run that isn't on the baseline of the last one goes on with the paragraph below it.
class DocxNewLineRules final : public DocxContinuationRules {
 public:
  DocxNewLineRules(const zwDocxTextWriter& run, const zwDocxParagraph& paragraph)
      : DocxContinuationRules(run, paragraph) {}

 private:
  // How the step between baselines compares with the expected one. CheckDistance sets it, and
  // CheckIndentInItem, CheckFormat and KeepsThePitch read it, so it has no meaning before that
  // check has run.
  enum class Spacing { Narrower, Expected, Wider };

  // The order is part of the rules. Later checks take for granted what earlier ones have turned
  // away, and CheckFormat reads spacing_ and between_, which CheckDistance and
  // CheckShapesBetweenLines leave behind when they give no ruling.
  Ruling CheckLine() override {
    if (const Verdict ruling = CheckOffBaseline()) return *ruling;
    if (const Verdict ruling = CheckNewLineStructure()) return *ruling;
    if (const Verdict ruling = CheckPlaceOfLine()) return *ruling;
    if (const Verdict ruling = CheckShapesBetweenLines()) return *ruling;
    if (const Verdict ruling = CheckDistance()) return *ruling;
    return CheckFormat();
  }

  // Its baseline may lie within the last run, but not on that run's.
  Verdict CheckOffBaseline() {
    constexpr int other_size = 20;                    // percent
    constexpr int least_gap = 20, widest_gap = 1440;  // twips, behind a label
    // With a pitch of 240 twips on a page that isn't ruled, line_limit_ is 480 and a step below 48
    // still counts as the same line.
    const int small_step = line_limit_ / 10;
    if (!run_.IsBaselineInside(last_) || IsAcrossSeparator()) return std::nullopt;
    if (gap_right_ < spacing_limit_ && gap_left_ < spacing_limit_) {
      // The sign matters here. A difference in the other direction doesn't join by size and still
      // has to pass the test of the small step below.
      if (SizeDifferenceToLast() > other_size)
        return Ruling{Joins, "it stands in the line, in another size"};
      if (std::abs(baseline_delta_) < small_step) {
        found_.baseline = DocxContinuation::Baseline::OfLine;
        return Ruling{Joins, "it stands in the line, only a little off"};
      }
    }
    // A label must be the paragraph's sole run, with its text more than 1 point and less than 1
    // inch behind it. A smaller gap would be ordinary spacing, and a wider one may lead to another
    // column.
    if (gap_right_ <= least_gap || gap_right_ >= widest_gap || !last_.HasMarker() ||
        paragraph_.runs.size() != 1)
      return std::nullopt;
    found_.baseline = DocxContinuation::Baseline::OfRun;
    return Ruling{Joins, "it is the text behind a label that stands a little off"};
  }

  Verdict CheckNewLineStructure() const {
    // Both lines are tested, since filling either one anew would move text over the picture.
    if (IsBesidePictureWord(run_) || IsBesidePictureWord(last_))
      return Ruling{TryAnother, "a word on one of the lines stays in the picture"};
    if (WasEnded()) return Ruling{StartsParagraph, "the line above had room for its first word"};
    if (IsNextNote()) return Ruling{StartsParagraph, "it begins the note with the next number"};
    if (CrossesGapOfRow())
      return Ruling{StartsParagraph, "it runs through the white between cells above"};
    if (KeepsToOtherEdge())
      return Ruling{TryAnother, "one of the two keeps to the end of the lines, the other doesn't"};
    if (IsBelowNumber()) return Ruling{StartsParagraph, "numbers in a column are cells"};
    if (IsContentsEntry())
      return Ruling{StartsParagraph, "the line above is an entry of a table of contents"};
    // Code is laid out by its indents, so a new indent separates lines unless the line above was
    // full and merely ran over.
    if (paragraph_.LooksLikeCode() && !zwDocxIsNear(paragraph_.bounds.left, box_.left, same_edge) &&
        !WasWrapped())
      return Ruling{TryAnother, "it has another indent than the program code above"};
    if (run_.text.starts_with(u'#') && (paragraph_.EndsSentence() || !WasWrapped()))
      return Ruling{StartsParagraph, "it begins with # below a line that was complete"};
    if (run_.text.size() == 1 &&
        std::u16string_view(u"∑∏∐∫⋃⋂").find(run_.text[0]) != std::u16string_view::npos)
      return Ruling{StartsParagraph, "it is an operator of a formula"};
    // This test and the next cover the two directions: first a paragraph whose shape doesn't hold
    // the run, then a run whose shape doesn't hold the paragraph. A shape around both, like a
    // shaded background, fails the second test and parts nothing.
    if (IsParagraphInOtherShape())
      return Ruling{TryAnother, "the paragraph stands in a shape of its own"};
    const zwDocxElementWriter* const around_run = run_.FindEnclosingShape();
    if (around_run && !around_run->bounds.Contains(paragraph_.bounds))
      return Ruling{TryAnother, "it stands in a shape of its own"};
    if (line_count_ == 1 && zwDocxIsDashLine(last_.text))
      return Ruling{TryAnother, "the line above is a rule of dashes"};
    // This comes last, so a label has already passed the tests for notes, columns of numbers and
    // entries of contents.
    if (run_.HasMarker() && !IsInSentence())
      return Ruling{StartsParagraph, "it begins with a label"};
    return std::nullopt;
  }

  // When lines are filled anew, others would move over it.
  bool IsBesidePictureWord(const zwDocxTextWriter& run) const {
    constexpr int reach = 3;  // blanks
    const DocxBox line = run.line ? run.line->box.United(run.bounds) : run.bounds;
    // The strip covers the lower half of the ascent down to the baseline, which keeps words of
    // neighbouring lines out of the search. It reaches three blanks past both ends of the line.
    return page_.HasPictureWord({line.left - reach * blank_, run.baseline - run.ascent / 2,
                                 line.right + reach * blank_, run.baseline});
  }

  bool IsBelowNumber() const {
    constexpr int tolerance = 10;
    // Right edges are compared because numbers in a column are usually set flush right, whatever
    // their count of digits. A paragraph with more than one line is no column cell here.
    return line_count_ == 1 && zwDocxIsNear(box_.right, last_.bounds.right, tolerance) &&
           qvIsNumberInTable(run_.text) && qvIsNumberInTable(last_.text);
  }

  bool IsParagraphInOtherShape() const {
    const zwDocxElementWriter* const around = paragraph_.enclosing_shape;
    // Without an enclosing shape the answer is no. With one, it is enough that the shape doesn't
    // hold the box of the run.
    return around && (paragraph_.FindEnclosingShape(pitch_) || !around->bounds.Contains(box_));
  }

  // "1. April" or a dash may happen to begin a line.
  bool IsInSentence() const {
    // GetMarker() is read without a test, so HasMarker() must have been true before, as it is in
    // CheckNewLineStructure.
    const DocxListKind kind = run_.GetMarker()->kind;
    // Every condition has to hold before a label is taken for plain text. The line above must have
    // been full, more text must follow the run in its line, and the number must not continue a
    // list.
    return (kind == DocxListKind::Decimal || IsDashBeforeSmallLetter()) &&
           !paragraph_.HasMarker() && WasWrapped() && !zwDocxEndsInPause(last_.text) &&
           line_.box.right > box_.right && !page_.package.Lists().IsInSequence(run_);
  }
  bool IsDashBeforeSmallLetter() const {
    if (!zwDocxIsDashChar(run_.text[0])) return false;
    // Looks for the run just behind the dash, from one twip to two blanks to its right on the same
    // baseline. If nothing is found there, the dash stays a label.
    const zwDocxTextWriter* const next = page_.runs.FindFirst(
        {box_.right + 1, box_.top, box_.right + 2 * blank_, box_.bottom},
        [&](const auto& other) { return &other != &run_ && other.IsSameBaseline(run_); });
    return next && !next->StartsSentence();
  }

  Verdict CheckPlaceOfLine() const {
    if (box_.left > paragraph_.bounds.right)
      return Ruling{TryAnother, "it begins right of the paragraph"};
    if (IsBelowRow()) return Ruling{TryAnother, "the line above is the row of a table"};
    if (line_count_ == 1 && StandsAlone())
      return Ruling{TryAnother, "the line above stands alone, like a heading"};
    if (IsFirstLine()) return Ruling{TryAnother, "it is indented like the paragraph's first line"};
    // The label of such an item is ordinary text, so its following lines begin at the same edge as
    // the label itself. They join here before the tests for boxes and shapes can part them.
    if (first_.HasMarker() && !first_.IsMarkerEnabled() &&
        std::abs(line_start_delta_) <= same_place && gap_below_ <= line_limit_)
      return Ruling{Joins, "it keeps to the edge of an item that is written as text"};
    if (!run_.IsInColumns() && IsBelowBoxedText())
      return Ruling{TryAnother, "text in a box stands above it"};
    if (HasShapeLeftOfParagraph())
      return Ruling{TryAnother, "it begins below a shape that stands left of the paragraph"};
    return std::nullopt;
  }

  bool IsBelowRow() const {
    constexpr int most_tabs = 4;
    // Five or more runs with a tab stop make a single line a row, unless it was stretched.
    return line_count_ == 1 && paragraph_.CountRunsWithTabStop() > most_tabs &&
           !paragraph_.lines[0].IsStretched();
  }

  bool IsFirstLine() const {
    // A first-line indent shows only against a second line. Items and text beside a drop capital
    // begin their first line elsewhere for other reasons.
    if (line_count_ == 1 || paragraph_.HasMarker() || paragraph_.IsDropCapBody()) return false;
    const int start = way_.Start(paragraph_.lines[0].bounds);
    // For a first line at 1000 and a second at 700 the indent is 300. A run that begins near 1000
    // then looks like the start of the next paragraph. For lines from the right the indent is
    // measured from the two lines instead of taken from the paragraph.
    const int indent = way_.is_from_right ? start - way_.Start(paragraph_.lines[1].bounds)
                                          : paragraph_.firstLineIndent;
    return std::abs(indent) > same_place && zwDocxIsNear(start, way_.Start(reach_), same_place);
  }

  // A running head or a caption: the line is far from full, and more than a line's height follows.
  bool StandsAlone() const {
    constexpr float pitch_of_head = 1.9f;                       // font sizes
    constexpr float wide_distance = 1.4f, far_distance = 1.6f;  // usual pitches
    const DocxBox& line = paragraph_.bounds;
    const bool is_full = CountTabs() == 0 && IsLineFull();  // tabs spread the parts of a head
    // The pitch is counted in font sizes so that it can be compared across sizes: 480 twips are 24
    // points, which at 12 points gives 2.0.
    const float pitch = qvTwipsToPoints(static_cast<float>(baseline_delta_)) / paragraph_.fontSize;
    // A usual pitch of 0 means there is none to compare with. With 1.2 the limit is 1.68, so a
    // pitch of 2.0 parts a new sentence from a line that wasn't full.
    if (page_.usual_pitch > 0 && pitch > wide_distance * page_.usual_pitch &&
        run_.StartsSentence() && !is_full)
      return true;
    const bool is_far = page_.usual_pitch > 0 && pitch > far_distance * page_.usual_pitch;
    const bool is_head = is_far || (paragraph_.IsInTopMargin() && !run_.IsInTopMargin());
    // The first half asks whether the line ends before the middle between its start and the end of
    // the column: from 1000 to a column end at 9000, it must end before 5000. A head that is far
    // away or in the top margin needs only to be not full.
    const bool is_short =
        2 * way_.End(line) < way_.Start(line) + GetColumnEnd() || (is_head && !is_full);
    return is_short && pitch > pitch_of_head;
  }

  bool IsBelowBoxedText() const {
    const zwDocxSectionWriter& section = page_.page_section;
    const int top = paragraph_.bounds.bottom + 1, bottom = box_.top - 1;
    // Where the lines touch or overlap there is no room for a box, and the band below would be
    // turned upside down.
    if (top > bottom) return false;
    // The search goes up from the run by no more than line_limit_, so a box near the paragraph but
    // far above the run doesn't count. Runs without a paragraph are passed over, as their shape
    // isn't known.
    return page_.runs.Any(DocxBox::Band(std::max(top, bottom - line_limit_), bottom),
                          [&](const zwDocxTextWriter& other) {
                            return other.baseline >= top && other.baseline <= bottom &&
                                   other.bounds.left >= section.GetContentLeft() &&
                                   other.bounds.right <= section.GetContentRight() &&
                                   other.paragraph && other.paragraph != &paragraph_ &&
                                   other.paragraph->enclosing_shape;
                          });
  }

  bool HasShapeLeftOfParagraph() const {
    const DocxBox& above = paragraph_.bounds;
    const auto is_no_background = [&](const zwDocxShapeWriter& shape) {
      return !shape.bounds.Contains(above.United(box_));
    };
    // Matters only when the run begins further left than the paragraph, as text does that returns
    // to the margin below a picture. The area is one twip smaller on each side so that shapes
    // which just touch it don't count.
    return above.left > box_.left &&
           page_.shapes.Any({box_.left + 1, above.top + 1, above.left - 1, above.bottom - 1},
                            is_no_background);
  }

  Verdict CheckShapesBetweenLines() {
    recorded_ = zwDocxShapesGroupWriter::FindShapesBelow(run_, paragraph_);
    // The bars must go before the test for emptiness, or a fraction in this line would part it
    // from the paragraph.
    std::erase_if(recorded_, [&](const auto* shape) { return IsBarInLine(*shape); });
    if (!recorded_.empty()) return CheckShapesBelow();
    // between_ stays filled when this check gives no ruling, because CheckFormat uses it to judge
    // a wide gap beside the paragraph.
    between_ = zwDocxShapesGroupWriter::FindShapesBetween(run_, paragraph_);
    // A shape whose bottom lies on the run's baseline stands in the line like a large letter.
    // Other shapes are left to the checks that follow.
    if (between_.empty() ||
        !zwDocxIsNear(between_.back()->bounds.bottom, run_.baseline, same_place))
      return std::nullopt;
    recorded_ = between_;
    if (IsSentenceBreak())
      return Ruling{TryAnother, "a sentence begins behind a shape in its line"};
    if (box_.left < paragraph_.bounds.left - same_place)
      return Ruling{TryAnother, "behind a shape in its line, it begins left of the paragraph"};
    return Ruling{Joins, "it goes on behind a shape in its line"};
  }

  // The bars of fractions and roots are part of their line.
  bool IsBarInLine(const zwDocxShapeWriter& shape) const {
    constexpr int least_width = 10;
    // A bar must be narrower than a third of the paragraph and begin well inside the line. A short
    // rule at the left edge, as above footnotes, therefore remains a separator.
    return shape.IsHorizontalRule(least_width) && 3 * shape.Width() < paragraph_.Width() &&
           shape.bounds.top > box_.top - same_place &&
           shape.bounds.left > box_.left + word_gap * blank_;
  }

  // Needs at least one shape in recorded_, since it looks at the first without asking.
  Ruling CheckShapesBelow() {
    zwDocxShapeWriter& shape = *recorded_.front();
    if (shape.IsRule()) {
      // The rule is handed on with the result, for which the shape must not be const here.
      found_.separating_rule = &shape;
      return {TryAnother, "a rule parts them"};
    }
    // The shapes are measured as one block. With a pitch of 240, more than 240 twips of white
    // above or below the block means that the lines don't flow past it.
    const DocxBox all = BoxAround(recorded_);
    if (all.top - paragraph_.bounds.bottom > pitch_ || box_.top - all.bottom > pitch_)
      return {TryAnother, "a shape stands between them, a line or more away"};
    if (AreAllRules(recorded_)) return {TryAnother, "rules part them"};
    return run_.StartsSentence() ? CheckSentenceBelowShape(shape) : CheckTextAtShape(shape);
  }

  Ruling CheckTextAtShape(const zwDocxShapeWriter& shape) {
    const DocxBox& figure = shape.bounds;
    const int to_shape = figure.left - box_.right;
    if (IsCloseGap(box_.left - figure.right) || IsCloseGap(to_shape)) {
      // Here the shape stands on the baseline of the run, so it counts as part of the line as well
      // as lying below the paragraph.
      if (zwDocxIsNear(figure.bottom, run_.baseline, same_place)) between_ = recorded_;
      return {Joins, "its sentence goes on close to a shape"};
    }
    // Text that goes around a shape must have it to its right by at least one twip. With the other
    // kind of wrapping the text may run across, so it is asked instead whether the shape meets the
    // paragraph.
    const bool is_around = run_.GetWrapType() == DocxWrapType::UnderText
                               ? paragraph_.bounds.Meets(figure)
                               : to_shape >= 1;
    return is_around ? Ruling{Joins, "its sentence goes on around a shape"}
                     : Ruling{TryAnother, "a shape parts it from its sentence"};
  }

  // A new sentence needs more proof than the middle of one. It joins only if size and left edge
  // agree, the shape stands beside the text, and the line above was unfinished but full.
  Ruling CheckSentenceBelowShape(const zwDocxShapeWriter& shape) const {
    constexpr int least_width = 3;  // blanks
    const DocxBox &figure = shape.bounds, &above = paragraph_.bounds;
    if (!HasSizeOf(paragraph_.fontSize))
      return {TryAnother, "a shape stands between texts of two sizes"};
    if (!zwDocxIsNear(box_.left, above.left, same_edge))
      return {TryAnother, "below a shape, it begins at another edge"};
    // The shape touches neither text, so it takes up lines of its own instead of standing beside
    // them.
    if (figure.top > above.bottom && figure.bottom < box_.top)
      return {TryAnother, "a shape has all the room between them"};
    if (paragraph_.EndsSentence()) return {TryAnother, "a sentence begins below a shape"};
    if (line_count_ == 1 && paragraph_.Width() / blank_ < least_width)
      return {TryAnother, "a shape stands between it and a few signs"};
    if (!IsLineFull() && !IsFullUpToShape())
      return {TryAnother, "beside a shape, the line above had room for its first word"};
    return {Joins, "it goes on at the same edge, beside a shape"};
  }

  // The next word would have run into what stands at the end of the line.
  bool IsFullUpToShape() const {
    const DocxBox& line = paragraph_.lines.back().bounds;
    const int end = GetEndWithNextWord();
    return std::ranges::any_of(recorded_, [&](const zwDocxShapeWriter* shape) {
      // A shape that touches the line by a quarter of its height or less belongs to another line.
      // Otherwise it ends the line if it begins within two blanks of where the next word would
      // have ended.
      const DocxBox& box = shape->bounds;
      return box.VerticalOverlap(line) > line.Height() / 4 && way_.Start(box) > way_.Start(line) &&
             way_.Start(box) < end + 2 * blank_;
    });
  }

  Verdict CheckDistance() {
    constexpr int other_height = 20;  // percent
    // Two or more lines show the pitch themselves. A single line falls back on its set distance,
    // and without one on the mean of the page.
    const int expected = line_count_ > 1                     ? pitch_
                         : paragraph_.baseline_distance >= 1 ? paragraph_.baseline_distance
                                                             : page_.GetMeanLinePitch();
    const int play = pitch_ / 2;
    // With a pitch of 240 and the same distance expected, the play is 120: a step of 300 is
    // Expected, one of 400 is Wider and one of 100 is Narrower.
    if (!zwDocxIsNear(baseline_delta_, expected, play))
      spacing_ = baseline_delta_ < expected ? Spacing::Narrower : Spacing::Wider;
    // The plain case ends here, without regard to format. A new sentence below a line that stopped
    // short is held back for the tests in CheckFormat.
    if (spacing_ == Spacing::Expected && zwDocxIsNear(baseline_delta_, pitch_, same_edge) &&
        std::abs(line_start_delta_) <= same_edge &&
        !(IsSentenceBreak() && end_gap_ > word_gap * blank_))
      return Ruling{Joins, "it follows at the paragraph's pitch and edge"};
    const bool is_indented = way_.Start(reach_) - way_.Start(paragraph_.bounds) > same_place;
    if (spacing_ == Spacing::Wider) {
      if (IsPlacedOnly()) return Ruling{StartsParagraph, "placed lines follow at their pitch only"};
      const int height = paragraph_.textHeight;
      if (!zwDocxIsNear(run_.textHeight, height, zwDocxPercentOf(height, other_height)))
        return Ruling{TryAnother, "it follows at a wider distance, in another height"};
      // From here on, Wider means that the paragraph has a single line, which KeepsThePitch relies
      // on.
      if (line_count_ != 1)
        return Ruling{TryAnother, "it follows at a wider distance than lines do"};
      if (is_indented && !paragraph_.HasMarker())
        return Ruling{TryAnother, "it follows at a wider distance, indented"};
    }
    // The step between baselines can look right while the white doesn't, for instance with text of
    // different heights, so the white is tested by itself.
    if (gap_below_ > line_limit_) return Ruling{TryAnother, "too much white lies above it"};
    // An indent below a label is normal, so items get their own ruling here, before a shape around
    // the run could start a new paragraph.
    if (paragraph_.HasMarker() && is_indented) return CheckIndentInItem();
    if (run_.FindEnclosingShape())
      return Ruling{StartsParagraph, "in a shape, lines keep their place"};
    return std::nullopt;
  }

  Ruling CheckIndentInItem() const {
    if (paragraph_.EndsSentence())
      return {TryAnother, "it is indented below an item that is complete"};
    if (spacing_ == Spacing::Wider) return {TryAnother, "it is indented, far below an item"};
    return {Joins, "it is indented like the text of an item"};
  }

  Ruling CheckFormat() const {
    constexpr int other_size = 30;  // percent
    const zwDocxTextWriter* const letter = first_.dropCapPartner;
    // A capital of three lines with two beside it so far has room for one more. This goes before
    // the tests of format and edges, which text beside a capital needn't meet.
    if (letter && paragraph_.dropCapLines > line_count_ && run_.IsBaselineInside(*letter))
      return {Joins, "it stands beside the same drop capital"};
    const bool is_sentence_break = IsSentenceBreak() && !WasWrapped();
    if (is_sentence_break) {
      if (const Verdict ruling = CheckNewSentence()) return *ruling;
    }
    // The line above could have taken more text if this run goes past its end by over a quarter of
    // the run's own width. A line that was wrapped is excused, but not if it has tabs.
    const int far_beyond = reach_.Width() / 4;
    if (way_.End(reach_) - way_.End(paragraph_.lines.back().bounds) > far_beyond &&
        (CountTabs() > 0 || !WasWrapped()))
      return {TryAnother, "it reaches far beyond the line above"};
    if (!HasFormatOf(paragraph_.paragraphStyle) && !HasFormatOf(last_.runStyle) &&
        !IsEmphasisInSentence())
      return {TryAnother, "it has another format"};
    if (run_.dropCapPartner) return {TryAnother, "it begins behind a drop capital"};
    // A gap to the side is wider than spacing allows, so the run isn't simply below. Items pass,
    // since their label may stand far from the text.
    if (gap_right_ > spacing_limit_ || gap_left_ > spacing_limit_) {
      if (!between_.empty()) return CheckGapWithShapes(is_sentence_break);
      if (!paragraph_.HasMarker()) return {TryAnother, "it stands beside the paragraph, not below"};
    }
    if (is_sentence_break && !FillsWidth()) {
      const bool is_in_item =
          paragraph_.HasMarker() && spacing_ == Spacing::Expected && gap_below_ < pitch_;
      return is_in_item ? Ruling{Joins, "it is the next sentence of an item"}
                        : Ruling{TryAnother, "a sentence begins below a line that isn't full"};
    }
    // What comes this far has no clear sign for a new paragraph. It joins if size, column, pitch,
    // neighbours and label all agree, and one that doesn't is enough to part it.
    if (std::abs(SizeDifferenceToLast()) >= other_size) return {TryAnother, "it has another size"};
    if (IsAcrossSeparator()) return {TryAnother, "a gutter parts them"};
    if (!KeepsThePitch()) return {TryAnother, "it doesn't keep the paragraph's pitch"};
    if (!HasNothingBetween()) return {TryAnother, "other text stands between or beside them"};
    if (!KeepsToTheLabel()) return {TryAnother, "it doesn't keep to the edge of the item above"};
    return {Joins, "it follows in the same format"};
  }

  // The one above ended, and not only where its line was full.
  Verdict CheckNewSentence() const {
    constexpr int least_lines = 3;
    // From three lines on the left edge is well known, so a sentence that begins before it isn't
    // just the line after an indented first one.
    if (line_count_ >= least_lines && line_start_delta_ < -same_place)
      return Ruling{TryAnother, "a sentence begins further out than the line above"};
    // In justified text a last line that reaches the edge says nothing about an end, so only there
    // can a new sentence still go on in the paragraph.
    if (!paragraph_.IsJustifiedMultiLine())
      return Ruling{TryAnother, "a sentence begins below one that ended, in ragged lines"};
    if (end_gap_ > word_gap * last_.metrics.blank)
      return Ruling{TryAnother, "a sentence begins below one that ended before the edge"};
    return std::nullopt;
  }

  Ruling CheckGapWithShapes(bool is_sentence_break) const {
    if (is_sentence_break) return {TryAnother, "a sentence begins behind a shape"};
    // Reads the first and last shape directly, so between_ must not be empty. CheckFormat makes
    // sure of that.
    if (between_.front()->IsRule()) return {TryAnother, "a rule stands beside it"};
    if (paragraph_.bounds.left > between_.back()->bounds.right)
      return {TryAnother, "a shape stands left of the paragraph"};
    if (!HasSizeOf(paragraph_.fontSize) || !HasSizeOf(last_.fontSize))
      return {TryAnother, "behind a shape, it has another size"};
    return {Joins, "it goes on behind a shape"};
  }

  // The last line ends at the paragraph's edge, and this one begins at the other.
  bool FillsWidth() const {
    constexpr int ragged = 5;  // percent
    // A paragraph 8000 twips wide gives a play of 400 at both edges.
    const int tolerance = zwDocxPercentOf(paragraph_.Width(), ragged);
    return end_gap_ <= tolerance &&
           zwDocxIsNear(way_.Start(paragraph_.bounds), way_.Start(reach_), tolerance);
  }

  // The next word didn't fit into the line above.
  bool IsLineFull() const {
    // Half a blank is added so that a word which would have fitted only just still counts as too
    // long.
    const int end = GetEndWithNextWord() + blank_ / 2;
    // With several lines, the widest shows how far text may go. A single line has no such witness
    // and needs the column or its neighbours below.
    if (line_count_ > 1) return end > way_.End(paragraph_.bounds);
    if (end > GetColumnEnd()) return true;
    // Of sentences that have a line each, the longest only look full.
    const bool is_prose = !IsSentenceBreak() || line_.is_wrapped || last_.line->is_wrapped ||
                          qvIsIdeograph(run_.text[0]);
    // If no line goes beyond this one, the edge is merely where this line happens to end. It then
    // proves something only when both lines are known to be wrapped.
    const bool is_longest = line_.edge <= way_.End(line_.box);
    return is_prose && (!is_longest || (line_.is_wrapped && last_.line->is_wrapped)) &&
           end > line_.edge;
  }
  int GetEndWithNextWord() const {
    // A line that ends at 4000 with a blank of 60 and a next word of 500 gives 4560. Lines from
    // the right use the same sum, as positions in way_ grow in the direction of reading.
    return way_.End(paragraph_.lines.back().bounds) + blank_ + line_.first_word;
  }

  // The rows of a table have some.
  int CountTabs() const {
    return static_cast<int>(std::ranges::count_if(paragraph_.lines.back().runs,
                                                  [](auto* run) { return run->tabGap != 0; }));
  }

  bool IsBelowLastCell() const {
    const auto& row = paragraph_.lines.back().runs;
    const auto cell =
        std::find_if(row.rbegin(), row.rend(), [](auto* run) { return run->tabGap != 0; });
    return cell != row.rend() && zwDocxIsNear((*cell)->bounds.left, reach_.left, same_edge);
  }

  // Text below a table, which would run through the white between its cells.
  bool CrossesGapOfRow() const {
    constexpr int least_gap = 5;  // blanks
    const auto is_crossed = [&](const zwDocxTextWriter* run) {
      // A cell that begins at 3000 behind a gap of 600 leaves white from 2400 to 3000. With a
      // blank of 60 this is more than the least gap of 300, and a line from 1000 to 6000 runs
      // through it.
      return run->tabGap > least_gap * blank_ && line_.box.left < run->bounds.left - run->tabGap &&
             line_.box.right > run->bounds.left && run_.FindWordAt(run->bounds.left) == 0;
    };
    // A full line may be prose that goes on below, so it is spared unless its last text is a
    // number as tables have them.
    return run_.StartsSentence() && (!IsLineFull() || qvIsNumberInTable(last_.text)) &&
           std::ranges::any_of(paragraph_.lines.back().runs, is_crossed);
  }

  // That line ended only for this reason, and this one follows as lines do.
  bool WasWrapped() const {
    constexpr float widest_pitch = 1.35f, widest_of_larger = 1.3f;  // font sizes
    constexpr float same_pitch = 0.12f;                             // between two pitches
    if (!IsLineFull()) return false;
    // A sentence that goes on below the text behind a date is in no table.
    const bool is_row = CountTabs() > 0 && !(IsBelowLastCell() && last_.line->is_wrapped);
    // Smaller names from program code move their line a little.
    const int tolerance = is_row ? same_edge : std::max(pitch_ / 12, same_edge);
    // Text below the last cell lines up with that cell and not with the start of the row, so its
    // distance from the row's start says nothing.
    const int start_delta = CountTabs() > 0 && IsBelowLastCell() ? 0 : line_start_delta_;
    if (line_count_ > 1)
      return std::abs(start_delta) <= same_edge && zwDocxIsNear(baseline_delta_, pitch_, tolerance);
    const float pitch = qvTwipsToPoints(static_cast<float>(baseline_delta_));
    const float size = std::max(run_.fontSize, paragraph_.fontSize);
    // A single line may be indented as a first line, so this one may begin further out but not
    // further in. At 12 points, baselines up to 16.2 points apart pass, and a greater distance
    // must match the usual pitch of the page.
    return start_delta <= same_edge &&
           (pitch <= std::max(widest_pitch * run_.fontSize, widest_of_larger * size) ||
            (!is_row && std::fabs(pitch / size - page_.usual_pitch) <= same_pitch));
  }

  // Prose whose last line had room for the next word.
  bool WasEnded() const {
    // In these cases a short line is no sign of an end: a capital or a tab sets the width, and a
    // comma or hyphen shows that the sentence goes on.
    if (paragraph_.rotation != 0 || paragraph_.IsDropCapBody() || IsContentsEntry() ||
        CountTabs() > 0 || EndsInPause())
      return false;
    const DocxBox& above = paragraph_.lines.back().bounds;
    const int edge = std::max(way_.End(paragraph_.bounds), line_.edge);
    // A small letter may follow an abbreviation at a line that ended a little early.
    const bool starts_sentence = run_.StartsSentence();
    if (!starts_sentence && !paragraph_.EndsSentence()) return false;
    // Before a small letter the line must have ended much earlier. In a width of 8000, that takes
    // room for the word and 2000 twips more.
    const int play =
        starts_sentence ? word_gap * blank_ : (edge - way_.Start(paragraph_.bounds)) / 4;
    const int end = GetEndWithNextWord() + play;
    if (end > edge || !IsColumnEdge(edge)) return false;
    // Lines that are centred or end at the other edge begin anywhere.
    if (std::abs(line_start_delta_) > same_edge &&
        (zwDocxIsNear(above.left + above.right, line_.box.left + line_.box.right,
                      word_gap * blank_) ||
         (way_.End(above) < edge && zwDocxIsNear(way_.End(above), way_.End(line_.box), blank_))))
      return false;
    // The place where the next word would have stood. End positions of lines from the right are
    // negated, so the sign is turned back for a real box.
    const DocxBox room = way_.is_from_right
                             ? DocxBox{-end, above.top, above.left - blank_, above.bottom}
                             : DocxBox{above.right + blank_, above.top, end, above.bottom};
    const auto is_in_the_way = [&](const zwDocxElementWriter& other) {
      // A shape that holds the whole paragraph is its background and takes no room away. Anything
      // else in this place explains why the line ended early.
      return other.bounds.Overlaps(room) && !other.bounds.Contains(paragraph_.bounds);
    };
    return !page_.runs.Any(room, is_in_the_way) && !page_.shapes.Any(room, is_in_the_way);
  }

  // Lines of verse and of addresses end where their writer wanted. Of prose, one of the lines that
  // are beside each other here goes up to the edge.
  bool IsColumnEdge(int edge) const {
    constexpr int least_width = 12;  // font sizes
    const int width = edge - way_.Start(paragraph_.bounds);
    const int ragged = width / 8, free_margin = width / 10;
    // Text of 10 points needs a width of 2400 twips. In narrower columns long words leave so much
    // white that a short line means little.
    if (width < qvPointsToTwips(least_width) * run_.fontSize ||
        std::max(way_.End(paragraph_.bounds), way_.End(line_.box)) < edge - ragged)
      return false;
    // For a width of 8000, an edge less than 800 before the end of the column is accepted without
    // further witnesses.
    if (GetColumnEnd() - edge < free_margin) return true;
    const auto reaches_it = [&](const zwDocxTextLine& line) {
      return zwDocxIsNear(way_.End(line.bounds), edge, same_place);
    };
    // The comparison counts as 0 or 1, so the edge of the neighbouring lines is one witness beside
    // the paragraph's own lines. A single line that reaches the edge might do so by chance.
    return std::ranges::count_if(paragraph_.lines, reaches_it) +
               zwDocxIsNear(line_.edge, edge, same_place) >=
           2;
  }

  // A comma or a hyphen.
  bool EndsInPause() const {
    const zwDocxTextWriter& end = paragraph_.GetEndOfText();
    // In text stored for reading from the right, the last sign that is read comes first in the
    // string. U+060C is the Arabic comma.
    const char16_t sign = end.line->is_read_from_right ? end.text.front() : end.text.back();
    return sign == u',' || sign == u'-' || sign == u'\u060C';
  }

  // Like the date above a letter, or the text below such a line.
  bool KeepsToOtherEdge() const {
    // In the middle of a sentence a jump to the other side is only a short line or an indent.
    if (!run_.StartsSentence() && !paragraph_.EndsSentence()) return false;
    const DocxBox& above = paragraph_.lines.back().bounds;
    return paragraph_.rotation == 0 && run_.rotation == 0 &&
           ((IsAtEnd(above) && IsAtStart(line_.box)) || (IsAtStart(above) && IsAtEnd(line_.box)));
  }
  bool IsAtStart(const DocxBox& box) const { return way_.Start(box) < GetColumnMiddle(); }
  bool IsAtEnd(const DocxBox& box) const {
    const int end = way_.End(box);
    // It isn't enough to begin beyond the middle: the line must also end within a blank of the
    // column's end or of its neighbours' edge.
    return way_.Start(box) > GetColumnMiddle() &&
           (zwDocxIsNear(end, GetColumnEnd(), blank_) || zwDocxIsNear(end, line_.edge, blank_));
  }

  // Below the note with the number before its own.
  bool IsNextNote() const {
    const int number = GetNoteNumber(run_.text);
    // "12 See" goes below a paragraph that begins with "11". One tab is allowed behind the number,
    // while two or more point to a row of a table.
    return number > 1 && GetNoteNumber(first_.text) == number - 1 && CountTabs() < 2 &&
           zwDocxIsNear(first_.bounds.left, box_.left, blank_);
  }
  // Gives 0 for text that doesn't begin with one to three digits and a blank, so "12." and years
  // are no notes. Text without a blank is taken whole.
  static int GetNoteNumber(std::u16string_view text) {
    constexpr std::size_t most_digits = 3;
    text = text.substr(0, text.find(u' '));
    if (text.empty() || text.size() > most_digits || !std::ranges::all_of(text, qvIsAsciiDigit))
      return 0;
    int number = 0;
    for (const char16_t digit : text)
      number = 10 * number + (digit - u'0');
    return number;
  }

  // A link or a word in italics that happens to begin the line.
  bool IsEmphasisInSentence() const {
    constexpr int smaller_name = 20;  // percent
    const bool goes_on = !run_.StartsSentence() && !paragraph_.EndsSentence();
    const bool is_part_of_line = line_.box.right > box_.right + blank_ && CountTabs() == 0;
    // Names from program code are often set smaller than the prose around them.
    const bool has_size =
        HasSizeOf(paragraph_.fontSize) ||
        ((goes_on || is_part_of_line) && std::abs(SizeDifferenceToLast()) <= smaller_name);
    if (!WasWrapped() || !has_size) return false;
    // More text behind the run shows that it is a part of its line. Standing alone, it needs an
    // unfinished paragraph and either the same weight or a sentence that goes on.
    return is_part_of_line || (!paragraph_.EndsSentence() && (run_.bold == last_.bold || goes_on));
  }

  int GetColumnRight() const {
    constexpr int gutter_width = 4;  // blanks
    // Finds the first gutter right of the last run, for which the gutters must be in rising order.
    // The column ends four blanks before it, or at the edge of the content if no gutter follows.
    const auto gutter = std::ranges::upper_bound(gutters_, last_.bounds.right);
    return gutter == gutters_.end() ? page_.page_section.GetContentRight()
                                    : *gutter - gutter_width * blank_;
  }
  int GetColumnLeft() const {
    const auto gutter = std::ranges::upper_bound(gutters_, last_.bounds.right);
    // The gutter before the one found is the left side of the same column, so both methods must
    // search with the same position.
    return gutter == gutters_.begin() ? page_.page_section.GetContentLeft() : *std::prev(gutter);
  }
  int GetColumnEnd() const { return way_.is_from_right ? -GetColumnLeft() : GetColumnRight(); }
  int GetColumnMiddle() const {
    const int middle = (GetColumnLeft() + GetColumnRight()) / 2;
    // Negated for lines from the right, to be comparable with what way_ gives.
    return way_.is_from_right ? -middle : middle;
  }

  bool HasFormatOf(const zwDocxStylesWriter* style) const {
    // The same style object needs no comparison. A paragraph without a style matches nothing else.
    return style == run_.runStyle ||
           (style && zwDocxStylesWriter::IsSameRunFormat(style->Format(), run_.runStyle->Format()));
  }

  bool KeepsThePitch() const {
    const int little_more = pitch_ / 3;
    const bool may_be_new = run_.StartsSentence() || paragraph_.EndsSentence();
    // Items often follow each other with slightly more white than their lines have, so a possible
    // new item is held to the narrower same_place.
    if (paragraph_.HasMarker() && may_be_new && line_count_ > 1 &&
        !zwDocxIsNear(baseline_delta_, pitch_, same_place))
      return false;
    // Only a single line comes this far with a wider distance than expected.
    if (spacing_ == Spacing::Wider && may_be_new &&
        box_.left - paragraph_.bounds.left > same_place && !page_.HasLinePitchNear(baseline_delta_))
      return false;
    // A distance of 240 with a pitch of 240 allows up to 320. Beyond that, a single line must have
    // been wrapped.
    return line_count_ > 1 || paragraph_.baseline_distance <= 0 ||
           baseline_delta_ <= paragraph_.baseline_distance + little_more || WasWrapped();
  }

  bool HasNothingBetween() const {
    if (run_.IsInColumns()) return true;
    const int top = paragraph_.bounds.bottom + 1, bottom = box_.top - 1;
    const auto is_between = [&](const zwDocxTextWriter& other) {
      return other.baseline >= top && other.baseline <= bottom;
    };
    // Baselines are compared as well as boxes, since tall letters of a neighbouring line may reach
    // into the band without standing there.
    if (top <= bottom && page_.runs.Any(DocxBox::Band(top, bottom), is_between)) return false;
    return baseline_delta_ <= line_limit_ || !paragraph_.HasParagraphBeside();
  }

  bool KeepsToTheLabel() const {
    if (!paragraph_.IsMarkerEnabled()) return true;
    // Lines at the text edge of the item pass, and those further right than its label but off that
    // edge fail. What remains begins at or left of the label.
    if (zwDocxIsNear(box_.left, first_.bounds.left, same_edge)) return true;
    if (box_.left > paragraph_.marker->box.left + same_edge) return false;
    // A full item may go on below its label. What follows a short one there is no part of it.
    return IsLineFull() ||
           (line_count_ > 1 &&
            zwDocxIsNear(box_.left, paragraph_.lines.back().bounds.left, same_edge));
  }

  // ---- Sizes ----

  bool HasSizeOf(float size) const {
    constexpr float tolerance = 0.9f;  // points
    return std::fabs(run_.fontSize - size) <= tolerance;
  }
  // In percent.
  int SizeDifferenceToLast() const {
    return zwDocxStylesWriter::FormatSizeDifference(last_.runStyle->Format(),
                                                    run_.runStyle->Format());
  }

  // The members below are set in the order in which they stand, and later ones use earlier ones:
  // way_ needs line_, reach_ needs way_, and line_start_delta_ needs both. Keep that order when
  // adding one.
  const std::span<const int> gutters_ = page_.SeparatorsAt(run_.bounds.CenterY());
  // The run must already belong to a line, since this is read as soon as the object is made.
  const zwDocxProseLine& line_ = *run_.line;
  const zwDocxReadingWay way_ = line_.way;
  // The first run of a line from the right is its end.
  const DocxBox reach_ = way_.is_from_right ? line_.box : box_;
  const int line_count_ = paragraph_.GetLineCount();
  const int pitch_ = paragraph_.linePitch;
  // The most white above a line of text.
  const int line_limit_ = (page_.is_ruled ? 1 : 2) * pitch_;
  // Lines that overlap have no white between them, so a negative gap becomes 0.
  const int gap_below_ = std::max(box_.top - paragraph_.bounds.bottom, 0);
  // Above 0, this line begins further in than the last one, and below 0 further out, in either
  // direction of reading.
  const int line_start_delta_ = way_.Start(reach_) - way_.Start(paragraph_.lines.back().bounds);
  // How far the last text stops before the widest line of the paragraph. A single line has nothing
  // wider to compare with, so its gap is small even if it is short.
  const int end_gap_ = way_.End(paragraph_.bounds) - way_.End(paragraph_.GetEndOfText().bounds);
  const int baseline_delta_ = run_.baseline - last_.baseline;
  Spacing spacing_ = Spacing::Expected;
};

}  // namespace

DocxContinuation zwDocxContinueBelow(const zwDocxTextWriter& run,
                                     const zwDocxParagraph& paragraph) {
  // The object keeps references to both arguments and is used just for this one call.
  return DocxNewLineRules(run, paragraph).Decide();
}
