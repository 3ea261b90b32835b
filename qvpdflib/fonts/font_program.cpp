// What a font does with its program: embedding it, reading widths out of it, handing it on.
#include <algorithm>
#include <cmath>

#include "core/text/font_names.h"
#include "fonts/codes/glyph_names.h"
#include "fonts/font.h"
#include "fonts/writers/font_writer.h"
#include "pdf/syntax/reading/source.h"
#include "platform/text.h"

namespace {

std::string WithoutTag(std::string_view name) {
  return WideToUTF8(qvSkipSubsetPrefix(UTF8ToWide(name)));
}

}  // namespace

// With two decimals where they are needed.
qvVariant qvPDFWidth(double em) {
  // 0.27832 em becomes 27832 hundredths and is written as 278.32; 0.5 em becomes 50000, leaves no
  // remainder and is written as the integer 500.
  const std::int64_t hundredths = std::llround(em * 100'000);
  return hundredths % 100 ? qvVariant::Decimal(hundredths, 2)
                          : qvVariant::Integer(hundredths / 100);
}

qvFontFace::Data qvPDFFont::GetFontProgramData() const {
  // In a composite font the descriptor belongs to the descendant, not to the root.
  qvPDFFontDescriptor* const descriptor = GetDescendant().FontDescriptor.Get();
  return descriptor ? descriptor->GetProgram() : nullptr;
}

// A descriptor that exists keeps its names and measures and just gets the new program. A missing
// one is filled from the face, or left at its defaults when the program can't be opened; the
// program is embedded either way.
void qvPDFFont::SetInnermostProgram(Bytes program) {
  qvPDFFont& font = GetDescendant();
  if (!font.FontDescriptor) {
    auto descriptor = qvMakeRef<qvPDFFontDescriptor>();
    const auto data = std::make_shared<const std::vector<std::uint8_t>>(program);
    if (const auto face = qvFontFace::FromMemory(data)) descriptor->SetFace(*face);
    font.FontDescriptor.Set(std::move(descriptor));
  }
  FontFileKind kind = qvDetectFontFile(program);
  // Under a composite font the descendant is a CIDFont, so a bare CFF program has to be declared
  // as CID-keyed.
  if (kind == FontFileKind::CFF && &font != &GetRoot()) kind = FontFileKind::CIDKeyedCFF;
  font.FontDescriptor->SetProgram(std::move(program), kind);
  GetRoot().UpdateEncoding();
}

// ---- Widths and text ---------------------------------------------------------------------

void qvPDFFont::SetSimpleWidths() {
  // Codes without a glyph count as 0. If just 65 and 67 have widths, FirstChar is 65, LastChar is
  // 67, and Widths gets three numbers, the middle one 0. They are appended, so Widths must be
  // empty before the call.
  std::vector<float> widths;
  for (std::uint32_t code = 0; code < 256; ++code) {
    const qvFontCodes::Glyph& glyph = GetCodes().GetGlyph(code);
    widths.push_back(glyph.glyph ? glyph.advance : 0);
  }
  const auto is_set = [](float width) { return width != 0; };
  const auto first = std::ranges::find_if(widths, is_set);
  // Without a single width the font stays untouched; past this point the search from the end is
  // sure to stop.
  if (first == widths.end()) return;
  auto last = widths.end() - 1;
  while (!is_set(*last))
    --last;
  FirstChar = static_cast<std::int32_t>(first - widths.begin());
  LastChar = static_cast<std::int32_t>(last - widths.begin());
  for (auto width = first; width <= last; ++width)
    Widths.Add(qvPDFWidth(*width));
  // Some readers miss them even where they are 0, which needs not be said of other numbers.
  Set("FirstChar", qvVariant::Integer(FirstChar));
  Set("LastChar", qvVariant::Integer(LastChar));
}

void qvPDFFont::SetCompositeWidths() {
  const auto& face = GetFace();
  // Without an embedded program the face is a substitute, whose glyph numbers say nothing about
  // the document's CIDs.
  if (!face || !GetFontProgramData()) return;
  CVariantArray widths;
  for (int glyph = 0; glyph < std::min(face->GlyphCount(), 65536); ++glyph) {
    widths.Add(qvPDFWidth(face->Advance(static_cast<std::uint32_t>(glyph)) / face->UnitsPerEm()));
  }
  // One run from CID 0 on: the width of glyph n stands for CID n, which fits a font whose CIDs are
  // its glyph numbers.
  GetDescendant().W = {qvVariant::Integer(0), qvVariant::Array(std::move(widths))};
}

// The code length is in bytes: 2 for composite fonts, 1 for simple ones. A ToUnicode that is a
// name has no body to write into, so it gives way to a new object.
void qvPDFFont::SetToUnicode(const std::map<std::uint32_t, std::u16string>& texts,
                             int code_length) {
  // The object stays the same when a new map takes the place of the old one.
  if (ToUnicode.GetValue().IsName() || !ToUnicode) ToUnicode.Set(qvMakeRef<qvPDFFontEncoding>());
  const std::string map = qvWriteToUnicode(texts, code_length);
  ToUnicode->GetBody().SetData({map.begin(), map.end()});
}

// Fills in what the font lacks and leaves widths and a text map that it already has. Type 3 fonts
// get no widths here, as they have no program to read them from. UpdateEncoding comes last, when
// the new entries are in place.
void qvPDFFont::BuildGlyphInfo() {
  if (GetKind() == FontKind::Type0) {
    qvPDFFont& descendant = GetDescendant();
    if (!descendant.SystemInfo) descendant.SystemInfo.Set(CIDSystemInfo::MakeIdentity());
    if (descendant.W.IsEmpty()) SetCompositeWidths();
  } else if (Widths.IsEmpty() && GetKind() != FontKind::Type3) {
    SetSimpleWidths();
  }
  if (ToUnicode.IsEmpty()) {
    std::map<std::uint32_t, std::u16string> texts;
    for (const std::uint32_t code : GetCodes().ListCodes()) {
      if (GetFace() && !GetGlyphIndex(code)) continue;
      std::u16string text;
      AppendText(code, text);
      if (!text.empty()) texts.emplace(code, std::move(text));
    }
    if (!texts.empty()) SetToUnicode(texts, GetKind() == FontKind::Type0 ? 2 : 1);
  }
  UpdateEncoding();
}

// ---- For other applications --------------------------------------------------------------

Bytes qvPDFFont::WriteFontProgram(bool whole) const {
  const auto& face = GetFace();
  if (!face) return {};
  if (whole) {
    // Embedded bytes go first; those of the face serve when nothing is embedded.
    const qvFontFace::Data program = GetFontProgramData();
    const qvFontFace::Data stored = program ? program : face->GetProgram();
    return stored ? *stored : Bytes();
  }
  qvFontWriter writer(face);
  for (const std::uint32_t code : GetCodes().ListCodes()) {
    const std::uint32_t glyph = GetGlyphIndex(code);
    if (!glyph) continue;
    std::u16string text;
    AppendText(code, text);
    std::size_t used = 0;
    const char32_t character = text.empty() ? 0 : NextCharacter(text, used);
    // A single character, even one of two UTF-16 units, is mapped to its glyph. A ligature with
    // the text "fi" uses 1 unit of 2, so its glyph goes in without a character, as does one
    // without text.
    if (character && used == text.size()) {
      writer.AddCharacter(character, glyph);
    } else {
      writer.AddGlyph(glyph);
    }
  }
  const std::string style = IsBold()     ? IsItalic() ? "Bold Italic" : "Bold"
                            : IsItalic() ? "Italic"
                                         : "Regular";
  std::string family = face->FamilyName();
  if (family.empty()) family = WithoutTag(GetBaseName());
  return writer.WriteOpenType(family, style);
}

bool qvPDFFont::CanWriteAsGlyphs() const {
  return GetDescendant().GetKind() != FontKind::Type3 && GetFace();
}

// ---- Comparing ---------------------------------------------------------------------------

bool qvPDFFont::MatchesName(std::string_view name) const {
  // "ABCDEF+Arial" answers to itself and to "Arial", but a font named plain "Arial" doesn't answer
  // to the tagged form. Empty names are passed over, or an empty question would match a font that
  // lacks one.
  const auto fits = [&](const qvPDFFont& font) {
    const qvPDFFontDescriptor* const descriptor = font.FontDescriptor.Get();
    for (const std::string_view own :
         {font.BaseFont.View(), descriptor ? descriptor->FontName.View() : std::string_view()}) {
      if (!own.empty() && (own == name || WithoutTag(own) == name)) return true;
    }
    return false;
  };
  return fits(GetRoot()) || fits(GetDescendant());
}

namespace {

bool IsSameStream(qvPDFCoreObject* a, qvPDFCoreObject* b) {
  if (a == b) return true;
  if (!a || !b || a->IsStream() != b->IsStream()) return false;
  // Two objects without a body pass: their keys are for the caller to compare.
  return !a->IsStream() || a->GetBody().GetData() == b->GetBody().GetData();
}

bool IsSameEncoding(const qvPDFLink<qvPDFFontEncoding>& a, const qvPDFLink<qvPDFFontEncoding>& b) {
  if (a.GetValue().IsName() || b.GetValue().IsName()) return a.GetValue() == b.GetValue();
  qvPDFFontEncoding* const one = a.Get();
  qvPDFFontEncoding* const other = b.Get();
  if (!one || !other) return one == other;
  // Other keys count for plain dictionaries; for streams the data decide.
  return one->BaseEncoding == other->BaseEncoding && one->Differences == other->Differences &&
         (one->IsStream() || one->GetContent() == other->GetContent()) && IsSameStream(one, other);
}

bool IsSameProgram(const qvPDFFont& a, const qvPDFFont& b) {
  const qvFontFace::Data one = a.GetFontProgramData();
  const qvFontFace::Data other = b.GetFontProgramData();
  // Two fonts without a program pass as well, so the names and widths have to tell them apart.
  return one == other || (one && other && *one == *other);
}

}  // namespace

// The quick questions come first: programs are long.
bool qvPDFFont::IsSameResource(const qvPDFResource& resource) const {
  const auto* const font = dynamic_cast<const qvPDFFont*>(&resource);
  if (!font) return false;
  const qvPDFFont& a = GetRoot();
  const qvPDFFont& b = font->GetRoot();
  if (&a == &b) return true;
  const FontKind kind = a.GetKind();
  // What the glyphs of a Type 3 font draw depends on its file.
  if (kind != b.GetKind() || kind == FontKind::Type3 || a.TakesText() || b.TakesText()) {
    return false;
  }
  const qvPDFFont& inner_a = a.GetDescendant();
  const qvPDFFont& inner_b = b.GetDescendant();
  // Names are compared without tags, yet subsets with different glyphs stay apart, as their
  // programs must match byte for byte. LastChar isn't asked, since it follows from FirstChar and
  // the count of Widths.
  return WithoutTag(a.BaseFont) == WithoutTag(b.BaseFont) && a.FirstChar == b.FirstChar &&
         a.Widths == b.Widths && inner_a.GetKind() == inner_b.GetKind() &&
         inner_a.DW == inner_b.DW && inner_a.W == inner_b.W && inner_a.DW2 == inner_b.DW2 &&
         inner_a.W2 == inner_b.W2 && IsSameEncoding(a.Encoding, b.Encoding) &&
         IsSameEncoding(a.ToUnicode, b.ToUnicode) &&
         a.GetContent() == b.GetContent() &&  // keys that only others understand
         const_cast<qvPDFFont&>(inner_a).ReadGlyphNumbers() ==
             const_cast<qvPDFFont&>(inner_b).ReadGlyphNumbers() &&
         IsSameProgram(a, b);
}
