// A package of parts: what DOCX and XPS files are. This base knows the parts, their types and
// their links; the packages of those formats derive from it, know where their documents begin,
// and decide in which order they read and write.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "core/packages/metro_part.h"
#include "core/packages/zip_package.h"

namespace opc {

class MetroPackage {
 public:
  MetroPackage() = default;
  virtual ~MetroPackage() = default;
  MetroPackage(const MetroPackage&) = delete;
  MetroPackage& operator=(const MetroPackage&) = delete;

  // ---- Parts ----
  // A part has its name before it is added.
  void AddPart(std::shared_ptr<MetroPart> part);
  const std::vector<std::shared_ptr<MetroPart>>& GetParts() const { return parts_; }
  // The one that was added first; null when there is none.
  std::shared_ptr<MetroPart> GetPart(const PartName& name) const;
  // The links of the package itself.
  Relationships& GetRelationships() { return relationships_; }

  // ---- Reading ----
  void ReadContentTypes(ZipReader& reader);
  // Nothing until the types were read, and for parts of unknown types.
  std::optional<ContentType> GetContentType(const PartName& name) const;
  // False when the package has no links: it leads nowhere then.
  bool ReadPackageRelationships(ZipReader& reader);
  // Reads what these links lead to and adds it. Skips what is here already, what has no bytes,
  // and what can't be served here: an unknown picture format must not cost the whole page.
  void LoadRelatedParts(const Relationships& relationships, ZipReader& reader);
  // A new part for the target of a link, not yet read or added; null when links of this type
  // have none, or lead to something unknown.
  std::shared_ptr<MetroPart> CreatePartForRelationship(const PartName& target,
                                                       RelationshipType type) const;
  // A new part for a font or a picture; null for other types. Packages that know more kinds of
  // resources add them here.
  virtual std::shared_ptr<MetroPart> CreatePartForContentType(const PartName& name) const;

  // ---- Writing ----
  // Packages with a table of types of their own ask for the common extensions only.
  void SetFixedContentTypes(bool fixed) { has_fixed_content_types_ = fixed; }
  void WriteContentTypes(ZipWriter& writer) const;
  void WritePackageRelationships(ZipWriter& writer);
  // Writes the parts that these links lead to, each of them once.
  void WriteRelatedParts(const Relationships& relationships, ZipWriter& writer) const;
  // The whole package; false when it didn't arrive.
  bool Save(ZipWriter& writer);

 protected:
  // Adds the package's own links, which every save collects anew.
  virtual void AddPackageRelationships() {}

 private:
  std::vector<std::shared_ptr<MetroPart>> parts_;
  std::unordered_map<MetroString, std::size_t> by_name_;  // the first of each name
  Relationships relationships_;
  std::optional<ContentTypeLookup> content_types_;
  bool has_fixed_content_types_ = false;
};

}  // namespace opc
