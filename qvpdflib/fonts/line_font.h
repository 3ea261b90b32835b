// What a device needs of a font to draw and measure a line of text. qvPDFFont implements it; codes
// are those of the font, whatever stands behind them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/text/string.h"
#include "fonts/glyph_target.h"
#include "platform/geometry.h"

class IqvLineFont {
 public:
  struct Code {
    std::uint32_t code = 0;
    float advance = 0;     // em; downwards in upright lines
    bool blank = false;    // word spacing is added after it
    bool missing = false;  // no face of the machine has its glyph
  };
  // The codes of a text, through the font's character map where it has one.
  virtual std::vector<Code> ReadCodes(const qvString& text) const = 0;

  // Draws the codes on the target, each at its place (twips). The matrix leads from the em square
  // (an em is 1, y upwards) to twips; its translation doesn't count.
  virtual void LayoutGlyphRun(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                              std::span<const Code> codes,
                              std::span<const qvPointF> places) const = 0;

  virtual float GetSize() const = 0;  // points
  // Above and below the baseline, in em, both positive. The ascent is that of the face, or the
  // top of its bounding box where that is higher.
  virtual float GetAscent() const = 0;
  virtual float GetDescent() const = 0;
  virtual bool IsUpright() const { return false; }  // lines run from top to bottom
  virtual bool IsBold() const { return false; }
  virtual bool IsUnderlined() const { return false; }
  virtual bool IsStruckOut() const { return false; }

 protected:
  ~IqvLineFont() = default;
};
