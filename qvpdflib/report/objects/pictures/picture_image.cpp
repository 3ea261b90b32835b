/*
 * Converts between PDF images and qvPictureBitmap. qvDescribeImage finds model, depth, palette,
 * masks and data that can stay encoded; qvDecodeImage then fills the rows of the same bitmap,
 * relying on the depth chosen there. In the other direction, qvComposeImage takes encoded data or
 * rows as they are, qvEncodeImage compresses rows anew, and both let AddPaletteAndMasks finish the
 * image. Bitmaps have the bottom row and blue first, PDF samples the top row and red first, so
 * FillRows and ComposeFromRows turn the order round.
 */
#include "report/objects/pictures/picture_image.h"

#include <algorithm>
#include <cstring>

#include "colorspace/images/sample_source.h"
#include "colorspace/load.h"
#include "core/filters/filters.h"
#include "imaging/image.h"
#include "pdf/syntax/reading/source.h"
#include "report/objects/pictures/picture_files.h"

namespace {

using Family = qvPDFColorSpace::Family;
using Format = qvPictureRows::Format;
using Model = qvPictureBitmap::Model;

// Rounds up to whole bytes without padding to four: ten pixels of one bit take (10 + 7) / 8 = 2.
// The product is formed in size_t, where an int could overflow.
std::size_t PackedRowBytes(int width, int bits) {
  return (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 7) / 8;
}

// For 1 or 8 bits. With one bit, grays from 128 on become white. Rows that the reader can't
// deliver stay 0, which is black.
qvRef<qvPDFImage> MakeGrayImage(qvPictureRows& rows, int bits) {
  if (!rows.Rewind()) return nullptr;
  const std::size_t stride = PackedRowBytes(rows.Width(), bits);
  Bytes samples(stride * static_cast<std::size_t>(rows.Height()));
  qvPixelReader reader(rows);
  for (std::size_t at = 0; at < samples.size(); at += stride) {
    const auto pixels = reader.Read();
    for (std::size_t x = 0; x < pixels.size(); ++x) {
      const int gray = qvGrayOf(pixels[x]);
      // With one bit, the leftmost pixel is the highest bit of its byte: gray 200 at x = 3 gives
      // 200 / 128 = 1, shifted by 4, so 0x10 is added to byte 0.
      samples[at + (bits == 8 ? x : x / 8)] |=
          static_cast<std::uint8_t>(bits == 8 ? gray : gray / 128 << (7 - x % 8));
    }
  }
  auto image = qvMakeImage(rows.Width(), rows.Height(), bits, qvVariant::Name("DeviceGray"));
  image->GetBody().SetData(std::move(samples));
  return image;
}

// ---- Describing ----

Model ModelOf(Family family) {
  constexpr std::pair<Family, Model> models[] = {{Family::DeviceRGB, Model::RGB},
                                                 {Family::DeviceCMYK, Model::CMYK},
                                                 {Family::CalCMYK, Model::CMYK},
                                                 {Family::DeviceGray, Model::Gray},
                                                 {Family::CalRGB, Model::CalRGB},
                                                 {Family::CalGray, Model::CalGray},
                                                 {Family::Lab, Model::Lab},
                                                 {Family::ICCBased, Model::ICCBased},
                                                 {Family::Separation, Model::Separation},
                                                 {Family::Indexed, Model::Indexed},
                                                 {Family::DeviceN, Model::DeviceN}};
  const auto* const found = std::ranges::find(models, family, &std::pair<Family, Model>::first);
  // A family that isn't in the table counts as None, which makes DecodeColors choose the model
  // from the decoded rows.
  return found != std::end(models) ? found->second : Model::None;
}

// What each value of a single sample looks like: a picture of all of them tells.
std::vector<std::int32_t> ReadPalette(const qvPDFImage& image, qvPDFColorSpace& space) {
  // Builds an image of one row whose pixels have the values 0, 1, 2 and so on, and reads its
  // colours. That way the colour space and its conversion needn't be known here. It works for
  // samples of up to 8 bits that don't cross bytes.
  const int bits = image.GetBits();
  int count = 1 << bits;
  // An Indexed space may have fewer colours than the bits allow; the clamp keeps at least one. A
  // Decode array can lead to other entries, so then the full range is read.
  if (space.GetFamily() == Family::Indexed && image.Decode.IsEmpty())
    count = std::clamp(space.GetHighestIndex() + 1, 1, count);
  Bytes values(PackedRowBytes(count, bits));
  // With 4 bits, value 3 goes to byte 3 * 4 / 8 = 1 and is shifted by 8 - 4 - 12 % 8 = 0, into the
  // lower half.
  for (int i = 0; i < count; ++i)
    values[static_cast<std::size_t>(i * bits / 8)] |=
        static_cast<std::uint8_t>(i << (8 - bits - i * bits % 8));
  const auto all = qvMakeImage(count, 1, bits, space.AsValue());
  // The same Decode goes into the colours, so the bitmap's indices can stay the raw samples.
  all->Decode = image.Decode;
  all->GetBody().SetData(std::move(values));
  const auto rows = all->OpenRows();
  if (!rows) return {};
  qvPixelReader reader(*rows);
  const auto colors = reader.Read();
  return {colors.begin(), colors.end()};
}

qvVariant Resolve(const qvPDFImage& image, const qvVariant& value) {
  return image.GetSource() ? image.GetSource()->Resolve(value) : value;
}

bool IsPlainRGB(const qvPDFImage& image, const qvPictureBitmap& bitmap) {
  // Then the stored bytes are the colours themselves, so keys and Flate data can be taken over
  // without decoding.
  return bitmap.model == Model::RGB && image.GetBits() == 8 && image.Decode.IsEmpty();
}

// The one index or colour that a key hides; no_mask when it hides more.
std::int32_t ReadKey(const CVariantArray& key, const qvPDFImage& image,
                     const qvPictureBitmap& bitmap) {
  const std::size_t count = bitmap.HasIndices() ? 1 : 3;
  // A key speaks of stored samples. It can be taken over only where the bitmap's indices or
  // colours are these same numbers.
  const bool is_as_stored = bitmap.HasIndices() ? image.GetBits() <= 8 : IsPlainRGB(image, bitmap);
  if (!is_as_stored || key.GetCount() != 2 * count) return qvPictureBitmap::no_mask;
  std::int32_t value = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const std::int32_t low = key.GetInteger(2 * i);
    if (low != key.GetInteger(2 * i + 1) || low < 0 || low > 255) return qvPictureBitmap::no_mask;
    // Red ends up in the lowest byte, as in a COLORREF: the key 16 16 32 32 48 48 becomes
    // 0x302010.
    value |= low << 8 * i;
  }
  return value;
}

// Comes after depth and model are settled, because ReadKey looks at them. A soft mask in the image
// outranks its Mask entry, which is then not even resolved.
void DescribeMasks(const qvPDFImage& image, const qvResourceMap& resources,
                   qvPictureBitmap& bitmap) {
  qvPDFImage* const soft = image.SMask.Get();
  const qvVariant key = soft ? qvVariant() : Resolve(image, image.Mask);
  // A mask without a matte can be shared as it is. One with a matte goes to the last branch, where
  // a new mask without it is made from the opacity.
  if (soft && soft->Matte.IsEmpty()) {
    bitmap.soft_mask = qvRef<qvPDFImage>(soft);
  } else if (!soft && !key.GetArray()) {
    if (!image.Mask.IsEmpty())
      bitmap.image_mask = qvLoadPart<qvPDFImage>(image.Mask, image.GetSource(), "Image");
  } else {
    // A key that hides a range, or that doesn't fit the bitmap's pixels, can't be one number. Its
    // effect is then kept as a soft mask.
    if (!soft) bitmap.mask = ReadKey(*key.GetArray(), image, bitmap);
    const auto opacity = bitmap.mask < 0 ? image.OpenMask(&resources) : nullptr;
    if (opacity) bitmap.soft_mask = qvMakeSoftMask(*opacity);
  }
  if (bitmap.soft_mask) bitmap.mask = qvPictureBitmap::has_soft_mask;
}

// Whether the data as a file of its own would show the same.
bool IsJpegFile(const Bytes& data, const qvPDFImage& image, const qvPictureBitmap& bitmap) {
  const auto alone = qvPDFImage::MakeFromJpeg(data);
  // The file alone brings no decode parameters, size, Decode array or colour space from the PDF,
  // so each of these has to agree with what the file itself says.
  return alone && image.FindBody()->GetDecodeParms().IsEmpty() && alone->Width == image.Width &&
         alone->Height == image.Height && std::ranges::equal(alone->Decode, image.Decode) &&
         ModelOf(alone->GetColorSpace()->GetFamily()) == bitmap.model;
}

// Takes data that a bitmap can hold as it is.
void DescribeEncoding(const qvPDFImage& image, qvPictureBitmap& bitmap) {
  const qvPDFStreamBody* const body = image.FindBody();
  const auto filter = static_cast<FilterId>(qvLastFilterId(image));
  if (filter == FilterId::DCT) {
    int left = 0;
    std::optional<Bytes> data = body->GetData(&left);
    if (data && IsJpegFile(*data, image, bitmap))
      bitmap.encoded = std::make_shared<const Bytes>(std::move(*data));
    return;
  }
  // Two-bit samples fail here: their rows have four bits a pixel, so the stored data wouldn't
  // match the described depth.
  const bool is_as_stored =
      bitmap.HasIndices() ? bitmap.color_depth == image.GetBits() : IsPlainRGB(image, bitmap);
  // A single filter name, not an array, means that nothing but Flate lies over the samples.
  if (filter != FilterId::Flate || !is_as_stored || !body->GetFilter().IsName()) return;
  const qvVariant parameters = Resolve(image, body->GetDecodeParms());
  const qvDictionary* const keys = parameters.GetDictionary();
  // Parameters that are there but aren't a dictionary can't be described, so such data isn't
  // taken.
  std::optional<Bytes> data = keys || parameters.IsEmpty() ? body->GetEncodedData() : std::nullopt;
  if (!data || data->empty()) return;
  bitmap.encoded = std::make_shared<const Bytes>(std::move(*data));
  if (!keys) return;
  bitmap.predictor = Resolve(image, (*keys)["Predictor"]).ToInteger();
  // Missing keys get the defaults of the PDF format: 8 bits, one column, one colour.
  bitmap.predictor_bits = Resolve(image, (*keys)["BitsPerComponent"]).ToInteger(8);
  bitmap.predictor_columns = Resolve(image, (*keys)["Columns"]).ToInteger(1);
  bitmap.predictor_colors = Resolve(image, (*keys)["Colors"]).ToInteger(1);
}

// ---- Decoding ----

// `read` fills one row after the other from the top, until it answers false; the rest stays white.
template <class Read>
bool FillRows(qvPictureBitmap& bitmap, const Read& read) {
  const std::size_t stride = bitmap.Stride();
  // Multiplied in 64 bits and checked against the limits before anything is allocated, because
  // width and height come from the document.
  const std::uint64_t size = std::uint64_t{stride} * static_cast<std::uint32_t>(bitmap.height);
  if (!Limits().Allows(size)) return false;
  Bytes rows(size);
  std::size_t end = rows.size();
  // The top row is the last in the block, so filling goes backwards and `end` is where the
  // unfilled part stops. A read that fails after writing half a row does no harm, as that row is
  // below `end` and turns white with the rest.
  while (end > 0 && read(std::span(rows).subspan(end - stride, stride)))
    end -= stride;
  // Not a single row was read, or there is none; the bitmap keeps what it had.
  if (end == rows.size()) return false;
  std::fill_n(rows.begin(), end, 0xFF);
  bitmap.rows = std::make_shared<const Bytes>(std::move(rows));
  return true;
}

// The samples are the indices; those of two bits take four.
bool DecodeIndices(qvSamples& samples, qvPictureBitmap& bitmap) {
  Bytes packed(samples.RowBytes());
  return FillRows(bitmap, [&](std::span<std::uint8_t> row) {
    // The row has padding up to four bytes, but the source gets just the bytes that it fills.
    if (samples.bits != 2) return samples.source->ReadRow(row.first(packed.size()));
    if (!samples.source->ReadRow(packed)) return false;
    for (std::size_t i = 0; i < PackedRowBytes(samples.width, 4); ++i) {
      const int two = packed[i / 2] >> (i % 2 == 0 ? 4 : 0);
      // Each half byte holds two samples and grows to a byte: 0xE4 is 3, 2, 1, 0; its upper half
      // 0xE gives 0x32 and its lower half 4 gives 0x10.
      row[i] = static_cast<std::uint8_t>((two & 12) << 2 | (two & 3));
    }
    return true;
  });
}

// Colours that were mixed with a matte get their own values back.
void RemoveMatte(std::span<std::uint8_t> row, std::size_t step,
                 std::span<const std::int32_t> opacity, std::uint32_t matte) {
  // Undoes value = ground + (colour - ground) * alpha / 255. On black, 64 at opacity 128 becomes
  // 64 * 255 / 128 = 127. At opacity 0 nothing of the colour is left to compute, so the value
  // stays; results outside a byte are clamped.
  for (std::size_t x = 0; x < opacity.size(); ++x) {
    const int alpha = opacity[x] & 255;
    for (std::size_t i = 0; alpha != 0 && i < step; ++i) {
      const int ground = matte >> (16 - 8 * i) & 255;
      std::uint8_t& value = row[x * step + i];
      value =
          static_cast<std::uint8_t>(std::clamp(ground + (value - ground) * 255 / alpha, 0, 255));
    }
  }
}

bool DecodeColors(const qvPDFImage& image, const qvResourceMap& resources,
                  qvPictureBitmap& bitmap) {
  const auto rows = image.OpenRows(&resources);
  if (!rows) return false;
  const Format format = rows->GetFormat();
  // The rows decide about the size, since decoded data may differ from what the dictionary says.
  bitmap.width = rows->Width();
  bitmap.height = rows->Height();
  const int depth = format == Format::Bits ? 1 : format == Format::Gray ? 8 : 24;
  // A known model stays, as it tells what the samples were; only the depth follows the decoded
  // rows.
  if (bitmap.model == Model::None) bitmap.SetPixelFormat(depth);
  bitmap.color_depth = depth;
  // Depth first, then an empty palette: GetColors would otherwise hand back the old colours
  // instead of the gray ramp for the new depth.
  bitmap.palette.clear();
  bitmap.palette = bitmap.GetColors();

  // One bit a pixel has no room for corrected values.
  const auto matte = depth > 1 ? image.GetMatte(&resources) : std::nullopt;
  const auto mask = matte ? image.OpenMask(&resources) : nullptr;
  std::optional<qvPixelReader> opacity;
  // Opacity is applied pixel by pixel, so it must have the same width.
  if (mask && mask->Width() == bitmap.width) opacity.emplace(*mask);
  // Stays empty for the other formats, whose rows are read straight into the bitmap.
  Bytes pixels(format == Format::BGRA ? rows->RowBytes() : 0);
  return FillRows(bitmap, [&](std::span<std::uint8_t> row) {
    if (!rows->ReadRow(pixels.empty() ? row : pixels)) return false;
    for (std::size_t x = 0; x < pixels.size() / 4; ++x)
      std::memcpy(&row[3 * x], &pixels[4 * x], 3);
    // Reads one row of opacity for each row of colours, which keeps the two in step.
    if (opacity) RemoveMatte(row, static_cast<std::size_t>(depth) / 8, opacity->Read(), *matte);
    return true;
  });
}

// ---- Composing ----

qvRef<qvPDFImage> MakeBareImage(const qvPictureBitmap& bitmap) {
  // Depths of 24 and 32 become three components of 8 bits; up to 8 bits, the depth is that of the
  // single gray sample.
  return qvMakeImage(bitmap.width, bitmap.height, std::min(bitmap.color_depth, 8),
                     qvVariant::Name(bitmap.HasIndices() ? "DeviceGray" : "DeviceRGB"));
}

// Indices count as gray.
qvRef<qvPDFImage> ComposeFromRows(const qvPictureBitmap& bitmap) {
  if (!bitmap.HasRows()) return nullptr;
  // Without the padding of the bitmap's rows. For 32 bits the fourth byte is left out, so a pixel
  // takes 3 bytes here while `step` is 4.
  const std::size_t stride = PackedRowBytes(bitmap.width, std::min(bitmap.color_depth, 24));
  const std::size_t step = static_cast<std::size_t>(bitmap.color_depth) / 8;
  Bytes samples(stride * static_cast<std::size_t>(bitmap.height));
  std::uint8_t* to = samples.data();
  for (int y = 0; y < bitmap.height; ++y) {
    const std::uint8_t* from = bitmap.GetRow(y).data();
    if (bitmap.HasIndices()) {
      to = std::copy_n(from, stride, to);
      continue;
    }
    for (int x = 0; x < bitmap.width; ++x, from += step)
      to = std::reverse_copy(from, from + 3, to);
  }
  auto image = MakeBareImage(bitmap);
  image->GetBody().SetData(std::move(samples));
  return image;
}

qvVariant PredictorKeys(int predictor, int bits, int columns, int colors) {
  return qvVariant::Dictionary({{"Predictor", qvVariant::Integer(predictor)},
                                {"BitsPerComponent", qvVariant::Integer(bits)},
                                {"Columns", qvVariant::Integer(columns)},
                                {"Colors", qvVariant::Integer(colors)}});
}

qvRef<qvPDFImage> ComposeFromFlate(const qvPictureBitmap& bitmap) {
  // Flate data is passed on undecoded, so a fourth byte in each pixel couldn't be taken out.
  if (!bitmap.HasSoundFormat() || bitmap.color_depth == 32) return nullptr;
  const std::uint64_t size =
      PackedRowBytes(bitmap.width, bitmap.color_depth) * static_cast<std::uint32_t>(bitmap.height);
  // Refuses a size that the data couldn't reach even at the best compression, before anybody
  // reserves room for it.
  if (size / img_best_flate_compression > bitmap.encoded->size()) return nullptr;
  auto image = MakeBareImage(bitmap);
  image->GetBody().SetEncodedData(
      *bitmap.encoded, qvVariant::Name("FlateDecode"),
      bitmap.predictor < 2 ? qvVariant()
                           : PredictorKeys(bitmap.predictor, bitmap.predictor_bits,
                                           bitmap.predictor_columns, bitmap.predictor_colors));
  return image;
}

void AddPaletteAndMasks(qvPDFImage& image, const qvPictureBitmap& bitmap) {
  image.Interpolate = bitmap.interpolate;
  // Two colours of which one is hidden become a stencil. It holds no colour of its own, so the ink
  // has to be set by whoever draws it.
  if (bitmap.GetInk() != qvNoColor) {
    image.ImageMask = true;
    image.ColorSpace = {};
    // A stencil paints where samples are 0. When index 0 is the hidden one, Decode turns that
    // round.
    if (bitmap.mask == 0) image.Decode = {1, 0};
    return;
  }
  // A JPEG may have brought its own colour space or depth; then the bitmap's palette doesn't
  // belong to its samples.
  const bool has_indices = bitmap.HasIndices() && image.ColorSpace.IsName("DeviceGray") &&
                           image.BitsPerComponent == bitmap.color_depth;
  if (has_indices) image.ColorSpace = qvPaletteSpace(bitmap.GetColors(), bitmap.color_depth);
  if (bitmap.image_mask) {
    image.Mask = qvVariant::Object(bitmap.image_mask);
  } else if (bitmap.soft_mask) {
    image.SMask.Set(bitmap.soft_mask);
  } else if (bitmap.GetMaskColor() != qvNoColor && !image.ColorSpace.IsName("DeviceCMYK")) {
    CVariantArray key;
    // The reverse of ReadKey, with each number as both lowest and highest: 0x302010 gives 16 16 32
    // 32 48 48.
    for (int i = 0; i < (has_indices ? 2 : 6); ++i)
      key.Add(qvVariant::Integer(bitmap.mask >> i / 2 * 8 & 255));
    image.Mask = qvVariant::Array(std::move(key));
  }
}

}  // namespace

// Brings the three row formats to 0x00RRGGBB: a set bit is 0xFFFFFF, gray 0x80 is 0x808080, and of
// BGRA the fourth byte is dropped. The answer is a view of the reader's own buffer, which the next
// call overwrites; it is empty when no row could be read.
std::span<const std::int32_t> qvPixelReader::Read() {
  if (!rows_.ReadRow(row_)) return {};
  const Format format = rows_.GetFormat();
  for (std::size_t x = 0; x < pixels_.size(); ++x) {
    pixels_[x] = format == Format::Bits ? (row_[x / 8] >> (7 - x % 8) & 1) * 0xFFFFFF
                 : format == Format::Gray
                     ? row_[x] * 0x010101
                     : row_[4 * x + 2] << 16 | row_[4 * x + 1] << 8 | row_[4 * x];
  }
  return pixels_;
}

qvRef<qvPDFImage> qvMakeImage(int width, int height, int bits, qvVariant color_space) {
  auto image = qvMakeRef<qvPDFImage>();
  image->Subtype = "Image";
  image->Width = width;
  image->Height = height;
  image->BitsPerComponent = bits;
  image->ColorSpace = std::move(color_space);
  return image;
}

qvVariant qvPaletteSpace(std::span<const std::int32_t> colors, int bits) {
  // The top byte may hold an opacity, as in palettes from picture files, and mustn't hide that the
  // colours are a plain gray ramp.
  const auto without_top = [](std::int32_t color) { return color & 0xFFFFFF; };
  if (colors.empty() || std::ranges::equal(colors, qvGrayRamp(bits), {}, without_top))
    return qvVariant::Name("DeviceGray");
  // More colours than indices can reach are cut off; with 4 bits, 16 stay.
  const std::size_t count = std::min(colors.size(), std::size_t{1} << bits);
  std::string table(3 * count, '\0');
  for (std::size_t i = 0; i < 3 * count; ++i)
    table[i] = static_cast<char>(colors[i / 3] >> (16 - i % 3 * 8));
  return qvVariant::Array({qvVariant::Name("Indexed"), qvVariant::Name("DeviceRGB"),
                           qvVariant::Integer(static_cast<int>(count) - 1),
                           qvVariant::ByteString(table)});
}

void qvSetPredictedData(qvPDFImage& image, Bytes data, int components) {
  // In PDF, 15 stands for PNG rows of which each names its own filter in a leading byte. Width and
  // bits must already be set in the image, as they are copied into the parameters.
  constexpr int png_predictors = 15;
  image.GetBody().SetEncodedData(
      std::move(data), qvVariant::Name("FlateDecode"),
      PredictorKeys(png_predictors, image.BitsPerComponent, image.Width, components));
}

qvRef<qvPDFImage> qvMakeSoftMask(qvPictureRows& rows) {
  return MakeGrayImage(rows, rows.GetFormat() == Format::Bits ? 1 : 8);
}

qvRef<qvPDFImage> qvMakeStencil(qvPictureRows& rows) {
  qvRef<qvPDFImage> image = MakeGrayImage(rows, 1);
  if (!image) return nullptr;
  // What was dark is painted, since 0 marks ink in a stencil. A stencil may not have a colour
  // space, so the gray one is removed.
  image->ImageMask = true;
  image->ColorSpace = {};
  return image;
}

qvPictureBitmap qvDescribeImage(const qvPDFImage& image, const qvResourceMap& resources,
                                COLORREF ink) {
  qvPictureBitmap bitmap;
  bitmap.width = image.Width;
  bitmap.height = image.Height;
  bitmap.interpolate = image.Interpolate;
  if (image.IsStencil()) {
    bitmap.SetPixelFormat(1);
    // Normally 0 is painted and 1 is not; a Decode array that starts with 1 turns that round.
    bitmap.mask = !image.Decode.IsEmpty() && image.Decode[0] >= 1 ? 0 : 1;
    // Both entries get the ink as 0x00RRGGBB, then the hidden one is inverted so that they differ:
    // red ink gives 0xFF0000 and 0x00FFFF.
    bitmap.palette.assign(2, static_cast<std::int32_t>(qvSwapRedAndBlue(ink)));
    bitmap.palette[static_cast<std::size_t>(bitmap.mask)] ^= 0xFFFFFF;
    return bitmap;
  }
  const qvRef<qvPDFColorSpace> space = image.GetColorSpace(&resources);
  const int bits = image.GetBits();
  // Of the depths up to 16 bits, those that divide 16 are described: 1, 2, 4, 8 and 16.
  const bool is_known = space && space->GetConverter() && bits <= 16 && 16 % bits == 0;
  const bool has_matte = image.SMask && !image.SMask->Matte.IsEmpty();
  if (is_known) {
    bitmap.model = ModelOf(space->GetFamily());
    bitmap.bits_per_component = bits;
    bitmap.bits_per_color = bits * space->GetNumComponents();
  }
  const bool has_one_sample = is_known && space->GetNumComponents() == 1;
  if (has_one_sample && bits <= 8 && !has_matte) {
    // The bitmap's rows have no depth of two bits, so four stand in; DecodeIndices widens the
    // samples accordingly.
    bitmap.color_depth = bits == 2 ? 4 : bits;
    bitmap.palette = ReadPalette(image, *space);
  } else if (!is_known || has_one_sample) {
    // Unknown spaces, single samples of 16 bits and those mixed with a matte can't be described as
    // indices with a palette, so the decoded rows settle depth and palette at once. Known spaces
    // of several samples keep the depth of 24 and wait for qvDecodeImage.
    DecodeColors(image, resources, bitmap);
  }
  // Data mixed with a matte would show wrong colours without its mask's matte, and rows decoded
  // above may differ in form from the stored data; so neither is passed on encoded.
  if (is_known && !has_matte && !bitmap.rows) DescribeEncoding(image, bitmap);
  DescribeMasks(image, resources, bitmap);
  return bitmap;
}

bool qvDecodeImage(const qvPDFImage& image, const qvResourceMap& resources,
                   qvPictureBitmap& bitmap) {
  if (bitmap.HasIndices()) {
    // Data that knows its own format may differ from what the dictionary says.
    qvSamples samples = qvOpenSamples(image, 1);
    if (!samples.source) return false;
    // If the data turns out to have another form, its samples aren't the described indices, and
    // DecodeColors below replaces size, depth and palette together.
    if (samples.components == 1 && samples.bits == image.GetBits() && samples.bits <= 8 &&
        (samples.bits == 2 ? 4 : samples.bits) == bitmap.color_depth) {
      bitmap.width = samples.width;
      bitmap.height = samples.height;
      return DecodeIndices(samples, bitmap);
    }
  }
  return DecodeColors(image, resources, bitmap);
}

// As a file it is decoded where PDF doesn't know its coding.
static qvRef<qvPDFImage> ComposeFromJpeg(const Bytes& data) {
  const auto file = qvReadStoredPicture(data, Limits());
  return file ? file->image : nullptr;
}

qvRef<qvPDFImage> qvComposeImage(const qvPictureBitmap& bitmap) {
  // Encoded data goes before rows, which are only what it decodes to. The result is null when the
  // chosen source can't be used.
  qvRef<qvPDFImage> image = !bitmap.encoded    ? ComposeFromRows(bitmap)
                            : bitmap.HasJpeg() ? ComposeFromJpeg(*bitmap.encoded)
                                               : ComposeFromFlate(bitmap);
  if (image) AddPaletteAndMasks(*image, bitmap);
  return image;
}

qvRef<qvPDFImage> qvEncodeImage(qvPictureBitmap bitmap, const qvPDFImage::Encoding& encoding) {
  using Kind = qvPDFImage::Encoding::Kind;
  // The bitmap came by value, so the changes to its masks below don't reach the caller.
  qvRef<qvPDFImage> image = ComposeFromRows(bitmap);
  if (!image) return nullptr;
  // Indices bear no loss, and predictors don't help them: they are compressed as they are.
  const bool has_shades = !bitmap.HasIndices() || (bitmap.color_depth == 8 && bitmap.HasGrayRamp());
  if (has_shades || bitmap.color_depth == 1) {
    // The image is still plain gray or RGB here, so the encoder sees indices as shades. The
    // palette comes afterwards, and fits because it counts on the same indices.
    const auto rows = image->OpenRows();
    image = rows ? qvPDFImage::MakeFromRows(*rows, encoding) : nullptr;
    if (!image) return nullptr;
  }
  // JPEG changes colours slightly, so pixels would no longer equal the key exactly. A mask of its
  // own doesn't depend on them.
  if (has_shades && encoding.kind == Kind::Jpeg) qvTurnKeyIntoSoftMask(bitmap);
  AddPaletteAndMasks(*image, bitmap);
  return image;
}

void qvTurnKeyIntoSoftMask(qvPictureBitmap& bitmap) {
  // Without a key there is nothing to turn. A stencil keeps its hidden index, from which
  // AddPaletteAndMasks recognizes it.
  if (bitmap.mask < 0 || bitmap.GetInk() != qvNoColor) return;
  if (!bitmap.soft_mask && !bitmap.image_mask) {
    // The composed image carries the key, so opening its mask gives the opacity that the key
    // stands for. With another mask present this is skipped, because that one outranks the key.
    const qvRef<qvPDFImage> image = qvComposeImage(bitmap);
    const auto opacity = image ? image->OpenMask() : nullptr;
    if (opacity) bitmap.soft_mask = qvMakeSoftMask(*opacity);
  }
  // The key goes in either case, even if no mask could be made from it.
  bitmap.mask = bitmap.soft_mask ? qvPictureBitmap::has_soft_mask : qvPictureBitmap::no_mask;
}
