// The colour spaces of PDF, as resources of pages and as process-wide constants for the device
// spaces. Colours convert in rows: whoever draws a picture asks for one row at a time.
#pragma once

#include <cstdint>
#include <span>

#include "pdf/syntax/resource.h"

class qvPDFColorSpace : public qvPDFResource {
 public:
  // Numbers that pictures and exporters know.
  enum class Family : std::int32_t {
    DeviceRGB = 1,
    DeviceCMYK = 2,
    DeviceGray = 3,
    CalRGB = 4,
    CalCMYK = 5,
    CalGray = 6,
    Lab = 7,
    ICCBased = 8,
    ARGB = 9,
    Separation = 15,
    Indexed = 16,
    DeviceN = 17,
    Pattern = 18,
  };

  explicit qvPDFColorSpace(Family family = Family::DeviceGray);
  ~qvPDFColorSpace() override;

  // Shared by all documents; compare them by identity.
  static qvPDFColorSpace& Device(Family family);

  ResourceType GetResourceType() const override { return ResourceType::ColorSpace; }
  bool IsSameResource(const qvPDFResource& other) const override;

  Family GetFamily() const;
  int GetNumComponents() const;  // of a colour; 1 for Indexed, 0 for Pattern
  bool IsDevice() const { return GetFamily() <= Family::DeviceGray; }
  // The space below: of Indexed, Separation, DeviceN, and uncoloured patterns; else null.
  qvPDFColorSpace* GetBase() const;
  int GetHighestIndex() const;  // of Indexed
  // The colour that a page begins with in this space.
  void GetInitialColor(std::span<float> components) const;
  void GetRange(int component, float& low, float& high) const;

  // 0x00BBGGRR of a colour whose components lie in the ranges above.
  std::uint32_t ToColorRef(std::span<const float> components) const;
  // A row of samples (bits: 1, 2, 4, 8 or 16 a component, packed) to 0xFFRRGGBB pixels. The decode
  // pairs are those of the picture; empty = the usual ones.
  void ConvertRow(std::span<const std::uint8_t> samples, int bits, std::span<const float> decode,
                  std::span<std::uint32_t> pixels) const;

 private:
  struct State;
  std::unique_ptr<State> state_;
};
