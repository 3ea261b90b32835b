/*
 * Chooses the program that draws a font's glyphs, and does the work on codes that simple and
 * composite fonts share. Make takes the face from the font's descriptor or else a substitute from
 * the machine, and passes it to the maker for the kind of font. The measuring methods then compare
 * the advances of the document with those of the face, and FindElsewhere borrows glyphs from other
 * faces. For the way back from characters to codes, FindCode searches a list that is built on its
 * first call from ListCodes, AppendText and GetGlyph. That list, the characters of the glyphs and
 * the borrowed faces are kept in the object.
 */
#include "fonts/codes/font_codes.h"

#include <algorithm>
#include <cmath>

#include "core/text/font_names.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/font.h"
#include "fonts/glyph_text.h"
#include "platform/text.h"

namespace {

bool HasOutline(const std::shared_ptr<const qvFontFace>& face, const qvFontCodes::Glyph& glyph) {
  return face && glyph.glyph != 0 && !face->Outline(glyph.glyph)->IsEmpty();
}

}  // namespace

// The empty answer also serves as a test: composite fonts take it to mean that the ordering, such
// as "Identity", belongs to none of these languages.
std::string_view qvLanguageOfCollection(std::string_view ordering) {
  return ordering == "Japan1"                       ? "ja"
         : ordering == "GB1"                        ? "zh-cn"
         : ordering == "CNS1"                       ? "zh-tw"
         : ordering == "Korea1" || ordering == "KR" ? "ko"
                                                    : "";
}

qvFontProgram qvFindSubstitute(const qvPDFFont& font) {
  const qvPDFFontDescriptor* const descriptor = font.FontDescriptor.Get();
  qvFontRequest request;
  const std::u16string name = UTF8ToWide(font.GetBaseName());
  // Fonts embedded in part have names like "ABCDEF+Arial"; the machine knows them only without the
  // prefix.
  request.family = WideToUTF8(qvSkipSubsetPrefix(name));
  if (descriptor) {
    using Flags = qvPDFFontDescriptor;
    request.weight = font.IsBold() ? 700 : 400;
    // A negative angle leans to the right, as italics do, even if the flag isn't set.
    request.italic = descriptor->Has(Flags::Italic) || descriptor->ItalicAngle < 0;
    request.fixed_pitch = descriptor->Has(Flags::FixedPitch);
    request.serif = descriptor->Has(Flags::Serif);
    request.symbolic = descriptor->Has(Flags::Symbolic);
  }
  if (const CIDSystemInfo* info = font.SystemInfo.Get()) {
    request.language = qvLanguageOfCollection(info->Ordering);
  }
  const qvFontMatch match = qvFindFont(request);
  qvFontProgram program{match.Face(), false, match.exact, match.slant};
  if (!match.exact || match.embolden || match.slant) program.standard = qvNameStandardFont(request);
  if (program.face && match.embolden) program.face = program.face->Emboldened();
  return program;
}

std::shared_ptr<const qvFontCodes> qvFontCodes::Make(qvPDFFont& font) {
  const bool is_composite = font.GetKind() == FontKind::Type0;
  qvPDFFont& described = font.GetDescendant();
  qvFontProgram program;
  // Type 3 fonts draw their glyphs with content of the document, so their program stays without a
  // face.
  if (font.GetKind() != FontKind::Type3) {
    qvPDFFontDescriptor* const descriptor = described.FontDescriptor.Get();
    if (descriptor) program.face = descriptor->GetFace();
    // A descriptor alone isn't enough: if it yields no face, the font is treated as not embedded
    // and gets a substitute.
    program.embedded = program.face != nullptr;
    if (!program.face) program = qvFindSubstitute(described);
  }
  return is_composite ? qvMakeCompositeCodes(font, std::move(program))
                      : qvMakeSimpleCodes(font, std::move(program));
}

float qvFontCodes::AdvanceOf(const Glyph& glyph) const {
  // A glyph's number means something only in its own face, so a borrowed glyph must be measured
  // there. An advance of 1024 at 2048 units per em gives 0.5.
  const auto& face = glyph.other_face ? glyph.other_face : program_.face;
  return face ? static_cast<float>(face->Advance(glyph.glyph) / face->UnitsPerEm()) : 0;
}

float qvFontCodes::NarrowingOf(const Glyph& glyph) const {
  const bool fits = program_.embedded || (program_.same_widths && !glyph.other_face);
  if (fits || glyph.advance <= 0) return 1;
  const float own = AdvanceOf(glyph);
  // Glyphs are only made narrower, never wider, and up to 2 % too much is let pass. With an
  // advance of 0.5, an own width of 0.6 gives 0.83, while 0.505 stays at 1.
  return own > glyph.advance * 1.02f ? glyph.advance / own : 1;
}

bool qvFontCodes::HasUsableWidth(std::uint32_t code) const {
  constexpr float rounding = 0.02f;
  const Glyph& glyph = GetGlyph(code);
  // An embedded font may leave a width out; the default is then believed only if it agrees with
  // the program to within 0.02 em.
  return !program_.embedded || HasListedWidth(code) ||
         std::fabs(AdvanceOf(glyph) - glyph.advance) < rounding;
}

void qvFontCodes::FindElsewhere(char32_t character, Glyph& glyph) const {
  if (HasNoInk(character) || !program_.face) return;
  const auto take = [&](const std::shared_ptr<const qvFontFace>& face) {
    const std::uint32_t found = face ? face->GlyphOfCharacter(character) : 0;
    if (found) {
      // Number and face are set together, since the number would pick another figure in the
      // program's own face.
      glyph.glyph = found;
      glyph.other_face = face;
    }
    return found != 0;
  };
  // One face after the other as long as they serve, so that a text looks like one.
  if (std::ranges::any_of(other_faces_, take)) return;
  const qvFontMatch match = qvFindFont({.family = program_.face->FamilyName(),
                                        .weight = program_.face->IsBold() ? 700 : 400,
                                        .italic = program_.face->IsItalic(),
                                        .fixed_pitch = program_.face->IsFixedPitch(),
                                        .character = character});
  // A face is kept only if it had the character, so the list holds just those that have served.
  if (const auto face = match.Face(); take(face)) other_faces_.push_back(face);
  glyph.is_missing = !glyph.other_face;
}

// Needs a face. The table for the whole face is made on the first call.
void qvFontCodes::AppendCharacterOf(std::uint32_t glyph, std::u16string& text) const {
  if (!characters_) characters_ = program_.face->CharactersOfGlyphs();
  const auto found = characters_->find(glyph);
  if (found != characters_->end()) AppendWide(text, found->second);
}

std::vector<qvFontCodes::CodeOfCharacter> qvFontCodes::ListCodesOfCharacters() const {
  std::unordered_map<char32_t, std::uint32_t> codes;
  std::u16string text;
  for (const std::uint32_t one : ListCodes()) {
    text.clear();
    AppendText(one, text);
    std::size_t used = 0;
    if (text.empty()) continue;
    char32_t first = NextCharacter(text, used);
    if (used < text.size()) {
      // A text of several characters counts only if it is a pair with a sign of its own, as "fi"
      // has; other codes can't be found by one character.
      first = text.size() == 2 ? qvSignOfLigature(text[0], text[1]) : 0;
      if (first == 0) continue;
    }
    // Small capitals say the same as the letters whose own codes come later. But encodings also
    // name letters for which the font has no width, or no glyph of its own, and some maps call a
    // ligature by one of its letters, and a sign a blank.
    const auto [known, is_new] = codes.try_emplace(first, one);
    if (is_new) continue;
    const auto rank = [&](std::uint32_t some) {
      const Glyph& glyph = GetGlyph(some);
      if (glyph.advance <= 0 || !HasUsableWidth(some) ||
          (first == U' ' && HasOutline(program_.face, glyph)))
        return 0;
      const bool is_own = !program_.face || (glyph.glyph != 0 && !glyph.other_face);
      const std::u16string named = qvTextOfGlyphName(GetName(some));
      // Ranks go from 1 to 4. An own glyph weighs more than a fitting name: 3 without the name
      // against 2 for a borrowed glyph with it.
      return 1 + 2 * is_own + (named.size() == 1 && named[0] == first);
    };
    // Among equals the earlier code stays, unless the new one has the same number as the
    // character: 0x41 for "A" wins a tie.
    if (rank(one) >= rank(known->second) + (one != first)) known->second = one;
  }
  std::vector<CodeOfCharacter> sorted;
  sorted.reserve(codes.size());
  for (const auto& [character, code] : codes)
    sorted.push_back({character, code});
  // FindCode searches by halves and relies on this order.
  std::ranges::sort(sorted, {}, &CodeOfCharacter::character);
  return sorted;
}

// `code` is left untouched when the character isn't found.
bool qvFontCodes::FindCode(char32_t character, std::uint32_t& code) const {
  if (!codes_) codes_ = ListCodesOfCharacters();
  const auto found = std::ranges::lower_bound(*codes_, character, {}, &CodeOfCharacter::character);
  if (found == codes_->end() || found->character != character) return false;
  code = found->code;
  return true;
}
