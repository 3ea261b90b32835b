#include "platform/fonts/font_face.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/page_work.h"
#include "tests/support/files.h"

namespace {

const std::filesystem::path fonts = "/usr/share/fonts";

struct Program {
  const char* file;
  qvFontFace::Format format;
  double advance_of_a;  // in units of the em
  bool names;
};

class FontFaces : public testing::TestWithParam<Program> {};

}  // namespace

TEST_P(FontFaces, AnswersForEveryKindOfProgram) {
  const Program& p = GetParam();
  const auto face = qvFontFace::FromFile(fonts / p.file);
  ASSERT_TRUE(face);
  EXPECT_EQ(face->GetFormat(), p.format);
  EXPECT_FALSE(face->IsBold());
  EXPECT_GT(face->Ascent(), 0);
  EXPECT_LT(face->Descent(), 0);
  const std::uint32_t a = face->GlyphOfCharacter(U'A');
  ASSERT_NE(a, 0u);
  EXPECT_EQ(face->GlyphOfCharacter(U'\U000F1234'), 0u);
  EXPECT_EQ(face->GlyphOfName("A"), p.names ? a : 0);
  EXPECT_EQ(face->Advance(a), p.advance_of_a);

  // An A stands on the baseline, upwards, and has a hole.
  const qvPathRef outline = face->Outline(a);
  EXPECT_EQ(outline, face->Outline(a));
  EXPECT_NEAR(outline->Bounds().top, 0, 1);
  const double em = face->UnitsPerEm();
  EXPECT_NEAR(outline->Bounds().bottom, 0.7 * em, 0.05 * em);
  EXPECT_EQ(std::ranges::count(outline->Verbs(), qvPath::Verb::Close), 2);
  EXPECT_TRUE(face->Outline(face->GlyphOfCharacter(U' '))->IsEmpty());
  EXPECT_TRUE(face->Outline(1'000'000)->IsEmpty());

  // Thicker on both sides.
  EXPECT_GT(face->Emboldened(50)->Outline(a)->Bounds().left,
            face->Emboldened()->Outline(a)->Bounds().left);
  const qvRectF bold = face->Emboldened()->Outline(a)->Bounds();
  EXPECT_NEAR(outline->Bounds().left - bold.left, 0.025 * em, 0.01 * em);
  EXPECT_NEAR(bold.right - outline->Bounds().right, 0.025 * em, 0.01 * em);

  // The same program from memory.
  const auto again = qvFontFace::FromMemory(face->GetProgram());
  ASSERT_TRUE(again);
  EXPECT_EQ(again->PostScriptName(), face->PostScriptName());
  EXPECT_EQ(again->Outline(a)->Bounds(), outline->Bounds());
}

INSTANTIATE_TEST_SUITE_P(
    Programs, FontFaces,
    testing::Values(
        Program{"truetype/liberation/LiberationSans-Regular.ttf", qvFontFace::Format::TrueType,
                1366, true},
        Program{"opentype/urw-base35/NimbusSans-Regular.otf", qvFontFace::Format::CFF, 667, true},
        Program{"type1/urw-base35/NimbusSans-Regular.t1", qvFontFace::Format::Type1, 667, true}),
    [](const auto& info) {
      return std::filesystem::path(info.param.file).extension().string().substr(1);
    });

TEST(FontFace, RefusesWhatIsNoFont) {
  using Bytes = std::vector<std::uint8_t>;
  EXPECT_FALSE(qvFontFace::FromMemory(nullptr));
  EXPECT_FALSE(qvFontFace::FromMemory(std::make_shared<const Bytes>(1000, 7)));
  EXPECT_FALSE(qvFontFace::FromFile("/nowhere/font.ttf"));
}

// Its only part counts 1024 units to the em, and has one glyph, a square.
TEST(FontFace, HasOutlinesAlsoInUnitsOfTheirOwn) {
  const std::vector<std::uint8_t> program = {
      0x01, 0x00, 0x04, 0x01, 0x00, 0x01, 0x01, 0x01, 0x02, 0x41, 0x00, 0x01, 0x01, 0x01,
      0x18, 0x8C, 0x8C, 0x8B, 0x0C, 0x1E, 0x1C, 0x00, 0x2A, 0x0F, 0x1C, 0x00, 0x2D, 0x0C,
      0x25, 0x1C, 0x00, 0x43, 0x0C, 0x24, 0x1C, 0x00, 0x30, 0x11, 0x00, 0x00, 0x00, 0x00,
      0x00, 0x00, 0x01, 0x00, 0x00, 0x00, 0x00, 0x02, 0x01, 0x01, 0x02, 0x0E, 0x0E, 0x8B,
      0x8B, 0x15, 0xF8, 0x94, 0xF8, 0x94, 0x1C, 0xFE, 0x00, 0x06, 0x0E, 0x00, 0x01, 0x01,
      0x01, 0x1A, 0x1E, 0xA0, 0x00, 0x97, 0x65, 0x62, 0x5F, 0x8B, 0x8B, 0x1E, 0xA0, 0x00,
      0x97, 0x65, 0x62, 0x5F, 0x8B, 0x8B, 0x0C, 0x07, 0x8B, 0x1C, 0x00, 0x61, 0x12};
  const auto face =
      qvFontFace::FromMemory(std::make_shared<const std::vector<std::uint8_t>>(program));
  ASSERT_TRUE(face);
  EXPECT_EQ(face->Outline(1)->Bounds(), (qvRectF{0, 0, 500, 500}));
}

TEST(FontFace, OpensAFileOnce) {
  const auto file = fonts / "truetype/liberation/LiberationSans-Bold.ttf";
  const auto face = qvFontFace::FromFile(file);
  ASSERT_TRUE(face);
  EXPECT_EQ(face, qvFontFace::FromFile(file));
  EXPECT_TRUE(face->IsBold());
  EXPECT_EQ(face->FamilyName(), "Liberation Sans");
  // By the codes of a certain character map.
  EXPECT_TRUE(face->HasCharacterMap(3, 1));
  EXPECT_EQ(face->GlyphOfCode(3, 1, 'B'), face->GlyphOfCharacter(U'B'));
  EXPECT_EQ(face->GlyphOfCode(3, 0, 'B'), 0u);
}

// Thirty glyphs in a row, each of which shows the next one twice.
TEST(FontFace, ReadsNoGlyphThatIsAnAvalancheOfOthers) {
  const auto face = qvFontFace::FromFile(fonts / "truetype/dejavu/DejaVuSans.ttf");
  ASSERT_TRUE(face);
  std::vector<std::uint8_t> program = *face->GetProgram();
  const auto number_at = [&](std::size_t at) {
    return std::size_t{program[at]} << 24 | program[at + 1] << 16 | program[at + 2] << 8 |
           program[at + 3];
  };
  const auto find_table = [&](std::string_view name) {
    const auto entry = std::ranges::search(program, name);
    return number_at(static_cast<std::size_t>(entry.begin() - program.begin()) + 8);
  };
  const std::size_t places = find_table("loca");
  const std::size_t glyphs = find_table("glyf");
  constexpr std::uint8_t first = 36;
  constexpr std::uint8_t box[8] = {};
  for (std::uint8_t glyph = first; glyph < first + 30; ++glyph) {
    auto next = program.begin() +
                static_cast<std::ptrdiff_t>(glyphs + number_at(places + std::size_t{4} * glyph));
    const auto write = [&](std::initializer_list<std::uint8_t> bytes) {
      next = std::ranges::copy(bytes, next).out;
    };
    write({0xFF, 0xFF});
    next = std::ranges::copy(box, next).out;
    for (const std::uint8_t more_follow : {0x20, 0})
      write({0, static_cast<std::uint8_t>(2 | more_follow), 0, static_cast<std::uint8_t>(glyph + 1),
             0, 0});
  }
  const auto changed =
      qvFontFace::FromMemory(std::make_shared<const std::vector<std::uint8_t>>(std::move(program)));
  ASSERT_TRUE(changed);
  const qvPageWork page;
  EXPECT_FALSE(qvPageWork::TakeLoss());
  EXPECT_TRUE(changed->Outline(first)->IsEmpty());
  EXPECT_TRUE(qvPageWork::TakeLoss());
  EXPECT_FALSE(changed->Outline(first + 30)->IsEmpty());
}
