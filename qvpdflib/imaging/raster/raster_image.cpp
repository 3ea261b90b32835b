/*
 * Gives the picture functions the form of a class that holds one picture. Loading picks a reader,
 * by the extension or by the method called, and runs it on a file or on memory; saving and
 * exporting pass the picture to a writer in the same way. CheckStatus turns failures into
 * exceptions, though joining hands its status back to the caller. Coordinates of single pixels
 * count from the bottom, while the rows in memory begin at the top.
 */
#include "imaging/raster/raster_image.h"

#include <algorithm>

#include "imaging/color/channels.h"
#include "imaging/color/ink_image.h"
#include "imaging/color/palette.h"
#include "imaging/image_edit.h"
#include "imaging/image_filter.h"
#include "imaging/raster/image_files.h"
#include "imaging/raster/pixel_operations.h"
#include "imaging/raster/resample.h"
#include "platform/canvas/canvas.h"
#include "platform/text.h"

namespace {

using ImageReader = img_status (*)(vgl_stream&, vgl_image&);

// A failed read leaves no pages, and then the picture stays as it was. Pages after the first are
// dropped.
img_status ReadFirstJbig2Page(vgl_stream& stream, vgl_image& image) {
  std::vector<vgl_image> pages;
  const img_status status = img_jbig2_read_pages(stream, pages);
  if (!pages.empty()) image = std::move(pages.front());
  return status;
}

constexpr std::pair<std::string_view, ImageReader> image_readers[] = {
    {".bmp", img_bmp_read},       {".jpg", img_jpeg_read},        {".jpeg", img_jpeg_read},
    {".png", img_png_read},       {".jp2", img_jp2_read},         {".jpc", img_jp2_read},
    {".jb2", ReadFirstJbig2Page}, {".jbig2", ReadFirstJbig2Page},
};

// Readers refuse a picture that has pixels, so it is emptied first. The old picture is therefore
// lost even when reading fails.
void LoadImage(vgl_image& image, const std::filesystem::path& file, ImageReader read) {
  image = {};
  vgl_filestream stream(file);
  CRasterImage::CheckStatus(read(stream, image));
}

// The options go to the writer behind the picture and the stream. Default arguments are lost when
// a function is passed like this, so callers must name each option.
template <class Write, class... Options>
void SaveImage(const vgl_image& image, const std::filesystem::path& file, Write write,
               Options... options) {
  vgl_filestream stream(file);
  CRasterImage::CheckStatus(write(image, stream, options...));
}

// Writes to memory instead of a file. The width and height go along, as bytes without a header
// don't tell them.
template <class Write, class... Options>
CRasterByteBuffer ExportImage(const vgl_image& image, Write write, Options... options) {
  vgl_memstream stream;
  CRasterImage::CheckStatus(write(image, stream, options...));
  return {{stream.Data().begin(), stream.Data().end()}, image.width, image.height};
}

}  // namespace

CRasterImage::CRasterImage(int width, int height) {
  // The height comes before the width here, other than in the constructor.
  CheckStatus(img_alloc(image_, height, width));
}

void CRasterImage::CheckStatus(img_status status) {
  switch (status) {
    case IMG_OK:
      return;
    case IMG_INVALID_IMAGE:
      throw CVImageException("Invalid image handle");
    case IMG_END_OF_STREAM:
    case IMG_END_OF_FILE:
      throw CVImageException("Unexpected end of stream/file");
    case IMG_UNSUPPORTED:
      throw CVImageException("Unsupported stream/file");
    case IMG_INVALID_ARGUMENT:
      throw CVImageException("Invalid function parameters");
    // IMG_OUT_OF_MEMORY ends here too, so pictures beyond the limits give this message.
    default:
      throw CVImageException("Return value vgl_ret has a value not updated in VarkelGLibPP");
  }
}

// ---- Pixels ----

std::uint32_t CRasterImage::GetPixel(int x, int y) const {
  // In a picture 10 high, y = 0 is row 9. Outside the picture the answer is 0, which can't be told
  // from black.
  return Has(x, y) ? image_.Row(image_.height - 1 - y)[x] : 0;
}

void CRasterImage::SetPixel(int x, int y, std::uint32_t pixel) {
  if (Has(x, y)) image_.Row(image_.height - 1 - y)[x] = pixel;
}

bool CRasterImage::InColorRange(int x, int y, std::uint32_t low, std::uint32_t high) const {
  // Channels are compared one by one, both ends included. Between 0x000000 and 0x100010 there is
  // no 0x00FF00, though as a number it would fit: its green is above 0.
  const std::uint32_t pixel = GetPixel(x, y);
  const auto lies_between = [&](auto channel) {
    return channel(low) <= channel(pixel) && channel(pixel) <= channel(high);
  };
  return lies_between(qvRedOf) && lies_between(qvGreenOf) && lies_between(qvBlueOf);
}

std::vector<qvRect> CRasterImage::RegionFromColorRange(std::uint32_t low, std::uint32_t high,
                                                       bool top_down) const {
  // Collects the pixels that lie outside the range, as rectangles made of runs in each row.
  std::vector<qvRect> region;
  for (int top = 0; top < image_.height; ++top) {
    // The rectangles count from 0 in either case; this chooses whether their first row is the top
    // or the bottom one of the picture.
    const int y = top_down ? image_.height - 1 - top : top;
    for (int x = 0; x < image_.width; ++x) {
      const int left = x;
      // Stops at the first pixel in the range, or at the edge; the outer loop then steps over that
      // pixel. If only pixels 1 and 2 of a row lie outside the range, the run is from 1 to 3, with
      // its end not included.
      while (x < image_.width && !InColorRange(x, y, low, high))
        ++x;
      if (x == left) continue;
      qvRect* const last = region.empty() ? nullptr : &region.back();
      // A run just like the last rectangle, and right below it, makes that one longer. Equal runs
      // from 1 to 3 in rows 0, 1 and 2 become a single rectangle. Only the last one is compared,
      // so rows with several runs keep a rectangle for each.
      if (last && last->left == left && last->right == x && last->bottom == top)
        ++last->bottom;
      else
        region.push_back({left, top, x, top + 1});
    }
  }
  return region;
}

// ---- Surfaces ----

std::unique_ptr<qvCanvas> CRasterImage::CreateDibSection() const try {
  if (!IsLoaded()) throw CVImageException("Image not loaded");
  auto canvas = std::make_unique<qvCanvas>(image_.width, image_.height);
  for (int y = 0; y < image_.height; ++y) {
    // The canvas wants opaque pixels, while the picture keeps the highest byte at 0; LoadBitmap
    // takes the opacity away again.
    std::transform(image_.Row(y), image_.Row(y) + image_.width, canvas->Row(y).begin(),
                   [](std::uint32_t pixel) { return pixel | 0xFF000000; });
  }
  return canvas;
} catch (const qvResultException&) {
  // Callers of this class have to deal with one type of exception, so that of the canvas is
  // exchanged.
  throw CVImageException("Could not create DIB Section");
}

void CRasterImage::LoadBitmap(const qvCanvas& canvas) {
  *this = CRasterImage(canvas.Width(), canvas.Height());
  // The picture has got the size of the canvas above, so the rows match. Had its allocation
  // thrown, the old picture would still be there.
  for (int y = 0; y < image_.height; ++y)
    std::ranges::transform(canvas.Row(y), image_.Row(y),
                           [](auto pixel) { return pixel & 0xFFFFFF; });
}

// ---- Reading ----

img_status CRasterImage::Load(const Path& file) {
  for (const auto& [extension, read] : image_readers) {
    // The extension alone decides, in capitals or not. With an unknown one the file is not opened
    // and the picture stays as it is.
    if (!IsEqualIgnoringCase(extension, file.extension().string())) continue;
    LoadImage(image_, file, read);
    // A failed read has thrown by now. What is left is a JBIG2 file that was read well but has no
    // pages.
    return IsLoaded() ? IMG_OK : IMG_END_OF_FILE;
  }
  return IMG_UNSUPPORTED;
}

void CRasterImage::LoadBmp(const Path& file) {
  LoadImage(image_, file, img_bmp_read);
}

void CRasterImage::LoadJpeg(const Path& file) {
  LoadImage(image_, file, img_jpeg_read);
}

void CRasterImage::LoadPng(const Path& file) {
  LoadImage(image_, file, img_png_read);
}

void CRasterImage::LoadJpeg2000(const Path& file) {
  LoadImage(image_, file, img_jp2_read);
}

void CRasterImage::LoadDib(std::span<const std::uint8_t> header, std::span<const std::uint8_t> rows,
                           std::span<const std::uint32_t> palette) {
  // The reader wants an empty picture here too. The header and the palette are passed beside the
  // stream, which holds nothing but the rows.
  image_ = {};
  vgl_memstream stream(rows);
  CheckStatus(img_bmp_read_pixels(stream, header, image_, palette));
}

CRasterImageArray CRasterImage::LoadJbig2Pages(const Path& file) {
  vgl_filestream stream(file);
  std::vector<vgl_image> pages;
  CheckStatus(img_jbig2_read_pages(stream, pages));
  // Each page is moved into its own CRasterImage, so the pixels are not copied.
  return CRasterImageArray(std::move_iterator(pages.begin()), std::move_iterator(pages.end()));
}

// ---- Writing ----

void CRasterImage::SaveBmp1(const Path& file, bool coarse, bool keep_colors) const {
  SaveImage(image_, file, img_bmp_write_indexed, 1, coarse, keep_colors);
}

void CRasterImage::SaveBmp4(const Path& file, bool coarse, bool keep_colors) const {
  SaveImage(image_, file, img_bmp_write_indexed, 4, coarse, keep_colors);
}

void CRasterImage::SaveBmp8(const Path& file, bool coarse, bool keep_colors) const {
  SaveImage(image_, file, img_bmp_write_indexed, 8, coarse, keep_colors);
}

void CRasterImage::SaveBmp24(const Path& file) const {
  // The layout is the default one: with a header, padded rows, and the bottom row first.
  SaveImage(image_, file, img_bmp_write_truecolor, 24, img_bmp_layout());
}

void CRasterImage::SaveJpeg(const Path& file) const {
  SaveImage(image_, file, img_jpeg_write_rgb);
}

void CRasterImage::SaveJpegGray(const Path& file) const {
  SaveImage(image_, file, img_jpeg_write_gray);
}

void CRasterImage::SaveJpeg2000(const Path& file, int rate_level, bool gray) const {
  SaveImage(image_, file, img_jp2_write, rate_level, gray);
}

CRasterByteBuffer CRasterImage::ExportBmp1() const {
  // Unlike the exports of 24 and 32 bits, this one has the headers and the palette in front of its
  // rows.
  return ExportImage(image_, img_bmp_write_indexed, 1, false, false);
}

CRasterByteBuffer CRasterImage::ExportBits24(bool top_down, bool padded) const {
  return ExportImage(image_, img_bmp_write_truecolor, 24, img_bmp_layout{false, padded, top_down});
}

CRasterByteBuffer CRasterImage::ExportBits32(bool top_down) const {
  // Rows of 32 bits are multiples of four bytes anyway, so padding would change nothing.
  return ExportImage(image_, img_bmp_write_truecolor, 32, img_bmp_layout{false, false, top_down});
}

// ---- Cutting and joining ----

img_status CRasterImage::AppendBelow(const CRasterImage& other) {
  return img_append_below(image_, other.image_);
}

img_status CRasterImage::AppendRight(const CRasterImage& other) {
  return img_append_right(image_, other.image_);
}

CRasterImage CRasterImage::Crop(const img_box& box) const {
  // The part begins without pixels and is filled by img_crop; this picture stays whole.
  CRasterImage part;
  CheckStatus(img_crop(image_, part.image_, box));
  return part;
}

void CRasterImage::Paste(const CRasterImage& other, const img_box& box) {
  CheckStatus(img_paste(image_, other.image_, box));
}

// ---- Changes ----

void CRasterImage::ResampleBicubic(int height, int width, bool keep_aspect) {
  CheckStatus(img_resample_bicubic(image_, height, width, keep_aspect));
}

void CRasterImage::ResampleBilinear(int height, int width, bool keep_aspect, bool pad) {
  CheckStatus(img_resample_bilinear(image_, height, width, keep_aspect, pad));
}

void CRasterImage::ToGray() {
  CheckStatus(img_to_gray(image_));
}

void CRasterImage::Laplacian() {
  CheckStatus(img_laplacian(image_));
}

void CRasterImage::ReduceTo2(bool coarse, bool keep_colors) {
  // The number is bits for each pixel: 1 gives two colours, 4 gives 16 and 8 gives 256.
  CheckStatus(img_reduce_to_bits(image_, 1, coarse, keep_colors));
}

void CRasterImage::ReduceTo16(bool coarse, bool keep_colors) {
  CheckStatus(img_reduce_to_bits(image_, 4, coarse, keep_colors));
}

void CRasterImage::ReduceTo256(bool coarse, bool keep_colors) {
  CheckStatus(img_reduce_to_bits(image_, 8, coarse, keep_colors));
}

void CRasterImage::CmykRoundTrip(float black_limit) {
  CheckStatus(img_cmyk_round_trip(image_, black_limit));
}

void CRasterImage::RemoveBackground() {
  // This threshold keeps what is 111 or darker in some channel, once the paper has been made
  // white.
  CheckStatus(img_remove_background(image_, 144));
}

void CRasterImage::LevelBackground() {
  CheckStatus(img_flatten_background(image_));
}

void CRasterImage::Invert() {
  CheckStatus(img_invert_channel_to_gray(image_));
}

void CRasterImage::KeepRed() {
  CheckStatus(img_keep_high_channel(image_));
}

void CRasterImage::ColorDifference() const {
  CheckStatus(IsLoaded() ? IMG_OK : IMG_INVALID_IMAGE);
}

int CRasterImage::CountColors(int limit) const {
  return img_count_colors(image_, limit);
}

// ---- Marks ----

img_regions CRasterImage::FindRegions(const img_recognizer& is_mark) {
  img_regions lines;
  CheckStatus(img_find_regions(image_, lines, is_mark));
  return lines;
}

void CRasterImage::PaintRegions(const img_recognizer& is_mark) {
  CheckStatus(img_paint_regions(image_, is_mark));
}

CRasterImageArray CRasterImage::ExtractRegions(bool paint, const img_recognizer& is_mark) {
  // The regions are looked for once, so the boxes that are cut out are the same ones that are
  // painted.
  const img_regions lines = FindRegions(is_mark);
  CRasterImageArray marks;
  for (const img_region_line& line : lines) {
    // The marks come line by line, and within a line in the order of its boxes.
    for (const img_box& box : line.boxes)
      marks.push_back(Crop(box));
  }
  // Painting must wait until all marks are cut out, or they would be copied with the paint over
  // them.
  if (paint) img_paint_boxes(image_, lines);
  return marks;
}
