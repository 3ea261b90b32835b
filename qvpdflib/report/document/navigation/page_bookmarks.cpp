/*
 * Takes the bookmarks that lead to one page out of the outline, and restores them later. TakeOut
 * works from the lowest bookmarks up, notes removals in items_ and changed destinations in
 * lead_back_; PutBack plays both back, the removals from the last to the first. A noted place fits
 * only the outline as that removal left it, so later changes to the outline have to be undone
 * before PutBack.
 */
#include "report/document/navigation/page_bookmarks.h"

#include "pdf/document/catalog.h"
#include "pdf/document/navigation/bookmark.h"
#include "pdf/document/navigation/destination.h"
#include "pdf/document/pages/page.h"
#include "report/document/report_doc.h"

qvPageBookmarks::qvPageBookmarks() = default;
qvPageBookmarks::qvPageBookmarks(qvPageBookmarks&& other) noexcept = default;
qvPageBookmarks::~qvPageBookmarks() = default;

void qvPageBookmarks::TakeOut(qvReportDoc& document, qvPDFPage& page) {
  parents_go_ = document.GetSetting(u"DeleteBookmarksOfDeletedPages").ToInteger() != 0;
  qvPDFBookmark* const root = document.Pdf().GetCatalog().Outlines.Get();
  if (root) TakeOutBelow(*root, page);
}

void qvPageBookmarks::LeadToFirstBelow(qvPDFBookmark& bookmark) {
  qvPDFBookmark* first = &bookmark;
  do {
    // Follows first children only; if none of them leads to a page, the bookmark stays unchanged.
    first = first->GetChildren().empty() ? nullptr : first->GetChildren().front().get();
  } while (first && !first->GetDestinationPage());
  if (!first) return;
  lead_back_.push_back([bookmark = qvRef<qvPDFBookmark>(&bookmark), place = bookmark.Dest,
                        action = bookmark.A, name = bookmark.target_name] {
    bookmark->Dest = place;
    bookmark->A = action;
    bookmark->target_name = name;
  });
  const auto place = qvMakeRef<qvPDFDestination>();
  place->CopyFrom(*first->GetDestination());
  bookmark.A.Clear();
  bookmark.Dest.Set(place);
  bookmark.target_name = first->target_name;
}

void qvPageBookmarks::TakeOutBelow(qvPDFBookmark& parent, const qvPDFPage& page) {
  const Limits::Level level(page.GetDocument()->GetLimits());
  if (!level) return;
  for (std::size_t place = parent.GetChildren().size(); place-- > 0;) {
    const qvRef<qvPDFBookmark> child = parent.GetChildren()[place];
    // Those below come first, so a bookmark that has lost all its children here counts as
    // childless and goes too.
    TakeOutBelow(*child, page);
    if (child->GetDestinationPage() != &page) continue;
    const std::vector<qvRef<qvPDFBookmark>> below = child->GetChildren();
    if (!parents_go_ && !below.empty()) {
      LeadToFirstBelow(*child);
      continue;
    }
    if (!below.empty()) child->RemoveChildren();
    parent.RemoveChild(place);
    // [A, X, B] with c and d below X becomes [A, c, d, B], noted as place 1 with 2 below.
    for (std::size_t i = 0; i < below.size(); ++i)
      parent.AddChild(below[i], place + i);
    items_.push_back({qvRef<qvPDFBookmark>(&parent), child, place, below.size()});
  }
}

void qvPageBookmarks::PutBack() {
  for (const std::function<void()>& lead_back : std::exchange(lead_back_, {}))
    lead_back();
  for (; !items_.empty(); items_.pop_back()) {
    auto& [parent, bookmark, place, below] = items_.back();
    for (; below > 0; --below) {
      // The next one slides into the same place each time, which keeps their order.
      const qvRef<qvPDFBookmark> child = parent->GetChildren()[place];
      parent->RemoveChild(place);
      bookmark->AddChild(child);
    }
    parent->AddChild(bookmark, place);
  }
}
