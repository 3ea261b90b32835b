// The optimiser. A content shows its text in whatever pieces suited its maker: words, parts of
// words, whole rows of a table. Level 1 makes one text of each line and of each cell of a row, and
// level 2 one of each paragraph. Texts come to lie above what they don't touch, in reading order.
#pragma once

#include <optional>

#include "report/objects/containers/members.h"
#include "report/optimizer/line_joining.h"
#include "report/optimizer/page_rewrite.h"

class qvCellBorders;
class qvDocumentWords;

class qvOptimizedDoc {
 public:
  // Bits of a level.
  enum Flag { ApartWhenOverlapping = 4, ApartBeyondABlank = 8 };
  struct Options {
    bool joins_lines = true;
    bool builds_paragraphs = false;
    int flags = 0;
    std::optional<qvRect> area = {};   // texts outside of it stay as they are
    qvDocumentWords* words = nullptr;  // needed for paragraphs
  };

  explicit qvOptimizedDoc(const Options& options) : options_(options) {}

  // What the page would be; it is still as it was.
  qvPageRewrite Optimize(qvReportPage& page) const;
  // Lines made of copies of the texts among these, on no page.
  qvTextPieces OptimizeCopies(std::span<qvPDFObject* const> objects) const;

 private:
  enum class Blanks { Go, Stay };
  bool IsInArea(const qvPDFObject& object) const;
  qvTextPieces TakeTexts(qvMembers& objects, Blanks blanks, const qvActualTexts& actual_texts,
                         const qvCellBorders& borders) const;
  void JoinLines(qvTextPieces& pieces, qvMembers& others) const;
  qvJoinOptions GetJoinOptions() const;

  Options options_;
};
