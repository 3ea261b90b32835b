// What single glyphs of a text stand for where their content says something else than their font:
// by their numbers in ascending order, and from left to right as glyphs tell their letters. Devices
// hear it before they get those glyphs.
#pragma once

#include <string>
#include <utility>
#include <vector>

using qvGlyphWords = std::vector<std::pair<std::size_t, std::u16string>>;
