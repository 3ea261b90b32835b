/*
 * Turns the state of a drawing into calls of the canvas: the drawing methods gather colour,
 * opacity, blending and mask in Ink and hand that over with the geometry. A clip exists twice, as
 * a chain of parts in the state and as pixels on the canvas; SetClipPath works out the second from
 * the first, starting at the innermost of bases_. Open groups stack up in bases_, and saved_clips_
 * must grow and shrink together with the saved states. Clips and masks that were worked out are
 * kept, so whatever changes the matrix or the base has to call ForgetKnown.
 */
#include "dc/screen/windows_dc.h"

#include <algorithm>

#include "dc/drawing_owner.h"
#include "dc/text/glyph_outlines.h"
#include "dc/text/text_line.h"
#include "platform/page_work.h"
#include "platform/units.h"

qvWindowsDC::qvWindowsDC(qvCanvas& canvas)
    : canvas_(canvas), found_matrix_(canvas.GetMatrix()), page_matrix_(found_matrix_) {
  bases_.emplace_back().clip = canvas.GetClip();
}

qvWindowsDC::~qvWindowsDC() {
  // Layers that are still open have to be laid down before the matrix and clip found at the start
  // are put back.
  while (bases_.size() > 1) {
    EndGroup();
  }
  canvas_.SetMatrix(found_matrix_);
  canvas_.SetClip(bases_.front().clip);
  if (limits_work_) canvas_.SetWorkLeft(qvCanvas::endless_work);
}

// Enough to fill the surface 100,000 times, or to mix it with 10,000 layers of its size. On a
// small one, most of the work is with pictures and rows. What is nested shares it.
void qvWindowsDC::LimitWork() {
  // A nested device got its share from DrawNested; a new allowance here would lift the common
  // limit.
  if (nesting_ > 0) return;
  constexpr std::int64_t surfaces = 1 << 17;
  constexpr std::int64_t least_pixels = 1 << 19;
  const std::int64_t pixels = std::int64_t{canvas_.Width()} * canvas_.Height();
  // A surface of 100 by 100 counts as 524,288 pixels, not 10,000. The product is then 2^36, which
  // is why it is reckoned in 64 bits.
  canvas_.SetWorkLeft(surfaces * std::max(pixels, least_pixels));
  limits_work_ = true;
}

// ---- What the canvas is told ---------------------------------------------------

qvInk qvWindowsDC::Ink(COLORREF color, float opacity) {
  const qvTransparency& transparency = State().transparency;
  // This can draw: MaskOf renders a mask that isn't known yet, with the matrix and base of the
  // moment. So an ink has to be made before either is changed for the object itself.
  return {.color = qvToARGB(color),
          .opacity = mixing >= Mixing::Opacity ? opacity : 1,
          .blend = mixing >= Mixing::BlendModes ? transparency.blend_mode : BlendMode::Normal,
          .mask = MaskOf(transparency.soft_mask),
          .curves = transparency.transfer && transparency.IsOpaque() ? transparency.transfer.get()
                                                                     : nullptr,
          .opacity_is_shape = transparency.alpha_is_shape,
          .smooth = smoothing_ != 0};
}

// Renders the mask as a group on the canvas and keeps the pixels until ForgetKnown. Just one mask
// is remembered, so two that alternate are drawn again at each change. A mask that uses itself
// ends at deepest_nesting, since the device within starts without a known mask.
qvMaskRef qvWindowsDC::MaskOf(const qvRef<IqvSoftMask>& mask) {
  if (!mask || (mixing < Mixing::SoftMasks && !mask->IsShape())) return nullptr;
  if (known_mask_ == mask) return known_mask_pixels_;
  // The whole mask, whatever the clip of the object that needs it first.
  const qvCanvasClip clip = canvas_.GetClip();
  canvas_.SetClip(bases_.back().clip);
  canvas_.BeginGroup({.box = mask->GetBox()});
  DrawNested(canvas_, [&](qvDC& dc) { mask->DrawContent(dc); });
  known_mask_pixels_ = canvas_.EndMask({.luminosity = mask->IsLuminosity(),
                                        .backdrop = qvToARGB(mask->GetBackdrop()) & 0xFFFFFF,
                                        .transfer = mask->GetTransfer()});
  canvas_.SetClip(clip);
  known_mask_ = mask;
  return known_mask_pixels_;
}

void qvWindowsDC::DrawNested(qvCanvas& canvas, const std::function<void(qvDC&)>& draw,
                             bool on_page) const {
  if (nesting_ >= deepest_nesting || IsExhausted() || qvPageWork::IsOver()) return;
  // The canvas may be another one with a counter of its own, so the work left is carried over and,
  // after drawing, back again.
  canvas.SetWorkLeft(canvas_.GetWorkLeft());
  qvGdiplusDC dc(canvas);
  dc.nesting_ = nesting_ + 1;
  dc.mixing = mixing;
  dc.smooths_text_ = smooths_text_;
  dc.purpose = purpose;
  dc.SetOwner(GetOwner());
  // The pixels of a mask fit only the space they were made in; on a separate picture they would
  // lie in the wrong place.
  if (on_page) {
    dc.known_mask_ = known_mask_;
    dc.known_mask_pixels_ = known_mask_pixels_;
  }
  draw(dc);
  canvas_.SetWorkLeft(canvas.GetWorkLeft());
}

void qvWindowsDC::ForgetKnown() {
  known_clips_.clear();
  next_known_ = 0;
  known_mask_ = {};
  known_mask_pixels_ = nullptr;
}

// ---- Lines and areas -----------------------------------------------------------

void qvWindowsDC::DrawPath(const qvPathRef& path, FillRule rule) {
  const bool fills = State().fill.IsVisible();
  const bool strokes = State().pen.IsVisible();
  // The line doesn't let through what was filled below it.
  const bool group = fills && strokes && !State().transparency.IsOpaque();
  if (group) {
    // The result is dropped here because MaskOf remembers it, and the inks for filling and
    // stroking find it ready.
    MaskOf(State().transparency.soft_mask);  // while all of the page is open to it
    const float reach = State().pen.GetReach();
    // Not isolated, but knocking out: where the line covers the inner half of its width over the
    // area, it replaces the fill. The box grows by the pen's reach, since the line goes beyond the
    // path's bounds.
    canvas_.BeginGroup({path->Bounds().Inflated(reach, reach), false, true});
  }
  if (fills) Fill(*path, rule);
  if (strokes) Stroke(*path, Ink(State().pen.GetColor(), State().transparency.stroke_alpha));
  // Laid down with a plain ink, as the fill and the line already carry their opacity and mask.
  if (group) canvas_.EndGroup({});
}

void qvWindowsDC::Stroke(const qvPath& path, const qvInk& ink) {
  const qvPen& pen = State().pen;
  qvStroke stroke = pen.GetStroke();
  // Dashes are scaled by the drawing unit: with a unit of 10, half a point, a dash of 4 becomes 2.
  if (drawing_unit_ != 20 && pen.GetFlag() && !pen.GetDashArray().empty()) {
    const float scale = qvTwipsToPoints(static_cast<float>(drawing_unit_));
    for (float& length : stroke.dashes)
      length *= scale;
    stroke.dash_phase *= scale;
  }
  const qvMatrix stretch = pen.GetStretch();
  if (stretch.IsIdentity()) return canvas_.StrokePath(path, stroke, ink);
  const qvMatrix matrix = canvas_.GetMatrix();
  // The path goes through the inverse and the canvas through the stretch, so the two cancel out
  // for the path and only the pen's form is stretched. The ink was made by the caller, before this
  // change of matrix.
  canvas_.SetMatrix(stretch.Then(matrix));
  canvas_.StrokePath(*path.Transformed(stretch.Inverse().value_or(qvMatrix())), stroke, ink);
  canvas_.SetMatrix(matrix);
}

bool qvWindowsDC::NeedsImage(const qvRectF& box) {
  // The size of a pixel in twips: at 0.05 pixels to the twip it is 20. The box grows by that much
  // on each side, so that a very thin picture still counts; the lower bound prevents a division by
  // zero.
  const auto pixel = static_cast<float>(1 / std::max(canvas_.GetMatrix().MeanScale(), 1e-6));
  return !canvas_.PixelsOf(box.Inflated(pixel, pixel)).IsEmpty();
}

void qvWindowsDC::DrawImage(const qvDrawnImage& image) {
  using enum qvCanvas::Picture::Enlarge;
  qvCanvas::Picture picture;
  picture.rows = image.rows.get();
  picture.mask = mixing == Mixing::None ? nullptr : image.mask.get();
  picture.placement = image.placement;
  picture.stencil = image.stencil;
  if (image.matte && picture.mask) picture.matte = qvToARGB(*image.matte) & 0xFFFFFF;
  // Mode 1 wins even over a picture that asks for interpolation itself; any other mode but 0
  // smooths every picture.
  picture.enlarge = interpolation_ == 1                        ? Squares
                    : interpolation_ != 0 || image.interpolate ? Smooth
                                                               : AsUsual;
  canvas_.DrawPicture(picture, Ink(State().fill.color, State().transparency.fill_alpha));
}

// ---- Text ----------------------------------------------------------------------

float qvWindowsDC::DrawText(const qvTextRun& run) {
  const auto* font = dynamic_cast<const IqvLineFont*>(State().font.get());
  if (!font) return run.x;
  const qvTextLine line(*font, run, reverse_text);
  if (line.Codes().empty()) return run.x;
  line.Draw(*this);
  const TextRenderMode mode = State().text_render_mode;
  // Text that isn't painted still takes its room, so the next run starts in the right place.
  if (!qvPaintsText(mode)) return run.x + line.Width();
  const qvInk ink = Ink(State().text_color, State().transparency.fill_alpha);
  for (const qvTextLine::Rule& rule : line.Rules()) {
    qvPathBuilder path;
    path.MoveTo(rule.from);
    path.LineTo(rule.to);
    // Straight to the canvas and not through Stroke, so that the dashes and stretch of the
    // selected pen don't touch the rules.
    canvas_.StrokePath(*path.Finish(), {.width = rule.width}, ink);
  }
  return run.x + line.Width();
}

void qvWindowsDC::DrawGlyphs(const std::shared_ptr<const qvFontFace>& face,
                             const qvMatrix& em_to_page, std::span<const qvPlacedGlyph> glyphs) {
  const TextRenderMode mode = State().text_render_mode;
  const qvTransparency& transparency = State().transparency;
  if (qvFillsText(mode)) {
    qvInk ink = Ink(State().text_color, transparency.fill_alpha);
    ink.smooth = smooths_text_;
    canvas_.DrawGlyphs(face, em_to_page, glyphs, ink);
  }
  // Outlines are needed only for lines and clips; filled text has already gone to the canvas as
  // glyphs.
  if (!qvStrokesText(mode) && !qvClipsToText(mode)) return;
  qvGlyphOutlines outlines;
  outlines.DrawGlyphs(face, em_to_page, glyphs);
  const qvPathRef path = outlines.TakePath();
  if (qvStrokesText(mode) && State().pen.IsVisible()) {
    qvInk ink = Ink(State().pen.GetColor(), transparency.stroke_alpha);
    ink.smooth = smooths_text_;
    Stroke(*path, ink);
  }
  // Gathered over all calls until ApplyTextClip, since the clip is the union of the glyphs shown.
  if (qvClipsToText(mode)) text_clip_.Append(*path);
}

void qvWindowsDC::DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                                     const qvMatrix& glyph_to_page) {
  if (!GetOwner() || State().text_render_mode == TextRenderMode::Invisible) return;
  const COLORREF color = State().text_color;
  const auto run = [&](qvDC& dc, const qvMatrix& matrix) {
    // Glyphs without colours of their own take those of the text.
    dc.SelectBrush(qvFill::Solid(color));
    dc.SelectPen(qvPen(20, color));
    dc.SetTextColor(color);
    GetOwner()->InterpretContent(dc, content, resources, matrix);
  };
  const qvMatrix to_pixels = glyph_to_page.Then(canvas_.GetMatrix());
  qvGlyphPicture& picture = glyph_pictures_.Find(content, to_pixels, color);
  // At the deepest level DrawNested draws nothing, and an empty picture would be kept for the
  // glyph.
  if (!picture.IsMade() && nesting_ < deepest_nesting) {
    // Made without its place on the page, so that one picture can serve the same glyph elsewhere;
    // e and f bring the place back when it is drawn.
    const qvMatrix at_origin = glyph_to_page.WithoutTranslation();
    const auto draw = [&](qvDC& dc) { run(dc, at_origin); };
    picture.Make(canvas_.GetMatrix(), draw, [&](qvCanvas& canvas) { DrawNested(canvas, draw); });
  }
  if (picture.Draw(canvas_, to_pixels.e, to_pixels.f, Ink(0, State().transparency.fill_alpha)))
    return;
  // Where no picture can be used, the procedure runs on the page itself. The new device starts
  // with a state of its own, so it is given the transparency of this one.
  DrawNested(
      canvas_,
      [&](qvDC& dc) {
        dc.SetTransparency(State().transparency);
        run(dc, glyph_to_page);
      },
      true);
}

void qvWindowsDC::ApplyTextClip() {
  if (text_clip_.IsEmpty()) return;
  // By the winding rule, so that glyphs that overlap don't cut holes into each other.
  SetClipPath(qvClip::Path(State().clip, text_clip_.Finish(), FillRule::Winding));
}

// ---- State ---------------------------------------------------------------------

qvPoint qvWindowsDC::SetViewportOrigin(qvPoint origin) {
  const qvPoint old = qvDC::SetViewportOrigin(origin);
  // An unchanged origin must not cost the known clips and masks, which SetPageMatrix forgets.
  if (old != origin) SetPageMatrix(page_matrix_);
  return old;
}

void qvWindowsDC::SetPageMatrix(const qvMatrix& matrix) {
  page_matrix_ = matrix;
  // The origin is taken off before the page matrix and so counts in twips: with an origin of 100,
  // x = 150 is drawn where 50 would be without it.
  canvas_.SetMatrix(qvMatrix::Translation(-origin_.x, -origin_.y).Then(page_matrix_));
  ForgetKnown();
}

void qvWindowsDC::SetClipPath(const qvClipRef& clip) {
  State().clip = clip;
  // From the part that is known already, or from the device's own clip, to the last one.
  std::vector<qvClipRef> parts;
  const KnownClip* known = nullptr;
  // From the last part back through its parents. If A holds B, B holds C and A is known, the parts
  // are C and B; below, the pixels of A are narrowed by B, then by C.
  for (qvClipRef part = clip; part; part = part->GetParent()) {
    const auto found = std::ranges::find(known_clips_, part, &KnownClip::clip);
    if (found != known_clips_.end()) {
      known = &*found;
      break;
    }
    parts.push_back(part);
  }
  // The known pixels are used before the loop adds to known_clips_, which may move or replace the
  // entry.
  canvas_.SetClip(known ? known->pixels : bases_.back().clip);
  for (auto part = parts.rbegin(); part != parts.rend(); ++part) {
    NarrowClip(**part);
    // Masks are kept, and a place now and then in a long row of rectangles.
    constexpr std::size_t many = 8;
    const bool is_last = part + 1 == parts.rend();
    // In a row of rectangles the eighth is kept. The ninth then starts from it with one part, and
    // the sixteenth, with eight parts again, is the next to be kept.
    if ((*part)->GetKind() == qvClip::Kind::Rectangle && !(is_last && parts.size() >= many)) {
      continue;
    }
    constexpr std::size_t most_known = 16;
    if (known_clips_.size() < most_known) known_clips_.emplace_back();
    // The list grows to 16 entries, then the oldest is replaced: the 17th goes to place 0.
    known_clips_[next_known_++ % known_clips_.size()] = {*part, canvas_.GetClip()};
  }
}

void qvWindowsDC::NarrowClip(const qvClip& part) {
  switch (part.GetKind()) {
    case qvClip::Kind::Path:
      return canvas_.ClipToPath(*part.GetPath(), part.GetRule());
    case qvClip::Kind::Rectangle:
      return canvas_.ClipToRectangle(part.GetRectangle());
    case qvClip::Kind::Hole:
      return canvas_.ClipOutRectangle(part.GetRectangle());
  }
}

void qvWindowsDC::SetBaseClip(const qvCanvasClip& clip) {
  bases_.back().clip = clip;
  ForgetKnown();
  ResetClip();
}

qvWindowsDC::Confinement::Confinement(qvWindowsDC& dc, const qvRectF& area)
    : dc_(dc), former_(dc.bases_.back().clip) {
  dc.SetClipPath(qvClip::Rectangle(nullptr, area));
  // The area was cut from the present base, so a confinement can only narrow it. Those that are
  // nested must end in reverse order, and groups begun meanwhile must end first, as the destructor
  // sets the innermost base.
  dc.SetBaseClip(dc.canvas_.GetClip());
}

void qvWindowsDC::ResetState(const qvRect& page, float pen_width) {
  qvDC::ResetState(page, pen_width);
  SetClipPath(nullptr);
}

void qvWindowsDC::SaveState() {
  saved_clips_.push_back({canvas_.GetClip(), origin_});
  qvDC::SaveState();
}

// A group's depth includes the state BeginGroup saved: begun at depth 3, it has 4, and restoring
// works only from 5 on. Without a group the limit is 0, so saved_clips_ isn't empty below.
bool qvWindowsDC::RestoreState() {
  // What was saved before a group began stays until its end.
  if (states_.Depth() <= bases_.back().depth) return false;
  qvDC::RestoreState();
  const SavedClip saved = std::move(saved_clips_.back());
  saved_clips_.pop_back();
  // The saved pixels hold for one origin only; for another, the clip is worked out again from its
  // parts.
  if (saved.origin == origin_) {
    canvas_.SetClip(saved.pixels);
  } else {
    SetClipPath(State().clip);
  }
  return true;
}

// ---- Groups --------------------------------------------------------------------

bool qvWindowsDC::BeginGroup(const Group& group) {
  // Saved before the depth is noted, so that EndGroup takes this state back as well.
  SaveState();
  Base base;
  base.depth = states_.Depth();
  base.origin = origin_;
  base.transparency = group.transparency;
  // Elements that would look the same without the group need no layer. In a group whose elements
  // knock each other out, those of an inner one must be mixed first.
  const bool keeps_apart = (group.isolated || group.knockout) && mixing >= Mixing::Groups;
  base.has_layer = keeps_apart || !group.transparency.IsPlain() || bases_.back().knocks_out;
  base.knocks_out = base.has_layer && keeps_apart && group.knockout;
  if (base.has_layer) {
    canvas_.BeginGroup(
        {group.box, keeps_apart && group.isolated, keeps_apart && group.knockout, group.gray});
    ForgetKnown();
    // The layer's own clip becomes the base below, so the outer parts needn't be applied again.
    // EndGroup gets them back with the saved state.
    State().clip = nullptr;
  }
  base.clip = base.has_layer ? canvas_.GetClip() : bases_.back().clip;
  // The group's transparency is applied once, to the whole; elements that kept it would have it
  // twice.
  State().transparency = {};
  bases_.push_back(std::move(base));
  return true;
}

void qvWindowsDC::EndGroup() {
  if (bases_.size() < 2) return;
  // Taken off first, so that the mask and clip below are worked out from the outer base.
  const Base base = std::move(bases_.back());
  bases_.pop_back();
  while (states_.Depth() >= base.depth) {
    states_.Restore();
    saved_clips_.pop_back();
  }
  SetViewportOrigin(base.origin);
  if (base.has_layer) {
    ForgetKnown();
    // Ink reads the transparency from the state, so that of the group stands there for this one
    // call.
    const qvTransparency own = std::exchange(State().transparency, base.transparency);
    canvas_.EndGroup(Ink(0, base.transparency.fill_alpha));
    State().transparency = own;
    ForgetKnown();  // the mask was made for the layer only
  }
  SetClipPath(State().clip);
}
