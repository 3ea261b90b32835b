/*
 * Writes a PNG picture row by row through libpng, passing the bytes to a sink as they arise. The
 * constructor copies the palette and writes everything before the pixels; AddRow and Finish must
 * follow in that order. `good` carries the outcome from call to call: after the first failure
 * libpng isn't called again except to free its memory. A refusal by the sink becomes a libpng
 * error in Write and so takes the same path.
 */
#include <array>
#include <csetjmp>

#include <png.h>

#include "imaging/coding/codec_sink.h"
#include "imaging/files/png.h"

// Functions that call setjmp hold no C++ objects: libpng leaves them by a long jump.
struct PngEncoder::State {
  State(const PngImage& header, Sink function, int level) : sink(std::move(function)) {
    stride = header.Stride();
    colour_count = static_cast<int>(std::min<std::size_t>(header.palette.size(), 256));
    for (int i = 0; i < colour_count; ++i) {
      const std::uint32_t colour = header.palette[static_cast<std::size_t>(i)];
      colours[i] = {static_cast<png_byte>(colour >> 16), static_cast<png_byte>(colour >> 8),
                    static_cast<png_byte>(colour)};
      alphas[i] = static_cast<png_byte>(colour >> 24);
      // Ends up just behind the last colour that isn't opaque, because PNG takes missing alphas as
      // opaque. If only entry 1 of four is translucent, two alphas are written; if none is, no
      // tRNS chunk.
      if (alphas[i] != 255) alpha_count = i + 1;
    }
    png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    if (png) info = png_create_info_struct(png);
    good = Start(header, level);
  }
  ~State() { png_destroy_write_struct(&png, &info); }

  bool Start(const PngImage& header, int level);
  bool AddRow(const std::uint8_t* row);
  bool Finish();

  [[noreturn]] static void Fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void Ignore(png_structp, png_const_charp) {}
  static void Write(png_structp png, png_bytep bytes, std::size_t count) {
    State& state = *static_cast<State*>(png_get_io_ptr(png));
    if (!state.sink.Deliver({bytes, count})) png_error(png, "the sink refuses");
  }

  png_structp png = nullptr;
  png_infop info = nullptr;
  CodecSink sink;
  std::array<png_color, 256> colours;
  std::array<png_byte, 256> alphas;
  int colour_count = 0;
  int alpha_count = 0;
  std::size_t stride = 0;
  bool good = false;
};

bool PngEncoder::State::Start(const PngImage& header, int level) {
  // The setjmp covers only this call, so AddRow and Finish each set theirs anew before they enter
  // libpng.
  if (!info || setjmp(png_jmpbuf(png))) return false;
  // The empty flush function is needed: given null, libpng would use its own, which takes the
  // pointer for a stdio file.
  png_set_write_fn(png, this, Write, [](png_structp) {});
  constexpr int types[] = {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_GRAY_ALPHA, PNG_COLOR_TYPE_RGB,
                           PNG_COLOR_TYPE_RGB_ALPHA};
  if (header.components < 1 || header.components > 4) return false;
  // A palette overrides the component count.
  const int type = colour_count > 0 ? PNG_COLOR_TYPE_PALETTE : types[header.components - 1];
  png_set_IHDR(png, info, static_cast<png_uint_32>(header.width),
               static_cast<png_uint_32>(header.height), header.bits, type, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (colour_count > 0) png_set_PLTE(png, info, colours.data(), colour_count);
  if (alpha_count > 0) png_set_tRNS(png, info, alphas.data(), alpha_count, nullptr);
  // Written only when both are known. 72 dots per inch become 2835 per metre, which the decoder
  // turns back into 72.
  if (header.x_density > 0 && header.y_density > 0) {
    png_set_pHYs(png, info, static_cast<png_uint_32>(MulDiv(header.x_density, 10000, 254)),
                 static_cast<png_uint_32>(MulDiv(header.y_density, 10000, 254)),
                 PNG_RESOLUTION_METER);
  }
  png_set_compression_level(png, level);
  // Trying all filters on each row takes longer than compressing it.
  if (level <= 1 && colour_count == 0 && header.bits >= 8) {
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_UP);
  }
  png_write_info(png, info);
  return true;
}

bool PngEncoder::State::AddRow(const std::uint8_t* row) {
  if (setjmp(png_jmpbuf(png))) return false;
  png_write_row(png, row);
  return true;
}

bool PngEncoder::State::Finish() {
  if (setjmp(png_jmpbuf(png))) return false;
  png_write_end(png, info);
  return true;
}

// libpng holds a pointer to the State as its target for writing, so the State must stay at one
// address; the unique_ptr sees to that. The header is needed only during this call.
PngEncoder::PngEncoder(const PngImage& header, Sink sink, int level)
    : state_(std::make_unique<State>(header, std::move(sink), level)) {}

PngEncoder::~PngEncoder() = default;

bool PngEncoder::AddRow(std::span<const std::uint8_t> row) {
  State& state = *state_;
  // A row that is too short counts as a failure, since libpng reads a full stride from the bare
  // pointer. A longer one is accepted and its excess ignored.
  state.good = state.good && row.size() >= state.stride && state.AddRow(row.data());
  return state.sink.Result(state.good);
}

bool PngEncoder::Finish() {
  State& state = *state_;
  const bool finished = state.good && state.Finish();
  // Closes the encoder: later rows or a second Finish fail without reaching libpng.
  state.good = false;
  return state.sink.Result(finished);
}
