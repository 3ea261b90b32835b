#include "export/flow/excel/shared_columns.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <numeric>
#include <ranges>

#include "report/tables/conversion/skyline.h"

namespace {

using Column = qvSharedColumns::Column;

std::int32_t SharedWidth(const Column& a, const Column& b) {
  return std::min(a.right, b.right) - std::max(a.left, b.left);
}

bool CoversMostOf(const Column& column, const Column& words) {
  return 2 * SharedWidth(words, column) > column.right - column.left;
}

// How much speaks for a text to stand in a column. Words above several ones begin with the first.
std::int32_t GetShare(const Column& text, bool is_word, const Column& column) {
  return is_word && CoversMostOf(column, text) ? text.right - column.left
                                               : SharedWidth(text, column);
}

class ColumnSearch {
  static constexpr std::size_t none = static_cast<std::size_t>(-1);

 public:
  ColumnSearch(std::span<const qvTextInRow> texts, std::size_t most)
      : texts_(texts),
        most_(most),
        column_of_(texts.size(), none),
        above_(texts.size(), none),
        below_(texts.size(), none) {
    for (std::size_t first = 0, end = 0; first < texts.size(); first = end) {
      while (end < texts.size() && texts[end].row == texts[first].row)
        ++end;
      rows_.push_back({first, end});
    }
    FindNeighbours();
    std::vector<Line> lines = FindLongLines();
    // Words look for the numbers to which they belong.
    std::ranges::stable_sort(lines, std::ranges::greater(), [](const Line& line) {
      return std::pair(!line.IsWords(), line.texts.size());
    });
    for (const Line& line : lines)
      Place(line);
    FindOrder();
    lines_ = columns_.size();
    // From below, so that heads find what they stand above.
    for (const Row& row : rows_ | std::views::reverse) {
      if (!IsInOrder(row)) MatchInOrder(row);
    }
  }

  qvSharedColumns Get() const {
    qvSharedColumns shared;
    for (std::size_t place = 0; place < order_.size(); ++place)
      shared.columns.push_back(Widen(place));
    for (std::size_t place = 1; place < order_.size(); ++place)
      Part(shared.columns[place - 1], shared.columns[place]);
    for (const std::size_t column : column_of_)
      shared.of_texts.push_back(columns_[column].place);
    return shared;
  }

 private:
  struct Line {
    std::vector<std::size_t> texts;
    Column edges;
    std::size_t words = 0;

    bool IsWords() const { return 2 * words >= texts.size(); }
  };
  struct Found {
    Column edges;  // of the texts that made it
    Column seen;   // of all
    std::vector<bool> rows;
    bool has_numbers = false;
    std::size_t place = 0;  // among the others, once they are in order
  };

  struct Row {
    std::size_t first;
    std::size_t end;
  };

  // All of its texts have room in it, as far as its neighbours leave any.
  Column Widen(std::size_t place) const {
    const Found& found = columns_[order_[place]];
    Column column = found.seen;
    if (place > 0) column.left = std::max(column.left, columns_[order_[place - 1]].edges.right);
    if (place + 1 < order_.size())
      column.right = std::min(column.right, columns_[order_[place + 1]].edges.left);
    return {std::min(column.left, found.edges.left), std::max(column.right, found.edges.right)};
  }

  // They lie side by side then, also where their texts come from pages that differ a bit.
  static void Part(Column& left, Column& right) {
    if (left.right <= right.left) return;
    const std::int32_t middle = std::max(left.left, right.left + (left.right - right.left) / 2);
    left.right = right.left = middle;
    right.right = std::max(right.right, middle);
  }

  // Of the nearest rows above and below it on its page, what it shares most width with.
  void FindNeighbours() {
    qvSkyline skyline;
    const auto look = [&](const Row& row, std::vector<std::size_t>& nearest) {
      for (std::size_t text = row.first; text < row.end; ++text)
        nearest[text] = FindNearest(text, skyline);
      for (std::size_t text = row.first; text < row.end; ++text)
        skyline.Cover(texts_[text].left, texts_[text].right, text);
    };
    const auto page_of = [&](const Row& row) { return texts_[row.first].page; };
    for (std::size_t first = 0, end = 0; first < rows_.size(); first = end) {
      while (end < rows_.size() && page_of(rows_[end]) == page_of(rows_[first]))
        ++end;
      const std::span page = std::span(rows_).subspan(first, end - first);
      for (const Row& row : page)
        look(row, above_);
      skyline = {};
      for (const Row& row : page | std::views::reverse)
        look(row, below_);
      skyline = {};
    }
  }

  std::size_t FindNearest(std::size_t number, const qvSkyline& skyline) const {
    const qvTextInRow& text = texts_[number];
    const auto distance = [&](std::size_t other) {
      const std::size_t row = texts_[other].row;
      return row > text.row ? row - text.row : text.row - row;
    };
    std::size_t nearest = none;
    std::int32_t most = 0;
    skyline.ForEach(text.left, text.right, [&](std::size_t other) {
      const std::int32_t shared = GetShare({text.left, text.right}, text.is_word,
                                           {texts_[other].left, texts_[other].right});
      if (nearest != none && distance(other) > distance(nearest)) return;
      if (nearest != none && distance(other) == distance(nearest) && shared <= most) return;
      nearest = other;
      most = shared;
    });
    return nearest;
  }

  // Shorter ones say little about columns.
  std::vector<Line> FindLongLines() const {
    constexpr std::size_t least_texts = 3;
    std::map<std::size_t, Line> all;
    for (std::size_t text = 0; text < texts_.size(); ++text) {
      const auto& [page, row, left, right, number, is_word] = texts_[text];
      Line& line = all.try_emplace(number, Line{{}, {left, right}}).first->second;
      line.texts.push_back(text);
      line.edges.left = std::min(line.edges.left, left);
      line.edges.right = std::max(line.edges.right, right);
      line.words += is_word;
    }
    std::vector<Line> lines;
    for (auto& [number, line] : all) {
      if (line.texts.size() >= least_texts) lines.push_back(std::move(line));
    }
    return lines;
  }

  // A few rows may have a text in both.
  bool IsFree(const Found& column, const Line& line) const {
    const auto taken = static_cast<std::size_t>(std::ranges::count_if(
        line.texts, [&](std::size_t text) { return column.rows[texts_[text].row]; }));
    return 10 * taken <= line.texts.size();
  }

  void Place(const Line& line) {
    std::size_t column = line.IsWords() ? FindByNeighbours(line) : none;
    if (column == none) column = FindShared(line);
    if (column == none && line.IsWords()) column = FindBeside(line);
    if (column == none) {
      if (columns_.size() >= most_) return;
      column = AddColumn(line.edges);
      columns_[column].has_numbers = !line.IsWords();
    }
    for (const std::size_t text : line.texts) {
      if (!columns_[column].rows[texts_[text].row]) Take(text, column);
    }
  }

  std::size_t AddColumn(const Column& edges) {
    columns_.push_back({edges, edges, std::vector<bool>(texts_.back().row + 1)});
    return columns_.size() - 1;
  }

  void Take(std::size_t text, std::size_t column) {
    Found& found = columns_[column];
    found.rows[texts_[text].row] = true;
    column_of_[text] = column;
    found.seen.left = std::min(found.seen.left, texts_[text].left);
    found.seen.right = std::max(found.seen.right, texts_[text].right);
  }

  std::size_t FindByNeighbours(const Line& line) const {
    for (const std::vector<std::size_t>* const neighbours : {&below_, &above_}) {
      std::map<std::size_t, std::size_t> votes;
      for (const std::size_t text : line.texts) {
        const std::size_t other = (*neighbours)[text];
        if (other != none && column_of_[other] != none) ++votes[column_of_[other]];
      }
      if (votes.empty()) continue;
      const std::size_t column =
          std::ranges::max_element(votes, {}, [](const auto& vote) { return vote.second; })->first;
      if (IsFree(columns_[column], line)) return column;
    }
    return none;
  }

  std::size_t FindShared(const Line& line) const {
    std::size_t best = none;
    std::int32_t most = 0;
    for (std::size_t at = 0; at < columns_.size(); ++at) {
      const Column& edges = columns_[at].edges;
      const std::int32_t shared = GetShare(line.edges, line.IsWords(), edges);
      const std::int32_t narrower =
          std::min(edges.right - edges.left, line.edges.right - line.edges.left);
      if (shared <= most || 3 * shared < narrower || !IsFree(columns_[at], line)) continue;
      most = shared;
      best = at;
    }
    return best;
  }

  // Words may stand a bit aside of the numbers that they belong to.
  std::size_t FindBeside(const Line& line) const {
    std::size_t best = none;
    std::int32_t farthest = near_column;
    for (std::size_t at = 0; at < columns_.size(); ++at) {
      const std::int32_t gap = -SharedWidth(columns_[at].edges, line.edges);
      if (gap >= farthest || !columns_[at].has_numbers || !IsFree(columns_[at], line)) continue;
      farthest = gap;
      best = at;
    }
    return best;
  }

  // As most rows have it; where none tells, by their left edges.
  void FindOrder() {
    const std::size_t count = columns_.size();
    std::vector<std::int32_t> before(count * count);  // how many rows more than the other way round
    for (const Row& row : rows_) {
      std::size_t left = none;
      for (std::size_t text = row.first; text < row.end; ++text) {
        const std::size_t right = column_of_[text];
        if (right == none) continue;
        if (left != none) {
          ++before[left * count + right];
          --before[right * count + left];
        }
        left = right;
      }
    }
    std::vector<std::size_t> left(count);
    std::iota(left.begin(), left.end(), std::size_t{0});
    std::ranges::stable_sort(left, {}, [&](std::size_t at) { return columns_[at].edges.left; });
    while (!left.empty()) {
      auto next = std::ranges::find_if(left, [&](std::size_t at) {
        return std::ranges::none_of(
            left, [&](std::size_t other) { return before[other * count + at] > 0; });
      });
      if (next == left.end()) next = left.begin();
      order_.push_back(*next);
      left.erase(next);
    }
    CountPlaces();
  }

  void CountPlaces() {
    for (std::size_t place = 0; place < order_.size(); ++place)
      columns_[order_[place]].place = place;
  }

  bool IsInOrder(const Row& row) const {
    for (std::size_t text = row.first; text < row.end; ++text) {
      if (column_of_[text] == none) return false;
      if (text > row.first &&
          columns_[column_of_[text - 1]].place >= columns_[column_of_[text]].place)
        return false;
    }
    return true;
  }

  // How badly a text fits into a column. Where it can't stand, that is more than a column of its
  // own would cost.
  std::int32_t GetCost(std::size_t text, std::size_t column, bool names_all) const {
    if (column_of_[text] == column) return 0;
    const std::size_t below = below_[text], above = above_[text];
    // Of several columns that cost the same, a head takes that of its number.
    const std::int32_t bonus = IsHeadOf(text, below, column) ? 1 : 0;
    const std::int32_t of_place = GetCostOfPlace(text, column, names_all) - bonus;
    if (column_of_[text] != none) return other_line + of_place;
    if (MayFollow(text, below, column)) {
      const std::int32_t lone = texts_[below].is_word || column < lines_ ? 0 : 10;
      return std::min(of_place, lone + GetMisfit(text, below) - bonus);
    }
    return MayFollow(text, above, column) ? 10 + GetMisfit(text, above) : of_place;
  }

  // Whether a text may stand in a column because another one does. A number follows no line of
  // words at the foot of its page, and no number that stands aside of the others. Words follow that
  // unless they stand beside it, like the name of an axis, or it is but a note like "(1)".
  bool MayFollow(std::size_t text, std::size_t other, std::size_t column) const {
    if (other == none || column_of_[other] != column) return false;
    if (texts_[other].is_word) return texts_[text].is_word;
    return column < lines_ ||
           (texts_[text].is_word && ShareAThird(text, other) && !IsNoteOf(text, other));
  }

  // The title at the top of a page stays above the number of its first heading.
  bool IsNoteOf(std::size_t words, std::size_t number) const {
    constexpr std::int32_t most_times = 7;  // as wide
    const bool begins_row = number == 0 || texts_[number - 1].row != texts_[number].row;
    if (above_[words] == none && begins_row && BeginTogether(words, number)) return false;
    return GetWidth(words) > most_times * GetWidth(number);
  }

  std::int32_t GetWidth(std::size_t text) const { return texts_[text].right - texts_[text].left; }

  // Of the narrower one.
  bool ShareAThird(std::size_t a, std::size_t b) const {
    const Column first{texts_[a].left, texts_[a].right}, second{texts_[b].left, texts_[b].right};
    const std::int32_t narrower = std::min(first.right - first.left, second.right - second.left);
    return 3 * SharedWidth(first, second) >= narrower;
  }

  // Words below a head begin where it does.
  bool IsHeadOf(std::size_t text, std::size_t below, std::size_t column) const {
    if (below == none || column_of_[below] != column) return false;
    return !texts_[below].is_word || BeginTogether(text, below);
  }

  bool BeginTogether(std::size_t a, std::size_t b) const {
    constexpr std::int32_t near = 40;  // twips
    return std::abs(texts_[a].left - texts_[b].left) <= near;
  }

  // How far from being in line they are, in points, up to a limit.
  std::int32_t GetMisfit(std::size_t a, std::size_t b) const {
    constexpr std::int32_t most = 40;
    const std::int32_t left = texts_[a].left - texts_[b].left;
    const std::int32_t right = texts_[a].right - texts_[b].right;
    return std::min({std::abs(left) / 20, std::abs(right) / 20, std::abs(left + right) / 40, most});
  }

  // Heads may stand far from their numbers when each column has one.
  std::int32_t GetCostOfPlace(std::size_t text, std::size_t column, bool names_all) const {
    const Column edges{texts_[text].left, texts_[text].right};
    const Column& its = columns_[column].edges;
    const std::int32_t narrower = std::min(edges.right - edges.left, its.right - its.left);
    const std::int32_t shared = SharedWidth(edges, its);
    const std::int32_t lone = column < lines_ ? 0 : 50;  // a single text says little
    // Above several columns all cost the same, and the first one wins.
    if (texts_[text].is_word && CoversMostOf(its, edges)) return lone + 10;
    if (3 * shared >= narrower) return lone + 100 - 80 * shared / std::max(narrower, 1);
    if (shared > 0) return own_column - 750 * shared / narrower;
    if (!texts_[text].is_word) return never;
    if (-shared <= near_column) return 100 + std::max(-shared, 0);
    return names_all && -shared <= far_column ? own_column - 10 : never;
  }

  // Of a column between those at that place.
  std::int32_t GetCostOfNew(std::size_t text, std::size_t place) const {
    const auto left_of = [&](std::size_t at) { return columns_[order_[at]].edges.left; };
    const std::int32_t left = texts_[text].left;
    const bool is_aside = (place > 0 && left_of(place - 1) > left) ||
                          (place < order_.size() && left_of(place) < left);
    constexpr std::int32_t aside = 100;
    return own_column + (column_of_[text] == none ? 0 : other_line) + (is_aside ? aside : 0);
  }

  // The row as a whole. What finds no column gets one of its own.
  void MatchInOrder(const Row& row) {
    const std::size_t count = order_.size(), texts = row.end - row.first;
    struct Step {
      std::int32_t cost = 0;
      enum : std::uint8_t { Skips, Takes, Adds } kind = Skips;
    };
    // The least cost of so many texts in so many columns.
    std::vector<Step> steps((texts + 1) * (count + 1));
    const auto at = [&](std::size_t text, std::size_t place) -> Step& {
      return steps[text * (count + 1) + place];
    };
    const bool is_crowded = count + texts > most_, names_all = texts >= lines_;
    for (std::size_t text = 1; text <= texts; ++text) {
      const std::size_t number = row.first + text - 1;
      for (std::size_t place = 0; place <= count; ++place) {
        const std::int32_t alone = is_crowded ? 100 * never : GetCostOfNew(number, place);
        Step best{at(text - 1, place).cost + alone, Step::Adds};
        if (place > 0) {
          const std::int32_t cost =
              at(text - 1, place - 1).cost + GetCost(number, order_[place - 1], names_all);
          if (cost <= best.cost) best = {cost, Step::Takes};
          // Of two columns that are as good, the left one wins.
          const std::int32_t limit = best.cost + (best.kind == Step::Takes);
          if (at(text, place - 1).cost < limit) best = {at(text, place - 1).cost, Step::Skips};
        }
        at(text, place) = best;
      }
    }
    std::size_t place = count;
    for (std::size_t text = texts; text > 0;) {
      const Step& step = at(text, place);
      const std::size_t number = row.first + text - 1;
      if (step.kind == Step::Skips) {
        --place;
        continue;
      }
      --text;
      if (step.kind == Step::Takes) {
        Take(number, order_[--place]);
        continue;
      }
      const std::size_t added = AddColumn({texts_[number].left, texts_[number].right});
      order_.insert(order_.begin() + static_cast<std::ptrdiff_t>(place), added);
      Take(number, added);
    }
    if (order_.size() > count) CountPlaces();
  }

  static constexpr std::int32_t own_column = 350, other_line = 200, never = 10'000;
  // Twips from its edges.
  static constexpr std::int32_t near_column = 240, far_column = 1440;

  std::span<const qvTextInRow> texts_;
  std::size_t most_;
  std::vector<Row> rows_;
  std::vector<std::size_t> column_of_;
  std::vector<std::size_t> above_;
  std::vector<std::size_t> below_;
  std::vector<Found> columns_;
  std::vector<std::size_t> order_;  // of the columns, from left to right
  std::size_t lines_ = 0;           // those that long lines have made
};

}  // namespace

qvSharedColumns qvFindSharedColumns(std::span<const qvTextInRow> texts, std::size_t most) {
  return texts.empty() ? qvSharedColumns() : ColumnSearch(texts, most).Get();
}
