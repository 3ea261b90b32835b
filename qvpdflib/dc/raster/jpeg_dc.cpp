/*
 * Writes each page to a picture file of its own, row by row as the bands arrive. Whether an
 * encoder exists decides between JPEG and BMP for the whole page. Files gather in files_ and are
 * committed together by EndDocument.
 */
#include "dc/raster/jpeg_dc.h"

#include <limits>

qvJPegDC::qvJPegDC(std::filesystem::path file, std::uint32_t resolution, std::uint32_t level)
    : qvRasterDC(resolution ? resolution : usual_resolution),
      first_name_(std::move(file)),
      level_(level) {
  // The level is unsigned, so a negative number passed in is refused here too.
  if (level > 10) throw qvExportError("the JPEG level must be from 0 to 10");
}

std::filesystem::path qvJPegDC::NameOfPage() const {
  // The first page keeps the given name untouched; "out" without an extension is followed by
  // "out1.jpg".
  if (pages_done_ == 0) return first_name_;
  std::filesystem::path name = first_name_.parent_path() / first_name_.stem();
  name += std::to_string(pages_done_);
  name += first_name_.has_extension() ? first_name_.extension() : ".jpg";
  return name;
}

void qvJPegDC::StartPicture() {
  file_ = &files_.Add(NameOfPage());
  if (level_ == 0)
    WriteBmpHeader();
  else
    encoder_ = StartJpeg(file_->Stream(), level_);
}

void qvJPegDC::WriteRow(Pixels row) {
  if (encoder_)
    encoder_->AddRow(ToRGB(row));
  else
    WriteBmpRow(row);
  file_->Check();
}

void qvJPegDC::EndPage() {
  // The encoder holds a reference to the file's stream, so it is finished and released before the
  // file is. A coding failure is thrown only after both are closed.
  const bool is_coded = !encoder_ || encoder_->Finish();
  encoder_.reset();
  file_->Finish();
  if (!is_coded) throw qvExportError("the picture cannot be coded");
  ++pages_done_;
}

bool qvJPegDC::EndDocument() {
  files_.Commit();
  return true;
}

void qvJPegDC::WriteBmpHeader() {
  // Plane count and bit depth are 16-bit fields, packed here into one 32-bit value.
  constexpr std::int64_t headers = 54, info_header = 40, one_plane_of_24_bits = 1 | 24 << 16;
  const std::int64_t bytes = std::int64_t(BmpStride()) * height_;
  // Checked in 64 bits, because the size fields hold only 32 and the cast below would cut them
  // silently.
  if (bytes + headers > std::numeric_limits<std::uint32_t>::max())
    throw qvExportError("the picture would be too large");
  // Rounded to the nearest: 200 dots per inch give 2,000,127 / 254 = 7874.
  const std::int64_t dots_per_metre = (std::int64_t{resolution_} * 10'000 + 127) / 254;
  // A height below 0 says that the rows stand from the top down.
  const std::int64_t fields[] = {bytes + headers,
                                 0,
                                 headers,
                                 info_header,
                                 width_,
                                 -height_,
                                 one_plane_of_24_bits,
                                 0,
                                 bytes,
                                 dots_per_metre,
                                 dots_per_metre,
                                 0,
                                 0};
  file_->Stream().Write("BM");
  for (const std::int64_t field : fields)
    file_->Stream().WriteUInt32(static_cast<std::uint32_t>(field), false);
}

void qvJPegDC::WriteBmpRow(Pixels row) {
  // Rows are padded to a multiple of four bytes; 5 pixels take 15 bytes and a zero to make 16.
  std::vector<std::uint8_t> bytes(BmpStride());
  for (std::size_t x = 0; x < row.size(); ++x) {
    // The lowest byte goes first, which gives the blue, green, red order of BMP.
    for (std::size_t channel = 0; channel < 3; ++channel)
      bytes[x * 3 + channel] = static_cast<std::uint8_t>(row[x] >> 8 * channel);
  }
  file_->Stream().Write(bytes.data(), bytes.size());
}
