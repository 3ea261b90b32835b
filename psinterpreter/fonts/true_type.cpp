/*
 * Reads a TrueType program that lies in several strings, and writes a new one from the glyphs
 * collected. psSfnts takes the strings with Append, then ReadDirectory finds the tables, on which
 * ReadTable and ReadGlyph depend. psTrueTypeBuilder copies the shared tables once and keeps its
 * glyphs by number. MakeTables turns a set of glyphs into "glyf", "loca" and "hmtx": for one glyph
 * and its parts in Outline, for the whole collection in Write.
 */
#include "psinterpreter/fonts/true_type.h"

#include <algorithm>
#include <cmath>

#include "platform/fonts/font_face.h"
#include "platform/text.h"

namespace {

// Places in tables.
constexpr std::size_t head_revision = 4;
constexpr std::size_t head_magic = 12;
constexpr std::size_t head_units_per_em = 18;
constexpr std::size_t head_offset_format = 50;
constexpr std::size_t hhea_metrics_count = 34;
constexpr std::size_t maxp_glyph_count = 4;

// Into a "post" that says nothing yet. Jobs measure in the em, or in the units of the program.
void DescribeLines(const qvCFFValues& info, std::uint32_t units_per_em, Bytes& post) {
  constexpr double steepest = 90, most = 32767;
  const auto value_of = [&](std::string_view key) {
    const auto found = info.numbers.find(key);
    return found == info.numbers.end() || found->second.empty() ? 0 : found->second[0];
  };
  // A value below 1 in size is a fraction of the em: -0.1 with 1000 units gives -100, while -100
  // stays as it is. The limits keep the result in 16 bits.
  const auto units_of = [&](std::string_view key) {
    const double value = value_of(key);
    return std::lround(
        std::clamp(std::fabs(value) < 1 ? value * units_per_em : value, -most, most));
  };
  // As a 16.16 fixed-point number: -12.5 degrees give -819200.
  qvSet32(post, 4, std::lround(std::clamp(value_of("ItalicAngle"), -steepest, steepest) * 65536));
  qvSet16(post, 8, units_of("UnderlinePosition"));
  qvSet16(post, 10, units_of("UnderlineThickness"));
  qvSet32(post, 12, value_of("isFixedPitch") != 0);
}

std::shared_ptr<const qvFontFace> OpenTrueTypeTables(qvFontTables tables) {
  return qvFontFace::FromMemory(
      std::make_shared<const Bytes>(qvWriteFontFile(std::move(tables), true)));
}

// The names of the first glyphs, out of a "post" that has them for all. Empty for a damaged one.
Bytes CutGlyphNames(const Bytes& post, std::uint32_t count) {
  constexpr std::uint32_t usual_order = 0x00010000, with_names = 0x00020000, nameless = 0x00030000;
  constexpr std::uint32_t usual_names = 258;
  constexpr std::size_t head = 32;
  const std::uint32_t version = qvGet32(post, 0);
  if (post.size() < head) return {};
  // The usual order has a fixed set of 258 names and no list; otherwise the number of entries
  // stands behind the head.
  const std::uint32_t listed = version == usual_order ? usual_names : qvGet16(post, head);
  if (version == nameless || count == listed) return post;
  Bytes cut(post.begin(), post.begin() + head);
  if (version != usual_order && version != with_names) {
    qvSet32(cut, 0, nameless);
    return cut;
  }
  qvSet32(cut, 0, with_names);
  qvPut16(cut, count);
  std::uint32_t last = 0;
  for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
    // Glyphs behind the list get name 0. In the usual order a glyph's number is also that of its
    // name.
    const std::uint32_t name = glyph >= listed          ? 0
                               : version == usual_order ? glyph
                                                        : qvGet16(post, head + 2 + 2 * glyph);
    qvPut16(cut, name);
    last = std::max(last, name);
  }
  // Behind the numbers, the names that are not usual: a length and so many letters each.
  std::size_t end = head + 2 + 2 * std::size_t{listed};
  const auto names = static_cast<std::ptrdiff_t>(std::min(end, post.size()));
  // Name 258 is the first string. If the highest one used is 260, three strings are passed and the
  // rest is left out. Unused ones in between stay, because names are numbered by their place.
  for (std::uint32_t name = usual_names; name <= last && end < post.size(); ++name)
    end += std::size_t{1} + post[end];
  if (last >= usual_names) {
    if (end > post.size()) return {};
    cut.insert(cut.end(), post.begin() + names, post.begin() + static_cast<std::ptrdiff_t>(end));
  }
  return cut;
}

}  // namespace

void psSfnts::Append(ByteView string) {
  // An odd byte at the end is padding.
  string = string.first(string.size() / 2 * 2);
  if (string.empty()) return;
  // A view, not a copy. The offsets rise without gaps, which the binary search in Read needs.
  pieces_.push_back({size_, string});
  size_ += string.size();
}

void psSfnts::Clear() {
  pieces_.clear();
  size_ = 0;
  tables_.clear();
}

Bytes psSfnts::Read(std::uint64_t offset, std::uint64_t length) const {
  Bytes bytes;
  if (offset >= size_) return bytes;
  // The piece before the first one that begins later holds the offset. With pieces at 0, 100 and
  // 250, offset 120 finds 250 and steps back to 100.
  auto piece = std::ranges::upper_bound(pieces_, offset, {}, &Piece::offset) - 1;
  for (; piece != pieces_.end() && bytes.size() < length; ++piece) {
    // That piece is entered at 120 - 100 = 20, later ones at their start, as offset plus the bytes
    // read is then just where they begin.
    ByteView part = piece->bytes.subspan(offset + bytes.size() - piece->offset);
    part = part.first(std::min<std::uint64_t>(part.size(), length - bytes.size()));
    bytes.insert(bytes.end(), part.begin(), part.end());
  }
  return bytes;
}

Bytes psSfnts::Read(std::string_view tag, std::uint64_t offset, std::uint64_t length) const {
  const auto table = tables_.find(tag);
  // Checked before the subtraction below, which would wrap otherwise. The length is cut so that
  // the read stays within the table.
  if (table == tables_.end() || offset >= table->second.length) return {};
  return Read(table->second.offset + offset, std::min(length, table->second.length - offset));
}

Bytes psSfnts::ReadTable(std::string_view tag) const {
  constexpr std::uint64_t longest = 1 << 20;
  return Read(tag, 0, longest);
}

bool psSfnts::ReadDirectory() {
  constexpr std::uint32_t most_tables = 64;
  // An entry has 16 bytes, behind a head of 12: 10 tables take bytes 12 to 171.
  const Bytes entries = Read(12, 16 * std::min(qvGet16(Read(4, 2), 0), most_tables));
  for (std::size_t at = 0; at + 16 <= entries.size(); at += 16) {
    tables_[std::string(&entries[at], &entries[at + 4])] = {qvGet32(entries, at + 8),
                                                            qvGet32(entries, at + 12)};
  }
  const Bytes head = Read("head", 0, 54);
  const Bytes hhea = Read("hhea", 0, 36);
  units_per_em_ = static_cast<int>(qvGet16(head, head_units_per_em));
  has_long_offsets_ = qvGet16(head, head_offset_format) != 0;
  full_metrics_ = qvGet16(hhea, hhea_metrics_count);
  return head.size() == 54 && hhea.size() == 36 && Read("maxp", 0, 6).size() == 6 &&
         units_per_em_ > 0;
}

psTrueTypeGlyph psSfnts::ReadGlyph(std::uint32_t number) const {
  constexpr std::uint64_t longest = 1 << 17;
  psTrueTypeGlyph glyph;
  const std::uint64_t index = number;
  // Two neighbouring offsets bound a glyph; short ones are stored halved. For glyph 5 they are at
  // bytes 10 and 12, and 100 and 130 mean that its data goes from 200 up to 260 in "glyf". Equal
  // offsets are a blank glyph, without data.
  const Bytes offsets = has_long_offsets_ ? Read("loca", index * 4, 8) : Read("loca", index * 2, 4);
  const std::uint64_t begin = has_long_offsets_ ? qvGet32(offsets, 0) : qvGet16(offsets, 0) * 2;
  const std::uint64_t end = has_long_offsets_ ? qvGet32(offsets, 4) : qvGet16(offsets, 2) * 2;
  if (begin < end) glyph.data = Read("glyf", begin, std::min(end - begin, longest));
  if (full_metrics_ == 0) return glyph;

  const auto metric = [&](std::uint64_t at) {
    return static_cast<std::uint16_t>(qvGet16(Read("hmtx", at, 2), 0));
  };
  const std::uint64_t full = full_metrics_;
  // Glyphs behind the full entries share the last advance, and their bearings follow in a list of
  // their own. With 3 full entries, glyph 5 has its advance at 2 * 4 = 8 and its bearing at 12 + 2
  // * 2 = 16.
  glyph.advance = metric(std::min(index, full - 1) * 4);
  glyph.side_bearing = metric(index < full ? index * 4 + 2 : full * 4 + (index - full) * 2);
  return glyph;
}

psTrueTypeBuilder::psTrueTypeBuilder(const psSfnts& source) {
  for (const char* tag : {"head", "hhea", "maxp", "cvt ", "fpgm", "prep"}) {
    if (Bytes table = source.ReadTable(tag); !table.empty()) shared_[tag] = std::move(table);
  }
  post_ = source.ReadTable("post");
  qvSet32(shared_["head"], head_magic, 0x5F0F3CF5);
  // MakeTables writes 32-bit offsets, whatever the job's program had.
  qvSet16(shared_["head"], head_offset_format, 1);
}

std::size_t psTrueTypeBuilder::SizeOfTables() const {
  std::size_t size = post_.size();
  for (const auto& [tag, table] : shared_)
    size += table.size();
  return size;
}

std::size_t psTrueTypeBuilder::GrowthBy(std::uint32_t number) const {
  // Numbers in between become blanks: with 10 as the highest, glyph 13 adds 3 and glyph 4 none.
  const std::uint32_t last = glyphs_.empty() ? 0 : glyphs_.rbegin()->first;
  return number > last ? number - last : 0;
}

const psTrueTypeGlyph* psTrueTypeBuilder::Find(std::uint32_t number) const {
  const auto found = glyphs_.find(number);
  return found == glyphs_.end() ? nullptr : &found->second;
}

// Glyphs keep their numbers, by which they are the parts of others.
qvFontTables psTrueTypeBuilder::MakeTables(
    const std::map<std::uint32_t, psTrueTypeGlyph>& glyphs) const {
  const std::uint32_t count = glyphs.empty() ? 1 : glyphs.rbegin()->first + 1;
  Bytes glyf, loca, hmtx;
  const psTrueTypeGlyph blank;
  auto next = glyphs.begin();
  for (std::uint32_t number = 0; number < count; ++number) {
    const psTrueTypeGlyph& glyph =
        next != glyphs.end() && next->first == number ? (next++)->second : blank;
    qvPut32(loca, std::ssize(glyf));
    glyf.insert(glyf.end(), glyph.data.begin(), glyph.data.end());
    // Each glyph begins at a multiple of 4: 13 bytes are filled up to 16. A blank adds none, so
    // its offset equals the next one.
    glyf.resize((glyf.size() + 3) / 4 * 4);
    qvPut16(hmtx, glyph.advance);
    qvPut16(hmtx, glyph.side_bearing);
  }
  qvPut32(loca, std::ssize(glyf));
  // Some readers refuse an empty table.
  if (glyf.empty()) glyf.resize(4);

  qvFontTables tables = shared_;
  // Each glyph has a full entry in "hmtx" here, so both counts are the same.
  qvSet16(tables["hhea"], hhea_metrics_count, count);
  qvSet16(tables["maxp"], maxp_glyph_count, count);
  tables["glyf"] = std::move(glyf);
  tables["loca"] = std::move(loca);
  tables["hmtx"] = std::move(hmtx);
  return tables;
}

qvPathRef psTrueTypeBuilder::Outline(std::uint32_t number) const {
  std::map<std::uint32_t, psTrueTypeGlyph> needed;
  for (std::vector<std::uint32_t> pending{number}; !pending.empty();) {
    const std::uint32_t one = pending.back();
    pending.pop_back();
    const psTrueTypeGlyph* const glyph = Find(one);
    // A glyph that is already there isn't followed again, which also ends a circle of glyphs that
    // contain each other. Missing parts are left out.
    if (!glyph || !needed.emplace(one, *glyph).second) continue;
    std::ranges::copy(qvPartsOfGlyph(glyph->data), std::back_inserter(pending));
  }
  const auto face = OpenTrueTypeTables(MakeTables(needed));
  return face ? face->Outline(number) : nullptr;
}

Bytes psTrueTypeBuilder::Write(qvFontNames names,
                               const std::map<char32_t, std::uint32_t>& characters,
                               const qvCFFValues& info) const {
  qvFontTables tables = MakeTables(glyphs_);
  const auto face = OpenTrueTypeTables(tables);
  if (!face) return {};
  // A revision in the program replaces the given version: 0x00018000 is 98304 / 65536 = 1.5.
  if (const std::uint32_t revision = qvGet32(tables["head"], head_revision)) {
    names.version.clear();
    WriteNumber(names.version, revision / 65536.0, NumberFormat::Fixed(2));
  }
  qvAddDescribingTables(*face, names, characters, tables);
  DescribeLines(info, qvGet16(tables["head"], head_units_per_em), tables["post"]);
  const std::uint32_t count = qvGet16(tables["maxp"], maxp_glyph_count);
  // The job's own table comes last and replaces the one that DescribeLines has filled in, unless
  // it is missing or found damaged. Its names are cut to the new number of glyphs.
  if (Bytes post = CutGlyphNames(post_, count); !post.empty()) tables["post"] = std::move(post);
  return qvWriteFontFile(std::move(tables), true);
}
