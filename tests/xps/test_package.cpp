/*
 * Builds small XPS packages from a map of part names to contents, opens them with the program's
 * own importer and draws their pages with it or with outside readers. A test constructs a package,
 * may change the parts, and then writes it; changes made after that reach the disk only through
 * another write. The file's path goes to the importer or to a reader, and each way of showing a
 * page ends in the same kind of picture. Two such pictures can then be compared by their inked
 * areas.
 */
#include "tests/xps/test_package.h"

#include <gtest/gtest.h>

#include "core/packages/zip_package.h"
#include "imaging/files/png.h"
#include "platform/canvas/canvas.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/system/settings.h"
#include "report/document/errors/report_error.h"
#include "report/document/showing/rendering.h"
#include "tests/support/pdf_classes.h"
#include "tests/support/readers.h"
#include "xps/package/xps_package.h"

namespace {

// Starts with a space so that it can directly follow an element's name.
const std::string kXmlns = R"( xmlns="http://schemas.microsoft.com/xps/2005/06")";

std::string FourColors() {
  PngImage header;
  header.width = header.height = 40;
  header.components = 1;
  header.palette = {0xFFFF0000, 0xFF00C000, 0xFF0000FF, 0xFFFFE000};
  std::string file;
  PngEncoder encoder(header, [&](ByteView bytes) {
    file.append(bytes.begin(), bytes.end());
    return true;
  });
  for (int y = 0; y < 40; ++y) {
    // Integer division picks the palette pair: row 25 gives 25 / 20 * 2 = 2, so its left half is
    // index 2 (blue) and its right half index 3 (yellow).
    Bytes row(20, y / 20 * 2);
    row.resize(40, y / 20 * 2 + 1);
    encoder.AddRow(row);
  }
  encoder.Finish();
  return file;
}

// An XPS unit is 1/96 inch, so a page of 200 by 100 units becomes 400 by 200 pixels.
constexpr int shown_dots_per_inch = 192;

void ExpectNoComplaint(const CommandResult& said) {
  EXPECT_EQ(said.status, 0) << said.output;
  // Without its first letter the word matches both "Error" and "error", which catches a reader
  // that complains yet exits with 0.
  EXPECT_EQ(said.output.find("rror"), std::string::npos) << said.output;
}

}  // namespace

TestPackage::TestPackage(const std::vector<std::string>& pages) {
  parts["/_rels/.rels"] =
      R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)"
      R"(<Relationship Id="R" Target="/s.fdseq")"
      R"( Type="http://schemas.microsoft.com/xps/2005/06/fixedrepresentation"/></Relationships>)";
  parts["[Content_Types].xml"] = opc::ContentTypeStream().Finish();
  parts["/s.fdseq"] = "<FixedDocumentSequence" + kXmlns +
                      R"(><DocumentReference Source="/Doc/d.fdoc"/></FixedDocumentSequence>)";
  std::string list;
  for (std::size_t number = 1; number <= pages.size(); ++number) {
    // The source is relative to "/Doc/d.fdoc", so it must resolve to what PageName() returns for
    // the same number, counted from 1.
    list += R"(<PageContent Source="Pages/)" + std::to_string(number) + R"(.fpage"/>)";
    parts[PageName(number)] = Page(pages[number - 1]);
  }
  parts["/Doc/d.fdoc"] = "<FixedDocument" + kXmlns + ">" + list + "</FixedDocument>";
  const auto program = qvFindFont({.family = "DejaVu Sans"}).Face()->GetProgram();
  // Looks only at the pages given here; text put into the parts later brings no font with it.
  if (std::ranges::any_of(pages, [](auto& page) { return page.find("font.ttf") != page.npos; }))
    parts["/Resources/font.ttf"].assign(program->begin(), program->end());
  parts["/Resources/Deep/four.png"] = FourColors();
}

std::string TestPackage::PageName(std::size_t number) {
  return "/Doc/Pages/" + std::to_string(number) + ".fpage";
}

// Content and width go in unescaped, so they must already be valid XML.
std::string TestPackage::Page(const std::string& content, const std::string& width) {
  return "<FixedPage" + kXmlns +
         R"( xmlns:x="http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key")"
         R"( xml:lang="en" Height="100" Width=")" +
         width + "\">" + content + "</FixedPage>";
}

const std::filesystem::path& TestPackage::Write() {
  opc::ZipWriter writer(path_);
  for (const auto& [name, content] : parts)
    writer.WritePart(opc::PartName(name), opc::MetroData(content));
  EXPECT_TRUE(writer.Close());
  return path_;
}

std::string TestGlyphs(const std::string& text, const std::string& more) {
  return R"(<Glyphs Fill="#000000" FontUri="../../Resources/font.ttf" FontRenderingEmSize="24")"
         R"( OriginX="100" OriginY="50" UnicodeString=")" +
         text + "\" " + more + "/>";
}

std::string Opened::Errors() const {
  std::string texts;
  // The cast is unchecked and relies on each listed error being a qvReportError.
  for (const qvRef<qvObject>& error : document->GetErrors())
    texts += static_cast<qvReportError&>(*error).GetFacts().AdditionalInfo.ToUTF8() + "\n";
  return texts;
}

qvRef<qvReportDoc> MakeXpsTestDocument() {
  return qvMakeRef<qvReportDoc>(PageClasses());
}

Opened OpenXps(const std::filesystem::path& file, Road road) {
  const qvRef<qvReportDoc> document = MakeXpsTestDocument();
  // The override is replaced before the document is opened, so the road matters only while the
  // package is created.
  qvOverrideSetting("Default", "useMSXpsOMPackage", road == Road::Strict ? "0" : "1");
  const auto package = xps::CreatePackageForImport(*document);
  qvOverrideSetting("Default", "useMSXpsOMPackage", "");
  return {document,
          qvOpenExternalDocument(*document, package, *qvBasicStream::Owning(ReadFileBytes(file)))
              .result};
}

PagePicture ShowPage(qvReportDoc& document, std::size_t index) {
  // This index counts from 0, while the outside readers' pages count from 1.
  const auto canvas = document.RenderPageToImage(index, {.dots_per_inch = shown_dots_per_inch});
  return canvas ? PagePicture::Of(*canvas) : PagePicture();
}

PagePicture ShowWithMu(const std::filesystem::path& file, int page) {
  CommandResult said;
  const PagePicture shown = DrawWith(Reader::Mu, file, {page, shown_dots_per_inch}, &said);
  ExpectNoComplaint(said);
  return shown;
}

PagePicture ShowWithGxps(const std::filesystem::path& file, int page) {
  const TemporaryFolder folder;
  const std::string number = std::to_string(page);
  ExpectNoComplaint(RunCommand("timeout 60 xpstopng -r " + std::to_string(shown_dots_per_inch) +
                               " -f " + number + " -l " + number + " " + ShellQuote(file) + " " +
                               ShellQuote(folder / "page")));
  // The folder is new, so its first entry is taken as the picture whatever name the tool gave it.
  const std::filesystem::directory_iterator picture(folder.Path());
  PngImage image;
  if (picture == end(picture) || img_png_decode(ReadFileBytes(*picture), image, Limits()) != IMG_OK)
    return {};
  PagePicture shown{image.width, image.height, {}};
  for (std::size_t i = 0; i < image.samples.size(); ++i) {
    // Drops a fourth sample per pixel: with four components, samples 3, 7 and 11 are skipped.
    if (i % image.components < 3) shown.pixels += static_cast<char>(image.samples[i]);
  }
  return shown;
}

double ClearDifference(const PagePicture& a, const PagePicture& b) {
  // Up to two pixels of difference in size are tolerated; more counts as wholly different.
  if (std::abs(a.width - b.width) > 2 || std::abs(a.height - b.height) > 2) return 1;
  const auto is_paper = [](std::uint32_t color) { return ColorDistance(color, 0xFFFFFF) < 10; };
  double inked = 0, different = 0;
  for (int y = 1; y + 1 < std::min(a.height, b.height); ++y) {
    for (int x = 1; x + 1 < std::min(a.width, b.width); ++x) {
      // Shared blank paper is left out so that it can't dilute the result: 100 differing pixels
      // among 1000 inked ones give 0.1, however large the page.
      if (is_paper(a.At(x, y)) && is_paper(b.At(x, y))) continue;
      ++inked;
      different += DistanceToRange(a, b, x, y) > 48;
    }
  }
  // Two blank pictures give 1, so a page that both sides failed to draw doesn't pass as a match.
  return inked > 0 ? different / inked : 1;
}
