// Image and form XObjects. Pictures keep their encoded bytes; samples are decoded while a
// device reads rows.
#pragma once

#include <memory>

#include "colorspace/colorspace.h"
#include "pdf/syntax/resource.h"
#include "platform/canvas.h"

class qvPDFImage : public qvPDFResource {
 public:
  qvPDFImage();

  ResourceType GetResourceType() const override { return ResourceType::XObject; }
  bool IsSameResource(const qvPDFResource& other) const override;
  bool HasResources() const override { return IsForm(); }
  bool saveOnlyToMainStream() const override { return true; }

  bool IsForm() const { return Subtype == "Form"; }

  // ---- Forms ----
  qvMatrix GetMatrix() const;
  qvRectF GetBBox() const;

  // ---- Pictures ----
  int GetWidth() const;
  int GetHeight() const;
  bool IsStencil() const;  // ImageMask: painted with the fill
  qvPDFColorSpace* GetColorSpace() const;
  // Colours as the screen shows them; a stencil as Bits, where 0 is painted. Null when the data
  // can't be decoded at all. `resources` holds the colour spaces that are called by name.
  std::shared_ptr<qvPictureRows> OpenRows(qvResourceMap* resources) const;
  // The opacity from SMask, Mask or colour key; null when it is opaque.
  std::shared_ptr<qvPictureRows> OpenMask(qvResourceMap* resources) const;
};
