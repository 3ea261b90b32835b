/*
 * Builds a small PDF in memory from the keys a test gives, writes it to a temporary folder and
 * opens it in a document that logs scripts instead of running them. Tests then change the document
 * and look at it in two ways: as a picture of the first page, or through a fresh save that is
 * compared with the original or queried with mutool. Each look at the saved file saves again, so
 * it reflects the document at that moment and also runs the document's save actions.
 */
#include "tests/report/objects/annotations/annotated_file.h"

#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "report/document/showing/rendering.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/compare_pdf.h"
#include "tests/support/make_pdf.h"
#include "tests/support/matches.h"
#include "tests/support/readers.h"

namespace {

constexpr int size = 100;

class ScriptedDocument : public qvReportDoc {
 public:
  explicit ScriptedDocument(std::string& log) : qvReportDoc(PageClasses()), log_(log) {}
  // Puts an entry such as "Mouse Up: a; " into the log; tests compare these entries to see which
  // scripts would run and in which order.
  bool ExecuteScript(const qvString& source, qvObject*, const char* event) override {
    log_ += std::string(event) + ": " + source.ToUTF8() + "; ";
    return true;
  }

 private:
  std::string& log_;
};

std::string MakeFile(const AnnotatedText& text) {
  const std::string page = "<</Type/Page/Parent 2 0 R/Resources<<>>";
  NumberedObjects objects{
      {1,
       "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[8 0 R 9 0 R]"
       "/D<</OFF[8 0 R]/RBGroups[[8 0 R 9 0 R]]>>>>" +
           text.catalog_keys + ">>"},
      {2, "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3/MediaBox[0 0 100 100]>>"},
      {4, page + text.second_page_keys + ">>"},
      {5, page + ">>"},
      {6,
       MakeStream("1 0 0 rg 0 0 40 20 re f 0 g 0 10 10 10 re f", "/Subtype/Form/BBox[0 0 40 20]")},
      {7, MakeStream("/I Do", "/Subtype/Form/BBox[0 0 1 1]/Resources<</XObject<</I 10 0 R>>>>")},
      {8, "<</Type/OCG/Name(Off)>>"},
      {9, "<</Type/OCG/Name(On)>>"},
      {10, MakeStream("FF00000000FF>",
                      "/Subtype/Image/Width 2/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8"
                      "/Filter/ASCIIHexDecode")},
      {11, MakeStream("0 1 0 rg 45 0 10 100 re f")},
      {12, "1"}};
  std::string list;
  std::size_t number = 20;
  for (const std::string& keys : text.annotations) {
    list += std::to_string(number) + " 0 R ";
    objects[number++] = "<</Type/Annot" + keys + ">>";
  }
  // The first page comes last because its Annots array needs the numbers given out in the loop:
  // two annotations make "20 0 R 21 0 R ".
  objects[3] = page + "/Contents 11 0 R/Annots[" + list + "]" + text.page_keys + ">>";
  return MakeNumberedPDF(objects);
}

}  // namespace

AnnotatedFile::AnnotatedFile(const AnnotatedText& text) {
  document = qvMakeRef<ScriptedDocument>(log);
  // The host must be in place before the file opens, since opening already runs actions.
  document->GetContainer().Set(this);
  WriteFileBytes(Original(), MakeFile(text));
  EXPECT_EQ(document->OpenFile(Original()), PDFOpenResult::Opened);
}

AnnotatedFile::~AnnotatedFile() {
  // The undo steps go while the document is still whole, and the document then lets go of this
  // host before the host's members are destroyed.
  undo.Clear();
  document->GetContainer().Set(nullptr);
}

// The index counts annotations only, so the green bar of the page's content does not shift it. An
// index past the end throws.
qvPDFObject& AnnotatedFile::Annotation(std::size_t index, std::size_t page) {
  std::vector<qvPDFObject*> annotations;
  for (const qvRef<qvPDFObject>& object : document->GetPage(page)->GetKnownObjects()) {
    if (object->IsAnnotation()) annotations.push_back(object.get());
  }
  return *annotations.at(index);
}

// Each save replaces the one before at the same path, so a path returned earlier shows the latest
// state.
std::filesystem::path AnnotatedFile::Save() {
  const std::filesystem::path path = folder_ / "saved.pdf";
  EXPECT_TRUE(document->SaveFile(path));
  ExpectSoundPDF(path);
  return path;
}

std::string AnnotatedFile::SavedChanges() {
  std::set<std::string> keys;
  for (const std::string& difference : ComparePDF({Original()}, {Save()}, 1000)) {
    // A difference inside an annotation shrinks to its index and key, such as "0/Rect"; any other
    // is kept whole. The set sorts them and merges several differences under one key.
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
      // Starts behind "<FEFF" and the first high byte, then steps over four digits at a time:
      // "<FEFF0061>" gives "61", which becomes "(a)".
      for (std::size_t i = 7; i + 2 < word.size(); i += 4)
        letters += static_cast<char>(std::stoi(word.substr(i, 2), nullptr, 16));
      word = "(" + letters + ")";
    }
    text += (text.empty() ? "" : " ") + word;
  }
  return text;
}

PagePicture AnnotatedFile::Shown(bool printed) {
  return PagePicture::Of(*document->RenderPageToImage(0, {.printed = printed}));
}

int CountDifferences(const PagePicture& a, const PagePicture& b) {
  EXPECT_EQ(std::pair(a.width, a.height), std::pair(size, size));
  EXPECT_EQ(std::pair(b.width, b.height), std::pair(size, size));
  int count = 0;
  // Goes row by row: i = 250 is x 50, y 2.
  for (int i = 0; i < size * size; ++i)
    count += DistanceToRange(a, b, i % size, i / size) > 64;
  return count;
}
