// Takes glyphs out of an operator that shows text.
#pragma once

#include <string>
#include <vector>

#include "report/content/reading/content_target.h"

// The bytes are those of the operator with its operands, the state is that behind it, and `goes`
// has an entry for each of its codes. In what comes back the other glyphs stand where they stood,
// and so does what follows. Neighbours that go leave one distance, which doesn't tell their widths.
std::string qvRedactGlyphs(std::string_view bytes, const qvContentState& state,
                           const std::vector<bool>& goes);
