// Glyphs of one font program that one operator has shown in one size.
#pragma once

#include <optional>
#include <vector>

#include "psinterpreter/output/paints.h"

class psFontProgram;
struct psGlyph;

struct psGlyphRecord {
  struct Shown {
    const psGlyph* glyph;  // lives as long as the program
    std::uint32_t code;    // by which the job knows it
    qvPointF origin;
  };

  std::shared_ptr<const psFontProgram> program;
  qvMatrix em_to_page;  // without a translation
  std::vector<Shown> glyphs;
  // Of a font whose glyphs are stroked; its lengths are in em.
  std::optional<psPen> pen;
  psColorRef color;
  psClipRef clip;
};
