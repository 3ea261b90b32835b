// A save for which the host hands over one page after the other. Each goes into the stream at once,
// as it is at that moment, so one page can be filled, saved, and filled anew. Fonts, annotations,
// the form and the page tree follow with EndSave; a job that is dropped before leaves no sound
// file.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "pdf/document/saving/save_settings.h"
#include "pdf/document/structure/lost_tags.h"
#include "report/document/report_doc.h"
#include "report/document/saving/frozen_annotations.h"

class qvCopiedTags;
class qvIOBasic;
class qvPDFSaver;

class qvSaveJob {
 public:
  qvSaveJob(qvReportDoc& document, std::shared_ptr<qvIOBasic> stream);
  ~qvSaveJob();

  // The number counts from 1. False for a page that isn't there or that the host holds back, when
  // the file has failed, and after the end.
  bool SavePage(int number);
  qvPDFSaveResult EndSave();

 private:
  struct Page {
    qvWeak<qvPDFPage> original;  // only of its first copy
    qvFrozenAnnotations annotations;
    std::shared_ptr<qvCopiedTags> tags = {};  // of the other ones
    qvLostTags lost_tags = {};                // of the page as it was written
  };
  qvPDFSaveResult Begin(qvReportDoc& document);
  qvPDFSaveResult Write(qvReportPage& original, qvPDFPage& copy);
  std::vector<qvPDFSaveSettings::Copy> TakePages(qvReportDoc& document);

  qvWeak<qvReportDoc> document_;
  std::string document_id_;  // the content that the pages belong to
  std::shared_ptr<qvIOBasic> stream_;
  std::unique_ptr<qvPDFSaver> saver_;  // from the first page on
  qvPDFSaveSettings request_;          // the same for all pages
  qvPDFSaveResult result_;             // a failure stays
  bool is_announced_ = false;          // the document knows that it will be saved
  std::vector<Page> pages_;
  std::unordered_map<const qvPDFPage*, std::size_t> first_copies_;  // places in that list
  qvReportDoc::PageLock lock_;  // the host counts on the numbers of the pages
};
