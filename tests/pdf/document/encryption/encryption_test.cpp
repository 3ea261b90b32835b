/*
 * Checks encryption in both directions against qpdf as an independent program: files that it
 * encrypted are opened, read and saved again, and files encrypted here are shown to it. The text
 * that ReadAll gathers from a document made by MakePlainPDF has to equal the constant everything,
 * however the file was encrypted. Show cuts qpdf's report down to what two files can be compared
 * by. Other tests edit the encryption dictionary, write to a full device, and try passwords in
 * several encodings and dictionaries that do not open.
 */
#include "pdf/document/encryption/encryption.h"

#include <gmock/gmock.h>

#include "pdf/document/catalog.h"
#include "pdf/document/metadata/file_specification.h"
#include "pdf/syntax/reading/source.h"
#include "tests/pdf/document/opened.h"
#include "tests/support/files.h"
#include "tests/support/make_pdf.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view content = "0 0 m 10 10 l S";

// Objects are numbered by their place in the list: 4 is the page's content, 5 the metadata, 6 the
// Info dictionary, and 7 a stream whose Crypt filter Identity exempts it from encryption. The
// older key schemes mix the ID into the key.
std::string MakePlainPDF() {
  return MakePDF(
      {"<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R/Own 7 0 R>>",
       "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 100 50]>>",
       "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>", MakeStream(content),
       MakeStream("<x:xmpmeta/>", "/Type/Metadata/Subtype/XML"), "<</Title(Secret \\(title\\))>>",
       MakeStream("never encrypted", "/Filter/Crypt/DecodeParms<</Name/Identity>>")},
      "/Info 6 0 R/ID[<0123><4567>]");
}

// Streams of the page and the catalog, and a string.
std::string ReadAll(qvPDFDocument& document) {
  Bytes bytes = document.GetPagePtr(0)->GetContent();
  const qvPDFCatalog& catalog = document.GetCatalog();
  for (const qvVariant& stream : {catalog.Metadata.GetValue(), catalog.Get("Own")}) {
    qvPDFContent content;
    document.GetSource()->ReadContent(stream.GetNumber(), content);
    // A stream that cannot be read counts as empty, so a failure shows as a difference from
    // everything and not as a crash.
    const Bytes data = content.body ? content.body->GetData().value_or(Bytes()) : Bytes();
    bytes.insert(bytes.end(), data.begin(), data.end());
  }
  qvString title;
  document.GetInfo().GetTextValue("Title", title);
  return std::string(bytes.begin(), bytes.end()) + title.ToUTF8();
}

// Keeps the order in which ReadAll gathers: page, metadata, Own, title. A change to one needs the
// same change in the other.
const std::string everything = std::string(content) + "<x:xmpmeta/>never encryptedSecret (title)";

// What an independent reader says about the encryption, opened with the password.
std::string Show(const fs::path& file, const char* password) {
  const CommandResult check =
      RunCommand("qpdf --check --password=" + std::string(password) + " " + ShellQuote(file));
  const std::size_t start = check.output.find("R = ");
  // Any status but 0 becomes an error text, so a damaged copy cannot pass for one that equals its
  // original.
  return check.status == 0 && start != check.output.npos ? check.output.substr(start)
                                                         : "Error: " + check.output;
}

TEST(Encryption, OpensWhatOthersEncryptedAndKeepsItsCipher) {
  TemporaryFolder folder;
  WriteFileBytes(folder / "plain.pdf", MakePlainPDF());
  const fs::path file = folder / "encrypted.pdf";
  const fs::path copy = folder / "copy.pdf";
  // RC4 and AES with keys of 40 to 256 bits. In the last entry the option for object streams
  // stands behind the -- that ends the encryption options.
  for (const char* options :
       {"40 --", "128 --use-aes=n --", "128 --use-aes=y --", "128 --force-V4 --",
        "128 --use-aes=y --cleartext-metadata --", "256 --force-R5 --", "256 --",
        "128 --use-aes=y --print=none -- --object-streams=generate"}) {
    SCOPED_TRACE(options);
    const CommandResult made =
        RunCommand("qpdf --allow-weak-crypto " + ShellQuote(folder / "plain.pdf") + " " +
                   ShellQuote(file) + " --encrypt user owner " + options);
    ASSERT_EQ(made.status, 0) << made.output;
    OpenedPDF document;
    for (const char* password : {"user", "owner"}) {
      ASSERT_EQ(document.OpenFile(file, password), PDFOpenResult::Opened) << password;
      EXPECT_EQ(ReadAll(document), everything);
      EXPECT_EQ(document.GetEncryption()->HasOwnerAccess(), password == std::string_view("owner"));
      ASSERT_TRUE(document.Save(copy));
      // Whichever password opened the file, the copy has to accept both, with the same revision,
      // cipher and permissions.
      EXPECT_EQ(Show(copy, "user"), Show(file, "user"));
      EXPECT_EQ(Show(copy, "owner"), Show(file, "owner"));
      ASSERT_EQ(document.OpenFile(copy, password), PDFOpenResult::Opened);
      EXPECT_EQ(ReadAll(document), everything);
    }
    EXPECT_EQ(document.OpenFile(file, "User"), PDFOpenResult::WrongPassword);
    EXPECT_EQ(document.OpenFile(file), PDFOpenResult::WrongPassword);
  }
}

// Encrypted by an independent program, with a part of its dictionary said in another way.
void WriteEncrypted(const fs::path& file, std::string_view part, std::string_view instead,
                    std::string_view objects) {
  WriteFileBytes(file, MakePlainPDF());
  RunCommand("qpdf --replace-input --encrypt user owner 256 -- " + ShellQuote(file));
  std::string text = ReadFileText(file);
  // The encryption dictionary is itself not encrypted, so it can be edited as text. The part must
  // match qpdf's spelling to the blank: when it is not found, replace throws.
  text.replace(text.find(part), part.size(), instead);
  // The table is wrong now, and the objects are found by looking through the file.
  WriteFileBytes(file, text.insert(text.rfind("\nxref\n") + 1, objects));
}

// The crypt filters move out of the dictionary into objects 20 and 21. A reader needs them before
// it has a key, so saving must neither encrypt them nor put them into an encrypted object stream.
TEST(Encryption, WhatItsDictionaryRefersToStaysReadable) {
  TemporaryFolder folder;
  const std::string filter = "<< /AuthEvent /DocOpen /CFM /AESV3 /Length 32 >>";
  WriteEncrypted(folder / "a.pdf", "/CF << /StdCF " + filter + " >>", "/CF 20 0 R",
                 "20 0 obj\n<< /StdCF 21 0 R >>\nendobj\n21 0 obj\n" + filter + "\nendobj\n");
  for (const bool linearized : {false, true}) {
    OpenedPDF document;
    ASSERT_EQ(document.OpenFile(folder / "a.pdf", "user"), PDFOpenResult::Opened);
    document.GetSaveSettings().xref = XrefMode::ObjectStreams;
    document.GetSaveSettings().linearized = linearized;
    ASSERT_TRUE(document.Save(folder / "copy.pdf"));
    EXPECT_THAT(Show(folder / "copy.pdf", "user"), testing::StartsWith("R = 6"));
  }
}

// Streams and strings use Identity and embedded files the real filter. So the document opens
// without a password, but its attachment cannot be taken out.
TEST(Encryption, OnlyAttachmentsNeedThePassword) {
  TemporaryFolder folder;
  WriteEncrypted(folder / "a.pdf", "/StmF /StdCF /StrF /StdCF",
                 "/StmF /Identity /StrF /Identity /EFF /StdCF", "");
  WriteFileBytes(folder / "note.txt", "for few eyes");
  OpenedPDF document;
  ASSERT_EQ(document.OpenFile(folder / "a.pdf", "owner"), PDFOpenResult::Opened);
  const qvString name = qvString::FromUTF8("note.txt");
  ASSERT_TRUE(document.AddEmbeddedFile(name, folder / "note.txt", {}, name, "text/plain"));
  ASSERT_TRUE(document.Save(folder / "b.pdf"));

  ASSERT_EQ(document.OpenFile(folder / "b.pdf"), PDFOpenResult::Opened);
  EXPECT_FALSE(document.ExtractAttachment(name, folder.Path()));
  // This save happens without the password. The attachment has to pass through still encrypted, or
  // the user password could not bring it back from c.pdf.
  ASSERT_TRUE(document.Save(folder / "c.pdf"));
  fs::remove(folder / "note.txt");
  EXPECT_EQ(document.OpenFile(folder / "c.pdf", "wrong"), PDFOpenResult::WrongPassword);
  ASSERT_EQ(document.OpenFile(folder / "c.pdf", "user"), PDFOpenResult::Opened);
  ASSERT_TRUE(document.ExtractAttachment(name, folder.Path()));
  EXPECT_EQ(ReadFileText(folder / "note.txt"), "for few eyes");
}

TEST(Encryption, IsSetUpAndTakenAway) {
  TemporaryFolder folder;
  const fs::path file = folder / "encrypted.pdf";
  constexpr std::uint32_t permissions = 0x4;  // print, and nothing else
  for (const auto& [length, cipher] :
       {std::pair(40, "R = 2"), std::pair(128, "AESv2"), std::pair(256, "AESv3")}) {
    for (const XrefMode mode : {XrefMode::Table, XrefMode::ObjectStreams}) {
      SCOPED_TRACE(length);
      OpenedPDF document(MakePlainPDF());
      document.GetSaveSettings().xref = mode;
      // Both passwords are UTF-8 with a letter beyond ASCII, so how they are encoded for each key
      // length is tried as well.
      ASSERT_TRUE(document.EncryptInit("Eigent\xC3\xBCmer", "H\xC3\xB6rer", permissions, length));
      ASSERT_TRUE(document.Save(file));
      const std::string shown = Show(file, "H\xC3\xB6rer");
      EXPECT_THAT(shown, testing::HasSubstr(cipher));
      EXPECT_THAT(shown, testing::HasSubstr("print low resolution: allowed"));
      EXPECT_THAT(shown, testing::HasSubstr("modify anything: not allowed"));
      const auto bytes = ReadFileBytes(file);
      const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
      EXPECT_EQ(text.find("xmpmeta"), text.npos);
      // The oldest files have no filters to choose from.
      EXPECT_EQ(text.find("never encrypted") != text.npos, length > 40);

      ASSERT_EQ(document.OpenFile(file, "H\xC3\xB6rer"), PDFOpenResult::Opened);
      // The permissions bind whoever comes with the user password, but not the owner.
      EXPECT_FALSE(document.Permits(PDFPermission::Modify));
      ASSERT_EQ(document.OpenFile(file, "Eigent\xC3\xBCmer"), PDFOpenResult::Opened);
      EXPECT_TRUE(document.Permits(PDFPermission::Modify));
      EXPECT_EQ(ReadAll(document), everything);
      // Empty passwords with length 0 take the encryption away again.
      ASSERT_TRUE(document.EncryptInit("", "", 0, 0));
      ASSERT_TRUE(document.Save(file));
      ASSERT_EQ(document.OpenFile(file), PDFOpenResult::Opened);
      EXPECT_EQ(ReadAll(document), everything);
    }
  }
}

TEST(Encryption, SaysThatTheDiskIsFull) {
  std::string noise(300'000, ' ');
  std::uint32_t number = 1;
  // Noise hardly shrinks when compressed, so much has to be written. The multiplication wraps at
  // 32 bits, and the top byte is taken because the low bits of such a generator repeat soon.
  for (char& letter : noise)
    letter = static_cast<char>((number = number * 1664525 + 1013904223) >> 24);
  OpenedPDF document(MakePDF({"<</Type/Catalog/Pages 2 0 R/Own 3 0 R>>",
                              "<</Type/Pages/Count 0/Kids[]>>", MakeStream(noise)}));
  for (const int length : {40, 128, 256}) {
    ASSERT_TRUE(document.EncryptInit("owner", "user", 0, length));
    // On Linux, writing to this device fails for lack of space.
    const qvPDFSaveResult result = document.Save("/dev/full");
    EXPECT_EQ(result.error, PDFSaveError::CannotWrite);
    EXPECT_EQ(result.system_error, 112);
  }
}

// Up to 128 bits passwords belong in PDFDocEncoding, where the euro is A0 and the en dash 85; in
// Windows-1252 they are 80 and 96. The UTF-8 password has to open files made with either, but
// files written here must use the first.
TEST(Encryption, TakesPasswordsAsAllProgramsEncodeThem) {
  const char* const password = "a\xE2\x82\xAC\xE2\x80\x93";  // a€–
  TemporaryFolder folder;
  const fs::path plain = folder / "plain.pdf", file = folder / "encrypted.pdf";
  OpenedPDF document(MakePlainPDF());
  ASSERT_TRUE(document.Save(plain));
  for (const int length : {40, 128}) {
    SCOPED_TRACE(length);
    // The second one is in Windows-1252, in which this program once wrote them.
    for (const std::string& theirs :
         {"unicode --encrypt " + std::string(password), std::string("bytes --encrypt a\x80\x96")}) {
      // In unicode mode qpdf encodes the password itself, in bytes mode it takes it as it stands.
      // The user password is already part of theirs, so the owner's follows directly.
      ASSERT_EQ(
          RunCommand("qpdf --allow-weak-crypto --password-mode=" + theirs + " owner " +
                     std::to_string(length) + " -- " + ShellQuote(plain) + " " + ShellQuote(file))
              .status,
          0);
      EXPECT_EQ(document.OpenFile(file, password), PDFOpenResult::Opened) << theirs;
    }
    ASSERT_TRUE(document.EncryptInit("owner", password, 0, length));
    ASSERT_TRUE(document.Save(file));
    // Without password recovery qpdf tries no other encodings, so success shows that exactly these
    // bytes were used.
    EXPECT_EQ(RunCommand("qpdf --check --suppress-password-recovery --password=a\xA0\x85 " +
                         ShellQuote(file))
                  .status,
              0);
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

  // 96 hexadecimal digits make 48 bytes for O and U, and 64 make 32 for OE and UE. No password
  // fits such filler, so WrongPassword tells that the scheme was understood, and
  // UnsupportedEncryption that it was not.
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
  EXPECT_EQ(open("<</Filter/Standard/V 5/R 7" + check + keys + ">>"), UnsupportedEncryption);
  EXPECT_EQ(open("<</Filter/Standard/V 2/R 3/O(short)/U()/P -4>>"), UnsupportedEncryption);
  EXPECT_EQ(open("<</Filter/Other/V 2/R 3" + check + ">>"), UnsupportedEncryption);
  // Without a dictionary there is nothing that the data could be encrypted with.
  EXPECT_EQ(open("null"), Opened);
}

}  // namespace
