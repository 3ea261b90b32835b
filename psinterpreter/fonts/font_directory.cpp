/*
 * Turns dictionaries into fonts, finds fonts by key and builds them from installed faces when a
 * job only names them. DefineFont and OnDefineResource both lead to Enter, which has Prepare
 * complete the dictionary and put a psFontState under "FID", and then lists the font in the font
 * directories. A font with a glyph program also gets a lineage, which its copies and repeated
 * definitions share, so that glyphs taken once are found again. FindFont goes from what is defined
 * to composed names and then to installed fonts.
 */
#include "psinterpreter/fonts/font_directory.h"

#include "fonts/codes/glyph_names.h"
#include "psinterpreter/execution/resources.h"
#include "psinterpreter/fonts/code_map.h"
#include "psinterpreter/fonts/installed_font.h"
#include "psinterpreter/objects/conversions.h"

namespace {

constexpr std::uint64_t bytes_of_a_font = 1024;  // that are kept, before any glyph

const char* FontCategoryOf(const psDict& font) {
  return psFontIsCID(psFontTypeCode(font)) ? "CIDFont" : "Font";
}

// A CID-keyed font without a matrix leaves the scaling to the fonts of its array.
void CompleteCIDFont(psMemory& memory, psDict& font, psFontType type) {
  font.Put("FontType", psObject::Integer(static_cast<int>(type)));
  // Copies that are scaled before the first glyph is added must share them too.
  for (const char* key : {"T4Bitmaps", "T4Metrics", "T4Procs"}) {
    if (type == psFontType::CIDBitmaps && !font.FindDict(key))
      font.Put(key, psObject::Dict(&memory.NewDict()));
  }
  // Ends a second pass as well: the matrix put below is found then, and the parts aren't scaled by
  // 1000 again.
  if (font.Find("FontMatrix", psType::Array)) return;
  font.Put("FontMatrix", psNewMatrix(memory, psFontGetMatrix(font)));
  const auto parts = font.Find("FDArray", psType::Array);
  for (const psObject& part : parts ? parts->AsArray() : std::span<const psObject>()) {
    const qvMatrix matrix = psFontGetMatrix(part.AsDict()).Then(qvMatrix::Scale(1000, 1000));
    part.AsDict().Put("FontMatrix", psNewMatrix(memory, matrix));
  }
}

void CompleteCompositeFont(psDict& font) {
  // Only these have marks in their strings.
  constexpr int by_escape = 3, by_double_escape = 7, by_shift = 8;
  // A font with FMapType 3 and no EscChar gets 255 there, one with FMapType 2 gets 0. Codes that
  // the job has set stay.
  const int type = font.GetInteger("FMapType", 0);
  const bool has_marks = type == by_escape || type == by_double_escape || type == by_shift;
  for (const auto& [key, usual] : {std::pair("EscChar", 255), {"ShiftIn", 15}, {"ShiftOut", 14}}) {
    if (!font.Find(key)) font.Put(key, psObject::Integer(has_marks ? usual : 0));
  }
}

// Drivers make up names for the fonts that they send.
psFontProgramRef FindInstalledTwin(const psDict& font, std::string_view name) {
  if (psFontProgramRef twin = psFindInstalledFont(name, false)) return twin;
  const std::string original = psFontGetOriginalName(font);
  return original.empty() ? nullptr : psFindInstalledFont(original, false);
}

psObject DescribeInstalledFont(psMemory& memory, const psFontProgram::Description& about) {
  psDict& info = memory.NewDict(8);
  info.Put("FamilyName", memory.NewString(about.family));
  info.Put("FullName", memory.NewString(about.name));
  info.Put("Weight", memory.NewString(std::string_view(about.is_bold ? "Bold" : "Regular")));
  info.Put("ItalicAngle", psObject::Integer(static_cast<int>(about.italic_angle)));
  info.Put("isFixedPitch", psObject::Boolean(about.is_fixed_pitch));
  info.Put("UnderlinePosition", psObject::Integer(-100));
  info.Put("UnderlineThickness", psObject::Integer(50));
  return psObject::Dict(&info);
}

// Whatever its file is, it looks like the Type 1 font of a printer, which jobs count on. Only its
// glyphs are numbers.
psDict& NewStandardFontDict(psInterpreter& ps, const psObject& name,
                            const psFontProgram::Description& about) {
  psMemory& memory = ps.Memory();
  const auto listed = psListInstalledGlyphs(*about.face);
  psDict& glyphs = memory.NewDict(std::ssize(listed));
  // An integer here tells LoadNamed to take the glyph from the installed face instead of running a
  // char string.
  for (const auto& [glyph, number] : listed)
    glyphs.Put(glyph, psObject::Integer(static_cast<std::int32_t>(number)));
  // With 2048 units per em, 1434 becomes 1434 * 1000 / 2048, rounded to 700, which fits the matrix
  // of 0.001.
  const auto edge = [&](int units) {
    return psObject::Integer(MulDiv(units, 1000, about.units_per_em));
  };
  const qvRect box = about.face->BoundingBox();
  // Judged by the glyphs that are listed: "A" means letters, "a191" dingbats, and what has neither
  // gets the encoding of symbols.
  const char* const encoding = glyphs.Find("A")      ? "StandardEncoding"
                               : glyphs.Find("a191") ? "ZapfEncoding"
                                                     : "SymbolEncoding";
  psDict& font = memory.NewDict(16);
  font.Put("FontType", psObject::Integer(1));
  font.Put("FontName", name);
  font.Put("FontMatrix", psNewMatrix(memory, qvMatrix::Scale(0.001, 0.001)));
  font.Put("FontBBox",
           memory.NewArray({edge(box.left), edge(box.top), edge(box.right), edge(box.bottom)}));
  font.Put("FontInfo", DescribeInstalledFont(memory, about));
  font.Put("PaintType", psObject::Integer(0));
  font.Put("Encoding", ps.Dicts().systemdict->Get(encoding));
  font.Put("CharStrings", psObject::Dict(&glyphs));
  font.Put("Private", psObject::Dict(&memory.NewDict(1)));
  return font;
}

}  // namespace

// ---- Defining

std::shared_ptr<psFontLineage> psFonts::FindLineage(const psDict& font, std::string_view key) {
  ps_.CheckTime();
  // The hash tells whether a copy still draws like its original. After a change of subroutines or
  // weights it differs, and outlines made with the old ones must not be shared.
  const std::uint64_t support = psHashGlyphSupport(font);
  for (const psDict* holder : {&font, static_cast<const psDict*>(font.FindDict("Private"))}) {
    const psFontState* const original =
        holder ? psFindFontState(*holder, "Implementation") : nullptr;
    if (original && original->lineage && original->lineage->support == support)
      return original->lineage;
  }
  psFontProgram::Description about = psDescribeFont(font, key);
  // A new key makes an empty slot here, which is filled through the reference. With the glyphs
  // hashed too, two subsets of one name get lineages of their own.
  auto& lineage = lineages_[{about.name, support, psHashGlyphs(font)}];
  if (lineage) return lineage;
  charge.Add(bytes_of_a_font);
  lineage = std::make_shared<psFontLineage>();
  lineage->support = support;
  if (ps_.Settings().use_system_fonts && !psFontIsCID(psFontTypeCode(font)))
    lineage->installed = FindInstalledTwin(font, about.name);
  // Comes last, as it moves `about` away, whose name the search above still reads.
  lineage->own = std::make_shared<psFontProgram>(std::move(about));
  return lineage;
}

void psFonts::Prepare(psDict& font, std::string_view key) {
  using enum psFontType;
  // A copy brings the "FID" of its original, whose `defined` is another dictionary, so it gets a
  // state of its own. The same dictionary defined again ends here.
  if (const psFontState* state = psFindFontState(font, "FID"); state && state->defined == &font)
    return;
  // What is put into a global font must be global too, since global objects may not refer to local
  // ones.
  const psMemory::Area area(ps_.Memory(), font.IsGlobal());
  const psFontType type = psFontTypeCode(font);
  if (psFontIsCID(type)) CompleteCIDFont(ps_.Memory(), font, type);
  if (type == Composite) CompleteCompositeFont(font);
  psFontState& state = ps_.Memory().New<psFontState>();
  state.defined = &font;
  const bool has_program = type == Type1 || type == Type2 || type == TrueType ||
                           type == CIDOutlines || type == CIDTrueType;
  // Has to run before "Implementation" is put below: it reads the state of the original there.
  // Fonts without a program keep a null lineage, and psGlyphLoader refuses them.
  if (has_program) state.lineage = FindLineage(font, key);
  const psObject id = psObject::Holding(psType::FontId, &state);
  font.Put("FID", id);
  if (has_program) font.Put("Implementation", id);
}

psFontState& psFonts::StateOf(psDict& font) {
  // A scaled copy that was never defined still has the state of its original and works with that.
  // Otherwise Prepare puts one, so the last lookup can't be null.
  if (psFontState* const state = psFindFontState(font, "FID")) return *state;
  Prepare(font, {});
  return *psFindFontState(font, "FID");
}

void psFonts::Enter(const psObject& key, psDict& font) {
  const std::string text = psObjectToText(key);
  Prepare(font, text);
  if (psFontGetName(font).empty()) {
    const std::string number = std::to_string(++nameless_fonts_);
    // Pads the number to three digits: the seventh font without a name, under the key F, is F007,
    // and number 1234 gives F1234.
    font.Put(
        "FontName",
        ps_.Name(text + std::string(3 - std::min<std::size_t>(number.size(), 3), '0') + number));
  }
  if (font.Access() == psAccess::Unlimited) font.SetAccess(psAccess::ReadOnly);
  if (psFontIsCID(psFontTypeCode(font))) return;
  ps_.Dicts().font_directory->Put(key, psObject::Dict(&font));
  if (font.IsGlobal() && ps_.Memory().IsGlobal())
    ps_.Dicts().global_font_directory->Put(key, psObject::Dict(&font));
}

void psFonts::DefineFont(const psObject& key, psDict& font) {
  const psMemory::Area area(ps_.Memory(), font.IsGlobal() && ps_.Memory().IsGlobal());
  // OnDefineResource calls Enter as well, so it must bear a second run for one font: the state and
  // the name are found then.
  Enter(key, font);
  psDefineResource(ps_, FontCategoryOf(font), key, psObject::Dict(&font));
}

void psFonts::UndefineFont(const psObject& key) {
  if (const psDict* const font = FindExistingFont(key))
    psUndefineResource(ps_, FontCategoryOf(*font), key);
  OnUndefineResource("Font", key);
}

psDict& psFonts::MakeFont(psDict& font, const qvMatrix& matrix) {
  psMemory& memory = ps_.Memory();
  const psMemory::Area area(memory, font.IsGlobal());
  // Before the copy is made, so that both have the same "FID" and share their glyphs.
  StateOf(font);
  const auto scaled_by = font.Find("ScaleMatrix", psType::Array);
  psDict& copy = font.Copy();
  // A font of 0.001 scaled by 12 and then by 2 has 0.024 here and 24 in "ScaleMatrix", while
  // "OrigFont" stays the first font.
  copy.Put("FontMatrix", psNewMatrix(memory, psFontGetMatrix(font).Then(matrix)));
  copy.Put("ScaleMatrix",
           psNewMatrix(memory, scaled_by ? psToMatrix(*scaled_by).Then(matrix) : matrix));
  if (!font.Find("OrigFont")) copy.Put("OrigFont", psObject::Dict(&font));
  copy.SetAccess(psAccess::ReadOnly);
  return copy;
}

// ---- Finding

psDict* psFonts::FindExistingFont(const psObject& key) {
  // Resources win over an entry that only stands in the font directory, and a CID font comes last.
  // What isn't a dictionary counts as not found.
  std::optional<psObject> font = psFindResource(ps_, "Font", key);
  if (const psObject* listed = ps_.Dicts().font_directory->Find(key); !font && listed)
    font = *listed;
  if (!font) font = psFindResource(ps_, "CIDFont", key);
  return font && font->Is(psType::Dict) ? &font->AsDict() : nullptr;
}

psDict& psFonts::FindFont(const psObject& key) {
  psDict* font = FindExistingFont(key);
  // Must come before the installed fonts, which may answer a name with a replacement.
  if (!font) font = ComposeNamedFont(key);
  if (!font) font = LoadInstalledFont(key, true);
  if (!font) psThrow(psErrorCode::InvalidFont, "No font is installed.");
  return *font;
}

// "Ryumin-Light-RKSJ-H": printers have their Asian fonts under the names of font and CMap together.
psDict* psFonts::ComposeNamedFont(const psObject& key) {
  const std::string name = psObjectToText(key);
  // From left to right, so that the longest CMap name wins: "Ryumin-Light-90ms-RKSJ-H" gives
  // "Light-90ms-RKSJ-H", which is no CMap, then "90ms-RKSJ-H", before "RKSJ-H" is tried.
  for (std::size_t end = name.find('-'); end != name.npos; end = name.find('-', end + 1)) {
    const std::string cmap = name.substr(end + 1);
    // Many other fonts end in a single letter.
    if (cmap.find('-') == cmap.npos || !qvCMap::Find(cmap)) continue;
    ps_.Push(key);
    ps_.Push(ps_.Name(cmap));
    ps_.Push(ps_.Memory().NewArray({ps_.Name(name.substr(0, end))}));
    ps_.Call(ps_.Dicts().systemdict->Get("composefont"));
    return &ps_.PopDict();
  }
  return nullptr;
}

// In global memory, so that it is one font for all pages.
psDict* psFonts::LoadInstalledFont(const psObject& key, bool may_replace) {
  const std::string name = psObjectToText(key);
  const psFontProgramRef found = psFindInstalledFont(name, may_replace);
  if (!found) return nullptr;
  const psMemory::Area area(ps_.Memory(), true);
  psDict& font = NewStandardFontDict(ps_, ps_.Name(name), found->Describe());
  DefineFont(key, font);
  psFontLineage& lineage = *StateOf(font).lineage;
  if (!lineage.installed) lineage.installed = found;
  // Reported and reset by the first psGlyphLoader for this lineage, so a font that is never shown
  // isn't reported.
  lineage.is_unreported_replacement = found->Describe().is_replacement;
  // Some jobs copy only the keys that they know.
  font.FindDict("Private")->Put("Implementation", font.Get("FID"));
  return &font;
}

// ---- As resources

psObject psFonts::OnDefineResource(std::string_view category, const psObject& key,
                                   const psObject& instance) {
  if (category == "Font" || category == "CIDFont") Enter(key, instance.AsDict());
  return instance;
}

void psFonts::OnUndefineResource(std::string_view category, const psObject& key) {
  if (category != "Font") return;
  ps_.Dicts().font_directory->Remove(key);
  ps_.Dicts().global_font_directory->Remove(key);
}

std::optional<psObject> psFonts::LoadResource(std::string_view category, const psObject& key) {
  // No replacement here: a name that isn't installed must stay unknown, so that FindFont goes on
  // to composed names.
  psDict* const loaded = !key.IsText()        ? nullptr
                         : category == "Font" ? LoadInstalledFont(key, false)
                         : category == "CMap" ? psLoadPublishedCMap(ps_, key.AsText())
                                              : nullptr;
  return loaded ? std::optional(psObject::Dict(loaded)) : std::nullopt;
}

bool psFonts::CanLoadResource(std::string_view category, const psObject& key) {
  if (!key.IsText()) return false;
  if (category == "CMap") return qvCMap::Find(key.AsText()) != nullptr;
  return category == "Font" && psFindInstalledFont(key.AsText(), false);
}

// Has to run before installed fonts are loaded, since NewStandardFontDict takes "Encoding" from
// systemdict. Each table named here must be one that qvFindEncoding knows.
void psInstallEncodings(psInterpreter& ps) {
  constexpr std::pair<std::string_view, std::string_view> encodings[] = {
      {"StandardEncoding", "StandardEncoding"},
      {"ISOLatin1Encoding", "ISOLatin1Encoding"},
      {"CEEncoding", "CEEncoding"},
      {"WindowsEncoding", "WinAnsiEncoding"},
      {"SymbolEncoding", "Symbol"},
      {"ZapfEncoding", "ZapfDingbats"}};
  for (const auto& [name, table] : encodings) {
    std::vector<psObject> names;
    for (const std::string_view glyph : *qvFindEncoding(table))
      names.push_back(ps.Name(glyph.empty() ? ".notdef" : glyph));
    const psObject encoding = ps.Memory().NewArray(names).WithAccess(psAccess::ReadOnly);
    ps.Dicts().systemdict->Put(name, encoding);
    psDefineResource(ps, "Encoding", ps.Name(name), encoding);
  }
}
