// The pixels of a page, ours or another program's, and the measures by which tests compare them.
// Colours are 0xRRGGBB.
#pragma once

#include <cstdint>
#include <string>

// The largest difference of a channel.
int ColorDistance(std::uint32_t a, std::uint32_t b);

struct PagePicture {
  int width = 0;
  int height = 0;
  std::string pixels;  // red, green, blue

  // A template, because tests of the host API see no canvas.
  template <class Canvas>
  static PagePicture Of(const Canvas& canvas) {
    PagePicture picture{canvas.Width(), canvas.Height(), {}};
    for (int y = 0; y < picture.height; ++y) {
      for (const std::uint32_t pixel : canvas.Row(y))
        picture.Append(pixel);
    }
    return picture;
  }

  void Append(std::uint32_t color);
  std::uint32_t At(int x, int y) const;
  PagePicture TurnedRight() const;
  bool operator==(const PagePicture&) const = default;
};

// Programs put edges a little elsewhere and smooth them in other ways, so these two compare a pixel
// of each picture with the nine at and around its place in the other, and give the worse result.
// How far it is from the most similar of them.
int DistanceToNearest(const PagePicture& a, const PagePicture& b, int x, int y);
// How far it is from lying between them.
int DistanceToRange(const PagePicture& a, const PagePicture& b, int x, int y);

// The root of the mean square of all channels' differences; 1000 for other sizes, and for none.
double MeanDifference(const PagePicture& a, const PagePicture& b);
