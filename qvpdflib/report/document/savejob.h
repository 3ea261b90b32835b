// A save for which the host hands over one page after the other. Each goes into the file as it is
// at that moment, so one page can be filled, saved, and filled anew. The file is complete with
// EndSave; a job that is dropped before has written nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "pdf/document/savesettings.h"
#include "report/document/reportdoc.h"

class qvIOBasic;

class qvSaveJob {
 public:
  qvSaveJob(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream);
  ~qvSaveJob();

  // The number counts from 1. False for a page that isn't there or that the host holds back, and
  // after the end.
  bool SavePage(int number);
  qvPDFSaveResult EndSave();

 private:
  struct Page {
    qvPDFSaveSettings::Copy copy;
    std::uint32_t changes;  // of the document, when the copy was made
  };
  std::vector<qvPDFSaveSettings::Copy> TakePages(const qvReportDoc& document);

  qvWeak<qvReportDoc> document_;
  std::string document_id_;  // the content that the pages belong to
  std::shared_ptr<qvIOBasic> stream_;
  std::vector<Page> pages_;
  qvReportDoc::PageLock lock_;  // the host counts on the numbers of the pages
};
