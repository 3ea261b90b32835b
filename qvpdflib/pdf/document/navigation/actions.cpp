/*
 * Ties the dictionary keys of the action types to fields, walks chains of actions, and reads or
 * sets the actions of events. A type's table is the base's rows joined with its own, which are
 * numbered from 10 to stay clear of the base's 1 to 3. Keys that can take several forms are kept
 * as plain values, most others as typed fields or links. The actions of events have no rows here:
 * they stay dictionary entries, and one becomes an object when GetAction asks for it.
 */
#include "pdf/document/navigation/actions.h"

#include <unordered_set>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/joining/key_join.h"
#include "pdf/document/long_text.h"
#include "pdf/document/metadata/file_specification.h"

// ---- What all have ---------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFAction::GetKeyTable() const {
  using enum KeyType;
  // The bare_single mark is for a lone follower, which may stand in Next without an array around
  // it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFAction::Type>(1, "Type", {.since = 12, .help = u"Type"}),
      Key<Name, &qvPDFAction::S>(2, "S", {.since = 11, .help = u"What it does"}),
      Key<Objects, &qvPDFAction::Next>(
          3, "Next",
          {.object_type = "Action", .bare_single = true, .since = 12, .help = u"Done after it"}),
  };
  return keys;
}

// Walks depth first, so all that follows one entry of Next comes before the entry beside it. With
// A followed by B and C, and B by D, the result is A, B, D, C. An action reached by two ways is
// listed once, at its first visit. The pointers are borrowed; the list owns nothing.
std::vector<qvPDFAction*> qvPDFAction::GetChain() {
  std::vector<qvPDFAction*> chain;
  std::vector<qvPDFAction*> waiting{this};
  std::unordered_set<const qvPDFAction*> known;
  while (!waiting.empty()) {
    qvPDFAction* const action = waiting.back();
    waiting.pop_back();
    // Chains may lead back to where they began.
    if (!known.insert(action).second) continue;
    chain.push_back(action);
    // Pushed from last to first, as the stack gives back the newest: C goes on before B, so B is
    // taken next.
    for (std::size_t i = action->Next.GetCount(); i-- > 0;) {
      if (qvPDFAction* const next = action->Next.Get(i)) waiting.push_back(next);
    }
  }
  return chain;
}

// ---- The types -------------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFActionGoTo::GetKeyTable() const {
  using enum KeyType;
  // The base is named outright, since an unqualified call would be virtual and come back to this
  // very function. The joined rows are built once, at the first call, and live on as the returned
  // span needs. GoTo, GoToR and GoToE share this table, so the type in S must be looked at before
  // D is taken for a place in this document.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionGoTo::D>(
           10, "D", {.object_type = "Destination", .since = 11, .help = u"Where to"}),
       Key<Object, &qvPDFActionGoTo::F>(
           11, "F", {.object_type = "FileSpecification", .since = 11, .help = u"The file"}),
       Key<Value, &qvPDFActionGoTo::NewWindow>(12, "NewWindow",
                                               {.since = 12, .help = u"In a new window?"}),
       Key<Value, &qvPDFActionGoTo::T>(13, "T", {.since = 16, .help = u"The embedded file"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionLaunch::GetKeyTable() const {
  using enum KeyType;
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionLaunch::F>(
           10, "F",
           {.object_type = "FileSpecification", .since = 11, .help = u"The file or program"}),
       Key<Value, &qvPDFActionLaunch::Win>(11, "Win",
                                           {.since = 11, .help = u"More about the program"}),
       Key<Value, &qvPDFActionLaunch::NewWindow>(12, "NewWindow",
                                                 {.since = 12, .help = u"In a new window?"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionThread::GetKeyTable() const {
  using enum KeyType;
  // D is a plain value here, not a link to a destination as in GoTo, so code that handles both
  // types can't treat the two alike.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionThread::F>(
           10, "F", {.object_type = "FileSpecification", .since = 11, .help = u"The file"}),
       Key<Value, &qvPDFActionThread::D>(11, "D", {.since = 11, .help = u"The thread"}),
       Key<Value, &qvPDFActionThread::B>(12, "B", {.since = 11, .help = u"The bead"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionURI::GetKeyTable() const {
  using enum KeyType;
  // The address is read as bytes into a std::string, not as text into a qvString like the title of
  // a movie.
  static const auto keys =
      qvJoinKeys(qvPDFAction::GetKeyTable(),
                 {Key<Bytes, &qvPDFActionURI::URI>(10, "URI", {.since = 11, .help = u"Address"}),
                  Key<Boolean, &qvPDFActionURI::IsMap>(
                      11, "IsMap", {.since = 11, .help = u"With the place of the click?"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionSound::GetKeyTable() const {
  using enum KeyType;
  // The standard of 1 for Volume matches the field's initial value; change both together.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionSound::Sound>(
           10, "Sound", {.object_type = "PDFCoreObject", .since = 12, .help = u"The sound"}),
       Key<Real, &qvPDFActionSound::Volume>(11, "Volume",
                                            {.standard = 1, .since = 12, .help = u"From -1 to 1"}),
       Key<Boolean, &qvPDFActionSound::Synchronous>(
           12, "Synchronous", {.since = 12, .help = u"Does the viewer wait?"}),
       Key<Boolean, &qvPDFActionSound::Repeat>(13, "Repeat",
                                               {.since = 12, .help = u"Again and again?"}),
       Key<Boolean, &qvPDFActionSound::Mix>(14, "Mix",
                                            {.since = 12, .help = u"Beside other sounds?"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionMovie::GetKeyTable() const {
  using enum KeyType;
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionMovie::Annotation>(
           10, "Annotation", {.object_type = "Annotation", .since = 12, .help = u"The movie"}),
       Key<String, &qvPDFActionMovie::T>(11, "T", {.since = 12, .help = u"Its title"}),
       Key<Name, &qvPDFActionMovie::Operation>(12, "Operation",
                                               {.since = 12, .help = u"What it does"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionHide::GetKeyTable() const {
  using enum KeyType;
  // The standard of 1 for H means that an action without the key hides. T can be a single item or
  // an array, which is why it has no typed field.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Value, &qvPDFActionHide::T>(10, "T", {.since = 12, .help = u"Annotations or fields"}),
       Key<Boolean, &qvPDFActionHide::H>(11, "H",
                                         {.standard = 1, .since = 12, .help = u"Hide or show?"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionNamed::GetKeyTable() const {
  using enum KeyType;
  static const auto keys =
      qvJoinKeys(qvPDFAction::GetKeyTable(),
                 {Key<Name, &qvPDFActionNamed::N>(10, "N", {.since = 12, .help = u"Command"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionForm::GetKeyTable() const {
  using enum KeyType;
  // The entries of Fields stay variants, since objects and names may stand side by side.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionForm::F>(
           10, "F", {.object_type = "FileSpecification", .since = 12, .help = u"Where to"}),
       Key<Values, &qvPDFActionForm::Fields>(11, "Fields", {.since = 12, .help = u"The fields"}),
       Key<Integer, &qvPDFActionForm::Flags>(12, "Flags", {.since = 12, .help = u"Flags"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionImportData::GetKeyTable() const {
  using enum KeyType;
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionImportData::F>(
          10, "F", {.object_type = "FileSpecification", .since = 12, .help = u"The data"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionJavascript::GetKeyTable() const {
  using enum KeyType;
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Value, &qvPDFActionJavascript::JS>(10, "JS", {.since = 13, .help = u"Script"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionSetOCGState::GetKeyTable() const {
  using enum KeyType;
  // The order in State carries its meaning: in ON, a, b, OFF, c the first word holds for a and b,
  // the second for c. An edit has to keep each layer behind its word.
  static const auto keys =
      qvJoinKeys(qvPDFAction::GetKeyTable(),
                 {Key<Values, &qvPDFActionSetOCGState::State>(
                      10, "State", {.since = 15, .help = u"States and layers"}),
                  Key<Boolean, &qvPDFActionSetOCGState::PreserveRB>(
                      11, "PreserveRB",
                      {.standard = 1, .since = 15, .help = u"Keep groups of which one is on?"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionRendition::GetKeyTable() const {
  using enum KeyType;
  // OP is a plain value, so a missing key can be told from 0, which means play.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionRendition::R>(
           10, "R", {.object_type = "PDFCoreObject", .since = 15, .help = u"The rendition"}),
       Key<Object, &qvPDFActionRendition::AN>(
           11, "AN", {.object_type = "Annotation", .since = 15, .help = u"Its screen"}),
       Key<Value, &qvPDFActionRendition::OP>(12, "OP", {.since = 15, .help = u"What it does"}),
       Key<Value, &qvPDFActionRendition::JS>(13, "JS", {.since = 15, .help = u"Script"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionTransition::GetKeyTable() const {
  using enum KeyType;
  // Trans is both this key and the type that the constructor puts into S.
  static const auto keys = qvJoinKeys(qvPDFAction::GetKeyTable(),
                                      {Key<Value, &qvPDFActionTransition::Trans>(
                                          10, "Trans", {.since = 15, .help = u"The transition"})});
  return keys;
}

std::span<const DictionaryEntries> qvPDFActionGoTo3DView::GetKeyTable() const {
  using enum KeyType;
  // V has no typed field because a view may be given as a number, a name, a text or a dictionary.
  static const auto keys = qvJoinKeys(
      qvPDFAction::GetKeyTable(),
      {Key<Object, &qvPDFActionGoTo3DView::TA>(
           10, "TA", {.object_type = "Annotation", .since = 16, .help = u"The model"}),
       Key<Value, &qvPDFActionGoTo3DView::V>(11, "V", {.since = 16, .help = u"The view"})});
  return keys;
}

// The source goes along because JS may lead to a stream in the file.
qvString qvPDFActionJavascript::GetScript() const {
  return qvReadLongText(JS, GetSource());
}

// ---- Events ----------------------------------------------------------------------------

std::vector<std::string> qvPDFAdditionalActions::GetEvents() const {
  std::vector<std::string> events;
  // Only the names are taken and no value is looked at, so a name in the list doesn't promise that
  // GetAction finds an action. Content that is no dictionary gives an empty list. The names are
  // copies and outlive later changes to the entries.
  if (const qvDictionary* const keys = GetContent().GetDictionary()) {
    for (const auto& [name, value] : *keys)
      events.emplace_back(name.View());
  }
  return events;
}

// Goes through a link that lives only for this call. Its origin is set before its value, so that
// the value is taken as an action of the right file. The result is null when the link finds no
// action. Writing the link's value back keeps the entry and the returned object one and the same,
// so changes made through the pointer aren't lost.
qvPDFAction* qvPDFAdditionalActions::GetAction(std::string_view event) {
  qvPDFLink<qvPDFAction> link;
  link.SetOrigin(GetSource(), "Action");
  link.SetValue(Get(event));
  qvPDFAction* const action = link.Get();
  // One that stood here in place is from now on the object that it became.
  if (action && !Get(event).IsReference()) Set(event, link.GetValue());
  return action;
}

// The reference is moved into the entry, in place of an action already there for the event.
void qvPDFAdditionalActions::SetAction(std::string_view event, qvRef<qvPDFAction> action) {
  if (action)
    Set(event, qvVariant::Object(std::move(action)));
  else
    Remove(event);
}
