/*
 * Answers questions about kept drawings, such as where they reach and what their clip takes, and
 * draws them again on a device or into a PNG. Clips and paths are held in coordinates that count
 * from the viewport origin, and ToPage takes them to the page before they are compared with it.
 * qvOpenGroups works the clip and transparency of open groups into what the device draws now,
 * which needs Begin and End in pairs.
 */
#include "report/export/kept_drawing.h"

#include <algorithm>
#include <cmath>

#include "report/export/picture_files.h"

// The origin goes first because the clip counts from it: after a move, even the same clip has to
// be set again.
void qvDrawingSurroundings::ApplyTo(qvDC& dc) const {
  const bool has_moved = dc.SetViewportOrigin(origin) != origin;
  if (has_moved || dc.State().clip != clip) dc.SetClipPath(clip);
  dc.SetTransparency(transparency);
}

qvRectF qvKeptDrawing::Box() const {
  return ToPage(path ? path->Bounds() : image->placement.BoundsOf({0, 0, 1, 1}));
}

// An upper bound: holes are skipped, since they only take away, and other clip parts count by
// their rectangle, widened by 1.
qvRectF qvKeptDrawing::Reach() const {
  constexpr float thinnest = 10;  // what has no width is painted all the same
  const float reach = std::max(path && pen.IsVisible() ? pen.GetReach() : 0, path ? thinnest : 0);
  qvRectF box = Box().Inflated(reach, reach);
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    if (part->GetKind() != qvClip::Kind::Hole)
      box = box.Intersected(ToPage(part->GetRectangle().Normalized()).Inflated(1, 1));
  }
  return box;
}

// Multiplied in 64 bits, as 50000 x 50000 pixels would overflow an int.
bool qvKeptDrawing::IsLargePicture() const {
  return image && std::int64_t{image->rows->Width()} * image->rows->Height() > 2'000'000;
}

void qvKeptDrawing::Replay(qvDC& dc) const {
  ApplyTo(dc);
  dc.SelectBrush(fill);
  if (!path) return dc.DrawImage(*image);
  dc.SelectPen(pen);
  dc.DrawPath(path, rule);
}

bool qvKeptDrawing::IsClipped(const qvRectF& page) const {
  return Clips(Box().Inflated(1, 1).Intersected(page));
}

bool qvDrawingSurroundings::Clips(const qvRectF& box) const {
  constexpr float tolerance = 10;
  // Errs towards true: a hole counts by its rectangle, and a part whose path is no rectangle
  // counts wherever it lies. A rectangle may fall short by 10: with one from 0 to 1000, a box that
  // ends at 1008 is unclipped, one that ends at 1012 is clipped.
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    const qvRectF area = ToPage(part->GetRectangle().Normalized());
    if (part->GetKind() == qvClip::Kind::Hole) {
      if (!area.Intersected(box).IsEmpty()) return true;
    } else if ((part->GetPath() && !part->GetPath()->AsRectangle()) ||
               area.Inflated(tolerance, tolerance).Intersected(box) != box) {
      return true;
    }
  }
  return false;
}

// True with nothing changed when the drawing doesn't qualify; a visible pen rules it out because
// the outline would follow the new edges. The clip can go only after the whole chain proved
// rectangular and was worked into the cut.
bool qvKeptDrawing::CutRectangle(const qvRectF& page) {
  std::optional<qvRectF> rectangle = path ? path->AsRectangle() : std::nullopt;
  if (!rectangle || pen.IsVisible() || fill.style != FillStyle::Solid) return true;
  const qvRectF whole = rectangle->Normalized();
  if (whole.IsEmpty()) return true;
  qvRectF cut =
      whole.Intersected(page.Offset(static_cast<float>(origin.x), static_cast<float>(origin.y)));
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    if (part->GetKind() != qvClip::Kind::Rectangle) return true;
    cut = cut.Intersected(part->GetRectangle().Normalized());
  }
  clip = nullptr;
  if (cut != whole) {
    qvPathBuilder smaller;
    smaller.AddRectangle(cut);
    path = smaller.Finish();
  }
  return !cut.IsEmpty();
}

// Needs an image. The placement maps the unit square, so b and c are the slant over the whole
// picture.
bool qvKeptDrawing::IsUprightPicture() const {
  const qvMatrix& placement = image->placement;
  return placement.a > 0 && placement.d > 0 && std::fabs(placement.b) < 1 &&
         std::fabs(placement.c) < 1;
}

bool qvKeptDrawing::IsOpaquePicture() const {
  return image && !image->mask && !image->stencil && transparency.IsOpaque() && IsUprightPicture();
}

// A few heights tell.
bool qvKeptDrawing::FillsWhatItWindsTwice() const {
  if (!path || !fill.IsVisible() || rule != FillRule::Winding) return false;
  constexpr std::size_t fewest_points = 5;
  constexpr int heights = 7;
  constexpr float least_width = 40;
  const qvRectF box = path->Bounds();
  if (path->Points().size() < fewest_points || box.Width() < least_width) return false;
  const auto figures = path->Flattened(10);
  std::vector<std::pair<float, int>> crossings;
  // Adds up the winding along seven lines, so an overlap between them goes unseen. Two overlapping
  // squares of one direction give 1, 2, 1, and the 2 is what even-odd leaves open; a ring of
  // opposite directions gives 1, 0, 1.
  for (int step = 0; step < heights; ++step) {
    const float y = box.top + box.Height() * (static_cast<float>(step) + 0.5f) / heights;
    crossings.clear();
    for (const qvPath::Polygon& figure : figures) {
      for (std::size_t i = 0; i < figure.points.size(); ++i) {
        const qvPointF a = figure.points[i], b = figure.points[(i + 1) % figure.points.size()];
        // Also skips level edges, which would divide by zero below.
        if ((a.y < y) == (b.y < y)) continue;
        const float x = a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
        if (std::isfinite(x)) crossings.emplace_back(x, a.y < y ? 1 : -1);
      }
    }
    std::ranges::sort(crossings);
    int turns = 0;
    for (std::size_t i = 0; i + 1 < crossings.size(); ++i) {
      turns += crossings[i].second;
      if (turns != 0 && turns % 2 == 0 &&
          crossings[i + 1].first - crossings[i].first >= least_width)
        return true;
    }
  }
  return false;
}

// ---- Groups ----

qvDrawingSurroundings qvOpenGroups::GetSurroundings() {
  const qvPoint origin = dc_.GetViewportOrigin();
  qvDrawingSurroundings now{dc_.State().clip, dc_.State().transparency, origin};
  if (groups_.empty()) return now;
  OpenGroup& group = groups_.back();
  const qvDrawingSurroundings& outside = group.outside;
  if (outside.origin != origin) {
    const auto shift =
        qvMatrix::Translation(origin.x - outside.origin.x, origin.y - outside.origin.y);
    now.clip = qvClip::Joined(qvClip::Moved(outside.clip, shift), now.clip);
  } else {
    // Joined anew only when the inner clip changes, so successive drawings share one clip and
    // ApplyTo needn't set it again. The optional starts empty, which tells "not joined yet" from
    // "no clip".
    if (group.inner_clip != now.clip) group.joined_clip = qvClip::Joined(outside.clip, now.clip);
    group.inner_clip = std::exchange(now.clip, group.joined_clip);
  }
  qvTransparency& own = now.transparency;
  // A group's fill alpha counts for strokes too: 0.8 within a group of 0.5 becomes 0.4. Blend mode
  // and mask don't multiply; the innermost one that is set holds.
  own.fill_alpha *= outside.transparency.fill_alpha;
  own.stroke_alpha *= outside.transparency.fill_alpha;
  if (own.blend_mode == BlendMode::Normal) own.blend_mode = outside.transparency.blend_mode;
  if (!own.soft_mask) own.soft_mask = outside.transparency.soft_mask;
  return now;
}

void qvOpenGroups::Begin(const qvDC::Group& group) {
  dc_.SaveState();
  dc_.State().transparency = group.transparency;
  // Taken before the push, so that the enclosing groups are worked in. The state is then cleared,
  // or members would count the group's values twice.
  groups_.push_back({GetSurroundings()});
  dc_.State().transparency = {};
  dc_.State().clip = nullptr;
}

void qvOpenGroups::End() {
  if (groups_.empty()) return;
  groups_.pop_back();
  dc_.RestoreState();
}

// ---- As a picture ----

namespace {

// Null when there is no memory for it.
std::unique_ptr<qvCanvas> MakeCanvasFor(const qvRectF& area, double dots_per_inch) {
  constexpr double most_pixels = 20e6, longest_side = 16000;
  const double width = area.Width(), height = area.Height();
  // Pixels per twip. A square of 14400 twips at 600 dots per inch would need 36 million pixels, so
  // the area limit brings its side down from 6000 to 4472.
  const double scale =
      std::min({std::max(dots_per_inch, 1.0) / 1440.0, std::sqrt(most_pixels / (width * height)),
                longest_side / std::max(width, height)});
  const auto pixels = [=](double twips) {
    return std::max(static_cast<int>(std::lround(twips * scale)), 1);
  };
  try {
    auto canvas = std::make_unique<qvCanvas>(pixels(width), pixels(height));
    canvas->SetMatrix(
        qvMatrix::Translation(-area.left, -area.top)
            .Then(qvMatrix::Scale(canvas->Width() / width, canvas->Height() / height)));
    return canvas;
  } catch (const qvResultException&) {
    return nullptr;
  }
}

}  // namespace

std::optional<qvRenderedDrawings> qvRenderDrawings(
    std::span<const std::shared_ptr<const qvKeptDrawing>> drawings, const qvRectF& area,
    double dots_per_inch, const qvDC& source) {
  const std::unique_ptr<qvCanvas> canvas =
      area.IsEmpty() ? nullptr : MakeCanvasFor(area, dots_per_inch);
  if (!canvas) return std::nullopt;
  qvDrawOnCanvas(source, *canvas, [&](qvDC& dc) {
    for (const auto& drawing : drawings)
      drawing->Replay(dc);
  });
  return qvRenderedDrawings{qvMakeImageFile(*canvas).bytes, {canvas->Width(), canvas->Height()}};
}
