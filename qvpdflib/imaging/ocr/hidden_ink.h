// The library tells ink from paper by one brightness for the whole page. So it is blind to words on
// tinted ground that is nearly as dark as they are, and to pale ones.
#pragma once

#include <memory>

class qvCanvas;

// All strokes of the page, black on white.
std::shared_ptr<const qvCanvas> qvShowInk(const qvCanvas& picture);
// The same; null where the library sees them all by itself.
std::shared_ptr<const qvCanvas> qvShowHiddenInk(const qvCanvas& picture);
