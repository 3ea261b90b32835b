/*
 * Turns a colour space as a document writes it, a name or an array, into a converter that yields
 * screen pixels. Find leads from a value to a space, and Get reads the content of that space when
 * it is first needed and keeps the result until Clear. Arrays go through ReadArray to a reader for
 * their family, which may call Find again for a base or an alternate, so reading can nest and even
 * come back to where it began. The setters build the same arrays that a file would hold and hand
 * them to ReadValue, so there is one way of reading for both. The colour methods at the end rest
 * on the converter and must cope with a space that has none.
 */
#include "colorspace/spaces/color_space.h"

#include <algorithm>
#include <array>

#include "colorspace/functions/function.h"
#include "colorspace/load.h"
#include "colorspace/nesting.h"
#include "colorspace/same_content.h"
#include "colorspace/spaces/color_profile.h"
#include "platform/lasting_work.h"

using Family = qvPDFColorSpace::Family;

namespace {

// One table serves both directions and the first match wins, so the order of its rows matters.
struct FamilyName {
  std::string_view name;
  Family family;
};

// The first name of a family is written; the short ones stand in inline pictures.
constexpr FamilyName family_names[] = {
    {"DeviceRGB", Family::DeviceRGB},
    {"DeviceCMYK", Family::DeviceCMYK},
    {"DeviceGray", Family::DeviceGray},
    {"CalRGB", Family::CalRGB},
    {"CalCMYK", Family::CalCMYK},
    {"CalGray", Family::CalGray},
    {"Lab", Family::Lab},
    {"ICCBased", Family::ICCBased},
    {"DeviceRGB", Family::ARGB},
    {"Separation", Family::Separation},
    {"Indexed", Family::Indexed},
    {"DeviceN", Family::DeviceN},
    {"Pattern", Family::Pattern},
    {"RGB", Family::DeviceRGB},
    {"CMYK", Family::DeviceCMYK},
    {"G", Family::DeviceGray},
    {"I", Family::Indexed},
};

std::string_view NameOf(Family family) {
  const auto* row = std::ranges::find(family_names, family, &FamilyName::family);
  return row != std::end(family_names) ? row->name : std::string_view();
}

// ARGB never comes out of here: its row has the name DeviceRGB, which an earlier row answers. The
// constructor has to set that family itself.
Family FamilyOf(std::string_view name) {
  const auto* row = std::ranges::find(family_names, name, &FamilyName::name);
  return row != std::end(family_names) ? row->family : Family::Unknown;
}

// Null for the spaces that need to know more than their name.
qvColorConverterRef PlainConverter(Family family) {
  // The Cal families share the device converters, so that they still paint when all that is known
  // is their name. Lab, profiles, indexes, inks and patterns get null.
  switch (family) {
    case Family::DeviceRGB:
    case Family::CalRGB:
      return qvRGBConverter();
    case Family::DeviceCMYK:
    case Family::CalCMYK:
      return qvCMYKConverter();
    case Family::DeviceGray:
    case Family::CalGray:
      return qvGrayConverter();
    case Family::ARGB:
      return qvARGBConverter();
    default:
      return {};
  }
}

// Resources may say what the device spaces really mean there.
qvPDFColorSpace* FindDefault(Family family, const qvResourceMap& resources) {
  // Just these three have a default to look for; any other family leaves with null before the
  // lookup. That also guarantees that the plain converter below exists.
  const std::string_view name = family == Family::DeviceRGB    ? "DefaultRGB"
                                : family == Family::DeviceCMYK ? "DefaultCMYK"
                                : family == Family::DeviceGray ? "DefaultGray"
                                                               : "";
  if (name.empty()) return nullptr;
  auto* space = dynamic_cast<qvPDFColorSpace*>(resources.Lookup(name, ResourceType::ColorSpace));
  const qvColorConverterRef plain = PlainConverter(family);
  // A default is taken only if it has as many components as the device space it replaces, since
  // the colours in the page are written for that number. A DefaultRGB with four components is
  // passed over.
  return space && space->GetConverter() && space->GetConverter()->GetCount() == plain->GetCount()
             ? space
             : nullptr;
}

// Never counted, so that threads can share it, and read before anybody else sees it.
class ConstantColorSpace : public qvPDFColorSpace {
 public:
  // Asking for the family makes the details be read here, so that later calls, from whatever
  // thread, find them there and write nothing.
  explicit ConstantColorSpace(Family family) : qvPDFColorSpace(family) { GetFamily(); }
  void AddRef() override {}
  // Never 0, so a caller that goes by the count doesn't take the object for finished.
  int Release() override { return 1; }
};

}  // namespace

// ---- Finding and making them -------------------------------------------------------

qvPDFColorSpace::qvPDFColorSpace(Family family) {
  // The name is the whole content; Get derives family and converter from it when asked.
  SetBareValue(qvVariant::Name(NameOf(family)));
  // ARGB is written as DeviceRGB, and reading that back would give three components instead of
  // four. So its details are set by hand and marked as there, which keeps Get from reading the
  // name.
  if (family != Family::ARGB) return;
  details_ = {.family = family, .converter = PlainConverter(family)};
  has_details_.SetThere();
}

qvPDFColorSpace& qvPDFColorSpace::Device(Family family) {
  // They live as long as the process: its last objects may still ask for them.
  static ConstantColorSpace& rgb = *new ConstantColorSpace(Family::DeviceRGB);
  static ConstantColorSpace& cmyk = *new ConstantColorSpace(Family::DeviceCMYK);
  static ConstantColorSpace& gray = *new ConstantColorSpace(Family::DeviceGray);
  static ConstantColorSpace& argb = *new ConstantColorSpace(Family::ARGB);
  static ConstantColorSpace& pattern = *new ConstantColorSpace(Family::Pattern);
  switch (family) {
    case Family::DeviceRGB:
      return rgb;
    case Family::DeviceCMYK:
      return cmyk;
    case Family::ARGB:
      return argb;
    case Family::Pattern:
      return pattern;
    // CalGray ends here as well, and so would any family without a constant; Find sorts those out
    // before it asks.
    default:
      return gray;
  }
}

// A name is tried as an entry of the resources first, then as a family that a default may replace,
// and last as a constant device space. "G" thus becomes DefaultGray if the resources have a
// fitting one, else the shared gray. Null for a name that is unknown or says too little by itself,
// such as Lab.
qvRef<qvPDFColorSpace> qvPDFColorSpace::Find(const qvVariant& value, qvPDFSource* source,
                                             const qvResourceMap* resources) {
  if (value.IsName()) {
    if (resources) {
      if (auto* named = dynamic_cast<qvPDFColorSpace*>(
              resources->Lookup(value.Bytes(), ResourceType::ColorSpace)))
        return qvRef<qvPDFColorSpace>(named);
    }
    const Family family = FamilyOf(value.Bytes());
    if (qvPDFColorSpace* meant = resources ? FindDefault(family, *resources) : nullptr)
      return qvRef<qvPDFColorSpace>(meant);
    // Pattern is named apart because it has no plain converter, yet is complete as a bare name.
    if (family == Family::Pattern || (family != Family::Unknown && PlainConverter(family)))
      return qvRef<qvPDFColorSpace>(&Device(family == Family::CalCMYK  ? Family::DeviceCMYK
                                            : family == Family::CalRGB ? Family::DeviceRGB
                                                                       : family));
    return {};
  }
  // What isn't a name, such as an array, is loaded as an object of its own.
  return qvLoadPart<qvPDFColorSpace>(value, source, "ColorSpace");
}

// The highest is the last index, not the number of colours: 3 over an RGB base needs a table of 4
// * 3 = 12 bytes. The base must not be null.
void qvPDFColorSpace::SetIndexed(qvRef<qvPDFColorSpace> base, int highest, std::string_view table) {
  ReadValue(qvVariant::Array({qvVariant::Name("Indexed"), base->AsValue(),
                              qvVariant::Integer(highest), qvVariant::ByteString(table)}));
}

// A single ink is written as a Separation with a bare name; any other number, even none, as
// DeviceN with an array of names. ReadInks accepts both forms. The base must not be null.
void qvPDFColorSpace::SetInks(std::span<const std::string> names, qvRef<qvPDFColorSpace> base,
                              qvRef<qvPDFFunction> tints) {
  CVariantArray inks;
  for (const std::string& name : names)
    inks.Add(qvVariant::Name(name));
  const bool is_single = names.size() == 1;
  ReadValue(qvVariant::Array({qvVariant::Name(is_single ? "Separation" : "DeviceN"),
                              is_single ? inks[0] : qvVariant::Array(inks), base->AsValue(),
                              qvVariant::Object(std::move(tints))}));
}

// Lab gets its white alone, so its a and b keep the range from -100 to 100 that MakeCalibrated
// starts with.
void qvPDFColorSpace::SetCalibrated(Family family, const qvCalibration& calibration) {
  qvDictionary dictionary{{"WhitePoint", qvVariant::ArrayOfDoubles(calibration.white)}};
  if (family == Family::CalGray) {
    dictionary.Set("Gamma", qvVariant::Double(calibration.gamma[0]));
  } else if (family == Family::CalRGB) {
    dictionary.Set("Gamma", qvVariant::ArrayOfDoubles(calibration.gamma));
    dictionary.Set("Matrix", qvVariant::ArrayOfDoubles(calibration.matrix));
  }
  ReadValue(qvVariant::Array(
      {qvVariant::Name(NameOf(family)), qvVariant::Dictionary(std::move(dictionary))}));
}

// The base stays in the details but gives the pattern no converter, so such a space has no
// components of its own.
void qvPDFColorSpace::SetPattern(qvRef<qvPDFColorSpace> base) {
  ReadValue(qvVariant::Array({qvVariant::Name("Pattern"), base->AsValue()}));
}

bool qvPDFColorSpace::IsSameResource(const qvPDFResource& other) const {
  return qvIsSameContent(*this, other);
}

// ---- Reading -----------------------------------------------------------------------

void qvPDFColorSpace::Clear() {
  // The mark and the details go together; with the mark left standing, Get would hand out the
  // emptied details as if they had been read.
  qvPDFResource::Clear();
  has_details_.Reset();
  details_ = {};
}

// A space that is just a name is written as that name, others as a reference to this object. The
// shared constants are all names, so nothing comes to hold them by reference.
qvVariant qvPDFColorSpace::AsValue() {
  return GetContent().IsName() ? GetContent() : qvVariant::Object(qvRef<qvPDFObjBase>(this));
}

qvVariant qvPDFColorSpace::Resolve(const qvVariant& value) const {
  return GetSource() ? GetSource()->Resolve(value) : value;
}

// The reference leads into this object and its content changes with Clear. Null or empty members
// are a normal result, for a space that can't be read.
const qvPDFColorSpace::Details& qvPDFColorSpace::Get() const {
  static const Details unknown;
  if (has_details_.IsThere(*this)) return details_;
  const qvNesting nesting;
  // Reading a base can lead back to this very space. The inner call then gets the empty details
  // instead of going round without end, and nothing is kept from it.
  if (is_being_read_ || !nesting) return unknown;
  const qvLastingWork lasting;
  const qvLostReads lost(GetSource());
  is_being_read_ = true;
  if (const CVariantArray* array = GetContent().GetArray()) {
    Details details;
    if (!array->IsEmpty()) ReadArray(*array, details);
    // One that stands on itself must not hold itself.
    if (details.base && !details.converter && !details.base->GetConverter()) details.base = {};
    details_ = std::move(details);
  } else {
    // A bare name needs no further reading; an unknown one ends with no converter.
    details_.family = FamilyOf(GetContent().Bytes());
    details_.converter = PlainConverter(details_.family);
  }
  is_being_read_ = false;
  // Marked only once the details are whole, since from then on calls return them without a further
  // look. Whether reads were lost on the way is passed along.
  has_details_.SetThere(bool(lost));
  return details_;
}

// Null if the value is no dictionary; ReadArray then falls back on the plain converter of the
// family, if it has one.
qvColorConverterRef qvPDFColorSpace::MakeCalibrated(Family family, const qvVariant& value) const {
  const qvVariant resolved = Resolve(value);
  const qvDictionary* keys = resolved.GetDictionary();
  if (!keys) return {};
  // Overwrites the defaults only with what is there. A plain number fills the first place, as
  // CalGray gives its Gamma; an array must be long enough for all places and is otherwise ignored,
  // while surplus numbers are dropped.
  const auto read = [&](std::string_view name, std::span<double> numbers) {
    const qvVariant found = Resolve((*keys)[name]);
    if (found.IsNumber()) numbers[0] = found.ToDouble();
    const CVariantArray* const array = found.GetArray();
    if (!array || array->GetCount() < numbers.size()) return;
    for (std::size_t i = 0; i < numbers.size(); ++i)
      numbers[i] = Resolve((*array)[i]).ToDouble();
  };
  qvCalibration calibration;
  read("WhitePoint", calibration.white);
  // One place for gray, so that an array of a single number is long enough too.
  read("Gamma", std::span(calibration.gamma, family == Family::CalGray ? 1 : 3));
  read("Matrix", calibration.matrix);
  if (family == Family::CalGray) return qvCalGrayConverter(calibration);
  if (family == Family::CalRGB) return qvCalRGBConverter(calibration);
  double ab[] = {-100, 100, -100, 100};
  read("Range", ab);
  return qvLabConverter(calibration, {static_cast<float>(ab[0]), static_cast<float>(ab[1])},
                        {static_cast<float>(ab[2]), static_cast<float>(ab[3])});
}

// The array must not be empty; Get checks that. The family is set before anything can fail, so it
// is known even without a converter. Cases that break rather than return go on to the plain
// converter, as does an array that holds just a device name.
void qvPDFColorSpace::ReadArray(const CVariantArray& array, Details& details) const {
  details.family = FamilyOf(Resolve(array[0]).Bytes());
  switch (details.family) {
    case Family::CalRGB:
    case Family::CalGray:
    case Family::Lab:
      if (array.GetCount() > 1) details.converter = MakeCalibrated(details.family, array[1]);
      if (details.converter) return;
      break;
    case Family::ICCBased:
      if (array.GetCount() > 1) ReadProfile(array[1], details);
      return;
    case Family::Indexed:
      return ReadIndexed(array, details);
    case Family::Separation:
    case Family::DeviceN:
      return ReadInks(array, details);
    case Family::Pattern:
      if (array.GetCount() > 1) details.base = Find(array[1], GetSource());
      return;
    default:
      break;
  }
  details.converter = PlainConverter(details.family);
}

// Tries three sources in turn: the profile itself, the Alternate, and the device space with the
// same number of components. Without a usable N nothing is tried, as no source could be checked
// against it.
void qvPDFColorSpace::ReadProfile(const qvVariant& stream, Details& details) const {
  const auto profile = qvLoadPart<qvPDFCoreObject>(stream, GetSource(), "ColorProfile");
  if (!profile) return;
  const int count = Resolve(profile->Get("N")).ToInteger();
  if (count < 1 || count > 4) return;
  const auto component_count = static_cast<std::size_t>(count);
  // A stream that was loaded as a profile keeps its converter for all spaces that share it. One
  // that was read as something else is decoded for this space alone.
  const auto* known = dynamic_cast<const qvPDFColorProfile*>(profile.get());
  details.converter = known ? known->GetConverter(component_count)
                            : qvPDFColorProfile::MakeConverter(*profile, component_count);
  if (details.converter) return;
  if (const auto alternate = Find(Resolve(profile->Get("Alternate")), GetSource());
      alternate && alternate->GetNumComponents() == count) {
    details.converter = alternate->GetConverter();
  } else {
    details.converter = PlainConverter(count == 1   ? Family::DeviceGray
                                       : count == 3 ? Family::DeviceRGB
                                                    : Family::DeviceCMYK);
    // Two components have no device space: the choice above gives CMYK for them, whose four don't
    // match, so the space ends without a converter.
    if (details.converter->GetCount() != component_count) details.converter = {};
  }
}

void qvPDFColorSpace::ReadIndexed(const CVariantArray& array, Details& details) const {
  if (array.GetCount() < 4) return;
  details.base = Find(array[1], GetSource());
  // Held to what a byte can index, and set even if the base turns out to be unusable.
  details.highest = std::clamp(Resolve(array[2]).ToInteger(), 0, 255);
  if (!details.base || !details.base->GetConverter()) return;
  Bytes table;
  const qvVariant text = Resolve(array[3]);
  // The table may be a string or a stream. If neither gives data it stays empty, and the converter
  // is asked for all the same.
  if (text.IsString()) {
    table.assign(text.Bytes().begin(), text.Bytes().end());
  } else if (const auto stream =
                 qvLoadPart<qvPDFCoreObject>(array[3], GetSource(), "PDFCoreObject");
             stream && stream->FindBody()) {
    table = stream->FindBody()->GetData().value_or(Bytes());
  }
  details.converter = qvIndexedConverter(*details.base->GetConverter(), table, details.highest);
}

// The names are collected before base and function are looked at, so PaintsNothing can answer even
// if no converter comes about. A Separation has one name in place of the list.
void qvPDFColorSpace::ReadInks(const CVariantArray& array, Details& details) const {
  if (array.GetCount() < 4) return;
  const qvVariant names = Resolve(array[1]);
  if (const CVariantArray* list = names.GetArray()) {
    for (const qvVariant& name : *list)
      details.inks.emplace_back(Resolve(name).Bytes());
  } else {
    details.inks.emplace_back(names.Bytes());
  }
  details.base = Find(array[2], GetSource());
  const auto tints = qvLoadPart<qvPDFFunction>(array[3], GetSource(), "Function");
  // More inks than a converter may have components leave the space without one.
  if (details.base && tints && details.inks.size() <= qvColorConverter::most_components)
    details.converter =
        qvInkConverter(details.inks.size(), details.base->GetConverter(), tints->Prepare());
}

// ---- Colours -----------------------------------------------------------------------

int qvPDFColorSpace::GetNumComponents() const {
  // -1 without a converter, as for patterns, so users must check before they take it for a size.
  return GetConverter() ? static_cast<int>(GetConverter()->GetCount()) : -1;
}

bool qvPDFColorSpace::GetRange(int component, float& low, float& high) const {
  // With no converter the count is -1, so every component fails here and the converter below is
  // never null. The results are left alone on failure.
  if (component < 0 || component >= GetNumComponents()) return false;
  const qvInterval range = GetConverter()->GetRange(static_cast<std::size_t>(component));
  low = range.low;
  high = range.high;
  return true;
}

std::vector<float> qvPDFColorSpace::GetInitialColor() const {
  std::vector<float> color(static_cast<std::size_t>(std::max(GetNumComponents(), 0)));
  const Family family = GetFamily();
  const bool is_ink = family == Family::Separation || family == Family::DeviceN;
  // Inks start at full strength, everything else at 0 or the nearest value in its range: a
  // component from 20 to 100 starts at 20.
  for (std::size_t i = 0; i < color.size(); ++i)
    color[i] = is_ink ? 1 : GetConverter()->GetRange(i).Hold(0);
  // Four components that aren't inks start as 0, 0, 0, 1, which is black in CMYK.
  if (color.size() == 4 && !is_ink) color[3] = 1;
  return color;
}

bool qvPDFColorSpace::PaintsNothing() const {
  // The first test is needed because all_of is true for an empty list, and a space without inks
  // does paint.
  return !GetInks().empty() &&
         std::ranges::all_of(GetInks(), [](const std::string& ink) { return ink == "None"; });
}

// Too few components give no_color; surplus ones are ignored. The swap also drops the opaque top
// byte: the pixel 0xFFFF8000 becomes 0x000080FF.
std::uint32_t qvPDFColorSpace::ToColorRef(std::span<const float> components) const {
  if (!GetConverter() || components.size() < GetConverter()->GetCount()) return no_color;
  std::uint32_t pixel = 0;
  GetConverter()->ConvertColors(components.data(), {&pixel, 1});
  return qvSwapRedAndBlue(pixel);
}

// Here a component is a byte that stands for its whole range, so 255 in an RGB space means what
// 1.0 means above.
std::uint32_t qvPDFColorSpace::ToColorRef(std::span<const std::uint8_t> components) const {
  if (!GetConverter() || components.size() < GetConverter()->GetCount()) return no_color;
  std::uint32_t pixel = 0;
  GetConverter()->ConvertBytes(components.data(), {&pixel, 1});
  return qvSwapRedAndBlue(pixel);
}
