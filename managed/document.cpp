// The life of a document, its state, and what a host that shows it to a user asks of it. Files,
// pages and objects stand in files.cpp, pages.cpp and objects.cpp.
#include "managed/document.h"

#include "managed/inside/link.h"
#include "managed/inside/panel_core.h"
#include "managed/inside/window_link.h"
#include "managed/report_view.h"
#include "pdf/document/encryption/encryption.h"
#include "report/document/files/rights.h"
#include "view/window/report_view_wnd.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

int GetSetting(const IqvDocument& handle, const qvSettingKey& key) {
  return WithDocument(handle,
                      [&](qvReportDoc& document) { return document.GetSetting(key).ToInteger(); });
}

void SetSetting(const IqvDocument& handle, const qvSettingKey& key, int value) {
  WithDocument(handle, [&](qvReportDoc&, Session& session) { session.StoreSetting(key, value); });
}

// The cast holds because the constructor makes a document's own handle from its session's
// qvReportDoc. The reference points into that document, so use it at once and don't keep it.
qvReportDoc::Template& TemplateOf(const IqvDocument& handle) {
  return static_cast<qvReportDoc&>(NeedObject(handle)).GetTemplate();
}

}  // namespace

// ---- Life ------------------------------------------------------------------------------

IqvDocument::IqvDocument() : session_(std::make_shared<Session>()) {
  // The session keeps a bare pointer to this object. The destructor and the move assignment have
  // to keep it right.
  session_->SetOwner(this);
  // The base class becomes a handle on the document itself, which is why members such as Attribute
  // work on an IqvDocument.
  IqvObject::operator=(Link::Handle(*session_, &session_->Document()));
}

// The other constructor has finished before Join runs, so the session is there to be joined.
// Should Join throw, the destructor still runs and takes the owner out of the session.
IqvDocument::IqvDocument(IqvPanel& panel) : IqvDocument() {
  PanelCore::Of(panel)->Join(*session_);
}

IqvDocument::~IqvDocument() {
  // The session is shared and may outlive this object, so it must not go on pointing here. After a
  // move there is no session left to tell.
  if (session_) session_->SetOwner(nullptr);
}

// Starts with no session and an empty handle, and leaves the rest to the assignment.
IqvDocument::IqvDocument(IqvDocument&& other) noexcept {
  *this = std::move(other);
}

IqvDocument& IqvDocument::operator=(IqvDocument&& other) noexcept {
  // Without this test, a move to itself would take the owner from its own session and then empty
  // it.
  if (&other == this) return *this;
  // The session that is replaced has to lose its owner while session_ still leads to it.
  if (session_) session_->SetOwner(nullptr);
  session_ = std::move(other.session_);
  // Moves only the part that belongs to IqvObject; session_ was taken from the other one just
  // before.
  IqvObject::operator=(std::move(other));
  // The document has a new address now, and the session must know that one.
  if (session_) session_->SetOwner(this);
  return *this;
}

IqvEvents& IqvDocument::Events() {
  // Has to come first: after a move session_ is null, and the next line would dereference it.
  NeedObject(*this);
  return session_->Container().Events();
}

// ---- About the document ----------------------------------------------------------------

std::string IqvDocument::Title() const {
  return Attribute("Title").Value().ToString();
}

std::string IqvDocument::Version() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.Pdf().GetVersion(); });
}

bool IqvDocument::Protected() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.Pdf().IsEncrypted(); });
}

bool IqvDocument::CanModify() const {
  return WithDocument(
      *this, [](qvReportDoc& document) { return document.Pdf().Permits(PDFPermission::Modify); });
}

bool IqvDocument::CanFillForms() const {
  return WithDocument(
      *this, [](qvReportDoc& document) { return qvPermits(document, qvRight::FillForms); });
}

std::uint32_t IqvDocument::WarningLevel() const {
  return WithDocument(*this,
                      [](qvReportDoc& document) { return document.Pdf().GetWarningLevel(); });
}

// Reads the level before it clears it, so each call answers what has come up since the one before:
// 0x800 at first, then 0 if nothing new was found.
std::uint32_t IqvDocument::GetWarningLevel() {
  const std::uint32_t level = WarningLevel();
  WithDocument(*this, [](qvReportDoc& document) { document.Pdf().SetWarningLevel(0); });
  return level;
}

// ---- Undo ------------------------------------------------------------------------------

namespace {

// What is being typed is the last step, as it is for the commands.
bool EndEdit(qvReportDoc& document) {
  // Without a view nobody can be typing, which counts as a success.
  qvReportView* const view = document.ResolveView();
  return !view || view->EndEdit();
}

}  // namespace

bool IqvDocument::Undo() {
  return WithDocumentAtRest(*this, [](qvReportDoc& document, Session& session) {
    // When EndEdit answers false, the call is over and answers true. The undo manager isn't asked
    // then, so no older step is taken back in the same call.
    return !EndEdit(document) || session.UndoManager().Undo();
  });
}

bool IqvDocument::Redo() {
  return WithDocumentAtRest(*this, [](qvReportDoc& document, Session& session) {
    // Unlike in Undo, the answer doesn't matter here: the redo is tried either way.
    EndEdit(document);
    return session.UndoManager().Redo();
  });
}

int IqvDocument::UndoLevels() const {
  return WithDocument(*this, [](qvReportDoc&, Session& session) {
    return static_cast<int>(session.UndoManager().GetUndoLevels());
  });
}

int IqvDocument::RedoLevels() const {
  return WithDocument(*this, [](qvReportDoc&, Session& session) {
    return static_cast<int>(session.UndoManager().GetRedoLevels());
  });
}

// ---- The template ----------------------------------------------------------------------

bool IqvDocument::TemplateMode() const {
  return TemplateOf(*this).mode;
}

void IqvDocument::SetTemplateMode(bool mode) {
  // This flag and the three below are set straight in the template's data. None of these setters
  // asks for a refresh or marks the document as modified.
  TemplateOf(*this).mode = mode;
}

bool IqvDocument::TemplateVisible() const {
  return TemplateOf(*this).visible;
}

void IqvDocument::SetTemplateVisible(bool visible) {
  TemplateOf(*this).visible = visible;
}

bool IqvDocument::TemplatePrint() const {
  return TemplateOf(*this).prints;
}

void IqvDocument::SetTemplatePrint(bool print) {
  TemplateOf(*this).prints = print;
}

bool IqvDocument::TemplateRepeat() const {
  return TemplateOf(*this).repeats;
}

void IqvDocument::SetTemplateRepeat(bool repeat) {
  TemplateOf(*this).repeats = repeat;
}

// ---- States and commands ---------------------------------------------------------------

IqvReportState IqvDocument::ReportState() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    // Loading hides the state that was chosen, and that one is answered again as soon as loading
    // ends.
    return document.IsLoading() ? IqvReportState::qvReportStateLoading : document.GetChosenState();
  });
}

bool IqvDocument::SetReportState(IqvReportState state) {
  return WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    // Comes before the change, so a forbidden state throws and leaves the old one in place. A
    // state that the document itself turns down gives false instead, and no refresh.
    session.CheckState(state);
    if (FAILED(document.SetReportState(state))) return false;
    session.RefreshParent();
    return true;
  });
}

bool IqvDocument::DoCommandTool(IqvCommandTool command) {
  return WithDocumentAtRest(
      *this, [&](qvReportDoc&, Session& session) { return session.DoCommandTool(command); });
}

IqvReportView* IqvDocument::GetView() const {
  return WithDocument(*this, [](qvReportDoc&, Session& session) { return session.view; });
}

void IqvDocument::SetView(IqvReportView* view) {
  WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    // Tested before anything is touched, so that after the exception the earlier view is still in
    // use.
    if (view && view->GetDocument() != this)
      throw ArgumentException("IqvDocument::SetView: the view belongs to another document.");
    // Done while the earlier view is still set, since the objects are active in that one.
    document.DisactivateAllObjects();
    session.view = view;
    // The session keeps the host's view and the document the window behind it. Both have to change
    // together, or GetView and the commands would speak of different views.
    document.SetView(view ? view->link_->Find<qvReportViewWnd>() : nullptr);
    // A view that comes to a document already open has missed its opening, so it is refreshed as
    // if the document had just been opened. With null, there may be no view left to refresh.
    if (qvReportView* const shown = document.ResolveView())
      shown->Refresh(qvRefreshEventReasons::qvRefreshDocumentOpened);
  });
}

IqvObjectType IqvDocument::ActiveTool() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    // The cast relies on SetView, which gives the document a qvReportViewWnd and no other kind of
    // view. Without a view the tool is unknown.
    auto* const view = static_cast<qvReportViewWnd*>(document.ResolveView());
    return view ? view->GetMouse().GetActiveTool() : qvObjectTypeUnknown;
  });
}

IqvCommandToolStatus IqvDocument::UpdateCommandTool(IqvCommandTool command) const {
  return WithDocument(*this,
                      [&](qvReportDoc& document) { return document.GetCommandStatus(command); });
}

IqvActionCategoriesConstants IqvDocument::AllowedActionCategories() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetAllowedActions(); });
}

void IqvDocument::SetAllowedActionCategories(IqvActionCategoriesConstants categories) {
  WithDocument(*this, [&](qvReportDoc& document, Session& session) {
    // A value that the document turns down is dropped without an exception, and the view isn't
    // refreshed.
    if (SUCCEEDED(document.SetAttribute(qvSettingKey(u"AllowedActionCategories"), categories)))
      session.RefreshParent();
  });
}

// ---- How it is shown -------------------------------------------------------------------

bool IqvDocument::AutoRefresh() const {
  return WithDocument(
      *this, [](qvReportDoc&, Session& session) { return session.Container().GetAutoRefresh(); });
}

void IqvDocument::SetAutoRefresh(bool refresh) {
  WithDocument(
      *this, [&](qvReportDoc&, Session& session) { session.Container().SetAutoRefresh(refresh); });
}

qvRefreshEventReasons IqvDocument::RefreshEventReason() const {
  return WithDocument(*this,
                      [](qvReportDoc& document) { return document.GetRefreshEventReason(); });
}

void IqvDocument::SetRefreshEventReason(qvRefreshEventReasons reason, bool add) {
  WithDocument(*this, [&](qvReportDoc& document) { document.SetRefreshEventReason(reason, add); });
}

int IqvDocument::ZoomFactor() const {
  return GetSetting(*this, u"ZoomFactor");
}

void IqvDocument::SetZoomFactor(int zoom) {
  WithDocument(*this, [&](qvReportDoc&, Session& session) {
    // The session tests the range and answers false for a zoom outside it, such as 5; only here
    // does that become an exception.
    if (!session.SetZoomFactor(zoom))
      throw ArgumentException("IqvDocument.ZoomFactor: value is invalid");
  });
}

IqvScaleType IqvDocument::ScaleToWindow() const {
  return static_cast<IqvScaleType>(GetSetting(*this, u"ScaleToWindow"));
}

void IqvDocument::SetScaleToWindow(IqvScaleType scale) {
  SetSetting(*this, u"ScaleToWindow", static_cast<int>(scale));
  // The new scale has to be stored before this, or the view would be drawn with the old one.
  // SetMinimumGap makes no such call.
  Refresh();
}

int IqvDocument::MinimumGap() const {
  return GetSetting(*this, u"MinimumGap");
}

void IqvDocument::SetMinimumGap(int gap) {
  SetSetting(*this, u"MinimumGap", gap);
}

// The setting is a number: SetLinearized stores 0 or 1, and anything but 0 reads as true.
bool IqvDocument::Linearized() const {
  return GetSetting(*this, u"Linearized") != 0;
}

void IqvDocument::SetLinearized(bool linearized) {
  SetSetting(*this, u"Linearized", linearized);
}

void IqvDocument::ShowFieldsOnVirtualPage(bool) {}

void IqvDocument::HideAdvancedProperties() {
  // A static member of the class, so it isn't tied to this document. It needs no valid handle
  // either, and works on a document that was moved from.
  qvReportDoc::HideAdvancedProperties();
}

}  // namespace Varkel::Folvane
