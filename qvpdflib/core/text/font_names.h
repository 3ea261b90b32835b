// Names under which fonts are known: the font key that stands for a face with its size and
// style in attributes and files, PostScript names, and names with a subset tag.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct qvFontRecord {
  std::u16string face_name;
  std::int32_t size = 0;  // points x 10000
  std::int32_t weight = 0;
  std::uint8_t italic = 0;
  std::uint8_t underline = 0;
  std::uint8_t character_set = 0;
  std::uint8_t strike_out = 0;

  friend bool operator==(const qvFontRecord&, const qvFontRecord&) = default;
};

// "Arial,12.0000,400,0,0,0,0": name, size in points, weight, italic, underline, character set,
// strike-out. A comma in the name is written ";".
std::u16string qvMakeFontKey(const qvFontRecord& font);
// Missing fields are 0, a missing size is 8 points; nothing when there are too many fields.
std::optional<qvFontRecord> qvParseFontKey(std::u16string_view key);
// For a key that somebody writes: "Arial 12" would be the name of a face, in 8 points.
bool qvIsFontKey(std::u16string_view key);
// A key for the text of fields, where a size of 0 means something: as large as fits.
std::optional<qvFontRecord> qvParseFieldFontKey(std::u16string_view key);
// Whether two keys differ at most in size.
bool qvSameFontKey(std::u16string_view a, std::u16string_view b);

// The name of a face as PostScript takes it: without blanks and delimiters.
std::u16string qvMakePSFontName(std::u16string_view face_name);

// Without the tags of embedded subsets ("ABCDEF+Arial"), at most two of them.
std::u16string_view qvSkipSubsetPrefix(std::u16string_view name);
