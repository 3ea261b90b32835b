// How a host makes and finds what is in a document: objects, fonts, bookmarks, links and layers.
#include <algorithm>

#include "dc/text/text_line.h"
#include "fonts/font.h"
#include "managed/document.h"
#include "managed/inside/link.h"
#include "managed/inside/values.h"
#include "report/document/editing/object_parcel.h"
#include "report/document/editing/object_request.h"
#include "report/document/editing/paused_edit.h"
#include "report/document/report_font.h"
#include "report/fields/widgets/widget.h"
#include "report/tables/table_commands.h"
#include "report/tables/table_grid.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// Notes and highlights are annotations from the beginning.
bool PermitsObject(qvReportDoc& document, const qvObjectRequest& request) {
  // The right to modify is enough for every type, so the sample below is made only when that right
  // is missing.
  if (qvPermits(document, qvRight::Modify)) return true;
  // Whether a lesser right is enough depends on the object, so a throwaway one is made just to be
  // asked. For a copy its type comes from the source, because CreateObjectCopy leaves request.type
  // unset.
  const qvRef<qvObject> sample =
      document.CreateObject(request.source ? request.source->GetType() : request.type);
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(sample.get());
  // A null drawn stands both for a sample that could not be made and for one that is no
  // qvPDFObject. Either is refused.
  return drawn && qvPermitsChange(*drawn);
}

// CreateObjectEx and CreateObjectCopy both end here. A missing right and a failed creation look
// the same to the host: an empty IqvObject, no exception and no refresh of the parent.
IqvObject Create(const IqvDocument& handle, const qvObjectRequest& request) {
  return WithDocument(handle, [&](qvReportDoc& document, Session& session) {
    qvRef<qvObject> object;
    if (!PermitsObject(document, request) || FAILED(document.CreateObject(request, object))) {
      return IqvObject();
    }
    session.RefreshParent();
    return Link::Handle(session, object.get());
  });
}

// A plain copy would share fonts and pictures with a document that may be closed first; a parcel
// brings its own.
qvRef<qvObject> BringOver(qvObject& source, qvReportDoc& document, int page_number) {
  qvPDFObject* const drawn = AsPageObject(source);
  // Page numbers count from 1 and GetPage from 0, so page 3 is index 2. Zero or less unpacks onto
  // the current page. Create still receives the original number afterwards and makes the final
  // copy from what is unpacked here.
  qvReportPage* const page = page_number > 0
                                 ? document.GetPage(static_cast<std::size_t>(page_number) - 1)
                                 : document.GetCurrentPage();
  // The right to copy is asked of the document the object comes from, not of the one that receives
  // it. An object without a document has nobody to ask and is refused.
  if (!drawn || !drawn->GetDocument() || !page || !qvPermits(*drawn->GetDocument(), qvRight::Copy))
    return nullptr;
  // The parcel holds exactly one object. Unpacking can give an empty list, so that is tested
  // before the first entry is taken.
  const qvReportPage::Objects brought = qvUnpackObjects(qvPackObjects({&drawn, 1}), *page);
  if (brought.empty()) return nullptr;
  return brought[0];
}

// A field that stands at several places lies on no page itself.
qvRef<qvObject> GetFirstPlace(qvObject& source) {
  auto* const field = dynamic_cast<qvFieldEx*>(&source);
  // Anything but a field with widgets stands for itself. Otherwise the first widget is taken, so
  // that the later questions about page and picture have an object to work on.
  if (!field || !field->HasFieldWidgets()) return qvRef<qvObject>(&source);
  return field->GetWidgets()[0];
}

// An annotation whose picture has to turn to look the same on that page.
bool TurnsItsPicture(const qvObject& source, qvReportDoc& document, int page_number) {
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&source);
  const auto* const widget = dynamic_cast<const qvFieldWidget*>(&source);
  // These cases never need a turn, and they must be sorted out first: the code below uses the
  // source's page as an index and would read the two special page numbers as the current page or a
  // real one.
  if (!drawn || !drawn->GetSourceAnnotation() || drawn->GetPage() == qvPDFObject::no_page ||
      (widget && !widget->HasOthersPictures()) || page_number == IqvDocument::on_no_page ||
      page_number == IqvDocument::on_template)
    return false;
  // A page that cannot be found counts as not rotated.
  const auto turn_of = [&](std::size_t page) {
    const qvPDFPage* const found = document.Pdf().GetPagePtr(page);
    return found ? found->GetPageFormat().Rotation : 0;
  };
  const std::size_t target =
      page_number > 0 ? static_cast<std::size_t>(page_number) - 1 : document.GetCurrentPageIndex();
  // Only a difference counts. From a page rotated by 90 to one with 0 the answer is true, and the
  // copy goes by parcel; from 90 to 90 it is false, and the object itself serves as the source.
  return turn_of(static_cast<std::size_t>(drawn->GetPage())) != turn_of(target);
}

}  // namespace

// ---- Making and finding ----------------------------------------------------------------

IqvObject IqvDocument::CreateObjectEx(IqvObjectType type, std::string_view name, int sub_type,
                                      int page_number) {
  return Create(*this, {type, qvString::FromUTF8(name), sub_type, page_number});
}

IqvObject IqvDocument::CreateObjectCopy(const IqvObject& source, std::string_view name,
                                        int page_number) {
  if (!source.IsAlive()) return {};
  // The counted reference keeps the source alive after this block ends, since the request for
  // Create is given only original.get().
  const qvRef<qvObject> original = WithDocument(*this, [&](qvReportDoc& document) {
    const qvRef<qvObject> object = GetFirstPlace(NeedObject(source));
    const bool is_own = source.GetDocument() == this;
    // An object of another document goes by parcel in every case, one of this document only when
    // its picture has to turn.
    const bool needs_parcel = !is_own || TurnsItsPicture(*object, document, page_number);
    const qvRef<qvObject> brought =
        needs_parcel ? BringOver(*object, document, page_number) : nullptr;
    // If the parcel fails, an object of this document still serves as its own source. A foreign
    // one stays null, and the host gets an empty handle instead of a copy that shares with the
    // other document.
    return brought || !is_own ? brought : object;
  });
  if (!original) return {};
  return Create(
      *this,
      {.name = qvString::FromUTF8(name), .page_number = page_number, .source = original.get()});
}

IqvObject IqvDocument::ObjectByName(std::string_view name) const {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    qvObject* const found = document.FindObject(qvString::FromUTF8(name));
    // An unknown name is answered through Link::Missing, which is told the kind and the name,
    // while ObjectByXY gives a plain empty handle for a miss.
    return found ? Link::Handle(session, found) : Link::Missing("object", name);
  });
}

IqvObject IqvDocument::ObjectByXY(int page_index, int x, int y) const {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    // This index counts from 0, unlike the page numbers that the making methods take.
    const auto page = static_cast<std::size_t>(page_index);
    // The answer is a position in the page's object list, not an object, so no_object has to be
    // ruled out before it is used as an index.
    const std::size_t place = document.GetObjectXY(page, {x, y});
    if (place == qvReportDoc::no_object) return IqvObject();
    return Link::Handle(session, document.GetPage(page)->GetObjects()[place].get());
  });
}

std::vector<IqvObject> IqvDocument::GetObjectsInRectangle(int left, int top, int right, int bottom,
                                                          IqvGetRectObjectsConstants flags) const {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    return Link::Handles(session, document.GetObjectsInRect({left, top, right, bottom}, flags,
                                                            document.GetCurrentPageIndex()));
  });
}

void IqvDocument::LockAllObjects(bool lock) {
  WithDocument(*this, [&](qvReportDoc& document) { document.LockAllObjects(lock); });
}

// ---- The selection ---------------------------------------------------------------------

void IqvDocument::SelectAllObjects(bool select) {
  WithDocument(*this, [&](qvReportDoc& document) {
    // Holding a reference keeps the active document alive through both calls and makes sure that
    // both reach the same one.
    const qvRef<qvReportDoc> active(&document.GetActiveDocument());
    // Cells are deselected whatever select says, so selecting all objects does not leave selected
    // cells beside them.
    active->SelectAllCells(false);
    active->SelectAllObjects(select);
  });
}

int IqvDocument::GetSelectedObjectCount() const {
  return WithDocument(*this,
                      [](qvReportDoc& document) { return document.GetSelectedObjectCount(); });
}

IqvObject IqvDocument::GetLastSelectedObject() const {
  return WithDocument(*this, [](qvReportDoc& document, Session& session) {
    const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
    // Calling back on an empty vector is undefined, so an empty selection is passed on as null.
    return Link::Handle(session, selected.empty() ? nullptr : selected.back());
  });
}

bool IqvDocument::SetAttributeForMultipleSelection(std::string_view name, const IqvValue& value,
                                                   bool can_undo) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    const std::u16string attribute = ToWide(name);
    const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
    // Cells are looked at only when no object is selected; with both selected, the objects take
    // the attribute. The null test must stay first, because the next term dereferences cells. The
    // first selected cell answers for the page lock.
    if (selected.empty()) {
      const qvTableGrid* const cells = document.FindSelectedCells();
      return cells && !qvIsOnLockedPage(document, *cells->GetSelectedCells().front()) &&
             qvPermits(document, qvRight::Modify) &&
             SUCCEEDED(qvSetAttributeOfSelectedCells(document, attribute, ToVariant(value),
                                                     UndoableIf(can_undo)));
    }
    const auto may_change = [&](const qvPDFObject* object) {
      return qvPermitsChange(*object) && !qvIsOnLockedPage(document, *object);
    };
    // Every object is asked before anything is changed. With three selected and one of them on a
    // locked page, all_of gives false, && stops there, and none of the three gets the attribute.
    return std::ranges::all_of(selected, may_change) &&
           SUCCEEDED(document.SetAttributeForMultipleSelection(attribute, ToVariant(value),
                                                               UndoableIf(can_undo)));
  });
}

bool IqvDocument::ActivateObject(std::string_view name) {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    // This comes before the search, so even a name that is not found ends the earlier activation.
    // An empty name asks for just that and counts as success.
    document.DisactivateAllObjects();
    if (name.empty()) return true;
    // The reference holds the object while the session activates it. False covers an unknown name,
    // an object that is not a page object and an activation that did not succeed.
    const qvRef<qvObject> object(document.FindObject(qvString::FromUTF8(name)));
    qvPDFObject* const drawn = object ? AsPageObject(*object) : nullptr;
    return drawn && session.ActivateObject(*drawn);
  });
}

void IqvDocument::TakeTypedText() {
  // Making pause and destroying it at once is the whole work of this method, so the variable is
  // needed although nothing reads it.
  WithDocument(*this, [](qvReportDoc& document) { const qvPausedEdit pause(document); });
}

// ---- Fonts -----------------------------------------------------------------------------

IqvObject IqvDocument::GetFontByName(std::string_view name) const {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    return Link::Handle(session, document.GetFontByName(qvString::FromUTF8(name)).get());
  });
}

IqvDocument::FontHeights IqvDocument::GetFontAttributes(std::string_view font) const {
  return WithDocument(*this, [&](qvReportDoc& document) {
    const qvRef<qvPDFFont> found = document.FindFont(qvString::FromUTF8(font));
    if (!found) throw IqvException("Failed to get the specified font id");
    // The descent comes first, then the ascent. The casts cut a fraction toward zero: 11.9 would
    // become 11, and -3.7 would become -3.
    return FontHeights{static_cast<int>(qvLineDescent(*found)),
                       static_cast<int>(qvLineAscent(*found))};
  });
}

// ---- Bookmarks and links ---------------------------------------------------------------

IqvBookmark IqvDocument::RootBookmark() const {
  // The result is dropped; the call is here only for its check of this handle.
  NeedObject(*this);
  IqvBookmark root;
  // Only the document is filled in, and the rest of the root keeps its default state.
  root.document_ = *this;
  return root;
}

bool IqvDocument::ReachBookmark(std::string_view title) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    qvPDFBookmark* const bookmark = document.FindBookmark(qvString::FromUTF8(title));
    // False means either that no bookmark has this title or that going to it failed.
    return bookmark && SUCCEEDED(document.ReachBookmark(*bookmark));
  });
}

void IqvDocument::DeleteAllBookmarks() {
  WithDocumentAtRest(*this, [](qvReportDoc& document, Session& session) {
    // The right has to be settled before anything is cleared. The bookmarks are then cleared on
    // the object behind Pdf(), and the report document is marked as modified and the parent
    // refreshed here, after the change.
    NeedRight(document, qvRight::Assemble);
    document.Pdf().ClearBookmarks();
    document.SetModified(true);
    session.RefreshParent(qvRefreshEventReasons::qvRefreshBookmarkChange);
  });
}

bool IqvDocument::AutoBookmarks(int levels, std::string_view fonts, int first_page) {
  // Bookmarks ask for the right to assemble, here as in DeleteAllBookmarks, whereas the hyperlink
  // methods ask for the right to annotate.
  return WithRight(*this, qvRight::Assemble, [&](qvReportDoc& document) {
    return SUCCEEDED(document.AutoBookmarks(levels, qvString::FromUTF8(fonts), first_page));
  });
}

bool IqvDocument::AutoHyperlinks(std::string_view prefixes) {
  return AutoHyperlinksEx(prefixes, false);
}

bool IqvDocument::AutoHyperlinksEx(std::string_view prefixes, bool clear_existing) {
  return WithRight(*this, qvRight::Annotate, [&](qvReportDoc& document) {
    return SUCCEEDED(document.AutoHyperlinks(qvString::FromUTF8(prefixes), clear_existing));
  });
}

bool IqvDocument::DeleteAllHyperlinks() {
  return WithRight(*this, qvRight::Annotate, [](qvReportDoc& document) {
    document.DeleteAllHyperlinks();
    // True says that the deletion was run, not that there were any links to delete.
    return true;
  });
}

// ---- Layers ----------------------------------------------------------------------------

std::string IqvDocument::AddLayer(std::string_view name) {
  return WithRight(*this, qvRight::Modify, [&](qvReportDoc& document) {
    // The host gets the text that AddLayer returns, turned back into UTF-8, and not its own
    // argument.
    return document.AddLayer(qvString::FromUTF8(name)).ToUTF8();
  });
}

int IqvDocument::AddLayerConfiguration(std::string_view name) {
  return WithDocument(*this, [&](qvReportDoc& document) {
    NeedRight(document, qvRight::Modify);
    return static_cast<int>(document.AddLayerConfiguration(qvString::FromUTF8(name)));
  });
}

void IqvDocument::DeleteAllLayers() {
  WithDocument(*this, [](qvReportDoc& document) {
    // This must stay ahead of ClearLayers. The method returns nothing, so a refusal cannot be
    // reported as a value.
    NeedRight(document, qvRight::Modify);
    document.ClearLayers();
  });
}

}  // namespace Varkel::Folvane
