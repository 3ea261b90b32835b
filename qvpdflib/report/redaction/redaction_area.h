// The rectangles of a redaction on one page, and which things go by them. Twips.
#pragma once

#include <vector>

#include "core/vocabulary.h"
#include "platform/box_tree.h"

class qvRedactionArea {
 public:
  using Options = Varkel::Folvane::IqvRedactOptions;

  qvRedactionArea(std::vector<qvRectF> rects, Options options)
      : rects_(std::move(rects)), options_(static_cast<int>(options)) {}
  // Of which only text goes that nobody sees.
  static qvRedactionArea OfHiddenText(std::vector<qvRectF> rects) {
    qvRedactionArea area(std::move(rects), Options::qvRedactOptionJustText);
    area.leaves_shown_ = true;
    return area;
  }

  const std::vector<qvRectF>& GetRects() const { return rects_.GetBoxes(); }

  // ---- Kinds ----
  bool CountsAll() const {
    return !Has(Options::qvRedactOptionJustText) && !Has(Options::qvRedactOptionJustFields);
  }
  bool CountsText() const { return CountsAll() || Has(Options::qvRedactOptionJustText); }
  bool CountsFields() const { return CountsAll() || Has(Options::qvRedactOptionJustFields); }

  bool LeavesWhatIsShown() const { return leaves_shown_; }

  // ---- Places: edges belong to the rectangles, and boxes may be lines or points ----
  bool Holds(qvPointF point) const { return Holds(qvRectF{point.x, point.y, point.x, point.y}); }
  bool Holds(const qvRectF& box) const {
    return rects_.Any(box, [&](std::size_t number) {
      const qvRectF& rect = GetRects()[number];
      return box.left >= rect.left && box.right <= rect.right && box.top >= rect.top &&
             box.bottom <= rect.bottom;
    });
  }
  bool Touches(const qvRectF& box) const {
    return rects_.Any(box, [&](std::size_t number) {
      const qvRectF& rect = GetRects()[number];
      return box.right > rect.left && box.left < rect.right && box.bottom > rect.top &&
             box.top < rect.bottom;
    });
  }
  bool TakesWhatTouches() const { return Has(Options::qvRedactOptionIntersecting); }
  // Does a thing of a kind that counts go whole?
  bool Takes(const qvRectF& box) const {
    return Holds(box) || (TakesWhatTouches() && Touches(box));
  }

 private:
  bool Has(Options option) const { return (options_ & static_cast<int>(option)) != 0; }

  qvBoxTree rects_;
  int options_;
  bool leaves_shown_ = false;
};
