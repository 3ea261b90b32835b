/*
 * Writes a little-endian TIFF as a chain of pictures. WriteDirectory gathers a picture's entries
 * in a TiffDirectory, writes them with the values too long for an entry, and notes where the strip
 * offsets, the strip sizes and the next link lie. BeginStrip and EndStrip then stand around the
 * data of each strip in turn, and Patch goes back to fill in those places. All strips of a picture
 * must be written before the next directory, which takes over the noted places.
 */
#include "dc/raster/tiff_writer.h"

#include <algorithm>
#include <limits>
#include <map>

#include "dc/export/export_file.h"
#include "imaging/coding/little_endian.h"
#include "imaging/files/tiff_tags.h"

namespace {

struct TiffEntry {
  enum Type : std::uint16_t { Ascii = 2, Short = 3, Long = 4, Rational = 5 } type;
  std::uint32_t count;
  std::uint32_t value;
  bool is_offset = false;  // the value counts from the end of the directory
};

struct TiffCodingFacts {
  std::uint16_t compression, photometric, samples, bits;
};
// In the order of qvTiffWriter::Coding.
constexpr TiffCodingFacts tiff_codings[] = {
    {1, 2, 3, 8}, {5, 3, 1, 8}, {5, 3, 1, 8}, {7, 6, 3, 8}, {4, 0, 1, 1}};

// The entries of one picture, with the values that don't fit into them.
struct TiffDirectory {
  TiffDirectory(const qvTiffWriter::Picture& picture, const std::string& software) {
    using enum TiffTag;
    using enum qvTiffWriter::Coding;
    const TiffCodingFacts& facts = tiff_codings[static_cast<int>(picture.coding)];
    constexpr std::uint32_t one_of_several_pages = 2, differences = 2;
    entries = {{NewSubfileType, {TiffEntry::Long, 1, one_of_several_pages}},
               {ImageWidth, {TiffEntry::Long, 1, picture.width}},
               {ImageLength, {TiffEntry::Long, 1, picture.height}},
               {BitsPerSample, {TiffEntry::Short, 1, facts.bits}},
               {Compression, {TiffEntry::Short, 1, facts.compression}},
               {PhotometricInterpretation, {TiffEntry::Short, 1, facts.photometric}},
               {SamplesPerPixel, {TiffEntry::Short, 1, facts.samples}},
               {RowsPerStrip, {TiffEntry::Long, 1, picture.rows_per_strip}}};
    for (const TiffTag tag : {XResolution, YResolution}) {
      entries[tag] = Next(TiffEntry::Rational, 1);
      qvAppendLittleEndian(values, picture.resolution, 4);
      qvAppendLittleEndian(values, 1, 4);
    }
    AddText(Software, software);
    if (picture.coding == Fax) {
      entries[FillOrder] = {TiffEntry::Short, 1, 1};
      entries[T6Options] = {TiffEntry::Long, 1, 0};
    } else {
      entries[PlanarConfiguration] = {TiffEntry::Short, 1, 1};
      if (facts.samples == 3) entries[BitsPerSample] = Next(TiffEntry::Short, 3);
      for (int sample = 0; sample < 3; ++sample)
        qvAppendLittleEndian(values, facts.bits, 2);
    }
    // Rounds up: 700 rows in strips of 300 give 699 / 300 + 1 = 3. The height must be at least 1,
    // as 0 - 1 wraps around.
    const std::uint32_t strips = (picture.height - 1) / picture.rows_per_strip + 1;
    for (const TiffTag tag : {StripOffsets, StripByteCounts}) {
      // A single strip has its number in the entry itself; several get an array of zeros that
      // EndStrip fills.
      entries[tag] = strips > 1 ? Next(TiffEntry::Long, strips) : TiffEntry{TiffEntry::Long, 1, 0};
      if (strips > 1) values.append(strips * 4, '\0');
    }
    if (picture.coding == PaletteWithDifferences)
      entries[Predictor] = {TiffEntry::Short, 1, differences};
    // Nothing is appended for the colour map: its offset is the end of the values, where the
    // caller writes it next. Values added after this would push it away from there.
    if (picture.coding == Palette || picture.coding == PaletteWithDifferences)
      entries[ColorMap] = Next(TiffEntry::Short, 3 * qvTiffWriter::palette_size);
  }

  TiffEntry Next(TiffEntry::Type type, std::uint32_t count) const {
    return {type, count, static_cast<std::uint32_t>(values.size()), true};
  }

  void AddText(TiffTag tag, const std::string& text) {
    TiffEntry& entry = entries[tag] = Next(TiffEntry::Ascii, std::uint32_t(text.size()) + 1);
    // One or two zeros end the text and keep the length even: 3 letters take 4 bytes, 4 take 6. Up
    // to 3 letters also fit into the entry, the first in the lowest byte.
    values.append(text).append(2 - text.size() % 2, '\0');
    if (entry.count > 4) return;
    entry = {TiffEntry::Ascii, entry.count, 0};
    for (std::size_t i = 0; i < text.size(); ++i)
      entry.value |= std::uint32_t{static_cast<std::uint8_t>(text[i])} << 8 * i;
  }

  // Sorted by tag, as TIFF demands of a directory.
  std::map<TiffTag, TiffEntry> entries;
  std::string values;
};

}  // namespace

qvTiffWriter::qvTiffWriter(qvIOBasic& stream, std::string software)
    : stream_(stream), software_(std::move(software)) {
  stream_.Write("II*\0\0\0\0\0", 8);
}

void qvTiffWriter::WriteDirectory(const Picture& picture) {
  // TIFF wants directories at even offsets.
  if (Position() % 2) stream_.Write("\0", 1);
  const std::uint32_t start = Position();
  Patch(link_, start);

  const TiffDirectory directory(picture, software_);
  const auto count = static_cast<std::uint32_t>(directory.entries.size());
  // With 14 entries at 8, the link is at 8 + 2 + 12 * 14 = 178 and the values start at 182.
  link_ = start + 2 + 12 * count;
  std::string bytes;
  qvAppendLittleEndian(bytes, count, 2);
  for (const auto& [tag, entry] : directory.entries) {
    qvAppendLittleEndian(bytes, static_cast<std::uint16_t>(tag), 2);
    qvAppendLittleEndian(bytes, entry.type, 2);
    qvAppendLittleEndian(bytes, entry.count, 4);
    // Here bytes ends right before the value field, so its size gives the place of a value kept in
    // the entry.
    const std::uint32_t place =
        entry.is_offset ? link_ + 4 + entry.value : start + std::uint32_t(bytes.size());
    if (tag == TiffTag::StripOffsets) strip_offset_ = place;
    if (tag == TiffTag::StripByteCounts) strip_size_ = place;
    qvAppendLittleEndian(bytes, entry.is_offset ? place : entry.value, 4);
  }
  // Marks the last directory, until the next one patches its start in here.
  qvAppendLittleEndian(bytes, 0, 4);
  stream_.Write(bytes + directory.values);
}

void qvTiffWriter::BeginStrip() {
  strip_start_ = Position();
}

// Steps on to the next array element, so a picture takes no more of these calls than it has
// strips.
void qvTiffWriter::EndStrip() {
  Patch(strip_offset_, strip_start_);
  Patch(strip_size_, Position() - strip_start_);
  strip_offset_ += 4;
  strip_size_ += 4;
}

std::uint32_t qvTiffWriter::Position() const {
  if (stream_.GetPos() > std::numeric_limits<std::uint32_t>::max())
    throw qvExportError("too long for a TIFF file, which ends at 4 GB");
  return static_cast<std::uint32_t>(stream_.GetPos());
}

// Returns to the end, where writing goes on; if either jump fails, the stream is marked as failed.
void qvTiffWriter::Patch(std::uint32_t place, std::uint32_t value) {
  const std::uint32_t end = Position();
  const bool is_there = stream_.SetPos(place);
  if (is_there) stream_.WriteUInt32(value, false);
  if (!is_there || !stream_.SetPos(end)) stream_.SetFailed();
}
