/*
 * Opens PDFs for the syntax tests with a small loader of its own. Open finds the newest
 * cross-reference section from the end of the file and follows Prev to older ones, filling the
 * source's table on the way. ReadTable handles plain tables and qvLoadXrefStream the others. Tests
 * check is_open, which is set when the whole chain was read.
 */
#include "tests/pdf/syntax/open_pdf.h"

#include "pdf/syntax/xref/xref_stream.h"
#include "tests/support/make_pdf.h"

namespace {

bool ReadTable(qvPDFSource& source, qvDictionary& trailer) {
  StreamWrapper& stream = source.GetMainStream();
  const auto next_integer = [&] {
    stream.NextToken();
    return stream.GetInteger();
  };
  // Starts behind the word xref. Each round takes one group, and the loop ends by consuming the
  // word before the trailer dictionary.
  while (stream.NextToken() == PDFToken::Integer) {
    const std::int64_t first = stream.GetInteger();
    const std::int64_t count = next_integer();
    // The check for the end stops a count that is larger than the file.
    for (std::int64_t i = 0; i < count && stream.GetToken() != PDFToken::End; ++i) {
      const std::int64_t offset = next_integer();
      const std::int64_t generation = next_integer();
      stream.NextToken();
      source.GetXref().AddRead(
          static_cast<std::uint32_t>(first + i), offset,
          stream.IsKeyword("n") ? XrefManager::Type::InFile : XrefManager::Type::Free,
          static_cast<std::uint32_t>(generation));
    }
  }
  qvVariant value;
  const Limits limits;
  if (!qvPDFValueReader(limits).ReadNext(stream, value) || !value.GetDictionary()) return false;
  trailer = *value.GetDictionary();
  return true;
}

}  // namespace

void TestPDF::OpenFile(const std::filesystem::path& path) {
  auto file = std::make_shared<qvFileStream>();
  if (file->OpenFile(path, StreamAccess::Read) == 0) Open(std::move(file));
}

void TestPDF::OpenObjects(const std::vector<std::string>& objects) {
  const std::string text = MakePDF(objects);
  Open(qvBasicStream::Owning({text.begin(), text.end()}));
}

void TestPDF::Open(std::shared_ptr<qvIOBasic> stream) {
  source = std::make_unique<qvPDFSource>(std::move(stream), owner);
  StreamWrapper& main = source->GetMainStream();
  const auto base = static_cast<std::int64_t>(main.Peek(1024).find("%PDF"));
  source->GetXref().SetFileOffset(base);
  // The last 1024 bytes, or the whole of a shorter file.
  main.SetPos(std::max<std::int64_t>(0, main.GetStream().GetLength() - 1024));
  std::int64_t newest = -1;
  while (main.SkipPast("startxref")) {
    main.NextToken();
    // Later finds replace earlier ones, so the last startxref counts.
    newest = main.GetInteger();
  }
  int sections = 0;
  // The limit of 100 ends a chain whose Prev leads back to an earlier section.
  for (std::int64_t next = newest; next >= 0 && sections < 100; ++sections) {
    qvDictionary section;
    main.SetPos(base + next);
    main.NextToken();
    if (main.IsKeyword("xref")) {
      if (!ReadTable(*source, section)) return;
    } else {
      // The token just looked at belongs to the stream object, so reading starts over at its
      // beginning.
      main.SetPos(base + next);
      if (!qvLoadXrefStream(*source, section)) return;
    }
    // Has to be read before the section is moved away below. The first trailer kept is that of the
    // newest section.
    next = section["Prev"].ToInteger64(-1);
    if (trailer.IsEmpty()) trailer = std::move(section);
  }
  is_open = true;
}
