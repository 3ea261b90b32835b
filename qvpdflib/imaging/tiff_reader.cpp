/*
 * Reads one picture of a little-endian TIFF file into samples of at most 8 bits. It follows the
 * chain of directories to the wanted frame, gathers the entries of that directory, and refuses
 * combinations it can't show before any pixel is unpacked. Then the strips are unpacked one after
 * the other into one run of rows, and surplus samples and low bytes are removed. The later steps
 * rely on the gathered directory and on the earlier checks, so their order must stay. A budget for
 * the bytes read keeps a small file that points to the same data over and over from costing
 * endless work.
 */
#include <algorithm>
#include <set>

#include "imaging/bits.h"
#include "imaging/byte_reader.h"
#include "imaging/fax.h"
#include "imaging/jpeg.h"
#include "imaging/lzw.h"
#include "imaging/picture_file.h"

namespace {

// The field numbers of TIFF 6.0. ReadEntry passes over entries with other numbers.
enum Tag : std::uint16_t {
  ImageWidth = 256,
  ImageLength = 257,
  BitsPerSample = 258,
  Compression = 259,
  PhotometricInterpretation = 262,
  FillOrder = 266,
  StripOffsets = 273,
  SamplesPerPixel = 277,
  RowsPerStrip = 278,
  StripByteCounts = 279,
  XResolution = 282,
  YResolution = 283,
  PlanarConfiguration = 284,
  Group3Options = 292,
  ResolutionUnit = 296,
  Predictor = 317,
  ColorMap = 320,
  JpegTables = 347,
};
enum Packing : std::uint32_t { Plain = 1, Group3 = 3, Group4 = 4, Lzw = 5, Jpeg = 7 };
enum Meaning : std::uint32_t {
  WhiteIsZero = 0,
  BlackIsZero = 1,
  Rgb = 2,
  Palette = 3,
  Cmyk = 5,
  Ycc = 6
};

// What one directory says of its picture.
struct Directory {
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::vector<std::uint32_t> bits = {1};  // of each sample
  std::uint32_t compression = Plain;
  std::uint32_t meaning = WhiteIsZero;
  std::uint32_t fill_order = 1;
  std::uint32_t samples = 1;  // a pixel
  // More than the largest height let through, so without this entry the whole picture is one
  // strip.
  std::uint32_t rows_per_strip = 0xFFFFFFFF;
  std::vector<std::uint32_t> offsets, sizes;  // of the strips
  double x_resolution = 0, y_resolution = 0;
  std::uint32_t planes = 1;
  std::uint32_t group3_options = 0;
  std::uint32_t unit = 2;
  std::uint32_t predictor = 1;
  std::vector<std::uint32_t> colours;
  // A view into the file, not a copy.
  std::span<const std::uint8_t> jpeg_tables;
};

class TiffReader {
 public:
  // Keeps the limits by reference and the file as a view, so both must outlive the reader. The
  // budget is 16 times the file: 1 MB allows 16 MB of entries and strips.
  TiffReader(std::span<const std::uint8_t> file, const Limits& limits)
      : file_(file), limits_(limits), readable_(file.size() * 16) {}

  img_status Read(int frame, PictureFile& picture);

 private:
  // One entry of a directory: a few numbers, or where they stand.
  struct Entry {
    std::uint16_t tag, type;
    std::uint32_t count;
    std::size_t value;  // position of the value field
  };

  // Counts frames from 0 along the chain, and `more` tells whether another directory follows that
  // was not visited yet.
  bool FindDirectory(int frame, LittleEndianReader& reader, bool& more);
  bool ReadDirectory(LittleEndianReader& reader);
  bool ReadEntry(const Entry& entry);
  bool ReadNumbers(const Entry& entry, std::vector<std::uint32_t>& numbers);
  bool ReadNumber(const Entry& entry, std::uint32_t& number);
  // Takes the bytes off the budget only if they fit; otherwise the budget stays as it was.
  bool MayRead(std::uint64_t bytes) {
    if (bytes > readable_) return false;
    readable_ -= bytes;
    return true;
  }
  double ReadRational(const Entry& entry) const;

  bool IsReadable() const;
  bool ChooseFormat(PictureFile& picture) const;
  bool ReadPalette(std::vector<std::uint32_t>& palette) const;
  void SetDensity(PictureFile& picture) const;
  img_status ReadStrips(std::vector<std::uint8_t>& rows);
  bool Unpack(std::span<const std::uint8_t> strip, std::uint32_t rows,
              std::vector<std::uint8_t>& out) const;
  std::vector<std::uint8_t> UnpackFax(std::span<const std::uint8_t> strip,
                                      std::uint32_t rows) const;
  bool UnpackJpeg(std::span<const std::uint8_t> strip, std::uint32_t rows,
                  std::vector<std::uint8_t>& out) const;
  void UndoPredictor(std::vector<std::uint8_t>& rows) const;
  // Rows start on a whole byte: 10 pixels of 1 bit take 2 bytes. Uses bits[0] for all samples,
  // which IsReadable makes sure of.
  std::size_t RowBytes() const {
    return (std::size_t{directory_.width} * directory_.samples * directory_.bits[0] + 7) / 8;
  }

  std::span<const std::uint8_t> file_;
  const Limits& limits_;
  // Entries and strips may name the same bytes again and again, but not without end.
  std::uint64_t readable_;
  Directory directory_;
};

// The reader stands at the directory then. A ring of directories ends where it closes.
bool TiffReader::FindDirectory(int frame, LittleEndianReader& reader, bool& more) {
  std::set<std::uint32_t> seen;
  std::uint32_t position = reader.Long();
  for (;; --frame) {
    // A position of 0 ends the chain. One that was seen before would lead round in a circle, so
    // both mean that the frame does not exist.
    if (position == 0 || !seen.insert(position).second) return false;
    reader.Seek(position);
    const std::uint32_t count = reader.Word();
    LittleEndianReader next = reader;
    // An entry has 12 bytes, and the position of the next directory stands right behind the last
    // one.
    next.Skip(std::uint64_t{count} * 12);
    if (!next.IsGood()) return false;
    const std::uint32_t next_position = next.Long();
    if (frame == 0) {
      more = next_position != 0 && !seen.contains(next_position);
      // Back to the count of entries, where ReadDirectory begins.
      reader.Seek(position);
      return true;
    }
    position = next_position;
  }
}

// One entry that can't be read fails the whole directory. Where a tag comes twice, the later entry
// wins.
bool TiffReader::ReadDirectory(LittleEndianReader& reader) {
  for (int count = reader.Word(); count > 0; --count) {
    Entry entry;
    entry.tag = reader.Word();
    entry.type = reader.Word();
    entry.count = reader.Long();
    entry.value = reader.Position();
    reader.Skip(4);
    if (!ReadEntry(entry)) return false;
  }
  // Width and height must fit into int, since ChooseFormat and the decoders cast them.
  return reader.IsGood() && directory_.width > 0 && directory_.height > 0 &&
         directory_.width <= 0x7FFFFFFF && directory_.height <= 0x7FFFFFFF;
}

bool TiffReader::ReadEntry(const Entry& entry) {
  Directory& d = directory_;
  switch (entry.tag) {
    case ImageWidth:
      return ReadNumber(entry, d.width);
    case ImageLength:
      return ReadNumber(entry, d.height);
    case BitsPerSample:
      // At least one number is needed, as bits[0] is used without asking from here on.
      return ReadNumbers(entry, d.bits) && !d.bits.empty();
    case Compression:
      return ReadNumber(entry, d.compression);
    case PhotometricInterpretation:
      return ReadNumber(entry, d.meaning);
    case FillOrder:
      return ReadNumber(entry, d.fill_order);
    case StripOffsets:
      return ReadNumbers(entry, d.offsets);
    case SamplesPerPixel:
      return ReadNumber(entry, d.samples);
    case RowsPerStrip:
      return ReadNumber(entry, d.rows_per_strip);
    case StripByteCounts:
      return ReadNumbers(entry, d.sizes);
    case XResolution:
      // A broken resolution is no reason to refuse a picture: it becomes 0, which SetDensity takes
      // as missing.
      d.x_resolution = ReadRational(entry);
      return true;
    case YResolution:
      d.y_resolution = ReadRational(entry);
      return true;
    case PlanarConfiguration:
      return ReadNumber(entry, d.planes);
    case Group3Options:
      return ReadNumber(entry, d.group3_options);
    case ResolutionUnit:
      // The result is ignored on purpose: a unit that can't be read leaves inches in place.
      ReadNumber(entry, d.unit);
      return true;
    case Predictor:
      return ReadNumber(entry, d.predictor);
    case ColorMap:
      return ReadNumbers(entry, d.colours);
    case JpegTables: {
      LittleEndianReader reader(file_);
      reader.Seek(entry.value);
      // The field holds the position of the tables, and count their length in bytes.
      reader.Seek(reader.Long());
      d.jpeg_tables = reader.Take(entry.count);
      return reader.IsGood();
    }
    default:
      return true;
  }
}

// Reads 16-bit or 32-bit numbers; other types fail. Up to 4 bytes stand in the entry itself,
// longer lists where it points: two shorts fit, the three shorts of an RGB picture's bit depths do
// not.
bool TiffReader::ReadNumbers(const Entry& entry, std::vector<std::uint32_t>& numbers) {
  constexpr std::uint16_t short_type = 3, long_type = 4;
  if (entry.type != short_type && entry.type != long_type) return false;
  // In 64 bits, so that the size can't wrap around for a huge count.
  const std::uint64_t size = entry.type == short_type ? 2 : 4;
  LittleEndianReader reader(file_);
  reader.Seek(entry.value);
  if (size * entry.count > 4) reader.Seek(reader.Long());
  LittleEndianReader values(reader.Take(size * entry.count));
  // Both checks come before the loop, so that a made-up count fails instead of filling memory, and
  // the old numbers stay when it does.
  if (!reader.IsGood() || !MayRead(size * entry.count)) return false;
  numbers.clear();
  for (std::uint32_t i = 0; i < entry.count; ++i) {
    numbers.push_back(entry.type == short_type ? values.Word() : values.Long());
  }
  return true;
}

bool TiffReader::ReadNumber(const Entry& entry, std::uint32_t& number) {
  std::vector<std::uint32_t> numbers;
  if (entry.count != 1 || !ReadNumbers(entry, numbers)) return false;
  number = numbers[0];
  return true;
}

// Two 32-bit numbers don't fit into the entry, so the field is taken as a position. A zero
// denominator, a wrong count or a position outside the file gives 0.
double TiffReader::ReadRational(const Entry& entry) const {
  LittleEndianReader reader(file_);
  reader.Seek(entry.value);
  reader.Seek(reader.Long());
  const double numerator = reader.Long();
  const double denominator = reader.Long();
  return entry.count == 1 && reader.IsGood() && denominator != 0 ? numerator / denominator : 0;
}

// False for pictures that would come out wrong.
bool TiffReader::IsReadable() const {
  const Directory& d = directory_;
  const std::uint32_t bits = d.bits[0];
  const bool same_bits = std::ranges::count(d.bits, bits) == std::ssize(d.bits);
  // With at most 64 samples of 16 bits and a width below 2^31, the bits of a row stay below 2^41,
  // so the product in RowBytes fits into 64 bits.
  if (!same_bits || d.samples == 0 || d.samples > 64) return false;
  // Samples in separate planes are not put together here; with one sample a pixel there is nothing
  // to put together.
  if (d.planes != 1 && d.samples > 1) return false;
  const bool whole_bytes = bits == 8 || bits == 16;
  // Samples smaller than a byte pass only when they are alone in their pixel, so KeepSamples need
  // not take bytes apart.
  const bool one_index = d.samples == 1 && (bits == 1 || bits == 2 || bits == 4);
  if (!whole_bytes && !one_index) return false;
  switch (d.compression) {
    case Plain:
    case Lzw:
      // Only the JPEG decoder turns these colours into RGB, so other packings can't have them.
      return d.meaning != Ycc;
    case Group3:
    case Group4:
      return bits == 1;
    case Jpeg:
      return bits == 8;
    default:
      return false;
  }
}

// What the pixels mean; false for colours that nobody knows.
bool TiffReader::ChooseFormat(PictureFile& picture) const {
  picture.width = static_cast<int>(directory_.width);
  picture.height = static_cast<int>(directory_.height);
  // 16-bit samples count as 8, because KeepSamples leaves only their high bytes.
  const int bits = static_cast<int>(std::min(directory_.bits[0], 8u));
  switch (directory_.meaning) {
    case Palette:
      picture.colours = PictureColours::Indexed;
      picture.bits = bits;
      return ReadPalette(picture.palette);
    case WhiteIsZero:
    case BlackIsZero: {
      // The fax decoder has looked at the meaning already.
      const bool is_fax = directory_.compression == Group3 || directory_.compression == Group4;
      // Where 0 is white, a reversed palette turns the values round and the samples stay as they
      // are. So 8-bit gray has no palette when 0 is black, but gets one when 0 is white.
      const bool reversed = directory_.meaning == WhiteIsZero && !is_fax;
      const bool plain = bits == 8 && !reversed;
      picture.colours = plain ? PictureColours::Gray : PictureColours::Indexed;
      picture.bits = bits;
      if (!plain) picture.palette = img_gray_palette(bits, reversed);
      return true;
    }
    case Rgb:
    case Ycc:
      picture.colours = PictureColours::RGB;
      // More samples than three are fine, such as an alpha channel: KeepSamples drops them.
      return directory_.samples >= 3;
    case Cmyk:
      picture.colours = PictureColours::CMYK;
      return directory_.samples >= 4;
    default:
      return false;
  }
}

// All reds, then all greens and all blues, in 16 bits each.
bool TiffReader::ReadPalette(std::vector<std::uint32_t>& palette) const {
  const std::vector<std::uint32_t>& colours = directory_.colours;
  const std::uint32_t bits = directory_.bits[0];
  // Exactly three numbers per colour are needed: 48 for 4 bits, 768 for 8.
  if (bits > 8 || colours.size() != std::size_t{3} << bits) return false;
  const std::size_t count = std::size_t{1} << bits;
  for (std::size_t i = 0; i < count; ++i) {
    const auto high_byte = [&](std::size_t at) { return colours[at] >> 8 & 0xFF; };
    // With 4 bits, colour 5 has its red at 5, its green at 21 and its blue at 37. Of each number
    // the high byte counts: 0x1234 becomes 0x12.
    palette.push_back(0xFF000000u | high_byte(i) << 16 | high_byte(count + i) << 8 |
                      high_byte(2 * count + i));
  }
  return true;
}

void TiffReader::SetDensity(PictureFile& picture) const {
  constexpr std::uint32_t inch = 2, centimetre = 3;
  // With another unit the numbers only give the shape of a pixel, so the densities are left alone.
  if (directory_.unit != inch && directory_.unit != centimetre) return;
  const auto dots = [&](double resolution, double other) {
    // A missing resolution is taken from the other direction.
    if (resolution == 0) resolution = other;
    if (directory_.unit == centimetre) resolution *= 2.54;
    // 100 dots a centimetre become 254 an inch. The half rounds to the nearest number, and the
    // limit keeps the cast to int within range.
    return static_cast<int>(std::min(resolution + 0.5, 1e6));
  };
  picture.x_density = dots(directory_.x_resolution, directory_.y_resolution);
  picture.y_density = dots(directory_.y_resolution, directory_.x_resolution);
}

// Appends the strips from the top down, each brought to exactly the length its rows need. A height
// of 100 with 32 rows a strip gives strips of 32, 32, 32 and 4 rows.
img_status TiffReader::ReadStrips(std::vector<std::uint8_t>& rows) {
  const Directory& d = directory_;
  const std::uint64_t row_bytes = RowBytes();
  // The row is asked about on its own first: times the height, a very long one could wrap around
  // 64 bits.
  if (!limits_.Allows(row_bytes) || !limits_.Allows(row_bytes * d.height)) return IMG_OUT_OF_MEMORY;
  // Besides standing for the whole picture, the smaller value keeps y from wrapping around in the
  // loop.
  const std::uint32_t rows_per_strip = std::min(d.rows_per_strip, d.height);
  // A step of 0 would never reach the end of the loop.
  if (rows_per_strip == 0) return IMG_UNSUPPORTED;
  rows.reserve(static_cast<std::size_t>(row_bytes * d.height));
  std::size_t strip = 0;
  for (std::uint32_t y = 0; y < d.height; y += rows_per_strip, ++strip) {
    if (limits_.TimeIsOver()) return IMG_OUT_OF_MEMORY;
    const std::uint32_t count = std::min(rows_per_strip, d.height - y);
    const std::uint64_t expected = row_bytes * count;
    if (strip >= d.offsets.size()) return IMG_END_OF_FILE;
    LittleEndianReader reader(file_);
    reader.Seek(d.offsets[strip]);
    const bool has_size = strip < d.sizes.size() && d.sizes[strip] != 0;
    // Without a size, as many bytes are taken as the unpacked rows need. For plain data that is
    // exact; for packed data it is a guess.
    std::span<const std::uint8_t> packed = reader.Take(has_size ? d.sizes[strip] : expected);
    // How long packed data is can't be computed: then it ends where the file does.
    const bool may_be_short = !has_size && d.compression != Plain;
    // The budget is charged for each strip, even when several point to the same place.
    if ((!reader.IsGood() && !may_be_short) || !MayRead(packed.size())) return IMG_END_OF_FILE;
    // Stands outside the if because `packed` may point into it until the strip is unpacked.
    std::vector<std::uint8_t> reversed;
    if (d.fill_order == 2) {
      reversed = ReverseBits(packed);
      packed = reversed;
    }
    std::vector<std::uint8_t> unpacked;
    if (!Unpack(packed, count, unpacked)) return IMG_CODING_FAILED;
    // Fills a short strip with zeros and cuts off surplus rows, such as those a JPEG strip was
    // filled up with. Without it the later strips would move out of place.
    unpacked.resize(static_cast<std::size_t>(expected));
    rows.insert(rows.end(), unpacked.begin(), unpacked.end());
  }
  return IMG_OK;
}

// Of the packings that IsReadable lets pass.
bool TiffReader::Unpack(std::span<const std::uint8_t> strip, std::uint32_t rows,
                        std::vector<std::uint8_t>& out) const {
  switch (directory_.compression) {
    case Plain:
      out.assign(strip.begin(), strip.end());
      return true;
    case Group3:
    case Group4:
      out = UnpackFax(strip, rows);
      // No bytes at all means failure, while a strip with only some of its rows goes on and is
      // filled up by ReadStrips.
      return !out.empty();
    case Lzw: {
      LzwParameters parameters;
      // What these rows need when unpacked.
      parameters.enough = std::uint64_t{RowBytes()} * rows;
      auto bytes = qvLZWDecode(strip, parameters, limits_);
      if (!bytes) return false;
      out = std::move(*bytes);
      // Has to follow the unpacking, as the differences were taken before packing.
      if (directory_.predictor == 2) UndoPredictor(out);
      return true;
    }
    case Jpeg:
      return UnpackJpeg(strip, rows, out);
    default:
      return false;
  }
}

std::vector<std::uint8_t> TiffReader::UnpackFax(std::span<const std::uint8_t> strip,
                                                std::uint32_t rows) const {
  FaxParameters parameters;
  // Negative K is Group 4; for Group 3 the lowest bit of the options tells rows coded in one
  // dimension (0) from mixed ones (1).
  parameters.K =
      directory_.compression == Group4 ? -1 : static_cast<int>(directory_.group3_options & 1);
  parameters.Columns = static_cast<int>(directory_.width);
  parameters.Rows = static_cast<int>(rows);
  // Where 0 means white, the decoder writes black as 0. This suits the unreversed palette that
  // ChooseFormat picks for fax data; the two must change together.
  parameters.BlackIs1 = directory_.meaning != WhiteIsZero;
  auto decoded = qvCCITTFaxDecode(strip, parameters, limits_);
  if (decoded && decoded->rows < parameters.Rows && parameters.K >= 0) {
    // Damaged: most files have end-of-line codes to go on from.
    parameters.EndOfLine = true;
    parameters.DamagedRowsBeforeError = parameters.Rows;
    auto again = qvCCITTFaxDecode(strip, parameters, limits_);
    // The second try counts only if it brought more rows, so it can't make things worse.
    if (again && again->rows > decoded->rows) decoded = std::move(again);
  }
  return decoded ? std::move(decoded->bits) : std::vector<std::uint8_t>();
}

bool TiffReader::UnpackJpeg(std::span<const std::uint8_t> strip, std::uint32_t rows,
                            std::vector<std::uint8_t>& out) const {
  // Tables that all strips share stand apart, as a JPEG file without a picture: they go between
  // the strip's first marker and the rest.
  std::vector<std::uint8_t> joined;
  const std::span<const std::uint8_t> tables = directory_.jpeg_tables;
  // Four bytes are just the start and end markers, with no tables between them.
  if (tables.size() > 4 && strip.size() > 2) {
    // The tables lose their end marker and the strip its start marker, two bytes each, so that one
    // JPEG stream with a single start and end remains.
    joined.assign(tables.begin(), tables.end() - 2);
    joined.insert(joined.end(), strip.begin() + 2, strip.end());
    strip = joined;
  }
  JpegImage image;
  if (img_jpeg_read_header(strip, image) != IMG_OK ||
      image.width != static_cast<int>(directory_.width) ||
      image.height > static_cast<int>(rows) + 15 ||  // the last strip may be filled up
      image.components != static_cast<int>(directory_.samples)) {
    return false;
  }
  const int transform = directory_.meaning == Ycc ? 1 : 0;
  if (img_jpeg_decode(strip, image, limits_, transform) != IMG_OK) return false;
  out = std::move(image.samples);
  return true;
}

// Each sample was stored as the difference from the one before it.
void TiffReader::UndoPredictor(std::vector<std::uint8_t>& rows) const {
  const std::size_t row_bytes = RowBytes();
  const std::size_t samples = directory_.samples;
  // Each row starts afresh, so an error stays in its row. A piece of a row at the end is left as
  // it is.
  for (std::size_t begin = 0; begin + row_bytes <= rows.size(); begin += row_bytes) {
    std::uint8_t* row = rows.data() + begin;
    if (directory_.bits[0] == 8) {
      // The first pixel is stored whole, and each sample adds to the same sample of the pixel
      // before. Gray bytes 10, 5, 3 become 10, 15, 18; sums above 255 wrap around, as the
      // differences did.
      for (std::size_t i = samples; i < row_bytes; ++i)
        row[i] += row[i - samples];
    } else if (directory_.bits[0] == 16) {
      for (std::size_t i = 2 * samples; i + 1 < row_bytes; i += 2) {
        const std::uint8_t* before = row + i - 2 * samples;
        // Added as whole 16-bit numbers, low byte first, so that the carry reaches the high byte:
        // 0x00FF + 0x0001 gives 0x0100.
        const int sum = (row[i] | row[i + 1] << 8) + (before[0] | before[1] << 8);
        row[i] = static_cast<std::uint8_t>(sum);
        row[i + 1] = static_cast<std::uint8_t>(sum >> 8);
      }
    }
  }
}

// The first `wanted` samples of each pixel, in 8 bits.
std::vector<std::uint8_t> KeepSamples(const std::vector<std::uint8_t>& rows, std::size_t samples,
                                      std::size_t wanted, std::size_t bytes) {
  std::vector<std::uint8_t> kept;
  // For 16-bit RGB with alpha a pixel has 8 bytes, of which the bytes 1, 3 and 5 are kept. Taking
  // all rows as one run works because samples of whole bytes leave no padding between rows.
  const std::size_t pixel = samples * bytes;
  kept.reserve(rows.size() / pixel * wanted);
  for (std::size_t i = 0; i + pixel <= rows.size(); i += pixel) {
    for (std::size_t sample = 0; sample < wanted; ++sample) {
      kept.push_back(rows[i + sample * bytes + bytes - 1]);  // the high byte
    }
  }
  return kept;
}

img_status TiffReader::Read(int frame, PictureFile& picture) {
  LittleEndianReader reader(file_);
  // The letters II and the number 42, low byte first. Files in the other byte order begin with MM
  // and are turned away here.
  constexpr std::uint32_t signature = 'I' | 'I' << 8 | 42 << 16;
  if (reader.Long() != signature) return IMG_UNSUPPORTED;
  if (!FindDirectory(frame, reader, picture.more_frames)) return IMG_END_OF_FILE;
  // The order counts: IsReadable needs the directory, and ChooseFormat relies on the bits that
  // IsReadable has checked.
  if (!ReadDirectory(reader) || !IsReadable() || !ChooseFormat(picture)) return IMG_UNSUPPORTED;
  SetDensity(picture);

  const Directory& d = directory_;
  picture.coding = d.compression == Plain  ? PictureCoding::None
                   : d.compression == Lzw  ? PictureCoding::Lzw
                   : d.compression == Jpeg ? PictureCoding::Jpeg
                                           : PictureCoding::Fax;
  if (const img_status status = ReadStrips(picture.samples); status != IMG_OK) return status;
  const std::size_t wanted = static_cast<std::size_t>(picture.Components());
  // Untouched samples are spared the copy. Rows of 1, 2 or 4 bits stay packed, with their palette.
  if (d.bits[0] == 16 || d.samples != wanted) {
    picture.samples = KeepSamples(picture.samples, d.samples, wanted, d.bits[0] / 8);
  }
  return IMG_OK;
}

}  // namespace

// Starts from an empty picture, so nothing of an earlier frame remains, though after a failure it
// may be partly filled. Each call walks the directories from the first one again.
img_status img_read_tiff(std::span<const std::uint8_t> file, int frame, PictureFile& picture,
                         const Limits& limits) {
  picture = PictureFile();
  return TiffReader(file, limits).Read(frame, picture);
}
