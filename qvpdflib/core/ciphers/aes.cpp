/*
 * Encrypts and decrypts 16-byte blocks with AES, chained as in CBC, under keys of 16 or 32 bytes.
 * SetKey has to succeed first: it derives the round keys for both directions and settles whether
 * the processor's instructions or the tables do the work. Both ways read the same round keys. The
 * caller keeps the chain value, which each call leaves at the last encrypted block, so that long
 * data can be handled in several calls. Single blocks are chains of one over zeros.
 */
#include "core/ciphers/aes.h"

#include <bit>
#include <cstring>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace {

using Word = std::uint32_t;  // four bytes of a block, the first one highest

// ---- Tables, made from the field that the cipher is defined over ---------------

constexpr std::uint8_t Double(std::uint8_t x) {
  // Times 2 in the field: a bit that leaves at the top is folded back as 0x1B, so 0x80 gives 0x1B.
  return static_cast<std::uint8_t>(x << 1 ^ (x & 0x80 ? 0x1B : 0));
}

constexpr std::uint8_t Multiply(std::uint8_t x, int factor) {
  std::uint8_t product = 0;
  // Adds x times each power of two in factor, where adding is XOR: for 3, x ^ Double(x).
  for (; factor; factor >>= 1, x = Double(x)) {
    if (factor & 1) product ^= x;
  }
  return product;
}

constexpr Word Column(std::uint8_t x, int a, int b, int c, int d) {
  return Word{Multiply(x, a)} << 24 | Word{Multiply(x, b)} << 16 | Word{Multiply(x, c)} << 8 |
         Multiply(x, d);
}

struct Tables {
  std::uint8_t substitute[256] = {};
  std::uint8_t restore[256] = {};
  // Substitution and mixing of a column in one step; the other rows are rotations.
  Word encrypt[256] = {};
  Word decrypt[256] = {};

  constexpr Tables() {
    // The product of the two stays 1 throughout, so each step yields a number with its inverse.
    // The powers of 3 are back at 1 after 255 steps, which ends the loop.
    std::uint8_t number = 1;
    std::uint8_t inverse = 1;
    do {  // 3 generates all numbers but 0, and 0xF6 is its inverse
      number = static_cast<std::uint8_t>(number ^ Double(number));
      inverse = Multiply(inverse, 0xF6);
      Substitute(number, inverse);
    } while (number != 1);
    // 0 has no inverse and the loop never meets it; the cipher takes 0 in its place.
    Substitute(0, 0);
    for (int i = 0; i < 256; ++i) {
      // The factors are the first column of the mixing matrix. Rotated right by 8 bits, 2, 1, 1, 3
      // becomes 3, 2, 1, 1, the second column, so one table does for all rows.
      encrypt[i] = Column(substitute[i], 2, 1, 1, 3);
      decrypt[i] = Column(restore[i], 14, 9, 13, 11);
    }
  }
  constexpr void Substitute(std::uint8_t number, std::uint8_t inverse) {
    std::uint8_t value = 0x63;
    // For 1, whose inverse is 1, the turns give 1 ^ 2 ^ 4 ^ 8 ^ 16 = 0x1F, and with 0x63 that
    // makes 0x7C.
    for (int turn = 0; turn < 5; ++turn)
      value ^= std::rotl(inverse, turn);
    substitute[number] = value;
    restore[value] = number;
  }
};

constexpr Tables tables;

// ---- One block with tables -----------------------------------------------------

Word Load(const std::uint8_t* bytes) {
  Word word;
  std::memcpy(&word, bytes, sizeof word);
  // The swap puts the first byte highest on a little-endian processor, as the shifts in ByteOfWord
  // expect.
  return __builtin_bswap32(word);
}

void Store(Word word, std::uint8_t* bytes) {
  word = __builtin_bswap32(word);
  std::memcpy(bytes, &word, sizeof word);
}

constexpr std::uint8_t ByteOfWord(Word word, int index) {
  return static_cast<std::uint8_t>(word >> (24 - 8 * index));
}

// Rows move to the left when encrypting (direction 1) and to the right when decrypting (3).
template <int direction>
void CryptBlock(const Word (&mixed)[256], const std::uint8_t (&last)[256], const std::uint8_t* keys,
                int rounds, std::uint8_t* block) {
  Word state[4];
  for (int i = 0; i < 4; ++i)
    state[i] = Load(block + 4 * i) ^ Load(keys + 4 * i);
  for (int round = 1; round < rounds; ++round) {
    keys += qvAESContext::block_size;
    // Each new column draws on all four old ones, so the state can't be overwritten before the
    // round ends. Picking bytes from shifted columns replaces a separate step for the rows: when
    // decrypting, row 1 of column 0 comes from column 3.
    Word next[4];
    for (int i = 0; i < 4; ++i) {
      next[i] = mixed[ByteOfWord(state[i], 0)] ^
                std::rotr(mixed[ByteOfWord(state[(i + direction) % 4], 1)], 8) ^
                std::rotr(mixed[ByteOfWord(state[(i + 2) % 4], 2)], 16) ^
                std::rotr(mixed[ByteOfWord(state[(i + 3 * direction) % 4], 3)], 24) ^
                Load(keys + 4 * i);
    }
    std::memcpy(state, next, sizeof state);
  }
  keys += qvAESContext::block_size;
  for (int i = 0; i < 4; ++i) {
    // The last round doesn't mix columns, hence the plain byte table.
    const Word word = Word{last[ByteOfWord(state[i], 0)]} << 24 |
                      Word{last[ByteOfWord(state[(i + direction) % 4], 1)]} << 16 |
                      Word{last[ByteOfWord(state[(i + 2) % 4], 2)]} << 8 |
                      last[ByteOfWord(state[(i + 3 * direction) % 4], 3)];
    Store(word ^ Load(keys + 4 * i), block + 4 * i);
  }
}

void Mix(std::uint8_t* block, const std::uint8_t* other) {
  for (std::size_t i = 0; i < qvAESContext::block_size; ++i)
    block[i] ^= other[i];
}

// ---- The processor's instructions ----------------------------------------------

#if defined(__x86_64__)
#define WITH_AES __attribute__((target("aes,sse2")))

bool HasHardware() {
  return __builtin_cpu_supports("aes");
}

WITH_AES __m128i At(const std::uint8_t* bytes) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes));
}

WITH_AES void Put(std::uint8_t* bytes, __m128i block) {
  _mm_storeu_si128(reinterpret_cast<__m128i*>(bytes), block);
}

WITH_AES void EncryptHard(std::span<std::uint8_t> blocks, const std::uint8_t* keys, int rounds,
                          std::uint8_t* chain) {
  // Each block needs the encrypted one before it, so encryption can't work on several at once.
  __m128i previous = At(chain);
  for (std::size_t at = 0; at < blocks.size(); at += 16) {
    __m128i block = _mm_xor_si128(_mm_xor_si128(At(&blocks[at]), previous), At(keys));
    for (int i = 1; i < rounds; ++i)
      block = _mm_aesenc_si128(block, At(keys + 16 * i));
    previous = _mm_aesenclast_si128(block, At(keys + 16 * rounds));
    Put(&blocks[at], previous);
  }
  Put(chain, previous);
}

// Several blocks at a time: none waits for another.
template <std::size_t count>
WITH_AES void DecryptSome(std::uint8_t* blocks, const std::uint8_t* keys, int rounds,
                          __m128i& previous) {
  // The output overwrites the input, but the next block's XOR still needs the encrypted bytes, so
  // they are kept here.
  __m128i encrypted[count];
  __m128i state[count];
  for (std::size_t n = 0; n < count; ++n) {
    encrypted[n] = At(blocks + 16 * n);
    state[n] = _mm_xor_si128(encrypted[n], At(keys));
  }
  for (int i = 1; i < rounds; ++i) {
    // The instruction expects inner keys that are already unmixed, as SetKey stores them in
    // decryption_.
    const __m128i key = At(keys + 16 * i);
    for (std::size_t n = 0; n < count; ++n)
      state[n] = _mm_aesdec_si128(state[n], key);
  }
  const __m128i key = At(keys + 16 * rounds);
  for (std::size_t n = 0; n < count; ++n) {
    Put(blocks + 16 * n, _mm_xor_si128(_mm_aesdeclast_si128(state[n], key), previous));
    previous = encrypted[n];
  }
}

WITH_AES void DecryptHard(std::span<std::uint8_t> blocks, const std::uint8_t* keys, int rounds,
                          std::uint8_t* chain) {
  __m128i previous = At(chain);
  std::size_t at = 0;
  // The size must be a multiple of 16, which DecryptChain sees to. 160 bytes go as one group of
  // eight blocks and two single ones.
  for (; blocks.size() - at >= 128; at += 128) {
    DecryptSome<8>(&blocks[at], keys, rounds, previous);
  }
  for (; at < blocks.size(); at += 16)
    DecryptSome<1>(&blocks[at], keys, rounds, previous);
  Put(chain, previous);
}
#else
bool HasHardware() {
  return false;
}
// Never reached, because hardware_ stays false when HasHardware says no.
void EncryptHard(std::span<std::uint8_t>, const std::uint8_t*, int, std::uint8_t*) {}
void DecryptHard(std::span<std::uint8_t>, const std::uint8_t*, int, std::uint8_t*) {}
#endif

}  // namespace

// ---- The context ---------------------------------------------------------------

bool qvAESContext::SetKey(ByteView key, bool use_hardware) {
  // Refused before anything changes, so an earlier key stays in force.
  if (key.size() != 16 && key.size() != 32) return false;
  hardware_ = use_hardware && HasHardware();
  const std::size_t key_words = key.size() / 4;
  // A key of 16 bytes has 4 words and gives 10 rounds and 44 words of round keys; one of 32 has 8
  // and gives 14 and 60.
  rounds_ = static_cast<int>(key_words) + 6;
  const std::size_t words = 4 * (static_cast<std::size_t>(rounds_) + 1);

  std::copy(key.begin(), key.end(), encryption_.begin());
  std::uint8_t constant = 1;
  for (std::size_t i = key_words; i < words; ++i) {
    Word word = Load(&encryption_[4 * (i - 1)]);
    const bool begins_key = i % key_words == 0;
    if (begins_key) word = std::rotl(word, 8);
    // The longer key gets one more substitution halfway, at words 12, 20 and so on, without
    // rotation or constant.
    if (begins_key || (key_words == 8 && i % 8 == 4)) {
      word = Word{tables.substitute[ByteOfWord(word, 0)]} << 24 |
             Word{tables.substitute[ByteOfWord(word, 1)]} << 16 |
             Word{tables.substitute[ByteOfWord(word, 2)]} << 8 |
             tables.substitute[ByteOfWord(word, 3)];
    }
    if (begins_key) {
      word ^= Word{constant} << 24;
      constant = Double(constant);
    }
    Store(word ^ Load(&encryption_[4 * (i - key_words)]), &encryption_[4 * i]);
  }

  // Backwards, the inner keys with their columns unmixed.
  for (std::size_t i = 0; i < words; ++i) {
    // Reverses the round keys but keeps the order of words inside each: of 44 words, 0 to 3 come
    // from 40 to 43, and 4 comes from 36.
    Word word = Load(&encryption_[4 * (words - 4 - i / 4 * 4 + i % 4)]);
    if (i >= 4 && i < words - 4) {
      // The decrypt table undoes a substitution before it unmixes. Substituting first cancels
      // that, so only the unmixing is left.
      word = tables.decrypt[tables.substitute[ByteOfWord(word, 0)]] ^
             std::rotr(tables.decrypt[tables.substitute[ByteOfWord(word, 1)]], 8) ^
             std::rotr(tables.decrypt[tables.substitute[ByteOfWord(word, 2)]], 16) ^
             std::rotr(tables.decrypt[tables.substitute[ByteOfWord(word, 3)]], 24);
    }
    Store(word, &decryption_[4 * i]);
  }
  return true;
}

void qvAESContext::EncryptBlock(std::uint8_t* block) const {
  // XOR with a zero chain changes nothing, so this is the bare cipher; the chain value left behind
  // is dropped.
  Block none{};
  EncryptChain({block, block_size}, none);
}

void qvAESContext::DecryptBlock(std::uint8_t* block) const {
  Block none{};
  DecryptChain({block, block_size}, none);
}

void qvAESContext::EncryptChain(std::span<std::uint8_t> blocks, Block& chain) const {
  // Bytes after the last whole block stay as they are: of 40, only 32 are encrypted.
  blocks = blocks.first(blocks.size() / block_size * block_size);
  if (hardware_) return EncryptHard(blocks, encryption_.data(), rounds_, chain.data());
  const std::uint8_t* previous = chain.data();
  for (std::size_t at = 0; at < blocks.size(); at += block_size) {
    std::uint8_t* block = &blocks[at];
    Mix(block, previous);
    CryptBlock<1>(tables.encrypt, tables.substitute, encryption_.data(), rounds_, block);
    // Points into the data just encrypted, so chain needs writing only once, after the loop.
    previous = block;
  }
  if (!blocks.empty()) std::copy_n(previous, block_size, chain.begin());
}

void qvAESContext::DecryptChain(std::span<std::uint8_t> blocks, Block& chain) const {
  blocks = blocks.first(blocks.size() / block_size * block_size);
  if (hardware_) return DecryptHard(blocks, decryption_.data(), rounds_, chain.data());
  for (std::size_t at = 0; at < blocks.size(); at += block_size) {
    std::uint8_t* block = &blocks[at];
    // Decrypting in place destroys the block that the next one is chained to, hence the copy.
    Block encrypted;
    std::copy_n(block, block_size, encrypted.begin());
    CryptBlock<3>(tables.decrypt, tables.restore, decryption_.data(), rounds_, block);
    Mix(block, chain.data());
    chain = encrypted;
  }
}
