/*
 * Converts small documents to PDF/A, saves them and looks at the result from three sides: its raw
 * bytes, outside readers, and the program's own view after opening the file again. One test goes
 * through two parts of the standard, the other through an encrypted document that is opened with
 * either password. The conversion changes the open document, and Save then writes the file that is
 * examined.
 */
#include "pdf/document/conformance/conformance.h"

#include <gmock/gmock.h>

#include "pdf/document/catalog.h"
#include "pdf/document/conformance/output_intent.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"
#include "tests/support/readers.h"

using testing::HasSubstr;

namespace {

constexpr std::uint32_t no_rights = 0;

std::string MakeText() {
  return MakePDF({"<</Type/Catalog/Pages 2 0 R/Version/1.6>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Resources<</Font<</F 4 0 R>>>>"
                  "/Contents 5 0 R>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
                  MakeStream("BT /F 20 Tf 10 10 Td (Text) Tj ET")});
}

TEST(Conformance, PreparesDocumentsForArchives) {
  const TemporaryFolder folder;
  const auto file = folder / "archive.pdf";
  for (const int part : {1, 3}) {
    OpenedPDF document(MakeText());
    document.GetSaveSettings().claim.part = part;
    std::string log;
    EXPECT_EQ(document.ConvertToPdfA(part == 3 ? 2 : 0, log), 0u) << log;
    EXPECT_THAT(log, HasSubstr("font Helvetica from Not Embedded to Partially Embedded\r\n"));
    ASSERT_TRUE(document.Save(file));
    const auto bytes = ReadFileBytes(file);
    const std::string text(bytes.begin(), bytes.end());
    // The catalog asks for 1.6, but the header has to follow the part: 1.4 for part 1, which
    // allows no object streams, and 1.7 for part 3.
    EXPECT_TRUE(text.starts_with(part == 3 ? "%PDF-1.7" : "%PDF-1.4"));
    EXPECT_EQ(text.find("/ObjStm") != text.npos, part == 3);
    ExpectSoundPDF(file);
    EXPECT_THAT(RunCommand("pdffonts " + ShellQuote(file)).output,
                HasSubstr("Custom           yes"));

    OpenedPDF saved(file);
    EXPECT_EQ(saved.GetCatalog().OutputIntents.GetCount(), 1u);
    EXPECT_EQ(qvReadClaim(saved.GetCatalog()).part, part);
  }
}

TEST(Conformance, NeedsTheOwnersPassword) {
  const TemporaryFolder folder;
  const auto file = folder / "locked.pdf";
  OpenedPDF document(MakeText());
  document.EncryptInit("owner", "user", no_rights, 128);
  ASSERT_TRUE(document.Save(file));
  std::string log;
  ASSERT_EQ(document.OpenFile(file, "user"), PDFOpenResult::Opened);
  // PDF/A forbids encryption, and the user password is not enough to have it lifted.
  EXPECT_EQ(document.ConvertToPdfA(0, log), ConvertEncrypted);
  ASSERT_EQ(document.OpenFile(file, "owner"), PDFOpenResult::Opened);
  EXPECT_EQ(document.ConvertToPdfA(0, log), 0u) << log;
  ASSERT_TRUE(document.Save(folder / "archive.pdf"));
  EXPECT_FALSE(OpenedPDF(folder / "archive.pdf").IsEncrypted());
  // The written file goes without encryption, while the open document still counts as encrypted
  // after converting and saving.
  EXPECT_TRUE(document.IsEncrypted());
}

}  // namespace
