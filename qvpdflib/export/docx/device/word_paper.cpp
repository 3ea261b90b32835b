#include "export/docx/device/word_paper.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <span>

#include "imaging/image.h"
#include "platform/canvas/canvas.h"

namespace {

class WordInPicture {
 public:
  WordInPicture(const qvCanvas& picture, const qvRect& word, int baseline, int line_height)
      : picture_(picture), word_(word), baseline_(baseline), line_height_(line_height) {
    Pixels beside;
    for (int y = word.top; y < word.bottom; ++y) {
      AddRow(y, word.left - line_height / 4, word.left - distance, beside);
      AddRow(y, word.right + distance, word.right + line_height / 4, beside);
    }
    if (!beside.empty()) ground_ = FindMiddle(beside, BrightnessOf);
  }

  COLORREF FindPaper() const {
    Pixels around;
    for (const int y : {PassLines(word_.top - distance, -1), PassLines(word_.bottom + distance, 1)})
      AddRow(y, word_.left - distance, word_.right + distance, around);
    if (around.empty() || PartAlike(around, FindMiddle(around, BrightnessOf)) < even_part)
      return qvNoColor;
    const auto find_middle = [&](int shift) {
      return FindMiddle(around, [=](std::uint32_t pixel) { return int(pixel >> shift & 255); });
    };
    return qvRGB(find_middle(16), find_middle(8), find_middle(0));
  }

  std::vector<qvRect> FindCovers() const {
    const qvRect box = word_.Inflated(1, 1);
    std::vector<qvRect> covers;
    bool was_line = true;
    for (int y = box.top; y < box.bottom; ++y) {
      const bool is_line = HoldsLine(y);
      if (!is_line && was_line) covers.push_back({box.left, y, box.right, y});
      if (!is_line) covers.back().bottom = y + 1;
      was_line = is_line;
    }
    return covers;
  }

 private:
  using Pixels = std::vector<std::uint32_t>;
  static constexpr int distance = 2;  // nearer, letters and lines fade into the paper
  static constexpr double even_part = 0.8;

  static int BrightnessOf(std::uint32_t pixel) { return qvGrayOf(std::int32_t(pixel)); }
  static int FindMiddle(Pixels& pixels, const auto& value_of) {
    const auto middle = pixels.begin() + std::ssize(pixels) / 2;
    std::ranges::nth_element(pixels, middle, {}, value_of);
    return value_of(*middle);
  }
  static double PartAlike(std::span<const std::uint32_t> pixels, int brightness) {
    const auto alike = std::ranges::count_if(pixels, [=](std::uint32_t pixel) {
      return std::abs(BrightnessOf(pixel) - brightness) <= 32;
    });
    return pixels.empty() ? 1 : double(alike) / double(pixels.size());
  }

  // As much of it as the picture has.
  std::span<const std::uint32_t> RowOf(int y, int left, int right) const {
    left = std::max(left, 0);
    right = std::min(right, picture_.Width());
    if (y < 0 || y >= picture_.Height() || left >= right) return {};
    return picture_.Row(y).subspan(std::size_t(left), std::size_t(right - left));
  }
  void AddRow(int y, int left, int right, Pixels& pixels) const {
    const auto row = RowOf(y, left, right);
    pixels.insert(pixels.end(), row.begin(), row.end());
  }

  // Answers the next row without a line, which may be of any thickness. What is mixed for longer
  // than a dotted line is a photo: the first row stays, and tells itself.
  int PassLines(int from, int step) const {
    const auto part_at = [this](int y) {
      return PartAlike(RowOf(y, word_.left, word_.right), ground_);
    };
    if (part_at(from) >= even_part) return from;
    for (int y = from; y >= 0 && y < picture_.Height(); y += step) {
      const double part = part_at(y);
      const int behind = y + step * distance;
      if (part >= even_part && part_at(behind) >= even_part) return behind;
      if (part > 1 - even_part && std::abs(y - from) > line_height_ / 4) return from;
    }
    return -1;
  }

  // Below the baseline, nothing of a word is as wide as the whole. Above it, heavy letters may be,
  // and those of some scripts hang on a bar; but a line goes on beside the word.
  bool HoldsLine(int y) const {
    const auto is_full = [&](int left, int right) {
      return PartAlike(RowOf(y, left, right), ground_) < 0.03;
    };
    const int length = line_height_ / 2;
    const bool is_below = y > baseline_ + line_height_ / 16 && word_.Width() > line_height_;
    return is_full(word_.left, word_.right) &&
           (is_below || is_full(word_.left - length, word_.left) ||
            is_full(word_.right, word_.right + length));
  }

  const qvCanvas& picture_;
  const qvRect word_;
  const int baseline_;
  const int line_height_;
  int ground_ = 255;  // the brightness of what is beside the word
};

}  // namespace

zwDocxWordPaper zwDocxReadWordPaper(const qvCanvas& picture, const qvRect& word, int baseline,
                                    int line_height) {
  const WordInPicture place(picture, word, baseline, line_height);
  return {place.FindPaper(), place.FindCovers()};
}
