// The flowing elements that stand one below the other on a page, and the test by which the next
// one joins them.
#pragma once

#include <array>
#include <vector>

#include "export/docx/text/paragraph.h"

class zwDocxSectionWriter;

class zwDocxSectionColumn : public zwDocxElementWriter {
 public:
  explicit zwDocxSectionColumn(zwDocxPageLayout& layout)
      : zwDocxElementWriter(DocxElementWriterKind::SectionColumn, &layout) {}

  std::vector<zwDocxElementWriter*> elements;
  zwDocxSectionWriter* section = nullptr;

  void AddElement(zwDocxElementWriter& element);
  enum class Answer { Joins, TryEarlier, StartsColumn };
  // `previous` is the column that was made before this one, or null.
  Answer AcceptsElement(const zwDocxElementWriter& element, const zwDocxSectionColumn* previous);
  void SetGroupTagAll(DocxGroupTag tag, const char* reason);

 private:
  bool AcceptsParagraph(const zwDocxParagraph& paragraph, const zwDocxSectionColumn* previous);
  bool ContinuesList(const zwDocxParagraph& paragraph, const zwDocxSectionColumn* previous);
  bool HasShapeOf(const zwDocxParagraph& paragraph) const;
  DocxAlignment GetDominantAlignment() const;
  int GetEdgeTolerance() const;

  const zwDocxParagraph* last_paragraph_ = nullptr;
  std::array<int, 5> alignment_counts_ = {};
  bool has_aligned_right_edge_ = true;
  bool ends_with_list_item_ = false;
  bool holds_toc_entry_ = false;
};
