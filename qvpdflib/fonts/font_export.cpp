/*
 * Gives exporters to other formats what they ask about fonts. A document's font name is stripped
 * to its PostScript form, then looked up among the export's substitutions and, failing that, among
 * the installed fonts. Strings of codes are decoded in place, and a program is disguised by XOR
 * with the digits of a GUID, which the same call undoes. A constructor boils descriptor, face and
 * OS/2 table down to style hints, while the package resource keeps a font together with its
 * program.
 */
#include "fonts/font_export.h"

#include <array>

#include "core/text/font_names.h"
#include "fonts/similar_family.h"
#include "fonts/writers/sfnt.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"

// ---- Names ---------------------------------------------------------------------

std::u16string qvResolveInstalledFontName(std::u16string_view face_name) {
  return UTF8ToWide(qvFindFont({.family = WideToUTF8(face_name)}).family);
}

std::u16string qvResolveExportFontName(std::u16string_view face_name,
                                       const qvStringMap<qvString>& substitutions) {
  constexpr std::u16string_view map_name = u"-Identity-H";
  std::u16string name(face_name);
  if (const std::size_t at = name.find(map_name); at != name.npos) name.erase(at, map_name.size());
  // "ABCDEF+Arial-Identity-H" has lost its ending by now and loses its tag here, so substitutions
  // must be keyed by the bare name.
  name = qvMakePSFontName(qvSkipSubsetPrefix(name));
  if (name.empty()) return {};
  const qvString* const other = substitutions.Lookup(qvString::FromWide(name));
  return other ? other->ToWide() : qvResolveInstalledFontName(name);
}

bool qvDecodeFontText(qvString& text, const qvPDFFont* font) {
  if (!font || font->TakesText()) return false;
  text = qvString::FromWide(font->DecodeStringW(text));
  return true;
}

qvFontFace::Data qvLoadSymbolFontProgram() {
  const auto face = qvFindFont({.family = "Symbol"}).Face();
  return face ? face->GetProgram() : nullptr;
}

// ---- Disguise ------------------------------------------------------------------

bool qvObfuscateFont(std::span<std::uint8_t> program, std::string_view guid_name) {
  std::string digits;
  for (const char c : guid_name) {
    const char upper = c >= 'a' && c <= 'f' ? static_cast<char>(c - 32) : c;
    if ((upper >= '0' && upper <= '9') || (upper >= 'A' && upper <= 'F')) digits += upper;
  }
  // Of 36 characters 32 must be digits, which leaves four for the hyphens.
  if (guid_name.size() != 36 || digits.size() != 32) return false;
  const auto value = [&](std::size_t at) {
    return digits[at] - (digits[at] > '9' ? 'A' - 10 : '0');
  };
  for (std::size_t i = 0; i < std::min<std::size_t>(program.size(), 32); ++i) {
    // The sixteen bytes of the key run backwards and serve twice: bytes 0 and 16 take digits 30
    // and 31, byte 15 takes digits 0 and 1.
    const std::size_t pair = (15 - i % 16) * 2;
    program[i] ^= static_cast<std::uint8_t>(value(pair) << 4 | value(pair + 1));
  }
  return true;
}

// ---- What helps readers without the font ---------------------------------------

zwFontSubstitutionData::zwFontSubstitutionData(const qvPDFFont& font)
    : bold(font.IsBold()),
      italic(font.IsItalic()),
      underline(font.IsUnderlined()),
      strike(font.IsStruckOut()) {
  using Flags = qvPDFFontDescriptor;
  const Flags* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const auto& face = font.GetFace();
  const Bytes metrics = face ? qvReadFontTable(*face, "OS/2") : Bytes();
  if (descriptor) {
    fixed_pitch = descriptor->Has(Flags::FixedPitch);
    serif = descriptor->Has(Flags::Serif);
  } else if (face) {
    fixed_pitch = face->IsFixedPitch();
  }
  // A font with letters may have the flag as well: only its name makes it one of signs.
  const std::string name = font.GetBaseName();
  symbol = FindIgnoringCase(std::string_view(name), "symbol") != name.npos ||
           FindIgnoringCase(std::string_view(name), "dingbats") != name.npos;

  constexpr std::size_t rights_at = 8;
  constexpr std::size_t panose_at = 32;
  constexpr std::uint32_t restricted = 2, editable = 8;
  const std::uint32_t rights = qvGet16(metrics, rights_at);
  // Low bits of 0 allow installing and 8 allows editing; 4, for preview and print, sets neither,
  // and 2 overrules 8.
  may_be_installed = (rights & 15) == 0;
  may_be_edited = (rights & editable) && !(rights & restricted);
  // A first number of 0 or 1 classifies nothing, so the digits stay empty.
  if (metrics.size() >= panose_at + 10 && metrics[panose_at] >= 2) {
    for (std::size_t i = panose_at; i < panose_at + 10; ++i) {
      AppendHex(panose, metrics[i], 2);
    }
    // The second number says how the strokes end: 2 to 10 with serifs, from 11 on without.
    if (!descriptor && metrics[panose_at] == 2) {
      serif = metrics[panose_at + 1] >= 2 && metrics[panose_at + 1] <= 10;
    }
  }
  // What qvShowsSerifs finds outweighs the flags and numbers above, which count just when it has
  // no answer. Exactly one of symbol, serif and sans_serif ends up true.
  serif = !symbol && qvShowsSerifs(font).value_or(serif);
  sans_serif = !serif && !symbol;
}

// ---- Files in packages ---------------------------------------------------------

zwExternalFontResource::zwExternalFontResource(std::u16string_view name, qvRef<qvPDFFont> font)
    : zwExternalResource(name), font_(std::move(font)), program_(font_->GetFontProgramData()) {}

bool zwExternalFontResource::IsSameName(const zwExternalResource& other) const {
  // It has to be the same font object; an equal copy doesn't count.
  const auto* const font = dynamic_cast<const zwExternalFontResource*>(&other);
  return font && font->font_ == font_ && zwExternalResource::IsSameName(other);
}
