// What an object does at the mouse, the focus and its page's events: the actions of its annotation.
#include <algorithm>

#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/navigation/hyperlink.h"
#include "report/objects/actions/action.h"
#include "report/objects/actions/stored_action.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/pdf_object.h"
#include "report/objects/pdf_object_details.h"

namespace {

// Their names for scripts, and where annotations keep their actions.
struct EventNames {
  const char* name;
  std::string_view key;
};
// The position in this table is the index used throughout, also as the key of the loaded actions.
// The order must therefore follow qvObjectEvent, whose values are counted from 1.
constexpr EventNames event_names[qvObjectEventCount] = {{"Mouse Enter", "E"},
                                                        {"Mouse Leave", "X"},
                                                        {"Mouse Down", "D"},
                                                        {"Mouse Up", "U"},
                                                        {"Focus", "Fo"},
                                                        {"Blur", "Bl"},
                                                        {"Annot Page Open", "PO"},
                                                        {"Annot Page Close", "PC"},
                                                        {"Annot Page Visible", "PV"},
                                                        {"Annot Page Invisible", "PI"}};

// An event of value 0 wraps round to the largest index, which the range check in
// GetActionReference turns away.
constexpr std::size_t IndexOf(qvObjectEvent event) {
  return static_cast<std::size_t>(event) - 1;
}
constexpr std::size_t click = IndexOf(qvObjectEvent::MouseUp);

// A click does what the annotation itself says, if it says anything.
qvPDFAction* FindAction(qvPDFAnnot& annotation, std::size_t index) {
  if (index == click && annotation.A.Get()) return annotation.A.Get();
  qvPDFAdditionalActions* const more = annotation.AA.Get();
  // The pointer is only borrowed; the annotation goes on owning the action.
  return more ? more->GetAction(event_names[index].key) : nullptr;
}

// A quick test before LoadActions is paid for. Additional actions count for whatever event is
// asked about, so it can say yes where loading then finds nothing.
bool HasActions(const qvPDFAnnot& annotation, std::size_t index) {
  if (!annotation.AA.IsEmpty()) return true;
  const auto* const link = dynamic_cast<const qvPDFHyperLinkBookmark*>(&annotation);
  return index == click && (!annotation.A.IsEmpty() || (link && !link->Dest.IsEmpty()));
}

// False when there is none now, so that the one among the additional actions has to go as well.
bool WriteClick(qvPDFAnnot& annotation, const qvRef<qvPDFAction>& action) {
  // A link may have only a destination, which LoadActions shows as a go-to action. If the action
  // still holds that very destination and nothing follows it, the link stays as it is; otherwise
  // its destination is cleared, for the action now decides.
  if (auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(&annotation)) {
    const auto* const go = dynamic_cast<qvPDFActionGoTo*>(action.get());
    if (go && go->Next.IsEmpty() && go->D.Get() == link->Dest.Get()) return true;
    link->Dest.Clear();
  }
  if (!action) {
    if (annotation.A.Get()) annotation.A.Clear();  // one that nobody knows stays
  } else if (action != FindAction(annotation, click)) {
    // Reached only when the action differs from the one FindAction gives, so one already kept
    // among the additional actions is not copied into A.
    annotation.A.Set(action);
  }
  return action.get() != nullptr;
}

}  // namespace

// Needs details_ to exist. The map is made first, even if it stays empty: an empty map means that
// the actions were read and there are none, a null one that nobody has looked yet.
void qvPDFObject::LoadActions() {
  Details& details = *details_;
  details.actions = std::make_unique<Details::Actions>();
  if (!details.annotation) return;
  for (std::size_t i = 0; i < qvObjectEventCount; ++i) {
    qvPDFAction* const in_file = FindAction(*details.annotation->Get(), i);
    const qvRef<qvAction> action = qvAction::CreateFromPDFAction(in_file, GetDocument());
    // Events without an action get no entry, which is what lets GetActionReference ask with
    // contains.
    if (action) (*details.actions)[i] = {action, action->GetSharedName()};
  }
  // A link may say where it leads without an action.
  const auto* const link = dynamic_cast<qvPDFHyperLinkBookmark*>(details.annotation->Get().get());
  // An action already found for the click goes before the destination.
  if (!link || details.actions->contains(click) || !link->Dest.Get()) return;
  // Made for this object only and not stored in the annotation. It shares the link's destination,
  // and WriteClick compares those pointers later.
  const auto go = qvMakeRef<qvPDFActionGoTo>();
  go->D.Set(qvRef<qvPDFDestination>(link->Dest.Get()));
  const qvRef<qvAction> action = qvAction::CreateFromPDFAction(go.get(), GetDocument());
  (*details.actions)[click] = {action, action->GetSharedName()};
}

// Back to the state of not having been read: the next question loads the actions from the
// annotation again, and changes not yet written are lost.
void qvPDFObject::ForgetActions() {
  if (details_) details_->actions = nullptr;
}

void qvPDFObject::WriteActions(qvPDFAnnot& annotation) {
  if (!details_ || !details_->actions) return;  // as they were
  for (std::size_t i = 0; i < qvObjectEventCount; ++i) {
    const auto known = details_->actions->find(i);
    qvSharedReference none;
    // An event without an entry is treated like one whose action was taken away: the name is
    // empty, so the loop goes on and removes what the annotation has.
    qvSharedReference& reference = known == details_->actions->end() ? none : known->second;
    const qvAction* const own = qvFindAction(*this, reference);
    if (!own && !reference.name.empty()) continue;  // known by name only: the file knows better
    const qvRef<qvPDFAction> action = own ? own->CreatePDFAction() : nullptr;
    // False comes back only for a missing action; then the steps below also clear the one kept for
    // the mouse button among the additional actions.
    if (i == click && WriteClick(annotation, action)) continue;
    // Nothing is copied for an action that is the same as before, or absent both here and there.
    if (action == FindAction(annotation, i)) continue;
    // Others may have the same.
    const auto more = qvCopyAdditionalActions(annotation.AA.Get());
    more->SetAction(event_names[i].key, action);
    annotation.AA.Set(more);
  }
}

// With make an entry is created if there is none; without it the answer is null for an event that
// has no action, and nothing is added.
qvSharedReference* qvPDFObject::GetActionReference(qvObjectEvent event, bool make) {
  const std::size_t index = IndexOf(event);
  if (index >= qvObjectEventCount || (!make && !details_)) return nullptr;
  Details& details = NeedDetails();
  if (!details.actions) {
    // Pages tell all their annotations of their events; few have anything to do then.
    const qvPDFAnnot* const annotation = GetSourceAnnotation().get();
    // Returns without loading, so the map stays null and the next call asks the annotation again.
    if (!make && (!annotation || !HasActions(*annotation, index))) return nullptr;
    LoadActions();
  }
  // Must come before the subscript below, which would insert an empty entry.
  if (!make && !details.actions->contains(index)) return nullptr;
  return &(*details.actions)[index];
}

qvAction* qvPDFObject::GetAction(qvObjectEvent event) {
  qvSharedReference* const reference = GetActionReference(event, false);
  return reference ? qvFindAction(*this, *reference) : nullptr;
}

void qvPDFObject::SetAction(qvObjectEvent event, qvRef<qvAction> action) {
  // An entry is made only for a real action. Clearing an event that has none ends at the next
  // line, and the object is not marked as modified.
  qvSharedReference* const reference = GetActionReference(event, action.get() != nullptr);
  if (!reference) return;
  *reference = {action, action ? action->GetSharedName() : std::string()};
  SetModified(true);
}

bool qvPDFObject::RunScriptEvent(qvObjectEvent event) {
  qvAction* const action = GetAction(event);
  // While the focus moves, the editor draws anyway.
  const bool moves_focus = event == qvObjectEvent::Focus || event == qvObjectEvent::Blur;
  // The table is read only once an action was found, so the index is known to be in range.
  return action && action->Run(this, event_names[IndexOf(event)].name,
                               moves_focus ? qvAction::Refresh::No : qvAction::Refresh::Yes);
}

bool qvPDFObject::OnMouseAction(MouseAction action) {
  struct Meaning {
    MouseAction action;
    qvObjectEvent event;
  };
  static constexpr Meaning meanings[] = {{MouseAction::Down, qvObjectEvent::MouseDown},
                                         {MouseAction::Up, qvObjectEvent::MouseUp},
                                         {MouseAction::Enter, qvObjectEvent::MouseEnter},
                                         {MouseAction::Leave, qvObjectEvent::MouseLeave}};
  const auto meaning = std::ranges::find(meanings, action, &Meaning::action);
  // True means that the mouse action has an event and the object a document, whether or not a
  // script ran.
  if (meaning == std::end(meanings) || !GetDocument()) return false;
  RunScriptEvent(meaning->event);
  return true;
}
