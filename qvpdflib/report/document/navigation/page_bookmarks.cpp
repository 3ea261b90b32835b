#include "report/document/navigation/page_bookmarks.h"

#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/pages/page.h"

qvPageBookmarks::qvPageBookmarks() = default;
qvPageBookmarks::qvPageBookmarks(qvPageBookmarks&& other) noexcept = default;
qvPageBookmarks::~qvPageBookmarks() = default;

void qvPageBookmarks::TakeOut(qvPDFPage& page, bool whole_branches) {
  qvPDFDocument* const document = page.GetDocument();
  qvPDFBookmark* const root = document ? document->GetCatalog().Outlines.Get() : nullptr;
  if (root) TakeOutBelow(*root, page, whole_branches);
}

void qvPageBookmarks::TakeOutBelow(qvPDFBookmark& parent, const qvPDFPage& page,
                                   bool whole_branches) {
  const Limits::Level level(page.GetDocument()->GetLimits());
  if (!level) return;
  for (std::size_t place = parent.GetChildren().size(); place-- > 0;) {
    const qvRef<qvPDFBookmark> child = parent.GetChildren()[place];
    TakeOutBelow(*child, page, whole_branches);
    if (child->GetDestinationPage() != &page) continue;
    if (!whole_branches && !child->GetChildren().empty()) continue;
    parent.RemoveChild(place);
    items_.push_back({qvRef<qvPDFBookmark>(&parent), child, place});
  }
}

void qvPageBookmarks::PutBack() {
  for (; !items_.empty(); items_.pop_back())
    items_.back().parent->AddChild(items_.back().bookmark, items_.back().place);
}
