/*
 * Fits the fax coder to JBIG2 bitmaps: decoding fills a region and reports the bytes it took, so
 * that callers find what follows, and encoding appends to the caller's bytes.
 */
#include "imaging/jbig2/mmr.h"

#include "imaging/fax/fax.h"

img_status jb2_mmr_decode(std::span<const std::uint8_t> data, Jbig2Work& work, vgl_bitmap& region,
                          std::size_t& used) {
  used = 0;
  if (region.width == 0 || region.height == 0) return IMG_OK;
  if (!work.Spend(std::uint64_t(region.width) * std::uint64_t(region.height) / 8)) {
    return IMG_OUT_OF_MEMORY;
  }
  FaxParameters parameters;
  // A negative K selects pure two-dimensional coding (Group 4).
  parameters.K = -1;
  parameters.Columns = region.width;
  parameters.Rows = region.height;
  parameters.BlackIs1 = true;
  std::optional<FaxRows> rows = qvCCITTFaxDecode(data, parameters, work.GetLimits());
  if (!rows) return IMG_OUT_OF_MEMORY;
  used = rows->used;
  // Taken over even when rows are missing; the status then tells that the data ended early.
  region.bits = std::move(rows->bits);
  return rows->rows == region.height ? IMG_OK : IMG_END_OF_STREAM;
}

void jb2_mmr_encode(const vgl_bitmap& region, std::vector<std::uint8_t>& output) {
  FaxEncoder encoder(
      region.width,
      [&output](std::span<const std::uint8_t> bytes) {
        output.insert(output.end(), bytes.begin(), bytes.end());
        return true;
      },
      true);
  for (int y = 0; y < region.height; ++y)
    encoder.AddRow({region.Row(y), region.Stride()});
  encoder.Finish();
}
