#include "export/docx/text/continuation.h"

#include <cmath>
#include <optional>

#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"

namespace {

// The run may go on with the last line or begin a new one. The tests come in a fixed order, and the
// first that has an answer decides.
class DocxContinuationContext {
 public:
  using Answer = DocxContinuation::Answer;
  using enum DocxContinuation::Answer;

  DocxContinuationContext(const zwDocxTextWriter& run, const zwDocxParagraph& paragraph)
      : run_(run), paragraph_(paragraph), page_(*run.layout) {}

  DocxContinuation Decide() {
    found_.answer = Ask();
    return std::move(found_);
  }

 private:
  using Shapes = DocxContinuation::Shapes;
  using Verdict = std::optional<Answer>;
  enum class Spacing { Narrower, Expected, Wider };

  Answer Ask() {
    if (run_.follows_picture) return StartsParagraph;
    if (run_.IsInColumns() != last_.IsInColumns()) return TryAnother;
    if (const auto answer = CheckShapesAround()) return *answer;
    if (run_.IsSameBaseline(last_)) return IsAcrossSeparator() ? TryAnother : CheckSameLine();
    if (run_.IsBaselineInside(last_) && JoinsOffBaseline()) return Joins;
    if (WasEnded() || IsNextNote() || CrossesGapOfRow()) return StartsParagraph;
    if (KeepsToOtherEdge()) return TryAnother;
    if (const auto answer = CheckNewLineStructure()) return *answer;
    if (const auto answer = CheckLineSpacing()) return *answer;
    return IsFormatContinued() ? Joins : TryAnother;
  }

  static Answer JoinsIf(bool condition) { return condition ? Joins : TryAnother; }
  static DocxBox BoxAround(const Shapes& shapes) {
    DocxBox box;
    for (const zwDocxShapeWriter* shape : shapes)
      box = box.United(shape->bounds);
    return box;
  }
  static bool AreAllRules(const Shapes& shapes) {
    return zwDocxAreAllHorizontalRules(shapes) || zwDocxAreAllVerticalRules(shapes);
  }

  bool IsAcrossSeparator() const {
    return page_.CrossesSeparatorRange(last_.bounds.right, box_.left, run_.baseline) ||
           page_.CrossesSeparatorRange(box_.right, last_.bounds.left, run_.baseline);
  }
  bool IsContentsEntry() const { return page_.package.Contents().IsEntry(paragraph_); }
  bool IsSentenceBreak() const { return run_.StartsSentence() && paragraph_.EndsSentence(); }
  bool HasSizeOf(float size) const { return std::fabs(run_.fontSize - size) <= 0.9f; }
  bool IsCloseGap(int gap) const { return gap >= 1 && gap < 10 * blank_; }
  bool IsFreeAfterLabel() const {
    const DocxBox gap{last_.bounds.right + 1, box_.top, box_.left - 1, box_.bottom};
    // What lies behind both, like the ground of a box, parts nothing.
    const DocxBox line = last_.bounds.United(box_).Inflated(-40);
    const auto is_between = [&](const zwDocxElementWriter& element) {
      return element.bounds.Overlaps(gap) && !element.bounds.Contains(line) &&
             !element.IsFullPage();
    };
    return !page_.runs.Any(gap, is_between) && !page_.shapes.Any(gap, is_between);
  }
  int SizeDifferenceToLast() const {
    return zwDocxStylesWriter::FormatSizeDifference(last_.runStyle->Format(),
                                                    run_.runStyle->Format());
  }

  Verdict CheckShapesAround() const {
    if ((run_.rotation == 0) != (paragraph_.rotation == 0))
      return run_.rotation != 0 ? StartsParagraph : TryAnother;
    if ((run_.script > 0 || last_.script > 0) && gap_right_ < last_.metrics.wide &&
        gap_left_ == 0 && (run_.IsBaselineInside(last_) || last_.IsBaselineInside(run_)) &&
        !IsAcrossSeparator())
      return Joins;
    if (run_.dropCapital) return StartsParagraph;
    if (paragraph_.IsDropCapLetterParagraph()) return TryAnother;
    const auto is_in_the_way = [&](const zwDocxParagraph& other) {
      return &other != &paragraph_ && !other.IsDropCapLetterParagraph() &&
             !(other.IsStraySign() && other.FirstRun().baseline > last_.baseline + 20 &&
               other.FirstRun().baseline < run_.baseline - 20);
    };
    if (page_.paragraphs.Any(box_.United(paragraph_.bounds).Inflated(-40), is_in_the_way))
      return TryAnother;
    if (first_.HasMarker() && paragraph_.runs.size() == 1 && gap_right_ < 2 * spacing_limit_ &&
        gap_left_ == 0 && IsFreeAfterLabel() &&
        (run_.IsSameBaseline(last_) ||
         (first_.marker->kind == DocxListKind::Bullet && run_.IsBaselineInside(first_))))
      return Joins;
    if (run_.rotation == 0) return std::nullopt;
    const bool goes_on = run_.rotation == 90 && paragraph_.rotation == 90 &&
                         zwDocxIsNear(paragraph_.bounds.left, box_.left, 20) &&
                         box_.VerticalGap(paragraph_.bounds) < 5 * blank_;
    return goes_on ? Joins : StartsParagraph;
  }

  // Its baseline lies within the last run, but not on that run's.
  bool JoinsOffBaseline() {
    if (IsAcrossSeparator()) return false;
    if (gap_right_ < spacing_limit_ && gap_left_ < spacing_limit_) {
      if (SizeDifferenceToLast() > 20) return true;
      if (std::abs(baseline_delta_) < line_limit_ / 10) {
        found_.baseline = DocxContinuation::Baseline::OfLine;
        return true;
      }
    }
    if (gap_right_ <= 20 || gap_right_ >= 1440 || !last_.HasMarker() || paragraph_.runs.size() != 1)
      return false;
    found_.baseline = DocxContinuation::Baseline::OfRun;
    return true;
  }

  // ---- On a new line ----

  Verdict CheckNewLineStructure() const {
    if (line_count_ == 1 && zwDocxIsNear(box_.right, last_.bounds.right, 10) &&
        zwDocxIsNumeric(run_.text) && zwDocxIsNumeric(last_.text))
      return StartsParagraph;
    if (IsContentsEntry()) return StartsParagraph;
    if (paragraph_.LooksLikeCode() && !zwDocxIsNear(paragraph_.bounds.left, box_.left, 5) &&
        !WasWrapped())
      return TryAnother;
    if (run_.text.starts_with(u'#') && (paragraph_.EndsSentence() || !WasWrapped()))
      return StartsParagraph;
    if (const zwDocxElementWriter* const around = paragraph_.enclosing_shape) {
      if (paragraph_.FindEnclosingShape(pitch_) || !around->bounds.Contains(box_))
        return TryAnother;
    }
    const zwDocxElementWriter* const around_run = run_.FindEnclosingShape();
    if (around_run && !around_run->bounds.Contains(paragraph_.bounds)) return TryAnother;
    if (line_count_ == 1 && zwDocxIsDashLine(last_.text)) return TryAnother;
    return run_.HasMarker() && !IsDateInSentence() ? Verdict(StartsParagraph) : std::nullopt;
  }

  // "1. April" may happen to begin a line.
  bool IsDateInSentence() const {
    const DocxListKind kind = run_.GetMarker()->kind;
    return kind == DocxListKind::Decimal && !paragraph_.HasMarker() && WasWrapped() &&
           !zwDocxEndsInPause(last_.text) && line_.box.right > box_.right &&
           !page_.package.Lists().IsInSequence(run_);
  }

  Verdict CheckLineSpacing() {
    const DocxBox& above = paragraph_.bounds;
    if (box_.left > above.right) return TryAnother;
    if (line_count_ == 1 && paragraph_.CountRunsWithTabStop() > 4 &&
        !paragraph_.lines[0].IsStretched())
      return TryAnother;
    if (line_count_ == 1 && StandsAlone()) return TryAnother;
    if (IsFirstLine()) return TryAnother;
    if (first_.HasMarker() && !first_.IsMarkerEnabled() && std::abs(line_start_delta_) <= 20 &&
        gap_below_ <= line_limit_)
      return Joins;
    if (!run_.IsInColumns() && IsBelowBoxedText()) return TryAnother;
    const auto is_no_background = [&](const zwDocxShapeWriter& shape) {
      return !shape.bounds.Contains(above.United(box_));
    };
    if (above.left > box_.left &&
        page_.shapes.Any({box_.left + 1, above.top + 1, above.left - 1, above.bottom - 1},
                         is_no_background))
      return TryAnother;

    recorded_ = zwDocxShapesGroupWriter::FindShapesBelow(run_, paragraph_);
    // The bars of fractions and roots are part of their line.
    std::erase_if(recorded_, [&](const zwDocxShapeWriter* shape) {
      return shape->IsHorizontalRule(10) && 3 * shape->Width() < above.Width() &&
             shape->bounds.top > box_.top - 20 && shape->bounds.left > box_.left + 2 * blank_;
    });
    if (!recorded_.empty()) return CheckShapesBelow();
    between_ = zwDocxShapesGroupWriter::FindShapesBetween(run_, paragraph_);
    if (!between_.empty() && zwDocxIsNear(between_.back()->bounds.bottom, run_.baseline, 20)) {
      recorded_ = between_;
      return JoinsIf(!IsSentenceBreak() && box_.left >= above.left - 20);
    }
    return CheckDistance();
  }

  // It is indented like the first line.
  bool IsFirstLine() const {
    constexpr int tolerance = 20;
    if (line_count_ == 1 || paragraph_.HasMarker() || paragraph_.IsDropCapBody()) return false;
    const int start = way_.Start(paragraph_.lines[0].bounds);
    const int indent = way_.is_from_right ? start - way_.Start(paragraph_.lines[1].bounds)
                                          : paragraph_.firstLineIndent;
    return std::abs(indent) > tolerance && zwDocxIsNear(start, way_.Start(reach_), tolerance);
  }

  // A running head or a caption: the line is far from full, and more than a line's height follows.
  bool StandsAlone() const {
    const DocxBox& line = paragraph_.bounds;
    const float pitch = static_cast<float>(baseline_delta_) / 20 / paragraph_.fontSize;
    if (page_.usual_pitch > 0 && pitch > 1.4f * page_.usual_pitch && run_.StartsSentence() &&
        !IsLineFull())
      return true;
    const bool is_far = page_.usual_pitch > 0 && pitch > 1.6f * page_.usual_pitch;
    const bool is_head = is_far || (paragraph_.IsInTopMargin() && !run_.IsInTopMargin());
    const bool is_short =
        2 * way_.End(line) < way_.Start(line) + GetColumnEnd() || (is_head && !IsLineFull());
    return is_short && pitch > 1.9f;
  }

  bool IsBelowBoxedText() const {
    const zwDocxSectionWriter& section = page_.page_section;
    const int top = paragraph_.bounds.bottom + 1, bottom = box_.top - 1;
    if (top > bottom) return false;
    return page_.runs.Any(DocxBox::Band(std::max(top, bottom - line_limit_), bottom),
                          [&](const zwDocxTextWriter& other) {
                            return other.baseline >= top && other.baseline <= bottom &&
                                   other.bounds.left >= section.GetContentLeft() &&
                                   other.bounds.right <= section.GetContentRight() &&
                                   other.paragraph && other.paragraph != &paragraph_ &&
                                   other.paragraph->enclosing_shape;
                          });
  }

  Answer CheckShapesBelow() {
    zwDocxShapeWriter& shape = *recorded_.front();
    const DocxBox &figure = shape.bounds, &above = paragraph_.bounds;
    if (shape.IsRule()) {
      found_.separating_rule = &shape;
      return TryAnother;
    }
    const DocxBox all = BoxAround(recorded_);
    if (all.top - above.bottom > pitch_ || box_.top - all.bottom > pitch_ || AreAllRules(recorded_))
      return TryAnother;
    if (!run_.StartsSentence()) {
      const int to_shape = figure.left - box_.right;
      if (IsCloseGap(box_.left - figure.right) || IsCloseGap(to_shape)) {
        if (zwDocxIsNear(figure.bottom, run_.baseline, 20)) between_ = recorded_;
        return Joins;
      }
      if (run_.GetWrapType() != DocxWrapType::UnderText) return JoinsIf(to_shape >= 1);
      return JoinsIf(above.Meets(figure));
    }
    if (!HasSizeOf(paragraph_.fontSize) || !zwDocxIsNear(box_.left, above.left, 5) ||
        (figure.top > above.bottom && figure.bottom < box_.top))
      return TryAnother;
    return JoinsIf(!paragraph_.EndsSentence() &&
                   (line_count_ > 1 || paragraph_.Width() / blank_ >= 3));
  }

  Verdict CheckDistance() {
    const int expected = line_count_ > 1                     ? pitch_
                         : paragraph_.baseline_distance >= 1 ? paragraph_.baseline_distance
                                                             : page_.GetMeanLinePitch();
    if (!zwDocxIsNear(baseline_delta_, expected, pitch_ / 2))
      spacing_ = baseline_delta_ < expected ? Spacing::Narrower : Spacing::Wider;
    if (spacing_ == Spacing::Expected && zwDocxIsNear(baseline_delta_, pitch_, 5) &&
        std::abs(line_start_delta_) <= 5 && !(IsSentenceBreak() && end_gap_ > 2 * blank_))
      return Joins;
    const bool is_indented = way_.Start(reach_) - way_.Start(paragraph_.bounds) > 20;
    if (spacing_ == Spacing::Wider) {
      if (page_.options.UseOnlyAbsolutePositioning && !page_.options.UseOnlyRelativePositioning)
        return StartsParagraph;
      const int height = paragraph_.textHeight;
      if (!zwDocxIsNear(run_.textHeight, height, zwDocxPercentOf(height, 20)) || line_count_ != 1 ||
          (is_indented && !paragraph_.HasMarker()))
        return TryAnother;
    }
    if (gap_below_ > line_limit_) return TryAnother;
    if (paragraph_.HasMarker() && is_indented)
      return JoinsIf(!paragraph_.EndsSentence() && spacing_ != Spacing::Wider);
    return run_.FindEnclosingShape() ? Verdict(StartsParagraph) : std::nullopt;
  }

  bool IsFormatContinued() const {
    const zwDocxTextWriter* const letter = first_.dropCapPartner;
    if (letter && paragraph_.dropCapLines > line_count_ && run_.IsBaselineInside(*letter))
      return true;
    const bool is_sentence_break = IsSentenceBreak() && !WasWrapped();
    if (is_sentence_break &&
        ((line_count_ >= 3 && line_start_delta_ < -20) || !paragraph_.IsJustifiedMultiLine() ||
         end_gap_ > 2 * last_.metrics.blank))
      return false;
    if (way_.End(reach_) - way_.End(paragraph_.lines.back().bounds) > reach_.Width() / 4 &&
        (CountTabs() > 0 || !WasWrapped()))
      return false;
    if (!HasFormatOf(paragraph_.paragraphStyle) && !HasFormatOf(last_.runStyle) &&
        !IsEmphasisInSentence())
      return false;
    if (run_.dropCapPartner) return false;
    if (gap_right_ > spacing_limit_ || gap_left_ > spacing_limit_) {
      if (!between_.empty()) {
        return !is_sentence_break && !between_.front()->IsRule() &&
               paragraph_.bounds.left <= between_.back()->bounds.right &&
               HasSizeOf(paragraph_.fontSize) && HasSizeOf(last_.fontSize);
      }
      if (!paragraph_.HasMarker()) return false;
    }
    const int tolerance = zwDocxPercentOf(paragraph_.Width(), 5);
    if (is_sentence_break &&
        !(end_gap_ <= tolerance &&
          zwDocxIsNear(way_.Start(paragraph_.bounds), way_.Start(reach_), tolerance)))
      return paragraph_.HasMarker() && spacing_ == Spacing::Expected && gap_below_ < pitch_;
    return std::abs(SizeDifferenceToLast()) < 30 && !IsAcrossSeparator() && KeepsThePitch() &&
           HasNothingBetween() && KeepsToTheLabel();
  }

  // The next word didn't fit into the line above.
  bool IsLineFull() const {
    const int end = GetEndWithNextWord() + blank_ / 2;
    if (line_count_ > 1) return end > way_.End(paragraph_.bounds);
    return end > GetColumnEnd() || (line_.edge > way_.End(line_.box) && end > line_.edge);
  }
  int GetEndWithNextWord() const {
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
    return cell != row.rend() && zwDocxIsNear((*cell)->bounds.left, reach_.left, 5);
  }
  // Text below a table, which would run through the white between its cells.
  bool CrossesGapOfRow() const {
    const auto is_crossed = [&](const zwDocxTextWriter* run) {
      return run->tabGap > 5 * blank_ && line_.box.left < run->bounds.left - run->tabGap &&
             line_.box.right > run->bounds.left && run_.FindWordAt(run->bounds.left) == 0;
    };
    return run_.StartsSentence() && (!IsLineFull() || zwDocxIsTableValue(last_.text)) &&
           std::ranges::any_of(paragraph_.lines.back().runs, is_crossed);
  }

  // That line ended only for this reason, and this one follows as lines do.
  bool WasWrapped() const {
    if (!IsLineFull()) return false;
    const bool is_row = CountTabs() > 0;
    // Smaller names from program code move their line a little.
    const int tolerance = is_row ? 5 : std::max(pitch_ / 12, 5);
    const int start_delta = is_row && IsBelowLastCell() ? 0 : line_start_delta_;
    if (line_count_ > 1)
      return std::abs(start_delta) <= 5 && zwDocxIsNear(baseline_delta_, pitch_, tolerance);
    const float pitch = static_cast<float>(baseline_delta_) / 20;
    const float size = std::max(run_.fontSize, paragraph_.fontSize);
    return start_delta <= 5 && (pitch <= std::max(1.35f * run_.fontSize, 1.3f * size) ||
                                (!is_row && std::fabs(pitch / size - page_.usual_pitch) <= 0.12f));
  }

  // Prose whose last line had room for the next word.
  bool WasEnded() const {
    if (paragraph_.rotation != 0 || paragraph_.IsDropCapBody() || IsContentsEntry() ||
        CountTabs() > 0 || EndsInPause())
      return false;
    const DocxBox& above = paragraph_.lines.back().bounds;
    const int edge = std::max(way_.End(paragraph_.bounds), line_.edge);
    // A small letter may follow an abbreviation at a line that ended a little early.
    const bool starts_sentence = run_.StartsSentence();
    if (!starts_sentence && !paragraph_.EndsSentence()) return false;
    const int play = starts_sentence ? 2 * blank_ : (edge - way_.Start(paragraph_.bounds)) / 4;
    const int end = GetEndWithNextWord() + play;
    if (end > edge || !IsColumnEdge(edge)) return false;
    // Lines that are centred or end at the other edge begin anywhere.
    if (std::abs(line_start_delta_) > 5 &&
        (zwDocxIsNear(above.left + above.right, line_.box.left + line_.box.right, 2 * blank_) ||
         (way_.End(above) < edge && zwDocxIsNear(way_.End(above), way_.End(line_.box), blank_))))
      return false;
    const DocxBox room = way_.is_from_right
                             ? DocxBox{-end, above.top, above.left - blank_, above.bottom}
                             : DocxBox{above.right + blank_, above.top, end, above.bottom};
    const auto is_in_the_way = [&](const zwDocxElementWriter& other) {
      return other.bounds.Overlaps(room) && !other.bounds.Contains(paragraph_.bounds);
    };
    return !page_.runs.Any(room, is_in_the_way) && !page_.shapes.Any(room, is_in_the_way);
  }

  // Lines of verse and of addresses end where their writer wanted. Of prose, one of the lines that
  // are beside each other here goes up to the edge.
  bool IsColumnEdge(int edge) const {
    const int width = edge - way_.Start(paragraph_.bounds);
    if (width < 12 * 20 * run_.fontSize ||
        std::max(way_.End(paragraph_.bounds), way_.End(line_.box)) < edge - width / 8)
      return false;
    if (GetColumnEnd() - edge < width / 10) return true;
    const auto reaches_it = [&](const zwDocxTextLine& line) {
      return zwDocxIsNear(way_.End(line.bounds), edge, 20);
    };
    return std::ranges::count_if(paragraph_.lines, reaches_it) +
               zwDocxIsNear(line_.edge, edge, 20) >=
           2;
  }

  // A comma or a hyphen.
  bool EndsInPause() const {
    const zwDocxTextWriter& end = paragraph_.GetEndOfText();
    const char16_t sign = end.line->way.is_from_right ? end.text.front() : end.text.back();
    return sign == u',' || sign == u'-' || sign == u'\u060C';
  }

  // Like the date above a letter, or the text below such a line.
  bool KeepsToOtherEdge() const {
    if (!run_.StartsSentence() && !paragraph_.EndsSentence()) return false;
    const DocxBox& above = paragraph_.lines.back().bounds;
    return paragraph_.rotation == 0 && run_.rotation == 0 &&
           ((IsAtEnd(above) && IsAtStart(line_.box)) || (IsAtStart(above) && IsAtEnd(line_.box)));
  }
  bool IsAtStart(const DocxBox& box) const { return way_.Start(box) < GetColumnMiddle(); }
  bool IsAtEnd(const DocxBox& box) const {
    const int end = way_.End(box);
    return way_.Start(box) > GetColumnMiddle() &&
           (zwDocxIsNear(end, GetColumnEnd(), blank_) || zwDocxIsNear(end, line_.edge, blank_));
  }

  // Below the note with the number before its own.
  bool IsNextNote() const {
    const int number = GetNoteNumber(run_.text);
    return number > 1 && GetNoteNumber(first_.text) == number - 1 && CountTabs() < 2 &&
           zwDocxIsNear(first_.bounds.left, box_.left, blank_);
  }
  static int GetNoteNumber(std::u16string_view text) {
    text = text.substr(0, text.find(u' '));
    if (text.empty() || text.size() > 3 || !std::ranges::all_of(text, qvIsAsciiDigit)) return 0;
    int number = 0;
    for (const char16_t digit : text)
      number = 10 * number + (digit - u'0');
    return number;
  }

  // A link or a word in italics that happens to begin the line.
  bool IsEmphasisInSentence() const {
    const bool goes_on = !run_.StartsSentence() && !paragraph_.EndsSentence();
    const bool is_part_of_line = line_.box.right > box_.right + blank_ && CountTabs() == 0;
    // Names from program code are often set smaller than the prose around them.
    const bool has_size = HasSizeOf(paragraph_.fontSize) ||
                          ((goes_on || is_part_of_line) && std::abs(SizeDifferenceToLast()) <= 20);
    if (!WasWrapped() || !has_size) return false;
    return is_part_of_line || (!paragraph_.EndsSentence() && (run_.bold == last_.bold || goes_on));
  }

  int GetColumnRight() const {
    const auto gutter = std::ranges::upper_bound(gutters_, last_.bounds.right);
    return gutter == gutters_.end() ? page_.page_section.GetContentRight() : *gutter - 4 * blank_;
  }
  int GetColumnLeft() const {
    const auto gutter = std::ranges::upper_bound(gutters_, last_.bounds.right);
    return gutter == gutters_.begin() ? page_.page_section.GetContentLeft() : *std::prev(gutter);
  }
  int GetColumnEnd() const { return way_.is_from_right ? -GetColumnLeft() : GetColumnRight(); }
  int GetColumnMiddle() const {
    const int middle = (GetColumnLeft() + GetColumnRight()) / 2;
    return way_.is_from_right ? -middle : middle;
  }

  bool HasFormatOf(const zwDocxStylesWriter* style) const {
    return style == run_.runStyle ||
           (style && zwDocxStylesWriter::IsSameRunFormat(style->Format(), run_.runStyle->Format()));
  }

  bool KeepsThePitch() const {
    const bool may_be_new = run_.StartsSentence() || paragraph_.EndsSentence();
    if (paragraph_.HasMarker() && may_be_new && line_count_ > 1 &&
        !zwDocxIsNear(baseline_delta_, pitch_, 20))
      return false;
    // Only a single line comes this far with a wider distance than expected.
    if (spacing_ == Spacing::Wider && may_be_new && box_.left - paragraph_.bounds.left > 20 &&
        !page_.HasLinePitchNear(baseline_delta_))
      return false;
    return line_count_ > 1 || paragraph_.baseline_distance <= 0 ||
           baseline_delta_ <= paragraph_.baseline_distance + pitch_ / 3 || WasWrapped();
  }

  bool HasNothingBetween() const {
    if (run_.IsInColumns()) return true;
    const int top = paragraph_.bounds.bottom + 1, bottom = box_.top - 1;
    const auto is_between = [&](const zwDocxTextWriter& other) {
      return other.baseline >= top && other.baseline <= bottom;
    };
    if (top <= bottom && page_.runs.Any(DocxBox::Band(top, bottom), is_between)) return false;
    return baseline_delta_ <= line_limit_ || !paragraph_.HasParagraphBeside();
  }

  bool KeepsToTheLabel() const {
    if (!paragraph_.IsMarkerEnabled()) return true;
    if (zwDocxIsNear(box_.left, first_.bounds.left, 5)) return true;
    if (box_.left > paragraph_.marker->box.left + 5) return false;
    // A full item may go on below its label. What follows a short one there is no part of it.
    return IsLineFull() ||
           (line_count_ > 1 && zwDocxIsNear(box_.left, paragraph_.lines.back().bounds.left, 5));
  }

  // ---- On the same line ----

  Answer CheckSameLine() {
    if (gap_left_ > spacing_limit_ || IsInNextCell()) return TryAnother;
    if (line_gap_ < 2 * last_.metrics.blank) return Joins;
    if (last_.HasMarker() && !paragraph_.marker && paragraph_.runs.size() == 1 &&
        IsFreeAfterLabel())
      return Joins;
    if (!HasFittingSize()) return TryAnother;
    between_ = zwDocxShapesGroupWriter::FindShapesBetween(run_, paragraph_);
    if (AreAllRules(between_)) return TryAnother;
    const bool follows_colon = last_.text.ends_with(u':');
    if (line_gap_ < 3 * last_.metrics.blank && !follows_colon) return Joins;
    if (run_.splitDone && (paragraph_.HasMarker() || IsContentsEntry())) return Joins;
    const bool is_free = run_.HasNoObstacleTo(last_) && !last_.HasMarker();
    if (follows_colon && line_gap_ > 4 * last_.metrics.blank && is_free) return JoinAtTabStop();
    if (IsSentenceBreak() && gap_right_ < 2 * spacing_limit_) return Joins;
    if (const auto answer = CheckShapesInLine()) return *answer;
    const int wide_gap = (IsSentenceBreak() ? 5 : 4) * run_.metrics.blank;
    if (line_gap_ > wide_gap && is_free) return JoinAtTabStop();
    if (IsMarginLabel()) return Joins;
    return JoinsIf(is_free && gap_right_ < wide_gap);
  }

  // Close behind a rule, where only a blank would part it from the last run; numbers get a tab
  // stop. What stands between words is no higher than they are.
  bool IsInNextCell() const {
    const int middle = box_.CenterY();
    const auto parts_cells = [&](const zwDocxShapeWriter& shape) {
      return shape.IsVerticalRule(run_.textHeight * 5 / 4) && shape.bounds.CenterX() < box_.left &&
             shape.bounds.CenterX() > last_.bounds.right;
    };
    return line_gap_ > 0 && line_gap_ < 3 * last_.metrics.blank && !last_.IsCellBefore(run_) &&
           page_.shapes.Any({last_.bounds.right, middle, box_.left, middle}, parts_cells);
  }

  bool HasFittingSize() const {
    const auto is_initial = [](const zwDocxTextWriter& letter, const zwDocxTextWriter& other) {
      return letter.text.size() == 1 && zwDocxIsUpper(letter.text[0]) &&
             letter.fontSize > other.fontSize;
    };
    const float tolerance = std::max(run_.fontSize, paragraph_.fontSize) / 2;
    return std::fabs(run_.fontSize - paragraph_.fontSize) < tolerance || is_initial(last_, run_) ||
           is_initial(run_, last_);
  }

  Answer JoinAtTabStop() {
    found_.tab_gap = line_gap_;
    return Joins;
  }

  Verdict CheckShapesInLine() {
    if (between_.empty()) return std::nullopt;
    const zwDocxShapeWriter& shape = *between_.back();
    const DocxBox all = BoxAround(between_);
    const int before = all.left - paragraph_.bounds.right, after = box_.left - all.right;
    if ((before > 6 * blank_ && after > 6 * blank_) || shape.IsRule() ||
        (page_.options.UseOnlyAbsolutePositioning && !page_.options.UseOnlyRelativePositioning))
      return TryAnother;
    const bool is_close = IsCloseGap(before) || IsCloseGap(after);
    if (is_close && zwDocxIsNear(shape.bounds.bottom, run_.baseline, 20)) {
      recorded_ = between_;
      return Joins;
    }
    if (gap_right_ > 2 * spacing_limit_ && shape.wrap &&
        shape.GetWrapType() < DocxWrapType::BetweenRuns)
      return TryAnother;
    if (before < 2 * blank_ || after < 2 * blank_) return TryAnother;
    return is_close ? Verdict(Joins) : std::nullopt;
  }

  // The number of a line or a page, at the right of the text.
  bool IsMarginLabel() const {
    return !run_.IsInColumns() && run_.text.size() <= 4 && zwDocxIsNumberLabel(run_.text) &&
           between_.empty() && gap_right_ > run_.metrics.mean && !run_.IsInTopMargin() &&
           !run_.IsInBottomMargin() && !IsContentsEntry();
  }

  const zwDocxTextWriter& run_;
  const zwDocxParagraph& paragraph_;
  const zwDocxPageLayout& page_;
  const std::span<const int> gutters_ = page_.SeparatorsAt(run_.bounds.CenterY());
  const zwDocxTextWriter& first_ = paragraph_.FirstRun();
  const zwDocxTextWriter& last_ = paragraph_.LastRun();
  const DocxBox box_ = run_.bounds;
  const zwDocxProseLine& line_ = *run_.line;
  const zwDocxReadingWay way_ = line_.way;
  // The first run of a line from the right is its end.
  const DocxBox reach_ = way_.is_from_right ? line_.box : box_;
  const int line_count_ = paragraph_.GetLineCount();
  const int blank_ = paragraph_.averageSpaceWidth;
  const int pitch_ = paragraph_.linePitch;
  const int spacing_limit_ = (page_.is_ruled ? 1 : 3) * blank_;
  const int line_limit_ = (page_.is_ruled ? 1 : 2) * pitch_;
  const int gap_right_ = std::max(box_.left - paragraph_.bounds.right, 0);
  const int gap_left_ = std::max(paragraph_.bounds.left - box_.right, 0);
  const int gap_below_ = std::max(box_.top - paragraph_.bounds.bottom, 0);
  const int line_gap_ = box_.left - last_.bounds.right;
  const int line_start_delta_ = way_.Start(reach_) - way_.Start(paragraph_.lines.back().bounds);
  const int end_gap_ = way_.End(paragraph_.bounds) - way_.End(paragraph_.GetEndOfText().bounds);
  const int baseline_delta_ = run_.baseline - last_.baseline;
  Spacing spacing_ = Spacing::Expected;
  DocxContinuation found_;
  Shapes& between_ = found_.between_runs;
  Shapes& recorded_ = found_.between_lines;
};

}  // namespace

DocxContinuation zwDocxTextWriter::ContinuesParagraph(const zwDocxParagraph& candidate) const {
  return DocxContinuationContext(*this, candidate).Decide();
}

void DocxContinuation::Apply(zwDocxTextWriter& run, zwDocxParagraph& paragraph) const {
  if (separating_rule) separating_rule->SetWrapType(DocxWrapType::SeparatingRule);
  if (answer != Answer::Joins) return;
  if (baseline == Baseline::OfLine) run.baseline = paragraph.LastRun().baseline;
  if (baseline == Baseline::OfRun)
    paragraph.lines.back().baseline = paragraph.LastRun().baseline = run.baseline;
  if (tab_gap != 0) {
    run.tabStopX = run.bounds.left;
    run.tabGap = tab_gap;
  }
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
