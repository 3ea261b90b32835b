/*
 * Keeps track of the object under the mouse and the pressed one, and derives from them the mouse
 * actions, the appearance to draw and the tool tip. The members hold both weakly, so methods that
 * run actions take a qvRef first, because an action may remove the object. New state is stored
 * before areas are invalidated, so that drawing already finds it.
 */
#include "view/input/hover.h"

#include "pdf/document/annotations/annot.h"
#include "pdf/document/navigation/actions.h"
#include "report/fields/widgets/widget.h"
#include "report/objects/annotations/comment.h"
#include "view/input/activation.h"
#include "view/window/report_view_wnd.h"

namespace {

// A widget answers with its TU even when that is empty. An open comment gets no text of its own
// here and goes on to the links.
qvString FindToolTip(qvPDFObject& object) {
  if (const auto* const widget = dynamic_cast<qvFieldWidget*>(&object))
    return widget->GetField().GetKeys().TU;
  if (const auto* const comment = dynamic_cast<qvComment*>(&object); comment && !comment->IsOpen())
    return *comment->GetText();
  const qvRef<qvPDFAnnot>& annotation = object.GetSourceAnnotation();
  const auto* const link =
      annotation ? dynamic_cast<qvPDFActionURI*>(annotation->A.Get()) : nullptr;
  return link ? qvString::FromUTF8(link->URI) : object.GetHyperLink();
}

// Drawing an area costs as much as drawing its page, and few annotations change under the mouse.
bool ChangesUnderMouse(const qvPDFObject& object) {
  const qvRef<qvPDFAnnot>& annotation = object.GetSourceAnnotation();
  if (!annotation) return object.GetType() == qvObjectTypeAnnotation;
  return !annotation->GetAppearanceStates(PDFAppearance::Rollover).empty() ||
         !annotation->GetAppearanceStates(PDFAppearance::Down).empty() ||
         annotation->FindAppearanceByState(PDFAppearance::Rollover) ||
         annotation->FindAppearanceByState(PDFAppearance::Down) || object.IsModified();
}

}  // namespace

void qvViewHover::SetHoverObject(qvPDFObject* object) {
  if (object == hovered_.get()) return;
  // Both references must last until the end: the leave action runs first and could otherwise
  // destroy the object that is about to be entered.
  const qvRef<qvPDFObject> entered(object), left(std::exchange(hovered_, object).get());
  InvalidatePicture(left.get());
  InvalidatePicture(object);
  ShowToolTip(object);
  if (left) qvRunMouseAction(*left, qvObjectEvent::MouseLeave);
  if (entered) qvRunMouseAction(*entered, qvObjectEvent::MouseEnter);
}

void qvViewHover::Press(qvPDFObject* object) {
  // SetHoverObject may run two actions before the object is used again below.
  const qvRef<qvPDFObject> alive(object);
  SetHoverObject(object);
  InvalidatePicture(std::exchange(pressed_, object).get());
  InvalidatePicture(object);
  if (object) qvRunMouseAction(*object, qvObjectEvent::MouseDown);
}

void qvViewHover::Release(qvPDFObject* object) {
  // Cleared before the click, so its actions find nothing pressed. A null object ends the press
  // without a click.
  const qvRef<qvPDFObject> pressed(std::exchange(pressed_, nullptr).get());
  InvalidatePicture(pressed.get());
  if (pressed && pressed == object) qvClickObject(view_, *pressed);
}

void qvViewHover::Forget() {
  InvalidatePicture(std::exchange(hovered_, nullptr).get());
  InvalidatePicture(std::exchange(pressed_, nullptr).get());
  ShowToolTip(nullptr);
}

// Down needs both states: a pressed object that the mouse has left gets no special appearance, and
// gets Down again when the mouse returns.
std::optional<PDFAppearance> qvViewHover::GetAppearance(const qvPDFObject& object) const {
  if (&object != hovered_.get()) return std::nullopt;
  return &object == pressed_.get() ? PDFAppearance::Down : PDFAppearance::Rollover;
}

void qvViewHover::InvalidatePicture(qvPDFObject* object) {
  if (object && object->IsInDocument() && ChangesUnderMouse(*object))
    object->GetDocument()->InvalidateArea(object->GetCoveredRect(), object->GetPage());
}

void qvViewHover::SetUsualToolTip(std::string text) {
  usual_tool_tip_ = std::move(text);
  // An empty text brings back the tip of the hovered object, if it has one.
  usual_tool_tip_.empty() ? ShowToolTip(hovered_.get()) : ShowToolTip(usual_tool_tip_);
}

void qvViewHover::ShowToolTip(qvPDFObject* object) {
  // With the setting off, objects lose their own tips but the usual one still shows.
  const bool has_tip = object && view_.GetDocument().GetSetting(u"ToolTips").ToInteger();
  const std::string own = has_tip ? FindToolTip(*object).ToUTF8() : std::string();
  ShowToolTip(own.empty() ? usual_tool_tip_ : own);
}

void qvViewHover::ShowToolTip(const std::string& text) {
  // The host is told only when the text changes, not at each move.
  if (std::exchange(tool_tip_, text) != text) view_.GetHooks().ShowToolTip(text);
}
