/*
 * Reads PNG data from memory, either to plain samples or to the still packed rows. Both ways let
 * PngReader parse the header through libpng and describe the picture; only img_png_decode has
 * libpng unpack the rows as well. img_png_read_packed instead walks the chunks itself and joins
 * the data of the IDAT chunks. Errors in libpng jump back to the setjmp of the PngReader method
 * that is running, so each method that can fail sets its own.
 */
#include <algorithm>
#include <csetjmp>
#include <cstring>

#include <png.h>
#include <zlib.h>

#include "imaging/coding/byte_reader.h"
#include "imaging/files/png.h"

namespace {

// Functions that call setjmp hold no C++ objects: libpng leaves them by a long jump.
class PngReader {
 public:
  explicit PngReader(std::span<const std::uint8_t> data) : data_(data) {
    png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    if (png_) info_ = png_create_info_struct(png_);
  }
  // Also right after a failed construction: libpng accepts null pointers here.
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  bool ReadHeader();
  void Describe(PngImage& image) const;
  bool IsInterlaced() const { return png_get_interlace_type(png_, info_) != PNG_INTERLACE_NONE; }
  bool ReadRows(std::uint8_t* rows, std::size_t stride);
  void ReadEnd();
  std::size_t Used() const { return position_; }

 private:
  // One gray or colour that isn't drawn; such a picture is read as one with alpha.
  bool HasKey() const {
    return png_get_color_type(png_, info_) != PNG_COLOR_TYPE_PALETTE &&
           png_get_valid(png_, info_, PNG_INFO_tRNS) != 0;
  }
  // libpng requires that an error handler doesn't return. The warnings beside it are dropped.
  [[noreturn]] static void Fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void Ignore(png_structp, png_const_charp) {}
  static void Read(png_structp png, png_bytep bytes, std::size_t count);

  std::span<const std::uint8_t> data_;
  std::size_t position_ = 0;
  png_structp png_ = nullptr;
  png_infop info_ = nullptr;
};

void PngReader::Read(png_structp png, png_bytep bytes, std::size_t count) {
  PngReader& reader = *static_cast<PngReader*>(png_get_io_ptr(png));
  // Compares with what is left rather than adding to the position, so a huge count can't overflow.
  if (count > reader.data_.size() - reader.position_) png_error(png, "end of data");
  std::memcpy(bytes, reader.data_.data() + reader.position_, count);
  reader.position_ += count;
}

bool PngReader::ReadHeader() {
  // `info_` is null whenever `png_` is, so this test also keeps png_jmpbuf from a null pointer.
  if (!info_ || setjmp(png_jmpbuf(png_))) return false;
  png_set_read_fn(png_, this, Read);
  // Lifts libpng's own bounds on width and height up to what an int holds. The memory for the
  // samples is checked in img_png_decode.
  png_set_user_limits(png_, 0x7FFFFFFF, 0x7FFFFFFF);
  // Texts are passed over: nobody asks for them, and each unpacks to megabytes.
  png_set_chunk_cache_max(png_, 1);
  png_read_info(png_, info_);
  return true;
}

// An inch is 0.0254 metres: 2835 dots per metre give 72 per inch. The cap keeps the value within
// 32 signed bits.
int DotsPerInch(png_uint_32 per_metre) {
  return MulDiv(static_cast<std::int32_t>(std::min(per_metre, png_uint_32{1} << 30)), 254, 10000);
}

void PngReader::Describe(PngImage& image) const {
  image.width = static_cast<int>(png_get_image_width(png_, info_));
  image.height = static_cast<int>(png_get_image_height(png_, info_));
  image.components = png_get_channels(png_, info_);
  image.bits = png_get_bit_depth(png_, info_);
  // Describes the rows as ReadRows will deliver them, not as they are stored: 4-bit gray with a
  // key becomes two components of 8 bits. The buffer is sized by this, so it has to agree with
  // png_set_tRNS_to_alpha.
  if (HasKey()) {
    ++image.components;
    image.bits = std::max(image.bits, 8);
  }
  image.x_density = DotsPerInch(png_get_x_pixels_per_meter(png_, info_));
  image.y_density = DotsPerInch(png_get_y_pixels_per_meter(png_, info_));

  png_colorp colours = nullptr;
  int count = 0;
  if (png_get_color_type(png_, info_) != PNG_COLOR_TYPE_PALETTE ||
      !png_get_PLTE(png_, info_, &colours, &count)) {
    return;
  }
  for (int i = 0; i < count; ++i) {
    image.palette.push_back(0xFF000000u | std::uint32_t{colours[i].red} << 16 |
                            std::uint32_t{colours[i].green} << 8 | colours[i].blue);
  }
  png_bytep alpha = nullptr;
  int alphas = 0;
  if (!png_get_tRNS(png_, info_, &alpha, &alphas, nullptr) || !alpha) return;
  // The list of alphas may be shorter than the palette; the remaining colours stay opaque.
  for (int i = 0; i < std::min(alphas, count); ++i) {
    std::uint32_t& colour = image.palette[static_cast<std::size_t>(i)];
    colour = (colour & 0x00FFFFFF) | std::uint32_t{alpha[i]} << 24;
  }
}

bool PngReader::ReadRows(std::uint8_t* rows, std::size_t stride) {
  if (setjmp(png_jmpbuf(png_))) return false;
  if (HasKey()) png_set_tRNS_to_alpha(png_);
  const png_uint_32 height = png_get_image_height(png_, info_);
  // An interlaced picture takes seven passes over the same buffer, each filling in more pixels;
  // others take one.
  for (int passes = png_set_interlace_handling(png_); passes > 0; --passes) {
    for (png_uint_32 y = 0; y < height; ++y)
      png_read_row(png_, rows + y * stride, nullptr);
  }
  return true;
}

// All pixels are there: what is wrong behind them doesn't matter.
void PngReader::ReadEnd() {
  if (setjmp(png_jmpbuf(png_))) return;
  png_read_end(png_, nullptr);
}

}  // namespace

img_status img_png_decode(std::span<const std::uint8_t> data, PngImage& image,
                          const Limits& limits) {
  image = PngImage();
  PngReader reader(data);
  if (!reader.ReadHeader()) return IMG_END_OF_FILE;
  reader.Describe(image);
  const std::size_t stride = image.Stride();
  const std::uint64_t size = std::uint64_t{stride} * static_cast<std::uint64_t>(image.height);
  // Data this short can't unpack to so many bytes, so a header with invented sizes fails before
  // any memory is taken.
  if (size / img_best_flate_compression > data.size()) return IMG_END_OF_FILE;
  if (!limits.Allows(size)) return IMG_OUT_OF_MEMORY;
  image.samples.resize(size);
  if (!reader.ReadRows(image.samples.data(), stride)) {
    image.samples.clear();
    return IMG_END_OF_FILE;
  }
  // Moves on to the end of the PNG data, so that Used() counts the chunks behind the pixels too.
  reader.ReadEnd();
  image.used = reader.Used();
  return IMG_OK;
}

img_status img_png_read_packed(std::span<const std::uint8_t> data, PngImage& image) {
  image = PngImage();
  PngReader reader(data);
  if (!reader.ReadHeader()) return IMG_END_OF_FILE;
  reader.Describe(image);
  // A picture with a key counts as one with alpha here, because Describe adds a component for it.
  // A palette with alphas passes, with one component.
  const bool has_alpha = image.components == 2 || image.components == 4;
  const bool plain_bits = image.bits == 1 || image.bits == 8;
  if (reader.IsInterlaced() || has_alpha || !plain_bits) return IMG_UNSUPPORTED;

  // Behind the signature stand chunks: a length, four letters, the data, a check sum.
  NumberReader chunks(data.subspan(8), NumberReader::First::HighByte);
  while (chunks.IsGood()) {
    // Takes the four letters together with the data, since the check sum covers both. The sum is
    // done in 64 bits because the length alone may fill 32.
    const auto chunk = chunks.Take(std::uint64_t{chunks.Long()} + 4);
    const std::uint32_t sum = chunks.Long();
    if (chunk.size() < 4 || std::memcmp(chunk.data(), "IDAT", 4) != 0) continue;
    if (!chunks.IsGood() || crc32_z(0, chunk.data(), chunk.size()) != sum) return IMG_END_OF_FILE;
    image.samples.insert(image.samples.end(), chunk.begin() + 4, chunk.end());
  }
  image.used = data.size();
  const std::uint64_t size =
      std::uint64_t{image.Stride()} * static_cast<std::uint32_t>(image.height);
  // Also catches a file without any IDAT data, as no size is below 0.
  return size / img_best_flate_compression < image.samples.size() ? IMG_OK : IMG_END_OF_FILE;
}
