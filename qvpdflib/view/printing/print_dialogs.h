// The rules of the three dialogs of printing: what they are opened with, and what their answers
// change in the document. The host only shows them. All throw qvPrintError, also when the user
// cancels.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "platform/window_vocabulary.h"
#include "view/printing/printer_settings.h"

class qvReportDoc;

// What holds for one job only.
struct qvPrintRequest {
  std::string printer;
  std::filesystem::path file;  // in its place
  std::int32_t first_page = 1;
  std::int32_t last_page = 1;
  int copies = 1;
  qvPrinterSettings settings;
};

// The function lists pages that would be cut off.
void ShowPrintDialog(
    qvReportDoc& document, qvPrintRequest& request,
    std::function<std::vector<int>(const Varkel::Folvane::IqvPrintChoice&)> list_cut_pages);
void ShowPrinterSetup(qvReportDoc& document, const qvPrinter& printer, qvPrinterSettings& settings);
// For "FormToBinMap".
void qvTraySelect(qvReportDoc& document, const qvPrinter& printer);
