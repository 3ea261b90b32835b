/*
 * Turns rows of stored samples into rows of pixels, grays, bits or opacity. The make functions at
 * the end refuse samples that don't fit, settle the conversion as tables, and pick the row class
 * with the least work for each row. SampleRows runs the part they share: it reads a stored row
 * from the source into packed_ and has the subclass's Convert write it to the caller's row. Rows
 * come in order from the top until Rewind starts again. The samples are moved in, so the row
 * object owns their source.
 */
#include "colorspace/images/picture_rows.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/page_work.h"

namespace {

using ByteTable = std::array<std::uint8_t, 256>;
using PixelTable = std::array<std::uint32_t, 256>;

constexpr std::uint32_t black = 0xFF000000;
constexpr std::uint32_t white = 0xFFFFFFFF;

// Times 0x10101 repeats the lowest byte in all three colour bytes: 0x80 becomes 0x808080. The
// alpha is masked off on the right, so it has no say.
bool IsGray(std::uint32_t pixel) {
  return (pixel & 0xFF) * 0x10101 == (pixel & 0xFFFFFF);
}

// Looks at all 256 entries, so a table for samples under 8 bits doesn't pass: MakeTable leaves
// what lies past the highest value at 0, and with 4 bits table[16] is 0, not 16.
bool ChangesNothing(const ByteTable& table) {
  for (std::size_t i = 0; i < table.size(); ++i) {
    if (table[i] != i) return false;
  }
  return true;
}

// Samples of 1, 2 or 4 bits one by one; of 16 bits, the upper half counts.
void Unpack(std::span<const std::uint8_t> packed, int bits, std::span<std::uint8_t> samples) {
  if (bits == 8) {
    std::copy_n(packed.begin(), samples.size(), samples.begin());
  } else if (bits == 16) {
    for (std::size_t i = 0; i < samples.size(); ++i)
      samples[i] = packed[2 * i];
  } else {
    const int mask = (1 << bits) - 1;
    std::size_t at = 0;
    for (const std::uint8_t byte : packed) {
      // The highest bits are the leftmost sample: for 2 bits the shifts are 6, 4, 2 and 0. The
      // size of samples ends the loop, so padding in the last byte isn't taken for a pixel.
      for (int shift = 8 - bits; shift >= 0 && at < samples.size(); shift -= bits)
        samples[at++] = static_cast<std::uint8_t>(byte >> shift & mask);
    }
  }
}

class SampleRows : public qvPictureRows {
 public:
  SampleRows(qvSamples samples, Format format)
      : samples_(std::move(samples)), format_(format), packed_(samples_.RowBytes()) {}
  int Width() const override { return samples_.width; }
  int Height() const override { return samples_.height; }
  Format GetFormat() const override { return format_; }
  bool Rewind() override {
    samples_.source->Rewind();
    rows_read_ = 0;
    return true;
  }
  bool ReadRow(std::span<std::uint8_t> row) override {
    // These ends don't mark the picture as damaged: all rows were read, the caller's row is too
    // short, or the work on the page is over.
    if (rows_read_ == samples_.height || row.size() < RowBytes() || qvPageWork::IsOver())
      return false;
    if (!samples_.source->ReadRow(packed_)) {
      // The source ran dry before the height was reached. IsDamaged can thus turn true while rows
      // are read, and Rewind doesn't reset it.
      samples_.is_damaged = true;
      return false;
    }
    ++rows_read_;
    Convert(row);
    return true;
  }
  bool IsDamaged() const override { return samples_.is_damaged; }

 protected:
  virtual void Convert(std::span<std::uint8_t> row) = 0;

  // Has to be declared before packed_, which the constructor sizes with samples_.RowBytes().
  qvSamples samples_;
  Format format_;
  std::vector<std::uint8_t> packed_;  // the row as it is stored
  int rows_read_ = 0;
};

class BitRows : public SampleRows {
 public:
  BitRows(qvSamples samples, bool inverted)
      : SampleRows(std::move(samples), Format::Bits), flip_(inverted ? 0xFF : 0) {}

 protected:
  void Convert(std::span<std::uint8_t> row) override {
    // An XOR with 0xFF turns eight pixels at once, 0xB0 into 0x4F, and one with 0 copies them.
    // Padding bits at the end of the row are turned too.
    for (std::size_t i = 0; i < packed_.size(); ++i)
      row[i] = packed_[i] ^ flip_;
  }

 private:
  std::uint8_t flip_;
};

// One component: there are no more colours than values of a sample.
class TableRows : public SampleRows {
 public:
  TableRows(qvSamples samples, const PixelTable& pixels, bool is_gray)
      : SampleRows(std::move(samples), is_gray ? Format::Gray : Format::BGRA), pixels_(pixels) {
    // The parameter has been moved from by now, so the width comes from the base. Rows of 8 bits
    // are looked up straight from packed_ and need no second buffer.
    if (samples_.bits != 8) values_.resize(static_cast<std::size_t>(Width()));
    if (!is_gray) return;
    // In a gray pixel the lowest byte is the gray itself. Entries that no sample reaches are cut
    // down as well, which does no harm.
    std::ranges::transform(pixels_, grays_.begin(),
                           [](std::uint32_t pixel) { return static_cast<std::uint8_t>(pixel); });
    stays_ = samples_.bits == 8 && ChangesNothing(grays_);
  }

 protected:
  void Convert(std::span<std::uint8_t> row) override {
    if (stays_) return void(std::ranges::copy(packed_, row.begin()));
    if (samples_.bits != 8) Unpack(packed_, samples_.bits, values_);
    const std::span<const std::uint8_t> values = samples_.bits == 8 ? packed_ : values_;
    if (GetFormat() == Format::Gray) {
      for (std::size_t i = 0; i < values.size(); ++i)
        row[i] = grays_[values[i]];
      return;
    }
    // The row is made of bytes and may start anywhere, so each pixel is copied with memcpy and not
    // written through a wider pointer.
    for (std::size_t i = 0; i < values.size(); ++i)
      std::memcpy(&row[4 * i], &pixels_[values[i]], 4);
  }

 private:
  PixelTable pixels_;
  ByteTable grays_{};
  bool stays_ = false;  // each value is its own gray
  std::vector<std::uint8_t> values_;
};

class ColorRows : public SampleRows {
 public:
  // The tables lead from samples to shares of the converter's ranges; none when they are that.
  ColorRows(qvSamples samples, qvColorConverterRef converter, std::vector<ByteTable> tables)
      : SampleRows(std::move(samples), Format::BGRA),
        converter_(std::move(converter)),
        tables_(std::move(tables)),
        values_(static_cast<std::size_t>(Width()) * converter_->GetCount()),
        pixels_(static_cast<std::size_t>(Width())) {}

 protected:
  void Convert(std::span<std::uint8_t> row) override {
    const std::uint8_t* values = packed_.data();
    // Samples of 8 bits without tables go to the converter as they were read. All others are
    // unpacked into values_ first, where the tables can overwrite them.
    if (samples_.bits != 8 || !tables_.empty()) {
      Unpack(packed_, samples_.bits, values_);
      values = values_.data();
    }
    if (!tables_.empty()) {
      for (std::size_t i = 0; i < values_.size();) {
        // The inner loop moves i, so each component meets its own table: with three, value 3 is
        // back at table 0. values_ holds whole pixels, so the loop ends at a multiple of the
        // tables.
        for (const ByteTable& table : tables_) {
          values_[i] = table[values_[i]];
          ++i;
        }
      }
    }
    converter_->ConvertBytes(values, pixels_);
    std::memcpy(row.data(), pixels_.data(), 4 * pixels_.size());
  }

 private:
  qvColorConverterRef converter_;
  std::vector<ByteTable> tables_;
  std::vector<std::uint8_t> values_;
  std::vector<std::uint32_t> pixels_;
};

class KeyRows : public SampleRows {
 public:
  KeyRows(qvSamples samples, std::vector<qvInterval> key)
      : SampleRows(std::move(samples), Format::Gray),
        key_(std::move(key)),
        values_(static_cast<std::size_t>(Width()) * key_.size()) {}

 protected:
  void Convert(std::span<std::uint8_t> row) override {
    Unpack(packed_, samples_.bits, values_);
    const std::uint8_t* value = values_.data();
    for (std::size_t i = 0; i < static_cast<std::size_t>(Width()); ++i) {
      bool is_hidden = true;
      for (const qvInterval& range : key_) {
        // The pointer has to move on for each component, even after one lay outside its range;
        // leaving the loop early would shift all later pixels.
        is_hidden = is_hidden && *value >= range.low && *value <= range.high;
        ++value;
      }
      row[i] = is_hidden ? 0 : 255;
    }
  }

 private:
  std::vector<qvInterval> key_;
  std::vector<std::uint8_t> values_;
};

// Unpack steps through a byte in equal parts, which needs one of these sizes. SampleRows calls the
// source without a test, so a missing one has to be refused here.
bool IsReadable(const qvSamples& samples) {
  const int bits = samples.bits;
  return samples.source && (bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16);
}

// What the samples are after Unpack.
int HighestValue(const qvSamples& samples) {
  // Samples of 16 bits count as 8 here, since Unpack keeps their upper byte: 4 bits give 15, 8 and
  // 16 bits give 255.
  return (1 << std::min(samples.bits, 8)) - 1;
}

// Leads each sample through the decode pair to a value, then to its share of the converter's range
// as a byte. With 8 bits and both pairs 0 to 100, sample 51 becomes 20, a share of 0.2. A decode
// pair of 1 to 0 turns the picture round.
ByteTable MakeTable(int highest, const qvInterval& range, const qvInterval& decode) {
  ByteTable table{};
  // An empty range would divide by zero, so its width counts as 1.
  const float width = range.high != range.low ? range.high - range.low : 1;
  for (int i = 0; i <= highest; ++i) {
    const float value = decode.low + (decode.high - decode.low) * static_cast<float>(i) /
                                         static_cast<float>(highest);
    table[static_cast<std::size_t>(i)] = qvByteOf((value - range.low) / width);
  }
  return table;
}

}  // namespace

std::shared_ptr<qvPictureRows> qvMakeColorRows(qvSamples samples, qvColorConverterRef converter,
                                               std::vector<qvInterval> decode, bool is_indexed) {
  if (!IsReadable(samples) || !converter ||
      converter->GetCount() != static_cast<std::size_t>(samples.components))
    return {};
  if (samples.components > 1 && samples.bits == 8 && decode.empty())
    return std::make_shared<ColorRows>(std::move(samples), std::move(converter),
                                       std::vector<ByteTable>());
  const int highest = HighestValue(samples);
  std::vector<ByteTable> tables;
  for (std::size_t i = 0; i < converter->GetCount(); ++i) {
    const qvInterval range = converter->GetRange(i);
    // For an Indexed space sample n stands for entry n, so the usual pair ends at the highest
    // sample. Otherwise the pair is the range itself, and the share is the sample over the highest
    // one.
    const qvInterval usual = is_indexed ? qvInterval{0, static_cast<float>(highest)} : range;
    tables.push_back(MakeTable(highest, range, i < decode.size() ? decode[i] : usual));
  }
  if (samples.components > 1) {
    // Can happen with 8 or 16 bits, whose tables are filled to the end. One table that changes
    // something keeps them all, as Convert counts them to find the component.
    if (std::ranges::all_of(tables, ChangesNothing)) tables.clear();
    return std::make_shared<ColorRows>(std::move(samples), std::move(converter), std::move(tables));
  }

  PixelTable pixels;
  // The converter runs once for the whole picture here: the table is passed as if it were a row of
  // 256 pixels.
  converter->ConvertBytes(tables[0].data(), pixels);
  const std::span used(pixels.data(), static_cast<std::size_t>(highest) + 1);
  // Black and white in either order can stay bits. A set bit is white in the result, so the bits
  // are turned when sample 0 is the white one.
  if (samples.bits == 1 && std::ranges::is_permutation(used, std::array{black, white}))
    return std::make_shared<BitRows>(std::move(samples), pixels[0] == white);
  const bool is_gray = std::ranges::all_of(used, IsGray);
  return std::make_shared<TableRows>(std::move(samples), pixels, is_gray);
}

std::shared_ptr<qvPictureRows> qvMakeBitRows(qvSamples samples, bool inverted) {
  // BitRows hands bytes on without unpacking, so a pixel has to be exactly one bit.
  if (!IsReadable(samples) || samples.bits != 1 || samples.components != 1) return {};
  return std::make_shared<BitRows>(std::move(samples), inverted);
}

std::shared_ptr<qvPictureRows> qvMakeKeyRows(qvSamples samples, std::vector<qvInterval> key) {
  // KeyRows walks ranges and components in step, so there must be one range for each component.
  if (!IsReadable(samples) || key.size() != static_cast<std::size_t>(samples.components)) return {};
  return std::make_shared<KeyRows>(std::move(samples), std::move(key));
}
