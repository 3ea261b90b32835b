/*
 * Finds strokes that stand out from their close surroundings, be they darker or lighter, and
 * redraws them black on white. Ink turns the canvas into brightnesses, makes one copy without dark
 * strokes and one without light ones, and takes the differences from the samples as the strength
 * of a stroke. Tiles sum these up for small squares and hold whether the ink there is light.
 * SeenInk works out what the library would take for ink, and Ink::IsHidden compares the two. The
 * constructor of Ink does the whole search; Show and IsHidden just read its results.
 */
#include "imaging/ocr/hidden_ink.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/canvas/canvas.h"

namespace {

using Samples = std::vector<std::uint8_t>;

// Rows follow each other without gaps, so that a pixel lies at y * width + x. The weights 3, 6 and
// 1 add up to ten, which keeps white at 255.
Samples ReadBrightness(const qvCanvas& picture) {
  Samples samples;
  samples.reserve(std::size_t(picture.Width()) * std::size_t(picture.Height()));
  for (int y = 0; y < picture.Height(); ++y) {
    for (const std::uint32_t pixel : picture.Row(y))
      samples.push_back(static_cast<std::uint8_t>(
          ((pixel >> 16 & 255) * 3 + (pixel >> 8 & 255) * 6 + (pixel & 255)) / 10));
  }
  return samples;
}

// Which pixels are ink to the library: it parts the page into light and dark by each colour, and
// what there is much less of is ink.
class SeenInk {
 public:
  explicit SeenInk(const qvCanvas& picture) {
    std::array<Histogram, 3> histograms{};
    for (int y = 0; y < picture.Height(); ++y) {
      for (const std::uint32_t pixel : picture.Row(y)) {
        for (std::size_t i = 0; i < 3; ++i)
          ++histograms[i][pixel >> 8 * i & 255];
      }
    }
    // One histogram for each colour, the lowest byte of the pixel first; Has goes through them in
    // the same order.
    std::ranges::transform(histograms, colors_.begin(), Part);
    const auto is_clear = [](const Color& color) { return color.ink <= clear_part; };
    // With ink parts of 0.1, 0.2 and 0.4 the first two colours count and the third does not. Where
    // none is clear, the one with the least ink has to do, so that at least one counts.
    if (std::ranges::any_of(colors_, is_clear)) {
      for (Color& color : colors_)
        color.counts = is_clear(color);
    } else {
      std::ranges::min_element(colors_, {}, &Color::ink)->counts = true;
    }
  }

  bool Has(std::uint32_t pixel) const {
    for (std::size_t i = 0; i < 3; ++i) {
      const Color& color = colors_[i];
      // Ink may lie on either side of the threshold: the pixel's side is compared with the side of
      // the ink. One colour that counts is enough.
      if (color.counts && (int(pixel >> 8 * i & 255) > color.threshold) == color.is_ink_light)
        return true;
    }
    return false;
  }

 private:
  using Histogram = std::array<double, 256>;
  struct Color {
    int threshold = 0;
    bool is_ink_light = false;
    // A colour with the same value all over the page has no split and keeps this 1, so it is never
    // taken for clear.
    double ink = 1;  // part of the page
    bool counts = false;
  };
  static constexpr double clear_part = 0.25;

  // Where both sides differ most from each other.
  static Color Part(const Histogram& counts) {
    // Otsu's method: of all thresholds it takes the one for which the product of both sides' sizes
    // and the squared distance of their means is largest. The running sums give the means without
    // a second loop.
    double all = 0, sum = 0;
    for (std::size_t i = 0; i < counts.size(); ++i) {
      all += counts[i];
      sum += counts[i] * double(i);
    }
    double dark = 0, dark_sum = 0, best = 0;
    Color color;
    for (int i = 0; i < 255; ++i) {
      dark += counts[std::size_t(i)];
      dark_sum += counts[std::size_t(i)] * i;
      // With one side empty there is no mean to divide for.
      if (dark == 0 || dark == all) continue;
      const double apart = dark_sum / dark - (sum - dark_sum) / (all - dark);
      const double difference = dark * (all - dark) * apart * apart;
      if (difference <= best) continue;
      best = difference;
      // The smaller side is the ink. If 80 of 100 pixels are at or below the threshold, the ink is
      // light and its part is 0.2.
      color = {i, 2 * dark > all, std::min(dark, all - dark) / all};
    }
    return color;
  }

  std::array<Color, 3> colors_;
};

enum class Side { Ahead, Behind };

// Each sample becomes what `pick` takes of all that are nearer than a stroke is wide.
template <class Pick>
void PickAlong(std::span<std::uint8_t> samples, std::size_t step, Side side, Pick pick) {
  constexpr std::size_t widest_stroke = 19;  // pixels, in letters at 200 dots per inch
  Samples before;
  // The reach doubles: 1, 2, 4, 8, 16, and then 3 more make 19. Five passes do the work of
  // eighteen, and windows that overlap do no harm, since picking the same sample twice changes
  // nothing for a minimum or maximum.
  for (std::size_t reach = 1; reach < widest_stroke;) {
    const std::size_t more = std::min(reach, widest_stroke - reach), away = step * more;
    // What is added is never more than the reach so far, so a window that would leave the samples
    // here covers all of them already.
    if (away >= samples.size()) return;
    before.assign(samples.begin(), samples.end());
    // Ahead, the result stays with the first sample of the window; Behind, it goes to the last.
    // Samples without a partner keep their value, as if the window ended at the edge.
    std::uint8_t* const picked = samples.data() + (side == Side::Ahead ? 0 : away);
    for (std::size_t i = 0; i + away < before.size(); ++i)
      picked[i] = pick(before[i], before[i + away]);
    reach += more;
  }
}

template <class Pick>
void PickAround(Samples& samples, std::size_t width, Side side, Pick pick) {
  // First down the columns, then along the rows, which together makes a square window. Each row
  // gets a span of its own, or the window would run on into the next row.
  PickAlong(samples, width, side, pick);
  for (std::size_t row = 0; row < samples.size(); row += width)
    PickAlong(std::span(samples).subspan(row, width), 1, side, pick);
}

constexpr auto lighter = [](std::uint8_t a, std::uint8_t b) { return std::max(a, b); };
constexpr auto darker = [](std::uint8_t a, std::uint8_t b) { return std::min(a, b); };

// The page without its dark strokes, or without its light ones.
template <class First, class Second>
Samples RemoveStrokes(Samples samples, std::size_t width, First first, Second second) {
  // Lighter and then darker fills dark shapes narrower than the window, while the second pass
  // gives wider ones their edges back. It has to look to the other side, or everything would
  // shift. The result is nowhere darker than the page; with the two swapped, nowhere lighter.
  PickAround(samples, width, Side::Ahead, first);
  PickAround(samples, width, Side::Behind, second);
  return samples;
}

// Of a small piece of the page.
struct Tile {
  int dark = 0, light = 0;  // how much of such strokes there is
  int strongest_dark = 0, strongest_light = 0;
  // Add leaves this alone: it is decided for a tile by FindLightInk, not summed up.
  bool has_light_ink = false;

  void Add(const Tile& other) {
    dark += other.dark;
    light += other.light;
    strongest_dark = std::max(strongest_dark, other.strongest_dark);
    strongest_light = std::max(strongest_light, other.strongest_light);
  }
  int Contrast() const { return has_light_ink ? strongest_light : strongest_dark; }
};

class Tiles {
 public:
  static constexpr int size = 16;

  // Rounded up, so that the rest at the right and at the bottom gets tiles too: a width of 17
  // makes two columns.
  Tiles(int width, int height)
      : columns_((width + size - 1) / size),
        rows_((height + size - 1) / size),
        tiles_(std::size_t(columns_) * std::size_t(rows_)) {}

  Tile& At(int x, int y) { return tiles_[IndexOf(x, y)]; }
  const Tile& At(int x, int y) const { return tiles_[IndexOf(x, y)]; }
  std::span<Tile> All() { return tiles_; }
  std::span<const Tile> All() const { return tiles_; }

  // Each gets what those at that distance around it have.
  void Join(int distance) {
    // Sums are taken from this copy, or tiles that are already joined would pass on what they got
    // from their neighbours.
    const std::vector<Tile> alone = tiles_;
    for (int row = 0; row < rows_; ++row) {
      for (int column = 0; column < columns_; ++column) {
        Tile& tile = tiles_[std::size_t(row * columns_ + column)];
        // Starts from zero, since the loops below come past the tile itself as well.
        tile = {.has_light_ink = tile.has_light_ink};
        const int bottom = std::min(row + distance, rows_ - 1);
        const int right = std::min(column + distance, columns_ - 1);
        for (int y = std::max(row - distance, 0); y <= bottom; ++y) {
          for (int x = std::max(column - distance, 0); x <= right; ++x)
            tile.Add(alone[std::size_t(y * columns_ + x)]);
        }
      }
    }
  }

 private:
  std::size_t IndexOf(int x, int y) const { return std::size_t(y / size * columns_ + x / size); }

  int columns_, rows_;
  std::vector<Tile> tiles_;
};

class Ink {
 public:
  explicit Ink(const qvCanvas& picture)
      : width_(picture.Width()),
        height_(picture.Height()),
        samples_(ReadBrightness(picture)),
        without_dark_(RemoveStrokes(samples_, std::size_t(width_), lighter, darker)),
        without_light_(RemoveStrokes(samples_, std::size_t(width_), darker, lighter)),
        tiles_(width_, height_) {
    for (int y = 0; y < height_; ++y) {
      for (int x = 0; x < width_; ++x) {
        const int dark = DarkAt(x, y), light = LightAt(x, y);
        tiles_.At(x, y).Add({dark, light, dark, light});
      }
    }
    // Needs the tiles unjoined: SumOfRow adds up neighbours itself and would count their strokes
    // several times over.
    FindLightInk();
    // A tile that holds just the tip of a letter now measures it by the strongest stroke nearby,
    // not by its own faint one.
    tiles_.Join(1);
  }

  // Does the library see as much ink between some letters as in them?
  bool IsHidden(const qvCanvas& picture) const {
    // Counted in tiles over the whole page, so that a few odd ones do not make it hidden.
    constexpr int short_word = 10;
    const SeenInk seen(picture);
    int hidden = 0;
    for (int top = 0; top < height_; top += Tiles::size) {
      for (int left = 0; left < width_; left += Tiles::size)
        hidden += IsHidden(picture, seen, left, top) ? 1 : 0;
    }
    return hidden >= short_word;
  }

  std::shared_ptr<const qvCanvas> Show() const {
    const auto canvas = std::make_shared<qvCanvas>(width_, height_, 0xFFFFFFFF);
    for (int y = 0; y < height_; ++y) {
      for (int x = 0; x < width_; ++x) {
        const Tile& tile = tiles_.At(x, y);
        // Stays white. This also keeps zero out of the division below.
        if (tile.Contrast() < least_contrast) continue;
        const int ink = StrengthAt(x, y, tile);
        // The strongest stroke around becomes black and the others gray in proportion: a strength
        // of 50 at a contrast of 100 gives 255 - 127 = 128.
        const int brightness = 255 - std::min(255 * ink / tile.Contrast(), 255);
        canvas->Row(y)[std::size_t(x)] = 0xFF000000 | 0x010101 * std::uint32_t(brightness);
      }
    }
    return canvas;
  }

 private:
  static constexpr int least_contrast = 40;  // more than the noise of a photo

  std::size_t IndexOf(int x, int y) const {
    return std::size_t(y) * std::size_t(width_) + std::size_t(x);
  }
  // Never negative, as the copy without dark strokes is at least as light as the page. FindLetters
  // relies on that for its upper bounds.
  int DarkAt(int x, int y) const { return without_dark_[IndexOf(x, y)] - samples_[IndexOf(x, y)]; }
  int LightAt(int x, int y) const {
    return samples_[IndexOf(x, y)] - without_light_[IndexOf(x, y)];
  }
  int StrengthAt(int x, int y, const Tile& tile) const {
    return tile.has_light_ink ? LightAt(x, y) : DarkAt(x, y);
  }

  // Between dark letters there are light strokes, too, but only the letters differ from their
  // ground. That shows in the row that is fullest of strokes: the others may hold the edge of a
  // bar.
  void FindLightInk() {
    constexpr double part_of_next_row = 0.7;
    const Tiles letters = FindLetters();
    for (int top = 0; top < height_; top += Tiles::size) {
      for (int left = 0; left < width_; left += Tiles::size) {
        double most = 0;
        // The tile's own row comes first, and another must beat it after its discount: 150 beside
        // 100 counts as 105 and decides, 140 counts as 98 and does not.
        for (const int y : {top, top - Tiles::size, top + Tiles::size}) {
          if (y < 0 || y >= height_) continue;
          const Tile strokes = SumOfRow(tiles_, left, y);
          const double full = (y == top ? 1 : part_of_next_row) * (strokes.dark + strokes.light);
          if (full <= most) continue;
          most = full;
          // The fullest row is chosen by all strokes, but light or dark is decided by the letters
          // alone.
          const Tile row = SumOfRow(letters, left, y);
          tiles_.At(left, top).has_light_ink = row.light > row.dark;
        }
      }
    }
  }

  // With those beside the tile.
  Tile SumOfRow(const Tiles& tiles, int left, int y) const {
    // Six tiles to either side, 13 in all or fewer at the edges: a single tile may hold too little
    // of a word to decide by.
    constexpr int reach = 6 * Tiles::size;
    Tile sum;
    for (int x = std::max(left - reach, 0); x <= std::min(left + reach, width_ - 1);
         x += Tiles::size)
      sum.Add(tiles.At(x, y));
    return sum;
  }

  // Only those strokes that differ from the ground of their place.
  Tiles FindLetters() const {
    Tiles letters(width_, height_);
    for (int top = 0; top < height_; top += Tiles::size) {
      for (int left = 0; left < width_; left += Tiles::size) {
        const int ground = FindGround(left, top);
        Tile& tile = letters.At(left, top);
        for (int y = top; y < std::min(top + Tiles::size, height_); ++y) {
          for (int x = left; x < std::min(left + Tiles::size, width_); ++x) {
            const int lighter = samples_[IndexOf(x, y)] - ground;
            // The gap between two dark letters is a strong light stroke, yet as bright as the
            // ground, so it adds nothing here. The upper bound keeps out broad areas that differ
            // from the ground without being strokes.
            tile.dark += std::clamp(-lighter, 0, DarkAt(x, y));
            tile.light += std::clamp(lighter, 0, LightAt(x, y));
          }
        }
      }
    }
    return letters;
  }

  // The middle of the brightnesses, in a strip that is no higher than letters are.
  int FindGround(int left, int top) const {
    constexpr int reach = 2 * Tiles::size;
    std::array<int, 256> counts{};
    int all = 0;
    for (int y = top; y < std::min(top + Tiles::size, height_); ++y) {
      for (int x = std::max(left - reach, 0); x < std::min(left + Tiles::size + reach, width_);
           ++x, ++all)
        ++counts[samples_[IndexOf(x, y)]];
    }
    int ground = 0;
    // Stops at the first brightness with at least half of the pixels at or below it: 640 of the
    // 1280 in a full strip of 80 by 16.
    for (int below = counts[0]; 2 * below < all; below += counts[std::size_t(ground)])
      ++ground;
    return ground;
  }

  bool IsHidden(const qvCanvas& picture, const SeenInk& seen, int left, int top) const {
    struct Count {
      double all = 0, seen = 0;
      // Without the 1, a tile that has no ground or no strokes would divide by zero.
      double Part() const { return seen / std::max(all, 1.0); }
    };
    constexpr double part_of_letter = 12, clear_difference = 0.5;
    const Tile& tile = tiles_.At(left, top);
    if (tile.Contrast() < least_contrast) return false;
    Count strokes, ground;
    for (int y = top; y < std::min(top + Tiles::size, height_); ++y) {
      for (int x = left; x < std::min(left + Tiles::size, width_); ++x) {
        // From half of the contrast on, a pixel belongs to a stroke.
        Count& count = 2 * StrengthAt(x, y, tile) < tile.Contrast() ? ground : strokes;
        ++count.all;
        count.seen += seen.Has(picture.Row(y)[std::size_t(x)]) ? 1 : 0;
      }
    }
    // If the library sees 0.9 of the strokes as ink but 0.6 of the ground too, they differ by 0.3
    // and the letters are hidden. Pale letters, of which it sees nothing, give 0 and 0 and are
    // hidden as well.
    return strokes.all >= part_of_letter &&
           std::fabs(strokes.Part() - ground.Part()) < clear_difference;
  }

  int width_, height_;
  Samples samples_;
  Samples without_dark_;
  Samples without_light_;
  Tiles tiles_;
};

}  // namespace

std::shared_ptr<const qvCanvas> qvShowInk(const qvCanvas& picture) {
  return Ink(picture).Show();
}

std::shared_ptr<const qvCanvas> qvShowHiddenInk(const qvCanvas& picture) {
  // Serves both the question and the picture, so the costly search for strokes runs once.
  const Ink ink(picture);
  return ink.IsHidden(picture) ? ink.Show() : nullptr;
}
