// Layers of files: what is drawn, and what other readers get.
#include "report/layers/document_layers.h"

#include <gmock/gmock.h>

#include "core/streams/stream.h"
#include "report/document/showing/rendering.h"
#include "report/pages/report_page.h"
#include "tests/report/pages/test_page.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

namespace {

// A black pixel each: in Walls; in Pipes, which is off but printed; in both; where Pipes is off.
const std::string plan =
    MakePDF({"<< /Type /Catalog /Pages 2 0 R /OCProperties << /OCGs [5 0 R 6 0 R] "
             "/D << /Name (Usual) /Own (kept) /OFF [6 0 R] /Order [5 0 R [(Below \\(1\\)) 6 0 R]] "
             "/AS [<< /Event /Print /Category [/Print] /OCGs [6 0 R] >>] >> "
             "/Configs [<< /Name (Other) /BaseState /OFF /ON [6 0 R] >>] >> >>",
             "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
             "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 4 1] /Contents 4 0 R /Resources "
             "<< /Properties << /W 5 0 R /P 6 0 R /N 7 0 R >> >> >>",
             MakeStream("/OC /W BDC 0 0 1 1 re f EMC /OC /P BDC 1 0 1 1 re f "
                        "/OC /W BDC 2 0 1 1 re f EMC EMC /OC /N BDC 3 0 1 1 re f EMC"),
             "<< /Type /OCG /Name (Walls) >>",
             "<< /Type /OCG /Name (Pipes) /Usage << /Print << /PrintState /ON >> "
             "/CreatorInfo << /Creator (Architect) /Subtype /Rare >> >> >>",
             "<< /Type /OCMD /OCGs [6 0 R] /P /AllOff >>"});

// Each test starts with the plan opened in a new document. Layer 0 is Walls and 1 is Pipes;
// configuration 0 is the one under /D, 1 the one under /Configs. Pictures are texts with one
// character per pixel, so "#..#" means that the first and the last are black.
class Layers : public testing::Test {
 protected:
  void SetUp() override {
    document_->Pdf().Open(qvBasicStream::Owning({plan.begin(), plan.end()}));
  }

  qvObject& Layer(std::size_t index) { return *document_->GetLayers().ListLayers().at(index); }
  qvObject& Configuration(std::size_t index) {
    return *document_->GetLayers().ListConfigurations().at(index);
  }
  std::string Shown(bool printed = false) {
    std::string pixels;
    const auto canvas = document_->RenderPageToImage(0, {.printed = printed});
    for (const std::uint32_t pixel : canvas->Row(0))
      pixels += pixel == 0xFF000000 ? '#' : '.';
    return pixels;
  }
  // Saves first, because Poppler sees only what went into the file. The plan.pdf it leaves behind
  // is what Reopen opens, so a test calls this before Reopen.
  std::string ShownByOthers() {
    EXPECT_TRUE(document_->SaveFile(folder_ / "plan.pdf"));
    ExpectSoundPDF(folder_ / "plan.pdf");
    const PagePicture picture = DrawWith(Reader::Poppler, folder_ / "plan.pdf");
    std::string pixels;
    for (int x = 0; x < picture.width; ++x)
      pixels += picture.At(x, 0) == 0 ? '#' : '.';
    return pixels;
  }
  // The new document knows nothing but the file, so what is read afterwards has been through
  // saving. A failed assertion ends just this function, not the test that called it.
  void Reopen() {
    document_ = qvMakeRef<qvReportDoc>(PageClasses());
    ASSERT_EQ(document_->Pdf().OpenFile(folder_ / "plan.pdf"), PDFOpenResult::Opened);
  }

  TemporaryFolder folder_;
  qvRef<qvReportDoc> document_ = qvMakeRef<qvReportDoc>(PageClasses());
};

TEST_F(Layers, AreReadFromTheFile) {
  EXPECT_EQ(AttributeText(Layer(1), u"DisplayName"), "Pipes");
  EXPECT_EQ(AttributeText(Layer(1), u"ViewState"), "OFF");
  EXPECT_EQ(AttributeText(Layer(1), u"Creator"), "Architect");
  // The order names layers by their IDs, not by their display names, and the parentheses in the
  // label stay escaped.
  EXPECT_EQ(AttributeText(Configuration(0), u"ConfigOrder"), "[/Layer1 [(Below \\(1\\)) /Layer2]]");
  EXPECT_EQ(AttributeText(Configuration(0), u"ConfigAS"),
            "Event:Print;Category:Print;Layers:Layer2;");
  EXPECT_EQ(AttributeText(Configuration(1), u"ConfigBaseState"), "OFF");
  // Pipes is off, so pixel 1 is missing, and pixel 2 too, which needs both layers; pixel 3 appears
  // because Pipes is off. For print, the usage entry turns Pipes on, which reverses all three.
  EXPECT_EQ(Shown(), "#..#");
  EXPECT_EQ(Shown(true), "###.");
  EXPECT_FALSE(document_->IsModified());
}

TEST_F(Layers, AreSwitchedHereAndForOthers) {
  Layer(1).SetAttributeText(u"CurrentViewState", u"ON");
  // The current state counts for drawing here but is not saved: the file still has Pipes off, so
  // Poppler draws the old picture.
  EXPECT_EQ(Shown(), "###.");
  EXPECT_EQ(ShownByOthers(), "#..#");

  Layer(1).SetAttributeText(u"ViewState", u"ON");
  Layer(0).SetAttributeText(u"ViewState", u"OFF");
  EXPECT_EQ(Shown(), ".#..");
  EXPECT_EQ(Shown(true), ".#..");
  EXPECT_EQ(ShownByOthers(), ".#..");

  Layer(0).SetAttributeText(u"PrintState", u"ON");
  Configuration(0).SetAttributeText(u"ConfigOFF", u"[/Layer1 /Layer2]");
  EXPECT_EQ(ShownByOthers(), "...#");
  Reopen();
  EXPECT_EQ(Shown(), "...#");
  // Pixels 0 and 2 need Walls, which is off for viewing, so its new print state must have come
  // back from the file.
  EXPECT_EQ(Shown(true), "###.");
  // In this form qpdf writes objects as plain text that can be searched. Entries the test never
  // touched must survive changes to the dictionaries around them.
  const std::string file =
      RunCommand("qpdf --qdf --object-streams=disable " + ShellQuote(folder_ / "plan.pdf") + " -")
          .output;
  EXPECT_THAT(file, testing::HasSubstr("/Own (kept)"));
  EXPECT_THAT(file, testing::HasSubstr("/Subtype /Rare"));
}

TEST_F(Layers, DecideAboutObjectsToo) {
  ASSERT_EQ(document_->GetPage(0)->GetObjects().size(), 4u);
  EXPECT_EQ(Shown(), "#..#");
  EXPECT_EQ(Shown(true), "###.");
  Layer(1).SetAttributeText(u"CurrentViewState", u"ON");
  Layer(0).SetAttributeText(u"CurrentViewState", u"OFF");
  EXPECT_EQ(Shown(), ".#..");

  // One goes to a layer that is off, one leaves its two.
  const qvString id = document_->AddLayer(qvString::FromWide(u"New"));
  Layer(2).SetAttributeText(u"ViewState", u"OFF");
  document_->GetPage(0)->GetObjects()[0]->SetAttribute(u"LayerID", id);
  document_->GetPage(0)->GetObjects()[2]->SetAttribute(u"LayerID", u"");
  // Object 0 is now in the layer that is off, object 1 shows through the current state of Pipes,
  // and object 2 depends on no layer any more.
  EXPECT_EQ(Shown(), ".##.");
  // The file has the lasting states instead, Pipes off and Walls on: object 1 vanishes and object
  // 3 appears.
  EXPECT_EQ(ShownByOthers(), "..##");
}

TEST_F(Layers, HaveNamesOfTheirOwn) {
  for (const char16_t* const name : {u"Walls", u"", u"New"})
    document_->AddLayer(qvString::FromWide(name));
  // Walls is taken and the second name is empty, so both are replaced by numbered names; New is
  // free and stays.
  EXPECT_EQ(AttributeText(Layer(2), u"DisplayName"), "Layer-1");
  EXPECT_EQ(AttributeText(Layer(3), u"DisplayName"), "Layer-2");
  EXPECT_EQ(AttributeText(Layer(4), u"DisplayName"), "New");
}

TEST_F(Layers, AreAddedAndCleared) {
  const qvString id = document_->AddLayer(qvString::FromWide(u"Мебель"));
  Layer(2).SetAttributeText(u"ViewState", u"OFF");
  EXPECT_EQ(document_->AddLayerConfiguration({}), 2u);
  // /None names no layer and is gone after the file is read again, which leaves [[(Title)
  // /Layer3]].
  Configuration(2).SetAttributeText(u"ConfigOrder", u"[[(Title) /" + id.ToWide() + u"] /None]");
  ShownByOthers();
  Reopen();
  EXPECT_EQ(AttributeText(Layer(2), u"DisplayName"), "Мебель");
  EXPECT_EQ(AttributeText(Layer(2), u"ViewState"), "OFF");
  // Adding the layer also put it at the end of the first configuration's order, which the test
  // never set.
  EXPECT_EQ(AttributeText(Configuration(0), u"ConfigOrder"),
            "[/Layer1 [(Below \\(1\\)) /Layer2] /Layer3]");
  EXPECT_EQ(AttributeText(Configuration(2), u"ConfigOrder"), "[[(Title) /Layer3]]");

  document_->ClearLayers();
  EXPECT_EQ(Shown(), "####");
  EXPECT_EQ(ShownByOthers().substr(0, 3), "###");
  // What the contents still name has no part in that.
  document_->AddLayer(qvString::FromWide(u"New"));
  EXPECT_EQ(Shown(), "####");
}

}  // namespace
