// Fonts as documents describe them: the glyph, width and text behind each code.
#include "fonts/font.h"

#include <gtest/gtest.h>

#include "core/filters/filters.h"
#include "fonts/classes.h"
#include "fonts/font_export.h"
#include "fonts/similar_family.h"
#include "fonts/writers/font_writer.h"
#include "pdf/syntax/objects/class_table.h"
#include "pdf/syntax/reading/source.h"
#include "platform/text.h"
#include "tests/support/files.h"
#include "tests/support/spent_page.h"

namespace {

constexpr const char* sans = "/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf";
constexpr const char* roman = "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf";
constexpr const char* roman_type1 = "/usr/share/fonts/type1/urw-base35/NimbusRoman-Regular.t1";

// Where the objects inside a font's dictionary get their classes from.
qvPDFSource& Source() {
  // Static objects go in reverse order, so the source ends before its owner and the owner before
  // the classes. All tests share the source, and objects added to it stay: those that need one use
  // the numbers 7, 8 and 9.
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddFontClasses(table);
    return table;
  }();
  static IqvPDFOwner owner(classes);
  // The stream is empty; tests put in objects with AddObject.
  static qvPDFSource source(qvBasicStream::Owning({}), owner);
  return source;
}

// A font from its dictionary, with an embedded program or without.
qvRef<qvPDFFont> MakeFont(const std::string& keys, const char* program = nullptr, int flags = 32) {
  // The keys come without the outer brackets and may hold whole descendants or references such as
  // "8 0 R".
  qvPDFCoreObject dictionary;
  EXPECT_TRUE(dictionary.ReadText("<</Type/Font" + keys + ">>"));
  auto font = qvMakeRef<qvPDFFont>();
  // With the source at hand, references can be followed and inner dictionaries become objects of
  // their own classes.
  EXPECT_TRUE(font->ReadValue(dictionary.GetContent(), &Source()));
  if (program) {
    auto file = qvMakeRef<qvPDFCoreObject>();
    file->GetBody().SetData(ReadFileBytes(program));
    auto descriptor = qvMakeRef<qvPDFFontDescriptor>();
    // Type 1 and OpenType programs go under this key too, so their kind has to be told from their
    // bytes.
    descriptor->FontFile2.Set(file);
    // In these flags 2 stands for serifs, 4 for a symbolic font and 32 for a nonsymbolic one. The
    // default is 32.
    descriptor->Flags = flags;
    font->FontDescriptor.Set(descriptor);
  }
  return font;
}

struct Shown {
  std::string glyph;
  int advance;  // thousandths of an em
  std::string text;
  friend bool operator==(const Shown&, const Shown&) = default;
  friend std::ostream& operator<<(std::ostream& out, const Shown& shown) {
    return out << shown.glyph << ' ' << shown.advance << ' ' << shown.text;
  }
};

// Follows one byte through the font: to a code, then to its glyph, width and text.
Shown Show(const qvPDFFont& font, char code) {
  const auto codes = font.ReadCodes(qvString::FromBytes({&code, 1}));
  EXPECT_EQ(codes.size(), 1u);
  std::u16string text;
  font.AppendText(codes[0].code, text);
  // Advances are parts of an em in floating point. Rounding makes 0.444 exactly 444, so results
  // can be compared as whole numbers.
  return {font.GetFace()->GlyphName(font.GetGlyphIndex(codes[0].code)),
          static_cast<int>(std::lround(codes[0].advance * 1000)), WideToUTF8(text)};
}

}  // namespace

TEST(Font, FindsGlyphsOfSimpleFonts) {
  // Each case takes another way to the glyph. In "difference" the list starts at 65 with B, so
  // code 66, written 'B', is fi and takes the second width, 2. In "base encoding" 228 is 0xE4, the
  // first code with a width. The fonts without a program get their widths from what is known of
  // their names.
  const struct {
    const char* name;
    const char* keys;
    const char* program;
    int flags;
    char code;
    Shown shown;
  } cases[] = {
      {"base encoding",
       "/Subtype/Type1/Encoding/WinAnsiEncoding/FirstChar 228/Widths[444]",
       roman,
       32,
       '\xe4',
       {"adieresis", 444, "ä"}},
      {"difference",
       "/Subtype/Type1/Encoding<</Differences[65/B/fi]>>/FirstChar 65/Widths[1 2]",
       roman,
       32,
       'B',
       {"fi", 2, "fi"}},
      {"the program's own", "/Subtype/Type1", roman_type1, 4, '\xae', {"fi", 556, "fi"}},
      {"TrueType by names",
       "/Subtype/TrueType/Encoding/MacRomanEncoding",
       sans,
       32,
       '\x8a',
       {"adieresis", 556, "ä"}},
      {"TrueType by codes", "/Subtype/TrueType", sans, 4, 'Q', {"Q", 778, "Q"}},
      {"standard font", "/Subtype/Type1/BaseFont/Helvetica", nullptr, 0, 'W', {"W", 944, "W"}},
      {"standard signs", "/Subtype/Type1/BaseFont/Symbol", nullptr, 0, 'a', {"alpha", 631, "α"}},
      {"dingbats", "/Subtype/Type1/BaseFont/ZapfDingbats", nullptr, 0, '4', {"a20", 846, "✔"}},
      {"bold by name",
       "/Subtype/TrueType/BaseFont/ABCDEF+Arial,Bold",
       nullptr,
       0,
       '!',
       {"exclam", 333, "!"}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Show(*MakeFont(c.keys, c.program, c.flags), c.code), c.shown) << c.name;
  }
}

TEST(Font, FindsGlyphsWhereOnlyTheTableOfPlatform0KnowsThem) {
  // The installed font is changed in memory, so that its cmap table is as short of subtables as
  // some embedded ones.
  Bytes program = ReadFileBytes(sans);
  constexpr std::string_view name = "cmap";
  const auto entry = std::ranges::search(program, name).begin();
  // A directory entry holds the tag, a checksum and then the offset in bytes 8 to 11. Byte 8 is
  // left out, which holds for files below 16 MB.
  const auto table = program.begin() + (entry[9] << 16 | entry[10] << 8 | entry[11]);
  // Subtable records of 8 bytes follow a header of 4, and the low byte of the platform is the
  // second in each. Platform 1 becomes 9, which means nothing to a reader, and the others become
  // 0.
  for (int i = 0; i < table[3]; ++i)
    table[4 + 8 * i + 1] = table[4 + 8 * i + 1] == 1 ? 9 : 0;
  const TemporaryFolder folder;
  WriteFileBytes(folder / "font.ttf", std::string(program.begin(), program.end()));
  // Symbolic and without an encoding, so that the code has to go through the cmap table.
  const auto font = MakeFont("/Subtype/TrueType", (folder / "font.ttf").c_str(), 4);
  EXPECT_EQ(Show(*font, '\xe4').glyph, "adieresis");  // a code without a name
}

TEST(Font, KnowsTheExpertEncoding) {
  const auto font = MakeFont("/Subtype/Type1/BaseFont/Times-Roman/Encoding/MacExpertEncoding");
  // Three codes give four characters, because the ligature is read as two letters.
  EXPECT_EQ(WideToUTF8(font->DecodeStringW(qvString::FromBytes("WH\xda"))), "fi½¹");
}

TEST(Font, ReadsAndWritesTextOfCompositeFonts) {
  // W makes the CIDs 231 to 389 half an em wide. W2 gives CID 3284 a downward step of 900 and an
  // origin at 450, 800.
  const auto font = MakeFont(
      "/Subtype/Type0/BaseFont/Any/Encoding/90ms-RKSJ-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType0/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>"
      "/W[231 389 500]/W2[3284[-900 450 800]]>>]");

  // The brace is byte 0x7B, the second half of 本. Six bytes make four codes.
  const qvString text = qvString::FromBytes("\x93\xfa\x96{ A");  // 日本 A
  EXPECT_EQ(WideToUTF8(font->DecodeStringW(text)), "日本 A");
  const auto codes = font->ReadCodes(text);
  ASSERT_EQ(codes.size(), 4u);
  EXPECT_TRUE(font->IsUpright());
  // The step of -900 in W2 comes out as a positive 0.9. The next sign has no entry and moves on by
  // a full em.
  EXPECT_FLOAT_EQ(codes[0].advance, 0.9f);
  EXPECT_FLOAT_EQ(codes[1].advance, 1);
  EXPECT_TRUE(codes[2].blank);
  std::uint32_t code = 0;
  EXPECT_TRUE(font->LookupCharCode(u'本', code));
  EXPECT_EQ(code, 0x967bu);

  const auto without_map = MakeFont(
      "/Subtype/Type0/BaseFont/Any/Encoding/Identity-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType0/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]");
  // Codes are CIDs here and the font has no text map, so the letter is found through the known
  // texts of Japan1.
  EXPECT_TRUE(without_map->LookupCharCode(u'あ', code));
  EXPECT_EQ(code, 843u);  // not the narrow one

  // Upright glyphs hang below their place, in the middle.
  struct Target : IqvGlyphTarget {
    void DrawGlyphs(const std::shared_ptr<const qvFontFace>&, const qvMatrix&,
                    std::span<const qvPlacedGlyph> some) override {
      glyphs.insert(glyphs.end(), some.begin(), some.end());
    }
    std::vector<qvPlacedGlyph> glyphs;
  } target;
  // The steps between the places fit a size of 100: 90 for the first sign, then 100 each.
  const qvPointF places[] = {{0, 0}, {0, 90}, {0, 190}, {0, 290}};
  // The negative scale turns y downwards, as on a screen.
  font->LayoutGlyphRun(target, qvMatrix::Scale(100, -100), codes, places);
  ASSERT_EQ(target.glyphs.size(), 4u);
  // The origin from W2 at size 100 is 45 to the right and 80 up, so the glyph moves 45 left and 80
  // down.
  EXPECT_FLOAT_EQ(target.glyphs[0].x, -45);
  EXPECT_FLOAT_EQ(target.glyphs[0].y, 80);
  // Without an entry the origin lies at half the width and 880 up: half of 500 gives 25, and 290 +
  // 88 is 378.
  EXPECT_FLOAT_EQ(target.glyphs[3].x, -25);
  EXPECT_FLOAT_EQ(target.glyphs[3].y, 378);
}

TEST(Font, MakesRoomForALineOfManyStringsInFewSteps) {
  const auto font = MakeFont("/Subtype/Type1/BaseFont/Helvetica");
  std::vector<IqvLineFont::Code> codes;
  std::size_t capacity = 0;
  int steps = 0;
  for (int i = 0; i < 10'000; ++i) {
    // This form adds to the codes already there, as when a line is put together from many strings.
    font->ReadCodes(std::string_view("ab"), codes);
    // Counts the changes of capacity. Making room for just two more codes each time would move the
    // whole list again and again, up to 10,000 times; growth by a factor needs a few dozen moves
    // at most.
    steps += std::exchange(capacity, codes.capacity()) != codes.capacity();
  }
  EXPECT_EQ(codes.size(), 20'000u);
  EXPECT_LT(steps, 100);
}

// The glyphs with a figure that a font draws for the bytes.
std::vector<std::uint32_t> DrawnFigures(const qvPDFFont& font, std::string_view bytes) {
  struct : IqvGlyphTarget {
    void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix&,
                    std::span<const qvPlacedGlyph> glyphs) override {
      for (const qvPlacedGlyph& glyph : glyphs) {
        // Spaces have an empty outline and are left out, while glyph 0 counts if the font draws a
        // box for it.
        if (!face->Outline(glyph.glyph)->IsEmpty()) drawn.push_back(glyph.glyph);
      }
    }
    std::vector<std::uint32_t> drawn;
  } target;
  const auto codes = font.ReadCodes(qvString::FromBytes(bytes));
  // All glyphs may lie on one spot, since their numbers alone matter.
  font.LayoutGlyphRun(target, {}, codes, std::vector<qvPointF>(codes.size()));
  return target.drawn;
}

TEST(Font, WithoutProgramFindsItsGlyphsOrSaysThatItCannot) {
  using namespace std::string_view_literals;
  struct Case {
    const char* keys;
    // A view with its length, as the two-byte codes contain zeros that would end a plain string.
    std::string_view bytes;
    const char16_t* text;
  };
  // Codes of the first two fonts are glyph numbers of a face that is not embedded. In Arial's
  // order most plain letters lie 29 below their character: 0x39 is 57, and 57 + 29 is 86, "V". For
  // Calibri no such order is known, so there is no text. The last two get their meaning from the
  // encoding.
  for (const Case& c : std::initializer_list<Case>{
           {"/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/Arial,Bold>>]",
            "\0\x39\0\x52\0\x4F\0\x03\0\x70\0\xB6"sv, u"Vol é’"},
           {"/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/Calibri>>]",
            "\0\x39"sv, u""},
           {"/Encoding/90ms-RKSJ-H/DescendantFonts[<</Subtype/CIDFontType0>>]", "\x93\xfa\x96\x7b",
            u"日本"},
           {"/Encoding/GBK-EUC-H/DescendantFonts[<</Subtype/CIDFontType0>>]", "\xd6\xd0", u"中"}}) {
    const auto font = MakeFont(std::string("/Subtype/Type0") + c.keys);
    const qvString bytes = qvString::FromBytes(c.bytes);
    EXPECT_EQ(font->DecodeStringW(bytes), c.text);
    // An empty text marks the case where the font must admit that it can't tell.
    const bool is_known = c.text[0] != 0;
    EXPECT_EQ(std::ranges::count(DrawnFigures(*font, c.bytes), 0u) == 0, is_known) << c.keys;
    // Must be the first question to this font, because the answer changes: a missing glyph is
    // reported once, and the same codes then give false.
    EXPECT_EQ(font->FirstMissesGlyph(font->ReadCodes(bytes)), !is_known) << c.keys;
    EXPECT_FALSE(font->FirstMissesGlyph(font->ReadCodes(bytes)));
  }
}

TEST(Font, SharesItsProgramWhichNoPageReadsInPart) {
  const Bytes program = ReadFileBytes(sans);
  qvPDFFontDescriptor descriptors[2];
  const SpentPage page;
  for (qvPDFFontDescriptor& descriptor : descriptors) {
    // Each descriptor gets a stream of its own, packed separately, so the programs can be shared
    // by their content alone.
    descriptor.FontFile2.Set(qvMakeRef<qvPDFCoreObject>());
    descriptor.FontFile2->GetBody().SetEncodedData(qvFlateEncodeBuffer(program),
                                                   qvVariant::Name("FlateDecode"));
    ASSERT_TRUE(descriptor.GetProgram());
  }
  EXPECT_TRUE(*descriptors[0].GetProgram() == program);
  // Compares what GetProgram hands out, not the bytes: both descriptors lead to one program.
  EXPECT_EQ(descriptors[0].GetProgram(), descriptors[1].GetProgram());
}

TEST(Font, ShowsNewTextWithCodesOfKnownWidth) {
  // A has two codes, 1 by the differences and 65 by WinAnsi, but the widths cover just code 1.
  const auto font = MakeFont(
      "/Subtype/TrueType/FirstChar 1/LastChar 1/Widths[667]"
      "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[1/A]>>",
      sans);
  // The width for codes without one must not pass as a known width; otherwise B could be shown
  // with code 66.
  font->FontDescriptor->MissingWidth = 250;
  EXPECT_EQ(font->FindShownCode('A'), char16_t{1});
  EXPECT_EQ(font->FindShownCode('B'), std::nullopt);

  // A combining accent has a true width of zero, which differs from having none.
  const auto accent = MakeFont(
      "/Subtype/TrueType/FirstChar 1/LastChar 1/Widths[0]/Encoding<</Differences[1/acutecomb]>>",
      "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
  EXPECT_EQ(accent->FindShownCode(0x301), char16_t{1});
}

TEST(Font, DrawsNothingForTheBlankThatASubsetLacks) {
  const auto face = qvFontFace::FromFile(sans);
  qvFontWriter writer(face);
  writer.AddCharacter('A', face->GlyphOfCharacter('A'));
  const auto font = MakeFont("/Subtype/TrueType/Encoding/WinAnsiEncoding");
  font->SetInnermostProgram(writer.WriteOpenType("Subset", "Regular"));
  // The writer put in A alone. B shows as glyph 0, the box, while the space draws nothing although
  // it is missing as well.
  EXPECT_EQ(DrawnFigures(*font, "A B"), (std::vector{face->GlyphOfCharacter('A'), 0u}));
}

TEST(Font, DrawsNothingForTabsAndLineEndsInASubstitute) {
  for (const char* const keys :
       {"/Subtype/TrueType/BaseFont/Arial/Encoding/WinAnsiEncoding",
        "/Subtype/Type1/BaseFont/Helvetica/Encoding<</Differences[9/controlHT 13/.notdef]>>"}) {
    const auto font = MakeFont(keys);
    // Of six bytes just A and B leave a figure. The literal is split because B would otherwise be
    // read as part of the hex number.
    EXPECT_EQ(DrawnFigures(*font,
                           "A\t\r\n\x01"
                           "B")
                  .size(),
              2u)
        << keys;
  }
}

TEST(Font, FindsTheCodeOfALetterThatHasAWidthAndAGlyph) {
  const auto font = MakeFont(
      "/Subtype/TrueType/FirstChar 1/LastChar 1/Widths[500]/Encoding<</BaseEncoding"
      "/WinAnsiEncoding/Differences[1/n]>>",
      sans);
  // The n at 110 has no width, so code 1 is the one to use.
  EXPECT_EQ(font->FindShownCode('n'), 1);
  std::string widths;
  // Sixteen widths, for the codes 44 to 59.
  for (int code = ','; code <= ';'; ++code)
    widths += " 500";
  // Code 44, the usual place of the comma, has a width but a name without a glyph. The comma that
  // can be shown is at 59.
  const auto symbols = MakeFont("/Subtype/Type1/FirstChar 44/LastChar 59/Widths[" + widths +
                                    "]/Encoding<</Differences[44/unknown 59/comma]>>",
                                roman_type1);
  EXPECT_EQ(symbols->FindShownCode(','), ';');
}

TEST(Font, IsJoinedByAnInstalledFaceOfItsKind) {
  const char* const mono = "/usr/share/fonts/truetype/liberation/LiberationMono-Regular.ttf";
  // Flags may mislead: 34 claims serifs for a sans face, and 4 says nothing of them for a roman
  // one. The answer must follow the shapes.
  for (const auto& [program, flags, family] : {std::tuple{sans, 32, u"Liberation Sans"},
                                               {sans, 34, u"Liberation Sans"},
                                               {roman, 4, u"Liberation Serif"},
                                               {mono, 32, u"Liberation Mono"}}) {
    const auto font = MakeFont("/Subtype/Type1/Encoding/WinAnsiEncoding", program, flags);
    // The wanted family is not installed, so the font itself has to show which one is like it. A
    // known family, as in the next line, is kept.
    EXPECT_EQ(qvFindSimilarFamily(*font, u"Nobody's"), family) << program << flags;
    EXPECT_EQ(qvFindSimilarFamily(*font, u"Arial"), u"Arial");
  }
}

// Without the capitals that stand on feet.
TEST(Font, TellsSerifsOfASlantedSubsetByItsRoundLetters) {
  const std::string folder = "/usr/share/fonts/truetype/liberation/Liberation";
  for (const auto& [family, serif] : {std::pair{"Serif", true}, {"Sans", false}}) {
    for (const std::string style : {"-Italic", "-BoldItalic"}) {
      const auto face = qvFontFace::FromFile(folder + family + style + ".ttf");
      qvFontWriter writer(face);
      // No letter here has the straight feet that make serifs easy to find in upright capitals.
      for (const char letter : {'a', 'n', 'o'})
        writer.AddCharacter(static_cast<char32_t>(letter),
                            face->GlyphOfCharacter(static_cast<char32_t>(letter)));
      // Neither the name nor a descriptor hints at serifs, which leaves the outlines.
      const auto font =
          MakeFont("/Subtype/TrueType/BaseFont/Nobodys-Italic/Encoding/WinAnsiEncoding");
      font->SetInnermostProgram(writer.WriteOpenType("Subset", "Italic"));
      EXPECT_EQ(qvShowsSerifs(*font), serif) << family << style;
    }
  }
}

TEST(Font, KnowsBoldFacesByTheNamesOfTheirFamilies) {
  // Short forms such as Medi, Demi, BX, Blk and a final .B mean bold. Demian, Medium and Medina
  // start alike and must not match, so it takes more than a search for the letters.
  for (const auto& [name, is_bold] : {std::pair{"ABCDEF+NimbusRomNo9L-Medi", true},
                                      {"NimbusRomNo9L-MediItal", true},
                                      {"URWGothicL-Demi", true},
                                      {"URWGothicDemi", true},
                                      {"Demian-Regular", false},
                                      {"CMBX10", true},
                                      {"NimbusRomNo9L-Regu", false},
                                      {"Frutiger-Medium", false},
                                      {"Medina", false},
                                      {"HelveticaLTStd-BlkCond", true},
                                      {"ABCDEF+AdvOT6c1def61.B+20", true},
                                      {"AdvOTffbb85e5.I", false}}) {
    // There is no descriptor or program, so the name decides.
    EXPECT_EQ(MakeFont(std::string("/Subtype/Type1/BaseFont/") + name)->IsBold(), is_bold) << name;
  }
}

TEST(Font, EmbedsGlyphsAsWideAsTheCodesThatAreShown) {
  // Code 66 shows A but is 700 wide, which is not the width of Arial's own A.
  const auto font = MakeFont(
      "/Subtype/TrueType/BaseFont/Arial/FirstChar 66/LastChar 66/Widths[700]"
      "/Encoding<</BaseEncoding/WinAnsiEncoding/Differences[66/A]>>");
  ASSERT_TRUE(font->EmbedSubstitute());
  font->BuildGlyphInfo();
  const qvFontFace& face = *font->GetFace();
  // The embedded glyph takes the width of the code. Advances are whole units, so one unit of
  // difference is allowed: with 2048 units 0.7 em would be 1433.6.
  EXPECT_NEAR(face.Advance(font->GetGlyphIndex(66)), 0.7 * face.UnitsPerEm(), 1);
}

TEST(Font, IsAsBoldAsItsTrueTypeProgramSays) {
  const char* const bold = "/usr/share/fonts/truetype/liberation/LiberationSans-Bold.ttf";
  // The flag asks for bold in both fonts, and the program's own weight overrules it.
  constexpr int forced = 32 + qvPDFFontDescriptor::ForceBold;
  EXPECT_FALSE(MakeFont("/Subtype/TrueType/BaseFont/Any", sans, forced)->IsBold());
  EXPECT_TRUE(MakeFont("/Subtype/TrueType/BaseFont/Any", bold, forced)->IsBold());
}

TEST(Font, IsNotBoldByForceWhereItsStemsAreThin) {
  // The flags 262176 are 262144, which forces bold, and 32. Stems of 80 speak against it and 140
  // for it; 0 says nothing, so the flag holds.
  for (const auto& [stem, is_bold] : {std::pair{"80", false}, {"140", true}, {"0", true}}) {
    EXPECT_EQ(MakeFont(std::string("/Subtype/TrueType/BaseFont/Lora/FontDescriptor"
                                   "<</Type/FontDescriptor/Flags 262176/StemV ") +
                       stem + ">>")
                  ->IsBold(),
              is_bold)
        << stem;
  }
}

// Nobody could click letters whose text is a third as high as they are.
TEST(Font, IsAsHighAsItsLettersWhereItsDescriptorCannotBeTrue) {
  const auto make = [](const std::string& heights) {
    return MakeFont(
        "/Subtype/TrueType/BaseFont/Arial/FontDescriptor<</Type/FontDescriptor/Flags 32" + heights +
        ">>");
  };
  // Heights that can be true are taken as they are, in thousandths of an em.
  EXPECT_FLOAT_EQ(make("/Ascent 700/Descent -100")->GetAscent(), 0.7f);
  // Together 255 thousandths, a quarter of an em, and the box repeats the same numbers, so it
  // can't serve as a witness. The heights have to come from elsewhere.
  const auto low = make("/Ascent 219/Descent -36/FontBBox[0 -36 1000 219]");
  EXPECT_GT(low->GetAscent(), 0.7f);
  // Descents are given as positive numbers, though the dictionary holds negative ones.
  EXPECT_GT(low->GetDescent(), 0.15f);
}

TEST(Font, KnowsItalicFacesByTheNamesOfTheirFamilies) {
  // In these families "ti" stands for italic and "r" for upright. A final .BI is bold and italic,
  // while .B is bold alone.
  for (const auto& [name, is_italic] : {std::pair{"ABCDEF+cmti10", true},
                                        {"cmr10", false},
                                        {"AdvOTffbb85e5.BI", true},
                                        {"AdvOT6c1def61.B+20", false}}) {
    EXPECT_EQ(MakeFont(std::string("/Subtype/Type1/BaseFont/") + name)->IsItalic(), is_italic)
        << name;
  }
}

TEST(Font, ReadsTheOperatorsOfFormulas) {
  std::u16string text;
  // There is no text map, so the names must do. They carry the size of the sign as well, as in
  // summationdisplay.
  const auto font = MakeFont(
      "/Subtype/Type1/BaseFont/CMEX10/Encoding<</Differences[88/summationdisplay/integraltext]>>");
  // Both texts are added to one string, in the order of the codes.
  for (const std::uint32_t code : {88, 89})
    font->AppendText(code, text);
  EXPECT_EQ(text, u"\u2211\u222B");
}

// Many producers leave the flag out.
TEST(Font, TellsOtherProgramsWhetherItHasSerifs) {
  // Both flags are wrong: 34 claims serifs for the sans face and 32 lacks them for the roman one.
  // The result must follow the program.
  for (const auto& [program, flags] : {std::pair{sans, 34}, {roman, 32}}) {
    const auto font = MakeFont("/Subtype/Type1/Encoding/WinAnsiEncoding", program, flags);
    EXPECT_EQ(zwFontSubstitutionData(*font).serif, program == roman);
    EXPECT_EQ(zwFontSubstitutionData(*font).sans_serif, program == sans);
  }
}

TEST(Font, TurnsTheDashOfASubstituteInColumns) {
  const auto font = MakeFont(
      "/Subtype/Type0/BaseFont/Any/Encoding/90ms-RKSJ-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType0/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>>>]");
  struct Target : IqvGlyphTarget {
    void DrawGlyphs(const std::shared_ptr<const qvFontFace>& face, const qvMatrix& em,
                    std::span<const qvPlacedGlyph> glyphs) override {
      const double unit = 1.0 / face->UnitsPerEm();
      // From glyph units to the em, then to the text's size and direction, then to the glyph's
      // place. Another order would scale the place too.
      box = qvMatrix::Scale(unit, unit)
                .Then(em)
                .Then(qvMatrix::Translation(glyphs[0].x, glyphs[0].y))
                .BoundsOf(face->Outline(glyphs[0].glyph)->Bounds());
    }
    qvRectF box;
  } target;
  const qvPointF place;
  font->LayoutGlyphRun(target, qvMatrix::Scale(100, -100),
                       font->ReadCodes(qvString::FromBytes("\x81\x5c")), {&place, 1});
  // The turned dash is a thin stroke around the middle of the column, at 0, and about one em of
  // 100 long. Without the turn it would be wide and flat.
  EXPECT_NEAR(target.box.left, 0, 20);
  EXPECT_NEAR(target.box.right, 0, 20);
  EXPECT_NEAR(target.box.top, 0, 10);
  EXPECT_NEAR(target.box.bottom, 100, 10);
}

TEST(Font, GlyphProceduresTellHowLargeTheirTextLooks) {
  // The first glyph may be the box for missing signs.
  const auto texts = qvMakeRef<qvPDFCoreObject>();
  // Text for code 2 alone; code 1 stays without, like a box for missing signs.
  const std::string_view map = "1 beginbfchar <02> <6F22> endbfchar";
  texts->GetBody().SetData({map.begin(), map.end()});
  Source().AddObject(8, texts);
  // The matrix makes 100 units one em. An x of 50 units suits letters of one em, and a Han sign is
  // a full em wide. In the last font the glyph names say nothing, so its size comes from the text
  // of the second code.
  for (const auto& [glyph, keys] : {std::pair("x", "/Widths[50]"),
                                    {"uni6F22", "/Widths[100]"},
                                    {"g0/g1", "/Widths[100 100]/ToUnicode 8 0 R"}}) {
    const auto font = MakeFont("/Subtype/Type3/FontMatrix[.01 0 0 .01 0 0]/FirstChar 1" +
                               std::string(keys) + "/Encoding<</Differences[1/" + glyph + "]>>");
    EXPECT_FLOAT_EQ(font->GetApparentEm(), 1) << glyph;
  }
}

// Nobody has typed the strokes that make Arabic words longer, so a list of typed letters lacks
// them.
TEST(Font, KnowsTheStrokeBetweenNumberedArabicGlyphs) {
  // Code 42, the asterisk, is in neither map. Among Arabic letters it is taken for the lengthening
  // stroke, among Latin ones for itself.
  for (const auto& [letters, stroke] :
       {std::pair("<01> <0645> <02> <062F>", u"\u0640"), {"<01> <0041> <02> <0042>", u"*"}}) {
    const std::string map = "2 beginbfchar " + std::string(letters) + " endbfchar";
    const auto texts = qvMakeRef<qvPDFCoreObject>();
    texts->GetBody().SetData({map.begin(), map.end()});
    // Each pass puts its own map under number 9, so this has to come before the font that refers
    // to it.
    Source().AddObject(9, texts);
    const auto font = MakeFont("/Subtype/TrueType/ToUnicode 9 0 R", sans, 4);
    EXPECT_EQ(font->DecodeStringW(qvString::FromBytes("*")), stroke);
  }
}

TEST(Font, LetsTheTargetRunGlyphProcedures) {
  const auto procedure = qvMakeRef<qvPDFCoreObject>();
  Source().AddObject(7, procedure);
  // Code 65 has a procedure; 66 is named "none" and has no entry in CharProcs.
  const auto font = MakeFont(
      "/Subtype/Type3/FontMatrix[.01 0 0 .01 0 0]/FontBBox[0 -10 50 80]/CharProcs<</box 7 0 R>>"
      "/Encoding<</Differences[65/box/none]>>/FirstChar 65/Widths[50 20]");
  struct Target : IqvGlyphTarget {
    void DrawGlyphProcedure(qvPDFCoreObject& content, qvPDFCoreObject* resources,
                            const qvMatrix& matrix) override {
      drawn.push_back(&content);
      // The font has no resources of its own, and the font object itself is what arrives here.
      font = resources;
      last = matrix;
    }
    std::vector<qvPDFCoreObject*> drawn;
    qvPDFCoreObject* font = nullptr;
    qvMatrix last;
  } target;
  // B comes first and draws nothing, but still takes its place, so A must land on the second one.
  const auto codes = font->ReadCodes(qvString::FromBytes("BA"));
  const qvPointF places[] = {{0, 0}, {4, 5}};
  font->LayoutGlyphRun(target, qvMatrix::Scale(20, -20), codes, places);
  EXPECT_EQ(target.drawn, std::vector<qvPDFCoreObject*>{procedure.get()});
  EXPECT_EQ(target.font, font.get());
  // The font's matrix times the text's: 0.01 by 20.
  EXPECT_NEAR(target.last.a, 0.2, 1e-9);
  EXPECT_EQ(target.last.f, 5);
  // 50 units by 0.01. The ascent below comes from the top of the box in the same way, 80 by 0.01.
  EXPECT_FLOAT_EQ(codes[1].advance, 0.5f);
  EXPECT_FLOAT_EQ(font->GetAscent(), 0.8f);
}

TEST(Font, IsEqualByWhatItShows) {
  const std::string keys = "/Subtype/Type1/BaseFont/ABCDEF+X/FirstChar 65/Widths[500 600]";
  const auto font = MakeFont(keys, roman);
  const auto copy = MakeFont(keys, roman);
  // The tag before the plus differs from subset to subset and must not make fonts unequal.
  copy->BaseFont = "GHIJKL+X";
  EXPECT_TRUE(font->IsSameResource(*copy));
  // The size is not part of the resource either.
  EXPECT_TRUE(font->IsSameResource(*font->AtSize(9)));
  EXPECT_TRUE(font->MatchesName("X"));
  EXPECT_FALSE(font->IsSameResource(*MakeFont(keys, sans)));
  EXPECT_FALSE(font->IsSameResource(*MakeFont(keys + "/Encoding/WinAnsiEncoding", roman)));
  // Done last, because the checks above need the copy as it was. One unit in one width is enough
  // to tell fonts apart.
  copy->Widths[1] = qvVariant::Integer(601);
  EXPECT_FALSE(font->IsSameResource(*copy));
}

TEST(Font, DrawsSomethingForDamagedFonts) {
  // No subtype, no descendant, no procedures, and last a list of differences at the largest 64-bit
  // number, where counting on by one would overflow, followed by negative codes and values of
  // wrong types.
  for (const char* keys :
       {"", "/Subtype/Type0", "/Subtype/Type3/Widths[1 2 3]",
        "/Subtype/Type1/BaseFont/X"
        "/Encoding<</Differences[9223372036854775807/a -5/b(x)]>>/FirstChar -7/Widths[(a)null]"}) {
    const auto font = MakeFont(keys);
    // Overrides nothing, so the target's own default methods take whatever is drawn.
    struct : IqvGlyphTarget {
    } target;
    const auto codes = font->ReadCodes(qvString::FromBytes("ab\xff"));
    const std::vector<qvPointF> places(codes.size());
    font->LayoutGlyphRun(target, {}, codes, places);
    // Text must still give codes; beyond that it is enough that reading and layout come to an end.
    EXPECT_FALSE(codes.empty()) << keys;
  }
}
