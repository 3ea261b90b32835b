// What kind of data each part of a package holds. "[Content_Types].xml" tells it by the
// extension of the part's name or, where that isn't enough, by the name itself.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "core/packages/metro_enum.h"
#include "core/packages/pack_uri.h"

namespace opc {

enum class ContentType {
  SignatureCertificate,
  SignatureOrigin,
  Signature,
  FixedDocument,
  FixedDocumentSequence,
  FixedPage,
  OpenType,
  ObfuscatedOpenType,
  Png,
  PrintTicket,
  PlainText,
  JpegOrPng,
  DocumentStructure,
  ResourceDictionary,
  CoreProperties,
  Relationships,
  Jpeg,
  Tiff,
};

inline constexpr MetroEnum<ContentType, 18> kContentTypes{{
    "application/vnd.ms-package.digital-signature-certificate",
    "application/vnd.ms-package.digital-signature-origin",
    "application/vnd.ms-package.digital-signature-xmlsignature+xml",
    "application/vnd.ms-package.xps-fixeddocument+xml",
    "application/vnd.ms-package.xps-fixeddocumentsequence+xml",
    "application/vnd.ms-package.xps-fixedpage+xml",
    "application/vnd.ms-opentype",
    "application/vnd.ms-package.obfuscated-opentype",
    "image/png",
    "application/vnd.ms-printing.printticket+xml",
    "text/plain",
    "image/jpeg or image/png",
    "application/vnd.ms-package.xps-documentstructure+xml",
    "application/vnd.ms-package.xps-resourcedictionary+xml",
    "application/vnd.openxmlformats-package.core-properties+xml",
    "application/vnd.openxmlformats-package.relationships+xml",
    "image/jpeg",
    "image/tiff",
}};

// The table of a package that was read.
class ContentTypeLookup {
 public:
  ContentTypeLookup() = default;
  // From the bytes of "[Content_Types].xml"; throws MetroException when they are no XML.
  explicit ContentTypeLookup(std::span<const std::uint8_t> xml);

  // Nothing for parts of a kind that isn't known here.
  std::optional<ContentType> Lookup(const PartName& name) const;

 private:
  std::unordered_map<MetroString, std::optional<ContentType>> defaults_;  // by extension
  std::unordered_map<MetroString, ContentType> overrides_;                // by part name
};

// Writes "[Content_Types].xml".
class ContentTypeStream {
 public:
  // Begins with the extensions that everybody knows.
  ContentTypeStream();
  // A part gets an entry of its own when its extension doesn't tell its type.
  void AddPart(const PartName& name, ContentType type);
  MetroString Finish();

 private:
  void WriteEntry(std::string_view element, std::string_view value, ContentType type);

  MetroString text_;
  std::unordered_set<MetroString> written_;
};

}  // namespace opc
