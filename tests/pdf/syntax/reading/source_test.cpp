/*
 * Checks how objects and streams are fetched through the cross-reference table, and what happens
 * when the table or the file is wrong. Most tests build a small file with OpenObjects, bend
 * entries of its table with SetXRef, and then resolve references or read content. What cannot be
 * found comes back as an empty value, and TestOwner collects the errors that went with it. The
 * last tests make sure that memory and time stay bounded.
 */
#include "pdf/syntax/reading/source.h"

#include <gmock/gmock.h>

#include <chrono>

#include "core/filters/filters.h"
#include "pdf/syntax/xref/xref_stream.h"
#include "tests/pdf/syntax/open_pdf.h"
#include "tests/support/make_pdf.h"

namespace {

using Type = XrefManager::Type;

// Keeps three outcomes apart: no stream at all, a stream whose data cannot be had as plain bytes,
// and the data itself, which may be empty.
std::string DataOf(qvPDFSource& source, std::uint32_t number) {
  qvPDFContent content;
  if (!source.ReadContent(number, content) || !content.body) return "no stream";
  const auto data = content.body->GetData();
  return data ? std::string(data->begin(), data->end()) : "no data";
}

TEST(Source, FindsWhereAStreamBeginsAndEnds) {
  TestPDF pdf;
  pdf.OpenObjects({"<</Length 3>>stream\nabc\nendstream", "<</Length 3>>stream\r\nabc\r\nendstream",
                   "<</Length 3>> stream\rabcendstream", "<</Length 3>>stream \nabc endstream",
                   "<</Length 12 0 R>>stream\nabc\nendstream",
                   "<</Length 4444>>stream\nabc\r\nendstream",
                   "<</Length 2>>stream\nabc\nendstream", "<<>>stream\nabc\nendstream",
                   "<</Length 0>>stream\nendstream", "<</Length 5>>stream\neendsendstream",
                   "<</Length 10 0 R>>stream\nabc\nendstream", "3"});
  // Object 5 takes its length from object 12, the plain 3 at the end of the list.
  for (const std::uint32_t number : {1, 2, 3, 4, 5})
    EXPECT_EQ(DataOf(*pdf.source, number), "abc");
  EXPECT_THAT(pdf.owner.errors, testing::IsEmpty());
  // Lengths that are too large, too small or absent: the data still ends before endstream and its
  // line break, at the cost of an error.
  for (const std::uint32_t number : {6, 7, 8})
    EXPECT_EQ(DataOf(*pdf.source, number), "abc");
  EXPECT_EQ(pdf.owner.errors.size(), 3u);
  EXPECT_EQ(pdf.owner.warnings, PDFWarning::SomethingRepaired);
  EXPECT_EQ(DataOf(*pdf.source, 9), "");
  // The length is right and is followed, although "end" stands within the data.
  EXPECT_EQ(DataOf(*pdf.source, 10), "eends");
  EXPECT_EQ(DataOf(*pdf.source, 11), "abc");  // its length is a stream
}

TEST(Source, DecodesThroughTheFilters) {
  TestPDF pdf;
  pdf.OpenObjects({"<</Filter[/AHx/RL]/Length 13>>stream\n02 414243 80>\nendstream",
                   "<</Filter/ASCIIHexDecode/Length 6>>stream\n4142>>\nendstream",
                   "<</Filter[/AHx 4 0 R]/Length 5>>stream\n4142>\nendstream", "/DCTDecode",
                   "<</Filter[/AHx/AHx/AHx]/Length 8>>stream\n33343331\nendstream",
                   "<</Filter/Secret/Length 5>>stream\n4142>\nendstream"});
  EXPECT_EQ(DataOf(*pdf.source, 1), "ABC");
  // The length takes in a second > behind the one that ends the data; it is passed over without an
  // error.
  EXPECT_EQ(DataOf(*pdf.source, 2), "AB");
  EXPECT_EQ(DataOf(*pdf.source, 3), "no data");  // a picture
  qvPDFContent content;
  ASSERT_TRUE(pdf.source->ReadContent(3, content));
  // With a place for the filter, GetData hands out the bytes as they are before the picture
  // filter, here the two from 4142, and names that filter. Without one, as in DataOf, a picture
  // gives no data.
  int picture_filter = 0;
  EXPECT_EQ(content.body->GetData(&picture_filter)->size(), 2u);
  EXPECT_EQ(picture_filter, static_cast<int>(FilterId::DCT));
  // Decoded three times: 33343331 gives 3431, that gives 41, and that gives A. The mark > is
  // absent at every stage.
  EXPECT_EQ(DataOf(*pdf.source, 5), "A");
  EXPECT_THAT(pdf.owner.errors, testing::IsEmpty());
  EXPECT_EQ(DataOf(*pdf.source, 6), "no data");
  EXPECT_THAT(pdf.owner.errors, testing::ElementsAre("-4 Error reading stream filters"));
}

TEST(Source, ReportsWhatIsNotWhereTheTableSays) {
  TestPDF pdf;
  pdf.OpenObjects({"1", "2", "3", "4"});
  XrefManager& xref = pdf.source->GetXref();
  // Entries that are one off are found, others are not.
  const XREF_ELEMENT second = xref.Get(2);
  // Objects 2 and 3 trade offsets, so that each entry leads to the header of its neighbour.
  xref.SetXRef(2, xref.Get(3).offset);
  xref.SetXRef(3, second.offset);
  EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(2)).ToInteger(), 2);
  EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(3)).ToInteger(), 3);
  EXPECT_THAT(pdf.owner.errors, testing::IsEmpty());
  xref.SetXRef(4, 5);
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(4)).IsEmpty());
  ASSERT_EQ(pdf.owner.errors.size(), 1u);
  EXPECT_THAT(pdf.owner.errors[0], testing::StartsWith("-8 Object not found"));
  // Numbers that nobody knows are null, and no error.
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(99)).IsEmpty());
  EXPECT_EQ(pdf.owner.errors.size(), 1u);

  int repairs = 0;
  pdf.source->SetRepair([&](qvPDFSource& source) {
    ++repairs;
    // An object like "1 0 obj", "1", "endobj" takes 8 + 2 + 7 = 17 bytes with its line breaks, so
    // the fourth begins 51 bytes behind the first.
    return source.GetXref().SetXRef(4, source.GetXref().Get(1).offset + 3 * 17);
  });
  EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(4)).ToInteger(), 4);
  // Broken a second time, the entry stays broken: the repair runs once for a source, or a hopeless
  // file would be repaired for every lost object.
  xref.SetXRef(4, 5);
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(4)).IsEmpty());
  EXPECT_EQ(repairs, 1);
}

TEST(Source, EndsWhereReferencesGoInCircles) {
  TestPDF pdf;
  pdf.OpenObjects({"2 0 R", "1 0 R", "3 0 R",
                   // An object stream whose length stands in itself, and one inside itself.
                   "<</Type/ObjStm/N 1/First 4/Length 5 0 R>>stream\n5 0 7\nendstream", "null",
                   "null"});
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(1)).IsEmpty());
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(3)).IsEmpty());
  // To read object 5 its object stream 4 is needed, and for the length of that, object 5 again.
  // The value is still found, so the length must be given up and the end searched.
  pdf.source->GetXref().SetXRef(5, 4, Type::InStream);
  // For an entry in a stream, the second argument is the number of the object stream; object 6 is
  // said to lie in itself.
  pdf.source->GetXref().SetXRef(6, 6, Type::InStream);
  EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(5)).ToInteger(), 7);
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(6)).IsEmpty());
}

TEST(Source, ReadsObjectStreamsByNumber) {
  TestPDF pdf;
  // Pairs of object number and offset behind the header: 7 is at 0 (42), 5 at 3 (/A), 4 at 6 (the
  // dictionary, which is never closed). The offset 900 of object 6 lies beyond the 12 bytes of
  // data, and object 8 is not listed. N claims nine pairs where there are four.
  const std::string header = "7 0 5 3 6 900 4 6 ";
  pdf.OpenObjects({"<</Type/ObjStm/N 9/First " + std::to_string(header.size()) + "/Length " +
                   std::to_string(header.size() + 12) + ">>stream\n" + header +
                   "42 /A <</B 1\nendstream"});
  for (const std::uint32_t number : {4, 5, 6, 7, 8})
    pdf.source->GetXref().SetXRef(number, 1, Type::InStream, 99);  // the place may be wrong
  EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(7)).ToInteger(), 42);
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(5)).IsName("A"));
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(4)).GetDictionary());
  EXPECT_THAT(pdf.owner.errors, testing::IsEmpty());
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(6)).IsEmpty());
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(8)).IsEmpty());
  EXPECT_EQ(pdf.owner.errors.size(), 2u);
}

TEST(Source, TellsWhenAnObjectStreamIsLost) {
  TestPDF pdf;
  // No filter is called None, so the object stream cannot be decoded and its member is lost with
  // it.
  pdf.OpenObjects({"<</Type/ObjStm/N 1/First 4/Filter/None/Length 5>>stream\n2 0 7\nendstream"});
  pdf.source->GetXref().SetXRef(2, 1, Type::InStream);
  EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(2)).IsEmpty());
  EXPECT_THAT(pdf.owner.errors, testing::Contains(testing::HasSubstr("what it holds is missing")));
}

TEST(XrefStream, GoesIntoTheTable) {
  // W gives the widths of the three columns in bytes. With 1 2 1 the row 01000A05 is type 1,
  // offset 10 and index 5; with 0 1 0 a row is the offset alone and the type falls back to an
  // object in the file.
  const struct {
    std::string keys;
    std::string rows;  // hexadecimal
    bool is_good;
  } cases[] = {
      {"/W[1 2 1]/Size 3", "00000000 01000A05 02000102", true},
      {"/W[1 2 1]/Index[10 1 20 1]/Size 21", "01000A05 02000102", true},
      {"/W[0 1 0]/Size 2", "0A0B", true},
      {"/W[1 2 1]/Size 8388608", "00000000", true},             // rows that are not there
      {"/W[1 2 1]/Index[9000000 1]/Size 1", "00000000", true},  // beyond the limit
      {"/W[1 9 1]/Size 1", "0000", false},
      {"/W[1 2]/Size 1", "000000", false},
      {"/W[0 0 0]/Size 1", "00", false},
      {"/W[1 2 1]/Index[0]/Size 1", "00000000", false},
      {"/W[1 2 1]/Size 1", "03000000", false},
      {"/W[1 2 1]/Size 1", "01FFFF00", false},  // beyond the end of the file
  };
  for (const auto& [keys, rows, is_good] : cases) {
    TestPDF pdf;
    pdf.OpenObjects({"<</Type/XRef/Filter/AHx/Length " + std::to_string(rows.size()) + keys +
                     ">>stream\n" + rows + "\nendstream"});
    XrefManager& xref = pdf.source->GetXref();
    // Taken before the table is cleared, since afterwards nothing tells where the object begins.
    const std::int64_t position = xref.Get(1).offset;
    xref.ClearXref();
    xref.SetFileOffset(300);
    pdf.source->GetMainStream().SetPos(position);
    qvDictionary trailer;
    EXPECT_EQ(qvLoadXrefStream(*pdf.source, trailer), is_good) << keys;
    if (keys.find("Index[10") == keys.npos) continue;
    EXPECT_EQ(xref.GetXrefSize(), 21u);
    // The file offset of 300 is added to places in the file, 10 + 300. For object 20 the column
    // holds the number of an object stream and stays 1.
    EXPECT_EQ(xref.Get(10).offset, 310);
    EXPECT_EQ(xref.Get(10).index, 5u);
    EXPECT_EQ(xref.Get(20).offset, 1);
    EXPECT_EQ(xref.Get(20).type, Type::InStream);
    // What a newer section calls free stays free.
    xref.SetXRef(30, 0, Type::Free);
    xref.AddRead(30, 5, Type::InFile, 0);
    EXPECT_EQ(xref.Get(30).type, Type::Free);
  }
}

TEST(Source, KeepsOnlySoManyLargeObjects) {
  std::string large = "[";
  for (int i = 0; i < 10'000; ++i)
    large += "1 ";
  TestPDF pdf;
  pdf.OpenObjects(std::vector<std::string>(20, large + "]"));
  // Lowered only now, so that opening the file is not bound by it.
  pdf.owner.GetLimits().Set({.memory = 1 << 20});
  int kept = 0;
  for (std::uint32_t number = 1; number <= 20; ++number)
    kept += pdf.source->LoadObject(number, "PDFCoreObject") != nullptr;
  // The bounds are wide because the memory for one number is not fixed here; they only demand that
  // some arrays fit and most do not.
  EXPECT_GE(kept, 2);
  EXPECT_LE(kept, 6);
}

TEST(Source, ReadsLongObjectsOnlySoOften) {
  // Reading past these blanks on each of the 10'000 rounds would mean 40 billion bytes for a
  // single object.
  const std::string blanks(4'000'000, ' ');
  constexpr std::uint32_t members = 10'000, first_member = 10;
  std::string header;
  // Every member gets the offset 0, so all share the blanks and the 7 behind the header.
  for (std::uint32_t i = 0; i < members; ++i)
    header += std::to_string(first_member + i) + " 0 ";
  TestPDF pdf;
  pdf.OpenObjects(
      {blanks + "7", blanks + "]",
       MakeStream(header + blanks + "7", "/Type/ObjStm/N " + std::to_string(members) + "/First " +
                                             std::to_string(header.size()))});
  const auto begin = std::chrono::steady_clock::now();
  for (std::uint32_t i = 0; i < members; ++i) {
    EXPECT_EQ(pdf.source->Resolve(qvVariant::Reference(1)).ToInteger(), 7);
    // This object holds no value, so a failure must not be tried anew each time either.
    EXPECT_TRUE(pdf.source->Resolve(qvVariant::Reference(2)).IsEmpty());
    // All of them claim to be the same text.
    pdf.source->GetXref().SetXRef(first_member + i, 3, Type::InStream);
    pdf.source->Resolve(qvVariant::Reference(first_member + i));
  }
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
}

}  // namespace
