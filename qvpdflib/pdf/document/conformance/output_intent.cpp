#include "pdf/document/conformance/output_intent.h"

#include <lcms2.h>

#include <algorithm>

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

static Bytes MakeScreenProfile() {
  const auto close = [](void* profile) { cmsCloseProfile(profile); };
  const std::unique_ptr<void, decltype(close)> profile(cmsCreate_sRGBProfile(), close);
  if (!profile) return {};
  cmsSetProfileVersion(profile.get(), 2.1);  // the oldest standards allow no newer one
  cmsUInt32Number length = 0;
  if (!cmsSaveProfileToMem(profile.get(), nullptr, &length)) return {};
  Bytes bytes(length);
  if (!cmsSaveProfileToMem(profile.get(), bytes.data(), &length)) return {};
  // The date would make every copy another one.
  constexpr std::size_t date = 24;
  constexpr std::uint8_t first_of_2000[12] = {0x07, 0xD0, 0, 1, 0, 1};
  std::copy(std::begin(first_of_2000), std::end(first_of_2000), bytes.begin() + date);
  return bytes;
}

qvRef<qvPDFOutputIntent> qvCreateDefaultOutputIntent() {
  Bytes bytes = MakeScreenProfile();
  if (bytes.empty()) return {};
  auto profile = qvMakeRef<qvPDFDestOutputProfile>();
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
