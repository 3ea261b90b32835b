#include "export/flow/rtf_export/rtf_layout_renderer.h"

#include <algorithm>

#include "export/flow/rtf_export/markup/rtf_table.h"
#include "export/flow/rtf_export/markup/rtf_text_writer.h"
#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/rounding.h"

qvRtfLayoutRenderer::qvRtfLayoutRenderer(const qvLayoutManager& layout, qvRtfDC& dc)
    : qvFlowRenderer(layout), dc_(dc), reached_(qvRtfThinParagraphHeight) {}

std::int32_t qvRtfLayoutRenderer::TakeRoomAbove(std::int32_t top, std::int32_t height) {
  const std::int32_t room = std::max(std::min(top, dc_.GetEndOfText() - height) - reached_, 0);
  reached_ += room;
  return room;
}

// A page may pile any number of lines on one spot.
void qvRtfLayoutRenderer::Advance(std::int32_t height) {
  constexpr std::int64_t farthest = 1 << 29;
  reached_ = static_cast<std::int32_t>(
      std::clamp<std::int64_t>(std::int64_t{reached_} + height, 0, farthest));
}

// ---- Sections ----

// One with a single column needs no words: its paragraphs just go on.
void qvRtfLayoutRenderer::StartSection(const SectionLayout& section) {
  left_ = 0;
  right_ = GetLayout().GetPageRect().right;
  if (!HasColumns()) return;
  std::vector<std::int32_t> widths;
  std::int32_t edge = 0;
  for (const ColumnLayout& column : section.GetColumns()) {
    const bool is_last = &column == &section.GetColumns().back();
    widths.push_back(std::max((is_last ? right_ : column.GetRight()) - edge, 1));
    edge += widths.back();
  }
  dc_.StartColumns(widths);
  columns_top_ = columns_bottom_ = reached_ + qvRtfThinParagraphHeight;
  right_ = 0;
}

void qvRtfLayoutRenderer::StartColumn(const ColumnLayout& column) {
  if (!HasColumns()) return;
  reached_ = columns_top_;
  left_ = right_;
  right_ =
      std::max(IsLastColumn() ? GetLayout().GetPageRect().right : column.GetRight(), left_ + 1);
  // Readers drop the room above what begins a column.
  dc_.Write(qvRtfThinParagraph);
  dc_.Write(left_ > 0 ? "\\column\\par\r\n" : "\\par\r\n");
  reached_ += qvRtfThinParagraphHeight;
}

void qvRtfLayoutRenderer::EndColumn(const ColumnLayout&) {
  columns_bottom_ = std::max(columns_bottom_, reached_);
}

void qvRtfLayoutRenderer::EndSection(const SectionLayout& section) {
  if (HasColumns()) {
    dc_.StartColumns({});
    reached_ = columns_bottom_ + qvRtfThinParagraphHeight;
    left_ = 0;
  }
  qvFlowRenderer::EndSection(section);
}

// ---- Elements ----

// A text that is wider than its column is wrapped in it; what would lie beyond gets hidden.
std::int32_t qvRtfLayoutRenderer::GetRightIndent(std::int32_t right) const {
  constexpr std::int32_t farthest = -200;
  const std::int32_t indent = right_ - right;
  return HasColumns() && !IsLastColumn() ? std::max(indent, farthest) : indent;
}

void qvRtfLayoutRenderer::WriteRow(const std::vector<Piece>& pieces, const qvRect& box) {
  // A line takes a little more than its letters where there is room, and less where there is none.
  const std::int32_t height = std::clamp(box.bottom - reached_, std::max(box.Height() * 4 / 5, 1),
                                         box.Height() * 6 / 5 + 1);
  std::string paragraph = "\\pard\\plain" +
                          qvRtfWord("sb", TakeRoomAbove(box.bottom - height, height)) + "\\sa0" +
                          qvRtfWord("sl", -height);
  Advance(height);
  // A face that is a little wider than it was measured must not make the line wrap.
  constexpr std::int32_t spare = 200;
  if (box.right + spare > right_) paragraph += qvRtfWord("ri", GetRightIndent(box.right + spare));

  qvRtfTextWriter text(dc_.GetResources(), qvRtfTextWriter::Fit::Runs);
  for (const auto& [block, continues] : pieces) {
    if (block == pieces.front().block) {
      paragraph += qvRtfWord("li", block->box.left - left_);
    } else if (!continues) {
      paragraph += qvRtfWord("tx", block->box.left - left_);
      text.AddTab();
    }
    text.AddEmbeddedLine(*block->AsLine());
  }
  dc_.Write(paragraph + text.GetText() + "\\par\r\n");
}

void qvRtfLayoutRenderer::WriteBlock(const qvTextBlock& paragraph) {
  // Readers round the width of each letter.
  const std::int32_t spare = 15 + paragraph.box.Width() / 200;
  const std::int32_t left = paragraph.box.left + paragraph.hanging;
  const std::int32_t height = std::max(paragraph.line_height, 1);
  const std::int32_t top = qvRounded(paragraph.rows[0].pieces[0].origin.y) - height * 4 / 5;
  qvRtfTextWriter text(dc_.GetResources(), qvRtfTextWriter::Fit::Letters);
  const std::vector<std::int32_t> stops = qvFindTabStops(paragraph);
  std::string tabs;
  for (const std::int32_t stop : stops)
    tabs += qvRtfWord("tx", stop - left_);
  text.AddBlock(paragraph, paragraph.box.right - left, stops);
  const std::int32_t taken = paragraph.box.bottom + height / 20 - top;
  dc_.Write("\\pard\\plain" + qvRtfWord("sb", TakeRoomAbove(top, taken)) + "\\sa0" +
            qvRtfWord("li", left - left_) +
            qvRtfWord("ri", GetRightIndent(paragraph.box.right + spare)) +
            qvRtfWord("sl", -height) + tabs + qvRtfDirection(paragraph) +
            qvRtfAlignment(paragraph.alignment) + qvRtfFirstIndent(paragraph) + text.GetText() +
            "\\par\r\n");
  Advance(taken);
}

void qvRtfLayoutRenderer::WriteDrawnTable(const qvDrawnTable& table) {
  dc_.Write(qvFormatRtfSpacer(TakeRoomAbove(table.box.top, table.box.Height())));
  dc_.Write(qvFormatFlowingRtfTable(table, dc_.GetResources(), table.box.left - left_));
  Advance(table.box.Height());
}

bool qvRtfLayoutRenderer::WriteFloatingBlock(const qvTextBlock& block) {
  // It is held by the paragraph that comes next.
  if (dc_.HasShapes()) dc_.WriteTextBox(block);
  return dc_.HasShapes();
}
