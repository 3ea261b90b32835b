#include "tests/colorspace/both_pages.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "colorspace/classes.h"
#include "tests/support/files.h"

std::uint32_t OtherPicture::At(int x, int y) const {
  const std::size_t at = 3 * (static_cast<std::size_t>(y) * static_cast<std::size_t>(width) +
                              static_cast<std::size_t>(x));
  if (x < 0 || x >= width || at + 2 >= samples.size()) return 0xFFFFFFFF;
  const auto byte = [&](std::size_t i) { return static_cast<std::uint8_t>(samples[at + i]); };
  return static_cast<std::uint32_t>(byte(0) << 16 | byte(1) << 8 | byte(2));
}

static OtherPicture DrawElsewhere(const std::vector<std::string>& objects) {
  const TemporaryFolder folder;
  std::string text = "%PDF-1.7\n";
  for (std::size_t i = 0; i < objects.size(); ++i)
    text += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  WriteFileBytes(folder / "page.pdf", text + "trailer\n<</Root 1 0 R>>\n");
  RunCommand("pdftoppm -r 72 -aa no -aaVector no " + ShellQuote(folder / "page.pdf") + " " +
             ShellQuote(folder / "page"));
  OtherPicture picture;
  const std::vector<std::uint8_t> file = ReadFileBytes(folder / "page-1.ppm");
  std::istringstream stream(std::string(file.begin(), file.end()));
  std::string kind;
  int highest = 0;
  stream >> kind >> picture.width >> picture.height >> highest;
  stream.get();
  picture.samples.assign(std::istreambuf_iterator<char>(stream), {});
  return picture;
}

BothPages::BothPages(int width, int height, const std::string& resources,
                     const std::string& content, const std::vector<std::string>& others) {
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
  drawn_ = DrawElsewhere(objects);
}

std::string HexStream(std::string_view keys, std::string_view data, std::string_view next_filter) {
  std::string hex;
  for (const char c : data) {
    hex += "0123456789ABCDEF"[static_cast<std::uint8_t>(c) >> 4];
    hex += "0123456789ABCDEF"[c & 15];
  }
  return "<<" + std::string(keys) + "/Filter[/ASCIIHexDecode " + std::string(next_filter) +
         "]/Length " + std::to_string(hex.size() + 1) + ">>stream\n" + hex + ">\nendstream";
}

std::string Written(qvPDFCoreObject& object) {
  StreamWrapper text;
  if (!object.WriteContent(text)) return {};
  text.Rewind(StreamAccess::Read);
  std::string bytes(static_cast<std::size_t>(text.GetStream().GetLength()), '\0');
  text.Read(bytes.data(), bytes.size());
  return bytes;
}

int Difference(std::uint32_t a, std::uint32_t b) {
  int most = 0;
  for (int shift = 0; shift < 24; shift += 8)
    most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
  return most;
}
