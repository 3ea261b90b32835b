/*
 * Finds out how far a text can move in the painting order unseen, and then picks a gap for each.
 * The constructor sorts the inks of a page into two box trees, and Look narrows the room of an
 * object with each ink that it touches where the order shows. qvFindGaps takes such rooms in
 * reading order and returns gaps that never go down from one text to the next, but for those that
 * give way.
 */
#include "report/optimizer/painting_order.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace {

COLORREF FindUsualColor(const qvMembers& objects) {
  std::unordered_map<COLORREF, std::size_t> counts;
  for (const qvRef<qvPDFObject>& object : objects) {
    if (object->GetType() == qvObjectTypeText) ++counts[object->GetFill().color];
  }
  // Counts texts, not their letters. Without a text there is no usual colour.
  const auto most =
      std::ranges::max_element(counts, {}, [](const auto& one) { return one.second; });
  return most == counts.end() ? qvNoColor : most->first;
}

}  // namespace

qvPaintingOrder::qvPaintingOrder(const qvMembers& objects) : usual_color_(FindUsualColor(objects)) {
  for (std::size_t place = 0; place < objects.size(); ++place) {
    if (objects[place]->IsAnnotation()) continue;
    const bool is_text = objects[place]->GetType() == qvObjectTypeText;
    qvObjectInk ink(*objects[place]);
    if (ink.GetBox().IsEmpty()) continue;
    Index& index = is_text && ink.GetPlainColor() == usual_color_ ? usual_texts_ : others_;
    index.places.push_back({place, is_text});
    index.inks.push_back(std::move(ink));
  }
  for (Index* const index : {&usual_texts_, &others_}) {
    // The tree knows a box by its number, so boxes, places and inks must stay in the same order.
    std::vector<qvRectF> boxes;
    for (const qvObjectInk& ink : index->inks)
      boxes.push_back(ink.GetBox());
    index->boxes = qvBoxTree(std::move(boxes));
  }
}

qvPaintingOrder::Surroundings qvPaintingOrder::Look(qvPDFObject& object, std::size_t place) const {
  Surroundings found;
  if (others_.places.empty()) return found;
  const qvObjectInk ink(object);
  const bool is_text = object.GetType() == qvObjectTypeText;

  // Whoever lies in a pile of thousands stays where it is.
  constexpr int most_looks = 1000;
  int looks = 0;
  const auto look = [&](const Index& index) {
    return index.boxes.Any(ink.GetBox(), [&](std::size_t number) {
      const Place other = index.places[number];
      // Parts of a text are looked at with the place of the whole, which must not stand in their
      // way.
      if (other.number == place) return false;
      // Another text may come up to here.
      qvPaintingRoom room = found.room;
      if (other.number < place)
        room.first = std::max(room.first, (other.is_text ? place : other.number) + 1);
      else
        room.last = std::min(room.last, !is_text && other.is_text ? place : other.number);
      const bool is_smaller_text =
          is_text && other.is_text && !found.lies_across_smaller_words &&
          ink.GetBox().Height() > 2 * index.boxes.GetBoxes()[number].Height();
      // The inks are compared only where the answer could still change something.
      if ((room != found.room || is_smaller_text) && ink.IsOrderSeen(index.inks[number])) {
        found.room = room;
        found.lies_across_smaller_words |= is_smaller_text;
      }
      return ++looks > most_looks;
    });
  };
  const bool is_usual = is_text && ink.GetPlainColor() == usual_color_;
  // After too many looks the room is the gap right behind the object's own place: 8 to 8 for one
  // at 7. A text of the usual colour skips the tree of its like.
  if (look(others_) || (!is_usual && look(usual_texts_))) found.room = {place + 1, place + 1};
  return found;
}

std::vector<std::size_t> qvFindGaps(std::span<const qvPaintingRoom> rooms, std::size_t objects) {
  // From the last text back, none may lie above those that are read after it. Where two of them
  // can't have that, the one gives way that stands alone.
  std::multimap<std::size_t, std::size_t> ceilings;  // of those so far, with their numbers
  std::vector<bool> gives_way(rooms.size());
  for (std::size_t i = rooms.size(); i-- > 0;) {
    const auto lowest = ceilings.begin();
    const std::size_t floor = rooms[i].first;
    if (lowest != ceilings.end() && lowest->first < floor) {
      const auto next = std::next(lowest);
      // If two later texts would have to lie below this one's floor, this one gives way; if it is
      // just one, that one does. With rooms 5 to 9, 0 to 3 and 6 to 8, the first text meets only
      // the ceiling of 3, so the second gives way.
      gives_way[i] = next != ceilings.end() && next->first < floor;
      if (gives_way[i]) continue;
      gives_way[lowest->second] = true;
      ceilings.erase(lowest);
    }
    ceilings.emplace(rooms[i].last, i);
  }
  std::vector<std::size_t> gaps(rooms.size());
  std::size_t ceiling = objects;
  for (std::size_t i = rooms.size(); i-- > 0;) {
    if (!gives_way[i]) ceiling = std::min(ceiling, rooms[i].last);
    // Those that give way don't lower the ceiling for the texts before them. With 10 objects, the
    // rooms above get the gaps 8, 3 and 8. A ceiling below a text's own first gap is overruled, as
    // the room counts for more than the reading order.
    gaps[i] = std::max(std::min(ceiling, rooms[i].last), std::min(rooms[i].first, objects));
  }
  return gaps;
}
