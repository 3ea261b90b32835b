/*
 * Turns a press or a finished click on a page into what the object under it does.
 * qvActivateAtPoint takes the press: it clears the selection, then follows a link or opens an
 * editor for a reader, and selects or activates the object for who edits the report. qvClickObject
 * takes the completed click, works a button or choice widget that is active by then and runs its
 * MouseUp action. Host handlers, dialogs and menus run in between and can take the object out of
 * the document, so references are held and IsInDocument is asked again after them.
 */
#include "view/input/activation.h"

#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/destination.h"
#include "report/document/actions/document_actions.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/files/rights.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/showing/pointed_object.h"
#include "report/fields/entry_checks.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/kinds/choice_field.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/pictures/picture.h"
#include "view/commands/dialogs.h"
#include "view/window/report_view_wnd.h"

namespace {

// ---- Links ----

void FollowHyperLink(qvReportViewWnd& view, qvPDFObject& object, std::string link) {
  // A link is tried in turn as '#name' of an object, as a place that qvFindLinkedPlace knows, and
  // last as something for the host. A '#' link doesn't get past the first step: a name that fits
  // no object only beeps.
  qvReportDoc& document = view.GetDocument();
  if (link.starts_with('#')) {
    const qvRef<qvPDFObject> target(
        dynamic_cast<qvPDFObject*>(document.FindObject(qvString::FromUTF8(link.substr(1)))));
    return target ? target->EnsureVisible() : view.GetHooks().Beep();
  }
  if (const auto place = qvFindLinkedPlace(document, qvString::FromUTF8(link))) {
    const auto go = qvMakeRef<qvPDFActionGoTo>();
    go->D.Set(place);
    document.PerformAction(*go, &object);
    return;
  }
  document.GetContainer()->Fire_ClickHyperlink(object.NeedName().ToUTF8(),
                                               qvFindLinkTarget(document, std::move(link)));
}

// ---- Widgets ----

void ToggleButton(qvButtonFieldWidget& widget) {
  const qvRef<qvButtonField> field(static_cast<qvButtonField*>(&widget.GetField()));
  const bool is_on = field->IsOn(widget.GetKeys());
  if (field->GetKind() == qvButtonField::Kind::PushButton) return;
  // A click can't switch off a radio button that is on, while the kinds that get past here go back
  // to off.
  if (field->GetKind() == qvButtonField::Kind::RadioButton && is_on) return;
  // qvTellRefusal needs the count from before the change, so it is read ahead of SetValue.
  const int alerts = widget.GetDocument()->GetContainer()->GetAlertCount();
  const qvString state = is_on ? qvString::FromUTF8(qvButtonField::off) : widget.GetOnState();
  if (FAILED(field->SetValue(state, &widget))) qvTellRefusal(widget, {}, alerts);
}

// A menu takes a single '&' as the mark of a shortcut letter, so each is doubled: "R&D" becomes
// "R&&D". Going byte by byte is enough, as no byte of a longer UTF-8 sequence equals '&'.
std::string AsMenuText(const qvString& text) {
  std::string escaped;
  for (const char character : text.ToUTF8())
    escaped.append(character == '&' ? 2 : 1, character);
  return escaped;
}

void ChooseItem(qvReportViewWnd& view, qvChoiceFieldWidget& widget) {
  const qvRef<qvChoiceField> field(static_cast<qvChoiceField*>(&widget.GetField()));
  const std::vector<int> before = field->GetSelectedIndices();
  std::vector<Varkel::Folvane::IqvMenuItem> menu;
  for (const qvChoiceField::Item& item : field->GetItems()) {
    const int index = static_cast<int>(menu.size());
    // Commands count from 1, so that an answer of 0 becomes -1 below, as for an empty list, and
    // means that nothing was chosen.
    menu.push_back(
        {index + 1, AsMenuText(item.text), true, std::ranges::count(before, index) != 0});
  }
  const qvRect place = view.GetScreenCoordinates(widget);
  const int chosen = menu.empty() ? -1 : view.ShowMenu(menu, {place.left, place.bottom}) - 1;
  // One that can be typed in has its editor open, which stays for who chooses nothing.
  if (chosen >= 0) view.EndEdit();
  if (chosen < 0 || !widget.IsInDocument()) return;

  // With MultiSelect the pick toggles: from {1, 3}, item 3 gives {1} and item 2 gives {1, 2, 3},
  // with upper_bound keeping the order. Otherwise the list starts empty and the pick replaces the
  // old one; picking the selected item again then ends here.
  std::vector<int> now = field->Has(PDFFieldFlag::MultiSelect) ? before : std::vector<int>();
  if (std::erase(now, chosen) == 0) now.insert(std::ranges::upper_bound(now, chosen), chosen);
  if (now == before) return;
  const int alerts = view.GetDocument().GetContainer()->GetAlertCount();
  if (FAILED(field->EnterSelection(now))) qvTellRefusal(widget, field->GetItem(chosen), alerts);
}

}  // namespace

// Widgets and other objects need different rights: a widget the one to fill in forms, anything
// else the one to change the document.
bool qvIsEditableByReader(qvPDFObject& object) {
  qvReportDoc* const document = object.GetDocument();
  if (!document || object.IsLocked()) return false;
  const auto* const widget = dynamic_cast<qvFieldWidget*>(&object);
  if (!widget) return object.IsEditable() && qvMayChange(*document, object);
  return widget->IsAnnotation() && !widget->GetField().Has(PDFFieldFlag::ReadOnly) &&
         qvMayFillForms(*document);
}

qvString qvFindHyperLink(const qvViewHit& hit) {
  if (!hit.object) return {};
  return hit.object->GetHyperLinkAt(
      {static_cast<float>(hit.place.x), static_cast<float>(hit.place.y)});
}

// The type is compared as well as the class, so an object of another type that derives from
// qvPicture gives null.
qvPicture* qvFindVacantPicture(qvPDFObject& object) {
  auto* const picture =
      object.GetType() == qvObjectTypePicture ? dynamic_cast<qvPicture*>(&object) : nullptr;
  return picture && picture->IsVacant() ? picture : nullptr;
}

// The caller must hold a reference to the picture, because it is asked for its document again
// after the dialog has closed.
bool qvChoosePictureFile(qvReportViewWnd& view, qvPicture& picture) {
  const std::optional<std::filesystem::path> file =
      qvFileOpenDialog(view, "Insert Picture", view.GetDocument().GetFilePath().parent_path(),
                       "Pictures (*.bmp *.gif *.jpg *.jpeg *.png *.tif *.tiff)");
  if (!file || !picture.IsInDocument()) return false;
  // Recorded before the file is loaded, so that undo brings back the empty frame.
  picture.GetDocument()->RecordUndo(picture);
  if (FAILED(picture.LoadFromFile(*file))) {
    view.GetHooks().ShowMessage("The picture could not be read.", {});
    return false;
  }
  picture.SetModified(true);
  picture.GetDocument()->ObjectChanged(picture);
  return true;
}

bool qvActivateObject(qvReportViewWnd& view, qvPDFObject& object, ActivatedBy by) {
  qvReportDoc& document = view.GetDocument();
  const qvRef<qvPDFObject> alive(&object);
  qvPicture* const frame = qvFindVacantPicture(object);
  if (!object.CanActivate() && !frame) return false;
  if (!qvMayChange(document, object) && !qvIsEditableByReader(object)) return false;
  if (!document.GetContainer()->Fire_ActivateObject(&object)) return false;
  document.DisactivateAllObjects(&object);
  object.SetSelected(false);
  // The host's handler and the closing of other editors have run by now, and either may have
  // removed the object.
  if (!object.IsInDocument()) return false;
  if (frame) return qvChoosePictureFile(view, *frame);
  // Readers give any widget the focus, also one without an editor.
  if (!document.IsEditing() && dynamic_cast<qvFieldWidget*>(&object)) object.SetActive(true);
  return object.IsInDocument() &&
         SUCCEEDED(by == ActivatedBy::DoubleClick ? object.ActivateByDoubleClick()
                                                  : object.Activate(true));
}

void qvActivateAtPoint(qvReportViewWnd& view, const qvViewHit& hit, ActivatedBy by) {
  qvReportDoc& document = view.GetDocument();
  document.SelectAllObjects(false);
  document.SelectAllCells(false);
  document.DisactivateAllObjects(hit.object.get());
  // A press on empty ground ends here, with the selection cleared and the active objects closed.
  if (!hit.object || !hit.object->IsInDocument()) return;
  if (!document.IsEditing()) {
    const qvString link = qvFindHyperLink(hit);
    // For a reader a link comes before editing, so an object with a link at this point isn't
    // activated.
    if (!link.IsEmpty()) return FollowHyperLink(view, *hit.object, link.ToUTF8());
    if (!qvIsEditableByReader(*hit.object)) return;
    qvActivateObject(view, *hit.object, by);
    return;
  }
  qvPDFObject& edited = qvFindEditedObject(document, *hit.object, hit.place);
  if (qvIsGround(edited)) return document.SelectObject(edited, false);
  qvActivateObject(view, edited, by);
}

void qvClickObject(qvReportViewWnd& view, qvPDFObject& object) {
  const qvRef<qvPDFObject> alive(&object);
  if (object.IsActive() && object.IsInDocument() && qvIsEditableByReader(object)) {
    if (auto* const button = dynamic_cast<qvButtonFieldWidget*>(&object)) ToggleButton(*button);
    if (auto* const choice = dynamic_cast<qvChoiceFieldWidget*>(&object)) ChooseItem(view, *choice);
    if (object.IsInDocument()) object.Invalidate(qvReportView::Reason());
  }
  qvRunMouseAction(object, qvObjectEvent::MouseUp);
}

void qvRunMouseAction(qvPDFObject& object, qvObjectEvent event) {
  if (!object.IsInDocument() || !object.HandlesMouseEvents()) return;
  qvReportDoc& document = object.GetDocument()->topDocument();
  if (!document.GetContainer().CanContinuePDFAction(static_cast<int>(event), &object)) return;
  using enum qvPDFObject::MouseAction;
  // Indexed by the event's value less 1, so 1 gives Enter and 4 gives Up. The event must lie
  // between 1 and 4.
  constexpr qvPDFObject::MouseAction actions[] = {Enter, Leave, Down, Up};
  if (object.IsInDocument()) object.OnMouseAction(actions[static_cast<int>(event) - 1]);
}
