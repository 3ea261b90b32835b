/*
 * Turns pictures and canvases into PNG or JPEG bytes. qvMakeImageFile picks the shortest way: a
 * JPEG that is already there is copied without its extra segments, bits and grays go straight into
 * a PNG, and the rest is encoded from its pixels. The row classes wrap another source to change
 * its size or colours while it is read, so a picture is never held whole for that. Rows are read
 * in order, and a source that was read before has to be rewound first. qvRecentImageFiles keeps
 * results for pictures that return.
 */
#include "report/export/picture_files.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <unordered_set>

#include "core/streams/stream.h"
#include "dc/export/export_services.h"
#include "dc/screen/canvas_png.h"
#include "dc/screen/windows_dc.h"
#include "imaging/files/png.h"
#include "imaging/jpeg/jpeg_segments.h"
#include "platform/page_work.h"
#include "report/objects/pictures/picture_image.h"

namespace {

using FileType = qvImageFile::Type;
using RowFormat = qvPictureRows::Format;

// Reads a row, white where damaged data gives none; false when the time of the page is over.
bool ReadOrWhiten(qvPictureRows& rows, std::span<std::uint8_t> row) {
  if (rows.ReadRow(row)) return true;
  // In a stencil's palette a set bit is the clear entry, so its damaged rows paint nothing.
  std::ranges::fill(row, 0xFF);
  return !qvPageWork::IsOver();
}

// Rows at another size.
class FittedRows : public qvPictureRows {
 public:
  // The sizes come from rows_, since the parameter has been moved from; rows_ must stay declared
  // before given_. Two columns fitted to six are taken from 0, 0, 0, 1, 1, 1.
  FittedRows(std::shared_ptr<qvPictureRows> rows, int width, int height)
      : rows_(std::move(rows)), given_(rows_->RowBytes()), width_(width), height_(height) {
    const auto given_width = static_cast<std::size_t>(rows_->Width());
    columns_.resize(static_cast<std::size_t>(width));
    for (std::size_t x = 0; x < columns_.size(); ++x)
      columns_[x] = static_cast<std::uint32_t>(x * given_width / columns_.size());
  }

  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return rows_->GetFormat(); }
  bool Rewind() override {
    // Both counters go back together with the source, or given_ would pass for a row that it
    // doesn't hold.
    y_ = rows_read_ = 0;
    return rows_->Rewind();
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    // The source is read up to the wanted row: enlarging uses given_ again without reading,
    // shrinking reads past rows. From 2 rows to 6, rows 0 to 2 show row 0 and rows 3 to 5 show row
    // 1.
    const std::int64_t wanted = y_++ * rows_->Height() / height_;
    for (; rows_read_ <= wanted; ++rows_read_) {
      if (!ReadOrWhiten(*rows_, given_)) return false;
    }
    const Format format = GetFormat();
    // Bits are only ever set below, so what the buffer held before must go.
    if (format == Format::Bits) std::ranges::fill(row, 0);
    for (std::size_t x = 0; x < columns_.size(); ++x) {
      const std::size_t from = columns_[x];
      if (format == Format::BGRA)
        std::memcpy(&row[4 * x], &given_[4 * from], 4);
      else if (format == Format::Gray)
        row[x] = given_[from];
      else
        row[x / 8] |= (given_[from / 8] << from % 8 & 0x80) >> x % 8;
    }
    return true;
  }

 private:
  std::shared_ptr<qvPictureRows> rows_;
  Bytes given_;
  std::vector<std::uint32_t> columns_;  // from which each of its own comes
  int width_;
  int height_;
  std::int64_t y_ = 0;
  std::int64_t rows_read_ = 0;
};

// Rows whose colours have gone through transfer functions.
class CurvedRows : public qvPictureRows {
 public:
  CurvedRows(std::shared_ptr<qvPictureRows> rows, const qvColorCurves& curves)
      : rows_(std::move(rows)), reader_(*rows_), curves_(curves) {}

  int Width() const override { return rows_->Width(); }
  int Height() const override { return rows_->Height(); }
  Format GetFormat() const override { return Format::BGRA; }
  bool Rewind() override { return rows_->Rewind(); }
  bool ReadRow(std::span<std::uint8_t> row) override {
    const std::span<const std::int32_t> pixels = reader_.Read();
    for (std::size_t x = 0; x < pixels.size(); ++x) {
      const std::uint32_t pixel = curves_.Apply(static_cast<std::uint32_t>(pixels[x]) | 0xFF000000);
      std::memcpy(&row[4 * x], &pixel, sizeof pixel);
    }
    // After a failed read the row is left as it was; ReadOrWhiten is what fills it.
    return !pixels.empty();
  }

 private:
  std::shared_ptr<qvPictureRows> rows_;
  qvPixelReader reader_;
  qvColorCurves curves_;
};

// Many programs give each picture a mask, whether it needs one or not.
bool HidesNothing(qvPictureRows& mask) {
  // A row that can't be read counts as hiding something, so in doubt the mask stays.
  if (mask.GetFormat() != RowFormat::Gray || !mask.Rewind()) return false;
  Bytes row(mask.RowBytes());
  for (int y = 0; y < mask.Height(); ++y) {
    if (!mask.ReadRow(row) || std::ranges::count(row, 0xFF) != std::ssize(row)) return false;
  }
  return true;
}

// Without what tells a resolution, a turn or a profile, none of which counted in the document.
Bytes BareJpeg(ByteView file) {
  // The units follow the marker, the length, the five bytes of the name and the two of the
  // version: 2 + 2 + 5 + 2.
  constexpr std::size_t units_at = 11;
  constexpr std::uint8_t at_96_dpi[] = {1, 0, 96, 0, 96};
  std::size_t at = std::min<std::size_t>(file.size(), 2);
  Bytes bare(file.begin(), file.begin() + at);
  for (const JpegSegment& segment : img_jpeg_segments(file)) {
    // Counts skipped segments too, so that the copy after the loop starts where the segments end.
    at += segment.bytes.size();
    const std::uint8_t marker = segment.GetMarker();
    // The Adobe segment stays because decoders learn from it how the colours were transformed.
    if (marker > JpegSegment::Jfif && marker != JpegSegment::Adobe) continue;
    const auto copy = bare.insert(bare.end(), segment.bytes.begin(), segment.bytes.end());
    if (marker == JpegSegment::Jfif && segment.bytes.size() >= units_at + sizeof at_96_dpi)
      std::ranges::copy(at_96_dpi, copy + units_at);
  }
  bare.insert(bare.end(), file.begin() + at, file.end());
  return bare;
}

bool IsFullColor(qvPictureRows& rows) {
  constexpr std::size_t palette = 256;
  if (rows.GetFormat() != RowFormat::BGRA || !rows.Rewind()) return false;
  std::unordered_set<std::int32_t> colors;
  qvPixelReader reader(rows);
  // Stops at the 257th colour; a picture with 256 still becomes a PNG. A damaged row ends the
  // count with what was found so far.
  for (int y = 0; y < rows.Height() && colors.size() <= palette; ++y) {
    const std::span<const std::int32_t> pixels = reader.Read();
    if (pixels.empty()) break;
    std::int32_t last = -1;
    for (const std::int32_t pixel : pixels) {
      if (std::exchange(last, pixel) != pixel) colors.insert(pixel);
    }
  }
  return colors.size() > palette;
}

// Bits and grays go into the file as they come.
std::optional<qvImageFile> WritePlainPng(qvPictureRows& rows, std::vector<std::uint32_t> palette) {
  PngImage header;
  header.width = rows.Width();
  header.height = rows.Height();
  header.components = 1;
  header.bits = rows.GetFormat() == RowFormat::Bits ? 1 : 8;
  header.palette = std::move(palette);
  qvImageFile file;
  PngEncoder encoder(header, [&](ByteView bytes) {
    file.bytes.insert(file.bytes.end(), bytes.begin(), bytes.end());
    return true;
  });
  if (!rows.Rewind()) return std::nullopt;
  Bytes row(rows.RowBytes());
  for (int y = 0; y < header.height; ++y) {
    if (!ReadOrWhiten(rows, row)) return std::nullopt;
    encoder.AddRow(row);
  }
  return encoder.Finish() ? std::optional(std::move(file)) : std::nullopt;
}

std::optional<qvImageFile> WriteColors(const qvDrawnImage& image, COLORREF ink, FileType type) {
  constexpr int jpeg_quality = 90;
  const bool is_jpeg =
      type == FileType::Jpeg || (type == FileType::Fitting && IsFullColor(*image.rows));
  qvBasicStream file;
  if (is_jpeg ? !qvWriteBitmap24ToStream(file, image, jpeg_quality)
              : !qvWriteBitmapToPng(file, image, ink)) {
    return std::nullopt;
  }
  if (is_jpeg) return qvImageFile{FileType::Jpeg, BareJpeg(file.Data())};
  return qvImageFile{FileType::Png, {file.Data().begin(), file.Data().end()}};
}

}  // namespace

qvDrawnImage qvWithEnoughPixels(qvDrawnImage image, const qvMatrix& to_units) {
  std::int64_t width = image.rows->Width();
  std::int64_t height = image.rows->Height();
  if (image.mask) {
    width = std::max<std::int64_t>(width, image.mask->Width());
    height = std::max<std::int64_t>(height, image.mask->Height());
  }
  if (!image.interpolate && !image.encoded.data && width > 0 && height > 0) {
    // Few sizes, so that a picture that is drawn in many needs few files.
    const auto enlarged = [](std::int64_t pixels, double units) {
      constexpr double longest = 1024;
      // Whole powers of two only: 100 pixels over 500 units give a factor of 5, rounded up to 8,
      // hence 800 pixels. Below 2 the size stays.
      const double factor = std::min(units, longest) / static_cast<double>(pixels);
      return factor >= 2 ? pixels * std::bit_ceil(static_cast<std::uint32_t>(factor)) : pixels;
    };
    // The lengths of the picture's sides in units, which hold for a turned picture too.
    const qvMatrix m = image.placement.Then(to_units);
    width = enlarged(width, std::hypot(m.a, m.b));
    height = enlarged(height, std::hypot(m.c, m.d));
  }
  // About 67 million; a picture that would need more keeps the rows that it has.
  constexpr std::int64_t most_pixels = 1 << 26;
  if ((width > image.rows->Width() || height > image.rows->Height()) &&
      width * height <= most_pixels)
    image.rows = std::make_shared<FittedRows>(image.rows, width, height);
  return image;
}

COLORREF qvWithCurves(COLORREF color, const qvColorCurves& curves) {
  const auto rgb = static_cast<int>(curves.Apply(qvToARGB(color)) & 0xFFFFFF);
  // ARGB has red on top and COLORREF has it at the bottom, so the channels are taken apart. The
  // top byte of the colour is kept.
  return (color & 0xFF000000) | qvRGB(rgb >> 16, rgb >> 8, rgb);
}

qvDrawnImage qvWithCurves(qvDrawnImage image, const qvColorCurves& curves) {
  image.rows = std::make_shared<CurvedRows>(image.rows, curves);
  image.origin = {};
  // Otherwise qvMakeImageFile could copy the encoded JPEG, whose colours haven't gone through the
  // curves.
  image.encoded = {};
  return image;
}

std::optional<qvImageFile> qvMakeImageFile(qvDrawnImage image, COLORREF ink, FileType type) {
  // Goes first, as a picture freed of a needless mask may still become a JPEG.
  if (image.mask && HidesNothing(*image.mask)) image.mask = nullptr;
  if (image.mask || image.stencil) type = FileType::Png;
  const RowFormat format = image.rows->GetFormat();
  if (!image.mask) {
    if (image.stencil && format == RowFormat::Bits)
      return WritePlainPng(*image.rows, {qvToARGB(ink), qvToARGB(ink) & 0xFFFFFF});
    if (type != FileType::Png && image.encoded.data && qvIsJpeg(image.encoded.code))
      return qvImageFile{FileType::Jpeg, BareJpeg(*image.encoded.data)};
    if (format != RowFormat::BGRA && type != FileType::Jpeg) return WritePlainPng(*image.rows, {});
  }
  if (auto file = WriteColors(image, ink, type)) return file;
  // The second attempt keeps the size, but FittedRows gives white for rows that fail, so a damaged
  // picture still gets its file unless the time of the page is over.
  image.rows = std::make_shared<FittedRows>(image.rows, image.rows->Width(), image.rows->Height());
  return WriteColors(image, ink, type);
}

std::shared_ptr<const qvImageFile> qvRecentImageFiles::Make(const qvDrawnImage& image, COLORREF ink,
                                                            FileType type) {
  constexpr std::size_t largest = 1 << 24;
  qvDrawnImage as_seen = image;
  // The ink becomes part of the key, since one stencil in two inks needs two files.
  if (image.stencil) as_seen.matte = ink;
  const qvPictureKey key(as_seen);
  if (const auto* const known = files_.Find(key)) return *known;
  std::optional<qvImageFile> made = qvMakeImageFile(image, ink, type);
  if (!made) return nullptr;
  const auto file = std::make_shared<const qvImageFile>(std::move(*made));
  size_ += file->bytes.size();
  // The file that passes the limit empties the store and isn't kept itself, though the caller
  // still gets it. Files handed out earlier live on through their shared pointers.
  if (size_ > largest) {
    files_.Clear();
    size_ = 0;
  } else {
    files_.Add(key, file);
  }
  return file;
}

void qvDrawOnCanvas(const qvDC& device, qvCanvas& canvas, const std::function<void(qvDC&)>& draw) {
  qvGdiplusDC dc(canvas);
  dc.mixing = device.mixing;
  dc.purpose = device.purpose;
  dc.SetOwner(device.GetOwner());
  dc.LimitWork();
  draw(dc);
  // Reports a drawing that ran out of its allowance, which would otherwise pass for a complete
  // one.
  if (dc.IsExhausted()) qvPageWork::LeaveOut();
}

std::unique_ptr<qvCanvas> qvDrawArea(const qvDC& device, const qvRectF& area, qvPoint pixels,
                                     const std::function<void(qvDC&)>& draw) {
  auto canvas = std::make_unique<qvCanvas>(pixels.x, pixels.y);
  const qvMatrix from_square{area.Width(), 0, 0, area.Height(), area.left, area.top};
  // An area without width or height has no inverse, and its canvas stays clear. Otherwise the area
  // goes to the unit square and from there to pixels: with 1440 twips on 96 pixels, the middle
  // lands on 48.
  if (const auto to_square = from_square.Inverse()) {
    canvas->SetMatrix(to_square->Then(qvMatrix::Scale(pixels.x, pixels.y)));
    qvDrawOnCanvas(device, *canvas, draw);
  }
  return canvas;
}

qvImageFile qvMakeImageFile(const qvCanvas& canvas) {
  qvImageFile file;
  const auto append = [&](ByteView bytes) {
    file.bytes.insert(file.bytes.end(), bytes.begin(), bytes.end());
    return true;
  };
  if (!qvWritePng(canvas, append)) throw std::bad_alloc();
  return file;
}
