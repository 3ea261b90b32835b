// The steps of a save: the document's attributes become the settings of the PDF part, which writes
// it. Scripts, the host and the signatures have their say on the way. It has no state, and is made
// where it is needed.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "pdf/document/saving/save_settings.h"
#include "report/document/report_doc.h"

// Lays the request of a save into the document for as long as it lives. Alternates that were made
// meanwhile go with it.
class qvLaidRequest {
 public:
  qvLaidRequest(qvReportDoc& document, qvPDFSaveSettings& request)
      : document_(&document), request_(request) {
    std::swap(document.Pdf().GetSaveSettings(), request_);
  }
  ~qvLaidRequest() {
    std::swap(document_->Pdf().GetSaveSettings(), request_);
    request_.alternates = {};
  }
  qvLaidRequest(const qvLaidRequest&) = delete;
  qvLaidRequest& operator=(const qvLaidRequest&) = delete;

 private:
  qvRef<qvReportDoc> document_;
  qvPDFSaveSettings& request_;
};

// The attribute "Log" says what the last save could not keep, or an operation since.
void qvAddToLog(qvReportDoc& document, std::string_view text);

class qvDocumentSaver {
 public:
  explicit qvDocumentSaver(qvReportDoc& document) : document_(document) {}

  using Step = std::function<qvPDFSaveResult()>;
  // The whole of it: `choose` puts the pages into the settings, `write` makes the file. The event
  // is left out when the document has heard of this save before.
  qvPDFSaveResult SaveWith(const Step& choose, const Step& write,
                           std::optional<qvDocumentEvent> event = qvDocumentEvent::WillSave);
  // Of the pages that "PageSequence" and the host want.
  qvPDFSaveResult Save(const Step& write);
  // The document as it is now, without asking anybody and without a cipher. Null when that fails.
  std::shared_ptr<qvIOBasic> WriteCopy();

  // ---- Single steps ----
  qvPDFSaveSettings MakeSettings();
  // The content of the known pages is brought up to date.
  void PreparePages();
  // What "FileSaveOption" asks for: the design, or a standard.
  qvPDFSaveResult ApplySaveOptions();

 private:
  // The file gets them as annotations; the document's pages stay without.
  void AddLinksOfObjects();
  qvPDFSaveResult ChoosePages();
  qvPDFSaveResult Write(const Step& choose, const Step& write);
  // A standard that the file would claim without keeping it isn't claimed. `known` is a reason that
  // was found before.
  void CheckClaim(int part, bool only_new, std::string& log, std::string_view known = {});
  void CheckTags(std::string& log);

  qvReportDoc& document_;
};

// No archive has a password. Who gives one doesn't want the next file to be what an earlier save was
// asked for.
void qvStopSavingArchives(qvReportDoc& document);
