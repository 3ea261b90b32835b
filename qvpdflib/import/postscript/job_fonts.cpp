/*
 * Gives each glyph of a job a PDF font and a code while contents are being written, and makes the
 * fonts themselves at the end. Use sorts glyphs by their program and opens a further font when the
 * codes of one run out. Finish then writes one descriptor for each program, embedded or naming an
 * installed face, and shares it among that program's fonts. Each font gets its own encoding,
 * widths and texts from its map of codes to glyphs. Finish belongs after the last Use, because
 * subsets, widths and tags are derived from the glyphs collected so far.
 */
#include "import/postscript/job_fonts.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "fonts/codes/glyph_names.h"
#include "fonts/similar_family.h"
#include "fonts/subset_lists.h"
#include "fonts/writers/cff_writer.h"
#include "platform/text.h"

namespace {

using ProgramKind = psFontProgram::Kind;
using GlyphsByCode = std::map<std::uint32_t, const psGlyph*>;

// Decides between the two shapes of font: two-byte codes and a composite font for these kinds,
// one-byte codes and a simple font for the others. Use and Finish must both go by it, or the codes
// in the contents wouldn't fit the font.
bool HasLongCodes(const psFontProgram& program) {
  const ProgramKind kind = program.Describe().kind;
  return kind == ProgramKind::CIDOutlines || kind == ProgramKind::TrueType;
}

// Readers find a face by its own name, and all know the standard fonts by exactly these. Which face
// has the metrics of "AvantGarde-Book" they may not know, nor that "Times" has feet.
bool IsEmbedded(const psFontProgram::Description& about) {
  constexpr std::string_view standard[] = {"Courier",
                                           "Courier-Bold",
                                           "Courier-Oblique",
                                           "Courier-BoldOblique",
                                           "Helvetica",
                                           "Helvetica-Bold",
                                           "Helvetica-Oblique",
                                           "Helvetica-BoldOblique",
                                           "Times-Roman",
                                           "Times-Bold",
                                           "Times-Italic",
                                           "Times-BoldItalic",
                                           "Symbol",
                                           "ZapfDingbats",
                                           "Arial",
                                           "ArialMT",
                                           "Arial-BoldMT",
                                           "Arial-ItalicMT",
                                           "Arial-BoldItalicMT"};
  // Without an installed face there is nothing to refer to, so the program has to go into the
  // file.
  if (!about.face) return true;
  return !about.is_replacement && about.name != about.face->PostScriptName() &&
         std::ranges::find(standard, about.name) == std::end(standard);
}

// Readers look for a glyph of an installed face by its usual name.
std::string NameInFile(const psFontProgram& program, const psGlyph& glyph) {
  // Applies to a glyph such as "uni0041" whose text is a single unit. In an embedded program it
  // keeps its own name, since WriteNamedOutlines stores it under that one and the encoding has to
  // match.
  const bool is_number = glyph.name.starts_with("uni") && glyph.text.size() == 1;
  return is_number && !IsEmbedded(program.Describe()) ? qvNameOfCharacter(glyph.text[0])
                                                      : glyph.name;
}

// Five decimals are kept: a width of 1139 in a font of 2048 units becomes 0.55615. Contents and
// the font's width lists both take this value, so they agree on how far a glyph advances.
double WidthInEm(const psFontProgram& program, const psGlyph& glyph) {
  return std::round(100'000.0 * glyph.width.x / program.Describe().units_per_em) / 100'000;
}

// The same for the same glyphs, and another for each font of a job.
std::string MakeSubsetTag(std::size_t place, const std::vector<const psGlyph*>& glyphs) {
  // Starting from the program's place makes the tags of two programs with the same glyphs differ.
  // The hash is then written as six digits to the base 26, lowest first: 27 would give "BBAAAA+".
  std::uint64_t hash = place;
  for (const psGlyph* glyph : glyphs)
    hash = (hash + std::hash<std::string>()(glyph->name) + glyph->cid) * 1099511628211u;
  std::string tag;
  for (int letter = 0; letter < 6; ++letter, hash /= 26)
    tag += static_cast<char>('A' + hash % 26);
  return tag + '+';
}

qvRect BoxOfOutlines(const psFontProgram& program, const std::vector<const psGlyph*>& glyphs) {
  qvRectF box;
  for (const psGlyph* glyph : glyphs) {
    if (const qvPathRef outline = program.Outline(*glyph)) box = box.United(outline->Bounds());
  }
  // Clamped first, because converting a float outside the range of int is undefined. One is added
  // to the right and bottom edges since the conversion drops fractions.
  const auto whole = [](float edge) { return static_cast<int>(std::clamp(edge, -32e3f, 32e3f)); };
  return {whole(box.left), whole(box.top), whole(box.right + 1), whole(box.bottom + 1)};
}

Bytes WriteNamedOutlines(qvCFFFont font, const psFontProgram& program,
                         const std::vector<const psGlyph*>& glyphs) {
  // The first place is reserved for .notdef, which a CFF font must have as glyph 0. A glyph of
  // that name fills it wherever it stands in the list; the others are appended. Without one the
  // place stays empty.
  std::vector<qvCFFGlyph> written(1);
  for (const psGlyph* glyph : glyphs) {
    if (glyph->name != ".notdef") written.emplace_back();
    qvCFFGlyph& one = written[glyph->name == ".notdef" ? 0 : written.size() - 1];
    one.name = glyph->name;
    one.outline = program.Outline(*glyph);
    one.width = glyph->width.x;
    one.hints = glyph->hints;
  }
  font.keys = qvCFFFont::Keys::Names;
  return qvWriteCFF(font, written);
}

Bytes WriteCIDOutlines(const qvCFFFont& font, const GlyphsByCode& glyphs) {
  std::vector<qvCFFGlyph> written(1);
  for (const auto& [code, glyph] : glyphs) {
    // The map is sorted, so code 0 can only come first and then fills the reserved place. Each
    // other code gets a new one at the end.
    if (code != 0) written.emplace_back();
    written.back().cid = code;
    written.back().outline = glyph->outline;
    written.back().width = glyph->width.x;
    written.back().hints = glyph->hints;
    // A part beyond the list falls back to the last: with three parts, 7 becomes 2.
    written.back().part = std::min<std::size_t>(glyph->part, font.parts.size() - 1);
  }
  return qvWriteCFF(font, written);
}

Bytes WriteTrueType(const psFontProgram& program, const std::vector<const psGlyph*>& glyphs) {
  const psFontProgram::Description& about = program.Describe();
  std::map<char32_t, std::uint32_t> characters;
  for (const psGlyph* glyph : glyphs) {
    // Only a text of one unit can go into the character map, so ligatures are left out, as are
    // glyphs with the number 0. If two glyphs show the same character, the first keeps it.
    if (glyph->text.size() == 1 && glyph->number) characters.emplace(glyph->text[0], glyph->number);
  }
  const bool is_italic = about.italic_angle != 0;
  const char* const style =
      about.is_bold ? (is_italic ? "Bold Italic" : "Bold") : (is_italic ? "Italic" : "Regular");
  return program.true_type->Write({about.name, style}, characters, about.info);
}

// With Identity-H a code is a CID. In most TrueType fonts it is the number of the glyph, too.
bool AreCodesNumbers(const GlyphsByCode& glyphs) {
  // Decides whether codes can serve as glyph numbers directly. MakeGlyphNumbers and ListGlyphs
  // both ask this, so the mapping and the list of glyphs rest on the same answer.
  return std::ranges::all_of(glyphs,
                             [](const auto& one) { return one.first == one.second->number; });
}

void ListGlyphs(qvPDFFontDescriptor& descriptor, ProgramKind kind,
                const std::vector<const psGlyph*>& glyphs, const GlyphsByCode& codes) {
  if (kind == ProgramKind::NamedOutlines || kind == ProgramKind::Installed) {
    std::set<std::string> names;
    for (const psGlyph* glyph : glyphs)
      names.insert(glyph->name);
    // The list is to name what the subset has beyond .notdef. The list of CIDs below, in contrast,
    // starts with 0.
    names.erase(".notdef");
    return qvListNames(descriptor, names);
  }
  if (kind == ProgramKind::TrueType && AreCodesNumbers(codes)) return qvListAllNumbers(descriptor);
  std::set<std::uint32_t> cids{0};
  for (const auto& [code, glyph] : codes)
    cids.insert(code);
  qvListCIDs(descriptor, cids);
}

void DescribeOutlines(qvPDFFontDescriptor& descriptor, const qvRect& box, int units_per_em) {
  // Brings font units to the thousandths of an em that a descriptor uses. The box has its upper
  // edge in bottom, as y grows upwards: in a font of 2048 units, 1600 there gives an ascent of
  // 781.25, while 400 gives 195.3 and so the minimum of 700 is taken.
  const double scale = 1000.0 / units_per_em;
  descriptor.FontBBox = {box.left * scale, box.top * scale, box.right * scale, box.bottom * scale};
  // A few letters alone don't tell how high the lines of their font are.
  descriptor.Ascent = descriptor.CapHeight = std::max(box.bottom * scale, 700.0);
  descriptor.Descent = std::min(box.top * scale, -200.0);
}

// Null when the program can't be read.
qvRef<qvPDFFontDescriptor> MakeJobDescriptor(const psFontProgram& program, const std::string& name,
                                             const std::vector<const psGlyph*>& glyphs,
                                             const GlyphsByCode& codes) {
  using Descriptor = qvPDFFontDescriptor;
  const psFontProgram::Description& about = program.Describe();
  auto descriptor = qvMakeRef<Descriptor>();
  if (!IsEmbedded(about)) {
    descriptor->SetFace(*about.face);
    descriptor->FontFamily = {};
  } else if (about.kind == ProgramKind::TrueType) {
    descriptor->SetProgram(WriteTrueType(program, glyphs), FontFileKind::TrueType);
    // Reads the program just written back as a face. If that fails, the null result makes Finish
    // list the font as unreadable.
    const auto face = descriptor->GetFace();
    if (!face) return nullptr;
    descriptor->SetFace(*face);
    // Assigned here, with single flags added further down, so this has to stay ahead of them.
    descriptor->Flags = Descriptor::Symbolic;
  } else {
    const qvCFFFont font{.name = name,
                         .units_per_em = about.units_per_em,
                         .box = BoxOfOutlines(program, glyphs),
                         .keeps_fractions = true,
                         .info = about.info,
                         .parts = about.parts};
    if (about.kind == ProgramKind::CIDOutlines) {
      descriptor->SetProgram(WriteCIDOutlines(font, codes), FontFileKind::CIDKeyedCFF);
    } else {
      descriptor->SetProgram(WriteNamedOutlines(font, program, glyphs), FontFileKind::CFF);
    }
    DescribeOutlines(*descriptor, font.box, about.units_per_em);
    descriptor->Flags = Descriptor::Symbolic;
  }
  // A font that isn't embedded has no subset to list.
  if (IsEmbedded(about)) ListGlyphs(*descriptor, about.kind, glyphs, codes);
  descriptor->FontName = std::string_view(name);
  if (!about.face && !about.family.empty())
    descriptor->FontFamily = qvString::FromUTF8(about.family);
  descriptor->ItalicAngle = about.italic_angle;
  descriptor->FontWeight = about.is_bold ? 700 : 400;
  descriptor->StemV = about.is_bold ? 140 : 80;
  if (about.is_fixed_pitch) descriptor->Flags |= Descriptor::FixedPitch;
  if (about.face && qvShowsSerifs(*about.face)) descriptor->Flags |= Descriptor::Serif;
  if (about.italic_angle != 0 || about.name.find("Italic") != std::string::npos)
    descriptor->Flags |= Descriptor::Italic;
  return descriptor;
}

// Writes a number into Differences only where a run of codes begins, and a width for every code
// from first to last. Codes 65, 66 and 70 give 65, two names, 70, one name, and six widths of
// which the three for 67 to 69 are 0. The map mustn't be empty; Use puts a glyph into each font as
// it opens it.
void SetSimpleCodes(qvPDFFont& font, const psFontProgram& program, const GlyphsByCode& glyphs) {
  auto encoding = qvMakeRef<qvPDFFontEncoding>();
  encoding->Type = "Encoding";
  std::uint32_t next = glyphs.begin()->first;
  font.Subtype = qvPDFFontSubtypeName(FontKind::Type1);
  font.FirstChar = static_cast<std::int32_t>(next);
  font.LastChar = static_cast<std::int32_t>(glyphs.rbegin()->first);
  for (const auto& [code, glyph] : glyphs) {
    // The first code equals next, so the empty list of widths is what tells that its number is
    // still due.
    if (code != next || font.Widths.IsEmpty()) encoding->Differences.Add(qvVariant::Integer(code));
    encoding->Differences.Add(qvVariant::Name(NameInFile(program, *glyph)));
    for (; next < code; ++next)
      font.Widths.Add(qvVariant::Integer(0));
    font.Widths.Add(qvPDFWidth(WidthInEm(program, *glyph)));
    ++next;
  }
  font.Set("FirstChar", qvVariant::Integer(font.FirstChar));
  font.Set("LastChar", qvVariant::Integer(font.LastChar));
  font.Encoding.Set(std::move(encoding));
}

qvVariant MakeGlyphNumbers(const GlyphsByCode& glyphs) {
  if (AreCodesNumbers(glyphs)) return qvVariant::Name("Identity");
  // Two bytes for each code up to the highest, used or not, since a reader finds the entry of a
  // code at twice its value. If 9 is the highest code, that makes 20 bytes.
  Bytes numbers(2 * (glyphs.rbegin()->first + 1));
  for (const auto& [code, glyph] : glyphs)
    qvSet16(numbers, 2 * code, glyph->number);
  auto stream = qvMakeRef<qvPDFCoreObject>();
  stream->GetBody().SetData(std::move(numbers));
  return qvVariant::Object(std::move(stream));
}

void SetCompositeCodes(qvPDFFont& font, const psFontProgram& program, const GlyphsByCode& glyphs) {
  const bool is_true_type = program.Describe().kind == ProgramKind::TrueType;
  auto descendant = qvMakeRef<qvPDFFont>();
  descendant->Subtype =
      qvPDFFontSubtypeName(is_true_type ? FontKind::CIDFontType2 : FontKind::CIDFontType0);
  descendant->BaseFont = font.BaseFont;
  descendant->SystemInfo.Set(CIDSystemInfo::MakeIdentity());
  if (is_true_type) descendant->CIDToGIDMap = MakeGlyphNumbers(glyphs);
  CVariantArray* widths = nullptr;
  for (const auto& [code, glyph] : glyphs) {
    // Starts a new group where the code before is missing: 3, 4 and 9 become 3 [w w] 9 [w]. For
    // code 0 the subtraction wraps to the largest unsigned value, which no two-byte code reaches,
    // so a group starts there as well.
    if (!glyphs.contains(code - 1)) {
      descendant->W.Add(qvVariant::Integer(code));
      descendant->W.Add(qvVariant::Array({}));
      widths = descendant->W[descendant->W.GetCount() - 1].GetArray();
    }
    widths->Add(qvPDFWidth(WidthInEm(program, *glyph)));
  }
  font.Subtype = qvPDFFontSubtypeName(FontKind::Type0);
  font.Encoding.SetValue(qvVariant::Name("Identity-H"));
  font.DescendantFonts.Add(std::move(descendant));
}

void SetTexts(qvPSJobFont& font, const GlyphsByCode& glyphs, int code_length) {
  std::map<std::uint32_t, std::u16string> texts;
  for (const auto& [code, glyph] : glyphs) {
    // Glyphs without a known text are left out, and a font with none at all gets no map.
    if (!glyph->text.empty()) texts.emplace(code, glyph->text);
  }
  if (!texts.empty()) font.SetToUnicode(texts, code_length);
}

}  // namespace

const qvPSJobFonts::Code& qvPSJobFonts::Use(const std::shared_ptr<const psFontProgram>& program,
                                            const psGlyph& glyph, std::uint32_t code_in_job) {
  // The address of the glyph is the key, so a glyph keeps its first code even if the job shows it
  // under another later. The entry is made at once and filled at the end; references into an
  // unordered_map survive later insertions, so callers may hold on to the result.
  const auto [known, is_new] = codes_.try_emplace(&glyph);
  if (!is_new) return known->second;
  const auto [place, is_first] = places_.try_emplace(program.get(), programs_.size());
  if (is_first) programs_.push_back({program, {}});
  std::vector<Font>& fonts = programs_[place->second].fonts;

  const int length = HasLongCodes(*program) ? 2 : 1;
  const std::uint32_t count = 1u << 8 * length;
  // A font is full one short of its range, at 255 or 65535 glyphs. As first_free starts at 1 and
  // code 0 is taken only when the job asks for it, this ensures that the search below ends within
  // the range.
  if (fonts.empty() || fonts.back().glyphs.size() == count - 1)
    fonts.push_back({qvMakeRef<qvPSJobFont>(), {}});
  Font& font = fonts.back();
  std::uint32_t code = code_in_job;
  // If the job shows two glyphs of one program under 65, the first keeps it and the second gets
  // the lowest free code from 1 up. A code too large for the font, such as 300 in a simple one, is
  // replaced the same way.
  if (code >= count || font.glyphs.contains(code)) {
    while (font.glyphs.contains(font.first_free))
      ++font.first_free;
    code = font.first_free;
  }
  font.glyphs.emplace(code, &glyph);
  known->second = Code{font.font, code, length, WidthInEm(*program, glyph)};
  return known->second;
}

// To be called once: a second call would append widths and descendants to the same fonts again.
std::vector<std::string> qvPSJobFonts::Finish() {
  std::vector<std::string> unreadable;
  for (const auto& [source, fonts] : programs_) {
    std::vector<const psGlyph*> glyphs;
    // The glyphs of all the program's fonts go into one list, since simple fonts with different
    // codes share one embedded program.
    for (const Font& font : fonts) {
      for (const auto& [code, glyph] : font.glyphs)
        glyphs.push_back(glyph);
    }
    std::string name = source->Describe().name;
    if (IsEmbedded(source->Describe()))
      name.insert(0, MakeSubsetTag(places_[source.get()], glyphs));
    const auto descriptor = MakeJobDescriptor(*source, name, glyphs, fonts[0].glyphs);
    // Such a font still gets its codes, widths and texts below, only no descriptor. The converter
    // turns the returned names into its failure text.
    if (!descriptor) unreadable.push_back(source->Describe().name);

    const bool is_composite = HasLongCodes(*source);
    for (const Font& one : fonts) {
      auto& font = static_cast<qvPSJobFont&>(*one.font);
      font.BaseFont = std::string_view(name);
      if (is_composite) {
        SetCompositeCodes(font, *source, one.glyphs);
      } else {
        SetSimpleCodes(font, *source, one.glyphs);
      }
      if (descriptor) font.GetDescendant().FontDescriptor.Set(descriptor);
      SetTexts(font, one.glyphs, is_composite ? 2 : 1);
      font.UpdateEncoding();
    }
  }
  return unreadable;
}
