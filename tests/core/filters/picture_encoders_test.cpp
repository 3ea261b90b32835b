/*
 * Encodes one small picture, 16 by 9 pixels, as fax, JBIG2, PNG, JPEG 2000 and JPEG and decodes it
 * again to compare. Each row goes in with extra bytes at its end, which must not show up in the
 * result. The one-bit formats get the cross, the others a grey ramp.
 */
#include "core/filters/picture_encoders.h"

#include <gtest/gtest.h>

#include "core/filters/filters.h"
#include "imaging/fax/fax.h"
#include "imaging/jpeg2000/jpeg2000.h"
#include "tests/core/test_data.h"

using namespace std::string_literals;

namespace {

TEST(PictureEncoders, TakePaddedRows) {
  constexpr int width = 16;
  constexpr int height = 9;
  // A black cross on white; each row is padded, as rows in memory are.
  std::vector<std::string> bits, grays;
  for (int y = 0; y < height; ++y) {
    // A set bit is white here. FE 7F leaves the two middle pixels black, and row 4 is black
    // throughout; the s suffix keeps its zero bytes.
    bits.push_back(y == 4 ? "\0\0pad"s : "\xFE\x7Fpad"s);
    // Row y has the grey value 20 * y, so row 4 has the 80 that is looked up below.
    grays.emplace_back(width + 3, static_cast<char>(y * 20));
  }
  struct Written : ByteSink {
    bool Write(ByteView data) override {
      bytes.insert(bytes.end(), data.begin(), data.end());
      return true;
    }
    Bytes bytes;
  };
  const auto encode = [](std::unique_ptr<Encoder> encoder, const auto& rows) {
    Written written;
    for (const std::string& row : rows)
      EXPECT_TRUE(encoder->Encode(ToBytes(row), written));
    EXPECT_TRUE(encoder->Finish(written));
    return written.bytes;
  };
  std::string plain_bits;
  for (const std::string& row : bits)
    plain_bits += row.substr(0, 2);

  const Bytes fax = encode(qvCCITTFaxEncoder(width), bits);
  const auto fax_rows = qvCCITTFaxDecode(fax, {.K = -1, .Columns = width}, Limits());
  EXPECT_EQ(Text(fax_rows.value().bits), plain_bits);

  const Bytes jbig2 = encode(qvJBIG2Encoder({.width = width, .height = height}), bits);
  vgl_jbig2_decoder jbig2_decoder;
  EXPECT_TRUE(jbig2_decoder.img_jbig2_dec_feed(jbig2));
  vgl_bitmap page = jbig2_decoder.img_jbig2_dec_get_page(0);
  // JBIG2 sets the bit for black, so the page is inverted before it is compared.
  for (std::uint8_t& byte : page.bits)
    byte = static_cast<std::uint8_t>(~byte);
  EXPECT_EQ(Text(page.bits), plain_bits);

  PngImage header;
  header.width = width;
  header.height = height;
  header.components = 1;
  PngImage png;
  const Bytes png_file = encode(qvPNGEncoder(header), grays);
  ASSERT_EQ(img_png_decode(png_file, png, Limits()), IMG_OK);
  EXPECT_EQ(png.samples[4 * width], 80);

  const Bytes jpx = encode(qvJPXEncoder(10, width, height, true), grays);
  GrayImage jpx_image;
  ASSERT_EQ(img_jp2_decode_grey(jpx, jpx_image, Limits()), IMG_OK);
  EXPECT_EQ(jpx_image.samples[4 * width], 80);

  const Bytes jpeg = encode(
      qvDCTEncoder({.width = width, .height = height, .components = 1, .quality = 90}), grays);
  const Bytes samples =
      qvFilterDecodeChain(jpeg, static_cast<std::uint32_t>(FilterId::DCT), {}, Limits()).value();
  // A short result must stop the test here, because index 4 * 16 = 64 is read next. JPEG loses a
  // little, hence the tolerance of 8; the two formats before must be exact.
  ASSERT_EQ(samples.size(), static_cast<std::size_t>(width * height));
  EXPECT_NEAR(samples[4 * width], 80, 8);
}

}  // namespace
