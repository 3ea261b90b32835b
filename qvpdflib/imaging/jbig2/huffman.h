// The Huffman side of JBIG2's numbers (ITU-T T.88 Annex B): prefix codes, the tables that turn
// a code and the bits behind it into a number, the fifteen standard ones and those that data
// bring along.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "imaging/jbig2/bits.h"

// Nothing is the "out of band" value, which ends a row of numbers.
using Jbig2Number = std::optional<std::int64_t>;

// The code of each entry from the code lengths (0 = none, at most 32).
std::vector<std::uint32_t> img_assign_prefix_codes(std::span<const std::uint8_t> lengths);

// A set of prefix codes, ready to be read.
class Jbig2PrefixCodes {
 public:
  static constexpr int kLongest = 32;
  Jbig2PrefixCodes() = default;
  explicit Jbig2PrefixCodes(std::span<const std::uint8_t> lengths);

  // The entry whose code comes next; -1, and a failure of `bits`, when there is none.
  int Read(Jbig2Bits& bits) const;

 private:
  struct Length {
    std::uint64_t first_code = 0;
    std::uint32_t count = 0;
    std::uint32_t offset = 0;  // of its first entry in entries_
  };
  std::array<Length, kLongest + 1> lengths_;
  int longest_ = 0;
  std::vector<std::uint32_t> entries_;  // by length, then by number
};

struct vgl_huff_line {
  std::uint8_t PREFLEN = 0;
  std::uint8_t RANGELEN = 0;  // bits that follow the code
  std::int32_t RANGELOW = 0;  // to which they are added
};

class vgl_huff_table {
 public:
  // A line takes two bits at least, and so many bytes with its code.
  static constexpr std::uint64_t kBytesPerLine = 16;
  static constexpr std::uint64_t kBytesPerByte = 4 * kBytesPerLine;
  std::uint64_t HeldBytes() const { return lines_.size() * kBytesPerLine; }

  // The lines end with the one for everything below (its bits are subtracted), the one for
  // everything above and, with HTOOB, the one for "out of band".
  vgl_huff_table(std::vector<vgl_huff_line> lines, bool HTOOB);

  Jbig2Number img_huff_decode(Jbig2Bits& bits) const;
  // False when the table has no code for the number.
  bool img_huff_encode(BitWriter& bits, Jbig2Number number) const;

 private:
  std::vector<vgl_huff_line> lines_;
  std::size_t below_;
  std::size_t out_of_band_;  // one behind the lines when there is none
  Jbig2PrefixCodes codes_;
  std::vector<std::uint32_t> line_codes_;
};

// Table B.1 to B.15.
const vgl_huff_table& img_huff_standard(int number);

// A table as a segment of its own holds it; nothing when it is damaged.
std::optional<vgl_huff_table> img_huff_read_table(std::span<const std::uint8_t> data);

// The codes that a Huffman-coded text region gives to its symbols; `bits` has failed when they
// are damaged.
Jbig2PrefixCodes jb2_symcode_read_table(Jbig2Bits& bits, std::size_t symbols);
