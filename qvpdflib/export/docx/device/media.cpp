/*
 * Makes a file of a picture or of rendered drawings, stores it as a media part and hands out its
 * relationship. Before storing, services_ is asked whether the same thing is known; it answers
 * with the id of a part, and by_id_ leads from there to the relationship. Large pictures without
 * encoded data, and rendered drawings, are compared by their finished files, other pictures before
 * a file is made.
 */
#include "export/docx/device/media.h"

#include "export/docx/package/part_store.h"
#include "platform/text.h"
#include "report/export/picture_files.h"

namespace {

bool IsPhotograph(const qvDrawnImage& image) {
  return image.encoded.data ||
         (!image.mask && !image.stencil && image.rows->GetFormat() == qvPictureRows::Format::BGRA);
}

}  // namespace

const DocxRelationship& zwDocxMedia::Add(std::span<const std::uint8_t> bytes,
                                         std::string_view extension) {
  DocxRelationship part = parts_.AddMedia(bytes, extension);
  // Each id given to services_ has to pass through here first, or the lookups with at() would
  // throw. The reference stays good while the map grows.
  return by_id_.try_emplace(part.id, part).first->second;
}

void zwDocxMedia::ForgetUnlessShared() {
  // With empty services the lookups find nothing, so a new part is added. by_id_ stays.
  if (!shares_pictures_) services_ = qvExportServices();
}

std::optional<DocxRelationship> zwDocxMedia::WriteBitmapMedia(const qvKeptDrawing& picture) {
  ForgetUnlessShared();
  const COLORREF ink = picture.fill.color;
  qvDrawnImage as_seen = *picture.image;
  if (as_seen.stencil) as_seen.matte = ink;  // in another colour it is another picture
  // Large ones are mostly scans, and all different; their files tell that just as well.
  const bool is_known_by_file = picture.IsLargePicture() && !as_seen.encoded.data;
  if (const std::string* const id =
          is_known_by_file ? services_.LookupOrigin(as_seen) : services_.LookupImageCache(as_seen))
    return by_id_.at(*id);

  const qvDrawnImage image = qvWithEnoughPixels(*picture.image, qvMatrix::Scale(0, 0));
  using enum qvImageFile::Type;
  // Encoded data goes into the part unchanged, unless a mask has to be worked in.
  auto file = image.encoded.data && !image.mask
                  ? std::optional(qvImageFile{Jpeg, *image.encoded.data})
                  : qvMakeImageFile(image, ink, IsPhotograph(image) ? Jpeg : Png);
  // Nothing has been stored or named yet, so a failed picture leaves no entry behind.
  if (!file) return std::nullopt;
  if (is_known_by_file) {
    using Format = zwExternalImageResource::Format;
    DocxRelationship part =
        WriteResourceMedia(std::move(file->bytes), file->type == Jpeg ? Format::Jpeg : Format::Png,
                           {image.rows->Width(), image.rows->Height()});
    services_.AddImageName(part.id);
    return part;
  }
  const DocxRelationship& part = Add(file->bytes, file->type == Jpeg ? "jpeg" : "png");
  // Gives the picture looked up above its id, so that its next use ends at that lookup.
  services_.AddImageName(part.id);
  return part;
}

std::optional<DocxRelationship> zwDocxMedia::WriteRendered(
    std::span<const std::shared_ptr<const qvKeptDrawing>> drawings, const qvRectF& area,
    double dots_per_inch, const qvDC& source) {
  auto picture = qvRenderDrawings(drawings, area, dots_per_inch, source);
  if (!picture) return std::nullopt;
  return WriteResourceMedia(std::move(picture->png), zwExternalImageResource::Format::Png,
                            picture->size);
}

DocxRelationship zwDocxMedia::WriteResourceMedia(Bytes file, zwExternalImageResource::Format format,
                                                 qvPoint size) {
  ForgetUnlessShared();
  auto resource = std::make_shared<zwExternalImageResource>(u"", format, size.x, size.y);
  resource->SetData(std::move(file));
  std::u16string name;
  // The shared name of a resource is the id of its part, which is why it serves as the key here.
  if (services_.FindSharedResource(name, *resource)) return by_id_.at(WideToUTF8(name));
  const DocxRelationship& part = Add(resource->GetData(), resource->GetExtension());
  services_.AddSharedResource(std::move(resource), UTF8ToWide(part.id));
  return part;
}
