/*
 * Works out which pages a view shows and gives each its rectangle, row by row from the top. Rules
 * picks the range of pages and the gaps, the constructor places the pages, and the searches then
 * rely on tops that never decrease from one page to the next. Positions in the list count from the
 * first page shown, not from the start of the document.
 */
#include "report/document/showing/page_layout.h"

#include <algorithm>

#include "platform/rounding.h"
#include "report/content/reading/page_content.h"
#include "report/document/report_doc.h"

namespace {

// So that no sum of places overflows; the pages of a longer document share its end.
constexpr std::int32_t longest_layout = 1 << 29;
constexpr std::int32_t longest_page = 1 << 24;

// At least 1 twip each way, even for a page that can't be read, so that no rectangle is empty and
// right - 1 never falls below left.
qvPoint SizeInLayout(qvReportDoc& document, std::size_t index) {
  const qvPDFPage* const page = document.Pdf().GetPagePtr(index);
  const qvRectF area = page ? qvShownAreaOf(*page) : qvRectF();
  return {std::clamp(qvRounded(area.Width()), 1, longest_page),
          std::clamp(qvRounded(area.Height()), 1, longest_page)};
}

}  // namespace

qvPageLayout::Rules::Rules(qvReportDoc& document, ViewType view_type) : type(view_type) {
  gap = {std::clamp(document.GetSetting(u"InterPageXGap").ToInteger(), 1, longest_page),
         std::clamp(document.GetSetting(u"InterPageYGap").ToInteger(), 1, longest_page)};
  if (type == ViewType::qvReportViewPageContinuous &&
      document.GetSetting(u"StitchPagesInContinuousPageMode").ToInteger())
    gap.y = 0;
  // A table shows no pages: first and end both stay 0.
  if (type == ViewType::qvReportViewTable) return;
  end = document.GetPageCount();
  if (IsContinuous()) return;
  // With 5 pages and the current index 4, facing pages give first 4 and end 5, so the last page
  // stands alone.
  first = std::min(document.GetCurrentPageIndex(), end);
  end = std::min(end, first + (IsFacing() ? 2 : 1));
}

bool qvPageLayout::Rules::IsContinuous() const {
  return type == ViewType::qvReportViewPageContinuous ||
         type == ViewType::qvReportViewFacingPagesContinuous;
}

bool qvPageLayout::Rules::IsFacing() const {
  return type == ViewType::qvReportViewFacingPages ||
         type == ViewType::qvReportViewFacingPagesContinuous;
}

// With facing pages of 1000 by 1500 and 1000 by 1400 and gaps of 100, the second starts at 1100,
// the width is 2100, and the next continuous row starts at 1600.
qvPageLayout::qvPageLayout(qvReportDoc& document, const Rules& rules) : rules_(rules) {
  const std::size_t in_row = rules.IsFacing() ? 2 : 1;
  for (std::size_t row = rules.first; row < rules.end; row += in_row) {
    std::int32_t left = 0;
    std::int32_t height = 0;
    for (std::size_t index = row; index < std::min(row + in_row, rules.end); ++index) {
      const qvPoint size = SizeInLayout(document, index);
      pages_.push_back({left, size_.y, left + size.x, size_.y + size.y});
      size_.x = std::max(size_.x, left + size.x);
      left += size.x + rules.gap.x;
      height = std::max(height, size.y);
    }
    size_.y = std::min(size_.y + height + (rules.IsContinuous() ? rules.gap.y : 0), longest_layout);
  }
}

qvRect qvPageLayout::GetPageRect(std::size_t page) const {
  return Shows(page) ? pages_[page - rules_.first] : qvRect();
}

std::vector<std::size_t> qvPageLayout::FindPages(std::int32_t top, std::int32_t bottom) const {
  // Goes back by a full row, since one that starts above the range may reach into it. With single
  // pages at 0, 1600 and 3200, the range 1700 to 3300 first gives index 2, then steps back to 1
  // and finds both.
  auto page = std::ranges::upper_bound(pages_, top, {}, &qvRect::top);
  page -= std::min<std::ptrdiff_t>(page - pages_.begin(), rules_.IsFacing() ? 2 : 1);
  std::vector<std::size_t> found;
  for (; page != pages_.end() && page->top <= bottom; ++page)
    found.push_back(rules_.first + static_cast<std::size_t>(page - pages_.begin()));
  return found;
}

std::optional<std::size_t> qvPageLayout::FindPageAt(qvPoint point) const {
  const auto distance = [&](std::size_t page) {
    const qvRect rect = GetPageRect(page);
    return std::abs(std::int64_t{point.x} - std::clamp(point.x, rect.left, rect.right - 1)) +
           std::abs(std::int64_t{point.y} - std::clamp(point.y, rect.top, rect.bottom - 1));
  };
  const std::int32_t y = std::clamp(point.y, 0, size_.y);
  // In a gap, the row below must compete too. Between a page that ends at 1500 and one that starts
  // at 1600, a point at 1550 is 51 from the first and 50 from the second, which wins.
  const std::vector<std::size_t> near = FindPages(y, y + rules_.gap.y);
  if (near.empty()) return std::nullopt;
  return std::ranges::min(near, {}, distance);
}
