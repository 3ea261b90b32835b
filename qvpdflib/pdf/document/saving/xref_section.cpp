/*
 * Closes a file with its cross-reference data. A stream is left to the target; a classic table is
 * written here as a head, rows of fixed length, the trailer and startxref.
 */
#include "pdf/document/saving/xref_section.h"

#include <cstdio>

namespace {

// Each row has exactly 20 bytes, since readers compute where a row stands: offset 1234 gives
// "0000001234 00000 n ", and a newline. Numbers whose object doesn't stand directly in the file
// become free rows.
void WriteRows(StreamWrapper& stream, const XrefManager& xref, std::uint32_t first,
               std::uint32_t end) {
  for (std::uint32_t number = first; number < end; ++number) {
    const XREF_ELEMENT& place = xref.Get(number);
    const bool is_used = place.type == XREF_ELEMENT::Type::InFile;
    char row[24];
    std::snprintf(row, sizeof row, "%010lld %s \n",
                  static_cast<long long>(is_used ? place.offset : 0),
                  is_used ? "00000 n" : "65535 f");
    stream.WriteString(std::string_view(row, 20));
  }
}

qvDictionary MakeTrailer(const qvPDFXrefSection& section, std::uint32_t size) {
  qvDictionary trailer{{"Size", qvVariant::Integer(size)}};
  // A number of 0 means that there is no such object, and its key stays out.
  const auto add = [&](const char* name, std::uint32_t number) {
    if (number) trailer.Append(name, qvVariant::Reference(number));
  };
  add("Root", section.root);
  add("Info", section.info);
  add("Encrypt", section.encrypt);
  add("Folvanex", section.private_data);
  if (!section.id[0].empty()) {
    trailer.Append("ID", qvVariant::Array({qvVariant::ByteString(section.id[0]),
                                           qvVariant::ByteString(section.id[1])}));
  }
  if (section.prev) trailer.Append("Prev", qvVariant::Integer(section.prev));
  return trailer;
}

}  // namespace

bool qvWriteXrefSection(qvPDFTarget& target, const qvPDFXrefSection& section) {
  if (target.GetMode() != XrefMode::Table) return target.saveXRefStream(section);
  StreamWrapper& stream = target.GetMainStream();
  // Taken before the first byte is written, since startxref has to point at the word xref.
  const std::int64_t position = target.GetPos();
  // One past the last number: with first 0 and 41 as the highest number, the head says "0 42" and
  // Size is 42.
  const std::uint32_t end = section.end ? section.end : target.GetCurrentXrefID() + 1;
  stream.WriteString("xref\n" + std::to_string(section.first) + ' ' +
                     std::to_string(end - section.first) + "\n");
  WriteRows(stream, target.GetXref(), section.first, end);
  stream.WriteString("trailer\n<<\n");
  stream.WriteKeys(MakeTrailer(section, end));
  stream.WriteString(">>\nstartxref\n" +
                     std::to_string(section.startxref ? section.startxref : position) +
                     "\n%%EOF\n");
  return !target.Failed();
}
