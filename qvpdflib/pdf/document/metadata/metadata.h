// Metadata: the XMP packet of a document, which says in XML what the information dictionary says,
// and which standards the file keeps.
#pragma once

#include "pdf/document/metadata/doc_info.h"

class qvPDFCatalog;
class qvPDFDocument;

// What a save does with the packet. Hosts see these numbers.
enum class PDFConformance {
  None = 0,      // leaves it out
  XMP = 1,       // writes a new one
  External = 2,  // keeps the one that is there
  PDFA = 3,      // new ones that claim a standard: PDF/A in a file of version 1.4, of version 1.7
  PDFA_7 = 4,
  PDF14 = 5,
  PDFUA = 6
};

// Which standards the packet says that the file keeps.
struct qvPDFClaim {
  int part = 0;                // of PDF/A, 0 = none
  std::string level;           // "A", "B", "U"
  bool is_accessible = false;  // PDF/UA
  friend bool operator==(const qvPDFClaim&, const qvPDFClaim&) = default;
};

class qvPDFMetadata : public qvPDFCoreObject {
 public:
  qvPDFMetadata() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvPDFClaim ReadClaim() const;
  // Says no longer that the file keeps PDF/A.
  void DropArchiveClaim();

  // The packet as UTF-8 text; empty when there is none.
  std::string GetPacket() const;
  void SetPacket(std::string_view packet);
  // What the property says, as UTF-8 text: "dc:title".
  std::string GetText(std::string_view name) const;
  // A new packet that says what the information dictionary says.
  void MakePacket(qvPDFDocInfo& info, const qvPDFClaim& claim = {});
  // Title, author, subject and keywords, where they aren't the former ones any more.
  void Follow(const qvPDFDocInfo& info, const qvPDFDocInfo& former);
};

// A text of the information dictionary; title, author, subject and keywords may stand in the
// metadata alone. They go there, too, once they are set here.
qvString qvGetInfoText(qvPDFDocument& document, qvString qvPDFDocInfo::*text);
void qvSetInfoText(qvPDFDocument& document, qvString qvPDFDocInfo::*text, const qvString& value);

// Of the document's metadata, as the next file has them when they are kept; empty without any.
qvPDFClaim qvReadClaim(const qvPDFCatalog& catalog);
// Makes the metadata of the next file what the mode asks for. A save calls it when the information
// dictionary is complete. The claim counts in the two modes for PDF/A, without a part it is the
// oldest that the version allows; files of other versions than 1.4 and 1.7 claim nothing.
void qvPrepareMetadata(qvPDFDocument& document, PDFConformance mode, qvPDFClaim claim = {});
