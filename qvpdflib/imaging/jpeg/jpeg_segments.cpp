/*
 * Walks through the segments before the first scan of a JPEG file and reads notes from them: the
 * density, the turn of the camera, and whether the file has its end mark. img_jpeg_segments cuts
 * the file into views without copying, and the other functions pick from those. Because the views
 * point into the caller's bytes, a position found in the Exif data can be traced back to the file,
 * which is how the turn is erased in place.
 */
#include "imaging/jpeg/jpeg_segments.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "imaging/coding/exif.h"
#include "imaging/files/tiff_tags.h"

namespace {

using namespace std::string_view_literals;

bool TakeSignature(NumberReader& reader, std::string_view signature) {
  return std::ranges::equal(reader.Take(signature.size()), signature);
}

std::optional<JpegDensity> PossibleDensity(double x, double y) {
  constexpr double finest = 100'000;
  // Written as a negation so that NaN is refused too. A density that was never found is still 0
  // and fails here as well.
  if (!(x >= 1 && x <= finest && y >= 1 && y <= finest)) return std::nullopt;
  return JpegDensity{static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))};
}

// Nothing for other segments.
std::span<const std::uint8_t> ExifIn(const JpegSegment& segment) {
  if (segment.GetMarker() != JpegSegment::Exif) return {};
  NumberReader reader(segment.GetContent());
  // The literal needs its sv suffix: without it the view would end before the two zeros, and these
  // would be taken for the start of the Exif data.
  if (!TakeSignature(reader, "Exif\0\0"sv)) return {};
  return segment.GetContent().subspan(reader.Position());
}

std::optional<JpegDensity> ReadExifDensity(std::span<const std::uint8_t> exif) {
  constexpr std::uint16_t inch = 2, centimetre = 3;
  double x = 0, y = 0;
  std::uint16_t unit = inch;
  img_for_each_exif_entry(exif, [&](const ExifEntry& entry) {
    using enum TiffTag;
    NumberReader value = entry.value;
    const auto tag = static_cast<TiffTag>(entry.tag);
    if (tag == ResolutionUnit) unit = value.Word();
    if (tag != XResolution && tag != YResolution) return;
    // A fraction takes eight bytes and doesn't fit in the entry, which holds the fraction's
    // position instead.
    value.Seek(value.Long());
    const double numerator = value.Long();
    if (const std::uint32_t denominator = value.Long())
      (tag == XResolution ? x : y) = numerator / denominator;
  });
  // Applied after the loop because the unit may come behind the densities. 118 per centimetre
  // gives 299.72, which is rounded to 300; an unknown unit gives 0 and so nothing.
  const double per_inch = unit == inch ? 1 : unit == centimetre ? 2.54 : 0;
  return PossibleDensity(x * per_inch, y * per_inch);
}

// Numbered blocks, each with a name and data that are padded to even lengths.
std::optional<JpegDensity> ReadResourceDensity(std::span<const std::uint8_t> content) {
  constexpr std::uint16_t resolution_block = 0x03ED;
  constexpr double one = 65536;
  NumberReader reader(content, NumberReader::First::HighByte);
  if (!TakeSignature(reader, "Photoshop 3.0\0"sv)) return std::nullopt;
  while (TakeSignature(reader, "8BIM")) {
    const std::uint16_t number = reader.Word();
    // The length byte and the name together are even: a name of 4 bytes has one of padding, so 5
    // are skipped, and an empty name skips 1.
    reader.Skip(reader.Byte() | 1);
    const std::uint64_t size = reader.Long();
    if (number == resolution_block) {
      // Fixed point with 16 bits behind the point: 4718592 stands for 72.
      const double x = reader.Long() / one;
      reader.Skip(4);  // the units in which the editor shows it
      return PossibleDensity(x, reader.Long() / one);
    }
    // In 64 bits, adding the padding to the largest size can't wrap around.
    reader.Skip(size + size % 2);
  }
  return std::nullopt;
}

}  // namespace

std::vector<JpegSegment> img_jpeg_segments(std::span<const std::uint8_t> file) {
  constexpr std::uint8_t start_of_image = 0xD8, start_of_scan = 0xDA;
  std::vector<JpegSegment> segments;
  if (file.size() < 2 || file[0] != 0xFF || file[1] != start_of_image) return segments;
  for (auto rest = file.subspan(2); rest.size() >= 4 && rest[0] == 0xFF;) {
    // The stored length counts its own two bytes but not the marker: 16 makes a segment of 18
    // bytes. Below 4 in total it would contradict itself, so the walk stops there.
    const std::size_t length = 2 + (rest[2] << 8 | rest[3]);
    if (rest[1] == start_of_scan || rest[1] == 0xFF || length < 4 || length > rest.size()) break;
    segments.push_back({rest.first(length)});
    rest = rest.subspan(length);
  }
  return segments;
}

bool img_jpeg_has_end(std::span<const std::uint8_t> file) {
  constexpr std::uint8_t end_of_image[] = {0xFF, 0xD9};
  std::size_t scans = 2;  // a segment may hold a small picture with an end of its own
  for (const JpegSegment& segment : img_jpeg_segments(file))
    scans += segment.bytes.size();
  // Takes the last end mark behind the segments, so bytes that follow it do no harm.
  return scans < file.size() && !std::ranges::find_end(file.subspan(scans), end_of_image).empty();
}

std::optional<JpegDensity> img_jpeg_noted_density(std::span<const std::uint8_t> file) {
  std::optional<JpegDensity> of_camera, of_editor;
  for (const JpegSegment& segment : img_jpeg_segments(file)) {
    // The loop goes on after an editor's density, as a camera's in a later segment still comes
    // first.
    if (!of_camera) of_camera = ReadExifDensity(ExifIn(segment));
    if (segment.GetMarker() == JpegSegment::Resources && !of_editor)
      of_editor = ReadResourceDensity(segment.GetContent());
  }
  return of_camera ? of_camera : of_editor;
}

PictureTurn img_jpeg_noted_turn(std::span<const std::uint8_t> file) {
  for (const JpegSegment& segment : img_jpeg_segments(file)) {
    const ExifOrientation noted = img_exif_orientation(ExifIn(segment));
    if (noted.size) return noted.turn;
  }
  return {};
}

void img_jpeg_forget_turn(std::span<std::uint8_t> file) {
  for (const JpegSegment& segment : img_jpeg_segments(file)) {
    const auto exif = ExifIn(segment);
    const ExifOrientation noted = img_exif_orientation(exif);
    // A number that is none says nothing, in either order of bytes.
    const auto at = exif.data() + noted.position - file.data();
    // Exif data of a first segment starts at byte 12 of the file, so position 18 in it is byte 30.
    // Without a noted turn the range is empty and nothing is written.
    std::ranges::fill(file.subspan(static_cast<std::size_t>(noted.size ? at : 0), noted.size), 0);
  }
}
