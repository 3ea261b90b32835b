// Where a view puts the pages of a document: alone, below each other, side by side. Places are
// twips from the top left corner of the whole. It reads the size of pages, never their content.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "core/vocabulary.h"
#include "platform/geometry.h"

class qvReportDoc;

class qvPageLayout {
 public:
  using ViewType = Varkel::Folvane::IqvReportViewType;
  // All that a layout depends on, but for the sizes of the pages.
  struct Rules {
    Rules() = default;
    Rules(qvReportDoc& document, ViewType view_type);

    ViewType type = ViewType::qvReportViewPage;
    std::size_t first = 0;  // the pages that are shown
    std::size_t end = 0;
    qvPoint gap;

    bool IsContinuous() const;
    bool IsFacing() const;
    friend bool operator==(const Rules&, const Rules&) = default;
  };

  qvPageLayout() = default;
  qvPageLayout(qvReportDoc& document, const Rules& rules);

  const Rules& GetRules() const { return rules_; }
  qvPoint GetSize() const { return size_; }
  bool Shows(std::size_t page) const { return page >= rules_.first && page < rules_.end; }
  // Empty for a page that isn't shown.
  qvRect GetPageRect(std::size_t page) const;
  // Those of the rows that reach between the two heights, in their order.
  std::vector<std::size_t> FindPages(std::int32_t top, std::int32_t bottom) const;
  // The one under the point, or else the nearest.
  std::optional<std::size_t> FindPageAt(qvPoint point) const;

 private:
  Rules rules_;
  std::vector<qvRect> pages_;
  qvPoint size_;
};
