// Sets characters one after the other from the current point on: to paint them, to add them to the
// path, or only to learn their widths. It serves one operator.
#pragma once

#include <optional>

#include "psinterpreter/text/show_string.h"

class psTypesetter {
 public:
  enum class Use { Paint, Path, Measure };

  // Throws nocurrentpoint, unless it measures.
  psTypesetter(psInterpreter& ps, Use use);

  // Without moving on. Answers the width in user space.
  psPoint Set(const psCharacter& character);
  // By a distance in user space.
  void Advance(psPoint distance) { pen_ = pen_ + psTransformDistance(ctm_, distance); }
  // Hands over what is left, and moves the current point.
  void Finish();

 private:
  void SelectFont(psDict& font);
  psPoint SetOutline(const psLoadedGlyph& loaded, std::uint32_t code, const qvMatrix& to_user);
  psPoint SetDrawn(psGlyphSelector selector, const psObject& procedure, const qvMatrix& to_user);
  // To the page, for a glyph whose origin lies so far from the pen in its own space.
  qvMatrix Place(const qvMatrix& to_user, psPoint shift) const;
  void Deliver();

  psInterpreter& ps_;
  Use use_;
  qvMatrix ctm_;
  psPoint pen_;
  bool is_vertical_ = false;

  psDict* font_ = nullptr;
  qvMatrix font_matrix_;
  std::optional<double> stroke_width_;
  std::optional<psGlyphLoader> loader_;  // of a font with outlines
  psGlyphRecord run_;
};
