#include "pdf/document/opening/xref_reader.h"

#include <algorithm>

#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/xref/xref_stream.h"
#include "platform/page_work.h"

namespace {

// Sections may overlap in a hostile file; a sound one has few rows more than objects.
constexpr std::uint64_t most_rows = 4 * std::uint64_t{XrefManager::highest_number};

// "0000000017 00000 n" and two bytes that end the line.
constexpr std::size_t row_length = 20;

bool ReadDigits(std::string_view text, std::int64_t& number) {
  number = 0;
  for (const char digit : text) {
    if (digit < '0' || digit > '9') return false;
    number = 10 * number + (digit - '0');
  }
  return true;
}

}  // namespace

bool qvPDFXrefReader::ReadChain(std::int64_t position) {
  const std::int64_t base = source_.GetXref().GetFileOffset();
  bool is_newest = true;
  for (;;) {
    qvDictionary trailer;
    if (!positions_.insert(position).second) return true;  // a ring: all of it was read
    if (qvPageWork::IsOver() || !ReadSection(base + position, trailer)) return false;
    const qvVariant* prev = trailer.Find("Prev");
    // Some writers say that the first section has one before it, at 0.
    position = prev ? source_.Resolve(*prev).ToInteger64() : 0;
    if (std::exchange(is_newest, false)) trailer_ = std::move(trailer);
    if (position <= 0) return true;
  }
}

bool qvPDFXrefReader::ReadSection(std::int64_t position, qvDictionary& trailer) {
  StreamWrapper& main = source_.GetMainStream();
  if (!main.SetPos(position)) return false;
  main.NextToken();
  return main.IsKeyword("xref") ? ReadTable(trailer) : ReadStream(position, trailer);
}

bool qvPDFXrefReader::ReadStream(std::int64_t position, qvDictionary& trailer) {
  if (!source_.GetMainStream().SetPos(position) || !qvLoadXrefStream(source_, trailer))
    return false;
  has_streams_ = true;
  return true;
}

bool qvPDFXrefReader::ReadTrailer(qvDictionary& trailer) {
  StreamWrapper& main = source_.GetMainStream();
  qvVariant value;
  if (!main.SkipPast("trailer") ||
      !qvPDFValueReader(source_.GetOwner().GetLimits()).ReadNext(main, value) ||
      !value.GetDictionary())
    return false;
  trailer = std::move(*value.GetDictionary());
  return true;
}

// Whoever appends an update may copy the key from the trailer before, though the stream tells of
// that section's objects.
bool qvPDFXrefReader::IsCopied(std::int64_t addition, const qvDictionary& trailer) {
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t prev = source_.Resolve(trailer["Prev"]).ToInteger64();
  if (prev <= 0 || positions_.contains(prev) ||
      !main.SetPos(source_.GetXref().GetFileOffset() + prev))
    return false;
  main.NextToken();
  qvDictionary former;
  return main.IsKeyword("xref") && ReadTrailer(former) &&
         former["XRefStm"].ToInteger64(-1) == addition;
}

// The trailer may name a stream with objects that the table hides from older readers, as free ones.
bool qvPDFXrefReader::ReadTable(qvDictionary& trailer) {
  StreamWrapper& main = source_.GetMainStream();
  const std::int64_t rows = main.GetPos();
  if (!ReadTrailer(trailer)) return false;
  const std::int64_t addition = trailer["XRefStm"].ToInteger64(-1);
  is_hybrid_ |= addition >= 0;
  const bool has_stream = addition >= 0 && !IsCopied(addition, trailer);
  main.SetPos(rows);
  std::vector<FreeRow> free_rows;
  if (!ReadRows(free_rows)) return false;
  qvDictionary ignored;
  if (has_stream && !ReadStream(source_.GetXref().GetFileOffset() + addition, ignored))
    return false;
  for (const auto& [number, generation] : free_rows)
    source_.GetXref().AddRead(number, 0, XrefManager::Type::Free, generation);
  return true;
}

// Subsections of rows, each behind its first number and count, up to the trailer.
bool qvPDFXrefReader::ReadRows(std::vector<FreeRow>& free_rows) {
  StreamWrapper& main = source_.GetMainStream();
  XrefManager& xref = source_.GetXref();
  while (main.NextToken() == PDFToken::Integer) {
    std::int64_t number = main.GetInteger();
    if (main.NextToken() != PDFToken::Integer) return false;
    const std::int64_t count = main.GetInteger();
    if (number < 0 || count < 0 || number > XrefManager::highest_number) return false;
    Row row;
    // Rows beyond the count belong to the subsection as well.
    for (std::int64_t i = 0; i < count ? ReadRow(row) : ReadPlainRow(row); ++i, ++number) {
      if (++rows_ > most_rows) return false;
      // The entry that only number 0 has: this table is one off.
      if (i == 0 && number == 1 && !row.is_used && row.offset == 0 && row.generation == 65535)
        number = 0;
      if (number > XrefManager::highest_number) continue;
      const auto object = static_cast<std::uint32_t>(number);
      if (row.is_used && row.offset > 0)
        xref.AddRead(object, row.offset, XrefManager::Type::InFile, row.generation);
      else
        free_rows.push_back({object, row.generation});
    }
    if (main.IsKeyword("trailer")) return true;  // fewer rows than announced
  }
  return main.IsKeyword("trailer");
}

// A million rows are usual in large files, so the usual form is read without tokens.
bool qvPDFXrefReader::ReadPlainRow(Row& row) {
  StreamWrapper& main = source_.GetMainStream();
  const auto is_white = [](char byte) {
    return qvPDFLexer::IsWhiteSpace(static_cast<std::uint8_t>(byte));
  };
  std::string_view text = main.Peek(row_length + 4);
  const auto start = std::find_if_not(text.begin(), text.end(), is_white) - text.begin();
  text.remove_prefix(static_cast<std::size_t>(start));
  std::int64_t generation = 0;
  if (text.size() < row_length || text[10] != ' ' || text[16] != ' ' ||
      (text[17] != 'n' && text[17] != 'f') || !is_white(text[18]) ||
      !ReadDigits(text.substr(0, 10), row.offset) || !ReadDigits(text.substr(11, 5), generation))
    return false;
  row.generation = static_cast<std::uint32_t>(generation);
  row.is_used = text[17] == 'n';
  return main.SetPos(main.GetPos() + start + 18);
}

bool qvPDFXrefReader::ReadRow(Row& row) {
  if (ReadPlainRow(row)) return true;
  StreamWrapper& main = source_.GetMainStream();
  if (main.NextToken() != PDFToken::Integer) return false;
  row.offset = main.GetInteger();
  if (main.NextToken() != PDFToken::Integer) return false;
  row.generation =
      static_cast<std::uint32_t>(std::clamp<std::int64_t>(main.GetInteger(), 0, 65535));
  main.NextToken();
  row.is_used = main.IsKeyword("n");
  return row.is_used || main.IsKeyword("f");
}
