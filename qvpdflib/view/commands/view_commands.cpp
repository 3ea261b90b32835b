/*
 * Carries out the commands of a view and reports their state. Both entry points first ask
 * FindToolType whether the command picks a drawing tool, which CanDraw then judges; other commands
 * are looked up in a table whose rows join a test, an action and, for switches, a test of whether
 * they are on. An action may rely on its row's test having just passed. A command found in neither
 * place yields nullopt, which the caller can tell from E_FAIL.
 */
#include "view/commands/view_commands.h"

#include <algorithm>

#include "core/text/font_names.h"
#include "report/document/editing/many_objects.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/fields/widgets/widget.h"
#include "report/pages/report_page.h"
#include "report/text/layout/text_parts.h"
#include "view/commands/dialogs.h"
#include "view/commands/object_clipboard.h"
#include "view/commands/selection.h"
#include "view/window/report_view_wnd.h"

namespace view_commands {
namespace {

using View = qvReportViewWnd;
using Mode = qvViewMouse::Mode;
using Status = View::Status;
using enum View::Command;
using enum View::ViewType;
using enum Varkel::Folvane::IqvNavigateOption;

// ---- Tools ----

// A tool's number says the type of its objects.
std::optional<ObjectTypeConstants> FindToolType(View::Command command) {
  // The ranges depend on the order of the enumerators: a value inserted between two of these
  // bounds becomes a tool as well.
  const bool is_tool = (command >= qvCommandToolLine && command <= qvCommandToolFreehand) ||
                       (command >= qvCommandToolTable && command <= qvCommandToolSelection) ||
                       command == qvCommandToolArrow || command == qvCommandToolBarcode;
  if (!is_tool) return std::nullopt;
  // Object types are numbered by their distance from qvCommandToolSelect, so a command five above
  // it stands for type 5.
  return ObjectTypeConstants(static_cast<int>(command) - static_cast<int>(qvCommandToolSelect));
}

bool CanDraw(qvReportDoc& document, ObjectTypeConstants type) {
  if (!document.IsEditing() || document.GetPageCount() == 0 ||
      qvIsPageLocked(document, document.GetCurrentPageIndex())) {
    return false;
  }
  // The sample is put on no page; it exists to answer questions about its type and goes when the
  // function returns.
  const qvRef<qvObject> sample = document.CreateObject(type);
  if (!qvReportPage::CanHold(sample.get())) return false;
  // In design the right to modify is enough for whatever a page can hold. In other states the type
  // must also have annotation flags, and then a field needs the right to modify, another
  // annotation the right to annotate.
  if (document.GetReportState() == qvReportDoc::ReportState::qvReportStateDesign)
    return qvMayModify(document);
  const bool is_widget = dynamic_cast<qvFieldWidget*>(sample.get());
  return static_cast<qvPDFObject&>(*sample).GetAnnotationFlags() != 0 &&
         (is_widget ? qvMayModify(document) : qvMayAnnotate(document));
}

template <Mode mode>
bool Enter(View& view) {
  view.GetMouse().SetMode(mode);
  return true;
}
template <Mode mode>
bool IsIn(View& view) {
  return view.GetMouse().GetMode() == mode;
}

// ---- Fonts of the selected objects ----

qvUndoManager::Objects FindSelectedWithFont(View& view) {
  std::vector<qvPDFObject*> objects = view.GetDocument().GetSelectedObjects();
  // The order of selection survives the filter, so back() is the object selected last among those
  // with a font.
  std::erase_if(objects, [](qvPDFObject* object) { return !object->FindAttribute(u"TextFont"); });
  return objects;
}

qvFontRecord FontOf(qvPDFObject& object) {
  AttributeValue key;
  object.GetAttribute(u"TextFont", key);
  // An empty key means the document's default font; a key that can't be parsed ends as a default
  // record, so callers needn't handle a failure.
  if (key.ToString().IsEmpty()) key = object.GetDocument()->GetDefaultFontKey();
  return qvParseFontKey(key.ToString().ToWide()).value_or(qvFontRecord());
}

bool HasFonts(View& view) {
  return qvMayChangeSelection(view.GetDocument()) && !FindSelectedWithFont(view).empty();
}

template <class Change>
bool ChangeFonts(View& view, Change change) {
  // The change gets the present font of one object at a time, so switching bold leaves differing
  // faces and sizes as they are. The result is true as soon as one object has accepted its new
  // font, even if others failed.
  const qvUndoManager::Objects objects = FindSelectedWithFont(view);
  bool has_changed = false;
  qvChangeFonts(view.GetDocument(), qvReportPage::Objects(objects.begin(), objects.end()),
                qvReportDoc::Undoable::Yes, [&](qvPDFObject& object) {
                  qvFontRecord font = FontOf(object);
                  change(font);
                  const HRESULT result =
                      object.SetAttribute(u"TextFont", qvString::FromWide(qvMakeFontKey(font)));
                  has_changed |= SUCCEEDED(result);
                  return result;
                });
  return has_changed;
}

// The member has at least that value where the style is on.
template <auto Member, int On, int Off>
struct FontStyle {
  // A mixed selection counts as off: with weights 700 and 400 the first toggle sets both to 700,
  // the next sets both to 400. A weight of 900 is on too, and also falls to 400. The test for an
  // empty list is needed because all_of is true for one, and the status is asked for without a
  // selection too.
  static bool IsOn(View& view) {
    const qvUndoManager::Objects objects = FindSelectedWithFont(view);
    return !objects.empty() && std::ranges::all_of(objects, [](qvPDFObject* one) {
      return FontOf(*one).*Member >= On;
    });
  }
  static bool Toggle(View& view) {
    return ChangeFonts(view,
                       [on = !IsOn(view)](qvFontRecord& font) { font.*Member = on ? On : Off; });
  }
};
using Bold = FontStyle<&qvFontRecord::weight, 700, 400>;
using Italic = FontStyle<&qvFontRecord::italic, 1, 0>;
using Underline = FontStyle<&qvFontRecord::underline, 1, 0>;

bool ChooseFont(View& view) {
  // back() needs a list that isn't empty, which HasFonts has ensured. The dialog starts with the
  // font of the object selected last, and what is chosen replaces the whole record in all of them.
  // Without a choice the command fails and nothing changes.
  const auto key = qvFontDialog(view, qvMakeFontKey(FontOf(*FindSelectedWithFont(view).back())));
  const std::optional<qvFontRecord> chosen = key ? qvParseFontKey(*key) : std::nullopt;
  return chosen && ChangeFonts(view, [&](qvFontRecord& font) { font = *chosen; });
}

// ---- The rest ----

bool Always(View&) {
  return true;
}
bool HasPages(View& view) {
  return view.GetDocument().GetPageCount() > 0;
}
bool HasSelection(View& view) {
  return !view.GetDocument().GetSelectedObjects().empty();
}
bool CanCopy(View& view) {
  return HasSelection(view) && qvMayCopy(view.GetDocument());
}
bool CanCut(View& view) {
  return CanCopy(view) && qvMayChangeSelection(view.GetDocument());
}
bool HasPageBefore(View& view) {
  return view.GetDocument().GetCurrentPageIndex() > 0;
}
bool HasPageBehind(View& view) {
  // Indexes start at zero: of three pages the last has index 2, and 2 + 1 < 3 is false. The sum on
  // the left also gives false for an empty document, where 0 + 1 < 0.
  return view.GetDocument().GetCurrentPageIndex() + 1 < view.GetDocument().GetPageCount();
}

bool CanActivate(View& view) {
  qvReportDoc& document = view.GetDocument();
  const qvPDFObject* const object = qvFindChiefOfSelection(document);
  // At most one rather than exactly one, because the chief may be a table cell while no object is
  // selected.
  return object && document.IsEditing() && document.GetSelectedObjectCount() <= 1 &&
         qvMayChange(document, *object) &&
         (object->CanActivate() || object->GetType() == qvObjectTypePicture);
}

template <Varkel::Folvane::IqvNavigateOption option>
bool Navigate(View& view) {
  view.Navigate(option);
  return true;
}

template <View::ViewType type>
bool Show(View& view) {
  view.SetReportView(type);
  return true;
}
template <View::ViewType type>
bool Shows(View& view) {
  return view.GetReportView() == type;
}

template <int Direction>
bool Zoom(View& view) {
  // A step that would pass a limit ends on the limit. The tests in the table disable the command
  // once the limit is reached.
  return SUCCEEDED(view.SetZoomFactor(std::clamp(view.GetZoomFactor() + Direction * View::zoom_step,
                                                 View::least_zoom, View::most_zoom)));
}

bool ShowsGrid(View& view) {
  return view.grid_view != View::GridView::qvGridViewNone;
}
bool ToggleGrid(View& view) {
  // Which kind of grid was shown isn't remembered: switching off and on again ends with both.
  view.grid_view =
      ShowsGrid(view) ? View::GridView::qvGridViewNone : View::GridView::qvGridViewBoth;
  view.InvalidateMarks();
  return true;
}
bool AskGridStep(View& view) {
  // The copy stays callable even if the hook is replaced while it runs. Without a hook or an
  // answer the step remains, yet the command counts as done.
  const auto ask = view.ask_grid_step;
  if (const std::optional<int> step = ask ? ask() : std::nullopt) view.SetGridStep(*step);
  return true;
}

template <View::Command command>
bool ShowProperties(View& view) {
  return qvDoPropertiesCommand(view, command);
}

// Plain function pointers keep the table constexpr, so a lambda in it can't capture; what varies
// between rows is passed as a template argument instead. is_pressed stays null for commands that
// aren't switches.
struct Command {
  View::Command id;
  bool (*is_possible)(View&);
  bool (*run)(View&);
  bool (*is_pressed)(View&) = nullptr;
};

// clang-format off
constexpr Command commands[] = {
    {qvCommandToolSelect, Always, Enter<Mode::Select>, IsIn<Mode::Select>},
    {qvCommandToolPanningMode, [](View& v) { return !v.GetDocument().IsEditing(); }, Enter<Mode::Pan>, IsIn<Mode::Pan>},
    {qvCommandToolZoomGlass, Always, Enter<Mode::ZoomGlass>, IsIn<Mode::ZoomGlass>},

    {qvCommandToolCut, CanCut, qvCutToClipboard},
    {qvCommandToolCopy, CanCopy, qvCopyToClipboard},
    {qvCommandToolPaste, qvCanPaste, [](View& v) { return qvPasteFromClipboard(v, v.GetPointer()); }},
    {qvCommandToolActivate, CanActivate, [](View& v) { return v.ActivateObject(*qvFindChiefOfSelection(v.GetDocument())); }},

    {qvCommandToolBold, HasFonts, Bold::Toggle, Bold::IsOn},
    {qvCommandToolItalic, HasFonts, Italic::Toggle, Italic::IsOn},
    {qvCommandToolUnderline, HasFonts, Underline::Toggle, Underline::IsOn},
    {qvCommandToolFont, HasFonts, ChooseFont},

    {qvCommandToolPageView, Always, Show<qvReportViewPage>, Shows<qvReportViewPage>},
    {qvCommandToolNormalView, Always, Show<qvReportViewPageContinuous>, Shows<qvReportViewPageContinuous>},
    {qvCommandToolViewGrids, Always, ToggleGrid, ShowsGrid},
    {qvCommandToolGridSpacing, Always, AskGridStep},
    {qvCommandToolZoomIn, [](View& v) { return v.GetZoomFactor() < View::most_zoom; }, Zoom<1>},
    {qvCommandToolZoomOut, [](View& v) { return v.GetZoomFactor() > View::least_zoom; }, Zoom<-1>},

    {qvCommandToolPageUp, HasPageBefore, Navigate<PAGE_UP>},
    {qvCommandToolPageDown, HasPageBehind, Navigate<PAGE_DOWN>},
    {qvCommandToolPageHome, HasPageBefore, Navigate<PAGE_HOME>},
    {qvCommandToolPageEnd, HasPageBehind, Navigate<PAGE_END>},

    {qvCommandToolProperties, [](View& v) { return qvFindChiefOfSelection(v.GetDocument()) != nullptr; }, ShowProperties<qvCommandToolProperties>},
    {qvCommandToolPageProperties, HasPages, ShowProperties<qvCommandToolPageProperties>},
    {qvCommandToolDocumentProperties, Always, ShowProperties<qvCommandToolDocumentProperties>},

    {qvCommandToolSearch, HasPages, [](View& v) { return v.GetHooks().ShowFindDialog(false); }},
    {qvCommandToolReplace, [](View& v) { return HasPages(v) && qvMayModify(v.GetDocument()); }, [](View& v) { return v.GetHooks().ShowFindDialog(true); }},
};
// clang-format on

const Command* FindCommand(View::Command id) {
  // The first row with the id wins, so a second row for the same command would have no effect.
  const Command* const command = std::ranges::find(commands, id, &Command::id);
  return command != std::end(commands) ? command : nullptr;
}

Status MakeStatus(bool is_enabled, bool is_pressed) {
  using enum Status;
  // What is disabled isn't reported as pressed, whatever its switch says.
  if (!is_enabled) return qvCommandToolStatusDisabled;
  return is_pressed ? qvCommandToolStatusEnabled | qvCommandToolStatusPressed
                    : qvCommandToolStatusEnabled;
}

}  // namespace
}  // namespace view_commands

std::optional<HRESULT> qvDoViewCommand(qvReportViewWnd& view, qvReportView::Command id) {
  using namespace view_commands;
  if (const std::optional<ObjectTypeConstants> type = FindToolType(id)) {
    if (!CanDraw(view.GetDocument(), *type)) return E_FAIL;
    view.GetMouse().SetActiveTool(*type);
    return S_OK;
  }
  const Command* const command = FindCommand(id);
  if (!command) return std::nullopt;
  // The test runs again here, since a menu may have been drawn before the selection or the page
  // changed. E_FAIL stands both for a command that isn't possible and for an action that returned
  // false.
  return command->is_possible(view) && command->run(view) ? S_OK : E_FAIL;
}

std::optional<qvReportView::Status> qvGetViewCommandStatus(qvReportViewWnd& view,
                                                           qvReportView::Command id) {
  using namespace view_commands;
  if (const std::optional<ObjectTypeConstants> type = FindToolType(id))
    return MakeStatus(CanDraw(view.GetDocument(), *type), view.GetMouse().GetActiveTool() == *type);
  const Command* const command = FindCommand(id);
  if (!command) return std::nullopt;
  // is_pressed is asked even if the command isn't possible, so such a test must cope with an empty
  // selection or document.
  return MakeStatus(command->is_possible(view), command->is_pressed && command->is_pressed(view));
}
