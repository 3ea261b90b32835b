// A page as plain text: a line for each line and each paragraph of its layout, with blanks or tabs
// between the pieces of a line.
#pragma once

#include "export/flow/rtf_export/text/flow_renderer.h"

class qvPlainTextLayoutRenderer : public qvFlowRenderer {
 public:
  struct Options {
    bool use_tabs = false;
    bool is_ansi = false;  // Windows-1252, else UTF-8
  };
  qvPlainTextLayoutRenderer(const qvLayoutManager& layout, qvIOBasic& output, Options options)
      : qvFlowRenderer(layout), output_(output), options_(options) {}

 private:
  void WriteRow(const std::vector<Piece>& pieces, const qvRect& box) override;
  void WriteBlock(const qvTextBlock& paragraph) override;
  void WriteTextLine(std::u16string_view text);

  qvIOBasic& output_;
  Options options_;
};
