/*
 * Turns a picture into lines of boxes that are meant to hold one light mark each. The paper is
 * taken away, connected light areas are boxed and sorted into lines by the rows they cover; then,
 * line by line, pieces are joined, low boxes dropped and wide boxes split. That order matters: the
 * dot of an i has to be joined to its stem before low boxes go, or it would be lost. Joining and
 * splitting work on a negative, since ink is counted, and the recognizer asked, on dark marks.
 * Painting starts from the same lines and changes the tint from box to box.
 */
#include "imaging/raster/regions.h"

#include <algorithm>
#include <optional>

#include "imaging/color/channels.h"
#include "imaging/image_edit.h"
#include "imaging/image_filter.h"
#include "imaging/raster/pixel_operations.h"

namespace {

// From edge to edge, so one less than the number of pixels.
int Across(const img_box& box) {
  return box.x1 - box.x0;
}
int Down(const img_box& box) {
  return box.y1 - box.y0;
}

img_box UnitedBox(const img_box& a, const img_box& b) {
  return {std::min(a.x0, b.x0), std::min(a.y0, b.y0), std::max(a.x1, b.x1), std::max(a.y1, b.y1)};
}

// One column of slack at each side: an outer box from 11 to 19 still spans an inner one from 10 to
// 20.
bool SpansAcross(const img_box& outer, const img_box& inner) {
  return outer.x0 <= inner.x0 + 1 && outer.x1 >= inner.x1 - 1;
}

bool SpansDown(const img_box& outer, const img_box& inner) {
  return outer.y0 <= inner.y0 + 2 && outer.y1 >= inner.y1 - 2;
}

// The box goes to the first line that shares a row with it, and lines that it bridges are not
// joined. In a line with rows 10 to 30, a box with rows 12 to 28 is 16 high, more than 0.4 * 20,
// so the core becomes 12 to 28. A speck with rows 27 to 33 is only 6 high: it moves the bottom to
// 33 and leaves the core alone. The core can turn negative when larger boxes share no rows; then
// no box is too low for it.
void AddToLine(img_regions& lines, const img_box& box) {
  const auto line = std::ranges::find_if(lines, [&](const img_region_line& other) {
    return other.top <= box.y1 && box.y0 <= other.bottom;
  });
  if (line == lines.end()) return lines.push_back({box.y0, box.y1, box.y0, box.y1, 0, {box}});
  if (Down(box) > 0.4 * (line->bottom - line->top)) {
    line->core_top = std::max(line->core_top, box.y0);
    line->core_bottom = std::min(line->core_bottom, box.y1);
  }
  line->top = std::min(line->top, box.y0);
  line->bottom = std::max(line->bottom, box.y1);
  line->boxes.insert(std::ranges::upper_bound(line->boxes, box.x0, {}, &img_box::x0), box);
}

// Makes one box of the pieces of a mark, and two of marks that touch.
class MarkFinder {
 public:
  // Keeps references to the picture and the recognizer, so both must outlive the finder.
  MarkFinder(const vgl_image& negative, const img_recognizer& is_mark)
      : image_(negative), ink_(bmp_from_image(negative)), is_mark_(is_mark) {}

  // Looks for a box that the piece belongs to, on either side of it, and unites the two in that
  // box's place. After the erase the same index holds the next box, so it only moves on when
  // nothing fits. Each round drops a box or moves on, which ends the loop.
  void Merge(std::vector<img_box>& boxes) const {
    for (std::size_t piece = 0; piece < boxes.size();) {
      std::size_t whole = 0;
      while (whole < boxes.size() &&
             (whole == piece || !Belongs(boxes[piece], boxes[whole], whole == piece + 1))) {
        ++whole;
      }
      if (whole == boxes.size()) {
        ++piece;
        continue;
      }
      boxes[whole] = UnitedBox(boxes[whole], boxes[piece]);
      boxes.erase(boxes.begin() + std::ptrdiff_t(piece));
    }
  }

  // Only boxes wider than 1.2 times their height that the recognizer turns down are cut. The left
  // part stays at index i and is looked at again, so a box of three marks can be cut twice. A
  // right part of a single row or column is dropped.
  void Split(std::vector<img_box>& boxes) const {
    for (std::size_t i = 0; i < boxes.size();) {
      const img_box box = boxes[i];
      const auto cut = Across(box) > 1.2 * Down(box) && !IsMark(box) ? FindCut(box) : std::nullopt;
      if (!cut) {
        ++i;
        continue;
      }
      boxes[i] = Trimmed({box.x0, box.y0, *cut, box.y1});
      const img_box rest = Trimmed({*cut + 1, box.y0, box.x1, box.y1});
      if (Across(rest) > 0 && Down(rest) > 0)
        boxes.insert(boxes.begin() + std::ptrdiff_t(i) + 1, rest);
    }
  }

 private:
  bool IsMark(const img_box& box) const {
    vgl_image crop;
    // Without a recognizer, or when the crop fails, the answer is no: wide boxes get cut and
    // doubtful pairs stay apart.
    return is_mark_ && img_crop(image_, crop, box) == IMG_OK && is_mark_(crop);
  }

  bool Belongs(const img_box& piece, const img_box& whole, bool comes_before) const {
    // Sharing columns is enough, whatever the rows between, since both boxes are from one line.
    if (SpansAcross(piece, whole) || SpansAcross(whole, piece)) return true;
    // Side by side, only direct neighbours that touch or overlap are joined.
    if (!comes_before || piece.x1 < whole.x0 - 1) return false;
    const bool are_slim = std::min(Down(piece), Down(whole)) * 0.9 >= Across(piece) + Across(whole);
    if (are_slim && SpansDown(piece, whole)) return true;
    if (!SpansDown(piece, whole) && !SpansDown(whole, piece)) return false;
    const double one = double(Across(piece)) * Down(piece),
                 other = double(Across(whole)) * Down(whole);
    // Areas of 200 and 60 join unasked, as 70 > 60. With 200 and 100 the recognizer decides about
    // the pair.
    return std::max(one, other) * 0.35 > std::min(one, other) || IsMark(UnitedBox(piece, whole));
  }

  int CountInk(const img_box& box) const {
    return static_cast<int>(
        bmp_count_black(bmp_crop(ink_, box.x0, box.y0, box.Width(), box.Height())));
  }

  // The last column of the left part: the emptiest one around the middle or, where many that lie
  // apart are as empty, the nearly empty one at the steepest step.
  std::optional<int> FindCut(const img_box& box) const {
    // Only the middle fifth is searched: a box 20 wide at x0 = 100 gives the columns 108 to 111.
    const int first = box.x0 + box.Width() * 4 / 10, end = box.x0 + box.Width() * 6 / 10;
    const auto count = [&](int x) { return CountInk({x, box.y0, x, box.y1}); };
    std::optional<int> emptiest;
    int valleys = 0;
    for (int x = first, least = box.Height() + 1; x < end; ++x) {
      if (count(x) > least) continue;
      if (count(x) < least) valleys = 0;
      // Counts a column as empty as the best so far that does not directly follow it. Ink counts
      // of 5, 2, 2, 4, 2 leave 1 here, and the cut falls on the last column.
      if (emptiest != x - 1) ++valleys;
      least = count(x);
      emptiest = x;
    }
    if (valleys <= 3) return emptiest;
    std::optional<int> steepest;
    for (int x = first, highest = -1; x < end; ++x) {
      const bool is_last = x == end - 1;
      const int step = std::abs(count(is_last ? x - 1 : x + 1) - count(x));
      if (count(x) >= 3 || step <= highest) continue;
      highest = step;
      steepest = is_last ? x - 1 : x;
    }
    return steepest;
  }

  img_box Trimmed(img_box box) const {
    // Stops at two rows or columns, so a part without ink does not shrink to nothing.
    while (Down(box) > 1 && !CountInk({box.x0, box.y0, box.x1, box.y0}))
      ++box.y0;
    while (Down(box) > 1 && !CountInk({box.x0, box.y1, box.x1, box.y1}))
      --box.y1;
    while (Across(box) > 1 && !CountInk({box.x0, box.y0, box.x0, box.y1}))
      ++box.x0;
    while (Across(box) > 1 && !CountInk({box.x1, box.y0, box.x1, box.y1}))
      --box.x1;
    return box;
  }

  const vgl_image& image_;
  vgl_bitmap ink_;
  const img_recognizer& is_mark_;
};

// In the order of their lower edges.
std::vector<img_box> FindLightAreas(vgl_image image) {
  // The picture came by value, so the caller keeps its grays. What is whitened here turns dark in
  // the inversion and counts as ink for the component search.
  img_whiten_above(image, 255 - 150);
  img_invert_channel_to_gray(image);
  std::vector<img_box> boxes = img_find_components(bmp_from_image(image));
  std::erase_if(boxes, [](const img_box& box) { return Across(box) < 1 || Down(box) < 1; });
  std::ranges::stable_sort(boxes, {}, [](const img_box& box) { return std::pair(box.y1, box.x1); });
  return boxes;
}

}  // namespace

bool img_spans_across(const img_box& outer, const img_box& inner, int above, int below) {
  return SpansAcross(outer, inner) && inner.y1 >= outer.y0 - above && inner.y1 <= outer.y1 + below;
}

img_status img_find_regions(vgl_image& image, img_regions& lines, const img_recognizer& is_mark) {
  // Cleared first, so that a failure leaves no lines and img_paint_regions then paints nothing.
  lines.clear();
  if (const img_status status = img_remove_background(image, 100)) return status;
  for (const img_box& box : FindLightAreas(image))
    AddToLine(lines, box);

  vgl_image negative = image;
  img_invert_channel_to_gray(negative);
  const MarkFinder finder(negative, is_mark);
  for (img_region_line& line : lines) {
    finder.Merge(line.boxes);
    // With a core from 12 to 28, boxes less than 16 high go: specks that joined no mark.
    std::erase_if(line.boxes,
                  [&](const img_box& box) { return Down(box) < line.core_bottom - line.core_top; });
    for (const img_box& box : line.boxes)
      line.average_width += Across(box);
    // Taken before the split, so two touching marks still count as one wide box.
    if (!line.boxes.empty()) line.average_width /= static_cast<int>(line.boxes.size());
    finder.Split(line.boxes);
  }
  return IMG_OK;
}

void img_paint_box(vgl_image& image, const img_box& box, int& tint) {
  constexpr int dim = 0x32;
  // The margin is cut off at the edges of the picture. A box whose bottom lies above its top
  // paints nothing, but still uses up a tint.
  for (int y = std::max(box.y0 - 1, 0);
       box.y0 <= box.y1 && y <= std::min(box.y1 + 1, image.height - 1); ++y) {
    for (int x = std::max(box.x0 - 1, 0); x <= std::min(box.x1 + 1, image.width - 1); ++x) {
      std::uint32_t& pixel = image.Row(y)[x];
      pixel = qvPixelOf(tint == 0 ? qvRedOf(pixel) : dim, tint == 1 ? qvGreenOf(pixel) : dim,
                        tint == 2 ? qvGreenOf(pixel) : dim);
    }
  }
  tint = (tint + 1) % 3;
}

void img_paint_boxes(vgl_image& image, const img_regions& lines) {
  int tint = 0;
  for (const img_region_line& line : lines) {
    for (const img_box& box : line.boxes)
      img_paint_box(image, box, tint);
  }
}

img_status img_paint_regions(vgl_image& image, const img_recognizer& is_mark) {
  img_regions lines;
  const img_status status = img_find_regions(image, lines, is_mark);
  img_paint_boxes(image, lines);
  return status;
}
