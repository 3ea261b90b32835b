/*
 * Finds the objects that a link's rectangle lies on. The objects are sorted into lists once, at
 * the first call of FindOn, so they must stay as they are meanwhile. FindOn tries words that the
 * link covers by half, then lines that are longer than the link, then tables, pictures and other
 * shapes. FindCharacters narrows a hit down to part of its text. Both draw on one allowance of
 * looks, so earlier links can use up what later ones need.
 */
#include "report/pages/link_words.h"

#include <algorithm>
#include <cmath>

#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

namespace {

// Negative when the two lie apart: 0 to 10 and 15 to 20 give -5.
float SharedWidth(const qvRectF& a, const qvRectF& b) {
  return std::min(a.right, b.right) - std::max(a.left, b.left);
}

float SharedHeight(const qvRectF& a, const qvRectF& b) {
  return std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
}

bool CoversHalf(const qvRectF& area, const qvRectF& box) {
  return SharedWidth(area, box) >= box.Width() / 2 && SharedHeight(area, box) >= box.Height() / 2;
}

// Measured against the larger of the two, so neither may be much bigger: an area 100 wide fails
// with a box 130 wide, as 104 would have to be shared.
bool IsAsLarge(const qvRectF& area, const qvRectF& box) {
  constexpr float nearly = 0.8f;
  return SharedWidth(area, box) >= nearly * std::max(area.Width(), box.Width()) &&
         SharedHeight(area, box) >= nearly * std::max(area.Height(), box.Height());
}

bool IsImage(const qvPDFObject& object) {
  return object.GetType() == qvObjectTypePicture || object.GetType() == qvObjectTypeFormXObject;
}

bool HasWords(const qvPDFObject& object) {
  return object.GetType() == qvObjectTypeText || object.GetType() == qvObjectTypePicture ||
         object.HasValidText();
}

// A text that is laid out may say little in a large box.
qvRectF WhereItSays(const qvPDFObject& object) {
  const auto* const text = dynamic_cast<const qvText*>(&object);
  const qvRectF area = text && !text->HasGlyphs() ? text->GetTextArea() : qvRectF();
  return area.IsEmpty() ? object.GetCoveredRect() : area;
}

}  // namespace

// Being stable, it keeps objects with the same middle in their given order.
void qvLinkWords::Sort(Entries& entries) {
  std::ranges::stable_sort(entries, {}, &Entry::middle);
}

// The entries must be sorted. Both limits count: of the middles 10, 20 and 30, a row from 10 to 20
// has the first two.
std::span<const qvLinkWords::Entry> qvLinkWords::FindRow(const Entries& entries, float top,
                                                         float bottom) {
  const auto first = std::ranges::lower_bound(entries, top, {}, &Entry::middle);
  const auto end = std::ranges::upper_bound(first, entries.end(), bottom, {}, &Entry::middle);
  return {first, end};
}

void qvLinkWords::SortObjects() {
  if (std::exchange(are_sorted_, true)) return;
  for (const qvRef<qvPDFObject>& object : objects_) {
    if (object->IsAnnotation()) continue;
    const qvRectF box = WhereItSays(*object);
    const bool is_table = object->GetType() == qvObjectTypeTable;
    Entries& entries = is_table ? tables_ : HasWords(*object) ? words_ : shapes_;
    entries.push_back({(box.top + box.bottom) / 2, box, object.get()});
    // Pictures are in two lists, as words here and again for the last resort in FindOn. That list
    // and the tables are gone through whole, so they aren't sorted.
    if (object->GetType() == qvObjectTypePicture) pictures_.push_back(entries.back());
  }
  Sort(words_);
  Sort(shapes_);
}

// Laying out texts is costly, so it waits until a link covers no words by half. A text with glyphs
// is one line as it stands; others give an entry for each line.
void qvLinkWords::ReadLines() {
  if (std::exchange(has_lines_, true)) return;
  for (const Entry& words : words_) {
    const auto* const text = dynamic_cast<const qvText*>(words.object);
    if (text && text->HasGlyphs()) {
      lines_.push_back(words);
    } else if (words.object->HasValidText()) {
      const auto length = static_cast<std::size_t>(words.object->GetText()->GetLength());
      for (const qvRectF& line : words.object->FormatText().GetTextRangeRects({0, length - 1}))
        lines_.push_back({(line.top + line.bottom) / 2, line, words.object});
    }
  }
  Sort(lines_);
}

// The allowance stops at 0 rather than wrapping round, and using exactly the rest already fails:
// with 100 left, a count of 100 gives false.
bool qvLinkWords::MayLookAt(std::size_t count) {
  looks_left_ -= std::min(looks_left_, count);
  return looks_left_ > 0;
}

// A stamp over a page of text has the link for itself.
const qvLinkWords::Entry* qvLinkWords::FindImage(const qvRectF& area, const Entries& covered) {
  const auto fits = [&](const Entry& entry) {
    return IsImage(*entry.object) && IsAsLarge(area, entry.box);
  };
  const auto picture = std::ranges::find_if(covered, fits);
  if (picture != covered.end()) return &*picture;
  const std::span<const Entry> row = FindRow(shapes_, area.top, area.bottom);
  const auto shape = MayLookAt(row.size()) ? std::ranges::find_if(row, fits) : row.end();
  return shape == row.end() ? nullptr : &*shape;
}

std::vector<qvLinkWords::Found> qvLinkWords::FindOn(const qvRectF& area) {
  SortObjects();
  std::vector<Found> found;
  // What is covered by half has its middle there.
  Entries covered;
  const std::span<const Entry> row = FindRow(words_, area.top, area.bottom);
  if (!MayLookAt(row.size())) return found;
  std::ranges::copy_if(row, std::back_inserter(covered),
                       [&](const Entry& words) { return CoversHalf(area, words.box); });
  // Too large a find returns nothing but leaves the allowance as it was, so smaller links can
  // still succeed.
  if (covered.size() > words_left_) return found;
  words_left_ -= covered.size();
  if (const Entry* const image = covered.size() > 1 ? FindImage(area, covered) : nullptr)
    return {{image->object, true}};
  if (!covered.empty()) {
    const float line = std::max(covered.front().box.Height(), 1.0f);
    // Rounding puts words of about one height into the same row, to be ordered from left to right.
    // With a line of 240, middles at 1000 and 1040 both give 4, and 1300 gives 5.
    std::ranges::stable_sort(covered, {}, [=](const Entry& words) {
      return std::pair(std::lround(words.middle / line), words.box.left);
    });
    for (const Entry& words : covered)
      found.push_back({words.object, true});
    return found;
  }

  // Words of longer lines.
  ReadLines();
  const Entry* best = nullptr;
  float most = 0.8f * area.Height();
  // A line that is higher than the link can have its middle outside it, so the search goes one
  // link height further each way.
  const std::span<const Entry> near =
      FindRow(lines_, area.top - area.Height(), area.bottom + area.Height());
  if (!MayLookAt(near.size() + tables_.size() + pictures_.size() + shapes_.size())) return found;
  for (const Entry& line : near) {
    if (SharedWidth(area, line.box) < 0.8f * area.Width()) continue;
    const float shared = SharedHeight(area, line.box);
    if (shared >= line.box.Height() / 2) {
      found.push_back({line.object, false});
    } else if (shared >= most && line.box.Height() <= 2 * area.Height()) {
      best = &line;
      most = shared;
    }
  }
  if (found.size() > words_left_) return {};
  words_left_ -= found.size();
  if (found.empty() && best) found.push_back({best->object, false});
  if (!found.empty()) return found;

  // A table has its words in cells, and a button may be no more than its shape.
  const Entry* shape = nullptr;
  for (const Entry& table : tables_) {
    if (CoversHalf(table.box, area)) shape = &table;
  }
  // Browsers lay a second link as high as a line over the foot of a linked picture.
  for (const Entry& picture : pictures_) {
    // A small link in the corner of a picture isn't for all of it. On one 400 wide and 300 high, a
    // link 220 wide and 20 high passes by its width.
    const bool spans = 2 * SharedWidth(area, picture.box) >= picture.box.Width() ||
                       2 * SharedHeight(area, picture.box) >= picture.box.Height();
    if (spans && CoversHalf(picture.box, area)) shape = &picture;
  }
  for (const Entry& other : FindRow(shapes_, area.top, area.bottom)) {
    if (CoversHalf(area, other.box) && CoversHalf(other.box, area)) shape = &other;
  }
  if (shape) found.push_back({shape->object, CoversHalf(area, shape->box)});
  return found;
}

std::vector<qvLinkedCharacters::Text::Line> qvLinkWords::FindCharacters(const qvPDFObject& object,
                                                                        const qvRectF& area) {
  if (!object.HasValidText()) return {};
  // Most links cover all of a line, which nobody has to lay out then.
  constexpr float less_than_a_letter = 10;
  const qvRectF box = object.GetCoveredRect();
  const bool is_line = box.Height() <= std::min(box.Width(), 1.5f * area.Height());
  if (is_line && SharedWidth(area, box) >= box.Width() - less_than_a_letter) return {};
  if (!MayLookAt(static_cast<std::size_t>(object.GetText()->GetLength()))) return {};
  // Links on the same object often follow each other, so the last layout is kept and told by the
  // object's address.
  if (!last_text_ || !last_text_->IsOf(object)) last_text_.emplace(object);
  auto lines = last_text_->FindIn(area);
  // When no other letters are left, an empty result says that the link is for the whole text.
  if (!last_text_->IsMoreThan(lines)) lines.clear();
  return lines;
}
