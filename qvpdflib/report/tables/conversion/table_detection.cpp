// The two sweeps. The edges of the texts are sorted, so a step costs only what happens at it.
#include <algorithm>

#include "report/tables/conversion/row_extents.h"
#include "report/tables/conversion/table_conversion.h"

namespace {

constexpr std::int32_t sweep_step = 40;
constexpr std::int32_t narrowest_column = 200;
constexpr std::int32_t lowest_row = 100;

// Sorts by step, then Ends before Begins. Where one text ends on the step at which another begins,
// closed is thus counted before OpenSpan looks at it, and the new one is late.
struct SweepEvent {
  enum Kind { Ends, Begins };

  std::int64_t step;
  Kind kind;
  std::size_t phrase;

  friend auto operator<=>(const SweepEvent&, const SweepEvent&) = default;
};

// The first step that has reached the place.
std::int64_t StepAt(std::int64_t place, std::int32_t origin) {
  // Rounds up, and places before the origin fall on step 0. With the origin at 100, place 140
  // gives step 1 and place 141 gives step 2.
  return (std::max<std::int64_t>(place - origin, 0) + sweep_step - 1) / sweep_step;
}

}  // namespace

void qvTableConversion::Sweep::Add() {
  // Closed ones count as open until here, when the late ones take their place: 3 open with 1
  // closed and 1 late leave 3 open.
  open += late - closed;
  late = closed = 0;
  sizes.push_back(Size());
  boundary = position;
}

void qvTableConversion::Sweep::OpenSpan(std::size_t phrase, bool counts) {
  const bool is_late = closed > 0 && counts;
  spans[phrase].first = Index() + is_late;
  if (!start) start = boundary = position;
  if (counts) ++(is_late ? late : open);
}

void qvTableConversion::Sweep::CloseSpan(std::size_t phrase, bool counts) {
  // A late span can close before the next boundary is added. Its first index is then one ahead of
  // Index(), and last must not fall behind it.
  spans[phrase].last = std::max(spans[phrase].first, Index());
  closed += counts;
}

// While open is above 0 a column is still being read, even if its texts have closed and it is too
// narrow to add. A gap stays one column however wide it is: one check adds it, and the later ones
// widen it by a step each.
void qvTableConversion::CheckColumnBoundary(Sweep& columns) const {
  if (columns.open > 0) {
    if (columns.closed > 0) columns.in_gap = false;
    if (columns.HasEnded() && columns.Size() > narrowest_column) columns.Add();
  } else if (columns.in_gap) {
    columns.sizes.back() += sweep_step;
    columns.boundary += sweep_step;
  } else if (columns.closed == 0 && !columns.sizes.empty()) {
    columns.Add();
    columns.in_gap = true;
  }
}

// A stretch without text belongs to the row below it.
void qvTableConversion::CheckRowBoundary(Sweep& rows) const {
  if (rows.HasEnded() && rows.Size() > lowest_row) rows.Add();
}

qvTableConversion::Sweep qvTableConversion::Scan(Direction direction) const {
  const bool is_across = direction == Direction::Across;
  const std::int32_t origin = is_across ? area_.left : area_.top;
  const std::vector<qvRowExtent> heights =
      is_across ? std::vector<qvRowExtent>() : qvFindRowExtents(phrases_);
  std::vector<SweepEvent> events;
  for (std::size_t number = 0; number < phrases_.size(); ++number) {
    const auto [begin, last] = is_across ? std::pair(extents_[number].left, extents_[number].right)
                                         : std::pair(heights[number].top, heights[number].bottom);
    const std::int64_t first = StepAt(begin, origin);
    // On a page, what no step crosses stays as it is.
    if (origin + first * sweep_step > last && !material_.IsOnlyRead()) continue;
    events.push_back({first, SweepEvent::Begins, number});
    // An end has to come after its beginning, or the sort would put it first. From origin 0, a
    // text from 41 to 79 in material that is only read begins at step 2 and would end there too,
    // so it ends at step 3.
    events.push_back({std::max(StepAt(last + 1, origin), first + 1), SweepEvent::Ends, number});
  }
  std::ranges::sort(events);

  Sweep sweep;
  sweep.spans.resize(phrases_.size());
  auto event = events.begin();
  sweep.position = sweep.boundary = origin;
  for (std::int64_t step = 0; sweep.position <= (is_across ? area_.right : area_.bottom);
       ++step, sweep.position += sweep_step) {
    // The check runs before the events of its step, so what begins or ends here is weighed at the
    // next step.
    is_across ? CheckColumnBoundary(sweep) : CheckRowBoundary(sweep);
    for (; event != events.end() && event->step == step; ++event) {
      // Across, a text that isn't accepted still gets its span, but leaves the counts that make
      // boundaries alone.
      const bool counts = !is_across || AcceptsText(phrases_[event->phrase]);
      event->kind == SweepEvent::Begins ? sweep.OpenSpan(event->phrase, counts)
                                        : sweep.CloseSpan(event->phrase, counts);
    }
  }
  sweep.sizes.push_back(sweep.Size());
  return sweep;
}

// A line stands at the top of its cell when those beside it share its top, but not its middle.
std::vector<std::int16_t> qvTableConversion::VoteVerticalAlignments() const {
  enum Vote : std::int16_t { None, Top, Center };
  constexpr std::int32_t near = 15;
  constexpr int decisive = 4;
  constexpr std::size_t most_voters = 64;
  std::vector<std::vector<qvRect>> voters(rows_.sizes.size() + 1);
  std::vector<std::int16_t> alignments;
  for (std::size_t number = 0; number < phrases_.size(); ++number) {
    const qvPhrase& phrase = phrases_[number];
    const std::int32_t row = rows_.spans[number].first;
    if (!phrase.IsSingleLine() || row == Sweep::none) {
      alignments.push_back(phrase.largest->glyphs
                               ? std::int16_t{Center}
                               : phrase.largest->text->GetTextStyle().vertical_alignment);
      continue;
    }
    const qvRect& box = phrase.box;
    std::vector<qvRect>& beside = voters[static_cast<std::size_t>(row)];
    Vote last = None;
    int run = 0;
    for (auto other = beside.begin(); other != beside.end() && run < decisive; ++other) {
      const std::int32_t middles = (box.top + box.bottom) / 2 - (other->top + other->bottom) / 2;
      // A box from 100 to 200 beside one from 100 to 400 has its middle 100 away but the same top,
      // so it votes Top. Equal bottoms reset the run, and where nothing matches the last vote is
      // repeated.
      const Vote vote = std::abs(middles) <= near                      ? Center
                        : std::abs(box.top - other->top) <= near       ? Top
                        : std::abs(box.bottom - other->bottom) <= near ? None
                                                                       : last;
      run = vote == None ? 0 : vote == last ? run + 1 : 1;
      last = vote;
    }
    alignments.push_back(last == None ? Center : last);
    if (beside.size() < most_voters) beside.push_back(box);
  }
  return alignments;
}
