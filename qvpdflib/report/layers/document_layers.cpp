/*
 * Keeps a document's layer objects beside the PDF groups they stand for, gives ids to groups and
 * conditions, and answers whether content is shown for a purpose. An id leads through
 * properties_of_id_ to a dictionary, and from there through layer_of_group_ to an index into
 * layers_, so these have to change together, as in Keep and Clear. IsShown has a dictionary work
 * out its visibility by asking IsOn about its groups. The functions of qvReportDoc at the end come
 * in through GetLayers, which creates the lists on first use.
 */
#include "report/layers/document_layers.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/catalog.h"
#include "platform/text.h"
#include "report/document/report_doc.h"

namespace {

// Ids match in any case: "Layer1" and "LAYER1" share one key, so whatever touches
// properties_of_id_ has to use it.
std::u16string KeyOfId(const qvString& id) {
  std::u16string key = id.ToWide();
  std::ranges::transform(key, key.begin(), ToLower);
  return key;
}

}  // namespace

// ---- The lists ----

AttributeValue::Objects qvDocumentLayers::ListLayers() const {
  AttributeValue::Objects all;
  for (const LayerEntry& entry : layers_)
    all.emplace_back(entry.object);
  return all;
}

AttributeValue::Objects qvDocumentLayers::ListConfigurations() const {
  AttributeValue::Objects all;
  for (const ConfigurationEntry& entry : configurations_)
    all.emplace_back(entry.object);
  return all;
}

// The index is taken before the push, so size() is the place the entry is about to get: 2 for the
// third layer. Taking a single entry out of layers_ would make later indices wrong.
void qvDocumentLayers::Keep(LayerEntry entry) {
  layer_of_group_[entry.dictionary.get()] = layers_.size();
  properties_of_id_[KeyOfId(entry.object->GetLayerID())] = entry.dictionary;
  layers_.push_back(std::move(entry));
}

void qvDocumentLayers::Add(qvRef<qvLayer> layer) {
  // A taken id is replaced, too, as the new layer would otherwise push the old one out of
  // properties_of_id_.
  if (layer->GetLayerID().IsEmpty() || FindProperties(layer->GetLayerID()))
    layer->SetLayerID(MakeId("Layer"));
  layer->SetDocument(&document_);
  auto group = qvMakeRef<qvPDFProperties>();
  group->Type = "OCG";
  // Both flags are true, so a new layer goes by its own PrintState and ExportState from the start,
  // not by what the screen shows.
  Keep({{layer, std::move(group)}, true, true});
  if (configurations_.empty()) AddConfiguration(qvString::FromBytes("Default"));
  configurations_.front().object->AddToOrder(*layer);
  // Comes last, as it acts only on a layer that its id finds, and only when there is a default
  // configuration.
  FollowLayer(*layer);
}

std::size_t qvDocumentLayers::AddConfiguration(const qvString& name) {
  const std::size_t index = configurations_.size();
  auto configuration = qvMakeRef<qvLayerConfig>(&document_);
  configuration->SetConfigName(
      name.IsEmpty() ? qvString::FromBytes("Cfg" + std::to_string(index + 1)) : name);
  configurations_.push_back({std::move(configuration), qvMakeRef<Configuration>()});
  return index;
}

// Contents go on naming the groups, but readers show what belongs to none that the catalog lists.
void qvDocumentLayers::Clear() {
  auto& properties = document_.Pdf().GetCatalog().OCProperties;
  // Contents go on marking what lay in them, so their names have to go by themselves.
  for (std::size_t i = 0; properties && i < properties->OCGs.GetCount(); ++i) {
    if (qvPDFProperties* const group = properties->OCGs.Get(i)) group->Name = {};
  }
  properties.Clear();
  // The ids of conditions go together with properties_of_id_, or JoinIds and GetId would hand out
  // ids that FindProperties no longer knows. ids_made_ goes on counting, so new layers don't get
  // ids that remain on objects.
  layer_of_group_.clear();
  id_of_condition_.clear();
  properties_of_id_.clear();
  joined_ids_.clear();
  layers_.clear();
  configurations_.clear();
  for (const auto& [visibility, group] : visibility_groups_)
    ListGroup(visibility, group);
}

// ---- Ids ----

// No id comes twice: objects may still carry that of a layer that is gone.
qvString qvDocumentLayers::MakeId(std::string_view prefix) {
  for (;;) {
    qvString id = qvString::FromBytes(std::string(prefix) + std::to_string(++ids_made_));
    if (!FindProperties(id)) return id;
  }
}

const qvDocumentLayers::LayerEntry* qvDocumentLayers::FindEntry(
    const qvPDFProperties* group) const {
  // A null group has no entry, which FindLayer relies on for unknown ids. The pointer returned
  // holds only until layers_ grows.
  const auto found = layer_of_group_.find(group);
  return found == layer_of_group_.end() ? nullptr : &layers_[found->second];
}

qvRef<qvPDFProperties> qvDocumentLayers::FindProperties(const qvString& id) const {
  const auto found = properties_of_id_.find(KeyOfId(id));
  return found == properties_of_id_.end() ? nullptr : found->second;
}

qvLayer* qvDocumentLayers::FindLayer(const qvString& id) const {
  const LayerEntry* const entry = FindEntry(FindProperties(id).get());
  return entry ? entry->object.get() : nullptr;
}

qvString qvDocumentLayers::GetId(qvPDFProperties& properties) {
  if (const LayerEntry* const entry = FindEntry(&properties)) return entry->object->GetLayerID();
  if (!properties.IsMembership()) return {};
  // A condition gets its id when first asked for and keeps it. The reference in properties_of_id_
  // keeps the dictionary alive, so its address stays good as a key here.
  qvString& id = id_of_condition_[&properties];
  if (id.IsEmpty()) {
    id = MakeId("Condition");
    properties_of_id_[KeyOfId(id)] = qvRef<qvPDFProperties>(&properties);
  }
  return id;
}

qvString qvDocumentLayers::JoinIds(const qvString& outer, const qvString& inner) {
  const qvRef<qvPDFProperties> first = FindProperties(outer);
  const qvRef<qvPDFProperties> second = FindProperties(inner);
  // An id that leads nowhere hides nothing, so the other one decides alone.
  if (!first || first == second) return inner;
  if (!second) return outer;
  qvString& id = joined_ids_[KeyOfId(outer) + u' ' + KeyOfId(inner)];
  if (!id.IsEmpty()) return id;
  const auto both = qvMakeRef<qvPDFProperties>();
  both->Type = "OCMD";
  both->VE.Add(qvVariant::Name("And"));
  for (const auto& part : {first, second}) {
    qvVariant expression = part->ToExpression();
    if (!expression.IsEmpty()) both->VE.Add(std::move(expression));
  }
  // For readers that know no expressions.
  both->P = "AllOn";
  for (const auto& part : {first, second}) {
    // OCGs may list only groups, so a part that is itself a condition is left to VE.
    if (part->IsGroup()) both->OCGs.Add(part);
  }
  return id = GetId(*both);
}

qvString qvDocumentLayers::MakeName(const qvString& wanted) const {
  qvString name = wanted;
  const auto has_it = [&](const LayerEntry& entry) {
    return entry.object->GetDisplayName().IsEqual(name);
  };
  // A taken name is dropped, not extended: if "Text" exists, "Layer-1" is tried, then "Layer-2".
  // has_it refers to name itself, so each round tests the newest candidate.
  for (int number = 1; name.IsEmpty() || std::ranges::any_of(layers_, has_it); ++number)
    name = qvString::FromBytes("Layer-" + std::to_string(number));
  return name;
}

// ---- For other documents ----

namespace {

constexpr DrawingPurpose purposes[] = {DrawingPurpose::View, DrawingPurpose::Print,
                                       DrawingPurpose::Export};

}  // namespace

qvDocumentLayers::Look qvDocumentLayers::Describe(const qvString& id) const {
  Look look;
  const qvRef<qvPDFProperties> properties = FindProperties(id);
  if (properties) look.name = properties->Name;
  // The object's name goes before the file's, which is brought up to date only on saving. An
  // unknown id gives an empty name that is shown for all purposes.
  if (const qvLayer* const layer = FindLayer(id)) look.name = layer->GetDisplayName();
  for (const DrawingPurpose purpose : purposes)
    look.is_shown[static_cast<std::size_t>(purpose)] = IsShown(id, purpose);
  return look;
}

qvString qvDocumentLayers::NeedLayer(const Look& look) {
  // The name alone isn't enough: a layer of the same name that prints differently is passed over,
  // and a new one is made.
  for (const LayerEntry& entry : layers_) {
    const auto agrees = [&](DrawingPurpose purpose) {
      return IsShown(*entry.dictionary, purpose) ==
             look.is_shown[static_cast<std::size_t>(purpose)];
    };
    if (entry.object->GetDisplayName().IsEqual(look.name) && std::ranges::all_of(purposes, agrees))
      return entry.object->GetLayerID();
  }
  const qvString id = document_.AddLayer(look.name);
  // The next object finds it by its name, which a layer of another look may have, too.
  if (!look.name.IsEmpty()) FindLayer(id)->SetDisplayName(look.name);
  // Indexed by DrawingPurpose, like is_shown. Setting attributes, not members, brings the default
  // configuration along and marks the print and export states as the layer's own.
  constexpr std::u16string_view states[] = {u"ViewState", u"PrintState", u"ExportState"};
  for (const DrawingPurpose purpose : purposes) {
    const auto index = static_cast<std::size_t>(purpose);
    FindLayer(id)->SetAttribute(states[index],
                                qvString::FromBytes(look.is_shown[index] ? "ON" : "OFF"));
  }
  return id;
}

// ---- What is shown ----

bool qvDocumentLayers::IsOn(const qvPDFProperties& group, DrawingPurpose purpose) const {
  const LayerEntry* const entry = FindEntry(&group);
  // Not a layer: either a group made for "Visible" and "Hidden" of objects, or an unlisted one,
  // which counts as on.
  if (!entry) {
    const std::optional<qvVisibility> visibility = qvReadVisibility(group);
    return !visibility || qvIsShown(document_, *visibility, purpose);
  }
  const qvLayer& layer = *entry->object;
  // Without a print state from the file or a host, printing falls through to the last line and
  // follows the screen; exporting does likewise.
  if (purpose == DrawingPurpose::Print && (entry->has_print_state || layer.HasOwnPrintState()))
    return layer.IsPrinted();
  const bool is_export = purpose == DrawingPurpose::Export || purpose == DrawingPurpose::ViewExport;
  if (is_export && (entry->has_export_state || layer.HasOwnExportState()))
    return layer.IsExported();
  return !layer.IsHidden();
}

bool qvDocumentLayers::IsShown(const qvPDFProperties& properties, DrawingPurpose purpose) const {
  if (shows_all_) return true;
  // Conditions on groups that the catalog doesn't list decide nothing: joined files may have some.
  bool decides = false;
  // Example: a condition "not A" with A unlisted. IsOn calls A on, so the condition fails, but
  // decides stays false and the content is shown.
  const bool is_shown = properties.IsShown([&](const qvPDFProperties& group) {
    decides |= FindEntry(&group) || qvReadVisibility(group);
    return IsOn(group, purpose);
  });
  return is_shown || !decides;
}

bool qvDocumentLayers::IsShown(const qvString& id, DrawingPurpose purpose) const {
  const qvRef<qvPDFProperties> properties = FindProperties(id);
  return !properties || IsShown(*properties, purpose);
}

void qvDocumentLayers::FollowLayer(const qvLayer& layer) {
  // A layer that isn't in the list yet, or whose id finds another one, mustn't change the
  // configuration.
  if (FindLayer(layer.GetLayerID()) != &layer || configurations_.empty()) return;
  configurations_.front().object->Switch(layer, layer.OpensShown());
}

void qvDocumentLayers::FollowConfiguration(const qvLayerConfig& configuration) {
  if (configurations_.empty() || configurations_.front().object.get() != &configuration) return;
  // The list names the exceptions. If all begin on, a listed layer gets true != true and opens
  // hidden; otherwise it gets false != true and opens shown.
  const bool is_usually_on = configuration.BeginsWithAllOn();
  const std::vector<qvLayer*> listed =
      (is_usually_on ? configuration.GetLayersOff() : configuration.GetLayersOn()).items;
  const std::unordered_set<const qvLayer*> others(listed.begin(), listed.end());
  for (const LayerEntry& entry : layers_)
    entry.object->SetOpensShown(is_usually_on != others.contains(entry.object.get()));
}

// ---- The document's side ----

qvDocumentLayers& qvReportDoc::GetLayers() {
  // A template has a parent, but a file of its own.
  qvReportDoc* const parent = GetParentDocument();
  if (parent && usage_ != DocumentUsage::Top) return parent->GetLayers();
  if (!layers_) layers_ = std::make_unique<qvDocumentLayers>(*this);
  layers_->ReadOnce();
  return *layers_;
}

qvString qvReportDoc::AddLayer(const qvString& name) {
  const auto layer = qvMakeRef<qvLayer>(this);
  // The name is chosen before Add, so the layer isn't compared with itself; a missing id is filled
  // in only by Add.
  layer->SetDisplayName(GetLayers().MakeName(name));
  GetLayers().Add(layer);
  ObjectChanged(*layer);
  return layer->GetLayerID();
}

std::size_t qvReportDoc::AddLayerConfiguration(const qvString& name) {
  SetModified(true);
  return GetLayers().AddConfiguration(name);
}

void qvReportDoc::ClearLayers() {
  GetLayers().Clear();
  ObjectChanged(*this);
}

qvString qvReportDoc::GetLayerId(const qvPDFProperties& properties) {
  return GetLayers().GetId(const_cast<qvPDFProperties&>(properties));
}

qvString qvReportDoc::JoinLayerIds(const qvString& outer, const qvString& inner) {
  return outer.IsEmpty() ? inner : GetLayers().JoinIds(outer, inner);
}

qvRef<qvPDFResource> qvReportDoc::FindLayerGroup(const qvString& id) {
  return GetLayers().FindProperties(id);
}

bool qvReportDoc::IsLayerShown(const qvString& id, DrawingPurpose purpose) {
  // Content without an id is on no layer, so the layers needn't be read for it.
  return id.IsEmpty() || GetLayers().IsShown(id, purpose);
}

bool qvReportDoc::IsLayerShown(const qvPDFProperties& layer, DrawingPurpose purpose) {
  return GetLayers().IsShown(layer, purpose);
}

const qvRef<qvPDFProperties>& qvReportDoc::GetVisibilityGroup(const qvVisibility& visibility) {
  return GetLayers().GetGroup(visibility);
}
