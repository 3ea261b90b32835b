// Pages as a workbook. The texts of each page are made a table beside the document, which stays as
// it is; tables that lie on the page already go in as they are.
#include "export/flow/excel/excel_export.h"

#include "export/flow/excel/excel_dc.h"
#include "report/document/report_doc.h"
#include "report/document/saving/document_saver.h"
#include "report/export/export_driver.h"
#include "report/tables/conversion/reading_tables.h"

using Varkel::Folvane::IqvExcelExportOption;

namespace {

qvExcelDC::Options ReadExcelOptions(IqvExcelExportOption options) {
  using enum IqvExcelExportOption;
  const auto has = [=](IqvExcelExportOption bit) {
    return (static_cast<int>(options) & static_cast<int>(bit)) != 0;
  };
  return {has(qvExcelExportOptionMultipleSheets),
          has(qvExcelExportDecimalSeparator_Comma) ? u',' : u'.'};
}

void DrawTables(qvReportDoc& document, const qvExportPage& page, qvExcelDC& dc) {
  for (auto& [table, found] : qvReadTables(document, page.index, page.area))
    table ? table->Draw(dc) : dc.AddFoundTable(document, std::move(found));
}

}  // namespace

HRESULT qvExportToExcel(qvReportDoc& document, const std::filesystem::path& path,
                        IqvExcelExportOption options, qvPageRange range) {
  return qvRunExport(document, [&] {
    const std::vector<std::size_t> pages = qvChooseExportPages(document, range);
    qvExportFile file(path);
    qvExcelDC dc(
        [&](std::string_view bytes) {
          file.Stream().Write(bytes);
          file.Check();
          return true;
        },
        ReadExcelOptions(options));
    qvDrawExport(document, dc, pages,
                 [&](const qvExportPage& page) { DrawTables(document, page, dc); });
    file.Commit();
    if (dc.GetCutTexts() > 0)
      qvAddToLog(document, "Warning: Of " + std::to_string(dc.GetCutTexts()) +
                               " cells, the workbook has only the first 32767 characters.\n");
  });
}
