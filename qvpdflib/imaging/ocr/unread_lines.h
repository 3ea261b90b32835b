// Tells whether somebody has recognised what a scan says.
#pragma once

#include <span>

#include "platform/geometry.h"

class qvCanvas;

// Are there more than a few lines, or a good part of them, that look like writing and have no
// words? The words are boxes in the picture, which has about 100 dots per inch.
bool qvHasUnreadLines(const qvCanvas& picture, std::span<const qvRect> words);
