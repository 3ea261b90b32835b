// The colour spaces of PDF, as resources of pages and as process-wide constants for the device
// spaces. Colours convert in rows: whoever draws a picture or a shading takes the converter.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "colorspace/spaces/color_converter.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/made_once.h"

class qvPDFFunction;

class qvPDFColorSpace : public qvPDFResource {
 public:
  // Numbers that pictures and exporters know.
  enum class Family : std::int32_t {
    Unknown = 0,
    DeviceRGB = 1,
    DeviceCMYK = 2,
    DeviceGray = 3,
    CalRGB = 4,
    CalCMYK = 5,  // an old name for DeviceCMYK
    CalGray = 6,
    Lab = 7,
    ICCBased = 8,
    ARGB = 9,  // in memory only
    Separation = 15,
    Indexed = 16,
    DeviceN = 17,
    Pattern = 18,
  };
  static constexpr std::uint32_t no_color = 0xFFFFFFFF;

  explicit qvPDFColorSpace(Family family = Family::DeviceGray);

  // Shared by all documents and threads; compare them by identity. For DeviceRGB, DeviceCMYK,
  // DeviceGray, ARGB and Pattern.
  static qvPDFColorSpace& Device(Family family);
  // What a file gives as a colour space: a device name leads to the constant, another name to
  // the resource. Null when there is none.
  static qvRef<qvPDFColorSpace> Find(const qvVariant& value, qvPDFSource* source,
                                     const qvResourceMap* resources = nullptr);

  // ---- Making them ----
  // For CMYK, the table holds four bytes for each index.
  void SetIndexed(qvRef<qvPDFColorSpace> base, int highest, std::string_view table);
  // One name makes a Separation, more make a DeviceN.
  void SetInks(std::span<const std::string> names, qvRef<qvPDFColorSpace> base,
               qvRef<qvPDFFunction> tints);
  void SetCalibrated(Family family, const qvCalibration& calibration);
  // Of uncoloured patterns.
  void SetPattern(qvRef<qvPDFColorSpace> base);

  ResourceType GetResourceType() const override { return ResourceType::ColorSpace; }
  bool IsSameResource(const qvPDFResource& other) const override;
  void Clear() override;
  // How other objects name it: device spaces by their names, others by reference.
  qvVariant AsValue();

  Family GetFamily() const { return Get().family; }
  bool IsDevice() const { return GetFamily() <= Family::DeviceGray; }
  // Of a colour; -1 for Pattern, and for what can't be used.
  int GetNumComponents() const;
  // The space below: of Indexed, Separation, DeviceN, and uncoloured patterns; else null.
  qvPDFColorSpace* GetBase() const { return Get().base.get(); }
  int GetHighestIndex() const { return Get().highest; }
  // Of Separation and DeviceN.
  const std::vector<std::string>& GetInks() const { return Get().inks; }
  // All its inks are "None".
  bool PaintsNothing() const;
  // Null for Pattern, and for what can't be used.
  const qvColorConverterRef& GetConverter() const { return Get().converter; }
  // The colour that a page begins with in this space.
  std::vector<float> GetInitialColor() const;
  // False when there is no such component.
  bool GetRange(int component, float& low, float& high) const;

  // 0x00BBGGRR; no_color when there are too few components, or nothing to convert them with.
  std::uint32_t ToColorRef(std::span<const float> components) const;
  std::uint32_t ToColorRef(std::span<const std::uint8_t> components) const;

 private:
  struct Details {
    Family family = Family::Unknown;
    qvColorConverterRef converter = {};
    qvRef<qvPDFColorSpace> base = {};
    int highest = 0;
    std::vector<std::string> inks = {};
  };

  const Details& Get() const;
  void ReadArray(const CVariantArray& array, Details& details) const;
  qvColorConverterRef MakeCalibrated(Family family, const qvVariant& value) const;
  void ReadIndexed(const CVariantArray& array, Details& details) const;
  void ReadInks(const CVariantArray& array, Details& details) const;
  void ReadProfile(const qvVariant& stream, Details& details) const;
  qvVariant Resolve(const qvVariant& value) const;

  mutable qvMadeOnce has_details_;
  mutable bool is_being_read_ = false;  // a space may stand on itself
  mutable Details details_;
};
