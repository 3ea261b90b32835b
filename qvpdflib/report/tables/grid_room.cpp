// Room on the page for rows that get higher, for new ones, and for longer words. A table that was
// made of a whole page holds its footer, too: like the things on a page, its rows keep their
// distances up to a blank stretch that takes the growth up.
#include <algorithm>
#include <cmath>

#include "platform/rounding.h"
#include "report/document/editing/room_for_table.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

// From the lowest of what stands above it to the highest of what stands below.
struct qvBlankStretch {
  float start;
  float end;
  float Length() const { return end - start; }
};

namespace {

constexpr float line = 240;

class Heights {
 public:
  void Take(float from, float to) { taken_.emplace_back(from, to); }

  bool IsFree(const qvBlankStretch& stretch) const {
    return std::ranges::none_of(taken_, [&](const auto& taken) {
      return taken.first < stretch.end && taken.second > stretch.start;
    });
  }
  std::vector<qvBlankStretch> FindBlanks(float from, float to) const {
    std::vector<std::pair<float, float>> taken = taken_;
    taken.emplace_back(to, to);
    std::ranges::sort(taken);
    std::vector<qvBlankStretch> blanks;
    for (const auto& [start, end] : taken) {
      if (start > from && start <= to) blanks.push_back({from, start});
      from = std::max(from, end);
    }
    return blanks;
  }

 private:
  std::vector<std::pair<float, float>> taken_;
};

// The first one that stays one afterwards.
std::optional<qvShiftOfRows> FindTakenUpByOne(std::vector<qvBlankStretch> blanks,
                                              qvShiftOfRows shift) {
  if (blanks.empty()) return std::nullopt;
  std::vector<float> lengths;
  for (const qvBlankStretch& blank : blanks)
    lengths.push_back(blank.Length());
  const auto middle = lengths.begin() + static_cast<std::ptrdiff_t>(lengths.size() / 2);
  std::ranges::nth_element(lengths, middle);
  const float by = shift.steps.front().by;
  const float needed = std::max(by, line / 2) + std::max(*middle, line / 2);
  const auto found = std::ranges::find_if(
      blanks, [&](const qvBlankStretch& blank) { return blank.Length() >= needed; });
  if (found == blanks.end()) return std::nullopt;
  shift.steps.push_back({found->end, 0});
  return shift;
}

// Each by the same part, and what is below the table makes room for the rest.
qvShiftOfRows TakeUpByAll(const std::vector<qvBlankStretch>& blanks, qvShiftOfRows shift) {
  constexpr float most = 0.75f;  // of a blank
  float room = 0;
  for (const qvBlankStretch& blank : blanks)
    room += most * blank.Length();
  const float by = shift.steps.front().by;
  const float part = room > by ? by / room : 1;
  float taken = 0;
  for (const qvBlankStretch& blank : blanks) {
    taken += most * part * blank.Length();
    shift.steps.push_back({blank.end, std::ceil(by - taken - 0.01f)});
  }
  return shift;
}

}  // namespace

// Of the page, from a row to the end of the table.
struct qvTableGrid::Blanks {
  std::vector<qvBlankStretch> all;
  std::vector<qvBlankStretch> unruled;  // beside no upright line or ground of a cell
};

qvTableGrid::Blanks qvTableGrid::FindBlanks(std::size_t first) const {
  constexpr std::size_t most = 5000;  // cells; a page that has more is no form
  if (!IsMadeOfPage() || (rows_.size() - first) * GetColumnCount() >= most) return {};
  Heights words, ruled_rows;
  ForEachCell({{first, 0}, everything.last}, [&](qvReportCell& cell, qvCellPosition at) {
    const qvRectF& rect = cell.GetBoundRect();
    const auto [horizontal, vertical, width, color] = cell.borders_;
    if (horizontal & qvDC::Cell::Top) words.Take(rect.top, rect.top);
    if (horizontal & qvDC::Cell::Bottom) words.Take(rect.bottom, rect.bottom);
    if (vertical != 0 || cell.GetFill().IsVisible()) ruled_rows.Take(rect.top, rect.bottom);
    if (GetMergedRange(at).first != at) return;
    if (cell.text_.IsEmpty()) {  // somebody may write there
      const float top = rect.top + cell.shift_.y;
      return words.Take(top, cell.shift_.y != 0 ? top + cell.GetEm() : top);
    }
    const qvRectF letters = cell.shift_.y != 0 ? cell.GetSeenWords() : rect;
    words.Take(letters.top, letters.bottom);
  });
  for (const auto& [rect, is_figure] : qvFindLooseThings(*table_.get())) {
    words.Take(rect.top, is_figure ? rect.top : rect.bottom);
    words.Take(rect.bottom, rect.bottom);
  }
  const float end = table_->GetBoundRect().bottom;
  const float from = first < rows_.size() ? rows_[first]->GetBoundRect().top : end;
  Blanks blanks{words.FindBlanks(from, end), {}};
  std::ranges::copy_if(blanks.all, std::back_inserter(blanks.unruled),
                       [&](const qvBlankStretch& blank) { return ruled_rows.IsFree(blank); });
  return blanks;
}

// What stands from that row on; beside the other one, the grounds and rules of the page end that go
// along.
bool qvTableGrid::MoveRows(std::size_t first, std::int32_t by, std::size_t beside) {
  if (!IsInDocument() || quarter_turns_ != 0 || by == 0) return true;
  const float end = table_->GetBoundRect().bottom;
  const float from = first < rows_.size() ? rows_[first]->GetBoundRect().top : end;
  const qvRectF& edge = rows_[beside]->GetBoundRect();
  const qvShiftOfRows together{{{from, static_cast<float>(by)}}, (edge.top + edge.bottom) / 2};
  const Blanks blanks = FindBlanks(first);
  if (const auto shift = FindTakenUpByOne(blanks.unruled, together)) {
    if (qvMakeRoomForRows(*table_.get(), *shift)) return Follow(*shift, first), true;
  }
  if (qvMakeRoomForRows(*table_.get(), together)) return true;
  const qvShiftOfRows shift = TakeUpByAll(blanks.all, together);
  if (blanks.all.empty() || !qvMakeRoomForRows(*table_.get(), shift)) return false;
  Follow(shift, first);
  return true;
}

// Rows get lower by what blank stretches take up.
void qvTableGrid::Follow(const qvShiftOfRows& shift, std::size_t first) {
  std::vector<float> tops;  // from the first row on, and the end of the last one
  const auto move = [&](float top) {
    const auto next = std::ranges::upper_bound(shift.steps, top, {}, &qvShiftOfRows::Step::from);
    const float lowest = next != shift.steps.end() ? next->from + next->by : INFINITY;
    tops.push_back(std::round(std::min(top + shift.At(top), lowest)));
  };
  for (std::size_t row = first; row < rows_.size(); ++row)
    move(rows_[row]->GetBoundRect().top);
  move(table_->GetBoundRect().bottom);

  ForEachCell({{first, 0}, everything.last}, [&](qvReportCell& cell, qvCellPosition at) {
    if (cell.shift_.y == 0) return;
    const float top = rows_[at.row]->GetBoundRect().top;
    const float letters = cell.text_.IsEmpty() ? top + cell.shift_.y : cell.GetSeenWords().top;
    // Those of the first row may reach into the one above.
    const float by =
        shift.At(std::max(letters, shift.steps.front().from)) - (tops[at.row - first] - top);
    if (by == 0) return;
    RecordChange(cell);
    cell.shift_.y += by;
  });
  const Step step(*this);
  for (std::size_t row = first; row < rows_.size(); ++row)
    rows_[row]->SetHeight(qvRounded(tops[row - first + 1] - tops[row - first]));
}

// ---- Beside a cell ----

namespace {

constexpr float hardly = 40;  // twips

bool IsBlank(const qvReportCell& cell) {
  return cell.GetMerge().option == 0 && cell.GetText()->IsEmpty() && !cell.HasFormula();
}

}  // namespace

qvTableGrid::Sides qvTableGrid::FindRoomAround(const qvReportCell& cell, float x) const {
  const auto [first, last] = GetMergedRange(*GetCellPosition(cell));
  const qvRectF own = cell.GetBoundRect();
  Sides room{std::min(own.left, x), std::max(own.right, x)};  // words may stand outside
  // Over one more column, unless something stands there or a border is before it.
  const auto widen = [&](std::size_t column, std::size_t from, int border, int other_border) {
    for (std::size_t row = first.row; row <= last.row; ++row) {
      const qvReportCell *const next = GetCell(row, column), *const before = GetCell(row, from);
      if (!next || !before || !IsBlank(*next) || next->borders_.vertical & border ||
          before->borders_.vertical & other_border)
        return false;
    }
    room.left = std::min(room.left, GetCell(first.row, column)->GetBoundRect().left);
    room.right = std::max(room.right, GetCell(first.row, column)->GetBoundRect().right);
    return true;
  };
  using enum qvDC::Cell::Sides;
  for (std::size_t at = first.column; at > 0 && widen(at - 1, at, Right, Left);)
    --at;
  for (std::size_t at = last.column; widen(at + 1, at, Left, Right);)
    ++at;

  const auto end_before = [&](const qvRectF& thing, float distance = hardly) {
    if (thing.top >= own.bottom - hardly || thing.bottom <= own.top + hardly) return;
    if (thing.left > x) room.right = std::min(room.right, thing.left - distance);
    if (thing.right < x) room.left = std::max(room.left, thing.right + distance);
  };
  ForEachCell({{first.row, 0}, {last.row, SIZE_MAX}}, [&](qvReportCell& other, qvCellPosition) {
    if (&other != &cell && !IsBlank(other)) end_before(other.GetSeenWords());
  });
  for (const auto& [rect, is_figure] : qvFindLooseThings(*table_.get())) {
    if (is_figure && rect.Height() < hardly) continue;  // a rule below words
    end_before({rect.left, rect.top, is_figure ? rect.left : rect.right, rect.bottom}, 0);
    end_before({rect.right, rect.top, rect.right, rect.bottom}, 0);
  }
  return room;
}

void qvTableGrid::KeepOthersApart(const qvReportCell& cell) {
  const auto position = GetCellPosition(cell);
  if (!position || std::exchange(keeps_apart_, true)) return;  // two could push each other forever
  const auto [first, last] = GetMergedRange(*position);
  const qvRectF words = cell.GetSeenWords();
  ForEachCell({{first.row, 0}, {last.row, SIZE_MAX}}, [&](qvReportCell& other, qvCellPosition) {
    if (&other != &cell && !IsBlank(other) && !other.GetSeenWords().Intersected(words).IsEmpty())
      other.GrowWithText();
  });
  keeps_apart_ = false;
}

void qvTableGrid::LendWriting() {
  std::vector<std::optional<float>> baselines;
  for (const qvRef<qvReportRow>& row : rows_) {
    const auto found = std::ranges::find_if(
        row->cells_, [](const auto& cell) { return cell->GetBaseline().has_value(); });
    baselines.push_back(found == row->cells_.end() ? std::nullopt : (*found)->GetBaseline());
  }
  for (std::size_t column = 0; column < GetColumnCount(); ++column) {
    std::vector<std::pair<std::size_t, const qvReportCell*>> written;
    for (std::size_t row = 0; row < rows_.size(); ++row) {
      const qvReportCell* const cell = GetCell(row, column);
      if (cell && !cell->text_.IsEmpty()) written.emplace_back(row, cell);
    }
    for (std::size_t row = 0; row < rows_.size() && !written.empty(); ++row) {
      qvReportCell* const cell = GetCell(row, column);
      if (!cell || !IsBlank(*cell)) continue;
      const auto model = std::ranges::min_element(written, {}, [&](const auto& other) {
        return other.first > row ? other.first - row : row - other.first;
      });
      cell->TakeWriting(*model->second);
      const std::optional<float> own = model->second->GetBaseline();
      if (own && baselines[row]) cell->shift_.y += *baselines[row] - *own;
    }
  }
}
