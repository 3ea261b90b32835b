#include "export/docx/device/page_links.h"

#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"

namespace {

std::string LinkToPage(std::size_t index) {
  return index == qvPDFDocument::no_page ? "" : "Pages[" + std::to_string(index + 1) + "]";
}

}  // namespace

std::vector<DocxLinkArea> zwDocxReadPageLinks(qvReportDoc& document, std::size_t index) {
  std::vector<DocxLinkArea> areas;
  qvPDFPage* const page = document.Pdf().GetPagePtr(index);
  if (!page) return areas;
  // Links go with their words.
  if (qvReportPage* const known = document.PeekPage(index)) known->WriteAnnotations();
  const qvMatrix to_twips = qvPageToTwips(*page);
  for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
    auto* const link = dynamic_cast<qvPDFHyperLink*>(page->GetAnnot(i));
    constexpr std::int32_t is_hidden = 2;
    if (!link || link->F & is_hidden) continue;
    std::string target = qvGetLinkTarget(*link).ToUTF8();
    if (!target.empty()) areas.push_back({to_twips.BoundsOf(link->GetRect()), std::move(target)});
  }
  return areas;
}

std::string zwDocxResolveObjectLink(qvReportDoc& document, std::string_view link) {
  const bool is_inner = link.starts_with('#');
  const qvString name = qvString::FromWide(UTF8ToWide(link.substr(is_inner)));
  if (qvPDFBookmark* const bookmark = document.FindBookmark(name))
    return LinkToPage(document.Pdf().GetPageIndex(bookmark->GetDestinationPage()));
  return is_inner && name.FindA("Pages[", 0, false) != 0 ? "" : name.ToUTF8();
}
