// Image and form XObjects, and pictures that stand inside page contents. Pictures keep their
// encoded bytes; samples are decoded while a device reads rows.
#pragma once

#include <memory>
#include <optional>

#include "colorspace/spaces/color_space.h"
#include "pdf/syntax/objects/resource.h"
#include "platform/canvas/canvas.h"

class qvPDFImage : public qvPDFResource {
 public:
  qvPDFImage() { SetDefaults(); }
  // A picture between BI and EI: its keys, mostly short ones, and the data after ID. Colour
  // spaces are found by name when it is drawn.
  static qvRef<qvPDFImage> MakeInline(const qvDictionary& keys, Bytes data, qvPDFSource* source);

  // A new picture from rows. What an encoding can't hold takes the nearest that can: black and
  // white pictures never become JPEG, colours never fax. Opacity becomes a soft mask. Null when
  // the rows can't be read.
  struct Encoding {
    enum class Kind { Flate, Fax, Jbig2, Jbig2Huffman, Jpeg, Jpeg2000 } kind = Kind::Flate;
    int quality = 75;      // of JPEG, 0 to 100; of JPEG 2000, see qvJPXEncoder
    bool stencil = false;  // black is painted with the fill
  };
  static qvRef<qvPDFImage> MakeFromRows(qvPictureRows& rows, const Encoding& encoding);
  // The file as it is; null when it is no JPEG file.
  static qvRef<qvPDFImage> MakeFromJpeg(Bytes data);
  // This picture with the long names that an object of a file must have, and its colour
  // space in place of a resource's name. The picture itself when it has them.
  qvRef<qvPDFImage> AsXObject(const qvResourceMap* resources);

  std::span<const DictionaryEntries> GetKeyTable() const override;
  void Clear() override;
  ResourceType GetResourceType() const override { return ResourceType::XObject; }
  bool IsSameResource(const qvPDFResource& other) const override;
  // For finding equal ones among many; reads the data once.
  std::uint64_t GetContentHash() const;
  bool HasResources() const override { return IsForm(); }
  bool saveOnlyToMainStream() const override { return true; }

  bool IsForm() const { return Subtype == "Form"; }

  // ---- Forms ----
  qvMatrix GetMatrix() const;
  // In the form's own space; empty without one.
  qvRectF GetBBox() const;
  struct Group {
    bool isolated = false;
    bool knockout = false;
    qvRef<qvPDFColorSpace> space;  // null: that of what lies around it
  };
  // Nothing for forms that are drawn like any other content.
  std::optional<Group> GetGroup() const;

  // ---- Pictures ----
  int GetWidth() const { return Width; }
  int GetHeight() const { return Height; }
  int GetBits() const { return ImageMask ? 1 : BitsPerComponent > 0 ? BitsPerComponent : 8; }
  bool IsStencil() const { return ImageMask; }  // painted with the fill
  // `resources` holds the colour spaces that are called by name. Null when the data itself says
  // what its colours are, for stencils, and when there is none.
  qvRef<qvPDFColorSpace> GetColorSpace(const qvResourceMap* resources = nullptr) const;
  // Colours as the screen shows them; a stencil as Bits, where 0 is painted. The rows live on
  // without the picture. Null when the data can't be decoded at all. Who needs only a half, a
  // quarter or an eighth of its width and height says 2, 4 or 8, and may get that sooner.
  std::shared_ptr<qvPictureRows> OpenRows(const qvResourceMap* resources = nullptr,
                                          int reduction = 1) const;
  // The opacity from SMask, Mask or colour key; null when it is opaque.
  std::shared_ptr<qvPictureRows> OpenMask(const qvResourceMap* resources = nullptr) const;
  // The data as a JPEG file that shows the same as the picture does: of gray and of red, green and
  // blue only, without masks.
  std::optional<Bytes> GetPlainJpeg(const qvResourceMap* resources = nullptr) const;
  // 0x00BBGGRR: into this the colours were mixed where the mask is not opaque.
  std::optional<std::uint32_t> GetMatte(const qvResourceMap* resources = nullptr) const;

  std::int32_t Width = 0;
  std::int32_t Height = 0;
  std::int32_t BitsPerComponent = 0;
  bool ImageMask = false;
  qvVariant ColorSpace;
  qvArray<double> Decode;
  bool Interpolate = false;
  qvVariant Mask;  // a stencil, or the colours that are not painted
  qvPDFLink<qvPDFImage> SMask;
  qvArray<double> Matte;  // of a soft mask

  std::int32_t FormType = 1;
  qvArray<double> BBox;
  qvArray<double> Matrix;
  qvPDFLink<qvPDFCoreObject> TransparencyGroup;

 private:
  qvVariant Resolve(const qvVariant& value) const;
  int GetOpacityInData() const;

  mutable std::optional<std::uint64_t> hash_;
};

// Matrix and rectangle as dictionaries have them; the identity and nothing for other numbers.
qvMatrix qvMakeMatrix(const qvArray<double>& numbers);
qvRectF qvMakeRect(const qvArray<double>& numbers);
