// The objects that show lines of a paragraph. Where one text object breaks and places them as they
// were set, they are that, and can be edited as a paragraph; else each line has its own pieces.
#pragma once

#include "export/flow/rtf_import/setting/line_breaker.h"

namespace rtf_import {

// The lines follow each other, and there is one at least.
void AppendLines(Setting& setting, Area& area, const ParagraphFormat& format,
                 const MeasuredText& text, std::span<const TextLine> lines);
// The shading and the rules of a paragraph, or of its part in this area.
void AppendDecoration(Setting& setting, Area& area, COLORREF background, const Borders& borders,
                      const qvRect& rect);

}  // namespace rtf_import
