// The list of pages. Nothing here reads a page that it doesn't have to change.
#include <algorithm>
#include <cmath>
#include <typeinfo>

#include "pdf/document/catalog.h"
#include "pdf/document/metadata/print_sequence.h"
#include "pdf/document/pages/page_list.h"
#include "platform/units.h"
#include "report/content/reading/page_content.h"
#include "report/document/actions/document_actions.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/hand_over.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/navigation/page_bookmarks.h"
#include "report/document/report_doc.h"
#include "report/optimizer/document_optimizer.h"
#include "report/pages/report_page.h"

// Answers 0 while there is no PDF, so index checks against it fail before pdf_ is used.
std::size_t qvReportDoc::GetPageCount() const {
  return pdf_ ? pdf_->GetPageCount() : 0;
}

// Null for an index behind the last page, and for a page that is no qvReportPdfPage, so callers
// have to test the answer.
qvReportPage* qvReportDoc::GetPage(std::size_t index) {
  if (index >= GetPageCount()) return nullptr;
  const PageReading reading(*this, static_cast<std::int32_t>(index));
  auto* const page = dynamic_cast<qvReportPdfPage*>(pdf_->GetPagePtr(index));
  return page ? &page->Report() : nullptr;
}

// Runs for all pages behind one that comes or goes: a dynamic_cast would take most of the time.
qvReportPage* qvReportDoc::PeekPage(std::size_t index) const {
  qvPDFPage* const page = index < GetPageCount() ? pdf_->GetPageList().Peek(index) : nullptr;
  // Compares the exact type, so a class derived from qvReportPdfPage would be answered with null
  // here, though GetPage would accept it. That exact match is what makes the static_cast below
  // right.
  if (!page || typeid(*page) != typeid(qvReportPdfPage)) return nullptr;
  auto& own = static_cast<qvReportPdfPage&>(*page);
  return own.HasReport() ? &own.Report() : nullptr;
}

// Leaves out the pages for which PeekPage has no report, so a place in this list is not the index
// of a page.
std::vector<qvRef<qvReportPage>> qvReportDoc::GetKnownPages() const {
  std::vector<qvRef<qvReportPage>> pages;
  for (std::size_t index = 0; index < GetPageCount(); ++index) {
    if (qvReportPage* const page = PeekPage(index)) pages.emplace_back(page);
  }
  return pages;
}

qvReportPage* qvReportDoc::GetCurrentPage() {
  return GetPage(GetCurrentPageIndex());
}

// An index out of range, or that of the page already shown, changes nothing and fires no event.
void qvReportDoc::SetCurrentPage(std::size_t index, Tell tell) {
  if (index >= GetPageCount() || index == GetCurrentPageIndex()) return;
  // Holds the document until the method returns, even if a handler of the page events lets go of
  // it.
  const qvRef<qvReportDoc> alive(this);
  if (tell == Tell::All) {
    // Objects are left, and Close is fired, while the old page is still the current one. Handlers
    // of Close would otherwise find the new page.
    DisactivateAllObjects();
    GetActions().FirePageEvent(qvPageEvent::Close);
  }
  pdf_->SetCurrentPageIndex(index);
  // The template turns to the same index silently. Only this document refreshes and fires events.
  if (template_document_) template_document_->SetCurrentPage(index, Tell::Nobody);
  if (tell == Tell::Nobody) return;
  RefreshContainerEx(Reason::qvRefreshCurrentPageChanged);
  GetActions().FirePageEvent(qvPageEvent::Open);
}

// Locks are counted at the top document, so those taken through documents within it add up in one
// counter, and several may be held at once.
qvReportDoc::PageLock::PageLock(qvReportDoc& document) : document_(&document.topDocument()) {
  ++document_->page_locks_;
}

qvReportDoc::PageLock::~PageLock() {
  if (document_) --document_->page_locks_;
}

// ---- Adding, deleting, moving ----

std::size_t qvReportDoc::AddPage(std::size_t index) {
  // An index behind the end appends: with 3 pages, 9 becomes 3. The answer is the index that was
  // really used.
  index = std::min(index, GetPageCount());
  const auto page = qvReportPdfPage::MakeNew(Pdf());
  if (const qvPDFPage* const current = pdf_->GetCurrentPage())
    page->GetPageFormat() = current->GetPageFormat();
  // Comes after the format of the current page and overwrites it, so a template page decides where
  // there is one.
  if (const qvReportPage* const below = GetTemplatePage(index))
    page->GetPageFormat() = below->Pdf()->GetPageFormat();
  // The first page of an empty document is not recorded and can't be undone.
  qvUndoManager* const undo = GetPageCount() > 0 ? GetUndoManager() : nullptr;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  qvEditSteps(*this).InsertPage(index, page->Report());
  if (undo) undo->RecordAddPage(page->Report());
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPageAdded);
  return index;
}

HRESULT qvReportDoc::DuplicatePage(std::size_t index) {
  DisactivateAllObjects();  // what is being typed belongs to both
  // GetPage answers null for a bad index, which is refused before anything has changed.
  const qvRef<qvReportPage> original(GetPage(index));
  if (!original) return E_INVALIDARG;
  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Stands before the copying starts and is asked after it, so that it covers all that CopyFrom
  // reads.
  const qvUnreadParts unread(*this);
  const auto copy = qvReportPdfPage::MakeNew(Pdf());
  qvReportPage& page = copy->Report();
  qvEditSteps(*this).InsertPage(index + 1, page);
  // The copy is filled when it already stands in the list, so a failure has to take it out again.
  // RecordAddPage and PagesChanged come later, and hear nothing of a failed copy.
  if (!page.CopyFrom(*original) || unread) {
    qvEditSteps(*this).RemovePage(index + 1);
    return unread ? unread.Refuse() : E_FAIL;
  }
  if (const int level = GetOptimizer().GetLevel(*original); level > 0)
    GetOptimizer().SetLevel(page, level);
  if (undo) undo->RecordAddPage(page);
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPageAdded);
  return S_OK;
}

bool qvReportDoc::DeletePage(std::size_t index, Undoable undoable) {
  // The only page of a document can't be deleted. Both this and a bad index end in the same false.
  const qvRef<qvReportPage> page(GetPageCount() > 1 ? GetPage(index) : nullptr);
  if (!page) return false;
  qvUndoManager* const undo = undoable == Undoable::Yes ? GetUndoManager() : nullptr;
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Together with the reference above, it keeps both sides of the page alive after RemovePage has
  // taken it off the list.
  const qvRef<qvPDFPage> alive(page->Pdf());
  // The list is the document's, and must not leave with the page that brought it.
  if (!alive->Get("PrintSequence").IsEmpty()) qvSetPrintSequence(Pdf(), qvGetPrintSequence(Pdf()));
  qvPageBookmarks bookmarks;
  // Bookmarks and links are dealt with while the page still has its index. Afterwards that index
  // would belong to the page behind it.
  bookmarks.TakeOut(*this, *alive);
  // Opened before the links end, so that their changes and the deletion are recorded within the
  // same step.
  const qvUndoManager::Step with_links(undo);
  qvEndLinksToPage(*this, index, undo);
  if (undo) undo->RecordDeletePage(*page, std::move(bookmarks));
  qvEditSteps(*this).RemovePage(index);
  // The file holds on to its pages.
  if (!undo) page->ForgetObjects();
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPageDeleted);
  return true;
}

bool qvReportDoc::DeletePages(std::size_t first, std::size_t last, Undoable undoable) {
  // Both ends of the range are included. A range of all pages is refused at once, before one of
  // them is gone.
  if (last < first || last >= GetPageCount() || last - first + 1 == GetPageCount()) return false;
  // Goes from the back, so that the indexes still to come stay right: 2 to 4 deletes 4, 3 and 2.
  for (std::size_t index = last + 1; index-- > first;) {
    if (!DeletePage(index, undoable)) return false;
  }
  return true;
}

HRESULT qvReportDoc::MovePages(std::size_t first, std::size_t count, std::size_t destination) {
  const std::size_t all = GetPageCount();
  // Since first is below all by then, all - first can't wrap around, as first + count might.
  if (first >= all || count == 0 || count > all - first || destination > all) return E_INVALIDARG;
  // The destination is where the first moved page stands afterwards. Of 10 pages, 3 can start at 7
  // at most, so 9 becomes 7.
  destination = std::min(destination, all - count);
  if (destination == first) return S_OK;
  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  const qvPDFPage* const current = pdf_->GetCurrentPage();
  for (std::size_t i = 0; i < count; ++i) {
    // Towards the front the first page goes first, towards the back the last one. To move 2 and 3
    // to 5, page 3 goes to 6 and then 2 to 5, so neither shifts the other before its turn.
    const std::size_t offset = destination < first ? i : count - 1 - i;
    pdf_->MovePage(first + offset, destination + offset);
  }
  // The same page stays current, though its index may be another now.
  pdf_->SetCurrentPage(current);
  qvEditSteps(*this).NumberPages(std::min(first, destination));
  // The moved ones change places with those that they jump over.
  qvFollowPages(*this, [=](std::size_t page) {
    // With first 2, count 2 and destination 5, pages 2 and 3 become 5 and 6, while 4, 5 and 6
    // become 2, 3 and 4. With first 5 and destination 2, pages 2, 3 and 4 become 4, 5 and 6.
    if (page >= first && page < first + count) return page - first + destination;
    if (page >= first + count && page < destination + count) return page - count;
    return page >= destination && page < first ? page + count : page;
  });
  if (undo) undo->RecordMovePages(first, count, destination);
  qvEditSteps(*this).PagesChanged(Reason::qvRefreshPagesMoved);
  return S_OK;
}

// ---- Format ----

HRESULT qvReportDoc::SetPageFormat(std::size_t index, const qvPageFormat& format) {
  qvReportPage* const page = GetPage(index);
  if (!page || !qvReportPage::IsPossibleSize(format.Width, format.Length)) return E_INVALIDARG;
  qvUndoManager* const undo = GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  // Recorded before the change, while the page still has its former format.
  if (undo) undo->RecordPageFormat(*page);
  qvEditSteps(*this).ChangePageFormat(*page, format);
  return S_OK;
}

HRESULT qvReportDoc::SetPageRotation(std::size_t index, int degrees) {
  const qvReportPage* const page = GetPage(index);
  if (!page || degrees % 90 != 0) return E_INVALIDARG;
  qvPageFormat format = page->Pdf()->GetPageFormat();
  const int rotation = qvPageFormat::NormalizeRotation(degrees);
  // Puts the new rotation in and compares the old one with it. A page that is already turned that
  // way gets no undo step.
  if (std::exchange(format.Rotation, rotation) == rotation) return S_OK;
  return SetPageFormat(index, format);
}

HRESULT qvReportDoc::RotatePage(std::size_t index, int degrees) {
  const qvReportPage* const page = GetPage(index);
  if (!page) return E_INVALIDARG;
  // The remainder keeps the sum small, whatever was asked for: 450 adds 90. Angles that are no
  // quarter turns are refused by SetPageRotation.
  return SetPageRotation(index, page->Pdf()->GetPageFormat().Rotation + degrees % 360);
}

static qvPoint GetCurrentSize(qvPDFDocument& document) {
  const qvPDFPage* const page = document.GetCurrentPage();
  return (page ? page->GetPageFormat() : document.GetPageFormat()).GetShownSize();
}

// Sets the format of the document as well as the size of the current page. Without a page the
// first is enough for S_OK.
static HRESULT SetCurrentSize(qvReportDoc& document, std::int32_t width, std::int32_t length) {
  if (!qvReportPage::IsPossibleSize(width, length)) return E_INVALIDARG;
  document.Pdf().GetPageFormat().SetMediaBox(0, 0, width / qvTwipsPerPoint,
                                             length / qvTwipsPerPoint);
  qvReportPage* const page = document.GetCurrentPage();
  return page ? page->SetDisplayedSize({width, length}) : S_OK;
}

std::int32_t qvReportDoc::GetPageWidth() {
  return GetCurrentSize(Pdf()).x;
}

std::int32_t qvReportDoc::GetPageLength() {
  return GetCurrentSize(Pdf()).y;
}

// The other side is read back from the current size, so only one of them changes.
HRESULT qvReportDoc::SetPageWidth(std::int32_t width) {
  return SetCurrentSize(*this, width, GetPageLength());
}

HRESULT qvReportDoc::SetPageLength(std::int32_t length) {
  return SetCurrentSize(*this, GetPageWidth(), length);
}
