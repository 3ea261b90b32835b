#include "report/document/editing/column_edge.h"

#include <algorithm>
#include <limits>

#include "platform/units.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/text/object/text.h"

namespace {

// Of the nearest paragraph above or below the line, among the objects around it: those of a joined
// page stand in the order of their rows.
std::optional<float> FindEdgeOfColumn(qvReportPage& page, const qvText& line) {
  constexpr std::ptrdiff_t most_looks = 200;  // on either side
  const qvReportPage::Objects& objects = page.GetObjects();
  const auto place = std::ranges::find_if(
      objects, [&](const qvRef<qvPDFObject>& object) { return object.get() == &line; });
  const auto first = place - std::min(place - objects.begin(), most_looks);
  const auto end = place + std::min(objects.end() - place, most_looks);
  const qvRectF own = line.GetBoundRect().Normalized();
  std::optional<float> edge;
  float nearest = std::numeric_limits<float>::infinity();
  for (const qvRef<qvPDFObject>& object : std::ranges::subrange(first, end)) {
    const auto* const text = dynamic_cast<const qvText*>(object.get());
    if (!text || !text->IsJoinedParagraph()) continue;
    const qvRectF rect = text->GetBoundRect().Normalized();
    const float away = std::max(rect.top - own.bottom, own.top - rect.bottom);
    if (away >= nearest || rect.left > own.left + own.Height() || rect.right < own.right) continue;
    nearest = away;
    edge = rect.right;
  }
  return edge;
}

}  // namespace

std::optional<float> qvFindEdgeForLongLine(const qvText& line, float right) {
  const qvRectF former = line.GetBoundRect().Normalized();
  qvReportDoc* const document = line.GetDocument();
  if (right <= former.right || !line.IsInDocument() || !line.GetTurn().IsIdentity()) return {};
  qvReportPage* const page = document->GetPage(static_cast<std::size_t>(line.GetPage()));
  if (!page || !page->Pdf()) return {};
  const std::optional<float> column = FindEdgeOfColumn(*page, line);
  if (column) return right > *column ? column : std::nullopt;
  const qvRectF paper = qvShownAreaOf(*page->Pdf());
  if (right <= paper.right || former.right > paper.right) return {};
  constexpr auto widest_margin = static_cast<float>(qvTwipsPerInch);
  const float margin = std::clamp(former.left - paper.left, 0.0f, widest_margin);
  return std::max(paper.right - margin, former.right);
}
