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
std::vector<qvRef<qvTable>> MakeTables(qvReportDoc& document, const qvExportPage& page) {
  qvTableMaterial material(document);
  document.DrawPageObjects(material, page.index);
  material.Finish();
  std::vector<qvRef<qvTable>> tables = material.tables;
  if (auto table = qvTableConversion(material, page.area).Convert(document))
    tables.push_back(std::move(table));
  std::ranges::stable_sort(tables, {}, [](const auto& table) { return table->GetBoundRect().top; });
  return tables;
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
    qvDrawExport(*this, dc, pages, [&](const qvExportPage& page) {
      for (const qvRef<qvTable>& table : MakeTables(*this, page))
        table->Draw(dc);
    });
    file.Commit();
  });
}
