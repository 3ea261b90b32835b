// Documents become packages that other readers show, and that open again.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "pdf/document/navigation/bookmark.h"
#include "report/objects/brushes/gradient_brush.h"
#include "report/objects/shapes/frame.h"
#include "report/pages/report_page.h"
#include "tests/support/make_pdf.h"
#include "tests/support/matches.h"
#include "tests/xps/test_package.h"
#include "xps/export/metro_export.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// Pages of 150 by 75 points, which are 200 by 100 units.
std::string MakePdf(const std::vector<std::string>& contents) {
  // Object 2, the page tree, stays empty until the numbers of its pages are known. The others are
  // numbered in the order in which they are added.
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", ""};
  const auto add = [&](const std::string& object) {
    objects.push_back(object);
    return MakeReference(objects.size());
  };
  // Gives the reference to the new stream, with a blank behind it. Whatever an object refers to is
  // therefore added before the object itself.
  const auto stream = [&](const std::string& keys, const std::string& data) {
    return add(MakeStream(data, keys));
  };
  const std::string group = "/Subtype/Form/BBox[0 0 150 75]/Group<</S/Transparency/CS/DeviceRGB>>";
  const std::string image = "/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace";
  std::string resources = "/Resources<</XObject<</Group ";
  resources += stream(group, "1 0 0 rg 9 9 50 40 re f 0 0 1 rg 70 25 60 40 re f") + "/Faded ";
  const std::string opacities = stream(image + "/DeviceGray", "\xFF\x80\x01\xFF");
  // The blanks in the data are bytes of colour too: twelve bytes make four pixels of three
  // channels.
  resources += stream(image + "/DeviceRGB/SMask " + opacities, "\xF0  \x10\xA0  \x10\xF0  \x10");
  std::string photo;
  // Red rises to the right and green downwards, in steps of 12 up to 228, while blue stays the
  // same.
  for (int i = 0; i < 20 * 20; ++i)
    photo += {static_cast<char>(i % 20 * 12), static_cast<char>(i / 20 * 12), '\x80'};
  // A mask that is opaque everywhere, for the test that expects the photograph to be stored as if
  // it had none.
  const std::string opaque = stream(image + "/DeviceGray", "\xFF\xFF\xFF\xFF");
  resources += "/Photo " + stream(
                               "/Subtype/Image/Width 20/Height 20/BitsPerComponent 8"
                               "/ColorSpace/DeviceRGB/SMask " +
                                   opaque,
                               photo);
  // The transfer function turns 0 into 1 and 1 into 0. The soft mask takes the brightness of its
  // group, so things show only where its white triangle lies.
  resources +=
      ">>/ExtGState<</Negative<</TR<</FunctionType 2/Domain[0 1]/C0[1]/C1[0]/N 1>>>>"
      "/Half<</ca .5>>/Dark<</BM/Multiply>>/Masked<</SMask<</S/Luminosity/G ";
  resources += stream(group, "1 g 9 9 m 140 9 l 75 70 l f") + ">>>>>>/Pattern<</Tiles ";
  // The triangle takes up 12 of the 15 units of a tile, which leaves gaps between the tiles.
  resources += stream(
      "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 15 15]/XStep 15/YStep 15"
      "/Resources<<>>",
      "0 .5 0 rg 0 0 m 12 0 l 12 12 l f");
  // Code 174 of this font is the ligature fi; the contents write it in octal, as \256.
  resources +=
      ">>/Shading<</Fade<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 150 0]/Function"
      "<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N "
      "1>>>>>>/Font<</Own<</Type/Font/Subtype/TrueType/BaseFont/DejaVuSans/Encoding<</"
      "Differences[174/fi]>>>>/Text<</Type/Font"
      "/Subtype/Type1/BaseFont/Times-Roman>>/Boxes<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]"
      "/FontMatrix[1 0 0 1 0 0]/FirstChar 65/LastChar 65/Widths[1]/Encoding<</Differences[65/A]>>"
      "/CharProcs<</A ";
  resources += stream("", "1 0 0 0 1 1 d1 0 0 .8 .8 re f") + ">>>>>>>>";
  std::string kids;
  for (const std::string& content : contents) {
    // The resources are repeated in each page, but their streams are shared by reference. The
    // content is added while the argument is built, so it comes before its page, and the reference
    // that joins the kids is that of the page.
    kids += add("<</Type/Page/MediaBox[0 0 150 75]/Parent 2 0 R" + resources + "/Contents " +
                stream("", content) + ">>");
  }
  objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(contents.size()) + ">>";
  return MakePDF(objects);
}

// A document as a file of each kind.
struct Exported {
  explicit Exported(const std::vector<std::string>& contents) {
    const std::string text = MakePdf(contents);
    document->Pdf().Open(qvBasicStream::Owning({text.begin(), text.end()}));
    Write();
  }
  // The constructor calls this once. A test that changes the document afterwards has to call it
  // again, or it would look at the old files.
  void Write() {
    // In front of :: only namespaces and types are looked up, so the member called xps doesn't
    // hide the namespace.
    EXPECT_EQ(xps::ExportToMetro(*document, xps, {}), S_OK);
    EXPECT_TRUE(document->SaveFile(pdf));
  }
  // The name may be a pattern such as *.struct: the quotes keep it from the shell, and unzip
  // matches it against the parts.
  std::string Part(const std::string& name) const {
    return RunCommand("unzip -p " + ShellQuote(xps) + " " + ShellQuote(name)).output;
  }

  qvRef<qvReportDoc> document = MakeXpsTestDocument();
  // Has to stand before the two paths, which are made from it when the members are initialised in
  // order.
  TemporaryFolder folder;
  std::filesystem::path pdf = folder / "pages.pdf", xps = folder / "pages.xps";
};

struct Look {
  std::string name;
  std::string content;
};
// Each look is a page, in this order. The test below picks out its exceptions by the names "odd
// dashes" and "soft mask", and it expects the words of all looks together, so a change here may
// need one there.
const Look kLooks[] = {
    {"closed square, and a hole",
     "2 w 9 9 m 60 9 l 60 60 l 9 60 l 9 9 l S 80 9 50 50 re 95 20 20 20 re f*"},
    {"odd dashes with a phase", "4 w [12 5 3] 4 d 9 20 m 140 20 l 75 65 l S"},
    {"stretched pen", "4 0 0 1 0 0 cm 3 w 5 15 25 45 re S"},
    {"clips", "9 9 m 140 9 l 75 70 l 60 15 30 15 re W* n 0 0 100 50 re W n 0 0 150 75 re f"},
    {"clips that don't meet",
     "9 9 20 20 re f 0 0 m 50 0 l 0 50 l W n 90 9 50 50 re W n 0 0 150 75 re f"},
    {"group", "/Half gs /Group Do"},
    {"soft mask", "/Masked gs 0 0 1 rg 0 0 150 50 re f"},
    {"pattern", "/Pattern cs /Tiles scn 9 9 130 55 re f"},
    {"shading", "9 9 m 140 9 l 75 70 l W n /Fade sh"},
    {"turned picture with a mask", "0 60 100 0 20 8 cm /Faded Do"},
    {"stencil", "1 0 0 rg 120 0 0 -60 9 69 cm BI /W 4 /H 2 /IM true /F /AHx ID 50 90> EI"},
    {"transfer functions",
     "/Negative gs 1 1 0 rg 9 9 25 55 re f q 40 9 30 55 re W n /Fade sh Q 30 0 0 55 75 9 cm "
     "BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID F0> EI 1 0 0 1 1.2 0 cm "
     "BI /W 4 /H 2 /IM true /F /AHx ID 50 90> EI"},
    {"turned text with a ligature",
     "BT /Text 30 Tf .9 .4 -.2 .6 12 12 Tm [(\\256ne )-300(work)] TJ ET"},
    {"glyphs", "BT /Own 30 Tf .9 .4 -.2 .6 12 12 Tm [(\\256rst )-300(run)] TJ ET"},
    {"stroked text", "BT /Text 50 Tf 1 Tr 9 20 Td (Line) Tj ET"},
    {"drawn glyphs, hidden text",
     "BT /Boxes 20 Tf 9 40 Td (AAA) Tj /Text 20 Tf 3 Tr 0 -30 Td (unseen) Tj ET"}};

std::vector<std::string> ContentsOfLooks() {
  std::vector<std::string> contents;
  for (const Look& look : kLooks)
    contents.push_back(look.content);
  return contents;
}

TEST(XpsExport, PagesKeepTheirLooksAndWordsInOtherReadersAndInOurs) {
  const Exported exported(ContentsOfLooks());
  // The package is opened in two ways: the usual one is compared by its pictures, the strict one
  // by its text, and neither may report errors.
  const Opened usual = OpenXps(exported.xps), strict = OpenXps(exported.xps, Road::Strict);
  std::string text;
  // Other readers count pages from 1 and our documents from 0, hence the many `page - 1`.
  for (int page = 1; const Look& look : kLooks) {
    SCOPED_TRACE(look.name);
    const PagePicture expected = ShowPage(*exported.document, page - 1);
    EXPECT_LT(ClearDifference(ShowWithMu(exported.xps, page), expected), 0.03);
    if (!look.name.starts_with("odd dashes")) {  // that reader doesn't count them in widths
      EXPECT_LT(ClearDifference(ShowWithGxps(exported.xps, page), expected), 0.03);
    }
    if (look.name != "soft mask") {  // we read no opacity masks
      EXPECT_LT(ClearDifference(ShowPage(*usual.document, page - 1), expected), 0.03);
    }
    // Moves on to the next page, so it has to stay behind everything else that uses the number.
    text += strict->GetPageText(page++ - 1);
  }
  // The ligature has to come back as two letters, and the shift of -300 between the strings as a
  // blank. Pages without words add nothing, while the hidden text counts like the rest.
  EXPECT_EQ(text, "fine work\nfirst run\nLine\nAAA\nunseen\n");
  EXPECT_EQ(usual.Errors() + strict.Errors(), "");
  // Only "ne work" is asked for, because a reader may print the ligature as one character or as
  // two.
  EXPECT_THAT(
      RunCommand("timeout 60 mutool draw -q -F txt " + ShellQuote(exported.xps)).output,
      AllOf(HasSubstr("ne work"), HasSubstr("Line"), HasSubstr("AAA"), HasSubstr("unseen")));
}

TEST(XpsExport, EachPartIsWellFormedAndHasItsTypeAndItsRelationship) {
  const Exported exported(ContentsOfLooks());
  const std::filesystem::path parts = exported.folder / "parts";
  ASSERT_EQ(RunCommand("unzip -q " + ShellQuote(exported.xps) + " -d " + ShellQuote(parts)).status,
            0);
  const std::string types = ReadFileText(parts / "[Content_Types].xml");
  std::string markup;
  int resources = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(parts)) {
    const std::string name = entry.path().filename();
    // The list of types is the one name with a bracket in front, and it doesn't list itself.
    if (entry.is_directory() || name.starts_with('[')) continue;
    // The list has to name the extension in quotes: page_1.fpage needs "fpage", and .rels needs
    // "rels".
    EXPECT_THAT(types, HasSubstr('"' + name.substr(name.rfind('.') + 1) + '"'));
    // Fonts and pictures aren't markup, so they are neither searched nor given to xmllint.
    if (entry.path().parent_path().filename() == "Resources") continue;
    markup += " " + ShellQuote(entry.path());
    // Group 1 leaves out the slash in front. With it the path would be absolute and would replace
    // the folder when the two are joined.
    for (const auto& used :
         FindMatches(ReadFileText(entry), "(FontUri|ImageSource) *= *\"/([^\"]*)")) {
      ++resources;
      EXPECT_TRUE(std::filesystem::exists(parts / used[1])) << used[1];
      // The relationships of page_1.fpage are in Pages/_rels/page_1.fpage.rels.
      EXPECT_THAT(ReadFileText(parts / "Pages/_rels" / (name + ".rels")), HasSubstr(used[1]));
    }
  }
  // Without this the test would also pass if the expression found nothing at all.
  EXPECT_GT(resources, 6);
  // With --noout it prints nothing but its complaints.
  EXPECT_EQ(RunCommand("xmllint --noout" + markup).output, "");
}

TEST(XpsExport, EachFrameKeepsItsOwnHatchOrGradient) {
  Exported exported({""});
  qvReportDoc& document = *exported.document;
  // The four frames stand side by side: 600 wide, from 150, 825, 1500 and 2250, so none covers
  // another.
  const auto add_frame = [&](int left, const qvFill& fill) {
    const auto frame = qvMakeRef<qvFrame>(&document, qvFrame::Shape::Rectangle);
    frame->SetBoundRect(qvRect{left, 150, left + 600, 1350});
    frame->SetPen(qvPen::None());
    frame->SetFill(fill);
    document.GetPage(0)->AddObject(frame);
  };
  for (const auto kind : {qvGradient::Kind::Linear, qvGradient::Kind::Radial}) {
    const float left = kind == qvGradient::Kind::Linear ? 150 : 825;
    qvGradient gradient;
    gradient.kind = kind;
    // The gradient begins and ends well within the frame, so the colours that Pad continues beyond
    // its ends show as well.
    gradient.start = {left + 150, 600};
    gradient.end = {left + 300, 750};
    gradient.end_radius = 450;
    gradient.spread = qvGradient::Spread::Pad;
    gradient.stops = {{0, qvRGB(255, 0, 0)}, {1, qvRGB(0, 0, 255)}};
    const auto brush = qvMakeRef<qvGradientBrush>(&document);
    brush->SetGradient(gradient);
    add_frame(static_cast<int>(left), qvFill::Brush(brush.get()));
  }
  add_frame(1500, qvFill::Hatched(HatchStyle::Horizontal, qvRGB(0, 0, 0)));
  add_frame(2250, qvFill::Hatched(HatchStyle::Vertical, qvRGB(0, 128, 0)));
  exported.Write();
  // Both files go through the same program, so its own way of drawing doesn't count as a
  // difference.
  EXPECT_LT(ClearDifference(ShowWithMu(exported.xps), ShowWithMu(exported.pdf)), 0.03);
}

TEST(XpsExport, WhatDarkensIsHalfSeenThroughUnlessTransparenciesAreIgnored) {
  Exported exported({"q /Dark gs 1 1 0 rg 0 0 50 50 re f Q /Masked gs /Half gs 0 0 9 9 re f"});
  // Half of 255 is rounded up to 128, or 80 in hexadecimal, which stands in front of the colour.
  // The yellow has no opacity of its own: its 80 stands for the Multiply mode.
  EXPECT_THAT(exported.Part("Pages/page_1.fpage"),
              AllOf(HasSubstr("#80FFFF00"), HasSubstr("#80000000"), HasSubstr("OpacityMask")));
  // Now both colours are opaque, and the mask is gone.
  ASSERT_EQ(exported.document->SetAttribute(u"IgnoreTransparencies", AttributeValue(true)), S_OK);
  exported.Write();
  EXPECT_THAT(exported.Part("Pages/page_1.fpage"),
              AllOf(HasSubstr("#FFFFFF00"), HasSubstr("#FF000000"), Not(HasSubstr("OpacityMask"))));
}

TEST(XpsExport, AMaskThatHidesNothingDoesNotKeepAPhotographFromBeingAJpeg) {
  Exported exported({"/Photo Do"});
  // The part is binary. The output is collected by length, so zero bytes before the mark don't cut
  // it off.
  EXPECT_NE(exported.Part("Resources/image1.jpeg").find("JFIF"), std::string::npos);
}

TEST(XpsExport, AHeadingWithoutAPageLeadsWhereItsFirstEntryDoes) {
  Exported exported({"0 0 9 9 re f", "0 0 9 9 re f"});
  // The heading gets no destination, only an entry below it. That entry leads to index 1, the
  // second page, so Page2 is expected for both.
  const auto heading = qvMakeRef<qvPDFBookmark>(qvString::FromBytes("Heading"));
  const auto entry = qvMakeRef<qvPDFBookmark>(qvString::FromBytes("Entry"));
  qvPDFDocument& file = exported.document->Pdf();
  file.NeedOutlines().AddChild(heading);
  heading->AddChild(entry);
  entry->SetDestination(file.GetPagePtr(1), 0, 0);
  exported.Write();
  EXPECT_THAT(exported.Part("*.struct"),
              testing::ContainsRegex("Heading.*Page2\".*\n.*Entry.*Page2\""));
}

// The markup of such a page reaches the package in pieces, from within a canvas and without one.
TEST(XpsExport, ALongPageHasAllOfItsLinesInOrder) {
  constexpr int lines = 1000;
  std::string half;
  // Each line starts a little higher than the one before, so its place can be told from its start.
  for (int i = 0; i < lines; ++i)
    half += "0 " + std::to_string(i * 0.075) + " m 150 75 l S ";
  // The same lines come twice, the second time within a clip.
  const Exported exported({half + "q 9 9 m 140 9 l 75 70 l W n " + half + "Q"});
  const std::string markup = exported.Part("Pages/page_1.fpage");
  const auto starts = FindMatches(markup, "StartPoint = \"0.00,([0-9.]+)");
  // Has to stop the test when it fails, because the loop below indexes up to this count.
  ASSERT_EQ(starts.size(), 2u * lines);
  for (int i = 0; i < 2 * lines; ++i)
    ASSERT_NEAR(std::stod(starts[i][0]), 100 - i % lines * 0.1, 0.02) << i;
  EXPECT_TRUE(markup.ends_with("</FixedPage>"));
}

TEST(XpsExport, APageHoldsNoMoreThanTheDocumentMay) {
  std::string content;
  for (int i = 0; i < 3000; ++i)
    content += "0 0 m 9 9 l S ";
  Exported exported({content});
  // The constructor has already exported without this limit of one mebibyte; the next Write is the
  // one that meets it.
  exported.document->Pdf().GetLimits().Set({.memory = 1 << 20});
  exported.Write();
  const std::string markup = exported.Part("Pages/page_1.fpage");
  // Some of the 3000 lines have to be missing, yet the markup is still closed properly and the
  // document reports an error.
  EXPECT_LT(FindMatches(markup, "StartPoint").size(), 2500U);
  EXPECT_TRUE(markup.ends_with("</FixedPage>"));
  EXPECT_THAT(exported.document->GetErrors(), testing::Not(testing::IsEmpty()));
}

TEST(XpsExport, ALongOutlineEndsWhereItShould) {
  std::string content = "5 5 m";
  // The upper edge goes from 5 to 145 in 20,000 steps of 0.007, and its height alternates between
  // 60 and 60.003.
  for (int i = 1; i <= 20'000; ++i)
    content += " " + std::to_string(5 + i * 0.007) + (i % 2 ? " 60 l" : " 60.003 l");
  // The right side and the hole come after all those points, so an outline that is cut short would
  // look clearly different. The bounds are therefore narrower than in the other tests.
  const Exported exported({content + " 145 5 l 30 20 90 20 re f*"});
  const PagePicture expected = ShowPage(*exported.document);
  EXPECT_LT(ClearDifference(ShowWithMu(exported.xps), expected), 0.005);
  EXPECT_LT(ClearDifference(ShowWithGxps(exported.xps), expected), 0.005);
}

}  // namespace
