// The fonts of the machine, for jobs that only name a font.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "psinterpreter/fonts/font_program.h"

// Without the tag of a subset, and what drivers put behind a star.
std::string psNormalizeFontName(std::string_view name);

// The program has the name that was asked for. Null when there is no such font and, with
// `may_replace`, when there is none at all.
// With a language ("ja"), the replacement writes it.
psFontProgramRef psFindInstalledFont(std::string_view name, bool may_replace,
                                     std::string_view language = {});

// The glyphs of its face by the names that jobs know them by.
std::vector<std::pair<std::string, std::uint32_t>> psListInstalledGlyphs(const qvFontFace& face);
// 0 when the face has no such glyph.
std::uint32_t psFindInstalledGlyph(const qvFontFace& face, std::string_view name);
// That glyph of the program; a blank when the face lacks it.
const psGlyph& psTakeInstalledGlyph(psFontProgram& program, std::string_view name);
