// A clip as attributes and records hold it: points, how many of them each figure has, and a code
// for each point. Places are whole twips from the top left corner of the object.
#pragma once

#include <cstdint>
#include <vector>

#include "dc/drawing/clip.h"

struct qvClipCodes {
  std::vector<qvPoint> points;
  std::vector<std::int32_t> counts;
  std::vector<std::int32_t> operations;  // points beyond them are corners of the figure
};

qvClipCodes qvEncodeClip(const qvClipRef& clip, qvPointF origin);
// Null for a clip without figures.
qvClipRef qvDecodeClip(const qvClipCodes& codes, qvPointF origin);
