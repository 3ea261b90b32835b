// One actual text may stand for labels that are far apart. Whoever places text takes it apart here,
// so that each word stands where its glyphs do.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "report/content/targets/glyph_place.h"

// A glyph that an actual text stands for.
struct qvStoodFor {
  qvStoodFor(const qvGlyphPlace& place, const qvPDFFont& font, std::uint32_t code);

  qvGlyphPlace place;
  bool is_blank;
};

// Programs that draw a blank for each soft hyphen name it so; only the one that ends a line is
// seen, as a glyph of its own.
bool qvNamesUnseenHyphen(std::u16string_view text, std::span<const qvStoodFor> glyphs);

// All that isn't blank. A glyph may join two letters.
std::size_t qvCountLetters(std::u16string_view text);

struct qvActualWord {
  std::u16string_view text;  // empty for a blank at the end
  qvGlyphPlace place;
  bool follows_blank = false;
};

// Empty where there is one word only, or its letters don't match the glyphs.
std::vector<qvActualWord> qvWordsOfActualText(std::u16string_view text,
                                              std::vector<qvStoodFor> glyphs);
