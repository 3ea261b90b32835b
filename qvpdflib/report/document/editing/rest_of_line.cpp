#include "report/document/editing/rest_of_line.h"

#include <algorithm>
#include <cmath>

#include "fonts/glyph_gaps.h"
#include "report/content/reading/page_content.h"
#include "report/pages/report_page.h"

namespace {

constexpr float unseen = 20;         // twips
constexpr float unprintable = 360;   // at the edge of the paper
constexpr std::size_t most = 4'000;  // a map has no lines, and a host may write into each label

struct Neighbour {
  qvPDFObject* object;
  qvRectF rect;
};

}  // namespace

std::vector<qvPushed> qvFindRestOfLine(const qvText& text, const qvRectF& former,
                                       const qvReportPage& page) {
  const qvRectF now = text.GetBoundRect().Normalized();
  const float line = former.Height();
  const bool stays = std::fabs(now.left - former.left) <= unseen &&
                     std::fabs(now.Height() - line) <= unseen && former.Width() > 0;
  float push = now.right - former.right;
  if (!stays || std::fabs(push) < unseen || page.PeekObjects().size() > most) return {};

  std::vector<Neighbour> texts, others;
  for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
    const qvRectF rect = object->GetBoundRect().Normalized();
    const float middle = (rect.top + rect.bottom) / 2;
    const bool is_beside = middle > former.top && middle < former.bottom + line / 4 &&
                           rect.left >= former.right - line / 4;
    if (object.get() == &text || !is_beside) continue;
    (object->GetType() == qvObjectTypeText ? texts : others).push_back({object.get(), rect});
  }
  std::ranges::sort(texts, {}, [](const Neighbour& next) { return next.rect.left; });

  // Gaps that are wider than a blank take up what they can.
  const float blank = line / 4;
  const float shown_right = qvShownAreaOf(*page.Pdf()).right - unprintable;
  std::vector<qvPushed> pushed;
  float end = former.right;
  for (const auto& [object, rect] : texts) {
    const float gap = rect.left - end;
    const bool goes_on =
        !qvIsWideGap(gap, line, blank) && object->GetTurn().IsIdentity() && !object->IsLocked();
    if (push > 0) push = std::max(push - std::max(gap - blank, 0.0f), 0.0f);
    if (push == 0 || (push < 0 && (!goes_on || gap > 1.5f * blank))) break;
    if (!goes_on) return {};
    const float last_end = std::exchange(end, std::max(end, rect.right));
    if (push > 0 && end + push > std::max(shown_right, last_end)) return {};
    pushed.push_back({object, push});
    for (const Neighbour& other : others) {
      const bool is_of_text =
          other.rect.left >= rect.left - unseen && other.rect.right <= rect.right + unseen;
      if (is_of_text && !other.object->IsLocked()) pushed.push_back({other.object, push});
    }
  }
  const bool runs_into_other = std::ranges::any_of(others, [&](const Neighbour& other) {
    return push > 0 && !other.object->IsAnnotation() && other.rect.left >= end - unseen &&
           other.rect.left < end + push;
  });
  return runs_into_other ? std::vector<qvPushed>() : pushed;
}
