/*
 * Finds the face that a PDF font draws with and answers questions about codes and glyphs on top of
 * it. Make takes the embedded program where the descriptor opens one, else a substitute from the
 * machine, and hands it to the maker of composite or of simple fonts. Widths of a substitute are
 * then held against those asked for, and the way from characters back to codes is a map that the
 * first search fills.
 */
#include "fonts/fontcodes.h"

#include "core/fontnames.h"
#include "fonts/font.h"
#include "platform/fonts.h"
#include "platform/text.h"

namespace {

std::string LanguageOf(std::string_view ordering) {
  return ordering == "Japan1"                       ? "ja"
         : ordering == "GB1"                        ? "zh-cn"
         : ordering == "CNS1"                       ? "zh-tw"
         : ordering == "Korea1" || ordering == "KR" ? "ko"
                                                    : "";
}

qvFontProgram FindSubstitute(const qvPDFFont& font, const qvPDFFontDescriptor* descriptor) {
  qvFontRequest request;
  const std::u16string name = UTF8ToWide(font.GetBaseName());
  request.family = WideToUTF8(qvSkipSubsetPrefix(name));
  if (descriptor) {
    using Flags = qvPDFFontDescriptor;
    // Weights are reduced to two steps: 600 asks for 700, while 500 asks for 400 unless ForceBold
    // is set.
    request.weight = descriptor->Has(Flags::ForceBold) || descriptor->FontWeight >= 600 ? 700 : 400;
    request.italic = descriptor->Has(Flags::Italic) || descriptor->ItalicAngle < 0;
    request.fixed_pitch = descriptor->Has(Flags::FixedPitch);
    request.serif = descriptor->Has(Flags::Serif);
    request.symbolic = descriptor->Has(Flags::Symbolic);
  }
  if (const CIDSystemInfo* info = font.SystemInfo.Get()) {
    request.language = LanguageOf(info->Ordering);
  }
  const qvFontMatch match = qvFindFont(request);
  qvFontProgram program{match.Face(), false, match.exact, match.slant};
  if (program.face && match.embolden) program.face = program.face->Emboldened();
  return program;
}

}  // namespace

std::shared_ptr<const qvFontCodes> qvFontCodes::Make(qvPDFFont& font) {
  const bool is_composite = font.GetKind() == FontKind::Type0;
  qvPDFFont& described = font.GetDescendant();
  qvFontProgram program;
  // Type 3 glyphs are drawn by page content, so such a font keeps an empty program, for which
  // AdvanceOf gives 0.
  if (font.GetKind() != FontKind::Type3) {
    qvPDFFontDescriptor* const descriptor = described.FontDescriptor.Get();
    if (descriptor) program.face = descriptor->GetFace();
    program.embedded = program.face != nullptr;
    if (!program.face) program = FindSubstitute(described, descriptor);
  }
  return is_composite ? qvMakeCompositeCodes(font, std::move(program))
                      : qvMakeSimpleCodes(font, std::move(program));
}

float qvFontCodes::AdvanceOf(std::uint32_t glyph) const {
  const auto& face = program_.face;
  return face ? static_cast<float>(face->Advance(glyph) / face->UnitsPerEm()) : 0;
}

// The factor that squeezes a substitute's glyph into the given advance, never one that widens it.
// With an advance of 0.5, a glyph of 0.6 gives 0.83, and one of 0.505 stays at 1, being within the
// tolerance of 2 percent.
float qvFontCodes::NarrowingOf(std::uint32_t glyph, float advance) const {
  if (program_.embedded || program_.same_widths || advance <= 0) return 1;
  const float own = AdvanceOf(glyph);
  return own > advance * 1.02f ? advance / own : 1;
}

bool qvFontCodes::FindCode(char32_t character, std::uint32_t& code) const {
  if (!codes_) {
    codes_.emplace();
    std::u16string text;
    for (const std::uint32_t one : ListCodes()) {
      text.clear();
      AppendText(one, text);
      std::size_t used = 0;
      if (text.empty()) continue;
      const char32_t first = NextCharacter(text, used);
      // Text of more than one character, as from a ligature, is left out. Where several codes show
      // the same character, the first in the order of ListCodes stays.
      if (used == text.size()) codes_->try_emplace(first, one);
    }
  }
  const auto found = codes_->find(character);
  if (found == codes_->end()) return false;
  code = found->second;
  return true;
}
