/*
 * Finds out where an object paints and in which colour by letting it draw into a device that
 * records shapes instead of pixels. The recorded shape has boxes for glyphs, rectangles and
 * pictures, strokes for outlines, and areas for filled figures. Questions are first put to the box
 * around the object, and the shape is looked at when boxes overlap. The shape is drawn once and
 * then kept, so the object must neither change nor go away in the meantime.
 */
#include "report/content/writing/object_ink.h"

#include <algorithm>

#include "dc/device.h"
#include "report/text/object/text.h"

namespace {

constexpr float unseen = 2;  // twips

// By more than anybody sees, like the end of an underline beneath the next sign.
bool Overlap(const qvRectF& a, const qvRectF& b) {
  // Both limits must be passed: a shared strip of 10 by 50 twips counts, but 2 by 1000 is too thin
  // and 15 by 20 too small.
  constexpr float unseen_area = 400;  // a point each way
  const qvRectF shared = a.Intersected(b);
  return std::min(shared.Width(), shared.Height()) > unseen &&
         shared.Width() * shared.Height() > unseen_area;
}

// The boxes of neighbours in a line reach into each other, but not so the letters themselves.
bool CoverEachOther(const qvRectF& letter, const qvRectF& other) {
  // Measured by the smaller of the two: letters 100 and 60 wide must share more than 15 in width,
  // and a quarter of the lower height as well.
  const qvRectF shared = letter.Intersected(other);
  return shared.Width() > std::min(letter.Width(), other.Width()) / 4 &&
         shared.Height() > std::min(letter.Height(), other.Height()) / 4;
}

// Further than the corners of usual figures.
float GetReach(const qvPen& pen) {
  // Half the width would be the line itself, and the rest leaves room for corners. A pen of 20
  // reaches 15, one of 4 is raised from 3 to 10.
  constexpr float thinnest = 10, corner = 0.75f;
  return std::max(pen.GetWidth() * corner, thinnest);
}

}  // namespace

// Everything draws itself, so this needs to know no kinds of objects.
class qvObjectInk::Finder : public qvDC {
 public:
  // Also what is being typed, but no marks of an editor.
  Finder() { purpose = DrawingPurpose::ViewExport; }

  void DrawPath(const qvPathRef& path, FillRule rule) override {
    const qvPen& pen = State().pen;
    const bool fills = State().fill.IsVisible(), strokes = pen.IsVisible() && pen.GetWidth() > 0;
    // Colours are added before any part, as AddColor tells the first one by the shape being empty.
    // A brush has no single colour.
    if (fills) AddColor(State().fill.brush ? qvNoColor : State().fill.color);
    if (strokes) AddColor(pen.GetColor());
    if (!fills && !strokes) return;
    constexpr std::size_t most_points = 1000;
    const float reach = strokes ? GetReach(pen) : unseen;
    if (fills && path->AsRectangle() && !State().fill.brush && State().transparency.IsPlain())
      shape_.opaque.push_back(Clip(path->Bounds()));
    // A filled rectangle is its own box, and a path with very many points is taken for its box to
    // save the work of going through its lines.
    if ((fills && path->AsRectangle()) || path->Points().size() > most_points) {
      const float line = strokes ? reach : 0;
      return AddPart(path->Bounds().Inflated(line, line));
    }
    if (fills) shape_.areas.push_back({path, rule});
    for (const qvPath::Polygon& figure : path->Flattened(5)) {
      for (std::size_t i = 1; i < figure.points.size(); ++i)
        AddLine(figure.points[i - 1], figure.points[i], reach);
      // Filling closes a figure even where the path leaves it open, so the closing edge belongs to
      // the outline.
      if (!figure.points.empty() && (figure.closed || fills))
        AddLine(figure.points.back(), figure.points.front(), reach);
    }
  }

  bool NeedsImage(const qvRectF& box) override {
    AddColor(qvNoColor);
    AddPart(box);
    // The box is all that is wanted of a picture, so its pixels are declined.
    return false;
  }

  float DrawText(const qvTextRun& run) override {
    // While this is set, TakeText breaks the text down to its codes; at other times it refuses the
    // text.
    is_in_run_ = true;
    const float end = TakeRun(run);
    is_in_run_ = false;
    return end;
  }
  bool TakeText(const qvContentText& text) override {
    if (is_in_run_) DrawCodes(text);
    return is_in_run_;
  }
  void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em_to_page,
                  std::span<const qvPlacedGlyph> glyphs) override {
    const TextRenderMode mode = State().text_render_mode;
    if (!qvPaintsText(mode)) return;
    if (qvFillsText(mode)) AddColor(State().text_color);
    if (qvStrokesText(mode)) AddColor(State().pen.GetColor());
    const float reach = qvStrokesText(mode) ? GetReach(State().pen) : 0;
    const double unit = 1.0 / face->UnitsPerEm();
    // From units of the font to em and on to the page: with 2048 units, a height of 1024 becomes
    // half an em. The place of the glyph is added afterwards.
    const qvMatrix matrix = qvMatrix::Scale(unit, unit).Then(em_to_page);
    for (const qvPlacedGlyph& glyph : glyphs) {
      const qvPathRef outline = face->Outline(glyph.glyph);
      if (outline->IsEmpty()) continue;
      const qvRectF box = matrix.BoundsOf(outline->Bounds()).Offset(glyph.x, glyph.y);
      AddPart(box.Inflated(reach, reach));
    }
  }
  void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                          const qvMatrix& glyph_to_page) override {
    constexpr int deepest = 4;
    // A glyph procedure may show text whose glyphs are procedures again, even itself; the depth
    // ends that.
    if (!GetOwner() || glyph_depth_ >= deepest) return;
    ++glyph_depth_;
    RunGlyphProcedure(content, resources, glyph_to_page);
    --glyph_depth_;
  }

  Shape Take() {
    if (has_several_colors_) shape_.color = qvNoColor;
    return std::move(shape_);
  }

 private:
  void AddColor(COLORREF color) {
    const bool is_first = shape_.parts.empty() && shape_.lines.empty() && shape_.color == qvNoColor;
    // Once set, this stays set. Fill and stroke in two colours, a brush, a picture or any
    // transparency leave the object without a plain colour.
    has_several_colors_ |= color == qvNoColor || !State().transparency.IsPlain() ||
                           (!is_first && color != shape_.color);
    shape_.color = color;
  }

  qvRectF Clip(qvRectF part) const {
    for (const qvClip* clip = State().clip.get(); clip; clip = clip->GetParent().get()) {
      // A hole can't be taken out of a rectangle and leave one, so holes are passed over and a
      // part may come out larger than what is seen of it.
      if (clip->GetKind() != qvClip::Kind::Hole) part = part.Intersected(clip->GetRectangle());
    }
    return part;
  }

  void AddPart(const qvRectF& part) {
    if (const qvRectF seen = Clip(part); !seen.IsEmpty()) shape_.parts.push_back(seen);
  }

  void AddLine(qvPointF from, qvPointF to, float reach) {
    const Stroke line{from, to, reach};
    if (!Clip(line.GetBox()).IsEmpty()) shape_.lines.push_back(line);
  }

  Shape shape_;
  bool has_several_colors_ = false;
  bool is_in_run_ = false;
  int glyph_depth_ = 0;
};

qvObjectInk::qvObjectInk(qvPDFObject& object)
    : object_(&object), is_text_(object.GetType() == qvObjectTypeText) {
  // Text has to be drawn at once to get its box from the glyphs; other objects are drawn when
  // their shape is first asked for.
  if (is_text_) {
    // Letters may reach far beyond the height that their font claims.
    for (const qvRectF& part : GetShape().parts)
      box_ = box_.United(part);
    return;
  }
  const float reach = object.GetPen().IsVisible() ? GetReach(object.GetPen()) : 0;
  box_ = object.GetCoveredRect().Inflated(reach, reach);
  for (const qvClip* clip = object.GetClip().get(); clip; clip = clip->GetParent().get()) {
    if (clip->GetKind() != qvClip::Kind::Hole) box_ = box_.Intersected(clip->GetRectangle());
  }
}

const qvObjectInk::Shape& qvObjectInk::GetShape() const {
  // The cache is filled from const methods, so even a question may draw the object.
  if (shape_) return *shape_;
  Finder finder;
  object_->Draw(finder);
  return shape_.emplace(finder.Take());
}

qvRectF qvObjectInk::Stroke::GetBox() const {
  // The ends may come in either order, and a level line has no height until it is inflated: 100
  // long with a reach of 10, it becomes 120 by 20.
  return qvRectF{from.x, from.y, to.x, to.y}.Normalized().Inflated(reach, reach);
}

// By more than anybody sees.
bool qvObjectInk::Stroke::Crosses(const qvRectF& box) const {
  // The box of a slanting line is mostly empty, so the line itself is tested too.
  return Overlap(GetBox(), box) && qvLineCrosses(from, to, box.Inflated(reach, reach));
}

bool qvObjectInk::Shape::IsOn(const qvRectF& part, bool are_letters) const {
  const qvPointF middle{(part.left + part.right) / 2, (part.top + part.bottom) / 2};
  const auto overlap = are_letters ? CoverEachOther : Overlap;
  return std::ranges::any_of(parts, [&](const qvRectF& one) { return overlap(part, one); }) ||
         std::ranges::any_of(lines, [&](const Stroke& line) { return line.Crosses(part); }) ||
         std::ranges::any_of(
             areas, [&](const Area& area) { return area.path->Contains(middle, area.rule); });
}

bool qvObjectInk::PaintsOn(const qvRectF& area) const {
  return Overlap(box_, area) && GetShape().IsOn(area, false);
}

bool qvObjectInk::IsOrderSeen(const qvObjectInk& other) const {
  if (!Overlap(box_, other.box_)) return false;
  const Shape &own = GetShape(), &others = other.GetShape();
  // Two things in the same plain colour look alike in either order. qvNoColor says nothing about
  // being equal, so it is left out.
  if (own.color != qvNoColor && own.color == others.color) return false;
  const auto lie_on = [&](const std::vector<qvRectF>& parts, const Shape& shape) {
    return std::ranges::any_of(
        parts, [&](const qvRectF& part) { return shape.IsOn(part, is_text_ && other.is_text_); });
  };
  const auto boxes_of = [](const Shape& shape) {
    std::vector<qvRectF> boxes;
    for (const Stroke& line : shape.lines)
      boxes.push_back(line.GetBox());
    return boxes;
  };
  const auto find_near = [&](const std::vector<qvRectF>& parts, const qvRectF& box) {
    std::vector<qvRectF> near;
    std::ranges::copy_if(parts, std::back_inserter(near),
                         [&](const qvRectF& part) { return Overlap(part, box); });
    return near;
  };
  // Asked both ways, as a small part within a large area is found only from the side of the small
  // one. Lines among themselves are compared by the boxes of the own ones, which may make a
  // slanting line count for more than it covers.
  return lie_on(find_near(own.parts, other.box_), others) ||
         lie_on(find_near(others.parts, box_), own) ||
         (!own.lines.empty() && !others.lines.empty() &&
          lie_on(find_near(boxes_of(own), other.box_), others));
}
