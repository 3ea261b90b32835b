/*
 * Puts shapes on the page as floating elements beside the flow. PlaceShape first pours a shape's
 * story into a panel, since the text may change the size, then finds the rectangle from the
 * anchors, makes the drawing and the panel's element there, and last records an obstacle that
 * later lines avoid. A box too full for the paper is entered in the setting's overfull_boxes
 * instead and leaves nothing on the page here. Pictures and shadings for other code are made by
 * the same helpers.
 */
#include "export/flow/rtf_import/setting/shape_objects.h"

#include <algorithm>

#include "export/flow/layout/element_panel.h"
#include "export/flow/rtf_import/setting/flow.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/shapes/frame.h"
#include "report/objects/shapes/polygon.h"

namespace rtf_import {

namespace {

constexpr std::size_t kMostObstacles = 32;
constexpr std::int32_t kGapToText = 120;
constexpr std::int32_t kNarrowestBox = 240;

struct Interval {
  std::int32_t start = 0;
  std::int32_t end = 0;
};

// The frames have to stand in the order of Anchor::From, whose value is the index. Centred between
// 1440 and 10800, a size of 2000 starts at 5120.
std::int32_t FindStart(const Anchor& anchor, std::int32_t size, const Interval (&frames)[3]) {
  const auto [start, end] = frames[static_cast<int>(anchor.from)];
  switch (anchor.align) {
    case Anchor::Align::None:
      return start + anchor.offset;
    case Anchor::Align::Center:
      return (start + end - size) / 2;
    case Anchor::Align::End:
      return end - size;
    default:
      return start;
  }
}

qvRect FindRect(const Setting& setting, const Area& area, const Frame& frame, qvPoint size) {
  const qvRect &paper = setting.paper, &body = setting.body;
  const std::int32_t left = FindStart(
      frame.across, size.x, {{0, paper.right}, {body.left, body.right}, {area.left, area.right}});
  // The last frame is as high as the shape itself, so centre and end fall together with its start
  // at the area's y.
  const std::int32_t top = FindStart(
      frame.down, size.y, {{0, paper.bottom}, {body.top, body.bottom}, {area.y, area.y + size.y}});
  return {left, top, left + size.x, top + size.y};
}

qvRef<qvPDFObject> MakeFigure(Setting& setting, const Shape& shape, const qvRect& rect) {
  using enum Shape::Kind;
  qvReportDoc* const document = &setting.document;
  qvRef<qvPDFObject> object;
  if (shape.kind == Line) {
    // The rectangle is turned round on purpose: its swapped corners tell which way the line
    // slants.
    qvRect ends = rect;
    if (shape.flips_across) std::swap(ends.left, ends.right);
    if (shape.flips_down) std::swap(ends.top, ends.bottom);
    object = qvMakeRef<qvLine>(document);
    object->SetBoundRect(ends);
  } else if (shape.kind == Polygon && shape.path) {
    // A flip mirrors about 0 and then moves to the far edge: with a rectangle from 1000 to 3000, a
    // point at 500 lands at 2500.
    const qvMatrix to_page{shape.flips_across ? -1.0 : 1.0,
                           0,
                           0,
                           shape.flips_down ? -1.0 : 1.0,
                           static_cast<double>(shape.flips_across ? rect.right : rect.left),
                           static_cast<double>(shape.flips_down ? rect.bottom : rect.top)};
    object = qvMakeRef<qvPolygon>(document);
    object->SetPath(shape.path->Transformed(to_page), FillRule::EvenOdd);
  } else if (shape.kind == Rectangle || shape.kind == Rounded || shape.kind == Oval) {
    object = qvMakeRef<qvFrame>(document, shape.kind == Oval      ? qvFrame::Shape::Oval
                                          : shape.kind == Rounded ? qvFrame::Shape::Rounded
                                                                  : qvFrame::Shape::Rectangle);
    object->SetBoundRect(rect);
  }
  // Null for a polygon without a path and for kinds not handled above; MakeDrawing passes that on.
  return object;
}

// Null where nothing is to be seen.
qvRef<qvPDFObject> MakeDrawing(Setting& setting, const Shape& shape, const qvRect& rect) {
  if (shape.kind == Shape::Kind::Picture) {
    const auto edge = [](std::int32_t value) { return static_cast<float>(value); };
    return MakePicture(setting, *shape.picture,
                       {edge(rect.left), edge(rect.top), edge(rect.right), edge(rect.bottom)});
  }
  if (!shape.pen.IsVisible() && shape.fill == qvNoColor) return nullptr;
  const qvRef<qvPDFObject> object = MakeFigure(setting, shape, rect);
  if (!object) return nullptr;
  setting.CountObject();
  object->SetPen(shape.pen);
  if (shape.fill != qvNoColor && shape.kind != Shape::Kind::Line)
    object->SetFill(qvFill::Solid(shape.fill));
  return object;
}

// At the top of the paper. The size grows to what the text needs. Null when it is too high.
std::unique_ptr<ElementPanel> SetBoxText(Setting& setting, const Shape& shape, qvPoint& size) {
  const qvRect& paper = setting.paper;
  // A width of 0 means as wide as the text: it is poured across the whole paper, and the width is
  // then taken from the furthest right that a line reached.
  const bool shrinks = size.x == 0;
  const std::int32_t width = shrinks ? paper.right : std::min(size.x, paper.right);
  const std::int32_t left = std::min(shape.insets.left, width / 4);
  auto panel = std::make_unique<ElementPanel>(qvRect{0, 0, width, size.y});
  Area area{.layout = panel->GetContent(),
            .left = left,
            .right = std::max(width - shape.insets.right, left + kNarrowestBox),
            .y = std::min(shape.insets.top, size.y / 4),
            .bottom = paper.bottom,
            .shrinks = shrinks};
  // The bottom is that of the paper, so text higher than a page ends here. A Break within the
  // story does too, as it isn't answered with All.
  if (StoryFlow(setting, shape.story).Pour(area) != Poured::All) return nullptr;
  size = {shrinks ? area.right_reached : width, std::clamp(size.y, area.y, paper.bottom)};
  return panel;
}

qvRect OntoPaper(const qvRect& rect, const qvRect& paper) {
  // The left and top edges win when the shape is larger than the paper. On paper 12240 wide, a
  // rectangle from 11000 to 13000 moves 760 to the left.
  return rect.Offset(std::max(std::min(paper.right - rect.right, 0), -rect.left),
                     std::max(std::min(paper.bottom - rect.bottom, 0), -rect.top));
}

void AddObstacle(const Setting& setting, Area& area, Wrap wrap, qvRect rect) {
  // What ends above the point already filled can't hinder text that only goes down.
  if (!area.obstacles || wrap == Wrap::None || rect.bottom <= area.y) return;
  // The oldest gives way, which bounds the search that each line makes.
  if (area.obstacles->size() == kMostObstacles) area.obstacles->erase(area.obstacles->begin());
  // As wide as the paper, it leaves no room at either side, so lines go below it.
  if (wrap == Wrap::Below) rect = {0, rect.top, setting.paper.right, rect.bottom};
  area.obstacles->push_back(rect.Inflated(kGapToText, 0));
}

}  // namespace

void PlaceShape(Setting& setting, Area& area, const Shape& shape) {
  qvPoint size{shape.frame.across.size, shape.frame.down.size};
  std::unique_ptr<ElementPanel> panel;
  if (!shape.story.empty()) {
    panel = SetBoxText(setting, shape, size);
    std::vector<const Shape*>& overfull = setting.overfull_boxes;
    // The same shape can come here several times, as stories are also poured on trial to even out
    // columns.
    if (!panel && std::ranges::find(overfull, &shape) == overfull.end()) overfull.push_back(&shape);
    if (!panel) return;
  }
  qvRect rect = FindRect(setting, area, shape.frame, size);
  // Other shapes keep the place that the file gives them, even where it reaches beyond the paper.
  if (panel || shape.frame.down.from == Anchor::From::Paragraph)
    rect = OntoPaper(rect, setting.paper);
  if (qvRef<qvPDFObject> drawing = MakeDrawing(setting, shape, rect))
    area.layout.AddFloatingElement(qvLayoutElement(std::move(drawing)));
  if (panel) {
    // The panel was set at the paper's corner, so the rectangle's corner is also the distance to
    // move.
    panel->Move(rect.left, rect.top);
    area.layout.AddFloatingElement(qvLayoutElement(std::move(panel)));
  }
  AddObstacle(setting, area, shape.frame.wrap, rect);
}

qvRef<qvPDFObject> MakePicture(Setting& setting, const Picture& picture, const qvRectF& rect) {
  setting.CountObject();
  const auto object = qvMakeRef<qvPicture>(&setting.document);
  object->TakeFile(picture.file);
  object->SetBoundRect(rect);
  return object;
}

qvRef<qvPDFObject> MakeShading(Setting& setting, COLORREF color, const qvRect& rect) {
  Shape shape;
  shape.kind = Shape::Kind::Rectangle;
  shape.fill = color;
  return MakeDrawing(setting, shape, rect);
}

}  // namespace rtf_import
