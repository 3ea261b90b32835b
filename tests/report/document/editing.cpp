#include "tests/report/document/editing.h"

#include <sstream>

#include "core/streams/stream.h"
#include "report/document/showing/rendering.h"
#include "tests/report/pages/test_page.h"

std::string MakeNumberedPages(int count) {
  std::vector<std::string> objects(5);
  const auto reference = [](int number) { return std::to_string(number) + " 0 R "; };
  const auto stream = [](const std::string& keys, const std::string& data) {
    return "<<" + keys + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data +
           "\nendstream";
  };
  std::string kids;
  for (int i = 0; i < count; ++i) {
    const int page = 6 + 3 * i;
    const std::string name = "Page " + std::to_string(i + 1);
    kids += reference(page);
    objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + reference(page + 1) +
                      "/Annots[<</Subtype/Square/F 4/Rect[170 70 190 90]/AP<</N 5 0 R>>>>]>>");
    objects.push_back(
        stream("", "1 0 0 rg 10 10 20 20 re f 0 g BT /F 14 Tf 60 15 Td (" + name + ") Tj ET"));
    objects.push_back("<</Title(" + name + ")/Parent 3 0 R/Dest[" + reference(page) + "/Fit]" +
                      (i > 0 ? "/Prev " + reference(page - 1) : "") +
                      (i + 1 < count ? "/Next " + reference(page + 5) : "") + ">>");
  }
  objects[0] = "<</Type/Catalog/Pages 2 0 R/Outlines 3 0 R>>";
  objects[1] = "<</Type/Pages/MediaBox[0 0 200 100]/Resources<</Font<</F 4 0 R>>>>/Count " +
               std::to_string(count) + "/Kids[" + kids + "]>>";
  objects[2] = "<</First 8 0 R/Last " + reference(5 + 3 * count) + ">>";
  objects[3] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
  objects[4] = stream("/Subtype/Form/BBox[0 0 20 20]", "1 1 0 rg 0 0 20 10 re 0 0 10 20 re f");

  std::string file = "%PDF-1.7\n";
  const std::string size = std::to_string(objects.size() + 1);
  std::string table = "xref\n0 " + size + "\n0000000000 65535 f \n";
  for (std::size_t i = 0; i < objects.size(); ++i) {
    const std::string position = std::to_string(file.size());
    table += std::string(10 - position.size(), '0') + position + " 00000 n \n";
    file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  return file + table + "trailer\n<</Root 1 0 R/Size " + size + ">>\nstartxref\n" +
         std::to_string(file.size()) + "\n%%EOF\n";
}

std::shared_ptr<qvIOBasic> StreamOf(std::string_view bytes) {
  return qvBasicStream::Owning({bytes.begin(), bytes.end()});
}

qvString Text(std::string_view text) {
  return qvString::FromUTF8(text);
}

AttributeValue Get(qvObject& object, std::u16string_view name) {
  AttributeValue value;
  EXPECT_EQ(object.GetAttribute(name, value), S_OK) << qvString::FromWide(name).ToUTF8();
  return value;
}

Editing::Editing() : document(qvMakeRef<qvReportDoc>(PageClasses())) {
  document->GetContainer().Set(this);
}

Editing::Editing(int pages) : Editing() {
  EXPECT_EQ(document->Open(StreamOf(MakeNumberedPages(pages))), PDFOpenResult::Opened);
}

Editing::~Editing() {
  document->GetContainer().Set(nullptr);
}

qvRef<qvPDFObject> Editing::Create(ObjectTypeConstants type, const qvRect& place, int page,
                                   const char* name) {
  qvRef<qvObject> object;
  EXPECT_EQ(document->CreateObject({type, Text(name), 0, page}, object), S_OK);
  const qvRef<qvPDFObject> drawable(dynamic_cast<qvPDFObject*>(object.get()));
  if (drawable) drawable->SetBoundRect(place);
  return drawable;
}

std::filesystem::path Editing::Save() {
  const std::filesystem::path file = folder / "saved.pdf";
  EXPECT_TRUE(document->SaveFile(file));
  const CommandResult check = RunCommand("qpdf --check " + ShellQuote(file));
  EXPECT_EQ(check.status, 0) << check.output;
  return file;
}

std::string PagesOf(const std::filesystem::path& file) {
  std::istringstream text(RunCommand("pdftotext " + ShellQuote(file) + " -").output);
  std::string pages;
  for (std::string page; std::getline(text, page, '\f');) {
    const std::size_t word = page.find("Page ");
    pages += pages.empty() ? "" : " ";
    pages += word == page.npos ? "-" : std::to_string(std::stoi(page.substr(word + 5)));
  }
  return pages;
}

std::string Editing::SavedPages() {
  return PagesOf(Save());
}

// ---- Pictures ----

Picture Picture::TurnedRight() const {
  Picture turned{height, width, {}};
  for (int y = 0; y < turned.height; ++y) {
    for (int x = 0; x < turned.width; ++x)
      turned.pixels.push_back(At(y, height - 1 - x));
  }
  return turned;
}

Picture Draw(qvReportDoc& document, std::size_t page) {
  const auto canvas = document.RenderPageToImage(page, {});
  Picture picture{canvas->Width(), canvas->Height(), {}};
  for (int y = 0; y < picture.height; ++y) {
    for (const std::uint32_t pixel : canvas->Row(y))
      picture.pixels.push_back(pixel & 0xFFFFFF);
  }
  return picture;
}

// A pixel differs when the other picture has nothing like it there or next to it.
double Difference(const Picture& a, const Picture& b) {
  if (a.width != b.width || a.height != b.height) return 1;
  const auto has_like = [&](const Picture& picture, int x, int y, std::uint32_t color) {
    for (int v = std::max(y - 1, 0); v < std::min(y + 2, a.height); ++v) {
      for (int u = std::max(x - 1, 0); u < std::min(x + 2, a.width); ++u) {
        const auto off = [&](int shift) {
          return std::abs(int(picture.At(u, v) >> shift & 255) - int(color >> shift & 255));
        };
        if (std::max({off(0), off(8), off(16)}) < 128) return true;
      }
    }
    return false;
  };
  double count = 0;
  for (int y = 0; y < a.height; ++y) {
    for (int x = 0; x < a.width; ++x)
      count += !has_like(b, x, y, a.At(x, y)) || !has_like(a, x, y, b.At(x, y));
  }
  return count / static_cast<double>(a.pixels.size());
}

double Editing::DifferenceWhenSaved(std::size_t page) {
  RunCommand("pdftoppm -r 72 -cropbox -singlefile -f " + std::to_string(page + 1) + " " +
             ShellQuote(Save()) + " " + ShellQuote(folder / "page"));
  const std::vector<std::uint8_t> file = ReadFileBytes(folder / "page.ppm");
  Picture saved;
  std::string kind;
  std::istringstream(std::string(file.begin(), file.begin() + 20)) >> kind >> saved.width >>
      saved.height;
  for (auto at = file.end() - 3 * saved.width * saved.height; at != file.end(); at += 3)
    saved.pixels.push_back(std::uint32_t(at[0] << 16 | at[1] << 8 | at[2]));
  return Difference(saved, Draw(*document, page));
}
