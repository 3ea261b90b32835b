#include "report/pages/pagecontent.h"

#include "colorspace/image.h"
#include "pdf/document/annot.h"
#include "pdf/document/page.h"
#include "report/pages/contentdrawing.h"
#include "report/pages/contentinterpreter.h"
#include "report/pages/texttarget.h"

qvMatrix qvPageToTwips(const qvPDFPage& page) {
  const qvPageFormat& format = page.GetPageFormat();
  const qvPageFormat::Box all{format.Origin.x, format.Origin.y, format.Origin.x + format.Width,
                              format.Origin.y + format.Length};
  const auto [left, bottom, right, top] = format.CropBox.value_or(all);
  constexpr double twips = 20;
  switch (qvPageFormat::NormalizeRotation(format.Rotation)) {
    case 90:
      return {0, twips, twips, 0, -double(bottom), -double(left)};
    case 180:
      return {-twips, 0, 0, twips, double(right), -double(bottom)};
    case 270:
      return {0, -twips, -twips, 0, double(top), double(right)};
    default:
      return {twips, 0, 0, -twips, -double(left), double(top)};
  }
}

// The appearance's box, as its matrix turns it, is stretched to the annotation's rectangle.
static qvMatrix FitAppearance(const qvPDFImage& form, const qvRectF& place) {
  const qvRectF box = form.GetMatrix().BoundsOf(form.GetBBox());
  if (box.IsEmpty()) return qvMatrix::Translation(place.left, place.top);
  const double x = place.Width() / box.Width();
  const double y = place.Height() / box.Height();
  return {x, 0, 0, y, place.left - box.left * x, place.top - box.top * y};
}

static void ReadAppearance(qvPDFPage& page, const qvContentContextRef& context,
                           IqvContentTarget& target, qvPDFResource* appearance,
                           const qvRectF& place) {
  auto* const form = dynamic_cast<qvPDFImage*>(appearance);
  if (!form) return;
  qvContentState state;
  state.ctm = FitAppearance(*form, place).Then(qvPageToTwips(page));
  qvContentInterpreter(context, target, page.GetResourceMap(), state).DrawForm(*form);
}

static void ReadAnnotations(qvPDFPage& page, const qvContentContextRef& context,
                            IqvContentTarget& target) {
  constexpr std::int32_t hidden = 2;
  constexpr std::int32_t not_on_screen = 32;
  for (std::size_t i = 0; i < page.GetAnnotCount(); ++i) {
    const qvPDFAnnot* const annotation = page.GetAnnot(i);
    if (!annotation || annotation->F & (hidden | not_on_screen) || annotation->Subtype == "Popup" ||
        !context->IsShown(annotation->Get("OC"), annotation->GetSource())) {
      continue;
    }
    const qvRef<qvPDFResource> appearance = annotation->FindAppearanceByState();
    ReadAppearance(page, context, target, appearance.get(), annotation->GetRect());
  }
}

static void ReadContent(qvPDFPage& page, const qvContentContextRef& context,
                        IqvContentTarget& target) {
  qvContentState state;
  state.ctm = qvPageToTwips(page);
  const Bytes content = page.GetContent();
  qvContentInterpreter(context, target, page.GetResourceMap(), state).Run(content);
}

static void ReadPage(qvPDFPage& page, const qvContentContextRef& context,
                     IqvContentTarget& target) {
  ReadContent(page, context, target);
  ReadAnnotations(page, context, target);
}

void qvDrawPage(qvPDFPage& page, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  ReadPage(page, context, drawing);
}

void qvDrawContent(qvPDFPage& page, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  ReadContent(page, context, drawing);
}

void qvDrawAnnotations(qvPDFPage& page, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  ReadAnnotations(page, context, drawing);
}

void qvDrawAppearance(qvPDFPage& page, qvPDFResource& appearance, const qvRectF& place, qvDC& dc) {
  const auto context = std::make_shared<qvContentContext>(page);
  qvContentDrawing drawing(dc, context);
  const qvMatrix to_file = qvPageToTwips(page).Inverse().value_or(qvMatrix());
  ReadAppearance(page, context, drawing, &appearance, to_file.BoundsOf(place));
}

std::string qvReadPageText(qvPDFPage& page) {
  qvTextTarget text;
  qvDrawPage(page, text);
  return text.Finish();
}
