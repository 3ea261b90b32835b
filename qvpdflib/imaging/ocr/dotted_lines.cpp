#include "imaging/ocr/dotted_lines.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "imaging/bitmap.h"
#include "platform/canvas/canvas.h"

namespace {

// At 200 dots per inch. Lines of text lie further from each other: the points in a column of
// amounts stay.
constexpr int largest_dot = 7, widest_step_down = 17;
// Forms have leaders whose dots lie far apart, and there are lines of dashes.
constexpr int longest_dash = 14, widest_step = 48;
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

bool IsRound(const img_box& box) {
  const auto [smaller, larger] = std::minmax({box.Width(), box.Height()});
  return larger <= largest_dot && larger <= 2 * smaller;
}

bool IsDash(const img_box& box) {
  return box.Width() <= longest_dash && box.Width() >= 2 * box.Height();
}

img_box Transposed(const img_box& box) {
  return {box.y0, box.x0, box.y1, box.x1};
}

enum class Way { Across, Down };

// Dots that follow each other at the same distance, on the level or nearly. Lines that run down are
// looked for with the places turned.
class Lines {
 public:
  Lines(const vgl_bitmap& dark, Way way)
      : dark_(dark),
        way_(way),
        last_at_(std::size_t(way == Way::Across ? dark.height : dark.width), none) {}

  // From the left to the right.
  void Add(const img_box& dot) {
    const int middle = (dot.y0 + dot.y1) / 2;
    std::size_t line = none;
    for (int y = std::max(middle - 1, 0); y <= middle + 1 && y < int(last_at_.size()); ++y) {
      const std::size_t other = last_at_[std::size_t(y)];
      if (other != none && GoesOn(lines_[other], dot)) line = other;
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

    void Add(const img_box& dot) {
      if (!dots.empty()) step = dot.x0 - dots.back().x0;
      dots.push_back(dot);
    }
  };

  bool GoesOn(const Line& line, const img_box& dot) const {
    const img_box& last = line.dots.back();
    const int next = dot.x0 - last.x0;
    const bool is_regular = line.step == 0 || std::abs(next - line.step) <= 1 + line.step / 5;
    // Small letters are round too, and so are the parts of a faint stroke, but these stand closer.
    const int least = std::max(IsRound(last) ? last.Width() * 8 / 5 : last.Width(), 3);
    return next > least && next <= (way_ == Way::Across ? widest_step : widest_step_down) &&
           is_regular && std::abs(dot.Width() - last.Width()) <= 2 && IsBlankBetween(last, dot);
  }

  // Else they are points of numbers, or letters.
  bool IsBlankBetween(const img_box& last, const img_box& dot) const {
    constexpr int around = 4;
    const int top = std::max(std::min(last.y0, dot.y0) - around, 0);
    const int bottom = std::min(std::max(last.y1, dot.y1) + around, int(last_at_.size()) - 1);
    for (int x = last.x1 + 1; x < dot.x0; ++x) {
      for (int y = top; y <= bottom; ++y) {
        if (way_ == Way::Across ? IsDark(x, y) : IsDark(y, x)) return false;
      }
    }
    return true;
  }
  bool IsDark(int x, int y) const { return (dark_.Row(y)[x >> 3] & 128 >> (x & 7)) != 0; }

  const vgl_bitmap& dark_;
  Way way_;
  std::vector<Line> lines_;
  std::vector<std::size_t> last_at_;  // by the height of its last dot
};

std::vector<img_box> FindDottedLines(const vgl_bitmap& dark, std::vector<img_box> dots, Way way) {
  std::ranges::sort(dots, {}, &img_box::x0);
  Lines lines(dark, way);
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
  const vgl_bitmap dark = FindDarkPixels(*picture);
  std::vector<img_box> dots = img_find_components(dark);
  std::erase_if(dots, [](const img_box& box) { return !IsRound(box) && !IsDash(box); });
  std::vector<img_box> found = FindDottedLines(dark, dots, Way::Across);
  std::erase_if(dots, [](const img_box& box) { return !IsRound(box); });
  std::ranges::transform(dots, dots.begin(), Transposed);
  for (const img_box& dot : FindDottedLines(dark, std::move(dots), Way::Down))
    found.push_back(Transposed(dot));
  if (found.empty()) return picture;
  const auto clean = std::make_shared<qvCanvas>(picture->Width(), picture->Height());
  for (int y = 0; y < picture->Height(); ++y)
    std::ranges::copy(picture->Row(y), clean->Row(y).begin());
  for (const img_box& dot : found)
    Erase(*clean, dot);
  return clean;
}
