// Covers parts of a JPEG picture without coding the others anew: only the blocks of 8 by 8 samples
// that lose something change, so the picture stays what it was elsewhere, and as small.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "platform/base.h"

// Calls the function for each stretch of covered pixels in a row: with the first one, and the one
// behind the last.
using JpegCover =
    std::function<void(int row, const std::function<void(std::size_t, std::size_t)>&)>;

// All components of a covered pixel get the value, as img_jpeg_decode gives them. Nothing but the
// picture itself is kept, so no thumbnail. Nothing for damaged data.
std::optional<std::vector<std::uint8_t>> img_jpeg_overwrite(std::span<const std::uint8_t> data,
                                                            const JpegCover& cover,
                                                            std::uint8_t value,
                                                            const Limits& limits);
