// A table, row by row. A row that doesn't fit goes to the next area; one that no page has room for
// goes on there by the lines of its cells.
//
// Either all cells show their texts by themselves, or all have theirs laid over them as objects:
// a mixture would be read out of order.
#include <algorithm>

#include "export/flow/layout/table_layout.h"
#include "export/flow/rtf_import/setting/cell_text.h"
#include "export/flow/rtf_import/setting/flow.h"

namespace rtf_import {

namespace {

constexpr std::int32_t kNarrowestCell = 20;
constexpr std::int32_t kLeastRoomForPart = 600;  // of a row

qvReportCell::Borders ToCellBorders(const Borders& borders) {
  using Sides = qvDC::Cell::Sides;
  const auto bit = [&](Borders::Side side, Sides as) { return borders.sides & side ? as : 0; };
  return {.horizontal = bit(Borders::Top, Sides::Top) | bit(Borders::Bottom, Sides::Bottom),
          .vertical = bit(Borders::Left, Sides::Left) | bit(Borders::Right, Sides::Right),
          .width = borders.width / 10,
          .color = borders.color};
}

// Each call to Pour makes one layout table with the rows, or parts of rows, that the area has room
// for. next_ is the row being set, and flows_ holds its cells only while it is unfinished; empty
// flows_ mean that the next row begins afresh. Width and scale are fixed in the first area and
// kept for all later ones.
class TableFlow final : public Flow {
 public:
  TableFlow(Setting& setting, const Table& table) : setting_(setting), rows_(table.rows) {}

  Poured Pour(Area& area) override {
    // Prepare leaves at least 1, so 0 marks a table that isn't prepared yet.
    if (width_ == 0) Prepare(area);
    const std::int32_t left = FindLeft(area);
    if (area.obstacles) GoBelowObstacles(area, left);
    auto table = std::make_unique<TableLayout>(qvPoint{left, area.y});
    while (next_ < rows_.size() && PourRow(area, left, *table))
      ++next_;
    area.right_reached = std::max(area.right_reached, left + width_);
    // A table without rows would leave an empty element where nothing fitted.
    if (!table->GetRows().empty()) area.layout.AppendFlowElement(qvLayoutElement(std::move(table)));
    return next_ < rows_.size() ? Poured::AreaIsFull : Poured::All;
  }

 private:
  // One for each cell; null once it is poured.
  using CellFlows = std::vector<std::unique_ptr<StoryFlow>>;

  // ---- Across ----

  // One that is wider than the paper, or than the cell around it, is squeezed.
  void Prepare(const Area& area) {
    // Starts at 1 because the scale divides by it.
    std::int32_t widest = 1;
    for (const Row& row : rows_) {
      std::int32_t width = 0;
      for (const Cell& cell : row.cells)
        width += std::min(cell.format.width, setting_.paper.right);
      widest = std::max(widest, width);
    }
    const std::int32_t room = area.right - area.left;
    // On a page the table may be as wide as the paper, within a cell as wide as the room and the
    // padding at both sides. With a room of 4000 and a padding of 100, a table 5000 wide exceeds
    // 4200, so it gets 4000 and a scale of 0.8, and a cell of 2500 becomes 2000.
    const std::int32_t most =
        area.obstacles ? setting_.paper.right : room + 2 * GetPadding(rows_[0], room);
    width_ = std::max(widest <= most ? widest : room, 1);
    scale_ = static_cast<double>(width_) / widest;
    MakeTexts();
  }

  std::int32_t GetWidth(const Cell& cell) const {
    const std::int32_t own = std::min(cell.format.width, setting_.paper.right);
    return std::max(static_cast<std::int32_t>(own * scale_), kNarrowestCell);
  }
  static std::int32_t GetPadding(const Row& row, std::int32_t width) {
    // No more than an eighth at each side, so three quarters of a cell stay for its content.
    return std::min(std::max(row.format.padding, kNarrowestCell), width / 8);
  }

  std::int32_t FindLeft(const Area& area) const {
    const RowFormat& format = rows_[0].format;
    const Anchor& place = format.frame.across;
    std::int32_t left =
        (place.from == Anchor::From::Page ? 0 : area.left) + format.left + place.offset;
    // An alignment replaces the indent and offset worked out before. The first row speaks for the
    // whole table.
    if (format.alignment == Alignment::Center || place.align == Anchor::Align::Center)
      left = (area.left + area.right - width_) / 2;
    if (format.alignment == Alignment::Right || place.align == Anchor::Align::End)
      left = area.right - width_;
    return std::max(std::min(left, setting_.paper.right - width_), 0);
  }

  void GoBelowObstacles(Area& area, std::int32_t left) const {
    for (const qvRect& obstacle : *area.obstacles) {
      // A table doesn't go beside an obstacle as lines do. It is enough that one touches the first
      // 600 below the start.
      if (!obstacle.Intersected({left, area.y, left + width_, area.y + kLeastRoomForPart})
               .IsEmpty())
        area.AdvanceTo(obstacle.bottom);
    }
  }

  void MakeTexts() {
    for (const Row& row : rows_) {
      std::vector<CellText>& texts = texts_.emplace_back();
      for (const Cell& cell : row.cells) {
        std::optional<CellText> text =
            MakeCellText(setting_, cell, GetWidth(cell), row.format.padding);
        // A single cell that can't show its own text empties the list, and with that every cell is
        // poured as objects.
        if (!text) return texts_.clear();
        texts.push_back(std::move(*text));
      }
    }
  }

  // ---- Down ----

  // False when the area is full.
  bool PourRow(Area& area, std::int32_t left, TableLayout& table) {
    const bool is_start = flows_.empty();
    if (is_start) flows_ = StartCells();
    TableLayout::Row row = SetRow(flows_, area, left, is_start);
    // Poured cells alone aren't enough, as the row's least height may still reach below the area.
    const bool is_whole = AreAllPoured(flows_) && area.y + row.height <= area.bottom;
    // The row is left to the next area unless it is already under way, has to be taken here, or
    // wouldn't fit on a whole page either. Its flows are dropped, so it begins from its first line
    // there.
    if (!is_whole && is_start && !area.takes_any && !BeginsHere(area, left, row)) {
      flows_.clear();
      return false;
    }
    row.height = std::min(row.height, area.bottom - area.y);
    area.AdvanceTo(area.y + row.height);
    table.AddRow(std::move(row));
    // next_ stays at this row and flows_ keep their places, so the next area goes on with the
    // remaining lines.
    if (!AreAllPoured(flows_)) return false;
    flows_.clear();
    return true;
  }

  // Whether it is too high for the next page as well.
  bool BeginsHere(const Area& area, std::int32_t left, const TableLayout::Row& part) {
    const std::int32_t room = area.bottom - area.y;
    if (room < kLeastRoomForPart || part.height > room) return false;
    // Tried with flows of its own over the height of a full body, so those of the real row keep
    // their places. If cells are still unfinished then, waiting for a new page would gain nothing.
    CellFlows flows = StartCells();
    SetRow(flows, {.layout = area.layout, .y = setting_.body.top, .bottom = setting_.body.bottom},
           left, true);
    return !AreAllPoured(flows);
  }

  static bool AreAllPoured(const CellFlows& flows) {
    return std::ranges::all_of(flows, [](const auto& flow) { return !flow; });
  }

  bool ShowsOwnText(std::size_t cell) const {
    // A cell whose own text is empty is still poured as a story.
    return !texts_.empty() && !texts_[next_][cell].text.IsEmpty();
  }

  CellFlows StartCells() const {
    CellFlows flows;
    // The number of flows so far is the index of the cell being added.
    for (const Cell& cell : rows_[next_].cells)
      flows.push_back(
          ShowsOwnText(flows.size()) ? nullptr : std::make_unique<StoryFlow>(setting_, cell.story));
    return flows;
  }

  // As much of it as the area has room for.
  TableLayout::Row SetRow(CellFlows& flows, const Area& area, std::int32_t left, bool is_start) {
    const Row& source = rows_[next_];
    // The least height holds for the first part only, and is cut to the body so that it can't keep
    // the row off every page.
    TableLayout::Row row{
        is_start ? std::min(source.format.least_height, setting_.body.Height()) : 0, {}};
    std::vector<std::int32_t> heights;
    for (std::size_t index = 0; index < flows.size(); ++index) {
      setting_.CountObject();
      const Cell& cell = source.cells[index];
      cellDescriptor& made = row.cells.emplace_back(cellDescriptor{
          GetWidth(cell), ToCellBorders(cell.format.borders), cell.format.background});
      heights.push_back(flows[index] ? PourCell(flows[index], area, left, made) : 0);
      // Only in the first part, or a row that goes on would show the same text again.
      if (is_start && ShowsOwnText(index)) {
        const CellText& own = texts_[next_][index];
        made.text = own.text;
        made.style = own.style;
        heights.back() = own.height;
      }
      row.height = std::max(row.height, heights.back());
      left += made.width;
    }
    // Cells are shifted in a second pass, because the row's height is known only when all of them
    // are poured.
    const std::int32_t shown = std::min(row.height, area.bottom - area.y);
    for (std::size_t index = 0; index < flows.size(); ++index) {
      // Counts the halves of the free space to go above the content: with 1000 shown and 400
      // filled, 1 moves it down by 300 and 2 by 600.
      const int halves = source.cells[index].format.vertical_alignment - 1;
      if (halves > 0 && row.cells[index].content)
        row.cells[index].content->Offset(0, std::max(shown - heights[index], 0) * halves / 2);
    }
    return row;
  }

  // Answers the height that it takes.
  std::int32_t PourCell(std::unique_ptr<StoryFlow>& flow, const Area& area, std::int32_t left,
                        cellDescriptor& cell) const {
    const std::int32_t padding = GetPadding(rows_[next_], cell.width);
    const qvRect rect{left + padding, area.y, left + cell.width - padding, area.bottom};
    cell.content = std::make_unique<qvLayoutManager>(rect);
    // Without obstacles, so paragraphs in the cell neither start pages nor avoid what floats on
    // the page.
    Area inside{*cell.content, rect.left, rect.right, rect.top, rect.bottom, area.takes_any};
    // A flow that is left tells PourRow that the row is unfinished.
    if (flow->Pour(inside) == Poured::All) flow.reset();
    return inside.y - area.y;
  }

  Setting& setting_;
  const std::vector<Row>& rows_;
  std::int32_t width_ = 0;
  double scale_ = 1;
  std::vector<std::vector<CellText>> texts_;  // none when the cells don't show theirs
  std::size_t next_ = 0;
  CellFlows flows_;  // of a row that goes on in the next area
};

}  // namespace

std::unique_ptr<Flow> MakeTableFlow(Setting& setting, const Table& table) {
  return std::make_unique<TableFlow>(setting, table);
}

}  // namespace rtf_import
