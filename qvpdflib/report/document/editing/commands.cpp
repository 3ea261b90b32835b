// The commands of menus and tool bars that a document can carry out without a view.
#include <algorithm>

#include "pdf/document/encryption/encryption.h"
#include "report/document/editing/paused_edit.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/report_doc.h"
#include "report/document/showing/report_view.h"
#include "report/pages/report_page.h"
#include "report/tables/table_commands.h"
#include "report/tables/table_grid.h"

using Varkel::Folvane::IqvCommandTool;
using Varkel::Folvane::IqvCommandToolStatus;
using enum IqvCommandTool;

namespace {

using Document = qvReportDoc;
using State = qvReportDoc::ReportState;

HRESULT ToResult(bool is_done) {
  return is_done ? S_OK : E_FAIL;
}

// ---- When a command can be given ----

bool Always(Document&) {
  return true;
}
template <std::size_t Least>
bool HasPages(Document& document) {
  return document.GetPageCount() >= Least && qvMayAssemble(document);
}
bool MayChangePage(Document& document) {
  qvReportPage* const page = document.GetCurrentPage();
  return page && qvMayChange(document, *page);
}
template <std::size_t Least>
bool HasSelected(Document& document) {
  return document.GetSelectedObjects().size() >= Least && qvMayChangeSelected(document);
}
bool MayChangeCells(Document& document) {
  const qvTableGrid* const grid = document.FindSelectedCells();
  return grid && qvMayChange(document, *grid->GetSelectedCells().front());
}
bool HasPageBefore(Document& document) {
  return document.GetCurrentPageIndex() > 0;
}
bool HasPageBehind(Document& document) {
  return document.GetCurrentPageIndex() + 1 < document.GetPageCount();
}
bool CanPrint(Document& document) {
  return document.GetPageCount() > 0 && document.Pdf().Permits(PDFPermission::Print);
}
bool CanUndo(Document& document) {
  const qvUndoManager* const undo = document.GetUndoManager();
  return undo && undo->GetUndoLevels() > 0;
}
bool CanRedo(Document& document) {
  const qvUndoManager* const undo = document.GetUndoManager();
  return undo && undo->GetRedoLevels() > 0;
}

// ---- What it does ----

HRESULT TurnToPage(Document& document, std::size_t page) {
  document.SetCurrentPage(page);
  return S_OK;
}

template <State state>
HRESULT Enter(Document& document) {
  return document.SetReportState(state);
}

template <int Alignment>
HRESULT AlignText(Document& document) {
  const VARIANT value = AttributeValue(Alignment).ToVariant(AttributeType::Int32);
  return document.SetAttributeForMultipleSelection(u"HorzAlign", value, Document::Undoable::Yes);
}

// Gives each selected object a rectangle, made of its own and of that of the last selected one.
using Arrangement = qvRectF (*)(const qvRectF& own, const qvRectF& model);
HRESULT Arrange(Document& document, Arrangement arrange) {
  const std::vector<qvPDFObject*> selected = document.GetSelectedObjects();
  qvUndoManager* const undo = document.GetUndoManager();
  const qvUndoManager::RecordedChange as_a_whole(undo);
  if (undo) undo->RecordChange(selected);
  const qvRectF model = selected.back()->GetBoundRect().Normalized();
  for (const auto& object : std::vector<qvRef<qvPDFObject>>(selected.begin(), selected.end())) {
    const qvRectF old = object->GetBoundRect();
    qvRectF now = arrange(old.Normalized(), model);
    // The ends of a line keep their order.
    if (old.left > old.right) std::swap(now.left, now.right);
    if (old.top > old.bottom) std::swap(now.top, now.bottom);
    object->Move(now);
  }
  document.RefreshContainerEx(Document::Reason::qvRefreshObjectMoved);
  return S_OK;
}

struct Command {
  IqvCommandTool id;
  bool (*is_possible)(Document&);
  HRESULT (*run)(Document&) = nullptr;
  Arrangement arrange = nullptr;  // in place of that
};

template <qvCellCommand command>
constexpr Command OnCells(IqvCommandTool id) {
  return {id, [](Document& d) { return MayChangeCells(d) && qvCanDoCellCommand(d, command); },
          [](Document& d) { return qvDoCellCommand(d, command); }};
}

using Rect = const qvRectF&;
// clang-format off
constexpr Command commands[] = {
    {qvCommandToolUndo, CanUndo, [](Document& d) { return ToResult(d.GetUndoManager()->Undo()); }},
    {qvCommandToolRedo, CanRedo, [](Document& d) { return ToResult(d.GetUndoManager()->Redo()); }},
    {qvCommandToolDelete, HasSelected<1>, [](Document& d) { return ToResult(d.DeleteSelectedObjects()); }},
    {qvCommandToolBringForward, HasSelected<1>, [](Document& d) { d.BringSelectionToFront(); return S_OK; }},
    {qvCommandToolBringBackward, HasSelected<1>, [](Document& d) { d.SendSelectionToBack(); return S_OK; }},

    {qvCommandToolInsertPage, qvMayAssemble, [](Document& d) { return TurnToPage(d, d.AddPage(d.GetCurrentPageIndex())); }},
    {qvCommandToolAppendPage, qvMayAssemble, [](Document& d) { return TurnToPage(d, d.AddPage(d.GetPageCount())); }},
    {qvCommandToolDuplicatePage, HasPages<1>, [](Document& d) { return d.DuplicatePage(d.GetCurrentPageIndex()); }},
    {qvCommandToolDeletePage, [](Document& d) { return HasPages<2>(d) && MayChangePage(d); }, [](Document& d) { return ToResult(d.DeletePage(d.GetCurrentPageIndex(), Document::Undoable::Yes)); }},
    {qvCommandToolRotateLeft, MayChangePage, [](Document& d) { return d.RotatePage(d.GetCurrentPageIndex(), -90); }},
    {qvCommandToolRotateRight, MayChangePage, [](Document& d) { return d.RotatePage(d.GetCurrentPageIndex(), 90); }},

    {qvCommandToolPageUp, HasPageBefore, [](Document& d) { return TurnToPage(d, d.GetCurrentPageIndex() - 1); }},
    {qvCommandToolPageDown, HasPageBehind, [](Document& d) { return TurnToPage(d, d.GetCurrentPageIndex() + 1); }},
    {qvCommandToolPageHome, HasPageBefore, [](Document& d) { return TurnToPage(d, 0); }},
    {qvCommandToolPageEnd, HasPageBehind, [](Document& d) { return TurnToPage(d, d.GetPageCount() - 1); }},

    {qvCommandToolPrint, CanPrint, [](Document& d) { return d.Print({}, true); }},

    {qvCommandToolRunDocument, Always, Enter<State::qvReportStateRun>},
    {qvCommandToolDesignMode, qvMayModify, Enter<State::qvReportStateDesign>},
    {qvCommandToolAnnotationMode, qvMayAnnotate, Enter<State::qvReportStateAnnotate>},

    {qvCommandToolConvToTable, [](Document& d) { return qvMayModify(d) && HasSelected<1>(d); }, [](Document& d) { return ToResult(d.ConvertToTable(d.GetCurrentPageIndex(), Document::TableScope::Selection) == S_OK); }},
    OnCells<qvCellCommand::Merge>(qvCommandToolMergeCells),
    OnCells<qvCellCommand::Split>(qvCommandToolSplitCells),
    OnCells<qvCellCommand::InsertColumn>(qvCommandToolInsertColumn),
    OnCells<qvCellCommand::RemoveColumn>(qvCommandToolRemoveColumn),
    OnCells<qvCellCommand::InsertRow>(qvCommandToolInsertRow),
    OnCells<qvCellCommand::RemoveRow>(qvCommandToolRemoveRow),

    {qvCommandToolAlignLeft, HasSelected<1>, AlignText<1>},
    {qvCommandToolAlignCenter, HasSelected<1>, AlignText<2>},
    {qvCommandToolAlignRight, HasSelected<1>, AlignText<3>},
    {qvCommandToolAlignJustify, HasSelected<1>, AlignText<4>},

    {qvCommandToolAlignLeftEdges, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset(m.left - r.left, 0); }},
    {qvCommandToolAlignRightEdges, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset(m.right - r.right, 0); }},
    {qvCommandToolAlignTopEdges, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset(0, m.top - r.top); }},
    {qvCommandToolAlignBottomEdges, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset(0, m.bottom - r.bottom); }},
    {qvCommandToolAlignHorizontalCenters, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset((m.left + m.right - r.left - r.right) / 2, 0); }},
    {qvCommandToolAlignVerticalCenters, HasSelected<2>, nullptr, [](Rect r, Rect m) { return r.Offset(0, (m.top + m.bottom - r.top - r.bottom) / 2); }},
    {qvCommandToolMakeSameWidths, HasSelected<2>, nullptr, [](Rect r, Rect m) { return qvRectF{r.left, r.top, r.left + m.Width(), r.bottom}; }},
    {qvCommandToolMakeSameHeights, HasSelected<2>, nullptr, [](Rect r, Rect m) { return qvRectF{r.left, r.top, r.right, r.top + m.Height()}; }},
};
// clang-format on

const Command* FindCommand(IqvCommandTool id) {
  const Command* const command = std::ranges::find(commands, id, &Command::id);
  return command != std::end(commands) ? command : nullptr;
}

bool IsPressed(IqvCommandTool id, State state) {
  return (id == qvCommandToolRunDocument && state == State::qvReportStateRun) ||
         (id == qvCommandToolDesignMode && state == State::qvReportStateDesign) ||
         (id == qvCommandToolAnnotationMode && state == State::qvReportStateAnnotate);
}

}  // namespace

HRESULT qvReportDoc::DoCommandTool(IqvCommandTool id) {
  const qvRef<qvReportDoc> alive(this);
  // Who takes something back while he types goes on typing.
  std::optional<qvPausedEdit> pause;
  if (id == qvCommandToolUndo || id == qvCommandToolRedo) pause.emplace(topDocument());
  // What a form refuses is taken back by that, and earlier entries stay.
  if (id == qvCommandToolUndo && !pause->IsTaken()) return S_OK;
  if (const std::optional<HRESULT> result = view_ ? view_->DoCommand(id) : std::nullopt)
    return *result;
  const Command* const command = FindCommand(id);
  if (!command) return E_NOTIMPL;
  if (!command->is_possible(*this)) return E_FAIL;
  return command->run ? command->run(*this) : Arrange(*this, command->arrange);
}

IqvCommandToolStatus qvReportDoc::GetCommandStatus(IqvCommandTool id) {
  using enum IqvCommandToolStatus;
  if (const auto status = view_ ? view_->GetCommandStatus(id) : std::nullopt) return *status;
  const Command* const command = FindCommand(id);
  if (!command || !command->is_possible(*this)) return qvCommandToolStatusDisabled;
  const int pressed = IsPressed(id, state_) ? static_cast<int>(qvCommandToolStatusPressed) : 0;
  return static_cast<IqvCommandToolStatus>(static_cast<int>(qvCommandToolStatusEnabled) | pressed);
}
