// Writes bitmaps of up to 256 colours as GIF files.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imaging/image.h"

// A device-independent bitmap as a GIF87a file: 1 to 8 bits a pixel, rows bottom-up and padded
// to 4 bytes, colours as 0x00RRGGBB. IMG_INVALID_ARGUMENT when a size is wrong or rows are
// missing. Pixels beyond the palette come out black.
img_status BmpToGif(int width, int height, int bits, std::span<const std::uint8_t> rows,
                    std::span<const std::uint32_t> palette, std::vector<std::uint8_t>& file);
