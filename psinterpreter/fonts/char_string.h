// Runs the program of one glyph, of Type 1 or Type 2, and gives its outline, its width and its
// stems. The work for a glyph is bounded, whatever its subroutines do.
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"
#include "fonts/writers/cff_writer.h"
#include "platform/geometry.h"

// What the glyphs of one font share. All programs come as the font holds them.
struct psCharStringFont {
  struct Subroutines {
    std::size_t count = 0;
    std::function<ByteView(std::size_t index)> get = {};
  };

  int type = 1;
  int lead_bytes = 4;  // "lenIV"; below 0 the programs are not encrypted
  Subroutines local = {};
  Subroutines global = {};
  // For the two parts of an accented letter; empty when the font has no such glyph.
  std::function<ByteView(std::string_view name)> find_glyph = {};
  // Runs the font's own procedure of that number. The results come in the order in which it has
  // pushed them; nothing when the font has no such procedure.
  std::function<std::optional<std::vector<double>>(std::size_t number,
                                                   std::span<const double> arguments, qvPointF pen)>
      run_other = {};
  std::vector<double> weights = {};  // of the designs that a multiple master font blends
  double default_width = 0;
  double nominal_width = 0;
};

// In the units of the font, y upwards.
struct psCharStringGlyph {
  qvPathRef outline;
  qvPointF side_bearing;
  qvPointF width;
  std::vector<qvCFFHints> hints;  // none for an accented letter
};

// Nothing for a program that is damaged.
std::optional<psCharStringGlyph> psRunCharString(ByteView program, const psCharStringFont& font);
