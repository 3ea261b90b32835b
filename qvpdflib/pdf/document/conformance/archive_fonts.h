// What archives ask of fonts beyond their programs.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/values/variant.h"

// A character map that documents only name, to be embedded.
struct qvEmbeddedMap {
  qvDictionary keys;
  Bytes text;
  std::string base;  // the name of the one that it goes on from; mostly empty
};
// Nothing when the machine doesn't have it.
std::optional<qvEmbeddedMap> qvEmbedMap(std::string_view name);

// The program of a symbolic TrueType font has one table from codes to glyphs: that which readers
// take. True when there were others, which are gone now.
bool qvKeepOneCodeTable(Bytes& program);
