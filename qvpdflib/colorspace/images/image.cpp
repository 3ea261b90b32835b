/*
 * Reads image and form XObjects through one key table, and turns the fields it fills into colour
 * rows, opacity rows, matrices and groups on request. Pictures from page contents enter by
 * MakeInline, which lengthens their keys; AsXObject later lengthens their names so that they can
 * stand as objects. OpenRows and OpenMask are independent of each other: each opens the encoded
 * body anew, picks a converter and hands the samples to a row maker. GetMatte goes with OpenMask,
 * and both ask GetOpacityInData when there is no SMask. The content hash is kept between calls
 * until Clear.
 */
#include "colorspace/images/image.h"

#include <algorithm>

#include "colorspace/functions/function.h"
#include "colorspace/images/picture_rows.h"
#include "colorspace/images/sample_source.h"
#include "colorspace/load.h"
#include "colorspace/same_content.h"
#include "core/filters/filters.h"
#include "imaging/jpeg/jpeg.h"

std::span<const DictionaryEntries> qvPDFImage::GetKeyTable() const {
  using enum KeyType;
  using Self = qvPDFImage;
  // The table is static because the span that is returned points into it. SMaskInData has no entry
  // here; GetOpacityInData asks for it by name.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &Self::Type>(1, "Type", {.help = u"Kind of object"}),
      Key<Name, &Self::Subtype>(2, "Subtype", {.help = u"Image or form"}),
      Key<Integer, &Self::Width>(3, "Width", {.help = u"Width in pixels"}),
      Key<Integer, &Self::Height>(4, "Height", {.help = u"Height in pixels"}),
      Key<Integer, &Self::BitsPerComponent>(5, "BitsPerComponent",
                                            {.help = u"Bits of a component"}),
      Key<Boolean, &Self::ImageMask>(6, "ImageMask", {.help = u"Painted with the fill"}),
      Key<Value, &Self::ColorSpace>(7, "ColorSpace", {.help = u"What the samples mean"}),
      Key<Reals, &Self::Decode>(8, "Decode", {.help = u"From samples to colours"}),
      Key<Boolean, &Self::Interpolate>(9, "Interpolate", {.help = u"Smooth when enlarged"}),
      Key<Value, &Self::Mask>(10, "Mask", {.since = 13, .help = u"What is not painted"}),
      Key<Object, &Self::SMask>(11, "SMask",
                                {.object_type = "Image", .since = 14, .help = u"Opacity"}),
      Key<Reals, &Self::Matte>(12, "Matte",
                               {.since = 14, .help = u"Colour mixed into the picture"}),
      Key<Integer, &Self::FormType>(20, "FormType", {.standard = 1, .help = u"Version of forms"}),
      Key<Reals, &Self::BBox>(21, "BBox", {.help = u"What the form shows"}),
      Key<Reals, &Self::Matrix>(22, "Matrix", {.help = u"Where the form stands"}),
      SpecialKey(23, "Resources", {.help = u"What the form's content calls by name"}),
      Key<Object, &Self::TransparencyGroup>(
          24, "Group",
          {.object_type = "PDFCoreObject", .since = 14, .help = u"Drawn as one picture"}),
  };
  return keys;
}

void qvPDFImage::Clear() {
  qvPDFResource::Clear();
  // The kept hash belongs to the old body; left in place, it would be the answer for whatever is
  // read into this object next.
  hash_.reset();
}

// Without a source nothing can be looked up, so the value comes back as it is.
qvVariant qvPDFImage::Resolve(const qvVariant& value) const {
  return GetSource() ? GetSource()->Resolve(value) : value;
}

std::uint64_t qvPDFImage::GetContentHash() const {
  if (!hash_) hash_ = qvHashStream(FindBody());
  return *hash_;
}

// Cheap comparisons come first, so pictures of different size are told apart without reading any
// data. Equal hashes do not prove equal content, so qvIsSameContent has the last word.
bool qvPDFImage::IsSameResource(const qvPDFResource& other) const {
  const auto* image = dynamic_cast<const qvPDFImage*>(&other);
  return image && image->Subtype == Subtype && image->Width == Width && image->Height == Height &&
         image->GetContentHash() == GetContentHash() && qvIsSameContent(*this, other);
}

// ---- Inline pictures ---------------------------------------------------------------

qvRef<qvPDFImage> qvPDFImage::MakeInline(const qvDictionary& keys, Bytes data,
                                         qvPDFSource* source) {
  struct ShortKey {
    std::string_view name;
    std::string_view full;
  };
  static constexpr ShortKey short_keys[] = {
      {"BPC", "BitsPerComponent"}, {"CS", "ColorSpace"}, {"D", "Decode"},
      {"DP", "DecodeParms"},       {"F", "Filter"},      {"H", "Height"},
      {"IM", "ImageMask"},         {"I", "Interpolate"}, {"W", "Width"},
  };
  // Inline pictures need not name their subtype, so it is put in before their own keys.
  qvDictionary full{{"Subtype", qvVariant::Name("Image")}};
  for (const auto& [name, value] : keys) {
    // A key that is not in the list keeps its name, so long keys work as well as short ones: BPC
    // and BitsPerComponent end in the same entry. Values are passed on unchanged, and short names
    // among them stay until AsXObject.
    const auto* known = std::ranges::find(short_keys, name.View(), &ShortKey::name);
    full.Set(known != std::end(short_keys) ? known->full : name.View(), value);
  }
  // The filter and its parameters belong to the body and go there together with the data. They
  // must be taken out before the dictionary is moved into ReadValue.
  qvVariant filter = full.Take("Filter");
  qvVariant parameters = full.Take("DecodeParms");
  auto image = qvMakeRef<qvPDFImage>();
  image->ReadValue(qvVariant::Dictionary(std::move(full)), source);
  image->GetBody().SetEncodedData(std::move(data), std::move(filter), std::move(parameters));
  return image;
}

// The names of a value, or of an array's first level, as `lengthen` gives them.
template <class Lengthen>
static qvVariant WithLongNames(qvVariant value, const Lengthen& lengthen) {
  if (value.IsName()) return lengthen(value);
  if (CVariantArray* const array = value.GetArray()) {
    for (qvVariant& element : *array) {
      if (element.IsName()) element = lengthen(element);
    }
  }
  return value;
}

// A picture with a source number, or one without a body, is returned as it is. Otherwise a new
// picture is made only when a name really changes, and this one is left alone.
qvRef<qvPDFImage> qvPDFImage::AsXObject(const qvResourceMap* resources) {
  if (GetSourceNumber() != 0 || !FindBody()) return qvRef<qvPDFImage>(this);
  qvVariant space = WithLongNames(ColorSpace, [&](const qvVariant& name) {
    // Inside an array this name tells the family and is not a space of its own, so it is settled
    // before the search among spaces and resources. In [/I /RGB 3 ...] the first name becomes
    // Indexed and the second goes to Find.
    if (name.IsName("I") || name.IsName("Indexed")) return qvVariant::Name("Indexed");
    const qvRef<qvPDFColorSpace> found = qvPDFColorSpace::Find(name, GetSource(), resources);
    return found ? found->AsValue() : name;
  });
  // A name that gives no filter id stays as it was. For an array of filters each name is treated
  // by itself, so their order is kept.
  qvVariant filter = WithLongNames(FindBody()->GetFilter(), [](const qvVariant& name) {
    const int id = qvFilterIdFromName(name.Bytes());
    return id != 0 ? qvVariant::Name(qvFilterNameFromId(id)) : name;
  });
  if (space == ColorSpace && filter == FindBody()->GetFilter()) return qvRef<qvPDFImage>(this);
  // The bytes are taken still encoded, so the new picture gets the same data without any loss from
  // encoding it again.
  std::optional<Bytes> data = FindBody()->GetEncodedData();
  auto image = qvMakeRef<qvPDFImage>();
  if (!data || !image->CopyFrom(*this)) return {};
  image->ColorSpace = std::move(space);
  // Without a filter there is no name to replace, and the body stays as CopyFrom left it.
  if (!filter.IsEmpty()) {
    image->GetBody().SetEncodedData(std::move(*data), std::move(filter),
                                    FindBody()->GetDecodeParms());
  }
  return image;
}

// ---- Forms -------------------------------------------------------------------------

qvMatrix qvMakeMatrix(const qvArray<double>& numbers) {
  if (numbers.GetCount() != 6) return {};
  return {numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]};
}

qvRectF qvMakeRect(const qvArray<double>& numbers) {
  if (numbers.GetCount() != 4) return {};
  // A rectangle may be given by any two opposite corners: 100 200 0 0 becomes left 0, top 0, right
  // 100, bottom 200.
  const auto [left, right] = std::minmax(numbers[0], numbers[2]);
  const auto [top, bottom] = std::minmax(numbers[1], numbers[3]);
  return {static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
          static_cast<float>(bottom)};
}

qvMatrix qvPDFImage::GetMatrix() const {
  return qvMakeMatrix(Matrix);
}

qvRectF qvPDFImage::GetBBox() const {
  return qvMakeRect(BBox);
}

// Only a dictionary whose S is Transparency makes a group. Its colour space is looked up in the
// form's own resources, not in those of the content that draws the form.
std::optional<qvPDFImage::Group> qvPDFImage::GetGroup() const {
  const qvPDFCoreObject* keys = TransparencyGroup.Get();
  if (!keys || !Resolve(keys->Get("S")).IsName("Transparency")) return {};
  return Group{Resolve(keys->Get("I")).ToBoolean(), Resolve(keys->Get("K")).ToBoolean(),
               qvPDFColorSpace::Find(keys->Get("CS"), GetSource(), &GetResources())};
}

// ---- Pictures ----------------------------------------------------------------------

qvRef<qvPDFColorSpace> qvPDFImage::GetColorSpace(const qvResourceMap* resources) const {
  if (ImageMask || ColorSpace.IsEmpty()) return {};
  return qvPDFColorSpace::Find(ColorSpace, GetSource(), resources);
}

// What the samples are when no colour space says it.
static const qvColorConverterRef& ConverterFor(int components) {
  // Static because a reference to it is returned; it answers for counts such as 2 that have no
  // usual meaning.
  static const qvColorConverterRef none;
  return components == 1   ? qvGrayConverter()
         : components == 3 ? qvRGBConverter()
         : components == 4 ? qvCMYKConverter()
                           : none;
}

std::shared_ptr<qvPictureRows> qvPDFImage::OpenRows(const qvResourceMap* resources,
                                                    int reduction) const {
  // Decode that starts with 1 means that ones are painted; the bits are then turned so that
  // callers still find 0 where paint goes.
  if (ImageMask) return qvMakeBitRows(qvOpenSamples(*this, 1), !Decode.IsEmpty() && Decode[0] >= 1);
  const qvRef<qvPDFColorSpace> space = GetColorSpace(resources);
  // Gray only stands in here to have a count to ask for; without a space the samples decide below.
  // A space that has no converter ends the attempt.
  qvColorConverterRef converter = space ? space->GetConverter() : qvGrayConverter();
  if (!converter) return {};
  bool is_indexed = space && space->GetFamily() == qvPDFColorSpace::Family::Indexed;
  // Indices are read at full size whatever the caller asked for, because a mean of indices is no
  // mean of colours: 2 and 4 would give 3, which may be any colour.
  qvSamples samples = qvOpenSamples(*this, static_cast<int>(converter->GetCount()),
                                    Jp2Part::Colours, is_indexed ? 1 : reduction);
  // Data that knows its colours is right where the dictionary says something else.
  if (!space || converter->GetCount() != static_cast<std::size_t>(samples.components)) {
    // If the dictionary says DeviceGray and the data holds 3 components, the rows are read as RGB.
    // The samples are then no longer indices, so the flag must go as well.
    converter = ConverterFor(samples.components);
    is_indexed = false;
  }
  std::vector<qvInterval> decode = qvMakeIntervals(Decode);
  // JPEG 2000 data holds the indices themselves, whatever range is given for them.
  if (is_indexed && !decode.empty() && qvLastFilterId(*this) == int(FilterId::JPX)) decode.clear();
  return qvMakeColorRows(std::move(samples), std::move(converter), std::move(decode), is_indexed);
}

// 1: JPEG 2000 data holds the opacity; 2: and its colours are multiplied by that.
int qvPDFImage::GetOpacityInData() const {
  const int kind = Resolve(Get("SMaskInData")).ToInteger();
  // The key counts only when JPEG 2000 is the last filter; for other data it is ignored and the
  // answer is 0.
  return kind != 0 && qvLastFilterId(*this) == int(FilterId::JPX) ? kind : 0;
}

// The first source that exists wins: SMask, then opacity inside the data, then Mask as colour
// ranges, then Mask as a picture.
std::shared_ptr<qvPictureRows> qvPDFImage::OpenMask(const qvResourceMap* resources) const {
  if (const qvPDFImage* soft = SMask.Get()) {
    // The soft mask is read as one gray component, with its own Decode and not that of this
    // picture.
    return qvMakeColorRows(qvOpenSamples(*soft, 1), qvGrayConverter(),
                           qvMakeIntervals(soft->Decode), false);
  }
  if (GetOpacityInData() != 0)
    return qvMakeColorRows(qvOpenSamples(*this, 1, Jp2Part::Opacity), qvGrayConverter(), {}, false);
  if (Mask.IsEmpty()) return {};
  const qvVariant key = Resolve(Mask);
  if (const CVariantArray* ranges = key.GetArray()) {
    const qvRef<qvPDFColorSpace> space = GetColorSpace(resources);
    qvSamples samples = qvOpenSamples(*this, space ? space->GetNumComponents() : 1);
    // Ranges for 16 bits are brought down to 0 to 255 and cut to whole numbers: 65535 becomes 255
    // and 512 becomes 2. Other depths keep their numbers.
    const float unit = samples.bits == 16 ? 256 : 1;
    std::vector<qvInterval> hidden;
    // Each component has a pair of lowest and highest value. An odd number at the end has no
    // partner and is left out, so five numbers give two intervals.
    for (std::size_t i = 0; i + 1 < ranges->GetCount(); i += 2) {
      hidden.push_back({static_cast<float>(static_cast<int>(ranges->GetFloat(i) / unit)),
                        static_cast<float>(static_cast<int>(ranges->GetFloat(i + 1) / unit))});
    }
    return qvMakeKeyRows(std::move(samples), std::move(hidden));
  }
  const auto stencil = qvLoadPart<qvPDFImage>(Mask, GetSource(), "Image");
  // A mask that can't be loaded gives null, which callers take as opaque.
  if (!stencil) return {};
  // A mask that is not marked as a stencil is used like a soft mask: its gray is the opacity.
  if (!stencil->ImageMask) {
    return qvMakeColorRows(qvOpenSamples(*stencil, 1), qvGrayConverter(),
                           qvMakeIntervals(stencil->Decode), false);
  }
  // A stencil paints where it is 0, and 1 is opaque.
  const bool is_turned = !stencil->Decode.IsEmpty() && stencil->Decode[0] >= 1;
  // Without Decode a 0 must come out as 1, so the bits are turned; with Decode 1 0 they already
  // fit. This is the reverse of what OpenRows passes for a stencil, since there 0 stays the
  // painted value.
  return qvMakeBitRows(qvOpenSamples(*stencil, 1), !is_turned);
}

std::optional<std::uint32_t> qvPDFImage::GetMatte(const qvResourceMap* resources) const {
  const qvPDFImage* soft = SMask.Get();
  // Colours that were multiplied by their opacity are the same as colours mixed into black, hence
  // 0.
  if (!soft && GetOpacityInData() == 2) return 0;
  if (!soft || soft->Matte.IsEmpty()) return {};
  const qvRef<qvPDFColorSpace> space = GetColorSpace(resources);
  const std::vector<float> color(soft->Matte.begin(), soft->Matte.end());
  // The numbers of Matte are in the colour space of this picture, not of the mask. Without a space
  // their count chooses, so three are taken as RGB; a count that does not fit the converter gives
  // nothing.
  const qvColorConverterRef& converter =
      space ? space->GetConverter() : ConverterFor(static_cast<int>(color.size()));
  if (!converter || color.size() != converter->GetCount()) return {};
  std::uint32_t pixel = 0;
  converter->ConvertColors(color.data(), {&pixel, 1});
  // The converter puts red above blue, while callers expect blue above red: colour bytes FF0000
  // become 0000FF.
  return qvSwapRedAndBlue(pixel);
}

std::optional<Bytes> qvPDFImage::GetPlainJpeg(const qvResourceMap* resources) const {
  using Family = qvPDFColorSpace::Family;
  // Each of these changes what is shown but would be lost in a bare JPEG file, so one is enough to
  // refuse.
  if (ImageMask || !Decode.IsEmpty() || !SMask.IsEmpty() || !Mask.IsEmpty() || !FindBody())
    return {};
  const qvRef<qvPDFColorSpace> space = GetColorSpace(resources);
  const Family family = space ? space->GetFamily() : Family::Unknown;
  // An ICC space passes only if its converter is the very one used for plain RGB or gray, because
  // then the profile changes nothing in what is drawn.
  const bool is_plain =
      family == Family::DeviceGray || family == Family::DeviceRGB ||
      (family == Family::ICCBased &&
       (space->GetConverter() == qvRGBConverter() || space->GetConverter() == qvGrayConverter()));
  // This also ends the call when there is no space, as its family is then Unknown; the use of
  // `space` below depends on it.
  if (!is_plain) return {};
  int filter = 0;
  std::optional<Bytes> data = FindBody()->GetData(&filter);
  JpegImage header;
  // The bytes count as a JPEG file only if DCT is the filter reported for them and the header can
  // be read. The component count must agree too: three components under DeviceGray are refused.
  const bool is_jpeg = data && filter == int(FilterId::DCT) &&
                       img_jpeg_read_header(*data, header) == IMG_OK &&
                       header.components == space->GetNumComponents();
  return is_jpeg ? std::move(data) : std::nullopt;
}
