/*
 * Writes brushes back as markup, each with its key so that references can name it. An XMLWrite
 * opens its tag and adds attributes to it in a chain of calls on the writer. The blank between two
 * attributes is part of the text passed in, either before a name or after the tag's name. Both
 * gradients leave their tag open for WriteRest, which adds what they share and closes it.
 */
#include "xps/model/brushes.h"

namespace xps {

std::shared_ptr<SolidColorBrush> SolidColorBrush::Create(ST_RscRefColor color) {
  auto brush = std::make_shared<SolidColorBrush>();
  brush->Color = color;
  return brush;
}

void SolidColorBrush::XMLWrite(MarkupWriter& out) const {
  out.Raw("<SolidColorBrush ").Plain("Color", Color).Value(" Opacity", Opacity);
  out.NonEmpty(" x:Key", Key).Line("/>");
}

// The name must be that of the tag the caller has opened, since the closing tag is made from it.
// Without stops the tag closes itself and nothing may follow.
void GradientBrush::WriteRest(MarkupWriter& out, std::string_view name) const {
  out.Plain(" SpreadMethod", SpreadMethod).Plain(" ColorInterpolationMode", ColorInterpolationMode);
  out.Value(" Opacity", Opacity).NonEmpty(" x:Key", Key).Value(" Transform", Transform);
  out.Line(GradientStops.empty() ? "/>" : ">");
  if (GradientStops.empty()) return;
  out.Raw("<").Raw(name).Line(".GradientStops>");
  for (const GradientStop& stop : GradientStops)
    out.Raw("<GradientStop").Value(" Color", stop.Color).Plain(" Offset", stop.Offset).Line("/>");
  out.Raw("</").Raw(name).Line(".GradientStops>").Raw("</").Raw(name).Line(">");
}

void LinearGradientBrush::XMLWrite(MarkupWriter& out) const {
  out.Raw("<LinearGradientBrush").Plain(" MappingMode", "Absolute");
  out.Plain(" StartPoint", StartPoint).Plain(" EndPoint", EndPoint);
  WriteRest(out, "LinearGradientBrush");
}

void RadialGradientBrush::XMLWrite(MarkupWriter& out) const {
  out.Raw("<RadialGradientBrush").Plain(" MappingMode", "Absolute");
  out.Plain(" Center", Center).Plain(" GradientOrigin", GradientOrigin);
  out.Plain(" RadiusX", RadiusX).Plain(" RadiusY", RadiusY);
  WriteRest(out, "RadialGradientBrush");
}

void ImageBrush::XMLWrite(MarkupWriter& out) const {
  out.Raw("<ImageBrush ").Plain("ImageSource", ImageSource);
  // Defaults are left out here, and TileMode is written only along with a Viewbox.
  if (Viewbox != Rect())
    out.Plain(" TileMode", TileMode).Plain(" Viewbox", Viewbox).Plain(" ViewboxUnits", "Absolute");
  if (Viewport != Rect()) out.Plain(" Viewport", Viewport).Plain(" ViewportUnits", "Absolute");
  if (Opacity != 1) out.Value(" Opacity", Opacity);
  out.NonEmpty(" x:Key", Key);
  if (!Transform.IsIdentity()) out.Value(" Transform", Transform);
  out.Line("/>");
}

void VisualBrush::XMLWrite(MarkupWriter& out) const {
  out.Raw("<VisualBrush ").Plain("TileMode", TileMode);
  out.Plain(" Viewbox", Viewbox).Plain(" Viewport", Viewport);
  out.Plain(" ViewboxUnits", "Absolute").Plain(" ViewportUnits", "Absolute");
  out.Value(" Opacity", Opacity).NonEmpty(" x:Key", Key).Value(" Transform", Transform).Line(">");
  // The visual is written as a property element, so this tag can't close itself as that of
  // ImageBrush does.
  out.Property("VisualBrush.Visual", Visual).Line("</VisualBrush>");
}

}  // namespace xps
