/*
 * Carries a print job from its start to its end, either at once through Print and PrintRange or
 * step by step through StartPrint, PrintPage and EndPrint. Run wraps each step: it bars a second
 * one from within, turns exceptions into results and closes the job when a step throws.
 * StartDocument settles printer, range and copies and creates job_, to which the pages are added,
 * and EndDocument sends it. Copies that the printer doesn't make itself are made here, in whole
 * passes or page by page.
 */
#include "view/printing/report_doc_print.h"

#include <algorithm>
#include <limits>

#include "core/settings/paper_number.h"
#include "pdf/document/encryption/encryption.h"
#include "pdf/document/metadata/doc_info.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "view/printing/print_dialogs.h"
#include "view/printing/print_job.h"

namespace {

constexpr std::int32_t blank_sheet = -1;  // in a sequence

qvPrinterSettings StoredSettings(qvReportDoc& document) {
  return qvPrinterSettings::Read(qvGetDocInfo(document.Pdf()).TargetPrinterDevmode);
}

qvPrintRequest MakePrintRequest(const std::string& printer, int copies, std::int32_t first = 1,
                                std::int32_t last = 0) {
  qvPrintRequest request;
  request.printer = printer;
  request.first_page = std::max(first, 1);
  // A last page of 0 or less stands for the end of the document; StartDocument lowers the number
  // to the page count.
  request.last_page = last > 0 ? last : std::numeric_limits<std::int32_t>::max();
  request.copies = std::max(copies, 1);
  return request;
}

// In a file lies no paper yet: it is that of the document, where this has one of the usual two.
qvPaper FindUsualPaper(qvReportDoc& document, std::int32_t first_page) {
  constexpr int letter = 1, a4 = 9;
  const qvPDFPage* const page = document.Pdf().GetPagePtr(static_cast<std::size_t>(first_page) - 1);
  const qvPoint size = page ? page->GetPageFormat().GetShownSize() : qvPoint();
  const int number = qvFindPaperNumber(size.x, size.y);
  return number == a4 ? qvPaper::A4 : number == letter ? qvPaper::Letter : qvGetDefaultPaper();
}

// What is fitted to the sheets of a file keeps the paper that it was made for, as it lies.
void TakePaperOfPage(qvReportPage* page, qvPrinterSettings& settings) {
  if (!page || settings.paper_width > 0) return;
  const qvPoint size = page->GetDisplayedSize();
  if (qvFindPaperNumber(size.x, size.y) == 0) return;
  // The size is kept upright with the turn as a flag: 15840 by 12240 becomes 12240 by 15840 in
  // landscape.
  settings.paper_width = std::min(size.x, size.y);
  settings.paper_length = std::max(size.x, size.y);
  settings.landscape = size.x > size.y;
}

qvJobSetup ReadJobSetup(qvReportDoc& document, const qvPrinterSettings& settings) {
  using enum Varkel::Folvane::IqvScaleType;
  constexpr int most_cells = 255;
  const int scale = document.GetSetting(u"ScaleToPrinter").ToInteger();
  qvJobSetup setup;
  setup.layout = {
      .fit = static_cast<qvPrintLayout::Fit>(scale & int(qvScaleBoth)),
      .turns_paper = (scale & int(qvScaleRotatePage)) != 0,
      .tiles = document.GetSetting(u"PrintMultipleSheets").ToInteger() != 0,
      .columns = std::clamp(document.GetSetting(u"XPagesPerSheet").ToInteger(), 1, most_cells),
      .rows = std::clamp(document.GetSetting(u"YPagesPerSheet").ToInteger(), 1, most_cells)};
  setup.settings = settings;
  // A setting other than 0 goes before the sides that were stored with the printer's settings.
  if (const int sides = document.GetSetting(u"DuplexPrinting").ToInteger())
    setup.settings.sides = qvToPrintSides(sides);
  setup.trays_by_paper = document.GetSetting(u"TraySelection").ToInteger() != 0;
  setup.tray_map = document.GetSetting(u"FormToBinMap").ToString().ToUTF8();
  setup.media_map = document.GetSetting(u"MediaMap").ToString().ToUTF8();
  setup.collate = qvGetDocInfo(document.Pdf()).Collate != 0;
  return setup;
}

// Those that would lose a part if the user's choice were printed. What else is wrong with it, the
// job will say.
std::vector<int> ListCutPages(qvReportDoc& document, const Varkel::Folvane::IqvPrintChoice& choice,
                              const qvPrinterSettings& settings) {
  // The choice is not yet stored in the document while the dialog is open, so it is laid over the
  // stored setup here.
  qvJobSetup setup = ReadJobSetup(document, settings);
  using enum qvPrintLayout::Fit;
  if (choice.fit_to_paper) setup.layout.fit = *choice.fit_to_paper ? Both : None;
  setup.layout.columns = std::max(choice.columns, 1);
  setup.layout.rows = std::max(choice.rows, 1);
  const auto sequence = document.GetSetting(u"PrintSequence").Take<AttributeValue::Integers>();
  std::vector<int> cut;
  try {
    const std::unique_ptr<qvPrinter> printer = qvOpenPrinter(choice.printer);
    const qvSheetPlan plan(*printer, setup);
    for (int number = choice.first_page; number <= choice.last_page; ++number) {
      const bool is_wanted = sequence.empty() || std::ranges::count(sequence, number) != 0;
      const auto index = static_cast<std::size_t>(number) - 1;
      if (is_wanted && plan.CutsOff(qvDescribePageToPrint(document, index))) cut.push_back(number);
    }
  } catch (const qvPrintError&) {
  } catch (const qvExportError&) {
  }
  return cut;
}

}  // namespace

zwReportDocPrint::zwReportDocPrint(qvReportDoc& document) : document_(document) {}

zwReportDocPrint::~zwReportDocPrint() = default;

HRESULT zwReportDocPrint::Refuse(HRESULT result, const std::string& cause) {
  error_ = cause;
  return result;
}

HRESULT zwReportDocPrint::Run(Step step, const std::function<void()>& work) {
  // The host is called during a step and may ask for another one. That is refused before anything
  // is touched, so the running job is left alone.
  if (is_busy_) return Refuse(E_FAIL, "the document is being printed");
  const qvRef<qvReportDoc> alive(&document_);
  const auto end = [&](HRESULT result, const std::string& cause) {
    // Closing fires DidPrint, so is_busy_ falls after it and a handler can't start a job in
    // between. The reset of hand_over_ is for a failure before there was a job, when CloseJob does
    // nothing.
    CloseJob();
    hand_over_.reset();
    is_busy_ = false;
    return Refuse(result, cause);
  };
  is_busy_ = true;
  try {
    if (step == Step::First) {
      // A job that StartPrint opened and nobody ended is dropped unsent.
      job_ = nullptr;
      cut_pages_.clear();
      document_.KeepSetting(u"PrintJobID", 0);
      if (!document_.Pdf().Permits(PDFPermission::Print))
        throw qvPrintError("the document does not permit printing", E_ACCESSDENIED);
    }
    hand_over_.emplace(
        document_, step == Step::First ? std::optional(qvDocumentEvent::WillPrint) : std::nullopt);
    if (!hand_over_->GoesOn()) throw qvPrintError("cancelled");
    work();
  } catch (const qvPrintError& error) {
    return end(error.Result(), error.what());
  } catch (const std::bad_alloc&) {
    return end(E_OUTOFMEMORY, "not enough memory");
  } catch (const std::exception& error) {
    return end(E_FAIL, error.what());
  }
  hand_over_.reset();
  is_busy_ = false;
  error_.clear();
  return S_OK;
}

// ---- The life of a job ----

void zwReportDocPrint::StartDocument(qvPrintRequest& request, bool prompt) {
  const std::string usual = document_.GetSetting(u"PrinterName").ToString().ToUTF8();
  // The document's printer fills in for a missing name; with a dialog it goes before the given one
  // too.
  if (request.printer.empty() || (prompt && !usual.empty())) request.printer = usual;
  request.file = document_.GetSetting(u"DestinationFile").ToString().ToUTF8();
  request.settings = StoredSettings(document_);
  request.last_page = std::min(request.last_page, std::int32_t(document_.GetPageCount()));
  if (prompt) {
    ShowPrintDialog(document_, request, [&](const Varkel::Folvane::IqvPrintChoice& choice) {
      return ListCutPages(document_, choice, request.settings);
    });
  }
  qvCheckCopies(request.copies);

  auto printer =
      request.file.empty()
          ? qvOpenPrinter(request.printer)
          : qvOpenFilePrinter(request.file, FindUsualPaper(document_, request.first_page));
  const qvPrinterCapabilities& can = printer->GetCapabilities();
  // Read after the dialog, since that has stored its answers in the document.
  qvJobSetup setup = ReadJobSetup(document_, request.settings);
  if (can.is_file && !setup.layout.tiles) {
    const auto first = static_cast<std::size_t>(request.first_page) - 1;
    TakePaperOfPage(document_.GetPage(first), setup.settings);
  }
  collates_ = setup.collate;
  copies_ = request.copies;
  // The printer makes the copies if its limit lies above their number and it can collate where
  // that is wanted; copies_ then drops to 1. Three collated copies on a printer that can't collate
  // leave copies_ at 3, and PrintPages runs three passes.
  if (can.most_copies > copies_ && (can.collates || !collates_))
    setup.copies = std::exchange(copies_, 1);
  job_ = std::make_unique<qvPrintJob>(document_, std::move(printer), setup);
  // The spooler hears of the job at its end only.
  constexpr std::int32_t stand_in = std::numeric_limits<std::int32_t>::max();
  document_.KeepSetting(u"PrintJobID", stand_in);
  document_.SelectAllObjects(false);
  document_.SelectAllCells(false);
}

// The document hears of it as it was before.
void zwReportDocPrint::TellEnd() {
  hand_over_.reset();
  document_.FireDocumentEvent(qvDocumentEvent::DidPrint);
}

void zwReportDocPrint::EndDocument() {
  // Comes before Send, so that a loss found here sends nothing.
  if (const std::string loss = hand_over_->DescribeLoss(); !loss.empty()) throw qvPrintError(loss);
  cut_pages_ = job_->GetCutPages();
  const int number = job_->Send();
  const std::optional<qvPrintError> failure = job_->GetFailure();
  // The job is gone before the failure is thrown below, so that CloseJob finds none: otherwise
  // DidPrint would be fired twice and the number just kept would be set to 0.
  job_ = nullptr;
  const bool keeps_number = document_.GetSetting(u"SpoolerFontManagement").ToInteger() != 0;
  document_.KeepSetting(u"PrintJobID", keeps_number ? number : 0);
  TellEnd();
  if (failure) throw *failure;
}

// One that has failed.
void zwReportDocPrint::CloseJob() {
  if (!std::exchange(job_, nullptr)) return;
  document_.KeepSetting(u"PrintJobID", 0);
  TellEnd();
}

// ---- All at once ----

HRESULT zwReportDocPrint::Print(const std::string& printer, bool prompt, int copies) {
  return Run(Step::First, [&] {
    PrintPages(MakePrintRequest(printer, copies), prompt,
               document_.GetSetting(u"PrintSequence").Take<AttributeValue::Integers>());
  });
}

HRESULT zwReportDocPrint::PrintRange(const std::string& printer, bool prompt, std::int32_t first,
                                     std::int32_t last, std::uint32_t copies_and_layout) {
  return Run(Step::First, [&] {
    // The upper half holds the layout, columns in its low byte and rows in its high one; 0 leaves
    // the settings alone. 0x02030001 is one copy with 3 columns and 2 rows.
    if (const std::uint32_t layout = copies_and_layout >> 16) {
      document_.KeepSetting(u"XPagesPerSheet", std::max(layout & 0xFF, 1u));
      document_.KeepSetting(u"YPagesPerSheet", std::max(layout >> 8, 1u));
    }
    PrintPages(MakePrintRequest(printer, copies_and_layout & 0xFFFF, first, last), prompt, {});
  });
}

void zwReportDocPrint::PrintPages(qvPrintRequest request, bool prompt,
                                  std::span<const std::int32_t> sequence) {
  StartDocument(request, prompt);
  std::vector<std::int32_t> pages;
  for (const std::int32_t number : sequence) {
    // The sequence keeps its order and repeats but loses pages outside the range: 5, -1, 2, 9
    // within 1 to 6 gives 5, a blank sheet and 2.
    if (number == blank_sheet || (number >= request.first_page && number <= request.last_page))
      pages.push_back(number);
  }
  for (std::int32_t number = request.first_page; sequence.empty() && number <= request.last_page;)
    pages.push_back(number++);
  // Checked up front, so that a page with too many copies ends the job before any is drawn.
  for (const std::int32_t number : pages) {
    if (const qvPDFPage* const page = document_.Pdf().GetPagePtr(std::size_t(number) - 1))
      qvCheckCopies(page->GetInteger("Copies"));
  }

  // Collated copies are whole passes, the others are made within PrintPass: two copies of two
  // pages are 1 2 1 2 or 1 1 2 2. When the host stops, no further pass begins, but EndDocument
  // still sends what was made.
  for (int pass = 0; pass < (collates_ ? copies_ : 1); ++pass) {
    if (pass > 0) job_->GetPlan().BeginCopy();
    if (!PrintPass(pages, sequence.empty())) break;
  }
  EndDocument();
}

// A host that answers false cancels: the exception leaves through Run, which drops the job.
void zwReportDocPrint::ReportProgress(std::int64_t steps, std::int64_t done) {
  if (!document_.GetContainer()->Fire_ProcessingProgress(&document_, steps, done))
    throw qvPrintError("cancelled");
}

bool zwReportDocPrint::PrintPass(std::span<const std::int32_t> pages, bool asks_host) {
  constexpr int leave_out = 0, stop = -1;
  qvContainerRef& host = document_.GetContainer();
  std::int64_t step = 0;
  bool goes_on = true;
  for (const std::int32_t number : pages) {
    const int answer = asks_host ? host->Fire_PrintPage(number) : 1;
    // Comes before the answer is looked at, so a page left out counts as a step too.
    ReportProgress(std::ssize(pages), ++step);
    goes_on = answer != stop;
    if (!goes_on) break;
    if (answer == leave_out) continue;
    // A page that can't be printed loses its other copies as well; the pass goes on with the next
    // page.
    for (int copy = 0; copy < (collates_ ? 1 : copies_); ++copy) {
      if (number == blank_sheet)
        job_->GetPlan().AddBlankSheet();
      else if (!job_->PrintOnePage(std::size_t(number) - 1))
        break;
    }
  }
  ReportProgress(-1, 0);
  return goes_on;
}

// ---- Page by page ----

HRESULT zwReportDocPrint::StartPrint(const std::string& printer, bool prompt, int copies) {
  return Run(Step::First, [&] {
    qvPrintRequest request = MakePrintRequest(printer, copies);
    StartDocument(request, prompt);
  });
}

HRESULT zwReportDocPrint::PrintPage(std::int32_t number) {
  // These checks stand outside Run, so a wrong number leaves the job open, while an exception
  // inside Run closes it.
  if (!job_) return Refuse(E_FAIL, "no job was started");
  if (number < 1 || std::size_t(number) > document_.GetPageCount())
    return Refuse(E_INVALIDARG, "there is no page " + std::to_string(number));
  bool is_printed = true;
  const HRESULT result = Run(Step::Later, [&] {
    job_->GetDrawings().DrawAnew();
    for (int copy = 1; copy <= copies_ && is_printed; ++copy) {
      ReportProgress(copies_, copy);
      is_printed = job_->PrintOnePage(std::size_t(number) - 1);
    }
    ReportProgress(-1, 0);
  });
  // A page that fails to print leaves Run with S_OK and the job open for further pages, so it is
  // refused here. If job_ is gone, Run has closed it, and its result says why.
  return is_printed || !job_ ? result : Refuse(E_FAIL, job_->GetFailure()->what());
}

HRESULT zwReportDocPrint::EndPrint() {
  return job_ ? Run(Step::Later, [&] { EndDocument(); }) : Refuse(E_FAIL, "no job was started");
}

// ---- The printer's own settings ----

HRESULT zwReportDocPrint::PrinterSetup() {
  // Run closes an open job on an exception, so a cancelled dialog would drop it.
  if (job_) return Refuse(E_FAIL, "the document is being printed");
  // As a later step it fires no WillPrint and doesn't ask for the permission to print.
  return Run(Step::Later, [&] {
    const std::string name = document_.GetSetting(u"PrinterName").ToString().ToUTF8();
    const std::unique_ptr<qvPrinter> printer = qvOpenPrinter(name);
    // Kept before the dialog, so it stays when the user cancels.
    if (name.empty()) document_.KeepSetting(u"PrinterName", qvString::FromUTF8(printer->GetName()));
    qvPrinterSettings settings = StoredSettings(document_);
    ShowPrinterSetup(document_, *printer, settings);
    qvGetDocInfo(document_.Pdf()).SetDevMode(settings.Write());
  });
}
