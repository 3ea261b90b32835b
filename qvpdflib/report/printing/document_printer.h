// What prints a document. The document has its services make one on first use, and keeps it until
// its content is replaced. Pages count from 1; an empty name stands for "PrinterName", then for the
// default printer.
#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "platform/base.h"

class IqvDocumentPrinter {
 public:
  virtual ~IqvDocumentPrinter() = default;

  // A last page of 0 is the document's last one. Above the 16 bits of the copies may stand the
  // columns of a sheet, and above their 8 bits its rows.
  virtual HRESULT PrintRange(const std::string& printer, bool prompt, std::int32_t first,
                             std::int32_t last, std::uint32_t copies_and_layout) = 0;
  // The pages that "PrintSequence" lists, or all.
  virtual HRESULT Print(const std::string& printer, bool prompt, int copies) = 0;

  // Page by page: each is taken as it is then, and nothing is sent before the end.
  virtual HRESULT StartPrint(const std::string& printer, bool prompt, int copies) = 0;
  virtual HRESULT PrintPage(std::int32_t number) = 0;
  virtual HRESULT EndPrint() = 0;

  // Lets the user change "PrinterDevMode".
  virtual HRESULT PrinterSetup() = 0;

  // How often the last job had each page drawn; 1 where the printer made the copies.
  virtual int GetCopies() const = 0;
  // Why the last of these operations failed; empty when it didn't.
  virtual const std::string& GetError() const = 0;
  // Of the last job: the pages that are larger than their paper, on which only a part of them is.
  virtual const std::set<int>& GetCutPages() const = 0;
};
