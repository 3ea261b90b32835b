/*
 * Makes prefix codes from code lengths and uses them to read and write numbers. A code picks a
 * line of a table, and the bits behind it give the distance from that line's RANGELOW. Each
 * vgl_huff_table holds its codes twice, built from the same lengths: as Jbig2PrefixCodes for
 * reading and as a plain list for writing. Tables are made from the standard list or from data;
 * both ways put the lines for below, above and out of band last, where the constructor expects
 * them. A code that does not exist marks the Jbig2Bits as failed.
 */
#include "imaging/jbig2/huffman.h"

#include <algorithm>

namespace {

// As a PREFLEN it means that the line has no code: it keeps its place but is neither read nor
// written.
constexpr int kNone = 0;
constexpr std::uint8_t kUnlimited = 32;

// The ordinary lines follow each other without gaps, so only the first one's start is said.
struct StandardTable {
  std::int32_t HTLOW;
  std::initializer_list<std::array<std::uint8_t, 2>> lines;  // PREFLEN and RANGELEN
  std::uint8_t below;                                        // PREFLEN of the last lines, 0 = none
  std::uint8_t above;
  std::uint8_t out_of_band;
};

// clang-format off
constexpr StandardTable kStandardTables[15] = {
    {0, {{1, 4}, {2, 8}, {3, 16}}, kNone, 3, kNone},
    {0, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, kNone, 6, 6},
    {-256, {{8, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 8, 7, 6},
    {1, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, kNone, 5, kNone},
    {-255, {{7, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}, 7, 6, kNone},
    {-2048, {{5, 10}, {4, 9}, {4, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {2, 7}, {3, 7}, {3, 8},
             {4, 9}, {4, 10}}, 6, 6, kNone},
    {-1024, {{4, 9}, {3, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {4, 5}, {5, 5}, {5, 6}, {4, 7},
             {3, 8}, {3, 9}, {3, 10}}, 5, 5, kNone},
    {-15, {{8, 3}, {9, 1}, {8, 1}, {9, 0}, {7, 0}, {4, 0}, {2, 1}, {5, 0}, {6, 0}, {3, 4},
           {6, 1}, {4, 4}, {4, 5}, {5, 6}, {5, 7}, {6, 7}, {7, 8}, {6, 10}}, 9, 9, 2},
    {-31, {{8, 4}, {9, 2}, {8, 2}, {9, 1}, {7, 1}, {4, 1}, {3, 1}, {3, 1}, {5, 1}, {6, 1},
           {3, 5}, {6, 2}, {4, 5}, {4, 6}, {5, 7}, {5, 8}, {6, 8}, {7, 9}, {6, 11}}, 9, 9, 2},
    {-21, {{7, 4}, {8, 0}, {7, 0}, {5, 0}, {2, 2}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {2, 6},
           {5, 5}, {6, 5}, {6, 6}, {6, 7}, {6, 8}, {6, 9}, {6, 10}, {7, 11}}, 8, 8, 2},
    {1, {{1, 0}, {2, 1}, {4, 0}, {4, 1}, {5, 1}, {5, 2}, {6, 2}, {7, 2}, {7, 3}, {7, 4}, {7, 5},
         {7, 6}}, kNone, 7, kNone},
    {1, {{1, 0}, {2, 0}, {3, 1}, {5, 0}, {5, 1}, {6, 1}, {7, 0}, {7, 1}, {7, 2}, {7, 3}, {7, 4},
         {8, 5}}, kNone, 8, kNone},
    {1, {{1, 0}, {3, 0}, {4, 0}, {5, 0}, {4, 1}, {3, 3}, {6, 1}, {6, 2}, {6, 3}, {6, 4}, {6, 5},
         {7, 6}}, kNone, 7, kNone},
    {-2, {{3, 0}, {3, 0}, {1, 0}, {3, 0}, {3, 0}}, kNone, kNone, kNone},
    {-24, {{7, 4}, {6, 2}, {5, 1}, {4, 0}, {3, 0}, {1, 0}, {3, 0}, {4, 0}, {5, 1}, {6, 2},
           {7, 4}}, 7, 7, kNone},
};
// clang-format on

vgl_huff_table MakeStandard(const StandardTable& table) {
  std::vector<vgl_huff_line> lines;
  std::int32_t low = table.HTLOW;
  for (const auto& [PREFLEN, RANGELEN] : table.lines) {
    lines.push_back({PREFLEN, RANGELEN, low});
    // Each line starts where the one before ends. The first table has lines from 0, 16 and 272,
    // and the one for everything above starts at 272 + 65536 = 65808.
    low += 1 << RANGELEN;
  }
  // This line and the next are added even without a code, because their places are counted from
  // the end.
  lines.push_back({table.below, kUnlimited, table.HTLOW - 1});
  lines.push_back({table.above, kUnlimited, low});
  const bool HTOOB = table.out_of_band != kNone;
  if (HTOOB) lines.push_back({table.out_of_band, 0, 0});
  return {std::move(lines), HTOOB};
}

std::vector<std::uint8_t> CodeLengths(const std::vector<vgl_huff_line>& lines) {
  std::vector<std::uint8_t> lengths;
  for (const vgl_huff_line& line : lines)
    lengths.push_back(line.PREFLEN);
  return lengths;
}

}  // namespace

std::vector<std::uint32_t> img_assign_prefix_codes(std::span<const std::uint8_t> lengths) {
  // Two more than the longest length: the count of length 32 goes to index 33.
  std::array<std::uint64_t, Jbig2PrefixCodes::kLongest + 2> next{};
  for (const std::uint8_t length : lengths) {
    if (length > 0) ++next[length + 1];
  }
  for (int length = 1; length <= Jbig2PrefixCodes::kLongest; ++length) {
    // The slot holds the count of the length one shorter, and becomes the first code of its own
    // length. Lengths 1, 2, 3, 3 give first codes 0, 2 and 6, and so the codes 0, 10, 110 and 111.
    next[length] = (next[length - 1] + next[length]) * 2;
  }
  std::vector<std::uint32_t> codes;
  for (const std::uint8_t length : lengths) {
    // Entries of one length get consecutive codes in their order. The 0 of an entry without a code
    // is no code; only its length tells.
    codes.push_back(length > 0 ? static_cast<std::uint32_t>(next[length]++) : 0);
  }
  return codes;
}

// Sorts the entries by length, keeping their order within each, so that a code's distance from the
// first of its length leads straight to its entry. Lengths must not exceed kLongest, as they index
// the array.
Jbig2PrefixCodes::Jbig2PrefixCodes(std::span<const std::uint8_t> lengths) {
  for (const std::uint8_t length : lengths) {
    if (length > 0) ++lengths_[length].count;
  }
  for (int length = 1; length <= kLongest; ++length) {
    const Length& shorter = lengths_[length - 1];
    lengths_[length].first_code = (shorter.first_code + shorter.count) * 2;
    lengths_[length].offset = shorter.offset + shorter.count;
    if (lengths_[length].count > 0) longest_ = length;
  }
  // The end of the longest group is the number of entries with a code. With none at all it is 0,
  // and Read fails without taking a bit.
  entries_.resize(lengths_[longest_].offset + lengths_[longest_].count);
  std::array<std::uint32_t, kLongest + 1> used{};
  for (std::size_t i = 0; i < lengths.size(); ++i) {
    const int length = lengths[i];
    if (length > 0) {
      entries_[lengths_[length].offset + used[length]++] = static_cast<std::uint32_t>(i);
    }
  }
}

int Jbig2PrefixCodes::Read(Jbig2Bits& bits) const {
  std::uint64_t code = 0;
  for (int length = 1; length <= longest_; ++length) {
    code = code << 1 | bits.Read(1);
    const Length& same = lengths_[length];
    // The first test keeps the unsigned subtraction from wrapping. With lengths 1, 2, 3, 3 the
    // bits 111 are tried as 1 and 3 in vain; 7 - 6 = 1 then gives the second entry of length 3.
    if (code >= same.first_code && code - same.first_code < same.count) {
      return static_cast<int>(entries_[same.offset + (code - same.first_code)]);
    }
  }
  bits.Fail();
  return -1;
}

// `lines_` is declared first and so is filled before the others read it. There must be two lines
// at least, three with HTOOB. Without HTOOB, `out_of_band_` is an index that no line has.
vgl_huff_table::vgl_huff_table(std::vector<vgl_huff_line> lines, bool HTOOB)
    : lines_(std::move(lines)),
      below_(lines_.size() - (HTOOB ? 3 : 2)),
      out_of_band_(lines_.size() - (HTOOB ? 1 : 0)),
      codes_(CodeLengths(lines_)),
      line_codes_(img_assign_prefix_codes(CodeLengths(lines_))) {}

Jbig2Number vgl_huff_table::img_huff_decode(Jbig2Bits& bits) const {
  const int index = codes_.Read(bits);
  // The failure is noted in `bits`, and callers must look there: the 0 is only a filler, and
  // std::nullopt would pass for "out of band".
  if (index < 0) return 0;
  const auto i = static_cast<std::size_t>(index);
  if (i == out_of_band_) return std::nullopt;
  const std::int64_t low = lines_[i].RANGELOW;
  const std::int64_t offset = bits.Read(lines_[i].RANGELEN);
  // For a table from -256 on, the line below has RANGELOW -257, so an offset of 3 gives -260.
  return i == below_ ? low - offset : low + offset;
}

bool vgl_huff_table::img_huff_encode(BitWriter& bits, Jbig2Number number) const {
  const auto has = [&](std::size_t i) {
    // No number fits the out of band line alone, and that line fits nothing else.
    if (!number || i == out_of_band_) return !number && i == out_of_band_;
    const std::int64_t low = lines_[i].RANGELOW;
    if (i == below_) return *number <= low;
    // Shifted in 64 bits, since RANGELEN can be 32.
    return *number >= low && *number - low < std::int64_t{1} << lines_[i].RANGELEN;
  };
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    const vgl_huff_line& line = lines_[i];
    // The first line that has a code and holds the number wins. In the first standard table, 20
    // skips the line for 0 to 15 and is written as code 10 and the offset 4 in 8 bits.
    if (line.PREFLEN == 0 || !has(i)) continue;
    bits.Put(line_codes_[i], line.PREFLEN);
    // The absolute value, because the line below counts downwards.
    const std::int64_t offset = number ? std::abs(*number - line.RANGELOW) : 0;
    bits.Put(static_cast<std::uint32_t>(offset), line.RANGELEN);
    return true;
  }
  return false;
}

const vgl_huff_table& img_huff_standard(int number) {
  // Made at the first call and kept, so the references returned stay valid. `number` is not
  // checked and must be 1 to 15.
  static const std::vector<vgl_huff_table> tables = [] {
    std::vector<vgl_huff_table> made;
    for (const StandardTable& table : kStandardTables)
      made.push_back(MakeStandard(table));
    return made;
  }();
  return tables[number - 1];
}

std::optional<vgl_huff_table> img_huff_read_table(std::span<const std::uint8_t> data) {
  Jbig2Bits bits(data);
  const int flags = bits.ReadByte();
  const bool HTOOB = flags & 1;
  // Both widths are 1 to 8 bits. Flags 0x35 mean out of band, HTPS 3 and HTRS 4.
  const int HTPS = (flags >> 1 & 7) + 1;
  const int HTRS = (flags >> 4 & 7) + 1;
  const auto HTLOW = static_cast<std::int32_t>(bits.Read(32));
  const auto HTHIGH = static_cast<std::int32_t>(bits.Read(32));

  std::vector<vgl_huff_line> lines;
  // Appends a line and returns the size of its range. A negative RANGELEN means that the data hold
  // it; the last lines have theirs fixed.
  const auto add = [&](std::int64_t low, int RANGELEN) {
    const auto PREFLEN = static_cast<std::uint8_t>(bits.Read(HTPS));
    if (RANGELEN < 0) RANGELEN = static_cast<int>(bits.Read(HTRS));
    // Longer codes would index beyond the arrays of Jbig2PrefixCodes. A failure here means that no
    // table is built.
    if (PREFLEN > Jbig2PrefixCodes::kLongest || RANGELEN > 32) bits.Fail();
    lines.push_back({PREFLEN, static_cast<std::uint8_t>(RANGELEN), static_cast<std::int32_t>(low)});
    // Capped because a RANGELEN from damaged data could exceed the width of the shift.
    return std::int64_t{1} << std::min(RANGELEN, 32);
  };
  // 64 bits, as a range of 2 to the power of 32 may be added. Each line adds at least 1, so the
  // loop ends.
  std::int64_t low = HTLOW;
  while (low < HTHIGH && !bits.Failed())
    low += add(low, -1);
  add(std::int64_t{HTLOW} - 1, kUnlimited);
  add(HTHIGH, kUnlimited);
  if (HTOOB) add(0, 0);
  if (bits.Failed()) return std::nullopt;
  return vgl_huff_table(std::move(lines), HTOOB);
}

Jbig2PrefixCodes jb2_symcode_read_table(Jbig2Bits& bits, std::size_t symbols) {
  // The lengths are coded themselves: 0 to 31 as they are, then three kinds of repetitions.
  constexpr std::size_t kRunCodes = 35;
  constexpr int kRepeatLast = 32;
  // Extra bits and smallest count of the codes 32, 33 and 34: they repeat 3 to 6, 3 to 10 and 11
  // to 138 times.
  constexpr struct {
    std::uint8_t bits;
    std::uint8_t base;
  } kRepeats[3] = {{2, 3}, {3, 3}, {7, 11}};

  std::array<std::uint8_t, kRunCodes> run_lengths;
  for (std::uint8_t& length : run_lengths)
    length = static_cast<std::uint8_t>(bits.Read(4));
  const Jbig2PrefixCodes runs(run_lengths);

  std::vector<std::uint8_t> lengths;
  while (lengths.size() < symbols && !bits.Failed()) {
    const int run = runs.Read(bits);
    if (run < kRepeatLast) {
      // A failed read gives -1, stored as 0; the loop then ends.
      lengths.push_back(static_cast<std::uint8_t>(std::max(run, 0)));
      continue;
    }
    const auto& repeat = kRepeats[run - kRepeatLast];
    const std::size_t count = bits.Read(repeat.bits) + repeat.base;
    // Only code 32 repeats the last length, and 0 when there is none yet; the other two give
    // zeros.
    const std::uint8_t last = lengths.empty() || run != kRepeatLast ? 0 : lengths.back();
    // A repetition that runs over the end is cut, so there are never more lengths than symbols.
    lengths.insert(lengths.end(), std::min(count, symbols - lengths.size()), last);
  }
  bits.SkipToByte();
  return Jbig2PrefixCodes(lengths);
}
