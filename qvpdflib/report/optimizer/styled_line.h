// Lines whose words differ in face, size or colour, in the lines beneath them, or in how far they
// are raised. Glyphs that were read have one look, so such a line is laid out, with advances that
// keep each character in its place.
#pragma once

#include "report/optimizer/face_list.h"

// Whether it stands a little above or below the line on which the other one is, as the number of a
// footnote does.
bool qvIsRaisedSign(const qvTextPiece& sign, const qvTextPiece& line);
// Which of two in a row stands on the line: the first one, unless it is a raised sign before larger
// words.
const qvTextPiece& qvFindLevel(const qvTextPiece& first, const qvTextPiece& next);

// From left to right, glyphs all.
class qvStyledLine {
 public:
  explicit qvStyledLine(qvLigatures ligatures) : ligatures_(ligatures) {}

  // False, and nothing added, for a piece that would look different in this line.
  bool Add(const qvTextPiece& piece, bool has_blank_before);
  qvRef<qvText> Make() const;

 private:
  struct Part {
    const qvTextPiece* piece;
    bool has_blank_before;
    std::size_t face;
  };
  bool FitsIn(const qvTextPiece& piece) const;
  float GetRise(const qvTextPiece& piece) const;

  qvLigatures ligatures_;
  qvFaceList faces_;
  std::vector<Part> parts_;
  const qvTextPiece* level_ = nullptr;  // stands on the line
};
