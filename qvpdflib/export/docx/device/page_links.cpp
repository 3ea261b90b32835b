/*
 * Turns the links of a document into targets for the export. Link annotations are collected with
 * the places where they show, while the link text of an object is first sought among the bookmarks
 * and then taken as a page or an address.
 */
#include "export/docx/device/page_links.h"

#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

std::string LinkToPage(std::size_t index) {
  // Pages count from 1 in a target, so index 0 gives "Pages[1]".
  return index == qvPDFDocument::no_page ? "" : "Pages[" + std::to_string(index + 1) + "]";
}

}  // namespace

std::vector<DocxLinkArea> zwDocxReadPageLinks(qvReportDoc& document, std::size_t index) {
  std::vector<DocxLinkArea> areas;
  const qvRef<qvReportPage> page(document.GetPage(index));
  if (!page) return areas;
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page->GetKnownObjects())) {
    auto* const link = dynamic_cast<qvPDFHyperLink*>(object->GetSourceAnnotation().get());
    constexpr std::int32_t is_hidden = 2;
    if (!link || link->F & is_hidden) continue;
    const std::string target = qvGetLinkTarget(*link).ToUTF8();
    if (target.empty()) continue;
    // The rectangle is read inside the callback, for the place being shown.
    page->WhereShown(*object, [&] { areas.push_back({object->GetCoveredRect(), target}); });
  }
  return areas;
}

std::string zwDocxResolveObjectLink(qvReportDoc& document, std::string_view link) {
  const bool is_inner = link.starts_with('#');
  const qvString name = qvString::FromWide(UTF8ToWide(link.substr(is_inner)));
  if (qvPDFBookmark* const bookmark = document.FindBookmark(name))
    return LinkToPage(document.Pdf().GetPageIndex(bookmark->GetDestinationPage()));
  // Without such a bookmark, "#Pages[3]" gives "Pages[3]", "#Summary" leads nowhere, and a text
  // without "#" is kept as an address.
  return is_inner && name.FindA("Pages[", 0, false) != 0 ? "" : name.ToUTF8();
}
