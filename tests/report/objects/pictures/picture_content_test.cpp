// Images of a page's content as pictures.
#include "core/streams/stream.h"
#include "report/model/records/record.h"
#include "report/pages/report_page.h"
#include "tests/report/objects/pictures/quarters.h"
#include "tests/support/make_pdf.h"

namespace {

// Two digits per byte, the high half first, as ASCIIHexDecode expects them; the callers add the
// closing ">".
std::string Hex(ByteView bytes) {
  std::string text;
  for (const std::uint8_t byte : bytes)
    text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
  return text;
}

// A gray page that shows the image all over it; the mask that it may name as 6 0 R is half opaque,
// and 7 0 R is a profile with the screen's red, green and blue.
qvRef<qvReportDoc> OpenWith(const std::string& content, const std::string& keys = {},
                            const std::string& hex = {}) {
  // The place in this list is the object's number, counted from 1: the image is 5, the mask 6, the
  // profile 7. Inserting an object means renumbering the references.
  const std::string text =
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<<"
               "/XObject<</Im 5 0 R>>/ColorSpace<</Own[/Indexed/DeviceRGB "
               "3<FF000000FF000000FFFFFFFF>]>>>>>>",
               MakeStream("0.502 g 0 0 100 100 re f q " + content + " Q"),
               MakeStream(hex + ">", "/Subtype/Image " + keys),
               MakeStream(std::string(256, '\x80'),
                          "/Subtype/Image/Width 16/Height 16/BitsPerComponent "
                          "8/ColorSpace/DeviceGray/Matte[0 0 0]"),
               MakeStream(Hex(PictureFileOf("gamma18.icc")) + ">", "/N 3/Filter/ASCIIHexDecode")});
  auto document = qvMakeRef<qvReportDoc>(PageClasses());
  // The stream gets its own bytes because the text ends with this function, while the document
  // goes on reading from it.
  document->Pdf().Open(qvBasicStream::Owning({text.begin(), text.end()}));
  return document;
}

// Object 0 is the gray rectangle, so the image is object 1. If the page yields something else,
// at() or the cast throws and the test fails.
qvPicture& PictureOf(qvReportDoc& document) {
  return dynamic_cast<qvPicture&>(*document.GetPage(0)->GetObjects().at(1));
}

// 16 x 16 pixels, from the hexadecimal digits of each quarter's pixel.
std::string Enlarged(const std::array<const char*, 4>& pixels) {
  std::string hex;
  // The quarters go from top left to bottom right. Pixel 200 is at column 8 and row 12, so it
  // takes 1 + 2 = 3, the last one. Sixteen pixels fill whole bytes even with a single digit each.
  for (int i = 0; i < 256; ++i)
    hex += pixels[i % 16 / 8 + i / 128 * 2];
  return hex;
}

// Runs images of many colour spaces, depths and masks through the same steps. With the half opaque
// mask, whose matte is black, the stored 80 already is half of FF; over the gray 80 it becomes 80
// + 40 = C0, and the stored 00 becomes 40. With /Decode [3 0], the digit 5 means entry 3 - 5 * 3 /
// 15 = 2, which is green.
TEST(ContentPicture, RedStaysRed) {
  const std::string size = "/Width 16 /Height 16 /Filter /ASCIIHexDecode /BitsPerComponent ";
  const std::string jpeg =
      "/Width 40 /Height 24 /BitsPerComponent 8 /Filter [/ASCIIHexDecode /DCTDecode] ";
  const struct {
    std::string keys;
    std::string data;
    Quarters quarters;
    // The cases with JPEG, inks, a profile or Lab set a wider one, as their colours pass through a
    // conversion that programs round differently.
    int tolerance = 2;
  } cases[] = {
      {size + "8 /ColorSpace /DeviceRGB", Enlarged({"FF0000", "00FF00", "0000FF", "FFFFFF"}),
       colored},
      {size + "4 /ColorSpace /DeviceRGB", Enlarged({"F00", "0F0", "00F", "FFF"}), colored},
      {size + "16 /ColorSpace /DeviceRGB /Decode [1 0 1 0 1 0]",
       Enlarged({"0000FFFFFFFF", "FFFF0000FFFF", "FFFFFFFF0000", "000000000000"}), colored},
      {size + "8 /ColorSpace /DeviceCMYK",
       Enlarged({"00FFFF00", "FF00FF00", "FFFF0000", "00000000"}), inks, 24},
      {size + "4 /ColorSpace /DeviceCMYK", Enlarged({"0FF0", "F0F0", "FF00", "0000"}), inks, 24},
      {size + "8 /ColorSpace [/ICCBased 7 0 R]", Enlarged({"FF0000", "00FF00", "0000FF", "FFFFFF"}),
       colored, 8},
      {jpeg + "/ColorSpace [/ICCBased 7 0 R]", Hex(PictureFileOf("quad.jpg")), colored, 8},
      // Only red and green: what mutool makes of the others depends on its build.
      {size + "8 /ColorSpace [/Lab << /WhitePoint [0.9642 1 0.8249] /Range [-128 127 -128 127] >>]",
       Enlarged({"8AD1C6", "E031D1", "E031D1", "8AD1C6"}),
       {red, green, green, red},
       40},
      {size + "4 /ColorSpace [/Indexed /DeviceRGB 3 <FFFFFF0000FF00FF00FF0000>] /Decode [3 0]",
       Enlarged({"0", "5", "A", "F"}), colored},
      {size + "16 /ColorSpace /DeviceGray",
       Enlarged({"0000", "4040", "C0C0", "FFFF"}),
       {0, 0x404040, 0xC0C0C0, white}},
      {size + "8 /ColorSpace /DeviceRGB /Mask [0 9 0 9 200 255]",
       Enlarged({"FF0000", "00FF00", "0000FF", "FFFFFF"}),
       {red, green, ground, white}},
      {size + "8 /ColorSpace /DeviceRGB /SMask 6 0 R",
       Enlarged({"800000", "008000", "000080", "808080"}),
       {0xC04040, 0x40C040, 0x4040C0, 0xC0C0C0}},
      {"/Width 16 /Height 2 /ImageMask true /Filter /ASCIIHexDecode",
       "00FFFF00",
       {blue, ground, ground, blue}},
      {jpeg + "/ColorSpace /DeviceRGB", Hex(PictureFileOf("quad.jpg")), colored, 8},
      {jpeg + "/ColorSpace /DeviceCMYK /Decode [1 0 1 0 1 0 1 0]",
       Hex(PictureFileOf("quad_cmyk.jpg")), inks, 24},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.keys);
    // The blue fill colour matters for the image mask: its 0 bits are painted blue, its 1 bits
    // leave the ground.
    const auto document = OpenWith("0 0 1 rg 100 0 0 100 0 0 cm /Im Do", c.keys, c.data);
    // Taken before the page is asked for its objects, so the comparison below shows that making a
    // picture object changes nothing.
    const Quarters direct = Shown(*document);
    qvPicture& picture = PictureOf(*document);
    EXPECT_EQ(Shown(*document), direct);

    // Looked at and moved, it still is the file's object, and the only one.
    const qvPDFImage* const image = picture.GetImage();
    ValueOf(picture, u"BitmapData");
    picture.Move(qvRectF{100, 100, 1900, 1900});
    const std::string listed = ExpectEverywhere(*document, c.quarters, c.tolerance);
    EXPECT_EQ(picture.GetImage(), image);
    // JPEG data stays JPEG, and nothing else is turned into it; the next line asks the same of
    // CMYK.
    EXPECT_EQ(listed.find("jpeg") != std::string::npos, c.keys.starts_with(jpeg));
    EXPECT_EQ(listed.find("cmyk") != std::string::npos, c.quarters == inks);

    // In another document it lives on without this one.
    auto source = OpenWith("0 0 1 rg 100 0 0 100 0 0 cm /Im Do", c.keys, c.data);
    const TestPage other("0.502 g 0 0 100 100 re f");
    const auto copy = qvMakeRef<qvPicture>(other.document.get());
    ASSERT_TRUE(copy->CopyFrom(PictureOf(*source)));
    // Lets go of the source before the copy is drawn, so the copy must itself keep alive what its
    // image needs.
    source = nullptr;
    copy->SetSourceRange({});
    other.document->AddObject(copy, 0);
    EXPECT_THAT(Shown(*other.document), LooksLike(direct));

    ASSERT_EQ(picture.SetAttribute(u"Compression", 9), S_OK);
    // Compared with what was shown before instead of the ideal colours: the deviation of the
    // conversion is already in there, and 12 is enough for all cases.
    ExpectEverywhere(*document, direct, 12);
  }
}

// An inline image has no object of its own in the file. The second matrix turns the image upside
// down, which swaps the rows of quarters; the third turns it a quarter to the left, so the green
// from the top right comes to the top left.
TEST(ContentPicture, InlineAndTurnedOnesAreWrittenAsTheyLook) {
  const std::string pixels =
      " /W 16 /H 16 /BPC 4 /F /AHx ID " + Enlarged({"0", "1", "2", "3"}) + "> EI";
  const struct {
    std::string content;
    Quarters quarters;
  } cases[] = {
      {"100 0 0 100 0 0 cm BI /CS /Own" + pixels, colored},
      {"100 0 0 -100 0 100 cm BI /CS [/I /RGB 3 <FF000000FF000000FFFFFFFF>]" + pixels,
       {blue, white, red, green}},
      {"0 100 -100 0 100 0 cm BI /CS /Own" + pixels, {green, white, red, blue}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.content.substr(0, 40));
    const auto document = OpenWith(c.content);
    qvPicture& picture = PictureOf(*document);
    // Changing the width forces the picture to be written anew.
    picture.SetAttribute(u"Right", 1800);
    ExpectEverywhere(*document, c.quarters);

    qvRecordWriter writer;
    picture.Save(writer);
    // Init empties the picture first, so what is shown afterwards can come only from the record.
    picture.Init();
    qvRecordReader reader(writer.Bytes(), document.get());
    ASSERT_TRUE(picture.Load(reader));
    EXPECT_THAT(Shown(*document), LooksLike(c.quarters));
  }
}

}  // namespace
