/*
 * Turns a colour array into a packed 0x00BBGGRR number and back; the count of numbers alone picks
 * the device space that converts them.
 */
#include "colorspace/spaces/color_values.h"

#include "colorspace/spaces/color_space.h"

std::uint32_t qvColorToCOLORREF(const CVariantArray& color) {
  using Family = qvPDFColorSpace::Family;
  const std::size_t count = color.GetCount();
  if (count != 1 && count != 3 && count != 4) return qvPDFColorSpace::no_color;
  float components[4] = {};
  for (std::size_t i = 0; i < count; ++i)
    components[i] = color.GetFloat(i);
  return qvPDFColorSpace::Device(count == 1   ? Family::DeviceGray
                                 : count == 3 ? Family::DeviceRGB
                                              : Family::DeviceCMYK)
      .ToColorRef(std::span<const float>(components, count));
}

CVariantArray qvCOLORREFToColor(std::uint32_t color) {
  CVariantArray components;
  // Red is in the lowest byte and so comes out first: 0x0000FF gives 1, 0, 0. The top byte is
  // dropped.
  for (int shift = 0; shift < 24; shift += 8)
    components.AddFloat(static_cast<float>(color >> shift & 0xFF) / 255);
  return components;
}
