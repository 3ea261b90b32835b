#include "report/document/editing/room_below.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "report/content/reading/page_content.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"

namespace {

constexpr float unseen = 20;  // twips

bool OverlapAcross(const qvRectF& a, const qvRectF& b) {
  return a.left < b.right + unseen && b.left < a.right + unseen;
}

// How far down the things reach that move, in each of many stripes of the paper.
class Reach {
 public:
  explicit Reach(const qvRectF& paper)
      : left_(paper.left), width_(std::max(paper.Width(), 1.0f) / bottoms_.size()) {
    bottoms_.fill(nothing);
  }

  void Add(const qvRectF& rect) {
    const auto [first, last] = FindStripes(rect);
    for (std::size_t i = first; i <= last; ++i)
      bottoms_[i] = std::max(bottoms_[i], rect.bottom);
  }
  float GetAbove(const qvRectF& rect) const {
    const auto [first, last] = FindStripes(rect);
    return *std::max_element(bottoms_.begin() + first, bottoms_.begin() + last + 1);
  }

 private:
  static constexpr float nothing = -1e9f;

  std::pair<std::size_t, std::size_t> FindStripes(const qvRectF& rect) const {
    const auto stripe = [&](float x) {
      const float last = static_cast<float>(bottoms_.size() - 1);
      return static_cast<std::size_t>(std::clamp((x - left_) / width_, 0.0f, last));
    };
    return {stripe(rect.left), std::max(stripe(rect.left), stripe(rect.right))};
  }

  std::array<float, 256> bottoms_;
  float left_;
  float width_;
};

class RoomFinder {
 public:
  RoomFinder(const qvRectF& paragraph, float line, float by, const qvRectF& paper)
      : paragraph_(paragraph), line_(line), by_(by), paper_(paper), column_(paper) {
    column_.top = paragraph.top;
    column_.bottom = paragraph.bottom;
  }

  void Add(qvPDFObject& object) {
    const qvRectF rect = object.GetCoveredRect();
    // Letters reach a little into the line above.
    if (rect.top + std::min(rect.Height(), line_) / 2 >= paragraph_.bottom) {
      below_.push_back({&object, rect});
    } else if (rect.bottom > paragraph_.bottom + unseen) {
      beside_.push_back(rect);
    }
    const bool is_beside =
        rect.top < paragraph_.bottom - unseen && rect.bottom > paragraph_.top + unseen;
    if (is_beside && rect.left >= paragraph_.right - unseen)
      column_.right = std::min(column_.right, rect.left - unseen);
    if (is_beside && rect.right <= paragraph_.left + unseen)
      column_.left = std::max(column_.left, rect.right + unseen);
  }

  // Empty also where there is no room.
  qvReportPage::Objects Find() {
    const qvReportPage::Objects moved = Find(line_ / 2);
    return moved.empty() ? Find(0) : moved;
  }

 private:
  // Gaps that are larger take the growth up, down to that.
  qvReportPage::Objects Find(float least_gap) {
    std::ranges::stable_sort(below_, {}, [](const Neighbour& object) { return object.rect.top; });
    Reach reach(paper_);
    reach.Add(column_);
    qvReportPage::Objects moved;
    for (const auto& [object, rect] : below_) {
      const float gap = rect.top - reach.GetAbove(rect);
      if (gap - by_ >= std::min(gap, least_gap)) continue;
      if (object->IsLocked() || !HasRoom(rect)) return {};
      reach.Add(rect);
      moved.emplace_back(object);
    }
    return moved;
  }

  struct Neighbour {
    qvPDFObject* object;
    qvRectF rect;
  };

  bool HasRoom(const qvRectF& rect) const {
    constexpr float margin = 360;  // that printers can't reach
    const float bottom = rect.bottom + by_;
    // It must not leave a frame, or the grid of a table, that it stands in.
    const auto holds = [&](const qvRectF& other) {
      return rect.top < other.bottom && rect.bottom <= other.bottom + unseen &&
             bottom > other.bottom + unseen && OverlapAcross(rect, other);
    };
    return bottom <= paper_.bottom - margin && std::ranges::none_of(beside_, holds);
  }

  qvRectF paragraph_;
  float line_;
  float by_;
  qvRectF paper_;
  qvRectF column_;  // up to what stands beside the paragraph
  std::vector<Neighbour> below_;
  std::vector<qvRectF> beside_;
};

}  // namespace

qvRoomBelow::qvRoomBelow(qvPDFObject& object) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->IsJoinedParagraph() || !text->IsInDocument() || !text->GetTurn().IsIdentity())
    return;
  paragraph_ = qvRef<qvText>(text);
  former_ = text->GetBoundRect().Normalized();
}

void qvRoomBelow::Make() const {
  if (!paragraph_ || !paragraph_->IsInDocument() || !paragraph_->IsJoinedParagraph()) return;
  const qvRectF now = paragraph_->GetBoundRect().Normalized();
  const float by =
      std::ceil(std::min(now.bottom - former_.bottom, now.Height() - former_.Height()));
  qvReportDoc& document = *paragraph_->GetDocument();
  qvReportPage* const page = document.GetPage(static_cast<std::size_t>(paragraph_->GetPage()));
  qvUndoManager* const undo = document.GetUndoManager();
  const bool is_paused = undo && undo->IsEnabled() && !undo->IsRecording();
  if (by <= unseen || !page || !page->Pdf() || is_paused) return;

  RoomFinder finder(former_, paragraph_->FormatText().GetLineHeight(), by,
                    qvShownAreaOf(*page->Pdf()));
  for (const qvRef<qvPDFObject>& object : page->GetObjects()) {
    if (object.get() != paragraph_.get()) finder.Add(*object);
  }
  const qvReportPage::Objects moved = finder.Find();
  if (moved.empty()) return;
  qvUndoManager::Objects recorded;
  for (const qvRef<qvPDFObject>& object : moved)
    recorded.push_back(object.get());
  // As whole objects, so that an undo leaves them as their file has them.
  if (undo) undo->RecordChange(recorded);
  qvSettleLinks(moved);
  for (const qvRef<qvPDFObject>& object : moved)
    object->Move(0, by);
}
