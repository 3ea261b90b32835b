#include "imaging/ocr/dotted_lines.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "imaging/bitmap.h"
#include "platform/canvas/canvas.h"

namespace {

// At 200 dots per inch. Lines of text lie further from each other: the points in a column of
// amounts stay.
constexpr int largest_dot = 7, widest_step = 17;
// Fewer stand for words that were left out.
constexpr int shortest_line = 6;

int BrightnessOf(std::uint32_t pixel) {
  return static_cast<int>((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) / 3;
}

vgl_bitmap FindDarkPixels(const qvCanvas& picture) {
  vgl_bitmap dark = bmp_alloc(picture.Width(), picture.Height());
  for (int y = 0; y < picture.Height(); ++y) {
    for (int x = 0; x < picture.Width(); ++x) {
      if (BrightnessOf(picture.Row(y)[std::size_t(x)]) < 128)
        dark.Row(y)[x >> 3] |= static_cast<std::uint8_t>(128 >> (x & 7));
    }
  }
  return dark;
}

std::vector<img_box> FindDots(const qvCanvas& picture) {
  std::vector<img_box> dots = img_find_components(FindDarkPixels(picture));
  std::erase_if(dots, [](const img_box& box) {
    const auto [smaller, larger] = std::minmax({box.Width(), box.Height()});
    return larger > largest_dot || larger > 2 * smaller;
  });
  return dots;
}

img_box Transposed(const img_box& box) {
  return {box.y0, box.x0, box.y1, box.x1};
}

// Dots that follow each other at the same distance, on the level or nearly.
class Lines {
 public:
  explicit Lines(int height) : last_at_(std::size_t(height), none) {}

  // From the left to the right.
  void Add(const img_box& dot) {
    const int middle = (dot.y0 + dot.y1) / 2;
    std::size_t line = none;
    for (int y = std::max(middle - 1, 0); y <= middle + 1 && y < int(last_at_.size()); ++y) {
      const std::size_t other = last_at_[std::size_t(y)];
      if (other != none && lines_[other].GoesOnWith(dot)) line = other;
    }
    if (line == none) {
      line = lines_.size();
      lines_.emplace_back();
    }
    lines_[line].Add(dot);
    last_at_[std::size_t(middle)] = line;
  }

  std::vector<img_box> TakeDots() const {
    std::vector<img_box> dots;
    for (const Line& line : lines_) {
      if (std::ssize(line.dots) >= shortest_line)
        dots.insert(dots.end(), line.dots.begin(), line.dots.end());
    }
    return dots;
  }

 private:
  static constexpr std::size_t none = SIZE_MAX;

  struct Line {
    std::vector<img_box> dots = {};
    int step = 0;

    bool GoesOnWith(const img_box& dot) const {
      const int next = dot.x0 - dots.back().x0;
      const bool is_regular = step == 0 || std::abs(next - step) <= 1 + step / 5;
      return next > dots.back().Width() && next <= widest_step && is_regular &&
             std::abs(dot.Width() - dots.back().Width()) <= 2;
    }
    void Add(const img_box& dot) {
      if (!dots.empty()) step = dot.x0 - dots.back().x0;
      dots.push_back(dot);
    }
  };

  std::vector<Line> lines_;
  std::vector<std::size_t> last_at_;  // by the height of its last dot
};

std::vector<img_box> FindDottedLines(std::vector<img_box> dots, int height) {
  std::ranges::sort(dots, {}, &img_box::x0);
  Lines lines(height);
  for (const img_box& dot : dots)
    lines.Add(dot);
  return lines.TakeDots();
}

// With its soft edge. The lightest pixel around it is the ground that it stands on.
void Erase(qvCanvas& picture, const img_box& dot) {
  constexpr int edge = 2;
  const int left = std::max(dot.x0 - edge, 0), right = std::min(dot.x1 + edge, picture.Width() - 1);
  const int top = std::max(dot.y0 - edge, 0),
            bottom = std::min(dot.y1 + edge, picture.Height() - 1);
  std::uint32_t ground = 0;
  const auto for_rows = [&](const auto& change) {
    for (int y = top; y <= bottom; ++y)
      change(picture.Row(y).subspan(std::size_t(left), std::size_t(right - left + 1)));
  };
  for_rows([&](std::span<std::uint32_t> pixels) {
    ground = std::ranges::max(ground, *std::ranges::max_element(pixels, {}, BrightnessOf), {},
                              BrightnessOf);
  });
  for_rows([&](std::span<std::uint32_t> pixels) { std::ranges::fill(pixels, ground); });
}

}  // namespace

std::shared_ptr<const qvCanvas> qvRemoveDottedLines(
    const std::shared_ptr<const qvCanvas>& picture) {
  std::vector<img_box> dots = FindDots(*picture);
  std::vector<img_box> found = FindDottedLines(dots, picture->Height());
  std::ranges::transform(dots, dots.begin(), Transposed);
  for (const img_box& dot : FindDottedLines(std::move(dots), picture->Width()))
    found.push_back(Transposed(dot));
  if (found.empty()) return picture;
  const auto clean = std::make_shared<qvCanvas>(picture->Width(), picture->Height());
  for (int y = 0; y < picture->Height(); ++y)
    std::ranges::copy(picture->Row(y), clean->Row(y).begin());
  for (const img_box& dot : found)
    Erase(*clean, dot);
  return clean;
}
