#include "imaging/jpeg/jpeg_segments.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "imaging/coding/byte_reader.h"

namespace {

using namespace std::string_view_literals;

bool TakeSignature(NumberReader& reader, std::string_view signature) {
  return std::ranges::equal(reader.Take(signature.size()), signature);
}

std::optional<JpegDensity> PossibleDensity(double x, double y) {
  constexpr double finest = 100'000;
  if (!(x >= 1 && x <= finest && y >= 1 && y <= finest)) return std::nullopt;
  return JpegDensity{static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))};
}

// Behind its signature it is a TIFF file without a picture.
std::optional<JpegDensity> ReadExifDensity(std::span<const std::uint8_t> content) {
  constexpr std::uint16_t x_tag = 282, y_tag = 283, unit_tag = 296, inch = 2, centimetre = 3;
  NumberReader segment(content);
  if (!TakeSignature(segment, "Exif\0\0"sv)) return std::nullopt;
  const auto tiff = content.subspan(segment.Position());
  using enum NumberReader::First;
  NumberReader reader(tiff, segment.Byte() == 'M' ? HighByte : LowByte);
  reader.Skip(4);
  reader.Seek(reader.Long());

  double x = 0, y = 0;
  std::uint16_t unit = inch;
  for (int left = reader.Word(); left > 0 && reader.IsGood(); --left) {
    const std::uint16_t tag = reader.Word();
    reader.Skip(6);  // type and count
    NumberReader value = reader;
    reader.Skip(4);
    if (tag == unit_tag) unit = value.Word();
    if (tag != x_tag && tag != y_tag) continue;
    value.Seek(value.Long());
    const double numerator = value.Long();
    if (const std::uint32_t denominator = value.Long())
      (tag == x_tag ? x : y) = numerator / denominator;
  }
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
    reader.Skip(reader.Byte() | 1);
    const std::uint64_t size = reader.Long();
    if (number == resolution_block) {
      const double x = reader.Long() / one;
      reader.Skip(4);  // the units in which the editor shows it
      return PossibleDensity(x, reader.Long() / one);
    }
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
    const std::size_t length = 2 + (rest[2] << 8 | rest[3]);
    if (rest[1] == start_of_scan || rest[1] == 0xFF || length < 4 || length > rest.size()) break;
    segments.push_back({rest.first(length)});
    rest = rest.subspan(length);
  }
  return segments;
}

std::optional<JpegDensity> img_jpeg_noted_density(std::span<const std::uint8_t> file) {
  std::optional<JpegDensity> of_camera, of_editor;
  for (const JpegSegment& segment : img_jpeg_segments(file)) {
    if (segment.GetMarker() == JpegSegment::Exif && !of_camera)
      of_camera = ReadExifDensity(segment.GetContent());
    if (segment.GetMarker() == JpegSegment::Resources && !of_editor)
      of_editor = ReadResourceDensity(segment.GetContent());
  }
  return of_camera ? of_camera : of_editor;
}
