/*
 * Decodes JPEG data through libjpeg into rows of samples without padding, keeping what could be
 * read of damaged files. Decompressor wraps the library's state, and its calls have an order:
 * ReadHeader, ChooseColours, Start, ReadRows, then the questions about damage and consumed bytes.
 * The library reports fatal errors by a jump to errors_.escape, so each method that can cause one
 * sets its own landing point first. The functions at the end check sizes before they allocate and
 * turn the outcome into a status and the fields of JpegImage.
 */
#include "imaging/jpeg/jpeg.h"

#include <algorithm>
#include <string_view>

#include "imaging/jpeg/jpeg_library.h"
#include "platform/page_work.h"

namespace {

// Even a blank picture costs a bit or two for each 64 samples. Data that holds next to nothing of
// a picture isn't worth its memory.
constexpr std::uint64_t most_samples_a_byte = 16384;

// No encoder makes more passes over a picture; a hostile file can ask for thousands.
constexpr int most_scans = 100;

class Decompressor {
 public:
  // Neither the data nor the limits are copied, so both must outlive the object.
  Decompressor(std::span<const std::uint8_t> data, const Limits& limits)
      : data_(data), limits_(limits) {
    // Set before anything else, as creating the decompressor can already fail. The rest of
    // library_ is zero, which lets the destructor run even when ReadHeader was never called.
    library_.err = &errors_;
  }
  ~Decompressor() { jpeg_destroy_decompress(&library_); }
  // library_ points to errors_ and progress_ within the same object, and a copy would point into
  // the old one.
  Decompressor(const Decompressor&) = delete;
  Decompressor& operator=(const Decompressor&) = delete;

  bool ReadHeader();
  void ChooseColours(int color_transform);
  bool Start(int reduction);
  // How many rows were decoded.
  int ReadRows(std::uint8_t* rows, std::size_t stride);

  const jpeg_decompress_struct& Library() const { return library_; }
  bool IsAdobe() const;
  // Then it is held as 16-bit coefficients until the last one.
  bool HasSeveralScans() const { return several_scans_; }
  bool HasWarnings() const { return errors_.num_warnings != 0; }
  // Each scan but the first only makes the whole picture finer.
  bool ShowsNothing() const { return is_first_row_damaged_ && library_.input_scan_number < 2; }
  std::size_t Used() const {
    const std::uint8_t* next = library_.src->next_input_byte;
    // When the data runs out, the library goes on with an end marker of its own, outside of data_.
    // Then all of the data counts as used.
    const bool inside = next >= data_.data() && next <= data_.data() + data_.size();
    return inside ? static_cast<std::size_t>(next - data_.data()) : data_.size();
  }

 private:
  struct Progress : jpeg_progress_mgr {
    const Limits* limits;
  };
  // Called by the library while it works. error_exit doesn't return: it leaves by the jump to the
  // method that is running, which reports failure like for any other error.
  static void CheckProgress(j_common_ptr library) {
    const int scans = reinterpret_cast<j_decompress_ptr>(library)->input_scan_number;
    const auto* progress = static_cast<const Progress*>(library->progress);
    if (scans > most_scans || progress->limits->TimeIsOver() || qvPageWork::IsOver())
      library->err->error_exit(library);
  }

  std::span<const std::uint8_t> data_;
  const Limits& limits_;
  jpeg_decompress_struct library_ = {};
  JpegErrors errors_;
  Progress progress_ = {};
  bool several_scans_ = false;
  bool is_first_row_damaged_ = true;
};

bool Decompressor::ReadHeader() {
  // The jump skips destructors, so methods like this one keep no local objects that need them.
  if (setjmp(errors_.escape)) return false;
  jpeg_create_decompress(&library_);
  // Only after the creation, which clears the structure except for its error handler.
  progress_.progress_monitor = CheckProgress;
  progress_.limits = &limits_;
  library_.progress = &progress_;
  jpeg_mem_src(&library_, data_.data(), data_.size());
  // Has to be asked for before the header is read. 16 bytes are enough for the name that IsAdobe
  // looks for.
  jpeg_save_markers(&library_, JPEG_APP0 + 13, 16);
  if (jpeg_read_header(&library_, TRUE) != JPEG_HEADER_OK) return false;
  several_scans_ = jpeg_has_multiple_scans(&library_);
  return true;
}

bool Decompressor::IsAdobe() const {
  if (library_.saw_Adobe_marker) return true;
  constexpr std::string_view photoshop = "Photoshop";
  // The list holds nothing but APP13 markers, the one kind that ReadHeader has saved.
  for (const jpeg_marker_struct* marker = library_.marker_list; marker; marker = marker->next) {
    const std::string_view text(reinterpret_cast<const char*>(marker->data), marker->data_length);
    if (text.starts_with(photoshop)) return true;
  }
  return false;
}

void Decompressor::ChooseColours(int color_transform) {
  // The Adobe marker states the transform itself and wins over the caller, whose -1 leaves the
  // library's own guess in place.
  const bool may_choose = color_transform >= 0 && !library_.saw_Adobe_marker;
  if (library_.num_components == 3) {
    if (may_choose) library_.jpeg_color_space = color_transform ? JCS_YCbCr : JCS_RGB;
    // Output is RGB or CMYK however the colours are stored, so the number of components stays the
    // same. Gray needs no choice.
    library_.out_color_space = JCS_RGB;
  } else if (library_.num_components == 4) {
    if (may_choose) library_.jpeg_color_space = color_transform ? JCS_YCCK : JCS_CMYK;
    library_.out_color_space = JCS_CMYK;
  }
}

bool Decompressor::Start(int reduction) {
  // Must be set before the start, which computes the output size from it. Sizes are rounded up:
  // 101 pixels reduced by 8 give 13.
  library_.scale_num = 1;
  library_.scale_denom = static_cast<unsigned>(reduction);
  if (setjmp(errors_.escape)) return false;
  return jpeg_start_decompress(&library_);
}

int Decompressor::ReadRows(std::uint8_t* rows, std::size_t stride) {
  // The count comes from the library and not from a local variable, whose value would be uncertain
  // after the jump. An error in jpeg_finish_decompress lands here as well, with all rows counted.
  if (setjmp(errors_.escape)) return static_cast<int>(library_.output_scanline);
  while (library_.output_scanline < library_.output_height) {
    JSAMPROW row = rows + library_.output_scanline * stride;
    jpeg_read_scanlines(&library_, &row, 1);
    // Asked just once, behind the first row; warnings further down don't make that row damaged.
    if (library_.output_scanline == 1) is_first_row_damaged_ = HasWarnings();
  }
  jpeg_finish_decompress(&library_);
  return static_cast<int>(library_.output_height);
}

std::size_t CountSpaces(std::span<const std::uint8_t> data) {
  std::size_t count = 0;
  while (count < data.size() && std::string_view(" \r\n\t").find(static_cast<char>(data[count])) !=
                                    std::string_view::npos) {
    ++count;
  }
  return count;
}

// In dots per inch.
int Density(const jpeg_decompress_struct& library, int density) {
  constexpr int per_inch = 1, per_centimetre = 2;
  if (library.density_unit == per_inch) return density;
  // 118 per centimetre are about 300 per inch. Without a unit the numbers only give the shape of a
  // pixel, so the density is unknown.
  return library.density_unit == per_centimetre ? MulDiv(density, 254, 100) : 0;
}

// Fills in the fields before it judges the components, so they are set for an unsupported file
// too.
img_status Describe(const Decompressor& decompressor, JpegImage& image) {
  const jpeg_decompress_struct& library = decompressor.Library();
  image.width = static_cast<int>(library.image_width);
  image.height = static_cast<int>(library.image_height);
  image.components = library.num_components;
  image.is_arithmetic = library.arith_code;
  image.inverted = image.components == 4 && decompressor.IsAdobe();
  image.x_density = Density(library, library.X_density);
  image.y_density = Density(library, library.Y_density);
  const bool known = image.components == 1 || image.components == 3 || image.components == 4;
  return known ? IMG_OK : IMG_UNSUPPORTED;
}

}  // namespace

img_status img_jpeg_read_header(std::span<const std::uint8_t> data, JpegImage& image) {
  image = JpegImage();
  // Declared before the decompressor, which keeps a reference to it until it is destroyed.
  const Limits limits;
  Decompressor decompressor(data.subspan(CountSpaces(data)), limits);
  return decompressor.ReadHeader() ? Describe(decompressor, image) : IMG_END_OF_FILE;
}

img_status img_jpeg_decode(std::span<const std::uint8_t> data, JpegImage& image,
                           const Limits& limits, int color_transform, int reduction) {
  image = JpegImage();
  const std::size_t spaces = CountSpaces(data);
  Decompressor decompressor(data.subspan(spaces), limits);
  if (!decompressor.ReadHeader()) return IMG_END_OF_FILE;
  if (const img_status status = Describe(decompressor, image); status != IMG_OK) return status;

  // The full size, before any reduction.
  const std::uint64_t size =
      std::uint64_t(image.width) * std::uint64_t(image.height * image.components);
  // 8000 by 8000 gray samples need at least 3906 bytes of data. Arithmetic coding is exempt
  // because it can go far below a bit for each block.
  if (!decompressor.Library().arith_code && size / most_samples_a_byte > data.size()) {
    return IMG_END_OF_FILE;
  }
  // Several scans need two bytes per coefficient besides the one per sample, hence three times the
  // size.
  if (!limits.Allows(decompressor.HasSeveralScans() ? size * 3 : size)) return IMG_OUT_OF_MEMORY;

  decompressor.ChooseColours(color_transform);
  if (!decompressor.Start(reduction)) return IMG_CODING_FAILED;
  // The reduced size is known only after the start; stride and samples have to follow it, not the
  // header.
  image.width = static_cast<int>(decompressor.Library().output_width);
  image.height = static_cast<int>(decompressor.Library().output_height);
  const std::size_t stride = std::size_t(image.width) * std::size_t(image.components);
  image.samples.resize(stride * std::size_t(image.height));
  const int rows = decompressor.ReadRows(image.samples.data(), stride);
  // A file can deliver each row and still be damaged, as the library fills gaps and only counts a
  // warning.
  image.complete = rows == image.height && !decompressor.HasWarnings();
  image.shows_nothing = decompressor.ShowsNothing();
  if (rows < image.height) {
    // Without inversion 0 means no ink in CMYK; for gray, RGB and inverted CMYK white is 255.
    const std::uint8_t white = image.components == 4 && !image.inverted ? 0 : 255;
    std::fill(image.samples.begin() + static_cast<std::ptrdiff_t>(stride) * rows,
              image.samples.end(), white);
  }
  // The decompressor never saw the leading spaces, so they are added to its count.
  image.used = spaces + decompressor.Used();
  // Damaged pictures end here too; callers have to look at complete and shows_nothing.
  return IMG_OK;
}
