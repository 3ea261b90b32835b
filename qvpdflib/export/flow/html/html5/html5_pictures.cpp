// Pictures: in the page itself, or in files that are named after their bytes.
#include <algorithm>
#include <cmath>

#include "core/ciphers/sha256.h"
#include "export/flow/html/html5/html5_dc.h"
#include "export/flow/html/html5/svg_shapes.h"

namespace html {

// The picture fills the unit square of its placement, so the bounds of that square tell
// EnterDrawing where it lands.
void qvHtml5DC::DrawImage(const qvDrawnImage& drawn) {
  const std::optional<qvDrawnImage> image = AsShown(drawn);
  if (!image || !EnterDrawing(image->placement.BoundsOf({0, 0, 1, 1}))) return;
  const std::string source = SourceOf(*image);
  if (source.empty()) return;
  // Order matters: first from the unit square to drawing coordinates, then from those to the
  // paper.
  const qvMatrix placement = image->placement.Then(GetMatrixToPaper());
  WritePicture(source, placement, StyleOfPicture(*image, AsShown(State().transparency).fill_alpha));
}

void qvHtml5DC::WritePicture(const std::string& source, const qvMatrix& placement,
                             std::string_view style) {
  const PicturePlace place(placement);
  markup_ << "<div style=\"position:absolute; " << ToPointBox(place.box) << place.transform << style
          << "margin:0pt;\" >\n<img alt=\"\" style=\"display:block;\" src=\"" << source
          << "\" \nwidth=\"100%\" height=\"100%\" />\n</div>";
}

// Empty for a picture that can't be read.
std::string qvHtml5DC::SourceOf(const qvDrawnImage& image) {
  const COLORREF ink = InkOf(image);
  using enum qvImageFile::Type;
  // A picture that brings encoded bytes becomes a JPEG file, one without them a PNG.
  const qvImageFile::Type type = image.encoded.data ? Jpeg : Png;
  if (EmbedsImages()) {
    // An embedded picture has no name to refer to, so its base64 text is written again wherever it
    // is shown.
    const auto picture = recent_files_.Make(image, ink, type);
    return picture ? SourceOf(*picture) : std::string();
  }
  // Names are kept per ink, since the same image in another ink gives other bytes. A hit saves
  // making the file at all.
  qvExportServices& known = files_.KnownPictures(ink, {});
  if (const std::string* const source = known.LookupImageCache(image)) return *source;
  const auto picture = qvMakeImageFile(image, ink, type);
  if (!picture) return {};
  const std::string source = SourceOf(*picture);
  // AddImageName isn't told the image, so it has to follow the lookup of that same image. A
  // picture that failed has returned before this and leaves no name.
  known.AddImageName(source);
  return source;
}

std::string qvHtml5DC::SourceOf(const qvImageFile& picture) {
  if (EmbedsImages()) return DataAddressOf(picture);
  // Equal bytes give equal names: ten bytes of the digest make 20 hex digits between prefix and
  // extension.
  const auto digest = qvSHA256(picture.bytes);
  const std::string name =
      options_.image_prefix + BytesToHex(std::span(digest).first(10)) + ExtensionOf(picture);
  // The insertion succeeds once for each name, so a picture that recurs is written to the folder a
  // single time.
  if (picture_names_.insert(name).second) files_.WritePicture(options_.image_folder, name, picture);
  return EscapeText(options_.image_address) + "/" + PathToAddress(name);
}

std::string qvHtml5DC::DataAddressOf(const qvImageFile& picture) {
  return (picture.type == qvImageFile::Type::Jpeg ? "data:image/jpeg;base64, "
                                                  : "data:image/png;base64, ") +
         EncodeImageBase64(picture.bytes);
}

qvImageFile qvHtml5DC::Rasterize(const qvRectF& area, const Drawing& draw) {
  // A page that is painted over and over gets ever coarser pictures.
  constexpr double resolution = 144, ample_pixels = 16e6, longest = 4000;
  // Starts at 0.1 pixels per twip, which is 144 per inch. Once 16 million pixels have been drawn
  // the exponent becomes 1 and the density 0.05, after 32 million it is 0.025.
  const double density =
      resolution / 1440 / std::exp2(std::floor(rasterized_pixels_ / ample_pixels));
  // 1440 twips give 144 pixels at first. An empty side still gets one pixel, and none gets more
  // than 4000, so one picture adds at most 16 million to the count.
  const auto pixels = [&](float twips) {
    const double count = std::ceil(twips * density);
    return count >= 1 ? static_cast<int>(std::min(count, longest)) : 1;
  };
  const qvPoint size{pixels(area.Width()), pixels(area.Height())};
  rasterized_pixels_ += size.x * size.y;
  // The area is on the paper, but the drawing calls use their own coordinates, so it is led back
  // through the inverse matrix.
  const qvRectF drawn = GetMatrixToPaper().Inverse().value_or(qvMatrix()).BoundsOf(area);
  return qvMakeImageFile(*qvDrawArea(*this, drawn, size, draw));
}

}  // namespace html
