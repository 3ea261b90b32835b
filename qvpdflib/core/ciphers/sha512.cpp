/*
 * Computes SHA-384 and SHA-512 in one go over a message held in memory. Both run the same Digest,
 * which pads a copy of the message, feeds it to Compress in blocks of 128 bytes and writes out the
 * state. They differ only in the eight starting words and in how many bytes of the final state
 * they keep.
 */
#include "core/ciphers/sha512.h"

#include <array>
#include <bit>

namespace {

using State = std::array<std::uint64_t, 8>;
constexpr std::size_t sha512_block_size = 128;

constexpr std::uint64_t round_constants[80] = {
    0x428A2F98D728AE22, 0x7137449123EF65CD, 0xB5C0FBCFEC4D3B2F, 0xE9B5DBA58189DBBC,
    0x3956C25BF348B538, 0x59F111F1B605D019, 0x923F82A4AF194F9B, 0xAB1C5ED5DA6D8118,
    0xD807AA98A3030242, 0x12835B0145706FBE, 0x243185BE4EE4B28C, 0x550C7DC3D5FFB4E2,
    0x72BE5D74F27B896F, 0x80DEB1FE3B1696B1, 0x9BDC06A725C71235, 0xC19BF174CF692694,
    0xE49B69C19EF14AD2, 0xEFBE4786384F25E3, 0x0FC19DC68B8CD5B5, 0x240CA1CC77AC9C65,
    0x2DE92C6F592B0275, 0x4A7484AA6EA6E483, 0x5CB0A9DCBD41FBD4, 0x76F988DA831153B5,
    0x983E5152EE66DFAB, 0xA831C66D2DB43210, 0xB00327C898FB213F, 0xBF597FC7BEEF0EE4,
    0xC6E00BF33DA88FC2, 0xD5A79147930AA725, 0x06CA6351E003826F, 0x142929670A0E6E70,
    0x27B70A8546D22FFC, 0x2E1B21385C26C926, 0x4D2C6DFC5AC42AED, 0x53380D139D95B3DF,
    0x650A73548BAF63DE, 0x766A0ABB3C77B2A8, 0x81C2C92E47EDAEE6, 0x92722C851482353B,
    0xA2BFE8A14CF10364, 0xA81A664BBC423001, 0xC24B8B70D0F89791, 0xC76C51A30654BE30,
    0xD192E819D6EF5218, 0xD69906245565A910, 0xF40E35855771202A, 0x106AA07032BBD1B8,
    0x19A4C116B8D2D0C8, 0x1E376C085141AB53, 0x2748774CDF8EEB99, 0x34B0BCB5E19B48A8,
    0x391C0CB3C5C95A63, 0x4ED8AA4AE3418ACB, 0x5B9CCA4F7763E373, 0x682E6FF3D6B2B8A3,
    0x748F82EE5DEFB2FC, 0x78A5636F43172F60, 0x84C87814A1F0AB72, 0x8CC702081A6439EC,
    0x90BEFFFA23631E28, 0xA4506CEBDE82BDE9, 0xBEF9A3F7B2C67915, 0xC67178F2E372532B,
    0xCA273ECEEA26619C, 0xD186B8C721C0C207, 0xEADA7DD6CDE0EB1E, 0xF57D4F7FEE6ED178,
    0x06F067AA72176FBA, 0x0A637DC5A2C898A6, 0x113F9804BEF90DAE, 0x1B710B35131C471B,
    0x28DB77F523047D84, 0x32CAAB7B40C72493, 0x3C9EBE0A15C9BEBC, 0x431D67C49C100D4C,
    0x4CC5D4BECB3E42B6, 0x597F299CFC657E2A, 0x5FCB6FAB3AD6FAEC, 0x6C44198C4A475817};

// Mixes one block of 128 bytes into state, which has to carry over from the block before.
void Compress(State& state, const std::uint8_t* block) {
  using std::rotr;
  std::uint64_t w[80] = {};
  // Builds each word from eight bytes, high byte first, whatever the byte order of the processor:
  // bytes 0 to 7 make w[0], and bytes 120 to 127 make w[15].
  for (std::size_t i = 0; i < sha512_block_size; ++i)
    w[i / 8] = w[i / 8] << 8 | block[i];
  for (std::size_t i = 16; i < 80; ++i) {
    w[i] = w[i - 16] + (rotr(w[i - 15], 1) ^ rotr(w[i - 15], 8) ^ w[i - 15] >> 7) + w[i - 7] +
           (rotr(w[i - 2], 19) ^ rotr(w[i - 2], 61) ^ w[i - 2] >> 6);
  }
  State now = state;
  for (std::size_t i = 0; i < 80; ++i) {
    // The names are copies of the old values, so now can be replaced as a whole at the end of the
    // round.
    const auto [a, b, c, d, e, f, g, h] = now;
    const std::uint64_t first = h + (rotr(e, 14) ^ rotr(e, 18) ^ rotr(e, 41)) +
                                ((e & f) ^ (~e & g)) + round_constants[i] + w[i];
    const std::uint64_t second =
        (rotr(a, 28) ^ rotr(a, 34) ^ rotr(a, 39)) + ((a & b) ^ (a & c) ^ (b & c));
    now = {first + second, a, b, c, d + first, e, f, g};
  }
  // Adding the state from before the block keeps the rounds from simply being run backwards.
  for (std::size_t i = 0; i < state.size(); ++i)
    state[i] += now[i];
}

// state comes by value, so the starting words are fresh for every message. length is at most 64,
// the size of the state.
Bytes Digest(ByteView message, State state, std::size_t length) {
  // A bit, zeros, and the number of bits in the last 16 bytes of a block.
  Bytes padded(message.begin(), message.end());
  padded.push_back(0x80);
  // Leaves room for the 16 length bytes and rounds up: a message of 111 bytes fits one block with
  // its 0x80, while 112 bytes need a second one.
  padded.resize((padded.size() + 16 + sha512_block_size - 1) / sha512_block_size *
                sha512_block_size);
  const std::uint64_t bits = std::uint64_t{message.size()} * 8;
  // Written from the end, low byte first, so it reads high byte first. The upper 8 of the 16
  // length bytes stay zero from the resize.
  for (std::size_t i = 0; i < 8; ++i)
    padded[padded.size() - 1 - i] = static_cast<std::uint8_t>(bits >> 8 * i);
  for (std::size_t at = 0; at < padded.size(); at += sha512_block_size)
    Compress(state, &padded[at]);

  Bytes digest(length);
  // Takes the high byte of each word first: byte 9 is state[1] shifted right by 48. With a length
  // of 48 the last two words are left out.
  for (std::size_t i = 0; i < length; ++i)
    digest[i] = static_cast<std::uint8_t>(state[i / 8] >> (56 - 8 * (i % 8)));
  return digest;
}

}  // namespace

Bytes qvSHA384(ByteView message) {
  return Digest(message,
                {0xCBBB9D5DC1059ED8, 0x629A292A367CD507, 0x9159015A3070DD17, 0x152FECD8F70E5939,
                 0x67332667FFC00B31, 0x8EB44A8768581511, 0xDB0C2E0D64F98FA7, 0x47B5481DBEFA4FA4},
                48);
}

Bytes qvSHA512(ByteView message) {
  return Digest(message,
                {0x6A09E667F3BCC908, 0xBB67AE8584CAA73B, 0x3C6EF372FE94F82B, 0xA54FF53A5F1D36F1,
                 0x510E527FADE682D1, 0x9B05688C2B3E6C1F, 0x1F83D9ABFB41BD6B, 0x5BE0CD19137E2179},
                64);
}
