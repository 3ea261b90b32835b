/*
 * Turns the interpreter's colour spaces, functions, shadings, patterns and images into PDF
 * objects, and answers with the same object when the same thing is asked for again. The Get
 * methods look into a map first and build only what is missing there. They call each other: a
 * shading asks for its space and functions, and a tiling pattern has its cell written by a
 * qvPSContentWriter that comes back to this object for more. What is built is added to `charge`.
 * MovePatternsOfPages changes finished patterns in place, so it belongs after the last page
 * pattern is made, and once for each move.
 */
#include "import/postscript/job_resources.h"

#include <algorithm>
#include <cmath>

#include "core/filters/filters.h"
#include "import/postscript/content_writer.h"

namespace {

using SpaceFamily = qvPDFColorSpace::Family;

constexpr std::uint64_t bytes_of_a_resource = 1024;  // beside its data
// An Indexed space in PDF has at most 256 colours.
constexpr int highest_pdf_index = 255;

template <class To = double, class From>
qvArray<To> ArrayOfNumbers(const std::vector<From>& numbers) {
  qvArray<To> array;
  for (const From number : numbers)
    array.Add(number);
  return array;
}

qvArray<double> ArrayOfMatrix(const qvMatrix& m) {
  return {m.a, m.b, m.c, m.d, m.e, m.f};
}

// The procedures of a space are left out. Nearly all of them bend the values as a screen does, and
// where they come with no matrix of primaries, those of a screen are the best guess too.
qvCalibration CalibrationOf(const psColorSpace& space) {
  qvCalibration calibration{
      .gamma = {2.2, 2.2, 2.2},
      .matrix = {0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505}};
  const auto& m = space.MatrixABC;
  const auto& white = space.WhitePoint;
  // These are the Y of the three primaries. The identity, which PostScript takes where no matrix
  // is given, has m[1] = 0 and so counts as none.
  const bool has_primaries = m[1] > 0 && m[4] > 0 && m[7] > 0;
  if (has_primaries) std::ranges::copy(m, calibration.matrix);
  // The white of the job is taken only together with its own primaries, or where none are needed,
  // as for grey and Lab. Beside the matrix above it would tint the colours. PDF also demands a Y
  // of exactly 1 and positive X and Z.
  if ((has_primaries || space.components == 1 || space.lab_range) && white[0] > 0 &&
      white[1] == 1 && white[2] > 0)
    std::ranges::copy(white, calibration.white);
  return calibration;
}

// Needs a lab_range. Its first two numbers are for L, which in PDF always goes from 0 to 100, so
// only the four for a and b are written.
qvVariant DescribeLabSpace(const psColorSpace& space) {
  qvDictionary keys{{"WhitePoint", qvVariant::ArrayOfDoubles(CalibrationOf(space).white)},
                    {"Range", qvVariant::ArrayOfDoubles(std::span(*space.lab_range).subspan(2))}};
  return qvVariant::Array({qvVariant::Name("Lab"), qvVariant::Dictionary(std::move(keys))});
}

// Works on a space that already has its content: the dictionary at place 1 of the array is
// extended and the whole read again. A black of zeros is the default of PDF and is left out, and
// one with a negative part isn't allowed there.
void AddBlackPoint(qvPDFColorSpace& space, const std::array<double, 3>& black) {
  if (std::ranges::min(black) < 0 || std::ranges::max(black) == 0) return;
  qvVariant value = space.GetContent();
  (*value.GetArray())[1].GetDictionary()->Set("BlackPoint", qvVariant::ArrayOfDoubles(black));
  space.ReadValue(value);
}

bool HasLongTable(const psColorSpace& space) {
  return space.family == psColorFamily::Indexed && space.hival > highest_pdf_index;
}

// The fraction of the index is cut off, so who wants the nearest adds 0.5 first. With three
// components and a hival of 299, an index of 310 becomes 299 and gives the bytes 897 to 899. The
// table must hold components * (hival + 1) bytes.
ByteView ColorOfIndex(const psColorSpace& space, double index) {
  const auto count = static_cast<std::size_t>(space.base->components);
  const auto place = static_cast<std::size_t>(std::clamp<double>(index, 0, space.hival));
  return ByteView(space.lookup).subspan(place * count, count);
}

// Hands out the samples from left to right, row by row. Each row starts at a whole byte, so the
// bits that fill up its last byte are skipped, and a last row that is cut short is left out.
template <class Take>
void ForEachSample(const psSamples& samples, const Take& take) {
  const auto bits = static_cast<std::size_t>(samples.bits);
  const std::size_t row_bits =
      bits * static_cast<std::size_t>(samples.width) * static_cast<std::size_t>(samples.components);
  const std::size_t row_bytes = (row_bits + 7) / 8;
  for (ByteView rest = samples.bytes; rest.size() >= row_bytes; rest = rest.subspan(row_bytes)) {
    for (std::size_t bit = 0; bit < row_bits; bit += bits) {
      // The sample is taken from a window of 16 bits. Up to 8 bits, the byte is put into the upper
      // half: for the 2 bits at bit 4 of 0x36, 0x3600 >> 10 is 13, and its last two bits give 1.
      // Of 12 bits, the second sample starts at bit 12, so the window starts at byte 1 and the
      // shift is 16 - 12 - 4 = 0.
      const std::uint32_t word = bits > 8 ? qvGet16(rest, bit / 8) : rest[bit / 8] << 8u;
      take(word >> (16 - bits - bit % 8) & ((1u << bits) - 1));
    }
  }
}

// The short fields are compared first, the bytes last. Two images without a mask are alike in
// that, but one with a mask is never the same as one without.
bool IsSameImage(const psImageRecord& a, const psImageRecord& b) {
  const auto keys = [](const psImageRecord& one) {
    return std::tie(one.is_mask, one.Interpolate, one.Decode, one.space, one.samples->width,
                    one.samples->height, one.samples->bits);
  };
  const auto is_same = [](const auto& one, const auto& other) {
    return one == other || (one && other && one->width == other->width &&
                            one->height == other->height && one->bytes == other->bytes);
  };
  return keys(a) == keys(b) && is_same(a.samples, b.samples) && is_same(a.mask, b.mask);
}

}  // namespace

// The list of a content would take fonts for equal that are still empty, and compare each of
// thousands of masks with all others.
std::string_view qvPSJobResources::Enter(qvResourceMap& names,
                                         const qvRef<qvPDFResource>& resource) {
  // The name is given once and stays with the resource, so a second content enters it under the
  // same one. The counter runs through all types, and no number comes twice.
  if (resource->GetId().empty())
    resource->SetId(std::string(resource->GetKeyPrefix()) + std::to_string(++names_));
  if (!names.Knows(resource->GetId(), resource->GetResourceType())) {
    charge.Add(128);
    names.SetAt(resource->GetId(), resource);
  }
  return resource->GetId();
}

// ---- Colours ----

qvRef<qvPDFColorSpace> qvPSJobResources::GetColorSpace(const psColorSpaceRef& space) {
  using enum psColorFamily;
  const auto device = [](SpaceFamily family) {
    return qvRef<qvPDFColorSpace>(&qvPDFColorSpace::Device(family));
  };
  if (space->family == DeviceGray) return device(SpaceFamily::DeviceGray);
  if (space->family == DeviceRGB) return device(SpaceFamily::DeviceRGB);
  // CIEBasedDEFG has four components like CMYK, and its values are passed on as such.
  if (space->family == DeviceCMYK || space->family == CIEBasedDEFG)
    return device(SpaceFamily::DeviceCMYK);
  // Patterns have GetPatternSpace. Long tables have to be resolved beforehand, as MakeWritable
  // does for colours and MakeImage for samples.
  if (space->family == Pattern || HasLongTable(*space)) psThrowNotImplemented();
  // The base and the tint can be compared by address, because equal ones have already been brought
  // to one object by the same kind of lookup. The maps keep those objects alive.
  SpaceKey key{.family = space->family,
               .base = space->base ? GetColorSpace(space->base).get() : nullptr,
               .tint = space->tint ? GetFunction(space->tint).get() : nullptr,
               .lookup = space->lookup,
               .colorants = space->colorants,
               .white = space->WhitePoint,
               .black = space->BlackPoint,
               .matrix = space->MatrixABC,
               .lab_range = space->lab_range};
  if (const auto known = spaces_.find(key); known != spaces_.end()) return known->second;
  // Counted twice, since the key keeps a table and names of its own beside those given to the new
  // space.
  std::uint64_t size = bytes_of_a_resource + 2 * space->lookup.size();
  for (const std::string& name : space->colorants)
    size += 2 * (sizeof(name) + name.size());
  charge.Add(size);
  // The base was entered while the key was built, so MakeColorSpace finds it and doesn't build it
  // again.
  return spaces_.emplace(std::move(key), MakeColorSpace(*space)).first->second;
}

qvRef<qvPDFColorSpace> qvPSJobResources::MakeColorSpace(const psColorSpace& space) {
  using enum psColorFamily;
  auto made = qvMakeRef<qvPDFColorSpace>();
  if (space.family == Indexed) {
    made->SetIndexed(GetColorSpace(space.base), space.hival,
                     {reinterpret_cast<const char*>(space.lookup.data()), space.lookup.size()});
  } else if (space.family == Separation || space.family == DeviceN) {
    made->SetInks(space.colorants, GetColorSpace(space.base), GetFunction(space.tint));
  } else if (space.lab_range) {
    made->ReadValue(DescribeLabSpace(space));
    AddBlackPoint(*made, space.BlackPoint);
  } else {
    // What gets here is based on CIE: one component becomes CalGray, and the rest CalRGB, whose
    // calibration may be a guess.
    made->SetCalibrated(space.family == CIEBasedA ? SpaceFamily::CalGray : SpaceFamily::CalRGB,
                        CalibrationOf(space));
    AddBlackPoint(*made, space.BlackPoint);
  }
  return made;
}

// Colours that PDF can take come back unchanged. An index into a long table is looked up here, and
// an ink whose tint function can't be prepared gives way to its alternate. That one is checked in
// the same way, as it may be just as unusable.
psColor qvPSJobResources::MakeWritable(const psColor& color) {
  psColor below;
  if (HasLongTable(*color.space)) {
    below.space = color.space->base;
    for (const std::uint8_t value : ColorOfIndex(*color.space, color.values.at(0))) {
      // The number of values so far is the index of the component whose range is needed. A byte of
      // 128 becomes 0.502 in a range from 0 to 1, and 0.39 in one from -100 to 100.
      const auto [least, greatest] = below.space->RangeOf(below.values.size());
      below.values.push_back(static_cast<float>(std::lerp(least, greatest, value / 255.0)));
    }
  } else if (color.alternate && !GetFunction(color.space->tint)->Prepare()) {
    below = MakeWritable(*color.alternate);
  } else {
    return color;
  }
  // Only the colour below changes; an uncoloured pattern is still painted with it.
  below.pattern = color.pattern;
  return below;
}

qvRef<qvPDFColorSpace> qvPSJobResources::GetPatternSpace(const psColorSpaceRef& base) {
  const qvRef<qvPDFColorSpace> below = GetColorSpace(base);
  // An empty entry means that this base is asked for the first time. It is filled through the
  // reference, which a std::map keeps valid.
  qvRef<qvPDFColorSpace>& space = pattern_spaces_[below.get()];
  if (space) return space;
  space = qvMakeRef<qvPDFColorSpace>();
  space->SetPattern(below);
  return space;
}

// ---- Functions, shadings and patterns ----

qvRef<qvPDFFunction> qvPSJobResources::GetFunction(const psFunctionRef& function) {
  // Calculators are found by what they say, the other types by their reference. A job that sets
  // the same ink again brings a new tint procedure with the same text. Only if both give one
  // qvPDFFunction are their SpaceKeys equal.
  constexpr int calculator = 4;
  const auto find_or_make = [&](auto& all, auto key) {
    const auto known = all.find(key);
    if (known != all.end()) return known->second;
    // MakeFunction may come back here for the parts of a function and add to the same map. The new
    // entry goes in after it has returned.
    return all.emplace(std::move(key), MakeFunction(*function)).first->second;
  };
  if (function->FunctionType != calculator) return find_or_make(functions_, function);
  return find_or_make(calculators_,
                      CalculatorKey(function->data, function->Domain, function->Range));
}

// The parts are fetched with GetFunction, so functions that share a part also share its object.
qvRef<qvPDFFunction> qvPSJobResources::MakeFunction(const psFunction& f) {
  charge.Add(bytes_of_a_resource + 2 * f.data.size());
  qvPDFFunctionDescription description{.FunctionType = f.FunctionType,
                                       .BitsPerSample = f.BitsPerSample,
                                       .Order = f.Order,
                                       .N = f.N,
                                       .Domain = ArrayOfNumbers(f.Domain),
                                       .Range = ArrayOfNumbers(f.Range),
                                       .Encode = ArrayOfNumbers(f.Encode),
                                       .Decode = ArrayOfNumbers(f.Decode),
                                       .C0 = ArrayOfNumbers(f.C0),
                                       .C1 = ArrayOfNumbers(f.C1),
                                       .Bounds = ArrayOfNumbers(f.Bounds),
                                       .Size = ArrayOfNumbers<std::int32_t>(f.Size),
                                       .data = f.data};
  for (const psFunctionRef& part : f.Functions)
    description.Functions.push_back(GetFunction(part));
  auto made = qvMakeRef<qvPDFFunction>();
  made->SetFromDescription(std::move(description));
  return made;
}

qvRef<qvPDFShading> qvPSJobResources::GetShading(const psShadingRef& shading) {
  if (const auto known = shadings_.find(shading); known != shadings_.end()) return known->second;
  const psShading& s = *shading;
  charge.Add(bytes_of_a_resource + s.data.size());
  auto made = qvMakeRef<qvPDFShading>();
  made->SetFromDescription({.ShadingType = s.ShadingType,
                            .AntiAlias = s.AntiAlias,
                            .BitsPerCoordinate = s.BitsPerCoordinate,
                            .BitsPerComponent = s.BitsPerComponent,
                            .BitsPerFlag = s.BitsPerFlag,
                            .VerticesPerRow = s.VerticesPerRow,
                            .BBox = ArrayOfNumbers(s.BBox),
                            .Matrix = ArrayOfNumbers(s.Matrix),
                            .Background = ArrayOfNumbers(s.Background),
                            .Coords = ArrayOfNumbers(s.Coords),
                            .Decode = ArrayOfNumbers(s.Decode),
                            .Domain = ArrayOfNumbers(s.Domain),
                            .extends_start = s.extends_start,
                            .extends_end = s.extends_end,
                            .ColorSpace = GetColorSpace(s.ColorSpace),
                            .data = s.data});
  for (const psFunctionRef& function : s.Function) {
    made->Function.Add(GetFunction(function));
    // Thrown before the shading is entered into the map, so the next use of it fails here again
    // and doesn't get a half-made one.
    if (!GetFunction(function)->Prepare())
      psThrow(psErrorCode::RangeCheck, "The function of a shading can't be used.");
  }
  return shadings_[shading] = std::move(made);
}

qvRef<qvPDFPattern> qvPSJobResources::GetPattern(const psPatternRef& pattern,
                                                 const psPattern* cell) {
  // The cell is part of the key because the matrix of a pattern depends on where it is used. The
  // same pattern on a page and inside a cell makes two objects, of which MovePatternsOfPages moves
  // only the first.
  const std::pair key(pattern, cell);
  if (const auto known = patterns_.find(key); known != patterns_.end()) return known->second;
  charge.Add(bytes_of_a_resource);
  auto made = qvMakeRef<qvPDFPattern>();
  made->Matrix = ArrayOfMatrix(pattern->matrix);
  if (pattern->shading) {
    made->PatternType = 2;
    made->Shading.Set(GetShading(pattern->shading));
    return patterns_[key] = std::move(made);
  }
  const qvRectF& box = pattern->BBox;
  // Type 2 has no colours of its own and gets one with each use, through the space from
  // GetPatternSpace.
  made->PaintType = pattern->is_colored ? 1 : 2;
  made->TilingType = pattern->TilingType;
  // `top` is the smaller y here, so these are the lower left and the upper right corner, in the
  // order of PDF.
  made->BBox = {box.left, box.top, box.right, box.bottom};
  made->XStep = pattern->XStep;
  made->YStep = pattern->YStep;
  // The writer is told the pattern whose cell it writes, for the key of any pattern used inside.
  // This one is entered only after its cell is complete.
  qvPSContentWriter writer(*this, pattern.get());
  for (const psOutputRecord& record : pattern->cell)
    writer.Write(record);
  made->GetBody().SetData(writer.Finish(made->GetResources()));
  return patterns_[key] = std::move(made);
}

void qvPSJobResources::MovePatternsOfPages(const qvMatrix& matrix) {
  for (const auto& [key, pattern] : patterns_) {
    // Multiplies onto the matrix that is there, so calling it twice with the same matrix moves the
    // patterns twice. Those with a cell in their key follow the pattern around them and are left
    // alone.
    if (!key.second) pattern->Matrix = ArrayOfMatrix(pattern->GetMatrix().Then(matrix));
  }
}

// ---- Images ----

qvRef<qvPDFImage> qvPSJobResources::GetImage(const psImageRecord& record) {
  // Above 256 KiB an image is made anew each time, without the cost of hashing, comparing and
  // keeping it.
  constexpr std::size_t largest_kept = 256 << 10;
  const Bytes& bytes = record.samples->bytes;
  if (bytes.size() > largest_kept) return MakeImage(record);
  const std::size_t hash =
      std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  // The hash only narrows the search. Different samples can share one, so IsSameImage decides.
  const auto [first, last] = images_.equal_range(hash);
  for (auto known = first; known != last; ++known) {
    if (IsSameImage(known->second.record, record)) return known->second.image;
  }
  KnownImage made{record, MakeImage(record)};
  // The colour and the clip have no part in the image or in the comparison. Kept here, they would
  // live as long as the job's resources.
  made.record.color = nullptr;
  made.record.clip = nullptr;
  return images_.emplace(hash, std::move(made))->second.image;
}

qvRef<qvPDFImage> qvPSJobResources::MakeImage(const psImageRecord& record) {
  const psSamples& samples = *record.samples;
  auto image = qvMakeRef<qvPDFImage>();
  image->Subtype = "Image";
  image->Width = samples.width;
  image->Height = samples.height;
  image->BitsPerComponent = samples.bits;
  image->ImageMask = record.is_mask;
  image->Interpolate = record.Interpolate;
  const bool is_indexed = !record.is_mask && record.space->family == psColorFamily::Indexed;
  const double highest = (1 << samples.bits) - 1;
  // Decode is written only where it differs from the default, which is 0 to 1 for each component,
  // and 0 to the highest index for Indexed. With 4 bits, [0 15] is left out there and [15 0] is
  // written. The loop ends with the first difference.
  for (std::size_t i = 0; i < record.Decode.size() && image->Decode.IsEmpty(); ++i) {
    if (record.Decode[i] != (i % 2 == 0 ? 0 : is_indexed ? highest : 1))
      image->Decode = ArrayOfNumbers(record.Decode);
  }

  psColorSpaceRef space = record.space;
  Bytes converted;
  std::string_view filter;
  // For the converted samples, which are needed only within this call and so don't belong into
  // `charge`.
  psCharge work(memory_);
  const auto count =
      static_cast<std::uint64_t>(samples.width) * static_cast<std::uint64_t>(samples.height);
  if (is_indexed && (samples.bits > 8 || HasLongTable(*space))) {
    // PDF has no such indices.
    space = space->base;
    work.Set(count * static_cast<std::uint64_t>(space->components));
    // Maps a sample to its index as Decode says. With 12 bits and [0 4095] the step is 1, and
    // sample 300 gives 300.5, which ColorOfIndex cuts to 300.
    const double step = (record.Decode[1] - record.Decode[0]) / highest;
    ForEachSample(samples, [&](std::uint32_t index) {
      const ByteView color = ColorOfIndex(*record.space, record.Decode[0] + index * step + 0.5);
      converted.insert(converted.end(), color.begin(), color.end());
    });
    image->BitsPerComponent = 8;
    // The indices have already been through Decode. What is left are full bytes of the base space,
    // to which the default applies.
    image->Decode = {};
  } else if (samples.bits == 12) {
    // PDF knows 8 and 16 bits, but not 12. The upper four bits are repeated at the end, so 0xABC
    // becomes 0xABCA and 0xFFF becomes 0xFFFF: white stays white, and Decode needs no change. The
    // result is a third larger, for which twice the size is enough.
    work.Set(2 * samples.bytes.size());
    ForEachSample(samples,
                  [&](std::uint32_t value) { qvPut16(converted, value << 4 | value >> 8); });
    image->BitsPerComponent = 16;
  } else if (!samples.jpeg.empty()) {
    filter = "DCTDecode";
  }
  has_deep_images_ |= image->BitsPerComponent == 16;
  // This is the base by now if the indices were resolved above. A mask has no space, as it paints
  // with the current colour.
  if (!record.is_mask) image->ColorSpace = GetColorSpace(space)->AsValue();
  if (record.mask) image->Mask = qvVariant::Object(MakeMask(*record.mask));
  // The JPEG data is passed on as it came, but only where the samples needed no conversion;
  // otherwise the filter is still empty.
  const Bytes& given = filter.empty() ? samples.bytes : samples.jpeg;
  StoreSamples(*image, converted.empty() ? given : converted, filter);
  return image;
}

// Without a Decode the default holds: where the mask has a 1, the image isn't painted.
qvRef<qvPDFImage> qvPSJobResources::MakeMask(const psSamples& samples) {
  auto mask = qvMakeRef<qvPDFImage>();
  mask->Subtype = "Image";
  mask->Width = samples.width;
  mask->Height = samples.height;
  mask->BitsPerComponent = 1;
  mask->ImageMask = true;
  StoreSamples(*mask, samples.bytes, {});
  return mask;
}

// Who only looks at the pages needn't wait for compression, as long as there is room.
void qvPSJobResources::StoreSamples(qvPDFImage& image, const Bytes& samples,
                                    std::string_view filter) {
  constexpr std::uint64_t most_plain = 32 << 20;
  // The limit is for all images together, and only what stays plain counts. After 30 MiB an image
  // of 5 MiB is compressed, but one of 1 MiB after it still stays plain. Data that comes with a
  // filter is neither compressed again nor counted.
  const bool compresses = filter.empty() && plain_samples_ + samples.size() > most_plain;
  Bytes data = compresses ? qvFlateEncodeBuffer(samples) : samples;
  if (compresses) filter = "FlateDecode";
  charge.Add(bytes_of_a_resource + data.size());
  if (!filter.empty())
    return image.GetBody().SetEncodedData(std::move(data), qvVariant::Name(filter));
  // Has to come before the next line, which moves the data away.
  plain_samples_ += data.size();
  image.GetBody().SetData(std::move(data));
}
