/*
 * Turns the fonts of a PDF into entries of a Word font table: names for runs, measures for the
 * layout, and an embedded program or the description of a substitute. A writer does all its
 * measuring and naming on construction. The table shares one writer among fonts that can't be told
 * apart and renames those whose names clash, so runs ask FaceName only of writers that
 * FindOrCreateFontWriter gave out. WriteFontTable comes last, when the used writers are marked and
 * the face names are collected.
 */
#include "export/docx/package/font_writer.h"

#include <algorithm>
#include <cmath>

#include "core/settings/docx_settings.h"
#include "core/text/unique_names.h"
#include "export/docx/package/part_store.h"
#include "fonts/sign_fonts.h"
#include "fonts/similar_family.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/text.h"
#include "platform/units.h"

namespace {

// Indexed by DocxFontKind, so the order has to match.
constexpr std::string_view kFontKindNames[] = {"Unknown", "Type 1", "Type 2", "Type 3",
                                               "True Type"};
// Indexed by NotEmbedded in the same way.
constexpr std::string_view kReasonsNotEmbedded[] = {"Font embedding is disabled.",
                                                    "The font data is not available from PDF",
                                                    "This font is not allowed to be embedded"};

// The first one whose text stands anywhere in a font's name counts.
struct Substitution {
  std::string_view text;
  std::string_view substitute;
  int spacing = 0;
  int position = 0;
  // Whether this machine has it or not. Text keeps the widths that it has in the document then.
  bool is_always_named = false;
};
// The search respects case and stops at the first hit, so longer names stand before those they
// contain: "Wingdings2" would match the row of "Wingdings" if that came first.
constexpr Substitution kSubstitutions[] = {
    {"Helvetica", "Arial"},
    {"Arial", "Arial"},
    {"Times", "Times New Roman"},
    {"Roman", "Times New Roman"},
    {"Courier", "Courier"},
    {"Calibri", "Calibri"},
    {"Symbol", "Symbol"},
    {"Verdana", "Verdana", 0, 0, true},
    {"Wingdings2", "Wingdings 2", 0, 0, true},
    {"Wingdings3", "Wingdings 3", 0, 0, true},
    {"Wingdings", "Wingdings", 0, 0, true},
    {"Webdings", "Webdings", 0, 0, true},
    {"Belleza", "Arial", -20},
    {"Footlight", "Footlight", 0, 40, true},
};
const std::string kLastSubstitute = "Times New Roman";
const std::string kSymbol = "Symbol";
const std::string kWingdings = "Wingdings";

bool IsFaceOfSigns(const std::string& name) {
  return name == kSymbol || name.starts_with(kWingdings) || name == "Webdings";
}

DocxFontKind KindOfFont(const qvPDFFont& font) {
  if (font.GetKind() == FontKind::TrueType || font.IsFontKind5()) return DocxFontKind::TrueType;
  if (font.GetKind() == FontKind::Type1) return DocxFontKind::Type1;
  return font.GetKind() == FontKind::Type3 ? DocxFontKind::Type3 : DocxFontKind::Unknown;
}

// Names in files are bytes of any code page.
std::string WithoutSubsetTag(std::string_view name) {
  // Without a plus, npos + 1 wraps to 0 and the whole name stays. "ABCDEF+Arial" loses 7
  // characters.
  name.remove_prefix(name.find('+') + 1);
  // Bytes that don't survive the way to wide characters and back weren't UTF-8, and are read as
  // Windows-1252.
  const std::string as_utf8 = WideToUTF8(UTF8ToWide(name));
  return as_utf8 == name ? as_utf8 : WideToUTF8(Windows1252ToWide(name));
}

std::string WithoutStyle(const std::string& name) {
  return name.substr(0, name.find(','));
}

bool NameHasAny(std::string_view name, std::initializer_list<std::string_view> parts) {
  return std::ranges::any_of(
      parts, [=](std::string_view part) { return FindIgnoringCase(name, part) != name.npos; });
}

// Files write "DejaVuSans-Bold" for the family "DejaVu Sans".
std::string FindInstalledFamily(std::string_view name) {
  const auto squeezed = [](std::string_view text) {
    std::string letters(text);
    std::erase(letters, ' ');
    return letters;
  };
  // The family found may be another than the one asked for, so it counts only if its letters are
  // the same apart from blanks and case: "DejaVuSans" against the squeezed "DejaVu Sans". The
  // installed spelling is returned.
  const std::string family = qvFindFont({.family = std::string(name)}).family;
  const std::string wanted = squeezed(name.substr(0, name.find('-')));
  return !wanted.empty() && IsEqualIgnoringCase(squeezed(family), wanted) ? family : std::string();
}

// Under which other systems have a face with the same letters.
std::string CommonNameOf(std::string_view face_name, std::string_view family, bool is_fixed) {
  if (is_fixed) return "Courier New";
  return family == "swiss" || NameHasAny(face_name, {"Sans"}) ? "Arial" : kLastSubstitute;
}

// In em; the advance where the outline has no width.
float GlyphWidthOf(const qvFontFace& face, char32_t character) {
  // Glyph 0 means that the character is missing; callers replace the 0 by defaults.
  const std::uint32_t glyph = face.GlyphOfCharacter(character);
  if (glyph == 0) return 0;
  const float outline = face.Outline(glyph)->Bounds().Width();
  return (outline > 0 ? outline : static_cast<float>(face.Advance(glyph))) /
         static_cast<float>(face.UnitsPerEm());
}

// Faces without Arabic are common, and readers take these letters from another one.
bool IsJoinedArabic(char32_t character) {
  return (character >= 0xFB50 && character <= 0xFBFF) ||
         (character >= 0xFE70 && character <= 0xFEFC);
}

}  // namespace

// ---- One font ----

zwDocxFontWriter::zwDocxFontWriter(const qvPDFFont& font, bool may_embed)
    : kind_(KindOfFont(font)), substitution_(font) {
  // With two hex digits to a byte, index 7 is the low digit of the fourth byte: "02020604..."
  // becomes "02020603...".
  if (substitution_.panose.size() == 20 && substitution_.panose[7] == '4')
    substitution_.panose[7] = '3';
  substitution_.family = substitution_.sans_serif ? "swiss" : substitution_.serif ? "roman" : "";
  // The order matters: MeasureWidths refines what MeasureFace found, and ResolveNames needs the
  // fixed pitch and the outcome of PrepareProgram.
  MeasureFace(font);
  MeasureWidths(font);
  MeasureHeights(font);
  PrepareProgram(font, may_embed);
  ResolveNames(font);
}

void zwDocxFontWriter::MeasureFace(const qvPDFFont& font) {
  const auto& face = font.GetFace();
  if (!face) return;
  const std::string style = face->StyleName();
  substitution_.bold |= style.find("Bold") != style.npos;
  substitution_.italic |= style.find("Italic") != style.npos;
  blank_ = GlyphWidthOf(*face, ' ');
  if (blank_ < 0.2f) blank_ = 0.25f;
  narrow_ = GlyphWidthOf(*face, '.');
  if (narrow_ <= 0) narrow_ = blank_;
  wide_ = GlyphWidthOf(*face, 'M');
  if (wide_ <= 0) wide_ = 1;
  mean_ = (wide_ - narrow_) / 2;
}

// What the document says about its widths can only make the measures smaller.
void zwDocxFontWriter::MeasureWidths(const qvPDFFont& font) {
  const float em = font.GetApparentEm();
  // In em. 0 means not known: there is no code for the character, or its width is below 0.001 or a
  // full em and more.
  const auto width_of = [&](char32_t character) {
    std::uint32_t code = 0;
    const float width = font.LookupCharCode(character, code) ? font.GetAdvance(code) / em : 0;
    return width >= 0.001f && width < 1 ? width : 0;
  };
  const auto refine = [](float& measure, float value) {
    if (value > 0 && (measure <= 0 || value < measure)) measure = value;
  };
  float least = 0, most = 0, sum = 0;
  int count = 0;
  for (char32_t character = ' '; character < 0x100; ++character) {
    const float width = width_of(character);
    if (width == 0) continue;
    refine(least, width);
    most = std::max(most, width);
    sum += width;
    ++count;
  }
  // Some fonts have a blank that they never set, without a width to speak of.
  if (width_of(' ') >= 0.1f) refine(blank_, width_of(' '));
  refine(narrow_, least);
  // From here on this is the width of "M" where that is known: with 0.94 for "W" and 0.83 for "M"
  // it drops to 0.83.
  refine(most, width_of('M'));
  refine(wide_, most);
  if (count > 0) refine(mean_, sum / static_cast<float>(count));
  // At least five known widths are needed, "e" among them, since a subset of two or three letters
  // can have equal widths by chance. A flag already set stays.
  substitution_.fixed_pitch |= count > 4 && most - least < 0.002f && width_of('e') > 0;

  // For fonts with neither a face nor usable widths. The narrow measure needs the blank first.
  if (blank_ <= 0) blank_ = 0.25f;
  if (narrow_ <= 0) narrow_ = blank_;
  if (wide_ <= 0) wide_ = 1;
  if (mean_ <= 0) mean_ = 0.4f;
}

void zwDocxFontWriter::MeasureHeights(const qvPDFFont& font) {
  const qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const auto& face = font.GetFace();
  // Descriptors count in thousandths of the size. Type 3 fonts have a glyph space of their own, so
  // they skip this.
  if (descriptor && kind_ != DocxFontKind::Type3) {
    ascent_ = static_cast<float>(descriptor->Ascent / 1000);
    descent_ = static_cast<float>(std::fabs(descriptor->Descent) / 1000);
  } else if (face) {
    ascent_ = static_cast<float>(face->Ascent()) / static_cast<float>(face->UnitsPerEm());
    descent_ = static_cast<float>(-face->Descent()) / static_cast<float>(face->UnitsPerEm());
  }
  // Values out of range are replaced, not clamped: 1.05 becomes 0.85, not 0.96. Written as a
  // negation, the test also catches NaN.
  if (!(ascent_ >= 0.6f && ascent_ <= 0.96f)) ascent_ = 0.85f;
  if (!(descent_ >= 0.1f && descent_ <= 0.32f)) descent_ = 0.22f;
}

void zwDocxFontWriter::PrepareProgram(const qvPDFFont& font, bool may_embed) {
  if (!may_embed || kind_ != DocxFontKind::TrueType) return;
  // Set beforehand, so that it still holds when WriteFontProgram returns nothing and IsEmbedded
  // stays false.
  reason_ = NotEmbedded::NoProgram;
  if (!font.GetFontProgramData()) return;
  if (substitution_.may_be_installed || substitution_.may_be_edited)
    program_ = font.WriteFontProgram(false);
  else
    reason_ = NotEmbedded::NotAllowed;
}

void zwDocxFontWriter::ResolveNames(const qvPDFFont& font) {
  const qvPDFFontDescriptor* const descriptor = font.GetDescendant().FontDescriptor.Get();
  const std::string base = WithoutSubsetTag(font.GetDescendant().GetBaseName());
  const std::string described = descriptor ? WithoutSubsetTag(descriptor->FontName) : "";
  const std::string family = descriptor ? WithoutSubsetTag(descriptor->FontFamily.ToUTF8()) : "";
  name_ = !base.empty() ? base : !described.empty() ? described : family;

  for (const std::string& name : {family, base, described}) {
    if (alt_name_.empty() && !name.empty()) alt_name_ = FindInstalledFamily(WithoutStyle(name));
  }
  const std::string plain = WithoutStyle(base);
  const auto known = std::ranges::find_if(
      kSubstitutions, [&](const Substitution& row) { return plain.find(row.text) != plain.npos; });
  if (known != std::end(kSubstitutions)) {
    // Text is fitted to the face that it names, so that should be one whose widths are known here.
    const std::string substitute(known->substitute);
    if (alt_name_.empty() && (known->is_always_named || qvFindFont({.family = substitute}).exact))
      alt_name_ = substitute;
    // Spacing makes up for the widths of a substitute, so an embedded font gets none; the position
    // is kept for both.
    spacing_adjust_ = IsEmbedded() ? 0 : known->spacing;
    position_adjust_ = known->position;
  }
  // Runs name the substitute, so it has to be of the font's own sort.
  if (alt_name_.empty()) {
    // Where the font itself doesn't settle it, the name does, and one without these parts counts
    // as having serifs: "CMSS10" leads to Arial, "CMR10" to Times New Roman.
    const bool has_serifs = qvShowsSerifs(font).value_or(!NameHasAny(
        name_,
        {"Sans", "SanL", "CMSS", "SFSS", "SFSX", "Gothic", "Grotesk", "Calibri", "Verdana"}));
    alt_name_ = substitution_.fixed_pitch ? "Courier New" : has_serifs ? kLastSubstitute : "Arial";
  }
  // The name is a key of by_name_, so it mustn't stay empty.
  if (name_.empty()) name_ = alt_name_;
  if (IsEmbedded()) own_face_ = font.GetFace();
}

const std::string& zwDocxFontWriter::FaceName(std::u16string_view text) const {
  if (IsEmbedded()) return name_;
  // A single private sign goes to a face of signs unless the substitute is one. The constants are
  // strings because references to them are returned.
  if (text.size() == 1 && qvIsPrivateSign(text[0]) && !IsFaceOfSigns(alt_name_))
    return qvSignsOfBullet(text[0]) == qvSigns::Dingbats ? kWingdings : kSymbol;
  // A font of signs has them at the codes of letters, not where Unicode has them. Dingbats may come
  // as their bare codes.
  const char16_t last_code = alt_name_ == kSymbol ? 0x7E : 0x100;
  // Codes in the private area are exempt. For a symbol font shown in Symbol, one U+00B7 sends the
  // whole text to Times New Roman, as it is beyond 0x7E; in Wingdings it stays.
  const auto is_beyond_its_codes = [=](char16_t c) {
    return c > last_code && (c < 0xE000 || c > 0xF8FF);
  };
  return substitution_.symbol && std::ranges::any_of(text, is_beyond_its_codes) ? kLastSubstitute
                                                                                : alt_name_;
}

bool zwDocxFontWriter::ShowsSigns(std::u16string_view text) const {
  return IsFaceOfSigns(alt_name_) || IsFaceOfSigns(FaceName(text));
}

bool zwDocxFontWriter::HasBullets() const {
  return !IsEmbedded() && !IsFaceOfSigns(alt_name_) && NameHasAny(name_, {"Bullet"});
}

DocxReferenceWidths zwDocxFontWriter::ReferenceWidths(float size) const {
  const auto twips = [=](float part) {
    // The lower limit keeps each width at 1 twip or more. A blank of 0.25 at 12 points is 3
    // points, or 60 twips.
    return static_cast<int>(std::clamp(qvPointsToTwips(part * size), 1.0f, 1e6f));
  };
  return {twips(blank_), twips(narrow_), twips(wide_), twips(mean_)};
}

std::optional<float> zwDocxFontWriter::ShownAdvance(char32_t character,
                                                    const std::string& face_name) const {
  // The entry stays even when no face is found, so a missing one is looked for once and then
  // answered with nothing.
  const auto [shown, is_new_face] = shown_faces_.try_emplace(face_name);
  auto& [face, advances] = shown->second;
  if (is_new_face && IsEmbedded()) {
    face = own_face_;
  } else if (is_new_face) {
    const qvFontMatch match =
        qvFindFont({.family = face_name, .weight = IsBold() ? 700 : 400, .italic = IsItalic()});
    if (match.exact) face = match.Face();
  }
  if (!face) return std::nullopt;
  // The 0 goes in first, so characters that the face lacks are remembered as well.
  const auto [known, is_new] = advances.try_emplace(character, 0.0f);
  if (!is_new) return known->second;
  std::shared_ptr<const qvFontFace> taken = face;
  std::uint32_t glyph = face->GlyphOfCharacter(character);
  if (glyph == 0 && IsJoinedArabic(character) && !IsEmbedded()) {
    taken = qvFindFont({.family = face_name,
                        .weight = IsBold() ? 700 : 400,
                        .italic = IsItalic(),
                        .character = character})
                .Face();
    // If no face was found the glyph stays 0, which keeps the null pointer from being used below.
    if (taken) glyph = taken->GlyphOfCharacter(character);
  }
  if (glyph != 0) known->second = static_cast<float>(taken->Advance(glyph) / taken->UnitsPerEm());
  return known->second;
}

bool zwDocxFontWriter::IsEquivalentSubstitution(const zwDocxFontWriter& other) const {
  const zwFontSubstitutionData& a = substitution_;
  const zwFontSubstitutionData& b = other.substitution_;
  return alt_name_ == other.alt_name_ && a.family == b.family && a.symbol == b.symbol &&
         a.bold == b.bold && a.italic == b.italic;
}

bool zwDocxFontWriter::IsSameFont(const zwDocxFontWriter& other) const {
  // Fonts without a program have equal, empty ones here. Their own names don't count, as
  // MakeUniqueName asks this about fonts that share one.
  return IsEquivalentSubstitution(other) && kind_ == other.kind_ && program_ == other.program_;
}

void zwDocxFontWriter::WriteDescription(zwDocxWriter& out, const std::string& face_name) const {
  out.WriteComment(std::string("This font was not embedded, type: ")
                       .append(kFontKindNames[static_cast<std::size_t>(kind_)]));
  out.WriteComment(
      std::string("Reason: ").append(kReasonsNotEmbedded[static_cast<std::size_t>(reason_)]));
  const std::string common_name =
      CommonNameOf(face_name, substitution_.family, substitution_.fixed_pitch);
  // A face of signs gets no other name, since a text face would show letters at the codes of its
  // signs.
  if (face_name != common_name && !IsFaceOfSigns(face_name))
    out.WriteValue("w:altName", common_name);
  out.WriteValue("w:panose1", substitution_.panose);
  out.WriteEmptyElement("w:charset", {{"w:characterSet", substitution_.character_set}});
  out.WriteValue("w:family", substitution_.family);
  if (kind_ != DocxFontKind::TrueType) out.WriteEmptyElement("w:notTrueType");
  out.WriteValue("w:pitch", substitution_.fixed_pitch ? "fixed" : "variable");
}

// ---- The table ----

zwDocxFontWriter& zwDocxFontTable::FindOrCreateFontWriter(const qvPDFFont& font) {
  qvPDFFont& root = const_cast<qvPDFFont&>(font).GetRoot();
  if (const auto known = by_font_.find(&root); known != by_font_.end())
    return *known->second.second;
  // The new writer enters the deque before it is compared, as by_name_ may keep its address.
  // Adding or removing the last element of a deque leaves the others in place, and a rejected
  // writer was never entered in by_name_.
  zwDocxFontWriter& made = writers_.emplace_back(root, options_.FontEmbeddingEnabled);
  zwDocxFontWriter* const writer = MakeUniqueName(made);
  if (writer != &made) writers_.pop_back();
  // The reference keeps the root alive, so that its address can't pass to another font.
  by_font_.try_emplace(&root, qvRef<qvPDFFont>(&root), writer);
  return *writer;
}

// Answers the writer to use: an equal one that has the name already, or the one that was given.
zwDocxFontWriter* zwDocxFontTable::MakeUniqueName(zwDocxFontWriter& writer) {
  // One name is tried per round. With "Arial" taken by a different font, a bold one tries
  // "Arial,Bold", then "Arial,Bold+zwFn00001", then 00002, until a name is free or held by an
  // equal font.
  std::string stem = writer.name_;
  for (int number = 0;;) {
    const auto [holder, is_free] = by_name_.try_emplace(writer.name_, &writer);
    if (is_free || holder->second->IsSameFont(writer)) return holder->second;
    if ((writer.IsBold() || writer.IsItalic()) && !NameHasAny(stem, {",", "Bold", "Italic"})) {
      stem.append(",")
          .append(writer.IsBold() ? "Bold" : "")
          .append(writer.IsItalic() ? "Italic" : "");
      writer.name_ = stem;
    } else {
      writer.name_ = zwDocxNumberedName(stem + "+zwFn", ++number, 5);
    }
  }
}

void zwDocxFontTable::WriteFontTable(zwDocxWriter& out, DocxPartStore& parts,
                                     const std::set<std::string>& face_names) const {
  std::unordered_map<std::string_view, const zwDocxFontWriter*> by_face;
  // For single texts, fonts of signs name others.
  const zwDocxFontWriter* user_of_others = nullptr;
  for (const zwDocxFontWriter& writer : writers_) {
    if (!writer.is_used_) continue;
    // The first used writer of a name describes it for all others with that name.
    by_face.try_emplace(writer.IsEmbedded() ? writer.name_ : writer.alt_name_, &writer);
    if (!user_of_others && !writer.IsEmbedded()) user_of_others = &writer;
  }
  out.WriteDeclaration();
  out.OpenRoot(DocxElement::Fonts, DocxPartKind::FontTable);
  for (const std::string& face_name : face_names) {
    const auto known = by_face.find(face_name);
    // A name that FaceName gave for a single text may belong to no writer; the first used font
    // without a program then describes it.
    const zwDocxFontWriter* const writer = known != by_face.end() ? known->second : user_of_others;
    if (!writer) continue;
    out.OpenElement(DocxElement::Font, {{"w:name", face_name}});
    if (writer->IsEmbedded()) {
      // The key in the entry has to be the one that scrambled the program, or readers can't
      // restore it. A copy is scrambled, as the stored program is still compared and tested.
      const std::string key = qvNewGuidString();
      Bytes program = writer->program_;
      qvObfuscateFont(program, key);
      const DocxRelationship part = parts.AddFont(program);
      out.UseRelationship(part);
      // Runs say that they are bold or italic; readers would imitate that on a "regular" program.
      constexpr std::string_view styles[] = {"w:embedRegular", "w:embedBold", "w:embedItalic",
                                             "w:embedBoldItalic"};
      // Bold adds 1 and italic 2, so a bold italic font takes index 3.
      out.WriteEmptyElement(styles[writer->IsBold() + 2 * writer->IsItalic()],
                            {{"w:fontKey", "{" + key + "}"}, {"r:id", part.id}});
    } else {
      writer->WriteDescription(out, face_name);
    }
    out.CloseElement(DocxElement::Font);
  }
  // DocxPartStore refuses a part with an element left open, so the root is closed here.
  out.CloseElement(DocxElement::Fonts);
}
