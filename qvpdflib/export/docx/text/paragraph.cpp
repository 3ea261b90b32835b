/*
 * Builds a paragraph run by run and answers questions about its text and its neighbours on the
 * page. AddRun puts a run into a line, extends the box and adds to the sums from which Measure
 * takes its means, so the measures are out of date until Measure runs again. SetRuns starts from
 * nothing and passes an ordered list through AddRun, and RebuildLayout uses it after the runs have
 * changed. The queries take box, lines and measures as they stand, so they belong after the
 * measuring; some also search the page layout for paragraphs, groups or shapes nearby.
 */
#include "export/docx/text/paragraph.h"

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/text/characters.h"
#include "platform/text.h"

zwDocxBulletWriter* zwDocxParagraph::GetMarker() const {
  if (marker) return marker.get();
  // A label that is no list under the settings stays with its run.
  return runs.size() > 1 ? FirstRun().GetMarker() : nullptr;
}

// ---- Building --------------------------------------------------------------------------

void zwDocxParagraph::AddRun(zwDocxTextWriter& run) {
  if (run.wrap) SetWrapType(run.wrap->type);
  // The first run with a decided tag settles the paragraph's tag and the reason for it; later runs
  // can't change it.
  if (groupTag == DocxGroupTag::Undecided) {
    groupTag = run.groupTag;
    place_reason = run.place_reason;
  }
  if (run.dropCapPartner && dropCapLines == 0) {
    const zwDocxTextWriter& letter = run.dropCapital ? run : *run.dropCapPartner;
    const zwDocxTextWriter& text = run.dropCapital ? *run.dropCapPartner : run;
    // Whole division: a letter of height 700 beside text of height 240 gives 2 lines. A letter
    // lower than its text still counts for 1, since 0 means that no drop capital was seen yet.
    dropCapLines = std::max(letter.textHeight / text.textHeight, 1);
  }
  rotation = run.rotation;
  ExtendBounds(run, run.script == 0 ? Extend::Freely : Extend::Sideways);
  const bool starts_line = lines.empty() || IsQuarterTurn() || !lines.back().IsOnSameLine(run);
  // Text at a quarter turn gets one line for all its runs: starts_line is true for each of them,
  // but a line is added only when there is none.
  if (starts_line && (lines.empty() || !IsQuarterTurn())) lines.emplace_back(*layout);
  lines.back().AddRun(run);
  // False for the paragraph's very first run, so GetText puts its separator between lines and not
  // before the text.
  run.lineStart = lines.size() > 1 && lines.back().runs.size() == 1;
  run.paragraph = this;
  runs.push_back(&run);
  AddToSums(run);
}

// The sums only grow. A run can't be taken out of them, so whoever removes runs has to go through
// SetRuns, which clears the sums and adds the remaining runs again.
void zwDocxParagraph::AddToSums(const zwDocxTextWriter& run) {
  sums_.font_size += run.fontSize;
  sums_.text_height += run.textHeight;
  sums_.blank += run.metrics.blank;
  sums_.half_difference += run.metrics.mean;
  sums_.inner_gaps += run.innerGapWidth;
  sums_.tab_stops += run.tabStopX != 0;
  sums_.has_colon = sums_.has_colon || run.text.find(u':') != run.text.npos;
  sums_.looks_like_code = sums_.looks_like_code || zwDocxLooksLikeCode(run.text);
  sums_.characters += static_cast<int>(run.text.size());
  // Each run votes with its number of characters, so one long run outweighs several short ones in
  // another style.
  sums_.styles.Add(run.runStyle, static_cast<std::int64_t>(run.text.size()));
  is_measured_ = false;
}

// Clears what AddRun gathers, dropCapLines too, which AddRun computes only while it is 0. The
// group tag is kept. An empty list leaves no lines and returns before Measure, which divides by
// the number of runs.
void zwDocxParagraph::SetRuns(std::vector<zwDocxTextWriter*> ordered) {
  ResetBounds();
  runs.clear();
  lines.clear();
  sums_ = {};
  dropCapLines = 0;
  // What its runs say of wrapping was heard when they came.
  zwDocxTextWrapWriter* const own_wrap = std::exchange(wrap, nullptr);
  for (zwDocxTextWriter* run : ordered)
    AddRun(*run);
  // A wrap that the paragraph had before wins over what AddRun has just set; without one, what the
  // runs have set stays.
  if (own_wrap) wrap = own_wrap;
  if (runs.empty()) return;
  SortRunsOfLines();
  Measure();
}

// Makes `runs` the lines put one after the other, so its first and last run are those of the first
// and last line. Runs that start at the same place keep their order, and lineStart is set anew
// because another run may now lead its line.
void zwDocxParagraph::SortRunsOfLines() {
  runs.clear();
  for (zwDocxTextLine& line : lines) {
    if (IsQuarterTurn()) {
      std::ranges::stable_sort(line.runs, zwDocxDrawOrder());
    } else {
      std::ranges::stable_sort(line.runs, {}, [](auto* run) { return run->bounds.left; });
    }
    for (zwDocxTextWriter* run : line.runs) {
      run->lineStart = &line != &lines.front() && run == line.runs.front();
      runs.push_back(run);
    }
  }
}

void zwDocxParagraph::RebuildLayout() {
  std::vector<zwDocxTextWriter*> ordered = runs;
  zwDocxSort(ordered, zwDocxLineOrder{20});
  SetRuns(std::move(ordered));
  if (is_analyzed_ && !runs.empty()) Analyze();
}

bool zwDocxParagraph::IsInLineWith(const zwDocxTextWriter& run) const {
  return BeginsWithin(run) && run.groupTag == groupTag &&
         zwDocxIsNear(run.textHeight, textHeight, zwDocxPercentOf(textHeight, 20));
}

// In a paragraph from 1000 to 5000, a run from 4500 to 6000 counts because it starts inside, but
// one from 900 to 2000 doesn't.
bool zwDocxParagraph::BeginsWithin(const zwDocxTextWriter& run) const {
  const DocxBox& box = run.bounds;
  return (box.left >= bounds.left && box.right <= bounds.right) ||
         (box.left > bounds.left && box.left < bounds.right);
}

bool zwDocxParagraph::TryAttachRun(zwDocxTextWriter& run) {
  if (!BeginsWithin(run) || run.bounds.top < bounds.top || run.bounds.bottom > bounds.bottom)
    return false;
  // Turned text and drop capitals have large boxes, and what lies in them is no part of them.
  if (run.groupTag != groupTag || rotation != 0 || run.rotation != 0 || run.dropCapital ||
      IsDropCapLetterParagraph())
    return false;
  for (const zwDocxShapeWriter* shape : zwDocxShapesGroupWriter::FindShapesBetween(run, *this)) {
    if (shape->wrap) SetWrapType(shape->wrap->type);
  }
  run.marker.reset();
  const zwDocxTextWriter& last = LastRun();
  const int gap = run.bounds.left - last.bounds.right;
  // The last run is still the one before the new run, so the gap is that between the two. With
  // blanks of 60 it has to be wider than 240, with nothing in it, to become a tab.
  if (gap > 4 * last.metrics.blank && run.HasNoObstacleTo(last) &&
      !layout->CrossesSeparatorRange(last.bounds.right, run.bounds.left, run.baseline)) {
    run.tabStopX = run.bounds.left;
    run.tabGap = gap;
  }
  return true;
}

// The boxes around the paragraph have to grow with it, or it would reach out of its parent and
// section.
void zwDocxParagraph::ExtendForWrap(const zwDocxElementWriter& shapes) {
  ExtendBounds(shapes);
  if (!parent) return;
  parent->ExtendBounds(shapes);
  if (parent->section) parent->section->ExtendBounds(shapes);
}

// ---- Queries ---------------------------------------------------------------------------

bool zwDocxParagraph::IsJustifiedMultiLine() const {
  return (alignment == DocxAlignment::Right || alignment == DocxAlignment::Justified) &&
         lines.size() >= 2;
}

// Lines are kept from left to right, so in text that is read from the right the end is the
// leftmost run of the last line.
const zwDocxTextWriter& zwDocxParagraph::GetEndOfText() const {
  const zwDocxProseLine* const line = LastRun().line;
  return line && line->is_read_from_right ? *lines.back().runs.front() : LastRun();
}

bool zwDocxParagraph::EndsSentence() const {
  const zwDocxTextWriter& end = GetEndOfText();
  if (end.line && end.line->is_read_from_right) return zwDocxEndsSentence(end.text.substr(0, 1));
  // A full stop at the right edge of a justified paragraph proves little: the line may just be
  // full, with the text going on elsewhere.
  return LastRun().EndsSentence() &&
         !(IsJustifiedMultiLine() && zwDocxIsNear(bounds.right, LastRun().bounds.right, 3));
}

bool zwDocxParagraph::SharesTabStop(const zwDocxParagraph& other) const {
  if (lines.size() > 1 || other.lines.size() > 1 || HasColon() || other.HasColon()) return false;
  if (tocEntry || other.tocEntry) return false;
  return std::ranges::any_of(tabStops, [&](int stop) {
    // The search relies on sorted stops. For a stop at 3000 it takes the first one from 2990 on
    // and accepts it up to 3010.
    const auto near = std::ranges::lower_bound(other.tabStops, stop - 10);
    return near != other.tabStops.end() && *near <= stop + 10;
  });
}

bool zwDocxParagraph::HasParagraphBeside() const {
  return layout->paragraphs.Any(
      DocxBox::Band(bounds.top, bounds.bottom), [&](const zwDocxParagraph& other) {
        // Lines that are set tight reach into each other.
        const bool is_below = bounds.HorizontalOverlap(other.bounds) > 0;
        // With text of height 240, a paragraph that shares some of the width has to overlap by 60
        // to stand beside this one; otherwise 20 will do.
        const int least = is_below ? std::max(textHeight / 4, 20) : 20;
        return &other != this && !other.IsFullHeight() && !IsProseAround(other) &&
               bounds.OverlapsVerticallyBy(other.bounds, least);
      });
}

bool zwDocxParagraph::IsProseAround(const zwDocxParagraph& other) const {
  // A sign needs a paragraph of at least 20 characters that reaches beyond it on both sides, so
  // two short pieces of a formula don't count as prose around each other.
  if (other.IsStraySign())
    return characterCount >= 20 && bounds.left < other.bounds.left &&
           bounds.right > other.bounds.right;
  return bounds.right < other.bounds.left && other.IsNoteInMargin();
}

bool zwDocxParagraph::IsNoteInMargin() const {
  constexpr int least_ratio = 2;
  const auto is_wrapped = [](const zwDocxParagraph& paragraph) {
    const zwDocxProseLine* const line = paragraph.FirstRun().line;  // labels may have none
    return line && line->is_wrapped && paragraph.GetLineCount() > 1 && paragraph.rotation == 0 &&
           !paragraph.IsInColumns();
  };
  // Both have to be wrapped text of several lines, and the one on the left more than twice as
  // wide: a note of 1500 needs a neighbour wider than 3000.
  return is_wrapped(*this) &&
         layout->paragraphs.Any({0, bounds.top, bounds.left - 1, bounds.bottom},
                                [&](const zwDocxParagraph& other) {
                                  return is_wrapped(other) && other.bounds.right < bounds.left &&
                                         other.Width() > least_ratio * Width();
                                });
}

bool zwDocxParagraph::HasParagraphAtSameTop() const {
  const int tolerance = std::max(Height() / 100, 1);
  return layout->paragraphs.Any(DocxBox::Band(bounds.top - tolerance, bounds.top + tolerance),
                                [&](const zwDocxParagraph& other) {
                                  return &other != this && !other.IsFullHeight() &&
                                         zwDocxIsNear(bounds.top, other.bounds.top, tolerance);
                                });
}

bool zwDocxParagraph::IsIsolated() const {
  if (layout->paragraphs.size() < 2) return false;
  // Every other paragraph has to pass, and a single wide one is enough to fail. The gaps must be
  // large in both directions, so distance in height alone isn't enough.
  return std::ranges::all_of(layout->paragraphs, [&](const zwDocxParagraph* other) {
    return other == this || (other->Width() <= layout->PageWidth() / 2 &&
                             bounds.HorizontalGap(other->bounds) >= 2 * character_width &&
                             bounds.VerticalGap(other->bounds) >= 2 * linePitch);
  });
}

bool zwDocxParagraph::IsNextToShapesGroup() const {
  // The enlarged box only finds candidates; the gaps are then measured against the narrower limits
  // below.
  const DocxBox around = bounds.Inflated(std::max({averageSpaceWidth, linePitch / 5, 20}));
  return layout->groups.Any(around, [&](const zwDocxShapesGroupWriter& group) {
    return !group.IsFullHeight() && !group.IsFlowTag() && !group.IsMarginTag() &&
           bounds.HorizontalGap(group.bounds) < averageSpaceWidth &&
           bounds.VerticalGap(group.bounds) < linePitch / 5;
  });
}

bool zwDocxParagraph::OverlapsShapesGroup(DocxGroupTag tag) const {
  return layout->groups.Any(
      DocxBox::Band(bounds.top, bounds.bottom), [&](const zwDocxShapesGroupWriter& group) {
        return (tag == DocxGroupTag::Undecided || group.groupTag == tag) && !group.IsFullHeight() &&
               bounds.OverlapsVerticallyBy(group.bounds, 20);
      });
}

std::u16string zwDocxParagraph::GetText(char16_t between_lines) const {
  const int half_blank = averageSpaceWidth / 2;
  std::u16string joined;
  const zwDocxTextWriter* previous = nullptr;
  // Runs of one line get a blank when the gap is wider than half the mean blank: with a mean of
  // 60, a gap of 31 gives one and a gap of 30 none.
  for (const zwDocxTextWriter* run : runs) {
    if (run->lineStart)
      joined += between_lines;
    else if (previous && run->bounds.left - previous->bounds.right > half_blank)
      joined += u' ';
    joined += run->text;
    previous = run;
  }
  return joined;
}

bool zwDocxParagraph::StretchesLastLine() const {
  constexpr int least_blanks = 3;
  const zwDocxTextLine& line = lines.back();
  if (alignment != DocxAlignment::Justified || !LastRun().EndsSentence() ||
      !zwDocxIsNear(line.bounds.right, bounds.right, averageSpaceWidth))
    return false;
  int blanks = 0, drawn = 0, usual = 0;
  for (const zwDocxTextWriter* const run : line.runs) {
    for (std::size_t i = 0; i < run->text.size(); ++i) {
      if (run->text[i] != u' ') continue;
      ++blanks;
      drawn += run->advances[i];
      usual += run->metrics.blank;
    }
  }
  // Three blanks that are usually 60 wide make 180, so they have to be drawn wider than 360
  // together. With fewer blanks, one odd gap could decide it.
  return blanks >= least_blanks && drawn > 2 * usual;
}

zwDocxTextWriter* zwDocxParagraph::FindRunContaining(std::u16string_view text) const {
  if (text.empty()) return nullptr;
  for (zwDocxTextWriter* run : runs) {
    if (zwDocxContainsAnyWord(run->text, text)) return run;
  }
  // The words may be spread over several runs. Then no single run holds them, and the first one
  // stands for the whole paragraph.
  return FindIgnoringCase(GetText(), text) != text.npos ? &FirstRun() : nullptr;
}

zwDocxTextWriter* zwDocxParagraph::FindContentsTitleRun() const {
  const auto holds_title = [](std::u16string_view text) {
    constexpr std::u16string_view titles[] = {u"table of contents", u"table des mati\u00E8res",
                                              u"tabla de contenido"};
    return std::ranges::any_of(
        titles, [&](auto title) { return FindIgnoringCase(text, title) != text.npos; });
  };
  // Searched from the back, so that the last run with a title is the answer when several have one.
  const auto last =
      std::find_if(runs.rbegin(), runs.rend(), [&](auto* run) { return holds_title(run->text); });
  if (last != runs.rend()) return *last;
  return holds_title(GetText()) ? &FirstRun() : nullptr;
}
