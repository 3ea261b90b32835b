// What the renderers of flowing text share: the layout of a page's text, and a walk that hands them
// its blocks and tables.
#pragma once

#include <deque>
#include <vector>

#include "export/flow/layout/layout_renderer.h"
#include "export/flow/rtf_export/text/page_text_dc.h"

// Takes the turned lines out. Those of each angle come back as a page that is turned so that they
// are level; the one with the most text first.
std::vector<qvPageText> qvTakeTurnedText(qvPageText& text);

// Processed. It points into the text.
qvLayoutManager qvMakeFlowLayout(const qvPageText& text, const qvRect& page, qvLineOverlap overlap);

// For text that somebody goes on writing in: what is read together stays together, so there are
// columns only where running text stands beside other text. It points into the text.
qvLayoutManager qvMakeReadingLayout(const qvPageText& text, const qvRect& page, bool has_floating);

// Of a layout that one of these has made.
class qvFlowRenderer : public qvLayoutRenderer {
 public:
  using qvLayoutRenderer::qvLayoutRenderer;

 protected:
  struct Piece {
    const qvTextBlock* block;
    bool continues;  // without a gap after the one before it
  };

  // Single lines side by side; the box is that of them all.
  virtual void WriteRow(const std::vector<Piece>& pieces, const qvRect& box) = 0;
  virtual void WriteBlock(const qvTextBlock& paragraph) = 0;
  virtual void WriteDrawnTable(const qvDrawnTable& /*table*/) {}
  // What no column has taken. False: it has no place of its own, and comes at its height among the
  // others.
  virtual bool WriteFloatingBlock(const qvTextBlock& /*block*/) { return false; }

  void EndSection(const SectionLayout& section) override;

  // Side by side. Where a text reaches from one into the next, as in forms, the section has none,
  // and its lines come in the order of their heights.
  bool HasColumns() const;

 private:
  bool FlowsInColumn() const {
    return GetColumn() && (GetSection()->GetColumns().size() == 1 || HasColumns());
  }
  void EndLine(const LineLayout& line) override;
  void WriteParagraph(qvText& text) override;
  void WriteElement(const qvText& text);
  void WriteLines(const std::vector<const LineLayout*>& lines);
  std::vector<const LineLayout*> TakeRow(const LineLayout& first);
  void Wait(std::int32_t top, const qvText* text, const LineLayout* line);
  void WriteWaiting(std::int32_t above);

  // One of both is there.
  struct Waiting {
    std::int32_t top;
    const qvText* text;
    const LineLayout* line;
  };
  std::deque<Waiting> waiting_;
  bool is_waiting_sorted_ = true;
};
