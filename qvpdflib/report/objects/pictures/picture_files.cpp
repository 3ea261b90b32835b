/*
 * Turns decoded or still encoded pictures into PDF images, and rows of pixels into PNG files. The
 * readers fill a PictureFile and hand it to TakePicture, which checks the size, notes what the
 * file says and lets MakeImage move the data into an image. That empties the PictureFile, so its
 * sizes are noted first. The image stays as it is stored; qvMatrixOf and qvTurnedRows apply the
 * camera's turn, by a matrix or by rearranging the rows.
 */
#include "report/objects/pictures/picture_files.h"

#include <algorithm>

#include "imaging/files/png.h"
#include "report/objects/pictures/picture_image.h"

namespace {

std::vector<std::int32_t> ColorsOf(const PictureFile& picture) {
  return {picture.palette.begin(), picture.palette.end()};
}

qvVariant SpaceOf(const PictureFile& picture) {
  switch (picture.colours) {
    case PictureColours::Indexed:
      return qvPaletteSpace(ColorsOf(picture), picture.bits);
    case PictureColours::Gray:
      return qvVariant::Name("DeviceGray");
    case PictureColours::CMYK:
      return qvVariant::Name("DeviceCMYK");
    default:
      // RGBX and RGBA end here as well, since MakeImage takes their fourth bytes out.
      return qvVariant::Name("DeviceRGB");
  }
}

// Leaves three bytes of each four, and answers the fourth ones.
Bytes TakeFourthBytes(Bytes& samples) {
  Bytes fourth(samples.size() / 4);
  // Works in place: pixel i moves from 4 * i down to 3 * i, so going upwards overwrites only bytes
  // that have been read. R0 G0 B0 A0 R1 G1 B1 A1 becomes R0 G0 B0 R1 G1 B1, and the answer is A0
  // A1.
  for (std::size_t i = 0; i < fourth.size(); ++i) {
    fourth[i] = samples[4 * i + 3];
    for (std::size_t component = 0; component < 3; ++component)
      samples[3 * i + component] = samples[4 * i + component];
  }
  samples.resize(3 * fourth.size());
  return fourth;
}

void SetKey(qvPDFImage& image, std::int64_t index) {
  // A colour key is a lowest and a highest value; the same number twice hides a single index.
  image.Mask = qvVariant::Array({qvVariant::Integer(index), qvVariant::Integer(index)});
}

// One colour that is left out is a key; anything more takes a soft mask, and so do
// pictures of one bit, whose keys not every reader heeds.
void AddPaletteOpacity(qvPDFImage& image, const PictureFile& picture) {
  if (picture.transparent >= 0) return SetKey(image, picture.transparent);
  std::vector<std::int32_t> opacities;
  // The opacity is in the top byte and becomes a gray: 0x80 gives 0x808080.
  for (const std::uint32_t color : picture.palette)
    opacities.push_back(static_cast<std::int32_t>((color >> 24) * 0x010101));
  const auto others = std::ssize(opacities) - std::ranges::count(opacities, 0xFFFFFF);
  if (others == 0) return;
  const auto hidden = std::ranges::find(opacities, 0);
  // With exactly one entry that isn't opaque, an entry of opacity 0 must be that one, and its
  // position is the key.
  if (others == 1 && hidden != opacities.end() && picture.bits > 1)
    return SetKey(image, hidden - opacities.begin());
  // For a moment the indices lead to opacities instead of colours, so that the rows read from the
  // image are its soft mask. The data must be in the image by then.
  qvVariant colors = std::exchange(image.ColorSpace, qvPaletteSpace(opacities, picture.bits));
  const auto rows = image.OpenRows();
  image.ColorSpace = std::move(colors);
  if (rows) image.SMask.Set(qvMakeSoftMask(*rows));
}

qvRef<qvPDFImage> MakeImage(PictureFile& picture) {
  if (picture.coding == PictureCoding::Jpeg && !picture.encoded.empty())
    return qvPDFImage::MakeFromJpeg(std::move(picture.encoded));
  auto image = qvMakeImage(picture.width, picture.height, picture.bits, SpaceOf(picture));
  // Each pair turns the range of one component round; four pairs are enough for CMYK.
  if (picture.inverted) image->Decode = {1, 0, 1, 0, 1, 0, 1, 0};
  if (picture.colours == PictureColours::RGBX) TakeFourthBytes(picture.samples);
  if (picture.colours == PictureColours::RGBA) {
    const auto mask = qvMakeImage(picture.width, picture.height, 8, qvVariant::Name("DeviceGray"));
    mask->GetBody().SetData(TakeFourthBytes(picture.samples));
    image->SMask.Set(mask);
  }
  if (picture.encoded.empty()) {
    image->GetBody().SetData(std::move(picture.samples));
  } else {
    qvSetPredictedData(*image, std::move(picture.encoded), picture.Components());
  }
  // Last, because it may read rows back from the data set above.
  if (picture.colours == PictureColours::Indexed) AddPaletteOpacity(*image, picture);
  return image;
}

std::optional<qvPictureFromFile> TakePicture(PictureFile& picture, const Limits& limits) {
  // Of data that stays encoded, nobody has looked at the size yet.
  if (!limits.Allows(std::uint64_t{picture.Stride()} * static_cast<std::uint32_t>(picture.height)))
    return std::nullopt;
  // Sides and densities are told as seen after the turn: 4000 by 3000 stored pixels with swapped
  // sides are 3000 by 4000.
  const bool swaps = picture.turn.swaps_sides;
  qvPictureFromFile read{.image = nullptr,
                         .is_encoded = !picture.encoded.empty(),
                         .coding = picture.coding,
                         .turn = picture.turn,
                         .width = swaps ? picture.height : picture.width,
                         .height = swaps ? picture.width : picture.height,
                         .x_density = swaps ? picture.y_density : picture.x_density,
                         .y_density = swaps ? picture.x_density : picture.y_density,
                         .size = picture.samples.size() + picture.encoded.size(),
                         .more_frames = picture.more_frames,
                         .is_damaged = picture.is_damaged};
  read.image = MakeImage(picture);
  if (!read.image) return std::nullopt;
  return read;
}

// Holds the whole picture already turned, so that reading is plain copying from one block. The
// source rows aren't needed after construction.
class TurnedRows : public qvPictureRows {
 public:
  TurnedRows(const qvPictureRows& rows, ByteView all, const PictureTurn& turn)
      : format_(rows.GetFormat()),
        width_(turn.swaps_sides ? rows.Height() : rows.Width()),
        height_(turn.swaps_sides ? rows.Width() : rows.Height()),
        rows_(img_turn_rows(all, rows.Width(), rows.Height(),
                            format_ == Format::Bits   ? 1
                            : format_ == Format::Gray ? 8
                                                      : 32,
                            turn)) {}

  int Width() const override { return width_; }
  int Height() const override { return height_; }
  Format GetFormat() const override { return format_; }
  bool Rewind() override {
    position_ = 0;
    return true;
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    if (row.size() > rows_.size() - position_) return false;
    std::copy_n(&rows_[position_], row.size(), row.begin());
    position_ += row.size();
    return true;
  }

 private:
  // Must stay before rows_: members are initialized in this order, and the initializer of rows_
  // reads the format.
  Format format_;
  int width_;
  int height_;
  Bytes rows_;
  std::size_t position_ = 0;
};

}  // namespace

qvPointF qvPictureFromFile::GetNaturalSize(int usual_density) const {
  // One density alone isn't used. Without both, 960 pixels at the usual 96 dots per inch are 14400
  // twips.
  const bool is_told = x_density > 0 && y_density > 0;
  const auto twips = [&](int pixels, int density) {
    return static_cast<float>(1440.0 * pixels / (is_told ? density : usual_density));
  };
  return {twips(width, x_density), twips(height, y_density)};
}

qvMatrix qvMatrixOf(const PictureTurn& turn) {
  constexpr qvMatrix mirrored_x{-1, 0, 0, 1, 1, 0}, mirrored_y{1, 0, 0, -1, 0, 1};
  qvMatrix matrix = mirrored_y;  // rows count from the top, but unit squares from the bottom
  // An example with swapped sides and mirrored x: the stored top left (0, 1) is (0, 0) counted
  // from the top, still (0, 0) after the swap, (1, 0) after mirroring, and (1, 1), the top right,
  // when counted from the bottom again.
  if (turn.swaps_sides) matrix = matrix.Then({0, 1, 1, 0, 0, 0});
  if (turn.mirrors_x) matrix = matrix.Then(mirrored_x);
  // Going back to counting from the bottom is a second flip, which cancels a mirrored y.
  return turn.mirrors_y ? matrix : matrix.Then(mirrored_y);
}

std::shared_ptr<qvPictureRows> qvTurnedRows(std::shared_ptr<qvPictureRows> rows,
                                            const PictureTurn& turn) {
  if (!rows || turn.IsNone()) return rows;
  const std::size_t stride = rows->RowBytes();
  Bytes all(stride * static_cast<std::size_t>(rows->Height()));
  if (!rows->Rewind()) return nullptr;
  for (std::size_t at = 0; at < all.size(); at += stride) {
    if (!rows->ReadRow(std::span(all).subspan(at, stride))) return nullptr;
  }
  return std::make_shared<TurnedRows>(*rows, all, turn);
}

std::optional<qvPictureFromFile> qvReadPictureFile(ByteView file, int frame, const Limits& limits,
                                                   img_status* status) {
  PictureFile picture;
  const img_status result =
      img_read_picture(file, picture, limits, {.frame = frame, .keep_encoded = true});
  auto read = result == IMG_OK ? TakePicture(picture, limits) : std::nullopt;
  // The reader's own status is fine when TakePicture gives up, so that case gets a status of its
  // own.
  if (status) *status = result == IMG_OK && !read ? IMG_OUT_OF_MEMORY : result;
  return read;
}

std::optional<qvPictureFromFile> qvReadStoredPicture(ByteView file, const Limits& limits) {
  PictureFile picture;
  if (img_read_picture(file, picture, limits, {.keep_encoded = true, .as_stored = true}) != IMG_OK)
    return std::nullopt;
  return TakePicture(picture, limits);
}

std::optional<qvPictureFromFile> qvReadPackedBitmap(ByteView bitmap, const Limits& limits) {
  PictureFile picture;
  if (img_read_bmp(bitmap, true, picture, limits) != IMG_OK) return std::nullopt;
  return TakePicture(picture, limits);
}

std::optional<Bytes> qvWritePngFile(qvPictureRows& rows, qvPictureRows* opacity) {
  using Format = qvPictureRows::Format;
  if (opacity && (opacity->Width() != rows.Width() || opacity->Height() != rows.Height()))
    opacity = nullptr;
  if (!rows.Rewind() || (opacity && !opacity->Rewind())) return std::nullopt;
  // Gray with opacity is written as four components, not as gray.
  const bool is_gray = rows.GetFormat() != Format::BGRA && !opacity;
  PngImage header;
  header.width = rows.Width();
  header.height = rows.Height();
  header.components = is_gray ? 1 : opacity ? 4 : 3;
  header.bits = is_gray && rows.GetFormat() == Format::Bits ? 1 : 8;
  Bytes file;
  PngEncoder encoder(header, [&](ByteView data) {
    file.insert(file.end(), data.begin(), data.end());
    return true;
  });
  Bytes row(header.Stride());
  qvPixelReader colors(rows);
  std::optional<qvPixelReader> alphas;
  if (opacity) alphas.emplace(*opacity);
  const auto read_row = [&] {
    // Gray rows go into the PNG row as they are, so depth and packing of both have to agree.
    if (is_gray) return rows.ReadRow(row);
    const auto pixels = colors.Read();
    const auto alpha = alphas ? alphas->Read() : std::span<const std::int32_t>();
    std::uint8_t* to = row.data();
    for (std::size_t x = 0; x < pixels.size(); ++x) {
      for (const int shift : {16, 8, 0})
        *to++ = static_cast<std::uint8_t>(pixels[x] >> shift);
      // Opacity comes as a gray colour, whose lowest byte is enough. Where its rows end early,
      // pixels are opaque.
      if (alphas) *to++ = x < alpha.size() ? static_cast<std::uint8_t>(alpha[x]) : 255;
    }
    return !pixels.empty();
  };
  for (int y = 0; y < header.height; ++y) {
    if (!read_row() || !encoder.AddRow(row)) return std::nullopt;
  }
  if (!encoder.Finish()) return std::nullopt;
  return file;
}
