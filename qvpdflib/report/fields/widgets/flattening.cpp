/*
 * Turns annotations that a widget covers into page content. It goes through the page's known
 * objects up to the widget, draws each annotation that touches its area into a probe, and clears
 * the annotation attribute where the probe met something opaque.
 */
#include "report/fields/widgets/flattening.h"

#include "dc/device.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"

namespace {

// Finds out whether an object hides anything of an area.
class CoverProbe : public qvDC {
 public:
  explicit CoverProbe(const qvRectF& area) : area_(area) {}

  void DrawPath(const qvPathRef& path, FillRule) override {
    const qvFill& fill = State().fill;
    // Bounds stand for the shape, so a ring around the area counts as covering it.
    if (fill.IsVisible() && fill.Opacity() == 1) Note(path->Bounds());
  }
  bool NeedsImage(const qvRectF& box) override {
    Note(box);
    return false;
  }

  bool covers = false;

 private:
  void Note(const qvRectF& box) {
    covers |= State().transparency.IsOpaque() && !box.Intersected(area_).IsEmpty();
  }

  qvRectF area_;
};

}  // namespace

// Other widgets can still be filled, and stay.
void qvFlattenWhatLiesBelow(qvFieldWidget& widget) {
  if (!widget.GetDocument() || widget.GetPage() == qvPDFObject::no_page) return;
  const auto page = static_cast<std::size_t>(widget.GetPage());
  // Held in a list of its own while attributes are changed.
  const qvReportPage::Objects objects = widget.GetDocument()->GetPage(page)->GetKnownObjects();
  const qvRectF area = widget.GetBoundRect().Normalized();
  for (const qvRef<qvPDFObject>& below : objects) {
    // Whatever follows the widget lies above it and is left alone.
    if (below == &widget) return;
    if (!below->IsAnnotation() || below->IsHidden() || dynamic_cast<qvFieldWidget*>(below.get()) ||
        below->GetCoveredRect().Intersected(area).IsEmpty())
      continue;
    CoverProbe probe(area);
    below->Draw(probe);
    if (probe.covers) below->SetAttribute(AttributeId::Annotation, false);
  }
}
