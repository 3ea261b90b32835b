/*
 * Turns the entries of a shading into a program that paints, and takes single and average colours
 * from it. Painting and both kinds of colour go through Prepare, which has MakeProgram choose a
 * plane, gradient or mesh by the type and keeps the result with its colour ramp for later calls. A
 * pixel of 0 means throughout that nothing was painted there; the background, the box and the
 * averages rely on it.
 */
#include "colorspace/shadings/shading.h"

#include <algorithm>
#include <cstdlib>

#include "colorspace/images/image.h"
#include "colorspace/load.h"
#include "colorspace/same_content.h"
#include "platform/page_work.h"

std::span<const DictionaryEntries> qvPDFShading::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFShading;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &Self::ShadingType>(1, "ShadingType",
                                       {.since = 13, .help = u"Kind of the shading"}),
      Key<Value, &Self::ColorSpace>(2, "ColorSpace",
                                    {.since = 13, .help = u"What its colours mean"}),
      Key<Reals, &Self::Background>(3, "Background",
                                    {.since = 13, .help = u"Colour around the shading"}),
      Key<Reals, &Self::BBox>(4, "BBox", {.since = 13, .help = u"What the shading shows"}),
      Key<Boolean, &Self::AntiAlias>(5, "AntiAlias", {.since = 13, .help = u"Smooth edges"}),
      Key<Objects, &Self::Function>(6, "Function",
                                    {.object_type = "Function",
                                     .bare_single = true,
                                     .since = 13,
                                     .help = u"From places to colours"}),
      Key<Reals, &Self::Domain>(7, "Domain", {.since = 13, .help = u"Limits of the places"}),
      Key<Reals, &Self::Matrix>(8, "Matrix", {.since = 13, .help = u"Where the domain lies"}),
      Key<Reals, &Self::Coords>(9, "Coords", {.since = 13, .help = u"Where it begins and ends"}),
      Key<Values, &Self::Extend>(10, "Extend",
                                 {.since = 13, .help = u"Does it go on beyond its ends?"}),
      Key<Integer, &Self::BitsPerCoordinate>(11, "BitsPerCoordinate",
                                             {.since = 13, .help = u"Bits of a coordinate"}),
      Key<Integer, &Self::BitsPerComponent>(12, "BitsPerComponent",
                                            {.since = 13, .help = u"Bits of a component"}),
      Key<Integer, &Self::BitsPerFlag>(13, "BitsPerFlag",
                                       {.since = 13, .help = u"Bits that say where one joins"}),
      Key<Integer, &Self::VerticesPerRow>(14, "VerticesPerRow",
                                          {.since = 13, .help = u"Vertices in a row"}),
      Key<Reals, &Self::Decode>(15, "Decode", {.since = 13, .help = u"From samples to places"}),
  };
  return keys;
}

void qvPDFShading::Clear() {
  qvPDFResource::Clear();
  Reset();
}

bool qvPDFShading::IsSameResource(const qvPDFResource& other) const {
  return qvIsSameContent(*this, other);
}

// Begins by clearing, so entries that the description leaves empty do not keep older values.
void qvPDFShading::SetFromDescription(qvPDFShadingDescription description) {
  Clear();
  ShadingType = description.ShadingType;
  AntiAlias = description.AntiAlias;
  BitsPerCoordinate = description.BitsPerCoordinate;
  BitsPerComponent = description.BitsPerComponent;
  BitsPerFlag = description.BitsPerFlag;
  VerticesPerRow = description.VerticesPerRow;
  BBox = std::move(description.BBox);
  Matrix = std::move(description.Matrix);
  Background = std::move(description.Background);
  Coords = std::move(description.Coords);
  Decode = std::move(description.Decode);
  Domain = std::move(description.Domain);
  // Left out when both are false, which is what the PDF standard assumes for a missing entry.
  if (description.extends_start || description.extends_end)
    Extend = {qvVariant::Boolean(description.extends_start),
              qvVariant::Boolean(description.extends_end)};
  if (description.ColorSpace) ColorSpace = description.ColorSpace->AsValue();
  if (description.Function) Function.Add(std::move(description.Function));
  if (!description.data.empty()) GetBody().SetData(std::move(description.data));
}

// ---- Preparing -----------------------------------------------------------------------

qvRef<qvPDFColorSpace> qvPDFShading::GetColorSpace() const {
  return qvPDFColorSpace::Find(ColorSpace, GetSource());
}

const qvShadingRef& qvPDFShading::Prepare() const {
  if (!has_program_.IsThere(*this)) {
    const qvLostReads lost(GetSource());
    // MakeProgram sets a ramp just when there are functions, so an old one would otherwise colour
    // a shading that has none any more.
    ramp_.reset();
    program_ = MakeProgram();
    // A null program is kept too, so a shading that cannot be painted is not built again at each
    // call. If the page's time ran out, nothing is marked and the next call tries again.
    if (!qvPageWork::IsOver()) has_program_.SetThere(bool(lost));  // or it may lack something
  }
  return program_;
}

qvFunctionRef qvPDFShading::MakeFunction() const {
  std::vector<qvFunctionRef> functions;
  for (const qvVariant& value : Function.GetValues()) {
    const auto function = qvLoadPart<qvPDFFunction>(value, GetSource(), "Function");
    // A function that does not load leaves a null in its place, so the others keep their
    // positions.
    functions.push_back(function ? function->Prepare() : nullptr);
  }
  return qvJoinFunctions(std::move(functions));
}

void qvPDFShading::MakeRamp(const qvColorConverter& converter) const {
  const qvFunctionRef function = MakeFunction();
  // The ramp stays null unless there is one input and as many outputs as the colour space has
  // components; MakeProgram then gives up.
  if (!function || function->GetInputCount() != 1 ||
      function->GetOutputCount() != converter.GetCount())
    return;
  const bool is_mesh = ShadingType >= 4;
  const std::vector<qvInterval> domain = qvMakeIntervals(is_mesh ? Decode : Domain);
  // In a mesh the decode array holds the intervals of x and y first, so that of the ramp is number
  // 2. A missing one becomes the default interval.
  const std::size_t place = is_mesh ? 2 : 0;  // behind x and y
  ramp_ = std::make_shared<qvColorRamp>(*function, converter,
                                        place < domain.size() ? domain[place] : qvInterval());
}

qvShadingRef qvPDFShading::MakeProgram() const {
  const qvRef<qvPDFColorSpace> space = GetColorSpace();
  if (!space || !space->GetConverter()) return {};
  // Colours here depend on two coordinates, which a ramp cannot hold, so the function goes to the
  // program itself.
  if (ShadingType == 1) {
    const std::vector<qvInterval> domain = qvMakeIntervals(Domain);
    return qvMakePlaneShading({domain.size() > 0 ? domain[0] : qvInterval(),
                               domain.size() > 1 ? domain[1] : qvInterval()},
                              qvMakeMatrix(Matrix), MakeFunction(), space->GetConverter());
  }
  // Without functions a mesh has its colours in its data, and the ramp stays null. With functions
  // that make no ramp there is nothing to paint.
  if (!Function.IsEmpty()) {
    MakeRamp(*space->GetConverter());
    if (!ramp_) return {};
  }
  return ShadingType == 2 || ShadingType == 3 ? MakeGradient() : MakeMesh(space->GetConverter());
}

qvShadingRef qvPDFShading::MakeGradient() const {
  const bool is_radial = ShadingType == 3;
  const std::size_t count = is_radial ? 3 : 2;  // numbers of an end
  // Two points for an axial shading, so four numbers; two circles for a radial one, so six, with
  // the radius behind x and y. Further numbers are ignored.
  if (Coords.GetCount() < 2 * count) return {};
  qvShadingEnds ends{.extends_start = ExtendsStart(), .extends_end = ExtendsEnd()};
  std::copy_n(Coords.begin(), count, ends.start.begin());
  std::copy_n(Coords.begin() + static_cast<std::ptrdiff_t>(count), count, ends.end.begin());
  return is_radial ? qvMakeRadialShading(ends, ramp_) : qvMakeAxialShading(ends, ramp_);
}

qvShadingRef qvPDFShading::MakeMesh(const qvColorConverterRef& converter) const {
  // The range is checked before the cast below, so the kind is made from 4 to 7 and nothing else.
  if (ShadingType < 4 || ShadingType > 7 || !FindBody()) return {};
  const std::optional<Bytes> data = FindBody()->GetData();
  if (!data) return {};
  return qvMakeMeshShading(
      {static_cast<qvMeshData::Kind>(ShadingType), BitsPerCoordinate, BitsPerComponent, BitsPerFlag,
       VerticesPerRow, qvMakeIntervals(Decode), *data},
      ramp_, converter);
}

// ---- Colours -------------------------------------------------------------------------

void qvPDFShading::Paint(const qvMatrix& pixel_to_shading, int width, int height,
                         std::span<std::uint32_t> pixels, bool with_background) const {
  // Cleared before the sizes are checked, so the caller finds no old pixels even when nothing is
  // painted.
  std::ranges::fill(pixels, 0);
  if (width <= 0 || height <= 0 ||
      pixels.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height))
    return;
  const qvPixelArea area{width, height, pixels};
  if (Prepare()) program_->Paint(pixel_to_shading, area);
  // Comes before the box, which therefore cuts off the background too. Without a background the
  // replacement is 0 again and changes nothing.
  if (with_background) std::ranges::replace(pixels, 0u, GetBackgroundPixel());
  if (BBox.GetCount() != 4) return;
  const qvRectF box = qvMakeRect(BBox);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // Pixels are judged by their centres, (0.5, 0.5) for the first; centres exactly on the
      // border of the box stay.
      const qvPointF place = pixel_to_shading.Apply({x + 0.5f, y + 0.5f});
      if (place.x < box.left || place.x > box.right || place.y < box.top || place.y > box.bottom)
        area.Row(y)[x] = 0;
    }
  }
}

std::uint32_t qvPDFShading::GetBackgroundPixel() const {
  if (Background.IsEmpty()) return 0;
  const qvRef<qvPDFColorSpace> space = GetColorSpace();
  const std::vector<float> color(Background.begin(), Background.end());
  // The background must have as many numbers as the space has components, as the conversion reads
  // that many; otherwise there is none.
  if (!space || !space->GetConverter() || space->GetConverter()->GetCount() != color.size())
    return 0;
  std::uint32_t pixel = 0;
  space->GetConverter()->ConvertColors(color.data(), {&pixel, 1});
  return pixel;
}

std::uint32_t qvPDFShading::GetColorAt(qvPointF point) const {
  std::uint32_t pixel = 0;
  // The centre of the single pixel is (0.5, 0.5), so moving by the point less a half puts it
  // exactly on the point.
  Paint(qvMatrix::Translation(point.x - 0.5, point.y - 0.5), 1, 1, {&pixel, 1});
  // Pixels have red in the higher byte, while the returned colour has it in the lowest.
  return pixel != 0 ? qvSwapRedAndBlue(pixel) : no_color;
}

std::uint32_t qvPDFShading::GetAverageColor() const {
  // Stands in where there is nothing to average, such as a mesh whose colours are in its data. Its
  // three bytes are equal, so the order of red and blue does not matter.
  constexpr std::uint32_t gray = 0xA0A0A0;
  Prepare();
  std::vector<std::uint32_t> pixels;
  if (ramp_) {
    pixels.assign(ramp_->Pixels().begin(), ramp_->Pixels().end());
  } else if (ShadingType == 1 && program_) {
    // A few places all over the domain.
    constexpr int side = 16;
    const std::vector<qvInterval> domain = qvMakeIntervals(Domain);
    const qvInterval x = domain.size() > 0 ? domain[0] : qvInterval();
    const qvInterval y = domain.size() > 1 ? domain[1] : qvInterval();
    // Spreads 16 by 16 pixels over the domain. From 0 to 1 the centres run from 0.5 / 16 = 0.03125
    // to 15.5 / 16 = 0.96875, so the limits themselves are not sampled.
    const qvMatrix to_domain{(x.high - x.low) / side, 0, 0, (y.high - y.low) / side, x.low, y.low};
    pixels.resize(side * side);
    // The program expects a matrix that leads to the shading's space, so the shading's own matrix
    // follows the one to the domain.
    program_->Paint(to_domain.Then(qvMakeMatrix(Matrix)), {side, side, pixels});
  }
  std::uint64_t red = 0, green = 0, blue = 0, count = 0;
  for (const std::uint32_t pixel : pixels) {
    // Places left unpainted would darken the average.
    if (pixel == 0) continue;
    red += pixel >> 16 & 255;
    green += pixel >> 8 & 255;
    blue += pixel & 255;
    ++count;
  }
  // Division binds before the shifts, and these before the joining. Averages of red 200, green 100
  // and blue 50 give 0x3264C8, with red lowest as in GetColorAt.
  return count ? static_cast<std::uint32_t>(red / count | green / count << 8 | blue / count << 16)
               : gray;
}
