// What the symbol encoder makes of a page: where its symbols stand, which of them look alike,
// and which parts are nothing but dots or solid black.
#pragma once

#include "imaging/jbig2/symbols.h"

// Too small to mean anything.
inline bool img_jbig2_is_speck(const img_box& box) {
  return box.Width() < 3 && box.Height() < 3;
}

struct vgl_jbig2_analysis {
  std::vector<img_box> symbols;
  std::vector<img_box> areas;  // parts of the page with ink but without symbols
};
vgl_jbig2_analysis img_jbig2_find_symbols(const vgl_bitmap& page);

// Do two symbols of one size differ in at most so many percent of their pixels?
bool jb2_symbol_match(const vgl_bitmap& a, const vgl_bitmap& b, int threshold);

struct Jbig2Classes {
  std::vector<Jbig2NewSymbol> symbols;  // one for each class, by height and width
  std::vector<Jbig2NewSymbol> refined;  // others, that match one of those; sorted as well
  std::vector<std::uint32_t> ids;       // for each box, counted through both lists
};

// With `lossy`, all symbols of a class are shown as its first one.
Jbig2Classes jb2_symbol_classify(const vgl_bitmap& page, std::span<const img_box> boxes,
                                 int threshold, bool lossy);
