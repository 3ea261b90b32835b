// A file that was taken out of a document, with all that brings it back. Its bytes and its name
// leave the document, too, where a page still names the file as its own. One that an icon on a page
// opens stays there.
#pragma once

#include "pdf/document/metadata/file_specification.h"

class qvPDFDocument;

class qvRemovedAttachment {
 public:
  // Takes the file of that name out.
  qvRemovedAttachment(qvPDFDocument& document, const qvString& name);

  // Was there one?
  explicit operator bool() const { return was_there_; }
  void PutBack(qvPDFDocument& document);

 private:
  bool was_there_ = false;
  std::string key_;  // in the tree of attachments
  qvVariant value_;
  qvRef<qvPDFFileSpecification> file_;
  qvPDFLink<qvPDFSubFileSpecification> bytes_;
  std::string file_name_;
  qvString wide_name_;
  qvString description_;
  qvVariant associated_;  // what the catalog listed before
};
