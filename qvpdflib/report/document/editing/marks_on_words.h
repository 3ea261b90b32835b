// Highlights, underlines and the like mark words of a paragraph. They go with these when somebody
// writes before them or breaks the lines elsewhere; links do so by themselves (pages/page_links.h).
#pragma once

#include <memory>
#include <vector>

#include "report/objects/pdf_object.h"
#include "report/pages/linked_characters.h"

class qvMarksOnWords {
 public:
  qvMarksOnWords() = default;
  // Before the paragraph changes.
  explicit qvMarksOnWords(const qvPDFObject& paragraph);
  bool IsEmpty() const { return marks_.empty(); }
  // Whether that object marks some of its words.
  bool Has(const qvPDFObject& object) const;
  // Afterwards; recorded for undo. Marks whose words have gone stay where they are.
  void Follow(const qvPDFObject& paragraph) const;

 private:
  struct Mark {
    qvRef<qvPDFObject> object;
    std::vector<qvRectF> areas;                                         // line by line
    std::vector<std::shared_ptr<const qvLinkedCharacters>> characters;  // null beside the words
  };
  std::vector<Mark> marks_;
  qvRectF former_;  // of the paragraph
};
