/*
 * Paints what a content interpreter reports onto a device, and is that device's owner meanwhile.
 * Before drawing, the methods put the state's clip, transparency and colours on the device through
 * Prepare, then choose brush and pen. Where a fill with a brush has to show through a stroke or a
 * stencil, FillShape paints a box of it under a soft mask made from the shape. InterpretContent
 * runs a glyph's stream with a second, nested drawing.
 */
#include "report/pages/contentdrawing.h"

#include <algorithm>

#include "dc/glyphoutlines.h"
#include "report/pages/contentbrushes.h"
#include "report/pages/contentinterpreter.h"

qvContentDrawing::qvContentDrawing(qvDC& dc, qvContentContextRef context)
    : dc_(dc), context_(std::move(context)), former_owner_(dc.SetOwner(this)) {}

// Drawings on one device must end in the reverse order of their making, or it gets back an owner
// that is gone.
qvContentDrawing::~qvContentDrawing() {
  dc_.SetOwner(former_owner_);
}

int qvContentDrawing::GetPageHeight() const {
  return context_->GetPage().GetPageFormat().GetCropAdjustedRect().bottom;
}

// FillShape can leave its own mask and opacity on the device, so the transparency is set anew each
// time; the clip is set when it differs.
void qvContentDrawing::Prepare(const qvContentState& state) {
  if (dc_.State().clip != state.clip) dc_.SetClipPath(state.clip);
  dc_.SetTransparency(state.transparency);
  dc_.SetColors(state.fill.color, state.stroke.color);
}

void qvContentDrawing::FillShape(const qvContentState& state, const qvFill& fill, float opacity,
                                 const qvRectF& box, std::function<void(qvDC&)> draw) {
  Prepare(state);
  // A mask that is set already holds for a group around it all.
  const bool is_masked = state.transparency.soft_mask.get() != nullptr;
  if (is_masked) dc_.BeginGroup({.box = box, .transparency = state.transparency});
  qvTransparency transparency = is_masked ? qvTransparency() : state.transparency;
  transparency.fill_alpha = opacity;
  // The mask takes the function over, so callers capture path, pen and image by value.
  transparency.soft_mask = qvMakeShapeMask(box, std::move(draw));
  dc_.SetTransparency(transparency);
  dc_.SelectBrush(fill);
  dc_.SelectPen(qvPen::None());
  dc_.DrawRectangle(box);
  if (is_masked) dc_.EndGroup();
}

// ---- Paths and pictures ----------------------------------------------------------------

void qvContentDrawing::DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule,
                                bool fills, bool strokes) {
  if (strokes && state.stroke.fill.brush) {
    if (fills) DrawPath(state, path, rule, true, false);
    const qvPen pen = state.GetPen();
    constexpr float thinnest = 20;
    // The box must hold the whole stroke with its mitred corners: width 40 and a miter limit of 10
    // widen it by 400 on each side, and a pen of width 0 still counts as 20.
    const float reach = std::max(pen.GetWidth(), thinnest) * std::max(pen.GetMiterLimit(), 1.0f);
    return FillShape(state, state.stroke.fill, state.transparency.stroke_alpha,
                     path->Bounds().Inflated(reach, reach), [=](qvDC& dc) {
                       dc.SelectBrush(qvFill::None());
                       dc.SelectPen(pen);
                       dc.DrawPath(path, FillRule::Winding);
                     });
  }
  Prepare(state);
  dc_.SelectBrush(fills ? state.fill.fill : qvFill::None());
  dc_.SelectPen(strokes ? state.GetPen() : qvPen::None());
  dc_.DrawPath(path, rule);
}

void qvContentDrawing::DrawImage(const qvContentState& state, const qvPDFImage& image,
                                 const qvResourceMap& resources) {
  qvDrawnImage drawn;
  drawn.rows = image.OpenRows(&resources);
  if (!drawn.rows) return;
  drawn.mask = image.OpenMask(&resources);
  // Image rows run from the top down, but the unit square has its origin at the bottom, so y first
  // becomes 1 - y: the first row, at 0, lands on the upper edge at 1.
  drawn.placement = qvMatrix{1, 0, 0, -1, 0, 1}.Then(state.ctm);
  drawn.stencil = image.IsStencil();
  drawn.interpolate = image.Interpolate;
  if (const auto matte = image.GetMatte(&resources))
    drawn.matte = qvRGB(*matte >> 16 & 255, *matte >> 8 & 255, *matte & 255);
  if (drawn.stencil && state.fill.fill.brush) {
    return FillShape(state, state.fill.fill, state.transparency.fill_alpha,
                     drawn.placement.BoundsOf({0, 0, 1, 1}), [=](qvDC& dc) {
                       dc.SelectBrush(qvFill::Solid(0));
                       dc.DrawImage(drawn);
                     });
  }
  Prepare(state);
  dc_.SelectBrush(state.fill.fill);
  dc_.DrawImage(drawn);
}

void qvContentDrawing::DrawShading(const qvContentState& state, qvPDFShading& shading) {
  Prepare(state);
  dc_.SelectBrush(qvMakeShadingFill(shading, state.ctm));
  dc_.SelectPen(qvPen::None());
  // The clip says how far it goes; without one, it covers the page.
  constexpr float farthest = 1e6;
  qvRectF all{-farthest, -farthest, farthest, farthest};
  for (const qvClip* clip = state.clip.get(); clip; clip = clip->GetParent().get()) {
    // A hole's rectangle is what is left out, so it can't narrow the box. Clips from 0 to 100 and
    // from 50 to 200 leave 50 to 100, drawn as 30 to 120.
    if (clip->GetKind() != qvClip::Kind::Hole) all = all.Intersected(clip->GetRectangle());
  }
  if (all.IsEmpty()) return;
  qvPathBuilder path;
  path.AddRectangle(all.Inflated(20, 20));
  dc_.DrawPath(path.Finish(), FillRule::Winding);
}

// ---- Text ------------------------------------------------------------------------------

void qvContentDrawing::DrawText(const qvContentState& state, const qvContentText& text) {
  // What clips is kept by the interpreter.
  const auto mode = static_cast<TextRenderMode>(static_cast<int>(state.text_mode) & 3);
  // The two low bits drop the clipping part of the PDF mode: 5, stroke and clip, becomes 1, and 7,
  // which just clips, becomes 3 and draws nothing.
  if (mode == TextRenderMode::Invisible) return;
  Prepare(state);
  if (state.fill.fill.brush && qvFillsText(mode) && text.font.GetFace()) {
    // The outlines stand in for the device during layout and collect the glyphs as one path, which
    // the brush can fill.
    qvGlyphOutlines outlines;
    text.font.LayoutGlyphRun(outlines, text.em_to_page, text.codes, text.places);
    if (outlines.IsEmpty()) return;
    dc_.SelectBrush(state.fill.fill);
    dc_.SelectPen(qvStrokesText(mode) ? state.GetPen() : qvPen::None());
    return dc_.DrawPath(outlines.TakePath(), FillRule::Winding);
  }
  dc_.SetTextRenderMode(mode);
  dc_.SetTextColor(state.fill.fill.color);
  if (qvStrokesText(mode)) dc_.SelectPen(state.GetPen());
  text.font.LayoutGlyphRun(dc_, text.em_to_page, text.codes, text.places);
}

bool qvContentDrawing::InterpretContent(qvDC& dc, qvPDFCoreObject& stream,
                                        qvPDFCoreObject* resources, const qvMatrix& matrix) {
  const qvContentContext::Running running(*context_, stream);
  const auto content = running ? context_->GetContent(stream) : nullptr;
  // When the guard refuses the stream, its content isn't even asked for, and the caller gets
  // false.
  if (!content) return false;
  qvContentState state;
  state.ctm = matrix;
  // The glyph starts with the device's clip, transparency and text colour, so it matches the text
  // around it until its content says otherwise.
  state.clip = dc.State().clip;
  state.transparency = dc.State().transparency;
  state.fill.fill = state.stroke.fill = qvFill::Solid(dc.State().text_color);
  const auto* const font = dynamic_cast<qvPDFResource*>(resources);
  const bool has_resources = font && font->GetResources().HasValue();
  qvContentDrawing drawing(dc, context_);
  qvContentInterpreter(context_, drawing,
                       has_resources ? font->GetResources() : context_->GetPage().GetResourceMap(),
                       state)
      .Run(*content);
  return true;
}

// ---- Groups ----------------------------------------------------------------------------

void qvContentDrawing::BeginGroup(const qvContentState& state, const qvDC::Group& group) {
  Prepare(state);
  dc_.BeginGroup(group);
}

void qvContentDrawing::EndGroup() {
  dc_.EndGroup();
}
