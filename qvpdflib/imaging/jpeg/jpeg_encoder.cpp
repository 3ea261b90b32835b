/*
 * Compresses rows of pixels to a JPEG stream through libjpeg and passes the bytes to a sink
 * whenever a buffer of 16384 bytes is full. The constructor starts the compression, AddRow feeds
 * it one row at a time, and Finish writes out the rest. One flag ties the calls together: once a
 * step fails it stays false, and later calls no longer reach the library. Errors of the library
 * and a refusing sink both leave by a long jump to the State method entered last.
 */
#include <array>

#include "imaging/coding/codec_sink.h"
#include "imaging/jpeg/jpeg.h"
#include "imaging/jpeg/jpeg_library.h"

struct JpegEncoder::State {
  State(const Options& options, Sink function) : sink(std::move(function)) {
    library.err = &errors;
    good = Start(options);
  }
  ~State() { jpeg_destroy_compress(&library); }

  bool Start(const Options& options);
  bool AddRow(const std::uint8_t* row);
  bool Finish();

  // The library writes into `buffer` and calls these when it is full, and at the end.
  struct Destination : jpeg_destination_mgr {
    State* state;
  };
  static State& Of(j_compress_ptr library) {
    return *static_cast<Destination*>(library->dest)->state;
  }
  void EmptyBuffer() {
    destination.next_output_byte = buffer.data();
    destination.free_in_buffer = buffer.size();
  }
  // The buffer is rewound first, but its bytes stay until the library writes again. libjpeg's
  // callback can't report a refusing sink, so that takes the same jump as an error.
  void Deliver(std::size_t count) {
    EmptyBuffer();
    if (!sink.Deliver(std::span(buffer).first(count))) std::longjmp(errors.escape, 1);
  }

  jpeg_compress_struct library = {};
  JpegErrors errors;
  Destination destination = {};
  std::array<std::uint8_t, 16384> buffer;
  CodecSink sink;
  std::size_t stride = 0;
  bool good = false;
};

bool JpegEncoder::State::Start(const Options& options) {
  // Set anew in each method that enters the library: a jump into one that has returned is
  // undefined.
  if (setjmp(errors.escape)) return false;
  jpeg_create_compress(&library);
  destination.state = this;
  destination.init_destination = [](j_compress_ptr library) { Of(library).EmptyBuffer(); };
  destination.empty_output_buffer = [](j_compress_ptr library) -> boolean {
    Of(library).Deliver(Of(library).buffer.size());
    return TRUE;
  };
  destination.term_destination = [](j_compress_ptr library) {
    State& state = Of(library);
    // With 16000 bytes still free, the last 384 are delivered.
    state.Deliver(state.buffer.size() - state.destination.free_in_buffer);
  };
  library.dest = &destination;

  library.image_width = static_cast<JDIMENSION>(options.width);
  library.image_height = static_cast<JDIMENSION>(options.height);
  library.input_components = options.components;
  library.in_color_space = options.components == 1 ? JCS_GRAYSCALE : JCS_RGB;
  stride = static_cast<std::size_t>(options.width) * static_cast<std::size_t>(options.components);
  jpeg_set_defaults(&library);
  jpeg_set_quality(&library, options.quality, TRUE);
  // Has to follow jpeg_set_defaults, which would overwrite the factors. With 1 by 1 for the first
  // component, no component is coarser than another.
  if (!options.halves_color)
    library.comp_info[0].h_samp_factor = library.comp_info[0].v_samp_factor = 1;
  if (options.x_density > 0 && options.y_density > 0) {
    library.density_unit = 1;  // dots per inch
    library.X_density = static_cast<UINT16>(options.x_density);
    library.Y_density = static_cast<UINT16>(options.y_density);
  }
  jpeg_start_compress(&library, TRUE);
  return true;
}

bool JpegEncoder::State::AddRow(const std::uint8_t* row) {
  if (setjmp(errors.escape)) return false;
  JSAMPROW rows = const_cast<JSAMPROW>(row);
  return jpeg_write_scanlines(&library, &rows, 1) == 1;
}

bool JpegEncoder::State::Finish() {
  if (setjmp(errors.escape)) return false;
  jpeg_finish_compress(&library);
  return true;
}

JpegEncoder::JpegEncoder(const Options& options, Sink sink)
    : state_(std::make_unique<State>(options, std::move(sink))) {}

JpegEncoder::~JpegEncoder() = default;

bool JpegEncoder::AddRow(std::span<const std::uint8_t> row) {
  State& state = *state_;
  state.good = state.good && row.size() >= state.stride && state.AddRow(row.data());
  return state.sink.Result(state.good);
}

bool JpegEncoder::Finish() {
  State& state = *state_;
  const bool finished = state.good && state.Finish();
  // A second Finish, or a row after it, then fails without touching the finished compressor.
  state.good = false;
  return state.sink.Result(finished);
}
