/*
 * Computes SHA-256 by expanding each block of 64 bytes to 64 words and running 64 rounds over
 * eight state words. DigestBlocks gathers the message and hands over full blocks; Final adds the
 * closing bytes, turns the state into the digest and resets it.
 */
#include "core/ciphers/sha256.h"

#include <bit>

namespace {

constexpr std::array<std::uint32_t, 64> constants{
    0x428A2F98, 0x71374491, 0xB5C0FBCF, 0xE9B5DBA5, 0x3956C25B, 0x59F111F1, 0x923F82A4, 0xAB1C5ED5,
    0xD807AA98, 0x12835B01, 0x243185BE, 0x550C7DC3, 0x72BE5D74, 0x80DEB1FE, 0x9BDC06A7, 0xC19BF174,
    0xE49B69C1, 0xEFBE4786, 0x0FC19DC6, 0x240CA1CC, 0x2DE92C6F, 0x4A7484AA, 0x5CB0A9DC, 0x76F988DA,
    0x983E5152, 0xA831C66D, 0xB00327C8, 0xBF597FC7, 0xC6E00BF3, 0xD5A79147, 0x06CA6351, 0x14292967,
    0x27B70A85, 0x2E1B2138, 0x4D2C6DFC, 0x53380D13, 0x650A7354, 0x766A0ABB, 0x81C2C92E, 0x92722C85,
    0xA2BFE8A1, 0xA81A664B, 0xC24B8B70, 0xC76C51A3, 0xD192E819, 0xD6990624, 0xF40E3585, 0x106AA070,
    0x19A4C116, 0x1E376C08, 0x2748774C, 0x34B0BCB5, 0x391C0CB3, 0x4ED8AA4A, 0x5B9CCA4F, 0x682E6FF3,
    0x748F82EE, 0x78A5636F, 0x84C87814, 0x8CC70208, 0x90BEFFFA, 0xA4506CEB, 0xBEF9A3F7, 0xC67178F2};

std::uint32_t Mix(std::uint32_t word, int first, int second, int third) {
  return std::rotr(word, first) ^ std::rotr(word, second) ^ std::rotr(word, third);
}

}  // namespace

void qvSHA256Context::Compress(const std::uint8_t* block) {
  std::uint32_t words[64];
  std::memcpy(words, block, DigestBlocks::size);
  // The standard reads words with the high byte first, so each one is swapped after the copy.
  for (std::size_t i = 0; i < 16; ++i)
    words[i] = __builtin_bswap32(words[i]);
  // Each further word depends on those 2, 7, 15 and 16 places before it, so they must be made in
  // rising order.
  for (std::size_t i = 16; i < 64; ++i) {
    const std::uint32_t near = words[i - 2];
    const std::uint32_t far = words[i - 15];
    words[i] = words[i - 16] + words[i - 7] + (std::rotr(far, 7) ^ std::rotr(far, 18) ^ far >> 3) +
               (std::rotr(near, 17) ^ std::rotr(near, 19) ^ near >> 10);
  }
  auto [a, b, c, d, e, f, g, h] = state_;
  for (std::size_t i = 0; i < 64; ++i) {
    // The term with e picks the bits of f where e has ones and those of g where it has zeros.
    const std::uint32_t one = h + Mix(e, 6, 11, 25) + (g ^ (e & (f ^ g))) + constants[i] + words[i];
    const std::uint32_t two = Mix(a, 2, 13, 22) + ((a & b) | (c & (a | b)));
    // Runs from h back to a so that each word takes its neighbour's old value; in the other order
    // a would spread through all of them.
    h = g;
    g = f;
    f = e;
    e = d + one;
    d = c;
    c = b;
    b = a;
    a = one + two;
  }
  const std::uint32_t sums[8] = {a, b, c, d, e, f, g, h};
  for (std::size_t i = 0; i < 8; ++i)
    state_[i] += sums[i];
}

qvSHA256Context::Digest qvSHA256Context::Final() {
  blocks_.Close(true, [this](const std::uint8_t* block) { Compress(block); });
  // The swap gives the digest its high bytes first but spoils the words as a state, so start has
  // to be put back below.
  for (std::uint32_t& word : state_)
    word = __builtin_bswap32(word);
  Digest digest;
  std::memcpy(digest.data(), state_.data(), digest.size());
  state_ = start;
  return digest;
}

qvSHA256Context::Digest qvSHA256(ByteView data) {
  qvSHA256Context context;
  context.Update(data);
  return context.Final();
}
