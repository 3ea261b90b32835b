/*
 * Turns a black and white picture into JBIG2 segments: page information, and one lossless generic
 * region unless the page is blank. The writer class collects rows of several pixel formats into a
 * bitmap where 1 is black, then hands it to the same encoder. The output is bare segments, without
 * a file header or an end of page, which is the form that PDF streams embed.
 */
#include <algorithm>

#include "imaging/jbig2.h"
#include "imaging/jbig2_generic.h"
#include "imaging/jbig2_mmr.h"
#include "imaging/jbig2_segment.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

void WritePageInformation(std::uint32_t number, const vgl_bitmap& page, Bytes& output) {
  constexpr std::uint32_t kPixelsPerMetre = 10'000;
  BitWriter bits;
  bits.Put(static_cast<std::uint32_t>(page.width), 32);
  bits.Put(static_cast<std::uint32_t>(page.height), 32);
  bits.Put(kPixelsPerMetre, 32);
  bits.Put(kPixelsPerMetre, 32);
  bits.Put(0, 8);   // white, regions are combined with OR
  bits.Put(0, 16);  // no stripes
  img_jbig2_write_segment({.number = number, .type = Jbig2SegmentType::PageInformation, .page = 1},
                          bits.Bytes(), output);
}

// The nearest pixels make the smallest template good enough for small pictures, whose contexts
// have little to learn from.
int ChooseTemplate(const vgl_bitmap& region) {
  constexpr int kSmall = 500;
  // One short side is enough: 3000 by 400 gets template 1, 501 by 501 gets template 0.
  return region.width <= kSmall || region.height <= kSmall ? 1 : 0;
}

void WriteGenericRegion(std::uint32_t number, const vgl_bitmap& region, img_operator combine,
                        Jbig2Coding coding, Bytes& output) {
  // Whole bytes are coded; the page clips the white columns that this adds.
  vgl_bitmap whole = region;
  // The added columns are white only if the unused bits at the end of each row are 0, as
  // img_jbig2_enc_add_row leaves them.
  whole.width = static_cast<int>(region.Stride() * 8);

  BitWriter header;
  img_jbig2_write_region_information({.width = static_cast<std::uint32_t>(whole.width),
                                      .height = static_cast<std::uint32_t>(whole.height),
                                      .combine = combine},
                                     header);
  const bool MMR = coding == Jbig2Coding::MMR;
  Jbig2GenericParameters parameters;
  // Judged by the real region, as the widened copy could pass the limit for small pictures by its
  // padding alone.
  parameters.GBTEMPLATE = MMR ? 0 : ChooseTemplate(region);
  parameters.GBAT = jb2_generic_nominal_at(parameters.GBTEMPLATE);
  // Bit 0 says MMR and the template stands above it: template 1 gives 2, MMR gives 1.
  header.Put(static_cast<std::uint32_t>(parameters.GBTEMPLATE << 1 | (MMR ? 1 : 0)), 8);
  for (int i = 0; !MMR && i < jb2_generic_at_count(parameters.GBTEMPLATE); ++i) {
    header.Put(static_cast<std::uint8_t>(parameters.GBAT[i].x), 8);
    header.Put(static_cast<std::uint8_t>(parameters.GBAT[i].y), 8);
  }

  // The coded pixels follow the header in the same buffer; both coders append to it.
  Bytes data = std::move(header.Bytes());
  if (MMR) {
    jb2_mmr_encode(whole, data);
  } else {
    vgl_mq_encoder mq(data);
    std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.GBTEMPLATE);
    jb2_generic_encode(mq, contexts, parameters, whole);
    // Must come before the segment is written, or the end of the coded data would be missing.
    mq.img_mq_flush();
  }
  img_jbig2_write_segment(
      {.number = number, .type = Jbig2SegmentType::ImmediateLosslessGenericRegion, .page = 1}, data,
      output);
}

}  // namespace

std::vector<std::uint8_t> img_jbig2_encode(const vgl_bitmap& page, Jbig2Coding coding) {
  Bytes output;
  WritePageInformation(0, page, output);
  // The page starts out white for the decoder, so a blank one needs no region. A page without any
  // pixels counts as blank too.
  const bool white = std::all_of(page.bits.begin(), page.bits.end(), [](int b) { return b == 0; });
  if (!white) WriteGenericRegion(1, page, img_operator::OR, coding, output);
  return output;
}

vgl_jbig2_writer::vgl_jbig2_writer(const Options& options)
    : options_(options),
      page_(bmp_alloc(std::max(options.width, 0), std::max(options.height, 0))) {}

// Rows beyond the height are ignored, and those that never come stay white. Bottom-up, the first
// of 100 rows goes to row 99.
void vgl_jbig2_writer::img_jbig2_enc_add_row(std::span<const std::uint8_t> row) {
  if (next_row_ >= page_.height) return;
  std::uint8_t* const target =
      page_.Row(options_.top_down ? next_row_ : page_.height - 1 - next_row_);
  ++next_row_;
  const std::uint8_t flip = options_.black_is_1 ? 0x00 : 0xFF;
  if (options_.bits_per_pixel == 1) {
    const std::size_t count = std::min(row.size(), page_.Stride());
    for (std::size_t i = 0; i < count; ++i)
      target[i] = row[i] ^ flip;
    if (const int used = page_.width % 8; used != 0) {
      // Flipping turns unused zero bits into black ones, so they are cleared. For a width of 13, 5
      // bits are used and the mask is 0xF8.
      target[page_.Stride() - 1] &= static_cast<std::uint8_t>(0xFF00 >> used);
    }
    return;
  }
  const std::size_t step = static_cast<std::size_t>(options_.bits_per_pixel) / 8;
  // Depths below 8 bits other than 1 have no whole byte per pixel; such a row is counted but stays
  // white.
  if (step == 0) return;
  const std::size_t count = std::min(static_cast<std::size_t>(page_.width), row.size() / step);
  for (std::size_t x = 0; x < count; ++x) {
    // Only the first byte of each pixel is looked at, and any value but 0 counts as 1.
    const bool black = (row[x * step] != 0) == options_.black_is_1;
    // Bits are only ever set, which relies on the row being white before. Pixel 10 is bit 0x20 of
    // byte 1.
    if (black) target[x >> 3] |= static_cast<std::uint8_t>(0x80 >> (x & 7));
  }
}

std::vector<std::uint8_t> vgl_jbig2_writer::img_jbig2_enc_encode() const {
  return img_jbig2_encode(page_, options_.coding);
}
