#include "report/content/writing/drawing_order.h"

#include <algorithm>

#include "report/text/object/text.h"

namespace {

// Glyphs that were read have the colour of the content.
qvFill FillOf(const qvPDFObject& object) {
  const auto* const text = dynamic_cast<const qvText*>(&object);
  return text && !text->HasGlyphs() ? qvFill::Solid(text->GetTextStyle().color) : object.GetFill();
}

// What it could cover, or be covered by.
struct Ink {
  explicit Ink(const qvPDFObject& object)
      : is_text(object.GetType() == qvObjectTypeText), fill(FillOf(object)) {
    constexpr float thinnest = 60;
    box = object.GetCoveredRect();
    is_rule = !is_text && std::min(box.Width(), box.Height()) <= thinnest;
    if (!is_text) return;
    // Boxes of lines reach into each other where no letter does.
    const float height = box.Height();
    middle = box.Inflated(0, -height / 4);
    box.top += height / 8;
    box.bottom -= height / 16;
  }

  bool Touches(const Ink& other) const {
    if (is_text && other.is_text && fill == other.fill) return false;
    // A rule below a line touches its box.
    const qvRectF& own = other.is_rule && is_text ? middle : box;
    return !own.Intersected(is_rule && other.is_text ? other.middle : other.box).IsEmpty();
  }

  bool is_text;
  bool is_rule = false;
  qvFill fill;
  qvRectF box;
  qvRectF middle;
};

}  // namespace

std::vector<bool> qvFindThoseAtHome(std::vector<qvOrderedObject> objects) {
  std::vector<bool> at_home(objects.size());
  const auto has_home = [](const qvOrderedObject& one) { return one.home.has_value(); };
  if (std::ranges::none_of(objects, has_home)) return at_home;
  std::vector<Ink> inks;
  for (const qvOrderedObject& one : objects)
    inks.emplace_back(*one.object);
  std::size_t comparisons = 50'000'000;  // some tenths of a second
  for (std::size_t i = 0; i < objects.size() && comparisons >= objects.size(); ++i) {
    if (!objects[i].home) continue;
    comparisons -= objects.size();
    const std::size_t home = *objects[i].home;
    const auto changes_sides = [&](std::size_t other) {
      return other != i && (objects[other].drawn <= home) != (other < i);
    };
    bool is_free = true;
    for (std::size_t other = 0; other < objects.size() && is_free; ++other)
      is_free = !changes_sides(other) || !inks[i].Touches(inks[other]);
    at_home[i] = is_free;
    if (is_free) objects[i].drawn = home + 1;
  }
  return at_home;
}
