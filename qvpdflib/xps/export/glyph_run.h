// Gathers glyphs that follow each other on a line, however many calls drew them, so that the markup
// holds whole words with blanks between them, in the order in which they are read.
#pragma once

#include "xps/export/font_part.h"
#include "xps/model/visuals.h"

namespace xps {

class GlyphRun {
 public:
  struct Style {
    FontPart* font = nullptr;
    qvMatrix em_to_units;                 // an em is 1, y upwards; without translation
    std::optional<ST_RscRefColor> color;  // none: hidden, in the font's stretched characters
    friend bool operator==(const Style&, const Style&) = default;
  };

  // The matrix must have an inverse.
  GlyphRun(const Style& style, Point2D origin);

  const Style& GetStyle() const { return style_; }
  // The place is in units, the advance in em. False when the glyph belongs to another run.
  bool Add(FontPart::Glyph glyph, std::u16string_view text, Point2D place, float advance);
  // One for each change of direction; all from the left where readers know no other.
  std::vector<std::shared_ptr<Glyphs>> Finish(bool with_directions) const;

 private:
  struct Item {
    FontPart::Glyph glyph;
    std::u16string text;
    Point2D place;  // em from the origin, y upwards
  };

  static void ReadBackwards(std::vector<Item>& items);
  std::shared_ptr<Glyphs> MakeGlyphs(std::vector<Item> items, bool runs_backwards) const;
  void NameGlyphs(std::span<const Item> items, std::span<GlyphSpecification> entries) const;

  Style style_;
  qvMatrix to_em_;  // from units
  std::vector<Item> items_;
  float end_ = 0;  // of the last advance
};

}  // namespace xps
