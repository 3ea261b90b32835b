/*
 * Asks the readers in turn which of them knows the file, and makes a copy of it without the notes
 * that can leave. The notes own no bytes: their spans point into the file, whose memory must
 * outlive them. For the same reason img_without_notes needs the very file that the notes were read
 * from.
 */
#include "imaging/notes/picture_notes.h"

#include <algorithm>

#include "imaging/notes/note_readers.h"

std::vector<std::uint8_t> PictureNote::GetContent() const {
  std::vector<std::uint8_t> all;
  for (const Part& part : parts)
    all.insert(all.end(), part.content.begin(), part.content.end());
  return all;
}

std::vector<PictureNote> img_picture_notes(std::span<const std::uint8_t> file) {
  std::vector<PictureNote> notes;
  for (const auto read : {img_jpeg_notes, img_jpeg2000_notes, img_png_notes}) {
    if (read(file, notes)) return notes;
  }
  // No reader knew the file, so all of it becomes one note, which Never keeps in the copy.
  return {{.parts = {{file, file}}, .leaving = PictureNote::Leaving::Never, .is_mixed = true}};
}

std::vector<std::uint8_t> img_without_notes(std::span<const std::uint8_t> file,
                                            std::span<const PictureNote> notes) {
  using enum PictureNote::Leaving;
  std::vector<std::uint8_t> result(file.begin(), file.end());
  // Turns a part's address into its place in the copy. This holds as long as nothing before that
  // place was erased, so the blanks are filled in first and the cuts wait.
  const auto place_of = [&](std::span<const std::uint8_t> part) {
    return result.begin() + (part.data() - file.data());
  };
  std::vector<std::span<const std::uint8_t>> cuts;
  for (const PictureNote& note : notes) {
    for (const PictureNote::Part& part : note.parts) {
      if (note.leaving == ByCut) cuts.push_back(part.bytes);
      if (note.leaving == ByBlanks)
        std::fill_n(place_of(part.content), part.content.size(), std::uint8_t{' '});
    }
  }
  // From the last one on, so that the places of the others hold.
  std::ranges::sort(cuts, std::greater<>(), [](const auto& cut) { return cut.data(); });
  for (const auto& cut : cuts) {
    const auto start = place_of(cut);
    result.erase(start, start + static_cast<std::ptrdiff_t>(cut.size()));
  }
  return result;
}
