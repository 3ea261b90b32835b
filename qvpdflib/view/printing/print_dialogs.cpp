/*
 * Puts the choices of printing before the user and carries the answers back. Each of the three
 * public functions fills a choice from the document, the request or the printer, passes it to the
 * host through AskUser, and then writes the answer out. AskUser throws when the user cancels, so
 * the code after it runs for confirmed answers only. The print dialog also carries two buttons
 * that open the other two dialogs while it stays open.
 */
#include "view/printing/print_dialogs.h"

#include <algorithm>
#include <cmath>

#include "core/settings/paper_number.h"
#include "pdf/document/metadata/doc_info.h"
#include "report/document/report_doc.h"
#include "view/printing/tray_maps.h"

using namespace Varkel::Folvane;

namespace {

// The member pointer says which dialog to show, and the choice is both its input and its answer. A
// host without window hooks counts as a cancel.
template <class Choice>
void AskUser(qvReportDoc& document, bool (IqvWindowHooks::*dialog)(Choice&), Choice& choice) {
  IqvWindowHooks* const hooks = document.GetContainer()->GetWindowHooks();
  if (!hooks || !(hooks->*dialog)(choice)) throw qvPrintError("cancelled");
}

// For a button of the print dialog, which stays open whatever comes of it.
std::function<void(const std::string&)> ButtonFor(qvReportDoc& document,
                                                  std::function<void(const qvPrinter&)> work) {
  return [&document, work](const std::string& name) {
    std::unique_ptr<qvPrinter> printer;
    try {
      printer = qvOpenPrinter(name);
      work(*printer);
    } catch (const qvPrintError& error) {
      IqvWindowHooks* const hooks = document.GetContainer()->GetWindowHooks();
      // A printer that is set was opened, so the error came from the work, such as a cancelled
      // dialog, and needs no message.
      if (hooks && !printer) hooks->ShowMessage(error.what(), name);
    }
  };
}

}  // namespace

void ShowPrintDialog(qvReportDoc& document, qvPrintRequest& request,
                     std::function<std::vector<int>(const IqvPrintChoice&)> list_cut_pages) {
  constexpr int fits = static_cast<int>(IqvScaleType::qvScaleBoth);
  constexpr int turns = static_cast<int>(IqvScaleType::qvScaleRotatePage);
  const int scale = document.GetSetting(u"ScaleToPrinter").ToInteger();
  const int trays = document.GetSetting(u"TraySelection").ToInteger();
  const bool collates = qvGetDocInfo(document.Pdf()).Collate != 0;

  IqvPrintChoice choice;
  choice.printers = qvListPrinters();
  choice.printer =
      request.printer.empty() && !choice.printers.empty() ? choice.printers[0] : request.printer;
  choice.file = request.file.string();
  choice.least_page = choice.first_page = request.first_page;
  choice.most_page = choice.last_page = request.last_page;
  choice.copies = request.copies;
  choice.collate = collates;
  // The setting has more states than a yes or no. With just some of the fitting bits set the
  // answer stays empty, and unless the dialog fills it, the setting is left as it was.
  if ((scale & fits) == 0 || (scale & fits) == fits) choice.fit_to_paper = (scale & fits) != 0;
  choice.as_image = document.GetSetting(u"PrintAsImage").ToInteger() != 0;
  choice.trays = static_cast<IqvPrintChoice::Trays>(trays == 1 || trays == 2 ? trays : 0);
  choice.columns = document.GetSetting(u"XPagesPerSheet").ToInteger();
  choice.rows = document.GetSetting(u"YPagesPerSheet").ToInteger();
  // The request is captured by reference: what the user sets up here is in its settings at once,
  // also for a later call of list_cut_pages that reads them.
  choice.set_up_printer = ButtonFor(document, [&](const qvPrinter& printer) {
    ShowPrinterSetup(document, printer, request.settings);
  });
  choice.assign_trays =
      ButtonFor(document, [&](const qvPrinter& printer) { qvTraySelect(document, printer); });
  choice.list_cut_pages = std::move(list_cut_pages);
  AskUser(document, &IqvWindowHooks::ChoosePrint, choice);

  request.printer = choice.printer;
  request.file = choice.file;
  // The answer can narrow the range but not widen it: for a request of 3 to 10, an answer of 1 to
  // 12 still gives 3 to 10.
  request.first_page = std::max(choice.first_page, request.first_page);
  request.last_page = std::min(choice.last_page, request.last_page);
  request.copies = std::max(choice.copies, 1);
  if (choice.collate != collates) qvGetDocInfo(document.Pdf()).Collate = choice.collate;
  // Of the old value just the turning bit survives; the fitting bits are set or cleared together.
  if (choice.fit_to_paper)
    document.KeepSetting(u"ScaleToPrinter", (scale & turns) | (*choice.fit_to_paper ? fits : 0));
  document.KeepSetting(u"PrintAsImage", choice.as_image);
  document.KeepSetting(u"TraySelection", choice.trays);
  document.KeepSetting(u"XPagesPerSheet", std::max(choice.columns, 1));
  document.KeepSetting(u"YPagesPerSheet", std::max(choice.rows, 1));
}

void ShowPrinterSetup(qvReportDoc& document, const qvPrinter& printer,
                      qvPrinterSettings& settings) {
  const qvPrinterCapabilities& can = printer.GetCapabilities();
  IqvPrinterChoice choice;
  choice.printer = printer.GetName();
  choice.paper = can.default_paper.name;
  // The settings hold a size and the dialog a name, so the paper is found by its size. Without a
  // match the default paper's name stands; of several matches the last one counts.
  for (const qvPrinterPaper& paper : can.papers) {
    choice.papers.push_back(paper.name);
    if (std::fabs(paper.width - settings.paper_width) <= qvPaperTolerance &&
        std::fabs(paper.length - settings.paper_length) <= qvPaperTolerance) {
      choice.paper = paper.name;
    }
  }
  for (const qvPrinterTray& tray : can.trays)
    choice.trays.push_back(tray.name);
  choice.media_types = can.media_types;
  choice.has_two_sides = can.has_two_sides;
  choice.landscape = settings.landscape;
  choice.tray = settings.tray;
  choice.media_type = settings.media_type;
  choice.sides = static_cast<int>(settings.sides);
  AskUser(document, &IqvWindowHooks::SetUpPrinter, choice);

  // The way back from name to size. A name that the printer doesn't list gives the size of a
  // default-made paper.
  const auto paper = std::ranges::find(can.papers, choice.paper, &qvPrinterPaper::name);
  const qvPrinterPaper chosen = paper != can.papers.end() ? *paper : qvPrinterPaper();
  settings = {.paper_width = static_cast<int>(std::lround(chosen.width)),
              .paper_length = static_cast<int>(std::lround(chosen.length)),
              .landscape = choice.landscape,
              .sides = qvToPrintSides(choice.sides),
              .tray = choice.tray,
              .media_type = choice.media_type};
}

void qvTraySelect(qvReportDoc& document, const qvPrinter& printer) {
  qvTrayAssignment assignment(document.GetSetting(u"FormToBinMap").ToString().ToUTF8(),
                              printer.GetName());
  IqvTrayChoice choice;
  choice.printer = printer.GetName();
  choice.papers = choice.trays = {{0, "<Unspecified>"}};
  for (const qvPrinterTray& tray : printer.GetCapabilities().trays)
    choice.trays.push_back({tray.number, tray.name});
  // The list already holds the entry for 0, so more than one means that the printer has trays;
  // without them no paper is offered for assignment.
  if (choice.trays.size() > 1)
    choice.papers.insert(choice.papers.end(), {{1, "Letter"}, {5, "Legal"}, {9, "A4"}, {8, "A3"}});
  choice.tray_of_paper = assignment.trays;
  AskUser(document, &IqvWindowHooks::ChooseTrays, choice);

  assignment.trays = choice.tray_of_paper;
  document.KeepSetting(u"FormToBinMap", qvString::FromUTF8(assignment.Write()));
}
