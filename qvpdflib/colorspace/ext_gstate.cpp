/*
 * Works out those entries of graphics states and soft masks that need more than a plain member:
 * backdrops, blend modes and transfer functions. TableOf samples a transfer function into 256
 * bytes; a mask hands out one such table, while a state joins three of them to curves and keeps
 * these in transfer_. SetTransfer goes the other way and writes curves as sampled functions. What
 * can't be used falls back to black, to Normal, or to no change of colour.
 */
#include "colorspace/ext_gstate.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "colorspace/load.h"
#include "colorspace/same_content.h"

// ---- Soft masks ----------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFMask::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFMask;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Self::Type>(1, "Type", {.since = 14, .help = u"Kind of object"}),
      Key<Name, &Self::S>(2, "S", {.since = 14, .help = u"Alpha or Luminosity"}),
      Key<Object, &Self::G>(
          3, "G", {.object_type = "Image", .since = 14, .help = u"The form that is the mask"}),
      Key<Reals, &Self::BC>(4, "BC", {.since = 14, .help = u"Colour below the form"}),
      Key<Value, &Self::TR>(5, "TR", {.since = 14, .help = u"From values to opacity"}),
  };
  return keys;
}

// A backdrop needs a form, a group with a colour space, and BC; where one is missing the result is
// 0, which is black.
std::uint32_t qvPDFMask::GetBackdrop() const {
  const qvPDFImage* const form = G.Get();
  const auto group = form ? form->GetGroup() : std::nullopt;
  if (!group || !group->space || BC.IsEmpty()) return 0;
  const std::vector<float> color(BC.begin(), BC.end());
  const std::uint32_t backdrop = group->space->ToColorRef(color);
  // The marker for a colour that can't be converted must not get out as if it were a colour.
  return backdrop != qvPDFColorSpace::no_color ? backdrop : 0;
}

// Empty for the identity, and for what is no such function.
static std::vector<std::uint8_t> TableOf(const qvVariant& link, qvPDFSource* source) {
  // Resolved just to look at its kind; the loader below gets the link itself. Any name, such as
  // Identity, gives an empty table.
  const qvVariant value = source ? source->Resolve(link) : link;
  if (value.IsEmpty() || value.IsName()) return {};
  const auto function = qvLoadPart<qvPDFFunction>(link, source, "Function");
  const qvFunctionRef program = function ? function->Prepare() : nullptr;
  // A table of bytes can stand for one input and one output and nothing else.
  if (!program || program->GetInputCount() != 1 || program->GetOutputCount() != 1) return {};
  std::array<float, 256> places;
  // Spreads the byte values over 0 to 1: 0 stays 0, 51 becomes 0.2 and 255 becomes 1. All 256 are
  // then evaluated in one call.
  for (std::size_t i = 0; i < places.size(); ++i)
    places[i] = static_cast<float>(i) / 255;
  std::array<float, 256> results;
  program->Evaluate(places.data(), results.data(), places.size());
  std::vector<std::uint8_t> table(results.size());
  std::ranges::transform(results, table.begin(), qvByteOf);
  return table;
}

// Made anew at each call, unlike the curves of a state, so keep the result while a mask is drawn.
std::vector<std::uint8_t> qvPDFMask::GetTransfer() const {
  return TableOf(TR, GetSource());
}

// ---- States --------------------------------------------------------------------------

std::span<const DictionaryEntries> qvPDFExtGState::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFExtGState;
  // The standard values must agree with the initial values in the header, such as 10 for ML. TR
  // and TR2 have no row, so the transfer methods reach them by name through Get and Set.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Self::Type>(1, "Type", {.help = u"Kind of object"}),
      Key<Real, &Self::LW>(2, "LW", {.standard = 1, .since = 13, .help = u"Line width"}),
      Key<Integer, &Self::LC>(3, "LC", {.since = 13, .help = u"Ends of lines"}),
      Key<Integer, &Self::LJ>(4, "LJ", {.since = 13, .help = u"Corners of lines"}),
      Key<Real, &Self::ML>(5, "ML", {.standard = 10, .since = 13, .help = u"Longest corner"}),
      Key<Values, &Self::D>(6, "D", {.since = 13, .help = u"Dashes"}),
      Key<Values, &Self::Font>(7, "Font", {.since = 13, .help = u"Font and size"}),
      Key<Real, &Self::CA>(8, "CA", {.standard = 1, .since = 14, .help = u"Opacity of lines"}),
      Key<Real, &Self::ca>(9, "ca", {.standard = 1, .since = 14, .help = u"Opacity of areas"}),
      Key<Value, &Self::BM>(10, "BM", {.since = 14, .help = u"Blend mode"}),
      Key<Object, &Self::SMask>(11, "SMask",
                                {.object_type = "Mask", .since = 14, .help = u"Soft mask"}),
      Key<Boolean, &Self::AIS>(12, "AIS", {.since = 14, .help = u"Opacity is shape"}),
      Key<Boolean, &Self::TK>(13, "TK",
                              {.standard = 1, .since = 14, .help = u"Letters replace each other"}),
      Key<Boolean, &Self::SA>(14, "SA", {.help = u"Thin lines are adjusted"}),
      Key<Boolean, &Self::OP>(15, "OP", {.help = u"Lines are overprinted"}),
      Key<Boolean, &Self::op>(16, "op", {.since = 13, .help = u"Areas are overprinted"}),
      Key<Integer, &Self::OPM>(17, "OPM", {.since = 13, .help = u"How 0 is overprinted"}),
  };
  return keys;
}

bool qvPDFExtGState::IsSameResource(const qvPDFResource& other) const {
  // Null when the other resource is of another class, which makes the two different.
  const auto* state = dynamic_cast<const qvPDFExtGState*>(&other);
  return state && state->ca == ca && state->CA == CA && state->GetBlendMode() == GetBlendMode() &&
         qvIsSameContent(*this, other);
}

// One function for all colours, or one each for red, green, blue and gray.
static std::shared_ptr<const qvColorCurves> MakeCurves(const qvVariant& link, qvPDFSource* source) {
  const qvVariant value = source ? source->Resolve(link) : link;
  const CVariantArray* const each = value.GetArray();
  // Fewer than three functions can't serve red, green and blue, and count as no change. A fourth,
  // for gray, is not read.
  if (each && each->GetCount() < 3) return nullptr;
  qvColorCurves curves;
  bool changes = false;
  std::size_t index = 0;
  for (auto* const curve : {&curves.red, &curves.green, &curves.blue}) {
    const std::vector<std::uint8_t> table = TableOf(each ? (*each)[index++] : link, source);
    // The curve begins as the identity, and an empty table leaves it so. The comparison has to
    // come before the copy, while the curve still holds the identity to compare with.
    std::iota(curve->begin(), curve->end(), 0);
    changes = changes || (!table.empty() && !std::ranges::equal(table, *curve));
    std::ranges::copy(table, curve->begin());
  }
  return changes ? std::make_shared<const qvColorCurves>(curves) : nullptr;
}

std::optional<std::shared_ptr<const qvColorCurves>> qvPDFExtGState::GetTransfer() const {
  // TR2 wins where both are there.
  const qvVariant& value = Get("TR2").IsEmpty() ? Get("TR") : Get("TR2");
  if (value.IsEmpty()) return std::nullopt;
  // A null result is kept too, because the optional then holds a value. It stays until SetTransfer
  // replaces it.
  if (!transfer_) transfer_ = MakeCurves(value, GetSource());
  return transfer_;
}

void qvPDFExtGState::SetTransfer(const std::shared_ptr<const qvColorCurves>& curves) {
  transfer_ = curves;
  if (!curves) {
    // A name reads back as an empty table, and so as no change.
    Set("TR", qvVariant::Name("Identity"));
    return;
  }
  CVariantArray functions;
  // Green has the largest share in gray.
  for (const auto& curve : {curves->red, curves->green, curves->blue, curves->green}) {
    const auto function = qvMakeRef<qvPDFFunction>();
    // One sample for each byte value over 0 to 1 puts sample i at i / 255, just where TableOf asks
    // for it.
    function->SetFromDescription({.FunctionType = 0,
                                  .BitsPerSample = 8,
                                  .Domain = {0, 1},
                                  .Range = {0, 1},
                                  .Size = {256},
                                  .data = {curve.begin(), curve.end()}});
    functions.Add(qvVariant::Object(function));
  }
  Set("TR", qvVariant::Array(std::move(functions)));
}

void qvPDFExtGState::SetOpacity(double stroke, double fill) {
  CA = stroke;
  ca = fill;
  Set("CA", qvVariant::Double(stroke));
  Set("ca", qvVariant::Double(fill));
  SetKeyModified("CA");
  SetKeyModified("ca");
}

// By the numbers of BlendMode.
static constexpr std::array<std::string_view, 16> blend_modes{
    "Normal",     "Multiply",   "Screen",    "Overlay",   "Darken",     "Lighten",
    "ColorDodge", "ColorBurn",  "HardLight", "SoftLight", "Difference", "Exclusion",
    "Hue",        "Saturation", "Color",     "Luminosity"};

BlendMode qvPDFExtGState::GetBlendMode() const {
  const qvVariant value = GetSource() ? GetSource()->Resolve(BM) : BM;
  // A single name is wrapped so that one loop serves both forms.
  const CVariantArray single{value};
  const CVariantArray* const names = value.GetArray();
  for (const qvVariant& name : names ? *names : single) {
    const auto* known = std::ranges::find(blend_modes, name.Bytes());
    // The place in the list is the number of the mode: for an array of Foo and Multiply, Foo is
    // passed over and Multiply gives 1.
    if (known != blend_modes.end()) return static_cast<BlendMode>(known - blend_modes.begin());
  }
  return BlendMode::Normal;
}

void qvPDFExtGState::SetBlendMode(BlendMode mode) {
  // The mode is used as an index unchecked, so it must be one of the sixteen in the list.
  BM = qvVariant::Name(blend_modes[static_cast<std::size_t>(mode)]);
  SetKeyModified("BM");
}
