// Where the labels of a table go for which one turns the paper.
#include <algorithm>
#include <limits>
#include <map>

#include "report/optimizer/reading_order.h"
#include "report/tables/conversion/table_reading.h"

namespace {

// The highest top of what begins in each row or further down, and the lowest bottom of what has
// ended before it. Between the two there is room for a row.
class RoomBetweenRows {
 public:
  explicit RoomBetweenRows(std::size_t rows)
      : tops_(rows + 1, farthest), bottoms_(rows + 1, -farthest) {}

  void Add(std::size_t first_row, std::size_t last_row, const qvRect& box) {
    tops_[first_row] = std::min(tops_[first_row], box.top);
    bottoms_[last_row + 1] = std::max(bottoms_[last_row + 1], box.bottom);
  }
  void Finish() {
    for (std::size_t row = 1; row < bottoms_.size(); ++row)
      bottoms_[row] = std::max(bottoms_[row], bottoms_[row - 1]);
    for (std::size_t row = tops_.size() - 1; row-- > 0;)
      tops_[row] = std::min(tops_[row], tops_[row + 1]);
  }
  // Before which row there is most of it beside a label.
  std::size_t FindRow(const qvRect& box) const {
    const auto above = std::ranges::lower_bound(bottoms_, box.top) - bottoms_.begin();
    std::size_t best = 0;
    std::int32_t most = -2 * farthest;
    for (auto row = static_cast<std::size_t>(std::max<std::ptrdiff_t>(above - 1, 0));
         row < tops_.size(); ++row) {
      const std::int32_t room = std::min(tops_[row], box.bottom) - std::max(bottoms_[row], box.top);
      if (room > most) best = row;
      most = std::max(most, room);
      if (bottoms_[row] > box.bottom) break;
    }
    return best;
  }

 private:
  static constexpr std::int32_t farthest = std::numeric_limits<std::int32_t>::max() / 8;
  std::vector<std::int32_t> tops_;
  std::vector<std::int32_t> bottoms_;
};

}  // namespace

// A head takes part in the sweeps where it stands.
void qvTableReading::PlaceHeads() {
  for (qvTurnedLabel& label : labels_) {
    // Without anything else on the page, the first one makes the table.
    const bool is_head = label.is_head || phrases_.empty();
    if (is_head) phrases_.push_back({{}, label.lines.front().largest, label.box});
    (is_head ? heads_ : loose_labels_).push_back(&label);
  }
}

// Those that stand on the same row of the table are a row themselves, however far up they reach.
void qvTableReading::AlignHeads() {
  const std::span heads = std::span(rows_.spans).last(heads_.size());
  std::map<std::int32_t, std::int32_t> starts;  // by the last row
  for (const auto& [first, last] : heads) {
    std::int32_t& start = starts.try_emplace(std::max(first, last), first).first->second;
    start = std::max(start, first);
  }
  for (auto& [first, last] : heads)
    first = starts.at(std::max(first, last));
}

// Others get rows between those of the table, where they part none that belong together. Those that
// stand side by side share one.
void qvTableReading::InsertLabelRows(std::vector<Text>& texts, qvTableEdges& edges) {
  if (loose_labels_.empty()) return;
  std::vector<std::int32_t>& rows = edges.places;
  const std::size_t count = rows.size() - 1;
  RoomBetweenRows room(count);
  for (const Text& text : texts)
    room.Add(text.first_row, text.last_row, text.box);
  room.Finish();
  std::vector<std::vector<const qvTurnedLabel*>> before(count + 1);  // each row
  for (const qvTurnedLabel* const label : loose_labels_)
    before[room.FindRow(label->box)].push_back(label);

  std::vector<Text> added;
  std::vector<std::int32_t> heights;
  std::vector<std::size_t> new_index;  // of each former row
  const auto add_row = [&](auto label, auto end) {
    std::int32_t free = std::numeric_limits<std::int32_t>::min();  // behind those before it
    heights.push_back((*label)->lines.front().box.Height());
    for (; label != end; ++label) {
      qvRect& box = added.emplace_back(MakeText(**label, heights.size() - 1)).box;
      box.left = std::max(box.left, free);
      box.right = std::max(box.right, box.left);
      free = box.right + 1;
    }
  };
  for (std::size_t row = 0; row <= count; ++row) {
    qvSortInRows(
        before[row].begin(), before[row].end(),
        [](const qvTurnedLabel* label) { return label->box; }, add_row);
    new_index.push_back(heights.size());
    if (row < count) heights.push_back(rows[row + 1] - rows[row]);
  }
  for (Text& text : texts) {
    text.first_row = new_index[text.first_row];
    text.last_row = new_index[text.last_row];
  }
  for (std::size_t& edge : edges.of_rules) {
    if (edge != qvTableEdges::none) edge = new_index[edge];
  }
  rows.resize(1);
  for (const std::int32_t height : heights)
    rows.push_back(rows.back() + height);
  std::ranges::move(added, std::back_inserter(texts));
  std::ranges::stable_sort(texts, {}, &Text::first_row);
}

qvTableReading::Text qvTableReading::MakeText(const qvTurnedLabel& label, std::size_t row) {
  Text text{row, row, {}, label.box, {label.box.left, label.box.right}};
  for (const qvPhrase& line : label.lines)
    text.phrases.push_back(&line);
  return text;
}
