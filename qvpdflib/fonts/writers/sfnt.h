// Tables of TrueType and OpenType fonts, and the file around them.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/filters/coder.h"

class qvFontFace;

// Numbers in fonts have their highest byte first.
void qvPut16(Bytes& out, std::int64_t value);
void qvPut32(Bytes& out, std::int64_t value);
void qvSet16(Bytes& out, std::size_t at, std::int64_t value);
void qvSet32(Bytes& out, std::size_t at, std::int64_t value);
std::uint32_t qvGet16(ByteView data, std::size_t at);  // 0 beyond the end
std::uint32_t qvGet32(ByteView data, std::size_t at);

// The table as it stands in the face's program; empty when there is none.
Bytes qvReadFontTable(const qvFontFace& face, std::string_view tag);

using qvFontTables = std::map<std::string, Bytes>;
// The file with these tables and their checksums.
Bytes qvWriteFontFile(qvFontTables tables, bool is_truetype);

// As the list of tables has it for each.
std::uint32_t qvSumFontData(ByteView data);
// Notes that of the whole file, once this is complete, in the table "head", which begins there.
void qvSumFontFile(Bytes& file, std::size_t head);

// The numbers of the glyphs that a piece of "glyf" is put together from.
std::vector<std::uint32_t> qvPartsOfGlyph(ByteView glyph);

// glyf, loca, hmtx and what belongs to them, with these glyphs and their parts. False when the
// face's tables are damaged.
bool qvCopyTrueTypeTables(const qvFontFace& face, std::set<std::uint32_t> glyphs,
                          qvFontTables& tables);

// The tables by which other applications know a font: what the face has, or what can be said of it.
struct qvFontNames {
  std::string family;
  std::string style;
  std::string version = "1.0";
};
void qvAddDescribingTables(const qvFontFace& face, const qvFontNames& names,
                           const std::map<char32_t, std::uint32_t>& characters,
                           qvFontTables& tables);
