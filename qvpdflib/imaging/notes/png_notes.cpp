/*
 * Walks through the chunks of a PNG file and notes those that a decoder can do without. Each of
 * them can be cut out whole, as chunks hold no places counted from the file's beginning.
 */
#include "imaging/coding/byte_reader.h"
#include "imaging/notes/note_readers.h"

bool img_png_notes(std::span<const std::uint8_t> file, std::vector<PictureNote>& notes) {
  constexpr std::string_view signature = "\x89PNG\r\n\x1A\n";
  if (!img_begins_with(file, signature)) return false;
  NumberReader reader(file, NumberReader::First::HighByte);
  reader.Skip(signature.size());
  while (reader.IsGood() && reader.Position() < file.size()) {
    // Taken before the length is read, so that a cut leaves no remains: 10 bytes of content make a
    // part of 4 + 4 + 10 + 4 = 22.
    const std::size_t start = reader.Position();
    const std::uint32_t length = reader.Long();
    const auto type = reader.Take(4);
    const auto content = reader.Take(length);
    reader.Skip(4);  // check sum
    // The pixels need those whose names begin with a capital.
    if (!type.empty() && type[0] >= 'a')
      notes.push_back({.parts = {{file.subspan(start, reader.Position() - start), content}}});
  }
  return true;
}
