/*
 * Writes a canvas as a PNG with the fewest components its pixels allow: one pass picks the count
 * that fixes header and row size, a second unpacks the rows for the encoder.
 */
#include "dc/canvaspng.h"

#include <algorithm>

#include "imaging/png.h"

namespace {

// 1 grey, 3 colour, 4 colour with opacity.
int ComponentsOf(const qvCanvas& canvas) {
  bool gray = true;
  for (int y = 0; y < canvas.Height(); ++y) {
    for (const std::uint32_t pixel : canvas.Row(y)) {
      if (pixel >> 24 != 255) return 4;
      // Equal lower and upper byte pairs mean three equal colours: 0xFF404040 gives 0x4040 twice,
      // 0xFF804040 gives 0x4040 and 0x8040.
      gray &= (pixel & 0xFFFF) == (pixel >> 8 & 0xFFFF);
    }
  }
  return gray ? 1 : 3;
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
  for (int y = 0; y < canvas.Height(); ++y) {
    std::uint8_t* to = row.data();
    for (const std::uint32_t premultiplied : canvas.Row(y)) {
      const std::uint32_t pixel = qvStraight(premultiplied);
      // ComponentsOf answers 1 only when the three colour bytes of each pixel are equal, so the
      // lowest stands for all.
      if (header.components == 1) {
        *to++ = static_cast<std::uint8_t>(pixel);
        continue;
      }
      *to++ = static_cast<std::uint8_t>(pixel >> 16);
      *to++ = static_cast<std::uint8_t>(pixel >> 8);
      *to++ = static_cast<std::uint8_t>(pixel);
      if (header.components == 4) *to++ = static_cast<std::uint8_t>(pixel >> 24);
    }
    if (!encoder.AddRow(row)) return false;
  }
  return encoder.Finish();
}
