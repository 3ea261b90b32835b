/*
 * Finds the glyph that a code, name or CID stands for and keeps it in a psFontProgram, from char
 * strings, TrueType data or an installed face. Load is the way in: it goes to LoadNamed or
 * LoadCID, these call one of the Take methods, and ApplyMetrics has the last word on width and
 * origin. New glyphs of the font itself go through Keep, which charges their memory and finds
 * their text. When a job has changed a glyph, BeginAnotherProgram gives the state a new lineage,
 * so that what was shown before stays as it was.
 */
#include "psinterpreter/fonts/glyph_loader.h"

#include <algorithm>

#include "fonts/codes/cmap.h"
#include "fonts/codes/glyph_names.h"
#include "platform/text.h"
#include "psinterpreter/fonts/installed_font.h"
#include "psinterpreter/objects/conversions.h"

namespace {

constexpr std::uint64_t bytes_of_a_glyph = 512;  // beside its data, with what a client keeps
constexpr std::uint32_t last_cid = 65535;

[[noreturn]] void RefuseFont() {
  psThrow(psErrorCode::InvalidFont, "The font program can't be read.");
}

// Of a string, or of an array of strings that follow one another. Shorter where they end.
Bytes ReadOfStrings(const psObject* strings, std::uint64_t offset, std::uint64_t length) {
  constexpr std::uint64_t longest = 65535;
  if (!strings || length > longest) RefuseFont();
  Bytes bytes;
  for (const psObject& string :
       strings->Is(psType::Array) ? strings->AsArray() : std::span(strings, 1)) {
    const ByteView all = string.AsBytes();
    ByteView part = all.subspan(std::min<std::uint64_t>(offset, all.size()));
    // For strings of 10 and 20 bytes, offset 12 skips all of the first and goes down to 2, so that
    // reading begins at the third byte of the second. From then on it is 0.
    offset -= all.size() - part.size();
    part = part.first(std::min<std::uint64_t>(part.size(), length - bytes.size()));
    bytes.insert(bytes.end(), part.begin(), part.end());
    if (bytes.size() == length) break;
  }
  return bytes;
}

// High byte first: 01 2C gives 300. No bytes give 0, and of more than four only the last four
// count.
std::uint32_t NumberOfBytes(ByteView bytes) {
  std::uint32_t number = 0;
  for (const std::uint8_t byte : bytes)
    number = number << 8 | byte;
  return number;
}

std::uint32_t ReadNumberOfStrings(const psObject* strings, std::uint64_t offset,
                                  std::uint32_t size) {
  return NumberOfBytes(ReadOfStrings(strings, offset, size));
}

std::uint32_t GetCount(const psDict& dictionary, std::string_view key, int otherwise) {
  const std::int32_t count = dictionary.GetInteger(key, otherwise);
  if (count < 0) RefuseFont();
  return static_cast<std::uint32_t>(count);
}

// Of an array or a dictionary; null when it has nothing there.
psObject EntryOfNumber(const psObject& table, std::uint32_t number) {
  // Numbers outside the array give null, like missing keys. What isn't an array is taken for a
  // dictionary, so the caller must have one of the two.
  if (table.Is(psType::Array))
    return number < table.Length() ? table.AsArray()[number] : psObject();
  const psObject* const entry =
      table.AsDict().Find(psObject::Integer(static_cast<std::int32_t>(number)));
  return entry ? *entry : psObject();
}

ByteView BytesOrNothing(const psObject* string) {
  return string && string->Is(psType::String) ? string->AsBytes() : ByteView();
}

psCharStringFont::Subroutines SubroutinesOf(const psDict* holder, std::string_view key) {
  const psObject* const all = holder ? holder->Find(key) : nullptr;
  if (!all || (!all->Is(psType::Array) && !all->Is(psType::Dict))) return {};
  // A dictionary has no highest number to give, so its count is open and a missing entry shows
  // only when it is looked up, as empty bytes.
  return {all->Is(psType::Array) ? all->Length() : std::size_t{INT32_MAX},
          [table = *all](std::size_t index) {
            const psObject entry = EntryOfNumber(table, static_cast<std::uint32_t>(index));
            return BytesOrNothing(&entry);
          }};
}

// What the job says itself: characters of two bytes in a string, or one as a number.
std::u16string TextOfDictionary(const psDict& font, const psGlyph& glyph, std::uint32_t code) {
  const psDict* const info = font.FindDict("FontInfo");
  const psDict* const texts = info ? info->FindDict("GlyphNames2Unicode") : nullptr;
  const psObject* value = texts && !glyph.name.empty() ? texts->Find(glyph.name) : nullptr;
  if (texts && !value) value = texts->Find(psObject::Integer(static_cast<std::int32_t>(code)));
  std::u16string text;
  if (value && value->Is(psType::Integer)) text = static_cast<char16_t>(value->AsInteger());
  const ByteView bytes = BytesOrNothing(value);
  // The bytes 00 66 00 69 give "fi". At most 16 characters are read, and an odd byte at the end is
  // left out.
  for (std::size_t at = 0; at + 2 <= std::min<std::size_t>(bytes.size(), 32); at += 2)
    text += static_cast<char16_t>(qvGet16(bytes, at));
  return text;
}

std::u16string TextInCollection(const psDict& font, std::uint32_t cid) {
  const psDict* const info = font.FindDict("CIDSystemInfo");
  const psCharacterCollection* const known = info ? psFindCharacterCollection(*info) : nullptr;
  std::u16string text;
  if (!known) return text;
  if (const qvCMap::Ref map = qvCMap::Find("Adobe-" + std::string(known->ordering) + "-UCS2"))
    map->AppendText(cid, text);
  return text;
}

}  // namespace

// The two numbers are the first and last CID of the half-width glyphs, which TakeStandInForCID
// sets to half an em. 1 to 0 for KR is a range without any CID.
const psCharacterCollection* psFindCharacterCollection(const psDict& system_info) {
  static constexpr psCharacterCollection collections[] = {{"Japan1", "ja", 231, 632},
                                                          {"GB1", "zh-cn", 814, 939},
                                                          {"CNS1", "zh-tw", 13648, 13742},
                                                          {"Korea1", "ko", 8094, 8190},
                                                          {"KR", "ko", 1, 0}};
  const psObject* const ordering = system_info.Find("Ordering");
  for (const psCharacterCollection& one : collections) {
    if (ordering && ordering->Spells(one.ordering)) return &one;
  }
  return nullptr;
}

const psName* psGlyphNameForCode(psInterpreter& ps, const psDict& font, std::uint32_t code) {
  const auto encoding = font.Find("Encoding", psType::Array);
  if (!encoding) psThrow(psErrorCode::InvalidFont);
  const psObject name = EntryOfNumber(*encoding, code);
  if (name.Is(psType::Name)) return name.AsName();
  return ps.Name(name.IsText() ? name.AsText() : ".notdef").AsName();
}

psGlyphLoader::psGlyphLoader(psInterpreter& ps, psDict& font)
    : ps_(ps),
      font_(font),
      state_(psFonts::Of(ps).StateOf(font)),
      type_(psFontTypeCode(font)),
      char_strings_(font.FindDict("CharStrings")),
      metrics_(font.FindDict("Metrics")),
      change_metrics_(font.Find("CDevProc", psType::Array)) {
  if (!state_.lineage) psThrow(psErrorCode::InvalidFont);
  psFontLineage& lineage = *state_.lineage;
  // The exchange makes this one report for all copies that share the lineage. LoadInstalledFont
  // sets the flag together with `installed`.
  if (std::exchange(lineage.is_unreported_replacement, false)) {
    const psFontProgram::Description& about = lineage.installed->Describe();
    ps.Output().Client().OnFontReplaced(about.name, about.family);
  }
}

psGlyphLoader::~psGlyphLoader() {
  if (sfnts_) psFonts::Of(ps_).spare_sfnts = std::move(*sfnts_);
}

psLoadedGlyph psGlyphLoader::Load(psGlyphSelector selector, bool is_vertical) {
  const bool is_cid = psFontIsCID(type_);
  if (!is_cid && !selector.name) selector.name = psGlyphNameForCode(ps_, font_, selector.code);
  psLoadedGlyph loaded = is_cid ? LoadCID(selector.code) : LoadNamed(selector.name, selector.code);
  if (loaded.glyph && (metrics_ || change_metrics_ || is_vertical)) {
    ApplyMetrics(is_cid ? psObject::Integer(static_cast<std::int32_t>(selector.code))
                        : psObject::Name(selector.name),
                 is_vertical, loaded);
  }
  return loaded;
}

psLoadedGlyph psGlyphLoader::Loaded(const psFontProgramRef& program, const psGlyph& glyph,
                                    double em) const {
  psLoadedGlyph loaded;
  loaded.program = program;
  loaded.glyph = &glyph;
  loaded.em = em;
  // With an em of 1, a width of 1024 in a program of 2048 units becomes 0.5; with an em of 1000 it
  // becomes 500.
  loaded.width = psPoint{glyph.width.x, glyph.width.y} * (em / program->Describe().units_per_em);
  return loaded;
}

psLoadedGlyph psGlyphLoader::LoadNamed(const psName* name, std::uint32_t code) {
  const bool has_glyphs = char_strings_ && char_strings_->Length() > 0;
  // A font without char strings is only a name. TrueType fonts go on, as their glyphs lie in
  // `sfnts` and an empty dictionary still gives number 0.
  if (!has_glyphs && type_ != psFontType::TrueType) return LoadStandIn(name->text);
  if (!char_strings_) psThrow(psErrorCode::InvalidFont);
  const psObject* entry = char_strings_->Find(name);
  // An empty name counts as missing, because psFontProgram takes it as a sign that the glyph goes
  // by CID.
  const bool is_listed = entry && !name->text.empty();
  if (!is_listed) entry = char_strings_->Find(".notdef");
  const bool is_number = entry && entry->Is(psType::Integer);
  const psFontProgramRef installed = state_.lineage->installed;
  // An installed font lists one name for each glyph, but knows its characters by others too.
  const bool is_known =
      is_listed || (is_number && installed && type_ != psFontType::TrueType &&
                    psFindInstalledGlyph(*installed->Describe().face, name->text));
  const std::string_view text = is_known ? std::string_view(name->text) : ".notdef";

  psLoadedGlyph loaded;
  if (entry && entry->IsProcedure()) {
    loaded.procedure = *entry;
    return loaded;
  }
  if (type_ == psFontType::TrueType) {
    const auto number = static_cast<std::uint32_t>(is_number ? entry->AsInteger() : 0);
    // In a statement of its own: BeginAnotherProgram may replace the lineage on the way, so `own`
    // must be read after it.
    const psGlyph& glyph = TakeTrueType({.name = std::string(text), .number = number}, code);
    loaded = Loaded(state_.lineage->own, glyph, 1);
  } else if (is_number && installed) {
    return Loaded(installed, TakeInstalled(*installed, text), 1000);
  } else {
    const psGlyph& glyph =
        TakeOutline({.name = std::string(text)}, code, BytesOrNothing(entry), font_);
    loaded = Loaded(state_.lineage->own, glyph, state_.lineage->own->Describe().units_per_em);
  }
  if (installed && ps_.Settings().use_system_fonts) PreferInstalled(loaded, code);
  return loaded;
}

const psGlyph& psGlyphLoader::TakeInstalled(psFontProgram& program, std::string_view name) {
  if (!program.Find(name, 0)) psFonts::Of(ps_).charge.Add(bytes_of_a_glyph + name.size());
  return psTakeInstalledGlyph(program, name);
}

// The job's widths stay, so that its lines do.
void psGlyphLoader::PreferInstalled(psLoadedGlyph& loaded, std::uint32_t code) {
  const psFontProgramRef& installed = state_.lineage->installed;
  const psGlyph& own = *loaded.glyph;
  // A glyph named "g36" may not be found by that name, but if the job gives "A" as its text, the
  // twin is looked up again under the name of that character. Number 0 means that the face has no
  // such glyph, and the job's own stays.
  const psGlyph* twin = &TakeInstalled(*installed, own.name);
  // Drivers name glyphs after their numbers, and tell their characters apart from that.
  if (const std::u16string text = TextOfDictionary(font_, own, code);
      twin->number == 0 && text.size() == 1 && own.name != ".notdef")
    twin = &TakeInstalled(*installed, qvNameOfCharacter(text[0]));
  if (twin->number == 0) return;
  loaded.program = installed;
  loaded.glyph = twin;
}

// For a font without any glyph, which is only a name.
const psFontProgramRef& psGlyphLoader::FindStandIn(std::string_view language) {
  psFontLineage& lineage = *state_.lineage;
  const std::string& name = lineage.own->Describe().name;
  if (!lineage.stand_in) lineage.stand_in = lineage.installed;
  if (lineage.stand_in) return lineage.stand_in;
  lineage.stand_in = psFindInstalledFont(name, true, language);
  if (!lineage.stand_in) psThrow(psErrorCode::InvalidFont, "No font is installed.");
  if (lineage.stand_in->Describe().is_replacement)
    ps_.Output().Client().OnFontReplaced(name, lineage.stand_in->Describe().family);
  return lineage.stand_in;
}

psLoadedGlyph psGlyphLoader::LoadStandIn(std::string_view name) {
  const psFontProgramRef& program = FindStandIn({});
  return Loaded(program, TakeInstalled(*program, name),
                state_.lineage->own->Describe().units_per_em);
}

// The glyph becomes one of the font itself: no other reader would find it by a name.
const psGlyph& psGlyphLoader::TakeStandInForCID(std::uint32_t cid,
                                                const psCharacterCollection& collection) {
  const psFontProgram& own = *state_.lineage->own;
  if (const psGlyph* const known = own.Find({}, cid)) return *known;
  const qvFontFace& face = *FindStandIn(collection.language)->Describe().face;
  const std::u16string text = TextInCollection(font_, cid);
  // Only a single UTF-16 unit is looked up. Without a glyph in the face the CID is kept as a
  // blank, one em wide or half of it.
  const std::uint32_t number = text.size() == 1 ? face.GlyphOfCharacter(text[0]) : 0;
  const double em = own.Describe().units_per_em;
  const double to_own = em / face.UnitsPerEm();
  const double advance = number ? face.Advance(number) * to_own : em;
  const bool is_half = cid >= collection.first_half && cid <= collection.last_half;
  const double width = is_half ? em / 2 : advance;
  psGlyph glyph{.cid = cid};
  glyph.width.x = static_cast<float>(width);
  // An advance of a full em, 1000, in a half-width CID of 500 is squeezed to 0.5 across. One of
  // 400 stays as it is, since min keeps the factor at 1; heights aren't squeezed.
  if (number)
    glyph.outline = face.Outline(number)->Transformed(
        qvMatrix::Scale(to_own * std::min(1.0, width / advance), to_own));
  return Keep(std::move(glyph), cid);
}

psLoadedGlyph psGlyphLoader::LoadCID(std::uint32_t cid) {
  if (cid > last_cid) cid = 0;
  if (type_ == psFontType::CIDTrueType) {
    const psGlyph& glyph = TakeTrueType({.cid = cid, .number = GlyphNumberOf(cid)}, cid);
    return Loaded(state_.lineage->own, glyph, 1);
  }
  const psDict* const info = font_.FindDict("CIDSystemInfo");
  // A known collection without any glyph data is only the name of a font, so its glyphs come from
  // an installed one.
  if (const auto* collection = info ? psFindCharacterCollection(*info) : nullptr;
      collection && !font_.Find("GlyphDirectory") && !font_.Find("GlyphData")) {
    return Loaded(state_.lineage->own, TakeStandInForCID(cid, *collection),
                  state_.lineage->own->Describe().units_per_em);
  }
  // The number of a font of the array, then the glyph's program.
  const std::uint32_t part_size = GetCount(font_, "FDBytes", 0);
  Bytes data;
  if (const psObject* const directory = font_.Find("GlyphDirectory")) {
    const psObject entry = EntryOfNumber(*directory, cid);
    std::ranges::copy(BytesOrNothing(&entry), std::back_inserter(data));
  } else if (cid < GetCount(font_, "CIDCount", 0)) {
    const psObject* const all = font_.Find("GlyphData");
    const std::uint32_t offset_size = GetCount(font_, "GDBytes", 2);
    const std::uint64_t row = std::uint64_t{part_size} + offset_size;
    // With FDBytes 1 and GDBytes 3 a row has 4 bytes. CID 5 begins 20 bytes into the map: its part
    // at 20, its offset at 21 to 23, and the offset of the next row, at 25 to 27, is where its
    // data ends.
    const std::uint64_t at = GetCount(font_, "CIDMapOffset", 0) + cid * row;
    const std::uint32_t begin = ReadNumberOfStrings(all, at + part_size, offset_size);
    const std::uint32_t end = ReadNumberOfStrings(all, at + row + part_size, offset_size);
    data = ReadOfStrings(all, at, part_size);
    if (begin < end)
      std::ranges::copy(ReadOfStrings(all, begin, end - begin), std::back_inserter(data));
  }
  // A missing glyph is shown as CID 0. The test of `cid` ends the recursion when that one is
  // missing too.
  if (data.size() <= part_size && cid != 0) return LoadCID(0);
  // CID 0 may have no data at all: zeros then make it part 0 with an empty program. The 4 keeps a
  // huge FDBytes, refused next, from filling memory.
  data.resize(std::max<std::size_t>(data.size(), std::min(part_size, 4u)));
  if (part_size > 4) RefuseFont();
  const std::uint32_t number = NumberOfBytes(ByteView(data).first(part_size));
  const psObject part = EntryOfNumber(font_.Get("FDArray"), number);
  if (!part.Is(psType::Dict)) RefuseFont();
  const psGlyph& glyph = TakeOutline({.cid = cid, .part = number}, cid,
                                     ByteView(data).subspan(part_size), part.AsDict());
  psLoadedGlyph loaded =
      Loaded(state_.lineage->own, glyph, state_.lineage->own->Describe().units_per_em);
  if (const auto matrix = part.AsDict().Find("FontMatrix", psType::Array))
    loaded.to_font = psToMatrix(*matrix);
  return loaded;
}

// ---- Keeping glyphs

// The font has turned out to be another one than that which it was taken for, or has changed.
void psGlyphLoader::BeginAnotherProgram() {
  // The old program lives on where others still hold it, with the glyphs that were shown.
  // `stand_in` and `characters` aren't taken over, so they are found anew for the changed font.
  // References into the old lineage must not be used after this.
  psFonts::Of(ps_).charge.Add(bytes_of_a_glyph);
  auto other = std::make_shared<psFontLineage>();
  other->own = std::make_shared<psFontProgram>(state_.lineage->own->Describe());
  other->installed = state_.lineage->installed;
  other->support = state_.lineage->support;
  state_.lineage = std::move(other);
}

const psGlyph& psGlyphLoader::Keep(psGlyph glyph, std::uint32_t code) {
  const std::size_t points = glyph.outline ? glyph.outline->Points().size() : 0;
  std::size_t stems = 0;
  for (const qvCFFHints& hints : glyph.hints)
    stems += 4 + hints.level.size() + hints.upright.size();
  psFonts::Of(ps_).charge.Add(bytes_of_a_glyph + glyph.name.size() + glyph.char_string.size() +
                              20 * points + sizeof(qvCFFHints::Stem) * stems);
  // The text must be there before Add, because a glyph doesn't change once the program has it.
  glyph.text = FindText(glyph, code);
  return state_.lineage->own->Add(std::move(glyph));
}

std::u16string psGlyphLoader::FindText(const psGlyph& glyph, std::uint32_t code) {
  // The first that gives something wins: the job's own table, the name or the collection, the
  // character map of the program, and at last the code as Windows-1252, where 0x80 is the euro
  // sign.
  if (glyph.name == ".notdef") return {};
  std::u16string text = TextOfDictionary(font_, glyph, code);
  // "a65" is a dingbat in that font only; elsewhere it is a glyph that was named after its code.
  const bool is_numbered = glyph.name.size() > 1 && glyph.name[0] == 'a' && glyph.name[1] >= '0' &&
                           glyph.name[1] <= '9' &&
                           psFontGetName(font_).find("Dingbats") == std::string::npos;
  if (text.empty() && !is_numbered)
    text = glyph.name.empty() ? TextInCollection(font_, glyph.cid) : psTextOfGlyphName(glyph.name);
  if (!text.empty() || !sfnts_) return text;
  if (const char32_t character = CharacterInProgram(glyph.number)) {
    AppendWide(text, character);
  } else if (!glyph.name.empty() && code >= ' ' && code < 256) {
    text = Windows1252ToWide(static_cast<char>(code));  // better than nothing
  }
  return text;
}

char32_t psGlyphLoader::CharacterInProgram(std::uint32_t number) {
  auto& characters = state_.lineage->characters;
  if (!characters) {
    // Set before anything is read, so that a program without a usable map isn't read again for
    // each glyph.
    characters.emplace();
    if (sfnts_->ReadTable("cmap").empty()) return 0;
    const psCharge copy(ps_.Memory(), sfnts_->Size());
    const auto face = qvFontFace::FromMemory(std::make_shared<const Bytes>(sfnts_->ReadFile()));
    if (face && face->HasCharacterMap(3, 1)) characters = face->CharactersOfGlyphs();
    psFonts::Of(ps_).charge.Add(32 * characters->size());
  }
  const auto found = characters->find(number);
  return found == characters->end() ? 0 : found->second;
}

// ---- Char strings

const psGlyph& psGlyphLoader::TakeOutline(psGlyph wanted, std::uint32_t code, ByteView program,
                                          const psDict& part) {
  // A glyph is the same only if its bytes are too. When a job defines "A" anew after showing it,
  // the first one stays in the old program and the new one begins another.
  if (const psGlyph* const known = state_.lineage->own->Find(wanted.name, wanted.cid)) {
    if (std::ranges::equal(known->char_string, program)) return *known;
    BeginAnotherProgram();
  }
  ps_.CheckTime();
  const std::optional<psCharStringGlyph> drawn = psRunCharString(program, ReadCharStringFont(part));
  if (!drawn) RefuseFont();
  wanted.char_string.assign(program.begin(), program.end());
  wanted.outline = drawn->outline;
  wanted.side_bearing = drawn->side_bearing;
  wanted.width = drawn->width;
  wanted.hints = drawn->hints;
  return Keep(std::move(wanted), code);
}

// The functions put into the result hold this loader and the dictionaries of the part, so it may
// not outlive them.
psCharStringFont psGlyphLoader::ReadCharStringFont(const psDict& part) {
  psCharStringFont font{.type = part.GetInteger("FontType", 1) == 2 ? 2 : 1};
  font.weights = psNumbers(part, "WeightVector");
  // Set ahead of "lenIV", which falls back to it: -1 stands for char strings that aren't
  // encrypted.
  if (font.type == 2) font.lead_bytes = -1;
  if (char_strings_)
    font.find_glyph = [this](std::string_view name) {
      return BytesOrNothing(char_strings_->Find(name));
    };
  const psDict* const values = part.FindDict("Private");
  if (!values) return font;
  font.lead_bytes = values->GetInteger("lenIV", font.lead_bytes);
  font.default_width = values->GetNumber("defaultWidthX", 0);
  font.nominal_width = values->GetNumber("nominalWidthX", 0);
  if (const auto others = values->Find("OtherSubrs", psType::Array)) {
    font.run_other = [this, others](std::size_t number, std::span<const double> arguments,
                                    qvPointF pen) {
      return number < others->Length() && others->AsArray()[number].IsProcedure()
                 ? RunOtherSubroutine(others->AsArray()[number], arguments, pen)
                 : std::nullopt;
    };
  }
  font.local = SubroutinesOf(values, "Subrs");
  font.global = SubroutinesOf(values->Find("GlobalSubrs") ? values : &font_, "GlobalSubrs");
  if (font.local.count == 0 && values->Find("SubrMapOffset")) {
    font.local = {GetCount(*values, "SubrCount", 0),
                  [this, values](std::size_t index) { return ReadSubroutine(*values, index); }};
  }
  return font;
}

// It may ask for the current point, and finds the font's dictionary on the stack.
std::optional<std::vector<double>> psGlyphLoader::RunOtherSubroutine(
    const psObject& procedure, std::span<const double> arguments, qvPointF pen) {
  // The destructor takes the dictionaries away even when the procedure ends with an error.
  struct Dictionaries {
    explicit Dictionaries(psInterpreter& interpreter)
        : ps(interpreter), before(interpreter.DictStack().size()) {}
    ~Dictionaries() { ps.EndAllAbove(before); }
    psInterpreter& ps;
    std::size_t before;
  } const dictionaries(ps_);
  const psGraphics::Scope scope(ps_.Graphics());
  psGState& state = ps_.GState();
  state.ctm = {};
  state.path.Clear();
  state.path.MoveTo({pen.x, pen.y});
  ps_.Begin(*ps_.Dicts().systemdict);
  ps_.Begin(font_);

  const std::size_t operands = ps_.Count();
  // Backwards, so that the first argument lies on top: 1, 2, 3 are pushed as 3, 2, 1.
  for (std::size_t i = arguments.size(); i-- > 0;)
    ps_.PushReal(arguments[i]);
  ps_.Call(procedure);
  if (ps_.DictStack().size() != dictionaries.before + 2) psThrow(psErrorCode::UndefinedResult);
  // What lies above the earlier operands is the result, the top one last. The min gives 0, not a
  // wrapped size, when the procedure took more than it got.
  std::vector<double> results(ps_.Count() - std::min(operands, ps_.Count()));
  for (std::size_t i = results.size(); i-- > 0;)
    results[i] = ps_.PopNumber();
  return results;
}

// Of a CID-keyed font that has them among its glyph data. Good until the next call.
ByteView psGlyphLoader::ReadSubroutine(const psDict& private_values, std::size_t index) {
  const psObject* const all = font_.Find("GlyphData");
  const std::uint32_t size = GetCount(private_values, "SDBytes", 2);
  // With SDBytes 2 and SubrMapOffset 100, subroutine 3 has its offset at 106 and its end at 108,
  // the offset of the next. An end that isn't after the beginning gives an empty one.
  const std::uint64_t at =
      GetCount(private_values, "SubrMapOffset", 0) + std::uint64_t{size} * index;
  const std::uint32_t begin = ReadNumberOfStrings(all, at, size);
  const std::uint32_t end = ReadNumberOfStrings(all, at + size, size);
  ps_.CheckTime();
  return subroutine_ = ReadOfStrings(all, begin, begin < end ? end - begin : 0);
}

// ---- TrueType

const psSfnts& psGlyphLoader::Sfnts() {
  if (sfnts_) return *sfnts_;
  const auto strings = font_.Find("sfnts", psType::Array);
  if (!strings) RefuseFont();
  psSfnts sfnts = std::exchange(psFonts::Of(ps_).spare_sfnts, {});
  sfnts.Clear();
  for (const psObject& string : strings->AsArray())
    sfnts.Append(BytesOrNothing(&string));
  if (!sfnts.ReadDirectory()) RefuseFont();
  return sfnts_.emplace(std::move(sfnts));
}

std::uint32_t psGlyphLoader::GlyphNumberOf(std::uint32_t cid) const {
  const psObject* const map = font_.Find("CIDMap");
  // Without a map the CID is the number, and an integer is added to it: 100 makes 105 of CID 5. In
  // strings with GDBytes 2, CID 5 has bytes 10 and 11.
  if (!map) return cid;
  if (map->Is(psType::Integer)) return cid + static_cast<std::uint32_t>(map->AsInteger());
  if (map->Is(psType::Dict)) {
    const psObject number = EntryOfNumber(*map, cid);
    return number.IsNull() ? 0 : static_cast<std::uint32_t>(number.AsInteger());
  }
  const std::uint32_t size = GetCount(font_, "GDBytes", 2);
  return ReadNumberOfStrings(map, std::uint64_t{cid} * size, size);
}

psTrueTypeGlyph psGlyphLoader::ReadTrueType(std::uint32_t number) {
  psTrueTypeGlyph glyph = Sfnts().ReadGlyph(number);
  const psObject* const directory = font_.Find("GlyphDirectory");
  // Entries of the directory replace what `sfnts` has for the glyph, also by nothing when it has
  // no entry.
  if (!directory || directory->IsNull()) return glyph;
  const psObject entry = EntryOfNumber(*directory, number);
  ByteView data = BytesOrNothing(&entry);
  // So many numbers stand before each glyph; the last two are those for level lines.
  const std::size_t metrics = 2 * std::size_t{GetCount(font_, "MetricsCount", 0)};
  // With MetricsCount 4 there are 8 bytes: the advance is read at 4, the side bearing at 6, and
  // the outline begins at 8.
  if (metrics >= 4 && data.size() >= metrics) {
    glyph.advance = static_cast<std::uint16_t>(qvGet16(data, metrics - 4));
    glyph.side_bearing = static_cast<std::uint16_t>(qvGet16(data, metrics - 2));
    data = data.subspan(metrics);
  } else if (!Sfnts().HasTable("hmtx")) {
    // The header of the outline has its least x at 2 and its greatest at 6, and their distance
    // serves as the advance.
    glyph.advance = static_cast<std::uint16_t>(qvGet16(data, 6) - qvGet16(data, 2));
  }
  glyph.data.assign(data.begin(), data.end());
  return glyph;
}

const psGlyph& psGlyphLoader::TakeTrueType(psGlyph wanted, std::uint32_t code) {
  if (wanted.number > psTrueTypeBuilder::last_glyph) RefuseFont();
  // Read at each show, even for a known glyph, since the job may have changed the data under the
  // same number.
  const psTrueTypeGlyph glyph = ReadTrueType(wanted.number);
  const psGlyph* const known = state_.lineage->own->Find(wanted.name, wanted.cid);
  const auto& so_far = state_.lineage->own->true_type;
  const psTrueTypeGlyph* const kept = so_far ? so_far->Find(wanted.number) : nullptr;
  if (known && known->number == wanted.number && kept && *kept == glyph) return *known;
  // Another program is needed when the name now leads to another number, or the number to other
  // data. A new name for data that is there already needs none.
  if (known || (kept && *kept != glyph)) BeginAnotherProgram();

  psCharge& charge = psFonts::Of(ps_).charge;
  psFontProgram& program = *state_.lineage->own;
  // Sets the units per em too, by which Loaded divides the width afterwards.
  if (!program.true_type) charge.Add(program.BeginTrueType(Sfnts()).SizeOfTables());
  for (std::vector<std::uint32_t> pending{wanted.number}; !pending.empty();) {
    const std::uint32_t number = pending.back();
    pending.pop_back();
    // Parts that are there already are passed over, which also ends the loop when glyphs name each
    // other as parts.
    if (number > psTrueTypeBuilder::last_glyph || program.true_type->Find(number)) continue;
    psTrueTypeGlyph part = ReadTrueType(number);
    // A program has two rows of four bytes for each number up to its highest one.
    charge.Add(bytes_of_a_glyph + 2 * part.data.size() + 8 * program.true_type->GrowthBy(number));
    std::ranges::copy(qvPartsOfGlyph(part.data), std::back_inserter(pending));
    program.true_type->Add(number, std::move(part));
  }
  wanted.width.x = glyph.advance;
  // Read as unsigned, so -20 comes as 65516 and is turned back here.
  wanted.side_bearing.x = static_cast<std::int16_t>(glyph.side_bearing);
  return Keep(std::move(wanted), code);
}

// ---- What the dictionary says instead of the glyph

void psGlyphLoader::ApplyMetrics(const psObject& key, bool is_vertical, psLoadedGlyph& loaded) {
  const double unit = loaded.em / loaded.program->Describe().units_per_em;
  if (const psObject* const entry = metrics_ ? metrics_->Find(key) : nullptr) {
    const psPoint own = psPoint{loaded.glyph->side_bearing.x, loaded.glyph->side_bearing.y} * unit;
    const std::vector<double> m =
        entry->IsNumber() ? std::vector{entry->AsNumber()} : psNumbers(*entry);
    // One number is the width; two are side bearing and width; four are both with x and y. For [30
    // 600] and a side bearing of 50 the width is 600 and the glyph moves by 30 - 50 = -20.
    if (m.size() != 1 && m.size() != 2 && m.size() != 4) psThrow(psErrorCode::RangeCheck);
    loaded.width = m.size() == 4 ? psPoint{m[2], m[3]} : psPoint{m.back(), 0};
    if (m.size() > 1) loaded.shift = psPoint{m[0], m.size() == 4 ? m[1] : 0} - own;
  }

  // For columns: the width, and where the current point lies from the glyph's origin.
  std::vector<double> upright{loaded.width.x, loaded.width.y, 0, 0};
  // An em of 1000 and a width of 500 give 0, -1000, 250 and 880: the next glyph stands one em
  // below, and the upright origin lies centered above this one.
  if (psFontIsCID(type_)) upright = {0, -loaded.em, loaded.width.x / 2, 0.88 * loaded.em};
  const psDict* const metrics2 = is_vertical ? font_.FindDict("Metrics2") : nullptr;
  if (const psObject* const entry = metrics2 ? metrics2->Find(key) : nullptr)
    upright = psNumbers(*entry);
  if (upright.size() != 4) psThrow(psErrorCode::RangeCheck);

  if (change_metrics_) {
    const qvPathRef outline = loaded.program->Outline(*loaded.glyph);
    const qvRectF box = outline ? outline->Bounds() : qvRectF();
    // The procedure takes eleven operands: width, box, the four numbers for columns and the key.
    // It leaves the first ten, which are popped from the top, the box being dropped.
    ps_.PushPoint(loaded.width);
    for (const float edge : {box.left, box.top, box.right, box.bottom})
      ps_.PushReal(edge * unit);
    for (const double value : upright)
      ps_.PushReal(value);
    ps_.Push(key);
    ps_.Call(change_metrics_->Executable());
    for (std::size_t i = 4; i-- > 0;)
      upright[i] = ps_.PopNumber();
    ps_.Drop(4);
    loaded.width = ps_.PopPoint();
  }
  if (!is_vertical) return;
  loaded.width = {upright[0], upright[1]};
  // The glyph moves back by the place of the upright origin: 250 and 880 put it 250 to the left
  // and 880 down.
  loaded.shift = loaded.shift - psPoint{upright[2], upright[3]};
}
