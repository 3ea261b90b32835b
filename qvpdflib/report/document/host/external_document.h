// A package of another format whose pages become objects when they are first needed. Each page that
// still waits for that holds the package, so it goes with the last of them.
#pragma once

#include <memory>
#include <vector>

#include "pdf/document/opening/open_result.h"
#include "platform/base.h"

class qvIOBasic;
class qvPageFormat;
class qvPDFObject;
class qvReportDoc;
class qvReportPage;

// Pages count from 0, as the package has them. What is wrong with one goes into the list of errors
// of the document for which the package was made.
class IqvExternalDocument {
 public:
  virtual ~IqvExternalDocument() = default;

  // The stream isn't needed afterwards. Throws opc::MetroException, whose kind is PartNotFound for
  // a package of another format.
  virtual void Open(qvIOBasic& stream) = 0;
  virtual std::size_t GetPageCount() const = 0;
  // The format stays as it is when the page has no size that a page can have.
  virtual void ApplyPageSize(std::size_t index, qvPageFormat& format) = 0;
  // For a page with that format, from the lowest to the topmost.
  virtual std::vector<qvRef<qvPDFObject>> ConvertPage(std::size_t index, qvReportPage& page) = 0;
};

bool qvIsPackage(qvIOBasic& stream);
// Gives a document without pages those of the package.
qvImportResult qvOpenExternalDocument(qvReportDoc& document,
                                      const std::shared_ptr<IqvExternalDocument>& package,
                                      qvIOBasic& stream);
void qvAddPackageError(qvReportDoc& document, std::string_view text);
