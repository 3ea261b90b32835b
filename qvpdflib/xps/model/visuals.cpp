/*
 * Writes paths, glyph runs, text fields and canvases as markup, for XPS or for XAML. A writer is
 * handed down from a canvas to its children, and each element appends its start tag with
 * attributes, then its property elements, then its end tag. That order is binding, since an
 * attribute can't follow the ">" of its tag. Runs of glyphs also build their Indices text here,
 * which has to happen before they are written.
 */
#include "xps/model/visuals.h"

namespace xps {
namespace {

// The list {1, 2, 3} is written as 1 2 3 1 2 3, while {1, 2} is written once. An empty list leaves
// the attribute out.
void WriteDashes(MarkupWriter& out, const std::vector<float>& dashes) {
  if (dashes.empty()) return;
  out.Raw(" StrokeDashArray=\"");
  // Dashes and gaps come in pairs, so an odd list takes two rounds.
  for (std::size_t i = 0; i < dashes.size() * (1 + dashes.size() % 2); ++i)
    out.Put(dashes[i % dashes.size()], 6).Raw(" ");
  out.Raw("\"");
}

// A brace at the beginning would be taken for a reference.
MetroString Unbraced(const MetroString& text) {
  return text.starts_with('{') ? "{}" + text : text;
}

// Ends the start tag that the caller has left open, so the attributes must be out by now. The fill
// has a name of its own in each element: "Glyphs.Fill", but "TextBox.Foreground".
void EndText(MarkupWriter& out, const Glyphs& text, const MetroString& element, const char* fill) {
  const bool has_children = text.Clip || text.Fill || text.OpacityMask;
  out.Line(has_children ? ">" : "/>");
  if (!has_children) return;
  out.Property(element + ".Clip", text.Clip).Property(element + fill, text.Fill);
  out.Property(element + ".OpacityMask", text.OpacityMask).Raw("</").Raw(element).Line(">");
}

}  // namespace

void Path::XMLWrite(MarkupWriter& out) const {
  const bool clips = Clip && Clip->HasSegments();
  // A path with a clip is written even when its own data has no segments.
  if (!clips && !(Data && Data->HasSegments())) return;
  out.Raw("<Path ");
  // The cast gives null for a missing stroke as well as for a brush of another kind, and in both
  // cases no Stroke is written.
  const auto* const line = dynamic_cast<const SolidColorBrush*>(Stroke.get());
  if (line && StrokeThickness > 0) out.Value("Stroke", line->Color);
  WriteDashes(out, StrokeDashArray);
  out.Plain(" StrokeDashCap", StrokeDashCap).Plain(" StrokeDashOffset", StrokeDashOffset);
  out.Plain(" StrokeEndLineCap", StrokeEndLineCap).Plain(" StrokeStartLineCap", StrokeStartLineCap);
  out.Plain(" StrokeLineJoin", StrokeLineJoin).Plain(" StrokeMiterLimit", StrokeMiterLimit);
  out.Value(" StrokeThickness", StrokeThickness).Value(" Opacity", Opacity);
  out.NonEmpty(" FixedPage.NavigateUri", NavigateUri);
  // Some readers fill each figure that is an element by itself, and so fill the holes too.
  const bool is_abbreviated = Fill && Data && Data->Figures.size() > 1;
  // The data goes out once, either here as an attribute or below as an element. A filled ring of
  // two figures takes this way; a single figure takes the other.
  if (is_abbreviated) Data->WriteAbbreviated(out, " Data", PathGeometry::Steps::Relative);
  out.Line(">");
  if (clips) out.Property("Path.Clip", Clip);
  out.Property("Path.Fill", Fill);
  if (!is_abbreviated) out.Property("Path.Data", Data);
  out.Property("Path.OpacityMask", OpacityMask).Line("</Path>");
}

void Glyphs::BuildIndices(std::span<const GlyphSpecification> glyphs) {
  Indices.clear();
  MarkupWriter out(Indices);
  for (const GlyphSpecification& glyph : glyphs) {
    // The address tells the first entry from the others, so the loop has to run over references
    // and not copies.
    if (&glyph != glyphs.data()) out.Raw(";");
    // Two code units shown by one glyph of index 37 with an advance of 55 become "(2:1)37,55". An
    // entry with nothing but defaults stays empty between its semicolons.
    if (glyph.code_units > 1 || glyph.glyphs > 1)
      out.Raw("(").Put(glyph.code_units).Raw(":").Put(glyph.glyphs).Raw(")");
    if (glyph.index) out.Put(static_cast<std::int32_t>(*glyph.index));
    const bool has_offsets = glyph.u_offset != 0 || glyph.v_offset != 0;
    // The comma holds the place of the advance even when there is none, so index 37 with offsets
    // alone begins with "37,,".
    if (glyph.advance || has_offsets) out.Raw(",");
    if (glyph.advance) out.Put(*glyph.advance);
    if (has_offsets) out.Raw(",").Put(Point2D{glyph.u_offset, glyph.v_offset});
  }
}

// XAML gets no transform, bidi level, sideways flag or link, so a run that depends on them looks
// different there.
void Glyphs::Write(MarkupWriter& out, bool as_xaml) const {
  out.Raw("<Glyphs");
  if (!as_xaml) out.Value(" RenderTransform", RenderTransform);
  out.Plain(" OriginX", OriginX).Plain(" OriginY", OriginY).NonEmpty(" FontUri", FontUri);
  out.Value(" FontRenderingEmSize", FontRenderingEmSize);
  if (!as_xaml) out.Plain(" BidiLevel", BidiLevel);
  if (!DeviceFontID.empty()) out.Plain(" DeviceFontID", DeviceFontID);
  if (!as_xaml) out.Value(" IsSideways", IsSideways ? "true" : "false");
  out.NonEmpty(" Indices", Indices).Value(" UnicodeString", Unbraced(UnicodeString));
  out.Plain(" StyleSimulations", StyleSimulations).Value(" Opacity", Opacity);
  out.NonEmpty(" Name", ST_Name(Name));
  if (!as_xaml) out.NonEmpty(" FixedPage.NavigateUri", NavigateUri);
  EndText(out, *this, "Glyphs", ".Fill");
}

void TextField::XAMLWrite(MarkupWriter& out) const {
  out.Raw("<TextBox").Plain(" Canvas.Left", OriginX);
  // OriginY is the baseline, while a box is placed by its top: a baseline at 100 with a size of 12
  // gives 88.
  out.Plain(" Canvas.Top", OriginY - FontRenderingEmSize);
  out.Plain(" Width", Width).Plain(" Height", Height).Value(" FontSize", FontRenderingEmSize);
  // A text of one space counts as an empty field.
  if (UnicodeString != " ") out.NonEmpty(" Text", Unbraced(UnicodeString));
  if (SimulatesBold(StyleSimulations)) out.Value(" FontWeight", "Bold");
  if (SimulatesItalic(StyleSimulations)) out.Value(" FontStyle", "Italic");
  out.Value(" BorderThickness", 0).Value(" Background", "{x:Null}");
  // The name is written while the arguments are made, and so still stands inside the start tag.
  EndText(out.NonEmpty(" Name", ST_Name(Name)), *this, "TextBox", ".Foreground");
}

void Canvas::Write(MarkupWriter& out, bool as_xaml) const {
  out.Raw("<Canvas").Value(" RenderTransform", RenderTransform);
  // Not every reader heeds a clip that is an element.
  if (Clip) Clip->WriteAbbreviated(out, " Clip");
  out.Value(" Opacity", Opacity).NonEmpty(" Name", ST_Name(Name));
  out.NonEmpty(" FixedPage.NavigateUri", NavigateUri).Value(" xml:lang", Lang);
  out.NonEmpty(" x:Key", Key).Line(">").Property("Canvas.OpacityMask", OpacityMask);
  for (const ElementRef& child : Children) {
    as_xaml ? child->XAMLWrite(out) : child->XMLWrite(out);
    // When this answers false the remaining children are left out, but the end tag below still
    // follows and the canvas stays balanced.
    if (!out.EndElement()) break;
  }
  out.Line("</Canvas>");
}

}  // namespace xps
