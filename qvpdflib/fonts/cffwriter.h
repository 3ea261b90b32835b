// Writes a CFF program from the outlines of a face, whatever format that has.
#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>

#include "core/coder.h"

class qvFontFace;

struct qvCFFOptions {
  std::string name;
  double slant = 0;  // how far a point moves to the right for each unit up
  // OpenType readers count the glyphs in the file: those between are written as blanks then.
  bool fill_gaps = false;
};

// The program is keyed by CIDs, which are the glyphs' numbers in the face.
Bytes qvWriteCFF(const qvFontFace& face, const std::set<std::uint32_t>& glyphs,
                 const qvCFFOptions& options);
