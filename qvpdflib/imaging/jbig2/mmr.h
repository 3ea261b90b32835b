// MMR-coded bitmaps in JBIG2 data (ITU-T T.88 6.2.6): Group 4 fax data, through the fax coder.
#pragma once

#include <span>
#include <vector>

#include "imaging/bitmap.h"
#include "imaging/jbig2/work.h"

// Into a white bitmap of the region's size. `used` says how many bytes the bitmap took, with
// the end-of-block code if there is one.
img_status jb2_mmr_decode(std::span<const std::uint8_t> data, Jbig2Work& work, vgl_bitmap& region,
                          std::size_t& used);

// Appends whole bytes.
void jb2_mmr_encode(const vgl_bitmap& region, std::vector<std::uint8_t>& output);
