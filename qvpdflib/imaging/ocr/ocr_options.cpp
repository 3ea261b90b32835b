/*
 * Packs the options into a flat array of bytes and unpacks them in the same layout: five single
 * bytes, six 32-bit numbers written low byte first, then the file name in Windows-1252 up to the
 * end.
 */
#include "imaging/ocr/ocr_options.h"

#include <algorithm>

#include "imaging/coding/byte_reader.h"
#include "platform/text.h"

VARIANT COCROptions::ToVariant() const {
  std::string bytes = {char(current_version), char(version), char(reserved), invisible_text,
                       active};
  for (const std::uint32_t number :
       {page, resolution, further[0], further[1], further[2], further[3]}) {
    for (const int shift : {0, 8, 16, 24})
      bytes += static_cast<char>(number >> shift);
  }
  bytes += WideToWindows1252(image_file);
  return VARIANT(SAFEARRAY<std::uint8_t>(bytes.begin(), bytes.end()));
}

HRESULT COCROptions::FromVariant(const VARIANT& value) {
  // 5 single bytes and 6 numbers of 4 bytes; an array of exactly 29 has an empty file name.
  constexpr std::size_t fixed_size = 29;
  const auto* const array = std::get_if<SAFEARRAY<std::uint8_t>>(&value.value);
  if (!array || array->size() < fixed_size) return E_FAIL;
  const std::span<const std::uint8_t> bytes(*array);
  if (bytes[0] != current_version) return E_FAIL;
  // Byte 1 is passed over, so the version member keeps its value.
  reserved = bytes[2];
  invisible_text = bytes[3] != 0;
  active = bytes[4] != 0;
  NumberReader numbers(bytes.subspan(5));
  for (std::uint32_t* const number :
       {&page, &resolution, &further[0], &further[1], &further[2], &further[3]})
    *number = numbers.Long();
  image_file = Windows1252ToWide(std::string(bytes.begin() + fixed_size, bytes.end()));
  return S_OK;
}
