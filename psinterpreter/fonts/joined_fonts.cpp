/*
 * Lets a composite font that is composed again under its name gain glyphs from the new descendants
 * instead of being replaced. psJoinFonts compares the CMaps and then each pair of descendants
 * through ArePieces, and gives up before changing anything if one pair disagrees. Only then do
 * AddGlyphs and AddCodes fill the gaps in the existing descendants. They settle no conflicts
 * themselves, so they rely on those checks having passed.
 */
#include "psinterpreter/fonts/joined_fonts.h"

#include <algorithm>

#include "psinterpreter/fonts/code_map.h"
#include "psinterpreter/fonts/font_dictionary.h"

namespace {

constexpr std::string_view glyph_tables[] = {"CharStrings", "GlyphDirectory"};

// Of a dictionary, or of an array with its places as keys.
std::vector<psDict::Entry> EntriesOf(const psObject& table) {
  if (table.Is(psType::Dict)) return table.AsDict().Entries();
  std::vector<psDict::Entry> entries;
  for (std::int32_t place = 0; const psObject& value : table.AsArray()) {
    // Null places are left out but still counted: [a null b] gives the keys 0 and 2.
    if (!value.IsNull()) entries.push_back({psObject::Integer(place), value});
    ++place;
  }
  return entries;
}

bool IsSameValue(const psObject& one, const psObject& other) {
  // Text is compared by its characters, so two separate strings with the same glyph data agree.
  return one.IsText() && other.IsText() ? one.AsText() == other.AsText() : one.IsIdentical(other);
}

// Pieces have their own one.
bool IsForMissingGlyphs(const psObject& key) {
  return key.Spells(".notdef") || (key.Is(psType::Integer) && key.AsInteger() == 0);
}

// Null when there is none.
psObject TableOf(const psDict& font, std::string_view key) {
  const psObject* const table = font.Find(key);
  const bool is_table = table && (table->Is(psType::Dict) || table->Is(psType::Array));
  return is_table ? *table : psObject();
}

bool HaveSameMatrix(const psDict& one, const psDict& other) {
  return psFontGetMatrix(one) == psFontGetMatrix(other);
}

// Jobs give one name to several.
bool IsSameCMap(const psDict& one, const psDict& other) {
  // A CMap from which no code map can be had matches only itself.
  const psCodeMap *const codes = psCodeMap::Of(one), *const others = psCodeMap::Of(other);
  return &one == &other || (codes && others && codes->SaysTheSameAs(*others) &&
                            one.GetInteger("WMode", 0) == other.GetInteger("WMode", 0));
}

// What the parts of a CID-keyed font have for their glyphs.
bool HaveSameParts(const psDict& one, const psDict& other) {
  const psObject parts = TableOf(one, "FDArray"), others = TableOf(other, "FDArray");
  // Two fonts without parts agree; one with parts and one without don't.
  if (parts.IsNull() || others.IsNull()) return parts.IsNull() == others.IsNull();
  return std::ranges::equal(
      parts.AsArray(), others.AsArray(), [](const psObject& a, const psObject& b) {
        return psHashGlyphSupport(a.AsDict()) == psHashGlyphSupport(b.AsDict()) &&
               HaveSameMatrix(a.AsDict(), b.AsDict());
      });
}

// No glyph, and no code, means one thing here and another there.
bool AgreeIn(const psDict& one, const psDict& other, std::string_view key) {
  const psObject table = TableOf(one, key), more = TableOf(other, key);
  if (table.IsNull() || more.IsNull()) return table.IsNull() == more.IsNull();
  psObject known = table;
  return std::ranges::all_of(EntriesOf(more), [&](const psDict::Entry& entry) {
    const psObject* value = nullptr;
    // A join turns glyph arrays into dictionaries, so `known` can be a dictionary while the newer
    // font still has an array. Integer keys work for both.
    if (known.Is(psType::Dict)) {
      value = known.AsDict().Find(entry.key);
    } else if (entry.key.Is(psType::Integer) && entry.key.AsInteger() >= 0 &&
               static_cast<std::size_t>(entry.key.AsInteger()) < known.Length()) {
      value = &known.AsArray()[static_cast<std::size_t>(entry.key.AsInteger())];
    }
    // Only entries that both fonts fill can clash. If code 65 is "A" in one and ".notdef" in the
    // other, they agree; "A" against "B" fails. A place past the end of a known array counts as
    // unfilled.
    return !value || value->IsNull() || value->Spells(".notdef") || entry.value.Spells(".notdef") ||
           IsForMissingGlyphs(entry.key) || IsSameValue(*value, entry.value);
  });
}

bool ArePieces(const psDict& one, const psDict& other) {
  if (&one == &other) return true;
  // Without one of these tables there is nothing that glyphs could be added to.
  const bool have_glyphs = std::ranges::any_of(
      glyph_tables, [&](std::string_view key) { return !TableOf(one, key).IsNull(); });
  // A glyph moved to the other font must still draw the same there, so the type, the matrices and
  // the data that glyphs depend on have to match as well.
  return have_glyphs && psFontTypeCode(one) == psFontTypeCode(other) &&
         psHashGlyphSupport(one) == psHashGlyphSupport(other) && HaveSameMatrix(one, other) &&
         HaveSameParts(one, other) && AgreeIn(one, other, "CharStrings") &&
         AgreeIn(one, other, "GlyphDirectory") && AgreeIn(one, other, "Encoding") &&
         AgreeIn(one, other, "CIDMap");
}

void AddGlyphs(psMemory& memory, psDict& font, const psDict& more) {
  for (const std::string_view key : glyph_tables) {
    const psObject table = TableOf(font, key);
    if (table.IsNull()) continue;
    // An array can't grow, so its filled places move to a new dictionary under their numbers,
    // which then replaces it in the font. A dictionary is extended in place.
    psDict* glyphs = table.Is(psType::Dict) ? &table.AsDict() : &memory.NewDict(table.Length());
    if (!table.Is(psType::Dict)) {
      for (const psDict::Entry& entry : EntriesOf(table))
        glyphs->Put(entry.key, entry.value);
      font.Put(key, psObject::Dict(glyphs));
    }
    // This can't be null here: AgreeIn has made sure that both fonts have the table or neither
    // has.
    for (const psDict::Entry& entry : EntriesOf(TableOf(more, key))) {
      if (!glyphs->Find(entry.key)) glyphs->Put(entry.key, entry.value);
    }
  }
}

// The array may be one that other fonts have, too.
void AddCodes(psMemory& memory, psDict& font, const psDict& more) {
  const psObject codes = TableOf(font, "Encoding"), others = TableOf(more, "Encoding");
  if (codes.IsNull() || others.IsNull()) return;
  std::vector<psObject> all(codes.AsArray().begin(), codes.AsArray().end());
  // The font's own length stays, and codes beyond it are dropped. [.notdef A] joined with [B
  // .notdef] becomes [B A].
  for (std::size_t i = 0; i < std::min<std::size_t>(all.size(), others.Length()); ++i) {
    if (all[i].Spells(".notdef")) all[i] = others.AsArray()[i];
  }
  font.Put("Encoding", memory.NewArray(all));
}

}  // namespace

bool psJoinFonts(psInterpreter& ps, const psDict& composite, const psDict& cmap,
                 std::span<const psObject> fonts) {
  const psObject own = TableOf(composite, "FDepVector");
  const psDict* const own_cmap = composite.FindDict("CMap");
  // Lists of different lengths are unequal too, which keeps the indexing below within both.
  if (own.IsNull() || !own_cmap || !IsSameCMap(*own_cmap, cmap) ||
      !std::ranges::equal(own.AsArray(), fonts, [&](const psObject& one, const psObject& other) {
        ps.CheckTime();
        return one.Is(psType::Dict) && other.Is(psType::Dict) &&
               ArePieces(one.AsDict(), other.AsDict());
      }))
    return false;
  for (std::size_t i = 0; i < fonts.size(); ++i) {
    psDict& font = own.AsArray()[i].AsDict();
    const psDict& more = fonts[i].AsDict();
    if (&font == &more) continue;
    // New tables must come from the same kind of memory as the font, since PostScript forbids a
    // global dictionary to refer to local objects.
    const psMemory::Area area(ps.Memory(), font.IsGlobal());
    AddGlyphs(ps.Memory(), font, more);
    AddCodes(ps.Memory(), font, more);
  }
  return true;
}
