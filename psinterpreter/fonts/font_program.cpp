/*
 * Keeps the glyphs of a font program, by name or else by CID, and gives their outlines from the
 * installed face, the TrueType program or the glyph itself.
 */
#include "psinterpreter/fonts/font_program.h"

#include "fonts/codes/glyph_names.h"

const psGlyph* psFontProgram::Find(std::string_view name, std::uint32_t cid) const {
  const auto look = [](const auto& glyphs, const auto& key) {
    const auto found = glyphs.find(key);
    return found == glyphs.end() ? nullptr : &found->second;
  };
  return name.empty() ? look(numbered_, cid) : look(named_, name);
}

const psGlyph& psFontProgram::Add(psGlyph glyph) {
  const auto add = [&](auto& glyphs, auto key) -> const psGlyph& {
    // A glyph that is already there wins, and entries of these maps don't move, so references to
    // glyphs stay good.
    return glyphs.try_emplace(std::move(key), std::move(glyph)).first->second;
  };
  return glyph.name.empty() ? add(numbered_, glyph.cid) : add(named_, glyph.name);
}

psTrueTypeBuilder& psFontProgram::BeginTrueType(const psSfnts& source) {
  description_.units_per_em = source.UnitsPerEm();
  return true_type.emplace(source);
}

qvPathRef psFontProgram::Outline(const psGlyph& glyph) const {
  // Number 0 of an installed face draws nothing.
  if (description_.face) return glyph.number ? description_.face->Outline(glyph.number) : nullptr;
  if (!true_type) return glyph.outline;
  // Kept even when null, so that a blank isn't read again.
  const auto [known, is_new] = true_type_outlines_.try_emplace(glyph.number);
  if (is_new) known->second = true_type->Outline(glyph.number);
  return known->second;
}

std::u16string psTextOfGlyphName(std::string_view name) {
  for (const std::string_view ligature : {"ff", "fi", "fl", "ffi", "ffl"}) {
    if (name == ligature) return {name.begin(), name.end()};
  }
  return qvTextOfGlyphName(name);
}
