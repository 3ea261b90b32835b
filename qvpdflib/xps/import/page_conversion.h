// The one walk that makes objects of a page's elements: a polygon or a picture of each path, a text
// of each run of glyphs. Canvases leave only their transforms, clips and opacities in those.
#pragma once

#include "dc/drawing/clip.h"
#include "dc/drawing/fill.h"
#include "xps/model/parts.h"
#include "xps/model/visuals.h"
#include "xps/package/package_resources.h"

class qvBrush;
class qvPDFObject;
class qvPicture;
class qvReportDoc;

namespace xps {

// All in which the roads differ.
struct ConversionOptions {
  // Else only that of a path counts, for a plain fill, and that of a gradient or a visual brush.
  // What has none at all is unseen on both roads.
  bool all_opacities = true;
  bool image_brushes = false;  // also where a picture would do
  bool system_fonts = false;   // of the same family, for runs that have their text
  double scale = 1;
};

class PageConversion {
 public:
  using Objects = std::vector<qvRef<qvPDFObject>>;

  PageConversion(qvReportDoc& document, PackageResources& resources,
                 const ConversionOptions& options);
  ~PageConversion();

  // For the page of that index.
  Objects Convert(const FixedPage& source, std::int32_t page);

 private:
  // What an element inherits, and where its objects go.
  struct Scope {
    qvReportDoc& document;
    std::int32_t page;
    Objects& objects;
    qvMatrix to_page;  // from units to twips
    qvClipRef clip = nullptr;
    float opacity = 1;
  };

  // ---- The walk (page_conversion.cpp) ----
  void ConvertVisual(const PageElement& element, const Scope& outer);
  void ConvertPath(const Path& path, const Scope& scope, float fill_opacity);
  void ConvertFigures(const Path& path, const Scope& scope, float fill_opacity);
  static void Add(qvRef<qvPDFObject> object, const Scope& scope);
  float Heeded(float opacity) const;

  // ---- Brushes (brush_conversion.cpp) ----
  qvPen MakePen(const Path& path, const Scope& scope) const;
  qvFill MakeFill(const Brush& brush, const Scope& scope, float opacity);
  qvRef<qvBrush> CreateImageBrush(const ImageBrush& brush, const Scope& scope);
  qvRef<qvBrush> CreateVisualBrush(const VisualBrush& brush, const Scope& scope);
  // False when the area needs the brush itself.
  bool ConvertToPicture(const ImageBrush& brush, const qvPathRef& area, FillRule rule,
                        const Scope& scope);

  // ---- Text (glyph_conversion.cpp) ----
  void ConvertGlyphs(const Glyphs& glyphs, const Scope& scope);

  qvReportDoc& document_;
  PackageResources& resources_;
  ConversionOptions options_;
  // Each with its cell, and at the place of the cell itself.
  std::unordered_map<const VisualBrush*, qvRef<qvBrush>> cells_;
};

}  // namespace xps
