#include "tests/managed/printing/printed_file.h"

#include <cmath>
#include <sstream>

#include "tests/managed/search/sample_page.h"

std::string MakePdfToPrint(const std::vector<std::string>& page_keys, const std::string& info) {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "", "<<" + info + ">>",
                                      "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"};
  std::string kids;
  int count = 0;
  for (const std::string& keys : page_keys) {
    objects.push_back(
        SampleStream("", "BT /F 20 Tf 72 720 Td (p" + std::to_string(++count) + ") Tj ET"));
    objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 4 0 R>>>>/Contents " +
                      std::to_string(objects.size()) + " 0 R" + keys +
                      (keys.starts_with("/MediaBox") ? ">>" : "/MediaBox[0 0 595 842]>>"));
    kids += std::to_string(objects.size()) + " 0 R ";
  }
  objects[1] = "<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + kids + "]>>";
  std::string bytes = "%PDF-1.7\n";
  for (std::size_t i = 0; i < objects.size(); ++i)
    bytes += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  return bytes + "trailer\n<</Root 1 0 R/Info 3 0 R>>\n%%EOF\n";
}

IqvDocument OpenToPrint(const std::vector<std::string>& page_keys, const std::string& info) {
  std::istringstream file(MakePdfToPrint(page_keys, info));
  IqvDocument document;
  EXPECT_TRUE(document.Open(file)) << document.OpenErrorText();
  return document;
}

namespace {

template <class OnSheet, class OnWord>
void ReadSheets(const std::filesystem::path& file, OnSheet on_sheet, OnWord on_word) {
  const CommandResult check = RunCommand("qpdf --check " + ShellQuote(file));
  EXPECT_EQ(check.status, 0) << check.output;
  std::istringstream lines(RunCommand("pdftotext -q -raw -bbox " + ShellQuote(file) + " -").output);
  for (std::string line; std::getline(lines, line);) {
    double left, top, right, bottom;
    char word[32];
    if (std::sscanf(line.c_str(), " <page width=\"%lf\" height=\"%lf\"", &right, &bottom) == 2)
      on_sheet(right, bottom);
    if (std::sscanf(line.c_str(),
                    " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\">%31[^<]", &left,
                    &top, &right, &bottom, word) == 5) {
      on_word(std::string(word), left, top, right, bottom);
    }
  }
}

}  // namespace

std::string DescribeSheets(const std::filesystem::path& file) {
  const auto whole = [](double number) { return std::to_string(std::lround(number)); };
  std::string text;
  ReadSheets(
      file,
      [&](double width, double length) {
        text += (text.empty() ? "" : " | ") + whole(width) + "x" + whole(length);
      },
      [&](const std::string& word, double left, double top, double right, double bottom) {
        constexpr double ascent = 0.8, width = 24;
        const bool is_upright = right - left > bottom - top;
        text += " " + word + "@" + whole(left) + "," + whole(top + ascent * (bottom - top));
        text += is_upright ? "*" + whole(100 * (right - left) / width) : " turned";
      });
  return text;
}

std::string WordsOnSheets(const std::filesystem::path& file) {
  std::string text;
  ReadSheets(
      file, [&](double, double) { text += '|'; },
      [&](const std::string& word, auto...) { text += (text.back() == '|' ? "" : " ") + word; });
  return text.empty() ? text : text.substr(1);
}

SavedFile PrintToFile(IqvDocument& document) {
  const TemporaryFolder folder;
  document.SetPrintFileName(folder / "out.pdf");
  EXPECT_TRUE(document.Print()) << document.PrintErrorText();
  return SavedFile(IqvMemoryStream(ReadFileBytes(folder / "out.pdf")));
}
