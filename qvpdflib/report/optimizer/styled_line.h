// Lines whose words differ in face, size or colour, or in the lines beneath them. Glyphs that were
// read have one look, so such a line is laid out, with advances that keep each character in its
// place.
#pragma once

#include "report/optimizer/face_list.h"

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

  qvLigatures ligatures_;
  qvFaceList faces_;
  std::vector<Part> parts_;
};
