// A text box of a flow layout: a layout inside of another one, which floats as a whole.
#pragma once

#include "export/flow/layout/layout_renderer.h"

class ElementPanel : public AdvElement {
 public:
  explicit ElementPanel(const qvRect& rect) : content_(rect) {}

  qvLayoutManager& GetContent() { return content_; }

  void Render(qvLayoutRenderer& renderer) const override { renderer.RenderNested(content_); }
  qvRect GetRect() const override { return content_.GetPageRect(); }
  void Move(std::int32_t dx, std::int32_t dy) override { content_.Offset(dx, dy); }

 private:
  qvLayoutManager content_;
};
