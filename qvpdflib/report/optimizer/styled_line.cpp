/*
 * Lays several glyph pieces of one line out as a single styled text. Add takes the pieces from
 * left to right, checks each against the one that stands on the line, finds it a face and may move
 * that level to a larger newcomer. Make then turns the parts into formatted words with one place
 * per character and puts them into a text made from the first part. The parts point at pieces that
 * the caller owns, so these must stay where they are until Make is done, and at least one Add must
 * have succeeded before it.
 */
#include "report/optimizer/styled_line.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearance_fonts.h"
#include "platform/units.h"

namespace {

// A drop cap, or the sum below a bill, is no word of the line.
bool HasSizeOfNeighbour(const qvTextPiece& a, const qvTextPiece& b) {
  // The bound itself is out: beside an em of 200, one of 299 is a neighbour and one of 300 is not.
  return std::max(a.em, b.em) < 1.5f * std::min(a.em, b.em);
}

constexpr float unseen = 2;  // twips

// The margin keeps sizes that differ by little from counting as different: 170 is smaller than
// 200, 190 is not.
bool IsSmaller(const qvTextPiece& a, const qvTextPiece& b) {
  return a.em < 0.9f * b.em;
}

// What is not set here, such as attributes common to the whole line, stays as it is in the format
// passed in.
TextFormat MakeFormat(const qvTextPiece& piece, std::size_t face, TextFormat format) {
  const std::size_t style = qvStyleOf(qvDescribeFont(*piece.glyphs->GetFont()));
  // Sizes are stored in ten-thousandths of a point, so an em of 240 twips, which is 12 points,
  // gives 120,000.
  const float size = qvTwipsToPoints(piece.glyphs->GetEm()) * 10'000;
  format.Set(TextAttribute::Size, static_cast<std::int32_t>(std::lround(size)));
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(piece.GetColor()));
  format.Set(TextAttribute::Bold, 1, (style & 1) != 0);
  format.Set(TextAttribute::Italic, 1, (style & 2) != 0);
  format.Set(TextAttribute::Underline, piece.underline, piece.underline != 0);
  format.Set(TextAttribute::StrikeOut, piece.strike_out, piece.strike_out != 0);
  format.SetFace(face);
  return format;
}

// The blank beside a bold, underlined or raised word is neither.
TextFormat MakeBlankFormat(const TextFormat& before, const TextFormat& next) {
  // Pairs compare their first member first, so a blank prefers a neighbour that is not raised, and
  // then the one with the lower style. With equal ranks it takes the format before it.
  const auto rank = [](const TextFormat& format) {
    return std::pair(format.IsRaised(), qvStyleOf(format.GetFont()));
  };
  TextFormat blank = rank(next) < rank(before) ? next : before;
  // A line runs on through the blank only where the words at both sides have it; otherwise it
  // would stick out behind a word.
  for (const TextAttribute line : {TextAttribute::Underline, TextAttribute::StrikeOut})
    blank.Set(line, before.Get(line), before.Has(line) && next.Has(line));
  return blank;
}

}  // namespace

bool qvIsRaisedSign(const qvTextPiece& sign, const qvTextPiece& line) {
  // Page coordinates grow downwards, so a positive rise means that the sign stands higher.
  const auto rise = static_cast<float>(line.baseline - sign.baseline);
  // Small signs may stand further off than those about as large as the line. With a line em of
  // 200, a sign of 120 may be off by less than 140 twips, one of 190 by less than 50.
  const float most = (IsSmaller(sign, line) ? 0.7f : 0.25f) * line.em;
  // A numerator has its bar below it and a denominator above, so the direction of the shift
  // decides which bar counts.
  const bool is_in_fraction = rise > 0 ? sign.has_bar_below : sign.has_bar_above;
  return std::fabs(rise) > unseen && std::fabs(rise) < most && sign.em > 0.4f * line.em &&
         sign.em < 1.1f * line.em && !is_in_fraction && !sign.underline && !sign.strike_out;
}

const qvTextPiece& qvFindLevel(const qvTextPiece& first, const qvTextPiece& next) {
  return IsSmaller(first, next) && qvIsRaisedSign(first, next) ? next : first;
}

// Measured from the level as it is now. Since a later Add can move the level, rises are not stored
// with the parts but worked out in Make.
float qvStyledLine::GetRise(const qvTextPiece& piece) const {
  const float rise = level_->GetLetters().places[0].y - piece.GetLetters().places[0].y;
  return std::fabs(rise) > unseen ? rise : 0;
}

bool qvStyledLine::FitsIn(const qvTextPiece& piece) const {
  // The format of a part carries a plain colour but no brush or outline, so pieces that need these
  // are turned down, even as the first one.
  if (piece.text->GetRenderingMode() != TextRenderMode::Fill || piece.text->GetFill().brush ||
      !piece.CanLayOutAgain(ligatures_))
    return false;
  if (parts_.empty()) return true;
  if (piece.glyphs->GetShape() != level_->glyphs->GetShape()) return false;
  if (GetRise(piece) == 0) return HasSizeOfNeighbour(*level_, piece);
  // A shifted piece is either a sign beside the level, or larger words behind a raised sign, which
  // then become the level themselves.
  return qvIsRaisedSign(piece, *level_) || &qvFindLevel(*level_, piece) == &piece;
}

bool qvStyledLine::Add(const qvTextPiece& piece, bool has_blank_before) {
  const float scale = piece.glyphs->GetHorizontalScale();
  const float usual = parts_.empty() ? scale : parts_[0].piece->glyphs->GetHorizontalScale();
  // Scales are relative to the first part, whose own is thus 1; behind a first part at 100, one at
  // 90 gets 0.9. The first scale was above zero when it was added, so the division is sound. Face
  // 0 means that there is none.
  const std::size_t face =
      scale > 0 && FitsIn(piece) ? faces_.Add(*piece.glyphs->GetFont(), scale / usual) : 0;
  if (face == 0) return false;
  parts_.push_back({&piece, has_blank_before, face});
  level_ = level_ ? &qvFindLevel(*level_, piece) : &piece;
  return true;
}

qvRef<qvText> qvStyledLine::Make() const {
  const qvTextPiece& head = *parts_.front().piece;
  const qvRef<qvText> text = head.text->MakeWithGlyphs(head.GetLetters(), {});
  text->ForgetGlyphPositions();  // it gets others
  // From the first character on, which may stand behind the next one, as an accent does.
  text->SetBoundRect(
      text->GetBoundRect().Offset(text->GetGlyphs()->GetTextOffsets().front(), GetRise(head)));
  // Read before SetStyledLine replaces the text; all parts start from this format.
  const TextFormat usual = text->GetFormattedText()->GetFormatAt(0);
  const float origin = text->GetGlyphs()->GetOrigin().x;
  FString words;
  std::vector<float> places;
  float end = 0;
  for (const Part& part : parts_) {
    TextFormat format = MakeFormat(*part.piece, part.face, usual);
    // The rise is a share of the part's own em: 60 twips at an em of 120 become 0.5.
    format.SetRise(GetRise(*part.piece) / part.piece->glyphs->GetEm());
    // The first part must come without a blank before it, as the blank takes its format from the
    // last character already in the words.
    if (part.has_blank_before) {
      const TextFormat& before = words.GetFormatAt(words.GetLength() - 1);
      words.AppendText(FString(qvString::FromWide(u" "), MakeBlankFormat(before, format)));
      // The blank begins where the part before ends and so fills the gap, however wide: from 500
      // to a part at 560 it gets 60.
      places.push_back(end);
    }
    const qvTextGlyphs letters(part.piece->GetLetters());
    words.AppendText(FString(letters.GetText(), format));
    // There is one offset more than there are characters; the last is the end of the part. It is
    // kept apart, as the next part may begin elsewhere.
    std::vector<float> offsets = letters.GetTextOffsets();
    for (float& offset : offsets)
      offset += letters.GetOrigin().x - origin;
    end = offsets.back();
    places.insert(places.end(), offsets.begin(), offsets.end() - 1);
  }
  // Closes the list, which has to hold one place more than the words have characters.
  places.push_back(end);
  if (const qvTextPiece& last = *parts_.back().piece; last.HasBlankBehind()) {
    // It parts the words of this line from those of the next, and is no part of the box.
    TextFormat format = words.GetFormatForNew(words.GetLength());
    for (const TextAttribute line : {TextAttribute::Underline, TextAttribute::StrikeOut})
      format.Set(line, 1, false);
    words.AppendText(FString(qvString::FromWide(u" "), format));
    places.push_back(end + last.blank_width);
  }
  text->SetStyledLine(words, faces_.MakeFont(text->GetDocument(), words), places);
  qvRectF box = text->GetBoundRect();
  box.right = box.left + end;
  text->SetBoundRect(box);
  return text;
}
