/*
 * Writes text with a face as two-byte glyph numbers and makes a composite font from the glyphs
 * that were written. FaceCodes looks up glyphs, widths and texts, and its AppendBytes notes each
 * new glyph in used_; BuildProgram reads that to write the program, the widths and the map to
 * texts. Text therefore has to be encoded before WriteContent is called.
 */
#include "fonts/facefont.h"

#include <cmath>
#include <map>
#include <unordered_map>

#include "core/fontnames.h"
#include "fonts/fontwriter.h"
#include "fonts/glyphnames.h"
#include "platform/text.h"

namespace {

constexpr double slant = 0.21;

}  // namespace

class qvFaceFont::FaceCodes : public qvFontCodes {
 public:
  FaceCodes(qvFontProgram program, Codes codes)
      : qvFontCodes(std::move(program)), are_glyphs_(codes == Codes::Glyphs) {}

  // 8-bit text is that of the engine.
  qvCMap::Code Next(std::string_view bytes) const override {
    return {Windows1252ToWide(bytes[0]), 1};
  }
  const Glyph& GetGlyph(std::uint32_t code) const override {
    const auto [known, is_new] = glyphs_.try_emplace(code);
    if (is_new) {
      const std::uint32_t glyph = are_glyphs_ ? code : GlyphOf(code);
      known->second = {.glyph = glyph, .advance = AdvanceOf(glyph)};
    }
    return known->second;
  }
  // A text from SetText goes before what the face knows of the glyph. The face's own table, from
  // glyphs to characters, is fetched at the first need.
  void AppendText(std::uint32_t code, std::u16string& text) const override {
    if (!are_glyphs_) {
      AppendWide(text, code);
    } else if (const auto given = texts_.find(code); given != texts_.end()) {
      text += given->second;
    } else {
      if (characters_.empty()) characters_ = GetProgram().face->CharactersOfGlyphs();
      const auto found = characters_.find(code);
      if (found != characters_.end()) AppendWide(text, found->second);
    }
  }
  bool TakesText() const override { return !are_glyphs_; }
  // The bytes are the glyph's number in the face, high one first: 300 gives 0x01 and 0x2C. The
  // first code to bring a glyph settles its text; another character with the same glyph reads back
  // as the first and isn't listed in used_codes_.
  void AppendBytes(std::uint32_t code, std::string& bytes) const override {
    const std::uint32_t glyph = GetGlyph(code).glyph;
    if (const auto [used, is_new] = used_.try_emplace(glyph); is_new) {
      AppendText(code, used->second);
      used_codes_.push_back(code);
    }
    bytes += static_cast<char>(glyph >> 8);
    bytes += static_cast<char>(glyph);
  }
  // With characters as codes, code is set even when the answer is false.
  bool FindCode(char32_t character, std::uint32_t& code) const override {
    const std::uint32_t glyph = GlyphOf(character);
    code = are_glyphs_ ? glyph : character;
    return glyph != 0;
  }

  // Those that were written.
  std::vector<std::uint32_t> ListCodes() const override { return used_codes_; }

  // Has no effect on the document once the glyph was written, as AppendBytes has copied its text
  // into used_ by then.
  void SetText(std::uint32_t glyph, std::u16string_view text) const { texts_[glyph] = text; }
  // What was written, by glyph.
  const std::map<std::uint32_t, std::u16string>& GetUsed() const { return used_; }
  double WidthOf(std::uint32_t glyph) const { return AdvanceOf(glyph) * 1000; }

 private:
  std::uint32_t GlyphOf(char32_t character) const {
    const qvFontFace& face = *GetProgram().face;
    const std::uint32_t glyph = face.GlyphOfCharacter(character);
    // Fonts of signs may know them by name only.
    return glyph ? glyph : face.GlyphOfName(qvNameOfCharacter(character));
  }

  bool are_glyphs_;
  mutable std::unordered_map<std::uint32_t, Glyph> glyphs_;
  mutable std::unordered_map<std::uint32_t, char32_t> characters_;
  mutable std::map<std::uint32_t, std::u16string> texts_;
  mutable std::map<std::uint32_t, std::u16string> used_;
  mutable std::vector<std::uint32_t> used_codes_;
};

qvFaceFont::qvFaceFont(std::shared_ptr<const qvFontFace> face, Options options)
    : options_(std::move(options)),
      face_codes_(std::make_shared<FaceCodes>(qvFontProgram{face, true, true, options_.slant},
                                              options_.codes)) {
  Subtype = qvPDFFontSubtypeName(FontKind::Type0);
  Encoding.SetValue(qvVariant::Name("Identity-H"));
  // This writer is asked for the kind of the program alone, on which Subtype and CIDToGIDMap below
  // depend; BuildProgram makes another.
  const bool is_truetype = qvFontWriter(face, options_.thickened, options_.slant).IsTrueType();

  auto descriptor = qvMakeRef<qvPDFFontDescriptor>();
  descriptor->SetFace(*face);
  if (options_.slant) {
    descriptor->ItalicAngle = -12;
    descriptor->Flags |= qvPDFFontDescriptor::Italic;
  }
  if (options_.thickened) descriptor->Flags |= qvPDFFontDescriptor::ForceBold;

  std::string name = face->PostScriptName();
  if (name.empty()) name = WideToUTF8(qvMakePSFontName(UTF8ToWide(face->FamilyName())));
  if (options_.thickened) name += "-Bold";
  if (options_.slant) name += "-Oblique";
  // Goes in last, to stand before the whole name. No plus sign is added, so the tag has to bring
  // its own.
  name.insert(0, options_.subset_tag);
  BaseFont = std::string_view(name);
  descriptor->FontName = BaseFont;

  auto descendant = qvMakeRef<qvPDFFont>();
  descendant->Subtype =
      qvPDFFontSubtypeName(is_truetype ? FontKind::CIDFontType2 : FontKind::CIDFontType0);
  descendant->BaseFont = BaseFont;
  if (is_truetype) descendant->CIDToGIDMap = qvVariant::Name("Identity");
  auto collection = qvMakeRef<CIDSystemInfo>();
  collection->Registry = "Adobe";
  collection->Ordering = "Identity";
  descendant->SystemInfo.Set(std::move(collection));
  descendant->FontDescriptor.Set(std::move(descriptor));
  DescendantFonts.Add(std::move(descendant));
}

std::shared_ptr<const qvFontCodes> qvFaceFont::MakeCodes() {
  return face_codes_;
}

void qvFaceFont::SetGlyphText(std::uint32_t glyph, std::u16string_view text) {
  face_codes_->SetText(glyph, text);
}

bool qvFaceFont::WriteContent(StreamWrapper& stream) {
  return BuildProgram() && qvPDFFont::WriteContent(stream);
}

// Made again only when more glyphs came into use: all passes of a save write the same.
bool qvFaceFont::BuildProgram() {
  const auto& used = face_codes_->GetUsed();
  // The 1 keeps "not built yet", which is 0, apart from a font of which no glyph was used.
  if (written_glyphs_ == used.size() + 1) return true;

  qvFontWriter writer(GetFace(), options_.thickened, options_.slant ? slant : 0);
  qvPDFFont& descendant = GetDescendant();
  descendant.W.RemoveAll();
  CVariantArray widths;
  std::uint32_t next = 0;
  // Closes a run of widths. Glyphs 3, 4 and 8 give 3 [w3 w4] 8 [w8]; this relies on used_ being
  // sorted by glyph.
  const auto end_run = [&] {
    if (!widths.IsEmpty()) descendant.W.Add(qvVariant::Array(std::move(widths)));
    widths = {};
  };
  for (const auto& [glyph, text] : used) {
    writer.AddGlyph(glyph);
    if (widths.IsEmpty() || glyph != next) {
      end_run();
      descendant.W.Add(qvVariant::Integer(glyph));
    }
    // Widths are in thousandths of an em, with two decimals: an advance of 0.55615 em is 556.15,
    // which is rounded as the integer 55615.
    widths.Add(qvVariant::Decimal(std::lround(face_codes_->WidthOf(glyph) * 100), 2));
    next = glyph + 1;
  }
  end_run();

  Bytes program = writer.WriteForPDF(std::string(BaseFont.View()));
  if (program.empty()) return false;
  descendant.FontDescriptor->SetProgram(
      std::move(program), writer.IsTrueType() ? FontFileKind::TrueType : FontFileKind::CIDKeyedCFF);

  const std::string texts = qvWriteToUnicode(used, 2);
  qvPDFFontEncoding* map = ToUnicode.Get();
  // The stream of an earlier save is filled again instead of adding another object.
  if (!map) {
    ToUnicode.Set(qvMakeRef<qvPDFFontEncoding>());
    map = ToUnicode.Get();
  }
  map->GetBody().SetData({texts.begin(), texts.end()});
  // Set last, so that a failure above leaves the next save to try again.
  written_glyphs_ = used.size() + 1;
  return true;
}
