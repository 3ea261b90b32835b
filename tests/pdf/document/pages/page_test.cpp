/*
 * Checks how the pages and annotations of a document are read, changed and written again. Files
 * are built as text by MakePDF, opened through OpenedPDF and examined as objects. Save then writes
 * the document with a plain table, so that a test can look for text in the result or open it a
 * second time. The second reading shows whether a change, or a key that is merely carried along,
 * survived the way through the file. Some tests need no file and work on a new document or a
 * single link.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "pdf/document/annotations/annot.h"
#include "pdf/document/catalog.h"
#include "pdf/document/core_document.h"
#include "pdf/document/navigation/hyperlink.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/make_pdf.h"

using testing::HasSubstr;

namespace {

// The document as a new file, in the plainest form.
std::string Save(qvPDFDocument& document) {
  const auto stream = std::make_shared<qvBasicStream>();
  // The mode stays set in the document after the call.
  document.GetSaveSettings().xref = XrefMode::Table;
  EXPECT_TRUE(document.SaveToStream(stream));
  return {stream->Data().begin(), stream->Data().end()};
}

std::string Sizes(qvPDFDocument& document) {
  std::string text;
  for (std::size_t i = 0; i < document.GetPageCount(); ++i) {
    const qvPDFPage::Size size = document.GetPagePtr(i)->GetShownSize();
    text += std::to_string(std::lround(size.width)) + 'x' +
            std::to_string(std::lround(size.height)) + ' ';
  }
  return text;
}

// ---- The page list ---------------------------------------------------------------------

TEST(Pages, ComeInTheirOrderWithWhatTheyInherit) {
  const std::string root = "<</Type/Catalog/Pages 2 0 R>>";
  // Objects count from 1, so the entry behind root is 2. In the first tree object 4 takes the box
  // 10x20 from 2 and Rotate from 3, hence 20x10; object 5 turns its own 30x40; object 6 hangs on 2
  // directly and stays 10x20.
  struct {
    const char* name;
    std::vector<std::string> objects;
    const char* sizes;
  } const trees[] = {
      {"an inner node passes its own values on, and only to its own pages",
       {root, "<</Kids[3 0 R 6 0 R]/Count 3/MediaBox[0 0 10 20]>>",
        "<</Kids[4 0 R 5 0 R]/Count 2/Rotate 90>>", "<</Type/Page>>",
        "<</Type/Page/MediaBox[0 0 30 40]>>", "<</Type/Page>>"},
       "20x10 40x30 10x20 "},
      {"wrong counts",
       {root, "<</Kids[3 0 R 5 0 R]/Count 7/MediaBox[0 0 10 20]>>", "<</Kids[4 0 R]/Count 3>>",
        "<</Type/Page/Rotate 90>>", "<</Type/Page>>"},
       "20x10 10x20 "},
      {"nodes around single pages",
       {root, "<</Kids[3 0 R 5 0 R]/Count 2/MediaBox[0 0 10 20]>>",
        "<</Kids[4 0 R]/Count 1/Rotate 90>>", "<</Type/Page>>", "<</Type/Page>>"},
       "20x10 10x20 "},
      {"an empty node beside one with two pages",
       {root, "<</Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 10 20]>>", "<</Kids[]/Count 0>>",
        "<</Kids[5 0 R 6 0 R]/Count 2>>", "<</Type/Page>>", "<</Type/Page/Rotate 90>>"},
       "10x20 20x10 "},
      {"nodes that lead back",
       {root, "<</Kids[2 0 R 3 0 R 4 0 R]/Count 5/MediaBox[0 0 10 20]>>", "<</Type/Page>>",
        "<</Kids[2 0 R 4 0 R 3 0 R]/Count 3>>"},
       "10x20 10x20 "},
      {"a node without pages between others",
       {root, "<</Kids[3 0 R 4 0 R 5 0 R 3 0 R]/Count 4/MediaBox[0 0 10 20]>>", "<</Type/Page>>",
        "<</Kids[3 0 R 3 0 R]/Count 2/Rotate 90>>", "<</Kids[]/Count 0>>"},
       "10x20 20x10 20x10 10x20 10x20 "},
      {"a node that is missing",
       {root, "<</Kids[3 0 R 9 0 R 4 0 R]/Count 4/MediaBox[0 0 10 20]>>", "<</Type/Page>>",
        "<</Type/Page/Rotate 90>>"},
       "10x20 10x20 10x20 20x10 "},
      {"a page in place, and one that stands there twice",
       {root, "<</Kids[<</Type/Page/Rotate 90>> 3 0 R 3 0 R]/Count 3/MediaBox[0 0 10 20]>>",
        "<</Type/Page>>"},
       "20x10 10x20 10x20 "},
      {"boxes: corners in any order, a crop box that reaches outside, one without area",
       {root, "<</Kids[3 0 R 4 0 R]/Count 2/MediaBox[10 20 0 0]>>",
        "<</Type/Page/CropBox[5 -9 99 15]>>", "<</Type/Page/CropBox[50 50 60 60]>>"},
       "5x15 10x20 "},
  };
  // Pages are those met on the way through Kids, whatever Count says, and a node that leads back
  // to itself or a parent gives none. A missing node is filled up with pages instead: with three
  // kids and Count 4 it stands for two.
  for (const auto& tree : trees) {
    SCOPED_TRACE(tree.name);
    OpenedPDF pdf(MakePDF(tree.objects));
    EXPECT_EQ(pdf.result, PDFOpenResult::Opened);
    // For the boxes, corners are put in order and the crop box is cut to the media box: x from 5
    // to 10 and y from 0 to 15 give 5x15. Where nothing is left, the media box counts.
    EXPECT_EQ(Sizes(pdf), tree.sizes);
    OpenedPDF saved(Save(pdf));
    EXPECT_EQ(Sizes(saved), tree.sizes);
  }
}

std::string ThreePages() {
  return MakePDF({"<</Type/Catalog/Pages 2 0 R/OpenAction[4 0 R/Fit]>>",
                  "<</Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[0 0 10 10]>>", "<</Type/Page>>",
                  "<</Type/Page/Rotate 90/MediaBox[0 0 20 30]>>", "<</Type/Page/Group<</S/X>>>>"});
}

TEST(Pages, AreFoundMovedAndRemoved) {
  OpenedPDF pdf(ThreePages());
  EXPECT_EQ(pdf.GetPageIndexByObjectNumber(*pdf.GetSource(), 5), 2u);
  qvPDFPage* const second = pdf.GetPagePtr(1);
  EXPECT_EQ(pdf.FindPage(pdf.GetSource(), (*pdf.GetCatalog().OpenAction.GetArray())[0]), second);
  pdf.MovePage(1, 2);
  EXPECT_EQ(Sizes(pdf), "10x10 10x10 30x20 ");
  EXPECT_EQ(pdf.GetPageIndex(second), 2u);
  EXPECT_TRUE(pdf.SetCurrentPage(second));

  // Pages are cut off from the end, where MovePage has just put the second one.
  pdf.SetPageCount(2);
  EXPECT_EQ(pdf.GetPageIndex(second), qvPDFDocument::no_page);
  pdf.InsertPage(0, pdf.CreatePage());
  pdf.GetPagePtr(0)->GetPageFormat().SetMediaBox(0, 0, 7, 8);
  EXPECT_EQ(Sizes(pdf), "7x8 10x10 10x10 ");

  const std::string saved = Save(pdf);
  EXPECT_EQ(Sizes(*std::make_unique<OpenedPDF>(saved)), "7x8 10x10 10x10 ");
  EXPECT_THAT(saved, testing::Not(HasSubstr("/OpenAction")));  // its page is gone
}

// ---- One page --------------------------------------------------------------------------

TEST(Pages, KeepEverythingAndTakeChanges) {
  OpenedPDF pdf(
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
               "<</Kids[3 0 R]/Count 1/Resources<</Font<</F1<</Mark/Old>>>>>>>>",
               "<</Type/Page/MediaBox[0.25 0 99.999 50]/UserUnit 2/Private(\\001)/Annots 5 0 R"
               "/Contents[4 0 R]>>",
               MakeStream("old"), "[<</Subtype/Redact/Secret 1>>]"}));
  qvPDFPage& page = *pdf.GetPagePtr(0);
  // This save comes before the changes, to see that keys such as Private and Secret come back and
  // numbers keep their decimals.
  const std::string same = Save(pdf);
  for (const char* part : {"/MediaBox [0.25 0 99.999 50]", "/UserUnit 2", "/Private", "/Mark /Old",
                           "/Subtype /Redact", "/Secret 1", "stream\nold\nendstream"})
    EXPECT_THAT(same, HasSubstr(part));

  page.GetPageFormat().Rotation = 90;
  page.AddContent(ToBytes("before"), ToBytes("after"));
  auto note = qvMakeRef<qvPDFAnnot>("Text");
  // Twips are twentieths of a point and count from the top, here of a height of 1000 twips or 50
  // points. So x runs from 20/20 = 1 to 60/20 = 3, and y from 50 - 80/20 = 46 to 50 - 40/20 = 48,
  // as checked after saving.
  note->SetRectFromTwips({20, 40, 60, 80}, 1000);
  page.AddAnnot(note);
  std::string name;
  qvRef<qvPDFCoreObject> font = PageClasses().Create("Font");
  font->Set("Mark", qvVariant::Name("New"));
  pdf.AddPageResource(qvRef<qvPDFResource>(static_cast<qvPDFResource*>(font.get())), name);
  // F1 is taken by the font that the page inherits from its parent node.
  EXPECT_EQ(name, "F2");
  const qvRef<qvPDFResource> old(pdf.FindResource("F1", ResourceType::Font));
  EXPECT_EQ(pdf.AddPageResource(old, name), old);
  EXPECT_EQ(name, "F1");

  OpenedPDF saved(Save(pdf));
  qvPDFPage& copy = *saved.GetPagePtr(0);
  // The width is 99.999 - 0.25 = 99.749, rounded to 100, and the turn puts it second. UserUnit 2
  // doesn't enter into the size.
  EXPECT_EQ(Sizes(saved), "50x100 ");
  EXPECT_EQ(copy.GetContent(), ToBytes("before\nold\nafter"));
  ASSERT_EQ(copy.GetAnnotCount(), 2u);
  EXPECT_EQ(copy.GetAnnot(0)->Get("Secret").ToInteger(), 1);
  const qvRectF rect = copy.GetAnnot(1)->GetRect();
  EXPECT_EQ(rect, (qvRectF{1, 46, 3, 48}));
  EXPECT_TRUE(saved.FindResource("F1", ResourceType::Font)->Get("Mark").IsName("Old"));
  EXPECT_TRUE(saved.FindResource("F2", ResourceType::Font)->Get("Mark").IsName("New"));
  EXPECT_EQ(saved.GetCoreDocument().Fonts.GetCount(), 2u);
}

TEST(Pages, ShareEqualResources) {
  struct Pattern : qvPDFResource {
    explicit Pattern(int value) : value(value) {}
    ResourceType GetResourceType() const override { return ResourceType::Pattern; }
    bool IsSameResource(const qvPDFResource& other) const override {
      // The cast is unchecked and holds because this test adds patterns of this type and nothing
      // else.
      return value == static_cast<const Pattern&>(other).value;
    }
    int value;
  };
  qvPDFDocument document(PageClasses());
  document.SetPageCount(2);
  std::string name;
  const auto first = document.AddPageResource(qvMakeRef<Pattern>(1), name);
  EXPECT_EQ(name, "P1");
  document.AddPageResource(qvMakeRef<Pattern>(2), name);
  EXPECT_EQ(name, "P2");
  document.SetCurrentPageIndex(1);
  // This page knows something else by the first name.
  document.GetCurrentPage()->GetResourceMap().SetAt("P1", qvMakeRef<Pattern>(3));
  // An equal resource is found by value, and the first object comes back. Its name P1 means
  // something else on this page, and P2 belongs to another pattern of the document, so it is
  // called P3 here.
  EXPECT_EQ(document.AddPageResource(qvMakeRef<Pattern>(1), name), first);
  EXPECT_EQ(name, "P3");
  EXPECT_EQ(document.CollectResources().size(), 3u);
}

TEST(Pages, EndWhereNamesLeadInACircle) {
  OpenedPDF pdf(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                         "<</Type/Page/Resources<</ColorSpace<</A/B/B/A/C/DeviceRGB>>>>>>"}));
  // A leads to B and B to A; the test is that the call returns, so its result is left open.
  pdf.FindResource("A", ResourceType::ColorSpace);
  EXPECT_TRUE(pdf.FindResource("C", ResourceType::ColorSpace));
}

// The heights by which devices count from the top.
TEST(Pages, TellHeightsForTurningPlacesAround) {
  qvPDFDocument document(PageClasses());
  document.SetPageCount(1);
  qvPageFormat& format = document.GetPagePtr(0)->GetPageFormat();
  format.SetMediaBox(0, 0, 612, 792);
  EXPECT_EQ(document.GetCurrentPageHeight(), 15840);
  format.SetCropBox(0, 36, 612, 756);
  // Turning a place around as height - y has to map the crop box onto itself, so its lower and
  // upper edges are added: 792 - 36 = 756, and 792 * 20 = 15840 twips. Its own height of 720
  // points would give 14400.
  EXPECT_EQ(document.GetCurrentPageHeight(), 15840);  // 36 + 756 points
  format.CropBox.reset();
  format.Rotation = 90;
  EXPECT_EQ(document.GetCurrentPageHeight(), 12240);
  EXPECT_EQ(document.GetCurrentPageWidth(), 15840);
}

// ---- Annotations -----------------------------------------------------------------------

TEST(Annotations, BecomeWhatTheyAre) {
  OpenedPDF pdf(
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
               "<</Type/Page/Annots[4 0 R 5 0 R 6 0 R 7 0 R null 99 0 R]>>",
               "<</Subtype/Link/Border[0 0 3]/A<</S/URI/URI(/S is no action)>>>>",
               "<</Subtype/Link/Dest[3 0 R/Fit]/C[1 0 0]>>", "<</Subtype/Link/A<</S/GoToR/F(x)>>>>",
               "<</Subtype/Stamp/AS/On/AP<</N 8 0 R/D 9 0 R>>>>", "<</Off 10 0 R/On 9 0 R>>",
               MakeStream("on", "/Subtype/Form"), MakeStream("off", "/Subtype/Form")}));
  qvPDFPage& page = *pdf.GetPagePtr(0);
  // The null and the reference to the missing object 99 keep their places, so that an index fits
  // the array in the file; GetAnnot gives null for both.
  ASSERT_EQ(page.GetAnnotCount(), 6u);
  auto* url = dynamic_cast<qvPDFHyperLinkURL*>(page.GetAnnot(0));
  ASSERT_TRUE(url);
  EXPECT_EQ(url->GetURL().ToUTF8(), "/S is no action");
  EXPECT_TRUE(dynamic_cast<qvPDFHyperLinkBookmark*>(page.GetAnnot(1)));
  EXPECT_EQ(page.GetAnnot(2)->GetKind(), PDFAnnotKind::Link);
  EXPECT_FALSE(page.GetAnnot(4));
  EXPECT_FALSE(page.GetAnnot(5));

  qvPDFAnnot& stamp = *page.GetAnnot(3);
  // These are Off and On, the keys of the dictionary that N refers to. D refers directly to the
  // stream that is also On, so no state is needed to choose it.
  EXPECT_EQ(stamp.GetAppearances(PDFAppearance::Normal).size(), 2u);
  const auto on = stamp.FindAppearanceByState();
  ASSERT_TRUE(on);
  EXPECT_EQ(on->GetBody().GetData(), ToBytes("on"));
  EXPECT_EQ(stamp.FindAppearanceByState(PDFAppearance::Down), on);
  // AS names the state to show. New is added beside the other two, so the saved copy shows the new
  // content and has three states.
  stamp.AS = "New";
  EXPECT_TRUE(stamp.SetAppearanceStream(PageClasses(), PDFAppearance::Normal, "New", ToBytes("new"),
                                        qvResourceMap()));

  const std::string saved = Save(pdf);
  for (const char* part : {"/Border [0 0 3]", "/URI (/S is no action)", "/C [1 0 0]", "/S /GoToR"})
    EXPECT_THAT(saved, HasSubstr(part));
  OpenedPDF copy(saved);
  qvPDFAnnot& copied = *copy.GetPagePtr(0)->GetAnnot(3);
  EXPECT_EQ(copied.FindAppearanceByState()->GetBody().GetData(), ToBytes("new"));
  EXPECT_EQ(copied.GetAppearances(PDFAppearance::Normal).size(), 3u);
}

TEST(Annotations, ShareALongTextWhileThereIsRoomForTheCopies) {
  const std::string note = "<</Subtype/Text/Contents 4 0 R>>";
  for (const bool in_place : {false, true}) {
    constexpr std::size_t count = 100;
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                                        "", '(' + std::string(100'000, 'a') + ')'};
    std::string notes;
    for (std::size_t i = 0; i < count; ++i) {
      // This is the number the note gets when it is appended next, 5 for the first. The page is
      // filled in after the loop, because it stands before the notes but needs their numbers.
      notes += in_place ? note : std::to_string(objects.size() + 1) + " 0 R ";
      if (!in_place) objects.push_back(note);
    }
    objects[2] = "<</Type/Page/Annots[" + notes + "]>>";
    OpenedPDF pdf(MakePDF(objects));
    // A hundred copies of 100000 characters need at least 10 million bytes, more than twice these
    // 4 MiB; at one byte a character 41 would fit. The limit is set after opening and bears on the
    // notes loaded below.
    pdf.GetLimits().Set({.memory = 4 << 20});
    std::size_t copies = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const qvPDFAnnot* const annotation = pdf.GetPagePtr(0)->GetAnnot(i);
      copies += annotation && !annotation->Contents.IsEmpty();
    }
    EXPECT_GE(copies, 5u) << in_place;
    EXPECT_LE(copies, 50u) << in_place;
    // What has no room here stays in the file.
    OpenedPDF copy(Save(pdf));
    // The last note is the likeliest to have found no room; the copy is opened without the small
    // limit and has to show its full text.
    EXPECT_EQ(copy.GetPagePtr(0)->GetAnnot(count - 1)->Contents.GetLength(), 100'000) << in_place;
  }
}

TEST(Annotations, TakeAddressesFromThePrograms) {
  struct {
    const char* url;
    const char* written;
  } const cases[] = {
      {"http://example.org/\xC3\xA4", "/URI (http://example.org/%C3%A4)"},
      {"C:\\letters\\a.pdf", "/S /Launch/F ("},
      {"\\\\server\\a.pdf", "/S /Launch/F ("},
      {"/S/Named/N/NextPage", "/A <</S /Named/N /NextPage>>"},
  };
  // The text given to SetURL decides the form: a web address is escaped, with the two UTF-8 bytes
  // of its last letter becoming %C3%A4, a path on a drive or server becomes a Launch action, and a
  // text that begins like an action is written as one.
  for (const auto& [url, written] : cases) {
    qvPDFHyperLinkURL link;
    link.SetURL(qvString::FromUTF8(url));
    StreamWrapper stream;
    EXPECT_TRUE(link.WriteContent(stream));
    const auto data = static_cast<qvBasicStream&>(stream.GetStream()).Data();
    EXPECT_THAT(std::string(data.begin(), data.end()), HasSubstr(written));
  }
}

}  // namespace
