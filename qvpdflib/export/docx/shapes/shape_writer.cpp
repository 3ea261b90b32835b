/*
 * Makes shapes from drawn paths and pictures and writes them into the document. The constructors
 * set the bounds first, then reduce a path to points in a square of fixed size, so that place and
 * outline are kept apart. Writing goes one of two ways: WriteAnchored and PlaceTextBox describe
 * the place as a VML style, WriteDrawingMLAnchor writes a picture at a fixed place of the page.
 * Both Write methods use the shape's layout for bookmarks, so it must be set before them.
 */
#include "export/docx/shapes/shape_writer.h"

#include <algorithm>
#include <cmath>

#include "export/docx/device/drawing.h"
#include "export/docx/layout/page_layout.h"
#include "export/docx/package/docx_package.h"
#include "export/docx/shapes/gradient_brush.h"
#include "export/docx/shapes/vml.h"
#include "export/docx/structure/links.h"

namespace {

// GetEdges and ConvertRuleToLine count on the same 1000.
constexpr int kPathSquare = 1000;

// A top byte of 0 means opaque, so an alpha that rounds to 0 can't be stored and becomes
// qvNoColor. An opaque colour at 0.5 gets 128.
COLORREF WithOpacity(COLORREF color, float opacity) {
  const long alpha = std::lround(qvOpacity(color) * opacity * 255);
  if (alpha <= 0) return qvNoColor;
  return (color & 0xFFFFFF) | (alpha >= 255 ? 0 : static_cast<COLORREF>(alpha) << 24);
}

std::vector<DocxPathPoint> PointsInSquare(const qvPath& path) {
  using enum DocxPathPoint::Code;
  const qvRectF box = path.Bounds();
  // A point 30 into a width of 120 becomes 250. A path without width or height gets 0 there
  // instead of a division by zero.
  const auto within = [](float offset, float length) {
    const float part = length > 0 ? offset / length : 0;
    return static_cast<std::int16_t>(part > 0 ? std::lround(std::min(part, 1.0f) * kPathSquare)
                                              : 0);
  };
  std::vector<DocxPathPoint> points;
  points.reserve(path.Points().size());
  const auto add = [&](DocxPathPoint::Code code) {
    // The number of points made so far is also the index of the next one to read, so each call of
    // add takes exactly one point of the path.
    const qvPointF point = path.Points()[points.size()];
    points.push_back(
        {within(point.x - box.left, box.Width()), within(point.y - box.top, box.Height()), code});
  };
  for (const qvPath::Verb verb : path.Verbs()) {
    if (verb == qvPath::Verb::Close) {
      // A close has no point of its own and marks the last one instead.
      if (!points.empty()) points.back().closes = true;
    } else if (verb == qvPath::Verb::CurveTo) {
      for (const auto code : {Control, Control, CurveEnd})
        add(code);
    } else {
      add(verb == qvPath::Verb::MoveTo ? Move : Line);
    }
  }
  // Moves at the end draw nothing. Without them a simple line has two points, by which the
  // constructor knows it.
  while (!points.empty() && points.back().code == Move)
    points.pop_back();
  return points;
}

std::string_view VmlWrapOf(DocxWrapType type) {
  switch (type) {
    case DocxWrapType::Square:
      return "square";
    case DocxWrapType::TopAndBottom:
      return "topAndBottom";
    default:
      return "";
  }
}

std::string SizeStyle(int width, int height) {
  return "width:" + zwDocxPoints(width) + ";height:" + zwDocxPoints(height);
}

// On the page, or beside the text of the open paragraph.
DocxVmlPlacement PlaceFreely(const zwDocxShapeWriter& shape, bool absolute, qvPoint place,
                             const std::string& size) {
  const std::string href = shape.hyperlink ? shape.hyperlink->Href() : "";
  // An absolute shape ignores its own wrapping and lies behind the text.
  const DocxWrapType type = absolute ? DocxWrapType::Behind : shape.GetWrapType();
  // Shapes are written by their places, and stacked as they were drawn.
  constexpr int lowest_layer = -251658240;
  // Below zero a shape lies behind the text; a higher drawOrder still covers a lower one.
  const int layer = lowest_layer + shape.drawOrder;
  const std::string anchor = absolute ? "page" : "text";
  std::string style =
      "position:absolute;margin-left:" + zwDocxPoints(place.x) +
      ";margin-top:" + zwDocxPoints(place.y) + ";" + size + ";z-index:" + std::to_string(layer) +
      ";mso-position-horizontal-relative:" + anchor + ";mso-position-vertical-relative:" + anchor;
  // Beyond this line wrap is read, so GetWrapType may answer Square only for a shape that has one.
  if (type != DocxWrapType::Square) return {std::move(style), href, VmlWrapOf(type)};
  const std::string distance = zwDocxPoints(shape.wrap->distance);
  style += ";mso-wrap-distance-left:" + distance + ";mso-wrap-distance-right:" + distance;
  // What is left at the other side of it would take in single words.
  const bool is_at_left = shape.wrap->side == zwDocxTextWrapWriter::Side::Left;
  if (is_at_left) style += ";text-align:left";
  return {std::move(style), href, VmlWrapOf(type), is_at_left ? "left" : ""};
}

DocxVmlPlacement PlacementOf(const zwDocxShapeWriter& shape, bool absolute, qvPoint place) {
  // In twips. A horizontal line has no height, and a size of zero would leave it without a box.
  constexpr int least_side = 20;
  const int width = shape.IsPicture() ? shape.image_width : std::max(shape.Width(), least_side);
  const int height = shape.IsPicture() ? shape.image_height : std::max(shape.Height(), least_side);
  const std::string size = SizeStyle(width, height);
  if (absolute || shape.GetWrapType() != DocxWrapType::Inline)
    return PlaceFreely(shape, absolute, place, size);
  // An inline shape moves with the text like a character, so it gets neither margins nor a layer.
  return {size + ";mso-position-horizontal-relative:char;mso-position-vertical-relative:line",
          shape.hyperlink ? shape.hyperlink->Href() : "", "none", "", true};
}

// An inch has 914400 EMUs and 1440 twips, so a twip has 635. It is widened first, as an int would
// overflow from about 3.4 million twips on.
std::int64_t InEmu(int twips) {
  return std::int64_t{twips} * 635;
}

void WritePictureGraphic(zwDocxWriter& out, const DocxShapeLook& look, int id) {
  constexpr std::string_view pictures = "http://schemas.openxmlformats.org/drawingml/2006/picture";
  out.WriteStartTag("a:graphic",
                    {{"xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main"}});
  out.WriteStartTag("a:graphicData", {{"uri", pictures}});
  out.WriteStartTag("pic:pic", {{"xmlns:pic", pictures}});
  out.WriteStartTag("pic:nvPicPr");
  out.WriteEmptyElement("pic:cNvPr", {{"id", id}, {"name", zwDocxNumberedName("nvPicImage", id)}});
  out.WriteMarkup("<pic:cNvPicPr/></pic:nvPicPr><pic:blipFill>");
  // The part is stored with the relationships that its text uses, so this one must be reported
  // along with its id.
  out.UseRelationship(look.image);
  out.WriteEmptyElement("a:blip", {{"r:embed", look.image.id}, {"cstate", "print"}});
  // Closes elements that were opened with WriteStartTag or markup above; a change to either side
  // needs the other.
  out.WriteMarkup(
      R"(<a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/>)");
  out.WriteEmptyElement("a:ext",
                        {{"cx", InEmu(look.image_width)}, {"cy", InEmu(look.image_height)}});
  out.WriteMarkup(R"(</a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>)"
                  "</pic:pic></a:graphicData></a:graphic>");
}

}  // namespace

zwDocxShapeWriter::zwDocxShapeWriter(std::shared_ptr<const qvKeptDrawing> path,
                                     const qvMatrix& to_paper)
    : zwDocxElementWriter(DocxElementWriterKind::Shape) {
  // Only the bounds take the matrix; the points stay relative to the path's own box.
  SetBoundsF(to_paper.BoundsOf(path->Box()));
  points = PointsInSquare(*path->path);
  // The test for a rectangle comes first, and the number of points decides only for the rest.
  shape_kind = path->path->AsRectangle() ? DocxShapeKind::Rectangle
               : points.size() == 2      ? DocxShapeKind::Line
                                         : DocxShapeKind::Path;
  if (path->pen.IsVisible()) {
    pen = to_paper == qvMatrix() ? path->pen : path->pen.Transformed(to_paper);
    line_color = WithOpacity(pen.GetColor(), path->transparency.stroke_alpha);
  }
  if (const qvFill& fill = path->fill; fill.IsVisible()) {
    fill_style = fill.style;
    hatch = fill.hatch;
    const float alpha = path->transparency.fill_alpha;
    // Null for a brush that isn't a gradient; then the plain colour below is used, if there is
    // one.
    if (fill.brush && alpha > 0) brush = zwDocxGradientBrush::CreateDocxBrush(*fill.brush, alpha);
    if (brush) {
      // Code that looks at fill_color alone thus sees a filled shape, too.
      fill_color = brush->first_color;
    } else if (fill.color != qvNoColor) {
      fill_color = WithOpacity(fill.color, alpha);
    }
  }
  // Last, because everything above still reads through path.
  drawing = std::move(path);
}

zwDocxShapeWriter::zwDocxShapeWriter(const qvRectF& box, DocxRelationship part)
    : zwDocxElementWriter(DocxElementWriterKind::Shape) {
  SetBoundsF(box);
  shape_kind = DocxShapeKind::Picture;
  image = std::move(part);
  // Needs the bounds, so it comes after SetBoundsF.
  image_width = Width();
  image_height = Height();
}

void zwDocxShapeWriter::WriteAnchored(zwDocxWriter& out, bool absolute, qvPoint place) const {
  layout->package.Links().WriteBookmarks(out, names);
  out.OpenElement(DocxElement::Run);
  zwDocxWriteVmlShape(out, *this, PlacementOf(*this, absolute, place));
  out.CloseElement(DocxElement::Run);
}

DocxVmlPlacement zwDocxShapeWriter::PlaceTextBox(const DocxBox& box) const {
  return PlaceFreely(*this, false, {box.left, box.top}, SizeStyle(box.Width(), box.Height()));
}

void zwDocxShapeWriter::WriteDrawingMLAnchor(zwDocxWriter& out) const {
  // The same id names the picture twice and sets its layer, so pictures with higher ids cover
  // those with lower ones.
  const int id = layout->package.NextDrawingId();
  const auto write_position = [&](std::string_view axis, int offset) {
    out.WriteStartTag(axis, {{"relativeFrom", "page"}});
    // The limit of 99999 twips makes 63499365 EMUs, which fits the 32 bits that readers expect
    // here.
    out.WriteTextElement("wp:posOffset", std::to_string(InEmu(std::clamp(offset, -99999, 99999))));
    out.WriteEndTag(axis);
  };
  layout->package.Links().WriteBookmarks(out, names);
  // The link encloses the whole run, so its end must follow the run's end below.
  if (hyperlink) hyperlink->WriteStart(out);
  out.OpenElement(DocxElement::Run);
  out.OpenElement(DocxElement::Drawing);
  out.WriteStartTag("wp:anchor", {{"distT", 0},
                                  {"distB", 0},
                                  {"distL", 0},
                                  {"distR", 0},
                                  {"simplePos", 0},
                                  {"relativeHeight", id + 100},
                                  {"behindDoc", 1},
                                  {"locked", 0},
                                  {"layoutInCell", 0},
                                  {"allowOverlap", 1}});
  // The schema demands this element even though the attribute simplePos of 0 turns it off. The
  // order of the elements from here on is fixed as well.
  out.WriteEmptyElement("wp:simplePos", {{"x", 0}, {"y", 0}});
  write_position("wp:positionH", bounds.left);
  write_position("wp:positionV", bounds.top);
  out.WriteEmptyElement("wp:extent", {{"cx", InEmu(image_width)}, {"cy", InEmu(image_height)}});
  // The flow leaves room for it already; text that it pushed aside would run over the page.
  out.WriteEmptyElement("wp:wrapNone");
  out.WriteEmptyElement("wp:docPr", {{"id", id}, {"name", zwDocxNumberedName("docPrImage", id)}});
  WritePictureGraphic(out, *this, id);
  out.WriteEndTag("wp:anchor");
  out.CloseElement(DocxElement::Drawing);
  out.CloseElement(DocxElement::Run);
  if (hyperlink) hyperlink->WriteEnd(out);
}
