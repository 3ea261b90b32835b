/*
 * Collects the text drawn on a page as single lines, paragraphs and tables in the measure of the
 * paper. WriteLine puts a line into the open cell, else into the open paragraph, else into a block
 * of its own; hence the calls that open or close these flush first. StartPage sets the paper,
 * against which covered text is judged later. TakePageText cleans up what was collected, hands it
 * over and leaves the collection empty.
 */
#include "export/flow/rtf_export/text/page_text_dc.h"

#include <algorithm>
#include <cmath>

#include "export/flow/rtf_export/text/line_joining.h"
#include "platform/page_work.h"
#include "platform/rounding.h"
#include "report/content/targets/repeated_text.h"

namespace {

// Far beyond any paper, and small enough to be summed.
constexpr std::int32_t kFarthestText = 10'000'000;

qvRect BoundedTextBox(const qvRectF& box) {
  const auto bounded = [](float edge) {
    return std::clamp(qvRounded(edge), -kFarthestText, kFarthestText);
  };
  return {bounded(box.left), bounded(box.top), bounded(box.right), bounded(box.bottom)};
}

qvRect BoxOfDrawnLine(const qvDrawnLine& line) {
  const float em = line.GetMainRun().style.size;
  // The box reaches 0.8 em above the baseline and 0.2 em below. A level line of size 200 and width
  // 500 at (1000, 3000) gets 1000 to 1500 across and 2840 to 3040 down. The least width of 1 keeps
  // a line without extent from having an empty box.
  return BoundedTextBox(qvMatrix::Rotation(-line.angle)
                            .Then(qvMatrix::Translation(line.origin.x, line.origin.y))
                            .BoundsOf({0, -0.8f * em, std::max(line.GetWidth(), 1.0f), 0.2f * em}));
}

// From its first text to its last, and as wide as the box in which it was laid out.
bool FitBoxToRows(qvTextBlock& block) {
  const auto is_empty = [](const qvTextBlock::Row& row) { return row.pieces.empty(); };
  // Empty rows go only at both ends; those in between stay as gaps. Afterwards the first and last
  // rows surely have a piece, which the lines below index without a test.
  block.rows.erase(block.rows.begin(), std::ranges::find_if_not(block.rows, is_empty));
  while (!block.rows.empty() && is_empty(block.rows.back()))
    block.rows.pop_back();
  if (block.rows.empty()) return false;
  block.box.top = BoxOfDrawnLine(block.rows.front().pieces[0]).top;
  block.box.bottom = std::max(BoxOfDrawnLine(block.rows.back().pieces[0]).bottom, block.box.top);
  return true;
}

// Lines that are read from the right are often drawn in that order too, part by part. They are
// joined when all parts are known: there may be thousands.
class PartsFromRight {
 public:
  bool IsEmpty() const { return parts_.empty(); }
  // False for what is no part of this line.
  bool Add(qvDrawnLine& left) {
    const qvDrawnRun& main = left.GetMainRun();
    const bool is_from_right = is_from_right_ || main.is_from_right;
    bool has_blank = false;
    if (!IsEmpty()) {
      const qvRoomBetween room(left, main, parts_.back().line);
      if (!is_from_right || !room.is_line) return false;
      has_blank = room.has_blank;
    }
    // The widest main run so far decides the direction of the whole line. This has to come before
    // the move below, as main refers into the line.
    if (main.GetWidth() >= width_of_main_) {
      width_of_main_ = main.GetWidth();
      is_from_right_ = main.is_from_right;
    }
    parts_.push_back({std::move(left), has_blank, is_from_right});
    return true;
  }
  qvTextBlock Join() {
    // Not for an empty list. It begins with the leftmost part and appends towards the right, so
    // places already joined are not shifted again. Each part carries the blank of its join with
    // the one before it in the list.
    qvDrawnLine line = std::move(parts_.back().line);
    for (std::size_t i = parts_.size() - 1; i > 0; --i)
      qvJoinParts(line, std::move(parts_[i - 1].line), parts_[i].has_blank,
                  parts_[i].is_from_right);
    *this = {};
    return qvTextBlock::OfLine(std::move(line));
  }

 private:
  // The last two are those of the join with the part before, which lies at the right.
  struct Part {
    qvDrawnLine line;
    bool has_blank;
    bool is_from_right;
  };
  std::vector<Part> parts_;
  float width_of_main_ = 0;
  bool is_from_right_ = false;
};

void JoinLinesFromRight(std::vector<qvTextBlock>& blocks) {
  const auto is_from_right = [](const qvTextBlock& block) {
    return block.AsLine() && block.AsLine()->IsRightToLeft();
  };
  if (std::ranges::none_of(blocks, is_from_right)) return;
  std::vector<qvTextBlock> joined;
  PartsFromRight parts;
  const auto finish = [&] {
    if (!parts.IsEmpty()) joined.push_back(parts.Join());
  };
  for (qvTextBlock& block : blocks) {
    // Only lines that follow each other directly are joined: a paragraph between them ends the
    // line.
    if (!block.AsLine()) {
      finish();
      joined.push_back(std::move(block));
    } else if (qvDrawnLine& line = block.rows[0].pieces[0]; !parts.Add(line)) {
      finish();
      // The list is empty after finish, so this cannot be refused.
      parts.Add(line);
    }
  }
  finish();
  blocks = std::move(joined);
}

void AddLetters(const qvDrawnLine& line, qvRepeatedText& text) {
  const qvMatrix to_page =
      qvMatrix::Rotation(-line.angle).Then(qvMatrix::Translation(line.origin.x, line.origin.y));
  for (const qvDrawnRun& run : line.runs) {
    for (std::size_t i = 0; i < run.text.size(); ++i) {
      if (run.text[i] == u' ') continue;
      // A run has one place more than letters: with places 0, 5 and 11, the second letter reaches
      // from 5 to 11.
      text.AddLetter({&run.text[i], 1}, to_page.Apply({run.places[i], -run.rise}),
                     to_page.Apply({run.places[i + 1], -run.rise}), run.style.size);
    }
  }
}

void DropRepeatedLines(std::vector<qvTextBlock>& blocks) {
  std::vector<qvRectF> boxes;
  // Other blocks get an empty box, so that the numbers of boxes and blocks agree.
  for (const qvTextBlock& block : blocks)
    boxes.push_back(block.AsLine() ? block.AsLine()->GetBounds() : qvRectF());
  const std::vector<bool> has_other = qvFindOverlaps(boxes);
  qvRepeatedText text;
  for (const qvTextBlock& block : blocks) {
    const qvDrawnLine* const line = block.AsLine();
    // A run is started for every block, even without letters, because the result is looked up by
    // the number of the block. Letters are added only for lines that overlap something, which
    // spares the rest of the page the comparison.
    text.StartRun(line && line->GetMainRun().style.IsVisible());
    if (line && has_other[&block - blocks.data()]) AddLetters(*line, text);
  }
  const std::vector<bool> is_repeat = text.Find();
  // Blocks that are kept move only towards the front, so each is still at its old place when it is
  // tested, and its address gives its number.
  std::erase_if(blocks,
                [&](const qvTextBlock& block) { return is_repeat[&block - blocks.data()]; });
}

}  // namespace

qvTextBlock qvTextBlock::OfLine(qvDrawnLine line) {
  qvTextBlock block{.box = BoxOfDrawnLine(line), .is_paragraph = false};
  block.rows.emplace_back().pieces.push_back(std::move(line));
  return block;
}

qvPageText qvPageTextDC::TakePageText() {
  FlushText();
  // This has to be the first step that removes blocks, since covers refer to them by their count
  // at the time of drawing.
  DropCoveredText();
  // To find its paragraphs and columns can take as long as to draw the page.
  constexpr std::ptrdiff_t most_after_time = 10'000;
  if (qvPageWork::IsOver() && std::ssize(text_.blocks) > most_after_time)
    text_.blocks.erase(text_.blocks.begin() + most_after_time, text_.blocks.end());
  // Before the joining, because a repeated copy between two parts would break up their line.
  DropRepeatedLines(text_.blocks);
  JoinLinesFromRight(text_.blocks);
  return std::exchange(text_, {});
}

void qvPageTextDC::CoverText(const qvRectF& area) {
  FlushTextIn(area);
  // The count marks what was drawn before the cover; later text lies over it and stays. The margin
  // of 20 allows for text boxes, which are only estimated from the font size.
  if (!text_.blocks.empty())
    covers_.push_back({BoundedTextBox(area.Inflated(20, 20)), text_.blocks.size()});
}

void qvPageTextDC::DropCoveredText() {
  // A map may have any number of areas and names.
  std::size_t looks_left = 20'000'000;
  const qvRect page = BoundedTextBox(paper);
  std::vector<bool> is_covered(text_.blocks.size());
  for (const Cover& cover : covers_) {
    // Each cover costs one look for every block before it: 5000 covers over 4000 blocks use up the
    // whole allowance. Beyond that the remaining covers are ignored, and their text is kept.
    if (looks_left < cover.block_count) break;
    looks_left -= cover.block_count;
    for (std::size_t i = 0; i < cover.block_count; ++i) {
      const qvRect shown = text_.blocks[i].box.Intersected(page);
      // One cover alone must hold all of the block that lies on the paper. A block wholly off the
      // paper is not dropped here.
      is_covered[i] = is_covered[i] || (!shown.IsEmpty() && shown.Intersected(cover.area) == shown);
    }
  }
  covers_.clear();
  std::erase_if(text_.blocks,
                [&](const qvTextBlock& block) { return is_covered[&block - text_.blocks.data()]; });
}

void qvPageTextDC::StartPage(int width, int height) {
  paper = {0, 0, static_cast<float>(width), static_cast<float>(height)};
  states_.Reset();
}

std::int32_t qvPageTextDC::OnPaper(double length) const {
  return std::clamp(qvRounded(static_cast<float>(length * page_unit)), 0, kFarthestText);
}

void qvPageTextDC::WriteLine(qvDrawnLine line) {
  // Text can come into a cell before any line was started. A paragraph without rows gets none
  // here, so such a line becomes a block of its own.
  if (cell_ && cell_->text.rows.empty()) cell_->text.rows.emplace_back();
  qvTextBlock* const block = cell_ ? &cell_->text : paragraph_ ? &*paragraph_ : nullptr;
  if (block && !block->rows.empty()) return block->rows.back().pieces.push_back(std::move(line));
  text_.blocks.push_back(qvTextBlock::OfLine(std::move(line)));
}

// ---- Paragraphs ----

void qvPageTextDC::StartParagraph(const Paragraph& paragraph) {
  FlushText();
  // Single lines and turned text are kept as separate lines, and in a table the cell does the
  // collecting.
  if (IsInTable() || paragraph.line_count < 2 || paragraph.angle != 0) return;
  const qvRect& box = paragraph.box;
  paragraph_ = {.box = BoundedTextBox(GetMatrixToPaper().BoundsOf(
                    {static_cast<float>(box.left), static_cast<float>(box.top),
                     static_cast<float>(box.right), static_cast<float>(box.bottom)})),
                .alignment = static_cast<qvTextBlock::Alignment>(paragraph.horizontal_alignment),
                .line_height = OnPaper(paragraph.line_height)};
}

void qvPageTextDC::EndParagraph() {
  FlushText();
  // Several paragraphs of a cell share one list of rows, and the break keeps them apart.
  if (cell_ && !cell_->text.rows.empty())
    cell_->text.rows.back().end = qvTextBlock::Row::End::Break;
  // Without any text the paragraph is dropped. Moving from it does not empty the optional, so it
  // is reset in both cases.
  if (paragraph_ && FitBoxToRows(*paragraph_)) text_.blocks.push_back(std::move(*paragraph_));
  paragraph_.reset();
}

void qvPageTextDC::StartLine(const Line& line) {
  using enum qvTextBlock::Row::End;
  FlushText();
  if (!cell_ && !paragraph_) return;
  const std::u16string text = line.text.GetPlainText().ToWide();
  // How the row goes over into the next one; EndLine replaces this by Break where the line was
  // ended on purpose.
  const auto end = text.ends_with(u' ') ? Blank : text.ends_with(u'\u00AD') ? SoftHyphen : Nothing;
  (cell_ ? cell_->text : *paragraph_).rows.push_back({{}, end, text.find(u'\t') != text.npos});
}

void qvPageTextDC::EndLine(bool line_break) {
  FlushText();
  qvTextBlock* const block = cell_ ? &cell_->text : paragraph_ ? &*paragraph_ : nullptr;
  if (line_break && block && !block->rows.empty())
    block->rows.back().end = qvTextBlock::Row::End::Break;
}

// ---- Tables ----

void qvPageTextDC::StartTable(int, int x, int y) {
  FlushText();
  // Raised before the test here and lowered after it in EndTable, so that both see the same depth
  // for one table.
  ++table_depth_;
  if (!IsInOwnTable()) return;
  const qvPointF corner = GetMatrixToPaper().Apply({static_cast<float>(x), static_cast<float>(y)});
  // The box begins as a point at the corner. Rows add their heights to it, and the cells of the
  // first row their widths: 300 and 500 from a left edge of 100 make the right edge 900.
  text_.tables.push_back({BoundedTextBox({corner.x, corner.y, corner.x, corner.y})});
}

void qvPageTextDC::EndTable() {
  if (IsInOwnTable()) {
    // Rows without cells are removed, and then a table without rows, so that those handed over
    // have at least one cell.
    std::erase_if(text_.tables.back().rows, [](const auto& row) { return row.cells.empty(); });
    if (text_.tables.back().rows.empty()) text_.tables.pop_back();
  }
  --table_depth_;
}

void qvPageTextDC::StartRow(int height) {
  if (!IsInOwnTable()) return;
  qvDrawnTable& table = text_.tables.back();
  table.rows.push_back({OnPaper(height)});
  table.box.bottom = std::min(table.box.bottom + OnPaper(height), kFarthestText);
}

void qvPageTextDC::StartCell(const Cell& cell) {
  FlushText();
  if (!IsInOwnTable() || text_.tables.back().rows.empty()) return;
  cell_ = {cell};
  cell_->look.width = OnPaper(cell.width);
  cell_->text.alignment = static_cast<qvTextBlock::Alignment>(cell.horizontal_alignment);
}

void qvPageTextDC::EndCell() {
  FlushText();
  if (!IsInOwnTable() || !cell_) return;
  qvDrawnTable& table = text_.tables.back();
  if (table.rows.size() == 1)
    table.box.right = std::min(table.box.right + cell_->look.width, kFarthestText);
  // The exchange closes the cell as well, so later text no longer goes into it.
  table.rows.back().cells.push_back(*std::exchange(cell_, std::nullopt));
}
