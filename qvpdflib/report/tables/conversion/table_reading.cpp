/*
 * Makes a table of cells, row edges and rules out of the phrases of a page. The level phrases come
 * first and the turned heads behind them, and `phrases_`, `rows_.spans` and `extents_` share these
 * numbers, so that one number finds the rows and the column of a phrase. Read scans for rows,
 * finds the extents, merges phrases that share a cell, and takes the row edges from the merged
 * boxes. Its steps use what the earlier ones left in the members, so their order matters.
 */
#include "report/tables/conversion/table_reading.h"

#include <algorithm>
#include <numeric>

// The left edge of the leftmost cell and the first row edge come to lie at `place`. It needs a
// cell and a row edge. With 500 and 200 there and a place of (100, 50), the table moves by -400
// and -150.
void qvFoundTable::MoveTo(qvPoint place) {
  const std::int32_t across = place.x - std::ranges::min(cells, {}, &Cell::left).left;
  const std::int32_t down = place.y - rows.places.front();
  for (Cell& cell : cells) {
    cell.left += across;
    cell.right += across;
  }
  for (std::int32_t& edge : rows.places)
    edge += down;
  // `across` is measured at right angles to a rule, so a horizontal one takes the shift down there
  // and the shift aside along its length. For vertical ones they change places.
  const auto move = [](std::vector<qvTableRule>& rules, std::int32_t aside, std::int32_t along) {
    for (qvTableRule& rule : rules) {
      rule.across += aside;
      rule.start += along;
      rule.end += along;
    }
  };
  move(horizontal_rules, down, across);
  move(vertical_rules, across, down);
}

qvFoundTable qvTableReading::Read() {
  PlaceHeads();
  if (phrases_.empty()) return {};
  rows_ = Scan(Direction::Down);
  AlignHeads();
  FindExtents();
  std::vector<Text> texts = CollectTexts();

  std::vector<qvTextSpan> spans;
  for (const Text& text : texts)
    spans.push_back(SpanRows(text.box, text.first_row, text.last_row));
  qvFoundTable found{.cells = {},
                     .rows = FindEdges(Direction::Down, rows_, spans),
                     .horizontal_rules = material_.horizontal_rules,
                     .vertical_rules = material_.vertical_rules};
  // This may change both the texts and the row edges, so the cells are made after it.
  InsertLabelRows(texts, found.rows);
  for (const Text& text : texts)
    found.cells.push_back(MakeCell(text));
  return found;
}

// The head of a column is in line with it.
void qvTableReading::FindExtents() {
  const std::size_t level = phrases_.size() - heads_.size();
  std::vector<std::int32_t> rows;
  for (const Sweep::Span& span : rows_.spans)
    rows.push_back(span.first);
  extents_ = qvFindColumnExtents(std::span(phrases_).first(level), std::span(rows).first(level),
                                 material_);
  // A head takes the extent of its column, or its own box without one. With `fills_rules` off, its
  // cell stays as wide as its text.
  for (const qvTurnedLabel* const head : heads_) {
    extents_.push_back(head->column ? extents_[*head->column]
                                    : qvColumnExtent{head->box.left, head->box.right});
    extents_.back().fills_rules = false;
  }
}

// In rows, from left to right.
std::vector<qvTableReading::Text> qvTableReading::CollectTexts() {
  const std::size_t level = phrases_.size() - heads_.size();
  const std::vector<std::int16_t> alignments = VoteVerticalAlignments();
  std::vector<std::size_t> order(phrases_.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  // A phrase is compared with the latest text alone, so those that may share a cell have to follow
  // each other.
  std::ranges::sort(order, {}, [&](std::size_t number) {
    return std::pair(rows_.spans[number].first, phrases_[number].box.left);
  });
  const auto row_of = [&](std::int32_t row) {
    return static_cast<std::size_t>(std::clamp(row, 0, rows_.Index() - 1));
  };
  std::vector<Text> texts;
  for (const std::size_t number : order) {
    const qvPhrase& phrase = phrases_[number];
    const auto [first, last] = rows_.spans[number];
    const bool is_shared = !texts.empty() && texts.back().first_row == row_of(first) &&
                           ShareCell(texts.back(), number);
    if (number >= level) {
      const qvTurnedLabel& head = *heads_[number - level];
      if (is_shared) {
        loose_labels_.push_back(&head);
        continue;
      }
      Text& text = texts.emplace_back(MakeText(head, row_of(first)));
      text.last_row = row_of(std::max(first, last));
      text.extent = extents_[number];
      continue;
    }
    if (!is_shared)
      texts.push_back({row_of(first), 0, {}, phrase.box, extents_[number], alignments[number]});
    Text& text = texts.back();
    text.last_row = std::max(text.last_row, row_of(std::max(first, last)));
    text.box = text.box.United(phrase.box);
    text.phrases.push_back(&phrase);
  }
  // The pointers into one list compare like the places in it, which undoes the order by left
  // edges.
  for (Text& text : texts)
    std::ranges::sort(text.phrases);  // as they are read
  return texts;
}

// Lines above each other that no row parts, what has all between two rules in common, and a bullet
// with the words behind it.
bool qvTableReading::ShareCell(const Text& text, std::size_t number) const {
  const qvPhrase& phrase = phrases_[number];
  const qvColumnExtent& extent = extents_[number];
  // Counted from the left edge of the phrase, as the texts of a row come from left to right. A
  // text from 100 to 500 and a phrase from 200 to 400 share 200, half of the wider one, which is
  // enough.
  const std::int32_t shared = std::min(text.box.right, phrase.box.right) - phrase.box.left;
  if (2 * shared >= std::max(text.box.Width(), phrase.box.Width())) return true;
  if (extent.fills_rules && text.extent.fills_rules && extent.left == text.extent.left) return true;
  return text.phrases.size() == 1 && qvIsBulletOf(*text.phrases.front(), phrase) &&
         !material_.HasRuleBetween(text.box, phrase.box);
}

qvFoundTable::Cell qvTableReading::MakeCell(const Text& text) const {
  const auto& [left, right, alignment, column, fills_rules] = text.extent;
  qvFoundTable::Cell cell{.row = text.first_row,
                          .row_span = text.last_row - text.first_row + 1,
                          .left = fills_rules ? left : text.box.left,
                          .right = fills_rules ? right : text.box.right,
                          .column = column,
                          .content = qvJoinPhrases(text.phrases, false)};
  // The alignment is judged within the extent of the column, even where the cell is just as wide
  // as its text.
  cell.content.style.horizontal_alignment = static_cast<std::int16_t>(
      ChooseAlignment(alignment, text.box, {left, text.box.top, right, text.box.bottom},
                      cell.content.text.GetPlainText()));
  cell.content.style.vertical_alignment = text.vertical_alignment;
  const qvTableMaterial::Ground* const ground =
      FindGroundOf(cell.content.style.color, text.box, text.box);
  if (ground) cell.background = ground->color;
  return cell;
}
