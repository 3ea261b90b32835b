// The layers of a document and their configurations: objects for hosts, made from the file's
// optional content when somebody first asks. Drawing follows the objects at once; the file gets
// what differs from it when the document is saved, so untouched entries go back as they were.
//
// Objects on pages name what decides about them by an id: that of a layer, or that of a condition
// on several layers, which hosts don't find among the layers.
#pragma once

#include <array>
#include <cstddef>
#include <unordered_map>
#include <utility>
#include <vector>

#include "pdf/document/layers/optional_content.h"
#include "pdf/syntax/reading/made_once.h"
#include "report/layers/layer.h"
#include "report/layers/layer_config.h"
#include "report/objects/visibility.h"

class qvDocumentLayers {
 public:
  explicit qvDocumentLayers(qvReportDoc& document) : document_(document) {}

  // Takes in the groups that the catalog has gained; configurations are read anew.
  void Read();
  // Until all of them could be read.
  void ReadOnce();
  void Write();

  AttributeValue::Objects ListLayers() const;
  // The first one is the default, with which readers open the document.
  AttributeValue::Objects ListConfigurations() const;
  // A layer without an id gets one.
  void Add(qvRef<qvLayer> layer);
  std::size_t AddConfiguration(const qvString& name);
  // Everything is shown afterwards.
  void Clear();

  // ---- Ids ----
  // In any case; null when there is none.
  qvLayer* FindLayer(const qvString& id) const;
  // The group or condition with that id.
  qvRef<qvPDFProperties> FindProperties(const qvString& id) const;
  // Empty for properties that decide nothing.
  qvString GetId(qvPDFProperties& properties);
  // For what is shown only while both are.
  qvString JoinIds(const qvString& outer, const qvString& inner);
  // The wanted one; for a layer that was given none, or the name of another, one that is free.
  qvString MakeName(const qvString& wanted) const;

  // ---- For objects that go into another document ----
  struct Look {
    qvString name;
    std::array<bool, 3> is_shown = {};  // by DrawingPurpose
  };
  Look Describe(const qvString& id) const;
  // The id of a layer that looks so; one is made when there is none.
  qvString NeedLayer(const Look& look);

  // ---- "Hidden" and "Visible" of objects (visibility.h) ----
  // The group in which a file shows what has these values.
  const qvRef<qvPDFProperties>& GetGroup(const qvVisibility& visibility);

  // ---- What is shown ----
  bool IsShown(const qvPDFProperties& properties, DrawingPurpose purpose) const;
  bool IsShown(const qvString& id, DrawingPurpose purpose) const;
  // While one lives, nothing is hidden from who reads the pages.
  class ShowingAll {
   public:
    explicit ShowingAll(qvDocumentLayers& layers)
        : shows_all_(layers.shows_all_), before_(std::exchange(shows_all_, true)) {}
    ~ShowingAll() { shows_all_ = before_; }
    ShowingAll(const ShowingAll&) = delete;
    ShowingAll& operator=(const ShowingAll&) = delete;

   private:
    bool& shows_all_;
    bool before_;
  };
  bool ShowsAll() const { return shows_all_; }

  // A layer's "ViewState" and the lists of the default configuration say the same: these are
  // called when the one or the other has changed.
  void FollowLayer(const qvLayer& layer);
  void FollowConfiguration(const qvLayerConfig& configuration);

 private:
  using Configuration = qvPDFOptionalContentConfigurationDictionary;
  // An object, what stands for it in the file, and the values of its attributes as that has them.
  template <class Object, class Dictionary>
  struct Entry {
    qvRef<Object> object;
    qvRef<Dictionary> dictionary;
    std::vector<AttributeValue> written = {};  // empty = it is new
  };
  struct LayerEntry : Entry<qvLayer, qvPDFProperties> {
    // Whether readers go by its own state for printing and exporting, not by what they show.
    bool has_print_state = false;
    bool has_export_state = false;
  };
  using ConfigurationEntry = Entry<qvLayerConfig, Configuration>;

  void ReadLayer(qvPDFProperties& group);
  void ReadConfiguration(Configuration& dictionary);
  void ReadUsageApplications(const Configuration& dictionary);
  void WriteLayers();
  void WriteLayer(LayerEntry& entry);
  void WriteConfiguration(ConfigurationEntry& entry);
  void ApplyUsage(const qvRef<qvPDFProperties>& group, Configuration& configuration,
                  std::string_view event);
  void ListGroup(const qvVisibility& visibility, const qvRef<qvPDFProperties>& group);
  void DropUnusedGroups();
  bool IsUsed(const qvVisibility& visibility) const;

  // Lists of groups as the attributes of configurations give them, and back.
  std::string TextOfList(const qvVariant& list, qvPDFSource* source, int& steps) const;
  std::string TextOfApplications(const Configuration& dictionary) const;
  CVariantArray ListOfText(const qvString& text) const;
  CVariantArray GroupsOf(const std::vector<qvLayer*>& layers) const;

  void Keep(LayerEntry entry);
  qvString MakeId(std::string_view prefix);
  const LayerEntry* FindEntry(const qvPDFProperties* group) const;
  bool IsOn(const qvPDFProperties& group, DrawingPurpose purpose) const;

  qvReportDoc& document_;  // owns this
  std::vector<LayerEntry> layers_;
  std::vector<ConfigurationEntry> configurations_;
  std::unordered_map<const qvPDFProperties*, std::size_t> layer_of_group_;
  std::unordered_map<std::u16string, qvRef<qvPDFProperties>> properties_of_id_;  // in lower case
  std::unordered_map<const qvPDFProperties*, qvString> id_of_condition_;
  std::unordered_map<std::u16string, qvString> joined_ids_;
  std::vector<std::pair<qvVisibility, qvRef<qvPDFProperties>>> visibility_groups_;
  qvMadeOnce is_read_;
  bool lacks_parts_ = false;
  int ids_made_ = 0;
  bool shows_all_ = false;
};

// Before a save: conversions to standards look at the groups that there are.
void qvPrepareVisibilityGroups(qvReportDoc& document);
