// The text box of a page: a rectangle, an oval or a rounded rectangle with rich text inside.
#pragma once

#include "report/objects/shapes/line.h"
#include "report/objects/shapes/shape.h"

class qvFrame : public qvShape {
 public:
  // Numbers as files know them.
  enum class Shape : std::int32_t { None = 0, Rectangle = 1, Oval = 2, Rounded = 3 };

  explicit qvFrame(qvReportDoc* document = nullptr, Shape shape = Shape::None)
      : qvShape(qvObjectTypeFrame, document), shape_(shape) {}

  Shape GetShape() const { return shape_; }
  void SetShape(Shape shape) { shape_ = shape; }
  qvPrintWhen GetPrintWhen() const { return print_when_; }
  void SetPrintWhen(qvPrintWhen when) { print_when_ = when; }

  const AttributeTable& GetAttributeTable() const override;
  void DrawBorder(qvDC& dc, bool force = false) override;
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  bool Load(qvRecordReader& reader) override;

 protected:
  qvPathRef MakeFigure() const override;
  COLORREF GetDrawnColor() const override;
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  bool KeysTellLook() const override {
    return (shape_ == Shape::Rectangle || shape_ == Shape::Oval) && qvShape::KeysTellLook();
  }
  std::string_view GetAnnotationSubtype() const override {
    return shape_ == Shape::Oval ? "Circle" : "Square";
  }

 private:
  struct Rows;
  // A shadow that hosts can set and nothing draws.
  struct Shading {
    bool on = false;
    COLORREF color = qvRGB(160, 160, 160);
    std::int32_t direction = 1;
    std::int32_t width = 1;
  };

  Shape shape_;
  qvPrintWhen print_when_ = qvPrintWhen::Always;
  qvOnDemand<Shading> shading_;
};
static_assert(sizeof(qvFrame) <= 288, "a page can hold 100,000 of them");
