/*
 * Wraps patterns, shadings and masks in brushes and soft masks that keep what they need to draw
 * later. Shadings, alone or as a pattern, become gradient brushes, and other patterns become
 * pattern brushes. A soft mask made from a form runs a new interpreter over that form whenever its
 * content is drawn, while a shape mask calls the function it was given. Moving either kind makes a
 * new mask and leaves the old one unchanged.
 */
#include "report/content/reading/content_brushes.h"

#include "dc/drawing/counted.h"
#include "report/content/reading/content_interpreter.h"
#include "report/content/targets/content_drawing.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/brushes/pattern_brush.h"

namespace {

class SoftMask : public qvCounted<IqvSoftMask> {
 public:
  SoftMask(qvContentContextRef context, qvPDFMask& mask, qvPDFImage& form, const qvMatrix& ctm)
      : context_(std::move(context)),
        mask_(&mask),
        form_(&form),
        ctm_(ctm),
        transfer_(mask.GetTransfer()) {}

  bool IsLuminosity() const override { return mask_->IsLuminosity(); }
  COLORREF GetBackdrop() const override { return mask_->GetBackdrop(); }
  // The span points into this object's own copy, so it must not be used after the mask is gone.
  std::span<const std::uint8_t> GetTransfer() const override { return transfer_; }
  qvRectF GetBox() const override {
    // The form's own matrix comes first, then the one in force where the mask was set.
    return form_->GetMatrix().Then(ctm_).BoundsOf(form_->GetBBox());
  }
  void DrawContent(qvDC& dc) const override {
    // A fresh state with nothing but the matrix: other settings from where the mask was set don't
    // reach the form.
    qvContentState state;
    state.ctm = ctm_;
    qvContentDrawing drawing(dc, context_);
    qvContentInterpreter(context_, drawing, context_->GetResources(), state).DrawForm(*form_);
  }
  qvRef<IqvSoftMask> MakeMoved(const qvMatrix& move) const override {
    return qvMakeSoftMask(context_, *mask_, ctm_.Then(move));
  }
  qvPDFCoreObject* GetDictionary() const override { return mask_.get(); }
  // A point at 1440 twips comes out at 72.
  qvMatrix GetMatrix() const override {
    // From twips below the top to points; the device knows the height of its page.
    return ctm_.Then(qvMatrix::Scale(0.05, 0.05));
  }

 private:
  qvContentContextRef context_;
  qvRef<qvPDFMask> mask_;
  qvRef<qvPDFImage> form_;
  qvMatrix ctm_;
  std::vector<std::uint8_t> transfer_;
};

class ShapeMask : public qvCounted<IqvSoftMask> {
 public:
  ShapeMask(const qvRectF& box, qvShapeDrawing draw) : box_(box), draw_(std::move(draw)) {}
  // Moves add up, older ones first: shifts by 10 and then 5 give 15. The box is taken around the
  // box before it, so after turns it can be larger than the shape needs.
  ShapeMask(const ShapeMask& other, const qvMatrix& move)
      : box_(move.BoundsOf(other.box_)), draw_(other.draw_), moved_(other.moved_.Then(move)) {}

  bool IsLuminosity() const override { return false; }
  bool IsShape() const override { return true; }
  qvRectF GetBox() const override { return box_; }
  void DrawContent(qvDC& dc) const override { draw_(dc, moved_); }
  qvRef<IqvSoftMask> MakeMoved(const qvMatrix& move) const override {
    return qvRef<IqvSoftMask>::Adopt(new ShapeMask(*this, move));
  }

 private:
  qvRectF box_;
  // Moved masks copy this function, so whatever it refers to must outlive them all.
  qvShapeDrawing draw_;
  qvMatrix moved_;
};

}  // namespace

qvFill qvMakePatternFill(const qvContentContextRef& context, qvPDFPattern& pattern,
                         const qvMatrix& base, COLORREF color) {
  // The colour and the context go only to the pattern brush; a shading pattern uses neither.
  if (pattern.IsShading()) {
    const auto brush = qvMakeRef<qvGradientBrush>();
    brush->SetPattern(pattern, base);
    return qvFill::Brush(brush.get());
  }
  const auto brush = qvMakeRef<qvPatternBrush>();
  brush->SetPattern(context, pattern, base, color);
  return qvFill::Brush(brush.get());
}

qvFill qvMakeShadingFill(qvPDFShading& shading, const qvMatrix& to_page) {
  const auto brush = qvMakeRef<qvGradientBrush>();
  brush->SetShading(shading, to_page);
  return qvFill::Brush(brush.get());
}

qvRef<IqvSoftMask> qvMakeSoftMask(const qvContentContextRef& context, qvPDFMask& mask,
                                  const qvMatrix& ctm) {
  qvPDFImage* const form = mask.G.Get();
  // Without a form there is nothing to draw, and callers get null instead of a mask.
  if (!form) return nullptr;
  return qvRef<IqvSoftMask>::Adopt(new SoftMask(context, mask, *form, ctm));
}

qvRef<IqvSoftMask> qvMakeShapeMask(const qvRectF& box, qvShapeDrawing draw) {
  return qvRef<IqvSoftMask>::Adopt(new ShapeMask(box, std::move(draw)));
}
