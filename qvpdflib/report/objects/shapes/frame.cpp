/*
 * Gives a frame its attributes, outline, colour and annotation form. The shape number steers
 * nearly all of it: the FrameType row, a loaded record or an annotation sets it, and MakeFigure
 * turns it into a path. Reading and describing an annotation mirror each other: the subtype tells
 * an oval from the rest, and the own look carries the exact number where there is one. Base class
 * calls come first in both, as the code here refines what they have set.
 */
#include "report/objects/shapes/frame.h"

#include "pdf/document/annotations/annot.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/objects/shapes/shape_rows.h"

struct qvFrame::Rows : qvShapeRows {
  static constexpr Attribute FrameType{
      .Id = 2,
      .Category = '*',
      .Name = u"FrameType",
      .Type = AttributeType::Enum,
      .HelpString = u"Frame type",
      .Values = u"/0None/1Rectangular/2Oval/3Rounded corners",
      .Access = qvAccess<qvFrame>([](const qvFrame& frame) { return frame.shape_; },
                                  [](qvFrame& frame, AttributeValue&& value) {
                                    // A number outside the range goes to the nearest kind, so 7
                                    // gives Rounded and -1 gives None. The cast thus can't make a
                                    // shape that MakeFigure has no case for.
                                    frame.shape_ = Shape{std::clamp(value.ToInteger(), 0, 3)};
                                  }),
      .Check = qvIsWithin<0, 3>};
  template <auto Member>
  static constexpr Attribute ShadingRow(std::uint16_t id, std::u16string_view name,
                                        AttributeType type, std::int32_t usual,
                                        std::u16string_view help, std::u16string_view values = {}) {
    return {.Id = id,
            .Category = 'F',
            .Name = name,
            .Type = type,
            .Default = usual,
            .Options = AttributeIsHidden,
            .HelpString = help,
            .Values = values,
            .Access = qvAccess<qvFrame>(
                [](const qvFrame& frame) { return (*frame.shading_).*Member; },
                [](qvFrame& frame, AttributeValue&& value) {
                  using Value = std::remove_cvref_t<decltype(Shading().*Member)>;
                  // The member's own type decides the cast: for the flag, any integer but 0
                  // becomes true, while colour and numbers are stored without a range check.
                  frame.shading_.Set(Member, static_cast<Value>(value.ToInteger()));
                })};
  }
  static constexpr Attribute SizingGripsOnEdgeCenters{
      .Id = 123,
      .Category = 'A',
      .Name = u"SizingGripsOnEdgeCenters",
      .Type = AttributeType::Boolean,
      .Options = AttributeIsHidden,
      .Access =
          qvAccess<qvPDFObject>([](const qvPDFObject& object) { return object.HasEdgeHandles(); },
                                [](qvPDFObject& object, AttributeValue&& value) {
                                  object.SetEdgeHandles(value.ToInteger() != 0);
                                })};
};

const AttributeTable& qvFrame::GetAttributeTable() const {
  static constexpr auto rows = qvJoinRows(
      Rows::NameAndPlace, Rows::FrameType, Rows::Look, Rows::Vertical, Rows::TextGap,
      Rows::ShadingRow<&Shading::on>(10, u"Shading", AttributeType::Boolean, 0, u"Shading"),
      Rows::ShadingRow<&Shading::color>(11, u"ShadeColor", AttributeType::Color,
                                        qvRGB(160, 160, 160), u"Shading color"),
      Rows::ShadingRow<&Shading::direction>(
          12, u"ShadeDirection", AttributeType::Enum, 1, u"Shading direction",
          u"/1Bottom-Right/0/2Bottom-Left/3Upper-Right/4Upper-Left"),
      Rows::ShadingRow<&Shading::width>(13, u"ShadeWidth", AttributeType::Enum, 1, u"Shading width",
                                        u"/1Light/2Medium/3Heavy"),
      Rows::HyperLink, Rows::Locked, Rows::CharSpacing, Rows::WordSpacing,
      Rows::PrintWhen<qvFrame>(22), Rows::Clip, Rows::WithId(Rows::Styles, 25),
      Rows::WithId(Rows::StylesF, 26), Rows::ObjectTypeOf(qvObjectTypeFrame), Rows::CanHaveText,
      Rows::FormattedText, Rows::Hidden, Rows::Annotation, Rows::CapsAndJoins, Rows::FillPattern,
      Rows::CanActivate, Rows::LayerID, Rows::Opacity, Rows::Visible, Rows::Source,
      Rows::SizingGripsOnEdgeCenters);
  // Built on the first call and then shared by all frames, so rows must not depend on a single
  // object.
  static const AttributeTable table(rows);
  return table;
}

// New frames have a shape; records leave "none" out.
bool qvFrame::Load(qvRecordReader& reader) {
  // A record without a FrameType has to end as None, not as the shape this frame had before. If
  // loading fails, the former shape is put back.
  const Shape former = std::exchange(shape_, Shape::None);
  if (qvShape::Load(reader)) return true;
  shape_ = former;
  return false;
}

COLORREF qvFrame::GetDrawnColor() const {
  // A frame without a document counts as unmarked and keeps its pen colour.
  const bool is_marked =
      print_when_ != qvPrintWhen::Always && GetDocument() &&
      GetDocument()->GetReportState() == qvReportDoc::ReportState::qvReportStateDesign;
  return is_marked ? qvRGB(0, 255, 0) : GetPen().GetColor();
}

qvPathRef qvFrame::MakeFigure() const {
  constexpr float smallest = 10;  // twips, so that flat rectangles can be seen
  qvRectF rect = GetBoundRect().Normalized();
  qvPathBuilder figure;
  switch (shape_) {
    case Shape::None:
      return nullptr;
    case Shape::Rectangle:
      if (GetPath()) return GetFittedPath();  // dashes begin where the content began it
      // Grown to the right and down, the place of the corner stays: a height of 0 at top 500 gives
      // a bottom of 510. While the mouse tracks the frame, its rectangle is taken as it is.
      if (GetTracking() == Tracking::None) {
        rect.right = std::max(rect.right, rect.left + smallest);
        rect.bottom = std::max(rect.bottom, rect.top + smallest);
      }
      figure.AddRectangle(rect);
      break;
    case Shape::Oval:
      figure.AddEllipse(rect);
      break;
    case Shape::Rounded:
      // The corners follow the sides separately: 2000 by 500 gives radii of 200 and 50.
      figure.AddRoundRectangle(rect, rect.Width() / 10, rect.Height() / 10);
      break;
  }
  return figure.Finish();
}

// Its outline is border enough.
void qvFrame::DrawBorder(qvDC& dc, bool force) {
  if (force) qvPDFObject::DrawBorder(dc, force);
}

// ---- Annotations: their rectangle holds the whole line, RD says where the figure itself ends ----

HRESULT qvFrame::ReadFromPDFAnnotation(qvPDFAnnot& annotation) {
  // Anything but a circle starts as a rectangle. This first guess stands unless the own look says
  // more below.
  shape_ = annotation.Subtype == "Circle" ? Shape::Oval : Shape::Rectangle;
  const HRESULT result = qvShape::ReadFromPDFAnnotation(annotation);
  if (FAILED(result) || !GetDocument()) return result;
  const qvAnnotationKeys keys(annotation);
  // None and Rounded are written as "Square" too, so the subtype alone can't bring them back.
  if (HasOwnLook())
    shape_ = Shape{std::clamp(keys.GetPart(own_look_key).Get("FrameType").ToInteger(), 0, 3)};
  const qvRectF rect = keys.GetFigureRect();
  // The figure's rectangle is in annotation coordinates, hence the inverse matrix. An empty one
  // leaves the bounds that the base class has set.
  if (!rect.IsEmpty()) SetBoundRect(GetMatrixToAnnotation().Inverse()->BoundsOf(rect));
  return result;
}

void qvFrame::DescribeAnnotation(qvAnnotationDescription& description) const {
  qvShape::DescribeAnnotation(description);
  // Half the pen's width, from twips to points: 30 twips are 1.5 points, which gives 0.75 on each
  // side. A negative width counts as 0.
  const float half = std::max(GetPen().GetWidth(), 0.0f) / 40;
  const float inset[] = {half, half, half, half};
  description.keys.SetNumbers("RD", inset);
  // The shape is added just where the base class has written an own look. The part is then stored
  // again under its key, with the new entry in it.
  if (qvAnnotationKeys look = description.keys.GetPart(own_look_key); !look.GetAll().IsEmpty()) {
    look.Set("FrameType", qvVariant::Integer(static_cast<std::int32_t>(shape_)));
    description.keys.Set(own_look_key, qvVariant::Dictionary(look.GetAll()));
  }
}
