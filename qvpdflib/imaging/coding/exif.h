// The notes of a camera: a TIFF file without a picture, whose first directory tells of the one that
// it came with. JPEG and PNG files hold them.
#pragma once

#include "imaging/coding/byte_reader.h"

struct ExifEntry {
  std::uint16_t tag = 0;
  std::uint16_t type = 0;
  NumberReader value;  // stands at the number, or at where it is when it has more than four bytes

  bool IsLong() const { return type == 4; }
};

template <class Take>
void img_for_each_exif_entry(std::span<const std::uint8_t> exif, const Take& take) {
  using enum NumberReader::First;
  NumberReader reader(exif, !exif.empty() && exif[0] == 'M' ? HighByte : LowByte);
  reader.Skip(4);
  reader.Seek(reader.Long());
  for (int left = reader.Word(); left > 0; --left) {
    const std::uint16_t tag = reader.Word(), type = reader.Word();
    reader.Skip(4);  // count
    const NumberReader value = reader;
    reader.Skip(4);
    if (!reader.IsGood()) return;
    take(ExifEntry{tag, type, value});
  }
}
