// The text of a cell as the cell of a table object can show it by itself: one face, one alignment
// and one distance of lines, with blanks for tabs and indents.
#pragma once

#include "export/flow/rtf_import/setting/area.h"
#include "fonts/rich_text/rich_text.h"

namespace rtf_import {

struct CellText {
  FString text;  // empty for a cell that holds only pictures, or nothing
  qvTextStyle style;
  std::int32_t height = 0;
};

// Nothing when more than that would be lost there, or needs more than half a page.
std::optional<CellText> MakeCellText(Setting& setting, const Cell& cell, std::int32_t width,
                                     std::int32_t padding);

}  // namespace rtf_import
