// Gathers glyphs into one qvDrawnLine for as long as each goes on where the last one ended.
#pragma once

#include <string_view>
#include <vector>

#include "export/flow/drawn_text/drawn_line.h"
#include "fonts/spaced_letters.h"
#include "report/content/targets/glyph_place.h"

class qvDrawnLineBuilder {
 public:
  bool IsEmpty() const { return characters_.empty(); }
  qvPointF GetOrigin() const { return origin_; }
  // False when the glyph belongs to another line; an empty builder takes any. The text is no blank.
  bool Add(std::u16string_view text, const qvGlyphPlace& place, const qvDrawnStyle& style,
           const qvClipRef& clip);
  // A blank was drawn before the next glyph.
  void NoteBlank() { has_blank_ = true; }
  // Of a builder that isn't empty; it is afterwards. The line may say how it was typed.
  qvDrawnLine Finish(std::u16string_view typed);

 private:
  struct Character {
    char16_t unit;
    bool follows_blank;
    std::size_t style;
    float start, end, rise;
  };
  // Along the line and above it.
  struct Spot {
    float start, end, rise;
  };

  Spot Locate(const qvGlyphPlace& place) const;
  bool Continues(const Spot& spot, const qvGlyphPlace& place, const qvDrawnStyle& style) const;
  bool Overprints(std::u16string_view text, const Spot& spot, const qvDrawnStyle& style);
  void Repaint(Character& letter, qvDrawnStyle style, bool is_beside);
  std::size_t NumberOf(const qvDrawnStyle& style);
  bool JoinAccent(std::u16string_view text, const Spot& spot, const qvDrawnStyle& style);
  void Append(std::u16string_view text, const Spot& spot, const qvDrawnStyle& style);
  std::vector<qvLetterGap> MeasureGaps() const;
  std::vector<qvDrawnRun> MakeRuns() const;

  qvPointF origin_;
  qvPointF direction_;
  qvClipRef clip_;
  std::vector<qvDrawnStyle> styles_;
  std::vector<Character> characters_;
  Spot last_glyph_ = {};
  float right_ = 0;  // how far any glyph reaches
  bool has_blank_ = false;
  int typed_bracket_pairs_ = 0;  // see qvWithSeenBrackets; of all lines so far
};
