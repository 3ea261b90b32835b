// What a document asks of the folders above it: the formats that it is turned into and made from.
// `managed` plugs them in (managed/inside/services.h); a document without a host has none of them.
#pragma once

#include <filesystem>

#include "core/coder.h"
#include "pdf/document/openresult.h"
#include "platform/base.h"
#include "report/export/page_range.h"

class qvIOBasic;
class qvPDFImage;
class qvReportDoc;

// Has no state. In the base each operation answers E_NOTIMPL.
class IqvDocumentServices {
 public:
  virtual ~IqvDocumentServices() = default;

  // ---- DOCX ----

  // ---- XPS ----

  // ---- Excel ----

  // ---- RTF, text and HTML ----

  // ---- PostScript ----
  // Fills a document without pages. After an error of the job, which `failure` then tells, the
  // pages that were made before stay.
  virtual PDFOpenResult OpenPostScript(qvReportDoc&, ByteView /*file*/,
                                       std::string& /*failure*/) const {
    return PDFOpenResult::NotPDF;
  }
  // The first page as a form.
  virtual HRESULT ConvertPostScript(qvReportDoc&, ByteView /*file*/,
                                    qvRef<qvPDFImage>& /*form*/) const {
    return E_NOTIMPL;
  }

  // ---- Printing ----
};
