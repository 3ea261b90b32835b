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
    TakeInCutLetter();
  }

  const qvRect& GetWord() const { return word_; }

  COLORREF FindPaper() const {
    Pixels around;
    for (const int y : {PassLines(word_.top - distance, -1), PassLines(word_.bottom + distance, 1)})
      AddRow(y, word_.left - distance, word_.right + distance, around);
    if (around.empty()) return qvNoColor;
    // Where lines are close, much of what is above and below is ink. Then the paper beside the word
    // tells that this is no photo.
    const int middle = FindMiddle(around, BrightnessOf);
    const double least_part = std::abs(middle - ground_) <= 8 ? 0.55 : even_part;
    if (PartAlike(around, middle) < least_part) return qvNoColor;
    const auto find_middle = [&](int shift) {
      return FindMiddle(around, [=](std::uint32_t pixel) { return int(pixel >> shift & 255); });
    };
    return qvRGB(find_middle(16), find_middle(8), find_middle(0));
  }

  bool HasLightInk() const {
    std::int64_t lighter = 0;
    for (int y = word_.top; y < word_.bottom; ++y) {
      for (const std::uint32_t pixel : RowOf(y, word_.left, word_.right))
        lighter += BrightnessOf(pixel) - ground_;
    }
    return lighter > 0;
  }

  // For what stands on a photo: no letter fills half of the place around it.
  bool LooksLight() const {
    const qvRect place = word_.Inflated(line_height_ / 4, line_height_ / 4);
    Pixels around;
    for (int y = place.top; y < place.bottom; ++y)
      AddRow(y, place.left, place.right, around);
    if (around.empty()) return false;
    const int middle = FindMiddle(around, BrightnessOf);
    constexpr int clear_difference = 48;
    std::int64_t lighter = 0;
    for (const std::uint32_t pixel : around) {
      const int difference = BrightnessOf(pixel) - middle;
      if (std::abs(difference) > clear_difference) lighter += difference > 0 ? 1 : -1;
    }
    return lighter > 0;
  }

  std::vector<qvRect> FindCovers() const {
    const int soft_edge = GetSoftEdge();
    const qvRect box = word_.Inflated(soft_edge, soft_edge);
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

  // Letters of a coarse scan fade into the paper over several pixels.
  int GetSoftEdge() const { return std::max(line_height_ / 16, 1); }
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

  // Recognition tells the place of a lone digit only roughly: half of it may lie beside the word.
  void TakeInCutLetter() {
    const int left = FindEndOfLetter(word_.left, -1), right = FindEndOfLetter(word_.right - 1, 1);
    if (left == word_.left && right == word_.right - 1) return;
    word_.left = left;
    word_.right = right + 1;
    while (word_.Width() > 1 && !HasLetter(word_.left))
      ++word_.left;
    while (word_.Width() > 1 && !HasLetter(word_.right - 1))
      --word_.right;
  }
  // Of the one that crosses the edge of the word there; the edge itself where none does.
  int FindEndOfLetter(int edge, int step) const {
    int end = edge;
    while (HasLetter(end)) {
      end += step;
      if (std::abs(end - edge) > line_height_ / 2) return edge;
    }
    return std::abs(end - edge) > GetSoftEdge() + 1 ? end - step : edge;
  }
  bool HasLetter(int x) const {
    const auto has_ink = [&](int y) { return PartAlike(RowOf(y, x, x + 1), ground_) == 0; };
    int y = word_.top;
    while (y < word_.bottom && (!has_ink(y) || HoldsLine(y)))
      ++y;
    if (y == word_.bottom) return false;
    // The rules of a table go on above and below.
    for (y = word_.top - line_height_ / 4; y < word_.bottom + line_height_ / 4; ++y) {
      if (!has_ink(y)) return true;
    }
    return false;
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
  qvRect word_;
  const int baseline_;
  const int line_height_;
  int ground_ = 255;  // the brightness of what is beside the word
};

}  // namespace

zwDocxWordPaper zwDocxReadWordPaper(const qvCanvas& picture, const qvRect& word, int baseline,
                                    int line_height) {
  const WordInPicture place(picture, word, baseline, line_height);
  const COLORREF paper = place.FindPaper();
  return {paper, paper == qvNoColor ? place.LooksLight() : place.HasLightInk(), place.GetWord(),
          place.FindCovers()};
}
