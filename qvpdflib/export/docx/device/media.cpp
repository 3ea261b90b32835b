#include "export/docx/device/media.h"

#include <algorithm>
#include <cmath>

#include "core/stream.h"
#include "dc/canvaspng.h"
#include "dc/windowsdc.h"
#include "export/docx/package/part_store.h"
#include "platform/text.h"

namespace {

constexpr double kMostRenderedPixels = 20e6;
constexpr double kLongestRenderedSide = 16000;

bool IsPhotograph(const qvDrawnImage& image) {
  return image.encoded.data ||
         (!image.mask && !image.stencil && image.rows->GetFormat() == qvPictureRows::Format::BGRA);
}

// Null when there is no memory for it.
std::unique_ptr<qvCanvas> MakeCanvasFor(const qvRectF& area, double dots_per_inch) {
  const double width = area.Width(), height = area.Height();
  const double scale = std::min({std::max(dots_per_inch, 1.0) / 1440.0,
                                 std::sqrt(kMostRenderedPixels / (width * height)),
                                 kLongestRenderedSide / std::max(width, height)});
  const auto pixels = [=](double twips) {
    return std::max(static_cast<int>(std::lround(twips * scale)), 1);
  };
  try {
    auto canvas = std::make_unique<qvCanvas>(pixels(width), pixels(height));
    canvas->SetMatrix(
        qvMatrix::Translation(-area.left, -area.top)
            .Then(qvMatrix::Scale(canvas->Width() / width, canvas->Height() / height)));
    return canvas;
  } catch (const qvResultException&) {
    return nullptr;
  }
}

}  // namespace

const DocxRelationship& zwDocxMedia::Add(std::span<const std::uint8_t> bytes,
                                         std::string_view extension) {
  DocxRelationship part = parts_.AddMedia(bytes, extension);
  return by_id_.try_emplace(part.id, part).first->second;
}

std::optional<DocxRelationship> zwDocxMedia::WriteBitmapMedia(const zwDocxDrawing& picture) {
  const qvDrawnImage& image = *picture.image;
  const COLORREF ink = picture.fill.color;
  // Large ones are mostly scans, and all different; their files tell that just as well.
  const bool is_known_by_file = picture.IsLargePicture() && !image.encoded.data;
  if (!is_known_by_file) {
    qvDrawnImage as_seen = image;
    if (image.stencil) as_seen.matte = ink;  // in another colour it is another picture
    if (const std::string* const id = services_.LookupImageCache(as_seen)) return by_id_.at(*id);
  }

  qvBasicStream file;
  const bool is_jpeg = IsPhotograph(image);
  constexpr int quality = 90;
  if (!(is_jpeg ? qvWriteBitmap24ToStream(file, image, quality)
                : qvWriteBitmapToPng(file, image, ink)))
    return std::nullopt;
  if (is_known_by_file) {
    using enum zwExternalImageResource::Format;
    return WriteResourceMedia(file.Detach(), is_jpeg ? Jpeg : Png,
                              {image.rows->Width(), image.rows->Height()});
  }
  const DocxRelationship& part = Add(file.Data(), is_jpeg ? "jpg" : "png");
  services_.AddImageName(part.id);
  return part;
}

std::optional<DocxRelationship> zwDocxMedia::WriteRendered(
    std::span<const std::shared_ptr<const zwDocxDrawing>> drawings, const qvRectF& area,
    double dots_per_inch, const qvDC& source) {
  const std::unique_ptr<qvCanvas> canvas =
      area.IsEmpty() ? nullptr : MakeCanvasFor(area, dots_per_inch);
  if (!canvas) return std::nullopt;
  {
    qvGdiplusDC dc(*canvas);
    dc.mixing = source.mixing;
    dc.output = source.output;
    dc.exporting = source.exporting;
    dc.SetOwner(source.GetOwner());
    dc.LimitWork();
    for (const auto& drawing : drawings)
      drawing->Replay(dc);
  }
  Bytes png;
  const auto append = [&](std::span<const std::uint8_t> bytes) {
    png.insert(png.end(), bytes.begin(), bytes.end());
    return true;
  };
  if (!qvWritePng(*canvas, append)) return std::nullopt;
  return WriteResourceMedia(std::move(png), zwExternalImageResource::Format::Png,
                            {canvas->Width(), canvas->Height()});
}

DocxRelationship zwDocxMedia::WriteResourceMedia(Bytes file, zwExternalImageResource::Format format,
                                                 qvPoint size) {
  auto resource = std::make_shared<zwExternalImageResource>(u"", format, size.x, size.y);
  resource->SetData(std::move(file));
  std::u16string name;
  if (services_.FindSharedResource(name, *resource)) return by_id_.at(WideToUTF8(name));
  const DocxRelationship& part = Add(resource->GetData(), resource->GetExtension());
  services_.AddSharedResource(std::move(resource), UTF8ToWide(part.id));
  return part;
}
