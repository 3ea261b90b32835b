// Files that a document names, and those that it carries inside.
#pragma once

#include <filesystem>
#include <string>

#include "core/filters/coder.h"
#include "pdf/syntax/objects/core_object.h"

class qvPDFMacOSFileInfo : public qvPDFCoreObject {
 public:
  qvPDFMacOSFileInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t Subtype = 0;  // type and creator are four characters as a number
  std::int32_t Creator = 0;
  qvPDFLink<qvPDFCoreObject> ResFork;
};

class qvPDFEmbeddedFileParam : public qvPDFCoreObject {
 public:
  qvPDFEmbeddedFileParam() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t Size = 0;  // in bytes, before compression
  std::int64_t CreationDate = 0;
  std::int64_t ModDate = 0;
  qvPDFLink<qvPDFMacOSFileInfo> Mac;
  std::string CheckSum;  // MD5 of the bytes
};

// The stream with the bytes of a file.
class qvPDFEmbeddedFile : public qvPDFCoreObject {
 public:
  qvPDFEmbeddedFile() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Subtype;  // the MIME type
  qvPDFLink<qvPDFEmbeddedFileParam> Params;

  void SetFile(Bytes data, std::string_view mime_type);
};

// One embedded file in the forms that different systems prefer; mostly one for all.
class qvPDFSubFileSpecification : public qvPDFCoreObject {
 public:
  qvPDFSubFileSpecification() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFEmbeddedFile> F;
  qvPDFLink<qvPDFEmbeddedFile> UF;
  qvPDFLink<qvPDFEmbeddedFile> DOS;
  qvPDFLink<qvPDFEmbeddedFile> Mac;
  qvPDFLink<qvPDFEmbeddedFile> Unix;
};

class qvPDFFileSpecification : public qvPDFCoreObject {
 public:
  qvPDFFileSpecification() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::string F;  // the name in 8-bit characters
  qvString UF;    // the same in any characters
  qvString Desc;
  qvName FS;              // "URL" when F is an address
  qvName AFRelationship;  // to the document: Source, Data, Alternative, Supplement
  qvPDFLink<qvPDFSubFileSpecification> EF;

  // The name in whatever form it was given; a specification can be a mere text.
  qvString GetFileName() const;
  void SetFileName(const qvString& name);

  // ---- The file inside ----
  // Null when the document only names the file.
  qvPDFEmbeddedFile* GetEmbeddedFile() const;
  bool HasEmbeddedFile() const { return GetEmbeddedFile() != nullptr; }
  void Embed(Bytes data, const qvString& name, std::string_view mime_type);
  bool SaveEmbeddedFile(const std::filesystem::path& path) const;
};

// With the bytes of the file at the path. An empty name is that of the path. Null when the file
// can't be read.
qvRef<qvPDFFileSpecification> qvEmbedFile(const std::filesystem::path& path,
                                          const qvString& description = {}, qvString name = {},
                                          std::string_view mime_type = {});
