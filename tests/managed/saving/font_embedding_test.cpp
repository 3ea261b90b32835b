/*
 * Checks which font programs a saved file carries, whole, as a subset or not at all, and that its
 * text still reads and looks the same. Most tests build a small document, ask for a mode with
 * EmbedFont, save it, and let other programs judge the result: pdffonts for the state, readers for
 * text and pixels. A refused mode must leave the font as it was. The last three tests use files of
 * a corpus and are skipped where it isn't installed.
 */
#include "tests/managed/sample_page.h"

namespace {

// "emb" and "sub" of the font with that name, as pdffonts has them.
std::string EmbeddingOf(const SavedFile& file, const std::string& name) {
  // The columns are counted from the end because a font's type can contain blanks. The last five
  // are emb, sub, uni and the two numbers of the object, so emb is NF-4 and sub NF-3. Without a
  // match the answer is empty, and several matching fonts are joined without a separator.
  return file.Ask("pdffonts {} | awk '/" + name + "/ {printf \"%s %s\", $(NF-4), $(NF-3)}'");
}

// Without a program. It shows the codes 1 and 2, which stand for these characters.
IqvDocument OpenWithCompositeFont(const std::string& characters) {
  // The font, object 10, is found only in the resources of the form that uses it. Its codes are no
  // glyph numbers of an installed font, so a program has to be matched to them by the characters
  // in the map: with <0048> <0065>, code 1 is "H" and code 2 "e".
  return SamplePage{
      .content = "/C Do",
      .resources = "/XObject<</C 13 0 R>>",
      .objects = {"<</Type/Font/Subtype/Type0/BaseFont/ArialMT/Encoding/Identity-H/ToUnicode 12 0 R"
                  "/DescendantFonts[11 0 R]>>",
                  "<</Type/Font/Subtype/CIDFontType2/BaseFont/ArialMT/W[1[722 556]]"
                  "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                  "/FontDescriptor<</Type/FontDescriptor/FontName/ArialMT/Flags 32>>>>",
                  MakeStream("1 begincodespacerange <0000> <FFFF> endcodespacerange "
                             "1 beginbfrange <0001> <0002> [" +
                             characters + "] endbfrange"),
                  SampleForm("BT /T 60 Tf 10 20 Td <00010002> Tj ET",
                             "/Resources<</Font<</T 10 0 R>>>>")}}
      .Open();
}

// Their contents have the numbers of its glyphs, which mean nothing without it.
TEST(FontEmbedding, TextsOfOurOwnKeepTheirFont) {
  IqvDocument document = MakePages(1);
  AddText(document.GetPage(1), "Größe", {1000, 3000, 5000, 4000},
          "Liberation Serif,20,400,0,0,0,0");
  EXPECT_FALSE(
      document.EmbedFont("Liberation Serif", IqvEmbedFontOption::qvEmbedFontOptionNoEmbed));
  const SavedFile file(document);
  EXPECT_EQ(EmbeddingOf(file, "LiberationSerif"), "yes yes");
  // Ghostscript reads the words from the file, so this also proves that the glyph numbers can be
  // turned back into characters.
  EXPECT_THAT(file.Ask("gs -q -sDEVICE=txtwrite -o - {}"), HasSubstr("Größe"));
}

// Readers take fonts of one name for the same.
TEST(FontEmbedding, EachSubsetHasANameOfItsOwn) {
  IqvDocument document = MakePages(1);
  for (const char* const words : {"first", "second"}) {
    IqvDocument other = MakePages(1);
    AddText(other.GetPage(1), words, {1000, 3000, 5000, 4000}, "Liberation Serif,20,400,0,0,0,0");
    IqvMemoryStream stream;
    ASSERT_TRUE(other.Save(stream));
    // Saving leaves the position behind the written bytes, and appending has to read from the
    // start.
    stream.SetPosition(0);
    ASSERT_TRUE(document.Append(stream));
  }
  // A subset's name has a tag of capitals and a plus before it. Equal tags would be merged by sort
  // -u and give 1 instead of 2.
  EXPECT_EQ(SavedFile(document).Ask("pdffonts {} | grep -o '^[A-Z]*+LiberationSerif' | sort -u "
                                    "| wc -l"),
            "2\n");
}

TEST(FontEmbedding, ObeysItsModeForFontsOfFilesAndOfTexts) {
  using enum IqvEmbedFontOption;
  IqvDocument of_text = MakePages(1);
  AddText(of_text.GetPage(1), "Größe", {1000, 3000, 5000, 4000}, "Liberation Serif,20,400,0,0,0,0");
  IqvDocument of_file = SamplePage{SampleText(10, 50, "(Some words) Tj")}.Open();
  IqvDocument text_of_file = MakePages(1);
  AddText(text_of_file.GetPage(1), "Words", {1000, 3000, 5000, 4000}, "P052,20,400,0,0,0,0");
  // Opened again from its own bytes, the same text now has a font that belongs to a file.
  text_of_file = OpenBytes(ReadFileText(SavedFile(text_of_file).Path()));
  // The second name is the one that pdffonts lists. It can differ from the one a host asks for, as
  // with P052.
  for (auto [document, name, listed] : {std::tuple{&of_text, "Liberation Serif", "LiberationSerif"},
                                        {&of_file, "Courier", "Courier"},
                                        {&text_of_file, "P052", "P052-Roman"}}) {
    const std::vector<std::string> texts = SavedFile(*document).Texts();
    std::uintmax_t partial_size = 0;
    // Partial comes first to give the size for comparison, and once more at the end to show that
    // the way back from the other modes works.
    for (const auto& [option, state] : {std::pair{qvEmbedFontOptionPartial, "yes yes"},
                                        {qvEmbedFontOptionFull, "yes no"},
                                        {qvEmbedFontOptionNoEmbed, "no no"},
                                        {qvEmbedFontOptionPartial, "yes yes"}}) {
      SCOPED_TRACE(std::string(name) + ": " + state);
      // The other two have texts made here, whose glyph numbers need their font, so this mode is
      // tried only on the file's Courier.
      if (document != &of_file && option == qvEmbedFontOptionNoEmbed) continue;
      ASSERT_TRUE(document->EmbedFont(name, option));
      const SavedFile file(*document);
      EXPECT_EQ(EmbeddingOf(file, listed), state);
      EXPECT_EQ(file.Texts(), texts);
      const std::uintmax_t size = std::filesystem::file_size(file.Path());
      if (option == qvEmbedFontOptionPartial) partial_size = size;
      // Full must exceed one and a half times the subset's size, and the other modes must not:
      // after a partial file of 20,000 bytes, a full one needs more than 30,000.
      EXPECT_EQ(size > partial_size * 3 / 2, option == qvEmbedFontOptionFull);
    }
  }
}

// Nobody calls EmbedFont here: saving as PDF/A has to bring the programs by itself, for the file's
// font and for the added text. Whole or subset are both fine.
TEST(FontEmbedding, AnArchiveHasEveryProgram) {
  IqvDocument document = OpenWithCompositeFont("<0048> <0065>");
  AddText(document.GetPage(1), "Own", {2000, 100, 4000, 500}, "Liberation Serif,10,400,0,0,0,0");
  IqvMemoryStream stream;
  ASSERT_TRUE(document.Save(stream, IqvFileSaveOption::qvFileSavePDFA));
  for (const char* const name : {"ArialMT", "LiberationSerif"})
    EXPECT_THAT(EmbeddingOf(SavedFile(stream), name), testing::StartsWith("yes")) << name;
}

TEST(FontEmbedding, ACompositeFontGetsTheGlyphsThatItIsDrawnWith) {
  using enum IqvEmbedFontOption;
  IqvDocument document = OpenWithCompositeFont("<0048> <0065>");
  ASSERT_TRUE(document.EmbedFont("ArialMT", qvEmbedFontOptionPartial));
  EXPECT_FALSE(document.EmbedFont("ArialMT", qvEmbedFontOptionNoEmbed));
  const SavedFile file(document);
  EXPECT_EQ(EmbeddingOf(file, "ArialMT"), "yes yes");
  EXPECT_THAT(file.Texts(), ElementsAre("He"));
  for (const Reader reader : all_readers) {
    const Picture picture = file.Show(reader);
    EXPECT_EQ(picture.ColorAt(350, 900), 0);         // a stem of the H
    EXPECT_EQ(picture.ColorAt(630, 900), 0xFFFFFF);  // between its stems
  }

  // The second character is a surrogate pair for U+10FFF0, which is for private use, so no glyph
  // can be expected for it. Both embedding and the archive, which needs the program, must then
  // refuse.
  IqvDocument unknown = OpenWithCompositeFont("<0048> <DBFFDFF0>");
  EXPECT_FALSE(unknown.EmbedFont("ArialMT", qvEmbedFontOptionPartial));
  IqvMemoryStream stream;
  EXPECT_FALSE(unknown.Save(stream, IqvFileSaveOption::qvFileSavePDFA));
}

TEST(FontEmbedding, ASubsetKeepsTheGlyphsOfEveryContent) {
  // Without a text map, the codes are the glyph numbers themselves: 002B shows "H" and 0048 shows
  // "e", although 0048 is the character number of "H".
  const std::string font =
      "<</Type/Font/Subtype/Type0/BaseFont/ArialMT/Encoding/Identity-H/DescendantFonts[11 0 R]>>";
  const std::string with_font = "BT /T 60 Tf 100 20 Td <002B> Tj ET";
  // It sets no font, so it is drawn with the one that was set where the form is called.
  const std::string in_any_font = "BT 100 20 Td <002B> Tj ET";
  const std::string resources = "/Resources<</Font<</T 10 0 R>>>>";
  // What follows an "e", and object 12: each shows an "H".
  const std::pair<std::string, std::string> cases[] = {
      {"/X Do", SampleForm(with_font)},
      {"/X Do", SampleForm(in_any_font, resources)},
      {"/Masked gs 0 0 200 100 re f",
       SampleForm(with_font, resources + "/Group<</S/Transparency>>")},
      {"BT /Twin 60 Tf 100 20 Td <002B> Tj ET", SampleForm("")},
      {"/X Do", SampleForm("BT /OfPage 60 Tf 100 20 Td <002B> Tj ET", resources)},
      {"BT /Drawn 1 Tf (a) Tj ET", MakeStream("200 0 d0 " + with_font)},
  };
  // A subset made from the page's own content alone would miss these glyphs. The "H" is reached
  // through a nested form, a soft mask, a second font over the same descendant 11, a font name
  // found only on the page, or the drawing of a Type 3 glyph.
  for (const auto& [content, object] : cases) {
    IqvDocument document =
        SamplePage{
            .content = "/Y Do",
            .resources = "/XObject<</Y 13 0 R>>",
            .objects = {font,
                        "<</Type/Font/Subtype/CIDFontType2/BaseFont/ArialMT/DW 722"
                        "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
                        "/FontDescriptor<</Type/FontDescriptor/FontName/ArialMT/Flags 32>>>>",
                        object,
                        SampleForm("BT /T 60 Tf 10 20 Td <0048> Tj ET " + content,
                                   "/Resources<</Font<</T 10 0 R/Twin 14 0 R/Drawn 15 0 R>>"
                                   "/XObject<</X 12 0 R>>"
                                   "/ExtGState<</Masked<</SMask<</S/Alpha/G 12 0 R>>>>>>>>"),
                        font,
                        "<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 0 200 100]"
                        "/FirstChar 97/LastChar 97/Widths[200]/Encoding<</Differences[97/a]>>"
                        "/CharProcs<</a 12 0 R>>" +
                            resources + ">>"},
            .fonts = "/OfPage 10 0 R"}
            .Open();
    ASSERT_TRUE(document.EmbedFont("ArialMT", IqvEmbedFontOption::qvEmbedFontOptionPartial))
        << object;
    const Picture picture = SavedFile(document).Show(Reader::Poppler);
    // This "H" starts at 100 instead of 10, and 90 points are 1800 units here, so both places are
    // those of the test above moved right: 350 becomes 2150 and 630 becomes 2430.
    EXPECT_EQ(picture.ColorAt(2150, 900), 0) << object;         // a stem
    EXPECT_EQ(picture.ColorAt(2430, 900), 0xFFFFFF) << object;  // between the stems
  }
}

TEST(FontEmbedding, ASubsetWhoseCodesOnlyItsTextMapExplainsBecomesWhole) {
  const auto file =
      CorpusFile("002-trivial-libre-office-writer/002-trivial-libre-office-writer.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  const std::vector<std::string> texts = SavedFile(document).Texts();
  // The file has only a part of the program, so the whole one must come from elsewhere, and the
  // codes in the content must still mean the same characters.
  ASSERT_TRUE(document.EmbedFont("DejaVuSans", IqvEmbedFontOption::qvEmbedFontOptionFull));
  const SavedFile whole(document);
  EXPECT_EQ(EmbeddingOf(whole, "DejaVuSans"), "yes no");
  EXPECT_EQ(whole.Texts(), texts);
}

TEST(FontEmbedding, ASubsetWithoutATagBecomesWholeToo) {
  const auto file = CorpusFile("022-pdfkit/pdfkit.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  const SavedFile before(document);
  ASSERT_TRUE(document.EmbedFont("DejaVuSans", IqvEmbedFontOption::qvEmbedFontOptionFull));
  const SavedFile after(document);
  // The column "sub" goes by the tag in the name, which is missing here, so the file's size has to
  // show that the program became whole.
  EXPECT_GT(std::filesystem::file_size(after.Path()),
            5 * std::filesystem::file_size(before.Path()));
  EXPECT_EQ(after.Texts(), before.Texts());
}

TEST(FontEmbedding, ASubsetOfAFaceThatIsNotHereCannotBecomeWhole) {
  const auto file = CorpusFile("004-pdflatex-4-pages/pdflatex-4-pages.pdf");
  if (file.empty()) GTEST_SKIP() << "no corpus here";
  IqvDocument document;
  ASSERT_TRUE(document.Open(file));
  EXPECT_FALSE(document.EmbedFont("CMR10", IqvEmbedFontOption::qvEmbedFontOptionFull));
  // The refusal must leave the embedded subset in place.
  EXPECT_EQ(EmbeddingOf(SavedFile(document), "CMR10"), "yes yes");
}

}  // namespace
