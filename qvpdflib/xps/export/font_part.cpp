#include "xps/export/font_part.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "fonts/font_export.h"
#include "fonts/writers/font_writer.h"

namespace xps {
namespace {

constexpr float kWidthSteps = 100;  // to the em

}  // namespace

FontPart::FontPart(std::shared_ptr<const qvFontFace> face, opc::PartName name, bool obfuscated)
    : MetroPart(opc::RelationshipType::RequiredResource,
                obfuscated ? opc::ContentType::ObfuscatedOpenType : opc::ContentType::OpenType),
      face_(std::move(face)) {
  SetName(std::move(name));
}

FontPart::Glyph FontPart::Use(std::uint32_t glyph) {
  if (glyph >= static_cast<std::uint32_t>(face_->GlyphCount())) glyph = 0;
  const auto [known, is_new] = widths_.try_emplace(glyph);
  if (is_new) known->second = static_cast<float>(face_->Advance(glyph) / face_->UnitsPerEm());
  return {glyph, known->second};
}

std::optional<FontPart::Glyph> FontPart::Stretch(char32_t character, std::uint32_t glyph,
                                                 float width, std::uint32_t first_number) {
  constexpr std::size_t last_number = 60'000;
  constexpr float widest = 4;
  const int steps = width > 0 ? static_cast<int>(std::min(width, widest) * kWidthSteps + 0.5f) : 0;
  const Stretched key{character, glyph, steps};
  const std::size_t next = first_number + stretched_.size();
  if (next > last_number && !stretched_.contains(key)) return std::nullopt;
  return Glyph{stretched_.try_emplace(key, next).first->second,
               static_cast<float>(steps) / kWidthSteps};
}

FontPart::Glyph FontPart::UseStretched(char32_t character, float width) {
  return Stretch(character, 0, width, 1).value_or(Glyph());
}

std::optional<FontPart::Glyph> FontPart::UseNarrowed(std::uint32_t glyph, float width) {
  if (NeedsBoldSimulation()) return std::nullopt;
  return Stretch(0, glyph, width, static_cast<std::uint32_t>(face_->GlyphCount()));
}

// Subsets often lack the blank, but keep the places of the glyphs that they left out.
std::optional<FontPart::Glyph> FontPart::UseBlank() {
  if (!blank_) {
    const auto is_empty = [&](std::uint32_t glyph) {
      return glyph != 0 && face_->Outline(glyph)->IsEmpty();
    };
    blank_ = face_->GlyphOfCharacter(U' ');
    const auto count = static_cast<std::uint32_t>(std::clamp(face_->GlyphCount(), 0, 256));
    for (std::uint32_t glyph = 1; glyph < count && !is_empty(*blank_); ++glyph)
      blank_ = glyph;
    if (!is_empty(*blank_)) blank_ = 0;
  }
  return *blank_ != 0 ? std::optional(Use(*blank_)) : std::nullopt;
}

bool FontPart::Maps(char32_t character, std::uint32_t glyph) {
  return glyph != 0 && character < 0xFFFF &&
         characters_.try_emplace(character, glyph).first->second == glyph;
}

bool FontPart::NeedsBoldSimulation() const {
  return face_->IsEmboldened() && face_->GetFormat() == qvFontFace::Format::TrueType;
}

Bytes FontPart::WriteProgram(bool redraw) const {
  qvFontWriter writer(face_, redraw);
  for (const auto& [glyph, width] : widths_)
    writer.AddGlyph(glyph);
  for (const auto& [key, number] : stretched_) {
    writer.AddStretchedGlyph(number,
                             key.character ? face_->GlyphOfCharacter(key.character) : key.glyph,
                             key.steps / kWidthSteps);
  }
  for (const auto& [character, glyph] : characters_)
    writer.AddCharacter(character, glyph);
  const std::string family = face_->FamilyName();
  const std::string style = face_->StyleName();
  return writer.WriteOpenType(family.empty() ? "Embedded" : family,
                              style.empty() ? "Regular" : style);
}

bool FontPart::Write(opc::ZipWriter& writer) {
  Bytes program = WriteProgram(false);
  if (program.empty()) program = WriteProgram(true);  // its tables are damaged
  if (GetContentType() == opc::ContentType::ObfuscatedOpenType)
    qvObfuscateFont(program, std::filesystem::path(GetName().GetValue()).stem().native());
  SetData(opc::MetroData(std::move(program)));
  return MetroPart::Write(writer);
}

}  // namespace xps
