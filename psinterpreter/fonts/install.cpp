// The operators that define, find, transform and select fonts.
#include "psinterpreter/execution/resources.h"
#include "psinterpreter/fonts/code_map.h"
#include "psinterpreter/fonts/font_directory.h"
#include "psinterpreter/fonts/glyph_loader.h"
#include "psinterpreter/fonts/joined_fonts.h"
#include "psinterpreter/fonts/procedure_sets.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/text/show_operators.h"

namespace {

// The font lies on top of the stack with its key below it, so the dictionary is popped first. For
// the two keys tested here, the job's dictionary is dropped, and the font found in its place is
// both defined under the key and pushed as the result.
void DefineFont(psInterpreter& ps) {
  psFonts& fonts = psFonts::Of(ps);
  psDict* font = &ps.PopDict();
  const psObject key = ps.Pop();
  // These two only imitate other fonts.
  if (key.Spells("AdobeSansMM")) font = &fonts.FindFont(ps.Name("Arial"));
  if (key.Spells("AdobeSerifMM")) font = &fonts.FindFont(ps.Name("Times New Roman"));
  fonts.DefineFont(key, *font);
  ps.Push(*font);
}

void UndefineFont(psInterpreter& ps) {
  psFonts::Of(ps).UndefineFont(ps.Pop());
}

void FindFont(psInterpreter& ps) {
  ps.Push(psFonts::Of(ps).FindFont(ps.Pop()));
}

void FindEncoding(psInterpreter& ps) {
  const std::optional<psObject> encoding = psFindResource(ps, "Encoding", ps.Pop());
  if (!encoding) psThrow(psErrorCode::UndefinedResource);
  ps.Push(*encoding);
}

void SharedFontDirectory(psInterpreter& ps) {
  ps.Push(*ps.Dicts().global_font_directory);
}

void MakeFont(psInterpreter& ps) {
  // Popped in a statement of its own, because the matrix lies above the font and C++ doesn't fix
  // the order in which the arguments of one call are evaluated.
  const qvMatrix matrix = psToMatrix(ps.Pop());
  ps.Push(psFonts::Of(ps).MakeFont(ps.PopDict(), matrix));
}

void ScaleFont(psInterpreter& ps) {
  const double scale = ps.PopNumber();
  ps.Push(psFonts::Of(ps).MakeFont(ps.PopDict(), qvMatrix::Scale(scale, scale)));
}

void SetFont(psInterpreter& ps) {
  ps.GState().font = ps.Pop(psType::Dict);
  // RootFont falls back to the current font while this is null. Without the reset, `rootfont`
  // could still give the root of a font that was selected earlier.
  ps.GState().root_font = {};
}

void SelectFont(psInterpreter& ps) {
  const psObject size = ps.Pop();
  // A number scales both axes alike, so 12 gives [12 0 0 12 0 0]; any other operand has to convert
  // to a matrix. With the size already popped, the key is on top, where `findfont` expects it.
  const qvMatrix matrix =
      size.IsNumber() ? qvMatrix::Scale(size.AsNumber(), size.AsNumber()) : psToMatrix(size);
  // Jobs define their own.
  if (!ps.Top().Is(psType::Dict)) ps.Call(ps.Name("findfont").Executable());
  // By now the top is a dictionary, either the job's operand or the result of `findfont`. The
  // transformed font goes through the stack because SetFont pops its operand from there.
  ps.Push(psFonts::Of(ps).MakeFont(ps.PopDict(), matrix));
  SetFont(ps);
}

psObject NewEmptyFontBox(psMemory& memory) {
  // By PostScript convention, a box of four zeros tells nothing about the real extent of the
  // glyphs.
  const psObject zero = psObject::Integer(0);
  return memory.NewArray({zero, zero, zero, zero});
}

psObject NewEmptyFontInfo(psMemory& memory) {
  psDict& info = memory.NewDict(3);
  info.Put("FamilyName", memory.NewString(std::string_view()));
  info.Put("FullName", memory.NewString(std::string_view()));
  info.Put("ItalicAngle", psObject::Integer(0));
  return psObject::Dict(&info);
}

// Before the first `setfont` it is a font without glyphs, which a job can keep and set again.
void CurrentFont(psInterpreter& ps) {
  if (!ps.GState().font.IsNull()) return ps.Push(ps.GState().font);
  // This font isn't stored in the graphics state, so each call before the first `setfont` makes
  // another dictionary.
  psDict& font = ps.Memory().NewDict(8);
  font.Put("FontName", ps.Name("NullFont"));
  font.Put("FontType", psObject::Integer(3));
  font.Put("FontMatrix", psNewMatrix(ps.Memory(), {}));
  font.Put("FontBBox", NewEmptyFontBox(ps.Memory()));
  font.Put("Encoding", ps.Dicts().systemdict->Get("StandardEncoding"));
  psFonts::Of(ps).StateOf(font);
  ps.Push(font);
}

void RootFont(psInterpreter& ps) {
  ps.GState().root_font.IsNull() ? CurrentFont(ps) : ps.Push(ps.GState().root_font);
}

// A dictionary is taken as it is, and a name is first looked up as a CIDFont resource. If that
// fails, the CMap decides: with a known character collection a CID-keyed font is made up under the
// name, otherwise the ordinary font search has to answer.
psDict& FindDescendant(psInterpreter& ps, const psObject& font, const psDict& cmap) {
  if (font.Is(psType::Dict)) return font.AsDict();
  if (const auto cid_font = psFindResource(ps, "CIDFont", font)) return cid_font->AsDict();
  const psDict* const collection = cmap.FindDict("CIDSystemInfo");
  if (!collection || !psFindCharacterCollection(*collection)) return psFonts::Of(ps).FindFont(font);
  // One that printers have. It gets its glyphs from an installed face.
  const psMemory::Area area(ps.Memory(), true);
  psDict& named = ps.Memory().NewDict(8);
  named.Put("CIDFontName", font);
  named.Put("CIDFontType", psObject::Integer(0));
  // Taking the collection from the CMap makes the CIDs that it yields mean the same characters in
  // this font. It is a copy, so that the font and the CMap don't share one dictionary.
  named.Put("CIDSystemInfo", psObject::Dict(&collection->Copy()));
  psFonts::Of(ps).DefineFont(font, named);
  return named;
}

void ComposeFont(psInterpreter& ps) {
  const psObject names = ps.Pop(psType::Array);
  psDict& cmap = psFindCMap(ps, ps.Pop());
  const psObject key = ps.Pop();
  std::vector<psObject> descendants, numbers;
  for (const psObject& name : names.AsArray()) {
    // Each number is the place of its descendant, since the size is read before the push: three
    // fonts give the Encoding [0 1 2].
    numbers.push_back(psObject::Integer(static_cast<std::int32_t>(numbers.size())));
    descendants.push_back(psObject::Dict(&FindDescendant(ps, name, cmap)));
  }
  psDict* const known = key.IsText() ? psFonts::Of(ps).FindExistingFont(key) : nullptr;
  // When the new descendants only add to those of a font already known by this key, that font is
  // extended and returned, and nothing is defined. Otherwise a new font is built below and defined
  // under the same key.
  if (known && psJoinFonts(ps, *known, cmap, descendants)) return ps.Push(*known);
  psMemory& memory = ps.Memory();
  psDict& font = memory.NewDict(10);
  font.Put("FontType", psObject::Integer(0));
  font.Put("FMapType", psObject::Integer(9));
  if (key.IsText()) font.Put("FontName", ps.Name(key.AsText()));
  font.Put("FontMatrix", psNewMatrix(memory, {}));
  font.Put("FontBBox", NewEmptyFontBox(memory));
  font.Put("FontInfo", NewEmptyFontInfo(memory));
  font.Put("PaintType", psObject::Integer(0));
  font.Put("CMap", psObject::Dict(&cmap));
  font.Put("WMode", psObject::Integer(cmap.GetInteger("WMode", 0)));
  // psJoinFonts reads this array and the "CMap" entry back when the key is composed again; a font
  // that lacks either can't be extended.
  font.Put("FDepVector", memory.NewArray(descendants));
  font.Put("Encoding", memory.NewArray(numbers));
  psFonts::Of(ps).DefineFont(key, font);
  ps.Push(font);
}

constexpr psOperatorEntry font_operators[] = {
    {"composefont", ComposeFont},
    {"currentfont", CurrentFont},
    {"definefont", DefineFont},
    {"findencoding", FindEncoding},
    {"findfont", FindFont},
    {"makefont", MakeFont},
    {"rootfont", RootFont},
    {"scalefont", ScaleFont},
    {"selectfont", SelectFont},
    {"setfont", SetFont},
    {"SharedFontDirectory", SharedFontDirectory},
    {"undefinefont", UndefineFont},
};

}  // namespace

void psInstallFonts(psInterpreter& ps) {
  // This has to exist before an operator runs, as the handlers reach it through psFonts::Of.
  ps.fonts = std::make_unique<psFonts>(ps);
  ps.DefineOperators(*ps.Dicts().systemdict, font_operators);
  ps.DefineOperators(*ps.Dicts().systemdict, psShowOperators());
  // A calculator has the operators defined above, but goes without the encodings and procedure
  // sets.
  if (ps.Mode() == psMode::Calculator) return;
  psInstallEncodings(ps);
  psInstallFontProcedureSets(ps);
}
