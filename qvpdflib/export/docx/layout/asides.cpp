#include "export/docx/layout/asides.h"

#include <functional>
#include <limits>
#include <map>

#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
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

  // The strip is what parts the others from the prose, if anything does.
  bool IsAside(const zwDocxShapeWriter* strip) const {
    // Few say enough beside a strip: a short CV has more entries than sentences.
    const std::size_t least_wrapped = strip ? 3 : 5;
    const Lines wrapped = GetWrapped();
    if (wrapped.size() < least_wrapped || others.empty()) return false;
    const int width = BoxAround(wrapped).Width(), width_beside = BoxAround(others).Width();
    // Columns may have a rule between them, too.
    if (strip && strip->IsRule())
      return 2 * width > 3 * width_beside && !HasLabels() && !IsMostlyWrapped(others);
    return width >= width_beside && (strip || (StandsBesideProse() && !HasLabels()));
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

 private:
  static bool HasLevelLine(const Lines& lines, const zwDocxProseLine& line) {
    return std::ranges::any_of(
        lines, [&](const auto* other) { return other->box.MeetsVertically(line.box); });
  }

  static bool IsMostlyWrapped(const Lines& lines) {
    const auto wrapped = std::ranges::count_if(lines, [](auto* line) { return line->is_wrapped; });
    return 2 * wrapped > std::ssize(lines);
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
};

// Looks for prose at one side of a gutter, with the place where the lines at its right begin.
class AsideSearch {
 public:
  enum class Prose { AtLeft, AtRight };

  AsideSearch(const zwDocxPageLayout& page, std::span<const zwDocxProseLine* const> lines,
              int start, Prose side)
      : page_(page), side_(side) {
    Neighbours neighbours;
    for (const zwDocxProseLine* const line : lines) {
      const bool is_right = line->box.left >= start - 20;
      if (!is_right && line->box.right > start - GetEm(*line) / 2) {
        Close(std::exchange(neighbours, {}));
      } else {
        (is_right == (side == Prose::AtRight) ? neighbours.prose : neighbours.others)
            .push_back(line);
      }
    }
    Close(std::move(neighbours), true);
  }

  std::size_t CountWrapped() const { return wrapped_; }
  const std::vector<DocxBox>& GetAsides() const { return asides_; }

 private:
  void Close(Neighbours neighbours, bool is_last = false) {
    const zwDocxShapeWriter* const strip = FindStrip(neighbours, is_last);
    // A menu at the left may belong to a page that doesn't flow.
    if (!strip && side_ == Prose::AtRight) return;
    if (!strip) neighbours.Trim();
    if (!neighbours.IsAside(strip)) return;
    wrapped_ += neighbours.GetWrapped().size();
    // Pictures and tints around the words belong to them.
    constexpr int far = std::numeric_limits<int>::max() / 4, margin = 200;
    const DocxBox prose = BoxAround(neighbours.prose);
    DocxBox area = BoxAround(neighbours.others);
    if (strip) area = area.United(strip->bounds);
    if (side_ == Prose::AtLeft) {
      area.left = std::max(prose.right, area.left - margin);
      area.right = far;
    } else {
      area.left = -far;
      area.right = std::min(prose.left, area.right + margin);
    }
    asides_.push_back(area);
  }

  // The side of a CV has a tint of its own, or a rule beside it.
  const zwDocxShapeWriter* FindStrip(const Neighbours& neighbours, bool is_last) const {
    if (neighbours.others.empty() || neighbours.prose.empty()) return nullptr;
    const DocxBox others = BoxAround(neighbours.others), prose = BoxAround(neighbours.prose);
    const DocxBox all = others.United(prose);
    return page_.shapes.FindFirst(all, [&](const zwDocxShapeWriter& shape) {
      const DocxBox& box = shape.bounds;
      if (box.MeetsHorizontally(prose)) return false;
      if (shape.IsVerticalRule(all.Height() * 3 / 4))
        return !box.MeetsHorizontally(others) && !PartsRows(box, others, prose);
      // A short page ends before the strip is half as high as the paper.
      return box.Contains(others) &&
             (2 * box.Height() > page_.PageHeight() ||
              (is_last && 4 * box.Height() > 3 * all.Height() && !neighbours.HasLabels()));
    });
  }

  // Rules that go on from one side of it to the other make it one of a table.
  bool PartsRows(const DocxBox& upright, const DocxBox& others, const DocxBox& prose) const {
    return page_.shapes.Any(upright, [&](const zwDocxShapeWriter& shape) {
      const DocxBox& box = shape.bounds;
      return shape.IsHorizontalRule(0) && box.MeetsHorizontally(others) &&
             box.MeetsHorizontally(prose) && box.top > upright.top + 100 &&
             box.bottom < upright.bottom - 100;
    });
  }

  const zwDocxPageLayout& page_;
  const Prose side_;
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
    for (const auto side : {AsideSearch::Prose::AtLeft, AsideSearch::Prose::AtRight}) {
      const AsideSearch search(page, lines, start, side);
      if (search.CountWrapped() <= most_wrapped) continue;
      most_wrapped = search.CountWrapped();
      asides = search.GetAsides();
    }
  }
  return asides;
}
