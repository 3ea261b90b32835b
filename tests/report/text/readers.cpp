/*
 * Turns the first page of a document, drawn by us or by another reader, into sums of ink per
 * square and color, and compares two such sums. Both drawings are made at the same resolution and
 * go through Collect, so equal indices stand for equal places. DifferenceFrom then works on the
 * sums alone.
 */
#include "tests/report/text/readers.h"

#include <cmath>

#include "report/document/showing/rendering.h"

namespace {

constexpr int ink_dots_per_inch = 144;
constexpr int square = 6;  // pixels

Ink Collect(const PagePicture& picture) {
  // Readers round the size of a page in their own ways.
  constexpr std::size_t across = 400;
  // The grid has a fixed size: ink past 2400 pixels is left out, and a smaller page leaves zeros.
  Ink ink{std::vector<double>(across * across * 3)};
  for (int y = 0; y < std::min<int>(picture.height, across * square); ++y) {
    for (int x = 0; x < std::min<int>(picture.width, across * square); ++x) {
      for (int color = 0; color < 3; ++color)
        ink.squares[(y / square * across + x / square) * 3 + color] +=
            255 - (picture.At(x, y) >> 8 * color & 255);
    }
  }
  return ink;
}

}  // namespace

Ink Ink::Of(qvReportDoc& document) {
  return Collect(
      PagePicture::Of(*document.RenderPageToImage(0, {.dots_per_inch = ink_dots_per_inch})));
}

Ink Ink::By(Reader reader, const std::filesystem::path& file) {
  return Collect(DrawWith(reader, file, {.dots_per_inch = ink_dots_per_inch}));
}

double Ink::DifferenceFrom(const Ink& other) const {
  if (squares.size() != other.squares.size()) return 1;
  double apart = 0;
  double together = 0;
  for (std::size_t i = 0; i < squares.size(); ++i) {
    apart += std::fabs(squares[i] - other.squares[i]);
    together += squares[i] + other.squares[i];
  }
  // Squares of 300 and 100 give 200 / 400 = 0.5. Where no square has ink from both, apart equals
  // together and the result is 1.
  return together > 0 ? apart / together : 1;
}
