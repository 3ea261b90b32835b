/*
 * Tests for objects with a home whether drawing them there would change the picture, one after the
 * other, so that later tests reckon with the earlier moves.
 */
#include "report/content/writing/drawing_order.h"

#include "report/content/writing/object_ink.h"

std::vector<bool> qvFindThoseAtHome(std::vector<qvOrderedObject> objects) {
  std::vector<bool> at_home(objects.size());
  const auto has_home = [](const qvOrderedObject& one) { return one.home.has_value(); };
  if (std::ranges::none_of(objects, has_home)) return at_home;
  std::vector<qvObjectInk> inks;
  for (const qvOrderedObject& one : objects)
    inks.emplace_back(*one.object);
  std::size_t comparisons = 50'000'000;  // some tenths of a second
  for (std::size_t i = 0; i < objects.size() && comparisons >= objects.size(); ++i) {
    if (!objects[i].home) continue;
    // With 10,000 objects a test may take 10,000 comparisons, so 5,000 with a home are looked at
    // and the others stay false.
    comparisons -= objects.size();
    const std::size_t home = *objects[i].home;
    // True for an object that is drawn before the home but follows this one in the new order, or
    // the other way round.
    const auto changes_sides = [&](std::size_t other) {
      return other != i && (objects[other].drawn <= home) != (other < i);
    };
    bool is_free = true;
    for (std::size_t other = 0; other < objects.size() && is_free; ++other)
      is_free = !changes_sides(other) || !inks[i].IsOrderSeen(inks[other]);
    at_home[i] = is_free;
    if (is_free) objects[i].drawn = home + 1;
  }
  return at_home;
}
