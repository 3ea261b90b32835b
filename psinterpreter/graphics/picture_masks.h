// Which parts of a picture aren't painted, from what comes with its samples. The mask that is made
// has a 1 for each of them.
#pragma once

#include "psinterpreter/graphics/images.h"

// For so many samples of one bit, still without any.
std::shared_ptr<psSamples> psNewMask(psInterpreter& ps, int width, int height);
// How many bytes the source of a picture gives when its mask is among them.
std::uint64_t psSizeWithMask(const psImageRequest& request, const psSamples& picture);
// Parts such bytes into the samples of the picture and those of the mask.
void psSeparateMask(psInterpreter& ps, const psImageRequest& request, ByteView mixed,
                    psSamples& picture, psSamples& mask);
// Of a picture some of whose colours aren't painted.
std::shared_ptr<psSamples> psMaskOfColors(psInterpreter& ps, const psSamples& picture,
                                          std::span<const double> colors);
