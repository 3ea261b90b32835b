/*
 * Makes small PDF files from strings of page content, exports them and takes the result apart for
 * the tests. The constructor of DocxFile does the work: it exports to a temporary folder, reads
 * the parts of the package into a map and has them checked. The other methods search these strings
 * without a parser for XML, and ShownPages alone goes back to the file on disk.
 */
#include "tests/export/docx/docx_file.h"

#include <sstream>

#include "platform/formats/zip.h"
#include "platform/text.h"
#include "tests/support/pdf_classes.h"
#include "tests/support/readers.h"

namespace {

// Our writer escapes by numbers only.
std::string Unescaped(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '&') {
      plain += text[i];
      continue;
    }
    // Two characters, "&#", come before the number. Moving on to the semicolon lets the loop
    // continue right after it.
    AppendUTF8(plain, static_cast<char32_t>(ReadInteger(text.substr(i + 2))));
    i = text.find(';', i);
  }
  return plain;
}

}  // namespace

qvRef<qvReportDoc> MakeSamplePdf(const std::vector<LetterPage>& pages, const std::string& resources,
                                 const std::vector<std::string>& objects,
                                 const std::string& catalog) {
  // Numbers are fixed by kind: 1 is the catalog, 2 the page tree, 3 to 6 the fonts, 10 and up the
  // further objects, 100 and up the pages, and their contents follow. With two pages these are 100
  // and 101, with contents 102 and 103. More than 90 further objects would run into the pages.
  NumberedObjects all{{1, "<</Type/Catalog/Pages 2 0 R" + catalog + ">>"}};
  std::size_t number = 3;
  for (const std::string name : {"Helvetica", "Helvetica-Bold", "Times-Roman", "Courier"})
    all[number++] = "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/" + name + ">>";
  for (std::size_t i = 0; i < objects.size(); ++i)
    all[10 + i] = objects[i];
  std::string kids;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    const std::size_t content = 100 + pages.size() + i;
    kids += std::to_string(100 + i) + " 0 R ";
    all[100 + i] = "<</Type/Page/Parent 2 0 R/Contents " + std::to_string(content) + " 0 R" +
                   pages[i].entries + ">>";
    all[content] = MakeStream(pages[i].content);
  }
  // Written last, since the list of pages is complete only now. Size and resources stand here and
  // are inherited, so the entries of a page can replace them.
  all[2] = "<</Type/Pages/MediaBox[0 0 612 792]/Kids[" + kids + "]/Count " +
           std::to_string(pages.size()) + "/Resources<</Font<</F 3 0 R/B 4 0 R/T 5 0 R/M 6 0 R>>" +
           resources + ">>>>";
  const std::string file = MakeNumberedPDF(all);
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  document->Open(qvBasicStream::Owning({file.begin(), file.end()}));
  return document;
}

// PDF counts upwards from the foot, hence 792 - y. The text goes into the string as it is, so
// parentheses and backslashes keep their meaning in PDF.
std::string ShowText(double x, double y, const std::string& text, const std::string& font) {
  return "BT " + font + " Tf " + std::to_string(x) + " " + std::to_string(792 - y) + " Td (" +
         text + ") Tj ET\n";
}

std::string ShowProse(double y, int lines) {
  std::string content;
  // The last line is short and ends with a full stop, so it closes a paragraph. Tests count
  // "evening" to count blocks of prose, and "valley" to count the other lines.
  for (int i = 0; i < lines; ++i) {
    content += ShowText(72, y + 14 * i,
                        i + 1 < lines ? "the river went on through the valley and the people who "
                                        "lived beside it went on with their work"
                                      : "until the evening came.");
  }
  return content;
}

std::string ShowPicture(int x, int y, int width, int height) {
  return "q " + std::to_string(width) + " 0 0 " + std::to_string(height) + " " + std::to_string(x) +
         " " + std::to_string(792 - y - height) +
         " cm BI /W 1 /H 1 /BPC 8 /CS /G /F /AHx ID 40> EI Q\n";
}

// The search goes on behind each hit, so hits don't overlap.
int CountOf(const std::string& text, const std::string& part) {
  int count = 0;
  for (std::size_t at = text.find(part); at != text.npos; at = text.find(part, at + part.size()))
    ++count;
  return count;
}

DocxFile::DocxFile(qvReportDoc& document, const DocxSettingList& settings, qvPageRange range) {
  // These are expectations, since an assertion returns from its function and can't be used in a
  // constructor. The message adds the document's own error.
  EXPECT_EQ(qvExportToDocx(document, path_, {range, settings}), S_OK) << document.GetExportError();
  const qvZipArchive archive(path_);
  for (const std::string& name : archive.Names()) {
    std::vector<std::uint8_t> bytes;
    EXPECT_EQ(archive.Read(name, bytes, 1 << 30), qvZipArchive::Result::Done) << name;
    parts_[name].assign(bytes.begin(), bytes.end());
  }
  EXPECT_THAT(CheckDocxPackage(parts_), testing::IsEmpty());
}

std::string DocxFile::Part(const std::string& name) const {
  const auto part = parts_.find(name);
  return part == parts_.end() ? "" : part->second;
}

// The names come in the order of the map, which is alphabetical.
std::vector<std::string> DocxFile::PartsBelow(const std::string& beginning) const {
  std::vector<std::string> names;
  for (const auto& [name, bytes] : parts_) {
    if (name.starts_with(beginning)) names.push_back(name);
  }
  return names;
}

std::vector<std::string> DocxFile::Paragraphs(const std::string& part) const {
  std::vector<std::string> paragraphs(1);
  std::istringstream markup(Part(part));
  // Cut at "<", a piece is a tag and the text behind it: "<w:t>Hi</w:t>" gives "w:t>Hi" and
  // "/w:t>". The space or ">" after "w:t" keeps tags such as "w:tab" and "w:tbl" out.
  for (std::string piece; std::getline(markup, piece, '<');) {
    if (piece.starts_with("w:t ") || piece.starts_with("w:t>"))
      paragraphs.back() += Unescaped(piece.substr(piece.find('>') + 1));
    if (piece == "w:tab/>") paragraphs.back() += '\t';
    if (piece.starts_with("w:br w:type=\"textWrapping\"")) paragraphs.back() += '\n';
    if (piece == "/w:p>") paragraphs.emplace_back();
  }
  // A text of spaces alone has no last other character, and npos + 1 is 0, so it becomes empty and
  // is dropped below.
  for (std::string& text : paragraphs)
    text.erase(text.find_last_not_of(' ') + 1);
  std::erase(paragraphs, "");
  return paragraphs;
}

std::vector<std::string> DocxFile::Attributes(const std::string& element,
                                              const std::string& attribute,
                                              const std::string& part) const {
  std::vector<std::string> values;
  std::istringstream markup(Part(part));
  for (std::string tag; std::getline(markup, tag, '<');) {
    // The space before the name prevents a match at the end of a longer name. The value begins 3
    // characters after the name's length: the space, "=" and the quote. Elements without the
    // attribute add nothing, so two lists match by index only when both attributes stand on the
    // same elements.
    const std::size_t at = tag.find(" " + attribute + "=\"");
    if (!tag.starts_with(element + " ") || at == tag.npos) continue;
    const std::size_t start = at + attribute.size() + 3;
    values.push_back(Unescaped(tag.substr(start, tag.find('"', start) - start)));
  }
  return values;
}

std::vector<std::string> DocxFile::ShownPages() const {
  ConvertWithOffice(folder_, "exported.docx");
  const CommandResult result =
      RunCommand("pdftotext -layout " + ShellQuote(folder_ / "exported.pdf") + " -");
  EXPECT_EQ(result.status, 0) << result.output;
  std::vector<std::string> pages;
  std::istringstream text(result.output);
  // pdftotext ends each page with a form feed, so a blank page gives an empty string and nothing
  // follows the last page.
  for (std::string page; std::getline(text, page, '\f');)
    pages.push_back(page);
  return pages;
}
