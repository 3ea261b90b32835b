/*
 * Turns pixels into a JP2 file in memory with OpenJPEG. A finished picture comes in through
 * img_jp2_encode_image; vgl_jp2_writer instead collects rows of samples between its start and
 * finish calls. Both fill the planes of an image from MakeImage and give it to Encode, which sets
 * up the codec and lets it write through Target into the caller's vector. The two scales of
 * quality differ, so each way in converts its own to thousandths of the size before Encode sees
 * it.
 */
#include <cstring>

#include "imaging/jpeg2000/jpeg2000.h"
#include "imaging/jpeg2000/jpeg2000_library.h"

namespace {

// The file as a stream of the library.
struct Target {
  std::vector<std::uint8_t>& file;
  // May lie beyond the end of the file after a skip or seek; the vector only grows at the next
  // write.
  std::size_t position = 0;

  static OPJ_SIZE_T Write(void* bytes, OPJ_SIZE_T count, void* self) {
    Target& target = *static_cast<Target*>(self);
    try {
      // Grows only when the write reaches past the end, so that after a seek back, bytes are
      // replaced in place. A gap left by a seek forward is filled with zeros.
      if (target.position + count > target.file.size()) target.file.resize(target.position + count);
    } catch (const std::bad_alloc&) {
      // The library takes this value as a failed write, which makes the compression fail instead
      // of throwing through its C code.
      return static_cast<OPJ_SIZE_T>(-1);
    }
    std::memcpy(target.file.data() + target.position, bytes, count);
    target.position += count;
    return count;
  }
  static OPJ_OFF_T Skip(OPJ_OFF_T count, void* self) {
    Target& target = *static_cast<Target*>(self);
    return Seek(static_cast<OPJ_OFF_T>(target.position) + count, self) ? count : -1;
  }
  static OPJ_BOOL Seek(OPJ_OFF_T position, void* self) {
    Target& target = *static_cast<Target*>(self);
    if (position < 0) return OPJ_FALSE;
    target.position = static_cast<std::size_t>(position);
    return OPJ_TRUE;
  }
};

OpjImage MakeImage(int width, int height, int colours) {
  opj_image_cmptparm_t component = {};
  // A step of one in both directions: no component is subsampled, so each plane holds width times
  // height samples.
  component.dx = component.dy = 1;
  component.w = static_cast<OPJ_UINT32>(width);
  component.h = static_cast<OPJ_UINT32>(height);
  component.prec = 8;
  // Three are always described, but the library reads only as many as `colours` says.
  opj_image_cmptparm_t components[] = {component, component, component};
  OpjImage image(opj_image_create(static_cast<OPJ_UINT32>(colours), components,
                                  colours == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
  if (image) {
    // The library doesn't derive the picture's area from its components. Encode reads these two as
    // well, for the resolutions and the threads.
    image->x1 = component.w;
    image->y1 = component.h;
  }
  return image;
}

// `thousandths` of the size are the aim; 0 = without loss.
img_status Encode(OpjImage image, int thousandths, std::vector<std::uint8_t>& file) {
  opj_cparameters_t parameters;
  opj_set_default_encoder_parameters(&parameters);
  parameters.tcp_numlayers = 1;
  parameters.cp_disto_alloc = 1;
  // The library wants a ratio: 50 thousandths become 1000 / 50 = 20, a twentieth of the raw size.
  // A ratio of 0 sets no limit.
  parameters.tcp_rates[0] = thousandths > 0 ? 1000.0f / static_cast<float>(thousandths) : 0;
  // Only the reversible wavelet can give back the exact pixels, so the other one is used just when
  // there is a rate to meet.
  parameters.irreversible = thousandths > 0;
  parameters.tcp_mct = image->numcomps == 3;
  // Each resolution halves the picture. Where that leaves only a row or two, the library can lose
  // pixels even when it is asked not to.
  const OPJ_UINT32 shorter = std::min(image->x1, image->y1);
  // With a shorter side of 100 and the library's usual 6 resolutions, 100 >> 5 = 3 and 100 >> 4 =
  // 6 are too small, and 100 >> 3 = 12 ends the loop at 4.
  while (parameters.numresolution > 1 && shorter >> (parameters.numresolution - 1) < 8) {
    --parameters.numresolution;
  }

  const OpjCodec codec(opj_create_compress(OPJ_CODEC_JP2));
  if (!codec || !opj_setup_encoder(codec.get(), &parameters, image.get())) return IMG_CODEC_INIT;
  constexpr std::uint64_t worth_threads = 1'000'000;  // pixels
  // Multiplied in 64 bits, as two 32-bit sides can exceed 32 bits: 70,000 squared is 4.9 billion.
  if (std::uint64_t{image->x1} * image->y1 > worth_threads) UseThreads(codec.get());

  file.clear();
  // Declared before the stream, which keeps a pointer to it, and so destroyed after it. The null
  // below means that the stream has nothing to free.
  Target target{file};
  const OpjStream stream(opj_stream_default_create(OPJ_STREAM_WRITE));
  if (!stream) return IMG_CODEC_STREAM;
  opj_stream_set_user_data(stream.get(), &target, nullptr);
  opj_stream_set_write_function(stream.get(), Target::Write);
  opj_stream_set_skip_function(stream.get(), Target::Skip);
  opj_stream_set_seek_function(stream.get(), Target::Seek);

  const bool good = opj_start_compress(codec.get(), image.get(), stream.get()) &&
                    opj_encode(codec.get(), stream.get()) &&
                    opj_end_compress(codec.get(), stream.get());
  // A failure midway has already written some bytes; the caller gets an empty file rather than
  // part of one.
  if (!good) file.clear();
  return good ? IMG_OK : IMG_CODING_FAILED;
}

}  // namespace

img_status img_jp2_encode_image(const vgl_image& image, std::vector<std::uint8_t>& file,
                                int rate_level, bool grey) {
  if (!image.HasPixels()) return IMG_INVALID_IMAGE;
  OpjImage planes = MakeImage(image.width, image.height, grey ? 1 : 3);
  if (!planes) return IMG_OUT_OF_MEMORY;
  // The planes have no padding between rows, so one index runs through the whole picture while the
  // source is addressed row by row.
  std::size_t at = 0;
  for (int y = 0; y < image.height; ++y) {
    const std::uint32_t* row = image.Row(y);
    for (int x = 0; x < image.width; ++x, ++at) {
      const auto blue = static_cast<OPJ_INT32>(row[x] & 0xFF);
      // Grey takes the lowest byte as it is. Nothing is mixed from red and green, so the channels
      // should already be equal.
      if (grey) {
        planes->comps[0].data[at] = blue;
        continue;
      }
      planes->comps[0].data[at] = static_cast<OPJ_INT32>(row[x] >> 16 & 0xFF);
      planes->comps[1].data[at] = static_cast<OPJ_INT32>(row[x] >> 8 & 0xFF);
      planes->comps[2].data[at] = blue;
    }
  }
  // Level 50 asks for 50 thousandths, a ratio of 20. Levels below 1 count as 1, since 0 would mean
  // no loss, as 100 and more do.
  return Encode(std::move(planes), rate_level < 100 ? std::max(rate_level, 1) : 0, file);
}

img_status vgl_jp2_writer::img_jp2_enc_start(int quality, int width, int height, bool grey) {
  if (width <= 0 || height <= 0) return IMG_INVALID_ARGUMENT;
  *this = vgl_jp2_writer();
  quality_ = quality;
  width_ = width;
  height_ = height;
  grey_ = grey;
  return IMG_OK;
}

img_status vgl_jp2_writer::img_jp2_enc_add_row(std::span<const std::uint8_t> row) {
  const std::size_t stride = static_cast<std::size_t>(width_) * (grey_ ? 1 : 3);
  // Samples are added in whole rows only, so equality is enough: a 10 by 2 picture in colour has a
  // stride of 30 and is complete at 60. Longer rows are cut to the stride.
  const bool complete = samples_.size() == stride * static_cast<std::size_t>(height_);
  if (complete || row.size() < stride) return IMG_CODING_FAILED;
  samples_.insert(samples_.end(), row.begin(), row.begin() + static_cast<std::ptrdiff_t>(stride));
  return IMG_OK;
}

img_status vgl_jp2_writer::img_jp2_enc_finish(std::vector<std::uint8_t>& file) {
  const int colours = grey_ ? 1 : 3;
  const std::size_t pixels = static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_);
  // Without the test for zero, an empty picture with no samples would pass as complete.
  if (pixels == 0 || samples_.size() != pixels * static_cast<std::size_t>(colours)) {
    return IMG_CODING_FAILED;
  }
  OpjImage planes = MakeImage(width_, height_, colours);
  if (!planes) return IMG_OUT_OF_MEMORY;
  const std::uint8_t* sample = samples_.data();
  for (std::size_t at = 0; at < pixels; ++at) {
    for (int i = 0; i < colours; ++i)
      planes->comps[i].data[at] = *sample++;
  }
  // A second finish without new rows now fails the test of the size above.
  samples_ = {};
  // Quality 5 becomes 50 thousandths, a ratio of 20; 0 and below count as 1, a ratio of 100; 10
  // and above are without loss.
  return Encode(std::move(planes), quality_ < 10 ? std::max(quality_, 1) * 10 : 0, file);
}
