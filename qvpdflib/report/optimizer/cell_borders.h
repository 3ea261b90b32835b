// What parts the cells of a table, however close their words come to each other: upright rules, the
// edges of filled cells, and the structure of a tagged document.
#pragma once

#include <unordered_map>
#include <vector>

#include "pdf/document/structure/structure.h"
#include "report/objects/containers/members.h"
#include "report/optimizer/text_piece.h"

class qvReportPage;

class qvCellBorders {
 public:
  explicit qvCellBorders(const qvMembers& objects);

  // The x of those that cross the line of these glyphs, from left to right.
  std::vector<float> FindAcross(const qvTextGlyphs& glyphs) const;
  // Tells the piece which of them is the next one at its left.
  void MarkLeftOf(qvTextPiece& piece) const;
  // Does a level rule part the rows of the two, which stand below each other?
  bool PartRows(const qvTextPiece& above, const qvTextPiece& below) const;

 private:
  struct Border {
    std::int32_t across;  // the x of an upright one, the y of a level one
    std::int32_t start;
    std::int32_t end;
    COLORREF ground;    // of what is filled, if it is the edge of that; else qvNoColor
    std::size_t place;  // of the object among the others
  };
  using Borders = std::vector<Border>;

  void Add(const qvPDFObject& object, std::size_t place);
  void AddSide(const qvRect& side, COLORREF ground, std::size_t place);
  std::span<const Border> FindBetween(const Borders& borders, std::int32_t first,
                                      std::int32_t last) const;
  // Those between two x, from left to right. The words begin there, on their line.
  template <class Visit>
  void VisitAcross(std::int32_t first, std::int32_t last, qvPointF words, float em,
                   Visit visit) const;
  bool IsCovered(const Border& border, std::int32_t y) const;
  bool IsOfMarkedWords(const Border& border, bool touches_words) const;

  Borders upright_;  // these two in the order of `across`
  Borders level_;
  std::vector<std::pair<std::size_t, qvRect>> grounds_;  // what is filled, in order of its place
  // For the words of a drawing with thousands of lines. Behind them nothing parts words any more.
  static constexpr std::int64_t most_looks = 100'000'000;
  mutable std::int64_t looks_ = 0;
};

// The cells that the structure of the document knows.
class qvTaggedCells {
 public:
  explicit qvTaggedCells(qvReportPage& page);
  // Null for what lies in none.
  const void* Find(const qvPDFObject& object);

 private:
  const void* FindCell(qvPDFStructTreeElement* element);

  qvReportPage& page_;
  std::vector<qvRef<qvPDFStructTreeElement>> owners_;  // by the numbers of their content
  std::unordered_map<const qvPDFStructTreeElement*, const void*> cells_;
};
