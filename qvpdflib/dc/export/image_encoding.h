// What the compression numbers of pictures, exporters and hosts mean for an image in a PDF file.
#pragma once

#include "colorspace/images/image.h"

// The numbers of qvEncodedPicture stand for the encodings of their names, 0 and 1 for Flate; all
// others are qualities of JPEG data.
qvPDFImage::Encoding qvEncodingOf(int compression);
