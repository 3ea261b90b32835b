/*
 * Calls leptonica through pointers that are looked up by name in a shared library. FindLeptonica
 * holds them in one static object and gives null when the set isn't complete, which qvReadPix and
 * qvConvertTo32 turn into failure. The other functions don't test for it, as they need a Pix that
 * the loaded library has made.
 */
#include "imaging/leptonica_library.h"

#include <leptonica/allheaders.h>

#include <algorithm>

#include "imaging/color/quantizer.h"
#include "platform/system/shared_library.h"

namespace {

struct Leptonica {
  qvSharedLibrary library{FOLVANE_LIB_LEPTONICA};
  decltype(&pixRead) read;
  decltype(&pixCreate) create;
  decltype(&pixDestroy) destroy;
  decltype(&pixGetData) data;
  decltype(&pixGetDimensions) measure;
  decltype(&pixConvertTo32) convert;
  decltype(&pixcmapCreate) create_map;
  decltype(&pixcmapAddRGBA) add_color;
  decltype(&pixSetColormap) set_map;

  Leptonica() {
    library.Find(read, "pixRead");
    library.Find(create, "pixCreate");
    library.Find(destroy, "pixDestroy");
    library.Find(data, "pixGetData");
    library.Find(measure, "pixGetDimensions");
    library.Find(convert, "pixConvertTo32");
    library.Find(create_map, "pixcmapCreate");
    library.Find(add_color, "pixcmapAddRGBA");
    library.Find(set_map, "pixSetColormap");
  }
};

const Leptonica* FindLeptonica() {
  // Built once, on the first call, even when several threads arrive together; a failed search
  // isn't repeated.
  static const Leptonica leptonica;
  return leptonica.library.IsComplete() ? &leptonica : nullptr;
}

}  // namespace

void PixDeleter::operator()(Pix* pix) const {
  FindLeptonica()->destroy(&pix);
}

PixRef qvReadPix(const char* file) {
  const Leptonica* const leptonica = FindLeptonica();
  return PixRef(leptonica ? leptonica->read(file) : nullptr);
}

qvRect qvBoundsOfPix(Pix& pix) {
  qvRect bounds;
  FindLeptonica()->measure(&pix, &bounds.right, &bounds.bottom, nullptr);
  return bounds;
}

bool qvConvertTo32(const image_s& image, unsigned* words) {
  const Leptonica* const leptonica = FindLeptonica();
  const int depth = static_cast<int>(image.depth);
  const PixRef source(leptonica ? leptonica->create(int(image.width), int(image.height), depth)
                                : nullptr);
  if (!source) return false;
  // Rows are padded to whole words: 33 pixels of 1 bit take (33 + 31) / 32 = 2. The source must be
  // laid out the same way, since all rows are copied at once.
  const std::size_t words_per_row = (std::size_t{image.depth} * image.width + 31) / 32;
  std::copy_n(image.pixels, words_per_row * image.height, leptonica->data(source.get()));
  if (PIXCMAP* const map = image.colormap && depth <= 8 ? leptonica->create_map(depth) : nullptr) {
    // A map holds at most 2 to the depth colours, 16 for 4 bits, so surplus ones are left out.
    for (int i = 0; i < std::min(image.colormap->count, 1 << depth); ++i) {
      const std::uint8_t* const color = image.colormap->colors + 4 * i;
      leptonica->add_color(map, color[0], color[1], color[2], color[3]);
    }
    // The picture owns the map from here on and frees it with itself.
    leptonica->set_map(source.get(), map);
  }
  const PixRef converted(leptonica->convert(source.get()));
  if (!converted) return false;
  // At 32 bits a pixel is one word, so rows have no padding.
  std::copy_n(leptonica->data(converted.get()), std::size_t{image.width} * image.height, words);
  return true;
}
