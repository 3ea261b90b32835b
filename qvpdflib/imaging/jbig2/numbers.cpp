/*
 * Turns signed numbers and symbol ids into single decisions of the arithmetic coder, and back.
 * Each decision uses a context picked by the bits already coded for the same number, so an encoder
 * has to put out its bits in exactly the order in which the decoder asks for them. The number
 * functions share the table of ranges and the rule for the next context. The contexts belong to
 * the caller and keep learning from one number to the next.
 */
#include "imaging/jbig2/numbers.h"

#include <bit>

namespace {

// A number is its sign, a prefix of ones that names the range, and its place in the range.
struct Range {
  // Smallest size in the range; the sign is kept apart.
  std::int64_t low;
  int bits;
};
constexpr Range kRanges[] = {{0, 2}, {4, 4}, {20, 6}, {84, 8}, {340, 12}, {4436, 32}};
constexpr int kLastRange = 5;

// The context of a number's next bit: the bits before it, but only the latest eight of many.
int Follow(int PREV, int bit) {
  // Bit 8 stays set once it is reached, so long numbers go on in contexts 256 to 511 and never
  // leave the array of 512.
  return PREV < 256 ? PREV << 1 | bit : ((PREV << 1 | bit) & 511) | 256;
}

}  // namespace

Jbig2Number jb2_decode_int(vgl_mq_decoder& mq, Jbig2NumberContexts& contexts) {
  int PREV = 1;
  const auto decode = [&] {
    const int bit = mq.img_mq_decode(contexts[PREV]);
    PREV = Follow(PREV, bit);
    return bit;
  };
  const bool negative = decode();
  int range = 0;
  // The last range is known after five ones, so no zero follows them.
  while (range < kLastRange && decode())
    ++range;
  std::int64_t value = 0;
  for (int i = 0; i < kRanges[range].bits; ++i)
    value = value << 1 | decode();
  value += kRanges[range].low;
  if (!negative) return value;
  // Minus zero is not needed as a number and stands for "out of band".
  if (value == 0) return std::nullopt;
  return -value;
}

void jb2_encode_int(vgl_mq_encoder& mq, Jbig2NumberContexts& contexts, Jbig2Number number) {
  int PREV = 1;
  const auto encode = [&](int bit) {
    mq.img_mq_encode(contexts[PREV], bit);
    PREV = Follow(PREV, bit);
  };
  // A missing number goes out as a zero with its sign bit set. As an example, 25 is sign 0, prefix
  // 110 for the range from 20, then 5 in six bits: 000101.
  const std::int64_t value = number.value_or(0);
  const std::int64_t size = value < 0 ? -value : value;
  encode(!number || value < 0);
  int range = 0;
  while (range < kLastRange && size >= kRanges[range + 1].low) {
    encode(1);
    ++range;
  }
  if (range < kLastRange) encode(0);
  const std::int64_t place = size - kRanges[range].low;
  for (int i = kRanges[range].bits - 1; i >= 0; --i)
    encode(static_cast<int>(place >> i & 1));
}

std::uint32_t jb2_decode_iaid(vgl_mq_decoder& mq, std::vector<vgl_mq_context>& contexts,
                              int SBSYMCODELEN) {
  // The leading one keeps prefixes of different lengths apart: 0 uses context 2 and 00 uses
  // context 4. The contexts must number at least 2 ^ SBSYMCODELEN. The return takes the leading
  // one off again, and a length of 0 gives id 0.
  std::uint32_t PREV = 1;
  for (int i = 0; i < SBSYMCODELEN; ++i)
    PREV = PREV << 1 | mq.img_mq_decode(contexts[PREV]);
  return PREV - (1u << SBSYMCODELEN);
}

void jb2_encode_iaid(vgl_mq_encoder& mq, std::vector<vgl_mq_context>& contexts, int SBSYMCODELEN,
                     std::uint32_t id) {
  std::uint32_t PREV = 1;
  for (int i = SBSYMCODELEN - 1; i >= 0; --i) {
    const int bit = id >> i & 1;
    mq.img_mq_encode(contexts[PREV], bit);
    PREV = PREV << 1 | bit;
  }
}

int jb2_symcode_length(std::uint64_t symbols, bool huffman) {
  // Five symbols have ids up to 4 and need 3 bits. Zero is caught first because subtracting one
  // would wrap around.
  const int length = symbols <= 1 ? 0 : std::bit_width(symbols - 1);
  return huffman && length == 0 ? 1 : length;
}
