// Halftone regions (ITU-T T.88 6.6) and the dictionaries of their patterns (6.7): a grid of gray
// values, each drawn as the pattern with that number.
#pragma once

#include "imaging/jbig2/text.h"

struct Jbig2PatternParameters {
  bool HDMMR = false;
  int HDPW = 0;  // size of each pattern
  int HDPH = 0;
  std::uint32_t GRAYMAX = 0;  // number of the last one
  int HDTEMPLATE = 0;
};

img_status jb2_pattern_decode(std::span<const std::uint8_t> data,
                              const Jbig2PatternParameters& parameters, Jbig2Work& work,
                              std::vector<Jbig2Symbol>& patterns);
// The patterns side by side in one bitmap.
void jb2_pattern_encode(const Jbig2PatternParameters& parameters, const vgl_bitmap& patterns,
                        std::vector<std::uint8_t>& output);

// The grid: cell (column, row) has its left top corner at
//   x = HGX + row * HRY + column * HRX,  y = HGY + row * HRX - column * HRY,
// in 256ths of a pixel.
struct Jbig2Grid {
  std::uint32_t HGW = 0;
  std::uint32_t HGH = 0;
  std::int32_t HGX = 0;
  std::int32_t HGY = 0;
  std::uint16_t HRX = 0;
  std::uint16_t HRY = 0;
};

struct Jbig2HalftoneParameters {
  bool HMMR = false;
  int HTEMPLATE = 0;
  bool HENABLESKIP = false;  // cells that lie outside the region are not coded
  img_operator HCOMBOP = img_operator::OR;
  Jbig2Grid grid;
  std::span<const Jbig2Symbol> HPATS;
};

// Draws into a bitmap of the region's size that holds its default pixels.
img_status jb2_halftone_decode(std::span<const std::uint8_t> data,
                               const Jbig2HalftoneParameters& parameters, Jbig2Work& work,
                               vgl_bitmap& region);

// Codes HGW * HGH numbers below 2 to the power of `bits`, row by row.
void jb2_gray_encode(bool MMR, int GSTEMPLATE, std::uint32_t HGW, std::uint32_t HGH, int bits,
                     std::span<const std::uint32_t> values, std::vector<std::uint8_t>& output);

// The page encoder's own patterns, 3 x 3 pixels: all with at least five black ones (but one), and
// white. The data of a pattern dictionary segment.
std::vector<std::uint8_t> img_jbig2_write_pattern_dict(bool MMR);

// The data of a halftone region segment that draws these areas of the page with those patterns.
// What it draws is taken out of the page: lighter cells stay there.
std::vector<std::uint8_t> img_jbig2_write_halftone_region(vgl_bitmap& page,
                                                          std::span<const img_box> areas, bool MMR);
