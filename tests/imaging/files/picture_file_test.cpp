/*
 * Reads pictures in several file formats, checks their size, colours and coding, and patches bytes
 * in some of them to reach rarer cases. The stored pictures named in the first table have four
 * plain quarters, so Quarters can reduce each to four colours whatever its pixel format. Read
 * expects success, so tests of failure call the img_ functions themselves. Put patches a file in
 * place at offsets fixed by its format.
 */
#include "imaging/files/picture_file.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "imaging/files/gif_writer.h"
#include "tests/imaging/files/png_file.h"
#include "tests/support/files.h"

namespace {

using Bytes = std::vector<std::uint8_t>;
using Colours = std::vector<std::uint32_t>;
constexpr std::uint32_t red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, white = 0xFFFFFF;

Bytes Data(std::string_view name) {
  return ReadFileBytes(TestFile("tests/imaging/data/" + std::string(name)));
}

// Gives 0xRRGGBB. A picture with more than one component is taken to have at least three, of one
// byte each.
std::uint32_t Pixel(const PictureFile& picture, int x, int y) {
  const std::uint8_t* row = picture.samples.data() + picture.Stride() * y;
  if (const int count = picture.Components(); count > 1) {
    return row[x * count] << 16 | row[x * count + 1] << 8 | row[x * count + 2];
  }
  const int bit = x * picture.bits;
  // Samples are packed from the top bit down: with 2 bits and x = 5, bit is 10, so byte 1 is
  // shifted right by 4 and masked with 3.
  const int index = row[bit / 8] >> (8 - picture.bits - bit % 8) & ((1 << picture.bits) - 1);
  // Without a palette the index counts as an 8-bit grey, so 0x55 gives 0x555555. With one, the
  // mask drops the top byte, and at() throws for an index beyond the end.
  return picture.palette.empty() ? index * 0x010101 : picture.palette.at(index) & 0xFFFFFF;
}

// The colours of the four quarters of a picture of 10 x 6 pixels; 1 for one that is not plain.
Colours Quarters(const PictureFile& picture) {
  Colours colours = {Pixel(picture, 0, 0), Pixel(picture, 9, 0), Pixel(picture, 0, 5),
                     Pixel(picture, 9, 5)};
  for (int y = 0; y < 6; ++y) {
    for (int x = 0; x < 10; ++x) {
      // 0 is top left, 1 top right, 2 bottom left and 3 bottom right: (7, 4) gives 1 + 2 = 3.
      std::uint32_t& colour = colours[(x >= 5) + 2 * (y >= 3)];
      if (Pixel(picture, x, y) != colour) colour = 1;
    }
  }
  return colours;
}

PictureFile Read(std::span<const std::uint8_t> file, const PictureFileOptions& options = {}) {
  PictureFile picture;
  // EXPECT, because ASSERT can't stand in a function that returns a value; after a failure the
  // caller still gets the picture as it is.
  EXPECT_EQ(img_read_picture(file, picture, Limits(), options), IMG_OK);
  return picture;
}

void Put(Bytes& file, std::size_t at, std::initializer_list<std::uint8_t> bytes) {
  // Overwrites and never lengthens the file, so the bytes must fit between at and its end.
  std::copy(bytes.begin(), bytes.end(), file.begin() + static_cast<std::ptrdiff_t>(at));
}

}  // namespace

TEST(PictureFile, FilesOfOtherPrograms) {
  const Colours chess = {white, 0, 0, white};
  const struct {
    const char* file;
    Colours quarters;
    PictureCoding coding;
  } cases[] = {
      {"quad1.bmp", chess, PictureCoding::None},
      {"quad4.bmp", {red, green, blue, white}, PictureCoding::None},
      {"quad24.bmp", {red, green, blue, white}, PictureCoding::None},
      {"quad_os2.bmp", {red, green, blue, white}, PictureCoding::None},
      {"quad_runs.bmp", {red, green, blue, white}, PictureCoding::None},
      {"quad565.bmp", {red, green, blue, white}, PictureCoding::None},
      {"quad_tiled.tif", {red, green, blue, white}, PictureCoding::Flate},
      {"quad_big_endian.tif", {red, green, blue, white}, PictureCoding::Flate},  // 16 bits
      {"interlaced.gif", {red, green, blue, white}, PictureCoding::Lzw},
      {"gray2.png", {0, 0x555555, 0xAAAAAA, white}, PictureCoding::Flate},
      {"quad_lzw.tif", {red, green, blue, white}, PictureCoding::Lzw},
      {"pages.tif", chess, PictureCoding::None},     // 0 means white
      {"fax_pages.tif", chess, PictureCoding::Fax},  // the same, in two dimensions
      {"fax_black.tif", chess, PictureCoding::Fax},  // 0 means black
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    const PictureFile picture = Read(Data(c.file));
    ASSERT_TRUE(picture.width == 10 && picture.height == 6);
    EXPECT_EQ(Quarters(picture), c.quarters);
    EXPECT_EQ(picture.coding, c.coding);
  }
  // JPEG strips share tables that stand apart.
  const std::uint32_t top_left = Pixel(Read(Data("quad_jpeg.tif")), 1, 1);
  // JPEG doesn't keep colours exactly, so a strong red with little green is enough.
  EXPECT_TRUE(top_left >> 16 > 200 && (top_left >> 8 & 0xFF) < 50) << top_left;
}

TEST(PictureFile, PagesOfATiffFile) {
  Bytes file = Data("fax_pages.tif");
  EXPECT_TRUE(Read(file).more_frames);
  const PictureFile second = Read(file, {.frame = 1});  // its bits come the other way round
  EXPECT_FALSE(second.more_frames);
  EXPECT_EQ(Quarters(second), (Colours{white, 0, 0, white}));
  PictureFile picture;
  EXPECT_EQ(img_read_tiff(file, 2, picture, Limits()), IMG_END_OF_FILE);

  // The first page names itself as the next one.
  const std::size_t first = file[4] | file[5] << 8;
  // A directory is a 2-byte count, 12 bytes for each entry, then the offset of the next directory.
  // With 10 entries at offset 8, that offset stands at 8 + 2 + 120 = 130.
  const std::size_t next = first + 2 + 12 * file[first];
  Put(file, next, {file[4], file[5], 0, 0});
  // A directory that was already visited has to end the chain, or a caller going from page to page
  // would never finish.
  EXPECT_FALSE(Read(file).more_frames);
  EXPECT_EQ(img_read_tiff(file, 1, picture, Limits()), IMG_END_OF_FILE);
}

TEST(PictureFile, GifPalettesAndTransparency) {
  Bytes file = Data("interlaced.gif");
  const PictureFile picture = Read(file);
  ASSERT_GE(picture.transparent, 0);
  EXPECT_EQ(picture.palette.at(picture.transparent) & 0xFFFFFF, green);

  // The same colours as the picture's own table, in place of the screen's.
  const Bytes table(file.begin() + 13, file.begin() + 13 + 12);
  // 13 bytes of header and screen, four colours of 3 bytes, then the 8-byte extension that names
  // the transparent colour.
  const std::size_t descriptor = 13 + 12 + 8;
  ASSERT_EQ(file[descriptor], ',');
  // The top bit announces a table of the picture's own, and the 1 gives it 2 << 1 = 4 colours. The
  // other bits, such as the one for interlacing, stay as they were.
  file[descriptor + 9] |= 0x80 | 1;
  file.insert(file.begin() + descriptor + 10, table.begin(), table.end());
  // With the screen's table all black, the right colours can only come from the new one.
  std::fill_n(file.begin() + 13, 12, 0);
  EXPECT_EQ(Quarters(Read(file)), (Colours{red, green, blue, white}));

  file[13 + 12 + 6] = 200;  // the transparent colour is none of the table's
  // 200 lies beyond the four colours; the result must still be an index that the palette has.
  EXPECT_EQ(Read(file).transparent, 0);
}

TEST(PictureFile, AGifFrameLiesOnItsScreen) {
  Bytes file = Data("interlaced.gif");  // 10 x 6
  Put(file, 6, {14, 0, 9, 0});
  const std::size_t descriptor = 13 + 12 + 8;
  // Left and top, low byte first: the frame now covers x from 3 to 12 and y from 2 to 7.
  Put(file, descriptor + 1, {3, 0, 2, 0});
  const PictureFile picture = Read(file);
  ASSERT_TRUE(picture.width == 14 && picture.height == 9);
  EXPECT_EQ(Pixel(picture, 3, 2), red);
  EXPECT_EQ(Pixel(picture, 12, 7), white);
  // One pixel above, one left, one right and one below the frame, as y * 14 + x with a byte for
  // each pixel.
  for (const std::size_t outside : {0 * 14 + 3, 2 * 14 + 2, 2 * 14 + 13, 8 * 14 + 12})
    EXPECT_EQ(picture.samples[outside], picture.transparent);
}

TEST(PictureFile, PackedDataCanStayAsItIs) {
  const Bytes jpeg = Data("progressive.jpg");
  const PictureFile photo = Read(jpeg, {.keep_encoded = true});
  // A JPEG file is passed on whole; of the PNG file below only the compressed rows are.
  EXPECT_EQ(photo.encoded, jpeg);
  EXPECT_TRUE(photo.samples.empty());
  EXPECT_EQ(photo.width, 24);

  PngImage header;
  header.width = 3;
  header.height = 2;
  header.components = 1;
  header.palette = {0xFF000000 | red, 0xFF000000 | green};
  header.samples = {0, 1, 0, 1, 0, 1};
  const PictureFile sign = Read(PngFile(header), {.keep_encoded = true});
  EXPECT_EQ(sign.palette, header.palette);
  Bytes rows(100);
  // uncompress reads the room from size and leaves the unpacked length there.
  uLongf size = rows.size();
  ASSERT_EQ(uncompress(rows.data(), &size, sign.encoded.data(), sign.encoded.size()), Z_OK);
  rows.resize(size);
  EXPECT_EQ(rows, (Bytes{0, 0, 1, 0, 0, 1, 0, 1}));  // each row behind its predictor

  // An interlaced one can't.
  const PictureFile drawing = Read(Data("palette_interlaced.png"), {.keep_encoded = true});
  EXPECT_TRUE(drawing.encoded.empty());
  EXPECT_FALSE(drawing.samples.empty());
}

TEST(PictureFile, SamplesOfPngFilesComeInEightBits) {
  PngImage header;
  header.width = 2;
  header.height = 1;
  header.components = 2;
  header.bits = 16;
  // Grey and alpha in turn, high byte first. The low bytes, 99, are dropped, and each grey is
  // repeated for red, green and blue.
  header.samples = {1, 99, 2, 99, 3, 99, 4, 99};
  const PictureFile picture = Read(PngFile(header));
  EXPECT_EQ(picture.colours, PictureColours::RGBA);
  EXPECT_EQ(picture.samples, (Bytes{1, 1, 1, 2, 3, 3, 3, 4}));
}

TEST(PictureFile, GifDataNeedNotBeginWithAClearCode) {
  // Codes have three bits here and fill bytes from the lowest bit: 0x51 is 01 010 001, so 1, then
  // 2. The leftover 01 takes the next byte's low 1 in front and becomes 101, the end code 5.
  const Bytes file = {'G', 'I', 'F',  '8',  '9', 'a', 2, 0, 1, 0, 0, 0, 0,  // no palette
                      ',', 0,   0,    0,    0,   2,   0, 1, 0, 0,           // 2 x 1 pixels
                      2,   2,   0x51, 0x01, 0,   ';'};                      // codes 1, 2, end
  EXPECT_EQ(Read(file).samples, (Bytes{1, 2}));
}

TEST(PictureFile, OurGifFiles) {
  // 3 x 2 pixels; the lower row comes first.
  const Bytes rows = {0, 1, 2, 0, 2, 1, 0, 0};
  const Colours palette = {red, green, blue};
  Bytes file;
  ASSERT_EQ(BmpToGif(3, 2, 8, rows, palette, file), IMG_OK);
  // The low bits hold 1 for 2 << 1 = 4: three colours are rounded up, and the fourth comes back
  // black.
  EXPECT_EQ(file[10], 0x80 | 7 << 4 | 1);  // four colours
  EXPECT_EQ(file.back(), ';');
  PictureFile picture = Read(file);
  EXPECT_EQ(picture.samples, (Bytes{2, 1, 0, 0, 1, 2}));
  EXPECT_EQ(picture.palette,
            (Colours{0xFF000000 | red, 0xFF000000 | green, 0xFF000000 | blue, 0xFF000000}));

  ASSERT_EQ(BmpToGif(8, 1, 1, Bytes{0x40, 0, 0, 0}, Colours{0, white}, file), IMG_OK);
  EXPECT_EQ(Read(file).samples, (Bytes{0, 1, 0, 0, 0, 0, 0, 0}));

  // More colours in the pixels than in the palette; more pixels than there are.
  ASSERT_EQ(BmpToGif(4, 1, 8, Bytes{0, 9, 0, 0}, palette, file), IMG_OK);
  // Index 9 needs four bits, so the code size can't be taken from the three palette colours alone.
  EXPECT_EQ(Read(file).samples, (Bytes{0, 9, 0, 0}));
  EXPECT_EQ(BmpToGif(4, 2, 8, Bytes(4), palette, file), IMG_INVALID_ARGUMENT);
}

TEST(PictureFile, WhatIsNoPictureSaysSo) {
  PictureFile picture;
  const auto status = [&](Bytes file, std::size_t at = 0,
                          std::initializer_list<std::uint8_t> bytes = {}) {
    Put(file, at, bytes);
    return img_read_picture(file, picture, Limits({.single = 1 << 20}));
  };
  EXPECT_EQ(status({}), IMG_UNSUPPORTED);
  EXPECT_EQ(status(Bytes(100, 'x')), IMG_UNSUPPORTED);
  EXPECT_EQ(status(Data("quad24.bmp"), 14, {100}), IMG_UNSUPPORTED);           // nobody's header
  // 65,536 pixels of 3 bytes in 6 rows are 1,179,648 bytes, above the limit of 1,048,576.
  EXPECT_EQ(status(Data("quad24.bmp"), 18, {0, 0, 1, 0}), IMG_OUT_OF_MEMORY);  // width
  // A width of 256 needs only 4,608 bytes, which the limit allows but the file doesn't have.
  EXPECT_EQ(status(Data("quad24.bmp"), 18, {0, 1}), IMG_END_OF_FILE);
  EXPECT_EQ(status(Data("quad24.bmp"), 18, {0, 0, 0, 0x80}), IMG_UNSUPPORTED);
  for (const char* name : {"quad4.bmp", "interlaced.gif", "quad_lzw.tif", "fax_pages.tif",
                           "quad_runs.bmp", "quad_tiled.tif", "quad_planes.tif"}) {
    const Bytes file = Data(name);
    // No particular status is asked for at each length; the calls only have to come back.
    for (std::size_t size = 0; size < file.size(); ++size) {
      img_read_picture(std::span(file).first(size), picture, Limits());
    }
  }
}
