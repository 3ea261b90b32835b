// Font programs whose few bytes say far more than a font can hold.
#include <gtest/gtest.h>

#include "fonts/writers/sfnt.h"
#include "platform/fonts/font_face.h"

namespace {

// A common font with one table in place of its own.
std::shared_ptr<const qvFontFace> FaceWith(const std::string& tag, Bytes table) {
  // Null tells the tests that the font is not installed.
  const auto face = qvFontFace::FromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  if (!face) return nullptr;
  qvFontTables tables;
  for (const char* name : {"cmap", "glyf", "head", "hhea", "hmtx", "loca", "maxp"})
    tables[name] = qvReadFontTable(*face, name);
  // Comes after the copying so that the given table wins over the font's own.
  tables[tag] = std::move(table);
  return qvFontFace::FromMemory(
      std::make_shared<const std::vector<std::uint8_t>>(qvWriteFontFile(tables, true)));
}

}  // namespace

TEST(DamagedPrograms, MayMapFourBillionCharacters) {
  constexpr int wide = 10, many_to_one = 13, header = 12;
  constexpr std::uint32_t last = 0xFFFFFFF0, glyph = 36;
  Bytes map;
  // The cmap header: version 0, one subtable, for platform 3 and encoding 10, which starts at byte
  // 12.
  for (const int number : {0, 1, 3, wide})
    qvPut16(map, number);
  qvPut32(map, header);
  qvPut16(map, many_to_one);
  qvPut16(map, 0);
  // Length 28, language 0 and one group, which gives glyph 36 to each character from 0x41 to
  // 0xFFFFFFF0.
  for (const std::uint32_t number : {28u, 0u, 1u, 0x41u, last, glyph})
    qvPut32(map, number);
  const auto face = FaceWith("cmap", map);
  ASSERT_TRUE(face);
  // Of all characters that share the glyph, the first is kept.
  const std::unordered_map<std::uint32_t, char32_t> expected = {{glyph, U'A'}};
  EXPECT_EQ(face->CharactersOfGlyphs(), expected);
}

TEST(DamagedPrograms, AreNotCopiedWhenEachGlyphIsAllOfThem) {
  constexpr int count = 1000;
  const auto whole = FaceWith("post", {});
  ASSERT_TRUE(whole);
  const auto size = static_cast<std::int64_t>(qvReadFontTable(*whole, "glyf").size());
  Bytes places;
  std::set<std::uint32_t> glyphs;
  for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
    // Even glyphs start at 0 and odd ones at the end, so each even glyph spans the whole table:
    // 500 copies if they were written out. Odd glyphs would run backwards.
    qvPut32(places, glyph % 2 ? size : 0);
    glyphs.insert(glyph);
  }
  const auto face = FaceWith("loca", places);
  ASSERT_TRUE(face);
  qvFontTables tables;
  // The same glyphs with the font's own places show that the refusal below is due to the places.
  EXPECT_TRUE(qvCopyTrueTypeTables(*whole, glyphs, tables));
  EXPECT_FALSE(qvCopyTrueTypeTables(*face, glyphs, tables));
}
