/*
 * Gives PostScript jobs operators that fill CMaps, put rearranged fonts together, read the data of
 * CID fonts and change bitmap fonts. They take their operands from the stack, and many work on the
 * current dictionary, so the job has to open the right one first. Mappings come in blocks: the
 * opening operator notes the height of the stack in the code map, and the closing one reads what
 * was pushed since. A rearranged font stays on the dictionary stack until its last operator hands
 * it to `composefont`.
 */
#include "psinterpreter/fonts/procedure_sets.h"

#include "core/filters/ascii_hex.h"
#include "psinterpreter/execution/resources.h"
#include "psinterpreter/files/file.h"
#include "psinterpreter/fonts/code_map.h"
#include "psinterpreter/fonts/font_directory.h"
#include "psinterpreter/objects/conversions.h"

namespace {

// ---- CMaps

// Rearranged fonts have mappings without a `begincmap`.
psCodeMap& CurrentCodeMap(psInterpreter& ps) {
  psCodeMap* const map = psCodeMap::Of(ps.CurrentDict());
  return map ? *map : psCodeMap::MakeFor(ps.CurrentDict());
}

void BeginCMap(psInterpreter& ps) {
  psCodeMap::MakeFor(ps.CurrentDict());
}

void EndCMap(psInterpreter&) {}

void UseCMap(psInterpreter& ps) {
  if (const psCodeMap* const other = psCodeMap::Of(psFindCMap(ps, ps.Pop())))
    CurrentCodeMap(ps).Use(*other);
}

void UseFont(psInterpreter& ps) {
  // AddMapping puts this number into the mappings that follow, so it has to come before their
  // block ends.
  CurrentCodeMap(ps).current_font = ps.PopInteger();
}

// Jobs miscount, so what lies on the stack at the end of the block counts.
void BeginBlock(psInterpreter& ps) {
  ps.PopInteger();
  CurrentCodeMap(ps).block_start = ps.Count();
}

// Reads a string as one big-endian number: the bytes 81 and 40 (hexadecimal) give 0x8140. Of more
// than four bytes the last four count, as the others are shifted out.
std::uint32_t CodeOfOperand(const psObject& operand) {
  if (operand.IsNumber()) return static_cast<std::uint32_t>(operand.AsInteger());
  std::uint32_t code = 0;
  for (const std::uint8_t byte : operand.AsBytes())
    code = code << 8 | byte;
  return code;
}

void AddMapping(psCodeMap& map, psCodeMap::Part part, psCodeMap::Range range, const psObject& to) {
  const bool is_name = to.Is(psType::Name);
  range.first = {map.current_font, is_name ? 0 : CodeOfOperand(to),
                 is_name ? to.AsName() : nullptr};
  map.Add(part, range);
}

template <psCodeMap::Part part, bool has_ranges>
void EndBlock(psInterpreter& ps) {
  // The code, a high end for ranges, and a target except in code spaces: 2 operands for a code
  // space or a single code, 3 for a range.
  constexpr std::size_t size = 1 + has_ranges + (part != psCodeMap::CodeSpaces);
  psCodeMap& map = CurrentCodeMap(ps);
  // When the stack has sunk below the start of the block, the minimum keeps the unsigned
  // difference at 0: start 5 and height 3 give 3 - 3.
  const std::size_t count = ps.Count() - std::min(map.block_start, ps.Count());
  if (count % size != 0) psThrow(psErrorCode::RangeCheck);
  for (auto entry = ps.Operands(count); !entry.empty(); entry = entry.subspan(size)) {
    const auto length = static_cast<int>(entry[0].AsBytes().size());
    if (length < 1 || length > 4) psThrow(psErrorCode::RangeCheck);
    // Without ranges the index is 0, so the one code is both ends.
    psCodeMap::Range range{length, CodeOfOperand(entry[0]), CodeOfOperand(entry[has_ranges])};
    const psObject& to = entry[size - 1];
    if (part == psCodeMap::CodeSpaces) {
      map.Add(part, range);
    } else if (to.Is(psType::Array)) {
      // The targets go to consecutive codes, each as a range of one. The codes 1 to 3 with [/a /b
      // /c] map 1 to a, 2 to b and 3 to c. The length of the array decides how many, not the given
      // high end.
      for (const psObject& one : to.AsArray()) {
        range.high = range.low;
        AddMapping(map, part, range, one);
        ++range.low;
      }
    } else {
      AddMapping(map, part, range, to);
    }
  }
  ps.Drop(count);
}

// ---- Rearranged fonts: the glyphs of a template, and of other fonts for some of its codes

void BeginRearrangedFont(psInterpreter& ps) {
  if (!ps.TopIs(psType::Array)) std::swap(ps.Top(0), ps.Top(1));
  const psObject names = ps.Pop(psType::Array);
  std::vector<psObject> fonts;
  for (const psObject& name : names.AsArray())
    fonts.push_back(name.Is(psType::Dict) ? name : psObject::Dict(&psFonts::Of(ps).FindFont(name)));
  if (fonts.empty()) psThrow(psErrorCode::RangeCheck);
  psDict& cmap = ps.Memory().NewDict(4);
  cmap.Put("rearrangedfontName", ps.Pop());
  cmap.Put("rearrangedfontArray", ps.Memory().NewArray(fonts));
  ps.Begin(cmap);
  // The first font is the template. Its mappings are the start, and those that the job adds go
  // into the map of the new dictionary, which is the current one now.
  const psDict* const model = fonts[0].AsDict().FindDict("CMap");
  psCodeMap& codes = CurrentCodeMap(ps);
  if (const psCodeMap* const map = model ? psCodeMap::Of(*model) : nullptr) {
    codes.Use(*map);
  } else {
    // A simple template: bytes that stand for themselves.
    for (const psCodeMap::Part part : {psCodeMap::CodeSpaces, psCodeMap::Mappings})
      codes.Add(part, {.length = 1, .low = 0, .high = 255});
  }
}

void BeginUseMatrix(psInterpreter& ps) {
  ps.CurrentDict().Put("usematrixIndex", ps.Pop(psType::Integer));
}

void EndUseMatrix(psInterpreter& ps) {
  const qvMatrix matrix = psToMatrix(ps.Pop());
  const auto fonts = ps.CurrentDict().Find("rearrangedfontArray", psType::Array);
  if (!fonts) return;
  // The interval shares its element with the array, as with `getinterval`, so setting it replaces
  // the font in the array. Without an index it is the template, at 0.
  const psObject place = fonts->Interval(ps.CurrentDict().GetInteger("usematrixIndex", 0), 1);
  place.Set(0, psObject::Dict(&psFonts::Of(ps).MakeFont(place.AsArray()[0].AsDict(), matrix)));
}

void EndRearrangedFont(psInterpreter& ps) {
  psDict& cmap = ps.CurrentDict();
  const psObject fonts = cmap.Get("rearrangedfontArray");
  const psObject model = fonts.Interval(0, 1).AsArray()[0];
  // A composite template gives way to its first descendant, because its mappings were already
  // taken over at the beginning.
  if (const auto parts = model.AsDict().Find("FDepVector", psType::Array))
    fonts.Set(0, parts->Interval(0, 1).AsArray()[0]);
  ps.End();
  ps.Push(cmap.Get("rearrangedfontName"));
  ps.Push(cmap);
  ps.Push(fonts);
  ps.Call(ps.Dicts().systemdict->Get("composefont"));
  // `composefont` leaves the new font, which the job doesn't expect on the stack.
  ps.Drop(1);
}

// ---- The data of fonts

void ReadHexadecimalData(psFile& file, std::span<std::uint8_t> bytes) {
  ASCIIHexDecoder decoder;
  Bytes decoded;
  // The decoder may hold half a byte from the last round, hence the odd number. With 3 bytes
  // missing it gets 5 digits, which make 2 bytes and a half; the next round asks for 1 digit and
  // is done, with nothing read of what follows.
  while (decoded.size() < bytes.size() && !decoder.Ended()) {
    // No more digits than are surely missing.
    const std::size_t wanted = 2 * (bytes.size() - decoded.size()) - 1;
    const ByteView digits = file.Available(wanted);
    if (digits.empty()) break;
    file.Consume(decoder.Decode(digits.first(std::min(digits.size(), wanted)), decoded, wanted));
  }
  if (decoded.size() != bytes.size()) psThrow(psErrorCode::IOError);
  std::ranges::copy(decoded, bytes.begin());
}

// In strings that are not too long.
psObject ReadFontData(psInterpreter& ps, std::int64_t length, bool is_hexadecimal) {
  constexpr std::int64_t longest = 1 << 22;
  if (length < 0) psThrow(psErrorCode::RangeCheck);
  psFile& file = ps.CurrentFile().AsFile();
  std::vector<psObject> strings;
  // 5,000,000 bytes become a string of 4,194,304 and one of 805,696. A length of 0 makes no
  // string, and the result is an empty array.
  for (; length > 0; length -= longest) {
    const auto bytes =
        strings.emplace_back(ps.Memory().NewString(std::min(length, longest))).AsBytes();
    if (is_hexadecimal) {
      ReadHexadecimalData(file, bytes);
    } else if (file.Read(bytes) != bytes.size()) {
      psThrow(psErrorCode::IOError);
    }
  }
  // The closing `>` isn't counted in the length. Left in the file, it would be the next thing the
  // interpreter reads.
  while (is_hexadecimal && file.Peek() >= 0 && qvIsBlank(static_cast<std::uint8_t>(file.Peek())))
    file.Read();
  if (is_hexadecimal && file.Peek() == '>') file.Read();
  return strings.size() == 1 ? strings[0] : ps.Memory().NewArray(strings);
}

// It also ends the font's dictionary and that of the procedure set.
void StartCIDFontData(psInterpreter& ps) {
  const std::int32_t length = ps.PopInteger();
  const psObject form = ps.Pop(psType::String);
  if (!form.Spells("Hex") && !form.Spells("Binary")) psThrow(psErrorCode::RangeCheck);
  psDict& font = ps.CurrentDict();
  // The data has to be in the dictionary before the font is defined, and both before `End` takes
  // it off the dictionary stack.
  font.Put("GlyphData", ReadFontData(ps, length, form.Spells("Hex")));
  psFonts::Of(ps).DefineFont(font.Get("CIDFontName"), font);
  ps.End();
  ps.End();
}

// The data would run as program otherwise. A name may stand above its length.
void SkipFontSet(psInterpreter& ps) {
  psFile& file = ps.CurrentFile().AsFile();
  std::int64_t left = ps.Top(ps.TopIs(psType::Name) ? 1 : 0).AsInteger();
  while (left > 0) {
    const auto wanted = std::min(static_cast<std::size_t>(left), psFile::plenty);
    const std::size_t count = std::min(file.Available(wanted).size(), wanted);
    if (count == 0) break;
    file.Consume(count);
    left -= static_cast<std::int64_t>(count);
  }
  // The font set isn't defined, so the job gets an error, but the file stands behind the data by
  // now.
  psThrowNotImplemented();
}

// ---- Bitmap fonts

void AddGlyph(psInterpreter& ps) {
  psDict& font = ps.PopDict();
  const psObject cid = ps.Pop(psType::Integer);
  const psObject bitmap = ps.Pop(psType::String);
  const std::vector<double> metrics = psNumbers(ps.Pop());
  if (metrics.size() != 6 && metrics.size() != 10) psThrow(psErrorCode::RangeCheck);
  // What is made below has to lie in the same kind of memory as the font, because a global
  // dictionary may not refer to local objects.
  const psMemory::Area area(ps.Memory(), font.IsGlobal());
  const auto put = [&](std::string_view key, const psObject& value) {
    if (!font.FindDict(key)) font.Put(key, psObject::Dict(&ps.Memory().NewDict()));
    font.FindDict(key)->Put(cid, value);
  };
  // A new string, since a job may use its own again for the next glyph.
  put("T4Bitmaps", ps.Memory().NewString(bitmap.AsText()));
  put("T4Metrics", psNewRealArray(ps.Memory(), metrics));
}

// Scaled copies of the font share the two dictionaries.
void RemoveBitmaps(const psDict& font, std::int32_t first, std::int32_t last) {
  for (psDict* const glyphs : {font.FindDict("T4Bitmaps"), font.FindDict("T4Metrics")}) {
    if (!glyphs) continue;
    for (const psDict::Entry& glyph : glyphs->Entries()) {
      if (glyph.key.AsInteger() >= first && glyph.key.AsInteger() <= last)
        glyphs->Remove(glyph.key);
    }
  }
}

void RemoveGlyphs(psInterpreter& ps) {
  const psDict& font = ps.PopDict();
  // Popped in a statement of its own: the last number lies on top, and C++ doesn't fix the order
  // in which arguments are evaluated.
  const std::int32_t last = ps.PopInteger();
  RemoveBitmaps(font, ps.PopInteger(), last);
}

void RemoveAllGlyphs(psInterpreter& ps) {
  RemoveBitmaps(ps.PopDict(), INT32_MIN, INT32_MAX);
}

// ---- Of internaldict

void RunCompiledCode(psInterpreter& ps) {
  // Takes the operands away and runs nothing. A dictionary on top means one operand more.
  ps.Drop(ps.TopIs(psType::Dict) ? 4 : 3);
}

void SetWeightVector(psInterpreter& ps) {
  const psObject weights = ps.Pop(psType::Array);
  psDict& font = ps.PopDict();
  font.Put("WeightVector", weights);
  // Its glyphs are others from now on.
  font.Remove(ps.Name("FID"));
  psFonts::Of(ps).StateOf(font);
}

void SuperExec(psInterpreter& ps) {
  ps.Schedule(ps.Pop());
}

// The blocks share BeginBlock, because their kind matters at the end, where the template arguments
// give it. `bf` and `cid` blocks go into the same part of the map, `notdef` blocks into another.
constexpr psOperatorEntry cid_operators[] = {
    {"StartData", StartCIDFontData},
    {"begincmap", BeginCMap},
    {"endcmap", EndCMap},
    {"usecmap", UseCMap},
    {"usefont", UseFont},
    {"begincodespacerange", BeginBlock},
    {"endcodespacerange", EndBlock<psCodeMap::CodeSpaces, true>},
    {"beginbfchar", BeginBlock},
    {"endbfchar", EndBlock<psCodeMap::Mappings, false>},
    {"beginbfrange", BeginBlock},
    {"endbfrange", EndBlock<psCodeMap::Mappings, true>},
    {"begincidchar", BeginBlock},
    {"endcidchar", EndBlock<psCodeMap::Mappings, false>},
    {"begincidrange", BeginBlock},
    {"endcidrange", EndBlock<psCodeMap::Mappings, true>},
    {"beginnotdefchar", BeginBlock},
    {"endnotdefchar", EndBlock<psCodeMap::Undefined, false>},
    {"beginnotdefrange", BeginBlock},
    {"endnotdefrange", EndBlock<psCodeMap::Undefined, true>},
    {"beginrearrangedfont", BeginRearrangedFont},
    {"endrearrangedfont", EndRearrangedFont},
    {"beginusematrix", BeginUseMatrix},
    {"endusematrix", EndUseMatrix},
};

constexpr psOperatorEntry font_set_operators[] = {{"StartData", SkipFontSet}};

constexpr psOperatorEntry bitmap_font_operators[] = {
    {"addglyph", AddGlyph},
    {"removeglyphs", RemoveGlyphs},
    {"removeall", RemoveAllGlyphs},
};

constexpr psOperatorEntry internal_font_operators[] = {
    {"CCRun", RunCompiledCode},
    {"setweightvector", SetWeightVector},
    {"superexec", SuperExec},
};

}  // namespace

void psInstallFontProcedureSets(psInterpreter& ps) {
  psInstallProcSet(ps, "CIDInit", cid_operators);
  psInstallProcSet(ps, "FontSetInit", font_set_operators);
  psInstallProcSet(ps, "BitmapFontInit", bitmap_font_operators);
  psFillProcSet(ps, *ps.Dicts().internaldict, internal_font_operators);
}
