/*
 * Computes MD5 by running each block of 64 bytes through 64 steps that stir four state words.
 * DigestBlocks cuts the message into blocks and calls Compress for each; Final closes the message,
 * copies the state out as the digest and resets it.
 */
#include "core/ciphers/md5.h"

#include <bit>

namespace {

// The whole part of 2^32 * |sin(i + 1)|.
constexpr std::array<std::uint32_t, 64> sines{
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391};

// One row for each 16 steps, used in turns of four: step 17 rotates by shifts[1][1], which is 9.
constexpr int shifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

}  // namespace

void qvMD5Context::Compress(const std::uint8_t* block) {
  std::uint32_t words[16];
  // MD5 reads its words with the low byte first, so a plain copy fits a processor that stores them
  // that way.
  std::memcpy(words, block, sizeof words);
  auto [a, b, c, d] = state_;
  // The four words change places after each step, so the same lambda serves all 64; only the
  // mixing function and the choice of word differ.
  const auto step = [&](std::uint32_t mixed, std::size_t i, std::size_t word) {
    const std::uint32_t sum = a + mixed + sines[i] + words[word];
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, shifts[i / 16][i % 4]);
  };
#pragma GCC unroll 16
  for (std::size_t i = 0; i < 16; ++i)
    step(d ^ (b & (c ^ d)), i, i);
#pragma GCC unroll 16
  // Takes the words in another order than the first round: 1, 6, 11, 0 and so on.
  for (std::size_t i = 16; i < 32; ++i)
    step(c ^ (d & (b ^ c)), i, (5 * i + 1) % 16);
#pragma GCC unroll 16
  for (std::size_t i = 32; i < 48; ++i)
    step(b ^ c ^ d, i, (3 * i + 5) % 16);
#pragma GCC unroll 16
  for (std::size_t i = 48; i < 64; ++i)
    step(c ^ (b | ~d), i, 7 * i % 16);
  state_[0] += a;
  state_[1] += b;
  state_[2] += c;
  state_[3] += d;
}

qvMD5Context::Digest qvMD5Context::Final() {
  blocks_.Close(false, [this](const std::uint8_t* block) { Compress(block); });
  Digest digest;
  std::memcpy(digest.data(), state_.data(), digest.size());
  state_ = start;
  return digest;
}

qvMD5Context::Digest qvMD5(ByteView data) {
  qvMD5Context context;
  context.Update(data);
  return context.Final();
}
