#include "report/optimizer/styled_line.h"

#include <algorithm>
#include <cmath>

#include "fonts/appearance_fonts.h"
#include "platform/units.h"

namespace {

// A drop cap, or the sum below a bill, is no word of the line.
bool HasSizeOfNeighbour(const qvTextPiece& a, const qvTextPiece& b) {
  return std::max(a.em, b.em) < 1.5f * std::min(a.em, b.em);
}

TextFormat MakeFormat(const qvTextPiece& piece, std::size_t face, TextFormat format) {
  const std::size_t style = qvStyleOf(qvDescribeFont(*piece.glyphs->GetFont()));
  const float size = qvTwipsToPoints(piece.glyphs->GetEm()) * 10'000;
  format.Set(TextAttribute::Size, static_cast<std::int32_t>(std::lround(size)));
  format.Set(TextAttribute::Colour, static_cast<std::int32_t>(piece.GetColor()));
  format.Set(TextAttribute::Bold, 1, (style & 1) != 0);
  format.Set(TextAttribute::Italic, 1, (style & 2) != 0);
  format.Set(TextAttribute::Underline, 1, piece.underline);
  format.Set(TextAttribute::StrikeOut, 1, piece.strike_out);
  format.SetFace(face);
  return format;
}

// The blank beside a bold or underlined word is neither.
TextFormat MakeBlankFormat(const TextFormat& before, const TextFormat& next) {
  TextFormat blank = qvStyleOf(next.GetFont()) < qvStyleOf(before.GetFont()) ? next : before;
  for (const TextAttribute line : {TextAttribute::Underline, TextAttribute::StrikeOut})
    blank.Set(line, 1, before.Has(line) && next.Has(line));
  return blank;
}

}  // namespace

bool qvStyledLine::FitsIn(const qvTextPiece& piece) const {
  if (piece.text->GetRenderingMode() != TextRenderMode::Fill || piece.text->GetFill().brush ||
      !piece.CanLayOutAgain(ligatures_))
    return false;
  if (parts_.empty()) return true;
  constexpr std::int32_t unseen = 2;  // twips
  const qvTextPiece &head = *parts_.front().piece, &last = *parts_.back().piece;
  return std::abs(piece.baseline - head.baseline) <= unseen && HasSizeOfNeighbour(last, piece) &&
         piece.glyphs->GetShape() == head.glyphs->GetShape() &&
         piece.glyphs->GetHorizontalScale() == head.glyphs->GetHorizontalScale();
}

bool qvStyledLine::Add(const qvTextPiece& piece, bool has_blank_before) {
  const std::size_t face = FitsIn(piece) ? faces_.Add(*piece.glyphs->GetFont()) : 0;
  if (face > 0) parts_.push_back({&piece, has_blank_before, face});
  return face > 0;
}

qvRef<qvText> qvStyledLine::Make() const {
  const qvTextPiece& head = *parts_.front().piece;
  const qvRef<qvText> text = head.text->MakeWithGlyphs(head.GetLetters(), {});
  text->ForgetGlyphPositions();  // it gets others
  const TextFormat usual = text->GetFormattedText()->GetFormatAt(0);
  const float origin = text->GetGlyphs()->GetOrigin().x;
  FString words;
  std::vector<float> places;
  float end = 0;
  for (const Part& part : parts_) {
    const TextFormat format = MakeFormat(*part.piece, part.face, usual);
    if (part.has_blank_before) {
      const TextFormat& before = words.GetFormatAt(words.GetLength() - 1);
      words.AppendText(FString(qvString::FromWide(u" "), MakeBlankFormat(before, format)));
      places.push_back(end);
    }
    const qvTextGlyphs letters(part.piece->GetLetters());
    words.AppendText(FString(letters.GetText(), format));
    std::vector<float> offsets = letters.GetTextOffsets();
    for (float& offset : offsets)
      offset += letters.GetOrigin().x - origin;
    end = offsets.back();
    places.insert(places.end(), offsets.begin(), offsets.end() - 1);
  }
  places.push_back(end);
  text->SetStyledLine(words, faces_.MakeFont(text->GetDocument(), words), places);
  return text;
}
