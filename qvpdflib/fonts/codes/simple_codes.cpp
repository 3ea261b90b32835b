// Codes of Type 1, TrueType and Type 3 fonts: one byte, which an encoding leads to the name of a
// glyph.
#include <algorithm>
#include <array>
#include <bitset>
#include <memory>
#include <numeric>
#include <optional>

#include "core/text/font_names.h"
#include "fonts/codes/font_codes.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/codes/standard_widths.h"
#include "fonts/font.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"

namespace {

// What is known of each code, made when somebody asks. A document may have 20,000 fonts of which it
// shows a few letters each.
template <class T>
class OfCodes {
 public:
  // Makes the part of eight codes at the first access, even if the caller only looks. Code 65 is
  // in part 8, slot 1. The modulo wraps codes above 255 round instead of leaving the array. Parts
  // stay where they are once made, so a reference to an entry remains valid as long as this
  // object.
  std::optional<T>& operator[](std::uint32_t code) {
    std::unique_ptr<Part>& part = parts_[code / part_size % parts_.size()];
    if (!part) part = std::make_unique<Part>();
    return (*part)[code % part_size];
  }

 private:
  static constexpr std::size_t part_size = 8;
  using Part = std::array<std::optional<T>, part_size>;
  std::array<std::unique_ptr<Part>, 256 / part_size> parts_;
};

// The constructor settles names and widths for all 256 codes; glyphs and texts follow one by one
// when asked for, which is why const methods write to the mutable members. Codes are cut to their
// low eight bits at the public entrances, and the private methods index arrays of 256 with them
// unchecked.
class SimpleCodes : public qvFontCodes {
 public:
  SimpleCodes(qvPDFFont& font, qvFontProgram program);

  // Needs at least one byte, as the first is read without a check. The cast keeps bytes from 0x80
  // on from becoming negative codes.
  qvCMap::Code Next(std::string_view bytes) const override {
    return {static_cast<std::uint8_t>(bytes[0]), 1};
  }
  const Glyph& GetGlyph(std::uint32_t code) const override {
    std::optional<Glyph>& known = glyphs_[code & 255];
    if (!known) known = MakeGlyph(code & 255);
    return *known;
  }
  void AppendText(std::uint32_t code, std::u16string& text) const override;
  std::string_view GetName(std::uint32_t code) const override { return (*names_)[code & 255]; }
  std::vector<std::uint32_t> ListCodes() const override;

 protected:
  bool HasListedWidth(std::uint32_t code) const override { return has_width_[code & 255]; }

 private:
  void ReadEncoding(qvPDFFont& font);
  void ReadWidths(const qvPDFFont& font);
  Glyph MakeGlyph(std::uint32_t code) const;
  bool IsBlank(std::uint32_t code) const;
  bool IsNothing(std::uint32_t code) const;
  std::u16string MakeText(std::uint32_t code) const;
  bool HasUnlistedStrokes() const;
  std::u16string TextOfName(std::string_view name) const;
  std::uint32_t FindGlyph(std::uint32_t code) const;
  std::uint32_t FindByName(std::string_view name) const;
  std::uint32_t FindInTrueType(std::uint32_t code) const;
  std::uint32_t FindByOwnMap(std::uint32_t code) const;

  FontKind kind_;
  bool symbolic_ = false;
  bool has_encoding_ = false;
  bool has_dingbats_ = false;
  // Names by code: those of an encoding, or own ones, where the document gives some. These live in
  // `differences_`.
  const qvEncodingNames* names_;
  std::unique_ptr<qvEncodingNames> own_names_;
  // Must not change once ReadEncoding is done, because the names in `own_names_` are views into
  // it.
  CVariantArray differences_;
  std::array<float, 256> widths_;  // em; negative: as wide as the glyph
  // Set for each code that the Widths array covers, even where the width given there is 0; a
  // MissingWidth doesn't count.
  std::bitset<256> has_width_;
  qvCMap::Ref to_unicode_;
  mutable OfCodes<Glyph> glyphs_;
  mutable OfCodes<char16_t> letters_;  // of those whose text is one
};

SimpleCodes::SimpleCodes(qvPDFFont& font, qvFontProgram program)
    : qvFontCodes(std::move(program)), kind_(font.GetKind()), to_unicode_(font.GetToUnicode()) {
  if (const auto* descriptor = font.FontDescriptor.Get()) {
    symbolic_ = descriptor->Has(qvPDFFontDescriptor::Symbolic);
  }
  has_dingbats_ = font.GetBaseName().find("Dingbats") != std::string::npos;
  // Both readers need what is set by now: this one asks GetProgram() for the face, since `program`
  // has been moved from, and ReadWidths goes by `kind_`.
  ReadEncoding(font);
  ReadWidths(font);
}

// The encoding that a font has when the document names none; null = that of the program.
const qvEncodingNames* OwnEncoding(const qvPDFFont& font, bool embedded, bool is_truetype) {
  // A subset is called something like "ABCDEF+Symbol"; with the prefix left on, the test for the
  // beginning of the name would fail.
  const std::u16string base_name = UTF8ToWide(font.GetBaseName());
  const std::string name = WideToUTF8(qvSkipSubsetPrefix(base_name));
  if (name.starts_with("Symbol") && !embedded) return qvFindEncoding("Symbol");
  if (name.find("Dingbats") != name.npos && !embedded) return qvFindEncoding("ZapfDingbats");
  if (font.GetKind() == FontKind::Type3 || (embedded && !is_truetype)) return nullptr;
  return qvFindEncoding("StandardEncoding");
}

// Takes the base encoding from a bare name or from the encoding object, and then lays the
// differences over it. With the differences 65, x, y, 97, z, code 65 gets x, 66 gets y and 97 gets
// z.
void SimpleCodes::ReadEncoding(qvPDFFont& font) {
  std::string base;
  if (font.Encoding.GetValue().IsName()) {
    base = font.Encoding.GetValue().Bytes();
  } else if (const qvPDFFontEncoding* encoding = font.Encoding.Get()) {
    base = encoding->GetContent().IsName() ? encoding->GetContent().Bytes()
                                           : encoding->BaseEncoding.View();
    for (const qvVariant& entry : encoding->Differences)
      differences_.Add(font.Resolve(entry));
  }
  const bool is_truetype =
      GetProgram().face && GetProgram().face->GetFormat() == qvFontFace::Format::TrueType;
  const qvEncodingNames* names = qvFindEncoding(base);
  // Tells only what the document says. The encoding that OwnEncoding supplies afterwards doesn't
  // count, and FindInTrueType and HasUnlistedStrokes rely on that distinction.
  has_encoding_ = names || !differences_.IsEmpty();
  if (!names) names = OwnEncoding(font, GetProgram().embedded, is_truetype);
  static const qvEncodingNames no_names{};
  names_ = names ? names : &no_names;
  if (differences_.IsEmpty()) return;

  // The encoding found is a shared, constant table, so the differences go into a copy.
  own_names_ = std::make_unique<qvEncodingNames>(*names_);
  names_ = own_names_.get();
  std::int64_t code = 0;
  for (const qvVariant& entry : differences_) {
    if (entry.IsNumber()) {
      // 256 is already past the last code, so names after a larger number are dropped, and the cap
      // keeps the counting below from overflowing. A negative start counts up: after -1 the first
      // name is dropped and the second gets code 0.
      code = std::min<std::int64_t>(entry.ToInteger64(), 256);
    } else if (entry.IsName()) {
      if (code >= 0 && code < 256) (*own_names_)[static_cast<std::size_t>(code)] = entry.Bytes();
      ++code;
    }
  }
}

void SimpleCodes::ReadWidths(const qvPDFFont& font) {
  const float to_em = kind_ == FontKind::Type3 ? font.GetWidthScale() : 0.001f;
  const auto* descriptor = font.FontDescriptor.Get();
  const bool unlisted = font.Widths.IsEmpty() && kind_ != FontKind::Type3;
  // Sets what holds for codes outside the list. Without any list, -1 makes MakeGlyph measure the
  // glyph; with one, or in a Type 3 font, it is the descriptor's MissingWidth, or 0 without a
  // descriptor.
  widths_.fill(unlisted     ? -1
               : descriptor ? static_cast<float>(descriptor->MissingWidth) * to_em
                            : 0);
  for (std::size_t i = 0; i < font.Widths.GetCount(); ++i) {
    // Added in 64 bits, since FirstChar comes from the document and may be near the limit of its
    // type. Codes outside 0 to 255 are passed over, but later entries may still fall inside.
    const std::int64_t code = std::int64_t{font.FirstChar} + static_cast<std::int64_t>(i);
    if (code < 0 || code > 255) continue;
    has_width_.set(static_cast<std::size_t>(code));
    widths_[static_cast<std::size_t>(code)] =
        static_cast<float>(font.Resolve(font.Widths[i]).ToDouble()) * to_em;
  }
}

// A Type 3 font has no face to search, so its code serves as the glyph. For other fonts the order
// matters: first the glyph, perhaps from another face, then whether it is empty, then its advance,
// and last the narrowing, which is given the finished advance.
qvFontCodes::Glyph SimpleCodes::MakeGlyph(std::uint32_t code) const {
  if (kind_ == FontKind::Type3) return {.glyph = code, .advance = widths_[code]};
  Glyph glyph{.glyph = FindGlyph(code), .advance = widths_[code]};
  if (!glyph.glyph && !GetProgram().embedded) {
    const std::u16string text = qvTextOfGlyphName(GetName(code));
    std::size_t used = 0;
    if (!text.empty()) FindElsewhere(NextCharacter(text, used), glyph);
  }
  // An embedded program that lacks a glyph is excused only for blanks; with a substitute, control
  // characters and codes without a name draw nothing either.
  glyph.is_empty = !glyph.glyph && (IsBlank(code) || (!GetProgram().embedded && IsNothing(code)));
  // A negative advance is still open. The measures of the standard font go before those of the
  // face that stands in for it; a name they don't know leaves -1, and the next line measures the
  // glyph itself.
  if (glyph.advance < 0 && GetProgram().standard)
    glyph.advance = qvStandardWidth(*GetProgram().standard, GetName(code)).value_or(-1);
  if (glyph.advance < 0) glyph.advance = AdvanceOf(glyph);
  glyph.narrowing = NarrowingOf(glyph);
  return glyph;
}

bool SimpleCodes::IsBlank(std::uint32_t code) const {
  std::u16string text;
  // What the document's own map says of the code goes before the name. Only a code with neither is
  // judged by its number, where 32 is the blank.
  if (!to_unicode_ || !to_unicode_->AppendText(code, text)) {
    if (GetName(code).empty()) return code == ' ';
    text = qvTextOfGlyphName(GetName(code));
  }
  return text == u" " || text == u"\u00A0";
}

// Tabs, line ends and whatever else the encoding has no glyph for. A font's own program may show
// something there, a substitute only its box.
bool SimpleCodes::IsNothing(std::uint32_t code) const {
  const std::string_view name = GetName(code);
  if (name.empty() || name == ".notdef") return true;
  const std::u16string text = qvTextOfGlyphName(name);
  return text.size() == 1 && HasNoInk(text[0]);
}

// ---- Glyphs --------------------------------------------------------------------

std::uint32_t SimpleCodes::FindGlyph(std::uint32_t code) const {
  const auto& face = GetProgram().face;
  if (!face) return 0;
  const bool is_truetype = face->GetFormat() == qvFontFace::Format::TrueType;
  if (GetProgram().embedded && is_truetype) return FindInTrueType(code);
  const std::string_view name = GetName(code);
  if (!name.empty()) return name == ".notdef" ? 0 : FindByName(name);
  return GetProgram().embedded ? FindByOwnMap(code) : 0;
}

std::uint32_t SimpleCodes::FindByName(std::string_view name) const {
  const qvFontFace& face = *GetProgram().face;
  // Substitutes may name their glyphs as they like.
  const bool by_character_first =
      !GetProgram().embedded && face.GetFormat() == qvFontFace::Format::TrueType;
  std::uint32_t glyph = by_character_first ? 0 : face.GlyphOfName(name);
  if (glyph) return glyph;
  const std::u16string text = qvTextOfGlyphName(name);
  std::size_t used = 0;
  if (!text.empty()) glyph = face.GlyphOfCharacter(NextCharacter(text, used));
  // The glyph must stand for the whole text. If the name means several characters, the glyph of
  // the first alone would lose the rest, so only the name itself can still help.
  if (glyph && used == text.size()) return glyph;
  return by_character_first ? face.GlyphOfName(name) : 0;
}

// The encoding in the program itself.
std::uint32_t SimpleCodes::FindByOwnMap(std::uint32_t code) const {
  const qvFontFace& face = *GetProgram().face;
  // The first of these maps that the program has decides alone, even if it gives 0 for this code.
  // Without any of them the code is read by StandardEncoding.
  for (const int encoding : {2, 0, 1, 3}) {  // Adobe's custom, standard, expert and Latin ones
    if (!face.HasCharacterMap(7, encoding)) continue;
    return face.GlyphOfCode(7, encoding, code);
  }
  const std::string_view name = (*qvFindEncoding("StandardEncoding"))[code];
  return name.empty() ? 0 : FindByName(name);
}

// Names count in fonts with letters, codes in fonts with signs; what one way doesn't find, the
// other may.
std::uint32_t SimpleCodes::FindInTrueType(std::uint32_t code) const {
  const qvFontFace& face = *GetProgram().face;
  const auto by_code = [&]() -> std::uint32_t {
    // Fonts with signs often keep them in the private area, so code 0x41 is looked for at 0xF041
    // first, then at 0x41 itself and in two further pages.
    for (const std::uint32_t page : {0xF000u, 0u, 0xF100u, 0xF200u}) {
      if (const std::uint32_t glyph = face.GlyphOfCode(3, 0, page + code)) return glyph;
    }
    // Platform 0 is tried only where neither of these two maps exists.
    if (face.HasCharacterMap(1, 0) || face.HasCharacterMap(3, 1))
      return face.GlyphOfCode(1, 0, code);
    constexpr int unicode_encodings = 7;  // the only table there is may be of the platform 0
    for (int encoding = 0; encoding < unicode_encodings; ++encoding) {
      if (const std::uint32_t glyph = face.GlyphOfCode(0, encoding, code)) return glyph;
    }
    return 0;
  };
  const auto by_name = [&]() -> std::uint32_t {
    const std::string_view name = GetName(code);
    if (name.empty() || name == ".notdef") return 0;
    const std::u16string text = qvTextOfGlyphName(name);
    if (text.size() == 1) {
      if (const std::uint32_t glyph = face.GlyphOfCode(3, 1, text[0])) return glyph;
    }
    const qvEncodingNames& mac = *qvFindEncoding("MacRomanEncoding");
    // An empty name would match the first unused slot of the encoding here, which the return at
    // the top prevents.
    if (const auto found = std::ranges::find(mac, name); found != mac.end()) {
      const auto mac_code = static_cast<std::uint32_t>(found - mac.begin());
      if (const std::uint32_t glyph = face.GlyphOfCode(1, 0, mac_code)) return glyph;
    }
    if (const std::uint32_t glyph = face.GlyphOfName(name)) return glyph;
    return text.size() == 1 ? face.GlyphOfCharacter(text[0]) : 0;
  };

  // Names lead only if the document itself gives an encoding and doesn't flag the font as
  // symbolic. The other way is tried when the first finds nothing.
  const bool names_count = has_encoding_ && !symbolic_;
  std::uint32_t glyph = names_count ? by_name() : by_code();
  if (!glyph) glyph = names_count ? by_code() : by_name();
  // As a last resort the code is taken for a character, 0x41 for U+0041.
  if (!glyph) glyph = face.GlyphOfCode(3, 1, code);
  return glyph;
}

// ---- Text ----------------------------------------------------------------------

void SimpleCodes::AppendText(std::uint32_t code, std::u16string& text) const {
  std::optional<char16_t>& known = letters_[code & 255];
  // Remembered letters have been through qvSpellExpertGlyph already. Texts of no or several
  // characters aren't kept but made anew each time.
  if (known) return text.push_back(*known);
  std::u16string made = MakeText(code & 255);
  std::ranges::transform(made, made.begin(), qvSpellExpertGlyph);
  if (made.size() == 1) known = made[0];
  text += made;
}

std::u16string SimpleCodes::TextOfName(std::string_view name) const {
  // "a65" is a dingbat in that font only; elsewhere it is a glyph that was named after its code.
  const bool is_numbered = name.size() > 1 && name[0] == 'a' && name[1] >= '0' && name[1] <= '9';
  if (is_numbered && !has_dingbats_) return {};
  // Spelled out as separate letters before the general lookup can answer, so that "ffi" gives
  // three characters.
  for (const std::string_view ligature : {"ff", "fi", "fl", "ffi", "ffl"}) {
    if (name == ligature) return {name.begin(), name.end()};
  }
  std::u16string text = qvTextOfGlyphName(name);
  // TeX has operators for lines and larger ones: "summationtext", "summationdisplay".
  for (const std::string_view size : {"text", "display"}) {
    // "summationtext" loses four letters and is looked up as "summation". The full name has been
    // tried before, so a name that is known as it stands isn't cut.
    if (text.empty() && name.ends_with(size))
      text = qvTextOfGlyphName(name.substr(0, name.size() - size.size()));
  }
  return text;
}

// Without an encoding, a subset's codes may be mere numbers. The list of what they mean then leaves
// out the strokes that make Arabic words longer, which nobody has typed.
bool SimpleCodes::HasUnlistedStrokes() const {
  if (!to_unicode_ || has_encoding_ || !GetProgram().embedded) return false;
  int arabic = 0, usual = 0;
  // Compares two readings of codes 1 to 126: how many stand for Arabic characters, and how many
  // merely for themselves, as in an ordinary Latin font. With 12 Arabic and 5 usual ones the
  // answer is true, with 10 and 5 it is false.
  for (char16_t code = 1; code <= u'~'; ++code) {
    std::u16string said;
    if (!to_unicode_->AppendText(code, said) || said.empty()) continue;
    arabic += said[0] >= 0x0620 && said[0] < 0x0700;
    usual += said[0] == code;
  }
  return arabic > 2 * usual;  // a number may be right by chance
}

// Tries the sources from the best to the worst: the document's map to text, the stroke that such a
// map leaves out, the name from the encoding, the glyph's name in the program, and at last the
// code as Windows-1252. A text for which qvSaysNothing holds is kept in `said` and returned only
// if no name gives a better one.
std::u16string SimpleCodes::MakeText(std::uint32_t code) const {
  std::u16string said;
  if (to_unicode_ && to_unicode_->AppendText(code, said) && !qvSaysNothing(said)) return said;
  if (said.empty() && HasUnlistedStrokes()) return u"\u0640";
  const std::string_view name = GetName(code);
  // Returns even an empty text, so that a code declared to have no glyph isn't read as
  // Windows-1252.
  if (name == ".notdef") return said;
  std::u16string text;
  if (!name.empty()) text = TextOfName(name);
  // The encoding is silent here, but the program may name the glyph that GetGlyph finds. This
  // needs a face wherever `embedded` is set.
  if (name.empty() && GetProgram().embedded) {
    text = TextOfName(GetProgram().face->GlyphName(GetGlyph(code).glyph));
  }
  if (!text.empty()) return text;
  if (said.empty()) said = Windows1252ToWide(static_cast<char>(code));  // better than nothing
  return said;
}

// Lists all 256 codes, including those without a name or glyph.
std::vector<std::uint32_t> SimpleCodes::ListCodes() const {
  std::vector<std::uint32_t> codes(256);
  std::iota(codes.begin(), codes.end(), 0);
  return codes;
}

}  // namespace

std::shared_ptr<const qvFontCodes> qvMakeSimpleCodes(qvPDFFont& font, qvFontProgram program) {
  return std::make_shared<SimpleCodes>(font, std::move(program));
}
