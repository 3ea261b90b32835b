#include "tests/report/objects/annotations/annotated_file.h"

#include <gtest/gtest.h>

#include <map>
#include <set>
#include <sstream>

#include "report/document/showing/rendering.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/matches.h"

namespace {

constexpr int size = 100;

class ScriptedDocument : public qvReportDoc {
 public:
  explicit ScriptedDocument(std::string& log) : qvReportDoc(PageClasses()), log_(log) {}
  bool ExecuteScript(const qvString& source, qvObject*, const char* event) override {
    log_ += std::string(event) + ": " + source.ToUTF8() + "; ";
    return true;
  }

 private:
  std::string& log_;
};

std::string Stream(const std::string& keys, const std::string& data) {
  return "<<" + keys + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data +
         "\nendstream";
}

std::string MakeFile(const AnnotatedText& text) {
  const std::string page = "<</Type/Page/Parent 2 0 R/Resources<<>>";
  std::map<int, std::string> objects{
      {1,
       "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[8 0 R 9 0 R]"
       "/D<</OFF[8 0 R]/RBGroups[[8 0 R 9 0 R]]>>>>" +
           text.catalog_keys + ">>"},
      {2, "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[0 0 100 100]>>"},
      {4, page + text.second_page_keys + ">>"},
      {5, page + ">>"},
      {6, Stream("/Subtype/Form/BBox[0 0 40 20]", "1 0 0 rg 0 0 40 20 re f 0 g 0 10 10 10 re f")},
      {7, Stream("/Subtype/Form/BBox[0 0 1 1]/Resources<</XObject<</I 10 0 R>>>>", "/I Do")},
      {8, "<</Type/OCG/Name(Off)>>"},
      {9, "<</Type/OCG/Name(On)>>"},
      {10, Stream("/Subtype/Image/Width 2/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8"
                  "/Filter/ASCIIHexDecode",
                  "FF00000000FF>")},
      {11, Stream("", "0 1 0 rg 45 0 10 100 re f")}};
  std::string list;
  int number = 20;
  for (const std::string& keys : text.annotations) {
    list += std::to_string(number) + " 0 R ";
    objects[number++] = "<</Type/Annot" + keys + ">>";
  }
  objects[3] = page + "/Contents 11 0 R/Annots[" + list + "]" + text.page_keys + ">>";

  std::string file = "%PDF-1.7\n";
  std::string table = "xref\n0 1\n0000000000 65535 f \n";
  for (const auto& [n, object] : objects) {
    const std::string place = std::to_string(file.size());
    table += std::to_string(n) + " 1\n" + std::string(10 - place.size(), '0') + place;
    table += " 00000 n \n";
    file += std::to_string(n) + " 0 obj\n" + object + "\nendobj\n";
  }
  return file + table + "trailer\n<</Root 1 0 R/Size " +
         std::to_string(objects.rbegin()->first + 1) + ">>\nstartxref\n" +
         std::to_string(file.size()) + "\n%%EOF\n";
}

}  // namespace

AnnotatedFile::AnnotatedFile(const AnnotatedText& text) {
  document = qvMakeRef<ScriptedDocument>(log);
  document->GetContainer().Set(this);
  WriteFileBytes(Original(), MakeFile(text));
  EXPECT_EQ(document->OpenFile(Original()), PDFOpenResult::Opened);
}

AnnotatedFile::~AnnotatedFile() {
  undo.Clear();
  document->GetContainer().Set(nullptr);
}

qvPDFObject& AnnotatedFile::Annotation(std::size_t index, std::size_t page) {
  std::vector<qvPDFObject*> annotations;
  for (const qvRef<qvPDFObject>& object : document->GetPage(page)->GetKnownObjects()) {
    if (object->IsAnnotation()) annotations.push_back(object.get());
  }
  return *annotations.at(index);
}

std::filesystem::path AnnotatedFile::Save() {
  const std::filesystem::path path = folder_ / "saved.pdf";
  EXPECT_TRUE(document->SaveFile(path));
  const CommandResult check = RunCommand("qpdf --check " + ShellQuote(path));
  EXPECT_EQ(check.status, 0) << check.output;
  return path;
}

std::string AnnotatedFile::SavedChanges() {
  std::set<std::string> keys;
  for (const std::string& difference : ComparePDF({Original()}, {Save()}, 1000)) {
    const auto found = FindMatches(difference, R"(Annots\W+(\d+)\W+(\w+))");
    keys.insert(found.empty() ? difference : found[0][0] + "/" + found[0][1]);
  }
  std::string text;
  for (const std::string& one : keys)
    text += (text.empty() ? "" : " ") + one;
  return text;
}

std::string AnnotatedFile::Saved(const std::string& path) {
  std::istringstream words(
      RunCommand("mutool show -g " + ShellQuote(Save()) + " '" + path + "'").output);
  std::string text;
  for (std::string word; words >> word;) {
    if (word.starts_with("<FEFF")) {  // wide text, of which tests use the lower bytes only
      std::string letters;
      for (std::size_t i = 7; i + 2 < word.size(); i += 4)
        letters += static_cast<char>(std::stoi(word.substr(i, 2), nullptr, 16));
      word = "(" + letters + ")";
    }
    text += (text.empty() ? "" : " ") + word;
  }
  return text;
}

AnnotatedFile::Pixels AnnotatedFile::Shown(bool printed) {
  const auto canvas = document->RenderPageToImage(0, {.printed = printed});
  Pixels pixels;
  for (int y = 0; y < canvas->Height(); ++y) {
    for (const std::uint32_t pixel : canvas->Row(y))
      pixels.push_back(qvRGB(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255));
  }
  return pixels;
}

AnnotatedFile::Pixels AnnotatedFile::ShownBy(Reader reader, const std::filesystem::path& file) {
  const std::filesystem::path picture = folder_ / "page.ppm";
  RunCommand(reader == Reader::Mutool
                 ? "mutool draw -r 72 -o " + ShellQuote(picture) + " " + ShellQuote(file) + " 1"
                 : "pdftoppm -r 72 -cropbox -singlefile " + ShellQuote(file) + " " +
                       ShellQuote(folder_ / "page"));
  const auto bytes = ReadFileBytes(picture);
  Pixels pixels;
  for (std::size_t i = bytes.size() - size * size * 3; i < bytes.size(); i += 3)
    pixels.push_back(qvRGB(bytes[i], bytes[i + 1], bytes[i + 2]));
  return pixels;
}

int CountDifferences(const AnnotatedFile::Pixels& a, const AnnotatedFile::Pixels& b) {
  EXPECT_EQ(a.size(), std::size_t{size * size});
  EXPECT_EQ(b.size(), a.size());
  if (a.size() != size * size || b.size() != a.size()) return size * size;
  // Between the colours around it, so that edges may be smoothed in other ways.
  const auto fits = [](COLORREF color, const AnnotatedFile::Pixels& other, int x, int y) {
    for (const int shift : {0, 8, 16}) {
      int least = 255;
      int most = 0;
      for (int near = 0; near < 9; ++near) {
        const int column = std::clamp(x + near % 3 - 1, 0, size - 1);
        const int row = std::clamp(y + near / 3 - 1, 0, size - 1);
        const int value = other[static_cast<std::size_t>(row * size + column)] >> shift & 255;
        least = std::min(least, value);
        most = std::max(most, value);
      }
      const int value = color >> shift & 255;
      if (value < least - 64 || value > most + 64) return false;
    }
    return true;
  };
  int count = 0;
  for (int i = 0; i < size * size; ++i) {
    const auto at = static_cast<std::size_t>(i);
    count += !fits(a[at], b, i % size, i / size) || !fits(b[at], a, i % size, i / size);
  }
  return count;
}
