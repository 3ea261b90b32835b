/*
 * Runs a request for an image or an image mask and hands the result to the output as a record. The
 * request is checked first and its Decode filled in, since the padding and the transfer step index
 * it. Then the data is read from strings, files or procedures, padded where some is missing, and
 * brought into one interleaved block, with any mask kept apart. Transfer procedures come last, for
 * device spaces alone.
 */
#include "psinterpreter/graphics/images.h"

#include <algorithm>
#include <functional>

#include "imaging/coding/bits.h"
#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/graphics/colors.h"
#include "psinterpreter/graphics/functions.h"
#include "psinterpreter/graphics/picture_masks.h"
#include "psinterpreter/objects/conversions.h"

namespace {

std::uint64_t RowBytes(int width, int components, int bits) {
  // Rows start on a whole byte: 10 pixels of one bit take (10 + 7) / 8 = 2 bytes.
  return (static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(components * bits) + 7) /
         8;
}

// Counts the bytes of such rows, which may be more than 64 bits can say.
std::size_t ChargeRows(psCharge& charge, std::uint64_t row_bytes, int height) {
  // Tested as a double, because the product of integers could wrap round; up to 1e18 it fits in 64
  // bits.
  if (static_cast<double>(row_bytes) * height > 1e18) psThrow(psErrorCode::VMError);
  charge.Add(row_bytes * static_cast<std::uint64_t>(height));
  return row_bytes * static_cast<std::size_t>(height);
}

// The data of one source.
struct Plane {
  // Takes what the source gives at one time; false when it has run dry.
  bool ReadPiece(psInterpreter& ps, std::size_t most_of_file) {
    const std::size_t missing = size - bytes.size();
    if (source.Is(psType::File)) return ReadFile(std::min(missing, most_of_file));
    if (!source.Is(psType::String)) ps.Call(source.Executable());
    // A string serves again and again until the plane is full: 4 bytes fill a plane of 10 as 4, 4
    // and 2. What a piece has beyond that is dropped, and an empty one means the end.
    const ByteView piece = (source.Is(psType::String) ? source : ps.Pop()).AsBytes();
    bytes.insert(bytes.end(), piece.data(), piece.data() + std::min(piece.size(), missing));
    return !piece.empty();
  }

  // What comes before damage is painted.
  bool ReadFile(std::size_t missing) {
    while (missing > 0) {
      ByteView data;
      try {
        data = source.AsFile().Available(missing);
      } catch (const psError& error) {
        // Without a single byte there is nothing to paint, so the error goes on to the caller.
        // Otherwise data stays empty and ends the reading below.
        if (error.code != psErrorCode::IOError || bytes.empty()) throw;
        is_damaged = true;
      }
      if (data.empty()) return false;
      data = data.first(std::min(data.size(), missing));
      bytes.insert(bytes.end(), data.begin(), data.end());
      // Takes away just what was kept, so whatever follows the picture in the file is left for its
      // next reader.
      source.AsFile().Consume(data.size());
      missing -= data.size();
    }
    return true;
  }

  double Share() const { return static_cast<double>(bytes.size()) / static_cast<double>(size); }

  psObject source;
  std::size_t size;
  std::size_t row_bytes;
  Bytes bytes = {};
  bool is_damaged = false;
};

// Several sources may all read the job, so each is asked in its turn, when its data is used up.
void ReadPlanes(psInterpreter& ps, std::vector<Plane>& planes) {
  for (unsigned pieces = 1;; ++pieces) {
    // The plane furthest behind is next, the first of equals: three planes start at 0, and once
    // the first has reached 0.5 the second is asked. Going by share and not by bytes keeps a mask
    // of another size in step.
    Plane& plane = *std::ranges::min_element(planes, {}, &Plane::Share);
    const std::size_t most_of_file = planes.size() > 1 ? plane.row_bytes : 1 << 20;
    // If the one furthest behind is full, all are. One that runs dry ends the reading for all.
    if (plane.bytes.size() == plane.size || !plane.ReadPiece(ps, most_of_file)) break;
    if (pieces % 1024 == 0) ps.CheckTime();
  }
  for (const Plane& plane : planes) {
    if (plane.source.Is(psType::File)) plane.source.AsFile().Settle();
  }
  if (std::ranges::any_of(planes, &Plane::is_damaged)) ps.Output().Client().OnPictureDamaged();
}

// Writes the samples anew with that many bits; `next(component)` gives each in turn, and
// `end_row()` is called behind each row.
template <class Next, class EndRow>
void RewriteSamples(psInterpreter& ps, psSamples& samples, int bits, Next next, EndRow end_row) {
  psCharge charge(ps.Memory());
  BitWriter out;
  out.Bytes().reserve(
      ChargeRows(charge, RowBytes(samples.width, samples.components, bits), samples.height));
  for (int y = 0; y < samples.height; ++y) {
    for (int x = 0; x < samples.width; ++x) {
      for (std::size_t component = 0; std::cmp_less(component, samples.components); ++component)
        out.Put(next(component), bits);
    }
    out.PadToByte();
    end_row();
    ps.CheckTime();
  }
  samples.bits = bits;
  // Not before the loop is done, since next may still read from the old bytes.
  samples.bytes = std::move(out.Bytes());
  // The JPEG data no longer matches the samples.
  samples.jpeg.clear();
  samples.charge = std::move(charge);
}

void JoinPlanes(psInterpreter& ps, const std::vector<Plane>& planes, psSamples& samples) {
  std::vector<BitReader> readers;
  for (const Plane& plane : planes)
    readers.emplace_back(plane.bytes);
  const int bits = samples.bits;
  RewriteSamples(
      ps, samples, bits, [&](std::size_t component) { return readers[component].Read(bits); },
      [&] { std::ranges::for_each(readers, &BitReader::SkipToByte); });
}

void ApplyTransfer(psInterpreter& ps, psSamples& samples, std::vector<double>& decode) {
  constexpr std::size_t gray_slot = 3;
  // A copy, so that a procedure run below can't exchange them halfway.
  const std::array<psObject, 4> slots = ps.GState().rendering->transfer;
  const auto components = static_cast<std::size_t>(samples.components);
  const auto procedure_of = [&](std::size_t component) {
    return slots[components == 1 ? gray_slot : component];
  };
  bool any = false;
  for (std::size_t component = 0; component < components; ++component)
    any |= !procedure_of(component).IsNull() && procedure_of(component).Length() > 0;
  if (!any) return;

  // Procedures work on light, so inks are turned round for them.
  const auto light = [&](double value) { return components == 4 ? 1 - value : value; };
  // share is the sample's place between 0 and its highest value. With a Decode of 1 to 0, a share
  // of 0.25 gives 0.75 before the procedure sees it.
  const auto transferred = [&](std::size_t component, double share) {
    const double value =
        std::clamp(std::lerp(decode[2 * component], decode[2 * component + 1], share), 0.0, 1.0);
    if (procedure_of(component).IsNull()) return value;
    return light(psRunOnValues(ps, procedure_of(component),
                               std::array{static_cast<float>(light(value))},
                               *ps.Graphics().DeviceSpace(1))[0]);
  };
  // At least 8 bits, so that a curve over few levels isn't flattened: 2-bit samples get 4 table
  // entries, and one that comes out as 1/3 is stored as 85.
  const int old_bits = samples.bits, new_bits = std::max(old_bits, 8);
  std::vector<std::vector<std::uint16_t>> tables(components);
  for (std::size_t component = 0; component < components; ++component) {
    std::array<double, 2> range = {0, 1};
    if (old_bits == 1) {
      // Two values are all there is, so they become the Decode and the samples stay: for gray, {1
      // exch sub} turns 0 to 1 into 1 to 0.
      range = {transferred(component, 0), transferred(component, 1)};
    } else {
      const int highest = (1 << old_bits) - 1;
      for (int sample = 0; sample <= highest; ++sample) {
        const double value = transferred(component, static_cast<double>(sample) / highest);
        tables[component].push_back(
            static_cast<std::uint16_t>(std::lround(value * ((1 << new_bits) - 1))));
      }
    }
    // With more bits the tables have Decode worked in already, so it goes back to 0 to 1.
    std::ranges::copy(range, &decode[2 * component]);
  }
  if (old_bits == 1) return;
  BitReader in(samples.bytes);
  RewriteSamples(
      ps, samples, new_bits,
      [&](std::size_t component) { return tables[component][in.Read(old_bits)]; },
      [&] { in.SkipToByte(); });
}

// What stands for data that never came: nothing painted, or white where that is known.
std::uint8_t PaddingOf(const psImageRequest& request) {
  // With a rising Decode, gray and RGB get ones, which is white, and CMYK gets zeros, which is no
  // ink; a falling one turns both round. A mask gets the samples that don't paint.
  const bool is_rising = request.decode[0] <= request.decode[1];
  const bool is_light = !request.space || request.space->family <= psColorFamily::DeviceRGB;
  return is_rising == is_light ? 0xFF : 0;
}

void CheckImageRequest(psImageRequest& request, int components) {
  constexpr int depths[] = {1, 2, 4, 8, 12, 16};
  const bool has_sources = request.sources.size() == 1 || std::ssize(request.sources) == components;
  if (request.width < 0 || request.height < 0 || std::ranges::count(depths, request.bits) == 0 ||
      !has_sources) {
    psThrow(psErrorCode::RangeCheck);
  }
  std::vector<psObject> sources = request.sources;
  if (request.mask_place == psMaskPlace::InSourceOfItsOwn) sources.push_back(request.mask_source);
  for (const psObject& source : sources) {
    if (!source.Is(psType::String) && !source.Is(psType::File) && !source.Is(psType::Array)) {
      psThrow(psErrorCode::TypeCheck);
    }
  }
  const auto numbers = static_cast<std::size_t>(2 * components);
  if (request.decode.empty()) {
    const bool is_indexed = request.space && request.space->family == psColorFamily::Indexed;
    // Two numbers go in each time. An index isn't scaled, so with 8 bits it runs from 0 to 255 in
    // place of 0 to 1.
    while (request.decode.size() < numbers)
      request.decode.insert(request.decode.end(),
                            {0, is_indexed ? (1 << request.bits) - 1.0 : 1.0});
  }
  if (request.decode.size() < numbers) psThrow(psErrorCode::RangeCheck);
  request.decode.resize(numbers);
}

struct Picture {
  std::shared_ptr<psSamples> samples;
  std::shared_ptr<psSamples> mask;  // null when all of it is painted
};

Picture NewPicture(psInterpreter& ps, const psImageRequest& request, int components) {
  auto samples = std::make_shared<psSamples>();
  samples->width = request.width;
  samples->height = request.height;
  samples->bits = request.bits;
  samples->components = components;
  samples->charge = psCharge(ps.Memory(), sizeof(psSamples));
  if (request.mask_place == psMaskPlace::None) return {std::move(samples), nullptr};
  const bool has_its_size = request.mask_place == psMaskPlace::BeforeEachSample;
  return {std::move(samples), psNewMask(ps, has_its_size ? request.width : request.mask_width,
                                        has_its_size ? request.height : request.mask_height)};
}

// The source gives both, one after the other.
void ReadWithMask(psInterpreter& ps, const psImageRequest& request, const Picture& picture) {
  psSamples& samples = *picture.samples;
  if (request.sources.size() != 1) psThrow(psErrorCode::RangeCheck);
  ChargeRows(samples.charge, samples.RowBytes(), samples.height);
  psCharge charge(ps.Memory());
  const std::size_t size = ChargeRows(charge, psSizeWithMask(request, samples), 1);
  std::vector<Plane> planes = {{request.sources[0], size, size}};
  ReadPlanes(ps, planes);
  planes[0].bytes.resize(size, PaddingOf(request));
  psSeparateMask(ps, request, planes[0].bytes, samples, *picture.mask);
}

void ReadSamples(psInterpreter& ps, const psImageRequest& request, const Picture& picture) {
  psSamples& samples = *picture.samples;
  const bool is_joined = request.sources.size() == 1;
  const std::uint64_t row_bytes =
      RowBytes(request.width, is_joined ? samples.components : 1, request.bits);
  std::vector<Plane> planes;
  for (const psObject& source : request.sources)
    planes.push_back({source, ChargeRows(samples.charge, row_bytes, request.height), row_bytes});
  if (picture.mask) {
    const std::size_t row = picture.mask->RowBytes();
    // In front, so that the mask is asked first where the shares are equal. It has to go again
    // before the planes are matched with components.
    planes.insert(planes.begin(),
                  {request.mask_source, row * static_cast<std::size_t>(picture.mask->height), row});
  }
  for (Plane& plane : planes)
    plane.bytes.reserve(plane.size);
  ReadPlanes(ps, planes);
  if (picture.mask) {
    // Missing mask data means not painted. Where ones paint, ReadPicture inverts the mask later,
    // so the 0 here ends as 0xFF too.
    planes[0].bytes.resize(planes[0].size, request.mask_paints_ones ? 0 : 0xFF);
    picture.mask->bytes = std::move(planes[0].bytes);
    planes.erase(planes.begin());
  }

  const psObject& first = request.sources[0];
  // JPEG data is taken just when all the samples came, which has to be asked before the padding
  // makes each plane full.
  if (is_joined && first.Is(psType::File) && request.bits == 8 &&
      planes[0].bytes.size() == planes[0].size) {
    const ByteView jpeg = first.AsFile().JpegOf(request.width, request.height, samples.components);
    psAppendCharged(samples.jpeg, jpeg, samples.charge);
  }
  for (Plane& plane : planes)
    plane.bytes.resize(plane.size, PaddingOf(request));
  if (is_joined) {
    samples.bytes = std::move(planes[0].bytes);
  } else {
    JoinPlanes(ps, planes, samples);
  }
}

Picture ReadPicture(psInterpreter& ps, const psImageRequest& request, int components) {
  Picture picture = NewPicture(ps, request, components);
  if (!picture.mask || request.mask_place == psMaskPlace::InSourceOfItsOwn) {
    ReadSamples(ps, request, picture);
  } else {
    ReadWithMask(ps, request, picture);
  }
  // From here on a 0 paints, whichever way the source had it.
  if (picture.mask && request.mask_paints_ones)
    std::ranges::transform(picture.mask->bytes, picture.mask->bytes.begin(), std::bit_not());
  // Compares the samples as they came, since the transfer step may rewrite them later.
  if (!request.mask_color.empty())
    picture.mask = psMaskOfColors(ps, *picture.samples, request.mask_color);
  return picture;
}

}  // namespace

void psRunImage(psInterpreter& ps, psImageRequest request) {
  const int components = request.space ? request.space->components : 1;
  CheckImageRequest(request, components);
  if (request.width == 0 || request.height == 0) return;
  const double width = request.width, height = request.height;
  const psGState& state = ps.GState();
  psImageRecord record;
  // Takes the unit square to the samples, whose first row is at the top, so (0, 0) goes to (0,
  // height) and (1, 1) to (width, 0); then back through the image matrix to user space, and on by
  // the CTM.
  record.matrix =
      qvMatrix{width, 0, 0, -height, 0, height}.Then(psInverse(request.matrix)).Then(state.ctm);
  record.Interpolate = request.interpolate;
  record.is_mask = !request.space;
  record.space = request.space;
  if (record.is_mask) record.color = state.color;
  // Matrix, colour and clip are all taken before the data is read, because a source may be a
  // procedure that changes the graphics state.
  record.clip = state.clip;

  const Picture picture = ReadPicture(ps, request, components);
  if (request.space && psIsDeviceSpace(*request.space))
    ApplyTransfer(ps, *picture.samples, request.decode);
  record.samples = picture.samples;
  record.mask = picture.mask;
  record.Decode = std::move(request.decode);
  // A mask without a colour paints nothing, but its data has been read, so a file source has moved
  // on past it.
  if (!record.space && !record.color) return;
  request.is_tile ? ps.Output().EmitTile(record) : ps.Output().Emit(std::move(record));
}
