// Optional content: layers that viewers show or hide. A group is a layer; a membership dictionary
// says how several groups decide about one piece of content; a configuration says which groups are
// on, and how viewers list them.
#pragma once

#include <functional>

#include "pdf/document/layers/usage.h"
#include "pdf/syntax/objects/resource.h"

// What a group is meant for, by which viewers can switch it.
class qvPDFOptionalContentUsageDictionary : public qvPDFCoreObject {
 public:
  qvPDFOptionalContentUsageDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<UsageCreatorInfo> CreatorInfo;
  qvPDFLink<UsageLanguage> Language;
  qvPDFLink<UsageExport> Export;
  qvPDFLink<UsageZoom> Zoom;
  qvPDFLink<UsagePrint> Print;
  qvPDFLink<UsageView> View;
  qvPDFLink<UsageUser> User;
  qvPDFLink<UsagePageElement> PageElement;
};

// What a page's content calls as a property: a group, a membership dictionary, or data about a
// piece of marked content. The same object is reached from the pages as a resource, and from the
// document as a layer, in any order; so this one class serves all three.
class qvPDFProperties : public qvPDFResource {
 public:
  qvPDFProperties() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  ResourceType GetResourceType() const override { return ResourceType::Properties; }

  bool IsGroup() const { return Type == "OCG"; }
  bool IsMembership() const { return Type == "OCMD"; }
  // Is content with these properties shown, when those groups are on?
  using IsOn = std::function<bool(const qvPDFProperties& group)>;
  bool IsShown(const IsOn& is_on) const;
  // The condition as a value that VE can hold, with objects in place of references.
  qvVariant ToExpression();

  // ---- Of a group ----
  qvString Name;
  qvArray<qvName> Intent;  // View, Design
  qvPDFLink<qvPDFOptionalContentUsageDictionary> Usage;

  // ---- Of a membership dictionary ----
  qvPDFObjArray<qvPDFProperties> OCGs;
  qvName P;          // shown when AllOn, AnyOn, AnyOff, AllOff
  CVariantArray VE;  // an expression of And, Or and Not, which goes before P
};
using qvPDFOptionalContentGroup = qvPDFProperties;
using qvPDFOptionalContentMembershipDictionary = qvPDFProperties;

// When viewers switch groups by what their usage dictionaries say.
class qvPDFUsageApplicationDictionary : public qvPDFCoreObject {
 public:
  qvPDFUsageApplicationDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Event;  // View, Print, Export
  qvPDFObjArray<qvPDFOptionalContentGroup> OCGs;
  qvArray<qvName> Category;  // entries of the usage dictionary
};

class qvPDFOptionalContentConfigurationDictionary : public qvPDFCoreObject {
 public:
  qvPDFOptionalContentConfigurationDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Name;
  qvString Creator;
  qvName BaseState;  // ON, OFF, Unchanged
  qvPDFObjArray<qvPDFOptionalContentGroup> ON;
  qvPDFObjArray<qvPDFOptionalContentGroup> OFF;
  qvArray<qvName> Intent;
  qvPDFObjArray<qvPDFUsageApplicationDictionary> AS;
  CVariantArray Order;  // the list that viewers show: groups, titles, and arrays of what is below
  qvName ListMode;      // AllPages, VisiblePages
  CVariantArray RBGroups;  // of the groups in one array, only one is on
  qvPDFObjArray<qvPDFOptionalContentGroup> Locked;
};

class qvPDFOptionalContentPropertiesDictionary : public qvPDFCoreObject {
 public:
  qvPDFOptionalContentPropertiesDictionary() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFObjArray<qvPDFOptionalContentGroup> OCGs;  // every group of the document
  qvPDFLink<qvPDFOptionalContentConfigurationDictionary> D;
  qvPDFObjArray<qvPDFOptionalContentConfigurationDictionary> Configs;

  // The default configuration, made when there is none.
  qvPDFOptionalContentConfigurationDictionary& GetConfiguration();
  // Is content with these properties shown, as the default configuration has it?
  bool IsVisible(const qvPDFProperties& properties) const;

 private:
  bool IsOn(const qvPDFOptionalContentGroup& group) const;
};

// The group or membership dictionary behind a value of that file; null for all else.
qvRef<qvPDFProperties> qvLoadOptionalContent(const qvVariant& value, qvPDFSource* source);
