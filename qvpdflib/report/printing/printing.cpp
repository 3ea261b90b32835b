// The document's front door to printing; view/printing does the work.
#include "report/document/files/document_file.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"
#include "report/printing/document_printer.h"

// Callers hold what this answers: the host may give the document another content meanwhile.
static std::shared_ptr<IqvDocumentPrinter> EnsurePrintObject(qvReportDoc& document) {
  // A document with a parent gets no printer, which the printing methods answer with E_FAIL.
  if (document.GetParentDocument()) return nullptr;
  // A reference into the file, so that a printer made here is kept there. StartPrint, PrintPage
  // and EndPrint rely on this to reach the same object and its job.
  std::shared_ptr<IqvDocumentPrinter>& printer = document.File().printer;
  if (!printer) printer = document.GetServices().CreatePrinter(document);
  return printer;
}

HRESULT qvReportDoc::Print(const qvString& printer, bool prompt) {
  const auto object = EnsurePrintObject(*this);
  // The copies come from the document here, while PrintRange takes them from its caller, together
  // with the layout.
  return object ? object->Print(printer.ToUTF8(), prompt, GetCopies()) : E_FAIL;
}

HRESULT qvReportDoc::PrintRange(const qvString& printer, bool prompt, std::int32_t first,
                                std::int32_t last, std::uint32_t copies_and_layout) {
  const auto object = EnsurePrintObject(*this);
  return object ? object->PrintRange(printer.ToUTF8(), prompt, first, last, copies_and_layout)
                : E_FAIL;
}

HRESULT qvReportDoc::StartPrint(const qvString& printer, bool prompt) {
  const auto object = EnsurePrintObject(*this);
  return object ? object->StartPrint(printer.ToUTF8(), prompt, GetCopies()) : E_FAIL;
}

HRESULT qvReportDoc::PrintPage(std::int32_t page_number) {
  // Would also make a new printer if there is none, but that one has had no StartPrint.
  const auto object = EnsurePrintObject(*this);
  return object ? object->PrintPage(page_number) : E_FAIL;
}

HRESULT qvReportDoc::EndPrint() {
  const auto object = EnsurePrintObject(*this);
  return object ? object->EndPrint() : E_FAIL;
}

HRESULT qvReportDoc::PrinterSetup() {
  const auto object = EnsurePrintObject(*this);
  return object ? object->PrinterSetup() : E_FAIL;
}

int qvReportDoc::GetPrintCopies() const {
  // Asks only a printer that exists: a query makes none, and before the first use the answer is 1.
  return file_ && file_->printer ? file_->printer->GetCopies() : 1;
}

std::string qvReportDoc::GetPrintError() const {
  // Empty before the first use, just as after an operation that didn't fail.
  return file_ && file_->printer ? file_->printer->GetError() : std::string();
}
