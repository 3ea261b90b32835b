// How opening a document ended. A wrong password is told from damage, so that a host can ask for
// another one.
#pragma once

#include <string>

enum class PDFOpenResult {
  Opened,
  Incomplete,     // it has what came before an error: a job in PostScript, up to a late page
  CannotRead,     // the file isn't there, or the system refuses it
  NotPDF,         // no header of a PDF or FDF file where one can be
  Damaged,        // not even a repair finds a catalog with pages
  WrongPassword,  // encrypted, and neither password is the one given
  UnsupportedEncryption,  // by another handler or revision than the engine knows
};

// What became of a file of another format that was to fill a document.
struct qvImportResult {
  PDFOpenResult result = PDFOpenResult::NotPDF;
  std::string cause = {};  // of a failure, for the user
};
