/*
 * Turns the look of a shape and its placement into VML markup. A path becomes a v:shape with an
 * outline string, and a picture becomes a v:shape that refers to its image part. The two public
 * functions write the whole picture element, and the helpers add its children or build attribute
 * strings from the look alone, so no state is kept between calls. Whether there is a fill or a
 * stroke is read from the two colours, where qvNoColor means unpainted.
 */
#include "export/docx/shapes/vml.h"

#include <algorithm>
#include <cmath>

#include "export/docx/shapes/gradient_brush.h"
#include "platform/text.h"

namespace {

// In the order of HatchStyle.
constexpr std::string_view kPatternNames[] = {"",
                                              "Light Horizontal",
                                              "Light Vertical",
                                              "Light Downward Diagonal",
                                              "Light Upward Diagonal",
                                              "Cross",
                                              "Diagonal Cross"};

std::string VmlColor(COLORREF color) {
  return color == qvNoColor ? "" : std::string("#").append(zwDocxColorToHex(color));
}

std::string VmlDecimal(double value) {
  return zwDocxDecimals(value, 6);
}

// Empty for an opaque colour.
std::string VmlOpacity(COLORREF color) {
  return qvOpacity(color) < 1 ? VmlDecimal(qvOpacity(color)) : "";
}

// Without blanks after the letters: some readers take them for a missing number. Some fill
// only what is closed.
std::string BuildVmlPath(std::span<const DocxPathPoint> points, bool closes_all) {
  using enum DocxPathPoint::Code;
  // Only the first control point of a curve gets the letter c; its other points follow after
  // commas. A move to 0,0, a line to 1000,0 and a closing line to 1000,500 give
  // "m0,0l1000,0l1000,500xe".
  std::string path;
  bool is_in_curve = false;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const DocxPathPoint& point = points[i];
    path += is_in_curve ? ',' : point.code == Move ? 'm' : point.code == Line ? 'l' : 'c';
    is_in_curve = point.code == Control;
    path.append(std::to_string(point.x)).append(",").append(std::to_string(point.y));
    // A figure ends at the last point or just before the next move. One test covers both reasons
    // to close it, so a figure that closes by itself gets no second x when closes_all is set too.
    const bool ends_figure = i + 1 == points.size() || points[i + 1].code == Move;
    if (point.closes || (closes_all && ends_figure)) path += 'x';
  }
  return path + 'e';
}

// Upright gradients are measured from the other end and take a focus: 0 becomes 180, and 90 stays
// 90. Slanted ones get a quarter turn more and no focus, so 45 becomes 135.
void WriteLinearFill(zwDocxWriter& out, const zwDocxGradientBrush& brush) {
  const float drawn = std::round(brush.angle * 100) / 100;
  const bool is_upright = static_cast<int>(drawn) % 90 == 0;
  // With a focus, angles go against the clock, from the second colour at the bottom.
  const float angle = is_upright ? 180 - drawn : drawn + 90;
  out.WriteEmptyElement("v:fill", {{"type", "gradient"},
                                   {"focus", is_upright ? "100%" : ""},
                                   {"angle", VmlDecimal(angle)},
                                   {"opacity", VmlOpacity(brush.first_color)},
                                   {"o:opacity2", VmlOpacity(brush.second_color)},
                                   {"method", "none"},
                                   {"color", VmlColor(brush.first_color)},
                                   {"color2", VmlColor(brush.second_color)},
                                   {"colors", brush.colors}});
}

// The order of the tests matters: a brush wins over a hatch, and a hatch over a plain colour. An
// opaque plain colour writes nothing here, because the fillcolor of the shape says it already. A
// hatch outside the table of names falls through to the plain colour.
void WriteVmlFill(zwDocxWriter& out, const DocxShapeLook& look) {
  if (look.brush && look.fill_style == FillStyle::RadialGradient) {
    out.WriteEmptyElement("v:fill", {{"type", "gradientRadial"},
                                     {"focusposition", ".5,.5"},
                                     {"focus", "100%"},
                                     {"method", "none"},
                                     {"color", VmlColor(look.brush->first_color)},
                                     {"color2", VmlColor(look.brush->second_color)}});
  } else if (look.brush) {
    WriteLinearFill(out, *look.brush);
  } else if (const auto hatch = static_cast<std::size_t>(look.hatch);
             look.fill_style == FillStyle::Hatch && hatch < std::size(kPatternNames)) {
    out.WriteEmptyElement("v:fill", {{"type", "pattern"}, {"o:title", kPatternNames[hatch]}});
  } else if (qvOpacity(look.fill_color) < 1) {
    out.WriteEmptyElement("v:fill", {{"opacity", VmlOpacity(look.fill_color)}});
  }
}

// Some readers know only these, and show all others as fine dots.
struct NamedDashes {
  std::string_view name;
  std::vector<float> lengths;  // in widths of the line
};
// Dash and gap take turns in each list, so only patterns of an even length can match. The first
// entry has no name of its own and stands as numbers, which dashstyle accepts too.
const NamedDashes kNamedDashes[] = {{"1 1", {1, 1}},
                                    {"dot", {1, 3}},
                                    {"shortdash", {3, 1}},
                                    {"dash", {4, 3}},
                                    {"longdash", {8, 3}},
                                    {"dashdot", {4, 3, 1, 3}},
                                    {"longdashdot", {8, 3, 1, 3}},
                                    {"longdashdotdot", {8, 3, 1, 3, 1, 3}}};

// The name of what looks much the same, as far as there is one.
std::string_view FindNamedDashes(std::span<const float> dashes, float width) {
  // The worst ratio between a length and its named counterpart, in powers of two, so that twice as
  // long and half as long count the same. It indexes both lists together and therefore needs lists
  // of equal length.
  const auto difference = [&](const NamedDashes& named) {
    float most = 0;
    for (std::size_t i = 0; i < dashes.size(); ++i)
      most = std::max(most, std::fabs(std::log2(dashes[i] / width / named.lengths[i])));
    return most;
  };
  std::string_view name;
  // No length may be off by more than a factor of two. With a width of 10, dashes of 30 and 30
  // become "dash" (4 and 3), whose worst difference is about 0.42. A length of zero is infinitely
  // far from every name.
  float least = 1;
  for (const NamedDashes& named : kNamedDashes) {
    // The sizes are compared first, which keeps the lambda within both lists. On a tie the later
    // name wins.
    if (named.lengths.size() != dashes.size() || difference(named) > least) continue;
    least = difference(named);
    name = named.name;
  }
  return name;
}

// Own dashes are multiples of the line's width.
std::string DashStyle(const qvPen& pen, float width) {
  if (pen.GetStyle() == qvPen::Dashed) return "dash";
  if (pen.GetStyle() == qvPen::Dotted) return "1 1";
  std::vector<float> dashes = pen.GetStroke().dashes;
  // A single length serves as dash and as gap. The vector is a copy, so the pen keeps its own
  // pattern.
  if (dashes.size() == 1) dashes.push_back(dashes.front());
  if (const std::string_view name = FindNamedDashes(dashes, width); !name.empty())
    return std::string(name);
  std::string style;
  for (const float length : dashes) {
    if (!style.empty()) style += ' ';
    WriteNumber(style, std::clamp(length / width, 0.01f, 99.0f), NumberFormat::Significant(2));
  }
  return style.empty() ? "solid" : style;
}

void WriteVmlStroke(zwDocxWriter& out, const DocxShapeLook& look) {
  constexpr float thinnest = 5;
  // The dashes are measured by the raised width as well, to fit the line that is written; a pen of
  // width zero would otherwise make DashStyle divide by zero.
  const float width = std::max(look.pen.GetWidth(), thinnest);
  const LineJoin join = look.pen.GetLineJoin();
  const LineCap cap = look.pen.GetLineCap();
  out.WriteEmptyElement("v:stroke", {{"dashstyle", DashStyle(look.pen, width)},
                                     {"joinstyle", join == LineJoin::Round   ? "round"
                                                   : join == LineJoin::Bevel ? "bevel"
                                                                             : "miter"},
                                     {"endcap", cap == LineCap::Round    ? "round"
                                                : cap == LineCap::Square ? "square"
                                                                         : "flat"},
                                     {"color", VmlColor(look.line_color)},
                                     {"opacity", VmlOpacity(look.line_color)},
                                     {"weight", zwDocxPoints(width)}});
}

}  // namespace

void zwDocxWriteVmlShape(zwDocxWriter& out, const DocxShapeLook& look,
                         const DocxVmlPlacement& placement) {
  const bool is_picture = look.shape_kind == DocxShapeKind::Picture;
  // In VML a shape is filled and stroked unless it says otherwise, so only the "f" has to be
  // written. The same flag makes BuildVmlPath close every figure of a filled path.
  const bool fills = look.fill_color != qvNoColor;
  const bool strokes = look.line_color != qvNoColor;
  out.OpenElement(DocxElement::Picture);
  out.WriteStartTag("v:shape", {{"href", placement.href},
                                {"style", placement.style},
                                {"fillcolor", VmlColor(look.fill_color)},
                                {"path", is_picture ? "" : BuildVmlPath(look.points, fills)},
                                {"filled", fills ? "" : "f"},
                                {"stroked", strokes ? "" : "f"}});
  if (fills) WriteVmlFill(out, look);
  if (strokes) WriteVmlStroke(out, look);
  if (is_picture) {
    out.UseRelationship(look.image);
    out.WriteEmptyElement("v:imagedata", {{"r:id", look.image.id}});
  }
  if (!placement.wrap.empty())
    out.WriteEmptyElement("w10:wrap", {{"type", placement.wrap}, {"side", placement.text_side}});
  if (placement.is_locked) out.WriteEmptyElement("w10:anchorlock");
  out.WriteEndTag("v:shape");
  out.CloseElement(DocxElement::Picture);
}

// Unlike a shape on the page, a bullet takes its size from the picture itself and has neither a
// place nor a wrap.
void zwDocxWriteVmlBullet(zwDocxWriter& out, const DocxShapeLook& picture) {
  out.OpenElement(DocxElement::Picture);
  out.WriteStartTag("v:shape", {{"style", "width:" + zwDocxPoints(picture.image_width) +
                                              ";height:" + zwDocxPoints(picture.image_height)},
                                {"o:bullet", "t"}});
  out.UseRelationship(picture.image);
  out.WriteEmptyElement("v:imagedata", {{"r:id", picture.image.id}});
  out.WriteEndTag("v:shape");
  out.CloseElement(DocxElement::Picture);
}
