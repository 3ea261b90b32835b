/*
 * Gathers what text needs from one face while it is drawn, then turns that into the font program
 * of the package. The methods that hand out glyphs, and Maps, only add to what is known, so an
 * answer once given stays true. Write takes the stored program for a whole font if it agrees with
 * those answers, and otherwise builds one from them. So everything has to be asked for before
 * Write.
 */
#include "xps/export/font_part.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>

#include "fonts/font_export.h"
#include "fonts/writers/font_writer.h"
#include "fonts/writers/sfnt.h"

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
  // A number outside of the face becomes glyph 0, so the writer isn't asked for a glyph that the
  // face lacks.
  if (glyph >= static_cast<std::uint32_t>(face_->GlyphCount())) glyph = 0;
  const auto [known, is_new] = widths_.try_emplace(glyph);
  if (is_new) known->second = static_cast<float>(face_->Advance(glyph) / face_->UnitsPerEm());
  return {glyph, known->second};
}

std::optional<FontPart::Glyph> FontPart::Stretch(char32_t character, std::uint32_t glyph,
                                                 float width, std::uint32_t first_number) {
  constexpr std::size_t last_number = 60'000;
  constexpr float widest = 4;
  // Widths are rounded to hundredths of an em, so that near ones share a glyph: 0.254 gives 25
  // steps, which is 0.25 em. Zero, negative and NaN widths give 0 steps.
  const int steps = width > 0 ? static_cast<int>(std::min(width, widest) * kWidthSteps + 0.5f) : 0;
  const Stretched key{character, glyph, steps};
  const std::size_t next = first_number + stretched_.size();
  // A known key keeps its old number even when no new one is left. The count can serve as the next
  // number because entries are not taken out again.
  if (next > last_number && !stretched_.contains(key)) return std::nullopt;
  return Glyph{stretched_.try_emplace(key, next).first->second,
               static_cast<float>(steps) / kWidthSteps};
}

FontPart::Glyph FontPart::UseStretched(char32_t character, float width) {
  return Stretch(character, 0, width, 1).value_or(Glyph());
}

std::optional<FontPart::Glyph> FontPart::UseNarrowed(std::uint32_t glyph, float width) {
  if (NeedsBoldSimulation()) return std::nullopt;
  // Numbers go on after the face's own, so they can't meet those from Use: with 200 glyphs the
  // first is 200. The character 0 tells WriteProgram to go by the glyph instead.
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
    // The test comes before each step, so the last candidate can leave the loop untested and is
    // looked at once more below.
    for (std::uint32_t glyph = 1; glyph < count && !is_empty(*blank_); ++glyph)
      blank_ = glyph;
    if (!is_empty(*blank_)) blank_ = 0;
  }
  return *blank_ != 0 ? std::optional(Use(*blank_)) : std::nullopt;
}

bool FontPart::Maps(char32_t character, std::uint32_t glyph) {
  // Once 'A' has led to glyph 36, glyph 80 gets false for 'A' and has to be written by its number.
  return glyph != 0 && character < 0xFFFF &&
         characters_.try_emplace(character, glyph).first->second == glyph;
}

bool FontPart::NeedsBoldSimulation() const {
  return face_->IsEmboldened() && face_->GetFormat() == qvFontFace::Format::TrueType;
}

qvFontFace::Data FontPart::GetStoredProgram() const {
  const auto is_there = [&](const char* tag) { return !qvReadFontTable(*face_, tag).empty(); };
  const auto maps_alike = [&](const auto& entry) {
    return face_->GlyphOfCharacter(entry.first) == entry.second;
  };
  constexpr std::uint32_t truetype = 0x00010000, opentype = 0x4F54544F;  // no collections
  const qvFontFace::Data program = face_->GetProgram();
  const std::uint32_t kind = program ? qvGet32(*program, 0) : 0;
  // Stretched glyphs exist only in a program that is built here. The face's own character map must
  // give what Maps promised, since the markup leaves out those glyph numbers.
  const bool is_usable = (kind == truetype || kind == opentype) && stretched_.empty() &&
                         !face_->IsEmboldened() && std::ranges::all_of(characters_, maps_alike) &&
                         std::ranges::all_of(std::array{"cmap", "name", "OS/2", "post"}, is_there);
  return is_usable ? program : nullptr;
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
  if (is_whole_) {
    for (int glyph = 0; glyph < face_->GlyphCount(); ++glyph)
      writer.AddGlyph(static_cast<std::uint32_t>(glyph));
    for (const auto& [glyph, character] : face_->CharactersOfGlyphs())
      writer.AddCharacter(character, glyph);
  }
  const std::string family = face_->FamilyName();
  const std::string style = face_->StyleName();
  return writer.WriteOpenType(family.empty() ? "Embedded" : family,
                              style.empty() ? "Regular" : style);
}

bool FontPart::Write(opc::ZipWriter& writer) {
  const qvFontFace::Data stored = is_whole_ ? GetStoredProgram() : nullptr;
  Bytes program = stored ? *stored : WriteProgram(false);
  if (program.empty()) program = WriteProgram(true);  // its tables are damaged
  if (GetContentType() == opc::ContentType::ObfuscatedOpenType)
    qvObfuscateFont(program, std::filesystem::path(GetName().GetValue()).stem().native());
  SetData(opc::MetroData(std::move(program)));
  return MetroPart::Write(writer);
}

}  // namespace xps
