/*
 * Builds small PDF files from pieces of text, so that a test writes just the part it is about.
 * Bytes lists nine fixed objects, numbered by their place, and puts the test's own behind them.
 * The other functions make streams and text operators to fill in.
 */
#include "tests/managed/sample_page.h"

std::string SampleForm(const std::string& content, const std::string& keys) {
  return MakeStream(content, "/Subtype/Form/BBox[0 0 200 100]" + keys);
}

std::string DamagedForm(const std::string& content) {
  // Stored, with a wrong checksum; "l0" is what digits that got lost make of an operator.
  const std::string damaged = "1 l0 " + content;
  // A stored block gives its length in two bytes, the low one first, and then their complement: 20
  // bytes of content make 25, so 0x19 0x00 0xE6 0xFF.
  const char size = static_cast<char>(damaged.size());
  return SampleForm(std::string("\x78\x01\x01") + size + '\0' + static_cast<char>(~size) + '\xFF' +
                        damaged + "1234",
                    "/Filter/FlateDecode");
}

std::string SampleText(int x, int y, const std::string& operators) {
  return " BT /F 10 Tf " + std::to_string(x) + ' ' + std::to_string(y) + " Td " + operators +
         " ET ";
}

std::string SamplePage::Bytes() const {
  const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Resources 5 0 R";
  // The references count on this order. The null fills place 9, so that the first of the test's
  // own objects is number 10.
  std::vector<std::string> all = {
      "<</Type/Catalog/Pages 2 0 R" + catalog_keys + ">>",
      second_content.empty() ? "<</Type/Pages/Count 1/Kids[3 0 R]>>"
                             : "<</Type/Pages/Count 2/Kids[3 0 R 7 0 R]>>",
      page + (page_keys.starts_with("/Contents") ? "" : "/Contents 4 0 R") + page_keys + ">>",
      MakeStream(content),
      "<</Font<</F 6 0 R" + fonts + ">>" + resources + ">>",
      "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding<</BaseEncoding/WinAnsiEncoding"
      "/Differences[1/uniFB01]>>>>",
      page + "/Contents 8 0 R>>",
      MakeStream(second_content),
      "null"};
  all.insert(all.end(), objects.begin(), objects.end());
  return MakePDF(all);
}
