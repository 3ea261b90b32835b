/*
 * Writes lines, rectangles, freeforms and pictures as RTF shapes, straight to the output. Open
 * takes the next order number and starts the group with its box and type; Close adds the paint and
 * the two braces that Open leaves open. Pictures have no paint and close their groups themselves.
 */
#include "export/flow/rtf_export/graphics/rtf_shapes.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "export/flow/rtf_export/markup/rtf_words.h"
#include "platform/rounding.h"

namespace {

std::string FormatLineProperties(const qvPen& pen) {
  constexpr std::int64_t emu_in_twip = 635, widest = 31680;
  const COLORREF color = pen.GetColor() & 0xFFFFFF;
  std::string properties = qvRtfProperty("lineColor", color);
  // The style is written as its own number, so the enum must agree with the values of the
  // property.
  if (pen.GetStyle() == qvPen::Dashed || pen.GetStyle() == qvPen::Dotted)
    properties += qvRtfProperty("lineDashing", pen.GetStyle());
  const std::int64_t width = std::min<std::int64_t>(qvRounded(pen.GetWidth()), widest);
  // A width of 15 twips gives 9525; one that rounds to 0 gives 1, the thinnest line.
  return properties + qvRtfProperty("lineWidth", std::max<std::int64_t>(width * emu_in_twip, 1));
}

}  // namespace

std::string qvRtfShapes::Open(Type type, const qvRect& box) {
  return qvRtfShapeOpening({box.left, box.top, box.right, box.bottom}, TakeOrder()) +
         qvRtfProperty("shapeType", static_cast<int>(type)) + qvRtfProperty("fBehindDocument", 1);
}

void qvRtfShapes::Close(const std::string& shape, const Paint& paint) {
  const bool is_filled = paint.fill != qvNoColor;
  output_.Write(shape);
  if (is_filled) output_.Write(qvRtfProperty("fillColor", paint.fill & 0xFFFFFF));
  if (paint.pen.IsVisible()) output_.Write(FormatLineProperties(paint.pen));
  // Written in any case, since a shape has both a line and a fill unless told otherwise.
  output_.Write(qvRtfProperty("fLine", paint.pen.IsVisible()) +
                qvRtfProperty("fFilled", is_filled) + "}}\r\n");
}

void qvRtfShapes::WriteLine(qvPointF from, qvPointF to, const qvPen& pen) {
  const qvRect ends = qvRounded(qvRectF{from.x, from.y, to.x, to.y});
  // The box loses the direction of the line, which runs from top left to bottom right by itself.
  // From (0, 100) to (200, 0) the product is 200 * -100, so the shape is flipped. It is taken in
  // 64 bits, as it may exceed 32.
  const bool rises = std::int64_t{ends.Width()} * ends.Height() < 0;
  Close(Open(Type::Line, ends.Normalized()) + (rises ? qvRtfProperty("fFlipH", 1) : ""), {pen});
}

void qvRtfShapes::WriteRectangle(const qvRectF& box, const Paint& paint) {
  constexpr std::int32_t least = 20;
  qvRect shown = qvRounded(box.Normalized());
  // Thin boxes grow to the right and downwards: a rule 5 twips high becomes 20.
  shown.right = std::max(shown.right, shown.left + least);
  shown.bottom = std::max(shown.bottom, shown.top + least);
  Close(Open(Type::Rectangle, shown), paint);
}

void qvRtfShapes::WriteFreeform(const qvPath::Polygon& figure, const qvRectF& box,
                                const Paint& paint) {
  const qvRect area = qvRounded(box);
  std::vector<qvPointF> points = figure.points;
  // There must be at least one point. The first is repeated to close the figure, unless it stands
  // at the end already.
  if (figure.closed && points.front() != points.back()) points.push_back(points.front());
  std::string vertices = "8;" + std::to_string(points.size());
  for (const qvPointF point : points) {
    vertices += ";(" + std::to_string(qvRounded(point.x) - area.left) + ',' +
                std::to_string(qvRounded(point.y) - area.top) + ')';
  }
  // The drawing space is as large as the box, so one unit is one twip. The spelling "pVerticies"
  // is that of the format and must stay.
  std::string shape = Open(Type::Freeform, area) + qvRtfProperty("geoRight", area.Width()) +
                      qvRtfProperty("geoBottom", area.Height()) +
                      qvRtfProperty("pVerticies", vertices) + "\r\n";
  // Move, a line for each further point, close or not, end.
  std::string segments = "2;" + std::to_string(2 * points.size() + 1) + ";16384;";
  for (std::size_t i = 1; i < points.size(); ++i)
    segments += "44032;1;";
  segments += points.front() == points.back() ? "24577;32768" : "44032;32768";
  Close(shape + qvRtfProperty("pSegmentInfo", segments), paint);
}

void qvRtfShapes::WritePicture(const qvRect& box, PictureFormat format, qvPoint size,
                               std::span<const std::uint8_t> file) {
  // In the order of PictureFormat, which is the index.
  constexpr std::string_view formats[] = {"\\pngblip", "\\jpegblip", "\\emfblip"};
  output_.Write(Open(Type::Picture, box) + qvRtfProperty("fLine", 0) +
                "{\\sp{\\sn pib}{\\sv{\\pict" + qvRtfWord("picw", size.x) +
                qvRtfWord("pich", size.y) + qvRtfWord("picwgoal", box.Width()) +
                qvRtfWord("pichgoal", box.Height()));
  output_.Write(formats[static_cast<int>(format)]);
  // Ends the control word; otherwise the first digits of the file would be read as its number.
  output_.Write(" ");
  qvWriteRtfHexadecimal(output_, file);
  // Three braces for the picture property, two for what Open began.
  output_.Write("}}}}}\r\n");
}
