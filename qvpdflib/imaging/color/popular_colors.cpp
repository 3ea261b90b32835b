#include "imaging/color/popular_colors.h"

#include <algorithm>

#include "imaging/color/channels.h"

namespace {

constexpr std::uint16_t white_key = 1 << 15;

constexpr std::uint16_t KeyOfColor(std::uint32_t color) {
  constexpr std::uint32_t nearly_white = 0xFCFCFC;
  if ((color & nearly_white) == nearly_white) return white_key;
  return (color >> 9 & 0x7C00) | (color >> 6 & 0x3E0) | (color >> 3 & 0x1F);
}

constexpr std::uint32_t ColorOfKey(std::uint32_t key) {
  return key == white_key ? 0xFFFFFF : (key & 0x7C00) << 9 | (key & 0x3E0) << 6 | (key & 0x1F) << 3;
}

std::uint8_t NearestIndex(std::span<const std::uint32_t> palette, std::uint32_t color) {
  const auto distance = [color](std::uint32_t other) { return qvColorDistance(color, other); };
  return static_cast<std::uint8_t>(std::ranges::min_element(palette, {}, distance) -
                                   palette.begin());
}

}  // namespace

qvPopularColors::qvPopularColors(std::size_t expected_pixels) : tallies_(white_key + 1) {
  pixels_.reserve(expected_pixels);
}

void qvPopularColors::Add(std::span<const std::uint32_t> pixels) {
  for (auto run = pixels.begin(); run != pixels.end();) {
    const auto end = std::find_if(run, pixels.end(), [&](auto color) { return color != *run; });
    const std::uint16_t key = KeyOfColor(*run);
    const auto length = static_cast<std::size_t>(end - run);
    pixels_.insert(pixels_.end(), length, key);
    tallies_[key] = {tallies_[key].count + length, pixels_.size()};
    run = end;
  }
}

std::vector<std::uint16_t> qvPopularColors::RankColors() const {
  std::vector<std::uint16_t> keys;
  for (std::size_t key = 0; key < tallies_.size(); ++key) {
    if (tallies_[key].count) keys.push_back(static_cast<std::uint16_t>(key));
  }
  std::ranges::sort(keys, [&](std::uint16_t a, std::uint16_t b) {
    return std::pair(tallies_[b].count, tallies_[a].last) <
           std::pair(tallies_[a].count, tallies_[b].last);
  });
  return keys;
}

qvPopularColors::Reduced qvPopularColors::Reduce() const {
  Reduced result;
  std::vector<std::uint8_t> index_of(tallies_.size());
  for (const std::uint16_t key : RankColors()) {
    if (result.palette.size() < 256) result.palette.push_back(ColorOfKey(key));
    index_of[key] = NearestIndex(result.palette, ColorOfKey(key));
  }
  result.indices.resize(pixels_.size());
  std::ranges::transform(pixels_, result.indices.begin(), [&](auto key) { return index_of[key]; });
  return result;
}
