/*
 * Decodes pattern dictionaries and halftone regions, and codes the same kinds of data. A region is
 * read as bit planes whose Gray code is undone by XOR; each grid cell then gathers its bits into a
 * number and draws the pattern with that number. PatternCoding and PlaneCoding serve both
 * directions, so encoder and decoder agree on template and adaptive pixels. Decoding charges
 * memory and effort to a Jbig2Work and gives up with IMG_OUT_OF_MEMORY when that refuses.
 */
#include "imaging/jbig2/halftone.h"

#include "imaging/jbig2/mmr.h"

namespace {

struct Corner {
  std::int64_t x;
  std::int64_t y;
};

// Computed in 64 bits, as a 32-bit row or column times a 16-bit step does not fit in 32. The shift
// rounds down, also below zero: -1/256 becomes pixel -1. With HGX 0, HRX 768 and HRY 0, column 2
// starts at x = 1536 >> 8 = 6.
Corner CellCorner(const Jbig2Grid& grid, std::int64_t column, std::int64_t row) {
  return {(grid.HGX + row * grid.HRY + column * grid.HRX) >> 8,
          (grid.HGY + row * grid.HRX - column * grid.HRY) >> 8};
}

// A pattern 3 pixels wide at x = -3 ends just before the region and is outside; at x = -2 its last
// column still shows.
bool IsOutside(Corner corner, const vgl_bitmap& pattern, const vgl_bitmap& region) {
  return corner.x + pattern.width <= 0 || corner.x >= region.width ||
         corner.y + pattern.height <= 0 || corner.y >= region.height;
}

// Black where a cell need not be coded.
void MakeSkipBitmap(const Jbig2Grid& grid, const vgl_bitmap& pattern, const vgl_bitmap& region,
                    vgl_bitmap& skip) {
  for (int row = 0; row < skip.height; ++row) {
    for (int column = 0; column < skip.width; ++column) {
      if (IsOutside(CellCorner(grid, column, row), pattern, region)) {
        // The leftmost pixel is the highest bit of a byte: column 10 is 0x20 in byte 1.
        skip.Row(row)[column >> 3] |= static_cast<std::uint8_t>(0x80 >> (column & 7));
      }
    }
  }
}

Jbig2GenericParameters PatternCoding(const Jbig2PatternParameters& parameters) {
  Jbig2GenericParameters generic;
  generic.GBTEMPLATE = parameters.HDTEMPLATE;
  // One pixel looks at the same place of the pattern before.
  generic.GBAT = {{{static_cast<std::int8_t>(-parameters.HDPW), 0}, {-3, -1}, {2, -2}, {-2, -2}}};
  return generic;
}

Jbig2GenericParameters PlaneCoding(int GSTEMPLATE) {
  Jbig2GenericParameters generic;
  generic.GBTEMPLATE = GSTEMPLATE;
  generic.GBAT = jb2_generic_nominal_at(GSTEMPLATE);
  return generic;
}

// Gray values as bitmaps of their bits, the highest first. In the data, each is combined with
// the one before it (Gray code).
img_status DecodePlanes(std::span<const std::uint8_t> data,
                        const Jbig2HalftoneParameters& parameters, const vgl_bitmap* skip,
                        int count, Jbig2Work& work, std::vector<vgl_bitmap>& planes) {
  Jbig2GenericParameters generic = PlaneCoding(parameters.HTEMPLATE);
  generic.SKIP = skip;
  // The contexts and the decoder live across all planes, so what one plane teaches them carries
  // over to the next, as in jb2_gray_encode. Starting afresh for each plane would misread all but
  // the first.
  std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.HTEMPLATE);
  vgl_mq_decoder mq = parameters.HMMR ? vgl_mq_decoder() : vgl_mq_decoder(data);
  for (int i = 0; i < count; ++i) {
    vgl_bitmap plane;
    if (!work.Allocate(plane, parameters.grid.HGW, parameters.grid.HGH)) return IMG_OUT_OF_MEMORY;
    img_status status;
    if (parameters.HMMR) {
      // MMR planes are coded one by one; the bytes used by this one tell where the next begins.
      std::size_t used = 0;
      status = jb2_mmr_decode(data, work, plane, used);
      data = data.subspan(used);
    } else {
      status = jb2_generic_decode(mq, contexts, generic, work, plane);
    }
    if (status != IMG_OK) return status;
    // The plane before is already plain binary here, so one XOR is enough. Value 5 is coded as 1,
    // 1, 1 and becomes 1, 1 ^ 1 = 0, 1 ^ 0 = 1.
    if (i > 0) img_compose(plane, planes.back(), 0, 0, img_operator::XOR);
    planes.push_back(std::move(plane));
  }
  return IMG_OK;
}

}  // namespace

img_status jb2_pattern_decode(std::span<const std::uint8_t> data,
                              const Jbig2PatternParameters& parameters, Jbig2Work& work,
                              std::vector<Jbig2Symbol>& patterns) {
  // In 64 bits, since the largest GRAYMAX plus one would wrap to 0.
  const std::uint64_t count = std::uint64_t{parameters.GRAYMAX} + 1;
  vgl_bitmap collective;
  // Besides the pixels of the strip, the bitmap objects are charged: with many tiny patterns they
  // count for more than the pixels.
  if (!work.Allocate(collective, count * static_cast<std::uint64_t>(parameters.HDPW),
                     static_cast<std::uint64_t>(parameters.HDPH)) ||
      !work.Take(count * sizeof(vgl_bitmap))) {
    return IMG_OUT_OF_MEMORY;
  }
  img_status status;
  if (parameters.HDMMR) {
    std::size_t used = 0;
    status = jb2_mmr_decode(data, work, collective, used);
  } else {
    vgl_mq_decoder mq(data);
    std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.HDTEMPLATE);
    status = jb2_generic_decode(mq, contexts, PatternCoding(parameters), work, collective);
  }
  if (status != IMG_OK) return status;
  for (std::uint64_t i = 0; i < count; ++i) {
    vgl_bitmap pattern;
    if (!work.Allocate(pattern, static_cast<std::uint64_t>(parameters.HDPW),
                       static_cast<std::uint64_t>(parameters.HDPH))) {
      return IMG_OUT_OF_MEMORY;
    }
    // The negative offset moves pattern i to the left edge. For width 4 and i = 2 it is -8, so
    // columns 8 to 11 of the strip are kept.
    img_compose(pattern, collective, -static_cast<std::int64_t>(i) * parameters.HDPW, 0,
                img_operator::REPLACE);
    patterns.push_back(std::make_shared<vgl_bitmap>(std::move(pattern)));
  }
  // The strip ends with this call, so its memory is credited again; the patterns live on and stay
  // charged.
  work.GiveBack(collective);
  return IMG_OK;
}

img_status jb2_halftone_decode(std::span<const std::uint8_t> data,
                               const Jbig2HalftoneParameters& parameters, Jbig2Work& work,
                               vgl_bitmap& region) {
  const Jbig2Grid& grid = parameters.grid;
  // The first pattern and the clamp to size() - 1 below need at least one.
  if (parameters.HPATS.empty()) return IMG_CODING_FAILED;
  // Without columns the charge for each row would be 0, and nothing would stop a loop over
  // billions of rows.
  if (grid.HGW == 0) return IMG_OK;  // however many rows there are
  // Its size stands for that of all patterns, in the skip test and in the cost.
  const vgl_bitmap& first_pattern = *parameters.HPATS[0];
  vgl_bitmap skip;
  if (parameters.HENABLESKIP) {
    if (!work.Allocate(skip, grid.HGW, grid.HGH) ||
        !work.Spend(std::uint64_t{grid.HGW} * grid.HGH)) {
      return IMG_OUT_OF_MEMORY;
    }
    MakeSkipBitmap(grid, first_pattern, region, skip);
  }
  std::vector<vgl_bitmap> planes;
  const img_status status =
      DecodePlanes(data, parameters, parameters.HENABLESKIP ? &skip : nullptr,
                   jb2_symcode_length(parameters.HPATS.size(), false), work, planes);
  if (status != IMG_OK) return status;

  // Effort for one cell: a fixed part and one that grows with the pattern. It is charged row by
  // row before drawing, so a huge grid ends early.
  const std::uint64_t cost = 4 + first_pattern.bits.size() / 8;
  for (std::uint32_t row = 0; row < grid.HGH; ++row) {
    if (!work.Spend(cost * grid.HGW)) return IMG_OUT_OF_MEMORY;
    for (std::uint32_t column = 0; column < grid.HGW; ++column) {
      // Planes come highest bit first: pixels 1, 0, 1 give 5. Without planes the number stays 0.
      // With 5 patterns and three planes, a 7 is drawn as pattern 4.
      std::size_t gray = 0;
      for (const vgl_bitmap& plane : planes)
        gray = gray << 1 | bmp_pixel(plane, column, row);
      // The highest numbers may stand for no pattern.
      gray = std::min(gray, parameters.HPATS.size() - 1);
      const Corner corner = CellCorner(grid, column, row);
      img_compose(region, *parameters.HPATS[gray], corner.x, corner.y, parameters.HCOMBOP);
    }
  }
  return IMG_OK;
}

void jb2_pattern_encode(const Jbig2PatternParameters& parameters, const vgl_bitmap& patterns,
                        std::vector<std::uint8_t>& output) {
  if (parameters.HDMMR) return jb2_mmr_encode(patterns, output);
  vgl_mq_encoder mq(output);
  std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.HDTEMPLATE);
  jb2_generic_encode(mq, contexts, PatternCoding(parameters), patterns);
  // Writes out what the arithmetic coder still holds back; without it the end of the data would be
  // missing.
  mq.img_mq_flush();
}

// The reverse of DecodePlanes: one plane for each bit, from the highest down, appended to
// `output`. The values must not be more than HGW * HGH, since their index alone gives row and
// column.
void jb2_gray_encode(bool MMR, int GSTEMPLATE, std::uint32_t HGW, std::uint32_t HGH, int bits,
                     std::span<const std::uint32_t> values, std::vector<std::uint8_t>& output) {
  vgl_mq_encoder mq(output);
  std::vector<vgl_mq_context> contexts = jb2_generic_contexts(GSTEMPLATE);
  for (int bit = bits - 1; bit >= 0; --bit) {
    vgl_bitmap plane = bmp_alloc(static_cast<int>(HGW), static_cast<int>(HGH));
    for (std::size_t i = 0; i < values.size(); ++i) {
      // The shift binds tighter than the XOR: 5 becomes 5 ^ 2 = 7, so each bit is combined with
      // the one above it.
      const std::uint32_t gray_code = values[i] ^ values[i] >> 1;
      const std::size_t column = i % HGW;
      plane.Row(static_cast<int>(i / HGW))[column >> 3] |=
          static_cast<std::uint8_t>((gray_code >> bit & 1) << (7 - (column & 7)));
    }
    if (MMR) {
      jb2_mmr_encode(plane, output);
    } else {
      jb2_generic_encode(mq, contexts, PlaneCoding(GSTEMPLATE), plane);
    }
  }
  // A single flush for all planes, because they form one arithmetic-coded run.
  if (!MMR) mq.img_mq_flush();
}
