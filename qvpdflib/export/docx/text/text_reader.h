// Turns the strings that are drawn on a page into its runs: codes become characters, wide gaps cut
// a string, and what continues the run before it is merged into that. The page's layout owns it.
#pragma once

#include <memory>
#include <string_view>

#include "dc/drawing/graphics_state.h"
#include "dc/text/text_run.h"

class zwDocxHyperlinkWriter;
class zwDocxPageLayout;
class zwDocxShapeWriter;

class zwDocxTextReader {
 public:
  explicit zwDocxTextReader(zwDocxPageLayout& layout);
  ~zwDocxTextReader();

  // In the state's text colour and rendering mode. `origin` is the device's viewport origin.
  void Take(const qvContentText& text, const GraphicsState& state,
            const zwDocxHyperlinkWriter* hyperlink = nullptr, qvPoint origin = {},
            float opacity = 1);
  void BeginActualText(std::u16string_view text);
  void EndActualText();
  // Typesetters draw "_" as a short rule on the baseline. True when the shape is one, and has
  // joined the text before it.
  bool TakeUnderscore(const zwDocxShapeWriter& rule);
  // When the page is drawn.
  void Finish();

 private:
  class Glyphs;
  std::unique_ptr<Glyphs> glyphs_;
};
