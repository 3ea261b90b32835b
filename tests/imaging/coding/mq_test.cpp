/*
 * Compares the arithmetic coder with a known stream in both directions, then compares the run
 * functions with single decisions. The context is adaptive state that the caller holds, so encoder
 * and decoder must start from the same value and go through the same decisions in the same order.
 */
#include "imaging/coding/mq.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

using Bytes = std::vector<std::uint8_t>;

}  // namespace

// The worked example of the standard (H.2): 256 decisions under one context.
TEST(Mq, CodesTheWorkedExampleByteForByte) {
  const Bytes decisions = {0x00, 0x02, 0x00, 0x51, 0x00, 0x00, 0x00, 0xC0, 0x03, 0x52, 0x87,
                           0x2A, 0xAA, 0xAA, 0xAA, 0xAA, 0x82, 0xC0, 0x20, 0x00, 0xFC, 0xD7,
                           0x9E, 0xF6, 0xBF, 0x7F, 0xED, 0x90, 0x4F, 0x46, 0xA3, 0xBF};
  const Bytes code = {0x84, 0xC7, 0x3B, 0xFC, 0xE1, 0xA1, 0x43, 0x04, 0x02, 0x20,
                      0x00, 0x00, 0x41, 0x0D, 0xBB, 0x86, 0xF4, 0x31, 0x7F, 0xFF,
                      0x88, 0xFF, 0x37, 0x47, 0x1A, 0xDB, 0x6A, 0xDF, 0xFF, 0xAC};
  Bytes encoded;
  vgl_mq_encoder encoder(encoded);
  vgl_mq_context context = 0;
  // Decisions are taken from the top bit of each byte down: i = 10 is bit 5 of byte 1.
  for (int i = 0; i < 256; ++i)
    encoder.img_mq_encode(context, decisions[i / 8] >> (7 - i % 8) & 1);
  encoder.img_mq_flush();
  EXPECT_EQ(encoded, code);

  // Writers that leave out the end marker lose nothing by it.
  for (const std::size_t size : {code.size(), code.size() - 2}) {
    vgl_mq_decoder decoder{std::span(code).first(size)};
    // Encoding has changed the context, and so does each pass of this loop; decoding has to start
    // from 0 again.
    context = 0;
    Bytes decoded(decisions.size());
    for (int i = 0; i < 256; ++i) {
      decoded[i / 8] |= std::uint8_t(decoder.img_mq_decode(context) << (7 - i % 8));
    }
    EXPECT_EQ(decoded, decisions);
  }
}

TEST(Mq, EndsEmptyCodeWithAMarker) {
  Bytes encoded;
  vgl_mq_encoder(encoded).img_mq_flush();
  EXPECT_EQ(encoded, (Bytes{0xFF, 0x7F, 0xFF, 0xAC}));
}

// Runs are only a quicker way to code and decode single decisions.
TEST(Mq, RunsEqualSingleDecisions) {
  constexpr std::uint32_t kRun = 100'000;
  Bytes single;
  Bytes run;
  for (Bytes* output : {&single, &run}) {
    vgl_mq_encoder encoder(*output);
    vgl_mq_context context = 0;
    for (const int bit : {0, 1, 0, 0})
      encoder.img_mq_encode(context, bit);
    if (output == &run) {
      encoder.EncodeRun(context, kRun);
    } else {
      // The low bit of the context is the value that EncodeRun repeats, so this loop codes the
      // same decisions one at a time.
      for (std::uint32_t i = 0; i < kRun; ++i)
        encoder.img_mq_encode(context, context & 1);
    }
    encoder.img_mq_encode(context, 1);
    encoder.img_mq_flush();
  }
  EXPECT_EQ(single, run);

  vgl_mq_decoder decoder(run);
  vgl_mq_context context = 0;
  for (const int bit : {0, 1, 0, 0})
    EXPECT_EQ(decoder.img_mq_decode(context), bit);
  std::uint32_t taken = 0;
  for (std::uint32_t done = 0; done < kRun;) {
    // TakeRun counts in groups of 8 and is asked for no more than the whole groups left, so that
    // it can't swallow the final 1. When it returns 0, the single decision below moves the loop
    // on.
    const std::uint32_t quiet = decoder.TakeRun(context, (kRun - done) / 8, 8) * 8;
    taken += quiet;
    done += quiet;
    if (done < kRun) {
      ASSERT_EQ(decoder.img_mq_decode(context), 0) << done;
      ++done;
    }
  }
  EXPECT_GT(taken, kRun * 9 / 10);
  EXPECT_EQ(decoder.img_mq_decode(context), 1);
}
