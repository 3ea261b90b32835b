// Pages as a workbook. The texts of each page are made a table beside the document, which stays as
// it is; tables that lie on the page already go in as they are.
#include <algorithm>

#include "export/flow/excel/excel_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/tables/conversion/table_conversion.h"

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

// From the top of the page down.
void DrawTables(qvReportDoc& document, const qvExportPage& page, qvExcelDC& dc) {
  qvTableMaterial material(document, qvTableMaterial::Use::OnlyRead);
  document.DrawPageObjects(material, page.index);
  material.Finish();
  std::vector<qvRef<qvTable>> tables = material.tables;
  const auto found = qvTableConversion(material, page.area).Convert(document);
  if (found) tables.push_back(found);
  std::ranges::stable_sort(tables, {}, [](const auto& table) { return table->GetBoundRect().top; });
  for (const qvRef<qvTable>& table : tables) {
    dc.tables_were_found = table == found;
    table->Draw(dc);
  }
}

}  // namespace

HRESULT qvReportDoc::ExportToExcel(const std::filesystem::path& path, IqvExcelExportOption options,
                                   qvPageRange range) {
  return qvRunExport(*this, [&] {
    const std::vector<std::size_t> pages = qvChooseExportPages(*this, range);
    qvExportFile file(path);
    qvExcelDC dc(
        [&](std::string_view bytes) {
          file.Stream().Write(bytes);
          file.Check();
          return true;
        },
        ReadExcelOptions(options));
    qvDrawExport(*this, dc, pages, [&](const qvExportPage& page) { DrawTables(*this, page, dc); });
    file.Commit();
  });
}
