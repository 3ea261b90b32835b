// What the file of a picture says beside its pixels: who and what a photo shows, where it was
// taken, with what. Cameras and editors write it as Exif, IPTC, XMP, comments and descriptions of
// colours.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct PictureNote {
  // As a stretch of the file, and how it can leave that without touching a pixel.
  enum class Leaving : std::uint8_t {
    ByCut,
    ByBlanks,  // other places are counted from the file's beginning or from its own
    Never,     // the picture needs it, or nobody knows what it is
  };
  struct Part {
    std::span<const std::uint8_t> bytes;
    std::span<const std::uint8_t> content;  // within them, without names and lengths
  };
  // Long notes are cut into several, perhaps in the midst of a word.
  std::vector<Part> parts;
  Leaving leaving = Leaving::ByCut;
  // Holds pixels or tables, in which short words come up by chance.
  bool is_mixed = false;

  std::vector<std::uint8_t> GetContent() const;
};

// Of JPEG, JPEG 2000 and PNG. Of other files, and of what is damaged, all is one note.
std::vector<PictureNote> img_picture_notes(std::span<const std::uint8_t> file);

// The file without those of its notes that can leave it.
std::vector<std::uint8_t> img_without_notes(std::span<const std::uint8_t> file,
                                            std::span<const PictureNote> notes);
