/*
 * Checks how qvPDFImage decodes, masks, draws and encodes pictures, by comparing pixels with those
 * of the page drawn elsewhere or with values worked out by hand. Helpers at the top make sample
 * bytes and run them through a coder; the bytes then go into a page's objects or straight into an
 * image through MakeImage. Draw opens the image's rows, mask and matte and paints them on an 8 by
 * 8 canvas, one sample to a pixel, so its result can be compared pixel by pixel. Later tests skip
 * the page and read the rows directly, to check rewinding, palettes, limits and the choice of
 * filter.
 */
#include "colorspace/images/image.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "core/filters/filters.h"
#include "imaging/fax/fax.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jpeg/jpeg.h"
#include "imaging/jpeg2000/jpeg2000.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "tests/colorspace/both_pages.h"
#include "tests/support/files.h"

namespace {

// Eight pixels of one bit fill exactly one byte, so Samples(8) is a whole picture without padding
// at the row ends. The dictionaries below spell the 8 out as text and have to change along with
// this.
constexpr int size = 8;
constexpr int zoom = 5;  // elsewhere, so that pixels stay squares

std::string Text(std::span<const std::uint8_t> bytes) {
  return {bytes.begin(), bytes.end()};
}

// Bytes that differ from pixel to pixel, so that a wrong order shows.
std::string Samples(int count) {
  std::string samples;
  // The second term grows by 11 every 24 bytes, the length of a row of eight RGB pixels, so rows
  // aren't plain continuations of each other. Byte 7 is 259, stored as 3; byte 24 is 888 + 11 =
  // 899, stored as 131.
  for (int i = 0; i < count; ++i)
    samples += static_cast<char>(i * 37 + i / 24 * 11);
  return samples;
}

// Something with areas, for the coders that lose details.
std::string SmoothSamples(int components) {
  std::string samples;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      // With three components the largest value is 40 + 70 + 84 + 40 = 234 and with four it is
      // 254, so nothing wraps and the areas stay smooth. A fifth component reaches 274 in the last
      // corner, which is stored as 18.
      for (int c = 0; c < components; ++c)
        samples += static_cast<char>(40 + 10 * x + 12 * y + 20 * c);
    }
  }
  return samples;
}

std::string Flate(std::string_view data) {
  return Text(
      qvFlateEncodeBuffer({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()}));
}

// Returns a whole JPEG file of SmoothSamples. The encoder passes its output on in pieces, which
// the callback strings together in data; hence data is returned only after Finish.
std::string Jpeg(int components) {
  const std::string samples = SmoothSamples(components);
  std::string data;
  JpegEncoder encoder({.width = size, .height = size, .components = components, .quality = 100},
                      [&](std::span<const std::uint8_t> bytes) {
                        data += Text(bytes);
                        return true;
                      });
  // Bytes in a row: 8 for gray and 24 for RGB. The same number is the step from one row's start to
  // the next in samples.
  const auto row = static_cast<std::size_t>(size * components);
  for (std::size_t y = 0; y < size; ++y)
    encoder.AddRow({reinterpret_cast<const std::uint8_t*>(&samples[y * row]), row});
  encoder.Finish();
  return data;
}

// Takes no number of components: rows are always 24 bytes, three for each pixel.
std::string Jpeg2000() {
  vgl_jp2_writer writer;
  writer.img_jp2_enc_start(10, size, size, false);
  const std::string samples = SmoothSamples(3);
  for (std::size_t y = 0; y < size; ++y)
    writer.img_jp2_enc_add_row(
        {reinterpret_cast<const std::uint8_t*>(&samples[y * size * 3]), size * 3});
  std::vector<std::uint8_t> file;
  writer.img_jp2_enc_finish(file);
  return Text(file);
}

// The same eight bytes that the tests store uncoded as a picture of one bit per pixel, so the fax
// and JBIG2 cases show the pattern of the plain ones.
vgl_bitmap Bitmap() {
  vgl_bitmap bitmap{size, size, {}};
  for (const char byte : Samples(size))
    bitmap.bits.push_back(static_cast<std::uint8_t>(byte));
  return bitmap;
}

std::string Fax() {
  std::string data;
  FaxEncoder encoder(size, [&](std::span<const std::uint8_t> bytes) {
    data += Text(bytes);
    return true;
  });
  // Kept in a variable for the whole loop, because AddRow is given a pointer into its bits. One
  // byte is a full row here.
  const vgl_bitmap bitmap = Bitmap();
  for (int y = 0; y < size; ++y)
    encoder.AddRow({bitmap.Row(y), 1});
  encoder.Finish();
  return data;
}

// Each row with its PNG filter: the difference to the left, and to the row above.
std::string Predicted(const std::string& samples, std::size_t row, std::size_t pixel) {
  // Even rows get the tag 1 (difference to the left) and odd rows the tag 2 (difference to the row
  // above). Row 0 is even, so no row ever looks for one above the first. The parameter row is the
  // bytes in a row without the tag, pixel the bytes in a pixel.
  std::string data;
  for (std::size_t at = 0; at < samples.size(); ++at) {
    const std::size_t y = at / row;
    if (at % row == 0) data += y % 2 ? '\2' : '\1';
    const std::size_t back = y % 2 ? row : pixel;
    // The first pixel of an even row has nothing to its left and is stored as it is. With three
    // bytes per pixel, byte 2 is kept and byte 3 becomes samples[3] - samples[0], which is 111 - 0
    // for Samples. Differences below zero wrap around in the byte, as PNG filters expect.
    const bool has_neighbour = y % 2 || at % row >= pixel;
    data += static_cast<char>(samples[at] - (has_neighbour ? samples[at - back] : 0));
  }
  return data;
}

// Returns the pixels row after row, so that pixel x, y is at y * 8 + x. The canvas begins white,
// which is what shows wherever a mask or stencil leaves the picture out.
std::vector<std::uint32_t> Draw(const qvPDFImage& image, const qvResourceMap& resources) {
  qvCanvas canvas(size, size, 0xFFFFFFFF);
  // These own what DrawPicture gets as bare pointers, so they have to live until it returns. A
  // picture without a mask or matte passes none.
  const auto rows = image.OpenRows(&resources);
  const auto mask = image.OpenMask(&resources);
  const auto matte = image.GetMatte(&resources);
  canvas.DrawPicture({.rows = rows.get(),
                      .mask = mask.get(),
                      .placement = qvMatrix::Scale(size, size),
                      .stencil = image.IsStencil(),
                      .matte = matte ? std::optional(qvSwapRedAndBlue(*matte)) : std::nullopt},
                     {.color = 0xFF2060A0});
  std::vector<std::uint32_t> pixels;
  for (int y = 0; y < size; ++y)
    pixels.insert(pixels.end(), canvas.Row(y).begin(), canvas.Row(y).end());
  return pixels;
}

// One picture of the page: the keys that follow its width and height, its data as already coded by
// the filter named, and the largest ColorDistance accepted for a pixel. Coders that lose details
// need a larger one than the usual 2.
struct Case {
  std::string keys;
  std::string data;
  std::string filter = {};
  int tolerance = 2;
};

TEST(Image, PicturesLookAsElsewhere) {
  const std::string gray = "/ColorSpace/DeviceGray";
  const std::string rgb = "/ColorSpace/DeviceRGB";
  const std::string b1 = "/BitsPerComponent 1", b8 = "/BitsPerComponent 8";
  // Objects 5 to 8
  const std::string stencil =
      HexStream("/Subtype/Image/Width 8/Height 8/ImageMask true" + b1, Samples(8));
  // A soft mask whose opacity rises from 40 to 194 across the picture, so both its direction and
  // its strength show.
  const std::string opacity =
      HexStream("/Subtype/Image/Width 8/Height 8" + gray + b8, SmoothSamples(1));
  // Every sample of this mask is 0x80, about half opaque. The picture that uses it is 0x40
  // throughout, mixed with the matte beforehand; undoing that for red gives about 0.1 + (0.251 -
  // 0.1) / 0.502 = 0.4.
  const std::string matted = HexStream(
      "/Subtype/Image/Width 8/Height 8/Matte[0.1 0 0.2]" + gray + b8, std::string(64, '\x80'));
  // Copies the lower of the two inputs to the top: inks a and b become red a, green b and blue a.
  // Swapped inks would therefore change the colour.
  const std::string inks =
      HexStream("/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]", "{1 index}");
  // The lengths follow from the format: RGB with 4 bits takes 12 bytes a row and 96 in all, two
  // bits per pixel take 16, two inks of 8 bits take 128. In the colour key case, samples from 0 to
  // 100 are left out, so 0, 37 and 74 vanish and 111 is painted. A null in DecodeParms belongs to
  // the filter that comes before the tested one.
  const Case cases[] = {
      {gray + b8, Samples(64)},
      {gray + b1, Samples(8)},
      {gray + b1 + "/Decode[1 0]", Samples(8)},
      {rgb + b8, Samples(64 * 3)},
      {rgb + "/BitsPerComponent 4/Decode[1 0 0 0.5 0 1]", Samples(96)},
      {rgb + "/BitsPerComponent 16", Samples(64 * 6)},
      {"/ColorSpace[/Indexed/DeviceRGB 3<000000FF00000080FF20F020>]/BitsPerComponent 2",
       Samples(16)},
      {"/ColorSpace[/DeviceN[/A/B]/DeviceRGB 8 0 R]" + b8, Samples(128)},
      {"/ImageMask true" + b1, Samples(8)},
      {"/ImageMask true/Decode[1 0]" + b1, Samples(8)},
      {rgb + b8 + "/Mask 5 0 R", Samples(192)},
      {gray + b8 + "/Mask[0 100]", Samples(64)},
      {rgb + b8 + "/SMask 6 0 R", Samples(192)},
      {rgb + b8 + "/SMask 7 0 R", std::string(192, '\x40')},
      {rgb + b8, Flate(Samples(192)), "/FlateDecode"},
      {rgb + b8 + "/DecodeParms[null<</Predictor 15/Colors 3/Columns 8>>]",
       Flate(Predicted(Samples(192), 24, 3)), "/FlateDecode"},
      {gray + b8, Jpeg(1), "/DCTDecode", 3},
      {rgb + b8, Jpeg(3), "/DCTDecode", 6},
      {"", Jpeg2000(), "/JPXDecode", 3},
      {gray + b1 + "/DecodeParms[null<</K -1/Columns 8>>]", Fax(), "/CCITTFaxDecode"},
      {gray + b1, Text(img_jbig2_encode(Bitmap(), Jbig2Coding::Arithmetic)), "/JBIG2Decode"},
  };
  // The order matters, since the keys above refer to these by number: 5 for the stencil, 6 for the
  // opacity, 7 for the matted mask and 8 for the function. Pictures may only be added after them.
  std::vector<std::string> objects = {stencil, opacity, matted, inks};
  std::string names = "/XObject<<";
  // The fill colour for the stencils. It is the colour that Draw passes: 0x20, 0x60 and 0xA0
  // divided by 255.
  std::string content = "0.125 0.376 0.627 rg ";
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    const std::string number = std::to_string(i);
    objects.push_back(HexStream("/Subtype/Image/Width 8/Height 8" + cases[i].keys, cases[i].data,
                                cases[i].filter));
    // Numbers of the page's objects start at 5, so the one just added has the size of the list
    // plus 4. The first picture is the fifth in the list and becomes 9.
    names += "/I" + number + " " + std::to_string(objects.size() + 4) + " 0 R";
    // Each picture is scaled to 40 by 40 and moved right by 40 for each one before it, between q
    // and Q so that the moves don't add up.
    content += "q 40 0 0 40 " + std::to_string(zoom * size * i) + " 0 cm/I" + number + " Do Q ";
  }
  const BothPages page(zoom * size * int(std::size(cases)), zoom * size, names + ">>", content,
                       objects);
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    const auto* image = page.Find<qvPDFImage>("I" + std::to_string(i), ResourceType::XObject);
    ASSERT_TRUE(image);
    const std::vector<std::uint32_t> pixels = Draw(*image, page.Resources());
    for (int at = 0; at < size * size; ++at) {
      // Looks at the middle of the 5 by 5 square that a sample covers on the page, away from
      // blurred edges. For picture 1 and pixel 10, that is x = (8 + 2) * 5 + 2 = 52 and y = 1 * 5
      // + 2 = 7.
      const std::uint32_t other = page.DrawnElsewhere().At(
          (int(i) * size + at % size) * zoom + zoom / 2, at / size * zoom + zoom / 2);
      ASSERT_LE(ColorDistance(pixels[std::size_t(at)], other), cases[i].tolerance)
          << cases[i].keys << cases[i].filter << " pixel " << at << std::hex << ' '
          << pixels[std::size_t(at)] << ' ' << other;
    }
  }
}

// Builds an image without a page. The keys are a whole dictionary with its brackets, and data must
// already be coded with Flate, because that filter is set for every picture; parameters is the
// dictionary that goes with the filter.
qvRef<qvPDFImage> MakeImage(std::string_view keys, const std::string& data,
                            std::string_view parameters = {}) {
  auto image = qvMakeRef<qvPDFImage>();
  image->ReadText(keys);
  qvPDFCoreObject filter_parameters;
  filter_parameters.ReadText(parameters);
  image->GetBody().SetEncodedData({data.begin(), data.end()}, qvVariant::Name("FlateDecode"),
                                  filter_parameters.GetContent());
  return image;
}

TEST(Image, LargePicturesAreDecodedWhileTheyAreRead) {
  constexpr int width = 300, height = 500;
  // 150000 bytes, far more than the other pictures have. Their rows use both PNG tags although the
  // dictionary says Predictor 12: the tag in each row decides, not the exact number.
  const std::string samples = Samples(width * height);
  const auto image =
      MakeImage("<</Subtype/Image/Width 300/Height 500/ColorSpace/DeviceGray/BitsPerComponent 8>>",
                Flate(Predicted(samples, width, 1)), "<</Predictor 12/Columns 300>>");
  const auto rows = image->OpenRows();
  ASSERT_TRUE(rows);
  ASSERT_EQ(rows->GetFormat(), qvPictureRows::Format::Gray);
  std::vector<std::uint8_t> row(width);
  // The second pass must give the same bytes after Rewind. Odd rows are stored as differences to
  // the row above, so a decoder that kept its last row or its place in the data would go wrong
  // here.
  for (int pass = 0; pass < 2; ++pass) {
    std::string all;
    while (rows->ReadRow(row))
      all += Text(row);
    // Compared inside EXPECT_TRUE, so a failure doesn't print both strings in full.
    EXPECT_TRUE(all == samples);
    rows->Rewind();
  }
}

TEST(Image, AMaskThatIsNoStencilIsOpaqueWhereItIsWhite) {
  const std::string keys =
      "/Subtype/Image/Width 8/Height 8/ColorSpace/DeviceGray/BitsPerComponent 1";
  // The mask becomes object 5 and the black picture 6. In each row of the mask, 0xF0 makes the
  // left four pixels white and the right four black: pixel 0 shows the black picture, pixel 7 the
  // white canvas. A stencil used as a mask works the other way round, hiding where its bits are 1.
  const BothPages page(8, 8, "/XObject<</I 6 0 R>>", "",
                       {HexStream(keys, std::string(8, '\xF0')),
                        HexStream(keys + "/Mask 5 0 R", std::string(8, '\0'))});
  const auto pixels = Draw(*page.Find<qvPDFImage>("I", ResourceType::XObject), page.Resources());
  EXPECT_EQ(pixels[0], 0xFF000000);
  EXPECT_EQ(pixels[7], 0xFFFFFFFF);
}

TEST(Image, JpegDataIsDecodedNoLargerThanItIsWanted) {
  const std::string data = Jpeg(1);
  // Asking for a reduction by 4 turns 8 pixels a row into 2.
  const auto rows = qvPDFImage::MakeFromJpeg({data.begin(), data.end()})->OpenRows(nullptr, 4);
  ASSERT_EQ(rows->Width(), 2);
  std::uint8_t row[2];
  ASSERT_TRUE(rows->Rewind() && rows->ReadRow(row));
  // The second pixel stands for columns 4 to 7 and rows 0 to 3, whose middle is x = 5.5 and y =
  // 1.5. SmoothSamples gives 40 + 10 * 5.5 + 12 * 1.5 = 113 there; the tolerance is for the losses
  // of the coder.
  EXPECT_NEAR(row[1], 40 + 55 + 18, 4);
}

// With a palette of 16 colours that are all white.
Bytes WithOwnPalette(Bytes file) {
  // The start of a palette box: its length, its type, 16 entries, three columns, and 7 for each
  // column's depth, which means 8 bits. The length 0x3E is 62, these 14 bytes and 16 * 3 for the
  // colours. The size is given to the string because the text contains zeros.
  std::string boxes("\0\0\0\x3Epclr\0\x10\3\7\7\7", 14);
  for (int i = 0; i < 16; ++i)
    boxes += "\xFF\xFF\xFF";
  // Maps channel 0 through each of the palette's three columns, four bytes for each, which with
  // the 8 of length and type makes 20, or 0x14. The literal is split after \x14 because the c of
  // cmap would otherwise be read as another hex digit.
  boxes += std::string(
      "\0\0\0\x14"
      "cmap\0\0\1\0\0\0\1\1\0\0\1\2",
      20);
  constexpr std::string_view name = "jp2h";
  // The length of a box stands in the four bytes before its type, so header points at the start of
  // the box. The file has to contain one.
  const auto header = std::ranges::search(file, name).begin() - 4;
  // The old length is kept, as it also tells where the box ends and the new ones go. Only the
  // lowest byte is rewritten, so the old length plus the 82 new bytes must stay below 256. The
  // insertion comes last because it may move the bytes and invalidate header.
  const std::uint8_t length = header[3];
  header[3] = static_cast<std::uint8_t>(length + boxes.size());
  file.insert(header + length, boxes.begin(), boxes.end());
  return file;
}

TEST(Image, ThePaletteOfThePictureCountsForJpeg2000) {
  const Bytes plain = ReadFileBytes(TestFile("tests/imaging/data/gray4.jp2"));
  const auto draw = [&](const Bytes& file, const std::string& keys) {
    const auto image = qvMakeRef<qvPDFImage>();
    image->ReadText("<</Subtype/Image/Width 8/Height 8/BitsPerComponent 4" + keys + ">>");
    image->GetBody().SetEncodedData(file, qvVariant::Name("JPXDecode"), {});
    return Draw(*image, {});
  };
  // Entry n of this palette is n * 0x11, the gray that a 4 bit sample n has anyway: 5 gives 0x55,
  // and 5 / 15 of 255 is 85 as well. So drawing through it must match DeviceGray, and it still
  // must when the file has a white palette of its own. That one counts only when the picture names
  // no colour space.
  const std::string indexed =
      "/ColorSpace[/Indexed/DeviceGray 15<00112233445566778899AABBCCDDEEFF>]";
  const auto gray = draw(plain, "/ColorSpace/DeviceGray");
  EXPECT_EQ(draw(plain, indexed), gray);
  EXPECT_EQ(draw(WithOwnPalette(plain), indexed), gray);
  EXPECT_EQ(draw(WithOwnPalette(plain), "")[0], 0xFFFFFFFF);
}

// The header of the first one calls its channels red, green, blue and opacity.
TEST(Image, TheChannelsOfJpeg2000BelongToTheColorSpaceOfThePicture) {
  const std::tuple<std::string, int, std::string> cases[] = {
      {"inks4.jp2", 4, "/DeviceCMYK"},
      {"inks2.j2k", 2, "[/DeviceN[/Cyan/Black]/DeviceRGB 5 0 R]"},
      {"inks5.j2k", 5, "[/DeviceN[/Cyan/Magenta/Yellow/Black/Gold]/DeviceRGB 6 0 R]"},
  };
  // These become objects 5 and 6, as the colour spaces above expect. The first turns two inks a
  // and b into a, b, a. The second moves the fifth input below the third and fourth and drops
  // those two, so the colour is made of inks one, two and five, and a lost last channel would
  // show.
  const std::vector<std::string> functions = {
      HexStream("/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]", "{1 index}"),
      HexStream("/FunctionType 4/Domain[0 1 0 1 0 1 0 1 0 1]/Range[0 1 0 1 0 1]",
                "{3 1 roll pop pop}")};
  for (const auto& [file, channels, space] : cases) {
    const std::string keys =
        "/Subtype/Image/Width 8/Height 8/BitsPerComponent 8/ColorSpace" + space;
    std::vector<std::string> objects = functions;
    // Object 7, drawn as A, holds the plain samples; object 8, drawn as B, the coded file. Both
    // have the same keys, and the colours must agree exactly, without a tolerance.
    objects.push_back(HexStream(keys, SmoothSamples(channels)));
    objects.push_back(
        HexStream(keys, Text(ReadFileBytes(TestFile("tests/imaging/data/" + file))), "/JPXDecode"));
    const BothPages page(8, 8, "/XObject<</A 7 0 R/B 8 0 R>>", "", objects);
    const auto draw = [&](const char* name) {
      return Draw(*page.Find<qvPDFImage>(name, ResourceType::XObject), page.Resources());
    };
    EXPECT_EQ(draw("B"), draw("A")) << file;
  }
}

TEST(Image, InlinePicturesHaveShortNames) {
  qvResourceMap resources;
  auto named = qvMakeRef<qvPDFColorSpace>();
  // A palette of two RGB colours; the 1 is the highest index, not the number of entries.
  named->SetIndexed(
      qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceRGB)), 1,
      "\x01\x02\x03\x04\x05\x06");
  resources.SetAt("Own", named);
  // The data is hex for the byte 0x40, whose first two bits are 0 and 1, so the pixels are entries
  // 0 and 1 of the palette. The name Own is found in the resources given to OpenRows.
  const auto image = qvPDFImage::MakeInline({{"W", qvVariant::Integer(2)},
                                             {"H", qvVariant::Integer(1)},
                                             {"BPC", qvVariant::Integer(1)},
                                             {"CS", qvVariant::Name("Own")},
                                             {"F", qvVariant::Name("AHx")}},
                                            {'4', '0', '>'}, nullptr);
  const auto rows = image->OpenRows(&resources);
  ASSERT_TRUE(rows);
  std::uint32_t pixels[2];
  ASSERT_TRUE(rows->ReadRow({reinterpret_cast<std::uint8_t*>(pixels), sizeof pixels}));
  EXPECT_THAT(pixels, testing::ElementsAre(0xFF010203, 0xFF040506));
}

TEST(Image, NewPicturesAreReadElsewhere) {
  using Kind = qvPDFImage::Encoding::Kind;
  // The samples are uncoded here, and kind is the coder to be tested. The tolerance of 0 holds for
  // the coders that keep every bit; only the two JPEG kinds get more.
  struct Case {
    std::string_view keys;
    std::string samples;
    Kind kind;
    int tolerance = 0;
  };
  const std::string_view bits = "<</Width 8/Height 8/BitsPerComponent 1/ColorSpace/DeviceGray>>";
  const std::string_view gray = "<</Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceGray>>";
  const std::string_view rgb = "<</Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceRGB>>";
  const Case cases[] = {
      {bits, Samples(8), Kind::Flate},
      {bits, Samples(8), Kind::Fax},
      {bits, Samples(8), Kind::Jbig2},
      {gray, Samples(64), Kind::Flate},
      {rgb, Samples(192), Kind::Flate},
      {rgb, SmoothSamples(3), Kind::Jpeg, 12},
      {rgb, SmoothSamples(3), Kind::Jpeg2000, 2},
  };
  std::vector<std::string> objects;
  std::string names = "/XObject<<";
  std::string content;
  std::vector<std::vector<std::uint32_t>> drawn;
  for (const Case& one : cases) {
    const auto image = MakeImage(one.keys, Flate(one.samples));
    const auto rows = image->OpenRows();
    const auto made = qvPDFImage::MakeFromRows(*rows, {.kind = one.kind, .quality = 95});
    ASSERT_TRUE(made);
    // Draws the source rather than the new picture, so that both later comparisons, with our own
    // reading and with the page drawn elsewhere, are made against the original pixels.
    drawn.push_back(Draw(*image, {}));
    // Taken before the picture is added, so that the name and the place count from 0, while the
    // object number below is worked out after it: the second picture is I1, stands at 40 and is
    // object 6.
    const std::string number = std::to_string(objects.size());
    content += "q 40 0 0 40 " + std::to_string(40 * objects.size()) + " 0 cm/I" + number + " Do Q ";
    objects.push_back(Written(*made));
    names += "/I" + number + " " + std::to_string(objects.size() + 4) + " 0 R";
  }
  const int width = zoom * size * int(std::size(cases));
  const BothPages page(width, zoom * size, names + ">>", content, objects);
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    const auto* image = page.Find<qvPDFImage>("I" + std::to_string(i), ResourceType::XObject);
    ASSERT_TRUE(image);
    const std::vector<std::uint32_t> again = Draw(*image, {});
    for (int at = 0; at < size * size; ++at) {
      const std::uint32_t pixel = drawn[i][std::size_t(at)];
      ASSERT_LE(ColorDistance(again[std::size_t(at)], pixel), cases[i].tolerance) << i;
      const std::uint32_t other = page.DrawnElsewhere().At(
          (int(i) * size + at % size) * zoom + zoom / 2, at / size * zoom + zoom / 2);
      ASSERT_LE(ColorDistance(other, pixel), cases[i].tolerance) << i;
    }
  }
}

TEST(Image, OpacityOfRowsBecomesASoftMask) {
  // Three rows of one pixel, with an opacity of 0xFF, 0xFF and 0x80. ReadRow doesn't look for the
  // end, so no more than Height() rows may be read between two calls of Rewind.
  struct Rows final : qvPictureRows {
    int Width() const override { return 1; }
    int Height() const override { return 3; }
    Format GetFormat() const override { return Format::BGRA; }
    bool Rewind() override {
      next = 0;
      return true;
    }
    bool ReadRow(std::span<std::uint8_t> row) override {
      static constexpr std::uint32_t pixels[] = {0xFF112233, 0xFF445566, 0x80778899};
      std::memcpy(row.data(), &pixels[next++], std::min<std::size_t>(row.size(), 4));
      return true;
    }
    int next = 0;
  } rows;
  const auto image = qvPDFImage::MakeFromRows(rows, {});
  const auto mask = image->OpenMask();
  ASSERT_TRUE(mask);
  std::string opacity;
  // The mask is one pixel wide, so each row is a single byte, and the loop ends when ReadRow has
  // no more.
  for (std::uint8_t value; mask->ReadRow({&value, 1});)
    opacity += static_cast<char>(value);
  EXPECT_EQ(opacity, "\xFF\xFF\x80");
}

TEST(Image, DotsAreNoFax) {
  using Kind = qvPDFImage::Encoding::Kind;
  // Both the image and its reference are temporary here, so the rows are used after the caller has
  // let go of the picture.
  const auto rows =
      MakeImage("<</Width 8/Height 8/BitsPerComponent 1/ColorSpace/DeviceGray>>", Flate(Samples(8)))
          ->OpenRows();
  // Pictures with one bit per pixel don't go into either JPEG format; asking for one gives Flate
  // instead.
  for (const Kind kind : {Kind::Jpeg, Kind::Jpeg2000})
    EXPECT_TRUE(qvPDFImage::MakeFromRows(*rows, {.kind = kind})
                    ->GetBody()
                    .GetFilter()
                    .IsName("FlateDecode"));
}

TEST(Image, HandsOutJpegFilesThatShowTheSame) {
  const auto rows = MakeImage("<</Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceRGB>>",
                              Flate(SmoothSamples(3)))
                        ->OpenRows();
  const auto image = qvPDFImage::MakeFromRows(*rows, {.kind = qvPDFImage::Encoding::Kind::Jpeg});
  EXPECT_TRUE(image->GetPlainJpeg());
  // Inverts all three channels. The file by itself would then show other colours than the picture
  // does, so it is no longer handed out.
  image->Decode = {1, 0, 1, 0, 1, 0};
  EXPECT_FALSE(image->GetPlainJpeg());
}

TEST(Image, KnowsItsEquals) {
  const std::string_view keys = "<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray>>";
  // The pictures compared are built separately, so equality has to come from their contents. One
  // differing byte of data or another Decode is enough to make them unequal.
  const auto image = MakeImage(keys, Flate("ab"));
  EXPECT_TRUE(image->IsSameResource(*MakeImage(keys, Flate("ab"))));
  EXPECT_FALSE(image->IsSameResource(*MakeImage(keys, Flate("ac"))));
  const auto turned = MakeImage(keys, Flate("ab"));
  turned->Decode = {1, 0};
  EXPECT_FALSE(image->IsSameResource(*turned));
}

TEST(Image, HostileSizesDrawNothing) {
  // Three bytes of samples, where the first size asks for 65535 * 65535 * 3, nearly 13 billion. In
  // the last case the picture is small, but a row of the predictor would have 2147483647 * 4
  // bytes, more than 32 bits can count.
  const std::string few = Flate("few");
  const std::string rgb = "/ColorSpace/DeviceRGB/BitsPerComponent 8>>";
  EXPECT_FALSE(MakeImage("<</Width 65535/Height 65535" + rgb, few)->OpenRows());
  EXPECT_FALSE(MakeImage("<</Width -5/Height 5" + rgb, few)->OpenRows());
  EXPECT_FALSE(
      MakeImage("<</Width 5/Height 5" + rgb, few, "<</Predictor 15/Columns 2147483647/Colors 4>>")
          ->OpenRows());
}

TEST(Image, APictureHasNoMoreMemoryThanItsDocument) {
  const qvPDFClassTable classes;
  IqvPDFOwner owner(classes);
  qvPDFSource source(std::make_shared<qvBasicStream>(), owner);
  const qvRef<qvPDFImage> image = qvPDFImage::MakeInline(
      {{"W", qvVariant::Integer(2000)}, {"H", qvVariant::Integer(2000)}}, Bytes(9), &source);
  // Succeeds under the limits the owner starts with. Only the limit changes before the second
  // call, so the refusal comes from it: 1 << 20 is 1048576, and the picture has 4000000 pixels.
  EXPECT_TRUE(image->OpenRows());
  owner.GetLimits().Set({.memory = 1 << 20});
  EXPECT_FALSE(image->OpenRows());
}

}  // namespace
