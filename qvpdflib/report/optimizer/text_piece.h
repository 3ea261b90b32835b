// A text with the measures by which it is joined to others or put into a cell. The steps that work
// on pieces never change a text of the page: what they make is a new one, and the page gets it only
// at the end (page_rewrite.h).
#pragma once

#include <limits>
#include <optional>
#include <vector>

#include "report/content/writing/glyph_cutting.h"
#include "report/optimizer/painting_order.h"
#include "report/text/object/text.h"
#include "report/text/object/text_glyphs.h"

struct qvTextPiece {
  enum class Kind : std::uint8_t {
    Glyphs,  // an upright line as a content showed it
    Line,    // one that is laid out
    Lines,   // several
    Turned,  // also mirrored, or running downwards
  };

  qvRef<qvText> text;
  // The object of the page that is to become this text, if it isn't that already; may be null.
  qvRef<qvText> original;
  std::size_t place = 0;  // of the object that it came from, in their list
  Kind kind = Kind::Turned;
  qvString link = {};  // that a file has laid over all of that object

  // Where it may be painted.
  qvPaintingRoom room = {};

  // Twips. Of a line from a content the box is that of its letters: without blanks at its ends, and
  // no higher than letters usually are, whatever its font claims.
  qvRect box;
  std::int32_t baseline = 0;
  float em = 0;
  float blank_width = 0;
  float line_height = 0;

  // Null unless it has glyphs; and those of them that lie between the blanks at its ends.
  std::shared_ptr<const qvTextGlyphs> glyphs;
  std::size_t first_glyph = 0;
  std::size_t glyph_count = 0;

  // What was drawn before it and is only blank, so that it is no piece; may be null.
  qvRef<qvText> blank_before;

  // It stands in another column than what comes before it, however near that is.
  bool begins_column = false;
  // The same for what comes after it.
  bool ends_column = false;
  // It belongs to the line before it, however wide the blank there is (loose_lines.h).
  bool goes_on = false;
  // In its text, several blanks stood before it: nobody justifies a line with them.
  bool has_blanks_before = false;
  // The border of a cell that is next to it at the left: what stands beyond is in another cell.
  std::int32_t left_border = std::numeric_limits<std::int32_t>::min();
  // That of a tagged document in which it stands; null without any.
  const void* cell = nullptr;

  // What it is to get when its line is finished.
  std::int32_t underline = 0;  // the values of its attributes (fonts/rich_text/text_rule.h)
  std::int32_t strike_out = 0;
  // A short line there may be the bar of a fraction.
  bool has_bar_above = false;
  bool has_bar_below = false;

  bool IsLine() const { return kind == Kind::Glyphs || kind == Kind::Line; }
  qvContentText GetLetters() const;
  // Of a line from a content: do its glyphs go on with a blank?
  bool HasBlankBehind() const { return first_glyph + glyph_count < glyphs->AsShown().codes.size(); }
  qvGlyphWords GetWords() const { return glyphs->GetWords(first_glyph, glyph_count); }
  // As qvCanLayOutAgain; a layout also knows only what the font says, and has the order that is
  // seen.
  bool CanLayOutAgain(qvLigatures ligatures) const {
    return GetWords().empty() && !glyphs->typed_line && qvCanLayOutAgain(GetLetters(), ligatures);
  }
  COLORREF GetColor() const;
  // The text as one that may be changed.
  qvText& Edit();
};
using qvTextPieces = std::vector<qvTextPiece>;

// Whole. The original is the text itself.
qvTextPiece qvMeasureText(qvRef<qvText> text, std::size_t place = 0);
// Cut at its wide gaps and at these rules (glyph_cutting.h); the first piece has the original.
// Glyphs that are all blanks give none.
void qvCutText(qvRef<qvText> text, std::size_t place, qvTextPieces& pieces,
               std::span<const float> rules = {});
// Whether glyphs go on where others end, on their line or as an index or an exponent.
bool qvTouches(const qvTextPiece& before, const qvTextPiece& next);
// Whether some border parts them, or the structure of the document.
bool qvAreInOneCell(const qvTextPiece& before, const qvTextPiece& next);
// The blank that was drawn by itself between two pieces of a line.
std::optional<qvTextPiece> qvFindBlankBetween(const qvTextPiece& before, const qvTextPiece& next);
// Looks at the others on the baseline of a piece, which are in the order of their baselines.
template <class Look>
void qvVisitBaseline(const qvTextPieces& pieces, const qvTextPiece& piece, Look look) {
  constexpr std::int32_t same_baseline = 10;
  constexpr std::ptrdiff_t most = 100;  // on either side in the list
  const auto number = &piece - pieces.data();
  for (const std::ptrdiff_t step : {1, -1}) {
    for (std::ptrdiff_t at = number + step;
         at >= 0 && at < std::ssize(pieces) && std::abs(at - number) <= most; at += step) {
      const qvTextPiece& other = pieces[static_cast<std::size_t>(at)];
      if (std::abs(other.baseline - piece.baseline) > same_baseline) break;
      look(other);
    }
  }
}
// In rows. What was drawn in one go and touches stays together, so formulas keep their order.
void qvSortPieces(qvTextPieces& pieces);
// Those with glyphs that stand on the same baseline, from left to right; the uppermost row first.
std::vector<std::vector<qvTextPiece*>> qvFindRowsOfGlyphs(qvTextPieces& pieces);

// Do both have the same face, size and style; and so that one object can show the glyphs of both?
bool qvHaveSameFont(const qvTextPiece& a, const qvTextPiece& b);
// The same for two lines of glyphs, each of which may be stretched a bit.
bool qvHaveSameFace(const qvTextPiece& a, const qvTextPiece& b);
// Whatever their faces are, and a bit stretched or not.
bool qvAreAsLarge(const qvTextPiece& a, const qvTextPiece& b);
// Where all of them may be painted together.
qvPaintingRoom qvFindSharedRoom(std::span<const qvTextPiece* const> pieces);
// Are both seen, and painted, in the same way, but for their colours? Only then may they be one.
bool qvHaveSamePaint(const qvTextPiece& a, const qvTextPiece& b);
// The clip takes nothing from it.
bool qvIsUnclipped(const qvTextPiece& piece);
// A dash, a star, a bullet, or a digit or a letter with a point or a parenthesis.
bool qvIsListMarker(const qvTextPiece& piece);
// Its rich text without the blanks at its ends.
FString qvGetTrimmedText(const qvTextPiece& piece);
