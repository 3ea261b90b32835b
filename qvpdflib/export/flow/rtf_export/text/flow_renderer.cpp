#include "export/flow/rtf_export/text/flow_renderer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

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

  const qvTextBlock* block = nullptr;
  const qvDrawnTable* table = nullptr;
};

const FlowText& AsFlowText(const qvPDFObject& object) {
  return static_cast<const FlowText&>(object);
}

// With the corner of all its lines at the origin.
qvPageText LevelledPage(std::vector<qvDrawnLine>& lines) {
  qvRectF bounds;
  for (qvDrawnLine& line : lines) {
    line.origin = qvMatrix::Rotation(std::round(std::exchange(line.angle, 0))).Apply(line.origin);
    bounds = bounds.United(line.GetBounds());
  }
  qvPageText page;
  for (qvDrawnLine& line : lines) {
    line.origin = {line.origin.x - bounds.left, line.origin.y - bounds.top};
    page.blocks.push_back(qvTextBlock::OfLine(std::move(line)));
  }
  return page;
}

}  // namespace

std::vector<qvPageText> qvTakeTurnedText(qvPageText& text) {
  std::map<std::int32_t, std::vector<qvDrawnLine>> by_angle;
  std::erase_if(text.blocks, [&](const qvTextBlock& block) {
    const qvDrawnLine* const line = block.AsLine();
    if (line && line->angle != 0) by_angle[qvRounded(line->angle)].push_back(*line);
    return line && line->angle != 0;
  });
  std::vector<qvPageText> pages;
  for (auto& [angle, lines] : by_angle)
    pages.push_back(LevelledPage(lines));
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
    return block->box.bottom - block->box.Height() / 5;
  };
  std::ranges::stable_sort(lines, {}, baseline_of);
  for (const qvTextBlock* const line : lines)
    layout.AddLine(qvMakeRef<FlowText>(*line), baseline_of(line));
  layout.Process();
  return layout;
}

// ---- The walk ----

void qvFlowRenderer::EndLine(const LineLayout& line) {
  if (GetColumn()) {
    WriteWaiting(line.GetTop());
    return WriteLine(line);
  }
  const auto floats = [&](const LineLayout::Piece& piece) {
    return WriteFloatingBlock(*AsFlowText(*piece.object).block);
  };
  if (std::ranges::count_if(line.GetPieces(), floats) == 0) Wait(line.GetTop(), nullptr, &line);
}

void qvFlowRenderer::WriteLine(const LineLayout& line) {
  std::vector<Piece> pieces;
  qvRect box;
  for (const LineLayout::Piece& piece : line.GetPieces()) {
    pieces.push_back({AsFlowText(*piece.object).block, !pieces.empty() && !piece.has_tab});
    box = box.United(piece.rect);
  }
  if (!pieces.empty()) WriteRow(pieces, box);
}

void qvFlowRenderer::WriteParagraph(qvText& text) {
  const qvTextBlock* const block = AsFlowText(text).block;
  if (GetColumn()) {
    WriteWaiting(text.GetIntegerRect().top);
    WriteElement(text);
  } else if (!block || !WriteFloatingBlock(*block)) {
    Wait(text.GetIntegerRect().top, &text, nullptr);
  }
}

void qvFlowRenderer::Wait(std::int32_t top, const qvText* text, const LineLayout* line) {
  waiting_.push_back({top, text, line});
  is_waiting_sorted_ = false;
}

void qvFlowRenderer::EndSection(const SectionLayout&) {
  WriteWaiting(std::numeric_limits<std::int32_t>::max());
}

void qvFlowRenderer::WriteElement(const qvText& text) {
  const FlowText& element = AsFlowText(text);
  if (element.table) return WriteDrawnTable(*element.table);
  if (element.block->is_paragraph) return WriteBlock(*element.block);
  WriteRow({{element.block, false}}, element.block->box);
}

void qvFlowRenderer::WriteWaiting(std::int32_t above) {
  if (!std::exchange(is_waiting_sorted_, true))
    std::ranges::stable_sort(waiting_, {}, &Waiting::top);
  for (; !waiting_.empty() && waiting_.front().top < above; waiting_.pop_front()) {
    const Waiting& next = waiting_.front();
    next.text ? WriteElement(*next.text) : WriteLine(*next.line);
  }
}
