#include "report/document/editing/room_below.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "report/content/reading/page_content.h"
#include "report/document/editing/rest_of_line.h"
#include "report/document/editing/room_finder.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"

namespace {

std::optional<std::vector<qvShift>> FindShifts(const qvText& text, const qvRectF& former, float by,
                                               const qvMarksOnWords& marks, qvReportPage& page) {
  qvRoomFinder finder(former, text.FormatText().GetLineHeight(), by, qvShownAreaOf(*page.Pdf()));
  for (const qvRef<qvPDFObject>& object : page.GetObjects()) {
    if (object.get() != &text && !(object->IsAnnotation() && marks.Has(*object)))
      finder.Add(*object);
  }
  return finder.Find();
}

}  // namespace

bool qvHasRoomBelow(const qvText& text, float growth) {
  qvReportPage* const page = text.GetDocument()->GetPage(static_cast<std::size_t>(text.GetPage()));
  return !page || !page->Pdf() ||
         FindShifts(text, text.GetBoundRect().Normalized(), growth, qvMarksOnWords(text), *page);
}

qvRoomBelow::qvRoomBelow(qvPDFObject& object) {
  auto* const text = dynamic_cast<qvText*>(&object);
  if (!text || !text->IsInDocument() || !text->GetTurn().IsIdentity()) return;
  // A line may become a paragraph, or go elsewhere.
  paragraph_ = qvRef<qvText>(text);
  former_ = text->GetBoundRect().Normalized();
  if (!text->IsJoinedParagraph()) words_ = *text->GetText();
  qvReportPage* const page =
      text->GetDocument()->PeekPage(static_cast<std::size_t>(text->GetPage()));
  const bool may_be_marked = page && page->Pdf() && page->Pdf()->GetAnnotCount() > 0;
  if (text->IsJoinedParagraph() || may_be_marked) marks_ = qvMarksOnWords(*text);
}

void qvRoomBelow::EndLineAt(float side) {
  former_.left = std::min(former_.left, side);
  former_.right = std::max(former_.right, side);
}

bool qvRoomBelow::Make() const {
  if (!paragraph_ || !paragraph_->IsInDocument()) return true;
  const bool is_paragraph = paragraph_->IsJoinedParagraph();
  const bool pushes = !is_paragraph && !paragraph_->GetText()->IsEqual(words_);
  if (!is_paragraph && !pushes && marks_.IsEmpty()) return true;
  const qvRectF now = paragraph_->GetBoundRect().Normalized();
  const float by =
      std::ceil(std::min(now.bottom - former_.bottom, now.Height() - former_.Height()));
  qvReportDoc& document = *paragraph_->GetDocument();
  qvReportPage* const page = document.GetPage(static_cast<std::size_t>(paragraph_->GetPage()));
  qvUndoManager* const undo = document.GetUndoManager();
  const bool is_paused = undo && undo->IsEnabled() && !undo->IsRecording();
  if (!page || !page->Pdf() || is_paused) return true;
  marks_.Follow(*paragraph_);
  std::optional<std::vector<qvShift>> shifts;
  bool has_room = true;
  if (pushes) {
    shifts.emplace();
    const qvRestOfLine rest = qvFindRestOfLine(*paragraph_, former_, *page);
    for (const auto& [object, to_right] : rest.pushed)
      shifts->push_back({object, {to_right, 0}});
    has_room = rest.has_room;
  } else if (by > qvUnseenShift && is_paragraph) {
    shifts = FindShifts(*paragraph_, former_, by, marks_, *page);
  }
  if (shifts) qvApplyShifts(*shifts, document);
  return has_room;
}
