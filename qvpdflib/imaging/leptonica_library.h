// What the engine calls of leptonica, which is opened on first use.
#pragma once

#include <memory>

#include "platform/geometry.h"

struct Pix;
struct image_s;

struct PixDeleter {
  void operator()(Pix* pix) const;
};
using PixRef = std::unique_ptr<Pix, PixDeleter>;

// Null for a file that it can't read, and without the library.
PixRef qvReadPix(const char* file);
qvRect qvBoundsOfPix(Pix& pix);

// Fills a word for each pixel, with red in the highest byte. False for a depth that the library
// doesn't know, and without the library.
bool qvConvertTo32(const image_s& image, unsigned* words);
