// The flow layout of one page: sections from top to bottom. It is filled in one of two ways, and
// then walked by a qvLayoutRenderer.
//
// The analysis finds the layout of objects that lie on a page. It is greedy: each object is placed
// when it is added, so their order counts. Who sets text knows the layout, and builds it in reading
// order.
#pragma once

#include "export/flow/layout/line_layout_group.h"
#include "export/flow/layout/section_layout.h"

class qvLayoutManager {
 public:
  // The margins are distances from the four edges.
  explicit qvLayoutManager(const qvRect& page, const qvRect& margins = {},
                           qvLineOverlap overlap = qvLineOverlap::Refused)
      : page_(page), margins_(margins), overlap_(overlap) {}

  const qvRect& GetPageRect() const { return page_; }
  const qvRect& GetMargins() const { return margins_; }
  const std::vector<SectionLayout>& GetSections() const { return sections_; }

  // ---- The analysis ----
  // Where it lies; it isn't changed. Lines, frames and polygons are passed over.
  void AddElement(const qvRef<qvPDFObject>& object);
  // A text of a single line, for who knows its baseline better than the object does.
  void AddLine(const qvRef<qvPDFObject>& text, std::int32_t baseline);
  // After the last one.
  void Process();

  // ---- In reading order ----
  // Below the others, and right of the others. Without them, there is one across the page.
  void StartFlowSection(const qvRect& rect) { sections_.emplace_back(rect); }
  void StartFlowColumn(std::int32_t left, std::int32_t right);
  // To the last column, which it lies in already.
  void AppendFlowElement(qvLayoutElement element);
  // To the first section, so that it comes before all that flows.
  void AddFloatingElement(qvLayoutElement element);
  void Offset(std::int32_t dx, std::int32_t dy);

 private:
  bool AddToLineGroup(const qvRef<qvPDFObject>& object, std::int32_t baseline);
  SectionLayout& FindSection(const qvRect& rect);
  void PlaceLineGroups();
  void MergeSections();

  qvRect page_;
  qvRect margins_;
  qvLineOverlap overlap_;
  std::vector<SectionLayout> sections_;
  std::vector<std::unique_ptr<LineLayoutGroup>> line_groups_;  // until they are placed
};
