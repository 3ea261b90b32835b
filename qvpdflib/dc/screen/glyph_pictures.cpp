/*
 * Keeps glyphs as small pictures. Find gives the picture for a content, matrix and colour; a new
 * one needs Make once, which measures the glyph and draws it four times as fine. Draw then
 * averages that down with Reduce, once for each position within a pixel, and fills the canvas from
 * the result. Where Draw answers false, the caller has to draw the glyph itself.
 */
#include "dc/screen/glyph_pictures.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "dc/device.h"

namespace {

// Pixels. Larger glyphs are few, and are drawn as they come.
constexpr float largest_glyph = 64;

// Finds out where a drawing paints.
class Measuring : public qvDC {
 public:
  qvRectF box;
  bool is_known = true;

  void DrawPath(const qvPathRef& path, FillRule) override {
    const float reach = State().pen.GetReach() + 0.01f;  // flat areas count too
    box = box.United(path->Bounds().Inflated(reach, reach));
  }
  // The place is enough for measuring, so the image itself is refused.
  bool NeedsImage(const qvRectF& place) override {
    box = box.United(place);
    return false;
  }
  bool TakeText(const qvContentText&) override {
    is_known = false;
    return true;
  }
};

}  // namespace

void qvGlyphPicture::Make(const qvMatrix& page_to_pixels, const std::function<void(qvDC&)>& measure,
                          const std::function<void(qvCanvas&)>& draw) {
  // Set before anything can fail, so that a glyph that can't be kept isn't measured again.
  is_made_ = true;
  Measuring measuring;
  measure(measuring);
  const qvMatrix& m = page_to_pixels;
  const qvMatrix to_fine{m.a * parts, m.b * parts, m.c * parts, m.d * parts, 0, 0};
  const qvRectF box = to_fine.BoundsOf(measuring.box).Inflated(1, 1);
  constexpr float farthest = 16 * largest_glyph * parts;
  // The limit is 64 * 4 = 256 fine pixels a side, margin included. Comparisons with NaN are false,
  // so such a box isn't kept either.
  is_kept_ = measuring.is_known && box.Width() <= largest_glyph * parts &&
             box.Height() <= largest_glyph * parts && std::fabs(box.left) < farthest &&
             std::fabs(box.top) < farthest;
  // A glyph that paints nothing, like a space, counts as kept but has no values; Draw then answers
  // true without painting.
  if (!is_kept_ || measuring.box.IsEmpty()) return;

  fine_.box = {static_cast<int>(std::floor(box.left)), static_cast<int>(std::floor(box.top)),
               static_cast<int>(std::ceil(box.right)), static_cast<int>(std::ceil(box.bottom))};
  qvCanvas canvas(fine_.box.Width(), fine_.box.Height());
  canvas.SetMatrix(to_fine.Then(qvMatrix::Translation(-fine_.box.left, -fine_.box.top)));
  draw(canvas);
  for (int y = 0; y < canvas.Height(); ++y)
    fine_.values.insert(fine_.values.end(), canvas.Row(y).begin(), canvas.Row(y).end());
}

qvGlyphPicture::Pixels qvGlyphPicture::Reduce(int x_part, int y_part) const {
  const qvRect fine = fine_.box.Offset(x_part, y_part);
  Pixels result;
  // The shifts round down for negative numbers too: fine columns -5 to 6 become pixels -2 to 2.
  result.box = {fine.left >> 2, fine.top >> 2, (fine.right + parts - 1) >> 2,
                (fine.bottom + parts - 1) >> 2};
  const auto width = static_cast<std::size_t>(result.box.Width());
  // Each channel has 16 bits of a sum.
  constexpr std::uint64_t lanes = 0x00FF00FF00FF00FF;
  std::vector<std::uint64_t> sums(width * static_cast<std::size_t>(result.box.Height()));
  const std::uint32_t* pixel = fine_.values.data();
  for (int y = fine.top; y < fine.bottom; ++y) {
    std::uint64_t* const row = &sums[static_cast<std::size_t>((y >> 2) - result.box.top) * width];
    // Spreads a pixel over four lanes, from the top alpha, green, red and blue. Sixteen of them
    // add up to at most 16 * 255 = 4080, so no lane runs into the next.
    for (int x = fine.left; x < fine.right; ++x, ++pixel)
      row[(x >> 2) - result.box.left] += (*pixel | std::uint64_t{*pixel} << 24) & lanes;
  }
  for (const std::uint64_t sum : sums) {
    constexpr std::uint64_t half = 0x0008000800080008;
    // Always divides by 16, so fine pixels outside the glyph count as clear. The mask removes the
    // bits that the division brings down from the lane above.
    const std::uint64_t mean = (sum + half) / (parts * parts) & lanes;
    result.values.push_back(static_cast<std::uint32_t>(mean | mean >> 24));
  }
  return result;
}

void qvGlyphPicture::Pixels::ReadPixels(int x, int y, std::span<std::uint32_t> pixels) {
  // Turns surface coordinates into an index. There is no check of range: the caller must stay
  // within the box moved to place, as FillPixels is told in Draw.
  const int first = (y - place.y - box.top) * box.Width() + x - place.x - box.left;
  std::copy_n(values.begin() + first, pixels.size(), pixels.begin());
}

bool qvGlyphPicture::Draw(qvCanvas& canvas, double x, double y, qvInk ink) {
  constexpr double farthest = 1e8;
  // Written so that NaN fails too; the bound keeps four times the coordinate within an int.
  if (fine_.values.empty() || !(std::fabs(x) + std::fabs(y) < farthest)) return is_kept_;
  // Baselines lie between two pixels, like those of other fonts.
  const int x_parts = static_cast<int>(std::floor(x * parts + 0.5));
  const int y_parts = static_cast<int>(std::floor(y + 0.5)) * parts;
  // For x = 10.3, x_parts is 41: part 1 of pixel 10. With -0.3 it is -1: part 3 of pixel -1.
  // y_parts is a multiple of 4, so at most four reductions arise.
  const int x_part = x_parts & (parts - 1);
  const int y_part = y_parts & (parts - 1);
  Pixels& pixels = reduced_[y_part * parts + x_part];
  if (pixels.values.empty()) pixels = Reduce(x_part, y_part);
  pixels.place = {x_parts >> 2, y_parts >> 2};
  ink.source = &pixels;
  canvas.FillPixels(pixels.box.Offset(pixels.place.x, pixels.place.y), ink);
  return true;
}

qvGlyphPicture& qvGlyphPictures::Find(qvPDFCoreObject& content, const qvMatrix& m, COLORREF color) {
  constexpr std::size_t most = 512;
  const auto bits = [](double number) {
    return std::bit_cast<std::uint32_t>(static_cast<float>(number));
  };
  // Bits instead of floats give the map a strict order even with NaN.
  const Key key{&content, {bits(m.a), bits(m.b), bits(m.c), bits(m.d)}, color};
  if (const auto found = entries_.find(key); found != entries_.end()) return found->second.picture;
  // Drops all pictures at once, which is why a reference from an earlier call may no longer be
  // used.
  if (entries_.size() >= most) entries_.clear();
  return entries_.emplace(key, Entry{qvRef<qvPDFCoreObject>(&content), {}}).first->second.picture;
}
