/*
 * Recognises picture files and brings them into the common form of PictureFile. img_read_picture
 * picks a reader by the first two bytes, then widens 2-bit indices and turns the samples upright,
 * in that order. PNG and JPEG are translated here from the structures of their decoders; the other
 * formats have readers that fill the PictureFile directly. Where the caller asks to keep packed
 * data and the file permits it, `encoded` is filled instead of `samples`, and a turn is then left
 * for the caller to carry out.
 */
#include "imaging/files/picture_file.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "imaging/coding/byte_reader.h"
#include "imaging/files/png.h"
#include "imaging/jpeg/jpeg.h"
#include "imaging/jpeg/jpeg_segments.h"

int PictureFile::Components() const {
  switch (colours) {
    case PictureColours::Indexed:
    case PictureColours::Gray:
      return 1;
    case PictureColours::RGB:
      return 3;
    case PictureColours::RGBX:
    case PictureColours::RGBA:
    case PictureColours::CMYK:
      return 4;
  }
  return 0;
}

namespace {

img_status ReadJpeg(std::span<const std::uint8_t> file, PictureFile& picture, const Limits& limits,
                    bool keep_encoded) {
  JpegImage image;
  img_status status = img_jpeg_read_header(file, image);
  // Files with arithmetic coding are decoded even when the caller would rather keep them.
  keep_encoded = keep_encoded && !image.is_arithmetic;
  // A file to be kept is decoded too if its end is missing, so that a failure shows up here. If
  // that succeeds, the original bytes are still what is handed on, not the samples.
  if (status == IMG_OK && (!keep_encoded || !img_jpeg_has_end(file)))
    status = img_jpeg_decode(file, image, limits);
  if (status != IMG_OK) return status;
  if (image.shows_nothing) return IMG_END_OF_FILE;
  picture.is_damaged = !image.complete;
  picture.width = image.width;
  picture.height = image.height;
  picture.colours = image.components == 1   ? PictureColours::Gray
                    : image.components == 3 ? PictureColours::RGB
                                            : PictureColours::CMYK;
  picture.inverted = image.inverted;
  picture.x_density = image.x_density;
  picture.y_density = image.y_density;
  picture.coding = PictureCoding::Jpeg;
  picture.turn = img_jpeg_noted_turn(file);
  if (keep_encoded)
    picture.encoded.assign(file.begin(), file.end());
  else
    picture.samples = std::move(image.samples);
  return IMG_OK;
}

// Walks the chunks behind the 8-byte signature: length, name, data, check sum. The first eXIf
// chunk decides; without one the result is no turn. The reads must stay in this order, as each
// moves the reader on.
PictureTurn TurnOfPng(std::span<const std::uint8_t> file) {
  NumberReader chunks(file, NumberReader::First::HighByte);
  chunks.Skip(8);
  while (chunks.IsGood()) {
    const std::uint32_t size = chunks.Long();
    const bool is_exif = std::ranges::equal(chunks.Take(4), std::string_view("eXIf"));
    const auto data = chunks.Take(size);
    if (is_exif) return img_exif_orientation(data).turn;
    chunks.Skip(4);  // check sum
  }
  return {};
}

// The high bytes of 16-bit samples.
void HalveSamples(std::vector<std::uint8_t>& samples) {
  // Works in place because the byte read at 2 * i never lies behind the one written at i.
  for (std::size_t i = 0; i < samples.size() / 2; ++i)
    samples[i] = samples[2 * i];
  samples.resize(samples.size() / 2);
}

// Repeats gray as red, green and blue: the pair 40 80 becomes 40 40 40 80. PictureFile has no
// format for gray with alpha.
void GrayWithAlphaToRgba(std::vector<std::uint8_t>& samples) {
  std::vector<std::uint8_t> wide;
  wide.reserve(samples.size() * 2);
  for (std::size_t i = 0; i + 1 < samples.size(); i += 2) {
    wide.insert(wide.end(), {samples[i], samples[i], samples[i], samples[i + 1]});
  }
  samples = std::move(wide);
}

img_status ReadPng(std::span<const std::uint8_t> file, PictureFile& picture, const Limits& limits,
                   bool keep_encoded) {
  PngImage image;
  picture.turn = TurnOfPng(file);
  // Packed rows can't be turned without unpacking them, so a noted turn forces decoding.
  keep_encoded = keep_encoded && picture.turn.IsNone();
  if (keep_encoded) {
    const img_status status = img_png_read_packed(file, image);
    keep_encoded = status == IMG_OK;
    // IMG_UNSUPPORTED only means that the rows can't be kept packed, and full decoding follows.
    // Other failures are final.
    if (!keep_encoded && status != IMG_UNSUPPORTED) return status;
  }
  if (!keep_encoded) {
    if (const img_status status = img_png_decode(file, image, limits); status != IMG_OK) {
      return status;
    }
    if (image.bits == 16) {
      HalveSamples(image.samples);
      image.bits = 8;
    }
    // Must come after the halving, since it takes one byte for gray and one for alpha. The
    // component count stays 2, which below counts as RGBA.
    if (image.components == 2) GrayWithAlphaToRgba(image.samples);
  }
  picture.width = image.width;
  picture.height = image.height;
  picture.bits = image.bits;
  picture.x_density = image.x_density;
  picture.y_density = image.y_density;
  picture.coding = PictureCoding::Flate;
  if (image.components == 3) {
    picture.colours = PictureColours::RGB;
  } else if (image.components != 1) {
    picture.colours = PictureColours::RGBA;
  } else if (image.palette.empty() && image.bits == 8) {
    picture.colours = PictureColours::Gray;
  } else {
    // Gray of fewer than 8 bits ends here as well, with a gray ramp as its palette.
    picture.colours = PictureColours::Indexed;
    picture.palette =
        image.palette.empty() ? img_gray_palette(image.bits) : std::move(image.palette);
  }
  (keep_encoded ? picture.encoded : picture.samples) = std::move(image.samples);
  return IMG_OK;
}

// Bitmaps know no indices of 2 bits: each takes 4.
void WidenIndices(PictureFile& picture) {
  // Stride() depends on `bits`, so the old stride has to be taken before `bits` changes.
  const std::size_t narrow = picture.Stride();
  picture.bits = 4;
  const std::size_t wide = picture.Stride();
  std::vector<std::uint8_t> samples(wide * static_cast<std::size_t>(picture.height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(picture.height); ++y) {
    for (std::size_t i = 0; i < wide; ++i) {
      // One narrow byte feeds two wide ones, its high half first. The four bits taken hold two
      // pixels: 1110 has the pixels 3 and 2 and is spread to 0011 0010, or 0x32. The values stay
      // the same, so the palette still fits.
      const int two = picture.samples[y * narrow + i / 2] >> (i % 2 == 0 ? 4 : 0) & 15;
      samples[y * wide + i] = static_cast<std::uint8_t>((two & 12) << 2 | (two & 3));
    }
  }
  picture.samples = std::move(samples);
}

void TurnUpright(PictureFile& picture) {
  // Clearing the turn tells the caller that nothing is left to do.
  const PictureTurn turn = std::exchange(picture.turn, {});
  picture.samples = img_turn_rows(picture.samples, picture.width, picture.height,
                                  picture.Components() * picture.bits, turn);
  // Only now may the sides change places: img_turn_rows needs the width and height of the rows as
  // stored. The densities belong to the sides and go with them.
  if (!turn.swaps_sides) return;
  std::swap(picture.width, picture.height);
  std::swap(picture.x_density, picture.y_density);
}

}  // namespace

std::vector<std::uint32_t> img_gray_palette(int bits, bool reversed) {
  const std::uint32_t last = (1u << bits) - 1;
  std::vector<std::uint32_t> palette;
  for (std::uint32_t i = 0; i <= last; ++i) {
    // Spreads the steps evenly over 0 to 255 and repeats each in all three colours. With 2 bits,
    // index 1 gives 1 * 255 / 3 = 85, so 0xFF555555.
    palette.push_back(0xFF000000u | (reversed ? last - i : i) * 255 / last * 0x010101);
  }
  return palette;
}

bool img_is_picture(std::span<const std::uint8_t> file) {
  using namespace std::string_view_literals;
  const std::string_view head(reinterpret_cast<const char*>(file.data()), file.size());
  // Two letters begin many a text, but no zero stands in one.
  if (head.starts_with("BM")) return head.substr(0, 10).find('\0') != std::string_view::npos;
  // The two TIFF signatures contain a zero and need the sv suffix. As plain literals they would
  // end at that zero, and "MM" alone would match.
  constexpr std::string_view signatures[] = {"GIF8", "II*\0"sv, "MM\0*"sv, "\x89PNG", "\xFF\xD8"};
  return std::ranges::any_of(signatures, [&](std::string_view s) { return head.starts_with(s); });
}

img_status img_read_picture(std::span<const std::uint8_t> file, PictureFile& picture,
                            const Limits& limits, const PictureFileOptions& options) {
  picture = PictureFile();
  if (file.size() < 2) return IMG_UNSUPPORTED;
  img_status status = IMG_UNSUPPORTED;
  switch (file[0] << 8 | file[1]) {
    case 'G' << 8 | 'I':
      status = img_read_gif(file, picture, limits);
      break;
    case 'I' << 8 | 'I':
    case 'M' << 8 | 'M':
      status = img_read_tiff(file, options.frame, picture, limits);
      break;
    case 'B' << 8 | 'M':
      status = img_read_bmp(file, false, picture, limits);
      break;
    case 0x89 << 8 | 'P':
      status = ReadPng(file, picture, limits, options.keep_encoded);
      break;
    case 0xFFD8:
      status = ReadJpeg(file, picture, limits, options.keep_encoded);
      break;
  }
  if (status != IMG_OK) return status;
  // Comes before the turn, which works with the new bit depth. Packed PNG rows never need it, as
  // img_png_read_packed refuses 2 bits.
  if (picture.bits == 2) WidenIndices(picture);
  if (options.as_stored) picture.turn = {};
  // Encoded data goes out unturned, with `turn` still set.
  if (picture.turn.IsNone() || !picture.encoded.empty()) return IMG_OK;
  // Turning builds a second buffer beside the first, so its size is held against the limits again.
  if (!limits.Allows(picture.samples.size())) return IMG_OUT_OF_MEMORY;
  TurnUpright(picture);
  return IMG_OK;
}
