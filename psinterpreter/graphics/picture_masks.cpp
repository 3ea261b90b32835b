/*
 * Parts image data that has a mask mixed in, and makes masks from ranges of colours.
 * psSizeWithMask gives the number of bytes to expect and checks that the two heights divide;
 * psSeparateMask relies on that when it parts the bytes by sample or by row. psNewMask sets the
 * size and the memory charge but no bytes, which psMaskOfColors then fills in for its own mask.
 */
#include "psinterpreter/graphics/picture_masks.h"

#include <algorithm>

#include "imaging/coding/bits.h"
#include "psinterpreter/execution/interpreter.h"

namespace {

// The least and the greatest sample of each component that isn't painted.
std::vector<std::pair<std::uint32_t, std::uint32_t>> RangesOf(std::span<const double> colors,
                                                              std::size_t components) {
  // Two numbers for a component are a range, one is a range of a single value: with 3 components,
  // 6 numbers make three pairs, and 3 numbers give least = greatest. Other counts are a range
  // error.
  const bool has_ranges = colors.size() == 2 * components;
  if (!has_ranges && colors.size() != components) psThrow(psErrorCode::RangeCheck);
  const auto sample = [](double value) {
    // The clamp comes before the cast, since a negative double can't be turned into an unsigned
    // number. 3.7 becomes 3.
    return static_cast<std::uint32_t>(std::clamp(value, 0.0, 65535.0));
  };
  std::vector<std::pair<std::uint32_t, std::uint32_t>> ranges;
  for (std::size_t i = 0; i < components; ++i) {
    ranges.emplace_back(sample(colors[has_ranges ? 2 * i : i]),
                        sample(colors[has_ranges ? 2 * i + 1 : i]));
  }
  return ranges;
}

void SeparateSamples(psInterpreter& ps, ByteView mixed, psSamples& picture, psSamples& mask) {
  BitReader in(mixed);
  BitWriter colors, covered;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      // The mask sample is as deep as the colour samples that follow it; any value other than 0
      // becomes a 1.
      covered.Put(in.Read(picture.bits) != 0, 1);
      for (int component = 0; component < picture.components; ++component)
        colors.Put(in.Read(picture.bits), picture.bits);
    }
    in.SkipToByte();
    colors.PadToByte();
    covered.PadToByte();
    ps.CheckTime();
  }
  picture.bytes = std::move(colors.Bytes());
  mask.bytes = std::move(covered.Bytes());
}

// One of the two may have several rows for each of the other's.
void SeparateRows(ByteView mixed, psSamples& picture, psSamples& mask) {
  // A mask of 300 rows with a picture of 100 gives 100 turns, each with 3 rows of mask and then 1
  // of picture. The bytes are appended, so both must start out empty.
  const int turns = std::min(picture.height, mask.height);
  const auto take_rows = [&](psSamples& samples) {
    const std::size_t size = samples.RowBytes() * static_cast<std::size_t>(samples.height / turns);
    samples.bytes.insert(samples.bytes.end(), mixed.data(), mixed.data() + size);
    mixed = mixed.subspan(size);
  };
  for (int turn = 0; turn < turns; ++turn) {
    take_rows(mask);
    take_rows(picture);
  }
}

}  // namespace

std::shared_ptr<psSamples> psNewMask(psInterpreter& ps, int width, int height) {
  if (width <= 0 || height <= 0) psThrow(psErrorCode::RangeCheck);
  auto mask = std::make_shared<psSamples>();
  mask->width = width;
  mask->height = height;
  mask->bits = 1;
  mask->charge = psCharge(ps.Memory(), sizeof(psSamples));
  mask->charge.Add(mask->RowBytes() * static_cast<std::uint64_t>(height));
  return mask;
}

std::uint64_t psSizeWithMask(const psImageRequest& request, const psSamples& picture) {
  const auto rows = static_cast<std::uint64_t>(picture.height);
  if (request.mask_place == psMaskPlace::BeforeEachSample) {
    // Serves only to work out the length of a row with one component more.
    psSamples mixed;
    mixed.width = picture.width;
    mixed.bits = picture.bits;
    mixed.components = picture.components + 1;
    return mixed.RowBytes() * rows;
  }
  const auto [fewer, more] = std::minmax(request.mask_height, picture.height);
  if (more % fewer != 0) psThrow(psErrorCode::RangeCheck);
  psSamples mask;
  mask.width = request.mask_width;
  mask.bits = 1;
  return picture.RowBytes() * rows +
         mask.RowBytes() * static_cast<std::uint64_t>(request.mask_height);
}

void psSeparateMask(psInterpreter& ps, const psImageRequest& request, ByteView mixed,
                    psSamples& picture, psSamples& mask) {
  if (request.mask_place == psMaskPlace::BeforeEachSample) {
    SeparateSamples(ps, mixed, picture, mask);
  } else {
    SeparateRows(mixed, picture, mask);
  }
}

std::shared_ptr<psSamples> psMaskOfColors(psInterpreter& ps, const psSamples& picture,
                                          std::span<const double> colors) {
  const auto ranges = RangesOf(colors, static_cast<std::size_t>(picture.components));
  auto mask = psNewMask(ps, picture.width, picture.height);
  BitReader in(picture.bytes);
  BitWriter covered;
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      bool is_covered = true;
      for (const auto& [least, greatest] : ranges) {
        // Read for each component even after one has fallen outside its range, or the next pixel
        // would start at the wrong bit.
        const std::uint32_t sample = in.Read(picture.bits);
        is_covered &= least <= sample && sample <= greatest;
      }
      covered.Put(is_covered, 1);
    }
    in.SkipToByte();
    covered.PadToByte();
    ps.CheckTime();
  }
  mask->bytes = std::move(covered.Bytes());
  return mask;
}
