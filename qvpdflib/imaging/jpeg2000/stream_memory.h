// What a JPEG 2000 code stream makes the library hold beside the samples. It keeps a record of some
// kilobytes for each small piece that the headers speak of, whether there are data for it or not:
// a few bytes could ask for gigabytes.
#pragma once

#include <cstdint>
#include <span>

// An estimate in bytes, from the headers of the whole picture and of its tiles.
double img_jp2_stream_memory(std::span<const std::uint8_t> stream);
