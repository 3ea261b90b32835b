// A figure of lines and curves: drawn point by point or freehand, or regular with so many corners.
//
// Its points are relative to the rectangle, from 0 at the left (top) to 10000 at the right
// (bottom), so the figure grows with that. While somebody draws it, they are twips on the page.
//
// One that comes from a content has its path, and is drawn by that until its points are changed;
// the lists of points are made from it when somebody asks.
#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

#include "report/objects/shapes/shape.h"

class qvPolygon : public qvShape {
 public:
  // Numbers as files know them.
  enum class Kind : std::uint8_t { PointByPoint = 0, Freehand = 1 };
  // What leads to a point; a closing bit may come with it.
  enum Operation : std::int32_t { CloseFigure = 1, LineTo = 2, BezierTo = 4, MoveTo = 6 };

  explicit qvPolygon(qvReportDoc* document = nullptr, Kind kind = Kind::PointByPoint)
      : qvShape(qvObjectTypePolygon, document), kind_(kind) {
    SetFillRule(FillRule::EvenOdd);
    SetHandlesMouseEvents(true);
  }

  // On the page, in twips. The same point and operation again is left out, unless asked for.
  void AddPoint(qvPointF point, std::int32_t operation, bool even_if_same = false);
  std::size_t GetPointCount() const;
  qvPointF GetPoint(std::size_t index) const;  // on the page, as it is drawn
  // The same as a path. Its points can go elsewhere one by one.
  qvPathRef GetFigure() const { return MakeFigure(); }
  void MovePoints(const std::function<qvPointF(qvPointF)>& move);
  // So many corners on the ellipse in the rectangle, the first in the middle of the left side.
  void MakeRegularPolygon(int corners);

  // ---- Drawing with the mouse ----
  enum class MouseEvent { Down = 0, Move = 1, Up = 2, DoubleClick = 3, Other = 4, Cancel = 5 };
  // False when the drawing has come to its end.
  bool OnMouseEvent(MouseEvent event, qvPointF point);
  // The rectangle becomes that of the points.
  void FinishDrawing();

  const AttributeTable& GetAttributeTable() const override;
  HRESULT ReadFromPDFAnnotation(qvPDFAnnot& annotation) override;
  void DrawBorder(qvDC& dc, bool force = false) override;
  void DrawOutline(qvDC& dc) override;
  void DrawHandles(qvDC& dc) override;
  // On a point of the figure, that point is what Move moves.
  int HitTestHandle(qvPoint point) const override;
  std::int32_t GetSizingPoint() const { return sizing_point_; }  // -1 = none
  void SetSizingPoint(std::int32_t index) { sizing_point_ = index; }
  using qvShape::Move;
  void Move(const qvRectF& rect) override;
  void Transform(const qvMatrix& matrix) override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;

 protected:
  qvPathRef MakeFigure() const override;
  std::string_view GetAnnotationSubtype() const override;
  void DescribeAnnotation(qvAnnotationDescription& description) const override;
  // Of an open line, the inner colour is that of its ends.
  bool KeysTellLook() const override {
    return qvShape::KeysTellLook() &&
           (GetAnnotationSubtype() == "Polygon" || !GetFill().IsVisible());
  }
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnGetAttribute(const Attribute& attribute) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  struct RowMakers;
  struct Rows;
  static constexpr float whole = 10000;

  static bool IsAboutPoints(const Attribute& attribute);
  void NeedPoints() const;
  // From here on the lists say what is drawn.
  void LeavePath();
  qvPointF ToRelative(qvPointF point) const;
  void SetPoints(std::span<const qvPointF> relative);  // joined by lines

  Kind kind_;
  bool being_drawn_ = false;
  std::int32_t rotation_ = 0;               // tenths of a degree, counter-clockwise
  mutable std::int32_t sizing_point_ = -1;  // that the mouse took
  mutable std::int32_t points_ = 0;         // as hosts see it: of regular ones the corners
  // Hosts set the lists one by one.
  struct Lists {
    std::vector<float> x;
    std::vector<float> y;
    std::vector<std::int32_t> operations;
  };
  mutable qvOnDemand<Lists> lists_;
};
static_assert(sizeof(qvPolygon) <= 288, "a page can hold 100,000 of them");
