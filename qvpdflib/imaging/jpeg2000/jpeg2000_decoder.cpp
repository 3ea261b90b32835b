/*
 * Decodes JPEG 2000 files and bare code streams through OpenJPEG into rows of 8-bit samples.
 * Jpeg2000Reader first checks from the raw bytes what the tiles would cost, then reads the header,
 * checks the size of the samples, decodes, and chooses which components make up a pixel. After
 * that, ReadRow scales and interleaves one row at a time from the decoded components. The public
 * functions differ in what they accept and in how they pack these rows. The library pulls its
 * input through callbacks that show it a slightly altered view of the caller's bytes.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <string_view>

#include "imaging/coding/byte_reader.h"
#include "imaging/color/lab_samples.h"
#include "imaging/jpeg2000/jpeg2000.h"
#include "imaging/jpeg2000/jpeg2000_library.h"
#include "imaging/jpeg2000/stream_memory.h"

namespace {

// The bytes as a stream of the library.
struct Source {
  // Not owned: the caller's bytes must stay until decoding is over. The pointers in `hidden` lead
  // into the same bytes.
  std::span<const std::uint8_t> data;
  // The second bytes of markers that the library gets as those of comments, in their order.
  std::vector<const std::uint8_t*> hidden = {};
  std::size_t position = 0;

  static constexpr OPJ_SIZE_T end_of_data = static_cast<OPJ_SIZE_T>(-1);
  static constexpr std::uint8_t comment = 0x64;

  static OPJ_SIZE_T Read(void* bytes, OPJ_SIZE_T count, void* self) {
    Source& source = *static_cast<Source*>(self);
    const std::size_t given = std::min(count, source.data.size() - source.position);
    // OpenJPEG takes this value, not 0, as the end of the data.
    if (given == 0) return end_of_data;
    const std::uint8_t* const first = source.data.data() + source.position;
    std::memcpy(bytes, first, given);
    // The change is made in the library's copy, so the caller's bytes stay as they are. A marker
    // is found by its address, which works however the reads are split and after seeking back.
    // When a read of 50 bytes starts at byte 100, a marker byte at 120 is replaced at index 20.
    // The search needs `hidden` in ascending order.
    for (auto marker = std::ranges::lower_bound(source.hidden, first);
         marker != source.hidden.end() && *marker < first + given; ++marker) {
      static_cast<std::uint8_t*>(bytes)[*marker - first] = comment;
    }
    source.position += given;
    return given;
  }
  static OPJ_OFF_T Skip(OPJ_OFF_T count, void* self) {
    const Source& source = *static_cast<Source*>(self);
    // Going beyond either end fails and leaves the position where it was.
    return Seek(static_cast<OPJ_OFF_T>(source.position) + count, self) ? count : -1;
  }
  static OPJ_BOOL Seek(OPJ_OFF_T position, void* self) {
    Source& source = *static_cast<Source*>(self);
    // The position right behind the last byte is allowed; the next Read then reports the end.
    if (position < 0 || static_cast<std::uint64_t>(position) > source.data.size()) return OPJ_FALSE;
    source.position = static_cast<std::size_t>(position);
    return OPJ_TRUE;
  }
};

OPJ_CODEC_FORMAT FormatOf(std::span<const std::uint8_t> data) {
  const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
  using namespace std::string_view_literals;
  // The sv suffix matters: as a plain string this would end at its first zero and be empty, and
  // then all data would seem to start with it.
  if (text.starts_with("\0\0\0\x0CjP  \r\n\x87\n"sv)) return OPJ_CODEC_JP2;
  if (text.starts_with("\xFF\x4F\xFF\x51"sv)) return OPJ_CODEC_J2K;
  return OPJ_CODEC_UNKNOWN;
}

// High byte first; 0 beyond the end.
std::uint64_t Number(std::span<const std::uint8_t> data, std::size_t at, std::size_t size) {
  // Compares with what is left instead of adding, so that a huge position or size can't wrap
  // around.
  if (at > data.size() || size > data.size() - at) return 0;
  std::uint64_t number = 0;
  for (const std::uint8_t byte : data.subspan(at, size))
    number = number << 8 | byte;
  return number;
}

// From the content of the first box of that type on; empty when there is none.
std::span<const std::uint8_t> FindBox(std::span<const std::uint8_t> data, std::string_view type) {
  while (data.size() > 8) {
    const std::uint64_t length = Number(data, 0, 4);
    // A length of 1 announces a 64-bit length behind the type, which makes the header 16 bytes
    // long.
    const std::size_t header = length == 1 ? 16 : 8;
    // Tested before the size, so a last box with length 0, which stands for "up to the end", is
    // still found.
    if (std::ranges::equal(data.subspan(4, 4), type))
      return data.subspan(std::min(header, data.size()));
    const std::uint64_t size = length == 1 ? Number(data, 8, 8) : length;
    // A size below the header would keep the loop from moving on or let it land inside the header.
    if (size < header || size > data.size()) break;
    data = data.subspan(size);
  }
  return {};
}

// A file holds the code stream in one of its boxes.
std::span<const std::uint8_t> FindCodeStream(std::span<const std::uint8_t> data) {
  return FormatOf(data) == OPJ_CODEC_J2K ? data : FindBox(data, "jp2c");
}

// The main header may list how long the parts of the tiles are. Nobody needs that, and the library
// writes beyond its own table where a tile has more parts than the list says (2.5.3).
std::vector<const std::uint8_t*> FindLengthLists(std::span<const std::uint8_t> stream) {
  constexpr std::uint16_t start_of_tile = 0xFF90, length_list = 0xFF55;
  constexpr std::string_view other_segments =
      "\x50\x51\x52\x53\x57\x58\x59\x5C\x5D\x5E\x5F\x60\x61\x63\x64\x74\x75\x77\x78";
  std::vector<const std::uint8_t*> lists;
  NumberReader reader(stream, NumberReader::First::HighByte);
  reader.Skip(2);
  while (reader.IsGood()) {
    const std::uint16_t marker = reader.Word();
    if (marker == start_of_tile) break;
    // The reader is behind the marker now, so one back is its second byte, the one that
    // Source::Read replaces. As the walk goes forward, the list comes out sorted.
    if (marker == length_list) lists.push_back(stream.data() + reader.Position() - 1);
    // Of what it doesn't know, the library reads on word by word, whatever length that has.
    const bool has_length =
        marker == length_list ||
        (marker >> 8 == 0xFF &&
         other_segments.find(static_cast<char>(marker & 0xFF)) != other_segments.npos);
    // The length counts its own two bytes: 10 means 8 more to skip. Raising 0 and 1 to 2 keeps the
    // subtraction from wrapping.
    if (has_length) reader.Skip(std::max<std::uint16_t>(reader.Word(), 2) - 2u);
  }
  return lists;
}

// Nothing for a file of other colours.
std::optional<qvLabRanges> FindLabRanges(std::span<const std::uint8_t> file, int bits) {
  constexpr std::uint64_t by_number = 1, lab = 14, size_with_ranges = 43;
  const auto box = FindBox(FindBox(file, "jp2h"), "colr");
  // Without such a box the view is empty, Number gives 0, and the file counts as not Lab.
  if (Number(box, 0, 1) != by_number || Number(box, 3, 4) != lab) return std::nullopt;
  // Steps back from the content to the header of the box, whose first four bytes are its length.
  // The view itself no longer has them, hence the way through `file`.
  const bool has_ranges = Number(file, box.data() - file.data() - 8, 4) >= size_with_ranges;
  const double steps = std::ldexp(1, bits);
  // Width and offset of lightness, a and b in turn, for files that don't state them.
  const double usual[] = {100, 0, 170, steps / 2, 200, steps * 3 / 8};
  const auto field = [&](std::size_t index) {
    return has_ranges ? static_cast<double>(Number(box, 7 + 4 * index, 4)) : usual[index];
  };
  qvLabRanges ranges;
  for (std::size_t channel = 0; channel < ranges.size(); ++channel) {
    // The offset is the sample that stands for zero. With 8 bits and the usual values, a has width
    // 170 and offset 128, so it runs from about -85.3 to 84.7, and b from about -75.3 to 124.7.
    const double width = field(2 * channel), low = -width * field(2 * channel + 1) / (steps - 1);
    ranges[channel] = {low, low + width};
  }
  return ranges;
}

// The library makes a record of some kilobytes for each tile and component before it looks for
// their data: a few bytes could ask for gigabytes.
img_status CheckTiles(std::span<const std::uint8_t> data, const Limits& limits) {
  const auto field = [stream = FindCodeStream(data)](int index) {
    return Number(stream, 8 + 4 * static_cast<std::size_t>(index), 4);
  };
  // The number of components has 16 bits, so the lower half of the four bytes read belongs to what
  // follows.
  const std::uint64_t components = field(8) >> 16;
  const auto count = [](std::uint64_t end, std::uint64_t origin, std::uint64_t size) {
    // Rounds up, as a tile that is partly filled counts too: 1000 columns in tiles of 256 make 4.
    // A size of 0 gives no tiles instead of a division by zero.
    return size == 0 || end <= origin ? 0 : (end - origin + size - 1) / size;
  };
  const std::uint64_t tiles =
      count(field(0), field(6), field(4)) * count(field(1), field(7), field(5));
  constexpr std::uint64_t bytes_of_a_tile = 14;  // its headers alone
  constexpr std::uint64_t always_allowed = 1000;
  // A file of 28,000 bytes has room for the headers of 2000 tiles and may thus claim up to 3000.
  if (tiles > always_allowed + data.size() / bytes_of_a_tile) return IMG_CODING_FAILED;
  const double pieces = img_jp2_stream_memory(FindCodeStream(data));
  const auto allowed = static_cast<double>(limits.Get().single);
  // With three components a tile counts as 9600 bytes, so 3000 tiles need 28.8 million.
  return pieces < allowed && limits.Allows(tiles * (6000 + components * 1200)) ? IMG_OK
                                                                               : IMG_OUT_OF_MEMORY;
}

// Decode must succeed before the other public methods are called, since they read the image and
// the chosen components without checking. The stream keeps a pointer to source_, so a reader must
// not be moved while it decodes.
class Jpeg2000Reader {
 public:
  // Indices are left to a palette that the caller has; else the file's own is applied.
  explicit Jpeg2000Reader(std::span<const std::uint8_t> data, bool keeps_indices = false)
      : source_{data, FindLengthLists(FindCodeStream(data))}, keeps_indices_(keeps_indices) {}

  // So many channels are taken whatever they are called; 0: those that the file calls colours.
  img_status Decode(const Limits& limits, int channels = 0);

  int Width() const { return static_cast<int>(image_->x1 - image_->x0); }
  int Height() const { return static_cast<int>(image_->y1 - image_->y0); }
  Jp2Colours Colours() const { return colours_; }
  int Channels() const { return static_cast<int>(components_.size()); }
  // Speaks for the first chosen component; the others may have another precision.
  int Bits() const { return static_cast<int>(components_[0]->prec); }
  // One byte a colour, row y from the top.
  void ReadRow(int y, std::uint8_t* row) const;
  // From now on rows hold the opacity, as gray; false when the picture has none.
  bool ChooseOpacity();

 private:
  img_status ReadHeader();
  std::uint64_t CountSamples() const;
  bool ChooseColours();
  bool ChooseChannels(std::size_t count);
  bool HasLumaAndChroma() const;
  void ReadComponent(const opj_image_comp_t& component, int y, std::uint8_t* first) const;

  Source source_;
  OpjStream stream_;
  OpjCodec codec_;
  OpjImage image_;
  // Pointers into image_, chosen after decoding because applying a palette can replace the
  // components.
  std::vector<const opj_image_comp_t*> components_;  // of a pixel, in their order
  Jp2Colours colours_ = Jp2Colours::Gray;
  bool luma_and_chroma_ = false;
  bool keeps_indices_;
};

img_status Jpeg2000Reader::ReadHeader() {
  codec_.reset(opj_create_decompress(FormatOf(source_.data)));
  opj_dparameters_t parameters;
  opj_set_default_decoder_parameters(&parameters);
  // Also leaves aside the file's word on which component is opacity, as that stands among the
  // ignored boxes.
  if (keeps_indices_) parameters.flags |= OPJ_DPARAMETERS_IGNORE_PCLR_CMAP_CDEF_FLAG;
  if (!codec_ || !opj_setup_decoder(codec_.get(), &parameters)) return IMG_CODEC_INIT;
  constexpr std::size_t worth_threads = 200'000;
  if (source_.data.size() > worth_threads) UseThreads(codec_.get());
  // The library's lenient mode would show the beginning of a picture that ends early, but reads
  // wild memory when the lengths in it lie (2.5.0).

  stream_.reset(opj_stream_default_create(OPJ_STREAM_READ));
  if (!stream_) return IMG_CODEC_STREAM;
  // No function to free the source is given, because it is a member of this reader.
  opj_stream_set_user_data(stream_.get(), &source_, nullptr);
  opj_stream_set_user_data_length(stream_.get(), source_.data.size());
  opj_stream_set_read_function(stream_.get(), Source::Read);
  opj_stream_set_skip_function(stream_.get(), Source::Skip);
  opj_stream_set_seek_function(stream_.get(), Source::Seek);

  opj_image_t* image = nullptr;
  const bool good = opj_read_header(stream_.get(), codec_.get(), &image);
  // Taken over before the result is checked, so an image from a failed header is freed as well.
  // The test below looks at `good` first, as there may be no image.
  image_.reset(image);
  constexpr OPJ_UINT32 most_components = 64;
  if (!good || image->numcomps > most_components) return IMG_CODING_FAILED;
  // Both far edges fit in an int, and so do Width and Height, which are differences of them.
  const bool has_size = image->x1 > image->x0 && image->y1 > image->y0 && image->x1 <= 0x7FFFFFFF &&
                        image->y1 <= 0x7FFFFFFF;
  return has_size ? IMG_OK : IMG_CODING_FAILED;
}

std::uint64_t Jpeg2000Reader::CountSamples() const {
  std::uint64_t samples = 0;
  for (OPJ_UINT32 i = 0; i < image_->numcomps; ++i) {
    samples += std::uint64_t{image_->comps[i].w} * image_->comps[i].h;
  }
  return samples;
}

img_status Jpeg2000Reader::Decode(const Limits& limits, int channels) {
  // Comes first, so that other formats are told apart from damaged files and ReadHeader has a
  // known format to work with.
  if (FormatOf(source_.data) == OPJ_CODEC_UNKNOWN) return IMG_UNSUPPORTED;
  if (const img_status status = CheckTiles(source_.data, limits); status != IMG_OK) return status;
  if (const img_status status = ReadHeader(); status != IMG_OK) return status;
  // A picture of 1000 by 1000 with three full components needs 24 million bytes for samples and 4
  // million for pixels. Coarse components count with their own, smaller size.
  const std::uint64_t pixels = std::uint64_t(Width()) * std::uint64_t(Height());
  const std::uint64_t samples = CountSamples();
  // The library holds 32 bits a sample, twice while it puts tiles together.
  if (!limits.Allows(samples * 8 + pixels * 4)) return IMG_OUT_OF_MEMORY;
  if (!opj_decode(codec_.get(), stream_.get(), image_.get())) return IMG_CODING_FAILED;
  // If the wanted number of channels can't be had, the file's own word about colours decides, and
  // the caller sees from the result what he got.
  const bool is_told = channels > 0 && ChooseChannels(static_cast<std::size_t>(channels));
  return is_told || ChooseColours() ? IMG_OK : IMG_CODING_FAILED;
}

// Later arithmetic depends on this: SampleAt subtracts 1 from the size, and ReadComponent divides
// by the largest sample, which is 0 for a precision of 0.
bool HasSamples(const opj_image_comp_t& component) {
  return component.data && component.w != 0 && component.h != 0 && component.prec != 0 &&
         component.prec <= 31;
}

// Which components are colours, and of which kind. Files without a word about it are taken by
// the number and size of their components.
bool Jpeg2000Reader::ChooseColours() {
  components_.clear();
  for (const opj_image_comp_t& component : std::span(image_->comps, image_->numcomps)) {
    if (component.alpha != 0) continue;
    // Here one colour without samples fails the whole picture, while ChooseChannels passes over
    // it.
    if (!HasSamples(component)) return false;
    components_.push_back(&component);
  }
  const std::size_t count = components_.size();
  const OPJ_COLOR_SPACE space = image_->color_space;
  // Two components without a mark are gray and something else, probably opacity; the second is
  // dropped here and can be found by ChooseOpacity.
  if (space == OPJ_CLRSPC_GRAY || (count < 3 && count > 0)) {
    colours_ = Jp2Colours::Gray;
  } else if (space == OPJ_CLRSPC_CMYK || (count == 4 && space != OPJ_CLRSPC_SRGB)) {
    colours_ = Jp2Colours::CMYK;
  } else {
    colours_ = Jp2Colours::RGB;
  }
  // The values of the enumeration are the numbers of components.
  const auto needed = static_cast<std::size_t>(colours_);
  // Four components in a file that says sRGB are colours and one more. Five without a word about
  // colours would be taken as RGB and are refused, as nothing tells which of them count.
  const bool may_have_more =
      colours_ == Jp2Colours::Gray || (colours_ == Jp2Colours::RGB && space == OPJ_CLRSPC_SRGB);
  if (count < needed || (count > needed && !may_have_more)) return false;
  components_.resize(needed);
  luma_and_chroma_ = HasLumaAndChroma();
  return true;
}

// False where the file has too few, and where its own word about colours is the better one: it has
// them, and gray was expected, or says that they are inks.
bool Jpeg2000Reader::ChooseChannels(std::size_t count) {
  components_.clear();
  for (const opj_image_comp_t& component : std::span(image_->comps, image_->numcomps)) {
    if (component.alpha == 0 && HasSamples(component)) components_.push_back(&component);
  }
  const bool knows_better =
      (count == 1 && components_.size() >= 3) ||
      (count == 3 && components_.size() >= 4 && image_->color_space == OPJ_CLRSPC_CMYK);
  if (knows_better || components_.size() < count) return false;
  // What lies beyond the wanted number is ignored.
  components_.resize(count);
  colours_ = count == 4 ? Jp2Colours::CMYK : count == 3 ? Jp2Colours::RGB : Jp2Colours::Gray;
  luma_and_chroma_ = HasLumaAndChroma();
  return true;
}

bool Jpeg2000Reader::HasLumaAndChroma() const {
  const OPJ_COLOR_SPACE space = image_->color_space;
  if (components_.size() != 3) return false;
  // Red, green and blue have no reason to differ in size, so a second component that is coarser
  // across than the first suggests hues, unless the file says sRGB.
  const bool coarse_colours = components_[0]->dx == 1 && components_[1]->dx > 1;
  return space == OPJ_CLRSPC_SYCC || space == OPJ_CLRSPC_EYCC ||
         (space != OPJ_CLRSPC_SRGB && coarse_colours);
}

// Files without a word about it have it behind their colours.
bool Jpeg2000Reader::ChooseOpacity() {
  const std::span<const opj_image_comp_t> all(image_->comps, image_->numcomps);
  auto found =
      std::ranges::find_if(all, [](const opj_image_comp_t& one) { return one.alpha != 0; });
  const std::ptrdiff_t colours = std::ssize(components_);
  // For a gray picture with a second, unmarked component, this is the one at index 1.
  if (found == all.end() && std::ssize(all) > colours) found = all.begin() + colours;
  if (found == all.end() || !HasSamples(*found)) return false;
  // Replaces the colours for good: Channels gives 1 from here on, so sizes of rows must be worked
  // out afterwards.
  components_ = {&*found};
  colours_ = Jp2Colours::Gray;
  luma_and_chroma_ = false;
  return true;
}

// A coarse component has a sample where its steps fall on the picture's grid; each pixel takes
// the one at or before it.
std::size_t SampleAt(OPJ_UINT32 origin, int offset, OPJ_UINT32 distance, OPJ_UINT32 count) {
  const OPJ_UINT32 first = (origin + distance - 1) / distance;
  const OPJ_UINT32 at = (origin + static_cast<OPJ_UINT32>(offset)) / distance;
  // Pixels before the first sample take that one; without the comparison the unsigned difference
  // would wrap. With origin 1 and distance 2, the first sample belongs to grid column 2: offsets 0
  // to 2 give index 0, and offset 3 gives index 1. The upper bound covers components that end
  // early.
  return std::min(at > first ? at - first : 0, count - 1);
}

void Jpeg2000Reader::ReadComponent(const opj_image_comp_t& component, int y,
                                   std::uint8_t* first) const {
  const OPJ_INT32* row =
      component.data + SampleAt(image_->y0, y, component.dy, component.h) * component.w;
  const int width = Width();
  const int bits = static_cast<int>(component.prec);
  const std::int64_t most = (std::int64_t{1} << bits) - 1;
  // Signed samples are moved up to start at 0: with 8 bits, -128 becomes 0 and 127 becomes 255.
  const std::int64_t bias = component.sgnd ? std::int64_t{1} << (bits - 1) : 0;
  const auto convert = [&](auto column, auto scale) {
    const std::size_t step = components_.size();
    for (int x = 0; x < width; ++x) {
      // Lossy coding can overshoot the range, and the cast to a byte would turn a value slightly
      // too bright into a dark one.
      const std::int64_t sample = std::clamp<std::int64_t>(row[column(x)] + bias, 0, most);
      // `first` points to this component's byte in the first pixel, so a step of one pixel leaves
      // the bytes of the others alone.
      first[static_cast<std::size_t>(x) * step] = static_cast<std::uint8_t>(scale(sample));
    }
  };
  const auto every = [](int x) { return x; };
  const auto coarse = [&](int x) { return SampleAt(image_->x0, x, component.dx, component.w); };
  // 12 bits lose their lowest four: 4095 becomes 255.
  const auto shrink = [bits](std::int64_t sample) { return sample >> (bits - 8); };
  const auto stretch = [&](std::int64_t sample) {
    // With 4 bits, 15 becomes 255, so white stays white. An index stays 15, as it has to match an
    // entry of the palette.
    return keeps_indices_ ? sample : sample * 255 / most;
  };
  // Looks at the width alone, because coarse rows have already been dealt with in choosing `row`.
  const bool full_size = component.dx == 1 && component.w == static_cast<OPJ_UINT32>(width);
  if (full_size) {
    bits >= 8 ? convert(every, shrink) : convert(every, stretch);
  } else {
    bits >= 8 ? convert(coarse, shrink) : convert(coarse, stretch);
  }
}

void FromLumaAndChroma(std::uint8_t* row, int width) {
  const auto byte = [](int value) { return static_cast<std::uint8_t>(std::clamp(value, 0, 255)); };
  for (std::uint8_t* pixel = row; pixel < row + std::ptrdiff_t{3} * width; pixel += 3) {
    // Hues are stored around 128, so 128 in both leaves a gray of the given brightness. With 100,
    // 128 and 228, red becomes 240, green 29 and blue 100.
    const int luma = pixel[0], blue = pixel[1] - 128, red = pixel[2] - 128;
    pixel[0] = byte(luma + static_cast<int>(1.402 * red));
    pixel[1] = byte(luma - static_cast<int>(0.344 * blue + 0.714 * red));
    pixel[2] = byte(luma + static_cast<int>(1.772 * blue));
  }
}

// The row must have room for Width() * Channels() bytes. Hues are converted last because that
// needs all three components of a pixel, already scaled to 8 bits.
void Jpeg2000Reader::ReadRow(int y, std::uint8_t* row) const {
  for (std::size_t i = 0; i < components_.size(); ++i)
    ReadComponent(*components_[i], y, row + i);
  if (luma_and_chroma_) FromLumaAndChroma(row, Width());
}

}  // namespace

img_status img_jp2_decode(std::span<const std::uint8_t> data, Jp2Image& image, const Limits& limits,
                          Jp2Part part, int channels) {
  // Clears what the caller had, so a failure before the sizes are set leaves an empty picture.
  image = Jp2Image();
  Jpeg2000Reader decoder(data, part == Jp2Part::Indices);
  if (const img_status status = decoder.Decode(limits, channels); status != IMG_OK) return status;
  // Stands before the sizes are read, since it changes the number of channels and the kind of
  // colours.
  if (part == Jp2Part::Opacity && !decoder.ChooseOpacity()) return IMG_CODING_FAILED;
  image.width = decoder.Width();
  image.height = decoder.Height();
  image.colours = decoder.Colours();
  image.channels = decoder.Channels();
  const std::size_t stride =
      static_cast<std::size_t>(image.width) * static_cast<std::size_t>(image.channels);
  image.samples.resize(stride * static_cast<std::size_t>(image.height));
  for (int y = 0; y < image.height; ++y) {
    decoder.ReadRow(y, image.samples.data() + stride * static_cast<std::size_t>(y));
  }
  // The reader reports Lab as RGB, since both have three components; only the colour box tells
  // them apart. Samples of other files stay as they are.
  if (part == Jp2Part::ShownColours && image.colours == Jp2Colours::RGB) {
    if (const auto ranges = FindLabRanges(data, decoder.Bits()))
      qvLabSamplesToRGB(image.samples, *ranges);
  }
  return IMG_OK;
}

img_status img_jp2_decode_grey(std::span<const std::uint8_t> data, GrayImage& image,
                               const Limits& limits) {
  Jp2Image decoded;
  if (const img_status status = img_jp2_decode(data, decoded, limits); status != IMG_OK) {
    return status;
  }
  // Colours are refused, not turned into gray.
  if (decoded.colours != Jp2Colours::Gray) return IMG_CODING_FAILED;
  image = {decoded.width, decoded.height, std::move(decoded.samples)};
  return IMG_OK;
}

img_status img_jp2_decode_image(std::span<const std::uint8_t> data, vgl_image& image,
                                const Limits& limits) {
  // Won't replace a picture that is already there; the caller has to pass an empty one.
  if (image.HasPixels()) return IMG_INVALID_IMAGE;
  Jpeg2000Reader decoder(data);
  if (const img_status status = decoder.Decode(limits); status != IMG_OK) return status;
  if (decoder.Colours() != Jp2Colours::RGB) return IMG_CODING_FAILED;
  image.width = decoder.Width();
  image.height = decoder.Height();
  const std::size_t width = static_cast<std::size_t>(image.width);
  image.pixels.resize(width * static_cast<std::size_t>(image.height));
  std::vector<std::uint8_t> row(width * 3);
  for (int y = 0; y < image.height; ++y) {
    decoder.ReadRow(y, row.data());
    std::uint32_t* pixel = image.Row(y);
    // The bytes 1, 2, 3 become 0xFF010203.
    for (std::size_t i = 0; i < row.size(); i += 3) {
      *pixel++ =
          0xFF000000u | std::uint32_t{row[i]} << 16 | std::uint32_t{row[i + 1]} << 8 | row[i + 2];
    }
  }
  return IMG_OK;
}
