/*
 * Turns chosen pages of a report into one HTML5 document, written to a file with a picture folder
 * beside it or to a stream the caller supplies. Both routes work inside qvRunExport: the request
 * becomes DC options, and DrawWebPages draws the pages through a qvHtml5DC. That DC uses the
 * SiteFiles for its pictures, so the SiteFiles is declared first and outlives it. Commit follows
 * the last page, so an exception on the way skips it.
 */
#include "export/flow/html/html5/html5_export.h"

#include "export/flow/html/html5/html5_dc.h"
#include "export/flow/html/shared/web_export.h"
#include "report/export/export_driver.h"

namespace html {
namespace {

qvHtml5DC::Options ReadOptions(qvReportDoc& document, const qvHtml5Request& request) {
  using enum Varkel::Folvane::IqvHtml5ExportOptions;
  const auto [prefix, folder, address] = SplitNaming(request.image_naming);
  return {.is_full_document = HasOption(request.options, qvHtml5ExportOptionIncludeHeader),
          .is_utf8 = HasOption(request.options, qvHtml5ExportOptionUTF8Encoding),
          .embeds_images = HasOption(request.options, qvHtml5ExportOptionEmbedImages),
          .title = TitleOf(document, u"Folvanex HTML Export"),
          .image_prefix = prefix,
          .image_folder = folder,
          .image_address = address};
}

}  // namespace
}  // namespace html

HRESULT qvExportToHTML5(qvReportDoc& document, const std::filesystem::path& file,
                        const qvHtml5Request& request) {
  return qvRunExport(document, [&] {
    const std::vector<std::size_t> pages = qvChooseExportPages(document, request.range);
    html::qvHtml5DC::Options options = html::ReadOptions(document, request);
    // For "out/report.html" the pictures go to "out/report_images", while the page refers to them
    // as "report_images". The address is relative, so page and folder can be moved together.
    const std::string folder = file.stem().string() + "_images";
    options.image_prefix = "img";
    options.image_folder = file.parent_path() / folder;
    options.image_address = html::PathToAddress(folder);
    html::SiteFiles files;
    html::qvHtml5DC dc(files.Open(file).Stream(), files, std::move(options));
    html::DrawWebPages(document, dc, pages);
    files.Commit();
  });
}

HRESULT qvExportToHTML5(qvReportDoc& document, qvIOBasic& stream, const qvHtml5Request& request) {
  return qvRunExport(document, [&] {
    html::SiteFiles files;
    html::qvHtml5DC dc(stream, files, html::ReadOptions(document, request));
    html::DrawWebPages(document, dc, qvChooseExportPages(document, request.range));
    files.Commit();
  });
}
