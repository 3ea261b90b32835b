// Pictures, row by row: each Encode takes one, the top one first. What follows the row's own bytes
// is ignored, so rows that are padded in memory can be given as they are.
#pragma once

#include <memory>

#include "core/filters/coder.h"
#include "imaging/files/png.h"
#include "imaging/jbig2/jbig2.h"
#include "imaging/jpeg/jpeg.h"

std::unique_ptr<Encoder> qvDCTEncoder(const JpegEncoder::Options& options);
// Size, components, bits and palette of the header count; level 1 is quick, 9 small.
std::unique_ptr<Encoder> qvPNGEncoder(const PngImage& header, int level = 1);
// Fax Group 4; 1 = white.
std::unique_ptr<Encoder> qvCCITTFaxEncoder(int columns);
// Nothing is shared with other pictures: a dictionary needs no JBIG2Globals.
std::unique_ptr<Encoder> qvJBIG2Encoder(const vgl_jbig2_writer::Options& options);
// A JP2 file. Quality 0 to 9 compresses to quality / 100 of the size, from 10 on without loss;
// rows hold red, green, blue, or one gray byte a pixel.
std::unique_ptr<Encoder> qvJPXEncoder(int quality, int width, int height, bool grey);
