/*
 * Draws a PDF annotation from its dictionary keys: line figures, text marks, stamps, notes and
 * free text. qvDrawStandardAppearance looks the subtype up in a table, sets the transparency on
 * the device, makes a Painter for this one annotation and calls the method named in the table row.
 * Most methods build a path in user space and hand it to Paint, which moves it to the page; text
 * and the note icon are placed in page coordinates directly. qvStandardReach works out how far
 * such a drawing may go beyond its own points, so its numbers have to follow those of the Painter.
 * The note icon can also be drawn alone, with a choice of signs.
 */
#include "report/objects/annotations/standard_appearance.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <numbers>

#include "core/text/font_names.h"
#include "dc/device.h"
#include "platform/page_work.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/annotations/cloud.h"
#include "report/text/layout/format_text.h"
#include "report/text/layout/long_text.h"

namespace {

using Points = std::vector<qvPointF>;

// There is no MoveTo here, so the builder is relied on to begin the figure at the first LineTo. No
// points give an empty path, which Paint leaves out.
qvPathBuilder MakeLine(std::span<const qvPointF> points, bool closed = false) {
  qvPathBuilder path;
  for (const qvPointF& point : points)
    path.LineTo(point);
  if (closed && !points.empty()) path.Close();
  return path;
}

// From the x axis to the way from one point towards the other, with the first as origin.
qvMatrix Along(qvPointF from, qvPointF to) {
  // From (10, 10) to (10, 30) the angle is a quarter turn, so (5, 0) lands on (10, 15). Two equal
  // points give the angle 0 and thus a plain shift.
  const double angle = std::atan2(to.y - from.y, to.x - from.x);
  return {std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), from.x, from.y};
}

// ---- The ends of lines ----

// The line comes from the right to (0, 0); the size of the figure is 1.
struct LineEnd {
  std::string_view name;
  std::span<const qvPointF> points;  // none: a circle
  // Also decides the fill: End gives the interior colour to closed figures only.
  bool closed;
};
// The x axis runs from the end back into the line, so positive x lies over the line and negative x
// beyond it. The barbs are about 1 long and stand 30 degrees to either side.
constexpr qvPointF arrow[] = {{0.87f, 0.5f}, {0, 0}, {0.87f, -0.5f}};
constexpr qvPointF reversed_arrow[] = {{-0.87f, 0.5f}, {0, 0}, {-0.87f, -0.5f}};
constexpr qvPointF square[] = {{-0.5f, -0.5f}, {0.5f, -0.5f}, {0.5f, 0.5f}, {-0.5f, 0.5f}};
constexpr qvPointF diamond[] = {{-0.5f, 0}, {0, -0.5f}, {0.5f, 0}, {0, 0.5f}};
constexpr qvPointF butt[] = {{0, -0.5f}, {0, 0.5f}};
constexpr qvPointF slash[] = {{-0.25f, -0.43f}, {0.25f, 0.43f}};
constexpr LineEnd line_ends[] = {
    {"OpenArrow", arrow, false},
    {"ClosedArrow", arrow, true},
    {"ROpenArrow", reversed_arrow, false},
    {"RClosedArrow", reversed_arrow, true},
    {"Square", square, true},
    {"Diamond", diamond, true},
    {"Circle", {}, true},
    {"Butt", butt, false},
    {"Slash", slash, false},
};

// In points: a pen of 2 gives 12, and one of 1 or thinner gives 6, so that ends on hairlines stay
// visible. The drawing and qvStandardReach share it and must go on doing so.
float LineEndSize(const qvPen& pen) {
  return 6 * std::max(qvTwipsToPoints(pen.GetWidth()), 1.0f);
}

// "NotForPublicRelease" is shown as "NOT FOR PUBLIC RELEASE".
std::u16string StampText(std::string_view name) {
  std::string text;
  // Each capital but the first gets a space before it, so a run such as "ABC" comes out as "A B
  // C". A missing name gives "DRAFT".
  for (const char letter : name.empty() ? "Draft" : name) {
    // The character functions are undefined for negative values, which a plain char can hold.
    const auto code = static_cast<unsigned char>(letter);
    if (std::isupper(code) && !text.empty()) text += ' ';
    text += static_cast<char>(std::toupper(code));
  }
  return qvString::FromBytes(text).ToWide();
}

// Draws in the annotation's user space.
class Painter {
 public:
  // The references are kept, not copied, so the arguments have to outlive the Painter. Only cap,
  // join and miter limit come from corners; width and colour come from the annotation.
  Painter(qvDC& dc, qvReportDoc& document, const qvAnnotationKeys& keys, const qvMatrix& to_page,
          const qvPen& corners)
      : dc_(dc),
        document_(document),
        keys_(keys),
        to_page_(to_page),
        pen_(keys.GetPen()),
        has_round_ends_(corners.GetLineCap() == LineCap::Round) {
    color_ = keys.GetColor("C");
    pen_.SetLineCap(corners.GetLineCap());
    pen_.SetLineJoin(corners.GetLineJoin());
    pen_.SetMiterLimit(corners.GetMiterLimit());
    // An empty colour is transparent, a missing one black.
    if (pen_.GetColor() == qvNoColor && keys.Get("C").IsEmpty()) pen_.SetColor(0);
    // This has to come last, since it replaces the whole pen and the settings made above with it.
    if (pen_.GetWidth() <= 0) pen_ = qvPen::None();
  }

  void Note() {
    // The rectangle goes to the page before the icon is placed, so the icon keeps its size and
    // stays upright whatever the page's scale or turn.
    const qvRectF icon = qvStandardNoteIcon(to_page_.BoundsOf(keys_.GetRect()));
    qvDrawNoteIcon(dc_, icon, 0, ColorOr(qvRGB(255, 255, 0)), 0);
  }

  void FreeText() {
    const auto look = qvReadDefaultAppearance(document_, keys_.Get("DA").Bytes());
    // In free text, C is the background, so the border and the callout take the colour of the text
    // instead.
    pen_.SetColor(look.color);
    const float width = qvTwipsToPoints(pen_.GetWidth());
    const bool is_cloud = keys_.GetCloudRadius() > 0;
    const qvRectF box = is_cloud ? keys_.GetFigureRect() : keys_.GetInnerRect();
    qvPathBuilder frame;
    // The frame moves in by half the pen width, so that the outer half of the stroke stays within
    // the box.
    frame.AddRectangle(is_cloud ? box : box.Inflated(-width / 2, -width / 2));
    Figure(std::move(frame), color_);

    const Points callout = keys_.GetPoints("CL");
    Paint(MakeLine(callout), pen_);
    // LE is a single name here, not the pair that LineWithEnds reads. The figure sits at the first
    // point, and the second gives its direction.
    if (callout.size() >= 2) End(keys_.Get("LE").Bytes(), callout[0], callout[1]);

    qvTextLayout layout;
    // Q counts from 0 and the enumeration from 1 for these three: Q 1 becomes 2. Values out of
    // range go to the nearest end.
    layout.horizontal = qvTextLayout::Across(std::clamp(keys_.Get("Q").ToInteger(), 0, 2) + 1);
    // Against the clock, so that it can stand upright on a turned page.
    const int angle = keys_.Get("Rotate").ToInteger() % 360;
    // Adding 4 brings negative turns into range: -90 gives 3, the same as 270. Angles that are no
    // multiple of 90 leave the layout's own value.
    if (angle % 90 == 0) layout.quarter_turns = (angle / 90 + 4) % 4;
    // Readers leave no room above the first line for accents.
    qvRectF inside = box.Inflated(-2 * width, -2 * width);
    // Indexed by quarter turns: the edge that the top of the first line faces. In user space y
    // grows upwards, so bottom is the upper edge of an unturned box.
    float* const above_first_line[] = {&inside.bottom, &inside.left, &inside.top, &inside.right};
    const bool is_upper_edge = layout.quarter_turns == 0 || layout.quarter_turns == 3;
    *above_first_line[layout.quarter_turns] += (is_upper_edge ? look.size : -look.size) / 10;
    Text(qvCutLongText(keys_.Get("Contents").PDFText().ToWide()), look.font_key, look.color, inside,
         layout);
  }

  void Line() {
    const Points ends = keys_.GetPoints("L");
    if (ends.size() < 2) return;
    // The line itself may stand beside its points, with leaders that lead to them.
    const qvMatrix along = Along(ends[0], ends[1]);
    const float length = std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y);
    const float leader = Number("LL");
    // Carries the sign of LL over to the two lengths added to it. LL 20, LLO 3 and LLE 5 give a
    // leader from 3 to 25 with the line at 20; LL -20 gives the mirror image, -3 to -25.
    const float side = leader < 0 ? -1 : 1;
    for (const float x : {0.0f, length}) {
      const qvPointF way[] = {along.Apply({x, side * Number("LLO")}),
                              along.Apply({x, leader + side * Number("LLE")})};
      if (leader != 0) Paint(MakeLine(way), pen_);
    }
    // Without leaders this is the line through the two points themselves.
    LineWithEnds({along.Apply({0, leader}), along.Apply({length, leader})});
  }

  void PolyLine() { LineWithEnds(keys_.GetPoints("Vertices")); }
  // Goes through Figure, so unlike a polyline it can be filled and get a cloudy edge.
  void Polygon() { Figure(MakeLine(keys_.GetPoints("Vertices"), true)); }

  void Square() {
    qvPathBuilder figure;
    figure.AddRectangle(keys_.GetFigureRect());
    Figure(figure);
  }

  void Circle() {
    qvPathBuilder figure;
    figure.AddEllipse(keys_.GetFigureRect());
    Figure(figure);
  }

  void Ink() {
    pen_.SetLineCap(LineCap::Round);
    pen_.SetLineJoin(LineJoin::Round);
    qvPathBuilder all;
    for (const Points& stroke : keys_.GetStrokes()) {
      // Keeps the strokes apart within the one path. The loop below visits the first point again,
      // so even a stroke of a single point holds a segment, of no length.
      if (!stroke.empty()) all.MoveTo(stroke.front());
      for (const qvPointF& point : stroke)
        all.LineTo(point);
    }
    Paint(all, pen_);
  }

  void Highlight() {
    // The quads are gathered into one path and painted in one go, so that overlapping ones that
    // run the same way are not blended twice.
    qvPathBuilder area;
    ForEachQuad([&](const qvMatrix& along, float length, float height) {
      qvPathBuilder quad;
      // The control points stand out by a quarter of the height, the curve itself by three
      // quarters of that: a height of 16 gives a bulge of 4 and an edge 3 outside. A change here
      // affects qvStandardReach.
      const float bulge = has_round_ends_ ? std::fabs(height) / 4 : 0;
      quad.MoveTo({0, 0});
      quad.CurveTo({-bulge, height / 4}, {-bulge, height * 3 / 4}, {0, height});
      quad.LineTo({length, height});
      quad.CurveTo({length + bulge, height * 3 / 4}, {length + bulge, height / 4}, {length, 0});
      quad.Close();
      area.Append(*quad.Finish(), along);
    });
    Paint(area, qvPen::None(), ColorOr(qvRGB(255, 255, 0)));
  }

  // Measured from the lower edge of the marked text: with a height of 14 the underline lies at 2
  // and the strike-out at 6.
  void Underline() { Rule(1 / 7.0f); }
  void StrikeOut() { Rule(3 / 7.0f); }

  void Squiggly() {
    ForEachQuad([&](const qvMatrix& along, float length, float height) {
      constexpr float most_waves = 2000;
      const float rise = height / 7;
      // The step is normally the rise, for slopes of 45 degrees. The second value holds a long
      // thin mark to about 2000 waves, the third keeps the step above zero when the height is 0.
      // With height 14 and length 10, points lie at 0, 2, 4, 6, 8 and 10.
      const float step = std::max({std::fabs(rise), length / most_waves, 0.1f});
      Points wave;
      for (int i = 0; static_cast<float>(i) * step <= length; ++i)
        wave.push_back(along.Apply({static_cast<float>(i) * step, i % 2 ? rise : 0}));
      Paint(MakeLine(wave), RulePen(height));
    });
  }

  void Caret() {
    const qvRectF box = keys_.GetInnerRect();
    const float x = (box.left + box.right) / 2;
    const float y = (box.top + box.bottom) / 2;
    qvPathBuilder figure;
    // In user space box.bottom is the upper edge, so both curves rise from the lower corners and
    // meet in a tip at the middle.
    figure.MoveTo({box.left, box.top});
    figure.CurveTo({x, box.top}, {x, y}, {x, box.bottom});
    figure.CurveTo({x, y}, {x, box.top}, {box.right, box.top});
    figure.Close();
    Paint(figure, qvPen::None(), ColorOr(0));
  }

  void Stamp() {
    const qvRectF rect = keys_.GetRect();
    const std::u16string text = StampText(keys_.Get("Name").Bytes());
    const COLORREF color = ColorOr(qvRGB(200, 0, 0));
    // A rectangle of 100 by 50 gets an edge of 2. Moving the frame in by a whole edge leaves half
    // an edge free outside the stroke.
    const float edge = std::min(rect.Width(), rect.Height()) / 25;
    qvPathBuilder frame;
    frame.AddRoundRectangle(rect.Inflated(-edge, -edge), 3 * edge, 3 * edge);
    Paint(frame, qvPen(qvPointsToTwips(edge), color));

    constexpr float letter_width = 0.8f;  // of bold capitals, in em
    // The smaller of half the height and what fits the width, with one letter to spare as margin.
    // "DRAFT" in 100 by 50: the width allows 100 / 0.8 / 6, about 20.8, which is less than 25.
    const float size = std::min(rect.Height() / 2,
                                rect.Width() / letter_width / static_cast<float>(text.size() + 1));
    // The size is stored in ten-thousandths; the limit of 1000 keeps the product at 10,000,000,
    // well within 32 bits.
    const qvFontRecord font{.face_name = u"Helvetica",
                            .size = static_cast<std::int32_t>(std::min(size, 1000.0f) * 10000),
                            .weight = 700};
    Text(text, qvString::FromWide(qvMakeFontKey(font)), color, rect,
         {.horizontal = qvTextLayout::Across::Center,
          .vertical = qvTextLayout::Down::Center,
          .single_line = true});
  }

  // A paper clip on a label.
  void FileAttachment() {
    const qvRectF rect = keys_.GetRect();
    // The icon is a square of 16 that hangs from the upper left corner and ignores the size of the
    // rectangle.
    const qvMatrix icon = qvMatrix::Translation(rect.left, rect.bottom - 16);
    qvPathBuilder label;
    // The pen is 20 twips, one point, so the inset of 0.5 keeps the whole stroke within the
    // square.
    label.AddRectangle(icon.BoundsOf({0.5f, 0.5f, 15.5f, 15.5f}));
    Paint(label, qvPen(20, 0), ColorOr(qvRGB(255, 255, 255)));
    qvPathBuilder clip;
    clip.MoveTo({11, 11});
    clip.LineTo({11, 5});
    clip.CurveTo({11, 1.5f}, {5, 1.5f}, {5, 5});
    clip.LineTo({5, 11.5f});
    clip.CurveTo({5, 14}, {9, 14}, {9, 11.5f});
    clip.LineTo({9, 5.5f});
    clip.CurveTo({9, 4}, {7, 4}, {7, 5.5f});
    clip.LineTo({7, 11});
    qvPathBuilder placed;
    placed.Append(*clip.Finish(), icon);
    Paint(placed, qvPen(16, 0));
  }

  // Only where a border is asked for in so many words.
  void Link() {
    if (keys_.Get("Border").IsEmpty() && keys_.Get("BS").IsEmpty()) return;
    const qvRectF rect = keys_.GetRect();
    // In user space rect.top is the lower edge, so this is the underline.
    const qvPointF below[] = {{rect.left, rect.top}, {rect.right, rect.top}};
    if (keys_.GetPart("BS").Get("S").IsName("U")) return Paint(MakeLine(below), pen_);
    qvPathBuilder frame;
    frame.AddRectangle(rect);
    Paint(frame, pen_);
  }

 private:
  float Number(std::string_view key) const { return static_cast<float>(keys_.Get(key).ToDouble()); }
  COLORREF ColorOr(COLORREF usual) const { return color_ != qvNoColor ? color_ : usual; }

  // Expects a path in user space; only the path is transformed, the pen width goes to the device
  // as it is. The early return also keeps Finish from being used on an empty path.
  void Paint(qvPathBuilder path, const qvPen& pen, COLORREF fill = qvNoColor) {
    if (path.IsEmpty() || (!pen.IsVisible() && fill == qvNoColor)) return;
    dc_.SelectPen(pen);
    dc_.SelectBrush(fill == qvNoColor ? qvFill::None() : qvFill::Solid(fill));
    dc_.DrawPath(path.Finish()->Transformed(to_page_), FillRule::Winding);
  }

  void Figure(qvPathBuilder outline) { Figure(std::move(outline), keys_.GetColor("IC")); }

  void Figure(qvPathBuilder outline, COLORREF fill) {
    const float radius = keys_.GetCloudRadius();
    if (radius > 0 && !outline.IsEmpty()) {
      outline = qvMakeCloud(*outline.Finish(), radius);
      // Changes the Painter's pen for good, so the callout of a cloudy free text gets round joins,
      // too.
      pen_.SetLineJoin(LineJoin::Round);
    }
    Paint(std::move(outline), pen_, fill);
  }

  void LineWithEnds(const Points& points) {
    Paint(MakeLine(points), pen_);
    const qvVariant ends = keys_.Get("LE");
    const CVariantArray* const names = ends.GetArray();
    // Ends are drawn only for a full pair of names, and only where two points give a direction.
    if (!names || names->GetCount() < 2 || points.size() < 2) return;
    End((*names)[0].Bytes(), points[0], points[1]);
    // The last point looks back to the one before it, so that the figure points out of the line at
    // this end as well.
    End((*names)[1].Bytes(), points.back(), points[points.size() - 2]);
  }

  void End(std::string_view name, qvPointF at, qvPointF from) {
    const auto end = std::ranges::find(line_ends, name, &LineEnd::name);
    // A name that is not in the table, "None" for example, draws nothing.
    if (end == std::end(line_ends)) return;
    qvPathBuilder figure = MakeLine(end->points, end->closed);
    if (end->points.empty()) figure.AddEllipse({-0.5f, -0.5f, 0.5f, 0.5f});
    const float size = LineEndSize(pen_);
    qvPathBuilder placed;
    // Scaling comes first, while the end is still at the origin; after the shift it would move the
    // figure away from its point.
    placed.Append(*figure.Finish(), qvMatrix::Scale(size, size).Then(Along(at, from)));
    // Takes only width and colour, so the caps and joins set on pen_ are not carried over.
    Paint(placed, qvPen(pen_.GetWidth(), pen_.GetColor()),
          end->closed ? keys_.GetColor("IC") : qvNoColor);
  }

  // Each piece of marked text, from the left end of its lower edge. Files give the corners line by
  // line, the upper ones first; some go round from the lower left one.
  template <class Visit>
  void ForEachQuad(Visit visit) const {
    Points corners = keys_.GetPoints("QuadPoints");
    if (corners.size() < 4) {
      const qvRectF r = keys_.GetRect();
      // In the usual order, upper corners first, so that the test below treats the rectangle like
      // any line of text.
      corners = {{r.left, r.bottom}, {r.right, r.bottom}, {r.left, r.top}, {r.right, r.top}};
    }
    // Fewer than four points left at the end are ignored. Long lists stop early when the work on
    // the page is over.
    for (std::size_t i = 0; i + 4 <= corners.size() && !qvPageWork::IsOver(); i += 4) {
      const qvPointF* const quad = &corners[i];
      // Compares the directions of the first and second pair. Line by line, (0,10) (50,10) (0,0)
      // (50,0) gives 50 * 50, so the lower edge is the second pair. Going round, (0,0) (50,0)
      // (50,10) (0,10) gives 50 * -50, so it is the first.
      const bool goes_round = (quad[1].x - quad[0].x) * (quad[3].x - quad[2].x) +
                                  (quad[1].y - quad[0].y) * (quad[3].y - quad[2].y) <
                              0;
      const qvPointF start = quad[goes_round ? 0 : 2];
      const qvPointF end = quad[goes_round ? 1 : 3];
      const qvMatrix along = Along(start, end);
      // The corner over the start, seen from the lower edge: its y is the height. It is negative
      // when that corner lies on the other side, which is why pen widths and the bulge take the
      // absolute value.
      const qvPointF above = along.Inverse().value_or(qvMatrix()).Apply(quad[goes_round ? 3 : 0]);
      visit(along, std::hypot(end.x - start.x, end.y - start.y), above.y);
    }
  }

  // A height of 16 points gives a line of one point. Without a colour of its own the mark is
  // black.
  qvPen RulePen(float height) const {
    return qvPen(qvPointsToTwips(std::fabs(height) / 16), ColorOr(0));
  }

  void Rule(float part_of_height) {
    ForEachQuad([&](const qvMatrix& along, float length, float height) {
      const float y = height * part_of_height;
      const qvPointF way[] = {along.Apply({0, y}), along.Apply({length, y})};
      Paint(MakeLine(way), RulePen(height));
    });
  }

  // Turned with the page, beside its own turn.
  void Text(const std::u16string& text, const qvString& font_key, COLORREF color,
            const qvRectF& box, qvTextLayout layout) {
    const qvRef<qvPDFFont> font = document_.CreateAppearanceFont(font_key);
    if (!font || text.empty() || box.IsEmpty()) return;
    layout.box = to_page_.BoundsOf(box);
    // An unturned page has a = 1 and b = 0, which gives 0. With a = 0 and b = 1 the result is -1
    // quarter turn, and the 4 added below makes it 3 for upright text.
    const double turn = std::atan2(-to_page_.b, to_page_.a);
    const int turns_of_page = static_cast<int>(std::lround(turn * 2 / std::numbers::pi));
    layout.quarter_turns = (layout.quarter_turns + turns_of_page + 4) % 4;
    // Kept to be put back after drawing, since text is cut at the annotation's rectangle and later
    // drawing must not be.
    const qvClipRef clip = dc_.State().clip;
    dc_.SetClipPath(qvClip::Rectangle(clip, to_page_.BoundsOf(keys_.GetRect())));
    dc_.SetTextRenderMode(TextRenderMode::Fill);
    qvFormatText(text, {{.length = text.size(), .font = font, .color = color}}, layout).Draw(dc_);
    dc_.SetClipPath(clip);
  }

  qvDC& dc_;
  qvReportDoc& document_;
  const qvAnnotationKeys& keys_;
  const qvMatrix to_page_;
  // Methods change it while they paint, so a Painter is good for one annotation only.
  qvPen pen_;
  bool has_round_ends_;
  COLORREF color_;
};

struct AppearanceKind {
  std::string_view subtype;
  void (Painter::*paint)();
  BlendMode blend_mode = BlendMode::Normal;
};
// The test for support and the drawing both search this table, so one new row serves both.
// Highlight multiplies so that the text under the mark stays readable.
constexpr AppearanceKind appearance_kinds[] = {
    {"Link", &Painter::Link},
    {"Text", &Painter::Note},
    {"FreeText", &Painter::FreeText},
    {"Line", &Painter::Line},
    {"Square", &Painter::Square},
    {"Circle", &Painter::Circle},
    {"Polygon", &Painter::Polygon},
    {"PolyLine", &Painter::PolyLine},
    {"Ink", &Painter::Ink},
    {"Highlight", &Painter::Highlight, BlendMode::Multiply},
    {"Underline", &Painter::Underline},
    {"StrikeOut", &Painter::StrikeOut},
    {"Squiggly", &Painter::Squiggly},
    {"Caret", &Painter::Caret},
    {"Stamp", &Painter::Stamp},
    {"FileAttachment", &Painter::FileAttachment},
};

}  // namespace

bool qvHasStandardAppearance(std::string_view subtype) {
  return std::ranges::find(appearance_kinds, subtype, &AppearanceKind::subtype) !=
         std::end(appearance_kinds);
}

void qvDrawStandardAppearance(qvDC& dc, qvReportDoc& document, const qvAnnotationKeys& keys,
                              const qvMatrix& to_page, const qvStandardLook& look) {
  const auto kind =
      std::ranges::find(appearance_kinds, keys.Get("Subtype").Bytes(), &AppearanceKind::subtype);
  // Without CA the annotation is opaque, and values above 1 count as 1. At 0 or below the function
  // returns before it touches the device.
  const auto opacity = static_cast<float>(std::min(keys.Get("CA").ToDouble(1), 1.0));
  if (kind == std::end(appearance_kinds) || opacity <= 0) return;
  qvTransparency transparency;
  transparency.stroke_alpha = transparency.fill_alpha = opacity;
  // Normal in the look means no choice, so it cannot turn off the Multiply of a highlight.
  const bool has_own = look.blend_mode != BlendMode::Normal;
  transparency.blend_mode = has_own ? look.blend_mode : kind->blend_mode;
  dc.SetTransparency(transparency);
  dc.SetColors(nullptr, nullptr);
  Painter painter(dc, document, keys, to_page, look.corners);
  (painter.*kind->paint)();
  // Only the transparency is reset; the pen and brush last selected remain on the device.
  dc.SetTransparency({});
}

// A margin in user space units, as an upper bound: the parts are added up as if all pointed the
// same way.
float qvStandardReach(const qvAnnotationKeys& keys, const qvStandardLook& look) {
  const auto length = [&](std::string_view key) {
    return static_cast<float>(std::fabs(keys.Get(key).ToDouble()));
  };
  if (keys.Get("Subtype").IsName("Highlight")) {
    if (look.corners.GetLineCap() != LineCap::Round) return 0;
    // The ends of a mark bulge by a part of its height, whichever way it stands.
    const std::vector<qvPointF> corners = keys.GetPoints("QuadPoints");
    // Without a full quad the painter marks the rectangle instead, so its height counts here.
    float height = corners.size() < 4 ? keys.GetRect().Height() : 0;
    for (std::size_t i = 0; i + 4 <= corners.size(); i += 4) {
      const auto distance = [&](std::size_t to) {
        return std::hypot(corners[i + to].x - corners[i].x, corners[i + to].y - corners[i].y);
      };
      // Seen from the first corner, one of these is the side and the other the diagonal, depending
      // on the order of the corners. The smaller is the height: 10, not 51, for a quad of 50 by
      // 10.
      height = std::max(height, std::min(distance(2), distance(3)));
    }
    // The curve reaches 3/16 of the height, so a fifth covers it with little to spare: 4 against
    // 3.75 for a height of 20.
    return height / 5;
  }
  const qvPen pen = keys.GetPen();
  const bool has_ends = keys.Get("LE").GetArray() != nullptr;  // those of a callout lie inside
  // A pen of 2 points gives 12 for the figure and 2 for its stroke.
  const float ends = !has_ends ? 0 : LineEndSize(pen) + qvTwipsToPoints(pen.GetWidth());
  const bool lies_inside = keys.Get("Subtype").IsName("FreeText");  // its cloud, too
  // The outer end of a leader lies at LL plus LLE, as in Painter::Line: 20 and 5 give 25.
  return ends + length("LL") + length("LLE") + (lies_inside ? 0 : keys.GetCloudRadius());
}

// ---- Notes ----

qvRectF qvStandardNoteIcon(const qvRectF& place) {
  // Only the upper left corner of the place is used. The size is 20 units for each step of the 16
  // by 19 grid on which the sheet is drawn, so the icon is not distorted.
  return {place.left, place.top, place.left + 320, place.top + 380};
}

void qvDrawNoteIcon(qvDC& dc, const qvRectF& place, int sign, COLORREF paper, COLORREF ink) {
  // The sheet is 16 wide and 19 high; signs are strokes between two points.
  struct Stroke {
    qvPointF from, to;
  };
  static constexpr Stroke lines[] = {{{3, 7}, {13, 7}}, {{3, 10}, {13, 10}}, {{3, 13}, {10, 13}}};
  static constexpr Stroke tick[] = {{{4, 11}, {7, 14}}, {{7, 14}, {12, 7}}};
  static constexpr Stroke cross[] = {{{4, 7}, {12, 15}}, {{12, 7}, {4, 15}}};
  static constexpr Stroke plus[] = {{{8, 7}, {8, 15}}, {{4, 11}, {12, 11}}};
  static constexpr Stroke pointer[] = {
      {{3, 11}, {12, 11}}, {{9, 8}, {12, 11}}, {{9, 14}, {12, 11}}};
  // The sign passed in is the index here, so changing the order changes what callers get.
  static constexpr std::span<const Stroke> signs[] = {lines, tick, cross, plus, pointer};
  static constexpr qvPointF sheet[] = {{1, 1}, {11, 1}, {15, 5}, {15, 18}, {1, 18}};

  // Stretches the grid over the place: at 320 by 380 the point (8, 7) lands 160 to the right and
  // 140 down.
  const qvMatrix fit{place.Width() / 16.0, 0, 0, place.Height() / 19.0, place.left, place.top};
  dc.SelectPen(qvPen(15, ink));
  dc.SelectBrush(qvFill::Solid(paper));
  dc.DrawPath(MakeLine(sheet, true).Finish()->Transformed(fit), FillRule::Winding);

  qvPathBuilder strokes;
  // A number out of range draws the nearest sign: 9 gives the pointer and -1 the lines.
  for (const Stroke& stroke : signs[std::clamp<int>(sign, 0, std::size(signs) - 1)]) {
    strokes.MoveTo(stroke.from);
    strokes.LineTo(stroke.to);
  }
  // The signs are open strokes, and the paper brush still selected would fill the area between
  // them. The pen stays the same as for the sheet.
  dc.SelectBrush(qvFill::None());
  dc.DrawPath(strokes.Finish()->Transformed(fit), FillRule::Winding);
}
