// A drawing of a flow layout: objects that keep their places to each other and are written one by
// one.
#pragma once

#include "export/flow/layout/layout_renderer.h"

class VectorPanel : public AdvElement {
 public:
  explicit VectorPanel(const qvRect& rect) : rect_(rect) {}

  void AddObject(qvRef<qvPDFObject> object) { objects_.emplace_back(std::move(object)); }

  void Render(qvLayoutRenderer& renderer) const override {
    for (const qvLayoutElement& object : objects_)
      renderer.RenderElement(object);
  }
  qvRect GetRect() const override { return rect_; }
  void Move(std::int32_t dx, std::int32_t dy) override {
    rect_ = rect_.Offset(dx, dy);
    for (qvLayoutElement& object : objects_)
      object.Move(dx, dy);
  }

 private:
  qvRect rect_;
  std::vector<qvLayoutElement> objects_;
};
