// Takes glyphs out of a font dictionary into its font program, and tells their metrics. It serves
// one operator: what it has read of the dictionary may change afterwards.
#pragma once

#include <optional>

#include "psinterpreter/fonts/char_string.h"
#include "psinterpreter/fonts/font_directory.h"

// Which glyph of a font: by its name, or else by its code or CID.
struct psGlyphSelector {
  std::uint32_t code = 0;
  const psName* name = nullptr;
};

// Lengths are in the glyph's space.
struct psLoadedGlyph {
  psFontProgramRef program;
  const psGlyph* glyph = nullptr;
  psObject procedure;  // in place of both, where the font has one for this glyph
  qvMatrix to_font;    // the matrix of that part of a CID-keyed font which it belongs to
  double em = 1;
  psPoint width;
  psPoint shift;  // from the current point to its origin
};

// A set of characters whose numbers many CID-keyed fonts share.
struct psCharacterCollection {
  std::string_view ordering;
  std::string_view language;
  // The letters that are half as wide as the others.
  std::uint32_t first_half;
  std::uint32_t last_half;
};
// Null for a "CIDSystemInfo" that doesn't name one.
const psCharacterCollection* psFindCharacterCollection(const psDict& system_info);

// For the fonts with outlines; what can't be read is an invalidfont.
class psGlyphLoader {
 public:
  psGlyphLoader(psInterpreter& ps, psDict& font);
  ~psGlyphLoader();
  psGlyphLoader(const psGlyphLoader&) = delete;
  psGlyphLoader& operator=(const psGlyphLoader&) = delete;

  psLoadedGlyph Load(psGlyphSelector selector, bool is_vertical);

 private:
  psLoadedGlyph LoadNamed(const psName* name, std::uint32_t code);
  const psFontProgramRef& FindStandIn(std::string_view language);
  psLoadedGlyph LoadStandIn(std::string_view name);
  const psGlyph& TakeStandInForCID(std::uint32_t cid, const psCharacterCollection& collection);
  void PreferInstalled(psLoadedGlyph& loaded, std::uint32_t code);
  const psGlyph& TakeInstalled(psFontProgram& program, std::string_view name);
  psLoadedGlyph LoadCID(std::uint32_t cid);
  psLoadedGlyph Loaded(const psFontProgramRef& program, const psGlyph& glyph, double em) const;

  const psGlyph& TakeOutline(psGlyph wanted, std::uint32_t code, ByteView program,
                             const psDict& part);
  psCharStringFont ReadCharStringFont(const psDict& part);
  std::optional<std::vector<double>> RunOtherSubroutine(const psObject& procedure,
                                                        std::span<const double> arguments,
                                                        qvPointF pen);
  ByteView ReadSubroutine(const psDict& private_values, std::size_t index);
  const psGlyph& TakeTrueType(psGlyph wanted, std::uint32_t code);
  psTrueTypeGlyph ReadTrueType(std::uint32_t number);
  std::uint32_t GlyphNumberOf(std::uint32_t cid) const;
  const psSfnts& Sfnts();
  void BeginAnotherProgram();
  const psGlyph& Keep(psGlyph glyph, std::uint32_t code);
  std::u16string FindText(const psGlyph& glyph, std::uint32_t code);
  char32_t CharacterInProgram(std::uint32_t number);
  void ApplyMetrics(const psObject& key, bool is_vertical, psLoadedGlyph& loaded);

  psInterpreter& ps_;
  psDict& font_;
  psFontState& state_;
  psFontType type_;
  const psDict* char_strings_;
  const psDict* metrics_;
  std::optional<psObject> change_metrics_;
  std::optional<psSfnts> sfnts_;
  Bytes subroutine_;
};

// The name that the font's encoding has for a code.
const psName* psGlyphNameForCode(psInterpreter& ps, const psDict& font, std::uint32_t code);
