// How a document's present recognition goes, and the array of bytes in which hosts keep that.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/com.h"

struct COCROptions {
  static constexpr std::uint8_t current_version = 1;

  void Reset() { *this = {}; }
  VARIANT ToVariant() const;
  // E_FAIL, and nothing changed, for what isn't such an array.
  HRESULT FromVariant(const VARIANT& value);

  std::uint8_t version = current_version;
  std::uint8_t reserved = 0;
  bool invisible_text = false;
  bool active = false;
  std::uint32_t page = 0;
  std::uint32_t resolution = 100;  // dots per inch of the picture
  std::array<std::uint32_t, 4> further = {};
  std::u16string image_file;
};
