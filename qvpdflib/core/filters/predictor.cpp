// Predictors store each sample as the difference to what its neighbours suggest. Here the
// samples come back, in place.
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "core/filters/filters.h"

namespace {

struct RowLayout {
  std::size_t row_bytes = 0;
  std::size_t pixel_bytes = 0;
};

// ---- PNG -----------------------------------------------------------------------

enum PngTag : std::uint8_t { None, Sub, Up, Average, Paeth };

// Of the three neighbours, the one nearest to left + up - corner; the earlier one of two equals.
// Distance, place and value stand in one number, because processors find the smallest number
// without a branch, and no branch could be foreseen here.
int PaethGuess(int left, int up, int corner) {
  // With guess = left + up - corner, the distance from guess to left is |up - corner|, so the
  // guess itself needn't be worked out. For left 10, up 20 and corner 12 the distances are 8, 2
  // and 6.
  const int to_left = std::abs(up - corner);
  const int to_up = std::abs(left - corner);
  const int to_corner = std::abs(left - corner + up - corner);
  // The distance stands above bit 10 and decides first; bits 8 and 9 hold the place and settle
  // ties; the low byte is the value. In the example the numbers are 8202, 2324 and 6668; the
  // smallest, masked, gives 20, which is up.
  return std::min(
             {to_left << 10 | left, to_up << 10 | 0x100 | up, to_corner << 10 | 0x200 | corner}) &
         0xFF;
}

// So many samples of each pixel, whose neighbours stay in registers.
template <std::size_t samples>
void UndoPaeth(std::uint8_t* row, const std::uint8_t* up, std::size_t count,
               std::size_t pixel_bytes) {
  // Zeros stand for the pixel before the first one, which has neither a left nor a corner
  // neighbour.
  int left[samples] = {};
  int corner[samples] = {};
  for (std::size_t i = 0; i + samples <= count; i += pixel_bytes) {
    for (std::size_t n = 0; n < samples; ++n) {
      left[n] = (row[i + n] + PaethGuess(left[n], up[i + n], corner[n])) & 0xFF;
      // This sample's upper neighbour is the corner of the next pixel, so it is kept only after
      // the guess has used the old corner.
      corner[n] = up[i + n];
      row[i + n] = static_cast<std::uint8_t>(left[n]);
    }
  }
}

// The usual sizes of pixels are known to the compiler; 0 stands for the others.
template <std::size_t known_size>
void UndoPngRow(std::uint8_t tag, std::uint8_t* row, const std::uint8_t* up, std::size_t count,
                std::size_t pixel_bytes) {
  const std::size_t pixel = known_size ? known_size : pixel_bytes;
  const std::size_t first = std::min(pixel, count);  // bytes without a left neighbour
  switch (tag) {
    case Sub:
      for (std::size_t i = first; i < count; ++i) {
        row[i] = static_cast<std::uint8_t>(row[i] + row[i - pixel]);
      }
      break;
    case Up:
      for (std::size_t i = 0; i < count; ++i) {
        row[i] = static_cast<std::uint8_t>(row[i] + up[i]);
      }
      break;
    case Average:
      for (std::size_t i = 0; i < first; ++i) {
        row[i] = static_cast<std::uint8_t>(row[i] + up[i] / 2);
      }
      for (std::size_t i = first; i < count; ++i) {
        // The sum is an int and may pass 255 before it is halved: 200 and 180 give 190, where a
        // byte would have lost the carry.
        row[i] = static_cast<std::uint8_t>(row[i] + (row[i - pixel] + up[i]) / 2);
      }
      break;
    case Paeth:
      // The fast way takes whole pixels only. A row that ends within a pixel, or a size unknown to
      // the compiler, is done one sample position at a time, each pass stepping by a pixel. The
      // max is there because this branch is compiled for known_size 0 too, where the arrays would
      // have no elements.
      if (known_size > 0 && count % pixel == 0) {
        UndoPaeth<std::max<std::size_t>(known_size, 1)>(row, up, count, pixel);
      } else {
        for (std::size_t i = 0; i < first; ++i)
          UndoPaeth<1>(row + i, up + i, count - i, pixel);
      }
      break;
    // None and unknown tags leave the row as it was stored.
    default:
      break;
  }
}

auto PngRowFor(std::size_t pixel_bytes) {
  return pixel_bytes == 1   ? UndoPngRow<1>
         : pixel_bytes == 3 ? UndoPngRow<3>
         : pixel_bytes == 4 ? UndoPngRow<4>
                            : UndoPngRow<0>;
}

// The tags are squeezed out on the way: each row moves down by one byte more than the row before
// it. With rows of 4 bytes, the second row's samples go from offset 6 to offset 4.
void UndoPng(Bytes& data, const RowLayout& layout) {
  const auto undo_row = PngRowFor(layout.pixel_bytes);
  // The row of zeros above the first one needn't be longer than the data, so a huge Columns value
  // doesn't cost memory.
  const std::size_t longest_row = std::min(layout.row_bytes, data.size());
  const Bytes nothing(longest_row, 0);
  const std::uint8_t* up = nothing.data();
  std::size_t from = 0;
  std::size_t to = 0;
  while (from < data.size()) {
    const std::uint8_t tag = data[from++];
    const std::size_t count = std::min(longest_row, data.size() - from);
    std::uint8_t* row = data.data() + to;
    // Source and target overlap, so memcpy wouldn't do.
    std::memmove(row, data.data() + from, count);
    undo_row(tag, row, up, count, layout.pixel_bytes);
    // The row above must be the restored one. The pointer stays good because data isn't resized
    // before the loop is over, and only the last row can be shorter than the one above it.
    up = row;
    from += count;
    to += count;
  }
  data.resize(to);
}

// ---- TIFF ----------------------------------------------------------------------

void UndoTiffSmallSamples(std::uint8_t* row, std::size_t count, int bits, std::size_t colors) {
  const unsigned mask = (1u << bits) - 1;
  // Starts from zero in each row, so the first pixel comes out as it is stored.
  std::vector<std::uint8_t> left(colors, 0);
  std::size_t color = 0;
  for (std::size_t i = 0; i < count; ++i) {
    unsigned sum = 0;
    for (int shift = 8 - bits; shift >= 0; shift -= bits) {
      // Higher samples of the byte are still in the shifted value; the mask removes them along
      // with the overflow. With 4 bits and one color, 0x12 0x3F becomes 0x13 0x65.
      left[color] = static_cast<std::uint8_t>((left[color] + (row[i] >> shift)) & mask);
      sum |= static_cast<unsigned>(left[color]) << shift;
      if (++color == colors) color = 0;
    }
    row[i] = static_cast<std::uint8_t>(sum);
  }
}

void UndoTiffWords(std::uint8_t* row, std::size_t count, std::size_t colors) {
  // Samples are big-endian, and the first pixel is stored as it is. The bytes can't be added
  // separately, since a carry may cross them: 0x00FF + 0x0001 is 0x0100. An odd byte at the end is
  // left alone.
  for (std::size_t i = 2 * colors; i + 1 < count; i += 2) {
    const std::uint8_t* left = row + i - 2 * colors;
    const int sum = (row[i] << 8 | row[i + 1]) + (left[0] << 8 | left[1]);
    row[i] = static_cast<std::uint8_t>(sum >> 8);
    row[i + 1] = static_cast<std::uint8_t>(sum);
  }
}

void UndoTiff(Bytes& data, const RowLayout& layout, int bits, std::size_t colors) {
  for (std::size_t at = 0; at < data.size();) {
    const std::size_t count = std::min(layout.row_bytes, data.size() - at);
    std::uint8_t* row = data.data() + at;
    // With 8 bits this is the same sum as PNG's Sub, with one byte for each color. Sub doesn't
    // read the row above, so a null pointer will do.
    if (bits == 8)
      PngRowFor(colors)(Sub, row, nullptr, count, colors);
    else if (bits == 16)
      UndoTiffWords(row, count, colors);
    else
      UndoTiffSmallSamples(row, count, bits, colors);
    at += count;
  }
}

}  // namespace

// Other predictor values count as nothing to do and give true. False means parameters that can't
// be used; the data is then unchanged.
bool qvFilterUndoPredictor(Bytes& data, const FilterParameters& parameters) {
  const bool is_tiff = parameters.Predictor == 2;
  const bool is_png = parameters.Predictor >= 10 && parameters.Predictor <= 15;
  if (!is_tiff && !is_png) return true;

  const int bits = parameters.BitsPerComponent;
  if (bits != 1 && bits != 2 && bits != 4 && bits != 8 && bits != 16) return false;
  // Without colors or columns a row would have no bytes, and the loop in UndoTiff would not move
  // on.
  if (parameters.Colors < 1 || parameters.Colors > 65535 || parameters.Columns < 1) return false;
  const auto colors = static_cast<std::size_t>(parameters.Colors);
  const std::size_t pixel_bits = colors * static_cast<std::size_t>(bits);
  // Both sizes are rounded up: 10 columns of one 1-bit color make rows of 2 bytes and a pixel of 1
  // byte.
  const RowLayout layout{
      .row_bytes = (pixel_bits * static_cast<std::size_t>(parameters.Columns) + 7) / 8,
      .pixel_bytes = (pixel_bits + 7) / 8};
  if (is_png)
    UndoPng(data, layout);
  else
    UndoTiff(data, layout, bits, colors);
  return true;
}
