/*
 * Works out which objects below a paragraph have to go down, and how far, when it gets higher by a
 * given amount. Find groups the objects into figures and sorts these into the paragraph's own row
 * and the things below it. It then tries the row, the column and, for labels, the whole width of
 * the paper. Each try collects from top to bottom what is reached, up to a foot or something
 * locked, and lets the gaps between them take up the growth. The result is a list of qvShift,
 * which changes nothing until qvApplyShifts records and applies it.
 */
#include "report/document/editing/room_finder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/text/written_number.h"
#include "platform/text.h"
#include "report/document/editing/surroundings.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/shapes/polygon.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/ideographs.h"
#include "report/text/object/text.h"

void qvShift::Apply() const {
  // Parts are only given to figures of several borders, whose points move level by level. A point
  // within one unit of a level goes down with it; all others stay, and no point moves sideways.
  if (!parts.empty()) {
    return static_cast<qvPolygon*>(object)->MovePoints([this](qvPointF point) {
      const auto part = std::ranges::find_if(parts, [&](const Part& one) {
        return point.y >= one.top - 1 && point.y <= one.bottom + 1;
      });
      return part == parts.end() ? point : qvPointF{point.x, point.y + part->by};
    });
  }
  // Without a second corner the object moves as a whole. With one, by is for the lower right
  // corner and of_corner for the upper left: with (0, 0) there and (0, 200) in by, a box from 100
  // to 400 ends at 600 and its top stays.
  if (!of_corner) return object->Move(by.x, by.y);
  qvRectF rect = object->GetBoundRect();
  // A rect may run backwards, and then its left holds the side that is seen at the right. The
  // shifts are meant for the sides as they are seen, so they swap as well.
  const bool is_mirrored = rect.right < rect.left, is_upside_down = rect.bottom < rect.top;
  rect.left += is_mirrored ? by.x : of_corner->x;
  rect.right += is_mirrored ? of_corner->x : by.x;
  rect.top += is_upside_down ? by.y : of_corner->y;
  rect.bottom += is_upside_down ? of_corner->y : by.y;
  object->Move(rect);
}

void qvApplyShifts(std::span<const qvShift> shifts, qvReportDoc& document) {
  if (shifts.empty()) return;
  qvReportPage::Objects moved;
  for (const qvShift& shift : shifts)
    moved.emplace_back(shift.object);
  qvUndoManager::Objects recorded;
  for (const qvRef<qvPDFObject>& object : moved)
    recorded.push_back(object.get());
  // As whole objects, so that an undo leaves them as their file has them.
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordChange(recorded);
  qvSettleLinks(moved);
  for (const qvShift& shift : shifts)
    shift.Apply();
}

float qvGetHeightOfLine(const qvFormatText& text) {
  return std::min(text.GetLineHeight(), text.GetTallestHeight());
}

// ---- The foot of a page ----

namespace {

// The same words at the same place, give or take what nobody sees. Without a page to look at, the
// answer is no.
bool IsOnPage(const qvPDFObject& text, const qvReportPage* page) {
  return page && std::ranges::any_of(page->PeekObjects(), [&](const qvRef<qvPDFObject>& other) {
           return other->GetType() == qvObjectTypeText &&
                  other->GetCoveredRect().DistanceOfEdges(text.GetCoveredRect()) < qvUnseenShift &&
                  other->GetText()->IsEqual(*text.GetText());
         });
}

// Small print, a page number, or what other pages have there, too.
bool IsFooter(const qvPDFObject& object, float line) {
  const auto* const text = dynamic_cast<const qvText*>(&object);
  if (!text) return false;
  // The box of a paragraph is as high as all its lines, so a single line is measured instead.
  const float height = text->IsJoinedParagraph() ? qvGetHeightOfLine(text->FormatText())
                                                 : object.GetCoveredRect().Height();
  const std::u16string words = text->GetText()->ToWide();
  const bool is_bullet = words.size() == 1 && !qvIsAsciiDigit(words[0]);
  // With lines of 240, anything lower than 216 is small print. A single sign other than a digit is
  // excused, since bullets are often small.
  if (height < 0.9f * line && !is_bullet) return true;
  constexpr int most_words = 4;
  // Such as "Page 3 of 12". A digit in a longer sentence doesn't make it a page number.
  if (qvCountWordsOfProse(*text->GetText()) <= most_words &&
      std::ranges::any_of(words, qvIsAsciiDigit))
    return true;
  const auto index = static_cast<std::size_t>(object.GetPage());
  qvReportDoc& document = *object.GetDocument();
  // Only the neighbouring pages are looked at, the next one first. On the first page there is none
  // before it, and index - 1 would wrap around.
  return IsOnPage(object, document.PeekPage(index + 1)) ||
         (index > 0 && IsOnPage(object, document.PeekPage(index - 1)));
}

// A text without any letters is blank, too.
bool IsBlank(const qvPageFigure& figure) {
  return figure.IsText() &&
         figure.GetFirst().GetText()->ToWide().find_first_not_of(u' ') == std::u16string::npos;
}

// Above that, nothing belongs to the foot of a page.
float GetHighestFoot(const qvRectF& paper) {
  // On paper 10000 high, the foot begins at 8800.
  return paper.bottom - 0.12f * paper.Height();
}

}  // namespace

// ---- What makes room ----

class qvRoomFinder::Reach {
 public:
  // Remembers which parts of the paper's width are taken, as 256 upright stripes. Paper without a
  // width is treated as one unit wide, as the stripes divide by it.
  explicit Reach(const qvRectF& paper)
      : left_(paper.left), width_(std::max(paper.Width(), 1.0f) / is_taken_.size()) {}

  void Add(const qvRectF& rect) {
    const auto [first, last] = FindStripes(rect);
    std::fill(is_taken_.begin() + first, is_taken_.begin() + last + 1, true);
  }
  bool IsAbove(const qvRectF& rect) const {
    const auto [first, last] = FindStripes(rect);
    // The last stripe belongs to the rect, so the search ends one behind it, and finding nothing
    // gives that same end.
    return std::find(is_taken_.begin() + first, is_taken_.begin() + last + 1, true) !=
           is_taken_.begin() + last + 1;
  }

 private:
  std::pair<std::size_t, std::size_t> FindStripes(const qvRectF& rect) const {
    const auto stripe = [&](float x) {
      const float last = static_cast<float>(is_taken_.size() - 1);
      // What sticks out of the paper counts for the outermost stripe, so an index never leaves the
      // array.
      return static_cast<std::size_t>(std::clamp((x - left_) / width_, 0.0f, last));
    };
    // Columns may stand closer to each other than stripes are wide.
    const float inside = std::min(width_, rect.Width() / 2);
    // Both sides are drawn in by a stripe, or by half of a narrow rect. With stripes of 50, a
    // column from 1000 to 1200 takes stripes 21 to 23 and one from 1210 begins at 25; without
    // this, both would share stripe 24.
    const std::size_t first = stripe(rect.left + inside);
    return {first, std::max(first, stripe(rect.right - inside))};
  }

  std::array<bool, 256> is_taken_ = {};
  float left_;
  float width_;
};

qvRoomFinder::qvRoomFinder(const qvRectF& paragraph, float line, float by, const qvRectF& paper)
    : paragraph_(paragraph), line_(line), by_(by), paper_(paper), row_(paragraph, line, paper) {
  constexpr float margin = 360;  // that printers can't reach
  end_of_paper_ = paper.bottom - margin;
}

// Later steps build on earlier ones: texts_ and things_ point into figures_ and words_in_forms_,
// so neither of these may change once they do. Texts are collected before anything is compared
// with them, and the row knows its cells before figures are placed.
std::optional<std::vector<qvShift>> qvRoomFinder::Find() {
  figures_ = qvFindFigures(objects_, line_);
  for (qvPageFigure& figure : figures_) {
    // One object may come with a box that counts instead of its own, and this has to be in place
    // before its text is used.
    if (&figure.GetFirst() == changed_.first) figure.rect = changed_.second;
    if (figure.IsText()) texts_.push_back(&figure);
  }
  CollectWordsInForms();
  row_.FindCells(figures_);
  for (const qvPageFigure& figure : figures_) {
    if (!IsMarkOfPaper(figure)) Place(figure);
  }
  for (const qvPageFigure& words : words_in_forms_)
    Place(words);
  row_.TakeInFields();
  LeaveRulesOfRow();
  // CollectBelow walks down this list and FindLabels searches it by halves; both need it sorted by
  // top.
  std::ranges::stable_sort(
      things_, {}, [](const Thing& thing) { return std::pair(thing.rect.top, thing.rect.left); });
  auto shifts = FindInRowOrColumn();
  // First the words are kept within the panel around them. If that leaves no room, a second search
  // lets them run over its end; without a panel, that search would find the same again.
  if (shifts || std::isinf(holder_end_)) return shifts;
  holder_end_ = std::numeric_limits<float>::infinity();
  return FindInRowOrColumn();
}

// A form over the page, as one with all values is, stays as it is.
void qvRoomFinder::CollectWordsInForms() {
  for (const qvPageFigure& figure : figures_) {
    auto* const form = dynamic_cast<qvFormXObject*>(&figure.GetFirst());
    if (!form || form->IsAnnotation() || qvIsLineInForm(*form, line_)) continue;
    const qvRectF& rect = figure.rect;
    // The foot of the paragraph lies inside the form, and they share some of the width.
    const bool is_around = rect.top < paragraph_.bottom && rect.bottom > paragraph_.bottom &&
                           rect.left < paragraph_.right && rect.right > paragraph_.left;
    if (!is_around && !LiesBehindWords(figure)) continue;
    // A stamp has no part in the lines below it.
    std::ranges::copy_if(qvFindWordsInForm(*form, line_), std::back_inserter(words_in_forms_),
                         [&](const qvPageFigure& words) { return !LiesOnWords(words.rect); });
  }
}

bool qvRoomFinder::LiesOnWords(const qvRectF& rect) const {
  return std::ranges::any_of(texts_, [&](const qvPageFigure* text) {
    const qvRectF shared = text->rect.Intersected(rect);
    // More than half a line in both directions; texts that merely touch don't count.
    return shared.Height() > line_ / 2 && shared.Width() > line_ / 2;
  });
}

std::optional<std::vector<qvShift>> qvRoomFinder::FindInRowOrColumn() {
  // The rows of a table stay whole where there is room for that.
  FindRestOfRow();
  // The rest of the row and its smaller gap hold for this search alone. Both are reset below, or
  // the search in the column would leave out what it has to move.
  auto shifts = FindShifts(row_.GetRow());
  rest_of_row_.clear();
  least_above_border_ = line_ / 2;
  // Where the paragraph has no row beyond its column, a second search would only repeat the first.
  if (!row_.IsOfLabel())
    return shifts || row_.GetRow() == row_.GetColumn() ? shifts : FindShifts(row_.GetColumn());
  // For labels, a result is taken only if each value keeps its label beside it. If not, the column
  // is tried, and then the paper's whole width, where all below goes down together.
  if (shifts && !TearsRow(*shifts)) return shifts;
  const qvRectF across{paper_.left, paragraph_.top, paper_.right, paragraph_.bottom};
  for (const qvRectF& column : {row_.GetColumn(), across}) {
    shifts = FindShifts(column);
    if (shifts && !TearsRow(*shifts)) return shifts;
  }
  // A label that has no room runs on. In prose, words that cover others would be worse.
  return {};
}

// In its row: all texts before a field, and the last one before anything else.
std::vector<const qvRoomFinder::Thing*> qvRoomFinder::FindLabels(const Thing& value,
                                                                 int& looks) const {
  // Lists the texts that belong to a value.
  const qvPDFObject& object = value.figure->GetFirst();
  // Behind a field another column may begin, but behind a check box stands its own text.
  const float end = object.GetType() == qvObjectTypeCheckBox ? paper_.right : value.rect.left;
  const auto top_of = [](const Thing& thing) { return thing.rect.top; };
  // Things are sorted by top, so only those within two lines above or below the value need a look.
  const auto first = std::ranges::lower_bound(things_, value.rect.top - 2 * line_, {}, top_of);
  const auto last = std::ranges::upper_bound(things_, value.rect.top + 2 * line_, {}, top_of);
  std::vector<const Thing*> labels;
  for (const Thing& text : std::ranges::subrange(first, last)) {
    // The looks are shared by all calls from TearsRow. Once they are used up, the lists end early
    // and a torn row may go unnoticed, which keeps crowded pages quick.
    if (--looks < 0) break;
    if (text.figure->IsText() && !text.is_blank && text.rect.left < end &&
        qvStandInOneRow(*text.figure, *value.figure, line_))
      labels.push_back(&text);
  }
  if (labels.size() < 2 || object.IsAnnotation()) return labels;
  return {*std::ranges::max_element(labels, {}, [](const Thing* text) { return text->rect.left; })};
}

// A value beside the label of another one says something wrong. Texts side by side may as well be
// two columns.
bool qvRoomFinder::TearsRow(std::span<const qvShift> shifts) const {
  // Sorted by object, so that each thing is found by halves instead of by going through all
  // shifts.
  std::vector<std::pair<const qvPDFObject*, float>> moved;
  for (const qvShift& shift : shifts)
    moved.emplace_back(shift.object, shift.by.y);
  std::ranges::sort(moved);
  // On a full page many things hardly move.
  const auto moves = [&](const Thing& thing) {
    const qvPDFObject* const object = &thing.figure->GetFirst();
    const auto found =
        std::ranges::lower_bound(moved, object, {}, [](const auto& one) { return one.first; });
    // With lines of 240, a thing that goes down by 60 or less counts as standing still.
    return found != moved.end() && found->first == object && found->second > line_ / 4;
  };
  int looks = 200'000;
  return std::ranges::any_of(things_, [&](const Thing& value) {
    // Edges and parts stretch their figure and don't move it, so they can't leave a label behind.
    if (value.is_edge || value.is_part || value.is_blank || !qvBelongsToLabel(*value.figure))
      return false;
    return std::ranges::any_of(FindLabels(value, looks),
                               [&](const Thing* label) { return moves(*label) != moves(value); });
  });
}

// The other cells of the row may have more lines already. These stay together, and what is below
// the row moves.
void qvRoomFinder::FindRestOfRow() {
  rest_of_row_.clear();
  least_above_border_ = line_ / 2;
  if (row_.GetRow() == row_.GetColumn()) return;
  // rest_of_row_ is empty at this point, so this finds all below the own column, blanks included.
  // The first thing that isn't blank tells where the row ends: with a border if it is no text,
  // otherwise with the next text.
  CollectBelow(row_.GetColumn());
  const auto next = std::ranges::find(below_, false, &Thing::is_blank);
  const bool ends_at_border = next != below_.end() && !(*next)->figure->IsText();
  const float end_of_row = next == below_.end() ? end_ : (*next)->rect.top;
  // The end of the row has been read by now, as next is of no use once the list has been moved
  // away.
  const std::vector<const Thing*> own = std::move(below_);
  for (const Thing& thing : things_) {
    const float middle = (thing.rect.top + thing.rect.bottom) / 2;
    if (thing.is_edge || thing.is_part || middle >= end_of_row) continue;
    if (std::ranges::find(own, &thing) != own.end()) continue;
    // Above a border, all that stands higher is of the row. Without one, each thing has to show
    // that it goes on there.
    if (!ends_at_border && !GoesOnInRow(thing)) continue;
    rest_of_row_.push_back(&thing);
    if (ends_at_border && thing.figure->IsText())
      least_above_border_ =
          std::clamp(end_of_row - thing.rect.bottom - line_ / 6, 0.0f, least_above_border_);
  }
}

// Without borders, a number is one of the next row.
bool qvRoomFinder::GoesOnInRow(const Thing& thing) const {
  if (row_.HasInCellOfTwoLines(thing.rect)) return true;
  if (!thing.figure->IsText() || qvIsNumberInTable(thing.figure->GetFirst().GetText()->ToWide()))
    return false;
  // The next line of a cell begins at the same left side and at most a quarter of a line away from
  // the end of the former one.
  const auto goes_on_below = [&](const qvRectF& former) {
    return std::fabs(thing.rect.left - former.left) <= qvUnseenShift &&
           std::fabs(thing.rect.top - former.bottom) <= line_ / 4;
  };
  // Things come from top to bottom, so a third line finds the second one already in rest_of_row_.
  return std::ranges::any_of(texts_,
                             [&](const qvPageFigure* text) {
                               return row_.Has(*text, text->rect) && goes_on_below(text->rect);
                             }) ||
         std::ranges::any_of(rest_of_row_,
                             [&](const Thing* former) { return goes_on_below(former->rect); });
}

// Fonts of bullets and other signs may have boxes of several lines.
qvRectF qvRoomFinder::GetPlaceOnLine(const qvPageFigure& figure) const {
  qvRectF rect = figure.rect;
  constexpr int longest_sign = 2;
  const float excess = rect.Height() - line_;
  // A bullet with a box of 600 on a line of 240 has 360 too much. It loses 180 at the top and at
  // the bottom, which leaves 240 around its middle.
  if (figure.IsText() && excess > line_ / 2 &&
      figure.GetFirst().GetText()->GetLength() <= longest_sign)
    rect = rect.Inflated(0, -excess / 2);
  return rect;
}

// Decides whether a figure is below the paragraph, reaches past its foot, or belongs to its row.
// Only what ends up in things_ can move later.
void qvRoomFinder::Place(const qvPageFigure& figure) {
  const qvRectF rect = GetPlaceOnLine(figure);
  if (figure.parts.size() == 1 && qvCanStretch(figure.GetFirst())) {
    const std::vector<qvRectF> borders = qvGetBorders(figure.GetFirst());
    if (borders.size() > 1) return PlaceBorders(figure, borders);
  }
  // Letters reach a little into the line above.
  if (rect.top + std::min(rect.Height(), line_) / 2 >= paragraph_.bottom) {
    if (!LiesBehindWords(figure)) things_.push_back({&figure, rect, false, false, IsBlank(figure)});
  } else if (rect.bottom > paragraph_.bottom - line_ / 4 && rect.bottom < end_of_paper_ &&
             !figure.IsText() && !row_.KeepsHeight(rect)) {
    const bool can_stretch = figure.parts.size() == 1 && qvCanStretch(figure.GetFirst());
    // The frame of a stamp may be hardly higher than its letters.
    const bool is_around = can_stretch && rect.top <= paragraph_.top + line_ / 4;
    // A box that ends with the paragraph and doesn't surround it is a neighbour in the row, not a
    // frame to stretch.
    if (rect.bottom <= paragraph_.bottom + qvUnseenShift && !is_around)
      return row_.Add(figure, rect);
    // Of a frame, only the lower edge is listed, as a thing without height. When it moves, the
    // frame gets longer and its top stays. One that ends at the foot of the page isn't stretched.
    if (can_stretch && rect.bottom < GetHighestFoot(paper_))
      things_.push_back({&figure, {rect.left, rect.bottom, rect.right, rect.bottom}, true});
    else if (IsHolder(rect))
      holder_end_ = std::min(holder_end_, rect.bottom);
  }
  row_.Add(figure, rect);
}

// All that lies at one height goes down together, with the ends of the upright rules there.
void qvRoomFinder::PlaceBorders(const qvPageFigure& figure, std::span<const qvRectF> borders) {
  constexpr float thickest_rule = 60;
  std::vector<qvRectF> levels;
  for (const qvRectF& border : borders) {
    row_.Add(figure, border);
    if (row_.KeepsHeight(border)) continue;
    // A thin rule is one level. A higher border, such as an upright rule, gives two without
    // height, one at each end, so that its lower end can go down while the upper one stays.
    if (border.Height() <= thickest_rule) {
      levels.push_back(border);
    } else {
      levels.push_back({border.left, border.top, border.right, border.top});
      levels.push_back({border.left, border.bottom, border.right, border.bottom});
    }
  }
  std::ranges::sort(levels, {}, &qvRectF::top);
  const std::size_t first = things_.size();
  for (const qvRectF& level : levels) {
    if (level.top + level.Height() / 2 < paragraph_.bottom) continue;
    // Levels that touch become one: a rule from 1490 to 1510 takes in the end of an upright one at
    // 1500. Comparing with first keeps this from reaching into the levels of another figure.
    if (things_.size() > first && level.top <= things_.back().rect.bottom + qvUnseenShift) {
      qvRectF& last = things_.back().rect;
      last = {std::min(last.left, level.left), last.top, std::max(last.right, level.right),
              std::max(last.bottom, level.bottom)};
    } else {
      things_.push_back({&figure, level, false, true});
    }
  }
}

// Fields stand on rules, which stay with them. Borders go on below the paragraph.
void qvRoomFinder::LeaveRulesOfRow() {
  constexpr float thickest_rule = 60;
  const auto is_rule = [](const Thing& thing) {
    return !thing.is_edge && !thing.is_part && !thing.figure->IsText() &&
           thing.rect.Height() <= thickest_rule;
  };
  // The heights of all thin rules that cross the paragraph's width. A rule under a field at one of
  // these heights is part of a border and stays in the list, so that the border isn't torn.
  std::vector<float> borders;
  for (const Thing& thing : things_) {
    if (is_rule(thing) && thing.rect.left < paragraph_.right && thing.rect.right > paragraph_.left)
      borders.push_back(thing.rect.top);
  }
  std::erase_if(things_, [&](const Thing& thing) {
    const auto goes_on = [&](float y) { return std::fabs(thing.rect.top - y) <= thickest_rule; };
    return is_rule(thing) && row_.IsUnderField(thing.rect) &&
           std::ranges::none_of(borders, goes_on);
  });
}

// A short stroke at an edge of the paper, nearer to that than to words beside it, says where to
// fold or to punch it.
bool qvRoomFinder::IsMarkOfPaper(const qvPageFigure& figure) const {
  constexpr float longest = 600, farthest = 900;  // twips
  const qvRectF& rect = figure.rect;
  // Compares the middle of the stroke with that of the paper, both doubled, to find the nearer
  // side.
  const bool is_at_left = rect.left + rect.right < paper_.left + paper_.right;
  const float from_edge = is_at_left ? rect.left - paper_.left : paper_.right - rect.right;
  const float inner_end = is_at_left ? rect.right - paper_.left : paper_.right - rect.left;
  // All must hold: no text or annotation, at most 600 wide and one line high, and wholly within
  // 900 of the edge.
  if (figure.IsText() || figure.GetFirst().IsAnnotation() || inner_end > farthest ||
      rect.Width() > longest || rect.Height() > line_)
    return false;
  // The side of a box isn't alone.
  const bool is_of_box = std::ranges::any_of(figures_, [&](const qvPageFigure& other) {
    const qvRectF near = other.rect.Inflated(qvUnseenShift, qvUnseenShift);
    return &other != &figure && !other.IsText() && near.left <= rect.right &&
           near.right >= rect.left && near.top <= rect.bottom && near.bottom >= rect.top &&
           other.rect.Height() <= line_;
  });
  if (is_of_box) return false;
  return std::ranges::none_of(texts_, [&](const qvPageFigure* text) {
    const qvRectF& words = text->rect;
    // Negative where words overlap the stroke, which then belongs to them. So it does when they
    // are nearer than the edge, or less than a line away.
    const float apart = is_at_left ? words.left - rect.right : rect.left - words.right;
    return words.top < rect.bottom + line_ / 2 && words.bottom > rect.top - line_ / 2 &&
           apart < std::max(from_edge, line_);
  });
}

// As a panel does. Behind a letterhead or a watermark the text goes on above or below.
bool qvRoomFinder::IsHolder(const qvRectF& rect) const {
  // A panel has to span the whole width of the paragraph.
  if (rect.left > paragraph_.left + qvUnseenShift || rect.right < paragraph_.right - qvUnseenShift)
    return false;
  return std::ranges::none_of(texts_, [&](const qvPageFigure* text) {
    const qvRectF& words = text->rect;
    // Another text with the same left side that goes on outside the rect shows that the column
    // isn't held by it.
    return std::fabs(words.left - paragraph_.left) <= qvUnseenShift &&
           (words.bottom > rect.bottom + line_ / 2 || words.top < rect.top - line_ / 2);
  });
}

// Large, with lines of prose that cross its edges: it stays where it is, like the paper.
bool qvRoomFinder::LiesBehindWords(const qvPageFigure& figure) {
  constexpr int least_words = 5;
  const qvRectF& rect = figure.rect;
  const auto* const own = dynamic_cast<const qvText*>(&figure.GetFirst());
  // Things lower or narrower than three lines are no background, nor are annotations, paragraphs,
  // and frames that can stretch.
  if (std::min(rect.Width(), rect.Height()) < 3 * line_ || figure.GetFirst().IsAnnotation() ||
      (own && own->IsJoinedParagraph()) ||
      (figure.parts.size() == 1 && qvCanStretch(figure.GetFirst())))
    return false;
  return std::ranges::any_of(texts_, [&](const qvPageFigure* text) {
    // One budget serves all calls for the page. When it is spent, the answer is no and the figure
    // moves like any other.
    if (looks_behind_ >= most_looks_behind || text == &figure) return false;
    ++looks_behind_;
    const qvRectF& words = text->rect;
    const qvRectF shared = words.Intersected(rect);
    const bool is_across = words.left < rect.left - line_ || words.right > rect.right + line_ ||
                           words.top < rect.top - line_ / 2 ||
                           words.bottom > rect.bottom + line_ / 2;
    return shared.Height() > line_ / 2 && shared.Width() > 2 * line_ && is_across &&
           qvCountWordsOfProse(*text->GetFirst().GetText()) >= least_words;
  });
}

// Say the foot is at 1000, two things stand at 1100 to 1300 and 1400 to 1600, and the end is at
// 2000. The gaps are 100, 100 and 400. To grow by 200 with lines of 240, only the last gap keeps
// half a line, so both things go down by 200.
std::optional<std::vector<qvShift>> qvRoomFinder::FindShifts(const qvRectF& column) {
  CollectBelow(column);
  std::vector<float> gaps;  // across the column, above each of them
  float bottom = paragraph_.bottom;
  for (const Thing* const thing : below_) {
    // Blanks get a gap of 0 so that the indices of gaps and below_ stay the same; they don't move
    // the bottom either.
    gaps.push_back(thing->is_blank ? 0 : std::max(thing->rect.top - bottom, 0.0f));
    if (thing->is_blank) continue;
    bottom = std::max(bottom, thing->rect.bottom);
  }
  // Letters of the last line may reach a little into the foot of the page.
  const float left_over = end_ - bottom;
  // A small overlap with the end counts as no room. A larger one stays negative and rules out the
  // last way below. This entry is there even if nothing stands below, so gaps is never empty.
  gaps.push_back(left_over > -line_ / 4 ? std::max(left_over, 0.0f) : left_over);
  // Enough is left above the first thing, so nothing has to move.
  if (gaps.front() - by_ >= std::min(gaps.front(), least_above_border_))
    return std::vector<qvShift>();
  // The first gap that can take all of it ends the search, and only what is above that gap moves.
  // Gaps that keep half a line are preferred; a second round lets one close up completely.
  for (const float least : {line_ / 2, 0.0f}) {
    const auto takes_it = [&](float gap) { return gap - by_ >= std::min(gap, least); };
    const auto found = std::ranges::find_if(gaps, takes_it);
    if (found != gaps.end())
      return MakeShifts(static_cast<std::size_t>(found - gaps.begin()), [&](auto) { return by_; });
  }
  // On a full page, all gaps get smaller by the same part.
  const float room = std::accumulate(gaps.begin(), gaps.end(), 0.0f);
  if (room < by_ || gaps.back() < 0) return {};
  float above = 0;
  // Three gaps of 100 and a growth of 150 make each gap half as large: the first thing goes down
  // by 100, the second by 50. The sum in above builds up from call to call, so MakeShifts has to
  // ask once for each index, in order.
  return MakeShifts(below_.size(), [&](std::size_t index) {
    above += gaps[index];
    return std::floor(by_ * (1 - above / room));
  });
}

// Turns the first count things of below_ into shifts; those behind them stay.
template <class GetDistance>
std::vector<qvShift> qvRoomFinder::MakeShifts(std::size_t count, GetDistance get_distance) const {
  std::vector<qvShift> shifts;
  for (std::size_t index = 0; index < count; ++index) {
    // Asked before anything else in the round, because the distance may depend on all the former
    // calls.
    const float by = get_distance(index);
    if (below_[index]->is_part) {
      const qvRectF& rect = below_[index]->rect;
      qvPDFObject* const object = &below_[index]->figure->GetFirst();
      // All levels of one polygon go into a single shift. Separate ones would move its points
      // again, after they have left their levels.
      auto shift = std::ranges::find(shifts, object, &qvShift::object);
      if (shift == shifts.end()) shift = shifts.insert(shift, {object, {}});
      shift->parts.push_back({rect.top, rect.bottom, by});
      continue;
    }
    for (const qvRef<qvPDFObject>& part : below_[index]->figure->parts) {
      shifts.push_back({part.get(), {0, by}});
      // An upper left corner that moves by nothing makes qvShift::Apply stretch the frame.
      if (below_[index]->is_edge) shifts.back().of_corner = qvPointF();
    }
  }
  return shifts;
}

// What stands in the column, or below something there, down to what can't move.
void qvRoomFinder::CollectBelow(const qvRectF& column) {
  // Starts with the column and takes in the width of each thing found. A wide rule under a narrow
  // column thus brings along what stands below that rule in other columns.
  Reach reach(paper_);
  reach.Add(column);
  below_.clear();
  end_ = end_of_paper_;
  for (std::size_t first = 0, end = 0; first < things_.size(); first = end) {
    // Tops within a sixth of a line count as side by side: 40 with lines of 240.
    while (end < things_.size() && things_[end].rect.top <= things_[first].rect.top + line_ / 6)
      ++end;
    const std::size_t above = below_.size();
    for (const Thing* const thing : FindBelow(reach, first, end)) {
      if (std::ranges::find(rest_of_row_, thing) != rest_of_row_.end()) continue;
      if (thing->figure->IsLocked() || IsAtFoot(*thing)) end_ = std::min(end_, thing->rect.top);
      // Something that ends within the panel has to stay in it, so the panel's end becomes the
      // limit. Things that already reach beyond it don't set that limit.
      if (thing->rect.bottom <= holder_end_ + qvUnseenShift) end_ = std::min(end_, holder_end_);
      if (thing->rect.top >= end_) {
        // The line at the foot may begin with a word that could stand anywhere.
        below_.resize(above);
        // The end goes up to the top of this whole group, so that nothing is pushed into any part
        // of the foot.
        end_ = std::min(end_, things_[first].rect.top);
        return LeaveRuleAtFoot();
      }
      below_.push_back(thing);
      reach.Add(thing->rect);
    }
  }
}

// As a page number is.
bool qvRoomFinder::IsAtFoot(const Thing& thing) {
  constexpr int most_looks = 200;
  // The cheap tests come first, as IsFooter may search the neighbouring pages. The increment only
  // counts and is never zero, and after 200 looks a thing no longer counts as a foot.
  return !thing.is_edge && !thing.is_blank && thing.rect.top >= GetHighestFoot(paper_) &&
         looks_ < most_looks && ++looks_ && IsFooter(thing.figure->GetFirst(), line_);
}

void qvRoomFinder::LeaveRuleAtFoot() {
  // With a foot at 15000 and lines of 240, a rule at 14900 stays with it and the end goes up to
  // 14900. The next one above is then measured from there.
  while (!below_.empty() && !below_.back()->figure->IsText() &&
         below_.back()->rect.top > std::max(GetHighestFoot(paper_), end_ - line_)) {
    end_ = std::min(end_, below_.back()->rect.top);
    below_.pop_back();
  }
}

// Of those that begin side by side. The rules of cells that touch are one, and so are the texts of
// a line.
std::vector<const qvRoomFinder::Thing*> qvRoomFinder::FindBelow(const Reach& reach,
                                                                std::size_t first,
                                                                std::size_t end) const {
  std::vector<const Thing*> side_by_side;
  for (std::size_t i = first; i < end; ++i)
    side_by_side.push_back(&things_[i]);
  std::ranges::stable_sort(side_by_side, {}, [](const Thing* thing) { return thing->rect.left; });
  std::vector<const Thing*> below;
  for (std::size_t i = 0, next = 0; i < side_by_side.size(); i = next) {
    bool is_below = false;
    float right = side_by_side[i]->rect.right;
    const auto goes_on = [&](const Thing& thing) {
      // Words may be half a line apart and still be one line of text, while other things have to
      // touch.
      const bool are_words = thing.figure->IsText() && side_by_side[next - 1]->figure->IsText();
      return thing.rect.left < right + (are_words ? line_ / 2 : qvUnseenShift);
    };
    // The first of a group is taken without a question, as goes_on looks at the one before next.
    for (; next < side_by_side.size() && (next == i || goes_on(*side_by_side[next])); ++next) {
      right = std::max(right, side_by_side[next]->rect.right);
      is_below |= reach.IsAbove(side_by_side[next]->rect);
    }
    // If one of a group is reached, all of it goes down; otherwise a row of cells or a line of
    // words would be torn apart.
    if (is_below) std::copy_n(side_by_side.data() + i, next - i, std::back_inserter(below));
  }
  // The pointers go into one vector, so their order is that of things_, from top to bottom, as the
  // gaps in FindShifts need it.
  std::ranges::sort(below);  // as they lie in the list
  return below;
}
