/*
 * Draws PDF417 barcodes and has an independent reader decode them, once from our own rendering and
 * once from the saved PDF rendered by another program. The test turns the code in four directions
 * and compares the bytes, the rotation and the rectangle that the object ends up with. Both
 * readers return the raw output of the command, so a page without a readable code simply lacks the
 * expected lines.
 */
#include <gmock/gmock.h>

#include "dc/screen/canvas_png.h"
#include "dc/screen/windows_dc.h"
#include "report/model/factory.h"
#include "tests/report/test_document.h"
#include "tests/support/files.h"

namespace {

// What another program reads on the page.
std::string ReadPage(qvReportDoc& document) {
  // The scale of 0.1 maps the page of 10000 twips to 1000 pixels.
  qvCanvas canvas(1000, 1000, 0xFFFFFFFF);
  canvas.SetMatrix(qvMatrix::Scale(0.1, 0.1));
  {
    qvGdiplusDC dc(canvas);
    document.DrawPageObjects(dc, 0);
  }
  std::string png;
  EXPECT_TRUE(qvWritePng(canvas, [&png](std::span<const std::uint8_t> piece) {
    png.append(piece.begin(), piece.end());
    return true;
  }));
  const TemporaryFolder folder;
  WriteFileBytes(folder / "page.png", png);
  return RunCommand("ZXingReader -format PDF417 " + ShellQuote(folder / "page.png")).output;
}

std::string ReadSavedPage(qvReportDoc& document) {
  const TemporaryFolder folder;
  EXPECT_TRUE(document.SaveFile(folder / "page.pdf"));
  // Changing into the folder first lets the short names of both commands meet there.
  return RunCommand("cd " + ShellQuote(folder / ".") +
                    " && pdftoppm -r 144 -singlefile -png page.pdf page && ZXingReader -format "
                    "PDF417 page.png")
      .output;
}

}  // namespace

TEST(Barcode, IsReadFromThePageInEveryDirection) {
  struct Case {
    int degrees;
    qvRectF rect;  // as drawn
    const char* rotation;
  };
  // The text takes one column and 18 rows: 86 by 18 * 3 modules.
  const float length = 6020;
  const float height = length * 54 / 86;
  const Case cases[] = {
      {0, {1000, 1000, 1000 + length, 1000 + height}, "0 deg"},
      {90, {8000 - height, 1000, 8000, 1000 + length}, "90 deg"},
      {180, {1000, 8000 - height, 1000 + length, 8000}, "180 deg"},
      {-90, {1000, 1000, 1000 + height, 1000 + length}, "-90 deg"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.degrees);
    const auto document = MakeTestDocument();
    const auto object = qvCreateByType(qvObjectTypeBarcode, document.get());
    auto& barcode = dynamic_cast<qvPDFObject&>(*object);
    const bool upright = c.degrees % 180 == 0;
    // The rectangle given is 7000 twips deep where the code needs 3780. The spare room is cut off
    // below the code as it is read, so at 90 degrees the right edge stays at 8000 and the left one
    // moves.
    barcode.SetBoundRect(upright ? qvRectF{1000, 1000, 1000 + length, 8000}
                                 : qvRectF{1000, 1000, 8000, 1000 + length});
    barcode.SetAttribute(u"Text", qvString::FromWide(u"Gr\u00FC\u00DFe 1"));
    barcode.SetAttribute(u"VerticalScale", 3);
    barcode.SetAttribute(u"Rotation", c.degrees);
    document->AddObject(qvRef<qvPDFObject>(&barcode), 0);
    // Without BarcodeType set, the PDF417 reader finds nothing.
    EXPECT_THAT(ReadPage(*document), testing::Not(testing::HasSubstr("Text:")));

    barcode.SetAttribute(u"BarcodeType", 1);
    const std::string read = ReadPage(*document);
    // The text fits Latin-1, so each letter takes one byte: FC and DF are its two non-ASCII ones.
    EXPECT_THAT(read, testing::HasSubstr("Bytes:      47 72 FC DF 65 20 31\n"));
    EXPECT_THAT(read, testing::HasSubstr("IsMirrored: false"));
    EXPECT_THAT(read, testing::HasSubstr(std::string("Rotation:   ") + c.rotation));
    EXPECT_THAT(ReadSavedPage(*document), testing::HasSubstr("47 72 FC DF 65 20 31\n"));
    const qvRectF& rect = barcode.GetBoundRect();
    EXPECT_NEAR(rect.left, c.rect.left, 1);
    EXPECT_NEAR(rect.top, c.rect.top, 1);
    EXPECT_NEAR(rect.right, c.rect.right, 1);
    EXPECT_NEAR(rect.bottom, c.rect.bottom, 1);

    // Text beyond Latin-1 isn't lost.
    barcode.SetAttribute(u"Text", qvString::FromWide(u"5\u20AC"));
    const std::u16string too_long(3000, u'x');
    // The text that is too long is refused and the former one stays, as the next reading shows:
    // the euro sign arrives as its three UTF-8 bytes.
    EXPECT_EQ(barcode.SetAttribute(u"Text", qvString::FromWide(too_long)), E_INVALIDARG);
    EXPECT_THAT(ReadPage(*document), testing::HasSubstr("Bytes:      35 E2 82 AC\n"));
  }
}
