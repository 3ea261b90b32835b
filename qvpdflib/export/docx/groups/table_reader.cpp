#include "export/docx/groups/table_reader.h"

#include <algorithm>
#include <optional>

#include "export/docx/groups/ruled_table.h"
#include "export/docx/groups/table_grid.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/shapes/shape_writer.h"
#include "export/docx/structure/lists.h"

namespace {

constexpr int kEdgeTolerance = 30;          // by which rules may miss each other
constexpr int kWidestDoubleRule = 60;       // between its two middles
constexpr int kLeastCellSide = 100;         // between two rules that aren't one double rule
constexpr int kWidestGap = 4;               // within a cell, in blanks
constexpr std::size_t kMostColumns = 63;    // that readers take
constexpr std::size_t kMostShapes = 10000;  // more make a drawing

// All rules at one place, by where they begin and end along it.
class Edge {
 public:
  struct Piece {
    int from = 0;
    int to = 0;
    DocxTableRule rule;
  };

  int place = 0;
  std::vector<Piece> pieces;  // in order

  // The rule along all of this part, or none; null when it ends within.
  std::optional<DocxTableRule> Find(int from, int to) const {
    DocxTableRule rule;
    int reach = from;
    for (const Piece& piece : pieces) {
      if (piece.to <= from + kWidestDoubleRule) continue;
      if (piece.from >= to - kWidestDoubleRule) break;
      if (piece.from > reach + kWidestDoubleRule) return std::nullopt;
      reach = std::max(reach, piece.to);
      if (piece.rule.width > rule.width) rule = piece.rule;
    }
    return rule.width == 0 || reach >= to - kWidestDoubleRule ? std::optional(rule) : std::nullopt;
  }
};

class Edges {
 public:
  void Add(int place, Edge::Piece piece) { all_.push_back({place, {piece}}); }

  // From the first to the last place, where a table may lack rules.
  std::vector<Edge> Join(int first, int last) {
    all_.push_back({first, {}});
    all_.push_back({last, {}});
    std::ranges::stable_sort(all_, {}, &Edge::place);
    std::vector<Edge> joined;
    for (const Edge& edge : all_) {
      if (joined.empty() || !zwDocxIsNear(joined.back().place, edge.place, kWidestDoubleRule)) {
        joined.push_back(edge);
      } else {
        if (joined.back().pieces.empty()) joined.back().place = edge.place;
        std::ranges::copy(edge.pieces, std::back_inserter(joined.back().pieces));
      }
    }
    for (Edge& edge : joined)
      std::ranges::sort(edge.pieces, {}, &Edge::Piece::from);
    return joined;
  }

 private:
  std::vector<Edge> all_;
};

class TableReader {
 public:
  explicit TableReader(const zwDocxShapesGroupWriter& grid)
      : page_(*grid.layout), grid_(grid), shapes_(grid.shapes), bounds_(grid.bounds) {}

  std::shared_ptr<DocxTable> Read() {
    TakeRulesBeside();
    if (shapes_.size() > kMostShapes) return nullptr;
    // No page has room for a table of its own size.
    if (grid_.IsFullPage()) return nullptr;
    is_panel_ = IsPanel();
    ReadShapes();
    if (!FindEdges() || !FindCells() || !MayHaveSpans() || !FillCells() || !TintCells())
      return nullptr;
    return std::make_shared<DocxTable>(std::move(table_));
  }

 private:
  struct Tint {
    DocxBox box;
    COLORREF color = qvNoColor;
  };
  // The top or bottom of a cell, along which only some of the cells at the other side have a rule.
  struct OpenSide {
    DocxTableSide side = DocxTableSide::Top;
    std::size_t row = 0;
    int from = 0;
    int to = 0;
  };

  // Its frame, or the rule at one of its sides, may be a group of its own.
  void TakeRulesBeside() {
    table_.rules = page_.groups.Collect(grid_.bounds, [&](const zwDocxShapesGroupWriter& other) {
      return zwDocxHasRulesOf(other, grid_) || IsTintWithin(other);
    });
    for (const zwDocxShapesGroupWriter* const rules : table_.rules) {
      shapes_.insert(shapes_.end(), rules->shapes.begin(), rules->shapes.end());
      bounds_ = bounds_.United(rules->bounds);
    }
  }

  // Of some cells, which doesn't reach their rules.
  bool IsTintWithin(const zwDocxShapesGroupWriter& other) const {
    return &other != &grid_ && !other.table && grid_.bounds.Contains(other.bounds) &&
           std::ranges::all_of(other.shapes, [](const zwDocxShapeWriter* shape) {
             return shape->IsOpaqueBox() && !shape->IsRule() && shape->line_color == qvNoColor;
           });
  }

  // A tint or a frame around some words: a table of one cell or two.
  bool IsPanel() const {
    constexpr int least_sides = 3;  // that a rule shares with what it frames
    const DocxBox& all = bounds_;
    return std::ranges::all_of(shapes_, [&](const zwDocxShapeWriter* shape) {
      const DocxBox& box = shape->bounds;
      const auto sides = {std::pair(box.left, all.left), std::pair(box.top, all.top),
                          std::pair(box.right, all.right), std::pair(box.bottom, all.bottom)};
      return std::ranges::count_if(sides, [](const auto& side) {
               return zwDocxIsNear(side.first, side.second, kEdgeTolerance);
             }) >= least_sides;
    });
  }

  void ReadShapes() {
    for (const zwDocxShapeWriter* const shape : shapes_) {
      const DocxBox& box = shape->bounds;
      const DocxTableRule rule{GetThickness(*shape),
                               shape->IsRule() ? shape->PaintColor() : shape->line_color};
      const Edge::Piece across{box.left, box.right, rule}, down{box.top, box.bottom, rule};
      if (shape->IsRule()) {
        const bool is_level = shape->Width() >= shape->Height();
        (is_level ? horizontals_ : verticals_)
            .Add(is_level ? box.CenterY() : box.CenterX(), is_level ? across : down);
        ruled_ = ruled_.United(box);
        continue;
      }
      if (!shape->IsPlainBox() && shape->fill_style != FillStyle::None) AddTint(*shape);
      if (shape->line_color == qvNoColor) continue;
      for (const int y : {box.top, box.bottom})
        horizontals_.Add(y, across);
      for (const int x : {box.left, box.right})
        verticals_.Add(x, down);
      ruled_ = ruled_.United(box);
    }
  }

  // One that goes on down through several rows may be drawn in pieces, which part any of them.
  void AddTint(const zwDocxShapeWriter& shape) {
    const DocxBox& box = shape.bounds;
    if (shape.fill_style != FillStyle::Solid) has_pattern_ = true;
    const auto goes_on = [&](const Tint& tint) {
      return tint.color == shape.fill_color &&
             zwDocxIsNear(tint.box.left, box.left, kEdgeTolerance) &&
             zwDocxIsNear(tint.box.right, box.right, kEdgeTolerance) &&
             tint.box.Inflated(kEdgeTolerance).Meets(box);
    };
    const auto above = std::ranges::find_if(tints_, goes_on);
    if (above == tints_.end()) {
      tints_.push_back({box, shape.fill_color});
    } else {
      above->box = above->box.United(box);
    }
  }

  // In steps of a quarter of a point, so that what looks the same is the same.
  static int GetThickness(const zwDocxShapeWriter& shape) {
    constexpr int step = 5;
    int width = shape.line_color == qvNoColor ? 0 : zwDocxRoundToTwips(shape.pen.GetWidth());
    if (shape.IsRule() && width == 0) width = std::min(shape.Width(), shape.Height());
    return std::max((width + step / 2) / step, 1) * step;
  }

  bool FindEdges() {
    const std::size_t least_edges = is_panel_ ? 2 : 3;
    if (is_panel_) ruled_ = bounds_;
    if (ruled_.IsEmpty()) return false;
    rows_ = horizontals_.Join(ruled_.top, ruled_.bottom);
    if (is_panel_) AddGutter();
    columns_ = verticals_.Join(ruled_.left, ruled_.right);
    const auto is_close = [](const Edge& edge, const Edge& next) {
      return next.place - edge.place < kLeastCellSide;
    };
    if (rows_.size() < least_edges || columns_.size() < least_edges ||
        columns_.size() > kMostColumns + 1 ||
        std::ranges::adjacent_find(rows_, is_close) != rows_.end() ||
        std::ranges::adjacent_find(columns_, is_close) != columns_.end())
      return false;
    for (const Edge& edge : columns_)
      table_.column_edges.push_back(edge.place);
    table_.bounds = {columns_.front().place, rows_.front().place, columns_.back().place,
                     rows_.back().place};
    return true;
  }

  // In the middle of the white that goes down through all lines, so that both sides may grow, like
  // those of a letterhead. More columns or tints are rows of a table without rules, and the white
  // behind the labels of a list parts nothing.
  void AddGutter() {
    std::vector<zwDocxTextWriter*> words = page_.runs.Collect(ruled_);
    if (words.empty() || IsStripe()) return;
    std::ranges::sort(words, {}, [](const auto* run) { return run->bounds.left; });
    std::vector<int> gutters;
    int reach = 0;
    for (std::size_t i = 1; i < words.size(); ++i) {
      reach = std::max(reach, words[i - 1]->bounds.right);
      const int start = words[i]->bounds.left;
      const bool is_item = words[i]->paragraph && words[i]->paragraph->HasMarker();
      if (!is_item && start - reach > kWidestGap * words[i]->metrics.blank)
        gutters.push_back((reach + start) / 2);
    }
    const auto is_level = [&](const auto* run) { return run->IsSameBaseline(*words[0]); };
    if (gutters.size() == 1 && !std::ranges::all_of(words, is_level))
      verticals_.Add(gutters[0], {});
  }

  bool IsStripe() const {
    const DocxBox& box = grid_.bounds;
    const DocxBox near = DocxBox::Band(box.top - 2 * box.Height(), box.bottom + 2 * box.Height());
    return page_.groups.Any(near, [&](const auto& other) {
      return &other != &grid_ && zwDocxIsNear(other.bounds.left, box.left, kEdgeTolerance) &&
             zwDocxIsNear(other.bounds.right, box.right, kEdgeTolerance);
    });
  }

  // The rule that begins a row or column in the square below or right of it.
  std::optional<DocxTableRule> GetTop(std::size_t row, std::size_t column) const {
    return rows_[row].Find(columns_[column].place, columns_[column + 1].place);
  }
  std::optional<DocxTableRule> GetLeft(std::size_t row, std::size_t column) const {
    return columns_[column].Find(rows_[row].place, rows_[row + 1].place);
  }
  static bool IsOpen(const std::optional<DocxTableRule>& rule) { return rule && rule->width == 0; }

  bool FindCells() {
    const std::size_t row_count = rows_.size() - 1, column_count = columns_.size() - 1;
    table_.rows.resize(row_count);
    // For each column, the row down to which it is taken.
    std::vector<std::size_t> taken(column_count);
    for (std::size_t row = 0; row < row_count; ++row) {
      for (std::size_t column = 0; column < column_count;) {
        std::size_t end = column + 1, bottom = row + 1;
        while (!is_panel_ && end < column_count && IsOpen(GetLeft(row, end)))
          ++end;
        if (taken[column] <= row) {
          while (bottom < row_count && IsOpen(GetTop(bottom, column)))
            ++bottom;
          if (!AddCell(row, column, bottom, end)) return false;
          std::fill(taken.begin() + column, taken.begin() + end, bottom);
        }
        column = end;
      }
      std::ranges::sort(table_.rows[row], {}, [](const auto& cell) { return cell.box.left; });
    }
    return HaveOwners(open_sides_);
  }

  // Whether all rules along them belong to the cells at the other side.
  static bool HaveOwners(const std::vector<OpenSide>& sides) {
    return std::ranges::none_of(sides, [&](const OpenSide& side) {
      return std::ranges::any_of(sides, [&](const OpenSide& other) {
        return other.row == side.row && other.side != side.side && other.from < side.to &&
               other.to > side.from;
      });
    });
  }

  // False when a rule runs through it, or its sides aren't the same all along.
  bool AddCell(std::size_t top, std::size_t left, std::size_t bottom, std::size_t right) {
    DocxTableCell cell;
    cell.box = {columns_[left].place, rows_[top].place, columns_[right].place, rows_[bottom].place};
    cell.columns = static_cast<int>(right - left);
    const auto sides = {
        std::pair(DocxTableSide::Top, rows_[top].Find(cell.box.left, cell.box.right)),
        std::pair(DocxTableSide::Left, columns_[left].Find(cell.box.top, cell.box.bottom)),
        std::pair(DocxTableSide::Bottom, rows_[bottom].Find(cell.box.left, cell.box.right)),
        std::pair(DocxTableSide::Right, columns_[right].Find(cell.box.top, cell.box.bottom))};
    for (const auto& [side, rule] : sides) {
      const bool is_level = side == DocxTableSide::Top || side == DocxTableSide::Bottom;
      const std::size_t row = side == DocxTableSide::Top ? top : bottom;
      if (!rule && (!is_level || row == 0 || row + 1 == rows_.size())) return false;
      if (!rule) open_sides_.push_back({side, row, cell.box.left, cell.box.right});
      cell.At(side) = rule.value_or(DocxTableRule());
    }
    const bool is_first = left == 0, is_last = right + 1 == columns_.size();
    const bool has_left = cell.At(DocxTableSide::Left).width > 0;
    const bool has_right = cell.At(DocxTableSide::Right).width > 0;
    if (is_panel_) {
      if (is_first && !has_left && tints_.empty()) return false;
    } else if ((is_first && is_last && !has_left) ||  // between two tables, it belongs to neither
               (!is_first && !has_left) || (!is_last && !has_right)) {
      return false;
    }
    for (std::size_t row = top; row < bottom; ++row) {
      for (std::size_t column = left; column < right; ++column) {
        if ((row > top && !IsOpen(GetTop(row, column))) ||
            (column > left && !IsOpen(GetLeft(row, column))))
          return false;
      }
      cell.goes_on = row + 1 < bottom;
      cell.is_begun = row > top;
      if (cell.is_begun) cell.At(DocxTableSide::Top) = {};
      cell.box.top = rows_[row].place;
      table_.rows[row].push_back(cell);
    }
    return true;
  }

  // At first, `soffice` takes rows to be higher than they are. What it parts then for the end of
  // the page, it doesn't join again where cells go through several rows.
  bool MayHaveSpans() const {
    const int spare = table_.bounds.Height() / 3;
    return table_.bounds.bottom + spare < page_.PageHeight() ||
           std::ranges::none_of(table_.rows, [](const DocxTableRow& row) {
             return std::ranges::any_of(row, &DocxTableCell::goes_on);
           });
  }

  DocxTableCell* FindCell(const DocxBox& box) {
    const auto below = std::ranges::upper_bound(rows_, box.CenterY(), {}, &Edge::place);
    if (below == rows_.begin() || below == rows_.end()) return nullptr;
    for (auto row = table_.rows.begin() + (below - rows_.begin() - 1);; --row) {
      const auto cell = std::ranges::find_if(
          *row, [&](const DocxTableCell& any) { return box.CenterX() <= any.box.right; });
      if (cell == row->end()) return nullptr;
      if (cell->is_begun) continue;
      return cell->box.HoldsMostOf(box) ? &*cell : nullptr;
    }
  }

  bool PutIntoCell(zwDocxTextWriter& run) {
    DocxTableCell* const cell = FindCell(run.bounds);
    if (!cell || HasShapesInLine(run)) return false;
    if (cell->words.empty()) cell->rotation = run.rotation;
    if (cell->rotation != run.rotation) return false;
    cell->words.push_back(&run);
    return true;
  }

  bool FillCells() {
    const DocxBox inner = table_.bounds.Inflated(-2 * kEdgeTolerance);
    const auto is_other = [&](const auto& group) {
      return &group != &grid_ && std::ranges::find(table_.rules, &group) == table_.rules.end();
    };
    if (page_.groups.Any(inner, is_other)) return false;
    table_.former = page_.paragraphs.Collect(
        inner, [&](const zwDocxParagraph& text) { return table_.bounds.HoldsMostOf(text.bounds); });
    for (const zwDocxParagraph* const text : table_.former) {
      const bool has_drawn_label = text->marker && !text->marker->run;
      const bool is_slanted = text->rotation != 0 && !text->IsQuarterTurn();
      if (text->tocEntry || has_drawn_label || is_slanted || text->FirstRun().dropCapPartner)
        return false;
      if (text->marker && !PutIntoCell(*text->marker->run)) return false;
      if (!std::ranges::all_of(text->runs, [&](auto* run) { return PutIntoCell(*run); }))
        return false;
    }
    return !table_.former.empty() && std::ranges::all_of(table_.rows, [&](DocxTableRow& row) {
      return std::ranges::all_of(row, [&](DocxTableCell& cell) {
        SortWords(cell);
        return !IsOverfull(cell) && !HasColumns(cell);
      });
    });
  }

  static void SortWords(DocxTableCell& cell) {
    if (cell.rotation == 0) return zwDocxSort(cell.words, zwDocxLineOrder());
    zwDocxSort(cell.words, [&](const auto* a, const auto* b) {
      const DocxBox first = cell.GetLevel(a->bounds), second = cell.GetLevel(b->bounds);
      return zwDocxIsNear(first.top, second.top, kEdgeTolerance) ? first.left < second.left
                                                                 : first.top < second.top;
    });
  }

  // That no rule parts: what stands at the height of other words, far from all of them. Those of
  // different sizes seldom share a baseline, and the smaller blank of the two tells what is far.
  bool HasColumns(const DocxTableCell& cell) const {
    return cell.rotation == 0 && std::ranges::any_of(cell.words, [&](const auto* run) {
             const DocxBox& box = run->bounds;
             const auto is_beside = [&](const zwDocxTextWriter& other) {
               const int lower = std::min(box.Height(), other.Height());
               return other.bounds.left < box.left &&
                      2 * box.VerticalOverlap(other.bounds) > lower &&
                      cell.box.HoldsMostOf(other.bounds);
             };
             const auto is_near = [&](const zwDocxTextWriter& other) {
               const int blank = std::min(run->metrics.blank, other.metrics.blank);
               return is_beside(other) && box.left - other.bounds.right <= kWidestGap * blank;
             };
             const DocxBox before{cell.box.left, box.top, box.left, box.bottom};
             return page_.runs.Any(before, is_beside) && !page_.runs.Any(before, is_near);
           });
  }

  // Readers may cut off what runs on into the next cell.
  static bool IsOverfull(const DocxTableCell& cell) {
    DocxBox text;
    for (const zwDocxTextWriter* const run : cell.words)
      text = text.United(run->bounds);
    return cell.GetLevel(text).Width() > cell.GetLevel(cell.box).Width() + kEdgeTolerance;
  }

  // Other marks only say that rules stand between the words.
  static bool HasShapesInLine(const zwDocxTextWriter& run) {
    const DocxWrapType type = run.GetWrapType();
    return type >= DocxWrapType::Inline && type < DocxWrapType::SeparatingRule;
  }

  bool TintCells() {
    if (has_pattern_) return false;
    for (const Tint& tint : tints_) {
      for (DocxTableRow& row : table_.rows) {
        for (DocxTableCell& cell : row) {
          if (!tint.box.Overlaps(cell.box.Inflated(-2 * kEdgeTolerance))) continue;
          if (!tint.box.Inflated(2 * kEdgeTolerance).Contains(cell.box)) return false;
          cell.fill = tint.color;
        }
      }
    }
    return true;
  }

  const zwDocxPageLayout& page_;
  const zwDocxShapesGroupWriter& grid_;
  std::vector<zwDocxShapeWriter*> shapes_;
  DocxBox bounds_;
  bool is_panel_ = false;
  Edges horizontals_, verticals_;
  DocxBox ruled_;
  std::vector<Edge> rows_, columns_;  // where they begin, and where the last one ends
  std::vector<Tint> tints_;
  bool has_pattern_ = false;
  std::vector<OpenSide> open_sides_;
  DocxTable table_;
};

}  // namespace

bool zwDocxHasRulesOf(const zwDocxShapesGroupWriter& other, const zwDocxShapesGroupWriter& grid) {
  const DocxBox& box = grid.bounds;
  const bool spans_it =
      10 * other.Width() >= 9 * box.Width() || 10 * other.Height() >= 9 * box.Height();
  return &other != &grid && spans_it && box.Inflated(kEdgeTolerance).Contains(other.bounds) &&
         !other.table && zwDocxIsRuling(other);
}

std::shared_ptr<DocxTable> zwDocxReadTable(const zwDocxShapesGroupWriter& grid) {
  return TableReader(grid).Read();
}
