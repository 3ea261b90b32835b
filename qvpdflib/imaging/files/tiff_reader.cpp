/*
 * Decodes one picture of a TIFF file into a PictureFile. Read checks the header, walks the chain
 * of directories to the wanted frame and gathers its entries in directory_. Pictures the decoder
 * can't handle are turned away before pixels are unpacked. ReadRows then fetches strips or tiles
 * through ReadTile, while ReadPlanes runs it once for each sample and weaves the results together.
 * At the end Read cuts samples to 8 bits and merges opacity. The steps share directory_ and the
 * byte budget readable_, and the later ones rely on the checks of ReadDirectory and IsReadable.
 */
#include <algorithm>

#include <zlib.h>

#include "imaging/coding/bits.h"
#include "imaging/coding/byte_reader.h"
#include "imaging/coding/lzw.h"
#include "imaging/color/cmyk.h"
#include "imaging/fax/fax.h"
#include "imaging/files/picture_file.h"
#include "imaging/files/tiff_tags.h"
#include "imaging/jpeg/jpeg.h"
#include "platform/page_work.h"

namespace {

// Directory keeps the raw number, so values outside this list do occur; the default case of
// IsReadable turns them away. Flate and OldFlate are two numbers for the same zlib data.
enum TiffPacking : std::uint32_t {
  Plain = 1,
  Group3 = 3,
  Group4 = 4,
  Lzw = 5,
  Jpeg = 7,
  Flate = 8,
  PackBits = 32773,
  OldFlate = 32946,
};
// MultipliedOpacity means that the colours were already scaled by the opacity, which AddOpacity
// has to undo. Unknown also serves when a file doesn't describe its extra samples.
enum Extra : std::uint32_t { Unknown = 0, MultipliedOpacity = 1, Opacity = 2 };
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
  // Never empty, as ReadEntry refuses an empty list: bits[0] can be read without a check.
  std::vector<std::uint32_t> bits = {1};  // of each sample
  std::uint32_t compression = Plain;
  std::uint32_t meaning = WhiteIsZero;
  std::uint32_t fill_order = 1;
  std::uint32_t orientation = 1;
  std::uint32_t samples = 1;  // a pixel
  // The default is larger than any height that passes, so a file without this entry has a single
  // strip.
  std::uint32_t rows_per_strip = 0xFFFFFFFF;
  std::uint32_t tile_width = 0, tile_height = 0;  // 0: the picture is cut into strips
  // sizes may be shorter than offsets or hold zeros; ReadTile then works out how much to take.
  std::vector<std::uint32_t> offsets, sizes;      // of the strips or tiles
  std::vector<std::uint32_t> extras;              // what the samples behind the colours are
  std::vector<std::uint32_t> formats;  // of the samples; 1 = whole numbers without a sign
  // 0 stands for missing or unusable; SetDensity then takes the value of the other direction.
  double x_resolution = 0, y_resolution = 0;
  std::uint32_t planes = 1;
  std::uint32_t group3_options = 0;
  std::uint32_t unit = 2;
  std::uint32_t predictor = 1;
  std::vector<std::uint32_t> colours;
  // Owns no bytes, so it is good only as long as the bytes it points to.
  std::span<const std::uint8_t> jpeg_tables;

  // With one sample both layouts are the same, so such a picture goes the simpler way through
  // ReadRows.
  bool HasPlanes() const { return planes != 1 && samples > 1; }
};

class TiffReader {
 public:
  // Whatever doesn't begin with 'M' is taken as low byte first; Read checks the mark itself
  // afterwards. The budget is 16 times the file: 1000 bytes allow 16000 bytes of entries and
  // strips.
  TiffReader(std::span<const std::uint8_t> file, const Limits& limits)
      : file_(file),
        first_(!file.empty() && file[0] == 'M' ? First::HighByte : First::LowByte),
        limits_(limits),
        readable_(file.size() * 16) {}

  img_status Read(int frame, PictureFile& picture);

 private:
  using First = NumberReader::First;
  // One entry of a directory: a few numbers, or where they stand.
  struct Entry {
    std::uint16_t tag, type;
    std::uint32_t count;
    std::size_t value;  // position of the value field
  };

  bool FindDirectory(int frame, NumberReader& reader, bool& more);
  bool ReadDirectory(NumberReader& reader);
  bool ReadEntry(const Entry& entry);
  bool ReadNumbers(const Entry& entry, std::vector<std::uint32_t>& numbers);
  bool ReadNumber(const Entry& entry, std::uint32_t& number);
  // Takes the bytes off the budget that ReadNumbers and ReadTile share. A refused request costs
  // nothing.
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
  img_status ReadRows(std::vector<std::uint8_t>& rows);
  img_status ReadPlanes(std::vector<std::uint8_t>& rows);
  img_status ReadTile(std::size_t index, std::uint32_t rows, std::vector<std::uint8_t>& out);
  bool Unpack(std::span<const std::uint8_t> strip, std::uint32_t rows,
              std::vector<std::uint8_t>& out) const;
  std::vector<std::uint8_t> UnpackFax(std::span<const std::uint8_t> strip,
                                      std::uint32_t rows) const;
  bool UnpackJpeg(std::span<const std::uint8_t> strip, std::uint32_t rows,
                  std::vector<std::uint8_t>& out) const;
  void UndoPredictor(std::vector<std::uint8_t>& rows) const;
  std::vector<std::uint8_t> KeepSamples(const std::vector<std::uint8_t>& rows, std::size_t first,
                                        std::size_t count) const;
  std::uint32_t TileColumns() const {
    return directory_.tile_width ? directory_.tile_width : directory_.width;
  }
  // Rows are filled up to whole bytes: 10 pixels of one 1-bit sample need (10 + 7) / 8 = 2 bytes,
  // 10 pixels of three 8-bit samples 30. The result follows directory_.samples, which ReadPlanes
  // sets to 1 while it works.
  std::size_t BytesOf(std::uint32_t pixels) const {
    return (std::size_t{pixels} * directory_.samples * directory_.bits[0] + 7) / 8;
  }

  std::span<const std::uint8_t> file_;
  First first_;
  // Held by reference: the limits must outlive the reader.
  const Limits& limits_;
  // Entries and strips may name the same bytes again and again, but not without end.
  std::uint64_t readable_;
  Directory directory_;
};

// The reader stands at the directory then. A ring of directories ends where it closes. Looked for
// at the end only: whoever reads all pictures comes this way once for each.
bool TiffReader::FindDirectory(int frame, NumberReader& reader, bool& more) {
  std::vector<std::uint32_t> seen;
  const auto is_seen = [&](std::uint32_t position) {
    return std::ranges::find(seen, position) != seen.end();
  };
  // Behind the 42 of the header stands the position of the first directory; Read has left the
  // reader there.
  std::uint32_t position = reader.Long();
  for (;; --frame) {
    // There can't be more different directories than the file has bytes, so this also ends a walk
    // round a ring when the wanted frame lies very far on.
    if (position == 0 || seen.size() > file_.size()) return false;
    reader.Seek(position);
    const std::uint32_t count = reader.Word();
    // A copy runs ahead over the entries, 12 bytes each, to the link behind them: 10 entries put
    // it 120 bytes after the count.
    NumberReader next = reader;
    next.Skip(std::uint64_t{count} * 12);
    if (!next.IsGood()) return false;
    const std::uint32_t next_position = next.Long();
    if (frame == 0) {
      // With a ring A, B, A the frame 1 is B, and more is false because its link leads back to A.
      // Frame 2 would be A once more and is refused, so a caller that counts upwards comes to an
      // end.
      if (is_seen(position)) return false;
      more = next_position != 0 && next_position != position && !is_seen(next_position);
      // Back to the count, which ReadDirectory reads itself.
      reader.Seek(position);
      return true;
    }
    seen.push_back(position);
    position = next_position;
  }
}

// An entry is a tag, a type, a count and a field of four bytes. ReadEntry follows positions with
// readers of its own, so this one moves on by 12 bytes an entry wherever the values stand.
bool TiffReader::ReadDirectory(NumberReader& reader) {
  for (int count = reader.Word(); count > 0; --count) {
    Entry entry;
    entry.tag = reader.Word();
    entry.type = reader.Word();
    entry.count = reader.Long();
    entry.value = reader.Position();
    reader.Skip(4);
    if (!ReadEntry(entry)) return false;
  }
  // Width and height become int later on, hence the upper bound.
  return reader.IsGood() && directory_.width > 0 && directory_.height > 0 &&
         directory_.width <= 0x7FFFFFFF && directory_.height <= 0x7FFFFFFF;
}

// Returns false where a bad entry would spoil the pixels. Orientation, unit and resolution are
// less important: if they can't be read, the picture is still decoded with the defaults. Unknown
// tags are passed over.
bool TiffReader::ReadEntry(const Entry& entry) {
  using enum TiffTag;
  Directory& d = directory_;
  switch (static_cast<TiffTag>(entry.tag)) {
    case ImageWidth:
      return ReadNumber(entry, d.width);
    case ImageLength:
      return ReadNumber(entry, d.height);
    case BitsPerSample:
      return ReadNumbers(entry, d.bits) && !d.bits.empty();
    case Compression:
      return ReadNumber(entry, d.compression);
    case PhotometricInterpretation:
      return ReadNumber(entry, d.meaning);
    case FillOrder:
      return ReadNumber(entry, d.fill_order);
    case Orientation:
      ReadNumber(entry, d.orientation);
      return true;
    case TileWidth:
      return ReadNumber(entry, d.tile_width);
    case TileLength:
      return ReadNumber(entry, d.tile_height);
    case ExtraSamples:
      return ReadNumbers(entry, d.extras);
    case SampleFormat:
      return ReadNumbers(entry, d.formats);
    // Strips and tiles share these lists; tile_width alone decides later how they are laid out.
    case StripOffsets:
    case TileOffsets:
      return ReadNumbers(entry, d.offsets);
    case SamplesPerPixel:
      return ReadNumber(entry, d.samples);
    case RowsPerStrip:
      return ReadNumber(entry, d.rows_per_strip);
    case StripByteCounts:
    case TileByteCounts:
      return ReadNumbers(entry, d.sizes);
    case XResolution:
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
      ReadNumber(entry, d.unit);
      return true;
    case Predictor:
      return ReadNumber(entry, d.predictor);
    case ColorMap:
      return ReadNumbers(entry, d.colours);
    case JpegTables: {
      // The count is the length in bytes and the field holds the position. Tables of four bytes or
      // fewer have room for no more than the start and end markers, and UnpackJpeg leaves them
      // aside.
      NumberReader reader(file_, first_);
      reader.Seek(entry.value);
      reader.Seek(reader.Long());
      d.jpeg_tables = reader.Take(entry.count);
      return reader.IsGood();
    }
    default:
      return true;
  }
}

// Accepts 16-bit and 32-bit numbers and gives both as 32 bits. On failure numbers stays as it was,
// so defaults in the directory survive.
bool TiffReader::ReadNumbers(const Entry& entry, std::vector<std::uint32_t>& numbers) {
  constexpr std::uint16_t short_type = 3, long_type = 4;
  if (entry.type != short_type && entry.type != long_type) return false;
  // 64 bits wide, so that the product with a count of up to 0xFFFFFFFF can't overflow.
  const std::uint64_t size = entry.type == short_type ? 2 : 4;
  NumberReader reader(file_, first_);
  reader.Seek(entry.value);
  // Up to four bytes stand in the value field itself, otherwise it holds their position: two short
  // numbers fit, three take 6 bytes and stand elsewhere.
  if (size * entry.count > 4) reader.Seek(reader.Long());
  NumberReader values(reader.Take(size * entry.count), first_);
  // Comes before the loop, so a huge count without bytes behind it is refused before numbers
  // grows.
  if (!reader.IsGood() || !MayRead(size * entry.count)) return false;
  numbers.clear();
  for (std::uint32_t i = 0; i < entry.count; ++i) {
    numbers.push_back(entry.type == short_type ? values.Word() : values.Long());
  }
  return true;
}

bool TiffReader::ReadNumber(const Entry& entry, std::uint32_t& number) {
  std::vector<std::uint32_t> numbers;
  // A count other than 1 is an error, not a list to take the first number from; numbers[0] exists
  // after this line.
  if (entry.count != 1 || !ReadNumbers(entry, numbers)) return false;
  number = numbers[0];
  return true;
}

// A fraction takes 8 bytes and so never fits the value field: the field holds its position. 300 /
// 1 gives 300; a wrong count, a failed read or a denominator of 0 gives 0.
double TiffReader::ReadRational(const Entry& entry) const {
  NumberReader reader(file_, first_);
  reader.Seek(entry.value);
  reader.Seek(reader.Long());
  const double numerator = reader.Long();
  const double denominator = reader.Long();
  return entry.count == 1 && reader.IsGood() && denominator != 0 ? numerator / denominator : 0;
}

// False for pictures that would come out wrong.
bool TiffReader::IsReadable() const {
  // What passes here is taken for granted further on: 1 to 64 samples of equal size, whole bytes
  // wherever there are several samples, and a packing that Unpack knows.
  const Directory& d = directory_;
  const std::uint32_t bits = d.bits[0];
  // A list with a single number passes for any count of samples and then holds for each of them.
  const bool same_bits = std::ranges::count(d.bits, bits) == std::ssize(d.bits);
  if (!same_bits || d.samples == 0 || d.samples > 64) return false;
  // The change from Ycc to RGB is left to the JPEG decoder, which needs the three samples
  // together; planes would give it one at a time.
  if (d.HasPlanes() && d.meaning == Ycc) return false;
  // A file without this entry has an empty list, which passes as whole numbers without a sign.
  if (std::ranges::count(d.formats, 1) != std::ssize(d.formats)) return false;
  // With a multiple of 8 pixels each tile begins on a byte boundary even at 1 bit a pixel, so
  // ReadRows can copy whole bytes. 0, for strips, passes too.
  if (d.tile_width % 8 != 0 || d.tile_width > 0x7FFFFFFF) return false;
  const bool whole_bytes = bits == 8 || bits == 16;
  // Samples smaller than a byte are let through only when alone in their pixel, since ReadPlanes
  // and KeepSamples move whole bytes.
  const bool one_index = d.samples == 1 && (bits == 1 || bits == 2 || bits == 4);
  if (!whole_bytes && !one_index) return false;
  switch (d.compression) {
    case Plain:
    case Lzw:
    case Flate:
    case OldFlate:
    case PackBits:
      // None of these packings changes colours, and ChooseFormat calls Ycc pictures RGB, so Ycc is
      // left to JPEG.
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
  // Samples of 16 bits count as 8, because KeepSamples later keeps just their high byte.
  const int bits = static_cast<int>(std::min(directory_.bits[0], 8u));
  switch (directory_.meaning) {
    case Palette:
      picture.colours = PictureColours::Indexed;
      picture.bits = bits;
      // Fails for 16 bits too, as ReadPalette takes no more than 8.
      return ReadPalette(picture.palette);
    case WhiteIsZero:
    case BlackIsZero: {
      // The fax decoder has looked at the meaning already.
      const bool is_fax = directory_.compression == Group3 || directory_.compression == Group4;
      const bool reversed = directory_.meaning == WhiteIsZero && !is_fax;
      const bool plain = bits == 8 && !reversed;
      // Gray is kept for 8 bits with 0 as black. Fewer bits, or 0 as white, leave the samples
      // alone and put the meaning in a palette: a 4-bit picture becomes indices, and an 8-bit
      // WhiteIsZero one gets the reversed palette.
      picture.colours = plain ? PictureColours::Gray : PictureColours::Indexed;
      picture.bits = bits;
      if (!plain) picture.palette = img_gray_palette(bits, reversed);
      return true;
    }
    case Rgb:
    case Ycc:
      picture.colours = PictureColours::RGB;
      // More samples than colours are fine: Read drops them or takes the first as opacity.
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
  // The test for more than 8 bits comes first and keeps the shift small. The size must fit
  // exactly, so the reads below stay inside: 4 bits need 3 * 16 = 48 numbers.
  if (bits > 8 || colours.size() != std::size_t{3} << bits) return false;
  const std::size_t count = std::size_t{1} << bits;
  for (std::size_t i = 0; i < count; ++i) {
    // The high byte of 16 bits: 0x80FF gives 0x80. At 4 bits, entry 2 is built from the numbers 2,
    // 18 and 34.
    const auto high_byte = [&](std::size_t at) { return colours[at] >> 8 & 0xFF; };
    palette.push_back(0xFF000000u | high_byte(i) << 16 | high_byte(count + i) << 8 |
                      high_byte(2 * count + i));
  }
  return true;
}

void TiffReader::SetDensity(PictureFile& picture) const {
  constexpr std::uint32_t inch = 2, centimetre = 3;
  // Any other unit says nothing about real size, so the densities of the picture stay untouched.
  if (directory_.unit != inch && directory_.unit != centimetre) return;
  // Gives whole dots per inch. A missing direction borrows from the other; if both are missing the
  // result is 0. 118.11 per centimetre becomes 299.9994, and with the added half 300. The upper
  // bound keeps the value within an int.
  const auto dots = [&](double resolution, double other) {
    if (resolution == 0) resolution = other;
    if (directory_.unit == centimetre) resolution *= 2.54;
    return static_cast<int>(std::min(resolution + 0.5, 1e6));
  };
  picture.x_density = dots(directory_.x_resolution, directory_.y_resolution);
  picture.y_density = dots(directory_.y_resolution, directory_.x_resolution);
}

// A strip is a tile as wide as the picture, but for the last one, which isn't filled up.
img_status TiffReader::ReadRows(std::vector<std::uint8_t>& rows) {
  const Directory& d = directory_;
  const bool is_tiled = d.tile_width != 0;
  const std::uint32_t height = is_tiled ? d.tile_height : std::min(d.rows_per_strip, d.height);
  // A height of 0 would be a division by zero in down.
  if (height == 0) return IMG_UNSUPPORTED;
  const std::size_t row_bytes = BytesOf(d.width);
  const std::size_t tile_bytes = BytesOf(TileColumns());
  // Rounded up, as the last tile may reach over the edge. An RGB picture of 100 x 50 pixels at 8
  // bits has rows of 300 bytes; tiles of 64 x 32 have 192, so there are 2 across and 2 down.
  // Strips are as wide as a row, which makes across 1.
  const std::uint64_t across = (row_bytes + tile_bytes - 1) / tile_bytes;
  const std::uint64_t down = (std::uint64_t{d.height} + height - 1) / height;
  // One row of tiles is checked before the height is multiplied in. Tiles count at full height,
  // because ReadTile unpacks them whole even where they hang over the lower edge.
  if (!limits_.Allows(across * tile_bytes) ||
      !limits_.Allows(across * tile_bytes * (is_tiled ? down * height : d.height))) {
    return IMG_OUT_OF_MEMORY;
  }
  // ReadTile reads offsets[index] without a check of its own and relies on this one.
  if (across * down > d.offsets.size()) return IMG_END_OF_FILE;
  rows.reserve(row_bytes * d.height);
  std::vector<std::uint8_t> tile;
  for (std::size_t index = 0; index < across * down; ++index) {
    // Running out of time is reported like running out of memory; the code stands for both.
    if (limits_.TimeIsOver() || qvPageWork::IsOver()) return IMG_OUT_OF_MEMORY;
    // Tiles go from left to right, then down. In the example above, index 3 has top 32 and left
    // 192, with min(32, 50 - 32) = 18 rows to keep.
    const std::size_t top = index / across * height;
    const std::size_t left = index % across * tile_bytes;
    const auto count = static_cast<std::uint32_t>(std::min<std::size_t>(height, d.height - top));
    if (const img_status status = ReadTile(index, is_tiled ? height : count, tile);
        status != IMG_OK)
      return status;
    // Grows with each row of tiles; further tiles of the same row find the size already right.
    rows.resize((top + count) * row_bytes);
    for (std::size_t y = 0; y < count; ++y) {
      // The last tile across is cut at the edge: in the example 300 - 192 = 108 of its 192 bytes
      // are copied.
      std::copy_n(tile.data() + y * tile_bytes, std::min(tile_bytes, row_bytes - left),
                  rows.data() + (top + y) * row_bytes + left);
    }
  }
  return IMG_OK;
}

// Each sample stands apart, as a picture with one sample and its share of the strips would.
img_status TiffReader::ReadPlanes(std::vector<std::uint8_t>& rows) {
  // ReadRows and what it calls look at directory_, so each plane is read by changing it to a
  // picture of one sample. The copy keeps the true values.
  const Directory whole = directory_;
  // Must come before samples is set to 1: ReadRows checks a single plane, but the woven result is
  // as large as all of them.
  if (!limits_.Allows(BytesOf(whole.width)) || !limits_.Allows(BytesOf(whole.width) * whole.height))
    return IMG_OUT_OF_MEMORY;
  const std::size_t bytes = whole.bits[0] / 8;
  // With 6 strips and 3 samples each plane has 2, and sample 1 takes the offsets 2 and 3.
  const std::size_t share = whole.offsets.size() / whole.samples;
  directory_.samples = 1;
  for (std::size_t sample = 0; sample < whole.samples; ++sample) {
    // The sizes may be fewer than the offsets. Both ends are held inside the list, so a plane may
    // get a short or empty one, which ReadTile can deal with.
    const auto from_here = [&](const std::vector<std::uint32_t>& all) {
      const auto rest = std::span(all).subspan(std::min(sample * share, all.size()));
      return std::vector(rest.begin(), rest.begin() + std::min(share, rest.size()));
    };
    directory_.offsets = from_here(whole.offsets);
    directory_.sizes = from_here(whole.sizes);
    std::vector<std::uint8_t> plane;
    if (const img_status status = ReadRows(plane); status != IMG_OK) return status;
    rows.resize(plane.size() * whole.samples);
    // Spreads the plane out with a gap for the other samples. With 3 samples of 16 bits, byte 4 of
    // plane 1 goes to 4 * 3 + 1 * 2 = 14, the second sample of pixel 2.
    for (std::size_t i = 0; i < plane.size(); i += bytes)
      std::copy_n(&plane[i], bytes, &rows[i * whole.samples + sample * bytes]);
  }
  // Read goes on to use the sample count, so the real directory has to be back by then.
  directory_ = whole;
  return IMG_OK;
}

// Samples of 16 bits come with their low byte first.
img_status TiffReader::ReadTile(std::size_t index, std::uint32_t rows,
                                std::vector<std::uint8_t>& out) {
  const Directory& d = directory_;
  const std::size_t expected = BytesOf(TileColumns()) * rows;
  NumberReader reader(file_);
  reader.Seek(d.offsets[index]);
  // A size of 0 counts as missing. Then as many bytes are asked for as the unpacked tile has,
  // which is exact for Plain.
  const bool has_size = index < d.sizes.size() && d.sizes[index] != 0;
  std::span<const std::uint8_t> packed = reader.Take(has_size ? d.sizes[index] : expected);
  // How long packed data is can't be computed: then it ends where the file does.
  const bool may_be_short = !has_size && d.compression != Plain;
  if ((!reader.IsGood() && !may_be_short) || !MayRead(packed.size())) return IMG_END_OF_FILE;
  // Declared out here because packed may point into it until Unpack is done.
  std::vector<std::uint8_t> reversed;
  if (d.fill_order == 2) {
    reversed = ReverseBits(packed);
    packed = reversed;
  }
  if (!Unpack(packed, rows, out)) return IMG_CODING_FAILED;
  // Makes the length exact, which the copying in ReadRows depends on: missing data become zeros,
  // surplus is dropped.
  out.resize(expected);
  // Has to come before UndoPredictor, which adds 16-bit numbers with their low byte first.
  // KeepSamples expects the same order.
  if (d.bits[0] == 16 && first_ == First::HighByte) {
    for (std::size_t i = 0; i < out.size(); i += 2)
      std::swap(out[i], out[i + 1]);
  }
  // With the other packings a predictor entry is ignored.
  const bool has_predictor =
      d.compression == Lzw || d.compression == Flate || d.compression == OldFlate;
  if (has_predictor && d.predictor == 2) UndoPredictor(out);
  return IMG_OK;
}

// Codes up to 127 announce code + 1 bytes to copy, codes above 128 one byte to repeat 257 - code
// times, and 128 does nothing. So 254, 7 gives 7, 7, 7, and 2 is followed by three plain bytes.
// The last run may go past enough; ReadTile cuts it off.
std::vector<std::uint8_t> UnpackRuns(std::span<const std::uint8_t> packed, std::size_t enough) {
  std::vector<std::uint8_t> out;
  NumberReader reader(packed);
  while (out.size() < enough && reader.Position() < packed.size()) {
    const std::size_t code = reader.Byte();
    if (code > 128) out.insert(out.end(), 257 - code, reader.Byte());
    if (code >= 128) continue;
    const auto bytes = reader.Take(code + 1);
    out.insert(out.end(), bytes.begin(), bytes.end());
  }
  return out;
}

// Of the packings that IsReadable lets pass.
bool TiffReader::Unpack(std::span<const std::uint8_t> strip, std::uint32_t rows,
                        std::vector<std::uint8_t>& out) const {
  // The size wanted, not a promise: out may come back longer or shorter, and ReadTile evens it
  // out. False means that the strip gave nothing usable.
  const std::size_t expected = BytesOf(TileColumns()) * rows;
  switch (directory_.compression) {
    case Plain:
      out.assign(strip.begin(), strip.end());
      return true;
    case Group3:
    case Group4:
      out = UnpackFax(strip, rows);
      return !out.empty();
    case Lzw: {
      LzwParameters parameters;
      parameters.enough = expected;
      auto bytes = qvLZWDecode(strip, parameters, limits_);
      if (!bytes) return false;
      out = std::move(*bytes);
      return true;
    }
    case Flate:
    case OldFlate: {
      // Memory is bounded by what the strip can hold at best: 10 packed bytes get at most 10320,
      // however large the tile claims to be.
      uLongf size = std::min(expected, strip.size() * img_best_flate_compression);
      out.resize(size);
      // There may be more than is wanted.
      const int result = uncompress(out.data(), &size, strip.data(), strip.size());
      out.resize(size);
      // If the stream holds more than fits, zlib reports an error although the buffer is full; a
      // full buffer is therefore good enough.
      return result == Z_OK || size == expected;
    }
    case PackBits:
      out = UnpackRuns(strip, expected);
      return !out.empty();
    case Jpeg:
      return UnpackJpeg(strip, rows, out);
    default:
      return false;
  }
}

std::vector<std::uint8_t> TiffReader::UnpackFax(std::span<const std::uint8_t> strip,
                                                std::uint32_t rows) const {
  FaxParameters parameters;
  // -1 is Group 4. For Group 3 the lowest option bit tells whether rows may refer to the one above
  // (1) or each stands alone (0).
  parameters.K =
      directory_.compression == Group4 ? -1 : static_cast<int>(directory_.group3_options & 1);
  parameters.Columns = static_cast<int>(TileColumns());
  parameters.Rows = static_cast<int>(rows);
  // Settles the meaning of the bits here, so ChooseFormat must not reverse the palette for fax
  // pictures again.
  parameters.BlackIs1 = directory_.meaning != WhiteIsZero;
  auto decoded = qvCCITTFaxDecode(strip, parameters, limits_);
  // A Group 3 picture with too few rows gets a second try that looks for line ends and puts up
  // with damaged rows. It replaces the first only if it yields more rows. Group 4 rows build on
  // each other without such marks, so there is no second try.
  if (decoded && decoded->rows < parameters.Rows && parameters.K >= 0) {
    // Damaged: most files have end-of-line codes to go on from.
    parameters.EndOfLine = true;
    parameters.DamagedRowsBeforeError = parameters.Rows;
    auto again = qvCCITTFaxDecode(strip, parameters, limits_);
    if (again && again->rows > decoded->rows) decoded = std::move(again);
  }
  // An empty result is how Unpack learns of the failure.
  return decoded ? std::move(decoded->bits) : std::vector<std::uint8_t>();
}

bool TiffReader::UnpackJpeg(std::span<const std::uint8_t> strip, std::uint32_t rows,
                            std::vector<std::uint8_t>& out) const {
  // Tables that all strips share stand apart, as a JPEG file without a picture: they go between
  // the strip's first marker and the rest.
  std::vector<std::uint8_t> joined;
  const std::span<const std::uint8_t> tables = directory_.jpeg_tables;
  // The tables lose their end marker and the strip its start marker, two bytes each, so that the
  // joined data has one of either: 574 and 5000 bytes become 572 + 4998 = 5570. strip then points
  // into joined, which has to live until decoding is done.
  if (tables.size() > 4 && strip.size() > 2) {
    joined.assign(tables.begin(), tables.end() - 2);
    joined.insert(joined.end(), strip.begin() + 2, strip.end());
    strip = joined;
  }
  JpegImage image;
  // Width and components must match exactly, or the rows would have another length than ReadRows
  // counts on. Extra rows are cut off by ReadTile, and missing ones filled with zeros.
  if (img_jpeg_read_header(strip, image) != IMG_OK ||
      image.width != static_cast<int>(TileColumns()) ||
      image.height > static_cast<int>(rows) + 15 ||  // the last strip may be filled up
      image.components != static_cast<int>(directory_.samples)) {
    return false;
  }
  // Only Ycc asks the decoder to change colours; RGB and CMYK samples are stored as they are
  // meant.
  const int transform = directory_.meaning == Ycc ? 1 : 0;
  if (img_jpeg_decode(strip, image, limits_, transform) != IMG_OK) return false;
  out = std::move(image.samples);
  return true;
}

// Each sample was stored as the difference from the one before it.
void TiffReader::UndoPredictor(std::vector<std::uint8_t>& rows) const {
  // Each row starts afresh: its first pixel is stored as it is, and the sums run from left to
  // right because each needs the restored value before it.
  const std::size_t row_bytes = BytesOf(TileColumns());
  const std::size_t samples = directory_.samples;
  for (std::size_t begin = 0; begin + row_bytes <= rows.size(); begin += row_bytes) {
    std::uint8_t* row = rows.data() + begin;
    if (directory_.bits[0] == 8) {
      // The distance is one pixel, so red is added to red. The sum wraps at 256: 250 and a
      // difference of 10 give 4.
      for (std::size_t i = samples; i < row_bytes; ++i)
        row[i] += row[i - samples];
    } else if (directory_.bits[0] == 16) {
      for (std::size_t i = 2 * samples; i + 1 < row_bytes; i += 2) {
        const std::uint8_t* before = row + i - 2 * samples;
        // The carry has to pass from the low to the high byte, so both are joined first: FF 00
        // (255) plus 02 00 gives 257, stored as 01 01. Sums beyond 65535 wrap.
        const int sum = (row[i] | row[i + 1] << 8) + (before[0] | before[1] << 8);
        row[i] = static_cast<std::uint8_t>(sum);
        row[i + 1] = static_cast<std::uint8_t>(sum >> 8);
      }
    }
  }
}

// Some samples of each pixel, in 8 bits.
std::vector<std::uint8_t> TiffReader::KeepSamples(const std::vector<std::uint8_t>& rows,
                                                  std::size_t first, std::size_t count) const {
  std::vector<std::uint8_t> kept;
  // Needs samples of whole bytes: with fewer than 8 bits, pixel would be 0 and the division below
  // would fail.
  const std::size_t bytes = directory_.bits[0] / 8;
  const std::size_t pixel = directory_.samples * bytes;
  kept.reserve(rows.size() / pixel * count);
  for (std::size_t i = 0; i + pixel <= rows.size(); i += pixel) {
    for (std::size_t sample = first; sample < first + count; ++sample) {
      // With the low byte first, the last byte of a sample is its high one: 0x1234 stands as 34 12
      // and leaves 12. At 8 bits it is the sample itself.
      kept.push_back(rows[i + sample * bytes + bytes - 1]);  // the high byte
    }
  }
  return kept;
}

// Works in place: 3 bytes are written for each 4 read, so out never overtakes the inks still to
// come. The colour has red in its low byte, hence the shifts from 0 upwards.
void TurnIntoRgb(PictureFile& picture) {
  std::uint8_t* out = picture.samples.data();
  for (std::size_t i = 0; i + 4 <= picture.samples.size(); i += 4) {
    const std::uint8_t* inks = &picture.samples[i];
    const std::uint32_t colour = qvCMYKToCOLORREF(inks[0], inks[1], inks[2], inks[3]);
    for (const int shift : {0, 8, 16})
      *out++ = static_cast<std::uint8_t>(colour >> shift);
  }
  picture.samples.resize(static_cast<std::size_t>(out - picture.samples.data()));
  picture.colours = PictureColours::RGB;
}

// Gray, indices or colours become colours with opacity.
void AddOpacity(PictureFile& picture, std::span<const std::uint8_t> opacity, bool is_multiplied) {
  // An empty palette means plain gray or RGB; gray then goes through a gray palette like any
  // index, and RGB doesn't look at it. Samples must be 8 bits by now, three a pixel for RGB and
  // one otherwise.
  const auto palette = picture.palette.empty() ? img_gray_palette(8) : std::move(picture.palette);
  std::vector<std::uint8_t> pixels;
  pixels.reserve(4 * opacity.size());
  for (std::size_t i = 0; i < opacity.size(); ++i) {
    for (std::size_t component = 0; component < 3; ++component) {
      std::uint32_t value = picture.colours == PictureColours::RGB
                                ? picture.samples[3 * i + component]
                                : palette[picture.samples[i]] >> (16 - 8 * component) & 255;
      // Divides the opacity out again: 64 at opacity 128 becomes 64 * 255 / 128 = 127. A colour
      // greater than its opacity would exceed 255 and is held there; at opacity 0 nothing can be
      // recovered and the value stays.
      if (is_multiplied && opacity[i] != 0) value = std::min(value * 255 / opacity[i], 255u);
      pixels.push_back(static_cast<std::uint8_t>(value));
    }
    pixels.push_back(opacity[i]);
  }
  // Not before the loop is over, since it still reads the old samples.
  picture.samples = std::move(pixels);
  picture.palette.clear();
  picture.colours = PictureColours::RGBA;
}

img_status TiffReader::Read(int frame, PictureFile& picture) {
  NumberReader reader(file_, first_);
  const std::uint16_t order = reader.Word();
  // Both marks consist of two equal bytes, so they read the same in either order; the 42 is the
  // first number that depends on it.
  if ((order != 0x4949 && order != 0x4D4D) || reader.Word() != 42) return IMG_UNSUPPORTED;
  if (!FindDirectory(frame, reader, picture.more_frames)) return IMG_END_OF_FILE;
  // The order matters: IsReadable judges what ReadDirectory gathered, and ChooseFormat builds on
  // sizes that both have checked.
  if (!ReadDirectory(reader) || !IsReadable() || !ChooseFormat(picture)) return IMG_UNSUPPORTED;
  SetDensity(picture);

  const Directory& d = directory_;
  picture.turn = PictureTurn::FromNote(d.orientation);
  picture.coding = d.compression == Plain                               ? PictureCoding::None
                   : d.compression == Lzw                               ? PictureCoding::Lzw
                   : d.compression == Jpeg                              ? PictureCoding::Jpeg
                   : d.compression == Group3 || d.compression == Group4 ? PictureCoding::Fax
                                                                        : PictureCoding::Flate;
  const img_status status = d.HasPlanes() ? ReadPlanes(picture.samples) : ReadRows(picture.samples);
  if (status != IMG_OK) return status;
  const std::size_t wanted = static_cast<std::size_t>(picture.Components());
  // Ready as it is when there is nothing to drop or shorten. Samples of 16 bits always go on, to
  // be cut to 8.
  if (d.bits[0] != 16 && d.samples == wanted) return IMG_OK;
  const std::vector<std::uint8_t> rows = std::move(picture.samples);
  picture.samples = KeepSamples(rows, 0, wanted);
  // Just the first sample behind the colours is considered; an RGB picture with 5 samples can have
  // its opacity in the fourth but not in the fifth.
  const std::uint32_t extra = d.samples > wanted && !d.extras.empty() ? d.extras[0] : Unknown;
  if (extra != Opacity && extra != MultipliedOpacity) return IMG_OK;
  // The result has four bytes a pixel, which may be more than the rows allowed so far.
  if (!limits_.Allows(std::uint64_t{4} * d.width * d.height)) return IMG_OUT_OF_MEMORY;
  const std::vector<std::uint8_t> opacity = KeepSamples(rows, wanted, 1);
  // Inks are only given up where something shines through.
  const bool is_cmyk = picture.colours == PictureColours::CMYK;
  if (is_cmyk && std::ranges::count(opacity, 255) == std::ssize(opacity)) return IMG_OK;
  // AddOpacity knows three colours or an index, not four inks.
  if (is_cmyk) TurnIntoRgb(picture);
  AddOpacity(picture, opacity, extra == MultipliedOpacity);
  return IMG_OK;
}

}  // namespace

img_status img_read_tiff(std::span<const std::uint8_t> file, int frame, PictureFile& picture,
                         const Limits& limits) {
  // Whatever the caller's record held is gone even if reading fails. ReadPalette appends and so
  // needs the empty palette.
  picture = PictureFile();
  return TiffReader(file, limits).Read(frame, picture);
}
