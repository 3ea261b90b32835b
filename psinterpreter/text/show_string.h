// Cuts the string of a show into characters, and finds the font of each. A composite font hands
// each one down to one of its descendants.
#pragma once

#include <optional>
#include <string_view>

#include "psinterpreter/fonts/glyph_loader.h"

struct psCharacter {
  psDict* font = nullptr;  // never a composite one
  psGlyphSelector selector = {};
  qvMatrix to_user = {};   // the matrices of the fonts above it
  std::uint32_t code = 0;  // what `widthshow` compares
};

class psShowString {
 public:
  psShowString(psInterpreter& ps, psDict& font, std::string_view bytes);

  // Nothing at the end.
  std::optional<psCharacter> Next();

 private:
  std::uint32_t TakeByte();
  bool TakeMark();
  std::uint32_t TakeRangedCode(ByteView vector, psCharacter& character);
  void Descend(psCharacter& character, bool has_first_byte);

  psInterpreter& ps_;
  psDict& font_;
  psFontType type_;
  std::string_view rest_;
  std::uint32_t marked_font_ = 0;  // the last mark in the string was for this one
};
