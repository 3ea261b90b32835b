// The objects that only give scripts names for values.
#include "javascript/bindings/conversions.h"
#include "javascript/bindings/field/color_arrays.h"
#include "javascript/bindings/field/field_object.h"
#include "javascript/bindings/host/host_objects.h"

namespace {

constexpr std::pair<std::string_view, JSColorValue> named_colors[] = {
    {"red", {JSColorSpace::RGB, {1, 0, 0}}},
    {"green", {JSColorSpace::RGB, {0, 1, 0}}},
    {"blue", {JSColorSpace::RGB, {0, 0, 1}}},
    {"cyan", {JSColorSpace::CMYK, {1, 0, 0, 0}}},
    {"magenta", {JSColorSpace::CMYK, {0, 1, 0, 0}}},
    {"yellow", {JSColorSpace::CMYK, {0, 0, 1, 0}}},
    {"black", {JSColorSpace::G, {0}}},
    {"white", {JSColorSpace::G, {1}}},
    {"dkGray", {JSColorSpace::G, {0.25}}},
    {"gray", {JSColorSpace::G, {0.5}}},
    {"ltGray", {JSColorSpace::G, {0.75}}},
    {"transparent", {JSColorSpace::T, {}}},
};

constexpr std::pair<std::string_view, std::string_view> named_fonts[] = {
    {"Times", "Times-Roman"},
    {"TimesB", "Times-Bold"},
    {"TimesI", "Times-Italic"},
    {"TimesBI", "Times-BoldItalic"},
    {"Helv", "Helvetica"},
    {"HelvB", "Helvetica-Bold"},
    {"HelvI", "Helvetica-Oblique"},
    {"HelvBI", "Helvetica-BoldOblique"},
    {"Cour", "Courier"},
    {"CourB", "Courier-Bold"},
    {"CourI", "Courier-Oblique"},
    {"CourBI", "Courier-BoldOblique"},
    {"Symbol", "Symbol"},
    {"ZapfD", "ZapfDingbats"},
    {"KaGo", "HeiseiKakuGo-W5-UniJIS-UCS2-H"},
    {"KaMi", "HeiseiMin-W3-UniJIS-UCS2-H"},
};

}  // namespace

void JSPutConstantObjects(JSObject& document, JSLocalRoots& roots) {
  JSObject* const colors = roots.NewObject();
  for (const auto& [name, color] : named_colors)
    colors->Put(name, JSColorToArray(color, roots), roots);
  JSObject* const fonts = roots.NewObject();
  for (const auto& [name, font] : named_fonts)
    fonts->Put(name, roots.NewString(font), roots);
  JSObject* const display = roots.NewObject();
  for (std::size_t state = 0; state < std::size(js_display_states); ++state)
    display->Put(js_display_states[state].name, state, roots);

  JSPutProperties(
      document,
      {{"color", colors},
       {"font", fonts},
       {"border", JSNewNameObject({"s", "d", "b", "i", "u"}, roots)},
       {"display", display},
       {"zoomtype",
        JSNewNameObject({"none", "fitP", "fitW", "fitH", "fitV", "pref", "refW"}, roots)}},
      roots);
}
