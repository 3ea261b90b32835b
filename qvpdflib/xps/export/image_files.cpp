/*
 * Turns a drawn image into the bytes of a PNG or JPEG file. Without a mask, JPEG data goes through
 * without new compression, and bits and grays go into a plain PNG. Other pixels become a JPEG if
 * they are opaque and of many colors, else a PNG; if that fails, a second try reads them through
 * FittedRows, which fills in for lost rows. AtSizeOfMask uses the same class to enlarge colors to
 * the size of their mask.
 */
#include "xps/export/image_files.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "core/stream.h"
#include "dc/exportservices.h"
#include "imaging/png.h"
#include "report/objects/pictureimage.h"

namespace xps {
namespace {

using RowFormat = qvPictureRows::Format;

// Rows at another size. What damaged data doesn't give is white.
class FittedRows : public qvPictureRows {
 public:
  FittedRows(std::shared_ptr<qvPictureRows> rows, int width, int height)
      : rows_(std::move(rows)), reader_(*rows_), width_(width), height_(height) {}

  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return Format::BGRA; }
  bool Rewind() override {
    y_ = rows_read_ = 0;
    return rows_->Rewind();
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    // Scales by repeating or skipping rows: 2 rows shown as 4 are taken as 0, 0, 1, 1. When there
    // are fewer rows to show, those between are read and passed over, since the reader goes in
    // order.
    for (const std::int64_t wanted = y_++ * rows_->Height() / height_; rows_read_ <= wanted;
         ++rows_read_) {
      pixels_ = reader_.Read();
    }
    for (std::size_t x = 0; x < static_cast<std::size_t>(width_); ++x) {
      const auto color = pixels_.empty() ? 0xFFFFFF : pixels_[x * pixels_.size() / width_];
      const std::uint32_t pixel = 0xFF000000 | static_cast<std::uint32_t>(color);
      std::memcpy(&row[4 * x], &pixel, 4);
    }
    return true;
  }

 private:
  // This has to be declared before the reader, which is built on it.
  std::shared_ptr<qvPictureRows> rows_;
  qvPixelReader reader_;
  std::span<const std::int32_t> pixels_;
  int width_;
  int height_;
  std::int64_t y_ = 0;
  std::int64_t rows_read_ = 0;
};

// Without what tells a resolution, a turn or a profile, none of which counted in the document.
Bytes BareJpeg(ByteView file) {
  constexpr std::uint8_t jfif = 0xE0, adobe = 0xEE, start_of_scan = 0xDA;
  constexpr std::size_t units_at = 11, densities_end = 16;
  std::size_t at = std::min<std::size_t>(file.size(), 2);
  Bytes bare(file.begin(), file.begin() + at);
  while (at + 4 <= file.size() && file[at] == 0xFF && file[at + 1] != start_of_scan) {
    const std::uint8_t marker = file[at + 1];
    // The length in the file counts its own two bytes but not the marker, so 16 there means 18 to
    // copy.
    const std::size_t length = 2 + (file[at + 2] << 8 | file[at + 3]);
    if (marker == 0xFF || length > file.size() - at) break;
    const std::size_t begin = bare.size();
    // Tables and frame headers have markers below 0xE0. 0xEE stays too, for decoders learn from it
    // how the colors are coded.
    if (marker <= jfif || marker == adobe)
      bare.insert(bare.end(), file.begin() + at, file.begin() + at + length);
    if (marker == jfif && length >= densities_end) {
      constexpr std::uint8_t at_96_dpi[] = {1, 0, 96, 0, 96};
      std::ranges::copy(at_96_dpi, bare.begin() + begin + units_at);
    }
    at += length;
  }
  // Scan data has no lengths to step over, so it is copied as it is, and so is the rest after a
  // segment that doesn't fit.
  bare.insert(bare.end(), file.begin() + at, file.end());
  return bare;
}

bool IsFullColor(qvPictureRows& rows) {
  constexpr std::size_t palette = 256;
  if (rows.GetFormat() != RowFormat::BGRA || !rows.Rewind()) return false;
  std::unordered_set<std::int32_t> colors;
  qvPixelReader reader(rows);
  // The count stops at the 257th color, for then no palette can hold them.
  for (int y = 0; y < rows.Height() && colors.size() <= palette; ++y) {
    std::int32_t last = -1;
    for (const std::int32_t pixel : reader.Read()) {
      if (std::exchange(last, pixel) != pixel) colors.insert(pixel);
    }
  }
  return colors.size() > palette;
}

// Bits and grays go into the file as they come.
std::optional<ImageFile> WritePlainPng(qvPictureRows& rows, std::vector<std::uint32_t> palette) {
  PngImage header;
  header.width = rows.Width();
  header.height = rows.Height();
  header.components = 1;
  header.bits = rows.GetFormat() == RowFormat::Bits ? 1 : 8;
  header.palette = std::move(palette);
  ImageFile file;
  PngEncoder encoder(header, [&](ByteView bytes) {
    file.bytes.insert(file.bytes.end(), bytes.begin(), bytes.end());
    return true;
  });
  if (!rows.Rewind()) return std::nullopt;
  Bytes row(rows.RowBytes());
  for (int y = 0; y < header.height; ++y) {
    // A lost row is white among bits and grays. In a stencil its ones pick the second palette
    // entry, which is transparent.
    if (!rows.ReadRow(row)) std::ranges::fill(row, 0xFF);
    encoder.AddRow(row);
  }
  return encoder.Finish() ? std::optional(std::move(file)) : std::nullopt;
}

std::optional<ImageFile> WriteColors(const qvDrawnImage& image, COLORREF ink) {
  constexpr int jpeg_quality = 90;
  // JPEG can't hold transparency, and it would blur flat drawings of few colors, which PNG keeps
  // exactly.
  const bool is_jpeg = !image.mask && !image.stencil && IsFullColor(*image.rows);
  qvBasicStream file;
  if (is_jpeg ? !qvWriteBitmap24ToStream(file, image, jpeg_quality)
              : !qvWriteBitmapToPng(file, image, ink)) {
    return std::nullopt;
  }
  if (is_jpeg) return ImageFile{opc::ContentType::Jpeg, BareJpeg(file.Data())};
  return ImageFile{opc::ContentType::Png, {file.Data().begin(), file.Data().end()}};
}

}  // namespace

qvDrawnImage AtSizeOfMask(qvDrawnImage image) {
  if (!image.mask || image.stencil) return image;
  const int width = std::max(image.rows->Width(), image.mask->Width());
  const int height = std::max(image.rows->Height(), image.mask->Height());
  constexpr std::int64_t most_pixels = 1 << 26;
  // Colors of 100 x 50 with a mask of 200 x 40 become 200 x 50. Beyond 2^26 pixels the image keeps
  // its size; the product has 64 bits so that large sizes don't overflow in this test.
  if ((width > image.rows->Width() || height > image.rows->Height()) &&
      std::int64_t{width} * height <= most_pixels) {
    image.rows = std::make_shared<FittedRows>(image.rows, width, height);
  }
  return image;
}

std::optional<ImageFile> MakeImageFile(const qvDrawnImage& image, COLORREF ink) {
  const RowFormat format = image.rows->GetFormat();
  if (!image.mask) {
    // Index 0 paints the ink, and index 1 is the same color without alpha.
    if (image.stencil && format == RowFormat::Bits)
      return WritePlainPng(*image.rows, {qvToARGB(ink), qvToARGB(ink) & 0xFFFFFF});
    if (!image.stencil && image.encoded.data && qvIsJpeg(image.encoded.code))
      return ImageFile{opc::ContentType::Jpeg, BareJpeg(*image.encoded.data)};
    if (format != RowFormat::BGRA) return WritePlainPng(*image.rows, {});
  }
  if (auto file = WriteColors(image, ink)) return file;
  qvDrawnImage padded = image;
  padded.rows = std::make_shared<FittedRows>(image.rows, image.rows->Width(), image.rows->Height());
  return WriteColors(padded, ink);
}

}  // namespace xps
