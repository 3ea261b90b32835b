// Pictures and forms.
#include <algorithm>
#include <cmath>

#include "dc/export/image_encoding.h"
#include "dc/pdf/pdf_dc.h"

using Code = qvEncodedPicture::Code;

// A number that is none of the codes is taken as the JPEG quality itself, held within 1 to 100.
qvPDFImage::Encoding qvEncodingOf(int compression) {
  using Kind = qvPDFImage::Encoding::Kind;
  switch (compression) {
    case 0:
    case 1:
    case static_cast<int>(Code::Flate):
      return {Kind::Flate};
    case static_cast<int>(Code::Fax):
      return {Kind::Fax};
    case static_cast<int>(Code::Jbig2):
      return {Kind::Jbig2};
    case static_cast<int>(Code::Jbig2Huffman):
      return {Kind::Jbig2Huffman};
    case static_cast<int>(Code::Jpeg2000):
      return {Kind::Jpeg2000};
    case static_cast<int>(Code::JpegLow):
      return {Kind::Jpeg, 40};
    case static_cast<int>(Code::JpegMedium):
      return {Kind::Jpeg, 75};
    case static_cast<int>(Code::JpegHigh):
      return {Kind::Jpeg, 90};
    default:
      return {Kind::Jpeg, std::clamp(compression, 1, 100)};
  }
}

namespace {

qvRef<qvPDFImage> MakeImage(const qvDrawnImage& drawn) {
  qvRef<qvPDFImage> image;
  // JPEG data go into the document without being encoded again. If that fails, the rows are used,
  // provided there are any.
  if (qvIsJpeg(drawn.encoded.code) && drawn.encoded.data)
    image = qvPDFImage::MakeFromJpeg(*drawn.encoded.data);
  if (!image) {
    if (!drawn.rows) return {};
    qvPDFImage::Encoding encoding = qvEncodingOf(drawn.compression);
    encoding.stencil = drawn.stencil;
    image = qvPDFImage::MakeFromRows(*drawn.rows, encoding);
  }
  if (!image) return {};
  image->Interpolate = drawn.interpolate;
  if (!drawn.mask) return image;
  const qvRef<qvPDFImage> mask = qvPDFImage::MakeFromRows(*drawn.mask, {});
  // A mask that can't be made doesn't cost the picture, which is then drawn without it.
  if (!mask) return image;
  image->SMask.Set(mask);
  // Only masks of the same size can say so.
  if (drawn.matte && mask->Width == image->Width && mask->Height == image->Height) {
    for (int shift = 0; shift < 24; shift += 8) {
      // Red comes first, from the lowest byte, and each byte is scaled to 0 to 1.
      mask->Matte.Add((*drawn.matte >> shift & 255) / 255.0);
    }
  }
  return image;
}

// The short names of pictures between BI and EI; empty for filters that can't stand there.
std::string_view ShortFilter(const qvVariant& filter) {
  const std::string_view name = filter.Bytes();
  return name == "FlateDecode"      ? "/Fl"
         : name == "DCTDecode"      ? "/DCT"
         : name == "CCITTFaxDecode" ? "/CCF"
                                    : "";
}

// Pictures lie upright in a square whose bottom left corner is at 0.
constexpr qvMatrix picture_to_square{1, 0, 0, -1, 0, 1};

}  // namespace

// The same test by which MakeImage decides to take encoded data as they are.
bool qvPdfDC::CanPassThroughImage(Code code) const {
  return qvIsJpeg(code);
}

// A stencil is painted in the current fill, so that has to be written before it. False means that
// the fill is invisible and there is nothing to draw.
bool qvPdfDC::PrepareStencil() {
  if (!State().fill.IsVisible()) return false;
  qvPdfPaint fill{State().fill, State().fill_color};
  if (fill.fill.brush && !PatternOf(fill.fill)) {
    // There is no path here for FillWithoutPattern to work with, so a brush without a pattern is
    // replaced by its plain colour.
    fill = {qvFill::Solid(fill.fill.brush->GetColor()), nullptr};
  }
  Prepare(&fill, State().transparency.fill_alpha, nullptr, 1);
  return true;
}

void qvPdfDC::DrawImage(const qvDrawnImage& drawn) {
  // Squeezed to a line or a point, the picture covers no area.
  if (drawn.placement.Determinant() == 0) return;
  const qvRef<qvPDFImage> image = MakeImage(drawn);
  if (!image) return;
  if (drawn.stencil) {
    if (!PrepareStencil()) return;
  } else {
    PrepareClip();
    // Pictures go by the fill opacity alone, so the stroke opacity is passed as the content has
    // it, to save a change.
    PrepareTransparency(content_->now.transparency.stroke_alpha, State().transparency.fill_alpha);
  }
  const qvMatrix to_page = picture_to_square.Then(drawn.placement);
  // PlaceInline writes nothing when it gives false, so the picture can still be placed as an
  // object.
  if (!PlaceInline(*image, to_page)) Place(image, to_page);
}

// False is kept for things that are no XObject. True may also mean that there was nothing to
// paint.
bool qvPdfDC::DrawXObject(const qvXObjectPlacement& placement) {
  if (!placement.object || placement.object->GetResourceType() != ResourceType::XObject) {
    return false;
  }
  const auto* const image = dynamic_cast<const qvPDFImage*>(placement.object);
  if (image && image->IsStencil()) {
    if (!PrepareStencil()) return true;
  } else if (placement.inherit) {
    // The content takes over the colours around it, for fills and for lines. An invisible fill is
    // no reason to stop, as there may be lines, so the result is ignored.
    PrepareStencil();
    const qvPdfPaint stroke{qvFill::Solid(State().pen.GetColor()), State().stroke_color};
    Prepare(nullptr, 1, &stroke, State().transparency.stroke_alpha);
  } else {
    PrepareClip();
    // A form may both fill and stroke, so unlike in DrawImage both opacities count.
    PrepareTransparency(State().transparency.stroke_alpha, State().transparency.fill_alpha);
  }
  // The last argument is a callback that writes into the content after the matrix and before Do.
  Place(qvRef<qvPDFResource>(placement.object), placement.placement, placement.inherit);
  return true;
}

// Gives a copy without the OC entry, which ties an object to a layer, and makes it once per
// object. If copying fails, the object itself is used.
qvRef<qvPDFResource> qvPdfDC::WithoutLayer(const qvRef<qvPDFResource>& object) {
  if (object->Get("OC").IsEmpty()) return object;
  LayerlessCopy& known = without_layer_[object.get()];
  if (known.copy) return known.copy;
  const auto copy = qvMakeRef<qvPDFImage>();
  if (!copy->CopyFrom(*object)) return object;
  copy->Remove("OC");
  // The entry holds the object too, so its address, which is the key, can't pass to another one.
  known = {object, copy};
  return copy;
}

void qvPdfDC::Place(const qvRef<qvPDFResource>& object, const qvMatrix& to_page,
                    const std::function<void(qvPdfContent&)>& before) {
  SetContentMode(ContentMode::None);
  const std::string& name = content_->NameOf(brings_own_layers_ ? object : WithoutLayer(object));
  // The matrix must not reach what is drawn later, hence q and Q around it.
  content_->Operator("q");
  content_->Numbers(to_page.Then(GetPageMatrix())).Operator("cm");
  if (before) before(*content_);
  content_->Name(name).Operator("Do");
  content_->Operator("Q");
  content_->Flush();
}

// Small pictures cost less where they stand. False for those that must be objects.
bool qvPdfDC::PlaceInline(qvPDFImage& image, const qvMatrix& to_page) {
  constexpr std::size_t longest = 512;
  // An inline picture can't refer to a soft mask, and Decode isn't written below.
  if (image.SMask || !image.Decode.IsEmpty()) return false;
  const std::string_view filter = ShortFilter(image.GetBody().GetFilter());
  if (filter.empty()) return false;
  const auto data = image.GetBody().GetEncodedData();
  if (!data || data->size() > longest) return false;
  const std::string_view bytes(reinterpret_cast<const char*>(data->data()), data->size());
  if (bytes.find("EI") != std::string_view::npos) return false;  // readers look for that

  // The checks are finished, so writing may begin. An earlier start would leave half a picture in
  // the content when false is returned.
  SetContentMode(ContentMode::None);
  content_->Operator("q");
  content_->Numbers(to_page.Then(GetPageMatrix())).Operator("cm");
  content_->Bytes("BI/W");
  content_->Number(image.Width).Bytes("/H");
  content_->Number(image.Height);
  // A stencil has one bit per pixel and no colour space, so neither is written for it.
  if (image.ImageMask) {
    content_->Bytes("/IM true");
  } else {
    content_->Bytes(image.ColorSpace.IsName("DeviceGray") ? "/CS/G" : "/CS/RGB");
    content_->Bytes("/BPC");
    content_->Number(image.BitsPerComponent);
  }
  if (image.Interpolate) content_->Bytes("/I true");
  content_->Bytes("/F");
  content_->Bytes(filter);
  // Without these parameters a reader couldn't undo a predictor or a fax encoding.
  if (const qvVariant& parameters = image.GetBody().GetDecodeParms(); !parameters.IsEmpty()) {
    content_->Bytes("/DP");
    content_->Value(parameters);
  }
  // A single space ends the operator, and the data begin right after it.
  content_->Bytes("\nID ");
  content_->Bytes(bytes);
  // Written by hand, this Q closes the q from above.
  content_->Bytes("\nEI\nQ\n");
  content_->Flush();
  return true;
}
