// The information dictionary: what the document is called, who made it and when, and how it wants
// to be printed.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvPDFDocument;

class qvPDFDocInfo : public qvPDFCoreObject {
 public:
  qvPDFDocInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Title;
  qvString Author;
  qvString Subject;
  qvString Keywords;
  qvString Creator;   // the program that the document was written with
  qvString Producer;  // the one that made the file
  qvString Version;
  std::int64_t CreationDate = 0;
  std::int64_t ModDate = 0;

  // ---- Printing ----
  std::int32_t Copies = 1;
  std::int32_t Duplex = 0;
  std::int32_t Collate = 0;
  qvArray<std::int32_t> PrintSequence;  // page numbers
  std::string TargetPrinter;
  std::string TargetPrinterDevmode;  // the printer's settings, as its driver keeps them
  std::string MediaMap;              // paper trays by page

  // Keeps a record of settings behind its 32-bit count; nothing for an empty one.
  void SetDevMode(std::string_view record);
};

// Of a document whose classes know this one, as those of the engine do.
qvPDFDocInfo& qvGetDocInfo(qvPDFDocument& document);
