/*
 * Draws pictures for fields and comments that lack them, and notes the former state with the save
 * settings so that it can be put back. qvDrawMissingLooks first collects widgets and pages from
 * the whole document, then formats the fields, then draws the widgets, and the comments last. It
 * gives up with false when qvPageWork says that the time is over.
 */
#include "report/document/saving/missing_looks.h"

#include "pdf/document/annotations/appearance_forms.h"
#include "pdf/document/document.h"
#include "platform/page_work.h"
#include "report/document/report_doc.h"
#include "report/fields/field.h"
#include "report/fields/form.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/objects/annotations/appearance.h"
#include "report/objects/annotations/standard_appearance.h"
#include "report/pages/report_page.h"

namespace {

using WidgetKeys = qvPDFAcroFormField;

// Has to be called before anything is drawn, since the values are copied at this moment. The
// reference keeps the annotation alive until they are put back.
void KeepForLater(qvReportDoc& document, qvPDFAnnot& annotation) {
  document.Pdf().GetSaveSettings().alternates.PutBackLater(
      [annotation = qvRef<qvPDFAnnot>(&annotation), looks = annotation.AP, state = annotation.AS,
       rect = annotation.Rect] {
        annotation->AP = looks;
        annotation->AS = state;
        annotation->Rect = rect;
      });
}

bool DrawWidget(qvReportDoc& document, qvFieldEx& field, WidgetKeys& widget) {
  if (!qvNeedsAppearance(field, widget)) return true;
  KeepForLater(document, widget);
  // What the widget knows about its drawn state goes back together with the looks, or the two
  // would no longer fit each other.
  document.Pdf().GetSaveSettings().alternates.PutBackLater(
      [widget = qvRef<WidgetKeys>(&widget), drawn = widget.drawn] { widget->drawn = drawn; });
  return qvUpdateAppearance(field, widget);
}

bool LacksLook(const qvPDFAnnot& annotation) {
  return qvHasStandardAppearance(annotation.Subtype.View()) && annotation.Subtype != "Link" &&
         !qvAppearanceForms(annotation, PDFAppearance::Normal).Find([](std::string_view) {
           // The first form that is found will do, so a look for a single state counts as a look.
           return true;
         });
}

// Readers end a mark with a curve, as a felt pen does.
qvStandardLook LookWithoutPicture(const qvAnnotationKeys& keys) {
  qvStandardLook look;
  if (keys.Get("Subtype").IsName("Highlight")) look.corners.SetLineCap(LineCap::Round);
  return look;
}

// What readers draw goes by the points, wherever the rectangle lies.
qvRectF FindDrawnRect(const qvAnnotationKeys& keys) {
  // Starts from the rectangle and widens it around each point. With a reach of 5, a point at (100,
  // 200) makes it cover at least 95 to 105 across and 195 to 205 up, even if the point lies
  // outside.
  qvRectF rect = keys.GetRect();
  const float reach = qvStandardReach(keys, LookWithoutPicture(keys)) +
                      static_cast<float>(keys.GetPen().GetWidth() / 20);
  const auto cover = [&](const std::vector<qvPointF>& points) {
    for (const qvPointF& point : points)
      rect = rect.United({point.x - reach, point.y - reach, point.x + reach, point.y + reach});
  };
  for (const char* const key : {"QuadPoints", "Vertices", "L"})
    cover(keys.GetPoints(key));
  for (const std::vector<qvPointF>& stroke : keys.GetStrokes())
    cover(stroke);
  return rect;
}

void DrawComments(qvReportDoc& document, std::size_t index) {
  qvReportPage* const page = document.GetPage(index);
  if (!page) return;
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetKnownObjects())) {
    const qvRef<qvPDFAnnot> annotation =
        object->IsAnnotation() ? object->GetSourceAnnotation() : nullptr;
    if (!annotation || !LacksLook(*annotation)) continue;
    const qvAnnotationKeys keys(*annotation);
    const qvMatrix to_page =
        qvAnnotationMatrix(keys, document.GetPageMatrix(static_cast<std::int32_t>(index)));
    const qvRectF area = to_page.BoundsOf(FindDrawnRect(keys));
    // Writing the appearance may change the rectangle too, so the old state is noted first.
    KeepForLater(document, *annotation);
    // A note gets the place of its icon; the others get the whole area that their points and pen
    // need.
    qvWriteAppearance(
        *object, *annotation, annotation->Subtype == "Text" ? qvStandardNoteIcon(area) : area,
        [&](qvDC& dc) {
          qvDrawStandardAppearance(dc, document, keys, to_page, LookWithoutPicture(keys));
        });
  }
}

}  // namespace

bool qvDrawMissingLooks(qvReportDoc& document) {
  const qvPageWork work;
  // Held by reference, because a script that runs during the formatting may take a field or widget
  // out of the form.
  std::vector<std::pair<qvRef<qvFieldEx>, qvRef<WidgetKeys>>> widgets;
  std::vector<std::size_t> commented;
  for (std::size_t index = 0; qvPDFPage* const page = document.Pdf().GetPagePtr(index); ++index) {
    bool lacks_look = false;
    for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
      qvPDFAnnot* const annotation = page->GetAnnot(i);
      auto* const widget = dynamic_cast<WidgetKeys*>(annotation);
      qvFieldEx* const field = widget ? document.GetForm().ReadFieldOf(*widget) : nullptr;
      if (field) widgets.emplace_back(field, widget);
      lacks_look |= annotation && !widget && LacksLook(*annotation);
    }
    if (lacks_look) commented.push_back(index);
  }
  // Scripts may change the form, so all of them run before the first picture is made.
  for (const auto& [field, widget] : widgets)
    field->FormatForAppearance(*widget);
  for (const auto& [field, widget] : widgets) {
    // Widgets that were drawn before the time ran out aren't undone here; their former looks are
    // already noted in the settings.
    if (qvPageWork::IsOver() || !DrawWidget(document, *field, *widget)) return false;
  }
  for (const std::size_t index : commented)
    DrawComments(document, index);
  // The loop over the comments isn't interrupted, so the time is asked once more after it.
  return !qvPageWork::IsOver();
}
