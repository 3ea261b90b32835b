/*
 * Checks qvLZWEncode and qvLZWDecode against fixed bytes, against each other and on broken
 * streams. Codes packs hand-picked 9-bit codes for the broken ones, and Sample supplies the bytes
 * for the round trips. For damage the tests keep two outcomes apart: no result at all, and the
 * bytes decoded up to the bad place.
 */
#include "imaging/coding/lzw.h"

#include <gtest/gtest.h>

#include <string_view>

#include "imaging/coding/bits.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes BytesOf(std::string_view text) {
  return Bytes(text.begin(), text.end());
}

Bytes Codes(std::initializer_list<std::uint32_t> codes) {
  BitWriter writer;
  for (const std::uint32_t code : codes)
    writer.Put(code, 9);
  writer.PadToByte();
  return writer.Bytes();
}

// Long enough to fill the table several times, with runs and noise.
Bytes Sample(std::uint32_t colours) {
  Bytes sample;
  std::uint32_t random = 1;
  while (sample.size() < 60'000) {
    random = random * 1664525 + 1013904223;
    // A quarter of the numbers have both top bits clear and give a run of 0 to 511 bytes; the
    // others give a single byte.
    const std::size_t run = random >> 30 ? 1 : random >> 20 & 511;
    sample.insert(sample.end(), run, static_cast<std::uint8_t>((random >> 10) % colours));
  }
  return sample;
}

}  // namespace

TEST(Lzw, TheWorkedExampleOfTheFormat) {
  const Bytes plain = {45, 45, 45, 45, 45, 65, 45, 45, 45, 66};
  // Read as 9-bit codes from the top bit, this is 256, 45, 258, 258, 65, 259, 66, 257. The first
  // 258 names the string 45 45, which the decoder is only just completing when the code arrives.
  const Bytes coded = {0x80, 0x0B, 0x60, 0x50, 0x22, 0x0C, 0x0C, 0x85, 0x01};
  EXPECT_EQ(qvLZWDecode(coded, {}, Limits()), plain);
  EXPECT_EQ(qvLZWEncode(plain), coded);
}

TEST(Lzw, ComesBackInEveryPacking) {
  for (const LzwParameters& parameters :
       {LzwParameters{}, LzwParameters{.EarlyChange = 0},
        LzwParameters{.code_size = 8, .EarlyChange = 0, .lsb_first = true},
        LzwParameters{.code_size = 2, .EarlyChange = 0, .lsb_first = true},
        LzwParameters{.code_size = 5, .lsb_first = true}}) {
    SCOPED_TRACE(testing::Message() << parameters.code_size << parameters.EarlyChange);
    // This keeps every byte below the clear code: with a code size of 2 the bytes are 0 to 3 and
    // the clear code is 4.
    const Bytes sample = Sample(1u << parameters.code_size);
    // Every short length too: the last code's width depends on it.
    for (std::size_t size = 0; size <= sample.size(); size += size < 2000 ? 1 : 9999) {
      const Bytes plain(sample.begin(), sample.begin() + static_cast<std::ptrdiff_t>(size));
      ASSERT_TRUE(qvLZWDecode(qvLZWEncode(plain, parameters), parameters, Limits()) == plain)
          << size;
    }
  }
}

TEST(Lzw, DamagedData) {
  const struct {
    const char* what;
    Bytes data;
    std::optional<Bytes> expected;
  } cases[] = {
      {"no clear code first", Codes({65, 66, 257}), std::nullopt},
      {"nothing at all", {}, std::nullopt},
      {"no end code", Codes({256, 65, 66}), BytesOf("AB")},
      {"nothing behind the end code", Codes({256, 65, 66, 257, 67}), BytesOf("AB")},
      {"a code that can't exist yet", Codes({256, 65, 66, 300, 67}), BytesOf("AB")},
      {"a string before any byte", Codes({256, 258, 65}), BytesOf("")},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(qvLZWDecode(c.data, {}, Limits()), c.expected) << c.what;
  }
  // A mebibyte of zeros packs into little, so the limit of half that has to be applied to what
  // comes out.
  const Bytes bomb = qvLZWEncode(Bytes(1 << 20));
  EXPECT_FALSE(qvLZWDecode(bomb, {}, Limits({.single = 1 << 19})));
}
