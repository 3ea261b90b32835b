/*
 * Codes a bitmap pixel by pixel, with contexts made of its own earlier pixels and of the
 * reference's pixels around the same place. Decoder and encoder both go through WalkRow, which
 * builds the context and hands it to a callback, so the two can't number contexts differently.
 * With TPGRON, a flag in front of each row says whether pixels amid nine reference pixels of one
 * colour are left out. Rows have to be done from the top, since each one reads the row above it.
 */
#include "imaging/jbig2/refine.h"

namespace {

// Three neighbouring pixels of one row. Next gives those around `x`, then moves right.
class Window {
 public:
  // Starts with the pixels at x - 1 and x, so that the first Next adds x + 1 and completes the
  // three around x.
  Window(const vgl_bitmap& bitmap, std::int64_t x, std::int64_t y)
      : row_(y >= 0 && y < bitmap.height ? bitmap.Row(static_cast<int>(y)) : nullptr),
        width_(bitmap.width),
        next_(x + 1),
        pixels_(Pixel(x - 1) << 1 | Pixel(x)) {}

  int Next() {
    pixels_ = (pixels_ << 1 | Pixel(next_++)) & 7;
    return pixels_;
  }

 private:
  int Pixel(std::int64_t x) const {
    // All that lies outside the bitmap is white, so a window may start or end beyond it, as on the
    // first row and with a shifted reference.
    if (!row_ || x < 0 || x >= width_) return 0;
    return row_[x >> 3] >> (7 - (x & 7)) & 1;
  }

  // The order of these fields matters: Pixel reads the row and the width while pixels_ is being
  // initialised.
  const std::uint8_t* row_;
  std::int64_t width_;
  std::int64_t next_;
  int pixels_;
};

// Contexts are numbered as the pixels are read: the region's first, then the reference's, rows
// from the top, left to right. Template 1 leaves out three corners of the reference.
constexpr int kBits[2] = {13, 10};
// Only the reference pixel in the middle is set.
constexpr int kTypicalContext[2] = {0x0010, 0x0008};

// At their nominal places the adaptive pixels are the upper left corners that the windows already
// deliver, so the slower lookup is needed only when one has moved.
bool HasMovedPixels(const Jbig2RefineParameters& parameters) {
  constexpr Jbig2Offset kNominal{-1, -1};
  return parameters.GRTEMPLATE == 0 &&
         (parameters.GRAT[0] != kNominal || parameters.GRAT[1] != kNominal);
}

int MoveAdaptivePixels(int context, const Jbig2RefineParameters& parameters,
                       const vgl_bitmap& region, int x, int y) {
  // The places of the two upper left corners in a template 0 context: the top bit of `a << 10` and
  // the top bit of `r0 << 6`.
  constexpr int kRegionPixel = 1 << 12;
  constexpr int kReferencePixel = 1 << 8;
  const auto& [own, other] = parameters.GRAT;
  context &= ~(kRegionPixel | kReferencePixel);
  // This offset must point to a pixel that is coded earlier. The encoder sees the finished region,
  // but the decoder still has white there, and their contexts would part.
  if (bmp_pixel(region, x + own.x, y + own.y)) context |= kRegionPixel;
  if (bmp_pixel(*parameters.GRREFERENCE, x - parameters.GRREFERENCEDX + other.x,
                y - parameters.GRREFERENCEDY + other.y)) {
    context |= kReferencePixel;
  }
  return context;
}

// Goes along a row. Pixels whose nine reference pixels are of one colour go to
// `predict(x, colour)`, which says whether that settles them; for all others
// `code(x, context)` gives the pixel.
template <class Code, class Predict>
void WalkRow(const Jbig2RefineParameters& parameters, const vgl_bitmap& region, int y, Code&& code,
             Predict&& predict) {
  const vgl_bitmap& reference = *parameters.GRREFERENCE;
  // Region pixel x lies over reference pixel x - GRREFERENCEDX: with an offset of 3, region column
  // 3 is over reference column 0.
  const std::int64_t reference_x = -parameters.GRREFERENCEDX;
  const std::int64_t reference_y = y - parameters.GRREFERENCEDY;
  Window own(region, 0, y - 1);
  Window above(reference, reference_x, reference_y - 1);
  Window middle(reference, reference_x, reference_y);
  Window below(reference, reference_x, reference_y + 1);
  const bool moved = HasMovedPixels(parameters);
  // The window on the region covers only the row above, so the pixel just before this one is
  // carried along here.
  int left = 0;
  for (int x = 0; x < region.width; ++x) {
    // All four windows step before anything is decided, so they stay in line even when a pixel is
    // predicted.
    const int a = own.Next();
    const int r0 = above.Next();
    const int r1 = middle.Next();
    const int r2 = below.Next();
    // Three equal rows of 0 or 7 are nine pixels of one colour. If predict declines, the pixel is
    // coded like the others.
    if (r0 == r1 && r1 == r2 && (r0 == 0 || r0 == 7) && predict(x, r0 & 1)) {
      left = r0 & 1;
      continue;
    }
    int context;
    if (parameters.GRTEMPLATE == 0) {
      // 3 + 1 + 3 + 3 + 3 = 13 bits. With only the middle reference pixel set, r1 is 2 and the
      // context 2 << 3 = 0x0010, the one used for the row flags.
      context = a << 10 | left << 9 | r0 << 6 | r1 << 3 | r2;
      if (moved) context = MoveAdaptivePixels(context, parameters, region, x, y);
    } else {
      // Ten bits: the upper row of the reference gives its middle pixel only, the lower one its
      // middle and right. The middle pixel alone gives 2 << 2 = 0x0008.
      context = a << 7 | left << 6 | (r0 >> 1 & 1) << 5 | r1 << 2 | (r2 & 3);
    }
    left = code(x, context);
  }
}

}  // namespace

std::vector<vgl_mq_context> jb2_refine_contexts(int GRTEMPLATE) {
  // One context for each value of the bits: 8192 for template 0, 1024 for template 1.
  return std::vector<vgl_mq_context>(std::size_t{1} << kBits[GRTEMPLATE]);
}

img_status jb2_refine_decode(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                             const Jbig2RefineParameters& parameters, Jbig2Work& work,
                             vgl_bitmap& region) {
  bool typical = false;
  for (int y = 0; y < region.height; ++y) {
    if (parameters.TPGRON) {
      // The coded bit says that the state changes from the row before, not what it is.
      typical ^= mq.img_mq_decode(contexts[kTypicalContext[parameters.GRTEMPLATE]]) != 0;
    }
    std::uint8_t* const row = region.Row(y);
    const auto set = [row](int x, int black) {
      // Bits are only ever set, which is why the region must come in white.
      row[x >> 3] |= static_cast<std::uint8_t>(black << (7 - (x & 7)));
      return black;
    };
    WalkRow(
        parameters, region, y,
        [&](int x, int context) { return set(x, mq.img_mq_decode(contexts[context])); },
        [&](int x, int colour) {
          if (typical) set(x, colour);
          return typical;
        });
    if (mq.Exhausted()) return IMG_END_OF_STREAM;
    // The fixed 8 makes even rows without width cost something, so a great height can't be had for
    // nothing.
    if (!work.Spend(static_cast<std::uint64_t>(region.width) * 2 + 8)) return IMG_OUT_OF_MEMORY;
  }
  return IMG_OK;
}

void jb2_refine_encode(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts,
                       const Jbig2RefineParameters& parameters, const vgl_bitmap& region) {
  bool last_typical = false;
  for (int y = 0; y < region.height; ++y) {
    const auto pixel = [&](int x) { return bmp_pixel(region, x, y); };
    bool typical = parameters.TPGRON;
    if (typical) {
      // A trial pass that codes nothing: it looks for a pixel that differs from its prediction.
      // Predict accepts them all, and the contexts are ignored.
      WalkRow(
          parameters, region, y, [&](int x, int) { return pixel(x); },
          [&](int x, int colour) {
            typical = typical && pixel(x) == colour;
            return true;
          });
      // The flag goes out before the row's pixels, as the decoder reads it. Rows that are typical,
      // typical and not typical give 1, 0, 1.
      mq.img_mq_encode(contexts[kTypicalContext[parameters.GRTEMPLATE]], typical != last_typical);
      last_typical = typical;
    }
    // The pass that codes. In a typical row it skips just the pixels that the decoder fills in by
    // itself.
    WalkRow(
        parameters, region, y,
        [&](int x, int context) {
          mq.img_mq_encode(contexts[context], pixel(x));
          return pixel(x);
        },
        [&](int, int) { return typical; });
  }
}
