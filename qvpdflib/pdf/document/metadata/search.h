// What programs keep in a document for themselves: data of pages and documents by the program's
// name, and indices for searching.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvPDFFileSpecification;

// An index that stands in a file of its own.
class qvPDFIndex : public qvPDFCoreObject {
 public:
  qvPDFIndex() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName Name;  // the format
  qvPDFLink<qvPDFFileSpecification> Index;
};

class qvPDFSearch : public qvPDFCoreObject {
 public:
  qvPDFSearch() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFObjArray<qvPDFIndex> Indexes;
};

// An index inside the document.
class qvPDFSearchIndex : public qvPDFCoreObject {
 public:
  qvPDFSearchIndex() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int64_t LastModified = 0;
  qvVariant Private;
};

// Entries that no row knows belong to other programs.
class qvPDFPieceInfo : public qvPDFCoreObject {
 public:
  qvPDFPieceInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFLink<qvPDFSearchIndex> SearchIndex;
};
