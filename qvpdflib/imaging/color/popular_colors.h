// Reduces a picture to the 256 colours that it has most often; each other one becomes the nearest
// of those. Where that would lose a colour altogether, frequent ones that are much alike make room.
// Colours are 0x..RRGGBB and count in steps of 8, but white stays white.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

class qvPopularColors {
 public:
  struct Reduced {
    std::vector<std::uint32_t> palette;  // the most frequent colour first; at most 256
    std::vector<std::uint8_t> indices;   // one for each pixel, in their order
  };

  explicit qvPopularColors(std::size_t expected_pixels);
  void Add(std::span<const std::uint32_t> pixels);
  Reduced Reduce() const;

 private:
  struct Tally {
    std::size_t count = 0;
    std::size_t last = 0;  // of colours with one count, the one that reached it first comes first
  };
  std::vector<std::uint16_t> RankColors() const;
  std::vector<std::uint32_t> ChoosePalette(std::span<const std::uint16_t> ranked) const;
  std::vector<std::uint32_t> ChooseDistinctColors(std::span<const std::uint16_t> ranked) const;

  std::vector<Tally> tallies_;
  std::vector<std::uint16_t> pixels_;  // places in the tallies
};
