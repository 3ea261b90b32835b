// Writes a whole document once: header, catalog, pages, whatever they lead to, the new page tree
// and the table of objects. Objects that nobody touched go from file to file as they are; what
// nothing refers to is left behind.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "pdf/document/leftout.h"
#include "pdf/document/savesettings.h"
#include "pdf/syntax/target.h"

class qvPDFDocument;

class qvPDFSavePass {
 public:
  // Writes from the stream's position on. The cipher is that of the document's MakeSaveCipher.
  qvPDFSavePass(qvPDFDocument& document, StreamWrapper& stream, XrefMode mode,
                std::shared_ptr<IqvPDFCipher> cipher);

  PDFSaveError Run();

  // ---- What was written ----
  XrefManager& GetXref() { return target_.GetXref(); }
  const qvPDFXrefSection& GetSection() const { return section_; }
  std::vector<std::uint32_t> GetPageNumbers() const;
  std::string GetHeader() const;

 private:
  void PrepareInfo();
  void ChoosePages();
  bool PreparePages();
  void NumberPages();
  void LeaveOutOtherPages();
  bool WriteEncryption();
  bool WriteCatalog();
  bool WritePages();
  bool WriteInfo();
  bool WritePrivateData();
  void WritePageTree();
  bool WriteEnd();

  std::uint32_t PageNumber(std::size_t place) const {
    return first_page_ + static_cast<std::uint32_t>(place);
  }

  qvPDFDocument& document_;
  qvPDFTarget target_;
  std::shared_ptr<IqvPDFCipher> cipher_;  // null for a file that is not encrypted
  std::vector<std::size_t> pages_;        // their indices in the document, in the order of the file
  std::uint32_t first_node_ = 0;          // of the page tree; the others follow
  std::uint32_t first_page_ = 0;          // object number, likewise
  std::uint32_t missing_page_ = 0;        // what references to pages that are left out lead to
  std::optional<qvPDFLeftOut> left_out_;
  qvPDFXrefSection section_;
};
