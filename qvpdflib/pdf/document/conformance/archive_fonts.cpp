/*
 * Makes character maps and TrueType programs fit for archives, in two separate tasks. One reads a
 * map as text and takes the keys of its stream from that same text, so that both agree. The other
 * edits a font program in place: it finds the table of codes, shortens its list to one entry and
 * then renews the checksums that cover it.
 */
#include "pdf/document/conformance/archive_fonts.h"

#include <algorithm>

#include "fonts/codes/map_files.h"
#include "fonts/writers/sfnt.h"
#include "platform/text.h"

// ---- Character maps ----------------------------------------------------------------------

static std::string_view Between(std::string_view text, std::string_view start, char end) {
  // An absent start gives an empty view; an absent end gives the whole rest of the text.
  const std::size_t place = text.find(start);
  if (place == text.npos) return {};
  text.remove_prefix(place + start.size());
  return text.substr(0, text.find(end));
}

std::optional<qvEmbeddedMap> qvEmbedMap(std::string_view name) {
  const std::string text = qvReadMapFile(name);
  if (text.empty()) return std::nullopt;
  qvEmbeddedMap map;
  map.text = Bytes(text.begin(), text.end());
  const auto text_of = [&](std::string_view key) {
    return qvVariant::ByteString(Between(text, "/" + std::string(key) + " (", ')'));
  };
  const auto number_of = [&](std::string_view key) {
    return qvVariant::Integer(ReadInteger(Between(text, "/" + std::string(key) + " ", ' ')));
  };
  map.keys = {{"Type", qvVariant::Name("CMap")},
              {"CMapName", qvVariant::Name(name)},
              {"WMode", number_of("WMode")},
              {"CIDSystemInfo", qvVariant::Dictionary({{"Registry", text_of("Registry")},
                                                       {"Ordering", text_of("Ordering")},
                                                       {"Supplement", number_of("Supplement")}})}};
  // A map that goes on from another one names it right before this operator: in "/H usecmap" the
  // last slash leads to the name "H".
  if (const std::size_t end = text.find(" usecmap"); end != text.npos) {
    const std::size_t start = text.rfind('/', end);
    if (start != text.npos) map.base = text.substr(start + 1, end - start - 1);
  }
  return map;
}

// ---- Tables of codes ---------------------------------------------------------------------

// The place of its record in the list of tables; 0 without one.
static std::size_t FindTable(ByteView program, std::string_view tag) {
  constexpr std::size_t head = 12, record = 16;
  for (std::size_t i = 0, count = qvGet16(program, 4); i < count; ++i) {
    const std::size_t at = head + i * record;
    if (at + record <= program.size() && std::equal(tag.begin(), tag.end(), &program[at]))
      return at;
  }
  return 0;
}

// After a change in the table with this record.
static void UpdateChecksums(Bytes& program, std::size_t record) {
  ByteView table = ByteView(program).subspan(qvGet32(program, record + 8));
  // The length is cut to what the program holds, so that the sum doesn't read behind its end.
  table = table.first(std::min<std::size_t>(qvGet32(program, record + 12), table.size()));
  qvSet32(program, record + 4, qvSumFontData(table));
  const std::size_t header = FindTable(program, "head");
  // This comes last, as the sum of the whole file covers the record that was just changed.
  if (header != 0) qvSumFontFile(program, qvGet32(program, header + 8));
}

bool qvKeepOneCodeTable(Bytes& program) {
  constexpr std::size_t head = 4, record = 8;
  constexpr std::uint32_t symbols = 3 << 16, roman = 1 << 16;  // platform and encoding
  const std::size_t place = FindTable(program, "cmap");
  const std::size_t table = qvGet32(program, place + 8);
  const std::uint32_t count = place ? qvGet16(program, table + 2) : 0;
  if (count < 2 || table + head + count * record > program.size()) return false;
  // The outer loop sets the preference: an entry for symbols wins even when one for roman stands
  // before it.
  for (const std::uint32_t wanted : {symbols, roman}) {
    for (std::size_t i = 0; i < count; ++i) {
      const std::size_t at = table + head + i * record;
      if (qvGet32(program, at) != wanted) continue;
      // The entry moves to the first place and keeps its offset, so the subtables stay where they
      // are and the table keeps its length. Only the count hides the others.
      qvSet32(program, table + head + 4, qvGet32(program, at + 4));
      qvSet32(program, table + head, wanted);
      qvSet16(program, table + 2, 1);
      UpdateChecksums(program, place);
      return true;
    }
  }
  return false;
}
