// What a save must not lose, and what it must not take along.
#include <gmock/gmock.h>

#include "core/streams/stream.h"
#include "report/document/saving/save_job.h"
#include "report/pages/report_page.h"
#include "report/text/object/text.h"
#include "tests/report/content/writing/saving.h"
#include "tests/report/fields/test_form.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/make_pdf.h"

namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// The line break at the end lets callers add several of these up into one `objects` string.
std::string RawStream(int number, const std::string& keys, const std::string& data) {
  return std::to_string(number) + " 0 obj " + MakeStream(data, keys) + " endobj\n";
}

// The pages are the objects 3 and 4.
qvRef<qvReportDoc> OpenTwoPages(const std::string& catalog_keys, const std::string& objects) {
  // There is no cross-reference table, so Open has to find the objects by their numbers in the
  // text, and tests can change lengths without counting offsets. Objects 1 and 2 are taken here;
  // callers must supply 3 and 4 and number everything else from 5 on.
  const std::string file =
      "%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R" + catalog_keys + ">> endobj\n" +
      "2 0 obj <</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 99 99]/Resources<<>>>> "
      "endobj\n" +
      objects + "trailer <</Root 1 0 R>>\n%%EOF\n";
  // The bytes are copied into a stream that owns them, since `file` ends with this function and
  // the document lives on.
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Open(qvBasicStream::Owning({file.begin(), file.end()}));
  return document;
}

// All of its objects, unpacked by an independent reader.
std::string Unpacked(const std::filesystem::path& file) {
  // mutool's -d unpacks the streams. Dropping zero bytes turns plain letters in two-byte strings
  // into searchable text, and the last tr makes each run of blanks and line breaks one blank, so
  // that patterns need not know how mutool lays out its lines.
  const std::string plain = ShellQuote(file.string() + ".plain");
  return RunCommand("mutool clean -d " + ShellQuote(file) + " " + plain + " && tr -d '\\0' <" +
                    plain + " | tr -s ' \\n' ' '")
      .output;
}

std::string Saved(qvReportDoc& document) {
  const TemporaryFolder folder;
  EXPECT_TRUE(document.SaveFile(folder / "a.pdf"));
  return Unpacked(folder / "a.pdf");
}

TEST(Losses, SplicingKeepsUnreadableStreamsAndReportsNothingTwice) {
  const auto document = OpenTwoPages(
      "",
      "3 0 obj <</Type/Page/Contents[5 0 R 6 0 R 7 0 R]>> endobj\n4 0 obj <</Type/Page>> endobj\n" +
          RawStream(5, "/Filter/Unheard", "first") + RawStream(6, "", "odd 0 0 9 9 re f /X Do") +
          RawStream(7, "/Filter/Unheard", "last"));
  document->GetPage(0)->GetObjects().at(0)->Move(200, 0);
  // Counted once the page has been read, so it includes the complaints about opening and
  // interpreting; the save may not add to them.
  const std::size_t errors = document->GetErrors().size();
  EXPECT_GE(errors, 4u);
  const auto file = std::make_shared<qvBasicStream>();
  ASSERT_TRUE(document->SaveToStream(file));
  // Searched in the raw file and not through Unpacked, as data with an unknown filter has to come
  // through undecoded. The line break in front ties each word to the start of its stream's data.
  EXPECT_THAT(std::string(file->Data().begin(), file->Data().end()),
              AllOf(HasSubstr("\nfirst"), HasSubstr("\nlast")));
  EXPECT_EQ(document->GetErrors().size(), errors);
  EXPECT_EQ(CountDifferencesAfterSave(*document), 0);
}

// Both pages have one list of resources.
TEST(Losses, WhatNoPageShowsAnyMoreLeavesTheFile) {
  // Page 0 uses Old and Logo, page 1 only Logo. Once page 0 is empty nothing draws Old, though the
  // shared list still names it, while Logo has to stay for page 1. The comments inside the two
  // forms are what is looked for.
  const auto document =
      OpenTwoPages("",
                   "3 0 obj <</Type/Page/Contents 5 0 R/Resources 8 0 R>> endobj\n"
                   "4 0 obj <</Type/Page/Contents 6 0 R/Resources 8 0 R>> endobj\n"
                   "8 0 obj <</XObject<</Old 9 0 R/Logo 10 0 R>>>> endobj\n" +
                       RawStream(5, "", "/Old Do /Logo Do") + RawStream(6, "", "q /Logo Do Q") +
                       RawStream(9, "/Subtype/Form/BBox[0 0 9 9]", "% secret\n0 0 9 9 re f") +
                       RawStream(10, "/Subtype/Form/BBox[0 0 9 9]", "% common\n0 0 9 9 re f"));
  qvReportPage& page = *document->GetPage(0);
  // This reference keeps the object alive through its removal, for the undo below.
  const qvRef<qvPDFObject> old = page.GetObjects().at(0);
  while (page.GetObjects().size() > 0)
    page.RemoveObject(*page.GetObjects().back());
  EXPECT_THAT(Saved(*document), AllOf(Not(HasSubstr("secret")), HasSubstr("common")));
  page.AddObject(old);  // as an undo does
  // The save without the form must not have taken it from the open document, or it could not come
  // back here.
  EXPECT_THAT(Saved(*document), HasSubstr("secret"));
}

TEST(Losses, ATextThatClipsGoesAndItsOutlinesStay) {
  // Mode 7 paints nothing but adds its glyphs to the clip at ET, so the red rectangle shows
  // through H, E and L. Object 1 is (EL): its string has to leave the content, yet the rectangle
  // must be clipped in the file as it is in the open document.
  TestPage page("q BT /Text 60 Tf 7 Tr 5 30 Td (H) Tj (EL) Tj ET 1 0 0 rg 0 0 100 100 re f Q");
  qvReportPage& report = *page.document->GetPage(0);
  report.RemoveObject(*report.GetObjects()[1]);
  EXPECT_THAT(SavedContent(*page.document), AllOf(HasSubstr("(H)"), Not(HasSubstr("(EL)"))));
  EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0);
}

// A reader shows such a text in a font of its own.
TEST(Losses, NothingNewTakesANameThatThePageLacks) {
  TestPage page("BT /F0 9 Tf 9 9 Td (old) Tj ET");
  auto text = qvMakeRef<qvText>(page.document.get());
  text->SetBoundRect(qvRect{200, 200, 1800, 800});
  text->SetAttribute(u"Text", qvString::FromBytes("new"));
  page.document->AddObject(text, 0);
  const qvRef<qvReportDoc> saved = SaveAndOpen(*page.document);
  // Had the new font been entered as F0, the old text would suddenly find a font under that name
  // and change its look.
  const qvResourceMap& names = saved->Pdf().GetPagePtr(0)->GetResourceMap();
  EXPECT_FALSE(names.Knows("F0", ResourceType::Font));
  EXPECT_THAT(saved->GetPageText(0), AllOf(HasSubstr("old"), HasSubstr("new")));
}

TEST(Losses, FieldsOfPagesThatAreLeftOutStayBehind) {
  const auto form = TestForm::MakeOrder();
  form->Fill("order.name", "Augusta");
  form->Fill("order.note", "on two pages");
  form->Fill("price", "471108");
  const auto all = form->SavedFields();
  // The note has a place on both pages, so its value belongs to a file with the second page alone;
  // name and price do not.
  const auto only_second =
      AllOf(HasSubstr("(on two pages)"), HasSubstr("(fruit)"), Not(HasSubstr("Augusta")),
            Not(HasSubstr("471108")), Not(HasSubstr("(total)")));
  form->SetAttribute(u"PageSequenceStr", u"2");
  EXPECT_THAT(Unpacked(form->SaveChecked()), only_second);
  form->SetAttribute(u"PageSequenceStr", u"");

  const auto stream = std::make_shared<qvBasicStream>();
  // The same choice made through a job, which is handed page 2 only. Pages count from 1 here and
  // in the sequence string, but from 0 in GetPage.
  const auto job = form->StartSave(stream);
  ASSERT_TRUE(job->SavePage(2) && job->EndSave());
  WriteFileBytes(form->folder / "job.pdf",
                 std::string(stream->Data().begin(), stream->Data().end()));
  EXPECT_THAT(Unpacked(form->folder / "job.pdf"), only_second);
  // Leaving fields out of a file must not take them from the open form.
  EXPECT_EQ(form->SavedFields(), all);
}

// One element holds all four kinds of kids: mark 70 on the first page, mark 71 in form 8,
// annotation 9, and mark 72 on the second page. No page draws form 8, so "secret" gets into a file
// only by way of the structure.
qvRef<qvReportDoc> OpenTagged() {
  return OpenTwoPages(
      "/StructTreeRoot 6 0 R",
      "3 0 obj <</Type/Page/Contents 5 0 R/StructParents 0/Annots[9 0 R]>> endobj\n"
      "4 0 obj <</Type/Page/Contents 10 0 R/StructParents 1>> endobj\n"
      "6 0 obj <</Type/StructTreeRoot/K[7 0 R]/ParentTree<</Nums[0[7 0 R]1[7 0 R]]>>>> endobj\n"
      "7 0 obj <</Type/StructElem/S/P/P 6 0 R/Pg 3 0 R/K[70 <</Type/MCR/Stm 8 0 R/MCID 71>>"
      "<</Type/OBJR/Obj 9 0 R>> <</Type/MCR/Pg 4 0 R/MCID 72>>]>> endobj\n"
      "9 0 obj <</Type/Annot/Subtype/Text/Rect[0 0 9 9]/Contents(remark)>> endobj\n" +
          RawStream(5, "", "0 0 9 9 re f") + RawStream(10, "", "") +
          RawStream(8, "/Subtype/Form/BBox[0 0 9 9]", "% secret"));
}

TEST(Losses, TheStructureForgetsWhatWasRasterized) {
  const auto document = OpenTagged();
  ASSERT_EQ(document->FlattenPageContents(0, 10), S_OK);
  // Marks 70 and 71 went with the first page's content, so the annotation is now the first kid and
  // entry 0 of the parent tree is empty. Mark 72 and entry 1 belong to the other page and stay.
  EXPECT_THAT(Saved(*document),
              AllOf(ContainsRegex("/K ?\\[ ?<< ?/Type ?/OBJR"), HasSubstr("/MCID 72"),
                    ContainsRegex("/Nums ?\\[ ?0 ?\\[ ?\\] ?1 ?\\["), Not(HasSubstr("secret"))));
}

TEST(Losses, TheStructureBringsNoAnnotationsOfOtherPagesAlong) {
  const auto document = OpenTagged();
  document->SetAttribute(u"PageSequenceStr", u"1");
  EXPECT_THAT(Saved(*document), HasSubstr("remark"));
  // The element stays for mark 72, but its reference to annotation 9 must not pull that along from
  // the first page.
  document->SetAttribute(u"PageSequenceStr", u"2");
  EXPECT_THAT(Saved(*document), AllOf(HasSubstr("/MCID 72"), Not(HasSubstr("remark"))));
}

TEST(Losses, ALineWithAPatternStaysOne) {
  for (const char* const paint : {"/Pattern CS /Stripes SCN", "/Inked CS 1 0 0 /Ink SCN [9 3] 0 d",
                                  "/Pattern CS /Fade SCN 1 0 0 0.5 0 0 cm"}) {
    // The third paint halves all heights, so its pen of 12 is 12 wide but only 6 high, which a
    // plain line width can't express without the matrix.
    TestPage page(std::string(paint) + " 12 w 20 20 m 70 30 l 40 70 l S 0 G 1 w 0 9 m 99 9 l S");
    for (const qvRef<qvPDFObject>& object : page.document->GetPage(0)->GetObjects())
      object->Move(200, 0);
    // "/S /Alpha" belongs to a soft mask. Finding it would mean that the line had become a mask
    // with the pattern painted through it instead of a stroke.
    EXPECT_THAT(Saved(*page.document), Not(ContainsRegex("/S ?/Alpha"))) << paint;
    EXPECT_EQ(CountDifferencesAfterSave(*page.document), 0) << paint;
  }
}

}  // namespace
