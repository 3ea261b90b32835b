// Pages as classic web pages. A failure leaves no file behind.
#include "export/flow/html/classic/html_export.h"

#include "export/flow/html/classic/html_dc.h"
#include "export/flow/html/shared/web_export.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/optimizer/document_optimizer.h"

namespace html {
namespace {

using Varkel::Folvane::IqvHtmlExportOption;

qvHtmlDC::Options ReadOptions(qvReportDoc& document, const qvHtmlRequest& request) {
  using enum IqvHtmlExportOption;
  // The two lowest bits hold the page mode, so each value they can have is one of PageMode; 2, for
  // example, is SinglePage.
  qvHtmlDC::Options options{
      .page_mode = static_cast<qvHtmlDC::PageMode>(static_cast<int>(request.options) & 3),
      .has_vector_graphics = HasOption(request.options, qvHtmlExportOptionVectorGraphics),
      .resolution_limit = request.resolution_limit,
      .title = TitleOf(document),
      .generator = TitleOf(document, u"Folvane HTML Export")};
  options.has_paragraphs = document.GetOptimizer().GetLevel() > 1;
  // PNG wins when both bits are set; with neither, the type stays Fitting.
  if (HasOption(request.options, qvHtmlExportOptionForceImagesToPng))
    options.picture_type = qvImageFile::Type::Png;
  else if (HasOption(request.options, qvHtmlExportOptionForceImagesToJpg))
    options.picture_type = qvImageFile::Type::Jpeg;
  const auto color = static_cast<COLORREF>(document.GetSetting(u"BackColor").ToInteger());
  if (color != qvNoColor) options.background = color & 0xFFFFFF;
  if (!request.image_naming.empty()) {
    // tuple_cat makes a tuple of the parts, which std::tie can then assign to the three options in
    // one go.
    std::tie(options.images_folder, options.backgrounds_folder, options.picture_prefix) =
        std::tuple_cat(SplitNaming(request.image_naming));
  }
  return options;
}

}  // namespace
}  // namespace html

HRESULT qvExportToHTML(qvReportDoc& document, const std::filesystem::path& file,
                       const qvHtmlRequest& request) {
  bool has_untranslated_text = false;
  const HRESULT result = qvRunExport(document, [&] {
    const std::vector<std::size_t> pages = qvChooseExportPages(document, request.range);
    html::qvHtmlDC::Options options = html::ReadOptions(document, request);
    // A copy, since the list is needed again for the drawing below.
    options.pages = pages;
    // Several documents may share the folders that nobody named.
    if (request.image_naming.empty()) options.background_prefix = file.stem().string() + "_";
    // Declared before the device, which keeps working with it, so that it also outlives the
    // device.
    html::SiteFiles files;
    html::qvHtmlDC dc(file, files, std::move(options));
    html::DrawWebPages(document, dc, pages);
    // Reached only when all pages have been drawn. The flag is read last, so if the export stops
    // earlier it stays false and the result of qvRunExport is what the caller gets.
    files.Commit();
    has_untranslated_text = dc.HasUntranslatedText();
  });
  return has_untranslated_text ? S_FALSE : result;
}
