// Resources: the objects that page contents and forms call by name (fonts, pictures, colour
// spaces, patterns ...), and the maps in which the names are looked up.
//
// A name holds only where it stands: F1 of one page is not F1 of the next. So a map says under
// which name it knows a resource; the resource's own name is only a proposal.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "pdf/syntax/objects/core_object.h"

// The numbers also stand in the engine's interfaces.
enum class ResourceType {
  Font = 0,
  Pattern = 1,
  XObject = 2,
  ColorSpace = 3,
  ExtGState = 4,
  Properties = 5,
  Shading = 6,
};

// "XObject": the key in a Resources dictionary.
std::string_view qvResourceCategoryName(ResourceType type);
// "Im": what the names of new resources begin with.
std::string_view qvResourceKeyPrefix(ResourceType type);
// By category name, whatever the case, or by key prefix; false for others.
bool qvFindResourceType(std::string_view name, ResourceType& type);

class qvPDFResource;

// A Resources dictionary: resources by category and name, each read when it is first looked up.
class qvResourceMap {
 public:
  struct Key {
    ResourceType type;
    std::string name;
    friend auto operator<=>(const Key&, const Key&) = default;
  };

  // What a file says: a dictionary, or a reference to one.
  void SetValue(qvVariant value, qvPDFSource* source);

  // Null when the name is not known, or what it names can't be read.
  qvPDFResource* Lookup(std::string_view name, ResourceType type) const;
  bool Knows(std::string_view name, ResourceType type) const;
  // Replaces what had the name in the same category.
  void SetAt(std::string_view name, qvRef<qvPDFResource> resource);
  void RemoveResource(std::string_view name, ResourceType type);
  void RemoveAll() { SetValue({}, nullptr); }
  bool IsEmpty() const { return GetLinks().empty(); }
  std::size_t GetCount() const { return GetLinks().size(); }
  // A name that is free in the category: "Im7".
  std::string MakeName(ResourceType type) const;
  // Nothing new gets that name.
  void Reserve(Key key) { reserved_.insert(std::move(key)); }

  // Everything by category and name; Get of a link reads the resource.
  using Links = std::map<Key, qvPDFLink<qvPDFResource>>;
  const Links& GetLinks() const;

  // Is there anything to write, be it an empty dictionary of the file?
  bool HasValue() const { return !read_.IsEmpty() || !links_.empty(); }
  // Writes the dictionary: as the file had it while nothing changed.
  bool Write(StreamWrapper& stream) const;

 private:
  const qvVariant& Follow(const qvVariant& value, qvVariant& room) const;
  void AddCategory(std::string_view name, const qvVariant& value) const;
  Links& Change();

  // The value as it was read, and, once somebody asked, what it holds. What its file failed to give
  // is asked for again.
  qvVariant read_;
  qvWeak<qvPDFSource> source_;
  mutable bool is_listed_ = false;
  mutable Links links_;
  mutable qvDictionary others_;  // categories that nobody here knows
  bool is_changed_ = false;
  std::set<Key> reserved_;
};

// The base of everything that can stand in such a map. Classes whose content calls resources of
// its own (forms, patterns) have the row SpecialKey(id, "Resources") in their table; this class
// reads and writes it.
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
  // Forms and patterns always have a Resources entry, even an empty one.
  virtual bool HasResources() const { return false; }

  // What its own content calls by name.
  qvResourceMap& GetResources() { return resources_; }
  const qvResourceMap& GetResources() const { return resources_; }

  void Clear() override;

 protected:
  bool ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) override;
  bool WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) override;

 private:
  std::string name_;
  qvResourceMap resources_;
};
