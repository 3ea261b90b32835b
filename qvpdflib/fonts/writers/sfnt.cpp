/*
 * Reads and writes the tables of TrueType and OpenType files. The small functions at the top put
 * numbers into bytes and take them out, high byte first, and the rest builds on them.
 * qvCopyTrueTypeTables cuts a face down to chosen glyphs without renumbering them, and
 * qvAddDescribingTables adds what applications outside a PDF ask for. Both fill a set of tables by
 * tag, which qvWriteFontFile then lays out with directory, padding and sums. That comes last,
 * because the sums cover the finished bytes.
 */
#include "fonts/writers/sfnt.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>

#include "core/text/font_names.h"
#include "platform/fonts/font_face.h"
#include "platform/text.h"

// ---- Numbers -------------------------------------------------------------------

void qvPut16(Bytes& out, std::int64_t value) {
  // The low 16 bits count and the rest is cut off, so negative numbers come out in two's
  // complement: -2 gives FF FE.
  out.push_back(static_cast<std::uint8_t>(value >> 8));
  out.push_back(static_cast<std::uint8_t>(value));
}

void qvPut32(Bytes& out, std::int64_t value) {
  qvPut16(out, value >> 16);
  qvPut16(out, value);
}

// Changes nothing if the two bytes don't both lie inside.
void qvSet16(Bytes& out, std::size_t at, std::int64_t value) {
  if (at + 2 > out.size()) return;
  out[at] = static_cast<std::uint8_t>(value >> 8);
  out[at + 1] = static_cast<std::uint8_t>(value);
}

void qvSet32(Bytes& out, std::size_t at, std::int64_t value) {
  qvSet16(out, at, value >> 16);
  qvSet16(out, at + 2, value);
}

// Beyond the end this reads as 0, which callers can't tell from a stored 0. Where that matters
// they check sizes first.
std::uint32_t qvGet16(ByteView data, std::size_t at) {
  return at + 2 <= data.size() ? static_cast<std::uint32_t>(data[at] << 8 | data[at + 1]) : 0;
}

std::uint32_t qvGet32(ByteView data, std::size_t at) {
  return qvGet16(data, at) << 16 | qvGet16(data, at + 2);
}

// ---- Tables in a file ----------------------------------------------------------

Bytes qvReadFontTable(const qvFontFace& face, std::string_view tag) {
  // FreeType must not work on one face from two threads at once, so the lock is held over both
  // calls. The tag needs four characters, with blanks where it is shorter, as in "cvt ".
  const qvFontFace::Lock lock(face);
  const FT_ULong name = FT_MAKE_TAG(tag[0], tag[1], tag[2], tag[3]);
  FT_ULong length = 0;
  // Without a buffer the call just tells the length; the second one fetches the bytes. A table
  // that is missing or can't be read comes back empty.
  if (FT_Load_Sfnt_Table(lock, name, 0, nullptr, &length) != 0) return {};
  Bytes table(length);
  if (FT_Load_Sfnt_Table(lock, name, 0, table.data(), &length) != 0) return {};
  return table;
}

// Adds up words of 32 bits and lets the sum wrap. A short last word counts as if zeros followed:
// 00 00 00 01 02 gives 1 + 0x02000000.
std::uint32_t qvSumFontData(ByteView data) {
  std::uint32_t sum = 0;
  for (std::size_t at = 0; at < data.size(); at += 4) {
    for (std::size_t byte = 0; byte < 4 && at + byte < data.size(); ++byte) {
      sum += static_cast<std::uint32_t>(data[at + byte]) << (24 - 8 * byte);
    }
  }
  return sum;
}

static constexpr std::size_t sum_of_file = 8;  // its place in "head"

void qvSumFontFile(Bytes& file, std::size_t head) {
  // The field has to be zero while the file is summed. What is then stored makes the whole file
  // add up to 0xB1B0AFBA. "head" is where that table begins in the file.
  qvSet32(file, head + sum_of_file, 0);
  qvSet32(file, head + sum_of_file, std::int64_t{0xB1B0AFBA} - qvSumFontData(file));
}

Bytes qvWriteFontFile(qvFontTables tables, bool is_truetype) {
  // The directory holds a sum of this table too, and the format counts it with the field at zero.
  qvSet32(tables["head"], sum_of_file, 0);
  Bytes file;
  const std::size_t count = tables.size();
  std::size_t power = 0;
  // Finds the largest power of two that fits in the count, for readers that search by halves. 10
  // tables give power 3, then 16 << 3 = 128 and the rest 160 - 128 = 32.
  while (std::size_t{2} << power <= count)
    ++power;
  qvPut32(file, is_truetype ? 0x00010000 : 0x4F54544F);  // or "OTTO"
  qvPut16(file, static_cast<std::int64_t>(count));
  qvPut16(file, 16 << power);
  qvPut16(file, static_cast<std::int64_t>(power));
  qvPut16(file, static_cast<std::int64_t>(count * 16) - (16 << power));

  // Data begins behind the 12 bytes written so far and 16 bytes of directory for each table.
  std::size_t offset = file.size() + count * 16;
  std::size_t head = 0;
  for (const auto& [tag, data] : tables) {
    if (tag == "head") head = offset;
    file.insert(file.end(), tag.begin(), tag.end());
    qvPut32(file, qvSumFontData(data));
    qvPut32(file, static_cast<std::int64_t>(offset));
    // The directory gives the true length, while the offset moves on by whole words: a table of 70
    // bytes is followed by the next one 72 bytes on.
    qvPut32(file, static_cast<std::int64_t>(data.size()));
    offset += (data.size() + 3) / 4 * 4;
  }
  file.reserve(offset);
  // Goes through the tables in the same order as the loop above and pads in the same way, or the
  // offsets would point elsewhere.
  for (const auto& [tag, data] : tables) {
    file.insert(file.end(), data.begin(), data.end());
    file.resize((file.size() + 3) / 4 * 4);
  }
  // Has to be the last step, as later changes to the file would spoil the sum.
  qvSumFontFile(file, head);
  return file;
}

// ---- TrueType outlines ---------------------------------------------------------

namespace {

// The outlines of a face: one piece of "glyf" for each glyph.
class GlyphPieces {
 public:
  GlyphPieces(const qvFontFace& face, bool long_offsets)
      : glyf_(qvReadFontTable(face, "glyf")),
        loca_(qvReadFontTable(face, "loca")),
        long_offsets_(long_offsets) {}

  // "loca" has one offset more than there are glyphs, since each piece ends where the next begins.
  // An empty table means no glyphs.
  std::size_t Count() const {
    const std::size_t offsets = loca_.size() / (long_offsets_ ? 4 : 2);
    return offsets ? offsets - 1 : 0;
  }
  std::size_t Size() const { return glyf_.size(); }
  // Offsets come from the file and may be anything. Pieces that run backwards or start behind the
  // end are empty, and those that reach beyond the end are cut there.
  ByteView Get(std::uint32_t glyph) const {
    if (glyph >= Count()) return {};
    const std::size_t begin = Offset(glyph);
    const std::size_t end = std::min(Offset(glyph + 1), glyf_.size());
    return begin < end ? ByteView(glyf_).subspan(begin, end - begin) : ByteView();
  }

 private:
  std::size_t Offset(std::size_t index) const {
    // The short form stores half of each offset, so that 16 bits reach twice as far.
    return long_offsets_ ? qvGet32(loca_, index * 4) : std::size_t{qvGet16(loca_, index * 2)} * 2;
  }

  Bytes glyf_;
  Bytes loca_;
  bool long_offsets_;
};

}  // namespace

std::vector<std::uint32_t> qvPartsOfGlyph(ByteView glyph) {
  constexpr std::uint32_t words = 1, scale = 8, more = 32, two_scales = 64, matrix = 128;
  std::vector<std::uint32_t> parts;
  // The head of a glyph takes 10 bytes. Its first number is negative for a glyph made of parts, so
  // the top bit is enough to tell.
  if (glyph.size() < 10 || !(glyph[0] & 0x80)) return parts;  // a count of outlines, -1 for parts
  for (std::size_t at = 10; at + 4 <= glyph.size();) {
    const std::uint32_t flags = qvGet16(glyph, at);
    parts.push_back(qvGet16(glyph, at + 2));
    // Flags and glyph number take 4 bytes, and the position of the part 4 more as words or 2 as
    // bytes. A scale adds 2, 4 or 8. With flags 0x21, words and more to come, the next part begins
    // 8 bytes on.
    at += flags & words ? 8 : 6;
    at += flags & scale ? 2 : flags & two_scales ? 4 : flags & matrix ? 8 : 0;
    if (!(flags & more)) break;
  }
  return parts;
}

// "glyphs" is a copy that grows by the parts found, and may not be empty. On failure "tables"
// stays untouched.
bool qvCopyTrueTypeTables(const qvFontFace& face, std::set<std::uint32_t> glyphs,
                          qvFontTables& tables) {
  constexpr std::size_t offset_format = 50;  // in "head"
  Bytes head = qvReadFontTable(face, "head");
  Bytes hhea = qvReadFontTable(face, "hhea");
  Bytes maxp = qvReadFontTable(face, "maxp");
  const Bytes widths = qvReadFontTable(face, "hmtx");
  // Makes sure that the fields read and set below, at 50, 34 and 4, are there.
  if (head.size() < 54 || hhea.size() < 36 || maxp.size() < 6) return false;
  const GlyphPieces pieces(face, qvGet16(head, offset_format) != 0);
  if (pieces.Count() == 0) return false;

  // In a damaged table, thousands of glyphs may each be nearly all of it.
  constexpr std::size_t most_copies = 4;
  // Every glyph looked at takes its size from this allowance, so a "glyf" of 100 KB may yield 400
  // KB at most before the copy is given up.
  std::size_t left = most_copies * pieces.Size();
  // Parts may have parts themselves: each new one is looked at in turn.
  std::vector<std::uint32_t> pending(glyphs.begin(), glyphs.end());
  while (!pending.empty()) {
    const ByteView glyph = pieces.Get(pending.back());
    pending.pop_back();
    if (glyph.size() > left) return false;
    left -= glyph.size();
    for (const std::uint32_t part : qvPartsOfGlyph(glyph)) {
      // Only a number that is new to the set is looked at, so glyphs that name each other as parts
      // don't go round for ever.
      if (glyphs.insert(part).second) pending.push_back(part);
    }
  }
  // Numbers stay as they are, so the tables reach up to the highest glyph in use, but not past
  // those that the face has.
  const std::size_t count = std::min<std::size_t>(*glyphs.rbegin() + 1, pieces.Count());

  Bytes glyf;
  Bytes loca;
  for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
    // A glyph that isn't wanted repeats the offset and so has an empty piece. For 0 and 3 with 40
    // and 60 bytes, the offsets are 0, 40, 40, 40, 100.
    qvPut32(loca, static_cast<std::int64_t>(glyf.size()));
    if (!glyphs.contains(glyph)) continue;
    const ByteView piece = pieces.Get(glyph);
    glyf.insert(glyf.end(), piece.begin(), piece.end());
    glyf.resize((glyf.size() + 3) / 4 * 4);
  }
  qvPut32(loca, static_cast<std::int64_t>(glyf.size()));
  // Some readers refuse an empty table.
  if (glyf.empty()) glyf.resize(4);

  // Each glyph has a width and a bearing; behind the last width, bearings alone.
  const std::size_t full =
      std::min<std::size_t>(std::clamp<std::size_t>(qvGet16(hhea, 34), 1, 65535), count);
  Bytes hmtx = widths;
  hmtx.resize(full * 4 + (count - full) * 2);
  qvSet16(hhea, 34, static_cast<std::int64_t>(full));
  qvSet16(maxp, 4, static_cast<std::int64_t>(count));
  // The offsets above were written with 32 bits, whatever form the face had.
  qvSet16(head, offset_format, 1);

  tables["head"] = std::move(head);
  tables["hhea"] = std::move(hhea);
  tables["maxp"] = std::move(maxp);
  tables["hmtx"] = std::move(hmtx);
  tables["loca"] = std::move(loca);
  tables["glyf"] = std::move(glyf);
  // The copied glyphs bring their instructions along, and those rely on these tables. A face may
  // lack them.
  for (const char* tag : {"cvt ", "fpgm", "prep"}) {
    if (Bytes table = qvReadFontTable(face, tag); !table.empty()) tables[tag] = std::move(table);
  }
  return true;
}

// ---- What other applications ask for -------------------------------------------

namespace {

// Runs of characters whose glyphs follow one another too.
struct Run {
  char32_t first;
  char32_t last;
  std::uint32_t glyph;
};

// Characters come in ascending order, so one comparison with the last run is enough. A to 5, B to
// 6 and C to 9 give two runs: A to B from glyph 5, and C alone.
std::vector<Run> FindRuns(const std::map<char32_t, std::uint32_t>& characters, char32_t limit) {
  std::vector<Run> runs;
  for (const auto& [character, glyph] : characters) {
    if (character > limit) break;
    if (!runs.empty() && character == runs.back().last + 1 &&
        glyph == runs.back().glyph + (character - runs.back().first)) {
      runs.back().last = character;
    } else {
      runs.push_back({character, character, glyph});
    }
  }
  return runs;
}

// Format 4, for characters of 16 bits.
Bytes MakeShortMap(const std::map<char32_t, std::uint32_t>& characters) {
  // 0xFFFF is kept out because the closing run below takes it.
  std::vector<Run> runs = FindRuns(characters, 0xFFFE);
  runs.push_back({0xFFFF, 0xFFFF, 0});  // the end that the format asks for
  const auto count = static_cast<std::int64_t>(runs.size());
  std::int64_t power = 0;
  // The same search numbers as in the directory of a file, here in steps of two bytes. Three runs
  // give a length of 16 + 24 = 40, then 6, 4, 1 and 2.
  while (std::int64_t{2} << power <= count)
    ++power;
  Bytes map;
  for (const std::int64_t value :
       {std::int64_t{4}, 16 + count * 8, std::int64_t{0}, count * 2, std::int64_t{2} << power,
        power, count * 2 - (std::int64_t{2} << power)}) {
    qvPut16(map, value);
  }
  for (const Run& run : runs)
    qvPut16(map, run.last);
  // The format has two bytes of padding between the last and the first characters.
  qvPut16(map, 0);
  for (const Run& run : runs)
    qvPut16(map, run.first);
  // Readers add this to the character and keep 16 bits. For 0x41 and glyph 5 it is -60, stored as
  // FFC4. The closing run gets 1, which takes 0xFFFF to glyph 0.
  for (const Run& run : runs)
    qvPut16(map, std::int64_t{run.glyph} - std::int64_t{run.first});
  // Zeros here tell readers to find the glyph by the difference alone, without a list of glyphs.
  for (std::size_t i = 0; i < runs.size(); ++i)
    qvPut16(map, 0);
  return map;
}

// Format 12, for all characters.
Bytes MakeLongMap(const std::map<char32_t, std::uint32_t>& characters) {
  const std::vector<Run> runs = FindRuns(characters, 0x10FFFF);
  Bytes map;
  qvPut16(map, 12);
  qvPut16(map, 0);
  // 16 bytes of head and 12 for each run, which holds its two ends and the first glyph.
  qvPut32(map, static_cast<std::int64_t>(16 + runs.size() * 12));
  qvPut32(map, 0);
  qvPut32(map, static_cast<std::int64_t>(runs.size()));
  for (const Run& run : runs) {
    qvPut32(map, run.first);
    qvPut32(map, run.last);
    qvPut32(map, run.glyph);
  }
  return map;
}

// Older readers take the map of 16 bits, and the other one also covers characters above it. The
// first begins at 20, behind 4 bytes of head and two entries of 8.
Bytes MakeCharacterMap(const std::map<char32_t, std::uint32_t>& characters) {
  const Bytes short_map = MakeShortMap(characters);
  const Bytes long_map = MakeLongMap(characters);
  Bytes table;
  qvPut16(table, 0);
  qvPut16(table, 2);
  std::int64_t offset = 20;
  for (const auto& [encoding, map] : {std::pair(1, &short_map), std::pair(10, &long_map)}) {
    qvPut16(table, 3);
    qvPut16(table, encoding);
    qvPut32(table, offset);
    offset += static_cast<std::int64_t>(map->size());
  }
  table.insert(table.end(), short_map.begin(), short_map.end());
  table.insert(table.end(), long_map.begin(), long_map.end());
  return table;
}

// Family "Foo" with style "Bold" gives the full name "Foo Bold" and makes the PostScript name from
// "Foo-Bold". The style "Regular" is left out of both.
Bytes MakeNames(const qvFontNames& names) {
  const std::u16string family = UTF8ToWide(names.family);
  const std::u16string style = UTF8ToWide(names.style);
  const std::u16string full = style == u"Regular" ? family : family + u" " + style;
  const std::pair<int, std::u16string> records[] = {
      {1, family},
      {2, style},
      {3, full},
      {4, full},
      {5, u"Version " + UTF8ToWide(names.version)},
      {6, qvMakePSFontName(family + (style == u"Regular" ? u"" : u"-" + style))}};
  Bytes table;
  Bytes texts;
  qvPut16(table, 0);
  qvPut16(table, std::size(records));
  // Texts begin behind the head of 6 bytes and 12 bytes for each record; the offsets in the
  // records count from there.
  qvPut16(table, 6 + 12 * std::size(records));
  for (const auto& [number, text] : records) {
    // Platform Windows, Unicode in 16 bits, and American English, then which name it is. Records
    // must ascend by these numbers, so keep the list above in order.
    for (const int value : {3, 1, 0x409, number})
      qvPut16(table, value);
    // Lengths are in bytes, two for each UTF-16 unit.
    qvPut16(table, static_cast<std::int64_t>(text.size() * 2));
    qvPut16(table, static_cast<std::int64_t>(texts.size()));
    for (const char16_t unit : text)
      qvPut16(texts, unit);
  }
  table.insert(table.end(), texts.begin(), texts.end());
  return table;
}

// "OS/2" of a face that has none.
Bytes MakeMetrics(const qvFontFace& face, const std::map<char32_t, std::uint32_t>& characters) {
  // The face doesn't tell these sizes, so they are shares of the em: at 1000 units, 500 for the
  // average width and 50 for the thickness of the rule.
  const int em = face.UnitsPerEm();
  const char32_t first = characters.empty() ? 0 : characters.begin()->first;
  const char32_t last = characters.empty() ? 0 : characters.rbegin()->first;
  // Bit 0 stands for italic and bit 5 for bold. With neither, 64 is written below, which means
  // regular.
  const int style = (face.IsItalic() ? 1 : 0) | (face.IsBold() ? 32 : 0);
  Bytes table;
  for (const int value : {4, em / 2, face.IsBold() ? 700 : 400, 5, 0,     // version to rights
                          em * 2 / 3, em * 2 / 3, 0, em / 7, em * 2 / 3,  // subscripts
                          em * 2 / 3, 0, em / 2, em / 20, em / 4, 0}) {   // superscripts, rule
    qvPut16(table, value);
  }
  table.resize(table.size() + 10 + 16);  // nothing is known of the shapes and scripts
  for (const char letter : {'N', 'O', 'N', 'E'})
    table.push_back(static_cast<std::uint8_t>(letter));
  const int ascent = face.Ascent();
  const int descent = face.Descent();
  // The fields for the first and last character have 16 bits, so characters above are given as
  // 0xFFFF.
  for (const int value : {style ? style : 64, static_cast<int>(std::min<char32_t>(first, 0xFFFF)),
                          static_cast<int>(std::min<char32_t>(last, 0xFFFF)), ascent, descent, 0,
                          ascent, std::abs(descent)}) {
    qvPut16(table, value);
  }
  qvPut32(table, 1);  // Latin 1
  qvPut32(table, 0);
  for (const int value : {em / 2, em * 7 / 10, 0, 32, 1})
    qvPut16(table, value);
  return table;
}

}  // namespace

void qvAddDescribingTables(const qvFontFace& face, const qvFontNames& names,
                           const std::map<char32_t, std::uint32_t>& characters,
                           qvFontTables& tables) {
  tables["cmap"] = MakeCharacterMap(characters);
  tables["name"] = MakeNames(names);
  // The face's own table is preferred. 78 bytes is the length of the oldest version of it; what is
  // shorter is replaced.
  Bytes metrics = qvReadFontTable(face, "OS/2");
  tables["OS/2"] = metrics.size() >= 78 ? std::move(metrics) : MakeMetrics(face, characters);
  Bytes post;
  qvPut32(post, 0x00030000);  // without names of glyphs
  // Version 3 is this head of 32 bytes alone; angle and underline stay zero.
  post.resize(32);
  tables["post"] = std::move(post);
}
