/*
 * Builds a fixed set of 3 x 3 patterns and turns matching cells of a page into their numbers. Both
 * writers call MakePatterns, so the dictionary and the region that refers to it number the
 * patterns alike. The region writer lays one grid over the bounds of all areas, looks up each cell
 * by the mask of its white pixels, erases what it found from the page and codes the numbers. What
 * is left on the page is for the caller to code.
 */
#include <algorithm>
#include <bit>

#include "imaging/jbig2/halftone.h"
#include "imaging/jbig2/segment.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr int kCell = 3;  // width and height of the patterns
constexpr int kPatterns = 256;
// Enough for kPatterns - 1 = 255; the two must change together.
constexpr int kGrayBits = 8;
// Also the mark of a cell that the halftone leaves alone.
constexpr std::uint32_t kWhitePattern = 210;
constexpr unsigned kAllWhite = 0x1FF;

// The white pixels of each pattern, pixel 3 * column + row in that bit: black, then all cells
// with one white pixel, with two, with three, and all but one of those with four.
std::array<unsigned, kPatterns> MakePatterns() {
  // Zeroed, so pattern 0 has no white pixel and is the black one. The counts 1 + 9 + 36 + 84 + 126
  // make 256 already; white takes one place, so `add` drops the last cell with four white pixels,
  // 0x1E0.
  std::array<unsigned, kPatterns> patterns{};
  std::size_t next = 1;
  const auto add = [&](unsigned white) {
    if (next == kWhitePattern) patterns[next++] = kAllWhite;
    if (next < kPatterns) patterns[next++] = white;
  };
  for (unsigned pixel = 0; pixel < 9; ++pixel)
    add(1u << pixel);
  // i % 9 is the first pixel and i / 9 + 1 the distance to the second, round the nine. Distances 1
  // to 4 meet each pair once, as 5 to 8 would repeat them. i = 10 gives pixels 1 and 3.
  for (unsigned i = 0; i < 36; ++i)
    add(1u << i % 9 | 1u << (i % 9 + i / 9 + 1) % 9);
  for (const int count : {3, 4}) {
    for (unsigned white = 0; white < kAllWhite; ++white) {
      if (std::popcount(white) == count) add(white);
    }
  }
  return patterns;
}

// Uses the bit order of MakePatterns, or the lookup would fail: a white pixel in column 2, row 1
// sets bit 7.
unsigned CellMask(const vgl_bitmap& page, int x, int y) {
  unsigned white = 0;
  for (int column = 0; column < kCell; ++column) {
    for (int row = 0; row < kCell; ++row) {
      if (!bmp_pixel(page, x + column, y + row)) white |= 1u << (column * kCell + row);
    }
  }
  return white;
}

// Needs at least one area.
img_box Bounds(std::span<const img_box> areas) {
  img_box bounds = areas[0];
  for (const img_box& area : areas) {
    bounds = {std::min(bounds.x0, area.x0), std::min(bounds.y0, area.y0),
              std::max(bounds.x1, area.x1), std::max(bounds.y1, area.y1)};
  }
  return bounds;
}

}  // namespace

std::vector<std::uint8_t> img_jbig2_write_pattern_dict(bool MMR) {
  const std::array<unsigned, kPatterns> patterns = MakePatterns();
  vgl_bitmap collective = bmp_alloc(kPatterns * kCell, kCell);
  for (int x = 0; x < collective.width; ++x) {
    for (int y = 0; y < kCell; ++y) {
      // x = 7 is column 1 of pattern 2, whose pixels are bits 3 to 5 of the mask.
      const bool white = patterns[std::size_t(x / kCell)] >> (x % kCell * kCell + y) & 1;
      if (!white) collective.Row(y)[x >> 3] |= std::uint8_t(0x80 >> (x & 7));
    }
  }
  const Jbig2PatternParameters parameters{.HDMMR = MMR,
                                          .HDPW = kCell,
                                          .HDPH = kCell,
                                          .GRAYMAX = kPatterns - 1,
                                          .HDTEMPLATE = MMR ? 0 : 3};
  BitWriter header;
  // The lowest bit says MMR, the template stands above it: 6 for arithmetic coding, 1 for MMR.
  header.Put(std::uint32_t(parameters.HDTEMPLATE << 1 | (MMR ? 1 : 0)), 8);
  header.Put(kCell, 8);
  header.Put(kCell, 8);
  header.Put(kPatterns - 1, 32);
  Bytes data = std::move(header.Bytes());
  jb2_pattern_encode(parameters, collective, data);
  return data;
}

std::vector<std::uint8_t> img_jbig2_write_halftone_region(vgl_bitmap& page,
                                                          std::span<const img_box> areas,
                                                          bool MMR) {
  const std::array<unsigned, kPatterns> patterns = MakePatterns();
  std::array<std::uint32_t, kAllWhite + 1> pattern_of;
  // The reverse lookup, from mask to number. Masks without a pattern get the white number and so
  // are passed over like white cells.
  pattern_of.fill(kWhitePattern);
  for (std::uint32_t i = 0; i < kPatterns; ++i)
    pattern_of[patterns[i]] = i;

  const img_box bounds = Bounds(areas);
  // Rounded up, so that the grid covers the bounds: a width of 10 takes 4 columns.
  const int columns = (bounds.Width() + kCell - 1) / kCell;
  const int rows = (bounds.Height() + kCell - 1) / kCell;
  std::vector<std::uint32_t> gray(std::size_t(columns) * std::size_t(rows), kWhitePattern);
  const vgl_bitmap white_cell = bmp_alloc(kCell, kCell);
  for (const img_box& area : areas) {
    // Only cells that lie in the area wholly.
    const int first_column = (area.x0 - bounds.x0 + kCell - 1) / kCell;
    // Rounded up: an area 4 pixels below the top of the bounds starts with row 2, at pixel 6, as
    // row 1 would begin above it.
    const int first_row = (area.y0 - bounds.y0 + kCell - 1) / kCell;
    for (int row = first_row; bounds.y0 + (row + 1) * kCell <= area.y1 + 1; ++row) {
      for (int column = first_column; bounds.x0 + (column + 1) * kCell <= area.x1 + 1; ++column) {
        const int x = bounds.x0 + column * kCell;
        const int y = bounds.y0 + row * kCell;
        const std::uint32_t pattern = pattern_of[CellMask(page, x, y)];
        if (pattern == kWhitePattern) continue;
        gray[std::size_t(row) * std::size_t(columns) + std::size_t(column)] = pattern;
        // Erasing also settles areas that overlap: on the second visit the cell is white and is
        // passed over, so its number stays.
        img_compose(page, white_cell, x, y, img_operator::REPLACE);
      }
    }
  }

  BitWriter header;
  img_jbig2_write_region_information({.width = std::uint32_t(bounds.Width()),
                                      .height = std::uint32_t(bounds.Height()),
                                      .x = std::uint32_t(bounds.x0),
                                      .y = std::uint32_t(bounds.y0)},
                                     header);
  const int HTEMPLATE = MMR ? 0 : 2;
  // The higher bits stay 0: no skipping, white default pixels, and OR as the operator, under which
  // white patterns change nothing on the page.
  header.Put(std::uint32_t(HTEMPLATE << 1 | (MMR ? 1 : 0)), 8);
  header.Put(std::uint32_t(columns), 32);
  header.Put(std::uint32_t(rows), 32);
  header.Put(0, 32);  // where the grid begins
  header.Put(0, 32);
  // In 256ths of a pixel: 768 to the right and 0 down, so the grid is upright and column c starts
  // at pixel 3 * c.
  header.Put(kCell * 256, 16);  // from cell to cell
  header.Put(0, 16);
  Bytes data = std::move(header.Bytes());
  jb2_gray_encode(MMR, HTEMPLATE, std::uint32_t(columns), std::uint32_t(rows), kGrayBits, gray,
                  data);
  return data;
}
