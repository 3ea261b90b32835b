// How a host prints.
#include "managed/document.h"
#include "managed/inside/link.h"
#include "report/document/files/document_file.h"
#include "report/printing/document_printer.h"

namespace Varkel::Folvane {

using namespace Inside;

// Passes a host's print calls to the engine and turns its result codes into true or false. A job
// can go out in one call or in steps, with a start, single pages and an end. The settings live in
// two places: the file name and the scaling are attributes of the document, while copies and
// duplex belong to its page format.
bool IqvDocument::Print(const std::string& printer_name, bool prompt) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    return document.Print(qvString::FromUTF8(printer_name), prompt) == S_OK;
  });
}

bool IqvDocument::StartPrint(const std::string& printer_name, bool prompt) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // As in Print, only S_OK itself counts. S_FALSE, though a success code, is told as false;
    // PrintPageIndex and EndPrint accept it.
    return document.StartPrint(qvString::FromUTF8(printer_name), prompt) == S_OK;
  });
}

bool IqvDocument::PrintPageIndex(int page_index) {
  return WithDocumentAtRest(*this, [&](qvReportDoc& document) {
    // The cap comes before the addition, so even the largest int can't overflow. Index 0 becomes
    // page number 1, and -1 becomes 0.
    return SUCCEEDED(document.PrintPage(std::min(page_index, to_the_end - 1) + 1));
  });
}

bool IqvDocument::PrintPage(const IqvPage& page) {
  NeedObject(page);
  // The index of another document's page would name a different page here, so -1 goes on in its
  // place, which PrintPageIndex turns into page number 0.
  const bool is_own = Link::FindSession(page) == Link::FindSession(*this);
  return PrintPageIndex(is_own ? page.PageIndex() : -1);
}

bool IqvDocument::EndPrint() {
  return WithDocumentAtRest(*this,
                            [](qvReportDoc& document) { return SUCCEEDED(document.EndPrint()); });
}

bool IqvDocument::PrinterSetup() {
  return WithDocument(*this,
                      [](qvReportDoc& document) { return SUCCEEDED(document.PrinterSetup()); });
}

std::string IqvDocument::PrintErrorText() const {
  return WithDocument(*this, [](qvReportDoc& document) { return document.GetPrintError(); });
}

std::vector<int> IqvDocument::PagesCutOff() const {
  return WithDocument(*this, [](qvReportDoc& document) {
    const std::shared_ptr<IqvDocumentPrinter>& printer = document.File().printer;
    // A document without a printer gives an empty list, the same as a printer that cut off
    // nothing.
    if (!printer) return std::vector<int>();
    return std::vector<int>(printer->GetCutPages().begin(), printer->GetCutPages().end());
  });
}

std::filesystem::path IqvDocument::PrintFileName() const {
  return Attribute("DestinationFile").Value().ToString();
}

void IqvDocument::SetPrintFileName(const std::filesystem::path& file) {
  WithDocument(*this, [&](qvReportDoc&, Session& session) {
    session.StoreSetting(u"DestinationFile", qvString::FromUTF8(file.string()));
  });
}

int IqvDocument::Copies() const {
  return GetPageFormat().Copies();
}

void IqvDocument::SetCopies(int copies) {
  GetPageFormat().SetCopies(copies);
}

IqvDuplexPrinting IqvDocument::Duplex() const {
  return GetPageFormat().Duplex();
}

void IqvDocument::SetDuplex(IqvDuplexPrinting duplex) {
  GetPageFormat().SetDuplex(duplex);
}

IqvScaleType IqvDocument::ScaleToPrinter() const {
  return static_cast<IqvScaleType>(Attribute("ScaleToPrinter").Value().ToInt());
}

void IqvDocument::SetScaleToPrinter(IqvScaleType scale) {
  WithDocument(*this, [&](qvReportDoc&, Session& session) {
    session.StoreSetting(u"ScaleToPrinter", scale);
    // Follows the storing, so that whoever shows the document anew finds the new scale.
    session.RefreshParent();
  });
}

}  // namespace Varkel::Folvane
