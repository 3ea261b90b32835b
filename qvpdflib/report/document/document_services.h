// What a document asks of the folders above it: the formats that it is turned into and made from.
// `managed` plugs them in (managed/inside/services.h); a document without a host has none of them.
#pragma once

#include <filesystem>

#include "platform/base.h"
#include "report/export/page_range.h"

class qvIOBasic;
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

  // ---- Printing ----
};
