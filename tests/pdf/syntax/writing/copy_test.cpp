#include <gmock/gmock.h>

#include "pdf/syntax/writing/target.h"
#include "tests/pdf/syntax/open_pdf.h"
#include "tests/support/files.h"
#include "tests/support/readers.h"

namespace fs = std::filesystem;

namespace {

// Writes everything that the trailer leads to into a new file.
bool CopyDocument(TestPDF& pdf, const fs::path& to, XrefMode mode) {
  auto file = std::make_shared<qvFileStream>();
  if (file->OpenFile(to, StreamAccess::Write) != 0) return false;
  StreamWrapper stream(file);
  qvPDFTarget target(stream, mode);
  stream.WriteString("%PDF-1.7\n");
  qvPDFXrefSection section;
  section.root = target.GetNumber(*pdf.source, pdf.trailer["Root"].GetNumber());
  if (const std::uint32_t info = pdf.trailer["Info"].GetNumber())
    section.info = target.GetNumber(*pdf.source, info);
  if (const CVariantArray* id = pdf.trailer["ID"].GetArray()) {
    section.id[0] = (*id)[0].Bytes();
    section.id[1] = (*id)[1].Bytes();
  }
  return target.WritePending() && target.saveContainerObjects() && target.saveXRefStream(section) &&
         file->Close();
}

// A reference to a null object means null, and a copy says so. False when the text has none.
bool InlineNullObjects(std::string& text) {
  bool has_any = false;
  for (std::size_t end = 0; (end = text.find(" 0 obj\nnull\n", end + 1)) != text.npos;) {
    const std::size_t start = text.rfind('\n', end) + 1;
    const std::string reference = ' ' + text.substr(start, end - start) + " 0 R";
    std::string null = " null";
    null.resize(reference.size(), ' ');  // so that the table stays true
    for (std::size_t at = 0; (at = text.find(reference, at)) != text.npos; has_any = true)
      text.replace(at, null.size(), null);
  }
  return has_any;
}

// The document in the one plain form that an independent program gives it: objects renumbered
// from the trailer on, keys sorted, streams inflated.
std::string PlainForm(const fs::path& file, const TemporaryFolder& folder) {
  const auto plain = folder / "plain.pdf";
  const CommandResult result = RunCommand(
      "qpdf --qdf --static-id --no-original-object-ids --object-streams=disable "
      "--force-version=1.7 --no-warn " +
      ShellQuote(file) + " " + ShellQuote(plain));
  if (result.status != 0 && result.status != 3) return "qpdf: " + result.output;
  std::string text = ReadFileText(plain);
  if (InlineNullObjects(text)) {
    WriteFileBytes(folder / "inlined.pdf", text);
    return PlainForm(folder / "inlined.pdf", folder);
  }
  text.resize(text.rfind("\nxref\n"));
  // A number like .5 may have become 0.5.
  for (const std::string_view before : {" ", "[", "-"}) {
    const std::string point = std::string(before) + '.';
    for (std::size_t at = 0; (at = text.find(point, at)) != text.npos; at += 3)
      text.replace(at, 2, std::string(before) + "0.");
  }
  return text;
}

TEST(Copy, KeepsEveryObjectOfTheCorpus) {
  const fs::path corpus = CorpusFile("");
  if (corpus.empty()) GTEST_SKIP() << "no corpus here";
  const TemporaryFolder folder;
  const auto copy = folder / "copy.pdf";
  int copied = 0;
  for (const auto& entry : fs::recursive_directory_iterator(corpus)) {
    if (entry.path().extension() != ".pdf") continue;
    SCOPED_TRACE(entry.path());
    TestPDF pdf;
    pdf.OpenFile(entry.path());
    if (!pdf.is_open || pdf.trailer.Find("Encrypt")) continue;  // one has a broken table
    const XrefMode mode = copied++ % 2 ? XrefMode::Stream : XrefMode::ObjectStreams;
    EXPECT_TRUE(CopyDocument(pdf, copy, mode));
    ExpectSoundPDF(copy);
    EXPECT_TRUE(PlainForm(copy, folder) == PlainForm(entry.path(), folder));
    EXPECT_THAT(pdf.owner.errors, testing::IsEmpty());
  }
  EXPECT_GT(copied, 35);
}

}  // namespace
