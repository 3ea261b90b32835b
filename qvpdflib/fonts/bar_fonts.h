// Fonts whose glyphs are the bars of a code for machines to read. No other face has them, so what
// they show is drawn wherever a text would name its font only.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>

#include "fonts/line_font.h"
#include "platform/geometry.h"

class qvFontFace;
class qvPDFFont;

// Whether the glyphs of a font are such bars. They are asked for one by one, until that is known.
bool qvIsFontOfBars(int glyph_count, float em, const std::function<qvPathRef(int)>& get_outline);

// Looks at the glyphs of each font once, however many texts are asked for.
class qvBarFonts {
 public:
  // Whether the text with these codes is a row of bars; its first glyphs that paint something tell.
  bool Show(const qvPDFFont& font, std::span<const IqvLineFont::Code> text);

 private:
  std::map<std::weak_ptr<const qvFontFace>, bool, std::owner_less<>> faces_;
};
