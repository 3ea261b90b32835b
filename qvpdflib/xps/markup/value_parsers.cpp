/*
 * Turns the texts of attributes into numbers, points, matrices, colours and glyph entries. Lists
 * with commas go through NumberList, which cuts them up with TakePiece and reports failure as a
 * count of 0. Each caller then compares the count with what it needs and either refuses the text
 * or falls back to a default. The functions share no state, so they can be called in any order.
 */
#include "xps/markup/value_parsers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>

#include "imaging/color/cmyk.h"
#include "platform/text.h"

namespace xps {
namespace {

// The message is the label and the trimmed text, such as "ParsePoint : 1". As it can't return,
// callers need no value after it.
[[noreturn]] void Refuse(std::string_view label, std::string_view text) {
  throw MetroException(MetroString(label) + " : " + MetroString(opc::Trim(text)),
                       ErrorType::ParserError);
}

// Clamped first, because converting a double beyond the range of float is undefined.
float ToFloat(std::string_view text) {
  constexpr double most = std::numeric_limits<float>::max();
  return static_cast<float>(std::clamp(ReadNumber(text), -most, most));
}

// What stands before the separator, which is taken from the text with it.
std::string_view TakePiece(std::string_view& text, char separator) {
  // The size is taken before trimming, so that the separator is found again. From "1,2" this takes
  // "1" and leaves "2"; the last piece has no separator, and the minimum keeps the cut within the
  // text.
  const std::string_view piece = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(piece.size() + 1, text.size()));
  return opc::Trim(piece);
}

// Numbers between commas. None when one is missing, or when there are more than anything has.
class NumberList {
 public:
  explicit NumberList(std::string_view text) {
    const auto pieces = static_cast<std::size_t>(std::ranges::count(text, ',')) + 1;
    if (pieces > numbers_.size()) return;
    for (std::size_t i = 0; i < pieces; ++i) {
      const std::string_view piece = TakePiece(text, ',');
      if (piece.empty()) return;
      numbers_[i] = ToFloat(piece);
    }
    // Set only when all pieces were read, so "1,,3" counts 0 although its first number is already
    // stored. An empty text is one empty piece and counts 0 too.
    count_ = pieces;
  }
  std::size_t Count() const { return count_; }
  float operator[](std::size_t index) const { return numbers_[index]; }

 private:
  // Zeros stand for numbers not given, which ParseMatrix relies on.
  std::array<float, 9> numbers_{};
  std::size_t count_ = 0;
};

std::optional<std::uint32_t> ReadHex(std::string_view digits) {
  std::uint32_t value = 0;
  const char* const end = digits.data() + digits.size();
  // The parser stops at the first character that is no hex digit, so "12G4" gives nothing. Callers
  // pass at most eight digits, which fit into 32 bits.
  if (std::from_chars(digits.data(), end, value, 16).ptr != end) return std::nullopt;
  return value;
}

ST_RscRefColor ColorOfShares(double alpha, double red, double green, double blue) {
  std::uint32_t argb = 0;
  for (const double share : {alpha, red, green, blue})
    argb = argb << 8 | static_cast<std::uint32_t>(std::clamp(share, 0.0, 1.0) * 255);
  return {argb};
}

// After the word come the name of the profile and the numbers.
ST_RscRefColor ReadContextColor(std::string_view text) {
  TakePiece(text, ' ');
  text = opc::Trim(text);
  TakePiece(text, ' ');
  const NumberList n(text);
  // The first number is alpha, so gray makes two numbers, RGB four and inks five. Other counts
  // give black with the alpha found, or opaque black. The profile's name is skipped and has no
  // part in the result.
  if (n.Count() == 2) return ColorOfShares(n[0], n[1], n[1], n[1]);
  if (n.Count() == 4) return ColorOfShares(n[0], n[1], n[2], n[3]);
  if (n.Count() != 5) return ColorOfShares(n.Count() > 0 ? n[0] : 1, 0, 0, 0);
  const auto ink = [&](std::size_t index) { return std::clamp(n[index], 0.0f, 1.0f); };
  const qvRGB color = qvCMYKToRGB(ink(1), ink(2), ink(3), ink(4));
  return ColorOfShares(n[0], color.red, color.green, color.blue);
}

// In "(2:1)36,50" two code units become one glyph with index 36 and advance 50. Missing index and
// advance keep their defaults, and counts are at least 1.
GlyphSpecification ReadGlyphEntry(std::string_view entry) {
  GlyphSpecification glyph;
  if (entry.starts_with('(')) {
    std::string_view counts = TakePiece(entry, ')').substr(1);
    glyph.code_units = std::max(ReadInteger(TakePiece(counts, ':')), 1);
    glyph.glyphs = std::max(ReadInteger(counts), 1);
  }
  if (const std::string_view index = TakePiece(entry, ','); !index.empty())
    glyph.index = static_cast<std::uint16_t>(ReadInteger(index));
  if (const std::string_view advance = TakePiece(entry, ','); !advance.empty())
    glyph.advance = ToFloat(advance);
  glyph.u_offset = ToFloat(TakePiece(entry, ','));
  glyph.v_offset = ToFloat(TakePiece(entry, ','));
  return glyph;
}

}  // namespace

std::int32_t ParseInt(std::string_view text) {
  if (opc::Trim(text).empty()) Refuse("ParseInt", text);
  return ReadInteger(opc::Trim(text));
}

double ParseDouble(std::string_view text) {
  if (opc::Trim(text).empty()) Refuse("ParseFloat", text);
  return ReadNumber(opc::Trim(text));
}

float ParseFloat(std::string_view text) {
  if (opc::Trim(text).empty()) Refuse("ParseFloat", text);
  return ToFloat(opc::Trim(text));
}

bool ParseBool(std::string_view text) {
  return IsEqualIgnoringCase(opc::Trim(text), "true");
}

Point2D ParsePoint(std::string_view text) {
  const NumberList n(text);
  if (n.Count() != 2) Refuse("ParsePoint", text);
  return {n[0], n[1]};
}

Point2D ParsePointStrict(std::string_view text) {
  const NumberList n(text);
  if (n.Count() != 2) throw MetroException(MetroString(text), ErrorType::ParserError);
  return {n[0], n[1]};
}

Rect ParseRectangle(std::string_view text) {
  const NumberList n(text);
  if (n.Count() != 4) Refuse("ParseRectangle", text);
  return {n[0], n[1], n[2], n[3]};
}

XpsMatrix ParseMatrix(std::string_view text) {
  const NumberList n(text);
  // Four or five numbers are enough, as the missing ones are 0: "1,0,0,1" has no offset.
  if (n.Count() < 4 || n.Count() > 6) Refuse("Affine Matrix", text);
  return {n[0], n[1], n[2], n[3], n[4], n[5]};
}

std::vector<float> ParseDashArray(std::string_view text) {
  std::vector<float> dashes;
  // XML has made blanks of all other white space.
  for (std::string_view rest = text; !rest.empty();) {
    if (const std::string_view piece = TakePiece(rest, ' '); !piece.empty())
      dashes.push_back(ToFloat(piece));
  }
  // Dashes and gaps come in pairs, so "2 1 3" is refused, while a text without numbers gives an
  // empty list.
  if (dashes.size() % 2 != 0 || std::ranges::any_of(dashes, [](float dash) { return dash < 0; }))
    Refuse("ParseFloatEvenArrayPos", text);
  return dashes;
}

std::vector<bool> ParseCaretStops(std::string_view text) {
  std::vector<bool> stops;
  for (const char& digit : opc::Trim(text)) {
    // Each hex digit gives four stops, highest bit first: "A" is true, false, true, false. Another
    // character gives four false ones, so later stops keep their places.
    const std::uint32_t bits = ReadHex({&digit, 1}).value_or(0);
    for (int bit = 3; bit >= 0; --bit)
      stops.push_back(bits >> bit & 1);
  }
  return stops;
}

ST_RscRefColor ParseColor(std::string_view text, ContextColors context) {
  constexpr std::uint32_t opaque = 0xFF000000;
  text = opc::Trim(text);
  if (text.starts_with('#')) {
    const bool has_alpha = text.size() == 9;
    const auto value = has_alpha || text.size() == 7 ? ReadHex(text.substr(1)) : std::nullopt;
    if (!value) Refuse("ParseColor", text);
    // Six digits get full alpha: "#FF0000" becomes 0xFFFF0000. Eight digits bring their own.
    return {has_alpha ? *value : opaque | *value};
  }
  if (text.starts_with("sc#")) {
    const NumberList n(text.substr(3));
    if (n.Count() == 3) return ColorOfShares(1, n[0], n[1], n[2]);
    if (n.Count() == 4) return ColorOfShares(n[0], n[1], n[2], n[3]);
    Refuse("ParseColor", text);
  }
  const bool has_profile = context == ContextColors::Read && text.starts_with("ContextColor ");
  return has_profile ? ReadContextColor(text) : ST_RscRefColor{opaque};
}

std::vector<GlyphSpecification> ParseGlyphIndices(std::string_view text) {
  std::vector<GlyphSpecification> glyphs;
  while (!text.empty())
    glyphs.push_back(ReadGlyphEntry(TakePiece(text, ';')));
  return glyphs;
}

}  // namespace xps
