#include "export/docx/device/page_links.h"

#include "pdf/document/navigation/actions.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/navigation/hyperlink.h"
#include "platform/text.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"

namespace {

std::string LinkToPage(std::size_t index) {
  return index == qvPDFDocument::no_page ? "" : "Pages[" + std::to_string(index + 1) + "]";
}

std::string TargetOfLink(qvPDFDocument& document, qvPDFHyperLink& link) {
  if (const auto* const address = dynamic_cast<qvPDFHyperLinkURL*>(&link))
    return address->GetURL().ToUTF8();
  const qvPDFDestination* destination = nullptr;
  if (auto* const inner = dynamic_cast<qvPDFHyperLinkBookmark*>(&link))
    destination = inner->Dest.Get();
  if (const auto* const action = dynamic_cast<qvPDFActionGoTo*>(link.A.Get());
      action && !destination)
    destination = action->GetDestination();
  const qvPDFPage* const page = destination ? destination->GetPage() : nullptr;
  return page ? LinkToPage(document.GetPageIndex(page)) : "";
}

}  // namespace

std::vector<DocxLinkArea> zwDocxReadPageLinks(qvReportDoc& document, std::size_t index) {
  std::vector<DocxLinkArea> areas;
  qvPDFPage* const page = document.Pdf().GetPagePtr(index);
  if (!page) return areas;
  const qvMatrix to_twips = qvPageToTwips(*page);
  for (std::size_t i = 0; i < page->GetAnnotCount(); ++i) {
    auto* const link = dynamic_cast<qvPDFHyperLink*>(page->GetAnnot(i));
    constexpr std::int32_t is_hidden = 2;
    if (!link || link->F & is_hidden) continue;
    std::string target = TargetOfLink(document.Pdf(), *link);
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
