/*
 * Lends a face to the program for writing text and makes a composite font for the document from
 * the glyphs in use. FaceCodes maps codes to glyphs, and its AppendBytes gives each written code a
 * two-byte number and notes it in used_. BuildProgram turns those notes into the font program, the
 * widths and the map to texts, so text has to pass through AppendBytes before WriteContent runs.
 * MakeCodes hands the same FaceCodes to the base class, which is how what that encodes gets noted.
 */
#include "fonts/face_font.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <unordered_map>

#include "core/text/font_names.h"
#include "fonts/arabic_forms.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/subset_lists.h"
#include "fonts/subset_tag.h"
#include "fonts/writers/font_writer.h"
#include "platform/text.h"

namespace {

// About the tangent of 12 degrees, to agree with the ItalicAngle of -12 below and with the 0.21 by
// which LayoutGlyphRun leans glyphs.
constexpr double slant = 0.21;

// A ligature that is read from the right says several letters, and readers turn the order of codes
// but not what is within one. So each letter gets a code of its own: the last one, which stands on
// the left, shows the glyph, and the others are blanks beside it.
constexpr int bits_of_code = 24;
// The upper eight bits count the letters from 1, so that 0 is left for whole glyphs: two letters
// of 0xFEFB get 0x0100FEFB and 0x0200FEFB. Characters end at 0x10FFFF and leave these bits free.
constexpr std::uint32_t CodeOfLetter(std::uint32_t code, std::size_t from_left) {
  return code | static_cast<std::uint32_t>(from_left + 1) << bits_of_code;
}
constexpr std::uint32_t LetterOfCode(std::uint32_t code) {  // from 1; 0 for whole glyphs
  return code >> bits_of_code;
}
constexpr std::uint32_t WholeOfCode(std::uint32_t code) {
  return code & ((1u << bits_of_code) - 1);
}

bool IsReadFromRight(std::u16string_view letters) {
  return std::ranges::all_of(letters, [](char16_t c) { return c >= 0x0590 && c < 0x0900; });
}

}  // namespace

class qvFaceFont::FaceCodes : public qvFontCodes {
 public:
  FaceCodes(qvFontProgram program, Codes codes)
      : qvFontCodes(std::move(program)), are_glyphs_(codes == Codes::Glyphs) {}

  // 8-bit text is that of the engine.
  qvCMap::Code Next(std::string_view bytes) const override {
    return {Windows1252ToWide(bytes[0]), 1};
  }
  // Reads back the numbers that Use gave, high byte first. An unknown number becomes code 0, and a
  // lone last byte counts as one, so that a reader's loop still comes to its end.
  qvCMap::Code NextInContent(std::string_view bytes) const override {
    if (bytes.size() < 2) return {0, 1};
    const auto used = used_.find(static_cast<std::uint8_t>(bytes[0]) * 256u +
                                 static_cast<std::uint8_t>(bytes[1]));
    return {used != used_.end() ? used->second.code : 0, 2};
  }
  // Fills the entry at the first question and answers from it later. Callers may hold on to the
  // reference, since entries of an unordered_map don't move when others are added.
  const Glyph& GetGlyph(std::uint32_t code) const override {
    const auto [known, is_new] = glyphs_.try_emplace(code);
    if (is_new && LetterOfCode(code) == 0) {
      Glyph& glyph = known->second;
      glyph.glyph = are_glyphs_ ? code : GlyphOf(code);
      if (!glyph.glyph && !are_glyphs_) FindElsewhere(code, glyph);
      // Newer faces have a letter, but no characters for its forms.
      if (const std::uint32_t letter = glyph.is_missing ? LetterOfForm(code) : code; letter != code)
        return glyph = GetGlyph(letter);
      glyph.advance = AdvanceOf(glyph);
    } else if (is_new) {
      const Glyph whole = GetGlyph(WholeOfCode(code));
      // Asking for the whole glyph may have added an entry and so made the iterator invalid; the
      // entry is looked up again.
      Glyph& glyph = glyphs_[code];
      if (LetterOfCode(code) == 1) glyph = whole;
      glyph.is_empty = LetterOfCode(code) > 1;
      // The letters share the width evenly: a ligature 0.6 em wide with two letters gives 0.3 em
      // to the glyph and 0.3 em to the blank beside it.
      glyph.advance = whole.advance / static_cast<float>(TypedTextOf(WholeOfCode(code)).size());
      return glyph;
    }
    return known->second;
  }
  void AppendText(std::uint32_t code, std::u16string& text) const override {
    if (const std::uint32_t letter = LetterOfCode(code)) {
      // The letters are in reading order but counted from the left: of two, letter 1 is letters[1]
      // and letter 2 is letters[0].
      const std::u16string letters = TypedTextOf(WholeOfCode(code));
      text += letters[letters.size() - letter];
    } else if (!are_glyphs_) {
      AppendWide(text, code);
    } else if (const auto given = texts_.find(code); given != texts_.end()) {
      text += given->second;
    } else {
      AppendCharacterOf(code, text);
    }
  }
  bool TakesText() const override { return !are_glyphs_; }
  // A code gets its bytes once and the same ones from then on. A ligature read from the right is
  // split by calling this again for each letter, from the left; those codes count as one letter,
  // which ends the recursion. Without room for the extra numbers the ligature is written whole.
  void AppendBytes(std::uint32_t code, std::string& bytes) const override {
    const auto known = written_.find(code);
    if (known != written_.end()) {
      bytes += known->second;
      return;
    }
    const std::size_t letters = LetterOfCode(code) ? 1 : TypedTextOf(code).size();
    std::string written;
    if (letters > 1 && IsReadFromRight(TypedTextOf(code)) && HasRoomFor(letters)) {
      for (std::size_t i = 0; i < letters; ++i)
        AppendBytes(CodeOfLetter(code, i), written);
    } else {
      const std::uint32_t number = Use(code);
      written = {static_cast<char>(number >> 8), static_cast<char>(number)};
    }
    bytes += written_[code] = written;
  }
  bool FindCode(char32_t character, std::uint32_t& code) const override {
    code = are_glyphs_ ? GlyphOf(character) : character;
    return are_glyphs_ ? code != 0 : GetGlyph(code).glyph != 0;
  }

  // Those that were written.
  std::vector<std::uint32_t> ListCodes() const override {
    std::vector<std::uint32_t> codes;
    for (const auto& [code, bytes] : written_) {
      if (LetterOfCode(code) == 0) codes.push_back(code);
    }
    return codes;
  }

  // Has to come before the glyph is first written: Use copies the text into used_, and later calls
  // of AppendBytes take the bytes from written_.
  void SetText(std::uint32_t glyph, std::u16string_view text) const { texts_[glyph] = text; }
  struct Used {
    Glyph glyph;
    std::uint32_t code = 0;
    std::u16string text;  // as it was typed

    bool IsPartOfLigature() const { return LetterOfCode(code) != 0; }
  };
  // What was written, by the number that it has in the document.
  const std::map<std::uint32_t, Used>& GetUsed() const { return used_; }

 private:
  std::uint32_t GlyphOf(char32_t character) const {
    const qvFontFace& face = *GetProgram().face;
    const std::uint32_t glyph = face.GlyphOfCharacter(character);
    // Fonts of signs may know them by name only.
    return glyph ? glyph : face.GlyphOfName(qvNameOfCharacter(character));
  }

  // A form that spells several letters is answered unchanged, since no single letter can take its
  // place.
  static std::uint32_t LetterOfForm(std::uint32_t code) {
    if (code > 0xFFFF) return code;
    const std::u16string text = qvSpellArabic(std::u16string(1, static_cast<char16_t>(code)));
    return text.size() == 1 ? text[0] : code;
  }
  std::u16string TypedTextOf(std::uint32_t code) const {
    std::u16string text;
    AppendText(code, text);
    return qvSpellArabic(text);
  }
  // Numbers given from the top must stay above the face's own, 0 to GlyphCount - 1. With 1000
  // glyphs and next_other_ at 1002 there is room for two, 1001 and 1000.
  bool HasRoomFor(std::size_t others) const {
    return next_other_ >= static_cast<std::uint32_t>(GetProgram().face->GlyphCount()) + others;
  }
  // Answers the glyph's number in the document.
  std::uint32_t Use(std::uint32_t code) const {
    Glyph glyph = GetGlyph(code);
    // Characters that no face has all look the same, but each must stay the text that it is.
    const std::shared_ptr<const qvFontFace>& face = GetProgram().face;
    const bool is_missing = !glyph.glyph && !are_glyphs_;
    // Naming the face itself as the other one makes the next step give out a fresh number. Letters
    // of a ligature need one too, for a width and a text of their own.
    if ((is_missing || LetterOfCode(code)) && !glyph.other_face && HasRoomFor(1))
      glyph.other_face = face;
    // Glyphs of other faces get numbers from the upper end.
    const std::uint32_t number = glyph.other_face ? --next_other_ : glyph.glyph;
    Used& used = used_[number];
    used.glyph = glyph;
    // Characters that share a glyph share its number, and the first one with a text stays; the
    // second reads back as the first.
    if (used.text.empty()) {
      used.code = code;
      used.text = TypedTextOf(code);
    }
    return number;
  }

  bool are_glyphs_;
  mutable std::unordered_map<std::uint32_t, Glyph> glyphs_;
  mutable std::map<std::uint32_t, std::u16string> texts_;
  mutable std::map<std::uint32_t, std::string> written_;  // bytes by codes
  // Sorted by number, on which the runs of widths in BuildProgram rely.
  mutable std::map<std::uint32_t, Used> used_;
  mutable std::uint32_t next_other_ = qvMostGlyphs;
};

// options_ is declared before face_codes_ and so set first, which lets the second initializer read
// it. The descendant's subtype is settled in BuildProgram, when the kind of the program is known.
qvFaceFont::qvFaceFont(std::shared_ptr<const qvFontFace> face, Options options)
    : options_(std::move(options)),
      face_codes_(std::make_shared<FaceCodes>(qvFontProgram{face, true, true, options_.slant},
                                              options_.codes)) {
  Subtype = qvPDFFontSubtypeName(FontKind::Type0);
  Encoding.SetValue(qvVariant::Name("Identity-H"));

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
  BaseFont = std::string_view(name);
  descriptor->FontName = BaseFont;

  auto descendant = qvMakeRef<qvPDFFont>();
  descendant->Subtype = qvPDFFontSubtypeName(FontKind::CIDFontType0);
  descendant->BaseFont = BaseFont;
  descendant->SystemInfo.Set(CIDSystemInfo::MakeIdentity());
  descendant->FontDescriptor.Set(std::move(descriptor));
  DescendantFonts.Add(std::move(descendant));
}

std::shared_ptr<const qvFontCodes> qvFaceFont::MakeCodes() {
  return face_codes_;
}

void qvFaceFont::SetGlyphText(std::uint32_t glyph, std::u16string_view text) {
  face_codes_->SetText(glyph, text);
}

bool qvFaceFont::SetEmbedding(FontEmbedding embedding, const ShownCodes&) {
  if (embedding == FontEmbedding::None) return false;
  embedding_ = embedding;
  // Never equals used.size() + 1, so the next save builds the program anew for the new way of
  // embedding.
  written_glyphs_ = 0;
  return true;
}

bool qvFaceFont::WriteContent(StreamWrapper& stream) {
  return BuildProgram() && qvPDFFont::WriteContent(stream);
}

// Made again only when more glyphs came into use: all passes of a save write the same.
bool qvFaceFont::BuildProgram() {
  const auto& used = face_codes_->GetUsed();
  // One is added so that 0 can mean not built yet, even while no glyph is in use.
  if (written_glyphs_ == used.size() + 1) return true;

  qvFontWriter writer(GetFace(), options_.thickened, options_.slant ? slant : 0);
  qvPDFFont& descendant = GetDescendant();
  descendant.W.RemoveAll();
  CVariantArray widths;
  std::map<std::uint32_t, std::u16string> texts;
  std::string contents;
  std::set<std::uint32_t> numbers{0};
  std::uint32_t next = 0;
  // W lists runs as a first number and an array of widths. Numbers 5, 6 and 9 become 5 [w5 w6] 9
  // [w9]: the gap before 9 closes the first array, and the call after the loop the last.
  const auto end_run = [&] {
    if (!widths.IsEmpty()) descendant.W.Add(qvVariant::Array(std::move(widths)));
    widths = {};
  };
  for (const auto& [number, one] : used) {
    if (one.IsPartOfLigature()) {
      writer.AddSpacedGlyph(number, one.glyph.is_empty ? nullptr : one.glyph.other_face,
                            one.glyph.glyph, one.glyph.advance);
    } else if (one.glyph.other_face) {
      writer.AddOtherGlyph(number, one.glyph.other_face, one.glyph.glyph);
    } else {
      writer.AddGlyph(number);
    }
    numbers.insert(number);
    if (!one.text.empty()) texts.emplace(number, one.text);
    contents += std::to_string(number) + WideToUTF8(one.text) + ' ';
    if (widths.IsEmpty() || number != next) {
      end_run();
      descendant.W.Add(qvVariant::Integer(number));
    }
    widths.Add(qvPDFWidth(one.glyph.advance));
    next = number + 1;
  }
  end_run();
  for (int glyph = 0; embedding_ == FontEmbedding::Whole && glyph < GetFace()->GlyphCount();
       ++glyph)
    writer.AddGlyph(static_cast<std::uint32_t>(glyph));

  // Comes before WriteForPDF, which gets the name from BaseFont.
  SetSubsetTag(embedding_ == FontEmbedding::Subset ? qvMakeSubsetTag(contents) : "");
  Bytes program = writer.WriteForPDF(std::string(BaseFont.View()));
  // written_glyphs_ stays as it was, so the next save tries again.
  if (program.empty()) return false;
  const bool is_truetype = writer.IsTrueType();
  descendant.Subtype =
      qvPDFFontSubtypeName(is_truetype ? FontKind::CIDFontType2 : FontKind::CIDFontType0);
  descendant.CIDToGIDMap = is_truetype ? qvVariant::Name("Identity") : qvVariant();
  qvPDFFontDescriptor& descriptor = *descendant.FontDescriptor.Get();
  descriptor.SetProgram(std::move(program),
                        is_truetype ? FontFileKind::TrueType : FontFileKind::CIDKeyedCFF);
  if (embedding_ == FontEmbedding::Subset)
    is_truetype ? qvListAllNumbers(descriptor) : qvListCIDs(descriptor, numbers);
  SetToUnicode(texts, 2);
  written_glyphs_ = used.size() + 1;
  return true;
}
