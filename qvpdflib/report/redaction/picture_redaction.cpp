/*
 * Decodes a picture, overwrites the samples whose pixels lie under the rectangles, and stores the
 * result in a copy. The picture and its masks each go through the same steps: open the samples,
 * copy the dictionary, choose a light value, fill. Rectangles are turned into stretches of pixels
 * row by row, so turned and skewed pictures work like upright ones. JPEG data is first tried in
 * its encoded form, and only if that fails are all rows written anew. One flag gathers whether
 * anything was covered in any of these parts, and decides whether the copy or the picture itself
 * is the answer.
 */
#include "report/redaction/picture_redaction.h"

#include <cmath>

#include "colorspace/images/sample_source.h"
#include "colorspace/load.h"
#include "core/filters/filters.h"
#include "dc/drawing/pen.h"
#include "imaging/jpeg/jpeg_overwriting.h"

namespace {

// The pixels of a picture of that size which lie under the rectangles.
class CoveredPixels {
 public:
  // Pixel rows run downwards while the unit square runs upwards, hence the negative height and the
  // offset of 1. In a picture of 200 by 100, the corner (0, 0) leads to (0, 1) and (200, 100) to
  // (1, 0).
  CoveredPixels(int width, int height, const qvMatrix& to_page, const qvRedactionArea& area)
      : width_(width), to_page_(qvMatrix{1.0 / width, 0, 0, -1.0 / height, 0, 1}.Then(to_page)) {
    const qvRectF pixel = to_page_.BoundsOf({0, 0, 1, 1});
    // Those that are only touched go too, as far as nobody sees that beside the paint.
    constexpr float unseen = 10;
    for (const qvRectF& rect : area.GetRects()) {
      // One that is larger than the rectangle hides nothing under it.
      if (pixel.Width() > rect.Width() + 2 * unseen || pixel.Height() > rect.Height() + 2 * unseen)
        continue;
      // ForRow tests the centres of pixels, so half a pixel is added for those that reach in by
      // less. The 0.01 spares those that only share an edge: with pixels 4 wide and a left side at
      // 100, the limit is 98.01, and the pixel from 96 to 100 with its centre at 98 stays.
      rects_.push_back(rect.Inflated(std::min(pixel.Width() / 2, unseen) - 0.01f,
                                     std::min(pixel.Height() / 2, unseen) - 0.01f));
    }
  }

  // Visits the first pixel of each covered stretch of the row, and the one behind it.
  template <class Visit>
  void ForRow(int y, Visit visit) const {
    const qvMatrix& m = to_page_;
    // Each rectangle is visited by itself, so stretches may overlap or come out of order. Visitors
    // must bear seeing a pixel twice.
    for (const qvRectF& rect : rects_) {
      double first = 0, last = width_ - 1;
      // Keeps the pixels i for which start + i * step lies between low and high. For start 2, step
      // 4 and limits 98.01 and 201.99 the quotients are 24.0025 and 49.9975, so pixels 25 to 49
      // remain. A negative step swaps the quotients, hence min and max. With step 0 the whole row
      // is in or out, and last = -1 empties it.
      const auto narrow = [&](double start, double step, double low, double high) {
        if (step == 0) {
          if (!(start >= low && start <= high)) last = -1;
          return;
        }
        const double one = (low - start) / step, other = (high - start) / step;
        first = std::max(first, std::ceil(std::min(one, other)));
        last = std::min(last, std::floor(std::max(one, other)));
      };
      // Both axes narrow the same stretch, since in a turned picture a step along the row changes
      // both coordinates.
      narrow(m.a * 0.5 + m.c * (y + 0.5) + m.e, m.a, rect.left, rect.right);
      narrow(m.b * 0.5 + m.d * (y + 0.5) + m.f, m.b, rect.top, rect.bottom);
      if (first <= last) visit(static_cast<std::size_t>(first), static_cast<std::size_t>(last) + 1);
    }
  }

 private:
  int width_;
  qvMatrix to_page_;  // from pixels
  std::vector<qvRectF> rects_;
};

// The index counts samples, not pixels. With 16 bits both bytes get the value, so 255 becomes
// 65535.
void PutSample(std::uint8_t* row, std::size_t index, int bits, unsigned value) {
  if (bits == 16) {
    row[2 * index] = row[2 * index + 1] = static_cast<std::uint8_t>(value);
    return;
  }
  const std::size_t bit = index * static_cast<std::size_t>(bits);
  // Samples are packed from the high bit down. Sample 5 of 2 bits starts at bit 10, which is byte
  // 1 with a shift of 4; the other bits of that byte are kept.
  const auto shift = static_cast<unsigned>(8 - bits) - bit % 8;
  const unsigned all = (1u << bits) - 1;
  row[bit / 8] =
      static_cast<std::uint8_t>((row[bit / 8] & ~(all << shift)) | (value & all) << shift);
}

// The value for all components that looks most like paper; of a stencil the one that paints
// nothing.
unsigned LightestSample(const qvPDFImage& picture, const qvPDFColorSpace* space, int bits) {
  // With 16 bits this stops at 255, which PutSample doubles into both bytes.
  const unsigned highest = (1u << std::min(bits, 8)) - 1;
  const bool is_turned = picture.Decode.GetCount() >= 2 && picture.Decode[0] > picture.Decode[1];
  // A stencil paints where its sample is 0, so 1 leaves the place free; a Decode of [1 0] turns
  // that round.
  if (!space) return is_turned ? 0 : highest;
  const bool is_indexed = space->GetFamily() == qvPDFColorSpace::Family::Indexed;
  unsigned lightest = 0;
  unsigned most = 0;
  // A palette is tried entry by entry, other spaces only at 0 and at the highest value, where the
  // integer division below gives exactly 0 or 1. So DeviceRGB yields 255 with 8 bits, and
  // DeviceCMYK, where 0 means no ink, yields 0.
  for (unsigned value = 0; value <= highest; value += is_indexed ? 1 : highest) {
    const float component = static_cast<float>(is_indexed ? value : value / highest);
    const COLORREF color = space->ToColorRef(
        std::vector<float>(static_cast<std::size_t>(space->GetNumComponents()), component));
    const unsigned light = (color & 255) + (color >> 8 & 255) + (color >> 16 & 255);
    if (color == qvNoColor || light <= most) continue;
    most = light;
    lightest = value;
  }
  // A turned Decode maps the sample back: where 255 would be the lightest, 0 has to be stored.
  return is_turned ? highest - lightest : lightest;
}

// Serves one picture only, as has_covered_ is set but never reset.
class PictureRedactor {
 public:
  PictureRedactor(const qvResourceMap& resources, const qvMatrix& to_page,
                  const qvRedactionArea& area)
      : resources_(resources), to_page_(to_page), area_(area) {}

  // The masks are overwritten as well, because they would still show the outline of what was
  // there. They may have other sizes than the picture, so each finds its own covered pixels. If
  // any part can't be decoded there is no result at all.
  qvRef<qvPDFImage> Redact(qvPDFImage& picture) {
    const qvRef<qvPDFImage> copy = Overwrite(picture);
    if (!copy) return nullptr;
    // An array in Mask is a range of colours and not a picture, so it stays in the copy as it is.
    const auto stencil = picture.Mask.GetArray()
                             ? nullptr
                             : qvLoadPart<qvPDFImage>(picture.Mask, picture.GetSource(), "Image");
    if (stencil && stencil->IsStream()) {
      const qvRef<qvPDFImage> mask = Overwrite(*stencil);
      if (!mask) return nullptr;
      copy->Mask = qvVariant::Object(mask);
    }
    // A separate soft mask goes before the opacity inside JPEG 2000 data.
    if (picture.SMask || HasOpacityInData(picture)) {
      const qvRef<qvPDFImage> mask =
          picture.SMask ? Overwrite(*picture.SMask.Get()) : OverwriteOpacity(picture);
      if (!mask) return nullptr;
      copy->SMask.Set(mask);
    }
    return has_covered_ ? copy : qvRef<qvPDFImage>(&picture);
  }

 private:
  static bool HasOpacityInData(const qvPDFImage& picture) {
    return picture.Get("SMaskInData").ToInteger() != 0 &&
           qvLastFilterId(picture) == static_cast<int>(FilterId::JPX);
  }

  qvRef<qvPDFImage> Overwrite(qvPDFImage& picture) {
    qvRef<qvPDFColorSpace> space = picture.GetColorSpace(&resources_);
    qvSamples samples = qvOpenSamples(picture, space ? space->GetNumComponents() : 1);
    const qvRef<qvPDFImage> named = picture.AsXObject(&resources_);
    const auto copy = qvMakeRef<qvPDFImage>();
    if (!samples.source || !named || !copy->CopyFrom(*named)) return nullptr;
    // Data that knows its colours is right where the dictionary says something else.
    if (!picture.IsStencil() && (!space || space->GetNumComponents() != samples.components)) {
      copy->ColorSpace = qvVariant::Name(samples.components == 1   ? "DeviceGray"
                                         : samples.components == 3 ? "DeviceRGB"
                                                                   : "DeviceCMYK");
      space = copy->GetColorSpace();
      // Only 1, 3 and 4 components have a device space. Two would be named DeviceCMYK above, which
      // has 4, and end here.
      if (space->GetNumComponents() != samples.components) return nullptr;
    }
    // These would carry other versions or descriptions of the old picture along. SMaskInData goes
    // because the new samples hold no opacity; Redact sets a mask of its own for that.
    for (const char* const key : {"Alternates", "OPI", "Metadata", "SMaskInData"})
      copy->Remove(key);
    return Fill(*copy, samples, LightestSample(picture, space.get(), samples.bits)) ? copy
                                                                                    : nullptr;
  }

  // Turns the opacity inside the data into a gray mask of its own, where 255 makes the covered
  // pixels opaque.
  qvRef<qvPDFImage> OverwriteOpacity(qvPDFImage& picture) {
    qvSamples samples = qvOpenSamples(picture, 1, Jp2Part::Opacity);
    const auto mask = qvMakeRef<qvPDFImage>();
    mask->Subtype = "Image";
    mask->ColorSpace = qvVariant::Name("DeviceGray");
    return samples.source && Fill(*mask, samples, 255) ? mask : nullptr;
  }

  // Gives the picture these samples, with the value where they are covered.
  bool Fill(qvPDFImage& picture, qvSamples& samples, unsigned value) {
    const int bits = samples.bits;
    if (bits != 1 && bits != 2 && bits != 4 && bits != 8 && bits != 16) return false;
    if (picture.IsStencil() && bits != 1) return false;
    const CoveredPixels covered(samples.width, samples.height, to_page_, area_);
    if (FillJpeg(picture, samples, covered, value)) return true;
    const std::size_t stride = samples.RowBytes();
    const auto components = static_cast<std::size_t>(samples.components);
    Bytes data(stride * static_cast<std::size_t>(samples.height));
    // Every row is read, covered or not, since the new body holds the whole picture.
    for (int y = 0; y < samples.height; ++y) {
      std::uint8_t* const row = data.data() + stride * static_cast<std::size_t>(y);
      samples.source->ReadRow({row, stride});
      covered.ForRow(y, [&](std::size_t first, std::size_t end) {
        has_covered_ = true;
        for (std::size_t i = first * components; i < end * components; ++i)
          PutSample(row, i, bits, value);
      });
    }
    // Size and depth come from the decoded samples, so that the dictionary agrees with the new
    // data even if it said something else before.
    SetFormat(picture, samples);
    picture.RemoveBody();
    picture.GetBody().SetData(std::move(data));
    return true;
  }

  // A scan stays as small as it is. False, and nothing has changed, for other pictures.
  bool FillJpeg(qvPDFImage& picture, const qvSamples& samples, const CoveredPixels& covered,
                unsigned value) {
    const auto parameters = picture.GetBody().GetDecodeParms();
    if (samples.is_damaged || !parameters.IsEmpty() ||
        qvLastFilterId(picture) != static_cast<int>(FilterId::DCT)) {
      return false;
    }
    int filter = 0;
    // Undoes the filters before the last one and stops at the JPEG file; anything else in filter
    // means that there is no such file to work on.
    const std::optional<Bytes> data = picture.GetBody().GetData(&filter);
    if (!data || filter != static_cast<int>(FilterId::DCT)) return false;
    const JpegCover cover = [&](int row, const auto& visit) {
      covered.ForRow(row, [&](std::size_t first, std::size_t end) {
        // May be set although the overwriting then fails. That does no harm, because Fill goes on
        // to visit the same pixels.
        has_covered_ = true;
        visit(first, end);
      });
    };
    auto overwritten = img_jpeg_overwrite(*data, cover, static_cast<std::uint8_t>(value), Limits());
    if (!overwritten) return false;
    SetFormat(picture, samples);
    // The earlier filters have been undone, so DCTDecode alone describes the new data.
    picture.GetBody().SetEncodedData(std::move(*overwritten), qvVariant::Name("DCTDecode"));
    return true;
  }

  static void SetFormat(qvPDFImage& picture, const qvSamples& samples) {
    picture.Width = samples.width;
    picture.Height = samples.height;
    picture.BitsPerComponent = samples.bits;
  }

  const qvResourceMap& resources_;
  qvMatrix to_page_;
  const qvRedactionArea& area_;
  bool has_covered_ = false;
};

}  // namespace

qvRef<qvPDFImage> qvRedactPicture(qvPDFImage& picture, const qvResourceMap& resources,
                                  const qvMatrix& to_page, const qvRedactionArea& area) {
  return PictureRedactor(resources, to_page, area).Redact(picture);
}
