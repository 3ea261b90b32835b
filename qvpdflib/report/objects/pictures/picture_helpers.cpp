/*
 * Reduces the colours or the pixels of a qvPicture. Each conversion works on a decoded copy of the
 * bitmap and hands over the result at the end, so giving up halfway leaves the picture alone. A
 * key colour is turned into a soft mask before colours are merged or mixed, as they might no
 * longer match it. Colour reduction goes through UnpackPixels or the ink samples, a table of
 * colours and TakeIndices; downsampling works on the rows themselves.
 */
#include "report/objects/pictures/picture_helpers.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "colorspace/images/sample_source.h"
#include "imaging/color/channels.h"
#include "imaging/color/popular_colors.h"
#include "imaging/color/quantizer.h"
#include "imaging/raster/resample.h"
#include "report/objects/pictures/picture_image.h"

namespace {

// Rows from the bottom up, without padding.
std::vector<std::uint32_t> UnpackPixels(const qvPictureBitmap& bitmap) {
  std::vector<std::uint32_t> pixels;
  pixels.reserve(std::size_t(bitmap.width) * std::size_t(bitmap.height));
  // GetRow counts from the top, so this starts with the bottom row, the order that TakeIndices
  // expects. A pixel takes 3 or 4 bytes; callers have made sure that there are no indices.
  for (int y = bitmap.height - 1; y >= 0; --y) {
    const std::uint8_t* pixel = bitmap.GetRow(y).data();
    for (int x = 0; x < bitmap.width; ++x, pixel += bitmap.color_depth / 8)
      pixels.push_back(qvPixelOf(pixel[2], pixel[1], pixel[0]));
  }
  return pixels;
}

void TakeIndices(qvPictureBitmap& bitmap, const std::uint8_t* indices, std::size_t stride,
                 std::span<const std::uint32_t> palette) {
  // First, because Stride depends on the depth: five pixels of 8 bits take 8 bytes, of which the
  // last three stay 0.
  bitmap.SetPixelFormat(8);
  Bytes rows(bitmap.Stride() * std::size_t(bitmap.height));
  for (std::size_t y = 0; y < std::size_t(bitmap.height); ++y)
    std::copy_n(indices + y * stride, bitmap.width, &rows[y * bitmap.Stride()]);
  bitmap.rows = std::make_shared<const Bytes>(std::move(rows));
  bitmap.palette.assign(palette.begin(), palette.end());
}

// Do neighbouring indices have neighbouring colours, so that there is something between them?
bool HasShades(const qvPictureBitmap& bitmap) {
  // Full colours pass. Indices pass only as 256 grays in rising or falling order, where the
  // average of two indices is a shade between theirs.
  if (!bitmap.HasRows() || !bitmap.HasIndices()) return bitmap.HasRows();
  const std::vector<std::int32_t> colors = bitmap.GetColors();
  const auto is_gray = [](std::int32_t color) {
    return (color & 255) == (color >> 8 & 255) && (color & 255) == (color >> 16 & 255);
  };
  constexpr std::size_t all = 256;
  return bitmap.color_depth == 8 && colors.size() == all && std::ranges::all_of(colors, is_gray) &&
         (std::ranges::is_sorted(colors) || std::ranges::is_sorted(colors, std::greater()));
}

// Each word has the first sample in its highest byte.
struct Quantized : quant_result {
  // Owns what the quantizer allocates: the destructor frees it, and copying is forbidden because
  // both copies would free the same memory. There must be a word for each pixel of the given size.
  // Callers take null indices as failure.
  Quantized(const qvPictureBitmap& size, std::span<const std::uint32_t> words, int colors, int mode,
            std::uint32_t dither)
      : quant_result{} {
    const image_s image{std::uint32_t(size.width), std::uint32_t(size.height), 32, nullptr,
                        words.data()};
    Color_Quantization(&image, colors, 1, mode, dither, this);
  }
  ~Quantized() { destroy_color_quantization(this); }
  Quantized(const Quantized&) = delete;
  Quantized& operator=(const Quantized&) = delete;

  // Rows are padded to four bytes: (5 + 3) / 4 * 4 = 8 for five pixels.
  std::size_t Stride() const { return (std::size_t{width} + 3) / 4 * 4; }
};

}  // namespace

bool qvPictureHelper::SwapRedBlue() {
  qvPictureBitmap bitmap = picture_.GetDecodedBitmap();
  if (!bitmap.SwapRedAndBlue()) return false;
  picture_.SetBitmap(std::move(bitmap));
  return true;
}

bool qvPictureHelperConvert256::Convert() {
  qvPictureBitmap bitmap = picture_.GetDecodedBitmap();
  if (!bitmap.HasColorRows()) return false;
  if (!bitmap.ConvertToPalette()) {
    qvTurnKeyIntoSoftMask(bitmap);
    const std::vector<std::uint32_t> pixels = UnpackPixels(bitmap);
    qvPopularColors colors(pixels.size());
    colors.Add(pixels);
    const auto [palette, indices] = colors.Reduce();
    // These indices have no padding, so their stride is the width.
    TakeIndices(bitmap, indices.data(), std::size_t(bitmap.width), palette);
  }
  picture_.SetBitmap(std::move(bitmap));
  return true;
}

bool qvPictureHelperConvert256::ReduceWithQuantizer() {
  qvPictureBitmap bitmap = picture_.GetDecodedBitmap();
  if (!bitmap.HasColorRows() || bitmap.bits_per_component == 16) return false;
  qvTurnKeyIntoSoftMask(bitmap);
  // QuantizeInks gets a copy, so after its false the way through red, green and blue starts from
  // an intact bitmap.
  if (bitmap.model == qvPictureBitmap::Model::CMYK && QuantizeInks(bitmap)) return true;
  std::vector<std::uint32_t> words = UnpackPixels(bitmap);
  // 0x00RRGGBB becomes 0xRRGGBB00, with red in the highest byte.
  for (std::uint32_t& word : words)
    word <<= 8;
  constexpr std::uint32_t six_neighbours = 3;
  const Quantized result(bitmap, words, 16, RGB_QUANTIZATION, six_neighbours);
  if (!result.indices) return false;
  TakeIndices(bitmap, result.indices, result.Stride(), {result.palette, std::size_t(result.count)});
  picture_.SetBitmap(std::move(bitmap));
  return true;
}

// False when only what the inks look like is left of them.
bool qvPictureHelperConvert256::QuantizeInks(qvPictureBitmap bitmap) {
  const qvPDFImage* const image = picture_.GetImage();
  qvPDFColorSpace& inks = qvPDFColorSpace::Device(qvPDFColorSpace::Family::DeviceCMYK);
  // The table below is written as DeviceCMYK colours, so the image must use that very space
  // object.
  if (!image || image->GetColorSpace().get() != &inks) return false;
  const qvSamples samples = qvOpenSamples(*image, 4);
  if (!samples.source || samples.bits != 8 || samples.components != 4 ||
      samples.width != bitmap.width || samples.height != bitmap.height) {
    return false;
  }
  // Judged by the first pair alone. Inverting a word turns each ink from v into 255 - v.
  const bool is_inverted = image->Decode.GetCount() > 1 && image->Decode[0] > image->Decode[1];
  Bytes row(samples.RowBytes());
  std::vector<std::uint32_t> words;
  for (int y = 0; y < samples.height; ++y) {
    if (!samples.source->ReadRow(row)) return false;
    for (auto ink = row.begin(); ink != row.end(); ink += 4) {
      const std::uint32_t word = qvPixelOf(ink[0], ink[1], ink[2]) << 8 | ink[3];
      words.push_back(is_inverted ? ~word : word);
    }
  }
  const Quantized result(bitmap, words, 255, CMYK_QUANTIZATION, 0);
  if (!result.indices) return false;

  std::string table;
  // Unlike the words, palette entries have black on top: 0x40112233 becomes the bytes 11 22 33 40,
  // in the order cyan, magenta, yellow, black.
  for (const std::uint32_t color : std::span(result.palette, std::size_t(result.count)))
    table += {char(color >> 16), char(color >> 8), char(color), char(color >> 24)};
  Bytes bottom_up;
  // The samples were read from the top down, but the bitmap wants its rows from the bottom up.
  for (std::size_t y = result.height; y-- > 0;)
    bottom_up.insert(bottom_up.end(), result.indices + y * result.Stride(),
                     result.indices + (y + 1) * result.Stride());
  // Without a palette the indices are composed as gray, along with the masks; afterwards the
  // colour space is exchanged for the table of inks.
  TakeIndices(bitmap, bottom_up.data(), result.Stride(), {});
  const qvRef<qvPDFImage> indexed = qvComposeImage(bitmap);
  if (!indexed) return false;
  const auto space = qvMakeRef<qvPDFColorSpace>();
  space->SetIndexed(qvRef<qvPDFColorSpace>(&inks), result.count - 1, table);
  indexed->ColorSpace = space->AsValue();
  picture_.SetImage(indexed);
  return true;
}

bool qvPictureHelperDownsample::Convert() {
  if (!picture_.GetImage()) return false;
  // Along the picture's own sides, however it is turned.
  const qvMatrix placement = picture_.GetPlacement();
  const auto pixels = [&](double x, double y) {
    // 2880 twips at 100 dots per inch are 200 pixels. The small addition keeps a rounding error
    // from cutting 200 down to 199.
    return std::trunc(std::hypot(x, y) * resolution_ / 1440 + 1e-6);
  };
  const double width = pixels(placement.a, placement.b), height = pixels(placement.c, placement.d);
  const qvPDFImage& image = *picture_.GetImage();
  // Neither side may grow and at least one must shrink: from 300 by 300, 200 by 300 counts, but
  // 200 by 400 doesn't.
  const bool is_too_fine = width <= image.GetWidth() && height <= image.GetHeight() &&
                           width + height < double(image.GetWidth()) + image.GetHeight();
  if (!is_too_fine || width < 1 || height < 1) return true;

  qvPictureBitmap bitmap = picture_.GetDecodedBitmap();
  // A stencil has nothing between ink and no ink.
  if (!bitmap.HasRows() || bitmap.GetInk() != qvNoColor) return false;
  // Shades between black and white would take more room than the pixels that go.
  if (bitmap.color_depth == 1) return true;
  qvTurnKeyIntoSoftMask(bitmap);
  // Afterwards a pixel takes one, three or four whole bytes, which the division below relies on.
  if (!HasShades(bitmap)) bitmap.ConvertToShades();
  const img_row_format former{bitmap.width, bitmap.height, bitmap.color_depth / 8};
  // The decoded bitmap may be smaller than the image says, and this step mustn't enlarge it.
  bitmap.width = std::min(static_cast<int>(width), former.width);
  bitmap.height = std::min(static_cast<int>(height), former.height);
  bitmap.rows = std::make_shared<const Bytes>(
      img_downsample_rows(*bitmap.rows, former, bitmap.width, bitmap.height));
  picture_.TakeIfSmaller(std::move(bitmap));
  return true;
}
