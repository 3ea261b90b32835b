// Files may hold text that has no size, or hardly any: nobody sees it, but readers find it.
#pragma once

#include <algorithm>
#include <cmath>

#include "dc/text/text_run.h"

// At any zoom.
inline bool qvIsTooSmallToSee(const qvContentText& text) {
  constexpr float least = 0.1f;  // twips
  const qvMatrix& em = text.em_to_page;
  return std::min(std::hypot(em.a, em.b), std::hypot(em.c, em.d)) < least;
}
