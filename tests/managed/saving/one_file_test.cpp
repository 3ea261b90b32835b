// What is asked for one file is no matter for the document, nor for the files after it.
#include "tests/managed/sample_page.h"
#include "tests/support/compare_pdf.h"

namespace {

using enum IqvFileSaveOption;

// A failed save is reported with its reason but does not end the test, and the stream is returned
// with whatever it holds.
IqvMemoryStream SaveAs(IqvDocument& document, IqvFileSaveOption option) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream, option)) << document.SaveErrorText();
  return stream;
}

// Tagged, with an attachment, own keys in its metadata and a font without a program.
IqvDocument OpenTagged() {
  // The objects count from 10: structure root, metadata, file specification and the attached bytes
  // in 13. Each is something that saving for a stricter or older format may have to change, as is
  // the version 1.6 for a PDF 1.4 file.
  return SamplePage{
      .content = SampleText(10, 50, "(Some words) Tj"),
      .catalog_keys =
          "/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R/Metadata 11 0 R/Version/1.6"
          "/AF[]/Names<</EmbeddedFiles<</Names[(a.txt)12 0 R]>>>>",
      .objects = {"<</Type/StructTreeRoot>>",
                  MakeStream("<x:xmpmeta><own:key>kept</own:key></x:xmpmeta>",
                             "/Type/Metadata/Subtype/XML"),
                  "<</Type/Filespec/F(a.txt)/EF<</F 13 0 R>>>>", MakeStream("text")}}
      .Open();
}

TEST(OneFile, LeavesTheNextOneAsItWouldBe) {
  for (const char* const password : {"", "owner"}) {
    // Each option gets a freshly opened document, so what one leaves behind cannot hide or cause a
    // difference in the next.
    for (const auto option : {qvFileSavePDFA, qvFileSavePDFA_7, qvFileSavePDF14, qvFileSavePDFUA}) {
      SCOPED_TRACE(std::string(password) + " " + std::to_string(int(option)));
      IqvDocument document = OpenTagged();
      AddText(document.GetPage(1), "Own", {100, 100, 2000, 500}, "Liberation Serif,10,400,0,0,0,0");
      // PDF/A wants fonts embedded, against this setting, and the save must not leave the setting
      // changed.
      document.EmbedFont("Liberation Serif", IqvEmbedFontOption::qvEmbedFontOptionNoEmbed);
      if (*password) ASSERT_TRUE(document.Encrypt256(password, ""));
      const SavedFile before(SaveAs(document, qvFileSaveView));
      SaveAs(document, option);
      const SavedFile after(SaveAs(document, qvFileSaveView));
      // qpdf tells by its exit status alone whether the file is encrypted, so "yes" is printed
      // only on success. A save without encryption must not strip it from later ones.
      EXPECT_EQ(after.Ask("qpdf --is-encrypted {} && echo yes"), *password ? "yes\n" : "");
      EXPECT_THAT(ComparePDF({before.Path(), password}, {after.Path(), password}),
                  testing::IsEmpty());
    }
  }
}

TEST(OneFile, APageByPageSaveEmbedsItsFontsAtTheEnd) {
  IqvDocument document = OpenTagged();
  const auto stream = std::make_shared<IqvMemoryStream>();
  // The document shares the stream with the test until EndSave, before which the file is not
  // complete.
  ASSERT_TRUE(document.StartSave(stream, qvFileSavePDFA));
  for (int copy = 0; copy < 2; ++copy)
    ASSERT_TRUE(document.SavePageNumber(1));
  ASSERT_TRUE(document.EndSave());
  // Skips the two heading lines of pdffonts and takes the column "emb", the fifth from the end;
  // counting from the front would fail where a font type contains a space. One line of output
  // means that both copies of the page share one font.
  EXPECT_EQ(SavedFile(*stream).Ask("pdffonts {} | awk 'NR > 2 {print $(NF-4)}'"), "yes\n");
  EXPECT_EQ(
      SavedFile(SaveAs(document, qvFileSaveView)).Ask("pdffonts {} | awk 'NR > 2 {print $(NF-4)}'"),
      "no\n");
}

}  // namespace
