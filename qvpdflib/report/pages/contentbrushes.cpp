/*
 * Makes the fills and soft masks that take more than a plain colour. Shadings fill pixels by going
 * back from the page to their own space, while the cells of patterns and the masks are drawn into
 * a device whenever it asks for them. Each object keeps references or copies of what it needs,
 * with the matrix of the moment it was made, so that it can be painted later. The functions at the
 * end choose the class and wrap the new object in a counted reference.
 */
#include "report/pages/contentbrushes.h"

#include "dc/counted.h"
#include "report/pages/contentdrawing.h"
#include "report/pages/contentinterpreter.h"

namespace {

class ShadingBrush : public qvCounted<IqvFill> {
 public:
  ShadingBrush(qvPDFShading& shading, const qvMatrix& to_page)
      : shading_(&shading), from_page_(to_page.Inverse()) {}

  FillStyle GetStyle() const override { return FillStyle::Shading; }
  COLORREF GetColor() const override { return shading_->GetAverageColor(); }
  bool PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                   std::span<std::uint32_t> pixels) const override {
    // A matrix that scales to nothing has no inverse; from_page_ is empty then, and the caller
    // hears that no pixels were painted.
    if (!from_page_ || !shading_->Prepare()) return false;
    // From the pixel to the page, then to the space of the shading: if to_page scales by 20, the
    // point 200, 100 of the page is 10, 5 there.
    shading_->Paint(pixel_to_page.Then(*from_page_), width, height, pixels);
    return true;
  }

 private:
  qvRef<qvPDFShading> shading_;
  std::optional<qvMatrix> from_page_;
};

class ShadingPatternBrush : public qvCounted<IqvFill> {
 public:
  ShadingPatternBrush(qvPDFPattern& pattern, const qvMatrix& base)
      : pattern_(&pattern), from_page_(base.Inverse()) {}

  FillStyle GetStyle() const override { return FillStyle::ShadingPattern; }
  COLORREF GetColor() const override {
    const qvPDFShading* const shading = pattern_->Shading.Get();
    // Black when the pattern has no shading to take an average of.
    return shading ? shading->GetAverageColor() : 0;
  }
  bool PaintPixels(const qvMatrix& pixel_to_page, int width, int height,
                   std::span<std::uint32_t> pixels) const override {
    return from_page_ && pattern_->PrepareShading() &&
           pattern_->Paint(pixel_to_page.Then(*from_page_), width, height, pixels);
  }

 private:
  qvRef<qvPDFPattern> pattern_;
  std::optional<qvMatrix> from_page_;
};

// A cell's own space is that of the pattern in twips, y downwards.
class TilingBrush : public qvCounted<IqvFill> {
 public:
  TilingBrush(qvContentContextRef context, qvPDFPattern& pattern, const qvMatrix& base,
              COLORREF color)
      : context_(std::move(context)), pattern_(&pattern), color_(color) {
    // A box from 0, 0 to 10, 10 becomes one with x from 0 to 200 and y from -200 to 0, and steps
    // of 10 become 200 and -200.
    tiling_.cell = to_cell.BoundsOf(pattern.GetBBox());
    tiling_.step =
        to_cell.ApplyVector({static_cast<float>(pattern.XStep), static_cast<float>(pattern.YStep)});
    // From twips back to the units of the pattern, through its own matrix, then through base. The
    // inverse is taken without a test because to_cell is constant and has the determinant -400.
    tiling_.matrix = to_cell.Inverse()->Then(pattern.GetMatrix()).Then(base);
  }

  FillStyle GetStyle() const override { return FillStyle::Pattern; }
  COLORREF GetColor() const override { return color_; }
  const qvTiling* GetTiling() const override { return &tiling_; }

  void DrawCell(qvDC& dc) const override {
    // Has to live until Run is done: a cell that paints with its own pattern is then refused here,
    // and nothing is drawn, instead of nesting without end.
    const qvContentContext::Running running(*context_, *pattern_);
    const auto content = running ? context_->GetContent(*pattern_) : nullptr;
    if (!content) return;
    qvContentState state;
    state.ctm = to_cell;
    // Strokes get the colour of the fill too. For a pattern that takes this colour, KeepColors has
    // to be called before the content runs.
    state.fill.fill = state.stroke.fill = qvFill::Solid(color_);
    qvContentDrawing drawing(dc, context_);
    qvContentInterpreter interpreter(context_, drawing, pattern_->GetResources(), state);
    if (pattern_->TakesFillColor()) interpreter.KeepColors();
    interpreter.Run(*content);
  }

 private:
  static constexpr qvMatrix to_cell{20, 0, 0, -20, 0, 0};

  qvContentContextRef context_;
  qvRef<qvPDFPattern> pattern_;
  COLORREF color_;
  qvTiling tiling_;
};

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
  std::span<const std::uint8_t> GetTransfer() const override { return transfer_; }
  qvRectF GetBox() const override {
    // The order matters: the box is in the units of the form, whose matrix leads to the space that
    // ctm_ starts from.
    return form_->GetMatrix().Then(ctm_).BoundsOf(form_->GetBBox());
  }
  void DrawContent(qvDC& dc) const override {
    qvContentState state;
    state.ctm = ctm_;
    qvContentDrawing drawing(dc, context_);
    qvContentInterpreter(context_, drawing, context_->GetResources(), state).DrawForm(*form_);
  }
  qvPDFCoreObject* GetDictionary() const override { return mask_.get(); }
  // A twip is a twentieth of a point, so 1440 of them become 72.
  qvMatrix GetMatrix() const override {
    // From twips below the top to points; the device knows the height of its page.
    return ctm_.Then(qvMatrix::Scale(0.05, 0.05));
  }

 private:
  qvContentContextRef context_;
  qvRef<qvPDFMask> mask_;
  qvRef<qvPDFImage> form_;
  qvMatrix ctm_;
  // A member because GetTransfer hands out a span of it, which is valid only as long as this mask
  // lives.
  std::vector<std::uint8_t> transfer_;
};

class ShapeMask : public qvCounted<IqvSoftMask> {
 public:
  ShapeMask(const qvRectF& box, std::function<void(qvDC&)> draw)
      : box_(box), draw_(std::move(draw)) {}

  bool IsLuminosity() const override { return false; }
  qvRectF GetBox() const override { return box_; }
  void DrawContent(qvDC& dc) const override { draw_(dc); }

 private:
  qvRectF box_;
  // Called at each DrawContent, perhaps long after the mask was made, so whatever it refers to
  // must live as long as the mask.
  std::function<void(qvDC&)> draw_;
};

template <class Brush, class... Arguments>
qvFill MakeFill(Arguments&&... arguments) {
  // This reference ends with the function; the fill that is returned has to hold one of its own.
  const auto brush = qvRef<IqvFill>::Adopt(new Brush(std::forward<Arguments>(arguments)...));
  return qvFill::Brush(brush.get());
}

}  // namespace

qvFill qvMakePatternFill(const qvContentContextRef& context, qvPDFPattern& pattern,
                         const qvMatrix& base, COLORREF color) {
  // A shading brings its own colours, so the given one serves tiles only.
  if (pattern.IsShading()) return MakeFill<ShadingPatternBrush>(pattern, base);
  return MakeFill<TilingBrush>(context, pattern, base, color);
}

qvFill qvMakeShadingFill(qvPDFShading& shading, const qvMatrix& to_page) {
  return MakeFill<ShadingBrush>(shading, to_page);
}

qvRef<IqvSoftMask> qvMakeSoftMask(const qvContentContextRef& context, qvPDFMask& mask,
                                  const qvMatrix& ctm) {
  qvPDFImage* const form = mask.G.Get();
  // A mask without a group gives null, which callers must expect.
  if (!form) return nullptr;
  return qvRef<IqvSoftMask>::Adopt(new SoftMask(context, mask, *form, ctm));
}

qvRef<IqvSoftMask> qvMakeShapeMask(const qvRectF& box, std::function<void(qvDC&)> draw) {
  return qvRef<IqvSoftMask>::Adopt(new ShapeMask(box, std::move(draw)));
}
