#include "report/document/editing/rest_of_line.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/text/font_names.h"
#include "fonts/glyph_gaps.h"
#include "platform/units.h"
#include "report/content/reading/page_content.h"
#include "report/pages/report_page.h"
#include "report/text/layout/visual_order.h"

namespace {

constexpr float unseen = 20;         // twips
constexpr float unprintable = 240;   // at the edge of the paper
constexpr std::size_t most = 4'000;  // a map has no lines, and a host may write into each label

struct Neighbour {
  qvPDFObject* object;
  qvRectF rect;
};

float GetEm(const qvText& text) {
  const auto font = qvParseFontKey(text.GetTextFont().GetKey().ToWide());
  return font ? qvPointsToTwips(static_cast<float>(font->size) / 10'000) : 0;
}

// Many fonts have boxes that reach far into the lines around theirs. An index stands less than half
// a letter higher or lower.
bool IsOnLineOf(const qvText& text, const qvText& other) {
  if (!other.HasValidText()) return true;
  const int distance = std::abs(other.MeasureTextHeight().y - text.MeasureTextHeight().y);
  return static_cast<float>(distance) <= std::max(GetEm(text), GetEm(other)) / 2;
}

// Lines that are read from the right go on at the left, so there all is seen in a mirror.
qvRectF Mirrored(const qvRectF& rect) {
  return {-rect.right, rect.top, -rect.left, rect.bottom};
}

class RestOfLine {
 public:
  RestOfLine(const qvText& text, const qvRectF& former, const qvReportPage& page,
             bool is_from_right)
      : former_(former), line_(former.Height()) {
    if (const float em = GetEm(text); em > 0) line_ = std::min(line_, 1.5f * em);
    const auto seen = [&](const qvRectF& rect) { return is_from_right ? Mirrored(rect) : rect; };
    limit_ = seen(qvShownAreaOf(*page.Pdf())).right - unprintable;
    for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
      const qvRectF rect = seen(object->GetBoundRect().Normalized());
      const float middle = (rect.top + rect.bottom) / 2;
      // Kerning may draw a small letter well into the one before it.
      const bool begins_behind = rect.left >= former.right - line_ / 2 &&
                                 (rect.left + rect.right) / 2 >= former.right - line_ / 6;
      const bool is_behind = middle > former.top && middle < former.bottom + line_ / 4 &&
                             (begins_behind || rect.left >= former.right - line_ / 4);
      if (object.get() == &text || !is_behind) continue;
      const auto* const other = dynamic_cast<const qvText*>(object.get());
      if (!other || IsOnLineOf(text, *other))
        (other ? texts_ : others_).push_back({object.get(), rect});
    }
    std::ranges::sort(texts_, {}, [](const Neighbour& next) { return next.rect.left; });
  }

  std::vector<qvPushed> Push(float by) {
    // Where the line has less room, it is used up.
    if (const float excess = Find(by); excess > 0) Find(std::max(by - excess, 0.0f));
    return std::move(pushed_);
  }

 private:
  // Answers how much of it has no room.
  float Find(float push) {
    pushed_.clear();
    const float blank = line_ / 4;
    float end = former_.right;
    for (const auto& [object, rect] : texts_) {
      const float gap = rect.left - end;
      // Gaps that are wider than a blank take up what they can.
      if (push > 0) push = std::max(push - std::max(gap - blank, 0.0f), 0.0f);
      if (push == 0 || (push < 0 && gap > 1.5f * blank)) return 0;
      const bool goes_on =
          !qvIsWideGap(gap, line_, blank) && object->GetTurn().IsIdentity() && !object->IsLocked();
      if (!goes_on) return push;
      end = std::max(end, rect.right);
      Add(*object, rect, push);
    }
    float limit = std::max(limit_, end);
    for (const Neighbour& other : others_) {
      if (!other.object->IsAnnotation() && other.rect.left >= end - unseen)
        limit = std::min(limit, other.rect.left);
    }
    return end + push - limit;
  }

  void Add(qvPDFObject& text, const qvRectF& rect, float push) {
    pushed_.push_back({&text, push});
    for (const Neighbour& other : others_) {
      const bool is_of_text =
          other.rect.left >= rect.left - unseen && other.rect.right <= rect.right + unseen;
      if (is_of_text && !other.object->IsLocked()) pushed_.push_back({other.object, push});
    }
  }

  qvRectF former_;
  float line_;
  float limit_;
  std::vector<Neighbour> texts_, others_;
  std::vector<qvPushed> pushed_;
};

// Those that go on with the box, to the right or, in a mirror, to the left.
std::u16string ReadOn(std::span<const Neighbour> line, const qvRectF& box, bool to_left) {
  const auto seen = [&](const qvRectF& rect) { return to_left ? Mirrored(rect) : rect; };
  std::vector<Neighbour> behind;
  for (const auto& [object, rect] : line) {
    if (seen(rect).left >= seen(box).right - box.Height() / 4) behind.push_back({object, seen(rect)});
  }
  std::ranges::sort(behind, {}, [](const Neighbour& next) { return next.rect.left; });
  std::u16string words;
  float end = seen(box).right;
  for (const auto& [object, rect] : behind) {
    if (qvIsWideGap(rect.left - end, box.Height(), box.Height() / 4)) break;
    end = std::max(end, rect.right);
    words += object->GetText()->ToWide();
  }
  return words;
}

}  // namespace

bool qvIsInLineFromRight(const qvText& text, const qvString& words, const qvRectF& former,
                         const qvReportPage& page) {
  std::vector<Neighbour> line;
  if (page.PeekObjects().size() <= most) {
    for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
      const auto* const other = dynamic_cast<const qvText*>(object.get());
      const qvRectF rect = object->GetBoundRect().Normalized();
      const float middle = (rect.top + rect.bottom) / 2;
      if (other && other != &text && middle > former.top && middle < former.bottom &&
          IsOnLineOf(text, *other))
        line.push_back({object.get(), rect});
    }
  }
  return qvIsReadFromRight(words.ToWide() + ReadOn(line, former, false) +
                           ReadOn(line, former, true));
}

std::vector<qvPushed> qvFindRestOfLine(const qvText& text, const qvString& words,
                                       const qvRectF& former, const qvReportPage& page) {
  const bool is_from_right = qvIsInLineFromRight(text, words, former, page);
  qvRectF now = text.GetBoundRect().Normalized(), then = former;
  if (is_from_right) now = Mirrored(now), then = Mirrored(then);
  const float by = now.right - then.right;
  const bool stays = std::fabs(now.left - then.left) <= unseen &&
                     std::fabs(now.Height() - then.Height()) <= unseen && then.Width() > 0;
  if (!stays || std::fabs(by) < unseen || page.PeekObjects().size() > most) return {};
  std::vector<qvPushed> pushed = RestOfLine(text, then, page, is_from_right).Push(by);
  for (qvPushed& one : pushed)
    one.by = is_from_right ? -one.by : one.by;
  return pushed;
}
