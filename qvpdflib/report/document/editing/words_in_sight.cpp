/*
 * Keeps words that could be read readable, and hidden ones hidden, when objects grow or move.
 * FindHidingClip looks whether opaque objects above cover every line of a text, and answers with a
 * clip limited to the areas that do. Separately, Add collects objects with the places they had,
 * and Keep raises those that something covers only now. The former places must be taken before an
 * object changes, since Keep compares them with where things stand when it runs. A form around the
 * objects then gets the same treatment within its own document.
 */
#include "report/document/editing/words_in_sight.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "platform/rounding.h"
#include "report/content/writing/object_ink.h"
#include "report/document/editing/edit_steps.h"
#include "report/document/editing/room_finder.h"
#include "report/document/editing/surroundings.h"
#include "report/document/editing/undo_manager.h"
#include "report/objects/containers/form_content.h"
#include "report/objects/containers/form_xobject.h"
#include "report/optimizer/covered_texts.h"
#include "report/pages/report_page.h"
#include "report/text/layout/format_text.h"

namespace {

bool MayHideWords(const qvPDFObject& object) {
  return !object.IsAnnotation() && object.GetType() != qvObjectTypeText &&
         !object.GetTransparency() && object.GetOpacity() == 100 && !object.IsHidden();
}

// As somebody draws it over words. Other comments only mark them, and open windows above them.
bool MayHoldBar(const qvPDFObject& object) {
  const auto type = object.GetType();
  return type == qvObjectTypeFormXObject ||
         (object.IsAnnotation() && (type == qvObjectTypeFrame || type == qvObjectTypePolygon ||
                                    type == qvObjectTypeAnnotation));
}

// Within a clip that shows nothing else.
bool LiesWithin(const qvClipRef& clip, const std::vector<qvRect>& areas) {
  // A chain of clips shows no more than each of its links does, so one link that fits into one
  // area is enough. The rectangle of a hole doesn't bound what is shown, so holes don't count.
  for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
    const qvRect shown = qvRounded(part->GetRectangle());
    // An area holds the clip if their union adds nothing to it: 0 to 1000 joined with 100 to 900
    // stays as it was, while 100 to 1100 would widen it.
    const auto holds_it = [&](const qvRect& area) { return area.United(shown) == area; };
    if (part->GetKind() != qvClip::Kind::Hole && std::ranges::any_of(areas, holds_it)) return true;
  }
  return false;
}

}  // namespace

std::vector<qvRectF> qvWordsInSight::FindLetters(const FString& text, const qvTextFont& font,
                                                 const qvTextLayout& layout) {
  const std::u16string words = text.GetPlainText().ToWide();
  const std::size_t first = words.find_first_not_of(u' ');
  // A text of nothing but spaces has no letters; FindHidingClip answers null for such an empty
  // list.
  if (first == words.npos) return {};
  std::vector<qvRectF> letters =
      qvFormatText(text, font, layout).GetTextRangeRects({first, words.find_last_not_of(u' ')});
  for (qvRectF& line : letters)
    line = line.Inflated(0, -line.Height() / 4);
  return letters;
}

qvClipRef qvWordsInSight::FindHidingClip(const qvPDFObject& text,
                                         const std::vector<qvRectF>& letters, const qvClipRef& clip,
                                         const qvSurroundings& around) {
  if (letters.empty()) return nullptr;
  const Objects& objects = around.GetObjects();
  // A text that isn't in the list gets the list's size as its place, and the loop over the objects
  // above it doesn't run.
  const auto place = static_cast<std::size_t>(
      std::ranges::find(objects, &text, &qvRef<qvPDFObject>::get) - objects.begin());
  qvRectF all;
  for (const qvRectF& line : letters)
    all = all.United(line);
  qvCovers covers(objects, qvRounded(all));
  for (std::size_t above = place + 1; above < objects.size(); ++above) {
    qvPDFObject& object = *objects[above];
    const bool is_near = !object.GetCoveredRect().Intersected(all).IsEmpty();
    if (!is_near || object.IsHidden() || !MayHoldBar(object)) continue;
    const qvObjectInk ink(object);
    for (const qvRectF& area : ink.GetOpaqueAreas())
      covers.Add(object, above, qvRounded(area));
  }
  std::vector<qvRect> hidden;
  for (qvRectF line : letters) {
    // Only the part of a line that its clips let through can be seen, so only that part has to be
    // covered. A line that is cut away entirely needs no cover.
    for (const qvClip* part = clip.get(); part; part = part->GetParent().get()) {
      if (part->GetKind() != qvClip::Kind::Hole) line = line.Intersected(part->GetRectangle());
    }
    if (line.IsEmpty()) continue;
    const std::vector<qvRect> over = covers.FindOver(qvRounded(line), place, text.GetLayer());
    // One uncovered line means that some of the text was seen, which settles it for the whole
    // text.
    if (over.empty()) return nullptr;
    hidden.insert(hidden.end(), over.begin(), over.end());
  }
  // Either the clip hides all lines by itself, or it shows nothing outside of one covering area.
  // In both cases the present clip is enough, however long the text gets.
  if (hidden.empty() || LiesWithin(clip, hidden)) return clip;
  qvPathBuilder areas;
  constexpr float soft_edge = 20;  // twips
  for (const qvRect& area : hidden) {
    const qvRectF rect{static_cast<float>(area.left), static_cast<float>(area.top),
                       static_cast<float>(area.right), static_cast<float>(area.bottom)};
    // Each side moves inwards by 20 twips, so an area from 100 to 500 lets the text through from
    // 120 to 480 and nothing shows at the rim of what covers it.
    areas.AddRectangle(rect.Inflated(-soft_edge, -soft_edge));
  }
  // The new path narrows the clip that the text had. With the winding rule overlapping rectangles
  // unite, where even-odd would cut holes into them.
  return qvClip::Path(clip, areas.Finish(), FillRule::Winding);
}

void qvWordsInSight::Add(qvPDFObject& object, std::vector<qvRectF> former) {
  moved_.push_back({qvRef<qvPDFObject>(&object), std::move(former)});
}

// Measures the object as it stands at this call, so it has to come before the move.
void qvWordsInSight::Add(qvPDFObject& object) {
  const FString* const text =
      object.GetType() == qvObjectTypeText ? object.GetFormattedText() : nullptr;
  Add(object, text ? FindLetters(*text, object.GetTextFont(), object.GetTextLayout())
                   : std::vector{object.GetCoveredRect()});
}

// That of the topmost object which hides some of it now, and didn't before.
std::size_t qvWordsInSight::FindPlaceAbove(const Moved& moved, const std::vector<Moved>& all,
                                           std::size_t place, const Objects& objects) {
  const qvObjectInk ink(*moved.object);
  // From the top downwards, so the first hit is the highest one and the object needs to be raised
  // only once.
  for (std::size_t above = objects.size() - 1; above > place; --above) {
    qvPDFObject& object = *objects[above];
    // Lines have no area.
    const qvRectF near = object.GetCoveredRect().Inflated(qvUnseenShift, qvUnseenShift);
    if (!MayHideWords(object) || near.Intersected(ink.GetBox()).IsEmpty()) continue;
    // Objects of the same batch are no obstacle to each other. It also means that the place found
    // belongs to an object which itself keeps its place, which KeepOnPage relies on when it sorts.
    const bool goes_along =
        std::ranges::any_of(all, [&](const Moved& other) { return other.object.get() == &object; });
    const qvObjectInk painted(object);
    const auto was_there = [&](const qvRectF& former) { return painted.PaintsOn(former); };
    if (!goes_along && ink.IsOrderSeen(painted) && std::ranges::none_of(moved.former, was_there))
      return above;
  }
  return place;
}

void qvWordsInSight::Keep() const {
  std::vector<Moved> others = moved_;
  // Each round takes out the objects of one document, in the order in which they were added, and
  // puts back at most the form around them. It ends when no group has a form around it any more.
  while (!others.empty()) {
    const qvReportDoc* const document = others.front().object->GetDocument();
    const auto rest = std::ranges::stable_partition(
        others, [&](const Moved& one) { return one.object->GetDocument() != document; });
    const std::vector<Moved> together(rest.begin(), rest.end());
    others.erase(rest.begin(), rest.end());
    KeepOnPage(together);
    auto* const form = dynamic_cast<qvFormXObject*>(qvFindFormAround(*together.front().object));
    if (!form) continue;
    // What else was hidden in there stays so.
    Moved whole{qvRef<qvPDFObject>(form), {}};
    for (const qvRef<qvPDFObject>& member : form->GetObjects()) {
      const auto moved = std::ranges::find(together, member, &Moved::object);
      if (moved == together.end())
        whole.former.push_back(member->GetCoveredRect());
      else
        whole.former.insert(whole.former.end(), moved->former.begin(), moved->former.end());
    }
    others.push_back(std::move(whole));
  }
}

void qvWordsInSight::KeepOnPage(const std::vector<Moved>& all) {
  const qvPDFObject& first = *all.front().object;
  qvReportPage* const page =
      first.IsInDocument()
          ? first.GetDocument()->PeekPage(static_cast<std::size_t>(first.GetPage()))
          : nullptr;
  if (!page) return;
  const Objects& objects = page->PeekObjects();
  std::unordered_map<const qvPDFObject*, std::size_t> new_places;
  for (const Moved& moved : all) {
    // The page is that of the first object. What isn't found on it keeps its place, as annotations
    // do.
    const auto found = std::ranges::find(objects, moved.object);
    if (found == objects.end() || moved.object->IsAnnotation()) continue;
    const auto place = static_cast<std::size_t>(found - objects.begin());
    if (const std::size_t above = FindPlaceAbove(moved, all, place, objects); above != place)
      new_places[moved.object.get()] = above;
  }
  if (new_places.empty()) return;
  struct Placed {
    std::size_t place;
    bool is_raised;
    qvRef<qvPDFObject> object;
  };
  std::vector<Placed> order;
  for (const qvRef<qvPDFObject>& object : objects) {
    const auto found = new_places.find(object.get());
    const bool is_raised = found != new_places.end();
    order.push_back({is_raised ? found->second : order.size(), is_raised, object});
  }
  // A raised object takes the number of the one it must clear and sorts behind it. With A, B, C, D
  // and A going above C, the keys are A 2 raised, B 1, C 2, D 3, which gives B, C, A, D. Objects
  // raised to the same place keep their order among themselves.
  std::ranges::stable_sort(order, {},
                           [](const Placed& one) { return std::pair(one.place, one.is_raised); });
  Objects sorted;
  for (Placed& one : order)
    sorted.push_back(std::move(one.object));
  qvReportDoc& document = *page->GetDocument();
  // Recorded before SetOrder, while the page still has its former order.
  if (qvUndoManager* const undo = document.GetUndoManager()) undo->RecordOrder(*page);
  qvEditSteps(document).SetOrder(*page, std::move(sorted));
}
