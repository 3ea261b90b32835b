// How much of a font's program goes into saved files. Programs that are embedded here are drawn
// anew as CFF, each glyph as wide as the document says.
#include <algorithm>
#include <optional>

#include "core/text/font_names.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/font.h"
#include "fonts/subset_lists.h"
#include "fonts/subset_tag.h"
#include "fonts/writers/cff_writer.h"
#include "fonts/writers/font_writer.h"
#include "platform/text.h"

namespace {

std::string SkipSubsetTag(std::string_view name) {
  return WideToUTF8(qvSkipSubsetPrefix(UTF8ToWide(name)));
}

qvCFFFont DescribeCFF(const qvFontProgram& program, std::string name, qvCFFFont::Keys keys) {
  return {.name = std::move(name),
          .keys = keys,
          .units_per_em = program.face->UnitsPerEm(),
          .box = program.face->BoundingBox(),
          .slant = program.slant ? 0.21 : 0};
}

qvCFFGlyph DrawOwnGlyph(const qvFontFace& face, std::uint32_t glyph) {
  return {.outline = face.Outline(glyph), .width = face.Advance(glyph)};
}

// An embedded program shows a box, or whatever it has, for glyphs that it lacks.
qvCFFGlyph DrawGlyphOfCode(const qvFontProgram& program, const qvFontCodes::Glyph& glyph) {
  const qvFontFace& face = *program.face;
  const int em = face.UnitsPerEm();
  return {
      .outline = glyph.is_empty || !(glyph.glyph || program.embedded)
                     ? nullptr
                     : qvOutlineAtEm(glyph.other_face ? *glyph.other_face : face, glyph.glyph, em),
      .width = double(glyph.advance) * em,
      .stretch = glyph.narrowing};
}

bool HasInk(const qvFontFace& face, std::uint32_t glyph) {
  return glyph != 0 && !face.Outline(glyph)->IsEmpty();
}

// 0 when the text is no single one.
char32_t OnlyCharacterOf(const qvPDFFont& font, std::uint32_t code) {
  std::u16string text;
  font.AppendText(code, text);
  std::size_t used = 0;
  const char32_t character = text.empty() ? 0 : NextCharacter(text, used);
  return used == text.size() ? character : 0;
}

// Nothing when a glyph with ink is no known character. Unless the font's text is trusted, the
// program has to confirm it.
std::optional<std::map<std::uint32_t, std::string>> FindNamesOfCodes(const qvPDFFont& font,
                                                                     const qvFontCodes& codes,
                                                                     bool trusts_text) {
  if (!font.GetFace()) return {};
  const qvFontFace& face = *font.GetFace();
  std::map<std::uint32_t, std::string> names;
  for (std::uint32_t code = 0; code < 256; ++code) {
    const std::uint32_t glyph = font.GetGlyphIndex(code);
    if (!glyph) continue;
    const std::string_view name = codes.GetName(code);
    const char32_t character = OnlyCharacterOf(font, code);
    const std::u16string text = qvTextOfGlyphName(name);
    const bool is_private = character >= 0xE000 && character <= 0xF8FF;
    if (!text.empty() && (!character || text[0] == character)) {
      names[code] = name;
    } else if (character >= ' ' &&
               ((trusts_text && !is_private) || face.GlyphOfCharacter(character) == glyph)) {
      names[code] = qvNameOfCharacter(character);
    } else if (HasInk(face, glyph)) {
      return {};
    }
  }
  return names;
}

// In a program that is drawn anew, for its own glyphs: any name will do where the document has a
// map to text, or where nobody knows what they say.
std::string NameOwnGlyph(const qvPDFFont& font, std::uint32_t code, const std::string& name) {
  const char32_t character = OnlyCharacterOf(font, code);
  const std::u16string text = qvTextOfGlyphName(name);
  if (!text.empty() && (!character || text[0] == character)) return name;
  const bool is_private = character >= 0xE000 && character <= 0xF8FF;
  if (character >= ' ' && !is_private) return qvNameOfCharacter(character);
  if (!name.empty() && name != ".notdef") return name;
  std::string of_ligature;  // "f_l"
  std::u16string letters;
  font.AppendText(code, letters);
  for (const char16_t letter : letters)
    of_ligature.append(of_ligature.empty() ? "" : "_").append(qvNameOfCharacter(letter));
  return letters.size() > 1 ? of_ligature : "code." + std::to_string(code);
}

// Empty for a code that means nothing.
std::string NameDrawnGlyph(const qvPDFFont& font, const qvFontCodes& codes, std::uint32_t code) {
  const qvFontCodes::Glyph& glyph = codes.GetGlyph(code);
  const std::string name(codes.GetName(code));
  const bool has_width = code - static_cast<std::uint32_t>(font.FirstChar) < font.Widths.GetCount();
  if (codes.GetProgram().embedded)
    return has_width || glyph.glyph ? NameOwnGlyph(font, code, name) : std::string();
  if (glyph.is_empty && has_width && (name.empty() || name == ".notdef"))
    return "space." + std::to_string(code);  // archives must not show what has no name
  return glyph.glyph || glyph.is_empty ? name : std::string();
}

// Some producers don't tag their subsets. Versions of one face don't differ by that much.
bool IsUntaggedSubset(qvPDFFont& font) {
  const qvFontProgram installed = qvFindSubstitute(font.GetDescendant());
  return installed.face && installed.same_widths && font.GetFace() &&
         font.GetFace()->GlyphCount() * 10 < installed.face->GlyphCount();
}

std::string MakeTagOf(const qvPDFFont& font) {
  const qvFontFace::Data program = font.GetFontProgramData();
  if (!program) return qvMakeSubsetTag(font.GetBaseName());
  return qvMakeSubsetTag({reinterpret_cast<const char*>(program->data()), program->size()});
}

qvRef<qvPDFFontEncoding> MakeEncodingOf(const std::map<std::uint32_t, std::string>& names) {
  auto encoding = qvMakeRef<qvPDFFontEncoding>();
  encoding->Type = "Encoding";
  for (const auto& [code, name] : names) {
    if (!names.contains(code - 1)) encoding->Differences.Add(qvVariant::Integer(code));
    encoding->Differences.Add(qvVariant::Name(name));
  }
  return encoding;
}

}  // namespace

bool qvPDFFont::IsEmbedded() const {
  return GetKind() == FontKind::Type3 || GetFontProgramData() != nullptr;
}

bool qvPDFFont::EmbedSubstitute(const ShownCodes& shown) {
  if (IsEmbedded()) return true;
  const bool is_done =
      GetKind() == FontKind::Type0 ? EmbedByCIDs(shown, false) : EmbedByNames(false);
  if (is_done) SetSubsetTag(MakeTagOf(*this));
  return is_done;
}

bool qvPDFFont::SetEmbedding(FontEmbedding embedding, const ShownCodes& shown) {
  if (GetKind() == FontKind::Type3) return embedding != FontEmbedding::None;
  const bool is_composite = GetKind() == FontKind::Type0;
  const bool is_whole = embedding == FontEmbedding::Whole;
  bool is_done = false;
  if (embedding == FontEmbedding::None) {
    is_done = !IsEmbedded() || RemoveProgram();
  } else if (!IsEmbedded()) {
    is_done = is_composite ? EmbedByCIDs(shown, is_whole) : EmbedByNames(is_whole);
  } else if (is_whole != (HasSubsetTag() || (is_whole && IsUntaggedSubset(*this)))) {
    return true;
  } else if (!is_whole) {
    is_done = is_composite ? EmbedByCIDs(shown, false) : EmbedByNames(false);
  } else if (is_composite) {
    is_done = EmbedInstalledByCIDs(shown);
  } else {
    const qvFontProgram installed = qvFindSubstitute(*this);
    is_done = installed.face && installed.same_widths && RemoveProgram() && EmbedByNames(true);
  }
  if (is_done) SetSubsetTag(embedding == FontEmbedding::Subset ? MakeTagOf(*this) : "");
  return is_done;
}

// ---- Names ----

bool qvPDFFont::HasSubsetTag() const {
  return SkipSubsetTag(GetBaseName()) != GetBaseName();
}

void qvPDFFont::SetSubsetTag(std::string_view tag) {
  qvPDFFont& descendant = GetDescendant();
  const auto rename = [&](qvName& name) {
    if (!name.IsEmpty()) name = std::string_view(std::string(tag) + SkipSubsetTag(name));
  };
  rename(BaseFont);
  rename(descendant.BaseFont);
  if (descendant.FontDescriptor) rename(descendant.FontDescriptor->FontName);
}

// One of its own, in a descendant of its own: other fonts may share both, and keep their program.
qvPDFFontDescriptor& qvPDFFont::NeedDescriptor() {
  const qvRef<qvPDFFont> shared(&GetDescendant());
  if (shared.get() != &GetRoot()) {
    auto own = qvMakeRef<qvPDFFont>();
    own->CopyFrom(*shared);
    DescendantFonts.RemoveAt(0);
    DescendantFonts.Insert(0, std::move(own));
  }
  qvPDFFont& font = GetDescendant();
  if (font.BaseFont.IsEmpty()) font.BaseFont = std::string_view(GetBaseName());
  auto descriptor = qvMakeRef<qvPDFFontDescriptor>();
  if (font.FontDescriptor)
    descriptor->CopyFrom(*font.FontDescriptor.Get());
  else if (GetFace())
    descriptor->SetFace(*GetFace());
  descriptor->RemoveProgram();
  descriptor->FontName = std::string_view(font.GetBaseName());
  font.FontDescriptor.Set(std::move(descriptor));
  return *font.FontDescriptor.Get();
}

// ---- Simple fonts ----

// The font becomes a Type 1 font whose program has the glyphs under the names of the encoding.
bool qvPDFFont::EmbedByNames(bool whole) {
  const qvFontProgram program = GetCodes().GetProgram();
  if (!program.face) return false;
  const qvFontFace& face = *program.face;
  std::vector<qvCFFGlyph> glyphs{DrawOwnGlyph(face, 0)};
  // A substitute's box shows where the font itself would have shown nothing.
  if (!program.embedded) glyphs[0].outline = nullptr;
  std::set<std::string> known;
  const auto add = [&](std::string name, qvCFFGlyph glyph) {
    glyph.name = name;
    if (known.insert(std::move(name)).second) return glyphs.push_back(std::move(glyph));
    // Codes without a width may come first, and no page shows them.
    const auto before = std::ranges::find(glyphs, glyph.name, &qvCFFGlyph::name);
    if (before->width == 0) *before = std::move(glyph);
  };
  std::map<std::uint32_t, std::string> names;
  for (std::uint32_t code = 0; code < 256; ++code) {
    std::string name = NameDrawnGlyph(*this, GetCodes(), code);
    if (name.empty()) continue;
    if (program.embedded && known.contains(name)) name += '.' + std::to_string(code);
    names[code] = name;
    if (name != ".notdef")  // that is there
      add(std::move(name), DrawGlyphOfCode(program, GetCodes().GetGlyph(code)));
  }
  if (whole) {
    constexpr int most_names = 64'000;
    const auto characters = face.CharactersOfGlyphs();
    for (std::uint32_t glyph = 1; glyph < std::uint32_t(std::min(face.GlyphCount(), most_names));
         ++glyph) {
      const auto found = characters.find(glyph);
      add(found != characters.end() ? qvNameOfCharacter(found->second)
                                    : "glyph" + std::to_string(glyph),
          DrawOwnGlyph(face, glyph));
    }
  }

  if (Widths.IsEmpty()) SetSimpleWidths();
  qvPDFFontDescriptor& descriptor = NeedDescriptor();
  descriptor.SetProgram(
      qvWriteCFF(DescribeCFF(program, GetBaseName(), qvCFFFont::Keys::Names), glyphs),
      FontFileKind::CFF);
  if (!whole) qvListNames(descriptor, known);
  Subtype = qvPDFFontSubtypeName(FontKind::Type1);
  Encoding.Set(MakeEncodingOf(names));
  UpdateEncoding();
  return true;
}

// Gives the font an encoding that says without its program which character each glyph is; false
// when nothing tells that of one.
bool qvPDFFont::NameAllCodes() {
  const auto names = FindNamesOfCodes(*this, GetCodes(), !ToUnicode.IsEmpty());
  if (!names) return false;
  if (Widths.IsEmpty()) SetSimpleWidths();
  Encoding.Set(MakeEncodingOf(*names));
  UpdateEncoding();
  return true;
}

bool qvPDFFont::RemoveProgram() {
  // The numbers of a known collection say their characters; those of a program's glyphs don't.
  const CIDSystemInfo* const collection = GetDescendant().SystemInfo.Get();
  const bool is_known = collection && collection->Registry == "Adobe" &&
                        collection->Ordering != "Identity" && collection->Ordering != "UCS";
  if (GetKind() == FontKind::Type0 ? !is_known : !NameAllCodes()) return false;
  qvPDFFontDescriptor& descriptor = NeedDescriptor();
  if (GetKind() == FontKind::TrueType)  // or readers would pass over the encoding
    descriptor.Flags = (descriptor.Flags & ~descriptor.Symbolic) | descriptor.Nonsymbolic;
  GetDescendant().CIDToGIDMap = {};
  UpdateEncoding();
  return true;
}

// ---- Composite fonts ----

bool qvPDFFont::EmbedByCIDs(const ShownCodes& shown, bool whole) {
  const qvFontProgram program = GetCodes().GetProgram();
  if (!program.face) return false;
  const qvFontFace& face = *program.face;
  const double em = face.UnitsPerEm();
  std::map<std::uint32_t, qvCFFGlyph> by_cid{{0, DrawOwnGlyph(face, 0)}};
  std::map<std::uint32_t, std::u16string> texts;
  for (const std::uint32_t code : shown) {
    const qvFontCodes::Glyph& glyph = GetCodes().GetGlyph(code);
    if (glyph.is_missing) return false;
    qvCFFGlyph drawn = DrawGlyphOfCode(program, glyph);
    if (IsUpright()) drawn.width = em;
    if (glyph.is_turned && drawn.outline)
      drawn.outline = drawn.outline->Transformed({0, -1, 1, 0, 0.12 * em, 0.88 * em});
    by_cid.try_emplace(GetCodes().GetCID(code), std::move(drawn));
    AppendText(code, texts[code]);
  }
  // The rest of the face takes the numbers that the document doesn't use.
  for (std::uint32_t glyph = 1, cid = 1; whole && glyph < std::uint32_t(face.GlyphCount());
       ++glyph) {
    while (by_cid.contains(cid))
      ++cid;
    if (cid < qvMostGlyphs) by_cid.emplace(cid, DrawOwnGlyph(face, glyph));
  }
  std::vector<qvCFFGlyph> glyphs;
  std::set<std::uint32_t> cids;
  for (auto& [cid, glyph] : by_cid) {
    glyph.cid = cid;
    glyphs.push_back(std::move(glyph));
    cids.insert(cids.end(), cid);
  }

  // What told the text may have been the old program, or the name of the font.
  std::erase_if(texts, [](const auto& entry) { return entry.second.empty(); });
  const bool has_plain_codes = Encoding.GetValue().Bytes().starts_with("Identity");
  if (ToUnicode.IsEmpty() && has_plain_codes && !texts.empty()) SetToUnicode(texts, 2);
  qvPDFFontDescriptor& descriptor = NeedDescriptor();
  qvPDFFont& descendant = GetDescendant();
  descriptor.SetProgram(
      qvWriteCFF(DescribeCFF(program, descendant.GetBaseName(), qvCFFFont::Keys::CIDs), glyphs),
      FontFileKind::CIDKeyedCFF);
  qvListCIDs(descriptor, cids);
  descendant.Subtype = qvPDFFontSubtypeName(FontKind::CIDFontType0);
  descendant.CIDToGIDMap = {};
  UpdateEncoding();
  return true;
}

// In place of a subset, where the machine has that face and all the characters that are shown.
bool qvPDFFont::EmbedInstalledByCIDs(const ShownCodes& shown) {
  const qvFontProgram installed = qvFindSubstitute(GetDescendant());
  const auto is_there = [&](std::uint32_t code) {
    const char32_t character = OnlyCharacterOf(*this, code);
    return (character && installed.face->GlyphOfCharacter(character)) ||
           !HasInk(*GetFace(), GetGlyphIndex(code));
  };
  if (!installed.face || !installed.same_widths || !GetFace() || ToUnicode.IsEmpty() ||
      !std::ranges::all_of(shown, is_there)) {
    return false;
  }
  const qvRef<qvPDFFontDescriptor> former(GetDescendant().FontDescriptor.Get());
  NeedDescriptor();
  UpdateEncoding();
  if (EmbedByCIDs(shown, true)) return true;
  GetDescendant().FontDescriptor.Set(former);
  UpdateEncoding();
  return false;
}
