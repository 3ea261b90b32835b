// Files that claim a standard keep it: what can't be there leaves the file, not the document, nor
// the files after it.
#include "tests/managed/sample_page.h"
#include "tests/managed/saving/written_objects.h"
#include "tests/support/compare_pdf.h"

namespace {

using enum IqvFileSaveOption;
using testing::StartsWith;

// With an attachment, scripts in several places, a note that doesn't show, and a layer that is off;
// each form and text says what it is.
SamplePage MakeForbidden() {
  // The objects are numbered from 10: the layer, the form, the attachment with its stream, then
  // link, note and popup (14 to 16) and the outline with its one entry. Scripts stand in three
  // places: the page's /AA, the catalog's /OpenAction and the outline entry. /F 2 hides the note.
  // The form names object 6 as its font, so SamplePage has to keep one at that number.
  return {
      .content = "/OC /Off BDC " + SampleText(10, 50, "(hidden) Tj") + " EMC /Form Do " +
                 SampleText(10, 20, "(shown) Tj"),
      .resources = "/Properties<</Off 10 0 R>>/XObject<</Form 11 0 R>>",
      .page_keys = "/Annots[14 0 R 15 0 R 16 0 R]/AA<</O<</S/JavaScript/JS(1)>>>>",
      .catalog_keys =
          "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>/OpenAction<</S/"
          "JavaScript/JS(1)>>/Outlines 17 0 R/Names<</EmbeddedFiles<</Names[(a.txt)12 0 R]>>>>",
      .objects = {"<</Type/OCG/Name(Draft)>>",
                  SampleForm("BT /F 10 Tf 80 20 Td (formed) Tj /OC /Off BDC (secret) Tj EMC ET",
                             "/Resources<</Font<</F 6 0 R>>/Properties<</Off 10 0 R>>>>"),
                  "<</Type/Filespec/F(a.txt)/EF<</F 13 0 R>>>>", MakeStream("text"),
                  "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(http://a.b)>>>>",
                  "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]/F 2/Contents(unseen)/Popup 16 0 R>>",
                  "<</Type/Annot/Subtype/Popup/Rect[0 0 9 9]/Parent 15 0 R>>",
                  "<</First 18 0 R/Last 18 0 R/Count 1>>",
                  "<</Title(mark)/Parent 17 0 R/A<</S/JavaScript/JS(1)>>>>"}};
}

std::string LogOf(const IqvDocument& document) {
  return document.Attribute("Log").Value().ToString();
}

SavedFile SaveAs(IqvDocument& document, IqvFileSaveOption option) {
  IqvMemoryStream stream;
  // An ASSERT can't be used in a function that returns a value, so a failed save is reported with
  // its reasons and the test goes on.
  EXPECT_TRUE(document.Save(stream, option)) << document.SaveErrorText() << LogOf(document);
  return SavedFile(stream);
}

std::string ClaimOf(const SavedFile& file) {
  // Finds the claim where it is written as an element, with its part number as the answer. Without
  // a claim grep prints nothing, which the tests compare with an empty text.
  return file.Ask("pdfinfo -meta {} | grep -o 'pdfaid:part>[0-9]'");
}

// Tagged, with an attachment, own keys in its metadata and a font without a program.
IqvDocument OpenTagged() {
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
    for (const auto option : {qvFileSavePDFA, qvFileSavePDFA_7, qvFileSavePDF14, qvFileSavePDFUA}) {
      SCOPED_TRACE(std::string(password) + " " + std::to_string(int(option)));
      IqvDocument document = OpenTagged();
      AddText(document.GetPage(1), "Own", {100, 100, 2000, 500}, "Liberation Serif,10,400,0,0,0,0");
      ASSERT_TRUE(!*password || document.Encrypt256(password, ""));
      const SavedFile before = SaveAs(document, qvFileSaveView);
      // The file itself doesn't matter here, just what writing it may have changed in the
      // document. SaveAs still checks that the save succeeds.
      SaveAs(document, option);
      const SavedFile after = SaveAs(document, qvFileSaveView);
      // qpdf tells by its exit status whether a file is encrypted, so "yes" appears just for those
      // that are. PDF/A forbids encryption, so the password has to survive a save that can't use
      // it.
      EXPECT_EQ(after.Ask("qpdf --is-encrypted {} && echo yes"), *password ? "yes\n" : "");
      EXPECT_THAT(ComparePDF({before.Path(), password}, {after.Path(), password}),
                  testing::IsEmpty());
    }
  }
}

TEST(OneFile, LeavesOutForbiddenLinksOfObjects) {
  // The first target starts a program and the second runs a script, neither of which PDF/A allows.
  // The third is an ordinary address, but its text is hidden from the screen, and then its link
  // has to go too.
  for (const auto& [target, hidden] :
       {std::pair("C:\\\\a.exe", 0), std::pair("/S/JavaScript/JS(1)", 0),
        std::pair("http://a", -1)}) {
    IqvDocument document = MakePages(1);
    const IqvObject text = AddText(document.GetPage(1), "link", {100, 100, 2000, 500});
    text.Attribute("HyperLink").SetValue(target);
    text.Attribute("Hidden").SetValue(hidden);
    const SavedFile file = SaveAs(document, qvFileSavePDFA);
    EXPECT_THAT(ClaimOf(file), HasSubstr("1"));
    // grep -c prints how many lines match. A count other than zero can't start with 0, so this
    // accepts none of the three keys.
    EXPECT_THAT(file.Ask("qpdf --json {} | grep -c -e '/Launch' -e '/JavaScript' -e '\"/URI\"'"),
                StartsWith("0"))
        << target;
  }
}

TEST(OneFile, APageByPageSaveEmbedsItsFontsAtTheEnd) {
  IqvDocument document = OpenTagged();
  const auto stream = std::make_shared<IqvMemoryStream>();
  ASSERT_TRUE(document.StartSave(stream, qvFileSavePDFA));
  for (int copy = 0; copy < 2; ++copy)
    ASSERT_TRUE(document.SavePageNumber(1));
  ASSERT_TRUE(document.EndSave());
  // awk skips the two heading lines of pdffonts. The "emb" column is counted from the end because
  // a type such as "Type 1" contains a blank and shifts the columns after it. A single "yes" means
  // that both copies of the page share one embedded font.
  EXPECT_EQ(SavedFile(*stream).Ask("pdffonts {} | awk 'NR > 2 {print $(NF-4)}'"), "yes\n");
  EXPECT_EQ(SaveAs(document, qvFileSaveView).Ask("pdffonts {} | awk 'NR > 2 {print $(NF-4)}'"),
            "no\n");
}

TEST(ArchivalSave, LeavesOutWhatTheStandardForbidsAndSaysSo) {
  IqvDocument document = MakeForbidden().Open();
  const std::string own_text = SaveAs(document, qvFileSaveView).Ask("pdftotext {} -");
  for (const auto option : {qvFileSavePDFA, qvFileSavePDF14}) {
    const SavedFile archive = SaveAs(document, option);
    EXPECT_THAT(
        ReadWrittenObjects(archive),
        testing::AllOf(HasSubstr("(shown)"), HasSubstr("(formed)"), Not(HasSubstr("hidden")),
                       Not(HasSubstr("secret")), Not(HasSubstr("/OCProperties"))));
    EXPECT_THAT(LogOf(document),
                HasSubstr("Left out the layers, and what is hidden in them: Draft"));
    // PDF 1.4 knows no layers, so those leave both kinds of file. Scripts, attachments and hidden
    // notes are forbidden by PDF/A alone, so the rest is checked just for it.
    if (option != qvFileSavePDFA) continue;
    EXPECT_EQ(ClaimOf(archive), "pdfaid:part>1\n");
    EXPECT_THAT(archive.Ask("qpdf --json {}"),
                testing::AllOf(HasSubstr("http://a.b"), Not(HasSubstr("unseen")),
                               Not(HasSubstr("/JavaScript")), Not(HasSubstr("/EmbeddedFile"))));
    // Of the three annotations the link stays. The hidden note counts as one, and its popup isn't
    // counted apart.
    EXPECT_THAT(LogOf(document), testing::AllOf(HasSubstr("the attachment a.txt"),
                                                HasSubstr("scripts"), HasSubstr("1 annotations")));
  }
  // Both saves above have left things out, yet an ordinary save must still find them in the
  // document.
  const SavedFile after = SaveAs(document, qvFileSaveView);
  EXPECT_EQ(after.Ask("pdftotext {} -"), own_text);
  EXPECT_THAT(after.Ask("qpdf --json {}"),
              testing::AllOf(HasSubstr("unseen"), HasSubstr("/JavaScript"), HasSubstr("Draft")));
}

TEST(ArchivalSave, ClaimsNothingThatItDoesNotKeep) {
  IqvDocument made = MakePages(1);
  IqvMemoryStream stream;
  ASSERT_TRUE(made.Save(stream, qvFileSavePDFA));
  stream.SetPosition(0);
  IqvDocument document;
  ASSERT_TRUE(document.Open(stream));
  EXPECT_EQ(ClaimOf(SaveAs(document, qvFileSaveView)), "pdfaid:part>1\n");
  const IqvObject text =
      AddText(document.GetPage(1), "more", {0, 0, 2000, 400}, "Liberation Serif,20,400,0,0,0,0");
  EXPECT_EQ(ClaimOf(SaveAs(document, qvFileSaveView)), "pdfaid:part>1\n");
  // PDF/A-1 forbids transparency. Neither the plain save nor the archival one may claim the
  // standard from here on, but both still succeed, as SaveAs checks, and the log says why the
  // claim is gone.
  ASSERT_TRUE(text.Attribute("Opacity").SetValue(50));
  for (const auto option : {qvFileSaveView, qvFileSavePDFA}) {
    EXPECT_EQ(ClaimOf(SaveAs(document, option)), "");
    EXPECT_THAT(LogOf(document), HasSubstr("doesn't claim PDF/A-1, which forbids opacity"));
  }
}

TEST(ArchivalSave, ClaimsOnlyLevelsThatThereAre) {
  IqvDocument document = MakePages(1);
  EXPECT_FALSE(document.Attribute("PDFALevel").SetValue(8));
  EXPECT_FALSE(document.Attribute("PDFAConformance").SetValue('X'));
  ASSERT_TRUE(document.Attribute("PDFAConformance").SetValue('U'));
  // Part 1 has no level U, so the wish set above falls back to B there; part 3 has it and keeps
  // it.
  for (const auto& [part, level] : {std::pair{1, "B"}, {3, "U"}}) {
    ASSERT_TRUE(document.Attribute("PDFALevel").SetValue(part));
    // The last two bytes are the level's letter and the line break.
    EXPECT_EQ(SaveAs(document, qvFileSavePDFA)
                  .Ask("pdfinfo -meta {} | grep -o 'conformance>[A-Z]' | tail -c 2"),
              std::string(level) + "\n");
  }
}

TEST(ArchivalSave, SaysNothingOfFontsThatAreRight) {
  IqvDocument document = MakePages(1);
  document.Attribute("PDFALevel").SetValue(3);
  // The fonts in this document are those that the first archival save has embedded, so the second
  // one has nothing to complain about.
  IqvDocument again = OpenBytes(ReadFileText(SaveAs(document, qvFileSavePDFA).Path()));
  again.Attribute("PDFALevel").SetValue(3);
  EXPECT_EQ(ClaimOf(SaveAs(again, qvFileSavePDFA)), "pdfaid:part>3\n");
  EXPECT_THAT(LogOf(again), testing::AllOf(HasSubstr("Info"), Not(HasSubstr("Error"))));
}

TEST(AccessibleSave, ClaimsItOnlyWithAllThatScreenReadersNeed) {
  SamplePage page{.content = "/P<</MCID 0>>BDC " + SampleText(10, 50, "(words) Tj") + " EMC",
                  .page_keys = "/StructParents 0",
                  .catalog_keys = "/Lang(en)/MarkInfo<</Marked true>>/StructTreeRoot 10 0 R",
                  .objects = {"<</Type/StructTreeRoot/K 11 0 R/ParentTree<</Nums[0[11 0 R]]>>>>",
                              "<</Type/StructElem/S/P/P 10 0 R/Pg 3 0 R/K 0>>"}};
  const auto save = [](IqvDocument document, const std::string& title) {
    document.Attribute("Title").SetValue(title);
    const std::string claim =
        SaveAs(document, qvFileSavePDFUA).Ask("pdfinfo -meta {} | grep -c pdfuaid:part");
    const std::string log = LogOf(document);
    // Joins the count with the part of the log that starts at "needs". Where the log has no such
    // word, find returns npos, and substr would throw for a start beyond the end; min turns it
    // into the log's size, which gives an empty rest.
    return claim + log.substr(std::min(log.find("needs"), log.size()));
  };
  EXPECT_EQ(save(page.Open(), "Title"), "1\n");
  EXPECT_EQ(save(page.Open(), ""), "0\nneeds a title\r\n");
  EXPECT_EQ(save(MakePages(1), "Title"), "0\nneeds tags, a language\r\n");
  // The new text belongs to no tag, so one untagged addition is enough to lose the claim for a
  // document that had it.
  IqvDocument written_into = page.Open();
  AddText(written_into.GetPage(1), "more words", {200, 200, 3000, 600});
  EXPECT_EQ(save(std::move(written_into), "Title"), "0\nneeds tags on page 1\r\n");
  // Without /StructParents the page's marked content no longer leads to its tags. objects[1] is
  // object 11, which becomes a picture without a description, so two needs are named at once.
  page.page_keys = "";
  page.objects[1] = "<</Type/StructElem/S/Figure/P 10 0 R/Pg 3 0 R/K 0>>";
  EXPECT_EQ(save(page.Open(), "Title"), "0\nneeds tags on page 1, words for each picture\r\n");
}

TEST(KeptMetadata, FollowsTheTitleAndItsLike) {
  // Keywords stand in an attribute and the title in an element, so both ways of writing a property
  // have to be followed. The description has no counterpart in the Info dictionary below, and
  // own:key belongs to no known schema; both must stay as they are.
  const std::string packet =
      "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF "
      "xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"><rdf:Description rdf:about=\"\" "
      "xmlns:dc=\"http://purl.org/dc/elements/1.1/\" xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\" "
      "xmlns:own=\"urn:own\" own:key=\"kept\" pdf:Keywords=\"old, words\">"
      "<dc:title><rdf:Alt><rdf:li xml:lang=\"x-default\">Old</rdf:li></rdf:Alt></dc:title>"
      "<dc:creator><rdf:Seq><rdf:li>John Doe</rdf:li></rdf:Seq></dc:creator>"
      "<dc:description><rdf:Alt><rdf:li xml:lang=\"x-default\">As it came</rdf:li></rdf:Alt>"
      "</dc:description></rdf:Description></rdf:RDF></x:xmpmeta>";
  std::string bytes =
      SamplePage{.content = "",
                 .catalog_keys = "/Metadata 10 0 R",
                 .objects = {MakeStream(packet, "/Type/Metadata/Subtype/XML"),
                             "<</Title(Old)/Author(John Doe)/Keywords(old, words)>>"}}
          .Bytes();
  // The last /Root is the trailer's. What is inserted there moves none of the objects or the table
  // before it, so the offsets in the file stay right.
  bytes.insert(bytes.rfind("/Root"), "/Info 11 0 R");
  IqvDocument document = OpenBytes(bytes);
  // The ampersand has to be escaped in the packet, or xmllint couldn't read it.
  document.Attribute("Title").SetValue("New & better");
  document.Attribute("Author").SetValue("");
  document.Attribute("Keywords").SetValue("newer");
  const SavedFile file = SaveAs(document, qvFileSaveView);
  const std::string saved = file.Ask("pdfinfo -meta {} | xmllint --format -");
  for (const char* const there : {"New &amp; better", "newer", "As it came", "kept"})
    EXPECT_THAT(saved, HasSubstr(there));
  for (const char* const gone : {"Old", "John Doe", "old, words"})
    EXPECT_THAT(saved, Not(HasSubstr(gone)));
}

}  // namespace
