/*
 * Builds colour profiles in memory with Little CMS, wraps the one for screens in an output intent,
 * and judges existing profiles by the bytes of their header. The makers all end in WriteProfile,
 * which fixes version and date, so that equal content gives equal bytes. Empty bytes stand for
 * failure on the whole way up, until qvCreateDefaultOutputIntent turns them into null. The checks
 * build on each other: qvIsProfileOfDevice asks qvDescribesColors first, and both read the header
 * through HeadOfProfile.
 */
#include "pdf/document/conformance/output_intent.h"

#include <lcms2.h>

#include <algorithm>
#include <memory>

#include "imaging/color/cmyk.h"

std::span<const DictionaryEntries> qvPDFDestOutputProfile::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &qvPDFDestOutputProfile::N>(1, "N", {.since = 13, .help = u"Colour components"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFOutputIntent::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFOutputIntent::Type>(1, "Type", {.since = 14, .help = u"Type"}),
      Key<Name, &qvPDFOutputIntent::S>(2, "S", {.since = 14, .help = u"Standard"}),
      Key<String, &qvPDFOutputIntent::OutputCondition>(3, "OutputCondition",
                                                       {.since = 14, .help = u"Device"}),
      Key<String, &qvPDFOutputIntent::OutputConditionIdentifier>(
          4, "OutputConditionIdentifier", {.always = true, .since = 14, .help = u"Its identifier"}),
      Key<String, &qvPDFOutputIntent::RegistryName>(
          5, "RegistryName", {.since = 14, .help = u"Where that is explained"}),
      Key<String, &qvPDFOutputIntent::Info>(6, "Info", {.since = 14, .help = u"About the device"}),
      Key<Object, &qvPDFOutputIntent::DestOutputProfile>(
          7, "DestOutputProfile",
          {.object_type = "DestOutputProfile", .since = 14, .help = u"Colour profile"}),
  };
  return keys;
}
// ---- The default -----------------------------------------------------------------------

namespace {

struct ProfileCloser {
  void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, ProfileCloser>;

Bytes WriteProfile(const Profile& profile) {
  if (!profile) return {};
  cmsSetProfileVersion(profile.get(), 2.1);  // the oldest standards allow no newer one
  cmsUInt32Number length = 0;
  // Without a buffer the call only tells the length; the second one below fills the bytes.
  if (!cmsSaveProfileToMem(profile.get(), nullptr, &length)) return {};
  Bytes bytes(length);
  if (!cmsSaveProfileToMem(profile.get(), bytes.data(), &length)) return {};
  // The date would make every copy another one.
  constexpr std::size_t date = 24;
  // Six numbers of 16 bits, high byte first: the year 0x07D0 = 2000, month 1, day 1, then the
  // time, whose six bytes are zero because the initializer ends early.
  constexpr std::uint8_t first_of_2000[12] = {0x07, 0xD0, 0, 1, 0, 1};
  std::copy(std::begin(first_of_2000), std::end(first_of_2000), bytes.begin() + date);
  return bytes;
}

struct TransformCloser {
  void operator()(void* transform) const { cmsDeleteTransform(transform); }
};

// The place of those inks among the colours that the eye can tell apart.
cmsInt32Number MeasureInks(const cmsUInt16Number in[], cmsUInt16Number out[], void* to_lab) {
  // Little CMS hands over inks from 0 to 65535, where the engine's conversion wants 0 to 1: 65535
  // becomes 1.0, full ink.
  constexpr double most = 65535;
  const qvRGB shown = qvCMYKToRGB(in[0] / most, in[1] / most, in[2] / most, in[3] / most);
  const double light[] = {shown.red, shown.green, shown.blue};
  cmsCIELab color;
  cmsDoTransform(to_lab, light, &color, 1);
  // The encoding must be that of version 2, in which a lightness of 100 is 0xFF00 and not 0xFFFF
  // as in version 4. The profile is written as 2.1, and readers would take the other numbers for
  // wrong colours.
  cmsFloat2LabEncodedV2(out, &color);
  // FALSE would end the sampling and leave the rest of the table unfilled.
  return TRUE;
}

}  // namespace

Bytes qvMakeScreenProfile() {
  return WriteProfile(Profile(cmsCreate_sRGBProfile()));
}

Bytes qvMakeGrayProfile() {
  // The curve of sRGB, as exponent, a, b, c and d: from d on it is (a * x + b) to that power,
  // below it c * x. So 0.5 gives about 0.214, and 0.04 gives about 0.0031.
  constexpr double as_on_screen[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
  const auto free_curve = [](cmsToneCurve* curve) { cmsFreeToneCurve(curve); };
  const std::unique_ptr<cmsToneCurve, decltype(free_curve)> curve(
      cmsBuildParametricToneCurve(nullptr, 4, as_on_screen));
  return curve ? WriteProfile(Profile(cmsCreateGrayProfile(cmsD50_xyY(), curve.get()))) : Bytes();
}

Bytes qvMakeInkProfile() {
  // Grid points for each ink. Four inks make 9 * 9 * 9 * 9 = 6561 points with three values each;
  // readers interpolate between them, so one step more enlarges the profile considerably.
  constexpr cmsUInt32Number steps = 9;
  const Profile screen(cmsCreate_sRGBProfile());
  const Profile lab(cmsCreateLab4Profile(nullptr));
  const Profile profile(cmsCreateProfilePlaceholder(nullptr));
  if (!screen || !lab || !profile) return {};
  const std::unique_ptr<void, TransformCloser> to_lab(
      cmsCreateTransform(screen.get(), TYPE_RGB_DBL, lab.get(), TYPE_Lab_DBL,
                         INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE));
  const auto free_table = [](cmsPipeline* table) { cmsPipelineFree(table); };
  const std::unique_ptr<cmsPipeline, decltype(free_table)> table(cmsPipelineAlloc(nullptr, 4, 3));
  cmsStage* const colors = cmsStageAllocCLut16bit(nullptr, steps, 4, 3, nullptr);
  if (!to_lab || !table || !colors) return {};
  // Calls MeasureInks once for each grid point, with the transform as its last argument, and
  // stores what it puts out.
  cmsStageSampleCLut16bit(colors, MeasureInks, to_lab.get(), 0);
  // The table takes the stage over and frees it together with itself.
  cmsPipelineInsertStage(table.get(), cmsAT_END, colors);

  const auto free_text = [](cmsMLU* text) { cmsMLUfree(text); };
  const std::unique_ptr<cmsMLU, decltype(free_text)> name(cmsMLUalloc(nullptr, 1));
  const std::unique_ptr<cmsMLU, decltype(free_text)> rights(cmsMLUalloc(nullptr, 1));
  cmsMLUsetASCII(name.get(), "en", "US", "Inks as the screen shows them");
  cmsMLUsetASCII(rights.get(), "en", "US", "No copyright, use freely");
  // Has to come before the tags are written, since Little CMS chooses by the version in which form
  // a tag is stored. That WriteProfile sets it again is too late for them.
  cmsSetProfileVersion(profile.get(), 2.1);
  // An input profile needs only the way from inks to Lab, and that is all there is here. Its class
  // is neither "prtr" nor "mntr", so qvIsProfileOfDevice turns it down as the profile of an output
  // intent.
  cmsSetDeviceClass(profile.get(), cmsSigInputClass);
  cmsSetColorSpace(profile.get(), cmsSigCmykData);
  cmsSetPCS(profile.get(), cmsSigLabData);
  cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, name.get());
  cmsWriteTag(profile.get(), cmsSigCopyrightTag, rights.get());
  cmsWriteTag(profile.get(), cmsSigMediaWhitePointTag, cmsD50_XYZ());
  cmsWriteTag(profile.get(), cmsSigAToB0Tag, table.get());
  return WriteProfile(profile);
}

// The first bytes of a profile; empty when it is none.
static std::string_view HeadOfProfile(ByteView profile) {
  constexpr std::size_t head = 128;
  if (profile.size() < head) return {};
  // Only a view: it is good as long as the caller's bytes are.
  const std::string_view text(reinterpret_cast<const char*>(profile.data()), head);
  return text.substr(36, 4) == "acsp" ? text : std::string_view();
}

bool qvDescribesColors(ByteView profile, int components) {
  const std::string_view head = HeadOfProfile(profile);
  if (head.empty()) return false;
  const std::string_view colors = head.substr(16, 4);
  // Whatever is neither CMYK nor GRAY counts as three components, Lab as well as RGB. A gray
  // profile with three components is refused.
  return components == (colors == "CMYK" ? 4 : colors == "GRAY" ? 1 : 3);
}

bool qvIsProfileOfDevice(qvPDFDestOutputProfile& profile, int part) {
  const qvPDFStreamBody* const body = profile.FindBody();
  const std::optional<Bytes> data = body ? body->GetData() : std::nullopt;
  if (!data || !qvDescribesColors(*data, profile.N)) return false;
  const std::string_view head = HeadOfProfile(*data);
  const std::string_view device = head.substr(12, 4);
  const std::string_view colors = head.substr(16, 4);
  // Byte 8 of the header is the major version. For part 1 a profile of version 2.1 passes and one
  // of 4.x doesn't; for the other parts both do.
  const int newest_version = part == 1 ? 2 : 4;
  return (device == "prtr" || device == "mntr") &&
         (colors == "CMYK" || colors == "RGB " || colors == "GRAY") && (*data)[8] <= newest_version;
}

qvRef<qvPDFOutputIntent> qvCreateDefaultOutputIntent() {
  Bytes bytes = qvMakeScreenProfile();
  if (bytes.empty()) return {};
  auto profile = qvMakeRef<qvPDFDestOutputProfile>();
  // Must agree with the colours of the profile, or qvDescribesColors would refuse the pair.
  profile->N = 3;
  profile->GetBody().SetData(std::move(bytes));
  auto intent = qvMakeRef<qvPDFOutputIntent>();
  intent->Type = "OutputIntent";
  intent->S = "GTS_PDFA1";
  intent->OutputConditionIdentifier = qvString::FromBytes("Custom");
  intent->Info = qvString::FromBytes("Unknown");
  intent->DestOutputProfile.Set(std::move(profile));
  return intent;
}
