// The request of one save, and how that ended. Whoever saves makes one and lays it into the
// document for as long as the work takes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "pdf/document/metadata/metadata.h"
#include "pdf/document/pages/page.h"
#include "pdf/document/saving/alternates.h"
#include "pdf/syntax/writing/target.h"

class qvIOBasic;

struct qvPDFSaveSettings {
  std::string version;   // of the file; empty = that of the document
  bool encrypts = true;  // with the document's passwords, when it has some
  // Without them, content that they hide is left out.
  bool has_layers = true;
  // What the file has in place of the document's own objects.
  qvPDFAlternates alternates;

  XrefMode xref = XrefMode::ObjectStreams;
  // Laid out so that viewers show the first page while the rest still arrives. A document whose
  // pages are too entangled for that is saved plain.
  bool linearized = false;
  bool compresses_content = true;  // of pages, where it is new
  bool shares_equal_resources = true;
  // Whether there will be metadata, and which standard it claims.
  PDFConformance conformance = PDFConformance::External;
  qvPDFClaim claim;
  // The part of PDF/A whose rules the finished file is brought to; 0 = none.
  int archive_part = 0;
  // Numbers of the pages that are saved, from 1 on, in their new order; empty = all.
  std::vector<std::uint32_t> pages;
  // In place of those, at the end of a save page by page: the pages that were handed in. What
  // refers to an original leads to its first copy.
  struct Copy {
    qvRef<qvPDFPage> original;   // null when it is gone
    qvRef<qvPDFPage> annotated;  // has the annotations of the copy; null without any
    bool is_unchanged = false;   // the original is still as it was written
  };
  std::vector<Copy> copies;
  // XML that goes into the descriptions of metadata that is made anew.
  std::string extra_metadata;

  // These very bytes are written in place of the document.
  qvIOBasic* finished_file = nullptr;
  // A save with signatures leaves its temporary file here.
  std::shared_ptr<qvIOBasic> signed_file;
  // What only the finished file has told: lines for the document's log.
  std::string log;
};

enum class PDFSaveError {
  None,
  CannotWrite,   // the place refuses or is full: see system_error
  CannotRead,    // something in the document's own file that is still needed
  TooLong,       // for the positions that this form of file can hold
  NotSigned,     // a signature could not be made
  NotSent,       // the server didn't take the document
  Cancelled,     // by the host, or no page is left to be saved
  NotConverted,  // to the standard that was asked for; the document's log says why
};

struct qvPDFSaveResult {
  PDFSaveError error = PDFSaveError::None;
  int system_error = 0;  // as qvFileError counts; 0 = not known
  explicit operator bool() const { return error == PDFSaveError::None; }
};
