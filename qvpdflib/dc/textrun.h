// Text as it is handed to a device: the codes of one line in one font, and how they stand.
#pragma once

#include <cstdint>
#include <span>

#include "core/string.h"

struct qvTextRun {
  float x = 0;  // top left of the line, twips
  float y = 0;
  const qvString* text = nullptr;      // codes of the selected font
  int angle = 0;                       // tenths of a degree, counter-clockwise
  float horizontal_scale = 100;        // percent
  float character_spacing = 0;         // twips * 10, after every character
  float word_spacing = 0;              // twips * 10, after every blank
  std::span<const float> adjustments;  // extra advance after each character, in em
};
