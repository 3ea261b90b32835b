// Soft masks that need not be soft: all pixels either show or don't. The oldest standard for
// archives knows only such ones.
#pragma once

#include "colorspace/images/image.h"

enum class qvMaskKind { Soft, Hard, Opaque };

// Of the picture's mask; soft when it can't be read.
qvMaskKind qvFindMaskKind(const qvPDFImage& picture);
// The same mask for the key "Mask"; null when it can't be read.
qvRef<qvPDFImage> qvMakeHardMask(const qvPDFImage& picture);
