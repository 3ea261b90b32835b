// What a document asks of the folders above it: the formats that it is made from, a printer, and
// markup of its objects.
// `managed` plugs them in (managed/inside/services.h); a document without a host has none of them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/filters/coder.h"
#include "pdf/document/opening/open_result.h"
#include "platform/base.h"

class IqvDocumentPrinter;
class IqvExternalDocument;
class qvPDFImage;
class qvPDFObject;
class qvReportDoc;

// Has no state. In the base each operation answers E_NOTIMPL.
class IqvDocumentServices {
 public:
  virtual ~IqvDocumentServices() = default;

  // ---- Out ----
  virtual HRESULT ExportToXaml(qvReportDoc&, std::vector<std::uint8_t>& /*package*/) const {
    return E_NOTIMPL;
  }
  virtual HRESULT RenderToXpsMarkup(qvReportDoc&, qvPDFObject&, std::string& /*markup*/) const {
    return E_NOTIMPL;
  }
  // Null in the base.
  virtual std::shared_ptr<IqvDocumentPrinter> CreatePrinter(qvReportDoc&) const { return {}; }

  // ---- In ----
  // Not yet opened; null in the base.
  virtual std::shared_ptr<IqvExternalDocument> CreateXpsPackage(qvReportDoc&) const { return {}; }
  // These fill a document without pages: with RTF or plain text, and with a job, of which the pages
  // that were made before an error stay.
  virtual qvImportResult OpenRtf(qvReportDoc&, ByteView /*file*/) const { return {}; }
  virtual qvImportResult OpenPostScript(qvReportDoc&, ByteView /*file*/) const { return {}; }
  // The first page as a form.
  virtual HRESULT ConvertPostScript(qvReportDoc&, ByteView /*file*/,
                                    qvRef<qvPDFImage>& /*form*/) const {
    return E_NOTIMPL;
  }
};
