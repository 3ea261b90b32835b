// Layers and their configurations from and to the optional content of a file. An attribute is
// written only when it differs from what was read, or from what was written last.
#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "pdf/syntax/reading/lexer.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/report_doc.h"
#include "report/layers/document_layers.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

using Usage = qvPDFOptionalContentUsageDictionary;
using Application = qvPDFUsageApplicationDictionary;
using Groups = qvPDFObjArray<qvPDFOptionalContentGroup>;

// ---- Attributes, past undo and hosts ----

void Store(qvObject& object, std::u16string_view name, AttributeValue value) {
  // The name has to be in the object's table, as the result is used without a test.
  const Attribute& row = *object.FindAttribute(name);
  // A missing key, or one of the wrong type, leaves the attribute at the value it already has.
  if (value.IsEmpty() || !value.FitTo(row.Type)) return;
  row.Access.set(object, row, std::move(value));
  qvKeepListedValue(object, row);
}

// The place of a value is the index of its row, which ChangeOf relies on to find it again.
std::vector<AttributeValue> ValuesOf(const qvObject& object) {
  std::vector<AttributeValue> values;
  for (std::uint32_t i = 0; i < object.CountKeys(); ++i) {
    const Attribute& row = *object.GetAttributePtr(i);
    values.push_back(row.Access.get(object, row));
  }
  return values;
}

// Empty when the attribute is as it was.
AttributeValue ChangeOf(const qvObject& object, const std::vector<AttributeValue>& before,
                        std::u16string_view name) {
  const Attribute& row = *object.FindAttribute(name);
  AttributeValue now = row.Access.get(object, row);
  // The rows of a table lie side by side, so the distance to the first one is the index. With
  // nothing in before, each attribute counts as changed; callers use this for new entries, and to
  // get a current value.
  const auto index = static_cast<std::size_t>(&row - object.GetAttributePtr(0));
  return index < before.size() && before[index] == now ? AttributeValue() : now;
}

// ---- Keys as values of attributes; a missing key is no value ----

AttributeValue ValueOf(const qvString& text) {
  return text.IsEmpty() ? AttributeValue() : text;
}
AttributeValue ValueOf(const qvName& name) {
  return ValueOf(qvString::FromUTF8(name));
}
// Zero and negative numbers count as missing, so a ZoomMin of 0 in the file is not stored.
AttributeValue ValueOf(double number) {
  return number > 0 ? AttributeValue(number) : AttributeValue();
}
AttributeValue ValueOf(const qvVariant& text) {
  return text.IsString() ? ValueOf(text.PDFText()) : AttributeValue();
}

// The type of the key picks the overload, which lets Row write texts, names and numbers with the
// same code.
void Assign(qvString& key, const AttributeValue& value) {
  key = value.ToString();
}
void Assign(qvName& key, const AttributeValue& value) {
  key = qvName(value.ToString().ToUTF8());
}
void Assign(double& key, const AttributeValue& value) {
  key = value.ToFloat();
}
void Assign(qvVariant& key, const AttributeValue& value) {
  key = qvVariant::Text(value.ToString());
}

// Makes the dictionary when there is none. Call it only when something is to be written, because
// the call alone already adds to the document.
template <class T>
T& Need(qvPDFLink<T>& link) {
  if (!link.Get()) link.Set(qvMakeRef<T>());
  return *link.Get();
}

// ---- What layers are meant for ----

struct UsageRow {
  std::u16string_view attribute;
  std::string_view entry;  // of the usage dictionary; its keys are written together
  AttributeValue (*read)(const Usage& usage);
  void (*write)(Usage& usage, const AttributeValue& value);
};

// The members are template arguments, so the lambdas capture nothing and can be stored as plain
// function pointers in a constexpr table. Reading from a missing dictionary gives no value;
// writing makes the dictionary first.
template <auto Entry, auto Key>
constexpr UsageRow Row(std::u16string_view attribute, std::string_view entry) {
  return {
      attribute, entry,
      [](const Usage& usage) {
        const auto* const dictionary = (usage.*Entry).Get();
        return dictionary ? ValueOf(dictionary->*Key) : AttributeValue();
      },
      [](Usage& usage, const AttributeValue& value) { Assign(Need(usage.*Entry).*Key, value); }};
}

// The attribute names have to exist in the table of qvLayer, as Store and ChangeOf do not test for
// them. Rows with the same entry are filled in together by WriteLayer.
constexpr UsageRow usage_rows[] = {
    Row<&Usage::CreatorInfo, &UsageCreatorInfo::Creator>(u"Creator", "CreatorInfo"),
    Row<&Usage::CreatorInfo, &UsageCreatorInfo::Subtype>(u"CreatorSubType", "CreatorInfo"),
    Row<&Usage::Export, &UsageExport::ExportState>(u"ExportState", "Export"),
    Row<&Usage::View, &UsageView::ViewState>(u"ViewState", "View"),
    Row<&Usage::Language, &UsageLanguage::Lang>(u"Lang", "Language"),
    Row<&Usage::Language, &UsageLanguage::Preferred>(u"PreferredLang", "Language"),
    Row<&Usage::Zoom, &UsageZoom::min>(u"ZoomMin", "Zoom"),
    Row<&Usage::Zoom, &UsageZoom::max>(u"ZoomMax", "Zoom"),
    Row<&Usage::Print, &UsagePrint::Subtype>(u"SubTypePrint", "Print"),
    Row<&Usage::Print, &UsagePrint::PrintState>(u"PrintState", "Print"),
    Row<&Usage::User, &UsageUser::Type>(u"UserType", "User"),
    Row<&Usage::User, &UsageUser::Name>(u"UserName", "User"),
    Row<&Usage::PageElement, &UsagePageElement::Subtype>(u"SubTypePageElement", "PageElement")};

bool Has(const Groups& groups, const qvPDFProperties* group) {
  for (std::size_t i = 0; i < groups.GetCount(); ++i) {
    if (groups.Get(i) == group) return true;
  }
  return false;
}

// Does it switch layers by their state for the event?
bool GoesByState(const Application& application, std::string_view event) {
  // The event Print with the category Print goes by state; the event View with only the category
  // Zoom does not.
  if (application.Event != event) return false;
  for (std::size_t i = 0; i < application.Category.GetCount(); ++i) {
    if (application.Category[i] == event) return true;
  }
  return false;
}

// Escapes what would end or change the string when it is read again: A (1) becomes (A \(1\)).
// Going byte by byte does no harm to UTF-8, since the bytes of longer characters are never one of
// these three.
std::string QuotedTitle(const qvString& title) {
  std::string text = "(";
  for (const char c : title.ToUTF8()) {
    if (c == '(' || c == ')' || c == '\\') text += '\\';
    text += c;
  }
  return text + ')';
}

}  // namespace

// ---- Reading ----

void qvDocumentLayers::ReadOnce() {
  const qvPDFCatalog& catalog = document_.Pdf().GetCatalog();
  if (is_read_.IsThere(catalog)) return;
  is_read_.SetThere();  // reading asks for them, too
  // Has to be there before Read, because it is asked afterwards whether anything got lost on the
  // way. Write does nothing as long as that is so.
  const qvLostReads lost(catalog.GetSource());
  Read();
  lacks_parts_ = bool(lost);
  is_read_.SetThere(lacks_parts_);
}

void qvDocumentLayers::Read() {
  const auto* const all = document_.Pdf().GetCatalog().OCProperties.Get();
  if (!all) return;
  // lacks_parts_ still tells of the reading before this one. If that was whole, just the layers
  // added now get a new record of their values, and changes to older ones that are not written yet
  // stay visible as changes.
  const std::size_t known = lacks_parts_ ? 0 : layers_.size();
  for (std::size_t i = 0; i < all->OCGs.GetCount(); ++i) {
    qvPDFProperties* const group = all->OCGs.Get(i);
    // Groups that already have an entry are passed over, so reading again adds the new ones only.
    if (!group || FindEntry(group)) continue;
    // Groups that merely stand for "Hidden" or "Visible" are kept apart and do not become layers.
    if (const std::optional<qvVisibility> visibility = qvReadVisibility(*group)) {
      const std::pair entry(*visibility, qvRef<qvPDFProperties>(group));
      if (std::ranges::find(visibility_groups_, entry) == visibility_groups_.end())
        visibility_groups_.push_back(entry);
    } else {
      ReadLayer(*group);
    }
  }
  configurations_.clear();
  if (layers_.empty() && !visibility_groups_.empty()) return;  // nothing that hosts see
  if (all->D.Get()) {
    ReadConfiguration(*all->D.Get());
  } else {
    // The code below needs a first configuration, and so does WriteLayer.
    AddConfiguration(qvString::FromBytes("Default"));
  }
  for (std::size_t i = 0; i < all->Configs.GetCount(); ++i) {
    if (Configuration* const other = all->Configs.Get(i)) ReadConfiguration(*other);
  }
  // The first configuration decides the states. The usage applications come after it, as they may
  // set anew whether a layer opens shown.
  FollowConfiguration(*configurations_.front().object);
  ReadUsageApplications(*configurations_.front().dictionary);
  // Comes last, so that what the steps above have set counts as read and is not written back as a
  // change.
  for (std::size_t i = known; i < layers_.size(); ++i) {
    layers_[i].written = ValuesOf(*layers_[i].object);
  }
}

void qvDocumentLayers::ReadLayer(qvPDFProperties& group) {
  auto layer = qvMakeRef<qvLayer>(&document_);
  layer->SetLayerID(MakeId("Layer"));
  layer->SetDisplayName(group.Name);
  if (const Usage* const usage = group.Usage.Get()) {
    for (const UsageRow& row : usage_rows) {
      // The state for viewing is left to ReadUsageApplications, which uses it only where an
      // application asks for it.
      if (row.entry != "View") Store(*layer, row.attribute, row.read(*usage));
    }
  }
  Keep({{std::move(layer), qvRef<qvPDFProperties>(&group)}});
}

// The layers have to be read before, because the lists are turned into ids by looking up the
// entries of their groups.
void qvDocumentLayers::ReadConfiguration(Configuration& dictionary) {
  auto object = qvMakeRef<qvLayerConfig>(&document_);
  object->SetConfigName(dictionary.Name);
  Store(*object, u"ConfigCreator", ValueOf(dictionary.Creator));
  Store(*object, u"ConfigBaseState", ValueOf(dictionary.BaseState));
  Store(*object, u"ConfigList", ValueOf(dictionary.ListMode));
  // The attribute has room for one intent, so the first is taken.
  if (!dictionary.Intent.IsEmpty()) Store(*object, u"ConfigIntent", ValueOf(dictionary.Intent[0]));
  const auto store_list = [&](std::u16string_view name, const CVariantArray& list,
                              qvPDFSource* source) {
    // Each list has its own budget of steps, shared by all the arrays within it.
    int steps = 1'000'000;
    if (!list.IsEmpty())
      Store(*object, name, qvString::FromUTF8(TextOfList(qvVariant::Array(list), source, steps)));
  };
  // These three lists carry a source of their own; Order and RBGroups below are plain arrays and
  // are resolved with that of the dictionary.
  store_list(u"ConfigON", dictionary.ON.GetValues(), dictionary.ON.GetSource());
  store_list(u"ConfigOFF", dictionary.OFF.GetValues(), dictionary.OFF.GetSource());
  store_list(u"ConfigLocked", dictionary.Locked.GetValues(), dictionary.Locked.GetSource());
  store_list(u"ConfigOrder", dictionary.Order, dictionary.GetSource());
  store_list(u"ConfigRBGroups", dictionary.RBGroups, dictionary.GetSource());
  Store(*object, u"ConfigAS", qvString::FromUTF8(TextOfApplications(dictionary)));
  configurations_.push_back({object, qvRef<Configuration>(&dictionary), ValuesOf(*object)});
}

// Each layer that an event has an effect on. Lists may name the same ones again and again.
template <class Visit>
static void ForEachApplied(const qvPDFObjArray<Application>& applications, const Visit& visit) {
  // One budget for all applications together. An application that is listed twice is visited once,
  // but a group can still come up in several applications.
  int steps = 1'000'000;
  std::unordered_set<const Application*> known;
  for (std::size_t i = 0; i < applications.GetCount(); ++i) {
    const Application* const application = applications.Get(i);
    if (!application || !known.insert(application).second) continue;
    for (std::size_t k = 0; k < application->OCGs.GetCount() && steps-- > 0; ++k)
      visit(*application, application->OCGs.Get(k));
  }
}

// The states that a layer has for an event count only where the configuration applies them.
void qvDocumentLayers::ReadUsageApplications(const Configuration& dictionary) {
  ForEachApplied(dictionary.AS, [&](const Application& application, const qvPDFProperties* group) {
    // Groups that are no layers, such as those for visibility, are not in the map.
    const auto found = layer_of_group_.find(group);
    if (found == layer_of_group_.end()) return;
    LayerEntry& entry = layers_[found->second];
    const Usage* const usage = entry.dictionary->Usage.Get();
    if (!usage) return;
    // One fitting application is enough, so later ones can add the mark but not take it away.
    entry.has_print_state |= usage->Print && GoesByState(application, "Print");
    entry.has_export_state |= usage->Export && GoesByState(application, "Export");
    if (usage->View && GoesByState(application, "View"))
      entry.object->SetOpensShown(usage->View->ViewState != "OFF");
  });
}

// "[/Layer1 [(Floors) /Layer2 /Layer3]]". Steps are counted, because a list may hold itself.
std::string qvDocumentLayers::TextOfList(const qvVariant& list, qvPDFSource* source,
                                         int& steps) const {
  // Has to outlive value, which may refer to it after resolving.
  qvVariant room;
  const qvVariant& value = source ? source->Resolve(list, room) : list;
  if (value.IsString()) return QuotedTitle(value.PDFText());
  const CVariantArray* const items = value.GetArray();
  if (!items) {
    // What is neither a string nor an array is taken for a group. One without an entry gives an
    // empty text, which the loop below leaves out.
    const LayerEntry* const entry = FindEntry(qvLoadOptionalContent(list, source).get());
    return entry ? '/' + entry->object->GetLayerID().ToUTF8() : std::string();
  }
  // Limits how deep arrays may nest, while steps limits how many items are read in all. If the
  // level is refused, the array comes out as "[]".
  const Limits::Level level(document_.Pdf().GetLimits());
  std::string text;
  for (std::size_t i = 0; level && i < items->GetCount() && steps-- > 0; ++i) {
    const std::string item = TextOfList((*items)[i], source, steps);
    if (!item.empty()) text += text.empty() ? item : ' ' + item;
  }
  // The brackets are written for an empty array too, so inner arrays keep their place.
  return '[' + text + ']';
}

// The text has room for one category and one layer in each application.
std::string qvDocumentLayers::TextOfApplications(const Configuration& dictionary) const {
  constexpr std::size_t longest = 1 << 24;
  std::string text;
  // An application for View with the categories View and Zoom and two layers becomes four
  // applications in the text: both categories for the first layer, then both for the second. As
  // this multiplies, no more is added once the text has reached 16,777,216 bytes.
  ForEachApplied(dictionary.AS, [&](const Application& application, const qvPDFProperties* group) {
    const LayerEntry* const entry = FindEntry(group);
    for (std::size_t c = 0; entry && c < application.Category.GetCount() && text.size() < longest;
         ++c) {
      text.append(text.empty() ? "Event:" : "|Event:").append(application.Event);
      text.append(";Category:").append(application.Category[c]);
      text.append(";Layers:").append(entry->object->GetLayerID().ToUTF8()).append(";");
    }
  });
  return text;
}

// ---- Writing ----

void qvDocumentLayers::Write() {
  ReadOnce();
  if (lacks_parts_) return;  // no file is made without them
  // Unused groups go first, while the lists still name them. The remaining ones are listed after
  // WriteLayers, because that may replace ON, OFF and the usage applications with what the
  // attributes say, which would drop these groups.
  DropUnusedGroups();
  WriteLayers();
  // The lists that hosts see know nothing of these groups.
  for (const auto& [visibility, group] : visibility_groups_)
    ListGroup(visibility, group);
}

void qvDocumentLayers::WriteLayers() {
  // Returns before Need, so a document without configurations gets no optional content from here.
  if (configurations_.empty()) return;
  auto& all = Need(document_.Pdf().GetCatalog().OCProperties);
  for (ConfigurationEntry& entry : configurations_) {
    // Nothing in written means that the entry was neither read from the file nor written yet, so
    // its dictionary still has to be linked. WriteConfiguration fills it, and the next Write does
    // not add the dictionary again.
    const bool is_new = entry.written.empty();
    if (is_new && &entry == &configurations_.front()) {
      all.D.Set(entry.dictionary);
    } else if (is_new) {
      all.Configs.Add(entry.dictionary);
    }
    WriteConfiguration(entry);
  }
  // The layers come after the configurations: WriteLayer may add groups to the usage applications
  // of the first one, and WriteConfiguration would remove them again when ConfigAS has changed.
  for (LayerEntry& entry : layers_) {
    if (entry.written.empty()) all.OCGs.Add(entry.dictionary);
    WriteLayer(entry);
  }
}

void qvDocumentLayers::WriteLayer(LayerEntry& entry) {
  const qvLayer& layer = *entry.object;
  qvPDFProperties& group = *entry.dictionary;
  const auto change_of = [&](std::u16string_view name) {
    return ChangeOf(layer, entry.written, name);
  };
  if (const AttributeValue name = change_of(u"DisplayName"); !name.IsEmpty()) {
    Assign(group.Name, name);
    group.SetKeyModified("Name");
  }
  for (const UsageRow& changed : usage_rows) {
    const AttributeValue value = change_of(changed.attribute);
    if (value.IsEmpty()) continue;
    Usage& usage = Need(group.Usage);
    changed.write(usage, value);
    // An entry is of no use to readers without its other keys.
    for (const UsageRow& row : usage_rows) {
      // Keys that are there already are kept. When only ZoomMax was changed and the entry lacks a
      // minimum, the layer's current ZoomMin is written with it.
      if (row.entry == changed.entry && row.read(usage).IsEmpty())
        row.write(usage, ChangeOf(layer, {}, row.attribute));
    }
  }
  // A new layer gets both states even if it has none of its own. The test has to come before the
  // values are recorded at the end.
  const bool is_new = entry.written.empty();
  if (is_new || layer.HasOwnPrintState()) {
    Need(Need(group.Usage).Print).PrintState = layer.IsPrinted() ? "ON" : "OFF";
    // The state alone has no effect until an application of the configuration names the group for
    // this event.
    ApplyUsage(entry.dictionary, *configurations_.front().dictionary, "Print");
  }
  if (is_new || layer.HasOwnExportState()) {
    Need(Need(group.Usage).Export).ExportState = layer.IsExported() ? "ON" : "OFF";
    ApplyUsage(entry.dictionary, *configurations_.front().dictionary, "Export");
  }
  entry.written = ValuesOf(layer);
}

// Has readers switch the group by its state for the event.
void qvDocumentLayers::ApplyUsage(const qvRef<qvPDFProperties>& group, Configuration& configuration,
                                  std::string_view event) {
  qvPDFObjArray<Application>& applications = configuration.AS;
  Application* fitting = nullptr;
  for (std::size_t i = 0; i < applications.GetCount(); ++i) {
    Application* const application = applications.Get(i);
    if (!application || !GoesByState(*application, event)) continue;
    if (Has(application->OCGs, group.get())) return;
    // Only an application with the event as its single category will do. With a second one, such
    // as Zoom, the group would also be switched by that.
    if (application->Category.GetCount() == 1) fitting = application;
  }
  if (!fitting) {
    const auto made = qvMakeRef<Application>();
    made->Event = event;
    made->Category.Add(event);
    applications.Add(made);
    fitting = made.get();
  }
  // Reached only when no application that goes by state for the event names the group yet, so it
  // is not listed twice there.
  fitting->OCGs.Add(group);
}

// ---- "Hidden" and "Visible" ----

// Ends with the first that the test wants, of the object or of a cell in it.
template <class Test>
static bool FindVisibility(const qvPDFObject& object, const Test& test) {
  // The test is called for the object first and then for the cells of a table, until it returns
  // true. A test that always returns false visits them all.
  if (test(qvVisibilityOf(object))) return true;
  const auto* const table = dynamic_cast<const qvTable*>(&object);
  return table && std::ranges::any_of(table->GetGrid().GetRows(), [&](const auto& row) {
           return std::ranges::any_of(
               row->GetCells(), [&](const auto& cell) { return test(row->VisibilityOf(*cell)); });
         });
}

void qvPrepareVisibilityGroups(qvReportDoc& document) {
  for (const qvRef<qvReportPage>& page : document.GetKnownPages()) {
    for (const qvRef<qvPDFObject>& object : page->PeekObjects()) {
      // IsUsed passes over annotations as well. Both have to look at the same objects, or a group
      // made here could be dropped as unused.
      if (object->IsAnnotation()) continue;
      FindVisibility(*object, [&](const qvVisibility& visibility) {
        // The call is made for its effect: it makes and lists the group if there is none. The
        // usual visibility needs no group.
        if (!visibility.IsUsual()) document.GetLayers().GetGroup(visibility);
        return false;
      });
    }
  }
}

// The result refers into visibility_groups_, so it holds only until an entry is added or removed
// there. Copy it to keep it.
const qvRef<qvPDFProperties>& qvDocumentLayers::GetGroup(const qvVisibility& visibility) {
  const auto known = std::ranges::find(visibility_groups_, visibility,
                                       [](const auto& entry) { return entry.first; });
  if (known != visibility_groups_.end()) return known->second;
  const qvRef<qvPDFProperties> group = qvMakeVisibilityGroup(visibility);
  visibility_groups_.emplace_back(visibility, group);
  ListGroup(visibility, group);
  return visibility_groups_.back().second;
}

// In the document's own catalog, as contents go on naming the group: also copies of pages do.
void qvDocumentLayers::ListGroup(const qvVisibility& visibility,
                                 const qvRef<qvPDFProperties>& group) {
  auto& all = Need(document_.Pdf().GetCatalog().OCProperties);
  // The tests for what is already listed allow Write to call this for the same group again and
  // again.
  if (!Has(all.OCGs, group.get())) all.OCGs.Add(group);
  Configuration& view = all.GetConfiguration();
  // Only an exception to the base state is listed. With the base state ON, a hidden group goes to
  // OFF and a visible one to neither list; with the base state OFF, a visible one goes to ON.
  const bool is_usually_off = view.BaseState == "OFF";
  Groups& others = is_usually_off ? view.ON : view.OFF;
  if (visibility.IsHidden() != is_usually_off && !Has(others, group.get())) others.Add(group);
  for (const char* const event : {"View", "Print"})
    ApplyUsage(group, view, event);
}

// What an undo has taken back shall leave no trace.
void qvDocumentLayers::DropUnusedGroups() {
  auto& link = document_.Pdf().GetCatalog().OCProperties;
  std::erase_if(visibility_groups_, [&](const auto& entry) {
    const auto& [visibility, group] = entry;
    // A group that came from a file stays, even if no object on a known page uses it.
    if (!link.Get() || group->GetSource() || IsUsed(visibility)) return false;
    link->OCGs.Remove(group.get());
    Configuration& view = link->GetConfiguration();
    view.ON.Remove(group.get());
    view.OFF.Remove(group.get());
    // Goes backwards, because removing an application moves up those behind it.
    for (std::size_t i = view.AS.GetCount(); i-- > 0;) {
      Application* const application = view.AS.Get(i);
      // Remove has to run before IsEmpty. An application that was empty before and never named the
      // group stays.
      if (application && application->OCGs.Remove(group.get()) && application->OCGs.IsEmpty())
        view.AS.RemoveAt(i);
    }
    // Optional content that was not read from a file goes with its last group. view refers into it
    // and may not be used after this.
    if (link->OCGs.IsEmpty() && !link->GetSource()) link.Clear();
    return true;
  });
}

bool qvDocumentLayers::IsUsed(const qvVisibility& visibility) const {
  const auto is_shown_so = [&](const qvRef<qvPDFObject>& object) {
    return !object->IsAnnotation() &&
           FindVisibility(*object, [&](const qvVisibility& one) { return one == visibility; });
  };
  // Of a copy, say: nobody knows what it holds.
  const auto is_new = [](const auto& entry) {
    // A resource without a source was not read from a file. One such resource on a page makes
    // every group count as used, so that a group which is still named is not removed.
    const auto* const resource =
        dynamic_cast<const qvPDFResource*>(entry.second.GetValue().GetObject());
    return resource && !resource->GetSource();
  };
  return std::ranges::any_of(document_.GetKnownPages(), [&](const qvRef<qvReportPage>& page) {
    return std::ranges::any_of(page->PeekObjects(), is_shown_so) ||
           (page->Pdf() && std::ranges::any_of(page->Pdf()->GetResourceMap().GetLinks(), is_new));
  });
}

void qvDocumentLayers::WriteConfiguration(ConfigurationEntry& entry) {
  const qvLayerConfig& object = *entry.object;
  Configuration& dictionary = *entry.dictionary;
  // Filled anew by each call of has_changed, so it has to be used before the next call.
  AttributeValue value;
  const auto has_changed = [&](std::u16string_view name) {
    value = ChangeOf(object, entry.written, name);
    return !value.IsEmpty();
  };
  if (has_changed(u"ConfigName")) Assign(dictionary.Name, value);
  if (has_changed(u"ConfigCreator")) Assign(dictionary.Creator, value);
  if (has_changed(u"ConfigBaseState")) Assign(dictionary.BaseState, value);
  if (has_changed(u"ConfigList")) Assign(dictionary.ListMode, value);
  if (has_changed(u"ConfigIntent")) {
    // All intents of the file are replaced by the one that the attribute holds, but only when it
    // was changed.
    dictionary.Intent.RemoveAll();
    dictionary.Intent.Add(qvName(value.ToString().ToUTF8()));
  }
  if (has_changed(u"ConfigON")) dictionary.ON.SetValues(GroupsOf(object.GetLayersOn().items));
  if (has_changed(u"ConfigOFF")) dictionary.OFF.SetValues(GroupsOf(object.GetLayersOff().items));
  if (has_changed(u"ConfigLocked"))
    dictionary.Locked.SetValues(GroupsOf(object.GetLockedLayers().items));
  // Goes through the text again instead of GetOrder, whose flat list has lost the nesting and the
  // titles.
  if (has_changed(u"ConfigOrder")) dictionary.Order = ListOfText(value.ToString());
  if (has_changed(u"ConfigRBGroups")) {
    // A plain list is one set of layers that exclude each other.
    const CVariantArray sets = ListOfText(value.ToString());
    // "[(a) (b)]" gives the items a and b and is wrapped into [[a b]], while "[[(a) (b)] [(c)
    // (d)]]" already holds sets and stays as it is.
    const bool is_plain = !sets.IsEmpty() && !sets[0].GetArray();
    dictionary.RBGroups = is_plain ? CVariantArray{qvVariant::Array(sets)} : sets;
  }
  if (has_changed(u"ConfigAS")) {
    dictionary.AS.RemoveAll();
    for (const qvLayerUsageApplication& wanted : object.GetUsageApplications().items) {
      // An empty text gives one empty application, which ends here; an emptied attribute so leaves
      // no applications.
      if (wanted.event.empty() || wanted.categories.empty()) continue;
      const auto application = qvMakeRef<Application>();
      application->Event = qvName(wanted.event);
      for (const qvString& category : wanted.categories)
        application->Category.Add(qvName(category.ToUTF8()));
      application->OCGs.SetValues(GroupsOf(wanted.layers));
      dictionary.AS.Add(application);
    }
  }
  entry.written = ValuesOf(object);
}

CVariantArray qvDocumentLayers::GroupsOf(const std::vector<qvLayer*>& layers) const {
  CVariantArray groups;
  for (const qvLayer* const layer : layers)
    groups.Add(qvVariant::Object(FindProperties(layer->GetLayerID())));
  return groups;
}

// With its nesting. A string that is no id is a title where it begins an inner list.
CVariantArray qvDocumentLayers::ListOfText(const qvString& text) const {
  constexpr std::size_t deepest = 64;
  const std::string bytes = text.ToUTF8();
  qvPDFLexer lexer(bytes);
  // The first array is only a holder for what is read; the outermost array of the text becomes an
  // item in it.
  std::vector<CVariantArray> open(1);
  const auto close = [&] {
    // The inner array is moved out before it is popped, as only then is its parent the last one
    // and can take it.
    qvVariant inner = qvVariant::Array(std::move(open.back()));
    open.pop_back();
    open.back().Add(std::move(inner));
  };
  do {
    const PDFToken token = lexer.NextToken();
    // Stops when 64 arrays are open within each other; what was read until then is kept.
    if (token == PDFToken::End || open.size() > deepest) break;
    if (token == PDFToken::ArrayStart) open.emplace_back();
    // A closing bracket with no array open is ignored, so the holder stays in place.
    if (token == PDFToken::ArrayEnd && open.size() > 1) close();
    if (token != PDFToken::Name && token != PDFToken::String) continue;
    const qvString word = qvString::FromUTF8(lexer.GetText());
    if (FindLayer(word)) {
      // Looked up first, so a word that is the id of a layer is never taken for a title.
      open.back().Add(qvVariant::Object(FindProperties(word)));
    } else if (token == PDFToken::String && open.size() > 2 && open.back().IsEmpty()) {
      open.back().Add(qvVariant::Text(word));
    }
  } while (open.size() > 1);
  // Closes what the text left open, so a list that breaks off still gives the items read so far.
  while (open.size() > 1)
    close();
  const CVariantArray& all = open.front();
  // Takes the outermost array out of the holder. A single item without brackets has no such array,
  // and the holder itself is then the list.
  return !all.IsEmpty() && all[0].GetArray() ? *all[0].GetArray() : all;
}
