/*
 * Reads font dictionaries: their type, matrix and names, a description from which a font program
 * can be written, and two hashes that tell whether glyphs have changed. The description builds on
 * the type, the name and the matrix, and takes its values from FontInfo and from the Private
 * dictionary of the font or of each of its parts. Missing keys mostly lead to a default rather
 * than an error.
 */
#include "psinterpreter/fonts/font_dictionary.h"

#include <algorithm>
#include <cmath>

#include "platform/text.h"
#include "psinterpreter/fonts/installed_font.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// A missing key and a value that isn't text both give an empty view, so callers need only test for
// empty.
std::string_view TextOfFontKey(const psDict& dictionary, std::string_view key) {
  const psObject* const value = dictionary.Find(key);
  return value && value->IsText() ? value->AsText() : std::string_view();
}

// Null for a font that has none.
const psDict* FirstFontOfArray(const psDict& font) {
  const auto fonts = font.Find("FDArray", psType::Array);
  const bool has_one = fonts && fonts->Length() > 0 && fonts->AsArray()[0].Is(psType::Dict);
  return has_one ? &fonts->AsArray()[0].AsDict() : nullptr;
}

// 0.039625, which the language's reals have as 0.0396250002.
double AsWritten(double real) {
  // Six decimals are kept: 0.0396250002 becomes 39625.0002, then 39625, then 0.039625. Anything
  // below 0.0000005 in size becomes 0.
  return std::round(real * 1e6) / 1e6;
}

void ReadValues(const psDict& font, bool are_private, qvCFFValues& values) {
  constexpr std::size_t longest = 1023;
  const psDict* const holder = font.FindDict(are_private ? "Private" : "FontInfo");
  for (const qvCFFValues::Key& key : qvCFFValues::Keys()) {
    const psObject* const value = holder ? holder->Find(key.name) : nullptr;
    // Keys lists both kinds together; a key of the other kind is skipped even if this dictionary
    // happens to hold it.
    if (!value || key.is_private != are_private) continue;
    if (key.is_text) {
      values.texts.emplace(key.name, TextOfFontKey(*holder, key.name).substr(0, longest));
    } else if (value->Is(psType::Boolean)) {
      values.numbers[std::string(key.name)] = {value->AsBoolean() ? 1.0 : 0.0};
    } else if (value->IsNumber()) {
      values.numbers[std::string(key.name)] = {AsWritten(value->AsNumber())};
    } else if (value->Is(psType::Array) && value->Length() <= 16 &&
               std::ranges::all_of(value->AsArray(), &psObject::IsNumber)) {
      // An array with more than 16 elements, or with a single element that isn't a number, is left
      // out whole.
      std::vector<double>& numbers = values.numbers[std::string(key.name)] = psNumbers(*value);
      std::ranges::transform(numbers, numbers.begin(), AsWritten);
    }
  }
}

// By the matrix with which a font is first defined, unless that has a size in it.
int GuessUnitsPerEm(const psDict& font) {
  // In a font with parts the scale may sit in the part, in the font or in both, so the two
  // matrices are multiplied. The first part stands for all.
  const psDict* const part = FirstFontOfArray(font);
  const qvMatrix matrix =
      part ? psFontGetMatrix(*part).Then(psFontGetMatrix(font)) : psFontGetMatrix(font);
  const double units = 1 / std::fabs(matrix.d);
  // A d of 0.00048828125 gives 2048. A matrix scaled to 12 points has 0.012, which gives 83 and so
  // falls back to 1000, as does a d of 0, whose inverse is infinite.
  return units >= 250 && units <= 16384 ? static_cast<int>(std::lround(units)) : 1000;
}

// The sum depends on the order in which values are added. It rests on std::hash, whose results are
// only comparable within one run of the program, so it must not be stored beyond that.
class FontHash {
 public:
  std::uint64_t Get() const { return sum_; }
  // Of long strings only the beginning, where a TrueType program has its checksums.
  void Add(const psObject& object) {
    constexpr std::size_t longest = 512;
    if (object.IsText()) {
      Mix(std::hash<std::string_view>()(object.AsText().substr(0, longest)));
      // The length separates strings that begin alike but don't end at the same place.
      Mix(object.AsText().size());
    } else if (object.IsNumber()) {
      Mix(std::hash<double>()(object.AsNumber()));
    }
  }
  // A value, or all that an array or a dictionary holds.
  void AddKey(const psDict* dictionary, std::string_view key) {
    const psObject* const value = dictionary ? dictionary->Find(key) : nullptr;
    // A missing dictionary or key adds nothing. Arrays and dictionaries are followed one level
    // deep; a composite value inside them adds nothing either.
    if (!value) return;
    Add(*value);
    if (value->Is(psType::Array)) {
      for (const psObject& element : value->AsArray())
        Add(element);
    } else if (value->Is(psType::Dict)) {
      for (const psDict::Entry& entry : value->AsDict().Places()) {
        Add(entry.key);
        Add(entry.value);
      }
    }
  }

 private:
  void Mix(std::uint64_t value) { sum_ = (sum_ ^ value) * 1099511628211u; }

  std::uint64_t sum_ = 14695981039346656037u;
};

}  // namespace

psFontType psFontTypeCode(const psDict& font) {
  using enum psFontType;
  // A dictionary with an FDepVector is a composite font even if it has a CIDFontType, so its
  // FontType decides.
  if (const auto cid_type = font.Find("CIDFontType", psType::Integer);
      cid_type && !font.Find("FDepVector")) {
    constexpr psFontType types[] = {CIDOutlines, CIDProcedures, CIDTrueType, Unknown, CIDBitmaps};
    // A negative number becomes a huge index here and ends as Unknown through the same test as one
    // that is too large.
    const auto index = static_cast<std::size_t>(cid_type->AsInteger());
    return index < std::size(types) ? types[index] : Unknown;
  }
  const auto type = font.Find("FontType", psType::Integer);
  return type ? static_cast<psFontType>(type->AsInteger()) : Unknown;
}

bool psFontIsCID(psFontType type) {
  using enum psFontType;
  return type == CIDOutlines || type == CIDProcedures || type == CIDTrueType || type == CIDBitmaps;
}

qvMatrix psFontGetMatrix(const psDict& font) {
  if (const auto matrix = font.Find("FontMatrix", psType::Array)) return psToMatrix(*matrix);
  const psFontType type = psFontTypeCode(font);
  // Without a matrix, these types count as having an em of 1 unit, the others as having one of
  // 1000.
  const bool is_em = type == psFontType::Composite || type == psFontType::TrueType ||
                     type == psFontType::CIDTrueType;
  return is_em ? qvMatrix() : qvMatrix::Scale(0.001, 0.001);
}

std::string_view psFontGetName(const psDict& font) {
  const std::string_view name = TextOfFontKey(font, "CIDFontName");
  return name.empty() ? TextOfFontKey(font, "FontName") : name;
}

std::string psFontGetOriginalName(const psDict& font) {
  const psDict* const info = font.FindDict("FontInfo");
  std::string name(info ? TextOfFontKey(*info, "OrigFontName") : "");
  // This also covers a missing FontInfo, so info can be dereferenced below.
  if (name.empty()) return name;
  const std::string_view style = TextOfFontKey(*info, "OrigFontStyle");
  // "Sample" with the style "Bold" becomes "Sample-Bold"; "Sample-Bold" stays as it is.
  if (!style.empty() && !name.ends_with(style)) name.append("-").append(style);
  return name;
}

psFontState* psFindFontState(const psDict& dictionary, std::string_view key) {
  const auto id = dictionary.Find(key, psType::FontId);
  return id ? dynamic_cast<psFontState*>(id->Storage()) : nullptr;
}

psFontProgram::Description psDescribeFont(const psDict& font, std::string_view name) {
  using Kind = psFontProgram::Kind;
  const psFontType type = psFontTypeCode(font);
  const bool is_true_type = type == psFontType::TrueType || type == psFontType::CIDTrueType;
  // The font's own name goes before the one passed in, which serves only when the dictionary has
  // none.
  if (!psFontGetName(font).empty()) name = psFontGetName(font);
  // TrueType is tested first because a CIDTrueType font would also pass as a CID font.
  psFontProgram::Description about{.kind = is_true_type        ? Kind::TrueType
                                           : psFontIsCID(type) ? Kind::CIDOutlines
                                                               : Kind::NamedOutlines,
                                   .name = psNormalizeFontName(name),
                                   .units_per_em = GuessUnitsPerEm(font)};
  if (about.name.empty()) about.name = "Font";
  ReadValues(font, false, about.info);
  const auto parts = font.Find("FDArray", psType::Array);
  const std::span<const psObject> all = parts ? parts->AsArray() : std::span<const psObject>();
  for (const psObject& part : all.first(std::min<std::size_t>(all.size(), 256))) {
    // A part that isn't a dictionary still gets an empty entry, so that the later parts keep their
    // numbers.
    qvCFFValues& values = about.parts.emplace_back();
    if (part.Is(psType::Dict)) ReadValues(part.AsDict(), true, values);
  }
  // There is at least one entry in parts: a font without an FDArray, or with an empty one, gives
  // its own Private values.
  if (all.empty()) ReadValues(font, true, about.parts.emplace_back());
  const psDict* const info = font.FindDict("FontInfo");
  if (!info) return about;
  about.family = TextOfFontKey(*info, "FamilyName").substr(0, 127);
  // Any weight that contains the word counts, such as "SemiBold".
  about.is_bold = FindIgnoringCase(TextOfFontKey(*info, "Weight"), "bold") != std::string::npos;
  if (const psObject* const angle = info->Find("ItalicAngle"); angle && angle->IsNumber())
    about.italic_angle = angle->AsNumber();
  if (const auto fixed = info->Find("isFixedPitch", psType::Boolean))
    about.is_fixed_pitch = fixed->AsBoolean();
  return about;
}

// Covers what the glyphs share, such as subroutines and TrueType tables, while psHashGlyphs covers
// the glyphs themselves. A glyph added to CharStrings therefore changes only the other hash.
std::uint64_t psHashGlyphSupport(const psDict& font) {
  FontHash hash;
  hash.Add(psObject::Integer(static_cast<int>(psFontTypeCode(font))));
  for (const char* key : {"sfnts", "WeightVector", "GlyphData"})
    hash.AddKey(&font, key);
  for (const char* key : {"Subrs", "GlobalSubrs", "lenIV"})
    hash.AddKey(font.FindDict("Private"), key);
  return hash.Get();
}

std::uint64_t psHashGlyphs(const psDict& font) {
  FontHash hash;
  // For CharStrings both the name and the program of each glyph count, so a renamed glyph changes
  // the hash too.
  for (const char* key : {"CharStrings", "GlyphDirectory", "CIDMap"})
    hash.AddKey(&font, key);
  return hash.Get();
}
