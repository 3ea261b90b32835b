// Resources: the objects that page contents and forms call by name (fonts, pictures, colour
// spaces, patterns ...), and the maps in which the names are looked up.
//
// A name holds only where it stands: F1 of one page is not F1 of the next. So a map says under
// which name it knows a resource; the resource's own name is only a proposal.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "pdf/syntax/coreobject.h"

// The numbers also stand in the engine's interfaces.
enum class ResourceType {
  Font = 0,
  Pattern = 1,
  XObject = 2,
  ColorSpace = 3,
  ExtGState = 4,
  Properties = 5,
  Shading = 6
};
constexpr int resource_type_count = 7;

// "XObject": the key in a Resources dictionary.
std::string_view qvResourceCategoryName(ResourceType type);
// "Im": what the names of new resources begin with.
std::string_view qvResourceKeyPrefix(ResourceType type);
// By category name, whatever the case, or by key prefix; false for others.
bool qvFindResourceType(std::string_view name, ResourceType& type);

class qvPDFResource;

// Resources by category and name.
class qvResourceMap {
 public:
  struct Key {
    ResourceType type;
    std::string name;
    friend auto operator<=>(const Key&, const Key&) = default;
  };

  qvPDFResource* Lookup(std::string_view name, ResourceType type) const;
  // Replaces what had the name in the same category.
  void SetAt(std::string_view name, qvRef<qvPDFResource> resource);
  void RemoveResource(std::string_view name, ResourceType type);
  void RemoveAll() { resources_.clear(); }
  bool IsEmpty() const { return resources_.empty(); }
  std::size_t GetCount() const { return resources_.size(); }
  // Key and resource, by category and name.
  auto begin() const { return resources_.begin(); }
  auto end() const { return resources_.end(); }
  // A name that is free in the category: "Im7".
  std::string MakeName(ResourceType type) const;

 private:
  std::map<Key, qvRef<qvPDFResource>> resources_;
};

class qvPDFResource : public qvPDFCoreObject {
 public:
  // The name under which it was met first.
  std::string_view GetId() const override { return name_; }
  void SetId(std::string_view name) { name_ = name; }

  virtual ResourceType GetResourceType() const = 0;
  std::string_view GetKeyPrefix() const { return qvResourceKeyPrefix(GetResourceType()); }
  std::string_view GetCategoryName() const { return qvResourceCategoryName(GetResourceType()); }
  // The same content, so that one object can serve both?
  virtual bool IsSameResource(const qvPDFResource& /*other*/) const { return false; }
  // Forms and patterns have a Resources entry of their own, even an empty one.
  virtual bool HasResources() const { return false; }

  // What its own content calls by name: read when first asked for.
  qvResourceMap& GetResources();

 private:
  std::string name_;
};
