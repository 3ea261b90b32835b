// What is seen on a page: paths, runs of glyphs, and canvases that hold more of them.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "xps/model/brushes.h"
#include "xps/model/geometry.h"

namespace xps {

struct Visual : PageElement {
  XpsMatrix RenderTransform;
  GeometryRef Clip;
  float Opacity = 1;
  BrushRef OpacityMask;
  MetroString Name;
  MetroString NavigateUri;
  MetroString Lang;
};

struct Path : Visual {
  GeometryRef Data;
  BrushRef Fill;
  BrushRef Stroke;  // only a colour is written
  float StrokeThickness = 1;
  float StrokeMiterLimit = 10;
  float StrokeDashOffset = 0;          // in thicknesses,
  std::vector<float> StrokeDashArray;  // like these
  ST_Cap StrokeDashCap = ST_Cap::Flat;
  ST_Cap StrokeStartLineCap = ST_Cap::Flat;
  ST_Cap StrokeEndLineCap = ST_Cap::Flat;
  ST_LineJoin StrokeLineJoin = ST_LineJoin::Miter;

  void XMLWrite(MarkupWriter& out) const override;
};

// One entry of Indices. Lengths are hundredths of the em.
struct GlyphSpecification {
  std::optional<std::uint32_t> index = {};  // none: the font's glyph for the character
  std::optional<float> advance = {};        // none: the glyph's own
  float u_offset = 0;                       // along the line
  float v_offset = 0;                       // upwards
  // Of the first glyph of a cluster: so many UTF-16 units are shown by so many glyphs.
  std::int32_t code_units = 1;
  std::int32_t glyphs = 1;
};

struct Glyphs : Visual {
  BrushRef Fill;
  MetroString FontUri;  // the name of a part; in a collection of faces with "#" and a number
  float FontRenderingEmSize = 0;
  float OriginX = 0;
  float OriginY = 0;
  std::int32_t BidiLevel = 0;  // odd ones run from right to left
  bool IsSideways = false;
  ST_StyleSimulations StyleSimulations = ST_StyleSimulations::None;
  MetroString Indices;
  MetroString UnicodeString;
  MetroString DeviceFontID;
  std::vector<bool> CaretStops;

  void BuildIndices(std::span<const GlyphSpecification> glyphs);

  void XMLWrite(MarkupWriter& out) const override { Write(out, false); }
  void XAMLWrite(MarkupWriter& out) const override { Write(out, true); }

 private:
  void Write(MarkupWriter& out, bool as_xaml) const;
};

// Text that XAML shows as a box to type in.
struct TextField : Glyphs {
  float Width = 0;
  float Height = 0;

  void XAMLWrite(MarkupWriter& out) const override;
};

struct Canvas : Visual {
  std::vector<ElementRef> Children;

  void XMLWrite(MarkupWriter& out) const override { Write(out, false); }
  void XAMLWrite(MarkupWriter& out) const override { Write(out, true); }

 private:
  void Write(MarkupWriter& out, bool as_xaml) const;
};

}  // namespace xps
