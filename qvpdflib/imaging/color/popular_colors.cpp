/*
 * Sorts pixels into coarse colour keys while they are added, and chooses the palette only at the
 * end. Add stores one key for each pixel and updates that key's tally; Reduce ranks the keys,
 * picks at most 256 of them and translates the stored keys into indices. Reduce changes no member,
 * so more pixels may be added after it.
 */
#include "imaging/color/popular_colors.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "imaging/color/channels.h"

namespace {

constexpr std::size_t most_palette_colors = 256;
// One above the largest key of 15 bits, so white can't be mixed up with 0x7FFF, which is 0xF8F8F8.
constexpr std::uint16_t white_key = 1 << 15;

// Five bits a channel: 0x123456 gives 2, 6 and 10, together 0x8CA, which ColorOfKey turns into
// 0x103050. White needs 252 or more in each channel.
constexpr std::uint16_t KeyOfColor(std::uint32_t color) {
  constexpr std::uint32_t nearly_white = 0xFCFCFC;
  if ((color & nearly_white) == nearly_white) return white_key;
  return (color >> 9 & 0x7C00) | (color >> 6 & 0x3E0) | (color >> 3 & 0x1F);
}

constexpr std::uint32_t ColorOfKey(std::uint32_t key) {
  return key == white_key ? 0xFFFFFF : (key & 0x7C00) << 9 | (key & 0x3E0) << 6 | (key & 0x1F) << 3;
}

// Of equally near ones the first wins, which is the more frequent, as palettes are in ranked
// order. The palette mustn't be empty.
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
    // The size is taken after the insertion, so `last` is where the latest run of this colour
    // ended.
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
    // The counts are swapped but `last` is not: higher counts come first, and among equal ones the
    // lower `last`.
    return std::pair(tallies_[b].count, tallies_[a].last) <
           std::pair(tallies_[a].count, tallies_[b].last);
  });
  return keys;
}

// One by one, the colour that is missed most by those that are taken already. The root lets a small
// mark of its own colour count beside the shades of a large area.
std::vector<std::uint32_t> qvPopularColors::ChooseDistinctColors(
    std::span<const std::uint16_t> ranked) const {
  struct Candidate {
    std::uint32_t color;
    double weight;
    int distance = std::numeric_limits<int>::max();  // to the nearest that is taken
  };
  std::vector<Candidate> candidates;
  for (const std::uint16_t key : ranked)
    candidates.push_back({ColorOfKey(key), std::sqrt(static_cast<double>(tallies_[key].count))});
  // Reached only with more than 256 ranked colours. All distances start equal, so the most
  // frequent colour is taken first; a taken one is at distance 0 from itself and weighs nothing
  // afterwards.
  for (std::size_t count = 0; count < most_palette_colors; ++count) {
    const std::uint32_t taken = std::ranges::max_element(candidates, {}, [](const Candidate& one) {
                                  return one.weight * one.distance;
                                })->color;
    for (Candidate& one : candidates)
      one.distance = std::min(one.distance, qvColorDistance(one.color, taken));
  }
  std::vector<std::uint32_t> palette;
  for (const Candidate& one : candidates) {
    if (one.distance == 0) palette.push_back(one.color);
  }
  return palette;
}

std::vector<std::uint32_t> qvPopularColors::ChoosePalette(
    std::span<const std::uint16_t> ranked) const {
  constexpr int clearly_another = 40 * 40;
  std::vector<std::uint32_t> palette;
  for (const std::uint16_t key : ranked) {
    const std::uint32_t color = ColorOfKey(key);
    // The first 256 colours fill the palette. Later ones are only tested against it, and a single
    // one too far from its nearest entry discards it.
    if (palette.size() < most_palette_colors)
      palette.push_back(color);
    else if (qvColorDistance(color, palette[NearestIndex(palette, color)]) > clearly_another)
      return ChooseDistinctColors(ranked);
  }
  return palette;
}

qvPopularColors::Reduced qvPopularColors::Reduce() const {
  const std::vector<std::uint16_t> ranked = RankColors();
  Reduced result{ChoosePalette(ranked), {}};
  // The nearest entry is sought once for each colour, not for each pixel. Places of colours that
  // didn't occur stay 0 and are not read.
  std::vector<std::uint8_t> index_of(tallies_.size());
  for (const std::uint16_t key : ranked)
    index_of[key] = NearestIndex(result.palette, ColorOfKey(key));
  result.indices.resize(pixels_.size());
  std::ranges::transform(pixels_, result.indices.begin(), [&](auto key) { return index_of[key]; });
  return result;
}
