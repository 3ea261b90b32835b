// The notes of one kind of file each. They answer false for any other kind.
#pragma once

#include <cstring>
#include <string_view>

#include "imaging/notes/picture_notes.h"

inline bool img_begins_with(std::span<const std::uint8_t> bytes, std::string_view beginning) {
  return bytes.size() >= beginning.size() &&
         std::memcmp(bytes.data(), beginning.data(), beginning.size()) == 0;
}

bool img_jpeg_notes(std::span<const std::uint8_t> file, std::vector<PictureNote>& notes);
bool img_jpeg2000_notes(std::span<const std::uint8_t> file, std::vector<PictureNote>& notes);
bool img_png_notes(std::span<const std::uint8_t> file, std::vector<PictureNote>& notes);
