#include "tests/xps/test_package.h"

#include <gtest/gtest.h>

#include "colorspace/classes.h"
#include "core/packages/zip_package.h"
#include "fonts/classes.h"
#include "imaging/files/png.h"
#include "pdf/document/classes.h"
#include "pdf/syntax/objects/class_table.h"
#include "platform/canvas/canvas.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/system/settings.h"
#include "report/document/errors/report_error.h"
#include "report/document/showing/rendering.h"
#include "xps/package/xps_package.h"

namespace {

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
    Bytes row(20, y / 20 * 2);
    row.resize(40, y / 20 * 2 + 1);
    encoder.AddRow(row);
  }
  encoder.Finish();
  return file;
}

Shown ReadShown(const std::string& command, const TemporaryFolder& folder) {
  const CommandResult result = RunCommand("timeout 60 " + command);
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(result.output.find("rror"), std::string::npos) << result.output;
  const std::filesystem::directory_iterator picture(folder.Path());
  PngImage image;
  if (picture == end(picture) || img_png_decode(ReadFileBytes(*picture), image, Limits()) != IMG_OK)
    return {};
  Shown shown{image.width, image.height, {}};
  for (std::size_t i = 0; i < image.samples.size(); ++i) {
    if (i % image.components < 3) shown.samples.push_back(image.samples[i]);
  }
  return shown;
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
    list += R"(<PageContent Source="Pages/)" + std::to_string(number) + R"(.fpage"/>)";
    parts[PageName(number)] = Page(pages[number - 1]);
  }
  parts["/Doc/d.fdoc"] = "<FixedDocument" + kXmlns + ">" + list + "</FixedDocument>";
  const auto program = qvFindFont({.family = "DejaVu Sans"}).Face()->GetProgram();
  if (std::ranges::any_of(pages, [](auto& page) { return page.find("font.ttf") != page.npos; }))
    parts["/Resources/font.ttf"].assign(program->begin(), program->end());
  parts["/Resources/Deep/four.png"] = FourColors();
}

std::string TestPackage::PageName(std::size_t number) {
  return "/Doc/Pages/" + std::to_string(number) + ".fpage";
}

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
  for (const qvRef<qvObject>& error : document->GetErrors())
    texts += static_cast<qvReportError&>(*error).GetFacts().AdditionalInfo.ToUTF8() + "\n";
  return texts;
}

qvRef<qvReportDoc> MakeXpsTestDocument() {
  static const qvPDFClassTable classes = [] {
    qvPDFClassTable table;
    qvAddFontClasses(table);
    qvAddColorClasses(table);
    qvAddDocumentClasses(table);
    return table;
  }();
  return qvMakeRef<qvReportDoc>(classes);
}

Opened OpenXps(const std::filesystem::path& file, Road road) {
  const qvRef<qvReportDoc> document = MakeXpsTestDocument();
  qvOverrideSetting("Default", "useMSXpsOMPackage", road == Road::Strict ? "0" : "1");
  const auto package = xps::CreatePackageForImport(*document);
  qvOverrideSetting("Default", "useMSXpsOMPackage", "");
  return {document,
          qvOpenExternalDocument(*document, package, *qvBasicStream::Owning(ReadFileBytes(file)))};
}

Shown ShowPage(qvReportDoc& document, std::size_t index) {
  const auto canvas = document.RenderPageToImage(index, {.dots_per_inch = 192});
  if (!canvas) return {};
  Shown shown{canvas->Width(), canvas->Height(), {}};
  for (int y = 0; y < shown.height; ++y) {
    for (const std::uint32_t pixel : canvas->Row(y)) {
      for (const int shift : {16, 8, 0})
        shown.samples.push_back(static_cast<std::uint8_t>(pixel >> shift));
    }
  }
  return shown;
}

Shown ShowWithMu(const std::filesystem::path& file, int page) {
  const TemporaryFolder folder;
  return ReadShown("mutool draw -q -r 192 -o " + ShellQuote(folder / "page.png") + " " +
                       ShellQuote(file) + " " + std::to_string(page),
                   folder);
}

Shown ShowWithGxps(const std::filesystem::path& file, int page) {
  const TemporaryFolder folder;
  const std::string number = std::to_string(page);
  return ReadShown("xpstopng -r 192 -f " + number + " -l " + number + " " + ShellQuote(file) + " " +
                       ShellQuote(folder / "page"),
                   folder);
}

double ClearDifference(const Shown& a, const Shown& b) {
  if (std::abs(a.width - b.width) > 2 || std::abs(a.height - b.height) > 2) return 1;
  const auto at = [](const Shown& shown, int x, int y) {
    return &shown.samples[3 * (static_cast<std::size_t>(y) * shown.width + x)];
  };
  const auto is_found = [&](const std::uint8_t* color, const Shown& other, int x, int y) {
    constexpr int clearly = 48;
    for (int sample = 0; sample < 3; ++sample) {
      int least = 255, most = 0;
      for (int near = 0; near < 9; ++near) {
        const int value = at(other, x + near % 3 - 1, y + near / 3 - 1)[sample];
        least = std::min(least, value);
        most = std::max(most, value);
      }
      if (color[sample] < least - clearly || color[sample] > most + clearly) return false;
    }
    return true;
  };
  double inked = 0, different = 0;
  for (int y = 1; y + 1 < std::min(a.height, b.height); ++y) {
    for (int x = 1; x + 1 < std::min(a.width, b.width); ++x) {
      const std::uint8_t *p = at(a, x, y), *q = at(b, x, y);
      if (std::min({p[0], p[1], p[2], q[0], q[1], q[2]}) > 245) continue;
      ++inked;
      different += !is_found(p, b, x, y) || !is_found(q, a, x, y);
    }
  }
  return inked > 0 ? different / inked : 1;
}
