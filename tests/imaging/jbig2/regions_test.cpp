// The coding procedures below whole JBIG2 streams, both ways.
#include <gtest/gtest.h>

#include <ctime>

#include "imaging/jbig2/halftone.h"
#include "imaging/jbig2/refine.h"
#include "tests/imaging/bitmap_picture.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

Jbig2GenericParameters Nominal(int GBTEMPLATE) {
  Jbig2GenericParameters parameters;
  parameters.GBTEMPLATE = GBTEMPLATE;
  parameters.GBAT = jb2_generic_nominal_at(GBTEMPLATE);
  return parameters;
}

// Encodes and decodes with the same parameters, which the coded data do not contain. The decoder
// gets new contexts, because those of the encoder have already adapted to the picture.
vgl_bitmap CodeAndDecode(const vgl_bitmap& picture, const Jbig2GenericParameters& parameters) {
  Bytes data;
  vgl_mq_encoder encoder(data);
  std::vector<vgl_mq_context> contexts = jb2_generic_contexts(parameters.GBTEMPLATE);
  EXPECT_TRUE(jb2_generic_encode(encoder, contexts, parameters, picture));
  encoder.img_mq_flush();

  Jbig2Work work{Limits()};
  vgl_bitmap decoded = bmp_alloc(picture.width, picture.height);
  vgl_mq_decoder decoder(data);
  contexts = jb2_generic_contexts(parameters.GBTEMPLATE);
  EXPECT_EQ(jb2_generic_decode(decoder, contexts, parameters, work, decoded), IMG_OK);
  return decoded;
}

}  // namespace

TEST(Jbig2Generic, EveryTemplateBothWays) {
  // As wide and high as the picture that it is used with below.
  const vgl_bitmap skip = RandomBitmap(61, 40, 5);
  for (int GBTEMPLATE = 0; GBTEMPLATE < 4; ++GBTEMPLATE) {
    for (const int width : {1, 8, 61, 200}) {
      const vgl_bitmap picture = PrintedBitmap(width, 40, 3);
      Jbig2GenericParameters parameters = Nominal(GBTEMPLATE);
      EXPECT_EQ(CodeAndDecode(picture, parameters), picture) << GBTEMPLATE << ' ' << width;
      // Now a row equal to the one above it can be coded by a single decision.
      parameters.TPGDON = true;
      EXPECT_EQ(CodeAndDecode(picture, parameters), picture) << GBTEMPLATE << ' ' << width;
      // One adaptive pixel on a fixed one, the others far away.
      parameters.GBAT = {{{-1, 0}, {-100, -3}, {100, -2}, {-8, 0}}};
      EXPECT_EQ(CodeAndDecode(picture, parameters), picture) << GBTEMPLATE << ' ' << width;
    }
    Jbig2GenericParameters parameters = Nominal(GBTEMPLATE);
    parameters.SKIP = &skip;
    vgl_bitmap picture = PrintedBitmap(61, 40, 4);
    vgl_bitmap keep = skip;  // skipped pixels are white
    // Makes the inverse of skip in two steps: XNOR with itself sets every pixel, and XOR with skip
    // then clears the skipped ones. The AND below whitens them in the picture, since the decoder
    // cannot learn what was there.
    img_compose(keep, skip, 0, 0, img_operator::XNOR);
    img_compose(keep, skip, 0, 0, img_operator::XOR);
    img_compose(picture, keep, 0, 0, img_operator::AND);
    EXPECT_EQ(CodeAndDecode(picture, parameters), picture) << GBTEMPLATE;
  }
}

// The quick way along white rows and the way for any adaptive pixels learn the same contexts.
TEST(Jbig2Generic, QuickAndSlowRowsAgree) {
  const vgl_bitmap picture = PrintedBitmap(333, 60, 9);
  const vgl_bitmap nothing = bmp_alloc(333, 60);
  for (int GBTEMPLATE = 0; GBTEMPLATE < 4; ++GBTEMPLATE) {
    Bytes data[2];
    for (int slow = 0; slow < 2; ++slow) {
      Jbig2GenericParameters parameters = Nominal(GBTEMPLATE);
      // An empty SKIP leaves out no pixel but is enough to keep the encoder off the quick way, so
      // the bytes of both runs must be the same.
      if (slow) parameters.SKIP = &nothing;
      vgl_mq_encoder encoder(data[slow]);
      std::vector<vgl_mq_context> contexts = jb2_generic_contexts(GBTEMPLATE);
      jb2_generic_encode(encoder, contexts, parameters, picture);
      encoder.img_mq_flush();
    }
    EXPECT_EQ(data[0], data[1]) << GBTEMPLATE;
  }
}

TEST(Jbig2Halftone, RowsWithoutCellsTakeNoTime) {
  const std::vector<Jbig2Symbol> patterns = {std::make_shared<vgl_bitmap>(bmp_alloc(1, 1))};
  Jbig2HalftoneParameters parameters;
  // No columns but 4 billion rows. Walking through the rows 20 times would take some 86 billion
  // steps, while the limit below is ten seconds of processor time.
  parameters.grid = {.HGW = 0, .HGH = 0xFFFFFFFF};
  parameters.HPATS = patterns;
  Jbig2Work work{Limits()};
  vgl_bitmap region = bmp_alloc(8, 8);
  const std::clock_t start = std::clock();
  for (int i = 0; i < 20; ++i)
    EXPECT_EQ(jb2_halftone_decode({}, parameters, work, region), IMG_OK);
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

TEST(Jbig2Generic, RefusesAdaptivePixelsThatAreNotThereYet) {
  const vgl_bitmap picture = bmp_alloc(8, 8);
  // The pixel itself, the one to its right and one in the row below: a decoder knows none of them
  // when it needs the context.
  for (const Jbig2Offset at : {Jbig2Offset{0, 0}, {1, 0}, {-1, 1}}) {
    Bytes data;
    vgl_mq_encoder encoder(data);
    std::vector<vgl_mq_context> contexts = jb2_generic_contexts(1);
    Jbig2GenericParameters parameters = Nominal(1);
    parameters.GBAT[0] = at;
    EXPECT_FALSE(jb2_generic_encode(encoder, contexts, parameters, picture));
    // Refused before anything is written, so the caller's buffer is unchanged.
    EXPECT_TRUE(data.empty());
  }
}

TEST(Jbig2Refine, BothTemplatesBothWays) {
  const vgl_bitmap picture = PrintedBitmap(75, 50, 6);
  // Pixel (x, y) of the picture is at (x - 2, y + 1) here, which the offsets 2 and -1 below tell
  // the coder. The crop starts a row above the picture and ends below it, so the reference has a
  // different size as well.
  vgl_bitmap reference = bmp_crop(picture, 2, -1, 70, 55);
  // Damages a patch of 10 by 3, so that the refinement has something to correct.
  img_compose(reference, RandomBitmap(10, 3, 7), 30, 20, img_operator::XOR);
  for (int GRTEMPLATE = 0; GRTEMPLATE < 2; ++GRTEMPLATE) {
    for (const bool TPGRON : {false, true}) {
      // Tries an adaptive pixel right beside the current one and one farther off.
      for (const Jbig2Offset at : {Jbig2Offset{-1, -1}, {-3, -2}}) {
        Jbig2RefineParameters parameters;
        parameters.GRTEMPLATE = GRTEMPLATE;
        parameters.TPGRON = TPGRON;
        parameters.GRAT = {at, at};
        parameters.GRREFERENCE = &reference;
        parameters.GRREFERENCEDX = 2;
        parameters.GRREFERENCEDY = -1;

        Bytes data;
        vgl_mq_encoder encoder(data);
        std::vector<vgl_mq_context> contexts = jb2_refine_contexts(GRTEMPLATE);
        jb2_refine_encode(encoder, contexts, parameters, picture);
        encoder.img_mq_flush();

        Jbig2Work work{Limits()};
        vgl_bitmap decoded = bmp_alloc(picture.width, picture.height);
        vgl_mq_decoder decoder(data);
        // Starts afresh, as the encoder did; contexts left over from encoding would put the
        // decoder out of step.
        contexts = jb2_refine_contexts(GRTEMPLATE);
        EXPECT_EQ(jb2_refine_decode(decoder, contexts, parameters, work, decoded), IMG_OK);
        EXPECT_EQ(decoded, picture) << GRTEMPLATE << TPGRON << int(at.x);
        // The plain picture has 75 * 50 = 3750 bits, about 469 bytes. Less than a third of that
        // shows that the reference really predicts the pixels.
        EXPECT_LT(data.size(), 150u) << "the reference was of no use";
      }
    }
  }
}
