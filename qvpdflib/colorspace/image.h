// Image and form XObjects, and pictures that stand inside page contents. Pictures keep their
// encoded bytes; samples are decoded while a device reads rows.
#pragma once

#include <memory>
#include <optional>

#include "colorspace/colorspace.h"
#include "pdf/syntax/resource.h"
#include "platform/canvas.h"

class qvPDFImage : public qvPDFResource {
 public:
  qvPDFImage() { SetDefaults(); }
  // A picture between BI and EI: its keys, mostly short ones, and the data after ID. Colour
  // spaces are found by name when it is drawn.
  static qvRef<qvPDFImage> MakeInline(const qvDictionary& keys, Bytes data, qvPDFSource* source);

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
  // without the picture. Null when the data can't be decoded at all.
  std::shared_ptr<qvPictureRows> OpenRows(const qvResourceMap* resources = nullptr) const;
  // The opacity from SMask, Mask or colour key; null when it is opaque.
  std::shared_ptr<qvPictureRows> OpenMask(const qvResourceMap* resources = nullptr) const;
  // 0xRRGGBB: into this the colours were mixed where the mask is not opaque.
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

  mutable std::optional<std::uint64_t> hash_;
};

// Matrix and rectangle as dictionaries have them; the identity and nothing for other numbers.
qvMatrix qvMakeMatrix(const qvArray<double>& numbers);
qvRectF qvMakeRect(const qvArray<double>& numbers);
