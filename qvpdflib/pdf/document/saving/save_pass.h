// Writes a whole document once: header, catalog, pages, whatever they lead to, the new page tree
// and the table of objects. Objects that nobody touched go from file to file as they are; what
// nothing refers to is left behind.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "pdf/document/layers/optional_content.h"
#include "pdf/document/pages/unused_resources.h"
#include "pdf/document/saving/left_out.h"
#include "pdf/document/saving/lost_places.h"
#include "pdf/document/saving/save_settings.h"
#include "pdf/document/structure/copied_tags.h"
#include "pdf/syntax/writing/target.h"

class qvPDFCatalog;
class qvPDFDocument;

// The standard that the file of a save with the present settings says it keeps.
qvPDFClaim qvFindSavedClaim(qvPDFDocument& document);

class qvPDFSavePass {
 public:
  // Writes from the stream's position on. The cipher is that of the document's MakeSaveCipher.
  qvPDFSavePass(qvPDFDocument& document, StreamWrapper& stream, XrefMode mode,
                std::shared_ptr<IqvPDFCipher> cipher);

  PDFSaveError Run();
  // Places that the file lacks. The document has them again when the save is over, so a second pass
  // can't find them, and has to get those of the first.
  qvPDFLostPlaces::Names lost_names;

  // ---- In its place: page by page ----
  PDFSaveError Begin();
  // Writes a page that is in no list, with all that it shows but fonts and annotations. One that
  // the file has already needs tags of its own; they are written with the end.
  PDFSaveError AddPage(qvPDFPage& copy, bool has_annotations, std::shared_ptr<qvCopiedTags> tags);
  // The "copies" of the document's settings say what has become of each of those pages.
  PDFSaveError End();

  // ---- What was written ----
  XrefManager& GetXref() { return target_.GetXref(); }
  const qvPDFXrefSection& GetSection() const { return section_; }
  const std::vector<std::uint32_t>& GetPageNumbers() const { return page_numbers_; }
  std::string GetHeader() const;

 private:
  bool WriteBeginning();
  PDFSaveError Judge(bool is_written);
  void PrepareInfo();
  void ChoosePages();
  bool PreparePages();
  void CopyRepeatedPages();
  void AddRepeatedTags(qvPDFAlternates& added);
  void SettleTags(qvPDFAlternates& added);
  std::uint32_t AddPlace();
  void ReferToMovedPages();
  void LeadToPages();
  void LeaveOutAllPages();
  void LeaveOutOtherPages();
  void LeaveOutLostPlaces();
  void LeadToNewTree();
  qvPDFCatalog& NeedOwnCatalog();
  void NameExtension();
  bool WriteEncryption();
  bool WriteCatalog();
  void DropModeWithoutLayers();
  bool IsLayerOfFile(qvPDFOptionalContentGroup& group);
  void HoldBackLayers();
  bool WriteLayers();
  bool WritePages();
  bool WriteAnnotationsOfCopies();
  bool WriteInfo();
  bool WritePrivateData();
  qvDictionary GetOwnKeysOfRoot() const;
  bool WritePageTree();
  bool WriteEnd();

  qvPDFDocument& document_;
  qvPDFTarget target_;
  std::shared_ptr<IqvPDFCipher> cipher_;  // null for a file that is not encrypted
  std::vector<std::size_t> pages_;        // their indices in the document, in the order of the file
  // Of pages that the file has already, by the place where they come again.
  std::map<std::size_t, std::shared_ptr<qvCopiedTags>> repeated_tags_;
  std::vector<std::uint32_t> page_numbers_;        // of their objects
  std::vector<std::uint32_t> node_numbers_;        // of the page tree
  std::vector<std::uint32_t> annotation_numbers_;  // of the lists of those copies that have one
  std::string version_;                            // of the header
  std::uint32_t missing_page_ = 0;  // what references to pages that are left out lead to
  std::optional<qvPDFLeftOut> left_out_;
  std::optional<qvPDFLostPlaces> lost_places_;
  // Of a part of the document: the list of all, which is written when the pages are.
  qvRef<qvPDFOptionalContentPropertiesDictionary> all_layers_;
  std::uint32_t layers_number_ = 0;
  qvResourceList uncalled_;  // that lists of resources name no longer
  qvPDFXrefSection section_;
};
