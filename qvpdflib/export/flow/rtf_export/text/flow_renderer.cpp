/*
 * Wraps the text blocks and tables of a page in layout objects, and walks the finished layout to
 * hand them on in reading order. Each wrapper holds only a pointer, so the page text must neither
 * move nor change while a layout made from it is in use. One way to a layout leaves the analysis
 * to the layout manager; the other finds bands first and builds sections, columns and rows from
 * them. In the walk, what flows in a proper column is written at once. The rest is queued by its
 * top until something lower, or the end of the section, brings it out.
 */
#include "export/flow/rtf_export/text/flow_renderer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <span>

#include "export/flow/rtf_export/text/page_bands.h"
#include "platform/rounding.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

namespace {

// Stands in the layout for what was drawn.
class FlowText : public qvText {
 public:
  explicit FlowText(const qvTextBlock& text) : block(&text) { SetBoundRect(text.box); }
  explicit FlowText(const qvDrawnTable& cells) : table(&cells) { SetBoundRect(cells.box); }

  qvTextLayout GetTextLayout() const override { return {}; }

  // Exactly one of the two is set, by the constructor that was used; the walk tells tables from
  // text by it.
  const qvTextBlock* block = nullptr;
  const qvDrawnTable* table = nullptr;
};

// The cast is not checked: the walk may only be given layouts whose objects were all made here.
const FlowText& AsFlowText(const qvPDFObject& object) {
  return static_cast<const FlowText&>(object);
}

// With the corner of all its lines at the origin.
qvPageText LevelledPage(std::vector<qvDrawnLine>& lines) {
  qvRectF bounds;
  for (qvDrawnLine& line : lines) {
    // The rounded angle is the one the lines were grouped by, so lines at 89.8 and 90.1 degrees
    // are both turned by 90. Setting the angle to zero comes before GetBounds, which then measures
    // the level line.
    line.origin = qvMatrix::Rotation(std::round(std::exchange(line.angle, 0))).Apply(line.origin);
    bounds = bounds.United(line.GetBounds());
  }
  qvPageText page;
  for (qvDrawnLine& line : lines) {
    // This needs a second pass, as the corner is known only when all lines are measured. With
    // bounds from (50, 30), an origin at (70, 45) becomes (20, 15).
    line.origin = {line.origin.x - bounds.left, line.origin.y - bounds.top};
    page.blocks.push_back(qvTextBlock::OfLine(std::move(line)));
  }
  return page;
}

}  // namespace

std::vector<qvPageText> qvTakeTurnedText(qvPageText& text) {
  std::map<std::int32_t, std::vector<qvDrawnLine>> by_angle;
  // The predicate collects as well: it copies a turned line into its group before the block is
  // erased. The test uses the exact angle and the group the rounded one, so a line at 0.3 degrees
  // is taken out too, under 0.
  std::erase_if(text.blocks, [&](const qvTextBlock& block) {
    const qvDrawnLine* const line = block.AsLine();
    if (line && line->angle != 0) by_angle[qvRounded(line->angle)].push_back(*line);
    return line && line->angle != 0;
  });
  std::vector<qvPageText> pages;
  for (auto& [angle, lines] : by_angle)
    pages.push_back(LevelledPage(lines));
  // Pages with equally many lines stay in the order of their angles, which the map gives.
  std::ranges::stable_sort(pages, std::greater(), [](auto& page) { return page.blocks.size(); });
  return pages;
}

qvLayoutManager qvMakeFlowLayout(const qvPageText& text, const qvRect& page,
                                 qvLineOverlap overlap) {
  qvLayoutManager layout(page, {}, overlap);
  std::vector<const qvTextBlock*> lines;
  for (const qvDrawnTable& table : text.tables)
    layout.AddElement(qvMakeRef<FlowText>(table));
  for (const qvTextBlock& block : text.blocks)
    block.AsLine() ? lines.push_back(&block) : layout.AddElement(qvMakeRef<FlowText>(block));
  // The analysis is greedy, and pages draw their lines in any order.
  const auto baseline_of = [](const qvTextBlock* block) {
    // Boxes of level lines reach a fifth of their height below the baseline: for one from 100 to
    // 120 this gives 116.
    return block->box.bottom - block->box.Height() / 5;
  };
  std::ranges::stable_sort(lines, {}, baseline_of);
  for (const qvTextBlock* const line : lines)
    layout.AddLine(qvMakeRef<FlowText>(*line), baseline_of(line));
  layout.Process();
  return layout;
}

// ---- The order of reading ----

namespace {

// The numbers in a band index both texts_ and items_, so the two have to grow together. Make moves
// the layout out and can be called only once.
class ReadingLayout {
 public:
  ReadingLayout(const qvPageText& text, const qvRect& page, bool has_floating)
      : page_(page), has_floating_(has_floating), layout_(page) {
    for (const qvDrawnTable& table : text.tables)
      Add(qvMakeRef<FlowText>(table), {table.box, true});
    for (const qvTextBlock& block : text.blocks)
      Add(qvMakeRef<FlowText>(block), {block.box, block.is_paragraph});
  }

  qvLayoutManager Make() {
    for (const qvPageBand& band : qvFindBands(items_)) {
      layout_.StartFlowSection(page_);
      std::int32_t left = page_.left;
      for (const qvPageBand::Column& column : band.columns) {
        const bool is_last = &column == &band.columns.back();
        // Neighbours meet halfway across the gap: a column that ends at 300 before one that begins
        // at 340 gets its edge at 320. The last one goes to the edge of the page. Where columns
        // overlap, left + 1 keeps the width above zero.
        const std::int32_t right =
            is_last ? page_.right : std::max((column.right + (&column)[1].left) / 2, left + 1);
        layout_.StartFlowColumn(left, right);
        AppendColumn(column, {left, right});
        left = right;
      }
    }
    return std::move(layout_);
  }

 private:
  void Add(qvRef<FlowText> text, const qvBandItem& item) {
    texts_.push_back(std::move(text));
    items_.push_back(item);
  }

  // Where nothing can float, lines at slightly different heights have to share a row.
  bool StandBeside(const qvRect& a, const qvRect& b) const {
    const std::int32_t shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    const std::int32_t height = std::min(a.Height(), b.Height());
    const std::int32_t apart = std::abs((a.bottom - a.Height() / 5) - (b.bottom - b.Height() / 5));
    // With floating, the baselines may differ by less than a quarter of the lower height; without
    // it, sharing more than a sixth of that height is enough. Boxes from 100 to 120 and from 110
    // to 130 are 10 apart and share 10: they are one row only without floating.
    return (has_floating_ ? 4 * apart < height : 6 * shared > height) &&
           (a.left >= b.right || a.right <= b.left);
  }

  struct Span {
    std::int32_t left, right;
  };

  // Readers hide the words that a paragraph has beyond its column.
  bool ReachesOut(const qvRect& box, const Span& column) const {
    // Only edges inside the page count. In a column that begins at 3000, a box from 2700 reaches
    // out and one from 2850 does not.
    constexpr std::int32_t slack = 200;
    return (column.left > page_.left && box.left < column.left - slack) ||
           (column.right < page_.right && box.right > column.right + slack);
  }

  void AppendColumn(const qvPageBand::Column& column, const Span& span) {
    // Each column starts anew; otherwise the depth of the column before would make the top of this
    // one float.
    reached_ = page_.top;
    std::vector<std::size_t> row;
    for (const std::size_t index : column.items) {
      const auto& [box, is_block] = items_[index];
      if (has_floating_ && texts_[index]->block && ReachesOut(box, span)) {
        layout_.AddFloatingElement(qvLayoutElement(texts_[index]));
        continue;
      }
      const auto stands_beside = [&, &box = box](std::size_t other) {
        return StandBeside(box, items_[other].box);
      };
      // A row may grow very long, and comparing each line with all of it would take quadratic
      // time.
      constexpr std::size_t most_looks = 64;
      const auto last = std::span(row).last(std::min(row.size(), most_looks));
      // A block ends the row before it, and so does a line that overlaps one of those looked at or
      // stands at another height. An empty row passes the test, so the first line simply opens it.
      if (is_block || !std::ranges::all_of(last, stands_beside)) AppendRow(row);
      if (is_block)
        Append(qvLayoutElement(texts_[index]), box);
      else
        row.push_back(index);
    }
    AppendRow(row);
  }

  // What reaches into the text above has to lie over it: an initial, the number of a margin, a note
  // beside the rows of a form.
  bool Floats(const qvRect& box) const {
    // More than three tenths of the height must lie in the text above. With 1000 reached, a box of
    // height 100 floats from a top of 950, but not from 980. Tall boxes count as 240 high, so they
    // float once they reach in by more than 72.
    return has_floating_ && 10 * (reached_ - box.top) > 3 * std::min(box.Height(), 240);
  }

  void Append(qvLayoutElement element, const qvRect& box) {
    // What floats leaves reached_ alone, so it does not push the text after it into floating as
    // well.
    if (Floats(box)) return layout_.AddFloatingElement(std::move(element));
    layout_.AppendFlowElement(std::move(element));
    reached_ = std::max(reached_, box.bottom);
  }

  void AppendRow(std::vector<std::size_t>& row) {
    if (row.empty()) return;
    std::ranges::sort(row, {}, [&](std::size_t index) { return items_[index].box.left; });
    qvRect box;
    for (const std::size_t index : row)
      box = box.United(items_[index].box);
    auto line = std::make_unique<LineLayout>(box.top, box.Height());
    for (const std::size_t index : row) {
      // The test is on the box of the whole row, and reached_ does not change in this loop: either
      // all pieces float, each on its own, or none does. An empty line below therefore means that
      // all have floated, and otherwise Append lets the row flow.
      if (Floats(box))
        layout_.AddFloatingElement(qvLayoutElement(texts_[index]));
      else
        line->AppendObject(texts_[index]);
    }
    if (!line->GetPieces().empty()) Append(qvLayoutElement(std::move(line)), box);
    row.clear();
  }

  qvRect page_;
  bool has_floating_;
  qvLayoutManager layout_;
  std::vector<qvRef<FlowText>> texts_;
  std::vector<qvBandItem> items_;  // of each text
  std::int32_t reached_ = 0;       // by what flows in the present column
};

}  // namespace

qvLayoutManager qvMakeReadingLayout(const qvPageText& text, const qvRect& page, bool has_floating) {
  return ReadingLayout(text, page, has_floating).Make();
}

// ---- The walk ----

bool qvFlowRenderer::HasColumns() const {
  const std::vector<ColumnLayout>& columns = GetSection()->GetColumns();
  const auto reaches_over = [](const ColumnLayout& column, const ColumnLayout& next) {
    return next.GetLeft() < column.GetRight();
  };
  // Edges that merely touch, as those of the reading layout do, are no overlap.
  return columns.size() > 1 && std::ranges::adjacent_find(columns, reaches_over) == columns.end();
}

void qvFlowRenderer::EndLine(const LineLayout& line) {
  if (FlowsInColumn()) {
    WriteWaiting(line.GetTop());
    return WriteLines({&line});
  }
  // In columns that overlap, lines wait so that they can be merged by height over the whole
  // section.
  if (GetColumn()) return Wait(line.GetTop(), nullptr, &line);
  const auto floats = [&](const LineLayout::Piece& piece) {
    return WriteFloatingBlock(*AsFlowText(*piece.object).block);
  };
  // Each piece has to be offered, so the pieces are counted: any_of would stop at the first one
  // taken. The line waits only if none was.
  if (std::ranges::count_if(line.GetPieces(), floats) == 0) Wait(line.GetTop(), nullptr, &line);
}

// Side by side, from the left.
void qvFlowRenderer::WriteLines(const std::vector<const LineLayout*>& lines) {
  std::vector<Piece> pieces;
  qvRect box;
  for (const LineLayout* const line : lines) {
    const std::size_t first = pieces.size();
    for (const LineLayout::Piece& piece : line->GetPieces()) {
      // The first piece of a line never continues the one before it, since lines side by side are
      // apart. Later ones do unless a tab precedes them.
      pieces.push_back({AsFlowText(*piece.object).block, pieces.size() > first && !piece.has_tab});
      box = box.United(piece.rect);
    }
  }
  if (!pieces.empty()) WriteRow(pieces, box);
}

void qvFlowRenderer::WriteParagraph(qvText& text) {
  const qvTextBlock* const block = AsFlowText(text).block;
  if (FlowsInColumn()) {
    WriteWaiting(text.GetIntegerRect().top);
    WriteElement(text);
  } else if (GetColumn() || !block || !WriteFloatingBlock(*block)) {
    Wait(text.GetIntegerRect().top, &text, nullptr);
  }
}

void qvFlowRenderer::Wait(std::int32_t top, const qvText* text, const LineLayout* line) {
  // Only pointers are kept, so the layout must live until the queue is written. Sorting is put off
  // until then, once for many entries.
  waiting_.push_back({top, text, line});
  is_waiting_sorted_ = false;
}

void qvFlowRenderer::EndSection(const SectionLayout&) {
  // An override has to call this, or what still waits would stay in the queue.
  WriteWaiting(std::numeric_limits<std::int32_t>::max());
}

void qvFlowRenderer::WriteElement(const qvText& text) {
  const FlowText& element = AsFlowText(text);
  if (element.table) return WriteDrawnTable(*element.table);
  if (element.block->is_paragraph) return WriteBlock(*element.block);
  // A single line that became an element of its own is written as a row of one piece.
  WriteRow({{element.block, false}}, element.block->box);
}

// With those that wait and stand beside it at nearly the same height.
std::vector<const LineLayout*> qvFlowRenderer::TakeRow(const LineLayout& first) {
  // The queue has to be sorted, with the first line already taken from it. Only its front is
  // tried, so the first entry that does not fit ends the row.
  std::vector<const LineLayout*> row{&first};
  const auto stands_beside = [&](const Waiting& next) {
    if (!next.line || next.line->GetPieces().empty()) return false;
    const qvRect box = next.line->GetRect();
    return std::ranges::all_of(row, [&](const LineLayout* line) {
      const qvRect other = line->GetRect();
      const std::int32_t shared = std::min(box.bottom, other.bottom) - std::max(box.top, other.top);
      // They must share more than half of the lower height with every line taken so far: 100 to
      // 120 and 108 to 128 share 12 of 20 and pass.
      return 2 * shared > std::min(box.Height(), other.Height()) &&
             (box.left >= other.right || box.right <= other.left);
    });
  };
  constexpr std::size_t most = 32;
  while (row.size() < most && !waiting_.empty() && stands_beside(waiting_.front())) {
    row.push_back(waiting_.front().line);
    waiting_.pop_front();
  }
  std::ranges::sort(row, {}, [](const LineLayout* line) { return line->GetRect().left; });
  return row;
}

void qvFlowRenderer::WriteWaiting(std::int32_t above) {
  if (!std::exchange(is_waiting_sorted_, true))
    std::ranges::stable_sort(waiting_, {}, &Waiting::top);
  // What begins at the very height of the caller's text stays behind it.
  while (!waiting_.empty() && waiting_.front().top < above) {
    // A copy, because the entry is popped here and TakeRow may pop more.
    const Waiting next = waiting_.front();
    waiting_.pop_front();
    next.text ? WriteElement(*next.text) : WriteLines(TakeRow(*next.line));
  }
}
