// How wide the glyphs of the standard fonts are. Documents needn't say it, and where none of the
// faces with the same measures is installed, nothing else tells it.
#pragma once

#include <optional>
#include <string_view>

#include "platform/fonts/installed_fonts.h"

// In em, by the name of the glyph; as wide as a blank without a name. Nothing for a glyph that the
// font doesn't have.
std::optional<float> qvStandardWidth(const qvStandardFont& font, std::string_view glyph);
