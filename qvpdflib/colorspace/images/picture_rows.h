// From samples to colours or opacity, row by row. How each sample looks is settled when a picture
// is opened; a row then costs a table look-up for each sample, and one call for the colours.
#pragma once

#include <memory>
#include <vector>

#include "colorspace/images/sample_source.h"
#include "colorspace/spaces/color_converter.h"
#include "platform/canvas/canvas.h"

// Null when the samples and the colour space don't fit together. Few decode pairs = the usual
// ones. The samples of an Indexed space are no shares of a range.
std::shared_ptr<qvPictureRows> qvMakeColorRows(qvSamples samples, qvColorConverterRef converter,
                                               std::vector<qvInterval> decode, bool is_indexed);

// One bit a pixel, as it is or turned round.
std::shared_ptr<qvPictureRows> qvMakeBitRows(qvSamples samples, bool inverted);

// 0 where all samples of a pixel lie between the pairs.
std::shared_ptr<qvPictureRows> qvMakeKeyRows(qvSamples samples, std::vector<qvInterval> key);
