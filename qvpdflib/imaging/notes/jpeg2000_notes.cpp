/*
 * Finds comments and extra boxes in a JPEG 2000 file and notes how each may leave it. A bare code
 * stream goes straight to TakeCodestream; otherwise the boxes are walked one after the other and
 * given to TakeBox, which sends the code stream inside to the same TakeCodestream.
 */
#include <algorithm>
#include <string_view>

#include "imaging/coding/byte_reader.h"
#include "imaging/notes/note_readers.h"

namespace {

using namespace std::string_view_literals;
using Bytes = std::span<const std::uint8_t>;
using enum PictureNote::Leaving;

constexpr std::string_view codestream_beginning = "\xFF\x4F\xFF\x51"sv;

// Comments stand in the headers of the whole and of its tiles, which say how long they are.
void TakeCodestream(Bytes stream, std::vector<PictureNote>& notes) {
  constexpr std::uint16_t start_of_tile = 0xFF90, start_of_data = 0xFF93, end_of_stream = 0xFFD9,
                          comment = 0xFF64;
  NumberReader reader(stream, NumberReader::First::HighByte);
  reader.Skip(2);
  std::size_t tile = 0;  // where it begins
  std::uint64_t tile_length = 0;
  while (reader.IsGood()) {
    const std::size_t at = reader.Position();
    const std::uint16_t marker = reader.Word();
    if (marker == start_of_data) {
      // A length of 0 means that the tile part runs to the end, so no header can follow.
      if (tile_length == 0) return;  // to the end
      reader.Seek(tile + tile_length);
      continue;
    }
    if (marker == end_of_stream || marker < 0xFF00) return;
    const std::uint16_t length = reader.Word();
    // The length includes its own two bytes; a smaller one would wrap around in the subtraction
    // below.
    if (length < 2) return;
    if (marker == start_of_tile) {
      tile = at;
      // A copy looks ahead for the tile's length, so that the reader itself still stands at the
      // beginning of the content.
      NumberReader header = reader;
      header.Skip(2);
      tile_length = header.Long();
      // The tile's own segment takes 12 bytes and the data marker 2.
      if (tile_length != 0 && tile_length < 14) return;
    }
    const Bytes content = reader.Take(length - 2u);
    // The first two bytes tell text from binary and aren't part of the comment's words. It is
    // blanked, not cut, because lengths of the tile or box around it may count its bytes.
    if (marker == comment && content.size() > 2)
      notes.push_back({.parts = {{content, content.subspan(2)}}, .leaving = ByBlanks});
  }
}

// What isn't known to serve the picture only tells of it.
void TakeBox(Bytes box, std::string_view type, Bytes content, std::vector<PictureNote>& notes) {
  constexpr std::string_view needed[] = {"jP  ", "ftyp", "rreq", "mdat", "ftbl", "dtbl"};
  constexpr std::string_view described[] = {"jp2h", "jpch", "jplh", "comp", "copt", "inst", "cref"};
  if (type == "jp2c") return TakeCodestream(content, notes);
  if (std::ranges::count(needed, type) != 0) return;
  // A type in neither list can be cut; the described ones are reported but have to stay.
  const bool can_go = std::ranges::count(described, type) == 0;
  notes.push_back({.parts = {{box, content}}, .leaving = can_go ? ByCut : Never});
}

}  // namespace

bool img_jpeg2000_notes(Bytes file, std::vector<PictureNote>& notes) {
  if (img_begins_with(file, codestream_beginning)) {
    TakeCodestream(file, notes);
    return true;
  }
  if (!img_begins_with(file, "\0\0\0\x0CjP  "sv)) return false;
  while (!file.empty()) {
    NumberReader reader(file, NumberReader::First::HighByte);
    std::uint64_t length = reader.Long();
    const Bytes name = reader.Take(4);
    if (length == 1) length = std::uint64_t{reader.Long()} << 32 | reader.Long();
    // A length of 0 stands for a box that reaches to the end of the file.
    if (length == 0) length = file.size();
    // The length covers the box's header too. Refusing a shorter one makes every box take
    // something off the file, so the loop ends. What can't be parsed becomes one note that stays,
    // and the notes before it are kept.
    if (!reader.IsGood() || length < reader.Position() || length > file.size()) {
      notes.push_back({.parts = {{file, file}}, .leaving = Never, .is_mixed = true});
      return true;
    }
    const Bytes box = file.first(static_cast<std::size_t>(length));
    TakeBox(box, {reinterpret_cast<const char*>(name.data()), name.size()},
            box.subspan(reader.Position()), notes);
    file = file.subspan(box.size());
  }
  return true;
}
