/*
 * Writes small PDF files by hand, opens them in a document and shows what the document and its
 * saved files contain. An Editing is the host of its own document, which is how edits reach its
 * undo manager. Saved files go to its temporary folder under one name, are checked, and are read
 * back as page texts or as pictures. Draw renders with the document's own code, so
 * DifferenceWhenSaved can set it against another program's picture of the saved file.
 */
#include "tests/report/document/editing.h"

#include "core/streams/stream.h"
#include "report/document/editing/object_request.h"
#include "report/document/showing/rendering.h"
#include "tests/report/pages/test_page.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

std::string MakeNumberedPages(int count) {
  // Objects 1 to 5 are kept for the catalog, the page tree, the outline, the font and the look of
  // the annotation. They are filled in after the loop, once the kids are known.
  std::vector<std::string> objects(5);
  std::string kids;
  for (int i = 0; i < count; ++i) {
    // Each page takes three numbers in a row: itself, its content and its bookmark. The first page
    // has 6, 7 and 8, the second 9, 10 and 11, so the bookmark before is page - 1 and the one
    // after is page + 5. At least one page is needed, as the outline always names object 8.
    const int page = 6 + 3 * i;
    const std::string name = "Page " + std::to_string(i + 1);
    kids += MakeReference(page);
    objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + MakeReference(page + 1) +
                      "/Annots[<</Subtype/Square/F 4/Rect[170 70 190 90]/AP<</N 5 0 R>>>>]>>");
    objects.push_back(
        MakeStream("1 0 0 rg 10 10 20 20 re f 0 g BT /F 14 Tf 60 15 Td (" + name + ") Tj ET"));
    objects.push_back("<</Title(" + name + ")/Parent 3 0 R/Dest[" + MakeReference(page) + "/Fit]" +
                      (i > 0 ? "/Prev " + MakeReference(page - 1) : "") +
                      (i + 1 < count ? "/Next " + MakeReference(page + 5) : "") + ">>");
  }
  objects[0] = "<</Type/Catalog/Pages 2 0 R/Outlines 3 0 R>>";
  objects[1] = "<</Type/Pages/MediaBox[0 0 200 100]/Resources<</Font<</F 4 0 R>>>>/Count " +
               std::to_string(count) + "/Kids[" + kids + "]>>";
  objects[2] = "<</First 8 0 R/Last " + MakeReference(5 + 3 * count) + ">>";
  objects[3] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
  // Two bars that form an L, so that a turned picture differs from an upright one.
  objects[4] = MakeStream("1 1 0 rg 0 0 20 10 re 0 0 10 20 re f", "/Subtype/Form/BBox[0 0 20 20]");
  return MakePDF(objects);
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
  // The host takes itself out before its members are destroyed, the undo manager first and then
  // the document.
  document->GetContainer().Set(nullptr);
}

qvRef<qvPDFObject> Editing::Create(ObjectTypeConstants type, const qvRect& place, int page,
                                   const char* name) {
  qvRef<qvObject> object;
  EXPECT_EQ(document->CreateObject({type, Text(name), 0, page}, object), S_OK);
  // Null for types that don't stand on a page; the place is then ignored and null is returned.
  const qvRef<qvPDFObject> drawable(dynamic_cast<qvPDFObject*>(object.get()));
  if (drawable) drawable->SetBoundRect(place);
  return drawable;
}

std::filesystem::path Editing::Save() {
  const std::filesystem::path file = folder / "saved.pdf";
  EXPECT_TRUE(document->SaveFile(file));
  ExpectSoundPDF(file);
  return file;
}

std::string PagesOf(const std::filesystem::path& file) {
  std::string pages;
  for (const std::string& page : ReadPageTexts(file)) {
    // A page without the word gives "-". Otherwise stoi reads the digits after it and stops at the
    // first other character.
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

PagePicture Draw(qvReportDoc& document, std::size_t page) {
  return PagePicture::Of(*document.RenderPageToImage(page, {}));
}

double Difference(const PagePicture& a, const PagePicture& b) {
  // Pictures of different sizes count as wholly different.
  if (a.width != b.width || a.height != b.height) return 1;
  double count = 0;
  for (int y = 0; y < a.height; ++y) {
    for (int x = 0; x < a.width; ++x)
      count += DistanceToNearest(a, b, x, y) >= 128;
  }
  // With 200 by 100 pixels, 40 pixels that differ give 0.002.
  return count / (a.width * a.height);
}

double Editing::DifferenceWhenSaved(std::size_t page) {
  // Pages count from 0 here, but from 1 for the program that draws the file.
  const PagePicture saved = DrawWith(Reader::Poppler, Save(), {.page = static_cast<int>(page) + 1});
  return Difference(saved, Draw(*document, page));
}
