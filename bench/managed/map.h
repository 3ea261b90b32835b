// Pages of lines, rectangles and triangles.
#pragma once

#include <random>
#include <sstream>

#include "managed/folvane.h"

// Writes a whole PDF as text and opens it from memory, throwing if that fails. All pages share one
// content stream, so more pages hardly lengthen the file.
inline Varkel::Folvane::IqvDocument OpenMap(std::int64_t paths, int pages = 1) {
  std::mt19937 random;
  std::ostringstream content;
  for (std::int64_t i = 0; i < paths; ++i) {
    const unsigned x = random() % 500;
    const unsigned y = random() % 700;
    content << x << ' ' << y;
    // Remainder 1 is a line, 2 a triangle and 0 a rectangle, finished below.
    if (i % 3 != 0) content << " m " << x + 9 << ' ' << y + 7 << " l";
    if (i % 3 == 2) content << ' ' << x << ' ' << y + 5 << " l h";
    content << (i % 3 == 0 ? " 9 7 re S\n" : " S\n");
  }
  std::stringstream file;
  // There is no cross-reference table, so the reader has to find the objects itself.
  file << "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
       << "2 0 obj <</Type/Pages/MediaBox[0 0 612 792]/Count " << pages << "/Kids[";
  // Page k is object 4 + k, here and where the pages are written.
  for (int page = 0; page < pages; ++page)
    file << 4 + page << " 0 R ";
  file << "]>> endobj\n3 0 obj <</Length " << content.view().size() << ">> stream\n"
       << content.view() << "\nendstream endobj\n";
  for (int page = 0; page < pages; ++page)
    file << 4 + page << " 0 obj <</Type/Page/Parent 2 0 R/Contents 3 0 R>> endobj\n";
  file << "trailer <</Root 1 0 R>>\n";
  Varkel::Folvane::IqvDocument document;
  if (!document.Open(file)) throw std::runtime_error(document.OpenErrorText());
  return document;
}
