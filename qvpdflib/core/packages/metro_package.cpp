/*
 * Keeps the parts of a package, reads them from a zip file and writes them back. Reading follows
 * relationships: each link is turned into a part of a fitting class, which reads itself and is
 * then added. The content types have to be read before that, since links to required resources
 * don't tell the class by themselves. Save writes the table of types and the package's
 * relationships before the parts.
 */
#include "core/packages/metro_package.h"

namespace opc {

namespace {

PartName ContentTypesName() {
  return PartName("[Content_Types].xml");
}
PartName RelationshipsName() {
  return PartName("/").GetRelationshipsPartName();
}

}  // namespace

// ---- Parts ---------------------------------------------------------------------

void MetroPackage::AddPart(std::shared_ptr<MetroPart> part) {
  // The index is taken before the part is appended. If the name is there already, emplace keeps
  // the old entry: GetPart goes on giving the first part, though both are in parts_ and Save
  // writes both.
  by_name_.emplace(part->GetName().GetValue(), parts_.size());
  parts_.push_back(std::move(part));
}

std::shared_ptr<MetroPart> MetroPackage::GetPart(const PartName& name) const {
  const auto found = by_name_.find(name.GetValue());
  return found == by_name_.end() ? nullptr : parts_[found->second];
}

// ---- Reading -------------------------------------------------------------------

void MetroPackage::ReadContentTypes(ZipReader& reader) {
  const MetroData data = reader.ReadPart(ContentTypesName());
  // A missing or empty table still sets content_types_, so CreatePartForContentType finds no types
  // instead of throwing.
  content_types_ = data.IsEmpty() ? ContentTypeLookup() : ContentTypeLookup(data.Bytes());
}

std::optional<ContentType> MetroPackage::GetContentType(const PartName& name) const {
  return content_types_ ? content_types_->Lookup(name) : std::nullopt;
}

bool MetroPackage::ReadPackageRelationships(ZipReader& reader) {
  const MetroData data = reader.ReadPart(RelationshipsName());
  // False leaves the relationships as they were.
  if (data.IsEmpty()) return false;
  relationships_ = Relationships(data.Bytes(), PackURI());
  return true;
}

void MetroPackage::LoadRelatedParts(const Relationships& relationships, ZipReader& reader) {
  for (const Relationship& link : relationships.GetArray()) {
    // Passes over external targets, unknown kinds of link and parts that are here already, so a
    // part shared by several links is loaded once.
    if (link.is_external || !link.type || GetPart(link.target)) continue;
    const std::shared_ptr<MetroPart> part = CreatePartForRelationship(link.target, *link.type);
    // A part that can't be read is dropped and the loop goes on. As it wasn't added, a later link
    // to it tries again.
    if (part && part->Read(reader)) AddPart(part);
  }
}

std::shared_ptr<MetroPart> MetroPackage::CreatePartForRelationship(const PartName& target,
                                                                   RelationshipType type) const {
  std::shared_ptr<MetroPart> part;
  switch (type) {
    case RelationshipType::Annotations:
      part = std::make_shared<Annotation>();
      break;
    case RelationshipType::PrintTicket:
      part = std::make_shared<PrintTicket>();
      break;
    case RelationshipType::RestrictedFont:
      part = std::make_shared<XpsFont>();
      break;
    case RelationshipType::Thumbnail:
    case RelationshipType::FixedRepresentation:
      part = std::make_shared<Thumbnail>();
      break;
    case RelationshipType::SignatureCertificate:
    case RelationshipType::SignatureOrigin:
    case RelationshipType::Signature:
      part = std::make_shared<DigitalSignature>();
      break;
    case RelationshipType::RequiredResource:
      part = CreatePartForContentType(target);
      break;
    // These kinds have no class here, so the result is null and the link is skipped. Without a
    // default, a compiler can warn when a new kind is missing from the switch.
    case RelationshipType::CoreProperties:
    case RelationshipType::DiscardControl:
    case RelationshipType::DocumentStructure:
    case RelationshipType::StoryFragments:
      break;
  }
  // The name is set here for every class, including those chosen by content type.
  if (part) part->SetName(target);
  return part;
}

std::shared_ptr<MetroPart> MetroPackage::CreatePartForContentType(const PartName& name) const {
  // Asking before ReadContentTypes is an error of the caller, unlike a type that isn't known,
  // which gives null.
  if (!content_types_) throw MetroException("m_contentTypes", ErrorType::EmptyPointer);
  const std::optional<ContentType> type = content_types_->Lookup(name);
  // An unknown type is treated as plain text, which ends in the default branch. So *type is read
  // only where there is a value.
  switch (type.value_or(ContentType::PlainText)) {
    case ContentType::OpenType:
    case ContentType::ObfuscatedOpenType:
      return std::make_shared<XpsFont>(*type);
    case ContentType::Jpeg:
    case ContentType::Png:
    case ContentType::Tiff:
      return std::make_shared<Image>(*type);
    default:
      return nullptr;
  }
}

// ---- Writing -------------------------------------------------------------------

void MetroPackage::WriteContentTypes(ZipWriter& writer) const {
  ContentTypeStream types;
  // With fixed content types the table holds just the defaults that ContentTypeStream begins with.
  if (!has_fixed_content_types_) {
    for (const auto& part : parts_)
      types.AddPart(part->GetName(), part->GetContentType());
  }
  writer.WritePart(ContentTypesName(), MetroData(types.Finish()));
}

void MetroPackage::WritePackageRelationships(ZipWriter& writer) {
  // Begins with an empty list, so links that were read or written earlier don't pile up when the
  // package is saved again.
  relationships_ = {};
  AddPackageRelationships();
  writer.WritePart(RelationshipsName(), MetroData(relationships_.Write()));
}

void MetroPackage::WriteRelatedParts(const Relationships& relationships, ZipWriter& writer) const {
  for (const Relationship& link : relationships.GetArray()) {
    // GetPart gives null for targets outside the package, which are passed over.
    if (const auto part = GetPart(link.target)) part->WriteOnce(writer);
  }
}

// The table is made from the names and types the parts have at this moment, so they must be added
// and set up before.
bool MetroPackage::Save(ZipWriter& writer) {
  WriteContentTypes(writer);
  WritePackageRelationships(writer);
  for (const auto& part : parts_)
    part->Write(writer);
  return writer.Close();
}

}  // namespace opc
