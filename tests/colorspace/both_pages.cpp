/*
 * Puts a one-page PDF together and takes it down two roads: this engine opens the objects and
 * reads the page's resources, while Poppler draws the same objects from a file. That file lies in
 * a temporary folder that goes with the constructor, so the drawing is done there and kept.
 */
#include "tests/colorspace/both_pages.h"

#include "colorspace/classes.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

BothPages::BothPages(int width, int height, const std::string& resources,
                     const std::string& content, const std::vector<std::string>& others) {
  // An object's number is its place here, counted from 1: the page is number 3, which is read
  // below.
  std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + std::to_string(width) + " " +
          std::to_string(height) + "]/Contents 4 0 R/Resources<<" + resources + ">>>>",
      HexStream("", content)};
  objects.insert(objects.end(), others.begin(), others.end());
  qvAddColorClasses(TestOwner::Classes());
  pdf_.OpenObjects(objects);
  qvPDFContent page;
  pdf_.source->ReadContent(3, page);
  resources_.SetValue((*page.value.GetDictionary())["Resources"], pdf_.source.get());
  const TemporaryFolder folder;
  WriteFileBytes(folder / "page.pdf", MakePDF(objects));
  drawn_ = DrawWith(Reader::Poppler, folder / "page.pdf", {.options = "-aa no -aaVector no"});
}

std::string HexStream(std::string_view keys, std::string_view data, std::string_view next_filter) {
  std::string hex;
  for (const char c : data) {
    // Unsigned before the shift, or a byte such as 0xC8 could give a negative index.
    hex += "0123456789ABCDEF"[static_cast<std::uint8_t>(c) >> 4];
    hex += "0123456789ABCDEF"[c & 15];
  }
  return MakeStream(
      hex + ">", std::string(keys) + "/Filter[/ASCIIHexDecode " + std::string(next_filter) + "]");
}

std::string Written(qvPDFCoreObject& object) {
  StreamWrapper text;
  if (!object.WriteContent(text)) return {};
  // Writing leaves the position at the end.
  text.Rewind(StreamAccess::Read);
  std::string bytes(static_cast<std::size_t>(text.GetStream().GetLength()), '\0');
  text.Read(bytes.data(), bytes.size());
  return bytes;
}
