// Writes a CFF program from outlines, whatever format they come from.
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"
#include "platform/geometry.h"

// The stems of letters, which keep them even when they are drawn small.
struct qvCFFHints {
  struct Stem {
    double edge = 0;
    double width = 0;  // from there; -20 and -21 mean that it has this one edge only

    friend auto operator<=>(const Stem&, const Stem&) = default;
  };
  std::size_t verb = 0;  // of the outline, from which on these stems hold and no others
  std::vector<Stem> level = {};
  std::vector<Stem> upright = {};
};

struct qvCFFGlyph {
  std::uint32_t cid = 0;   // in a program that goes by numbers,
  std::string name = {};   // or by names
  qvPathRef outline = {};  // in units of the em, y upwards; null for a blank
  double width = 0;
  double stretch = 1;                  // of the outline, sideways
  std::size_t part = 0;                // of qvCFFFont::parts
  std::vector<qvCFFHints> hints = {};  // for an outline that is neither stretched nor slanted
};

// What a program says beside its glyphs, by the names that Type 1 fonts have for it.
struct qvCFFValues {
  std::map<std::string, std::string, std::less<>> texts = {};
  std::map<std::string, std::vector<double>, std::less<>> numbers = {};

  // These names; the others mean nothing here.
  struct Key {
    std::string_view name;
    bool is_private;  // in the dictionary "Private", else in "FontInfo"
    bool is_text;
  };
  static std::span<const Key> Keys();
};

struct qvCFFFont {
  enum class Keys { CIDs, Names };
  std::string name = {};
  Keys keys = Keys::CIDs;
  int units_per_em = 1000;
  qvRect box = {};
  double slant = 0;              // how far a point moves to the right for each unit up
  bool keeps_fractions = false;  // else points and widths become whole units
  qvCFFValues info = {};
  // Their private values. Only a program that goes by numbers may have several.
  std::vector<qvCFFValues> parts = {};
};

// Values that the format doesn't allow are left out. The first glyph stands for those that are
// missing; those behind it come in the order of their CIDs.
Bytes qvWriteCFF(const qvCFFFont& font, std::span<const qvCFFGlyph> glyphs);
