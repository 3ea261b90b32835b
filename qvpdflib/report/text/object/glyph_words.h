// What single glyphs of a text stand for where their content says something else than their font:
// by their numbers in ascending order, and from left to right as glyphs tell their letters. Devices
// hear it before they get those glyphs.
#pragma once

#include <span>
#include <string>
#include <utility>
#include <vector>

class qvText;

using qvGlyphWords = std::vector<std::pair<std::size_t, std::u16string>>;

// Deals words for which texts stand together out to the glyphs of each. Nothing where their fonts
// say the same, or where one of them shows no glyphs that were read.
std::vector<qvGlyphWords> qvDealOutWords(std::u16string words,
                                         std::span<const qvText* const> texts);
