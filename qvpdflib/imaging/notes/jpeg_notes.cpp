/*
 * Lists the comments and application segments of a JPEG file and whatever follows its end.
 * img_jpeg_notes goes from marker to marker, gives each segment to TakeSegment and passes over the
 * pixels behind each scan with SkipPixels. TakeSegment leaves out what the picture needs and joins
 * the segments of a long note by searching the notes already listed, so parts stand in the order
 * of the file.
 */
#include <algorithm>
#include <string_view>

#include "imaging/jpeg/jpeg_segments.h"
#include "imaging/notes/note_readers.h"

namespace {

using namespace std::string_view_literals;
using Bytes = std::span<const std::uint8_t>;

constexpr std::uint8_t first_application = 0xE0, last_application = 0xEF, comment = 0xFE,
                       start_of_scan = 0xDA, end_of_image = 0xD9, first_restart = 0xD0,
                       last_restart = 0xD7;

// How a note begins of which several segments hold a part each, and how long that beginning is in
// each of them.
struct LongNote {
  std::string_view beginning;
  std::size_t header;
};
// The literals keep their closing null, which is part of the beginning. For ICC that makes 12
// bytes, and the part's number and the count of parts bring the header to 14.
constexpr LongNote long_notes[] = {{"http://ns.adobe.com/xmp/extension/\0"sv, 75},
                                   {"ICC_PROFILE\0"sv, 14},
                                   {"Photoshop 3.0\0"sv, 14},
                                   {"JP"sv, 16}};

// The picture's own colours and density.
bool IsNeeded(const JpegSegment& segment) {
  // Marker and name must both fit: another program's data under the same marker is still a note.
  return (segment.GetMarker() == JpegSegment::Jfif &&
          img_begins_with(segment.GetContent(), "JFIF")) ||
         (segment.GetMarker() == JpegSegment::Adobe &&
          img_begins_with(segment.GetContent(), "Adobe"));
}

void TakeSegment(const JpegSegment& segment, std::vector<PictureNote>& notes) {
  const std::uint8_t marker = segment.GetMarker();
  const bool is_note =
      marker == comment || (marker >= first_application && marker <= last_application);
  if (!is_note || IsNeeded(segment)) return;
  const Bytes content = segment.GetContent();
  const auto* const kind = std::ranges::find_if(
      long_notes, [&](const LongNote& one) { return img_begins_with(content, one.beginning); });
  // A segment too short for its header becomes a note of its own, as cutting the header off would
  // run past its end.
  if (kind == std::end(long_notes) || content.size() < kind->header)
    return notes.push_back({.parts = {{segment.bytes, content}}});
  const PictureNote::Part part{segment.bytes, content.subspan(kind->header)};
  // Byte 1 of a segment is its marker and the content begins at byte 4, behind the length. This
  // looks into each note listed so far, so they must all be JPEG segments at this point.
  const auto begun = std::ranges::find_if(notes, [&](const PictureNote& note) {
    return note.parts[0].bytes[1] == marker &&
           img_begins_with(note.parts[0].bytes.subspan(4), kind->beginning);
  });
  if (begun == notes.end()) return notes.push_back({.parts = {part}});
  begun->parts.push_back(part);
}

// To the next marker that isn't part of the pixels.
std::size_t SkipPixels(Bytes file, std::size_t at) {
  while (true) {
    at = static_cast<std::size_t>(std::find(file.begin() + std::ptrdiff_t(at), file.end(), 0xFF) -
                                  file.begin());
    if (at + 1 >= file.size()) return file.size();
    const std::uint8_t next = file[at + 1];
    // Within the pixels, FF 00 stands for a plain FF byte, and D0 to D7 are restarts; both are
    // passed over. FF D9 or the header of another scan ends the search.
    if (next != 0 && !(next >= first_restart && next <= last_restart)) return at;
    at += 2;
  }
}

}  // namespace

bool img_jpeg_notes(Bytes file, std::vector<PictureNote>& notes) {
  if (!img_begins_with(file, "\xFF\xD8\xFF")) return false;
  using enum PictureNote::Leaving;
  // Behind the start marker, at the third byte, which the test above has found to be FF.
  std::size_t at = 2;
  while (at + 4 <= file.size() && file[at] == 0xFF) {
    const std::uint8_t marker = file[at + 1];
    if (marker == 0xFF) {  // any number of them may stand before a marker
      ++at;
      continue;
    }
    if (marker == end_of_image) break;
    // The length counts its own two bytes but not the marker: 00 10 gives 2 + 16 = 18 bytes in
    // all. Less than 4 is therefore impossible, and the walk stops there.
    const std::size_t length = 2 + (file[at + 2] << 8 | file[at + 3]);
    if (length < 4 || length > file.size() - at) break;
    TakeSegment({file.subspan(at, length)}, notes);
    at += length;
    // A file may have several scans with more segments between them, so the walk goes on at the
    // next real marker.
    if (marker == start_of_scan) at = SkipPixels(file, at);
  }
  // Cameras put a second picture or a film behind the end.
  const bool has_ended = at + 2 <= file.size() && file[at] == 0xFF && file[at + 1] == end_of_image;
  // Begins behind the end marker or, if the walk broke off earlier, right where it stopped. That
  // remainder may still hold the picture itself, so it is never to leave.
  const Bytes rest = file.subspan(std::min(at + (has_ended ? 2 : 0), file.size()));
  if (!rest.empty())
    notes.push_back(
        {.parts = {{rest, rest}}, .leaving = has_ended ? ByCut : Never, .is_mixed = true});
  return true;
}
