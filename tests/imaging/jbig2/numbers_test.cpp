/*
 * Writes numbers with the arithmetic integer coder and with Huffman tables, and reads them back.
 * Each test fills a byte buffer through an encoder, finishes it by a flush or by padding, and
 * gives the bytes to a decoder that must return the same numbers in the same order. A number
 * without a value stands for out of band and is coded like the rest. The Huffman tests also check
 * which numbers and which bit patterns a table covers, and that a table cut short is refused.
 */
#include "imaging/jbig2/numbers.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

// Around every border between two ranges.
const std::vector<Jbig2Number> kNumbers = {0,
                                           3,
                                           4,
                                           -5,
                                           19,
                                           20,
                                           83,
                                           84,
                                           339,
                                           340,
                                           4435,
                                           4436,
                                           -4436,
                                           std::nullopt,
                                           -1,
                                           2,
                                           100000,
                                           -70000,
                                           std::nullopt,
                                           2'000'000'000,
                                           -2'000'000'000};

}  // namespace

TEST(Jbig2Numbers, ArithmeticCodesGoBothWays) {
  Bytes data;
  vgl_mq_encoder encoder(data);
  Jbig2Contexts contexts;
  // An ID of 9 bits needs 1 << 9 contexts, one for each beginning of an ID.
  contexts.IAID.resize(1 << 9);
  for (const Jbig2Number number : kNumbers) {
    jb2_encode_int(encoder, contexts[Jbig2Kind::IADW], number);
    // Mixed in between the numbers, so that both kinds of code must share one stream without
    // losing step.
    jb2_encode_iaid(encoder, contexts.IAID, 9, 0x155);
  }
  encoder.img_mq_flush();

  vgl_mq_decoder decoder(data);
  // The encoder has adapted its own contexts; the decoder must begin with untouched ones, as the
  // encoder did.
  Jbig2Contexts fresh;
  fresh.IAID.resize(1 << 9);
  for (const Jbig2Number number : kNumbers) {
    EXPECT_EQ(jb2_decode_int(decoder, fresh[Jbig2Kind::IADW]), number);
    EXPECT_EQ(jb2_decode_iaid(decoder, fresh.IAID, 9), 0x155u);
  }
}

// Each standard table covers a range of numbers without gaps, and wastes no codes.
TEST(Jbig2Numbers, StandardTablesAreComplete) {
  for (int table = 1; table <= 15; ++table) {
    std::vector<std::int64_t> coded;
    for (std::int64_t number = -5000; number <= 5000; ++number) {
      BitWriter bits;
      // Returns false for a number that the table has no code for. Such numbers are left out here
      // and must all lie outside the range checked below.
      if (!img_huff_standard(table).img_huff_encode(bits, number)) continue;
      coded.push_back(number);
      bits.PadToByte();
      Jbig2Bits reader(bits.Bytes());
      ASSERT_EQ(img_huff_standard(table).img_huff_decode(reader), number) << table;
      ASSERT_FALSE(reader.Failed());
    }
    ASSERT_FALSE(coded.empty());
    // With no gaps, first and last are as far apart as the count says: 0 to 5000 would be 5001
    // numbers.
    EXPECT_EQ(coded.back() - coded.front() + 1, std::int64_t(coded.size())) << table;
    // Any bits at all are some code.
    for (unsigned bits = 0; bits < 512; ++bits) {
      // Spreads nine bits over two bytes: 0x155 gives 0xAA and 0x80. The zeros behind them leave
      // enough bits for a long range.
      const Bytes data = {std::uint8_t(bits >> 1), std::uint8_t(bits << 7), 0, 0, 0, 0};
      Jbig2Bits reader(data);
      img_huff_standard(table).img_huff_decode(reader);
      EXPECT_FALSE(reader.Failed()) << table << ": " << bits;
    }
  }
}

TEST(Jbig2Numbers, ReadsTablesOfTheDatasOwn) {
  // 0 to 7 with code 0, 8 to 15 with 10, everything above with 110, out of band with 111.
  BitWriter bits;
  // Both widths are stored less one, so 3 is written as 2 and 2 as 1.
  bits.Put(1 | 2 << 1 | 1 << 4, 8);  // HTOOB, 3 bits a code length, 2 a range
  bits.Put(0, 32);
  bits.Put(16, 32);
  // Two ranges of 1 << 3 = 8 numbers lead from 0 exactly to the upper end, 16.
  for (const std::uint32_t length : {1u, 2u}) {
    bits.Put(length, 3);
    bits.Put(3, 2);
  }
  // Code lengths for everything below, everything above and out of band. Length 0 means no code,
  // which is why -1 is refused further down.
  for (const std::uint32_t length : {0u, 3u, 3u})
    bits.Put(length, 3);
  bits.PadToByte();
  const Bytes data = bits.Bytes();
  const std::optional<vgl_huff_table> table = img_huff_read_table(data);
  ASSERT_TRUE(table);

  BitWriter coded;
  const std::vector<Jbig2Number> numbers = {5, 12, 1000, std::nullopt};
  for (const Jbig2Number number : numbers)
    EXPECT_TRUE(table->img_huff_encode(coded, number));
  EXPECT_FALSE(table->img_huff_encode(coded, -1));
  coded.PadToByte();
  Jbig2Bits reader(coded.Bytes());
  EXPECT_EQ(reader.Read(4), 0b0101u);  // code 0, then 5
  reader = Jbig2Bits(coded.Bytes());
  for (const Jbig2Number number : numbers)
    EXPECT_EQ(table->img_huff_decode(reader), number);

  for (std::size_t size = 0; size < data.size(); ++size) {
    EXPECT_FALSE(img_huff_read_table(std::span(data).first(size))) << size;
  }
}
