// Text that stays at its place on the page.
#pragma once

#include <string>

#include "export/flow/rtf_export/markup/rtf_resources.h"

// A text box is level or turned by a quarter; at other angles its text is written level.
bool qvRtfCanTurnBy(float angle);
// A level paragraph in a frame, with its end.
std::string qvFormatRtfFrame(const qvTextBlock& block, const qvRtfResources& resources,
                             const qvRectF& paper);
// A shape, to be written inside of a paragraph.
std::string qvFormatRtfTextBox(const qvTextBlock& block, const qvRtfResources& resources,
                               const qvRectF& paper, std::int64_t order);
