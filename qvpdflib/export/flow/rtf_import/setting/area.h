// Where content is poured into: a column, a cell or a box. What is made there lies on no page yet,
// so an attempt that doesn't fit is simply thrown away.
#pragma once

#include "export/flow/layout/layout_manager.h"
#include "export/flow/rtf_import/allowance.h"
#include "export/flow/rtf_import/content.h"

class qvReportDoc;

namespace rtf_import {

// What all areas of one import share.
struct Setting {
  qvReportDoc& document;
  const Content& content;
  Allowance& allowance;
  qvRect paper = {};
  qvRect body = {};  // inside of the margins
  // Those whose text is higher than the paper; it flows behind that of the section.
  std::vector<const Shape*> overfull_boxes = {};

  // Of something that is made for a page.
  void CountObject() { allowance.Take(1024); }
};

struct Area {
  qvLayoutManager& layout;
  std::int32_t left = 0;
  std::int32_t right = 0;
  std::int32_t y = 0;  // how far it is filled
  std::int32_t bottom = 0;
  // No other area would have more room, so the next line is taken whatever its height.
  bool takes_any = false;
  // What text flows around; null where it minds nothing.
  std::vector<qvRect>* obstacles = nullptr;
  // It is to be as wide as its longest line, so all lines begin at the left.
  bool shrinks = false;
  std::int32_t right_reached = 0;

  void AdvanceTo(std::int32_t new_y) {
    y = std::min(new_y, bottom);
    takes_any = false;
  }
};

}  // namespace rtf_import
