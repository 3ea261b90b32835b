/*
 * Gives pictures names that can be found again, and writes them as PNG, JPEG, BMP or GIF. A lookup
 * tries the picture's origin first and then a digest of its content; what it notes of a miss is
 * used by the AddImageName that follows. The writers get 32-bit pixels from PixelReader, which
 * brings rows, mask, matte and ink together. Looking for a palette takes a pass of its own before
 * the one that writes, and each pass needs a new reader because that rewinds the rows.
 */
#include "dc/export/export_services.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <vector>

#include "core/ciphers/sha256.h"
#include "core/streams/stream.h"
#include "imaging/color/popular_colors.h"
#include "imaging/files/gif_writer.h"
#include "imaging/files/png.h"
#include "imaging/jpeg/jpeg.h"

namespace {

using Format = qvPictureRows::Format;

// Each number takes eight bytes whatever its size, so neighbours can't run together: 1, 23 and 12,
// 3 give different digests.
void AddNumber(qvSHA256Context& digest, std::uint64_t number) {
  std::uint8_t bytes[sizeof number];
  std::memcpy(bytes, &number, sizeof number);
  digest.Update(bytes);
}

// False when the rows end too early.
bool AddRows(qvSHA256Context& digest, qvPictureRows* rows) {
  if (!rows) return true;
  // Size and format go in before the bytes, since the same two bytes can be a picture of 16 by 1
  // or of 8 by 2 pixels.
  AddNumber(digest, static_cast<std::uint64_t>(rows->Width()));
  AddNumber(digest, static_cast<std::uint64_t>(rows->Height()));
  AddNumber(digest, static_cast<std::uint64_t>(rows->GetFormat()));
  if (!rows->Rewind()) return false;
  Bytes row(rows->RowBytes());
  for (int y = 0; y < rows->Height(); ++y) {
    if (!rows->ReadRow(row)) return false;
    digest.Update(row);
  }
  return true;
}

enum class Opacity { Kept, OnWhite };

// The rows of a picture as 0xAARRGGBB, not multiplied, with the opacity of its mask or as they
// look on white paper.
class PixelReader {
 public:
  // Rewinds rows and mask, so a reader made while another one still reads the same picture
  // disturbs it.
  PixelReader(const qvDrawnImage& image, COLORREF ink, Opacity opacity)
      : image_(image),
        ink_(qvToARGB(ink)),
        width_(image.rows ? image.rows->Width() : 0),
        format_(image.rows ? image.rows->GetFormat() : Format::Bits),
        opacity_(opacity) {
    // Missing rows give width 0, so the width has to be tested before image.rows is used.
    is_open_ = width_ > 0 && image.rows->Height() > 0 && image.rows->Rewind() &&
               (!image.mask || (image.mask->Width() > 0 && image.mask->Rewind()));
    if (!is_open_) return;
    row_.resize(image.rows->RowBytes());
    if (image.mask) mask_row_.resize(image.mask->RowBytes());
  }
  bool IsOpen() const { return is_open_; }
  int Width() const { return width_; }
  int Height() const { return image_.rows->Height(); }

  // Needs an open reader. The mask belongs to the row that y_ still names, so y_ goes up after it;
  // white paper comes last because it needs the final opacity.
  bool ReadRow(std::vector<std::uint32_t>& pixels) {
    if (!image_.rows->ReadRow(row_)) return false;
    pixels.resize(static_cast<std::size_t>(width_));
    if (format_ == Format::BGRA) {
      // The bytes B, G, R, A read as a little-endian number are 0xAARRGGBB already. The whole row
      // is copied, so RowBytes must be four times the width.
      std::memcpy(pixels.data(), row_.data(), row_.size());
    } else {
      for (int x = 0; x < width_; ++x)
        pixels[static_cast<std::size_t>(x)] = PixelAt(x);
    }
    if (image_.mask && !ApplyMask(pixels)) return false;
    ++y_;
    if (opacity_ == Opacity::Kept) return true;
    for (std::uint32_t& pixel : pixels) {
      if (pixel >> 24 != 255) pixel = qvOver(qvPremultiplied(pixel), 0xFFFFFFFF);
    }
    return true;
  }

 private:
  static bool BitAt(const Bytes& row, int x) {
    // The leftmost pixel is the highest bit: for x = 10, byte 1 is shifted by 2, which brings its
    // bit 0x20 to 0x80.
    return row[static_cast<std::size_t>(x / 8)] << (x % 8) & 0x80;
  }
  std::uint32_t PixelAt(int x) const {
    if (format_ == Format::Gray) return 0xFF000000 | row_[static_cast<std::size_t>(x)] * 0x010101u;
    const bool is_white = BitAt(row_, x);
    // In a stencil a bit of 0 takes the ink and a bit of 1 is fully transparent.
    return image_.stencil ? is_white ? 0 : ink_ : is_white ? 0xFFFFFFFF : 0xFF000000;
  }

  // Masks of another size are taken at the nearest place.
  bool ApplyMask(std::vector<std::uint32_t>& pixels) {
    qvPictureRows& mask = *image_.mask;
    const std::int64_t wanted = std::int64_t{y_} * mask.Height() / image_.rows->Height();
    // Reads forward until mask_row_ holds the wanted row. With 50 mask rows for 100 picture rows,
    // y_ = 6 and 7 both want row 3, and the second reads nothing; with 200 mask rows, 6 and 7 want
    // 12 and 14, and row 13 is passed over.
    for (; mask_rows_read_ <= wanted; ++mask_rows_read_) {
      if (!mask.ReadRow(mask_row_)) return false;
    }
    const int mask_width = mask.Width();
    const bool has_bits = mask.GetFormat() == Format::Bits;
    for (int x = 0; x < width_; ++x) {
      const int at =
          mask_width == width_ ? x : static_cast<int>(std::int64_t{x} * mask_width / width_);
      const std::uint32_t opacity =
          has_bits ? BitAt(mask_row_, at) * 255u : mask_row_[static_cast<std::size_t>(at)];
      std::uint32_t& pixel = pixels[static_cast<std::size_t>(x)];
      // An opacity of 0 would divide by zero, and the colour of such a pixel can't be seen anyway.
      if (image_.matte && opacity > 0) pixel = WithoutMatte(pixel, opacity);
      pixel = qvScaleByte(pixel >> 24, opacity) << 24 | (pixel & 0xFFFFFF);
    }
    return true;
  }
  // Solves mixed = matte + (pure - matte) * opacity / 255 for pure. Over a black matte, 64 at
  // opacity 128 gives 64 * 255 / 128 = 127; 130 would give 258, hence the clamp.
  std::uint32_t WithoutMatte(std::uint32_t pixel, std::uint32_t opacity) const {
    const std::uint32_t matte = qvToARGB(*image_.matte);
    std::uint32_t result = pixel & 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8) {
      const int below = static_cast<int>(matte >> shift & 255);
      const int mixed = static_cast<int>(pixel >> shift & 255);
      const int pure = below + (mixed - below) * 255 / static_cast<int>(opacity);
      result |= static_cast<std::uint32_t>(std::clamp(pure, 0, 255)) << shift;
    }
    return result;
  }

  qvDrawnImage image_;
  std::uint32_t ink_;
  int width_;
  Format format_;
  Opacity opacity_;
  bool is_open_ = false;
  int y_ = 0;  // of the next row
  std::int64_t mask_rows_read_ = 0;
  Bytes row_;
  Bytes mask_row_;
};

// How few bits can hold a picture's colours.
class Palette {
 public:
  // False when the picture can't be read.
  bool Read(PixelReader reader) {
    if (!reader.IsOpen()) return false;
    std::vector<std::uint32_t> pixels;
    for (int y = 0; y < reader.Height(); ++y) {
      if (!reader.ReadRow(pixels)) return false;
      // Differs from the first pixel for certain, so the first run is added too. After that only
      // the start of a run costs a lookup.
      std::uint32_t last = ~pixels[0];
      for (const std::uint32_t pixel : pixels) {
        if (std::exchange(last, pixel) != pixel) Add(pixel);
      }
    }
    // Reading goes on past the limit because IsOpaque must hold for every pixel. An empty list
    // then says that there are too many colours.
    if (colors_.size() > most) colors_.clear();
    return true;
  }

  bool IsOpaque() const { return is_opaque_; }
  // 0xRRGGBB; empty for more than 256 colours.
  const std::vector<std::uint32_t>& Colors() const { return colors_; }
  int Bits() const {
    return colors_.empty() ? 24 : colors_.size() <= 2 ? 1 : colors_.size() <= 16 ? 4 : 8;
  }
  // A row of zeros becomes one of places in the palette.
  void Pack(std::span<const std::uint32_t> pixels, std::uint8_t* row) const {
    const std::size_t bits = static_cast<std::size_t>(Bits());
    for (std::size_t x = 0; x < pixels.size(); ++x) {
      // Throws for a colour that Read hasn't seen, so the pixels must come from the same picture,
      // ink and opacity.
      const unsigned place = places_.at(pixels[x] & 0xFFFFFF);
      // At 4 bits, x = 3 goes to byte 1 with a shift of 8 - 4 - 4 = 0, into the lower half.
      row[x * bits / 8] |= static_cast<std::uint8_t>(place << (8 - bits - x * bits % 8));
    }
  }

 private:
  static constexpr std::size_t most = 256;

  void Add(std::uint32_t pixel) {
    is_opaque_ &= pixel >> 24 == 255;
    if (colors_.size() > most) return;
    // The 257th colour wraps to place 0, so Pack must not be used once Colors() is empty.
    const auto place = static_cast<std::uint8_t>(colors_.size());
    if (places_.try_emplace(pixel & 0xFFFFFF, place).second) colors_.push_back(pixel & 0xFFFFFF);
  }

  bool is_opaque_ = true;
  std::vector<std::uint32_t> colors_;
  std::unordered_map<std::uint32_t, std::uint8_t> places_;
};

void AppendColor(Bytes& row, std::uint32_t pixel) {
  row.push_back(static_cast<std::uint8_t>(pixel >> 16));
  row.push_back(static_cast<std::uint8_t>(pixel >> 8));
  row.push_back(static_cast<std::uint8_t>(pixel));
}

auto SinkOf(qvIOBasic& stream) {
  return [&stream](ByteView bytes) {
    stream.Write(bytes.data(), bytes.size());
    return !stream.Failed();
  };
}

// A scan: looking for a palette would cost more than it saves.
bool IsLargeGray(const qvDrawnImage& image) {
  // The rows will go out as they are, so pictures that need ink, opacity or colour don't qualify.
  // 400 by 300 pixels are large enough, 300 by 300 are not.
  return image.rows && !image.mask && !image.stencil && image.rows->GetFormat() != Format::BGRA &&
         std::int64_t{image.rows->Width()} * image.rows->Height() > 100'000;
}

bool WriteGrayPng(qvIOBasic& stream, qvPictureRows& rows) {
  PngImage header;
  header.width = rows.Width();
  header.height = rows.Height();
  header.components = 1;
  // A bit of 1 is white both in these rows and in a grey PNG of one bit, so nothing has to be
  // turned round.
  header.bits = rows.GetFormat() == Format::Bits ? 1 : 8;
  if (!rows.Rewind()) return false;
  PngEncoder encoder(header, SinkOf(stream));
  Bytes row(rows.RowBytes());
  for (int y = 0; y < header.height; ++y) {
    if (!rows.ReadRow(row) || !encoder.AddRow(row)) return false;
  }
  return encoder.Finish();
}

// A device-independent bitmap: rows bottom-up, each padded to four bytes.
struct Dib {
  int width = 0;
  int height = 0;
  int bits = 0;
  std::vector<std::uint32_t> palette;  // 0x00RRGGBB
  Bytes rows;

  bool Read(const qvDrawnImage& image, COLORREF ink) {
    Palette colors;
    PixelReader reader(image, ink, Opacity::OnWhite);
    if (!colors.Read(reader)) return false;
    // The palette pass has used up the rows, and a new reader rewinds them.
    reader = PixelReader(image, ink, Opacity::OnWhite);
    width = reader.Width();
    height = reader.Height();
    palette = colors.Colors();
    bits = colors.Bits();
    // Rounds up to whole groups of 32 bits: ten pixels at 24 bits are 240 bits, so 8 groups or 32
    // bytes.
    const std::size_t stride =
        (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 31) / 32 * 4;
    // Only new bytes become zero, and both Pack and the padding need zeros, so Read wants a Dib
    // that is still empty.
    rows.resize(stride * static_cast<std::size_t>(height));
    std::vector<std::uint32_t> pixels;
    for (int y = height - 1; y >= 0; --y) {
      if (!reader.ReadRow(pixels)) return false;
      std::uint8_t* const row = &rows[stride * static_cast<std::size_t>(y)];
      if (!palette.empty()) {
        colors.Pack(pixels, row);
        continue;
      }
      for (std::size_t x = 0; x < pixels.size(); ++x) {
        std::memcpy(row + 3 * x, &pixels[x], 3);  // blue, green, red
      }
    }
    return true;
  }

  // Needs rows of 24 bits, as Read leaves them when the palette is empty.
  void ReduceColors() {
    const auto columns = static_cast<std::size_t>(width), lines = static_cast<std::size_t>(height);
    qvPopularColors colors(columns * lines);
    std::vector<std::uint32_t> pixels(columns);
    for (std::size_t y = 0; y < lines; ++y) {
      for (std::size_t x = 0; x < columns; ++x)
        std::memcpy(&pixels[x], &rows[rows.size() / lines * y + 3 * x], 3);
      colors.Add(pixels);
    }
    qvPopularColors::Reduced reduced = colors.Reduce();
    palette = std::move(reduced.palette);
    bits = 8;
    // The indices come without padding, one byte a pixel, while these rows are padded: 10 columns
    // take 12 bytes.
    const std::size_t stride = (columns + 3) / 4 * 4;
    rows.assign(stride * lines, 0);
    for (std::size_t y = 0; y < lines; ++y)
      std::copy_n(&reduced.indices[columns * y], columns, &rows[stride * y]);
  }

  static constexpr std::uint32_t header_size = 40;
  std::uint32_t GetBitsOffset() const {
    return header_size + static_cast<std::uint32_t>(palette.size()) * 4;
  }
  bool Write(qvIOBasic& stream) const {
    const auto write = [&stream](std::uint32_t value) { stream.WriteUInt32(value, false); };
    write(header_size);
    write(static_cast<std::uint32_t>(width));
    write(static_cast<std::uint32_t>(height));
    // Two 16-bit fields written as one number: 24 bits give 0x00180001.
    write(1 | static_cast<std::uint32_t>(bits) << 16);  // planes, bits
    write(0);                                           // not compressed
    write(static_cast<std::uint32_t>(rows.size()));
    write(0);  // density
    write(0);
    write(static_cast<std::uint32_t>(palette.size()));
    write(0);
    for (const std::uint32_t color : palette) {
      write(color);
    }
    stream.Write(rows.data(), rows.size());
    return !stream.Failed();
  }
};

}  // namespace

// ---- What stands in the package ------------------------------------------------

const std::string* qvExportServices::LookupOrigin(const qvDrawnImage& image) {
  // Otherwise AddImageName could file the name under the digest of an earlier picture.
  has_pending_key_ = false;
  pending_origin_ = qvPictureKey(image);
  return names_by_origin_.Find(pending_origin_);
}

const std::string* qvExportServices::LookupImageCache(const qvDrawnImage& image) {
  if (const std::string* const name = LookupOrigin(image)) return name;
  qvSHA256Context digest;
  // The same bytes look different in another encoding, as a stencil or with another matte.
  AddNumber(digest, static_cast<std::uint64_t>(image.encoded.code));
  AddNumber(digest, image.stencil);
  AddNumber(digest, image.matte.value_or(qvNoColor));
  // Encoded data stands for the rows: those need not be decoded then.
  const bool is_encoded = image.encoded.data != nullptr;
  if (is_encoded) digest.Update(*image.encoded.data);
  // The mask is read even for an encoded picture. If rows fail there is no key, and the picture
  // can be remembered by its origin alone.
  has_pending_key_ =
      (is_encoded || AddRows(digest, image.rows.get())) && AddRows(digest, image.mask.get());
  if (!has_pending_key_) return nullptr;
  pending_key_ = digest.Final();
  const auto known = image_names_.find(pending_key_);
  if (known == image_names_.end()) return nullptr;
  has_pending_key_ = false;
  // An equal picture has a name already. With this origin noted too, the next lookup of it needs
  // no reading.
  names_by_origin_.Add(pending_origin_, known->second);
  return &known->second;
}

void qvExportServices::AddImageName(std::string name) {
  // Both pending values are used up, so a second call without a new lookup files nothing.
  names_by_origin_.Add(std::exchange(pending_origin_, {}), name);
  if (std::exchange(has_pending_key_, false)) image_names_[pending_key_] = std::move(name);
}

bool qvExportServices::FindSharedResource(std::u16string& name,
                                          const zwExternalResource& resource) const {
  // A name that is taken counts as found, without comparing what stands there with the resource.
  if (!name.empty() && resources_.contains(name)) return true;
  // Takes the first match in the order of names. The entries are dereferenced unchecked, which
  // relies on AddSharedResource keeping null out.
  const auto equal = std::ranges::find_if(
      resources_, [&](const auto& entry) { return entry.second->IsSameName(resource); });
  if (equal == resources_.end()) return false;
  name = equal->first;
  return true;
}

void qvExportServices::AddSharedResource(std::shared_ptr<const zwExternalResource> resource,
                                         std::u16string name) {
  if (resource) resources_[std::move(name)] = std::move(resource);
}

// ---- Pictures as files ---------------------------------------------------------

bool qvWriteBitmapToPng(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink) {
  if (IsLargeGray(image)) return WriteGrayPng(stream, *image.rows);
  Palette colors;
  if (!colors.Read(PixelReader(image, ink, Opacity::Kept))) return false;
  PixelReader reader(image, ink, Opacity::Kept);
  PngImage header;
  header.width = reader.Width();
  header.height = reader.Height();
  // The palette holds no opacity, so a single pixel that isn't opaque leads to four components
  // instead.
  const bool has_palette = colors.IsOpaque() && !colors.Colors().empty();
  header.components = has_palette ? 1 : colors.IsOpaque() ? 3 : 4;
  if (has_palette) {
    header.bits = colors.Bits();
    header.palette = colors.Colors();
    for (std::uint32_t& color : header.palette) {
      color |= 0xFF000000;
    }
  }
  PngEncoder encoder(header, SinkOf(stream));
  Bytes row;
  std::vector<std::uint32_t> pixels;
  for (int y = 0; y < header.height; ++y) {
    if (!reader.ReadRow(pixels)) return false;
    // Pack needs a row of zeros at full length, while AppendColor adds to an empty one.
    row.assign(has_palette ? header.Stride() : 0, 0);
    if (has_palette) {
      colors.Pack(pixels, row.data());
    } else {
      for (const std::uint32_t pixel : pixels) {
        AppendColor(row, pixel);
        if (header.components == 4) row.push_back(static_cast<std::uint8_t>(pixel >> 24));
      }
    }
    if (!encoder.AddRow(row)) return false;
  }
  return encoder.Finish();
}

bool qvWriteBitmap24ToStream(qvIOBasic& stream, const qvDrawnImage& image, int quality) {
  // Data that is passed on keeps its own quality, and a mask isn't applied to it.
  if (image.encoded.data && qvIsJpeg(image.encoded.code)) {
    return SinkOf(stream)(*image.encoded.data);
  }
  PixelReader reader(image, 0, Opacity::OnWhite);
  if (!reader.IsOpen()) return false;
  // The pixels of a small picture are often shown large.
  const bool is_large = std::int64_t{reader.Width()} * reader.Height() > 250'000;
  JpegEncoder encoder({.width = reader.Width(),
                       .height = reader.Height(),
                       .quality = quality,
                       .halves_color = is_large},
                      SinkOf(stream));
  Bytes row;
  std::vector<std::uint32_t> pixels;
  for (int y = 0; y < reader.Height(); ++y) {
    if (!reader.ReadRow(pixels)) return false;
    row.clear();
    for (const std::uint32_t pixel : pixels) {
      AppendColor(row, pixel);
    }
    if (!encoder.AddRow(row)) return false;
  }
  return encoder.Finish();
}

bool qvWriteBmpFile(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink) {
  Dib dib;
  if (!dib.Read(image, ink)) return false;
  constexpr std::uint32_t file_header_size = 14;
  // Counted from the start of the file to the pixels: with 256 colours 14 + 40 + 1024 = 1078.
  const std::uint32_t offset = file_header_size + dib.GetBitsOffset();
  stream.Write("BM");
  stream.WriteUInt32(offset + static_cast<std::uint32_t>(dib.rows.size()), false);
  stream.WriteUInt32(0, false);
  stream.WriteUInt32(offset, false);
  return dib.Write(stream);
}

bool qvWriteBitmapInfo(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink) {
  Dib dib;
  return dib.Read(image, ink) && dib.Write(stream);
}

bool qvWriteBitmapAsGif(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink) {
  Dib dib;
  if (!dib.Read(image, ink)) return false;
  // GIF allows no more than 256 colours, and an empty palette means that there were more.
  if (dib.palette.empty()) dib.ReduceColors();
  Bytes file;
  if (BmpToGif(dib.width, dib.height, dib.bits, dib.rows, dib.palette, file) != IMG_OK) {
    return false;
  }
  return SinkOf(stream)(file);
}

std::u16string_view qvGetTextLine(std::u16string_view text, std::size_t index) {
  // Each round drops one line with its break: in "a\nb", index 1 gives "b", and index 2 finds no
  // break and gives nothing. The result is a view into the caller's text, which must outlive it.
  for (; index > 0; --index) {
    const std::size_t end = text.find(u'\n');
    if (end == std::u16string_view::npos) return {};
    text.remove_prefix(end + 1);
  }
  return text.substr(0, text.find(u'\n'));
}
