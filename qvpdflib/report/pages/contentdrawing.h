// Draws what a content stream shows onto a device, element by element, and runs the glyphs of
// Type 3 fonts that the device meets.
#pragma once

#include <functional>

#include "dc/drawingowner.h"
#include "report/pages/contentcontext.h"
#include "report/pages/contenttarget.h"

class qvContentDrawing : public IqvContentTarget, public IqvDrawingOwner {
 public:
  // The device is for this drawing until that ends.
  qvContentDrawing(qvDC& dc, qvContentContextRef context);
  ~qvContentDrawing();
  qvContentDrawing(const qvContentDrawing&) = delete;
  qvContentDrawing& operator=(const qvContentDrawing&) = delete;

  void DrawPath(const qvContentState& state, const qvPathRef& path, FillRule rule, bool fills,
                bool strokes) override;
  void DrawText(const qvContentState& state, const qvContentText& text) override;
  void DrawImage(const qvContentState& state, const qvPDFImage& image,
                 const qvResourceMap& resources) override;
  void DrawShading(const qvContentState& state, qvPDFShading& shading) override;
  void BeginGroup(const qvContentState& state, const qvDC::Group& group) override;
  void EndGroup() override;

  qvPDFDocument* GetPdfDocument() const override { return context_->GetDocument(); }
  int GetPageHeight() const override;
  bool InterpretContent(qvDC& dc, qvPDFCoreObject& stream, qvPDFCoreObject* resources,
                        const qvMatrix& matrix) override;

 private:
  void Prepare(const qvContentState& state);
  // Fills what the drawing paints in the box.
  void FillShape(const qvContentState& state, const qvFill& fill, float opacity, const qvRectF& box,
                 std::function<void(qvDC&)> draw);

  qvDC& dc_;
  qvContentContextRef context_;
  IqvDrawingOwner* former_owner_;
};
