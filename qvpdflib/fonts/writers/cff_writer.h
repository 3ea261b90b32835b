// Writes a CFF program from outlines, whatever format they come from.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "core/filters/coder.h"
#include "platform/geometry.h"

struct qvCFFGlyph {
  std::uint32_t cid = 0;   // in a program that goes by numbers,
  std::string name = {};   // or by names
  qvPathRef outline = {};  // in units of the em, y upwards; null for a blank
  double width = 0;
  double stretch = 1;  // of the outline, sideways
};

struct qvCFFFont {
  enum class Keys { CIDs, Names };
  std::string name;
  Keys keys = Keys::CIDs;
  int units_per_em = 1000;
  qvRect box;
  double slant = 0;              // how far a point moves to the right for each unit up
  bool keeps_fractions = false;  // else points and widths become whole units
};

// The first glyph stands for those that are missing; those behind it come in the order of their
// CIDs.
Bytes qvWriteCFF(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs);
