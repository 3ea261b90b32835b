/*
 * Gathers pages on sheets and sends them to a printer as PDF files. PrintOnePage hands a page to
 * the plan, which calls back for its drawing at the scale it needs; no file is written then. Send
 * goes through the parts of the plan and lets WriteSheets build a file for each, from the drawings
 * that the pages have left. A page or part that fails is remembered and the others go on. Send
 * belongs after the last page.
 */
#include "view/printing/print_job.h"

#include <cmath>

#include "pdf/document/metadata/doc_info.h"
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "view/printing/opaque_resources.h"

namespace {

// Sizes have come through floats, and a trace too much makes readers add a row of pixels.
double WithoutTraces(double points) {
  // To a thousandth of a point: 612.0002 becomes 612.
  return std::round(points * 1000) / 1000;
}

// A printer gets all paper as it runs through, so that none has to guess which way to turn it.
qvRef<qvPDFPage> MakeSheetPage(qvPDFDocument& file, const qvSheet& sheet, bool is_fed,
                               const qvPageDrawings& drawings) {
  constexpr double point = 1 / qvTwipsPerPoint;
  const bool is_turned = is_fed && sheet.landscape;
  const double width = WithoutTraces((is_turned ? sheet.Length() : sheet.Width()) * point);
  const double length = WithoutTraces((is_turned ? sheet.Width() : sheet.Length()) * point);
  // Sheets count twips downwards from the top left, PDF counts points upwards from the bottom
  // left. The upright matrix flips the height; the turned one swaps the axes. A landscape sheet of
  // 15840 by 12240 twips becomes a page of 612 by 792 points, and its top right corner at (15840,
  // 0) lands at (0, 792).
  const qvMatrix to_points =
      is_turned ? qvMatrix{0, point, point, 0, 0, 0} : qvMatrix{point, 0, 0, -point, 0, length};

  const qvRef<qvPDFPage> page = file.CreatePage();
  page->GetPageFormat().SetMediaBox(0, 0, width, length);
  CVariantArray box;  // more exact than the twips of the format
  for (const double number : {0.0, 0.0, width, length})
    box.Add(qvVariant::Real(number));
  page->Set("MediaBox", qvVariant::Array(std::move(box)));

  qvResourceMap& names = page->GetResourceMap();
  std::string content;
  for (const qvSheet::Placement& placement : sheet.placements) {
    const qvPageDrawing& drawing = drawings.Get(placement.drawing);
    const std::string name = std::string("P").append(std::to_string(placement.drawing));
    names.SetAt(name, drawing.form);
    const qvRectF clip = to_points.BoundsOf(placement.clip);
    qvMatrix to_sheet = drawing.to_paper.Then(placement.to_sheet).Then(to_points);
    to_sheet.e = WithoutTraces(to_sheet.e);
    to_sheet.f = WithoutTraces(to_sheet.f);
    content += "q\n";
    // The clip is in points of the page, so it comes before the matrix changes the space; q and Q
    // keep both from the next placement.
    content += qvExactOperator({clip.left, clip.top, clip.Width(), clip.Height()}, "re W n");
    content += qvExactConcatenation(to_sheet) + '/' + name + " Do\nQ\n";
  }
  page->SetContent(Bytes(content.begin(), content.end()));
  return page;
}

}  // namespace

void qvCheckCopies(int copies) {
  constexpr int most_copies = 999;
  if (copies > most_copies)
    throw qvPrintError("more than " + std::to_string(most_copies) + " copies", E_INVALIDARG);
}

// The plan and the resolution come from the member, as the parameter is empty by then. This needs
// printer_ to stay declared before plan_ and drawings_.
qvPrintJob::qvPrintJob(qvReportDoc& document, std::unique_ptr<qvPrinter> printer,
                       const qvJobSetup& setup)
    : document_(document),
      printer_(std::move(printer)),
      title_(document.GetSetting(u"Title").ToString()),
      plan_(*printer_, setup),
      drawings_(document, printer_->GetCapabilities().dots_per_inch) {}

qvPageToPrint qvDescribePageToPrint(qvReportDoc& document, std::size_t index) {
  const qvExportPage page = qvDescribeExportPage(document, index);
  const qvPDFPage& pdf = *document.Pdf().GetPagePtr(index);
  return {.width = std::max(page.area.Width() * page.unit, 1.0),
          .length = std::max(page.area.Height() * page.unit, 1.0),
          .tray = pdf.GetPageFormat().PaperBin,
          .media_type = pdf.GetPageFormat().MediaType,
          .copies = pdf.GetInteger("Copies"),
          .sides = pdf.GetInteger("Duplex")};
}

bool qvPrintJob::PrintOnePage(std::size_t index) {
  try {
    const qvPageToPrint page = qvDescribePageToPrint(document_, index);
    // Throws qvPrintError, which isn't caught here and so ends the job, while a qvExportError
    // costs just this page.
    qvCheckCopies(page.copies);
    plan_.AddPage(page, [&](double scale) {
      return drawings_.Draw(qvDescribeExportPage(document_, index), scale);
    });
    if (plan_.CutsOff(page)) cut_pages_.insert(static_cast<int>(index) + 1);
    return true;
  } catch (const qvExportError& error) {
    if (!failure_) failure_.emplace(error.what());
    return false;
  }
}

int qvPrintJob::Send() {
  const std::string title = title_.IsEmpty() ? "Document" : title_.ToUTF8();
  int number = 0;
  for (const qvSheetPlan::Job& job : plan_.ListJobs()) {
    try {
      number = printer_->Print(title, job.options, [&](const std::filesystem::path& file) {
        WriteSheets(job.sheets, file);
      });
    } catch (const qvPrintError& error) {
      // The parts after a refused one are still sent, and the number stays that of the last part
      // that went through.
      if (!failure_) failure_ = error;
    }
  }
  return number;
}

void qvPrintJob::WriteSheets(std::span<const qvSheet> sheets,
                             const std::filesystem::path& path) const {
  qvPDFDocument file(document_.GetClasses());
  qvGetDocInfo(file).Title = title_;
  const bool is_fed = !printer_->GetCapabilities().is_file;
  for (const qvSheet& sheet : sheets)
    file.InsertPage(file.GetPageCount(), MakeSheetPage(file, sheet, is_fed, drawings_));
  qvPDFAlternates opaque;
  if (document_.GetSetting(u"IgnoreTransparencies").ToInteger()) {
    for (const qvSheet& sheet : sheets) {
      for (const qvSheet::Placement& placement : sheet.placements)
        qvMakeOpaque(drawings_.Get(placement.drawing).form->GetResources(), opaque);
    }
  }
  const qvPDFSaveResult result = file.Save(path);
  if (result) return;
  // Saving can still need data from the document's file, since the forms use its fonts and
  // pictures.
  throw qvPrintError(result.error == PDFSaveError::CannotRead
                         ? "the document's own file cannot be read any more"
                         : qvDescribeWriteError(result.system_error));
}
