/*
 * Turns paths, strokes, glyphs, pictures and finished groups into rows of coverage, and lays those
 * rows on a stack of pixel layers. A drawing call first hands its ink to State::TakeInk, then
 * limits itself to the clip box, and its rows end in PaintRow, either directly or through the
 * coverage sink that State implements. The bottom layer is the surface; BeginGroup pushes another,
 * and EndGroup or EndMask pops it and paints it below or turns it into a mask. One budget of work
 * runs through it all, and once it is used up TakeInk and PixelsOf turn further drawing away.
 */
#include "platform/canvas/canvas.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "platform/base.h"
#include "platform/canvas/coverage.h"
#include "platform/canvas/glyphs.h"
#include "platform/canvas/paint.h"
#include "platform/canvas/picture.h"
#include "platform/canvas/stroker.h"
#include "platform/page_work.h"

namespace {

// The layers of open groups may hold so many times the pixels of the surface; of a large one,
// fewer. Groups beyond that are drawn as they come.
constexpr std::size_t most_layers = 64;
// The limit is most_layer_pixels, held between 6 and 64 times the surface. A surface of 1 << 20
// pixels gets 64 times its size, one of 1 << 22 gets 16 times, and from about 11 million pixels on
// it is 6 times.
constexpr std::size_t least_layers = 6;
constexpr std::size_t most_layer_pixels = 1 << 26;

// What things cost, roughly, in pixels of a plain opaque fill.
constexpr std::int64_t work_of_a_row = 128;
constexpr std::int64_t work_of_a_mixed_pixel = 8;
constexpr std::int64_t work_of_a_blended_pixel = 96;
constexpr std::int64_t work_of_a_mask_pixel = 8;
constexpr std::int64_t work_of_a_picture_byte = 8;

std::int64_t AreaOf(const qvRect& box) {
  return std::int64_t{box.Width()} * box.Height();
}

// The weights add up to 256, so white stays 255 and pure red gives 77. Opacity is ignored: for a
// premultiplied pixel the result is already scaled by it.
std::uint32_t LuminosityOf(std::uint32_t color) {
  return ((color >> 16 & 255) * 77 + (color >> 8 & 255) * 151 + (color & 255) * 28 + 128) >> 8;
}

// The pixels that a rectangle touches, within others. Edges that miss a pixel by less than
// rounding does don't touch it.
qvRect PixelsAround(const qvRectF& r, const qvRect& within) {
  // Edges of 10.998 and 20.002 give the pixels 11 to 20, not 10 to 21.
  constexpr float rounding = 1.0f / 256;
  // Limits the value before the cast, so that huge coordinates can't overflow an int. A rectangle
  // of NaNs gets low for both edges and comes out empty.
  const auto place = [](float value, int low, int high) {
    if (!(value > static_cast<float>(low))) return low;  // and what is no number
    return value < static_cast<float>(high) ? static_cast<int>(value) : high;
  };
  const qvRect box{place(std::floor(r.left + rounding), within.left, within.right),
                   place(std::floor(r.top + rounding), within.top, within.bottom),
                   place(std::ceil(r.right - rounding), within.left, within.right),
                   place(std::ceil(r.bottom - rounding), within.top, within.bottom)};
  return box.IsEmpty() ? qvRect() : box;
}

std::uint8_t ToByte(float part) {
  return static_cast<std::uint8_t>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f);
}

using Coverage = const std::uint8_t*;  // null = all of it

// As null means full coverage, the other operand is returned as it is, without a copy. Otherwise
// the pointer leads into result and holds until that row is written again. The result may be one
// of the operands, since each byte is read before it is replaced.
Coverage Multiplied(Coverage a, Coverage b, int count, std::vector<std::uint8_t>& result) {
  if (!a || !b) return a ? a : b;
  if (result.size() < static_cast<std::size_t>(count)) result.resize(count);
  for (int i = 0; i < count; ++i) {
    result[i] = static_cast<std::uint8_t>(qvScaleByte(a[i], b[i]));
  }
  return result.data();
}

}  // namespace

// ---- Layers --------------------------------------------------------------------

struct qvCanvas::Layer {
  // In pixels of the surface, for groups as well; pixels and shape hold its rows without gaps.
  qvRect box;
  std::vector<std::uint32_t> pixels;
  // What was touched at all; kept in groups that stand in a knockout group.
  std::vector<std::uint8_t> shape;
  bool isolated = true;
  bool knockout = false;
  bool gray = false;
  // Such a layer stays on the stack all the same, so that each end of a group finds its own
  // beginning, with the matrix and clip to restore.
  bool drawn_below = false;  // has no pixels of its own
  // As they were when the group began.
  qvMatrix matrix;
  qvCanvasClip clip;

  // The point must lie in the box. With a box from (10, 5) that is 20 wide, (13, 7) is at 2 * 20 +
  // 3 = 43.
  std::size_t Index(int x, int y) const {
    return static_cast<std::size_t>(y - box.top) * box.Width() + (x - box.left);
  }
};

struct qvCanvas::State : qvCoverageSink {
  State(int w, int h) : width(w), height(h) {}

  int width;
  int height;
  std::vector<Layer> layers;  // the surface, then the open groups
  // Not always the last: FindTop passes over groups that are drawn below.
  std::size_t top = 0;        // the one that is drawn on
  // Sum of the pixels of open groups; the surface is not counted.
  std::size_t layer_pixels = 0;
  qvMatrix matrix;
  qvCanvasClip clip;
  std::int64_t work_left = endless_work;
  std::int64_t next_look = endless_work;  // at the clock: when so much is left

  qvCoverage coverage;
  qvStroker stroker;

  // ---- Painting rows ----
  const qvInk* ink = nullptr;
  std::uint32_t color = 0;  // of the ink; with its opacity where rows are painted plainly
  std::uint8_t opacity = 255;
  bool plain = true;  // no blending, no knockout
  // Scratch rows, kept between calls so that they needn't be allocated for each row. Their
  // contents mean nothing once a row is painted.
  std::vector<std::uint8_t> clipped_row;
  std::vector<std::uint8_t> touched_row;
  std::vector<std::uint8_t> shown_row;
  std::vector<std::uint32_t> source_row;
  std::vector<std::uint32_t> backdrop_row;

  // False when nothing would change.
  bool TakeInk(const qvInk& new_ink);
  // Coverage says how much of the ink shows. What the ink touches is the same, unless it is said
  // extra: only knockout groups tell the two apart.
  void PaintRow(int y, int x, int count, Coverage coverage, Coverage touched = nullptr);
  void BlendRow(int y, int x, int count, Coverage shown, Coverage touched);
  // What the elements of a layer are laid over: all that the layer and those below it show.
  void ReadBackdrop(std::size_t layer, int y, int x, std::span<std::uint32_t> pixels) const;

  void Partly(int y, int x, std::span<const std::uint8_t> part) override {
    PaintRow(y, x, static_cast<int>(part.size()), part.data());
  }
  void Wholly(int y, int x, int count) override { PaintRow(y, x, count, nullptr); }

  // False when the surface has nothing more to spend, or the page that is drawn no time.
  bool HasWork();
  void FillPixels(const qvRect& box);
  void FindTop();
  Layer TakeLayer();
};

// Asks for the time only when work_left has sunk to next_look, then sets the next look 1 << 24
// lower. With 50,000,000 to spend, the first call looks at once and the next look comes at
// 33,222,784. When time is over the budget becomes 0, which also stops all later calls until
// SetWorkLeft.
bool qvCanvas::State::HasWork() {
  constexpr std::int64_t work_between_looks = 1 << 24;
  if (work_left > 0 && work_left <= next_look) {
    next_look = work_left - work_between_looks;
    if (qvPageWork::IsOver()) work_left = 0;
  }
  return work_left > 0;
}

// Must come before any PaintRow, and again after the top layer changes, since plain depends on
// that layer. Only a pointer to the ink is kept, so the ink and its source have to live until the
// last row is painted.
bool qvCanvas::State::TakeInk(const qvInk& new_ink) {
  ink = &new_ink;
  opacity = ToByte(ink->opacity);
  // The curves work on straight colours, so they come before the multiplication.
  color = qvPremultiplied(ink->curves ? ink->curves->Apply(ink->color) : ink->color);
  const Layer& layer = layers[top];
  // A layer that keeps a shape can't be painted plainly, because only BlendRow updates the shape.
  plain = ink->blend == BlendMode::Normal && !layer.knockout && layer.shape.empty();
  // Only here does the opacity go into the colour. In all other cases PaintRow puts it into the
  // coverage, so it is never applied twice.
  if (plain && !ink->source) color = qvScalePixel(color, opacity);
  // In a knockout group even what can't be seen takes away what was there.
  const bool shows = opacity != 0 && (ink->source || ink->color >> 24 != 0);
  return HasWork() && !clip.box.IsEmpty() && (shows || layer.knockout);
}

// The piece must lie within the clip box, and so within the top layer. The order matters: the clip
// narrows both what shows and what is touched, while the ink's mask and opacity afterwards narrow
// only what shows.
void qvCanvas::State::PaintRow(int y, int x, int count, Coverage shown, Coverage touched) {
  if (clip.mask) {
    // The mask has a box of its own, which may be larger than the clip's, so the row is addressed
    // from the mask's left edge.
    const Coverage open = clip.mask->Row(y) + (x - clip.mask->box.left);
    if (touched) touched = Multiplied(touched, open, count, touched_row);
    shown = Multiplied(shown, open, count, clipped_row);
  }
  // Taken after the clip but before the ink's mask: a knockout group loses what lies under the
  // element even where the mask hides it.
  if (!touched) touched = shown;
  if (ink->mask) {
    const qvMask& mask = *ink->mask;
    // Starts with the value outside the mask, then copies the part that overlaps. For a mask from
    // 10 to 20 and a row of 10 pixels at 5, pixels 5 to 9 get the outside value and 10 to 14 the
    // mask's own.
    shown_row.assign(static_cast<std::size_t>(count), mask.outside);
    const int from = std::max(x, mask.box.left);
    const int to = std::min(x + count, mask.box.right);
    if (y >= mask.box.top && y < mask.box.bottom && from < to) {
      std::copy_n(mask.Row(y) + (from - mask.box.left), to - from, &shown_row[from - x]);
    }
    shown = Multiplied(shown, shown_row.data(), count, shown_row);
  }
  const std::size_t length = static_cast<std::size_t>(count);
  Layer& layer = layers[top];
  const std::span<std::uint32_t> pixels{&layer.pixels[layer.Index(x, y)], length};
  const bool covers = !shown && !ink->source && color >> 24 == 255;
  // A row of 100 pixels costs 228 when it is opaque and fully covered, 928 when it is mixed and
  // 9728 when it is blended or goes through curves.
  work_left -= work_of_a_row + count * (!plain || ink->curves ? work_of_a_blended_pixel
                                        : covers              ? 1
                                                              : work_of_a_mixed_pixel);
  if (plain && !ink->source) return qvPaintRow(pixels, color, shown);

  // Here shown may already be shown_row. It is then long enough, so the resize doesn't move it,
  // and it is scaled in place.
  if (opacity != 255) {
    if (shown_row.size() < length) shown_row.resize(length);
    for (int i = 0; i < count; ++i) {
      shown_row[i] = static_cast<std::uint8_t>(qvScaleByte(shown ? shown[i] : 255, opacity));
    }
    shown = shown_row.data();
  }
  if (source_row.size() < length) source_row.resize(length);
  if (ink->source) {
    ink->source->ReadPixels(x, y, {source_row.data(), length});
    for (std::size_t i = 0; ink->curves && i < length; ++i) {
      // Sources deliver multiplied pixels, so these are made straight for the curves and
      // multiplied again.
      source_row[i] = qvPremultiplied(ink->curves->Apply(qvStraight(source_row[i])));
    }
  } else {
    std::fill_n(source_row.begin(), count, color);
  }
  if (plain) return qvPaintRow(pixels, source_row.data(), shown);
  // Now mask and opacity count as touched too, so a knockout group keeps what they hide.
  if (ink->opacity_is_shape) touched = shown;
  BlendRow(y, x, count, shown, touched);
}

void qvCanvas::State::BlendRow(int y, int x, int count, Coverage shown, Coverage touched) {
  Layer& layer = layers[top];
  const std::size_t length = static_cast<std::size_t>(count);
  const std::span<std::uint32_t> pixels{&layer.pixels[layer.Index(x, y)], length};
  // An isolated layer without knockout blends with its own pixels alone. Otherwise the backdrop
  // has to be gathered from the layers below, which only blend modes other than Normal need.
  const std::uint32_t* backdrop = pixels.data();
  if (ink->blend != BlendMode::Normal && (layer.knockout || !layer.isolated)) {
    if (backdrop_row.size() < length) backdrop_row.resize(length);
    ReadBackdrop(top, y, x, {backdrop_row.data(), length});
    backdrop = backdrop_row.data();
  }
  // Null stands for everything, but the loop over the shape below reads real bytes.
  if (!touched) {
    touched_row.assign(length, 255);
    touched = touched_row.data();
  }
  qvBlendRow(ink->blend, pixels, backdrop, source_row.data(), layer.knockout ? touched : nullptr,
             shown);
  if (layer.shape.empty()) return;
  std::uint8_t* shape = &layer.shape[layer.Index(x, y)];
  for (int i = 0; i < count; ++i) {
    // The union of old and new: 128 touched over a shape of 128 gives about 192. The old part is
    // scaled by what the new one leaves free, so the sum stays within a byte.
    shape[i] = static_cast<std::uint8_t>(touched[i] + qvScaleByte(shape[i], 255u - touched[i]));
  }
}

void qvCanvas::State::ReadBackdrop(std::size_t layer, int y, int x,
                                   std::span<std::uint32_t> pixels) const {
  std::size_t lowest = layer;
  // Ends at the surface at the latest, which is always isolated.
  while (!layers[lowest].isolated) {
    --lowest;
  }
  std::ranges::fill(pixels, 0);
  for (std::size_t i = lowest; i <= layer; ++i) {
    // In a knockout group nothing sees what the group has painted.
    if (layers[i].knockout || layers[i].drawn_below) continue;
    // The piece exists in each of these layers, since BeginGroup cuts a group's box to the clip,
    // and the clip never reaches beyond the layer that is drawn on.
    qvPaintRow(pixels, &layers[i].pixels[layers[i].Index(x, y)], nullptr);
  }
}

// All pixels of a box, as the shape of something that has no edges of its own.
void qvCanvas::State::FillPixels(const qvRect& box) {
  const qvRect seen = box.Intersected(clip.box);
  for (int y = seen.top; y < seen.bottom && HasWork(); ++y) {
    PaintRow(y, seen.left, seen.Width(), nullptr);
  }
}

// ---- Surface, matrix and clip --------------------------------------------------

qvCanvas::qvCanvas(int width, int height, std::uint32_t background)
    : state_(std::make_unique<State>(std::max(width, 0), std::max(height, 0))) {
  // Counted in 64 bits, so that 50,000 by 50,000 is refused instead of wrapping around.
  const std::uint64_t count = std::uint64_t(state_->width) * std::uint64_t(state_->height);
  if (count > std::numeric_limits<std::int32_t>::max()) throw qvResultException(E_OUTOFMEMORY);
  Layer& surface = state_->layers.emplace_back();
  surface.box = {0, 0, state_->width, state_->height};
  try {
    surface.pixels.assign(count, qvPremultiplied(background));
  } catch (const std::bad_alloc&) {
    throw qvResultException(E_OUTOFMEMORY);
  }
  // Needs the surface's layer, whose box becomes the clip.
  ResetClip();
}

qvCanvas::~qvCanvas() = default;

int qvCanvas::Width() const {
  return state_->width;
}

int qvCanvas::Height() const {
  return state_->height;
}

std::span<std::uint32_t> qvCanvas::Row(int y) {
  return {&state_->layers[0].pixels[state_->layers[0].Index(0, y)],
          static_cast<std::size_t>(state_->width)};
}

std::span<const std::uint32_t> qvCanvas::Row(int y) const {
  return const_cast<qvCanvas*>(this)->Row(y);
}

const qvMatrix& qvCanvas::GetMatrix() const {
  return state_->matrix;
}

void qvCanvas::SetMatrix(const qvMatrix& matrix) {
  state_->matrix = matrix;
}

const qvCanvasClip& qvCanvas::GetClip() const {
  return state_->clip;
}

void qvCanvas::SetClip(const qvCanvasClip& clip) {
  state_->clip = clip;
  // PaintRow indexes the layer without a check of its own, so the clip must never exceed the
  // layer's box.
  state_->clip.box = clip.box.Intersected(state_->layers[state_->top].box);
}

void qvCanvas::ResetClip() {
  state_->clip = {state_->layers[state_->top].box, nullptr};
}

void qvCanvas::ClipToRectangle(const qvRectF& rectangle) {
  // ClipToPath comes back here only when the matrix keeps rectangles, so the two can't call each
  // other forever.
  if (!state_->matrix.KeepsRectangles()) {
    qvPathBuilder path;
    path.AddRectangle(rectangle);
    return ClipToPath(*path.Finish(), FillRule::Winding);
  }
  qvRect& box = state_->clip.box;
  // Only the box shrinks. An existing mask stays valid, as it covers more than the new box.
  box = PixelsAround(state_->matrix.BoundsOf(rectangle), box);
}

qvRect qvCanvas::PixelsOf(const qvRectF& rectangle) const {
  // Without work the answer is empty: a path clip then shuts everything out, and a group gets a
  // layer without pixels.
  if (!state_->HasWork()) return {};
  return PixelsAround(state_->matrix.BoundsOf(rectangle), state_->clip.box);
}

namespace {

// Writes a new clip mask, multiplied by the former one if there is one. Pixels for which no row
// arrives keep the value the mask was made with. The former mask must cover all rows that are
// written.
class ClipWriter : public qvCoverageSink {
 public:
  ClipWriter(qvMask& mask, const qvMask* before) : mask_(mask), before_(before) {}
  void Partly(int y, int x, std::span<const std::uint8_t> coverage) override {
    const std::uint8_t* before = Before(y, x);
    std::uint8_t* values = At(y, x);
    for (std::size_t i = 0; i < coverage.size(); ++i) {
      values[i] =
          before ? static_cast<std::uint8_t>(qvScaleByte(coverage[i], before[i])) : coverage[i];
    }
  }
  void Wholly(int y, int x, int count) override {
    if (const std::uint8_t* before = Before(y, x)) {
      std::copy_n(before, count, At(y, x));
    } else {
      std::fill_n(At(y, x), count, 255);
    }
  }

 private:
  std::uint8_t* At(int y, int x) {
    return const_cast<std::uint8_t*>(mask_.Row(y)) + (x - mask_.box.left);
  }
  const std::uint8_t* Before(int y, int x) const {
    return before_ ? before_->Row(y) + (x - before_->box.left) : nullptr;
  }
  qvMask& mask_;
  const qvMask* before_;
};

}  // namespace

void qvCanvas::ClipToPath(const qvPath& path, FillRule rule) {
  if (const auto rectangle = path.AsRectangle(); rectangle && state_->matrix.KeepsRectangles()) {
    return ClipToRectangle(*rectangle);
  }
  qvCanvasClip& clip = state_->clip;
  const qvRect box = path.IsEmpty() ? qvRect() : PixelsOf(path.Bounds());
  Spend(AreaOf(box) * work_of_a_mask_pixel);
  auto mask = std::make_shared<qvMask>();
  mask->box = box;
  // Zeroed, so whatever the path doesn't reach is closed.
  mask->values.resize(static_cast<std::size_t>(box.Width()) * box.Height());
  ClipWriter writer(*mask, clip.mask.get());
  state_->coverage.Begin(box);
  state_->coverage.AddPath(path, state_->matrix);
  Spend(state_->coverage.GetWork());
  state_->coverage.Finish(rule, true, writer);
  // Only now may the former clip go: until Finish returns, the writer reads its mask through a
  // plain pointer.
  clip = {box, std::move(mask)};
}

void qvCanvas::ClipOutRectangle(const qvRectF& rectangle) {
  qvCanvasClip& clip = state_->clip;
  const qvRect hole = PixelsAround(state_->matrix.BoundsOf(rectangle), clip.box);
  if (hole.IsEmpty()) return;
  auto mask = std::make_shared<qvMask>();
  mask->box = clip.box;
  mask->values.assign(static_cast<std::size_t>(clip.box.Width()) * clip.box.Height(), 255);
  ClipWriter writer(*mask, clip.mask.get());
  for (int y = clip.box.top; y < clip.box.bottom; ++y) {
    // Copies the former mask's row, or leaves 255 without one; then the hole is cleared. In a clip
    // from 0 to 10 with a hole from 3 to 5, pixels 3 and 4 become 0.
    writer.Wholly(y, clip.box.left, clip.box.Width());
    if (y < hole.top || y >= hole.bottom) continue;
    std::fill_n(const_cast<std::uint8_t*>(mask->Row(y)) + (hole.left - clip.box.left), hole.Width(),
                0);
  }
  clip.mask = std::move(mask);
}

// ---- Paths ---------------------------------------------------------------------

void qvCanvas::FillPath(const qvPath& path, FillRule rule, const qvInk& ink) {
  State& state = *state_;
  if (path.IsEmpty() || !state.TakeInk(ink)) return;
  const qvRectF bounds = state.matrix.BoundsOf(path.Bounds());
  if (path.AsRectangle() && state.matrix.KeepsRectangles()) {
    // Between whole pixels, and never thinner than one: neighbours leave no seam, and rules
    // that are drawn as areas stay.
    const auto snap = [](float& low, float& high) {
      // An area from 10.4 to 13.6 becomes 10 to 14, and a neighbour that begins at 13.6 begins at
      // 14 too. One from 10.6 to 10.9 becomes 11 to 12.
      const float from = std::round(low);
      high = std::max(std::round(high), from + 1);
      low = high - from > 1 ? from : std::floor((low + high) / 2);
    };
    qvRectF r = bounds;
    snap(r.left, r.right);
    snap(r.top, r.bottom);
    return state.FillPixels(PixelsAround(r, state.clip.box));
  }
  const qvRect box = PixelsAround(bounds, state.clip.box);
  if (box.IsEmpty()) return;
  state.coverage.Begin(box);
  state.coverage.AddPath(path, state.matrix);
  // Pays for the edges; the pixels are paid for in PaintRow.
  Spend(state.coverage.GetWork());
  state.coverage.Finish(rule, ink.smooth, state);
}

void qvCanvas::FillPixels(const qvRect& box, const qvInk& ink) {
  if (state_->TakeInk(ink)) state_->FillPixels(box);
}

void qvCanvas::StrokePath(const qvPath& path, const qvStroke& stroke, const qvInk& ink) {
  State& state = *state_;
  if (path.IsEmpty() || !state.TakeInk(ink)) return;
  // How far the stroke can go beyond its path, in pixels, hence added after the matrix.
  const float reach = static_cast<float>(qvStroker::Reach(state.matrix, stroke));
  const qvRect box =
      PixelsAround(state.matrix.BoundsOf(path.Bounds()).Inflated(reach, reach), state.clip.box);
  if (box.IsEmpty()) return;
  state.coverage.Begin(box);
  state.stroker.Stroke(path, state.matrix, stroke, ink.smooth, box, state.work_left,
                       state.coverage);
  // A few bytes of dashes can ask for any number of edges, so these are paid for beforehand.
  const std::int64_t work = state.coverage.GetWork();
  // Compared before Spend changes the budget. If the edges cost all that is left or more, nothing
  // is drawn, rather than an outline that may have been cut short.
  const bool is_complete = work < state.work_left;
  Spend(work);
  if (is_complete) state.coverage.Finish(FillRule::Winding, ink.smooth, state);
}

// ---- Glyphs --------------------------------------------------------------------

void qvCanvas::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em,
                          std::span<const qvPlacedGlyph> glyphs, const qvInk& ink) {
  State& state = *state_;
  if (!face || !state.TakeInk(ink)) return;
  const qvMatrix matrix = em.Then(state.matrix);
  if (!matrix.Inverse()) return;
  const qvMatrix& page = state.matrix;
  const double size = std::max(std::hypot(matrix.a, matrix.b), std::hypot(matrix.c, matrix.d));
  // Large glyphs and those with hard edges are filled from their outlines, the others painted from
  // stored masks. The negated comparison sends a size that is NaN to the outlines.
  if (!(size <= qvGlyphMasks::largest_em) || !ink.smooth) {
    const double unit = 1.0 / face->UnitsPerEm();
    for (const qvPlacedGlyph& glyph : glyphs) {
      if (!state.HasWork()) return;
      qvMatrix place = qvMatrix::Scale(unit, unit).Then(matrix);
      // Only the linear part of the page's matrix moves the glyph, since its translation is
      // already in the combined matrix. At a scale of 2, a glyph at x = 10 goes 20 pixels to the
      // right.
      place.e += page.a * glyph.x + page.c * glyph.y;
      place.f += page.b * glyph.x + page.d * glyph.y;
      const qvPathRef outline = face->Outline(glyph.glyph);
      const qvRect box = PixelsAround(place.BoundsOf(outline->Bounds()), state.clip.box);
      if (outline->IsEmpty() || box.IsEmpty()) continue;
      state.coverage.Begin(box);
      state.coverage.AddPath(*outline, place);
      Spend(state.coverage.GetWork());
      state.coverage.Finish(FillRule::Winding, ink.smooth, state);
    }
    return;
  }

  const auto masks = qvGlyphMasks::Find(face, matrix);
  // Held through the whole loop, while the masks that Get hands out are read.
  const auto lock = masks->Lock();
  const qvRect& seen = state.clip.box;
  constexpr int parts = qvGlyphMasks::parts;
  const qvGlyphGrid grid(matrix);
  for (const qvPlacedGlyph& glyph : glyphs) {
    if (!state.HasWork()) return;
    const double x = matrix.e + page.a * glyph.x + page.c * glyph.y;
    const double y = matrix.f + page.b * glyph.x + page.d * glyph.y;
    const double reach = 4 * size;
    // Skips glyphs more than four ems away, and also NaN, before the position becomes integers.
    if (!(x > seen.left - reach && x < seen.right + reach && y > seen.top - reach &&
          y < seen.bottom + reach)) {
      continue;
    }
    const auto [x_parts, y_parts] = grid.PartsOf(x, y);
    // Positions count quarters of a pixel: 43 is pixel 10 and part 3, and -1 is pixel -1 and part
    // 3. The shifts by 2 below hold only while parts is 4.
    const qvGlyphMask& mask = masks->Get(glyph.glyph, x_parts & (parts - 1), y_parts & (parts - 1));
    const int left = (x_parts >> 2) + mask.left;
    const int top = (y_parts >> 2) + mask.top;
    const int from = std::max(left, seen.left);
    const int to = std::min(left + mask.width, seen.right);
    if (from >= to) continue;
    for (int row = std::max(top, seen.top); row < std::min(top + mask.height, seen.bottom); ++row) {
      state.PaintRow(
          row, from, to - from,
          &mask.values[static_cast<std::size_t>(row - top) * mask.width + (from - left)]);
    }
  }
}

// ---- Pictures ------------------------------------------------------------------

bool qvCanvas::DrawPicture(const Picture& picture, const qvInk& ink) {
  State& state = *state_;
  const qvMatrix exact = picture.placement.Then(state.matrix);
  // A flattened picture has nothing to show. That is no failure to read, so the result is true.
  if (!exact.Inverse()) return true;
  const bool upright = exact.KeepsRectangles();
  const qvMatrix matrix = upright ? qvPictureSource::Snapped(exact) : exact;
  const qvRect seen = PixelsAround(matrix.BoundsOf({0, 0, 1, 1}), state.clip.box);
  // A stencil shows only through the ink, so an ink that changes nothing spares the reading.
  if (seen.IsEmpty() || (picture.stencil && !state.TakeInk(ink))) return true;

  if (!state.HasWork()) return true;
  for (const qvPictureRows* const rows : {picture.rows, picture.mask}) {
    // The whole picture is paid for before it is read, however little of it is seen: 100 by 100
    // pixels of BGRA cost 320,000.
    if (rows) Spend(std::int64_t(rows->RowBytes()) * rows->Height() * work_of_a_picture_byte);
  }
  qvPictureSource source;
  if (!source.Read(picture, matrix, seen)) return false;
  source.SetInk(qvPremultiplied(ink.color), ink.source);
  // A copy, because the source is replaced. It and the source stay alive until the last row is
  // painted.
  qvInk picture_ink = ink;
  picture_ink.source = &source;
  if (!state.TakeInk(picture_ink)) return true;
  if (upright) {
    state.FillPixels(seen);
    return true;
  }
  // When turned or slanted, the unit square gives the picture its edges.
  qvPathBuilder square;
  square.AddRectangle({0, 0, 1, 1});
  state.coverage.Begin(seen);
  state.coverage.AddPath(*square.Finish(), matrix);
  state.coverage.Finish(FillRule::Winding, ink.smooth, state);
  return true;
}

// ---- Groups --------------------------------------------------------------------

void qvCanvas::BeginGroup(const Group& group) {
  State& state = *state_;
  // Holds only until push_back, which may move the layers.
  const Layer& below = state.layers[state.top];
  Layer layer;
  layer.matrix = state.matrix;
  layer.clip = state.clip;
  layer.isolated = group.isolated;
  layer.knockout = group.knockout;
  layer.gray = group.gray;
  layer.box = PixelsOf(group.box);
  Spend(AreaOf(layer.box));
  const std::size_t count =
      static_cast<std::size_t>(layer.box.Width()) * static_cast<std::size_t>(layer.box.Height());
  const std::size_t surface = state.layers.front().pixels.size();
  // With a surface of 1000 by 1000 pixels, 64 open groups of full size get layers and the 65th
  // doesn't. Its elements go straight to the layer below, under the unchanged clip, and the ink of
  // its end has no effect.
  layer.drawn_below = state.layer_pixels + count >
                      std::clamp(most_layer_pixels, least_layers * surface, most_layers * surface);
  if (!layer.drawn_below) {
    layer.pixels.resize(count);
    // A shape is also needed when the layer below keeps one, so that what is touched deep inside
    // reaches the knockout group.
    if (below.knockout || !below.shape.empty()) layer.shape.resize(count);
    state.layer_pixels += count;
    // The clip narrows the group as a whole, at its end.
    state.clip = {layer.box, nullptr};
  }
  state.layers.push_back(std::move(layer));
  state.FindTop();
}

void qvCanvas::State::FindTop() {
  top = layers.size() - 1;
  while (layers[top].drawn_below) {
    --top;
  }
}

// Takes the last group away; matrix and clip are again as it found them.
qvCanvas::Layer qvCanvas::State::TakeLayer() {
  Layer layer = std::move(layers.back());
  layers.pop_back();
  FindTop();
  matrix = layer.matrix;
  clip = layer.clip;
  layer_pixels -= layer.pixels.size();
  return layer;
}

void qvCanvas::EndGroup(const qvInk& ink) {
  State& state = *state_;
  if (state.layers.size() < 2) return;
  Layer layer = state.TakeLayer();
  if (layer.drawn_below) return;

  for (std::size_t i = 0; layer.gray && i < layer.pixels.size(); ++i) {
    // The opacity stays, and the luminosity goes into all three colours. It can't exceed the
    // opacity, so the pixel remains a valid multiplied one.
    layer.pixels[i] = (layer.pixels[i] & 0xFF000000) | LuminosityOf(layer.pixels[i]) * 0x010101;
  }
  qvPixelsSource pixels(layer.box, std::move(layer.pixels));
  qvInk group_ink = ink;
  group_ink.source = &pixels;
  if (!state.TakeInk(group_ink)) return;
  // No cut to the clip is needed: the box was made within the very clip that TakeLayer has just
  // restored.
  for (int y = layer.box.top; y < layer.box.bottom && state.HasWork(); ++y) {
    const Coverage touched =
        layer.shape.empty() ? nullptr : &layer.shape[layer.Index(layer.box.left, y)];
    // The pixels carry their own opacity, so coverage is full. The shape is passed as touched, so
    // that a knockout group below is cleared even where this one ended transparent.
    state.PaintRow(y, layer.box.left, layer.box.Width(), nullptr, touched);
  }
}

qvMaskRef qvCanvas::EndMask(const MaskRule& rule) {
  State& state = *state_;
  if (state.layers.size() < 2) return nullptr;
  const Layer layer = state.TakeLayer();
  const auto value_of = [&](std::uint32_t pixel) {
    std::uint32_t value = pixel >> 24;
    if (rule.luminosity) value = LuminosityOf(qvOver(pixel, rule.backdrop | 0xFF000000));
    return rule.transfer.size() == 256 ? rule.transfer[value] : static_cast<std::uint8_t>(value);
  };
  auto mask = std::make_shared<qvMask>();
  // What an untouched pixel would give: with luminosity and no transfer table, 255 over a white
  // backdrop and 0 over black.
  mask->outside = value_of(0);
  // The mask has no values then, and its outside value stands for every pixel.
  if (layer.drawn_below) return mask;
  mask->box = layer.box;
  mask->values.resize(layer.pixels.size());
  Spend(AreaOf(layer.box) * work_of_a_mixed_pixel);
  std::ranges::transform(layer.pixels, mask->values.begin(), value_of);
  return mask;
}

// ---- Work ----------------------------------------------------------------------

std::int64_t qvCanvas::GetWorkLeft() const {
  return state_->work_left;
}

void qvCanvas::SetWorkLeft(std::int64_t work) {
  state_->work_left = work;
  // Makes the next HasWork look at the clock at once, instead of waiting for a mark that belonged
  // to the former budget.
  state_->next_look = work;
}

void qvCanvas::Spend(std::int64_t work) {
  // A positive budget may fall below zero here, which HasWork treats like zero; one that is used
  // up stays as it is.
  if (state_->work_left > 0) state_->work_left -= work;
}
