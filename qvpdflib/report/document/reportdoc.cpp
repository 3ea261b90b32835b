/*
 * Keeps the pages of the editable document with the objects on them, and counts names in use,
 * selected objects and changes. GetPageCount, GetPage and GetPageHeight do without a PDF part,
 * while Pdf() makes it on first use. AddObject and DeleteObject both report to ObjectChanged,
 * which counts the change here and in each document around this one. ResolveView and topDocument
 * follow that same chain of parents, for the view and for the undo recorder.
 */
#include "report/document/reportdoc.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearancefonts.h"
#include "report/document/layers.h"
#include "report/document/reportview.h"
#include "report/model/factory.h"
#include "report/pages/pagecontent.h"
#include "report/pages/reportpage.h"

qvReportDoc::qvReportDoc(const qvPDFClassTable& classes)
    : qvPDFObject(qvObjectTypeDocument),
      classes_(classes),
      own_link_(qvMakeRef<qvDocumentLink>(this)) {}

qvReportDoc::qvReportDoc(qvReportDoc& parent, DocumentUsage usage)
    : qvPDFObject(qvObjectTypeDocument, &parent),
      classes_(parent.classes_),
      own_link_(qvMakeRef<qvDocumentLink>(this)),
      usage_(usage) {}

qvReportDoc::~qvReportDoc() {
  // Objects that outlive the document find none from here on.
  own_link_->document = nullptr;
  // Emptied here, while the other members still exist: left to itself, the manager would be
  // destroyed after names_ and primary_, which are declared behind it.
  shared_objects_.RemoveAll();
}

qvReportPdfDocument& qvReportDoc::Pdf() const {
  if (!pdf_) {
    pdf_ = std::make_unique<qvReportPdfDocument>(classes_, const_cast<qvReportDoc&>(*this));
  }
  return *pdf_;
}

qvRef<qvPDFPage> qvReportPdfDocument::CreatePage() {
  return qvMakeRef<qvReportPdfPage>(*this);
}

qvPDFDocument* qvReportDoc::GetPdfDocument() const {
  return &Pdf();
}

int qvReportDoc::GetPageHeight() const {
  return pdf_ ? pdf_->GetCurrentPageHeight() : 0;
}

qvMatrix qvReportDoc::GetPageMatrix(std::int32_t page) const {
  const std::size_t index =
      page == no_page ? Pdf().GetCurrentPageIndex() : static_cast<std::size_t>(page);
  const qvPDFPage* const pdf_page = Pdf().GetPagePtr(index);
  // Without a page only the scale of 20 twips to a point and the turned y axis remain: the point
  // (10, 5) becomes (200, -100).
  if (!pdf_page) return {20, 0, 0, -20, 0, 0};
  return qvPageToTwips(*pdf_page);
}

// ---- The documents around it ----

qvReportDoc& qvReportDoc::topDocument() {
  qvReportDoc* top = this;
  while (qvReportDoc* const parent = top->GetParentDocument())
    top = parent;
  return *top;
}

qvReportView* qvReportDoc::ResolveView() const {
  const qvReportDoc* document = this;
  while (document && !document->view_)
    document = document->GetParentDocument();
  return document ? document->view_ : nullptr;
}

// ---- Pages and objects ----

std::size_t qvReportDoc::GetPageCount() const {
  return pdf_ ? pdf_->GetPageCount() : 0;
}

qvReportPage* qvReportDoc::GetPage(std::size_t index) {
  if (index >= GetPageCount()) return nullptr;
  auto* const page = dynamic_cast<qvReportPdfPage*>(pdf_->GetPagePtr(index));
  return page ? &page->Report() : nullptr;
}

qvReportPage* qvReportDoc::GetCurrentPage() {
  return pdf_ ? GetPage(pdf_->GetCurrentPageIndex()) : nullptr;
}

void qvReportDoc::AddObject(qvRef<qvPDFObject> object, std::size_t page) {
  qvReportPage* const to = GetPage(page);
  if (!to || !object) return;
  object->SetPage(static_cast<std::int32_t>(page));
  to->AddObject(object);
  if (object->GetName().IsEmpty()) MakeUniqueObjectName(*object);
  ObjectChanged(*object);
}

qvRef<qvPDFObject> qvReportDoc::DeleteObject(const qvPDFObject& object) {
  const std::int32_t page = object.GetPage();
  qvReportPage* const from = page == no_page ? nullptr : GetPage(static_cast<std::size_t>(page));
  qvRef<qvPDFObject> deleted = from ? from->RemoveObject(object) : nullptr;
  if (!deleted) return nullptr;
  deleted->SetSelected(false);
  ObjectChanged(*deleted);
  InvalidateArea(deleted->GetBoundRect(), page);
  // Cleared last, so that ObjectChanged still finds the page on which the object lay.
  deleted->SetPage(no_page);
  return deleted;
}

qvRef<qvObject> qvReportDoc::CreateObject(ObjectTypeConstants type, qvObject* like) {
  qvRef<qvObject> object = qvCreateByType(type, this);
  if (object && like && !object->CopyFrom(*like)) return nullptr;
  return object;
}

// ---- Names ----

void qvReportDoc::NameChanged(const qvString& before, const qvString& now) {
  if (!before.IsEmpty()) {
    const auto old = names_.find(before.ToWide());
    // The entry goes with the last object of that name, which makes the name free for
    // MakeUniqueObjectName.
    if (old != names_.end() && --old->second == 0) names_.erase(old);
  }
  if (!now.IsEmpty()) ++names_[now.ToWide()];
}

void qvReportDoc::MakeUniqueObjectName(qvObject& object) {
  const std::u16string given = object.GetName().ToWide();
  if (!given.empty() && names_[given] <= 1) return;  // only its own
  const std::u16string_view prefix =
      given.empty() ? qvTypeNamePrefix(object.GetType()) : std::u16string_view(given);
  // The search goes on where the last one ended; numbers that became free since stay so.
  int first = 0;
  // The keys of next_number_ are views that own no text, so only type prefixes get in; a view of
  // the local given would dangle after the return. A given name counts from 1 each time: a second
  // "Total" becomes "Total1", or "Total2" where that is taken.
  int& number = given.empty() ? next_number_[prefix] : first;
  std::u16string name;
  do {
    const std::string digits = std::to_string(++number);
    name.assign(prefix).append(digits.begin(), digits.end());
  } while (names_.contains(name));
  object.SetName(qvString::FromWide(name));
}

// ---- State ----

void qvReportDoc::RecordUndo(qvPDFObject& object) {
  qvReportDoc& top = topDocument();
  if (top.undo_) top.undo_->RecordObject(object);
}

void qvReportDoc::ObjectChanged(qvObject&) {
  ++changes_;
  SetModified(true);
  // What lies in a form or a pattern changes the page on which that stands.
  if (qvReportDoc* const parent = GetParentDocument()) parent->ObjectChanged(*this);
}

void qvReportDoc::InvalidateArea(const qvRectF& area, std::int32_t page) const {
  qvReportView* const view = ResolveView();
  if (!view) return;
  // Asked for after the test for a view, as Pdf() would otherwise make the PDF part for nothing.
  const auto current = static_cast<std::int32_t>(Pdf().GetCurrentPageIndex());
  if (page != no_page && page != current) return;
  constexpr float margin = 70;  // for handles and frames
  const qvRectF all = area.Normalized().Inflated(margin, margin);
  // Rounds outward, so that no edge is cut off: sides at 99.5 and 200.25 become 29.5 and 270.25
  // with the margin, and 29 and 271 here.
  view->InvalidatePageRect({static_cast<std::int32_t>(std::floor(all.left)),
                            static_cast<std::int32_t>(std::floor(all.top)),
                            static_cast<std::int32_t>(std::ceil(all.right)),
                            static_cast<std::int32_t>(std::ceil(all.bottom))},
                           current);
}

// Expects one call for each real change, as the count follows every call. The object selected last
// is the primary one; when it is deselected, none takes its place, even if others stay selected.
void qvReportDoc::SelectionChanged(qvPDFObject& object, bool selected) {
  selected_count_ += selected ? 1 : -1;
  if (selected) {
    primary_ = &object;
  } else if (primary_ == &object) {
    primary_ = nullptr;
  }
}
