/*
 * Opens small documents that qpdf encrypted in several ways and checks that the page's content,
 * the metadata and the title come out unchanged. ReadAll gathers these three, and the constant
 * everything holds what they must add up to. The last test feeds in encryption dictionaries with
 * made-up keys, to see that a wrong password is told apart from a scheme that is not supported.
 */
#include "pdf/document/encryption.h"

#include <gmock/gmock.h>

#include "pdf/document/catalog.h"
#include "pdf/syntax/source.h"
#include "tests/pdf/document/makepdf.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view content = "0 0 m 10 10 l S";

// The place in the list is the object's number, so Metadata 5 and Info 6 point at the last two
// entries. The older key schemes mix the ID into the key.
std::string MakePlainPDF() {
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R>>",
       "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 100 50]>>",
       "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>", MakeStream(content),
       MakeStream("<x:xmpmeta/>", "/Type/Metadata/Subtype/XML"), "<</Title(Secret \\(title\\))>>"},
      "/Info 6 0 R/ID[<0123><4567>]");
}

// A stream of the page, one of the catalog, and a string.
std::string ReadAll(qvPDFDocument& document) {
  Bytes bytes = document.GetPagePtr(0)->GetContent();
  qvPDFContent metadata;
  document.GetSource()->ReadContent(document.GetCatalog().Metadata.GetValue().GetNumber(),
                                    metadata);
  // Without a readable body the packet is empty, and the comparison with everything fails instead
  // of the program.
  const Bytes packet = metadata.body ? metadata.body->GetData().value_or(Bytes()) : Bytes();
  bytes.insert(bytes.end(), packet.begin(), packet.end());
  qvString title;
  document.GetInfo().GetTextValue("Title", title);
  return std::string(bytes.begin(), bytes.end()) + title.ToUTF8();
}

const std::string everything = std::string(content) + "<x:xmpmeta/>Secret (title)";

TEST(Encryption, OpensWhatOthersEncrypted) {
  TemporaryFolder folder;
  WriteFileBytes(folder / "plain.pdf", MakePlainPDF());
  // With object streams, strings are not encrypted one by one but together with the stream around
  // them, so the title takes another way there.
  for (const char* options :
       {"40 --", "128 --use-aes=n --", "128 --use-aes=y --", "128 --force-V4 --",
        "128 --use-aes=y --cleartext-metadata --", "256 --force-R5 --",
        "128 --use-aes=y -- --object-streams=generate"}) {
    SCOPED_TRACE(options);
    const fs::path file = folder / "encrypted.pdf";
    const CommandResult made =
        RunCommand("qpdf --allow-weak-crypto " + ShellQuote(folder / "plain.pdf") + " " +
                   ShellQuote(file) + " --encrypt user owner " + options);
    ASSERT_EQ(made.status, 0) << made.output;
    OpenedPDF document;
    for (const char* password : {"user", "owner"}) {
      ASSERT_EQ(document.OpenFile(file, password), PDFOpenResult::Opened) << password;
      EXPECT_EQ(ReadAll(document), everything);
      // Both passwords open the file, and the encryption has to remember which one it was.
      // Comparing with a view compares text, not addresses.
      EXPECT_EQ(document.GetEncryption()->HasOwnerAccess(), password == std::string_view("owner"));
    }
    EXPECT_EQ(document.OpenFile(file, "User"), PDFOpenResult::WrongPassword);
    EXPECT_EQ(document.OpenFile(file), PDFOpenResult::WrongPassword);
  }
}

TEST(Encryption, TellsWhyADocumentStaysClosed) {
  const fs::path locked = CorpusFile(
      "005-libreoffice-writer-password/"
      "libreoffice-writer-password.pdf");
  OpenedPDF document;
  if (!locked.empty()) {
    EXPECT_EQ(document.OpenFile(locked, "openpassword"), PDFOpenResult::Opened);
    EXPECT_EQ(document.OpenFile(locked, "openPassword"), PDFOpenResult::WrongPassword);
  }

  // 96 digits make 48 bytes for O and U, 64 make 32 for OE and UE. No password fits them, so
  // WrongPassword means that the scheme itself was understood.
  const std::string check = "/O<" + std::string(96, '1') + ">/U<" + std::string(96, '2') + ">/P -4";
  const std::string keys = "/OE<" + std::string(64, '3') + ">/UE<" + std::string(64, '4') + ">";
  const auto open = [&](const std::string& dictionary) {
    return OpenedPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[]/Count 0>>",
                              dictionary},
                             "/Encrypt 3 0 R"))
        .result;
  };
  using enum PDFOpenResult;
  EXPECT_EQ(open("<</Filter/Standard/V 2/R 3/Length 128" + check + ">>"), WrongPassword);
  EXPECT_EQ(open("<</Filter/Standard/V 5/R 5" + check + keys + ">>"), WrongPassword);
  EXPECT_EQ(open("<</Filter/Standard/V 5/R 6" + check + keys + ">>"), UnsupportedEncryption);
  EXPECT_EQ(open("<</Filter/Standard/V 2/R 3/O(short)/U()/P -4>>"), UnsupportedEncryption);
  EXPECT_EQ(open("<</Filter/Other/V 2/R 3" + check + ">>"), UnsupportedEncryption);
  // Without a dictionary there is nothing that the data could be encrypted with.
  EXPECT_EQ(open("null"), Opened);
}

}  // namespace
