// Profiles through lcms2. A picture's profile mostly comes again in the next picture, and making
// a transform takes as long as using it: so the last ones are kept for all documents.
#include <lcms2.h>

#include <algorithm>
#include <array>
#include <list>
#include <mutex>

#include "colorspace/spaces/color_converter.h"
#include "core/ciphers/md5.h"

namespace {

class ProfileConverter : public qvColorConverter {
 public:
  ProfileConverter(std::size_t component_count, bool is_lab, cmsHTRANSFORM transform)
      : qvColorConverter(component_count), is_lab_(is_lab), transform_(transform) {}
  ~ProfileConverter() override { cmsDeleteTransform(transform_); }

  qvInterval GetRange(std::size_t component) const override {
    if (!is_lab_) return {};
    return component == 0 ? qvInterval{0, 100} : qvInterval{-128, 127};
  }
  void ConvertColors(const float* colors, std::span<std::uint32_t> pixels) const override {
    std::array<std::uint8_t, most_components> samples;
    for (std::size_t i = 0; i < pixels.size(); ++i) {
      for (std::size_t n = 0; n < GetCount(); ++n) {
        const qvInterval range = GetRange(n);
        samples[n] = qvByteOf((*colors++ - range.low) / (range.high - range.low));
      }
      ConvertBytes(samples.data(), pixels.subspan(i, 1));
    }
  }
  void ConvertBytes(const std::uint8_t* samples, std::span<std::uint32_t> pixels) const override {
    std::ranges::fill(pixels, 0xFF000000);  // the library leaves the top byte alone
    cmsDoTransform(transform_, samples, pixels.data(), static_cast<cmsUInt32Number>(pixels.size()));
  }

 private:
  bool is_lab_;
  cmsHTRANSFORM transform_;
};

// Does it show the same as the plain colours, but for rounding? Most profiles are those of the
// screen itself.
bool IsLike(const qvColorConverter& profile, const qvColorConverter& plain) {
  constexpr int steps[] = {0, 13, 51, 102, 153, 204, 255};
  std::vector<std::uint8_t> samples;
  for (const int red : steps) {
    if (plain.GetCount() == 1) {
      samples.push_back(static_cast<std::uint8_t>(red));
      continue;
    }
    for (const int green : steps) {
      for (const int blue : steps) {
        for (const int value : {red, green, blue})
          samples.push_back(static_cast<std::uint8_t>(value));
      }
    }
  }
  std::vector<std::uint32_t> pixels(samples.size() / plain.GetCount());
  std::vector<std::uint32_t> plain_pixels(pixels.size());
  profile.ConvertBytes(samples.data(), pixels);
  plain.ConvertBytes(samples.data(), plain_pixels);
  return std::ranges::equal(pixels, plain_pixels, [](std::uint32_t a, std::uint32_t b) {
    for (int shift = 0; shift < 24; shift += 8) {
      if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > 1) return false;
    }
    return true;
  });
}

qvColorConverterRef MakeConverter(std::span<const std::uint8_t> data, std::size_t component_count) {
  struct Profile {
    ~Profile() {
      if (handle) cmsCloseProfile(handle);
    }
    cmsHPROFILE handle;
  };
  const Profile profile{
      cmsOpenProfileFromMem(data.data(), static_cast<cmsUInt32Number>(data.size()))};
  if (!profile.handle) return {};
  const cmsColorSpaceSignature space = cmsGetColorSpace(profile.handle);
  if (cmsChannelsOf(space) != component_count) return {};
  const Profile screen{cmsCreate_sRGBProfile()};
  const cmsUInt32Number format = cmsFormatterForColorspaceOfProfile(profile.handle, 1, FALSE);
  cmsHTRANSFORM transform =
      cmsCreateTransform(profile.handle, format, screen.handle, TYPE_BGRA_8,
                         INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_BLACKPOINTCOMPENSATION);
  if (!transform) return {};
  auto converter =
      std::make_shared<ProfileConverter>(component_count, space == cmsSigLabData, transform);
  if (component_count == 1 && IsLike(*converter, *qvGrayConverter())) return qvGrayConverter();
  if (space == cmsSigRgbData && IsLike(*converter, *qvRGBConverter())) return qvRGBConverter();
  return converter;
}

// Of "sRGB IEC61966-2.1", which most documents with a profile have. It looks like plain colours,
// and finding that out anew would take as long as reading a page.
constexpr qvMD5Context::Digest usual_profile = {0x1D, 0x3F, 0xDA, 0x2E, 0xDB, 0x4A, 0x89, 0xAB,
                                                0x60, 0xA2, 0x3C, 0x5F, 0x7C, 0x7D, 0x81, 0xDD};

}  // namespace

qvColorConverterRef qvProfileConverter(std::span<const std::uint8_t> profile,
                                       std::size_t component_count) {
  struct Known {
    qvMD5Context::Digest digest;
    std::size_t component_count;
    qvColorConverterRef converter;
  };
  constexpr std::size_t most_known = 16;
  static std::mutex mutex;
  static std::list<Known> all;  // the last one used comes first

  const qvMD5Context::Digest digest = qvMD5(profile);
  if (digest == usual_profile && component_count == 3) return qvRGBConverter();
  const std::lock_guard lock(mutex);
  const auto known = std::ranges::find_if(all, [&](const Known& other) {
    return other.digest == digest && other.component_count == component_count;
  });
  if (known != all.end()) {
    all.splice(all.begin(), all, known);
  } else {
    all.push_front({digest, component_count, MakeConverter(profile, component_count)});
    if (all.size() > most_known) all.pop_back();
  }
  return all.front().converter;
}
