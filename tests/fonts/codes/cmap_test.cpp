// Character maps: cutting text into codes, and what the codes mean.
#include "fonts/codes/cmap.h"

#include <gtest/gtest.h>

#include "fonts/codes/to_unicode.h"
#include "platform/text.h"

namespace {

// Starts from an empty string because AppendText adds to what it is given.
std::string TextOf(const qvCMap& map, std::uint32_t code) {
  std::u16string text;
  map.AppendText(code, text);
  return WideToUTF8(text);
}

}  // namespace

// The entries overlap on purpose: 0x41 and 0x42 lie in a wide range and also have entries of their
// own further on.
TEST(CMap, ReadsRangesWhereLaterOnesHold) {
  const auto map = qvCMap::Parse(R"(
      /WMode 1 def
      2 begincodespacerange <00> <80> <8140> <9ffc> endcodespacerange
      2 begincidrange <00> <7f> 100 <8140> <817e> 500 endcidrange
      1 begincidchar <41> 7 endcidchar
      3 beginbfrange <00> <7f> <0000> <8140> <8141> [<00660069> <d83ddE00>]
                     <8150> <8152> <00610062> endbfrange
      1 beginbfchar <42> <0062> endbfchar)");
  EXPECT_TRUE(map->IsVertical());

  // 0x81 opens a two-byte code of the second code space, so 0x40 belongs to it and is not read as
  // "@". "A" and "z" stay single bytes.
  std::string_view bytes = "A\x81\x40z";
  std::vector<std::uint32_t> codes;
  while (!bytes.empty()) {
    const auto [code, length] = map->Next(bytes);
    codes.push_back(code);
    bytes.remove_prefix(static_cast<std::size_t>(length));
  }
  EXPECT_EQ(codes, (std::vector<std::uint32_t>{0x41, 0x8140, 0x7a}));

  // The range starts at CID 100 for code 0, so 0x40 gives 100 + 64.
  EXPECT_EQ(map->GetCID(0x40), 164u);
  EXPECT_EQ(map->GetCID(0x41), 7u);
  EXPECT_EQ(map->GetCID(0x42), 166u);  // the wide range goes on behind the single code
  EXPECT_EQ(map->GetCID(0x8141), 501u);
  // Within the code space but in no CID range, which gives 0.
  EXPECT_EQ(map->GetCID(0x9000), 0u);
  EXPECT_EQ(TextOf(*map, 0x41), "A");
  EXPECT_EQ(TextOf(*map, 0x42), "b");
  EXPECT_EQ(TextOf(*map, 0x43), "C");
  EXPECT_EQ(TextOf(*map, 0x8140), "fi");
  // D83D DE00 is a surrogate pair and counts as one character.
  EXPECT_EQ(TextOf(*map, 0x8141), "\U0001F600");
  // Counting goes on in the last unit alone: "ab" for 0x8150 becomes "ad" two codes later.
  EXPECT_EQ(TextOf(*map, 0x8152), "ad");
}

TEST(CMap, OfAnEncodingMayNameCIDsAsOthersNameTexts) {
  const auto read = [](const char* entries, std::uint32_t code) {
    return qvAsEncoding(qvCMap::Parse(entries))->GetCID(code);
  };
  // 0x21 is one past the start, so 3 + 1. The third case has CID entries, and there the text of
  // 0x22 is not taken for a CID.
  EXPECT_EQ(read("1 beginbfrange <0020> <0030> <0003> endbfrange", 0x21), 4u);
  EXPECT_EQ(read("1 begincidrange <0020> <0030> <0003> endcidrange", 0x21), 4u);
  EXPECT_EQ(read("1 begincidchar <21> 7 endcidchar 1 beginbfchar <22> <0041> endbfchar", 0x22), 0u);
}

TEST(CMap, ReadsMapsOfTheMachineAndThoseBelowThem) {
  const auto map = qvCMap::Find("90ms-RKSJ-V");  // made on 90ms-RKSJ-H
  ASSERT_TRUE(map);
  EXPECT_TRUE(map->IsVertical());
  EXPECT_EQ(map->GetOrdering(), "Japan1");
  EXPECT_EQ(map->GetCID(0x8141), 7887u);  // its own
  EXPECT_EQ(map->GetCID(0x93fa), 3284u);  // of the map below
  EXPECT_EQ(map, qvCMap::Find("90ms-RKSJ-V"));
  EXPECT_EQ(TextOf(*qvCMap::Find("Adobe-Japan1-UCS2"), 3284), "日");
  // Neither paths nor the mere beginning of a real name may find a map.
  for (const char* name : {"", "../../../../etc/passwd", "NoSuchMap", "Adobe-Japan1"}) {
    EXPECT_FALSE(qvCMap::Find(name)) << name;
  }
}

TEST(CMap, EndsSoonOnDamagedText) {
  for (const char* text : {"begincidrange <00000000> <ffffffff> 1", "beginbfchar <41>",
                           "beginbfrange <00000000> <ffffffff> <0041> endbfrange",
                           "begincodespacerange <> <>", "/Identity-H usecmap /x usecmap"}) {
    const auto map = qvCMap::Parse(text);
    std::size_t count = 0;
    map->ForEachText([&](std::uint32_t, const std::u16string&) { ++count; });
    // A range over all 32-bit codes must not lead to four billion calls.
    EXPECT_LE(count, std::size_t{1} << 20) << text;
    // Callers step on by this length, so a zero would keep them in their loop forever.
    EXPECT_GE(map->Next("A").length, 1) << text;
  }
}

TEST(CMap, HoldsNoMoreThanFontsNeed) {
  std::string text = "begincidrange <0042> <0042> 8 ";
  // 262,144 repeated entries use up the room: the entry before them is kept, the one after them is
  // dropped.
  for (int i = 0; i < 1 << 18; ++i)
    text += "<0001><0001>1 ";
  const auto map = qvCMap::Parse(text + "<0041> <0041> 7 endcidrange");
  EXPECT_EQ(map->GetCID(0x42), 8u);
  EXPECT_EQ(map->GetCID(0x41), 0u);
}
