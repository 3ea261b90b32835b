// A page may be read from its side, and a level one may have words that run up, down or aslant.
// Who only reads its tables has no paper to turn, so that is done here: a table that lies on its
// side is found like any other, and what stands by itself becomes a label.
#pragma once

#include <memory>

#include "report/tables/conversion/phrases.h"

// What one turns the paper for, and reads as one.
struct qvTurnedLabel {
  std::vector<qvPhrase> lines;  // as they are read then
  qvRect box;                   // on the level page
  // Of the level phrase above or below it, in whose column it is the head.
  std::optional<std::size_t> column = std::nullopt;
  bool is_head = false;  // also beside others, above a column without texts
};

// The matrix by which a page lies as most of its lines are read; the identity for nearly all.
qvMatrix qvFindReadingTurn(qvReportDoc& document, const qvTableMaterial& material,
                           const qvRectF& area);

class qvTurnedTexts {
 public:
  // Of a level page; its phrases are in the order of their lines.
  qvTurnedTexts(qvReportDoc& document, const qvTableMaterial& page,
                std::span<const qvPhrase> level);

  // Parts of the page that are tables once it is turned.
  struct Part {
    std::unique_ptr<qvTableMaterial> material;
    qvRect box;  // on the level page
  };
  std::vector<Part> parts;
  std::vector<qvTurnedLabel> labels;

 private:
  using Material = std::unique_ptr<qvTableMaterial>;
  struct Line {
    qvPhrase phrase;
    qvRect box;  // on the level page
    std::optional<std::size_t> column = std::nullopt;
    bool is_head = false;
  };
  using Lines = std::vector<Line>;
  using Group = std::vector<std::size_t>;  // numbers of lines

  Material NewMaterial() const;
  void ReadFromSide(int quarters);
  void ReadAslant();
  void FindColumnsOfShortHeads(Lines& lines) const;
  std::vector<Group> FindBlocks(const Lines& lines) const;
  bool StandsApart(const Group& group, const Lines& lines) const;
  static bool FormGrid(const Group& group, const Lines& lines);
  // The lines are in the order of their rows then.
  static bool IsTable(Group& group, const Lines& lines);
  void TakePart(const Lines& lines, const qvMatrix& turn);
  void AddLabels(Lines lines);
  std::optional<std::size_t> FindColumn(const qvRect& box, float em) const;

  qvReportDoc& document_;
  const qvTableMaterial& page_;
  std::span<const qvPhrase> level_;
  std::vector<std::size_t> level_from_top_;
  std::vector<Material> turned_;  // in which the labels have their pieces
};
