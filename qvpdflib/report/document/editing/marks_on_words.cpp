/*
 * Keeps annotations that mark words in step with a paragraph that is edited. An instance is made
 * before the edit and notes, for each mark that overlaps the paragraph, its areas line by line and
 * the characters under them. After the edit, Follow() asks where those characters are now and
 * gives the mark new quads and a new box. The former box of the paragraph is kept too, because the
 * former areas are handed over relative to it.
 */
#include "report/document/editing/marks_on_words.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdf/document/navigation/hyperlink.h"
#include "report/document/editing/undo_manager.h"
#include "report/document/report_doc.h"
#include "report/pages/page_links.h"
#include "report/pages/report_page.h"

namespace {

bool MarksWords(const qvPDFObject& object) {
  return object.IsAnnotation() && !object.IsLocked() && !object.GetQuadPoints().empty() &&
         !dynamic_cast<const qvPDFHyperLink*>(object.GetSourceAnnotation().get());
}

// Four points for each area, the upper two before the lower two and left before right. Coordinates
// are rounded to whole numbers, so a top of 200.5 becomes 201.
std::vector<qvPoint> MakeQuads(const std::vector<qvRectF>& areas) {
  const auto point = [](float x, float y) {
    return qvPoint{static_cast<std::int32_t>(std::lround(x)),
                   static_cast<std::int32_t>(std::lround(y))};
  };
  std::vector<qvPoint> quads;
  for (const qvRectF& area : areas) {
    quads.insert(quads.end(), {point(area.left, area.top), point(area.right, area.top),
                               point(area.left, area.bottom), point(area.right, area.bottom)});
  }
  return quads;
}

}  // namespace

qvMarksOnWords::qvMarksOnWords(const qvPDFObject& paragraph) : former_(paragraph.GetCoveredRect()) {
  qvReportPage* const page =
      paragraph.GetDocument()->PeekPage(static_cast<std::size_t>(paragraph.GetPage()));
  std::optional<qvLinkedCharacters::Text> words;
  for (const qvRef<qvPDFObject>& object : page ? page->PeekObjects() : qvReportPage::Objects()) {
    if (!MarksWords(*object) || object->GetCoveredRect().Intersected(former_).IsEmpty()) continue;
    // Made for the first mark that is found, so that a paragraph without marks costs no more than
    // the search.
    if (!words) words.emplace(paragraph);
    Mark mark{object, {}, {}};
    for (const qvRectF& area : qvGetLinkAreas(*object)) {
      auto lines = words->FindIn(area);
      // An area beside the words is kept with null, so that areas and characters stay equally long
      // and Follow() can put it back unchanged.
      if (lines.empty()) lines.push_back({nullptr, area});
      for (auto& [characters, part] : lines) {
        mark.areas.push_back(part);
        mark.characters.push_back(std::move(characters));
      }
    }
    marks_.push_back(std::move(mark));
  }
}

bool qvMarksOnWords::Has(const qvPDFObject& object) const {
  return std::ranges::any_of(marks_, [&](const Mark& mark) {
    return mark.object.get() == &object &&
           std::ranges::any_of(mark.characters, [](const auto& words) { return words != nullptr; });
  });
}

void qvMarksOnWords::Follow(const qvPDFObject& paragraph) const {
  for (const auto& [object, former_areas, characters] : marks_) {
    std::vector<qvRectF> areas;
    bool has_moved = false;
    for (std::size_t i = 0; i < former_areas.size(); ++i) {
      // One former area may become several when its words now run over a line's end. Without an
      // answer the former area stays.
      const auto now = characters[i]
                           ? characters[i]->FindAreas(
                                 paragraph, former_areas[i].Offset(-former_.left, -former_.top))
                           : std::nullopt;
      has_moved |= now.has_value();
      if (now)
        areas.insert(areas.end(), now->begin(), now->end());
      else
        areas.push_back(former_areas[i]);
    }
    // A mark is left alone if none of its words were found. The test for empty areas also guards
    // front() below.
    if (!has_moved || areas.empty() || !object->IsInDocument()) continue;
    qvReportDoc& document = *object->GetDocument();
    if (qvUndoManager* const undo = document.GetUndoManager()) {
      qvUndoManager::Objects recorded;
      recorded.push_back(object.get());
      undo->RecordChange(recorded);
    }
    qvRectF all = areas.front();
    for (const qvRectF& area : areas)
      all = all.United(area);
    // The former place has to be drawn again too, so this comes before the move.
    document.InvalidateArea(object->GetCoveredRect(), object->GetPage());
    object->Move(all);
    object->SetQuadPoints(MakeQuads(areas));
    object->SetModified(true);
  }
}
