// Pages as RTF or as plain text. The document stays as it is, and gets no objects for it.
#include "export/flow/rtf_export/rtf_export.h"

#include "export/flow/rtf_export/rtf_layout_renderer.h"
#include "export/flow/rtf_export/text/paragraph_finding.h"
#include "export/flow/rtf_export/text/plain_text_renderer.h"
#include "pdf/document/saving/copy_bytes.h"
#include "platform/rounding.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"

namespace {

// One export of the chosen pages. Each page is drawn into a text device, its text is taken and
// then placed or laid out as a flow. Plain text goes straight to the output, RTF by way of a
// temporary file. The document and the request are held by reference and must outlive it.
class RtfExport {
 public:
  RtfExport(qvReportDoc& document, const qvRtfRequest& request)
      : document_(document),
        request_(request),
        pages_(qvChooseExportPages(document, request.range)) {
    // The option may be any number cast to the enumeration. Its order counts: here for the range,
    // and in Write, where all from Text on are plain text.
    if (request.option < qvRtfExportOptions::Advanced ||
        request.option > qvRtfExportOptions::AnsiText)
      throw qvExportError("there is no such option");
  }

  // `check` throws when the output has failed.
  void Write(qvIOBasic& output, const std::function<void()>& check) {
    // Set before anything is written, as DrawPages calls it after each page to stop early.
    check_ = check;
    request_.option >= qvRtfExportOptions::Text ? WritePlainText(output) : WriteRtf(output);
    output.Flush();
    // Checked once more, since buffered output may fail only in the flush.
    check_();
  }

 private:
  // A device has to know the unit of a page when that starts.
  void DrawPages(qvPageTextDC& dc, const std::function<void(qvPageText)>& write) const {
    dc.purpose = DrawingPurpose::Export;
    qvForEachExportPage(document_, pages_, [&](const qvExportPage& page) {
      dc.page_unit = page.unit;
      dc.StartPage(page.width, page.height);
      document_.DrawPageObjects(dc, page.index);
      write(dc.TakePageText());
      dc.EndPage();
      check_();
    });
  }

  // Level text first, then what is turned.
  template <class Renderer, class... Arguments>
  static void Flow(qvPageText text,
                   const std::function<qvLayoutManager(const qvPageText&)>& lay_out,
                   Arguments&... arguments) {
    // The turned text is taken out first; only what remains may then be moved to the front.
    std::vector<qvPageText> parts = qvTakeTurnedText(text);
    parts.insert(parts.begin(), std::move(text));
    for (const qvPageText& part : parts) {
      // The renderer works on this layout by reference, so it needs a name and has to be declared
      // first.
      const qvLayoutManager layout = lay_out(part);
      Renderer renderer(layout, arguments...);
      renderer.StartPage();
      renderer.Render();
      renderer.EndPage();
    }
  }

  void WritePlainText(qvIOBasic& output) const {
    const qvPlainTextLayoutRenderer::Options options{
        request_.use_tabs, request_.option == qvRtfExportOptions::AnsiText};
    // The mark of UTF-8, which text in an ANSI code page must not have.
    if (!options.is_ansi) output.Write("\xEF\xBB\xBF");
    qvPageTextDC dc(qvPageTextDC::Tables::AsLines);
    DrawPages(dc, [&](qvPageText text) {
      const auto lay_out = [&](const qvPageText& part) {
        // The paper is read anew for each page, since sizes may differ.
        return qvMakeFlowLayout(part, qvRounded(dc.paper), qvLineOverlap::Allowed);
      };
      Flow<qvPlainTextLayoutRenderer>(std::move(text), lay_out, output, options);
    });
  }

  // The head needs to know all pages. So these wait in a file of their own: some are dear to draw.
  void WriteRtf(qvIOBasic& output) const {
    qvFileStream pages;
    const auto check_pages = [&](int error) {
      if (error || pages.Failed()) throw qvExportError(qvDescribeWriteError(error));
    };
    check_pages(pages.OpenTemporary());
    const std::u16string default_font = document_.GetSetting(u"DefaultFont").ToString().ToWide();
    // Of a list such as "First,Second" only "First" is used; without a comma the whole name is.
    qvRtfDC dc(pages, request_.option, default_font.substr(0, default_font.find(u',')),
               static_cast<COLORREF>(document_.GetSetting(u"BackColor").ToInteger()));
    DrawPages(dc, [&](qvPageText text) {
      dc.AddResources(text);
      WriteRtfPage(dc, std::move(text));
      // DrawPages checks only the output, which has received nothing yet; a full disk shows here.
      check_pages(pages.GetWriteError());
    });
    dc.EndDocument();
    pages.Flush();
    check_pages(pages.GetWriteError());
    output.Write(dc.FormatHead({document_.GetSetting(u"Title").ToString().ToWide(),
                                document_.GetSetting(u"Author").ToString().ToWide(), u"Folvane"}));
    // Either side may have failed. If it was the output, check_ throws its own error; otherwise
    // reading was at fault.
    if (!qvCopyBytes(pages, 0, pages.GetLength(), output)) {
      check_();
      throw qvExportError("its pages can't be read back");
    }
  }

  void WriteRtfPage(qvRtfDC& dc, qvPageText text) const {
    // Comes first in both layouts: it ends the open paragraph and takes the turned lines out of
    // the text.
    dc.WriteShapes(text);
    if (request_.option == qvRtfExportOptions::Advanced) return dc.WritePlacedText(std::move(text));
    // The words behind a scan would be written over its picture.
    if (dc.HasShapes()) {
      // This goes before paragraphs are found, while blocks can still be judged as single lines.
      // Without shapes there is no picture, so invisible words stay.
      std::erase_if(text.blocks, [](const qvTextBlock& block) {
        const qvDrawnLine* const line = block.AsLine();
        return line && !line->GetMainRun().style.IsVisible();
      });
    }
    qvFindParagraphs(text);
    const auto lay_out = [&](const qvPageText& part) {
      return qvMakeReadingLayout(part, qvRounded(dc.paper), dc.HasShapes());
    };
    Flow<qvRtfLayoutRenderer>(std::move(text), lay_out, dc);
  }

  qvReportDoc& document_;
  const qvRtfRequest& request_;
  std::vector<std::size_t> pages_;
  std::function<void()> check_;
};

}  // namespace

HRESULT qvExportToRTF(qvReportDoc& document, const std::filesystem::path& path,
                      const qvRtfRequest& request) {
  return qvRunExport(document, [&] {
    // Made before the file is opened, so that a wrong option throws before the path is touched.
    RtfExport rtf(document, request);
    qvExportFile file(path);
    rtf.Write(file.Stream(), [&] { file.Check(); });
    // Reached only if all was written, flushed and checked; an error leaves by exception before
    // it.
    file.Commit();
  });
}

HRESULT qvExportToRTF(qvReportDoc& document, qvIOBasic& stream, const qvRtfRequest& request) {
  return qvRunExport(document, [&] {
    // The stream belongs to the caller: what was written before an error stays in it.
    RtfExport(document, request).Write(stream, [&] {
      if (stream.Failed()) throw qvExportError("cannot be written");
    });
  });
}
