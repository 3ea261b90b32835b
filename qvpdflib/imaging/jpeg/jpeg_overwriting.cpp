/*
 * Paints over parts of a JPEG picture by changing its coefficients, without decoding the whole to
 * pixels. The data is read as quantized blocks; those that the caller's cover touches are turned
 * into samples, painted and turned back, and then all blocks are coded into a new file. Read,
 * CoverAll and Write must run in this order, as they share the block arrays that belong to the
 * decompressor. An error in the library jumps back to the method that called it, and the result is
 * then nothing.
 */
#include "imaging/jpeg/jpeg_overwriting.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "imaging/jpeg/jpeg_library.h"

namespace {

constexpr std::size_t side = DCTSIZE;  // of a block, in samples
using Samples = std::array<double, DCTSIZE2>;

// The cosine transform of a row or column, by frequency and place.
const std::array<Samples::value_type, DCTSIZE2> cosines = [] {
  std::array<double, DCTSIZE2> table{};
  for (std::size_t frequency = 0; frequency < side; ++frequency) {
    for (std::size_t place = 0; place < side; ++place) {
      const double angle = double((2 * place + 1) * frequency) * std::numbers::pi / (2 * side);
      table[frequency * side + place] =
          frequency == 0 ? std::sqrt(1.0 / side) : std::sqrt(2.0 / side) * std::cos(angle);
    }
  }
  return table;
}();

enum class Way { ToSamples, ToFrequencies };

// One dimension, of which the result comes out turned, so that two calls make both.
Samples TransformTurned(const Samples& from, Way way) {
  Samples to{};
  for (std::size_t row = 0; row < side; ++row) {
    for (std::size_t i = 0; i < side; ++i) {
      double sum = 0;
      for (std::size_t j = 0; j < side; ++j)
        sum += from[row * side + j] * cosines[way == Way::ToSamples ? j * side + i : i * side + j];
      // Row and column are swapped here, so the second call works on the other dimension and also
      // turns the block back upright.
      to[i * side + row] = sum;
    }
  }
  return to;
}

Samples Transform(const Samples& from, Way way) {
  return TransformTurned(TransformTurned(from, way), way);
}

constexpr double middle = 128;  // is stored as 0

// `covered` has a bit for each row of the block, by column.
void OverwriteBlock(JCOEF* block, const UINT16* steps, const std::uint8_t* covered, double value) {
  Samples samples{};
  for (std::size_t i = 0; i < DCTSIZE2; ++i)
    samples[i] = double(block[i]) * steps[i];
  samples = Transform(samples, Way::ToSamples);
  for (std::size_t i = 0; i < DCTSIZE2; ++i) {
    // Sample 19 is in column 3 and row 2, so bit 2 of covered[3] decides about it.
    if (covered[i % side] >> i / side & 1) samples[i] = value - middle;
  }
  samples = Transform(samples, Way::ToFrequencies);
  // For a wholly covered block and value 100, the samples are -28 and the first coefficient is
  // -224; with a step of 16 it is stored as -14.
  for (std::size_t i = 0; i < DCTSIZE2; ++i)
    block[i] = static_cast<JCOEF>(std::lround(samples[i] / steps[i]));
}

class Overwriter {
 public:
  Overwriter(const JpegCover& cover, std::uint8_t value) : cover_(cover), value_(value) {
    // Set before anything can fail, so both structures have their error handler from the start.
    // The destructor may meet one that was never created: it is all zeros then, and libjpeg has
    // nothing to free in it.
    in_.err = out_.err = &errors_;
  }
  ~Overwriter() {
    jpeg_destroy_compress(&out_);
    jpeg_destroy_decompress(&in_);
    std::free(written_);
  }
  Overwriter(const Overwriter&) = delete;
  Overwriter& operator=(const Overwriter&) = delete;

  bool Read(std::span<const std::uint8_t> data, const Limits& limits);
  bool CoverAll();
  bool Write();
  // Holds the file only after Write has returned true, since finishing the compression sets the
  // pointer and the size.
  std::vector<std::uint8_t> GetResult() const { return {written_, written_ + size_}; }

 private:
  bool Cover(const jpeg_component_info& component, double value);
  void FindCovered(const jpeg_component_info& component, JDIMENSION block_row);
  JBLOCKROW TakeBlocks(const jpeg_component_info& component, JDIMENSION block_row);
  double ValueOf(int component) const;

  // A reference: the caller's function must outlive this object.
  const JpegCover& cover_;
  std::uint8_t value_;
  JpegErrors errors_;
  jpeg_decompress_struct in_ = {};
  jpeg_compress_struct out_ = {};
  // Owned by the memory manager of in_, which therefore has to stay alive until Write is done.
  jvirt_barray_ptr* blocks_ = nullptr;
  std::vector<std::uint8_t> covered_;  // of a row of blocks, as OverwriteBlock takes it
  unsigned char* written_ = nullptr;
  unsigned long size_ = 0;
};

bool Overwriter::Read(std::span<const std::uint8_t> data, const Limits& limits) {
  if (setjmp(errors_.escape)) return false;
  jpeg_create_decompress(&in_);
  jpeg_mem_src(&in_, data.data(), data.size());
  if (jpeg_read_header(&in_, TRUE) != JPEG_HEADER_OK) return false;
  // Reckons with four components at full size, before the library allocates the blocks: 1000 by
  // 1000 pixels count as 8,000,000 bytes.
  const std::uint64_t coefficients = std::uint64_t{in_.image_width} * in_.image_height * 4;
  if (!limits.Allows(coefficients * sizeof(JCOEF))) return false;
  blocks_ = jpeg_read_coefficients(&in_);
  // libjpeg only warns about much damaged data and fills in the gaps; here a single warning is a
  // failure.
  return errors_.num_warnings == 0;
}

// As the picture stores it: with brightness and hues apart, or inks.
double Overwriter::ValueOf(int component) const {
  const bool has_hues = in_.jpeg_color_space == JCS_YCbCr || in_.jpeg_color_space == JCS_YCCK;
  if (has_hues && (component == 1 || component == 2)) return middle;
  // In YCCK the first component is the brightness of the inverted inks, while black is stored as
  // it is. A value of 255 thus becomes 0 in component 0 and 255 in component 3.
  return in_.jpeg_color_space == JCS_YCCK && component == 0 ? 255 - value_ : value_;
}

bool Overwriter::CoverAll() {
  for (int i = 0; i < in_.num_components; ++i) {
    if (!Cover(in_.comp_info[i], ValueOf(i))) return false;
  }
  return true;
}

bool Overwriter::Cover(const jpeg_component_info& component, double value) {
  if (!component.quant_table) return false;
  for (JDIMENSION row = 0; row < component.height_in_blocks; ++row) {
    FindCovered(component, row);
    // Rows of blocks without cover are not even fetched, so their coefficients go unchanged into
    // the new file.
    if (std::ranges::none_of(covered_, [](std::uint8_t rows) { return rows != 0; })) continue;
    const JBLOCKROW blocks = TakeBlocks(component, row);
    if (!blocks) return false;
    for (JDIMENSION i = 0; i < component.width_in_blocks; ++i) {
      const std::uint8_t* const covered = &covered_[i * side];
      if (std::any_of(covered, covered + side, [](std::uint8_t rows) { return rows != 0; }))
        OverwriteBlock(blocks[i], component.quant_table->quantval, covered, value);
    }
  }
  return true;
}

// A sample of a hue may stand for several pixels, of which one is enough. Blocks that reach beyond
// the picture repeat its edge there.
void Overwriter::FindCovered(const jpeg_component_info& component, JDIMENSION block_row) {
  // How many pixels a sample spans: 2 for a component with half the largest sampling factor.
  const double across = double(in_.max_h_samp_factor) / component.h_samp_factor;
  const double down = double(in_.max_v_samp_factor) / component.v_samp_factor;
  covered_.assign(component.width_in_blocks * side, 0);
  for (std::size_t y = 0; y < side; ++y) {
    const double sample = double(block_row * side + y);
    // With down = 2, sample row 25 stands for pixel rows 50 and 51. Below the picture, the first
    // row is held at the last one of the picture, so the loop asks for just that row.
    const auto first = std::min(static_cast<JDIMENSION>(sample * down), in_.image_height - 1);
    const auto end = static_cast<JDIMENSION>(std::ceil((sample + 1) * down));
    for (JDIMENSION row = first; row < std::min(end, in_.image_height); ++row) {
      cover_(static_cast<int>(row), [&](std::size_t from, std::size_t to) {
        const auto left = static_cast<std::size_t>(double(from) / across);
        // With across = 2, pixels 5 up to 9 cover samples 2 to 4, as both ends are rounded
        // outwards. A stretch that reaches the right edge goes on to the end of the last block.
        const std::size_t right = to < in_.image_width
                                      ? static_cast<std::size_t>(std::ceil(double(to) / across))
                                      : covered_.size();
        for (std::size_t x = left; x < std::min(right, covered_.size()); ++x)
          covered_[x] = static_cast<std::uint8_t>(covered_[x] | 1u << y);
      });
    }
  }
}

// Kept apart from Cover so that the function with the setjmp holds no C++ objects. TRUE asks for
// write access, without which the library need not keep the changes.
JBLOCKROW Overwriter::TakeBlocks(const jpeg_component_info& component, JDIMENSION block_row) {
  if (setjmp(errors_.escape)) return nullptr;
  return in_.mem->access_virt_barray(reinterpret_cast<j_common_ptr>(&in_),
                                     blocks_[component.component_index], block_row, 1, TRUE)[0];
}

bool Overwriter::Write() {
  if (setjmp(errors_.escape)) return false;
  jpeg_create_compress(&out_);
  jpeg_mem_dest(&out_, &written_, &size_);
  // Takes over size, sampling factors and quantization tables, so the blocks fit the new file as
  // they are.
  jpeg_copy_critical_parameters(&in_, &out_);
  // Builds Huffman tables for these coefficients; the default ones would mostly make the file
  // larger.
  out_.optimize_coding = TRUE;
  jpeg_write_coefficients(&out_, blocks_);
  // The blocks are coded here, not by jpeg_write_coefficients, so they must still exist.
  jpeg_finish_compress(&out_);
  return true;
}

}  // namespace

std::optional<std::vector<std::uint8_t>> img_jpeg_overwrite(std::span<const std::uint8_t> data,
                                                            const JpegCover& cover,
                                                            std::uint8_t value,
                                                            const Limits& limits) {
  Overwriter picture(cover, value);
  if (!picture.Read(data, limits)) return std::nullopt;
  if (!picture.CoverAll() || !picture.Write()) return std::nullopt;
  return picture.GetResult();
}
