// What a font dictionary is, and what the interpreter keeps beside it. Keys are read where they
// are whenever text is shown, since jobs change fonts that they have defined.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "psinterpreter/fonts/font_program.h"
#include "psinterpreter/objects/dictionary.h"
#include "psinterpreter/objects/memory.h"

struct psDrawnGlyph;

// "FontType", or what it is for a "CIDFontType".
enum class psFontType {
  Composite = 0,
  Type1 = 1,
  Type2 = 2,
  Type3 = 3,
  CIDOutlines = 9,
  CIDProcedures = 10,
  CIDTrueType = 11,
  CIDBitmaps = 32,
  TrueType = 42,
  Unknown = 1000,
};
psFontType psFontTypeCode(const psDict& font);
bool psFontIsCID(psFontType type);
// The usual one of its type when the font has none.
qvMatrix psFontGetMatrix(const psDict& font);
// "CIDFontName" or "FontName"; empty without both.
std::string_view psFontGetName(const psDict& font);
// The font of which a printer driver has made this one, with its style; empty when it doesn't tell.
std::string psFontGetOriginalName(const psDict& font);

// What a font shares with its copies, and with the same font when a later page defines it again.
struct psFontLineage {
  psFontProgramRef own;        // the glyphs that the job brings
  psFontProgramRef installed;  // for a font that is only named, or that the user wants installed
  psFontProgramRef stand_in;   // for a font that is shown while it has no glyphs at all
  bool is_unreported_replacement = false;
  std::uint64_t support = 0;  // see psHashGlyphSupport
  // By glyph numbers, from the character map of a TrueType program; read when a glyph has no name
  // that tells.
  std::optional<std::unordered_map<std::uint32_t, char32_t>> characters;
};

// The object under "FID", one for each `definefont`. It also stands under "Implementation", which
// jobs don't leave out of a copy.
struct psFontState final : psStorage {
  void Trace(psTracer& tracer) const override { tracer.Mark(defined); }

  const psDict* defined = nullptr;
  std::shared_ptr<psFontLineage> lineage;
  // Glyphs of procedures, by name or code.
  std::map<std::pair<const psName*, std::uint32_t>, std::shared_ptr<const psDrawnGlyph>> drawn;
};
// Null when the key holds none.
psFontState* psFindFontState(const psDict& dictionary, std::string_view key);

// Of a font with glyphs of its own, which goes by that name unless it has one.
psFontProgram::Description psDescribeFont(const psDict& font, std::string_view name);
// Of what decides how the glyphs come out beside their own data: subroutines, weights, tables.
std::uint64_t psHashGlyphSupport(const psDict& font);
// Of the glyphs that the font has now.
std::uint64_t psHashGlyphs(const psDict& font);
