/*
 * Carries along what lies loose on a table when its rows or columns change size, and finds how far
 * to the right the table may reach. One test decides throughout which objects belong to the table;
 * for rows, the others go to the room finder, which is asked to move them only if the table's
 * lower edge goes down. Shifts are looked up by where things stand before the move, gathered first
 * and applied together.
 */
#include "report/document/editing/room_for_table.h"

#include <algorithm>
#include <cmath>

#include "report/content/reading/page_content.h"
#include "report/document/editing/room_finder.h"
#include "report/document/report_doc.h"
#include "report/pages/report_page.h"
#include "report/tables/table.h"

namespace {

constexpr float line_of_table = 240;

// Something that is no part of it. The sides of a box around it may stand a little beside it.
bool LiesInTable(const qvPDFObject& object, const qvRectF& table) {
  const qvRectF rect = object.GetCoveredRect();
  const bool is_side = rect.Width() < 3 * qvUnseenShift && qvCanStretch(object);
  // A thin upright line may stand almost 120 twips beside the table, but anything else must
  // overlap it by more than 20, so a neighbour that merely touches it is not taken along.
  const float reach = is_side ? line_of_table / 2 : -qvUnseenShift;
  return object.GetType() != qvObjectTypeTable && !object.IsLocked() &&
         rect.left < table.right + reach && rect.right > table.left - reach &&
         rect.top < table.bottom - qvUnseenShift && rect.bottom > table.top + qvUnseenShift &&
         rect.bottom < table.bottom + line_of_table;
}

// Of both corners; of what can't stretch only the first one counts.
void AddShift(qvPDFObject& object, qvPointF of_corner, qvPointF of_other,
              std::vector<qvShift>& shifts) {
  if (qvCanStretch(object) && of_corner != of_other)
    shifts.push_back({&object, of_other, of_corner});
  else if (of_corner != qvPointF())
    shifts.push_back({&object, of_corner});
}

}  // namespace

float qvShiftOfRows::At(float y) const {
  // Steps must be sorted by where they begin, and each holds the whole shift from there on, not an
  // addition. With 50 from 100 and 80 from 300, a y of 99 gives 0, 100 gives 50 and 350 gives 80.
  const auto next = std::ranges::upper_bound(steps, y, {}, &Step::from);
  return next == steps.begin() ? 0 : std::prev(next)->by;
}

float qvShiftOfRows::OfEdge(float y) const {
  // An edge a little above the first step still moves with it, if it is not above edges_from. From
  // there on, steps must not be empty.
  return y < edges_from ? 0 : At(std::max(y, steps.front().from));
}

std::vector<qvLooseThing> qvFindLooseThings(const qvTable& table) {
  std::vector<qvLooseThing> things;
  const qvRectF area = table.GetBoundRect().Normalized();
  qvReportPage& page = *table.GetDocument()->GetPage(static_cast<std::size_t>(table.GetPage()));
  for (const qvRef<qvPDFObject>& object : page.GetObjects()) {
    if (LiesInTable(*object, area))
      things.push_back({object->GetCoveredRect(), qvCanStretch(*object)});
  }
  return things;
}

bool qvMakeRoomForRows(qvTable& table, const qvShiftOfRows& shift) {
  qvReportDoc& document = *table.GetDocument();
  qvReportPage* const page = document.GetPage(static_cast<std::size_t>(table.GetPage()));
  if (!page || !page->Pdf()) return true;
  const qvRectF area = table.GetBoundRect().Normalized();
  const float below = shift.At(area.bottom);
  qvRoomFinder finder(area, line_of_table, below, qvShownAreaOf(*page->Pdf()));
  std::vector<qvShift> shifts;
  for (const qvRef<qvPDFObject>& object : page->GetObjects()) {
    // LiesInTable refuses tables, so this one would otherwise reach the finder as an obstacle to
    // itself.
    if (object.get() == &table) continue;
    if (!LiesInTable(*object, area)) {
      finder.Add(*object);
      continue;
    }
    const auto [left, top, right, bottom] = object->GetCoveredRect();
    if (qvCanStretch(*object))
      AddShift(*object, {0, shift.OfEdge(top)}, {0, shift.OfEdge(bottom)}, shifts);
    else
      AddShift(*object, {0, shift.At((top + bottom) / 2)}, {}, shifts);
  }
  if (below > 0) {
    const auto further_down = finder.Find();
    // Nothing has moved yet, so a failure leaves the page as it was.
    if (!further_down) return false;
    std::ranges::copy(*further_down, std::back_inserter(shifts));
  }
  qvApplyShifts(shifts, document);
  return true;
}

float qvShiftOfColumns::At(float x) const {
  // With from 1000 and by -200, an x of 900 is held at 800, and 1500 becomes 1300. With by 200,
  // 900 stays. Scaling around left comes after that.
  const float moved = x <= from + qvUnseenShift ? std::min(x, from + by) : x + by;
  return left + (moved - left) * scale - x;
}

void qvMoveWithColumns(qvTable& table, const qvShiftOfColumns& shift) {
  qvReportDoc& document = *table.GetDocument();
  const qvRectF area = table.GetBoundRect().Normalized();
  std::vector<qvShift> shifts;
  for (const qvRef<qvPDFObject>& object :
       document.GetPage(static_cast<std::size_t>(table.GetPage()))->GetObjects()) {
    if (!LiesInTable(*object, area)) continue;
    const auto [left, top, right, bottom] = object->GetCoveredRect();
    if (qvCanStretch(*object))
      AddShift(*object, {shift.At(left), 0}, {shift.At(right), 0}, shifts);
    else
      AddShift(*object, {shift.At((left + right) / 2), 0}, {}, shifts);
  }
  qvApplyShifts(shifts, document);
}

float qvFindEndBeside(const qvTable& table) {
  const qvReportPage& page =
      *table.GetDocument()->GetPage(static_cast<std::size_t>(table.GetPage()));
  const qvRectF area = table.GetBoundRect().Normalized();
  float end = page.Pdf() ? qvShownAreaOf(*page.Pdf()).right : area.right;
  for (const qvRef<qvPDFObject>& object : page.PeekObjects()) {
    const qvRectF rect = object->GetCoveredRect();
    // The tolerance lets a neighbour overlap slightly: one that begins 20 twips inside the right
    // edge puts the end 40 inside it.
    if (rect.left >= area.right - qvUnseenShift && rect.top < area.bottom &&
        rect.bottom > area.top && !LiesInTable(*object, area))
      end = std::min(end, rect.left - qvUnseenShift);
  }
  return end;
}
