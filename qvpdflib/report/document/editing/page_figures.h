// What the figures of a page are for, as far as it matters to somebody who moves them: frames,
// rules and tinted boxes belong to the words in them and beside them, and get longer. All other
// figures keep their shape. Those that make a drawing, like the letters of a "DRAFT" behind the
// words, or the parts of a logo, keep their distances, too.
#pragma once

#include <span>
#include <vector>

#include "report/objects/pdf_object.h"

class qvFormXObject;

bool qvCanStretch(const qvPDFObject& object);

// Some programs draw all borders of a table as one polygon. These one by one, or the only box that
// a polygon is; nothing for all else.
std::vector<qvRectF> qvGetBorders(const qvPDFObject& object);

// One object of a page, or several that follow each other there and are one drawing.
struct qvPageFigure {
  std::span<const qvRef<qvPDFObject>> parts;
  qvRectF rect;           // on the paper
  bool is_fixed = false;  // as words in a form are

  qvPDFObject& GetFirst() const { return *parts.front(); }
  bool IsText() const { return parts.size() == 1 && GetFirst().GetType() == qvObjectTypeText; }
  bool IsLocked() const;
};
// All objects, in their order. A line of text has that height.
std::vector<qvPageFigure> qvFindFigures(std::span<const qvRef<qvPDFObject>> objects, float line);
// The upright texts in a form, and in those within it, that are as high as lines.
std::vector<qvPageFigure> qvFindWordsInForm(qvFormXObject& form, float line);
