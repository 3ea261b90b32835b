// New pictures: rows on their way into an encoder, and what their dictionary then has to say.
#include <algorithm>
#include <cstring>

#include "colorspace/images/image.h"
#include "core/filters/filters.h"
#include "core/filters/picture_encoders.h"

namespace {

using Kind = qvPDFImage::Encoding::Kind;

bool IsJbig2(Kind kind) {
  return kind == Kind::Jbig2 || kind == Kind::Jbig2Huffman;
}

// Gathers an encoder's output in memory, for Finish to move into the new picture's body. It takes
// whatever it is given, so a failure comes from the encoder and not from here.
struct Collector final : ByteSink {
  bool Write(ByteView data) override {
    bytes.insert(bytes.end(), data.begin(), data.end());
    return true;
  }
  Bytes bytes;
};

// One picture of one, three or a bit for each pixel.
class ImageWriter {
 public:
  // The encoder is chosen once, and `kind` must already suit the rows: MakeFromRows sees to that.
  // FilterOf has to name the matching filter for each case here, including Flate for the default.
  ImageWriter(int width, int height, int components, int bits, Kind kind, int quality)
      : width_(width), height_(height), components_(components), bits_(bits), kind_(kind) {
    switch (kind) {
      case Kind::Fax:
        // The fax encoder is told only the width; the height reaches the reader through Rows in
        // Finish.
        encoder_ = qvCCITTFaxEncoder(width);
        break;
      case Kind::Jbig2:
        encoder_ = qvJBIG2Encoder({.width = width, .height = height});
        break;
      case Kind::Jbig2Huffman:
        encoder_ = qvJBIG2Encoder({.width = width, .height = height, .coding = Jbig2Coding::MMR});
        break;
      case Kind::Jpeg:
        encoder_ = qvDCTEncoder(
            {.width = width, .height = height, .components = components, .quality = quality});
        break;
      case Kind::Jpeg2000:
        encoder_ = qvJPXEncoder(quality, width, height, components == 1);
        break;
      default:  // PNG's rows are what Flate data with predictors is
        // Header reads the members, which are set by now because the initialiser list runs before
        // this body.
        encoder_ = qvPNGEncoder(Header(), flate_level);
        break;
    }
  }

  // Rows go in from the top down, one call for each, in the layout that components and bits
  // promised to the constructor.
  bool AddRow(ByteView row) { return encoder_->Encode(row, collector_); }

  // To be called once, after the last row: it lets the encoder write what it still holds and then
  // moves the collected bytes away. Null when the encoder or the unpacking fails.
  qvRef<qvPDFImage> Finish() {
    if (!encoder_->Finish(collector_)) return {};
    auto image = qvMakeRef<qvPDFImage>();
    image->Subtype = "Image";
    image->Width = width_;
    image->Height = height_;
    image->BitsPerComponent = bits_;
    image->ColorSpace = qvVariant::Name(components_ == 1 ? "DeviceGray" : "DeviceRGB");
    qvDictionary parameters;
    if (kind_ == Kind::Flate) {
      // The encoder made a whole PNG file, but the body needs only its compressed rows, so they
      // are taken out of the file here.
      PngImage packed;
      if (img_png_read_packed(collector_.bytes, packed) != IMG_OK) return {};
      collector_.bytes = std::move(packed.samples);
      // Predictor 15 says that each row starts with a byte for its PNG filter. The other three
      // give the row length: 100 RGB pixels of 8 bits take 300 bytes and that one. Wrong numbers
      // would shift all rows after the first.
      parameters = {{"Predictor", qvVariant::Integer(15)},
                    {"Colors", qvVariant::Integer(components_)},
                    {"BitsPerComponent", qvVariant::Integer(bits_)},
                    {"Columns", qvVariant::Integer(width_)}};
    } else if (kind_ == Kind::Fax) {
      // K below 0 stands for Group 4 coding. Columns must be written, since a reader otherwise
      // assumes 1728.
      parameters = {{"K", qvVariant::Integer(-1)},
                    {"Columns", qvVariant::Integer(width_)},
                    {"Rows", qvVariant::Integer(height_)}};
    }
    // For JBIG2, JPEG and JPEG 2000 no parameters were set, and an empty value goes in place of an
    // empty dictionary.
    image->GetBody().SetEncodedData(
        std::move(collector_.bytes), qvVariant::Name(qvFilterNameFromId(int(FilterOf(kind_)))),
        parameters.IsEmpty() ? qvVariant() : qvVariant::Dictionary(std::move(parameters)));
    return image;
  }

 private:
  static constexpr int flate_level = 4;

  PngImage Header() const {
    PngImage header;
    header.width = width_;
    header.height = height_;
    header.components = components_;
    header.bits = bits_;
    return header;
  }
  static FilterId FilterOf(Kind kind) {
    return kind == Kind::Fax        ? FilterId::CCITT
           : IsJbig2(kind)          ? FilterId::JBIG2
           : kind == Kind::Jpeg     ? FilterId::DCT
           : kind == Kind::Jpeg2000 ? FilterId::JPX
                                    : FilterId::Flate;
  }

  int width_;
  int height_;
  int components_;
  int bits_;
  Kind kind_;
  std::unique_ptr<Encoder> encoder_;
  Collector collector_;
};

// The opacity of a picture, which most pictures turn out not to have.
class OpacityWriter {
 public:
  OpacityWriter(int width, int height) : width_(width), height_(height) {}

  // Nothing is encoded while all rows are opaque; they are just counted. From the first other row
  // on, every row is written, opaque or not, so that the mask gets as many rows as the picture.
  bool AddRow(std::span<const std::uint32_t> pixels) {
    const bool is_opaque =
        std::ranges::all_of(pixels, [](std::uint32_t pixel) { return pixel >> 24 == 255; });
    // Filled with full opacity first, because the rows that were only counted are written from
    // this buffer before it takes the current one.
    row_.assign(pixels.size(), 255);
    if (!writer_ && is_opaque) {
      ++opaque_rows_;
      return true;
    }
    if (!writer_) {
      writer_ = std::make_unique<ImageWriter>(width_, height_, 1, 8, Kind::Flate, 0);
      // If rows 0 to 2 were opaque and row 3 is not, three rows of 255 are written here and row 3
      // follows below.
      for (int i = 0; i < opaque_rows_; ++i) {
        if (!writer_->AddRow(row_)) return false;
      }
    }
    std::ranges::transform(pixels, row_.begin(),
                           [](std::uint32_t pixel) { return std::uint8_t(pixel >> 24); });
    return writer_->AddRow(row_);
  }
  bool HasImage() const { return writer_ != nullptr; }
  // Only after HasImage has said yes; before that there is no writer to finish.
  qvRef<qvPDFImage> Finish() { return writer_->Finish(); }

 private:
  int width_;
  int height_;
  int opaque_rows_ = 0;  // before the first one that isn't
  Bytes row_;
  std::unique_ptr<ImageWriter> writer_;
};

}  // namespace

qvRef<qvPDFImage> qvPDFImage::MakeFromRows(qvPictureRows& rows, const Encoding& encoding) {
  using Format = qvPictureRows::Format;
  const int width = rows.Width();
  const int height = rows.Height();
  // The rows may have been read before, so they are set back to the first one.
  if (width <= 0 || height <= 0 || !rows.Rewind()) return {};
  const Format format = rows.GetFormat();
  const bool is_for_bits = encoding.kind == Kind::Fax || IsJbig2(encoding.kind);
  // Bits asked for as JPEG, or colours asked for as fax, become Flate; gray rows keep JPEG.
  Kind kind = encoding.kind;
  // Shades that were turned into dots suit no coder of text and lines.
  if ((format == Format::Bits) != is_for_bits) kind = Kind::Flate;
  ImageWriter writer(width, height, format == Format::BGRA ? 3 : 1, format == Format::Bits ? 1 : 8,
                     kind, encoding.quality);
  OpacityWriter opacity(width, height);
  Bytes row(rows.RowBytes());
  // Only colour rows need the two buffers for taking pixels apart; for gray and bits both stay
  // empty.
  std::vector<std::uint32_t> pixels(format == Format::BGRA ? static_cast<std::size_t>(width) : 0);
  Bytes colors(3 * pixels.size());
  for (int y = 0; y < height; ++y) {
    if (!rows.ReadRow(row)) return {};
    if (format != Format::BGRA) {
      // Gray and bit rows already have the encoder's layout and carry no opacity.
      if (!writer.AddRow(row)) return {};
      continue;
    }
    // Relies on RowBytes being four for each pixel of a BGRA row, which is just the size of
    // `pixels`.
    std::memcpy(pixels.data(), row.data(), row.size());
    for (std::size_t i = 0; i < pixels.size(); ++i) {
      // Red comes first for the encoder, though blue is lowest in the pixel: 0xFF102030 gives 10,
      // 20, 30, and the FF goes to the opacity writer.
      colors[3 * i] = static_cast<std::uint8_t>(pixels[i] >> 16);
      colors[3 * i + 1] = static_cast<std::uint8_t>(pixels[i] >> 8);
      colors[3 * i + 2] = static_cast<std::uint8_t>(pixels[i]);
    }
    if (!writer.AddRow(colors) || !opacity.AddRow(pixels)) return {};
  }
  qvRef<qvPDFImage> image = writer.Finish();
  // A picture whose pixels are all opaque gets no SMask at all.
  if (image && opacity.HasImage()) image->SMask.Set(opacity.Finish());
  // Only bits can be a stencil; for other rows the wish is ignored. The colour space that Finish
  // wrote is removed, because a stencil takes its colour from the fill.
  if (image && encoding.stencil && format == Format::Bits) {
    image->ImageMask = true;
    image->ColorSpace = {};
  }
  return image;
}

qvRef<qvPDFImage> qvPDFImage::MakeFromJpeg(Bytes data) {
  JpegImage header;
  // Only the header is read here, and it must be read before the bytes are moved into the body.
  if (img_jpeg_read_header(data, header) != IMG_OK) return {};
  auto image = qvMakeRef<qvPDFImage>();
  image->Subtype = "Image";
  image->Width = header.width;
  image->Height = header.height;
  image->BitsPerComponent = 8;
  image->ColorSpace = qvVariant::Name(header.components == 1   ? "DeviceGray"
                                      : header.components == 3 ? "DeviceRGB"
                                                               : "DeviceCMYK");
  // Inverted CMYK stores full ink as 0. With 1 0 for each of the four components, sample 0 becomes
  // 1 and 255 becomes 0, so the bytes can stay untouched.
  if (header.components == 4 && header.inverted) image->Decode = {1, 0, 1, 0, 1, 0, 1, 0};
  image->GetBody().SetEncodedData(std::move(data), qvVariant::Name("DCTDecode"));
  return image;
}
