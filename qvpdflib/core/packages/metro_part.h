// The parts of a package: a name, a type, links to other parts, and bytes. Parts with an inner
// structure of their own (pages, documents) derive from MetroPart where their markup is known.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/packages/content_types.h"
#include "core/packages/relationships.h"

namespace opc {

class ZipReader;
class ZipWriter;

// Bytes that several holders share and nobody changes; a copy costs two pointers.
class MetroData {
 public:
  MetroData() = default;
  explicit MetroData(std::vector<std::uint8_t> bytes);
  explicit MetroData(MetroString text);
  // Bytes that belong to an object which is kept as long as they are used.
  MetroData(std::shared_ptr<const void> owner, std::span<const std::uint8_t> bytes)
      : owner_(std::move(owner)), bytes_(bytes) {}

  std::span<const std::uint8_t> Bytes() const { return bytes_; }
  bool IsEmpty() const { return bytes_.empty(); }

 private:
  std::shared_ptr<const void> owner_;
  std::span<const std::uint8_t> bytes_;
};

class MetroPart {
 public:
  // The type of the relationships by which other parts refer to this one.
  explicit MetroPart(std::optional<RelationshipType> relationship = std::nullopt,
                     ContentType type = ContentType::PlainText)
      : relationship_(relationship), type_(type) {}
  virtual ~MetroPart() = default;

  const PartName& GetName() const { return name_; }
  void SetName(PartName name) { name_ = std::move(name); }
  ContentType GetContentType() const { return type_; }
  void SetContentType(ContentType type) { type_ = type; }
  std::optional<RelationshipType> GetRelationshipType() const { return relationship_; }

  // The part's own links. Add answers the id of the relationship.
  Relationships& GetRelationships() { return relationships_; }
  const MetroString& AddRelationshipTo(const MetroPart& target) {
    return relationships_.Add(target.GetName(), target.GetRelationshipType());
  }

  const MetroData& GetData() const { return data_; }
  void SetData(MetroData data) { data_ = std::move(data); }

  // Takes the bytes of the part's name; false when the package has none.
  virtual bool Read(ZipReader& reader);
  // Writes the part under its name.
  virtual bool Write(ZipWriter& writer);
  // The same for parts that several others lead to: only the first call writes.
  bool WriteOnce(ZipWriter& writer);

 private:
  std::optional<RelationshipType> relationship_;
  ContentType type_;
  PartName name_;
  Relationships relationships_;
  MetroData data_;
  bool is_written_ = false;
};

// ---- Parts that are nothing but their bytes ------------------------------------

struct Annotation : MetroPart {
  Annotation() : MetroPart(RelationshipType::Annotations) {}
};
struct DigitalSignature : MetroPart {
  DigitalSignature() : MetroPart(RelationshipType::Signature) {}
};
struct Image : MetroPart {
  explicit Image(ContentType type = ContentType::PlainText)
      : MetroPart(RelationshipType::RequiredResource, type) {}
};
struct PrintTicket : MetroPart {
  PrintTicket() : MetroPart(RelationshipType::PrintTicket) {}
};
struct Thumbnail : MetroPart {
  Thumbnail() : MetroPart(RelationshipType::Thumbnail) {}
};
struct XpsFont : MetroPart {
  explicit XpsFont(ContentType type = ContentType::PlainText)
      : MetroPart(RelationshipType::RestrictedFont, type) {}
};

}  // namespace opc
