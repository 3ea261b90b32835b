// The flow layout of one page: sections from top to bottom. It is filled, processed once, and then
// walked by a qvLayoutRenderer.
//
// The analysis is greedy: each object is placed when it is added, so their order counts.
#pragma once

#include "export/flow/layout/line_layout_group.h"
#include "export/flow/layout/section_layout.h"

class qvText;

class qvLayoutManager {
 public:
  // The margins are distances from the four edges.
  qvLayoutManager(const qvRect& page, const qvRect& margins,
                  qvLineOverlap overlap = qvLineOverlap::Refused)
      : page_(page), margins_(margins), overlap_(overlap) {}

  const qvRect& GetPageRect() const { return page_; }
  const qvRect& GetMargins() const { return margins_; }
  const std::vector<SectionLayout>& GetSections() const { return sections_; }

  // Where it lies; it isn't changed. Lines, frames and polygons are passed over.
  void AddElement(const qvRef<qvPDFObject>& object);
  // After the last one.
  void Process();

 private:
  bool AddToLineGroup(const qvRef<qvPDFObject>& object, const qvText& text);
  SectionLayout& FindSection(const qvRect& rect);
  void PlaceLineGroups();
  void MergeSections();

  qvRect page_;
  qvRect margins_;
  qvLineOverlap overlap_;
  std::vector<SectionLayout> sections_;
  std::vector<std::unique_ptr<LineLayoutGroup>> line_groups_;  // until they are placed
};
