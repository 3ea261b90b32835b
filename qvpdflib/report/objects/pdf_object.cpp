/*
 * Keeps what drawn objects have in common: rectangle, path, paint, clip, flags and their ties to a
 * document. Rarer values lie in a separate block of details, which is made on the first write,
 * while reads without it get shared defaults. Changes of state go to the document's selection
 * state first, then to the host's container and the view. Those calls can come back into the
 * object, so flags are set before anyone is told.
 */
#include "report/objects/pdf_object.h"

#include "platform/rounding.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/editing/text_editor.h"
#include "report/document/engine_state.h"
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/model/factory.h"
#include "report/model/records/record.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/clip_codes.h"
#include "report/objects/pdf_object_details.h"
#include "report/objects/pdf_object_rows.h"

namespace {

// The form looks after the names of fields; pages and layers may be called anything.
bool HasUniqueName(ObjectTypeConstants type) {
  return type > qvObjectTypeUnknown && type != qvObjectTypePage && type != qvObjectTypeLayer;
}

}  // namespace

qvPDFObject::qvPDFObject(ObjectTypeConstants type, qvReportDoc* document)
    : qvObject(type, document) {
  flags_.visible = true;
  flags_.can_activate = true;
}

// Tells the selection state directly. SetSelected would take a new reference to an object that is
// already being destroyed.
qvPDFObject::~qvPDFObject() {
  if (qvReportDoc* const document = flags_.selected ? GetDocument() : nullptr) {
    document->GetSelectionState().SelectionChanged(*this, false);
  }
}

const qvPDFObject::Details& qvPDFObject::GetDetails() const {
  // One empty block serves all objects without details. It must never be written to; writers go
  // through NeedDetails.
  static const Details none;
  return details_ ? *details_ : none;
}

qvPDFObject::Details& qvPDFObject::NeedDetails() {
  if (details_) return *details_;
  // Has to be read before the details exist, because GetTextStyle gives the centred style only
  // without them. The call names this class, since an override that needs details itself would
  // never come to an end.
  const qvTextStyle& usual = qvPDFObject::GetTextStyle();  // those of subclasses may come here
  details_ = std::make_unique<Details>();
  details_->text = usual;
  return *details_;
}

void qvPDFObject::Init() {
  rect_ = {};
  path_ = nullptr;
  fill_ = qvFill::None();
  pen_ = qvPen();
  clip_ = nullptr;
  transparency_ = nullptr;
  fill_color_ = stroke_color_ = nullptr;
  layer_ = qvString();
  source_ = {};
  details_ = nullptr;
  // These two outlive a reset. The document's selection state isn't told here, so clearing the
  // flag would leave the two in disagreement.
  const bool locked = flags_.locked, selected = flags_.selected;
  flags_ = {};
  flags_.locked = locked;
  flags_.selected = selected;
  flags_.visible = true;
  flags_.can_activate = true;
  qvObject::Init();
}

// ---- Members ----

qvRect qvPDFObject::GetIntegerRect() const {
  return qvRounded(rect_);
}

void qvPDFObject::SetBoundRect(const qvRect& rect) {
  rect_ = {static_cast<float>(rect.left), static_cast<float>(rect.top),
           static_cast<float>(rect.right), static_cast<float>(rect.bottom)};
}

void qvPDFObject::SetPath(qvPathRef path, FillRule rule) {
  path_ = std::move(path);
  SetFillRule(rule);
  // The rectangle follows a new path, but without a path it stays as it was. Later changes to the
  // rectangle don't touch the path; GetFittedPath makes up for them.
  if (path_) rect_ = path_->Bounds();
}

qvPathRef qvPDFObject::GetFittedPath() const {
  if (!path_ || path_->Bounds() == rect_) return path_;
  const qvRectF& box = path_->Bounds();
  // A flat path has no size to divide by, so it is only moved in that direction. With bounds of
  // 0..100 and a rectangle of 50..250, the scale is 2 and the shift 50, which takes 100 to 250.
  const double x = box.Width() == 0 ? 1 : double(rect_.Width()) / box.Width();
  const double y = box.Height() == 0 ? 1 : double(rect_.Height()) / box.Height();
  return path_->Transformed({x, 0, 0, y, rect_.left - box.left * x, rect_.top - box.top * y});
}

void qvPDFObject::SetClip(qvClipRef clip) {
  clip_ = std::move(clip);
  // The codes described the clip before this one. Without them, GetClipCodes encodes the clip that
  // is there now.
  if (details_) details_->clip_codes = nullptr;
}

qvClipCodes qvPDFObject::GetClipCodes() const {
  // Points count from the upper left corner, so the rectangle is put in order first in case its
  // edges are swapped. SetClipCodes has to use the same corner to read them back.
  const qvRectF box = rect_.Normalized();
  const auto& as_set = GetDetails().clip_codes;
  return as_set ? *as_set : qvEncodeClip(clip_, {box.left, box.top});
}

// The lists come one by one, so each has to be kept until the others are there.
void qvPDFObject::SetClipCodes(qvClipCodes codes) {
  if (codes.points.empty() && codes.counts.empty() && codes.operations.empty()) {
    return SetClip(nullptr);
  }
  const qvRectF box = rect_.Normalized();
  // Sets the member itself, as SetClip would throw away the codes that have to be kept. Decoding
  // comes before the codes are moved into the details.
  clip_ = qvDecodeClip(codes, {box.left, box.top});
  NeedDetails().clip_codes = std::make_unique<qvClipCodes>(std::move(codes));
}

void qvPDFObject::SetTransparency(std::shared_ptr<const qvTransparency> transparency) {
  transparency_ = std::move(transparency);
}

void qvPDFObject::SetColors(qvDocumentColorRef fill, qvDocumentColorRef stroke) {
  fill_color_ = std::move(fill);
  stroke_color_ = std::move(stroke);
}

const qvTextStyle& qvPDFObject::GetTextStyle() const {
  static const qvTextStyle centred = [] {
    qvTextStyle style;
    style.horizontal_alignment = style.vertical_alignment = 2;
    return style;
  }();
  // Once there are details, their text style counts alone. NeedDetails has copied the centred one
  // into them, so nothing jumps when the first detail is set.
  return !details_ && flags_.centres_text ? centred : GetDetails().text;
}
void qvPDFObject::SetTextStyle(const qvTextStyle& style) {
  NeedDetails().text = style;
}
const qvObjectBorder& qvPDFObject::GetBorder() const {
  return GetDetails().border;
}
void qvPDFObject::SetBorder(const qvObjectBorder& border) {
  NeedDetails().border = border;
}
const qvString& qvPDFObject::GetHyperLink() const {
  return GetDetails().hyperlink;
}
void qvPDFObject::SetHyperLink(const qvString& link) {
  // An empty link on an object without details changes nothing, so no details are made for it.
  if (details_ || !link.IsEmpty()) NeedDetails().hyperlink = link;
  if (!GetDocument() || link.IsEmpty()) return;
  qvDocumentFile& file = GetDocument()->topDocument().File();
  // Both marks stand for the whole top document and are only ever added to. Taking a link away
  // doesn't clear them, since other objects may still have one.
  file.has_page_links |= qvFindLinkedPage(link).has_value();
  file.calls_objects |= link.GetAt(0) == u'#';
}
int qvPDFObject::GetOpacity() const {
  // In percent: an alpha of 0.5 gives 50. Rounding keeps a float just below a whole number from
  // losing one.
  return static_cast<int>(std::lround(GetAlpha() * 100));
}
float qvPDFObject::GetAlpha() const {
  return GetDetails().alpha;
}
void qvPDFObject::SetAlpha(float alpha) {
  // Full opacity is what objects without details have, so CopyFrom can pass it on without making
  // details for each copy.
  if (details_ || alpha != 1) NeedDetails().alpha = alpha;
}
const std::vector<qvPoint>& qvPDFObject::GetQuadPoints() const {
  return GetDetails().quad_points;
}
void qvPDFObject::SetQuadPoints(std::vector<qvPoint> points) {
  NeedDetails().quad_points = std::move(points);
}
qvAnnotationSource* qvPDFObject::GetAnnotationSource() const {
  return GetDetails().annotation.get();
}
void qvPDFObject::SetAnnotationSource(std::shared_ptr<qvAnnotationSource> source) {
  if (details_ || source) NeedDetails().annotation = std::move(source);
}

// ---- Its document ----

void qvPDFObject::SetDocument(qvReportDoc* document) {
  // Has to come before the change, because SetSelected tells the document that the object still
  // belongs to.
  if (flags_.selected && document != GetDocument()) SetSelected(false);
  qvObject::SetDocument(document);
}

qvPDFDocument* qvPDFObject::GetPdfDocument() const {
  return GetDocument() ? GetDocument()->GetPdfDocument() : nullptr;
}

int qvPDFObject::GetPageHeight() const {
  return GetDocument() ? GetDocument()->GetPageHeight() : 0;
}

qvReportView* qvPDFObject::GetView() const {
  return GetDocument() ? GetDocument()->ResolveView() : nullptr;
}

bool qvPDFObject::CopyFrom(qvObject& source) {
  // The base class goes first and can refuse the source; the cast below relies on its consent.
  if (!qvObject::CopyFrom(source)) return false;
  // What records can't carry is shared.
  const auto& other = static_cast<const qvPDFObject&>(source);
  pen_ = other.pen_;
  fill_ = other.fill_;
  path_ = other.path_;
  clip_ = other.clip_;
  transparency_ = other.transparency_;
  fill_color_ = other.fill_color_;
  stroke_color_ = other.stroke_color_;
  flags_.even_odd = other.flags_.even_odd;
  SetAlpha(other.GetAlpha());
  CopyAnnotationFrom(other);
  return true;
}

// With all that was read from it, which not every class has attributes for.
void qvPDFObject::CopyAnnotationFrom(const qvPDFObject& other) {
  const Details& from = other.GetDetails();
  // The annotation's source is shared with the other object until MakeIndependent clones it, but
  // the actions are copied at once. Without a source on the other side, this object loses its own
  // as well.
  SetAnnotationSource(from.annotation);
  if (details_ || from.actions) {
    NeedDetails().actions =
        from.actions ? std::make_unique<Details::Actions>(*from.actions) : nullptr;
  }
  if (!from.annotation) return;
  // The details exist by now, because setting a source that isn't null has made them.
  details_->text = from.text;
  details_->border = from.border;
  details_->quad_points = from.quad_points;
  flags_.visible = other.flags_.visible;
  SetModified(other.IsModified());
}

// The editor would put its own text and formats back over the new ones.
void qvPDFObject::OnValueGiven(const Attribute& attribute) {
  if (!flags_.active || LeavesLook(attribute)) return;
  IqvTextEditor* const editor = GetTextEditor();
  if (editor && editor->GetEditedObject() == this) editor->EndEdit();
}

void qvPDFObject::RecordUndo() {
  if (qvReportDoc* const document = GetDocument()) document->RecordUndo(*this);
}

bool qvPDFObject::IsEdge(const Attribute& attribute) {
  const std::uint16_t id = attribute.Id;
  // Relies on the order of the ids: in both groups, whole numbers and fractions, Bottom is the
  // lowest and Left the highest. An id put between them would count as an edge.
  return (id <= AttributeId::Left && id >= AttributeId::Bottom) ||
         (id <= AttributeId::LeftF && id >= AttributeId::BottomF);
}

// There is no markup without an exporter.
HRESULT qvPDFObject::OnGetAttribute(const Attribute& attribute) {
  // The markup is the only value made here at the moment it is read. It is kept in the details for
  // GetLastMarkup, and after a failure the earlier one stays there.
  if (attribute.Id != AttributeId::XAML) return S_OK;
  qvReportDoc* const document = GetDocument();
  if (!document) return E_NOTIMPL;
  std::string markup;
  const HRESULT result = document->GetServices().RenderToXpsMarkup(*document, *this, markup);
  if (SUCCEEDED(result)) NeedDetails().markup = qvString::FromUTF8(markup);
  return result;
}

const qvString& qvPDFObject::GetLastMarkup() const {
  return GetDetails().markup;
}

HRESULT qvPDFObject::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id == AttributeId::Name && HasUniqueName(GetType()) && GetDocument())
    GetDocument()->MakeUniqueObjectName(*this);
  // Comes once for each edge, so a host that sets all four one by one can hear of four moves.
  if (IsEdge(attribute)) NotifyState(qvReportDoc::Reason::qvRefreshObjectMoved);
  if (attribute.Id == AttributeId::HyperLink) flags_.link_set = true;
  // What was only seen on screens is printed as part of the page.
  if (attribute.Id == AttributeId::Annotation && !flags_.annotation && GetAnnotationSource()) {
    flags_.visible = true;
  }
  return S_OK;
}

// Refuses a layer that the document doesn't know. An empty name is accepted, and so is any name
// while the object has no document to look in.
HRESULT qvCheckLayer(qvObject& object, AttributeValue& id) {
  qvReportDoc* const document = object.GetDocument();
  const qvString layer = id.ToString();
  return !document || layer.IsEmpty() || document->FindLayerGroup(layer) ? S_OK : E_FAIL;
}

void qvPDFObject::MakeIndependent() {
  source_ = {};
  SetModified(true);
  if (!details_ || !details_->annotation || !GetDocument()) return;
  // The source may still be shared after CopyFrom, so changes to this object would reach the other
  // one without a clone.
  details_->annotation = details_->annotation->Clone(GetDocument()->GetClasses());
}

const qvString& qvPDFObject::NeedName() {
  // Only an object on a page and in a document gets a name here. For others the result may be
  // empty.
  if (page_ != no_page && GetName().IsEmpty() && GetDocument()) {
    GetDocument()->MakeUniqueObjectName(*this);
  }
  return GetName();
}

// Parts of tables and forms lie on the page of these.
std::int32_t qvPDFObject::GetNumberedPage() const {
  qvReportDoc* document = GetDocument();
  // Climbs to the outermost document, as that one holds the page numbering. It also stops at a
  // document without a parent.
  while (document && document->GetUsage() != DocumentUsage::Top && document->GetParentDocument())
    document = document->GetParentDocument();
  // Numbering may change page_, so the member is read only after it.
  if (document && document->GetPageNumbering().MayBeStale(page_))
    qvEditSteps(*document).NumberPagesNow();
  return page_;
}

// ---- State ----

void qvPDFObject::NotifyState(Varkel::Folvane::qvRefreshEventReasons reason) {
  if (!flags_.notifies) return;
  qvReportView* const view = GetView();
  if (!view || !view->GetDocument().GetNotifyContainer()) return;
  if (IqvControlContainer* const container = view->GetContainer()) {
    container->NotifyStateChange(reason, this, 0);
  }
}

void qvPDFObject::Invalidate(Varkel::Folvane::qvRefreshEventReasons reason) const {
  qvReportDoc* const document = GetDocument();
  if (!document) return;
  // The area is marked even if there is no view or container to tell.
  document->InvalidateArea(GetCoveredRect(), GetPage());
  qvReportView* const view = document->ResolveView();
  IqvControlContainer* const container = view ? view->GetContainer() : nullptr;
  if (!container) return;
  // An unknown reason doesn't replace one that is still waiting. With automatic refresh the reason
  // is set, reported and cleared again in this order; without it, the reason stays for a later
  // refresh.
  if (reason != qvReportDoc::Reason::qvRefreshReasonUnknown)
    container->SetRefreshEventReason(reason, true);
  if (container->GetAutoRefresh()) {
    container->Fire_Refresh();
    container->SetRefreshEventReason(qvReportDoc::Reason::qvRefreshReasonUnknown, false);
  }
}

void qvPDFObject::EnsureVisible() {
  qvReportDoc* document = GetDocument();
  // Cells lie on the page of their table.
  if (document && document->GetUsage() == DocumentUsage::TableCell)
    document = document->GetParentDocument();
  if (!document) return;
  // An object without a page leaves the current page alone and is only scrolled to. Otherwise the
  // page has to be turned first, so that the view scrolls on the right one.
  const bool turns = page_ != no_page;
  if (turns) document->SetCurrentPage(static_cast<std::size_t>(GetPage()));
  qvReportView* const view = document->ResolveView();
  if (!view) return;
  if (turns)
    document->SetRefreshEventReason(qvReportDoc::Reason::qvRefreshPageScrolledIntoView, true);
  view->ScrollIntoView(qvRounded(GetCoveredRect()));
}

void qvPDFObject::SetSelected(bool selected) {
  if (flags_.selected == selected) return;
  // The calls below reach the host, which might let go of its last reference to the object
  // meanwhile.
  const qvRef<qvPDFObject> alive(this);
  // Set before anyone is told, so a handler sees the new state, and one that selects the object
  // again returns at once.
  flags_.selected = selected;
  qvReportDoc* const document = GetDocument();
  if (document) document->GetSelectionState().SelectionChanged(*this, selected);
  NotifyState(qvReportDoc::Reason::qvRefreshSelectedObjectChange);
  Invalidate(qvReportDoc::Reason::qvRefreshReasonUnknown);
  qvReportView* const view = GetView();
  if (!view) return;
  IqvControlContainer* const container = view->GetContainer();
  // A container without automatic refresh gets no event about the selection. The state itself has
  // changed nevertheless.
  if (container && !container->GetAutoRefresh()) return;
  document->topDocument().GetContainer()->Fire_SelectedObjectChange();
}

void qvPDFObject::SetLocked(bool locked) {
  if (flags_.locked == locked) return;
  // The selection ends when an object is unlocked, too, not only when it is locked.
  SetSelected(false);
  flags_.locked = locked;
}

void qvPDFObject::SetActive(bool active) {
  if (flags_.active == active) return;
  const qvRef<qvPDFObject> alive(this);
  // An edit ends by coming here again, once its text is back.
  if (IqvTextEditor* const editor = GetTextEditor(); editor && editor->GetEditedObject() == this) {
    editor->EndEdit();
    return;
  }
  flags_.active = active;
  OnActiveChanged();
  // The document is asked for anew at each step, because the calls in between may take the object
  // out of it.
  if (GetDocument()) GetDocument()->topDocument().GetSelectionState().ActiveChanged(*this, active);
  if (GetDocument()) GetDocument()->InvalidatePageCache(*this);  // a text may reach far
  NotifyState(qvReportDoc::Reason::qvRefreshObjectActiveStateChange);
  Invalidate(qvReportDoc::Reason::qvRefreshObjectActiveStateChange);

  qvReportDoc* const document = GetDocument();
  const bool is_running =
      document && document->GetReportState() == qvReportDoc::ReportState::qvReportStateRun;
  // Scripts run only while the report is running, and only for objects that take events.
  if (!is_running || !TakesEvents()) return;
  const qvObjectEvent event = active ? qvObjectEvent::Focus : qvObjectEvent::Blur;
  // The host is asked first and can keep the script from running. By then the object has already
  // changed its state, so a refusal doesn't undo that.
  if (document->GetContainer().CanContinuePDFAction(static_cast<int>(event), this)) {
    RunScriptEvent(event);
  }
}
