/*
 * Builds a tree of blocks from a flat sequence of calls. Text, pictures and shapes gather in the
 * open paragraph until its end moves it into the story of the table at its level; going to a level
 * closes deeper tables and opens missing ones. Ended cells wait as stories until the end of their
 * row shapes them by the definition that holds then, and a closed table goes into the story around
 * it. Taking the story closes the tables, but leaves an open paragraph behind, so that must be
 * ended before.
 */
#include "export/flow/rtf_import/reading/story_builder.h"

namespace rtf_import {

namespace {

constexpr std::size_t kDeepestTable = 4;
constexpr std::int32_t kUsualCellWidth = 1440;

// Cells beyond the definition are like the last one in it.
Row MakeRow(const RowDefinition& definition, std::vector<Story> stories) {
  constexpr std::size_t most_cells = 256;
  Row row{definition.format, {}};
  for (std::size_t index = 0; index < stories.size(); ++index) {
    CellFormat format;
    if (!definition.cells.empty())
      format = definition.cells[std::min(index, definition.cells.size() - 1)];
    if (format.width <= 0) format.width = kUsualCellWidth;
    // The first story begins a cell even when it is marked as merged, so there is one to widen.
    // Three stories of width 1440, the second merged with its left, give cells of 2880 and 1440.
    if (index == 0 || (format.merge != CellFormat::Merge::WithLeft && index < most_cells)) {
      row.cells.push_back({format, std::move(stories[index])});
      continue;
    }
    Cell& wider = row.cells.back();
    wider.format.width = std::min(wider.format.width + format.width, Number::longest);
    // The wider cell now ends where this one did, so it takes over the right border and no other.
    wider.format.borders.sides |= format.borders.sides & Borders::Right;
    for (Block& block : stories[index]) {
      const auto* const paragraph = std::get_if<Paragraph>(&block);
      if (!paragraph || !paragraph->runs.empty()) wider.story.push_back(std::move(block));
    }
  }
  return row;
}

// Pairs cells by their left edges, summed from the widths. Below cells of 1000 and 2000, one that
// begins at 1000 meets the second; below a single cell of 3000 it meets none, and the borders
// stay.
void RemoveBordersInsideOfMerges(Row& above, Row& row) {
  auto over = above.cells.begin();
  std::int32_t over_x = 0, x = 0;
  for (Cell& cell : row.cells) {
    for (; over != above.cells.end() && over_x < x; ++over)
      over_x += over->format.width;
    if (cell.format.merge == CellFormat::Merge::WithAbove && over != above.cells.end()) {
      over->format.borders.sides &= ~Borders::Bottom;
      cell.format.borders.sides &= ~Borders::Top;
    }
    x += cell.format.width;
  }
}

// One that only keeps its distance from the paragraph before it flows, and can go on to other
// pages.
bool LiesOnPage(const Frame& frame) {
  return frame.is_placed && frame.down.from != Anchor::From::Paragraph && frame.down.offset > 1;
}

}  // namespace

void StoryBuilder::AddText(std::u16string_view text, const CharacterFormat& format) {
  if (text.empty()) return;
  std::vector<Run>& runs = paragraph_.runs;
  // A picture has a run to itself, so text behind it begins a new one even in the same format.
  if (runs.empty() || runs.back().picture || runs.back().format != format)
    runs.push_back({{}, format});
  runs.back().text += text;
}

void StoryBuilder::AddPicture(std::shared_ptr<const Picture> picture,
                              const CharacterFormat& format) {
  paragraph_.runs.push_back({{}, format, std::move(picture)});
}

void StoryBuilder::EndParagraph(const ParagraphFormat& format, const CharacterFormat& mark,
                                std::size_t level) {
  Paragraph paragraph = std::exchange(paragraph_, {});
  paragraph.format = format;
  paragraph.mark = mark;
  Story& story = GoToLevel(level);
  if (level > 0 || !format.frame.is_placed) return void(story.emplace_back(std::move(paragraph)));
  // Its shapes follow it, and don't move with the frame.
  std::vector<std::shared_ptr<Shape>> shapes = std::exchange(paragraph.shapes, {});
  AddToFrame(story, format.frame, std::move(paragraph));
  // AddToFrame leaves the anchor last in the story. Its first shape is the box of the frame, so
  // these go behind it.
  auto& anchored = std::get<Paragraph>(story.back()).shapes;
  anchored.insert(anchored.end(), shapes.begin(), shapes.end());
}

// A frame is a box of text, anchored in a paragraph without height that has the frame as its own.
void StoryBuilder::AddToFrame(Story& story, const Frame& frame, Block block) {
  Paragraph* anchor = story.empty() ? nullptr : std::get_if<Paragraph>(&story.back());
  // Successive blocks with an equal frame share one box.
  if (!anchor || anchor->format.frame != frame || anchor->shapes.empty()) {
    anchor = &std::get<Paragraph>(story.emplace_back(Paragraph()));
    anchor->format.frame = frame;
    anchor->shapes.push_back(std::make_shared<Shape>());
    anchor->shapes[0]->frame = frame;
  }
  anchor->shapes[0]->story.push_back(std::move(block));
}

void StoryBuilder::AddBreak(Break kind) {
  if (!IsInsideOfRow()) GoToLevel(0).emplace_back(kind);
}

// ---- Tables ----

Story& StoryBuilder::GoToLevel(std::size_t level) {
  // Afterwards as many tables are open as the level says, but at most four: level 6 leads to the
  // story in the fourth.
  while (tables_.size() > level)
    CloseTable();
  tables_.resize(std::min(level, kDeepestTable));
  return GetInnermost();
}

// Deeper tables leave their paragraphs in the cell around them.
void StoryBuilder::EndCell(std::size_t level) {
  if (level > kDeepestTable) return;
  // The level must be at least 1, or there is no table to take the cell.
  Story story = std::exchange(GoToLevel(level), {});
  tables_.back().cells.push_back(std::move(story));
}

void StoryBuilder::EndRow(std::size_t level) {
  if (level > tables_.size()) return;
  GoToLevel(level);
  OpenTable& table = tables_.back();
  if (table.cells.empty()) return;
  // The outermost table has a definition of its own; all nested ones share the other.
  Row row = MakeRow(GetDefinition(level > 1), std::exchange(table.cells, {}));
  if (!table.rows.empty()) RemoveBordersInsideOfMerges(table.rows.back(), row);
  table.rows.push_back(std::move(row));
}

void StoryBuilder::CloseTable() {
  // Finishes a row whose cells have ended while the row hasn't; without such cells it does
  // nothing.
  EndRow(tables_.size());
  OpenTable closed = std::move(tables_.back());
  tables_.pop_back();
  Story& story = GetInnermost();
  for (auto first = closed.rows.begin(); first != closed.rows.end();) {
    // A copy, since the row it comes from is moved away while this is still needed.
    const RowFormat format = first->format;
    const auto end = std::find_if(first, closed.rows.end(), [&format](const Row& row) {
      return row.format.left != format.left || row.format.frame != format.frame;
    });
    auto table = std::make_shared<Table>();
    table->rows.assign(std::make_move_iterator(first), std::make_move_iterator(end));
    first = end;
    if (tables_.empty() && LiesOnPage(format.frame)) {
      // The box has the place now, so the rows must not carry it as well.
      for (Row& row : table->rows)
        row.format.frame = {};
      AddToFrame(story, format.frame, std::move(table));
    } else {
      story.emplace_back(std::move(table));
    }
  }
  // Paragraphs that no cell has taken.
  std::ranges::move(closed.story, std::back_inserter(story));
}

Story StoryBuilder::Take() {
  return std::exchange(GoToLevel(0), {});
}

}  // namespace rtf_import
