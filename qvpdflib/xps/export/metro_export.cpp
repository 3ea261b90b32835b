/*
 * Exports a report document as an XPS file, as a package of XAML canvases, or as the markup of a
 * single object, by drawing it on a qvMetroDC that fills a PackageOutput. Both package exports
 * share one routine, which picks and numbers the pages, builds the outline, then draws each page
 * and adds its links. The outline has to be there before drawing, because text drawn later
 * redirects its entries. Outline and links look pages up in one table, so they agree on which
 * pages are exported. The zip bytes leave through a callback, into a buffer or into a file that is
 * committed last.
 */
#include "xps/export/metro_export.h"

#include "core/text/font_names.h"
#include "pdf/document/catalog.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/export/export_driver.h"
#include "report/export/export_links.h"
#include "xps/export/metro_dc.h"

namespace xps {
namespace {

// Not through the document, which would count it among its fonts from then on.
std::shared_ptr<const qvFontFace> FindDefaultFace(qvReportDoc& document) {
  const auto font = qvParseFontKey(document.GetDefaultFontKey().ToWide());
  return qvFindFont({.family = font ? WideToUTF8(font->face_name) : ""}).Face();
}

// In the package, by their indices in the document.
using PageNumbers = std::unordered_map<std::size_t, std::size_t>;

// Indices count from 0 and numbers from 1: pages {4, 7} give 4 -> 1 and 7 -> 2. An index that
// occurs twice keeps its first number.
PageNumbers NumberPages(std::span<const std::size_t> pages) {
  PageNumbers numbers;
  for (std::size_t i = 0; i < pages.size(); ++i)
    numbers.try_emplace(pages[i], i + 1);
  return numbers;
}

// Bookmarks that lead to a page which isn't exported are left out; those below them move up.
class OutlineCollector {
 public:
  OutlineCollector(qvReportDoc& document, const PageNumbers& numbers, PackageOutput& output)
      : document_(document), output_(output), numbers_(numbers) {}

  void AddChildren(qvPDFBookmark& parent, int level, int depth = 0) {
    // The depth counts calls and the level counts indentation. They differ, since a left-out
    // bookmark adds to the depth alone; so the limit has to test the depth.
    if (depth > document_.Pdf().GetLimits().Get().nesting) return;
    for (const qvRef<qvPDFBookmark>& bookmark : parent.GetChildren()) {
      // A bookmark is taken the first time it is reached, so a tree that loops back on itself
      // still ends.
      if (seen_.insert(bookmark.get()).second) Add(*bookmark, level, depth + 1);
    }
  }

 private:
  void Add(qvPDFBookmark& bookmark, int level, int depth) {
    const qvString name = document_.GetBookmarkTarget(bookmark);
    const auto* const target =
        name.IsEmpty() ? nullptr : dynamic_cast<const qvPDFObject*>(document_.FindObject(name));
    // An object that has a page decides over the destination of the bookmark, which may have moved
    // apart from it.
    const std::size_t page = target && target->GetPage() != qvPDFObject::no_page
                                 ? static_cast<std::size_t>(target->GetPage())
                                 : document_.Pdf().GetPageIndex(bookmark.GetDestinationPage());
    const MetroString title = bookmark.Title.ToUTF8();
    if (const auto number = numbers_.find(page); number != numbers_.end()) {
      output_.AddOutlineEntry(title, target, number->second, level);
      AddChildren(bookmark, level + 1, depth);
    } else if (page != qvPDFDocument::no_page) {
      // The children take the place of their parent: below a left-out bookmark of level 2 they are
      // at level 2 themselves.
      AddChildren(bookmark, level, depth);
    } else {
      // Without a page the bookmark is a heading. It has to be begun before its children and ended
      // after them, since the end looks at the entry that follows it.
      const auto* const address = dynamic_cast<const qvPDFActionURI*>(bookmark.A.Get());
      const std::size_t heading =
          output_.BeginOutlineHeading(title, address ? address->URI : "", level);
      AddChildren(bookmark, level + 1, depth);
      output_.EndOutlineHeading(heading);
    }
  }

  qvReportDoc& document_;
  PackageOutput& output_;
  const PageNumbers& numbers_;
  std::unordered_set<const qvPDFBookmark*> seen_;
};

// Where links of the document lead within the package.
class LinkResolver {
 public:
  LinkResolver(qvReportDoc& document, const PageNumbers& numbers, const PackageOutput& output)
      : document_(document), output_(output), numbers_(numbers) {}

  // Empty when that is a page which isn't exported.
  MetroString OfTarget(std::string_view target) const {
    // A target that names no page becomes a URI as it is; a page has to be among the exported ones
    // to get an address.
    const std::optional<std::size_t> page = qvReadLinkedPage(target);
    if (!page) return qvMakeLinkUri(target);
    const auto number = numbers_.find(*page);
    return number == numbers_.end() ? MetroString() : output_.GetAddressOfPage(number->second);
  }
  MetroString OfObject(std::string_view link) const {
    return OfTarget(qvResolveExportLink(document_, link));
  }

 private:
  qvReportDoc& document_;
  const PackageOutput& output_;
  const PageNumbers& numbers_;
};

void RunMetroExport(qvReportDoc& document, opc::ZipWriter& writer, const MetroOptions& options,
                    qvPageRange range) {
  const std::vector<std::size_t> pages = qvChooseExportPages(document, range);
  const PageNumbers numbers = NumberPages(pages);
  PackageOutput output(&writer, options);
  output.SetDefaultFont(FindDefaultFace(document));
  if (qvPDFBookmark* const root = document.Pdf().GetCatalog().Outlines.Get())
    OutlineCollector(document, numbers, output).AddChildren(*root, 1);
  const LinkResolver links(document, numbers, output);
  qvMetroDC dc(output);
  // The resolver holds references to locals, so links has to outlive the drawing below. XAML gets
  // no resolver, and further down no link areas either.
  if (!options.xaml) dc.SetResolver([&](std::string_view link) { return links.OfObject(link); });
  qvDrawExport(document, dc, pages, [&](const qvExportPage& page) {
    dc.ShowArea(page.area, page.unit);
    document.DrawPageObjects(dc, page.index);
    if (options.xaml) return;
    for (const qvExportLink& link : qvReadExportLinks(document, page.index))
      dc.AddLink(link.area, links.OfTarget(link.target));
  });
}

// Failures of the file and of the driver tell their causes themselves.
HRESULT RunAsXpsExport(qvReportDoc& document, const std::function<void()>& work) {
  return qvRunExport(document, [&] {
    try {
      // MetroException is turned into an export error within the work, so that qvRunExport gets to
      // see that kind; other exceptions pass unchanged.
      work();
    } catch (const MetroException&) {
      throw qvExportError("Error exporting to XPS, check if XML parsing dll is available");
    }
  });
}

}  // namespace

HRESULT ExportToXaml(qvReportDoc& document, Bytes& package) {
  return RunAsXpsExport(document, [&] {
    package.clear();
    opc::ZipWriter writer([&](ByteView bytes) {
      package.insert(package.end(), bytes.begin(), bytes.end());
      return true;
    });
    const bool obfuscates = document.GetSetting(u"ObfuscateFonts").ToInteger() != 0;
    RunMetroExport(document, writer, {.xaml = true, .obfuscate_fonts = obfuscates}, {});
  });
}

std::string RenderToXpsMarkup(qvReportDoc& document, qvPDFObject& object) {
  // Without a writer no part is written; the output serves to give names and fonts to the markup.
  PackageOutput output(nullptr, {.xaml = true, .obfuscate_fonts = false});
  output.SetDefaultFont(FindDefaultFace(document));
  qvMetroDC dc(output);
  return dc.CaptureMarkup([&] { object.Draw(dc); });
}

HRESULT ExportToMetro(qvReportDoc& document, const std::filesystem::path& path, qvPageRange range) {
  return RunAsXpsExport(document, [&] {
    qvExportFile file(path);
    opc::ZipWriter writer([&](ByteView bytes) {
      file.Stream().Write(bytes.data(), bytes.size());
      // A failed write is told by Check, after each block, and so the callback itself can return
      // true.
      file.Check();
      return true;
    });
    RunMetroExport(document, writer, {}, range);
    // An exception above skips this line, so a broken export isn't committed.
    file.Commit();
  });
}

}  // namespace xps
