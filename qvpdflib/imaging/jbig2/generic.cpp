#include "imaging/jbig2/generic.h"

#include <algorithm>
#include <cstring>

namespace {

// A context is made of pixels from three rows: those before the coded one in its own row (the
// lowest bits), and two stretches above it that reach `ahead` pixels further right than it.
struct Template {
  int before;
  int above;  // pixels of the row above
  int above_ahead;
  int top;  // pixels of the row above that
  int top_ahead;
  int typical_context;  // under which "this row equals the one above" is coded
  int at_count;
  std::array<Jbig2Offset, 4> nominal_at;

  constexpr int AboveBit() const { return before; }
  constexpr int TopBit() const { return before + above; }
  constexpr int Bits() const { return before + above + top; }
  // Everything but the pixels that leave the context when it moves right.
  constexpr std::uint32_t KeepMask() const {
    std::uint32_t leaving = 1u << (before - 1) | 1u << (before + above - 1);
    if (top > 0) leaving |= 1u << (Bits() - 1);
    return ((1u << Bits()) - 1) & ~leaving;
  }
  // The context bit of an adaptive pixel at its nominal place.
  constexpr std::uint32_t AtBit(int index) const {
    const int bits[4] = {AboveBit(), TopBit() - 1, TopBit(), Bits() - 1};
    return 1u << bits[index];
  }
};

constexpr Template kTemplates[4] = {
    {4, 7, 3, 5, 2, 0x9B25, 4, {{{3, -1}, {-3, -1}, {2, -2}, {-2, -2}}}},
    {3, 6, 3, 4, 2, 0x0795, 1, {{{3, -1}}}},
    {2, 5, 2, 3, 1, 0x00E5, 1, {{{2, -1}}}},
    {4, 6, 2, 0, 0, 0x0195, 1, {{{2, -1}}}},
};

struct PixelDecoder {
  using Bitmap = vgl_bitmap;
  using Row = std::uint8_t*;
  static constexpr bool kWrites = true;

  vgl_mq_decoder mq;
  Jbig2Work* work;

  int Code(vgl_mq_context& context, int) { return mq.img_mq_decode(context); }
  std::uint32_t TakeWhite(vgl_mq_context& context, std::uint32_t bytes, const std::uint8_t*) {
    return context & 1 ? 0 : mq.TakeRun(context, bytes, 8);
  }
  bool IsTypical(vgl_mq_context& context, bool& last, const std::uint8_t*, const std::uint8_t*,
                 std::size_t) {
    last ^= mq.img_mq_decode(context) != 0;
    return last;
  }
  img_status EndRow(std::uint64_t coded_pixels) {
    if (mq.Exhausted()) return IMG_END_OF_STREAM;
    return work->Spend(coded_pixels) ? IMG_OK : IMG_OUT_OF_MEMORY;
  }
};

struct PixelEncoder {
  using Bitmap = const vgl_bitmap;
  using Row = const std::uint8_t*;
  static constexpr bool kWrites = false;

  vgl_mq_encoder mq;

  int Code(vgl_mq_context& context, int pixel) {
    mq.img_mq_encode(context, pixel);
    return pixel;
  }
  std::uint32_t TakeWhite(vgl_mq_context& context, std::uint32_t bytes, const std::uint8_t* row) {
    if (context & 1) return 0;
    std::uint32_t white = 0;
    while (white < bytes && row[white] == 0)
      ++white;
    mq.EncodeRun(context, white * 8);
    return white;
  }
  bool IsTypical(vgl_mq_context& context, bool& last, const std::uint8_t* row,
                 const std::uint8_t* above, std::size_t stride) {
    const bool typical = std::memcmp(row, above, stride) == 0;
    mq.img_mq_encode(context, typical != last);
    last = typical;
    return typical;
  }
  img_status EndRow(std::uint64_t) { return IMG_OK; }
};

// From `from` on, the first byte that is not 0 in both rows; `end` when there is none.
int FindBlack(const std::uint8_t* a, const std::uint8_t* b, int from, int end) {
  for (; from + 8 <= end; from += 8) {
    std::uint64_t word_a;
    std::uint64_t word_b;
    std::memcpy(&word_a, a + from, 8);
    std::memcpy(&word_b, b + from, 8);
    if (word_a | word_b) break;
  }
  while (from < end && (a[from] | b[from]) == 0)
    ++from;
  return from;
}

// One row under a template whose adaptive pixels are at their nominal places. Gives the number
// of pixels that were not taken in runs.
template <int kTemplate, class Coder>
std::uint64_t CodeRow(Coder& shared_coder, vgl_mq_context* contexts, const std::uint8_t* top,
                      const std::uint8_t* above, typename Coder::Row row, int width) {
  constexpr Template kShape = kTemplates[kTemplate];
  constexpr std::uint32_t kAbovePixel = 1u << kShape.AboveBit();
  constexpr std::uint32_t kTopPixel = kShape.top > 0 ? 1u << kShape.TopBit() : 0;

  Coder coder = shared_coder;  // a copy stays in registers
  const int stride = (width + 7) / 8;
  const int whole_bytes = width / 8;
  std::uint64_t coded = 0;
  int blank_end = 0;  // the rows above are known to be white up to this byte

  // The pixel furthest right in each row above is missing until it is needed.
  std::uint32_t context = (above[0] >> (8 - kShape.above_ahead)) * kAbovePixel * 2 |
                          (top[0] >> (8 - kShape.top_ahead)) * kTopPixel * 2;
  for (int i = 0; i < stride; ++i) {
    if (context == 0 && (above[i] | top[i]) == 0 && i < whole_bytes) {
      if (blank_end <= i) blank_end = FindBlack(above, top, i, stride);
      const int run_end = blank_end == stride ? whole_bytes : blank_end - 1;
      if (run_end > i) {
        i += static_cast<int>(
            coder.TakeWhite(contexts[0], static_cast<std::uint32_t>(run_end - i), row + i));
        if (i == stride) break;
      }
    }
    const bool last = i + 1 == stride;
    const int pixels = last ? width - i * 8 : 8;
    std::uint32_t above_pixels = above[i] << 8 | (last ? 0 : above[i + 1]);
    std::uint32_t top_pixels = top[i] << 8 | (last ? 0 : top[i + 1]);
    above_pixels <<= kShape.above_ahead + kShape.AboveBit();
    top_pixels <<= kShape.top_ahead + kShape.TopBit();
    int given = row[i];
    int value = 0;
    for (int pixel = 0; pixel < pixels; ++pixel) {
      context |= (above_pixels >> 15 & kAbovePixel) | (top_pixels >> 15 & kTopPixel);
      const int black = coder.Code(contexts[context], given >> 7 & 1);
      context = (context & kShape.KeepMask()) << 1 | static_cast<std::uint32_t>(black);
      value = value << 1 | black;
      above_pixels <<= 1;
      top_pixels <<= 1;
      given <<= 1;
    }
    coded += static_cast<std::uint64_t>(pixels);
    if constexpr (Coder::kWrites) row[i] = static_cast<std::uint8_t>(value << (8 - pixels));
  }
  shared_coder = coder;
  return coded;
}

// Adaptive pixels that are not where the template has them.
struct MovedPixels {
  int count = 0;
  std::uint32_t mask = 0;  // their context bits
  std::array<std::uint32_t, 4> bits{};
  std::array<Jbig2Offset, 4> offsets{};
};

MovedPixels FindMovedPixels(const Jbig2GenericParameters& parameters) {
  const Template& shape = kTemplates[parameters.GBTEMPLATE];
  MovedPixels moved;
  for (int i = 0; i < shape.at_count; ++i) {
    const Jbig2Offset at = parameters.GBAT[i];
    // Places that are never decoded before the pixel itself stand for the nominal one.
    if (at == shape.nominal_at[i] || at == Jbig2Offset{} || at.y > 0) continue;
    moved.bits[moved.count] = shape.AtBit(i);
    moved.offsets[moved.count++] = at;
    moved.mask |= shape.AtBit(i);
  }
  return moved;
}

// One row with any adaptive pixels and with pixels to skip, one by one.
template <class Coder>
std::uint64_t CodeRowSlowly(Coder& coder, vgl_mq_context* contexts,
                            const Jbig2GenericParameters& parameters, const MovedPixels& moved,
                            typename Coder::Bitmap& region, int y) {
  const Template& shape = kTemplates[parameters.GBTEMPLATE];
  const std::uint32_t above_pixel = 1u << shape.AboveBit();
  const std::uint32_t top_pixel = shape.top > 0 ? 1u << shape.TopBit() : 0;
  std::uint32_t context = 0;
  const auto look_ahead = [&](int x) {
    if (bmp_pixel(region, x + shape.above_ahead, y - 1)) context |= above_pixel;
    if (bmp_pixel(region, x + shape.top_ahead, y - 2)) context |= top_pixel;
  };
  const auto move_right = [&](int black) {
    context = (context & shape.KeepMask()) << 1 | static_cast<std::uint32_t>(black);
  };
  for (int x = -std::max(shape.above_ahead, shape.top_ahead); x < 0; ++x) {
    look_ahead(x);
    move_right(0);
  }
  for (int x = 0; x < region.width; ++x) {
    look_ahead(x);
    int black = 0;
    if (!parameters.SKIP || !bmp_pixel(*parameters.SKIP, x, y)) {
      std::uint32_t full = context & ~moved.mask;
      for (int i = 0; i < moved.count; ++i) {
        const Jbig2Offset at = moved.offsets[i];
        if (bmp_pixel(region, x + at.x, y + at.y)) full |= moved.bits[i];
      }
      black = coder.Code(contexts[full], bmp_pixel(region, x, y));
      if constexpr (Coder::kWrites) {
        region.Row(y)[x >> 3] |= static_cast<std::uint8_t>(black << (7 - (x & 7)));
      }
    }
    move_right(black);
  }
  return static_cast<std::uint64_t>(region.width);
}

template <class Coder>
img_status CodeRegion(Coder& coder, std::vector<vgl_mq_context>& contexts,
                      const Jbig2GenericParameters& parameters, typename Coder::Bitmap& region) {
  if (region.bits.empty()) return IMG_OK;
  constexpr auto kCodeRow =
      std::array{CodeRow<0, Coder>, CodeRow<1, Coder>, CodeRow<2, Coder>, CodeRow<3, Coder>};
  const auto code_row = kCodeRow[parameters.GBTEMPLATE];
  const MovedPixels moved = FindMovedPixels(parameters);
  const bool slowly = moved.count > 0 || parameters.SKIP;

  const std::vector<std::uint8_t> blank(region.Stride());
  const std::uint8_t* top = blank.data();
  const std::uint8_t* above = blank.data();
  bool typical = false;
  for (int y = 0; y < region.height; ++y) {
    const auto row = region.Row(y);
    std::uint64_t coded = 8 + region.Stride() / 16;  // what a row takes in any case
    if (parameters.TPGDON &&
        coder.IsTypical(contexts[kTemplates[parameters.GBTEMPLATE].typical_context], typical, row,
                        above, region.Stride())) {
      if constexpr (Coder::kWrites) std::memcpy(row, above, region.Stride());
    } else if (slowly) {
      coded += CodeRowSlowly(coder, contexts.data(), parameters, moved, region, y);
    } else {
      coded += code_row(coder, contexts.data(), top, above, row, region.width);
    }
    const img_status status = coder.EndRow(coded);
    if (status != IMG_OK) return status;
    top = above;
    above = row;
  }
  return IMG_OK;
}

}  // namespace

int jb2_generic_at_count(int GBTEMPLATE) {
  return kTemplates[GBTEMPLATE].at_count;
}

std::array<Jbig2Offset, 4> jb2_generic_nominal_at(int GBTEMPLATE) {
  return kTemplates[GBTEMPLATE].nominal_at;
}

std::vector<vgl_mq_context> jb2_generic_contexts(int GBTEMPLATE) {
  return std::vector<vgl_mq_context>(std::size_t{1} << kTemplates[GBTEMPLATE].Bits());
}

img_status jb2_generic_decode(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                              const Jbig2GenericParameters& parameters, Jbig2Work& work,
                              vgl_bitmap& region) {
  PixelDecoder coder{mq, &work};
  const img_status status = CodeRegion(coder, contexts, parameters, region);
  mq = coder.mq;
  return status;
}

bool jb2_generic_encode(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts,
                        const Jbig2GenericParameters& parameters, const vgl_bitmap& region) {
  for (int i = 0; i < jb2_generic_at_count(parameters.GBTEMPLATE); ++i) {
    const Jbig2Offset at = parameters.GBAT[i];
    if (at.y > 0 || (at.y == 0 && at.x >= 0)) return false;
  }
  PixelEncoder coder{mq};
  CodeRegion(coder, contexts, parameters, region);
  mq = coder.mq;
  return true;
}
