#include "xps/export/font_part.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "fonts/fontexport.h"
#include "fonts/fontwriter.h"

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

FontPart::Glyph FontPart::UseStretched(char32_t character, float width) {
  constexpr std::size_t most_glyphs = 60'000;
  constexpr float widest = 4;
  const int steps = width > 0 ? static_cast<int>(std::min(width, widest) * kWidthSteps + 0.5f) : 0;
  const std::pair key(character, steps);
  if (stretched_.size() == most_glyphs && !stretched_.contains(key)) return Use(0);
  const auto known = stretched_.try_emplace(key, stretched_.size() + 1).first;
  return {known->second, static_cast<float>(steps) / kWidthSteps};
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
  for (const auto& [key, number] : stretched_)
    writer.AddStretchedGlyph(number, face_->GlyphOfCharacter(key.first), key.second / kWidthSteps);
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
