/*
 * Builds small PDF files to print and turns printed ones into short strings that a test can
 * compare. The builder gives each page a word with its number, and the describing functions first
 * check that a file is sound, then read back where those words landed. Printing goes through a
 * temporary folder, and the result is handed on as bytes.
 */
#include "tests/managed/printing/printed_file.h"

#include <cmath>
#include "tests/support/make_pdf.h"

std::string MakePdfToPrint(const std::vector<std::string>& page_keys, const std::string& info) {
  // An object's number is its place in this list plus one. The page tree is number 2 and is filled
  // in last, when its kids are known.
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "", "<<" + info + ">>",
                                      "<</Type/Font/Subtype/Type1/BaseFont/Courier>>"};
  std::string kids;
  int count = 0;
  for (const std::string& keys : page_keys) {
    objects.push_back(MakeStream("BT /F 20 Tf 72 720 Td (p" + std::to_string(++count) + ") Tj ET"));
    // The size of the list is the number of the object pushed last, here the content: 5 for the
    // first page, which itself becomes 6.
    objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 4 0 R>>>>/Contents " +
                      std::to_string(objects.size()) + " 0 R" + keys +
                      (keys.starts_with("/MediaBox") ? ">>" : "/MediaBox[0 0 595 842]>>"));
    kids += std::to_string(objects.size()) + " 0 R ";
  }
  objects[1] = "<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + kids + "]>>";
  return MakePDF(objects, "/Info 3 0 R");
}

IqvDocument OpenToPrint(const std::vector<std::string>& page_keys, const std::string& info) {
  return OpenBytes(MakePdfToPrint(page_keys, info));
}

std::string DescribeSheets(const std::filesystem::path& file) {
  ExpectSoundPDF(file);
  const auto whole = [](double number) { return std::to_string(std::lround(number)); };
  std::string text;
  for (const PageOfWords& sheet : ReadPlacedWords(file)) {
    text += (text.empty() ? "" : " | ") + whole(sheet.width) + "x" + whole(sheet.height);
    for (const auto& [word, left, top, right, bottom] : sheet.words) {
      // Two letters of Courier at 20 points are 2 * 0.6 * 20 = 24 wide, so a word 12 wide is
      // reported as 50 percent. The baseline is taken to lie at 0.8 of the word's height.
      constexpr double ascent = 0.8, width = 24;
      const bool is_upright = right - left > bottom - top;
      text += " " + word + "@" + whole(left) + "," + whole(top + ascent * (bottom - top));
      text += is_upright ? "*" + whole(100 * (right - left) / width) : " turned";
    }
  }
  return text;
}

std::string WordsOnSheets(const std::filesystem::path& file) {
  ExpectSoundPDF(file);
  std::string text;
  for (const PageOfWords& sheet : ReadPlacedWords(file)) {
    // Every sheet starts with a bar, so an empty one still shows, as in "p1||p2". The first bar is
    // cut off at the end; without sheets there is none to cut, and substr(1) would throw.
    text += '|';
    for (const PlacedWord& word : sheet.words)
      text += (text.back() == '|' ? "" : " ") + word.text;
  }
  return text.empty() ? text : text.substr(1);
}

SavedFile PrintToFile(IqvDocument& document) {
  const TemporaryFolder folder;
  document.SetPrintFileName(folder / "out.pdf");
  EXPECT_TRUE(document.Print()) << document.PrintErrorText();
  // The bytes are read before the folder is removed with its file.
  return SavedFile(IqvMemoryStream(ReadFileBytes(folder / "out.pdf")));
}
