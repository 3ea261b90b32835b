// How a document is saved, and how that ended.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "pdf/document/metadata.h"
#include "pdf/syntax/target.h"

struct qvPDFSaveSettings {
  XrefMode xref = XrefMode::ObjectStreams;
  // Laid out so that viewers show the first page while the rest still arrives. A document whose
  // pages are too entangled for that is saved plain.
  bool linearized = false;
  // Whether there will be metadata, and which standard it claims.
  PDFConformance conformance = PDFConformance::External;
  qvPDFClaim claim;
  // Numbers of the pages that are saved, from 1 on, in their new order; empty = all.
  std::vector<std::uint32_t> pages;
};

enum class PDFSaveError {
  None,
  CannotWrite,  // the place refuses or is full: see system_error
  CannotRead,   // something in the document's own file that is still needed
  TooLong,      // for the positions that this form of file can hold
  NotSigned,    // a signature could not be made
  NotSent,      // the server didn't take the document
};

struct qvPDFSaveResult {
  PDFSaveError error = PDFSaveError::None;
  int system_error = 0;  // as qvFileError counts; 0 = not known
  explicit operator bool() const { return error == PDFSaveError::None; }
};
