// The library tells ink from paper by one brightness for the whole page. So it is blind to words on
// tinted ground that is nearly as dark as they are, and to pale ones.
#pragma once

#include <memory>

class qvCanvas;

// Such words alone, black on white; null where there are none.
std::shared_ptr<const qvCanvas> qvShowHiddenInk(const qvCanvas& picture);
