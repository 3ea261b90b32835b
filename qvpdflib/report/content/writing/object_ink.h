// What an object covers of its page, and in which colour: enough to tell whether anybody would see
// it if two objects changed their order.
#pragma once

#include <optional>
#include <vector>

#include "report/objects/pdf_object.h"

class qvObjectInk {
 public:
  // The object stays as it is while this is in use.
  explicit qvObjectInk(qvPDFObject& object);

  // Around all of it; empty when nothing is painted.
  const qvRectF& GetBox() const { return box_; }
  // Are they painted over each other, and do they differ?
  bool IsOrderSeen(const qvObjectInk& other) const;
  // Does it paint there?
  bool PaintsOn(const qvRectF& area) const;
  // Rectangles beneath which nothing shows; pictures aside.
  const std::vector<qvRectF>& GetOpaqueAreas() const { return GetShape().opaque; }
  // That of something opaque which has no other one; else qvNoColor.
  COLORREF GetPlainColor() const { return GetShape().color; }

 private:
  struct Area {
    qvPathRef path;
    FillRule rule;
  };
  struct Stroke {
    qvPointF from;
    qvPointF to;
    float reach;  // to both sides

    qvRectF GetBox() const;
    bool Crosses(const qvRectF& box) const;
  };
  struct Shape {
    std::vector<qvRectF> parts;  // letters, rectangles, pictures
    std::vector<Stroke> lines;
    std::vector<Area> areas;  // within some of the lines
    std::vector<qvRectF> opaque;
    COLORREF color = qvNoColor;

    bool IsOn(const qvRectF& part, bool are_letters) const;
  };
  class Finder;
  const Shape& GetShape() const;

  qvPDFObject* object_;
  bool is_text_;
  qvRectF box_;
  mutable std::optional<Shape> shape_;
};
