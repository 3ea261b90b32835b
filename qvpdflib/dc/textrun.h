// Text as it is handed to a device: the codes of one line in the selected font, and how they
// stand.
#pragma once

#include <cstdint>
#include <span>

#include "core/string.h"
#include "platform/geometry.h"

struct qvTextRun {
  float x = 0;  // top left of the line, twips; the baseline lies the font's ascent below
  float y = 0;
  const qvString* text = nullptr;           // codes of the selected font
  float angle = 0;                          // tenths of a degree, counter-clockwise
  float horizontal_scale = 100;             // percent
  float character_spacing = 0;              // twips * 10, after every character
  float word_spacing = 0;                   // twips * 10, after every blank
  std::span<const float> adjustments = {};  // extra advance after each character, in em
  // Mirrors, slants or stretches the line about the start of its baseline, before it is turned
  // by the angle. The translation doesn't count.
  qvMatrix shape = {};
};
