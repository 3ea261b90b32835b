// Shading dictionaries, as the shadings that records carry. A mesh that is given as an array of
// numbers is packed into bytes.
#pragma once

#include "psinterpreter/output/paints.h"

std::shared_ptr<psShading> psReadShading(psInterpreter& ps, const psDict& dictionary);
