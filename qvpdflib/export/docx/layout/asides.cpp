#include "export/docx/layout/asides.h"

#include <functional>
#include <limits>
#include <map>

#include "export/docx/layout/page_layout.h"
#include "platform/units.h"

namespace {

using Lines = std::vector<const zwDocxProseLine*>;

int GetEm(const zwDocxProseLine& line) {
  return static_cast<int>(qvPointsToTwips(line.font_size));
}

DocxBox BoxAround(const Lines& lines) {
  DocxBox all;
  for (const zwDocxProseLine* const line : lines)
    all = all.United(line->box);
  return all;
}

// Numbers of lines and equations are shorter.
bool HasWords(const zwDocxProseLine& line) {
  return line.box.Width() > 3 * GetEm(line);
}

// Whether a line stands apart from the one above it.
bool BeginsBlock(const Lines& lines, std::size_t index) {
  if (index == 0) return true;
  const zwDocxProseLine &line = *lines[index], &above = *lines[index - 1];
  const bool had_room = above.way.End(above.box) + line.first_word + GetEm(line) / 4 <= above.edge;
  return had_room || 2 * (line.baseline - above.baseline) > 3 * GetEm(line);
}

// The lines at both sides of a gutter, down to the next line that crosses it.
struct Neighbours {
  Lines prose;
  Lines others;

  // Its full lines, in which sentences go on.
  Lines GetWrapped() const {
    Lines wrapped;
    int widest = 0;
    for (const zwDocxProseLine* const line : prose) {
      if (!line->is_wrapped) continue;
      wrapped.push_back(line);
      widest = std::max(widest, line->box.Width());
    }
    std::erase_if(wrapped, [&](const auto* line) { return 3 * line->box.Width() < 2 * widest; });
    return wrapped;
  }

  // What is level with other things above and below the prose, like the cells of a table, is none
  // of its neighbours.
  void Trim() {
    const DocxBox area = BoxAround(GetWrapped());
    std::erase_if(others, [&](const zwDocxProseLine* line) {
      return !line->box.MeetsVertically(area) && HasLevelLine(prose, *line);
    });
    std::erase_if(prose, [&](const auto* line) { return !line->box.MeetsVertically(area); });
  }

  bool IsAside() const {
    constexpr std::size_t least_wrapped = 5;
    const Lines wrapped = GetWrapped();
    if (wrapped.size() < least_wrapped) return false;
    return BoxAround(wrapped).Width() >= BoxAround(others).Width() && StandsBesideProse() &&
           !HasLabels();
  }

 private:
  static bool HasLevelLine(const Lines& lines, const zwDocxProseLine& line) {
    return std::ranges::any_of(
        lines, [&](const auto* other) { return other->box.MeetsVertically(line.box); });
  }

  // Not beside headings and formulas alone.
  bool StandsBesideProse() const {
    constexpr int least_lines = 3;
    const int least_width = BoxAround(prose).Width() * 2 / 3;
    Lines full;
    std::ranges::copy_if(prose, std::back_inserter(full),
                         [&](const auto* line) { return line->box.Width() >= least_width; });
    int beside_full = 0, beside_others = 0;
    for (const zwDocxProseLine* const line : others) {
      if (!HasWords(*line) || !HasLevelLine(prose, *line)) continue;
      ++(HasLevelLine(full, *line) ? beside_full : beside_others);
    }
    return beside_full >= least_lines && beside_full >= 2 * beside_others;
  }

  // The labels of clauses and the cells of a row begin level with the text that belongs to them.
  bool HasLabels() const {
    std::vector<int> starts;
    for (std::size_t i = 0; i < prose.size(); ++i) {
      if (BeginsBlock(prose, i)) starts.push_back(prose[i]->baseline);
    }
    int blocks = 0, level = 0;
    for (std::size_t i = 0; i < others.size(); ++i) {
      if (!BeginsBlock(others, i)) continue;
      ++blocks;
      level += std::ranges::any_of(
          starts, [&](int start) { return zwDocxIsNear(start, others[i]->baseline, 40); });
    }
    return level > 1 && 2 * level > blocks;
  }
};

// Looks for prose at the left of a gutter, with the place where the lines at its right begin.
class AsideSearch {
 public:
  AsideSearch(std::span<const zwDocxProseLine* const> lines, int start) {
    Neighbours neighbours;
    for (const zwDocxProseLine* const line : lines) {
      const bool is_right = line->box.left >= start - 20;
      if (!is_right && line->box.right > start - GetEm(*line) / 2) {
        Close(std::exchange(neighbours, {}));
      } else {
        (is_right ? neighbours.others : neighbours.prose).push_back(line);
      }
    }
    Close(std::move(neighbours));
  }

  std::size_t CountWrapped() const { return wrapped_; }
  const std::vector<DocxBox>& GetAsides() const { return asides_; }

 private:
  void Close(Neighbours neighbours) {
    neighbours.Trim();
    if (!neighbours.IsAside()) return;
    wrapped_ += neighbours.GetWrapped().size();
    // Pictures and tints around the words belong to them.
    DocxBox area = BoxAround(neighbours.others);
    area.left = std::max(BoxAround(neighbours.prose).right, area.left - 200);
    area.right = std::numeric_limits<int>::max() / 4;
    asides_.push_back(area);
  }

  std::vector<DocxBox> asides_;
  std::size_t wrapped_ = 0;
};

// Where lines begin, the most frequent first.
std::vector<int> CollectLineStarts(std::span<const zwDocxProseLine* const> lines) {
  constexpr std::size_t most_tried = 8;
  std::map<int, int> counts;
  for (const zwDocxProseLine* const line : lines)
    ++counts[qvTwipsToPoints(line->box.left)];
  std::vector<std::pair<int, int>> ordered(counts.begin(), counts.end());
  std::ranges::stable_sort(ordered, std::greater(), [](const auto& start) { return start.second; });
  ordered.resize(std::min(ordered.size(), most_tried));
  std::vector<int> starts;
  for (const auto& [start, count] : ordered)
    starts.push_back(20 * start);
  return starts;
}

}  // namespace

std::vector<DocxBox> zwDocxFindAsides(const zwDocxPageLayout& page,
                                      std::span<const zwDocxProseLine* const> lines) {
  constexpr std::size_t most_lines = 1000;  // a map has more
  std::vector<DocxBox> asides;
  std::size_t most_wrapped = 0;
  if (page.HasColumns() || page.is_ruled || lines.size() > most_lines) return asides;
  for (const int start : CollectLineStarts(lines)) {
    const AsideSearch search(lines, start);
    if (search.CountWrapped() <= most_wrapped) continue;
    most_wrapped = search.CountWrapped();
    asides = search.GetAsides();
  }
  return asides;
}
