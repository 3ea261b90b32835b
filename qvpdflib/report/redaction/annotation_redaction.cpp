/*
 * Takes annotations and form fields off a page when an area covers them or they show something in
 * it. qvRedactAnnotations picks the objects with GoesWithArea, which draws them on an AreaProbe to
 * learn what they show, then deletes them while gathering their dictionaries. These are emptied
 * and entered in the losses only at the end, since their entries are needed until the page's list
 * is up to date. The glyphs lost from the page's content must already be in the losses, as links
 * are judged by them.
 */
#include "report/redaction/annotation_redaction.h"

#include "pdf/document/catalog.h"
#include "pdf/document/navigation/actions.h"
#include "report/content/targets/glyph_place.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/pages/report_page.h"
#include "report/signing/signature_field.h"

namespace {

// Finds out what an object shows in the area.
class AreaProbe : public qvDC {
 public:
  explicit AreaProbe(const qvRedactionArea& area) : area_(area) {}

  bool TakeText(const qvContentText& text) override {
    has_text = true;
    places_.Begin(text, State().text_render_mode);
    // A glyph counts by its middle, so one that merely reaches into the area with its edge doesn't
    // set the flag.
    for (std::size_t i = 0; i < text.codes.size(); ++i)
      has_text_there |= area_.Holds(places_.Of(text, i).GetMiddle());
    return true;
  }
  float DrawText(const qvTextRun& run) override { return TakeRun(run); }
  // The box tells enough, so the probe doesn't ask for the picture itself.
  bool NeedsImage(const qvRectF& box) override {
    has_picture_there |= area_.Touches(box);
    return false;
  }

  bool has_text = false;
  bool has_text_there = false;
  bool has_picture_there = false;

 private:
  const qvRedactionArea& area_;
  qvGlyphPlaces places_;
};

// Links and marks lie over their words with a margin, and often repeat them.
bool MarksWordsThere(const qvPDFObject& object, const qvRedactionArea& area) {
  constexpr std::string_view subtypes[] = {"Link", "Highlight", "Underline", "StrikeOut",
                                           "Squiggly"};
  const qvRef<qvPDFAnnot>& annotation = object.GetSourceAnnotation();
  if (!annotation || std::ranges::count(subtypes, annotation->Subtype.View()) == 0) return false;
  const qvRectF box = object.GetCoveredRect();
  // A quarter of the width and height is taken off first, so that a mark still counts when only
  // its margin reaches out of the area.
  return area.Holds(box.Inflated(-box.Width() / 4, -box.Height() / 4));
}

// The address of a link often says what its words do. That of a page says nothing.
bool HasAddress(const qvPDFAnnot& annotation) {
  if (annotation.Subtype != "Link" || annotation.A.IsEmpty()) return false;
  const qvPDFAction* const action = annotation.A.Get();
  // An action that can't be had as an object counts as an address, since nothing shows that it
  // only leads to a page.
  return !action || (action->S != "GoTo" && action->S != "Named");
}

// Sorted from the top down.
bool HasLostGlyph(const qvRectF& box, const std::vector<qvPointF>& glyphs) {
  // Two binary searches narrow the glyphs to the height of the box, and only those are tested for
  // x as well. This needs the order by y that qvRedactAnnotations makes.
  const auto first = std::ranges::lower_bound(glyphs, box.top, {}, &qvPointF::y);
  const auto end = std::ranges::upper_bound(first, glyphs.end(), box.bottom, {}, &qvPointF::y);
  return std::any_of(first, end, [&](qvPointF glyph) { return box.Contains(glyph.x, glyph.y); });
}

// It has no size, and often lies in a corner of its page.
bool IsInvisibleSignature(const qvPDFObject& object) {
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object);
  return widget && object.GetCoveredRect().IsEmpty() &&
         dynamic_cast<const qvSignatureField*>(&widget->GetField());
}

bool GoesWithArea(qvPDFObject& object, const qvRedactionArea& area,
                  const std::vector<qvPointF>& lost_glyphs) {
  // Comes before all other tests, as an area over that corner could otherwise take the signature
  // although nothing of it is seen there.
  if (IsInvisibleSignature(object)) return false;
  // This probe is just the device to ask about; what it finds out is not used.
  if (area.LeavesWhatIsShown() && object.GetDocument()->IsShown(AreaProbe(area), object))
    return false;
  // Stands before the tests on kinds, so a link goes with its words even where the area counts
  // text alone.
  if (object.GetSourceAnnotation() && HasAddress(*object.GetSourceAnnotation()) &&
      HasLostGlyph(object.GetCoveredRect(), lost_glyphs))
    return true;
  AreaProbe probe(area);
  object.Draw(probe);
  const bool is_field = dynamic_cast<qvFieldWidget*>(&object) != nullptr;
  // Fields depend on CountsFields alone. Other objects need CountsAll, or CountsText and some text
  // of their own, which may lie outside of the area.
  if (is_field ? !area.CountsFields() : !area.CountsAll() && !(area.CountsText() && probe.has_text))
    return false;
  return area.Takes(object.GetCoveredRect()) || probe.has_text_there ||
         (area.CountsAll() && (probe.has_picture_there || MarksWordsThere(object, area)));
}

// Actions, groups and the structure may still refer to it, and would take it into the file.
void EmptyAnnotation(qvPDFAnnot& annotation, qvRedactionLosses& losses) {
  using enum PDFAppearance;
  for (const PDFAppearance kind : {Normal, Rollover, Down}) {
    for (const qvPDFAnnot::Appearance& appearance : annotation.GetAppearances(kind)) {
      if (!appearance.form) continue;
      losses.resources.push_back(appearance.form);
      losses.appearances.push_back(appearance.form);
    }
  }
  // The null says that nothing takes the annotation's place.
  losses.objects.emplace_back(qvRef<qvPDFCoreObject>(&annotation), nullptr);
  // Clearing takes the subtype as well, so it is kept aside and put back: those that still refer
  // to the annotation find one of the same kind with nothing in it.
  const qvName subtype = annotation.Subtype;
  annotation.Clear();
  annotation.Subtype = subtype;
}

void CollectWithWindow(const qvRef<qvPDFAnnot>& annotation, std::vector<qvRef<qvPDFAnnot>>& all) {
  all.push_back(annotation);
  qvPDFAnnot* const window = annotation->Popup.Get();
  // Whatever else the entry may point to is left alone.
  if (window && window->Subtype == "Popup") all.emplace_back(window);
}

// What else they said is gone as well, and their pages don't show it.
void TellRemoved(qvReportDoc& document, const std::string& what) {
  constexpr std::int32_t removed_whole = 31;
  const std::string text = what + " was removed with all that it said";
  document.AddError(0, {}, {}, removed_whole, qvString::FromUTF8(text), 0);
}

// Links and marks on words mostly say nothing of their own.
void TellRemovedNote(qvReportDoc& document, const qvAnnotationSource& source, bool has_text) {
  const qvPDFAnnot& note = *source.Get();
  // Without text, contents and replies, the annotation goes without a message.
  if (!has_text && note.Contents.IsEmpty() && source.replies.empty()) return;
  const std::string author = note.T.ToUTF8();
  TellRemoved(document, "a note (" + std::string(note.Subtype.View()) +
                            (author.empty() ? "" : " by " + author) + ")");
}

void RemoveWholeField(qvFieldEx& field, std::vector<qvRef<qvPDFAnnot>>& gone) {
  qvReportDoc& document = *field.GetDocument();
  // Gathered before DeleteField, while the keys still list their widgets.
  gone.emplace_back(&field.GetKeys());
  for (qvPDFAcroFormField* const widget : field.GetKeys().GetWidgets())
    gone.emplace_back(widget);
  auto* const signed_field = dynamic_cast<qvSignatureField*>(&field);
  if (signed_field && signed_field->IsSigned())
    document.AddError(0, field.GetName(), {}, qvSignatureField::broken,
                      qvString::FromUTF8("the signature went with what was redacted there"), 0);
  else
    TellRemoved(document, "the field \"" + field.GetName().ToUTF8() + '"');
  // Without undo, as a step back would return the value that was redacted.
  document.DeleteField(field, qvReportDoc::Undoable::No);
  // The other description of the form has the value too.
  qvPDFCatalog& catalog = document.Pdf().GetCatalog();
  if (qvPDFAcroFormDictionary* const form = catalog.AcroForm.Get()) form->XFA = {};
  // The entry asks viewers to build the pages from the XFA form, which has just been emptied.
  catalog.Remove("NeedsRendering");
}

}  // namespace

void qvRedactAnnotations(qvReportPage& page, const qvRedactionArea& area,
                         qvRedactionLosses& losses) {
  std::ranges::sort(losses.glyphs, {}, &qvPointF::y);
  // A list of its own, which holds on to the objects while the page loses them.
  qvReportPage::Objects objects = page.GetKnownObjects();
  std::erase_if(objects, [&](const qvRef<qvPDFObject>& object) {
    return !object->IsAnnotation() || !GoesWithArea(*object, area, losses.glyphs);
  });
  std::vector<qvRef<qvPDFAnnot>> gone;
  for (const qvRef<qvPDFObject>& object : objects) {
    // Two widgets of one field may both be in the list, and the first takes the second along.
    if (!object->IsInDocument()) continue;
    if (const auto* const widget = dynamic_cast<qvFieldWidget*>(object.get())) {
      // The temporary reference keeps the field alive until the call is over, though the document
      // lets go of it inside.
      RemoveWholeField(*qvRef<qvFieldEx>(&widget->GetField()), gone);
    } else if (const qvAnnotationSource* const source = object->GetAnnotationSource()) {
      AreaProbe probe(area);
      object->Draw(probe);
      TellRemovedNote(*object->GetDocument(), *source, probe.has_text);
      CollectWithWindow(source->Get(), gone);
      for (const qvRef<qvPDFAnnot>& reply : source->replies)
        CollectWithWindow(reply, gone);
    }
    // For a widget, RemoveWholeField may have done this already.
    if (object->IsInDocument()) object->GetDocument()->DeleteObject(*object);
  }
  // The page's list follows its objects while replies and windows still say whose they are.
  if (!gone.empty() && page.Pdf()) page.Pdf()->PrepareContent();
  for (const qvRef<qvPDFAnnot>& annotation : gone)
    EmptyAnnotation(*annotation, losses);
}
