// Which installed font serves a name. The answer is the same for drawing, measuring and
// embedding, so that a document looks the same everywhere.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/fonts/font_face.h"

struct qvFontRequest {
  std::string family;  // as documents name it: "Arial", "TimesNewRomanPS-BoldMT"
  int weight = 400;    // 700 = bold
  bool italic = false;
  bool fixed_pitch = false;  // what else is known, for names that nobody has
  bool serif = false;
  bool symbolic = false;
  char32_t character = 0;     // must be in the font; 0 = no matter
  std::string language = {};  // "ja", "zh-cn"; empty = no matter
};

struct qvFontMatch {
  std::filesystem::path file;
  int index = 0;
  std::string family;
  bool exact = false;     // the family that was asked for, or one with its metrics
  bool embolden = false;  // the style has to be imitated
  bool slant = false;
  std::shared_ptr<const qvFontFace> Face() const { return qvFontFace::FromFile(file, index); }
};

// The fonts whose measures every reader of documents has to know.
struct qvStandardFont {
  enum class Family { Helvetica, Times, Courier, Symbol, ZapfDingbats };
  Family family;
  bool bold = false;
  bool italic = false;
};
// Nothing for a name that means no such font, nor one with its measures ("ArialMT").
std::optional<qvStandardFont> qvNameStandardFont(const qvFontRequest& request);

// Finds something for every name as long as any font is installed. The file is empty when none is,
// or when none has the character.
qvFontMatch qvFindFont(const qvFontRequest& request);
