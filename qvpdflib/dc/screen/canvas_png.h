// Canvases as PNG data: quickly written rather than small, because packing costs more than
// drawing the page did.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "platform/canvas/canvas.h"

// Takes the file piece by piece; false ends the writing.
using qvPngSink = std::function<bool(std::span<const std::uint8_t>)>;

// Opaque canvases become RGB, grey ones grey; others keep their opacity. The density is in dots
// per inch, 0 = not said.
bool qvWritePng(const qvCanvas& canvas, const qvPngSink& sink, int density = 0);
