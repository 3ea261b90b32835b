/*
 * Packs a canvas into a PNG, row by row. ComponentsOf has to look through the pixels first,
 * because the header with the number of components goes to the encoder before any row; that number
 * also picks the PackRow for the whole picture.
 */
#include "dc/screen/canvas_png.h"

#include <algorithm>

#include "imaging/files/png.h"

namespace {

// 1 grey, 3 colour, 4 colour with opacity.
int ComponentsOf(const qvCanvas& canvas) {
  // Without a branch for each pixel: the page is looked through as fast as memory gives it.
  std::uint32_t all = ~0u;
  std::uint32_t differences = 0;
  for (int y = 0; y < canvas.Height() && all >> 24 == 255; ++y) {
    for (const std::uint32_t pixel : canvas.Row(y)) {
      all &= pixel;
      // The low 16 bits compare blue with green and green with red: 0xFF808080 leaves 0 there and
      // is grey, 0xFF804020 leaves 0xC060 and is coloured.
      differences |= pixel ^ pixel >> 8;
    }
  }
  return all >> 24 != 255 ? 4 : (differences & 0xFFFF) == 0 ? 1 : 3;
}

template <int components>
void PackRow(std::span<const std::uint32_t> pixels, std::uint8_t* to) {
  for (const std::uint32_t premultiplied : pixels) {
    // PNG stores colours not multiplied by opacity. With 1 or 3 components all pixels are opaque,
    // so there is nothing to undo.
    const std::uint32_t pixel = components == 4 ? qvStraight(premultiplied) : premultiplied;
    if constexpr (components >= 3) {
      *to++ = static_cast<std::uint8_t>(pixel >> 16);
      *to++ = static_cast<std::uint8_t>(pixel >> 8);
    }
    *to++ = static_cast<std::uint8_t>(pixel);
    if constexpr (components == 4) *to++ = static_cast<std::uint8_t>(pixel >> 24);
  }
}

}  // namespace

bool qvWritePng(const qvCanvas& canvas, const qvPngSink& sink, int density) {
  PngImage header;
  header.width = canvas.Width();
  header.height = canvas.Height();
  header.components = ComponentsOf(canvas);
  header.x_density = header.y_density = density;
  PngEncoder encoder(header, sink);
  std::vector<std::uint8_t> row(header.Stride());
  const auto pack = header.components == 1   ? PackRow<1>
                    : header.components == 3 ? PackRow<3>
                                             : PackRow<4>;
  for (int y = 0; y < canvas.Height(); ++y) {
    pack(canvas.Row(y), row.data());
    // A refused row ends the writing without Finish.
    if (!encoder.AddRow(row)) return false;
  }
  return encoder.Finish();
}
