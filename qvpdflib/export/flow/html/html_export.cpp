// Pages as web pages. A failure leaves no file behind.
#include <array>

#include "export/flow/html/classic/html_dc.h"
#include "export/flow/html/html5/html5_dc.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/export/flow_requests.h"

namespace html {
namespace {

using Varkel::Folvane::IqvHtml5ExportOptions;
using Varkel::Folvane::IqvHtmlExportOption;

template <class Options>
bool HasOption(Options options, Options option) {
  // True if any bit of the option is set, so an option of value 0 never counts as chosen.
  return (static_cast<int>(options) & static_cast<int>(option)) != 0;
}

// "a|b|c". Empty fields don't count, and missing ones are empty.
std::array<std::string, 3> SplitNaming(std::string_view naming) {
  std::array<std::string, 3> fields;
  for (std::string& field : fields) {
    // Runs of separators are skipped whole: "img||pics" gives "img", "pics" and an empty third
    // field. At the end of the text find_first_not_of returns npos, which the minimum turns into
    // the remaining length.
    naming.remove_prefix(std::min(naming.find_first_not_of('|'), naming.size()));
    field = naming.substr(0, naming.find('|'));
    naming.remove_prefix(field.size());
  }
  return fields;
}

std::u16string TitleOf(qvReportDoc& document, std::u16string_view otherwise = {}) {
  const std::u16string title = document.GetSetting(u"Title").ToString().ToWide();
  return title.empty() ? std::u16string(otherwise) : title;
}

void DrawWebPages(qvReportDoc& document, qvWebDC& dc, std::span<const std::size_t> pages) {
  qvDrawExport(document, dc, pages, [&](const qvExportPage& page) {
    // The area and unit of the page have to be known to the DC before its objects are drawn.
    dc.ShowArea(page.area, page.unit);
    document.DrawPageObjects(dc, page.index);
  });
}

qvHtmlDC::Options ReadOptions(qvReportDoc& document, const qvHtmlRequest& request) {
  using enum IqvHtmlExportOption;
  // The two lowest bits of the options are a number, the page mode, and not flags: a value of 6
  // gives mode 2. Higher bits are tested one by one.
  qvHtmlDC::Options options{
      .page_mode = static_cast<qvHtmlDC::PageMode>(static_cast<int>(request.options) & 3),
      .has_vector_graphics = HasOption(request.options, qvHtmlExportOptionVectorGraphics),
      .resolution_limit = request.resolution_limit,
      .title = TitleOf(document),
      .generator = TitleOf(document, u"Folvane HTML Export")};
  // Without this setting the default of the DC's options stays. A level of 2 or more turns
  // paragraphs on.
  if (const AttributeValue* const level = document.FindSetting(u"OptimizationLevel"))
    options.has_paragraphs = level->ToInteger() > 1;
  // PNG wins if both are asked for. With neither, the picture type keeps its default.
  if (HasOption(request.options, qvHtmlExportOptionForceImagesToPng))
    options.picture_type = qvImageFile::Type::Png;
  else if (HasOption(request.options, qvHtmlExportOptionForceImagesToJpg))
    options.picture_type = qvImageFile::Type::Jpeg;
  const auto color = static_cast<COLORREF>(document.GetSetting(u"BackColor").ToInteger());
  // The mask drops the highest byte and keeps the three colour bytes. The comparison comes first,
  // as it needs the whole value.
  if (color != qvNoColor) options.background = color & 0xFFFFFF;
  if (!request.image_naming.empty()) {
    // The fields stand in another order than for HTML5: picture folder, background folder, then
    // prefix. Once a naming is given, a field missing from it is set to empty and replaces the
    // default.
    std::tie(options.images_folder, options.backgrounds_folder, options.picture_prefix) =
        std::tuple_cat(SplitNaming(request.image_naming));
  }
  return options;
}

qvHtml5DC::Options ReadOptions(qvReportDoc& document, const qvHtml5Request& request) {
  using enum IqvHtml5ExportOptions;
  // Here the prefix comes first, then the folder, then its address. An export to a file overwrites
  // all three afterwards.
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

// S_FALSE when the *this has glyphs of which nobody knows the characters.
HRESULT qvReportDoc::ExportToHTML(const std::filesystem::path& file, const qvHtmlRequest& request) {
  // Lives outside the lambda because the DC that knows the answer is gone when qvRunExport
  // returns.
  bool has_untranslated_text = false;
  const HRESULT result = qvRunExport(*this, [&] {
    const std::vector<std::size_t> pages = qvChooseExportPages(*this, request.range);
    html::qvHtmlDC::Options options = html::ReadOptions(*this, request);
    // The DC takes the options over when it is made, so the page count and the prefix must be set
    // before that. For "report.html" the prefix is "report_".
    options.page_count = pages.size();
    // Several documents may share the folders that nobody named.
    if (request.image_naming.empty()) options.background_prefix = file.stem().string() + "_";
    html::SiteFiles files;
    html::qvHtmlDC dc(file, files, std::move(options));
    html::DrawWebPages(*this, dc, pages);
    files.Commit();
    // Set after Commit, so an export that was broken off by an exception leaves it false and its
    // own result is returned, not S_FALSE.
    has_untranslated_text = dc.HasUntranslatedText();
  });
  return has_untranslated_text ? S_FALSE : result;
}

HRESULT qvReportDoc::ExportToHTML5(const std::filesystem::path& file,
                                   const qvHtml5Request& request) {
  return qvRunExport(*this, [&] {
    // The pages are chosen before the file is opened, so a failure in the choice comes before any
    // output.
    const std::vector<std::size_t> pages = qvChooseExportPages(*this, request.range);
    html::qvHtml5DC::Options options = html::ReadOptions(*this, request);
    const std::string folder = file.stem().string() + "_images";
    options.image_prefix = "img";
    options.image_folder = file.parent_path() / folder;
    options.image_address = html::PathToAddress(folder);
    html::SiteFiles files;
    // The page itself is opened through the SiteFiles as well, so that it is committed together
    // with its pictures.
    html::qvHtml5DC dc(files.Open(file).Stream(), files, std::move(options));
    html::DrawWebPages(*this, dc, pages);
    files.Commit();
  });
}

// The page goes to the caller's stream, so the SiteFiles has just the pictures that aren't
// embedded. There is no file name to derive a folder from, so the naming of the request is used as
// it is.
HRESULT qvReportDoc::ExportToHTML5(qvIOBasic& stream, const qvHtml5Request& request) {
  return qvRunExport(*this, [&] {
    html::SiteFiles files;
    html::qvHtml5DC dc(stream, files, html::ReadOptions(*this, request));
    html::DrawWebPages(*this, dc, qvChooseExportPages(*this, request.range));
    files.Commit();
  });
}
