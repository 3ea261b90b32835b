// A square BMP file with pixels that no filter makes smaller; another one for each seed.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

inline std::vector<std::uint8_t> MakeNoisyBitmap(std::uint8_t side, unsigned seed) {
  constexpr std::uint8_t header = 54;
  std::vector<std::uint8_t> file(header + side * ((side * 3 + 3) / 4 * 4));
  for (std::uint8_t& byte : std::span(file).subspan(header))
    byte = static_cast<std::uint8_t>((seed = seed * 1103515245 + 12345) >> 16);
  const std::pair<int, std::uint8_t> fields[] = {{0, 'B'},   {1, 'M'},   {10, header}, {14, 40},
                                                 {18, side}, {22, side}, {26, 1},      {28, 24}};
  for (const auto& [at, byte] : fields)
    file[at] = byte;
  return file;
}
