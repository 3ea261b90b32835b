// Text as it is handed to a device: the codes of one line in the selected font and how they
// stand, or codes that have their places already.
#pragma once

#include <cstdint>
#include <span>

#include "core/text/string.h"
#include "fonts/line_font.h"
#include "platform/geometry.h"

class qvPDFFont;

struct qvTextRun {
  float x = 0;  // top left of the line, twips; the baseline lies the font's ascent below
  float y = 0;
  const qvString* text = nullptr;           // codes of the selected font
  float angle = 0;                          // tenths of a degree, counter-clockwise
  float horizontal_scale = 100;             // percent
  float character_spacing = 0;              // twips * 10, after every character
  float word_spacing = 0;                   // twips * 10, after every blank
  std::span<const float> adjustments = {};  // extra advance after each character, in em
  // How far the characters stand above the baseline, twips; lines beneath them stay.
  float rise = 0;
  // Mirrors, slants or stretches the line about the start of its baseline, before it is turned
  // by the angle. The translation doesn't count.
  qvMatrix shape = {};
};

// Characters that one operator of a content shows, each at its place on the baseline.
struct qvContentText {
  const qvPDFFont& font;
  std::span<const IqvLineFont::Code> codes;
  std::span<const qvPointF> places;
  qvPointF end;         // where the next character would stand
  qvMatrix em_to_page;  // an em is 1, y upwards; without translation
};
