// The zip file under an export. Parts are stored as soon as they are complete, each with the
// relationships that its text uses; content types and the package's own relationships follow at
// the end. The target changes only when Close succeeds.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "core/packages/zip_package.h"
#include "export/docx/package/docx_writer.h"

enum class DocxPart : std::uint8_t {
  Document,
  CoreProperties,
  ExtendedProperties,
  Styles,
  FontTable,
  Header,
  Footer,
  Settings,
  Numbering,
};

class DocxPartStore {
 public:
  // Throws MetroException when the file can't be written.
  explicit DocxPartStore(const std::filesystem::path& file) : zip_(file) {}
  explicit DocxPartStore(qvIOBasic& stream) : zip_(stream) {}

  // Headers and footers have numbers from 1 on. Throws MetroException when an element is open.
  void WritePart(DocxPart part, zwDocxWriter text, int number = 0);
  // By which the document refers to the part.
  static std::string RelationshipId(DocxPart part, int number = 0);

  // Both answer the relationship for whichever part uses them.
  DocxRelationship AddMedia(std::span<const std::uint8_t> bytes, std::string_view extension);
  DocxRelationship AddFont(std::span<const std::uint8_t> obfuscated_program);

  // With the main document as the last part. False when anything failed since the beginning.
  bool Close(zwDocxWriter document);

 private:
  struct Written {
    DocxPart part;
    int number;
  };
  void Store(const std::string& name, std::span<const std::uint8_t> bytes);
  void Store(const std::string& name, const zwDocxWriter& text);
  void WriteRelationships(const std::string& name, std::span<const DocxRelationship> relationships);
  void WriteContentTypes();

  opc::ZipWriter zip_;
  std::vector<Written> written_;
  int media_count_ = 0;
  int font_count_ = 0;
};
