#include "platform/fonts/font_face.h"

#include <gtest/gtest.h>

#include <algorithm>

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
  const qvRectF bold = face->Emboldened()->Outline(a)->Bounds();
  EXPECT_NEAR(outline->Bounds().left - bold.left, 0.025 * em, 0.01 * em);
  EXPECT_NEAR(bold.right - outline->Bounds().right, 0.025 * em, 0.01 * em);

  // The same program from memory.
  const auto again = qvFontFace::FromMemory(face->GetProgram());
  ASSERT_TRUE(again);
  EXPECT_EQ(again->PostScriptName(), face->PostScriptName());
  EXPECT_EQ(again->Outline(a)->Bounds(), outline->Bounds());
}

INSTANTIATE_TEST_SUITE_P(Programs, FontFaces,
                         testing::Values(Program{"truetype/liberation/LiberationSans-Regular.ttf",
                                                 qvFontFace::Format::TrueType, 1366, true},
                                         Program{"opentype/urw-base35/NimbusSans-Regular.otf",
                                                 qvFontFace::Format::CFF, 667, true},
                                         Program{"type1/urw-base35/NimbusSans-Regular.t1",
                                                 qvFontFace::Format::Type1, 667, true}));

TEST(FontFace, RefusesWhatIsNoFont) {
  using Bytes = std::vector<std::uint8_t>;
  EXPECT_FALSE(qvFontFace::FromMemory(nullptr));
  EXPECT_FALSE(qvFontFace::FromMemory(std::make_shared<const Bytes>(1000, 7)));
  EXPECT_FALSE(qvFontFace::FromFile("/nowhere/font.ttf"));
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
