/*
 * Answers what text and drawing need of a font in a document: codes, widths, glyphs, texts, height
 * and style. Codes, widths and texts come from GetCodes, which makes the tables from the
 * dictionary at the first call and drops them in Clear. A font from AtSize holds just its size,
 * its id and its root, so methods reach the dictionary through GetRoot, or through GetDescendant
 * for the descriptor of a composite font. ReadCodes turns strings into codes, and LayoutGlyphRun
 * draws these in groups, or as small page contents where there is no face.
 */
#include "fonts/font.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "fonts/codes/to_unicode.h"
#include "fonts/glyph_text.h"
#include "pdf/syntax/reading/source.h"
#include "platform/lasting_work.h"
#include "platform/text.h"

std::string_view qvPDFFontSubtypeName(FontKind kind) {
  // In the order of FontKind, whose values are the indices; GetKind compares a Subtype with these
  // same names.
  constexpr std::string_view names[] = {"Type1", "TrueType",     "Type3",
                                        "Type0", "CIDFontType0", "CIDFontType2"};
  return names[static_cast<std::size_t>(kind)];
}

qvPDFFont::qvPDFFont() {
  SetDefaults();
}

qvPDFFont::~qvPDFFont() = default;

std::span<const DictionaryEntries> qvPDFFont::GetKeyTable() const {
  using enum KeyType;
  using Font = qvPDFFont;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &Font::Type>(1, "Type", {.standard = "Font", .always = true}),
      Key<KeyType::Name, &Font::Subtype>(2, "Subtype", {.help = u"Kind of the font"}),
      Key<KeyType::Name, &Font::Name>(3, "Name", {.help = u"Old name of the resource"}),
      Key<KeyType::Name, &Font::BaseFont>(4, "BaseFont", {.help = u"PostScript name"}),
      Key<Integer, &Font::FirstChar>(5, "FirstChar", {.help = u"First code with a width"}),
      Key<Integer, &Font::LastChar>(6, "LastChar", {.help = u"Last code with a width"}),
      Key<Values, &Font::Widths>(7, "Widths", {.numbers = true, .help = u"Widths of the codes"}),
      Key<Object, &Font::FontDescriptor>(8, "FontDescriptor", {.object_type = "FontDescriptor"}),
      Key<Object, &Font::Encoding>(9, "Encoding", {.object_type = "Encoding"}),
      Key<Object, &Font::ToUnicode>(10, "ToUnicode", {.object_type = "CMap", .since = 12}),
      Key<Objects, &Font::DescendantFonts>(11, "DescendantFonts",
                                           {.object_type = "Font", .since = 12}),
      Key<Object, &Font::SystemInfo>(
          12, "CIDSystemInfo", {.object_type = "CIDSystemInfo", .in_place = true, .since = 12}),
      Key<Real, &Font::DW>(13, "DW", {.standard = 1000, .since = 12, .help = u"Usual width"}),
      Key<Values, &Font::W>(14, "W", {.since = 12, .help = u"Other widths"}),
      Key<Values, &Font::DW2>(15, "DW2",
                              {.numbers = true, .since = 12, .help = u"Usual upright measures"}),
      Key<Values, &Font::W2>(16, "W2", {.since = 12, .help = u"Other upright measures"}),
      Key<Value, &Font::CIDToGIDMap>(17, "CIDToGIDMap", {.since = 12}),
      Key<Reals, &Font::FontMatrix>(18, "FontMatrix", {.count = 6}),
      Key<Reals, &Font::FontBBox>(19, "FontBBox", {.count = 4}),
      Key<Object, &Font::CharProcs>(20, "CharProcs", {.object_type = "PDFCoreObject"}),
      SpecialKey(21, "Resources"),
  };
  return keys;
}

void qvPDFFont::Clear() {
  qvPDFResource::Clear();
  // The tables were made from the values just cleared; the next GetCodes makes them anew.
  codes_.reset();
}

// An unknown or absent Subtype doesn't fail: a font with descendants counts as Type0 and any other
// as Type1.
FontKind qvPDFFont::GetKind() const {
  const qvPDFFont& root = GetRoot();
  for (int kind = 0; kind <= static_cast<int>(FontKind::CIDFontType2); ++kind) {
    const auto one = static_cast<FontKind>(kind);
    if (root.Subtype == qvPDFFontSubtypeName(one)) return one;
  }
  return root.DescendantFonts.IsEmpty() ? FontKind::Type1 : FontKind::Type0;
}

// Answers the root font itself where there is no usable descendant, so callers can read the
// descriptor from the answer without asking for the kind.
qvPDFFont& qvPDFFont::GetDescendant() {
  qvPDFFont& root = GetRoot();
  if (root.GetKind() != FontKind::Type0 || root.DescendantFonts.IsEmpty()) return root;
  qvPDFFont* const first = root.DescendantFonts.Get(0);
  // A damaged file may name the font as its own descendant.
  return first && first->GetKind() != FontKind::Type0 ? *first : root;
}

std::string qvPDFFont::GetBaseName() const {
  const qvPDFFont& root = GetRoot();
  if (!root.BaseFont.IsEmpty()) return std::string(root.BaseFont.View());
  const qvPDFFontDescriptor* const descriptor = GetDescendant().FontDescriptor.Get();
  return std::string(descriptor ? descriptor->FontName.View() : root.Name.View());
}

// ---- What the code tables ask ------------------------------------------------------------

qvVariant qvPDFFont::Resolve(const qvVariant& value) const {
  qvPDFSource* const source = GetSource();
  return value.IsReference() && source ? source->Resolve(value) : value;
}

// Null means that the font has no such map. One given by name, or one that isn't a stream, counts
// as identity, by which code 0x0041 is the letter A.
qvCMap::Ref qvPDFFont::GetToUnicode() {
  if (ToUnicode.IsEmpty()) return nullptr;
  qvPDFFontEncoding* const map = ToUnicode.GetValue().IsName() ? nullptr : ToUnicode.Get();
  if (map && map->IsStream()) return qvAsToUnicode(map->GetCMap());
  // "Identity-H": the codes are characters.
  static const qvCMap::Ref identity =
      qvCMap::Parse("1 beginbfrange <0000> <ffff> <0000> endbfrange");
  return identity;
}

qvMatrix qvPDFFont::GetFontMatrix() const {
  if (FontMatrix.GetCount() != 6) return qvMatrix::Scale(0.001, 0.001);
  return {FontMatrix[0], FontMatrix[1], FontMatrix[2], FontMatrix[3], FontMatrix[4], FontMatrix[5]};
}

float qvPDFFont::GetWidthScale() const {
  const qvMatrix matrix = GetFontMatrix();
  // Where glyph space is turned by a quarter, a is 0 and the advance runs along b.
  return static_cast<float>(matrix.a != 0 ? matrix.a : matrix.b);
}

// Empty for a name such as Identity and for anything else that isn't a stream.
Bytes qvPDFFont::ReadGlyphNumbers() {
  qvPDFObjBase* object = CIDToGIDMap.GetObject();
  if (CIDToGIDMap.IsReference() && GetSource()) {
    object = GetSource()->LoadObject(CIDToGIDMap.GetNumber()).get();
  }
  auto* const stream = dynamic_cast<qvPDFCoreObject*>(object);
  if (!stream || !stream->IsStream()) return {};
  return stream->GetBody().GetData().value_or(Bytes());
}

// Sized fonts use the tables of their root. A reference from here is good until Clear or a new
// making replaces the tables, so it isn't to be kept beyond the work at hand.
const qvFontCodes& qvPDFFont::GetCodes() const {
  if (parent_) return parent_->GetCodes();
  if (!codes_ || !has_codes_.IsThere(*this)) {
    const qvLastingWork lasting;
    const qvLostReads lost(GetSource());
    // Reading follows links, which keep what they found.
    codes_ = const_cast<qvPDFFont&>(*this).MakeCodes();
    has_codes_.SetThere(bool(lost));
  }
  return *codes_;
}

// ---- Sizes -------------------------------------------------------------------------------

qvRef<qvPDFFont> qvPDFFont::AtSize(float points) {
  auto font = qvMakeRef<qvPDFFont>();
  // Taken from the root even when called on a sized font, so that the root is one step away; the
  // reference keeps it alive.
  font->parent_ = qvRef<qvPDFFont>(&GetRoot());
  font->size_ = points;
  font->SetId(GetRoot().GetId());
  return font;
}

// ---- Codes and text ----------------------------------------------------------------------

static void ReadBytes(const qvFontCodes& all,
                      qvCMap::Code (qvFontCodes::*read)(std::string_view) const,
                      std::string_view bytes, std::vector<IqvLineFont::Code>& codes) {
  // A line may come in a million strings: then the room has to grow faster than they do.
  if (codes.empty()) codes.reserve(bytes.size());
  // Comes to its end only if each code takes at least one byte and no more than are left, which
  // the readers have to ensure.
  while (!bytes.empty()) {
    const qvCMap::Code next = (all.*read)(bytes);
    const qvFontCodes::Glyph& glyph = all.GetGlyph(next.value);
    // The third value marks the blank of word spacing, which in PDF is the single-byte code 32 and
    // not a two-byte one.
    codes.push_back(
        {next.value, glyph.advance, next.length == 1 && next.value == ' ', glyph.is_missing});
    bytes.remove_prefix(static_cast<std::size_t>(next.length));
  }
}

void qvPDFFont::ReadCodes(std::string_view bytes, std::vector<Code>& codes) const {
  ReadBytes(GetCodes(), &qvFontCodes::NextInContent, bytes, codes);
}

std::size_t qvPDFFont::GetCodeLength(std::string_view bytes) const {
  return static_cast<std::size_t>(GetCodes().NextInContent(bytes).length);
}

// Tells of a missing glyph once for a font and all its sizes: the flag is in the root and is set
// by the asking itself, so a second call with the same codes answers false.
bool qvPDFFont::FirstMissesGlyph(std::span<const Code> codes) const {
  bool& has_missed = GetRoot().has_missed_glyph_;
  return !has_missed && (has_missed = std::ranges::any_of(codes, &Code::missing));
}

std::vector<IqvLineFont::Code> qvPDFFont::ReadCodes(const qvString& codes) const {
  std::vector<Code> result;
  const qvFontCodes& all = GetCodes();
  if (!codes.IsUnicode()) {
    ReadBytes(all, &qvFontCodes::Next, codes.Bytes(), result);
    return result;
  }
  const std::u16string_view text = codes.Wide();
  result.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) {
    // Fonts whose codes are characters take a surrogate pair as one, D83D DE00 as 0x1F600; for
    // others each unit is a code.
    const char32_t code = all.TakesText() ? NextCharacter(text, at) : text[at++];
    const qvFontCodes::Glyph& glyph = all.GetGlyph(code);
    result.push_back({code, glyph.advance, code == ' ', glyph.is_missing});
  }
  return result;
}

void qvPDFFont::AppendText(std::uint32_t code, std::u16string& text) const {
  GetCodes().AppendText(code, text);
}

std::u16string qvPDFFont::DecodeStringW(const qvString& codes) const {
  const qvFontCodes& all = GetCodes();
  std::u16string text;
  for (const char16_t code : codes.Wide())
    all.AppendText(code, text);
  for (std::string_view bytes = codes.Bytes(); !bytes.empty();) {
    const qvCMap::Code next = all.Next(bytes);
    all.AppendText(next.value, text);
    bytes.remove_prefix(static_cast<std::size_t>(next.length));
  }
  return text;
}

bool qvPDFFont::LookupCharCode(char32_t character, std::uint32_t& code) const {
  return GetCodes().FindCode(character, code);
}

constexpr char32_t no_break_space = 0xA0;

std::optional<char16_t> qvPDFFont::FindShownCode(char32_t character) const {
  // What looks the same, where a font knows the character by another name only.
  constexpr std::pair<char32_t, char32_t> twins[] = {
      {U'-', U'\u00AD'}, {U'-', U'\u2010'}, {U' ', no_break_space}, {no_break_space, U' '}};
  return GetCodes().RememberShownCode(character, [&] {
    // The character itself goes first, then its twins in the order of the table until one fits: a
    // hyphen that isn't shown is sought as U+00AD and then as U+2010.
    std::optional<char16_t> code = LookForShownCode(character);
    for (const auto& [one, other] : twins) {
      if (!code && character == one) code = LookForShownCode(other);
    }
    return code;
  });
}

void qvPDFFont::LearnLetterForm(char16_t form, std::uint32_t code) const {
  // Shown codes are kept in 16 bits; a larger one would be cut to another code.
  if (code > 0xFFFF) return;
  GetCodes().RememberShownCode(form, [&] { return std::optional(static_cast<char16_t>(code)); });
}

// Vowels and accents of these scripts stand above or below a letter.
static bool MayHaveNoWidth(char32_t character) {
  // The ranges are wide and take in letters too: the Hebrew U+05D0 with an advance of 0 passes as
  // well.
  constexpr std::pair<char32_t, char32_t> scripts[] = {
      {0x300, 0x36F}, {0x591, 0x109F}, {0x1780, 0x17FF}};  // from Hebrew to Myanmar; Khmer
  return std::ranges::any_of(scripts, [&](const auto& script) {
    return character >= script.first && character <= script.second;
  });
}

// Finds the code and then checks that it would really show the character: a figure for signs, none
// for blanks, and a width. An advance of 0 is accepted for the ranges of MayHaveNoWidth, a
// negative one for nothing. The answer has to fit one UTF-16 unit, hence the limit of 0xFFFF.
std::optional<char16_t> qvPDFFont::LookForShownCode(char32_t character) const {
  const qvFontCodes& all = GetCodes();
  std::uint32_t code = 0;
  if (!all.FindCode(character, code) || code > 0xFFFF) return std::nullopt;
  const qvFontCodes::Glyph& glyph = all.GetGlyph(code);
  const auto& face = glyph.other_face ? glyph.other_face : all.GetProgram().face;
  const auto has_figure = [&] {
    // Glyph 0 is the figure for missing glyphs and doesn't count. Without a face, an entry in
    // CharProcs under the code's name has to do.
    if (face) return glyph.glyph != 0 && !face->Outline(glyph.glyph)->IsEmpty();
    const qvPDFCoreObject* const procedures = GetRoot().CharProcs.Get();
    return procedures && !procedures->Get(all.GetName(code)).IsEmpty();
  };
  // Some fonts call a sign a blank, and others show the figure for missing glyphs in its place.
  const bool is_blank = character == U' ' || character == no_break_space;
  const bool fits = is_blank ? !face || face->Outline(glyph.glyph)->IsEmpty() : has_figure();
  const bool has_width = glyph.advance > 0 || (glyph.advance == 0 && MayHaveNoWidth(character));
  if (!fits || !has_width || !all.HasUsableWidth(code)) return std::nullopt;
  return static_cast<char16_t>(code);
}

// Characters without a code are skipped and the rest still goes to bytes: of three whose second
// has none, the first and third are appended, and the answer is false.
bool qvPDFFont::EncodeText(std::u16string_view text, std::string& bytes) const {
  const qvFontCodes& all = GetCodes();
  bool complete = true;
  for (std::size_t at = 0; at < text.size();) {
    std::uint32_t code = 0;
    if (!all.FindCode(NextCharacter(text, at), code)) {
      complete = false;
      continue;
    }
    all.AppendBytes(code, bytes);
  }
  return complete;
}

// For a qvFaceFont this also notes the glyphs that its program will hold, so it isn't a mere
// question despite the const.
std::string qvPDFFont::GetBytes(std::span<const Code> codes) const {
  std::string bytes;
  for (const Code& code : codes)
    GetCodes().AppendBytes(code.code, bytes);
  return bytes;
}

std::uint32_t qvPDFFont::GetGlyphIndex(std::uint32_t code) const {
  const qvFontCodes::Glyph& glyph = GetCodes().GetGlyph(code);
  // The number counts in the other face and would mean another glyph in the font's own.
  return glyph.other_face ? 0 : glyph.glyph;
}

// ---- Drawing -----------------------------------------------------------------------------

void qvPDFFont::LayoutGlyphRun(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                               std::span<const Code> codes,
                               std::span<const qvPointF> places) const {
  const qvFontCodes& all = GetCodes();
  const qvFontProgram& program = all.GetProgram();
  if (!program.face) {
    GetRoot().DrawProcedures(target, em_to_page, codes, places);
    return;
  }
  // Leans about the baseline: a point 0.7 em high moves right by 0.147 em.
  const qvMatrix upright{1, 0, program.slant ? 0.21 : 0, 1, 0, 0};
  std::vector<qvPlacedGlyph> glyphs;
  glyphs.reserve(codes.size());
  // Glyphs of one face that are equally narrowed and turned go together.
  const std::shared_ptr<const qvFontFace>* face = &program.face;
  float narrowing = 1;
  bool is_turned = false;
  // Sends out what was gathered with the state of that group: leaned, then narrowed, then turned a
  // quarter clockwise, then put on the page.
  const auto draw = [&] {
    if (glyphs.empty()) return;
    qvMatrix shape = upright.Then(qvMatrix::Scale(narrowing, 1));
    if (is_turned) shape = shape.Then({0, -1, 1, 0, 0, 0});
    target.DrawGlyphs(*face, shape.Then(em_to_page), glyphs);
    glyphs.clear();
  };
  for (std::size_t i = 0; i < codes.size() && i < places.size(); ++i) {
    const qvFontCodes::Glyph& glyph = all.GetGlyph(codes[i].code);
    if (glyph.is_empty) continue;
    const auto& own = glyph.other_face ? glyph.other_face : program.face;
    // The group has to go out before the three values change, since draw reads them.
    if (glyph.narrowing != narrowing || glyph.is_turned != is_turned || own != *face) {
      draw();
      is_turned = glyph.is_turned;
      narrowing = glyph.narrowing;
      // Points into the tables, so GetGlyph must not move its entries while later codes are looked
      // up.
      face = &own;
    }
    const qvPointF origin = em_to_page.ApplyVector({glyph.origin_x, glyph.origin_y});
    glyphs.push_back({glyph.glyph, places[i].x - origin.x, places[i].y - origin.y});
  }
  draw();
}

// Glyphs of a Type 3 font are small page contents.
void qvPDFFont::DrawProcedures(IqvGlyphTarget& target, const qvMatrix& em_to_page,
                               std::span<const Code> codes,
                               std::span<const qvPointF> places) const {
  qvPDFCoreObject* const procedures = GetKind() == FontKind::Type3 ? CharProcs.Get() : nullptr;
  qvPDFSource* const source = GetSource();
  if (!procedures) return;
  const qvMatrix glyph_to_page = GetFontMatrix().Then(em_to_page);
  for (std::size_t i = 0; i < codes.size() && i < places.size(); ++i) {
    const std::string_view name = GetCodes().GetName(codes[i].code);
    const qvVariant& link = procedures->Get(name);
    if (name.empty()) continue;
    // Those of a font that was made here aren't in any file yet.
    const auto object =
        link.IsReference() && source
            ? source->Load<qvPDFCoreObject>(link.GetNumber(), "PDFCoreObject")
            : qvRef<qvPDFCoreObject>(dynamic_cast<qvPDFCoreObject*>(link.GetObject()));
    if (!object) continue;
    qvMatrix matrix = glyph_to_page;
    matrix.e += places[i].x;
    matrix.f += places[i].y;
    target.DrawGlyphProcedure(*object, const_cast<qvPDFFont*>(this), matrix);
  }
}

// ---- Measures and style ------------------------------------------------------------------

// Of the box around the glyphs of a Type 3 font, in em.
float qvPDFFont::GetBoxEdge(std::size_t edge) const {
  // Scaled by d, the upright part of the matrix, so it suits edges 1 and 3 alone: 750 with the
  // usual 0.001 gives 0.75.
  const qvPDFFont& root = GetRoot();
  if (root.FontBBox.GetCount() != 4) return 0;
  return static_cast<float>(root.FontBBox[edge] * root.GetFontMatrix().d);
}

// The commas and brackets of upright columns are signs of their own.
static bool IsEastAsian(char16_t sign) {
  // Halfwidth forms, above 0xFF60, are left out, because the caller takes such a sign to be a
  // whole em wide.
  return (sign >= 0x2E80 && sign < 0xE000) || (sign >= 0xFE10 && sign < 0xFE20) ||
         (sign >= 0xFE30 && sign < 0xFE50) || (sign > 0xFF00 && sign <= 0xFF60);
}

// An m is some 0.6 em wide, a Chinese sign a whole one, and any other glyph half an em. Codes
// without a text may have the box for missing signs.
float qvPDFFont::GetApparentEm() const {
  // The best witness wins: an m ends the search at once, then come the first glyph with a
  // one-character name, the first that counts as a sign, and at last any glyph with a width. An m
  // with an advance of 12 gives 20; without one, a letter with an advance of 5 gives 10.
  if (GetKind() != FontKind::Type3) return 1;
  float letter = 0, sign = 0, any = 0;
  for (std::uint32_t code = 0; code < 256; ++code) {
    const std::string_view name = GetCodes().GetName(code);
    const float advance = name.empty() ? 0 : GetAdvance(code);
    if (advance <= 0) continue;
    if (name == "m") return advance / 0.6f;
    if (letter == 0 && name.size() == 1) letter = advance;
    if (any == 0) any = advance;
    if (letter != 0 || sign != 0) continue;
    const std::u16string text = qvTextOfCode(*this, code);
    // Without a text a glyph counts here just when the font has no ToUnicode that would have told
    // it.
    const bool tells_texts = GetRoot().GetKeyState("ToUnicode");
    if (text.empty() ? !tells_texts : text.front() > u' ')
      sign = !text.empty() && IsEastAsian(text.front()) ? advance : 2 * advance;
  }
  if (letter != 0) return 2 * letter;
  if (sign != 0) return sign;
  return any != 0 ? 2 * any : 1;
}

// The height above the baseline that a descriptor tells, or 0. No letters are as low as some
// programs write for Chinese fonts, and nobody could click such a text.
static double GetToldAscent(const qvPDFFontDescriptor* descriptor) {
  // An ascent of 200 is raised to a box top of 880 and gives 0.88, but with a top of 250 it stays
  // under 300 and counts as not told. The box may name its edges in either order.
  if (!descriptor || descriptor->Ascent <= 0) return 0;
  constexpr double least = 300;
  const auto& box = descriptor->FontBBox;
  const double top = box.GetCount() == 4 ? std::max(box[1], box[3]) : 0;
  const double ascent = std::max(descriptor->Ascent, top);
  return ascent < least ? 0 : ascent / 1000;
}

float qvPDFFont::GetAscent() const {
  const double told = GetToldAscent(GetDescendant().FontDescriptor.Get());
  if (told > 0) return static_cast<float>(told);
  const auto& face = GetFace();
  if (!face) return GetBoxEdge(3);
  // The box of a face has its upper edge last.
  return static_cast<float>(std::max(face->Ascent(), face->BoundingBox().bottom)) /
         static_cast<float>(face->UnitsPerEm());
}

float qvPDFFont::GetDescent() const {
  const qvPDFFontDescriptor* const descriptor = GetDescendant().FontDescriptor.Get();
  // A descent next to an ascent that wasn't believed isn't believed either. Its sign doesn't
  // matter: -212 and 212 both give 0.212.
  if (descriptor && descriptor->Descent != 0 &&
      (descriptor->Ascent <= 0 || GetToldAscent(descriptor) > 0)) {
    return static_cast<float>(std::fabs(descriptor->Descent) / 1000);
  }
  const auto& face = GetFace();
  if (!face) return std::max(-GetBoxEdge(1), 0.0f);
  return static_cast<float>(std::abs(face->Descent())) / static_cast<float>(face->UnitsPerEm());
}

static bool NameHas(const std::string& name, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(
      words, [&](std::string_view word) { return FindIgnoringCase(name, word) != name.npos; });
}

// Typesetting systems that give fonts a number for a name add the style to it:
// "AdvOT6c1def61.BI+20".
static bool HasMarkOfStyle(std::string_view name, char mark) {
  const std::size_t dot = name.rfind('.');
  if (dot == name.npos) return false;
  // Without a plus sign the count is huge, and substr stops at the end of the name.
  const std::string_view style = name.substr(dot + 1, name.find('+', dot) - dot - 1);
  return (style == "B" || style == "I" || style == "BI") && style.find(mark) != style.npos;
}

// "Medi" and "Demi" are the bold faces of their families, and "Medium" is none. "-BdCn" is "bold
// condensed".
static bool HasNameOfBoldFace(const std::string& name) {
  const auto has_word = [&](std::string_view word) {
    // Looks at the last place, minding the case: "FooDemi" and "FooDemiCond" pass, while
    // "FooDemies" has a small letter after the word and doesn't.
    const std::size_t start = name.rfind(word);
    if (start == name.npos) return false;
    const std::size_t end = start + word.size();
    return end == name.size() || (name[end] < 'a' || name[end] > 'z');
  };
  // npos + 1 is 0, so 0 means that the name has no hyphen; the short words below count right after
  // a hyphen alone.
  const std::size_t style = name.rfind('-') + 1;
  const auto is_style = [&](std::string_view word) {
    return FindIgnoringCase(std::string_view(name).substr(style), word) == 0;
  };
  return NameHas(name, {"bold", "black", "heavy", "cmbx", "sfbx"}) || has_word("Demi") ||
         HasMarkOfStyle(name, 'B') ||
         (style > 0 && (is_style("demi") || is_style("bd") || is_style("blk") || is_style("hv") ||
                        (is_style("medi") && !is_style("medium"))));
}

// Some producers force faces to be bold that they say to be thin, or whose programs are regular.
static bool IsForcedBold(qvPDFFontDescriptor& descriptor) {
  constexpr double thickest_of_regular = 99;
  if (!descriptor.Has(qvPDFFontDescriptor::ForceBold)) return false;
  // A StemV of 0 says nothing, but one above 0 and up to 99 overrules the flag.
  if (descriptor.StemV > 0 && descriptor.StemV <= thickest_of_regular) return false;
  // Just a program in FontFile2 is asked; without one the flag stands.
  const auto face = descriptor.FontFile2.IsEmpty() ? nullptr : descriptor.GetFace();
  return !face || face->IsBold();
}

bool qvPDFFont::IsBold() const {
  // The name goes first and suffices; otherwise a weight of 600 or more counts, or a flag that
  // IsForcedBold believes.
  if (HasNameOfBoldFace(GetBaseName())) return true;
  qvPDFFontDescriptor* const descriptor = GetDescendant().FontDescriptor.Get();
  return descriptor && (descriptor->FontWeight >= 600 || IsForcedBold(*descriptor));
}

bool qvPDFFont::IsItalic() const {
  // One sign is enough, be it the flag, the angle or the name.
  const qvPDFFontDescriptor* const descriptor = GetDescendant().FontDescriptor.Get();
  return (descriptor &&
          (descriptor->Has(qvPDFFontDescriptor::Italic) || descriptor->ItalicAngle != 0)) ||
         NameHas(GetBaseName(), {"italic", "oblique", "cmti", "cmsl", "cmmi", "cmbxti"}) ||
         HasMarkOfStyle(GetBaseName(), 'I');
}
