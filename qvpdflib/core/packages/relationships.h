// The links of a part, or of the package itself, to other parts: a page to its fonts and
// pictures, a document to its structure. They are stored beside the part that has them.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/packages/metro_enum.h"
#include "core/packages/pack_uri.h"

namespace opc {

enum class RelationshipType {
  Annotations,
  SignatureCertificate,
  SignatureOrigin,
  Signature,
  DiscardControl,
  PrintTicket,
  RequiredResource,
  RestrictedFont,
  FixedRepresentation,
  Thumbnail,
  DocumentStructure,
  StoryFragments,
  CoreProperties,
};

inline constexpr MetroEnum<RelationshipType, 13> kRelationshipTypes{{
    "http://schemas.microsoft.com/metro/2005/02/rp/annotations",
    "http://schemas.microsoft.com/package/2005/06/relationships/digital-signature/certificate",
    "http://schemas.microsoft.com/package/2005/06/relationships/digital-signature/origin",
    "http://schemas.microsoft.com/package/2005/06/relationships/digital-signature/signature",
    "http://schemas.microsoft.com/xps/2005/06/discard-control",
    "http://schemas.microsoft.com/xps/2005/06/printticket",
    "http://schemas.microsoft.com/xps/2005/06/required-resource",
    "http://schemas.microsoft.com/xps/2005/06/restricted-font",
    "http://schemas.microsoft.com/xps/2005/06/fixedrepresentation",
    "http://schemas.microsoft.com/package/2005/06/relationships/metadata/thumbnail",
    "http://schemas.microsoft.com/xps/2005/06/documentstructure",
    "http://schemas.microsoft.com/xps/2005/06/storyfragments",
    "http://schemas.microsoft.com/package/2005/06/relationships/metadata/core-properties",
}};

// By the URI of the type, in its first or in its later form; nothing for others.
std::optional<RelationshipType> FindRelationshipType(std::string_view uri);

struct Relationship {
  MetroString id;
  PartName target;
  std::optional<RelationshipType> type = RelationshipType::RequiredResource;
  bool is_external = false;  // the target is no part of this package
};

class Relationships {
 public:
  Relationships() = default;
  // From the bytes of a relationships part. The base is the folder of the part that has them;
  // without one, it is the root. Throws MetroException when the bytes are no XML.
  Relationships(std::span<const std::uint8_t> xml, const PackURI& base);

  // The id of the relationship to this part, which is made when there is none yet. A part has
  // one relationship whatever its type.
  const MetroString& Add(const PartName& target, std::optional<RelationshipType> type);
  void Add(Relationship relationship);
  bool Remove(const PartName& target);

  const std::vector<Relationship>& GetArray() const { return items_; }
  const Relationship* Find(const PartName& target) const;  // null when there is none
  std::vector<Relationship> GetByType(RelationshipType type) const;

  // The content of the relationships part.
  MetroString Write() const;

 private:
  std::vector<Relationship> items_;
  std::unordered_map<MetroString, std::size_t> by_target_;  // the first of each target
  std::uint32_t last_id_ = 0;
};

}  // namespace opc
